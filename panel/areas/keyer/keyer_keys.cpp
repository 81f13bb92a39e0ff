#include "panel/areas/keyer/keyer.h"

#include "com/core/database.h"
#include "com/core/panel.h"
#include "com/core/shared_numbers.h"
#include "com/effects/channel.h"
#include "com/logs/error_log.h"
#include "com/messages/command.h"
#include "com/model/keyer.h"
#include "com/model/me_settings.h"
#include "com/model/transition.h"
#include "com/model/wipe.h"
#include "com/system/system.h"
#include "panel/areas/auto_delegation.h"
#include "panel/areas/bus_rows/key_row.h"
#include "panel/areas/copying.h"
#include "panel/areas/keyer/equipment.h"
#include "panel/areas/panel_rows.h"
#include "panel/hardware/router.h"

#include <vector>

using Section = CKeyGroup;

static constexpr u8 ANY_LINEAR_KEY = 0x12, FIXED_LINEAR_KEY = 0x13;

static int numberOf(const Place& place) { return place.object.co - FIRST_KEYER; }
static bool isExternal(const Place& place) { return isExternalKeyer(place.object.address()); }
static bool isAmericanized() { return CSystem::GetInstance()->IsAmericanizedKey(); }
static bool isNorvex() { return CSystem::GetInstance()->IsNorvexMF(); }

// --- which menus follow ----------------------------------------------------------------------------------------------

namespace {

// The keyers outside have no pages.
void open(const Touch& touch, SidePanelMenu menu, int page = -1, int part = -1)
{
    const auto [cd, co] = touch.object.address();
    CAutoDelegation::DelegateToSidepanel({cd, co}, menu);
    if (page >= 0 && !isExternal(touch))
        CAutoDelegation::DelegateToYMenu({cd, co, page, part});
}

void showKeyer(const Section& section, const Touch& touch, SidePanelMenu menu, int page)
{
    CAutoDelegation().AutoDelegation(touch.object.address(), keepMenus, section.row);
    open(touch, menu, page);
}
void showFreeze(const Section& section, const Touch& touch)
{
    showKeyer(section, touch, SidePanelMenu::KEYER, MID_KEY_FREEZE);
}
void showChromaKey(const Section& section, const Touch& touch)
{
    showKeyer(section, touch, SidePanelMenu::CHROMA_KEY, MID_KEY_MODE);
}
void showLinearKey(const Section& section, const Touch& touch)
{
    showKeyer(section, touch, SidePanelMenu::KEYER, MID_KEY_MODE);
}

void moveMask(const Touch& touch)
{
    CAutoDelegation::DelegateToPositioner({touch.object.cd, touch.object.co, CKey::MaskPosH});
}

SidePanelMenu maskMenu() { return isNorvex() ? SidePanelMenu::KEYER : SidePanelMenu::MASK; }

}  // namespace

// --- plain switches --------------------------------------------------------------------------------------------------

static Command CmdFunc_BordOn(const Place& place)
{
    const bool hasBorder =
        CSystem::GetInstance()->GetSysOptionKeyFullblown(place.object.cd, static_cast<u8>(numberOf(place)));
    return hasBorder && (!isNorvex() || valueAt(place, CKey::KeyMode) == CKey::MASK_KEY) ? toggle(CKey::BorderOn)
                                                                                         : Command{};
}
static void showBorder(const Touch& touch)
{
    const TCmdDestObj keyer = touch.object.address();
    if (valueAt(touch, CKey::BorderOn) != 0)  // as it was before the press
        return;
    CAutoDelegation().DelegateToMatte(keyer, CAutoDelegation::border);
    CAutoDelegation::DelegateToShadowStore(keyer);
    open(touch, SidePanelMenu::KEYER, MID_KEY_MODE);
}

static Command CmdFunc_Cursor(const Place& place)
{
    const bool isReady = valueAt(place, CKey::KeyMode) == CKey::CHROMA_KEY;
    return isReady && valueAt(place, CKey::AutoAlign) <= 1 ? toggle(CKey::AutoAlign) : Command{};
}
static void showCursor(const Touch& touch)
{
    if (valueAt(touch, CKey::AutoAlign) != 0)
        return;
    CAutoDelegation::DelegateToPositioner({touch.object.cd, touch.object.co, CKey::AutoCurPosH});
    open(touch, SidePanelMenu::CHROMA_KEY, MID_KEY_MODE);
}

