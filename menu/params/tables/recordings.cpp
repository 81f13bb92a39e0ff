// What records and plays: effects memories, recorder channels, machines, and the machines that the switcher emulates.
#include "com/devices/machine_port.h"
#include "com/devices/ram_recorder.h"
#include "com/devices/vtr_emulation.h"
#include "com/memory/memory.h"
#include "menu/params/tables/rows.h"
#include "menu/params/tables/tables.h"
#include "menu/params/times.h"

// clang-format off
namespace shown::memory {

using enum CMemo::Kw;
// A plain byte taken from the machine's keywords, so that the table can list it among those of
// CMemo.
constexpr u8 TapeMotion = CVqVtrDev::TapeMotion;

// Which objects a memory's registers control. A value is an object: its class code is the low byte, its instance code
// the high one. Some instance codes mean a group.
using enum CMemo::Members;
// A class code with a range of instance codes. Both ends belong to the range, so a single object
// has the same first and last.
struct Members {
    u8 cd, first, last;
};
// Splits an object into its codes and widens a group to its range: 0x0503 is class 3, instance 5,
// and stands for itself. The auxiliary buses become 1 to 48 and the router buses 0x91 to 0x9F.
// Another instance code that means a group, such as WHOLE_CLASS, stays as it is and is left to the
// callers.
constexpr Members membersOf(int object)
{
    const u8 cd = static_cast<u8>(object), co = static_cast<u8>(object >> 8);
    return cd == CD_AUX_BUS && co == AUX_BUSES      ? Members{cd, 1, 48}
           : cd == CD_AUX_BUS && co == ROUTER_BUSES ? Members{cd, 0x91, 0x9F}
                                                    : Members{cd, co, co};
}

// Looks in two places, as a memory keeps some groups as bits and other members in a list. The bits
// are tried first; what they answer does not reach the list.
bool isMember(const CYMParameter& value)
{
    constexpr int HALF_ME_GROUP = 7;
    const TMemoState& memory = value.GetObject()->record<TMemoState>();
    const auto [cd, first, last] = membersOf(value.GetParm().index);
    // For a whole class the class code is the number of the bit, except for CD_HALF_ME, which has
    // bit 7. Shifting comes before the & here, so the result is that one bit.
    if (cd <= CD_HALF_ME && first == WHOLE_CLASS)
        return memory.defineMemoGroups >> (cd == CD_HALF_ME ? HALF_ME_GROUP : cd) & 1;
    // Here the instance code picks the bit. There are eight to ask for, so a code of 8 or more is
    // no member.
    if (cd == CD_LOG_OUTMAP)
        return first < 8 && memory.defineMemoGroups >> first & 1;
    // One included object is enough for a whole class or a group: if just 0x95 is included, the
    // router buses as a whole show as members. Entries that are listed but not included don't
    // count.
    for (const auto& [object, isIncluded] : memory.defineMemo)
        if (isIncluded && object.cd == cd && (first == WHOLE_CLASS || (object.co >= first && object.co <= last)))
            return true;
    return false;
}

// Sends a command for each object of a group, so the auxiliary buses take 48. A whole class takes
// one, with WHOLE_CLASS as its instance code.
void sendMembers(const CYMParameter& value, EArgClass argumentClass, int number)
{
    const auto [cd, first, last] = membersOf(value.GetParm().index);
    // The counter is an int so that the loop also ends when last is 255; a byte would wrap round
    // to 0 and go on.
    for (int co = first; co <= last; ++co)
        value.Send(argumentClass, DefineMemo, std::array{cd, static_cast<u8>(co), static_cast<u8>(number)});
}

// Setting sends the state itself, turning sends an increment, which leaves the new state to the
// receiver. The number is cut to a byte, so a step of -1 goes out as 0xFF.
constexpr Handling member{
    .get = [](const CYMParameter& value) { return static_cast<int>(isMember(value)); },
    .set = [](const CYMParameter& value, int isIncluded) { sendMembers(value, AC_SET_ABSOLUTE, isIncluded); },
    .step = [](const CYMParameter& value, int steps) { sendMembers(value, AC_INCREMENT_INTP, steps); },
};

// The keyword has the time as well until which the memory waits.
constexpr Handling reason{
    .get = [](const CYMParameter& value) { return int{value.GetObject()->record<TMemoState>().waitForWhat}; },
};

// In frames. Only a digipot moves it, in small steps and through another keyword.
constexpr Handling cursor{
    .get = [](const CYMParameter& value) {
        // The time counts fields, two to a frame. The cast reinterprets the stored bytes, so both
        // types must have the same size.
        return std::bit_cast<TBinaryTime>(value.GetObject()->record<TMemoState>().cursorTime).Fields() / 2;
    },
    .set = [](const CYMParameter&, int) {},
    .text = [](const CYMParameter& value) {
        const auto time = std::bit_cast<TBinaryTime>(value.GetObject()->record<TMemoState>().cursorTime);
        char text[16];
        // The last pair is frames again: 1 minute, 2 seconds and 31 fields read 01:02:15. The
        // hours don't appear.
        std::snprintf(text, sizeof text, "%02d:%02d:%02d", time.minutes, time.seconds, time.fields / 2);
        return std::string(text);
    },
    .setText = [](const CYMParameter&, const char*) {},
    .turned = {CursorIndex, 0.2F},
};

constexpr CYMPopupElement s_popupOpMode[]{
    is(0, "Stop"), is(1, "Cut"), is(2, "Auto"), is(3, "Cancel"), is(4, "Edit"), is(5, "Fade"), is(6, "ATL"), {},
};
constexpr CYMPopupElement s_popupWaitForWhat[]{
    is(0, "Continue"), is(1, "User"), is(2, "Time"), is(3, "GPI In"), is(4, "Pause"), is(5, "Time Of Day"),
    is(6, "Master Track"), is(7, "Timecode"), is(8, "Stop Next KF"), {},
};

// DefineMemo has no count, although its index is an object made of two codes, which membersOf
// takes apart. Pause and CursorTime are read from the record by their handlings, because their
// keywords carry more or other things than the menu shows.
constexpr Row rows[]{
    choice(Operation, s_popupOpMode), event(RecallSnapshot).of(100), event(StoreSnapshot).of(100), event(Undo),
    onOff(DefineMemo).by(member), onOff(Reverse), onOff(FlipFlop), choice(Pause, s_popupWaitForWhat).by(reason), number(AutoTime),
    event(SequenceObject), time(CursorTime).by(cursor), onOff(View), event(Name).of(100), event(Dir),
    event(DeleteProtect).of(100), onOff(UndoEnable), onOff(DefMemoAutoRecall), onOff(AutoRun), event(UndoEdit),
    onOff(EffectDissolve), choice(TapeMotion, s_popupTMCState), event(TransportTBar),
};

}  // namespace shown::memory

