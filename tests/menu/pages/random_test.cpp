// Anybody may touch anything at any time, while devices come and go and others change the same values.
// RANDOM_SEED=7 RANDOM_TOUCHES=100000 test_menu --gtest_filter=RandomPages.*
#include "com/system/system.h"
#include "menu/device_control/slave_events.h"
#include "panel/areas/auto_delegation.h"
#include "tests/menu/controls/sample.h"
#include "tests/menu/device_control/master.h"
#include "tests/menu/hand.h"
#include "tests/menu/pages/panel_menu.h"
#include "tests/setting.h"

#include <gtest/gtest.h>
#include <random>
#include <set>

// Touches the menu at random points while its own task runs the event loop. On the test's side, a
// Studio draws everything from one seeded generator: it feeds back the commands the menu has sent,
// changes values unasked, presses menu buttons and lets devices come and go. After the last turn
// the task is stopped, before the test itself drives the application home and checks that no other
// window remains. The Studio has to live as long as s_master points into it.
void mtrigger(u8 cd, u8 co, u8 kw);

namespace {

class Studio {
public:
    Studio(PanelMenu& newMenu, unsigned seed) : menu(newMenu), random(seed)
    {
        // Slots 0, 5, 10, 15 and 20 get a first draw, so each of them starts with a device about
        // half the time.
        for (int slot = 0; slot < 24; slot += 5)
            comeOrGo(slot);
        s_master = &master;
        menu.application.eventManager->Add(CYMSlaveEventDispatcher::GetInstance());
    }
    // The master is a member and dies with the Studio, so the global pointer must not outlast it.
    ~Studio() { s_master = nullptr; }

    // Gives 0 to limit - 1. The limit must not be 0, which is why answer() returns early while
    // nothing is known.
    int below(unsigned limit) { return static_cast<int>(random() % limit); }

    void touch()
    {
        screen::touch(below(640), below(480));
        for (int move = below(4); move > 0; --move)
            screen::touch(below(640), below(480));
        // One touch in 50 is held for 151 ticks, the others for a single one.
        taskDelay(1 + (below(50) ? 0 : 150));
        screen::lift();
        if (below(4) == 0)
            taskDelay(1 + below(60));
    }

    // The mainframe does as it is told, or somebody at another panel does something else.
    void answer()
    {
        for (Command& command : commandsIn(menu.sent())) {
            if (!CDataBase::GetInstance()->GetEntryMsgTarget(command.object))
                continue;
            PanelMenu::feedBack(command.object, command.kw, command.value);
            known.push_back(std::move(command));
        }
        if (known.empty())
            return;
        // A copy, so that known keeps the value that was sent. The random bytes replace the
        // content but not the length, and may lie outside the keyword's range.
        Command changed = known[below(known.size())];
        for (u8& byte : changed.value)
            byte = static_cast<u8>(random());
        PanelMenu::feedBack(changed.object, changed.kw, changed.value);
    }

    void turnOrPress()
    {
        panelState().SetYMenuButton(below(8), below(2));
        panelState().now.tableIncrStep = static_cast<u8>(below(4));
        panelState().now.tableIncrValue = static_cast<s16>(below(9) - 4);
        mtrigger(CD_PANEL, 1, below(2) ? 0x30 : 0x34);
    }

    // The menu follows to another keyer.
    void workAtThePanel()
    {
        // Declared first and so released last: the delegation and the signal both happen under the
        // lock.
        const ModelLock lock;
        CAutoDelegation::DelegateToYMenu(
            {static_cast<u8>(below(4)), static_cast<u8>(0x20 + below(4)), MID_KEYERS + below(6)});
        semGive(semBSignalMenu);
    }

    void comeOrGo(int slot)
    {
        if (below(2))
            master.devices.erase(slot);
        else
            master.devices[slot] = {below(8), static_cast<u16>(below(20)), static_cast<u16>(below(4)),
                                    "Device " + std::to_string(slot), "10.0.0." + std::to_string(slot + 1)};
        // Set for arrivals and departures alike. During the run, touchEverything then sends the
        // task the slot's own bit, for example 1u << 5 for slot 5.
        master.events[slot] |= 0xFFFFFFFF;
    }

    PanelMenu& menu;

private:
    std::mt19937 random;
    Master master;
    std::vector<Command> known;
};

void createLargestSwitcher()
{
    createAllObjects();
    std::vector<u8> options(HardwareOptions::COUNT, 0xFF);
    options[HardwareOptions::MF_TYPE] = 0x84;
    PanelMenu::feedBack({CD_SYSTEM, 1}, CSystem::HWOptions, options);
}

void touchEverything(const Page* sample, std::size_t pages)
{
    const unsigned seed = setting("RANDOM_SEED", 1u);
    SCOPED_TRACE("RANDOM_SEED=" + std::to_string(seed));
    const auto story = [&](PanelMenu& menu) {
        Studio studio(menu, seed);
        if (sample)
            menu.show(*sample);
        // A lambda that becomes a plain function pointer can't capture, so the task finds the
        // application through a static.
        static ZafApplication* running;
        running = &menu.application;
        // The menu's task runs the loop, dialogs included; the test is the operator.
        const int task = taskSpawn(
            "tMenu", 141, 0, 150000, +[] { running->Control(); });
        std::set<int> seen;
        for (unsigned turn = setting("RANDOM_TOUCHES", 20000u); turn > 0; --turn) {
            studio.touch();
            seen.insert(PanelMenu::home().GetCurrentDlgID());
            if (studio.below(4) == 0)
                studio.answer();
            if (studio.below(40) == 0)
                studio.turnOrPress();
            // Not with a sample, because following to another keyer would lead away from its page.
            if (!sample && studio.below(100) == 0)
                studio.workAtThePanel();
            if (studio.below(100) == 0) {
                const int slot = studio.below(24);
                studio.comeOrGo(slot);
                eventSend(task, 1u << slot);
            }
        }
        running->Stop();
        taskDelay(10);
        PanelMenu::home().SetWarningMenuLock(false);  // whatever has been asked
        settle(menu.application);                     // the panel may have asked for another page at last
        menu.open(MID_HOME);
        EXPECT_EQ(menu.application.windowManager->Last(), &PanelMenu::home())
            << "what a page opens goes with it, but there is still\n"
            << hand::screen();
        // Roaming freely must have met 9 different dialogs; a sample run needs just 1, which its
        // first turn supplies.
        EXPECT_GE(seen.size(), pages);
    };
    onPanel(story, createLargestSwitcher);
}

}  // namespace

TEST(RandomPages, TouchesOnAllPages) { touchEverything(nullptr, 9); }
TEST(RandomPages, TouchesOnAllKindsOfControls) { touchEverything(&SAMPLE, 1); }
