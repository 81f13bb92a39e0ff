/*
 * Plays a protocol driver on serial port 2 and checks what passes between it and the line.
 * Requests go down through operate; bytes, faults and the question for more to send come back
 * through callback, which keeps them in the shared Driver and wakes the scene by a semaphore. The
 * first tests hold the other end of the line as a simulated cable, the last two as a pseudo
 * terminal of the machine. openPort has to come first, as it makes the Driver that callback and
 * operate use.
 */
#include "tests/platform/board/life.h"

#include "platform/board/serial.h"

#include <fcntl.h>
#include <fstream>
#include <pty.h>
#include <unistd.h>

namespace {

// What a protocol driver does with its port.
struct Driver {
    std::string toSend, received;
    std::vector<int> events;
    // Both start empty, so a take waits for the event. The first is given when the last part of a
    // message has been handed over, the second on events other than the question for bytes.
    SEM_ID sent = semBCreate(SEM_Q_FIFO, SEM_EMPTY), news = semBCreate(SEM_Q_FIFO, SEM_EMPTY);
    bool isInCall = false;
};
// The callback is a plain function that gets nothing but the event, so it finds its driver here.
Driver* driver = nullptr;

int callback(DevDrvrParam* event)
{
    EXPECT_TRUE(kernel::atInterrupt());
    EXPECT_FALSE(driver->isInCall) << "from inside ObjIoctl";
    driver->events.push_back(event->code);
    // The event is question and answer in one: its length comes in as the room there is and goes
    // out as the bytes filled in. While more is set the board asks again, so a long message leaves
    // in parts.
    if (event->code == serial::NEXT_BYTES) {
        event->code = serial::SEND;
        event->length = int(driver->toSend.copy(reinterpret_cast<char*>(event->data), event->length));
        driver->toSend.erase(0, event->length);
        event->more = !driver->toSend.empty();
        if (!event->more)
            semGive(driver->sent);
        return 0;
    }
    if (event->code == serial::BYTES_RECEIVED)
        driver->received.append(reinterpret_cast<char*>(event->data), event->length);
    semGive(driver->news);
    return 0;
}

void operate(int code, int value = 0)
{
    DevDrvrParam operation{.port = 2, .code = code, .value = value, .callback = callback};
    // A send carries no bytes itself; this flag makes the board ask the callback for them.
    operation.more = code == serial::SEND || code == serial::SEND_AFTER_BREAK;
    // Lets the callback notice if it is entered before ObjIoctl has returned.
    driver->isInCall = true;
    ObjIoctl(&operation);
    driver->isInCall = false;
}

void openPort(int baud)
{
    driver = new Driver;
    operate(serial::OPEN);
    operate(serial::CALLBACK);
    operate(serial::BAUD_RATE, baud);
}

std::string numbers(int count)
{
    std::string text;
    // Each number is the position where it starts, as in "0 2 4 6 8 10 13 ", so a lost, doubled or
    // misplaced part shows. The lengths asked for here, 400 and 960, fall on the end of a number
    // and are met exactly.
    while (int(text.size()) < count)
        text += std::to_string(text.size()) + ' ';
    return text;
}

}  // namespace

TEST_F(BoardTest, SerialMessageLeavesWholeAtItsBaudRate)
{
    live([] {
        board::Cable& cable = board::serial(2);
        openPort(9600);
        // A byte takes ten bits on the line with its start and stop bit, so 9600 baud carry 960
        // bytes a second.
        const std::string message = numbers(960);  // one second
        driver->toSend = message;
        const u32 start = tickGet();
        operate(serial::SEND_AFTER_BREAK);
        EXPECT_EQ(semTake(driver->sent, 400), OK);
        // The semaphore tells that the last part was handed over, not that it has left; the line
        // needs a little longer.
        taskDelay(20);
        EXPECT_TRUE(cable.takeBreak());
        EXPECT_EQ(cable.take(), message);
        // One second is 200 ticks; the margin of 30 also covers the delay of 20 above.
        EXPECT_NEAR(int(tickGet() - start), 200, 30);

        driver->events.clear();
        driver->toSend = "again";
        operate(serial::SEND);
        taskDelay(10);
        EXPECT_FALSE(cable.takeBreak());
        EXPECT_EQ(cable.take(), "again");
        EXPECT_EQ(driver->events, std::vector<int>{serial::NEXT_BYTES}) << "asks no more after the last part";
    });
}

