/*
 * Checks which memory outlives a board and which doesn't, by writing in one life and reading in
 * the next. Each test strings several lives together on its folder, so their order matters: a
 * later scene expects what an earlier one left. Resets and power cuts are told apart by how the
 * life before ended, and spoilt memory is made by overwriting kept.bin between lives. The last
 * test leaves the lives aside and starts two boards on one folder.
 */
#include "tests/platform/board/life.h"

#include "platform/io/io.h"

#include <algorithm>
#include <cstring>
#include <random>
#include <sys/wait.h>
#include <unistd.h>

namespace {

// Every construction makes the same two requests in the same order, since a later life expects to
// be given the blocks of an earlier one.
struct State {
    char* first = static_cast<char*>(memPartAlloc(sysNVMemPartID(), 0x4000));
    char* second = static_cast<char*>(memPartAlloc(sysNVMemPartID(), 1000));
};

bool isEmpty(const char* memory, std::size_t size)
{
    return std::all_of(memory, memory + size, [](char byte) { return byte == 0; });
}

}  // namespace

TEST_F(BoardTest, KeptMemoryIsFoundAgainAtItsPlace)
{
    live([] {
        const State state;
        EXPECT_TRUE(isEmpty(pBufferedSRAMStart, 0x1000));
        std::strcpy(pBufferedSRAMStart + 8, "phase 12");
        std::strcpy(state.first, "crossbars");
        // What is kept may point into itself.
        std::memcpy(state.second, &state.first, sizeof state.first);
        // Asking for more than there is must fail with null and leave the two blocks as they are;
        // the next life reads them.
        EXPECT_EQ(memPartAlloc(sysNVMemPartID(), 0x80000), nullptr);
    });
    live([] {
        const State state;
        EXPECT_STREQ(pBufferedSRAMStart + 8, "phase 12");
        char* first;
        // The pointer was written by a process that is gone. It still holds only if the memory is
        // mapped at the same address in each life.
        std::memcpy(&first, state.second, sizeof first);
        EXPECT_EQ(first, state.first);
        EXPECT_STREQ(first, "crossbars");

        io::mkdir("/ramdisk/logs");
        EXPECT_EQ(sysRAMDiskCreate("/errtxt", 1000, 0), OK);
        EXPECT_EQ(io::mkdir("/errtxt/texts"), OK);
        // The second creation answers OK but starts afresh: the directory made just before is
        // gone.
        EXPECT_EQ(sysRAMDiskCreate("/errtxt", 1000, 0), OK) << "both menus create it";
        EXPECT_EQ(sysFileExists("/errtxt/texts"), 0);
    });
    live([] {
        EXPECT_NE(sysFileExists("/errtxt"), 0) << "a RAM disk goes with the power";
        EXPECT_EQ(sysFileExists("/ramdisk/logs"), 0);
        // No other task may run between clearing and setting up again, when the memory has no
        // valid layout.
        taskLock();
        EXPECT_EQ(sysSRAMClearAll(0), OK);
        EXPECT_EQ(sysSRAMInit(1, 0), OK);
        taskUnlock();
        const State state;
        EXPECT_TRUE(isEmpty(pBufferedSRAMStart, 0x1000));
        EXPECT_TRUE(isEmpty(state.first, 0x4000) && isEmpty(state.second, 1000));
        EXPECT_NE(sysFileExists("/ramdisk/logs"), 0);
        EXPECT_EQ(io::mkdir("/ramdisk/logs"), OK);
    });
}

TEST_F(BoardTest, EachTypeOfPanelRemembersWhatItsOwnKeysWereFor)
{
    // The first two lives find nothing although the second follows a life of the other type; the
    // last two find their own text, so neither type wiped the other's.
    const std::pair<const char*, const char*> lives[] = {
        {"type=0", ""}, {"type=14", ""}, {"type=0", "type=0"}, {"type=14", "type=14"}};
    for (const auto& [type, found] : lives)
        live(
            [&] {
                const State state;
                EXPECT_STREQ(state.first, found);
                std::strcpy(state.first, type);
            },
            {type});
}

TEST_F(BoardTest, MemoryWithoutItsBatteryIsNotBelieved)
{
    constexpr std::size_t SIZE = 0x90000;
    std::minstd_rand chance(7);
    std::string noise(SIZE, 0);
    // The fixed seed gives the same noise in every run.
    std::ranges::generate(noise, [&] { return char(chance() >> 8); });
    for (const std::string& left : {std::string(SIZE, '\xFF'), noise}) {
        // In the second round this overwrites the memory that the first round's board had already
        // accepted.
        write("kept.bin", left);
        live([] {
            EXPECT_EQ(sysResetIdent(), 0x80) << "power on";
            EXPECT_EQ(sysStartModeGet(), 0);
            EXPECT_EQ(BulkPlugged, 0);
            EXPECT_TRUE(isEmpty(pBufferedSRAMStart, 0x1000));
            const State state;
            EXPECT_TRUE(isEmpty(state.first, 0x4000));
            SRAM->masterAddress = 7;
        });
        live([] { EXPECT_EQ(SRAM->masterAddress, 7u) << "it keeps what is written from then on"; });
    }
}

TEST_F(BoardTest, ResetTellsTheNextStartWhatItIsFor)
{
    struct Case {
        int code;
        unsigned generalPurpose;
        int startMode;
    };
    for (const Case& each : {Case{0, 0x00, 0}, {1, 0x00, 0}, {3, 0x00, 1}, {7, 0x40, 1}, {11, 0xC0, 1}}) {
        SCOPED_TRACE(each.code);
        const int result = live([&] {
            // After the first case this follows a life that ended without a reset, which again
            // counts as a power cut.
            EXPECT_EQ(sysResetIdent(), 0x80) << "power on";
            EXPECT_EQ(sysGPRGet(), 0u);
            EXPECT_EQ(sysStartModeGet(), 0);
            SRAM->masterAddress = 0x0100000A;
            // The reset comes from a task of its own while the scene waits, so it has to stop
            // both; whichever goes on reports a failure.
            taskSpawn(
                "tReset", 200, 0, 20000,
                +[](int code) {
                    sysHWReset(code);
                    ADD_FAILURE() << "went on after the reset";
                },
                each.code);
            taskDelay(100);
            ADD_FAILURE() << "no reset";
        });
        EXPECT_EQ(result, 0x100 + each.code);
        live([&] {
            EXPECT_EQ(sysResetIdent(), 0x01);
            EXPECT_EQ(sysGPRGet(), each.generalPurpose);
            EXPECT_EQ(sysStartModeGet(), each.startMode);
            EXPECT_EQ(SRAM->masterAddress, 0x0100000Au);
        });
    }
}

TEST_F(BoardTest, OneFolderIsOneBoard)
{
    board::start(folder.string());
    const pid_t second = fork();
    // The test's own process holds the folder by now. The child answers 0 only for a refusal with
    // the expected text, and leaves by _Exit so that it doesn't run the exit handlers inherited
    // from the test program.
    if (second == 0) {
        try {
            board::start(folder.string());
        } catch (const std::runtime_error& refusal) {
            std::_Exit(std::strstr(refusal.what(), "another board runs") ? 0 : 1);
        }
        std::_Exit(1);
    }
    int status = -1;
    waitpid(second, &status, 0);
    EXPECT_EQ(status, 0);
}