namespace shown::recorderChannel {
using enum CRamRecChannel::Kw;
using enum CVqVtrDev::Kw;

// A position comes after what shall become of it.
template <u8 what>
void setPosition(const CYMParameter& value, int time)
{
    // The time arrives as one packed number; it goes out as four separate bytes, hours first.
    const auto [hours, minutes, seconds, frames] = bcdOf(static_cast<unsigned>(time));
    // The keyword is taken from the value, so one function serves InMark, OutMark and Goto.
    value.Send(AC_SET_ABSOLUTE, value.GetParm().kw, std::array{what, hours, minutes, seconds, frames});
}
// Goto and RecordClip read as 0 whatever the recorder holds.
int nothing(const CYMParameter&) { return 0; }  // it is typed from the start
// The marks send a 1 ahead of the time and Goto sends a 2. A clip to record has just its reading
// replaced.
constexpr Handling mark{.set = setPosition<1>}, goTo{.get = nothing, .set = setPosition<2>}, clipToRecord{.get = nothing};
// The bytes of the position are taken as one int without being converted, so they must be four. If
// the object is no CVqVtrDev, the cast throws std::bad_cast.
constexpr Handling position{.get = [](const CYMParameter& value) {
    return std::bit_cast<int>(dynamic_cast<const CVqVtrDev&>(*value.GetObject()).transport().vtrState.position);
}};

constexpr CYMPopupElement s_popupPlayMode[]{
    is(0, "VTR"), is(1, "Clip"), is(2, "Simple Loop"), is(3, "Extended Loop"), is(4, "Delay Line"),
    is(5, "Slow Motion"), {},
};
constexpr CYMPopupElement s_popupReadout[]{is(0, "Field 1/2"), is(1, "Field 1"), is(2, "Field 2"), is(3, "Frame"), {}};
constexpr CYMPopupElement s_popupBOPreselect[]{is(0, "off"), is(1, "Anywhere"), is(2, "Mark In"), is(3, "Mark Out"), {}};

constexpr Row rows[]{
    choice(ReadOutStill, s_popupReadout), choice(ReadOutPlay, s_popupReadout), choice(PlayMode, s_popupPlayMode),
    time(PlayOffset), number(PlayLoopCount), number(RecordClip).between(0, 2399).ofThing().by(clipToRecord), number(ActiveAreaRecEndX), number(ActiveAreaRecEndY),
    number(ActiveAreaRecordPosX), number(ActiveAreaRecordPosY), number(ActiveAreaPlayOutPosX),
    number(ActiveAreaPlayOutPosY), time(RecordLen), number(LoadClip), number(LoadStill), timecode(FreeNumOfFields),
    number(ActiveAreaPlayEndX), number(ActiveAreaPlayEndY), onOff(PlayPositioner), onOff(HoldPosition),
    event(SavePlayPosition), number(PlayOutPositionX), number(PlayOutPositionY), event(SetRecordDefault),
    event(SetPlayDefault), onOff(Bounce), choice(BreakOutPreSelect, s_popupBOPreselect), event(BreakOut),
    onOff(StaticKey), bits(AudioRecordEnable), bits(AudioPlayMute), choice(TapeMotion, s_popupTMCState),
    scaled(TransportTBar, -1, 3).between(0, 32767), time(Goto).by(goTo), time(InMark).by(mark), time(OutMark).by(mark),
    time(TransportState).by(position),
};
}  // namespace shown::recorderChannel

