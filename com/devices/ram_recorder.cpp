/*
 * Keeps what the channels of the RAM recorder have in common: settings, tables of its clips and
 * stills, and the names and numbers that go with requests to it. The keyword table sends plain
 * values straight to their fields and the rest to handlers. Answers fill the tables in live or,
 * for the HD mainframe, clipList, and the getters and the shell's printout read them there. A
 * still of the SD mainframe is found in two steps, from its virtual number to its place in the
 * table of stills. Channel groups are accepted or reset as a whole, because they refer to one
 * another.
 */
#include "com/devices/ram_recorder.h"

#include "com/core/database.h"
#include "com/core/text.h"
#include "com/messages/check_result.h"
#include "com/network/addresses.h"
#include "com/system/system.h"
#include "platform/io/io.h"

#include <algorithm>

using V = TRamRecTables;

// --- rows --------------------------------------------------------------------------------------------------------

const KeywordTable& CRamRecCommon::keywords()
{
    using T = TRamRecCommon;
    static constexpr Rule number = range(0, 0xFFFF), clip = range(0, V::CLIPS - 1).keptUpTo(V::NONE),
                          still = range(0, 99).keptUpTo(V::NONE), keyMode = range(0, 2);
    static constexpr Special asked{resets | silent}, images{.actuate = call<&CRamRecCommon::setImages>};
    // The list and the single form of a message share a handler, which tells them apart by row.kw.
    // Remarks come with the single form alone, which is why SetRemarkStill also marks StillInfo
    // and not StillInfos.
    static constexpr Special stills{.actuate = call<&CRamRecCommon::takeStills>,
                                    .at = TEXT(V, stills[0].image.name).each(V::STILLS, sizeof(TStill))},
        clips{.actuate = call<&CRamRecCommon::takeClips>, .at = TEXT(V, clips[0].name).each(V::CLIPS, sizeof(TImage))};
    // clang-format off
    static constexpr Keyword rows[] = {
        {FreeMemory,            {.actuate = call<&CRamRecCommon::takeFreeMemory>, .answer = answerAsItIs, .at = AT(V, freeMemory)}},
        {PixTransferWriteStill, {.manner = unmarked, .actuate = call<&CRamRecCommon::setWrittenStill>}},
        {PixTransferWriteClip,  {.manner = unmarked, .actuate = call<&CRamRecCommon::setWrittenClip>}},
        {PixTransferReadClip,   AT(V, readClip),         range(0, V::CLIPS - 1, wraps), 0, {silent}},
        {StillInfos,            stills},
        {StillInfo,             stills},
        {ClipInfos,             clips},
        {ClipInfo,              clips},
        {ClipDelete,            AT(V, deleteClip),       number,               0, {silent}},
        {PixFrames,             {.manner = unmarked, .actuate = call<&CRamRecCommon::tracePixFrames>}},
        {PixTransferChannel,    AT(T, pixTransferChannel), range(0, 5, wraps), 0, {stays}},
        {OutputCrossbar,        AT(T, outputCrossbar),   range(0, 255),        0, {.manner = stays, .actuate = call<&CRamRecCommon::setCrossbar>}},
        {ArchitectureGroup,     {.actuate = call<&CRamRecCommon::setGroups>, .check = call<&CRamRecCommon::checkGroups>,
                                 .answer = answerAsItIs, .at = AT(T, architectureGroup)}},
        {IpAddr,                {.actuate = call<&CRamRecCommon::setIpAddress>, .answer = answerAsItIs, .at = AT(TRamRecCommonEnvironment, ipAddress)}},
        {RenameClip,            AT(V, renameClip),       clip,                 V::NONE, {.manner = asked.manner, .alsoMarks = {ClipInfo}}},
        {RenameStill,           AT(V, renameStill),      still,                V::NONE, {.manner = asked.manner, .alsoMarks = {StillInfos}}},
        {SetRemarkClip,         AT(V, images[0]),        clip,                 V::NONE, {.manner = asked.manner, .alsoMarks = {ClipInfo}}},
        {SetRemarkStill,        AT(V, images[1]),        still,                V::NONE, {.manner = asked.manner, .alsoMarks = {StillInfo}}},
        {RelatedStillTable,     {.manner = unmarked, .actuate = call<&CRamRecCommon::takeVirtualStills>,
                                 .at = AT(V, virtualStills[0].still).each(V::STILLS, sizeof(V::TVirtualStill))}},
        {SetVideoKeyMode1,      AT(T, videoKeyMode[0]),  keyMode},
        {SetVideoKeyMode2,      AT(T, videoKeyMode[1]),  keyMode},
        {GetListYhd,            {.actuate = call<&CRamRecCommon::takeList>, .letter = 'O'}},
        {MoveImage,             images},
        {DeleteSection,         AT(V, deleteSection),    range(0, 3),          0, asked},
        {JoinSplitKey,          images},
        {SetVideoKeyMode3,      AT(T, videoKeyMode[2]),  keyMode},
    };
    // clang-format on
    static constexpr TraceLine traces[] = {{eachKeyword, 2, "CRamRecCommon::ParseMessage() : kw=0x%-2.2x\n"}};
    static constexpr KeywordTable table(records<T, TRamRecCommonEnvironment, V>(), rows, SetVideoKeyMode3, usual,
                                        byRecord, refusedOnConsole, traces);
    return table;
}

