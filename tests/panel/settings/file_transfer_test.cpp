// Single files on their way: clips and stills, the environment, and whole directories.

#include "com/core/tasks.h"
#include "com/files/tftp_directory.h"
#include "com/messages/command.h"
#include "com/messages/dispatcher.h"
#include "com/messages/warning_dialog.h"
#include "com/network/addresses.h"
#include "com/tally/gpi.h"
#include "panel/settings/control_panel.h"
#include "panel/settings/environment.h"
#include "panel/state/panel_state.h"
#include "platform/io/listing.h"
#include "platform/kernel/job.h"
#include "tests/panel/settings/panel_and_server.h"

#include <fstream>

namespace {

constexpr TCmdDestObj PANEL{CD_PANEL, 1}, ENVIRONMENT{CD_PANEL, 3};
constexpr u8 TFTP_GET = 1, TFTP_PUT = 2, FTP_GET = 3, FTP_PUT = 4, ABORT = 0xFF;
enum Error { NONE, LOCAL_FILE, CONNECTION, BROKEN };

class FileTransfer : public PanelAndServer {
protected:
    FileTransfer()
    {
        std::filesystem::create_directories(folder + "/stick");
        text.resize(200000);
        for (std::size_t i = 0; i < text.size(); ++i)
            text[i] = static_cast<char>(i * 31 + i / 251);
    }

    int runWithStick(const std::function<void()>& body)
    {
        return runPanel([&] {
            board::set("files.user", "target");
            board::set("files.password", "key");
            board::stick(folder + "/stick");
            taskDelay(200);  // until it is found
            body();
        });
    }

    template <class... Values>
    static void send(TCmdDestObj to, EArgClass argumentClass, u8 kw, const Values&... values)
    {
        const ModelLock model;
        CCommandSender().Send(TO_SELF, argumentClass, to, kw, values...);
    }
    static void start(u8 mode, std::string_view local, std::string_view remote, const char* server = SERVER)
    {
        send(PANEL, AC_SET_ABSOLUTE, CMpControlPanel::FileTransfer, mode, u32(net::inet_addr(server)), local, remote);
    }
    static int result()
    {
        EXPECT_TRUE(waitUntil([] { return panelState().now.fileXferMode == 0; }));
        return panelState().now.fileXferError;
    }

    std::string text;
};

TEST_F(FileTransfer, CopiesClipsAndStills)
{
    struct Case {
        u8 mode;
        const char *local, *remote;
        Error error;
    };
    const Case cases[] = {
        {FTP_PUT, "/bd/clip", "/flash/clip", NONE},
        {FTP_GET, "/bd/one", "/flash/clip", NONE},
        {TFTP_PUT, "/bd/clip", "/apps/clip", NONE},
        {TFTP_GET, "/bd/two", "/apps/clip", NONE},
        {FTP_GET, "/bd/clip", "/flash/missing", CONNECTION},
        {FTP_PUT, "/bd/missing", "/flash/clip", LOCAL_FILE},
        {FTP_GET, "/flash/mymf.txt", "/flash/clip", LOCAL_FILE},  // nobody's to replace,
        {TFTP_PUT, "/bd/../flash/x", "/apps/x", LOCAL_FILE},      // or to fetch
        {TFTP_GET, "/bd/SW4420.012/x", "/apps/clip", LOCAL_FILE},
        {TFTP_GET, "/bd/clip", "/apps/missing", BROKEN},
    };
    const int end = runWithStick([&] {
        EXPECT_EQ(io::writeWhole("/bd/clip", text), OK);
        io::mkdir("/bd/sw4420.012");
        for (const Case& one : cases) {
            start(one.mode, one.local, one.remote);
            EXPECT_EQ(result(), one.error) << int{one.mode} << ' ' << one.local << ' ' << one.remote;
        }
        for (const char* copied : {"/bd/clip", "/bd/one", "/bd/two"})
            EXPECT_TRUE(contents(copied) == text) << copied;
        EXPECT_EQ(contents("/flash/mymf.txt"), "");
    });
    EXPECT_EQ(end, 0);
}

// A stranger would hear the password.
TEST_F(FileTransfer, LogsInAtTheMainframeAloneWhenAskedFromOutside)
{
    const int end = runWithStick([&] {
        EXPECT_EQ(io::writeWhole("/bd/clip", text), OK);
        const u32 server = net::inet_addr(SERVER), stranger = net::inet_addr("10.1.2.8");
        const auto ask = [&](std::span<const u8> message) {
            const ModelLock model;
            CMsgDispatcher::GetInstance()->DispatchMsg(message, nullptr, stranger);
        };
        enum Way { AT_ONCE, BY_A_CONTACT };
        const auto isSent = [&](u8 mode, const char* remote, u32 mainframe, Way way = AT_ONCE) {
            std::array<u8, 27> command;
            Writer message(command);
            message.put(u8{AC_SET_ABSOLUTE << 5 | (command.size() - 1)});
            message.put(PANEL);
            message.put(u8{CMpControlPanel::FileTransfer});
            message.put(mode);
            message.put(server);
            message.putText("/bd/clip");
            EXPECT_TRUE(message.putText(remote));
            CIPAddress::GetInstance()->SetMyMFAddress(mainframe);
            if (way == BY_A_CONTACT) {
                constexpr TCmdDestObj CONTACT{CD_GPI, CGPI::FIRST_OF_PANEL};
                CCommandComposer contact;
                contact.New(AC_SET_ABSOLUTE, CONTACT, CGPI::Command);
                contact.Append(std::span<const u8>(command));
                ask(contact.Complete());
                contact.New(AC_EVENT, CONTACT, CGPI::Trigger);
                ask(contact.Complete());
            } else {
                ask(command);
            }
            EXPECT_EQ(result(), NONE);
            bool isThere = false;
            onServer([&] { isThere = contents(remote) == text; });
            return isThere;
        };
        EXPECT_FALSE(isSent(FTP_PUT, "/flash/x", stranger));
        EXPECT_TRUE(isSent(FTP_PUT, "/flash/x", server));
        EXPECT_TRUE(isSent(TFTP_PUT, "/apps/xy", stranger)) << "without a password";
        EXPECT_FALSE(isSent(FTP_PUT, "/flash/y", stranger, BY_A_CONTACT));
        EXPECT_TRUE(isSent(FTP_PUT, "/flash/y", server, BY_A_CONTACT));
    });
    EXPECT_EQ(end, 0);
}

// Does one thing after the other: what it is told while a file moves it hears when it has the whole file.
class PatientDisk {
public:
    static constexpr const char* ADDRESS = "10.1.2.10";

