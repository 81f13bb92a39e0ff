// A page that the operator uses: the key mode page of a chroma key has 55 controls. From a value that the switcher
// reports to the text on the screen, and what a change of something else costs.
#include "bench/menu/menu.h"
#include "com/core/database.h"
#include "com/model/keyer.h"
#include "menu/controls/menu_page.h"
#include "menu/pages/pages.h"
#include "menu/widgets/table.h"
#include "platform/graphics/screen.h"
#include "platform/kernel/host.h"

namespace {

constexpr TCmdDestObj KEY{CD_PP, 32};

void report(u8 kw, std::vector<u8> value)
{
    CVideoObjectMsg msg;
    msg.argumentClass = AC_ANSWER;
    msg.destination = KEY;
    msg.kw = kw;
    msg.bfd.actuate = true;
    msg.data = value;
    CDataBase::GetInstance()->GetEntryMsgTarget(KEY)->ParseMessage(msg);
}

void openKeyModePage(benchmark::State& state)
{
    report(CKey::KeyModeDisplay, {0x10});
    if (titleOf(CYMenuEditKeyMode) != "PP Key 1 - Mode - Chroma Key")
        state.SkipWithError("another page");
    for (auto _ : state) {
        CYMMOMenu page(CYMenuEditKeyMode);
        menu->windowManager->Add(&page);
        settle();
    }
}
BENCHMARK(openKeyModePage)->Unit(benchmark::kMicrosecond);

void afterAChange(benchmark::State& state, u8 kw)
{
    report(CKey::KeyModeDisplay, {0x10});
    CYMMOMenu page(CYMenuEditKeyMode);
    menu->windowManager->Add(&page);
    settle();
    u8 value = 0;
    for (auto _ : state) {
        report(kw, {++value, 1});
        page.updateDisplay();
        settle();
    }
}
void showAReportedValue(benchmark::State& state) { afterAChange(state, CKey::Chroma); }
void lookAfterAnotherChange(benchmark::State& state) { afterAChange(state, CKey::MaskPosH); }
BENCHMARK(showAReportedValue)->Unit(benchmark::kMicrosecond);
BENCHMARK(lookAfterAnotherChange)->Unit(benchmark::kMicrosecond);

// A list of 2,400 lines under a finger. A step may take 5 ms.
void dragThroughALongList(benchmark::State& state)
{
    static constexpr Lines clips{[] { return 2400; }, [](int row) { return Line{.value = row}; }};
    static constexpr Behaviour clipName{
        .show = [](Look& cell, const Control& control) { cell.text = "Clip " + std::to_string(control.line); }};
    static constexpr Control cell = label({0, 0, 200}, "").as(clipName);
    static const Page list{.title = "Clips", .controls = {{table({10, 50, 600, 304}, clips), {cell, cell}}}};
    CYMMOMenu page(list);
    menu->windowManager->Add(&page);
    settle();
    const auto& rows = dynamic_cast<const CYMTable&>(*page.Last());
    const auto drag = [](int y) {
        screen::touch(570, y);
        kernel::settle();  // until the touch has arrived
        settle();
    };
    drag(130);
    int y = 130;
    bool hasMoved = false;
    for (auto _ : state) {
        drag(y = y > 240 ? 130 : y + 7);
        hasMoved |= rows.TopOffset() > 0;
    }
    if (!hasMoved)
        state.SkipWithError("the list stands still");
    screen::lift();
    kernel::settle();
    settle();
}
BENCHMARK(dragThroughALongList)->Unit(benchmark::kMicrosecond);

}  // namespace
