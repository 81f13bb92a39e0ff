// Belvane panels: two to five switch boards, each with logic that is loaded at the start. Lamps shine in up to four
// colours; a whole group of them takes its colour and its brightness at once.

#pragma once

#include "com/core/types.h"
#include "panel/hardware/hardware.h"
#include "platform/board/bus.h"
#include "platform/electronics/registers.h"
#include "platform/kernel/kernel.h"

inline void writeBoard(int board, u32 place, unsigned value)
{
    bus::write8(electronics::switch_boards::boardAddress(board) + place, static_cast<u8>(value));
}
inline u8 readBoard(int board, u32 place)
{
    return bus::read8(electronics::switch_boards::boardAddress(board) + place);
}

class SwitchHardware final : public CControlpanelHardware {
public:
    explicit SwitchHardware(const electronics::Wiring& newWiring);

    void SetLamp(unsigned lamp, bool on) override;
    void ClearAllLamps() override;
    void WriteDisplay(unsigned display, std::string_view text) override;
    void SetAllLowLights(bool on) override;
    void SetLowLightLevel(u8 level) override;
    void SetBusOnAirHighlight(int onAirLamp, bool on) override;
    void SetOnAirHLMode(u8 mode) override { highlightMode = mode; }
    void SetMnemonicsDisplayColor(int row, EDispColor colour) override;
    void SetMnemonicsDisplayInversion(int row, bool on) override;
    void SetEffectsColorRGB(int row, u8 red, u8 green, u8 blue) override;
    void SetLCDContrast(unsigned value) override;
    void SetMLCDContrast(unsigned value) override;
    void SetTFTBacklight(unsigned value) override;
    void SetLCDBacklight(unsigned value) override;
    void TestShowButton(unsigned input, unsigned key, bool isPressed) override;

    // A group of lamps in one of its colours, 0 its own, 1 to 3 red, green and blue: whether it has it when it is lit.
    void SetGroupColor(int group, int colour, bool on);
    void SetGroupIntensity(int board, int group, u8 value);  // groups as the board counts them
    enum class Lights : u8 { keys, indicators, displays, evenNames, oddNames };
    void SetIntensities(Lights which, u8 value);
    void setOutput(int board, int group, int bit, bool on);
    unsigned wireOf(unsigned lamp) const { return wiring.lamps[lamp]; }

    const char* GetName() const override { return "CPHARDWARE__BLV"; }
    bool OnShowState() override;

private:
    static constexpr int BOARDS = 5, GROUPS = 32, LAMP_BYTES = 128, COLOUR_GROUPS = 37, COLOURS = 4;
    static constexpr int DISPLAYS = 80, LINES = 2, COLUMNS = 64;

    struct Inputs {
        std::array<u8, BOARDS * 32> keys;
        std::array<u8, BOARDS * 8> digipots{};
        std::array<u16, BOARDS * 8> faders{};
    };
    struct Display {
        int length = 0;  // of a line; 0: none, or given up
        int credit = 5;  // time-outs that are left
        std::array<std::array<char, COLUMNS>, LINES> text;
    };

    // --- boards (switch_boards.cpp) ---

    void identifyBoards();
    bool loadLogic();
    bool hasWideDigipots() const { return kinds[0] == electronics::WIDE_BOARD; }
    void scan() override;
    void sound(bool on) override;
    void readInputs(bool withDigipots);
    void evaluateDigipots();
    void writeLamps();
    void setLed(unsigned wire, int colour, bool on);
    void setIntensityOf(int group, int colour, u8 value);
    void updateContrast();
    void testColours(unsigned key);  // switch_tools.cpp

    // --- displays (switch_displays.cpp) ---

    void startDisplays();
    void driveDisplays();
    void drawCharacters();
    void drawGraphics();
    bool isReady(int display);
    bool isInverted(int display) const;

    std::array<int, BOARDS> kinds{};  // DS numbers
    std::array<u8, BOARDS> contrasts{};
    std::array<Display, DISPLAYS> displays{};
    std::array<bool, 4> isRowInverted{};

    Inputs inputs, before;
    std::array<int, 40> directions{};  // in which each digipot was turned last
    int scansToDigipots = 4;

    std::array<electronics::Address, COLOUR_GROUPS * GROUPS> lampOf;  // by colour group and place in it
    BitArray<0x8000> lit;                                             // by address
    std::array<std::array<bool, COLOURS>, COLOUR_GROUPS> isColourOn{};
    std::array<u8, BOARDS * LAMP_BYTES> lamps{};
    std::array<u8, BOARDS * GROUPS> intensities, lowLights{};
    u8 rememberedLowLight = 0x20, highlightMode = 0;

    const SEM_ID registers;  // of contrast and displays, which take several steps
    const SEM_ID redraw;     // given with each text
};
