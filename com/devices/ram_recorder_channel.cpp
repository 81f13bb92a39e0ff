#include "com/devices/ram_recorder_channel.h"

#include "com/core/event_manager.h"
#include "com/core/phases.h"
#include "com/devices/ram_recorder.h"
#include "com/logs/error_log.h"
#include "com/messages/check_result.h"
#include "com/settings/mainframe_environment.h"
#include "com/system/system.h"
#include "platform/io/io.h"

#include <algorithm>

using T = TRamRecChannel;

bool CRamRecChannel::showsStill() const
{
    constexpr u16 NO_CLIP = 255;
    const T& state = record<T>();
    return CSystem::GetInstance()->IsNorvexVO_DI() ? state.activeStill >= CRamRecCommonYhd::FIRST_STILL
                                                   : state.activeClip == NO_CLIP;
}

// --- rows --------------------------------------------------------------------------------------------------------

const KeywordTable& CRamRecChannel::keywords()
{
    using C = TChanging;
    static constexpr Rule edge = range(0, 0x7FE), end = range(1, 0x7FF), offset = range(-2048, 2047);
    static constexpr Special area{.check = call<&CRamRecChannel::checkArea>, .then = call<&CRamRecChannel::settleArea>};
    static constexpr Special audioGroup{.actuate = call<&CRamRecChannel::setAudioGroup>,
                                        .check = call<&CRamRecChannel::checkAudioGroups>,
                                        .answer = bitByBit<4>};
    static constexpr auto time = [](Field at, Step then = nullptr) {
        return Special{.actuate = call<&CRamRecChannel::setTime>,
                       .check = call<&CRamRecChannel::checkTime>,
                       .answer = answerAsItIs,
                       .then = then,
                       .at = at};
    };
    // clang-format off
    static constexpr Keyword own[] = {
        {Source,                 AT(T, source),            input(),              0, {answered}},
        {ReadOutStill,           AT(T, readOutStill),      range(0, 3),          3},
        {ReadOutPlay,            AT(T, readOutPlay),       range(0, 3),          3},
        {PlayMode,               AT(T, playMode),          range(0, 5)},
        {PlayOffset,             time(AT(T, playOffset))},
        {PlayLoopCount,          AT(T, playLoopCount),     range(0, 0xFFFF),     1},
        {RecordClip,             AT(T, activeClip),        range(0, 0xFFFF),     1, {.alsoMarks = {LoadStill, LoadClip, PlayMode, PlayOffset, PlayLoopCount, RecordLen, ReadOutStill}, .letter = '-'}},
        {ActiveAreaRecEndX,      AT(T, recordEnd[0]),      end,                  0x100, area},
        {ActiveAreaRecEndY,      AT(T, recordEnd[1]),      end,                  0x100, area},
        {ActiveAreaRecordPosX,   AT(T, recordStart[0]),    edge,                 0, area},
        {ActiveAreaRecordPosY,   AT(T, recordStart[1]),    edge,                 0, area},
        {ActiveAreaPlayOutPosX,  AT(T, playStart[0]),      edge,                 0, area},
        {ActiveAreaPlayOutPosY,  AT(T, playStart[1]),      edge,                 0, area},
        {RecordLen,              time(AT(T, recordLength), call<&CRamRecChannel::followLength>)},
        {LoadClip,               AT(T, activeClip),        range(0, 0xFFFF),     1, {.alsoMarks = {PlayMode, PlayOffset, PlayLoopCount, ReadOutPlay}}},
        {LoadStill,              AT(T, activeStill),       range(0, 0xFFFF),     1, {.alsoMarks = {LoadClip, PlayMode, PlayOffset, PlayLoopCount, RecordLen, ReadOutStill}}},
        {RecordStill,            AT(T, activeStill),       range(0, 0xFFFF),     1, {.alsoMarks = {LoadClip, PlayMode, PlayOffset, PlayLoopCount, RecordLen, ReadOutStill, AudioPlayMute, AudioRecordEnable}, .letter = '-'}},
        {FreeNumOfFields,        {.actuate = call<&CRamRecChannel::takeMaxRecordLength>, .answer = answerAsItIs, .at = AT(C, maxRecordLength)}},
        {ActiveAreaPlayEndX,     AT(T, playEnd[0]),        end,                  0x100, area},
        {ActiveAreaPlayEndY,     AT(T, playEnd[1]),        end,                  0x100, area},
        {PlayPositioner,         AT(T, playPositioner),    onOff},
        {HoldPosition,           AT(T, holdPosition),      onOff},
        {PlayOutPositionX,       AT(T, playOutOffset[0]),  offset},
        {PlayOutPositionY,       AT(T, playOutOffset[1]),  offset},
        {Bounce,                 AT(T, bounce),            onOff},
        {BreakOutPreSelect,      AT(T, breakOutPreselect), range(0, 3),          0, {.check = call<&CRamRecChannel::checkPreselect>}},
        {BreakOut,               {.actuate = call<&CRamRecChannel::breakOut>, .at = AT(C, breakOut)}},
        {StaticKey,              AT(T, staticKey),         onOff},
        {AudioRecordEnable,      AT(T, audioRecordEnable), range(0, 15),         0, audioGroup},
        {AudioPlayMute,          AT(T, audioPlayMute),     range(0, 15),         0, audioGroup},
        {AudioPlayGroupAssign,   AT(T, audioGroupAssignment), range(0, 3),       {0, 1}, {.actuate = call<&CRamRecChannel::assignAudio>, .answer = untold}},
        {AudioGroupAssignEnable, AT(T, isAudioAssigned),   onOff},
        {AudioRecordLen,         time(AT(T, audioRecordLength))},
        {AudioPlayOffset,        {.actuate = call<&CRamRecChannel::setAudioOffset>, .check = call<&CRamRecChannel::checkAudioOffset>, .answer = call<&CRamRecChannel::answerAudioOffset>, .at = AT(T, audioPlayOffset)}},
    };
    // clang-format on
    static constexpr auto rows = joined(
        own, joined(withLetter('-', transportRows(TRANSPORT(T, transport)), {TrackBall, TransportTBar}), fileRows()));
    static constexpr TraceLine traces[] = {
        {eachKeyword, 2, "CRamRecChannel::ParseMessage() : co=0x%-2.2x kw=0x%-2.2x\n"}};
    static constexpr KeywordTable table(records<T, C>(), rows, 0x8F, usual, byRecord, refusedOnConsole, traces);
    return table;
}

