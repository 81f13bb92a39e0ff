/*
 * Runs ten tasks that pick random kernel calls and checks that a seed decides the whole run. The
 * tasks draw from one generator and write to one trace, so a change in the order in which they run
 * changes both the later draws and the text. Each seed is run twice and the two traces must be
 * equal. Counters that live on the tasks' stacks show besides that the mutex has one holder at a
 * time and that no stack is left over.
 */
#include "tests/platform/kernel/run.h"
#include "tests/setting.h"

#include <array>
#include <cstdlib>
#include <gtest/gtest.h>
#include <random>

namespace {

// Ten tasks that do to themselves and to each other whatever the kernel allows, as one seed says.
class RandomTasks {
public:
    explicit RandomTasks(unsigned seed) : chance(seed) {}

    std::string run()
    {
        EXPECT_EQ(simulate([this] {
                      for (int who = 0; who < count; ++who)
                          spawn(who);
                      // The run lasts 25 rounds of 20 ticks. The resume is needed because a task
                      // that suspended another may itself be ended before it wakes it again.
                      for (int round = 0; round < 25; ++round) {
                          taskDelay(20);
                          for (const int task : tasks)
                              taskResume(task);
                      }
                  }),
                  OK);
        EXPECT_EQ(alive, 0);  // all stacks were cleared, whatever ended their tasks
        semDelete(safe);
        semDelete(plain);
        semDelete(gate);
        msgQDelete(queue);
        return trace;
    }

private:
    // Counts the objects alive at the moment. The number comes back to zero only if the stack of
    // each task that held one was unwound.
    struct Count {
        explicit Count(int& which) : number(which) { ++number; }
        ~Count() { --number; }
        int& number;
    };

    // Both ends are included: upTo(3) gives 0 to 3. Each call uses up one draw of the shared
    // generator, so an added or removed call changes the rest of the run.
    int upTo(int most) { return static_cast<int>(chance() % static_cast<unsigned>(most + 1)); }

    // Writes the tick, the letter and a number, such as "12s3 " for tick 12, a message sent, task
    // 3.
    void note(int who, char what) { trace += std::to_string(tickGet()) + what + std::to_string(who) + ' '; }

    void spawn(int who)
    {
        // Four priorities, 100 to 103, are shared by ten tasks, so there are both equals and
        // rivals.
        tasks[static_cast<std::size_t>(who)] = start("random", 100 + who % 4, [this, who] {
            const Count living(alive);
            for (;;)
                act(who, upTo(count - 1));
        });
    }

    void holdMutex(int who)
    {
        if (semTake(safe, upTo(8)) != OK)
            return;
        {
            const Count holding(holders);
            EXPECT_EQ(holders, 1);
            taskDelay(upTo(2));  // it can't be ended here
            note(who, 'm');
        }
        EXPECT_EQ(semGive(safe), OK);
    }

    void replace(int who)
    {
        const int task = tasks[static_cast<std::size_t>(who)];
        // Other tasks may run while the delete waits for its target to let go of the mutex. The
        // slot is compared again so that a task put there meanwhile isn't overwritten and lost
        // from the list.
        if (taskDelete(task) == OK && tasks[static_cast<std::size_t>(who)] == task)
            spawn(who);
    }

    void act(int who, int other)
    {
        const int task = tasks[static_cast<std::size_t>(other)];
        int message = who;
        u32 events = 0;
        switch (upTo(14)) {
        case 0:
            taskDelay(upTo(4));
            break;
        case 1:
            note(who, msgQSend(queue, &message, 4, upTo(3), MSG_PRI_NORMAL) == OK ? 's' : 'S');
            break;
        case 2:
            note(msgQReceive(queue, &message, 4, upTo(3)) == 4 ? message : who, 'r');
            // A received message names its sender, so the trace also records whose message came.
            // If none came, the receiver notes itself.
            break;
        case 3:
            holdMutex(who);
            break;
        case 4:
            // The interrupt may come after its task was ended, so it takes its values by copy and
            // nothing from the stack.
            kernel::interrupt(
                [this, who] {
                    note(who, 'i');
                    semGive(gate);
                },
                upTo(3));
            break;
        case 5:
            taskPrioritySet(task, 100 + upTo(9));
            break;
        case 6:
            // A task that ended itself here couldn't go on to spawn its successor.
            if (other != who)
                replace(other);
            break;
        case 7:
            if (other != who)
                taskSuspend(task);
            taskDelay(1);
            taskResume(task);
            break;
        case 8:
            taskRestart(task);
            break;
        case 9:
            semTake(plain, 5);
            break;
        case 10:
            semGive(plain);
            break;
        case 11:
            note(who, semTake(gate, 3) == OK ? 'g' : 'G');
            break;
        case 12:
            // The receiver may become ready at once but can't run before the unlock.
            taskLock();
            eventSend(task, 1u << upTo(3));
            taskUnlock();
            break;
        case 13:
            eventReceive(static_cast<u32>(upTo(15)), EVENTS_ANY, 3, &events);
            // Shows the bits that were received, or 0 if the wait ran out.
            note(static_cast<int>(events), 'e');
            break;
        case 14: {
            const TaskKeep keep;
            taskDelay(1);
            break;
        }
        }
    }

    static constexpr int count = 10;
    std::mt19937 chance;
    std::string trace;
    std::array<int, count> tasks{};
    int alive = 0;
    int holders = 0;
    // The queue and semaphores are made before the run begins and deleted by run() after it has
    // ended, when no task can be using them.
    const MSG_Q_ID queue = msgQCreate(3, 4, MSG_Q_FIFO);
    const SEM_ID safe = semMCreate(SEM_Q_PRIORITY | SEM_DELETE_SAFE);
    const SEM_ID plain = semMCreate(SEM_Q_FIFO);
    const SEM_ID gate = semBCreate(SEM_Q_FIFO, SEM_EMPTY);
};

}  // namespace

TEST(KernelRandom, TheSameSeedGivesTheSameRun)
{
    kernel::serve({.print = [](int, std::string_view) {}});  // many end with a mutex
    std::string last;
    for (const unsigned seed : seedsOf(12)) {
        SCOPED_TRACE("SEED=" + std::to_string(seed) + " repeats it");
        const std::string trace = RandomTasks(seed).run();
        // A long trace makes sure that the comparison below isn't one of two runs that did
        // nothing.
        EXPECT_GT(trace.size(), 1000u);
        EXPECT_EQ(trace, RandomTasks(seed).run());
        // The exchange hands back the previous seed's trace and keeps this one, so neighbouring
        // seeds must differ. The first is compared with an empty text.
        EXPECT_NE(trace, std::exchange(last, trace));
    }
}
