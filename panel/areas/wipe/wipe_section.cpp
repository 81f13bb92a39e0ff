#include "panel/areas/wipe/wipe_section.h"

#include "com/core/database.h"
#include "com/devices/external_dve.h"
#include "com/effects/dve_channel.h"
#include "com/effects/dve_effects.h"
#include "com/effects/master.h"
#include "com/model/transition.h"
#include "com/model/wipe.h"
#include "panel/areas/auto_delegation.h"
#include "panel/areas/aux/soft_keys.h"
#include "panel/areas/copying.h"
#include "panel/hardware/lamps.h"
#include "panel/state/panel_state.h"
#include "platform/io/io.h"

#include <algorithm>
#include <vector>

using Section = CWipeGroup;

// --- what it works on ------------------------------------------------------------------------------------------------

enum Kind { GENERATOR, DPM, EXTERNAL_DVE, DVE_CHANNEL };
static constexpr int OF_ME = 7, FIRST_DVE = 28, FIRST_DVE_CHANNEL = 30;

TCmdDestObj CWipeGroup::objectOf(int number)
{
    static constexpr u8 INSTANCES[OF_ME] = {0x10, 0x11, 0x18, 0x19, 0x1A, 0x1B, CTEMaster::INSTANCE};
    if (number < 0 || number >= OBJECTS)
        return {0xFF, 0xFF};
    if (number >= FIRST_DVE_CHANNEL)
        return {CD_DVE, static_cast<u8>(CDVxChannel::FIRST + number - FIRST_DVE_CHANNEL)};
    if (number >= FIRST_DVE)
        return {CD_DVE, static_cast<u8>(1 + number - FIRST_DVE)};
    return {static_cast<u8>(number / OF_ME), INSTANCES[number % OF_ME]};
}

int CWipeGroup::numberOf(TCmdDestObj object)
{
    for (int number = 0; number < OBJECTS; ++number)
        if (objectOf(number) == object)
            return number;
    return -1;
}

static Kind kindOf(TCmdDestObj object)
{
    if (object.cd == CD_DVE)
        return object.co < CDVxChannel::FIRST ? EXTERNAL_DVE : DVE_CHANNEL;
    return object.co == CTEMaster::INSTANCE ? DPM : GENERATOR;
}

int CWipeGroup::GetDelegation(int) const
{
    const TControlPanel& chosen = panelState().chosen;
    return std::min<int>(chosen.wipeDelegation, OBJECTS - 1) * LEVELS + (chosen.wipeTrickLevel & (LEVELS - 1));
}

TDelegation CWipeGroup::GetCdCoFromDelegation(int delegation, u8) const
{
    return TDelegation{objectOf(delegation / LEVELS)}.onLevel(delegation % LEVELS);
}

bool CWipeGroup::SetDelegation(const TDelegation& to)
{
    const int number = numberOf(to.address());
    if (number < 0)
        traceFrom(1, "Wrong wipe del : cd=0x%-2.2x co=0x%-2.2x\n", to.cd, to.co);
    traceFrom(1, "CWipeGroup::SetDelegation() : del=%d\n", number);
    if (number < 0 || !IsGroupEnabled())
        return false;
    panelState().chosen.wipeDelegation = static_cast<u8>(number);
    followPattern(to.address());
    return true;
}

// --- patterns --------------------------------------------------------------------------------------------------------

u16 GetPatternIndex(int level, int trick)
{
    // clang-format off
    static constexpr u16 PATTERNS[][Section::TRICKS] = {
        {  1,   3,  41, 119, 132,  85,   2,   4,  42, 120, 133,  86,  21,   5,  45,
         122, 138,  80,  22,   6,  46, 124, 134,  95, 101,   7, 102, 130, 135,  94},
        { 29, 194, 100, 103, 128, 148,  30, 191, 110,  61, 143, 142,   9, 192, 152,
          62, 144, 146,  26, 193, 136,  63, 145, 147,  25, 196,  47,  64, 137, 151},
        {210, 204, 244, 119, 132,  85, 211, 201, 247, 120, 133,  87, 213, 202,   0,
         122, 138,  81, 214, 203,   0, 124, 134,  82, 205, 207, 100, 130, 135,  93},
    };
    // clang-format on
    return level >= 0 && level < Section::USER_WIPES && trick >= 0 && trick < Section::TRICKS ? PATTERNS[level][trick]
                                                                                              : 0;
}

