/*
 * Tests the FTP client calls against the FTP server of a second board, partly on a LAN in memory
 * and partly on the sockets of the machine. device() prepares the volumes and servers, and the
 * scene functions then log in, move files and look at the result on the board with on(1, ...).
 * Much of it is about what is left after a failure: the old file, free space, free descriptors and
 * free places for sessions. The last tests cover replies of several lines, a lack of descriptors
 * and ports that are taken.
 */
#include "tests/platform/net/disks.h"
#include "tests/platform/net/lives.h"
#include "tests/ticks.h"

#include "platform/io/listing.h"
#include "platform/net/net.h"
#include "platform/net/socket.h"
#include "platform/net/transfer.h"

#include <algorithm>
#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/resource.h>
#include <unistd.h>

namespace {

constexpr const char* DEVICE = "127.0.0.3";

void device()
{
    // The caller needs a volume of its own for descriptorsFree.
    diskAdd("/ramdisk");
    on(1, [] {
        diskAdd("/flash");
        diskAdd("/flash1");
        // Exists on the board as well, so a refused CWD to it can't be put down to a missing
        // volume.
        diskAdd("/ramdisk");
        net::serversStart("key");
    });
    // Lets the servers start before a client calls.
    kernel::settle();
}

// Gives the number that the next open gets; the temporary closes it again at once. The same number
// before and after a scene shows that no descriptor was left open below it.
int descriptorsFree() { return io::Descriptor(io::open("/ramdisk", O_RDONLY)); }

int stored(int control, int data, const std::string& text)
{
    EXPECT_EQ(io::write(data, text.data(), static_cast<int>(text.size())), static_cast<int>(text.size()));
    // The end of the connection is the end of the file, so the server sends its last reply only
    // after this. Asking for the reply first would wait in vain.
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
    // ftpCommand gives the first digit of the reply code: 1 for a transfer that begins, 2 for
    // done, 4 for a failure that may pass, 5 for a refusal.
    EXPECT_EQ(ftpCommand(control, "STOR early"), 5) << "before the login";
    EXPECT_EQ(ftpLogin(control, "target", "key", ""), 0);
    EXPECT_EQ(ftpCommand(control, "TYPE I"), 2);
    EXPECT_EQ(ftpCommand(control, "CWD %s", "/flash1"), 2);
    EXPECT_EQ(ftpCommand(control, "MKD %s", "boot"), 2);
    EXPECT_EQ(ftpCommand(control, "CWD %s", "boot"), 2);

    // In passive mode the client connects to the server, so the data connection is there before
    // STOR is sent.
    int data = ftpDataConnInitPassiveMode(control);
    EXPECT_EQ(ftpCommand(control, "STOR %s", "passive.bin"), 1);
    EXPECT_EQ(stored(control, data, text), 2);
    // Compares inside EXPECT_TRUE so that a failure doesn't print 300000 bytes.
    EXPECT_TRUE(on(1, [] { return fileRead("/flash1/boot/passive.bin"); }) == text);

    // In the other mode this is only a socket that listens. The server calls back after RETR, and
    // ftpDataConnGet exchanges the listener for the connection.
    data = ftpDataConnInit(control);
    EXPECT_EQ(ftpCommand(control, "RETR %s", "passive.bin"), 1);
    data = ftpDataConnGet(data);
    EXPECT_EQ(ftpCommand(control, "NOOP"), 2) << "answered while a file moves";
    EXPECT_TRUE(restOf(data) == text);
    io::close(data);
    EXPECT_EQ(ftpReplyGet(control), 2);

    // Closes the listener at once, while the server still holds its address. STOR gets its 1, the
    // connection then fails with 4, and the file stored before must survive.
    io::close(ftpDataConnInit(control));
    EXPECT_EQ(ftpCommand(control, "STOR %s", "passive.bin"), 1);
    EXPECT_EQ(ftpReplyGet(control), 4) << "nobody waits where he said";
    EXPECT_TRUE(on(1, [] { return fileRead("/flash1/boot/passive.bin"); }) == text);

    // Names that would leave the flash volumes, or end the line.
    for (const char* name : {"/ramdisk", "..", "/flash1/../ramdisk", "/"})
        EXPECT_EQ(ftpCommand(control, "CWD %s", name), 5) << name;
    // The line break would turn one argument into two commands. The next DELE succeeds only if the
    // second of them was not carried out.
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
    // A wrong password, a missing file and an address without a board: each fails at a different
    // stage, with connections already open or not.
    EXPECT_EQ(ftpXfer(DEVICE, "target", "wrong", "", "STOR %s", "/flash", "clip", &control, &data), -1);
    EXPECT_EQ(ftpXfer(DEVICE, "target", "key", "", "RETR %s", "/flash", "missing", &control, &data), -1);
    EXPECT_EQ(ftpXfer("127.0.0.77", "target", "key", "", "RETR %s", "", "clip", &control, &data), -1);
    EXPECT_EQ(descriptorsFree(), first) << "nothing is left open";

    on(1, [] { fileWrite("/flash/clip", "old"); });
    enum End { GIVEN_UP, KILLED, WHOLE };
    // WHOLE has to come last, because it replaces the "old" that the other two expect to find.
    for (const End end : {GIVEN_UP, KILLED, WHOLE}) {
        ASSERT_EQ(ftpXfer(DEVICE, "target", "key", "", "STOR %s", "/flash", "clip", &control, &data), 0);
        io::write(data, "new", 3);
        if (end == GIVEN_UP) {
            EXPECT_GT(ftpCommand(control, "ABOR"), 0);
        }
        // The data connection ends alike in KILLED and WHOLE. The difference is that a killed
        // client closes its control connection too, without waiting for the reply.
        io::close(data);
        if (end == WHOLE) {
            EXPECT_EQ(ftpReplyGet(control, 1), 2);
        }
        io::close(control);
        // Time for the server to notice the end and tidy up.
        taskDelay(SECOND);
        EXPECT_EQ(on(1, [] { return fileRead("/flash/clip"); }), end == WHOLE ? "new" : "old");
    }

    // Half a file neither lies beside the whole one nor replaces it, when its client has left it for a new beginning.
    int lateControl, lateData;
    ASSERT_EQ(ftpXfer(DEVICE, "target", "key", "", "STOR %s", "/flash", "clip", &lateControl, &lateData), 0);
    io::write(lateData, "ha", 2);
    ASSERT_EQ(ftpXfer(DEVICE, "target", "key", "", "STOR %s", "/flash", "clip", &control, &data), 0);
    EXPECT_EQ(stored(control, data, "whole"), 2);
    EXPECT_EQ(on(1, [] { return io::namesIn("/flash"); }), std::vector<std::string>{"clip"});
    // To the server this could look like the regular end of the first file, but "ha" must not
    // replace "whole".
    io::close(lateData);
    taskDelay(SECOND);
    EXPECT_EQ(on(1, [] { return fileRead("/flash/clip"); }), "whole");
    io::close(lateControl);
    io::close(control);
}

int loggedIn()
{
    const int control = ftpHookup(DEVICE);
    EXPECT_EQ(ftpLogin(control, "target", "key", ""), 0);
    return control;
}

// Sends commands until the server takes no more, and reads none of its answers.
void flood(int control)
{
    const auto socket = net::socketOf(control);
    // Makes write return at once when there is no more room, which ends the loop below.
    socket->patienceTicks = NO_WAIT;
    std::string commands;
    for (int command = 0; command < 1000; ++command)
        commands += "X\r\n";
    // 1000 commands of 3 bytes make 3000; the first short write shows that the connection is full.
    while (socket->write(commands.data(), 3000) == 3000) {
    }
}

void crowds()
{
    device();
    std::vector<io::Descriptor> crowd;
    for (int client = 0; client < 8; ++client) {
        crowd.emplace_back(ftpHookup(DEVICE));
        // Half of the clients flood the server and the others just stay silent.
        if (client % 2 == 0)
            flood(crowd.back());
    }
    taskDelay(60 * SECOND);
    // flood left this at NO_WAIT, and the reads below must be able to wait. They skip the answers
    // that are still under way until 0 reports the end of the connection.
    net::socketOf(crowd.front())->patienceTicks = SECOND;
    char answers[4096];
    int count;
    while ((count = io::read(crowd.front(), answers, sizeof answers)) > 0) {
    }
    EXPECT_EQ(count, 0) << "the server has ended a session that doesn't read";
    const io::Descriptor busy(loggedIn());
    crowd.clear();
    // There are 8 places. busy has one, so seven of these get in and the eighth is refused.
    for (int client = 0; client < 8; ++client)
        crowd.emplace_back(ftpHookup(DEVICE));
    EXPECT_EQ(crowd.back(), -1) << "one too many";
    EXPECT_EQ(ftpLogin(crowd.front(), "target", "key", ""), 0) << "who begins to log in keeps his place";
    // After this time those who haven't begun to log in may be replaced. busy and the first of the
    // crowd keep their places, so 8 - 2 = 6 newcomers get in.
    taskDelay(5 * SECOND);
    for (int client = 0; client < 8; ++client) {
        crowd.emplace_back(ftpHookup(DEVICE));
        EXPECT_EQ(crowd.back() >= 0, client < 6) << client;
    }
    EXPECT_EQ(ftpCommand(busy, "NOOP"), 2) << "who has logged in keeps it";

    // He loses it when he has long been silent.
    crowd.clear();
    // Lets the server notice the closed connections, so that their places are free again.
    taskDelay(SECOND);
    // Seven sessions and busy fill the 8 places, and a login protects each of them for now.
    for (int client = 0; client < 7; ++client)
        crowd.emplace_back(loggedIn());
    EXPECT_EQ(ftpHookup(DEVICE), -1);
    taskDelay(60 * SECOND);
    // busy was silent just as long, but nobody had asked for its place. This command makes it the
    // most recent one, so the next newcomer displaces the first of the crowd instead.
    EXPECT_EQ(ftpCommand(busy, "NOOP"), 2);
    crowd.emplace_back(loggedIn());
    EXPECT_EQ(ftpCommand(busy, "NOOP"), 2);
    EXPECT_EQ(ftpCommand(crowd.front(), "NOOP"), -1) << "the one that was silent longest";
}

// What was sent so far may fill the disk.
void brokenTransfers()
{
    device();
    on(1, [] {
        io::volumeRemove("/flash1");
        diskAdd("/flash1", 100000);
    });
    // Writes 90000 bytes to a volume of 100000 and reads them back, so more than 10000 bytes left
    // by a transfer show up as a short file. The probe is removed again to leave room for the next
    // transfer.
    const auto isFree = [] {
        return on(1, [] {
            fileWrite("/flash1/settings", std::string(90000, 's'));
            const bool isWhole = fileRead("/flash1/settings").size() == 90000;
            io::unlink("/flash1/settings");
            return isWhole;
        });
    };
    const io::Descriptor control(loggedIn());
    for (const bool isSilent : {false, true}) {
        const io::Descriptor data(ftpDataConnInitPassiveMode(control));
        EXPECT_EQ(ftpCommand(control, "STOR /flash1/large"), 1);
        // 200000 bytes can't fit and are refused with 5. 50000 do fit, but the connection then
        // stays open and silent until the server gives up with 4.
        const std::string text = pattern(isSilent ? 50000 : 200000);
        io::write(data, text.data(), static_cast<int>(text.size()));
        if (isSilent) {  // its master has lost its power
            taskDelay(10 * SECOND);
            // The server still waits here: its 50000 bytes and the 90000 of the probe exceed the
            // volume.
            EXPECT_FALSE(isFree());
            taskDelay(25 * SECOND);
        }
        EXPECT_EQ(ftpReplyGet(control), isSilent ? 4 : 5) << "what doesn't fit needs no second try";
        EXPECT_TRUE(isFree()) << isSilent;
    }
}

// Plays a server that answers in unusual but complete replies. It runs in place of the real one,
// so the scene that uses it doesn't call device().
void talk()
{
    const io::Descriptor door(net::socket(AF_INET, SOCK_STREAM, 0));
    const sockaddr_in own = net::socketAddress(0, 21);
    net::bind(door, reinterpret_cast<const sockaddr*>(&own), sizeof own);
    net::listen(door, 1);
    const io::Descriptor client(net::accept(door, nullptr, nullptr));
    const auto say = [&](std::string_view text) { io::write(client, text.data(), static_cast<int>(text.size())); };
    // "220-" opens a reply that lasts until a line with 220 and a space. The empty line and "30
    // clips" belong to it, although the latter begins with digits.
    say("220-hello\r\n\r\n30 clips\r\n220 ready\r\n");
    // One reply for each line received, until the client hangs up. Its last line is the bare code,
    // without a text, and it gives no address for a passive connection.
    for (char character; io::read(client, &character, 1) == 1;)
        if (character == '\n')
            say("227-wait\r\n\r\n227\r\n");
}

void otherPorts()
{
    // Ports below 1024 are usually reserved for privileged processes. Both names get the same
    // number so that client and server meet.
    for (const char* service : {"ftpd", "ftp"})
        net::servicePortSet(service, 2121);
}

}  // namespace

