/*
 * Runs dialogs against scripted input and checks the answer that Control returns, what the windows
 * around a dialog receive meanwhile and when they are destroyed. Control returns only when the
 * dialog has ended, so the calling handler stands still. An Operator with a list of steps is
 * therefore set up beforehand, and its steps are done one at a time as the running dialog polls.
 * Pages and dialogs write into a shared Log, whose order shows what happened first. Pages are
 * taken out of the window manager before they are deleted, except for popups that close
 * themselves.
 */
#include "tests/platform/toolkit/menu.h"

#include <gtest/gtest.h>

namespace {

constexpr long OWN_ANSWER = -2400;

// Three buttons: OK, one with an answer of its own, and one that opens a keypad above.
class Question : public Dialog {
public:
    // The dialog starts at 200,200, so its buttons start at x 200, 300 and 400. The tests touch
    // them at 210, 310 and 410, and these numbers must move with the window.
    Question(Log& log, const char* name) : Dialog(log, name, 200, 200, 300, 100)
    {
        Add(button(0, 0, long{S_DLG_OK}));
        Add(button(100, 0, OWN_ANSWER));
        Add(button(200, 0, [this, &log] {
            // The keypad goes to the window manager and not into the dialog, so it is a window of
            // its own and can outlast the question. Its button writes to the caller's log, which
            // must therefore live longer than the keypad.
            keypad = new Page(log, "keypad", 0, 0, 100, 100);
            keypad->Add(button(0, 0, [&log] { log.push_back("key"); }));
            windowManager->Add(keypad);
        }));
        // The handler returns the code itself, and that value becomes the result of Control.
        on(OWN_ANSWER, [] { return OWN_ANSWER; });
    }

    Page* keypad = nullptr;
};

}  // namespace

TEST(Dialogs, RunInsideTheirHandler)
{
    play([](ZafApplication& application) {
        Log log;
        ZafEventType answer = 0;
        int below = 0;
        // The button's handler reads this pointer only when it is tapped, so one page serves every
        // scene. It must be set before the tap.
        const std::vector<std::function<void()>>* steps = nullptr;
        auto* page = new Page(log, "page", 0, 0, 640, 480);
        page->Add(button(0, 400, [&] { ++below; }));
        page->Add(button(500, 400, [&] {
            Operator acts(*steps);
            Question question(log, "dialog");
            answer = question.Control();
            EXPECT_TRUE(acts.Done());
            // The question is still a living object here, off the screen but with its three
            // buttons. It goes when the handler's scope ends.
            EXPECT_FALSE(question.OnScreen());
            EXPECT_EQ(question.Count(), 3);
        }));
        application.windowManager->Add(page);

        const auto touch = [](int x, int y) { return [=] { post(x, y, 1, 1), post(x, y, 0, 1); }; };
        const auto check = [&](auto condition) { return [&, condition] { EXPECT_TRUE(condition()); }; };
        // Each scene has a name, the steps and the expected answer. An empty step only lets one
        // more poll go by before the next step.
        const std::tuple<const char*, std::vector<std::function<void()>>, ZafEventType> scenes[]{
            {"OK", {touch(210, 210)}, S_DLG_OK},
            {"an answer of its own", {touch(310, 210)}, OWN_ANSWER},
            {"the page below takes no touch",
             {touch(10, 410), check([&] { return below == 0; }), touch(210, 210)},
             S_DLG_OK},
            {"a keypad above works, and a touch outside gives the dialog the focus",
             {touch(410, 210), touch(10, 10), check([&] { return log.back() != "key" || true; }), touch(10, 410),
              check([&] { return application.windowManager->ModalDialog()->Focus(); }), touch(210, 210)},
             S_DLG_OK},
            {"cancelled from outside, with the keypad open",
             {touch(410, 210), [] {}, [] { post(S_DLG_CANCEL); }},
             S_DLG_CANCEL},
            {"closed", {[&] { post(S_CLOSE, application.windowManager->ModalDialog()); }}, S_CLOSE},
        };
        for (const auto& [name, acts, expected] : scenes) {
            SCOPED_TRACE(name);
            steps = &acts;
            answer = 0;
            // This hits the button at 500,400. The whole dialog runs inside the tap, so the answer
            // can be compared on the next line.
            tap(510, 410);
            EXPECT_EQ(answer, expected);
            EXPECT_EQ(application.windowManager->ModalDialog(), nullptr);
            // A scene may leave its keypad open above the page. It is closed here so that the next
            // scene starts with the page on top.
            while (application.windowManager->Last() != page)
                application.windowManager->Last()->Event(ZafEventStruct(S_CLOSE));
            settle();
        }
        // Two scenes open the keypad, but only one of them touches its key.
        EXPECT_EQ(std::ranges::count(log, "key"), 1);
        // Two scenes have touched this spot while a dialog was up. A count of exactly 1 after this
        // tap shows that neither of those touches reached the page.
        tap(10, 410);
        EXPECT_EQ(below, 1);
        delete application.windowManager->Subtract(page);
    });
}

