// The clips of a media player, and which one it loads.
#include "menu/controls/behaviours.h"
#include "menu/pages/machines/players.h"
#include "menu/pages/pages.h"
#include "menu/widgets/text.h"

#include <algorithm>

namespace {

using Kw = CVqVtrDev::Kw;

const std::vector<CVTRClipInfo>& clips()
{
    static const std::vector<CVTRClipInfo> none;
    const CVtrCtl* const player = playerNow();
    return player ? player->clips() : none;
}

// The clip that the operator has chosen. It stays chosen when the list is another one, also that of another player.
struct {
    std::string name;
    int row = 0;
} chosen;

int chosenRow()
{
    const auto& all = clips();
    if (chosen.row < static_cast<int>(all.size()) && all[chosen.row].name == chosen.name)
        return chosen.row;
    const auto found = std::ranges::find(all, chosen.name, &CVTRClipInfo::name);
    return found == all.end() ? -1 : static_cast<int>(found - all.begin());
}

constexpr Lines clipLines{
    .count = [] { return static_cast<int>(clips().size()); },
    .at =
        [](int row) {
            const auto& all = clips();
            const bool isThere = row >= 0 && row < static_cast<int>(all.size());
            return Line{.value = row, .isMarked = isThere && all[row].name == playerNow()->GetActiveFileID()};
        },
};
constexpr Behaviour chooses{
    .show = [](Look& table, const Control&) { table.value = chosenRow(); },
    .choose =
        [](const Control&, int row) {
            if (row >= 0 && row < static_cast<int>(clips().size()))
                chosen = {clips()[row].name, row};
        },
};

template <std::string (*text)(const CVTRClipInfo&)>
constexpr Behaviour column{.show = [](Look& cell, const Control& control) {
    const auto& all = clips();
    cell.text = control.line < static_cast<int>(all.size()) ? text(all[control.line]) : "";
}};
std::string nameOf(const CVTRClipInfo& clip) { return clip.name; }
std::string lengthOf(const CVTRClipInfo& clip) { return formatTC(std::bit_cast<u32>(clip.length), 1, 1); }
constexpr Behaviour numbers{
    .show = [](Look& cell, const Control& control) { cell.text = std::to_string(control.line + 1); },
};

constexpr Behaviour showsProgress{.show = [](Look& label, const Control&) {
    const CVtrCtl* const player = playerNow();
    label.lit = player && player->isUpdating();
    if (label.lit)
        label.text.append("Updating clip list: ").append(std::to_string(clips().size())).append(" clips");
}};

constexpr Behaviour loads{.press = [](const Control&) {
    constexpr u8 BY_NAME = 0;
    toPlayer(Kw::StartFile).put(BY_NAME).appendString(chosen.name).Send(TO_MAINFRAME_AND_MACRO);
}};

}  // namespace

// clang-format off
const Page CYMenuMPClips{
    .id = MID_MP_CLIP_SELECT,
    .base = &CYMenuMPBase,
    .title = "Clip Select",
    .opened = [] { chosen = {}; },
    .controls = {
        {frame({10, 8, 110, 100}, "Delegation"), {
            popup({10, 4}, "Delegation").of(s_popupMPDel).as(worksOn<Last::MACHINE>),
        }},
        {frame({130, 42, 500, 355}, ""), {
            label({10, 10, 75}, "Folder:").left(),
            label({95, 10, 340}, player(Kw::WorkingFolder)).left(),
            label({10, 30, 40}, "No.").left(),
            label({60, 30, 75}, "Clip Name").left(),
            label({145, 30, 205}, "").as(showsProgress),
            label({360, 30, 75}, "Length").left(),
            {table({10, 53, 480, 286}, clipLines).as(chooses), {
                label({0, 0, 50}, "").as(numbers),
                label({0, 0, 250}, "").as(column<nameOf>),
                label({0, 0, 105}, "").as(column<lengthOf>),
            }},
        }},
        event({20, 120}, "Load\nClip", {}).as(loads),
        event({20, 200}, "Update\nClip List", player(Kw::GetAllFileID)),
        text({20, 280}, "Change\nFolder", "Enter name of folder to change to", player(Kw::WorkingFolder)),
    },
};
// clang-format on
