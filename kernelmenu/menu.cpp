// The maintenance menu: runs when only the kernel modules are loaded, and needs nothing of the panel's software.
#include "menu/device_control/device_page.h"
#include "menu/device_control/panel_link.h"
#include "menu/device_control/slave_events.h"
#include "menu/widgets/start.h"
#include "menu/widgets/text.h"
#include "platform/board/bus.h"
#include "platform/board/release.h"
#include "platform/electronics/front_panel.h"
#include "platform/io/io.h"
#include "platform/kernel/shell.h"
#include "platform/toolkit/application.h"

// Null until ZafApplication::Main() stores here what watchRightButton() answers.
SEM_ID semBRightMouseClick = nullptr;
ugl_input_service* eventServiceId = nullptr;
ugl_event_q* qId = nullptr;

namespace {

constexpr const char* name = "menukernel";
// PANEL_RELEASE has to be a string literal, as it is joined to the text before it.
constexpr const char* version = "SW4440." PANEL_RELEASE;
// The time at which this file was compiled: a build that leaves it untouched keeps the old date.
constexpr const char* creationDate = __DATE__ ", " __TIME__;

// The keys alone: no panel's software runs.
class Keys : public CYMPanelLink {
public:
    bool IsMenuLockPressed() override { return GetButtonState(1, 2, 1) != 0; }
};

}  // namespace

void SWVersion() { io::printf("\n%s Application created %s in %s\n", name, version, creationDate); }
void SW4440() { SWVersion(); }
SHELL_COMMAND(SWVersion);
SHELL_COMMAND(SW4440);

void GetShortSwVersion(char* buffer, unsigned long size) { safe_strcpy(buffer, version, size); }
void GetSwVersionDateTime(char* buffer, unsigned long size) { copyVersion(buffer, size, version, creationDate); }

void initMenu() { prepareMenuDisks("/flash0/modules"); }

int BelvaneMenu()
{
    // The disks are prepared before the menu's task is started, so that it finds them there.
    initMenu();
    return startMenuTask(ZafVxWorksMain);
}
SHELL_COMMAND(BelvaneMenu);

int ZafApplication::Main()
{
    // Static, so that it outlives this call and is built only when the menu starts, not when the
    // module is loaded.
    static Keys keys;
    semBRightMouseClick = watchRightButton(eventServiceId, qId);
    // The lambda captures nothing: it gets the application as its argument.
    return runMenu(*this, keys, [](ZafApplication& menu) {
        menu.windowManager->Add(new CYMenuSlaveControl);
        // The board expects these three, in this order.
        bus::write8(0xA0002000, 0x10);
        bus::write8(0xA0002100, 0x00);
        bus::write8(0xA0002200, 0x70);
    });
}
