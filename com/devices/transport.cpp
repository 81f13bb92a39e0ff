/*
 * Keeps the state of a tape or clip machine and serves it to messages, displays and the shell. The
 * tape part lies in a record within the owner's bytes, which transport() looks up anew at each
 * call; cueing and clip data are members of the device. Steps in the namespace transport work on
 * that record through a keyword row's place, without the device. Machine answers fill the state,
 * and the answer methods give it out again in the same layout. ConvSpeed stands apart and turns
 * lever positions into speeds.
 */
#include "com/devices/transport.h"

#include "com/messages/check_result.h"
#include "com/messages/command.h"
#include "platform/io/io.h"

#include <algorithm>

using Timecode = TVtrCtlOperational::Timecode;

TVtrCtlOperational& CVqVtrDev::transport() const
{
    // Stands in when the owner has no bytes at this place, so callers needn't check. Each such
    // call resets it, also for whoever still holds an earlier reference.
    static TVtrCtlOperational none;  // what is written there is lost
    const auto bytes = owner.bytes(place);
    return bytes.empty() ? none = {} : *reinterpret_cast<TVtrCtlOperational*>(bytes.data());
}

// Afterwards statusText gets past its first three cases, without any word from the machine.
void CVqVtrDev::connectAtOnce()
{
    TVtrCtlOperational::TState& state = transport().vtrState;
    state.connected = state.sessionActive = 1;
    state.cassetteOut = 0;
}

std::span<u8> CVqVtrDev::marks() const
{
    const auto bytes = owner.bytes(place);
    // An empty span goes back as it is, since a subspan beyond its end would be undefined.
    return bytes.empty() ? bytes : bytes.subspan(offsetof(TVtrCtlOperational, hasInMark), MARKS_SIZE);
}

// --- what is shown -----------------------------------------------------------------------------------------------

Timecode withoutFlags(const Timecode& time)
{
    // Expects hours first. The top bits of hours and frames, two each, and the top one of minutes
    // and seconds aren't digits: frames of 0x64 become 0x24.
    return {static_cast<u8>(time[0] & 0x3F), static_cast<u8>(time[1] & 0x7F), static_cast<u8>(time[2] & 0x7F),
            static_cast<u8>(time[3] & 0x3F)};
}

// The order of the tests decides: without a session the other flags don't count. Each text is 16
// characters long, so a new one overwrites the whole of the old.
std::string CVqVtrDev::statusText() const
{
    const TVtrCtlOperational::TState& state = transport().vtrState;
    if (state.sessionActive == 0)
        return "No protocol     ";
    if (state.connected == 0)
        return "Not connected   ";
    if (state.cassetteOut != 0)
        return "No tape loaded  ";
    if (!HasTimecode())
        return "Connected       ";
    const auto [hours, minutes, seconds, frames] = withoutFlags(state.position);
    char text[17];
    // The digits are BCD, so hexadecimal output shows them as they are: 0x24 prints 24. With the
    // 16 characters and the final zero the buffer is just full.
    std::snprintf(text, sizeof text, "TC %02x:%02x:%02x:%02x  ", hours, minutes, seconds, frames);
    return text;
}

EVtrCtlState CVqVtrDev::GetCurrentTMCStatus() const
{
    // Indexed by tmcState, so the order of entries matters; from 10 on the state is unknown.
    static constexpr u8 AT_REST[] = {0, 1, 2, 4, 5, VTR_STILL, VTR_SHUTTLE_STILL, VTR_JOG_STILL, VTR_VARIABLE_STILL,
                                     15};
    const TVtrCtlOperational& tape = transport();
    if (tape.tmcState >= std::size(AT_REST))
        return VTR_UNKNOWN;
    const u8 state = AT_REST[tape.tmcState];
    const s32 speed = tape.vtrState.setSpeed;
    const bool moves = state == VTR_SHUTTLE_STILL || state == VTR_JOG_STILL || state == VTR_VARIABLE_STILL;
    // Relies on the enumeration having the positive and the negative direction right after each
    // still state. A shuttle with speed 0 is VTR_SHUTTLE_STILL, with a negative speed that plus 2.
    return static_cast<EVtrCtlState>(!moves || speed == 0 ? state : speed > 0 ? state + 1 : state + 2);
}

// They tell where a shuttle goes that isn't clear from its key.
CVqVtrDev::Direction CVqVtrDev::directionLamps() const
{
    constexpr u32 SIGN = 0x800000;  // the machines count speeds in 24 bits
    const EVtrCtlState state = GetCurrentTMCStatus();
    // During a go-to, which goTo notes in isCueing, no lamp is lit.
    if (isCueing || (state != VTR_SHUTTLE_STILL && state != VTR_SHUTTLE_STILL + 2))
        return NO_DIRECTION;
    const s32 speed = transport().vtrState.setSpeed;
    return speed == 0 ? BOTH_DIRECTIONS : (static_cast<u32>(speed) & SIGN) != 0 ? REVERSE : FORWARD;
}

