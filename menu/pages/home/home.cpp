#include "menu/pages/home/home.h"

#include "com/core/database.h"
#include "com/core/phases.h"
#include "com/core/shared_numbers.h"
#include "com/effects/master.h"
#include "com/memory/memory.h"
#include "com/messages/warning_dialog.h"
#include "com/model/wipe.h"
#include "com/system/diagnosis.h"
#include "com/system/mainframe_misc.h"
#include "com/system/system.h"
#include "installation/master/config_master.h"
#include "menu/controls/menu_page.h"
#include "menu/device_control/device_page.h"
#include "menu/device_control/slave_events.h"
#include "menu/pages/home/mainframe_disk.h"
#include "menu/pages/pages.h"
#include "menu/pages/system/system.h"
#include "menu/params/worked_on.h"
#include "menu/runtime/changes.h"
#include "menu/runtime/command.h"
#include "menu/widgets/dialog.h"
#include "menu/widgets/popup.h"
#include "panel/areas/auto_delegation.h"
#include "panel/settings/control_panel.h"
#include "panel/state/panel_state.h"
#include "platform/io/io.h"
#include "platform/toolkit/application.h"

#include <algorithm>
#include <optional>
#include <utility>

namespace {

constexpr TCmdDestObj PANEL = PanelObject::ADDRESS, MAINFRAME_MISC = CMFMisc::ADDRESS,
                      DIAGNOSIS = CDiagnoseBase::OF_PANEL;
constexpr TCmdDestObj WARNINGS = CWarningTarget::ADDRESS;
using enum CMpControlPanel::Kw;
constexpr unsigned DEVICES = (1u << CConfigMasterIfc::SLOTS) - 1;
constexpr u8 SERVED[]{PanelLock, YMenuButton, MenuDelegation, YMenuLongButton, RightClick};

// Buttons of the menu panel. The other four open the pages that the operator has put on them.
enum PanelButton { HOME_BUTTON, LOCK_BUTTON, LIVE_BUTTON, LAST_BUTTON, FIRST_USER_MENU, USER_MENUS = 4 };

struct FamilyButton {
    int x, y;
    const char* label;
    int page;
    EFont font = FONT_18;
};
// clang-format off
constexpr FamilyButton s_buttonTab[]{
    { 25, 105, "Install",            MID_INSTALL},
    {125, 105, "Config",             MID_CONFIG},
    {225, 105, "Personal\nSettings", MID_PERSONAL},
    { 25, 225, "Wipes",              MID_WIPES},
    {125, 225, "Keyers",             MID_KEYERS},
    {225, 225, "Bgnd\nMattes",       MID_BGND_MATTES},
    {325, 225, "M/E",                MID_ME},
    {425, 225, "YUV\nCorr.",         MID_YUV_CORR},
    {525, 225, "RGB\nCorr.",         MID_RGB_CORR},
    { 25, 305, "DPM",                MID_DPM},
    {125, 305, "RAM\nRecorder",      MID_RAM_RECORDER},
    {225, 305, "Master\nE-Mem",      MID_EMEM_MASTER},
    {325, 305, "M/E\nE-Mem",         MID_EMEM_ME},
    {425, 305, "Media\nPlayer",      MID_MEDIA_PLAYER},
    {525, 305, "AUX",                MID_AUX},
    { 25, 385, "Router",             MID_ROUTER},
    {125, 385, "P-Bus",              MID_PBUS},
    {225, 385, "Fitvane\nScalars",   MID_SCALARS, FONT_14},
};
constexpr CYMPopupElement s_popupRecallPreset[]{
    {"Factory\nPreset", "", 0, 0}, {"Operat.\nPreset", "", 0, 1}, {"Undo\nRecall", "", 0, 2}, {},
};
// clang-format on

// What the panel can lead the menu to, and as what it is remembered. The row of the first M/E stands for all of them.
struct Delegated {
    u8 cd, first, last;
    std::optional<Last> kind;
};
// clang-format off
constexpr Delegated s_delegated[]{
    {CD_PP,               0x10, 0x11, Last::WIPE},
    {CD_PP,               0x18, 0x1B, Last::WIPE},
    {CD_PP,               0x20, 0x23, {}},  // the pages ask which keyer it is
    {CD_PP,               0xA1, 0xA4, Last::TRANSFORM_CHANNEL},
    {CD_PP,               0xB1, 0xB4, Last::TRANSFORM_CHANNEL},
    {CD_PP,               0x08, 0x08, {}},  // the M/E as a whole
    {CD_PP,               0x0E, 0x0E, Last::MEMORY},
    {CD_PP,               0xFF, 0xFF, {}},
    {CD_COLOR_BACKGROUND, 1,    3,    Last::COLOR_BACKGROUND},
    {CD_COLOR_BACKGROUND, 153,  153,  Last::COLOR_BACKGROUND},
    {CD_RECORDER,         1,    4,    Last::MACHINE},
    {CD_RECORDER,         0x10, 0x15, Last::RECORDER_CHANNEL},
    {CD_MASTER_MEMORY,    0,    0xFF, Last::MEMORY},
};
// clang-format on

// Sets the whole mainframe back to a preset.
class RecallPresetButton : public CYMPopupButton, CYMSubscriber {
public:
    RecallPresetButton(int x, int y)
        : CYMPopupButton(x, y, "Recall Preset", nullptr, SIZE_90, FONT_18, CYMPopupWindow::POPUP_CLOSES, FONT_18)
    {
        SetElementList(s_popupRecallPreset);
        SetText("Recall\nPreset");
        Update();
        CYMMsgDispatcher::GetInstance()->subscribe(this, CYMMsgDispatcher::ANY_CHANGE);
    }
    void SetNumValue(int value) override
    {
        if (value == UNDO)
            CYMCommand(AC_EVENT, MAINFRAME_MISC, CMFMisc::UndoReset).Send(TO_MAINFRAME_AND_MACRO);
        else
            CYMCommand(AC_EVENT, MAINFRAME_MISC, CMFMisc::Reset)
                .put(std::array<u8, 3>{static_cast<u8>(value), 0xFF, 0})
                .Send(TO_MAINFRAME_AND_MACRO);
    }

private:
    void receiveAd(EPublisherType, unsigned) override { Update(); }
    void Update()
    {
        const CMFMisc* mainframe = CDataBase::GetInstance()->GetEntry(MAINFRAME_MISC);
        EnableValue(UNDO, mainframe && mainframe->IsUndoResetEnabled());
        SetDisabled(operationPhase != OP_NORMAL);
        if (m_window)
            m_window->updateButtonState();
    }

