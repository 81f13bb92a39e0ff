// Fills the device table with made-up devices, to look at from the shell. It takes some twelve minutes, so it is best
// started as a task of its own: sp DevtabTest 1

#include "com/core/tasks.h"
#include "com/network/device_table.h"
#include "platform/io/io.h"
#include "platform/kernel/shell.h"

static void announce(int number)
{
    static constexpr u8 TYPES[] = {0x00, 0x01, 0x10, 0x11, 0x12, 0x20, 0x30, 0x31, 0x40, 0x90};
    const u8 last = static_cast<u8>(number + 1);
    std::array<u8, 60> buffer;
    Writer data(buffer);
    data.put(std::array<u8, 6>{2, 0, 0, 0, 1, last});
    data.put(std::array<u8, 4>{10, 0, 1, last});
    data.put(TYPES[number % std::size(TYPES)]);
    data.putText("test-dev" + std::to_string(number));

    CDeviceTable& table = *CDeviceTable::GetInstance();
    const auto address = std::bit_cast<u32>(std::array<u8, 4>{10, 0, 1, last});
    const ModelLock model;
    table.IAmCommand(CDeviceTable::OTHER, data.written());
    io::printf("\n%s device %x exists%s", "ClassTest", address, table.DeviceExists(address) ? "" : " NOT");
}

void CDeviceTable::ClassTest(int level)
{
    SetDebugLevel(static_cast<u32>(level));
    for (int number = 0; number < 70; ++number) {
        announce(number);
        taskDelay(10 * sysClkRateGet());
    }
    Show(1);
    isLoopback = true;
    {
        const ModelLock model;
        StartPing();
    }
    taskDelay(10 * sysClkRateGet());
    Show(10);
    isLoopback = false;
}

static void DevtabTest(int level)
{
    CDeviceTable::GetInstance()->ClassTest(level);
    CDeviceTable::GetInstance()->SetDebugLevel(3);
}
SHELL_COMMAND(DevtabTest);