TEST_F(BoardTest, SerialBytesAndFaultsArriveInTheirOrder)
{
    live([] {
        board::Cable& cable = board::serial(2);
        openPort(38400);
        cable.send(numbers(400));
        taskDelay(5);
        // At 38400 baud 5 ticks, or 25 ms, carry about 96 bytes. All 400 need some 21 ticks, which
        // the next delay covers.
        EXPECT_GT(driver->received.size(), 50u);
        EXPECT_LT(driver->received.size(), 120u) << "the line is not faster than its baud rate";
        taskDelay(30);
        EXPECT_EQ(driver->received, numbers(400));

        driver->events.clear();
        cable.sendBreak();
        cable.send("a");
        cable.sendError(board::Cable::Fault::parity);
        cable.sendError(board::Cable::Fault::overrun);
        taskDelay(5);
        EXPECT_EQ(driver->events, (std::vector<int>{serial::BREAK_RECEIVED, serial::BYTES_RECEIVED,
                                                    serial::PARITY_ERROR, serial::OVERRUN}));
        operate(serial::CLOSE);
        driver->received.clear();
        cable.send("nobody hears this");
        taskDelay(5);
        EXPECT_EQ(driver->received, "");
    });
}

// It may come late, go and come again. However fast it sends, the board hears it at the speed of its line.
TEST_F(BoardTest, SerialDeviceOfTheMachineMayComeAtAnyTime)
{
    const std::string link = folder / "line";
    board::start(folder.string(), {"port2=" + link});
    // Runs in real time and in the test's own process, because the machine's devices don't follow
    // a simulated clock.
    const int result = kernel::run({}, [&] {
        std::ofstream(link) << "no line";
        openPort(38400);
        taskDelay(20);
        EXPECT_EQ(driver->received, "") << "a plain file";
        std::filesystem::remove(link);
        for (int life = 0; life < 2; life++) {
            int machine, device;
            char name[100];
            EXPECT_EQ(openpty(&machine, &device, name, nullptr, nullptr), 0);
            // Without this the flood below would hang in write as soon as the terminal's buffer is
            // full.
            fcntl(machine, F_SETFL, O_NONBLOCK);
            (void)!::write(machine, "sent in vain", 12);
            std::filesystem::create_symlink(name, link);
            driver->received.clear();
            const std::string wanted = "life " + std::to_string(life);
            const auto isHeard = [&] { return driver->received.find(wanted) != std::string::npos; };
            // Nothing tells when the board has found the device, so the text is repeated until it
            // arrives, for 1000 ticks or five seconds at most.
            for (int tries = 0; tries < 100 && !isHeard(); tries++) {
                taskDelay(10);
                (void)!::write(machine, wanted.data(), wanted.size());
            }
            EXPECT_TRUE(isHeard());
            EXPECT_EQ(driver->received.find("vain"), std::string::npos);
            // Lets the last repetitions arrive, so that they aren't counted with the flood.
            taskDelay(20);
            driver->received.clear();
            const u32 begin = tickGet();
            const std::string flood(4000, '#');
            // Keeps the buffer full for 100 ticks. The line's speed allows about 1920 bytes in
            // that time, far less than the machine offers.
            for (; tickGet() - begin < 100; taskDelay(1))
                while (::write(machine, flood.data(), flood.size()) > 0) {
                }
            EXPECT_LT(driver->received.size(), 3000u) << "in half a second";
            // The device vanishes while the port stays open; the second round brings another one
            // under the same link without opening the port again.
            std::filesystem::remove(link);
            close(machine);
            close(device);
        }
        operate(serial::CLOSE);
        return 0;
    });
    EXPECT_EQ(result, 0);
}

TEST_F(BoardTest, SerialPortCanBeADeviceOfTheMachine)
{
    int machine, device;
    char name[100];
    ASSERT_EQ(openpty(&machine, &device, name, nullptr, nullptr), 0);
    board::start(folder.string(), {std::string("port2=") + name});
    const int result = kernel::run({}, [&] {
        openPort(115200);
        // Bytes that a terminal would change or act on, such as line ends and the interrupt
        // character, must pass untouched both ways. The length is given because the zero would end
        // the text.
        const std::string binary("\xFF\x00\r\n\x03", 5);
        driver->toSend = binary;
        operate(serial::SEND);
        EXPECT_EQ(semTake(driver->sent, 400), OK);
        char arrived[16];
        EXPECT_EQ(kernel::hostCall([&] {
                      ssize_t count = 0;
                      // A read may bring only some of the bytes, so they are added up until all
                      // five are there.
                      while (count < 5)
                          count += read(machine, arrived + count, sizeof arrived - count);
                      return count;
                  }),
                  5);
        EXPECT_EQ(std::string(arrived, 5), binary);
        EXPECT_EQ(::write(machine, binary.data(), binary.size()), 5);
        // The semaphore holds one give however many events there were, and the bytes may come in
        // parts, so the size decides and the semaphore only paces the wait.
        while (driver->received.size() < 5 && semTake(driver->news, 400) == OK) {
        }
        EXPECT_EQ(driver->received, binary);
        operate(serial::CLOSE);
        return 0;
    });
    EXPECT_EQ(result, 0);
}
