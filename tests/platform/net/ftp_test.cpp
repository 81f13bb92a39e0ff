#include "tests/platform/net/disks.h"
#include "tests/platform/net/lives.h"

#include "platform/net/net.h"
#include "platform/net/transfer.h"

#include <algorithm>
#include <gtest/gtest.h>

namespace {

constexpr const char* DEVICE = "127.0.0.3";

void device()
{
    diskAdd("/ramdisk");
    on(1, [] {
        diskAdd("/flash");
        diskAdd("/flash1");
        diskAdd("/ramdisk");
        net::serversStart("key");
    });
    kernel::settle();
}

int descriptorsFree() { return io::Descriptor(io::open("/ramdisk", O_RDONLY)); }

int stored(int control, int data, const std::string& text)
{
    EXPECT_EQ(io::write(data, text.data(), static_cast<int>(text.size())), static_cast<int>(text.size()));
    io::close(data);
    return ftpReplyGet(control);
}

void bothModes()
{
    device();
    const std::string text = pattern(300000);
    const int first = descriptorsFree();
    const int control = ftpHookup(DEVICE);
    ASSERT_GE(control, 0);
    EXPECT_EQ(ftpCommand(control, "STOR early"), 5) << "before the login";
    EXPECT_EQ(ftpLogin(control, "target", "key", ""), 0);
    EXPECT_EQ(ftpCommand(control, "TYPE I"), 2);
    EXPECT_EQ(ftpCommand(control, "CWD %s", "/flash1"), 2);
    EXPECT_EQ(ftpCommand(control, "MKD %s", "boot"), 2);
    EXPECT_EQ(ftpCommand(control, "CWD %s", "boot"), 2);

    int data = ftpDataConnInitPassiveMode(control);
    EXPECT_EQ(ftpCommand(control, "STOR %s", "passive.bin"), 1);
    EXPECT_EQ(stored(control, data, text), 2);
    EXPECT_TRUE(on(1, [] { return fileRead("/flash1/boot/passive.bin"); }) == text);

    data = ftpDataConnInit(control);
    EXPECT_EQ(ftpCommand(control, "RETR %s", "passive.bin"), 1);
    data = ftpDataConnGet(data);
    EXPECT_EQ(ftpCommand(control, "NOOP"), 2) << "answered while a file moves";
    EXPECT_TRUE(restOf(data) == text);
    io::close(data);
    EXPECT_EQ(ftpReplyGet(control), 2);

    // Names that would leave the flash volumes, or end the line.
    for (const char* name : {"/ramdisk", "..", "/flash1/../ramdisk", "/"})
        EXPECT_EQ(ftpCommand(control, "CWD %s", name), 5) << name;
    EXPECT_EQ(ftpCommand(control, "DELE %s", "x\r\nDELE passive.bin"), 5);
    EXPECT_EQ(ftpCommand(control, "DELE %s", "passive.bin"), 2) << "it was still there";
    EXPECT_EQ(ftpCommand(control, "QUIT"), 2);
    EXPECT_EQ(ftpCommand(control, "NOOP"), -1);
    io::close(control);
    EXPECT_EQ(descriptorsFree(), first);
}

void wholeTransfers()
{
    device();
    const int first = descriptorsFree();
    int control;
    int data;
    EXPECT_EQ(ftpXfer(DEVICE, "target", "wrong", "", "STOR %s", "/flash", "clip", &control, &data), -1);
    EXPECT_EQ(ftpXfer(DEVICE, "target", "key", "", "RETR %s", "/flash", "missing", &control, &data), -1);
    EXPECT_EQ(ftpXfer("127.0.0.77", "target", "key", "", "RETR %s", "", "clip", &control, &data), -1);
    EXPECT_EQ(descriptorsFree(), first) << "nothing is left open";

    on(1, [] { fileWrite("/flash/clip", "old"); });
    for (const bool givenUp : {true, false}) {
        ASSERT_EQ(ftpXfer(DEVICE, "target", "key", "", "STOR %s", "/flash", "clip", &control, &data), 0);
        io::write(data, "new", 3);
        if (givenUp) {
            EXPECT_GT(ftpCommand(control, "ABOR"), 0);
        }
        io::close(data);
        if (!givenUp) {
            EXPECT_EQ(ftpReplyGet(control, 1), 2);
        }
        io::close(control);
        taskDelay(10);
        EXPECT_EQ(on(1, [] { return fileRead("/flash/clip"); }), givenUp ? "old" : "new");
    }
}

void otherPorts()
{
    for (const char* service : {"ftpd", "ftp"})
        net::servicePortSet(service, 2121);
}

}  // namespace

TEST(MemoryLan, MovesFilesByFtpInBothModes) { live(IN_MEMORY, bothModes); }
TEST(MemoryLan, ReplacesFilesByWholeOnesOnly) { live(IN_MEMORY, wholeTransfers); }
TEST(MachineLan, MovesFilesByFtpInBothModes)
{
    live(ON_THE_MACHINE, [] {
        otherPorts();
        bothModes();
    });
}

TEST(MachineLan, GoesOnWithoutAServerWhosePortIsTaken)
{
    live(ON_THE_MACHINE, [] {
        std::string printed;
        io::consoleWatch([&](std::string_view text) { printed += text; });
        for (const auto& [type, service, port] :
             {std::tuple{SOCK_STREAM, "ftpd", 2121}, std::tuple{SOCK_DGRAM, "nfsd", 20490}}) {
            const sockaddr_in place{AF_INET, htons(static_cast<u16>(port)), {}, {}};
            const int taken = net::socket(AF_INET, type, 0);
            EXPECT_EQ(net::bind(taken, reinterpret_cast<const sockaddr*>(&place), sizeof place), 0);
            net::servicePortSet(service, port);
        }
        net::servicePortSet("tftpd", 6969);
        net::servicePortSet("portmapd", 20111);
        net::serversStart("key");
        EXPECT_EQ(nfsdInit(1, 1, 25, 0, 0, 0), 0);
        for (int ticks = 0; ticks < 1000 && std::ranges::count(printed, '\n') < 2; ++ticks)
            taskDelay(1);
        EXPECT_NE(taskNameToId("tNfsd"), ERROR) << "an installation looks for it by name";
        io::consoleWatch({});
        EXPECT_EQ(printed, "nfsd: port 20490 cannot be used (Address already in use), the server stays off\n"
                           "ftpd: port 2121 cannot be used (Address already in use), the server stays off\n");
    });
}
