/*
 * Checks how a board keeps its settings: what is stored, what holds only until the next start, and
 * what is refused. Most tests set values in one life and read them in the next, so a scene depends
 * on the one before it. The settings live in board.ini in the board's folder, and the last test
 * writes and reads that file directly, starting the board again after each change. The clock and
 * the warning about an address in use are checked here too.
 */
#include "tests/platform/board/life.h"

#include "platform/board/settings.h"
#include "platform/board/snmp.h"
#include "platform/io/device.h"
#include "platform/kernel/shell.h"
#include "platform/net/lan.h"
#include "platform/net/net.h"

#include <ctime>
#include <fstream>
#include <sstream>

namespace {

template <class... More>
std::string text(int (*get)(char*, More...), More... more)
{
    // If a getter answers OK without writing anything, this word shows up in the comparison.
    char answer[64] = "untouched";
    return get(answer, more...) == OK ? answer : "ERROR";
}

std::string dateAndTime()
{
    int year, month, day, hour, minute, second;
    EXPECT_EQ(sysDateGet(&year, &month, &day), OK);
    EXPECT_EQ(sysTimeGet(&hour, &minute, &second), OK);
    char answer[64];
    std::snprintf(answer, sizeof answer, "%d-%d-%d %d:%02d:%02d", year, month, day, hour, minute, second);
    return answer;
}

}  // namespace

TEST_F(BoardTest, SettingsComeBackAfterARestart)
{
    live([] {
        EXPECT_EQ(text(sysDeviceNameGet, 32), "");
        EXPECT_EQ(sysDeviceNameSet("Studio 1, panel left"), OK);
        EXPECT_EQ(sysApplicationIDSet(4711), OK);
        EXPECT_EQ(sysIPAddressSet("127.0.7.8", 0), OK);
        EXPECT_EQ(sysIPAddressSet("127.0.7.9", 1), OK) << "in force, not stored";
        EXPECT_EQ(text(sysIPAddressGet, 0), "127.0.7.9");
        EXPECT_EQ(sysIPAddressSet("127.0.7.999", 0), ERROR);
        EXPECT_EQ(sysSubnetMaskSet(0xFFFFFF00, 0), OK);
        // A refused value leaves the one before it in place, as the next life finds the mask
        // 0xFFFFFF00.
        EXPECT_EQ(sysSubnetMaskSet(0, 0), ERROR);
        EXPECT_EQ(sysGatewaySet("127.0.7.1", 0), OK);
        EXPECT_EQ(sysTouchPanelAdjustmentSave(51, 949, 52, 948, 0xFFFF, 1, 1), OK);
        EXPECT_EQ(sysPartitionStatusSet("/flash2", 2), OK);
        EXPECT_EQ(sysApplicationVersionSet("/flash2", 512, 3), OK);
        EXPECT_EQ(sysPartitionActivate("/flash2"), OK);
        EXPECT_EQ(text(sysCurrentPartitionGet), "/flash1") << "until the next start";
        // The refusal doesn't undo the choice of /flash2, which the next life starts with.
        EXPECT_EQ(sysPartitionActivate("/flash3"), ERROR);
        EXPECT_EQ(sysSNMPLocationSet("Hall 4"), OK);
        EXPECT_EQ(sysSNMPLocationSet(std::string(128, 'x').c_str()), ERROR);
        // Typed without arguments in the shell, a setter has to refuse; the next life shows that
        // the values are still there.
        for (const char* typedAlone : {"sysDeviceNameSet", "sysApplicationIDSet", "sysSNMPLocationSet"})
            EXPECT_EQ(shellCall(typedAlone), ERROR) << typedAlone << " would take away what is set";
    });
    live([] {
        EXPECT_EQ(text(sysDeviceNameGet, 32), "Studio 1, panel left");
        // The size counts the closing zero, so 9 leaves room for the eight characters of "Studio
        // 1".
        EXPECT_EQ(text(sysDeviceNameGet, 9), "Studio 1");
        EXPECT_EQ(sysApplicationIDGet(), 4711);
        EXPECT_EQ(text(sysIPAddressGet, 0), "127.0.7.8");
        u32 mask = 0;
        EXPECT_EQ(sysSubnetMaskGet(&mask), OK);
        EXPECT_EQ(mask, 0xFFFFFF00u);
        EXPECT_EQ(text(sysGatewayGet, 0), "127.0.7.1");
        short limits[4], checksum;
        u8 swap, valid;
        sysTouchPanelAdjustmentLoad(limits, limits + 1, limits + 2, limits + 3, &checksum, &swap, &valid);
        EXPECT_EQ(std::vector(limits, limits + 4), (std::vector<short>{51, 949, 52, 948}));
        // The checksum was saved as 0xFFFF, which reads as -1 in a signed short.
        EXPECT_TRUE(checksum == -1 && swap == 1 && valid == 1);
        u16 status, version;
        u8 patch;
        EXPECT_EQ(sysPartitionStatusGet("/flash2", &status), OK);
        // The 2 set in the first life, now together with 0x100.
        EXPECT_EQ(status, 0x102) << "installed and complete";
        EXPECT_EQ(sysApplicationVersionGet("/flash2", &version, &patch), OK);
        EXPECT_TRUE(version == 512 && patch == 3);
        EXPECT_EQ(text(sysCurrentPartitionGet), "/flash2");
        // /flash stands for the partition in use, so it has moved along with the activation.
        EXPECT_EQ(io::hostPath("/flash/x"), io::hostPath("/flash2/x"));
        EXPECT_EQ(text(sysSNMPLocationGet, 128), "Hall 4");
    });
}

