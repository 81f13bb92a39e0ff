#include "menu/widgets/multi_button.h"
#include "tests/menu/look.h"
#include "tests/menu/widgets/page.h"

namespace {

constexpr CYMPopupElement PAGES[]{{"Mainframe\nMisc", "Misc", 0, 10020}, {"Aux Buses", "Aux", 0, 10021}, {}};

struct GroupPage : TestPage {
    ZafEventType Event(const ZafEventStruct& event) override
    {
        if (event.type >= 10000)
            opened = event.type;
        return TestPage::Event(event);
    }
    ZafEventType opened = 0;
};

}  // namespace

TEST(MultiButton, GroupsOfPagesAndOfValues)
{
    onMenu([](ZafApplication& application) {
        GroupPage page;
        taskDelay(100);
        const auto tap = [&](int x, int y) {
            screen::tap(x, y);
            settle(application);
        };
        auto* shown = new CYMMultiMenuButton(20, 20, 10021, "Config", "Configuration", PAGES, CYMButton::SIZE_90,
                                             FONT_18, FONT_18);
        auto* other = new CYMMultiMenuButton(120, 20, 10099, "Install", "Installation", PAGES, CYMButton::SIZE_90,
                                             FONT_18, FONT_18);
        auto* misc =
            new CYMMultiMenuButton(220, 20, 10020, "Part", "Parts", PAGES, CYMButton::SIZE_90, FONT_18, FONT_18);
        for (CYMMultiMenuButton* button : {shown, other, misc})
            page.Add(button);
        CYMMultiValueButton* values[4];
        for (int size = 0; size < 4; ++size) {
            values[size] = new CYMMultiValueButton(20 + 100 * size, 120, size,
                                                   static_cast<CYMMultiValueButton::EMVButtonSize>(size));
            page.Add(values[size]);
        }
        values[0]->SetLine(0, "Soft 12.5 %");
        values[0]->SetLine(3, "there is none");
        values[1]->SetLine(1, "a line much too long");
        values[1]->SetPressedState(CYMButton::PRESSED);
        values[2]->SetDisabled(true);
        application.windowManager->Add(&page);
        settle(application);
        EXPECT_LOOK("multi_buttons");

        EXPECT_STREQ(shown->Text(), "Config\nAux");
        EXPECT_STREQ(other->Text(), "Install");
        EXPECT_STREQ(values[0]->Text(), "Soft 12.5 %\n---\n---");
        EXPECT_STREQ(values[1]->Text(), "---\na line much too\n---\n---");

        tap(50, 50);
        EXPECT_EQ(page.opened, 0);
        tap(60, 89 + 60 + 20);
        EXPECT_EQ(page.opened, 10020);
        EXPECT_STREQ(shown->Text(), "Config\nAux") << "until the page has changed";
    });
}
