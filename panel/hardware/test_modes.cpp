// Test modes: what is touched is shown on the panel itself. Which lamp and display belong to a key follows from the
// wiring, so that each one that is fitted can be tried.

#include "com/core/panel.h"
#include "com/network/addresses.h"
#include "com/network/attach.h"
#include "panel/hardware/displays.h"
#include "panel/hardware/hardware.h"
#include "panel/hardware/router.h"
#include "platform/io/io.h"
#include "platform/kernel/shell.h"

#include <bit>
#include <cstdlib>

using electronics::addressOf;
using electronics::NO_WIRE;

// These sections of the first row work some of the tests, and show them.
constexpr unsigned KEYPAD = addressOf(electronics::KEYPAD, 0), TRANSITION = addressOf(electronics::TRANSITION, 0);

// --- what belongs to a key ---------------------------------------------------------------------------------------

constexpr unsigned NOTHING = 0xFFFF;

static bool isBusRow(unsigned address)
{
    return electronics::withoutRow(static_cast<int>(address >> 8)) == electronics::BUSES;
}

// The one beside it has the same address. On bus rows, names stand above each column of keys.
static unsigned displayOf(const electronics::Wiring& wiring, unsigned control)
{
    const unsigned above = isBusRow(control) ? control & ~0xC0u : NOTHING;
    for (const unsigned display : {control, above})
        if (wiring.displays[display] != NO_WIRE)
            return display;
    return NOTHING;
}

enum class Colour { red, yellow, green };

// What is on air is red, what is prepared is green.
static Colour colourOf(unsigned lamp)
{
    const unsigned number = lamp & 0xFF;
    const bool isOnAirLamp = number >= 0xF0;
    if (!isBusRow(lamp))
        return Colour::yellow;
    if (number <= 0x22 || (isOnAirLamp && number % 4 == 0))
        return Colour::red;
    return (0x40 <= number && number <= 0x62) || (isOnAirLamp && number % 4 == 2) ? Colour::green : Colour::yellow;
}

// A bus, or the whole section.
static unsigned rangeOf(unsigned key) { return isBusRow(key) ? key & ~0x3Fu : key & 0xFF00; }

static int onAirLampOf(unsigned key)
{
    constexpr int FIRST_OF_ROW[] = {0, 3, 7, 11}, AUX = 15;
    const int row = static_cast<int>(key >> 12), bus = static_cast<int>(key >> 6 & 3);
    if (isBusRow(key))
        return row == 0 && bus == 3 ? -1 : FIRST_OF_ROW[row] + bus;  // the first row has three
    return key >> 8 == electronics::AUX ? AUX : -1;
}

// --- on and off --------------------------------------------------------------------------------------------------

void CControlpanelHardware::SetTestMode(ETestModeType mode)
{
    if (mode < USER_MODE || mode > COLOUR_TEST)
        return;
    if (mode != testMode)
        ClearControlpanel();
    testMode = mode;
    panelLamps().EnableBlinking(mode != ROW_TEST && mode != COLOUR_TEST);
    const auto write = [this](unsigned display, std::initializer_list<const char*> texts) {
        for (const char* const text : texts)
            WriteDisplay(display++, text);
    };
    std::string last;
    switch (mode) {
    case USER_MODE:
        panelRouter().DriveControlAreaGroups();
        break;
    case DISPLAY_TEST:
        for (const electronics::Address key : wiring.keys)
            if (displayOf(wiring, key) != NOTHING)
                SetLamp(key, true);
        WriteAllDisplays("test");
        std::ranges::fill(turned, 0);
        break;
    case LAMP_TEST:
        showTestKeys(true);
        showTestMenu();
        break;
    case ROW_TEST:
        break;
    case CONNECTION:
        mainframe = std::bit_cast<std::array<u8, 4>>(CIPAddress::GetInstance()->MyMFAddress())[3];
        write(KEYPAD, {"Conn", "ectE", "Box:"});
        showMainframe();
        for (unsigned key = KEYPAD; key < KEYPAD + 0x0C; ++key)
            SetLamp(key, true);
        break;
    case COLOUR_TEST:
        write(KEYPAD, {"Sele", "ct C", "olor", "    ", "Grou", "p (0"});
        last = "-" + std::to_string(wiring.colourGroups() - 1) + "):    ";
        WriteDisplay(KEYPAD + 0x06, last.substr(0, 4));
        WriteDisplay(KEYPAD + 0x07, last.substr(4, 4));
        write(TRANSITION, {"grp:"});
        write(TRANSITION + 0x02, {"wht:", "red:", "grn:"});
        write(TRANSITION + 0x06, {"blu:"});
        write(TRANSITION + 0x20, {"inte"});
        write(TRANSITION + 0x22, {"y:  "});
        write(TRANSITION + 0x30, {"nsit"});
        break;
    }
}

