// The registers of the panel's electronics. The software reads and writes them, and the simulated boards answer there.
#pragma once

#include "platform/kernel/numbers.h"

// VQ70 and Plus panels: up to three boards, counters for the digipots, and a converter for the faders.
namespace electronics::shift_boards {

inline constexpr u32 BOARD_X = 0xA0000000, BOARD_Y = 0xA0000100, BOARD_Z = 0xA0000200;
inline constexpr u32 DIGIPOTS = 0xA0000080;  // two words each

// Places on a board. Each access to a chain passes on its next word: of keys when it is read, of lamps when it is
// written.
inline constexpr u32 FIRST_CHAIN = 0x2, SECOND_CHAIN = 0x4;
inline constexpr u32 KEYS = 0x6;    // takes the state of the keys over into the chains
inline constexpr u32 STROBE = 0x0;  // lets the lamps show what was written
// Each memory of the displays takes its characters at a register of its own. Their cells are chosen before: at the
// first of two registers for the memories with even numbers, at the second for the others.
inline constexpr u32 FIRST_MEMORY = 0x8, LAST_MEMORY = 0xD, CELL_ADDRESSES = 0xE;

inline constexpr u32 CONVERTER = 0xB0000000, CONTROL = 0xB0000010, STATUS = 0xB0000014, RESULTS = 0xB0000018;
inline constexpr u16 STOP = 0x82, CALIBRATE = 0x88, CONVERT = 0x81;  // what CONTROL takes
inline constexpr u16 IDLE = 0x20, CALIBRATED = 0x10;                 // bits of STATUS

inline constexpr u32 LOW_LIGHT = 0xC0000260, KEYBOARD_RESET = 0xC0000292, KEYBOARD = 0xC0000293, BEEPER = 0xC00002E4;

}  // namespace electronics::shift_boards

// Belvane panels: up to five boards that are alike.
namespace electronics::switch_boards {

inline constexpr u32 BOARD_DISTANCE = 0x10000;
constexpr u32 boardAddress(int board) { return 0xA0000000 + static_cast<u32>(board) * BOARD_DISTANCE; }

// Places on a board. Lamps and what is touched are streams: each access to DATA passes on to the next byte.
inline constexpr u32 CONTROL = 0x1000, STREAM = 0x1100, DATA = 0x1300;
inline constexpr u8 SHOW = 0x80;  // the bit of CONTROL that lets the lamps show what was written
enum Stream : u8 {
    LAMPS = 0x00,
    LIT = 0x80,    // how bright the lamps of each group are when they are lit
    UNLIT = 0xA0,  // and when they are not
    KEYS = 0xC0,
    FADERS = 0xE0,
    DIGIPOTS = 0xF0,
};

// Displays and contrast are worked through three registers: what is meant, where, and the value. Those that draw no
// characters by themselves take dots, byte after byte.
inline constexpr u32 SELECT = 0x2000, ADDRESS = 0x2100, VALUE = 0x2200, DOTS = 0x2300;
inline constexpr u8 CONTRAST = 0x10;     // what SELECT takes beside the displays
inline constexpr u8 FIRST_DOT = 0x80;    // what ADDRESS takes before the dots
inline constexpr int CONTROLLERS = 16;   // of a board
inline constexpr int FIRST_GRAPHIC = 8;  // those before it draw characters
enum Command : u8 {
    CLEAR = 0x01,
    FIRST_LINE = 0x02,
    MOVES_ON = 0x06,
    SWITCH_OFF = 0x08,
    SWITCH_ON = 0x0C,
    TWO_LINES = 0x38,
    CELL = 0x80,  // and the number of the cell
    SECOND_LINE = CELL | 0x40,
};

inline constexpr int BEEPER_PORT = 0x61, BEEPER_BIT = 2;

}  // namespace electronics::switch_boards
