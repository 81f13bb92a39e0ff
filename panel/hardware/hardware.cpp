/*
 * Stands between the panel's electronics and the rest of the program. Keys, digipots and faders
 * arrive by input number, are translated through the wiring tables and go to panelRouter() in user
 * mode, or to the test functions in a test mode. switchesTestMode sees each key before either of
 * them, which is how a test is entered and left. Lamps, displays and the beeper go the other way,
 * and GetInstance picks the kind of hardware on its first call.
 */
#include "panel/hardware/hardware.h"

#include "com/core/panel.h"
#include "com/logs/error_log.h"
#include "panel/areas/matte/matte.h"
#include "panel/hardware/displays.h"
#include "panel/hardware/router.h"
#include "panel/state/panel_state.h"
#include "platform/board/sys.h"
#include "platform/io/io.h"
#include "platform/kernel/shell.h"

#include <algorithm>

// Ticks in a second; create sets the system clock to it, and Beep counts by it.
constexpr int CLOCK_RATE = 200;

static int faderLampDisplayEnabled = 0;  // 1: panels without lamps beside their faders print them
SHELL_VARIABLE(faderLampDisplayEnabled);

// --- the one object ----------------------------------------------------------------------------------------------

static CControlpanelHardware* create()
{
    const electronics::Wiring& wiring = electronics::wiring(panelModel(), CControlpanelHardware::ReadDilSwitch());
    asserted(wiring.panel.model == panelModel(), "FALSE", "GetInstance");
    sysClkRateSet(CLOCK_RATE);
    return wiring.panel.variant == electronics::Variant::belvane ? createSwitchHardware(wiring)
                                                                 : createShiftHardware(wiring);
}

CControlpanelHardware* CControlpanelHardware::GetInstance()
{
    static CControlpanelHardware* instance = nullptr;
    // instance is still null while create runs, so nothing called from there may ask for
    // GetInstance.
    if (instance == nullptr)
        instance = create();  // waits for the electronics
    return instance;
}

// The fader and digipot states are as many as the inputs in the wiring, so one input number serves
// for both.
CControlpanelHardware::CControlpanelHardware(const electronics::Wiring& newWiring, int newTurns)
    : wiring(newWiring), turns(newTurns), faders(newWiring.faders.size()), turned(newWiring.digipots.size())
{
}

int CControlpanelHardware::ReadDilSwitch() { return sysDilSwitchGet(); }

bool CControlpanelHardware::HasFader(unsigned fader) const
{
    return fader != electronics::NO_CONTROL && std::ranges::find(wiring.faders, fader) != wiring.faders.end();
}

// --- every tick --------------------------------------------------------------------------------------------------

void CControlpanelHardware::ProcessInOutmap()
{
    // Inputs are scanned at every other call, 100 times a second at 200 ticks; the beeper is
    // served at each call.
    if (isScanNext)
        scan();
    isScanNext = !isScanNext;
    sound(beepTicks > 0);
    if (beepTicks > 0)
        --beepTicks;
}

void CControlpanelHardware::Beep(int milliseconds)
{
    // 200 milliseconds are 40 ticks. A beep of 3 milliseconds would round down to 0 and is raised
    // to one tick; 0 or less stops the beeper.
    beepTicks = milliseconds > 0 ? std::max(1, milliseconds * CLOCK_RATE / 1000) : 0;
}

// --- keys, digipots and faders -----------------------------------------------------------------------------------

// With both test keys held, another key switches its test mode on or off. Panels differ in which of these sections they
// have. Keys of the transition stand here by their place, since each can be given another function.
bool CControlpanelHardware::switchesTestMode(unsigned key, bool isPressed)
{
    using electronics::addressOf;
    using enum electronics::Section;
    using Matte = CMatteGroup;
    constexpr unsigned FIRST[] = {addressOf(MATTE, Matte::UP), addressOf(TRANSITION, 0x0C), addressOf(AUX, 0xEA)},
                       SECOND[] = {addressOf(MATTE, Matte::DOWN), addressOf(TRANSITION, 0x0E), addressOf(AUX, 0xEB)};
    struct ModeKey {
        unsigned key;
        ETestModeType mode;
    };
    constexpr ModeKey MODE_KEYS[] = {
        {addressOf(MATTE, Matte::FLAT_KEY), DISPLAY_TEST},
        {addressOf(MATTE, Matte::WASH_KEY), LAMP_TEST},
        {addressOf(MATTE, Matte::SPECIAL_KEY), ROW_TEST},
        {addressOf(MATTE, Matte::FIRST_COLOUR), CONNECTION},
        {addressOf(DELEGATION, 0), DISPLAY_TEST},
        {addressOf(DELEGATION, 1), LAMP_TEST},
        {addressOf(DELEGATION, 2), ROW_TEST},
        {addressOf(DELEGATION, 3), CONNECTION},
        {addressOf(TRANSITION, 0x02), DISPLAY_TEST},
        {addressOf(TRANSITION, 0x04), LAMP_TEST},
        {addressOf(TRANSITION, 0x05), ROW_TEST},
        {addressOf(TRANSITION, 0x06), CONNECTION},
        {addressOf(TRANSITION, 0x70), COLOUR_TEST},
    };
    // Followed on press and release, before any return, so that the two flags stay right in every
    // mode and while the panel is locked.
    if (std::ranges::find(FIRST, key) != std::end(FIRST))
        isFirstTestKeyHeld = isPressed;
    if (std::ranges::find(SECOND, key) != std::end(SECOND))
        isSecondTestKeyHeld = isPressed;
    if (!isPressed || !isFirstTestKeyHeld || !isSecondTestKeyHeld || panelState().now.isLocked != 0)
        return false;
    const auto found = std::ranges::find(MODE_KEYS, key, &ModeKey::key);
    if (found == std::end(MODE_KEYS))
        return false;
    // The key of the running test ends it; the key of another test changes over directly.
    SetTestMode(testMode == found->mode ? USER_MODE : found->mode);
    return true;
}

