#include "com/logs/error_log.h"
#include "panel/hardware/switch_hardware.h"
#include "platform/board/sys.h"
#include "platform/io/io.h"
#include "platform/kernel/shell.h"

#include <algorithm>
#include <bit>

using electronics::NO_WIRE;
using namespace electronics::switch_boards;

constexpr u32 FAN = 0xC2000090;

// --- start -------------------------------------------------------------------------------------------------------

namespace {

struct Model {
    int model;
    const char* name;
    std::array<int, 5> kinds;  // that the boards have if they don't tell
};
constexpr Model MODELS[] = {
    {26, "PX-Norvex\n", {830, 820}},
    {30, "PX-Norvex-2\n", {830, 920, 930, 940}},
    {31, "PX-Norvex-3\n", {952, 952, 952, 952, 952}},
};

}  // namespace

SwitchHardware::SwitchHardware(const electronics::Wiring& newWiring)
    : CControlpanelHardware(newWiring, +1),
      registers(semBCreate(SEM_Q_PRIORITY, SEM_FULL)),
      redraw(semBCreate(SEM_Q_PRIORITY, SEM_EMPTY))
{
    constexpr u8 INDICATORS = 0x50, CONTRAST = 0x77, CONTRAST_OF_SCREEN = 0x70, ENABLE = 0x20;
    inputs.keys.fill(0xFF);
    before = inputs;
    intensities.fill(0xFF);
    for (std::size_t i = 0; i < displays.size(); ++i) {
        displays[i].length = wiring.lineLengths[i];
        for (auto& line : displays[i].text)
            line.fill(' ');
    }

    lampOf.fill(electronics::NO_CONTROL);
    for (const electronics::Address lamp : wiring.lamps.fitted())
        lampOf[(wiring.lamps[lamp] >> 8) * GROUPS + (wiring.lamps[lamp] & 0x1F)] = lamp;

    const Model& model = *std::ranges::find(MODELS, wiring.panel.model, &Model::model);
    identifyBoards();
    io::printf("%s", model.name);
    for (int board = 0; board < wiring.boards; ++board)
        if (kinds[board] == 0)
            kinds[board] = model.kinds[board];
    const bool isLoaded = loadLogic();
    SetIntensities(Lights::indicators, INDICATORS);
    for (int row = 0; row < 4; ++row) {
        SetMnemonicsDisplayColor(row, DISPLAY_NORMAL);
        SetEffectsColorRGB(row, 0, 0, 0);
    }
    for (int group = 0; group < COLOUR_GROUPS; ++group)
        SetGroupColor(group, 0, true);
    contrasts.fill(CONTRAST);
    if (!wiring.panel.has.lcdScreen)
        contrasts[0] = CONTRAST_OF_SCREEN;
    updateContrast();
    writeBoard(1, CONTROL, readBoard(1, CONTROL) | ENABLE);
    writeLamps();
    startDisplays();
    io::printf("control panel hardware initialized %s !\n", isLoaded ? "successfully" : "with errors");
}

void SwitchHardware::identifyBoards()
{
    for (int board = 0; board < wiring.boards; ++board) {
        char path[256];
        int kind = 0;
        if (sysSwitchboardFirmwareGet(board, &kind, 0, 0, 0) != OK || kind == 0xFFFF)
            SYSTEM_ERROR("Failed to read firmware DS number for board %d (will use default)\n", board + 1);
        else if (kind != 0 && sysDSFileFind("/firmware", kind, path) != OK)
            SYSTEM_ERROR("Failed to find firmware file for DS number %d\n", kind);
        else
            kinds[board] = kind;
    }
}

// A board without logic stays dark; the others work.
bool SwitchHardware::loadLogic()
{
    constexpr const char* FOLDER = "/firmware";
    constexpr int FAILURE = 0xFF;
    bool isComplete = true;
    for (int board = 0; board < wiring.boards; ++board) {
        int version = 0;
        if (sysDSVersionFind(FOLDER, kinds[board], &version) != OK) {
            SYSTEM_ERROR("Couldn't find firmware file for SW%04d in directory %s\n", kinds[board], FOLDER);
            isComplete = false;
            continue;
        }
        char path[64];
        std::snprintf(path, sizeof path, "%s/sw%04d.%03d", FOLDER, kinds[board], version);
        const u32 base = boardAddress(board);
        io::printf("loading %s to 0x%08x...\n", path, base);
        lcaPrepare(base, 1, 1, 1, 0x80, 0);
        if (lcaLoad(path, 0) == FAILURE) {
            SYSTEM_ERROR("Failed to load firmware file %s\n", path);
            isComplete = false;
        }
    }
    return isComplete;
}

