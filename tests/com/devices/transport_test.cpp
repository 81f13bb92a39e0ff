// What a machine reports, and what is shown of it.

#include "com/devices/machine_port.h"
#include "tests/com/model/model_test.h"

#include <algorithm>
#include <random>

namespace {

using TransportTest = ModelTest;
using Kw = CVqVtrDev::Kw;
constexpr TCmdDestObj TAPE{CD_RECORDER, 1};

TEST_F(TransportTest, ShowsWhereTheTapeIsAndWhatItDoes)
{
    using Tape = CVqVtrDev;
    // Motion and speed go into the machine's state. The shown number and the lamps are what the
    // port must make of that pair.
    struct Case {
        u8 motion;
        s32 speed;
        int shown;
        Tape::Direction lamps;
    };
    runModel([] {
        auto& port = get<CVtrCtl>(TAPE);
        TVtrCtlOperational::TState& state = port.transport().vtrState;
        EXPECT_EQ(port.statusText(), "No protocol     ");
        // From here each step removes one obstacle, because statusText names the first thing that
        // stands in the way: protocol, connection, tape, and only then the time.
        state.sessionActive = 1;
        EXPECT_EQ(port.statusText(), "Not connected   ");
        state.connected = state.cassetteOut = 1;
        EXPECT_EQ(port.statusText(), "No tape loaded  ");
        state.cassetteOut = 0;
        // The time is BCD with the hours first. 0x52 is 0x40 + 0x12, so the flag bit has to be
        // masked out for the frames to read 12.
        state.position = {0x10, 0x23, 0x45, 0x52};  // with the flag of dropped frames
        EXPECT_EQ(port.statusText(), "TC 10:23:45:12  ");
        // Motion 5 ignores its speed of 9, while motion 6 is split by the sign of its speed: 0 is
        // the base value, 7 adds one and -5 adds two. The first row names its type, and the
        // compiler takes the type of the bare rows from it.
        for (const auto& [motion, speed, shown, lamps] : {Case{5, 9, VTR_STILL, Tape::NO_DIRECTION},
                                                          {3, 0, 4, Tape::NO_DIRECTION},
                                                          {6, 0, VTR_SHUTTLE_STILL, Tape::BOTH_DIRECTIONS},
                                                          {6, 7, VTR_SHUTTLE_STILL + 1, Tape::NO_DIRECTION},
                                                          {6, -5, VTR_SHUTTLE_STILL + 2, Tape::REVERSE},
                                                          {8, 1, VTR_VARIABLE_STILL + 1, Tape::NO_DIRECTION},
                                                          {14, 0, VTR_UNKNOWN, Tape::NO_DIRECTION}}) {
            port.transport().tmcState = motion;
            state.setSpeed = speed;
            EXPECT_EQ(port.GetCurrentTMCStatus(), shown) << int{motion} << ", speed " << speed;
            EXPECT_EQ(port.directionLamps(), lamps) << int{motion} << ", speed " << speed;
        }
        // The answer alone makes the port count as going somewhere. The machine's cueUpDone ends
        // that without a further message.
        send(TAPE, Kw::Goto, AC_ANSWER, {1, 0x10, 0x30, 0, 0});
        EXPECT_TRUE(port.isGoingTo());
        state.cueUpDone = 1;
        EXPECT_FALSE(port.isGoingTo());
    });
}

TEST_F(TransportTest, AMemoryKeepsTheMarks)
{
    runModel([] {
        auto& port = get<CVtrCtl>(TAPE);
        // The third byte of the time is read back as 3 further down, so the top bit of 0x83 must
        // not reach the stored mark.
        send(TAPE, Kw::InMark, AC_ANSWER, {1, 0x01, 0x02, 0x83, 0x04});
        send(TAPE, Kw::OutMark, AC_ANSWER, {1, 0x25, 0, 0, 0});
        EXPECT_TRUE(port.hasInMark() && !port.hasOutMark()) << "there is no hour 25";
        std::array<u8, 40> stored{};
        ASSERT_EQ(port.SaveExtra(stored), 10);
        // The mark is overwritten before the recall. Otherwise the old value would satisfy the
        // check even if RecallExtra did nothing.
        send(TAPE, Kw::InMark, AC_ANSWER, {0, 0, 0, 0, 0});
        port.RecallExtra(std::span(stored).first(10));
        TBinaryTime::Bcd time;
        EXPECT_TRUE(port.GetTimecode(time, Kw::InMark));
        EXPECT_EQ(time, (TBinaryTime::Bcd{1, 2, 3, 4}));
        // 0x77 is 77 in BCD, too large for any part of a time. CheckExtra repairs the stored bytes
        // in place. They are added as int, so the sum is 0 only if both are.
        stored[1] = 0x77;
        port.CheckExtra(std::span(stored).first(10), false);
        EXPECT_EQ(stored[0] + stored[1], 0);
    });
}

// In any pieces, cut anywhere: only whole clips count.
TEST_F(TransportTest, ClipsComeInPieces)
{
    const auto clip = [](const std::string& name) {
        // A clip is a length byte, the name and four more bytes. The explicit 4 is needed because
        // the literal begins with zero bytes and would otherwise end at once.
        const std::string text = static_cast<char>(name.size()) + name + std::string("\0\0\x10\x05", 4);
        return std::vector<u8>(text.begin(), text.end());
    };
    runModel([&] {
        auto& port = get<CVtrCtl>(TAPE);
        std::mt19937 chance(3);
        for (int round = 0; round < 200; ++round) {
            std::vector<std::string> expected;
            // This answer begins a new list. Clips left from the previous round would make the
            // sizes below differ.
            send(TAPE, Kw::GetAllFileID, AC_ANSWER, {0});
            for (int messages = 1 + chance() % 4; messages > 0; --messages) {
                // Up to 19 clips are sent but only the first 16 of a message count: of 19, the
                // last three must be ignored.
                const u8 count = chance() % 20;
                std::vector<u8> data{count, static_cast<u8>(messages > 1)};
                std::vector<std::size_t> ends;
                for (int i = 0; i < count; ++i) {
                    const auto one = clip(std::string(chance() % 30, 'a') + std::to_string(i));
                    data.insert(data.end(), one.begin(), one.end());
                    ends.push_back(data.size());
                    if (i < 16)
                        expected.emplace_back(one.begin() + 1, one.end() - 4);
                }
                // The two leading bytes are never cut, and a message with nothing after them is
                // left alone, which also keeps the modulo from dividing by zero.
                if (chance() % 3 == 0 && data.size() > 2) {
                    data.resize(2 + chance() % (data.size() - 2));
                    // With ends at 10, 20 and 30 and a cut to 20, only the third clip is lost,
                    // since one that ends exactly at the cut is whole. The ends ascend, so the
                    // lost clips are the last ones expected.
                    const auto lost = std::ranges::count_if(std::span(ends).first(std::min<std::size_t>(count, 16)),
                                                            [&](std::size_t end) { return end > data.size(); });
                    expected.resize(expected.size() - static_cast<std::size_t>(lost));
                }
                send(TAPE, Kw::FileID, AC_ANSWER, data);
                EXPECT_EQ(port.isUpdating(), messages > 1);
            }
            ASSERT_EQ(port.clips().size(), expected.size()) << round;
            EXPECT_TRUE(std::ranges::equal(port.clips(), expected, {}, &CVTRClipInfo::name)) << round;
        }
        send(TAPE, Kw::ClearClipList, SET, {});
        send(TAPE, Kw::ClearClipList, AC_EVENT, {});
        EXPECT_TRUE(port.clips().empty());
    });
}

TEST_F(TransportTest, APortKnowsItsProtocols)
{
    runModel([] {
        auto& port = get<CVtrCtl>(TAPE);
        // Each name follows its length. The third claims nine characters but only one is there, so
        // the list ends after two.
        send(TAPE, CVtrCtl::Type, AC_ANSWER, {1, 3, 3, 'a', 'm', 'p', 3, 'b', 'v', 'w', 9, 'x'});
        EXPECT_EQ(port.GetProtocolList(), (std::vector<std::string>{"amp", "bvw"}));
        send(TAPE, CVtrCtl::Type, AC_ANSWER, {0, 1, 3, 'a', 'm', 'p'});
        EXPECT_EQ(port.textValue(CVtrCtl::Type), "amp");
        // Two options follow the count, each as bit, length and text: 5 with ABD, then 7 with X.
        send(TAPE, CVtrCtl::OptionList, AC_ANSWER, {2, 5, 3, 'A', 'B', 'D', 7, 1, 'X'});
        ASSERT_EQ(port.GetProtocolOptionInfo().size(), 2u);
        EXPECT_EQ(port.GetProtocolOptionInfo()[1].bit, 7);
    });
}

}  // namespace
