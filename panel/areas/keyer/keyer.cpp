#include "panel/areas/keyer/keyer.h"

#include "com/core/phases.h"
#include "com/model/keyer.h"
#include "com/model/me_settings.h"
#include "com/model/transition.h"
#include "com/system/system.h"
#include "panel/areas/keyer/equipment.h"
#include "panel/areas/panel_rows.h"
#include "panel/hardware/model.h"
#include "panel/hardware/router.h"
#include "platform/io/io.h"

#include <bitset>
#include <utility>

static constexpr int KEYS_OF_LEVEL = 4;

CKeyGroup::CKeyGroup(u8 newRow) : CMEControlAreaGroup(newRow, electronics::KEYER, KEYERS) {}

CKeyGroup* CKeyGroup::GetInstance(int row)
{
    return dynamic_cast<CKeyGroup*>(
        panelRouter().GetGroupFromLogAddr(electronics::addressOf(electronics::KEYER, 0, row)));
}

int keyerOfSection(int row)
{
    return std::max(panelState().keyerOf(panelState().meOf(row << 4 | electronics::KEYER), row), 0);
}

const char* CKeyGroup::GetName() const
{
    static constexpr const char* NAMES[] = {"KEYPP_GRP", "KEY1_GRP", "KEY2_GRP", "KEY3_GRP"};
    return NAMES[row];
}

// --- which keys choose which keyer -----------------------------------------------------------------------------------

// The labels of the other rows are 1 2 3 4, or on older panels B A 1 2.
int CKeyGroup::buttonOf(int key) const
{
    constexpr int FIRST_OF_FOUR = 0x16, BA12[] = {3, 2, 0, 1}, DIRECT[] = {0, 1, 2, 4, 5, 6};
    if (key < FIRST_CHOICE || key > LAST_CHOICE)
        return -1;
    const bool isShiftable = panelState().IsKeyPPDelShiftable();
    if (row == 0 && !isShiftable)
        return DIRECT[key - FIRST_CHOICE];
    const int place = key - FIRST_OF_FOUR;
    if (place < 0)
        return -1;
    if (row == 0)
        return place + (panelState().IsKeyDelegationShifted(0) ? KEYS_OF_LEVEL : 0);
    return panelState().environment->keyDel1234 != 0 ? place : BA12[place];
}

int CKeyGroup::programmed(int key) const
{
    constexpr int SECOND = FIRST_CHOICE + 1;
    if (buttonOf(key) >= 0)
        return FUNCTIONS + CHOOSE_KEYER;
    return key == SECOND ? FUNCTIONS + (row == 0 ? SECOND_LEVEL : CUT) : key;
}

TCmdDestObj CKeyGroup::keyerOn(int button) const
{
    const auto target = panelState().GetKeyTarget(row, GetMyCD(), button);
    return {target.cd, target.co};
}

// --- which keyer it works on -----------------------------------------------------------------------------------------

TDelegation CKeyGroup::GetCdCoFromDelegation(int delegation, u8) const
{
    if (delegation < 0 || delegation >= KEYERS)
        return {};
    return {static_cast<u8>(delegation / KEYERS_OF_ME), static_cast<u8>(FIRST_KEYER + delegation % KEYERS_OF_ME)};
}

int CKeyGroup::GetDelegationFromCdCo(const TDelegation& object) const
{
    const int number = object.co - FIRST_KEYER;
    return object.cd <= CD_HALF_ME && number >= 0 && number < KEYERS_OF_ME ? KEYERS_OF_ME * object.cd + number : -1;
}

int CKeyGroup::GetDelegation(int) const { return panelState().keyerOf(GetMyCD(), row); }

bool hasAlignmentCursor(TCmdDestObj keyer)
{
    const int state = valueOf(keyer, CKey::AutoAlign);
    return state == 1 || state == 3 || state == 5;
}

// --- priority --------------------------------------------------------------------------------------------------------

KeyerOrder orderOf(TCmdDestObj keyer)
{
    constexpr int LAYERS[] = {2, 3, 0, 1};  // keyer 3 is the lowest one
    const int number = keyer.co - FIRST_KEYER;
    if (CControlpanelState::IsLayered(keyer.cd))
        return {CTransi::LayerPriority, LAYERS[number], std::size(LAYERS)};
    return {CTransi::KeyPriority, number, 2 + isKeyerInUse({keyer.cd, KEYER_3}) + isKeyerInUse({keyer.cd, LAST_KEYER})};
}

