// The program itself, driven as a script or an operator drives it.
#include "tests/board/program.h"
#include "tests/platform/net/lives.h"

#include <fstream>
#include <gtest/gtest.h>
#include <signal.h>
#include <sstream>
#include <sys/wait.h>
#include <unistd.h>

namespace fs = std::filesystem;

namespace {

// So that several boards can run at once on this machine.
std::string ownService() { return "tftpd=" + std::to_string(30000 + getpid() % 30000); }

// The board alone: what the panel's software does at its start has tests of its own.
class BoardAlone : public Program {
public:
    BoardAlone(const fs::path& folder, std::vector<std::string> arguments, Console console = Console::pipe)
        : Program(folder, withoutModules(std::move(arguments)), console)
    {
    }

private:
    static std::vector<std::string> withoutModules(std::vector<std::string> arguments)
    {
        arguments.insert(arguments.begin(), {"--modules", "none", "--no-peer", "--service", ownService()});
        return arguments;
    }
};

class ProgramTest : public testing::Test {
protected:
    ProgramTest()
    {
        networkSeparate();
        std::string name = (fs::temp_directory_path() / "board.XXXXXX").string();
        folder = mkdtemp(name.data());
    }
    ~ProgramTest() override { fs::remove_all(folder); }

    // For a shell of the machine, which decides where input and output lead.
    std::string commandLine(const std::string& modules) const
    {
        const std::string program = (fs::read_symlink("/proc/self/exe").parent_path() / "board").string();
        return "'" + program + "' --modules " + modules + " --no-peer --service " + ownService() + " --folder '" +
               folder.string() + "'";
    }

    fs::path folder;
};

const std::string NET = "127.0.1.";

// All there is: the panel's software on its board, and the stand-in for the mainframe beside it. Every device of the
// network hears them.
class MachineLanPanel : public ProgramTest {};

}  // namespace

TEST_F(ProgramTest, LinesFromAPipeAreCarriedOutInOrder)
{
    BoardAlone board(folder, {"--set", "serial=77", "--mainframe", "127.0.1.2"});
    board.type("# what an examiner would type\n\nsysSerialNoGet\ncontacts 5\nsysGPIGet\nsysGPOSet(3)\n"
               "outputs\nsysFileExists \"/flash/mymf.txt\"\nnonsense 3\nwait 2\nsysModel");
    EXPECT_EQ(board.rest(), "77 (0x4d)\n5 (0x5)\n3\n0 (0x0)\nunknown command 'nonsense'\npanel board\n");
    EXPECT_EQ(board.end(), 1) << "a line was not understood";
    std::string address;
    std::getline(std::ifstream(folder / "flash1" / "mymf.txt"), address);
    EXPECT_EQ(address, "127.0.1.2");

    BoardAlone again(folder, {});
    again.type("sysSerialNoGet\nexit\nsysModel\n");
    EXPECT_EQ(again.rest(), "77 (0x4d)\n");
    EXPECT_EQ(again.end(), 0);
}

TEST_F(ProgramTest, HandsThatMissTheirKeyAreTold)
{
    BoardAlone board(folder, {"--set", "type=4"});
    board.type("press\npress \"IN05\"\nmove 0,4095\nexit\n");
    const std::string refused = board.rest();
    const std::string keys = "a key is a number, as 0x0005; \"panel\" shows them\n";
    EXPECT_NE(refused.find(keys + keys + "this panel has no fader 0x0000, but 0x"), refused.npos) << refused;
}

TEST_F(ProgramTest, KeysAreShownAsTheyAreHeld)
{
    BoardAlone board(folder, {"--set", "type=4"});
    board.type("hold 0x0005\npress 0x7005\nlamp 0x0005\ntext 0x0300\npanelLook 0x0005\npanel\n");
    const std::string said = board.rest();
    EXPECT_TRUE(said.starts_with("this panel has no key 0x7005\n0\n\"    \"\n"
                                 "lamp 0, red 0, green 0, blue 0, low light 0, text \"    \"\n"))
        << said;
    EXPECT_NE(said.find("\nbus rows\n"), said.npos);
    EXPECT_NE(said.find("  0000  .....o.........................."), said.npos);
}

