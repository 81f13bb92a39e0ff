#include "menu/widgets/text.h"

#include "platform/toolkit/data.h"
#include "platform/toolkit/display.h"

#include <gtest/gtest.h>

#include <cstring>

namespace {

// Every character is 10 wide and 12 high; draws nothing.
struct Ruler : ZafDisplay {
    ZafRegionStruct TextSize(const char* text, int length) override
    {
        const int count = length < 0 ? static_cast<int>(std::strlen(text)) : length;
        return {0, 0, 10 * count - 1, 11};
    }
    signed char AddFont(signed char, const char*, int, int, int, int) override { return -1; }
    u8 AddColor(u8, int, int, int) override { return 0; }
    void ColorInfo(u8, int&, int&, int&) override {}
    void SetPalette(const ZafPaletteStruct&) override {}
    void SetForeground(u8, u8) override {}
    void SetBackground(u8, u8) override {}
    void SetLineStyle(int) override {}
    void SetClipRegion(const ZafRegionStruct&) override {}
    void Rectangle(int, int, int, int, int, bool) override {}
    void Line(int, int, int, int, int) override {}
    void Ellipse(int, int, int, int, int, int, int, bool) override {}
    void Polygon(int, const int*, int, bool, bool) override {}
    void Text(int, int, int, int, const char*, int, ZafHzJustify, ZafVtJustify, int, bool) override {}
    void Bitmap(int, int, const ZafBitmapStruct&, const ZafRegionStruct*) override {}
    void ConvertToOSBitmap(ZafBitmapStruct&) override {}
};

}  // namespace

TEST(Text, IsWrappedAndCutToItsWidth)
{
    struct Case {
        bool wrap, breakWords;
        const char* text;
        int characters;  // that fit into a line
        const char* result;
    };
    const Case cases[]{
        {true, false, "one two three", 7, "one two\nthree"},
        {true, false, "one two three", 20, "one two three"},
        {true, false, "abcdefghij", 4, "abcdefghij"},
        {true, true, "abcdefghij", 4, "abcd\nefgh\nij"},
        {true, true, "a bcdefgh", 4, "a\nbcde\nfgh"},
        {true, true, "ab", 0, "ab"},
        {false, false, "ABCDEFGH\nIJKLMNOP", 4, "ABCD\nIJKL"},
        {false, false, "ABC\n\nDEFGH", 4, "ABC\n\nDEFG"},
        {false, false, "ABCD", 4, "ABCD"},
    };
    Ruler ruler;
    for (const Case& each : cases) {
        ZafStringData text(each.text);
        const int width = 10 * each.characters;
        const bool changed =
            each.wrap ? WrapText(&text, width, &ruler, each.breakWords) : CutText(&text, width, &ruler);
        EXPECT_STREQ(text.Text(), each.result) << each.text;
        EXPECT_EQ(changed, std::string(each.text) != each.result);
    }
}

TEST(Text, SizeIsThatOfAllLines)
{
    Ruler ruler;
    const std::tuple<const char*, int, int> cases[]{
        {nullptr, 0, 0}, {"", 0, 0}, {"abc", 30, 16}, {"ab\nabcd", 40, 28}, {"ab\n\nc", 20, 40}};
    for (const auto& [text, wantedWidth, wantedHeight] : cases) {
        ZafStringData data(text);
        int width = -1, height = -1;
        CalcTextSize(&data, width, height, &ruler);
        EXPECT_EQ(width, wantedWidth);
        EXPECT_EQ(height, wantedHeight);
    }
}

TEST(Timecode, IsWrittenAndRead)
{
    EXPECT_STREQ(formatTC(0x23595912, 1, 1), "12:59:59:23 ");
    EXPECT_STREQ(formatTC(0x23D95912, 1, 1), "12:59:59:23*");
    EXPECT_STREQ(formatTC(0x23595912, 0, 1), "59:59:23 ");
    EXPECT_STREQ(formatTC(0x0000003A, 1, 0), "30:00:00:00");
    EXPECT_EQ(scanTC("1:2:3:4", 1), 0x04030201u);
    EXPECT_EQ(scanTC("2:3:4", 0), 0x04030200u);
    EXPECT_EQ(scanTC("", 1), 0u);
}
