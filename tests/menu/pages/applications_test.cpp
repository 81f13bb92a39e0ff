// Applications on a USB stick: what the operator does with them, and what becomes of their files.
#include "com/files/application_control.h"
#include "com/model/keyer.h"
#include "menu/controls/menu_page.h"
#include "menu/pages/config/device_addresses.h"
#include "platform/electronics/front_panel.h"
#include "platform/graphics/screen.h"
#include "platform/net/lan.h"
#include "tests/menu/device_control/master.h"
#include "tests/menu/pages/running_menu.h"

namespace {

constexpr std::string_view DEVICES =
    "; of the show\r\n[Devices]\r\nMF1 = \"10.1.2.9\"\r\nCP2=\"10.1.2.3\" ; left\r\n\r\n"
    "[Other]\r\nCP3 = \"1.2.3.4\"\r\n";

class Applications : public RunningMenu {
protected:
    Applications()
    {
        std::filesystem::create_directories(stick);
        master.versions = {};
        master.hasStick = false;
        master.devices = {{0, {MAINFRAME, 0x300, 2, "Studio 1", "10.0.0.20"}},
                          {3, {CONTROL_PANEL, 14, 0, "Panel A", "10.0.0.131"}}};
        beforeStart = [this] { s_master = &master, net::serversStart(nullptr); };
    }
    void put(const std::string& name) const
    {
        std::filesystem::create_directories(stick + "/appli/" + name);
        std::ofstream(stick + "/appli/" + name + "/devices.ini", std::ios::binary) << DEVICES;
    }
    void plug(bool isPlugged)
    {
        board::stick(isPlugged ? stick : "");
        master.hasStick = isPlugged;
        eventSend(master.menu, MASTER_MASS_STORAGE);
        taskDelay(50);
    }
    std::string devicesOf(const std::string& name) const
    {
        std::ifstream file(stick + "/appli/" + name + "/devices.ini", std::ios::binary);
        return {std::istreambuf_iterator(file), {}};
    }

    const std::string stick = folder + "/stick";
    Master master;
};

}  // namespace

TEST_F(Applications, AreSavedAndLoadedWithAStick)
{
    operate([&](peer::Mainframe& mainframe) {
        constexpr TCmdDestObj KEY{CD_ME1, 32};
        const auto isInverted = [] {
            return CYMParameter({.type = MOT_KEY, .kw = CKey::KeyInvert, .co = 32, .cd = CD_ME1}).GetBoolValue();
        };
        open(MID_CONFIG);
        hand::touch("Appli\nControl");
        EXPECT_EQ(title(), "Config - Application Control");
        EXPECT_FALSE(hand::canTouch("Save"));
        plug(true);
        EXPECT_TRUE(hand::canTouch("Save"));
        EXPECT_FALSE(hand::canTouch("Load")) << "there is none";

        mainframe.set(KEY, CKey::KeyInvert, u8{1});
        hand::touch("Save\nAs");
        for (const char* const wrong : {"..", "A/B", "A*"}) {
            hand::type(wrong);
            EXPECT_TRUE(hand::sees("Please enter an application name!")) << wrong << '\n' << hand::screen();
            hand::touch("OK");
        }
        hand::type("LATE");
        EXPECT_TRUE(hand::waitFor("IP3: storing done.")) << hand::screen();
        EXPECT_TRUE(hand::canTouch("Load"));
        EXPECT_EQ(devicesOf("LATE"), "[Devices]\r\nMF1 = \"10.1.2.9\"\r\nCP1 = \"10.1.2.3\"\r\n");
        mainframe.set(KEY, CKey::KeyInvert, u8{0});
        look();
        EXPECT_FALSE(isInverted());

        mainframe.takeCommands();
        hand::touch("Save");
        for (int touches = 2; touches > 0; --touches)
            screen::tap(265, 270);  // OK, and once more before he has read what is asked then
        EXPECT_TRUE(hand::waitFor("An application with this name")) << "the running one is called so now";
        hand::touch("Cancel");
        EXPECT_EQ(commandsTo(mainframe), "");
        hand::touch("Load");
        hand::touch("OK");
        EXPECT_TRUE(waitFor(4000, isInverted));
        EXPECT_TRUE(hand::waitFor("IP3: loading done.")) << hand::screen();
        EXPECT_EQ(operationPhase, OP_NORMAL);
    });
}

