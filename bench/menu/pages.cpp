// A page that the operator uses: the key mode page of a chroma key has 55 controls. From a value that the switcher
// reports to the text on the screen, and what a change of something else costs.
#include "bench/menu/menu.h"
#include "com/core/database.h"
#include "com/devices/machine_port.h"
#include "com/model/keyer.h"
#include "menu/controls/menu_page.h"
#include "menu/pages/pages.h"
#include "menu/widgets/table.h"
#include "platform/graphics/screen.h"
#include "platform/kernel/host.h"

namespace {

constexpr TCmdDestObj KEY{CD_PP, 32}, PLAYER{CD_RECORDER, 1};

void report(TCmdDestObj object, u8 kw, std::vector<u8> value)
{
    CVideoObjectMsg msg;
    msg.argumentClass = AC_ANSWER;
    msg.destination = object;
    msg.kw = kw;
    msg.bfd.actuate = true;
    msg.data = value;
    CDataBase::GetInstance()->GetEntryMsgTarget(object)->ParseMessage(msg);
}
void report(u8 kw, std::vector<u8> value) { report(KEY, kw, std::move(value)); }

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

const CYMTable* tableIn(ZafWindow& window)
{
    for (ZafWindowObject* child = window.First(); child; child = child->Next()) {
        if (const auto* table = dynamic_cast<const CYMTable*>(child))
            return table;
        if (auto* inner = dynamic_cast<ZafWindow*>(child))
            if (const CYMTable* table = tableIn(*inner))
                return table;
    }
    return nullptr;
}

// The 2,400 clips of a player under a finger. A step may take 5 ms.
void dragThroughClips(benchmark::State& state)
{
    report(PLAYER, CVqVtrDev::GetAllFileID, {0});
    for (int clip = 0; clip < 2400; ++clip) {
        const u8 isMoreToCome = clip < 2399;
        const auto digit = [clip](int power) { return static_cast<u8>('0' + clip / power % 10); };
        report(PLAYER, CVqVtrDev::FileID,
               {1, isMoreToCome, 4, digit(1000), digit(100), digit(10), digit(1), 0, 1, 0x30, 0});
    }
    CYMMOMenu page(CYMenuMPClips);
    menu->windowManager->Add(&page);
    settle();
    const CYMTable& rows = *tableIn(page);
    const auto drag = [](int y) {
        screen::touch(580, y);
        kernel::settle();  // until the touch has arrived
        settle();
    };
    constexpr int FIRST = 200, LAST = 260;
    int y = FIRST;
    drag(y);
    bool hasMoved = false;
    for (auto _ : state) {
        drag(y = y >= LAST ? FIRST : y + 7);
        hasMoved |= rows.TopOffset() > 0;
    }
    if (!hasMoved)
        state.SkipWithError("the list stands still");
    screen::lift();
    kernel::settle();
    settle();
}
BENCHMARK(dragThroughClips)->Unit(benchmark::kMicrosecond);

}  // namespace
