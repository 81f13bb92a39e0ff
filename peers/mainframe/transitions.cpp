// The transitions: cuts, automatic ones and those of the lever. A component is faded in or out in turn; the background
// takes over what is on preset, and the keys the order that comes next. In the preview the same happens to amounts of
// its own, and nothing changes on air.

#include "com/model/crossbar.h"
#include "com/model/transition.h"
#include "com/model/wipe.h"
#include "peers/mainframe/behaviour.h"
#include "peers/mainframe/levers.h"
#include "peers/mainframe/mainframe.h"
#include "peers/mainframe/whole_objects.h"

#include <algorithm>
#include <optional>
#include <utility>

namespace peer {

namespace {

constexpr u8 WHOLE = 0;            // in place of a component: all that are chosen for the next transition
constexpr unsigned KEY_ORDER = 1;  // in place of a component's bit
constexpr TCmdDestObj first{CD_PP, CTransi::INSTANCE}, last{CD_HALF_ME, CTransi::INSTANCE};

struct Lever {
    bool hasMoved = false;
    int position = 0, end = 0;  // where it stands, and the end from which it works
    int progress = 0;           // how far the transition has come by it
    int way() const { return std::abs(position - end); }
    bool isAtEnd() const { return position == 0 || position == VC_AMOUNT_MAX; }
};
using Levers = std::array<Lever, CD_HALF_ME + 1>;  // of a panel, by M/E

// What moves on each mainframe, by M/E.
struct Moving {
    std::array<unsigned, CD_HALF_ME + 1> components{};                    // a bit for each that runs by itself
    std::array<std::array<int, VID_COMP_COUNT>, CD_HALF_ME + 1> count{};  // of the runs that each has begun
    std::array<u32, CD_HALF_ME + 1> panel{};                              // whose lever has moved last
};

// One transition of an M/E.
class Transition {
public:
    Transition(Mainframe& newMainframe, TCmdDestObj newObject) : mainframe(newMainframe), object(newObject) {}

    const TTransi& state() const { return mainframe.unit(object).record<TTransi>(); }
    unsigned& running() const { return mainframe.own<Moving>().components[object.cd]; }
    int& runsOf(u8 named) const { return mainframe.own<Moving>().count[object.cd][named]; }
    int limit() const { return state().limitOn != 0 && state().limit > 0 ? int{state().limit} : VC_AMOUNT_MAX; }

    unsigned componentsOf(u8 named) const
    {
        return named != WHOLE ? 1u << named : state().nTB | (state().keyPriorityActive != 0 ? KEY_ORDER : 0u);
    }

    // That of the first of them.
    int progress(unsigned components) const
    {
        std::optional<int> found;
        forEach(components, [&](u8 component) {
            const int shown = amount(shownBy(component));
            found = found.value_or(component == VC_BGND || isFadedIn(component) ? shown : VC_AMOUNT_MAX - shown);
        });
        return found.value_or(0);
    }

    void arrive(unsigned components, int progress)
    {
        if (progress < VC_AMOUNT_MAX)
            return advance(components, progress);
        finish(components);
        if (!isPreview())
            turnWipesRound(components);
    }

    void advance(unsigned components, int progress)
    {
        forEach(components, [&](u8 component) {
            const bool grows = component == VC_BGND || isFadedIn(component);
            setAmount(shownBy(component), grows ? progress : VC_AMOUNT_MAX - progress);
        });
        tellVisible();
    }

    void finish(unsigned components)
    {
        advance(components, VC_AMOUNT_MAX);
        forEach(components, [&](u8 component) {
            if (component == VC_BGND)
                takeOver();
            else
                turnRound(component);
        });
        if ((components & KEY_ORDER) != 0 && !isPreview())
            exchangeOrders();
        tellVisible();
    }

    void count(u8 named, int frames)
    {
        mainframe.set(object, CTransi::Countdown, named, static_cast<s16>(frames));
    }

    int duration(u8 named) const { return state().autoTime[named]; }

