/*
 * Holds the rules for the miscellaneous settings of an M/E, which lie in an operational, an
 * environment and an application record. Most keywords need only their row in the table; outputs,
 * bus events and cascades carry an index before the value and have steps of their own to set and
 * answer them. The environment's fxSend has priority over selectedDve and loopOver, and this is
 * enforced both after a message and after a recall. Setting and checking the outputs share one
 * table of limits, and the cascade methods share placesOf, so that they can't disagree.
 */
#include "com/model/me_settings.h"

#include "com/logs/error_log.h"
#include "com/messages/check_result.h"
#include "com/messages/warning_dialog.h"
#include "com/network/addresses.h"
#include "platform/io/io.h"

#include <algorithm>

// --- rows --------------------------------------------------------------------------------------------------------

const KeywordTable& CMeMisc::keywords()
{
    using T = TMeMisc;
    using A = TMeMiscApplication;
    using E = TMeMiscEnvironment;
    // Both lists have gaps, 7 to 15 in loops and 5 to 254 in sections, so a range wouldn't do.
    static constexpr u32 loops[] = {0, 1, 2, 3, 4, 5, 6, 16}, sections[] = {0, 1, 2, 3, 4, 255};
    // ReEntryFeed and OperationMode have two rows each, the first of them marked PP, which is what
    // variant() gives for the address CD_PP. There OperationMode is held to 1, elsewhere to 0.
    static constexpr Step block = call<&CMeMisc::blockByFxSend>, setEvent = call<&CMeMisc::setBusEvent>;
    // clang-format off
    static constexpr Keyword rows[] = {
        {ReplaceAsync,        AT(T, replaceAsync),        onOff,                0, {stays}},
        {ReEntryFeed,         AT(A, reEntryFeed),         range(0, 4),          1, {.on = PP}},
        {ReEntryFeed,         AT(A, reEntryFeed),         range(0, 4)},
        {VIntervalBlack,      AT(T, vIntervalBlack),      onOff,                0, {stays}},
        {OutputRound8PGM,     AT(E, round8PGM),           onOff},
        {OutputRound8PST,     AT(E, round8PST),           onOff},
        {LookAheadPVW,        AT(A, lookAheadPreview),    range(0, 2),          1},
        {FxSend,              AT(E, fxSend),              range(0, 3)},
        {AuxPvwBus,           AT(T, myAuxPvwBus),         range(0, 48),         0, {stays}},
        {AuxPvwMode,          AT(T, autoAuxPvw),          onOff,                0, {stays}},
        {FieldDominance,      AT(T, fieldDominance),      range(0, 2),          0, {stays}},
        {OperationMode,       AT(A, operationMode),       range(1, 1),          1, {silent, PP}},
        {OperationMode,       AT(A, operationMode),       range(0, 0),          0, {silent}},
        {Clean2Out,           AT(A, clean2Out),           range(0, 4)},
        {DefaultPreview,      AT(A, defaultPreview),      range(0, 1, wraps)},
        {PermDSK_PVW,         AT(T, permDSK_PVW),         range(0, 15),         0, {stays}},
        {PGM_Connector,       AT(E, PGM_Connector),       range(0, 1)},
        {SelectedDve,         AT(T, selectedDve),         range(0, 6),          0, {.then = block}},
        {LoopOver,            AT(T, loopOver),            oneOf(loops),         0, {.manner = silent, .then = block}},
        {AttachedGPOEnable,   AT(T, attachedGPOEnable),   onOff},
        {KeyDrop,             AT(A, keyDrop),             range(0, 127, wraps)},
        {BlackPstAbort,       AT(A, blackPstAbort),       onOff},
        {TransitionAbort,     AT(A, transitionAbort),     onOff},
        {FtbCancel,           AT(A, ftbCancel),           onOff},
        {Format16To9,         AT(T, format16To9),         onOff},
        {MeCoupleTo,          AT(A, meCoupleTo),          oneOf(sections),      255, {unmarked}},
        {MeCoupleSubstPgmPst, AT(A, meCoupleSubstPgmPst), range(0, 15)},
        {MeCoupleSubstKey,    AT(A, meCoupleSubstKey),    range(0, 15)},
        {MeCoupleKeyEnable,   AT(T, meCoupleKeyEnable),   onOff,                0, {unmarked}},
        {MeCoupleTransEnable, AT(T, meCoupleTransEnable), onOff,                0, {unmarked}},
        {SelectedDveControl,  AT(T, deviceControl),       range(0, 2),          0, {.then = block}},
        {SetMeOutputConfig,   {.actuate = call<&CMeMisc::setOutput>, .check = call<&CMeMisc::checkOutputs>, .answer = call<&CMeMisc::answerOutputs>,
                              .at = AT(A, out)}},
        {DvxChannelAvailable, AT(T, dvxArchi),            range(0, 15),         15},
        {AutoTransitionAbort, AT(A, autoAbort),           onOff},
        {DskOptionEnable,     AT(T, dskOptionEnable),     onOff, 0, {.letter = 'A'}},
        {EnableBusEvent,      AT(A, enableBusEvent),      range(0, 63),         0, {.actuate = setEvent, .answer = bitByBit<6>}},
        {EnableCutBusEvent,   AT(A, enableCutBusEvent),   range(0, 63),         0, {.actuate = setEvent, .answer = bitByBit<6>}},
        {FlexiKeyAssignment,  {.actuate = call<&CMeMisc::setCascade>, .check = call<&CMeMisc::checkCascades>, .answer = call<&CMeMisc::answerCascades>,
                              .at = AT(A, cascadeConfig)}},
        {PvwAssignment,       AT(A, pvwAssignment),       range(0, 3, wraps),   {0, 1}},
    };
    // clang-format on
    static constexpr KeywordTable table(records<T, A, E>(), rows, PvwAssignment, usual, byRecord,
                                        {Refusal::inLog, "illegal keyword"});
    // The table is static and shared by all CMeMisc objects, so a row can name fields and methods
    // but never the data of one object.
    return table;
}

