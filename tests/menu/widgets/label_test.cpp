#include "menu/widgets/label.h"

#include "menu/widgets/button.h"
#include "menu/widgets/frame.h"
#include "tests/menu/look.h"
#include "tests/menu/widgets/page.h"

TEST(Label, TextAndCursorFitInWhateverItSays)
{
    struct Case {
        const char* text;
        bool wrap;
        int cursor;
        const char* lines;  // fixed font: 11 pixels a character, 10 fit
    };
    const Case cases[]{
        {"short", false, -1, "short"},
        {"longer than it", false, -1, "longer tha"},
        {"longer than it", true, -1, "longer|than it"},
        {"one\ntwo", false, -1, "one|two"},
        {"", false, -1, ""},
        {"12.5", false, 4, "12.5| "},
        {"12.5", false, 1, "1 .5|2"},
        {"0123456789abcdef", false, 16, "6789abcdef| "},
        {"0123456789abcdef", false, 0, " 123456789|0"},
        {"12.5", false, 5, "12.5"},
    };
    onMenu([&](ZafApplication&) {
        Notebook notebook;
        for (const Case& each : cases) {
            CYMLabel label(0, 0, 115, FONT_FIXED_18, each.text, false, ZAF_CLR_BLACK, ZAF_CLR_WHITE, hzLeft, each.wrap);
            label.SetHeight(50);
            label.SetCursorPos(each.cursor);
            EXPECT_EQ(notebook.Drawn(label), each.lines) << each.text;
            label.SetDisabled(true);
            EXPECT_EQ(notebook.Drawn(label), "");
        }
        CYMLabel low(0, 0, 130, FONT_14, "Studio North 4 West", false, ZAF_CLR_BLACK, ZAF_CLR_WHITE, hzLeft, true);
        EXPECT_EQ(notebook.Drawn(low), "Studio North 4 West") << "a second line would not be seen";
    });
}

TEST(Label, LabelsAndFramesOnAPage)
{
    onMenu([](ZafApplication& application) {
        TestPage page;
        auto* titled = new CYMFrame(20, 20, 300, 220, "Key Source", FONT_14);
        auto* inner = new CYMFrame(10, 110, 280, 80, "", FONT_14);
        page.Add(titled);
        titled->Add(inner);
        titled->Add(new CYMButton(20, 10, new ZafStringData("Fill"), 0, nullptr, CYMButton::TYPE_POPUP,
                                  CYMButton::SIZE_90, FONT_18));
        const u8 frame = GetColor(COLOR_FRAME);
        titled->Add(new CYMLabel(120, 30, 160, FONT_14, "Clip Level", false, ZAF_CLR_WHITE, frame, hzLeft, false));
        inner->Add(
            new CYMLabel(10, 10, 260, FONT_18, "On a frame in a frame", false, ZAF_CLR_WHITE, frame, hzCenter, false));
        page.Add(new CYMFrame(340, 20, 280, 220, "", FONT_14));

        auto* entry =
            new CYMLabel(20, 260, 300, FONT_FIXED_18, "Camera 12", true, ZAF_CLR_BLACK, frame, hzCenter, true);
        entry->SetHeight(30);
        entry->SetCursorPos(9);
        page.Add(entry);
        auto* selected =
            new CYMLabel(20, 310, 300, FONT_FIXED_18, "Camera 12", true, ZAF_CLR_BLACK, frame, hzCenter, true);
        selected->SetHeight(30);
        selected->SetSelectionOn(true);
        selected->SetCursorPos(3);
        page.Add(selected);
        const EBorderType types[]{BORDER_LEFT, BORDER_MIDDLE, BORDER_RIGHT, BORDER_CLOSED, BORDER_THIN};
        for (int place = 0; place < 5; ++place) {
            auto* cell = new CYMLabel(20 + 100 * place + 20 * (place / 3), 360, 100, FONT_14, "one\ntwo", true,
                                      ZAF_CLR_BLACK, frame, hzCenter, false);
            cell->SetHeight(50);
            cell->SetBorderType(types[place]);
            page.Add(cell);
        }
        application.windowManager->Add(&page);
        settle(application);
        EXPECT_LOOK("labels");
    });
}
