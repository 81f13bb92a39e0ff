// The entries of numbers: a transition's duration, a macro's pause, and what is typed for the side panel.

#include "com/core/database.h"
#include "com/core/shared_numbers.h"
#include "com/messages/command.h"
#include "com/model/transition.h"
#include "com/system/system.h"
#include "panel/areas/keyer/equipment.h"
#include "panel/areas/keypad/keypad.h"
#include "panel/areas/machines/machine_control.h"
#include "panel/memory/macro_object.h"
#include "panel/memory/macros.h"
#include "panel/settings/control_panel.h"
#include "panel/settings/side_panel.h"
#include "panel/state/panel_state.h"
#include "platform/kernel/printed.h"

#include <algorithm>
#include <vector>

using Pad = CExtraGroup;

// --- durations -------------------------------------------------------------------------------------------------------

static constexpr u8 NUMBERS[] = {0, 0, 0, 2, 3, 4, 5, 9, 6, 7, 8};   // of what is timed, by component
static constexpr u8 COMPONENTS[] = {0, 0, 3, 4, 5, 6, 8, 9, 10, 7};  // the other way round

u8 CExtraGroup::durationOf(u8 me, int component)
{
    return static_cast<u8>(me << 4 | (component >= 0 && component < std::ssize(NUMBERS) ? NUMBERS[component] : 0));
}

int CExtraGroup::componentOf(u8 duration)
{
    const unsigned number = duration & 0xF;
    return duration >> 4 <= CD_HALF_ME && number < std::size(COMPONENTS) ? COMPONENTS[number] : 0;
}

static TControlPanel::NumPad& entryOf(const Pad& keypad) { return panelState().chosen.numPad[keypad.row]; }

// Keypads that show the same duration count its digits together.
static bool isSameEntry(const Pad& one, const Pad& other)
{
    const auto &a = entryOf(one), &b = entryOf(other);
    return &one == &other || (one.mode() == Pad::DURATION && other.mode() == Pad::DURATION && a.cd == b.cd &&
                              a.co == b.co && a.keyword == b.keyword && a.componentIndex == b.componentIndex);
}

static std::vector<Pad*> sharing(const Pad& keypad)
{
    std::vector<Pad*> result;
    for (Pad* const other : Pad::all())
        if (isSameEntry(keypad, *other))
            result.push_back(other);
    return result;
}

static void closeDuration(Pad& keypad, const Touch&)
{
    for (Pad* const each : sharing(keypad))
        each->SetTransDur(Pad::NO_DURATION);
}

void CExtraGroup::SetTransDur(u8 timed)
{
    if (!IsGroupEnabled() || isMenuOpen)
        return;
    isDurationKeyAlone = false;
    u8& shown = panelState().chosen.transDuration[row];
    const bool closes = timed == NO_DURATION || timed == shown;
    if (!closes)
        endEntries();
    shown = closes ? NO_DURATION : timed;
    if (closes && mode() != DURATION)
        return;
    endSidePanelTyping();
    if (closes)
        return giveBack();
    takeFor(DURATION);
    TControlPanel::NumPad& entry = entryOf(*this);
    entry = {entry.selected,
             static_cast<u8>(timed >> 4),
             CTransi::INSTANCE,
             CTransi::AutoTime,
             static_cast<u8>(componentOf(timed)),
             0,
             {}};
    for (const Pad* const other : sharing(*this))
        if (other != this) {
            entry.counter = entryOf(*other).counter;
            duration = other->duration;
            break;
        }
}

static int durationNow(const Pad& keypad)
{
    const auto& entry = entryOf(keypad);
    const CTransi* const transition = CDataBase::GetInstance()->GetEntry({entry.cd, CTransi::INSTANCE});
    return transition != nullptr && entry.componentIndex < VID_COMP_COUNT
               ? int{transition->record<TTransi>().autoTime[entry.componentIndex]}
               : 0;
}

