// What an idle panel costs: one tick of its hardware, and one look at all that it shows.

#include "panel/hardware/hardware.h"
#include "panel/hardware/router.h"
#include "peers/mainframe/mainframe.h"
#include "platform/board/outside.h"
#include "platform/electronics/front_panel.h"
#include "platform/io/device.h"
#include "platform/io/io.h"
#include "platform/kernel/host.h"
#include "platform/kernel/shell.h"
#include "platform/net/lan.h"

#include <benchmark/benchmark.h>
#include <cstdlib>
#include <filesystem>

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
    char folder[] = "/tmp/bench.XXXXXX";
    board::start(mkdtemp(folder), {std::string("type=") + (argc > 1 ? argv[1] : "4")});
    const int result = kernel::run({.simulated = true, .patienceMs = 1 << 30}, [] {
        io::consoleWatch([](std::string_view) {});
        net::lanSimulate({});
        net::boardAddressSet("10.1.2.3");
        electronics::frontPanel();
        peer::Mainframe mainframe;
        io::writeWhole("/flash/mymf.txt", "10.1.2.9");
        shellCall("startMixer");
        mainframe.waitForPanel(2000);
        benchmark::RunSpecifiedBenchmarks();
        return 0;
    });
    std::filesystem::remove_all(folder);
    return result;
}
