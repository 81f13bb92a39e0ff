#include "tests/platform/io/board.h"

#include <cstring>

namespace {

using Archive = Board;

struct Member {
    const char* name;
    char type;
    const char* text;
};

std::string blockOf(const Member& member)
{
    std::string block(512, 0);
    block.replace(0, std::strlen(member.name), member.name);
    char size[12];
    std::snprintf(size, sizeof size, "%011o", unsigned(std::strlen(member.text)));
    block.replace(124, 11, size);
    block[156] = member.type;
    block.replace(148, 8, "        ");
    unsigned sum = 0;
    for (const unsigned char byte : block)
        sum += byte;
    char digits[8];
    std::snprintf(digits, sizeof digits, "%06o", sum);
    block.replace(148, 7, digits, 7);
    if (*member.text) {
        std::string text = member.text;
        text.resize((text.size() + 511) / 512 * 512);
        block += text;
    }
    return block;
}

}  // namespace

TEST_F(Archive, TakesWhatStaysBelowItsFolder)
{
    io::mkdir("/flash/into");
    const std::string end(1024, 0);
    const std::string good = blockOf({"./", '5', ""}) + blockOf({"./pics/", '5', ""}) +
                             blockOf({"pics/deep/a.bmp", '0', "picture"}) + blockOf({"b", 0, "plain"});
    write("/flash/good.tar", good + end);
    EXPECT_EQ(tarExtract("/flash/good.tar", 0, 0, "/flash/into"), 0);
    EXPECT_EQ(read("/flash/into/pics/deep/a.bmp"), "picture");
    EXPECT_EQ(read("/flash/into/b"), "plain");

    write("/flash/bad.tar", blockOf({"../out", '0', "1"}) + blockOf({"/flash/out", '0', "2"}) +
                                blockOf({"link", '2', ""}) + blockOf({"a/../../out", '0', "3"}) +
                                blockOf({"last", '0', "good"}) + end);
    ASSERT_EQ(cd("/flash/into"), 0);
    EXPECT_EQ(tarExtract("/flash/bad.tar"), -1);
    EXPECT_EQ(read("last"), "good") << "the others are left out, this one is not";
    cd("/flash");
    EXPECT_EQ(read("out"), "-");
    EXPECT_EQ(read("/flash/into/link"), "-");

    std::string damaged = good;
    damaged[512] = 'q';
    write("/flash/damaged.tar", damaged + end);
    EXPECT_EQ(tarExtract("/flash/damaged.tar", 0, 0, "/flash/into"), -1);
    write("/flash/short.tar", good.substr(0, good.size() - 600));
    EXPECT_EQ(tarExtract("/flash/short.tar", 0, 0, "/flash/into"), -1);
}