static void sendDuration(const Pad& keypad, int duration, int digits)
{
    const auto& entry = entryOf(keypad);
    if (entry.cd > CD_HALF_ME || entry.componentIndex >= VID_COMP_COUNT)
        return;
    send(set(CTransi::AutoTime, entry.componentIndex, static_cast<s16>(duration)).to({entry.cd, CTransi::INSTANCE}), 1);
    for (Pad* const each : sharing(keypad)) {
        entryOf(*each).counter = static_cast<u8>(digits);
        each->duration = duration;
    }
}

// A digit counts on from those before it, whatever another panel has set meanwhile.
static void typeDuration(Pad& keypad, const Touch& touch)
{
    constexpr int MOST_DIGITS = 4, LONGEST = 9999;
    const int digits = entryOf(keypad).counter;
    if (digits >= MOST_DIGITS)
        return closeDuration(keypad, touch);
    const int before = digits > 0 ? 10 * keypad.duration : 0;
    sendDuration(keypad, std::min(before + touch.index, LONGEST), digits + 1);
}

static void clearDuration(Pad& keypad, const Touch&) { sendDuration(keypad, 0, 0); }

// Downstream keyers count on with the external ones, which come fourth where the switcher has but three of its own.
static std::string nameOfTimed(const TControlPanel::NumPad& entry)
{
    static constexpr const char* NAMES[] = {"AUTO", "PROG", "PST ", "KEY1", "KEY2", "KEY3",
                                            "KEY4", "FTB ", "DSK5", "DSK6", "DSK7"};
    if (entry.componentIndex >= std::size(NAMES))
        return "????";
    std::string name = NAMES[entry.componentIndex];
    if (entry.cd == CD_PP && name.starts_with("KEY"))
        name.replace(0, 3, "DSK");
    if (entry.componentIndex >= VC_EXTERNAL_1 && !hasKeyer4(CD_PP))
        --name.back();
    return name;
}

static std::string durationLine(const Pad& keypad, int number)
{
    static constexpr const char* MES[] = {"P/P", "ME1", "ME2", "ME3", "MEh"};
    const auto& entry = entryOf(keypad);
    if (number != 0 || entry.cd >= std::size(MES))
        return {};
    return printed("TD %s %s %4d", MES[entry.cd], nameOfTimed(entry).c_str(), std::clamp(durationNow(keypad), 0, 9999));
}

KeypadMode durationMode()
{
    static constexpr auto keys = rows<CExtraGroup>({
        {{0, 9}, DIGITS, calls<typeDuration>, lit<isEntryKey>},
        {Pad::CLEAR, "CLEAR", calls<clearDuration>, lit<isEntryKey>},
        {Pad::ENTER, "ENTER", calls<closeDuration>, lit<isEntryKey>},
    });
    return {.keys = keys, .line = durationLine};
}

// --- a macro's pause -------------------------------------------------------------------------------------------------

void CExtraGroup::SetMaKEMemoPause(bool on)
{
    if (!IsGroupEnabled() || isMenuOpen)
        return;
    u8& isPause = panelState().chosen.maKEMemoPauseMode;
    if (!on || isPause != 0) {
        isPause = 0;
        for (CExtraGroup* const keypad : all())  // another row's keypad may have it
            if (keypad->mode() == MACRO_PAUSE)
                keypad->giveBack();
        return;
    }
    endEntries();
    isPause = 1;
    macroPause = 0;
    takeFor(MACRO_PAUSE);
}

// As many of the last digits as 25.5 seconds take.
static void typePause(Pad& keypad, const Touch& touch)
{
    int pause = keypad.macroPause % 100;
    if (pause * 10 + touch.index > 255)
        pause %= 10;
    keypad.macroPause = static_cast<u8>(pause * 10 + touch.index);
}

static void clearPause(Pad& keypad, const Touch&) { keypad.macroPause = 0; }

static void takePause(Pad& keypad, const Touch&)
{
    CCommandSender().Send(TO_SELF, AC_SET_ABSOLUTE, CMpMaKEMemo::ADDRESS, CMpMaKEMemo::RecordPause, keypad.macroPause);
    keypad.SetMaKEMemoPause(false);
}

