/*
 * Plays the surroundings of the board, such as a stick, heat, contacts or a finger on the screen,
 * through board::, and checks what the software on it learns through its system calls. Each live()
 * is one run of the board from its start. Tests with two of them show what outlasts a restart: a
 * stick that stays plugged and bytes written to an identity memory. Files are laid into the test's
 * folder beforehand, and waiting times are counted in ticks.
 */
#include "tests/platform/board/life.h"

#include "platform/board/bus.h"
#include "platform/board/snmp.h"
#include "platform/io/io.h"

TEST_F(BoardTest, StickComesAndGoes)
{
    write("stick/show.env", "x");
    write("stick/clips/LIVE.~new", "pulled while it was copied");
    const std::string stick = (folder / "stick").string();
    live([&] {
        // No signal without a stick, so the one taken below must come from plugging it in.
        EXPECT_EQ(semTake(BulkPluggedSema, NO_WAIT), ERROR);
        // The second round shows that pulling the stick leaves nothing behind that would hinder
        // the next one.
        for (int time = 0; time < 2; time++) {
            board::stick(stick);
            EXPECT_EQ(semTake(BulkPluggedSema, 1), OK);
            EXPECT_EQ(semTake(BulkPluggedSema, 10), ERROR) << "once";
            EXPECT_EQ(BulkPlugged, 1);
            // sysFileExists answers 0 when the file is there. The stick appears under both names,
            // /bd and /usb.
            EXPECT_EQ(sysFileExists("/bd/show.env"), 0);
            EXPECT_EQ(sysFileExists("/usb/show.env"), 0);
            // The file was written above but is gone now: what was left half copied is removed
            // when the stick comes.
            EXPECT_NE(sysFileExists("/bd/clips/LIVE.~new"), 0);
            // Kept open on purpose while the stick is pulled, so that the read at the end of the
            // round has to fail.
            const io::Descriptor open(io::open("/bd/show.env", O_RDONLY));

            board::stick("");
            EXPECT_EQ(semTake(BulkPluggedSema, 1), OK);
            EXPECT_EQ(BulkPlugged, 0);
            EXPECT_NE(sysFileExists("/bd/show.env"), 0);
            char byte;
            EXPECT_EQ(io::read(open, &byte, 1), ERROR);
        }
        // The stick is still plugged in when the board resets, which ends this run and leaves it
        // for the next.
        board::stick(stick);
        taskDelay(1);
        sysSWReset(0);
    });
    live([] {
        EXPECT_EQ(BulkPlugged, 1) << "a reset does not pull it";
        // The new run gets its own signal for the stick, and again just one.
        EXPECT_EQ(semTake(BulkPluggedSema, NO_WAIT), OK);
        EXPECT_EQ(semTake(BulkPluggedSema, NO_WAIT), ERROR);
    });
}

