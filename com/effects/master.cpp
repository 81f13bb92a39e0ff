#include "com/effects/master.h"

#include "com/core/text.h"
#include "com/logs/error_log.h"
#include "platform/io/io.h"
#include "platform/kernel/shell.h"

#include <algorithm>

static int EnableHoldmark = 1;  // whether the shell shows the mode of the master
SHELL_VARIABLE(EnableHoldmark);

void CTEMasterRegHdr::take(const CTEMasterRegHdr& other)
{
    const Stored<u32> ownVersion = version;
    *this = other;
    version = ownVersion;
    local[0] = local[1] = u16{0};
    mName[sizeof mName - 1] = 0;
}

// --- what the shell may trace --------------------------------------------------------------------------------------

// Each keyword tells its name and its steps. The cursor moves all the time, and shows only to who asks for all.
static constexpr auto tracedLines = [] {
    using M = CTEMaster;
    enum Value : u8 { stored, real, sent, pair, channels, own, none };
    enum Drive : u8 { idle, drives };
    struct Told {
        u8 kw;
        const char* name;
        Value value = stored;
        Drive drive = idle;
        u8 nameFrom = 3, stepsFrom = 2;
    };
    // clang-format off
    constexpr struct {
        const char *actuate, *check;
        TraceLine::Moment moment = TraceLine::actuated;
    } steps[] = {
        {":actuate %d", ":check %d"},                        // stored
        {":actuate %f", ":check %f"},                        // real
        {":actuate %d", ":check", TraceLine::actuating},     // sent, and not stored
        {":actuate %d %d", ":check", TraceLine::actuating},  // pair: a channel and its value
        {":actuate %d %d %d %d", ":check"},                  // channels: a value for each
        {":actuate", ":check", TraceLine::actuating},        // own: its step goes on with the values
        {"", ":check"},                                      // none
    };
    constexpr Told all[] = {
        {M::RecallRegister, "CTEMaster::KwRecallRegister", stored, drives}, {M::Run, "CTEMaster::KwRun", sent},
        {M::Stop, "CTEMaster::KwStop", sent}, {M::ControlRun, "CTEMaster::KwControlRun", sent},
        {M::Reverse, "CTEMaster::KwReverse", pair}, {M::Rewind, "CTEMaster::KwRewind", sent},
        {M::FastForward, "CTEMaster::KwFastForward", sent}, {M::AutoRun, "CTEMaster::KwAutoRun"},
        {M::Store, "CTEMaster::KwStore", stored, drives}, {M::Save, "CTEMaster::KwSave", sent},
        {M::StartUpLoad, "CTEMaster::KwStartUpLoad", none}, {M::Load, "CTEMaster::KwLoad", sent},
        {M::RestoreToDefault, "CTEMaster::KwRestoreToDefault", sent, drives},
        {M::DeleteEffect, "CTEMaster::KwDeleteEffect", sent, drives},
        {M::InsertBefore, "CTEMaster::KwInsertBefore", none}, {M::InsertAfter, "CTEMaster::KwInsertAfter", none},
        {M::EffectDuration, "CTEMaster::KwEffectDuration", real},
        {M::ConstantDuration, "CTEMaster::KwConstantDuration"}, {M::StartTime, "CTEMaster::KwStartTime", none},
        {M::Modify, "CTEMaster::KwModify", none}, {M::DeleteKeyframe, "CTEMaster::KwDeleteKeyframe", sent},
        {M::EffectCutCopyPasteSwap, "CTEMaster::KwEffectCutCopyPasteSwap", none},
        {M::KeyframeCutCopyPaste, "CTEMaster::KwKeyframeCutCopyPaste", none},
        {M::KeyframeDuration, "CTEMaster::KwKeyframeDuration", real}, {M::SetPause, "CTEMaster::KwSetPause", sent},
        {M::InsertUserWait, "CTEMaster::KwInsertUserWait", none},
        {M::EditMode, "CTEMaster::KwEditMode", stored, drives},
        {M::GangEditMask, "CTEMaster::KwGangEditMask", stored, drives},
        {M::Enable, "CTEMaster::KwEnable", stored, drives}, {M::Delegate, "CTEMaster::KwDelegate"},
        {M::Lock, "CTEMaster::KwLock"}, {M::UsePriorities, "CTEMaster::KwUsePriorities"},
        {M::PlaybackMode, "CTEMaster::KwPlaybackMode"}, {M::EnableByEffect, "CTEMaster::KwGetEnableByEffNum"},
        {M::SavedHoldmarkMode, "CTEMaster::KwSavedHoldmarkMode"},
        {M::EditCursorTime, "CTEMaster::KwEditCursorTime", real, idle, 10, 9},
        {M::GoToKeyframe, "CTEMaster::KwGoToKeyframe", none},
        {M::EffectPositions, "CTEMaster::KwEffectPositions", none, idle, 8},
        {M::ChannelEffects, "CTEMaster::KwChannelEffNums", channels, drives},
        {M::EffectName, "CTEMaster::KwEffectName", own, drives},
        {M::EffectInfo, "CTEMaster::KwGetEffectInfo", own}, {M::HoldmarkMode, "CTEMaster::KwHoldmarkMode"},
        {M::TapeMotion, "CTEMaster::KwTapeMotion", stored, drives},
    };
    // clang-format on
    std::array<TraceLine, 3 + 4 * std::size(all)> lines{
        {{eachKeyword, 7, "CTEMaster::ParseMessage() : kw=0x%-2.2x\n"},
         {eachKeyword, 4, "CTEMaster::RecallExtra", TraceLine::recalled},
         {0, 3, "\n CTEMaster::KwNull called"}}};
    std::size_t next = 3;
    for (const auto& [kw, name, value, drive, nameFrom, stepsFrom] : all) {
        lines[next++] = {kw, nameFrom, name};
        lines[next++] = {kw, stepsFrom, steps[value].actuate, steps[value].moment};
        lines[next++] = {kw, stepsFrom, steps[value].check, TraceLine::checked};
        lines[next++] = {kw, stepsFrom, drive == drives ? "" : "    : drive no-op", TraceLine::driven};
    }
    return lines;
}();

