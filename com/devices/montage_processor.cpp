#include "com/devices/montage_processor.h"

#include "com/logs/error_log.h"
#include "com/messages/check_result.h"
#include "platform/io/io.h"

#include <algorithm>

// --- what both have in common --------------------------------------------------------------------------------------

static constexpr u32 READOUTS[] = {0, 1, 2};  // frame, field 1, field 2

// A picture is frozen for one of the three ways of reading it out.
template <class T>
static void freeze(CMessageTarget& object, CVideoObjectMsg& msg, const Keyword&)
{
    T& state = object.record<T>();
    Reader data(msg.data);
    u8 readout = 0, isOn = 0;
    if (!msg.hasValue() || !data.take(readout) || !data.take(isOn))
        return msg.refuse();
    state.freezeIndex = std::min<u8>(readout, std::size(READOUTS) - 1);
    if (readout >= std::size(READOUTS)) {
        SYSTEM_ERROR("illegal index!");
        CErrorBox::GetInstance()->WriteToLogFile("index=%i, size=%i, ac=%i \n", readout,
                                                 static_cast<int>(std::size(READOUTS)), msg.argumentClass);
        return msg.refuse();
    }
    state.freezeOn[readout] = msg.isStep() ? state.freezeOn[readout] == 0 : isOn != 0;
}

template <class T>
static void checkFreeze(CMessageTarget& object, CVideoObjectMsg& msg, const Keyword&)
{
    T& state = object.record<T>();
    bool isSound = state.freezeIndex < std::size(READOUTS);
    if (!isSound)
        state.freezeIndex = 0;
    for (u8& isOn : state.freezeOn) {
        isSound &= isOn <= 1;
        if (isOn > 1 || msg.bfd.andInit)
            isOn = 0;
    }
    msg.returnValue = checkResult(msg, isSound);
}

// The source follows a byte that says whether it shall be taken at all.
template <class Object>
static void setExternally(CMessageTarget& object, CVideoObjectMsg& msg, const Keyword&)
{
    if (!msg.hasValue() || msg.data.empty() || msg.data[0] == 0)
        return msg.refuse();
    CVideoObjectMsg plain = msg;
    plain.kw = Object::Source;
    plain.data = msg.data.subspan(1);
    plain.bfd = {.actuate = true};
    object.CMessageTarget::ParseMessage(plain);
}

template <class Object, class T>
static constexpr std::array<Keyword, 5> commonRows()
{
    return {{
        {Object::Source, AT(T, source), input(allInputs)},
        {Object::OutputMode, AT(T, outputMode), oneOf(READOUTS, wraps)},
        {Object::Freeze, {.actuate = freeze<T>, .check = checkFreeze<T>, .at = AT(T, freezeOn)}},
        {Object::Grab, AT(T, grab), oneOf(READOUTS, wraps)},
        {Object::SetExtAux, {.actuate = setExternally<Object>, .alsoMarks = {Object::Source}}},
    }};
}

// --- montage processor ---------------------------------------------------------------------------------------------

