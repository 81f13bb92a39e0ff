#include "panel/hardware/router.h"

#include "com/messages/dispatcher.h"
#include "com/network/attach.h"
#include "panel/hardware/displays.h"
#include "panel/hardware/hardware.h"
#include "panel/hardware/macro_keys.h"
#include "panel/areas/on_air.h"
#include "panel/state/panel_state.h"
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
    constexpr unsigned MENU_PANEL = 0x5C;
    const CInitPhase* const attachment = CInitPhase::GetInstance();
    return address >> 8 == MENU_PANEL || (attachment != nullptr && attachment->IsSystemRunning());
}

// A contact bounces: a press within 30 ms of any other event of its key is refused, and with it the release that
// follows. A release is never refused for coming soon, so that no key stays held.
bool CEvaluateHwDevice::Key::accepts(bool isPress)
{
    constexpr int BOUNCE_TICKS = 6;
    const int elapsed = tickGet() - lastTick;
    lastTick += elapsed;
    if (!isPress)
        return !std::exchange(isReleaseRefused, false);
    isReleaseRefused = elapsed < BOUNCE_TICKS;
    return !isReleaseRefused;
}

void CEvaluateHwDevice::LetGo(unsigned key)
{
    if (!IsButtonPressed(key))
        return;
    keys[key].isPressed = false;
    ++keys[key].actions;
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
    constexpr int CLICK_MS = 5;
    CPanelSection* const section = GetGroupFromLogAddr(key);
    if (key >= keys.size())
        return;
    if (!isHeard(key)) {
        if (satellite == nullptr && !isPressed)
            LetGo(key);
        return;
    }
    if (traces(TRACE_EVENTS, 2))
        io::printf("CEvaluateHwDevice : button=0x%-4.4x press=%d remote=%d %s\n", key, isPressed, satellite != nullptr,
                   textOf(satellite != nullptr ? *satellite : TDelegation{}).c_str());
    if (satellite == nullptr && isPressed && panelState().personal->keyClickEnabled != 0)
        CControlpanelHardware::GetInstance()->Beep(CLICK_MS);
    Key& state = keys[key];
    if (!state.accepts(isPressed))
        return;
    if (satellite == nullptr) {
        state.isPressed = isPressed;
        ++state.actions;
    }
    ++touches;
    if (section != nullptr)
        section->touch(Control::key, static_cast<int>(key & 0xFF), isPressed, satellite);
    if (satellite == nullptr) {
        const unsigned previous = std::exchange(lastPressed, isPressed ? key : NONE);
        if (isPressed && previous != NONE && macroAttachments != nullptr)
            checkMacroKeys(previous, key);
    }
    if (satellite == nullptr && section != nullptr && learner != nullptr && IsButtonRemoteDelegateable(key)) {
        learn(Control::key, key, isPressed);
        CControlpanelHardware::GetInstance()->Beep(50);
    }
}

void CEvaluateHwDevice::learn(Control control, unsigned address, int value) const
{
    constexpr const char* NAMES[] = {"button", "digipot", "fader"};
    if (learner == nullptr)
        return;
    const TDelegation object = sections[address >> 8]->worksOn(control, static_cast<int>(address & 0xFF));
    if (traces(TRACE_EVENTS, 2))
        io::printf("CEvaluateHwDevice : learn %s=0x%-4.4x %s\n", NAMES[static_cast<int>(control)], address,
                   textOf(object).c_str());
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
    const bool isTrackball = digipot == 0x5700 || digipot == 0x5701;
    const int gain = isTrackball ? settings.trackballGain : settings.digipotGain;
    section->touch(Control::digipot, static_cast<int>(digipot & 0xFF), amplified(steps, gain, scale), satellite);
    if (satellite == nullptr)
        learn(Control::digipot, digipot, steps);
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
    constexpr u32 LATEST_TICKS = 25;
    static std::array<u32, 3> lastCounts;
    static TControlPanel lastChosen;
    static TPanelStatic lastNow;
    static TCpPersonalSettings lastPersonal;
    const std::array<u32, 3> counts{CMsgDispatcher::GetInstance()->handledMessages(), touches,
                                              static_cast<u32>(tickGet()) / LATEST_TICKS};
    const CControlpanelState& panel = panelState();
    const bool isMemoryNew =
        isNew(panel.chosen, lastChosen) | isNew(panel.now, lastNow) | isNew(*panel.personal, lastPersonal);
    return isNew(counts, lastCounts) || isMemoryNew;
}

