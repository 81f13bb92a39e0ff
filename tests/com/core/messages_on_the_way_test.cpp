// The ways of messages: from the network to an object, from there to who asked, to all panels and to the mainframe.

#include "com/core/database.h"
#include "com/core/panel.h"
#include "com/core/phases.h"
#include "com/core/tasks.h"
#include "com/logs/error_log.h"
#include "com/messages/command.h"
#include "com/messages/dispatcher.h"
#include "com/messages/drive_demon.h"
#include "com/messages/keywords.h"
#include "com/messages/message_box.h"
#include "com/network/addresses.h"
#include "platform/net/net.h"
#include "tests/com/core/board_test.h"

namespace {

using Bytes = std::vector<u8>;
using Datagrams = std::vector<Bytes>;
constexpr const char* MAINFRAME = "10.1.2.9";
constexpr const char* OTHER_PANEL = "10.1.2.5";

const KeywordTable NO_ROWS(records<>(), {}, 255);

// Remembers its messages and answers them with their keyword.
struct Target : CMessageTarget {
    Target() : CMessageTarget(NO_ROWS) {}
    void ParseMessage(CVideoObjectMsg& msg) override
    {
        keywords.push_back(msg.kw);
        last = msg;
        if (meanwhile)
            meanwhile();
        if (msg.bfd.feedback)
            sender.Answer(msg, u8(msg.kw + 1));
    }
    Bytes keywords;
    CVideoObjectMsg last;
    std::function<void()> meanwhile;
    CCommandSender sender;
};

// Another board on the LAN: keeps the datagrams that reach it, and sends.
class Peer {
public:
    Peer(int host, const char* address, bool joinsPanels = false) : number(host)
    {
        asPeer([&] {
            net::boardAddressSet(address);
            socket = net::socket(AF_INET, SOCK_DGRAM, 0);
            const sockaddr_in any = socketAddress(0);
            net::bind(socket, reinterpret_cast<const sockaddr*>(&any), sizeof any);
            const ip_mreq group{{net::inet_addr("239.1.2.3")}, {0}};
            if (joinsPanels)
                net::setsockopt(socket, IPPROTO_IP, IP_ADD_MEMBERSHIP, &group, sizeof group);
        });
    }
    Datagrams take()  // the messages of each datagram
    {
        Datagrams datagrams;
        asPeer([&] {
            u8 bytes[1500];
            for (int size; (size = net::recvfrom(socket, bytes, sizeof bytes, MSG_DONTWAIT, nullptr, nullptr)) >= 0;) {
                EXPECT_EQ(bytes[0] | bytes[1] << 8, size - 2);
                datagrams.emplace_back(bytes + 2, bytes + size);
            }
        });
        return datagrams;
    }
    void send(const Bytes& messages, int announced = -1)
    {
        Bytes datagram{static_cast<u8>(announced < 0 ? messages.size() : announced), 0};
        datagram.insert(datagram.end(), messages.begin(), messages.end());
        sendRaw(datagram);
    }
    void sendRaw(const Bytes& datagram)
    {
        asPeer([&] {
            const sockaddr_in to = socketAddress(net::inet_addr("10.1.2.3"));
            net::sendto(socket, datagram.data(), datagram.size(), 0, reinterpret_cast<const sockaddr*>(&to), sizeof to);
        });
    }

private:
    void asPeer(const std::function<void()>& work)
    {
        taskHostSet(number);
        work();
        taskHostSet(0);
    }
    int number;
    int socket = -1;
};

class MessagesOnTheWay : public BoardTest {
protected:
    void runPanel(const std::function<void()>& body)
    {
        run([&] {
            createSemaphores();
            CDataBase& dataBase = *CDataBase::GetInstance();
            first = new Target;
            second = new Target;
            foreign = new Target;
            dataBase.Register({0, 1}, "FIRST", first);
            dataBase.Register({CD_SYSTEM, 1}, "SECOND", second);
            dataBase.Register({5, 5}, "FOREIGN", foreign, 3);
            dataBase.EndRegister();
            CIPAddress::GetInstance()->SetMyMFAddress(net::inet_addr(MAINFRAME));
            box = CMsgBox::CreateInstance();
            ASSERT_TRUE(box->InitMsgBox());
            operationPhase = OP_NORMAL;
            body();
            EXPECT_FALSE(sysErrorBitsGet() & 1 << 7) << contents("/ramdisk/error.log");
        });
    }
    void receive()
    {
        const ModelLock model;
        while (box->WaitForAMsg(3) > 0)
            box->RecvMsgFromSocket();
    }

