// What an operator does with the keys that choose the M/E of a row.

#include "panel/hardware/model.h"
#include "panel/hardware/router.h"
#include "panel/settings/control_panel.h"
#include "panel/state/panel_state.h"
#include "tests/com/messages/tell.h"
#include "tests/panel/story.h"

namespace {

// Each row has a block of four numbers, and the offset in a block chooses the M/E. The menu panel
// has a block of its own further up, at 0x20.
constexpr Address FIRST_ROW = 0x5B00, SECOND_ROW = 0x5B04, LAST_BLOCK = 0x5B0C, MENU_PANEL = 0x5B20;

class MeDelegation : public PanelStory, public testing::WithParamInterface<int> {
protected:
    MeDelegation() : PanelStory(GetParam()) {}
};
INSTANTIATE_TEST_SUITE_P(On, MeDelegation, testing::Values(20, 31));

}  // namespace

TEST_P(MeDelegation, BringsAnMeToARow)
{
    work([&](peer::Mainframe&) {
        // The memory counts rows differently from the keys: the first block is entry 0, but the
        // second is entry 3. The lamps must follow each row separately.
        const auto& shown = panelState().chosen.meDelegation;
        press(FIRST_ROW + 1);
        press(SECOND_ROW);
        look();
        EXPECT_EQ(shown[0], CD_ME2);
        EXPECT_EQ(shown[3], CD_ME1);
        EXPECT_TRUE(isLit(FIRST_ROW + 1) && isLit(SECOND_ROW));
        EXPECT_FALSE(isLit(FIRST_ROW) || isLit(SECOND_ROW + 1));

        // What is not allowed here changes nothing.
        panelState().application->meDelEnableMask = ~(1u << CD_ME1);
        press(FIRST_ROW);
        look();
        EXPECT_EQ(shown[0], CD_ME2);
        EXPECT_TRUE(isLit(FIRST_ROW + 1));
    });
}

TEST_P(MeDelegation, LeavesOutRowsThatThePanelLacks)
{
    work([&](peer::Mainframe&) {
        // The last block is number 3 and belongs to entry 1 of the memory. These panels have no
        // such row, so neither the entry nor the lamp may change.
        const u8 before = panelState().chosen.meDelegation[1];
        panelRouter().EvaluateButton(LAST_BLOCK + 1, true);  // there is no such key, only a command of the shell
        look();
        EXPECT_EQ(panelState().chosen.meDelegation[1], before);
        EXPECT_FALSE(isLit(LAST_BLOCK + 1));
    });
}

TEST_P(MeDelegation, LeadsTheMenuPanelOnToTheHalfMe)
{
    work([&](peer::Mainframe&) {
        // On a panel without a menu panel the test ends here and counts as passed.
        if (!hasMenuPanel())
            return;
        u8& shown = panelState().chosen.norvexYMPDelegation;
        press(MENU_PANEL + 1);
        look();
        EXPECT_EQ(shown, CD_ME2);
        EXPECT_TRUE(isLit(MENU_PANEL + 1));
        // The same key pressed again leads on from its M/E to the half M/E. No key of the block
        // stands for that one, so the lamp goes out.
        press(MENU_PANEL + 1);
        look();
        EXPECT_EQ(shown, CD_HALF_ME);
        EXPECT_FALSE(isLit(MENU_PANEL + 1));
    });
}

// A key leads to the half M/E, and another one leaves it.
TEST_P(MeDelegation, LeadsBackFromTheHalfMe)
{
    // The kind of mainframe is set ahead of work(), whose body already deals with it.
    setup.type = 0x84;
    work([&](peer::Mainframe&) {
        constexpr Address HALF_ME = 0x3172;
        if (!hasMenuPanel())
            return;
        const u8& shown = panelState().chosen.meDelegation[3];
        // The row goes from M/E 1 to M/E 2 and on to the half M/E. The key that leaves it must
        // return to M/E 2, the last one before the half, and not to the first choice.
        press(SECOND_ROW);
        press(SECOND_ROW + 1);
        press(SECOND_ROW + 1);
        EXPECT_EQ(shown, CD_HALF_ME);
        press(HALF_ME);
        EXPECT_EQ(shown, CD_ME2);

        // So does a side panel.
        press(SECOND_ROW);
        EXPECT_EQ(shown, CD_ME1);
        // The message counts rows from 0, so the last one is the number of rows less one.
        const u8 lastRow = static_cast<u8>(panelKeys().rows - 1);
        // This time the half M/E comes by a message and not by a key. The panel must note on this
        // way too what was there before, here M/E 1, or the key would lead back to a stale M/E.
        tell(*CMpControlPanel::find(), PanelObject::MEDelegation, {lastRow, CD_HALF_ME}, AC_SET_ABSOLUTE);
        EXPECT_EQ(shown, CD_HALF_ME);
        press(HALF_ME);
        EXPECT_EQ(shown, CD_ME1);
    });
}