void CControlpanelHardware::EvaluateButton(unsigned input, bool isPressed)
{
    const unsigned key = wiring.keys[input];
    if (switchesTestMode(key, isPressed))
        return;
    if (IsUserMode())
        return panelRouter().EvaluateButton(key, isPressed);
    if (!isPressed && panelRouter().IsButtonPressed(key))  // it was pressed before the test began
        panelRouter().EvaluateButton(key, isPressed);
    TestShowButton(input, key, isPressed);
}

void CControlpanelHardware::evaluateDigipot(int input, int steps, int counted, int scale)
{
    const unsigned digipot = wiring.digipots[input];
    if (digipot == electronics::NO_CONTROL)
        return;
    // The router gets the steps multiplied by turns, the test gets them as they came.
    if (IsUserMode())
        panelRouter().EvaluateDigipot(digipot, turns * steps, scale);
    else
        testDigipot(input, digipot, steps, counted);
}

// Keeps a trembling fader quiet: on in the same direction any change counts, but after a turn the
// way back must first reach the threshold. With 5, rising and last reported at 100, a reading of
// 98 is held back; 95 makes back -5, is reported and turns the direction; 94 is then reported at
// once.
bool CControlpanelHardware::Fader::hasMoved(int value, int threshold)
{
    const int movement = value - last, distance = value - reported;
    last = value;
    if (movement == 0)
        return false;
    if ((distance > 0) != isRising) {
        back += movement;
        if (distance == 0 || std::abs(back) < threshold)
            return false;
        isRising = distance > 0;
    }
    back = 0;
    reported = value;
    return distance != 0;
}

void CControlpanelHardware::evaluateFader(int input, int value)
{
    // Joystick axes must come back by 16 rather than 5 before a turn counts.
    const electronics::Address fader = wiring.faders[input];
    if (fader == electronics::NO_CONTROL || !faders[input].hasMoved(value, electronics::isJoystick(fader) ? 16 : 5))
        return;
    if (IsUserMode())
        panelRouter().EvaluateFader(fader, value);
    else
        testFader(fader, value);
}

// --- what it shows -----------------------------------------------------------------------------------------------

void CControlpanelHardware::ClearControlpanel()
{
    // These go past panelLamps() and panelDisplays(), which must then forget what they sent: a
    // display would otherwise stay blank when the same text came again.
    ClearAllLamps();
    WriteAllDisplays("    ");
    panelLamps().Forget();
    panelDisplays().Forget();
}

void CControlpanelHardware::WriteAllDisplays(std::string_view text)
{
    for (const electronics::Address display : wiring.displays.fitted())
        WriteDisplay(display, text);
}

int CControlpanelHardware::litLamps(const LampColumn& column, int part)
{
    const int range = column.maximum - column.minimum;
    if (column.mode == FADER_LAMPS_OFF || range <= 0)
        return 0;
    // range / part shifts the rounding: with part at twice COLUMN_LAMPS, half a lamp's share is
    // added and the count goes to the nearest lamp.
    return std::clamp((column.value - column.minimum + range / part) * COLUMN_LAMPS / range, 0, COLUMN_LAMPS);
}

void CControlpanelHardware::SetFaderLamps(unsigned fader, const LampColumn& column)
{
    if (faderLampDisplayEnabled == 0)
        return;
    std::string text(COLUMN_LAMPS, '-');
    for (int i = 0; i < litLamps(column, 2 * COLUMN_LAMPS); ++i)
        text[column.mode == FADER_LAMPS_DOWN ? i : COLUMN_LAMPS - 1 - i] = '#';
    // The carriage return without a new line lets the next column overwrite this one.
    io::printf("FD%-4.4x:%s\r", fader, text.c_str());
}

// --- for the shell -----------------------------------------------------------------------------------------------

template <class Value>
static void show(const char* title, std::span<const Value> values)
{
    // Sixteen bytes to a line: 16 values of u8, or 8 of u16, printed with 2 or 4 digits.
    constexpr std::size_t IN_LINE = 16 / sizeof(Value);
    io::printf("%s", title);
    for (std::size_t i = 0; i < values.size(); ++i) {
        if (i % IN_LINE == 0)
            io::printf("\n%3zu-%3zu:", i, i + IN_LINE - 1);
        io::printf("%0*x ", static_cast<int>(2 * sizeof(Value)), values[i]);
    }
    io::printf("\n");
}

void CControlpanelHardware::showValues(const char* title, std::span<const u8> values) { show(title, values); }
void CControlpanelHardware::showValues(const char* title, std::span<const u16> values) { show(title, values); }

// Writes to the hardware directly, past panelLamps().
static void CPanelLampSet(unsigned lamp, bool on) { CControlpanelHardware::GetInstance()->SetLamp(lamp, on); }
SHELL_COMMAND(CPanelLampSet);

static void CPanelLowLightSet(bool on, u8 level)
{
    CControlpanelHardware::GetInstance()->SetAllLowLights(on);
    CControlpanelHardware::GetInstance()->SetLowLightLevel(level);
}
SHELL_COMMAND(CPanelLowLightSet);

// Ends by itself, as ProcessInOutmap counts the ticks down.
static void CPanelBeep(int milliseconds) { CControlpanelHardware::GetInstance()->Beep(milliseconds); }
SHELL_COMMAND(CPanelBeep);