// --- effects -----------------------------------------------------------------------------------------------------

static constexpr u32 TRACE_EFFECTS = 0x8000;

// An M/E that sends to an effect can't use one itself.
void CMeMisc::blockByFxSend(CVideoObjectMsg&, const Keyword& row)
{
    // With fxSend at 0 nothing is blocked, and the value just stored stays.
    if (record<TMeMiscEnvironment>().fxSend == 0)
        return;
    TMeMisc& settings = record<TMeMisc>();
    // Only LoopOver clears loopOver. The other rows that lead here, SelectedDve and
    // SelectedDveControl, clear selectedDve. With fxSend at 2, a message that sets loopOver to 5
    // ends with loopOver at 0 and selectedDve untouched.
    const bool isLoop = row.kw == LoopOver;
    (isLoop ? settings.loopOver : settings.selectedDve) = 0;
    if (tracesFlood(TRACE_EFFECTS, 1))
        DebugPrint("\nCMeMisc :: %s : blocked by ptEnvMeMisc->fxSend!\n", isLoop ? "KwLoopOver" : "KwSelectedDve");
    // The record is already corrected when the dialog comes up, so the setting doesn't depend on
    // how the dialog ends.
    CWarningDialog dialog;
    dialog.New(1, "WARNING!", isLoop ? "Loop-Selection" : "DVE-Selection", "is blocked by FX-Send option");
    dialog.Execute(CIPAddress::GetInstance()->MyAddress());
}