    static constexpr int UNDO = 2;
};

bool hasRecorder() { return CSystem::GetInstance()->GetSOVecIdx(HardwareOptions::RAMREC_CHANNEL) != 0; }

// The half M/E has neither effects nor wipes.
bool lacksFamily(int id)
{
    const LookAside aside;
    const int family = id & MID_FAMILY;
    return isOnMEh() && (family == MID_DPM || family == MID_WIPES);
}

void setLamp(int button, bool isOn)
{
    CYMCommand(AC_EVENT, PANEL, YMenuSetLamp).put(static_cast<u8>(button)).put(static_cast<u8>(isOn)).Send(TO_SELF);
}

}  // namespace

// Looks in every pass whether another page is due: then no handler runs, unless a dialog does.
class CYMenuHome::Watch : public ZafDevice {
public:
    explicit Watch(CYMenuHome& newHome) : ZafDevice(D_ON), home(newHome) { eventManager().Add(this); }
    void Poll() override { home.Look(); }

private:
    static ZafEventManager& eventManager() { return *ZafWindowObject::eventManager; }
    CYMenuHome& home;
};

CYMenuHome* CYMenuHome::GetInstance()
{
    static CYMenuHome* one = nullptr;
    if (!one)
        one = new CYMenuHome;
    return one;
}

CYMenuHome::CYMenuHome()
{
    SetDestroyable(false);
    for (const auto& [x, y, label, page, font] : s_buttonTab) {
        auto* button = new CYMButton(x, y, new ZafStringData(label), YM_EVENT_GOTO_MENU + page, nullptr,
                                     CYMButton::TYPE_PLAIN, CYMButton::SIZE_90, font);
        m_families[page] = button;
        Add(button);
    }
    Add(new RecallPresetButton(525, 385));
    CYMMsgDispatcher& changes = *CYMMsgDispatcher::GetInstance();
    changes.subscribe(this, CYMMsgDispatcher::ANY_CHANGE);
    for (const u8 kw : SERVED)
        changes.subscribe(this, CYMMsgDispatcher::key(PANEL, kw));
    for (const u8 kw : {CWarningTarget::WarningDialog, CWarningTarget::Reserved})
        changes.subscribe(this, CYMMsgDispatcher::key(WARNINGS, kw));
    CYMSlaveEventDispatcher::GetInstance()->subscribe(this, MASTER_MASS_STORAGE, 0);
    CYMSlaveEventDispatcher::GetInstance()->subscribe(this, DEVICES, SLAVE_LOGIC_UPDATE_ENDS | SLAVE_ERROR);
    s_host = this;
    m_watch = std::make_unique<Watch>(*this);
    UpdateDlgTitle();
    UpdateButtonState();
}

