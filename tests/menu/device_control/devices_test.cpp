// The Device Control page over an installation network of three devices, without the network.
#include "menu/device_control/device_page.h"
#include "menu/device_control/devices.h"
#include "menu/device_control/panel_link.h"
#include "menu/device_control/slave_events.h"
#include "platform/board/sys.h"
#include "platform/net/net.h"
#include "tests/menu/device_control/master.h"
#include "tests/menu/hand.h"
#include "tests/menu/look.h"
#include "tests/menu/widgets/page.h"
#include "tests/ticks.h"

#include <arpa/inet.h>

#include <gtest/gtest.h>

Master* s_master = nullptr;

// In the place of the real one.
CConfigMasterIfc* CConfigMasterIfc::GetInstance() { return s_master; }

namespace {

class DeviceControl {
public:
    explicit DeviceControl(ZafApplication& newApplication) : application(newApplication)
    {
        master.devices = {{0, {MAINFRAME, 0x300, 2, "Studio 1", "10.0.0.20"}},
                          {3, {CONTROL_PANEL, 14, 0, "Panel A", "10.0.0.31"}},
                          {7, {RAM_RECORDER, 0, 0, "Recorder", "10.0.0.40"}}};
        master.devices[3].mac = 2;
        master.devices[7].mac = 3;
        s_master = &master;
        application.eventManager->Add(CYMSlaveEventDispatcher::GetInstance());
        page = std::make_unique<CYMenuSlaveControl>();
        application.windowManager->Add(page.get());
        settle(application);
        task = taskIdSelf();
        taskDelay(100);
    }
    ~DeviceControl()
    {
        page.reset();
        s_master = nullptr;
    }

    void tap(int x, int y)
    {
        screen::tap(x, y);
        settle(application);
    }
    // In a dialog that the next tap opens.
    static void answer(int x, int y) { taskSpawn("tOperator", 2, 0, 20000, answerAt, x, y); }
    void changed(int slot, u32 what)
    {
        master.events[slot] |= what;
        eventSend(task, 1u << slot);
        settle(application);
        taskDelay(10);  // until the screen shows it
        settle(application);
    }

    ZafApplication& application;
    Master master;
    std::unique_ptr<CYMenuSlaveControl> page;

private:
    static int answerAt(int x, int y)
    {
        while (!ZafWindowObject::windowManager->ModalDialog())
            taskDelay(1);
        taskDelay(SECOND / 2 + 20);
        screen::tap(x, y);
        return 0;
    }
    int task;
};

struct Panel : CYMPanelLink {
    Panel() { s_link = this; }
    ~Panel() override { s_link = before; }
    bool IsMenuLockPressed() override { return isHeld; }
    bool IsOurs(u32 address) override { return address == inet_addr("10.0.0.20"); }
    void ConnectMF(u32 address) override { connected = address; }
    bool isHeld = false;
    u32 connected = 0;
    CYMPanelLink* before = s_link;
};

}  // namespace

TEST(DeviceControl, ShowsAndChangesTheSelectedDevice)
{
    onMenu([](ZafApplication& application) {
        Panel panel;
        DeviceControl menu(application);
        EXPECT_LOOK("device_control");
        menu.tap(160, 410);  // Connect to MF
        EXPECT_EQ(panel.connected, inet_addr("10.0.0.20"));

        menu.tap(100, 60 + 45);  // the panel, in the second row
        EXPECT_EQ(menu.page->GetSlave(), 3);
        menu.master.devices[3].progress = 42;
        menu.master.devices[3].emergency = 1;
        menu.changed(3, SLAVE_PROGRESS | SLAVE_EMERGENCY);
        EXPECT_LOOK("device_control_panel");

        menu.tap(490, 430);  // Reset Device: service entries are withheld
        EXPECT_LOOK("device_control_reset");
        menu.tap(20, 20);

        menu.master.devices.erase(0);
        menu.changed(0, SLAVE_DEVICE_NAME);
        EXPECT_EQ(menu.page->GetSlave(), 3) << "it stays selected in another row";
        menu.master.devices.erase(3);
        menu.changed(3, SLAVE_DEVICE_NAME);
        EXPECT_EQ(menu.page->GetSlave(), 7) << "the next one takes its place";
        EXPECT_EQ(menu.master.take(), "");
    });
}

