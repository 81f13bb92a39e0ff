// The effects memories: what their registers hold, how they are recalled, and the list of registers that panels have.

#include "peers/mainframe/memories.h"

#include "com/core/database.h"
#include "com/core/text.h"
#include "com/messages/video_object.h"
#include "com/tally/gpi.h"
#include "peers/mainframe/archive.h"
#include "peers/mainframe/behaviour.h"

#include <algorithm>
#include <utility>

namespace peer {

struct Memories {
    std::map<unsigned, MemoryContents> of;  // by object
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
    : mainframe(newMainframe), object(newObject), own(mainframe.own<Memories>().of[object.word()])
{
}

// --- registers -----------------------------------------------------------------------------------------------------

void Memory::select(u8 side, u8 number)
{
    (side == CMemo::PROGRAM ? state().pgmRegisterIndex : state().prstRegisterIndex) = number;
    mainframe.tell(object, CMemo::Select, std::array<u8, 2>{side, number});
    if (side == CMemo::PROGRAM)
        tellLength();
}

void Memory::store(u8 number)
{
    Register& target = own.registers[number];
    if (target.entry.deleteProtection != 0)
        return;
    target.contents = now();
    target.sequence.clear();
    target.entry.registerType = SNAPSHOT;
    tell(number);
    select(CMemo::PROGRAM, number);
    countSpace();
}

void Memory::recall(u8 number)
{
    const Register& source = own.registers[number];
    if (source.entry.registerType == EMPTY_REGISTER)
        return;
    own.beforeRecall = now();
    select(CMemo::PROGRAM, number);
    if (source.entry.registerType == TIMELINE) {
        setMode(CMemo::CUT);
        return play(++own.run, 0, 0);
    }
    replaceAll(mainframe, source.contents);
}

void Memory::undo()
{
    const Contents undone = now();
    replaceAll(mainframe, std::exchange(own.beforeRecall, undone));
}

void Memory::copy(u8 number, const Register& source)
{
    Register& target = own.registers[number];
    if (target.entry.deleteProtection != 0)
        return;
    target = source;
    target.entry.deleteProtection = 0;
    tell(number);
    countSpace();
}

void Memory::tell(std::size_t number)
{
    const TRegisterListEntry& entry = own.registers[number].entry;
    std::array<u8, 256> bytes;
    Writer data(bytes);
    data.put(static_cast<u8>(number));
    data.put(entry.registerType);
    for (const std::string_view text :
         {shortNameOf(entry), nameOf(entry), longNameOf(entry), terminatedIn(std::span(entry.text).first(127))})
        data.putText(text);
    data.put(static_cast<u32>(sizeOf(own.registers[number])));
    data.put(entry.deleteProtection);
    mainframe.tell(object, CMemo::Dir, data.written());
}

void Memory::tellAll()
{
    for (std::size_t i = 0; i < REGISTERS; ++i)
        if (own.registers[i].entry.registerType != EMPTY_REGISTER)
            tell(i);
}

void Memory::countSpace()
{
    constexpr u32 TOTAL = 16 << 20;
    u32 used = 0;
    for (const Register& each : own.registers)
        used += static_cast<u32>(sizeOf(each));
    std::array<u8, 8> data;
    Writer writer(data);
    writer.put(u32{TOTAL});
    writer.put(used);
    mainframe.unit(object).keep(CMemo::Space, data);
}

// --- how it runs ---------------------------------------------------------------------------------------------------

void Memory::setMode(u8 mode)
{
    const bool plays = mode == CMemo::CUT || mode == CMemo::FADE;
    state().operationMode = mode;
    state().transport.tmcState = plays ? TAPE_PLAY : TAPE_STOP;
    mainframe.tell(object, CMemo::Operation, std::array{mode});
    mainframe.tell(object, CMemo::TapeMotion, std::array{state().transport.tmcState});
}

void Memory::stop()
{
    ++own.run;
    count(0);
    setMode(CMemo::STOP);
}

void Memory::dissolve()
{
    setMode(CMemo::AUTO);
    advance(++own.run, std::max<int>(state().autoTime, 1));
}

void Memory::count(int left)
{
    state().countdown = static_cast<s16>(left);
    mainframe.tell(object, CMemo::Countdown, std::array{static_cast<u8>(left), static_cast<u8>(left >> 8)});
}

// Five frames at a time; the picture changes at the end.
void Memory::advance(int run, int left)
{
    constexpr int FRAMES = 5, TICKS_OF_FRAME = 8;
    if (own.run != run)
        return;
    count(left);
    if (left > 0) {
        const auto goOn = [&mainframe = mainframe, object = object, run, left] {
            Memory(mainframe, object).advance(run, std::max(left - FRAMES, 0));
        };
        return mainframe.after(TICKS_OF_FRAME * std::min(left, FRAMES), goOn);
    }
    setMode(CMemo::STOP);
    recall(state().prstRegisterIndex);
}

// --- which objects it controls -------------------------------------------------------------------------------------

static int groupOf(u8 me) { return me == CD_HALF_ME ? 7 : me; }

bool Memory::controls(TCmdDestObj other) const
{
    const bool isMemory = (other.cd <= CD_HALF_ME && other.co == CMemo::INSTANCE) || other.cd == MASTER.cd;
    const bool isPicture = other.cd <= CD_HALF_ME || other.cd == CD_AUX_BUS || other.cd == CD_COLOR_BACKGROUND;
    return !isMemory && (object == MASTER ? isPicture : other.cd == object.cd);
}

void Memory::include(u8 me, bool isIncluded)
{
    u8& groups = state().defineMemoGroups;
    groups = static_cast<u8>(isIncluded ? groups | 1 << groupOf(me) : groups & ~(1 << groupOf(me)));
}

bool Memory::isIncluded(TCmdDestObj other) const
{
    return other.cd > CD_HALF_ME || (state().defineMemoGroups >> groupOf(other.cd) & 1) != 0;
}

// What the master memory can control as well. Its registers don't keep it here.
static bool isDevice(TCmdDestObj other)
{
    return other.cd == CD_RECORDER || other.cd == CD_INPUT || other.cd == CD_AUX_CORRECTION || other.cd == CD_DVE;
}

void Memory::tellMembers()
{
    constexpr std::size_t AT_ONCE = 300;
    constexpr u16 GOES_ON = 0x8000;
    std::vector<TMemoState::Member> all;
    CDataBase::GetInstance()->forEach<CVideoObject>([&](CVideoObject& each) {
        const TCmdDestObj one = each.GetCmdDestObj();
        if ((controls(one) || (object == MASTER && isDevice(one))) && all.size() < TMemoState::MEMBERS)
            all.push_back({one, u8{isIncluded(one)}});
    });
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

Contents Memory::now() const
{
    Contents all;
    CDataBase::GetInstance()->forEach<CVideoObject>([&](CVideoObject& each) {
        const TCmdDestObj one = each.GetCmdDestObj();
        if (controls(one) && isIncluded(one))
            if (Bytes record = contentsOf(mainframe, one); !record.empty())
                all[one.word()] = std::move(record);
    });
    return all;
}

// --- commands ------------------------------------------------------------------------------------------------------

namespace {

u8 byteOf(const CVideoObjectMsg& msg, std::size_t place)
{
    return place < msg.data.size() ? msg.data[place] : u8{0xFF};
}

template <void (Memory::*act)(u8)>
bool withRegister(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    if (byteOf(msg, 0) < REGISTERS)
        (Memory(mainframe, msg.destination).*act)(byteOf(msg, 0));
    return true;
}

bool select(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    if (byteOf(msg, 0) > CMemo::PRESET || byteOf(msg, 1) >= REGISTERS)
        return false;
    Memory(mainframe, msg.destination).select(byteOf(msg, 0), byteOf(msg, 1));
    return true;
}

bool undo(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    Memory(mainframe, msg.destination).undo();
    return true;
}

bool operate(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    constexpr u8 AGAIN = 7;
    Memory memory(mainframe, msg.destination);
    const u8 mode = byteOf(msg, 0);
    if (memory.isEditing())
        memory.endEdit(msg.argumentClass == AC_EVENT || mode == CMemo::STOP ? Memory::isKept : Memory::isDropped);
    else if (mode == CMemo::EDIT)
        memory.edit();
    if (msg.argumentClass != AC_EVENT)
        return true;
    if (mode == CMemo::AUTO)
        memory.dissolve();
    else if (mode == CMemo::STOP)
        memory.stop();
    else if (mode == CMemo::CUT || mode == AGAIN)
        memory.recall(memory.state().prstRegisterIndex);
    else
        return false;
    return true;
}

bool copy(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    Memory memory(mainframe, msg.destination);
    if (const Register* const source = memory.at(byteOf(msg, 0)); source != nullptr && byteOf(msg, 1) < REGISTERS)
        memory.copy(byteOf(msg, 1), *source);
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
    constexpr u8 ALL = 0xFF;
    if (byteOf(msg, 0) <= CD_HALF_ME && byteOf(msg, 1) == ALL)
        Memory(mainframe, msg.destination).include(byteOf(msg, 0), byteOf(msg, 2) != 0);
    return false;
}

// --- sequences -----------------------------------------------------------------------------------------------------

bool goOn(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    Memory(mainframe, msg.destination).goOn();
    return true;
}

// Cut holds what runs, and lets it go on.
bool wind(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    constexpr u8 PAUSE = 10;
    Memory memory(mainframe, msg.destination);
    memory.state().waitStatus == 0 && byteOf(msg, 0) == PAUSE ? memory.pause() : memory.goOn();
    return true;
}

bool changeStep(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    SequenceStep sent;
    u8 operation = 0, clipboard = 0;
    Reader data(msg.data);
    Memory memory(mainframe, msg.destination);
    if (!takeStep(data, operation, clipboard, sent.step) || !memory.isEditing())
        return true;
    if (sent.step.seqObjType == COMMAND_STEP) {
        data.take<u16>();  // its length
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

bool changeAll(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    constexpr std::size_t WHICH = 3;  // these bytes say how the menu came to it
    TCmdDestObj object{0xFF, 0xFF};
    Memory::ForAll change{0xFFFF, 0xFFFF, 0, 0xFFFF, 0xFF};
    Reader data(msg.data.subspan(std::min(WHICH, msg.data.size())));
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
    memory.moveCursor(msg.isStep() ? memory.state().seqObjectIndex + sent : sent);
    return true;
}

bool undoEdit(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    Memory(mainframe, msg.destination).undoEdit();
    return true;
}

// --- in a stored application ---------------------------------------------------------------------------------------

struct StoredRegister {
    u16 object = 0;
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
                if (archive.isReading)
                    changed.emplace_back(object, number), own = {};
                else
                    all.push_back({static_cast<u16>(object.word()), number, own});
            }
    archive.passAll(all, [&](StoredRegister& one) { pass(archive, one); });
    if (!archive.isReading)
        return;
    for (StoredRegister& one : all)
        if (const auto object = std::ranges::find(memories, one.object, &TCmdDestObj::word);
            object != memories.end() && one.number < REGISTERS) {
            *Memory(mainframe, *object).at(one.number) = std::move(one.contents);
            changed.emplace_back(*object, one.number);
        }
    for (const TCmdDestObj object : memories) {
        Memory memory(mainframe, object);
        if (memory.isEditing())
            memory.endEdit(Memory::isDropped);
        memory.stop();
    }
    for (const auto& [object, number] : changed)
        Memory(mainframe, object).tell(number);
}
const Remembered registers(1, passRegisters);

// --- panels --------------------------------------------------------------------------------------------------------

bool tellPanel(Mainframe& mainframe, const CVideoObjectMsg&)
{
    constexpr u8 ALL = 0xFF;
    CDataBase::GetInstance()->forEach<CMemo>([&](CMemo& each) {
        const TCmdDestObj object = each.GetCmdDestObj();
        Memory memory(mainframe, object);
        for (u8 me = CD_PP; me <= CD_HALF_ME; ++me)
            if (object == Memory::MASTER || me == object.cd) {
                memory.include(me, true);
                mainframe.tell(object, CMemo::DefineMemo, std::array<u8, 3>{me, ALL, 1});
            }
        memory.tellMembers();
        memory.tellAll();
        memory.countSpace();
    });
    return false;
}

constexpr auto ROWS = [] {
    constexpr std::pair<u8, bool (*)(Mainframe&, const CVideoObjectMsg&)> COMMANDS[] = {
        {CMemo::Select, select},
        {CMemo::Operation, operate},
        {CMemo::RecallSnapshot, withRegister<&Memory::recall>},
        {CMemo::StoreSnapshot, withRegister<&Memory::store>},
        {CMemo::Undo, undo},
        {CMemo::DefineMemo, define},
        {CMemo::Name, name},
        {CMemo::Copy, copy},
        {CMemo::Delete, remove},
        {CMemo::DeleteProtect, protect},
        {CMemo::CopyRegFromTo, copyFrom},
        {CMemo::Pause, goOn},
        {CMemo::SequenceObject, changeStep},
        {CMemo::SeqObjectRequest, tellSteps},
        {CMemo::UndoEdit, undoEdit},
        {CMemo::CursorIndex, moveCursor},
        {CMemo::ModifyAllKeyframes, changeAll},
        {CMemo::TapeMotion, wind},
    };
    constexpr TCmdDestObj FIRST_CONTACT{CD_GPI, 1}, LAST_CONTACT{CD_GPI, 32};
    std::array<Behaviour, 2 * std::size(COMMANDS) + 2> all{};
    std::size_t i = 0;
    for (const auto& [kw, carryOut] : COMMANDS) {
        all[i++] = {Memory::FIRST, Memory::LAST, kw, carryOut};
        all[i++] = {Memory::MASTER, Memory::MASTER, kw, carryOut};
    }
    all[i++] = {PANEL_ATTACHED, PANEL_ATTACHED, NORMAL_OPERATION, tellPanel};
    all[i] = {FIRST_CONTACT, LAST_CONTACT, CGPI::Trigger, closeContact};
    return all;
}();
const Behaviours memories(ROWS);

}  // namespace

}  // namespace peer
