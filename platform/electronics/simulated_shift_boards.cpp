// VQ70 and Plus panels: boards with chains of 16-bit words, which keys fill and lamps are lit from, six display
// memories each, counters for the digipots and a converter for the faders.
#include "platform/electronics/fitted_panel.h"
#include "platform/electronics/registers.h"

#include <deque>

namespace electronics {

namespace {

using namespace shift_boards;

// Three chains of 64 words are the most that a panel has, and the registers 0x8 to 0xD make six
// memories.
constexpr int WORDS = 192, MEMORIES = LAST_MEMORY - FIRST_MEMORY + 1;

// Words of the keys and of the lamps that one port of a board passes on.
struct Chain {
    // The place of the chain in the panel's common count of words. A length of 0 is a port without
    // a chain: reads give 0xFFFF and writes are dropped.
    int first = 0, length = 0;
    std::array<u16, 64> keys{}, lamps{};
    // The first counts down the words still to be read, the second counts up all words ever
    // written and is used modulo the length.
    int read = 0, written = 0;
};

// Only the cells are atomic, because eyes read them from other threads; the chains and addresses
// are touched by register accesses alone.
struct Board {
    Chain chains[2];
    std::atomic<char> cells[MEMORIES][256]{};
    u8 addresses[2] = {};
};

class ShiftPanel final : public FittedPanel {
public:
    explicit ShiftPanel(const Wiring& newWiring);

    Light lamp(Address lamp) const override;
    int lowLight(Address lamp) const override;
    std::string text(Address display) const override;
    bool beeping() const override { return beeper; }
    std::vector<Address> fitted(Kind kind) const override;

private:
    bool isPlus() const { return wiring.panel.variant == Variant::plus; }
    bool isOn(Address address) const;
    bool isStripOn(int strip) const;

    void turnDigipot(int input, int clicks) override;

    u32 read(u32 address, int bytes) override;
    void write(u32 address, int bytes, u32 value) override;
    u16 readBoard(Board& board, u32 place);
    void writeBoard(Board& board, u32 place, u16 value);
    u16 readDigipot(int offset) const;
    // The number of waiting results stands from bit 11 up: five of them after calibration give
    // 0x2830. A conversion takes no time here, so IDLE is always set.
    u16 status() const { return u16(results.size() << 11 | IDLE | (isCalibrated ? CALIBRATED : 0)); }
    void control(int command);
    u16 nextResult();