// Nothing is reset, cleared or installed by an answer that nobody gave.
TEST(DeviceControl, AQuestionEndsWithoutAnAnswer)
{
    onMenu([](ZafApplication& application) {
        Panel panel;
        DeviceControl menu(application);
        menu.master.versions = {693};
        menu.tap(290, 430);               // Softw. Update
        DeviceControl::answer(265, 270);  // OK
        EXPECT_LOOK("device_control_software");
        menu.tap(175, 265);  // Start Install
        EXPECT_EQ(menu.master.take(), "install 0 V0 into 0");
        EXPECT_EQ(CYMenuSlaveControl::m_installSlaveID, 0);

        for (const int progress : {-1, -2, -3}) {
            menu.master.devices[0].progress = progress;
            taskSpawn(
                "tOperator", 2, 0, 20000, +[] {
                    taskDelay(50);
                    if (s_master->devices[0].progress == -2)
                        EXPECT_LOOK("device_control_finished");
                    ZafWindowObject::eventManager->Put(ZafEventStruct(S_DLG_CANCEL));  // he goes to another page
                });
            menu.changed(0, SLAVE_INSTALLATION_FINISHED);
        }
        EXPECT_EQ(menu.master.take(), "");
        EXPECT_EQ(CYMenuSlaveControl::m_installSlaveID, -1);

        DeviceControl::answer(320, 280);  // OK
        menu.master.devices[0].progress = -1;
        menu.changed(0, SLAVE_INSTALLATION_FINISHED);
        EXPECT_EQ(menu.master.take(), "reset 0 0");
    });
}

// Two devices have finished together: what the second one asks opens when the first question is answered.
TEST(DeviceControl, NoQuestionIsAnsweredUnread)
{
    onMenu([](ZafApplication& application) {
        DeviceControl menu(application);
        menu.master.hasStick = false;
        taskSpawn(
            "tOperator", 2, 0, 20000, +[] {
                EXPECT_TRUE(hand::waitFor("Device 10.0.0.20:"));
                for (int touches = 2; touches > 0; --touches)
                    screen::tap(320, 280);  // OK
                EXPECT_EQ(s_master->take(), "reset 0 0");
                taskDelay(SECOND / 2);
                screen::tap(320, 280);
            });
        menu.master.events[0] |= SLAVE_INSTALLATION_FINISHED;
        eventSend(taskIdSelf(), 1u);
        menu.changed(3, SLAVE_INSTALLATION_FINISHED);
        EXPECT_EQ(menu.master.take(), "reset 3 0");
    });
}

// The question's OK, or a version to install, lies where the choice was.
TEST(DeviceControl, ASecondTouchOfAChoiceAnswersNoQuestion)
{
    onMenu([](ZafApplication& application) {
        Panel panel;
        DeviceControl menu(application);
        menu.master.versions = {693, 694};
        for (const auto& [button, x, y] : {std::tuple{490, 275, 265},     // Reset Device, Clear AppState
                                           std::tuple{290, 274, 250}}) {  // Softw. Update, Install Part. 2
            menu.tap(button, 430);
            taskSpawn(
                "tHasty", 2, 0, 20000,
                +[](int sameX, int sameY) {
                    while (!ZafWindowObject::windowManager->ModalDialog())
                        taskDelay(1);
                    screen::tap(sameX, sameY);
                    taskDelay(20);
                    ZafWindowObject::eventManager->Put(ZafEventStruct(S_DLG_CANCEL));
                },
                x, y);
            menu.tap(x, y);
            EXPECT_EQ(menu.master.take(), "");
        }
    });
}

// Who starts an installation does other things meanwhile.
TEST(DeviceControl, AnInstallationOutlivesThePage)
{
    onMenu([](ZafApplication& application) {
        DeviceControl menu(application);
        for (const auto& [status, running] : {std::pair{IS_INSTALLING, 3}, {APPLICATION_RUNS, -1}}) {
            CYMenuSlaveControl::m_installSlaveID = 3;
            menu.master.devices[3].status = status;
            menu.page.reset();
            menu.page = std::make_unique<CYMenuSlaveControl>();
            application.windowManager->Add(menu.page.get());
            EXPECT_EQ(CYMenuSlaveControl::m_installSlaveID, running);
        }
    });
}

// What is typed wrongly sends nothing, and a check that ends well is told like one that fails.
TEST(DeviceControl, NothingThatTheOperatorAsksForStaysWithoutAnAnswer)
{
    onMenu([](ZafApplication& application) {
        static bool isDone;
        static int menuTask;
        isDone = false;
        menuTask = taskIdSelf();
        Panel panel;
        panel.isHeld = true;
        DeviceControl menu(application);
        taskSpawn(
            "tOperator", 2, 0, 20000, +[] {
                const auto readAndClose = [](const char* text) {
                    EXPECT_TRUE(hand::waitFor(text)) << hand::screen();
                    hand::touch("OK");
                };
                const auto tellThat = [](u32 change) {
                    s_master->events[0] |= change;
                    eventSend(menuTask, 1);
                };
                hand::touch("Config.\nDevice");
                hand::touch("Set\nDate");
                hand::type("qw");
                readAndClose("Not a date: YYYY-MM-DD HH:MM:SS");
                for (const char* const noAddress : {"10.0.1", "10.0.0.1.5", "10.0.0.256"}) {
                    hand::touch("Config.\nDevice");
                    hand::touch("Set\nGateway");
                    hand::touch("OK");  // with caution
                    hand::type(noAddress);
                    readAndClose("Not four numbers");
                }
                EXPECT_EQ(s_master->take(), "");

                tellThat(SLAVE_DATE);  // nothing was checked yet
                hand::touch("Reset\nDevice");
                hand::touch("Check\nFlash 1");
                EXPECT_EQ(s_master->take(), "clear 0 20");
                tellThat(SLAVE_DATE);
                readAndClose("Device 10.0.0.20:\nFlash 1 has been checked.\nIt has no errors.");
                hand::touch("Reset\nDevice");
                hand::touch("Check\nFlash 1");
                tellThat(SLAVE_DATE | SLAVE_ERROR);
                readAndClose("Error e2000001 from device 10.0.0.20");
                EXPECT_FALSE(hand::sees("Device 10.0.0.20:\nFlash 1")) << "it has failed";
                isDone = true;
            });
        while (!isDone) {
            settle(application);
            taskDelay(1);
        }
    });
}

