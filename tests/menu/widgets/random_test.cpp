// Anybody may touch anything at any time. Another seed: RANDOM_SEED=7 test_menu --gtest_filter=Random.*
#include "menu/widgets/dialog.h"
#include "menu/widgets/frame.h"
#include "menu/widgets/keyboard.h"
#include "menu/widgets/label.h"
#include "menu/widgets/numpad.h"
#include "menu/widgets/popup.h"
#include "menu/widgets/table.h"
#include "menu/widgets/text_box.h"
#include "tests/menu/widgets/page.h"
#include "tests/setting.h"

#include <random>

namespace {

constexpr CYMPopupElement CHOICES[]{{"One", "1", 0, 1}, {"Two", "2", 0, 2}, {"Three", "3", 3, 3}, {}};
constexpr CYMTableColumnDef COLUMNS[]{{CYMTableColumnDef::TEXT_LEFT, 120}, {0, -1}};

struct Rows : CYMTable {
    Rows() : CYMTable(10, 100, 200, 200, 30, COLUMNS, SM_SINGLE, -1, true) {}
    int ReadRecordData(ZafTableRecord& record, ZafWindowObject*) override
    {
        record(0)->SetText(std::to_string(record.Offset()).c_str());
        return 0;
    }
    void Modify(int) override { AdjustMaxOffset(MaxOffset() == 29 ? 3 : 29); }
};

// Everything there is on one page, which is built anew now and then, whatever is open above it.
struct Page : CYMWindowBase, CYMKeyboardClient, CYMNumpadClient {
    Page()
    {
        auto* rows = new Rows;
        Add(rows);
        Add(new CYMTableModifyButton(10, 310, new ZafStringData("Fewer"), rows, 0, CYMButton::SIZE_90, FONT_18));
        auto* frame = new CYMFrame(220, 100, 200, 200, "Choices", FONT_14);
        Add(frame);
        for (const auto mode : {CYMPopupWindow::POPUP_CLOSES, CYMPopupWindow::POPUP_STAYS})
            frame->Add(
                new CYMPopupButton(10 + 90 * mode, 10, "Choices", CHOICES, CYMButton::SIZE_70, FONT_18, mode, FONT_18));
        Add(new CYMText(430, 100, 200, 100, "1\n2\n3\n4\n5\n6\n7\n8\n9", 100));
        int x = 110;
        for (const auto& [text, event] : {std::pair{"Text", 1}, {"Number", 2}, {"Ask", 3}}) {
            Add(new CYMButton(x, 310, new ZafStringData(text), event, nullptr, CYMButton::TYPE_PLAIN,
                              CYMButton::SIZE_90, FONT_18));
            x += 100;
        }
        UpdateDlgTitle();
    }
    const char* GetDlgTitle() override { return "Everything"; }
    void SetTextValue(const char*) override {}
    void SetNumValue(double) override {}

    ZafEventType Event(const ZafEventStruct& event) override
    {
        if (event.type == 1) {
            auto* keyboard = new CYMKeyboard;
            keyboard->Init("Name", "abc", this, 8);
            windowManager->Add(keyboard);
        } else if (event.type == 2) {
            auto* numpad = new CYMNumpad;
            numpad->Init(1.25, "Level", this, 1);
            windowManager->Add(numpad);
        } else if (event.type == 3) {
            CYMDialog(CYMDialog::DLG_YES_NO_CANCEL, "Really?").Control();
        } else {
            return CYMWindowBase::Event(event);
        }
        return event.type;
    }
};

}  // namespace

TEST(Random, TouchesOnAllWidgets)
{
    const unsigned seed = setting("RANDOM_SEED", 1u);
    SCOPED_TRACE("RANDOM_SEED=" + std::to_string(seed));
    onMenu([&](ZafApplication& application) {
        auto page = std::make_unique<Page>();
        application.windowManager->Add(page.get());
        // The menu's task runs the loop, dialogs included; the test is the operator.
        static ZafApplication* running;
        running = &application;
        taskSpawn(
            "tMenu", 141, 0, 150000, +[] { running->Control(); });
        std::mt19937 random(seed);
        const auto below = [&](unsigned limit) { return static_cast<int>(random() % limit); };
        for (int turn = 0; turn < 20000; ++turn) {
            screen::touch(below(640), below(480));
            for (int move = below(4); move > 0; --move)
                screen::touch(below(640), below(480));
            taskDelay(1 + (below(50) ? 0 : 150));
            screen::lift();
            if (below(4) == 0)
                taskDelay(1 + below(60));
            if (below(500) || application.windowManager->ModalDialog())
                continue;
            application.windowManager->Subtract(page.get());
            page = std::make_unique<Page>();
            application.windowManager->Add(page.get());
        }
        application.Stop();
        taskDelay(10);
        application.windowManager->Subtract(page.get());
        page.reset();
        while (application.Pass()) {
        }
        EXPECT_EQ(application.windowManager->Last(), nullptr) << "what a page opens goes with it";
    });
}
