// The transitions of an M/E. Each of its components stands somewhere on its way in or out, and its amounts alone say
// where: the lamps beside the lever, the next automatic transition and a panel that comes later start from there. On
// this way a component is led by a lever, runs by itself, or stands still; whoever comes takes it over where it is, so
// nothing jumps and nothing is left behind. At the end the background takes over what is on preset, a key goes the
// other way next, and the keys take the order that was prepared.
//
// In the preview the same happens to amounts of its own, and nothing changes on air.

#include "com/model/crossbar.h"
#include "com/model/transition.h"
#include "com/model/wipe.h"
#include "peers/mainframe/behaviour.h"
#include "peers/mainframe/levers.h"
#include "peers/mainframe/whole_objects.h"

#include <optional>

namespace peer {

namespace {

constexpr u8 WHOLE = 0;      // in place of a component: all that are chosen for the next transition
constexpr u8 KEY_ORDER = 0;  // among components: it has no amount, and comes at the end
constexpr int FULL = VC_AMOUNT_MAX;
constexpr TCmdDestObj first{CD_PP, CTransi::INSTANCE}, last{CD_HALF_ME, CTransi::INSTANCE};

// Of a component that moves by itself.
struct Run {
    u8 named;  // in the command that has begun it
    int from, to, frames, passed = 0;
};

struct Moving {
    std::array<std::optional<Run>, VID_COMP_COUNT> runs;
    bool isCounting = false;  // the frames of these
    unsigned begun = 0;       // a bit for each component that a lever or the whole transition has moved last
    int order = 0;            // how far the order of the keys has come
    u32 panel = 0;            // whose lever has moved last
};

class Transition {
public:
    Transition(Mainframe& newMainframe, TCmdDestObj newObject)
        : mainframe(newMainframe),
          object(newObject),
          moving(newMainframe.own<std::array<Moving, CD_HALF_ME + 1>>()[newObject.cd])
    {
    }

    void cut(u8 named);
    void begin(u8 named);
    void stop();
    void moveLever(u32 panel, int position);
    bool switchPreview(bool isOn);  // false: it can't be now
    void settle();

    // What follows from the amounts. Answers whether some had to be corrected.
    bool follow();

private:
    const TTransi& state() const { return mainframe.unit(object).record<TTransi>(); }
    TTransi& state() { return mainframe.unit(object).record<TTransi>(); }
    int limit() const { return state().limitOn != 0 && state().limit > 0 ? int{state().limit} : FULL; }
    unsigned componentsOf(u8 named) const
    {
        return named != WHOLE ? 1u << named : state().nTB | unsigned{state().keyPriorityActive != 0} << KEY_ORDER;
    }

    // Fade to black has no preview of its own.
    bool isPreview(u8 component = VC_BGND) const { return state().transitionPvw != 0 && component != VC_FTB; }
    auto& amounts(u8 component)
    {
        return isPreview(component) ? state().videoComponentPrev : state().videoComponentAmount;
    }
    auto& directions(u8 component) { return isPreview(component) ? state().transPrevDir : state().transitionDirection; }

    int progress(u8 component);
    int progress();  // of the transition
    unsigned underWay();
    void tell(u8 kw, u8 component, Stored<s16> value) const;
    void show(u8 component, int amount);
    void place(u8 component, int progress);
    void arrive(u8 component);
    void takeOver();
    void exchangeOrders();
    void turnWipesRound(unsigned components);

    void countFrame();
    void halt(u8 component);
    void tellCountdown(u8 named);

    void settle(Lever& lever);

    Mainframe& mainframe;
    const TCmdDestObj object;
    Moving& moving;
};

template <class Function>
void forEach(unsigned components, Function function)
{
    for (u8 component = KEY_ORDER; component < VID_COMP_COUNT; ++component)
        if ((components >> component & 1) != 0 && component != VC_BGND_PST)
            function(component);
}

// --- where a component stands ----------------------------------------------------------------------------------------

// The two of the background as they are told at a place of their way. Added, the preset is there in full before the
// other one goes.
struct Background {
    int leaving, coming;

