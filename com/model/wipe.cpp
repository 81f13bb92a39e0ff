#include "com/model/wipe.h"

#include "com/core/paging.h"
#include "com/core/panel.h"
#include "com/logs/error_log.h"
#include "com/model/wipe_trace.h"
#include "platform/io/io.h"

#include <algorithm>

// --- patterns ----------------------------------------------------------------------------------------------------

// clang-format off
static constexpr u32 FIXED_PATTERNS[] = {
    1, 2, 3, 4, 5, 6, 23, 24, 25, 26, 41, 42, 61, 62, 63, 64, 80, 81, 82, 83, 84, 85, 86, 87, 88, 89, 90, 91, 92,
    93, 94, 95, 170, 171, 182, 183, 184, 185, 186, 187, 188, 189, 190, 235, 244, 247,
}, MOVABLE_PATTERNS[] = {
    7, 9, 20, 21, 22, 27, 28, 29, 30, 45, 46, 47, 100, 101, 102, 103, 110, 119, 120, 122, 124, 128, 130, 132, 133,
    134, 135, 136, 137, 138, 140, 141, 142, 143, 144, 145, 146, 147, 148, 149, 150, 151, 152, 153, 160, 161, 162,
    163, 164, 165, 166, 167, 168, 169, 191, 192, 193, 194, 195, 196, 201, 202, 203, 204, 205, 207, 210, 211, 213,
    214,
}, NORVEX_PATTERNS[] = {
    1, 2, 3, 4, 5, 6, 7, 9, 20, 21, 22, 41, 42, 44, 47, 61, 62, 63, 64, 71, 72, 80, 85, 86, 87, 101, 103, 107, 112,
    113, 119, 122, 127, 128, 129, 130, 132, 191, 261, 301, 302, 303, 323, 326, 344, 345, 501, 502, 503, 504, 505,
    506, 507, 508, 509, 510, 511, 512, 513,
};
// clang-format on

static constexpr auto PATTERNS = [] {
    std::array<u32, std::size(FIXED_PATTERNS) + std::size(MOVABLE_PATTERNS)> all{};
    std::ranges::merge(FIXED_PATTERNS, MOVABLE_PATTERNS, all.begin());
    return all;
}();
static_assert(std::ranges::adjacent_find(PATTERNS, std::greater_equal{}) == PATTERNS.end());

bool CWipe::IsPosAvail(int pattern)
{
    const auto wanted = static_cast<u32>(pattern);
    if (!std::ranges::binary_search(PATTERNS, wanted)) {
        SYSTEM_ERROR("illegal pattern no");
        CErrorBox::GetInstance()->WriteToLogFile("no = %i\n", pattern);
    }
    return std::ranges::binary_search(MOVABLE_PATTERNS, wanted);
}

// --- rows --------------------------------------------------------------------------------------------------------

static constexpr Field wholeShape{offsetof(TWipe, modShape), 1, 2, State::operational, 2, true};

