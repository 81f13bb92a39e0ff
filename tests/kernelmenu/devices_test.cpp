// What an engineer does in the maintenance menu. The installation master is the real one, and so is the panel's own
// slave; the other devices are stand-ins that come and go.
#include "platform/board/sys.h"
#include "platform/electronics/front_panel.h"
#include "platform/graphics/screen.h"
#include "platform/net/transfer.h"
#include "platform/toolkit/application.h"
#include "tests/installation/installation_test.h"
#include "tests/menu/hand.h"
#include "tests/places.h"
#include "tests/setting.h"

#include <random>

using hand::canTouch, hand::sees, hand::touch, hand::type, hand::waitFor;

namespace {

// Held with key(LOCK_KEY, true) before a test touches the address settings or the logic update.
constexpr electronics::Address LOCK_KEY = 0x5C01;

// Fixture whose tests hand a scene to liveInMenu or liveOnLan and do their touching and checking
// inside it. The folder with the pictures is laid out in the constructor, before a scene can start
// the menu.
class Engineer : public InstallationTest {
protected:
    Engineer()
    {
        // The target is made first, since copy creates no missing parents.
        std::filesystem::create_directories(folder / "flash0" / "modules");
        std::filesystem::copy(PICTURES, folder / "flash0" / "modules");
    }

    // The menu is started, and the panel's own device is selected.
    int liveInMenu(const std::function<void()>& scene)
    {
        // The result is that of liveOnLan; UpdatesTheLogicOfThePanelItself compares it after its
        // restart.
        return liveOnLan(
            [&] {
                shellCall("CreateConfigMaster");
                shellCall("CreateConfigSlave");
                shellCall("BelvaneMenu");
                // A failed ASSERT leaves just this lambda, so the scene does not run when the menu
                // fails to show Gallery.
                ASSERT_TRUE(waitFor("Gallery"));
                taskDelay(SECOND);
                scene();
            },
            {"type=0x0f", "name=Gallery", "flash1.status=2", "flash1.version=11 0", "flash2.status=2",
             "flash2.version=10 3"});
    }

    static bool hasDialog() { return ZafWindowObject::windowManager->ModalDialog() != nullptr; }
    // Counts what the window manager holds directly. The menu alone gives 1 and an error on top of
    // it gives 2, so a final windows() == 1 shows that a scene has left nothing open.
    static int windows()
    {
        int count = 0;
        for (ZafWindowObject* each = ZafWindowObject::windowManager->First(); each; each = each->Next())
            ++count;
        return count;
    }
};

// Of the requests with that command: the values behind it, without what fills the datagram.
std::vector<std::string> heard(const Device& device, u8 command)
{
    std::vector<std::string> texts;
    for (const Y2YDatagram& each : device.heardOf(command)) {
        // The entry is made before its bytes are read, so a request without data still counts, as
        // an empty text. Bytes 0x02 and 0x00 become "02 00", and no request at all gives an empty
        // vector.
        texts.emplace_back();
        for (const u8 byte : each.data()) {
            char text[8];
            std::snprintf(text, sizeof text, "%s%02x", texts.back().empty() ? "" : " ", byte);
            texts.back() += text;
        }
    }
    return texts;
}
using Texts = std::vector<std::string>;

}  // namespace

TEST_F(Engineer, SetsDateAndNameAndAddress)
{
    liveInMenu([&] {
        EXPECT_TRUE(sees("PX-Norvex-3") && sees("(active)") && sees("10.3") && sees("SW4410")) << hand::screen();
        touch("Config.");
        touch("Set\nName");
        type("Studio 4/B");
        EXPECT_TRUE(waitFor("Studio 4/B")) << "as the device answers";

        touch("Config.");
        touch("Set\nDate");
        type("2031-03-05 14:30");
        EXPECT_TRUE(waitFor("2031-03-05  14:30")) << hand::screen();
        touch("Config.");
        touch("Set\nDate");
        // 300 stands where the month belongs.
        type("2031-300-05 14:30");
        EXPECT_TRUE(waitFor("Error")) << "the device refuses what is no date";
        touch("OK");

        // What may make a device unreachable needs the lock key.
        touch("Config.");
        EXPECT_FALSE(canTouch("Set\nIP Addr") || canTouch("Set\nNetmask") || canTouch("Set\nGateway"));
        touch("Cancel");
        // The key stays on for the rest of the scene, which the two netmask attempts and the
        // address change rely on.
        electronics::frontPanel().key(LOCK_KEY, true);
        touch("Config.");
        touch("Set\nNetmask");
        // Answers the window that comes before the keyboard; for the IP address its caution is
        // read below.
        touch("OK");
        // 256 is one more than a byte can hold, so the input is refused and the keyboard has to be
        // reached again from Config.
        type("255.255.256.0");
        EXPECT_TRUE(waitFor("Not four numbers from 0 to 255")) << hand::screen();
        touch("OK");
        touch("Config.");
        touch("Set\nNetmask");
        touch("OK");
        type("255.255.0.0");
        EXPECT_TRUE(waitFor("255.255.0.0"));
        touch("Config.");
        touch("Set\nIP Addr");
        EXPECT_TRUE(sees("Caution: before changing the IP address"));
        touch("OK");
        type("127.0.0.9");
        EXPECT_TRUE(waitFor("127.0.0.9")) << hand::screen();
        EXPECT_EQ(windows(), 1);
    });
}