// A kw of 0 asks for the tape position. On false the caller's time is left as it was. Whether a
// mark is set isn't looked at here.
bool CVqVtrDev::GetTimecode(Timecode& time, u8 kw) const
{
    const TVtrCtlOperational& tape = transport();
    if (!HasTimecode() || (kw != 0 && kw != Goto && kw != InMark && kw != OutMark))
        return false;
    time = withoutFlags(kw == Goto      ? tape.cueUpMark
                        : kw == InMark  ? tape.inMark
                        : kw == OutMark ? tape.outMark
                                        : tape.vtrState.position);
    return true;
}

// --- steps of rows that only work on the record --------------------------------------------------------------------

namespace transport {

void toggle(CMessageTarget& object, CVideoObjectMsg&, const Keyword& row)
{
    // Any value but 0 becomes 0, and 0 becomes 1.
    object.store(row.place(), 0, object.value(row.place()) == 0);
}

// Before the time of a mark lies a byte that says whether it is set.
static std::span<u8> markOf(const CMessageTarget& object, const Keyword& row)
{
    // Works on a copy, so the row stays as it is. The row's place must be the time itself, with
    // the byte before it belonging to the same record: a time at offset 9 with 4 bytes becomes 5
    // bytes from 8 on.
    Field field = row.place();
    --field.offset;
    ++field.size;
    return object.bytes(field);
}

static bool isSound(std::span<const u8> mark)
{
    Timecode time{};
    std::ranges::copy(mark.subspan(1), time.begin());
    // A flag above 1 is unsound even with a good time. The time is tested even when the mark isn't
    // set.
    return mark[0] <= 1 && !!TBinaryTime::of(time);
}

void setMark(CMessageTarget& object, CVideoObjectMsg& msg, const Keyword& row)
{
    const auto mark = markOf(object, row);
    if (msg.argumentClass != AC_ANSWER || msg.data.size() < mark.size())
        return msg.refuse();
    std::ranges::copy(msg.data.first(mark.size()), mark.begin());
    // Must come before the test, which takes only 0 and 1: a flag of 7 becomes 1 here.
    mark[0] = mark[0] != 0;
    // A bad time clears flag and time together and doesn't refuse the message; the old mark is
    // gone by then.
    if (!isSound(mark))
        std::ranges::fill(mark, u8{0});
}

void checkMark(CMessageTarget& object, CVideoObjectMsg& msg, const Keyword& row)
{
    const auto mark = markOf(object, row);
    // Noted before the bytes are cleared, so that the result tells what was found, not what was
    // repaired.
    const bool wasSound = isSound(mark);
    if (!wasSound || msg.bfd.andInit)
        std::ranges::fill(mark, u8{0});
    msg.returnValue = checkResult(msg, wasSound);
}

void answerMark(CMessageTarget& object, CVideoObjectMsg& msg, const Keyword& row)
{
    object.answer(msg, markOf(object, row));
}

void takeState(CMessageTarget& object, CVideoObjectMsg& msg, const Keyword& row)
{
    const auto state = object.bytes(row.place());
    // A short message changes only the first bytes and leaves the others; what goes beyond the
    // record is dropped.
    std::ranges::copy(msg.data.first(std::min(msg.data.size(), state.size())), state.begin());
}

void checkState(CMessageTarget& object, CVideoObjectMsg& msg, const Keyword& row)
{
    if (msg.bfd.andInit)
        std::ranges::fill(object.bytes(row.place()), u8{0});
    // Any bytes count as a valid state, so there is nothing to report.
    msg.returnValue = CHK_OK;
}

}  // namespace transport

void CVqVtrDev::goTo(CVideoObjectMsg& msg)
{
    TVtrCtlOperational& tape = transport();
    Reader data(msg.data);
    u8 isWanted = 0;
    Timecode target;
    // All is read before anything is stored, so a refused message changes nothing.
    if (msg.argumentClass != AC_ANSWER || !data.take(isWanted) || !data.take(target))
        return msg.refuse();
    // A flag of 0 ends the cueing but still stores the target. Only a new start clears cueUpDone,
    // which would otherwise tell of the previous go-to.
    isCueing = isWanted != 0;
    tape.cueUpMark = withoutFlags(target);
    if (isCueing)
        tape.vtrState.cueUpDone = 0;
}