const KeywordTable& CWipe::keywords()
{
    using T = TWipe;
    static constexpr Rule level = range(0, 4095), around = range(-2048, 2047), turning = range(-2048, 2047, wraps),
                          hue = turning.keptUpTo(4095);
    static constexpr u32 modes[] = {0, 1, 2, 255};
    static constexpr Step asItIs = [](CMessageTarget&, CVideoObjectMsg&, const Keyword&) {},
                          sound = [](CMessageTarget&, CVideoObjectMsg&msg, const Keyword&) {
                              msg.returnValue = CHK_OK;
                          };
    static constexpr Special norvex{.on = NORVEX_MF}, fixed{.on = FIXED, .actuate = asItIs}, external{.on = EXTERNAL};
    static constexpr Special pattern{.actuate = call<&CWipe::setPattern>, .alsoMarks = {ModifiersAvailable}},
        norvexPattern{.on = NORVEX_MF, .actuate = call<&CWipe::setPattern>, .alsoMarks = {ModifiersAvailable}};
    static constexpr Special ofPanel{.manner = unmarked, .alsoMarks = {PositionOn, ExtPositionOn}};
    // clang-format off
    static constexpr Keyword rows[] = {
        {PatternNo,              AT(T, patNo),            oneOf(NORVEX_PATTERNS), 1, norvexPattern},
        {PatternNo,              AT(T, patNo),            oneOf(PATTERNS),      1,   pattern},
        {PatternNoCombine,       AT(T, patNoComb),        oneOf(NORVEX_PATTERNS), 101, norvexPattern},
        {PatternNoCombine,       AT(T, patNoComb),        oneOf(PATTERNS),      101, pattern},
        {PatternNoUser,          AT(T, patNoUser),        range(0, 30),         0,   {.then = call<&CWipe::markAll>}},
        {ModifiersAvailable, {.check = sound}},
        {ResetModifiers, {.manner = unmarked, .actuate = call<&CWipe::resetModifiers>, .check = sound,
                          .alsoMarks = {PositionCouple, ModulationDirection}}},
        {SoftnessOn,             AT(T, softOn),           onOff},
        {Softness,               AT(T, soft),             level},
        {SoftnessSymetry,        AT(T, softSym),          around},
        {BorderOn,               AT(T, brdOn),            onOff},
        {BorderWidth,            AT(T, brdWidth),         around,               128},
        {BorderOpacity,          AT(T, brdOpac),          level,                4095},
        {RotationOn,             AT(T, rotOn),            onOff},
        {RotationMode,           AT(T, rotMode),          oneOf(modes),         0,   norvex},
        {RotationMode,           AT(T, rotMode),          range(0, 2)},
        {RotationCouple,         AT(T, rotCouple),        around},
        {RotationAngle,          AT(T, rotAngle),         turning},
        {RotationSpeed,          AT(T, rotSpeed),         around},
        {PositionOn,             AT(T, posOn),            onOff},
        {ExtPositionOn,          AT(T, extPosOn),         onOff},
        {PositionCouple,         AT(T, posCouple),        onOff},
        {PositionH,              AT(T, posH),             around,               0,   fixed},
        {PositionH,              AT(T, posH),             turning,              0,   external},
        {PositionH,              AT(T, posH),             around},
        {PositionV,              AT(T, posV),             around,               0,   fixed},
        {PositionV,              AT(T, posV),             turning,              0,   external},
        {PositionV,              AT(T, posV),             around},
        {PositionCenter, {.manner = unmarked, .actuate = asItIs, .alsoMarks = {PositionH, PositionV}}},
        {Size,                   AT(T, patSize),          level,                2048, {.check = call<&CWipe::checkSize>}},
        {PatternMemoryOn,        AT(T, patMemOn),         onOff},
        {CpPositionOn,           AT(T, posOn),            onOff,                0,   ofPanel},
        {CpExtPositionOn,        AT(T, extPosOn),         onOff,                0,   ofPanel},
        {VideoInBorderOn,        AT(T, VidbrdOn),         onOff},
        {MultiOn,                AT(T, multiOn),          onOff},
        {OMulti,                 AT(T, oMulti),           level,                0,   {.check = unchecked}},
        {HMulti,                 AT(T, hMulti),           level},
        {VMulti,                 AT(T, vMulti),           level},
        {XMulti,                 AT(T, xMulti),           level},
        {AspectOn,               AT(T, aspectOn),         onOff},
        {Ratio,                  AT(T, ratio),            around},
        {StretchH,               AT(T, stretchH),         level},
        {StretchV,               AT(T, stretchV),         level},
        {ModulationFrequency,    AT(T, modFreq),          level},
        {ModulationOn,           AT(T, modOn),            onOff},
        {ModulationLock,         AT(T, modLock),          onOff},
        {ModulationShape,        AT(T, modShape[0]),      range(0, 3),          0,   norvex},
        {ModulationShape,        wholeShape,              level},
        {ModulationShift,        AT(T, modShift),         turning},
        {ModulationSpeed,        AT(T, modSpeed),         around},
        {ModulationAmplitude,    AT(T, modAmpl),          level},
        {ModulationDirection,    AT(T, modDir),           range(0, 2)},
        {MatrixModifOn,          AT(T, mtxModifOn),       onOff},
        {MatrixHMulti,           AT(T, mtxHMulti),        level},
        {MatrixVMulti,           AT(T, mtxVMulti),        level},
        {MatrixBlockSize,        AT(T, mtxBlkSize),       level},
        {NormalReverse,          AT(T, normalRev),        onOff},
        {Reverse,                AT(T, reverse),          onOff},
        {DirectionWipe,          AT(T, dirWipe),          onOff},
        {TextureOn,              AT(T, textureOn),        onOff},
        {UserWipeName, {.manner = unmarked, .actuate = call<&CWipe::nameUserWipe>}},
        {Combine,                AT(T, combine),          around},
        {CombineMode,            AT(T, combMode),         oneOf(modes),         255, {.on = NORVEX_MF, .alsoMarks = {ModifiersAvailable}}},
        {CombineMode,            AT(T, combMode),         oneOf(modes),         0,   {.alsoMarks = {ModifiersAvailable}}},
        {CombineOn,              AT(T, combOn),           onOff},
        {Format16To9,            AT(T, format16To9),      onOff,                0,   {.manner = stays, .actuate = asItIs}},
        {ModulationOnV,          AT(T, modOnV),           onOff},
        {ModulationLockV,        AT(T, modLockV),         onOff},
        {ModulationFrequencyV,   AT(T, modFreqV),         level},
        {ModulationAmplitudeV,   AT(T, modAmplV),         level},
        {ModulationShapeV,       AT(T, modShape[1]),      range(0, 3),          0,   norvex},
        {ModulationShiftV,       AT(T, modShiftV),        turning},
        {ModulationSpeedV,       AT(T, modSpeedV),        around},
        {SplitOn,                AT(T, splitOn),          onOff},
        {SplitOffset,            AT(T, oMulti),           around.keptUpTo(4095)},
        {ColBorderLimit,         AT(T, colBorderLimit),   level,                4095, {stays}},
        {ColBorderLimitOn,       AT(T, colBorderLimitOn), onOff,                1,   {stays}},
        {ColBorderFloat,         AT(T, colBorderFloat),   range(0, 3)},
        {ColBorderSoft,          AT(T, colBorderSoft),    level},
        {ColBorderPosition,      AT(T, colBorderPosition), around},
        {ColBorderAngle,         AT(T, colBorderAngle),   turning},
        {ColBorder1Hue,          AT(T, colBorder1Hue),    hue},
        {ColBorder1Chroma,       AT(T, colBorder1Chroma), level},
        {ColBorder1Lum,          AT(T, colBorder1Lum),    level},
        {ColBorder1Illegal,      AT(T, colBorder1Illegal), range(0, 2)},
        {ColBorder2Hue,          AT(T, colBorder2Hue),    hue},
        {ColBorder2Chroma,       AT(T, colBorder2Chroma), level},
        {ColBorder2Lum,          AT(T, colBorder2Lum),    level},
        {ColBorder2Illegal,      AT(T, colBorder2Illegal), range(0, 2)},
    };
    static constexpr TraceLine traces[] = {
        {PatternNo,       2, "void CWipeBase::KwPatternNo (CVideoObjectMsg &)\n",       TraceLine::heard, TRACE_CALLS},
        {CpPositionOn,    2, "void CWipeBase::KwCpPositionOn (CVideoObjectMsg &)\n",    TraceLine::heard, TRACE_CALLS},
        {CpExtPositionOn, 2, "void CWipeBase::KwCpExtPositionOn (CVideoObjectMsg &)\n", TraceLine::heard, TRACE_CALLS},
        {ResetModifiers,  2, "void CWipeBase::ActuateModifierReset ()\n",               TraceLine::actuated, TRACE_CALLS},
        {UserWipeName,    3, "void CWipeBase::KwUserWipeName (CVideoObjectMsg &)\n",    TraceLine::heard, TRACE_CALLS},
        {StoreUserWipe,   3, "void CWipeBase::KwStoreUserWipe (CVideoObjectMsg &)\n",   TraceLine::heard, TRACE_CALLS},
        {InitPatternList, 3, "void CWipeBase::KwInitPatternList (CVideoObjectMsg &)\n", TraceLine::heard, TRACE_CALLS},
    };
    // clang-format on
    static constexpr Refusal refusal{Refusal::inLog, "Keyword not supported", "CD=0x%x CO=0x%x KW=0x%x\n"};
    static constexpr KeywordTable table(records<T>(), rows, ColBorder2Illegal, usual, allOperational, refusal, traces);
    return table;
}

