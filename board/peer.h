// The stand-in for the mainframe, so that the panel can be tried without a switcher: a process of its own beside the
// board, which goes on over the board's resets and ends with it.
#pragma once

namespace board {

/// Starts it when it is built and the panel's mainframe is to be on this machine. A panel that knows no mainframe yet
/// is given its address. Not wanted: the one that is there already, or comes later, serves as well.
void startPeer(bool isWanted);

}  // namespace board