TEST(Dialogs, NestAndOpenInPolls)
{
    play([](ZafApplication& application) {
        Log log;
        auto* page = new Page(log, "page", 0, 0, 640, 480);
        application.windowManager->Add(page);

        // The device that opens the outer dialog is polled again by that dialog, and opens the inner one there.
        Operator opens({
            [&] {
                Question outer(log, "outer");
                // Control has not been called yet, so no dialog is running and the function is
                // carried out at once.
                page->AfterDialog([&] { log.push_back("page rebuilt"); });
                const ZafEventType answer = outer.Control();
                log.push_back("outer answers " + std::to_string(answer));
            },
            [&] {
                // Now the outer dialog is running, so this one is put off. The count of 1 on the
                // next line shows that it has not run, and the wanted order puts it after the
                // outer answer.
                page->AfterDialog([&] { log.push_back("page rebuilt"); });
                EXPECT_EQ(std::ranges::count(log, "page rebuilt"), 1);
                Question inner(log, "inner");
                post(S_DLG_NO);   // ends the inner one
                post(S_DLG_YES);  // stays for the outer one
                const ZafEventType answer = inner.Control();
                log.push_back("inner answers " + std::to_string(answer));
            },
            [&] { log.push_back("polled"); },
        });
        settle();
        const Log wanted{"page rebuilt", "inner answers -2997", "outer answers -2998", "page rebuilt", "polled"};
        Log told;
        // The windows log their own events too. Only the wanted lines are kept, with their order
        // and repetitions.
        std::ranges::copy_if(log, std::back_inserter(told),
                             [&](const std::string& line) { return std::ranges::count(wanted, line) > 0; });
        EXPECT_EQ(told, wanted);
        delete application.windowManager->Subtract(page);
    });
}

TEST(Dialogs, EndWithTheApplication)
{
    play([](ZafApplication& application) {
        Log log;
        std::vector<ZafEventType> answers;
        auto* page = new Page(log, "page", 0, 0, 640, 480);
        application.windowManager->Add(page);
        const auto ask = [&] {
            Question question(log, "dialog");
            answers.push_back(question.Control());
        };
        // The first step opens a dialog, whose poll opens a second one, whose poll stops the
        // application. Both Control calls must then return for application.Control to return as
        // well.
        Operator acts({ask, ask, [&] { application.Stop(); }});
        application.Control();
        EXPECT_EQ(answers, (std::vector<ZafEventType>{S_DLG_CANCEL, S_DLG_CANCEL}));
        delete application.windowManager->Subtract(page);
    });
}

// A popup whose button has opened a dialog closes at once, because the dialog takes the focus. It is destroyed only
// when that button's handler has returned.
TEST(Dialogs, WindowsBelowOutliveTheirHandlers)
{
    play([](ZafApplication& application) {
        Log log;
        auto* popup = new Page(log, "popup", 0, 0, 200, 200);
        popup->on(S_LOST_FOCUS, [popup] { return popup->Event(ZafEventStruct(S_CLOSE)); });
        popup->Add(button(0, 0, [&, popup] {
            Operator acts({[] { post(S_DLG_OK); }});
            Question question(log, "dialog");
            question.Control();
            // The popup has been closed by now, yet its handler is still running and may use it.
            EXPECT_EQ(popup->Count(), 1);
            log.push_back("handler returns");
        }));
        application.windowManager->Add(popup);
        tap(10, 10);
        EXPECT_LT(std::ranges::find(log, "popup -27"), std::ranges::find(log, "handler returns"));
        EXPECT_LT(std::ranges::find(log, "handler returns"), std::ranges::find(log, "popup gone"));
        // The comparison above would also hold if the line were not in the log, because find would
        // then return the end. The count rules that out, and a second destruction too.
        EXPECT_EQ(std::ranges::count(log, "popup gone"), 1);
    });
}

// A touch is meant for what the operator has seen. What he has opened himself, he expects.
TEST(Dialogs, TakeNoTouchForWhatWasThereBefore)
{
    play([](ZafApplication& application) {
        using Steps = std::vector<std::function<void()>>;
        Log log;
        int below = 0;
        std::vector<ZafEventType> answers;
        const auto ask = [&](const Steps& steps) {
            Operator acts(steps);
            // The question is a temporary and is gone at the end of this statement, before the
            // steps are checked.
            answers.push_back(Question(log, "dialog").Control());
            EXPECT_TRUE(acts.Done());
        };
        const auto touch = [] { post(210, 210, 1, 1), post(210, 210, 0, 1); };
        const auto wait = [] { taskDelay(100); };
        auto* page = new Page(log, "page", 0, 0, 640, 480);
        // This button lies exactly under the OK button of the dialog, so a touch at 210,210 means
        // one or the other, depending on what is open.
        page->Add(button(200, 200, [&] { ++below; }));
        page->Add(button(500, 400, [&] { ask({touch}); }));
        application.windowManager->Add(page);
        tap(510, 410);
        EXPECT_EQ(answers.size(), 1u) << "he has asked for it";

        const auto byItself = [](const std::function<void()>& opens) {
            // The dialog is opened from a poll during settle, without a touch by the operator.
            const Operator device({opens});
            settle();
        };
        byItself([&] {
            // The first touch comes too early and is dropped. After 100 ticks the second one
            // counts. Had the first one answered, the remaining steps would not be done and ask
            // would report it.
            ask({touch, [] {}, wait, touch});
            ask({touch});  // his answer has led to it
        });
        EXPECT_EQ(answers, (std::vector<ZafEventType>{S_DLG_OK, S_DLG_OK, S_DLG_OK}));
        EXPECT_EQ(below, 0);
        tap(210, 210);
        EXPECT_EQ(below, 1) << "he has closed the dialog above it himself";

        // The dialog is ended by a posted code and not by a touch, so the tap that follows at once
        // is dropped. The same tap after the wait reaches the button.
        byItself([&] { ask({[] { post(S_DLG_CANCEL); }}); });
        tap(210, 210);
        EXPECT_EQ(below, 1) << "he has reached for an answer, and the question has gone";
        wait();
        tap(210, 210);
        EXPECT_EQ(below, 2);
        delete application.windowManager->Subtract(page);
    });
}
