// What an operator does with the keyers of the program/preset M/E, each by itself. Belvane panels have no keys
// for it.

#include "panel/areas/dsk_transition/dsk_transition.h"

#include "com/core/database.h"
#include "com/model/keyer.h"
#include "com/model/transition.h"
#include "panel/state/panel_state.h"
#include "tests/panel/story.h"

namespace {

using Section = CDskTransiGroup;
constexpr Address COUPLE_1 = 0x0400, DURATION_1 = 0x0403, CUT_1 = 0x0418, CUT_2 = 0x0419, AUTO_1 = 0x041B,
                  SHIFT = 0x041E, COUPLED_1 = 0x0406, COUPLED_5 = 0x040F;

class DownstreamKeyers : public PanelStory, public testing::WithParamInterface<int> {
protected:
    DownstreamKeyers() : PanelStory(GetParam()) {}

    // Gives the record in the database itself and not a copy: a test can read the progress of a
    // transition from it, or write one into it.
    static TTransi& transition()
    {
        const CTransi* const object = CDataBase::GetInstance()->GetEntry({CD_PP, CTransi::INSTANCE});
        return object->record<TTransi>();
    }
};
INSTANTIATE_TEST_SUITE_P(On, DownstreamKeyers, testing::Values(16, 20));

}  // namespace

TEST_P(DownstreamKeyers, LightWhileTheyAreOnAir)
{
    work([&](peer::Mainframe& mainframe) {
        // The answer takes three looks. The first look below therefore still finds the lamp dark,
        // and the wait of four more brings the answer.
        mainframe.answerTicks = 3 * LOOK_TICKS;
        press(CUT_2);
        look();
        EXPECT_FALSE(isLit(CUT_2)) << "not before the mainframe has done it";
        taskDelay(4 * LOOK_TICKS);
        // In these events 6 is a cut and 5 an automatic transition. The last byte names the keyer:
        // 03 the first, 04 the second, 06 the one that the first keys reach with SHIFT.
        EXPECT_EQ(mainframe.takeCommands(), "event PP_TRANSI 6: 04\n");
        EXPECT_TRUE(isLit(CUT_2));
        EXPECT_FALSE(isLit(CUT_1));
        mainframe.answerTicks = 0;
        press(CUT_2);
        look();
        EXPECT_FALSE(isLit(CUT_2));

        // An automatic one counts down for four seconds, and is on air from its beginning to its end.
        press(AUTO_1);
        taskDelay(400);
        EXPECT_TRUE(isLit(AUTO_1));
        // Both values are copied once, so that the message shows the very numbers tested. Neither
        // end is allowed: the fade must have begun and not be over.
        const int left = transition().countdown[VC_KEY_1], amount = transition().videoComponentAmount[VC_KEY_1];
        EXPECT_TRUE(left > 0 && left < 60 && amount > 0 && amount < VC_AMOUNT_MAX) << left << ", " << amount;
        taskDelay(500);
        EXPECT_EQ(transition().countdown[VC_KEY_1], 0);
        EXPECT_EQ(transition().videoComponentAmount[VC_KEY_1], VC_AMOUNT_MAX);
        press(AUTO_1);
        // As long as the two waits on the way up together, 400 and 500 ticks, so the fade has
        // ended and the lamp is out.
        taskDelay(900);
        EXPECT_FALSE(isLit(AUTO_1));
    });
}

TEST_P(DownstreamKeyers, GoTogetherWhenCoupled)
{
    work([&](peer::Mainframe& mainframe) {
        // Pressed on both sides of SHIFT, this couples the first keyer with the one behind SHIFT.
        press(COUPLE_1);
        press(SHIFT);
        press(COUPLE_1);
        look();
        EXPECT_TRUE(isLit(COUPLE_1) && isLit(SHIFT));
        press(AUTO_1);
        press(SHIFT);
        press(CUT_1);
        press(CUT_2);  // stands alone
        // The keyer whose key is pressed goes first and its partner follows: 06 before 03 while
        // SHIFT is on, 03 before 06 once it is off again. The second keyer is not coupled and
        // sends one event.
        EXPECT_EQ(mainframe.takeCommands(), "event PP_TRANSI 5: 06\nevent PP_TRANSI 5: 03\n"
                                            "event PP_TRANSI 6: 03\nevent PP_TRANSI 6: 06\nevent PP_TRANSI 6: 04\n");
    });
}

TEST_P(DownstreamKeyers, AreAllAtHandInTheOtherMode)
{
    work([&](peer::Mainframe& mainframe) {
        // Must be set before the first press, as it decides what the keys do: here the couple and
        // duration keys cut and fade the keyer that SHIFT reaches in the other mode.
        panelState().environment->ppDskTransDelMode = Section::DSK_DEL_FUNCTION_BANKS;
        press(COUPLE_1);
        press(DURATION_1);
        // In this mode SHIFT lasts as long as it is held, and its lamp goes out with the release.
        hold(SHIFT);
        press(CUT_1);
        look();
        EXPECT_TRUE(isLit(CUT_1) && isLit(SHIFT));
        release(SHIFT);
        look();
        EXPECT_FALSE(isLit(CUT_1) || isLit(SHIFT));
        // Two events for three presses: CUT_1 under SHIFT lights, but sends nothing.
        EXPECT_EQ(mainframe.takeCommands(), "event PP_TRANSI 6: 06\nevent PP_TRANSI 5: 06\n");
    });
}

TEST_P(DownstreamKeyers, ShowTheirSourcesAndWhatIsLeftOfAFade)
{
    work([&](peer::Mainframe&) {
        // Builds a new section for each reading, so the text can come from the panel's state and
        // the database alone, not from something an earlier reading left in the section.
        const auto shown = [](int delegation) {
            const CDskTransiGroup section;
            const Cell text = section.ReadDisplay(0, delegation);
            return std::string(text.data(), text.size());
        };
        CKey* const keyer = CDataBase::GetInstance()->GetEntry({CD_PP, 0x20});
        TKey& key = keyer->record<TKey>();
        const std::string fill = shown(0);
        EXPECT_NE(fill, "    ");
        hold(SPLIT_KEY);
        const std::string signal = shown(0);
        EXPECT_NE(signal, fill) << "the key's source, in small letters";
        release(SPLIT_KEY);
        EXPECT_EQ(shown(0), fill);
        // Stays set to the end of the test. In the modes listed a fixed text stands for the
        // source; in mode 0 below, the key's signal appears without the split key.
        key.fillMatte = 1;
        for (const auto& [mode, text] :
             {std::pair<int, const char*>{4, "pat1"}, {5, "pat2"}, {6, "mask"}, {9, "****"}}) {
            key.keyMode = static_cast<u8>(mode);
            EXPECT_EQ(shown(0), text);
        }
        key.keyMode = 0;
        EXPECT_EQ(shown(0), signal);
        // A running countdown takes the place of the source, set to the right in four places. It
        // also goes before the duration, which is 12000 here.
        transition().countdown[VC_KEY_1] = 25;
        transition().autoTime[VC_KEY_1] = 12000;
        EXPECT_EQ(shown(0), "  25");
        transition().countdown[VC_KEY_1] = 0;
        // With the countdown at 0 and this choice made, the display shows the duration. As 12000
        // does not fit in four places, it stops at 9999.
        panelState().chosen.transDuration[0] = 2;
        EXPECT_EQ(shown(0), "9999");
    });
}
