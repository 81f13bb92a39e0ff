// What is refused before the board starts, each with one clear line: they throw std::runtime_error.
#pragma once

namespace board {

struct Options;

// At an address that this machine doesn't have, the board would hear nobody. Before the address is stored.
void checkAddress(const Options& options);

// A panel or mainframe of a type that nobody has built would be another one than its partner takes it for.
void checkTypes(const Options& options);

// Only one panel can hear what is sent to an address: keeps the board's own for this process.
void claimAddress();

}  // namespace board
