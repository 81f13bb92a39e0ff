// All that the model and the network ask of the panel, which answers in panel/start/tools.cpp. In this plain form
// nothing is attached: the panel starts, connects to its mainframe and is tested without its keys and displays.

#pragma once

#include "com/core/types.h"

#include <string_view>

int panelModel();      // the board's device type with 16 added
bool isNorvexPanel();  // those with a menu panel

class CMessageTarget;

class PanelPort {
public:
    virtual ~PanelPort() = default;

    // Around the attach to a mainframe: the panel goes dark and shows only how far it has come, then it wakes up.
    virtual void clear() {}
    virtual void showProgress(const char* /*text of 16 characters*/) {}
    virtual void prepare() {}  // reads what it must know of its new mainframe
    virtual void wake() {}

    // An object of the switcher has a new value: what that moves on the panel. Keyword 0 stands for all values.
    virtual void drive(const CMessageTarget& /*object*/, u8 /*kw*/) {}

    // The program and preset buses of this M/E have changed places.
    virtual void swapProgramPreset(u8 /*me*/) {}

    // A keyer has taken its settings into its memory.
    virtual void confirmKeyMemory() {}

    // The mainframe keeps the user wipes, the panel their names.
    virtual void nameUserWipe(int /*number*/, std::string_view /*name*/) {}

    // The inputs on the panel's own keys, as they are assigned for this bus.
    virtual void readInputs(int /*bus*/, std::span<u8> /*to*/) const {}

    // A log of all transition commands, for tracing: begins a new one, or ends it.
    virtual void logTransitions(bool /*isOn*/) {}

    // The macro that is being recorded, if there is one, takes these messages.
    virtual void record(std::span<const u8> /*messages*/) {}

    // For the shell: what is being typed on the keypads of this memory.
    virtual void printEntry(TCmdDestObj /*memory*/) const {}
};

extern PanelPort* thePanel;  // never null
