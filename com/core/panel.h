// What the model and the network ask of the panel's keys and lamps. In this plain form nothing is attached: the panel
// starts, connects to its mainframe and is tested without them.

#pragma once

class PanelPort {
public:
    virtual ~PanelPort() = default;

    virtual int model() const { return 16; }  // the board's device type, with 16 added
    virtual bool isNorvex() const { return false; }

    // The name on the buttons that are assigned to a video input, by the number of the input.
    virtual void setInputName(const unsigned char* /*input, 4 bytes*/, const char* /*name*/) {}

    virtual void setConnectionLamp(bool /*isTroubled*/) {}

    // Around the attach to a mainframe: the panel goes dark and shows only how far it has come, then it wakes.
    virtual void clear() {}
    virtual void showProgress(const char* /*text of 16 characters*/) {}
    virtual void prepare() {}  // reads what the panel needs from its new mainframe
    virtual void wake() {}

    // The macro recorder takes a command while a macro is being recorded.
    virtual void record(const unsigned char* /*message*/) {}
};

extern PanelPort* panel;  // never null
