#include "tests/platform/net/disks.h"
#include "tests/platform/net/lives.h"

#include "platform/io/file_set.h"
#include "platform/kernel/job.h"
#include "platform/net/net.h"
#include "platform/net/tftp.h"
#include "platform/net/transfer.h"

#include <gtest/gtest.h>

namespace {

constexpr const char* MAINFRAME = "127.0.0.3";

// Board 0 is the panel, board 1 a mainframe; both serve.
void boards()
{
    for (int board : {0, 1})
        on(board, [] {
            diskAdd("/flash3");
            diskAdd("/ramdisk");
            net::serversStart(nullptr);
        });
    kernel::settle();
}

int copy(const char* command, const char* remote, int fd, const char* host = MAINFRAME, const char* mode = "binary")
{
    return tftpCopy(host, 0, remote, command, mode, fd);
}

io::Descriptor opened(const char* path, int flags) { return io::Descriptor(io::open(path, flags)); }
constexpr int NEW = O_RDWR | O_CREAT | O_TRUNC;

// An object file, which can neither be read twice nor positioned.
struct Object {
    io::Device device;
    std::string bytes;
    std::size_t place = 0;
    bool closed = false, refuses = false, isOpen = false;
} object;

void objectAdd()
{
    const int driver =
        iosDrvInstall([](io::Device*, char*, int) -> Arg { return reinterpret_cast<Arg>(&object); }, nullptr,
                      [](io::Device*, char*, int, int) -> Arg {
                          if (std::exchange(object.isOpen, true))
                              return ERROR;
                          object.closed = false;
                          object.place = 0;
                          return reinterpret_cast<Arg>(&object);
                      },
                      [](Arg) {
                          object.closed = true;
                          object.isOpen = false;
                          return object.refuses ? ERROR : 0;
                      },
                      [](Arg, char* to, int count) {
                          const std::size_t size = object.bytes.copy(to, static_cast<std::size_t>(count), object.place);
                          object.place += size;
                          return static_cast<int>(size);
                      },
                      [](Arg, char* from, int count) {
                          object.bytes.append(from, static_cast<std::size_t>(count));
                          return count;
                      },
                      nullptr);
    iosDevAdd(&object.device, "reglst", driver);
}

void moveFiles()
{
    boards();
    const auto copyAtLast = [](const char* command, const char* remote, int fd, const char* host = MAINFRAME) {
        while (copy(command, remote, fd, host) != 0)
            if (errno != ETIMEDOUT)  // else the request was lost
                return -1;
        return 0;
    };
    for (const std::size_t size : {0, 511, 512, 513, 5000}) {
        const std::string text = pattern(size);
        fileWrite("/flash3/sent", text);
        EXPECT_EQ(copyAtLast("put", "/flash3/there", opened("/flash3/sent", O_RDONLY)), 0) << size;
        EXPECT_EQ(on(1, [] { return fileRead("/flash3/there"); }), text) << size;
        EXPECT_EQ(copyAtLast("get", "\\flash3\\there", opened("/flash3/back", NEW)), 0) << size;
        EXPECT_EQ(fileRead("/flash3/back"), text) << size;
    }
    fileWrite("/ramdisk/error.txt", "own");
    for (const char* own : {"127.0.0.1", "127.0.0.2", "panel"}) {
        EXPECT_EQ(copyAtLast("get", "/ramdisk/error.txt", opened("/flash3/back", NEW), own), 0) << own;
        EXPECT_EQ(fileRead("/flash3/back"), "own");
    }
}

void tryAgain()
{
    boards();
    objectAdd();
    const std::string text = pattern(3000);
    on(1, [&] { fileWrite("/ramdisk/list", text); });
    fileWrite("/flash3/list", "<" + text);

    for (const char* path : {"/flash3/new", "reglst.bin"}) {
        object.bytes.clear();
        io::Descriptor fd = opened(path, NEW);
        EXPECT_EQ(copy("get", "/ramdisk/missing", fd), -1);
        EXPECT_EQ(errno, ENOENT);
        EXPECT_EQ(copy("get", "/ramdisk/list", fd), 0);
        fd.close();
        EXPECT_TRUE((path[0] == '/' ? fileRead(path) : object.bytes) == text) << path;
    }
    for (const char* path : {"/flash3/list", "reglst.bin"}) {
        object.bytes = "<" + text;
        io::Descriptor fd = opened(path, O_RDONLY);
        char first;
        io::read(fd, &first, 1);
        EXPECT_EQ(copy("put", "/ramdisk/protected", fd), -1);
        EXPECT_EQ(errno, EACCES);
        EXPECT_EQ(copy("put", "/flash3/list", fd), 0);
        EXPECT_TRUE(on(1, [] { return fileRead("/flash3/list"); }) == text) << path;
    }

    // A silent host costs at most five seconds.
    const u32 begin = tickGet();
    EXPECT_EQ(copy("get", "/ramdisk/list", opened("/flash3/new", NEW), "127.0.0.77"), -1);
    EXPECT_LE(tickGet() - begin, 5u * 200);
}

void refuseNames()
{
    boards();
    on(1, [] {
        diskAdd("/flash");
        fileWrite("/flash/secret", "secret");
        fileWrite("/flash3/text", "one\ntwo\n");
    });
    const io::Descriptor fd = opened("/flash3/new", NEW);
    for (const char* name : {"/flash/secret", "/flash3/../flash/secret", "\\ramdisk\\..\\flash\\secret", "secret", ""})
        EXPECT_EQ(copy("get", name, fd), -1) << name;
    on(1, [] {
        tftpdDirectoryAdd("/flash/sec");
        tftpdDirectoryAdd("reglst");  // an object, and no file of the current directory
    });
    EXPECT_EQ(copy("put", "reglstx", opened("/flash3/new", O_RDONLY)), -1);
    EXPECT_EQ(on(1, [] { return fileRead("/flash/reglstx"); }), "missing");
    EXPECT_EQ(copy("get", "/flash/secret", fd), 0);
    EXPECT_EQ(copy("get", "/flash3/text", fd, MAINFRAME, "ascii"), 0);
    EXPECT_EQ(fileRead("/flash3/new"), "secretone\ntwo\n");
}

// On a stick, which may hold software and applications.
void guardSticks()
{
    constexpr const char* FILE = "/bd/appli/show/list";
    boards();
    fileWrite("/flash3/sent", "new");
    const auto put = [](const char* name) { return copy("put", name, opened("/flash3/sent", O_RDONLY)); };
    const auto get = [] {
        EXPECT_EQ(copy("get", FILE, opened("/flash3/back", NEW)), 0);
        return fileRead("/flash3/back");
    };
    on(1, [] {
        diskAdd("/bd");
        for (const char* folder : {"/bd/sw4420.002", "/bd/set.~whole", "/bd/set.~whole/sw4420.003", "/bd/clips",
                                   "/bd/appli", "/bd/appli/show"})
            io::mkdir(folder);
        fileWrite(FILE, "old");
    });
    EXPECT_EQ(put("/bd/sw4420.002/driver"), -1) << "an installation would take it";
    EXPECT_EQ(put("/bd/SW4420.002/driver"), -1);
    EXPECT_EQ(put("/bd/set.~whole/sw4420.003/driver"), -1) << "the next start would move it there";
    EXPECT_EQ(put("/bd/clips/one"), 0);
    EXPECT_EQ(put(FILE), 0) << "anybody may change an application";
    EXPECT_EQ(get(), "new");
    for (const bool isAfterPowerCut : {false, true}) {
        on(1, [=] {
            io::beginDirectory("/bd/appli/show");
            isAfterPowerCut ? io::settleDrafts("/bd") : io::breakOffDirectory("/bd/appli/show");
        });
        EXPECT_EQ(put(FILE), -1) << "it belongs to what was broken off";
        EXPECT_EQ(put("/bd/appli/other"), 0);
        taskDelay(120 * sysClkRateGet());
        EXPECT_EQ(put(FILE), 0);
    }
    fileWrite("/flash3/sent", "saved");
    on(1, [] { io::beginDirectory("/bd/appli/show"); });
    EXPECT_EQ(put(FILE), 0);
    EXPECT_EQ(get(), "new") << "while it is saved";
    on(1, [] { io::placeDirectory("/bd/appli/show"); });
    EXPECT_EQ(get(), "saved");
}

// The stream beside the caller, as the file transfer of the panel uses it.
void streams()
{
    boards();
    const std::string text = pattern(70000);
    on(1, [&] { fileWrite("/flash3/clip", text); });
    int data;
    int error;
    ASSERT_EQ(tftpXfer(MAINFRAME, 0, "/flash3/clip", "get", "binary", &data, &error), 0);
    EXPECT_TRUE(restOf(data) == text);
    io::close(data);
    EXPECT_EQ(restOf(error), "");
    io::close(error);

    ASSERT_EQ(tftpXfer(MAINFRAME, 0, "/flash3/none", "get", "binary", &data, &error), 0);
    EXPECT_EQ(restOf(data), "");
    io::close(data);
    EXPECT_EQ(restOf(error), "there is no such file");
    io::close(error);

    for (const bool givenUp : {true, false}) {
        ASSERT_EQ(tftpXfer(MAINFRAME, 0, "/flash3/copy", "put", "binary", &data, &error), 0);
        EXPECT_EQ(io::write(data, text.data(), 1000), 1000);
        io::close(data);
        if (!givenUp) {
            EXPECT_EQ(restOf(error), "");
        }
        io::close(error);
        taskDelay(200);
        EXPECT_EQ(on(1, [] { return fileRead("/flash3/copy"); }), givenUp ? "missing" : text.substr(0, 1000));
    }
}

// An object takes its data over at the close, and whoever has sent them relies on it.
void hearTheObject()
{
    boards();
    on(1, [] {
        objectAdd();
        tftpdDirectoryAdd("reglst");
    });
    fileWrite("/flash3/list", "text");
    for (const bool refuses : {true, false}) {
        object.refuses = refuses;
        EXPECT_EQ(copy("put", "reglst.bin", opened("/flash3/list", O_RDONLY)), refuses ? ERROR : 0);
        EXPECT_TRUE(object.closed);
    }
}

// Like many clients, this one repeats what got lost when it has heard nothing for five seconds, and asks for the next
// file from the same port.
void serveRareRepeats()
{
    using namespace net::tftp;
    boards();
    const io::Descriptor client(net::socket(AF_INET, SOCK_DGRAM, 0));
    const auto send = [&](const std::string& packet, const sockaddr_in& to) {
        net::sendto(client, packet.data(), packet.size(), 0, reinterpret_cast<const sockaddr*>(&to), sizeof to);
    };
    sockaddr_in transfer{};
    const auto hear = [&] {
        char packet[516];
        socklen_t size = sizeof transfer;
        return net::socketOf(client)->waitReadable(5 * 200)
                   ? std::string(packet,
                                 static_cast<std::size_t>(net::recvfrom(client, packet, sizeof packet, 0,
                                                                        reinterpret_cast<sockaddr*>(&transfer), &size)))
                   : "nothing";
    };
    const sockaddr_in server = net::socketAddress(net::inet_addr(MAINFRAME), 69);
    send(request(WRITE, "/flash3/text", false), server);
    EXPECT_EQ(hear(), packet(ACKNOWLEDGE, 0));
    EXPECT_EQ(hear(), "nothing") << "its first block was lost";
    EXPECT_EQ(hear(), packet(ACKNOWLEDGE, 0)) << "some repeat it only then";
    for (int times = 0; times < 2; ++times) {
        send(packet(DATA, 1, "whole"), transfer);
        EXPECT_EQ(hear(), packet(ACKNOWLEDGE, 1));
        EXPECT_EQ(hear(), "nothing") << "the acknowledgement was lost";
    }
    for (int file = 0; file < 3; ++file) {
        send(request(READ, "/flash3/text", false), server);
        EXPECT_EQ(hear(), packet(DATA, 1, "whole"));
        send(packet(ACKNOWLEDGE, 1), transfer);
    }
}

// A mainframe or file server for which each request is a new one. It needs a while to open a file, of which it can refuse
// to open it twice, or empties it for whoever writes.
void waitForSlowServers()
{
    using namespace net::tftp;
    struct {
        bool isOpen = false, opensTwice = false;
        int openTicks = 0, requests = 0;
        std::string contents{};
    } file;
    const auto serve = [&](const sockaddr_in& client, bool isWritten) {
        Transfer transfer(client, Transfer::FINAL, false);
        ++file.requests;
        if (std::exchange(file.isOpen, true) && !file.opensTwice)
            return transfer.refuse(DENIED, "it is open");
        taskDelay(file.openTicks);
        if (isWritten) {
            file.contents.clear();
            if (transfer.receiveWhole(packet(ACKNOWLEDGE, 0), file.contents))
                transfer.acknowledgeLast();
        } else {
            transfer.send([rest = file.contents](std::string& piece) mutable {
                piece = std::exchange(rest, "");
                return true;
            });
        }
        file.isOpen = false;
    };
    taskSpawnJob("tSlow", 10, 20000, [&] {
        taskHostSet(1);
        const auto socket = net::socketMake(SOCK_DGRAM);
        socket->bind(69);
        for (net::Datagram request; socket->receive(request, 0) == 0;)
            taskSpawnJob("tSlowFile", 10, 20000,
                         [=, from = request.from, isWritten = request.bytes[1] == WRITE] { serve(from, isWritten); });
    });
    kernel::settle();
    diskAdd("/flash3");
    fileWrite("/flash3/sent", "settings");
    for (const int openTicks : {0, 160, 240, 700, 950})
        for (const bool opensTwice : {false, true}) {
            file = {.opensTwice = opensTwice, .openTicks = openTicks};
            EXPECT_EQ(copy("put", "envir", opened("/flash3/sent", O_RDONLY)), 0) << openTicks;
            EXPECT_EQ(copy("get", "envir", opened("/flash3/back", NEW)), 0) << openTicks;
            taskDelay(2000);
            EXPECT_EQ(file.contents, "settings") << openTicks;
            EXPECT_EQ(fileRead("/flash3/back"), "settings") << openTicks;
            EXPECT_EQ(file.requests, 2) << openTicks;
        }
}

// They ask for an object, and never answer.
void outliveSilentClients()
{
    boards();
    on(1, [] {
        objectAdd();
        tftpdDirectoryAdd("reglst");
        fileWrite("/flash3/long", pattern(100'000));
    });
    object.bytes = pattern(3000);
    const auto ask = [] {
        const io::Descriptor client(net::socket(AF_INET, SOCK_DGRAM, 0));
        constexpr char REQUEST[] = "\0\1reglst.bin\0octet";
        const sockaddr_in server = net::socketAddress(net::inet_addr(MAINFRAME), 69);
        net::sendto(client, REQUEST, sizeof REQUEST, 0, reinterpret_cast<const sockaddr*>(&server), sizeof server);
    };
    taskSpawnJob("tSilent", 10, 20000, [=] {
        for (int left = 1000; left > 0; --left, taskDelay(2))
            ask();
    });
    taskDelay(100);
    const u32 begin = tickGet();
    const io::Descriptor fd = opened("/flash3/there", NEW);
    EXPECT_EQ(copy("get", "/flash3/long", fd), 0);
    EXPECT_EQ(copy("get", "reglst.bin", fd), 0);
    EXPECT_LT(tickGet() - begin, 600u);
    const io::Descriptor own(on(1, [] { return io::open("reglst.bin", O_RDONLY); }));
    EXPECT_GE(own, 0) << "nobody holds it";
}

}  // namespace

TEST(MemoryLan, MovesFilesByTftpUnderLossAndDoubling)
{
    const net::LanRules bad{
        .seed = 7, .mostDelayTicks = 3, .lostOf1000 = 100, .doubledOf1000 = 100, .swappedOf1000 = 50};
    live(IN_MEMORY, bad, [] { return moveFiles(), std::string(); });
}

TEST(MachineLan, MovesFilesByTftp)
{
    live(ON_THE_MACHINE, [] {
        for (const char* service : {"tftpd", "tftp"})
            net::servicePortSet(service, 6969);
        moveFiles();
    });
}

TEST(MemoryLan, LeavesADescriptorAsItWasForTheNextTry) { live(IN_MEMORY, tryAgain); }
TEST(MemoryLan, ServesAdmittedNamesOnly) { live(IN_MEMORY, refuseNames); }
TEST(MemoryLan, GuardsWhatLiesOnAStick) { live(IN_MEMORY, guardSticks); }
TEST(MemoryLan, TellsWhetherAnObjectHasTakenIt) { live(IN_MEMORY, hearTheObject); }
TEST(MemoryLan, ServesOthersThanSilentClients) { live(IN_MEMORY, outliveSilentClients); }
TEST(MemoryLan, ServesTftpClientsThatRepeatRarely) { live(IN_MEMORY, serveRareRepeats); }
TEST(MemoryLan, AsksASlowTftpServerOnce) { live(IN_MEMORY, waitForSlowServers); }
TEST(MemoryLan, StreamsFilesByTftp) { live(IN_MEMORY, streams); }

TEST(MemoryLan, CountsBlocksBeyond65535)
{
    live(IN_MEMORY, [] {
        boards();
        const std::string text = pattern(65537 * 512 + 100);
        fileWrite("/flash3/sent", text);
        EXPECT_EQ(copy("put", "/flash3/there", opened("/flash3/sent", O_RDONLY)), 0);
        EXPECT_TRUE(on(1, [] { return fileRead("/flash3/there"); }) == text);
    });
}