// --- what a touched control shows --------------------------------------------------------------------------------

static void endLine() { io::printf("          \r"); }

void CControlpanelHardware::TestShowButton(unsigned input, unsigned key, bool isPressed)
{
    switch (testMode) {
    case DISPLAY_TEST:
        testDisplays(key, isPressed);
        traceFrom(1, "HW-Addr=%d\n", static_cast<int>(input));
        break;
    case LAMP_TEST:
        testLamps(key, isPressed);
        break;
    case ROW_TEST:
        if (isPressed)
            testRows(key);
        break;
    case CONNECTION:
        if (isPressed && KEYPAD <= key && key <= KEYPAD + 0x0B)
            typeMainframe(key);
        break;
    default:
        break;
    }
    if (isPrinting) {
        io::printf("BU phys=0x%-4.4x log=0x%-4.4x %s", input, key, isPressed ? "down" : "up");
        endLine();
    }
}

// On the control's display; all displays show what has none.
void CControlpanelHardware::showTouched(unsigned control, int value)
{
    char text[8];
    std::snprintf(text, sizeof text, "%-4.4X", value & 0xFFFF);
    const unsigned display = displayOf(wiring, control);
    display != NOTHING ? WriteDisplay(display, text) : WriteAllDisplays(text);
}

void CControlpanelHardware::testDisplays(unsigned key, bool isPressed)
{
    WriteAllDisplays(isPressed ? "----" : "test");
    if (isPressed)
        showTouched(key, static_cast<int>(key));
    SetLamp(key, isPressed != (displayOf(wiring, key) != NOTHING));
}

void CControlpanelHardware::testRows(unsigned key)
{
    for (const electronics::Address lamp : wiring.lamps.fitted())
        SetLamp(lamp, rangeOf(lamp) == rangeOf(key));
    SetBusOnAirHighlight(onAirLampOf(key), isHighlighted);
    isHighlighted = !isHighlighted;
}

void CControlpanelHardware::testDigipot(int input, unsigned digipot, int steps, int counted)
{
    turned[input] += steps;
    if (testMode == DISPLAY_TEST) {
        showTouched(digipot, turned[input]);
        traceFrom(1, "DP 0x%-4.4x : incr=%d diff=%d\n", digipot, steps, counted);
    }
    if (isPrinting) {
        io::printf("DP 0x%-4.4x : incr=%d diff=%d", digipot, steps, counted);
        endLine();
    }
}

void CControlpanelHardware::testFader(unsigned fader, int value)
{
    constexpr int LOWEST = 512, HIGHEST = 3584;
    if (testMode == DISPLAY_TEST) {
        showTouched(fader, value);
        traceFrom(1, "FD %-4.4x : %d\n", fader, value);
    }
    if (isPrinting) {
        io::printf("FD %-4.4x : %d", fader, value);
        endLine();
    }
    SetFaderLamps(fader, {value, LOWEST, HIGHEST, FADER_LAMPS_DOWN});
}

// --- lamps, with a menu on the keys and displays of the first row ------------------------------------------------

enum MenuKey : unsigned { BEEP = 0x9A, RED, YELLOW, GREEN, LOW_LIGHT, DISPLAYS };
static constexpr const char* PATTERNS[] = {"####", "HHHH", "OOOO", "TTTT", "XXXX", "****", "*<CU"};

void CControlpanelHardware::showTestKeys(bool on)
{
    for (const electronics::Address key : wiring.keys)
        if (key != electronics::NO_CONTROL)
            SetLamp(key, on);
}

void CControlpanelHardware::showTestMenu()
{
    constexpr unsigned TITLE = 0x88, LOW_LIGHT_STEP = 0x1E;
    WriteAllDisplays("    ");
    unsigned display = TITLE;
    for (const char* const text : {"Spec", "ial ", "Test", " :  "})
        WriteDisplay(display++, text);
    display = BEEP;
    for (const char* const text : {"Beep", "RedL", "YelL", "GrnL", "LowL", "Disp"})
        WriteDisplay(display++, text);
    char step[8];
    std::snprintf(step, sizeof step, "%d    ", lowLightLevel >> 4);
    WriteDisplay(LOW_LIGHT_STEP, step);
}

