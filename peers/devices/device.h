// Devices at the far end of a serial line, as a person or a test handles them. They know neither time nor the line: who
// holds them passes the bytes on, and calls tick ten times a second.
#pragma once

#include "peers/line/frame.h"
#include "peers/line/link.h"

#include <array>
#include <map>
#include <string>
#include <string_view>
#include <utility>

namespace device {

// What hangs on a line.
class Plugged {
public:
    Plugged() = default;
    virtual ~Plugged() = default;
    Plugged(const Plugged&) = delete;
    Plugged& operator=(const Plugged&) = delete;

    virtual void take(std::string_view bytes) = 0;
    virtual std::string give() = 0;
    virtual void tick() {}

    // For who plays with it from a console: what it shows, and its keys. False: it has no such control.
    virtual std::string look() const = 0;
    virtual bool use(std::string_view control, int first, int second, int third) = 0;
};

class Device : public Plugged {
public:
    explicit Device(u16 firstNumber);

    void take(std::string_view bytes) override;
    std::string give() override { return std::exchange(toLine, {}); }
    void tick() override;

protected:
    using Bytes = std::span<const u8>;

    virtual void hear(Bytes message) = 0;
    virtual void askForAll() = 0;  // at the start, and when the line has come back
    void say(const std::vector<u8>& message) { link.put(message); }

private:
    line::Unframer unframer;
    line::Link link;
    std::string toLine;
    int ticks = 0;
    bool wasSilent = true;
};

// A panel with keys, lamps, displays, digipots and faders in groups.
class Satellite : public Device {
public:
    struct Size {
        u8 groups = 1, buttons = 24, displays = 24, digipots = 4, faders = 1;
    };
    static constexpr int FADER_END = 4095;
    Satellite(Size itsSize, u16 firstNumber) : Device(firstNumber), size(itsSize) {}

    void press(u8 group, u8 button) { say({'P', group, button}); }
    void release(u8 group, u8 button) { say({'R', group, button}); }
    void turn(u8 group, u8 digipot, int clicks);
    void move(u8 group, u8 fader, int position);
    void toggleLearning();

    u8 lamp(u8 group, u8 button) const;
    std::string text(u8 group, u8 display) const;
    std::string look() const override;
    bool use(std::string_view control, int group, int element, int value) override;
    int beeps = 0;

protected:
    void hear(Bytes message) override;
    void askForAll() override { say({'*'}); }

private:
    void answer(u8 question);
    void setBitmap(u8 group, Bytes bitmap);

    const Size size;
    std::map<std::pair<u8, u8>, u8> lamps;
    std::map<std::pair<u8, u8>, std::string> texts;
    std::map<std::pair<u8, u8>, int> places;  // of the faders
};

// Keys for the sources of a bus, and keys that choose the bus.
class AuxPanel : public Device {
public:
    AuxPanel(u8 itsInputs, u8 itsDelegations, u16 firstNumber);

    void press(int input, bool isDown = true);
    void choose(int delegation, bool isDown = true);
    bool lamp(int input) const { return inputLamps[std::size_t(input)]; }
    bool delegationLamp(int delegation) const { return delegationLamps[std::size_t(delegation)]; }
    std::string look() const override;
    bool use(std::string_view control, int key, int, int) override;

protected:
    void hear(Bytes message) override;
    void askForAll() override;

private:
    void tellKeys(u8 kind, const std::vector<u8>& keys);

    std::vector<u8> inputs, delegations;
    std::array<u8, 100> inputLamps{};
    std::array<u8, 10> delegationLamps{};
};

// The displays under the monitors.
class Displays : public Device {
public:
    using Device::Device;

    struct Display {
        std::string text = std::string(8, ' ');
        u8 leds = 0, blinking = 0;
    };
    std::array<Display, 96> displays;
    std::string look() const override;
    bool use(std::string_view, int, int, int) override { return false; }

protected:
    void hear(Bytes message) override;
    void askForAll() override { say({'*'}); }
};

}  // namespace device