TEST_F(BoardTest, RegistersAnswerForWhatLiesAround)
{
    live([] {
        // With nothing wrong, all bits are 1; a fault shows as a 0.
        EXPECT_EQ(bus::read32(0xC2000018), 0xFFFFFFFFu);
        EXPECT_EQ(bus::read32(0xC200010C), 0xFFFFFFFFu);
        // The two faults together clear bit 0 of the first register and bit 23 of the second.
        board::temperature(61, true);
        board::battery(false);
        EXPECT_NE(sysBoardTemperatureTooHigh(), 0);
        EXPECT_EQ(bus::read32(0xC2000018), 0xFFFFFFFEu);
        EXPECT_EQ(bus::read32(0xC200010C), 0xFF7FFFFFu);
        u8 degrees[2];
        EXPECT_EQ(i2cRead(0, 0x90, 0, 2, degrees), OK);
        EXPECT_TRUE(degrees[0] == 61 && degrees[1] == 0);

        board::contacts(0x21);
        EXPECT_EQ(sysGPIGet(), 0x21);
        sysGPOSet(0x15);
        EXPECT_EQ(board::outputs(), 0x15);

        // Addresses without a device read as all ones, whatever the width.
        EXPECT_EQ(bus::read16(0xA0000000), 0xFFFF) << "nothing attached";
        EXPECT_EQ(sysInByte(0x61), 0xFF);
        // Each answer tells the number of the access and its width: the first 16-bit read of a
        // counter that starts at 1 gives 0x102, the next 0x202. Different starting values tell the
        // two devices apart.
        struct Counter : bus::Device {
            explicit Counter(int start) : count(start) {}
            u32 read(u32, int bytes) override { return u32(count++ * 0x100 + bytes); }
            void write(u32, int, u32 value) override { count = int(value); }
            int count;
        } board(1), probe(5);
        bus::attach(0xA0000000, 0xA000FFFF, &board);
        // This range lies within the one above, and the device attached later answers for it.
        bus::attach(0xA0000004, 0xA0000005, &probe);
        EXPECT_EQ(bus::read16(0xA0000002), 0x102);
        EXPECT_EQ(bus::read16(0xA0000002), 0x202) << "each access counts";
        EXPECT_EQ(bus::read16(0xA0000004), 0x502);
        // Without the probe its addresses fall back to the device around them: the write sets that
        // counter to 9, and a read of 4 bytes gives 0x904.
        bus::attach(0xA0000004, 0xA0000005, nullptr);
        bus::write32(0xA0000004, 9);
        EXPECT_EQ(bus::read32(0xA0000000), 0x904u);
        // The devices are local to this function, so the bus must let go of them before they
        // disappear.
        bus::attach(0xA0000000, 0xA000FFFF, nullptr);
    });
}

TEST_F(BoardTest, IdentityMemoriesAnswerWhereThereAreBoards)
{
    const u8 logic[] = {0x34, 0x12};
    const std::vector<std::string> fiveBoards{"type=0x0E"};
    live(
        [&] {
            u8 read[2];
            // A memory that nobody has written reads as 0xFF.
            EXPECT_EQ(i2cRead(4, 160, 18, 2, read), OK);
            EXPECT_TRUE(read[0] == 0xFF && read[1] == 0xFF);
            EXPECT_EQ(i2cWrite(4, 160, 18, 2, logic), OK);
            // Three ways to fail: a bus without a board, two bytes from place 255 that would run
            // past the end, and a device address that doesn't answer.
            EXPECT_EQ(i2cWrite(5, 160, 18, 2, logic), ERROR);
            EXPECT_EQ(i2cWrite(4, 160, 255, 2, logic), ERROR);
            EXPECT_EQ(i2cRead(0, 162, 0, 2, read), ERROR);
        },
        fiveBoards);
    live([&] {
        u8 read[2];
        // A new run, yet the bytes written in the first one are still there.
        EXPECT_EQ(i2cRead(4, 160, 18, 2, read), OK);
        EXPECT_TRUE(read[0] == logic[0] && read[1] == logic[1]);

        int number = 0;
        EXPECT_EQ(sysSwitchboardFirmwareGet(3, &number, 0, 0, 0), OK);
        EXPECT_EQ(number, 940);
        EXPECT_EQ(sysSwitchboardFirmwareGet(4, &number, 0, 0, 0), ERROR);
        // Preparing chooses the board that the next load goes to; 0xA0030000 turns out to be
        // number 3. A load that fails answers 0xFF and leaves the board without logic.
        lcaPrepare(0xA0030000, 1, 1, 1, 0x80, 0);
        EXPECT_EQ(lcaLoad("/firmware/sw0940.777", 0), 0xFF);
        EXPECT_FALSE(board::hasLogic(3));
        EXPECT_NE(lcaLoad("/firmware/sw0940.001", 0), 0xFF);
        EXPECT_TRUE(board::hasLogic(3));
        EXPECT_FALSE(board::hasLogic(2));
    });
}

