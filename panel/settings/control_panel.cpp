#include "panel/settings/control_panel.h"

#include "com/core/database.h"
#include "com/core/event_manager.h"
#include "com/core/panel.h"
#include "com/core/shared_numbers.h"
#include "com/messages/command.h"
#include "com/network/addresses.h"
#include "com/system/system.h"
#include "panel/areas/auto_delegation.h"
#include "panel/areas/aux/aux_section.h"
#include "panel/areas/keyer/keyer.h"
#include "panel/areas/keypad/keypad.h"
#include "panel/areas/machines/machine_control.h"
#include "panel/areas/matte/matte.h"
#include "panel/areas/panel_rows.h"
#include "panel/areas/positioner/positioner.h"
#include "panel/areas/wipe/wipe_section.h"
#include "panel/drive/drive.h"
#include "panel/hardware/hardware.h"
#include "panel/hardware/model.h"
#include "panel/settings/file_transfer.h"
#include "panel/settings/side_panel.h"
#include "panel/state/panel_state.h"
#include "platform/io/io.h"

#include <algorithm>
#include <cfloat>
#include <utility>

static constexpr u8 NONE = 0xFF;

const KeywordTable& CMpControlPanel::keywords()
{
    using T = TControlPanel;
    using S = TPanelStatic;
    using P = CMpControlPanel;
    static constexpr u32 mes[] = {0, 1, 2, 3, 4, NONE}, dves[] = {1, 2, 0x10, 0x11, 0x12, 0x13, NONE};
    // clang-format off
    static constexpr Keyword rows[] = {
        {0,                   {.check = call<&P::reset>}},
        {Beep,                {.manner = unmarked, .actuate = call<&P::beep>}},
        {FaderActive,         AT(T, faderActive),       onOff, 1, {.actuate = call<&P::setFader>,
                              .answer = call<&P::answerFaders>}},
        {PanelLock,           AT(S, isLocked),          onOff, 0, {.manner = unmarked, .actuate = call<&P::lock>}},
        {TMemoKeypadActivate, AT(T, tmemoKeypadActive), onOff, 0, {.actuate = call<&P::activateKeypad>}},
        {AutoDelegation,      {.actuate = call<&P::delegate>, .answer = call<&P::answerDelegation>}},
        {MEDelegation,        AT(T, meDelegation),      oneOf(mes), {0, 1}, {.actuate = call<&P::delegateME>,
                              .check = call<&P::checkMEs>, .answer = call<&P::answerRows>}},
        {MemoDelegation,      AT(T, memoDelegation),    onOff, 1, {.actuate = call<&P::delegateMemory>,
                              .check = call<&P::checkMemories>, .answer = call<&P::answerRows>}},
        {MappingDve,          AT(T, wipeDve),           oneOf(dves), {1, 1}, {.manner = together,
                              .actuate = call<&P::mapDve>, .check = call<&P::checkDves>}},
        {YMenuSetLamp,        {.manner = unmarked, .actuate = call<&P::setMenuLamp>}},
        {YMenuTableIncr,      {.manner = unmarked, .actuate = call<&P::stepMenuTable>, .at = AT(S, tableIncrValue)}},
        {YMenuDPMZoom,        {.manner = unmarked, .actuate = call<&P::moveMenuPicture>, .at = AT(S, dpmZoom)}},
        {YMenuDPMOffset,      {.manner = unmarked, .actuate = call<&P::moveMenuPicture>, .at = AT(S, dpmOffset)}},
        {FileTransfer,        {.manner = unmarked, .actuate = transferFile, .at = AT(S, fileXferMode)}},
        {FileTransferProgress, {.manner = unmarked, .actuate = readOnly, .at = AT(S, fileXferBytesTransferred)}},
        {FileTransferError,   {.manner = unmarked, .actuate = readOnly, .at = AT(S, fileXferError)}},
    };
    // clang-format on
    static constexpr TraceLine traces[] = {
        {TMemoKeypadActivate, 1, "CMpControlPanel : keypad active=%d\n", TraceLine::driven}};
    static constexpr KeywordTable table(records<T, S>(), rows, FileTransferError, answered, allOperational,
                                        refusedOnConsole, traces);
    return table;
}

CMpControlPanel::CMpControlPanel() : CVideoObject(keywords())
{
    bind(State::own, {reinterpret_cast<u8*>(&panelState().now), sizeof(TPanelStatic)});
}

CMpControlPanel* CMpControlPanel::find() { return CDataBase::GetInstance()->GetEntryVideoObject(PanelObject::ADDRESS); }

// The panel's memory is there before all objects.
bool CMpControlPanel::Init(TCmdDestObj newAddress)
{
    CDataBaseEntry::Init(newAddress);
    bind(State::operational, {reinterpret_cast<u8*>(&panelState().chosen), sizeof(TControlPanel)});
    CEventManager::GetInstance()->CallByEvent(EV_SYSTEM_OPTIONS, {this, &CMpControlPanel::systemOptionsChanged});
    return true;
}