CRamRecChannel::CRamRecChannel() : CVideoObject(keywords()), CVqVtrDev(*this, TRANSPORT(T, transport))
{
    bind(State::own, {reinterpret_cast<u8*>(&changing), sizeof changing});
}

bool CRamRecChannel::Init(TCmdDestObj newAddress)
{
    const bool result = CVideoObject::Init(newAddress);
    CEventManager::GetInstance()->CallByEvent(EV_VIDEO_STANDARD, {this, &CRamRecChannel::takeStandard});
    connectAtOnce();
    return result;
}

bool CRamRecChannel::CheckStateDataConsistence(bool)
{
    connectAtOnce();
    return true;
}

// --- times -------------------------------------------------------------------------------------------------------

static constexpr T::Timecode ONE_SECOND{0, 0, 1, 0};

static T::Timecode& timeAt(const CMessageTarget& object, const Field& field)
{
    static T::Timecode none;
    const auto bytes = object.bytes(field);
    return bytes.size() == sizeof none ? *reinterpret_cast<T::Timecode*>(bytes.data()) : none;
}

static bool takeTime(Reader& data, T::Timecode& to)
{
    T::Timecode time;
    const bool isTime = data.take(time) && !!TBinaryTime::of(time);
    if (isTime)
        to = withoutFlags(time);
    return isTime;
}

void CRamRecChannel::setTime(CVideoObjectMsg& msg, const Keyword& row)
{
    Reader data(msg.data);
    if (!msg.hasValue() || !takeTime(data, timeAt(*this, row.place())))
        msg.refuse();
}