void CVqVtrDev::answerTarget(CVideoObjectMsg& msg)
{
    const auto [hours, minutes, seconds, frames] = transport().cueUpMark;
    // The same five bytes that goTo reads.
    owner.answer(msg, std::array<u8, 5>{isCueing, hours, minutes, seconds, frames});
}

// --- files -------------------------------------------------------------------------------------------------------

// A machine tells its clips in pieces: first that a list begins, then up to 16 clips at a time.
void CVqVtrDev::beginList(CVideoObjectMsg& msg)
{
    if (msg.argumentClass != AC_ANSWER)
        return refuseFiles(msg);
    u8 status = 0;
    // A failure leaves the old list standing.
    if (!Reader(msg.data).take(status) || status != 0)
        return;
    clipList.clear();
    isListing = true;
}

// Appends to what is there, so beginList has to come first. The data are a count, a flag for more,
// then for each clip a length byte, the name and four bytes of duration.
void CVqVtrDev::addClips(CVideoObjectMsg& msg)
{
    constexpr u8 A_MESSAGE = 16;
    Reader data(msg.data);
    u8 count = 0, isMoreToCome = 0;
    if (msg.argumentClass != AC_ANSWER || !data.take(count) || !data.take(isMoreToCome))
        return msg.refuse();
    isListing = isMoreToCome != 0;
    // The count isn't relied on: 20 gives at most 16 clips, and the loop also ends with the data.
    for (int i = 0; i < std::min(count, A_MESSAGE) && !data.rest().empty(); ++i) {
        const std::size_t length = data.rest()[0];
        const std::string_view name = data.takeText();
        Timecode duration;
        // A name shorter than its length byte shows that the message ended within it. That clip is
        // dropped, those before it stay.
        if (name.size() != length || !data.take(duration))
            return;  // it was cut
        clipList.push_back({std::string(name), duration});
    }
}

// Of an answer: a status, where 0 is success, then the name.
static bool takeName(CVideoObjectMsg& msg, std::string& name)
{
    Reader data(msg.data);
    // Begins as a failure; on any failure the name keeps its old value.
    u8 status = 1;
    if (!data.take(status) || status != 0 || data.rest().empty())
        return false;
    name = data.takeText();
    return true;
}

void CVqVtrDev::takeActiveFile(CVideoObjectMsg& msg)
{
    if (msg.argumentClass != AC_ANSWER)
        return refuseFiles(msg);
    // The result can be ignored, since a failure leaves activeFile as it was.
    takeName(msg, activeFile);
}

void CVqVtrDev::takeFileHandling(CVideoObjectMsg& msg)
{
    if (msg.argumentClass != AC_ANSWER)
        return refuseFiles(msg);
    u8 status = 1;
    // This switch decides whether the three answer methods below speak at all. An empty message
    // leaves it alone.
    if (Reader(msg.data).take(status))
        worksWithFiles = status == 0;
}

void CVqVtrDev::takeWorkingFolder(CVideoObjectMsg& msg)
{
    constexpr std::size_t LONGEST = 127;
    if (msg.argumentClass != AC_ANSWER)
        return refuseFiles(msg);
    Reader data(msg.data);
    u8 status = 1, number = 0;
    if (!data.take(status) || status != 0 || !data.take(number) || data.rest().empty())
        return;
    // A number above 1 counts as 1, so 5 is stored as 1.
    folderNumber = std::min<u8>(number, 1);
    workingFolder = data.takeText().substr(0, LONGEST);
}

// A machine without files says nothing of them. A status comes first, as in what it tells.
constexpr u8 SUCCESS = 0;

void CVqVtrDev::answerActiveFile(CVideoObjectMsg& msg)
{
    // Room for the status, a length byte and 255 characters, the most that such a byte can
    // announce.
    std::array<u8, 257> data;
    Writer writer(data);
    writer.put(SUCCESS);
    writer.putText(activeFile);
    if (worksWithFiles)
        owner.answer(msg, writer.written());
}

void CVqVtrDev::answerFileHandling(CVideoObjectMsg& msg)
{
    if (worksWithFiles)
        owner.answer(msg, {&SUCCESS, 1});
}

void CVqVtrDev::answerWorkingFolder(CVideoObjectMsg& msg)
{
    // One byte more than for the active file, for the folder number. The order is the one
    // takeWorkingFolder reads.
    std::array<u8, 258> data;
    Writer writer(data);
    writer.put(SUCCESS);
    writer.put(folderNumber);
    writer.putText(workingFolder);
    if (worksWithFiles)
        owner.answer(msg, writer.written());
}

void CVqVtrDev::clearClips(CVideoObjectMsg& msg)
{
    // Other classes are passed over without a refusal.
    if (msg.argumentClass == AC_EVENT)
        clipList.clear();
}

