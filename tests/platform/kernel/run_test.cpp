/*
 * Checks how a run starts, is reached from host threads and ends, and that a memory partition
 * keeps its contents. A run ends when its first task returns, when something calls stop, or when
 * nothing can happen any more, and the result of kernel::run tells which. Marks on the tasks'
 * stacks add their letters as the stacks are cleared, so the trace shows the order of the ending.
 * Kernel objects made outside a run are still usable after it.
 */
#include "tests/platform/kernel/run.h"

#include <gtest/gtest.h>

namespace {

std::string printed;

void collect()
{
    kernel::serve({.print = [](int, std::string_view text) { printed += text; }});
}

}  // namespace

TEST(KernelRun, EndsTheNewestFirst)
{
    // The second life must behave just like the first, with nothing left over from the run before.
    for (int life = 0; life < 2; ++life) {
        std::string trace;
        int lives = 0;
        const SEM_ID mutex = semMCreate(SEM_DELETE_SAFE);
        // The oldest task is cleared last, hence 'c'. The waiter is the newest of the three with a
        // mark and gives 'a'.
        start("early", 100, [&] {  // spawned before the run
            const Mark onStack{trace, 'c'};
            taskDelay(1000);
        });
        const int result = kernel::run({.simulated = true}, [&] {
            start("owner", 100, [&] {
                const Mark onStack{trace, 'b'};
                semTake(mutex, WAIT_FOREVER);
                // It stops while it holds the mutex, so only the end of the run can free it.
                taskSuspend(0);
            });
            start("waiter", 100, [&] {
                const Mark onStack{trace, 'a'};
                semTake(mutex, WAIT_FOREVER);
            });
            // At 200 it stands behind the first task's 150 and never gets its turn before the
            // stop, so its body must not run.
            start("unborn", 200, [&] { trace += '!'; });
            start("again", 100, [&] {
                // Adds nothing at its first start. A second start would leave a '!' in the trace.
                trace += lives++ ? "!" : "";
                taskDelay(1000);
            });
            start("restarts", 100, [&] {
                struct Last {
                    ~Last() { taskRestart(taskNameToId("again")); }  // nobody begins anew any more
                } last;
                taskDelay(1000);
            });
            taskDelay(0);
            // Being behind the tasks at 100 lets them all reach their waits before the first task
            // goes on.
            taskPrioritySet(0, 150);
            EXPECT_EQ(ticksPassed(), 0);
            start("resets", 100, [&] {
                // The call doesn't come back, and the first task gets no further either, so the
                // result is 7 and not 1.
                kernel::stop(7);
                trace += '!';
            });
            taskDelay(0);
            trace += '!';
            return 1;
        });
        EXPECT_EQ(result, 7);
        EXPECT_EQ(trace, "abc");
        EXPECT_EQ(semTake(mutex, NO_WAIT), OK);  // given back
        EXPECT_EQ(semDelete(mutex), OK);
    }
}

