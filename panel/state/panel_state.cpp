#include "panel/state/panel_state.h"

#include "com/core/database.h"
#include "com/core/shared_numbers.h"
#include "com/core/start_record.h"
#include "com/logs/error_log.h"
#include "com/model/keyer.h"
#include "com/model/transition.h"
#include "com/state/state_area.h"
#include "com/system/system.h"
#include "panel/areas/keyer/equipment.h"
#include "panel/hardware/model.h"
#include "panel/state/fields.h"
#include "panel/state/in_use.h"
#include "platform/io/io.h"

#include <algorithm>

static constexpr u8 NONE = 0xFF;

// --- the records -------------------------------------------------------------------------------------------------

// What holds while a record has no owner yet.
static TControlPanel noPanel;
static TCpEnvironment noEnvironment;
static TCpApplication noApplication;
static TCpPersonalSettings noPersonalSettings = [] {
    TCpPersonalSettings settings{};
    settings.beeperEnabled = settings.keyClickEnabled = 1;
    std::fill_n(reinterpret_cast<u8*>(&settings) + offsetof(TCpPersonalSettings, xbarToSPDelegationEnabled), 8, u8{1});
    settings.cpanelToSPMasterDelegationEnabled = settings.spToCPanelMasterDelegationEnabled = 1;
    settings.sourceHuntingEnabled = settings.asyncEnabled = 1;
    std::ranges::fill(settings.busLevelDelAssignment, NONE);
    return settings;
}();

static std::span<u8> bytesOf(auto& record) { return {reinterpret_cast<u8*>(&record), sizeof record}; }

static TControlPanel& keptPanel()
{
    const auto record = stateArea(Area::panelVideo).Allocate(PanelObject::ADDRESS, sizeof(TControlPanel));
    const bool isThere = asserted(!record.empty(), "m_ptCP != NULL");
    return isThere ? *reinterpret_cast<TControlPanel*>(record.data()) : noPanel;
}

CControlpanelState::CControlpanelState()
    : chosen(keptPanel()), personal(&noPersonalSettings), environment(&noEnvironment), application(&noApplication)
{
    traceStart(1, "CControlpanelState() : This=%p\n", static_cast<void*>(this));
    beginAnew();
}

CControlpanelState* CControlpanelState::instance = nullptr;

CControlpanelState& CControlpanelState::create()
{
    static CControlpanelState state;
    instance = &state;
    return state;
}

// What was under way when the panel stopped is over.
void CControlpanelState::beginAnew()
{
    chosen.rows = static_cast<u8>(panelKeys().rows);
    if (!isNorvexPanel())
        chosen.positionerDelegationLocked = 0;
    chosen.timecodeDelegation = chosen.timecodeCD = chosen.timecodeCO = NONE;
    chosen.timecodeKeyword = chosen.timecodeCounter = 0;
    std::ranges::fill(chosen.timecode, u8{0});
    std::ranges::fill(chosen.transDuration, NONE);
    for (auto& pad : chosen.numPad)
        pad.cd = pad.co = pad.keyword = pad.componentIndex = 0;
}

void CControlpanelState::showFirstMEs()
{
    for (int row = 0; row < panelKeys().rows; ++row)
        chosen.meDelegation[recordRow(row)] = static_cast<u8>(row);
}

void CControlpanelState::ClearStateOperational()
{
    io::printf("Clearing controlpanel operational state ...\n");
    chosen = {};
    chosen.rows = static_cast<u8>(panelKeys().rows);
    chosen.timecodeDelegation = chosen.timecodeCD = chosen.timecodeCO = NONE;
    std::ranges::fill(chosen.transDuration, NONE);
    showFirstMEs();
    std::ranges::fill(chosen.faderActive, u8{1});
    std::fill_n(chosen.memoDelegation + 1, 3, u8{1});
    std::ranges::fill(chosen.groupEnabled, NONE);
}

int CControlpanelState::CheckStateOperational()
{
    traceStart(1, "checking : this=%p, sizeof(TControlPanel)=%d\n", static_cast<void*>(this),
               static_cast<int>(sizeof(TControlPanel)));
    int wrong = 0;
    for (std::size_t i = 0; u8 & byte : bytesOf(chosen)) {
        const PanelField& field = panelFields()[i++];
        if (byte <= field.most)
            continue;
        traceStart(1, "Error : Idx=%s val=0x%-2.2x maxAllowed=0x%-2.2x\n", std::string(field.name).c_str(), byte,
                   field.most);
        byte = 0;
        ++wrong;
    }
    return wrong;
}

