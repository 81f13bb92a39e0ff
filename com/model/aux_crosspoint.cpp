/*
 * Handles the messages of an aux bus and keeps its three records sound. Most keywords are plain
 * rows that the table applies by itself. The multiple sources, the permanent input and the
 * coupling have methods in pairs, one that takes a message and one that checks the stored record
 * by the same rule, so a recalled value is held to the limits of a sent one. usedBy lies outside
 * the records; CheckStateDataConsistence uses it to undo a coupling.
 */
#include "com/model/aux_crosspoint.h"

#include "com/logs/error_log.h"
#include "com/messages/check_result.h"
#include "platform/io/io.h"
#include "platform/kernel/shell.h"

#include <algorithm>

// SetAux writes source[0], and showOne sets the count to 1, so a plain selection ends one of
// several sources. SetExtAux names no field because its data varies in length; it therefore brings
// its own actuate, check and answer. CoupledTo has a field, but its range is only a placeholder
// for the rule in couple and checkCoupling.
const KeywordTable& CAuxCrosspoint::keywords()
{
    using T = TAuxCrosspoint;
    using A = TAuxBusApplication;
    using E = TAuxEnvironment;
    static constexpr Rule edge = range(-2048, 2047);
    static constexpr u32 coupleModes[] = {0, 1, 2};
    // clang-format off
    static constexpr Keyword rows[] = {
        {SetAux,          AT(T, source[0]),      input(),            0, {.then = call<&CAuxCrosspoint::showOne>}},
        {PermanentInput,  AT(E, permanentInput), input(),            0, {.actuate = call<&CAuxCrosspoint::setPermanentInput>,
                          .check = call<&CAuxCrosspoint::checkPermanentInput>, .alsoMarks = {SetAux}}},
        {OutputRound8,    AT(E, outputRound8),   onOff},
        {CoupledTo,       AT(A, coupled),        range(0, 0),        0, {.actuate = call<&CAuxCrosspoint::couple>,
                          .check = call<&CAuxCrosspoint::checkCoupling>}},
        {CoupleMode,      AT(A, coupleMode),     oneOf(coupleModes)},
        {Bypass,          AT(E, bypass),         onOff},
        {7,               noEffect('O')},
        {SetExtAux,       {.manner = unmarked, .actuate = call<&CAuxCrosspoint::setSources>,
                          .check = call<&CAuxCrosspoint::checkSources>, .answer = call<&CAuxCrosspoint::answerSources>, .letter = 'O'}},
        {AuxBusRange,     {.manner = unmarked, .actuate = call<&CAuxCrosspoint::setUser>}},
        {CorrBrightness,  AT(T, brightness),     edge},
        {CorrContrast,    AT(T, contrast),       edge},
        {CorrSaturation,  AT(T, saturation),     edge},
        {CorrBalance,     AT(T, balance),        edge},
        {CorrOff,         AT(T, colorOff),       onOff},
        {CorrReset,       noEffect('O')},
        {23,              noEffect('A')},
        {24,              noEffect('A')},
        {25,              noEffect('A')},
        {TitleOn,         AT(A, titleOn),        onOff},
        {TitleLeft,       AT(A, titleLeft),      edge},
        {TitleRight,      AT(A, titleRight),     edge},
        {TitleTop,        AT(A, titleTop),       edge},
        {TitleBottom,     AT(A, titleBottom),    edge},
        {CenterCrossOn,   AT(A, centerCrossOn),  onOff},
        {CenterCrossHPos, AT(A, centerCrossHPos), edge},
        {CenterCrossVPos, AT(A, centerCrossVPos), edge},
    };
    // clang-format on
    static constexpr KeywordTable table(records<T, A, E>(), rows, CenterCrossVPos, answered, byRecord);
    return table;
}

// --- sources -----------------------------------------------------------------------------------------------------

// A recalled record may count more than there are.
std::span<const TVideoInputNumber> CAuxCrosspoint::sources() const
{
    const TAuxCrosspoint& bus = record<TAuxCrosspoint>();
    // A count of 200 gives all seven sources and a count of 0 an empty span, so callers can loop
    // over the result without looking at extNum.
    return std::span(bus.source).first(std::min<std::size_t>(bus.extNum, std::size(bus.source)));
}

