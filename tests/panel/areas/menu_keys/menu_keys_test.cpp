// The keys and digipots beside the touch screen, as the menu finds them.

#include "com/model/keyer.h"
#include "panel/state/panel_state.h"
#include "tests/panel/story.h"

namespace {

// HOME and DIGIPOT may have the same number because one is a key and the other a digipot.
constexpr Address HOME = 0x5C00, DIGIPOT = 0x5C00, ME_KEY = 0x5C08;

class MenuKeys : public PanelStory, public testing::WithParamInterface<int> {
protected:
    MenuKeys() : PanelStory(GetParam()) {}
};
INSTANTIATE_TEST_SUITE_P(On, MenuKeys, testing::Values(30, 31));

}  // namespace

TEST_P(MenuKeys, TellTheMenuHowTheyArePressed)
{
    work([&](peer::Mainframe&) {
        const TPanelStatic& now = panelState().now;
        // The count goes up when a key goes down and again when it comes up, so a whole press adds
        // 2. Bit 0 of the states belongs to this first key.
        const int before = now.buttonCount[0];
        press(HOME);
        EXPECT_EQ(now.buttonCount[0], before + 2);
        hold(HOME);
        EXPECT_EQ(now.buttonState & 1, 1);
        // A key counts as held long after a while, and 410 ticks are enough for that. It must
        // still be down at the check.
        taskDelay(410);
        EXPECT_EQ(now.longButtonState & 1, 1);
        release(HOME);
        EXPECT_EQ(now.buttonState & 1, 0);
        // Here the menu is the one that decides on lamps: it sets bits, and the panel carries them
        // over to its keys.
        panelState().now.buttonLamps = 1;
        look();
        EXPECT_TRUE(isLit(HOME));
    });
}

TEST_P(MenuKeys, ChooseTheMeOfTheMenu)
{
    work([&](peer::Mainframe&) {
        press(ME_KEY + 1);
        look();
        // The expected M/E is read from the installation's table, since these keys have no fixed
        // M/E.
        EXPECT_EQ(panelState().chosen.norvexYMPDelegation, panelState().environment->meDelAssignment[4][1]);
        EXPECT_TRUE(isLit(ME_KEY + 1) && !isLit(ME_KEY));
    });
}

TEST_P(MenuKeys, CopyTheMeThatIsHeld)
{
    work([&](peer::Mainframe& mainframe) {
        panelState().personal->fastCopyEnabled = 1;
        // The order gives the roles: the M/E of the first key stays chosen, and the second key
        // held with it names the other end of the copy. Nothing is expected before the keys have
        // been down for 410 ticks.
        hold(ME_KEY);
        hold(ME_KEY + 1);
        EXPECT_EQ(panelState().chosen.norvexYMPDelegation, CD_ME1);
        mainframe.takeCommands();
        taskDelay(410);
        EXPECT_TRUE(mainframe.takeCommands().ends_with(" 1: 00 01 02\n"));
    });
}

// Fine steps add up, coarse ones go out at once.
TEST_P(MenuKeys, TurnWhatThePageHasPutOnADigipot)
{
    work([&](peer::Mainframe& mainframe) {
        auto& bound = panelState().now.digipots;
        bound.cd[0] = CD_ME1;
        bound.co[0] = 0x20;
        bound.kw[0] = CKey::KeyOpacity;
        bound.ci[0] = 0;
        bound.fifth[0] = 0xFF;
        // With a factor of 0.5 the sum goes -0.5, -1.0, -0.5, -1.0, -0.5: the second and the
        // fourth click each send a whole step and the rest is kept. Rounding each click by itself
        // would send five steps or none.
        bound.factor[0] = 0.5f;
        for (int clicks = 0; clicks < 5; ++clicks)
            turn(DIGIPOT, -1);
        EXPECT_EQ(mainframe.takeCommands(), "step slowly ME1_KEY1 13 by -1\nstep slowly ME1_KEY1 13 by -1\n");
        // Keyword 0 means that the page has put nothing on the digipot. Even a turn that would
        // make two whole steps must then send nothing.
        bound.kw[0] = 0;
        turn(DIGIPOT, -5);
        EXPECT_EQ(mainframe.takeCommands(), "");
    });
}
