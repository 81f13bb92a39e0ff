#include "com/core/containers.h"
#include "platform/kernel/shell.h"
#include "tests/com/core/board_test.h"

namespace {

// Small blocks are made in lots that double, larger ones begin again with one, and none goes back to the heap.
TEST_F(BoardTest, NodesComeFromPools)
{
    run([&] {
        const auto show = [&] {
            shellCall("ShowNodes");
            return takeConsole();
        };
        EXPECT_EQ(show(), "Nodes: 0 bytes allocated, 0(0) bytes used.\n");
        std::vector<std::pair<void*, std::size_t>> blocks;
        const auto take = [&](std::size_t size, int count) {
            for (; count > 0; --count) {
                blocks.emplace_back(nodePools()->allocate(size, 4), size);
                std::memset(blocks.back().first, 0xFF, size);
            }
        };
        take(100, 1);
        EXPECT_EQ(show(), "Nodes: 1600 bytes allocated, 100(100) bytes used.\n0 times 16 byte, 0 used\n"
                          "0 times 32 byte, 0 used\n16 times 100 byte, 1 used\n");
        take(100, 16);
        take(300, 16);
        take(600, 16);
        const std::string bytes = "Nodes: " + std::to_string(48 * 100 + 16 * 300 + 23 * 600) + " bytes allocated, ";
        const std::string most = "(" + std::to_string(17 * 100 + 16 * 300 + 16 * 600) + ") bytes used.\n";
        for (const auto& [block, size] : std::exchange(blocks, {}))
            nodePools()->deallocate(block, size, 4);
        EXPECT_EQ(show(), bytes + "0" + most +
                              "0 times 16 byte, 0 used\n0 times 32 byte, 0 used\n48 times 100 byte, 0 used\n"
                              "16 times 300 byte, 0 used\n23 times 600 byte, 0 used\n");
        take(300, 16);
        EXPECT_TRUE(show().starts_with(bytes + "4800" + most)) << "they are used again";
    });
}

}  // namespace
