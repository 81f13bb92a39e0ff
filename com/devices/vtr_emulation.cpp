/*
 * Keeps the settings of a line and the device of the switcher that is attached to it. The settings
 * lie in the environment record and are put right together whenever the port is checked. The
 * attachment lies in a second record as an index into a fixed table, along with the kind and
 * number found there, so that a later check can tell whether the index still means the same
 * device. The names of devices are not taken from that table: they arrive in an answer and are
 * handed on when asked for.
 */
#include "com/devices/vtr_emulation.h"

#include "com/core/text.h"
#include "com/memory/memory.h"
#include "platform/io/io.h"

const KeywordTable& CVtrEmulation::keywords()
{
    using E = TVtrEmulationEnvironment;
    // clang-format off
    static constexpr Keyword rows[] = {
        {Port,        AT(E, port),   range(0, 15), 0, {.check = call<&CVtrEmulation::checkLine>}},
        {Type,        TEXT(E, type), text(), "None",  protocolName},
        {Attach,      {.actuate = call<&CVtrEmulation::attach>, .check = call<&CVtrEmulation::checkAttached>,
                       .answer = answerAsItIs, .at = AT(TVtrEmulation, tableIndex)}},
        {DeviceNames, {.manner = unmarked, .actuate = call<&CVtrEmulation::takeDeviceNames>,
                       .answer = call<&CVtrEmulation::answerDeviceNames>, .letter = 'O'}},
        {Enable,      AT(TVtrEmulation, enable), onOff},
    };
    // clang-format on
    static constexpr KeywordTable table(records<TVtrEmulation, E>(), rows, Enable, usual, byRecord);
    return table;
}

// The settings of the line have no keywords of their own, and are looked at with the port.
void CVtrEmulation::checkLine(CVideoObjectMsg& msg, const Keyword& row)
{
    constexpr u32 SLOWEST = 9600, START_RATE = 38400;
    TVtrEmulationEnvironment& line = record<TVtrEmulationEnvironment>();
    // The result comes from the port alone; corrections to the other settings below do not change
    // it.
    msg.returnValue = check(row, msg.bfd.andInit);
    // These values pass all the tests below, so a fresh line keeps 38400 baud.
    if (msg.bfd.andInit) {
        line.stopbit = line.parity = 1;
        line.trib = 0;
        line.baudrate = START_RATE;
    }
    // Parity may be 0 to 4. A wrong value becomes 0, not the 1 of a fresh line.
    if (line.parity > 4)
        line.parity = 0;
    // 0 to 3 are kept as they are; 4 becomes 1.
    if (line.stopbit > 3)
        line.stopbit = 1;
    if (line.trib > 1)
        line.trib = 0;
    // An unknown rate falls to the slowest, not back to the start rate: 57600 or 0 becomes 9600.
    if (line.baudrate != START_RATE && line.baudrate != 19200 && line.baudrate != SLOWEST)
        line.baudrate = SLOWEST;
}

// --- the attached device -------------------------------------------------------------------------------------------

const CVtrEmulation::Device* CVtrEmulation::GetDeviceByIndex(u8 index)
{
    // Counts from 1, because 0 in deviceID means that nothing is attached. The values are stored
    // in the record, so renumbering them would make checkAttached drop existing attachments.
    enum Kind : u8 { MASTER = 1, MEMORY, EFFECT_CHANNEL, RECORDER };
    // The position in this table, counted from 1, is the index that Attach takes: 1 is MasterMemo,
    // 6 is DPMPPChan1 and 22 is RamRec1. A row put in between shifts all later ones, and stored
    // indices then no longer match their kind and number; new rows belong at the end.
    static constexpr Device devices[] = {
        {MASTER, 0, CMemo::MASTER, "MasterMemo"},
        {MEMORY, 0, {CD_PP, 14}, "PPMemo"},
        {MEMORY, 1, {CD_ME1, 14}, "Me1Memo"},
        {MEMORY, 2, {CD_ME2, 14}, "Me2Memo"},
        {MEMORY, 3, {CD_ME3, 14}, "Me3Memo"},
        {EFFECT_CHANNEL, 1, {CD_PP, 161}, "DPMPPChan1"},
        {EFFECT_CHANNEL, 2, {CD_PP, 162}, "DPMPPChan2"},
        {EFFECT_CHANNEL, 3, {CD_PP, 163}, "DPMPPChan3"},
        {EFFECT_CHANNEL, 4, {CD_PP, 164}, "DPMPPChan4"},
        {EFFECT_CHANNEL, 5, {CD_ME1, 161}, "DPMMe1Chan1"},
        {EFFECT_CHANNEL, 6, {CD_ME1, 162}, "DPMMe1Chan2"},
        {EFFECT_CHANNEL, 7, {CD_ME1, 163}, "DPMMe1Chan3"},
        {EFFECT_CHANNEL, 8, {CD_ME1, 164}, "DPMMe1Chan4"},
        {EFFECT_CHANNEL, 9, {CD_ME2, 161}, "DPMMe2Chan1"},
        {EFFECT_CHANNEL, 10, {CD_ME2, 162}, "DPMMe2Chan2"},
        {EFFECT_CHANNEL, 11, {CD_ME2, 163}, "DPMMe2Chan3"},
        {EFFECT_CHANNEL, 12, {CD_ME2, 164}, "DPMMe2Chan4"},
        {EFFECT_CHANNEL, 13, {CD_ME3, 161}, "DPMMe3Chan1"},
        {EFFECT_CHANNEL, 14, {CD_ME3, 162}, "DPMMe3Chan2"},
        {EFFECT_CHANNEL, 15, {CD_ME3, 163}, "DPMMe3Chan3"},
        {EFFECT_CHANNEL, 16, {CD_ME3, 164}, "DPMMe3Chan4"},
        {RECORDER, 1, {CD_RECORDER, 16}, "RamRec1"},
        {RECORDER, 2, {CD_RECORDER, 17}, "RamRec2"},
        {RECORDER, 3, {CD_RECORDER, 18}, "RamRec3"},
        {RECORDER, 4, {CD_RECORDER, 19}, "RamRec4"},
        {RECORDER, 5, {CD_RECORDER, 20}, "RamRec5"},
        {RECORDER, 6, {CD_RECORDER, 21}, "RamRec6"},
    };
    // One master, four memories, sixteen effects channels and six recorders.
    static_assert(std::size(devices) == 27);
    // Index 0 stands for no device and gives null, as does 28 or more. The rows are static, so the
    // pointer stays valid.
    return index >= 1 && index <= std::size(devices) ? &devices[index - 1] : nullptr;
}