// --- preview ---------------------------------------------------------------------------------------------------------

int componentOf(TCmdDestObj keyer)
{
    return keyer.co - FIRST_KEYER + (isExternalKeyer(keyer) ? VC_EXTERNAL_1 - 4 : VC_KEY_1);
}

TCmdDestObj keyerOf(u8 me, int component)
{
    const int first = component < VC_EXTERNAL_1 ? int{VC_KEY_1} : VC_EXTERNAL_1 - 4;
    return {me, static_cast<u8>(FIRST_KEYER + component - first)};
}

// The keyers outside count on from those of program/preset, as on the displays.
std::string nameOfKeyer(TCmdDestObj keyer, u8 shownMe)
{
    constexpr const char* MES[] = {"PP ", "ME1 ", "ME2 ", "ME3 ", "MEH "};
    const int number = keyer.co - FIRST_KEYER;
    if (isExternalKeyer(keyer))
        return "DSK " + std::to_string(number + hasKeyer4(CD_PP));
    const bool isOther = keyer.cd != shownMe && keyer.cd < std::size(MES);
    return (isOther ? MES[keyer.cd] : "") + std::string("KEY ") + std::to_string(number + 1);
}

int defaultPreviewOf(u8 me) { return valueOf({me, CMeMisc::INSTANCE}, CMeMisc::DefaultPreview); }
int permanentPreviewOf(u8 me) { return valueOf({me, CMeMisc::INSTANCE}, CMeMisc::PermDSK_PVW); }

void CKeyGroup::SwitchPreview(TCmdDestObj keyer, PreviewKind kind)
{
    if (isExternalKeyer(keyer) && keyer.cd != CD_PP)  // there are none
        return;
    // Not by `send`, which takes a keyer for chosen: the preview may only follow one that stands in for another.
    CCommandSender().Send(TO_MAINFRAME_AND_MACRO, AC_SET_ABSOLUTE, keyer, CKey::KeyPreview, static_cast<u8>(kind));
    if (kind == NO_PREVIEW && hasMask(keyer))
        CCommandSender().Send(TO_MAINFRAME_AND_MACRO, AC_SET_ABSOLUTE, keyer, CKey::MaskPreview, u8{0});
}

static int kindOf(TCmdDestObj keyer) { return isExternalKeyer(keyer) ? 0 : valueOf(keyer, CKey::KeyPreview); }

static void leavePreview(TCmdDestObj keyer)
{
    if (defaultPreviewOf(keyer.cd) == 0 || permanentPreviewOf(keyer.cd) == 0 || kindOf(keyer) == BLACK_AND_WHITE)
        CKeyGroup::SwitchPreview(keyer, NO_PREVIEW);
}

static void joinPreview(TCmdDestObj keyer, bool isAgain)
{
    const int permanent = permanentPreviewOf(keyer.cd);
    if (defaultPreviewOf(keyer.cd) != 1)
        return;
    if (permanent == 0)
        CKeyGroup::SwitchPreview(keyer, isAgain && kindOf(keyer) == BLACK_AND_WHITE ? BLACK_AND_WHITE : COLOUR);
    else if (isAgain)
        send(set(CMeMisc::PermDSK_PVW, permanent).to({keyer.cd, CMeMisc::INSTANCE}), 1);
}

using Keyers = std::bitset<CKeyGroup::KEYERS>;  // by their numbers
static Keyers previewed;                        // that were worked on when the previews went along last

// Of a row that has no keys for its keyer, those of the transition choose it. With a menu panel, one section serves all rows.
static Keyers workedOn()
{
    Keyers result;
    for (int i = 0; i < (hasMenuPanel() ? 1 : panelKeys().rows); ++i) {
        const int row = recordRow(i),
                  keyer = panelState().keyerOf(panelState().meOf(row << 4 | electronics::KEYER), row);
        if (keyer >= 0)
            result.set(static_cast<std::size_t>(keyer));
    }
    return result;
}

static void forEach(const Keyers& keyers, const std::function<void(TCmdDestObj)>& act)
{
    for (std::size_t i = 0; i < keyers.size(); ++i)
        if (keyers[i])
            act({static_cast<u8>(i / KEYERS_OF_ME), static_cast<u8>(FIRST_KEYER + i % KEYERS_OF_ME)});
}

void keepPreviews() { previewed = workedOn(); }