void CControlpanelHardware::testLamps(unsigned key, bool isPressed)
{
    constexpr int PATTERN_COUNT = std::size(PATTERNS);
    if (patternsLeft > 0) {
        if (!isPressed)
            return;
        if (--patternsLeft > 0)
            return WriteAllDisplays(PATTERNS[patternsLeft - 1]);
        showTestMenu();
        return showTestKeys(true);
    }
    const auto show = [&](Colour colour) {
        for (const electronics::Address lamp : wiring.lamps.fitted())
            if (colourOf(lamp) == colour)
                SetLamp(lamp, isPressed);
    };
    SetLamp(key, isPressed);
    if (key == RED || key == YELLOW || key == GREEN)
        show(key == RED ? Colour::red : key == YELLOW ? Colour::yellow : Colour::green);
    if (key == addressOf(electronics::AUX, 0x66) || key == addressOf(electronics::AUX, 0x67))
        SetLamp(key + 0x4C, isPressed);
    if (!isPressed)
        return;
    if (key == BEEP)
        Beep(250);
    if (key == LOW_LIGHT) {
        SetAllLowLights(true);
        SetLowLightLevel(static_cast<u8>(lowLightLevel + 0x10));
        showTestMenu();
    }
    if (key == DISPLAYS) {
        patternsLeft = PATTERN_COUNT;
        WriteAllDisplays(PATTERNS[PATTERN_COUNT - 1]);
        showTestKeys(false);
    }
}

// --- the number of another mainframe -----------------------------------------------------------------------------

void CControlpanelHardware::showMainframe()
{
    char text[8];
    std::snprintf(text, sizeof text, "%-3.3d ", mainframe);
    WriteDisplay(KEYPAD + 0x03, text);
}

void CControlpanelHardware::typeMainframe(unsigned key)
{
    constexpr unsigned CLEAR = KEYPAD + 0x0A, ENTER = KEYPAD + 0x0B;
    if (key == ENTER) {
        auto address = std::bit_cast<std::array<u8, 4>>(CIPAddress::GetInstance()->MyAddress());
        address[3] = static_cast<u8>(mainframe);
        SetTestMode(USER_MODE);
        if (mainframe != 0)  // no device has this number
            CInitPhase::GetInstance()->ConnectMF(std::bit_cast<u32>(address));
        return;
    }
    mainframe = key == CLEAR ? 0 : mainframe * 10 + static_cast<int>(key - KEYPAD);
    if (mainframe > 255)
        mainframe = 0;
    showMainframe();
}

// --- for the shell -----------------------------------------------------------------------------------------------

static void CPanelTestModeSet(int mode)
{
    CControlpanelHardware::GetInstance()->SetTestMode(static_cast<CControlpanelHardware::ETestModeType>(mode));
}
SHELL_COMMAND(CPanelTestModeSet);

static void CPanelTerminalTestOutputEnable(bool on)
{
    CControlpanelHardware::GetInstance()->EnableTerminalTestOutput(on);
}
SHELL_COMMAND(CPanelTerminalTestOutputEnable);

static void CPanelTestMenuSet(int mode)
{
    if (1 <= mode && mode <= 6)
        return CControlpanelHardware::GetInstance()->TestShowButton(0, DISPLAYS + 1 - static_cast<unsigned>(mode),
                                                                    true);
    io::printf("Usage : CPanelTestMenuSet <mode>\nmode=1 : display test\nmode=2 : lowlight test\n"
               "mode=3 : green lights test\nmode=4 : yellow lights test\nmode=5 : red lights test\n"
               "mode=6 : beeper test\n");
}
SHELL_COMMAND(CPanelTestMenuSet);

static void CPanelShowTestMenu(int) {}  // the panel is its own test menu; service scripts call it all the same
SHELL_COMMAND(CPanelShowTestMenu);

// Does the memory keep its size?
static void malloctest(int size, int count)
{
    memShow(0);
    for (int i = 0; i < count && size >= 0; ++i) {
        void* volatile const block = std::malloc(static_cast<std::size_t>(size));  // else the compiler drops both calls
        std::free(block);
    }
    memShow(0);
}
SHELL_COMMAND(malloctest);