// A pattern moves only while its position is on, and goes round while it is positioned from outside.
u8 CWipe::variant() const
{
    const TWipe& wipe = record<TWipe>();
    return static_cast<u8>(mainframeKind() | (wipe.posOn == 0 ? FIXED : 0) | (wipe.extPosOn == 1 ? EXTERNAL : 0));
}

// --- special keywords --------------------------------------------------------------------------------------------

// It answers nobody: who wants to know asks the mainframe.
void CWipe::ParseMessage(CVideoObjectMsg& msg)
{
    msg.bfd.feedback = false;
    traceWipe(msg, address);
    CVideoObject::ParseMessage(msg);
}

// There is no next pattern: the numbers have gaps. A Norvex mainframe names the new one in a step as well.
void CWipe::setPattern(CVideoObjectMsg& msg, const Keyword& row)
{
    Stored<u16> sent;
    if (!Reader(msg.data).take(sent))
        return msg.refuse();
    const bool namesIt = (row.special.on & NORVEX_MF) != 0 || (msg.hasValue() && !msg.isStep());
    if (namesIt && row.rule.allows(sent))
        store(row.field, 0, sent);
}

void CWipe::resetModifiers(CVideoObjectMsg&, const Keyword&)
{
    struct Modifier {
        u8 kw;
        Stored<s16> value = 0;
    };
    // clang-format off
    static constexpr Modifier ALL[] = {
        {RotationOn}, {RotationAngle}, {RotationSpeed}, {RotationCouple},
        {PositionOn}, {ExtPositionOn}, {PositionH}, {PositionV},
        {SoftnessOn}, {Softness}, {SoftnessSymetry},
        {ModulationOn}, {ModulationShape}, {ModulationShift}, {ModulationSpeed}, {ModulationFrequency},
        {ModulationAmplitude, 409},
        {MultiOn}, {HMulti}, {VMulti}, {OMulti}, {XMulti}, {AspectOn}, {Ratio}, {StretchH}, {StretchV},
        {BorderOn}, {BorderWidth, 100}, {BorderOpacity, 4095}, {VideoInBorderOn},
        {MatrixModifOn}, {MatrixHMulti}, {MatrixVMulti}, {MatrixBlockSize},
    }, OF_NORVEX[] = {
        {CombineMode, 255}, {Combine}, {SplitOn}, {SplitOffset}, {RotationMode, 255},
        {ModulationLock}, {ModulationOnV}, {ModulationLockV}, {ModulationFrequencyV}, {ModulationAmplitudeV, 409},
        {ModulationShapeV}, {ModulationShiftV}, {ModulationSpeedV},
    };
    // clang-format on
    const auto reset = [this](std::span<const Modifier> values) {
        for (const auto& [kw, value] : values) {
            store(row(kw)->field, 0, value);
            feedbackBits.Set(kw);
        }
    };
    reset(ALL);
    record<TWipe>().modMulti = 0;
    if (mainframeKind() != OTHER_MF)
        reset(OF_NORVEX);
}