TEST_F(Engineer, InstallsFromAStickAndActivatesAPartition)
{
    packageWrite(stick);
    // Release 13 beside the default release 12 gives the install window two packages to choose
    // from: the latest, V13, and V12.
    packageWrite(stick, {.release = 13, .version = 4});
    liveInMenu([&] {
        Device device(1);
        // The partition's files land below this folder, which is why the installed panel.out can
        // be looked up there afterwards.
        device.partitionAdd(folder / "disk");
        touch("Rescan");
        ASSERT_TRUE(waitFor("device 1"));
        touch("device 1");
        touch("Softw.");
        EXPECT_FALSE(canTouch("Start\nInstall") || canTouch("Install\nPart. 1")) << "without a stick";
        EXPECT_TRUE(canTouch("Activate\nPart. 2") && !canTouch("Activate\nPart. 1"));
        // The stick comes while the software window is already open, and the window is not opened
        // again before the next check.
        plug();
        taskDelay(SECOND);
        EXPECT_TRUE(canTouch("Start\nInstall")) << "an open window follows";

        touch("Start\nInstall");
        ASSERT_TRUE(sees("Latest\n(V13)")) << hand::screen();
        // Takes the older package, so the test does not depend on the latest one being the
        // default.
        touch("V12");
        // The whole package is copied meanwhile, so this wait gets a limit of its own.
        EXPECT_TRUE(waitFor("Device 127.0.0.3:\nSoftware installation is finished.", 60)) << hand::screen();
        EXPECT_TRUE(std::filesystem::exists(folder / "disk" / "flash2" / "panel.out"));
        // The end of the installation alone must not reset the device; the request goes out when
        // the operator confirms the message with OK.
        EXPECT_EQ(heard(device, Y2Y_RESET), Texts{});
        touch("OK");
        EXPECT_EQ(heard(device, Y2Y_RESET), Texts{"00"});

        // Cancel comes first. The check at the head of each turn then proves that neither the
        // question nor Cancel has sent a request, and after the turn with OK there is exactly one.
        for (const char* const answer : {"Cancel", "OK"}) {
            EXPECT_EQ(heard(device, Y2Y_ACTIVATE_PARTITION), Texts{});
            touch("Softw.");
            touch("Activate\nPart. 2");
            EXPECT_TRUE(sees("Do you really want to\nchange the active partition?"));
            touch(answer);
        }
        EXPECT_EQ(heard(device, Y2Y_ACTIVATE_PARTITION), Texts{"02 00"});
        EXPECT_EQ(windows(), 1);
    });
}

// The panel restarts into the update of its logic, which waits until the menu is there.
TEST_F(Engineer, UpdatesTheLogicOfThePanelItself)
{
    // The first life ends with the restart, and its result is kept to be compared with the code
    // 0x107.
    const int restart = liveInMenu([&] {
        electronics::frontPanel().key(LOCK_KEY, true);
        touch("Softw.");
        touch("CPLD\nUpdate");
        EXPECT_TRUE(sees("Do you really want to reset the device and\ndo a CPLD update"));
        touch("OK");
        taskDelay(SECOND);
    });
    EXPECT_EQ(restart, 0x107);
    // A second life on the same folder. The update asked for in the first one runs here and
    // reports its failure when the menu can show it.
    liveInMenu([&] {
        EXPECT_TRUE(waitFor("Error e0000008 from device 127.0.0.2:\nCPLD update failed", 10)) << hand::screen();
        touch("OK");
        electronics::frontPanel().key(LOCK_KEY, true);
        touch("Softw.");
        EXPECT_TRUE(canTouch("CPLD\nUpdate")) << "once more";
    });
}