// Writes the three fields together, so they agree. Index 22 gives kind 4 and number 1; an index
// without a device, such as 30, sets all three to 0 and so detaches.
static void attachTo(TVtrEmulation& port, u8 index)
{
    const CVtrEmulation::Device* const device = CVtrEmulation::GetDeviceByIndex(index);
    port.tableIndex = device != nullptr ? index : u8{0};
    port.deviceID = device != nullptr ? device->kind : u8{0};
    port.deviceIdx = device != nullptr ? device->number : u8{0};
}

void CVtrEmulation::attach(CVideoObjectMsg& msg, const Keyword&)
{
    u8 index = 0;
    // A message without an index is refused. An index that is not in the table is accepted and
    // detaches the port.
    if (!msg.hasValue() || !Reader(msg.data).take(index))
        return msg.refuse();
    attachTo(record<TVtrEmulation>(), index);
}

void CVtrEmulation::checkAttached(CVideoObjectMsg& msg, const Keyword&)
{
    TVtrEmulation& port = record<TVtrEmulation>();
    const Device* const device = GetDeviceByIndex(port.tableIndex);
    // The index alone is not enough: 3 stays attached just if the record also holds kind 2 and
    // number 1, those of Me1Memo. Initialising detaches even a port that matches.
    if (msg.bfd.andInit || device == nullptr || device->kind != port.deviceID || device->number != port.deviceIdx)
        attachTo(port, 0);
}

void CVtrEmulation::takeDeviceNames(CVideoObjectMsg& msg, const Keyword&)
{
    // The list can't be set by a command; it is taken from an answer, and anything else is
    // refused.
    if (msg.argumentClass != AC_ANSWER)
        return msg.refuse();
    Reader data(msg.data);
    // The first byte says how many texts follow. The new list replaces the former one as a whole.
    const int count = data.take<u8>();
    deviceNames = takeTexts(data, count);
}

void CVtrEmulation::answerDeviceNames(CVideoObjectMsg& msg, const Keyword&)
{
    std::vector<u8> names;
    // Hands on the list as last received, not the names in the table above.
    putTexts(names, deviceNames);
    answer(msg, names);
}

// --- for the shell -----------------------------------------------------------------------------------------------

bool CVtrEmulation::OnShowState()
{
    const TVtrEmulationEnvironment& line = record<TVtrEmulationEnvironment>();
    const TVtrEmulation& port = record<TVtrEmulation>();
    const std::string_view type = textIn(line.type);
    // The type is printed by its length, so it needs no closing zero. Adding 0 makes a plain
    // number of the stored baud rate.
    io::printf("\n----------------- VtrEmulation state ----------------------\n name = '%s', cd = %#x, co = %#x"
               "\n--------------------- Environment -------------------------"
               "\n type = '%.*s'\n port = %d\n parity = %d\n stopbit = %d\n trib = %d\n baudrate = %u"
               "\n enable = %d, tableIndex = %d, deviceID = %d, deviceIdx = %d\n",
               GetName(), address.cd, address.co, static_cast<int>(type.size()), type.data(), line.port, line.parity,
               line.stopbit, line.trib, line.baudrate + 0, port.enable, port.tableIndex, port.deviceID, port.deviceIdx);
    printProtocols("protocols");
    return true;
}