// --- rows --------------------------------------------------------------------------------------------------------

const KeywordTable& CTEMaster::keywords()
{
    using T = TEffectMaster;
    using E = TEffectEditing;
    constexpr u16 HEADER = sizeof(CTEMasterRegHdr);
    static constexpr Rule effects = range(0, EFFECTS - 1), masks = range(0, 0xFF);
    static constexpr PartRule keyframeTime[] = {{300, .5, 1080000}}, effectTime[] = {{0, 0, 3.4028235e38f}},
                              anyTime[] = {{0, -3.4028235e38f, 3.4028235e38f}};
    static constexpr Field positions = AT(E, positions), name = TEXT(E, registers[0].mName).each(EFFECTS, HEADER);
    // clang-format off
    static constexpr Keyword rows[] = {
        {RecallRegister,    AT(T, mEffectNumber),                                       effects},
        {AutoRun,           AT(T, autoRun),                                             onOff},
        {Store,             AT(T, mEffectNumber),                                       effects, 0, {.letter = '-'}},
        {EffectDuration,    AT(E, effectDuration),                                      parts(effectTime), 0, {.manner = told, .then = call<&CTEMaster::limitDuration>}},
        {ConstantDuration,  AT(E, constantDuration),                                    onOff, 0, {told}},
        {KeyframeDuration,  AT(E, keyframeDuration),                                    parts(keyframeTime), 0, {told}},
        {EditMode,          AT(E, editMode),                                            onOff},
        {GangEditMask,      AT(E, gangEditMask),                                        range(0, 31), 0, {told}},
        {Enable,            AT(E, enableMask),                                          masks, 0xFF, {told}},
        {Delegate,          AT(E, delegateMask),                                        masks, 0xFF, {told}},
        {Lock,              AT(E, registers[0].lock).each(EFFECTS, HEADER),              onOff},
        {UsePriorities,     AT(E, registers[0].mUsePriorities).each(EFFECTS, HEADER),    onOff, 1},
        {PlaybackMode,      AT(E, registers[0].playbackMode).each(EFFECTS, HEADER),      range(0, 2)},
        {EnableByEffect,    AT(E, registers[0].mEnables).each(EFFECTS, HEADER),          range(0, 15).keptUpTo(0xFF), 0xFF},
        {SavedHoldmarkMode, AT(E, registers[0].savedHoldmarkMode).each(EFFECTS, HEADER), range(0, 2)},
        {EditCursorTime,    AT(E, editCursorTime),                                      parts(anyTime)},
        {EffectPositions,   {.manner = told, .actuate = call<&CTEMaster::takePositions>,
                             .answer = call<&CTEMaster::answerPositions>, .at = positions}},
        {ChannelEffects,    AT(E, effectOfChannel),                                     range(0, 0xFF), EFFECTS, {.manner = told, .actuate = takesAll}},
        {EffectName,        {.actuate = call<&CTEMaster::takeName>, .at = name}},
        {EffectInfo,        {.manner = told, .actuate = call<&CTEMaster::takeHeader>}},
        {HoldmarkMode,      AT(E, holdmarkMode),                                        range(0, 3), 0, {told | resets}},
        {TapeMotion,        AT(E, tapeMotion),                                          range(0, 32)},
    };
    // clang-format on
    static constexpr KeywordTable table(records<T, E>(), rows, TapeMotion, nearest, byRecord, refusedOnConsole,
                                        tracedLines);
    return table;
}

