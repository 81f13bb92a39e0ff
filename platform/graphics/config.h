// What the maintenance menu's module defines for the layer: how its devices are brought up, the driver of the touch
// screen and its calibration.
#pragma once

#include "platform/graphics/font.h"
#include "platform/graphics/input.h"

// Brings display, input devices and fonts up for one more user; the last user's uglDeinitialize ends them. A device
// that can't be brought up stops the calling task.
int uglInitialize();
int uglDeinitialize();
// -1 when there is no preset memory block or the layer is still in use.
int uglFreeMemoryPool();

extern const ugl_font_desc* const uglBMFFontData[];  // ends with null
extern int uglBMFGlyphCacheSize;
extern void* uglBMFGlyphCachePoolId;

extern const ugl_input_driver uglPs2TsDriver;

// 1 when the last pointer packet was a touch, 0 when it came from a mouse: then the menu shows a pointer.
extern int lastPs2ModeAbsolute;

// Opening the touch screen sets the defaults, so the stored values are loaded afterwards.
struct ps2ts_calibration {
    u16 calX[3], calY[3];  // raw points of the calibration page
    s16 minX, minY;        // raw values of column and row 0
    s16 maxX, maxY;        // of column 640 and row 480; never equal to the minimum
    s32 state;             // point that touches are captured into, -1 none
    u8 xyswap;
    u8 active;  // 1: capture
};
static_assert(sizeof(ps2ts_calibration) == 28);

extern ps2ts_calibration ps2ts_cal;
extern int ps2ts_debug;  // 1: prints every packet of the touch screen
