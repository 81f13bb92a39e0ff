// The displays of Belvane panels. Whoever writes a text only stores it; a task of its own brings the displays up to
// date, at most ten times a second: character by character where a controller draws them, as dots where none does.

#include "com/logs/error_log.h"
#include "panel/hardware/switch_hardware.h"
#include "platform/board/sys.h"
#include "platform/electronics/display_font.h"

using namespace electronics::switch_boards;

// --- a controller ------------------------------------------------------------------------------------------------

enum Register { COMMANDS, CHARACTERS };

static int boardOf(int display) { return display / CONTROLLERS; }

// Two places per controller: the even one takes commands, the odd one characters, so the third
// controller of a board has 4 and 5. The address is set back to 0 with each choice because
// drawGraphics leaves it among the dots.
static void select(int display, Register which)
{
    writeBoard(boardOf(display), SELECT, static_cast<unsigned>(display % CONTROLLERS * 2 + which));
    writeBoard(boardOf(display), ADDRESS, 0);
}

// A display that doesn't answer costs time on every character: after five time-outs in a row it is given up.
bool SwitchHardware::isReady(int display)
{
    // A display that stays busy is asked 1001 times with 10 microseconds between, so one time-out
    // costs at least 10 ms while the caller holds the registers.
    constexpr int MOST_POLLS = 1000, MESSAGE_TICKS = 1000, CREDIT = 5;
    constexpr u8 BUSY = 0x80;
    static s64 lastMessage = 0;
    Display& shown = displays[display];
    // The command register is still selected on return. The command lambda in drawCharacters
    // relies on that and writes its value straight away.
    select(display, COMMANDS);
    sysUSecDelay(1);
    for (int poll = 0; poll <= MOST_POLLS; ++poll) {
        if ((readBoard(boardOf(display), VALUE) & BUSY) == 0) {
            // One answer restores the full credit, so only time-outs in an unbroken row add up to
            // giving up.
            shown.credit = CREDIT;
            return true;
        }
        sysUSecDelay(10);
    }
    // The time of the last message is shared by all displays, so several dead ones together don't
    // flood the log.
    if (ticksSince(lastMessage) > MESSAGE_TICKS) {
        lastMessage = ticksUp();
        SYSTEM_ERROR("Timeout while writing to display %d\n", display);
    }
    if (--shown.credit == 0) {
        SYSTEM_ERROR("Display %d had 5 timeouts in a row and will be disabled now!\n", display);
        // Length 0 takes the display out of use everywhere: drawCharacters skips it, and
        // WriteDisplay finds no column that fits.
        shown.length = 0;
    }
    return false;
}

// --- start -------------------------------------------------------------------------------------------------------

void SwitchHardware::startDisplays()
{
    struct Step {
        Command command;
        int ticks;
    };
    // The busy bit isn't polled here; fixed waits separate the commands, 20 ticks in all for each
    // display. The displays stay switched off until drawCharacters first sends SWITCH_ON.
    static constexpr Step STEPS[] = {{TWO_LINES, 10}, {TWO_LINES, 2}, {TWO_LINES, 2}, {TWO_LINES, 2},
                                     {SWITCH_OFF, 2}, {CLEAR, 2},     {MOVES_ON, 0}};
    taskDelay(10);
    semTake(registers, WAIT_FOREVER);
    for (int display = 0; display < DISPLAYS; ++display)
        if (displays[display].length > 0 && display % CONTROLLERS < FIRST_GRAPHIC) {
            select(display, COMMANDS);
            for (const auto& [command, ticks] : STEPS) {
                writeBoard(boardOf(display), VALUE, command);
                if (ticks > 0)
                    taskDelay(ticks);
            }
        }
    semGive(registers);
    // Spawned only after the registers are given back, since the new task takes them itself for
    // each pass. The lambda captures nothing, so it can serve as a plain function, and the object
    // travels as its argument.
    taskSpawn(
        "tDrvDisplays", 205, 0, 100000, +[](SwitchHardware* hardware) { hardware->driveDisplays(); }, this);
}

void SwitchHardware::driveDisplays()
{
    constexpr int REDRAW_TICKS = 20;
    // The delay comes first and limits the rate, however quickly texts arrive. Waiting for a
    // redraw happens before the registers are taken, so an idle task doesn't keep others from
    // them. A text stored during a pass gives the semaphore again and so gets a pass of its own.
    while (taskDelay(REDRAW_TICKS) == OK && semTake(redraw, WAIT_FOREVER) == OK) {
        semTake(registers, WAIT_FOREVER);
        drawCharacters();
        drawGraphics();
        semGive(registers);
    }
}

// --- texts -------------------------------------------------------------------------------------------------------