// A length starts with a second, an offset with none.
static unsigned repairTime(T::Timecode& time, const CVideoObjectMsg& msg, const T::Timecode& start)
{
    const bool isSound = !!TBinaryTime::of(time);
    if (!isSound || msg.bfd.andInit)
        time = start;
    return checkResult(msg, isSound);
}

void CRamRecChannel::checkTime(CVideoObjectMsg& msg, const Keyword& row)
{
    const T::Timecode start = row.kw == PlayOffset ? T::Timecode{} : ONE_SECOND;
    msg.returnValue = repairTime(timeAt(*this, row.place()), msg, start);
}

void CRamRecChannel::followLength(CVideoObjectMsg&, const Keyword&)
{
    record<T>().audioRecordLength = record<T>().recordLength;
}

void CRamRecChannel::takeMaxRecordLength(CVideoObjectMsg& msg, const Keyword& row)
{
    if (msg.argumentClass != AC_ANSWER)
        return msg.refuse();
    setTime(msg, row);
}

// --- areas: what is played lies inside what is recorded --------------------------------------------------------------

struct CRamRecChannel::Axis {
    Stored<s16>&recordStart, &recordEnd, &playStart, &playEnd;
    u8 recordStartKw, recordEndKw, playStartKw, playEndKw;
    int size, lastStart;  // of the picture
};

CRamRecChannel::Axis CRamRecChannel::axisOf(int axis) const
{
    T& channel = record<T>();
    const EVideoStandard standard = GetCurrentStandard();
    const VideoStandard* const row = findVideoStandard(standard);
    const int seen = row == nullptr ? 0 : axis == 0 ? row->pixels : row->lines;
    const int size = seen + (axis == 1 && VideoStandardIsSD(standard));  // with the second half of a line
    const auto kw = [axis](u8 first) { return static_cast<u8>(first + axis); };
    return {channel.recordStart[axis],
            channel.recordEnd[axis],
            channel.playStart[axis],
            channel.playEnd[axis],
            kw(ActiveAreaRecordPosX),
            kw(ActiveAreaRecEndX),
            kw(ActiveAreaPlayOutPosX),
            kw(ActiveAreaPlayEndX),
            size,
            seen - 1};
}

void CRamRecChannel::set(Stored<s16>& value, int next, u8 kw)
{
    if (value == next)
        return;
    value = static_cast<s16>(next);
    feedbackBits.Set(kw);
}

CMessageTarget::Limits CRamRecChannel::limits(const Keyword& row, int number) const
{
    if (row.special.then != call<&CRamRecChannel::settleArea>)
        return CVideoObject::limits(row, number);
    const Axis axis = axisOf((row.kw - ActiveAreaRecEndX) % 2);
    const int lastPlayed = std::min(axis.recordEnd - 1, axis.lastStart);
    const auto [low, high] = row.kw == axis.recordStartKw ? std::pair{0, axis.lastStart}
                             : row.kw == axis.recordEndKw ? std::pair{1, axis.size}
                             : row.kw == axis.playStartKw ? std::pair{axis.recordStart + 0, lastPlayed}
                                                          : std::pair{axis.recordStart + 1, axis.recordEnd + 0};
    return {static_cast<double>(low), static_cast<double>(high)};
}

void CRamRecChannel::settleArea(CVideoObjectMsg&, const Keyword& row)
{
    const int axis = (row.kw - ActiveAreaRecEndX) % 2;
    const auto [recordStart, recordEnd, playStart, playEnd, recordStartKw, recordEndKw, playStartKw, playEndKw, size,
                lastStart] = axisOf(axis);
    if (!asserted(size > 0, "FALSE"))
        return;
    const bool isEnd = row.kw == recordEndKw || row.kw == playEndKw;
    Stored<s16>& changed = row.kw == recordEndKw     ? recordEnd
                           : row.kw == recordStartKw ? recordStart
                           : row.kw == playEndKw     ? playEnd
                                                     : playStart;
    changed = static_cast<s16>(isEnd ? std::clamp<int>(changed, 1, size) : std::clamp<int>(changed, 0, lastStart));

    if (row.kw == recordStartKw && recordEnd <= recordStart)
        set(recordEnd, recordStart + 1, recordEndKw);
    if (recordEnd <= recordStart)
        set(recordStart, recordEnd - 1, recordStartKw);
    if (row.kw == playEndKw && playEnd <= playStart)
        set(playStart, playEnd - 1, playStartKw);
    if (row.kw == playStartKw && playEnd <= playStart)
        set(playEnd, playStart + 1, playEndKw);

    set(playStart, std::clamp<int>(playStart, recordStart, recordEnd - 1), playStartKw);
    set(playEnd, std::clamp<int>(playEnd, playStart + 1, recordEnd), playEndKw);
}

