/*
 * Checks how tasks are scheduled, spawned, deleted, restarted and reported. Each test runs a scene
 * in simulate, and most of them let the tasks append letters to a trace, so that the final string
 * gives the exact order of events. A Mark adds its letter when it is destroyed, which shows when a
 * stack or a job is released. kernel::settle lets the other tasks run until they wait, before the
 * scene looks at them.
 */
#include "tests/platform/kernel/run.h"

#include <gtest/gtest.h>

TEST(KernelTask, TheBestRunsAndEqualsKeepTheirOrder)
{
    std::string trace;
    simulate([&] {
        // Puts the scene itself on the level of the "equal" tasks; a lower number is a better
        // priority.
        taskPrioritySet(0, 100);
        start("better", 50, [&] { trace += 'a'; });  // before taskSpawn returns
        start("equal", 100, [&] { trace += 'c'; });
        start("lower", 150, [&] { trace += 'e'; });
        start("equal", 100, [&] { trace += 'd'; });
        trace += 'b';
        taskDelay(0);  // better and equal ones only
        trace += '.';
        kernel::settle();

        // One that lost the processor to a better one stays first among its equals.
        const SEM_ID gate = semBCreate(SEM_Q_FIFO, SEM_EMPTY);
        // Waits at the gate first, so the semGive below interrupts its giver between '1' and '3'.
        // The giver then goes on before '4', although that task was ready all the while.
        start("better", 50, [&] {
            semTake(gate, WAIT_FOREVER);
            trace += '2';
        });
        start("equal", 100, [&] {
            trace += '1';
            semGive(gate);
            trace += '3';
        });
        start("equal", 100, [&] { trace += '4'; });
        kernel::settle();

        // A lock holds back even better ones, until the last unlock.
        taskLock();
        taskLock();
        start("better", 50, [&] { trace += 'y'; });
        taskUnlock();
        // Comes before 'y' because one of the two locks still stands. The second unlock lets the
        // better task run before it returns, so 'z' is last.
        trace += 'x';
        taskUnlock();
        trace += 'z';
    });
    EXPECT_EQ(trace, "abcd.e1234xyz");
}

TEST(KernelTask, ArgumentsHaveTheTypesOfTheParameters)
{
    struct Panel {
        int value = 0;
        static void set(Panel* panel, u8 value, bool doubled, int missing)
        {
            panel->value = (doubled ? 2 * value : value) + missing;
        }
    } panel;
    simulate([&] {
        // 0x121 is cut to 0x21 for the u8, 7 becomes true and the missing int becomes 0, which
        // makes 2 * 0x21 = 0x42. At priority 0 the task has finished when taskSpawn returns.
        taskSpawn("set", 0, 0, 1000, &Panel::set, &panel, 0x121, 7);
        EXPECT_EQ(panel.value, 0x42);
        // Priorities end at 255.
        EXPECT_EQ(taskSpawn("none", 256, 0, 1000, &Panel::set), ERROR);
        EXPECT_EQ(taskSpawn("none", 1, 0, 1000, static_cast<void (*)()>(nullptr)), ERROR);
    });
}

TEST(KernelTask, TakesItsJobWithIt)
{
    std::string trace;
    const auto job = [&](char letter) {
        // The shared pointer lets the job be copied and still writes its letter just once, when
        // the last copy goes.
        return [&trace, mark = std::make_shared<Mark>(trace, letter)] { trace += '!'; };
    };
    simulate([&] {
        taskPrioritySet(0, 100);
        // A refused job is released at once, which gives the 'a'. The one that runs gives "!b",
        // the one deleted before its first step gives 'c', and the last gives 'd' when the scene
        // ends.
        EXPECT_EQ(taskSpawnJob("none", 256, 1000, job('a')), ERROR);
        taskSpawnJob("runs", 50, 1000, job('b'));
        taskDelete(taskSpawnJob("never runs", 150, 1000, job('c')));
        trace += '.';
        taskSpawnJob("never runs", 150, 1000, job('d'));
    });
    EXPECT_EQ(trace, "a!bc.d");
}