// What the generator makes of the size has no keywords of its own.
void CWipe::checkSize(CVideoObjectMsg& msg, const Keyword& row)
{
    TWipe& wipe = record<TWipe>();
    const auto isSize = [](int size) { return size >= 0 && size <= 4095; };
    msg.returnValue = check(row, msg.bfd.andInit);
    if (msg.bfd.andInit || !isSize(wipe.limSize) || wipe.limitOn > 1)
        wipe.limSize = wipe.limClip = wipe.limitOn = 0;
    if (msg.bfd.andInit || !isSize(wipe.bendSize))
        wipe.bendSize = wipe.bendClip = 0;
    if (msg.bfd.andInit)
        wipe.delta = 0;
}

void CWipe::nameUserWipe(CVideoObjectMsg& msg, const Keyword&)
{
    constexpr u8 LAST_USER_WIPE = 30;
    Reader data(msg.data);
    const u8 number = std::min(data.take<u8>(), LAST_USER_WIPE);
    traceFrom(5, "userWipeKeyNo = %i\n", number);
    if (number != 0 && !data.rest().empty())
        thePanel->nameUserWipe(number, data.takeText());
}

// Older records lack the last values.
int CWipe::RecallExtra(std::span<const u8> stored, unsigned modifiers)
{
    constexpr std::size_t WITHOUT_LIMITS = 148, LAST_WITHOUT_DELTA = 153;
    constexpr u32 ALL_BUT_STEPS = 0xFF80;
    if (traces(ALL_BUT_STEPS, 3))
        DebugPrint("CWipeBase :: RecallExtra\nCWipeBase :: RecallState\n");
    TWipe& wipe = record<TWipe>();
    const int count = CVideoObject::RecallExtra(stored, modifiers);
    if ((modifiers & FROM_FILE) == 0)
        wipe.patNoUser = 0;
    if (stored.size() == WITHOUT_LIMITS)
        wipe.limSize = wipe.limClip = wipe.bendSize = wipe.bendClip = wipe.limitOn = 0;
    if (stored.size() <= LAST_WITHOUT_DELTA)
        wipe.delta = 0;
    return count;
}