void SwitchHardware::WriteDisplay(unsigned display, std::string_view text)
{
    const int wire = wiring.displays[display];
    if (wire == electronics::NO_WIRE)
        return;
    Display& shown = displays[wire >> 8 & 0xFF];
    const int line = wire >> 7 & 1, column = wire & 0x3F;
    // All four characters must fit: with a length of 20, column 16 is the last one accepted.
    if (column > shown.length - 4)
        return;
    // Exactly four characters are replaced: a longer text is cut, a shorter one filled with spaces
    // so that nothing of the old text remains.
    for (std::size_t i = 0; i < 4; ++i)
        shown.text[line][static_cast<std::size_t>(column) + i] = i < text.size() ? text[i] : ' ';
    semGive(redraw);
}

void SwitchHardware::SetMnemonicsDisplayInversion(int row, bool on)
{
    // The range is checked before the row is used as an index. Setting the state a row already has
    // causes no redraw.
    if (row >= 0 && row < static_cast<int>(isRowInverted.size()) && std::exchange(isRowInverted[row], on) != on)
        semGive(redraw);
}

void SwitchHardware::drawCharacters()
{
    const auto command = [this](int display, Command what) {
        if (!isReady(display))
            return false;
        writeBoard(boardOf(display), VALUE, what);
        return true;
    };
    for (int display = 0; display < DISPLAYS; ++display) {
        if (displays[display].length == 0 || display % CONTROLLERS >= FIRST_GRAPHIC)
            continue;
        // The first time-out ends the work on this display for this pass, so a dead one costs one
        // wait and one credit instead of one per character.
        bool isThere = command(display, TWO_LINES) && command(display, SWITCH_ON) && command(display, MOVES_ON);
        for (int line = 0; line < LINES && isThere; ++line) {
            isThere = command(display, line == 0 ? FIRST_LINE : SECOND_LINE);
            // Only the start of a line is sent as a position; the characters follow without one,
            // which needs the MOVES_ON sent above.
            for (int column = 0; column < displays[display].length && isThere; ++column) {
                isThere = isReady(display);
                if (!isThere)
                    break;
                // isReady has just selected the command register, so the character register must
                // be chosen again for each character.
                select(display, CHARACTERS);
                writeBoard(boardOf(display), VALUE, static_cast<u8>(displays[display].text[line][column]));
            }
        }
    }
}

// --- dots --------------------------------------------------------------------------------------------------------

// Names of several bus rows share a board, each row on displays of its own.
bool SwitchHardware::isInverted(int display) const
{
    const int controller = display % CONTROLLERS;
    int row = 0;
    // On model 30 the even controllers show row 3 and the odd ones row 0. On model 31 controller 9
    // shows row 3 and controller 10 row 2. Whatever isn't named here follows row 0.
    if (wiring.panel.model == 30 && controller % 2 == 0)
        row = 3;
    if (wiring.panel.model == 31 && (controller == 9 || controller == 10))
        row = controller == 9 ? 3 : 2;
    return isRowInverted[row];
}

// Row after row of dots, all displays of a board in turn, and of each row the last byte first.
void SwitchHardware::drawGraphics()
{
    // One byte more than the dots fill, because each character also writes to the byte after the
    // one it starts in, even in the last column.
    std::array<u8, COLUMNS * CELL_WIDTH / 8 + 1> dots;
    for (int board = 0; board < wiring.boards; ++board) {
        const int first = board * CONTROLLERS;
        writeBoard(board, SELECT, 0);
        // The address is set once per board and the dots then follow in one stream, so the order
        // of the loops below decides which dot lands where.
        writeBoard(board, ADDRESS, FIRST_DOT);
        for (int row = 0; row < LINES * CELL_HEIGHT; ++row)
            for (int display = first + FIRST_GRAPHIC; display < first + CONTROLLERS; ++display) {
                const Display& shown = displays[display];
                const unsigned inversion = isInverted(display) ? (1u << CELL_WIDTH) - 1 : 0;
                dots.fill(0);
                for (int column = 0; column < shown.length; ++column) {
                    // The cast to u8 keeps characters above 127 from becoming negative indexes.
                    const auto& lines = displayLines()[static_cast<u8>(shown.text[row / CELL_HEIGHT][column])];
                    const unsigned line = lines[row % CELL_HEIGHT] ^ inversion;
                    // Places a cell in a window of 16 bits that starts at its first byte. If cells
                    // were 6 dots wide, column 1 would start at dot 6 with a rest of 4: two dots
                    // go to the end of byte 0, four to the start of byte 1.
                    const int place = column * CELL_WIDTH, rest = 16 - CELL_WIDTH - place % 8;
                    dots[place / 8] |= static_cast<u8>(line << rest >> 8);
                    dots[place / 8 + 1] |= static_cast<u8>(line << rest);
                }
                for (int byte = shown.length * CELL_WIDTH / 8; byte-- > 0;)
                    writeBoard(board, DOTS, dots[byte]);
            }
    }
}