// The mainframe's messages are sent once. Whatever is lost, the operator learns the end and goes on.
TEST_F(Applications, EndAlsoWhenTheMainframeSaysNothing)
{
    operate([&](peer::Mainframe& mainframe) {
        put("Show");
        open(MID_CONFIG_APPLI_CONTROL);
        plug(true);
        for (const CAppControl::Kw kw : {CAppControl::StoreApplication, CAppControl::LoadApplication})
            mainframe.on({CD_MAINFRAME, 2}, kw, [](const CVideoObjectMsg&) { return true; });
        for (const auto& [button, failure] :
             {std::pair("Save", "Application save failed!"), {"Load", "Application load failed!"}}) {
            hand::touch(button);
            hand::touch("OK");
            EXPECT_TRUE(waitFor(8000, [&] { return hand::sees(failure); })) << hand::screen();
            look();
            EXPECT_TRUE(hand::canTouch("Save") && hand::canTouch("Load") && hand::canTouch("Delete"));
        }
        EXPECT_EQ(devicesOf("Show"), DEVICES);
    });
}

TEST_F(Applications, AreRenamedAndDeletedOnTheStick)
{
    operate([&](peer::Mainframe&) {
        put("News"), put("Show"), put("GAMES");
        put("K\xC3\xBC\x63he");  // from a PC
        open(MID_CONFIG_APPLI_CONTROL);
        plug(true);
        hand::touch("Show");
        hand::touch("Rename");
        hand::type("GAMES");  // as another one is named
        hand::touch("Rename");
        hand::type("GALA");
        EXPECT_TRUE(hand::sees("GALA") && hand::sees("GAMES") && !hand::sees("Show")) << hand::screen();
        EXPECT_EQ(devicesOf("GALA"), DEVICES);
        hand::touch("Delete");  // it is still selected, although it stands elsewhere now
        hand::touch("OK");
        EXPECT_FALSE(hand::sees("GALA")) << hand::screen();
        EXPECT_TRUE(hand::sees("News"));
        EXPECT_FALSE(hand::canTouch("Load") || hand::canTouch("Delete")) << "nobody has chosen another one";
        hand::touch("K\xFC\x63he");
        hand::touch("Delete");
        hand::touch("OK");
        EXPECT_FALSE(hand::sees("K\xFC\x63he")) << hand::screen();
        plug(false);
        EXPECT_FALSE(hand::canTouch("Save"));
        EXPECT_FALSE(hand::sees("News"));
    });
}

TEST_F(Applications, WorkWithOtherDevicesOfTheInstallation)
{
    operate([&](peer::Mainframe&) {
        put("Show");
        open(MID_CONFIG_APPLI_CONTROL);
        plug(true);
        const auto change = [&](const char* answer) {
            hand::touch("Edit\nDevices");
            hand::touch("10.1.2.3");  // of its panel
            hand::touch("Modify");
            EXPECT_FALSE(hand::sees("10.0.0.20")) << "a mainframe is no panel";
            electronics::frontPanel().turn(electronics::Address{0x5C00}, -1);  // the list goes on to the mainframe
            look();
            hand::touch("10.0.0.131");
            hand::touch(answer);
        };
        change("Cancel");
        EXPECT_EQ(devicesOf("Show"), DEVICES);
        change("OK");
        std::string changed(DEVICES);
        changed.replace(changed.find("10.1.2.3"), 8, "10.0.0.131");
        EXPECT_EQ(devicesOf("Show"), changed) << "all else stays, to the byte";

        hand::touch("Edit\nDevices");
        board::stick("");
        hand::touch("OK");
        EXPECT_TRUE(hand::sees("Failed to write to \"devices.ini\"")) << hand::screen();
        hand::touch("OK");
        EXPECT_EQ(devicesOf("Show"), changed);
        hand::touch("Edit\nDevices");
        EXPECT_TRUE(hand::sees("Failed to open \"devices.ini\"")) << hand::screen();
        hand::touch("OK");
    });
}

