// From a change to what the screen shows. Aims: a page of 60 controls within 20 ms, a button within 0.2 ms, and nothing
// when nothing has changed.
#include "menu/widgets/frame.h"
#include "menu/widgets/label.h"
#include "menu/widgets/page_window.h"
#include "menu/widgets/popup.h"
#include "menu/widgets/start.h"
#include "platform/board/outside.h"
#include "platform/io/device.h"
#include "platform/kernel/host.h"
#include "platform/toolkit/application.h"

#include <benchmark/benchmark.h>
#include <cstdlib>
#include <filesystem>

namespace {

constexpr CYMPopupElement CHOICES[]{{"Linear", "Lin", 0, 1}, {"Chroma", "Chr", 0, 2}, {}};

/// 60 controls: 5 frames with 6 buttons and 6 labels each.
struct Page : CYMWindowBase {
    Page()
    {
        for (int group = 0; group < 5; ++group) {
            auto* frame = new CYMFrame(5 + 127 * group, 50, 122, 420, "Group", FONT_14);
            Add(frame);
            for (int row = 0; row < 6; ++row) {
                ZafWindowObject* button = new CYMPopupButton(5, 2 + 66 * row, "Type", CHOICES, CYMButton::SIZE_70,
                                                             FONT_14, CYMPopupWindow::POPUP_CLOSES, FONT_18);
                buttons[group * 6 + row] = static_cast<CYMButton*>(button);
                frame->Add(button);
                frame->Add(new CYMLabel(77, 20 + 66 * row, 40, FONT_14, "12.5", false, ZAF_CLR_WHITE,
                                        GetColor(COLOR_FRAME), hzCenter, false));
            }
        }
        UpdateDlgTitle();
    }
    const char* GetDlgTitle() override { return "Benchmark"; }
    CYMButton* buttons[30];
};

/// The toolkit lives in a task of a board.
void onMenu(const std::function<void(ZafApplication&)>& body)
{
    char folder[] = "/tmp/bench.XXXXXX";
    board::start(mkdtemp(folder));
    io::mkdir("/flash0/modules");
    std::filesystem::copy(PICTURES, io::hostPath("/flash0/modules"));
    kernel::run({.simulated = true}, [&] {
        prepareMenuDisks("/flash0/modules");
        ZafApplication application;
        body(application);
        return 0;
    });
    std::filesystem::remove_all(folder);
}

void settle(ZafApplication& application)
{
    while (application.Pass()) {
    }
}

void widgets(benchmark::State& state, const std::function<void(ZafApplication&, Page&, int turn)>& change)
{
    onMenu([&](ZafApplication& application) {
        Page page;
        application.windowManager->Add(&page);
        settle(application);
        int turn = 0;
        for (auto _ : state) {
            change(application, page, ++turn);
            settle(application);
        }
        application.windowManager->Subtract(&page);
    });
}

void openAPage(benchmark::State& state)
{
    widgets(state, [](ZafApplication& application, Page&, int) {
        Page opened;
        application.windowManager->Add(&opened);
        settle(application);
        application.windowManager->Subtract(&opened);
    });
}

void showAValue(benchmark::State& state)
{
    widgets(state,
            [](ZafApplication&, Page& page, int turn) { page.buttons[7]->SetText(turn % 2 ? "Chroma" : "Linear"); });
}

void lightAButton(benchmark::State& state)
{
    widgets(state, [](ZafApplication&, Page& page, int turn) {
        page.buttons[7]->SetPressedState(turn % 2 ? CYMButton::PRESSED : CYMButton::RELEASED);
    });
}

void showTheSameAgain(benchmark::State& state)
{
    widgets(state, [](ZafApplication&, Page& page, int) {
        page.buttons[7]->SetPressedState(CYMButton::RELEASED);
        page.buttons[7]->SetText("Linear");
    });
}

// A board lives once in a process, and so does what the widgets make at their first use.
#define EACH(name) BENCHMARK(name)->Iterations(500)->Unit(benchmark::kMicrosecond)
EACH(openAPage);
EACH(showAValue);
EACH(lightAButton);
EACH(showTheSameAgain);

}  // namespace