void CRamRecChannel::checkArea(CVideoObjectMsg& msg, const Keyword& row)
{
    const Axis axis = axisOf((row.kw - ActiveAreaRecEndX) % 2);
    msg.returnValue = check(row, msg.bfd.andInit);
    const bool isStart = row.kw == axis.recordStartKw && axis.recordStart >= axis.recordEnd;
    const bool isEnd = row.kw == axis.playEndKw && axis.playEnd <= axis.playStart;
    if (isStart)
        axis.recordStart = static_cast<s16>(axis.recordEnd - 1);
    if (isEnd)
        axis.playEnd = static_cast<s16>(axis.playStart + 1);
    if (isStart || isEnd)
        msg.returnValue = std::max<unsigned>(msg.returnValue, CHK_NOK);
}

// A new standard has a picture of another size. What is recorded just now stays as it is, and so does all when the
// panel only learns which standard there is. The areas that it gets while it attaches are meant for the one that it is
// told afterwards.
void CRamRecChannel::takeStandard(Arg, Arg now, Arg)
{
    if (traces(TRACE_CALLS, 3))
        DebugPrint("void CRamRecChannel::SetVideoStandard (int, int, int)\n");
    const bool isAttaching = operationPhase == OP_INIT;
    const Arg before = std::exchange(presentStandard, isAttaching ? Arg{VS_AUTOMATIC} : now);
    if (isAttaching || before == VS_AUTOMATIC || before == now)
        return;
    for (const int i : {0, 1}) {
        const Axis axis = axisOf(i);
        if (!asserted(axis.size > 0, "FALSE"))
            return;
        if (transport().tmcState == 0) {
            set(axis.recordStart, 0, axis.recordStartKw);
            set(axis.recordEnd, axis.size, axis.recordEndKw);
        }
        set(axis.playStart, axis.recordStart, axis.playStartKw);
        set(axis.playEnd, axis.recordEnd, axis.playEndKw);
        set(record<T>().playOutOffset[i], 0, static_cast<u8>(PlayOutPositionX + i));
    }
}

// --- the rest ----------------------------------------------------------------------------------------------------

void CRamRecChannel::breakOut(CVideoObjectMsg& msg, const Keyword&)
{
    const u8 preselected = record<T>().breakOutPreselect;
    if (msg.argumentClass != AC_EVENT || preselected == 0)
        return msg.refuse();
    changing.breakOut = preselected;
}

void CRamRecChannel::checkPreselect(CVideoObjectMsg& msg, const Keyword& row)
{
    changing.breakOut = 0;
    msg.returnValue = check(row, msg.bfd.andInit);
}

void CRamRecChannel::setAudioGroup(CVideoObjectMsg& msg, const Keyword& row)
{
    constexpr u8 LAST_GROUP = 3;
    Reader data(msg.data);
    u8 group = 0, isOn = 0;
    if (!msg.hasValue() || !data.take(group) || !data.take(isOn))
        return msg.refuse();
    const Number bit = Number{1} << std::min(group, LAST_GROUP), now = value(row.field);
    store(row.field, 0, isOn != 0 ? now | bit : now & ~bit);
}

void CRamRecChannel::checkAudioGroups(CVideoObjectMsg& msg, const Keyword& row)
{
    store(row.field, 0, msg.bfd.andInit ? 0 : value(row.field) & 15);
    msg.returnValue = CHK_OK;
}