    Target *first = nullptr, *second = nullptr, *foreign = nullptr;
    CMsgBox* box = nullptr;
};

Bytes message(EArgClass argumentClass, TCmdDestObj to, u8 kw, const Bytes& data = {})
{
    CCommandComposer composer;
    composer.New(argumentClass, to, kw);
    composer.Append(std::span<const u8>(data));
    const auto bytes = composer.Complete();
    return {bytes.begin(), bytes.end()};
}

Bytes operator+(Bytes one, const Bytes& other)
{
    one.insert(one.end(), other.begin(), other.end());
    return one;
}

TEST_F(MessagesOnTheWay, AnswersReachWhoAsked)
{
    runPanel([&] {
        Peer mainframe(1, MAINFRAME), other(2, OTHER_PANEL, true);
        const Bytes read7 = message(AC_READ, {0, 1}, 7), read8 = message(AC_READ, {0, 1}, 8);
        const Bytes answer7 = message(AC_ANSWER, {0, 1}, 7, {8}), answer8 = message(AC_ANSWER, {0, 1}, 8, {9});
        mainframe.send(read7 + message(AC_SET_ABSOLUTE, {0, 99}, 1) + read8);
        receive();
        EXPECT_EQ(first->last.sender, net::inet_addr(MAINFRAME));
        EXPECT_FALSE(first->last.bfd.drive);
        EXPECT_EQ(mainframe.take().size(), 0u) << "answers are collected";
        other.send(read8);
        receive();
        EXPECT_EQ(mainframe.take(), Datagrams{answer7 + answer8});
        box->SendFeedback();
        taskDelay(2);
        EXPECT_EQ(other.take(), Datagrams{answer8});

        // What the panel tells all panels comes back to it, and asks nothing.
        CIPAddress::GetInstance()->LanAddMulti(CIPAddress::PANEL_GROUP);
        mainframe.send(read7);
        receive();
        box->SendMessageTo(read8, ADDR_PANEL);
        receive();
        CCommandSender().Send(TO_REQUESTER, AC_ANSWER, {0, 1}, 8, u8{9});
        box->SendFeedback();
        taskDelay(2);
        EXPECT_EQ(mainframe.take(), Datagrams{answer7 + answer8});

        // A command that a handler gives to the panel itself doesn't take the answer along.
        first->meanwhile = [&] {
            first->meanwhile = nullptr;
            CCommandSender().Send(TO_SELF, AC_SET_ABSOLUTE, {CD_SYSTEM, 1}, 4);
        };
        struct Session : CObject {
            void DispatchCallback(std::span<const u8> message) override { answers = {message.begin(), message.end()}; }
            Bytes answers;
        };
        auto session = std::make_unique<Session>();
        CMsgDispatcher::GetInstance()->DispatchMsg(read7, session.get());
        EXPECT_EQ(second->keywords, Bytes{4});
        EXPECT_EQ(session->answers, answer7);
        session.reset();
        CCommandSender().Send(TO_REQUESTER, AC_ANSWER, {0, 1}, 7);  // nobody is there any more
    });
}

TEST_F(MessagesOnTheWay, SeveralInARowToOneUnknownObjectFailOnce)
{
    runPanel([&] {
        const Bytes known = message(AC_EVENT, {0, 1}, 1), unknown = message(AC_EVENT, {0, 99}, 1);
        CMsgDispatcher& dispatcher = *CMsgDispatcher::GetInstance();
        dispatcher.DispatchMsg(unknown + unknown);
        dispatcher.DispatchMsg(unknown + known + unknown + message(AC_EVENT, {0, 98}, 1));
        dispatcher.OnShowState();
        EXPECT_NE(console.find("Dispatch failed 3 times. Last error with CD=0 CO=0x62\n"), console.npos) << console;
    });
}

TEST_F(MessagesOnTheWay, DamagedDatagramsGiveWhatIsWhole)
{
    runPanel([&] {
        Peer mainframe(1, MAINFRAME);
        const Bytes one = message(AC_EVENT, {0, 1}, 1), two = message(AC_EVENT, {0, 1}, 2, Bytes(40));
        struct {
            Bytes datagram;
            Bytes handled;
        } const cases[] = {
            {{}, {}},
            {{5}, {}},
            {Bytes{0, 0}, {}},
            {Bytes{0xFF, 0xFF} + one + two, {1, 2}},  // announces more than there is
            {Bytes{4, 0} + one + two, {1}},
            {Bytes{99, 0} + one + Bytes(two.begin(), two.end() - 1), {1}},
            {Bytes{99, 0} + one + Bytes{7 << 5 | 2, 0, 1} + one, {1}},
            {Bytes{4, 0} + message(AC_EVENT, {0, 1}, 3), {3}},  // and the next one is heard
        };
        for (const auto& [datagram, handled] : cases) {
            first->keywords.clear();
            mainframe.sendRaw(datagram);
            receive();
            EXPECT_EQ(first->keywords, handled);
        }
    });
}

TEST_F(MessagesOnTheWay, CommandsGoTheirRoutes)
{
    struct Recorder : PanelPort {
        void record(std::span<const u8> messages) override { ++count, static_cast<void>(messages); }
        int count = 0;
    } recorder;
    runPanel([&] {
        thePanel = &recorder;
        Peer mainframe(1, MAINFRAME), sidePanel(2, OTHER_PANEL, true);
        CCommandSender sender;
        const Bytes command = message(AC_SET_ABSOLUTE, {0, 1}, 5, {1, 2});
        const auto send = [&](SendOptions to) {
            sender.Send(to, AC_SET_ABSOLUTE, {0, 1}, 5, u16(0x0201));
            box->SendFeedback();
            taskDelay(2);
        };
        const auto numbered = [&](u8 number) {
            return Datagrams{command + Bytes{0x2D, 0x30, 4, 10, 0x21, 0x35, 0, 0, 0, 0, number, 0, 0, 0}};
        };
        send(TO_MAINFRAME);
        EXPECT_EQ(mainframe.take(), numbered(1));
        send(TO_MAINFRAME_AND_MACRO);
        EXPECT_EQ(mainframe.take(), numbered(2));
        send(TO_MACRO);
        EXPECT_EQ(recorder.count, 2);
        send(TO_SIDE_PANEL);  // not known yet
        EXPECT_TRUE(sidePanel.take().empty());
        CIPAddress::GetInstance()->SetMySPAddress(net::inet_addr(OTHER_PANEL));
        send(TO_SIDE_PANEL);
        EXPECT_EQ(sidePanel.take(), Datagrams{command});
        send(TO_PANELS);
        EXPECT_EQ(sidePanel.take(), Datagrams{command});
        send(TO_SELF);
        EXPECT_EQ(first->keywords, Bytes{5});
        EXPECT_TRUE(mainframe.take().empty());

        // Objects of another application may be asked, not commanded.
        sender.Send(TO_MAINFRAME, AC_SET_ABSOLUTE, {5, 5}, 1);
        sender.Send(TO_MAINFRAME, AC_READ, {5, 5}, 1);
        taskDelay(2);
        EXPECT_EQ(mainframe.take().size(), 1u);
        const Bytes forbidden = message(AC_EVENT, {5, 5}, 1);
        const Bytes macro = command + command + forbidden + command + message(AC_READ, {5, 5}, 2);
        CMsgDispatcher::GetInstance()->DispatchOutgoingMsg(macro, macro.size(), TO_SIDE_PANEL);
        taskDelay(2);
        EXPECT_EQ(sidePanel.take(), (Datagrams{command + command, command + message(AC_READ, {5, 5}, 2)}));
        thePanel = new PanelPort;
    });
}

TEST_F(MessagesOnTheWay, OneTraceShowsAllThatIsSent)
{
    runPanel([&] {
        const Bytes one = message(AC_EVENT, {0, 1}, 6), other = message(AC_READ, {0, 1}, 7);
        const auto send = [&] {
            takeConsole();
            CCommandSender().Send(TO_MAINFRAME, AC_SET_ABSOLUTE, {0, 1}, 5, u16(0x0201));
            CMsgDispatcher::GetInstance()->DispatchOutgoingMsg(one + other, 100, TO_MAINFRAME);  // as a macro does
            CCommandSender inDatagram;
            inDatagram.New(AC_EVENT, {0, 1}, 8);
            inDatagram.DoSendTo(ADDR_MAINFRAME);
            CCommandSender().Send(TO_SELF, AC_EVENT, {0, 1}, 9);
            return takeConsole();
        };
        EXPECT_EQ(send(), "");
        CMsgDispatcher::GetInstance()->SetDebugLevel(1);
        const std::string shown = send();
        EXPECT_TRUE(shown.starts_with("Standart format\nAC    = SET ABSOLUTE\nCount= 5  CD= 0  CO= 1  KW= 5\n"
                                      "25 00 01 05 01 02 \n"))
            << shown;
        std::string keywords;
        for (auto at = shown.find("KW= "); at != shown.npos; at = shown.find("KW= ", at + 1))
            keywords += shown[at + 4];
        EXPECT_EQ(keywords, "56789");
    });
}

TEST_F(MessagesOnTheWay, FeedbackFillsDatagramsAndASecondMainframeHearsCommands)
{
    runPanel([&] {
        Peer mainframe(1, MAINFRAME), otherOne(2, "10.1.2.7"), panels(3, OTHER_PANEL, true);
        const Bytes half = message(AC_ANSWER, {0, 1}, 1, Bytes(687)), third = message(AC_ANSWER, {0, 1}, 1, {0});
        ASSERT_EQ(half.size(), CMsgBox::MOST_FEEDBACK / 2);
        for (int i = 0; i < 2; ++i)
            box->AddFeedbackMsg(half, ADDR_PANEL);
        taskDelay(2);
        EXPECT_EQ(panels.take(), Datagrams{half + half}) << "a full datagram leaves at once";
        box->AddFeedbackMsg(half, ADDR_PANEL);
        box->AddFeedbackMsg(third, ADDR_PANEL);
        box->AddFeedbackMsg(third, ADDR_MAINFRAME);
        taskDelay(2);
        EXPECT_EQ(panels.take(), Datagrams{half + third});
        box->SendFeedback();

        struct {
            u8 mode, octet;
            EOpPhase phase;
            std::size_t toMainframe, toSecond;
        } const cases[] = {
            {0, 7, OP_NORMAL, 1, 0}, {1, 7, OP_NORMAL, 1, 0}, {2, 7, OP_NORMAL, 0, 1}, {2, 0, OP_NORMAL, 0, 0},
            {2, 7, OP_INIT, 0, 0},   {3, 7, OP_NORMAL, 1, 1}, {3, 0, OP_NORMAL, 1, 0}, {3, 9, OP_NORMAL, 1, 0},
            {3, 7, OP_INIT, 1, 0},   {4, 7, OP_NORMAL, 0, 0},
        };
        taskDelay(2);
        mainframe.take();
        for (const auto& row : cases) {
            operationPhase = row.phase;
            box->SetSimulcastMode(row.mode);
            box->SetSimulcastAddress(row.octet);
            box->SendMessageTo(third, ADDR_MAINFRAME);
            taskDelay(2);
            EXPECT_EQ(mainframe.take().size(), row.toMainframe) << int(row.mode);
            EXPECT_EQ(otherOne.take().size(), row.toSecond) << int(row.mode);
        }
    });
}

TEST_F(MessagesOnTheWay, PhasesAdmitWhatServesTheAttachment)
{
    runPanel([&] {
        struct {
            EOpPhase phase;
            u8 kw;
            bool isHandled;
        } const cases[] = {
            {OP_BOOT, 0, false},   {OP_I_TRY, 3, true},    {OP_I_TRY, 4, false},
            {OP_INIT, 0x33, true}, {OP_INIT, 0x34, false}, {OP_NORMAL, 0x34, true},
        };
        for (const auto& [phase, kw, isHandled] : cases) {
            operationPhase = phase;
            second->keywords.clear();
            CMsgDispatcher::GetInstance()->DispatchMsg(message(AC_EVENT, {CD_SYSTEM, 1}, kw));
            EXPECT_EQ(second->keywords.size(), isHandled) << phase << " " << int(kw);
        }
    });
}

// Command handles a long datagram; PActivity wakes up and works on the model before the next message.
TEST_F(MessagesOnTheWay, UrgentTasksGetTheModelBetweenTwoMessages)
{
    runPanel([&] {
        static std::string order;
        first->meanwhile = [] {
            order += 'm';
            taskDelay(1);
        };
        mainTasks.periodic = taskSpawn(
            "PActivity", 110, 0, 9000, +[] {
                taskDelay(2);
                const ModelLock model(REQUEST_PERIODIC);
                order += 'P';
            });
        mainTasks.command = taskSpawn(
            "Command", 140, 0, 9000, +[] {
                const ModelLock model(REQUEST_COMMAND);
                const Bytes one = message(AC_EVENT, {0, 1}, 1);
                CMsgDispatcher::GetInstance()->DispatchMsg(one + one + one + one);
            });
        taskDelay(20);
        EXPECT_EQ(order, "mmPmm");
        EXPECT_EQ(semMVideoObjectRequest, 0u);

        // Who holds the model twice gives it away twice, and has it twice again afterwards.
        semTake(semMVideoObject, WAIT_FOREVER);
        semTake(semMVideoObject, WAIT_FOREVER);
        semMVideoObjectRequest = REQUEST_PERIODIC;
        yieldModel(REQUEST_COMMAND);
        EXPECT_EQ(semGive(semMVideoObject), OK);
        EXPECT_EQ(semGive(semMVideoObject), OK);
        EXPECT_EQ(semGive(semMVideoObject), ERROR);
        yieldModel(REQUEST_COMMAND);
        EXPECT_EQ(semGive(semMVideoObject), ERROR);
        const std::string log = contents("/ramdisk/error.log");
        EXPECT_NE(log.find("Give/Take error of semMVideoObject / secured state TWICE"), std::string::npos);
        EXPECT_NE(log.find("Give/Take error of semMVideoObject / secured state NONE"), std::string::npos);
    });
}

TEST_F(MessagesOnTheWay, DriveDemonShowsEachMarkedKeyword)
{
    runPanel([&] {
        for (const u8 kw : {3, 9, 200})
            first->markToShow(kw);
        second->markToShow(0);
        driveMarkedObjects();
        EXPECT_EQ(first->keywords, (Bytes{3, 9, 200}));
        EXPECT_EQ(second->keywords, Bytes{0});
        EXPECT_TRUE(first->last.bfd.drive);
        EXPECT_FALSE(first->last.bfd.actuate);
        driveMarkedObjects();
        EXPECT_EQ(first->keywords.size(), 3u);
    });
}

}  // namespace
