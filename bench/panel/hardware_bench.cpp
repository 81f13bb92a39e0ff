// What a panel costs: its start until all tasks run, its memory on air, one tick of its hardware when it is idle, and
// one look at all that it shows.

#include "bench/own_board.h"
#include "panel/hardware/hardware.h"
#include "panel/hardware/router.h"
#include "peers/mainframe/mainframe.h"
#include "platform/electronics/front_panel.h"
#include "platform/io/io.h"
#include "platform/kernel/shell.h"
#include "platform/net/lan.h"

#include <benchmark/benchmark.h>
#include <chrono>
#include <fstream>
#include <unistd.h>

static double startSeconds = 0;  // a panel starts once in a process

static void startAndMemory(benchmark::State& state)
{
    for (auto _ : state)
        state.SetIterationTime(startSeconds);
    long pages = 0;
    std::ifstream("/proc/self/statm") >> pages >> pages;  // the second number: those in memory
    state.counters["MB"] = static_cast<double>(pages * sysconf(_SC_PAGESIZE)) / 1e6;
}
BENCHMARK(startAndMemory)->Iterations(1)->UseManualTime()->Unit(benchmark::kMillisecond);

static void tickOfAnIdlePanel(benchmark::State& state)
{
    for (auto _ : state)
        CControlpanelHardware::GetInstance()->ProcessInOutmap();
}
BENCHMARK(tickOfAnIdlePanel);

static void lookAtAllLamps(benchmark::State& state)
{
    for (auto _ : state)
        panelRouter().drawSections();
}
BENCHMARK(lookAtAllLamps);

// The device type may be given: bench_panel 0x1F
int main(int argc, char** argv)
{
    benchmark::Initialize(&argc, argv);
    const auto measure = [] {
        net::lanSimulate({});
        net::boardAddressSet("10.1.2.3");
        electronics::frontPanel();
        peer::Mainframe mainframe;
        io::writeWhole("/flash/mymf.txt", "10.1.2.9");
        const auto start = std::chrono::steady_clock::now();
        shellCall("startMixer");
        startSeconds = std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
        mainframe.waitForPanel(2000);
        benchmark::RunSpecifiedBenchmarks();
        return 0;
    };
    return runOnOwnBoard(measure, {std::string("type=") + (argc > 1 ? argv[1] : "4")});
}
