// New software may need other logic on the device's boards, which are programmed after a restart of their own.
#include "tests/installation/installation_test.h"

#include "platform/board/sys.h"

namespace fs = std::filesystem;

namespace {

int percent = 0, programmingFailure = 0;
std::string programmed;

// What the module that programs provides.
int svfGetProgress() { return percent; }
// Takes four seconds, with the progress at 0, 25, 50 and 75, and leaves it at 100 whether or not
// the result is a failure.
int svfProgramCPLD(const char* image)
{
    programmed = image;
    for (percent = 0; percent < 100; percent += 25)
        taskDelay(SECOND);
    return programmingFailure;
}
SHELL_COMMAND(svfGetProgress);
SHELL_COMMAND(svfProgramCPLD);

// Writes and shows the identity of board 0 as a technician does.
void identify(int hardware, int logic, int lowest, int version)
{
    // Builds a command line such as "sysCPLDSWIdentSet 0,660", where 0 is the board.
    const auto set = [](const char* command, int value) {
        std::string ignored;
        EXPECT_EQ(shellCall((command + (" 0," + std::to_string(value))).c_str(), &ignored), OK);
    };
    set("sysHWVersionIdentSet", hardware);
    set("sysCPLDSWIdentSet", logic);
    set("sysCPLDMinSWIndexSet", lowest);
    set("sysCPLDSWIndexSet", version);
}

// Watches the console while the table is shown, and cuts out the row of board 0. Without such a
// row, find() gives npos, adding 1 makes it 0, and the first line is returned instead.
std::string identity()
{
    std::string shown;
    io::consoleWatch([&](std::string_view text) { shown += text; });
    shellCall("sysCPLDI2CShow");
    io::consoleWatch({});
    const std::size_t line = shown.find("\n    0 ") + 1;
    return shown.substr(line, shown.find('\n', line) - line);
}

}  // namespace

// Goes through several lives of the board on the same folder. The first installs the package and
// learns that logic follows; each later one starts with the update still due and ends with a
// reset, which liveWithMaster() reports as 0x107.
TEST_F(SlaveTest, LogicIsUpdatedAfterARestart)
{
    const fs::path package = packageWrite(stick);
    fileWrite(package / "firmware" / "sw0661.105", "image");
    // The checksum is the sum of the characters in "image": 105 + 109 + 97 + 103 + 101 = 515.
    fileWrite(package / "firmware" / "cs0661.105", "515");
    packageList(package);
    const int restart = liveWithMaster([&](Master& master) {
        // The board has logic 660 while the package brings 661, so there is something to update.
        identify(1, 660, 130, 7);  // as it was before its hardware was changed
        master.answerTo(Y2Y_PREPARE_INSTALLATION, bytes(u32(2), u16(12), u8{0}));
        // The test copies the package itself, in place of the master, and then reports the copy as
        // done.
        fs::copy(package, folder / "flash2", fs::copy_options::recursive);
        master.ask(Y2Y_FINISH_INSTALLATION, {MASTER_COPY_DONE});
        EXPECT_TRUE(carries(master.expect(Y2Y_REPLY, 0xC4), {SLAVE_LOGIC_FOLLOWS}));
        EXPECT_NE(identity().find("0660"), std::string::npos) << "only looked at";
        master.ask(Y2Y_RESET, {3});
        // Leaves the slave time to carry out the reset, which ends this life.
        taskDelay(SECOND);
    });
    ASSERT_EQ(restart, 0x107);

    struct Case {
        const char* name;
        std::function<void()> before;
        int failure;
        const char* identityAfter;
    };
    const fs::path checksum = folder / "flash2" / "firmware" / "cs0661.105";
    // The order matters, because the cases share the files in flash2: the first spoils the
    // checksum, the second mends it, and the third finds it mended. The first two must leave logic
    // 660 in place, or there would be nothing left to do for the next.
    const Case cases[] = {
        {"a damaged image", [&] { fileWrite(checksum, "1"); }, -3, "0660"},
        {"the module fails", [&] { fileWrite(checksum, "515"), programmingFailure = 10; }, 10, "0660"},
        {"all is well", [] {}, 0, "    0       0002        0661          0105             0100"},
    };
    for (const Case& each : cases) {
        SCOPED_TRACE(each.name);
        const int next = liveWithMaster([&](Master& master) {
            each.before();
            EXPECT_TRUE(carries(master.expect(Y2Y_INFORMATION, 0x72), bytes(u32(0), u32(0), u32(0), u8{0})));
            // The slave has told that it is ready and must now stay silent until the master lets
            // it go on.
            EXPECT_FALSE(master.hear(20 * SECOND));
            master.ask(Y2Y_CONTINUE);
            EXPECT_TRUE(carries(master.expect(Y2Y_REPLY, 0x81), bytes(u16(SLAVE_UPDATES_LOGIC))));
            // A wrong checksum ends the matter before the programming, so that case has no
            // progress to wait for.
            if (each.failure != -3) {
                const auto progress = master.expect(Y2Y_INFORMATION, 0x71);
                EXPECT_EQ(textOf(progress, 12), "sw0661.105");
                // The hardware belongs to the programming alone.
                master.forget();
                master.ask(Y2Y_COMMON_STATUS);
                master.ask(Y2Y_SHORT_ALIVE, {0});
                EXPECT_EQ(master.expect(Y2Y_REPLY).command, 0x82);
            }
            // The result is 1 for success and -1 for a failure, with the reason behind it: when
            // the module returns 10, the message carries -1, 10 and 0.
            const int result = each.failure == 0 ? 1 : -1;
            EXPECT_TRUE(carries(master.expect(Y2Y_INFORMATION, 0x72, 20),
                                bytes(u32(result), u32(each.failure), u32(0), u8{0})));
            EXPECT_FALSE(master.hear(20 * SECOND)) << "a master would take it as a new end";
            EXPECT_NE(identity().find(each.identityAfter), std::string::npos) << identity();
            master.ask(Y2Y_RESET, {3});
            taskDelay(SECOND);
        });
        EXPECT_EQ(next, 0x107);
    }

    // Nobody is there to let it go on: the device works as it is.
    liveWithMaster([&](Master& master) {
        master.expect(Y2Y_INFORMATION, 0x72);
        // Longer than the 20 seconds of silence that the cases above expect, and this time no
        // Y2Y_CONTINUE is sent.
        taskDelay(31 * SECOND);
        taskSpawn(
            "Command", 100, 0, 10000, +[] { taskDelay(1000 * SECOND); });
        EXPECT_TRUE(carries(master.expect(Y2Y_REPLY, 0x81, 6), {1, 0}));
        EXPECT_EQ(sysGPRGet(), 0u);
    });
}