const KeywordTable& CMpMontProc::keywords()
{
    using T = TMpMontProc;
    static constexpr Rule level = range(0, 4095), around = range(-2048, 2047), turning = range(-2048, 2047, wraps);
    static constexpr u32 latchModes[] = {0, 1, 2, 3};
    static constexpr Special excludes{.then = call<&CMpMontProc::releaseOther>};
    // clang-format off
    static constexpr Keyword own[] = {
        {PositionOn,     AT(T, positionOn),     onOff,      0,     excludes},
        {PositionH,      AT(T, positionH),      around},
        {PositionV,      AT(T, positionV),      around},
        {PositionCenter, {.manner = unmarked, .actuate = call<&CMpMontProc::center>}},
        {Coupled,        AT(T, coupled),        onOff},
        {StrobeOn,       AT(T, strobeOn),       onOff},
        {StrobeLive,     AT(T, strobeLive),     level,      0xFFF},
        {StrobeFreeze,   AT(T, strobeFreeze),   level,      0xFFF},
        {LatchMode,      AT(T, latchMode),      oneOf(latchModes, wraps)},
        {LatchWidth,     AT(T, latchWidth),     level,      0x7FF},
        {LatchOn,        AT(T, latchOn),        onOff,      0,     excludes},
        {Crop,           AT(T, crop),           onOff},
        {PixmanOn,       AT(T, pixManOn),       onOff},
        {LumInvert,      AT(T, lumInvert),      onOff},
        {SatInvert,      AT(T, satInvert),      onOff},
        {HueInvert,      AT(T, hueInvert),      onOff},
        {LumKill,        AT(T, lumKill),        onOff},
        {SatKill,        AT(T, satKill),        onOff},
        {HueKill,        AT(T, hueKill),        onOff},
        {Solarization,   AT(T, solarization),   level},
        {Posterization,  AT(T, posterization),  level},
        {Palette,        AT(T, palette),        level},
        {ModLum,         AT(T, modLuminance),   around},
        {ModSat,         AT(T, modSaturation),  around},
        {HueShift,       AT(T, hueShift),       around},
        {LumManipOn,     AT(T, lumManipOn),     onOff},
        {SatManipOn,     AT(T, satManipOn),     onOff},
        {HueManipOn,     AT(T, hueManipOn),     onOff},
        {EffectsOn,      AT(T, effectsOn),      onOff},
        {ColGenLimit,    AT(T, colGenLimit),    level,      0,     {stays}},
        {ColGenLimitOn,  AT(T, colGenLimitOn),  onOff,      0,     {stays}},
        {ColGenFloat,    AT(T, colGenFloat),    range(0, 3)},
        {ColGenSoft,     AT(T, colGenSoft),     level},
        {ColGenPosition, AT(T, colGenPosition), around},
        {ColGenAngle,    AT(T, colGenAngle),    turning},
        {ColGen1Hue,     AT(T, colGen1Hue),     turning},
        {ColGen1Chroma,  AT(T, colGen1Chroma),  level},
        {ColGen1Lum,     AT(T, colGen1Lum),     level},
        {ColGen1Illegal, AT(T, colGen1Illegal), range(0, 2)},
        {ColGen2Hue,     AT(T, colGen2Hue),     turning},
        {ColGen2Chroma,  AT(T, colGen2Chroma),  level},
        {ColGen2Lum,     AT(T, colGen2Lum),     level},
        {ColGen2Illegal, AT(T, colGen2Illegal), range(0, 2)},
    };
    // clang-format on
    static constexpr auto rows = joined(own, commonRows<CMpMontProc, T>());
    static constexpr TraceLine traces[] = {{eachKeyword, 1, "CMpMontProc::ParseMessage()  : kw=0x%-2.2x\n"}};
    static constexpr KeywordTable table(records<T>(), rows, ColGen2Illegal, usual, allOperational, refusedOnConsole,
                                        traces);
    return table;
}

// The picture is either positioned or latched.
void CMpMontProc::releaseOther(CVideoObjectMsg&, const Keyword& row)
{
    TMpMontProc& state = record<TMpMontProc>();
    if (row.kw == PositionOn && state.positionOn != 0)
        state.latchOn = 0;
    if (row.kw == LatchOn && state.latchOn != 0)
        state.positionOn = 0;
    feedbackBits.Set(PositionOn);
    feedbackBits.Set(LatchOn);
}

void CMpMontProc::center(CVideoObjectMsg& msg, const Keyword&)
{
    enum : u8 { BOTH, HORIZONTAL, VERTICAL };
    TMpMontProc& state = record<TMpMontProc>();
    const u8 which = Reader(msg.data).take<u8>();
    if (which != VERTICAL)
        state.positionH = 0;
    if (which != HORIZONTAL)
        state.positionV = 0;
    feedbackBits.Set(PositionH);
    feedbackBits.Set(PositionV);
}

static const char* nameOfReadout(u8 readout)
{
    static constexpr const char* NAMES[] = {"frame", "field1", "field2"};
    return readout < std::size(NAMES) ? NAMES[readout] : "?";
}

