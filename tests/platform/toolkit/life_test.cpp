/*
 * Scenes that check which events windows and their children get, what handlers may add or delete
 * in the middle of one, and where the focus ends up. Each runs inside play and reads a Log that
 * probes fill with a line per event. Adding and subtracting send their events at once, while
 * painting waits for the passes that settle() makes, so the places of log.clear() and settle()
 * decide what a check sees.
 */
#include "tests/platform/toolkit/menu.h"

#include <gtest/gtest.h>

TEST(Life, ObjectsComeAndGoInOrder)
{
    play([](ZafApplication& application) {
        Log log;
        // Declared after the log so that it goes first: a probe still writes a line from its
        // destructor. As a local it is only taken out of the manager, and the second visit adds
        // the same tree again.
        Page page(log, "page", 0, 0, 640, 480);
        auto* frame = new Page(log, "frame", 0, 0, 300, 300);
        auto* hidden = new Page(log, "hidden", 0, 0, 10, 10);
        hidden->SetVisible(false);
        page.Add(frame);
        frame->Add(hidden);
        // What a handler adds takes all later steps with the others.
        frame->on(S_CREATE, [&] {
            // This runs on both visits. The count is 1 on the first and 2 on the second, so late
            // is added once.
            if (frame->Count() == 1)
                frame->Add(new Page(log, "late", 20, 0, 10, 10));
            return S_CREATE;
        });
        hidden->on(S_DESTROY, [&] {
            EXPECT_EQ(hidden->Parent(), frame);
            EXPECT_EQ(frame->Parent(), &page);
            return S_DESTROY;
        });

        for (int visit = 0; visit < 2; ++visit) {
            log.clear();
            application.windowManager->Add(&page);
            // On the first visit late is added from inside the frame's own -9, so it gets its -9
            // before the walk comes to hidden. On the second it is an ordinary child behind
            // hidden.
            const char* between = visit ? "late -9" : "hidden -9";
            EXPECT_EQ(log,
                      (Log{"page -9", "frame -9", visit ? "hidden -9" : "late -9", between, "page -201", "frame -201",
                           "hidden -201", "late -201", "page -3504", "frame -3504", "hidden -3504", "late -3504"}));
            log.clear();
            // Painting comes with the passes and leaves out hidden, which took all the steps
            // before it.
            settle();
            EXPECT_EQ(log, (Log{"page -600", "frame -600", "late -600"}));
            hidden->SetVisible(true);
            settle();
            EXPECT_EQ(log.back(), "hidden -600");
            hidden->SetVisible(false);
            log.clear();
            application.windowManager->Subtract(&page);
            settle();
            EXPECT_EQ(log, (Log{"page -27", "frame -27", "hidden -27", "late -27"}));
        }
    });
}

TEST(Life, FirstPaintMayAddASiblingAndTheEndTakesItOut)
{
    play([](ZafApplication& application) {
        Log log;
        // The first round takes out the control alone, the second the whole page, so the handler
        // removes the sibling once from a standing page and once from a page that is itself
        // leaving.
        for (const bool wholePage : {false, true}) {
            auto* page = new Page(log, "page", 0, 0, 640, 480);
            auto* control = new Page(log, "control", 0, 0, 100, 100);
            auto* sibling = new Page(log, "sibling", 200, 0, 100, 100);
            control->on(S_PAINT, [=] {
                control->Parent()->RootObject();
                page->Add(sibling);
                return S_PAINT;
            });
            control->on(S_DESTROY, [=] {
                static_cast<ZafWindow*>(control->Parent())->Subtract(sibling);
                delete sibling;
                return S_DESTROY;
            });
            page->Add(control);
            application.windowManager->Add(page);
            log.clear();
            settle();
            EXPECT_EQ(
                log, (Log{"page -600", "control -600", "sibling -9", "sibling -201", "sibling -3504", "sibling -600"}));
            log.clear();
            if (!wholePage)
                delete page->Subtract(control);
            delete application.windowManager->Subtract(page);
            EXPECT_EQ(std::ranges::count(log, "sibling gone"), 1);
            EXPECT_EQ(std::ranges::count(log, "sibling -27"), 1);
        }
    });
}

