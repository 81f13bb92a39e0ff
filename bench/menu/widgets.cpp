// From a change to what the screen shows. Aims: a page of 60 controls within 20 ms, a button within 0.2 ms, and nothing
// when nothing has changed.
#include "bench/menu/menu.h"
#include "menu/widgets/frame.h"
#include "menu/widgets/label.h"
#include "menu/widgets/page_window.h"
#include "menu/widgets/popup.h"

namespace {

constexpr CYMPopupElement CHOICES[]{{"Linear", "Lin", 0, 1}, {"Chroma", "Chr", 0, 2}, {}};

// 60 controls: 5 frames with 6 buttons and 6 labels each.
struct Page : CYMWindowBase {
    // The frames are 122 wide and begin 127 apart, which leaves gaps of 5; the last reaches from
    // 513 to 635 and so fits on a screen of 640. The rows are 66 apart.
    Page()
    {
        for (int group = 0; group < 5; ++group) {
            auto* frame = new CYMFrame(5 + 127 * group, 50, 122, 420, "Group", FONT_14);
            Add(frame);
            for (int row = 0; row < 6; ++row) {
                ZafWindowObject* button = new CYMPopupButton(5, 2 + 66 * row, "Type", CHOICES, CYMButton::SIZE_70,
                                                             FONT_14, CYMPopupWindow::POPUP_CLOSES, FONT_18);
                // Six buttons a group, so buttons[7], which the benchmarks below change, is the
                // second one in the second frame.
                buttons[group * 6 + row] = static_cast<CYMButton*>(button);
                frame->Add(button);
                frame->Add(new CYMLabel(77, 20 + 66 * row, 40, FONT_14, "12.5", false, ZAF_CLR_WHITE,
                                        GetColor(COLOR_FRAME), hzCenter, false));
            }
        }
        // This has to wait for the constructor of Page: during that of the base, a virtual call
        // wouldn't reach the GetDlgTitle below.
        UpdateDlgTitle();
    }
    const char* GetDlgTitle() override { return "Benchmark"; }
    CYMButton* buttons[30];
};

// Changes something on the page that is shown, and paints it.
void onAPage(benchmark::State& state, void (*change)(Page& page, int turn))
{
    Page page;
    menu->windowManager->Add(&page);
    settle();
    int turn = 0;
    for (auto _ : state) {
        change(page, ++turn);
        settle();
    }
    menu->windowManager->Subtract(&page);
}

void openAPage(benchmark::State& state)
{
    // The second page opens over the first. The time also holds its removal, its end and, through
    // the settle in onAPage, the painting of what it had covered.
    onAPage(state, [](Page&, int) {
        Page opened;
        menu->windowManager->Add(&opened);
        settle();
        menu->windowManager->Subtract(&opened);
    });
}
BENCHMARK(openAPage)->Unit(benchmark::kMicrosecond);

void showAValue(benchmark::State& state)
{
    // Odd turns show one text and even turns the other, so the text changes each time.
    onAPage(state, [](Page& page, int turn) { page.buttons[7]->SetText(turn % 2 ? "Chroma" : "Linear"); });
}
BENCHMARK(showAValue)->Unit(benchmark::kMicrosecond);

void lightAButton(benchmark::State& state)
{
    onAPage(state, [](Page& page, int turn) {
        page.buttons[7]->SetPressedState(turn % 2 ? CYMButton::PRESSED : CYMButton::RELEASED);
    });
}
BENCHMARK(lightAButton)->Unit(benchmark::kMicrosecond);

void showTheSameAgain(benchmark::State& state)
{
    // After the first turn both calls set what the button already has.
    onAPage(state, [](Page& page, int) {
        page.buttons[7]->SetPressedState(CYMButton::RELEASED);
        page.buttons[7]->SetText("Linear");
    });
}
BENCHMARK(showTheSameAgain)->Unit(benchmark::kMicrosecond);

}  // namespace
