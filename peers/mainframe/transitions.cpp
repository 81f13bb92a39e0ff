// The transitions: cuts, automatic ones and those of the lever. A component is faded in or out in turn; the background
// takes over what is on preset.

#include "com/model/crossbar.h"
#include "com/model/transition.h"
#include "peers/mainframe/behaviour.h"
#include "peers/mainframe/mainframe.h"

#include <optional>

namespace peer {

namespace {

constexpr u8 WHOLE = 0;  // in place of a component: all that are chosen for the next transition

// One transition of an M/E.
class Transition {
public:
    Transition(Mainframe& newMainframe, TCmdDestObj newObject) : mainframe(newMainframe), object(newObject) {}

    unsigned componentsOf(u8 named) const { return named == WHOLE ? unsigned{state().nTB} : 1u << named; }

    void advance(unsigned components, int progress)
    {
        forEach(components, [&](u8 component) {
            const bool isFadedIn = state().transitionDirection[component] == FADE_IN;
            if (component == VC_BGND)
                setAmount(VC_BGND_PST, progress);
            else
                setAmount(component, isFadedIn ? progress : VC_AMOUNT_MAX - progress);
        });
        tellVisible();
    }

    void finish(unsigned components)
    {
        advance(components, VC_AMOUNT_MAX);
        forEach(components, [&](u8 component) {
            if (component == VC_BGND)
                return takeOver();
            const bool wasFadedIn = state().transitionDirection[component] == FADE_IN;
            mainframe.set(object, CTransi::TransDir, component, u8(wasFadedIn ? FADE_OUT : FADE_IN));
        });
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

private:
    template <class Function>
    static void forEach(unsigned components, Function function)
    {
        for (u8 component = VC_BGND; component < VID_COMP_COUNT; ++component)
            if ((components >> component & 1) != 0 && component != VC_BGND_PST)
                function(component);
    }
    const TTransi& state() const { return mainframe.unit(object).record<TTransi>(); }

    void setAmount(u8 component, int amount)
    {
        if (state().videoComponentAmount[component] != amount)
            mainframe.set(object, CTransi::VCAmount, component, static_cast<s16>(amount));
    }

    void takeOver()
    {
        const TCmdDestObj crossbar{object.cd, CCrossbar::INSTANCE};
        const TCrossbar before = mainframe.unit(crossbar).record<TCrossbar>();
        mainframe.set(crossbar, CCrossbar::SetProgram, before.preset);
        mainframe.set(crossbar, CCrossbar::SetPreset, before.program);
        setAmount(VC_BGND_PST, 0);
    }

    Mainframe& mainframe;
    const TCmdDestObj object;
};

// What runs on each mainframe, a bit for each component, by M/E.
struct Running {
    std::array<unsigned, CD_HALF_ME + 1> components{};
    std::array<int, CD_HALF_ME + 1> leverEnd{};  // where the lever has begun
};

u8 componentOf(const CVideoObjectMsg& msg)
{
    return msg.data.empty() || msg.data[0] >= VID_COMP_COUNT ? WHOLE : msg.data[0];
}

bool cut(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    Transition transition(mainframe, msg.destination);
    const unsigned components = transition.componentsOf(componentOf(msg));
    mainframe.own<Running>().components[msg.destination.cd] &= ~components;
    transition.finish(components);
    return true;
}

// A frame at a time, with what was not cut or stopped meanwhile.
void goOn(Mainframe& mainframe, TCmdDestObj object, u8 named, unsigned components, int passed, int duration)
{
    constexpr int TICKS_OF_FRAME = 8;
    unsigned& running = mainframe.own<Running>().components[object.cd];
    Transition transition(mainframe, object);
    components &= running;
    if (components == 0 || passed >= duration) {
        running &= ~components;
        transition.count(named, 0);
        transition.finish(components);
        return;
    }
    transition.advance(components, static_cast<int>(s64{VC_AMOUNT_MAX} * passed / duration));
    transition.count(named, duration - passed);
    mainframe.after(TICKS_OF_FRAME, [&mainframe, object, named, components, passed, duration] {
        goOn(mainframe, object, named, components, passed + 1, duration);
    });
}

bool startAuto(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    const Transition transition(mainframe, msg.destination);
    const u8 named = componentOf(msg);
    const unsigned components = transition.componentsOf(named);
    unsigned& running = mainframe.own<Running>().components[msg.destination.cd];
    if ((running & components) != 0)
        return true;
    running |= components;
    goOn(mainframe, msg.destination, named, components, 0, transition.duration(named));
    return true;
}

bool stopAll(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    mainframe.own<Running>().components[msg.destination.cd] = 0;
    return true;
}

// The lever works from either end.
bool moveLever(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    mainframe.carryOut(msg);
    Transition transition(mainframe, msg.destination);
    int& end = mainframe.own<Running>().leverEnd[msg.destination.cd];
    const int position = static_cast<int>(mainframe.unit(msg.destination).value(CTransi::Fader));
    const int progress = std::abs(position - end);
    if (progress < VC_AMOUNT_MAX) {
        transition.advance(transition.componentsOf(WHOLE), progress);
    } else {
        end = position;
        transition.finish(transition.componentsOf(WHOLE));
    }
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
    return true;
}

void tellTypeOfNext(Mainframe& mainframe, TCmdDestObj object)
{
    const TTransi& state = mainframe.unit(object).record<TTransi>();
    std::optional<u8> common;
    for (u8 component = VC_BGND; component <= VC_KEY_4; ++component)
        if ((state.nTB >> component & 1) != 0)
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
    const TTransi& state = transition.record<TTransi>();
    std::array<u8, 3> data;
    Writer writer(data);
    writer.put(state.nTB);
    writer.put(state.keyPriorityActive);
    transition.keep(CTransi::NextTransBits, data);
    mainframe.tell(msg.destination, CTransi::NextTransBits, data);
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
    std::array<u8, 2 * SLOTS> bytes;
    Writer data(bytes);
    for (int element = 0; element < 2; ++element) {
        data.put(state.miscFct[element]);
        data.putBytes(state.miscFctExt[element]);
        data.putBytes(state.miscFctExt2[element]);
    }
    transition.keep(CTransi::CompMiscFuncExt, bytes);
    mainframe.tell(msg.destination, CTransi::CompMiscFuncExt, bytes);
    return true;
}

// The files that a panel fetches don't say what is visible.
bool tellVisible(Mainframe& mainframe, const CVideoObjectMsg&)
{
    for (u8 me = CD_PP; me <= CD_HALF_ME; ++me) {
        Unit& transition = mainframe.unit({me, CTransi::INSTANCE});
        transition.record<TLever>().visibleComponents = 0;
        Transition(mainframe, {me, CTransi::INSTANCE}).tellVisible();
    }
    return false;
}

constexpr TCmdDestObj first{CD_PP, CTransi::INSTANCE}, last{CD_HALF_ME, CTransi::INSTANCE};
constexpr Behaviour rows[] = {
    {first, last, CTransi::Cut, cut},
    {first, last, CTransi::StartAuto, startAuto},
    {first, last, CTransi::AllStop, stopAll},
    {first, last, CTransi::Fader, moveLever},
    {first, last, CTransi::NextTrans, chooseNext},
    {first, last, CTransi::NextTransBits, chooseNext},
    {first, last, CTransi::TransitionType, setType},
    {first, last, CTransi::CompMiscFuncExt, chooseFunctions},
    {PANEL_ATTACHED, PANEL_ATTACHED, NORMAL_OPERATION, tellVisible},
};
const Behaviours transitions(rows);

}  // namespace

}  // namespace peer
