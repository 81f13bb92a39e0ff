#include "menu/runtime/touch_log.h"

#include "menu/runtime/changes.h"
#include "menu/runtime/menu.h"
#include "tests/menu/pages/panel_menu.h"

void YMLogMouseStart();
void YMLogMouseStop();
void YMReplayMouseStart(int iterations, int speed);
void YMReplayMouseStop();

namespace {

// Lets the menu run for that long.
void run(PanelMenu& menu, int ticks)
{
    for (; ticks > 0; --ticks) {
        taskDelay(1);
        settle(menu.application);
    }
}

}  // namespace

TEST(TouchLog, TouchesAreRepeated)
{
    onPanel([](PanelMenu& menu) {
        evSpyMsgQ = msgQCreate(1000, 60, MSG_Q_FIFO);
        menu.application.eventManager->SetSpy(EventSpy);
        menu.open(MID_CONFIG_MISC);
        YMLogMouseStart();
        menu.tap("GPI\nEnable");
        run(menu, 100);
        menu.tap("GPO\nEnable");
        EXPECT_EQ(menu.sent(), "23/0.10(1) 00 | 23/0.13(1) 00");
        YMLogMouseStop();
        menu.tap("AUX CP\nEnable");
        menu.sent();

        YMReplayMouseStart(3, 2);
        run(menu, 40);
        EXPECT_EQ(menu.sent(), "23/0.10(1) 00");
        run(menu, 40);
        EXPECT_EQ(menu.sent(), "23/0.13(1) 00 | 23/0.10(1) 00") << "in half the time";
        YMReplayMouseStop();
        run(menu, 200);
        EXPECT_EQ(menu.sent(), "23/0.13(1) 00") << "the touch that was due, and no third time";
        menu.application.eventManager->SetSpy(nullptr);
    });
}