// --- sections, gangs, rows -----------------------------------------------------------------------------------------

static void assignBit(auto& word, int bit, bool on)
{
    const auto mask = 1u << bit;
    word = static_cast<std::remove_cvref_t<decltype(word + 0)>>(on ? word | mask : word & ~mask);
}

// The row whose M/E a section works on. Larger panels have one keyer section and one keypad, for the M/E of the menu.
static int rowOfSection(int section)  // -1: it belongs to no row
{
    const int row = section >> 4;
    const auto of = [row](bool isOfMenu) { return row == 0 && isOfMenu ? CControlpanelState::MENU_PANEL : row; };
    if (row >= 4)
        return -1;
    switch (static_cast<electronics::Section>(section & 15)) {
    case electronics::BUSES:
    case electronics::TRANSITION:
        return row;
    case electronics::DSK:
        return row == 0 ? row : -1;
    case electronics::KEYER:
        return of(panelKeys().has.keyerOfMenu);
    case electronics::KEYPAD:
        return of(panelKeys().has.keypadOfMenu);
    default:
        return -1;
    }
}

u8 CControlpanelState::meOf(int section) const { return shownME(rowOfSection(section)); }

bool CControlpanelState::IsGroupEnabled(int section) const
{
    const int row = rowOfSection(section);
    return now.isLocked == 0 && (row < 0 || shownME(row) <= CD_HALF_ME);
}

// Panels with a menu have keys that gang the recorder's channels, the others those for tapes.
bool CControlpanelState::IsGangMode(int number) const
{
    constexpr int LAST_TAPE = 3;
    return number >= 0 && number < 64 && (number <= LAST_TAPE) != hasMenuPanel() &&
           ((number < 32 ? chosen.gangModeLow : chosen.gangModeHigh) >> number % 32 & 1);
}

void CControlpanelState::SetGangMode(int number, bool on)
{
    if (number >= 0 && number < 64)
        assignBit(number < 32 ? chosen.gangModeLow : chosen.gangModeHigh, number % 32, on);
}

bool CControlpanelState::IsMEDelEnabled(int row, int button) const
{
    const bool isThere = row >= 0 && row < 5 && button >= 0 && button < 5;
    return isThere && (application->meDelEnableMask >> (5 * row + button) & 1) != 0;
}

static bool isThere(u8 me)
{
    return CSystem::GetInstance()->MEAvailable(me) && CDataBase::GetInstance()->HasVideoObjectInAppli({me, 1});
}

bool CControlpanelState::mayShow(int row, u8 me) const { return isThere(me) && IsMEDelEnabled(row, me); }

// The only row of a small panel shows the M/E of the menu.
static bool isOfMenu(int row)
{
    return row == CControlpanelState::MENU_PANEL || (row == 0 && panelKeys().has.rowOfMenu);
}

u8 CControlpanelState::shownME(int row) const
{
    if (!isOfMenu(row))
        return firstShown(row, chosen.meDelegation[row]);
    return hasMenuPanel() ? firstShown(row, chosen.norvexYMPDelegation) : u8{CD_PP};  // no key leads it elsewhere
}

u8 CControlpanelState::meBeforeHalfME(int row) const
{
    return firstShown(row, isOfMenu(row) ? chosen.halfMEOriDelegMEYMP : chosen.halfMEOriDelegME[row]);
}

// This M/E, or else the first one that the row may show.
u8 CControlpanelState::firstShown(int row, u8 me) const
{
    const int place = isOfMenu(row) ? MENU_PANEL : row;
    if (me > CD_HALF_ME || mayShow(place, me))
        return me;
    for (u8 first = CD_PP; first <= CD_HALF_ME; ++first)
        if (mayShow(place, first))
            return first;
    return row == MENU_PANEL ? u8{CD_PP} : NONE;
}

void CControlpanelState::showME(int row, u8 me)
{
    const bool isMenu = isOfMenu(row);
    if (const u8 before = shownME(row); me == CD_HALF_ME && before < CD_HALF_ME)
        (isMenu ? chosen.halfMEOriDelegMEYMP : chosen.halfMEOriDelegME[row]) = before;
    (isMenu ? chosen.norvexYMPDelegation : chosen.meDelegation[row]) = me;
    ++choices;
}

