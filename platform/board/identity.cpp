// Who the board is, and its switches.
#include "platform/board/parts.h"

#include "platform/board/settings.h"
#include "platform/board/sys.h"

using board::settings;

namespace {

// Lives in the process only; every start sets it anew.
u32 errorBits = 0;

}  // namespace

void board::identityStart()
{
    // Bits 13, 14 and 15 are set. Each goes away by its own call: sysErrorBitSet(13, 0) leaves
    // 0xC000.
    errorBits = 0xE000;  // objects, tasks and start are not complete
}

int sysDeviceTypeGet() { return settings().number("type") & 0xFFFF; }

int sysDeviceGroupGet() { return int(settings().number("group")); }

int sysRackTypeGet() { return int(settings().number("rack")); }

int sysSerialNoGet() { return settings().number("serial") & 0xFFFF; }

const char* sysModel()
{
    // Keeps the text alive after the return. The pointer holds until the next call, which may move
    // the text.
    static std::string model;
    model = settings().text("model");
    return model.c_str();
}

int sysDeviceNameGet(char* buffer, int size) { return board::answer(settings().text("name"), buffer, size); }

// A null name is refused before anything is stored.
int sysDeviceNameSet(const char* name) { return name ? settings().store("name", name) : ERROR; }

int sysFileServerUserGet(char* text, int size) { return board::answer(settings().text("files.user"), text, size); }

int sysFileServerPasswordGet(char* text, int size)
{
    return board::answer(settings().text("files.password"), text, size);
}

int sysApplicationIDGet() { return settings().number("application") & 0xFFFF; }

// Cut to 16 bits before storing, as the reader does: 0x12345 becomes 0x2345.
int sysApplicationIDSet(int id) { return settings().store("application", id & 0xFFFF); }

u16 sysDilSwitchGet() { return u16(settings().number("dil")); }

int sysPanelLockGet() { return int(settings().number("lock")); }

int sysTestSwitch() { return int(settings().number("test")); }

int sysDebugLevel = 0;

void sysErrorBitSet(int bit, int value)
{
    // A shift by a negative number or by more than 31 is undefined, so other bits are ignored.
    if (bit < 0 || bit > 31)
        return;
    errorBits = value ? errorBits | 1u << bit : errorBits & ~(1u << bit);
}

u32 sysErrorBitsGet() { return errorBits; }

// Saves nothing and reports success, so callers carry on.
int sysEvtBufferSave(char*) { return OK; }
