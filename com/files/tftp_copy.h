// One file by TFTP, with as many tries as it takes.

#pragma once

#include <functional>

// "get" writes the remote file to the descriptor, "put" sends from it. 0, or -1 when all tries failed. The tries are
// `repeats` + 1, and so many ticks lie between two of them. None follows once it is given up; who decides that may also
// open the descriptor anew.
int appTFTPCopy(const char* host, const char* file, const char* command, const int& fd, int repeats, int pauseTicks,
                const std::function<bool()>& isGivenUp = nullptr);
