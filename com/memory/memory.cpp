#include "com/memory/memory.h"

#include "com/core/database.h"
#include "com/core/event_manager.h"
#include "com/core/paging.h"
#include "com/core/panel.h"
#include "com/core/tasks.h"
#include "com/core/text.h"
#include "com/files/tftp_copy.h"
#include "com/logs/error_log.h"
#include "com/messages/check_result.h"
#include "com/messages/command.h"
#include "com/network/addresses.h"
#include "platform/io/io.h"
#include "platform/kernel/job.h"
#include "platform/net/net.h"

#include <algorithm>
#include <bit>

// --- rows --------------------------------------------------------------------------------------------------------

static constexpr u32 REASONS[] = {0, 1, 2, 3, 4, 5, 6, 7, 8};
static constexpr u8 NO_REASON = 0, UNTIL_GPI = 3;
static constexpr auto GPIS = [] {  // of the mainframe, and of the panel
    std::array<u32, 38> all{};
    for (u32 i = 0; i < all.size(); ++i)
        all[i] = i < 32 ? i + 1 : i + 0x61;
    return all;
}();

const KeywordTable& CMemo::keywords()
{
    using T = TMemoState;
    static constexpr Rule lever = range(0, 0x7FFF), turning = range(-2048, 2047, wraps), time = range(0, 0xFFFFFFFF);
    static constexpr u32 sections[] = {CD_PP, CD_ME1, CD_ME2, CD_ME3};
    static constexpr Special ofTime{
        .manner = resets, .actuate = call<&CMemo::setTime>, .answer = call<&CMemo::answerTime>};
    // clang-format off
    static constexpr Keyword own[] = {
        {Select,            {.actuate = call<&CMemo::select>, .check = call<&CMemo::checkSelected>,
                             .answer = call<&CMemo::answerSelected>, .at = AT(T, pgmRegisterIndex)}},
        {Operation,         AT(T, operationMode),     range(0, 7),          STOP, {resets}},
        {DefineMemo,        {.actuate = call<&CMemo::setMembers>}},
        {BgdXptDisable,     AT(T, bgdXptDisable),     onOff},
        {KeyXptDisable,     AT(T, keyXptDisable),     onOff},
        {WholeDefineMemo,   {.actuate = call<&CMemo::takeMembers>}},
        {Relocate,          AT(T, relocate),          onOff},
        {DefineRelocation,  AT(T, relocation),        oneOf(sections),      0, {.actuate = takesAll}},
        {TBar,              AT(T, tBarPosition),      lever},
        {TBarDirection,     AT(T, tBarDirection),     onOff},
        {PlayDirection,     AT(T, playDirection),     onOff},
        {Reverse,           AT(T, reverse),           onOff},
        {FlipFlop,          AT(T, flipFlop),          onOff},
        {StopNextKFrame,    AT(T, stopNextKFrame),    onOff,                0, {.actuate = call<&CMemo::stopNext>}},
        {Pause,             AT(T, waitTime),          time,                 0, {.manner = resets, .actuate = call<&CMemo::pause>,
                             .check = call<&CMemo::checkPause>, .answer = call<&CMemo::answerPause>}},
        {Loop,              AT(T, loop),              onOff},
        {AutoTime,          AT(T, autoTime),          range(0, 9999)},
        {Tension,           AT(T, tension),           turning},
        {Bias,              AT(T, bias),              turning},
        {Continuity,        AT(T, continuity),        turning},
        {Weight,            AT(T, weight),            turning},
        {Countdown,         AT(T, countdown),         range(0, 9999),       0, {resets}},
        {InitRegisterList,  {.actuate = call<&CMemo::fetchRegisters>}},
        {SequenceObject,    AT(T, currentSeqObject),  range(0, 255),        0, {.manner = resets, .actuate = call<&CMemo::setStep>, .answer = untold}},
        {TotalObjects,      AT(T, numSeqObjects),     range(0, 9999),       0, {resets}},
        {TotalTime,         AT(T, totalTime),         time,                 0, ofTime},
        {CursorIndex,       AT(T, seqObjectIndex),    range(1, 9999),       1, {resets}},
        {CursorTime,        AT(T, cursorTime),        time,                 0, ofTime},
        {View,              AT(T, show),              onOff,                1},
        {Space,             AT(T, space),             time,                 0, {.manner = resets | together, .actuate = call<&CMemo::setSpace>}},
        {Dir,               {.actuate = call<&CMemo::setRegister>, .check = call<&CMemo::checkRegisters>}},
        {UndoEnable,        AT(T, undoEnable),        onOff,                1},
        {DefMemoAutoRecall, AT(T, defMemoAutoRecall), onOff,                1},
        {AutoRun,           AT(T, autoRun),           onOff,                1},
        {EffectDissolve,    AT(T, effectDissolve),    onOff,                1},
        {EffectDuration,    AT(T, effectDuration),    time,                 0, ofTime},
        {TransportTBar,     AT(T, tBarPosition),      lever},
    };
    // clang-format on
    static constexpr auto rows = joined(own, transportRows(TRANSPORT(T, transport)));
    static constexpr Refusal refused{Refusal::inLog, "memo - keyword not supported\n",
                                     "%02x %02x: kw %02x not supported.\n"};
    static constexpr KeywordTable table(records<T>(), rows, TransportState, usual, allOperational, refused);
    return table;
}

