/*
 * Passes messages between tasks, and from interrupts, through queues of a fixed number of places.
 * A sender or receiver that has to wait leaves the address of its bytes and their length in its
 * own Task and sleeps in the queue's list; the other side then does the copying and ends the wait.
 * So a woken call has nothing left to do but to answer, and it must not touch the queue, which may
 * be deleted by then. Receivers wait only while no message is stored, senders only while all
 * places are taken.
 */
#include "platform/kernel/processor.h"

#include <cstring>
#include <new>

using kernel::fail;
using kernel::processor;
using kernel::Processor;
using kernel::Task;
using kernel::Wait;

MSG_Q_ID msgQCpRseID = nullptr;
MSG_Q_ID msgQRseCpID = nullptr;

namespace kernel {

namespace {

// A ring of places. A message for a waiting receiver goes straight into its buffer, and a place that gets free is
// filled from the first waiting sender, so nobody is overtaken.
struct Queue final : Object {
    static constexpr Type type = Type::Queue;

    Queue(unsigned givenPlaces, unsigned givenSize)
        : places(givenPlaces),
          size(givenSize),
          lengths(new unsigned[givenPlaces]),
          bytes(new char[std::size_t{givenPlaces} * givenSize])
    {
    }

    void push(const void* message, unsigned length)
    {
        // With 4 places, first at 3 and count at 2, the message goes to (3 + 2) % 4 = 1, and count
        // becomes 3. The caller makes sure that a place is free and that length is at most size.
        const unsigned place = (first + count++) % places;
        lengths[place] = length;
        copy(bytes.get() + std::size_t{place} * size, message, length);
    }

    unsigned pop(void* message, unsigned room)
    {
        const unsigned place = first;
        first = (first + 1) % places;
        --count;
        // A message of 10 bytes read with room for 4 gives 4; its place is free already, so the
        // other 6 are lost.
        const unsigned length = std::min(lengths[place], room);
        copy(message, bytes.get() + std::size_t{place} * size, length);
        return length;
    }

    static void copy(void* to, const void* from, unsigned length)
    {
        // A message may be empty and its address null, which memcpy doesn't allow even for 0
        // bytes.
        if (length > 0)
            std::memcpy(to, from, length);
    }

    unsigned places;
    unsigned size;
    std::unique_ptr<unsigned[]> lengths;
    std::unique_ptr<char[]> bytes;
    unsigned first = 0;
    unsigned count = 0;
    TaskList receivers{false};
    TaskList senders{false};
};

}  // namespace

}  // namespace kernel

using kernel::Queue;

MSG_Q_ID msgQCreate(int count, int size, int)
{
    Processor& cpu = processor();
    if (cpu.level > 0 || count <= 0 || size < 0) {
        // Set by hand, because fail answers an int and this call has to answer a pointer.
        errno = cpu.level > 0 ? KERNEL_AT_INTERRUPT : EINVAL;
        return nullptr;
    }
    try {
        return static_cast<MSG_Q_ID>(
            cpu.objects.add(std::make_unique<Queue>(static_cast<unsigned>(count), static_cast<unsigned>(size))));
    } catch (const std::bad_alloc&) {
        errno = ENOMEM;
        return nullptr;
    }
}

int msgQSend(MSG_Q_ID id, const void* bytes, unsigned length, int ticks, int)
{
    Processor& cpu = processor();
    auto* const queue = cpu.findToWait<Queue>(id, ticks);
    if (!queue)
        return ERROR;
    if (length > queue->size)
        return fail(KERNEL_TOO_LONG);
    if (Task* const receiver = queue->receivers.first()) {
        // The receiver left its room in length and finds there what it got: room 16 and a message
        // of 20 make 16. This has to be written before its wait ends, since msgQReceive answers
        // with it.
        receiver->length = std::min(length, receiver->length);
        Queue::copy(receiver->buffer, bytes, receiver->length);
        cpu.endWait(*receiver, 0);
        cpu.afterWaking();
        return OK;
    }
    if (queue->count < queue->places) {
        queue->push(bytes, length);
        return OK;
    }
    if (ticks == NO_WAIT)
        return fail(KERNEL_UNAVAILABLE);
    // An interrupt never comes this far: findToWait lets it in only with NO_WAIT, which has
    // returned above.
    Task& task = cpu.self();
    // Only the address is kept, so the caller's bytes must stay valid and unchanged until the wait
    // ends.
    task.buffer = const_cast<void*>(bytes);
    task.length = length;
    const int error = cpu.wait(Wait::Room, id, &queue->senders, ticks);
    return error ? fail(error) : OK;
}

int msgQReceive(MSG_Q_ID id, void* bytes, unsigned room, int ticks)
{
    Processor& cpu = processor();
    auto* const queue = cpu.findToWait<Queue>(id, ticks);
    if (!queue)
        return ERROR;
    if (queue->count > 0) {
        const unsigned length = queue->pop(bytes, room);
        if (Task* const sender = queue->senders.first()) {
            // The pop has just made the one free place that this push needs. The message goes
            // behind all stored ones, which keeps the order of sending.
            queue->push(sender->buffer, sender->length);
            cpu.endWait(*sender, 0);
            cpu.afterWaking();
        }
        return static_cast<int>(length);
    }
    if (ticks == NO_WAIT)
        return fail(KERNEL_UNAVAILABLE);
    Task& task = cpu.self();
    task.buffer = bytes;
    task.length = room;
    const int error = cpu.wait(Wait::Message, id, &queue->receivers, ticks);
    return error ? fail(error) : static_cast<int>(task.length);
}

int msgQNumMsgs(MSG_Q_ID id)
{
    const auto* const queue = processor().objects.find<Queue>(id);
    return queue ? static_cast<int>(queue->count) : fail(KERNEL_NO_OBJECT);
}

int msgQDelete(MSG_Q_ID id)
{
    Processor& cpu = processor();
    if (cpu.level > 0)
        return fail(KERNEL_AT_INTERRUPT);
    auto* const queue = cpu.objects.find<Queue>(id);
    if (!queue)
        return fail(KERNEL_NO_OBJECT);
    // The lists are part of the queue, so they have to be empty before it is removed. The loop
    // ends because endWait takes the task off its list.
    for (kernel::TaskList* waiters : {&queue->receivers, &queue->senders})
        while (Task* const waiter = waiters->first())
            cpu.endWait(*waiter, KERNEL_DELETED);
    cpu.objects.remove(id);
    cpu.afterWaking();
    return OK;
}