bool CMpMontProc::OnShowState()
{
    static constexpr const char* LATCHES[] = {"horiz", "vert", "horiz+vert", "horiz+vert+inv"};
    const TMpMontProc& s = record<TMpMontProc>();
    const auto isOn = [](const char* name, u8 flag) { io::printf("  %-13s=%s\n", name, flag != 0 ? "true" : "false"); };
    io::printf("CMpMontProc : OnShowState()\n-----------------------------\nState :\n  freezeIndex  =%d\n",
               s.freezeIndex);
    isOn("freezeOn[0]", s.freezeOn[0]);
    isOn("freezeOn[1]", s.freezeOn[1]);
    isOn("freezeOn[2]", s.freezeOn[2]);
    io::printf("  outputMode   =%d (%s)\n  grab         =%d\n", s.outputMode, nameOfReadout(s.outputMode), s.grab);
    isOn("positionOn", s.positionOn);
    io::printf("  positionH    =%d\n  positionV    =%d\n  source.input =0x%-2.2x\n  strobeLive   =%d\n"
               "  strobeFreeze =%d\n  latchWidth   =%d\n  solarization =%d\n  posterization=%d\n  palette      =%d\n"
               "  modLuminance =%d\n  modSaturation=%d\n  hueShift     =%d\n",
               s.positionH + 0, s.positionV + 0, s.source.input, s.strobeLive + 0, s.strobeFreeze + 0, s.latchWidth + 0,
               s.solarization + 0, s.posterization + 0, s.palette + 0, s.modLuminance + 0, s.modSaturation + 0,
               s.hueShift + 0);
    isOn("coupled", s.coupled);
    isOn("strobeOn", s.strobeOn);
    io::printf("  latchMode    =%d (%s)\n", s.latchMode, LATCHES[s.latchMode & 3]);
    for (const auto& [name, flag] : {std::pair{"latchOn", s.latchOn},
                                     {"crop", s.crop},
                                     {"pixManOn", s.pixManOn},
                                     {"lumInvert", s.lumInvert},
                                     {"satInvert", s.satInvert},
                                     {"hueInvert", s.hueInvert},
                                     {"lumKill", s.lumKill},
                                     {"satKill", s.satKill},
                                     {"hueKill", s.hueKill},
                                     {"effectsOn", s.effectsOn}})
        isOn(name, flag);
    io::printf("-----------------------------\n");
    return true;
}

// --- video store ---------------------------------------------------------------------------------------------------

const KeywordTable& CMpVideoStore::keywords()
{
    using T = TMpVideoStore;
    static constexpr Keyword own[] = {
        {PositionOn, AT(T, positionOn), onOff},
        {PositionH, AT(T, position), range(-2048, 2047)},
        {PositionCenter, {.manner = unmarked, .actuate = call<&CMpVideoStore::center>}},
    };
    static constexpr auto rows = joined(own, commonRows<CMpVideoStore, T>());
    static constexpr KeywordTable table(records<T>(), rows, SetExtAux, usual, allOperational, refusedOnConsole);
    return table;
}

void CMpVideoStore::center(CVideoObjectMsg&, const Keyword&)
{
    record<TMpVideoStore>().position = 0;
    feedbackBits.Set(PositionH);
}

bool CMpVideoStore::OnShowState()
{
    const TMpVideoStore& s = record<TMpVideoStore>();
    io::printf("CMpVideoStore : OnShowState()\n-----------------------------\nState :\n  freezeIndex=%d\n"
               "  freezeOn[i]=%d\n  freezeOn[i]=%d\n  freezeOn[i]=%d\n  outputMode=%d\n  grab=%d\n"
               "  positionOn=%s\n  position=%d\n  source.input=%d\n"
               "-----------------------------\n",
               s.freezeIndex, s.freezeOn[0], s.freezeOn[1], s.freezeOn[2], s.outputMode, s.grab,
               s.positionOn != 0 ? "true" : "false", s.position + 0, s.source.input);
    return true;
}