// --- the record --------------------------------------------------------------------------------------------------

bool CMemo::Init(TCmdDestObj newAddress)
{
    const bool result = CVideoObject::Init(newAddress);
    registers = registersOf(address);
    CEventManager::GetInstance()->CallByEvent(EV_GPI, {this, &CMemo::goOn});
    return result && CheckStateDataConsistence(true);
}

bool CMemo::CheckStateDataConsistence(bool)
{
    transport() = {};
    connectAtOnce();
    return true;
}

// As one number, by which engineers know them.
static unsigned flagsOf(const CVideoObjectMsg& msg)
{
    const auto& is = msg.bfd;
    return is.fromSocket | is.actuate << 4 | is.feedback << 5 | is.drive << 7 | is.check << 8 | is.andInit << 9 |
           is.fromMemo << 10;
}

// The panel asks the mainframe, and nobody the panel. The whole record comes without the objects that the registers
// control: they have a message of their own. Keypads hear of a register at once, since a run may be over before the
// panel draws.
void CMemo::ParseMessage(CVideoObjectMsg& msg)
{
    if (msg.kw > keywordTable().last)
        return CVideoObject::ParseMessage(msg);  // which refuses it
    if (msg.argumentClass == AC_READ)
        return;
    if (traces(TRACE_STEPS))
        DebugPrint("\nMemo %02x %02x: kw = %02x, len = %d, ac = %d, bfd = %03x.\n", address.cd, address.co, msg.kw,
                   static_cast<int>(msg.data.size()), msg.argumentClass, flagsOf(msg));
    if (msg.kw == 0 && msg.bfd.actuate && has<TMemoState>()) {
        Reader data(msg.data);
        data.take<u32>();
        const auto whole = record(State::operational);
        for (const auto part :
             {whole.first(offsetof(TMemoState, defineMemo)), whole.subspan(offsetof(TMemoState, effectDuration))})
            std::ranges::copy(data.takeBytes(std::min(part.size(), data.rest().size())), part.begin());
        record<TMemoState>().numDefineMemoObjects = 0;
        msg.data = {};
    }
    CVideoObject::ParseMessage(msg);
    if (msg.kw == Select && !msg.bfd.inMainframe)
        thePanel->drive(*this, Select);
}

// One of another size belongs to another software.
int CMemo::RecallExtra(std::span<const u8> stored, unsigned modifiers)
{
    if (stored.size() == sizeof(TMemoState))
        return CVideoObject::RecallExtra(stored, modifiers);
    feedbackBits.Set(DefineMemo);
    return 0;
}