void CVqVtrDev::refuseFiles(CVideoObjectMsg& msg)
{
    constexpr u8 NO_FILES = 1;
    // The requester gets a status other than 0, which means failure, and the message is refused
    // besides.
    if (msg.bfd.feedback)
        CCommandSender().Send(TO_REQUESTER, AC_ANSWER, owner.GetCmdDestObj(), msg.kw, NO_FILES);
    msg.refuse();
}

// --- levers ------------------------------------------------------------------------------------------------------

s32 ConvSpeed(s16 value, int mode)
{
    // The distance past the dead zone, in steps of 16. It has no sign, so each caller puts it
    // back.
    const auto beyond = [](int way, int deadZone) { return (std::abs(way) - deadZone) / 16; };
    int speed = 0;
    if (const int way = value - 16384; mode == SHUTTLE && std::abs(way) >= 400) {
        // Squaring gives fine control near the centre: half way, at 8400, it is 500 * 500 / 4000 =
        // 62 and a speed of 2039, while the end, 16383, gives 249 and the full 8192. Whole-number
        // division holds the speed at 0 up to 1423.
        const int squared = beyond(way, 400) * beyond(way, 400) / 4000;
        speed = std::min(squared * 8192 / 249, 8192) * (way < 0 ? -1 : 1);
    } else if (mode == JOG) {
        // The limit is reached at a value of 16 either way.
        speed = std::clamp(value * 16, -256, 256);
    } else if (const int offset = value - 8192; mode == VARIABLE && (offset <= -200 || offset >= 600)) {
        // The dead zone is wider above the centre than below. A value of 0 gives 499 * 768 / 1496
        // = 256 backwards; 32767 gives 769, which the clamp brings to 768.
        speed = offset < 0 ? -beyond(offset, 200) * 768 / 1496 : beyond(offset, 600) * 768 / 1496;
        speed = std::clamp(speed, -256, 768);
    }
    // Within a dead zone, or with another mode, this is 0. The largest shuttle speed, 8192 * 256 =
    // 0x200000, fits into 24 bits with its sign.
    return speed * 256;
}

// --- for the shell -----------------------------------------------------------------------------------------------

void CVqVtrDev::printTransport() const
{
    const TVtrCtlOperational& tape = transport();
    const TVtrCtlOperational::TState& state = tape.vtrState;
    const auto time = [](const char* name, const Timecode& value) {
        const auto [hours, minutes, seconds, frames] = withoutFlags(value);
        io::printf("\n %s = %02x:%02x:%02x:%02x", name, hours, minutes, seconds, frames);
    };
    // Adding 0 makes a plain number of a stored value, as printf's variable arguments need; 0u
    // makes it unsigned for %#x.
    io::printf("\n----------------- VtrCtl state ----------------------"
               "\n----------------- Operational -----------------------"
               "\n tmcState = %d, tbar = %d, trackBall = %d, standby = %d, autoCue = %d\n speed = %#x, set speed = %#x",
               tape.tmcState, tape.tbar + 0, tape.trackBall + 0, tape.standby, tape.autoCue, state.speed + 0u,
               state.setSpeed + 0u);
    time("TC", state.position);
    time("VITC", state.vitc);
    time("TT", state.tapeTimer);
    io::printf("\n local = %d, connected = %d, locked = %d, eot = %d, record inhibit = %d, reference missing = %d, "
               "cassette out = %d, cue up done = %d, session active = %d\n in mark = %d, out mark = %d",
               state.local, state.connected, state.locked, state.endOfTape, state.recordInhibit, state.referenceMissing,
               state.cassetteOut, state.cueUpDone, state.sessionActive, tape.hasInMark, tape.hasOutMark);
    time("in", tape.inMark);
    time("out", tape.outMark);
    time("go to", tape.cueUpMark);
    // The temporary text of statusText lasts until the call is over, so its pointer holds.
    io::printf("\n----------------- internals -----------------------\n cue up = %d, %s"
               "\n---------------- Clip Handling ----------------------\n files = %d, active = %s, folder %d = %s, "
               "%d clips%s\n",
               isCueing, statusText().c_str(), worksWithFiles, activeFile.c_str(), folderNumber, workingFolder.c_str(),
               static_cast<int>(clipList.size()), isListing ? " and more to come" : "");
    // The lengths are printed as they came, with any flag bits, unlike the times above.
    for (int i = 0; const auto& [name, length] : clipList)
        io::printf(" %d: %s %02x:%02x:%02x:%02x\n", i++, name.c_str(), length[0], length[1], length[2], length[3]);
}
