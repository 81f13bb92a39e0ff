#include "panel/hardware/router.h"

#include "com/core/scheduler.h"
#include "com/messages/dispatcher.h"
#include "com/network/attach.h"
#include "panel/areas/keyer/keyer.h"
#include "panel/areas/on_air.h"
#include "panel/hardware/displays.h"
#include "panel/hardware/hardware.h"
#include "panel/memory/macro_attachments.h"
#include "panel/memory/macro_keys.h"
#include "panel/state/panel_state.h"
#include "platform/electronics/controls.h"
#include "platform/io/io.h"
#include "platform/kernel/shell.h"

#include <algorithm>

CEvaluateHwDevice& panelRouter()
{
    static CEvaluateHwDevice& router = *new CEvaluateHwDevice;
    return router;
}

CPanelSection::CPanelSection(u8 newGroupId) : groupId(newGroupId)
{
    if (groupId < panelRouter().sections.size())
        panelRouter().sections[groupId] = this;
}

CPanelSection::~CPanelSection()
{
    if (groupId < panelRouter().sections.size() && panelRouter().sections[groupId] == this)
        panelRouter().sections[groupId] = nullptr;
}

// --- keys --------------------------------------------------------------------------------------------------------

// The menu panel is there from the start, so that the operator can choose a mainframe.
bool CEvaluateHwDevice::isHeard(unsigned address)
{
    const CInitPhase* const attachment = CInitPhase::GetInstance();
    return address >> 8 == electronics::MENU || (attachment != nullptr && attachment->IsSystemRunning());
}

bool Contact::accepts(bool isPress)
{
    constexpr int BOUNCE_TICKS = 6;
    const s64 elapsed = ticksSince(std::exchange(lastEvent, ticksUp()));
    if (!isPress)
        return !std::exchange(isReleaseRefused, false);
    isReleaseRefused = elapsed < BOUNCE_TICKS;
    return !isReleaseRefused;
}

std::string CEvaluateHwDevice::textOf(const TDelegation& object)
{
    char text[48];
    std::snprintf(text, sizeof text, "cd=0x%-2.2x co=0x%-2.2x kw=0x%-2.2x lv=0x%-2.2x", object.cd, object.co,
                  object.keyword, object.level);
    return text;
}

void CEvaluateHwDevice::EvaluateButton(unsigned key, bool isPressed, const TDelegation* satellite)
{
    if (key >= keys.size())
        return;
    if (isPressed && !isHeard(key)) {
        keys[key].contact.isReleaseRefused |= satellite == nullptr;
        return;
    }
    if (traces(TRACE_EVENTS))
        io::printf("CEvaluateHwDevice : button=0x%-4.4x press=%d remote=%d %s\n", key, isPressed, satellite != nullptr,
                   textOf(satellite != nullptr ? *satellite : TDelegation{}).c_str());
    if (satellite != nullptr)
        touchSection(key, isPressed, satellite);
    else
        touchOwn(key, isPressed);
}

void CEvaluateHwDevice::touchSection(unsigned key, bool isPressed, const TDelegation* satellite)
{
    ++touches;
    ++keys[key].actions;
    if (CPanelSection* const section = GetGroupFromLogAddr(key))
        section->touch(electronics::Kind::key, static_cast<int>(key & 0xFF), isPressed, satellite);
}

void CEvaluateHwDevice::touchOwn(unsigned key, bool isPressed)
{
    constexpr int CLICK_MS = 5, LEARNED_MS = 50;
    Key& state = keys[key];
    if (isPressed && panelState().personal->keyClickEnabled != 0)
        CControlpanelHardware::GetInstance()->Beep(CLICK_MS);
    if (!state.contact.accepts(isPressed))
        return;
    state.isPressed = isPressed;
    if (isPressed && lastPressed == NONE)
        noteMacros();
    touchSection(key, isPressed, nullptr);
    const unsigned previous = std::exchange(lastPressed, isPressed ? key : NONE);
    if (isPressed && previous != NONE)
        checkMacroKeys(previous, key);
    if (learner != nullptr && GetGroupFromLogAddr(key) != nullptr &&
        electronics::IsButtonRemoteDelegateable(static_cast<electronics::Address>(key))) {
        learn(electronics::Kind::key, key, isPressed);
        CControlpanelHardware::GetInstance()->Beep(LEARNED_MS);
    }
}

TDelegation CEvaluateHwDevice::worksOn(unsigned address) const
{
    const CPanelSection* const section = GetGroupFromLogAddr(address);
    return section != nullptr ? section->worksOn(static_cast<int>(address & 0xFF)) : TDelegation{};
}