// --- the keyers that are worked on ---------------------------------------------------------------------------------

static constexpr int KEYS_OF_LEVEL = 4, KEYERS_INSIDE = 4, ALL_KEYERS = KEYERS_OF_ME * (CD_HALF_ME + 1);

static int keyerNumber(const CControlpanelState::KeyTarget& target)
{
    const int number = target.co - FIRST_KEYER;
    return target.cd <= CD_HALF_ME && 0 <= number && number < KEYERS_OF_ME ? KEYERS_OF_ME * target.cd + number : -1;
}
static bool isInUse(int keyer)
{
    return isKeyerInUse({static_cast<u8>(keyer / KEYERS_OF_ME), static_cast<u8>(FIRST_KEYER + keyer % KEYERS_OF_ME)});
}

// The pages know only the keyers inside.
static bool isOwn(int keyer, u8 me, int row)
{
    return keyer / KEYERS_OF_ME == me &&
           (row != CControlpanelState::MENU_PANEL || keyer % KEYERS_OF_ME < KEYERS_INSIDE);
}

// What was chosen last, counted from the keyer that it is before any choice.
class CControlpanelState::LastKeyer {
public:
    LastKeyer(u8& newPlace, int newFirst) : place(newPlace), first(newFirst) {}
    operator int() const { return (first + place) % ALL_KEYERS; }
    void choose(int keyer) const { place = static_cast<u8>((keyer - first + ALL_KEYERS) % ALL_KEYERS); }

private:
    u8& place;
    const int first;
};

// A row remembers one for each level of its keys. An M/E remembers one for the keys, and one for the pages, which know
// only those inside.
CControlpanelState::LastKeyer CControlpanelState::lastKeyer(u8 me, int row) const
{
    if (!hasMenuPanel())
        return {chosen.keyDelegation[row][IsKeyDelegationShifted(row)], 0};
    const bool isOfPages = row == MENU_PANEL;
    return {me < CD_HALF_ME ? chosen.keyDelegation[me][isOfPages] : chosen.halfMEKeyDelegation[isOfPages],
            KEYERS_OF_ME * me};
}

void CControlpanelState::leadPagesToKeyers()
{
    for (u8 me = CD_PP; hasMenuPanel() && me <= CD_HALF_ME; ++me)
        if (const int last = lastKeyer(me, 0); isOwn(last, me, MENU_PANEL))
            lastKeyer(me, MENU_PANEL).choose(last);
}

void CControlpanelState::showLevelOfKeyer()
{
    if (const u8 me = meOf(electronics::KEYER); me <= CD_HALF_ME)
        chooseKeyer(me, lastKeyer(me, 0));
}

int CControlpanelState::firstKeyerOn(int level, u8 me) const
{
    int found = -1;
    for (int button = KEYS_OF_LEVEL * level; found < 0 && button < KEYS_OF_LEVEL * (level + 1); ++button)
        found = keyerNumber(GetKeyTarget(0, me, button));
    return found;
}

int CControlpanelState::levelOf(int keyer, u8 me, int first) const
{
    for (const int level : {first, 1 - first})
        for (int key = 0; key < KEYS_OF_LEVEL; ++key)
            if (keyerNumber(GetKeyTarget(0, me, KEYS_OF_LEVEL * level + key)) == keyer)
                return level;
    return -1;
}

// The first row's keys may also stand for keyers of another M/E.
bool CControlpanelState::canWorkOn(int keyer, u8 me, int row) const
{
    return isInUse(keyer) && (isOwn(keyer, me, row) || (row == 0 && levelOf(keyer, me, 0) >= 0));
}

int CControlpanelState::keyerOf(u8 me, int row) const
{
    if (me > CD_HALF_ME)
        return -1;
    for (const int who : {row, hasMenuPanel() ? MENU_PANEL : row})
        if (const int last = lastKeyer(me, who); canWorkOn(last, me, who))
            return last;
    const int onFirstKey = row == 0 ? keyerNumber(GetKeyTarget(0, me, 0)) : -1;
    return onFirstKey >= 0 ? onFirstKey : KEYERS_OF_ME * me;
}