// Returns true if nothing had to be changed and false if the two selections were cleared. The
// argument has no influence.
bool CMeMisc::CheckStateDataConsistence(bool)
{
    TMeMisc& settings = record<TMeMisc>();
    // The two selections are joined with a bitwise or, which is 0 only if both are 0. With fxSend
    // at 1, selectedDve at 0 and loopOver at 3 the result is 3, so both are cleared.
    const bool isSound = record<TMeMiscEnvironment>().fxSend == 0 || (settings.selectedDve | settings.loopOver) == 0;
    if (isSound)
        return true;
    // Has to come before the clearing, since the name in the trace is picked from the old values.
    // If both were set, only selectedDve is named.
    if (tracesFlood(TRACE_EFFECTS, 1))
        DebugPrint("\n CMeMisc :: CheckStateDataConsistence: ptMeMisc->%s is deselected in ME %d \n",
                   settings.selectedDve != 0 ? "selectedDve" : "loopOver", address.cd);
    settings.selectedDve = settings.loopOver = 0;
    return false;
}

// Returns the count of the base class; neither the restored fields nor the consistency check
// changes it.
int CMeMisc::RecallExtra(std::span<const u8> stored, unsigned modifiers)
{
    TMeMisc& settings = record<TMeMisc>();
    // Copied before the base class runs, because the recall may overwrite the record they are in.
    const auto blackHd = settings.vIntervalBlackHd, blackHd2 = settings.vIntervalBlackHd2;
    const int count = CVideoObject::RecallExtra(stored, modifiers);
    // Only a recall from a file may change the two HD blanking fields. After any other recall they
    // get back the values they had before.
    if ((modifiers & FROM_FILE) == 0) {
        settings.vIntervalBlackHd = blackHd;
        settings.vIntervalBlackHd2 = blackHd2;
    }
    // The recalled selections may not fit the fxSend that is in force now, so they are checked
    // once the record is complete.
    CheckStateDataConsistence(false);
    return count;
}

// --- outputs, events and cascades ----------------------------------------------------------------------------------

// What the nine outputs of the M/E carry. The first two can't be chosen, the third is corrected without a word.
static constexpr u8 FIRST_FREE = 3;
// The index is the number of the output. Each start value must lie within its own limits, or
// checkOutputs would put in a value that its next run finds wrong again.
static constexpr struct {
    u8 lowest, highest, start;
} OUTPUTS[] = {{0, 0, 0},   {2, 2, 2},  {5, 22, 9}, {0, 24, 0}, {0, 24, 0},
               {0, 24, 24}, {0, 24, 0}, {0, 24, 0}, {0, 24, 23}};
// setOutput tests the output number against this table and then uses it on the record. With a
// longer table it would write past the field, with a shorter one some outputs could never be set
// or checked.
static_assert(std::size(OUTPUTS) == sizeof TMeMiscApplication::out);

// The message holds the number of the output and then its value.
void CMeMisc::setOutput(CVideoObjectMsg& msg, const Keyword&)
{
    Reader data(msg.data);
    u8 output = 0;
    // The rest is tested before anything is taken from it, so the value read further down is
    // really there. Output numbers from 9 on are refused.
    if (!data.take(output) || output >= std::size(OUTPUTS) || data.rest().empty() || !msg.hasValue())
        return msg.refuse();
    const auto& [lowest, highest, start] = OUTPUTS[output];
    u8& now = record<TMeMiscApplication>().out[output];
    const auto sent = data.take<u8>();
    // The same byte is signed in a step and unsigned otherwise: 0xFF is -1 as a step and 255 as a
    // value. The first three outputs don't go through the rule; they take the byte if it is within
    // the limits and otherwise keep what they have.
    if (output >= FIRST_FREE)
        now = static_cast<u8>(
            range(lowest, highest, wraps)
                .applied(now, msg.isStep() ? Number{static_cast<s8>(sent)} : Number{sent}, msg.isStep(), sizeof now));
    else if (sent >= lowest && sent <= highest)
        now = sent;
}