CTEMaster::CTEMaster() : CVideoObject(keywords())
{
    for (u16 number = 0; auto& header : own.registers)
        header.mRegNum = number++;
    bind(State::own, {reinterpret_cast<u8*>(&own), sizeof own});
}

// --- what the mainframe tells --------------------------------------------------------------------------------------

struct Position {
    u8 reserved;  // the mainframe's own
    Stored<double> ticks;
};

void CTEMaster::takePositions(CVideoObjectMsg& msg, const Keyword&)
{
    const auto count = msg.data.size() / sizeof(Position);
    if (msg.data.size() != sizeof(Position) * TEffectEditing::LEVELS) {
        const bool isCount = count != TEffectEditing::LEVELS;
        io::printf("ERROR: CTEMaster::KwEffectPositions answer with invalid %s==%d, no-op\n",
                   isCount ? "numItems" : "size", static_cast<int>(isCount ? count : msg.data.size()));
        return msg.refuse();
    }
    Reader data(msg.data);
    for (Stored<float>& position : own.positions)
        position = static_cast<float>(data.take<Position>().ticks);
    if (!traces(TRACE_STEPS, 2))
        return;
    DebugPrint(":actuate");
    for (const float position : own.positions)
        DebugPrint(" %f", double{position});
}

void CTEMaster::answerPositions(CVideoObjectMsg& msg, const Keyword&)
{
    std::array<Position, TEffectEditing::LEVELS> data{};
    std::ranges::transform(own.positions, data.begin(), [](float ticks) { return Position{0, double{ticks}}; });
    answer(msg, {reinterpret_cast<const u8*>(data.data()), sizeof data});
}

// An effect without a duration is one that nobody has told of yet.
void CTEMaster::limitDuration(CVideoObjectMsg&, const Keyword&)
{
    constexpr float SHORTEST = 2;  // ticks
    own.effectDuration = std::max<float>(own.effectDuration, SHORTEST);
}

void CTEMaster::takeName(CVideoObjectMsg& msg, const Keyword& row)
{
    constexpr std::size_t LONGEST = 30;
    Reader data(msg.data);
    u8 number = 0;
    if (!msg.hasValue() || !data.take(number) || data.rest().empty())
        return msg.refuse();
    const int effect = std::min<int>(number, EFFECTS - 1);
    const std::string_view name = data.takeText().substr(0, LONGEST);
    msg.changed = storeTerminated(bytes(row.special.at, effect), name);
    if (msg.changed)
        traceFrom(4, "\n nameStr= %.*s EffNum =%d", static_cast<int>(name.size()), name.data(), effect);
}