namespace shown::recorder {
using enum CRamRecCommon::Kw;
constexpr Row rows[]{
    timecode(FreeMemory), text(StillInfos).of(100).by(terminated), text(ClipInfos).of(TRamRecTables::CLIPS).by(terminated),
    number(RelatedStillTable).of(100),
    choice(SetVideoKeyMode1, s_popupVideoKeyMode), choice(SetVideoKeyMode2, s_popupVideoKeyMode),
    choice(SetVideoKeyMode3, s_popupVideoKeyMode),
};
}  // namespace shown::recorder

namespace shown::machine {

using enum CVtrCtl::Kw;
using enum CVqVtrDev::Kw;
using enum CVqVtrDev::Part;
using enum CVqVtrDev::Lever;

// These are the parts of one TransportState: eight switches side by side at 20 to 27, and the
// position at 4.
constexpr Row s_transportState[]{
    onOff(LOCAL).at(20), onOff(CONNECTED).at(21), onOff(LOCKED).at(22), onOff(END_OF_TAPE).at(23),
    onOff(RECORD_INHIBIT).at(24), onOff(REFERENCE_MISSING).at(25), onOff(CASSETTE_OUT).at(26),
    onOff(CUE_UP_DONE).at(27), timecode(POSITION).at(4),
};
// Both parts run over the same 0 to 32767, but PLAYS is scaled to -1 to 3 and WINDS to -32 to 32,
// so a number has no meaning without its part.
constexpr Row s_lever[]{scaled(PLAYS, -1, 3).between(0, 32767), scaled(WINDS, -32, 32).between(0, 32767)};

// The cast is to a reference, so an object of another kind throws std::bad_cast instead of giving
// null. Use it for the rows of machines alone.
const CVqVtrDev& machineOf(const CYMParameter& value) { return dynamic_cast<const CVqVtrDev&>(*value.GetObject()); }

constexpr Handling folder{
    .text = [](const CYMParameter& value) { return machineOf(value).GetWorkingFolder(); },
    .setText = [](const CYMParameter& value, const char* name) {
        // Two zero bytes go ahead of the name, so this command is put together by hand. It goes to
        // the macro as well as to the mainframe.
        CYMCommand(AC_SET_ABSOLUTE, value.GetAddress(), WorkingFolder)
            .put(u8{0}).put(u8{0}).appendString(name).Send(TO_MAINFRAME_AND_MACRO);
    },
};
constexpr Handling activeFile{.text = [](const CYMParameter& value) { return machineOf(value).GetActiveFileID(); }};
// Both are told when somebody looks at the machine.
constexpr Handling hasFiles{
    .get = [](const CYMParameter& value) {
        const CVqVtrDev& machine = machineOf(value);
        // A machine that has files but isn't connected reads as 0.
        return int{machine.hasFiles() && machine.transport().vtrState.connected != 0};
    },
    .ask = [](const CYMParameter& value) {
        // The filename is asked for here too, because activeFile has no ask of its own.
        value.Send(AC_READ, ActiveFilename, {});
        value.Send(AC_READ, IsFileHandling, {});
    },
};

// ActiveFilename can just be read, while WorkingFolder can be set as well. TransportTBar and
// TransportState are split into the parts listed above.
constexpr Row rows[]{
    port(Port), protocol(Type), options(SetOption), choice(TapeMotion, s_popupTMCState), number(TrackBall),
    record(TransportTBar, 1, s_lever), timecode(InMark), timecode(OutMark), onOff(AutoCue),
    record(TransportState, 9, s_transportState), event(GetAllFileID), event(FileID), text(ActiveFilename).by(activeFile),
    onOff(IsFileHandling).by(hasFiles), text(WorkingFolder).by(folder),
};

}  // namespace shown::machine