CYMenuHome::~CYMenuHome() { s_host = nullptr; }

void CYMenuHome::receiveAd(EPublisherType publisher, unsigned key)
{
    if (publisher == PUBLISHER_SLAVE_EVENTS) {
        if ((key & 0xFF) == CYMSlaveEventDispatcher::WHOLE)
            StickChanged();
        else if (m_current != MID_DEVICE_CONTROL)
            CYMenuSlaveControl::HearElsewhere(*this, key);
        return;
    }
    if (key >> 8 == CYMMsgDispatcher::key(WARNINGS, 0) >> 8)
        return WarningChanged(static_cast<u8>(key));
    if (key != CYMMsgDispatcher::ANY_CHANGE)
        return PanelChanged(static_cast<u8>(key));
    UpdateButtonState();
    UpdateWarning();
    if (m_page)
        m_page->UpdateWarning();
    if (CYMMOMenu* page = GetPage(); page && m_pending.id < 0)
        page->updateDisplay();
}

const char* CYMenuHome::GetDlgTitle() { return "Home"; }

CYMMenuHost::EWarning CYMenuHome::Warning()
{
    const CDiagnoseBase* diagnosis = CDataBase::GetInstance()->GetEntry(DIAGNOSIS);
    if (!diagnosis || !diagnosis->HasErrors())
        return NO_WARNING;
    return diagnosis->GetFatalErrors() + diagnosis->GetPartnerFatalErrors() > 0 ? FATAL_ERRORS : ERRORS;
}

bool CYMenuHome::MeansAnother()
{
    CYMMOMenu* const page = GetPage();
    return page && page->MeansAnother();
}

CYMMOMenu* CYMenuHome::GetPage() const { return dynamic_cast<CYMMOMenu*>(m_page.get()); }

// --- from page to page ---

void CYMenuHome::GotoDialogDelayed(int page, Asker who, int part)
{
    const bool isAsked = m_warningLock && m_pending.id == MID_WARNING;  // the question comes first
    m_pending = isAsked ? m_pending : Request{page, part, who};
}

void CYMenuHome::OpenSuddenly(int page)
{
    GotoDialogDelayed(page, BY_PANEL);
    m_pending.isSudden = true;
}

void CYMenuHome::GotoLastMenu() { GotoDialogDelayed(m_lastFamily); }

void CYMenuHome::Look()
{
    FollowPanel();
    CYMMOMenu* const page = GetPage();
    if (ZafDialogWindow* const dialog = windowManager->ModalDialog()) {
        // Its answer is no longer wanted when the operator goes elsewhere, or when the page is about something else; one
        // that only needs other controls waits. A message stays until he has read it.
        const auto* const plain = dynamic_cast<CYMDialog*>(dialog);
        if (m_pending.id >= 0 || (!(plain && plain->isMessage) && MeansAnother()))
            eventManager->Put(ZafEventStruct(S_DLG_CANCEL));
        return;
    }
    // A page that goes leads to nothing any more: the next one is about what it was asked for.
    if (page && m_pending.id < 0)
        page->Follow();
    if (m_pending.id < 0 && !(page && page->Outdated()))
        return;
    const bool isAskedFor = m_pending.id >= 0;
    const int before = m_current;
    const Request request = isAskedFor ? std::exchange(m_pending, {}) : Request{m_current};
    const Cause cause = !isAskedFor ? eventManager->GetCause() : request.isSudden ? Cause::ITSELF : Cause::OPERATOR;
    const auto meantBefore = page ? page->Meanings() : std::vector<Shown::Meaning>();
    eventManager->SetCause(isAskedFor ? cause : Cause::REBUILD);
    GotoDialog(request.id, request.who, request.part);
    eventManager->SetCause(cause);
    if (CYMMOMenu* const next = GetPage(); next && !isAskedFor)
        next->TurnOthers(meantBefore);
    // One that only needed other controls has asked already.
    if (CYMMOMenu* const next = GetPage(); next && (isAskedFor || m_current != before))
        next->AskSwitcher();
}