void CMpControlPanel::DriveEnvirAndAppli() { CheckMEDelegation(); }

void CMpControlPanel::systemOptionsChanged(Arg, Arg, Arg)
{
    keepPreviews();
    CheckMEDelegation();
    driveVisible();
}

// What this panel has no key for stays as it is: the M/Es of a panel with other rows, and what another type can lock or
// choose.
int CMpControlPanel::RecallExtra(std::span<const u8> stored, unsigned modifiers)
{
    using T = TControlPanel;
    using electronics::addressOf;
    static constexpr std::pair<Field, unsigned> CHOSEN_BY[] = {
        {AT(T, numPad), addressOf(electronics::KEYPAD, CExtraGroup::MEMORY_KEY)},
        {AT(T, matteDelegationLocked), addressOf(electronics::MATTE, CMatteGroup::LOCK)},
        {AT(T, positionerDelegationLocked), addressOf(electronics::POSITIONER, CTrackballGroup::LOCK_DELEGATION)},
        {AT(T, positionerZLock), addressOf(electronics::POSITIONER, CTrackballGroup::Z_LOCK)},
    };
    feedbackBits.SetAllBits();
    TControlPanel& chosen = panelState().chosen;
    const TControlPanel before = chosen;
    const int taken = CVideoObject::RecallExtra(stored, modifiers);
    const auto keep = [&](std::size_t offset, std::size_t size) {
        std::copy_n(reinterpret_cast<const u8*>(&before) + offset, size, reinterpret_cast<u8*>(&chosen) + offset);
    };
    if (chosen.rows != 0 && chosen.rows != before.rows)
        keep(offsetof(T, meDelegation), sizeof chosen.meDelegation);
    for (const auto& [field, key] : CHOSEN_BY)
        if (!hasKey(key))
            keep(field.offset, std::size_t{field.size} * field.count);
    chosen.rows = before.rows;
    if (hasMenuPanel())  // only the pages' lock leads to it
        chosen.lastKey = before.lastKey;
    panelState().leadPagesToKeyers();
    panelState().showLevelOfKeyer();
    if (const CAUXGroup* const aux = CAUXGroup::GetInstance(); aux != nullptr && aux->GetDelegationLevel() != 0)
        panelState().chosen.auxBusDelegation = CAUXGroup::AUX_1;
    return taken;
}

// With all its defaults the object is as after the first start.
void CMpControlPanel::reset(CVideoObjectMsg& msg, const Keyword&)
{
    if (msg.bfd.andInit)
        panelState().ClearStateOperational();
}

void CMpControlPanel::ParseMessage(CVideoObjectMsg& msg)
{
    traceFrom(1, "MpControlPanel::ParseMessage() : kw=0x%-2.2x\n", msg.kw);
    if (msg.kw == TMemoKeypadActivate)
        traceFrom(1, "MpControlPanel::KwTMemoKey..() : AC=0x%-2.2x", msg.argumentClass);
    CVideoObject::ParseMessage(msg);
}

// --- what may only be asked for by an event ------------------------------------------------------------------------

static bool isEvent(CVideoObjectMsg& msg)
{
    if (msg.argumentClass != AC_EVENT) {
        msg.refuse();
        return false;
    }
    msg.argumentClass = AC_SET_ABSOLUTE;
    return true;
}

// On all panels, or on the one that is named.
void CMpControlPanel::beep(CVideoObjectMsg& msg, const Keyword&)
{
    Stored<u32> panel;
    const bool isForUs = msg.data.empty() || (msg.data.size() == sizeof panel && Reader(msg.data).take(panel) &&
                                              panel == CIPAddress::GetInstance()->MyAddress());
    if (isEvent(msg) && isForUs && panelState().personal->beeperEnabled != 0)
        CControlpanelHardware::GetInstance()->Beep(5);
}

void CMpControlPanel::lock(CVideoObjectMsg& msg, const Keyword& row)
{
    Reader data(msg.data);
    if (isEvent(msg))
        apply(row, msg, data);
}

void CMpControlPanel::delegateMemory(CVideoObjectMsg& msg, const Keyword& row)
{
    Reader data(msg.data);
    const int place = data.rest().empty() ? -1 : recordRow(data.take<u8>());
    traceFrom(1, "KwMemoDelegation() : cpME=%d del=%d ac=0x%-2.2x\n", place, Reader(data).take<u8>(),
              msg.argumentClass);
    if (isEvent(msg) && place >= 0)
        apply(row, msg, data, place);
}

