/*
 * Holds the state of an M/E's transition: which components change next, how far each has come, in
 * which direction, and in what order the keys lie. The keyword table ties each message to a field
 * and a rule; where a value affects others, a method steps in to change it, to check it, or to
 * follow it up once it is stored. Those methods keep the dependent fields in agreement, such as
 * the background with its preset, or the preview of fade to black with its amount. Most values
 * live in the TTransi record, while the lever is a member of the object, set from the record by
 * Init.
 */
#include "com/model/transition.h"

#include "com/core/panel.h"
#include "com/logs/error_log.h"
#include "com/network/addresses.h"

#include <algorithm>

// --- rows --------------------------------------------------------------------------------------------------------

static void traceSender(const CMessageTarget& transition, const char* step, u32 sender)
{
    // The addresses are turned into text only when these steps are being traced.
    if (transition.traces(CObject::TRACE_STEPS))
        DebugPrint("%s : sender=%s myself=%s\n", step, dotted(sender).c_str(),
                   dotted(CIPAddress::GetInstance()->MyAddress()).c_str());
}

// The mainframe cuts.
static void traceCut(CMessageTarget& transition, CVideoObjectMsg& msg, const Keyword&)
{
    traceSender(transition, "CTransi::KwCut()", msg.sender);
}

// Layered, NonLayeredKey3 and VirtualSetMode have two rows each. The row marked with PP admits a
// single value, 0, 1 and 0 in that order, while the other lets the value be switched.
const KeywordTable& CTransi::keywords()
{
    using T = TTransi;
    using L = TLever;
    // Rules with wraps are kept apart from those without: hue uses turning and the wash offset
    // uses around, though both span -2048 to 2047.
    static constexpr Rule amount = range(0, VC_AMOUNT_MAX), level = range(0, 4095), around = range(-2048, 2047),
                          turning = range(-2048, 2047, wraps), order = range(0, 3, wraps);
    // For values that aren't one unbroken range; a new choice has to be added here before its row
    // accepts it.
    static constexpr u32 vias[] = {0, 240, 254, 253}, functions[] = {0, 1, 2, 3, 4, 5, 6}, either[] = {0, 1},
                         patterns[] = {5, 6, 16, 17}, washLimits[] = {0, 1, 2, 3}, washFloats[] = {0, 3, 5, 6, 16, 17},
                         borderSources[] = {0, 1, 2};
    static constexpr int HALF_SECOND = 100;  // in ticks
    // Used as the check of TransPVW and PVWMode, which go back to their start values at any check,
    // not just at an initialisation.
    static constexpr Step reset = call<&CTransi::resetAndMark>;
    static constexpr Special never{.on = PP}, quiet{.manner = unmarked, .letter = '-'};
    // clang-format off
    static constexpr Keyword rows[] = {
        {Layered,             AT(T, layered),              range(0, 0),             0, {.on = PP, .alsoMarks = {NextTransBits}}},
        {Layered,             AT(T, layered),              onOff,                   0, {.then = call<&CTransi::endLayers>,
                              .alsoMarks = {NextTransBits}}},
        {NextTrans,           {.manner = unmarked, .actuate = call<&CTransi::setNextBit>,
                              .alsoMarks = {NextTransBits, TransitionType}}},
        {NextTransBits,       {.actuate = call<&CTransi::setNextBits>, .check = call<&CTransi::checkNextBits>,
                              .answer = call<&CTransi::answerNextBits>, .alsoMarks = {TransitionType}, .at = AT(T, nTB)}},
        {TransitionType,      AT(T, type),                 range(0, T_DVE, wraps),  T_MIX, {.check = call<&CTransi::checkTypes>,
                              .then = call<&CTransi::settleTypes>}},
        {Cut,                 {.manner = unmarked, .actuate = traceCut}},
        {TransMethod,         AT(T, method),               range(0, 4, wraps)},
        {VFadeVia,            AT(T, vFadeVia),             oneOf(vias)},
        {TransCurve,          AT(T, curve),                range(0, 4, wraps)},
        {AutoTime,            AT(T, autoTime),             range(0, 9999),          HALF_SECOND},
        {Fader,               AT(L, position),             amount,                  0, {.actuate = call<&CTransi::moveLever>,
                              .alsoMarks = {Transition, VCAmount}, .letter = 'O'}},
        {FaderDirection,      AT(L, direction),            onOff,                   1, {.letter = 'O'}},
        {Transition,          AT(T, transition),           amount,                  0, {.alsoMarks = {VCAmount}}},
        {VCAmount,            AT(T, videoComponentAmount), amount,                  0, {.manner = unmarked,
                              .check = call<&CTransi::checkAmounts>}},
        {TransDir,            AT(T, transitionDirection),  onOff,                   FADE_IN, {
                              .check = call<&CTransi::checkDirections>, .then = call<&CTransi::followFadeToBlack>}},
        {TransPVW,            AT(T, transitionPvw),        onOff,                   0, {.manner = resets, .check = reset,
                              .alsoMarks = {NextTransBits, VCAmount}}},
        {LayerPriority,       AT(T, layerPriority),        order,                   {0, 1}},
        {KeyPriority,         AT(T, keyPriority),          order,                   {0, 1}},
        {Limit,               AT(T, limit),                amount,                  VC_AMOUNT_MAX, {.then = call<&CTransi::openLimit>}},
        {LimitOn,             AT(T, limitOn),              onOff},
        {FaderActive,         AT(T, faderActive),          onOff,                   1},
        {PVWMode,             AT(T, thePvwMode),           range(0, 20, wraps),     1, {.manner = resets | stays, .check = reset}},
        {Countdown,           AT(T, countdown),            range(-999, 9999),       0, {resets}},
        {Extra,               AT(T, extra),                range(0, 0),             0, {unmarked}},
        {Loop,                AT(T, loop),                 onOff},
        {LoopedComp,          AT(T, loopedComp),           range(0, 6, wraps)},
        {CompMiscFunc,        AT(T, miscFct),              oneOf(functions, wraps), 0, {.manner = resets,
                              .actuate = call<&CTransi::setMiscFunction>}},
        {BgndDveDefault,      AT(T, bgndDveDefault),       oneOf(either, wraps)},
        {SetLimit,            {.actuate = call<&CTransi::setLimit>, .alsoMarks = {Limit}}},
        {SetPrev,             AT(T, videoComponentPrev),   amount,                  0, {.manner = unmarked, .check = unchecked, .letter = '-'}},
        {CompMiscFuncExt,     {.manner = unmarked, .actuate = call<&CTransi::setMiscFunctions>,
                              .answer = call<&CTransi::answerMiscFunctions>}},
        {NonLayeredKey3,      AT(T, nonLayeredKey3),       range(1, 1),             1, never},
        {NonLayeredKey3,      AT(T, nonLayeredKey3),       onOff,                   1, {.then = call<&CTransi::orderKeys>}},
        {PanelSwitchPgmPst,   {.manner = unmarked, .actuate = call<&CTransi::swapBuses>}},
        {VirtualSetMode,      AT(T, virtSetMode),          range(0, 0),             0, never},
        {VirtualSetMode,      AT(T, virtSetMode),          onOff},
        {CombinedFxComponent, AT(T, FxComponenten),        onOff,                   0, {.manner = resets, .actuate = takesAll}},
        {KeyPriorityActive,   AT(T, keyPriorityActive),    onOff},
        {Key4NonReturn,       AT(T, key4NonReturn),        onOff,                   1, quiet},
        {KeyPreviewPriority,  AT(T, keyPriorityPrev),      order,                   {0, 1}},
        {VisibleComponente,   AT(L, visibleComponents),    range(0, 0xFFFF),        0, {.manner = unmarked, .check = unchecked}},
        {EnableNorvexPolymix, AT(T, enablePolymix),        onOff,                   0, {unmarked}},

        {ColorBorderWidth,     AT(T, colorBorderWidth),     level,                0,  quiet},
        {ColorBorderOn,        AT(T, colorBorderOn),        onOff,                0,  quiet},
        {ColorSymmetrie,       AT(T, colorSymmetrie),       around,               0,  quiet},
        {ColorDirection,       AT(T, colorDirection),       oneOf(either),        0,  quiet},
        {ColorFlipFlop,        AT(T, colorFlipFlop),        onOff,                0,  quiet},
        {ColorPatternSource,   AT(T, colorPatternSource),   oneOf(patterns),      16, quiet},
        {ColorPatternSoftness, AT(T, colorPatternSoftness), level,                0,  quiet},
        {ColorBorderSoftnessOn, AT(T, colorBorderSoftnessOn), onOff,              0,  quiet},
        {ColorWashLimitOn,     AT(T, colorWashLimitOn),     oneOf(washLimits),    2,  quiet},
        {ColorWashFloat,       AT(T, colorWashFloat),       oneOf(washFloats),    0,  quiet},
        {ColorWashSoftness,    AT(T, colorWashSoftness),    level,                0,  quiet},
        {ColorWashPosition,    AT(T, colorWashPosition),    around,               0,  quiet},
        {ColorWashOffset,      AT(T, colorWashOffset),      around,               0,  quiet},
        {ColorBorder1Hue,      AT(T, colorBorder1Hue),      turning,              0,  quiet},
        {ColorBorder1Chroma,   AT(T, colorBorder1Chroma),   level,                0,  quiet},
        {ColorBorder1Lum,      AT(T, colorBorder1Lum),      level,                0,  quiet},
        {ColorBorder2Hue,      AT(T, colorBorder2Hue),      turning,              0,  quiet},
        {ColorBorder2Chroma,   AT(T, colorBorder2Chroma),   level,                0,  quiet},
        {ColorBorder2Lum,      AT(T, colorBorder2Lum),      level,                0,  quiet},
        {ColorBorder1Source,   AT(T, colorBorder1Source),   oneOf(borderSources), 0,  quiet},
        {ColorBorder2Source,   AT(T, colorBorder2Source),   oneOf(borderSources), 0,  quiet},
    };
    // clang-format on
    static constexpr KeywordTable table(records<T, L>(), rows, ColorBorder2Source, usual, byRecord,
                                        {Refusal::inLog, "Keyword not supported"});
    return table;
}