    std::string_view afterFile;

    void run()
    {
        const io::Descriptor door = listeningAt(21), dataDoor = listeningAt(200);
        for (;;) {
            const io::Descriptor control(net::accept(door, nullptr, nullptr));
            const auto say = [&](std::string_view text) {
                io::write(control, text.data(), static_cast<int>(text.size()));
            };
            say("220 ready\r\n");
            std::string line;
            for (char character; io::read(control, &character, 1) == 1;) {
                line += character;
                if (character != '\n')
                    continue;
                for (const auto& [command, reply] : REPLIES)
                    if (line.starts_with(command))
                        say(reply);
                if (line.starts_with("STOR")) {
                    const io::Descriptor data(net::accept(dataDoor, nullptr, nullptr));
                    for (std::array<char, 4096> block; io::read(data, block.data(), block.size()) > 0;)
                        ;
                    say(afterFile);
                }
                line.clear();
            }
        }
    }

private:
    static constexpr std::pair<const char*, std::string_view> REPLIES[] = {
        {"USER", "331 who?\r\n"},
        {"PASS", "230 in\r\n"},
        {"TYPE", "200 yes\r\n"},
        {"CWD", "250 there\r\n"},
        {"PASV", "227 (10,1,2,10,0,200)\r\n"},
        {"STOR", "150 now\r\n"},
        {"QUIT", "221 bye\r\n"},
    };

