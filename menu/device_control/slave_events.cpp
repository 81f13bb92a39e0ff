#include "menu/device_control/slave_events.h"

#include "installation/master/config_master.h"
#include "menu/device_control/panel_link.h"
#include "menu/widgets/page_window.h"
#include "menu/widgets/start.h"
#include "platform/io/io.h"
#include "platform/toolkit/application.h"

namespace {

constexpr unsigned FIRST_MASTER_EVENT = CConfigMasterIfc::SLOTS;

template <class Act>
void forEachBit(unsigned bits, Act act)
{
    for (unsigned bit = 0; bit < 32; ++bit)
        if (bits >> bit & 1)
            act(bit);
}

}  // namespace

CYMSlaveEventDispatcher* CYMSlaveEventDispatcher::GetInstance()
{
    static auto* const one = new CYMSlaveEventDispatcher;
    return one;
}

void CYMSlaveEventDispatcher::subscribe(CYMSubscriber* subscriber, unsigned events, unsigned changes)
{
    forEachBit(events, [&](unsigned event) {
        if (changes == 0)
            return CYMPublisher::subscribe(subscriber, key(event));
        forEachBit(changes, [&](unsigned change) { CYMPublisher::subscribe(subscriber, key(event, change)); });
    });
}

void CYMSlaveEventDispatcher::receiveEvent(unsigned event, unsigned change)
{
    if (change != WHOLE)
        notify(key(event, change));
    notify(key(event));
}

void CYMSlaveEventDispatcher::Poll()
{
    CYMWindowBase::UpdateGraphics();
    CConfigMasterIfc* master = CConfigMasterIfc::GetInstance();
    u32 events = 0;
    if (DeviceState() == D_OFF || !master || eventReceive(~0u, EVENTS_ANY, NO_WAIT, &events) != OK)
        return;
    forEachBit(events, [&](unsigned event) {
        const auto receive = [&](unsigned change) {
            ZafWindowObject::eventManager->SetCause(Cause::ITSELF);  // also when he has just answered the last one
            receiveEvent(event, change);
        };
        if (event >= FIRST_MASTER_EVENT)
            return receive(WHOLE);
        const u32 changes = master->GetSlaveEvents(static_cast<int>(event));
        forEachBit(changes & SLAVE_ERROR, receive);  // first, since the rest may be what the device did afterwards
        forEachBit(changes & ~u32{SLAVE_ERROR}, receive);
    });
}

// From now on the installation master tells the calling task what changes.
static void connectToMaster()
{
    if (CConfigMasterIfc* master = CConfigMasterIfc::GetInstance())
        master->Connect(taskIdSelf());
    else
        io::printf("ERROR: can't access CConfigMasterIfc\n");
}

int runMenu(ZafApplication& application, CYMPanelLink& panel, void (*open)(ZafApplication&))
{
    application.LinkMain();
    ZafWindowObject::SetInitialDelay(500);
    loadTouchCalibration();
    CYMPanelLink::s_link = &panel;
    open(application);
    application.eventManager->Add(CYMSlaveEventDispatcher::GetInstance());
    connectToMaster();
    application.Control(0);
    return 0;
}
