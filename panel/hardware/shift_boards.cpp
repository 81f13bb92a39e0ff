// VQ70 and Plus panels: keys and lamps are bits in chains of words, which pass through the ports of up to three boards.
// Both families are worked alike; how long the chains are, and in which order they are filled, are rows of a table.

#include "panel/hardware/hardware.h"
#include "panel/hardware/option_poller.h"
#include "platform/board/bus.h"
#include "platform/electronics/registers.h"
#include "platform/io/io.h"
#include "platform/kernel/shell.h"

#include <algorithm>

using electronics::NO_WIRE;
using electronics::Variant;
using namespace electronics::shift_boards;

constexpr u16 ALL = 0xFFFF;

namespace {

struct Chain {
    u32 board, port;
    int first, length;  // words
};

// clang-format off
constexpr Chain VQ70[] = {{BOARD_Z, FIRST_CHAIN, 104, 16}, {BOARD_Y, FIRST_CHAIN, 80, 24},
                          {BOARD_X, SECOND_CHAIN, 40, 40}, {BOARD_X, FIRST_CHAIN, 0, 40}};
constexpr Chain WITH_BOARD_Y[] = {{BOARD_Y, FIRST_CHAIN, 128, 64},
                                  {BOARD_X, SECOND_CHAIN, 64, 64}, {BOARD_X, FIRST_CHAIN, 0, 64}};
constexpr Chain WITH_BOARD_Z[] = {{BOARD_Z, FIRST_CHAIN, 128, 64},
                                  {BOARD_X, SECOND_CHAIN, 64, 64}, {BOARD_X, FIRST_CHAIN, 0, 64}};
constexpr Chain SMALL[] = {{BOARD_X, SECOND_CHAIN, 64, 64}, {BOARD_X, FIRST_CHAIN, 0, 64}};

struct Model {
    int model;
    const char* name;
    std::span<const Chain> chains;
};
constexpr Model MODELS[] = {
    {0, "VQ70 ", VQ70},              {16, "VQ70 ", VQ70},            {17, "VQ70 ", VQ70},
    {18, "VQ70-CLX ", WITH_BOARD_Z}, {19, "VQ70-CLX ", WITH_BOARD_Z}, {20, "VQ70-BLX ", WITH_BOARD_Z},
    {21, "VQ70-B ", WITH_BOARD_Z},   {22, "VQ70-A ", WITH_BOARD_Y},   {23, "VQ70-A ", WITH_BOARD_Y},
    {24, "VQ70-AS ", WITH_BOARD_Z},  {25, "VQ70-AS ", WITH_BOARD_Z},  {28, "VQ70-JMK ", SMALL},
};
// clang-format on

class ShiftHardware final : public CControlpanelHardware {
public:
    explicit ShiftHardware(const electronics::Wiring& newWiring);

    void SetLamp(unsigned lamp, bool on) override;
    void ClearAllLamps() override;
    void WriteDisplay(unsigned display, std::string_view text) override;
    void SetFaderLamps(unsigned fader, const LampColumn& column) override;
    void SetAllLowLights(bool on) override;
    void SetLowLightLevel(u8 level) override;
    void SetBusOnAirHighlight(int onAirLamp, bool on) override;
    void EnableKeyboard(bool on) override { bus::write8(KEYBOARD, on); }
    void ResetKeyboard() override;

    void setOutput(int word, unsigned bit, bool on);
    const bool isPlus;

    const char* GetName() const override { return isPlus ? "CPHARDWARE__PLUS" : "CPHARDWARE__VQ70"; }
    bool OnShowState() override;

private:
    struct Inputs {
        std::array<u16, 192> keys;
        std::array<u16, 26> digipots{};
        std::array<u16, 8> faders{};
    };

    bool startConverter();
    void scan() override;
    void sound(bool on) override { bus::write8(BEEPER, on ? 0xFF : 0); }
    void readKeys(Inputs& now);
    void readDigipots(Inputs& now);
    bool readFaders(Inputs& now);
    void writeLamps();