// The rows of the fader and its direction point into TLever, whose state is own; this gives them
// the object's member as their memory.
CTransi::CTransi() : CVideoObject(keywords()) { bind(State::own, {reinterpret_cast<u8*>(&lever), sizeof lever}); }

bool CTransi::Init(TCmdDestObj newAddress)
{
    // The base class comes first, because the lines below work on the record and take the lever's
    // position from it.
    const bool result = CVideoObject::Init(newAddress);
    TTransi& state = record<TTransi>();
    // What is only of passing meaning doesn't outlive a start, whatever the record held.
    state.volatileWord = 0;
    state.pgmPstSwapped = 0;
    lever.position = state.transition;
    // At 0 the lever can only move up, so the direction is 1; at any other position it starts as
    // 0.
    lever.direction = lever.position == 0;
    return result;
}

// --- layers and priorities ---------------------------------------------------------------------------------------

// A transition preview has no layers.
void CTransi::endLayers(CVideoObjectMsg&, const Keyword&)
{
    // Runs after the new value is stored, so switching layers on during a transition preview is
    // undone at once.
    if (record<TTransi>().transitionPvw != 0)
        record<TTransi>().layered = 0;
}

// When key 3 becomes the mask bus, the keys before and after it close up.
void CTransi::orderKeys(CVideoObjectMsg&, const Keyword&)
{
    TTransi& state = record<TTransi>();
    auto& order = state.keyPriority;
    // Key 3, number 2 in the order, still counts as a key, so the order stands.
    if (state.nonLayeredKey3 != 0)
        return;
    // Key 3 lies first, so the order of the two behind it is not looked at: 2, 0, 1, 3 becomes 1,
    // 0, 2, 3. In the next case 0, 2, 1, 3 and 1, 2, 0, 3 both become 0, 1, 2, 3. Orders that
    // begin otherwise, such as 1, 0 or 3, are left alone.
    if (order[0] == 2)
        std::ranges::copy(std::array<u8, 4>{1, 0, 2, 3}, order);
    else if (order[0] == 0 || (order[0] == 1 && order[1] == 2))
        std::ranges::copy(std::array<u8, 4>{0, 1, 2, 3}, order);
    else
        return;
    // The message was about another keyword, so the change of the key order has to be reported
    // separately.
    feedbackBits.Set(KeyPriority);
}