// --- what is touched ---------------------------------------------------------------------------------------------

void SwitchHardware::scan()
{
    constexpr int SCANS_BETWEEN_DIGIPOTS = 4, FULL_SPEED = 3;
    const bool withDigipots = scansToDigipots == 0;
    std::swap(inputs, before);
    readInputs(withDigipots);
    for (unsigned byte = 0; byte < wiring.keys.size() / 8; ++byte)
        for (unsigned changed = inputs.keys[byte] ^ before.keys[byte]; changed != 0; changed &= changed - 1) {
            const unsigned bit = static_cast<unsigned>(std::countr_zero(changed));
            EvaluateButton(byte * 8 + bit, (inputs.keys[byte] >> bit & 1) == 0);
        }
    if (withDigipots)
        evaluateDigipots();
    scansToDigipots = withDigipots ? SCANS_BETWEEN_DIGIPOTS : scansToDigipots - 1;
    for (std::size_t i = 0; i < wiring.faders.size(); ++i)
        if (inputs.faders[i] != before.faders[i])
            evaluateFader(static_cast<int>(i), inputs.faders[i] >> 2);
    writeLamps();
    bus::write8(FAN, sysBoardTemperatureTooHigh() != 0 ? FULL_SPEED : 0);
}

// Each access to a stream passes on to its next byte.
void SwitchHardware::readInputs(bool withDigipots)
{
    constexpr int HIGHEST = 0x0FFF << 2;
    const auto readStream = [this](u8 stream, int count, auto take) {
        for (int board = 0; board < wiring.boards; ++board) {
            writeBoard(board, STREAM, stream);
            for (int i = 0; i < count; ++i)
                take(board * count + i, readBoard(board, DATA));
        }
    };
    readStream(KEYS, 32, [this](int place, u8 byte) { inputs.keys[place] = byte; });
    inputs.digipots = before.digipots;
    if (withDigipots)
        readStream(DIGIPOTS, 8, [this](int place, u8 byte) { inputs.digipots[place] = byte; });
    readStream(FADERS, 16, [this](int place, u8 byte) {
        u16& fader = inputs.faders[place / 2];
        fader = static_cast<u16>(place % 2 == 0 ? byte : fader | byte << 8);
    });
    for (std::size_t i = 0; i < inputs.faders.size(); ++i)
        if (inputs.faders[i] > HIGHEST)  // a board that is dead answers all ones
            inputs.faders[i] = before.faders[i];
}

// The contacts of a digipot bounce when it turns round: the first reading in another direction doesn't count. Nor does
// the very first one, since nobody knows where the counter stood when the panel started.
void SwitchHardware::evaluateDigipots()
{
    constexpr int FAST = 8;
    const bool isWide = hasWideDigipots();
    for (std::size_t i = 0; i < wiring.digipots.size(); ++i) {
        const auto word = [&](const Inputs& from) {
            return isWide ? from.digipots[2 * i] | from.digipots[2 * i + 1] << 8 : int{from.digipots[i]};
        };
        const int now = word(inputs), last = word(before);
        const bool hasError = isWide ? (now & 0x10) != 0 || (now & 0x06) == 0x06 : (now & 0x02) != 0;
        if (hasError || std::popcount(static_cast<unsigned>(now)) % 2 != 0) {
            for (std::size_t byte = isWide ? 2 * i : i; byte < (isWide ? 2 * i + 2 : i + 1); ++byte)
                inputs.digipots[byte] = before.digipots[byte];
            continue;
        }
        const int counted =
            isWide ? static_cast<s16>((now & 0xFF00) - (last & 0xFF00)) : static_cast<s8>((now & 0xFC) - (last & 0xFC));
        if (counted == 0)
            continue;
        const int steps = counted >> (isWide ? 8 : 2), direction = steps < 0 ? -1 : 1;
        if (!IsUserMode())
            io::printf(isWide ? "digipot %d: incr=%d (val=0x%04x)\n" : "digipot %d: incr=%d\n", static_cast<int>(i),
                       steps, now);
        if (std::exchange(directions[i], direction) == direction)
            evaluateDigipot(static_cast<int>(i), steps, counted, isWide ? 1 : FAST);
    }
}

void SwitchHardware::sound(bool on)
{
    const u8 port = sysInByte(BEEPER_PORT);
    sysOutByte(BEEPER_PORT, static_cast<u8>(on ? port | BEEPER_BIT : port & ~BEEPER_BIT));
}

// --- lamps -------------------------------------------------------------------------------------------------------

