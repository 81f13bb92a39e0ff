/*
 * Checks binary, counting and mutex semaphores in simulated time: how they count, whom they serve
 * first, how ownership and priority pass between tasks, and which handles are refused. Waiting
 * tasks add letters to a trace in the order in which they get through. The calls to settle and
 * taskDelay between the steps matter, because they put each task into its wait before the next one
 * acts.
 */
#include "tests/platform/kernel/run.h"

#include <gtest/gtest.h>

TEST(KernelSemaphore, CountsAndServesInOrder)
{
    simulate([] {
        const SEM_ID binary = semBCreate(SEM_Q_FIFO, SEM_EMPTY);
        const SEM_ID counting = semCCreate(SEM_Q_FIFO, 1);
        // A binary semaphore holds one give at most, so three gives allow one take. The counting
        // one starts at 1 and reaches 4.
        for (int i = 0; i < 3; ++i) {
            semGive(binary);
            semGive(counting);
        }
        int taken[2] = {};
        while (semTake(binary, NO_WAIT) == OK)
            ++taken[0];
        while (semTake(counting, NO_WAIT) == OK)
            ++taken[1];
        EXPECT_EQ(errno, KERNEL_UNAVAILABLE);
        EXPECT_EQ(taken[0], 1);
        EXPECT_EQ(taken[1], 4);

        for (const int options : {SEM_Q_FIFO, SEM_Q_PRIORITY}) {
            std::string trace;
            const SEM_ID gate = semCCreate(options, 0);
            for (const int priority : {102, 101, 103, 101}) {
                // The letter is the priority less 100, captured by value because the loop's
                // variable changes: 102 gives '2'.
                start("waiter", priority, [&, letter = static_cast<char>('0' + priority - 100)] {
                    semTake(gate, WAIT_FOREVER);
                    trace += letter;
                });
                // Each waiter must be in the queue before the next starts, or the order of arrival
                // wouldn't be known.
                kernel::settle();
            }
            for (int i = 0; i < 4; ++i) {
                semGive(gate);
                // Lets the woken task write its letter before the next give wakes another.
                kernel::settle();
            }
            // First come, first served repeats the order of starting. By priority, the two at 101
            // go first, then 102 and 103.
            EXPECT_EQ(trace, options == SEM_Q_FIFO ? "2131" : "1123");
        }
    });
}

// A long holder lets others in: the first give hands the mutex over, so the second fails, and the take waits for it.
TEST(KernelSemaphore, AMutexIsHandedToTheWaiter)
{
    std::string trace;
    simulate([&] {
        const SEM_ID model = semMCreate(SEM_Q_PRIORITY | SEM_DELETE_SAFE);
        EXPECT_EQ(semTake(model, WAIT_FOREVER), OK);
        // The owner may take the mutex again without waiting, and has to give it back as often as
        // it took it.
        EXPECT_EQ(semTake(model, WAIT_FOREVER), OK);
        start("stranger", 100, [&] {
            EXPECT_EQ(semGive(model), ERROR);
            EXPECT_EQ(errno, KERNEL_NOT_OWNER);
            EXPECT_EQ(semTake(model, 3), ERROR);
            EXPECT_EQ(errno, KERNEL_TIMEOUT);
            EXPECT_EQ(ticksPassed(), 3);
            EXPECT_EQ(semTake(model, WAIT_FOREVER), OK);
            trace += 'b';
            taskDelay(2);
            trace += 'c';
            semGive(model);
        });
        // By tick 5 the stranger's first take has timed out and its second one is waiting.
        taskDelay(5);
        EXPECT_EQ(semGive(model), OK);
        EXPECT_EQ(semTake(model, NO_WAIT), OK);  // still its own
        EXPECT_EQ(semGive(model), OK);
        // The gives now equal the takes, three each, so the mutex passes to the stranger at this
        // moment, even though that task hasn't run yet.
        EXPECT_EQ(semGive(model), OK);
        trace += 'a';
        EXPECT_EQ(semGive(model), ERROR);
        // This wait ends only when the stranger gives the mutex back after 'c', so 'd' comes last.
        EXPECT_EQ(semTake(model, WAIT_FOREVER), OK);
        trace += 'd';
    });
    EXPECT_EQ(trace, "abcd");
}