    void tellVisible()
    {
        unsigned visible = 0;
        for (int component = VC_BGND; component < VID_COMP_COUNT; ++component)
            visible |= static_cast<unsigned>(state().videoComponentAmount[component] > 0) << component;
        if (mainframe.unit(object).value(CTransi::VisibleComponente) != visible)
            mainframe.set(object, CTransi::VisibleComponente, static_cast<u16>(visible));
    }

    // The lamps beside the lever fill from its end to the other one.
    void tellProgress(int progress)
    {
        const Stored<s16> shown = static_cast<s16>(progress < VC_AMOUNT_MAX ? progress : 0);
        if (state().transition == shown)
            return;
        mainframe.unit(object).record<TTransi>().transition = shown;
        mainframe.tell(object, CTransi::Transition, {reinterpret_cast<const u8*>(&shown), sizeof shown});
    }

    // The one that has moved last.
    Lever& lever() const { return mainframe.own<Levers>(mainframe.own<Moving>().panel[object.cd])[object.cd]; }

    // The direction may exchange the rows of buses on panels, so it changes only when a lever has reached an end. Where one
    // stands that hasn't moved yet isn't known.
    void leaveLever()
    {
        settleLever();
        const bool goesUp = lever().end == 0;
        if (lever().hasMoved && lever().isAtEnd() && mainframe.unit(object).value(CTransi::FaderDirection) != goesUp)
            mainframe.set(object, CTransi::FaderDirection, u8{goesUp});
    }

    // Answers whether the picture follows. What runs by itself, and what another lever or a recall has left half way,
    // is taken over when this lever has come as far: so nothing jumps on air. The same holds where a limit has held it.
    bool takeLever(u32 panel, int position)
    {
        mainframe.own<Moving>().panel[object.cd] = panel;
        Lever& own = lever();
        if (!std::exchange(own.hasMoved, true))
            own.position = own.end = startOfLever(position, state().transition);
        settleLever();
        const int before = own.way();
        own.position = position;
        own.progress = std::min(own.way(), limit());
        const unsigned itsRunning = running() & componentsOf(WHOLE);
        const int reached = itsRunning != 0 ? progress(itsRunning) : int{state().transition};
        return std::min(before, own.way()) <= reached && reached <= std::max(before, own.way());
    }

    // The preview begins with what is on air.
    void beginPreview()
    {
        TTransi& now = mainframe.unit(object).record<TTransi>();
        std::ranges::copy(now.transitionDirection, now.transPrevDir);
        for (u8 component = VC_BGND; component < VID_COMP_COUNT; ++component)
            mainframe.set(object, CTransi::SetPrev, component, s16{now.videoComponentAmount[component]});
    }

private:
    // A lever works from the end where it stands, unless it has brought the transition to its limit there.
    void settleLever()
    {
        Lever& own = lever();
        if (own.isAtEnd() && own.progress != state().transition)
            own = {own.hasMoved, own.position, own.position};
    }

    template <class Function>
    static void forEach(unsigned components, Function function)
    {
        for (u8 component = VC_BGND; component < VID_COMP_COUNT; ++component)
            if ((components >> component & 1) != 0 && component != VC_BGND_PST)
                function(component);
    }

    // Fade to black has no preview of its own.
    bool isPreview(u8 component = VC_BGND) const { return state().transitionPvw != 0 && component != VC_FTB; }
    static u8 shownBy(u8 component) { return component == VC_BGND ? u8{VC_BGND_PST} : component; }
    bool isFadedIn(u8 component) const
    {
        return (isPreview(component) ? state().transPrevDir : state().transitionDirection)[component] == FADE_IN;
    }
    int amount(u8 component) const
    {
        return (isPreview(component) ? state().videoComponentPrev : state().videoComponentAmount)[component];
    }

    void setAmount(u8 component, int newAmount)
    {
        if (amount(component) != newAmount)
            mainframe.set(object, isPreview(component) ? CTransi::SetPrev : CTransi::VCAmount, component,
                          static_cast<s16>(newAmount));
    }

    void turnRound(u8 component)
    {
        const u8 next = isFadedIn(component) ? FADE_OUT : FADE_IN;
        if (isPreview(component))
            mainframe.unit(object).record<TTransi>().transPrevDir[component] = next;
        else
            mainframe.set(object, CTransi::TransDir, component, next);
    }

