#include "menu/pages/machines/players.h"

#include "com/core/database.h"
#include "menu/params/worked_on.h"
#include "platform/kernel/shell.h"

#include <algorithm>
#include <bit>

int mpmenu = 0;  // 1: the clips can be looked at, whatever the player says of itself
SHELL_VARIABLE(mpmenu);

const CVtrCtl* playerNow()
{
    return CDataBase::GetInstance()->GetEntry(CYMParameter(player(CVqVtrDev::TapeMotion)).GetAddress());
}
bool isConnected() { return CYMParameter(player(CVqVtrDev::TransportState, CVqVtrDev::CONNECTED)).GetBoolValue(); }

// --- gang ------------------------------------------------------------------------------------------------------------

namespace {

constexpr u8 FIRST = 1, PLAYERS = 4;

unsigned bitOf(int number) { return number >= FIRST && number < FIRST + PLAYERS ? 1u << (number - FIRST) : 0; }

unsigned s_gang = 0;  // a bit for each player

const GangButton::Use s_gangUse{
    .title = "Delegation",
    .channels = s_popupMPDel,
    .bitsOf = bitOf,
    .joining = (1u << PLAYERS) - 1,
    .gang = [] { return s_gang; },
    .setGang = [](unsigned players) { s_gang = players; },
    .shown = [] { return int{workedOn(Last::MACHINE)}; },
    .show = [](int number) { delegate(Last::MACHINE, static_cast<u8>(number)); },
    .canBeChosen = [](int) { return true; },
    .text =
        [](int number, unsigned gang) {
            const bool hasOthers = (gang & ~bitOf(number)) != 0;
            return s_popupMPDel[number - FIRST].text + (hasOthers ? '\n' + gangText(gang) : "");
        },
    .hint = [](int number, unsigned) { return "Showing values for\nMedia Player " + std::to_string(number); },
};

}  // namespace

std::array<u8, 6> playersTogether()
{
    std::array<u8, 6> instances{};
    for (u8 i = 0; i < PLAYERS; ++i)
        instances[i] = (s_gang >> i & 1) != 0 ? static_cast<u8>(FIRST + i) : u8{0};
    return instances;
}

void showGang()
{
    if (s_gang != 0 && (s_gang & bitOf(workedOn(Last::MACHINE))) == 0)
        workOn(Last::MACHINE, static_cast<u8>(FIRST + std::countr_zero(s_gang)));
}

void sendToPlayers(const CYMCommand& command) { command.SendToGang(FIRST, s_gang, TO_MAINFRAME_AND_MACRO); }

CYMMPDelegateButton::CYMMPDelegateButton(const Control& newControl, CYMMOMenu& newPage)
    : GangButton(newControl, newPage, s_gangUse)
{
}

// --- pages -----------------------------------------------------------------------------------------------------------

static constexpr Behaviour needsClips{.show = [](Look& tab, const Control& control) {
    tab.disabled |= mpmenu == 0 && !CYMParameter(control.parm).GetBoolValue();
}};

// clang-format off
const CYMPopupElement s_popupMPDel[]{
    {"MP 1", "MP 1", 0, 1}, {"MP 2", "MP 2", 0, 2}, {"MP 3", "MP 3", 0, 3}, {"MP 4", "MP 4", 0, 4}, {},
};

const Page CYMenuMPBase{
    .title = "Media Player - ",
    .controls = {
        tab({5, 408}, "Clip\nSelect", MID_MP_CLIP_SELECT, player(CVqVtrDev::IsFileHandling)).as(needsClips),
        tab({95, 408}, "Clips\nPlay", MID_MP_CLIPS_PLAY),
    },
};
// clang-format on
