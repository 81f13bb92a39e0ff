// What a new value of the switcher moves on the panel, besides lamps and displays.

#include "com/core/panel.h"
#include "com/core/phases.h"
#include "com/messages/drive_demon.h"
#include "com/model/keyer.h"
#include "com/model/transition.h"
#include "com/network/addresses.h"
#include "com/remote/aux_panel.h"
#include "panel/hardware/model.h"
#include "panel/state/assignment.h"
#include "panel/state/panel_state.h"
#include "tests/com/messages/tell.h"
#include "tests/com/model/model_test.h"

namespace {

using MovesTest = ModelTest;

// The auto-align cursor takes the positioner, and gives it back when its keyer no longer aligns.
TEST_F(MovesTest, ACursorEndsWithItsAlignment)
{
    constexpr TCmdDestObj KEY2{CD_ME1, 0x21}, KEY3{CD_ME1, 0x22};
    constexpr u8 CURSOR_OF_KEY2 = 6;
    runModel([&] {
        operationPhase = OP_NORMAL;
        const auto cursorAfter = [](TCmdDestObj key, u8 kw, u8 value) {
            tell(get<CKey>(key), kw, {value}, AC_ANSWER, Tell::driven);
            driveMarkedObjects();
            return int{panelState().chosen.positionerCursorDelegation};
        };
        panelState().chosen.positionerCursorDelegation = CURSOR_OF_KEY2;
        EXPECT_EQ(cursorAfter(KEY2, CKey::BorderOn, 1), CURSOR_OF_KEY2);  // the alignment is on its way
        EXPECT_EQ(cursorAfter(KEY2, CKey::AutoAlign, 3), CURSOR_OF_KEY2);
        EXPECT_EQ(cursorAfter(KEY3, CKey::AutoAlign, 2), CURSOR_OF_KEY2);
        EXPECT_EQ(cursorAfter(KEY2, CKey::AutoAlign, 2), 0);
    });
}

TEST_F(MovesTest, OnlyThePanelThatCutSwapsItsBuses)
{
    struct Rows : PanelPort {
        std::vector<int> swapped;
        void swapProgramPreset(u8 me) override { swapped.push_back(me); }
    };
    runModel([] {
        Rows rows;
        thePanel = &rows;
        const u32 own = CIPAddress::GetInstance()->MyAddress();
        for (const u32 panel : {own, own + 1}) {
            const auto bytes = std::bit_cast<std::array<u8, 4>>(panel);
            send({CD_ME2, CTransi::INSTANCE}, CTransi::PanelSwitchPgmPst, AC_EVENT, {bytes.begin(), bytes.end()});
        }
        send({CD_ME3, CTransi::INSTANCE}, CTransi::PanelSwitchPgmPst, AC_EVENT, {1, 2});
        EXPECT_EQ(rows.swapped, std::vector<int>{CD_ME2});
        thePanel = new PanelPort;
    });
}

TEST_F(MovesTest, AnAuxPanelTakesTheInputsOfThePanelsKeys)
{
    constexpr TCmdDestObj AUX_PANEL{CD_AUX_PANEL, 0x21};
    constexpr int LAST_KEY = 31;  // of the first level, on all panels
    constexpr u8 LIKE_BUSES = 2;
    runModel([&] {
        CAssign::GetInstance()->SetAssignment(CAssign::DEFAULT, LAST_KEY, 9);
        send(AUX_PANEL, CAuxCp::ResetAssign, AC_EVENT, {LIKE_BUSES});
        EXPECT_EQ(get<CAuxCp>(AUX_PANEL).record<TAuxPanelApplication>().inputs[panelKeys().sources - 1], 9);
    });
}

}  // namespace
