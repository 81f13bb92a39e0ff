// What must hold between the values of a transition, whatever a memory or a file brought. Each rule repairs the later
// value by the earlier one, so their order counts.

#include "com/model/transition.h"
#include "platform/io/io.h"

#include <algorithm>

namespace {

using Amounts = Stored<s16>[VID_COMP_COUNT];
using Directions = u8[VID_COMP_COUNT];

class Repair {
public:
    Repair(TTransi& newState, int newMe, bool newTells) : state(newState), me(newMe), tells(newTells) {}

    void repairLayers();
    void repairDirections();
    void repairTypes();
    void repairPreview();
    void checkBackground();
    void repairWipes();
    void repairBlackPhase(bool andInit);

    bool isSound = true;

private:
    // Tells what was wrong: with the debug level of the object.
    template <class Value, class... Told>
    void set(Value& value, int wanted, const char* form, Told... told)
    {
        if (value == wanted)
            return;
        value = static_cast<Value>(wanted);
        isSound = false;
        if (tells) {
            io::printf("\n CTransi::CheckStateDataConsistence");
            io::printf(form, told...);
        }
    }
    template <class... Told>
    void set(Stored<s16>& value, int wanted, const char* form, Told... told)
    {
        s16 plain = value;
        set<s16>(plain, wanted, form, told...);
        value = plain;
    }
    bool isAddRatioUsed() const { return state.type[VC_BGND] == T_ADD && (state.nTB >> VC_BGND & 1) != 0; }
    void repairWipe(u8 wipe, Amounts& amounts, const Directions& directions, const char* name);

    TTransi& state;
    const int me;
    const bool tells;
};

void Repair::repairLayers()
{
    if (state.layered == 0)
        return;
    set(state.transitionPvw, 0, ": layered mode and transition PVW were active in ME %d \n", me);
    for (int component = 0; component < VID_COMP_COUNT; ++component)
        if (u8& type = state.type[component]; type == T_DVE || (component != VC_ADD_RATIO && type == T_UNDEFINED))
            set(type, T_MIX, ": there was a DVE transition in layered mode in ME %d \n", me);
    set(state.loop, 0, ": there was a LOOP in layered mode in ME %d \n", me);
    set(state.savedLayB, state.savedLayA, ": saved BGND/PST-bits were different in ME %d \n", me);
}

// What is invisible can only come, what is fully visible only go. The background goes while its preset comes.
void Repair::repairDirections()
{
    for (int component = VC_KEY_1; component < VID_COMP_COUNT; ++component) {
        const int amount = state.videoComponentAmount[component];
        u8& direction = state.transitionDirection[component];
        if (amount <= 0)
            set(direction, FADE_IN, ": transitionDirection[%x] reversed to FADE_IN in ME %d \n", component, me);
        if (amount == VC_AMOUNT_MAX)
            set(direction, FADE_OUT, ": transitionDirection[%x] reversed to FADE_OUT in ME %d \n", component, me);
    }
    set(state.transitionDirection[VC_BGND], FADE_OUT, ": >>#1<< forced direction of BGND to be fading out, in ME %d \n",
        me);
    set(state.transitionDirection[VC_BGND_PST], FADE_IN,
        ": >>#1<< forced direction of BGND_PST to be fading in, in ME %d \n", me);
    if (!isAddRatioUsed())
        state.transitionDirection[VC_ADD_RATIO] = state.transPrevDir[VC_ADD_RATIO] = FADE_OUT;
    if (state.transPrevDir[VC_BGND] == state.transPrevDir[VC_BGND_PST])
        set(state.transPrevDir[VC_BGND_PST], state.transPrevDir[VC_BGND] == FADE_OUT ? FADE_IN : FADE_OUT,
            ": forced PREV direction of BGND_PST to be the opposite of BGND in ME %d \n", me);
}

// Without layers background and preset have one type, or one of them has the DVE.
void Repair::repairTypes()
{
    u8 &background = state.type[VC_BGND], &preset = state.type[VC_BGND_PST];
    if (state.layered != 0)
        return;
    if (background == T_DVE)
        set(preset, T_UNDEFINED, ": T_UNDEFINED set for BGND_PST in ME %d \n", me);
    else if (preset == T_DVE)
        set(background, T_UNDEFINED, ": T_UNDEFINED set for BGND in ME %d \n", me);
    else
        set(preset, background, ": forced type of BGND_PST to be identical to BGND in ME %d \n", me);
}

void Repair::repairPreview()
{
    for (int component = 0; component < VID_COMP_COUNT; ++component)
        if (Stored<s16>& amount = state.videoComponentPrev[component]; amount < 0)
            set(amount, state.transitionDirection[component] == FADE_IN ? VC_AMOUNT_MAX : 0,
                ": videoComponentPrev amount out of range in ME %d \n", me);
    set(state.videoComponentPrev[VC_FTB], state.videoComponentAmount[VC_FTB], ": FTB-amounts not equal in ME %d \n",
        me);
    set(state.transPrevDir[VC_FTB], state.transitionDirection[VC_FTB], ": FTB-directions not equal in ME %d \n", me);
    if (state.type[VC_BGND] != T_ADD)
        set(state.videoComponentPrev[VC_BGND_PST], VC_AMOUNT_MAX - state.videoComponentPrev[VC_BGND],
            " in ME %d corrected PVW amount of BGND_PST\n", me);
}

// The mainframe works out how much of background and preset is seen. Here a wrong amount is only reported.
void Repair::checkBackground()
{
    const bool isAdditive = state.type[VC_BGND] == T_ADD, isPreview = isAdditive && state.transitionPvw != 0;
    const Amounts& amounts = isPreview ? state.videoComponentPrev : state.videoComponentAmount;
    int background = amounts[VC_BGND], preset = amounts[VC_BGND_PST];
    if (isPreview && state.transPrevDir[VC_BGND] == FADE_IN)
        std::swap(background, preset);
    const int ratio = amounts[VC_ADD_RATIO], most = VC_AMOUNT_MAX;
    if (isAdditive ? preset == std::min(2 * ratio, most) && background == std::min(2 * (most - ratio), most)
                   : preset == most - background)
        return;
    isSound = false;
    if (tells)
        io::printf(isAdditive ? "\nCTransi::CheckStateDataConsistence in ME %d: Recalculation of T_ADD-amounts\n"
                              : "\n CTransi::CheckStateDataConsistence: corrected amount of BGND_PST in ME %d \n",
                   me);
}

// A wipe generator serves one position at a time: all that use it follow the first.
void Repair::repairWipe(u8 wipe, Amounts& amounts, const Directions& directions, const char* name)
{
    int reference = -1;
    for (int component = VC_BGND; component <= VC_KEY_4; ++component) {
        if ((state.nTB >> component & 1) == 0 || state.type[component] != wipe)
            continue;
        const auto position = [&](int amount) {
            return directions[component] == FADE_IN ? amount : VC_AMOUNT_MAX - amount;
        };
        const int own = position(amounts[component]);
        if (reference < 0)
            reference = own;
        set(amounts[component], position(reference),
            ": multiple usage of wipe#%d in ME %d at %s[%x]\n\n CTransi::CheckStateDataConsistence: multiple "
            "wipe--actual value=%x , desired value=%x \n",
            wipe == T_WIPE_1 ? 1 : 2, me, name, component, own, reference);
    }
}

void Repair::repairWipes()
{
    for (const u8 wipe : {T_WIPE_1, T_WIPE_2}) {
        repairWipe(wipe, state.videoComponentAmount, state.transitionDirection, "videoComponentAmount");
        repairWipe(wipe, state.videoComponentPrev, state.transPrevDir, "videoComponentPrev");
    }
}

void Repair::repairBlackPhase(bool andInit)
{
    constexpr u8 LAST_PHASE = 2;
    if (andInit)
        state.blackPsttPhase = 0;
    if (state.blackPsttPhase > LAST_PHASE)
        set(state.blackPsttPhase, 0, ": blackPresetPhase out of range in ME %d \n", me);
}

}  // namespace

