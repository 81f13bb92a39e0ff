// Turns what the installation master tells the menu's task into notifications. It also brings what was drawn to the
// screen, in each pass of the event loop.
#pragma once

#include "menu/widgets/publisher.h"
#include "platform/toolkit/application.h"

class CYMSlaveEventDispatcher : public CYMPublisher, public ZafDevice {
public:
    static constexpr unsigned WHOLE = 255;  // in place of a change bit
    static constexpr unsigned key(unsigned event, unsigned change = WHOLE) { return event << 8 | change; }

    static CYMSlaveEventDispatcher* GetInstance();

    // To these events of ECMIfcTaskEvents, and of devices to these changes of ECMIfcSlaveEventMasks; 0: to any.
    void subscribe(CYMSubscriber* subscriber, unsigned events, unsigned changes);

    void receiveEvent(unsigned event, unsigned change);
    void Poll() override;

private:
    CYMSlaveEventDispatcher() : CYMPublisher(PUBLISHER_SLAVE_EVENTS), ZafDevice(D_ON) {}
};

class CYMPanelLink;

// What both menus do around their first page, which `open` shows. Returns when the menu ends.
int runMenu(ZafApplication& application, CYMPanelLink& panel, void (*open)(ZafApplication&));