    static io::Descriptor listeningAt(int port)
    {
        io::Descriptor door(net::socket(AF_INET, SOCK_STREAM, 0));
        const sockaddr_in own = net::socketAddress(0, port);
        net::bind(door, reinterpret_cast<const sockaddr*>(&own), sizeof own);
        net::listen(door, 1);
        return door;
    }
};

// The panel tells now and then that it is still there. Each server answers this when it likes, or never.
TEST_F(FileTransfer, NeedsNoAnswerWhileAFileMoves)
{
    constexpr int REMINDERS = 2, BLOCKS = 1001, BLOCK = 4096;
    constexpr std::pair<std::string_view, Error> CASES[] = {
        {"200 here\r\n200 here\r\n226 stored\r\n", NONE},
        {"226 stored\r\n200 here\r\n200 here\r\n", NONE},
        {"502 what?\r\n502 what?\r\n226 stored\r\n", NONE},
        {"226 stored\r\n502 what?\r\n502 what?\r\n", NONE},
        {"226 stored\r\n", NONE},
        {"200 here\r\n200 here\r\n426 broken off\r\n", BROKEN},
        {"426 broken off\r\n200 here\r\n200 here\r\n", BROKEN},
        {"426 broken off\r\n", BROKEN},
        {"200 here\r\n200 here\r\n", BROKEN},
    };
    const int end = runWithStick([&] {
        EXPECT_EQ(io::writeWhole("/bd/clip", std::string(REMINDERS * BLOCKS * BLOCK, 'x')), OK);
        PatientDisk disk;
        taskHostSet(2);
        net::boardAddressSet(disk.ADDRESS);
        taskSpawnJob("disk", 100, 60000, [&] { disk.run(); });
        taskHostSet(0);
        for (const auto& [replies, error] : CASES) {
            disk.afterFile = replies;
            start(FTP_PUT, "/bd/clip", "/clips/clip", disk.ADDRESS);
            EXPECT_EQ(result(), error) << replies;
        }
        start(FTP_PUT, "/bd/clip", "/clips/clip", disk.ADDRESS);
        EXPECT_TRUE(waitUntil([] { return panelState().now.fileXferBytesTransferred > 0; }));
        send(PANEL, AC_SET_ABSOLUTE, CMpControlPanel::FileTransfer, ABORT);
        taskDelay(sysClkRateGet());
        EXPECT_EQ(panelState().now.fileXferMode, 0) << "nor when the copy is given up";
    });
    EXPECT_EQ(end, 0);
}

// Half a clip, of a panel that has lost its power, takes room that nobody can free. Another panel may be copying now.
TEST_F(FileTransfer, RemovesWhatWasForgottenBesideAFile)
{
    const int end = runWithStick([&] {
        const std::string stick = folder + "/stick/";
        for (const std::string name : {"forgotten.~new", "busy.~new", "clip"}) {
            EXPECT_EQ(io::writeWhole(("/bd/" + name).c_str(), "half"), OK);
            const auto now = std::filesystem::last_write_time(stick + name);
            if (name != "busy.~new")
                std::filesystem::last_write_time(stick + name, now - std::chrono::hours(48));
        }
        onServer([] { EXPECT_EQ(io::writeWhole("/flash/new", "whole"), OK); });
        start(FTP_GET, "/bd/new", "/flash/new");
        EXPECT_EQ(result(), NONE);
        EXPECT_EQ(io::namesIn("/bd"), (std::vector<std::string>{"busy.~new", "clip", "new"}));
    });
    EXPECT_EQ(end, 0);
}

TEST_F(FileTransfer, CanBeGivenUp)
{
    const int end = runWithStick([&] {
        std::string large;
        for (int i = 0; i < 40; ++i)
            large += text;
        onServer([&] { EXPECT_EQ(io::writeWhole("/flash/large", large), OK); });
        start(FTP_GET, "/bd/clip", "/flash/large");
        EXPECT_TRUE(waitUntil([] { return panelState().now.fileXferBytesTransferred > 0; }));
        start(FTP_GET, "/bd/other", "/flash/large");  // one at a time
        send(PANEL, AC_SET_ABSOLUTE, CMpControlPanel::FileTransfer, ABORT);
        EXPECT_EQ(result(), NONE);
        taskDelay(100);
        EXPECT_EQ(panelState().now.fileXferBytesTransferred, 0u);
        std::string names;
        for (const auto& entry : std::filesystem::directory_iterator(folder + "/stick"))
            names += entry.path().filename().string() + ' ';
        EXPECT_EQ(names, "");
    });
    EXPECT_EQ(end, 0);
}

// The operator is asked, and the panel begins anew with what it has fetched.
TEST_F(FileTransfer, TakesTheEnvironmentAlong)
{
    const Stored<u32> server = net::inet_addr(SERVER);
    constexpr std::string_view path = "\\apps";
    const int end = runPanel([&] {
        const auto load = [&] { send(ENVIRONMENT, AC_EVENT, CMpCpEnvironment::LoadEnvironment, server, path); };
        const auto dialog = [] {
            const auto message = CWarningTarget::GetInstance()->GetLastWarnDlgMsg();
            return std::string(reinterpret_cast<const char*>(message.data()), message.size());
        };
        for (const u8 side : {u8{1}, u8{0}}) {  // what was changed last goes along, also before there is a file
            send(ENVIRONMENT, AC_SET_ABSOLUTE, CMpCpEnvironment::CutRight, side);
            SetOperationPhase(OP_INIT);  // another panel has just loaded an application
            send(ENVIRONMENT, AC_EVENT, CMpCpEnvironment::StoreEnvironment, server, path);
            taskDelay(100);
            SetOperationPhase(OP_NORMAL);
            taskDelay(100);
            const std::string expected = "CutRight=" + std::to_string(side) + "\r\n";
            onServer([&] { EXPECT_NE(contents("/apps/envir_cp.ini").find(expected), std::string::npos) << expected; });
        }
        send(ENVIRONMENT, AC_EVENT, CMpCpEnvironment::StoreEnvironment, server, std::string_view("\\other"));
        EXPECT_TRUE(waitUntil([&] { return dialog().find("TFTP copy failed") != std::string::npos; }));

        load();
        taskDelay(100);
        EXPECT_NE(dialog().find("Do you really want to continue?"), std::string::npos);
        send({CD_SYSTEM, 2}, AC_EVENT, CWarningTarget::WarningDialogOn, u8{1});  // as the menu sends it
        send(ENVIRONMENT, AC_EVENT, CMpCpEnvironment::LoadEnvironment, server, std::string_view("\\elsewhere"));
        taskDelay(100);
        EXPECT_EQ(contents("/ramdisk/envir_cp.ini").find("NOBODY"), std::string::npos) << "has agreed to that one";
        load();
        load();
        taskDelay(1000);
        ADD_FAILURE() << "no reset";
    });
    EXPECT_EQ(end, RESET);
    EXPECT_TRUE(std::filesystem::exists(folder + "/ramdisk/envir_cp.ini"));
}

// Until the operator has pulled the stick, the panel goes on with its own settings, and doesn't write them over the
// loaded ones. When he cancels, they are its own again.
TEST_F(FileTransfer, KeepsALoadedEnvironmentForTheNextStart)
{
    const Stored<u32> server = net::inet_addr(SERVER);
    constexpr std::string_view path = "\\apps", LOADED = "[CPENVIR]\r\nCutRight=0\r\n", FILE = "/ramdisk/envir_cp.ini";
    std::ofstream(folder + "/board.ini") << "type = 0x1F\n";
    const int end = runWithStick([&] {
        onServer([&] { io::writeWhole("/apps/envir_cp.ini", LOADED); });
        const auto load = [&] {
            send(ENVIRONMENT, AC_EVENT, CMpCpEnvironment::LoadEnvironment, server, path);
            taskDelay(200);
        };
        const auto turnAKnob = [&](u8 value) {
            send(ENVIRONMENT, AC_SET_ABSOLUTE, CMpCpEnvironment::CutRight, value);
            taskDelay(1000);
        };
        load();
        send({CD_SYSTEM, 2}, AC_EVENT, CWarningTarget::WarningDialogOn, u8{1});
        load();
        for (const u8 value : {1, 0, 1}) {
            turnAKnob(value);
            EXPECT_EQ(contents(FILE.data()), LOADED);
        }
        const auto question = CWarningTarget::GetInstance()->GetLastWarnDlgMsg();
        constexpr std::string_view LABEL = "Cancel";
        const auto cancel = std::ranges::search(question, LABEL).end() + 1;  // its text is empty
        {
            const ModelLock model;
            CMsgDispatcher::GetInstance()->DispatchMsg({cancel, question.end()}, nullptr, 0);
        }
        taskDelay(1000);
        EXPECT_NE(contents(FILE.data()).find("CutRight=1\r\n"), std::string::npos);
    });
    EXPECT_EQ(end, 0);
}

TEST_F(FileTransfer, CopiesWholeDirectories)
{
    constexpr struct {
        std::string_view line, name;
    } LINES[] = {
        {"  a.bin \r\n", "a.bin"},   {"sub\\dir\\b.ini\r\n", "b.ini"},
        {"my file.txt", "file.txt"}, {"x-y.bin\t\r\n", "y.bin"},
        {"c.bin;\r\n", ""},          {"\r\n", ""},
    };
    for (const auto& [line, name] : LINES)
        EXPECT_EQ(fileNameIn(line), name) << line;
    const int end = runPanel([&] {
        io::mkdir("/ramdisk/from");
        io::mkdir("/ramdisk/from/below");
        io::mkdir("/ramdisk/to");
        io::writeWhole("/ramdisk/from/a.bin", text);
        io::writeWhole("/ramdisk/from/b.bin", "b");
        EXPECT_TRUE(PutFiles("/ramdisk/from/", SERVER, "\\apps\\"));
        onServer([] {
            EXPECT_EQ(contents("/apps/contents.cnt"), "a.bin\r\nb.bin\r\n");
            io::remove("/apps/b.bin");
        });
        EXPECT_TRUE(GetFiles(SERVER, "\\apps\\", "/ramdisk/to/"));
        EXPECT_TRUE(contents("/ramdisk/to/a.bin") == text);
        EXPECT_EQ(contents("/ramdisk/to/b.bin"), "");
        EXPECT_FALSE(GetFiles(SERVER, "\\apps\\none\\", "/ramdisk/to/"));
    });
    EXPECT_EQ(end, 0);
}

}  // namespace
