// What the Device Control page asks of the panel that it runs on. The maintenance menu runs without one.
#pragma once

#include "platform/kernel/numbers.h"

class CYMSubscriber;

class CYMPanelLink {
public:
    virtual ~CYMPanelLink() = default;

    // Held down, the menu panel's lock button opens what may destroy data.
    virtual bool IsMenuLockPressed() { return false; }
    // Is this the panel itself or its mainframe? The address is in network order, as below.
    virtual bool IsOurs(u32 /*address*/) { return false; }
    virtual void ConnectMF(u32 /*address*/) {}
    // The page hears when the panel has found its mainframe or lost it.
    virtual void Subscribe(CYMSubscriber* /*page*/) {}

    static CYMPanelLink* s_link;  // never null
};
