// Devices on serial ports, through the link to the remote services.

#include "com/core/event_manager.h"
#include "com/core/scheduler.h"
#include "com/core/tasks.h"
#include "com/core/text.h"
#include "com/memory/memory.h"
#include "com/messages/command.h"
#include "com/messages/warning_dialog.h"
#include "com/model/crossbar.h"
#include "com/model/input.h"
#include "com/network/addresses.h"
#include "com/remote/aux_panel.h"
#include "com/remote/feedback_service.h"
#include "com/remote/monitor_displays.h"
#include "com/remote/serial_port.h"
#include "com/tally/tally.h"
#include "tests/com/model/model_test.h"
#include "tests/com/remote/remote_services.h"

#include <algorithm>

namespace {

constexpr TCmdDestObj PANEL_1{CD_AUX_PANEL, 33}, PANEL_2{CD_AUX_PANEL, 34}, PORT_2{CD_SERIAL_PORT, 0x22};

std::vector<u8> typeMessage(std::string_view name)
{
    std::vector<u8> data{0, 0, static_cast<u8>(name.size())};
    data.insert(data.end(), name.begin(), name.end());
    return data;
}

class SessionTest : public ModelTest {
protected:
    void runSessions(const std::function<void(RemoteServices&)>& body)
    {
        run([&] {
            createSemaphores();
            createAllObjects();
            {
                RemoteServices services;
                body(services);
            }
            CExtFeedbackBase::DeleteInstances();
            CTickScheduler::DeleteInstance();
            CDataBase::DeleteInstance();
            CEventManager::DeleteInstance();
            CHAPconv::DeleteInstance();
        });
    }

    static void configure(TCmdDestObj device, u8 port, const char* type = "acp1")
    {
        send(device, CAuxCp::Type, SET, typeMessage(type));
        send(device, CAuxCp::Port, SET, {port});
    }
    // The menu sends the answer, and between its two halves what the operator has asked for.
    static void confirm(const std::function<void()>& again)
    {
        CVideoObjectMsg isAnswer;
        isAnswer.kw = CWarningTarget::WarningDialogOn;
        isAnswer.argumentClass = AC_EVENT;
        isAnswer.bfd.actuate = true;
        for (const u8 on : {1, 0}) {
            isAnswer.data = {&on, 1};
            CWarningTarget::GetInstance()->ParseMessage(isAnswer);
            if (on != 0)
                again();
        }
    }
    static bool isActive(TCmdDestObj device) { return get<CAuxCp>(device).SessionIsReady(); }

    static void wait(int ticks)  // and does what the panel does each tick
    {
        for (int i = 0; i < ticks; ++i) {
            taskDelay(1);
            const ModelLock model;
            CTickScheduler::GetInstance()->Execute(0, 0, 0);
        }
    }
};

}  // namespace

TEST_F(SessionTest, TheLinkOpensWhenTheRemoteServicesAskForIt)
{
    runSessions([](RemoteServices& services) {
        CAuxCp& device = get<CAuxCp>(PANEL_1);
        CHAPconv& link = *CHAPconv::GetInstance();
        EXPECT_FALSE(link.GetPortProtocols(device, 1));
        EXPECT_FALSE(link.SendMessage(1, {}));
        EXPECT_TRUE(services.received().empty());

        services.askForService();
        const auto granted = services.received();
        ASSERT_EQ(granted.size(), 1u);
        EXPECT_EQ(granted[0].header.code, 6);
        EXPECT_EQ(std::string(granted[0].parameters.begin(), granted[0].parameters.end()),
                  std::string("VQ70 RSE\0VQ70Host\0", 18));
        EXPECT_TRUE(link.GetPortProtocols(device, 1));
        const std::vector<u8> most(CHAPconv::MOST_DATA), tooMany(CHAPconv::MOST_DATA + 1);
        EXPECT_TRUE(link.SendMessage(1, most));
        EXPECT_FALSE(link.SendMessage(1, tooMany));
    });
}

