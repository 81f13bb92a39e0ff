// The stand-in for the mainframe, so that the panel can be tried without a switcher: a process of its own beside the
// boards, which goes on over their resets. The first board that needs it starts it, and it ends with the last one.
#pragma once

#include "platform/electronics/wiring.h"

#include <string>

namespace board {

// The kind of mainframe that a panel has the keys for: Belvane panels have those of one with a recorder. Both kinds have
// four M/Es.
constexpr int peerFor(const electronics::PanelModel& panel)
{
    return panel.variant == electronics::Variant::belvane ? 0x84 : 0x04;
}

// Holds the address of the mainframe that the panel looks for.
inline constexpr const char* MAINFRAME_FILE = "/flash/mymf.txt";
std::string knownMainframe();  // "": none yet

inline constexpr const char* STAND_IN = "127.0.0.100";  // a panel that knows no mainframe is given this one

// Finds or starts it when it is built and the panel's mainframe is to be on this machine. Not wanted: the one that is
// there already, or comes later, serves as well. What the stand-in prints goes into the board's folder.
void startPeer(bool isWanted, const std::string& folder);

}  // namespace board
