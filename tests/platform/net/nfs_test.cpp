#include "tests/platform/io/forgetful_disk.h"
#include "tests/platform/net/disks.h"
#include "tests/platform/net/lives.h"

#include "platform/kernel/job.h"
#include "platform/net/net.h"
#include "platform/net/nfs.h"
#include "platform/net/socket.h"
#include "platform/net/transfer.h"

#include <cerrno>
#include <gtest/gtest.h>

namespace {

std::string namesIn(const char* path)
{
    std::string names;
    const std::unique_ptr<io::DIR, io::Closer> directory(io::opendir(path));
    while (const dirent* entry = directory ? io::readdir(directory.get()) : nullptr)
        names += std::string(entry->d_name) + " ";
    return names;
}

void mountAndUse()
{
    on(1, [] {
        diskAdd("/hd0");
        diskAdd("/flash");
        EXPECT_EQ(nfsdInit(1, 1, 25, 0, 0, 0), 0);
        EXPECT_NE(taskNameToId("tNfsd"), ERROR);
    });
    kernel::settle();
    hostAdd("mainframe", "127.0.0.3");
    EXPECT_EQ(nfs2Mount("mainframe", "/hd0", "/mfhdd"), -1) << "not exported";
    EXPECT_EQ(errno, EACCES);
    on(1, [] { EXPECT_EQ(nfsExport("/hd0", htonl(0x7F000009)), 0); });
    EXPECT_EQ(nfs2Mount("mainframe", "/hd0", "/mfhdd"), -1) << "exported to another";
    on(1, [] { EXPECT_EQ(nfsExport("/hd0/", htonl(0x7F000002)), 0); });
    EXPECT_EQ(nfs2Mount("mainframe", "/hd0/..", "/mfhdd"), -1) << "not below it";
    ASSERT_EQ(nfs2Mount("mainframe", "/hd0", "/mfhdd"), 0);

    const std::string text = pattern(20000);
    EXPECT_EQ(io::mkdir("/mfhdd/clips"), 0);
    fileWrite("/mfhdd/clips/One.mov", text);
    EXPECT_TRUE(on(1, [] { return fileRead("/hd0/clips/One.mov"); }) == text);
    EXPECT_TRUE(fileRead("/mfhdd/clips/one.MOV") == text) << "found in any case of its letters";
    fileWrite("/mfhdd/clips/one.mov", "short");
    EXPECT_EQ(on(1, [] { return fileRead("/hd0/clips/One.mov"); }), "short");

    struct stat info;
    EXPECT_EQ(io::stat("/mfhdd/clips/one.mov", &info), 0);
    EXPECT_TRUE(S_ISREG(info.st_mode) && info.st_size == 5);
    struct statfs space;
    EXPECT_EQ(io::statfs("/mfhdd", &space), 0);
    EXPECT_GT(static_cast<long>(space.f_bavail), 0);

    std::string all;
    on(1, [&] {
        for (int number = 100; number < 700; ++number) {
            const std::string name = "a_clip_with_a_long_name_" + std::to_string(number);
            fileWrite("/hd0/clips/" + name, "");
            all += name + " ";
        }
    });
    EXPECT_EQ(namesIn("/mfhdd/clips"), "One.mov " + all) << "in several pieces";
    EXPECT_EQ(io::rename("/mfhdd/clips/one.mov", "/mfhdd/two.mov"), 0);
    EXPECT_EQ(io::rmdir("/mfhdd/clips"), -1);
    EXPECT_EQ(errno, ENOTEMPTY);
    EXPECT_EQ(fileRead("/mfhdd/two.mov"), "short");

    // The export ends under an open file, then the mount.
    const io::Descriptor fd(io::open("/mfhdd/two.mov", O_RDONLY));
    char byte;
    on(1, [] { EXPECT_EQ(nfsUnexport("/hd0"), 0); });
    EXPECT_EQ(io::read(fd, &byte, 1), -1);
    EXPECT_EQ(errno, ESTALE);
    EXPECT_EQ(nfsUnmount("/mfhdd"), 0);
    EXPECT_EQ(io::read(fd, &byte, 1), -1);
    EXPECT_EQ(fileRead("/mfhdd/two.mov"), "missing");
}

void replaceOnADiskThatRefuses()
{
    const auto disk = std::make_shared<ForgetfulDisk>();
    disk->mayReplace = false;
    disk->removalTicks = 4 * sysClkRateGet();  // longer than the client waits for an answer
    on(1, [&] {
        io::volumeAdd("/hd0", disk);
        nfsdInit(1, 1, 25, 0, 0, 0);
        nfsExport("/hd0", 0);
    });
    kernel::settle();
    hostAdd("mainframe", "127.0.0.3");
    ASSERT_EQ(nfs2Mount("mainframe", "/hd0", "/mfhdd"), 0);
    for (const char* text : {"old", "new"}) {
        EXPECT_EQ(io::writeWhole("/mfhdd/clip", text), 0);
        EXPECT_EQ(fileRead("/mfhdd/clip"), text);
    }
    EXPECT_EQ(namesIn("/mfhdd"), "clip ");
}

}  // namespace

