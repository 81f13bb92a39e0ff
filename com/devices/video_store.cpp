/*
 * Gives the still store its two kinds of object, each driven by a table of keywords. The common
 * object keeps the names of the stills and the last requests in its own memory, which the
 * constructor binds to the table, so rows and methods work on the same bytes. A channel keeps its
 * source, its still and its transport in a record, and its table joins its own rows with those for
 * transport and files. Plain rows store a value within a range; the others call a method here. A
 * channel marks its transport as connected at Init and again at each consistency check.
 */
#include "com/devices/video_store.h"

#include "com/core/text.h"
#include "platform/io/io.h"

#include <algorithm>

// --- what the channels share ---------------------------------------------------------------------------------------

const KeywordTable& CVideoStoreCommon::keywords()
{
    using T = TVideoStoreCommon;
    using A = TVideoStoreApplication;
    using V = TVideoStoreStills;
    static constexpr Rule still = range(0, V::COUNT - 1);
    // Serves both StillInfos and StillInfo. The place is the name in the first still, repeated 500
    // times at a distance of 32 bytes, so the name of still 3 begins at byte 96 of the record.
    static constexpr Special stills{.actuate = call<&CVideoStoreCommon::takeStills>,
                                    .at = TEXT(V, stills[0].name).each(V::COUNT, sizeof(V::TStill))};
    // clang-format off
    static constexpr Keyword rows[] = {
        {PixTransferWriteStill, {.actuate = call<&CVideoStoreCommon::setWritten>}},
        {PixTransferReadStill,  AT(V, readStill),       range(0, V::COUNT - 1, wraps), 0, {silent}},
        {StillInfos,            stills},
        {StillInfo,             stills},
        {StillDelete,           AT(V, deleteStill),     still,       0,   {silent}},
        {RenameStill,           AT(V, renameStill),     still,       0,   {.manner = silent, .alsoMarks = {StillInfo}}},
        {SetVideoKeyRelation,   AT(A, vkLevel),         still,       400},
        {SetVideoKeyMode1,      AT(T, videoKeyMode[0]), range(0, 1)},
        {SetVideoKeyMode2,      AT(T, videoKeyMode[1]), range(0, 1)},
    };
    // clang-format on
    static constexpr TraceLine traces[] = {{eachKeyword, 2, "CVideoStoreCommon::ParseMessage() : kw=0x%-2.2x\n"}};
    static constexpr KeywordTable table(records<T, A, V>(), rows, SetVideoKeyMode2, usual, byRecord, refusedOnConsole,
                                        traces);
    return table;
}

CVideoStoreCommon::CVideoStoreCommon() : CVideoObject(keywords())
{
    // From here on the rows made with AT(V, ...) reach into live, while the methods below use live
    // directly. Members are built before this body runs, so the bytes are already zeroed when they
    // are handed over.
    bind(State::own, {reinterpret_cast<u8*>(&live), sizeof live});
}

std::string_view CVideoStoreCommon::GetStillName(int number) const
{
    // Both ends are tested because the number is signed: -1 and 500 give an empty view, just as a
    // still without a name does. The view points into live and shows whatever is stored there
    // later.
    return number >= 0 && number < TVideoStoreStills::COUNT ? terminatedIn(live.stills[number].name)
                                                            : std::string_view();
}

void CVideoStoreCommon::setWritten(CVideoObjectMsg& msg, const Keyword&)
{
    Reader data(msg.data);
    const auto name = data.takeBytes(sizeof live.writeName);
    u16 number = 0;
    // The message is 32 bytes of name, then the number. Both are read before anything is stored,
    // so a refused message leaves the former name and id together.
    if (!msg.hasValue() || name.empty() || !data.take(number))
        return msg.refuse();
    storeTerminated(live.writeName, terminatedIn(name));
    // A number that is too high is not refused but becomes the last still: 700 is stored as 499.
    live.writeId = std::min<u16>(number, TVideoStoreStills::COUNT - 1);
}

// One or up to 20, each after its number.
void CVideoStoreCommon::takeStills(CVideoObjectMsg& msg, const Keyword&)
{
    if (msg.argumentClass != AC_ANSWER)
        return;  // a page asks for them
    Reader data(msg.data);
    // The number is tested before it is used as an index. A number from 500 on, or a message that
    // ends early, stops the reading; names taken before that stay. The options of a still are not
    // touched.
    for (u16 number = 0; data.take(number) && number < TVideoStoreStills::COUNT;)
        if (!data.take(live.stills[number].name))
            return;
}