// Repairs the outputs as well as checking them. With andInit each one is set to its start value,
// whether it was sound or not.
void CMeMisc::checkOutputs(CVideoObjectMsg& msg, const Keyword&)
{
    msg.returnValue = checkResult(msg);
    for (std::size_t i = 0; i < std::size(OUTPUTS); ++i) {
        u8& now = record<TMeMiscApplication>().out[i];
        const bool isSound = now >= OUTPUTS[i].lowest && now <= OUTPUTS[i].highest;
        if (isSound && !msg.bfd.andInit)
            continue;
        now = OUTPUTS[i].start;
        // Only a repair of output 3 or higher, outside an initialization, is reported. An out[5]
        // of 30 becomes 24 and gives CHK_NOK; an out[2] of 3 becomes 9 and leaves the result
        // alone.
        if (!msg.bfd.andInit && i >= FIRST_FREE)
            msg.returnValue = CHK_NOK;
    }
}

void CMeMisc::answerOutputs(CVideoObjectMsg& msg, const Keyword&)
{
    // Sends one answer per output, in the layout that setOutput reads. With the start values the
    // first three are {0, 0}, {1, 2} and {2, 9}.
    for (u8 output = 0; const u8 carried : record<TMeMiscApplication>().out)
        answer(msg, std::array<u8, 2>{output++, carried});
}

// One of the six events of a bus.
void CMeMisc::setBusEvent(CVideoObjectMsg& msg, const Keyword& row)
{
    Reader data(msg.data);
    u8 event = 0, on = 0;
    // The limit of 5 keeps the shifted bit within the 0 to 63 that the rows allow. A message that
    // is too short or names another event is dropped without a refusal.
    if (!data.take(event) || !data.take(on) || event > 5)
        return;
    // Only the bit of this event changes. With 17 stored, switching event 2 on gives 17 | 4 = 21,
    // and switching it off again gives 17. The field comes from the row, so the same code serves
    // EnableBusEvent and EnableCutBusEvent.
    const Number bit = 1 << event, now = value(row.field);
    store(row.field, 0, on != 0 ? now | bit : now & ~bit);
}

// A cascade has six places.
static constexpr Keyword placesOf(u8 cascade)
{
    Field field = AT(TMeMiscApplication, cascadeConfig[0]);
    // The order matters: the offset moves on by the field's own count, the full width of a cascade
    // in the record, and only then is the count set to the six places in use.
    field.offset += static_cast<u16>(cascade * field.count);
    field.count = 6;
    return {CMeMisc::FlexiKeyAssignment, field, onOff, 1};
}

// The message holds the cascade, the place and then the value, which apply takes from where the
// reader stands.
void CMeMisc::setCascade(CVideoObjectMsg& msg, const Keyword&)
{
    Reader data(msg.data);
    u8 cascade = 0, place = 0;
    if (!data.take(cascade) || !data.take(place) || cascade >= std::size(TMeMiscApplication{}.cascadeConfig))
        return msg.refuse();
    // A place from 6 on is passed over in silence, whereas a wrong cascade is refused above.
    if (place < placesOf(cascade).field.count)
        apply(placesOf(cascade), msg, data, place);
}

void CMeMisc::checkCascades(CVideoObjectMsg& msg, const Keyword&)
{
    msg.returnValue = CHK_OK;
    // The highest result wins, which relies on CHK_OK being the lowest of the codes. The loop goes
    // on after a bad cascade, so each of them gets its check.
    for (u8 cascade = 0; cascade < std::size(TMeMiscApplication{}.cascadeConfig); ++cascade)
        msg.returnValue = std::max(msg.returnValue, check(placesOf(cascade), msg.bfd.andInit));
}

void CMeMisc::answerCascades(CVideoObjectMsg& msg, const Keyword&)
{
    // One answer for each place, in the layout that setCascade reads: the second place of the
    // third cascade, if on, is {2, 1, 1}.
    for (u8 cascade = 0; cascade < std::size(TMeMiscApplication{}.cascadeConfig); ++cascade)
        for (u8 place = 0; place < placesOf(cascade).field.count; ++place)
            answer(msg, std::array<u8, 3>{cascade, place, static_cast<u8>(value(placesOf(cascade).field, place))});
}