TEST(KernelTask, IsDeletedInEachKindOfWait)
{
    struct Case {
        const char* name;
        std::function<void()> wait;
    };
    // Static so that the waits below can be written before the scene creates these objects; they
    // read them only when they run.
    static SEM_ID empty;
    static MSG_Q_ID queue, full;
    const Case cases[] = {
        {"semaphore", [] { semTake(empty, WAIT_FOREVER); }},
        {"time-out", [] { semTake(empty, 1000); }},
        {"message", [] { msgQReceive(queue, nullptr, 0, WAIT_FOREVER); }},
        {"room", [] { msgQSend(full, "x", 1, WAIT_FOREVER, MSG_PRI_NORMAL); }},
        {"events", [] { eventReceive(1, EVENTS_ANY, WAIT_FOREVER, nullptr); }},
        {"delay", [] { taskDelay(1000); }},
        {"suspended", [] { taskSuspend(0); }},
        {"deletion", [] { taskDelete(taskNameToId("keeper")); }},
        {"dead", [] { throw std::runtime_error("as intended"); }},
    };
    simulate([&] {
        empty = semBCreate(SEM_Q_FIFO, SEM_EMPTY);
        queue = msgQCreate(1, 1, MSG_Q_FIFO);
        full = msgQCreate(1, 1, MSG_Q_FIFO);
        // Fills the only place in the queue, so that the next sender has to wait.
        msgQSend(full, "x", 1, NO_WAIT, MSG_PRI_NORMAL);
        // Can't be deleted for 10 ticks, so whoever tries has to wait. No tick passes during the
        // cases, so it is still there when "deletion" needs it.
        start("keeper", 90, [&] {
            const TaskKeep keep;
            taskDelay(10);
        });
        for (const Case& one : cases) {
            std::string trace;
            const int task = start(one.name, 100, [&] {
                // Its 'd' proves that deletion unwinds the stack, while a '!' would mean that the
                // wait had returned.
                const Mark onStack{trace, 'd'};
                one.wait();
                trace += '!';
            });
            kernel::settle();
            // Holds for "dead" too: a task that ended by an exception keeps its id until it is
            // deleted.
            EXPECT_EQ(taskIdVerify(task), OK) << one.name;
            EXPECT_EQ(taskDelete(task), OK);
            EXPECT_EQ(trace, "d") << one.name;
            EXPECT_EQ(taskIdVerify(task), ERROR);
            EXPECT_EQ(taskNameToId(one.name), ERROR);
            EXPECT_EQ(ticksPassed(), 0);
        }
        const int unborn = start("unborn", 100, [] { ADD_FAILURE() << "it was deleted before it ran"; });
        EXPECT_EQ(taskDelete(unborn), OK);
    });
}

TEST(KernelTask, KeepsWhatMustNotBeCutShort)
{
    std::string trace;
    simulate([&] {
        const SEM_ID safe = semMCreate(SEM_Q_PRIORITY | SEM_DELETE_SAFE);
        const int owner = start("owner", 100, [&] {
            semTake(safe, WAIT_FOREVER);
            // Deletion comes during this delay and has to wait 5 ticks, until the semaphore is
            // given back.
            taskDelay(5);
            trace += 'a';
            semGive(safe);  // lets nobody end it yet
            trace += 'b';
            // The deletion takes hold in this wait, so 'b' is still written and '!' is not.
            taskDelay(1);
            trace += '!';
        });
        kernel::settle();
        taskDelete(owner);
        EXPECT_EQ(trace, "ab");
        EXPECT_EQ(ticksPassed(), 5);

        struct Closing {
            ~Closing()
            {
                // Holds off a deletion that comes while the destructor waits, so 'c' is still
                // written. The task ends at its next wait, the taskDelay(0) after the block.
                const TaskKeep keep;
                taskDelay(5);
                trace += 'c';
            }
            std::string& trace;
        };
        const int closing = start("closing", 100, [&] {
            {
                const Closing file{trace};
            }
            taskDelay(0);
            trace += '!';
        });
        kernel::settle();
        taskDelete(closing);
        EXPECT_EQ(trace, "abc");
    });
}