bool CVideoStoreCommon::OnShowState()
{
    const TVideoStoreCommon& common = record<TVideoStoreCommon>();
    // Adding 0 turns a Stored field into a plain number that printf can take. The temporary string
    // supplies the closing zero for %s and lives until the call is over.
    io::printf("******* CVideoStoreCommon *******\npixTransferReadStill=%d\npixTransferWriteStill=%s id=%#x\n"
               "videoKeyRelation = %#x   videoKeyMode1 = %#x  videoKeyMode2 = %#x\n\n\n meta Daten\n",
               live.readStill + 0, std::string(terminatedIn(live.writeName)).c_str(), live.writeId + 0u,
               record<TVideoStoreApplication>().vkLevel + 0u, common.videoKeyMode[0], common.videoKeyMode[1]);
    // Stills without a name are left out. The name is printed by its length, and of the options
    // the two lowest bits are shown: 0x07 appears as 0x3.
    for (int number = 0; number < TVideoStoreStills::COUNT; ++number)
        if (const std::string_view name = GetStillName(number); !name.empty())
            io::printf("still %03i: name %.*s,options %#x\n", number, static_cast<int>(name.size()), name.data(),
                       live.stills[number].options & 3u);
    io::printf("**************************\n");
    return true;
}

// --- a channel -----------------------------------------------------------------------------------------------------

const KeywordTable& CVideoStoreChannel::keywords()
{
    using T = TVideoStoreChannel;
    // clang-format off
    static constexpr Keyword own[] = {
        {Source,       AT(T, source),       input(),       0, {answered}},
        {ReadOutStill, AT(T, readOutStill), range(0, 3),   3},
        {ReadOutPlay,  AT(T, readOutPlay),  range(0, 3),   3},
        {LoadStill,    AT(T, activeStill),  range(0, 499), 1, {.then = call<&CVideoStoreChannel::forgetClip>, .alsoMarks = {ReadOutStill}}},
    };
    // clang-format on
    static constexpr auto rows =
        joined(own, joined(withLetter('-', transportRows(TRANSPORT(T, transport))), fileRows()));
    static constexpr TraceLine traces[] = {
        {eachKeyword, 2, "CVideoStoreChannel::ParseMessage() : co=0x%-2.2x kw=0x%-2.2x\n"}};
    // The rows are four of the channel, nine of the transport and eight for files. The own
    // keywords end at 16, below the first of the transport, 0x41; a new one must keep clear of
    // those used from there up to 0x57.
    static constexpr KeywordTable table(records<T>(), rows, 0x8F, usual, byRecord, refusedOnConsole, traces);
    return table;
}

bool CVideoStoreChannel::Init(TCmdDestObj newAddress)
{
    const bool result = CVideoObject::Init(newAddress);
    // Comes after the base class, so that nothing Init does to the record can undo it, and runs
    // whatever the result was.
    connectAtOnce();
    return result;
}

bool CVideoStoreChannel::CheckStateDataConsistence(bool)
{
    // The connection is marked in the record like the rest of the transport, so it is set again
    // here, with or without initialisation.
    connectAtOnce();
    return true;
}

void CVideoStoreChannel::forgetClip(CVideoObjectMsg&, const Keyword&)
{
    // The field has 16 bits but the mark is 255, so a clip with that number could not be told from
    // none. LoadStill runs this step, so a channel that gets a still no longer names a clip.
    constexpr u16 NO_CLIP = 0xFF;
    record<TVideoStoreChannel>().activeClip = NO_CLIP;
}

bool CVideoStoreChannel::OnShowState()
{
    const TVideoStoreChannel& c = record<TVideoStoreChannel>();
    io::printf("******* CVideoStoreChannel *******\nsizeof(TVideoStoreChannelOperational)=0x%-4.4x\n"
               "Operational : source=0x%-8.8x\nvtrCtl.tmcState=%d\nactiveClipId=%d\nactiveStillId=%d\n"
               "Volatile :\nApplication :\nrecordLen %d %d %d %d\n",
               static_cast<unsigned>(sizeof c), c.source.number(), c.transport.tmcState, c.activeClip + 0,
               c.activeStill + 0, c.recordLength[0], c.recordLength[1], c.recordLength[2], c.recordLength[3]);
    printTransport();
    io::printf("**************************\n");
    return true;
}