// Each group plays as itself again.
void CRamRecChannel::assignAudio(CVideoObjectMsg& msg, const Keyword& row)
{
    if (Reader(msg.data).take<u16>() != 0xFFFF)
        return msg.refuse();
    check(row, true);
}

void CRamRecChannel::setAudioOffset(CVideoObjectMsg& msg, const Keyword&)
{
    T& channel = record<T>();
    Reader data(msg.data);
    u8 isNegative = 0;
    if (!msg.hasValue() || !data.take(isNegative) || !takeTime(data, channel.audioPlayOffset))
        return msg.refuse();
    channel.isAudioOffsetNegative = isNegative != 0;
}

void CRamRecChannel::answerAudioOffset(CVideoObjectMsg& msg, const Keyword&)
{
    const auto [hours, minutes, seconds, frames] = record<T>().audioPlayOffset;
    answer(msg, std::array<u8, 5>{record<T>().isAudioOffsetNegative, hours, minutes, seconds, frames});
}

void CRamRecChannel::checkAudioOffset(CVideoObjectMsg& msg, const Keyword&)
{
    T& channel = record<T>();
    const bool isSound = channel.isAudioOffsetNegative <= 1;
    if (!isSound || msg.bfd.andInit)
        channel.isAudioOffsetNegative = 0;
    msg.returnValue = std::max<unsigned>(isSound ? CHK_OK : CHK_NOK, repairTime(channel.audioPlayOffset, msg, {}));
}

// --- for the shell -----------------------------------------------------------------------------------------------

bool CRamRecChannel::OnShowState()
{
    const T& c = record<T>();
    const auto time = [](const char* name, const T::Timecode& value) {
        io::printf("%s %d %d %d %d\n", name, bcd2bin(value[0]), bcd2bin(value[1]), bcd2bin(value[2]),
                   bcd2bin(value[3]));
    };
    io::printf("******* CRamRecChannel *******\nsizeof(TRamRecChannelOperational)=0x%-4.4x\n"
               "Operational : source=0x%-8.8x pointer %p\nvtrCtl.tmcState=%d\n",
               static_cast<unsigned>(sizeof c), c.source.number(), static_cast<const void*>(&c), c.transport.tmcState);
    io::printf("activeArea : endRecX=%d endRecY=%d recX=%d recY=%d endPlayX=%d endPlayY=%d playX=%d playY=%d\n"
               "activeClipId=%d\nactiveStillId=%d\nVolatile :\nApplication :\nm_indexInTAppset=%d\n",
               c.recordEnd[0] + 0, c.recordEnd[1] + 0, c.recordStart[0] + 0, c.recordStart[1] + 0, c.playEnd[0] + 0,
               c.playEnd[1] + 0, c.playStart[0] + 0, c.playStart[1] + 0, c.activeClip + 0, c.activeStill + 0,
               address.co - FIRST_INSTANCE);
    time("recordLen", c.recordLength);
    time("recordLenMax", changing.maxRecordLength);
    time("audioRecordLen", c.audioRecordLength);
    io::printf("dir %d ", c.isAudioOffsetNegative);
    time("audioPlayOffset", c.audioPlayOffset);
    io::printf("bounce %d\nbreakOut %d  breakOutPreSelect %#x\nplayMode %d \nreadout still %d\nreadout play %d\n"
               "static Key %d\nPositioner %d Hold %d\nAudio Record Enable %#x Play Mute %#x\n"
               "Audio Group Assignment A=%#x B=%#x C=%#x D=%#x\nAudio Group Assignment Enable %#x \n",
               c.bounce, changing.breakOut, c.breakOutPreselect, c.playMode, c.readOutStill, c.readOutPlay, c.staticKey,
               c.playPositioner, c.holdPosition, c.audioRecordEnable, c.audioPlayMute, c.audioGroupAssignment[0],
               c.audioGroupAssignment[1], c.audioGroupAssignment[2], c.audioGroupAssignment[3], c.isAudioAssigned);
    printTransport();
    io::printf("**************************\n");
    return true;
}