CRamRecCommon::CRamRecCommon() : CVideoObject(keywords())
{
    // The rows that point into V need memory behind them, and here that is the member live, bound
    // as the object's own state.
    bind(State::own, {reinterpret_cast<u8*>(&live), sizeof live});
    // Until the recorder answers, no virtual still has a place, so GetStillName gives an empty
    // name instead of that of still 0.
    for (V::TVirtualStill& still : live.virtualStills)
        still = {V::NONE, V::NONE};
    live.writeId = 0xFF;
}

// --- clips and stills of the SD mainframe ----------------------------------------------------------------------------

std::string_view CRamRecCommon::GetStillName(int number) const
{
    if (CSystem::GetInstance()->IsNorvexVO_DI())
        return clipList.GetNameClip(number + CRamRecCommonYhd::FIRST_STILL);
    // The virtual number leads to a place, and the place to the name: if virtualStills[3].still is
    // 17, the name is that of stills[17]. A number out of range becomes NONE, which the next line
    // turns into an empty name like any place outside the table. The view points into live, so it
    // holds just until that entry is overwritten.
    const int place = number >= 0 && number < V::STILLS ? live.virtualStills[number].still + 0 : int{V::NONE};
    return place < V::STILLS ? terminatedIn(live.stills[place].image.name) : std::string_view();
}

// Gives the key kept beside the virtual still, or NONE for a number outside the table.
u16 CRamRecCommon::GetKeyHWStill(int number) const
{
    return number >= 0 && number < V::STILLS ? u16{live.virtualStills[number].key} : V::NONE;
}

u8 CRamRecCommon::GetKeyMode(u8 channel) const
{
    // Two neighbouring channels share a key mode: places 0 and 1 use the first, 2 and 3 the
    // second. The difference is an int, so a channel below FIRST_INSTANCE turns negative and is
    // caught. A number that is no channel gets the first mode.
    const int place = channel - CRamRecChannel::FIRST_INSTANCE;
    const bool isChannel = place >= 0 && place < CRamRecChannel::COUNT;
    return record<TRamRecCommon>().videoKeyMode[isChannel ? place / 2 : 0];
}

// Name, version and date follow the number, and with a single one its remark. False: the message ends before.
static bool takeImage(Reader& data, TImage& image, bool isSingle)
{
    // The fields are copied as raw bytes from the start of TImage, so its layout is that of the
    // message. The copy ends before the remark in a list and before mode in the single form. What
    // lies behind keeps its old value, so a list does not wipe remarks.
    const std::size_t size = isSingle ? offsetof(TImage, mode) : offsetof(TImage, remark);
    const auto sent = data.takeBytes(size);
    std::ranges::copy(sent, reinterpret_cast<u8*>(&image));
    return !sent.empty();
}

void CRamRecCommon::takeStills(CVideoObjectMsg& msg, const Keyword& row)
{
    if (msg.argumentClass != AC_ANSWER)
        return;  // a page asks for them
    Reader data(msg.data);
    // Entries are a number and an image, and a number outside the table ends the loop. Since
    // takeImage copies nothing from an entry that is cut short, those before it stay valid and its
    // own slot is unchanged.
    for (u16 number = 0; data.take(number) && number < V::STILLS;)
        if (!takeImage(data, live.stills[number].image, row.kw == StillInfo))
            return;
}

