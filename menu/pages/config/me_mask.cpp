// Which M/Es the rows of the panel may be put on.
#include "com/core/shared_numbers.h"
#include "menu/pages/config/config.h"
#include "menu/pages/pages.h"
#include "panel/hardware/model.h"
#include "panel/settings/application.h"

namespace {

// Five values lie together for each row, so me has to stay within 0 to 4 or it reaches into the
// next row. Row 2 with M/E 3 gives 13.
constexpr Parm allowed(int row, int me)
{
    constexpr int MES = 5;
    return {.type = MOT_CPAPPLI, .kw = CMpCpApplication::MEDelEnableMask, .index = static_cast<u16>(MES * row + me)};
}
// Comes behind rows 0 to 3 and so takes the indexes 20 to 24.
constexpr int SECTIONS = 4;  // stands for menu, keyers and positioner

}  // namespace

// Any other number of rows shows only the common frame.
int rowsNow()
{
    const int rows = panelKeys().rows;
    return rows == 2 ? TWO_ROWS : rows == 3 ? THREE_ROWS : ANY_PANEL;
}

// clang-format off
#define MES_OF(row, y)                                                                                             \
    toggle({10, y}, "ME1", allowed(row, 1)), toggle({110, y}, "ME2", allowed(row, 2)),                             \
    toggle({210, y}, "ME3", allowed(row, 3)), toggle({310, y}, "PP", allowed(row, 0)), toggle({410, y}, "MEh", allowed(row, 4))

// The button order isn't the index order: PP comes fourth but has index 0. From top to bottom, two
// rows use 3 and 0, and three rows use 2, 3 and 0.
const Page CYMenuConfigPanelMEDelMask{
    .id = MID_CONFIG_ME_DEL_MASK,
    .base = &CYMenuConfigBase,
    .title = "M/E Deleg Enable Mask",
    .layout = rowsNow,
    .controls = {
        {frame({65, 45, 510, 100}, "Allowed Delegations").on(ANY_PANEL), {MES_OF(SECTIONS, 4)}},
        {frame({65, 45, 510, 100}, "Allowed Delegations for Menu, Key and Positioner").on(TWO_ROWS | THREE_ROWS), {MES_OF(SECTIONS, 4)}},
        {frame({65, 150, 510, 175}, "Allowed Delegations for Panel M/Es").on(TWO_ROWS), {MES_OF(3, 4), MES_OF(0, 79)}},
        {frame({65, 150, 510, 250}, "Allowed Delegations for Panel M/Es").on(THREE_ROWS), {
            MES_OF(2, 4), MES_OF(3, 79), MES_OF(0, 154),
        }},
    },
};
#undef MES_OF