// --- for the shell -----------------------------------------------------------------------------------------------

bool CWipe::OnShowState()
{
    using T = TWipe;
    static constexpr struct {
        Field field;
        const char* form;
    } VALUES[] = {
        // clang-format off
        {AT(T, patNo), "patNo      %04x : "},
        {AT(T, patNoComb), "patNoComb  %04x : "},
        {AT(T, patNoUser), "patNoUser  %04x : "},
        {AT(T, patMemOn), "patMemOn      %x\n"},
        {AT(T, softOn), "softOn        %x : "},
        {AT(T, soft), "soft       %04x : "},
        {AT(T, softSym), "softSym    %04x\n"},
        {AT(T, brdOn), "brdOn         %x : "},
        {AT(T, VidbrdOn), "VidbrdOn      %x : "},
        {AT(T, brdWidth), "brdWidth   %04x : "},
        {AT(T, brdOpac), "brdOpac    %04x\n"},
        {AT(T, rotOn), "rotOn         %x : "},
        {AT(T, rotMode), "rotMode      %02x : "},
        {AT(T, rotCouple), "rotCouple  %04x : "},
        {AT(T, rotAngle), "rotAngle   %04x\n"},
        {AT(T, rotSpeed), "rotSpeed   %04x\n"},
        {AT(T, posOn), "posOn         %x : "},
        {AT(T, extPosOn), "extPosOn     %02x : "},
        {AT(T, posCouple), "posCouple    %02x\n"},
        {AT(T, posH), "posH       %04x : "},
        {AT(T, posV), "posV       %04x\n"},
        {AT(T, patSize), "patSize    %04x : "},
        {{}, "tranSize   %04x : "},
        {{}, "tranClip   %04x\n"},
        {{}, "patternKey %04x\n"},
        {AT(T, bendSize), "bendSize   %04x : "},
        {AT(T, bendClip), "bendClip   %04x : "},
        {AT(T, multiOn), "multiOn       %x\n"},
        {AT(T, limSize), "limSize    %04x : "},
        {AT(T, limClip), "limClip    %04x : "},
        {AT(T, limitOn), "limitOn       %x\n"},
        {AT(T, oMulti), "oMulti     %04x : "},
        {AT(T, hMulti), "hMulti     %04x : "},
        {AT(T, vMulti), "vMulti     %04x : "},
        {AT(T, xMulti), "xMulti     %04x\n"},
        {AT(T, aspectOn), "aspectOn     %02x : "},
        {AT(T, ratio), "ratio      %04x : "},
        {AT(T, stretchH), "stretchH   %04x : "},
        {AT(T, stretchV), "stretchV   %04x\n"},
        {AT(T, modOn), "modOn         %x\n"},
        {AT(T, modDir), "modDir       %02x : "},
        {AT(T, modLock), "modLock      %02x : "},
        {AT(T, modMulti), "modMulti   %04x : "},
        {wholeShape, "modShape   %04x\n"},
        {AT(T, modShift), "modShift   %04x : "},
        {AT(T, modSpeed), "modSpeed   %04x : "},
        {AT(T, modFreq), "modFreq    %04x : "},
        {AT(T, modAmpl), "modAmpl    %04x\n"},
        {AT(T, mtxModifOn), "mtxModifOn    %x : "},
        {AT(T, mtxHMulti), "mtxHMulti  %04x : "},
        {AT(T, mtxVMulti), "mtxVMulti  %04x : "},
        {AT(T, mtxBlkSize), "mtxBlkSize %04x\n"},
        {AT(T, combOn), "combOn        %x : "},
        {AT(T, combMode), "combMode     %02x : "},
        {AT(T, combine), "combine    %04x\n"},
        {AT(T, normalRev), "normalRev     %x : "},
        {AT(T, reverse), "reverse       %x : "},
        {AT(T, dirWipe), "dirWipe       %x : "},
        {AT(T, textureOn), "textureOn     %x\n"},
        {AT(T, format16To9), "format16:9    %x\n"},
        // clang-format on
    };
    io::printf("-------------------------------------------------------------------\n");
    for (const auto& [field, form] : VALUES)
        io::printf(form, static_cast<int>(value(field)));
    PressQEnterToQuit();
    return true;
}