static constexpr Field sourceAt(std::size_t i)
{
    // A row names one place, so this shifts the one of source[0]. That lies at byte 12 and takes
    // four bytes, so source[2] comes out at 20. The index must stay below seven, which the callers
    // ensure through the count.
    Field field = AT(TAuxCrosspoint, source[0]);
    field.offset += static_cast<u16>(i * field.size);
    return field;
}

void CAuxCrosspoint::setSources(CVideoObjectMsg& msg, const Keyword&)
{
    TAuxCrosspoint& bus = record<TAuxCrosspoint>();
    Reader data(msg.data);
    u8 count = 0;
    // The length is judged before the record changes, so a refused message leaves the old sources.
    // A count of 3 needs 12 more bytes; a count of 0 is valid and leaves the bus without sources.
    if (!data.take(count) || count > std::size(bus.source) || data.rest().size() < count * sizeof *bus.source)
        return msg.refuse();
    bus.extNum = count;
    for (std::size_t i = 0; i < count; ++i)
        apply({SetExtAux, sourceAt(i), input()}, msg, data);
}

void CAuxCrosspoint::checkSources(CVideoObjectMsg& msg, const Keyword&)
{
    TAuxCrosspoint& bus = record<TAuxCrosspoint>();
    // The count comes first, as the loop below would otherwise index past source[6]. With an
    // impossible count only the first source is kept.
    if (bus.extNum > std::size(bus.source))
        bus.extNum = 1;
    msg.returnValue = checkResult(msg);
    // The highest result stands for the whole record, so a later, lower one can't hide it.
    for (std::size_t i = 0; i < bus.extNum; ++i)
        msg.returnValue = std::max(msg.returnValue, check({SetExtAux, sourceAt(i), input()}, msg.bfd.andInit));
}

void CAuxCrosspoint::answerSources(CVideoObjectMsg& msg, const Keyword&)
{
    // There is room for all seven, 29 bytes, but only the written part goes out: two sources make
    // 9. The count is taken from sources() and not from extNum, so it agrees with the numbers that
    // follow, in the form that setSources reads.
    std::array<u8, 1 + sizeof TAuxCrosspoint::source> data;
    Writer writer(data);
    writer.put(static_cast<u8>(sources().size()));
    for (const TVideoInputNumber source : sources())
        writer.put(source);
    answer(msg, writer.written());
}

// --- the input that the installation has set for good --------------------------------------------------------------

static constexpr TVideoInputNumber NO_INPUT{0xFFFFFFFF};

static TVideoInputNumber permanentOrNone(TVideoInputNumber number)
{
    // The list is asked about the full number, before anything is cut off. An extended number
    // stays whole; of a plain one only the input is kept.
    return !input().lists(number.number()) ? NO_INPUT : number.isExtended() ? number : TVideoInputNumber(number.input);
}

// Only the mainframe says so.
void CAuxCrosspoint::setPermanentInput(CVideoObjectMsg& msg, const Keyword&)
{
    TVideoInputNumber sent;
    // Other argument classes, and data too short for a number, are passed over without a refusal.
    if (msg.argumentClass != AC_ANSWER || !Reader(msg.data).take(sent))
        return;
    record<TAuxEnvironment>().permanentInput = permanentOrNone(sent);
}

void CAuxCrosspoint::checkPermanentInput(CVideoObjectMsg& msg, const Keyword&)
{
    TVideoInputNumber& permanent = record<TAuxEnvironment>().permanentInput;
    const TVideoInputNumber kept = permanentOrNone(permanent);
    // This has to be compared before permanent, a reference into the record, is overwritten. A
    // number that was reduced or replaced counts as unsound; with andInit even a sound one gives
    // way to NO_INPUT.
    const bool isSound = kept.number() == permanent.number();
    permanent = msg.bfd.andInit ? NO_INPUT : kept;
    msg.returnValue = checkResult(msg, isSound);
}

// --- coupling ----------------------------------------------------------------------------------------------------

