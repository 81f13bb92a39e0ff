// What the pages of the media players share. They show the player that is worked on. What is asked of a gang reaches each
// of its players: its page has `.gang = playersTogether`, and its rows choose with chooseForPlayers.
#pragma once

#include "com/core/shared_numbers.h"
#include "com/devices/machine_port.h"
#include "menu/controls/gang_button.h"
#include "menu/runtime/command.h"

extern const Page CYMenuMPBase;

constexpr Parm player(u8 kw, u16 part = 0) { return {.type = MOT_MACHINE, .kw = kw, .index = part}; }
const CVtrCtl* playerNow();
bool isConnected();

extern const CYMPopupElement s_popupMPDel[];  // MP 1 to MP 4

// The instances of the gang; all 0: only the player that is shown.
std::array<u8, 6> playersTogether();
void showGang();  // its first player, unless the one that is shown is in it
void sendToPlayers(const CYMCommand& command);
inline CYMCommand toPlayer(u8 kw) { return {AC_SET_ABSOLUTE, CYMParameter(player(kw)).GetAddress(), kw}; }
// Of any row that changes a value of a player.
void chooseForPlayers(const Control& control, auto value) { chooseTogether(playersTogether(), control, value); }

// Chooses the player that is shown, and which ones run together with it.
class CYMMPDelegateButton : public GangButton {
public:
    CYMMPDelegateButton(const Control& newControl, CYMMOMenu& newPage);
};