// The menu panel goes to the M/E of the keyer, if it may. Else its keys stay with their M/E, as long as one of them stands
// for the keyer.
void CControlpanelState::chooseKeyer(u8 me, int keyer, int row)
{
    const u8 own = static_cast<u8>(keyer / KEYERS_OF_ME);
    const bool isLed = isOwn(keyer, own, MENU_PANEL) && mayShow(MENU_PANEL, own);
    if (hasMenuPanel() && (isLed || !canWorkOn(keyer, me, row)))
        me = own;
    if (!canWorkOn(keyer, me, row))
        return;
    if (row == 0 && IsKeyPPDelShiftable())
        if (const int level = levelOf(keyer, me, IsKeyDelegationShifted(0)); level >= 0)
            chosen.keyDelegationLevel = static_cast<u8>(level);
    lastKeyer(me, row).choose(keyer);
    if (hasMenuPanel() && canWorkOn(keyer, me, MENU_PANEL))
        lastKeyer(me, MENU_PANEL).choose(keyer);
    ++choices;
}

int CControlpanelState::shiftKeyDelegation(u8 me)
{
    const int other = !IsKeyDelegationShifted(0), first = firstKeyerOn(other, me);
    if (first < 0)
        return -1;
    chosen.keyDelegationLevel = static_cast<u8>(other);
    const LastKeyer last = lastKeyer(me, 0);
    if (levelOf(last, me, other) != other)
        last.choose(first);
    return last;
}

void CControlpanelState::chooseWhatStandsIn(TCmdDestObj object)
{
    const int keyer = keyerNumber({object.cd, object.co, 0});
    for (int row = 0; row < 4 && keyer >= 0; ++row)
        if (const u8 me = hasMenuPanel() ? object.cd : shownME(row);
            keyerOf(me, row) == keyer && !isInUse(lastKeyer(me, row)))
            chooseKeyer(me, keyer, row);
    for (const auto& [cd, last] :
         {std::pair<u8, u8&>{shownME(MENU_PANEL), chosen.lastTEChannel}, {CD_RECORDER, chosen.lastRRChannel}})
        if (inUse({cd, last}) == object)
            last = object.co;
}

TControlPanel::MaKE& CControlpanelState::maKE(int row)
{
    TControlPanel::MaKE* const all[] = {&chosen.maKEPP, &chosen.maKEME1, &chosen.maKEME2, &chosen.maKEME3};
    return *all[row & 3];
}

static int transitionValue(int me, u8 kw)
{
    const CMessageTarget* const transition =
        0 <= me && me <= CD_HALF_ME
            ? CDataBase::GetInstance()->GetEntryMsgTarget({static_cast<u8>(me), CTransi::INSTANCE})
            : nullptr;
    return transition != nullptr ? static_cast<int>(transition->value(kw)) : 0;
}

bool CControlpanelState::IsLayered(int me) { return transitionValue(me, CTransi::Layered) != 0; }

// The operator may have the rows fixed, or have them change places with the lever, so that it moves towards what comes.
bool CControlpanelState::IsPstAbovePgm(int row) const
{
    enum : u8 { PROGRAM_ABOVE, PRESET_ABOVE, WITH_THE_LEVER };
    if (row < 0 || row > 3 || environment->pgmPstMode != WITH_THE_LEVER)
        return row >= 0 && row <= 3 && environment->pgmPstMode == PRESET_ABOVE;
    return transitionValue(shownME(row), CTransi::FaderDirection) != 0;
}

// --- what a key delegation button stands for -----------------------------------------------------------------------

bool CControlpanelState::IsKeyPPDelShiftable() const
{
    return panelKeys().has.shiftedKeyers || (!isNorvexPanel() && environment->keyDelPPShiftable != 0);
}

bool CControlpanelState::IsKeyDelegationShifted(int row) const
{
    const u8 me = meOf(electronics::KEYER);
    return row == 0 && IsKeyPPDelShiftable() && me <= CD_HALF_ME && chosen.keyDelegationLevel != 0 &&
           firstKeyerOn(1, me) >= 0;
}

