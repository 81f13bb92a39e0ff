// Timecodes, video standards, the list of inputs and sets of bits.

#include "com/core/inputs.h"
#include "com/core/text.h"
#include "com/core/timecode.h"
#include "com/core/video_standard.h"

#include <gtest/gtest.h>

namespace {

TEST(TimecodeTest, CountsFieldsAndGoesRoundAtMidnight)
{
    // The rate is set for the class as a whole, so the sums below hold for 50 fields a second: 30
    // minutes are 90000 fields, one second is 50, and 11 more make 90061. A day is 4320000 fields,
    // which is zero again.
    TBinaryTime::FieldsPerSecondInit(50);
    EXPECT_EQ(TBinaryTime(90061), TBinaryTime(0, 30, 1, 11));
    EXPECT_EQ(TBinaryTime(90061).Fields(), 90061);
    EXPECT_EQ(TBinaryTime(24 * 3600 * 50), TBinaryTime());
    EXPECT_TRUE(!TBinaryTime(-1));

    // 30 fields and 30 more are one second and 10 fields, and the carry goes on through second 59
    // into the minutes.
    EXPECT_EQ(TBinaryTime(0, 0, 59, 30) += TBinaryTime(0, 0, 0, 30), TBinaryTime(0, 1, 0, 10));
    EXPECT_EQ(TBinaryTime(23, 59, 59, 49) += TBinaryTime(0, 0, 0, 1), TBinaryTime());

    EXPECT_FALSE(!TBinaryTime(23, 59, 59, 50));
    EXPECT_TRUE(!TBinaryTime(24, 0, 0, 0));
}

TEST(TimecodeTest, HasAFieldBitInMessagesAndASpeedHasNone)
{
    const TBinaryTime time(1, 2, 3, 9);
    // Two fields make a frame: field 9 is the second field of frame 4, and that is told by the
    // high bit of the seconds, so 0x03 becomes 0x83. With allBits the same bit is read as part of
    // the digits, which gives 83 seconds and field 8.
    const TBinaryTime::Bcd bcd{0x01, 0x02, 0x83, 0x04};
    EXPECT_EQ(time.bcd(), bcd);
    EXPECT_EQ(TBinaryTime::of(bcd), time);
    EXPECT_EQ(TBinaryTime::of(bcd, TBinaryTime::allBits), TBinaryTime(1, 2, 83, 8));
    EXPECT_EQ(TBinaryTimeSpeed(1, 2, 3, 9).bcd()[2], 0x03);

    // The first two pairs of digits are one number with 5000 as standstill, the third pair is
    // hundredths, and the result has 16 bits of fraction. The hundredths count upwards below
    // standstill too: 4999.50 is half a step under 5000, hence -0x8000.
    const struct {
        TBinaryTimeSpeed digits;
        int speed;
    } cases[] = {
        {{50, 0, 0, 0}, 0},       {{50, 1, 0, 0}, 0x10000},   {{49, 99, 0, 0}, -0x10000},
        {{50, 0, 50, 0}, 0x8000}, {{49, 99, 50, 0}, -0x8000},
    };
    for (const auto& [digits, speed] : cases)
        EXPECT_EQ(digits.Speed(), speed);
}

TEST(VideoStandardTest, KnowsWhatEachStandardIs)
{
    const auto code = [](unsigned number) { return static_cast<EVideoStandard>(number); };
    EXPECT_EQ(GetIndexFromVideoStandard(code(0x102)), 3);
    EXPECT_EQ(GetIndexFromVideoStandard(code(0x4F)), -1);
    EXPECT_EQ(GetVideoStandardFromIndex(22), VS_AUTOMATIC);
    EXPECT_EQ(findVideoStandard(code(0x0A))->lines, 1080);
    EXPECT_EQ(findVideoStandard(VS_AUTOMATIC)->timecodeFields, 45);

    for (const auto& [standard, isSD] : {std::pair{0x00, false}, {0x01, true}, {0x102, true}, {0x25, false}})
        EXPECT_EQ(VideoStandardIsSD(code(standard)), isSD) << standard;
}

TEST(InputsTest, StandInTheOrderOfSteps)
{
    // The upper bytes count only if the lowest one is 0xFF: 0x56341205 has the place of input 5,
    // while 0x010100FF and 0x010104FF differ. An input that isn't in the list gives -1.
    const struct {
        TVideoInputNumber number;
        int place;
    } cases[] = {{0x00, 0},       {0x60, 96},        {0x80, 97},        {0xB8, 112},      {0x90, 118}, {0xF2, 179},
                 {0x56341205, 5}, {0x010100FF, 180}, {0x022303FF, 219}, {0x010104FF, -1}, {0x70, -1},  {0xFF, -1}};
    for (const auto& [number, place] : cases)
        EXPECT_EQ(GetInputListIndex(number), place) << std::hex << number.number();
    // The lookup must be the inverse of the list, which also proves that no input stands in it
    // twice.
    for (std::size_t i = 0; i < inputList().size(); ++i)
        EXPECT_EQ(GetInputListIndex(inputList()[i]), static_cast<int>(i));

    EXPECT_EQ(GetMeOfInput(0xA2), 2);
    EXPECT_EQ(GetMeOfInput(0xD7), 1);
    EXPECT_EQ(GetMeOfInput(0xDD), 3);
    for (const u8 input : {0x02, 0xA4, 0xB4, 0xD5, 0xDE})
        EXPECT_EQ(GetMeOfInput(input), 0xFF);

    EXPECT_EQ(TVideoInputNumber(0x12), TVideoInputNumber(0x12, 5, 6, 7));
    EXPECT_NE(TVideoInputNumber(0xFF, 1, 1, 1), TVideoInputNumber(0xFF, 1, 1, 2));
}

TEST(BitsTest, AreTakenInOneWalk)
{
    TBitArray_E_MAX_VID_OBJECTS bits;
    for (const int bit : {3, 31, 32, 40, 759})
        bits.Set(bit);
    // TakePos clears the bit that it returns and moves the position past it. At the end it returns
    // -1 and sets the position back to 0, so that the next call starts a new walk.
    int position = 0;
    EXPECT_EQ(bits.TakePos(position), 3);
    bits.Set(2);   // behind the walk: the next one finds it
    bits.Set(33);  // before it
    for (const int bit : {31, 32, 33, 40, 759, -1, 2, -1})
        EXPECT_EQ(bits.TakePos(position), bit);
    EXPECT_EQ(bits, TBitArray_E_MAX_VID_OBJECTS());
    position = 760;
    EXPECT_EQ(bits.TakePos(position), -1);
    EXPECT_EQ(position, 0);
}

TEST(TextTest, IsCutAndRepairedInItsField)
{
    // The first byte is the length: 200 is cut to the 4 bytes that follow it, and 7 and 0x80,
    // which can't be shown, become underscores. The result is false when something had to be
    // repaired.
    std::array<u8, 5> field{200, 'a', 7, ' ', 0x80};
    EXPECT_FALSE(repairText(field));
    EXPECT_EQ(textIn(field), "a_ _");
    EXPECT_TRUE(repairText(field));
    EXPECT_TRUE(storeText(field, "", true));
    EXPECT_FALSE(storeText(field, "   ", true));
    EXPECT_EQ(textIn(field), "?");

    // Five bytes hold four characters and the terminator. The result is true for the text that
    // changes the field and false for "abcd", which it holds already.
    EXPECT_TRUE(storeTerminated(field, "abcdef"));
    EXPECT_STREQ(reinterpret_cast<const char*>(field.data()), "abcd");
    EXPECT_FALSE(storeTerminated(field, "abcd"));
    // Without any terminator the last byte is given up for one, and the 'e' is lost.
    field = {'a', 'b', 'c', 'd', 'e'};
    EXPECT_FALSE(repairTerminated(field));
    EXPECT_STREQ(reinterpret_cast<const char*>(field.data()), "abcd");
}

}  // namespace