TEST_F(SlaveTest, ComponentsAreInitialisedInTheirOrder)
{
    static std::string cleared;
    // Stands in for the board's ClearState and notes the kinds in the order of the calls. It has
    // to be a plain function pointer, which can't capture anything, so cleared is static.
    static const kernel::Symbol clearState(
        "ClearState", +[](int kind, int) {
            cleared += static_cast<char>(kind);
            return 1;
        });
    struct Case {
        u32 components;
        const char* refusal;
        // 0 means that the life ends without a restart.
        int restart = 0;
        std::vector<std::string> settings{};
    };
    const Case cases[] = {
        {0x3, ""},
        {0x4, ""},  // only of a mainframe
        {0x30, "common error\n-> checking flash0 failed"},
        {0x100000, ""},
        {0x100000, "", 0x100, {"rack=0x11"}},
        {0x300, ""},
        {0x2000, "", 0x101},
    };
    for (const Case& each : cases) {
        SCOPED_TRACE(each.components);
        // Written anew for each case, since some of the cases delete them.
        write("ramdisk/file", "");
        write("hd0/clip", "");
        write("flash1/envir_cp.ini", "");
        cleared.clear();
        const int restart = liveWithMaster(
            [&](Master& master) {
                // Drops what the slave said while starting, so that the next message heard belongs
                // to Y2Y_REINIT.
                master.forget();
                // Without its volume the check of flash0 must fail, which gives the refusal
                // expected for 0x30.
                if (each.components == 0x30)
                    io::volumeRemove("/flash0");
                master.ask(Y2Y_REINIT, bytes(u32(each.components)));
                const auto answer = master.hear(5 * SECOND);
                // No answer at all counts as an empty text too, which also suits the cases that
                // restart.
                EXPECT_EQ(answer ? textOf(*answer, 4) : "", each.refusal);
                EXPECT_EQ(cleared, each.components == 0x300 ? "AaOo" : "");
            },
            each.settings);
        EXPECT_EQ(restart, each.restart);
        // Either bit of the mask empties the RAM disk: 0x3 has the lowest and 0x2000 the other,
        // while 0x30 & 0x2001 is 0 and the file stays.
        EXPECT_EQ(fs::exists(folder / "ramdisk" / "file"), (each.components & 0x2001) == 0);
        // Only the case with a rack setting may lose the clip; the same component without that
        // setting must leave it alone.
        EXPECT_EQ(fs::exists(folder / "hd0" / "clip"), each.settings.empty());
        EXPECT_EQ(fs::exists(folder / "flash1" / "envir_cp.ini"), each.components != 0x2000);
    }
}
