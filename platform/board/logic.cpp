// Programmable logic: what the switch boards are programmed with, and the files for it.
#include "platform/board/outside.h"
#include "platform/board/parts.h"
#include "platform/board/settings.h"
#include "platform/board/sys.h"
#include "platform/io/io.h"
#include "platform/kernel/shell.h"

#include <array>
#include <climits>
#include <cstdlib>

using board::settings;

// Keeps a flag for up to five switch boards: has this one got its logic? lcaPrepare picks a board
// by its base address and clears the flag, lcaLoad sets it for the board picked last, and
// board::hasLogic reports it. What the logic file contains is not looked at; it only has to be a
// regular file. The other calls name the logic number of a board, load modules and read sums or
// numbers from files.
int HWAccessForbidden = 0;
PlxBridge PlxDevice = {0};

namespace {

constexpr u32 FIRST_BOARD = 0xA0000000, BOARD_DISTANCE = 0x10000;
constexpr int MOST_BOARDS = 5;
constexpr int FAILURE = 0xFF;  // of lcaLoad

int prepared = -1;
std::array<bool, MOST_BOARDS> isLoaded;

// The DS number of each switch board as it leaves the works.
std::vector<s64> worksNumbers()
{
    switch (sysDeviceTypeGet()) {
    case 0x0A:
        return {830, 820};
    case 0x0E:
        return {830, 920, 930, 940};
    case 0x0F:
    case 0x1F:
        return {952, 952, 952, 952, 952};
    default:
        return {};
    }
}

}  // namespace

void board::logicStart()
{
    prepared = -1;
    isLoaded = {};
    HWAccessForbidden = 0;
}

bool board::hasLogic(int switchBoard) { return switchBoard >= 0 && switchBoard < MOST_BOARDS && isLoaded[switchBoard]; }

int sysSwitchboardFirmwareGet(int board, int* number, int, int, int)
{
    // A list in the settings replaces the works list as a whole; the two are not merged.
    auto numbers = settings().numbers("switchboards");
    if (numbers.empty())
        numbers = worksNumbers();
    if (board < 0 || board >= int(numbers.size()) || !number)
        return ERROR;
    *number = int(numbers[board]);
    return OK;
}

void lcaPrepare(u32 base, int, int, int, int, int)
{
    // Unsigned, so a base below the first board wraps to a huge distance and is refused too.
    // 0xA0020000 gives 0x20000 and board 2; 0xA0050000 would be board 5 and leaves none prepared.
    const u32 distance = base - FIRST_BOARD;
    const bool isBoard = distance % BOARD_DISTANCE == 0 && distance / BOARD_DISTANCE < MOST_BOARDS;
    prepared = isBoard ? int(distance / BOARD_DISTANCE) : -1;
    if (isBoard)
        isLoaded[prepared] = false;
}

int lcaLoad(const char* path, int)
{
    struct stat info;
    if (prepared < 0 || !path || io::stat(path, &info) != OK || !S_ISREG(info.st_mode))
        return FAILURE;
    isLoaded[prepared] = true;
    return 0;
}

int sysModuleLoad(int number)
{
    char path[PATH_MAX];
    return sysDSFileFind("/flash0/modules", number, path) == OK && ld(0, 0, path) ? OK : ERROR;
}

int sysFilesumGet(const char* file)
{
    const io::Descriptor input(file ? io::open(file, O_RDONLY) : ERROR);
    if (input < 0)
        return ERROR;
    u32 sum = 0;
    u8 part[4096];
    int count;
    while ((count = io::read(input, part, sizeof part)) > 0)
        for (int at = 0; at < count; at++)
            sum += part[at];
    // The mask keeps the sum from turning negative and looking like an error: 0x80000005 is
    // answered as 5.
    return count < 0 ? ERROR : int(sum & INT_MAX);
}

int sysCSGet(const char* file)
{
    const io::Descriptor input(file ? io::open(file, O_RDONLY) : ERROR);
    char text[32] = "";
    if (input < 0 || io::read(input, text, sizeof text - 1) < 1)
        return ERROR;
    const long long number = std::strtoll(text, nullptr, 10);
    return number > 0 ? int(number & INT_MAX) : ERROR;
}

int sysCPLDUpdateConfirm() { return OK; }

void sysPlxIRDisable(int) {}