// --- registers on program and preset -------------------------------------------------------------------------------

const TRegisterListEntry& CMemo::registerAt(int index) const
{
    static constexpr TRegisterListEntry none{};
    return index >= 0 && index < std::ssize(registers) ? registers[static_cast<std::size_t>(index)] : none;
}

bool CMemo::isRunning() const
{
    const u8 mode = record<TMemoState>().operationMode;
    return mode == CUT || mode == AUTO || mode == FADE;
}

// The names stand in the record as well.
void CMemo::show(Side side)
{
    TMemoState& state = record<TMemoState>();
    const TRegisterListEntry& shown = registerAt(side == PROGRAM ? state.pgmRegisterIndex : state.prstRegisterIndex);
    TMemoState::Names& names = side == PROGRAM ? state.program : state.preset;
    storeText(names.shortName, shortNameOf(shown));
    storeText(names.name, terminatedIn(shown.normName));
    storeText(names.text, terminatedIn(shown.text));
    storeText(side == PROGRAM ? state.pgmRegisterName : state.prstRegisterName, longNameOf(shown));
    (side == PROGRAM ? state.pgmRegisterType : state.prstRegisterType) = std::min<u8>(shown.registerType, ATL_REGISTER);
}

void CMemo::select(CVideoObjectMsg& msg, const Keyword&)
{
    constexpr u8 BY_NAME = 0xFF;
    Fields data(msg.data, "ParseSelectMsg", this);
    u8 side = 0, index = 0;
    std::string_view name;
    bool isKnown =
        data.take("destination", side) && data.take("index", index) && side <= PRESET && data.takeText("name", name);
    if (isKnown && index == BY_NAME) {
        const auto found = std::ranges::find(registers, name.substr(0, 31), longNameOf);
        isKnown = found != registers.end();
        index = static_cast<u8>(found - registers.begin());
    }
    if (!isKnown) {
        SYSTEM_ERROR("memo - parse select msg error\n");
        CErrorBox::GetInstance()->WriteToLogFile("parser error no.: in parse select message...\n");
    }
    if (!isKnown || !msg.hasValue())
        return msg.refuse();
    TMemoState& state = record<TMemoState>();
    u8& now = side == PROGRAM ? state.pgmRegisterIndex : state.prstRegisterIndex;
    const Number sent = msg.isStep() ? Number{static_cast<s8>(index)} : Number{index};
    now = static_cast<u8>(range(0, REGISTERS - 1).applied(now, sent, msg.isStep(), sizeof now));
    show(static_cast<Side>(side));
}

void CMemo::checkSelected(CVideoObjectMsg& msg, const Keyword&)
{
    TMemoState& state = record<TMemoState>();
    bool isSound = true;
    const auto checkSide = [&](Side side, u8& index, u8 type, std::span<u8> longName, TMemoState::Names& names) {
        const bool isRegister = index < REGISTERS && type <= ATL_REGISTER;
        if (isRegister && !msg.bfd.andInit) {
            for (const std::span<u8> text :
                 {longName, std::span<u8>(names.shortName), std::span<u8>(names.name), std::span<u8>(names.text)})
                isSound &= repairText(text);
            return;
        }
        index = 0;
        show(side);
        isSound = false;
    };
    checkSide(PROGRAM, state.pgmRegisterIndex, state.pgmRegisterType, state.pgmRegisterName, state.program);
    checkSide(PRESET, state.prstRegisterIndex, state.prstRegisterType, state.prstRegisterName, state.preset);
    msg.returnValue = checkResult(msg, isSound);
}

void CMemo::answerSelected(CVideoObjectMsg& msg, const Keyword&)
{
    answer(msg, std::array<u8, 2>{PROGRAM, record<TMemoState>().pgmRegisterIndex});
}