static int effectOf(const CDVxChannel& channel)
{
    const CDVxCommon* const effects = CDataBase::GetInstance()->GetEntry(CDVxCommon::ADDRESS);
    return effects != nullptr ? effects->GetCurrentEffect(channel.channel()) : -1;
}

static bool isOnLevel(int pattern, int level)
{
    for (int trick = 0; trick < Section::TRICKS; ++trick)
        if (GetPatternIndex(level, trick) == pattern)
            return true;
    return false;
}

// The half M/E's generators aren't worked on here.
static int placeOf(TCmdDestObj generator)
{
    constexpr int GENERATORS = 6;
    const int number = Section::numberOf(generator), place = number % OF_ME;
    return number >= 0 && number < FIRST_DVE && place < GENERATORS ? GENERATORS * (number / OF_ME) + place : -1;
}

void followUserWipe(TCmdDestObj generator, UserWipe now)
{
    const int place = placeOf(generator);
    if (place < 0)
        return;
    u8& plain = panelState().chosen.plainWipes[place / 8];
    const int bit = 1 << place % 8;
    plain = static_cast<u8>(now == IS_OVER ? plain | bit : plain & ~bit);
}

static int userWipeOf(const CWipe& wipe)  // 0: none
{
    const int place = placeOf(wipe.GetCmdDestObj());
    const bool isOver = place >= 0 && (panelState().chosen.plainWipes[place / 8] >> place % 8 & 1) != 0;
    return isOver ? 0 : wipe.record<TWipe>().patNoUser;
}

// Some patterns stand on two levels: the one that is shown comes first. -1: on none.
static int levelOf(const CVideoObject& object, u8 keyword, int shown)
{
    const auto* const wipe = dynamic_cast<const CWipe*>(&object);
    if (const auto* const channel = dynamic_cast<const CDVxChannel*>(&object))
        return effectOf(*channel) / Section::TRICKS;
    if (wipe == nullptr) {
        const auto* const dve = dynamic_cast<const CExtDve*>(&object);
        return dve != nullptr ? static_cast<int>(dve->value(CExtDve::EffectNo)) / Section::TRICKS : -1;
    }
    const int pattern = wipe->record<TWipe>().patNo;
    if (userWipeOf(*wipe) != 0)
        return Section::USER_WIPES;
    if (keyword == CWipe::PatternNoUser)
        return -1;
    if (isOnLevel(pattern, shown))
        return shown;
    for (int level = 0; level < Section::USER_WIPES; ++level)
        if (isOnLevel(pattern, level))
            return level;
    return -1;
}

void followPattern(TCmdDestObj object, u8 keyword)
{
    TControlPanel& chosen = panelState().chosen;
    const CVideoObject* const shown = CDataBase::GetInstance()->GetEntryVideoObject(object);
    if (shown == nullptr || Section::numberOf(object) != chosen.wipeDelegation || kindOf(object) == DPM)
        return;
    if (const int level = levelOf(*shown, keyword, chosen.wipeTrickLevel); level >= 0 && level < Section::LEVELS)
        chosen.wipeTrickLevel = static_cast<u8>(level);
}

// A generator keeps the number of a user wipe while plain patterns follow, so the level stays that has the pattern.
void findPattern()
{
    const TControlPanel& chosen = panelState().chosen;
    const TCmdDestObj object = Section::objectOf(chosen.wipeDelegation);
    const CVideoObject* const shown = CDataBase::GetInstance()->GetEntryVideoObject(object);
    const auto* const wipe = dynamic_cast<const CWipe*>(shown);
    if (wipe == nullptr || !isOnLevel(wipe->record<TWipe>().patNo, chosen.wipeTrickLevel))
        followPattern(object);
}

// The keys stand in rows of five, the tricks are counted down the columns.
static int trickOf(const Place& place) { return 6 * (place.index % 5) + place.index / 5; }
static int effectOn(const Place& place) { return Section::TRICKS * place.object.level + trickOf(place); }

static const CWipe* wipeOf(const Place& place) { return CDataBase::GetInstance()->GetEntry(place.object.address()); }

