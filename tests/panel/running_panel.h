// A panel that runs, with its mainframe on the same LAN: what a test presses reaches the mainframe, and what the
// mainframe answers changes the model and lights the lamps.
//
//     TEST_F(RunningPanel, Cuts)
//     {
//         live([&](peer::Mainframe& mainframe) {
//             ...press a key...
//             taskDelay(5);
//             EXPECT_EQ(mainframe.takeCommands(), "event PP_TRANSI 3\n");
//         });
//     }

#pragma once

#include "com/core/database.h"
#include "com/core/phases.h"
#include "com/devices/transport.h"
#include "com/messages/command.h"
#include "com/network/addresses.h"
#include "peers/mainframe/mainframe.h"
#include "platform/electronics/front_panel.h"
#include "platform/kernel/shell.h"
#include "platform/net/net.h"
#include "tests/com/core/board_test.h"

#include <sys/wait.h>

// Somebody on the LAN who sends the panel what a test has him say.
class Neighbour {
public:
    Neighbour(int newHost, const char* address) : host(newHost)  // null: that of the host
    {
        taskHostSet(host);
        if (address != nullptr)
            net::boardAddressSet(address);
        socket = net::socket(AF_INET, SOCK_DGRAM, 0);
        taskHostSet(0);
    }
    void send(std::span<const u8> datagram, u16 port = MESSAGE_PORT) const
    {
        const sockaddr_in to = socketAddress(net::inet_addr(partner), port);
        net::sendto(socket, datagram.data(), datagram.size(), 0, reinterpret_cast<const sockaddr*>(&to), sizeof to);
    }
    template <class... Values>
    void say(EArgClass argumentClass, TCmdDestObj object, u8 kw, const Values&... values) const
    {
        CCommandComposer message;
        message.New(argumentClass, object, kw);
        (message.Append(values), ...);
        std::array<u8, 1400> bytes;
        Writer datagram(bytes);
        datagram.put(static_cast<u16>(message.Complete().size()));
        datagram.putBytes(message.Complete());
        send(datagram.written());
    }

    const char* partner = "10.1.2.3";  // the panel

private:
    const int host;
    int socket;
};

class RunningPanel : public BoardTest {
protected:
    // From power on, in a process of its own on the same board: a panel lives only once in a process. The body begins
    // in normal operation. What the mainframe would not accept fails the test.
    void live(const std::function<void(peer::Mainframe&)>& body)
    {
        start([&](peer::Mainframe& mainframe) {
            ASSERT_TRUE(mainframe.waitForPanel(2000)) << "phase " << operationPhase << '\n' << console;
            taskDelay(1);
            body(mainframe);
        });
    }

    // The same from the moment at which all tasks run.
    void start(const std::function<void(peer::Mainframe&)>& body)
    {
        std::fflush(nullptr);
        const pid_t child = fork();
        if (child == 0) {
            setup.isLanReliable = lan.lostOf1000 + lan.doubledOf1000 + lan.swappedOf1000 == 0 && !lan.loses;
            if (!setup.report)
                setup.report = [](const std::string& fault) { ADD_FAILURE() << fault; };
            run([&] {
                electronics::frontPanel();
                peer::Mainframe mainframe(setup);
                io::writeWhole("/flash/mymf.txt", setup.address);
                beforeStart();
                shellCall("startMixer");
                body(mainframe);
            });
            std::fflush(nullptr);
            std::_Exit(HasFailure());
        }
        int status = 0;
        waitpid(child, &status, 0);
        EXPECT_EQ(status, 0) << "see the failure above";
    }

    static bool waitFor(int ticks, const std::function<bool()>& isSo)
    {
        for (; !isSo(); --ticks, taskDelay(1))
            if (ticks <= 0)
                return false;
        return true;
    }

    // They wind, play and record by themselves.
    static void stopMachines(const peer::Mainframe& mainframe)
    {
        constexpr u8 STOP = 0;
        for (const TCmdDestObj address : mainframe.objects())
            if (const CMessageTarget* const object = CDataBase::GetInstance()->GetEntryMsgTarget(address);
                dynamic_cast<const CVqVtrDev*>(object))
                CCommandSender().Send(TO_MAINFRAME, AC_SET_ABSOLUTE, address, CVqVtrDev::TapeMotion, STOP);
    }

    peer::Mainframe::Setup setup;
    std::function<void()> beforeStart = [] {};  // the board is on, and the panel's software not yet
};
