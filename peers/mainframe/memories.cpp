// The effects memories: what their registers hold, how they are recalled, and the list of registers that panels have.

#include "peers/mainframe/memories.h"

#include "com/core/database.h"
#include "com/core/text.h"
#include "com/messages/video_object.h"
#include "com/model/crossbar.h"
#include "com/model/keyer.h"
#include "com/tally/gpi.h"
#include "peers/mainframe/archive.h"
#include "peers/mainframe/behaviour.h"
#include "peers/mainframe/machines.h"

#include <algorithm>
#include <map>
#include <utility>

namespace peer {

struct Memories {
    std::map<TCmdDestObj, MemoryContents> of;
};

static std::size_t sizeOf(const Register& one)
{
    std::size_t size = 0;
    for (const auto& [word, record] : one.contents)
        size += record.size();
    for (const SequenceStep& step : one.sequence)
        for (const auto& [word, record] : step.contents)
            size += record.size();
    return size;
}

Memory::Memory(Mainframe& newMainframe, TCmdDestObj newObject)
    : mainframe(newMainframe), object(newObject), own(mainframe.own<Memories>().of[object])
{
    if (state().numDefineMemoObjects == 0)
        begin();
}

// --- registers -----------------------------------------------------------------------------------------------------

void Memory::select(u8 side, u8 number)
{
    (side == CMemo::PROGRAM ? state().pgmRegisterIndex : state().prstRegisterIndex) = number;
    mainframe.tell(object, CMemo::Select, std::array<u8, 2>{side, number});
    if (side == CMemo::PROGRAM && !isEditing()) {
        moveCursor(1);
        tellLength();
    }
}

// What runs on goes on, and keeps its name.
void Memory::store(u8 number)
{
    Register& target = own.registers[number];
    if (target.entry.deleteProtection != 0)
        return;
    if (state().pgmRegisterIndex == number)
        interrupt();
    target.contents = now();
    target.sequence.clear();
    target.entry.registerType = SNAPSHOT;
    tell(number);
    if (isEditing() || state().operationMode == CMemo::STOP)
        name(number);
    countSpace();
}

void Memory::recall(u8 number)
{
    if (own.registers[number].entry.registerType == EMPTY_REGISTER)
        return;
    interrupt();
    take(number, state().pgmRegisterIndex);
}

// In place of the one that was on program. Without auto run a sequence only comes, and runs when it is recalled once
// more.
void Memory::take(u8 number, u8 before)
{
    const Register& source = own.registers[number];
    if (source.entry.registerType != TIMELINE) {
        name(number);
        takeDefinition(source.contents);
        return bring(recalled(source.contents), before);
    }
    const auto first = std::ranges::find(source.sequence, u8{KEYFRAME}, [](auto& one) { return one.step.seqObjType; });
    if (first != source.sequence.end())
        takeDefinition(first->contents);
    own.beforeRecall = {before, now()};
    if (state().autoRun != 0 || number == before)
        return start(number, CMemo::CUT, direction());
    name(number);
    showAt(0);
}

void Memory::bring(const Contents& wanted, u8 before)
{
    own.beforeRecall = {before, {}};
    for (const auto& [touched, record] : wanted)
        own.beforeRecall.contents[touched] = contentsOf(mainframe, touched);
    replaceAll(mainframe, wanted);
}

// The picture comes back under its name. What still dissolves has changed nothing but the name.
void Memory::undo()
{
    if (state().undoEnable == 0)
        return;
    const bool wasDissolving = isDissolving();
    interrupt();
    if (wasDissolving || own.beforeRecall.contents.empty())
        return;
    const auto [number, contents] = own.beforeRecall;
    const u8 before = state().pgmRegisterIndex;
    name(number);
    bring(contents, before);
}

// What runs ends when it is replaced.
bool Memory::copy(u8 number, const Register& source)
{
    Register& target = own.registers[number];
    if (target.entry.deleteProtection != 0)
        return false;
    if (state().pgmRegisterIndex == number)
        interrupt();
    target = source;
    target.entry.deleteProtection = 0;
    tell(number);
    countSpace();
    return true;
}

static void tellRegister(const Mainframe& mainframe, TCmdDestObj memory, std::size_t number, const Register& one)
{
    const TRegisterListEntry& entry = one.entry;
    std::array<u8, 256> bytes;
    Writer data(bytes);
    data.put(static_cast<u8>(number));
    data.put(entry.registerType);
    for (const std::string_view text :
         {shortNameOf(entry), nameOf(entry), longNameOf(entry), terminatedIn(std::span(entry.text).first(127))})
        data.putText(text);
    data.put(static_cast<u32>(sizeOf(one)));
    data.put(entry.deleteProtection);
    mainframe.tell(memory, CMemo::Dir, data.written());
}

void Memory::tell(std::size_t number) { tellRegister(mainframe, object, number, own.registers[number]); }

std::string registerList(const Mainframe& mainframe)
{
    std::string file(sizeof(RegisterList), '\0');
    RegisterList& list = *reinterpret_cast<RegisterList*>(file.data());
    for (const auto& [object, memory] : mainframe.own<Memories>().of)
        for (std::size_t i = 0; i < REGISTERS; ++i) {
            TRegisterListEntry& entry = registersOf(list, object)[i];
            entry = memory.registers[i].entry;
            entry.regIndex = static_cast<u8>(i);
        }
    return file;
}

// Panels also show the names of the registers on program and preset, and the steps. They see to these when they hear of
// the registers.
static void tellSelected(const Mainframe& mainframe)
{
    for (const auto& [object, memory] : mainframe.own<Memories>().of) {
        const TMemoState& state = mainframe.unit(object).record<TMemoState>();
        for (const u8 number : {state.pgmRegisterIndex, state.prstRegisterIndex})
            if (number < REGISTERS)
                tellRegister(mainframe, object, number, memory.registers[number]);
    }
}
static const Greeting selected(tellSelected);

void Memory::countSpace()
{
    constexpr u32 TOTAL = 16 << 20;
    u32 used = 0;
    for (const Register& each : own.registers)
        used += static_cast<u32>(sizeOf(each));
    state().space[0] = TOTAL;
    state().space[1] = used;
    mainframe.tell(object, CMemo::Space);
}

// --- how it runs ---------------------------------------------------------------------------------------------------

void Memory::setMode(u8 mode, u8 motion)
{
    if (mode != CMemo::FADE)
        own.run.led = 0;
    state().operationMode = mode;
    state().transport.tmcState = motion;
    mainframe.tell(object, CMemo::Operation);
    mainframe.tell(object, CMemo::TapeMotion);
}

// A keypad stays with its register until it hears of a run. So a cut is a run as well, though it ends at once: what is
// on air has one name everywhere.
void Memory::name(u8 number)
{
    const auto tellMode = [&](u8 mode) { mainframe.tell(object, CMemo::Operation, std::array{mode}); };
    const bool isRunning = state().operationMode != CMemo::STOP;
    if (!isRunning)
        tellMode(CMemo::CUT);
    select(CMemo::PROGRAM, number);
    if (!isRunning)
        tellMode(CMemo::STOP);
}

// A run keeps its register, whatever comes on preset meanwhile.
void Memory::beginRun(u8 number, u8 mode, u8 motion)
{
    own.run = {.count = own.run.count + 1};
    setMode(mode, motion);
    select(CMemo::PROGRAM, number);
}

void Memory::stop()
{
    ++own.run.count;
    count(0);
    if (state().waitStatus != 0)
        wait(NO_REASON);
    if (const auto left = std::exchange(own.run.left, std::nullopt))
        select(CMemo::PROGRAM, *left);
    setMode(CMemo::STOP);
}

void Memory::interrupt()
{
    if (!isEditing() && state().operationMode != CMemo::STOP)
        stop();
}

void Memory::settle()
{
    if (isEditing())
        endEdit(isDropped);
    own.run.left.reset();
    stop();
}

void Memory::dissolve()
{
    const u8 number = state().prstRegisterIndex;
    if (own.registers[number].entry.registerType == EMPTY_REGISTER)
        return;
    interrupt();
    const u8 before = state().pgmRegisterIndex;
    beginRun(number, CMemo::AUTO);
    own.run.left = before;
    advance(own.run.count, state().effectDissolve != 0 ? std::max<int>(state().autoTime, 1) : 0);
}

void Memory::count(int left)
{
    state().countdown = static_cast<s16>(left);
    mainframe.tell(object, CMemo::Countdown);
}

// Five frames at a time; the picture changes at the end.
void Memory::advance(int run, int left)
{
    constexpr int FRAMES = 5, TICKS_OF_FRAME = 8;
    if (own.run.count != run)
        return;
    count(left);
    if (left == 0)
        return arrive();
    const auto goOn = [&mainframe = mainframe, object = object, run, left] {
        Memory(mainframe, object).advance(run, std::max(left - FRAMES, 0));
    };
    mainframe.after(TICKS_OF_FRAME * std::min(left, FRAMES), goOn);
}

// The register that has dissolved is on air now. A sequence goes on from here.
void Memory::arrive()
{
    take(state().pgmRegisterIndex, *std::exchange(own.run.left, std::nullopt));
    if (state().transport.tmcState == TAPE_STOP)
        stop();
}

// --- what its registers touch ---------------------------------------------------------------------------------------

namespace {

// The operator takes objects out and puts them back by sections: an M/E each, what else is inside, and what is outside.
// Each has a bit of its own.
enum Section : u8 { INTERNAL = 4, EXTERNAL, HALF_ME = 7 };

u8 sectionOf(TCmdDestObj other)
{
    const bool isInside = (other.cd == CD_AUX_BUS && other.co <= 48) || other.cd == CD_COLOR_BACKGROUND ||
                          other.cd == CD_INPUT || other.cd == CD_AUX_CORRECTION ||
                          (other.cd == CD_RECORDER && other.co >= FIRST_CHANNEL.co);
    if (other.cd <= CD_HALF_ME)
        return other.cd < CD_HALF_ME ? other.cd : u8{HALF_ME};
    return isInside ? INTERNAL : EXTERNAL;
}

bool isMember(TCmdDestObj other)
{
    constexpr u8 FIRST_ROUTER_BUS = 0x91, LAST_ROUTER_BUS = 0x9F;
    switch (other.cd) {
    case CD_AUX_BUS:
        return other.co <= 48 || (other.co >= FIRST_ROUTER_BUS && other.co <= LAST_ROUTER_BUS);
    case CD_RECORDER:
        return other.co <= 4 || (other.co >= FIRST_CHANNEL.co && other.co <= LAST_CHANNEL.co);
    case CD_DVE:
        return other.co <= 2;
    default:
        return (other.cd <= CD_HALF_ME && other.co != CMemo::INSTANCE) || sectionOf(other) == INTERNAL;
    }
}

// The crosspoints, which a recall may leave alone while it brings the rest of the object.
constexpr struct Crosspoint {
    u8 first, last;  // in an M/E
    u8 kw;
    std::size_t offset, size;
} CROSSPOINTS[] = {
    {CCrossbar::INSTANCE, CCrossbar::INSTANCE, CCrossbar::SetProgram, offsetof(TCrossbar, program), 4},
    {CCrossbar::INSTANCE, CCrossbar::INSTANCE, CCrossbar::SetPreset, offsetof(TCrossbar, preset), 4},
    {CCrossbar::INSTANCE, CCrossbar::INSTANCE, CCrossbar::MemoPgmHold, offsetof(TCrossbar, programHold), 2},
    {CCrossbar::INSTANCE, CCrossbar::INSTANCE, CCrossbar::MemoPstHold, offsetof(TCrossbar, presetHold), 2},
    {FIRST_KEYER, LAST_KEYER, CKey::FillSource, offsetof(TKey, fillSource), 4},
    {FIRST_KEYER, LAST_KEYER, CKey::KeySource, offsetof(TKey, keySource), 4},
};

}  // namespace

std::span<TMemoState::Member> Memory::members() const
{
    return std::span(state().defineMemo).first(state().numDefineMemoObjects);
}

// The master memory has all but what moves by itself, and that of an M/E has the M/E.
void Memory::begin()
{
    std::size_t count = 0;
    std::ranges::fill(state().defineMemo, TMemoState::Member{{0xFF, 0xFF}, 0xFF});  // as the panels leave free places
    CDataBase::GetInstance()->forEach<CVideoObject>([&](CVideoObject& each) {
        const TCmdDestObj other = each.GetCmdDestObj();
        const bool isOfOther = object != MASTER && other.cd <= CD_HALF_ME && other.cd != object.cd;
        if (!isMember(other) || isOfOther || contentsOf(mainframe, other).empty() || count == TMemoState::MEMBERS)
            return;
        const bool isMoving = other.cd == CD_RECORDER || sectionOf(other) == EXTERNAL;
        state().defineMemo[count++] = {other, object == MASTER ? !isMoving : other.cd == object.cd};
    });
    state().numDefineMemoObjects = static_cast<u16>(count);
    countSections();
}

bool Memory::touches(TCmdDestObj other) const
{
    const auto member = std::ranges::find(members(), other, &TMemoState::Member::object);
    return member != members().end() && member->isIncluded != 0;
}

bool Memory::touches(TCmdDestObj other, u8 kw) const
{
    if (other.co != CCrossbar::INSTANCE)
        return state().keyXptDisable == 0;
    const TCrossbar& buses = mainframe.unit(other).record<TCrossbar>();
    const auto& hold = kw == CCrossbar::SetProgram ? buses.programHold : buses.presetHold;
    const bool isBus = kw == CCrossbar::SetProgram || kw == CCrossbar::SetPreset;
    return isBus && state().bgdXptDisable == 0 && hold[object == MASTER] == 0;
}

// A section is on while any of its objects is. Answers whether one has changed.
bool Memory::countSections()
{
    u8 sections = 0;
    for (const auto& [other, isIncluded] : members())
        sections = static_cast<u8>(sections | (isIncluded != 0) << sectionOf(other));
    return std::exchange(state().defineMemoGroups, sections) != sections;
}

// An object, a whole class or section, or all. What the panels don't do by themselves with the same command, they are
// told; also that the memory of an M/E has nothing of another one.
void Memory::define(TCmdDestObj wanted, bool isIncluded)
{
    constexpr u8 ALL = 0xFF;
    const bool isSection = wanted.cd == CD_LOG_OUTMAP;
    for (auto& [other, isIn] : members())
        if (isSection ? sectionOf(other) == wanted.co
                      : (wanted.cd == ALL || wanted.cd == other.cd) && (wanted.co == ALL || wanted.co == other.co))
            isIn = isIncluded;
    const bool hasChanged = countSections();
    const bool isMissing =
        wanted.cd <= CD_HALF_ME && isIncluded && (state().defineMemoGroups >> sectionOf(wanted) & 1) == 0;
    if (hasChanged || isSection || isMissing)
        tellMembers();
}

void Memory::tellMembers()
{
    constexpr std::size_t AT_ONCE = 300;
    constexpr u16 GOES_ON = 0x8000;
    std::vector<TMemoState::Member> all(members().begin(), members().end());
    for (u8 section = 0; section <= HALF_ME; ++section)
        all.push_back({{CD_LOG_OUTMAP, section}, static_cast<u8>(state().defineMemoGroups >> section & 1)});
    for (std::size_t begin = 0; begin < all.size(); begin += AT_ONCE) {
        const auto part = std::span(all).subspan(begin, std::min(AT_ONCE, all.size() - begin));
        std::array<u8, 2 + AT_ONCE * sizeof(TMemoState::Member)> bytes;
        Writer data(bytes);
        data.put(static_cast<u16>(part.size() | (begin != 0 ? GOES_ON : 0)));
        for (const TMemoState::Member& member : part)
            data.put(member);
        mainframe.tell(object, CMemo::WholeDefineMemo, data.written());
    }
}

// With auto recall a register brings back what it was stored with.
void Memory::takeDefinition(const Contents& stored)
{
    if (state().defMemoAutoRecall == 0)
        return;
    bool hasChanged = false;
    for (TMemoState::Member& member : members())
        hasChanged |= std::exchange(member.isIncluded, u8{stored.contains(member.object)}) != member.isIncluded;
    if (hasChanged) {
        countSections();
        tellMembers();
    }
}

Contents Memory::now() const
{
    Contents all;
    for (const TMemoState::Member& member : members())
        if (touches(member.object))
            all[member.object] = contentsOf(mainframe, member.object);
    return all;
}

// Relocated, only the part of one M/E comes, and goes to another one.
Contents Memory::recalled(const Contents& stored) const
{
    const bool isRelocated = object == MASTER && state().relocate != 0;
    Contents all;
    for (const auto& [source, record] : stored) {
        const TCmdDestObj target{isRelocated ? state().relocation[1] : source.cd, source.co};
        if (isRelocated ? source.cd != state().relocation[0] : !touches(source))
            continue;
        const CMessageTarget* const original = CDataBase::GetInstance()->GetEntryMsgTarget(target);
        const Bytes now = original != nullptr ? contentsOf(mainframe, target) : Bytes();
        if (original == nullptr || now.size() != record.size())
            continue;
        Bytes& wanted = all[target] = record;
        keepWhatStays(original->keywordTable(), now, wanted);
        for (const auto& [first, last, kw, offset, size] : CROSSPOINTS)
            if (target.cd <= CD_HALF_ME && target.co >= first && target.co <= last && !touches(target, kw))
                std::ranges::copy(std::span(now).subspan(offset, size),
                                  wanted.begin() + static_cast<std::ptrdiff_t>(offset));
    }
    return all;
}

// --- commands ------------------------------------------------------------------------------------------------------

namespace {

u8 byteOf(const CVideoObjectMsg& msg, std::size_t place)
{
    return place < msg.data.size() ? msg.data[place] : u8{0xFF};
}

// What is selected on program is recalled. The register that is edited stays on preset: there it will be stored.
bool select(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    const u8 side = byteOf(msg, 0), number = byteOf(msg, 1);
    if (side > CMemo::PRESET || number >= REGISTERS)
        return false;
    Memory memory(mainframe, msg.destination);
    if (side == CMemo::PROGRAM)
        memory.recall(number);
    else
        memory.select(CMemo::PRESET, memory.isEditing() ? memory.state().prstRegisterIndex : number);
    return true;
}

// While a register dissolves, the picture on air has no name that it could be stored under.
bool store(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    Memory memory(mainframe, msg.destination);
    if (memory.isDissolving())
        return decline(mainframe, msg);
    if (byteOf(msg, 0) < REGISTERS)
        memory.store(byteOf(msg, 0));
    return true;
}

bool recall(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    if (byteOf(msg, 0) < REGISTERS)
        Memory(mainframe, msg.destination).recall(byteOf(msg, 0));
    return true;
}

bool undo(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    Memory(mainframe, msg.destination).undo();
    return true;
}

// The touch screen sets the mode that it shall have: auto once more ends what runs.
bool operate(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    constexpr u8 CANCEL = 3, AGAIN = 7;
    Memory memory(mainframe, msg.destination);
    const u8 mode = byteOf(msg, 0), before = memory.state().operationMode;
    const bool isRunning = before != CMemo::STOP && before != CMemo::EDIT;
    if (mode == CMemo::EDIT && !memory.isEditing())
        memory.edit();
    if (mode == CMemo::EDIT)
        return true;
    if (memory.isEditing())
        memory.endEdit(mode == CANCEL ? Memory::isDropped : Memory::isKept);
    if (mode == CMemo::STOP || mode == CANCEL || (mode == CMemo::AUTO && isRunning && msg.argumentClass != AC_EVENT))
        memory.stop();
    else if (mode == CMemo::AUTO)
        memory.dissolve();
    else if (mode == CMemo::CUT || mode == AGAIN)
        memory.recall(memory.state().prstRegisterIndex);
    else
        return keepOld(mainframe, msg);
    return true;
}

bool copy(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    Memory memory(mainframe, msg.destination);
    if (const Register* const source = memory.at(byteOf(msg, 0)); source != nullptr && byteOf(msg, 1) < REGISTERS)
        memory.copy(byteOf(msg, 1), *source);
    return true;
}

// Cut there and pasted here.
bool move(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    static const Register none;
    Memory memory(mainframe, msg.destination);
    const u8 from = byteOf(msg, 0), to = byteOf(msg, 1);
    const Register* const source = memory.at(from);
    if (source != nullptr && to < REGISTERS && from != to && source->entry.deleteProtection == 0 &&
        memory.copy(to, *source))
        memory.copy(from, none);
    return true;
}

// From a register of another memory: an action, the own register, the other one, and its memory.
bool copyFrom(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    Memory other(mainframe, {byteOf(msg, 3), byteOf(msg, 4)});
    if (const Register* const source = other.at(byteOf(msg, 2)); source != nullptr && byteOf(msg, 1) < REGISTERS)
        Memory(mainframe, msg.destination).copy(byteOf(msg, 1), *source);
    return true;
}

bool remove(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    static const Register none;
    if (byteOf(msg, 0) < REGISTERS)
        Memory(mainframe, msg.destination).copy(byteOf(msg, 0), none);
    return true;
}

bool protect(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    Memory memory(mainframe, msg.destination);
    if (Register* const changed = memory.at(byteOf(msg, 0)); changed != nullptr) {
        changed->entry.deleteProtection = byteOf(msg, 1) != 0;
        memory.tell(byteOf(msg, 0));
    }
    return true;
}

bool name(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    enum : u8 { SHORT, NORMAL, LONG, TEXT };
    Memory memory(mainframe, msg.destination);
    Register* const named = memory.at(byteOf(msg, 0));
    if (named == nullptr || msg.data.size() < 3)
        return true;
    Reader data(msg.data.subspan(2));
    TRegisterListEntry& entry = named->entry;
    const u8 which = byteOf(msg, 1);
    storeTerminated(which == SHORT    ? std::span(entry.shortName).first(5)
                    : which == NORMAL ? std::span(entry.normName).first(9)
                    : which == LONG   ? std::span<u8>(entry.longName)
                                      : std::span<u8>(entry.text),
                    data.takeText());
    memory.tell(byteOf(msg, 0));
    return true;
}

bool define(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    mainframe.tell(msg.destination, msg.kw, msg.data);
    Memory(mainframe, msg.destination).define({byteOf(msg, 0), byteOf(msg, 1)}, byteOf(msg, 2) != 0);
    return true;
}

// --- sequences -----------------------------------------------------------------------------------------------------

bool goOn(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    Memory(mainframe, msg.destination).goOn();
    return true;
}

// As a machine it runs what is on preset, also when that was being edited. Pause holds what runs, and lets it go on.
bool wind(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    constexpr u8 PAUSE = 10;
    Memory memory(mainframe, msg.destination);
    const u8 motion = byteOf(msg, 0);
    const bool isWaiting = memory.state().waitStatus != 0, isPlay = motion == TAPE_PLAY || motion == TAPE_REVERSE;
    if (isPlay && memory.isEditing())
        memory.endEdit(Memory::isKept);
    if (motion == TAPE_STOP && !memory.isEditing())
        memory.stop();
    else if (isWaiting && (motion == PAUSE || isPlay))
        memory.goOn();
    else if (motion == PAUSE)
        memory.pause();
    else if (isPlay && memory.stands())
        memory.run(motion == TAPE_REVERSE ? Memory::BACKWARDS : Memory::FORWARDS);
    else
        return motion > TAPE_REVERSE ? decline(mainframe, msg) : keepOld(mainframe, msg);
    return true;
}

bool moveLever(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    mainframe.carryOut(msg);
    Memory memory(mainframe, msg.destination);
    memory.moveLever(leverOf(mainframe, msg.sender, msg.destination), memory.state().tBarPosition);
    return true;
}

bool changeStep(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    SequenceStep sent;
    u8 operation = 0, clipboard = 0;
    Fields data(msg.data, "changeStep");
    Memory memory(mainframe, msg.destination);
    if (!takeStep(data, operation, clipboard, sent.step) || !memory.isEditing())
        return true;
    if (sent.step.seqObjType == COMMAND_STEP) {
        Stored<u16> length;
        data.take("length", length);
        sent.command.assign(data.rest().begin(), data.rest().end());
    }
    memory.change(sent, operation, clipboard);
    return true;
}

bool tellSteps(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    Reader data(msg.data);
    const std::size_t count = data.take<u16>(), first = data.take<u16>();
    Memory(mainframe, msg.destination).tellSteps(first, count);
    return true;
}

// Values go into all keyframes as they are, and times: not what belongs to a selection or to a reference.
bool changeAll(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    enum Mode : u8 { ABSOLUTE = 0, TIMES = 5 };
    constexpr u8 SET_REFERENCE = 0;
    TCmdDestObj object{0xFF, 0xFF};
    Memory::ForAll change{0xFFFF, 0xFFFF, 0, 0xFFFF, 0xFF};
    Reader data(msg.data);
    data.take<u8>();
    const u8 stage = data.take<u8>(), mode = data.take<u8>();
    if (stage == SET_REFERENCE || (mode != ABSOLUTE && mode != TIMES))
        return decline(mainframe, msg);
    data.take(object);
    data.take(change);
    Memory memory(mainframe, msg.destination);
    if (memory.isEditing())
        memory.changeAll(object, change);
    return true;
}

// A contact of the mainframe closes.
bool closeContact(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    CDataBase::GetInstance()->forEach<CMemo>(
        [&](CMemo& each) { Memory(mainframe, each.GetCmdDestObj()).contactClosed(msg.destination.co); });
    return false;  // it may have a command as well
}

bool moveCursor(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    Memory memory(mainframe, msg.destination);
    Reader data(msg.data);
    const int sent = data.take<Stored<s16>>();
    memory.goTo(msg.isStep() ? memory.state().seqObjectIndex + sent : sent);
    memory.view();
    return true;
}

// Switched on, it brings back the keyframe at the cursor, whatever has been changed since.
bool switchView(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    mainframe.carryOut(msg);
    Memory(mainframe, msg.destination).view();
    return true;
}

bool undoEdit(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    Memory(mainframe, msg.destination).undoEdit();
    return true;
}

// --- in a stored application ---------------------------------------------------------------------------------------

struct StoredRegister {
    TCmdDestObj object;
    u8 number = 0;
    Register contents;
};

void pass(Archive& archive, StoredRegister& one)
{
    archive.pass(one.object);
    archive.pass(one.number);
    archive.pass(one.contents.entry);
    archive.pass(one.contents.contents);
    archive.passAll(one.contents.sequence, [&](SequenceStep& step) {
        archive.pass(step.step);
        archive.pass(step.contents);
        archive.pass(step.command);
    });
}

// What runs or is edited ends when other registers come.
void passRegisters(Mainframe& mainframe, Archive& archive)
{
    std::vector<TCmdDestObj> memories;
    CDataBase::GetInstance()->forEach<CMemo>([&](CMemo& each) { memories.push_back(each.GetCmdDestObj()); });
    std::vector<StoredRegister> all;
    std::vector<std::pair<TCmdDestObj, u8>> changed;
    for (const TCmdDestObj object : memories)
        for (u8 number = 0; number < REGISTERS; ++number)
            if (Register& own = *Memory(mainframe, object).at(number); own.entry.registerType != EMPTY_REGISTER) {
                if (archive.replaces)
                    changed.emplace_back(object, number), own = {};
                else
                    all.push_back({object, number, own});
            }
    archive.passAll(all, [&](StoredRegister& one) { pass(archive, one); });
    if (!archive.replaces)
        return;
    for (StoredRegister& one : all)
        if (const auto object = std::ranges::find(memories, one.object);
            object != memories.end() && one.number < REGISTERS) {
            *Memory(mainframe, *object).at(one.number) = std::move(one.contents);
            changed.emplace_back(*object, one.number);
        }
    for (const TCmdDestObj object : memories) {
        Memory memory(mainframe, object);
        memory.settle();
        memory.tellMembers();
    }
    for (const auto& [object, number] : changed)
        Memory(mainframe, object).tell(number);
}
const Remembered registers(1, passRegisters);

void beginAll(Mainframe& mainframe)
{
    CDataBase::GetInstance()->forEach<CMemo>(
        [&](CMemo& each) { Memory(mainframe, each.GetCmdDestObj()).countSpace(); });
}
const Beginning emptyMemories(beginAll);

constexpr auto ROWS = [] {
    constexpr std::pair<u8, bool (*)(Mainframe&, const CVideoObjectMsg&)> COMMANDS[] = {
        {CMemo::Select, select},
        {CMemo::Operation, operate},
        {CMemo::RecallSnapshot, recall},
        {CMemo::StoreSnapshot, store},
        {CMemo::Undo, undo},
        {CMemo::DefineMemo, define},
        {CMemo::Name, name},
        {CMemo::Copy, copy},
        {CMemo::Reassign, move},
        {CMemo::Delete, remove},
        {CMemo::DeleteProtect, protect},
        {CMemo::CopyRegFromTo, copyFrom},
        {CMemo::Pause, goOn},
        {CMemo::SequenceObject, changeStep},
        {CMemo::SeqObjectRequest, tellSteps},
        {CMemo::UndoEdit, undoEdit},
        {CMemo::CursorIndex, moveCursor},
        {CMemo::View, switchView},
        {CMemo::ModifyAllKeyframes, changeAll},
        {CMemo::TapeMotion, wind},
        {CMemo::TBar, moveLever},
        {CMemo::TransportTBar, moveLever},
        {CMemo::EffectDuration, decline},  // a sequence runs as long as its steps
    };
    constexpr TCmdDestObj FIRST_CONTACT{CD_GPI, 1}, LAST_CONTACT{CD_GPI, 32};
    std::array<Behaviour, 2 * std::size(COMMANDS) + 1> all{};
    std::size_t i = 0;
    for (const auto& [kw, carryOut] : COMMANDS) {
        all[i++] = {Memory::FIRST, Memory::LAST, kw, carryOut};
        all[i++] = {Memory::MASTER, Memory::MASTER, kw, carryOut};
    }
    all[i] = {FIRST_CONTACT, LAST_CONTACT, CGPI::Trigger, closeContact};
    return all;
}();
const Behaviours memories(ROWS);

}  // namespace

}  // namespace peer