// --- the objects that the registers control ------------------------------------------------------------------------

bool CMemo::isMember(TCmdDestObj object) const
{
    const CDataBase& database = *CDataBase::GetInstance();
    const unsigned own = address.cd == CD_MASTER_MEMORY ? address.co : database.GetApplication(address);
    return database.GetApplication(object) == own;
}

void CMemo::setGroup(int bit, bool isIncluded)
{
    u8& groups = record<TMemoState>().defineMemoGroups;
    groups = static_cast<u8>(isIncluded ? groups | 1 << bit : groups & ~(1 << bit));
}

// One object, a whole class, or all.
void CMemo::setMembers(CVideoObjectMsg& msg, const Keyword&)
{
    constexpr u8 ALL = 0xFF, WHOLE_HALF_ME = 7;
    if (msg.argumentClass != AC_SET_ABSOLUTE && msg.argumentClass != AC_ANSWER)
        return msg.refuse();
    Fields data(msg.data, "ParseDefineMemoMsg", this);
    TCmdDestObj wanted;
    u8 isIncluded = 0;
    if (!data.take("cd", wanted.cd) || !data.take("co", wanted.co) || !data.take("action", isIncluded)) {
        SYSTEM_ERROR("memo - parse define memo msg error\n");
        CErrorBox::GetInstance()->WriteToLogFile("parser error no.: in parse define memo message...\n");
        return msg.refuse();
    }
    TMemoState& state = record<TMemoState>();
    asserted(state.numDefineMemoObjects <= TMemoState::MEMBERS, "m_ptMemo->numDefineMemoObjects <= MAX_VIDEO_OBJECTS");
    if (wanted.cd == CD_LOG_OUTMAP) {
        if (wanted.co == 4 || wanted.co == 5)
            setGroup(wanted.co, isIncluded != 0);
        return;
    }
    if (wanted.cd <= CD_HALF_ME && wanted.co == ALL)
        setGroup(wanted.cd == CD_HALF_ME ? WHOLE_HALF_ME : wanted.cd, isIncluded != 0);
    const auto count = std::min<std::size_t>(state.numDefineMemoObjects, TMemoState::MEMBERS);
    for (TMemoState::Member& member : std::span(state.defineMemo).first(count)) {
        const bool isMeant = wanted.cd == ALL   ? member.object.cd != ALL
                             : wanted.co == ALL ? member.object.cd == wanted.cd
                                                : member.object == wanted;
        if (!isMeant || !isMember(member.object))
            continue;
        member.isIncluded = isIncluded != 0;
        if (wanted.cd != ALL && wanted.co != ALL)
            return;
    }
}

// The whole list comes in parts: a first one, and others that go on.
void CMemo::takeMembers(CVideoObjectMsg& msg, const Keyword&)
{
    constexpr u16 GOES_ON = 0x8000;
    Reader data(msg.data);
    Stored<u16> head;
    if (msg.argumentClass != AC_ANSWER || !data.take(head))
        return msg.refuse();
    TMemoState& state = record<TMemoState>();
    const std::size_t sent = head & ~GOES_ON;
    std::size_t count = (head & GOES_ON) != 0 ? state.numDefineMemoObjects + 0u : 0;
    if (count + sent > TMemoState::MEMBERS) {
        SYSTEM_ERROR("memo - error: too many video objects in the whole define memo message\n");
        io::printf("objects: %d, maxObjects: %d\n", static_cast<int>(count + sent), TMemoState::MEMBERS);
        return msg.refuse();
    }
    if (count == 0)
        std::ranges::fill(state.defineMemo, TMemoState::Member{{0xFF, 0xFF}, 0xFF});
    TMemoState::Member member;
    for (std::size_t i = 0; i < sent && data.take(member); ++i)
        if (member.object.cd == CD_LOG_OUTMAP) {
            if (member.object.co < 8)
                setGroup(member.object.co, member.isIncluded != 0);
        } else {
            state.defineMemo[count++] = member;
        }
    state.numDefineMemoObjects = static_cast<u16>(count);
    traceFrom(3, "number of video objects in the message: %d\nnumber of video objects in define memo: %d\n",
              static_cast<int>(sent), static_cast<int>(count));
    for (const auto& [object, isIncluded] : std::span(state.defineMemo).first(traces(TRACE_STEPS, 5) ? count : 0))
        DebugPrint("cd:%x co:%x inc:%d\n", object.cd, object.co, isIncluded);
}

