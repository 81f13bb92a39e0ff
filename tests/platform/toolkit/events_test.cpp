/*
 * Sends touches and codes through the window system and checks which object gets them, in what
 * order and how often a button is selected. The first test drives the screen from a second task
 * while the application runs its own loop. The others work in one task: they press, move, lift or
 * post and then look at counters or at the Log that the pages share. Each test builds its page and
 * adds it to the window manager, then subtracts it before deleting it.
 */
#include "tests/platform/toolkit/menu.h"

#include "platform/graphics/input.h"
#include "platform/graphics/screen.h"
#include "platform/kernel/kernel.h"

#include <gtest/gtest.h>

namespace {

void operate(ZafApplication* application)
{
    // A button measures 90 by 70, so one at 549,409 ends at 638,478. The first two taps hit its
    // outermost corners; the other two miss it by one pixel, at the left and at the top. That
    // makes two selections.
    for (const auto& [x, y] : {std::pair{549, 409}, {638, 478}, {548, 409}, {549, 408}})
        screen::tap(x, y);
    screen::rightClick();
    // Gives the application time to take in the last click before it is told to stop.
    taskDelay(10);
    application->Stop();
}

}  // namespace

TEST(Events, TapAndRightClickComeFromTheHardware)
{
    play([](ZafApplication& application) {
        int selected = 0;
        // Static, because the callback below is a plain function pointer and its lambda can
        // capture nothing.
        static int callbacks = 0;
        auto* page = new ZafWindow(0, 0, 640, 480);
        page->Add(button(549, 409, [&] { ++selected; }));
        application.windowManager->Add(page);

        ugl_input_service* service = nullptr;
        ugl_event_handler* handler = nullptr;
        ASSERT_EQ(uglDriverFind(UGL_INPUT_SERVICE, 0, &service), 0);
        uglEventHandlerGet(service, &handler);
        uglEventCallbackChain(
            handler, 2, 1,
            [](void*, ugl_event* event, unsigned*) {
                callbacks += event->buttonChange == UGL_RIGHT;
                return 0;
            },
            nullptr);

        const int finger = taskSpawn("tFinger", 10, 0, 10000, operate, &application);
        ASSERT_NE(finger, ERROR);
        // Runs in this task until operate calls Stop from the other one, so the counts are read
        // after the input is over.
        application.Control();
        EXPECT_EQ(selected, 2);
        EXPECT_EQ(callbacks, 2);  // down and up
        delete application.windowManager->Subtract(page);
    });
}

TEST(Events, PostedValueArrivesAfterItsHandlerAndClimbs)
{
    play([](ZafApplication& application) {
        Log log;
        auto* page = new Page(log, "page", 0, 0, 640, 480);
        auto* menu = new Page(log, "submenu", 0, 0, 600, 300);
        page->Add(menu);
        auto* chosen = button(0, 0, 10007L);
        // The function gets the selection first, as code 1002. The button's value 10007 is posted
        // and reaches the submenu only afterwards.
        chosen->SetUserFunction([&](ZafWindowObject*, ZafEventStruct&, long code) {
            log.push_back("function " + std::to_string(code));
            return 0L;
        });
        menu->Add(chosen);
        menu->Add(button(100, 0, 5000L));
        // A handler that returns 0 ends the climb, so 5000 stops at the submenu. Nobody handles
        // 10007, so it goes on to the page.
        menu->on(5000, [] { return 0; });
        application.windowManager->Add(page);
        settle();

        tap(10, 10);
        tap(110, 10);
        EXPECT_EQ(only(log, {L_SELECT, 10007, 5000}),
                  (Log{"function 1002", "submenu 10007", "page 10007", "submenu 5000"}));

        // Taken out before its turn: a positive code goes on to the page, a negative one has lost its meaning.
        log.clear();
        post(10008, menu);
        post(-100, menu);
        page->Subtract(menu);
        settle();
        EXPECT_EQ(only(log, {10008, -100}), (Log{"page 10008"}));
        // Once subtracted, the submenu belongs to the test. It is deleted only after settle has
        // dealt with the codes that were posted to it.
        delete menu;
        delete application.windowManager->Subtract(page);
    });
}

