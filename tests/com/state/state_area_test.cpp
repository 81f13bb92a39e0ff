// State areas: records that are found again after a restart.

#include "com/state/state_area.h"
#include "platform/kernel/shell.h"
#include "tests/com/core/board_test.h"

namespace {

using StateAreaTest = BoardTest;

TEST_F(StateAreaTest, TakesWhatFits)
{
    run([&] {
        CStateArea area("TEST", 100, CStateArea::ordinary);
        EXPECT_TRUE(area.Allocate({5, 3}, 95).empty());
        EXPECT_EQ(area.Allocate({5, 3}, 3).size(), 3u);
        EXPECT_EQ(area.Allocate({5, 3}, 85).size(), 85u);  // the last one holds
        EXPECT_EQ(area.GetFreeBytes(), 0);
        EXPECT_EQ(area.GetStatus(), 2);
        EXPECT_EQ(area.CheckStateFrame(), 2);
        EXPECT_EQ(area.GetData({5, 3}).size(), 85u);
        for (const TCmdDestObj address : {TCmdDestObj{5, 1}, {5, 4}, {6, 0}})
            EXPECT_TRUE(area.GetData(address).empty());

        area.GetUsed()[2] = 99;  // the first record says that it is longer
        EXPECT_EQ(area.CheckStateFrame(), -1);
    });
}

TEST_F(StateAreaTest, NoticesOtherSoftware)
{
    run([&] {
        CStateArea area("TEST", 100, CStateArea::ordinary);
        const TCmdDestObj version{0xFF, 0xFF};
        EXPECT_EQ(area.CheckAndUpdateSwVersion(version, "1.0"), 0);
        const auto record = area.Allocate(version, 8);
        const struct {
            const char *stored, *running;
            int result;
        } cases[] = {
            {"\xFF\xFF\xFF\xFF\xFF\xFF\xFF\xFF", "1.0", 0},
            {"1.0\0\0\0\0", "1.0", 1},
            {"1.0\0\0\0\0", "1.1", 0},
            {"12345678", "1.1", 0},
            {"1.0\0\0\0\0", "12345678", -1},
        };
        for (const auto& [stored, running, result] : cases) {
            std::memcpy(record.data(), stored, 8);
            EXPECT_EQ(area.CheckAndUpdateSwVersion(version, running), result) << stored << running;
            EXPECT_EQ(std::strcmp(reinterpret_cast<char*>(record.data()), running) == 0, result >= 0);
        }
    });
}

TEST_F(StateAreaTest, GoesToTheConsoleAsText)
{
    run([&] {
        const auto record = stateArea(Area::video).Allocate({5, 3}, 6);
        Writer(record).put(std::array<Stored<u16>, 3>{1, 0x1234, 0});
        takeConsole();
        std::string answer;
        shellCall("PrintVidState 5,3", &answer);
        EXPECT_EQ(takeConsole(), "3\n1 1234 0 .\n");
        shellCall("ChecksumVidState", &answer);
        EXPECT_EQ(std::stoi(answer), 5 + 3 + 6 + 1 + 0x12 + 0x34);
    });
}

// The same objects ask for the same records at every start.
TEST_F(StateAreaTest, IsKeptOverARestart)
{
    const auto live = [&](u8 expected, u8 next) {
        const int child = fork();
        if (child == 0) {
            run([&] {
                const auto record = stateArea(Area::environment).Allocate({0x22, 1}, 8);
                EXPECT_EQ(record[7], expected);
                record[7] = next;
            });
            std::_Exit(HasFailure());
        }
        int status = 0;
        waitpid(child, &status, 0);
        EXPECT_EQ(status, 0);
    };
    live(0, 41);
    live(41, 42);
    live(42, 43);
}

}  // namespace