static void CmdFunc_Auto(const Touch& touch)
{
    const TCmdDestObj keyer = touch.object.address();
    const bool isThere = isKeyerInUse(keyer) || (keyer.co == KEYER_3 && isKeyerInUse({keyer.cd, LAST_KEYER}));
    const int now = valueAt(touch, CKey::AutoAlign);
    if (isThere)
        send(set(CKey::AutoAlign, now <= 1 ? now + 2 : 0).to(keyer), 1);
}

static void CmdFunc_ChrSel(Section& section, const Touch& touch)
{
    if (valueAt(touch, CKey::KeyMode) == CKey::CHROMA_KEY)
        section.selectChroma(touch.delegation, !section.selectsChroma(touch));
}

static void CmdFunc_KeyInv(const Touch& touch)
{
    const bool isMask = valueAt(touch, CKey::KeyMode) == CKey::MASK_KEY && !isNorvex();
    const int now = valueAt(touch, isMask ? CKey::MaskInvert : CKey::KeyInvert);
    send(set(CKey::KeyInvert, now == 0 ? 1 : 0).to(touch.object.address()), 1);
}

// --- fade and priority -----------------------------------------------------------------------------------------------

// In one style the first key fades the foreground, and the second one moves the keyer one place on. In the other style
// the second key fades, and the first one is held to give priorities.
static bool isFadeKey(const Place& place) { return isAmericanized() == (place.number == Section::KEY_OVER); }

bool fadesForeground(const Place& place)
{
    const int mode = valueAt(place, CKey::KeyMode);
    return isFadeKey(place) && (isAmericanized() ? mode != CKey::LUMINANCE_KEY : mode == CKey::CHROMA_KEY);
}

static Command toggleFade(const Place& place)
{
    return fadesForeground(place) ? toggle(CKey::ForegroundFade) : Command{};
}

static Press beginFadePriorities(Section& section, const Touch& touch)
{
    if (!isAmericanized())
        return goesOn;
    section.nextFadePriority = Section::HIGHEST;
    open(touch, SidePanelMenu::KEYER, MID_KEY_PRIORITY_MISC);
    return isTaken;
}

static Press CmdFunc_KeyOver(const Touch& touch)
{
    if (isAmericanized())
        return goesOn;
    if (isExternal(touch))
        return isTaken;
    const TCmdDestObj transition{touch.object.cd, CTransi::INSTANCE};
    const auto [kw, place, places] = orderOf(touch.object.address());
    send(set(kw, place, (valueOf(transition, kw, place) + 1) % places).to(transition), 1);
    return isTaken;
}

static void CmdFunc_KeyPrio(Section& section, const Touch& touch)
{
    section.nextPreviewPriority = Section::HIGHEST;
    open(touch, SidePanelMenu::KEYER, MID_KEY_PRIORITY_MISC);
}

// --- masks -----------------------------------------------------------------------------------------------------------

static Press refuseMask(const Touch& touch)
{
    const auto [me, co] = touch.object.address();
    const bool isLayered = touch.number == Section::MASK_ON && CControlpanelState::IsLayered(me);
    return co == LAST_KEYER && (isLayered || CSystem::GetInstance()->GetSysOptionHDKey4(me)) ? isTaken : goesOn;
}

static void CmdFunc_MaskOn(const Touch& touch) { send(toggle(CKey::MaskOn).to(touch.object.address()), 1); }
static void showMask(const Touch& touch)
{
    const bool isLinear = Range(CKey::CHROMA_KEY, CKey::ADDITIVE_KEY).has(valueAt(touch, CKey::KeyMode));
    if (isExternal(touch) || !isLinear || valueAt(touch, CKey::MaskOn) != 0)
        return;
    CAutoDelegation().DelegateToMask(touch.object.address());
    moveMask(touch);
    open(touch, maskMenu());
}

// The positioner moves the pattern that the key is cut with.
static void showMaskKey(const Touch& touch)
{
    constexpr int FROM_KEYER_TO_WIPE = 8;
    const auto [me, co] = touch.object.address();
    CAutoDelegation().DelegateToMask({me, co});
    const int pattern = valueAt(touch, CKey::PresetPatternType);
    if (!isNorvex()) {
        moveMask(touch);
    } else if (pattern == CKey::NORVEX_KEY_WIPE || isTransitionWipe(pattern)) {
        const u8 wipe = static_cast<u8>(pattern == CKey::NORVEX_KEY_WIPE ? co - FROM_KEYER_TO_WIPE : pattern);
        CAutoDelegation::DelegateToPositioner({me, wipe, CWipe::PositionH});
        CAutoDelegation().AutoDelegation({me, wipe});
    }
    open(touch, maskMenu(), MID_KEY_MODE);
}

