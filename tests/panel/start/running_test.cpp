// The panel and its mainframe: they find each other on any LAN, lose each other and come together again, and what the
// operator wants is shown only when the mainframe has answered.

#include "com/core/database.h"
#include "com/core/panel.h"
#include "com/core/tasks.h"
#include "com/core/text.h"
#include "com/memory/memory.h"
#include "com/messages/command.h"
#include "com/model/crossbar.h"
#include "com/model/wipe.h"
#include "com/network/attach.h"
#include "com/network/device_table.h"
#include "com/settings/application_settings.h"
#include "com/system/system.h"
#include "panel/settings/environment.h"
#include "tests/panel/running_panel.h"
#include "tests/setting.h"
#include "tests/ticks.h"

#include <fstream>
#include <random>

namespace {

constexpr TCmdDestObj CROSSBAR{CD_ME1, 1};

CCrossbar& crossbar()
{
    CCrossbar* const found = CDataBase::GetInstance()->GetEntry(CROSSBAR);
    return *found;
}

void command(auto value)
{
    const ModelLock model;
    CCommandSender().Send(TO_MAINFRAME, AC_SET_ABSOLUTE, CROSSBAR, CCrossbar::SetProgram, value);
}

TEST_F(RunningPanel, ShowsWhatTheMainframeAnswers)
{
    live([&](peer::Mainframe& mainframe) {
        EXPECT_EQ(mainframe.takeCommands(), "");
        mainframe.answerTicks = 10;
        command(TVideoInputNumber(5));
        taskDelay(8);
        EXPECT_EQ(crossbar().value(CCrossbar::SetProgram), 0) << "the mainframe hasn't answered yet";
        taskDelay(8);
        EXPECT_EQ(crossbar().value(CCrossbar::SetProgram), 5);
        EXPECT_EQ(mainframe.takeCommands(), "set CRSBAR_1 1 = 5\n");

        mainframe.set(CROSSBAR, CCrossbar::SetPreset, TVideoInputNumber(7));
        taskDelay(8);
        EXPECT_EQ(crossbar().value(CCrossbar::SetPreset), 7) << "another panel has done it";
    });
}

TEST_F(RunningPanel, TakesTheMainframesStateWhenItAttaches)
{
    start([&](peer::Mainframe& mainframe) {
        mainframe.set(CROSSBAR, CCrossbar::SetProgram, TVideoInputNumber(9));
        ASSERT_TRUE(mainframe.waitForPanel(2000));
        EXPECT_EQ(crossbar().value(CCrossbar::SetProgram), 9);
    });
}

// The mainframe may tell the panel something as soon as it has taken it, and need not write it into a file.
TEST_F(RunningPanel, HearsWhatOthersDoWhileItAttaches)
{
    setup.type = 0x84;
    start([&](peer::Mainframe& mainframe) {
        constexpr TCmdDestObj MEMORY{CD_ME1, CMemo::INSTANCE}, WIPE{CD_ME1, FIRST_WIPE};
        constexpr u16 PATTERN_OF_THIS_KIND = 301;
        constexpr u8 REGISTER = 5;
        ASSERT_TRUE(waitFor(2000, [&] { return mainframe.connects > 0; }));
        mainframe.tellPanel(mainframe.panelAddresses().front(), MEMORY, CMemo::Dir,
                            std::array<u8, 10>{REGISTER, SNAPSHOT});
        ASSERT_TRUE(waitFor(2000, [&] { return console.find("reglst.bin") != std::string::npos; }));
        mainframe.set(CROSSBAR, CCrossbar::SetProgram, TVideoInputNumber(4));
        mainframe.set(CROSSBAR, CCrossbar::SetProgram, TVideoInputNumber(5));
        mainframe.set(WIPE, CWipe::PatternNo, PATTERN_OF_THIS_KIND);
        ASSERT_TRUE(mainframe.waitForPanel(2000));
        EXPECT_EQ(crossbar().value(CCrossbar::SetProgram), 5);
        EXPECT_EQ(CDataBase::GetInstance()->GetEntryVideoObject(WIPE)->value(CWipe::PatternNo), PATTERN_OF_THIS_KIND);
        EXPECT_EQ(registersOf(MEMORY)[REGISTER].registerType, SNAPSHOT);
    });
}

TEST_F(RunningPanel, TakesALateAnswerOfItsMainframe)
{
    start([&](peer::Mainframe& mainframe) {
        ASSERT_TRUE(waitFor(100, [] { return CDeviceTable::GetInstance()->DeviceExists(net::inet_addr("10.1.2.9")); }));
        mainframe.answerTicks = 130;  // first that the panel is there, then that it wants to be taken
        ASSERT_TRUE(waitFor(1000, [&] { return mainframe.connects > 0; }));
        mainframe.answerTicks = 0;
        EXPECT_TRUE(mainframe.waitForPanel(2000));
        EXPECT_EQ(mainframe.connects, 1);
    });
}

// It carries out all that it was ever asked, one after the other.
TEST_F(RunningPanel, StartsHoweverLongItsMainframeNeedsForEachMessage)
{
    start([&](peer::Mainframe& mainframe) {
        mainframe.answerTicks = 250;
        EXPECT_TRUE(mainframe.waitForPanel(200 * 60)) << console;
    });
}

// The files of the one before are gone then.
TEST_F(RunningPanel, StartsWhileAnotherApplicationIsLoaded)
{
    start([&](peer::Mainframe& mainframe) {
        ASSERT_TRUE(waitFor(2000, [&] { return console.find("get buffered File") != std::string::npos; }));
        mainframe.set({CD_APPLICATION, 0}, CAppSettings::ApplicationName, std::to_array<char>({4, 'S', 'H', 'O', 'W'}));
        EXPECT_TRUE(mainframe.waitForPanel(200 * 60)) << console;
        EXPECT_NE(console.find("/appli/SHOW/state.bin"), std::string::npos) << console;
    });
}

TEST_F(RunningPanel, AsksToBeTakenOnceHoweverLateItsFilesCome)
{
    start([&](peer::Mainframe& mainframe) {
        constexpr const char* STATE = "/appli/NEWS/state.bin";
        mainframe.files[STATE] = "not ready";
        EXPECT_FALSE(mainframe.waitForPanel(200 * 15));
        mainframe.files.erase(STATE);
        EXPECT_TRUE(mainframe.waitForPanel(200 * 10)) << console;
        EXPECT_EQ(mainframe.connects, 1);
    });
}

// It answers no questions then. Here the files come late, and the mainframe hears none of the panel's signs of life.
TEST_F(RunningPanel, StartsAlsoWhenTheMainframeHasForgottenIt)
{
    constexpr u16 FILE_PORT = 69;
    bool isForgotten = false;
    lan.loses = [&](const sockaddr_in& from, const sockaddr_in& to) {
        const u16 port = ntohs(to.sin_port);
        return !isForgotten && (port == FILE_PORT || (port == PING_PORT && from.sin_port == to.sin_port));
    };
    start([&](peer::Mainframe& mainframe) {
        ASSERT_TRUE(waitFor(2000, [&] { return !mainframe.panelAddresses().empty(); }));
        ASSERT_TRUE(waitFor(2000, [&] { return mainframe.panelAddresses().empty(); }));
        storeText(mainframe.unit(CAppSettings::ADDRESS).record<TAppSet>().name, "SHOW");
        isForgotten = true;
        EXPECT_TRUE(mainframe.waitForPanel(200 * 60)) << console;
    });
}

// What the panel fetches depends on the mainframe's kind, which an answer to a ping doesn't tell.
TEST_F(RunningPanel, AsksAMainframeForItsKindWhenItAnswersLate)
{
    setup.type = 0x81;
    live([&](peer::Mainframe& mainframe) {
        mainframe.plug(false);
        ASSERT_TRUE(waitFor(2000, [] { return operationPhase != OP_NORMAL; }));
        takeConsole();
        Neighbour(2, "10.1.2.11").say(AC_EVENT, {CD_SYSTEM, 1}, CSystem::VQPing, u16{9}, u32(mainframe.address), u8{0});
        taskDelay(10);
        mainframe.plug(true);
        ASSERT_TRUE(waitFor(4000, [] { return operationPhase == OP_NORMAL; }));
        EXPECT_NE(console.find("/rr_meta.bin"), std::string::npos) << console;
    });
}

TEST_F(RunningPanel, LooksForItsMainframeWhenTheNetworkIsGone)
{
    live([&](peer::Mainframe&) {
        net::lanSimulate({.unreachable = {"10.1.2.9"}});
        EXPECT_TRUE(waitFor(2000, [] { return operationPhase != OP_NORMAL; }));
        net::lanSimulate({});
        EXPECT_TRUE(waitFor(4000, [] { return operationPhase == OP_NORMAL; }));
    });
}

struct Display : PanelPort {
    void showProgress(const char* text) override { shown += std::string(text) + "|"; }
    std::string shown;
};

TEST_F(RunningPanel, FollowsItsMainframe)
{
    start([&](peer::Mainframe& mainframe) {
        Display display;
        thePanel = &display;
        const auto isNormal = [] { return operationPhase == OP_NORMAL; };
        mainframe.acceptsPanels = false;
        taskDelay(1000);
        EXPECT_GE(mainframe.connects, 2) << "asks again";
        EXPECT_FALSE(CInitPhase::GetInstance()->IsSystemRunning());
        EXPECT_TRUE(display.shown.starts_with(" No Connection  |ConnectMainframe| No Connection  |")) << display.shown;
        display.shown.clear();
        mainframe.acceptsPanels = true;
        ASSERT_TRUE(waitFor(2000, isNormal));
        EXPECT_TRUE(display.shown.ends_with("ConnectMainframe|Load Systemfiles|Finish InitPhase|System running..|"))
            << display.shown;
        EXPECT_EQ(CIPAddress::GetInstance()->PanelMulticastAddress(), net::inet_addr("239.1.2.9"));
        EXPECT_EQ(sysErrorBitsGet() & 0xF, 0u);

        // Six pings without an answer, and the panel looks for it again.
        mainframe.plug(false);
        EXPECT_FALSE(waitFor(900, [&] { return !isNormal(); }));
        EXPECT_TRUE(waitFor(900, [&] { return !isNormal(); }));
        taskDelay(400);
        EXPECT_EQ(sysErrorBitsGet() & 0xF, 0x5u);
        mainframe.plug(true);
        EXPECT_TRUE(waitFor(4000, isNormal));
        EXPECT_EQ(sysErrorBitsGet() & 0xF, 0u);

        // One that was switched off and on knows nothing of its panels, and tells them to begin anew.
        mainframe.restart();
        EXPECT_TRUE(waitFor(100, [&] { return !isNormal(); }));
        EXPECT_TRUE(waitFor(2000, isNormal));
        thePanel = new PanelPort;
    });
}

TEST_F(RunningPanel, WorksWithTheMainframeItDials)
{
    live([&](peer::Mainframe& former) {
        peer::Mainframe::Setup place = setup;
        place.host = 2;
        place.address = "10.1.2.10";
        peer::Mainframe other(place);
        other.set(CROSSBAR, CCrossbar::SetProgram, TVideoInputNumber(6));
        taskDelay(20);
        shellCall("SConnMF 10, 1, 2, 10");
        ASSERT_TRUE(other.waitForPanel(2000));
        EXPECT_EQ(contents("/flash/mymf.txt"), place.address);
        EXPECT_EQ(crossbar().value(CCrossbar::SetProgram), 6);

        former.takeCommands();
        former.set(CROSSBAR, CCrossbar::SetProgram, TVideoInputNumber(3));
        taskDelay(8);
        EXPECT_EQ(crossbar().value(CCrossbar::SetProgram), 6) << "that is another switcher's";
        command(TVideoInputNumber(5));
        taskDelay(8);
        EXPECT_EQ(crossbar().value(CCrossbar::SetProgram), 5);
        EXPECT_EQ(other.takeCommands(), "set CRSBAR_1 1 = 5\n");
        EXPECT_EQ(former.takeCommands(), "");

        // A side panel sends it back.
        Neighbour(3, "10.1.2.11")
            .say(AC_SET_ABSOLUTE, {CD_SYSTEM, 1}, CSystem::DialMF, u32(net::inet_addr("10.1.2.9")));
        taskDelay(8);
        EXPECT_EQ(operationPhase, OP_INIT);
        EXPECT_TRUE(waitFor(2000, [] { return operationPhase == OP_NORMAL; }));
        EXPECT_EQ(crossbar().value(CCrossbar::SetProgram), 3);
    });
}

// Simulcast: the operator works on the second mainframe alone, and the panel still belongs to the first.
TEST_F(RunningPanel, ComesBackWhileItCommandsTheSecondMainframe)
{
    live([&](peer::Mainframe& mainframe) {
        constexpr TCmdDestObj ENVIRONMENT{CD_PANEL, 3};
        constexpr u8 ONLY_SECOND = 2, ITS_LAST_OCTET = 10;
        peer::Mainframe::Setup place = setup;
        place.host = 2;
        place.address = "10.1.2.10";
        const peer::Mainframe second(place);
        const auto set = [&](u8 kw, u8 value) {
            const ModelLock model;
            CCommandSender().Send(TO_SELF, AC_SET_ABSOLUTE, ENVIRONMENT, kw, value);
        };
        set(CMpCpEnvironment::SimulcastAddress, ITS_LAST_OCTET);
        set(CMpCpEnvironment::SimulcastMode, ONLY_SECOND);
        mainframe.restart();
        ASSERT_TRUE(waitFor(100, [] { return operationPhase != OP_NORMAL; }));
        command(TVideoInputNumber(5));
        ASSERT_TRUE(mainframe.waitForPanel(4000));
        EXPECT_EQ(mainframe.takeCommands(), "") << "that was meant for the second one";
    });
}

// Panels announce themselves and look for devices where all mainframes hear it.
TEST_F(RunningPanel, IsLeftAloneByOtherMainframes)
{
    live([&](peer::Mainframe& mainframe) {
        peer::Mainframe::Setup neighbour = setup;
        neighbour.host = 2;
        neighbour.address = "10.1.2.8";
        peer::Mainframe other(neighbour);
        constexpr int TICKS_PER_MINUTE = 200 * 60;
        EXPECT_FALSE(waitFor(10 * TICKS_PER_MINUTE, [] { return operationPhase != OP_NORMAL; })) << console;
        EXPECT_EQ(mainframe.connects, 1);
        EXPECT_EQ(other.connects, 0);
        EXPECT_EQ(other.takeCommands(), "");
    });
}

// The shortest interval gives one ping a tick, however fast the answers come.
TEST_F(RunningPanel, PingsAtTheIntervalThatIsSet)
{
    constexpr int MOST_PINGS_A_SECOND[][2] = {{5, 200}, {10, 1}, {0, 0}};
    live([&](peer::Mainframe&) {
        for (const auto& [tenthsOfASecond, most] : MOST_PINGS_A_SECOND) {
            CDeviceTable::GetInstance()->SetPingInterval(tenthsOfASecond);
            const auto pings = [&] {
                int sent = -1;
                takeConsole();
                shellCall("DevtabShow 10");
                const auto line = console.find(" 10.1.2.9 ");
                std::sscanf(console.c_str() + std::min(line, console.size()), "%*s %d", &sent);
                return sent;
            };
            taskDelay(200);
            const int before = pings();
            taskDelay(200);
            const int sent = pings() - before;
            EXPECT_TRUE(before >= 0 && sent <= most && sent >= most / 3) << sent << " of " << most;
        }
    });
}

TEST_F(RunningPanel, LeavesAMainframeThatFailsWhileItLoads)
{
    start([&](peer::Mainframe& failing) {
        ASSERT_TRUE(waitFor(2000, [&] { return console.find("get File") != std::string::npos; }));
        failing.plug(false);
        peer::Mainframe::Setup place = setup;
        place.host = 2;
        place.address = "10.1.2.10";
        const peer::Mainframe other(place);
        taskDelay(20);
        shellCall("SConnMF 10, 1, 2, 10");
        EXPECT_TRUE(other.waitForPanel(200 * 15));
    });
}

TEST_F(RunningPanel, WorksOnAtTheAddressThatItIsGiven)
{
    constexpr const char* NEXT = "10.1.2.30";
    live([&](peer::Mainframe& mainframe) {
        EXPECT_EQ(sysIPAddressSet(NEXT, 0), OK);
        taskDelay(200 * 10);
        EXPECT_EQ(operationPhase, OP_NORMAL);
        EXPECT_EQ(sysErrorBitsGet() & 0xF, 0u) << "it is no stranger to itself";
        EXPECT_EQ(CDeviceTable::GetInstance()->GetMyIpAddr(), net::inet_addr(NEXT));
        EXPECT_EQ(mainframe.panelAddresses(), std::vector{net::inet_addr(NEXT)});
        command(TVideoInputNumber(5));
        taskDelay(8);
        EXPECT_EQ(crossbar().value(CCrossbar::SetProgram), 5);
    });
}

TEST_F(RunningPanel, LeavesTheLanToWhoHasItsAddress)
{
    start([&](peer::Mainframe& mainframe) {
        const Neighbour twin(2, "10.1.2.77");
        ASSERT_TRUE(waitFor(100, [] { return operationPhase == OP_I_TRY; }));
        twin.say(AC_SET_ABSOLUTE, {CD_SYSTEM, 1}, CSystem::IAm, std::array<u8, 6>{2, 0, 0, 0, 9, 9},
                 u32(net::inet_addr(ADDRESS)), u8{0x10}, std::string_view("Twin"), std::array<u8, 9>{});
        taskDelay(2000);
        EXPECT_EQ(sysErrorBitsGet() & 2, 2u);
        EXPECT_NE(contents("/ramdisk/error.log").find("Address conflict. LAN Interface disabled!\n"),
                  std::string::npos);
        EXPECT_EQ(operationPhase, OP_INIT);
        EXPECT_EQ(mainframe.connects, 0);
    });
}

// Each device that is switched on asks who is there, at any moment of the panel's attachment. What the panel answers
// then must not stay: it looks after its mainframe, its lamp goes out, and others read whom it works with.
TEST_F(RunningPanel, FindsAndLosesItsMainframeWhoeverElseIsSwitchedOn)
{
    constexpr int ROUNDS = 30;
    const u32 address = net::inet_addr(setup.address);
    const auto isConnected = [=] {
        const auto own = CDeviceTable::GetInstance()->GetDeviceInfo(net::inet_addr(ADDRESS));
        return operationPhase == OP_NORMAL && (sysErrorBitsGet() & 0xF) == 0 && own && own->connectedAddr == address;
    };
    std::mt19937 chance(1);
    const auto within = [&](int ticks) { return static_cast<int>(chance() % static_cast<unsigned>(ticks)); };
    start([&](peer::Mainframe& mainframe) {
        const Neighbour others[] = {{2, "10.1.2.4"}, {3, "10.1.2.5"}, {4, "10.1.2.6"}};
        for (int round = 0; round < ROUNDS && !HasFailure(); ++round) {
            SCOPED_TRACE("round " + std::to_string(round));
            mainframe.plug(true);
            if (within(2) != 0)
                mainframe.restart();
            const u32 on = tickGet();
            for (const Neighbour& other : others) {
                taskDelay(within(SECOND));
                const u32 itsAddress = net::inet_addr("10.1.2.4") + htonl(static_cast<u32>(&other - others));
                other.say(AC_SET_ABSOLUTE, {CD_SYSTEM, 1}, CSystem::ITry, std::array<u8, 6>{2, 0, 0, 0, 1, 1},
                          itsAddress, u8{0x10}, std::string_view("Panel"));
            }
            taskDelay(10 * SECOND - static_cast<int>(tickGet() - on));
            EXPECT_TRUE(isConnected()) << "phase " << operationPhase << ", errors " << sysErrorBitsGet();
            mainframe.plug(false);
            taskDelay(within(10 * SECOND));
            if (within(2) != 0) {
                EXPECT_TRUE(waitFor(10 * SECOND, [] { return operationPhase != OP_NORMAL; })) << "it is gone";
            }
        }
    });
}

// With SEED=n only this one. The same seed gives the same run, to the tick.
TEST_F(RunningPanel, ReachesNormalOperationOnAnyLan)
{
    lan.mostDelayTicks = 3;
    lan.lostOf1000 = 100;
    lan.doubledOf1000 = lan.swappedOf1000 = 50;
    std::unique_ptr<peer::Mainframe> another;  // heard while the panel's own may not be
    beforeStart = [&] {
        peer::Mainframe::Setup place = setup;
        place.host = 2;
        place.address = "10.1.2.10";
        another = std::make_unique<peer::Mainframe>(place);
    };
    for (const unsigned seed : seedsOf(10)) {
        SCOPED_TRACE("SEED=" + std::to_string(seed) + " repeats it");
        lan.seed = static_cast<u32>(seed);
        setup.type = seed % 2 == 0 ? 0x00 : 0x81;  // with a recorder there are more files
        std::string traces[2];
        for (std::string& trace : traces) {
            const std::string traceFile = folder + ".trace";
            std::filesystem::remove_all(folder);
            std::filesystem::create_directory(folder);
            start([&](peer::Mainframe& mainframe) {
                mainframe.files["/fr_meta1.bin"] = "";  // there is none, and that holds nothing up
                EXPECT_TRUE(waitFor(200 * 600, [] { return operationPhase == OP_NORMAL; })) << console;
                another.reset();
                std::FILE* const file = std::fopen(traceFile.c_str(), "w");
                std::fprintf(file, "%u\n%s", tickGet(), console.c_str());
                std::fclose(file);
            });
            std::ifstream file(traceFile);
            trace.assign(std::istreambuf_iterator<char>(file), {});
            std::filesystem::remove(traceFile);
        }
        EXPECT_EQ(traces[0], traces[1]);
        if (HasFailure())
            return;
    }
}

}  // namespace