    void takeOver()
    {
        const TCmdDestObj crossbar{object.cd, CCrossbar::INSTANCE};
        const TCrossbar before = mainframe.unit(crossbar).record<TCrossbar>();
        if (!isPreview()) {
            mainframe.set(crossbar, CCrossbar::SetProgram, before.preset);
            mainframe.set(crossbar, CCrossbar::SetPreset, before.program);
        }
        setAmount(VC_BGND_PST, 0);
    }

    // The next wipe may go the other way: those of a Norvex mainframe have one direction for all.
    void turnWipesRound(unsigned components)
    {
        if (object.cd == CD_HALF_ME)
            return;  // it has none
        const TTransi before = state();
        bool isAny = false;
        forEach(components, [&](u8 component) {
            const u8 type = before.type[component];
            if (type != T_WIPE_1 && type != T_WIPE_2)
                return;
            isAny = true;
            const TCmdDestObj generator{object.cd, static_cast<u8>(FIRST_WIPE + type - T_WIPE_1)};
            if (const TWipe& wipe = mainframe.unit(generator).record<TWipe>(); wipe.normalRev != 0)
                mainframe.set(generator, CWipe::Reverse, u8{wipe.reverse == 0});
        });
        if (isAny && before.colorFlipFlop != 0)
            mainframe.set(object, CTransi::ColorDirection, u8{before.colorDirection == 0});
    }

    void exchangeOrders()
    {
        const TTransi before = state();
        for (u8 key = 0; key < std::size(before.keyPriority); ++key) {
            mainframe.set(object, CTransi::KeyPriority, key, before.keyPriorityPrev[key]);
            mainframe.set(object, CTransi::KeyPreviewPriority, key, before.keyPriority[key]);
        }
    }