TEST(Events, AnEventThatPostsItselfStarvesNothing)
{
    play([](ZafApplication& application) {
        Log log;
        auto* page = new Page(log, "page", 0, 0, 640, 480);
        // Each arrival posts the next one, so the queue never runs empty.
        page->on(20000, [&] {
            post(20000);
            return 0;
        });
        application.windowManager->Add(page);
        int polls = 0;
        Operator polled({[&] { ++polls; }, [&] { ++polls; }, [&] { ++polls; }});
        post(20000);
        // A code posted during a pass waits for the next one. Five passes therefore bring five
        // arrivals, and the three steps of the Operator still get their polls in between.
        for (int passes = 0; passes < 5; ++passes)
            EXPECT_TRUE(application.Pass());
        EXPECT_EQ(polls, 3);
        EXPECT_EQ(only(log, {20000}).size(), 5u);
        delete application.windowManager->Subtract(page);
    });
}

TEST(Events, ButtonsSelectAsTheirKindSays)
{
    // What a touch selects: when pressed, when lifted after sliding off, when lifted after coming back.
    struct Case {
        const char* kind;
        bool repeats, onDown;
        int pressed, slidOff, cameBack;
    };
    // The first two numbers belong to one touch and add up: a button that selects on pressing
    // keeps its 1 after sliding off. The third number is counted afresh for a second touch. The
    // repeating button gets no further selections because no time passes while it is held.
    constexpr Case cases[]{
        {"plain", false, false, 0, 0, 1},
        {"on down", false, true, 1, 1, 1},
        {"repeating", true, false, 1, 1, 1},
    };
    play([&](ZafApplication& application) {
        for (const Case& row : cases) {
            SCOPED_TRACE(row.kind);
            int selected = 0;
            auto* page = new ZafWindow(0, 0, 640, 480);
            ZafButton* key = button(100, 100, [&] { ++selected; });
            key->SetAutoRepeatSelection(row.repeats);
            key->SetSelectOnDownClick(row.onDown);
            page->Add(key);
            application.windowManager->Add(page);

            press(110, 110);
            EXPECT_TRUE(key->Depressed());
            EXPECT_EQ(selected, row.pressed);
            // The button covers x 100 to 189 and y 100 to 169, so 90 is outside. Further down,
            // 189,169 is its last pixel inside.
            move(90, 110);
            EXPECT_FALSE(key->Depressed());
            lift(90, 110);
            EXPECT_EQ(selected, row.slidOff);

            selected = 0;
            press(110, 110);
            move(90, 110);
            move(189, 169);
            EXPECT_TRUE(key->Depressed());
            lift(189, 169);
            EXPECT_EQ(selected, row.cameBack);
            EXPECT_FALSE(key->Depressed());
            delete application.windowManager->Subtract(page);
        }
    });
}

TEST(Events, HeldKeyRepeatsWhileTheFingerIsInside)
{
    play([](ZafApplication& application) {
        std::vector<u32> ticks;
        auto* page = new ZafWindow(0, 0, 640, 480);
        ZafButton* key = button(0, 0, [&] { ticks.push_back(tickGet()); });
        key->SetAutoRepeatSelection(true);
        page->Add(key);
        application.windowManager->Add(page);

        const u32 begin = tickGet();
        press(10, 10);
        pass(117);
        // A tick is 5 ms. The first repeat comes after 100 ticks and the others 8 ticks apart, so
        // 117 ticks end just before the one due at 124.
        EXPECT_EQ(ticks, (std::vector{begin, begin + 100, begin + 108, begin + 116}));  // 0, 500, 540, 580 ms
        // Just outside, as the button ends at x 89. The 50 ticks there would be enough for six
        // repeats.
        move(100, 10);
        pass(50);
        EXPECT_EQ(ticks.size(), 4u);
        move(10, 10);
        // Back inside, the next repeat comes within 8 ticks, without another wait of 100.
        pass(8);
        EXPECT_EQ(ticks.size(), 5u);
        lift(10, 10);
        pass(200);
        EXPECT_EQ(ticks.size(), 5u);
        delete application.windowManager->Subtract(page);
    });
}