// All boards show the new state at the same moment.
void SwitchHardware::writeLamps()
{
    const auto writeStream = [](int board, u8 stream, const auto& bytes, int count) {
        writeBoard(board, STREAM, stream);
        for (int i = 0; i < count; ++i)
            writeBoard(board, DATA, bytes(board * count + i));
    };
    for (int board = 0; board < wiring.boards; ++board) {
        writeStream(
            board, LAMPS, [&](int i) { return electronics::asMounted(wiring, board, i % LAMP_BYTES, lamps[i]); },
            LAMP_BYTES);
        writeStream(
            board, LIT, [this](int i) { return intensities[i]; }, GROUPS);
        writeStream(
            board, UNLIT, [this](int i) { return lowLights[i]; }, GROUPS);
    }
    for (int board = 0; board < wiring.boards; ++board)
        writeBoard(board, CONTROL, readBoard(board, CONTROL) | SHOW);
    sysUSecDelay(10);
    for (int board = 0; board < wiring.boards; ++board)
        writeBoard(board, CONTROL, readBoard(board, CONTROL) & ~SHOW);
}

void SwitchHardware::setOutput(int board, int group, int bit, bool on)
{
    u8& byte = lamps[(board * GROUPS + group) * 4 + bit / 8];
    const int mask = 1 << bit % 8;
    byte = static_cast<u8>(on ? byte | mask : byte & ~mask);
}

void SwitchHardware::setLed(unsigned wire, int colour, bool on)
{
    if (const int offset = wiring.colours->at(wire >> 8)[colour]; offset >= 0)
        setOutput(offset / LAMP_BYTES, offset % LAMP_BYTES / 4, static_cast<int>(wire & 0x1F), on);
}

// Keypad keys that show effects have their colours from the effect; only their own colour tells that they are lit.
void SwitchHardware::SetLamp(unsigned lamp, bool on)
{
    const unsigned wire = wiring.lamps[lamp];
    if (wire == NO_WIRE)
        return;
    lit.Assign(static_cast<int>(lamp), on);
    const bool isOfKeypad = electronics::withoutRow(static_cast<int>(lamp >> 8)) == electronics::KEYPAD;
    for (int colour = 0; colour < (isOfKeypad ? 1 : COLOURS); ++colour)
        setLed(wire, colour, on && isColourOn[wire >> 8][colour]);
}

void SwitchHardware::ClearAllLamps()
{
    lamps.fill(0);
    lit.ResetAllBits();
}

void SwitchHardware::SetGroupColor(int group, int colour, bool on)
{
    if (group < 0 || group >= COLOUR_GROUPS || colour < 0 || colour >= COLOURS ||
        std::exchange(isColourOn[group][colour], on) == on)
        return;
    for (int place = 0; place < GROUPS; ++place)
        if (const electronics::Address lamp = lampOf[group * GROUPS + place]; lamp != electronics::NO_CONTROL)
            setLed(wiring.lamps[lamp], colour, on && lit[lamp]);
    SetLowLightLevel(lowLightLevel);
}

void SwitchHardware::SetGroupIntensity(int board, int group, u8 value)
{
    if (0 <= board && board < BOARDS && 0 <= group && group < GROUPS)
        intensities[board * GROUPS + group] = value;
}

void SwitchHardware::setIntensityOf(int group, int colour, u8 value)
{
    if (const int offset = wiring.colours->at(group)[colour]; offset >= 0)
        intensities[offset / 4] = value;
}

void SwitchHardware::SetEffectsColorRGB(int row, u8 red, u8 green, u8 blue)
{
    const u8 values[COLOURS] = {0, red, green, blue};
    for (unsigned number = 0; number <= 0x2A; ++number) {
        const auto key = electronics::addressOf(electronics::KEYPAD, static_cast<int>(number), row);
        const unsigned wire = wiring.lamps[key];
        for (int colour = 1; electronics::showsEffect(key) && wire != NO_WIRE && colour < COLOURS; ++colour) {
            setLed(wire, colour, values[colour] != 0);
            setIntensityOf(static_cast<int>(wire >> 8), colour, values[colour]);
        }
    }
}

// The larger panels have no low lights: their keys are told apart by colour.
void SwitchHardware::SetLowLightLevel(u8 level)
{
    if (level == 0 && lowLightLevel != 0)
        rememberedLowLight = lowLightLevel;
    lowLightLevel = level;
    const bool hasLowLights = wiring.panel.rows == 1;
    for (int group = 0; group < COLOUR_GROUPS; ++group)
        for (int colour = 0; colour < COLOURS; ++colour)
            if (const int offset = wiring.colours->at(group)[colour]; offset >= 0)
                lowLights[offset / 4] = static_cast<u8>(hasLowLights && isColourOn[group][colour] ? level >> 2 : 0);
    for (std::size_t i = 0; hasLowLights && i < lowLights.size(); ++i)
        if (i % 16 >= 14)  // indicators, and the light behind the displays
            lowLights[i] = i % 16 == 14 ? 0 : 0xFF;
}

