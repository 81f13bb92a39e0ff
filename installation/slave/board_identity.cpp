#include "installation/slave/board_identity.h"

#include "platform/board/sys.h"
#include "platform/io/io.h"
#include "platform/kernel/record.h"
#include "platform/kernel/shell.h"
#include "platform/net/net.h"

namespace {

constexpr int EEPROM = 160;
enum Field { HARDWARE = 12, LOGIC = 18, MINIMUM_INDEX = 20, INDEX = 22 };  // where the words stand

int writeField(int board, Field field, int value)
{
    const Stored<u16> word(static_cast<u16>(value));
    return i2cWrite(board, EEPROM, field, sizeof word, reinterpret_cast<const u8*>(&word));
}

int readField(int board, Field field, u16* value)
{
    Stored<u16> word;
    if (value == nullptr || i2cRead(board, EEPROM, field, sizeof word, reinterpret_cast<u8*>(&word)) != OK)
        return ERROR;
    *value = word;
    return OK;
}

}  // namespace

bool readIdentity(int board, BoardIdentity& identity)
{
    return readField(board, HARDWARE, &identity.hardware) == OK && readField(board, LOGIC, &identity.logic) == OK &&
           readField(board, MINIMUM_INDEX, &identity.minimumIndex) == OK &&
           readField(board, INDEX, &identity.index) == OK;
}

bool writeIdentity(int board, const BoardIdentity& before, const BoardIdentity& after)
{
    struct Change {
        Field field;
        const char* name;
        u16 from, to;
    };
    const Change changes[] = {
        {HARDWARE, "hwIdent", before.hardware, after.hardware},
        {LOGIC, "swIdent", before.logic, after.logic},
        {INDEX, "swIndex", before.index, after.index},
        {MINIMUM_INDEX, "minSWIndex", before.minimumIndex, after.minimumIndex},
    };
    for (const Change& change : changes) {
        if (change.from == change.to)
            continue;
        if (writeField(board, change.field, change.to) != OK)
            return false;
        io::printf("i2c-eeprom of board %d updated (%s: %d)\n", board, change.name, change.to);
    }
    return true;
}

// --- by hand, from the shell -----------------------------------------------------------------------------------------

#define FIELD_COMMANDS(name, field)                                                         \
    SHELL_COMMAND_AS(                                                                       \
        name "Set", +[](int board, int value) { return writeField(board, field, value); }); \
    SHELL_COMMAND_AS(                                                                       \
        name "Get", +[](int board, u16* value) { return readField(board, field, value); })

FIELD_COMMANDS("sysHWVersionIdent", HARDWARE);
FIELD_COMMANDS("sysCPLDSWIdent", LOGIC);
FIELD_COMMANDS("sysCPLDSWIndex", INDEX);
FIELD_COMMANDS("sysCPLDMinSWIndex", MINIMUM_INDEX);

static int getEepromCount()
{
    switch (sysDeviceTypeGet()) {
    case 0x100:
        return 2;
    case 0xa:
    case 0x200:
        return 3;
    case 0xe:
        return 5;
    case 0x1f:
        return 6;
    default:
        return 0;
    }
}

static void sysCPLDI2CShow()
{
    io::printf("Board    HWIdent   CPLDIdent   CPLDVersion   CPLDMinVersion\n");
    for (int board = 0; board < getEepromCount(); ++board)
        if (BoardIdentity its; readIdentity(board, its))
            io::printf("    %d       %04d        %04d          %04d             %04d\n", board, its.hardware, its.logic,
                       its.index, its.minimumIndex);
}
SHELL_COMMAND(sysCPLDI2CShow);

// The next update programs all boards.
static void sysCPLDI2CClear()
{
    for (int board = 0; board < getEepromCount(); ++board)
        writeField(board, INDEX, 0);
}
SHELL_COMMAND(sysCPLDI2CClear);

// Restarts into the update. Its reports go to the master of this device.
static void sysCPLDUpdate(int argument)
{
    constexpr int FORCED = 99;
    char text[20] = "";
    if (sysIPAddressGet(text, 0) == OK)
        SRAM->masterAddress = net::inet_addr(text);
    sysCPLDUpdateConfirm();
    sysHWReset(argument == FORCED ? 11 : 7);
}
SHELL_COMMAND(sysCPLDUpdate);
SHELL_COMMAND_AS(
    "sysCPLDUpdateForce", +[] { sysCPLDUpdate(99); });