TEST_F(SessionTest, ADeviceStartsWithTheRemoteServicesAndItsKeysAndLampsWork)
{
    runSessions([this](RemoteServices& services) {
        configure(PANEL_1, 2);
        get<CAuxCp>(PANEL_1).record<TAuxPanel>().enabled = 1;
        send(PANEL_1, CAuxCp::DelegationFunct, SET, {0, TO_BUS, CD_PP, 1, CCrossbar::SetProgram});
        send(PANEL_1, CAuxCp::DelegationFunct, SET, {1, TO_PAGE_1});  // without a bus, since it needs none
        EXPECT_EQ(get<CAuxCp>(PANEL_1).record<TAuxPanelApplication>().delegations[1].function, TO_PAGE_1);
        send(PANEL_1, CAuxCp::Assign, SET, {4, 5});
        EXPECT_FALSE(isActive(PANEL_1));
        services.start();
        services.serve();
        ASSERT_TRUE(isActive(PANEL_1));
        const u8 session = 1;
        services.send({.session = session, .type = 64}, {2, 24, 4, 24});
        services.serve();

        // The mainframe says that input 5 is on the bus: its key lights, and no other.
        send({CD_PP, 1}, CCrossbar::SetProgram, AC_ANSWER, {5, 0, 0, 0});
        wait(5);
        std::vector<u8> lamps;
        for (const HapMessage& message : services.serve())
            if (message.parameters[0] == 3 && message.parameters[1] == 0)
                lamps = message.parameters;
        ASSERT_EQ(lamps.size(), 102u);
        EXPECT_EQ(std::ranges::count(lamps, 1), 2) << "two keys have the input";  // key 5 by default, and key 4 now
        EXPECT_EQ(lamps[2 + 4], 1);

        for (const std::vector<u8>& said : {std::vector<u8>{3, 1, 0, 1, 0, 0}, {2, 24, 4, 24}, {3, 1, 0, 1, 0, 0}})
            services.send({.session = session, .type = 64}, said);
        EXPECT_EQ(get<CAuxCp>(PANEL_1).record<TAuxPanel>().page, 1) << "the key that chooses it is still held";

        const auto status = CRseSession::GetCurrentProtocol(2);
        ASSERT_TRUE(status);
        EXPECT_TRUE(status->isActive);
        EXPECT_EQ(status->protocol, "acp1");
        send(PORT_2, CSerPort::Kill, SET, {0});
        services.serve();
        EXPECT_FALSE(isActive(PANEL_1));
        EXPECT_EQ(get<CAuxCp>(PANEL_1).value(CAuxCp::Port), 0);
    });
}

// Also when the mainframe refuses a recall, the lamp shows the register that is there.
TEST_F(SessionTest, AnAuxPanelShowsTheRegisterThatIsThereAndAnotherPanelGetsAllLamps)
{
    runSessions([this](RemoteServices& services) {
        constexpr TCmdDestObj MEMORY{CD_PP, 14};
        configure(PANEL_1, 2);
        get<CAuxCp>(PANEL_1).record<TAuxPanel>().enabled = 1;
        send(PANEL_1, CAuxCp::DelegationFunct, SET, {0, TO_MEMORY, MEMORY.cd, MEMORY.co, 1});
        services.start();
        services.serve();
        const auto say = [&](const std::vector<u8>& data) {
            services.send({.session = 1, .type = 64}, data);
            return services.serve();
        };
        say({2, 24, 4, 24});
        send(MEMORY, CMemo::Select, AC_ANSWER, {0, 7});
        wait(5);
        send(MEMORY, CMemo::Operation, AC_ANSWER, {CMemo::STOP});
        wait(5);
        services.serve();
        std::vector<u8> keys{3, 0};
        keys.resize(2 + 24);
        keys[2 + 9] = 1;
        EXPECT_TRUE(say(keys).empty()) << "no lamp changes by the press";

        const auto lamps = say({2, 16, 4, 16});
        ASSERT_EQ(lamps.size(), 2u);
        EXPECT_EQ(lamps[1].parameters[2 + 7], 1);
    });
}

