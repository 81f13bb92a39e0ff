// What the panel remembers, and what follows from it.

#include "com/memory/memory.h"
#include "panel/areas/bus_rows/destinations.h"
#include "panel/hardware/model.h"
#include "panel/state/fields.h"
#include "tests/panel/panel_objects.h"

#include <algorithm>

namespace {

TEST_F(PanelTest, ChecksWhatItFindsInItsMemory)
{
    runPanel([&] {
        CControlpanelState& state = panelState();
        EXPECT_EQ(state.CheckStateOperational(), 0) << "defaults";
        // The highest legal value goes into each of these fields. A limit that is one too low
        // would make the check below count a correction.
        for (int row = 0; row < 4; ++row) {
            state.maKE(row).auxDelegation = Destination::COUNT - 1;
            state.chosen.keyDelegation[row][0] = state.chosen.keyDelegation[row][1] = 5 * 7 - 1;
        }
        state.chosen.auxDVEDelegation = CD_HALF_ME;
        state.chosen.wipeDelegation = 33;
        state.chosen.matteDelegation = 51;
        state.chosen.maskDelegation = 18;
        // CD_ME3 is 3, so this is 16.
        state.chosen.positionerCursorDelegation = 4 * CD_ME3 + 4;
        state.chosen.controlDelegation = 28;
        EXPECT_EQ(state.CheckStateOperational(), 0) << "the last of all that each section can work on";
        // Seen as plain bytes, the whole record can be spoilt at once, including members that no
        // setter reaches.
        const std::span<u8> bytes(reinterpret_cast<u8*>(&state.chosen), sizeof state.chosen);
        std::ranges::fill(bytes, u8{255});
        // 255 is wrong just for fields whose limit lies below it. The expected number comes from
        // the field table, so it follows when fields are added.
        const auto limited =
            std::ranges::count_if(panelFields(), [](const PanelField& field) { return field.most < 255; });
        EXPECT_EQ(state.CheckStateOperational(), limited);
        // What was out of range goes back to 0, while lastAux, which may have any value, keeps its
        // 255.
        EXPECT_EQ(std::tuple(state.chosen.unused, state.chosen.maskDelegation, state.chosen.lastAux),
                  std::tuple(0, 0, 255));
    });
}

TEST_F(PanelTest, KnowsWhatKeyDelegationButtonsStandFor)
{
    runPanel([&] {
        // Gives the three parts of a target as plain numbers, so that one comparison covers them
        // and a failure prints them.
        const auto target = [](int row, u8 me, int button) {
            const auto [cd, co, ci] = panelState().GetKeyTarget(row, me, button);
            return std::array<int, 3>{cd, co, ci};
        };
        const auto is = [](int cd, int co, int ci) { return std::array{cd, co, ci}; };
        TCpEnvironment& environment = *panelState().environment;
        // All hardware is there as long as the mainframe hasn't told.
        EXPECT_EQ(target(0, CD_PP, 4), is(0, 0x23, 6));
        EXPECT_EQ(target(0, CD_ME1, 3), is(1, 0xFF, 0xFF));
        EXPECT_EQ(target(2, CD_ME1, 3), is(1, 0x23, 0xFF));
        // The shiftable P/P key takes one button away from the keyers: what button 4 stood for is
        // now on button 3.
        environment.keyDelPPShiftable = 1;
        EXPECT_EQ(target(0, CD_PP, 3), is(0, 0x23, 6));
        EXPECT_EQ(target(2, CD_ME2, 3), is(2, 0x23, 6));
        // An entry for button 3 counts only after enableDskDelegation is set. Until then the
        // button keeps its target.
        environment.dskDelegation[3] = 9;
        EXPECT_EQ(target(0, CD_PP, 3), is(0, 0x23, 6));
        environment.enableDskDelegation = 1;
        EXPECT_EQ(target(0, CD_PP, 3), is(1, 0x21, 4));
        environment.dskDelegation[3] = 7;
        // With the delegation on, the entry decides for the first row even if the row works on M/E
        // 3, so 7 leads to destination 0. The second row ignores the entry and stays with its own
        // M/E.
        EXPECT_EQ(target(0, CD_ME3, 3), is(0, 0x26, 10));
        EXPECT_EQ(target(1, CD_ME3, 3), is(3, 0x23, 6));

        // Only the first row has keys for keyers of other M/Es.
        environment.keyDelPPShiftable = 0;
        environment.dskDelegation[0] = 9;
        constexpr int PP_KEYER_2 = 1, ME1_KEYER_2 = KEYERS_OF_ME + 1;
        // The order matters: each row takes the P/P keyer first and is then offered the one of M/E
        // 1. The first row follows, the second refuses and so still has PP_KEYER_2.
        for (const int row : {0, 1})
            for (const int keyer : {PP_KEYER_2, ME1_KEYER_2})
                panelState().chooseKeyer(CD_PP, keyer, row);
        EXPECT_EQ(std::pair(panelState().keyerOf(CD_PP), panelState().keyerOf(CD_PP, 1)),
                  std::pair(ME1_KEYER_2, PP_KEYER_2));
    });
}

TEST_F(PanelTest, FindsGangsAndSections)
{
    runPanel([&] {
        CControlpanelState& state = panelState();
        EXPECT_EQ(&state.maKE(3), &state.chosen.maKEME3);
        // Gang 32 is the first one in the upper word, bit 0 of gangModeHigh. Gang 0 has to stay
        // off, which it would not if the number wrapped round at 32.
        state.SetGangMode(32, true);
        EXPECT_EQ(std::pair(state.chosen.gangModeHigh + 0, state.IsGangMode(0)), std::pair(1u, false));
        // Two presses of the same button count as 2 but set a single bit, 1 << 3 = 8.
        state.SetYMenuButton(3, true);
        state.SetYMenuButton(3, true);
        EXPECT_EQ(std::pair(state.now.buttonCount[3], state.now.buttonState + 0), std::pair(u8{2}, 8));
        // The text has 23 characters and 20 of them are kept, so it ends within a word.
        state.SetUserWipeName(30, "A wipe with 23 letters.");
        EXPECT_EQ(state.GetUserWipeName(30), "A wipe with 23 lette");
    });
}

TEST_F(PanelTest, ShowsAllItsStates)
{
    runPanel([&] {
        EXPECT_TRUE(panelState().OnShowState());
        // Each of these objects has to be in the database, since the answer of GetEntry is used
        // without a check.
        for (const TCmdDestObj address : {TCmdDestObj{CD_PANEL, 1},
                                          {CD_PANEL, 3},
                                          {CD_PANEL, 4},
                                          {CD_PANEL, 5},
                                          {CD_APPLICATION, 0},
                                          {CD_MAINFRAME, 1},
                                          {CD_ME1, CMemo::INSTANCE}})
            EXPECT_TRUE(CDataBase::GetInstance()->GetEntry(address)->OnShowState());
    });
    // The output is searched for one piece of each state, in no particular order. A line break in
    // front makes sure that the piece begins a line.
    for (const char* line : {"\nXBarPgmLevelME1      : 0x00 (=0)\n", "\nAPP_NAME = default\n", "\nMiscME4:\n",
                             "SQ7150 output assignment table (NOT ACTIVE)", "meDelEnableMask=0x01ffffff\n",
                             "\nYMP: ", "[31]=0xff \n", "State: 0 curIdx: 0\nSequence Objects:\n-"})
        EXPECT_NE(console.find(line), console.npos) << line;
}

}  // namespace
