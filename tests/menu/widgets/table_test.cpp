#include "menu/widgets/table.h"

#include "menu/widgets/label.h"
#include "menu/widgets/picture.h"
#include "menu/widgets/text_box.h"
#include "tests/menu/look.h"
#include "tests/menu/widgets/page.h"

namespace {

constexpr CYMTableColumnDef COLUMNS[]{{CYMTableColumnDef::TEXT_RIGHT, 0},  {CYMTableColumnDef::PICTURE, 30},
                                      {CYMTableColumnDef::TEXT_LEFT, 180}, {CYMTableColumnDef::TEXT_CENTER, 60},
                                      {CYMTableColumnDef::TEXT_LEFT, 0},   {0, -1}};

// Ten rows are in view.
struct Devices : CYMTable {
    explicit Devices(int rows, ESelectionMode mode = SM_SINGLE)
        : CYMTable(20, 20, 345, 304, rows, COLUMNS, mode, -1, true)
    {
    }
    int ReadRecordData(ZafTableRecord& record, ZafWindowObject*) override
    {
        ++reads;
        const std::string number = std::to_string(record.Offset());
        static_cast<CYMBitmap*>(record(1))->SetBitmapData(new ZafBitmapData(*ReadBMPFromFile("panel.bmp", 1)));
        record(2)->SetText(("Panel " + number).c_str());
        record(3)->SetText(number.c_str());
        return 0;
    }
    void SelectionChanged() override { told += std::to_string(GetSelection()) + " "; }
    std::string take() { return std::exchange(told, ""); }

    std::string told;
    int reads = 0;
};

}  // namespace

TEST(Table, FingerSelectsAndScrolls)
{
    onMenu([](ZafApplication& application) {
        TestPage page;
        auto* table = new Devices(50);
        page.Add(table);
        application.windowManager->Add(&page);
        settle(application);
        EXPECT_EQ(table->reads, 10) << "only rows in view";
        const auto tap = [&](int x, int y) {
            screen::touch(x, y);
            settle(application);
            screen::lift();
            settle(application);
            return table->take() + "top " + std::to_string(table->TopOffset());
        };
        EXPECT_EQ(tap(60, 100), "2 top 0");
        EXPECT_EQ(tap(330, 310), "top 1") << "an arrow scrolls by one";
        EXPECT_EQ(tap(330, 240), "11 top 11") << "below the thumb: a page, and the selected row stays in view";
        EXPECT_EQ(tap(330, 95), "10 top 1") << "above it";
        EXPECT_EQ(tap(60, 300), "10 top 1");

        // Drags the thumb to the end, and beyond.
        screen::touch(330, 100);
        screen::touch(330, 400);
        screen::lift();
        settle(application);
        EXPECT_TRUE(table->take().ends_with("40 "));
        EXPECT_EQ(table->BottomOffset(), 49);

        table->Step(1);
        EXPECT_EQ(table->take(), "39 ") << "the digipot goes on from the selected row";
        EXPECT_EQ(table->TopOffset(), 39);
        table->SetMaxOffset(4);
        EXPECT_EQ(tap(330, 310), "top 0") << "all rows are in view: the bar rests";
    });
}

TEST(Table, HeldArrowAndPageRepeat)
{
    onMenu([](ZafApplication& application) {
        TestPage page;
        auto* table = new Devices(2000);
        page.Add(table);
        application.windowManager->Add(&page);
        const auto hold = [&](int y, int ticks) {
            screen::touch(330, y);
            for (int tick = 0; tick < ticks; ++tick, taskDelay(1))
                settle(application);
            screen::lift();
            settle(application);
            return table->TopOffset();
        };
        // 500 ms to the first repeat, then one step in 120 ms; a tick is 5 ms.
        EXPECT_EQ(hold(310, 99), 1);
        EXPECT_EQ(hold(310, 100 + 24 * 5 + 5), 1 + 2 + 5);
        const long top = table->TopOffset();
        EXPECT_EQ(hold(240, 100 + 8 * 3 + 2), top + 10 * (2 + 3)) << "pages turn every 40 ms";

        // The thumb of a short list jumps over the finger.
        table->SetMaxOffset(14);
        table->SetTopOffset(0);
        EXPECT_EQ(hold(170, 105), 5) << "and doesn't come back";
    });
}

TEST(Table, MarksFollowTheirRows)
{
    onMenu([](ZafApplication& application) {
        TestPage page;
        auto* table = new Devices(5, CYMTable::SM_MULTI);
        page.Add(table);
        application.windowManager->Add(&page);
        table->SetSelection(1);
        table->SetSelection(3);
        table->SetSelection(1);
        EXPECT_EQ(table->take(), "1 3 1 ");
        EXPECT_FALSE(table->GetMultiSel(1));
        EXPECT_TRUE(table->GetMultiSel(3));
        EXPECT_FALSE(table->GetMultiSel(99));
        table->AdjustMaxOffset(9);
        EXPECT_TRUE(table->GetMultiSel(3));
        EXPECT_FALSE(table->GetMultiSel(9));
        table->Step(1);
        EXPECT_EQ(table->take(), "") << "the digipot moves no marks";
        table->SetMaxOffset(7);
        EXPECT_FALSE(table->GetMultiSel(3)) << "other rows now";
    });
}

TEST(Table, Look)
{
    onMenu([](ZafApplication& application) {
        TestPage page;
        auto* table = new Devices(50, CYMTable::SM_SINGLE_MARKED);
        table->SetMultiSel(1, true);
        table->SetMultiSel(4, true);
        page.Add(table);
        page.Add(new CYMText(400, 20, 220, 170, "one\ntwo\nthree\nfour\nfive\nsix\nseven\neight\nnine\nten", 200));
        page.Add(new CYMText(400, 210, 220, 110, "Nothing to scroll.\nTwo lines.", 200));
        application.windowManager->Add(&page);
        table->SetSelection(3);
        settle(application);
        EXPECT_LOOK("table");
    });
}