static void toggleMask(const Touch& touch)  // argument: its keyword
{
    const bool isInhibiting = touch.argument == CKey::InhibitMaskOn;
    send(toggle(static_cast<u8>(touch.argument)).to(touch.object.address()), 1);
    open(touch, SidePanelMenu::NORVEX_MASK, MID_KEY_MASK, isInhibiting ? 4 : 0);
    if (valueAt(touch, isInhibiting ? CKey::InhibitMaskType : CKey::MaskType) == CKey::NORVEX_BOX)
        moveMask(touch);
}

// --- sources ---------------------------------------------------------------------------------------------------------

static bool switchesBack(const Place& place) { return isNorvexPanel() && valueAt(place, CKey::FillMatte) != 0; }

static Command CmdFunc_Matte(const Place& place)
{
    return switchesBack(place)                    ? toggle(CKey::FillMatte)
           : hasFillMatte(place.object.address()) ? set(CKey::FillMatte, 1)
                                                  : Command{};
}
static void showMatte(const Touch& touch)
{
    if (!switchesBack(touch))
        CAutoDelegation().DelegateToMatte(touch.object.address(), CAutoDelegation::fill, openMenus);
}

// The aux section serves keyers 3, fill or key. It selects key signals only while the key is held, also those of a keyer
// that was chosen meanwhile.
static void leadAuxSection(const Touch& touch)
{
    CPanelSection* const section = panelRouter().GetGroupFromLogAddr(electronics::addressOf(electronics::AUX, 0));
    const TDelegation now = section != nullptr ? section->worksOn(0) : TDelegation{};
    const bool isPress = touch.value != 0, isThird = Range(CD_ME1, CD_ME3).has(now.cd) && now.co == KEYER_3;
    if (isThird && (!isPress || now.address() == touch.object.address()))
        section->SetDelegation(
            TDelegation{now.address(), isPress ? CKey::KeySource : CKey::FillSource}.onLevel(now.level));
}

// Bus rows and displays look at the key themselves.
static void CmdFunc_CouplSplit(Section& section, const Touch& touch)
{
    section.isSplitting = touch.value != 0;
    leadAuxSection(touch);
    if (touch.value != 0 && !isAmericanized() && valueAt(touch, CKey::CoupledMode) == KEY_SOURCE)
        send(set(CKey::CoupledMode, FILL_IS_KEY).to(touch.object.address()), 1);
    for (int row = 0; touch.value == 0 && row < PANEL_ROWS; ++row)
        if (CXBarPPGroup* const keys = CXBarPPGroup::GetInstance(row))
            keys->unlatchShift();
}

// In one style the key bus is the fill again when it is pressed once more. In the other one it ends the splitting, also
// while that key is still held.
static void CmdFunc_KeyBus(Section& section, const Touch& touch)
{
    const bool isBack = isAmericanized() && valueAt(touch, CKey::CoupledMode) == KEY_SOURCE;
    if (!isAmericanized()) {
        Touch release = touch;
        release.value = 0;
        CmdFunc_CouplSplit(section, release);
    }
    send(set(CKey::CoupledMode, isBack ? FILL_IS_KEY : KEY_SOURCE).to(touch.object.address()), 1);
}

// --- key modes -------------------------------------------------------------------------------------------------------

// Both linear keys together choose a mode of their own.
static Command linearKey(const Section& section, const Place& place)
{
    const bool isAdditive = place.number == Section::ADDITIVE;
    if (section.isHeldWithTouch(isAdditive ? Section::LUMINANCE : Section::ADDITIVE))
        return set(CKey::KeyMode, isAmericanized() ? int{CKey::ADDITIVE_KEY} : int{ANY_LINEAR_KEY});
    if (!isAdditive)
        return set(CKey::KeyMode, CKey::LUMINANCE_KEY);
    return set(CKey::KeyMode, isAmericanized() ? int{FIXED_LINEAR_KEY} : int{CKey::ADDITIVE_KEY});
}

static Command patternKey(const Place& place)  // argument: the mode of the first key
{
    return set(CKey::KeyMode, place.argument + place.index);
}
static void showPattern(const Touch& touch)
{
    const int pattern = touch.number - Section::PATTERN_1;
    CAutoDelegation().AutoDelegation({touch.object.cd, static_cast<u8>(FIRST_WIPE + pattern)}, openMenus);
    CAutoDelegation::SetWipeTrickLevelSidepanelDelegation(panelState().chosen.wipeTrickLevel);
}