// --- how it runs -------------------------------------------------------------------------------------------------

void CMemo::stopNext(CVideoObjectMsg& msg, const Keyword& row)
{
    Reader data(msg.data);
    if (record<TMemoState>().operationMode == STOP)
        apply(row, msg, data);
}

void CMemo::setTime(CVideoObjectMsg& msg, const Keyword& row)
{
    Reader data(msg.data);
    TBinaryTime sent;
    if (!takeTime(data, sent) || !msg.hasValue())
        return msg.refuse();
    if (msg.isStep())
        sent += std::bit_cast<TBinaryTime>(static_cast<u32>(value(row.field)));
    store(row.field, 0, std::bit_cast<u32>(sent));
}

static TBinaryTime::Bcd bcdOf(Stored<u32> time) { return std::bit_cast<TBinaryTime>(time + 0).bcd(); }

void CMemo::answerTime(CVideoObjectMsg& msg, const Keyword& row)
{
    answer(msg, bcdOf(static_cast<u32>(value(row.field))));
}

void CMemo::answerPause(CVideoObjectMsg& msg, const Keyword&)
{
    const TMemoState& state = record<TMemoState>();
    const auto [hours, minutes, seconds, frames] = bcdOf(state.waitTime);
    answer(msg, std::array<u8, 6>{state.waitForWhat, hours, minutes, seconds, frames, state.waitGpi});
}

// A memory that runs waits for a reason, and goes on when there is none.
void CMemo::pause(CVideoObjectMsg& msg, const Keyword&)
{
    using T = TMemoState;
    static constexpr Keyword reason{Pause, AT(T, waitForWhat), oneOf(REASONS)},
        gpi{Pause, AT(T, waitGpi), oneOf(GPIS), 1};
    TMemoState& state = record<TMemoState>();
    Reader data(msg.data);
    TBinaryTime time;
    apply(reason, msg, data);
    if (takeTime(data, time))
        state.waitTime = std::bit_cast<u32>(time);
    apply(gpi, msg, data);
    if (state.waitStatus == 0 && state.waitForWhat != NO_REASON && !isRunning() && state.operationMode != ATL)
        state.waitForWhat = NO_REASON;
    state.waitStatus = state.waitForWhat != NO_REASON;
}

void CMemo::checkPause(CVideoObjectMsg& msg, const Keyword&)
{
    using T = TMemoState;
    static constexpr Keyword parts[] = {{Pause, AT(T, waitForWhat), oneOf(REASONS)},
                                        {Pause, AT(T, waitStatus), onOff},
                                        {Pause, AT(T, waitGpi), oneOf(GPIS), 1}};
    record<T>().waitTime = 0;
    msg.returnValue = CHK_OK;
    for (const Keyword& part : parts)
        msg.returnValue = std::max(msg.returnValue, check(part, msg.bfd.andInit));
}

void CMemo::goOn(Arg gpi, Arg, Arg)
{
    const TMemoState& state = record<TMemoState>();
    const auto number = static_cast<u8>(gpi >> 8);
    traceFrom(1, "CMemo::_GpiTriggered: CD:%x CO:%x\n", static_cast<u8>(gpi), number);
    if (state.waitStatus == 0 || state.waitForWhat != UNTIL_GPI || state.waitGpi != number)
        return;
    traceFrom(1, "CMemo::_GpiTriggered: it's for me.\n");
    CCommandSender().Send(TO_MAINFRAME, AC_SET_ABSOLUTE, address, Pause, NO_REASON, u8{0});
}

