// What the model and the network ask of the panel's keys and displays. In this plain form nothing is attached: the
// panel starts, connects to its mainframe and is tested without them.

#pragma once

#include "com/core/types.h"

int panelModel();      // the board's device type with 16 added
bool isNorvexPanel();  // models 26, 30 and 31

class PanelPort {
public:
    virtual ~PanelPort() = default;

    // Around the attach to a mainframe: the panel goes dark and shows only how far it has come, then it wakes up.
    virtual void clear() {}
    virtual void showProgress(const char* /*text of 16 characters*/) {}
    virtual void prepare() {}  // reads what it must know of its new mainframe
    virtual void wake() {}

    // One of its four rows of buses shows this M/E from now on.
    virtual void showMe(int /*row*/, u8 /*me*/) {}

    // The program and preset buses of this M/E have changed places.
    virtual void swapProgramPreset(u8 /*me*/) {}

    // A section works on this object from now on, and those that go with it.
    virtual void delegate(u8 /*section*/, TDelegation /*to*/) {}

    // Whether the panel can control this device.
    virtual bool isMachine(TCmdDestObj) const { return true; }

    // The keypad of the first row types for the side panel, or for the panel again.
    virtual void lendKeypad(bool /*toSidePanel*/) {}

    // An effects memory has recalled what the operator had chosen then: what can't be now is corrected.
    virtual void settle() {}

    virtual void beep(int /*milliseconds*/) {}

    // The next step of a calibration, which the operator follows in the menu. They answer the step that is reached.
    virtual u8 adjustFaders(u8 /*step*/) { return 1; }
    virtual u8 adjustJoystick(u8 /*step*/) { return 1; }
    virtual u8 faderAdjustment() { return 1; }     // 4: all are adjusted
    virtual u8 joystickAdjustment() { return 1; }  // 5: it is

    // There is another mainframe: its second one must be named anew.
    virtual void renewSimulcast() {}

    // A log of all transition commands, for tracing: begins a new one, or ends it.
    virtual void logTransitions(bool /*isOn*/) {}

    // The macro that is being recorded, if there is one, takes these messages.
    virtual void record(std::span<const u8> /*messages*/) {}
};

extern PanelPort* thePanel;  // never null
