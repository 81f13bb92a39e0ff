#include "com/core/containers.h"
#include "tests/com/core/board_test.h"

#include <cstring>

namespace {

// Blocks are made in lots that double, and none goes back to the heap.
TEST_F(BoardTest, NodesComeFromPools)
{
    run([&] {
        std::vector<void*> blocks;
        const auto take = [&](std::size_t size, int count) {
            for (int i = 0; i < count; ++i) {
                blocks.push_back(CStaticNode::Alloc(size));
                std::memset(blocks.back(), 0xFF, size);
            }
            ShowNodes();
            return takeConsole();
        };
        EXPECT_EQ(take(1, 1), "Nodes: 192 bytes allocated, 12(12) bytes used.\n0 times 16 byte, 0 used\n"
                              "0 times 32 byte, 0 used\n16 times 12 byte, 1 used\n");
        take(100, 17);
        take(300, 1);
        EXPECT_NE(take(300, 15).find("16 times 300 byte, 16 used"), std::string::npos);  // 1, 2, 4, 8 and again 1
        for (void* const block : blocks)
            CStaticNode::Free(block);
        CStaticNode::Free(nullptr);
        EXPECT_NE(take(100, 0).find("48 times 100 byte, 0 used"), std::string::npos);

        PooledMap<int, std::string> map;
        for (int i = 0; i < 100; ++i) {
            map[i] = std::to_string(i);
        }
        EXPECT_EQ(map.size(), 100u);
    });
}

}  // namespace