// A family stands for the page of it that was shown last. The memory of an M/E and the master memory share theirs.
int CYMenuHome::Resolve(int id) const
{
    if (id == MID_EMEM_MASTER || id == MID_EMEM_ME)
        id = MID_EMEM;
    if (id == MID_HOME || hasPage(id))
        return id;
    const auto& visited = m_visited[m_liveMode && hasLivePage(id)];
    const auto last = std::ranges::find_if(visited, [id](int page) { return standsFor(id, page); });
    return last != visited.end() ? *last : firstOf(id);
}

// A page that another one is shown for can't be chosen. A family can, whichever of its pages is shown.
bool CYMenuHome::HasPage(int page) const
{
    const int shown = Resolve(page);
    return page == MID_HOME || hasPage(shown == page ? page : shownFor(shown));
}

// The page that may open now in place of this one, if any.
std::optional<int> CYMenuHome::AllowedFor(int id) const
{
    if (operationPhase != OP_NORMAL) {
        // Until the panel has its mainframe there is only what helps to find it, and what everybody shall read.
        if ((id & MID_PAGE) == MID_INSTALL)
            id = MID_DEVICE_CONTROL;
        constexpr std::array ALWAYS = {MID_TS_CALIBRATE, MID_STARTUP_INFO, MID_DEVICE_CONTROL};
        if (std::ranges::count(ALWAYS, id & MID_PAGE) == 0)
            return std::nullopt;
    } else if (panelState().now.isLocked) {
        id = (id & MID_PAGE) == MID_WARNING ? id : MID_PANEL_LOCK;
    } else if (id == MID_PANEL_LOCK) {
        id = m_lastFamily;  // unlocked while the switcher's question was shown
    }
    return lacksFamily(id) || ((id & MID_FAMILY) == MID_RAM_RECORDER && !hasRecorder()) ? MID_HOME : id;
}

void CYMenuHome::GotoDialog(int id, Asker who, int part)
{
    if (m_page && m_current == MID_WARNING && m_warningLock && (id & MID_PAGE) != MID_WARNING)
        return;
    for (ZafWindowObject* button = First(); button; button = button->Next())
        if (auto* client = dynamic_cast<CYMPopupWindowClient*>(button))
            client->ClosePopup();
    const bool isLeft = m_page && who == BY_OPERATOR;
    m_page.reset();
    const std::optional<int> allowed = AllowedFor(id);
    if (!allowed) {
        m_current = isLeft ? MID_HOME : m_current;  // what only went with the mainframe comes back with it
        return;
    }
    id = *allowed;
    if (id == MID_EMEM_MASTER || id == MID_EMEM_ME)
        workOn(Last::MEMORY, id == MID_EMEM_MASTER ? MASTER_MEMORY : CMemo::INSTANCE);
    id = shownFor(Resolve(id));
    m_isSubpage = id & MID_FLAG_SUBPAGE;
    forgetAskedFor();
    m_page = makePage(id, part, m_liveMode);
    if (!m_page)
        id = MID_HOME;
    const bool isNew = id != m_current;
    if (isNew) {
        const int left = m_current & MID_FAMILY;
        if (left != 0 && left != (id & MID_FAMILY))
            m_lastFamily = left;
        m_current = id;
        DriveButtonLamps();
        if (const auto closed = std::exchange(m_closed, nullptr))
            closed();
    }
    if (!m_page)
        return;
    CYMMOMenu* const page = GetPage();
    m_closed = page ? page->GetPage().closed : nullptr;
    if (page) {  // a window of its own only visits the family
        auto& visited = m_visited[m_liveMode && hasLivePage(id)];
        std::erase(visited, id);
        visited.insert(visited.begin(), id);
    }
    windowManager->Add(m_page.get());
    if (page && who == BY_OPERATOR)
        page->TakePositioner();
    if (page && isNew)
        page->Opened();
}

void CYMenuHome::ToggleLiveMode()
{
    m_liveMode = !m_liveMode;
    DriveButtonLamps();
    ReInitCurrentDialog(BY_OPERATOR);
}