TEST_F(MachineLanPanel, APressedKeyIsLitByTheMainframe)
{
    Program board(folder, {"--headless", "--set", "type=4", "--address", NET + "3", "--mainframe", NET + "100",
                           "--service", ownService()});
    board.until("OP_NORMAL");
    board.type("wait 100\nlamp 0x0010\npress 0x0010\nwait 20\nlamp 0x0010\ntext 0x00a0\npanel\nexit\n");
    const std::string said = board.rest();
    EXPECT_NE(said.find("\n0\n1\n\"IN16\"\n"), said.npos) << said;
    EXPECT_NE(said.find("\n  0000  ................#..............."), said.npos) << said;
    EXPECT_EQ(board.end(), 0);
}

TEST_F(MachineLanPanel, APictureShowsThePageThatWasTouched)
{
    Program board(folder, {"--headless", "--address", NET + "6", "--mainframe", NET + "102"});
    const auto save = [&](const char* name) { return "screen \"" + (folder / name).string() + "\"\n"; };
    board.type(save("home") + "touch \"Wipes\"\n" + save("at once") + "wait 400\n" + save("later") + "home\n" +
               save("home again") + "exit\n");
    board.rest();
    const auto picture = [&](const char* name) {
        std::ostringstream text;
        text << std::ifstream(folder / name).rdbuf();
        return text.str();
    };
    EXPECT_TRUE(picture("at once") == picture("later"));
    EXPECT_TRUE(picture("home again") == picture("home"));
    EXPECT_FALSE(picture("later") == picture("home"));
}

TEST_F(MachineLanPanel, AnAddressBelongsToOneBoardAndTheMainframeToAll)
{
    const auto start = [&](const char* name, const std::string& address) {
        return std::make_unique<Program>(
            folder / name, std::vector<std::string>{"--headless", "--address", address, "--mainframe", NET + "100"});
    };
    auto first = start("first", NET + "2"), second = start("second", NET + "3"), third = start("third", NET + "4");
    second->until("OP_MIXER_CTOR");  // it has its address, but not yet its ports
    const auto fourth = start("fourth", NET + "3");
    EXPECT_TRUE(fourth->rest().starts_with("board: " + NET + "3 is in use by another board; try --address 127.0.1."));
    EXPECT_EQ(fourth->end(), 2);

    for (const auto& panel : {&first, &second, &third})
        (*panel)->until("The panel is ready");
    first.reset();  // which may have started the mainframe
    second->type("wait 1600\npress 0x0010\nwait 20\nlamp 0x0010\nsysHWReset 0\n");
    EXPECT_EQ(second->until("\n1\n").find("OP_INIT"), std::string::npos) << "it has lost its mainframe";
    third.reset();
    second->until("The panel is ready");
    second->type("lamp 0x0010\nexit\n");
    EXPECT_NE(second->rest().find("1\n"), std::string::npos) << "the mainframe has kept its values";
}

TEST_F(MachineLanPanel, ASecondAndAThirdOneWorkAfterEverySlip)
{
    const auto start = [&](const char* name, const char* host, const char* setting = "type=0") {
        return std::make_unique<Program>(folder / name,
                                         std::vector<std::string>{"--headless", "--address", NET + host, "--mainframe",
                                                                  NET + "100", "--set", setting});
    };
    const auto works = [](Program& panel) {
        const std::string said = panel.until("\"help\" names all commands");
        EXPECT_NE(said.find("The panel is ready"), said.npos) << said;
    };
    const auto settings = [&] {
        std::ostringstream text;
        text << std::ifstream(folder / "first" / "board.ini").rdbuf();
        return text.str();
    };
    const auto first = start("first", "2");
    works(*first);
    const std::string before = settings();
    struct Slip {
        const char *folder, *host, *setting, *advice;
    };
    for (const Slip& slip :
         {Slip{"first", "2", "type=4", "; another one needs a --folder of its own, and --address 127."},
          {"first", "3", "type=4", "; another one needs a --folder of its own, and --address 127."},
          {"second", "2", "type=4", ".2 is in use by another board; try --address 127."},
          {"second", "3", "tpye=4", "unknown setting \"tpye\""}}) {
        const std::string said = start(slip.folder, slip.host, slip.setting)->rest();
        EXPECT_TRUE(said.starts_with("board: ") && said.find(slip.advice) != said.npos) << said;
        EXPECT_FALSE(fs::exists(folder / "second"));
    }
    EXPECT_EQ(settings(), before) << "who is refused changes nothing for the one that runs";

    auto second = start("second", "3", "type=0x1F");
    works(*second);
    fs::copy(folder / "second", folder / "third", fs::copy_options::recursive);
    const auto third = start("third", "4", "type=4");
    works(*third);
    second.reset();
    second = start("second", "5", "type=0x1F");
    works(*second);
}