// The board waits half a minute for the menu to let it go on, and a dialog may stay open longer.
TEST(DeviceControl, ItsOwnLogicUpdateGoesOnBelowADialog)
{
    onMenu([](ZafApplication& application) {
        Panel panel;
        DeviceControl menu(application);
        char own[22] = "";
        ASSERT_EQ(ifAddrGet(sysNetworkIfcGet(), own), OK);
        menu.master.devices[4] = {CONTROL_PANEL, 14, 0, "This one", own};
        menu.master.devices[4].mac = 4;
        panel.isHeld = true;
        static int menuTask;
        menuTask = taskIdSelf();
        taskSpawn(
            "tOperator", 2, 0, 20000, +[] {
                const auto dialog = [] { return ZafWindowObject::windowManager->ModalDialog(); };
                while (!dialog())
                    taskDelay(1);
                s_master->events[4] |= SLAVE_LOGIC_UPDATE_BEGINS;
                eventSend(menuTask, 1u << 4);
                taskDelay(SECOND / 2 + 20);
                EXPECT_TRUE(dialog());
                EXPECT_EQ(s_master->take(), "install 4 V0 into 0");
                EXPECT_FALSE(CYMenuSlaveControl::IsMenuLockPressed()) << "nothing may disturb it";
                screen::tap(320, 280);  // OK
            });
        menu.changed(0, SLAVE_ERROR);
        EXPECT_EQ(menu.page->GetSlave(), 4);

        DeviceControl::answer(320, 280);
        menu.master.errorCode = 0xE0000008;
        menu.changed(4, SLAVE_ERROR);
        EXPECT_TRUE(CYMenuSlaveControl::IsMenuLockPressed()) << "it has failed, and may be tried again";

        // With the stick in, it would start from that.
        taskSpawn(
            "tOperator", 2, 0, 20000, +[] {
                EXPECT_TRUE(hand::waitFor("Device 127.0.0.2:\nCPLD update is finished."));
                hand::touch("OK");
                EXPECT_TRUE(hand::waitFor("Please remove the USB stick\nand press OK to reset"));
                EXPECT_EQ(s_master->take(), "");
                hand::touch("OK");
            });
        menu.changed(4, SLAVE_LOGIC_UPDATE_ENDS);
        EXPECT_EQ(menu.master.take(), "reset 4 0");
    });
}

TEST(DeviceControl, NamesEveryKindOfDevice)
{
    struct Case {
        int group;
        u16 type, rack;
        const char* name;
        const char* serial;
    };
    constexpr Case cases[]{
        {MAINFRAME, 0x200, 0, "VQ70-2", "Serial #"},
        {MAINFRAME, 0x201, 0, "VR70-2", "Serial #"},
        {MAINFRAME, 0x300, 3, "VR70-3S", "Serial #"},
        {MAINFRAME, 0x300, 5, "Norvex-3", ""},
        {MAINFRAME, 0x400, 17, "NorvexHD-4", "Serial #"},
        {MAINFRAME, 0x400, 8, "MF-unknown", "Serial #"},
        {CONTROL_PANEL, 0x17, 0, "PX-A", ""},
        {CONTROL_PANEL, 3, 0, "PX-unknown (3)", ""},
        {CONTROL_PANEL, 0x20, 0, "PX-unknown (20)", ""},
        {RAM_RECORDER, 9, 0, "RAM Recorder", ""},
        {0x1F, 0, 0, "unkn. dev grp 1f", ""},
        {NO_DEVICE, 0, 0, "no device group", ""},
    };
    Master master;
    s_master = &master;
    for (const Case& each : cases) {
        master.devices[5] = {each.group, each.type, each.rack, "", ""};
        EXPECT_EQ(typeOf(5), each.name);
        EXPECT_EQ(serialTitleOf(5), each.serial) << each.name;
    }
    EXPECT_EQ(typeOf(4), "");
    s_master = nullptr;
    EXPECT_EQ(typeOf(5), "");
}