void CRamRecCommon::takeClips(CVideoObjectMsg& msg, const Keyword& row)
{
    constexpr u16 LAST = V::CLIPS - 1, LENGTH_BITS = 0x1FFF;
    if (msg.argumentClass != AC_ANSWER)
        return;
    const bool isSingle = row.kw == ClipInfo;
    Reader data(msg.data);
    // In the single form number 0 ends the loop and stores nothing, while a list may contain clip
    // 0.
    for (u16 number = 0, length = 0; data.take(number) && number <= LAST && !(isSingle && number == 0);) {
        // The work is done on a copy, because the length follows the image: if the message ends
        // between them, the table keeps its old entry. The copy starts from that entry so that
        // fields the message lacks are preserved.
        TImage image = live.clips[number];
        if (!takeImage(data, image, isSingle) || !data.take(length))
            return;
        live.clips[number] = image;
        Stored<u16>& stored = live.clipLengths[number];
        // Replaces the low 13 bits and keeps the upper three of the stored value. With 0xA064
        // stored and 0x2050 sent, 0xA000 | 0x0050 gives 0xA050.
        stored = static_cast<u16>((stored & ~LENGTH_BITS) | (length & LENGTH_BITS));
    }
}

void CRamRecCommon::takeVirtualStills(CVideoObjectMsg& msg, const Keyword&)
{
    if (msg.argumentClass != AC_ANSWER)
        return;
    Reader data(msg.data);
    // These entries carry no number: their order in the message is the virtual number.
    for (V::TVirtualStill& still : live.virtualStills)
        data.take(still);
}

// --- those of the HD mainframe ---------------------------------------------------------------------------------------

// They come in blocks. The first one begins a new list, and only whole entries count.
void CRamRecCommon::takeList(CVideoObjectMsg& msg, const Keyword&)
{
    Reader data(msg.data);
    u16 block = 0;
    Stored<s32> count;
    // The header is read before anything is cleared, so a refused message leaves the list as it
    // was. A block 0 with a count of 0 empties it.
    if (!data.take(block) || !data.take(count))
        return msg.refuse();
    if (block == 0)
        clipList.ClearAllClips();
    TClip clip;
    // Ends at the count or at the first entry that cannot be read, whichever comes first, so a
    // count larger than the message does no harm to the list. A negative count adds nothing.
    for (s32 i = 0; i < count && data.take(clip); ++i)
        clipList.AddClip(clip);
}

// --- what is asked of the recorder -------------------------------------------------------------------------------------

void CRamRecCommon::takeFreeMemory(CVideoObjectMsg& msg, const Keyword&)
{
    TBinaryTime::Bcd time;
    // Unlike the tables' handlers, which pass over anything but an answer, this one refuses it.
    // The time stays in its coded form without flags, and OnShowState turns it into fields.
    if (msg.argumentClass != AC_ANSWER || !Reader(msg.data).take(time))
        return msg.refuse();
    live.freeMemory = withoutFlags(time);
}

void CRamRecCommon::setWrittenStill(CVideoObjectMsg& msg, const Keyword&)
{
    Reader data(msg.data);
    // The name takes up the full width of its field in the message, whatever its length, and the
    // id follows behind it. A message too short for the whole field is refused before anything is
    // stored.
    const auto name = data.takeBytes(sizeof live.stillName);
    if (!msg.hasValue() || name.empty())
        return msg.refuse();
    storeTerminated(live.stillName, terminatedIn(name));
    data.take(live.writeId);
}

// Its length comes in frames and is kept in fields.
void CRamRecCommon::setWrittenClip(CVideoObjectMsg& msg, const Keyword&)
{
    Reader data(msg.data);
    const auto name = data.takeBytes(sizeof live.clipName);
    if (!msg.hasValue() || name.empty())
        return msg.refuse();
    storeTerminated(live.clipName, terminatedIn(name));
    const CRamRecChannel* const channel =
        CDataBase::GetInstance()->GetEntry({CD_RECORDER, CRamRecChannel::FIRST_INSTANCE});
    // 100 frames become 200 fields, or 150 if the channel can record no more than that. A negative
    // length becomes 0, and so does every length while the first channel is not in the database.
    // The reads must stay in this order, as the id comes after the length.
    const int most = channel != nullptr ? channel->GetMaxRecordLen() : 0, length = 2 * data.take<s16>();
    live.clipLength = static_cast<u16>(std::clamp(length, 0, std::min(most, 0xFFFF)));
    data.take(live.writeId);
}

