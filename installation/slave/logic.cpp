#include "installation/slave/logic.h"

#include "platform/board/sys.h"
#include "platform/io/io.h"
#include "platform/io/listing.h"

#include <algorithm>
#include <optional>

namespace {

constexpr int MOST_BOARDS = 6;
constexpr int PROTOTYPE = 666;
constexpr int BLANK = 0xFFFF;

constexpr u16 DevCPLDRelTable[] = {0x100, 0x200, 0xa, 0xe, 0x1f};

// How a board of this device should identify itself, and how it did before its hardware was revised.
struct Revision {
    u16 deviceType;
    u8 board;
    u16 hardware, logic;
    u16 hardwareBefore, logicBefore;  // 0: there was none
    bool hasVariant;
    u16 variantHardware;
};

// clang-format off
constexpr Revision DevBoardCPLDRelTable[] = {
    {0x100, 0, 3, 601, 2, 600, true,  0},
    {0x100, 0, 5, 602, 4, 600, true,  0},
    {0x100, 0, 6, 603, 0, 0,   true,  0},
    {0x100, 1, 3, 611, 2, 610, false, 5},
    {0x100, 1, 4, 612, 0, 0,   false, 0},
    {0x200, 0, 2, 621, 1, 620, true,  0},
    {0x200, 0, 3, 622, 0, 0,   true,  0},
    {0x200, 1, 2, 631, 1, 630, false, 3},
    {0x200, 1, 3, 632, 0, 0,   false, 0},
    {0x200, 2, 2, 641, 1, 640, false, 0},
    {0x200, 2, 3, 642, 0, 0,   false, 0},
    {0xa,   0, 2, 651, 1, 650, false, 0},
    {0xa,   0, 3, 652, 0, 0,   false, 0},
    {0xe,   0, 2, 661, 1, 660, false, 0},
    {0xe,   0, 3, 662, 0, 0,   false, 0},
    {0x1f,  0, 1, 671, 0, 0,   false, 0},
};
// clang-format on

constexpr bool isTableSound()
{
    for (const Revision& row : DevBoardCPLDRelTable) {
        int same = 0;
        for (const Revision& other : DevBoardCPLDRelTable) {
            const bool isSameBoard = other.deviceType == row.deviceType && other.board == row.board;
            same += isSameBoard && other.hardware == row.hardware && other.logic == row.logic;
            if (isSameBoard && other.hardware == row.hardwareBefore && other.logic == row.logicBefore)
                return false;  // a row must not change a board that another row calls right
        }
        if (same != 1 || row.board >= MOST_BOARDS || std::ranges::count(DevCPLDRelTable, row.deviceType) != 1)
            return false;
    }
    return true;
}
static_assert(isTableSound());

const Revision* findRevision(int deviceType, int board, auto isIt)
{
    const auto found = std::ranges::find_if(DevBoardCPLDRelTable, [&](const Revision& row) {
        return row.deviceType == deviceType && row.board == board && isIt(row);
    });
    return found == std::end(DevBoardCPLDRelTable) ? nullptr : found;
}

// Decides how the board is to identify itself, and how sure that is. A board that matches no row becomes what `any`
// says.
void judge(const Revision& any, LogicUpdate& update)
{
    const BoardIdentity& is = update.before;
    const Revision* row = findRevision(any.deviceType, any.board, [&](const Revision& each) {
        return each.hardware == is.hardware && each.logic == is.logic;
    });
    if (row == nullptr)
        row = findRevision(any.deviceType, any.board, [&](const Revision& each) {
            return each.hardwareBefore != 0 && each.hardwareBefore == is.hardware && each.logicBefore == is.logic;
        });
    update.type = row != nullptr ? WITHOUT_RISK : DOUBTFUL;
    if (row == nullptr)
        row = &any;
    update.after = is;
    update.after.hardware = row->hardware;
    update.after.logic = row->logic;
    update.hasVariant = row->hasVariant;
    update.variantHardware = row->variantHardware;
}

// The versions of one image series are the hundred that begin with the board's lowest one.
std::optional<u16> findVersion(const std::string& directory, int logic, int base)
{
    char form[20];
    std::snprintf(form, sizeof form, "sw%04d.%%3u%%n", logic);
    for (const std::string& name : io::namesIn(directory + "/firmware")) {
        unsigned version = 0;
        int length = 0;
        if (std::sscanf(name.c_str(), form, &version, &length) == 1 &&
            name.size() == static_cast<std::size_t>(length) && static_cast<int>(version) >= base &&
            static_cast<int>(version) < base + 100)
            return static_cast<u16>(version);
    }
    return {};
}

void printType(const LogicUpdate& update, bool isForced)
{
    constexpr const char* TYPES[] = {"no update", "without risk", "doubtful"};
    io::printf("\nUpdating board %d: update type: %s\n", update.board,
               isForced ? "update was forced!" : TYPES[update.type]);
}

}  // namespace

std::string LogicUpdate::image(const char* prefix) const
{
    constexpr int OLDEST_BRIDGE_WITH_VARIANT = 186;
    BoardIdentity first;
    const bool isOtherHardware = variantHardware != 0 && readIdentity(0, first) && first.hardware == variantHardware;
    const char* const variant = hasVariant && PlxDevice.revision >= OLDEST_BRIDGE_WITH_VARIANT ? "ba"
                                : isOtherHardware                                              ? "b"
                                                                                               : "";
    char name[24];
    std::snprintf(name, sizeof name, "%s%04d%s.%03d", prefix, after.logic, variant, after.index);
    return name;
}

LogicPlan planLogic(const std::string& directory, bool isForced)
{
    LogicPlan plan;
    const int deviceType = sysDeviceTypeGet(), rack = sysRackTypeGet();
    if (rack == 0x10 || rack == 0x11)
        return plan;
    const auto failed = [&](LogicFailure failure) {
        plan.failure = failure;
        return plan;
    };
    if (std::ranges::count(DevCPLDRelTable, deviceType) == 0) {
        io::printf("CSlave::UpdateCPLD: unknown device type %04x\n", static_cast<unsigned>(deviceType));
        return failed(LOGIC_NO_IDENTITY);
    }
    for (int board = 0; board < MOST_BOARDS; ++board) {
        const Revision* const any = findRevision(deviceType, board, [](const Revision&) { return true; });
        if (any == nullptr)
            continue;
        LogicUpdate update;
        update.board = board;
        if (!readIdentity(board, update.before))
            return failed(LOGIC_NO_IDENTITY);
        judge(*any, update);
        printType(update, isForced);
        if (update.before.minimumIndex == PROTOTYPE) {
            io::printf("CSlave::UpdateCPLD: no update for NORVEX prototypes\n");
            return {};
        }
        const int index = update.before.index == BLANK ? 0 : update.before.index;
        const int base = update.before.minimumIndex > 999 ? 0 : update.before.minimumIndex / 100 * 100;
        const auto version = findVersion(directory, update.after.logic, base);
        if (!version) {
            io::printf("CSlave::UpdateCPLD: CPLD file sw%04d.xxx not found\n", update.after.logic);
            return failed(LOGIC_NO_IMAGE);
        }
        io::printf("CPLD file sw%04d.%03d found\n", update.after.logic, *version);
        const bool isOther =
            update.after.hardware != update.before.hardware || update.after.logic != update.before.logic;
        update.after.minimumIndex = static_cast<u16>(base);
        update.after.index = *version;
        if (isForced || isOther || *version > index)
            plan.updates.push_back(update);
        else
            io::printf("CSlave::UpdateCPLD: no update necessary\n");
    }
    return plan;
}