// --- effect ----------------------------------------------------------------------------------------------------------

static Command CmdFunc_DPM(const Place& place) { return place.object.cd > CD_ME3 ? Command{} : toggle(CKey::DpmOn); }
static void showEffect(const Touch& touch)
{
    const TCmdDestObj channel{touch.object.cd, static_cast<u8>(CTEChannelVidObj::FIRST_INSTANCE + numberOf(touch))};
    if (valueAt(touch, CKey::DpmOn) != 0)
        return;
    CAutoDelegation::DelegateToSidepanel(channel, SidePanelMenu::EFFECT);
    CAutoDelegation::DelegateToYMenu({channel.cd, channel.co, MID_DPM});
    CAutoDelegation::DelegateToEffect(touch.object.address());
}

// --- preview ---------------------------------------------------------------------------------------------------------

// A satellite panel may look at another keyer than the section works on: that stays with its own. When the section has been
// led to another one while the key was held, its release does nothing else.
static void CmdFunc_KeyPVW(Section& section, const Touch& touch)
{
    const bool isPress = touch.value != 0, isWithArrows = MagicButtonsPressed(MAGIC_ARROWS);
    const TCmdDestObj keyer = touch.object.address(), settings{keyer.cd, CMeMisc::INSTANCE};
    const int now = valueAt(touch, CKey::KeyPreview), mode = defaultPreviewOf(keyer.cd);
    if (section.traces(Section::TRACE_KEYS))
        DebugPrint("CKeyGroup::CmdFunc_KeyPVW() : pvwMode=%d pcMeMisc=%p\n", mode,
                   static_cast<const void*>(CDataBase::GetInstance()->GetEntryVideoObject(settings)));
    if (isPress)
        section.wasPreviewKeyUsed = isWithArrows;
    if (isWithArrows) {
        if (isPress)
            send(toggle(CMeMisc::DefaultPreview).to(settings), 1);
    } else if (mode == 0) {
        if (isPress)
            send(set(CKey::KeyPreview, (now + 1) % PREVIEW_KINDS).to(keyer), 1);
    } else {
        const TDelegation own = section.worksOn(touch.number);
        const bool hasPermanent = permanentPreviewOf(keyer.cd) != 0;
        section.SetDelegation(own);
        if (isPress || (!touch.isSatellite && own.address() != keyer))
            return;
        if (!section.wasPreviewKeyUsed && section.traces(Section::TRACE_KEYS))
            DebugPrint("Toggle preview : Color <==> BlackWhite\n");
        if (!section.wasPreviewKeyUsed)
            Section::SwitchPreview(keyer, now != BLACK_AND_WHITE ? BLACK_AND_WHITE
                                          : hasPermanent         ? NO_PREVIEW
                                                                 : COLOUR);
        else if (!hasPermanent)
            Section::SwitchPreview(keyer, COLOUR);
    }
}

// --- the keys that choose a keyer ------------------------------------------------------------------------------------

static void CopyKey(Section& section, int key, TCmdDestObj target)
{
    std::vector<CopyEnd> others;
    for (int row = 0; row < PANEL_ROWS; ++row) {
        const Section* const any = Section::GetInstance(row);
        for (int other = Section::FIRST_CHOICE; any != nullptr && other <= Section::LAST_CHOICE; ++other)
            if (const int button = any->buttonOf(other); button >= 0 && any->keyerOn(button) != target)
                others.push_back({any->keyerOn(button), any->address(other)});
    }
    const auto found = onlyHeld(others);
    const CopyEnd source = found.value_or(CopyEnd{});
    if (section.traces(Section::TRACE_KEYS))
        DebugPrint("CKeyGroup::CopyKey() : ok=%d src=(0x%-2.2x,0x%-2.2x) srcB=0x%-4.4x dst=(0x%-2.2x,0x%-2.2x) "
                   "dstB=0x%-4.4x\n",
                   found.has_value(), source.object.cd, source.object.co, source.key, target.cd, target.co,
                   section.address(key));
    if (found)
        CopyVideoObject(source, {target, section.address(key)});
}

