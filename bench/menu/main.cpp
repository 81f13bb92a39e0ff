/*
 * Runs the menu benchmarks in the first task of a board in simulated time, once its disks,
 * semaphores and objects exist. `menu` points into that task's stack, so it holds only until the
 * body returns.
 */
#include "bench/menu/menu.h"
#include "bench/own_board.h"
#include "com/core/phases.h"
#include "com/core/tasks.h"
#include "menu/widgets/start.h"
#include "tests/com/core/all_objects.h"
#include "tests/places.h"

ZafApplication* menu = nullptr;

int main(int argc, char** argv)
{
    benchmark::Initialize(&argc, argv);
    return runOnOwnBoard([] {
        io::mkdir("/flash0/modules");
        std::filesystem::copy(PICTURES, io::hostPath("/flash0/modules"));
        prepareMenuDisks("/flash0/modules");
        createSemaphores();
        operationPhase = OP_NORMAL;
        createAllObjects();
        ZafApplication application;
        loadTouchCalibration();
        menu = &application;
        benchmark::RunSpecifiedBenchmarks();
        return 0;
    });
}
