/*
 * Holds the state of one DVE channel and serves the messages that set, check, answer and recall
 * it. A static table ties most message rows straight to fields of three records, and the rows that
 * need more than a plain store call a method here. The operational record carries the sources with
 * their count, so the methods that change one change the other as well. Edit mode and the current
 * frame sit in a private record that the constructor binds, and the mode decides whether frame
 * edits get through to the base class.
 */
#include "com/effects/dve_channel.h"

#include "com/core/text.h"
#include "platform/io/io.h"

#include <algorithm>

// --- rows --------------------------------------------------------------------------------------------------------

const KeywordTable& CDVxChannel::keywords()
{
    using T = TDVxChannel;
    using A = TDVxChannelApplication;
    static constexpr u32 modes[] = {EDIT, PLAY}, inhibits[] = {0, 1, 2, 3};
    // clang-format off
    static constexpr Keyword own[] = {
        {Source,        AT(T, front[0]),      input(),         0, {.manner = answered, .then = call<&CDVxChannel::setOneSource>}},
        {SourceExt,     {.actuate = call<&CDVxChannel::setSources>, .check = call<&CDVxChannel::checkSources>, .answer = call<&CDVxChannel::answerSources>, .letter = 'O'}},
        {Control,       AT(T, control),       range(0, 32767), 0, {.actuate = call<&CDVxChannel::setControl>}},
        {SourceFar,     AT(T, back[0]),       input(),         0, {.manner = answered, .then = call<&CDVxChannel::setBack>}},
        {EffectReverse, AT(A, reverse),       onOff, 0, {.letter = 'O'}},
        {KeyBusCoupled, AT(A, keyBusCoupled), onOff,           1},
        {EditSetFrame,  {.actuate = call<&CDVxChannel::takeFrame>}},
        {ChannelMode,   AT(Own, mode),        oneOf(modes),    PLAY, {silent}},
        {SourceInhibit, AT(T, sourceInhibit), oneOf(inhibits), 3, {stays}},
    };
    // clang-format on
    static constexpr auto rows =
        joined(own, joined(withLetter('-', transportRows(TRANSPORT(T, transport))), fileRows()));
    static constexpr TraceLine traces[] = {{eachKeyword, 2, "CDVxChannel::ParseMessage() : co=0x%-2.2x kw=0x%-2.2x\n"}};
    static constexpr KeywordTable table(records<T, A, Own>(), rows, 0x8F, usual, byRecord, refusedOnConsole, traces);
    return table;
}

CDVxChannel::CDVxChannel() : CVideoObject(keywords()), CVqVtrDev(*this, TRANSPORT(TDVxChannel, transport))
{
    // The base class reaches mode and frame through this address and size, as the rows with
    // AT(Own, ...) need. It is done in the body because own is constructed after the base classes.
    bind(State::own, {reinterpret_cast<u8*>(&own), sizeof own});
}

// It is a part of the switcher.
bool CDVxChannel::Init(TCmdDestObj newAddress)
{
    const bool result = CVideoObject::Init(newAddress);
    connectAtOnce();
    return result;
}

bool CDVxChannel::CheckStateDataConsistence(bool)
{
    // The records are not examined here: the parameter is ignored and the result is true in every
    // case.
    connectAtOnce();
    return true;
}

// Frames are edited in the edit mode alone.
void CDVxChannel::ParseMessage(CVideoObjectMsg& msg)
{
    // The range from EditGotoFrame, 96, to LastEdit, 127, passes in EDIT mode alone. ChannelMode
    // is 128 and lies just outside, so a channel in PLAY can still be switched to EDIT. A dropped
    // message is not refused, it merely leaves a trace when debugging is on.
    if (msg.kw < EditGotoFrame || msg.kw > LastEdit || own.mode == EDIT)
        CVideoObject::ParseMessage(msg);
    else if (GetDebugLevel() != 0)
        tell(TraceLine::heard, msg);
}

// --- sources -----------------------------------------------------------------------------------------------------

void CDVxChannel::setOneSource(CVideoObjectMsg&, const Keyword&) { record<TDVxChannel>().frontCount = 1; }

// The row itself stores the source in back[0]; this marks that there is one.
void CDVxChannel::setBack(CVideoObjectMsg&, const Keyword&) { record<TDVxChannel>().hasBack = 1; }

void CDVxChannel::setSources(CVideoObjectMsg& msg, const Keyword&)
{
    // One less than the array holds, so a stored count is 0 to 6 and passes the test in
    // checkSources.
    constexpr u8 MOST = TDVxChannel::SOURCES - 1;
    // A row made for one element, so that each source goes through the same input rule as a single
    // one.
    const Keyword each{SourceExt, AT(TDVxChannel, front), input()};
    Reader data(msg.data);
    u8 count = 0;
    if (!msg.hasValue() || !data.take(count))
        return msg.refuse();
    // A message that announces 9 sources gets a count of 6, and the loop then takes no more than
    // six elements.
    count = std::min(count, MOST);
    record<TDVxChannel>().frontCount = count;
    for (int i = 0; i < count; ++i)
        apply(each, msg, data, i);
}