// --- steps ---------------------------------------------------------------------------------------------------------

const TSequenceObjectTriggerCmdName& CMemo::stepAt(int index) const
{
    static constexpr TSequenceObjectTriggerCmdName none{};
    return index >= 0 && index < std::ssize(steps) ? steps[static_cast<std::size_t>(index)] : none;
}

void CMemo::requestSteps(int first, int count) const
{
    CCommandSender().Send(TO_MAINFRAME, AC_EVENT, address, SeqObjectRequest, static_cast<u16>(count),
                          static_cast<u16>(first));
}

void CMemo::setStep(CVideoObjectMsg& msg, const Keyword&)
{
    TSequenceObjectTriggerCmdName step;
    u8 operation = 0, clipboard = 0;
    Fields data(msg.data, "ParseSeqObjMsg", this);
    if (!takeStep(data, operation, clipboard, step)) {
        SYSTEM_ERROR("memo - parse seq obj msg error\n");
        CErrorBox::GetInstance()->WriteToLogFile("parser error in parse sequence object message...\n");
        return msg.refuse();
    }
    TMemoState& state = record<TMemoState>();
    if (step.seqObjIndex == state.seqObjectIndex)
        std::memcpy(state.currentSeqObject, &step, sizeof state.currentSeqObject);
    if (operation >= INSERT_STEP && operation <= CHANGE_STEP_VALUE)
        requestSteps(0, MOST_STEPS - 1);
    const std::size_t index = step.seqObjIndex;
    if (index >= MOST_STEPS)
        return;
    if (step.seqObjType == END_STEP || index >= steps.size())
        steps.resize(index + 1);
    steps[index] = step;
}

void CMemo::setSpace(CVideoObjectMsg& msg, const Keyword&)
{
    Fields data(msg.data, "ParseSpaceMsg", this);
    Stored<u32> total, used;
    if (!data.take("totalBytes", total) || !data.take("usedBytes", used)) {
        SYSTEM_ERROR("memo - parse space msg error\n");
        CErrorBox::GetInstance()->WriteToLogFile("memo - parse space msg error\n");
        return msg.refuse();
    }
    record<TMemoState>().space[0] = total;
    record<TMemoState>().space[1] = used;
}

// --- the list of registers -----------------------------------------------------------------------------------------

void CMemo::fetchList() const
{
    constexpr int REPEATS = 9, PAUSE_TICKS = 600;
    static constexpr char LIST[] = "reglst.bin", FUNCTION[] = "GetFileFromMf";
    const std::string mainframe = dotted(CIPAddress::GetInstance()->MyMFAddress());
    traceFrom(3, "%s open %s\n", FUNCTION, LIST);
    io::Descriptor file(io::open(LIST, O_WRONLY | O_CREAT | O_TRUNC));
    if (file < 0)
        return traceFrom(1, "\nOpen %s fails.\n", LIST);
    traceFrom(3, "%s TFTP RRQ %s from %s\n", FUNCTION, LIST, mainframe.c_str());
    if (appTFTPCopy(mainframe.c_str(), LIST, "get", file, REPEATS, PAUSE_TICKS) == OK)
        return traceFrom(3, "'%s' loaded successful\n", LIST);
    traceFrom(1, "\n\rThe tftp readrequest for %s fails.\n", LIST);
    io::ioctl(file, FIODISCARD);
}

// The mainframe has a new one. The names are read again when it is there. One that is announced while another comes is
// fetched after it: all memories share the list.
void CMemo::fetchRegisters(CVideoObjectMsg& msg, const Keyword&)
{
    constexpr int PRIORITY = 145, STACK = 5000;
    static constexpr char TASK[] = "tRegListGet";
    static bool isAnnounced = false;
    if (msg.argumentClass != AC_ANSWER || registers.empty())
        return msg.refuse();
    isAnnounced = true;
    if (taskNameToId(TASK) != ERROR)
        return msg.refuse();
    const int task = taskSpawnJob(TASK, PRIORITY, STACK, [this] {
        while (std::exchange(isAnnounced, false)) {
            fetchList();
            const ModelLock model;
            markToShow(Dir);
        }
    });
    if (task == ERROR) {
        io::printf("\n\tRegListGet - taskspawn failed\n\r");
        msg.refuse();
    }
}

