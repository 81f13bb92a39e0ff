// The two keys that take an M/E to black, and what else they can be programmed for.

#include "com/core/database.h"
#include "com/memory/memory.h"
#include "com/model/transition.h"
#include "panel/hardware/router.h"
#include "panel/state/panel_state.h"
#include "tests/panel/story.h"

namespace {

constexpr Address LEFT = 0x5500, RIGHT = 0x5501, SECOND_DSK = 0x041E;

class FadeToBlack : public PanelStory, public testing::WithParamInterface<int> {
protected:
    FadeToBlack() : PanelStory(GetParam()) {}
    // Sets what the two keys do, the left one in entry 0 and the right one in entry 1. The values
    // are cut to a byte.
    static void program(int left, int right)
    {
        panelState().environment->nonMEUpkFunctions[0] = static_cast<u8>(left);
        panelState().environment->nonMEUpkFunctions[1] = static_cast<u8>(right);
    }
};
INSTANTIATE_TEST_SUITE_P(On, FadeToBlack, testing::Values(16, 20));

}  // namespace

TEST_P(FadeToBlack, IsCutOrFaded)
{
    work([&](peer::Mainframe& mainframe) {
        const CTransi* const transition = CDataBase::GetInstance()->GetEntry({CD_PP, CTransi::INSTANCE});
        // The test writes the record itself instead of waiting for a fade, so each state of the
        // lamps can be set up directly.
        TTransi& state = transition->record<TTransi>();
        state.countdown[VC_FTB] = 25;
        look();
        EXPECT_TRUE(isLit(LEFT) && isLit(RIGHT) && !blinks(RIGHT)) << "while it fades";
        // Full amount without a countdown means black, and the lamps blink. With a countdown they
        // are steady, and with neither they are dark.
        state.videoComponentAmount[VC_FTB] = VC_AMOUNT_MAX;
        state.countdown[VC_FTB] = 0;
        look();
        EXPECT_TRUE(blinks(LEFT) && blinks(RIGHT)) << "while all is black";
        state.videoComponentAmount[VC_FTB] = 0;
        look();
        EXPECT_FALSE(isLit(LEFT) || isLit(RIGHT));
        // While this is held, the right key opens the choice of a duration, seen as 9 below, and
        // sends no event.
        hold(SECOND_DSK);
        press(RIGHT);
        EXPECT_EQ(mainframe.takeCommands(), "") << "it asks for the duration";
        EXPECT_EQ(panelState().chosen.transDuration[0], 9);
        constexpr TDelegation PP{CD_PP, CTransi::INSTANCE};
        // Goes to the router with a delegation of its own, a press and then its release. The other
        // key is still held, so the event shows that it does not turn this press into a question
        // for the duration.
        for (const bool isPressed : {true, false})
            panelRouter().EvaluateButton(RIGHT, isPressed, &PP);
        release(SECOND_DSK);
        EXPECT_EQ(mainframe.takeCommands(), "event PP_TRANSI 5: 07\n") << "a satellite panel asks for none";
        press(LEFT);
        press(RIGHT);
        // The left key cuts, event 6, and the right one fades, event 5; both name the same
        // component, 07.
        EXPECT_EQ(mainframe.takeCommands(), "event PP_TRANSI 6: 07\nevent PP_TRANSI 5: 07\n");
    });
}

TEST_P(FadeToBlack, KeysLetAMemoryGoOn)
{
    work([&](peer::Mainframe& mainframe) {
        constexpr int USER_WAIT = 10, ALL_WAITS = 11;
        // Has to come before the look, since the lamps follow the programmed function.
        program(USER_WAIT, ALL_WAITS);
        CMemo* const memory = CDataBase::GetInstance()->GetEntry({CD_MASTER_MEMORY, 0});
        TMemoState& state = memory->record<TMemoState>();
        state.operationMode = CMemo::CUT;
        state.waitStatus = 1;
        // With 4 the key for all waits blinks and the one for the user's wait does not. With 1,
        // below, the latter blinks too.
        state.waitForWhat = 4;
        look();
        EXPECT_TRUE(!blinks(LEFT) && blinks(RIGHT));
        state.waitForWhat = 1;
        look();
        EXPECT_TRUE(blinks(LEFT));
        press(LEFT);
        press(RIGHT);
        EXPECT_FALSE(mainframe.takeCommands().empty());
    });
}