void CMpControlPanel::setMenuLamp(CVideoObjectMsg& msg, const Keyword&)
{
    Reader data(msg.data);
    u8 lamp = 0, isOn = 0;
    if (!isEvent(msg) || !data.take(lamp) || !data.take(isOn) || lamp > 15)
        return;
    Stored<u16>& lamps = panelState().now.buttonLamps;
    lamps = static_cast<u16>(isOn != 0 ? lamps | 1 << lamp : lamps & ~(1 << lamp));
}

// --- faders, keypads, DVEs -----------------------------------------------------------------------------------------

void CMpControlPanel::setFader(CVideoObjectMsg& msg, const Keyword& row)
{
    constexpr u8 MACHINE_CONTROL = 4;
    Reader data(msg.data);
    u8 fader = 0;
    const bool isThere = data.take(fader);
    const int place = !isThere ? -1 : fader == MACHINE_CONTROL ? fader : recordRow(fader);
    place >= 0 ? apply(row, msg, data, place) : msg.refuse();
}

void CMpControlPanel::answerFaders(CVideoObjectMsg& msg, const Keyword&)
{
    const auto& active = record<TControlPanel>().faderActive;
    const auto rows = byPanelRow(std::span(active).first<4>());
    const u8 all[] = {rows[0], rows[1], rows[2], rows[3], active[4]};
    answer(msg, all);
}

void CMpControlPanel::activateKeypad(CVideoObjectMsg& msg, const Keyword& row)
{
    if (msg.argumentClass == AC_EVENT)
        msg.argumentClass = AC_SET_ABSOLUTE;
    Reader data(msg.data);
    apply(row, msg, data);
    const bool isLent = record<TControlPanel>().tmemoKeypadActive != 0;
    CExtraGroup* const keypad = CExtraGroup::GetInstance(0);
    if (keypad != nullptr && isLent != (keypad->mode() == CExtraGroup::SIDE_PANEL_KEYS))
        keypad->SetSPNumericKeypad(isLent);
}

// Wipes and machine control work with the same one. A wipe section that works on it goes on with the one that takes its
// place.
void CMpControlPanel::mapDve(CVideoObjectMsg& msg, const Keyword& row)
{
    Reader data(msg.data);
    u8 dve = 0;
    if (!data.take(dve) || dve > 1)
        return msg.refuse();
    TControlPanel& now = record<TControlPanel>();
    const TCmdDestObj before{CD_DVE, now.wipeDve[dve]};
    apply(row, msg, data, dve);
    const TCmdDestObj next{CD_DVE, now.wipeDve[dve]};
    now.machineDve[dve] = next.co;
    if (next == before || CWipeGroup::objectOf(now.wipeDelegation) != before)
        return;
    CAutoDelegation().DelegateToWipe(next);
    CAutoDelegation().AutoDelegation(next, openMenus);
}

void CMpControlPanel::checkDves(CVideoObjectMsg& msg, const Keyword& row)
{
    Keyword ofMachines = row;
    ofMachines.field = AT(TControlPanel, machineDve);
    msg.returnValue = check(row, msg.bfd.andInit) | check(ofMachines, msg.bfd.andInit);
}

void CMpControlPanel::KeyPressed(int key)
{
    using Pad = CExtraGroup;
    using Machines = CMachineControlGroup;
    constexpr auto pad = [](int number) { return electronics::addressOf(electronics::KEYPAD, number); };
    constexpr auto machine = [](int number) { return electronics::addressOf(electronics::MACHINES, number); };
    // clang-format off
    static constexpr u16 keys[] = {pad(0), pad(1), pad(2), pad(3), pad(4), pad(5), pad(6), pad(7), pad(8), pad(9),
                                   pad(Pad::CLEAR), pad(Pad::ENTER), pad(Pad::RELOCATE), machine(Machines::STOP_KEY),
                                   machine(Machines::REWIND_KEY), machine(Machines::FORWARD_KEY),
                                   machine(Machines::REVERSE_KEY), machine(Machines::PLAY_KEY), pad(Pad::BANK_2)};
    // clang-format on
    const auto found = std::ranges::find(keys, key);
    if (found != std::end(keys))
        CCommandSender().Send(TO_SIDE_PANEL, AC_SET_ABSOLUTE, CMpSidePanel::ADDRESS, CMpSidePanel::KeyPressed,
                              static_cast<u8>(found - keys));
}

// --- delegation ----------------------------------------------------------------------------------------------------

void CMpControlPanel::delegate(CVideoObjectMsg& msg, const Keyword&)
{
    Reader data(msg.data);
    if (!data.take(lastDelegation))
        return msg.refuse();
    const auto [section, cd, co, keyword, option] = lastDelegation;
    if (tracesFlood(0x8000, 1))
        io::printf("CMpControlPanel : Delegate section=%d cd=0x%-2.2x co=0x%-2.2x kw=0x%-2.2x opt=0x%-2.2x\n", section,
                   cd, co, keyword, option);
    CAutoDelegation::AutoDelegationBySection(DelegatedSection{section},
                                             TDelegation{cd, co, keyword}.withOption(option));
}

