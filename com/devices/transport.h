// The transport of a machine. Whatever plays and winds like a tape has one: tape machines, players, recorder channels,
// external and internal DVEs, effects channels. It answers the same keywords everywhere; a class puts their rows beside
// its own and says where its record has the transport:
//
//     static constexpr auto rows = joined(own, transportRows(TRANSPORT(TDVxChannel, transport)));
//
// Machine control, the keypad and the displays under the monitors look here for what they show.

#pragma once

#include "com/core/timecode.h"
#include "com/messages/joined_rows.h"

#include <string>
#include <vector>

struct TVtrCtlOperational {
    static constexpr State state = State::operational;
    using Timecode = TBinaryTime::Bcd;
    struct TState {  // as the machine reports it
        Stored<s32> speed;
        Timecode position, vitc, tapeTimer;
        u8 reserved1[4], local, connected, locked, endOfTape, recordInhibit, referenceMissing, cassetteOut, cueUpDone;
        u8 sessionActive;  // the protocol runs
        Stored<s32> setSpeed;
        u8 reserved2[7];
    };

    Stored<s16> tbar, trackBall;
    u8 tmcState, standby, reserved1[24];
    TState vtrState;
    u8 hasInMark;
    Timecode inMark;
    u8 hasOutMark;
    Timecode outMark, cueUpMark;
    u8 autoCue, reserved2[3];
};
static_assert(sizeof(TVtrCtlOperational) == 88 && offsetof(TVtrCtlOperational, vtrState) == 30 &&
              offsetof(TVtrCtlOperational, vtrState.connected) == 51 &&
              offsetof(TVtrCtlOperational, vtrState.setSpeed) == 59 && offsetof(TVtrCtlOperational, hasInMark) == 70 &&
              offsetof(TVtrCtlOperational, cueUpMark) == 80);

// The digits alone: some devices put the field, or that frames are dropped, into the high bits.
TVtrCtlOperational::Timecode withoutFlags(const TVtrCtlOperational::Timecode& time);

// What a machine does, as the panel shows it.
enum EVtrCtlState : u8 {
    VTR_STILL = 3,
    VTR_SHUTTLE_STILL = 6,  // for each way of winding: at rest, forward, reverse
    VTR_JOG_STILL = 9,
    VTR_VARIABLE_STILL = 12,
    VTR_UNKNOWN = 255,
};

// What keyword TapeMotion asks of a machine, and in which of them it is. Only recorder channels know those from TAPE_DELAY on.
// clang-format off
enum TapeMotion : u8 {
    TAPE_STOP = 0, TAPE_PLAY = 1, TAPE_REVERSE = 2, TAPE_FORWARD = 3, TAPE_REWIND = 4, TAPE_STILL = 5, TAPE_SHUTTLE = 6,
    TAPE_JOG = 7, TAPE_VARIABLE = 8, TAPE_RECORD = 9, TAPE_STEP_FORWARD = 14, TAPE_STEP_REVERSE = 15, TAPE_DELAY = 16,
    TAPE_RECORD_NEW = 17, TAPE_TRIM_OUTER = 18, TAPE_TRIM_INNER = 19,
};
// clang-format on

struct CVTRClipInfo {
    std::string name;
    TBinaryTime::Bcd length;
};

class CVqVtrDev {
public:
    static constexpr int MODES = 22;  // that TapeMotion takes
    // clang-format off
    enum Kw : u8 {
        TapeMotion = 0x41, StandBy = 0x42, TrackBall = 0x43, TransportTBar = 0x44, Goto = 0x45, InMark = 0x46,
        OutMark = 0x47, AutoCue = 0x4A, TransportState = 0x4F, GetAllFileID = 0x50, FileID = 0x51, Duration = 0x52,
        StartFile = 0x53, ActiveFilename = 0x54, IsFileHandling = 0x55, WorkingFolder = 0x56, ClearClipList = 0x57,
    };
    // What is shown of keyword TransportState, and the ranges of the lever: up to three times the speed, or up to 32.
    enum Part : u8 {
        LOCAL, CONNECTED, LOCKED, END_OF_TAPE, RECORD_INHIBIT, REFERENCE_MISSING, CASSETTE_OUT, CUE_UP_DONE, POSITION,
    };
    enum Lever : u8 { PLAYS, WINDS };
    // clang-format on

