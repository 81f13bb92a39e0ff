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

/// What the touch screen measures for a pixel: 50 to 950 over its whole width and height, so that an uncalibrated menu
/// gets the same pixel back.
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
    const std::uint8_t packet[] = {std::uint8_t((down ? 0 : 1) | measuredX >> 8 << 4 | measuredY >> 8 << 6),
                                   std::uint8_t(measuredX), std::uint8_t(measuredY)};
    io::portFeed(TOUCH, packet, sizeof packet);
}

void board::mouse(int dx, int dy, int buttons)
{
    do {  // a packet holds one signed byte each way
        const int stepX = std::clamp(dx, -127, 127), stepY = std::clamp(dy, -127, 127);
        const std::uint8_t packet[] = {std::uint8_t(0x08 | (buttons & 0x07)), std::uint8_t(stepX),
                                       std::uint8_t(-stepY)};
        io::portFeed(MOUSE, packet, sizeof packet);
        dx -= stepX;
        dy -= stepY;
    } while (dx || dy);
}

int ps2modeAbsolute = 1;

int sysTouchPanelAdjustmentSave(std::uint16_t minX, std::uint16_t maxX, std::uint16_t minY, std::uint16_t maxY,
                                std::uint16_t checksum, std::uint8_t swap, std::uint8_t valid)
{
    std::string text;
    for (const int value : {+minX, +maxX, +minY, +maxY, +checksum, +swap, +valid})
        text += std::to_string(value) + ' ';
    return settings().store("touch", text);
}

int sysTouchPanelAdjustmentLoad(short* minX, short* maxX, short* minY, short* maxY, short* checksum, std::uint8_t* swap,
                                std::uint8_t* valid)
{
    auto values = settings().numbers("touch");
    values.resize(7);
    int next = 0;
    for (short* const value : {minX, maxX, minY, maxY, checksum})
        *value = short(values[next++]);
    *swap = std::uint8_t(values[5]);
    *valid = std::uint8_t(values[6]);
    return OK;
}