TEST_F(SessionTest, OneSessionStartsAfterTheOtherAndTwoShareAPort)
{
    runSessions([](RemoteServices& services) {
        configure(PANEL_1, 2);
        configure(PANEL_2, 2);
        services.start();
        EXPECT_EQ(std::ranges::count(services.received(), RemoteServices::SESSION,
                                     [](const HapMessage& message) { return message.header.code; }),
                  1);
    });
    runSessions([](RemoteServices& services) {
        configure(PANEL_1, 2);
        configure(PANEL_2, 2);
        services.start();
        services.serve();
        EXPECT_TRUE(isActive(PANEL_1));
        EXPECT_TRUE(isActive(PANEL_2));

        // New settings start a session anew.
        configure(PANEL_1, 1, "acp2");
        services.serve();
        EXPECT_TRUE(isActive(PANEL_1));
        EXPECT_EQ(CRseSession::GetCurrentProtocol(1)->protocol, "acp2");
    });
}

// Two aux panels share the port that the displays are to get: each answer gives up one of them. Until the last one
// the displays stay where they are.
TEST_F(SessionTest, AnOperatorIsAskedBeforeADeviceLosesItsPort)
{
    runSessions([](RemoteServices& services) {
        constexpr TCmdDestObj DISPLAYS{CD_UMD, 33};
        const CUmd& displays = get<CUmd>(DISPLAYS);
        configure(PANEL_1, 2);
        configure(PANEL_2, 2);
        services.start();
        services.serve();
        const auto choosePort = [&](u8 port = 2) {
            send(DISPLAYS, CUmd::Port, SET, {port});
            services.serve();
        };
        choosePort();
        EXPECT_TRUE(isActive(PANEL_1) && isActive(PANEL_2));
        EXPECT_EQ(displays.value(CUmd::Port), 0);
        choosePort(1);
        choosePort();
        EXPECT_TRUE(isActive(PANEL_1) && isActive(PANEL_2) && displays.SessionIsReady());
        EXPECT_EQ(displays.value(CUmd::Port), 1);
        confirm([&] { choosePort(); });
        EXPECT_TRUE(!isActive(PANEL_1) && isActive(PANEL_2) && displays.SessionIsReady());
        EXPECT_EQ(displays.value(CUmd::Port), 1);
        confirm([&] { choosePort(); });
        EXPECT_FALSE(isActive(PANEL_2));
        EXPECT_EQ(get<CAuxCp>(PANEL_2).value(CAuxCp::Port), 0);
        EXPECT_TRUE(displays.SessionIsReady());
        EXPECT_EQ(displays.value(CUmd::Port), 2);
    });
}

// Who chooses a port in the first seconds after the start is asked as well.
TEST_F(SessionTest, AnOperatorIsAskedBeforeTheServicesAreThere)
{
    runSessions([](RemoteServices& services) {
        constexpr TCmdDestObj DISPLAYS{CD_UMD, 33};
        const auto choosePort = [] { send(PANEL_1, CAuxCp::Port, SET, {2}); };
        send(DISPLAYS, CUmd::Port, SET, {2});
        configure(PANEL_1, 0);
        choosePort();
        EXPECT_EQ(get<CAuxCp>(PANEL_1).value(CAuxCp::Port), 0) << "until he has answered";
        confirm(choosePort);
        services.start();
        services.serve();
        EXPECT_TRUE(isActive(PANEL_1));
        EXPECT_FALSE(get<CUmd>(DISPLAYS).SessionIsReady());
    });
}