void CYMenuHome::ToggleMenuLock()
{
    m_menuLock = !m_menuLock;
    lockKeyer(m_menuLock);
    DriveButtonLamps();
}

// Who plugs a stick with software wants to install it.
void CYMenuHome::StickChanged()
{
    if (CYMMOMenu* page = GetPage()) {
        if (page->GetPage().stickChanged)
            page->GetPage().stickChanged();
        page->updateDisplay();
    }
    CConfigMasterIfc* master = CConfigMasterIfc::GetInstance();
    if (m_current != MID_DEVICE_CONTROL && master && master->InstallationSourcePresent())
        OpenSuddenly(MID_DEVICE_CONTROL);
}

// --- the panel ---

void CYMenuHome::PanelChanged(u8 kw)
{
    const bool isLocked = panelState().now.isLocked;
    switch (kw) {
    case PanelLock:
        return isLocked ? GotoDialogDelayed(MID_PANEL_LOCK, BY_PANEL) : GotoLastMenu();
    case YMenuButton:
        return PanelButtons();
    case MenuDelegation:
        return FollowDelegation();
    case YMenuLongButton:
        return PanelButtonsHeld();
    case RightClick:
        return isLocked ? void() : GotoDialogDelayed(MID_HOME);
    default:
        return;
    }
}

// What the operator works on at the panel is what the pages show: the object, unless he has locked the menu, and the
// page for it.
void CYMenuHome::FollowDelegation()
{
    const CAutoDelegation::MenuPage next = CAutoDelegation::GetAndResetYMenuDelegation();
    if (next.cd == 0xFF || m_menuLock)
        return;
    const u8 cd = next.cd <= CD_HALF_ME ? u8{CD_PP} : next.cd;
    const auto isOfClass = [&](const Delegated& row) { return row.cd == cd; };
    const auto isMeant = [&](const Delegated& row) {
        return isOfClass(row) && row.first <= next.co && next.co <= row.last;
    };
    if (const auto* row = std::ranges::find_if(s_delegated, isMeant); row != std::end(s_delegated))
        row->kind ? workOn(*row->kind, next.co) : void();
    else if (std::ranges::any_of(s_delegated, isOfClass))
        io::printf("CYMenuHome: autodel to cd %02x, unknown co %02x\n", next.cd, next.co);
    else
        io::printf("CYMenuHome: autodel to unknown cd %02x\n", next.cd);
    // A page that is already shown follows its object by itself, and keeps what the operator has opened, unless the key
    // stands for another part of it.
    CYMMOMenu* const page = GetPage();
    const int asked = next.id >= 0 ? Resolve(next.id) : next.id, shown = shownFor(asked);
    const int part = shown == asked ? next.part : -1;
    const bool exists = next.id >= 0 && HasPage(shown), isShown = exists && shown == m_current;
    if (exists && (!isShown || (page && part >= 0 && openGroup(page->GetPage()) != part)))
        GotoDialogDelayed(next.id, BY_PANEL, part);
    else if (page)
        page->Led();
}

// The switcher asks something, or wants no answer any more.
void CYMenuHome::WarningChanged(u8 kw)
{
    if (kw == CWarningTarget::WarningDialog) {
        m_beforeWarning = m_current == MID_WARNING ? m_beforeWarning : m_current;
        SetWarningMenuLock(takeQuestion());
        if (operationPhase == OP_NORMAL)
            OpenSuddenly(MID_WARNING);
    } else {
        SetWarningMenuLock(false);
        if (m_current == MID_WARNING || m_pending.id == MID_WARNING)
            OpenSuddenly(m_beforeWarning);
    }
}

// The panel counts presses and releases, so none is missed: an odd count is a button that is down.
void CYMenuHome::PanelButtons()
{
    for (std::size_t button = 0; button < m_buttonCounts.size(); ++button) {
        const u8 count = panelState().now.buttonCount[button];
        const u8 before = std::exchange(m_buttonCounts[button], count);
        if (count == before)
            continue;
        if ((count - before) % 2 == 0)
            PanelButtonPressed(static_cast<int>(button), !(count & 1));
        PanelButtonPressed(static_cast<int>(button), count & 1);
    }
}