    Mainframe& mainframe;
    const TCmdDestObj object;
};

u8 componentOf(const CVideoObjectMsg& msg)
{
    return msg.data.empty() || msg.data[0] >= VID_COMP_COUNT ? WHOLE : msg.data[0];
}

bool cut(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    Transition transition(mainframe, msg.destination);
    const unsigned components = transition.componentsOf(componentOf(msg));
    transition.running() &= ~components;
    transition.finish(components);
    if (componentOf(msg) == WHOLE) {
        transition.tellProgress(0);
        transition.leaveLever();
    }
    return true;
}

// --- automatic ones ------------------------------------------------------------------------------------------------

struct Run {
    u8 named;
    unsigned components;
    int from, to;  // how far the transition is
    int frames;
    int count;
};

// A frame at a time, with what was not cut or stopped meanwhile.
void goOn(Mainframe& mainframe, TCmdDestObj object, Run run, int passed)
{
    constexpr int TICKS_OF_FRAME = 8;
    Transition transition(mainframe, object);
    if (run.count != transition.runsOf(run.named))
        return;  // it was cut, and has begun anew
    run.components &= transition.running();
    if (run.components == 0)
        return transition.count(run.named, 0);
    const bool isOver = passed >= run.frames, isWhole = run.named == WHOLE;
    const int progress = isOver ? run.to : run.from + static_cast<int>(s64{run.to - run.from} * passed / run.frames);
    transition.arrive(run.components, progress);
    transition.count(run.named, run.frames - passed);
    if (isWhole)
        transition.tellProgress(progress);
    if (!isOver)
        return mainframe.after(TICKS_OF_FRAME,
                               [&mainframe, object, run, passed] { goOn(mainframe, object, run, passed + 1); });
    transition.running() &= ~run.components;
    if (isWhole)
        transition.leaveLever();
}

// What stands half way goes on from there. With a limit the whole goes up to it, and from there back.
bool startAuto(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    const Transition transition(mainframe, msg.destination);
    const u8 named = componentOf(msg);
    const unsigned components = transition.componentsOf(named);
    if ((transition.running() & components) != 0)
        return true;
    const int from = transition.progress(components), limit = named == WHOLE ? transition.limit() : VC_AMOUNT_MAX;
    const int to = from < limit ? limit : 0;
    const int frames = static_cast<int>(s64{transition.duration(named)} * std::abs(to - from) / VC_AMOUNT_MAX);
    transition.running() |= components;
    goOn(mainframe, msg.destination, {named, components, from, to, frames, ++transition.runsOf(named)}, 0);
    return true;
}

bool stopAll(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    Transition(mainframe, msg.destination).running() = 0;
    return true;
}

// --- the lever -----------------------------------------------------------------------------------------------------

// It works from either end. With a limit the transition goes no further, and comes back with the lever.
bool moveLever(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    mainframe.carryOut(msg);
    Transition transition(mainframe, msg.destination);
    if (transition.takeLever(msg.sender, static_cast<int>(mainframe.unit(msg.destination).value(msg.kw)))) {
        const unsigned components = transition.componentsOf(WHOLE);
        const int progress = transition.lever().progress;
        transition.running() &= ~components;
        transition.arrive(components, progress);
        transition.tellProgress(progress);
    }
    transition.leaveLever();
    return true;
}

// --- the preview ---------------------------------------------------------------------------------------------------

// It begins between two transitions, and has no layers. Where it ends, nothing on air follows a lever that is half way.
bool switchPreview(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    Transition transition(mainframe, msg.destination);
    const bool wasOn = transition.state().transitionPvw != 0;
    constexpr unsigned BACKGROUND = 1 << VC_BGND;
    if (!wasOn &&
        (transition.state().layered != 0 || transition.running() != 0 || transition.progress(BACKGROUND) != 0))
        return keepOld(mainframe, msg);
    if (!wasOn) {
        transition.beginPreview();
    } else {
        transition.tellProgress(0);
        transition.leaveLever();
    }
    transition.running() &= 1u << VC_FTB;
    return false;
}

// --- the order of keys and layers ----------------------------------------------------------------------------------

// Who takes a new place leaves the others in their order.
template <auto places>
bool moveInOrder(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    const auto placesNow = [&] { return std::to_array(mainframe.unit(msg.destination).record<TTransi>().*places); };
    const auto before = placesNow();
    if (!msg.hasValue() || msg.data.empty() || msg.data[0] >= before.size())
        return false;
    const u8 moved = msg.data[0];
    mainframe.carryOut(msg);
    std::vector<u8> order{0, 1, 2, 3};
    std::ranges::stable_sort(order, {}, [&](u8 each) { return before[each]; });
    std::erase(order, moved);
    order.insert(order.begin() + placesNow()[moved], moved);
    for (u8 place = 0; place < order.size(); ++place)
        if (placesNow()[order[place]] != place)
            mainframe.set(msg.destination, msg.kw, order[place], place);
    return true;
}

// Layers have no DVE. Without them background and preset change together: they have one type, or one of them the DVE
// and the other none.
void settleTypes(Mainframe& mainframe, TCmdDestObj object, u8 changed)
{
    const TTransi& state = mainframe.unit(object).record<TTransi>();
    const auto give = [&](u8 component, u8 type) {
        if (state.type[component] != type)
            mainframe.set(object, CTransi::TransitionType, component, type);
    };
    const bool isPreset = changed == VC_BGND_PST;
    const u8 type = state.type[isPreset ? VC_BGND_PST : VC_BGND], other = isPreset ? VC_BGND : VC_BGND_PST;
    if (state.layered != 0) {
        for (u8 component = WHOLE; component <= VC_KEY_4; ++component)
            if (state.type[component] == T_DVE || (component != WHOLE && state.type[component] == T_UNDEFINED))
                give(component, T_MIX);
    } else if (type != T_UNDEFINED || state.type[other] != T_DVE)
        give(other, type == T_DVE ? u8{T_UNDEFINED} : type);
}

// Layers have no loop either, whichever came first.
bool switchLoop(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    mainframe.carryOut(msg);
    const TTransi& state = mainframe.unit(msg.destination).record<TTransi>();
    if (state.layered != 0 && state.loop != 0)
        mainframe.set(msg.destination, CTransi::Loop, u8{0});
    return true;
}

bool switchLayers(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    switchLoop(mainframe, msg);
    settleTypes(mainframe, msg.destination, VC_BGND);
    return true;
}

// The whole transition gives its type to all that change next, and has theirs when they have the same.
bool setType(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    mainframe.carryOut(msg);
    const TTransi& state = mainframe.unit(msg.destination).record<TTransi>();
    const u8 type = state.type[WHOLE];
    if (componentOf(msg) == WHOLE && type != T_UNDEFINED)
        for (u8 component = VC_BGND; component <= VC_KEY_4; ++component)
            if ((state.nTB >> component & 1) != 0)
                mainframe.set(msg.destination, CTransi::TransitionType, component, type);
    settleTypes(mainframe, msg.destination, componentOf(msg));
    return true;
}

void tellTypeOfNext(Mainframe& mainframe, TCmdDestObj object)
{
    const TTransi& state = mainframe.unit(object).record<TTransi>();
    std::optional<u8> common;
    for (u8 component = VC_BGND; component <= VC_KEY_4; ++component)
        if ((state.nTB >> component & 1) != 0 && state.type[component] != T_UNDEFINED)
            common = !common || *common == state.type[component] ? state.type[component] : u8{T_UNDEFINED};
    if (common && *common != state.type[WHOLE])
        mainframe.set(object, CTransi::TransitionType, WHOLE, *common);
}

// Which components change next, however they were chosen.
bool chooseNext(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    Unit& transition = mainframe.unit(msg.destination);
    transition.take(msg);
    transition.takeNews();
    mainframe.tell(msg.destination, CTransi::NextTransBits);
    tellTypeOfNext(mainframe, msg.destination);
    return true;
}

// A panel names the functions of one of the two miscellaneous elements, and is told those of both.
bool chooseFunctions(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    constexpr std::size_t SLOTS = 6;
    if (msg.data.size() != 1 + SLOTS || msg.data[0] > 1)
        return false;
    Unit& transition = mainframe.unit(msg.destination);
    TTransi& state = transition.record<TTransi>();
    Reader functions(msg.data.subspan(1));
    const u8 changed = msg.data[0];
    state.miscFct[changed] = functions.take<u8>();
    std::ranges::copy(functions.takeBytes(3), state.miscFctExt[changed]);
    std::ranges::copy(functions.takeBytes(2), state.miscFctExt2[changed]);
    mainframe.tell(msg.destination, CTransi::CompMiscFuncExt);
    return true;
}

void showVisible(Mainframe& mainframe)
{
    for (u8 me = CD_PP; me <= CD_HALF_ME; ++me)
        Transition(mainframe, {me, CTransi::INSTANCE}).tellVisible();
}
const Beginning visible(showVisible);

// A recall or a loaded application brings amounts too.
const Follower visibleSince([](Mainframe& mainframe) {
    showVisible(mainframe);
    return false;
});

constexpr Behaviour rows[] = {
    {first, last, CTransi::Cut, cut},
    {first, last, CTransi::StartAuto, startAuto},
    {first, last, CTransi::AllStop, stopAll},
    {first, last, CTransi::Fader, moveLever},
    {first, last, CTransi::TransPVW, switchPreview},
    {first, last, CTransi::LayerPriority, moveInOrder<&TTransi::layerPriority>},
    {first, last, CTransi::KeyPriority, moveInOrder<&TTransi::keyPriority>},
    {first, last, CTransi::KeyPreviewPriority, moveInOrder<&TTransi::keyPriorityPrev>},
    {first, last, CTransi::NextTrans, chooseNext},
    {first, last, CTransi::NextTransBits, chooseNext},
    {first, last, CTransi::Layered, switchLayers},
    {first, last, CTransi::Loop, switchLoop},
    {first, last, CTransi::TransitionType, setType},
    {first, last, CTransi::CompMiscFuncExt, chooseFunctions},
};
const Behaviours transitions(rows);

}  // namespace

void settleTransition(Mainframe& mainframe, TCmdDestObj object)
{
    if (object.cd > CD_HALF_ME || object.co != CTransi::INSTANCE)
        return;
    Transition transition(mainframe, object);
    transition.running() = 0;
    for (u8 named = WHOLE; named < VID_COMP_COUNT; ++named)
        if (transition.state().countdown[named] != 0)
            transition.count(named, 0);
    transition.leaveLever();
}

}  // namespace peer
