// Belvane panels: switch boards, alike and each with logic of its own, which is loaded at the start. Their inputs and
// outputs are streams of bytes, and they carry two kinds of displays.
#include "platform/board/outside.h"
#include "platform/board/sys.h"
#include "platform/electronics/display_font.h"
#include "platform/electronics/fitted_panel.h"
#include "platform/electronics/registers.h"

#include <algorithm>
#include <bit>
#include <optional>
#include <utility>

namespace electronics {

namespace {

using namespace switch_boards;

// Each group has four lamp bytes of its board, 128 / 32, and one brightness for lit and one for
// unlit LEDs.
constexpr int LINES = 2, COLUMNS = 64, LAMP_BYTES = 128, GROUPS = 32;
constexpr int ROWS = LINES * CELL_HEIGHT;  // of dots

// The cells can be written while the display is off; text() shows blanks until it is switched on.
struct CharacterDisplay {
    std::atomic<char> cells[LINES][COLUMNS]{};
    std::atomic<bool> isOn = false;
    int cell = 0;  // the second line begins at COLUMNS
};

// Lamps and brightness exist twice: the plain arrays take what the stream brings, and the atomic
// ones hold what eyes see from other threads. Only latch() copies from the first to the second.
struct SwitchBoard {
    u8 control = 0, stream = 0, select = 0;
    int position = 0;  // in the stream
    u16 fader = 0;     // as its first byte was read
    u8 lamps[LAMP_BYTES]{}, lit[GROUPS]{}, unlit[GROUPS]{};
    std::atomic<u8> shownLamps[LAMP_BYTES]{}, shownLit[GROUPS]{}, shownUnlit[GROUPS]{};
    CharacterDisplay characters[FIRST_GRAPHIC];
    std::vector<u8> frame;  // of all graphic displays, as it arrives
};

// Row after row of one graphic display, a bit for each dot.
using Dots = std::array<std::array<std::atomic<u8>, COLUMNS * CELL_WIDTH / 8>, ROWS>;

class SwitchPanel final : public FittedPanel {
public:
    explicit SwitchPanel(const Wiring& newWiring);

    Light lamp(Address lamp) const override;
    int lowLight(Address lamp) const override;
    std::string text(Address display) const override;
    bool beeping() const override { return port & BEEPER_BIT; }

private:
    struct Led {
        bool isLit;
        int lit, unlit;  // the brightness of its group
    };
    std::optional<Led> findLed(Address lamp, int channel) const;
    char graphicCharacter(int display, int line, int column) const;

    void turnDigipot(int input, int clicks) override { clicksLeft[input] += clicks; }
    bool isMoving(int input) const override { return clicksLeft[input] != 0; }

    u32 read(u32 address, int bytes) override;
    void write(u32 address, int bytes, u32 value) override;
    u8 readStream(int board);
    u8 digipotByte(int board, int position);
    void advanceDigipots(int board);
    void writeStream(SwitchBoard& board, u8 value);
    void latch(int board);
    void writeDisplay(SwitchBoard& board, u8 value);
    void writeFrame(int board, u8 value);