// The buses that another one can follow, by their objects and the keywords that select their sources.
static constexpr struct {
    // Both ends of a range belong to it, and a bus must fit a single row in class, object and
    // keyword together: aux bus 48 with keyword 1 fits, object 49 fits no row. A range of classes
    // takes in whatever lies between its ends, so it depends on their numeric order.
    u8 firstClass, lastClass, first, last, firstKw, lastKw;
} BUSES[] = {
    {CD_PP, CD_PP, 0, 0, 0, 0},  // none
    {CD_PP, CD_HALF_ME, 1, 1, 1, 2},
    {CD_ME1, CD_HALF_ME, 3, 3, 1, 1},
    {CD_PP, CD_HALF_ME, 0x20, 0x23, 2, 3},
    {CD_AUX_BUS, CD_AUX_BUS, 1, 48, 1, 1},
    {CD_DVE, CD_DVE, 0x10, 0x13, 1, 1},
    {CD_VIDEO_STORE, CD_VIDEO_STORE, 1, 3, 1, 1},
};

bool CAuxCrosspoint::canCoupleTo(const TAuxCoupled& coupled) const
{
    const auto isBus = [&coupled](const auto& bus) {
        return coupled.bus.cd >= bus.firstClass && coupled.bus.cd <= bus.lastClass && coupled.bus.co >= bus.first &&
               coupled.bus.co <= bus.last && coupled.keyword >= bus.firstKw && coupled.keyword <= bus.lastKw;
    };
    // A bus can't follow itself. couple and checkCoupling both ask here, so messages and stored
    // records obey one rule.
    return coupled.bus != address && coupled.substTable <= 15 && std::ranges::any_of(BUSES, isBus);
}

void CAuxCrosspoint::couple(CVideoObjectMsg& msg, const Keyword&)
{
    TAuxCoupled coupled{};
    const bool isWhole = Reader(msg.data).take(coupled);
    // The message is read into a local copy and stored in one go, so a refused one leaves the old
    // coupling untouched.
    if (isWhole && canCoupleTo(coupled) && msg.hasValue() && !msg.isStep()) {
        record<TAuxBusApplication>().coupled = coupled;
        traceFrom(1, "CAuxCrosspoint::KwCoupledTo: couple AUX CD:%2x CO:%2x to Bus: CD:%2x CO:%2x KW:%2x S-TAB:%2x\n",
                  address.cd, address.co, coupled.bus.cd, coupled.bus.co, coupled.keyword, coupled.substTable);
        return;
    }
    static constexpr const char* PARTS[] = {"cd", "co", "kw", "substTable"};
    // The length received is also the index of the first byte that is lacking: with two bytes, cd
    // and co, the complaint names kw.
    if (msg.data.size() < std::size(PARTS))
        SYSTEM_ERROR("can't parse TByte %s.", PARTS[msg.data.size()]);
    SYSTEM_ERROR("CAuxCrosspoint::KwCoupledTo - parse msg error\n");
    CErrorBox::GetInstance()->WriteToLogFile("parser error no.: %i in parse CAuxCrosspoint::KwCoupledTo message...\n",
                                             isWhole && coupled.bus == address ? 0 : -1);
    msg.refuse();
}

void CAuxCrosspoint::checkCoupling(CVideoObjectMsg& msg, const Keyword&)
{
    TAuxCoupled& coupled = record<TAuxBusApplication>().coupled;
    const bool isSound = canCoupleTo(coupled);
    // The verdict is taken before this repair, and the repair comes before the second look. So a
    // good bus with substTable 20 keeps its coupling with table 0 but is reported as unsound,
    // while a bus that fits no row loses its coupling.
    if (coupled.substTable > 15)
        coupled.substTable = 0;
    if (!canCoupleTo(coupled) || msg.bfd.andInit)
        coupled = {};
    msg.returnValue = checkResult(msg, isSound);
}

void CAuxCrosspoint::setUser(CVideoObjectMsg& msg, const Keyword&)
{
    Reader data(msg.data);
    data.take(usedBy.cd);
    data.take(usedBy.co);
    data.take(usedBy.keyword);
}

// A bus that feeds another device can't follow a third one.
bool CAuxCrosspoint::CheckStateDataConsistence(bool)
{
    // The coupling is cleared only where the application record is present; the result is true
    // either way.
    if (usedBy.IsValid() && has<TAuxBusApplication>())
        record<TAuxBusApplication>().coupled = {};
    return true;
}