// One register, as it is now.
void CMemo::setRegister(CVideoObjectMsg& msg, const Keyword&)
{
    if (msg.argumentClass != AC_ANSWER)
        return msg.refuse();
    Fields data(msg.data, "ParseDirectoryMsg", this);
    u8 index = 0, type = 0;
    std::string_view shortName, name, longName, text;
    Stored<u32> size;
    if (!data.take("regIndex", index) || index >= registers.size() || !data.take("regType", type) ||
        !data.takeText("pShortName", shortName) || !data.takeText("pNormName", name) ||
        !data.takeText("pLongName", longName) || !data.takeText("pText", text) || !data.take("size", size)) {
        SYSTEM_ERROR("memo - parse directory msg error\n");
        CErrorBox::GetInstance()->WriteToLogFile("parser error in parse directory message...\n");
        return msg.refuse();
    }
    TRegisterListEntry& entry = registers[index];
    entry.regIndex = index;
    entry.registerType = std::min<u8>(type, ATL_REGISTER);
    entry.deleteProtection = data.takeOptional("deleteProtection") != 0;
    storeTerminated(std::span(entry.shortName).first(5), shortName);
    storeTerminated(std::span(entry.normName).first(9), name);
    storeTerminated(entry.longName, longName);
    storeTerminated(entry.text, text);
    if (index == record<TMemoState>().pgmRegisterIndex) {
        show(PROGRAM);
        if (type == EMPTY_REGISTER && record<TMemoState>().operationMode != EDIT)  // else they are of another one
            steps.clear();
        else
            requestSteps(0, MOST_STEPS - 1);
    }
    if (index == record<TMemoState>().prstRegisterIndex)
        show(PRESET);
}

void CMemo::checkRegisters(CVideoObjectMsg& msg, const Keyword&)
{
    bool isSound = true;
    for (u8 number = 0; auto& entry : registers) {
        if (msg.bfd.andInit)
            entry = {};
        isSound &= entry.regIndex < REGISTERS && entry.registerType <= ATL_REGISTER;
        if (entry.regIndex >= REGISTERS || msg.bfd.andInit)
            entry.regIndex = number;
        ++number;
        if (entry.registerType > ATL_REGISTER)
            entry.registerType = EMPTY_REGISTER;
        for (const std::span<u8> text :
             {std::span<u8>(entry.shortName).first(5), std::span<u8>(entry.normName).first(9),
              std::span<u8>(entry.longName), std::span<u8>(entry.text)})
            isSound &= repairTerminated(text);
    }
    msg.returnValue = checkResult(msg, isSound);
}

// --- for the shell -----------------------------------------------------------------------------------------------

