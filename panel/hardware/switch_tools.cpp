// For who services a Belvane panel: its lights by group, a test of all colours, and the state of its boards.

#include "panel/hardware/switch_hardware.h"
#include "platform/io/io.h"
#include "platform/kernel/shell.h"

#include <algorithm>

// --- lights by what they are for ---------------------------------------------------------------------------------

using Lights = SwitchHardware::Lights;

// Walks the whole table and sets the groups in rows that match both the fitted model and the
// wanted lights. For evenNames on model 31 these are groups 24, 26 and 28 of boards 2 and 4. A
// pair without a row, such as names on model 26, changes nothing.
void SwitchHardware::SetIntensities(Lights which, u8 value)
{
    // Both first and last are included, and groups are counted within their board. A kind of light
    // may need several rows, because its groups lie on several boards or have a gap, as group 3 of
    // board 1 on model 31.
    struct Groups {
        int model;
        Lights lights;
        int board, first, last, step;
    };
    // clang-format off
    static constexpr Groups GROUPS_OF[] = {
        {26, Lights::keys, 0, 0, 0, 1},        {26, Lights::keys, 1, 0, 13, 1},
        {30, Lights::keys, 0, 0, 0, 1},        {30, Lights::keys, 1, 0, 17, 1},       {30, Lights::keys, 2, 0, 15, 1},
        {30, Lights::keys, 3, 0, 5, 1},
        {31, Lights::keys, 0, 0, 0, 1},        {31, Lights::keys, 1, 0, 2, 1},        {31, Lights::keys, 1, 4, 15, 1},
        {31, Lights::keys, 2, 0, 23, 1},       {31, Lights::keys, 3, 0, 1, 1},        {31, Lights::keys, 4, 0, 23, 1},
        {26, Lights::indicators, 0, 14, 14, 1}, {26, Lights::indicators, 1, 14, 14, 1},
        {30, Lights::indicators, 0, 14, 14, 1}, {30, Lights::indicators, 1, 18, 18, 1},
        {31, Lights::indicators, 0, 25, 25, 1}, {31, Lights::indicators, 1, 16, 18, 1},
        {26, Lights::displays, 0, 15, 15, 1},  {26, Lights::displays, 1, 15, 15, 1},
        {30, Lights::displays, 0, 15, 15, 1},  {30, Lights::displays, 1, 28, 28, 1},  {30, Lights::displays, 3, 28, 28, 1},
        {31, Lights::displays, 0, 24, 24, 1},  {31, Lights::displays, 1, 24, 25, 1},
        {30, Lights::evenNames, 1, 24, 26, 2}, {30, Lights::evenNames, 2, 24, 30, 2},
        {31, Lights::evenNames, 2, 24, 28, 2}, {31, Lights::evenNames, 4, 24, 28, 2},
        {30, Lights::oddNames, 1, 25, 27, 2},  {30, Lights::oddNames, 2, 25, 31, 2},
        {31, Lights::oddNames, 2, 25, 29, 2},  {31, Lights::oddNames, 4, 25, 29, 2},
    };
    // clang-format on
    for (const auto& [model, lights, board, first, last, step] : GROUPS_OF)
        for (int group = first; model == wiring.panel.model && lights == which && group <= last; group += step)
            SetGroupIntensity(board, group, value);
}

// --- colour test: digits choose a group of lamps, the transition keys its colours and their brightness -------------

void SwitchHardware::TestShowButton(unsigned input, unsigned key, bool isPressed)
{
    // Only presses drive the colour test; the base class still gets each press and release,
    // whatever the mode.
    if (testMode == COLOUR_TEST && isPressed)
        testColours(key);
    CControlpanelHardware::TestShowButton(input, key, isPressed);
}