TEST(Events, TheHolderSeesTheWholeTouchOrNobodyDoes)
{
    play([](ZafApplication& application) {
        Log log;
        auto* page = new Page(log, "page", 0, 0, 640, 480);
        auto* left = new Page(log, "left", 0, 0, 100, 100);
        auto* right = new Page(log, "right", 200, 0, 100, 100);
        page->Add(left);
        page->Add(right);
        // Returning 0 takes the press, which makes this page the holder of the touch until it is
        // lifted.
        left->on(L_BEGIN_SELECT, [] { return 0; });
        application.windowManager->Add(page);
        settle();

        log.clear();
        press(10, 10);
        move(210, 10);
        lift(210, 10);
        // The move and the lift happen over the right page but go to the left one, the holder. It
        // has no handler for them, so they climb to the page. The press did not climb, because it
        // was handled.
        EXPECT_EQ(only(log, {1003, 1004, 1005}),
                  (Log{"left 1003", "left 1004", "page 1004", "left 1005", "page 1005"}));

        // A press that nobody takes binds nothing.
        log.clear();
        press(210, 10);
        lift(10, 10);
        EXPECT_EQ(only(log, {1003, 1005}), (Log{"right 1003", "page 1003", "left 1005", "page 1005"}));

        // Three ways for the holder to drop out in the middle of a touch. The rest of that touch
        // then goes to nobody, not even to the page under the finger, and the next press is
        // delivered as usual.
        const std::pair<const char*, std::function<void()>> ends[]{
            {"hidden", [&] { left->SetVisible(false); }},
            {"disabled", [&] { left->SetDisabled(true); }},
            {"taken out", [&] { page->Subtract(left); }},
        };
        for (const auto& [name, end] : ends) {
            SCOPED_TRACE(name);
            page->Add(left);
            // Undoes what the previous case has done to the left page.
            left->SetVisible(true);
            left->SetDisabled(false);
            press(10, 10);
            end();
            // Ending the hold may log something itself. Only what comes after it is to be judged.
            log.clear();
            move(10, 10);
            lift(210, 10);
            EXPECT_EQ(only(log, {1004, 1005}), Log{});
            press(210, 10);
            EXPECT_EQ(only(log, {1003}), (Log{"right 1003", "page 1003"}));
        }
        // The last case has taken the left page out, so deleting the page will not delete it. With
        // another case at the end of the list this would have to be looked at again.
        delete left;
        delete application.windowManager->Subtract(page);
    });
}

TEST(Events, DisabledObjectsHideWhatLiesBelow)
{
    play([](ZafApplication& application) {
        int below = 0, above = 0;
        auto* page = new ZafWindow(0, 0, 640, 480);
        auto* frame = new ZafGroup(0, 0, 200, 200, "");
        page->Add(button(0, 0, [&] { ++below; }));
        page->Add(frame);
        frame->Add(button(0, 0, [&] { ++above; }));
        application.windowManager->Add(page);

        // The disabled frame still covers the button of the page, so the tap selects neither.
        frame->SetDisabled(true);
        tap(10, 10);
        EXPECT_EQ(std::pair(below, above), std::pair(0, 0));
        frame->SetDisabled(false);
        tap(10, 10);
        EXPECT_EQ(std::pair(below, above), std::pair(0, 1));
        // A hidden frame covers nothing, and the tap falls through to the page.
        frame->SetVisible(false);
        tap(10, 10);
        EXPECT_EQ(std::pair(below, above), std::pair(1, 1));
        delete application.windowManager->Subtract(page);
    });
}

TEST(Events, ATouchOutsideClosesAPopupAndWorks)
{
    play([](ZafApplication& application) {
        Log log;
        int selected = 0;
        auto* page = new Page(log, "page", 0, 0, 640, 480);
        page->Add(button(0, 0, [&] { ++selected; }));
        application.windowManager->Add(page);
        auto* popup = new Page(log, "popup", 300, 0, 200, 200);
        popup->Add(button(0, 0, 10000L));
        // Closing on the loss of focus is the popup's own doing. The stubborn page has no such
        // handler and stays open.
        popup->on(S_LOST_FOCUS, [popup] { return popup->Event(ZafEventStruct(S_CLOSE)); });
        auto* stubborn = new Page(log, "stubborn", 300, 200, 200, 200);
        application.windowManager->Add(stubborn);
        application.windowManager->Add(popup);
        settle();
        EXPECT_TRUE(popup->Focus());

        tap(310, 10);  // inside
        EXPECT_TRUE(popup->OnScreen());
        log.clear();
        press(10, 10);
        EXPECT_EQ(only(log, {S_LOST_FOCUS, S_CLOSE, S_DESTROY}), (Log{"popup -3503", "popup -11", "popup -27"}));
        // The popup is destroyed during the press already, so its pointer must not be used from
        // here on. The same press still takes hold of the page's button, and the lift selects it.
        EXPECT_EQ(log.back(), "popup gone");
        lift(10, 10);
        EXPECT_EQ(selected, 1);
        EXPECT_TRUE(stubborn->OnScreen());
        delete application.windowManager->Subtract(stubborn);
        delete application.windowManager->Subtract(page);
    });
}
