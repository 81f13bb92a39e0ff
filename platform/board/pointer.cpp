// Touch screen, mouse and keyboard: ports of raw bytes that the graphics layer reads, and the calibration it asks for.
#include "platform/board/outside.h"
#include "platform/board/parts.h"
#include "platform/board/settings.h"
#include "platform/board/sys.h"
#include "platform/io/device.h"

#include <algorithm>

using board::settings;

namespace {

constexpr const char *TOUCH = "/pointer/0", *MOUSE = "/usbMo/0", *KEYBOARD = "/pcConsole/0";

// What the touch screen measures for a pixel: 50 to 950 over its whole width and height, so that an uncalibrated menu
// gets the same pixel back.
int measured(int pixel, int pixels) { return 50 + (std::clamp(pixel, 0, pixels - 1) * 900 + pixels - 1) / pixels; }

}  // namespace

void board::pointerStart()
{
    for (const char* port : {TOUCH, MOUSE, KEYBOARD})
        io::portAdd(port);
}

void board::touch(int x, int y, bool down)
{
    const int measuredX = measured(x, 640), measuredY = measured(y, 480);
    const u8 packet[] = {u8((down ? 0 : 1) | measuredX >> 8 << 4 | measuredY >> 8 << 6), u8(measuredX), u8(measuredY)};
    io::portFeed(TOUCH, packet, sizeof packet);
}

void board::mouse(int dx, int dy, int buttons)
{
    do {  // a packet holds one signed byte each way
        const int stepX = std::clamp(dx, -127, 127), stepY = std::clamp(dy, -127, 127);
        const u8 packet[] = {u8(0x08 | (buttons & 0x07)), u8(stepX), u8(-stepY)};
        io::portFeed(MOUSE, packet, sizeof packet);
        dx -= stepX;
        dy -= stepY;
    } while (dx || dy);
}

int ps2modeAbsolute = 1;

int sysTouchPanelAdjustmentSave(u16 minX, u16 maxX, u16 minY, u16 maxY, u16 checksum, u8 swap, u8 valid)
{
    std::string text;
    for (const int value : {+minX, +maxX, +minY, +maxY, +checksum, +swap, +valid})
        text += std::to_string(value) + ' ';
    return settings().store("touch", text);
}

int sysTouchPanelAdjustmentLoad(short* minX, short* maxX, short* minY, short* maxY, short* checksum, u8* swap,
                                u8* valid)
{
    auto values = settings().numbers("touch");
    values.resize(7);
    int next = 0;
    for (short* const value : {minX, maxX, minY, maxY, checksum})
        *value = short(values[next++]);
    *swap = u8(values[5]);
    *valid = u8(values[6]);
    return OK;
}
