#include "bench/menu/menu.h"
#include "com/core/phases.h"
#include "com/core/tasks.h"
#include "menu/widgets/start.h"
#include "platform/board/outside.h"
#include "platform/io/device.h"
#include "platform/kernel/host.h"
#include "tests/com/core/all_objects.h"
#include "tests/places.h"

#include <filesystem>

ZafApplication* menu = nullptr;

int main(int argc, char** argv)
{
    benchmark::Initialize(&argc, argv);
    char folder[] = "/tmp/bench.XXXXXX";
    board::start(mkdtemp(folder));
    io::mkdir("/flash0/modules");
    std::filesystem::copy(PICTURES, io::hostPath("/flash0/modules"));
    const int result = kernel::run({.simulated = true, .patienceMs = 1 << 30}, [] {
        io::consoleWatch([](std::string_view) {});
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
    std::filesystem::remove_all(folder);
    return result;
}
