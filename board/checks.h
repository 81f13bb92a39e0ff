// What has to hold before the board starts. Whoever is refused gets one clear line, by std::runtime_error.
#pragma once

#include <string>
#include <vector>

namespace board {

struct Options;

// Refuses a start that can't succeed, or would disturb another board, before anything is written. Keeps the board's
// network address for this process: only one panel can hear what is sent there. What the new settings change in others
// comes to the options.
void checkStart(Options& options, const std::vector<std::string>& modules);

// Two boards with one Ethernet address take each other for a fault of the network. So each gets its own by chance at
// its first start, and keeps it, whatever becomes of its network address. Where a folder was copied, the board that
// starts second gets another one.
void claimEthernetAddress();

}  // namespace board
