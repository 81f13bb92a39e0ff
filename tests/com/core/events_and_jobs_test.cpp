#include "com/core/event_manager.h"
#include "com/core/phases.h"
#include "com/core/scheduler.h"
#include "tests/com/core/board_test.h"

namespace {

constexpr EGlobalEvent FIRST = EV_TICK, SECOND = EV_GPI;

// Writes down who was called with what.
struct Listener : CObject {
    explicit Listener(std::string& heard, char name) : text(heard), letter(name) {}
    void hear(Arg a, Arg, Arg)
    {
        text += letter;
        if (a != 0)
            text += static_cast<char>('0' + a);
        if (then)
            then();
    }

    std::string& text;
    char letter;
    std::function<void()> then;
};

class Events : public BoardTest {
protected:
    std::string heard;
    std::string take() { return std::exchange(heard, {}); }
};

TEST_F(Events, CallTheNewestFirstWhateverIsAddedAndRemovedMeanwhile)
{
    run([&] {
        CEventManager& events = *CEventManager::GetInstance();
        Listener a(heard, 'a'), b(heard, 'b'), c(heard, 'c'), other(heard, 'o');
        const auto call = [](Listener& listener) { return Callback(&listener, &Listener::hear); };
        for (Listener* listener : {&a, &b, &c})
            events.CallByEvent(FIRST, call(*listener));
        events.CallByEvent(SECOND, call(other));
        events.TriggerEvent(FIRST, 7);
        EXPECT_EQ(take(), "c7b7a7");

        // Who is removed before its turn is not called; who is added waits for the next event; nobody is called twice.
        c.then = [&] {
            events.DeleteFunction(FIRST, call(b));
            events.CallByEvent(FIRST, call(other));
            c.then = nullptr;
        };
        events.TriggerEvent(FIRST);
        EXPECT_EQ(take(), "ca");
        events.TriggerEvent(FIRST);
        EXPECT_EQ(take(), "oca");
        events.TriggerEvent(SECOND);
        EXPECT_EQ(take(), "o");
        CEventManager::DeleteInstance();
    });
}

// An event that raises itself ends after sixteen levels.
TEST_F(Events, EndWhenTheyRaiseThemselves)
{
    run([&] {
        CEventManager& events = *CEventManager::GetInstance();
        Listener a(heard, 'a');
        a.then = [&] { events.TriggerEvent(FIRST); };
        events.CallByEvent(FIRST, {&a, &Listener::hear});
        events.TriggerEvent(FIRST);
        EXPECT_EQ(take(), std::string(16, 'a'));
        CEventManager::DeleteInstance();
    });
}

class Jobs : public Events {
protected:
    // The body runs with a scheduler whose jobs get every tick.
    void runJobs(const std::function<void(CTickScheduler&)>& body)
    {
        run([&] {
            body(*CTickScheduler::GetInstance());
            CTickScheduler::DeleteInstance();
            CEventManager::DeleteInstance();
        });
    }
    void pass(int ticks)
    {
        for (; ticks > 0; --ticks) {
            taskDelay(1);
            heard += '.';
            CEventManager::GetInstance()->TriggerEvent(EV_TICK);
        }
    }
};

TEST_F(Jobs, RunOnTheirTick)
{
    runJobs([&](CTickScheduler& scheduler) {
        Listener a(heard, 'a'), b(heard, 'b'), c(heard, 'c');
        JobHandle blink = 0, later = 0;
        scheduler.ScheduleAfter(3, nullptr, {&a, &Listener::hear}, 5);
        scheduler.RunBlink(2, &blink, CTickScheduler::AT_ONCE, {&b, &Listener::hear});
        scheduler.RunBlink(4, &later, CTickScheduler::AFTER_PERIOD, {&c, &Listener::hear});
        pass(5);
        EXPECT_EQ(take(), ".b.b.a5.bc.");
        EXPECT_EQ(scheduler.StopBlink(&blink), OK);
        EXPECT_EQ(blink, 0);
        pass(3);
        EXPECT_EQ(take(), "...c");

        // A job that was held up catches up and keeps its phase.
        taskDelay(8);
        pass(3);
        EXPECT_EQ(take(), ".c.c.");
    });
}

TEST_F(Jobs, StartAndStopJobs)
{
    runJobs([&](CTickScheduler& scheduler) {
        Listener a(heard, 'a'), b(heard, 'b');
        JobHandle first = 0, second = 0;
        a.then = [&] {
            scheduler.StopBlink(&first);
            for (int i = 0; i < 40; ++i)  // more than there was room for
                scheduler.ScheduleAfter(0, &second, {&b, &Listener::hear});
        };
        scheduler.RunBlink(1, &first, CTickScheduler::AFTER_PERIOD, {&a, &Listener::hear});
        pass(2);
        EXPECT_EQ(take(), ".a" + std::string(40, 'b') + ".");

        // The number of a job that has ended stops no other one.
        JobHandle third = 0;
        scheduler.ScheduleAfter(1, &third, {&b, &Listener::hear});
        EXPECT_EQ(scheduler.StopBlink(&second), ERROR);
        pass(1);
        EXPECT_EQ(take(), ".b");

        static int sum = 0;
        scheduler.ScheduleAfter(
            1, nullptr, +[](Arg one, Arg two, Arg three) { sum = int(one + two + three); }, 1, 2, 3);
        pass(1);
        EXPECT_EQ(sum, 6);
    });
}

TEST_F(Events, PhasesArePrintedByName)
{
    run([&] {
        SetOperationPhase(OP_NORMAL);
        PrintOperationPhase(static_cast<EOpPhase>(19));
        EXPECT_EQ(operationPhase, 103);
        EXPECT_EQ(takeConsole(), "\n---operationPhase = 103, OP_NORMAL---\n"
                                 "\n---operationPhase = 19, (undefined in Main)---\n");
    });
}

}  // namespace