// While a priority key is held, each keyer gets the next lower place.
static Press givePriority(Section& section, int button)
{
    const bool isPreview = section.isHeldWithTouch(Section::PRIORITY);
    if (!isPreview && !(isAmericanized() && section.isHeldWithTouch(Section::FOREGROUND_FADE)))
        return goesOn;
    u8& next = isPreview ? section.nextPreviewPriority : section.nextFadePriority;
    send(set(isPreview ? CTransi::KeyPreviewPriority : CTransi::KeyPriority, std::min(button, 3), int{next})
             .to({section.GetMyCD(), CTransi::INSTANCE}),
         1);
    next = next == 0 ? Section::HIGHEST : static_cast<u8>(next - 1);
    return isTaken;
}

// Keyer 3 may serve as the mask bus. Without a fourth keyer its key starts the transition of the keyer that is chosen.
static Press useUpperKeyer(Section& section, const Touch& touch, int button)
{
    constexpr int THIRD = 2;
    if (button < THIRD)
        return goesOn;
    const TCmdDestObj keyer = section.keyerOn(button);
    const TCmdDestObj now = touch.object.address();
    if (button == THIRD && MagicButtonsPressed(MAGIC_ARROWS)) {
        CCommandSender().Send(TO_MAINFRAME_AND_MACRO, AC_INCREMENT, {keyer.cd, CTransi::INSTANCE},
                              CTransi::NonLayeredKey3, u8{1});
        return isTaken;
    }
    if (isKeyerInUse(keyer))
        return goesOn;
    if (button != THIRD && !hasKeyer4(keyer.cd))
        send(event(CTransi::StartAuto, componentOf(now)).to({now.cd, CTransi::INSTANCE}), 1);
    return isTaken;
}

static Press useOtherwise(Section& section, const Touch& touch)
{
    const int button = section.buttonOf(touch.number);
    return section.row == 0 ? givePriority(section, button) : useUpperKeyer(section, touch, button);
}

// The key rows of the same M/E go with the first row's keyer.
static void leadKeyRows(const Section& section)
{
    const CXBarPPGroup* const first = CXBarPPGroup::GetInstance(section.row);
    if (first == nullptr || panelState().maKE(section.row).isOn != 0)
        return;
    const int use = CXBarPPGroup::KEYERS + 6 * section.GetDelegation(0) + first->GetBusRowLevel(KEY_DISPLAY_ROW) +
                    (isSplitKeyHeld(section.row) ? 3 : 0);
    for (int row = 0; row < PANEL_ROWS; ++row)
        if (CXBarPPGroup* const keys = CXBarPPGroup::GetInstance(row);
            keys != nullptr && keys->GetMyKeyCD() == section.GetMyCD())
            keys->SetKeyDelegation(use, CXBarPPGroup::toSource);
}

static void workOn(const Section& section, TCmdDestObj keyer)
{
    panelState().now.digipotGroupEnabled[section.row] = 1;
    CAutoDelegation().AutoDelegation(keyer, openMenus, section.row,
                                     section.isHeldWithTouch(Section::SPLIT) ? CKey::KeySource : CKey::FillSource);
}

static void CmdFunc_Key(Section& section, const Touch& touch)
{
    const TCmdDestObj keyer = section.keyerOn(section.buttonOf(touch.number));
    if (!isKeyerInUse(keyer))
        return;
    CopyKey(section, touch.number, keyer);
    if (section.isHeldWithTouch(Section::PREVIEW)) {
        if (keyer.cd == section.GetDelegation(0) / KEYERS_OF_ME)
            section.TogglePermanentKeyPreviewKeyers(keyer);
        section.wasPreviewKeyUsed = true;
        return;
    }
    if (mayDelegate(touch))
        workOn(section, keyer);
    if (section.row == 0)
        leadKeyRows(section);
}

static void CmdFunc_2nd(Section& section, const Touch& touch)
{
    const int next = panelState().shiftKeyDelegation(section.GetMyCD());
    if (next < 0)
        return;
    if (mayDelegate(touch))
        CAutoDelegation().AutoDelegation(section.GetCdCoFromDelegation(next, 0).address(), openMenus, section.row,
                                         section.isHeldWithTouch(Section::SPLIT) ? CKey::KeySource : CKey::FillSource);
    leadKeyRows(section);
}

static Command CmdFunc_Cut(const Place& place)
{
    return event(CTransi::Cut, componentOf(place.object.address())).to({place.object.cd, CTransi::INSTANCE});
}

// --- names -----------------------------------------------------------------------------------------------------------

static const char* fadeName(const Place& place)
{
    return isFadeKey(place) ? "FGD FADE" : isAmericanized() ? "FADE PRIO" : isExternal(place) ? "" : "KEY OVER";
}