// A preview that has been switched on just before a key may not have been told yet.
void followPreviews(bool isByKey)
{
    if (panelState().now.isLocked != 0)
        return;
    const Keyers before = std::exchange(previewed, workedOn());
    if (operationPhase != OP_NORMAL || previewed == before)
        return;
    forEach(before & ~previewed, [isByKey](TCmdDestObj keyer) {
        if (isByKey || valueOf(keyer, CKey::KeyPreview) != 0)
            leavePreview(keyer);
    });
    forEach(previewed & ~before, [](TCmdDestObj keyer) { joinPreview(keyer, false); });
}

void followDefaultPreview(u8 me)
{
    forEach(workedOn(), [me](TCmdDestObj keyer) {
        if (keyer.cd == me)
            joinPreview(keyer, true);
    });
}

// Whoever chooses another keyer takes the last one out of the preview, and brings his own into it, even while other rows
// work on them.
bool CKeyGroup::SetDelegation(const TDelegation& to)
{
    const int keyer = GetDelegationFromCdCo(to), before = GetDelegation(0);
    if (keyer < 0 || !IsGroupEnabled())
        return false;
    const bool wasWorkedOn = previewed[static_cast<std::size_t>(keyer)];
    panelState().chooseKeyer(GetMyCD(), keyer, row);
    const bool isAgain = GetDelegation(0) == before;
    if (!isAgain && workedOn()[static_cast<std::size_t>(before)])
        leavePreview(GetCdCoFromDelegation(before, 0).address());
    followPreviews(true);
    if (wasWorkedOn && GetDelegation(0) == keyer)
        joinPreview(to.address(), isAgain);
    return true;
}

void CKeyGroup::TogglePermanentKeyPreviewKeyers(TCmdDestObj keyer)
{
    if (defaultPreviewOf(keyer.cd) == 1 && !isExternalKeyer(keyer))
        send(set(CMeMisc::PermDSK_PVW, permanentPreviewOf(keyer.cd) ^ 1 << (keyer.co - FIRST_KEYER))
                 .to({keyer.cd, CMeMisc::INSTANCE}),
             1);
}

// --- digipots --------------------------------------------------------------------------------------------------------

bool CKeyGroup::selectsChroma(const Place& place) const
{
    return place.delegation >= 0 && place.delegation < KEYERS && chromaSelect[place.delegation] &&
           valueOf(place.object.address(), CKey::KeyMode) == CKey::CHROMA_KEY;
}

void followKeyMode(TCmdDestObj keyer)
{
    for (int row = 0; row < PANEL_ROWS && valueOf(keyer, CKey::KeyMode) != CKey::CHROMA_KEY; ++row)
        if (CKeyGroup* const section = CKeyGroup::GetInstance(row))
            section->selectChroma(section->GetDelegationFromCdCo({keyer.cd, keyer.co}), false);
}

// Beside a mainframe with a recorder, what would be the sides of the selectivity belongs to masks and shadows.
CKeyGroup::DigipotMode CKeyGroup::digipotMode(const Place& place) const
{
    const TCmdDestObj keyer = place.object.address();
    const auto linear = [keyer](u8 kw) { return valueOf(keyer, kw) != 0 ? CLEANUP_AND_DENSITY : CLIP_AND_GAIN; };
    switch (valueOf(keyer, CKey::KeyMode)) {
    case CKey::CHROMA_KEY:
        return !selectsChroma(place)                  ? linear(CKey::CDChromaKey)
               : CSystem::GetInstance()->IsNorvexMF() ? CHROMA_ALONE
                                                      : SELECTIVITY;
    case CKey::LUMINANCE_KEY:
        return linear(CKey::CDLuminanceKey);
    case CKey::ADDITIVE_KEY:
        return linear(CKey::CDAdditiveKey);
    case CKey::PATTERN_KEY_1:
    case CKey::PATTERN_KEY_2:
        return PATTERN_SIZE;
    case CKey::MASK_KEY: {
        constexpr Range patterns{CKey::MASK_PATTERN_1, CKey::MASK_PATTERN_2};
        const bool hasPattern = patterns.has(valueOf(keyer, CKey::MaskType));
        return hasPattern || CSystem::GetInstance()->IsNorvexMF() ? PATTERN_SIZE : OPACITY;
    }
    default:
        return NOTHING;
    }
}

bool CKeyGroup::OnShowState()
{
    io::printf("CKeyGroup\n%smyIDX=0x%-2.2x\nmyCD =0x%-2.2x\n%s", STARS, row, GetMyCD(), STARS);
    return true;
}