struct KeyerButtons {
    u8 co[8], ci[8];
};
static constexpr KeyerButtons PP{{0x20, 0x21, 0x22, NONE, 0x24, 0x25, 0x26, NONE}, {3, 4, 5, NONE, 8, 9, 10, NONE}},
    PP_WITH_KEY_4{{0x20, 0x21, 0x22, NONE, 0x23, 0x24, 0x25, NONE}, {3, 4, 5, NONE, 6, 8, 9, NONE}},
    PP_SHIFTABLE{{0x20, 0x21, 0x22, 0x23, 0x24, 0x25, 0x26, NONE}, {3, 4, 5, 6, 8, 9, 10, NONE}},
    ME{{0x20, 0x21, 0x22, NONE, 0x23, NONE, NONE, NONE}, {3, 4, 5, NONE, 6, NONE, NONE, NONE}},
    ME_SHIFTABLE{{0x20, 0x21, 0x22, 0x23, NONE, NONE, NONE, NONE}, {3, 4, 5, 6, NONE, NONE, NONE, NONE}};

// With the DSK delegation on, a button may stand for any keyer: 1 to 7 those of the program/preset M/E, then four of
// each M/E.
static CControlpanelState::KeyTarget delegatedDsk(int choice)
{
    if (choice < 8)
        return {CD_PP, static_cast<u8>(0x1F + choice), static_cast<u8>(choice + (choice < 5 ? 2 : 3))};
    if (choice < 24)
        return {static_cast<u8>(choice / 4 - 1), static_cast<u8>(0x20 + choice % 4), static_cast<u8>(3 + choice % 4)};
    return {NONE, NONE, NONE};
}

CControlpanelState::KeyTarget CControlpanelState::GetKeyTarget(int row, u8 me, int button) const
{
    if (button < 0 || button > 7)
        return {me, NONE, NONE};
    if (const u8 choice = environment->dskDelegation[button];
        row == 0 && environment->enableDskDelegation != 0 && choice != 0) {
        const KeyTarget target = delegatedDsk(choice);
        return isThere(target.cd) ? target : KeyTarget{NONE, NONE, NONE};
    }

    const bool hasKey4 = hasKeyer4(me);
    const bool isShiftable = IsKeyPPDelShiftable(), isPP = row == 0 && me == CD_PP;
    const auto pick = [&](bool isWithKey4) -> const KeyerButtons& {
        if (isPP)
            return isShiftable ? PP_SHIFTABLE : isWithKey4 ? PP_WITH_KEY_4 : PP;
        return isWithKey4 ? ME_SHIFTABLE : ME;
    };
    // The keyer follows what is fitted, its component index how the keys are delegated.
    const KeyerButtons& keyers = pick(isPP ? hasKey4 : row == 0 ? isShiftable : IsLayered(me) || hasKey4);
    const KeyerButtons& components = pick(isPP ? IsLayered(me) || hasKey4 : isShiftable);
    return {me, keyers.co[button], components.ci[button]};
}

// --- calibration, menu panel, names --------------------------------------------------------------------------------

void CControlpanelState::SetFaderAdjust(int fader, const TCpEnvironment::Fader& adjusted)
{
    if (fader < 0 || fader >= 5)
        return;
    environment->faderAdjust[fader] = adjusted;
}

void CControlpanelState::SetJoystickAdjust(int axis, int low, int middle, int high, bool isAdjusted)
{
    if (axis < 0 || axis >= 3)
        return;
    const auto word = [](int number) { return static_cast<s16>(number); };
    environment->joystickMin[axis] = word(low);
    environment->joystickMid[axis] = word(middle);
    environment->joystickMax[axis] = word(high);
    environment->joystickChecksum[axis] = word(low + middle + high);
    environment->joystickAdjusted = isAdjusted;
}

void CControlpanelState::SetYMenuButton(int button, bool isPressed)
{
    if (button < 0 || button >= 12)
        return;
    now.lastChangedButton = static_cast<u8>(button);
    ++now.buttonCount[button];
    assignBit(now.buttonState, button, isPressed);
}

const std::string& CControlpanelState::GetUserWipeName(int number) const
{
    static const std::string none;
    return number >= 0 && number < std::ssize(userWipeNames) ? userWipeNames[number] : none;
}

void CControlpanelState::SetUserWipeName(int number, std::string_view name)
{
    if (number >= 0 && number < std::ssize(userWipeNames))
        userWipeNames[number] = name.substr(0, 20);
}