TEST_F(BoardTest, ALineLeadsToOnePort)
{
    live([] { EXPECT_EQ(board::settings().text("port2"), "/dev/pts/7"); }, {"port2=/dev/pts/7", "port3=/dev/pts/8"});
    live(
        [] {
            // Settings given at a start are stored: port3 still has its line although this start
            // doesn't name it. Giving port 2's line to port 1 takes it away from port 2.
            EXPECT_EQ(board::settings().text("port1"), "/dev/pts/7");
            EXPECT_EQ(board::settings().text("port2"), "");
            EXPECT_EQ(board::settings().text("port3"), "/dev/pts/8");
        },
        {"port1=/dev/pts/7"});
}

TEST_F(BoardTest, DateIsTheBoardsOwn)
{
    const time_t before = time(nullptr);
    live([] {
        EXPECT_EQ(sysDateAndTimeSet(2031, 5, 17, 20, 15, 0), OK);
        EXPECT_EQ(dateAndTime(), "2031-5-17 20:15:00");
        // 31 February, month 13, 31 April and hour 24 are refused, and the clock isn't touched:
        // the time below counts on from 20:15:00.
        for (const auto& [month, day, hour] : {std::array{2, 31, 12}, {13, 1, 12}, {4, 31, 12}, {5, 17, 24}})
            EXPECT_EQ(sysDateAndTimeSet(2031, month, day, hour, 0, 0), ERROR) << month << '/' << day;
        taskDelay(90 * sysClkRateGet());
        EXPECT_EQ(dateAndTime(), "2031-5-17 20:16:30");
    });
    live([] { EXPECT_EQ(dateAndTime(), "2031-5-17 20:15:00"); });  // a test's clock begins anew
    // The 90 seconds pass in simulated time only, and setting the board's date to 2031 hasn't
    // moved the machine's clock.
    EXPECT_LT(time(nullptr) - before, 60);
}

TEST_F(BoardTest, AddressConflictIsLogged)
{
    live([] {
        net::lanSimulate({});
        taskHostSet(1);
        net::boardAddressSet("10.0.0.7");
        taskHostSet(0);
        logRingIODrv();
        logRingIODevCreate("/lrio");
        const int log = io::open("/lrio", O_RDWR);
        logFdAdd(log);
        // Names the text to look for. LOG_NEXT then hands out a line from that text on, or fails
        // if none has come.
        io::ioctl(log, io::LOG_WATCH, "is using my IP address");
        // A free address first, to show that a change alone logs nothing.
        EXPECT_EQ(sysIPAddressSet("10.0.0.8", 1), OK);
        taskDelay(4);
        char line[64] = "";
        EXPECT_NE(io::ioctl(log, io::LOG_NEXT, line), OK);
        EXPECT_EQ(sysIPAddressSet("10.0.0.7", 1), OK);
        taskDelay(4);
        EXPECT_EQ(io::ioctl(log, io::LOG_NEXT, line), OK);
        EXPECT_TRUE(std::string(line).starts_with("is using my IP address 10.0.0.7")) << line;
    });
}

TEST_F(BoardTest, ASlipInTheSettingsIsNamedAndLeftAlone)
{
    const std::string file = (folder / "board.ini").string();
    const auto complaints = [&](const std::string& lines) {
        write("board.ini", lines);
        std::string printed;
        io::consoleWatch([&](std::string_view text) { printed += text; });
        board::start(folder.string());
        // The watcher writes into a local string, so it has to be taken off before this returns.
        io::consoleWatch({});
        return printed;
    };
    struct Case {
        const char *line, *fault;
    };
    for (const Case& each : {Case{"tpye = 3", "unknown setting \"tpye\""},
                             {"application = 0x1G", "setting \"application\" can't be \"0x1G\""},
                             {"application", "\"application\" is not \"key = value\""},
                             {"mac = 02:00", "setting \"mac\" can't be \"02:00\""}}) {
        // The slip stands between two good lines, hence the 2 in the message; the lines before and
        // after it must still count.
        EXPECT_EQ(complaints("serial = 5\n" + std::string(each.line) + "\nname = Left\n"),
                  file + ":2: " + each.fault + "; this line is left alone\n");
        EXPECT_EQ(sysSerialNoGet(), 5);
        EXPECT_EQ(text(sysDeviceNameGet, 32), "Left") << "what follows holds";
        EXPECT_EQ(sysApplicationIDGet(), 4410) << "the default";
        EXPECT_EQ(sysDeviceNameSet("Right"), OK) << "settings can still be stored";
    }
    // None of this is a slip: comments with either sign, blanks around a line or none around the
    // equals sign, a missing last line end, and a key given twice, where the later one holds.
    EXPECT_EQ(complaints("; mine\nmac=02:00:00:00:00:07\n  type=0x1F  \n# name = \nserial = 7\nserial = 8"), "");
    EXPECT_EQ(sysDeviceTypeGet(), 0x1F);
    EXPECT_EQ(sysSerialNoGet(), 8);

    // What is stored takes the place of its line or of the comment for it; the rest stays as somebody wrote it.
    EXPECT_EQ(sysDeviceNameSet("Left"), OK);
    // The file has no line for this key, so one is added at the end, after the line end that was
    // missing there. The name instead takes the place of "# name = ".
    EXPECT_EQ(sysApplicationIDSet(9), OK);
    std::ostringstream written;
    written << std::ifstream(file).rdbuf();
    EXPECT_EQ(written.str(),
              "; mine\nmac=02:00:00:00:00:07\n  type=0x1F  \nname = Left\nserial = 7\nserial = 8\napplication = 9\n");
    EXPECT_EQ(std::filesystem::status(file).permissions(), std::filesystem::perms(0600)) << "there are passwords in it";
}