    Board boards[3];
    std::array<std::atomic<u16>, WORDS> lampWords{};
    std::array<std::atomic<u16>, 26> counters{};
    std::deque<int> results;  // channels that wait in the converter
    bool isCalibrated = false;
    std::atomic<u8> brightness = 0;
    std::atomic<bool> beeper = false;
};

ShiftPanel::ShiftPanel(const Wiring& newWiring) : FittedPanel(newWiring)
{
    const auto chain = [&](int board, int port, int first, int length) {
        boards[board].chains[port].first = first;
        boards[board].chains[port].length = length;
    };
    // The chains share out the panel's words without gaps: up to 192 on a Plus panel, otherwise
    // 40, 40, 24 and 16, which makes 120. Model 28 has no third chain, and models 22 and 23 have
    // it on the second board.
    if (isPlus()) {
        const int model = wiring.panel.model;
        chain(0, 0, 0, 64);
        chain(0, 1, 64, 64);
        if (model != 28)
            chain(model == 22 || model == 23 ? 1 : 2, 0, 128, 64);
    } else {
        chain(0, 0, 0, 40);
        chain(0, 1, 40, 40);
        chain(1, 0, 80, 24);
        chain(2, 0, 104, 16);
    }
    // The chains are laid out before this, as the registers can be used from here on.
    attach(BOARD_X, BOARD_Z + 0xFF);
    attach(CONVERTER, CONVERTER + 0x1F);
    attach(LOW_LIGHT, LOW_LIGHT + 1);
    attach(KEYBOARD_RESET, KEYBOARD);
    attach(BEEPER, BEEPER);
}

// Turning to the right counts down, and the 16 bits wrap: one click from 0 gives 0xFFFF on a Plus
// panel and 0xFFF0 on the others, where a click is worth 16.
void ShiftPanel::turnDigipot(int input, int clicks) { counters[input] -= u16(isPlus() ? clicks : clicks * 16); }

// --- eyes --------------------------------------------------------------------------------------------------------

bool ShiftPanel::isOn(Address address) const
{
    const u16 wire = wiring.lamps[address];
    if (wire == NO_WIRE)
        return false;
    // Which word a wire means depends on the panel; its top four bits choose the bit there.
    const int word = isPlus() ? plusLampWord(wire) : vq70LampWord(address, wire);
    return lampWords[word] >> (wire >> 12) & 1;
}

bool ShiftPanel::isStripOn(int strip) const
{
    if (strip >= int(wiring.onAirStrips.size()))
        return false;
    // Strips work the other way round from lamps: a 0 on any of their wires lights them. As the
    // words begin at 0, a fitted strip is lit until a strobe brings ones.
    for (const u16 wire : wiring.onAirStrips[strip])
        if (wire != NO_WIRE && !(lampWords[plusLampWord(wire)] >> (wire >> 12) & 1))
            return true;
    return false;
}

static bool isLowLight(Address address) { return LOW_LIGHTS <= address >> 8 && address >> 8 < ON_AIR_STRIPS; }

Light ShiftPanel::lamp(Address address) const
{
    // Low lights are dark here, since lowLight() answers for them. These lamps have no coloured
    // parts, so only their own colour is filled in.
    const bool isLit =
        address >> 8 == ON_AIR_STRIPS ? isStripOn(address & 0xFF) : !isLowLight(address) && isOn(address);
    return {.own = u8(isLit ? 255 : 0), .isLit = isLit};
}

int ShiftPanel::lowLight(Address address) const { return isLowLight(address) && isOn(address) ? int(brightness) : 0; }

std::string ShiftPanel::text(Address display) const
{
    const u16 wire = wiring.displays[display];
    if (wire == NO_WIRE)
        return "";
    // Wire 0x5120 means board 1, choice 1, an odd memory and cells from 0x20.
    const int board = wire >> 14, choice = wire >> 8 & 0x0F, isOdd = wire >> 12 & 1;
    // Choice 0 is the pair of memories 2 and 3, choice 1 the pair 4 and 5. Other choices mean the
    // pair 0 and 1, but only on the first board of a Plus panel; elsewhere they too mean 4 and 5.
    const int memory = (choice == 0 ? 2 : choice == 1 || board > 0 || !isPlus() ? 4 : 0) + isOdd;
    std::string result;
    // The highest cell is seen at the left. Cells wrap within their memory, and one that was never
    // written shows a blank.
    for (int cell = 3; cell >= 0; cell--) {
        const char shown = boards[board].cells[memory][(wire + cell) & 0xFF];
        result += shown ? shown : ' ';
    }
    return result;
}

std::vector<Address> ShiftPanel::fitted(Kind kind) const
{
    std::vector<Address> result = FittedPanel::fitted(kind);
    if (kind != Kind::lamp)
        return result;
    // Low lights are no lamps to lamp(), so they are not listed as such. Strips have a table of
    // their own and are added from it: strip 2 becomes 0x6302, if its first wire is connected.
    std::erase_if(result, isLowLight);
    for (std::size_t strip = 0; strip < wiring.onAirStrips.size(); strip++)
        if (wiring.onAirStrips[strip][0] != NO_WIRE)
            result.push_back(Address(ON_AIR_STRIPS << 8 | strip));
    return result;
}

// --- registers ---------------------------------------------------------------------------------------------------

u32 ShiftPanel::read(u32 address, int)
{
    // The counters lie within the first board's range, so they must be asked for before the
    // boards.
    if (address >= DIGIPOTS && address < DIGIPOTS + 0x80)
        return readDigipot(int(address - DIGIPOTS));
    if (address < CONVERTER)
        return readBoard(boards[address >> 8 & 3], address & 0xFF);
    return address == STATUS ? status() : address == RESULTS ? nextResult() : 0xFFFF;
}

u16 ShiftPanel::readBoard(Board& board, u32 place)
{
    Chain& chain = board.chains[place == SECOND_CHAIN];
    const bool isChain = place == FIRST_CHAIN || place == SECOND_CHAIN;
    // The last word of the chain comes out first. Once all are out, 0xFFFF means that no key is
    // pressed, until KEYS fills the chain again.
    return isChain && chain.read > 0 ? chain.keys[--chain.read] : 0xFFFF;
}

u16 ShiftPanel::readDigipot(int offset) const
{
    const std::size_t digipot = std::size_t(offset / 4);
    if (digipot >= counters.size())
        return 0xFFFF;
    // Two clicks to the right from 0 leave 0xFFFE on a Plus panel, which reads as 0x0F00 and
    // 0xFE00: the upper four of twelve bits, then the lower eight. The others pass on all 16 bits,
    // four and then twelve.
    const int count = counters[digipot], isSecond = offset & 2;
    if (isPlus())
        return u16(isSecond ? (count & 0xFF) << 8 : (count >> 8 & 0x0F) << 8);
    return u16(isSecond ? (count & 0xFFF) << 4 : count >> 12 << 8);
}

void ShiftPanel::write(u32 address, int, u32 value)
{
    if (address < CONVERTER)
        writeBoard(boards[address >> 8 & 3], address & 0xFF, u16(value));
    else if (address == CONTROL)
        control(int(value));
    else if (address == LOW_LIGHT)
        show(brightness, u8(value & 0x0F));
    else if (address == BEEPER)
        beeper = value != 0;
}

void ShiftPanel::writeBoard(Board& board, u32 place, u16 value)
{
    if (place == FIRST_CHAIN || place == SECOND_CHAIN) {
        Chain& chain = board.chains[place == SECOND_CHAIN];
        // The chain is a ring, so words beyond its length push out the oldest.
        if (chain.length)
            chain.lamps[chain.written++ % chain.length] = value;
    } else if (place == KEYS) {
        // All keys are taken over at one moment, and count as read from now on, even before the
        // software fetches the words.
        for (Chain& chain : board.chains) {
            chain.read = chain.length;
            for (int word = 0; word < chain.length; word++)
                chain.keys[word] = readKeys(chain.first + word);
        }
    } else if (place == STROBE) {
        for (Chain& chain : board.chains)
            for (int word = 0; word < chain.length; word++) {
                const int shown = isPlus() ? chain.length - 1 - word : word;  // the oldest word lies at the far end
                // The next place to be written holds the oldest word, so counting starts there.
                // After 64 writes to a Plus chain the first word is shown at place 63.
                show(lampWords[chain.first + shown], chain.lamps[(chain.written + word) % chain.length]);
            }
    } else if (place == CELL_ADDRESSES || place == CELL_ADDRESSES + 1) {
        board.addresses[place & 1] = u8(value);
    } else if (FIRST_MEMORY <= place && place <= LAST_MEMORY) {
        // The low bit of the register picks the cell address that was set for even or odd
        // memories. Writing does not move it on, so each further cell must be chosen anew.
        show(board.cells[place - FIRST_MEMORY][board.addresses[place & 1]], char(value));
    }
}

// --- the faders' converter ---------------------------------------------------------------------------------------

void ShiftPanel::control(int command)
{
    if (command == STOP) {
        results.clear();
        isCalibrated = false;
    } else if (command == CALIBRATE) {
        isCalibrated = true;
    } else if (command == CONVERT) {
        // Results left from the conversion before would shift the order. Only the channels are
        // queued; a position is taken when its result is read, so it is as fresh as can be.
        results.clear();
        for (int channel = 0; channel < int(wiring.faders.size()); channel++)
            results.push_back(channel);
    }
}

u16 ShiftPanel::nextResult()
{
    if (results.empty())
        return 0xFFFF;
    const int channel = results.front(), position = readFader(channel);
    results.pop_front();
    constexpr int ZERO = 0x1000;
    const bool isUpsideDown = isPlus() || channel == 1 || channel == 3;
    // The channel stands in the top three bits. An upside-down fader runs from 0x1000 at position
    // 0 to 1 at its end: channel 1 at 1000 gives 0x2000 plus 3096, which is 0x2C18.
    return u16(channel << 13 | (isUpsideDown ? (position ? 0x1000 - position : ZERO) : position));
}

}  // namespace

std::unique_ptr<FrontPanel> makeShiftPanel(const Wiring& wiring) { return std::make_unique<ShiftPanel>(wiring); }

}  // namespace electronics
