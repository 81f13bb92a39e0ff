#pragma once

#include "platform/board/outside.h"
#include "platform/kernel/job.h"

#include <random>

// A device on a serial port, over a line that can do its worst.
template <class Device>
class Line {
public:
    Line(int port, Device& itsDevice) : cable(board::serial(port)), connected(itsDevice)
    {
        taskSpawnJob("tFarEnd", 255, 10000, [this] { run(); });
    }

    bool isCut = false;
    unsigned worst = 0;  // of a thousand bytes, how many are lost, doubled or wrong

private:
    std::string carry(const std::string& bytes)
    {
        std::string arrived;
        for (const char byte : bytes) {
            const unsigned luck = chance() % 1000;
            if (luck >= worst)
                arrived += byte;
            else if (luck % 3)
                arrived += luck % 3 == 1 ? std::string(2, byte) : std::string(1, char(byte + 1));
        }
        return isCut ? "" : arrived;
    }

    void run()
    {
        for (int ticks = 0;; ticks++) {
            connected.take(carry(cable.take()));
            if constexpr (requires { connected.tick(); })
                if (ticks % 20 == 0)
                    connected.tick();
            if (const std::string bytes = carry(connected.give()); !bytes.empty())
                cable.send(bytes);
            taskDelay(1);
        }
    }

    board::Cable& cable;
    Device& connected;
    std::mt19937 chance{1};
};