// Whatever is done to the objects around a button, and at whatever moment, the next touch works.
TEST(Life, HandlersMayDeleteWhatTheyWant)
{
    play([](ZafApplication& application) {
        Log log;
        struct Scene {
            Page* page;
            Probe<ZafGroup>* frame;
            ZafButton *pressed, *before, *after;
        } scene;
        // Ten acts meet eight moments, 80 rounds. They hold scene by reference, so each round only
        // has to refill it.
        const std::pair<const char*, std::function<void()>> acts[]{
            {"the button itself", [&] { delete scene.frame->Subtract(scene.pressed); }},
            {"the button, without taking it out", [&] { delete scene.pressed; }},
            {"the siblings",
             [&] {
                 delete scene.frame->Subtract(scene.before);
                 delete scene.frame->Subtract(scene.after);
             }},
            {"the parent", [&] { delete scene.page->Subtract(scene.frame); }},
            {"the parent, without taking it out", [&] { delete scene.frame; }},
            {"the children of the page", [&] { scene.page->Destroy(); }},
            {"the window", [&] { scene.page->Event(ZafEventStruct(S_CLOSE)); }},
            {"the window, twice",
             [&] {
                 scene.page->Event(ZafEventStruct(S_CLOSE));
                 scene.page->Event(ZafEventStruct(S_CLOSE));
             }},
            {"the window, at once", [&] { delete scene.page; }},
            {"the window, and another comes",
             [&] {
                 scene.page->Event(ZafEventStruct(S_CLOSE));
                 ZafWindowObject::windowManager->Add(new ZafWindow(0, 0, 640, 480));
             }},
        };
        int underneath = 0;
        auto* home = new ZafWindow(0, 0, 640, 480);
        home->Add(button(500, 400, [&] { ++underneath; }));
        application.windowManager->Add(home);

        const std::function<void()>* act = nullptr;
        // Looks up act when the event comes, not when the handler is set, and answers with its own
        // captured code, because the act may just have deleted the frame.
        const auto actAt = [&](ZafEventType code) { scene.frame->on(code, [&act, code] { return (*act)(), code; }); };
        // The pressed button stands at 100,0 in a frame at 100,100 whose title takes 21 rows. It
        // covers 200 to 289 across and 121 to 190 down, so a tap at 210,130 hits it.
        const std::pair<const char*, std::function<void()>> moments[]{
            {"at the release", [&] { tap(210, 130); }},
            {"at the press", [&] { scene.pressed->SetSelectOnDownClick(true), tap(210, 130); }},
            {"at the release, which also posts",
             [&] { scene.pressed->SetSendMessageWhenSelected(true), tap(210, 130); }},
            {"at a posted event", [&] { actAt(10001), post(10001, scene.pressed); }},
            {"in a poll",
             [&] {
                 const Operator poll({*act});
                 settle();
             }},
            {"when the focus goes", [&] { actAt(S_LOST_FOCUS), scene.pressed->SetFocus(true), home->SetFocus(true); }},
            {"before the first painting", [&] { actAt(S_PAINT); }},
            {"when it leaves the screen", [&] { actAt(S_DESTROY), scene.page->Event(ZafEventStruct(S_CLOSE)); }},
        };
        int expected = 0;
        for (const auto& [what, does] : acts)
            for (const auto& [when, happens] : moments) {
                SCOPED_TRACE(std::string(what) + " goes " + when);
                act = &does;
                scene.page = new Page(log, "page", 0, 0, 400, 400);
                scene.frame = new Probe<ZafGroup>(log, "frame", 100, 100, 300, 100, "Frame");
                scene.before = button(0, 0, [] {});
                scene.pressed = button(100, 0, [&] { (*act)(); });
                scene.after = button(200, 0, [] {});
                scene.pressed->SetValue(10001);
                scene.page->Add(scene.frame);
                for (ZafButton* child : {scene.before, scene.pressed, scene.after})
                    scene.frame->Add(child);
                const ZafReference<> page(scene.page);
                // Nothing settles between this and happens(), so the first painting is still to
                // come when a handler for S_PAINT is set.
                application.windowManager->Add(scene.page);
                log.clear();
                happens();
                settle();
                pass(1);
                // Some acts leave the page standing and one brings a new window. The loop ends
                // because deleting a window also takes it out of the manager.
                while (application.windowManager->Last() != home)
                    delete application.windowManager->Last();
                EXPECT_FALSE(page);
                EXPECT_EQ(std::ranges::count(log, "page gone"), 1);
                EXPECT_EQ(std::ranges::count(log, "frame gone"), 1);
                // Hits the button of home at 500,400, which the 400 by 400 page does not cover; a
                // leftover window or a press still held would keep the count from rising.
                tap(510, 410);
                EXPECT_EQ(underneath, ++expected);
            }
        delete application.windowManager->Subtract(home);
    });
}

TEST(Life, FocusFollowsWindowsAndPresses)
{
    play([](ZafApplication& application) {
        Log log;
        ZafWindowManager& windows = *application.windowManager;
        auto* page = new Page(log, "page", 0, 0, 640, 480);
        auto* first = button(0, 0, [] {});
        auto* second = button(100, 0, [] {});
        auto* refusing = button(200, 0, [] {});
        refusing->SetNoncurrent(true);
        for (ZafButton* child : {first, second, refusing})
            page->Add(child);
        // Asked for before the page is in the manager, and kept until it comes up.
        second->SetFocus(true);
        windows.Add(page);
        EXPECT_EQ(windows.FocusObject(), second);
        tap(10, 10);
        EXPECT_EQ(windows.FocusObject(), first);
        // A noncurrent button cannot take the focus, so the press moves it from first to the page.
        tap(210, 10);
        EXPECT_EQ(windows.FocusObject(), page);
        tap(110, 10);

        auto* popup = new ZafWindow(0, 100, 100, 100);
        windows.Add(popup);
        EXPECT_EQ(windows.FocusObject(), popup);
        // The focus returns at once to the object that had it, with no pass in between.
        popup->Event(ZafEventStruct(S_CLOSE));
        EXPECT_EQ(windows.FocusObject(), second);
        delete page->Subtract(second);
        EXPECT_EQ(windows.FocusObject(), page);
        // The log was not cleared in this scene, so the page heard of a single loss although the
        // focus moved between it and its buttons several times.
        EXPECT_EQ(only(log, {S_LOST_FOCUS}), (Log{"page -3503"}));
        delete windows.Subtract(page);
        EXPECT_EQ(windows.FocusObject(), nullptr);
        settle();
    });
}