bool CMemo::OnShowState()
{
    const TMemoState& m = record<TMemoState>();
    const auto time = [](const char* name, u32 stored) {
        const auto [hours, minutes, seconds, fields] = std::bit_cast<std::array<u8, 4>>(stored);
        io::printf("\n %s = %02d:%02d:%02d:%02d.%01d", name, hours, minutes, seconds, fields / 2, fields % 2);
    };
    const auto text = [](const char* name, std::span<const u8> field) {
        io::printf(", %s = %.*s", name, static_cast<int>(textIn(field).size()), textIn(field).data());
    };
    printTransport();
    io::printf("\n----------------------------  Memo state --------------------------------------"
               "\n Command Destination CD = %#x, Command Object CO = %#x\n Program = %d, type = %d",
               address.cd, address.co, m.pgmRegisterIndex, m.pgmRegisterType);
    text("name", m.pgmRegisterName);
    io::printf("\n Preset = %d, type = %d", m.prstRegisterIndex, m.prstRegisterType);
    text("name", m.prstRegisterName);
    io::printf("\n operationMode = %d\n bgdXptDisable = %d, keyXptDisable = %d\n relocate = %d, from = %d, to = %d"
               "\n currentFields = %d\n tBarPosition = %#x, tBarDirection = %d, playDirection = %d, reverse = %d, "
               "flipFlop = %d, stopNextKFrame = %d",
               m.operationMode, m.bgdXptDisable, m.keyXptDisable, m.relocate, m.relocation[0], m.relocation[1],
               m.currentFields + 0, m.tBarPosition + 0, m.tBarDirection, m.playDirection, m.reverse, m.flipFlop,
               m.stopNextKFrame);
    io::printf("\n waitStatus = %d, waitForWhat = %d, waitGpi = %#x, autoTime = %d, countdown = %d\n trajectory = %d, "
               "tension = %d, bias = %d, continuity = %d, weight = %d\n seqObjectIndex = %d, numSeqObjects = %d"
               "\n totalBytes = %u, usedBytes = %u",
               m.waitStatus, m.waitForWhat, m.waitGpi, m.autoTime + 0, m.countdown + 0, m.trajectory, m.tension + 0,
               m.bias + 0, m.continuity + 0, m.weight + 0, m.seqObjectIndex + 0, m.numSeqObjects + 0, m.space[0] + 0,
               m.space[1] + 0);
    if (PressQEnterToQuit() != 0)
        return true;
    time("wait time", m.waitTime);
    time("cursor time", m.cursorTime);
    time("total time", m.totalTime);
    const auto current = std::bit_cast<TSequenceObject>(m.currentSeqObject);
    io::printf("\n current sequence object: index = %d, type = %d, hold time = %u, duration = %u, loop count = %d, "
               "identity = %#x",
               current.seqObjIndex + 0, current.seqObjType, current.holdTime + 0, current.duration + 0,
               current.loopCount, current.objectIdentity + 0);
    io::printf("\n version = %d, defineMemo groups = %#x, loop = %d, undoEnable = %d, defMemoAutoRecall = %d, "
               "autoRun = %d, effectDissolve = %d",
               m.version, m.defineMemoGroups, m.loop, m.undoEnable, m.defMemoAutoRecall, m.autoRun, m.effectDissolve);
    for (const TMemoState::Names& names : {m.program, m.preset}) {
        io::printf("\n register");
        text("short name", names.shortName);
        text("name", names.name);
        text("text", names.text);
    }
    constexpr int A_PAGE = 22;
    const int count = std::min<int>(m.numDefineMemoObjects, TMemoState::MEMBERS);
    io::printf("\n DefineMemo: numObjects:%d", count);
    for (int i = 0; i < count; ++i) {
        const auto& [object, isIncluded] = m.defineMemo[i];
        io::printf("\n No:%03i CD:%02x CO:%02x INCLUDED:%01i", i, object.cd, object.co, isIncluded);
        if (i % A_PAGE == A_PAGE - 1 && PressQEnterToQuit() != 0)
            return true;
    }
    io::printf("\n End of DefineMemo\n");
    thePanel->printEntry(address);
    constexpr char LINE[] = "-----------------------------------\n";
    io::printf("Sequence Objects:\n%s", LINE);
    for (int i = 0; stepAt(i).seqObjType != NO_STEP; ++i) {
        const auto& step = stepAt(i);
        io::printf("SO %3d idx %3d type %2d ht %3u td %3u lc %3d oid 0x%x\n", i, step.seqObjIndex + 0, step.seqObjType,
                   step.holdTime + 0, step.duration + 0, step.loopCount, step.objectIdentity + 0);
    }
    io::printf("%s", LINE);
    return true;
}