static Command CmdFunc_Trick(const Section&, const Place& place)
{
    constexpr int OF_EXTERNAL_DVE = std::size(TAppSetDve{}.effects);
    const int trick = trickOf(place), level = place.object.level, number = effectOn(place);
    switch (kindOf(place.object.address())) {
    case EXTERNAL_DVE:
        return number < OF_EXTERNAL_DVE ? set(CExtDve::EffectNo, number) : Command{};
    case DVE_CHANNEL:
        return set(CDVxCommon::LoadPlay, number).to(CDVxCommon::ADDRESS);
    case DPM:
        return number < CTEMaster::EFFECTS ? set(CTEMaster::RecallRegister, number) : Command{};
    default:
        return level == Section::USER_WIPES ? set(CWipe::PatternNoUser, trick + 1)
                                            : set(CWipe::PatternNo, GetPatternIndex(level, trick));
    }
}

// An effect may run on some channels alone, and a user wipe is over when a plain pattern follows.
static Lamp isTrick(const Section& section, const Place& place)
{
    const TCmdDestObj object = place.object.address();
    if (kindOf(object) == DVE_CHANNEL) {
        const CDVxChannel* const channel = CDataBase::GetInstance()->GetEntry(object);
        return Lamp(channel != nullptr && effectOf(*channel) == effectOn(place));
    }
    if (kindOf(object) == GENERATOR && place.object.level == Section::USER_WIPES) {
        const CWipe* const wipe = wipeOf(place);
        return Lamp(wipe != nullptr && userWipeOf(*wipe) == trickOf(place) + 1);
    }
    return Lamp(isSet(CmdFunc_Trick(section, place).to(object)));
}

static void CmdFunc_2ndRotUser(Section&, const Touch& touch)
{
    u8& level = panelState().chosen.wipeTrickLevel;
    level = static_cast<u8>(level == touch.argument ? 0 : touch.argument);
}
static void showLevel(Section&, const Touch&)
{
    CAutoDelegation::SetWipeTrickLevelSidepanelDelegation(panelState().chosen.wipeTrickLevel);
}
static Lamp isLevel(const Place& place) { return Lamp(panelState().chosen.wipeTrickLevel == place.argument); }

// --- modifiers -------------------------------------------------------------------------------------------------------

static Command modify(const Place& place)
{
    return kindOf(place.object.address()) == GENERATOR ? toggle(static_cast<u8>(place.argument)) : Command{};
}

static void showPosition(Section&, const Touch& touch)
{
    if (const CWipe* const wipe = wipeOf(touch); wipe != nullptr && CWipe::IsPosAvail(wipe->record<TWipe>().patNo))
        CAutoDelegation::DelegateToPositioner({touch.object.cd, touch.object.co, CWipe::PositionH});
}

// Norvex mainframes turn the transition's colours round, whichever generator is worked on.
static Command reverse(const Place& place)
{
    if (kindOf(place.object.address()) != GENERATOR)
        return {};
    if ((mainframeKind() & NORVEX_MF) == 0)
        return toggle(static_cast<u8>(place.argument));
    const u8 kw = place.argument == CWipe::Reverse ? CTransi::ColorDirection : CTransi::ColorFlipFlop;
    return toggle(kw).to({place.object.cd, CTransi::INSTANCE});
}

static Command CmdFunc_ModifReset(const Place& place)
{
    return kindOf(place.object.address()) == GENERATOR ? event(CWipe::ResetModifiers) : Command{};
}
static void flash(Section& section, const Touch& touch) { panelLamps().Flash(section.address(touch.number)); }

// --- which object ----------------------------------------------------------------------------------------------------

static constexpr int FIRST_KEY = 0x27;
static constexpr u8 NUMBERS[] = {7, 8, 14, 15, 21, 22, 0, 1};  // of the keys from there on

static void CmdFunc_Wipe(Section& section, const Touch& touch)
{
    if (MagicButtonsPressed(MAGIC_ARROWS_MATTE1))
        SetMenuDelegation(Section::objectOf(NUMBERS[touch.index]));
    const auto end = [&](int index) {
        return CopyEnd{Section::objectOf(NUMBERS[index]), section.address(FIRST_KEY + index)};
    };
    std::vector<CopyEnd> others;
    for (int index = 0; index < std::ssize(NUMBERS); ++index)
        if (index != touch.index)
            others.push_back(end(index));
    if (const auto source = onlyHeld(others))
        CopyVideoObject(*source, end(touch.index));
}

static void follow(Section&, const Touch& touch)
{
    CAutoDelegation().AutoDelegation(Section::objectOf(NUMBERS[touch.index]), openMenus);
    CAutoDelegation::SetWipeTrickLevelSidepanelDelegation(panelState().chosen.wipeTrickLevel);
}
static Lamp isWipe(const Place& place) { return Lamp(panelState().chosen.wipeDelegation == NUMBERS[place.index]); }

