// What a new value of the switcher moves on the panel, besides lamps and displays.

#include "com/messages/drive_demon.h"
#include "com/core/panel.h"
#include "com/core/phases.h"
#include "com/model/keyer.h"
#include "com/network/addresses.h"
#include "com/model/transition.h"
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

}  // namespace
