// All benchmarks here run in one task of one board, with all objects and in normal operation.

#include "bench/own_board.h"
#include "com/core/phases.h"
#include "com/core/tasks.h"
#include "tests/com/core/all_objects.h"

#include <benchmark/benchmark.h>

int main(int argc, char** argv)
{
    benchmark::Initialize(&argc, argv);
    return runOnOwnBoard([] {
        createSemaphores();
        operationPhase = OP_NORMAL;
        createAllObjects();
        benchmark::RunSpecifiedBenchmarks();
        return 0;
    });
}