// --- for the shell -----------------------------------------------------------------------------------------------

bool CMeMisc::OnShowState()
{
    const TMeMisc& m = record<TMeMisc>();
    const TMeMiscEnvironment& e = record<TMeMiscEnvironment>();
    const TMeMiscApplication& a = record<TMeMiscApplication>();
    // The addresses are cast to const void*, the only kind of pointer that %p is meant for.
    io::printf("\n----------------- MeMisc state ----------------------\n name = '%s', this = %p"
               "\n----------------- Operational -----------------------\n ptMeMisc = %p"
               "\n selectedDve = %#x, loopOver = %#x, attachedGPOEnable = %#x\n permDSK_PVW = %#x",
               GetName(), static_cast<const void*>(this), static_cast<const void*>(&m), m.selectedDve, m.loopOver,
               m.attachedGPOEnable, m.permDSK_PVW);
    // The two HD fields are Stored values; adding 0 makes them plain integers for printf.
    io::printf("\n replaceAsync = %#x, vIntervalBlack = %#x, vIntervalBlackHd = 0x%08x, vIntervalBlackHd2 = 0x%08x "
               "myAuxPvwBus = %#x\n autoAuxPvw = %#x, fieldDominance= %#x dvxArchi = %#x, format16To9 = %#x",
               m.replaceAsync, m.vIntervalBlack, m.vIntervalBlackHd + 0, m.vIntervalBlackHd2 + 0, m.myAuxPvwBus,
               m.autoAuxPvw, m.fieldDominance, m.dvxArchi, m.format16To9);
    io::printf("\n----------------- Environment -----------------------\n ptEnvMeMisc = %p"
               "\n round8PGM = %#x, round8PST = %#x\n fxSend = %#x, PGM_Connector = %#x\n",
               static_cast<const void*>(&e), e.round8PGM, e.round8PST, e.fxSend, e.PGM_Connector);
    // dskOptionEnable is listed among the application's values but read from the operational
    // record.
    io::printf("\n----------------- Application -----------------------\n ptAppMeMisc = %p"
               "\n reEntryFeed = %#x, lookAheadPreview = %#x, operationMode = %#x"
               "\n clean2Out = %#x, defaultPreview = %#x"
               "\n keyDrop = %#x, blackPstAbort = %#x, transitionAbort = %#x, ftbCancel = %#x, autoAbort = %#x, "
               "dskOptionEnable = %#x, enableBusEvent = %#x, enableCutBusEvent = %#x"
               "\n halfMeCoupleMode = %#x, halfMeCoupledTo = %#x",
               static_cast<const void*>(&a), a.reEntryFeed, a.lookAheadPreview, a.operationMode, a.clean2Out,
               a.defaultPreview, a.keyDrop, a.blackPstAbort, a.transitionAbort, a.ftbCancel, a.autoAbort,
               m.dskOptionEnable, a.enableBusEvent, a.enableCutBusEvent, a.halfMeCoupleMode, a.halfMeCoupledTo);
    // The first value brings the heading with it, the others only a comma.
    for (std::size_t i = 0; i < std::size(a.out); ++i)
        io::printf(i == 0 ? "\n out = %x" : ", %x", a.out[i]);
    // The cascades are shown as A to D, while messages and answers number them from 0.
    for (int cascade = 0; cascade < 4; ++cascade) {
        io::printf("\n FlexiKey Cascade %c = ", 'A' + cascade);
        for (int place = 0; place < 6; ++place)
            io::printf("%x, ", a.cascadeConfig[cascade][place]);
    }
    io::printf("\n pvwAssignment (PvwA) %x, (PvwB) %x\n", a.pvwAssignment[0], a.pvwAssignment[1]);
    return true;
}