static TCmdDestObj dveOf(const Place& place) { return {CD_DVE, panelState().chosen.wipeDve[place.index]}; }
static void CmdFunc_DVE(Section& section, const Touch& touch)
{
    const TCmdDestObj dve = dveOf(touch);
    section.SetDelegation({dve.cd, dve.co});
}
static void followDve(Section&, const Touch& touch)
{
    if (Section::numberOf(dveOf(touch)) >= 0)
        CAutoDelegation().AutoDelegation(dveOf(touch), openMenus);
}
static Lamp isDve(const Place& place)
{
    return Lamp(Section::objectOf(panelState().chosen.wipeDelegation) == dveOf(place));
}

// --- names -----------------------------------------------------------------------------------------------------------

static std::string trickName(const Section& section, const Place& place)
{
    const int trick = trickOf(place), level = place.object.level;
    if (!CmdFunc_Trick(section, place))
        return "";
    if (kindOf(place.object.address()) != GENERATOR)
        return "EFF " + std::to_string(effectOn(place));
    return level == Section::USER_WIPES ? "USER " + std::to_string(trick + 1)
                                        : std::to_string(GetPatternIndex(level, trick));
}

// Only wipes have modifiers.
static const char* modifierName(const Place& place)
{
    constexpr const char* NAMES[] = {"EXT POS", "POS", "NORM REV", "REV"};
    if (kindOf(place.object.address()) != GENERATOR)
        return "";
    return place.number == 0x2F ? "PATT MEMO" : place.number == 0x30 ? "RESET" : NAMES[place.number - 0x21];
}

static std::string dveName(const Place& place)
{
    const TCmdDestObj dve = dveOf(place);
    if (Section::numberOf(dve) < 0)
        return "";
    const bool isChannel = dve.co >= CDVxChannel::FIRST;
    return (isChannel ? "DVX " : "DVE ") + std::to_string(isChannel ? dve.co - CDVxChannel::FIRST + 1 : int{dve.co});
}

Rows CWipeGroup::keys() const
{
    // clang-format off
    static constexpr auto all = rows<CWipeGroup>({
        {{0x00, 0x1D}, names<trickName>, sends<CmdFunc_Trick>},
        {0x1E, "LEVEL 1", calls<CmdFunc_2ndRotUser>, delegates<showLevel>, lit<isLevel>, 1},
        {0x1F, "LEVEL 2", calls<CmdFunc_2ndRotUser>, delegates<showLevel>, lit<isLevel>, 2},
        {0x20, "USER", calls<CmdFunc_2ndRotUser>, delegates<showLevel>, lit<isLevel>, 3},
        {0x21, names<modifierName>, sends<modify>, delegates<showPosition>, CWipe::CpExtPositionOn},
        {0x22, names<modifierName>, sends<modify>, delegates<showPosition>, CWipe::CpPositionOn},
        {0x23, names<modifierName>, sends<reverse>, CWipe::NormalReverse},
        {0x24, names<modifierName>, sends<reverse>, CWipe::Reverse},
        {{0x25, 0x26}, names<dveName>, calls<CmdFunc_DVE>, delegates<followDve>, lit<isDve>},
        {{0x27, 0x2E}, "ME1 W1|ME1 W2|ME2 W1|ME2 W2|ME3 W1|ME3 W2|PP W1|PP W2", calls<CmdFunc_Wipe>, delegates<follow>, lit<isWipe>},
        {0x2F, names<modifierName>, sends<modify>, CWipe::PatternMemoryOn},
        {0x30, names<modifierName>, sends<CmdFunc_ModifReset>, calls<flash>},
    });
    // clang-format on
    return all;
}

Rows CWipeGroup::lamps() const
{
    static constexpr auto all = rows<CWipeGroup>({{{0x00, 0x1D}, lit<isTrick>}});
    return all;
}

bool CWipeGroup::OnShowState()
{
    const TControlPanel& chosen = panelState().chosen;
    io::printf("CWipeGroup\n%sDelegation=%d (0x%-2.2x)\nTrickLevel=%d\n%s", STARS, chosen.wipeDelegation,
               chosen.wipeDelegation, chosen.wipeTrickLevel, STARS);
    return true;
}
