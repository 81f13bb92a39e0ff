// A fuzzing target that runs as a task of a board of its own:
//
//     int main(int argc, char** argv) { return fuzzOnBoard(argc, argv, prepare, tryInput); }
//
// cmake --preset fuzz && cmake --build --preset fuzz --target fuzz_messages && build/fuzz/bin/fuzz_messages

#pragma once

#include "bench/own_board.h"
#include "platform/net/lan.h"

extern "C" int LLVMFuzzerRunDriver(int* argc, char*** argv, int (*tryInput)(const u8*, std::size_t));

inline int fuzzOnBoard(int argc, char** argv, void (*prepare)(), int (*tryInput)(const u8*, std::size_t))
{
    return runOnOwnBoard([&] {
        net::lanSimulate({});
        net::boardAddressSet("10.1.2.3");
        prepare();
        return LLVMFuzzerRunDriver(&argc, &argv, tryInput);
    });
}
