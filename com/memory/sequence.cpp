#include "com/memory/sequence.h"

#include "com/core/text.h"

#include <algorithm>
#include <bit>

// --- messages ------------------------------------------------------------------------------------------------------

namespace {

enum Part : u8 { NOTHING, HOLD, DURATION, COURSE, LOOPS, IDENTITY, TIME, TIME_WITH_FLAGS, TRANSPORT, COMMAND, REFUSED };

// What follows the type, in order.
constexpr std::array<Part, 3> PARTS[STEP_TYPES] = {
    {},
    {},
    {},
    {HOLD, IDENTITY},
    {HOLD, IDENTITY},
    {HOLD, IDENTITY},
    {LOOPS},
    {LOOPS},
    {DURATION},
    {DURATION},
    {DURATION},
    {DURATION, COURSE},
    {IDENTITY},
    {IDENTITY},
    {},
    {DURATION},
    {TIME},
    {REFUSED},
    {REFUSED},
    {TRANSPORT, TIME_WITH_FLAGS, IDENTITY},
    {TIME, IDENTITY},
    {IDENTITY},
    {TRANSPORT, LOOPS, IDENTITY},
    {COMMAND},
};

// The command itself stays in the mainframe.
bool takeCommand(Fields& data, TSequenceObjectTriggerCmdName& step)
{
    constexpr std::size_t LONGEST = 1023;
    std::string_view name;
    Stored<u16> length;
    if (!data.takeText("cmd.name", name))
        return false;
    storeTerminated(step.name, name);
    return data.take("cmd.ip", step.ip) && data.take("cmd.port", step.port) &&
           data.take("cmd.destination", step.destination) && data.take("cmd.cmdlen", length) &&
           ((length <= LONGEST && length <= data.rest().size()) || data.lacks("cmd", "cmd.cmd"));
}

bool take(Part part, Fields& data, TSequenceObjectTriggerCmdName& step)
{
    switch (part) {
    case NOTHING:
        return true;
    case HOLD:
        return data.take("obj.holdTime", step.holdTime);
    case DURATION:
        return data.take("obj.duration", step.duration);
    case COURSE:
        return data.take("obj.tension", step.tension) && data.take("obj.bias", step.bias) &&
               data.take("obj.continuity", step.continuity) && data.take("obj.weight", step.weight);
    case LOOPS:
        return data.take("obj.loopCount", step.loopCount);
    case IDENTITY:
        return data.take("obj.objectIdentity", step.objectIdentity);
    case TIME:
        return data.takeTime("obj.absoluteTime", step.absoluteTime, TBinaryTime::maskBits);
    case TIME_WITH_FLAGS:
        return data.takeTime("obj.absoluteTime", step.absoluteTime, TBinaryTime::allBits);
    case TRANSPORT:
        return data.take("obj.tmc", step.tmc);
    case COMMAND:
        return takeCommand(data, step);
    default:
        return false;
    }
}

void put(Part part, Writer& data, const TSequenceObjectTriggerCmdName& step)
{
    switch (part) {
    case HOLD:
        data.put(step.holdTime);
        break;
    case DURATION:
        data.put(step.duration);
        break;
    case COURSE:
        for (const auto value : {step.tension, step.bias, step.continuity, step.weight})
            data.put(value);
        break;
    case LOOPS:
        data.put(step.loopCount);
        break;
    case IDENTITY:
        data.put(step.objectIdentity);
        break;
    case TIME:
        data.put(step.absoluteTime.bcd());
        break;
    case TIME_WITH_FLAGS:
        data.put(std::bit_cast<TBinaryTimeSpeed>(step.absoluteTime).bcd());
        break;
    case TRANSPORT:
        data.put(step.tmc);
        break;
    case COMMAND:
        data.putText(terminatedIn(step.name));
        data.put(step.ip);
        data.put(step.port);
        data.put(step.destination);
        data.put(u16{0});
        break;
    default:
        break;
    }
}

}  // namespace

void putStep(Writer& data, const TSequenceObjectTriggerCmdName& step)
{
    data.put(step.seqObjType);
    if (step.seqObjType < STEP_TYPES)
        for (const Part part : PARTS[step.seqObjType])
            put(part, data, step);
}

bool takeStep(Fields& data, u8& operation, u8& clipboard, TSequenceObjectTriggerCmdName& step)
{
    step = {};
    if (!data.take("obj.seqObjIndex", step.seqObjIndex) || !data.take("operationMode", operation))
        return false;
    if (operation == DELETE_STEP)
        return true;
    if ((operation >= CUT_STEP && operation <= PASTE_BEFORE) || operation == PASTE_AFTER)
        return data.take("clipBoardIndex", clipboard);
    return data.take("obj.seqObjType", step.seqObjType) && step.seqObjType < STEP_TYPES &&
           std::ranges::all_of(PARTS[step.seqObjType], [&](Part part) { return take(part, data, step); });
}

// --- names ---------------------------------------------------------------------------------------------------------

// A port has its kind in the high half, and its number in the low one, which counts from 1.
static std::string portName(unsigned port, bool isInput)
{
    const unsigned kind = port >> 4, number = port & 0xF;
    std::string name = isInput      ? (kind == 0   ? "GPI  "
                                       : kind == 8 ? "PGPI "
                                                   : "GPI??")
                       : kind == 0  ? "GPO  "
                       : kind == 1  ? "EGPO "
                       : kind == 4  ? "TGPI "
                       : kind == 8  ? "PGPO "
                       : kind == 12 ? "TPGI "
                                    : "GPO??";
    name.back() = number > 0 && number <= ((port & 0x80) != 0 ? 6u : 8u) ? static_cast<char>('0' + number) : '?';
    return name;
}

std::string SeqObjTypeName(const TSequenceObjectTriggerCmdName& step)
{
    static constexpr const char* NAMES[STEP_TYPES] = {
        "     ", "Start", "  End", "KF   ", "SN   ", "TL   ", "Loop ", "ELoop", "Trans", "Trans", "TSLin", "TSmth",
        "GPO  ", "GPI  ", "User ", "Hold ", "TOD  ", "Sync ", "TKF ",  "TMC  ", "TC   ", "MaK  ", "PBus ", "CMD??"};
    static constexpr const char* MOTIONS[] = {"Stop ",  "Play ", "Var  ", "Ffwd", "Jog  ",
                                              "Step  ", "Cue  ", "CueIn", "CuOut"};
    switch (step.seqObjType) {
    case GPO_STEP:
    case GPI_STEP:
        return step.objectIdentity == 0 ? NAMES[step.seqObjType]
                                        : portName(step.objectIdentity, step.seqObjType == GPI_STEP);
    case TRANSPORT_STEP:
        if (step.tmc == TMC_WIND && std::bit_cast<TBinaryTimeSpeed>(step.absoluteTime).Speed() < 0)
            return "Frew";
        return step.tmc < std::size(MOTIONS) ? std::string(MOTIONS[step.tmc]).substr(0, 5) : "TMC??";
    case COMMAND_STEP:
        return std::string(terminatedIn(step.name).substr(0, 5));
    default:
        return step.seqObjType < STEP_TYPES ? NAMES[step.seqObjType] : "?????";
    }
}

const char* TransTypeName(u8 type)
{
    return type == TRANSITION_STEP || type == LINEAR_STEP ? "Linear    "
           : type == S_LINEAR_STEP                        ? "SLinear   "
           : type == SMOOTH_STEP                          ? "Smooth    "
                                                          : "???       ";
}