// --- the next transition -----------------------------------------------------------------------------------------

// Without layers the background always changes together with its preset.
void CTransi::selectNext(unsigned bits, bool withPreset)
{
    constexpr unsigned BGND = 1 << VC_BGND, BGND_PST = 1 << VC_BGND_PST;
    TTransi& state = record<TTransi>();
    // The preset bit follows the background bit both ways: it is added with it and taken away with
    // it. With layers, or for a change that doesn't concern the background, the bits stay as they
    // were given.
    if (withPreset && state.layered == 0)
        bits = (bits & BGND) != 0 ? bits | BGND_PST : bits & ~BGND_PST;
    // The additional ratio is not a component that can be chosen for the next transition, so its
    // bit is dropped whatever the caller passes.
    state.nTB = static_cast<u16>(bits & ~(1u << VC_ADD_RATIO));
}

void CTransi::setNextBit(CVideoObjectMsg& msg, const Keyword&)
{
    Reader data(msg.data);
    u8 component = 0, on = 0;
    // The component comes first, then its new value; both bytes must be there, even for a step.
    if (!data.take(component) || !data.take(on))
        return msg.refuse();
    // This has to precede the shift below, which needs a component within the range of the bits.
    if (component >= VID_COMP_COUNT)
        return refuseIndex(msg, component, VID_COMP_COUNT);
    // Accepted without effect rather than refused.
    if (component == VC_ADD_RATIO || !msg.hasValue())
        return;
    // The preset has no switch of its own here: a message for it changes the background bit, and
    // selectNext then brings the preset along when there are no layers.
    if (component == VC_BGND_PST)
        component = VC_BGND;
    const unsigned bits = record<TTransi>().nTB, bit = 1u << component;
    // A step inverts the present bit. Otherwise just the lowest bit of the value counts, so 2
    // means off and 3 means on.
    const bool isNext = msg.isStep() ? (bits & bit) == 0 : (on & 1) != 0;
    selectNext(isNext ? bits | bit : bits & ~bit, component == VC_BGND);
}

