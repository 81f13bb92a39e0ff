/*
 * Checks that the latest claim on a digipot decides its value and that the claim below comes back
 * when it ends.
 */
#include "menu/controls/digipots.h"

#include "panel/state/panel_state.h"

#include <gtest/gtest.h>

namespace {

u8 turned(int digipot) { return panelState().now.digipots.kw[digipot]; }

}  // namespace

TEST(Digipots, TheLastWishCounts)
{
    const TCmdDestObj keyer{CD_PP, 32};
    DigipotClaim gain(1), neighbour(2);
    gain.turn({keyer, 45});
    neighbour.turn({keyer, 44});
    {
        DigipotClaim dialog(1);
        EXPECT_EQ(turned(1), 45) << "it wishes nothing yet";
        dialog.turn({{CD_PANEL, 1}, 0x34, 1, 1, 0.5F});
        EXPECT_EQ(turned(1), 0x34);
        EXPECT_EQ(panelState().now.digipots.factor[1], 0.5F);
        gain.turn({keyer, 43});  // another value in the page below
        EXPECT_EQ(turned(1), 0x34);
    }
    // The 43 wished while the dialog lay on top counts now, not the earlier 45.
    EXPECT_EQ(turned(1), 43);
    EXPECT_EQ(panelState().now.digipots.factor[1], 1.0F);
    // An empty wish gives 0.
    gain.turn({});
    EXPECT_EQ(turned(1), 0);
    EXPECT_EQ(turned(2), 44);
}