    CVqVtrDev(CMessageTarget& newOwner, Field newPlace) : owner(newOwner), place(newPlace) {}

    TVtrCtlOperational& transport() const;
    virtual bool HasTimecode() const { return true; }

    // --- what machine control and the keypad show ---

    std::string statusText() const;  // 16 characters: "TC 10:23:45:12  ", or why there is no timecode
    EVtrCtlState GetCurrentTMCStatus() const;
    bool isGoingTo() const { return isCueing && transport().vtrState.cueUpDone == 0; }
    bool hasInMark() const { return transport().hasInMark != 0; }
    bool hasOutMark() const { return transport().hasOutMark != 0; }
    enum Direction : u8 { NO_DIRECTION, FORWARD, REVERSE, BOTH_DIRECTIONS };
    Direction directionLamps() const;

    // Of keyword Goto, InMark or OutMark, else of the tape, without flags. False: there is none.
    bool GetTimecode(TBinaryTime::Bcd& time, u8 kw = 0) const;

    // --- the clips of a machine that works with files ---

    const std::vector<CVTRClipInfo>& clips() const { return clipList; }
    bool isUpdating() const { return isListing; }  // more clips are to come
    bool hasFiles() const { return worksWithFiles; }
    const std::string& GetActiveFileID() const { return activeFile; }
    const std::string& GetWorkingFolder() const { return workingFolder; }

    // --- for the classes that have a transport ---

    void connectAtOnce();  // it is a part of the switcher, and always there
    void printTransport() const;

    // A memory keeps the marks alone.
    static constexpr std::size_t MARKS_SIZE = 10;
    std::span<u8> marks() const;

    // Steps of rows.
    void goTo(CVideoObjectMsg& msg);
    void beginList(CVideoObjectMsg& msg);
    void addClips(CVideoObjectMsg& msg);
    void takeActiveFile(CVideoObjectMsg& msg);
    void takeFileHandling(CVideoObjectMsg& msg);
    void takeWorkingFolder(CVideoObjectMsg& msg);
    void clearClips(CVideoObjectMsg& msg);
    void answerTarget(CVideoObjectMsg& msg);
    void answerActiveFile(CVideoObjectMsg& msg);
    void answerFileHandling(CVideoObjectMsg& msg);
    void answerWorkingFolder(CVideoObjectMsg& msg);
    void refuseFiles(CVideoObjectMsg& msg);  // the panel itself has none

protected:
    ~CVqVtrDev() = default;

private:
    CMessageTarget& owner;
    const Field place;
    bool isCueing = false;
    std::vector<CVTRClipInfo> clipList;
    std::string activeFile, workingFolder;
    u8 folderNumber = 2;  // none is known yet
    bool worksWithFiles = false, isListing = false;
};

// The speed that a lever stands for, in 1/65536 of the normal one; the lowest byte is 0. `mode` is a state of the tape.
enum LeverMode : int { SHUTTLE = 6, JOG = 7, VARIABLE = 8 };
s32 ConvSpeed(s16 value, int mode);

// --- rows --------------------------------------------------------------------------------------------------------

template <class Layout, class Member>
constexpr Field transportIn(std::size_t offset)
{
    static_assert(sizeof(Member) == sizeof(TVtrCtlOperational));
    return {static_cast<u16>(offset), 1, sizeof(Member), Layout::state, sizeof(Member), false};
}
#define TRANSPORT(Layout, member) transportIn<Layout, decltype(Layout::member)>(offsetof(Layout, member))
inline constexpr Field WHOLE_TRANSPORT{0, 1, sizeof(TVtrCtlOperational), State::operational,
                                       sizeof(TVtrCtlOperational)};

