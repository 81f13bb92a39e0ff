// The entry of a time for a machine: one of its marks, or where it shall go. There is one entry for the whole panel.

#include "com/core/timecode.h"
#include "com/devices/ram_recorder_channel.h"
#include "com/effects/master.h"
#include "com/memory/memory.h"
#include "com/settings/mainframe_environment.h"
#include "panel/areas/keypad/keypad.h"
#include "panel/areas/machines/machine_control.h"
#include "panel/hardware/model.h"
#include "panel/state/panel_state.h"
#include "platform/kernel/printed.h"

#include <algorithm>
#include <bit>

using Pad = CExtraGroup;

static constexpr u8 KEYWORDS[] = {CVqVtrDev::InMark, CVqVtrDev::OutMark, CVqVtrDev::Goto};

static bool isToBeCleared = false;  // the mark, with Enter

static TCmdDestObj machineNow() { return {panelState().chosen.timecodeCD, panelState().chosen.timecodeCO}; }

void CExtraGroup::SetTimecode(TCmdDestObj machine, Timecode which)
{
    TControlPanel& chosen = panelState().chosen;
    if (!IsGroupEnabled() || isMenuOpen || (row != 0 && !panelKeys().has.fullKeypads))
        return;
    const bool closes = which == chosen.timecodeDelegation;
    closeTimecode();
    if (closes)
        return;
    endEntries();
    TBinaryTime::Bcd time{};
    if (const CVqVtrDev* const transport = transportFor("GetTimecode", machine))
        transport->GetTimecode(time, KEYWORDS[which]);
    chosen.timecodeDelegation = which;
    chosen.timecodeCD = machine.cd;
    chosen.timecodeCO = machine.co;
    chosen.timecodeKeyword = KEYWORDS[which];
    chosen.timecodeCounter = 0;
    std::ranges::copy(time, chosen.timecode);
    isToBeCleared = false;
    takeFor(TIMECODE);
    endSidePanelTyping();
}

void CExtraGroup::closeTimecode()
{
    TControlPanel& chosen = panelState().chosen;
    chosen.timecodeDelegation = chosen.timecodeCD = chosen.timecodeCO = NO_TIMECODE;
    for (CExtraGroup* const keypad : all())
        if (keypad->mode() == TIMECODE)
            keypad->giveBack();
}

// The digits move up from the right.
static void typeTimecode(Pad&, const Touch& touch)
{
    TControlPanel& chosen = panelState().chosen;
    u32 digits = 0;
    for (const u8 pair : chosen.timecode)
        digits = digits << 8 | pair;
    digits = (chosen.timecodeCounter != 0 ? digits << 4 : 0) | static_cast<u32>(touch.index);
    for (int place = 3; place >= 0; --place, digits >>= 8)
        chosen.timecode[place] = static_cast<u8>(digits);
    chosen.timecodeCounter = 1;
    isToBeCleared = false;
}

static void clearTimecode(Pad&, const Touch&)
{
    std::ranges::fill(panelState().chosen.timecode, u8{0});
    panelState().chosen.timecodeCounter = 0;
    isToBeCleared = true;
}

// The effects count their time in 1/300 s.
static void moveEditCursor(TCmdDestObj effects)
{
    const auto& time = panelState().chosen.timecode;
    const bool isWith50Fields = (static_cast<u32>(GetCurrentStandard()) & 1) != 0;
    const int seconds = (bcd2bin(time[0]) * 60 + bcd2bin(time[1])) * 60 + bcd2bin(time[2]);
    const int parts = 2 * (seconds * 150 + bcd2bin(time[3]) * (300 / (isWith50Fields ? 50 : 60)));
    send(set(CTEMaster::EditCursorTime, Stored<u32>(std::bit_cast<u32>(static_cast<float>(parts)))).to(effects), 1);
}

static void takeTimecode(Pad&, const Touch&)
{
    enum : u8 { SET_MARK = 1, GO_TO_TIME = 2, CLEAR_MARK = 2 };
    const TControlPanel& chosen = panelState().chosen;
    const TCmdDestObj machine = machineNow();
    if (machineNumber(machine) < 0)
        return Pad::closeTimecode();  // a damaged memory names none
    const bool isGoto = chosen.timecodeDelegation == Pad::GO_TO;
    const auto& time = chosen.timecode;
    const Command entered =
        set(chosen.timecodeKeyword, u8{isGoto ? GO_TO_TIME : SET_MARK}, time[0], time[1], time[2], time[3]);
    if (isToBeCleared && !isGoto)
        send(set(chosen.timecodeKeyword, u8{CLEAR_MARK}).to(machine), 1);
    else if (!isToBeCleared && machine.cd == CD_RECORDER)
        sendToGang(machine, entered);
    else if (!isToBeCleared && machine.co == CTEMaster::INSTANCE)
        moveEditCursor(machine);
    else if (!isToBeCleared)
        send(entered.to(machine), 1);
    Pad::closeTimecode();
}

// A time belongs to what is on the machine.
static std::string aboutTime(const Pad&)
{
    const TCmdDestObj machine = machineNow();
    const CVqVtrDev* const transport = transportOf(machine);
    if (transport == nullptr)
        return "";
    if (machine.cd == CD_RECORDER && machine.co >= CRamRecChannel::FIRST_INSTANCE)
        return printed("clip %d still %d", valueOf(machine, CRamRecChannel::LoadClip),
                       valueOf(machine, CRamRecChannel::LoadStill));
    if (machine.co == CTEMaster::INSTANCE)
        return printed("effect %d", valueOf(machine, CTEMaster::RecallRegister));
    if (const auto* const memory = dynamic_cast<const CMemo*>(transport))
        return printed("register %d", memory->record<TMemoState>().pgmRegisterIndex);
    return "file " + transport->GetActiveFileID();
}
static void closeEntry(Pad&) { Pad::closeTimecode(); }

static std::string timecodeLine(const Pad&, int number)
{
    constexpr char LETTERS[] = {'I', 'O', 'G'};
    const TControlPanel& chosen = panelState().chosen;
    if (number != 0 || chosen.timecodeDelegation >= std::size(LETTERS))
        return {};
    const auto [cd, co] = machineNow();
    std::string name = "TC";
    if (cd == CD_RECORDER && Range(1, 4).has(co))
        name = "M" + std::to_string(co);
    else if (cd == CD_RECORDER && Range(0x10, 0x15).has(co))
        name = "R" + std::to_string(co - 0x0F);
    else if (cd == CD_MASTER_MEMORY)
        name = "E" + std::to_string(co);
    const auto& time = chosen.timecode;
    return printed("%.2s-%c %02x:%02x:%02x:%02x", name.c_str(), LETTERS[chosen.timecodeDelegation], time[0], time[1],
                   time[2], time[3]);
}

KeypadMode timecodeMode()
{
    static constexpr auto keys = rows<CExtraGroup>({
        {{0, 9}, DIGITS, calls<typeTimecode>, lit<isEntryKey>},
        {Pad::CLEAR, "CLEAR", calls<clearTimecode>, lit<isEntryKey>},
        {Pad::ENTER, "ENTER", calls<takeTimecode>, lit<isEntryKey>},
    });
    return {.keys = keys, .line = timecodeLine, .entry = plainEntry<aboutTime, closeEntry>};
}