void CMpControlPanel::answerDelegation(CVideoObjectMsg& msg, const Keyword&) { answer(msg, lastDelegation); }

void CMpControlPanel::answerRows(CVideoObjectMsg& msg, const Keyword& row)
{
    const CControlpanelState& state = panelState();
    const u8 mes[] = {state.shownME(0), state.shownME(1), state.shownME(2), state.shownME(3)};
    const auto values = byPanelRow(row.kw == MEDelegation ? mes : state.chosen.memoDelegation);
    answer(msg, std::span(values).first(panelKeys().rows));
}

void CMpControlPanel::checkMEs(CVideoObjectMsg& msg, const Keyword& row)
{
    msg.returnValue = check(row, msg.bfd.andInit);
    if (msg.bfd.andInit)
        panelState().showFirstMEs();
}

void CMpControlPanel::checkMemories(CVideoObjectMsg& msg, const Keyword& row)
{
    msg.returnValue = check(row, msg.bfd.andInit);
    if (msg.bfd.andInit)
        record<TControlPanel>().memoDelegation[0] = 0;
}

void CMpControlPanel::delegateME(CVideoObjectMsg& msg, const Keyword& row)
{
    Reader data(msg.data);
    const int place = data.rest().empty() ? -1 : recordRow(data.take<u8>());
    const u8 me = Reader(data).take<u8>();
    const bool isRowOfMenu = panelKeys().has.rowOfMenu;  // its one row shows the M/E of the menu panel
    const bool isAllowed =
        me > CD_HALF_ME || panelState().mayShow(isRowOfMenu ? CControlpanelState::MENU_PANEL : place, me);
    if (place < 0 || data.rest().empty() || !isAllowed)
        return msg.refuse();
    u8& shown = record<TControlPanel>().meDelegation[place];
    const u8 before = shown;
    apply(row, msg, data, place);
    const u8 next = std::exchange(shown, before);  // the row is still to be led there
    if (isRowOfMenu)
        CAutoDelegation::DelegateToYMenu({next});
    else
        DelegateME(place, next);
}

bool CMpControlPanel::CheckMEDelegation()
{
    const bool hasChanged = followMEs();
    if (hasChanged)
        CCommandSender().Send(TO_SIDE_PANEL, AC_READ, address, MEDelegation);
    return hasChanged;
}

// --- what the menu lets the panel's digipots do --------------------------------------------------------------------

void CMpControlPanel::stepMenuTable(CVideoObjectMsg& msg, const Keyword&)
{
    Reader data(msg.data);
    u8 table = 0;
    Stored<s16> step;
    if ((msg.argumentClass != AC_SET_ABSOLUTE && !msg.isStep()) || !data.take(table) || !data.take(step) || table > 3)
        return;
    panelState().now.tableIncrStep = table;
    panelState().now.tableIncrValue = std::clamp<s16>(step, -2048, 2047);
}

void CMpControlPanel::moveMenuPicture(CVideoObjectMsg& msg, const Keyword& row)
{
    const bool isZoom = row.kw == YMenuDPMZoom;
    Stored<float>& number = isZoom ? panelState().now.dpmZoom : panelState().now.dpmOffset;
    Reader data(msg.data);
    Stored<float> next = number;
    Stored<s16> step;
    if (msg.isStep() && data.take(step))
        next = number + static_cast<float>(std::clamp<s16>(step, -2048, 2047)) / (isZoom ? 1024.0F : 3.0F);
    else if (msg.argumentClass != AC_SET_ABSOLUTE || !data.take(next))
        return;
    if (next == next)  // a number at all
        number = std::clamp<float>(next, isZoom ? 1.0F : -FLT_MAX, FLT_MAX);
}

bool CMpControlPanel::OnShowState()
{
    const auto& [section, cd, co, keyword, option] = lastDelegation;
    const TControlPanel& now = record<TControlPanel>();
    io::printf("CMpControlPanel:\nautodel : sect=%d cd=0x%-2.2d co=0x%-2.2d kw=0x%-2.2d opt=%d", section, cd, co,
               keyword, option);
    io::printf("\nDVE1 assigned to %x (corresponds to the co [wipe module]) \n"
               "DVE2 assigned to %x (corresponds to the co [wipe module]) \n"
               "DVE1 assigned to %x (corresponds to the co [machine module]) \n"
               "DVE2 assigned to %x (corresponds to the co [machine module]) \n",
               now.wipeDve[0], now.wipeDve[1], now.machineDve[0], now.machineDve[1]);
    return true;
}