TEST(MemoryLan, ReplacesFilesByNfsAlsoWhereARenameDoesNot) { live(IN_MEMORY, replaceOnADiskThatRefuses); }

TEST(MemoryLan, MountsByNfsUnderLossAndDoubling)
{
    const net::LanRules bad{
        .seed = 3, .mostDelayTicks = 3, .lostOf1000 = 50, .doubledOf1000 = 100, .swappedOf1000 = 50};
    live(IN_MEMORY, bad, [] { return mountAndUse(), std::string(); });
}

TEST(MachineLan, MountsByNfs)
{
    live(ON_THE_MACHINE, [] {
        for (const char* service : {"nfsd", "nfs"})
            net::servicePortSet(service, 20490);
        for (const char* service : {"portmapd", "portmap"})
            net::servicePortSet(service, 20111);
        mountAndUse();
    });
}

TEST(MemoryLan, WaitsThreeSecondsForASilentMount)
{
    live(IN_MEMORY, [] {
        const auto within = [](int seconds, auto&& call) {
            const u32 begin = tickGet();
            EXPECT_EQ(call(), -1);
            EXPECT_EQ(errno, ETIMEDOUT);
            EXPECT_LE(tickGet() - begin, static_cast<unsigned>(seconds * sysClkRateGet()));
        };
        within(3, [] { return nfs2Mount("127.0.0.77", "/hd0", "/mfhdd"); });
        on(1, [] {
            diskAdd("/hd0");
            nfsdInit(1, 1, 25, 0, 0, 0);
            nfsExport("/hd0");
        });
        kernel::settle();
        ASSERT_EQ(nfs2Mount("127.0.0.3", "/hd0", "/mfhdd"), 0);
        net::cableSet(false);
        within(3, [] { return io::open("/mfhdd/clips/new", O_WRONLY | O_CREAT); });
        within(3, [] { return io::unlink("/mfhdd/old"); });
    });
}

// A damaged disk may name one more file for ever, and an answer may break off.
TEST(MemoryLan, GivesUpADirectoryWithoutEnd)
{
    live(IN_MEMORY, [] {
        using namespace net;
        static bool isCut = false;
        constexpr int PORT_MAPPER_PORT = 111, NFS_PORT = 2049;
        const auto answer = [](rpc::Call call) {
            rpc::Writer reply = rpc::reply(call, rpc::SUCCESS);
            if (call.program == rpc::PORT_MAPPER)
                return reply.number(NFS_PORT).bytes;
            reply.number(0);
            if (call.program == rpc::MOUNT)
                return reply.fixed(std::string(nfs::HANDLE_SIZE, 1)).bytes;
            call.arguments.fixed(nfs::HANDLE_SIZE);
            const u32 place = call.arguments.number() + 1;
            reply.number(1).number(place).text(std::to_string(place)).number(place).number(0);
            return isCut ? reply.bytes : reply.number(0).bytes;
        };
        on(1, [=] {
            for (const int port : {PORT_MAPPER_PORT, NFS_PORT})
                taskSpawnJob("tServer", 20, 20000, [=] {
                    const auto socket = socketMake(SOCK_DGRAM);
                    socket->bind(port);
                    for (Datagram datagram; socket->receive(datagram, 0) == 0;)
                        socket->send(answer(rpc::Call(datagram.bytes)), datagram.from);
                });
        });
        kernel::settle();
        ASSERT_EQ(nfs2Mount("127.0.0.3", "/hd0", "/mfhdd"), 0);
        const u32 begin = tickGet();
        EXPECT_EQ(io::opendir("/mfhdd"), nullptr);
        EXPECT_EQ(errno, EFBIG);
        EXPECT_LE(tickGet() - begin, 20u * sysClkRateGet());
        isCut = true;
        EXPECT_EQ(io::opendir("/mfhdd"), nullptr) << "without the names that are missing";
        EXPECT_EQ(errno, EIO);
    });
}