namespace transport {

constexpr Field within(Field whole, Field part)
{
    part.offset += whole.offset;
    part.state = whole.state;
    return part;
}

template <auto member>
inline constexpr Step step = [](CMessageTarget& object, CVideoObjectMsg& msg, const Keyword&) {
    if (auto* const machine = dynamic_cast<CVqVtrDev*>(&object))
        (machine->*member)(msg);
};
void toggle(CMessageTarget& object, CVideoObjectMsg& msg, const Keyword& row);
void setMark(CMessageTarget& object, CVideoObjectMsg& msg, const Keyword& row);
void checkMark(CMessageTarget& object, CVideoObjectMsg& msg, const Keyword& row);
void answerMark(CMessageTarget& object, CVideoObjectMsg& msg, const Keyword& row);
void takeState(CMessageTarget& object, CVideoObjectMsg& msg, const Keyword& row);
void checkState(CMessageTarget& object, CVideoObjectMsg& msg, const Keyword& row);

}  // namespace transport

constexpr std::array<Keyword, 9> transportRows(Field whole = WHOLE_TRANSPORT)
{
    using T = TVtrCtlOperational;
    using Kw = CVqVtrDev::Kw;
    using namespace transport;
    const auto at = [whole](Field part) { return within(whole, part); };
    const Field state{offsetof(T, vtrState), 1, sizeof(T::TState), T::state, sizeof(T::TState)};
    // clang-format off
    return {{
        {Kw::TapeMotion,     at(AT(T, tmcState)),  range(0, CVqVtrDev::MODES - 1), 0, {.alsoMarks = {Kw::TransportState}}},
        {Kw::StandBy,        {.actuate = toggle, .at = at(AT(T, standby))}},
        {Kw::TrackBall,      at(AT(T, trackBall)), range(0, 32767), 0, {.manner = atOnce, .alsoMarks = {Kw::TransportState}}},
        {Kw::TransportTBar,  at(AT(T, tbar)),      range(0, 32767), 0, {.alsoMarks = {Kw::TransportState}}},
        {Kw::Goto,           {.actuate = step<&CVqVtrDev::goTo>, .answer = step<&CVqVtrDev::answerTarget>, .at = at(AT(T, cueUpMark))}},
        {Kw::InMark,         {.actuate = setMark, .check = checkMark, .answer = answerMark, .at = at(AT(T, inMark))}},
        {Kw::OutMark,        {.actuate = setMark, .check = checkMark, .answer = answerMark, .at = at(AT(T, outMark))}},
        {Kw::AutoCue,        at(AT(T, autoCue)),   onOff, 1, {.manner = unmarked}},
        {Kw::TransportState, {.actuate = takeState, .check = checkState, .answer = answerAsItIs, .at = at(state)}},
    }};
    // clang-format on
}

// A class whose own keywords begin earlier takes only the first ones.
template <std::size_t count = 8>
constexpr std::array<Keyword, count> fileRows()
{
    using Kw = CVqVtrDev::Kw;
    using namespace transport;
    // clang-format off
    const std::array<Keyword, 8> all{{
        {Kw::GetAllFileID, {.actuate = step<&CVqVtrDev::beginList>}},
        {Kw::FileID, {.actuate = step<&CVqVtrDev::addClips>}},
        {Kw::Duration, {.actuate = step<&CVqVtrDev::refuseFiles>}},
        {Kw::StartFile, {.actuate = step<&CVqVtrDev::takeActiveFile>}},
        {Kw::ActiveFilename, {.actuate = step<&CVqVtrDev::takeActiveFile>, .answer = step<&CVqVtrDev::answerActiveFile>}},
        {Kw::IsFileHandling, {.actuate = step<&CVqVtrDev::takeFileHandling>, .answer = step<&CVqVtrDev::answerFileHandling>}},
        {Kw::WorkingFolder, {.actuate = step<&CVqVtrDev::takeWorkingFolder>, .answer = step<&CVqVtrDev::answerWorkingFolder>}},
        {Kw::ClearClipList, {.actuate = step<&CVqVtrDev::clearClips>}},
    }};
    // clang-format on
    // clang-format off
    return [&]<std::size_t... place>(std::index_sequence<place...>) {
        return std::array<Keyword, count>{all[place]...};
    }(std::make_index_sequence<count>());
    // clang-format on
}