TEST(MemoryLan, MovesFilesByFtpInBothModes) { live(IN_MEMORY, bothModes); }
TEST(MemoryLan, ReplacesFilesByWholeOnesOnly) { live(IN_MEMORY, wholeTransfers); }
TEST(MemoryLan, FtpHasAPlaceForWhoNeedsIt) { live(IN_MEMORY, crowds); }
TEST(MemoryLan, FtpKeepsNothingOfABrokenTransfer) { live(IN_MEMORY, brokenTransfers); }
TEST(MemoryLan, FtpServersMayTalkInSeveralLines)
{
    live(IN_MEMORY, [] {
        on(1, [] { taskSpawn("talk", 100, 0, 20000, talk); });
        const io::Descriptor control(ftpHookup(DEVICE));
        ASSERT_GE(control, 0);
        EXPECT_EQ(ftpCommand(control, "NOOP"), 2);
        EXPECT_EQ(ftpDataConnInitPassiveMode(control), -1) << "it names no place";
        // Shows that the failed attempt read its reply to the end; otherwise this command would
        // get a leftover of it.
        EXPECT_EQ(ftpCommand(control, "NOOP"), 2);
    });
}
TEST(MachineLan, MovesFilesByFtpInBothModes)
{
    live(ON_THE_MACHINE, [] {
        otherPorts();
        bothModes();
    });
}

