/*
 * Checks that a table reads its rows only when it needs them and keeps its place as rows come and
 * go. Numbers records each row it is asked for and Bar keeps the last scroll values it was told,
 * so the scenes compare what was read, what is shown and what the bar knows. The tables are
 * locals, so each scene subtracts its table before it ends.
 */
#include "tests/platform/toolkit/menu.h"

#include "platform/toolkit/table.h"

#include <gtest/gtest.h>

namespace {

// Shows the number of each row; only odd rows write the second cell. It keeps its place as the menus' tables do.
class Numbers : public ZafTable {
public:
    // The height holds ten rows of 30. The highest offset is one less than the number of rows, so
    // a table of 0 rows has -1.
    explicit Numbers(long rows) : ZafTable(0, 0, 304, 304)
    {
        SetBordered(true);
        auto* record = new ZafTableRecord(304, 30);
        SetVirtualRecord(record);
        record->Add(new ZafPrompt(0, 0, 100, ""));
        record->Add(new ZafPrompt(100, 0, 100, ""));
        SetMaxOffset(rows - 1);
    }

    int ReadRecordData(ZafTableRecord& record, ZafWindowObject*) override
    {
        reads.push_back(record.Offset());
        record(0)->SetText(std::to_string(record.Offset()).c_str());
        // Even rows leave the second cell alone. If a record used for an odd row kept its text,
        // shown() would put a star behind an even number.
        if (record.Offset() % 2)
            record(1)->SetText("odd");
        return 0;
    }
    void SetTopOffset(long offset) override
    {
        remembered = offset;
        ZafTable::SetTopOffset(offset);
    }
    ZafEventType Event(const ZafEventStruct& event) override
    {
        // The table handles the new range first; then the remembered top is set again, so the
        // place survives the change.
        const ZafEventType answer = ZafTable::Event(event);
        if (event.type == S_SCROLL_RANGE)
            SetTopOffset(remembered);
        return answer;
    }

    // The rows shown, with their second cells.
    std::string shown()
    {
        std::string text;
        for (ZafTableRecord* record = First(); record; record = static_cast<ZafTableRecord*>(record->Next()))
            text += std::string((*record)(0)->Text()) + (*(*record)(1)->Text() ? "*" : "") + " ";
        return text;
    }
    // Empties the list as it hands it over, so each check sees the reads since the one before.
    std::vector<long> taken() { return std::exchange(reads, {}); }

    std::vector<long> reads;
    long remembered = 0;
};

// Stands for a scroll bar: keeps what the table tells it.
class Bar : public ZafWindow {
public:
    Bar() : ZafWindow(0, 0, 0, 0)
    {
        SetSupportObject(true);
        SetRegionType(2);
    }
    ZafEventType ScrollEvent(const ZafEventStruct& event) override
    {
        scroll = event.scroll;
        return event.type;
    }
    ZafScrollStruct scroll;
};

void scroll(ZafTable& table, long delta)
{
    ZafEventStruct event(S_VSCROLL);
    event.scroll.delta = delta;
    table.Event(event);
    settle();
}

}  // namespace

TEST(Table, ReadsOnlyTheRowsInView)
{
    play([](ZafApplication& application) {
        Numbers table(2400);
        auto* bar = new Bar;
        table.Add(bar);
        EXPECT_EQ(table.taken(), std::vector<long>{});
        EXPECT_EQ(table.BottomOffset(), 9);
        // With ten rows in view, 1009 at the bottom puts 1000 at the top.
        table.SetBottomOffset(1009);
        application.windowManager->Add(&table);
        settle();
        EXPECT_EQ(table.shown(), "1000 1001* 1002 1003* 1004 1005* 1006 1007* 1008 1009* ");
        EXPECT_EQ(table.taken().size(), 10u);
        EXPECT_EQ(bar->scroll.current, 1000);
        // The greatest top offset, not the last row: 2400 rows less the ten in view.
        EXPECT_EQ(bar->scroll.maximum, 2390);
        EXPECT_EQ(bar->scroll.showing, 10);

        scroll(table, 1);
        // Nine of the ten rows stay in view and are not read again.
        EXPECT_EQ(table.taken(), std::vector<long>{1010});
        EXPECT_EQ(table.shown(), "1001* 1002 1003* 1004 1005* 1006 1007* 1008 1009* 1010 ");
        EXPECT_EQ(bar->scroll.current, 1001);
        scroll(table, 100000);
        EXPECT_EQ(table.TopOffset(), 2390);
        EXPECT_EQ(table.shown(), "2390 2391* 2392 2393* 2394 2395* 2396 2397* 2398 2399* ");

        table.taken();
        // Row 7 is out of view and is read for this call. Row 2399 is on the screen and needs no
        // reading, and 2400 is past the end.
        EXPECT_STREQ((*table.Record(7))(0)->Text(), "7");
        EXPECT_STREQ((*table.Record(2399))(0)->Text(), "2399");
        EXPECT_EQ(table.Record(2400), nullptr);
        EXPECT_EQ(table.taken(), std::vector<long>{7});

        application.windowManager->Subtract(&table);
        // Off the screen neither call reads anything; the rows are read when the table is added
        // again, and the top falls back from 2390 to 0.
        table.SetMaxOffset(3);
        table.Repopulate(-1);
        EXPECT_EQ(table.taken(), std::vector<long>{});
        application.windowManager->Add(&table);
        EXPECT_EQ(table.shown(), "0 1* 2 3* ");
        application.windowManager->Subtract(&table);
    });
}

TEST(Table, RowsComeAndGo)
{
    play([](ZafApplication& application) {
        Numbers table(0);
        application.windowManager->Add(&table);
        EXPECT_EQ(table.MaxOffset(), -1);
        EXPECT_EQ(table.shown(), "");
        for (int row = 0; row < 12; ++row)
            table.InsertRecord(std::max(table.MaxOffset(), 0L));
        EXPECT_EQ(table.MaxOffset(), 11);
        EXPECT_EQ(table.shown(), "0 1* 2 3* 4 5* 6 7* 8 9* ");

        table.taken();
        table.DeleteRecord(8);
        // Rows 0 to 7 keep their content; only 8 and 9 now show what came after them.
        EXPECT_EQ(table.taken(), (std::vector<long>{8, 9}));
        table.Repopulate(-1);
        EXPECT_EQ(table.taken().size(), 10u);
        table.SetTopOffset(5);
        // Eleven rows are left and ten fit, so the top can be 1 at most.
        EXPECT_EQ(table.TopOffset(), 1);
        table.SetMaxOffset(-1);
        EXPECT_EQ(table.shown(), "");
        EXPECT_EQ(table.TopOffset(), 0);
        application.windowManager->Subtract(&table);
    });
}

TEST(Table, CellsTakeNoTouches)
{
    play([](ZafApplication& application) {
        Log log;
        Probe<Numbers> table(log, "table", 5L);
        auto* bar = new Page(log, "bar", 200, 0, 100, 300);
        bar->SetSupportObject(true);
        table.Add(bar);
        application.windowManager->Add(&table);
        settle();
        log.clear();
        // Lands on a cell of the first row, yet the table itself gets the press. The next one
        // falls on the bar, which starts at 200, and goes on to the table after it.
        press(10, 10);
        press(210, 10);
        EXPECT_EQ(only(log, {L_BEGIN_SELECT}), (Log{"table 1003", "bar 1003", "table 1003"}));
        EXPECT_EQ(application.windowManager->FocusObject(), bar);
        application.windowManager->Subtract(&table);
    });
}
