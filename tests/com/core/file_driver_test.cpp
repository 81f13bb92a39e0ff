#include "com/core/file_driver.h"

#include <gtest/gtest.h>

#include <random>

// Whatever the sizes of the blocks: what goes in as lines comes out as the same text, and back again.
TEST(LineInterface, KeepsLinesWholeAcrossBlocks)
{
    std::mt19937 chance(1);
    std::vector<std::string> lines;
    std::string whole;
    for (int i = 0; i < 200; ++i) {
        lines.push_back(std::string(chance() % 159, 'a' + char(i % 26)) + "\r\n");
        whole += lines.back();
    }
    for (int round = 0; round < 50; ++round) {
        CLineInterface generator;
        auto next = lines.begin();
        std::string text;
        char block[600];
        const auto produce = [&](std::string& to) {
            if (next == lines.end())
                return false;
            to += *next++;
            return true;
        };
        for (int length = 1; length > 0;) {
            length = generator.Read(block, 1 + int(chance() % sizeof block), produce);
            text.append(block, static_cast<std::size_t>(length));
        }
        ASSERT_EQ(text, whole);

        CLineInterface consumer;
        std::vector<std::string> found;
        for (std::string_view left = text; !left.empty();) {
            const auto taken = std::min<std::size_t>(chance() % 300, left.size());
            consumer.Write(left.substr(0, taken), [&](std::string_view line) { found.emplace_back(line); });
            left.remove_prefix(taken);
        }
        ASSERT_EQ(found, lines);
        ASSERT_EQ(consumer.GetLastLine(), "");
        consumer.Write("last", [](std::string_view) { FAIL(); });
        ASSERT_EQ(consumer.GetLastLine(), "last");
    }
}
