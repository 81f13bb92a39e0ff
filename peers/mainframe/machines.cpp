#include "peers/mainframe/machines.h"

#include "com/core/text.h"
#include "com/core/timecode.h"
#include "com/core/video_standard.h"
#include "com/devices/ram_recorder_channel.h"
#include "com/settings/mainframe_environment.h"
#include "peers/mainframe/behaviour.h"

#include <algorithm>

namespace peer {

constexpr s32 NORMAL_SPEED = 0x10000, WINDING = 32 * NORMAL_SPEED;
constexpr int TICKS = 8, FIELDS = 2;  // a frame

// Of the standard in which the mainframe runs.
static int fieldsASecond(const Mainframe& mainframe)
{
    constexpr int USUAL = 50;
    const u32 code = mainframe.unit(CMfEnvironment::ADDRESS).value(CMfEnvironment::CurrentStandard);
    const VideoStandard* const standard = findVideoStandard(static_cast<EVideoStandard>(code));
    return standard != nullptr && standard->code != VS_AUTOMATIC ? standard->timecodeFields : USUAL;
}

// --- positions -----------------------------------------------------------------------------------------------------

static Machine::Timecode timecodeOf(const Mainframe& mainframe, int fields)
{
    const int rate = fieldsASecond(mainframe), all = std::max(fields, 0), seconds = all / rate;
    return TBinaryTime(seconds / 3600 % 24, seconds / 60 % 60, seconds % 60, all % rate).bcd();
}

static int fieldsOf(const Mainframe& mainframe, const Machine::Timecode& time)
{
    const TBinaryTime parts = TBinaryTime::of(time);
    return ((parts.hours * 60 + parts.minutes) * 60 + parts.seconds) * fieldsASecond(mainframe) + parts.fields;
}

Machine::Machine(Mainframe& newMainframe, TCmdDestObj newObject)
    : mainframe(newMainframe), object(newObject), own(mainframe.own<Runs>().all[object])
{
}

int Machine::position() const { return own.position; }

TVtrCtlOperational& Machine::record() const
{
    const auto whole = mainframe.unit(object).record(State::operational);
    return *reinterpret_cast<TVtrCtlOperational*>(whole.data());
}

int Machine::markOf(u8 kw) const
{
    const TVtrCtlOperational& tape = record();
    const bool isIn = kw == CVqVtrDev::InMark;
    return (isIn ? tape.hasInMark : tape.hasOutMark) != 0 ? fieldsOf(mainframe, isIn ? tape.inMark : tape.outMark) : -1;
}

void Machine::setMark(u8 kw, int field)
{
    TVtrCtlOperational& tape = record();
    const bool isIn = kw == CVqVtrDev::InMark;
    const u8 isSet = field >= 0;
    const Timecode time = timecodeOf(mainframe, field);
    (isIn ? tape.hasInMark : tape.hasOutMark) = isSet;
    (isIn ? tape.inMark : tape.outMark) = time;
    mainframe.tell(object, kw, std::array<u8, 5>{isSet, time[0], time[1], time[2], time[3]});
}

void Machine::report()
{
    TVtrCtlOperational::TState& state = record().vtrState;
    state.position = state.vitc = timecodeOf(mainframe, own.position);
    state.speed = state.setSpeed = own.speed;
    state.connected = state.sessionActive = state.locked = 1;
    state.endOfTape = own.position >= own.first + own.length;
    mainframe.tell(object, CVqVtrDev::TransportState, {reinterpret_cast<const u8*>(&state), sizeof state});
}

// --- motion --------------------------------------------------------------------------------------------------------

void Machine::load(int fields, int first)
{
    own.first = own.position = first;
    own.length = fields;
    move(TAPE_STILL);
}

void Machine::move(u8 motion)
{
    if (motion == TAPE_STEP_FORWARD || motion == TAPE_STEP_REVERSE)
        return step(motion == TAPE_STEP_FORWARD ? FIELDS : -FIELDS);
    own.rounds = 0;
    own.roundsLeft.reset();
    const s16 lever = record().tbar;
    const u8 shown = motion == TAPE_RECORD_NEW ? u8{TAPE_RECORD} : motion, before = record().tmcState;
    if (shown == TAPE_RECORD && before != TAPE_RECORD && object != TAPE)
        own.length = std::max(own.length, own.position - own.first + recordLength());
    if (shown <= TAPE_RECORD || shown == TAPE_DELAY)
        mainframe.set(object, CVqVtrDev::TapeMotion, shown);
    if (shown != TAPE_RECORD && before == TAPE_RECORD && object != TAPE)
        own.length = keepRecorded(mainframe, object, own.position - own.first);
    switch (shown) {
    case TAPE_PLAY:
    case TAPE_RECORD:
        return run(NORMAL_SPEED);
    case TAPE_REVERSE:
        return run(-NORMAL_SPEED);
    case TAPE_FORWARD:
        return run(WINDING);
    case TAPE_REWIND:
        return run(-WINDING);
    case TAPE_SHUTTLE:
    case TAPE_VARIABLE:
        return run(ConvSpeed(lever, shown));
    default:
        return run(0);
    }
}

void Machine::vary(s32 speed)
{
    move(TAPE_VARIABLE);
    run(speed);
}

// That the channel is set to, if there is so much room; a player records as long as it likes.
int Machine::recordLength() const
{
    const int aMinute = 60 * fieldsASecond(mainframe);
    const Unit& unit = mainframe.unit(object);
    return unit.has<TRamRecChannel>()
               ? std::min(fieldsOf(mainframe, unit.record<TRamRecChannel>().recordLength), roomToRecord(mainframe))
               : aMinute;
}

void Machine::step(int fields)
{
    if (record().tmcState != TAPE_JOG)
        mainframe.set(object, CVqVtrDev::TapeMotion, u8{TAPE_STILL});
    own.position = std::clamp(own.position + fields, own.first, own.first + own.length);
    run(0);
}

void Machine::goTo(int field)
{
    const Timecode time = timecodeOf(mainframe, field);
    move(field < own.position ? TAPE_REWIND : TAPE_FORWARD);
    own.target = std::clamp(field, own.first, own.first + own.length);
    mainframe.set(object, CVqVtrDev::Goto, u8{1}, time);
}

void Machine::settle()
{
    const int field = fieldsOf(mainframe, record().vtrState.position);
    if (object.co >= FIRST_CHANNEL.co)
        own.length = lengthShown(mainframe, object);
    goTo(field);
}

// Whatever it does, it doesn't look for a place any more.
void Machine::run(s32 speed)
{
    if (std::exchange(own.target, -1) >= 0)
        mainframe.set(object, CVqVtrDev::Goto, u8{0}, record().cueUpMark);
    own.speed = speed;
    own.rest = 0;
    report();
    if (speed != 0)
        advance(++own.count);
}

// Whatever has begun a new run since has stopped this one.
void Machine::advance(int count)
{
    mainframe.after(TICKS, [to = &mainframe, object = object, count] {
        Machine machine(*to, object);
        Run& now = machine.own;
        if (now.count != count || now.speed == 0)
            return;
        const s64 way = s64{now.speed} * fieldsASecond(*to) * TICKS / sysClkRateGet() + now.rest;
        const int before = now.position, next = before + static_cast<int>(way / NORMAL_SPEED);
        now.rest = static_cast<s32>(way % NORMAL_SPEED);
        const bool hasArrived = now.target >= 0 && (now.target - before) * s64{next - now.target} >= 0;
        now.position = hasArrived ? now.target : std::clamp(next, now.first, now.first + now.length);
        if (hasArrived || now.position != next)
            return machine.end();
        machine.report();
        machine.advance(count);
    });
}

// A recorder channel plays its clip once, several times or for ever.
bool Machine::loops() const
{
    enum : u8 { SIMPLE_LOOP = 2, EXTENDED_LOOP };
    const Unit& unit = mainframe.unit(object);
    if (!unit.has<TRamRecChannel>() || record().tmcState != TAPE_PLAY || own.length == 0)
        return false;
    const u8 mode = unit.record<TRamRecChannel>().playMode;
    return mode == SIMPLE_LOOP || mode == EXTENDED_LOOP;
}

bool Machine::beginsAgain()
{
    if (own.roundsLeft)
        return (*own.roundsLeft)-- > 0;
    const int count = mainframe.unit(object).record<TRamRecChannel>().playLoopCount;
    return count == 0 || ++own.rounds < count;
}

// A mark that has passed comes again in the next round.
void Machine::leaveLoop(u8 where)
{
    enum : u8 { ANYWHERE = 1, MARK_IN, MARK_OUT };
    const int mark = where == ANYWHERE ? -1 : markOf(where == MARK_IN ? CVqVtrDev::InMark : CVqVtrDev::OutMark);
    const bool hasPassed = mark >= 0 ? mark < own.position : where == MARK_IN;
    if (loops())
        own.roundsLeft = hasPassed ? 1 : 0;
}

// At the place that was looked for, or where the tape ends. A loop may go to and fro, and the lever keeps its hold.
void Machine::end()
{
    if (const u8 motion = record().tmcState; motion == TAPE_SHUTTLE || motion == TAPE_VARIABLE)
        return run(0);
    if (own.target < 0 && loops()) {
        const bool bounces = mainframe.unit(object).record<TRamRecChannel>().bounce != 0;
        if (bounces && own.speed > 0 && own.roundsLeft != 0)
            return run(-NORMAL_SPEED);
        if (beginsAgain()) {
            own.position = own.first;
            return run(NORMAL_SPEED);
        }
    }
    if (own.target >= 0 && own.position == own.target)
        record().vtrState.cueUpDone = 1;
    move(TAPE_STILL);
}

// --- commands ------------------------------------------------------------------------------------------------------

namespace {

bool move(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    if (msg.hasValue() && !msg.data.empty())
        Machine(mainframe, msg.destination).move(msg.data[0]);
    return true;
}

// The lever counts while the tape follows it. A keypad moves it by single steps.
bool moveLever(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    constexpr s16 A_STEP = 1024;
    CVideoObjectMsg whole = msg;
    const Stored<s16> steps = static_cast<s16>(Reader(msg.data).take<s16>() * A_STEP);
    if (msg.argumentClass == AC_INCREMENT)
        whole.data = {reinterpret_cast<const u8*>(&steps), sizeof steps};
    mainframe.carryOut(whole);
    Machine machine(mainframe, msg.destination);
    const u8 motion = machine.record().tmcState;
    if (motion == TAPE_SHUTTLE || motion == TAPE_VARIABLE)
        machine.move(motion);
    return true;
}

bool jog(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    if (msg.isStep())
        Machine(mainframe, msg.destination).step(FIELDS * Reader(msg.data).take<s16>());
    return true;
}

bool mark(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    enum What : u8 { HERE, AT_TIME, NOWHERE };
    Machine machine(mainframe, msg.destination);
    Reader data(msg.data);
    const u8 what = data.take<u8>();
    Machine::Timecode time;
    const bool hasTime = data.take(time), isHere = what == HERE && !hasTime, isThere = what == AT_TIME && hasTime;
    machine.setMark(msg.kw, isHere ? machine.position() : isThere ? fieldsOf(mainframe, time) : -1);
    return true;
}

bool goTo(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    enum : u8 { IN, OUT, TIME };
    Machine machine(mainframe, msg.destination);
    Reader data(msg.data);
    const u8 where = data.take<u8>();
    Machine::Timecode time;
    const int field = where == TIME  ? data.take(time) ? fieldsOf(mainframe, time) : -1
                      : where == OUT ? machine.markOf(CVqVtrDev::OutMark)
                                     : machine.markOf(CVqVtrDev::InMark);
    if (field >= 0)
        machine.goTo(field);
    return true;
}

// --- the player's clips --------------------------------------------------------------------------------------------

struct File {
    std::string name;
    int fields;
};
struct PlayerFiles {
    std::string folder = "news", active;
    std::map<std::string, std::vector<File>> folders = [] {
        std::vector<File> archive;
        for (int i = 1; i <= 40; ++i)
            archive.push_back({"Archive " + std::to_string(i), i * 500});
        return std::map<std::string, std::vector<File>>{
            {"news", {{"Opener", 750}, {"Weather", 3000}, {"Goals", 4500}, {"Closer", 1000}}}, {"archive", archive}};
    }();
};

Bytes namedAnswer(std::string_view name, std::initializer_list<u8> first)
{
    Bytes data(first);
    putText(data, name);
    return data;
}

void tellFiles(const Mainframe& mainframe)
{
    constexpr std::size_t A_MESSAGE = 16;
    const PlayerFiles& own = mainframe.own<PlayerFiles>();
    const auto folder = own.folders.find(own.folder);
    const std::vector<File> files = folder != own.folders.end() ? folder->second : std::vector<File>();
    mainframe.tell(PLAYER, CVqVtrDev::GetAllFileID, std::array<u8, 1>{0});
    for (std::size_t first = 0; first == 0 || first < files.size(); first += A_MESSAGE) {
        const auto some = std::span(files).subspan(first, std::min(A_MESSAGE, files.size() - first));
        Bytes data{static_cast<u8>(some.size()), static_cast<u8>(first + some.size() < files.size())};
        for (const File& file : some) {
            const Machine::Timecode length = timecodeOf(mainframe, file.fields);
            putText(data, file.name);
            data.insert(data.end(), length.begin(), length.end());
        }
        mainframe.tell(PLAYER, CVqVtrDev::FileID, data);
    }
}
const Greeting files(tellFiles);

bool listFiles(Mainframe& mainframe, const CVideoObjectMsg&)
{
    tellFiles(mainframe);
    return true;
}

bool loadFile(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    PlayerFiles& own = mainframe.own<PlayerFiles>();
    Reader data(msg.data);
    data.take<u8>();
    const std::string_view name = data.takeText();
    for (const File& file : own.folders[own.folder])
        if (file.name == name) {
            own.active = name;
            mainframe.change(PLAYER, CVqVtrDev::ActiveFilename, namedAnswer(name, {0}));
            Machine(mainframe, PLAYER).load(file.fields);
        }
    return true;
}

bool openFolder(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    PlayerFiles& own = mainframe.own<PlayerFiles>();
    Reader data(msg.data);
    data.take<u16>();
    const std::string name(data.takeText());
    if (!own.folders.contains(name))
        return true;  // it stays where it is
    own.folder = name;
    mainframe.change(PLAYER, CVqVtrDev::WorkingFolder, namedAnswer(name, {0, 0}));
    return listFiles(mainframe, msg);
}

}  // namespace

void loadTape(Mainframe& mainframe)
{
    const int anHour = 3600 * fieldsASecond(mainframe);
    Machine(mainframe, TAPE).load(anHour, 10 * anHour);
}

namespace {

// --- panels --------------------------------------------------------------------------------------------------------

void switchOn(Mainframe& mainframe)
{
    loadTape(mainframe);
    PlayerFiles& own = mainframe.own<PlayerFiles>();
    own.active = "Opener";
    Machine(mainframe, PLAYER).load(750);
    mainframe.change(PLAYER, CVqVtrDev::IsFileHandling, Bytes{0});
    mainframe.change(PLAYER, CVqVtrDev::ActiveFilename, namedAnswer(own.active, {0}));
    mainframe.change(PLAYER, CVqVtrDev::WorkingFolder, namedAnswer(own.folder, {0, 0}));
}
const Beginning loadedMachines(switchOn);

void tellTargets(const Mainframe& mainframe)
{
    for (const TCmdDestObj object : mainframe.objects())
        if (Machine::isOne(object))
            mainframe.tell(object, CVqVtrDev::Goto);
}
const Greeting targets(tellTargets);

constexpr auto ROWS = [] {
    constexpr std::pair<u8, bool (*)(Mainframe&, const CVideoObjectMsg&)> COMMANDS[] = {
        {CVqVtrDev::TapeMotion, move}, {CVqVtrDev::TransportTBar, moveLever},
        {CVqVtrDev::TrackBall, jog},   {CVqVtrDev::InMark, mark},
        {CVqVtrDev::OutMark, mark},    {CVqVtrDev::Goto, goTo},
    };
    std::array<Behaviour, 2 * std::size(COMMANDS) + 2> all{};
    std::size_t i = 0;
    for (const auto& [kw, carryOut] : COMMANDS) {
        all[i++] = {TAPE, PLAYER, kw, carryOut};
        if (kw != CVqVtrDev::TapeMotion)  // which is more than motion there
            all[i++] = {FIRST_CHANNEL, LAST_CHANNEL, kw, carryOut};
    }
    all[i++] = {PLAYER, PLAYER, CVqVtrDev::GetAllFileID, listFiles};
    all[i++] = {PLAYER, PLAYER, CVqVtrDev::StartFile, loadFile};
    all[i] = {PLAYER, PLAYER, CVqVtrDev::WorkingFolder, openFolder};
    return all;
}();
const Behaviours machines(ROWS);

}  // namespace

}  // namespace peer