TEST_F(SessionTest, ASilentEnvironmentLeavesNothingBehind)
{
    runSessions([](RemoteServices& services) {
        constexpr int PATIENCE = 1500 + 320 + 1;
        services.start();
        services.received();
        for (int i = 0; i < 60; ++i) {
            configure(PANEL_1, 2);
            wait(PATIENCE);  // the request before the new settings fails, and then they are tried
            EXPECT_FALSE(isActive(PANEL_1));
            services.received();
        }
        wait(PATIENCE);
        services.received();
        configure(PANEL_1, 2);
        services.serve();
        EXPECT_TRUE(isActive(PANEL_1)) << "after 60 starts without an answer there is still a number for a session";
    });
}

// On a machine that stands still for seconds, the answer comes too late.
TEST_F(SessionTest, ADeviceOfThePanelsSettingsIsStartedUntilItHasAnAnswer)
{
    runSessions([](RemoteServices& services) {
        auto& settings = get<CAuxCp>(PANEL_1).record<TAuxPanelEnvironment>();
        storeText(settings.protocol, "acp1");
        settings.port = 2;
        services.start();
        services.received();
        wait(2000);
        services.serve();
        EXPECT_TRUE(isActive(PANEL_1));
    });
}

// While others start without an answer as well, the operator gives its port to the displays.
TEST_F(SessionTest, ADeviceThatIsStartedAgainTakesNoPort)
{
    runSessions([](RemoteServices& services) {
        constexpr TCmdDestObj DISPLAYS{CD_UMD, 33};
        for (const u8 port : {2, 1}) {
            auto& settings = get<CAuxCp>(port == 2 ? PANEL_2 : PANEL_1).record<TAuxPanelEnvironment>();
            storeText(settings.protocol, "acp1");
            settings.port = port;
        }
        services.start();
        wait(2000);
        send(DISPLAYS, CUmd::Port, SET, {2});
        wait(2000);
        for (int round = 0; round < 3; ++round) {
            services.serve();
            wait(400);
        }
        EXPECT_TRUE(isActive(PANEL_1));
        EXPECT_TRUE(get<CUmd>(DISPLAYS).SessionIsReady());
        EXPECT_EQ(get<CUmd>(DISPLAYS).value(CUmd::Port), 2);
    });
}

TEST_F(SessionTest, AListThatComesInPiecesIsPutTogether)
{
    runSessions([](RemoteServices& services) {
        send(PANEL_1, CAuxCp::Type, SET, {1});  // before anybody can answer
        services.start();
        const auto all = services.received();
        const std::vector asked(all.end() - 1, all.end());
        ASSERT_EQ(asked[0].header.code, RemoteServices::PROTOCOLS);

        const std::string longName(240, 'x');
        std::string list = "\3";
        for (const std::string& path : {std::string("/umd/umd3a"), "/auxcp/" + longName, std::string("/auxcp/acp1")})
            list.append(path.c_str(), path.size() + 1);
        const auto part = [&](std::size_t from) {
            const std::string piece = list.substr(from, 256);
            return std::vector<u8>(piece.begin(), piece.end());
        };
        const u32 id = asked[0].header.id | 0x80000000;
        services.send({.id = id, .type = 2, .code = 0x41, .segment = 2}, part(256));
        semTake(semBSignalMenu, NO_WAIT);
        services.send({.id = id, .type = 2, .code = 0x41, .segment = 1}, part(0));
        EXPECT_EQ(get<CAuxCp>(PANEL_1).GetProtocolList(), (std::vector<std::string>{"none", longName, "acp1"}));
        EXPECT_EQ(semTake(semBSignalMenu, NO_WAIT), OK) << "the menu doesn't look";
    });
}