TEST_F(MachineLanPanel, TheStandInIsMadeForThePanelUnlessSomebodyWantsAnotherOne)
{
    const struct {
        std::vector<std::string> settings;
        const char* kind;
    } starts[] = {
        {{}, "MF_VQ70-4"},
        {{"mainframe=0x72"}, "MF_NorvexSD-2"},
        {{}, "MF_NorvexSD-2"},
        {{"type=0x1F"}, "MF_NorvexHD-4"},
        {{"mainframe=0x53", "type=4"}, "MF_VR70-3"},
        {{"type=4"}, "MF_VR70-3"},
        {{"mainframe="}, "MF_VQ70-4"},
    };
    for (const auto& [settings, kind] : starts) {
        std::vector<std::string> arguments{"--headless", "--address", NET + "7", "--mainframe", NET + "103"};
        for (const std::string& setting : settings)
            arguments.insert(arguments.end(), {"--set", setting});
        Program panel(folder, arguments);
        panel.type("DevtabShow 1\nexit\n");
        const std::string said = panel.rest();
        EXPECT_NE(said.find(kind), said.npos) << testing::PrintToString(settings) << said;
        panel.end();
    }
}

TEST_F(MachineLanPanel, ACommandThatAsksIsAnsweredByTheNextLine)
{
    Program board(folder, {"--headless", "--address", NET + "5", "--mainframe", NET + "101"});
    board.type("CmdTracePlay\ns\nq\nsysSerialNoGet\n"
               "ScanVidState 0x10,1\n18\n1 2 3 .\nStartConsoleMta\nH;\nQ;\nsysModel\n");
    const std::string said = board.rest();
    EXPECT_NE(said.find("panel board\n"), said.npos) << "the shell has its input back: " << said;
    EXPECT_NE(said.find(" skip"), said.npos) << said;
    EXPECT_NE(said.find(" quit"), said.npos) << said;
    EXPECT_EQ(said.find("unknown command"), said.npos) << said;
}

TEST_F(ProgramTest, InputGoesOnAfterAReset)
{
    fs::create_directory(folder / "stick");
    BoardAlone board(folder, {"--set", "serial=5"});
    board.type("sysResetIdent\ncontacts 9\nstick \"" + (folder / "stick").string() +
               "\"\nsysSNMPContactSet \"Jo\"\nsysHWReset 7\n"
               "sysResetIdent\nsysGPRGet\nsysGPIGet\nBulkPlugged\nsysSerialNoGet\nsysHWReset 0\n");
    EXPECT_EQ(board.rest(), "128 (0x80)\n0 (0x0)\n1 (0x1)\n64 (0x40)\n9 (0x9)\n1 (0x1)\n5 (0x5)\n");
    EXPECT_EQ(board.end(), 0);
}

TEST_F(ProgramTest, SignalsEndItCleanly)
{
    for (const int number : {SIGTERM, SIGINT}) {
        BoardAlone board(folder, {});
        board.type("sysGPRSet 3\nsysGPRGet\nwait 1000000\n");
        board.until("3 (0x3)\n");
        board.signal(number);
        EXPECT_EQ(board.end(), 0);
    }
}

