// Panels that copy files at the same moment from and to a mainframe that does one thing after the other.

#include "com/files/tftp_copy.h"
#include "platform/kernel/job.h"
#include "platform/kernel/kernel.h"
#include "platform/net/net.h"
#include "platform/net/socket.h"
#include "platform/net/tftp.h"
#include "tests/com/core/board_test.h"

namespace {

constexpr const char* MAINFRAME = "10.1.2.9";

// It hears a request when it has finished the one before, also when nobody waits for it any more. To open a file takes
// time, and so does what it does with one that it has got.
void serveOneAfterTheOther(int ticks, int lostOnes)
{
    using net::tftp::Transfer;
    taskHostSet(1);
    net::boardAddressSet(MAINFRAME);
    const auto socket = net::socketMake(SOCK_DGRAM);
    socket->bind(69);
    for (net::Datagram request; socket->receive(request, 0) == 0;) {
        if (lostOnes-- > 0)
            continue;
        taskDelay(ticks);
        Transfer transfer(request.from, Transfer::FINAL, false);
        std::string contents = "state";
        if (request.bytes[1] == net::tftp::READ) {
            transfer.send([&](std::string& piece) {
                piece = std::exchange(contents, "");
                return true;
            });
        } else if (transfer.receiveWhole(packet(net::tftp::ACKNOWLEDGE, 0), contents)) {
            taskDelay(ticks);
            transfer.acknowledgeLast();
        }
    }
}

struct Case {
    int panels, ticks, lostOnes, secondsAtMost;
};
struct SlowMainframe : BoardTest, testing::WithParamInterface<Case> {};

TEST_P(SlowMainframe, ServesAllPanels)
{
    constexpr int FILES = 4;
    const auto [panels, ticks, lostOnes, secondsAtMost] = GetParam();
    int copied = 0;
    run([&] {
        taskSpawnJob("tMainframe", 10, 20000, [=] { serveOneAfterTheOther(ticks, lostOnes); });
        for (int panel = 0; panel < panels; ++panel) {
            taskSpawnJob("tPanel", 20, 20000, [&, panel] {
                const std::string own = std::to_string(panel), path = "/ramdisk/state" + own;
                const io::Descriptor file(io::creat(path.c_str(), O_RDWR));
                taskHostSet(2 + panel);
                net::boardAddressSet(("10.1.2.1" + own).c_str());
                hostAdd(("mainframe" + own).c_str(), MAINFRAME);  // each panel has its own experience with it
                for (int each = 0; each < FILES; ++each)
                    copied += appTFTPCopy(("mainframe" + own).c_str(), "state.bin", each % 2 == 0 ? "get" : "put", file,
                                          30, 40) == OK;
            });
        }
        taskDelay(secondsAtMost * sysClkRateGet());
    });
    EXPECT_EQ(copied, panels * FILES);
}

INSTANTIATE_TEST_SUITE_P(TftpCopy, SlowMainframe,
                         testing::Values(Case{4, 400, 0, 100}, Case{6, 200, 0, 45}, Case{1, 900, 0, 45},
                                         Case{8, 500, 0, 240}, Case{2, 10, 2, 6}));

}  // namespace
