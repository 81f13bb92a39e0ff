// The small structures of the toolkit: places, colours, events and their codes.
//
// All coordinates are pixels, all regions include their right and bottom edge.
#pragma once

#include "platform/kernel/numbers.h"

#include <algorithm>
#include <span>

class ZafWindowObject;

using ZafEventType = long;

enum ZafHzJustify { hzLeft, hzRight, hzCenter };  // layout tables hold the numbers
enum ZafVtJustify { vtTop, vtBottom, vtCenter };

struct ZafPositionStruct {
    int column = 0, line = 0;
    int coordinateType = 2;  // pixels, the only one

    ZafPositionStruct operator+(const ZafPositionStruct& other) const
    {
        return {column + other.column, line + other.line};
    }
    ZafPositionStruct operator-(const ZafPositionStruct& other) const
    {
        return {column - other.column, line - other.line};
    }
};

struct ZafRegionStruct {
    int left = 0, top = 0, right = 0, bottom = 0;
    int coordinateType = 2;

    int Width() const { return right - left + 1; }
    int Height() const { return bottom - top + 1; }
    bool Empty() const { return right < left || bottom < top; }
    ZafPositionStruct Corner() const { return {left, top}; }
    bool Contains(const ZafPositionStruct& position) const
    {
        return position.column >= left && position.column <= right && position.line >= top && position.line <= bottom;
    }
    // What both have in common; may be empty.
    ZafRegionStruct Common(const ZafRegionStruct& other) const
    {
        return {std::max(left, other.left), std::max(top, other.top), std::min(right, other.right),
                std::min(bottom, other.bottom)};
    }
    bool operator==(const ZafRegionStruct& other) const
    {
        return left == other.left && top == other.top && right == other.right && bottom == other.bottom;
    }
};

inline constexpr ZafRegionStruct ZAF_NOWHERE{0, 0, -1, -1};

struct ZafScrollStruct {
    long current = 0, minimum = 0, maximum = 0, showing = 0, delta = 0;
};

// --- colours: entries of the display's palette ---

inline constexpr u8 ZAF_CLR_BLACK = 0;
inline constexpr u8 ZAF_CLR_BLUE = 1;
inline constexpr u8 ZAF_CLR_GREEN = 2;
inline constexpr u8 ZAF_CLR_CYAN = 3;
inline constexpr u8 ZAF_CLR_RED = 4;
inline constexpr u8 ZAF_CLR_MAGENTA = 5;
inline constexpr u8 ZAF_CLR_BROWN = 6;
inline constexpr u8 ZAF_CLR_LIGHTGRAY = 7;
inline constexpr u8 ZAF_CLR_DARKGRAY = 8;
inline constexpr u8 ZAF_CLR_LIGHTBLUE = 9;
inline constexpr u8 ZAF_CLR_LIGHTGREEN = 10;
inline constexpr u8 ZAF_CLR_LIGHTCYAN = 11;
inline constexpr u8 ZAF_CLR_LIGHTRED = 12;
inline constexpr u8 ZAF_CLR_LIGHTMAGENTA = 13;
inline constexpr u8 ZAF_CLR_YELLOW = 14;
inline constexpr u8 ZAF_CLR_WHITE = 15;
inline constexpr u8 ZAF_CLR_BACKGROUND = 255;  // draws nothing: what lies behind shows
inline constexpr u8 ZAF_MONO_NULL = 254;       // monochrome colours have no effect
inline constexpr u8 ZAF_MONO_DEFAULT = 255;

inline constexpr int ZAF_LINE_SOLID = 0;
inline constexpr int ZAF_LINE_DOTTED = 1;  // 4 pixels on, 4 off

struct ZafPaletteStruct {
    int line = ZAF_LINE_SOLID;
    int fill = 0;  // 0 the background colour, 1 foreground and background by turns, pixel by pixel
    u8 fore = 0, back = 15, monoFore = 0, monoBack = 0;
    signed char font = 0;
};

enum ZafPaletteType {
    ZAF_PM_BACKGROUND = 0x0002,
    ZAF_PM_TEXT = 0x0008,
    ZAF_PM_LIGHT_SHADOW = 0x0020,
    ZAF_PM_DARK_SHADOW = 0x0040,
};

enum ZafPaletteState { ZAF_PM_FOCUS = 1, ZAF_PM_DISABLED = 2 };

struct ZafPaletteMap {
    int type, state;
    ZafPaletteStruct palette;
};

// The first entry of that type whose state bits are all asked for; null if none.
const ZafPaletteStruct* ZafFindPalette(std::span<const ZafPaletteMap> map, int type, int state);

// --- events ---

enum ZafEventCode : ZafEventType {
    S_UNKNOWN = -2,     // as an answer: not handled
    S_CREATE = -9,      // the object is put on the screen
    S_CLOSE = -11,      // close this window
    S_REDISPLAY = -17,  // paint the object again
    S_DESTROY = -27,    // the object leaves the screen
    S_SIZE = -201,      // compute your region
    S_VSCROLL_SET = -302,
    S_HSCROLL_SET = -303,  // `scroll` is the new data of a scroll bar
    S_PAINT = -600,        // before the first painting since S_CREATE

    S_DIALOG_LAST = -2000,  // answers that end a dialog: from S_DLG_OK to here
    S_DIALOG_USER = -2499,  // from here on a dialog's own
    S_DLG_CANCEL = -2993,
    S_DLG_NO = -2997,
    S_DLG_YES = -2998,
    S_DLG_OK = -2999,

    D_ON = -3001,
    D_OFF = -3002,
    D_STATE = -3003,

    S_LOST_FOCUS = -3503,
    S_SCROLL_RANGE = -3504,  // to a window, after its size was computed and after it has scrolled
    S_VSCROLL = -3506,
    S_HSCROLL = -3507,  // scroll by `scroll.delta`
    S_FIRST_REPEAT = -3540,
    S_REPEAT = -3541,

    E_MOUSE = 30,  // a pointer event as it comes from the input

    L_MOVE = 1001,  // logical meaning of a pointer event: no finger down
    L_SELECT = 1002,
    L_BEGIN_SELECT = 1003,
    L_CONTINUE_SELECT = 1004,
    L_END_SELECT = 1005,
};

// A plain value; copies are independent.
struct ZafEventStruct {
    ZafEventStruct(ZafEventType eventType = 0, long eventValue = 0) : type(eventType), value(eventValue) {}

    ZafEventType type;
    u32 rawCode = 0, modifiers = 0;
    long value;
    ZafPositionStruct position;
    ZafRegionStruct region;
    ZafScrollStruct scroll;
    u8 data[40] = {};                   // the ugl_event of a pointer event
    ZafWindowObject* target = nullptr;  // null: see ZafWindowManager::Event
};
