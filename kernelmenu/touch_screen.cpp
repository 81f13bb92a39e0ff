// The driver of the touch screen. Its port delivers packets of 3 bytes: raw positions of a touch, which the calibration
// turns into pixels, or motions. `ps2modeAbsolute` of the board tells whether a touch screen or a plain mouse is there.
#include "platform/board/sys.h"
#include "platform/graphics/config.h"
#include "platform/io/io.h"
#include "platform/kernel/shell.h"

#include <new>

ps2ts_calibration ps2ts_cal{};
int ps2ts_debug = 0;
int lastPs2ModeAbsolute = 1;
SHELL_VARIABLE(ps2ts_debug);

namespace {

struct TouchScreen : ugl_input_dev {
    u8 packet[3];
    u8 packetCount;  // bytes of it that are there
    u32 lastButtons;
};

constexpr int PACKET = 3;

int waitingBytes(const TouchScreen& device)
{
    int count = 0;
    io::ioctl(device.descriptor, FIONREAD, &count);
    return count;
}

void decodeMotion(const u8* packet, ugl_input_msg& message)
{
    message.positionKind = 0;
    message.x = static_cast<s8>(packet[1]);
    message.y = static_cast<s8>(-packet[2]);  // the screen counts downwards
    message.buttonState = packet[0] & (UGL_LEFT | UGL_RIGHT | UGL_MIDDLE);
}

void decodeTouch(const u8* packet, ugl_input_msg& message)
{
    int rawX = (packet[0] & 0x30) << 4 | packet[1];
    int rawY = (packet[0] & 0xC0) << 2 | packet[2];
    // Every packet of a touch overwrites the point, so its last position remains.
    if (const int state = ps2ts_cal.state; ps2ts_cal.active && state >= 0 && state < 3) {
        ps2ts_cal.calX[state] = static_cast<u16>(rawX);
        ps2ts_cal.calY[state] = static_cast<u16>(rawY);
        if (ps2ts_debug)
            io::printf("registered calibration point %d as (%d/%d)\n", state, rawX, rawY);
    }
    if (ps2ts_cal.xyswap)
        std::swap(rawX, rawY);
    const ps2ts_calibration& limits = ps2ts_cal;
    if (limits.maxX == limits.minX || limits.maxY == limits.minY) {
        message.positionKind = 0;  // no scale: the pointer stays where it is
        message.x = message.y = 0;
    } else {
        message.positionKind = 1;
        message.x = (rawX - limits.minX) * 640 / (limits.maxX - limits.minX);
        message.y = (rawY - limits.minY) * 480 / (limits.maxY - limits.minY);
    }
    message.buttonState = packet[0] & 1 ? 0 : UGL_LEFT;
}

void uglPs2TsPacketDecode(const u8* packet, ugl_input_msg& message)
{
    const bool absolute = ps2modeAbsolute && lastPs2ModeAbsolute;
    if (absolute) {
        decodeTouch(packet, message);
    } else {
        decodeMotion(packet, message);
        if (ps2modeAbsolute) {
            message.x *= 2;
            message.y *= 2;
        }
    }
    if (ps2modeAbsolute && ps2ts_debug)
        io::printf("PS/2 TS %s: %02x %02x %02x (%d/%d)\n", absolute ? "pos" : "diff", packet[0], packet[1], packet[2],
                   message.x, message.y);
}

// Reads the next byte; true when it completed a packet, -1 in `result` when there was none.
bool collect(TouchScreen& device, int& result)
{
    u8 byte;
    if (io::read(device.descriptor, &byte, 1) != 1) {
        result = -1;
        return false;
    }
    // The first byte of a mouse's packet always has this bit: so a lost byte is noticed.
    if (!ps2modeAbsolute && device.packetCount == 0 && !(byte & 0x08))
        return false;
    device.packet[device.packetCount++] = byte;
    if (device.packetCount < PACKET)
        return false;
    device.packetCount = 0;
    return true;
}

// A burst of motions becomes one message, but a change of the buttons never disappears in it.
void mergeMotions(TouchScreen& device, ugl_input_msg& message)
{
    u8 next[PACKET];
    while (waitingBytes(device) >= PACKET && io::read(device.descriptor, next, PACKET) == PACKET) {
        const ugl_input_msg before = message;
        uglPs2TsPacketDecode(next, message);
        if (before.buttonState == device.lastButtons) {
            message.x += before.x;
            message.y += before.y;
        } else {
            device.lastButtons = before.buttonState;
            uglInputMsgPost(device.service, &before);
        }
    }
}

int uglPs2TsReadMessages(TouchScreen& device)
{
    if (!ps2modeAbsolute) {
        lastPs2ModeAbsolute = 0;
        device.deviceType = UGL_RELATIVE;
    }
    ugl_input_msg message{};
    message.type = UGL_POINTER_INPUT;
    message.device = &device;
    int result = 0;
    for (int waiting = waitingBytes(device); waiting > 0 && result == 0;
         waiting = ps2modeAbsolute ? waiting - 1 : waitingBytes(device)) {
        if (!collect(device, result))
            continue;
        if (ps2modeAbsolute) {
            lastPs2ModeAbsolute = device.packet[0] & 0x08 ? 0 : 1;
            device.deviceType = lastPs2ModeAbsolute ? UGL_ABSOLUTE : UGL_RELATIVE;
        }
        uglPs2TsPacketDecode(device.packet, message);
        if (!ps2modeAbsolute)
            mergeMotions(device, message);
        uglInputMsgPost(device.service, &message);
    }
    return result;
}

ugl_input_dev* uglPs2TsOpen(const char* name, const ugl_input_driver* driver)
{
    ps2ts_cal.minX = ps2ts_cal.minY = 0;
    ps2ts_cal.maxX = ps2ts_cal.maxY = 1023;
    ps2ts_cal.xyswap = ps2ts_cal.active = 0;
    ps2ts_cal.state = -1;

    void* memory = uglMemCalloc(nullptr, 1, sizeof(TouchScreen));
    if (!memory)
        return nullptr;
    auto* device = new (memory) TouchScreen{};
    device->descriptor = io::open(name, O_RDONLY);
    if (device->descriptor < 0) {
        uglMemFree(device);
        return nullptr;
    }
    device->deviceType = ps2modeAbsolute ? UGL_ABSOLUTE : UGL_RELATIVE;
    device->driver = driver;
    io::ioctl(device->descriptor, FIOSETOPTIONS, 0);
    io::ioctl(device->descriptor, FIOFLUSH);
    return device;
}

int uglPs2TsClose(ugl_input_dev* device)
{
    io::close(device->descriptor);
    uglMemFree(device);
    return 0;
}

int uglPs2TsControl(ugl_input_dev* device, int request, void* argument)
{
    if (device && request == UGL_INPUT_READY)
        return uglPs2TsReadMessages(static_cast<TouchScreen&>(*device));
    if (device && request == UGL_TYPE_GET && argument) {
        *static_cast<int*>(argument) = lastPs2ModeAbsolute ? UGL_ABSOLUTE : UGL_RELATIVE;
        return 0;
    }
    return -1;
}

}  // namespace

const ugl_input_driver uglPs2TsDriver{uglPs2TsOpen, uglPs2TsClose, uglPs2TsControl};