void CEvaluateHwDevice::learn(electronics::Kind control, unsigned address, int value) const
{
    if (learner == nullptr)
        return;
    const TDelegation object = worksOn(address);
    if (traces(TRACE_EVENTS))
        io::printf("CEvaluateHwDevice : learn %s=0x%-4.4x %s\n",
                   control == electronics::Kind::key       ? "button"
                   : control == electronics::Kind::digipot ? "digipot"
                                                           : "fader",
                   address, textOf(object).c_str());
    learner->learn(control, address, object, value);
}

// --- digipots ----------------------------------------------------------------------------------------------------

// Small steps pass as they are, for exact work; the faster it is turned, the more a step counts.
static int amplified(int steps, int gain, int scale)
{
    constexpr int HIGHEST_GAIN = 0x0FFF, LONGEST_STEP = 0x7FFF;
    const int factor = std::clamp(gain, 0, HIGHEST_GAIN) / 75, still = factor / 5;
    int result = steps;
    if (std::abs(steps) > still)
        result = steps < 0 ? (steps + still) * factor - still : (steps - still) * factor + still;
    return std::clamp(std::abs(result) > 1 ? result * scale : result, -LONGEST_STEP, LONGEST_STEP);
}

void CEvaluateHwDevice::EvaluateDigipot(unsigned digipot, int steps, int scale, const TDelegation* satellite)
{
    CPanelSection* const section = GetGroupFromLogAddr(digipot);
    if (!isHeard(digipot) || section == nullptr)
        return;
    const TCpPersonalSettings& settings = *panelState().personal;
    const bool isTrackball = digipot >> 8 == electronics::POSITIONER;
    const int gain = isTrackball ? settings.trackballGain : settings.digipotGain;
    section->touch(electronics::Kind::digipot, static_cast<int>(digipot & 0xFF), amplified(steps, gain, scale),
                   satellite);
    if (satellite == nullptr)
        learn(electronics::Kind::digipot, digipot, steps);
}

// --- what sections show ------------------------------------------------------------------------------------------

template <class Record>
static bool isNew(const Record& now, Record& last)
{
    const bool result = std::memcmp(&now, &last, sizeof now) != 0;
    last = now;
    return result;
}

// What sections show follows from the model, which messages change, and from the panel's memory, which anybody does.
// What time alone changes, such as a notice that goes, is seen an eighth of a second later at the latest.
bool CEvaluateHwDevice::hasNews()
{
    constexpr int LATEST_TICKS = 25;
    static std::array<u32, 3> lastCounts;
    static TControlPanel lastChosen;
    static TPanelStatic lastNow;
    static TCpPersonalSettings lastPersonal;
    const std::array<u32, 3> counts{CMsgDispatcher::GetInstance()->handledMessages(), touches,
                                    static_cast<u32>(ticksUp() / LATEST_TICKS)};
    const CControlpanelState& panel = panelState();
    const bool isMemoryNew =
        isNew(panel.chosen, lastChosen) | isNew(panel.now, lastNow) | isNew(*panel.personal, lastPersonal);
    return isNew(counts, lastCounts) || isMemoryNew;
}

void CEvaluateHwDevice::drawNames()
{
    for (const CPanelSection* const section : sections)
        if (section != nullptr)
            section->drawNames();
}

void CEvaluateHwDevice::drawSections()
{
    followPreviews();
    panelLamps().drawBrightness();
    for (CPanelSection* const section : sections)
        if (section != nullptr)
            section->draw();
    CMaKEMemoAttachment::GetInstance()->draw();
    drawOnAirLamps();

    // Names may be a little late, and cost as much as the lamps.
    constexpr int NAMES_TICKS = 40;
    static s64 lastNames = 0;
    if (ticksSince(lastNames) >= NAMES_TICKS) {
        lastNames = ticksUp();
        drawNames();
    }
}

void CEvaluateHwDevice::DriveControlAreaGroups()
{
    panelLamps().Forget();
    panelDisplays().Forget();
    drawSections();
}

void CEvaluateHwDevice::whenHeld(std::initializer_list<unsigned> held, std::function<void()> act)
{
    constexpr u32 SECONDS = 2;
    Hold& hold = holds[++lastHold] = {{}, std::move(act)};
    for (const unsigned key : held)
        hold.actions[key] = keys[key].actions;
    CTickScheduler::GetInstance()->ScheduleAfter(SECONDS * static_cast<u32>(sysClkRateGet()), nullptr,
                                                 {this, &CEvaluateHwDevice::endHold}, lastHold);
}

void CEvaluateHwDevice::endHold(Arg number, Arg, Arg)
{
    const Hold hold = std::move(holds.extract(number).mapped());
    if (std::ranges::all_of(hold.actions, [&](const auto& key) { return keys[key.first].actions == key.second; }))
        hold.act();
}

// --- for the shell -----------------------------------------------------------------------------------------------

static void CPanelPressButton(unsigned key, bool isPressed) { panelRouter().EvaluateButton(key, isPressed); }
SHELL_COMMAND(CPanelPressButton);
