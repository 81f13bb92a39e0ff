// Popups, dialogs, keyboard and keypad: what opens above a page and hands something back.
#include "menu/widgets/dialog.h"
#include "menu/widgets/keyboard.h"
#include "menu/widgets/numpad.h"
#include "menu/widgets/popup.h"
#include "menu/widgets/publisher.h"
#include "tests/menu/look.h"
#include "tests/menu/widgets/page.h"

namespace {

constexpr CYMPopupElement KEY_TYPES[]{{"Linear", "Lin", 0, 10},
                                      {"Chroma", "Chr", 0, 11},
                                      {"Lumi-\nnance", "Lum", 0, 12},
                                      {"Split", "Spl", 1, 13},
                                      {"Off", "Off", 2, 14},
                                      {"Matte", "Mat", 2, 15},
                                      {}};

struct Typed : CYMKeyboardClient, CYMNumpadClient {
    void SetTextValue(const char* value) override { text = value; }
    void SetNumValue(double value) override { number = value; }
    std::string text = "nothing";
    double number = -1;
};

struct Finger {
    ZafApplication& application;
    void operator()(int x, int y) const
    {
        screen::touch(x, y);
        settle(application);
        screen::lift();
        settle(application);
    }
};

}  // namespace

TEST(Popup, ChoiceCloseAndTouchOutside)
{
    onMenu([](ZafApplication& application) {
        TestPage page;
        const Finger tap{application};
        taskDelay(100);
        auto* button = new CYMPopupButton(20, 20, "Key Type", KEY_TYPES, CYMButton::SIZE_90, FONT_18,
                                          CYMPopupWindow::POPUP_CLOSES, FONT_18);
        button->EnableValue(13, 0);
        button->HighlightValue(12, 1);
        page.Add(button);
        application.windowManager->Add(&page);
        const auto isOpen = [&] { return application.windowManager->Last() != &page; };
        EXPECT_STREQ(button->Text(), "Linear");

        tap(60, 50);
        ASSERT_TRUE(isOpen());
        EXPECT_EQ(application.windowManager->Last()->Region().Width(), 20 + 200 + 110);
        EXPECT_LOOK("popup");
        tap(60, 89 + 60 + 80 + 20);
        EXPECT_TRUE(isOpen()) << "a withheld choice does nothing";
        tap(160, 89 + 60 + 20);
        EXPECT_FALSE(isOpen());
        EXPECT_STREQ(button->Text(), "Chroma");

        tap(60, 50);
        EXPECT_FALSE(isOpen()) << "40 ticks after it closed";
        taskDelay(41);
        tap(60, 50);
        ASSERT_TRUE(isOpen());
        tap(500, 450);
        EXPECT_FALSE(isOpen()) << "a touch outside closes it";
        EXPECT_STREQ(button->Text(), "Chroma");

        taskDelay(41);
        tap(60, 50);
        ASSERT_TRUE(isOpen());
        delete page.Subtract(button);
        settle(application);
        EXPECT_FALSE(isOpen()) << "goes with its button";
    });
}

TEST(Dialog, GrowsWithItsTextAndAnswers)
{
    onMenu([](ZafApplication& application) {
        TestPage page;
        application.windowManager->Add(&page);
        struct Case {
            CYMDialog::EDlgType type;
            int x;
            long answer;
        };
        for (const Case& each :
             {Case{CYMDialog::DLG_OK, 135, S_DLG_OK}, Case{CYMDialog::DLG_OK_CANCEL, 190, S_DLG_CANCEL},
              Case{CYMDialog::DLG_YES_NO, 190, S_DLG_NO}, Case{CYMDialog::DLG_YES_NO_CANCEL, 25, S_DLG_YES}}) {
            CYMDialog dialog(each.type, "The file exists.\nDo you want to\noverwrite it?");
            EXPECT_EQ(dialog.Region().top, 143);
            EXPECT_EQ(dialog.Region().bottom, 336);
            // Somebody touches the button while the dialog runs.
            taskSpawn(
                "operator", 150, 0, 20000, +[](int x) { screen::tap(140 + x + 45, 143 + 99 + 35); }, each.x);
            EXPECT_EQ(dialog.Control(), each.answer);
        }
        CYMDialog dialog(CYMDialog::DLG_YES_NO_CANCEL, "The file exists.\nDo you want to\noverwrite it?");
        application.windowManager->Add(&dialog);
        settle(application);
        EXPECT_LOOK("dialog");
        application.windowManager->Subtract(&dialog);
    });
}