bool CTransi::CheckStateDataConsistence(bool andInit)
{
    TTransi& state = record<TTransi>();
    state.volatileWord = 0;
    std::ranges::fill(state.reserved3, u8{0});
    Repair repair(state, address.cd, GetDebugLevel() != 0);
    repair.repairDirections();
    repair.repairTypes();
    repair.repairLayers();
    repair.repairPreview();
    repair.checkBackground();
    repair.repairBlackPhase(andInit);
    repair.repairWipes();
    return repair.isSound;
}

// --- memories ----------------------------------------------------------------------------------------------------

// Records of the first panels know three keys: after the third priority all values lie one byte lower.
static constexpr std::size_t LAST_OLD_SIZE = 404, FOURTH_KEY = offsetof(TTransi, keyPriority) + 3;

static bool isOld(std::span<const u8> stored) { return stored.size() <= LAST_OLD_SIZE && stored.size() > FOURTH_KEY; }

using Adapted = std::array<u8, sizeof(TTransi)>;

static Adapted adapted(std::span<const u8> stored)
{
    Adapted record{};
    const auto rest = std::ranges::copy(stored.first(FOURTH_KEY), record.begin()).out;
    *rest = 3;
    std::ranges::copy(stored.subspan(FOURTH_KEY), rest + 1);
    return record;
}

unsigned CTransi::CheckExtra(std::span<u8> stored, bool andInit)
{
    if (!isOld(stored))
        return CVideoObject::CheckExtra(stored, andInit);
    Adapted record = adapted(stored);
    const unsigned result = CVideoObject::CheckExtra(record, andInit);
    std::copy_n(record.begin(), FOURTH_KEY, stored.begin());
    std::copy_n(record.begin() + FOURTH_KEY + 1, stored.size() - FOURTH_KEY, stored.begin() + FOURTH_KEY);
    return result;
}

int CTransi::RecallExtra(std::span<const u8> stored, unsigned modifiers)
{
    TTransi& state = record<TTransi>();
    const Adapted older = isOld(stored) ? adapted(stored) : Adapted{};
    const int taken = isOld(stored)
                          ? CVideoObject::RecallExtra(std::span(older).first(stored.size() + 1), modifiers) - 1
                          : CVideoObject::RecallExtra(stored, modifiers);
    if (address.cd == CD_PP) {
        state.layered = 0;
        state.nonLayeredKey3 = 1;
    }
    if (state.transitionPvw != 0) {  // fade to black as the preview shows it
        state.videoComponentAmount[VC_FTB] = state.videoComponentPrev[VC_FTB];
        state.transitionDirection[VC_FTB] = state.transPrevDir[VC_FTB];
    }
    CheckStateDataConsistence(false);
    DriveState();  // as it is now
    return taken;
}
