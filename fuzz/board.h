// A fuzzing target that runs as a task of a board of its own:
//
//     int main(int argc, char** argv) { return fuzzOnBoard(argc, argv, prepare, tryInput); }
//
// cmake --preset fuzz && cmake --build --preset fuzz --target fuzz_messages && build/fuzz/bin/fuzz_messages

#pragma once

#include "platform/board/outside.h"
#include "platform/io/device.h"
#include "platform/kernel/host.h"
#include "platform/net/lan.h"

#include <cstdlib>
#include <filesystem>

extern "C" int LLVMFuzzerRunDriver(int* argc, char*** argv, int (*tryInput)(const u8*, std::size_t));

inline int fuzzOnBoard(int argc, char** argv, void (*prepare)(), int (*tryInput)(const u8*, std::size_t))
{
    char folder[] = "/tmp/fuzz.XXXXXX";
    board::start(mkdtemp(folder));
    const int result = kernel::run({.simulated = true, .patienceMs = 1 << 30}, [&] {
        io::consoleWatch([](std::string_view) {});
        net::lanSimulate({});
        net::boardAddressSet("10.1.2.3");
        prepare();
        return LLVMFuzzerRunDriver(&argc, &argv, tryInput);
    });
    std::filesystem::remove_all(folder);
    return result;
}