TEST_F(BoardTest, PointersSendTheirPackets)
{
    live([] {
        const io::Descriptor touch(io::open("/pointer/0", O_RDWR)), mouse(io::open("/usbMo/0", O_RDWR));
        EXPECT_GE(io::open("/pcConsole/0", O_RDWR), 0) << "without it the menu stops";
        const auto packet = [](int port) {
            u8 bytes[3] = {};
            EXPECT_EQ(io::read(port, bytes, 3), 3);
            return std::vector<int>(bytes, bytes + 3);
        };
        board::touch(0, 0, true);
        EXPECT_EQ(packet(touch), (std::vector{0x00, 50, 50}));
        // 949 is 0x3B5. The low bytes B5 follow in the second and third place, and the first byte
        // holds the upper two bits of x in bits 4 and 5, those of y in bits 6 and 7, and a 1 in
        // bit 0 for the release.
        board::touch(639, 479, false);  // 949, 949
        EXPECT_EQ(packet(touch), (std::vector{0xF1, 0xB5, 0xB5}));
        // Converting back cuts off fractions, so the measured value has to be rounded up. For x =
        // 1 it must be 52: 2 * 640 / 900 gives 1, while 51 would give 0.
        for (int x = 0; x < 640; x++) {
            board::touch(x, 0, true);
            const auto bytes = packet(touch);
            const int measured = bytes[1] | (bytes[0] >> 4 & 3) << 8;
            EXPECT_EQ((measured - 50) * 640 / 900, x);
        }
        board::mouse(3, -200, 2);
        // A byte carries 127 steps at most, so 200 go out as 127 and 73. The sign of y is
        // reversed, the x movement is sent once, and the button stays in both packets.
        EXPECT_EQ(packet(mouse), (std::vector{0x0A, 3, 127}));
        EXPECT_EQ(packet(mouse), (std::vector{0x0A, 0, 73}));
    });
}

TEST_F(BoardTest, RunningLightCallsUntilToldNotTo)
{
    live([] {
        // Static, because a plain function pointer can't carry captures.
        static int calls;
        static int handle;
        // Counts at its beginning and at its end, so an odd number means that a call is under way.
        const FUNCPTR count = [] {
            calls++;
            taskDelay(50);
            calls++;
        };
        EXPECT_EQ(sysLauflichtTaskAdd(&handle, 0, 0, count, 0, 0), OK);
        EXPECT_NE(handle, -1);
        // Ten seconds and a little; 14 counts are seven complete calls.
        taskDelay(10 * sysClkRateGet() + 20);
        EXPECT_GE(calls, 14);
        // Waits until a call is under way, so that the deletion has to wait for its end.
        while (calls % 2 == 0)
            taskDelay(1);
        EXPECT_EQ(sysLauflichtTaskDel(&handle, count), OK);
        EXPECT_EQ(calls % 2, 0) << "it has come to its end";
        EXPECT_EQ(handle, -1);
        const int last = calls;
        taskDelay(1000);
        EXPECT_EQ(calls, last);
        EXPECT_EQ(sysLauflichtTaskDel(&handle, count), ERROR);

        // The task itself is still found by name after its last function was removed. Its margin
        // must be below its size, since it has used some of its stack.
        TASK_DESC info;
        EXPECT_EQ(taskInfoGet(taskNameToId("tLauflicht"), &info), OK);
        EXPECT_GT(info.stackMargin, 5000);
        EXPECT_LT(info.stackMargin, info.stackSize);
    });
}

TEST_F(BoardTest, AgentRecordsWhatThePanelTells)
{
    live([] {
        EXPECT_STREQ(sysSNMPDeviceData()->layout, "16APR2005");
        // The numbers all differ, so arguments that were mixed up on the way would show in the
        // record.
        sysSNMPSendModuleStatusChanged(1, 6, 2, 3, "Board", "left", 11, "too hot");
        sysSNMPSendPanelStateChanged(0, 4, "Studio 1", 2);
        // Fetching the notifications also removes them, so they are kept here for the checks and a
        // second call finds none.
        const auto all = board::notifications();
        ASSERT_EQ(all.size(), 2u);
        EXPECT_TRUE(all[0].of == board::Notification::Of::module && all[0].target == 1 && all[0].severity == 6 &&
                    all[0].index == 2 && all[0].unit == 3 && all[0].status == 11 && all[0].text == "too hot");
        EXPECT_TRUE(all[1].of == board::Notification::Of::panel && all[1].description == "Studio 1");
        EXPECT_TRUE(board::notifications().empty());
    });
}
