// The format of messages, from wrong to right, and random ones there and back.

#include "com/messages/command.h"
#include "com/messages/messages.h"

#include <gtest/gtest.h>
#include <random>

namespace {

TEST(MessagesTest, WhatIsNoWholeMessageEndsTheBuffer)
{
    const std::vector<u8> cases[] = {
        {},                     // nothing
        {0x23, 1, 2},           // no keyword
        {0x22, 1, 2, 3},        // a length that has no room for it
        {0x24, 1, 2, 3},        // no data where there should be
        {0x3F, 3},              // half a long length
        {0x3F, 4, 0, 1, 2, 3},  // a long one, cut
    };
    for (const auto& bytes : cases) {
        CVideoObjectMsg msg;
        // takeMessage moves this span past what it took; when it fails, the span has to stay as it
        // was.
        std::span<const u8> left = bytes;
        EXPECT_FALSE(takeMessage(left, msg)) << testing::PrintToString(bytes);
        EXPECT_EQ(left.size(), bytes.size());
    }

    // 0x24 is class 1 with 4 bytes after it: address 0x21, 1, keyword 0x21 and value 5. In 0x7F
    // the low five bits are 31, which announces a two-byte length, here 3 for address 0x30, 1 and
    // keyword 7, so 6 bytes in all. The lone 0x23 at the end is no message.
    const std::vector<u8> good = {0x24, 0x21, 1, 0x21, 5, 0x7F, 3, 0, 0x30, 1, 7, 0x23};
    CVideoObjectMsg msg;
    std::span<const u8> left = good;
    ASSERT_TRUE(takeMessage(left, msg));
    EXPECT_EQ(msg.argumentClass, AC_SET_ABSOLUTE);
    EXPECT_EQ(msg.destination, (TCmdDestObj{0x21, 1}));
    EXPECT_EQ(msg.data.size(), 1u);
    ASSERT_TRUE(takeMessage(left, msg));  // the long form of a short message
    EXPECT_EQ(msg.argumentClass, AC_READ);
    EXPECT_EQ(msg.kw, 7);
    EXPECT_EQ(msg.whole.size(), 6u);
    EXPECT_FALSE(takeMessage(left, msg));
}

TEST(MessagesTest, ComeBackAsTheyWent)
{
    // A fixed seed, so a failure comes back on the next run.
    std::mt19937 chance(1);
    for (int round = 0; round < 2000; ++round) {
        std::vector<u8> buffer;
        std::vector<std::vector<u8>> sent;
        for (int i = 0; i < 3; ++i) {
            // Even rounds stay near 27 bytes, where the short form ends; odd ones go up to 1199.
            sent.emplace_back(chance() % (round % 2 == 0 ? 40 : 1200));
            for (u8& byte : sent.back())
                byte = static_cast<u8>(chance());
            CCommandComposer composer;
            composer.New(static_cast<EArgClass>(i), {static_cast<u8>(i), 2}, static_cast<u8>(sent.back().size()));
            composer.Append(std::span<const u8>(sent.back()));
            const auto message = composer.Complete();
            // 27 bytes of data with address and keyword make 30. One more would be 31, the mark of
            // the long form, which needs two more bytes for its length.
            EXPECT_EQ(message.size(), sent.back().size() + (sent.back().size() <= 27 ? 4 : 6));
            buffer.insert(buffer.end(), message.begin(), message.end());
        }
        CVideoObjectMsg msg;
        std::span<const u8> left = buffer;
        for (int i = 0; i < 3; ++i) {
            ASSERT_TRUE(takeMessage(left, msg));
            EXPECT_EQ(msg.argumentClass, i);
            EXPECT_EQ(msg.kw, static_cast<u8>(sent[i].size()));
            EXPECT_TRUE(std::ranges::equal(msg.data, sent[i]));
        }
        EXPECT_TRUE(left.empty());
    }
}

TEST(MessagesTest, AReaderAndAWriterKeepToTheirEnds)
{
    std::array<u8, 6> bytes{};
    Writer writer(bytes);
    EXPECT_TRUE(writer.put(u32(0x04030201)));
    // Two bytes are left. What doesn't fit writes nothing and keeps the place: "ab" needs three
    // with its length byte, "a" fills the two.
    EXPECT_FALSE(writer.put(u32(5)));
    EXPECT_FALSE(writer.putText("ab"));
    EXPECT_TRUE(writer.putText("a"));
    EXPECT_EQ(bytes, (std::array<u8, 6>{1, 2, 3, 4, 1, 'a'}));

    Reader reader({bytes.data(), 5});
    EXPECT_EQ(reader.take<u16>(), 0x0201);
    Stored<u32> number = 7;
    EXPECT_FALSE(reader.take(number));  // three bytes are no number, and what lies behind it isn't reached
    EXPECT_EQ(number, 7u);
    // The failed take has used up the three bytes.
    EXPECT_TRUE(reader.rest().empty());
    // A length of 9 with two letters behind it gives just those two.
    EXPECT_EQ(Reader(std::array<u8, 3>{9, 'a', 'b'}).takeText(), "ab");
}

}  // namespace
