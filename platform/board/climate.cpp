// Contacts, temperature, battery, and the boards that answer on the I2C bus.
#include "platform/board/bus.h"
#include "platform/board/kept.h"
#include "platform/board/outside.h"
#include "platform/board/parts.h"
#include "platform/board/settings.h"
#include "platform/io/host_files.h"

#include <algorithm>
#include <cstdio>

using board::kept;
using board::shared;

namespace {

constexpr int CONTACTS = 0x3F;  // six
std::atomic<int> closedOutputs = 0;

// --- status registers ---

constexpr u32 TEMPERATURE_REGISTER = 0xC2000018, BATTERY_REGISTER = 0xC200010C;

// A register whose bit is 1 while all is well and 0 during the fault; the other bits read 1. Too
// hot gives 0xFFFFFFFE, a low battery 0xFF7FFFFF. The bus keeps a pointer to the object, so it
// must not be a temporary.
struct StatusRegister : bus::Device {
    StatusRegister(u32 address, s32 board::Kept::*clearedBy, u32 bit) : fault(clearedBy), goodBit(bit)
    {
        bus::attach(address, address + 3, this);
    }
    u32 read(u32, int) override { return shared(kept().*fault) ? ~goodBit : ~0u; }
    void write(u32, int, u32) override {}

    // A pointer to a member, not an address: keptOpen() puts the page elsewhere, so kept() is
    // asked again at each read.
    s32 board::Kept::*const fault;
    const u32 goodBit;
};

StatusRegister temperatureRegister(TEMPERATURE_REGISTER, &board::Kept::isTooHot, 1u << 0);
StatusRegister batteryRegister(BATTERY_REGISTER, &board::Kept::isBatteryLow, 1u << 23);

// --- I2C ---

constexpr int SENSOR = 0x90, EEPROM = 160;
constexpr int EEPROM_SIZE = 256, MOST_BOARDS = 6;
constexpr int DEGREES = 40;

std::string eepromFile;
std::vector<u8> eeprom(EEPROM_SIZE* MOST_BOARDS, 0xFF);  // of all boards, one behind the other

int boardsPresent()
{
    // A type not listed has no boards, and then identity() answers null for every bus number.
    switch (sysDeviceTypeGet()) {
    case 0x100:
        return 2;
    case 0x0A:
    case 0x200:
        return 3;
    case 0x0E:
        return 5;
    case 0x1F:
        return 6;
    default:
        return 0;
    }
}

// Where the bytes stand in `eeprom`; null when no board answers there.
u8* identity(int bus, int device, int offset, int length)
{
    // `length` is checked before it is subtracted, and nothing is added to `offset`, so large
    // numbers can't overflow. Bus 1 with offset 16 leads to byte 272; a length that would run into
    // the next board is refused.
    const bool answers = device == EEPROM && bus >= 0 && bus < boardsPresent() && offset >= 0 && length >= 0 &&
                         length <= EEPROM_SIZE && offset <= EEPROM_SIZE - length;
    return answers ? eeprom.data() + bus * EEPROM_SIZE + offset : nullptr;
}

int saveEeprom()
{
    // Until climateStart() has named the file, writes stay in memory and count as saved.
    return eepromFile.empty()
               ? OK
               : io::hostReplace(eepromFile, {reinterpret_cast<const char*>(eeprom.data()), eeprom.size()});
}

}  // namespace

void board::climateStart(const std::string& folder)
{
    closedOutputs = 0;
    eepromFile = folder + "/eeprom.bin";
    // Filled before reading, so that a start without a file, or with a short one, doesn't show
    // what an earlier start had loaded.
    std::fill(eeprom.begin(), eeprom.end(), 0xFF);
    if (FILE* const stream = std::fopen(eepromFile.c_str(), "re")) {
        (void)!std::fread(eeprom.data(), 1, eeprom.size(), stream);  // what is missing was never written
        std::fclose(stream);
    }
}

void board::contacts(int bits) { shared(kept().contacts) = bits & CONTACTS; }

int board::outputs() { return closedOutputs; }

void board::temperature(int degrees, bool tooHot)
{
    // Kept relative to 40, so a page cleared to zeros reads as 40 degrees: 45 is stored as 5.
    shared(kept().degreesAbove40) = degrees - DEGREES;
    shared(kept().isTooHot) = tooHot;
}

void board::battery(bool good) { shared(kept().isBatteryLow) = !good; }

int sysGPIGet() { return shared(kept().contacts); }

void sysGPOSet(int value) { closedOutputs = value & CONTACTS; }

int sysBoardTemperatureTooHigh() { return shared(kept().isTooHot); }

int i2cRead(int bus, int device, int offset, int length, u8* data)
{
    if (device == SENSOR && bus == 0 && length >= 0) {
        // Lowest byte first: 45 degrees give 45, 0, 0, 0. Bytes after the fourth are set to 0
        // without shifting, since a shift by 32 or more is undefined. The offset plays no part
        // here.
        const unsigned degrees = shared(kept().degreesAbove40) + DEGREES;
        for (int at = 0; at < length; at++)
            data[at] = at < 4 ? u8(degrees >> 8 * at) : 0;
        return OK;
    }
    const u8* const bytes = identity(bus, device, offset, length);
    if (!bytes)
        return ERROR;
    std::copy_n(bytes, length, data);
    return OK;
}

int i2cWrite(int bus, int device, int offset, int length, const u8* data)
{
    u8* const bytes = identity(bus, device, offset, length);
    if (!bytes)
        return ERROR;
    // The file is replaced as a whole, with all boards in it. If that fails, the old bytes return,
    // so memory and file still agree and the caller's ERROR means nothing has changed.
    const std::vector<u8> before(bytes, bytes + length);
    std::copy_n(data, length, bytes);
    if (saveEeprom() == OK)
        return OK;
    std::copy(before.begin(), before.end(), bytes);
    return ERROR;
}

void sysUSecDelay(int) {}