// What the switcher does, and what the displays under the monitors show then.
// Each value comes in a message of its own, after its number.
TEST_F(SessionTest, AResetTellsAllThatItChanges)
{
    constexpr TCmdDestObj DISPLAYS{CD_UMD, 33};
    const auto told = [](TCmdDestObj object, u8 kw, u8 how) {
        std::vector<std::vector<u8>> all;
        CVideoObjectMsg msg;
        msg.argumentClass = AC_EVENT;
        msg.destination = object;
        msg.kw = kw;
        msg.data = {&how, 1};
        msg.bfd.actuate = true;
        msg.answers = &all;
        get<CVideoObject>(object).ParseMessage(msg);
        return all;
    };
    runSessions([&](RemoteServices&) {
        const auto displays = told(DISPLAYS, CUmd::ResetAssign, 0), keys = told(PANEL_1, CAuxCp::ResetAssign, 0xFF);
        ASSERT_EQ(displays.size(), std::size_t{TUmdEnvironment::DISPLAYS});
        EXPECT_EQ(displays.back(), (std::vector<u8>{95, 96, 0}));
        ASSERT_EQ(keys.size(), std::size_t{TAuxPanelApplication::INPUTS});
        EXPECT_EQ(keys.back(), (std::vector<u8>{99, 0xFF}));
        EXPECT_TRUE(told(DISPLAYS, CUmd::ResetAssign, 1).empty()) << "there is no such reset";
    });
}

TEST_F(SessionTest, MonitorDisplaysFollowTheProgramme)
{
    runSessions([](RemoteServices&) {
        constexpr TCmdDestObj DISPLAYS{CD_UMD, 33}, PROGRAM{CD_PP, 1}, INPUT_5{CD_INPUT, 5}, TALLY{CD_TALLY, 0};
        const CUmd& displays = get<CUmd>(DISPLAYS);
        const auto textOf = [&](int display) {
            const auto& text = displays.contentOf(display).text;
            return std::string(text.data(), text.size());
        };
        const auto assign = [&](u8 display, u16 code) {
            send(DISPLAYS, CUmd::Assign, SET, {display, static_cast<u8>(code), static_cast<u8>(code >> 8)});
        };
        send(INPUT_5, CVideoInput::EnvLongVideoIdent, AC_ANSWER, {4, 'C', 'A', 'M', '5'});
        send(PROGRAM, CCrossbar::SetProgram, AC_ANSWER, {5, 0, 0, 0});
        assign(0, 5);
        assign(1, 0xA0);  // the output of PP
        assign(2, 0xFE);
        assign(3, 0x00FF);
        send(DISPLAYS, CUmd::String, SET, {2, 3, 'O', 'U', 'T'});
        EXPECT_EQ(textOf(0), "  CAM5  ");
        EXPECT_EQ(textOf(1), "  CAM5  ");
        EXPECT_EQ(textOf(2), "  OUT   ");
        EXPECT_EQ(textOf(3), "        ");
        assign(3, 0x1FE);
        EXPECT_EQ(displays.record<TUmdEnvironment>().assignments[3] + 0, 0xFF) << "there is no such source";

        // A signal that is a source again has a name as well.
        send(PROGRAM, CCrossbar::SetProgram, AC_ANSWER, {0xFF, 1, 1, 1});
        EXPECT_EQ(textOf(1), "ME1-PGM ");

        std::vector<u8> tally(1 + 64);
        tally[1] = 1 << 4;  // input 5
        send(TALLY, CTally::TallyOut, AC_ANSWER, tally);
        send(DISPLAYS, CUmd::EnableTally, SET, {1});
        EXPECT_EQ(displays.contentOf(0).lamps, 3);
        send(DISPLAYS, CUmd::TallyMode, SET, {2});
        EXPECT_EQ(displays.contentOf(0).lamps, 1);

        // Two groups can't have one address.
        send(DISPLAYS, CUmd::Addr, SET, {7, 0x20});
        send(DISPLAYS, CUmd::Addr, SET, {3, 0x20});
        send(DISPLAYS, CUmd::Addr, SET, {4, 0xC0});
        EXPECT_EQ(displays.value(CUmd::Addr, 7), 0x20);
        EXPECT_EQ(displays.value(CUmd::Addr, 3), 0xFF);
        EXPECT_EQ(displays.value(CUmd::Addr, 4), 0xFF);
    });
}
