#include "menu/runtime/menu.h"

#include "com/core/phases.h"
#include "com/core/shared_numbers.h"
#include "com/core/tasks.h"
#include "com/network/addresses.h"
#include "com/network/attach.h"
#include "menu/device_control/panel_link.h"
#include "menu/device_control/slave_events.h"
#include "menu/pages/home/home.h"
#include "menu/runtime/changes.h"
#include "menu/runtime/touch_log.h"
#include "menu/widgets/start.h"
#include "menu/widgets/text.h"
#include "panel/start/version.h"
#include "panel/state/panel_state.h"
#include "platform/board/release.h"
#include "platform/io/io.h"
#include "platform/kernel/shell.h"
#include "platform/toolkit/application.h"

SEM_ID semBRightMouseClick = nullptr;
MSG_Q_ID evSpyMsgQ = nullptr;
ugl_input_service* eventServiceId = nullptr;
ugl_event_q* qId = nullptr;

namespace {

constexpr const char* name = "menuapp";
constexpr const char creationDate[] = __DATE__ ", " __TIME__;
const std::string wholeVersion = "SW4430." PANEL_RELEASE + buildTag(creationDate);
const char* const version = wholeVersion.c_str();

// The panel that the Device Control page runs on.
class Panel : public CYMPanelLink {
public:
    bool IsMenuLockPressed() override { return panelState().now.buttonState & 2; }
    bool IsOurs(u32 address) override
    {
        const CIPAddress& addresses = *CIPAddress::GetInstance();
        return address == addresses.MyAddress() || address == addresses.MyMFAddress();
    }
    void ConnectMF(u32 address) override
    {
        const ModelLock lock;
        if (CInitPhase* attachment = CInitPhase::GetInstance())
            attachment->ConnectMF(address);
    }
    void Subscribe(CYMSubscriber* page) override { CYMMsgDispatcher::GetInstance()->subscribe(page, PHASE); }

private:
    static constexpr unsigned PHASE = CYMMsgDispatcher::key(PanelObject::ADDRESS, PanelObject::OperationPhase);
};

}  // namespace

void SWVersion() { io::printf("\n%s application '%s' created %s\n", name, version, creationDate); }
void SW4430() { SWVersion(); }
SHELL_COMMAND(SWVersion);
SHELL_COMMAND(SW4430);

void GetShortSwVersion(char* buffer, unsigned long size) { safe_strcpy(buffer, version, size); }
void GetSwVersionDateTime(char* buffer, unsigned long size) { copyVersion(buffer, size, version, creationDate); }

void initMenu() { prepareMenuDisks("/flash"); }

int BelvaneMenu()
{
    while (operationPhase < OP_SPAWN_AND_START_TASKS)
        taskDelay(4);
    initMenu();
    return startMenuTask(ZafVxWorksMain);
}
SHELL_COMMAND(BelvaneMenu);

int ZafApplication::Main()
{
    static Panel panel;
    semBRightMouseClick = watchRightButton(eventServiceId, qId);
    return runMenu(*this, panel, [](ZafApplication& menu) {
        CYMenuHome* home = CYMenuHome::GetInstance();
        menu.windowManager->Add(home);
        menu.eventManager->Add(CYMMsgDispatcher::GetInstance());
        home->GotoDialogDelayed(MID_STARTUP_INFO);
        evSpyMsgQ = msgQCreate(1000, 60, MSG_Q_FIFO);
        menu.eventManager->SetSpy(EventSpy);
    });
}