TEST(Keyboard, TypesATextForItsClient)
{
    onMenu([](ZafApplication& application) {
        Typed client;
        const Finger tap{application};
        const auto open = [&](const char* text, int length) {
            client.text = "nothing";
            auto* keyboard = new CYMKeyboard;
            keyboard->Init("Camera Name", text, &client, length);
            application.windowManager->Add(keyboard);
            settle(application);
        };
        const auto ok = [&] {
            tap(96, 80);
            EXPECT_EQ(application.windowManager->Last(), nullptr);
            return client.text;
        };
        open("CAM 1", 8);
        EXPECT_LOOK("keyboard");
        tap(96, 350);  // X
        EXPECT_EQ(ok(), "x") << "the first key replaces the text";
        open("CAM 1", 8);
        tap(544, 416), tap(544, 416);               // twice left
        tap(192, 416), tap(96, 350), tap(32, 160);  // Shift, X, !
        tap(192, 416), tap(96, 350), tap(96, 350);  // one more fits
        EXPECT_EQ(ok(), "CAMX!x 1");
        open("CAM 1", 8);
        tap(544, 80), tap(320, 416), tap(32, 160);  // BS, Space, 1
        EXPECT_EQ(ok(), " 1");
        open("CAM 1", 8);
        tap(32, 80);  // Cancel
        EXPECT_EQ(client.text, "nothing");
        open("CAM 1", 8);
        client.~Typed();
        new (&client) Typed;
        settle(application);
        EXPECT_EQ(application.windowManager->Last(), nullptr) << "goes with its client";
    });
}

TEST(Numpad, KeepsTheWholeValueUntilItIsChanged)
{
    struct Case {
        double value;
        int precision;
        const char* keys;
        double result;
    };
    const Case cases[]{
        {12.5, 3, "", 12.5},
        {100, 0, "7", 7},
        {0.123456, 2, "", static_cast<float>(0.123456)},
        {0.123456, 2, "-", -static_cast<float>(0.123456)},
        {0.123456, 2, "-5", 5},
        {0.123456, 2, ">5", static_cast<float>(0.125)},
        {0, 1, "1.2.3", static_cast<float>(1.23)},
        {0, 1, "12<<<-", -12},
        {42, 0, "B7", 7},
        {42, 0, ">BC", 0},
        {-5, 0, "<<<1", -15},
    };
    onMenu([&](ZafApplication& application) {
        Typed client;
        const auto press = [&](CYMNumpad* numpad, char key) {
            const std::string order = "M789BX456<O123>.0-C";
            numpad->Event(ZafEventStruct(26468 + static_cast<long>(order.find(key))));
        };
        for (const Case& each : cases) {
            auto* numpad = new CYMNumpad;
            numpad->Init(each.value, "Level", &client, each.precision);
            application.windowManager->Add(numpad);
            for (const char* key = each.keys; *key; ++key)
                press(numpad, *key);
            press(numpad, 'O');
            EXPECT_EQ(client.number, each.result) << each.value << " " << each.keys;
            settle(application);
        }
        auto* first = new CYMNumpad;
        first->Init(0.123456, "Level", &client, 2);
        first->copyValue();
        first->Event(S_CLOSE);
        auto* second = new CYMNumpad;
        second->Init(7, "Gain", &client, 1);
        application.windowManager->Add(second);
        second->pasteValue();
        settle(application);
        EXPECT_LOOK("numpad");
        press(second, 'O');
        EXPECT_EQ(client.number, static_cast<float>(0.123456));
        delete first;
    });
}

TEST(Publisher, SubscribersComeAndGoDuringANotification)
{
    struct Subscriber : CYMSubscriber {
        void receiveAd(EPublisherType, unsigned key) override
        {
            calls += std::to_string(key);
            if (const auto now = std::exchange(then, {}))
                now();
        }
        std::string calls;
        std::function<void()> then;
    };
    CYMPublisher publisher(PUBLISHER_CHANGES);
    Subscriber first, second, third;
    for (Subscriber* each : {&first, &second, &third})
        publisher.subscribe(each, 1);
    first.then = [&] { publisher.unsubscribe(&second, 1), publisher.unsubscribe(&first, 1); };
    third.then = [&] { publisher.notify(1), publisher.subscribe(&second, 1); };
    publisher.notify(1);
    EXPECT_EQ(first.calls, "1");
    EXPECT_EQ(third.calls, "11") << "also called by the notification inside";
    EXPECT_EQ(second.calls, "1") << "came while it ran";
    EXPECT_FALSE(publisher.unsubscribe(&first, 1));
    EXPECT_FALSE(publisher.unsubscribe(&second, 2));
    for (Subscriber* each : {&second, &third})
        EXPECT_TRUE(publisher.unsubscribe(each, 1));
    publisher.notify(1);
    EXPECT_EQ(third.calls, "11");
}