void CTransi::setNextBits(CVideoObjectMsg& msg, const Keyword&)
{
    Reader data(msg.data);
    Stored<u16> bits;
    u8 isKeyPriorityActive = 0;
    if (!data.take(bits))
        return msg.refuse();
    // Without a usable value the present bits go through selectNext once more, which still brings
    // the preset into line with the background.
    selectNext(msg.hasValue() && !msg.isStep() ? bits : record<TTransi>().nTB, true);
    // The third byte is optional; a message of two bytes leaves the key priority's flag as it is.
    if (data.take(isKeyPriorityActive))
        record<TTransi>().keyPriorityActive = isKeyPriorityActive != 0;
}

void CTransi::answerNextBits(CVideoObjectMsg& msg, const Keyword&)
{
    // Two bytes of bits and one flag, the layout that setNextBits reads.
    std::array<u8, 3> data;
    Writer writer(data);
    writer.put(record<TTransi>().nTB);
    writer.put(record<TTransi>().keyPriorityActive);
    answer(msg, writer.written());
}

void CTransi::checkNextBits(CVideoObjectMsg& msg, const Keyword&)
{
    // Initialising chooses background and preset together, in keeping with selectNext. A plain
    // check leaves the bits alone.
    if (msg.bfd.andInit)
        record<TTransi>().nTB = 1 << VC_BGND | 1 << VC_BGND_PST;
}

// Only the background and the M/E's own keyers know more than a mix. False: another one had to be corrected.
bool CTransi::mixTheRest()
{
    bool isSound = true;
    // Relies on the order of the components: those from VC_FTB on are the ones that can't do more
    // than a mix.
    for (int component = VC_FTB; component < VID_COMP_COUNT; ++component)
        if (u8& type = record<TTransi>().type[component]; type != T_MIX) {
            // Traced before the correction, while the wrong type is still there to be named.
            traceFrom(1, "\n CTransi::KwTransitionType: CHECK:vc=%x is MIX-only and had type=%x in ME %d \n", component,
                      type, address.cd);
            type = T_MIX;
            isSound = false;
        }
    return isSound;
}

void CTransi::checkTypes(CVideoObjectMsg& msg, const Keyword& row)
{
    // The row's rule admits any type up to T_DVE for all components, so a type can pass here and
    // still be wrong for its component.
    msg.returnValue = check(row, msg.bfd.andInit);
    // A correction outweighs a good result of the row's own check.
    if (!mixTheRest())
        msg.returnValue = CHK_NOK;
}

// --- the lever, amounts and directions -----------------------------------------------------------------------------