// An answer counts for the device that the question was about, however long it took.
TEST_F(Engineer, ADeviceVanishesWhileItsDialogIsOpen)
{
    liveInMenu([&] {
        Device first(1);
        touch("Rescan");
        ASSERT_TRUE(waitFor("device 1"));
        touch("device 1");
        touch("Reset\nDevice");
        // The same text is touched twice, and the question is expected after the second touch.
        touch("Reset\nDevice");
        ASSERT_TRUE(sees("Do you really want to reset this device?"));
        first.isSilent = true;
        // After 20 seconds of silence the menu gives the first device up, while the question about
        // it is still open.
        taskDelay(20 * SECOND);
        Device second(2);
        // The second device announces itself without being asked and takes the free slot. An
        // answer tied to the slot instead of the device would now reset device 2.
        second.send("127.0.0.2", Y2Y_REPLY, Y2Y_FULL_ALIVE | Y2Y_ANSWERED, bytes(second.about));
        taskDelay(SECOND);
        touch("OK");
        EXPECT_EQ(heard(second, Y2Y_RESET), Texts{}) << "it has the slot of the first one";
        EXPECT_TRUE(sees("device 2") && !sees("device 1")) << hand::screen();
        EXPECT_EQ(windows(), 1);

        // The same with a window of choices and with the keyboard.
        for (const char* const setting : {"", "Set\nName"}) {
            touch("device 2");
            touch("Config.");
            if (*setting)
                touch(setting);
            second.isSilent = true;
            taskDelay(20 * SECOND);
            if (*setting)
                type("For device 2");
            EXPECT_EQ(windows(), 1) << hand::screen();
            EXPECT_TRUE(sees("Gallery") && !sees("device 2"));
            // The device must speak again, or Rescan could not find it for the next turn.
            second.isSilent = false;
            touch("Rescan");
            ASSERT_TRUE(waitFor("device 2"));
        }
    });
}

TEST_F(Engineer, ErrorsWaitForEachOther)
{
    liveInMenu([&] {
        Device device(1);
        touch("Rescan");
        ASSERT_TRUE(waitFor("device 1"));
        const auto reportError = [&](const char* text) {
            // The datagram carries the error word first and the text right behind it.
            std::vector<u8> data = bytes(u32(0xE2000007));
            std::ranges::copy(bytes(std::string(text)), std::back_inserter(data));
            device.send("127.0.0.2", Y2Y_ERROR, 0, data);
            taskDelay(SECOND);
        };
        // The same report comes a hundred times, a second apart, yet one dialog may stand above
        // the menu, hence the two windows below.
        for (int second = 0; second < 100; ++second)
            reportError("the fan stands still");
        EXPECT_TRUE(sees("Error e2000007 from device 127.0.0.3:\nthe fan stands still")) << hand::screen();
        EXPECT_EQ(windows(), 2);
        // A report with another text waits behind the open dialog and appears after OK. The second
        // OK then leaves no dialog, so the repeated reports have not queued up.
        reportError("the fan turns again");
        touch("OK");
        EXPECT_TRUE(sees("Error e2000007 from device 127.0.0.3:\nthe fan turns again"));
        touch("OK");
        EXPECT_FALSE(hasDialog());
        reportError("the second fan of the power supply stands still, and the air is much too hot");
        ASSERT_TRUE(sees("Error"));
        EXPECT_TRUE(std::string_view(hand::find("Error")->Text()).ends_with("hot")) << "nothing is cut off";
        touch("OK");

        // 0x111 has three bits set, and the text expected below has three parts. A later word of 0
        // takes the Show Errors button away again.
        device.send("127.0.0.2", Y2Y_EMERGENCY, Y2Y_EMERGENCY_WORD, bytes(u32(0x111)));
        taskDelay(SECOND);
        touch("device 1");
        touch("Show\nErrors");
        EXPECT_TRUE(sees("The system date of this device is invalid.\nPlease set the date to the correct value.\n"
                         "The device has no software installed.\nOne or more additional,\nbut unknown errors have "
                         "been reported."));
        touch("OK");
        device.send("127.0.0.2", Y2Y_EMERGENCY, Y2Y_EMERGENCY_WORD, bytes(u32(0)));
        taskDelay(SECOND);
        EXPECT_FALSE(canTouch("Show\nErrors"));
    });
}