TEST(DeviceAddresses, AreThoseThatFollowTheSection)
{
    struct Case {
        const char *text, *found;
    };
    const Case cases[]{
        {"", ""},
        {"MF1 = \"10.0.0.1\"\n", ""},
        {"[Devices]", ""},
        {"[Devices]\nMF1 = \"10.0.0.1\"", "MF1 10.0.0.1 "},
        {"[Devices]\r\nMF1=\"10.0.0.1\"\r\nCP12  =  \"1.2.3.4\" ; left\r\n\r\nCP3 = \"1.2.3.4\"\r\n",
         "MF1 10.0.0.1 CP12 1.2.3.4 "},
        {"[Devices]\nMF1 = 10.0.0.1\nCP1 = \"1.2.3.4\"\n", ""},
        {"[Devices]\nMF1 = \" 10.0.0.1\"\n", ""},
        {"[Devices]\nMF1 = \"studio\"\n", ""},
        {"[Devices]\nMF1 = \"10.0.0.1\nCP1 = \"1.2.3.4\"\n", ""},  // no end
        {"[Devices]\nMF1 = \"100.200.100.2000\"\n", ""},
    };
    for (const auto& [text, found] : cases) {
        std::string devices;
        for (const DeviceEntry& each : devicesIn(text)) {
            devices += each.kind + std::to_string(each.number) + ' ' + each.address + ' ';
            EXPECT_EQ(std::string(text).substr(each.place, each.address.size()), each.address);
        }
        EXPECT_EQ(devices, found) << text;
    }
    std::string many = "[Devices]\n";
    for (int number = 1; number <= 30; ++number)
        many += "CP" + std::to_string(number) + "=\"1.2.3.4\"\n";
    EXPECT_EQ(devicesIn(many).size(), 20u);
}

TEST_F(Applications, SettingsOfTheInstallationTakeTheSameWay)
{
    operate([&](peer::Mainframe& mainframe) {
        plug(true);
        open(MID_INSTALL_MISC);
        EXPECT_FALSE(hand::canTouch("Load"));
        hand::touch("Save");
        open(MID_INSTALL_GPI);
        hand::touch("Modify");
        hand::touch("falling");
        hand::touch("OK");
        EXPECT_TRUE(hand::sees("falling"));
        open(MID_INSTALL_MISC);
        hand::touch("Load");
        open(MID_INSTALL_GPI);
        EXPECT_FALSE(hand::sees("falling"));

        std::ofstream(stick + "/envir/environ.ini") << "[SYSTEM]\r\nDeviceName = \"Studio\"\r\n";
        open(MID_INSTALL_MISC);
        hand::touch("Load");
        taskDelay(200);
        bool isWorking = false;
        mainframe.after(1, [&] { isWorking = true; });
        taskDelay(2);
        EXPECT_TRUE(isWorking) << "after a file that it doesn't understand";
    });
}

TEST_F(Applications, SettingsOfTheInstallationThatDontFitAreStoredOnceMore)
{
    operate([&](peer::Mainframe& mainframe) {
        const std::string file = stick + "/envir/environ.ini";
        plug(true);
        std::filesystem::create_directories(file);  // nothing can be written there
        const auto save = [] {
            open(MID_INSTALL_MISC);
            hand::touch("Save");
            hand::touch("OK");
            EXPECT_TRUE(hand::waitFor("Store failed")) << hand::screen();
        };
        save();
        hand::touch("Cancel");
        EXPECT_EQ(title(), "Install - Misc");
        save();
        std::filesystem::remove(file);
        mainframe.takeCommands();
        hand::touch("retry");
        taskDelay(100);
        EXPECT_TRUE(std::filesystem::is_regular_file(file)) << mainframe.takeCommands();
    });
}

// The operator takes the stick along.
TEST_F(Applications, PersonalSettingsTooAndTheirFailureIsTold)
{
    operate([&](peer::Mainframe&) {
        const std::string file = stick + "/personal/CPPersonal.ini";
        plug(true);
        open(MID_PERSONAL);
        hand::touch("Save");
        EXPECT_TRUE(std::filesystem::is_regular_file(file));
        std::filesystem::remove(file);
        std::filesystem::create_directory(file);  // nothing can be written there
        hand::touch("Save");
        hand::touch("OK");
        EXPECT_TRUE(hand::sees("Failed to write to \"CPPersonal.ini\"")) << hand::screen();
        hand::touch("OK");
        EXPECT_TRUE(hand::canTouch("Save"));
    });
}
