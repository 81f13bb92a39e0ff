// Which wire of the electronics belongs to which control of a panel. The simulated panel and the software that drives
// it read the same tables, which are made by rule: section after section, each control takes the next free wire of the
// right kind.
#pragma once

#include "platform/electronics/front_panel.h"

#include <array>
#include <span>

namespace electronics {

constexpr u16 NO_WIRE = 0xFFFF;
constexpr Address NO_CONTROL = 0xFFFF;

enum class Variant { vq70, plus, belvane };

// What only some models have, or have in another way than most.
struct Features {
    bool rowOfMenu = false;            // its only row of buses shows the M/E of the menu
    bool keyerOfMenu = false;          // its only keyer section works on the M/E of the menu
    bool keypadOfMenu = false;         // its only keypad likewise
    bool oneKeypad = false;            // all rows use the same one
    bool fullKeypads = false;          // the keypad of each row does all that the first one does
    bool names = true;                 // there are displays above the source keys
    bool shiftedKeyers = false;        // the keys that choose a keyer always have a second level
    bool lcdScreen = false;            // its screen is an LCD, unless the first switch board has the better one
    bool fiveBoards = false;           // are watched for faults, where the others have three
    u8 keyRows = 0b0001;               // the rows with one row of keys for all keyers, aux buses and macros
    u8 shiftKeys = 2;                  // in a row of keys, until the operator says how many
    u8 auxKeys = 0, recorderKeys = 0;  // that choose what a key row serves
};

// An unknown model is built like the first one, with fewer source keys.
struct PanelModel {
    int model;
    Variant variant;
    int rows;     // of buses, the program/preset row first; their M/Es are the highest ones
    int sources;  // keys in a row
    Features has{};
};
const PanelModel& panelModel(int model);
// The board's device type with 16 added; the last one, 0x1F, has that already.
constexpr int modelOf(int deviceType) { return deviceType | 0x10; }
// All known models.
std::span<const PanelModel> panelModels();

// The wires of all lamps, or all displays, by address.
class Wires {
public:
    u16 operator[](unsigned address) const
    {
        const auto& section = bySection[address >> 8 & 0x7F];
        return address < 0x8000 && (address & 0xFFu) < section.size() ? section[address & 0xFF] : NO_WIRE;
    }
    // The numbers of a section that the panel's tables have, fitted or not.
    std::span<u16> section(int id) { return bySection[id]; }
    std::span<const u16> section(int id) const { return bySection[id]; }
    void resize(int id, int count) { bySection[id].assign(count, NO_WIRE); }

    // All addresses with a wire, in rising order.
    std::vector<Address> fitted() const;

private:
    std::array<std::vector<u16>, 0x80> bySection;
};

// Where the lamp bytes of each colour group of a Belvane panel begin, for its own colour, red, green and blue. -1
// stands for a colour that the group doesn't have.
using ColourOffsets = std::array<std::array<s16, 4>, 37>;

struct Wiring {
    PanelModel panel{};
    std::array<u8, 0x80> places{};  // by section: which controls of controls.h it has
    Wires lamps, displays;
    std::vector<Address> keys, digipots, faders;  // by the number of the input; NO_CONTROL: none

    // On Plus panels, the wires that light the on-air strip along a bus row: with a 0.
    std::array<std::array<u16, 3>, 17> onAirStrips{};

    // On Belvane panels:
    int boards = 0;
    const ColourOffsets* colours = nullptr;
    int colourGroups() const;
    std::array<std::array<s8, 2>, 17> onAirGroups{};  // the colour groups of a bus row; -1: none
    std::array<int, 80> lineLengths{};                // of each display; 0: none
};

// Made at the first call for this model and position of the DIL switch, and kept.
const Wiring& wiring(int model, int dil);

// The word of the lamp chains that a wire lies in; its bit stands in the four highest bits of the wire. On VQ70 panels
// the lamp's address decides where its words begin.
int vq70Block(unsigned lamp);
int vq70LampWord(unsigned lamp, u16 wire);
constexpr int plusLampWord(u16 wire) { return (wire >> 8 & 3) * 64 + (wire >> 4 & 7) * 8 + (wire & 7); }
constexpr int plusKeyWord(u16 wire) { return (wire >> 8 & 3) * 64 + (7 - (wire >> 4 & 7)) * 8 + (wire & 7); }
constexpr u16 PLUS_NO_KEY = 0x800;

// --- what only Belvane panels have ---

// The DS number of the switch boards whose digipots are words of 16 bits; the others have bytes.
constexpr int WIDE_BOARD = 952;

// Some keys of a keypad show the colours of the effects that they stand for, lit or not.
constexpr bool showsEffect(Address key)
{
    const int section = key >> 8, number = key & 0xFF;
    return section < AUX && withoutRow(section) == KEYPAD &&
           (number <= 0x0E || (0x16 <= number && number <= 0x18) || number == 0x2A);
}

// Some LEDs of one board are mounted the other way round. Of a byte of lamps that shall be seen this answers what is
// written, and of what is written what is seen.
u8 asMounted(const Wiring& wiring, int board, int byte, u8 lamps);

}  // namespace electronics
