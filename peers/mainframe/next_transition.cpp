// What changes next, how, and in which order keys and layers lie.

#include "com/model/transition.h"
#include "peers/mainframe/behaviour.h"
#include "peers/mainframe/mainframe.h"

#include <algorithm>
#include <optional>

namespace peer {

namespace {

constexpr u8 WHOLE = 0;  // in place of a component: all that are chosen for the next transition
constexpr TCmdDestObj first{CD_PP, CTransi::INSTANCE}, last{CD_HALF_ME, CTransi::INSTANCE};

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

// The whole transition gives its type to all that change next, and has theirs when they have the same. Of the background
// it is the picture that comes which flies in by the DVE.
bool setType(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    mainframe.carryOut(msg);
    const TTransi& state = mainframe.unit(msg.destination).record<TTransi>();
    const u8 type = state.type[WHOLE];
    const u8 named = msg.data.empty() || msg.data[0] >= VID_COMP_COUNT ? WHOLE : msg.data[0];
    if (named == WHOLE && type != T_UNDEFINED)
        for (u8 component = VC_BGND; component <= VC_KEY_4; ++component)
            if ((state.nTB >> component & 1) != 0)
                mainframe.set(msg.destination, CTransi::TransitionType, component, type);
    settleTypes(mainframe, msg.destination, named == WHOLE ? u8{VC_BGND_PST} : named);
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

constexpr Behaviour rows[] = {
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
const Behaviours nextTransition(rows);

}  // namespace

}  // namespace peer