    static Background at(int progress, bool isAdded)
    {
        if (!isAdded)
            return {FULL - progress, progress};
        return {std::min(2 * (FULL - progress), FULL), std::min(2 * progress, FULL)};
    }
    int progress() const { return leaving + coming == FULL ? coming : coming < FULL ? coming / 2 : FULL - leaving / 2; }
};

int Transition::progress(u8 component)
{
    if (component == KEY_ORDER)
        return moving.order;
    const auto& amount = amounts(component);
    const bool isComing = directions(component)[component] == FADE_IN;
    if (component != VC_BGND)
        return isComing ? int{amount[component]} : FULL - amount[component];
    return isComing ? Background{amount[VC_BGND_PST], amount[VC_BGND]}.progress()
                    : Background{amount[VC_BGND], amount[VC_BGND_PST]}.progress();
}

// What changes next, and what the last transition has left half way.
unsigned Transition::underWay()
{
    unsigned all = componentsOf(WHOLE);
    forEach(moving.begun, [&](u8 component) { all |= unsigned{progress(component) != 0} << component; });
    return all;
}

int Transition::progress()
{
    int found = 0;
    for (const unsigned components : {componentsOf(WHOLE), moving.begun})
        forEach(components, [&](u8 component) { found = found != 0 ? found : progress(component); });
    return found;
}

void Transition::tell(u8 kw, u8 component, Stored<s16> value) const
{
    std::array<u8, sizeof component + sizeof value> bytes;
    Writer data(bytes);
    data.put(component);
    data.put(value);
    mainframe.tell(object, kw, data.written());
}

void Transition::show(u8 component, int amount)
{
    const Stored<s16> shown = static_cast<s16>(amount);
    if (std::exchange(amounts(component)[component], shown) == shown)
        return;
    if (component == VC_FTB)
        state().videoComponentPrev[component] = shown;
    tell(isPreview(component) ? CTransi::SetPrev : CTransi::VCAmount, component, shown);
}

void Transition::place(u8 component, int progress)
{
    const bool isComing = directions(component)[component] == FADE_IN;
    if (component == KEY_ORDER) {
        moving.order = progress;
    } else if (component == VC_BGND) {
        const bool isAdded = state().type[VC_BGND] == T_ADD;
        const auto [leaving, coming] = Background::at(progress, isAdded);
        show(isComing ? VC_BGND_PST : VC_BGND, leaving);
        show(isComing ? VC_BGND : VC_BGND_PST, coming);
        show(VC_ADD_RATIO, isAdded ? progress : 0);
    } else {
        show(component, isComing ? progress : FULL - progress);
    }
}

// What is there goes next, and comes back after that.
void Transition::arrive(u8 component)
{
    if (component == KEY_ORDER)
        return exchangeOrders();
    if (component == VC_BGND && !isPreview())
        return takeOver();
    place(component, FULL);
    u8& direction = directions(component)[component];
    const u8 next = direction == FADE_IN ? FADE_OUT : FADE_IN;
    if (!isPreview(component))
        return mainframe.set(object, CTransi::TransDir, component, next);
    if (component == VC_BGND)
        directions(component)[VC_BGND_PST] = direction;
    direction = next;
}

void Transition::takeOver()
{
    const TCmdDestObj crossbar{object.cd, CCrossbar::INSTANCE};
    const TCrossbar before = mainframe.unit(crossbar).record<TCrossbar>();
    mainframe.set(crossbar, CCrossbar::SetProgram, before.preset);
    mainframe.set(crossbar, CCrossbar::SetPreset, before.program);
    place(VC_BGND, 0);
}

void Transition::exchangeOrders()
{
    moving.order = 0;
    const TTransi before = state();
    for (u8 key = 0; !isPreview() && key < std::size(before.keyPriority); ++key) {
        mainframe.set(object, CTransi::KeyPriority, key, before.keyPriorityPrev[key]);
        mainframe.set(object, CTransi::KeyPreviewPriority, key, before.keyPriority[key]);
    }
}

// The next wipe may go the other way: those of a Norvex mainframe have one direction for all.
void Transition::turnWipesRound(unsigned components)
{
    if (object.cd == CD_HALF_ME || isPreview())
        return;
    const TTransi before = state();
    unsigned wipes = 0;
    forEach(components & ~(1u << KEY_ORDER), [&](u8 component) { wipes |= 1u << before.type[component]; });
    for (const u8 type : {T_WIPE_1, T_WIPE_2}) {
        const TCmdDestObj generator{object.cd, static_cast<u8>(FIRST_WIPE + type - T_WIPE_1)};
        const bool isUsed = (wipes >> type & 1) != 0;
        if (const TWipe& wipe = mainframe.unit(generator).record<TWipe>(); isUsed && wipe.normalRev != 0)
            mainframe.set(generator, CWipe::Reverse, u8{wipe.reverse == 0});
    }
    if ((wipes & (1u << T_WIPE_1 | 1u << T_WIPE_2)) != 0 && before.colorFlipFlop != 0)
        mainframe.set(object, CTransi::ColorDirection, u8{before.colorDirection == 0});
}

// --- what moves by itself --------------------------------------------------------------------------------------------

void Transition::cut(u8 named)
{
    forEach(componentsOf(named), [&](u8 component) {
        halt(component);
        arrive(component);
    });
}

void Transition::halt(u8 component)
{
    if (const auto run = std::exchange(moving.runs[component], {}); run.has_value())
        tellCountdown(run->named);
}

// What runs already goes on to its end. What stands half way goes on from there; with a limit the whole goes up to it,
// and from there back.
void Transition::begin(u8 named)
{
    const int itsLimit = named == WHOLE ? limit() : FULL;
    unsigned components = componentsOf(named);
    bool isBelow = false;
    forEach(components, [&](u8 component) {
        if (moving.runs[component].has_value())
            components &= ~(1u << component);
        else
            isBelow |= progress(component) < itsLimit;
    });
    forEach(components, [&](u8 component) {
        const int from = progress(component), to = isBelow ? itsLimit : 0;
        const s64 frames = s64{state().autoTime[named]} * std::abs(to - from) / FULL;
        moving.runs[component] = {named, from, to, static_cast<int>(frames)};
    });
    moving.begun = named == WHOLE ? moving.begun | components : moving.begun & ~components;
    if (!std::exchange(moving.isCounting, true))
        countFrame();
}

void Transition::countFrame()
{
    constexpr int TICKS = 8;
    unsigned arrived = 0;
    std::array<bool, VID_COMP_COUNT> isNamed{};
    for (u8 component = 0; component < VID_COMP_COUNT; ++component) {
        std::optional<Run>& run = moving.runs[component];
        if (!run.has_value())
            continue;
        const auto [named, from, to, frames, passed] = *run;
        const bool isOver = passed >= frames;
        const int progress = isOver ? to : from + static_cast<int>(s64{to - from} * passed / frames);
        isNamed[named] = true;
        ++run->passed;
        if (isOver)
            run.reset();
        if (isOver && progress == FULL) {
            arrived |= 1u << component;
            arrive(component);
        } else {
            place(component, progress);
        }
    }
    turnWipesRound(arrived);
    for (u8 named = 0; named < VID_COMP_COUNT; ++named)
        if (isNamed[named])
            tellCountdown(named);
    moving.isCounting = std::ranges::any_of(moving.runs, [](auto& run) { return run.has_value(); });
    if (moving.isCounting)
        mainframe.after(TICKS,
                        [&mainframe = mainframe, object = object] { Transition(mainframe, object).countFrame(); });
}

void Transition::tellCountdown(u8 named)
{
    int left = 0;
    for (const std::optional<Run>& run : moving.runs)
        if (run.has_value() && run->named == named)
            left = std::max(left, run->frames - std::max(run->passed - 1, 0));
    const Stored<s16> shown = static_cast<s16>(left);
    if (std::exchange(state().countdown[named], shown) != shown)
        tell(CTransi::Countdown, named, shown);
}

void Transition::stop()
{
    moving.runs = {};
    for (u8 named = WHOLE; named < VID_COMP_COUNT; ++named)
        tellCountdown(named);
}

// What was under way when another state came has ended.
void Transition::settle()
{
    stop();
    moving.begun = 0;
    moving.order = 0;
}

// --- the lever -------------------------------------------------------------------------------------------------------

// With a limit the transition goes no further, and comes back with the lever. What is beyond it only comes back.
void Transition::moveLever(u32 panel, int position)
{
    moving.panel = panel;
    Lever& lever = leverOf(mainframe, panel, object);
    settle(lever);
    const unsigned components = underWay();
    int reached = 0;  // by the component that is nearest to it
    forEach(components, [&](u8 component) {
        const int its = progress(component);
        if (Lever::distance(position, its) < Lever::distance(position, reached))
            reached = its;
    });
    const Lever::Way way = lever.move(position, reached);
    unsigned arrived = 0;
    forEach(components, [&](u8 component) {
        const int before = progress(component), most = std::max(limit(), before);
        const Lever::Way itsWay{std::min(way.from, most), std::min(way.to, most)};
        if (!itsWay.passes(before))
            return;
        moving.begun |= 1u << component;
        halt(component);
        if (itsWay.to < FULL)
            return place(component, itsWay.to);
        arrived |= 1u << component;
        arrive(component);
    });
    turnWipesRound(arrived);
    settle(lever);
}

// At an end it begins anew, unless it still leads something: at a limit that is further back.
void Transition::settle(Lever& lever)
{
    bool isLeading = false;
    forEach(underWay(), [&](u8 component) {
        const int its = progress(component);
        isLeading |= its != 0 && (lever.way() == its || (lever.way() > its && its >= limit()));
    });
    if (!isLeading)
        lever.beginHere();
}

// --- the preview -----------------------------------------------------------------------------------------------------

// It begins with what is on air, between two transitions, and has no layers. Where it ends, nothing on air follows a
// lever that is half way.
bool Transition::switchPreview(bool isOn)
{
    constexpr unsigned WITH_PREVIEW = 0xFFFF & ~(1u << VC_FTB);
    bool isUnderWay = progress(VC_BGND) != 0;
    forEach(WITH_PREVIEW, [&](u8 component) { isUnderWay |= moving.runs[component].has_value(); });
    if (isOn && (state().layered != 0 || isUnderWay))
        return false;
    forEach(WITH_PREVIEW, [this](u8 component) { halt(component); });
    moving.begun = 0;
    moving.order = 0;
    if (isOn) {
        std::ranges::copy(state().transitionDirection, state().transPrevDir);
        std::ranges::copy(state().videoComponentAmount, state().videoComponentPrev);
        mainframe.tell(object, CTransi::SetPrev);
    }
    return true;
}

// --- what follows from the amounts -----------------------------------------------------------------------------------

bool Transition::follow()
{
    // A recall, another type of transition or a coupled M/E may have brought amounts that don't belong together.
    const auto before = std::to_array(state().videoComponentAmount);
    place(VC_BGND, progress(VC_BGND));
    const bool isCorrected = !std::ranges::equal(before, state().videoComponentAmount);

    unsigned visible = 0;
    for (int component = VC_BGND; component < VID_COMP_COUNT; ++component)
        visible |= static_cast<unsigned>(state().videoComponentAmount[component] > 0) << component;
    if (mainframe.unit(object).value(CTransi::VisibleComponente) != visible)
        mainframe.set(object, CTransi::VisibleComponente, static_cast<u16>(visible));

    // The lamps beside the lever fill from its end to the other one.
    const Stored<s16> shown = static_cast<s16>(progress());
    if (std::exchange(state().transition, shown) != shown)
        mainframe.tell(object, CTransi::Transition);

    // The direction may exchange the rows of buses on panels, so it changes only when a lever has reached an end. Where
    // one stands that hasn't moved yet isn't known.
    Lever& lever = leverOf(mainframe, moving.panel, object);
    settle(lever);
    if (lever.isAtEnd() && mainframe.unit(object).value(CTransi::FaderDirection) != lever.goesUp())
        mainframe.set(object, CTransi::FaderDirection, u8{lever.goesUp()});
    return isCorrected;
}

bool followAll(Mainframe& mainframe)
{
    bool hasChanged = false;
    for (u8 me = CD_PP; me <= CD_HALF_ME; ++me)
        hasChanged |= Transition(mainframe, {me, CTransi::INSTANCE}).follow();
    return hasChanged;
}
const Beginning beginning([](Mainframe& mainframe) { followAll(mainframe); });
const Follower follower(followAll);

// Files bring panels the amounts, but no preview and no countdown.
const Greeting greeting([](const Mainframe& mainframe) {
    for (u8 me = CD_PP; me <= CD_HALF_ME; ++me)
        for (const u8 kw : {CTransi::VCAmount, CTransi::SetPrev, CTransi::TransPVW, CTransi::Countdown})
            mainframe.tell({me, CTransi::INSTANCE}, kw);
});

// --- commands --------------------------------------------------------------------------------------------------------

u8 componentOf(const CVideoObjectMsg& msg)
{
    return msg.data.empty() || msg.data[0] >= VID_COMP_COUNT ? WHOLE : msg.data[0];
}

bool cut(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    Transition(mainframe, msg.destination).cut(componentOf(msg));
    return true;
}

bool startAuto(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    Transition(mainframe, msg.destination).begin(componentOf(msg));
    return true;
}

bool stopAll(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    Transition(mainframe, msg.destination).stop();
    return true;
}

bool moveLever(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    mainframe.carryOut(msg);
    const Number position = mainframe.unit(msg.destination).value(msg.kw);
    Transition(mainframe, msg.destination).moveLever(msg.sender, static_cast<int>(position));
    return true;
}

bool switchPreview(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    const bool wasOn = mainframe.unit(msg.destination).value(msg.kw) != 0;
    const bool isOn = msg.isStep() ? !wasOn : !msg.data.empty() && msg.data[0] != 0;
    return isOn != wasOn && !Transition(mainframe, msg.destination).switchPreview(isOn) && keepOld(mainframe, msg);
}

constexpr Behaviour rows[] = {
    {first, last, CTransi::Cut, cut},
    {first, last, CTransi::StartAuto, startAuto},
    {first, last, CTransi::AllStop, stopAll},
    {first, last, CTransi::Fader, moveLever},
    {first, last, CTransi::TransPVW, switchPreview},
};
const Behaviours transitions(rows);

}  // namespace

void settleTransition(Mainframe& mainframe, TCmdDestObj object)
{
    if (object.cd <= CD_HALF_ME && object.co == CTransi::INSTANCE)
        Transition(mainframe, object).settle();
}

}  // namespace peer