// The macro that is being recorded.
static std::string aboutPause(const Pad& keypad)
{
    return keypad.mode() == Pad::MACRO_PAUSE ? printed("macro %d", CMaKEMemo::GetInstance()->GetRecordButtonNo()) : "";
}
static void closePause(Pad& keypad) { keypad.SetMaKEMemoPause(false); }

static std::string pauseLine(const Pad& keypad, int number)
{
    return number == 0 ? printed("Ins Pause: %02d.%ds", keypad.macroPause / 10, keypad.macroPause % 10) : "";
}

KeypadMode pauseMode()
{
    static constexpr auto keys = rows<CExtraGroup>({
        {{0, 9}, DIGITS, calls<typePause>, lit<isEntryKey>},
        {Pad::CLEAR, "CLEAR", calls<clearPause>, lit<isEntryKey>},
        {Pad::ENTER, "ENTER", calls<takePause>, lit<isEntryKey>},
    });
    return {.keys = keys, .line = pauseLine, .entry = plainEntry<aboutPause, closePause>};
}

// --- typing for the side panel ---------------------------------------------------------------------------------------

void CExtraGroup::SetSPNumericKeypad(bool on)
{
    if (isMenuOpen)
        return;
    if (!on || mode() == SIDE_PANEL_KEYS)
        return giveBack();
    endEntries();
    takeFor(SIDE_PANEL_KEYS);
    if (CMpSidePanel* const sidePanel = CDataBase::GetInstance()->GetEntry(CMpSidePanel::ADDRESS))
        sidePanel->BeginKeypadLine();
}

void CExtraGroup::endSidePanelTyping() const
{
    constexpr u8 RETURN = 0x0D;
    if (row == 0 && panelState().now.spKeyboardInMachCtrlGroup != 0)
        ::send(set(CMpSidePanel::KeyPressed, RETURN).to(CMpSidePanel::ADDRESS).by(TO_SIDE_PANEL), 1);
}

static void typeForSidePanel(Pad& keypad, const Touch& touch)
{
    constexpr int BANK_2 = electronics::addressOf(electronics::KEYPAD, Pad::BANK_2),
                  RETURN = electronics::addressOf(electronics::MACHINES, CMachineControlGroup::STOP_KEY);
    CMpControlPanel* const panel = CDataBase::GetInstance()->GetEntry(PanelObject::ADDRESS);
    const bool isOtherLayout = CSystem::GetInstance()->IsAmericanizedTMem();
    if (keypad.row != 0 || panel == nullptr || (touch.number == Pad::UNDO && isOtherLayout))
        return;
    const bool isBank = touch.number == Pad::UNDO || (touch.number == Pad::CLEAR && isOtherLayout);
    panel->KeyPressed(isBank ? BANK_2 : static_cast<int>(keypad.address(touch.number)));
    if (touch.number == Pad::ENTER && panelState().now.spKeyboardInMachCtrlGroup == 0)
        panel->KeyPressed(RETURN);
}

static std::string sidePanelLine(const Pad&, int number)
{
    const CMpSidePanel* const sidePanel = CDataBase::GetInstance()->GetEntry(CMpSidePanel::ADDRESS);
    return number == 0 && sidePanel != nullptr ? sidePanel->KeypadLine() : "";
}

static const char* undoName(const Place&) { return CSystem::GetInstance()->IsAmericanizedTMem() ? "" : "SIDE PANEL"; }

KeypadMode sidePanelMode()
{
    static constexpr auto keys = rows<CExtraGroup>({
        {{0, Pad::ENTER}, "0|1|2|3|4|5|6|7|8|9|CLEAR|ENTER", calls<typeForSidePanel>, lit<isEntryKey>},
        {Pad::RELOCATE, "SIDE PANEL", calls<typeForSidePanel>, lit<isEntryKey>},
        {Pad::BANK_2, "SIDE PANEL", calls<typeForSidePanel>, lit<isEntryKey>},
        {Pad::UNDO, names<undoName>, calls<typeForSidePanel>},
    });
    return {.keys = keys, .line = sidePanelLine};
}
