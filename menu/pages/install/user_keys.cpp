// What the programmable keys of the panel's transition areas do.
#include "com/core/shared_numbers.h"
#include "com/system/system.h"
#include "menu/pages/install/install.h"
#include "menu/pages/pages.h"
#include "menu/params/choices.h"
#include "menu/params/inputs.h"
#include "menu/params/worked_on.h"
#include "panel/hardware/model.h"
#include "panel/settings/environment.h"

namespace {

struct UserKey {
    const char* name;
    // Place of the key among the 35 slots of its row. The slots are neither in order nor without
    // gaps, so the position in the table can't stand in for them.
    u8 slot;
};
// clang-format off
constexpr UserKey s_upkButton[]{
    {"NextTrans BGD", 10}, {"NextTrans Key1", 12}, {"NextTrans Key2", 13}, {"NextTrans Key3", 14},
    {"NextTrans Key4", 31}, {"FTB Enable / HalfME", 33}, {"Priority Trans", 34}, {"DPM", 2},
    {"Add", 32}, {"Mix", 3}, {"Wipe", 4}, {"Black Preset", 6},
    {"Trans Preview", 9}, {"Cut 1", 17}, {"Auto 1", 18}, {"Cut 2", 19},
    {"Auto 2", 20}, {"Cut 3", 21}, {"Auto 3", 22}, {"Cut 4", 23},
    {"Auto 4", 24}, {"FTB Cut", 25}, {"FTB Auto", 26},
};
// clang-format on
constexpr int ROWS = 4, KEYS = std::size(s_upkButton), SLOTS = 35;  // keys and slots are those of a row

// Rows of the panel beyond the fourth are left out. value stays the running number from 0, since
// nameOfKey divides it again, while index is the slot counted over all rows. Number 25 is in row
// 25 / 23 = 1 and is key 25 % 23 = 2, "NextTrans Key2" with slot 13, so its index is 1 * 35 + 13 =
// 48.
constexpr Lines keys{
    .count = [] { return std::min<int>(panelKeys().rows, ROWS) * KEYS; },
    .at = [](int row) { return Line{.value = row, .index = row / KEYS * SLOTS + s_upkButton[row % KEYS].slot}; },
};
// Undoes the numbering of keys: the quotient by KEYS gives the M/E, the remainder the key within
// it.
constexpr Behaviour nameOfKey{.show = [](Look& cell, const Control& control) {
    cell.text =
        std::string(nameOfME(static_cast<u8>(control.line / KEYS))) + " " + s_upkButton[control.line % KEYS].name;
}};

// An SD mainframe has fewer kinds of transitions.
Choices functions(const Control&)
{
    const bool isSD = CSystem::GetInstance()->IsNorvexMF_SD();
    return Choices(isSD ? s_popupUPKFunctionsYVQ : s_popupUPKFunctions);
}

}  // namespace

// clang-format off
const Page CYMenuInstallPanelUpk{
    .id = MID_INSTALL_PANEL_UPK,
    .base = &CYMenuInstallBase,
    .title = "Panel UPK",
    .controls = {
        {frame({10, 42, 620, 355}, ""), {
            {table({10, 33, 600, 246}, keys), {
                label({0, 0, 235}, "").as(nameOfKey),
                popup({235, 0, 290}, "Select Function", {MOT_CPENV, CMpCpEnvironment::UserProgrammableKey}).offers(functions),
            }},
            label({12, 10, 60}, "Button").left(),
            label({247, 10, 100}, "Function").left(),
            modify({520, 282}, "Modify", 1),
        }},
    },
};