TEST_F(ProgramTest, AClosedOutputLeavesKeptMemoryAlone)
{
    EXPECT_EQ(std::system(("echo sysModel | " + commandLine("none") + " >&- 2>&-").c_str()), 0);
    std::ostringstream kept;
    kept << std::ifstream(folder / "kept.bin").rdbuf();
    EXPECT_GT(kept.str().size(), 0u);
    EXPECT_EQ(kept.str().find("panel board"), std::string::npos);
}

TEST_F(ProgramTest, WhoHasTakenTheInputAnswersOnTheOutput)
{
    const fs::path output = folder / "output.txt";
    const std::string typed = "printf 'StartConsoleMta\\nQ\\nsysModel\\n' | ";
    EXPECT_EQ(std::system((typed + commandLine("rsenv") + " 2>/dev/null >'" + output.string() + "'").c_str()), 0);
    std::ostringstream said;
    said << std::ifstream(output).rdbuf();
    EXPECT_TRUE(said.str().ends_with("\nQuittingThe Console Mta application is going away. Aghhhhh!\npanel board\n"))
        << said.str();
}

TEST_F(ProgramTest, PicturesThatWereCutAreReplaced)
{
    const fs::path packages = fs::read_symlink("/proc/self/exe").parent_path().parent_path() / "packages";
    for (const fs::directory_entry& package : fs::directory_iterator(packages))
        for (const char* const place : {"flash0/modules", "flash1"}) {
            const fs::path copy = folder / place / package.path().filename();
            fs::create_directories(copy.parent_path());
            std::ofstream(copy) << "half";
            BoardAlone board(folder, {});
            board.type("exit\n");
            EXPECT_EQ(board.end(), 0);
            EXPECT_EQ(fs::file_size(copy), package.file_size()) << copy;
        }
}

TEST_F(ProgramTest, BadInputIsOneClearLine)
{
    std::ofstream(folder / "file") << "no folder";
    struct Case {
        std::vector<std::string> arguments;
        std::string complaint;
    };
    const Case cases[] = {
        {{"--hedless"}, "unknown option --hedless"},
        {{"--folder"}, "--folder needs a value"},
        {{"--folder", (folder / "file").string()}, "can't"},
        {{"--modules", "menuap"}, "unknown module menuap; there are instmaster, "},
        {{"--set", "tpye=3"}, "unknown setting \"tpye\""},
        {{"--modules", "panelcore", "--set", "type=11"}, "type=11 makes no panel; these types do: 0x00 0x01 0x02"},
        {{"--modules", "panelcore", "--set", "mainframe=0x33"}, "mainframe=0x33 makes no mainframe; these do"},
        {{"--modules", "panelcore", "--set", "mainframe=0x85"}, "mainframe=0x85 makes no mainframe; these do"},
        {{"--set", "type"}, "\"type\" is not \"key = value\""},
        {{"--address", "300.1.1.1"}, "\"address\" can't be \"300.1.1.1\""},
        {{"--address", "192.0.2.1"}, "this machine has no address 192.0.2.1"},
        {{"--mainframe", "studio"}, "--mainframe studio"},
        {{"--service", "ntp=5"}, "unknown service ntp"},
        {{"--service", "tftpd=0"}, "--service tftpd=0"},
    };
    for (const Case& each : cases) {
        BoardAlone board(folder, each.arguments);
        const std::string said = board.rest();
        EXPECT_TRUE(said.starts_with("board: ") && said.find(each.complaint) != said.npos) << said;
        EXPECT_EQ(std::count(said.begin(), said.end(), '\n'), 1) << said;
        EXPECT_NE(board.end(), 0);
    }
}

// A stick may be mounted by somebody else, or be gone.
TEST_F(ProgramTest, AFolderThatNobodyMayEnterIsNoStick)
{
    const std::string closed = (folder / "closed").string();  // also to the one who may enter all
    fs::create_symlink(closed, closed);
    for (int start = 0; start < 2; ++start) {
        BoardAlone board(folder, {"--set", "usb=" + closed});
        board.type("stick \"" + closed + "\"\nsysFileExists \"/bd\"\nsysHWReset 0\nsysSerialNoGet\n");
        const std::string said = board.rest();
        const std::string refused = closed + " is no folder to work in: Too many levels of symbolic links\n";
        EXPECT_NE(said.find("there is no USB stick: " + refused), said.npos) << said;
        EXPECT_NE(said.find("stick: " + refused), said.npos) << said;
        EXPECT_TRUE(said.ends_with("1 (0x1)\n")) << said;
        EXPECT_EQ(board.end(), 0);
    }
}