// Host threads give semaphores and send messages: each handler comes in between two tasks, in order.
TEST(KernelRun, HostThreadsReachTasksByInterrupts)
{
    constexpr int threads = 4;
    constexpr int rounds = 500;
    for (const bool simulated : {true, false}) {
        int received[threads] = {};
        int sum = 0;
        const int result = kernel::run({.simulated = simulated}, [&] {
            // There is room for all 2000 messages, so a send that may not wait can't fail for a
            // full queue however far the receiver falls behind.
            const MSG_Q_ID queue = msgQCreate(threads * rounds, 8, MSG_Q_FIFO);
            std::vector<std::thread> hosts;
            for (int host = 0; host < threads; ++host)
                hosts.push_back(kernel::hostThread([=] {
                    for (int i = 0; i < rounds; ++i)
                        kernel::interrupt([=] {
                            const int message[2] = {host, i};
                            msgQSend(queue, message, 8, NO_WAIT, MSG_PRI_NORMAL);
                        });
                }));
            for (int i = 0; i < 3; ++i)
                start("other", 50 + i, [&] {
                    while (taskDelay(0) == OK && sum < threads * rounds)
                        taskDelay(1);
                });
            for (; sum < threads * rounds; ++sum) {
                int message[2];
                msgQReceive(queue, message, 8, WAIT_FOREVER);
                // Messages of different hosts may mix, but those of one host must arrive as 0, 1,
                // 2 and so on, which its own counter checks.
                EXPECT_EQ(message[1], received[message[0]]++);
            }
            for (std::thread& host : hosts)
                host.join();

            // Not under a lock of interrupts, but under one of tasks.
            int count = 0;
            // The join makes sure that the interrupt has been asked for when this returns. Whether
            // its handler has run depends on the locks.
            const auto knock = [&] { std::thread([&] { kernel::interrupt([&] { ++count; }); }).join(); };
            const int key = intLock();
            knock();
            // A call into the kernel gives the waiting interrupt a chance to run. With interrupts
            // locked it must still wait, and intUnlock then lets it in at once.
            EXPECT_EQ(taskPrioritySet(0, 1), OK);
            EXPECT_EQ(count, 0);
            intUnlock(key);
            EXPECT_EQ(count, 1);
            taskLock();
            knock();
            EXPECT_EQ(taskPrioritySet(0, 1), OK);
            // A lock of tasks holds back other tasks but not interrupts, so the count rises before
            // taskUnlock.
            EXPECT_EQ(count, 2);
            taskUnlock();
            std::thread([] { kernel::stop(5); }).join();
            // The stop asked for by the host thread takes effect here at the latest, so the
            // failure below isn't reached.
            taskDelay(1);
            ADD_FAILURE() << "the run goes on";
            return 0;
        });
        EXPECT_EQ(result, 5);
        EXPECT_EQ(sum, threads * rounds);
    }
}

TEST(KernelRun, EndsWithAListWhenNothingCanHappen)
{
    collect();
    const SEM_ID gate = semBCreate(SEM_Q_FIFO, SEM_EMPTY);
    // The first case waits with no timer or task left that could wake it. The second stays ready
    // all the time, so simulated time never moves on. Both must end in ERROR once the patience of
    // 30 ms has run out.
    const std::function<int()> cases[] = {
        [&] { return semTake(gate, WAIT_FOREVER); },  // nobody gives it
        [&] {
            while (taskDelay(0) == OK) {  // time stands still
            }
            return 0;
        },
    };
    for (const auto& first : cases) {
        printed.clear();
        EXPECT_EQ(kernel::run({.simulated = true, .patienceMs = 30}, first), ERROR);
        EXPECT_NE(printed.find("tShell"), std::string::npos) << printed;
    }
}

TEST(KernelRunDeathTest, NamesATaskThatKeepsTheProcessor)
{
    // In this style the child process starts the test program afresh instead of going on from a
    // fork, which suits code that uses threads.
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    const auto spin = [] {
        kernel::run({.simulated = true, .patienceMs = 1000}, [] {  // a busy machine may start it late
            start("Command", 1, [] {
                // The volatile flag keeps the compiler from dropping the loop. It makes no kernel
                // call, so no other task can get its turn.
                for (volatile bool endless = true; endless;) {
                }
            });
            return taskDelay(1);
        });
    };
    EXPECT_DEATH(spin(), "task 'Command' keeps the processor");
}

TEST(KernelMemory, APartitionFindsItsOldContents)
{
    alignas(8) char memory[64] = {};
    for (int life = 0; life < 2; ++life) {
        const PART_ID partition = memPartCreate(memory, sizeof memory);
        auto* const first = static_cast<char*>(memPartAlloc(partition, 5));
        auto* const second = static_cast<char*>(memPartAlloc(partition, 16));
        EXPECT_EQ(first, memory);
        // The 5 bytes are rounded up to 8, and no header lies between the blocks. That leaves 64 -
        // 8 - 16 = 40 bytes, so 41 are refused and 40 just fit.
        EXPECT_EQ(second, memory + 8);
        // Creating a partition doesn't clear the memory: the byte is 0 in the first life and holds
        // the 1 written there in the second.
        EXPECT_EQ(second[15], life);
        second[15] = 1;
        MEM_PART_STATS stats;
        EXPECT_EQ(memPartInfoGet(partition, &stats), OK);
        EXPECT_EQ(stats.freeBytes, 40);
        EXPECT_EQ(memPartAlloc(partition, 41), nullptr);
        EXPECT_NE(memPartAlloc(partition, 40), nullptr);
    }
}