// --- memories ----------------------------------------------------------------------------------------------------

// Memories of the first panels held other values in the few bytes that they had.
static bool isOfFirstPanels(std::span<const u8> stored) { return stored.size() <= 8; }

int CAuxCrosspoint::RecallExtra(std::span<const u8> stored, unsigned modifiers)
{
    constexpr std::array<u8, 8> defaults{};
    // The old bytes are replaced by as many zeros: a memory of 6 bytes is recalled as 6 zeros.
    // Eight defaults are enough, as longer memories pass unchanged.
    return CVideoObject::RecallExtra(isOfFirstPanels(stored) ? std::span(defaults).first(stored.size()) : stored,
                                     modifiers);
}

unsigned CAuxCrosspoint::CheckExtra(std::span<u8> stored, bool andInit)
{
    // A short memory is initialised even if the caller asked only for a check, because its values
    // had another meaning.
    return CVideoObject::CheckExtra(stored, andInit || isOfFirstPanels(stored));
}

// --- for the shell -----------------------------------------------------------------------------------------------

bool CAuxCrosspoint::OnShowState()
{
    const TAuxCrosspoint& bus = record<TAuxCrosspoint>();
    io::printf("\n----- %s STATE ---------------------------------------\nextNum %08x \n", GetName(), bus.extNum);
    for (const TVideoInputNumber source : sources())
        io::printf("\nsource %08x \n", source.number());
    // Adding 0 turns the Stored values into plain ints, which is what %d expects.
    io::printf("\nbusCorr:\n%10s %10s %10s %10s %10s\n%10d %10d %10d %10d %10d", "Brightness", "Contrast", "Saturation",
               "Balance", "ColorOff", bus.brightness + 0, bus.contrast + 0, bus.saturation + 0, bus.balance + 0,
               bus.colorOff);
    const TAuxBusApplication& a = record<TAuxBusApplication>();
    io::printf("\n-----  Application Settings-------------------------"
               "\nCoupled  cd%#02x co%#02x kw%#02x substTable%2d | CoupleMode  %#02x\n",
               a.coupled.bus.cd, a.coupled.bus.co, a.coupled.keyword, a.coupled.substTable, a.coupleMode);
    const TAuxEnvironment& e = record<TAuxEnvironment>();
    io::printf("\n-----  Environment Settings-------------------------\nOutputRound8  %#08x | bypass  %#02x\n"
               "permanentInput: input%#02x cd%#02x co%#02x kw%#02x\n",
               e.outputRound8, e.bypass, e.permanentInput.input, e.permanentInput.me, e.permanentInput.source,
               e.permanentInput.signal);
    // Negative values are cut to four digits: -2048 prints as f800 and not as fffff800.
    const auto hex = [](int value) { return static_cast<unsigned>(value) & 0xFFFF; };
    io::printf("\n-----  internals -----------------------------------"
               "\nUsed by ExtKey/DVE %#x %#x with keyword %#x, dontPassTally=%#x"
               "\ntitle Left=%04x Right=%04x Top=%04x Bottom=%04x\nCentCrHPos=%04x  VPos=%04x statePtr=%p"
               "\nStateIndex=%i\n",
               usedBy.cd, usedBy.co, usedBy.keyword, 0, hex(a.titleLeft), hex(a.titleRight), hex(a.titleTop),
               hex(a.titleBottom), hex(a.centerCrossHPos), hex(a.centerCrossVPos), static_cast<const void*>(&a),
               settingsIndex());
    return true;
}

static void AuxcrspLEDDiag(int)
{
    // A fixed legend: the argument is ignored and no state is read.
    io::printf("\n+TOP LED----------------------+---------------+-----------+-----------+"
               "\n|      | drive |      |       |      | -- X --|           | --- X --- |"
               "\n|      |SetAux |      |       |      |  |  |  |  |  |  |  |  |  |  |  |"
               "\n+-----------------------------+---------------+-----------+-----------+");
}
SHELL_COMMAND(AuxcrspLEDDiag);