// Anybody may touch anything, while devices come and go, complain, and are being installed.
// RANDOM_SEED=7 RANDOM_TOUCHES=100000 test_kernelmenu --gtest_filter=Engineer.TouchesAnything
TEST_F(Engineer, TouchesAnything)
{
    // Without the setting the seed is 1, so ordinary runs draw the same numbers.
    const unsigned seed = setting("RANDOM_SEED", 1u);
    SCOPED_TRACE("RANDOM_SEED=" + std::to_string(seed));
    std::mt19937 random(seed);
    // Gives 0 to limit - 1, so limit must not be 0. The remainder is the same with every standard
    // library, which the standard distributions do not promise.
    const auto below = [&](unsigned limit) { return static_cast<int>(random() % limit); };
    packageWrite(stick);
    packageWrite(stick, {.release = 13, .version = 4});
    // Without the panel's own device: touches restart devices.
    liveOnLan([&] {
        shellCall("CreateConfigMaster");
        shellCall("BelvaneMenu");
        std::array<Device, 3> devices{Device(1), Device(2), Device(3)};
        for (Device& device : devices) {
            device.partitionAdd(folder / std::to_string(device.board));
            // Each device exports its /flash2 from its own board, so that an installation started
            // by chance has somewhere to write.
            on(device.board, [] { return nfsdInit(1, 1, 25, 0, 0, 0) == OK && nfsExport("/flash2") == OK; });
        }
        std::size_t installations = 0, resets = 0;
        // One of eight events for a device. Draws 6 and 7 share the default, so a sign of life
        // comes twice as often as each of the others. Silence is switched over, not timed: a
        // device stays silent until the same event hits it again.
        const auto meanwhile = [&](Device& device) {
            switch (below(8)) {
            case 0:
                device.isSilent = !device.isSilent;
                taskDelay(below(20) * SECOND);
                return;
            case 1:
                // Gives the nine error words 0xE0000001 to 0xE0000009.
                return device.send("127.0.0.2", Y2Y_ERROR, 0, bytes(u32(0xE0000001 + below(9)), u8{0}));
            case 2:
                return device.send("127.0.0.2", Y2Y_EMERGENCY, Y2Y_EMERGENCY_WORD, bytes(u32(below(2))));
            case 3:
                return device.send("127.0.0.2", Y2Y_INFORMATION, Y2Y_LOGIC_STATE, bytes(u32(below(3)), u32(0), u32(0)));
            case 4:
                return board::stick(below(3) ? stick.string() : "");
            case 5:
                electronics::frontPanel().key(LOCK_KEY, below(2));
                return;
            default:
                return device.send("127.0.0.2", Y2Y_REPLY, Y2Y_FULL_ALIVE | Y2Y_ANSWERED, bytes(device.about));
            }
        };
        constexpr const char* road[] = {"Softw.", "Start\nInstall", "Latest", "OK"};  // to an installation
        for (unsigned turn = setting("RANDOM_TOUCHES", 5000u); turn > 0; --turn) {
            // In about one turn of ten a label on the way to an installation is touched, if it can
            // be. Blind touches would seldom hit these in a row, and the check after the loop
            // needs at least one installation. The blind touch follows in the same turn.
            if (const char* const next = road[below(4)]; below(10) == 0 && canTouch(next))
                touch(next);
            screen::touch(below(640), below(480));
            // One touch in fifty is held for 151 ticks, the others for one.
            taskDelay(1 + (below(50) ? 0 : 150));
            screen::lift();
            taskDelay(below(30));
            // With the default of 5000 turns this makes about 250 events.
            if (below(20) == 0)
                meanwhile(devices[static_cast<std::size_t>(below(devices.size()))]);
        }
        for (Device& device : devices) {
            installations += device.heardOf(Y2Y_PREPARE_INSTALLATION).size();
            resets += device.heardOf(Y2Y_RESET).size();
            // Silent devices send no new reports while the windows are being closed below.
            device.isSilent = true;
        }
        // Guards the test itself: a run that reached neither an installation nor a reset would
        // prove little.
        EXPECT_TRUE(installations > 0 && resets > 0) << installations << ' ' << resets;

        // He leaves everything that is open.
        for (int tries = 0; windows() > 1 && tries < 100; ++tries) {
            if (hasDialog())
                ZafWindowObject::eventManager->Put(ZafEventStruct(S_DLG_CANCEL));
            else if (sees("Cancel"))
                touch("Cancel");
            taskDelay(SECOND);
        }
        EXPECT_EQ(windows(), 1) << hand::screen();
        // One device speaks again to show that the menu still works after all the touching.
        devices[0].isSilent = false;
        touch("Rescan");
        EXPECT_TRUE(waitFor("device 1")) << hand::screen();
    });
}
