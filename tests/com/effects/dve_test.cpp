// The internal DVE: which of its channels work together, and what its channels keep.

#include "com/effects/dve_channel.h"
#include "com/effects/dve_effects.h"
#include "tests/com/model/model_test.h"

namespace {

using Kw = CDVxCommon::Kw;
constexpr TCmdDestObj EFFECTS = CDVxCommon::ADDRESS, CHANNEL{CD_DVE, 0x11};

class DveTest : public ModelTest {};

}  // namespace

TEST_F(DveTest, OnlySomeChannelsWorkTogether)
{
    const struct {
        std::vector<u8> groups, inputs;
        const char* architecture;  // groups and inputs afterwards
    } cases[] = {
        {{1, 0, 4, 0}, {2, 9, 2, 9}, "1040 2222"},  // each for itself
        {{3, 3, 0, 0}, {0, 1, 7, 7}, "3300 0122"},  // a pair
        {{3, 0, 0, 0}, {}, "3300 0122"},            // half a pair: refused
        {{3, 3, 4, 8}, {1, 0, 2, 2}, "3348 0122"},  // inputs in the wrong order: refused
        {{0, 0, 0, 0}, {0, 1, 0, 1}, "0000 2222"},  // nobody works
        {{7, 7, 7}, {3, 3, 3}, "7770 3332"},
        {{15, 15, 15, 15}, {0, 1, 0, 1}, "ffff 0101"},  // the inputs of the triple didn't fit
        {{0x0C, 0x0C, 0, 0}, {}, "ffff 0101"},
    };
    runModel([&] {
        const auto& effects = get<CDVxCommon>(EFFECTS);
        for (const auto& [groups, inputs, architecture] : cases) {
            send(EFFECTS, Kw::ArchitectureGroup, SET, groups);
            // Without inputs only the groups are sent, so the row shows what the change of groups
            // does to the inputs already there.
            if (!inputs.empty())
                send(EFFECTS, Kw::ArchitectureInput, SET, inputs);
            char text[64];
            const auto& lines = effects.effect(CDVxCommon::WORK_BUFFER).lines;
            std::snprintf(text, sizeof text, "%x%x%x%x %x%x%x%x", lines[0].architecture.group,
                          lines[1].architecture.group, lines[2].architecture.group, lines[3].architecture.group,
                          lines[0].architecture.input, lines[1].architecture.input, lines[2].architecture.input,
                          lines[3].architecture.input);
            EXPECT_STREQ(text, architecture) << testing::PrintToString(groups);
        }
        // The name expected below also depends on the last row, which left all four lines in group
        // f.
        send(EFFECTS, Kw::ArchitectureGlobal, SET, {1, 1});
        EXPECT_EQ(effects.GetArchitectureGroupName(1), "Quadruple+Global");
        EXPECT_EQ(effects.GetCurrentEffect(4), CDVxCommon::WORK_BUFFER);
        EXPECT_EQ(effects.GetArchitectureGroupName(5), "INVALID");
    });
}

TEST_F(DveTest, EffectsAreAsTheMainframeTells)
{
    runModel([&] {
        const auto& effects = get<CDVxCommon>(EFFECTS);
        // The message is a byte with the effect's number, a head of 80 bytes and 16 bytes for each
        // line. Offsets within the head are therefore written with 1 added, and the first line
        // begins at 81.
        std::vector<u8> info(1 + 80 + 16 * 3);
        info[0] = 9;
        std::ranges::copy(std::string_view("FLY"), info.begin() + 1 + 4);
        // Nine lines are claimed but three follow. The third still gets its 12 frames, and the
        // fourth must show 1 instead of something read past the end.
        info[1 + 76] = 9;  // more lines than there are
        for (std::size_t line = 0; line < 3; ++line) {
            info[81 + 16 * line + 4] = 7;
            info[81 + 16 * line + 12] = static_cast<u8>(10 + line);
        }
        send(EFFECTS, Kw::EffectInfo, AC_ANSWER, info);
        EXPECT_EQ(effects.effect(9).name, "FLY");
        EXPECT_EQ(effects.effect(9).lines[2].frames, 12u);
        EXPECT_EQ(effects.effect(9).lines[3].frames, 1u);
        EXPECT_TRUE(effects.effect(9).IsChannelUsed(2));

        // 130 is no valid effect and reads back as 0, but it doesn't keep the 7 behind it from
        // being taken.
        send(EFFECTS, Kw::CurrentEffects, AC_ANSWER, {9, 130, 7});
        EXPECT_EQ(effects.GetCurrentEffect(0), 9);
        EXPECT_EQ(effects.GetCurrentEffect(1), 0);
        EXPECT_EQ(effects.GetCurrentEffect(2), 7);

        // The value is set first, so that a recall that touched it would show.
        send(EFFECTS, Kw::LoadPlay, SET, {33});
        const std::vector<u8> stored{200, 120, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0};
        get<CDVxCommon>(EFFECTS).RecallExtra(stored);
        EXPECT_EQ(effects.value(Kw::LoadPlay), 33);
    });
}

TEST_F(DveTest, AMemoryBringsSourcesOnlyWhereItMay)
{
    runModel([&] {
        auto& channel = get<CDVxChannel>(CHANNEL);
        std::vector<u8> stored(sizeof(TDVxChannel));
        send(CHANNEL, CDVxChannel::Source, SET, {5, 0, 0, 0});
        send(CHANNEL, CDVxChannel::SourceInhibit, SET, {1});
        ASSERT_EQ(channel.SaveExtra(stored), 152);
        // The sources change after saving, so the live 7 and the stored 5 can be told apart.
        send(CHANNEL, CDVxChannel::SourceExt, SET, {2, 7, 0, 0, 0, 8, 0, 0, 0});
        EXPECT_EQ(channel.record<TDVxChannel>().front[1], 8u);
        // With inhibit 2 the recall leaves the live source 7, with inhibit 1 it brings back the
        // stored 5. The order matters, because once 5 is recalled the 7 is gone. The inhibit
        // itself stays as it was set, although the memory holds a 1.
        for (const auto& [inhibit, source] : {std::pair<u8, u8>{2, 7}, {1, 5}}) {
            send(CHANNEL, CDVxChannel::SourceInhibit, SET, {inhibit});
            channel.RecallExtra(stored);
            EXPECT_EQ(channel.record<TDVxChannel>().front[0], source);
            EXPECT_EQ(channel.value(CDVxChannel::SourceInhibit), inhibit);
        }

        std::vector<u8> frame(296);
        // The frame's number lies at byte 12. The same message is ignored before the channel is
        // switched to EDIT and taken afterwards, so only the mode can make the difference.
        frame[4 + 8] = 3;
        send(CHANNEL, CDVxChannel::EditSetFrame, AC_ANSWER, frame);  // it plays
        EXPECT_EQ(channel.currentFrame().number, 0);
        send(CHANNEL, CDVxChannel::ChannelMode, SET, {CDVxChannel::EDIT});
        send(CHANNEL, CDVxChannel::EditSetFrame, AC_ANSWER, frame);
        EXPECT_EQ(channel.currentFrame().number, 3);
    });
}