// A keypad digit picks the group and starts it afresh; the transition keys then switch its colours
// and change the brightness of the colour touched last. The choice is kept in statics, so it lasts
// from key to key and even beyond the end of a test. Every press, also of a key without a meaning
// here, ends by writing the state to the displays.
void SwitchHardware::testColours(unsigned key)
{
    static int group = 0, colour = 0;
    static std::array<bool, COLOURS> isOn{};
    static std::array<u8, COLOURS> values{255, 255, 255, 255};
    constexpr unsigned KEYPAD = electronics::addressOf(electronics::KEYPAD, 0),
                       TRANSITION = electronics::addressOf(electronics::TRANSITION, 0);
    const auto select = [&](int newColour) {
        colour = newColour;
        // Each press toggles the colour and also makes it the one that brighten works on, even
        // when the press has just switched it off.
        isOn[colour] = !isOn[colour];
        SetGroupColor(group, colour, isOn[colour]);
    };
    const auto brighten = [&](int by) {
        // The sum is an int and is limited before it goes back into a byte: 7 - 16 gives 0 instead
        // of 247, and 255 + 16 stays 255.
        values[colour] = static_cast<u8>(std::clamp(values[colour] + by, 0, 255));
        // Two digits can name a group up to 99, but there are only 37. The value is then kept and
        // shown without being sent.
        if (group < COLOUR_GROUPS)
            setIntensityOf(group, colour, values[colour]);
    };
    if (KEYPAD <= key && key <= KEYPAD + 0x09) {
        const int digit = static_cast<int>(key - KEYPAD);
        // With more than ten groups the last two digits typed count: from group 0, the keys 1, 2
        // and 5 lead to 1, 12 and 25. With ten or fewer, each digit is a group by itself.
        group = wiring.colourGroups() <= 10 ? digit : group % 10 * 10 + digit;
        colour = 0;
        isOn = {true, false, false, false};
        values.fill(255);
        // Lights the lamps of the chosen group and puts out all other fitted ones. The group is in
        // the wire above its low eight bits.
        for (const electronics::Address lamp : wiring.lamps.fitted())
            SetLamp(lamp, wiring.lamps[lamp] >> 8 == group);
        // Brings the panel in line with the values just reset: the group's own colour on, the
        // other three off, all at full brightness.
        for (int i = 0; i < COLOURS && group < COLOUR_GROUPS; ++i) {
            SetGroupColor(group, i, isOn[i]);
            setIntensityOf(group, i, 255);
        }
    }
    switch (key) {
    case TRANSITION + 0x04:
    case TRANSITION + 0x05:
    case TRANSITION + 0x06:
        select(static_cast<int>(key - (TRANSITION + 0x04)));
        break;
    // The key of the fourth colour doesn't follow on from the other three, so it can't be worked
    // out from the key number as they are.
    case TRANSITION + 0x70:
        select(3);
        break;
    case TRANSITION + 0x08:
        brighten(-16);
        break;
    case TRANSITION + 0x71:
        brighten(-1);
        break;
    case TRANSITION + 0x09:
        brighten(+1);
        break;
    case TRANSITION + 0x0A:
        brighten(+16);
        break;
    default:
        break;
    }
    // Places of the four colours within a row of displays, with a gap before the last: colour 3
    // shows its brightness at 0x36 and its state at 0x16 from the transition base.
    constexpr unsigned COLUMNS_SHOWN[] = {2, 3, 4, 6};
    for (int i = 0; i < COLOURS; ++i) {
        char text[8];
        // Always four characters, such as 0xff, which is just what WriteDisplay stores.
        std::snprintf(text, sizeof text, "0x%02x", values[i]);
        WriteDisplay(TRANSITION + 0x30 + COLUMNS_SHOWN[i], text);
        WriteDisplay(TRANSITION + 0x10 + COLUMNS_SHOWN[i], isOn[i] ? "on  " : "off ");
    }
    char number[8];
    std::snprintf(number, sizeof number, "%2d  ", group);
    WriteDisplay(TRANSITION + 0x10, number);
    WriteDisplay(KEYPAD + 0x07, number);
}