    const Model& model;
    Inputs inputs, before;
    std::array<u16, 192> outputs{};
};

// --- start -------------------------------------------------------------------------------------------------------

ShiftHardware::ShiftHardware(const electronics::Wiring& newWiring)
    : CControlpanelHardware(newWiring, -1),
      isPlus(newWiring.panel.variant == Variant::plus),
      model(*std::ranges::find(MODELS, newWiring.panel.model, &Model::model))
{
    inputs.keys.fill(ALL);
    before = inputs;
    const bool isReady = startConverter();
    bus::write16(LOW_LIGHT, 0);
    ClearAllLamps();
    writeLamps();
    EnableKeyboard(true);
    io::printf("%scontrol panel hardware initialized %s !\n", model.name, isReady ? "successfully" : "with errors");
}

// The converter tells whether it has understood. It is used in any case.
bool ShiftHardware::startConverter()
{
    static constexpr u16 SETUP_VQ70[] = {0xF002, 0xF004, 0xF010, 0xF014, 0xF019};
    static constexpr u16 SETUP_PLUS[] = {0xF002, 0xF004, 0xF008, 0xF00C, 0xF010, 0xF014, 0xF018, 0xF01C};
    const int settleTicks = isPlus ? 3 : 1;
    const auto control = [](u16 command, int ticks) {
        bus::write16(CONTROL, command);
        taskDelay(ticks);
    };
    const auto check = [](u16 status, const char* fault) {
        const bool isRight = bus::read16(STATUS) == status;
        if (!isRight)
            io::printf("%s", fault);
        return isRight;
    };
    control(STOP, 1);
    u32 address = CONVERTER;
    for (const u16 setup : isPlus ? std::span<const u16>(SETUP_PLUS) : SETUP_VQ70) {
        bus::write16(address, setup);
        address += 2;
    }
    control(STOP, settleTicks);
    const bool isSetUp = check(IDLE, "CPHardware : fader register verify failed !\n");
    control(STOP, settleTicks);
    control(CALIBRATE, settleTicks);
    const bool isCalibrated = check(IDLE | CALIBRATED, "CPHardware : fader calibration failed !\n");
    control(STOP, settleTicks);
    control(CONVERT, settleTicks);
    return isSetUp && isCalibrated;
}

void ShiftHardware::ResetKeyboard()
{
    bus::write8(KEYBOARD_RESET, 0);
    bus::write8(KEYBOARD_RESET, 1);
}

// --- what is touched ---------------------------------------------------------------------------------------------

void ShiftHardware::scan()
{
    std::swap(inputs, before);
    readKeys(inputs);
    readDigipots(inputs);
    const bool hasFaders = readFaders(inputs);

    for (unsigned word = 0; word < inputs.keys.size(); ++word)
        for (unsigned changed = inputs.keys[word] ^ before.keys[word]; changed != 0; changed &= changed - 1) {
            const unsigned bit = static_cast<unsigned>(std::countr_zero(changed));
            EvaluateButton(word * 16 + bit, (inputs.keys[word] >> bit & 1) == 0);
        }
    for (std::size_t i = 0; i < wiring.digipots.size(); ++i)
        if (const auto counted = static_cast<s16>(inputs.digipots[i] - before.digipots[i]); counted != 0)
            evaluateDigipot(static_cast<int>(i), counted >> 4, counted, 1);
    for (std::size_t i = 0; hasFaders && i < wiring.faders.size(); ++i)
        if (inputs.faders[i] != before.faders[i])
            evaluateFader(static_cast<int>(i), inputs.faders[i]);
    writeLamps();
}

void ShiftHardware::readKeys(Inputs& now)
{
    u32 loaded = 0;
    for (const Chain& chain : model.chains) {
        if (loaded != chain.board)
            bus::write16(chain.board + KEYS, ALL);
        loaded = chain.board;
        for (int word = chain.length - 1; word >= 0; --word)
            now.keys[chain.first + word] = bus::read16(chain.board + chain.port);
    }
}

// Sixteen counts are a step on both families; a Plus panel counts whole steps.
void ShiftHardware::readDigipots(Inputs& now)
{
    for (std::size_t i = 0; i < wiring.digipots.size(); ++i) {
        const u32 address = DIGIPOTS + 4 * static_cast<u32>(i);
        const int high = bus::read16(address) & 0xFF00, low = bus::read16(address + 2);
        now.digipots[i] = static_cast<u16>(high << 4 | (isPlus ? low & 0xFF00 : low) >> 4);
    }
}

// A set of results that is incomplete or out of order is given up, and the faders keep their places.
bool ShiftHardware::readFaders(Inputs& now)
{
    constexpr int ZERO = 0x1000;
    const int count = static_cast<int>(wiring.faders.size());
    auto values = now.faders = before.faders;
    if (const int status = bus::read16(STATUS); !isPlus && (status & 0xF820) != (count << 11 | IDLE)) {
        for (int waiting = status >> 11 & 0x1F; waiting > 0; --waiting)
            bus::read16(RESULTS);
        if ((status & IDLE) != 0)
            bus::write16(CONTROL, CONVERT);
        return false;
    }
    for (int i = 0; i < count; ++i) {
        const int result = bus::read16(RESULTS), value = result & 0x0FFF;
        if (result >> 13 != i)
            return false;
        const bool isUpsideDown = isPlus || i == 1 || i == 3;
        values[i] = static_cast<u16>((result & ZERO) != 0 ? 0 : isUpsideDown ? 0x1000 - value : value);
    }
    now.faders = values;
    bus::write16(CONTROL, CONVERT);
    return true;
}

// --- lamps -------------------------------------------------------------------------------------------------------

// The words of a VQ70 panel are written upwards, those of a Plus panel downwards.
void ShiftHardware::writeLamps()
{
    const auto write = [this](const Chain& chain) {
        for (int i = 0; i < chain.length; ++i)
            bus::write16(chain.board + chain.port, outputs[chain.first + (isPlus ? chain.length - 1 - i : i)]);
    };
    const auto strobe = [](const Chain& chain) {
        if (chain.port == FIRST_CHAIN)
            bus::write16(chain.board + STROBE, ALL);
    };
    if (isPlus) {
        std::ranges::for_each(model.chains, write);
        std::ranges::for_each(model.chains, strobe);
    } else {
        std::for_each(model.chains.rbegin(), model.chains.rend(), write);
        std::for_each(model.chains.rbegin(), model.chains.rend(), strobe);
    }
}

void ShiftHardware::setOutput(int word, unsigned bit, bool on)
{
    const unsigned mask = 1u << bit;
    outputs[word] = static_cast<u16>(on ? outputs[word] | mask : outputs[word] & ~mask);
}

void ShiftHardware::SetLamp(unsigned lamp, bool on)
{
    if (const u16 wire = wiring.lamps[lamp]; wire != NO_WIRE)
        setOutput(isPlus ? electronics::plusLampWord(wire) : electronics::vq70LampWord(lamp, wire), wire >> 12, on);
}

// The strips along the bus rows are lit by a 0.
void ShiftHardware::ClearAllLamps()
{
    outputs.fill(0);
    for (const auto& strip : wiring.onAirStrips)
        for (const u16 wire : strip)
            if (wire != NO_WIRE)
                setOutput(electronics::plusLampWord(wire), wire >> 12, true);
}

void ShiftHardware::SetBusOnAirHighlight(int onAirLamp, bool on)
{
    if (onAirLamp < 0 || onAirLamp >= static_cast<int>(wiring.onAirStrips.size()) ||
        !CCpSysConfig::GetInstance()->hasOnAirHighlight())
        return;
    for (const u16 wire : wiring.onAirStrips[onAirLamp])
        if (wire != NO_WIRE)
            setOutput(electronics::plusLampWord(wire), wire >> 12, !on);
}

// Low lights would outshine the strips.
void ShiftHardware::SetAllLowLights(bool on)
{
    const bool isLit = on && !(isPlus && CCpSysConfig::GetInstance()->hasOnAirHighlight());
    for (unsigned section = electronics::LOW_LIGHTS; section < electronics::ON_AIR_STRIPS; ++section)
        for (unsigned number = 0; number < wiring.lamps.section(static_cast<int>(section)).size(); ++number)
            SetLamp(section << 8 | number, isLit);
}

void ShiftHardware::SetLowLightLevel(u8 level)
{
    lowLightLevel = level;
    bus::write16(LOW_LIGHT, level >> 4);
}

void ShiftHardware::SetFaderLamps(unsigned fader, const LampColumn& column)
{
    if (!isPlus)
        return CControlpanelHardware::SetFaderLamps(fader, column);
    const unsigned first = (fader & 0xFF00) + 0x30;
    const int lit = litLamps(column, COLUMN_LAMPS);
    for (int i = 0; i < COLUMN_LAMPS; ++i) {
        const int place = column.mode == FADER_LAMPS_DOWN ? COLUMN_LAMPS - 1 - i : i;
        SetLamp(first + static_cast<unsigned>(place), i < lit);
    }
}

// --- displays ----------------------------------------------------------------------------------------------------

// Their cells are numbered from right to left. Memories are told apart by their data register, +0x8 to +0xD.
void ShiftHardware::WriteDisplay(unsigned display, std::string_view text)
{
    const u16 wire = wiring.displays[display];
    if (wire == NO_WIRE)
        return;
    constexpr u32 BOARDS[] = {BOARD_X, BOARD_Y, BOARD_Z};
    const u32 board = BOARDS[wire >> 14], isOdd = wire >> 12 & 1, choice = wire >> 8 & 0x0F;
    const bool isFirstChoice = choice == 0, isSecond = choice == 1 || !isPlus || board != BOARD_X;
    const u32 data = board + (isFirstChoice ? 0xA : isSecond ? 0xC : 0x8) + isOdd;
    for (unsigned i = 0; i < 4; ++i) {
        const unsigned character = 3 - i;
        bus::write8(board + CELL_ADDRESSES + isOdd, static_cast<u8>((wire & 0xFF) + i));
        bus::write8(data, static_cast<u8>(character < text.size() ? text[character] : ' '));
    }
}

// --- for the shell -----------------------------------------------------------------------------------------------

bool ShiftHardware::OnShowState()
{
    io::printf("%s\n%s", isPlus ? "CControlpanelHardwarePlus" : "CControlpanelHardwareVQ70", STARS);
    showValues("Outmap:\n", outputs);
    io::printf("%s", STARS);
    showValues("Inmap (Buttons):", inputs.keys);
    showValues("\nInmap (Digipots):", inputs.digipots);
    showValues("\nInmap (Faders):", inputs.faders);
    io::printf("%s", STARS);
    return true;
}

}  // namespace

CControlpanelHardware* createShiftHardware(const electronics::Wiring& wiring) { return new ShiftHardware(wiring); }

// A lamp of a Plus panel by its wire, whatever stands in the tables.
static void CPanelSetPLamp(unsigned wire, bool on)
{
    auto* const hardware = dynamic_cast<ShiftHardware*>(CControlpanelHardware::GetInstance());
    const int word = electronics::plusLampWord(static_cast<u16>(wire));
    if (hardware != nullptr && hardware->isPlus && wire <= 0xFFFF && word < 192)
        hardware->setOutput(word, wire >> 12, on);
}
SHELL_COMMAND(CPanelSetPLamp);