    // Decides how the counters are laid out: four digipots of 8 bits on each board, or eight of 6
    // bits. Advancing and reading must both go by it.
    const bool hasWideDigipots;
    std::array<SwitchBoard, 5> boards;
    // Clicks that hands have made and the counters have not yet shown. Hands add from any thread
    // while the software's readings take away.
    std::array<std::atomic<int>, 40> clicksLeft{};
    // A direction of 0 is one that has not been turned yet, so the very first click bounces too.
    std::array<int, 40> counters{}, directions{};
    // Filled in the constructor alone, so other threads can look up displays while only the atomic
    // dots change.
    std::map<int, Dots> graphics;  // by display
    std::atomic<u8> port = 0;
};

// A board that tells no number is what the model usually has.
bool isFirstBoardWide(const PanelModel& panel)
{
    int kind = 0;
    // The kind stays 0 when the call stores nothing, and then the model decides: a panel without
    // an LCD screen is taken to be wide.
    sysSwitchboardFirmwareGet(0, &kind, 0, 0, 0);
    return kind == WIDE_BOARD || (kind == 0 && !panel.has.lcdScreen);
}

SwitchPanel::SwitchPanel(const Wiring& newWiring)
    : FittedPanel(newWiring), hasWideDigipots(isFirstBoardWide(newWiring.panel))
{
    // Displays are numbered through all boards, 16 to each. Only the graphic ones that have a line
    // length get dots, and graphicCharacter() throws for a display without them.
    for (std::size_t display = 0; display < wiring.lineLengths.size(); display++)
        if (display % CONTROLLERS >= FIRST_GRAPHIC && wiring.lineLengths[display])
            graphics[int(display)];
    attach(boardAddress(0), boardAddress(wiring.boards) - 1);
    attach(BEEPER_PORT, BEEPER_PORT);
}

// --- eyes --------------------------------------------------------------------------------------------------------

// The LED of one colour of a lamp, if it has that colour.
std::optional<SwitchPanel::Led> SwitchPanel::findLed(Address lamp, int channel) const
{
    const u16 wire = wiring.lamps[lamp];
    // The high byte of the wire picks a row of the colour table, which holds for each channel a
    // byte offset through all boards, negative for a colour that the lamp lacks.
    const int offset = wire == NO_WIRE ? -1 : wiring.colours->at(wire >> 8)[channel];
    if (offset < 0)
        return {};
    const SwitchBoard& board = boards[offset / LAMP_BYTES];
    // Offset 200 is byte 72 of board 1 and belongs to group 18. With place 13 the LED is bit 5 of
    // byte 73.
    const int place = wire & 0x1F, byte = offset % LAMP_BYTES, group = byte / 4;
    return Led{(board.shownLamps[byte + place / 8] >> place % 8 & 1) != 0, board.shownLit[group],
               board.shownUnlit[group]};
}

Light SwitchPanel::lamp(Address lamp) const
{
    const auto brightness = [&](int channel) {
        const auto led = findLed(lamp, channel);
        return u8(led && led->isLit ? led->lit : 0);
    };
    Light seen{brightness(0), brightness(1), brightness(2), brightness(3)};
    // The coloured parts alone make a lamp lit only where showsEffect() is false; their brightness
    // is reported either way.
    seen.isLit = seen.own || (!showsEffect(lamp) && (seen.red || seen.green || seen.blue));
    return seen;
}

int SwitchPanel::lowLight(Address lamp) const
{
    int brightest = 0;
    // Only LEDs that are dark now count, as a lit one has the other brightness.
    for (int channel = 0; channel < 4; channel++)
        if (const auto led = findLed(lamp, channel); led && !led->isLit)
            brightest = std::max(brightest, led->unlit);
    // A group value of 60 becomes 15, the top of the interface's scale.
    return brightest / 4;
}

std::string SwitchPanel::text(Address display) const
{
    const u16 wire = wiring.displays[display];
    if (wire == NO_WIRE)
        return "";
    // Wire 0x1A85 is board 1, controller 10, second line, from column 5; its dots are those of
    // display 26.
    const int board = wire >> 12, controller = wire >> 8 & 0x0F, line = wire >> 7 & 1, first = wire & 0x3F;
    std::string result;
    for (int column = first; column < first + 4; column++) {
        if (controller >= FIRST_GRAPHIC) {
            result += graphicCharacter(board * CONTROLLERS + controller, line, column);
            continue;
        }
        const CharacterDisplay& shown = boards[board].characters[controller];
        const char character = shown.cells[line][column];
        result += shown.isOn && character ? character : ' ';
    }
    return result;
}

// What stands in a cell, upright or inverted; '?' for dots that are no character.
char SwitchPanel::graphicCharacter(int display, int line, int column) const
{
    const Dots& dots = graphics.at(display);
    std::array<u16, CELL_HEIGHT> cell{};
    // Each row of the cell is gathered into one number, with the leftmost dot as its highest bit,
    // to be compared with the font's rows.
    for (int row = 0; row < CELL_HEIGHT; row++)
        for (int x = column * CELL_WIDTH; x < (column + 1) * CELL_WIDTH; x++)
            cell[row] = u16(cell[row] << 1 | (dots[line * CELL_HEIGHT + row][x / 8] >> (7 - x % 8) & 1));
    // All characters are tried upright before any is tried inverted, so a pattern that fits both
    // ways is read upright. Of characters that look alike, the lowest code wins.
    for (const u16 inversion : {0, (1 << CELL_WIDTH) - 1})
        for (int character = ' '; character < 256; character++) {
            const auto& lines = displayLines()[character];
            const bool isIt = std::equal(cell.begin(), cell.end(), lines.begin(),
                                         [=](u16 seen, u16 drawn) { return seen == (drawn ^ inversion); });
            if (isIt)
                return char(character);
        }
    return '?';
}

// --- registers ---------------------------------------------------------------------------------------------------

u32 SwitchPanel::read(u32 address, int)
{
    if (address == BEEPER_PORT)
        return port;
    const int number = int((address - boardAddress(0)) / BOARD_DISTANCE);
    // Without logic a board answers 0xFF, and its place in the stream does not move. write()
    // ignores such a board in the same way.
    if (!board::hasLogic(number))
        return 0xFF;
    const SwitchBoard& board = boards[number];
    switch (address % BOARD_DISTANCE) {
    case CONTROL:
        return board.control;
    case DATA:
        return readStream(number);
    case VALUE:
        return 0;  // no display is busy
    default:
        return 0xFF;
    }
}

u8 SwitchPanel::readStream(int number)
{
    SwitchBoard& board = boards[number];
    // The place moves on with each access, whatever the stream, and only a write to STREAM sets it
    // back. Even bytes are the low half of a word, odd ones the high half.
    const int position = board.position++, shift = position % 2 * 8;
    // Only the eight keys of this byte are marked as read; the other half of the word stays unread
    // until its own byte is fetched. Byte 5 of board 1 is the high half of word 18.
    if (board.stream == KEYS)
        return u8(position < 32 ? readKeys(number * 16 + position / 2, u16(0xFF << shift)) >> shift : 0xFF);
    if (board.stream == DIGIPOTS)
        return position < 8 ? digipotByte(number, position) : u8(0xFF);
    const int fader = number * 8 + position / 2;
    // The position is read once for both bytes, so a fader that moves between them cannot mix two
    // values. At the end, 4095 goes out as 0xFC and 0x3F, two bits to the left.
    if (position % 2 == 0)
        board.fader = board.stream == FADERS && fader < int(wiring.faders.size()) ? readFader(fader) : 0;
    return u8(board.fader << 2 >> shift);
}

// A hand takes its time, and is quicker when it has far to go: the counters of a board move on a little with each
// reading, and never by so much that the software takes it for the other direction. When a digipot turns round, its
// contacts bounce: the counter moves once before the first click.
void SwitchPanel::advanceDigipots(int board)
{
    constexpr int CLICKS_AROUND = 24;
    // One less than half the range of 8 or 6 bits: a difference of 32 in 64 could mean either
    // direction.
    const int count = hasWideDigipots ? 4 : 8, most = hasWideDigipots ? 127 : 31;
    for (int digipot = board * count; digipot < (board + 1) * count; digipot++) {
        const int left = clicksLeft[digipot], direction = left < 0 ? -1 : 1;
        if (left == 0)
            continue;
        const bool bounces = std::exchange(directions[digipot], direction) != direction;
        // With 50 clicks left and no change of direction, the step is 1 + 50 / 24 = 3, and 47
        // remain. After a change it is a single one.
        const int step = std::clamp(direction + (bounces ? 0 : left / CLICKS_AROUND), -most, most);
        counters[digipot] += step;
        // A bounce moves the counter but uses up no click. The step is subtracted, not the rest
        // overwritten, so clicks that a hand adds meanwhile are kept.
        if (!bounces)
            clicksLeft[digipot] -= step;
    }
}

u8 SwitchPanel::digipotByte(int board, int position)
{
    // A wide digipot takes two bytes of the stream, a narrow one a single byte.
    const int counter = counters[hasWideDigipots ? board * 4 + position / 2 : board * 8 + position];
    const unsigned word = hasWideDigipots ? (counter & 0xFF) << 8 : (counter & 0x3F) << 2;
    // Bit 0 is free for this in both layouts. A narrow counter of 7 gives 0x1C with three ones, so
    // it goes out as 0x1D.
    const unsigned whole = word | (std::popcount(word) & 1);  // an even number of 1 bits
    return u8(hasWideDigipots && position % 2 ? whole >> 8 : whole);
}

void SwitchPanel::write(u32 address, int, u32 value)
{
    const u8 byte = u8(value);
    if (address == BEEPER_PORT) {
        port = byte;
        return;
    }
    const int number = int((address - boardAddress(0)) / BOARD_DISTANCE);
    if (!board::hasLogic(number))
        return;
    SwitchBoard& board = boards[number];
    switch (address % BOARD_DISTANCE) {
    case CONTROL:
        // Only the change of SHOW from 0 to 1 latches. Writing it again while it is set shows
        // nothing new, so it has to be cleared in between; the old control byte must be compared
        // before it is replaced.
        if (byte & ~board.control & SHOW)
            latch(number);
        board.control = byte;
        break;
    case STREAM:
        board.stream = byte;
        board.position = 0;
        // The counters move when the stream is chosen and stand still while its bytes are read, so
        // both bytes of a wide digipot belong together.
        if (byte == DIGIPOTS)
            advanceDigipots(number);
        break;
    case DATA:
        writeStream(board, byte);
        break;
    case SELECT:
        board.select = byte;
        break;
    case ADDRESS:
        // Drops a frame that broke off, whose bytes would otherwise shift all that follow.
        if (board.select == 0 && byte == FIRST_DOT)
            board.frame.clear();
        break;
    case VALUE:
        writeDisplay(board, byte);
        break;
    case DOTS:
        writeFrame(number, byte);
        break;
    default:
        break;
    }
}

void SwitchPanel::writeStream(SwitchBoard& board, u8 value)
{
    // Bytes beyond the end of a stream are counted but stored nowhere.
    const int position = board.position++;
    if (board.stream == LAMPS && position < LAMP_BYTES)
        board.lamps[position] = value;
    else if (board.stream == LIT && position < GROUPS)
        board.lit[position] = value;
    else if (board.stream == UNLIT && position < GROUPS)
        board.unlit[position] = value;
}

// What has been written is seen from now on.
void SwitchPanel::latch(int number)
{
    SwitchBoard& board = boards[number];
    // Lamp bytes pass through asMounted() on their way to the eyes, while the brightness of the
    // groups is taken as it is.
    for (int byte = 0; byte < LAMP_BYTES; byte++)
        show(board.shownLamps[byte], asMounted(wiring, number, byte, board.lamps[byte]));
    for (int group = 0; group < GROUPS; group++) {
        show(board.shownLit[group], board.lit[group]);
        show(board.shownUnlit[group], board.unlit[group]);
    }
}

// --- displays ----------------------------------------------------------------------------------------------------

void SwitchPanel::writeDisplay(SwitchBoard& board, u8 value)
{
    // This also keeps the index below within the eight character displays.
    if (board.select >= CONTRAST)
        return;
    // Each display has two selections, an even one for commands and an odd one for characters: 5
    // writes characters to display 2.
    CharacterDisplay& display = board.characters[board.select / 2];
    if (board.select % 2) {
        show(display.cells[display.cell / COLUMNS][display.cell % COLUMNS], char(value));
        // After the last cell of the second line the first line follows again.
        display.cell = (display.cell + 1) % (LINES * COLUMNS);
    } else if (value & CELL) {
        // The lower seven bits cover exactly the 128 cells: 0xC5 is cell 69, column 5 of the
        // second line.
        display.cell = value & ~CELL;
    } else if (value == CLEAR || value == FIRST_LINE) {
        display.cell = 0;
        if (value == CLEAR)
            for (auto& line : display.cells)
                for (auto& cell : line)
                    show(cell, ' ');
    } else if (value == SWITCH_ON || value == SWITCH_OFF) {
        // Switching off leaves the cells alone, so the text is back when it is switched on.
        // Commands such as MOVES_ON and TWO_LINES change nothing, as the display simulated here
        // always works that way.
        show(display.isOn, value == SWITCH_ON);
    }
}

// A frame brings a row of each display in turn, the last byte of the row first.
void SwitchPanel::writeFrame(int number, u8 value)
{
    std::vector<u8>& frame = boards[number].frame;
    frame.push_back(value);
    // The bytes that one row takes over all graphic displays of this board.
    std::size_t length = 0;
    for (const auto& [display, dots] : graphics)
        if (display / CONTROLLERS == number)
            length += std::size_t(wiring.lineLengths[display]) * CELL_WIDTH / 8;
    // Nothing is shown before the frame is complete, so no half-drawn picture is seen from this
    // cause.
    if (length == 0 || frame.size() < length * ROWS)
        return;
    auto next = frame.begin();
    // The bytes must arrive in just this order: by row, then by rising display number, which is
    // how the map is sorted.
    for (int row = 0; row < ROWS; row++)
        for (auto& [display, dots] : graphics)
            if (display / CONTROLLERS == number)
                for (int byte = wiring.lineLengths[display] * CELL_WIDTH / 8; byte-- > 0;)
                    show(dots[row][byte], *next++);
    // The next byte begins a new frame, even if FIRST_DOT does not come before it.
    frame.clear();
}

}  // namespace

std::unique_ptr<FrontPanel> makeSwitchPanel(const Wiring& wiring) { return std::make_unique<SwitchPanel>(wiring); }

}  // namespace electronics