TEST_F(ProgramTest, ASlipInItsFileMakesNoOtherPanel)
{
    std::ofstream(folder / "board.ini") << "type = 0x99\n";
    BoardAlone board(folder, {"--modules", "panelcore"});
    EXPECT_TRUE(board.rest().starts_with("board: type=0x99 makes no panel; these types do: 0x00"));
    EXPECT_NE(board.end(), 0);
}

TEST_F(MachineLanPanel, ItsConsoleAnswersWithoutAMainframe)
{
    Program menu(folder / "menu", {"--headless", "--no-peer", "--address", NET + "2", "--modules", "menukernel"});
    menu.type("page\n");
    EXPECT_NE(menu.rest().find("title \"Device Control\""), std::string::npos);

    // Who answers there makes it wait for a minute.
    const auto begin = std::chrono::steady_clock::now();
    Program panel(folder / "panel", {"--headless", "--no-peer", "--address", NET + "3", "--mainframe", NET + "3"});
    panel.type("sysModel\n");
    const std::string said = panel.rest();
    EXPECT_NE(said.find("There is a panel at " + NET + "3 and no mainframe"), said.npos) << said;
    EXPECT_LT(std::chrono::steady_clock::now() - begin, std::chrono::seconds(30));
}

TEST_F(MachineLanPanel, FindsItsMainframeAgain)
{
    const std::string mainframe = NET + "100";
    Program panel(folder, {"--headless", "--no-peer", "--address", NET + "2", "--mainframe", mainframe});
    {
        const Program first({"mainframe", "--address", mainframe});
        panel.until("OP_NORMAL");
        panel.type("DevtabSetPongThreshold 2\n");
        const std::string connected = "> " + std::string(15 - mainframe.size(), ' ') + mainframe;
        std::string table;
        for (int tries = 0; tries < 100 && table.find(connected) == table.npos && !HasFailure(); tries++) {
            panel.type("wait 20\nDevtabShow 1\nsysModel\n");
            table = panel.until("panel board\n");
        }
        EXPECT_NE(table.find(connected), table.npos) << table;
    }
    panel.until("OP_INIT");
    const Program second({"mainframe", "--address", mainframe});
    panel.until("OP_NORMAL");
    panel.type("exit\n");
    EXPECT_EQ(panel.end(), 0);
}

TEST_F(ProgramTest, TerminalCompletesAndRemembers)
{
    BoardAlone board(folder, {}, Program::Console::terminal);
    board.until("-> ");
    board.type("sysSer\t\n");
    board.until("sysSerialNoGet");
    board.until("1 (0x1)\r\n-> ");
    board.type("sysHWReset 0\n");
    board.until("\r\n-> ");
    board.type("\x1B[A\x1B[A\n");  // two lines back, over the reset
    board.until("1 (0x1)\r\n-> ");
    board.type("sp help\n");
    board.until("commas between them.\r\n");
    board.until("-> ");  // comes back below what another task tells
    board.type("nonsense\nexit\n");
    board.until("unknown command");
    EXPECT_EQ(board.end(), 0) << "a slip of the fingers is no failure";
}

// A task that reads lines gets them whole when Enter ends them, and the prompt comes back when it has done.
TEST_F(ProgramTest, TerminalServesWhoHasTakenTheInput)
{
    Program board(folder, {"--modules", "rsenv", "--no-peer", "--service", ownService()}, Program::Console::terminal);
    board.until("-> ");
    board.type("StartConsoleMta\r");
    board.until("what do you want to do?");
    board.type("Q\r");
    board.until("Quitting");
    board.until("-> ");
    board.type("exit\r");
    EXPECT_EQ(board.end(), 0);
}