// A panel's first position after the start may be a little off an end, and tells where the lever comes from.
void CTransi::moveLever(CVideoObjectMsg& msg, const Keyword& row)
{
    constexpr int NEAR = 255;
    Reader data(msg.data);
    Stored<s16> position;
    // The position is read with a reader of its own, so that data still stands at the beginning
    // when apply takes over. That is the way for a known lever, for the mainframe and for a
    // message too short to hold a position.
    if (isLeverKnown || msg.bfd.inMainframe || !Reader(msg.data).take(position))
        return apply(row, msg, data);
    // The lever is taken to come from the nearer end: 1 in the lower half, as Init sets it for
    // position 0. With a limit on, the position says nothing about the end it came from, so the
    // direction stays.
    if (record<TTransi>().limitOn == 0)
        lever.direction = position <= VC_AMOUNT_MAX / 2;
    // Snaps to the ends: 255 becomes 0, 256 stays, and VC_AMOUNT_MAX - 255 becomes VC_AMOUNT_MAX.
    // Values beyond the ends land on them too, so the result stays in range though the row's rule
    // isn't applied. Adding 0 turns the stored number into a plain one, which gives the choices a
    // common type.
    lever.position = static_cast<s16>(position >= VC_AMOUNT_MAX - NEAR ? VC_AMOUNT_MAX
                                      : position <= NEAR               ? 0
                                                                       : position + 0);
}

void CTransi::checkAmounts(CVideoObjectMsg& msg, const Keyword& row)
{
    TTransi& state = record<TTransi>();
    msg.returnValue = check(row, msg.bfd.andInit);
    // What follows sets start values, so a plain check must not reach it.
    if (!msg.bfd.andInit)
        return;
    // The row starts all amounts at 0, so this must come after its check: the background begins
    // fully visible.
    state.videoComponentAmount[VC_BGND] = VC_AMOUNT_MAX;
    state.videoComponentPrev[VC_FTB] = state.videoComponentAmount[VC_FTB];
}

// Fade to black has no preview of its own.
void CTransi::followFadeToBlack(CVideoObjectMsg& msg, const Keyword&)
{
    // The message begins with the component; for the others, preview and program go their own
    // ways.
    if (msg.data[0] != VC_FTB)
        return;
    TTransi& state = record<TTransi>();
    state.transPrevDir[VC_FTB] = state.transitionDirection[VC_FTB];
    // The amount is brought along with the direction, so that the preview doesn't run the new
    // direction from an old position.
    state.videoComponentPrev[VC_FTB] = state.videoComponentAmount[VC_FTB];
}

void CTransi::checkDirections(CVideoObjectMsg& msg, const Keyword& row)
{
    TTransi& state = record<TTransi>();
    msg.returnValue = check(row, msg.bfd.andInit);
    if (!msg.bfd.andInit)
        return;
    // The row starts all directions as FADE_IN. The background has just been given its full amount
    // by checkAmounts, so its next way is out.
    state.transitionDirection[VC_BGND] = FADE_OUT;
    state.transPrevDir[VC_FTB] = state.transitionDirection[VC_FTB];
}

bool CTransi::isVisible(int component) const
{
    const TTransi& state = record<TTransi>();
    // During a transition preview the preview's amounts decide. The component is used as an index
    // unchecked, so it has to be below VID_COMP_COUNT.
    return (state.transitionPvw != 0 ? state.videoComponentPrev : state.videoComponentAmount)[component] > 0;
}

// Key 3 serves as the mask bus only when there are no layers and it isn't in use as a key.
bool CTransi::MaskBusActive() const { return record<TTransi>().layered == 0 && record<TTransi>().nonLayeredKey3 == 0; }

// --- limit and functions -----------------------------------------------------------------------------------------

// A limit at the end is none.
void CTransi::openLimit(CVideoObjectMsg& msg, const Keyword&)
{
    // Steps are exempt, so that stepping up to the end doesn't throw the limit back to 0.
    if (!msg.isStep() && record<TTransi>().limit == VC_AMOUNT_MAX)
        record<TTransi>().limit = 0;
}

void CTransi::setLimit(CVideoObjectMsg&, const Keyword&)
{
    TTransi& state = record<TTransi>();
    // Takes the present position as the limit. At the end it stores 0, as openLimit does for a
    // value that is sent.
    state.limit = state.transition == VC_AMOUNT_MAX ? s16{0} : s16{state.transition};
}

