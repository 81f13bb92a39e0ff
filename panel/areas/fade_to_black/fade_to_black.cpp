#include "panel/areas/fade_to_black/fade_to_black.h"

#include "com/core/database.h"
#include "com/memory/memory.h"
#include "panel/areas/dsk_transition/dsk_transition.h"
#include "panel/areas/keypad/keypad.h"
#include "panel/hardware/router.h"
#include "panel/state/panel_state.h"

#include <algorithm>

// --- any M/E ---------------------------------------------------------------------------------------------------------

// No satellite panel has a second-DSK key, and that of this panel is nothing to its keys.
bool enterFadeDuration(u8 me, const Touch& touch)
{
    constexpr unsigned SECOND_DSK = electronics::addressOf(electronics::DSK, CDskTransiGroup::SHIFT);
    const bool isSecondHeld = !touch.isSatellite && panelRouter().IsButtonPressed(SECOND_DSK);
    CExtraGroup* const asking = isSecondHeld ? CExtraGroup::GetInstance(0) : CExtraGroup::thatAsks();
    return CExtraGroup::answer(CExtraGroup::durationOf(me, VC_FTB), asking);
}

Command toBlack(u8 me, FadeKey how)
{
    return event(how == fadesToBlack ? CTransi::StartAuto : CTransi::Cut, VC_FTB).to({me, CTransi::INSTANCE});
}

Lamp blackLamp(u8 me, FadeKey key)
{
    const CTransi* const transition = CDataBase::GetInstance()->GetEntry({me, CTransi::INSTANCE});
    if (transition == nullptr)
        return Dark;
    const TTransi& state = transition->record<TTransi>();
    if (key == fadesToBlack && CExtraGroup::thatAsks() != nullptr)
        return Slow;
    return state.countdown[VC_FTB] > 0 ? Lit : state.videoComponentAmount[VC_FTB] > 0 ? Fast : Dark;
}

// --- the two keys ----------------------------------------------------------------------------------------------------

int CFTBGroup::programmed(int key) const
{
    constexpr int DEFAULTS[] = {CUT_PP, FADE_PP};
    if (key < 0 || key >= std::ssize(DEFAULTS))
        return key;
    const int chosen = panelState().environment->nonMEUpkFunctions[key];
    return FUNCTIONS + (chosen != 0 ? chosen : DEFAULTS[key]);
}

static u8 meOf(const Place& place) { return static_cast<u8>(place.argument + place.index); }  // argument: the first one
static Press askForDuration(const Touch& touch) { return enterFadeDuration(meOf(touch), touch) ? isTaken : goesOn; }
static Command cut(const Place& place) { return toBlack(meOf(place), cutsToBlack); }
static Command fade(const Place& place) { return toBlack(meOf(place), fadesToBlack); }
static Lamp isCut(const Place& place) { return blackLamp(meOf(place), cutsToBlack); }
static Lamp isFaded(const Place& place) { return blackLamp(meOf(place), fadesToBlack); }
static void flash(CFTBGroup& section, const Touch& touch) { section.flashAll(touch.number, Fast); }

// A memory that runs has come to a pause; some end when the operator says so.
static bool isWaiting(TCmdDestObj memory, bool forOperator)
{
    constexpr u8 OPERATOR[] = {1, 8};
    const CMemo* const object = CDataBase::GetInstance()->GetEntry(memory);
    if (object == nullptr)
        return false;
    const TMemoState& state = object->record<TMemoState>();
    return state.waitStatus == 1 && state.operationMode != CMemo::STOP &&
           (!forOperator || std::ranges::find(OPERATOR, state.waitForWhat) != std::end(OPERATOR));
}

static Lamp waits(const Place& place)
{
    const bool forOperator = place.argument == CFTBGroup::RELEASE_USER_WAIT;
    bool isAny = isWaiting(CMemo::MASTER, forOperator);
    for (u8 me = CD_PP; me <= CD_HALF_ME; ++me)
        isAny |= isWaiting({me, CMemo::INSTANCE}, forOperator);
    return isAny ? Slow : Dark;
}

static void goOn(CFTBGroup& section, const Touch& touch)
{
    send(set(CMemo::Pause, 0, touch.argument == CFTBGroup::RELEASE_USER_WAIT ? 1 : 0).to(CMemo::MASTER), 1);
    flash(section, touch);
}

Rows CFTBGroup::keys() const
{
    constexpr int F = FUNCTIONS;
    // clang-format off
    static constexpr auto all = rows<CFTBGroup>({
        {{0, 1}},  // programmable
        {{F + CUT_PP, F + CUT_ME3},   "CUT PP|CUT ME1|CUT ME2|CUT ME3", sends<cut>, calls<flash>, lit<isCut>, CD_PP},
        {F + CUT_HALF_ME,             "CUT MEH", sends<cut>, calls<flash>, lit<isCut>, CD_HALF_ME},
        {{F + FADE_PP, F + FADE_ME3}, "AUTO PP|AUTO ME1|AUTO ME2|AUTO ME3", first<askForDuration>, sends<fade>, lit<isFaded>, CD_PP},
        {F + FADE_HALF_ME,            "AUTO MEH", first<askForDuration>, sends<fade>, lit<isFaded>, CD_HALF_ME},
        {F + RELEASE_USER_WAIT, "END USER WAIT", calls<goOn>, lit<waits>, RELEASE_USER_WAIT},
        {F + RELEASE_ALL_WAITS, "END ALL WAITS", calls<goOn>, lit<waits>, RELEASE_ALL_WAITS},
    });
    // clang-format on
    return all;
}