void CTEMaster::takeHeader(CVideoObjectMsg& msg, const Keyword&)
{
    Reader data(msg.data);
    CTEMasterRegHdr sent;
    if (!data.take(sent)) {
        traceFrom(1, "\nERROR: CTEMaster::KwGetEffectInfo msg.GetDataSize()==%d and sizeof(CTEMasterRegHdr)==%d ",
                  static_cast<int>(msg.data.size()), static_cast<int>(sizeof sent));
        return msg.refuse();
    }
    if (sent.mRegNum >= TEffectEditing::REGISTERS)
        return msg.refuse();
    CTEMasterRegHdr& stored = own.registers[sent.mRegNum];
    stored.take(sent);
    checkHeaders();
    const auto name = terminatedIn(stored.mName);
    traceFrom(4, "\n  mRegNum=%d\n  mName=%.*s\n  mEnables=%x\n  mUsePriorities=%d", stored.mRegNum + 0,
              static_cast<int>(name.size()), name.data(), stored.mEnables + 0u, stored.mUsePriorities);
}

void CTEMaster::checkHeaders()
{
    for (const u8 kw : {Lock, UsePriorities, PlaybackMode, SavedHoldmarkMode})
        check(*row(kw), false, nearest);
}

// --- effects -----------------------------------------------------------------------------------------------------

const CTEMasterRegHdr& CTEMaster::effect(int number) const
{
    return own.registers[number >= 0 && number < EFFECTS ? number : 0];
}

std::span<const u8> CTEMaster::headers() const
{
    traceFrom(1, "\nCTEMaster::saveAllEffectHdrData CALLED");
    return {reinterpret_cast<const u8*>(own.registers), EFFECTS * sizeof(CTEMasterRegHdr)};
}

// Each goes to the register of its place, whatever number it has.
void CTEMaster::takeHeaders(std::span<const u8> sent)
{
    traceFrom(1, "\nCTEMaster::loadAllEffectHdrData CALLED");
    Reader data(sent);
    int count = 0;
    for (CTEMasterRegHdr header; count < EFFECTS && data.take(header); ++count)
        own.registers[count].take(header);
    if (count < EFFECTS)
        io::printf("\nERROR: CTEMaster::loadAllEffectHdrData buffer underflow");
    checkHeaders();
    markToShow(0);
}

bool CTEMaster::OnShowState()
{
    const auto& [effectNumber, autoRun, reserved] = record<TEffectMaster>();
    const CTEMasterRegHdr& effect = recalledEffect();
    const auto name = terminatedIn(effect.mName);
    io::printf(
        "\n\n********CTEMaster::OnShowState()********\nEditingStateInfo:\n\tEditMode =     %x\n\tConstantDuration=%x"
        "\n\tEnableMask =   %04x\n\tDelegateMask = %04x\n\tGangEditMask = %04x",
        own.editMode, own.constantDuration, own.enableMask + 0u, own.delegateMask + 0u, own.gangEditMask + 0u);
    for (int i = 0; const u8 number : own.effectOfChannel)
        io::printf("\n\tCurrentEffectNums[%d] = %d", i++, number);
    io::printf("\n\nCurrentEffectDuration = %g\nActiveKFDuration = %g\n", own.effectDuration + 0.,
               own.keyframeDuration + 0.);
    if (EnableHoldmark == 1)
        io::printf("HoldmarkMode = %d\n", own.holdmarkMode);
    io::printf("Operational:\n\tCurrentEffectNum = %d\n\tAutoRun\t\t  = %d", effectNumber, autoRun);
    io::printf("\nCurrentEffectInfo:\n\tVersion =         %d\n\tRegNum  =         %d\n\tEnables =         %04x"
               "\n\tMasterKFcount=    %d\n\tName    =         %.*s\n\tPlaybackMode =    %d\n\tLock\t=          %d"
               "\n\tUsePriorities =   %d\n\tSavedHoldmarkMode=%d",
               static_cast<int>(effect.version), effect.mRegNum + 0, effect.mEnables + 0u, effect.keyframes + 0,
               static_cast<int>(name.size()), name.data(), effect.playbackMode, effect.lock, effect.mUsePriorities,
               effect.savedHoldmarkMode);
    io::printf("\nTimeline Cursors:\nmEditCursorTime = %g\nTapeMotionCmd    = %d\n", own.editCursorTime + 0.,
               own.tapeMotion);
    return true;
}