void CEvaluateHwDevice::drawSections()
{
    panelLamps().drawBrightness();
    for (const CPanelSection* const section : sections)
        if (section != nullptr)
            section->draw();
    drawOnAirLamps();
}

void CEvaluateHwDevice::DriveControlAreaGroups()
{
    panelLamps().Forget();
    panelDisplays().Forget();
    drawSections();
}

// --- satellite panels --------------------------------------------------------------------------------------------

namespace {

struct Keys {
    u16 first, last;
};
// clang-format off
constexpr Keys DELEGATEABLE[] = {
    {0x0000, 0x0022}, {0x0040, 0x0062}, {0x0080, 0x00A2}, {0x0100, 0x0101}, {0x0103, 0x0110}, {0x0150, 0x0151},
    {0x0200, 0x020B}, {0x020D, 0x0213}, {0x0300, 0x031E}, {0x0400, 0x0405}, {0x0418, 0x041D}, {0x0420, 0x0421},
    {0x0428, 0x0429},
    {0x1000, 0x101F}, {0x1021, 0x1022}, {0x1040, 0x105F}, {0x1061, 0x1062}, {0x1080, 0x109F}, {0x10A1, 0x10A2},
    {0x10C0, 0x10DF}, {0x10E1, 0x10E2}, {0x1100, 0x1105}, {0x1107, 0x1110}, {0x1150, 0x1151}, {0x1160, 0x116B},
    {0x1200, 0x120B}, {0x120D, 0x1213}, {0x1215, 0x1215}, {0x1300, 0x1318},
    {0x2000, 0x2020}, {0x2022, 0x2022}, {0x2040, 0x2060}, {0x2062, 0x2062}, {0x2080, 0x20A0}, {0x20A2, 0x20A2},
    {0x20C0, 0x20E0}, {0x20E2, 0x20E2}, {0x2100, 0x2105}, {0x2107, 0x2110}, {0x2150, 0x2151}, {0x2160, 0x216B},
    {0x2200, 0x220B}, {0x220D, 0x2213}, {0x2215, 0x2215}, {0x2300, 0x2318},
    {0x3000, 0x3021}, {0x3040, 0x3061}, {0x3080, 0x30A1}, {0x30C0, 0x30E1}, {0x3100, 0x3105}, {0x3107, 0x3110},
    {0x3150, 0x3151}, {0x3160, 0x316B}, {0x3200, 0x320B}, {0x320D, 0x3213}, {0x3215, 0x3215}, {0x3300, 0x3318},
    {0x4000, 0x4031}, {0x4056, 0x405F}, {0x407F, 0x407F},
    {0x5408, 0x5412}, {0x5500, 0x5501}, {0x5602, 0x5606}, {0x5700, 0x5702}, {0x5710, 0x5714}, {0x5800, 0x581D},
    {0x5821, 0x5824}, {0x582F, 0x5830}, {0x5902, 0x590A},
};
// clang-format on
static_assert(std::ranges::is_sorted(DELEGATEABLE, {}, &Keys::first));

}  // namespace

bool CEvaluateHwDevice::IsButtonRemoteDelegateable(unsigned key)
{
    return std::ranges::any_of(DELEGATEABLE, [=](const Keys& keys) { return keys.first <= key && key <= keys.last; });
}

// --- for the shell -----------------------------------------------------------------------------------------------

static void CPanelPressButton(unsigned key, bool isPressed) { panelRouter().EvaluateButton(key, isPressed); }
SHELL_COMMAND(CPanelPressButton);
