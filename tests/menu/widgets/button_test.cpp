#include "menu/widgets/button.h"

#include "menu/widgets/radio.h"
#include "tests/menu/look.h"
#include "tests/menu/widgets/page.h"

namespace {

struct Counted : CYMButton {
    using CYMButton::CYMButton;
    void ButtonPressed() override { ++pressed; }
    int pressed = 0;
};

struct Group : ZafWindow, CYMRadioGroup {
    using ZafWindow::ZafWindow;
    void SelectButton(int value) override { chosen = value; }
    int chosen = 0;
};

ZafStringData* caption(const char* text) { return new ZafStringData(text); }

}  // namespace

TEST(Button, CaptionFitsInWhateverItSays)
{
    struct Case {
        const char *text, *bottom;
        EFont font;
        const char* lines;
    };
    const Case cases[]{
        {"Auto", "", FONT_18, "Auto"},
        {"Auto Trans", "", FONT_18, "Auto|Trans"},
        {"Auto\nTrans", "", FONT_18, "Auto|Trans"},
        {"Transformation", "", FONT_18, "Transfor|mation"},
        {"Transformation\nOn", "", FONT_18, "Transformat|On"},
        {"one\ntwo\nthree\nfour", "five", FONT_14, "one|two|three|five"},
        {"one\ntwo\nthree\nfour", "five", FONT_18, "one|two|five"},
        {"one", "five", FONT_18, "one|five"},
        {"", "", FONT_18, ""},
    };
    onMenu([&](ZafApplication&) {
        Notebook notebook;
        for (const Case& each : cases) {
            CYMButton button(0, 0, caption(each.text), 0, nullptr, CYMButton::TYPE_PLAIN, CYMButton::SIZE_90,
                             each.font);
            button.SetBottomText(each.bottom);
            EXPECT_EQ(notebook.Drawn(button), each.lines) << each.text;
            EXPECT_EQ(notebook.Drawn(button, S_CREATE), "") << "other codes draw the background only";
        }
    });
}

TEST(Button, ActsWhenItIsPressed)
{
    onMenu([](ZafApplication& application) {
        TestPage page;
        auto* button =
            new Counted(100, 100, caption("Cut"), 0, nullptr, CYMButton::TYPE_SWITCH, CYMButton::SIZE_90, FONT_18);
        page.Add(button);
        application.windowManager->Add(&page);
        const auto touch = [&](bool down) {
            down ? screen::touch(145, 135) : screen::lift();
            settle(application);
            return button->pressed;
        };
        EXPECT_EQ(touch(true), 0);
        EXPECT_EQ(touch(false), 1);
        // Shows the switcher's state: acts at the press and doesn't light by itself.
        button->SetPressedState(CYMButton::RELEASED);
        settle(application);
        const screen::Picture released = screen::picture();
        EXPECT_EQ(touch(true), 2);
        EXPECT_EQ(screen::picture(), released);
        EXPECT_EQ(touch(false), 2);
        button->SetPressedState(CYMButton::PRESSED);
        settle(application);
        EXPECT_NE(screen::picture(), released);
        button->SetDisabled(true);
        EXPECT_EQ(touch(true), 2);
    });
}

TEST(Button, RadioButtonTellsItsParentOrItsPage)
{
    onMenu([](ZafApplication&) {
        Group page(0, 0, 640, 480), *frame = new Group(0, 0, 300, 300);
        auto* plain = new ZafWindow(300, 0, 300, 300);
        const auto button = [](int value) {
            return new CYMRadioButton(0, 0, caption("A"), value, 0, nullptr, CYMButton::SIZE_70, FONT_18);
        };
        CYMRadioButton *inFrame = button(1), *inPlain = button(2), alone(0, 0, 70, 70, 3, FONT_18);
        page.Add(frame);
        page.Add(plain);
        frame->Add(inFrame);
        plain->Add(inPlain);
        inFrame->ButtonPressed();
        EXPECT_EQ(frame->chosen, 1);
        EXPECT_EQ(page.chosen, 0);
        inPlain->ButtonPressed();
        EXPECT_EQ(page.chosen, 2);
        alone.ButtonPressed();
    });
}

TEST(Button, EveryStateCanBeTold)
{
    onMenu([](ZafApplication& application) {
        TestPage page;
        const char* const captions[]{"Key\nOn", "Marked", "Copy", "Linear"};
        for (int type = 0; type < 4; ++type)
            for (int state = 0; state < 3; ++state)
                for (int size = 0; size < 2; ++size) {
                    auto* button = new CYMButton(20 + 100 * state + 300 * size, 20 + 80 * type, caption(captions[type]),
                                                 0, nullptr, static_cast<CYMButton::EButtonType>(type),
                                                 static_cast<CYMButton::EButtonSize>(1 - size), FONT_18);
                    button->SetPressedState(state == 1 ? CYMButton::PRESSED : CYMButton::RELEASED);
                    button->SetDisabled(state == 2);
                    page.Add(button);
                }
        auto* circle = new CYMButton(20, 350, nullptr, 0, new ZafBitmapData(*GetWipePatternBMP(119)),
                                     CYMButton::TYPE_PLAIN, CYMButton::SIZE_70, FONT_18);
        auto* both = new CYMButton(120, 350, caption("Heart"), 0, new ZafBitmapData(*GetWipePatternBMP(130)),
                                   CYMButton::TYPE_PLAIN, CYMButton::SIZE_70, FONT_14);
        auto* lines = new CYMButton(220, 350, caption("Crop\nTop\nLeft"), 0, nullptr, CYMButton::TYPE_PLAIN,
                                    CYMButton::SIZE_90, FONT_14);
        lines->SetBottomText("12.5");
        for (CYMButton* button : {circle, both, lines})
            page.Add(button);
        application.windowManager->Add(&page);
        settle(application);
        EXPECT_LOOK("buttons");
    });
}