TEST(KernelSemaphore, WaitersLendTheirPriorityAlongTheChain)
{
    std::string trace;
    simulate([&] {
        const SEM_ID first = semMCreate(SEM_Q_PRIORITY);
        const SEM_ID second = semMCreate(SEM_Q_PRIORITY);
        start("low", 200, [&] {
            semTake(first, WAIT_FOREVER);
            // Keeps the first mutex over a tick, so that the others can line up behind it: "high"
            // waits for "middle", which waits for "low".
            taskDelay(1);
            // The 50 of "high" reaches "low" through "middle", so "low" runs before "other" at
            // 100, although both wake on the same tick. If only the direct waiter counted, "low"
            // would have 150 and 'd' would come first.
            trace += 'a';
            semGive(first);
            // With the mutex given back the loan is over, and at 200 this task waits until all the
            // others are done.
            trace += 'e';
        });
        kernel::settle();
        start("middle", 150, [&] {
            semTake(second, WAIT_FOREVER);
            semTake(first, WAIT_FOREVER);
            trace += 'b';
            semGive(first);
            semGive(second);
        });
        kernel::settle();
        start("high", 50, [&] {
            semTake(second, WAIT_FOREVER);
            trace += 'c';
            int priority = 0;
            taskPriorityGet(taskNameToId("low"), &priority);
            EXPECT_EQ(priority, 200);  // what was set
        });
        start("other", 100, [&] {
            taskDelay(1);
            trace += 'd';
        });
        taskDelay(2);
    });
    EXPECT_EQ(trace, "abcde");
}

TEST(KernelSemaphore, DeletedAndForeignHandlesAreRefused)
{
    simulate([] {
        int local = 0;
        const SEM_ID deleted = semBCreate(SEM_Q_FIFO, SEM_EMPTY);
        start("waiter", 100, [&] {
            EXPECT_EQ(semTake(deleted, WAIT_FOREVER), ERROR);
            EXPECT_EQ(errno, KERNEL_DELETED);
        });
        kernel::settle();
        EXPECT_EQ(semDelete(deleted), OK);
        // Made right after the deletion, so the old handle is tried while a newer semaphore
        // exists. It must not be taken for that one.
        const SEM_ID newer = semBCreate(SEM_Q_FIFO, SEM_FULL);
        const auto* const queue = msgQCreate(1, 1, MSG_Q_FIFO);
        // Tries null, a deleted semaphore, the address of a plain int and a live object of another
        // kind. None of them may pass as a semaphore or a timer.
        for (const void* id : {static_cast<const void*>(nullptr), static_cast<const void*>(deleted),
                               static_cast<const void*>(&local), static_cast<const void*>(queue)}) {
            const auto semaphore = static_cast<SEM_ID>(const_cast<void*>(id));
            // Cleared so that the error seen below must come from this round's take.
            errno = 0;
            EXPECT_EQ(semTake(semaphore, WAIT_FOREVER), ERROR);
            EXPECT_EQ(errno, KERNEL_NO_OBJECT);
            EXPECT_EQ(semGive(semaphore), ERROR);
            EXPECT_EQ(semDelete(semaphore), ERROR);
            const auto timer = static_cast<WDOG_ID>(const_cast<void*>(id));
            EXPECT_EQ(wdStart(
                          timer, 1, +[](Arg) { return 0; }, 0),
                      ERROR);
            EXPECT_EQ(wdCancel(timer), ERROR);
            EXPECT_EQ(wdDelete(timer), ERROR);
            // For the queue calls this handle is a good one: the receive would wait forever and
            // the delete would succeed.
            if (id == queue)
                continue;
            const auto other = static_cast<MSG_Q_ID>(const_cast<void*>(id));
            EXPECT_EQ(msgQSend(other, "", 0, NO_WAIT, MSG_PRI_NORMAL), ERROR);
            EXPECT_EQ(msgQReceive(other, nullptr, 0, WAIT_FOREVER), ERROR);
            EXPECT_EQ(msgQNumMsgs(other), ERROR);
            EXPECT_EQ(msgQDelete(other), ERROR);
        }
        // Still full, so no take through the old handle got at it.
        EXPECT_EQ(semTake(newer, NO_WAIT), OK);
        EXPECT_EQ(taskDelete(99), ERROR);
        EXPECT_EQ(taskResume(99), ERROR);
        EXPECT_EQ(eventSend(99, 1), ERROR);
        // An unknown task has an empty name, not a null pointer.
        EXPECT_STREQ(taskName(99), "");
    });
}

TEST(KernelSemaphore, AnEndedOwnerLeavesItToTheNext)
{
    simulate([] {
        // Without SEM_DELETE_SAFE the owner can be ended while it holds the mutex.
        const SEM_ID mutex = semMCreate(SEM_Q_FIFO);
        const int owner = start("owner", 100, [&] {
            semTake(mutex, WAIT_FOREVER);
            taskDelay(1000);
        });
        kernel::settle();
        bool has = false;
        start("next", 100, [&] { has = semTake(mutex, WAIT_FOREVER) == OK; });
        kernel::settle();
        // The owner would have slept for 1000 ticks and never gives the mutex itself, so the next
        // task can get it only through this deletion.
        taskDelete(owner);
        kernel::settle();
        EXPECT_TRUE(has);
    });
}