void CDVxChannel::answerSources(CVideoObjectMsg& msg, const Keyword&)
{
    const TDVxChannel& channel = record<TDVxChannel>();
    std::vector<u8> data{channel.frontCount};
    // The count may have come from a recalled record, so the span is limited to the seven elements
    // there are. The bytes go out in the order in which they are stored: two sources give one
    // count byte and eight bytes after it.
    const auto sources = std::as_bytes(
        std::span(channel.front).first(std::min<std::size_t>(channel.frontCount, std::size(channel.front))));
    for (const std::byte each : sources)
        data.push_back(static_cast<u8>(each));
    answer(msg, data);
}

void CDVxChannel::checkSources(CVideoObjectMsg& msg, const Keyword&)
{
    u8& count = record<TDVxChannel>().frontCount;
    // A count of 7 or more is set to 0 even when andInit is false, but then CHK_NOK is reported
    // too. With andInit the count is cleared whatever it was.
    const bool isSound = count < TDVxChannel::SOURCES;
    if (!isSound || msg.bfd.andInit)
        count = 0;
    // The sources are checked as well, and the larger of the two codes is the result, so a good
    // list does not hide a bad count.
    msg.returnValue = std::max(check({SourceExt, AT(TDVxChannel, front), input()}, msg.bfd.andInit),
                               isSound || msg.bfd.andInit ? 0u : unsigned{CHK_NOK});
}

// --- the rest ----------------------------------------------------------------------------------------------------

// The mainframe moves the lever step by step, and tells how far it is.
void CDVxChannel::setControl(CVideoObjectMsg& msg, const Keyword& row)
{
    Reader data(msg.data);
    // A step is passed over without a refusal. Other messages are applied with the row's own
    // range, 0 to 32767.
    if (!msg.isStep())
        apply(row, msg, data);
}

void CDVxChannel::takeFrame(CVideoObjectMsg& msg, const Keyword&)
{
    constexpr std::size_t PREFIX = 4, SUFFIX = 4;
    // The size must be exactly 4 + 288 + 4 = 296 bytes. This one test also covers empty data and
    // keeps the copy below within the message.
    if (msg.data.size() != PREFIX + sizeof(TDVxFrame) + SUFFIX)
        return msg.refuse();
    std::memcpy(&own.frame, msg.data.data() + PREFIX, sizeof own.frame);
}

// A memory brings its sources along only where the operator wants them. The mainframe's file has the state as it is.
int CDVxChannel::RecallExtra(std::span<const u8> stored, unsigned modifiers)
{
    constexpr u8 TAKES_SOURCES = 1;
    TDVxChannel& live = record<TDVxChannel>();
    // A full copy, taken before the base recall, because live refers to the very record that the
    // recall writes.
    const TDVxChannel before = live;
    const int count = CVideoObject::RecallExtra(stored, modifiers);
    // The inhibit value from before the recall decides, not one that the memory brings. With 3 and
    // no FROM_FILE the old sources return; with 1, or from a file, the recalled ones stay. Both
    // lists go back together with frontCount and hasBack, since these tell how much of the lists
    // counts.
    if (before.sourceInhibit != TAKES_SOURCES && (modifiers & FROM_FILE) == 0) {
        std::ranges::copy(before.front, live.front);
        std::ranges::copy(before.back, live.back);
        live.frontCount = before.frontCount;
        live.hasBack = before.hasBack;
    }
    return count;
}

bool CDVxChannel::OnShowState()
{
    constexpr int UNTOLD = 0;  // no message brings these values
    const TDVxChannel& now = record<TDVxChannel>();
    const TDVxChannelApplication& settings = record<TDVxChannelApplication>();
    const auto name = textIn(settings.identifier);
    // Adding 0 or 0u turns a Stored field into a plain number that fits the format.
    io::printf(
        "******* CDVxChannel *******\nsizeof(TDVxFrame)=0x%-4.4zx\nVolatile :\nchannelMode=%d  currentFrame=%d  "
        "numFrames=%d  framesFree=%d  effectNo=%d\nOperational :\nsource=%-8.8x  sourceFar=%-8.8x  sourceNum=%d  "
        "sourceInhibit=%d \ntransi : loopMode=%d loopInput=0x%-2.2x\n",
        sizeof(TDVxFrame), own.mode, own.frame.number + 0, own.frame.count + 0, UNTOLD, own.frame.effect + 0,
        now.front[0] + 0u, now.back[0] + 0u, now.frontCount, now.sourceInhibit, UNTOLD, UNTOLD);
    io::printf("Application :\nm_indexInTAppset=%d  m_ptDVxApp=%p\nident=\"%.*s\"\nreverse=%d  keyBusCoupled=%d\n"
               "***************************\n",
               channel(), static_cast<const void*>(&settings), static_cast<int>(name.size()), name.data(),
               settings.reverse, settings.keyBusCoupled);
    return true;
}