TEST(KernelTask, RestartsWithWhatItHad)
{
    std::string trace;
    simulate([&] {
        const SEM_ID mutex = semMCreate(SEM_Q_PRIORITY);
        static int lives;
        // A static keeps its value when the test is repeated in one process.
        lives = 0;
        const int task = start("again", 100, [&] {
            const Mark onStack{trace, '.'};
            // Counts the lives: 'a', 'b', 'c'. The Mark adds a '.' at the end of each, also when a
            // restart cuts it short.
            trace += static_cast<char>('a' + lives++);
            if (lives == 1) {
                semTake(mutex, WAIT_FOREVER);
                taskRestart(0);
            }
            // The first life took the mutex and the second gives it back, so the third has nothing
            // to give and gets ERROR.
            EXPECT_EQ(semGive(mutex), lives == 2 ? OK : ERROR);  // still taken in its second life
            u32 events = 0;
            eventReceive(4, EVENTS_ANY, WAIT_FOREVER, &events);
            trace += static_cast<char>('0' + events);
        });
        kernel::settle();
        EXPECT_EQ(trace, "a.b");
        EXPECT_EQ(taskRestart(task), OK);  // while it waits
        kernel::settle();
        taskSuspend(task);
        // Reaches the suspended task but doesn't let it run; the '4' (that is '0' + 4) appears
        // only after taskResume.
        eventSend(task, 4);
        kernel::settle();
        EXPECT_EQ(trace, "a.b.c");
        taskResume(task);
        kernel::settle();
        EXPECT_EQ(trace, "a.b.c4.");
        EXPECT_EQ(taskIdVerify(task), ERROR);
    });
}

TEST(KernelTask, ShowsWhereItStands)
{
    simulate([] {
        const SEM_ID gate = semBCreate(SEM_Q_FIFO, SEM_EMPTY);
        const int task = start("seen", 100, [&] {
            semTake(gate, WAIT_FOREVER);
            taskDelay(5);
            throw 1;
        });
        // Settles first, so that the text describes a task that has come to rest.
        const auto status = [&] {
            char text[12];
            kernel::settle();
            taskStatusString(task, text);
            return std::string(text);
        };
        EXPECT_EQ(status(), "PEND");
        taskSuspend(task);
        EXPECT_EQ(status(), "PEND+S");
        semGive(gate);  // reaches it all the same
        // The semaphore is taken and the wait is over, so only the suspension is left.
        EXPECT_EQ(status(), "SUSPEND");
        taskResume(task);
        EXPECT_EQ(status(), "DELAY");

        TASK_DESC info;
        EXPECT_EQ(taskInfoGet(task, &info), OK);
        EXPECT_EQ(info.name, "seen");
        EXPECT_EQ(info.status, TASK_DELAYED);
        EXPECT_EQ(info.stackSize, 10000);
        EXPECT_GT(info.stackMargin, 5000);
        EXPECT_LT(info.stackMargin, 10000);

        taskDelay(5);
        EXPECT_EQ(status(), "DEAD");
        int ids[4];
        // The caller and the dead task, which stays listed.
        EXPECT_EQ(taskIdListGet(ids, 4), 2);
        EXPECT_EQ(ids[1], task);
        taskHostSet(3);  // another host of the LAN has tasks of its own
        EXPECT_EQ(taskIdListGet(ids, 4), 1);
        EXPECT_EQ(taskNameToId("seen"), ERROR);
    });
}
