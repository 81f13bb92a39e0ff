/*
 * Runs the maintenance menu in a simulated kernel on an empty temporary folder and checks its
 * start, its register writes and its right click. Registers is attached to the bus before the
 * kernel runs, and it collects the writes in order as text.
 */
#include "platform/board/bus.h"
#include "platform/board/outside.h"
#include "platform/graphics/screen.h"
#include "platform/io/device.h"
#include "platform/kernel/host.h"
#include "platform/kernel/shell.h"

#include <cstdlib>
#include <filesystem>
#include <gtest/gtest.h>

extern SEM_ID semBRightMouseClick;

namespace {

struct Registers : bus::Device {
    u32 read(u32, int) override { return 0; }
    void write(u32 address, int bytes, u32 value) override
    {
        char text[40];
        std::snprintf(text, sizeof text, "%08X:%d=%02X ", address, bytes, value);
        written += text;
    }
    std::string written;
};

}  // namespace

TEST(MaintenanceMenu, StartsWithoutThePanelsSoftware)
{
    // An array, because mkdtemp writes the final name into it.
    char folder[] = "/tmp/kernelmenu.XXXXXX";
    ASSERT_NE(mkdtemp(folder), nullptr);
    board::start(folder);
    Registers registers;
    bus::attach(0xA0002000, 0xA00022FF, &registers);
    const auto life = [&] {
        std::string answer;
        EXPECT_EQ(shellCall("BelvaneMenu", &answer), OK);
        EXPECT_EQ(answer, "0 (0x0)") << "also without a package of pictures";
        taskDelay(20);
        EXPECT_NE(taskNameToId("tMenu"), ERROR);
        EXPECT_EQ(registers.written, "A0002000:1=10 A0002100:1=00 A0002200:1=70 ");
        struct stat status;
        EXPECT_EQ(io::stat("/errtxt", &status), 0);
        EXPECT_EQ(io::stat("/bitmaps", &status), 0);

        screen::tap(100, 100);
        // A plain tap must not give the semaphore, so this take does not wait; the right click
        // gets two ticks.
        EXPECT_EQ(semTake(semBRightMouseClick, NO_WAIT), ERROR);
        screen::rightClick();
        EXPECT_EQ(semTake(semBRightMouseClick, 2), OK);
        return 0;
    };
    EXPECT_EQ(kernel::run({.simulated = true}, life), 0);
    // The bus holds a pointer to a local object, so it is detached before the test returns.
    bus::attach(0xA0002000, 0xA00022FF, nullptr);
    std::filesystem::remove_all(folder);
}