// The last key of an M/E without a fourth keyer starts the transition of the keyer that is chosen.
static std::string choiceName(const Section& section, const Place& place)
{
    constexpr int LAST = 3;
    const int button = section.buttonOf(place.number);
    const TCmdDestObj keyer = section.keyerOn(button);
    if (isKeyerInUse(keyer))
        return nameOfKeyer(keyer, section.GetMyCD());
    return section.row != 0 && button == LAST && !hasKeyer4(keyer.cd) ? "AUTO" : "";
}

static const char* secondLevelName(const Section& section, const Place&)
{
    return panelState().firstKeyerOn(1, section.GetMyCD()) >= 0 ? "2ND" : "";
}

// The keyers outside know nothing of the switcher's borders, patterns, masks and effects.
static constexpr Range outside{LAST_KEYER + 1 - FIRST_KEYER, KEYERS_OF_ME - 1};

Rows CKeyGroup::keys() const
{
    // clang-format off
    static constexpr auto all = rows<CKeyGroup>({
        {{BORDER, ALIGN}, outside},
        {CHROMA_SELECT, outside},
        {MASK_KEY, outside},
        {{CHROMA, PATTERN_2}, outside},
        {{INHIBIT_MASK, FREEZE_FILL}, outside},
        {BORDER,          "BORDER", sends<CmdFunc_BordOn>, delegates<showBorder>},
        {CURSOR,          "CURSOR", sends<CmdFunc_Cursor>, delegates<showCursor>},
        {ALIGN,           "AUTO ALIGN", calls<CmdFunc_Auto>},
        {FOREGROUND_FADE, names<fadeName>, first<beginFadePriorities>, sends<toggleFade>},
        {CHROMA_SELECT,   "CHR SEL", calls<CmdFunc_ChrSel>},
        {KEY_OVER,        names<fadeName>, first<CmdFunc_KeyOver>, sends<toggleFade>},
        {INVERT,          "INV", calls<CmdFunc_KeyInv>},
        {MASK_ON,         "MASK ON", first<refuseMask>, calls<CmdFunc_MaskOn>, delegates<showMask>},
        {MASK_KEY,        "MASK KEY", first<refuseMask>, set(CKey::KeyMode, CKey::MASK_KEY), delegates<showMaskKey>},
        {PREVIEW,         "KEY PVW", calls<CmdFunc_KeyPVW>, onRelease},
        {MATTE,           "MATTE", sends<CmdFunc_Matte>, delegates<showMatte>},
        {FILL_BUS,        "FILL BUS", set(CKey::FillMatte, 0)},
        {COUPLED},
        {KEY_BUS,         "KEY BUS", calls<CmdFunc_KeyBus>},
        {SPLIT,           "SPLIT", calls<CmdFunc_CouplSplit>, onRelease},
        {{ADDITIVE, LUMINANCE}, "ADD KEY|LUM KEY", sends<linearKey>, delegates<showLinearKey>},
        {CHROMA,          "CHR KEY", set(CKey::KeyMode, CKey::CHROMA_KEY), delegates<showChromaKey>},
        {{PATTERN_1, PATTERN_2}, "PATT 1|PATT 2", sends<patternKey>, delegates<showPattern>, CKey::PATTERN_KEY_1},
        {{FIRST_CHOICE, LAST_CHOICE}},  // by row and installation
        {{MEMORY, PRIORITY - 1}},
        {PRIORITY,        "KEY PRIO", calls<CmdFunc_KeyPrio>},
        {INHIBIT_MASK,    "MASK INH", calls<toggleMask>, CKey::InhibitMaskOn},
        {FORCE_MASK,      "MASK FRC", calls<toggleMask>, CKey::MaskOn},
        {FREEZE_KEY,      "FREEZE KEY", toggle(CKey::ColorCancel2), delegates<showFreeze>},
        {EFFECT,          "DPM", sends<CmdFunc_DPM>, calls<showEffect>},
        {FREEZE_FILL,     "FREEZE FILL", toggle(CKey::ColorCancel1), delegates<showFreeze>},
        {FUNCTIONS + CUT,          "CUT", sends<CmdFunc_Cut>},
        {FUNCTIONS + SECOND_LEVEL, names<secondLevelName>, calls<CmdFunc_2nd>},
        {FUNCTIONS + CHOOSE_KEYER, names<choiceName>, first<useOtherwise>, calls<CmdFunc_Key>},
    });
    // clang-format on
    return all;
}
