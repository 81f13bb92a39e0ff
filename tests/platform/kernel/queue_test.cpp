/*
 * Checks message queues and task events in simulated time. The first task fills and drains a queue
 * of two places while helper tasks block on it, and settle lets each helper reach its wait before
 * the next check. For events, bits sent to a task pile up until a receive asks for them, and a
 * receive takes only the bits it asked for.
 */
#include "tests/platform/kernel/run.h"

#include <gtest/gtest.h>

TEST(KernelQueue, KeepsOrderLengthAndRoom)
{
    simulate([] {
        const MSG_Q_ID queue = msgQCreate(2, 4, MSG_Q_FIFO);
        char bytes[8] = "";
        EXPECT_EQ(msgQReceive(queue, bytes, 8, NO_WAIT), ERROR);
        EXPECT_EQ(errno, KERNEL_UNAVAILABLE);
        EXPECT_EQ(msgQReceive(queue, bytes, 8, 2), ERROR);
        EXPECT_EQ(errno, KERNEL_TIMEOUT);
        EXPECT_EQ(msgQSend(queue, "12345", 5, NO_WAIT, MSG_PRI_NORMAL), ERROR);
        EXPECT_EQ(errno, KERNEL_TOO_LONG);

        EXPECT_EQ(msgQSend(queue, "one", 3, NO_WAIT, MSG_PRI_NORMAL), OK);
        EXPECT_EQ(msgQSend(queue, "two.", 4, NO_WAIT, MSG_PRI_NORMAL), OK);
        EXPECT_EQ(msgQSend(queue, "x", 1, NO_WAIT, MSG_PRI_NORMAL), ERROR);
        EXPECT_EQ(errno, KERNEL_UNAVAILABLE);
        // Both places are taken, so this one waits. Its length is 3, so only "thr" is sent.
        start("sender", 100, [&] { EXPECT_EQ(msgQSend(queue, "three", 3, WAIT_FOREVER, MSG_PRI_NORMAL), OK); });
        kernel::settle();
        EXPECT_EQ(msgQNumMsgs(queue), 2);
        EXPECT_EQ(msgQReceive(queue, bytes, 8, NO_WAIT), 3);
        EXPECT_EQ(msgQNumMsgs(queue), 2);  // the sender's came in
        EXPECT_EQ(msgQReceive(queue, bytes, 2, NO_WAIT), 2);
        // Only two bytes of "two." fit. The third byte is still the 'e' of "one", which shows that
        // nothing is written past the given length, and the rest of the message is gone, as the
        // next receive brings "thr".
        EXPECT_EQ(std::string(bytes, 3), "twe");
        EXPECT_EQ(msgQReceive(queue, bytes, 8, NO_WAIT), 3);
        EXPECT_EQ(std::string(bytes, 3), "thr");

        start("receiver", 100, [&] {
            EXPECT_EQ(msgQReceive(queue, bytes, 8, WAIT_FOREVER), 2);
            EXPECT_EQ(std::string(bytes, 2), "go");
            EXPECT_EQ(msgQReceive(queue, bytes, 8, WAIT_FOREVER), ERROR);
            EXPECT_EQ(errno, KERNEL_DELETED);
        });
        kernel::settle();
        msgQSend(queue, "go", 2, NO_WAIT, MSG_PRI_NORMAL);
        // The message goes straight to the waiting receiver, so the queue is empty even before
        // that task has run.
        EXPECT_EQ(msgQNumMsgs(queue), 0);
        kernel::settle();
        // The receiver is in its second wait by now, and the deletion ends it with an error.
        EXPECT_EQ(msgQDelete(queue), OK);
        kernel::settle();
    });
}

TEST(KernelEvents, AreCollectedUntilReceived)
{
    simulate([] {
        u32 events = 0;
        const int task = taskIdSelf();
        eventSend(task, 1);
        eventSend(task, 2 | 8);
        // Bits 1, 2 and 8 are pending. Asking for all of 1 and 4 fails and takes nothing, so the
        // next call can still take the 1.
        EXPECT_EQ(eventReceive(1 | 4, EVENTS_ALL, NO_WAIT, &events), ERROR);
        EXPECT_EQ(eventReceive(1 | 4, EVENTS_ANY, NO_WAIT, &events), OK);
        EXPECT_EQ(events, 1u);
        start("sender", 100, [&] {
            eventSend(task, 4);
            taskDelay(3);
            eventSend(task, 1);
        });
        // The 1 was taken above, so this waits for both a new 4 and a new 1, which comes three
        // ticks later.
        EXPECT_EQ(eventReceive(1 | 4, EVENTS_ALL, WAIT_FOREVER, &events), OK);
        EXPECT_EQ(events, 5u);
        EXPECT_EQ(ticksPassed(), 3);
        EXPECT_EQ(eventReceive(1, EVENTS_ANY, 2, &events), ERROR);
        EXPECT_EQ(eventReceive(~0u, EVENTS_ANY, NO_WAIT, &events), OK);
        // 2 and 8 were never asked for and have stayed pending through all the receives before.
        EXPECT_EQ(events, 10u);
    });
}