void CRamRecCommon::setImages(CVideoObjectMsg& msg, const Keyword& row)
{
    // MoveImage and JoinSplitKey differ in one leading byte, which is skipped so that both fill
    // live.images alike. SetRemarkClip and SetRemarkStill have their numbers in the same array, so
    // a later message of these four replaces what an earlier one left there.
    Reader data(msg.data);
    if (row.kw == JoinSplitKey)
        data.take<u8>();  // which of the two
    if (!msg.hasValue() || !data.take(live.images))
        return msg.refuse();
}

// How far a transfer is.
void CRamRecCommon::tracePixFrames(CVideoObjectMsg& msg, const Keyword&)
{
    Reader data(msg.data);
    const u32 frames = data.take<u32>(), current = data.take<u32>();
    // Nothing is stored; the two numbers go to the trace alone.
    traceFrom(1, "KwPixFrames() : nFrames=%d currFrame=%d\n", static_cast<int>(frames), static_cast<int>(current));
}

// --- how it is set up ------------------------------------------------------------------------------------------------

// One output and its source, or all of them.
void CRamRecCommon::setCrossbar(CVideoObjectMsg& msg, const Keyword&)
{
    auto& crossbar = record<TRamRecCommon>().outputCrossbar;
    // The length of the message decides: the bytes 3 and 7 give output 3 the source 7, and a
    // message as long as the table replaces all of it. Other lengths and an output beyond the
    // table are refused and change nothing.
    if (msg.hasValue() && msg.data.size() == 2 && msg.data[0] < std::size(crossbar))
        crossbar[msg.data[0]] = msg.data[1];
    else if (msg.hasValue() && msg.data.size() == std::size(crossbar))
        std::ranges::copy(msg.data, crossbar);
    else
        msg.refuse();
}

// Each channel runs with itself, and those that run together have the same group.
static bool areGroups(std::span<const u8> groups)
{
    // A group is a set of bits, one for each channel. {3, 3, 4, 8} is sound: channels 0 and 1 run
    // together, the others alone. {3, 2, 4, 8} is not, because channel 0 counts channel 1 in,
    // whose own group lacks channel 0.
    for (std::size_t i = 0; i < groups.size(); ++i) {
        if ((groups[i] >> i & 1) == 0)
            return false;
        for (std::size_t j = 0; j < groups.size(); ++j)
            if ((groups[i] >> j & 1) != 0 && groups[j] != groups[i])
                return false;
    }
    return true;
}

void CRamRecCommon::setGroups(CVideoObjectMsg& msg, const Keyword&)
{
    // Channels that the message leaves out run alone and do not keep their present group: {3, 3}
    // becomes {3, 3, 4, 8}. Bytes beyond the last channel are ignored.
    std::array<u8, CRamRecChannel::COUNT> groups{1, 2, 4, 8};
    if (!msg.hasValue())
        return msg.refuse();
    std::ranges::copy(msg.data.first(std::min(msg.data.size(), groups.size())), groups.begin());
    // Groups that contradict one another leave the setting as it was, without a refusal.
    if (areGroups(groups))
        std::ranges::copy(groups, record<TRamRecCommon>().architectureGroup);
}

void CRamRecCommon::checkGroups(CVideoObjectMsg& msg, const Keyword&)
{
    auto& groups = record<TRamRecCommon>().architectureGroup;
    // Judged before the loop, so that the result tells how the groups were found and not how they
    // were left. One bad group resets all of them, since mending it alone could contradict the
    // others.
    const bool isSound = areGroups(groups);
    for (int i = 0; (!isSound || msg.bfd.andInit) && i < CRamRecChannel::COUNT; ++i)
        groups[i] = static_cast<u8>(1 << i);
    msg.returnValue = checkResult(msg, isSound);
}

// A short one is the end of the address. The panel logs in there with a password, so the mainframe alone may tell it.
void CRamRecCommon::setIpAddress(CVideoObjectMsg& msg, const Keyword&)
{
    const std::span own(record<TRamRecCommonEnvironment>().ipAddress);
    const bool isTrusted = msg.sender == 0 || msg.sender == CIPAddress::GetInstance()->MyMFAddress();
    if (!msg.hasValue() || !isTrusted)
        return msg.refuse();
    const auto sent = msg.data.first(std::min(msg.data.size(), own.size()));
    // What is sent goes to the end of the address: two bytes replace the last two and leave the
    // first two. Of a longer message just the first four count.
    std::ranges::copy(sent, own.last(sent.size()).begin());
}