void CYMenuHome::PanelButtonPressed(int button, bool isPressed)
{
    const unsigned held = panelState().now.buttonState;
    const auto together = [&](int one, int other) {
        const unsigned both = 1u << one | 1u << other;
        const bool isHeld = (held & both) == both;
        m_consumed |= isHeld ? both : 0;
        return isHeld;
    };
    if (together(LOCK_BUTTON, FIRST_USER_MENU + 3))
        return Screenshot();
    if (together(LOCK_BUTTON, FIRST_USER_MENU + 2))
        return GotoDialogDelayed(MID_TS_CALIBRATE);
    if (!isPressed) {
        const bool isConsumed = std::exchange(m_consumed, m_consumed & ~(1u << button)) >> button & 1;
        const int menu = button - FIRST_USER_MENU;
        if (!isConsumed && !(held >> LOCK_BUTTON & 1) && menu >= 0 && menu < USER_MENUS)
            GotoDialogDelayed(static_cast<int>(panelState().chosen.userMenu[menu]));
    } else if (button == HOME_BUTTON) {
        GotoDialogDelayed(MID_HOME);
    } else if (button == LOCK_BUTTON) {
        ToggleMenuLock();
    } else if (button == LIVE_BUTTON) {
        ToggleLiveMode();
    } else if (button == LAST_BUTTON) {
        GotoLastMenu();
    }
}

// A long press puts the page that is shown on the button.
void CYMenuHome::PanelButtonsHeld()
{
    const unsigned held = std::exchange(panelState().now.longButtonState, u16{0}) & ~m_consumed;
    if (!held)
        return;
    for (int menu = 0; menu < USER_MENUS; ++menu)
        if (held >> (FIRST_USER_MENU + menu) & 1)
            panelState().chosen.userMenu[menu] = static_cast<u32>(GetCurrentDlgID());
    DriveButtonLamps();
}

void CYMenuHome::DriveButtonLamps()
{
    setLamp(LIVE_BUTTON, m_liveMode);
    setLamp(LOCK_BUTTON, m_menuLock);
    for (int menu = 0; menu < USER_MENUS; ++menu)
        setLamp(FIRST_USER_MENU + menu,
                m_current != MID_HOME && static_cast<u32>(GetCurrentDlgID()) == panelState().chosen.userMenu[menu]);
}

// --- the mainframe ---

void CYMenuHome::FollowPanel()
{
    static EOpPhase seen = OP_START_MIXER;
    if (std::exchange(seen, operationPhase) == operationPhase)
        return;
    UpdateButtonState();
    if (operationPhase == OP_NORMAL) {
        DriveButtonLamps();
        UpdateState();
        remountMainframeDisk();
        if (m_warningLock)
            OpenSuddenly(MID_WARNING);  // it came before the mainframe
        else if (panelState().now.isLocked)
            GotoDialogDelayed(MID_PANEL_LOCK, BY_PANEL);
        else if (m_current == MID_HOME && m_lastFamily) {
            GotoLastMenu();
            m_pending.isSudden = true;
        } else if (!m_page && m_current != MID_HOME && m_pending.id < 0)
            OpenSuddenly(m_current);  // it had to go with the mainframe
    } else if (m_current != MID_DEVICE_CONTROL && m_current != MID_STARTUP_INFO && m_page) {
        OpenSuddenly(MID_HOME);
    }
}

void CYMenuHome::UpdateButtonState()
{
    const CSystem& system = *CSystem::GetInstance();
    for (const auto& [page, button] : m_families) {
        const bool isAbsent = !HasPage(page) || (page == MID_RAM_RECORDER && !hasRecorder());
        button->SetDisabled(isAbsent || (operationPhase != OP_NORMAL && page != MID_INSTALL) || lacksFamily(page));
    }
    m_families[MID_SCALARS]->SetVisible(system.IsNorvexVO_DI());
    if (lacksFamily(m_current) && m_pending.id < 0)
        GotoDialogDelayed(MID_HOME, BY_PANEL);
}

// Asks for values that the mainframe tells only on request.
void CYMenuHome::UpdateState()
{
    for (u8 wipe = 0; wipe <= 30; ++wipe)
        CYMCommand(AC_READ, {CD_PP, FIRST_WIPE}, CWipe::UserWipeName).put(wipe).Send(TO_MAINFRAME);
    for (u8 me = CD_PP; me <= CD_ME3; ++me)
        CYMCommand(AC_READ, {me, CTEMaster::INSTANCE}, CTEMaster::Enable).Send(TO_MAINFRAME);
}