// Both can't be the same.
void CTransi::setMiscFunction(CVideoObjectMsg& msg, const Keyword& row)
{
    auto& functions = record<TTransi>().miscFct;
    // Copied before apply writes to the record, since whether the two collide shows only
    // afterwards, when a step or a wrap has been worked out.
    const std::array before{functions[0], functions[1]};
    Reader data(msg.data);
    u8 slot = 0;
    if (!data.take(slot))
        return msg.refuse();
    // Checked here so that a wrong slot gets this class's entry in the log and apply gets a valid
    // one.
    if (slot >= before.size())
        return refuseIndex(msg, slot, static_cast<int>(before.size()));
    apply(row, msg, data, slot);
    // Two slots without a function may both hold 0. With 1 and 2 set, sending 1 for the second
    // slot gives 1 and 1, which is put back to 1 and 2 and refused.
    if (functions[0] == 0 || functions[0] != functions[1])
        return;
    std::ranges::copy(before, functions);
    msg.refuse();
}

// For each of the two: the function and its parameters.
void CTransi::setMiscFunctions(CVideoObjectMsg& msg, const Keyword&)
{
    using T = TTransi;
    // Wider than the list in the table: the extended message also admits 10 to 15.
    static constexpr u32 values[] = {0, 1, 2, 3, 4, 5, 6, 10, 11, 12, 13, 14, 15};
    static constexpr Rule rule = oneOf(values, wraps);
    static constexpr Keyword parts[] = {
        {0, AT(T, miscFct), rule}, {0, AT(T, miscFctExt), rule}, {0, AT(T, miscFctExt2), rule}};
    // One reader serves all the calls of apply, so the data must come in the order of the loops:
    // everything for the first slot, then everything for the second.
    Reader data(msg.data);
    for (int slot = 0; slot < 2; ++slot)
        for (const Keyword& part : parts) {
            // Each field covers both slots, so half its count belongs to one. For miscFct that is
            // 1, and the second slot has index 1 * 1 + 0 = 1.
            const int count = part.field.count / 2;
            for (int i = 0; i < count; ++i)
                apply(part, msg, data, slot * count + i);
        }
}

void CTransi::answerMiscFunctions(CVideoObjectMsg& msg, const Keyword&)
{
    const TTransi& state = record<TTransi>();
    std::array<u8, 12> data;
    Writer writer(data);
    // The same order as in setMiscFunctions, so an answer can be sent back as a setting.
    for (int slot = 0; slot < 2; ++slot) {
        writer.put(state.miscFct[slot]);
        writer.putBytes(state.miscFctExt[slot]);
        writer.putBytes(state.miscFctExt2[slot]);
    }
    answer(msg, writer.written());
}

void CTransi::refuseIndex(CVideoObjectMsg& msg, int index, int count) const
{
    // SetPrev is refused in the manner of the base class and raises an assertion as well; other
    // keywords get a system error and a line in the log file that names the object and the index.
    if (msg.kw == SetPrev) {
        CVideoObject::refuseIndex(msg, index, count);
        asserted(false, "(index>=0) && (index <VID_COMP_COUNT)");
        return;
    }
    SYSTEM_ERROR("Index out of range");
    CErrorBox::GetInstance()->WriteToLogFile("\nIndex out of range:CD=0x%x CO=0x%x KW=0x%x index=0x%x\n", address.cd,
                                             address.co, msg.kw, static_cast<unsigned>(index));
    msg.refuse();
}

// Only on the panel whose cut has done it: its rows may go on showing what they showed.
void CTransi::swapBuses(CVideoObjectMsg& msg, const Keyword&)
{
    Stored<u32> panel;
    const bool isNamed = Reader(msg.data).take(panel);
    traceSender(*this, "PGM <==> PSTCTransi::KwPanelSwitchPgmPst()", panel);
    // The mainframe and the other panels just trace the message. A message too short to name a
    // panel swaps nothing.
    if (!msg.bfd.inMainframe && isNamed && panel == CIPAddress::GetInstance()->MyAddress())
        thePanel->swapProgramPreset(address.cd);
}

// Whoever shows the value must learn that a check has put it back.
void CTransi::resetAndMark(CVideoObjectMsg& msg, const Keyword& row)
{
    // Passing true makes any check an initialisation: TransPVW goes back to 0 and PVWMode to 1.
    msg.returnValue = check(row, true);
    // Marked whether or not the value has changed.
    feedbackBits.Set(row.kw);
}
