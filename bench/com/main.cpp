// All benchmarks here run in one task of one board, with all objects and in normal operation.

#include "com/core/phases.h"
#include "com/core/tasks.h"
#include "platform/board/outside.h"
#include "platform/io/device.h"
#include "platform/kernel/host.h"
#include "tests/com/core/all_objects.h"

#include <benchmark/benchmark.h>
#include <filesystem>

int main(int argc, char** argv)
{
    benchmark::Initialize(&argc, argv);
    char folder[] = "/tmp/bench.XXXXXX";
    board::start(mkdtemp(folder));
    const int result = kernel::run({.simulated = true, .patienceMs = 1 << 30}, [] {
        io::consoleWatch([](std::string_view) {});
        createSemaphores();
        operationPhase = OP_NORMAL;
        createAllObjects();
        benchmark::RunSpecifiedBenchmarks();
        return 0;
    });
    std::filesystem::remove_all(folder);
    return result;
}
