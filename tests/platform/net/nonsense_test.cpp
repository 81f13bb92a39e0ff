// Whatever arrives at the servers' ports, they go on, and nothing outside what they serve is read or changed.
#include "tests/platform/net/disks.h"
#include "tests/platform/net/lives.h"

#include "platform/net/net.h"
#include "platform/net/nfs.h"
#include "platform/net/tftp.h"
#include "platform/net/transfer.h"

#include <gtest/gtest.h>
#include <random>

namespace {

std::mt19937 chance;

unsigned below(unsigned limit) { return static_cast<unsigned>(chance() % limit); }

std::string name()
{
    static const char* const names[] = {
        "file", "clips", "..",        "../flash/secret",         ".", "", "/flash/secret",
        "a\\b", "x\n",   "/flash3/x", "/ramdisk/../flash/secret"};
    return names[below(std::size(names))];
}

std::string nfsCall()
{
    static u32 id = 0;
    const bool mount = below(8) == 0;
    net::rpc::Writer call;
    call.number(++id).number(0).number(2).number(mount ? net::rpc::MOUNT : net::rpc::NFS).number(mount ? 1 : 2);
    call.number(below(19)).number(0).number(0).number(0).number(0);
    if (mount)
        return call.text(name()).bytes;
    for (int part = 0; part < 2; ++part) {
        net::rpc::Writer handle;
        handle.number(0x504e4653).number(below(12)).bytes.resize(32);
        call.fixed(handle.bytes);
        if (below(3))
            call.text(name());
        for (unsigned numbers = below(9); numbers > 0; --numbers)
            call.number(below(4) ? below(9000) : chance());
    }
    return call.bytes;
}

std::string tftpPacket()
{
    return below(4) ? net::tftp::request(below(2) ? net::tftp::READ : net::tftp::WRITE, name(), below(2) != 0)
                    : net::tftp::packet(static_cast<net::tftp::Kind>(below(7)), static_cast<int>(below(3)), name());
}

std::string damaged(std::string bytes)
{
    for (unsigned changes = below(2) ? below(4) : 0; changes > 0; --changes)
        bytes[below(static_cast<unsigned>(bytes.size()))] = static_cast<char>(chance());
    if (below(4) == 0)
        bytes.resize(below(static_cast<unsigned>(bytes.size())));
    return bytes;
}

}  // namespace

TEST(MemoryLan, ServesOnAfterNonsense)
{
    live(IN_MEMORY, [] {
        on(1, [] {
            for (const char* disk : {"/flash", "/flash3", "/hd0"})
                diskAdd(disk);
            fileWrite("/flash/secret", "secret");
            fileWrite("/hd0/file", "file");
            net::serversStart("key");
            nfsdInit(1, 1, 25, 0, 0, 0);
            nfsExport("/hd0");
        });
        kernel::settle();
        ASSERT_EQ(nfs2Mount("127.0.0.3", "/hd0", "/mfhdd"), 0);
        EXPECT_EQ(fileRead("/mfhdd/file"), "file");

        const int fd = net::socket(AF_INET, SOCK_DGRAM, 0);
        for (int round = 0; round < 20000; ++round) {
            const bool nfs = below(4) != 0;
            const std::string bytes = damaged(nfs ? nfsCall() : tftpPacket());
            const sockaddr_in to{AF_INET, htons(nfs ? 2049 : 69), {net::inet_addr("127.0.0.3")}, {}};
            net::sendto(fd, bytes.data(), bytes.size(), 0, reinterpret_cast<const sockaddr*>(&to), sizeof to);
            taskDelay(1);
            char answer[9000];
            for (int size; (size = net::recvfrom(fd, answer, sizeof answer, MSG_DONTWAIT, nullptr, nullptr)) >= 0;)
                EXPECT_EQ(std::string_view(answer, static_cast<std::size_t>(size)).find("secret"), std::string::npos);
        }
        taskDelay(2000);
        EXPECT_EQ(on(1, [] { return fileRead("/flash/secret"); }), "secret");
        fileWrite("/mfhdd/new", "still there");
        EXPECT_EQ(fileRead("/mfhdd/new"), "still there");
        fileWrite("/mfhdd/sent", "by TFTP");
        EXPECT_EQ(
            tftpCopy("127.0.0.3", 0, "/flash3/got", "put", "binary", io::Descriptor(io::open("/mfhdd/sent", O_RDONLY))),
            0);
    });
}