// A master that was started anew begins to count its calls anew, too.
TEST(MemoryLan, AnswersAnewMountWithANewAnswer)
{
    live(IN_MEMORY, [] {
        using namespace net;
        const auto beginAnew = [] {
            on(1, [] {
                nfsUnexport("/hd0");
                nfsExport("/hd0");
            });
        };
        on(1, [] {
            diskAdd("/hd0");
            nfsdInit(1, 1, 25, 0, 0, 0);
        });
        beginAnew();
        kernel::settle();
        const auto master = socketMake(SOCK_DGRAM);
        const auto call = [&](u32 id, rpc::Program program, u32 version, u32 procedure, const rpc::Writer& arguments) {
            rpc::Writer made;
            made.number(id).number(0).number(2).number(program).number(version).number(procedure);
            made.number(0).number(0).number(0).number(0);
            master->send(made.bytes + arguments.bytes, socketAddress(inet_addr("127.0.0.3"), 2049));
            Datagram answer;
            master->waitReadable(200);
            master->receive(answer, MSG_DONTWAIT);
            constexpr std::size_t HEADER = 24;
            return answer.bytes.substr(std::min(HEADER, answer.bytes.size()));
        };
        const auto lookUp = [&] {
            const std::string root =
                call(1, rpc::MOUNT, nfs::MOUNT_VERSION, nfs::MOUNT, rpc::Writer().text("/hd0")).substr(4);
            return call(2, rpc::NFS, nfs::VERSION, nfs::LOOK_UP, rpc::Writer().fixed(root).text("clip"));
        };
        EXPECT_EQ(lookUp(), rpc::Writer().number(ENOENT).bytes);
        on(1, [] { fileWrite("/hd0/clip", "long text"); });
        beginAnew();
        const std::string found = lookUp();
        ASSERT_GT(found.size(), 4 + nfs::HANDLE_SIZE);

        for (const u32 size : {nfs::UNCHANGED, 20u, 4u, 0u}) {
            rpc::Writer wishes;
            nfs::wishesWrite(wishes.fixed(found.substr(4, nfs::HANDLE_SIZE)), nfs::UNCHANGED, size);
            call(2, rpc::NFS, nfs::VERSION, nfs::SET_ATTRIBUTES, wishes);
            EXPECT_EQ(on(1, [] { return fileRead("/hd0/clip"); }), std::string("long text").substr(0, size));
        }
    });
}

// It carries out each call that has ever come, one after the other.
TEST(MemoryLan, UsesASlowDisk)
{
    live(IN_MEMORY, [] {
        using namespace net;
        on(1, [] {
            diskAdd("/hd0");
            nfsdInit(1, 1, 25, 0, 0, 0);
            nfsExport("/hd0");
        });
        for (const int port : {111, 2049})
            taskSpawnJob("tSlow", 20, 20000, [=] {
                taskHostSet(2);
                const auto socket = socketMake(SOCK_DGRAM), disk = socketMake(SOCK_DGRAM);
                socket->bind(port);
                for (Datagram call, answer; socket->receive(call, 0) == 0;) {
                    taskDelay(180);
                    disk->send(call.bytes, socketAddress(inet_addr("127.0.0.3"), port));
                    disk->receive(answer, 0);
                    socket->send(answer.bytes, call.from);
                }
            });
        kernel::settle();
        ASSERT_EQ(nfs2Mount("127.0.0.4", "/hd0", "/mfhdd"), 0);
        fileWrite("/mfhdd/clip", pattern(50'000));
        EXPECT_EQ(fileRead("/mfhdd/clip"), pattern(50'000));
    });
}

TEST(MemoryLan, CopiesALargeFileByNfsUnderLoss)
{
    live(IN_MEMORY, {.lostOf1000 = 100}, [] {
        on(1, [] {
            diskAdd("/hd0");
            nfsdInit(1, 1, 25, 0, 0, 0);
            nfsExport("/hd0");
        });
        kernel::settle();
        EXPECT_EQ(nfs2Mount("127.0.0.3", "/hd0", "/mfhdd"), 0);
        EXPECT_EQ(io::writeWhole("/mfhdd/clip", pattern(4'000'000)), 0);
        return std::string();
    });
}
