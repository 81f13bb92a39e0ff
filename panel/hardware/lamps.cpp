#include "panel/hardware/lamps.h"

#include "com/core/event_manager.h"
#include "com/core/scheduler.h"
#include "panel/areas/on_air.h"
#include "panel/hardware/hardware.h"
#include "panel/hardware/option_poller.h"
#include "panel/hardware/test_daemon.h"
#include "panel/state/panel_state.h"
#include "platform/io/io.h"

#include <algorithm>

CLamp& panelLamps()
{
    static CLamp& lamps = *new CLamp;
    return lamps;
}

CLamp::CLamp() { Forget(); }

void CLamp::StartBlinking()
{
    constexpr int BLINKS_A_SECOND = 8;
    CTickScheduler::GetInstance()->RunBlink(sysClkRateGet() / BLINKS_A_SECOND, nullptr, CTickScheduler::AFTER_PERIOD,
                                            {this, &CLamp::blink});
    CEventManager::GetInstance()->CallByEvent(EV_TICK, {this, &CLamp::glint});
}

bool CLamp::isOpen() const { return isDriveEnabled && CControlpanelHardware::GetInstance()->IsUserMode(); }

void CLamp::SetLamp(unsigned lamp, Lamp state)
{
    if (lamp >= states.size())
        return;
    states[lamp] = state;
    show(lamp);
}

void CLamp::Override(unsigned lamp, Lamp state)
{
    if (lamp >= states.size())
        return;
    overrides[lamp] = state;
    show(lamp);
}

void CLamp::EndOverrides()
{
    for (const auto& [lamp, state] : std::exchange(overrides, {}))
        show(lamp);
}

Lamp CLamp::shown(unsigned lamp) const
{
    const auto found = overrides.empty() ? overrides.end() : overrides.find(lamp);
    return found != overrides.end() ? found->second : states[lamp];
}

// What the lamp must be at this moment goes out if it isn't so.
void CLamp::show(unsigned lamp)
{
    if (!isOpen())
        return;
    const Lamp state = shown(lamp);
    const auto flash = std::ranges::find_if(flashing, [=](const Flashing& any) { return any.isOn(lamp); });
    const bool isOn = flash != flashing.end() ? flash->isLit : isLit(state);
    if (sent[lamp] == (isOn ? On : Off))
        return;
    sent[lamp] = isOn ? On : Off;
    CControlpanelHardware::GetInstance()->SetLamp(lamp, isOn);
    CCpTestD::GetInstance()->SetLamp(lamp, isOn);
}

// --- blinking ----------------------------------------------------------------------------------------------------

void CLamp::Flash(unsigned lamp, Lamp speed)
{
    const auto free = std::ranges::find(flashing, 0, &Flashing::stepsLeft);
    if (lamp >= states.size() || free == flashing.end())
        return;
    *free = {.lamp = lamp, .stepsLeft = 3, .isLit = sent[lamp] != On, .speed = speed};
    show(lamp);
}

// Eight times a second. The fast phase changes each time, the slow one every second time, and single flashes likewise.
void CLamp::blink(Arg, Arg, Arg)
{
    if (!isBlinkingEnabled)
        return;
    isSecondStep = !isSecondStep;
    phases[1] = !phases[1];
    if (isSecondStep) {
        phases[0] = !phases[0];
        drawOnAirLamps();
    }
    for (Flashing& flash : flashing)
        if (flash.stepsLeft > 0 && (isSecondStep || flash.speed == Fast)) {
            flash.isLit = --flash.stepsLeft == 2;
            show(flash.lamp);
        }
    showAll(Slow);
}

void CLamp::showAll(Lamp first)
{
    for (unsigned lamp = 0; lamp < states.size(); ++lamp)
        if (shown(lamp) >= first)
            show(lamp);
}

// Twice in half a second, for three ticks.
void CLamp::glint(Arg, Arg, Arg)
{
    constexpr int CYCLE = 101, FIRST = 10, SECOND = 20, TICKS = 3;
    glintTick = (glintTick + 1) % CYCLE;
    const auto isIn = [this](int start) { return start <= glintTick && glintTick < start + TICKS; };
    const bool isLit = isBlinkingEnabled && (isIn(FIRST) || isIn(SECOND));
    if (std::exchange(phases[2], isLit) != isLit)
        showAll(Glint);
}

// --- all of them -------------------------------------------------------------------------------------------------

void CLamp::Forget()
{
    sent.fill(Unknown);
    sentColumns.clear();
    sentBrightness.fill(-1);
}

void CLamp::EnableDrive(bool on)
{
    if (on && !isDriveEnabled)
        Forget();
    isDriveEnabled = on;
}

void CLamp::SetFaderLamps(unsigned fader, const LampColumn& column)
{
    const auto known = sentColumns.find(fader);
    if (!isOpen() || (known != sentColumns.end() && known->second == column))
        return;
    sentColumns[fader] = column;
    CControlpanelHardware::GetInstance()->SetFaderLamps(fader, column);
}

void CLamp::SetBusOnAirHighlight(int onAirLamp, bool on)
{
    if (isOpen())
        CControlpanelHardware::GetInstance()->SetBusOnAirHighlight(onAirLamp, on);
}

void CLamp::SetEffectsColorRGB(int row, u8 red, u8 green, u8 blue)
{
    if (isOpen())
        CControlpanelHardware::GetInstance()->SetEffectsColorRGB(row, red, green, blue);
}

void CLamp::drawBrightness()
{
    const TCpPersonalSettings& likes = *panelState().personal;
    const std::array<int, 7> wanted{
        likes.lowLight >> 4,
        likes.onAirHighlightMode,
        likes.lcdContrast >> 8,
        likes.mLcdContrast >> 8,
        likes.tftBacklightIntensity >> 8,
        likes.lcdBacklightIntensity >> 4,
        CCpSysConfig::GetInstance()->hasOnAirHighlight(),  // low lights give way to the strips
    };
    if (wanted == sentBrightness || !isOpen())
        return;
    sentBrightness = wanted;
    CControlpanelHardware& hardware = *CControlpanelHardware::GetInstance();
    hardware.SetAllLowLights(true);
    hardware.SetLowLightLevel(static_cast<u8>(wanted[0]));
    hardware.SetOnAirHLMode(static_cast<u8>(wanted[1]));
    hardware.SetLCDContrast(static_cast<unsigned>(wanted[2]));
    hardware.SetMLCDContrast(static_cast<unsigned>(wanted[3]));
    hardware.SetTFTBacklight(static_cast<unsigned>(wanted[4]));
    hardware.SetLCDBacklight(static_cast<unsigned>(wanted[5]));
}

bool CLamp::OnShowState()
{
    constexpr unsigned ALL_DELEGATIONS = 0xFFF0;
    io::printf("CLamp\n%s", STARS);
    showOnAirState();
    io::printf("Blinking lamps :\n");
    for (unsigned lamp = 0; lamp < states.size(); ++lamp)
        if (states[lamp] >= Slow)
            io::printf("  logAddr=0x%-4.4x deleg=0x%-4.4x speed=%s\n", lamp, ALL_DELEGATIONS,
                       states[lamp] == Fast ? "double" : "single");
    io::printf("%s", STARS);
    return true;
}
