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
        EXPECT_EQ(show(), "Nodes: 0 bytes allocated, 0(0) bytes used.\n0 times 16 byte, 0 used\n"
                          "0 times 32 byte, 0 used\n");
        std::vector<std::pair<void*, std::size_t>> blocks;
        const auto take = [&](std::size_t size, int count) {
            for (; count > 0; --count) {
                blocks.emplace_back(nodePools()->allocate(size, 8), size);
                std::memset(blocks.back().first, 0xFF, size);
            }
        };
        take(104, 1);
        EXPECT_EQ(show(), "Nodes: 1664 bytes allocated, 104(104) bytes used.\n0 times 16 byte, 0 used\n"
                          "0 times 32 byte, 0 used\n16 times 104 byte, 1 used\n");
        take(104, 16);
        take(304, 16);
        take(600, 16);
        const std::string bytes = "Nodes: " + std::to_string(48 * 104 + 16 * 304 + 23 * 600) + " bytes allocated, ";
        const std::string most = "(" + std::to_string(17 * 104 + 16 * 304 + 16 * 600) + ") bytes used.\n";
        for (const auto& [block, size] : std::exchange(blocks, {}))
            nodePools()->deallocate(block, size, 8);
        EXPECT_EQ(show(), bytes + "0" + most +
                              "0 times 16 byte, 0 used\n0 times 32 byte, 0 used\n48 times 104 byte, 0 used\n"
                              "16 times 304 byte, 0 used\n23 times 600 byte, 0 used\n");
        take(304, 16);
        EXPECT_TRUE(show().starts_with(bytes + "4864" + most)) << "they are used again";
    });
}

}  // namespace
