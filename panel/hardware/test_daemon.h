// Lets a test program on the network work the panel, and shows it every lamp and display. Started from the shell.

#pragma once

#include "panel/hardware/section.h"

#include <netinet/in.h>

class CCpTestD {
public:
    static CCpTestD* GetInstance();

    // Of everything that goes out to the panel, whether the daemon runs or not.
    void SetLamp(unsigned lamp, bool on);
    void WriteDisplay(unsigned display, const Cell& text);

    void ListenTask();
    void SendTask();
    void StopTasks() { isRunning = false; }

private:
    static constexpr int BLOCK = 0x2000, BLOCKS = 3;  // lamps

    void handle(std::span<const u8> message, in_addr sender);
    void send(std::span<const u8> message);
    void closeSender();

    bool isRunning = false;
    int sender = -1;
    sockaddr_in receiver{};  // the client for whom the sender was opened: another one waits until it is closed
    in_addr client{};
    std::array<u8, BLOCK * BLOCKS / 8> lamps{};
    std::array<bool, BLOCKS> isChanged{};
};