// --- for the shell -----------------------------------------------------------------------------------------------

bool SwitchHardware::OnShowState()
{
    // Prints the buffers held in memory and reads nothing back from the boards.
    io::printf("CControlpanelHardwareBelvane\n%s", STARS);
    for (int board = 0; board < wiring.boards; ++board)
        io::printf("PCB%d base addr = 0x%08x\n", board, electronics::switch_boards::boardAddress(board));
    showValues("Outmap (Lamps):", lamps);
    showValues("Outmap (Intensity PWM):", intensities);
    showValues("Outmap (Lowlight PWM):", lowLights);
    showValues("Inmap (Buttons):", inputs.keys);
    showValues("Inmap (Digipots):", inputs.digipots);
    showValues("Inmap (Faders):", inputs.faders);
    io::printf("DisplayBuffer:\n");
    for (int i = 0; i < DISPLAYS; ++i) {
        // A display that was given up after time-outs has length 0 too and is missing from the
        // list, like one that was never there.
        if (displays[i].length == 0)
            continue;
        io::printf("\nDisp %02d:\n", i);
        // The lines have no terminating zero of their own, so the precision stops the output after
        // 64 characters.
        for (int line = 0; line < LINES; ++line)
            io::printf("line %02d: \"%.*s\"\n", line, COLUMNS, displays[i].text[line].data());
    }
    return true;
}

// Null when the panel in use is of another kind; the commands below then do nothing and print
// nothing.
static SwitchHardware* switchHardware() { return dynamic_cast<SwitchHardware*>(CControlpanelHardware::GetInstance()); }

static void bthwlamp(int board, int group, int bit, bool on)
{
    // Board, group and bit are typed by hand, so they are checked before use. 32 groups of 32 bits
    // are the 128 lamp bytes of a board.
    if (0 <= board && board < 5 && 0 <= group && group < 32 && 0 <= bit && bit < 32 && switchHardware() != nullptr)
        switchHardware()->setOutput(board, group, bit, on);
}
SHELL_COMMAND(bthwlamp);

// Takes the lamp's logical number, which goes through the wiring, whereas bthwlamp names an output
// by board, group and bit.
static void btloglamp(unsigned lamp, bool on)
{
    if (switchHardware() != nullptr)
        switchHardware()->SetLamp(lamp, on);
}
SHELL_COMMAND(btloglamp);

static void btsgi(int board, int group, u8 value)
{
    if (switchHardware() != nullptr)
        switchHardware()->SetGroupIntensity(board, group, value);
}
SHELL_COMMAND(btsgi);

static void btlll(u8 level)
{
    if (switchHardware() != nullptr)
        switchHardware()->SetLowLightLevel(level);
}
SHELL_COMMAND(btlll);

// Shows where a logical lamp is wired without switching it. The digits above the low byte are its
// colour group, the number to type in the colour test.
static void btl2p(unsigned lamp)
{
    if (switchHardware() != nullptr)
        io::printf("log addr 0x%04x translates to phys addr 0x%04x\n", lamp, switchHardware()->wireOf(lamp));
}
SHELL_COMMAND(btl2p);

// The kind of light is fixed at compile time, so each command below gets a function of its own
// that needs only the value.
template <SwitchHardware::Lights which>
static void setIntensities(u8 value)
{
    if (switchHardware() != nullptr)
        switchHardware()->SetIntensities(which, value);
}
SHELL_COMMAND_AS("btbi", &setIntensities<SwitchHardware::Lights::keys>);
SHELL_COMMAND_AS("btli", &setIntensities<SwitchHardware::Lights::indicators>);
SHELL_COMMAND_AS("btdi", &setIntensities<SwitchHardware::Lights::displays>);
SHELL_COMMAND_AS("btmyi", &setIntensities<SwitchHardware::Lights::evenNames>);
SHELL_COMMAND_AS("btmgi", &setIntensities<SwitchHardware::Lights::oddNames>);