// A caller who can't be let in stays in the queue, and must not keep the processor busy.
TEST(MachineLan, WaitsForAFreeDescriptor)
{
    live(ON_THE_MACHINE, [] {
        otherPorts();
        device();
        const int caller = ::socket(AF_INET, SOCK_STREAM, 0);
        rlimit usual{};
        getrlimit(RLIMIT_NOFILE, &usual);
        // dup takes the lowest free number. As the limit is one above the highest number allowed,
        // setting it to this one leaves no descriptor to open: with 9, only 0 to 8 may be used,
        // and they are taken.
        const int lowestFree = dup(caller);
        close(lowestFree);
        const rlimit none{static_cast<rlim_t>(lowestFree), usual.rlim_max};
        setrlimit(RLIMIT_NOFILE, &none);

        const sockaddr_in server = net::socketAddress(net::inet_addr(DEVICE), 2121);
        // Succeeds without the server, because the system completes the connection while it is
        // still in the listen queue.
        EXPECT_EQ(::connect(caller, reinterpret_cast<const sockaddr*>(&server), sizeof server), 0);
        // Counts processor time, not time on the clock: a server that retried without a pause
        // would use up most of the two seconds.
        const std::clock_t begin = std::clock();
        taskDelay(2 * SECOND);
        EXPECT_LT(std::clock() - begin, CLOCKS_PER_SEC / 2);
        // One byte more than is received, so the text stays terminated.
        char greeting[4] = "";
        EXPECT_EQ(::recv(caller, greeting, 3, MSG_DONTWAIT), -1);
        setrlimit(RLIMIT_NOFILE, &usual);
        taskDelay(2 * SECOND);
        EXPECT_EQ(::recv(caller, greeting, 3, MSG_DONTWAIT), 3);
        EXPECT_STREQ(greeting, "220");
        close(caller);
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
            // Stays open, so the port is still taken when the servers start.
            const int taken = net::socket(AF_INET, type, 0);
            EXPECT_EQ(net::bind(taken, reinterpret_cast<const sockaddr*>(&place), sizeof place), 0);
            net::servicePortSet(service, port);
        }
        // These two get ports of their own that don't need privileges, so only the two taken ports
        // are reported.
        net::servicePortSet("tftpd", 6969);
        net::servicePortSet("portmapd", 20111);
        net::serversStart("key");
        EXPECT_EQ(nfsdInit(1, 1, 25, 0, 0, 0), 0);
        // Waits for both messages, but for 1000 ticks at most, so a missing one fails the
        // comparison below instead of hanging the test.
        for (int ticks = 0; ticks < 1000 && std::ranges::count(printed, '\n') < 2; ++ticks)
            taskDelay(1);
        EXPECT_NE(taskNameToId("tNfsd"), ERROR) << "an installation looks for it by name";
        // The watcher refers to the local string, so it has to go before the string does.
        io::consoleWatch({});
        EXPECT_EQ(printed, "nfsd: port 20490 cannot be used (Address already in use), the server stays off\n"
                           "ftpd: port 2121 cannot be used (Address already in use), the server stays off\n");
    });
}