void SwitchHardware::SetAllLowLights(bool on) { SetLowLightLevel(on ? rememberedLowLight : u8{0}); }

void SwitchHardware::SetBusOnAirHighlight(int onAirLamp, bool on)
{
    constexpr u8 FULL = 0xFF, LESS = 0x80;
    if (onAirLamp < 0 || onAirLamp >= static_cast<int>(wiring.onAirGroups.size()))
        return;
    const bool changesColour = highlightMode == 0;
    for (const int group : wiring.onAirGroups[onAirLamp])
        if (group >= 0) {
            SetGroupColor(group, 0, !changesColour || !on);
            SetGroupColor(group, 1, changesColour && on);
            setIntensityOf(group, 0, changesColour || on ? FULL : LESS);
        }
}

// --- displays' light and contrast --------------------------------------------------------------------------------

void SwitchHardware::SetMnemonicsDisplayColor(int row, EDispColor colour)
{
    struct Light {
        int model, row, board, even;  // the next group is the other colour
    };
    // clang-format off
    static constexpr Light LIGHTS[] = {
        {30, 0, 1, 0x1A}, {30, 0, 2, 0x1A}, {30, 0, 2, 0x1E}, {30, 3, 1, 0x18}, {30, 3, 2, 0x18}, {30, 3, 2, 0x1C},
        {31, 0, 2, 0x1C}, {31, 0, 4, 0x1C}, {31, 2, 2, 0x18}, {31, 2, 4, 0x18}, {31, 3, 2, 0x1A}, {31, 3, 4, 0x1A},
    };
    // clang-format on
    for (const Light& light : LIGHTS)
        if (light.model == wiring.panel.model && light.row == row) {
            SetGroupIntensity(light.board, light.even, colour == DISPLAY_NORMAL ? 100 : 200);
            SetGroupIntensity(light.board, light.even + 1, colour == DISPLAY_NORMAL ? 100 : 0);
        }
}

void SwitchHardware::updateContrast()
{
    semTake(registers, WAIT_FOREVER);
    for (int board = 0; board < wiring.boards; ++board) {
        writeBoard(board, SELECT, CONTRAST);
        writeBoard(board, ADDRESS, 0);
        writeBoard(board, VALUE, contrasts[board]);
    }
    semGive(registers);
}

static void setHigh(u8& byte, unsigned value) { byte = static_cast<u8>((byte & 0x0F) | value << 4); }
static void setLow(u8& byte, unsigned value) { byte = static_cast<u8>((byte & 0xF0) | value); }

void SwitchHardware::SetLCDContrast(unsigned value)
{
    if (value > 15)
        return;
    if (kinds[0] == 952)
        setHigh(contrasts[0], value);
    if (kinds[1] == 920 || kinds[1] == 952)
        setHigh(contrasts[1], value);
    if (kinds[1] == 952)
        setLow(contrasts[1], value);
    setHigh(contrasts[3], value);
    updateContrast();
}

void SwitchHardware::SetMLCDContrast(unsigned value)
{
    if (value > 15)
        return;
    if (kinds[1] == 920)
        setLow(contrasts[1], value);
    setLow(contrasts[2], value);
    setLow(contrasts[4], value);
    updateContrast();
}

void SwitchHardware::SetTFTBacklight(unsigned value)
{
    if (value > 15)
        return;
    if (kinds[0] == 952)
        setLow(contrasts[0], 15 - value);
    updateContrast();
}

void SwitchHardware::SetLCDBacklight(unsigned value)
{
    struct Light {
        int model, board, group, ofWideBoard;
    };
    static constexpr Light LIGHTS[] = {
        {26, 0, 0x0F, 0x18}, {26, 1, 0x0F, 0x0F}, {30, 0, 0x0F, 0x18}, {30, 1, 0x1C, 0x1C},
        {30, 3, 0x1C, 0x18}, {31, 0, 0x0F, 0x18}, {31, 1, 0x18, 0x18}, {31, 1, 0x19, 0x19},
    };
    for (const Light& light : LIGHTS)
        if (light.model == wiring.panel.model)
            SetGroupIntensity(light.board,
                              kinds[light.board] == electronics::WIDE_BOARD ? light.ofWideBoard : light.group,
                              static_cast<u8>(value));
}

CControlpanelHardware* createSwitchHardware(const electronics::Wiring& wiring) { return new SwitchHardware(wiring); }