namespace shown::emulation {
using enum CVtrEmulation::Kw;
// The devices are known only while the program runs, so the list is made anew from the port's
// names each time it is wanted.
constexpr Handling emulatedDevice{
    .choices = [](const CYMParameter& value) {
        // It is static because the menu gets a pointer into it, which must outlast this call. The
        // next call fills the same list again, so a pointer from before should not be kept.
        static Choices devices;
        devices = {};
        // An object of another kind gives null here, which leaves the list empty.
        if (const auto* const port = dynamic_cast<const CPanelMenuIfc*>(value.GetObject()))
            for (int number = 0; const std::string& name : port->GetDeviceNames())
                devices.Add(name, name, number++);
        // Without devices there is no list at all, rather than an empty one.
        return devices.size() > 0 ? devices.Elements() : nullptr;
    },
    .ask = [](const CYMParameter& value) { value.Send(AC_READ, DeviceNames, {}); },
};
// Attach names no list because emulatedDevice supplies it.
constexpr Row rows[]{
    port(Port), protocol(Type), choice(Attach, nullptr).by(emulatedDevice),
};
}  // namespace shown::emulation
// clang-format on

constinit const Definitions s_ememParms = shown::memory::rows, s_ramrecParms = shown::recorderChannel::rows,
                            s_ramrecComParms = shown::recorder::rows, s_machineParms = shown::machine::rows,
                            s_vtrEmuParms = shown::emulation::rows;