// Outputs and the channel of transfers stay as they are, as their rows say, and so does a byte of the mainframe's own.
int CRamRecCommon::RecallExtra(std::span<const u8> stored, unsigned modifiers)
{
    TRamRecCommon& common = record<TRamRecCommon>();
    // Has to be read before the base call, which writes the stored settings over the record.
    const u8 kept = common.reserved[0];
    const int count = CVideoObject::RecallExtra(stored, modifiers);
    common.reserved[0] = kept;
    return count;
}

// --- for the shell -----------------------------------------------------------------------------------------------

// A still has no length.
static void print(const char* kind, int number, const TImage& image, const Stored<u16>* length)
{
    // The name is printed with its length, because a view has no terminator of its own to rely on.
    // Bytes 2 and 3 of the date form one number, the low byte first: 0xD0 and 0x07 print as 2000.
    const std::string_view name = terminatedIn(image.name);
    const auto& d = image.date;
    io::printf("%s %03i pointer %p: name %.*s, date %i %i %i %i %i %i, version %x ", kind, number,
               static_cast<const void*>(&image), static_cast<int>(name.size()), name.data(), d[0], d[1],
               d[2] | d[3] << 8, d[4], d[5], d[6], image.version);
    if (length != nullptr)
        io::printf("length %x ", *length + 0u);
    io::printf("mode %x loop %x options %x\nremark\n", image.mode + 0, image.loop + 0, image.options);
}

bool CRamRecCommon::OnShowState()
{
    const TRamRecCommon& c = record<TRamRecCommon>();
    const auto bytes = [](const char* name, std::span<const u8> values) {
        io::printf("%s : ", name);
        for (const u8 value : values)
            io::printf("0x%-2.2x ", value);
        io::printf("\n");
    };
    // Makes a terminated copy for %s, which lives until the printf it is passed to has returned.
    const auto text = [](std::span<const u8> field) { return std::string(terminatedIn(field)); };
    io::printf("******* CRamRecCommon *******\n");
    bytes("outputCrossbar", c.outputCrossbar);
    bytes("architectureGroup", c.architectureGroup);
    constexpr int UNTOLD = 0;  // reading a still is a command, which leaves no value
    // May be null while the channel is not in the database; the record length is then printed as
    // 0.
    const CRamRecChannel* const first =
        CDataBase::GetInstance()->GetEntry({CD_RECORDER, CRamRecChannel::FIRST_INSTANCE});
    io::printf("pixTransferChannel=%d\npixTransferReadClip=%d\npixTransferReadStill=%d\n"
               "pixTransferWriteClip=%s length=%x\npixTransferWriteStill=%s id=%#x\nrecordMaxLen = %#x\nfreeMem = %#x\n"
               "videoKeyMode1 = %#x  videoKeyMode2 = %#x videoKeyMode3 = %#x\n",
               c.pixTransferChannel, live.readClip + 0, UNTOLD, text(live.clipName).c_str(), live.clipLength + 0u,
               text(live.stillName).c_str(), live.writeId + 0u,
               first != nullptr ? static_cast<unsigned>(first->GetMaxRecordLen()) : 0,
               static_cast<unsigned>(TBinaryTime::of(live.freeMemory).Fields()), c.videoKeyMode[0], c.videoKeyMode[1],
               c.videoKeyMode[2]);
    const auto& ip = record<TRamRecCommonEnvironment>().ipAddress;
    io::printf("IPAddr=%d,%d,%d,%d\n\n\n meta Daten\n", ip[0], ip[1], ip[2], ip[3]);
    for (int i = 0; i < V::CLIPS; ++i)
        print("clip", i, live.clips[i], &live.clipLengths[i]);
    for (int i = 0; i < V::STILLS; ++i)
        print("still", i, live.stills[i].image, nullptr);
    constexpr char LINE[] = "\n###############################################\n";
    io::printf("%sgesehen von der virtuellen Tabelle\n", LINE);
    // Virtual stills without a place in the table are skipped, as NONE would index far beyond
    // live.stills.
    for (int i = 0; i < V::STILLS; ++i)
        if (const auto& [still, key] = live.virtualStills[i]; still < V::STILLS)
            io::printf("Virtual Idx = %#x Name = %s \n     HW Idx = %#x, HwRelation = %#x  isKey = %#x\n",
                       static_cast<unsigned>(i), text(live.stills[still].image.name).c_str(), still + 0u, key + 0u,
                       live.stills[still].isKey);
    io::printf("%s", LINE);
    clipList.OnShowState();
    io::printf("**************************\n");
    return true;
}
