// A panel and a small mainframe on one LAN: they find each other, the panel fetches its files and works, and notices
// when the mainframe is gone.

#include "com/core/command.h"
#include "com/core/database.h"
#include "com/core/event_manager.h"
#include "com/core/keywords.h"
#include "com/core/message_box.h"
#include "com/core/panel.h"
#include "com/core/phases.h"
#include "com/core/tasks.h"
#include "com/network/addresses.h"
#include "com/network/announcement.h"
#include "com/network/attach.h"
#include "com/network/device_table.h"
#include "com/system/system.h"
#include "platform/kernel/shell.h"
#include "platform/net/net.h"
#include "platform/net/transfer.h"
#include "tests/com/core/board_test.h"
#include "tests/com/network/object_files.h"

namespace {

constexpr const char* MAINFRAME = "10.1.2.9";
constexpr TCmdDestObj SYSTEM{CD_SYSTEM, 1};

struct Settings : CMessageTarget, ApplicationPort {
    Settings() : CMessageTarget(noRows()) {}
    static const KeywordTable& noRows()
    {
        static const KeywordTable table(records<>(), {}, 255);
        return table;
    }
    void ParseMessage(CVideoObjectMsg& msg) override
    {
        if (msg.kw == 1 && msg.argumentClass == AC_ANSWER)
            told = Reader(msg.data).takeText();
    }
    void forget() override { told.clear(); }
    std::string name() override { return told; }
    std::string told;
};

// Answers as a mainframe does: who it is, that it takes the panel, what its application is called, and pings.
class Mainframe {
public:
    explicit Mainframe(std::string newApplication = "NEWS", u8 newType = 0x81)
        : application(std::move(newApplication)), type(newType)
    {
        taskHostSet(1);
        net::boardAddressSet(MAINFRAME);
        ObjectFiles::add({"/appli/", "/envir_mf", "/fr_meta", "/rr_meta", "/tl_eff", "reglst"});
        for (const char* name : {"/appli/", "/envir_mf", "/fr_meta", "/rr_meta", "/tl_eff", "reglst"})
            tftpdDirectoryAdd(name);
        net::serversStart(nullptr);
        for (const std::uint16_t port : {std::uint16_t{20247}, std::uint16_t{20249}})
            taskSpawn(
                "mainframe", 100, 0, 20000, +[](Mainframe* me, int on) { me->serve(static_cast<std::uint16_t>(on)); },
                this, port);
        taskHostSet(0);
    }

    bool isThere = true;
    bool accepts = true;
    int connects = 0, normalOperations = 0;

private:
    void serve(std::uint16_t port)
    {
        const int socket = net::socket(AF_INET, SOCK_DGRAM, 0);
        const sockaddr_in any = socketAddress(0, port);
        net::bind(socket, reinterpret_cast<const sockaddr*>(&any), sizeof any);
        const ip_mreq group{{net::inet_addr("239.0.0.0")}, {0}};
        net::setsockopt(socket, IPPROTO_IP, IP_ADD_MEMBERSHIP, &group, sizeof group);
        while (true) {
            u8 bytes[1500];
            sockaddr_in from{};
            socklen_t size = sizeof from;
            const int length = net::recvfrom(socket, bytes, sizeof bytes, 0, reinterpret_cast<sockaddr*>(&from), &size);
            std::span<const u8> left(bytes + 2, static_cast<std::size_t>(std::max(length - 2, 0)));
            CVideoObjectMsg msg;
            while (isThere && takeMessage(left, msg))
                answer(socket, from, msg);
        }
    }

    void answer(int socket, const sockaddr_in& from, const CVideoObjectMsg& msg)
    {
        const auto send = [&](CCommandComposer& message) {
            std::array<u8, 1402> bytes;
            Writer datagram(bytes);
            datagram.put(u16(static_cast<std::uint16_t>(message.Complete().size())));
            datagram.putBytes(message.Complete());
            net::sendto(socket, bytes.data(), datagram.written().size(), 0, reinterpret_cast<const sockaddr*>(&from),
                        sizeof from);
        };
        CCommandComposer message;
        const std::uint32_t address = net::inet_addr(MAINFRAME);
        if (msg.destination == TCmdDestObj{CD_APPLICATION, 0} && msg.argumentClass == AC_READ) {
            message.New(AC_ANSWER, msg.destination, msg.kw);
            message.Append(std::string_view(application));
            send(message);
        }
        if (msg.destination != SYSTEM)
            return;
        if (msg.kw == 1) {
            message.New(AC_SET_ABSOLUTE, SYSTEM, 2);
            message.Append(std::array<u8, 6>{2, 0, 0, 0, 0, 9});
            message.Append(u32(address));
            message.Append(type);
            message.Append(std::string_view("A mainframe with a longer name"));
            message.Append(std::array<u8, 9>{});
            send(message);
        }
        if (msg.kw == 4 && ++connects > 0 && accepts) {
            message.New(AC_SET_ABSOLUTE, SYSTEM, 5);
            message.Append(std::array<u8, 5>{239, 1, 2, 9, 0});
            send(message);
        }
        if (msg.kw == 51) {
            message.New(AC_EVENT, SYSTEM, 51);
            message.Append(msg.data.first(2));
            message.Append(u32(address));
            message.Append(u8{0});
            send(message);
        }
        normalOperations += msg.kw == 47;
    }

    const std::string application;
    const u8 type;
};

class Attach : public BoardTest {
protected:
    struct Panel : PanelPort {
        void showProgress(const char* text) override { shown += std::string(text) + "|"; }
        std::string shown;
    } display;

    void runPanel(const std::function<void()>& body)
    {
        run([&] {
            createSemaphores();
            CEventManager::GetInstance(EVENTS_GLOBAL)->DefineEvent(EV_PERIODIC_MESSAGES);
            CDataBase& dataBase = *CDataBase::GetInstance();
            dataBase.Register(SYSTEM, "SYSTEM", CSystem::GetInstance());
            dataBase.Register({CD_APPLICATION, 0}, "DEFAULT", settings = new Settings);
            dataBase.EndRegister();
            CSystem::GetInstance()->Init(SYSTEM);
            theApplication = settings;
            thePanel = &display;
            ObjectFiles::add({"/appli/", "/envir_mf", "/fr_meta", "/rr_meta", "/tl_eff", "reglst"});
            CMsgBox::CreateInstance();
            CInitPhase::CreateInstance();
            body();
        });
    }

    // What the Command task does until normal operation, and then.
    static void command()
    {
        if (operationPhase < OP_I_TRY) {
            SetOperationPhase(OP_I_TRY);
            CITry::GetInstance()->ITryStart();
            CITry::GetInstance()->ExecuteITryPhase();
        }
        SetOperationPhase(OP_INIT);
        CInitPhase::GetInstance()->ExecuteInitPhase();
        SetOperationPhase(OP_NORMAL);
        while (operationPhase == OP_NORMAL)
            CMsgBox::GetInstance()->HandleNext(1);
    }
    static void startCommand()
    {
        mainTasks.command = taskSpawn(
            "Command", 140, 0, 80000, +[] {
                while (true)
                    command();
            });
    }
    static bool waitFor(int ticks, const std::function<bool()>& isSo)
    {
        for (; ticks > 0 && !isSo(); --ticks)
            taskDelay(1);
        return isSo();
    }
    static void serveFiles()
    {
        auto& files = ObjectFiles::of(1);
        files["/appli/NEWS/appli.ini"] = std::string(3000, 'a');
        files["/appli/NEWS/state.bin"] = "state";
        files["reglst.bin"] = "registers";
        files["/envir_mf.bin"] = "environment";
        files["/fr_meta2.bin"] = "store";
        for (const char* effect : {"/tl_eff0", "/tl_eff1", "/tl_eff2", "/tl_eff3"})
            files[effect] = effect;
    }

    Settings* settings = nullptr;
};

TEST_F(Attach, ReachesNormalOperationOnAnyLan)
{
    lan.seed = static_cast<std::uint32_t>(std::atoi(std::getenv("SEED") ? std::getenv("SEED") : "1"));
    lan.mostDelayTicks = 3;
    lan.lostOf1000 = 100;
    lan.doubledOf1000 = lan.swappedOf1000 = 50;
    runPanel([&] {
        Mainframe mainframe;
        serveFiles();
        CIPAddress::GetInstance()->WriteNewAddr(CIPAddress::MAINFRAME, net::inet_addr(MAINFRAME));
        EXPECT_EQ(contents("/flash/mymf.txt"), MAINFRAME);
        startCommand();
        const bool isNormal = waitFor(200 * 600, [] { return operationPhase == OP_NORMAL; });
        EXPECT_TRUE(isNormal) << "SEED=" << lan.seed << " repeats it\n" << display.shown << console;
        // The recorder's metadata and the first store's are missing, and hold nothing up.
        EXPECT_EQ(ObjectFiles::of(0), ObjectFiles::of(1)) << "SEED=" << lan.seed;
    });
}

TEST_F(Attach, FollowsItsMainframe)
{
    runPanel([&] {
        Mainframe mainframe("NEWS", 0x00);
        serveFiles();
        CIPAddress& addresses = *CIPAddress::GetInstance();
        CDeviceTable& devices = *CDeviceTable::GetInstance();
        mainframe.accepts = false;
        startCommand();
        taskDelay(500);
        EXPECT_EQ(display.shown, " No Connection  | No Connection  | No Connection  | No Connection  |"
                                 " No Connection  | No Connection  |");
        EXPECT_EQ(mainframe.connects, 0) << "nobody has said which mainframe";
        EXPECT_EQ(devices.GetDevices(DEV_VQ70).size(), 1u);
        EXPECT_EQ(devices.GetDevices()[0].devName, "A mainframe with a longer name");

        shellCall("SConnMF 10,1,2,9");
        taskDelay(500);
        EXPECT_GE(mainframe.connects, 2) << "asks again";
        EXPECT_FALSE(CInitPhase::GetInstance()->IsSystemRunning());

        display.shown.clear();
        mainframe.accepts = true;
        ASSERT_TRUE(waitFor(4000, [] { return operationPhase == OP_NORMAL; }));
        EXPECT_TRUE(CInitPhase::GetInstance()->IsSystemRunning());
        EXPECT_TRUE(display.shown.ends_with("ConnectMainframe|Load Systemfiles|Finish InitPhase|System running..|"))
            << display.shown;
        taskDelay(2);
        EXPECT_EQ(mainframe.normalOperations, 1);
        EXPECT_EQ(addresses.PanelMulticastAddress(), net::inet_addr("239.1.2.9"));
        EXPECT_EQ(sysErrorBitsGet() & 0xF, 0u);

        // Six pings without an answer, and the panel looks for it again.
        mainframe.isThere = false;
        EXPECT_FALSE(waitFor(900, [] { return operationPhase != OP_NORMAL; }));
        EXPECT_TRUE(waitFor(900, [] { return operationPhase == OP_INIT; }));
        taskDelay(400);
        EXPECT_EQ(sysErrorBitsGet() & 0xF, 0x5u);
        mainframe.isThere = true;
        EXPECT_TRUE(waitFor(4000, [] { return operationPhase == OP_NORMAL; }));
        EXPECT_EQ(sysErrorBitsGet() & 0xF, 0u);
    });
}

TEST_F(Attach, TakesNoOthersWord)
{
    runPanel([&] {
        CIPAddress& addresses = *CIPAddress::GetInstance();
        CInitPhase& phase = *CInitPhase::GetInstance();
        const std::uint32_t mainframe = net::inet_addr(MAINFRAME), group = addresses.PanelMulticastAddress();
        addresses.SetMyMFAddress(mainframe);
        phase.ConnectMFAckReceived(net::inet_addr("10.1.2.8"), net::inet_addr("239.1.2.9"), 0);
        phase.ConnectMFAckReceived(mainframe, net::inet_addr("239.1.3.9"), 0);
        EXPECT_EQ(addresses.PanelMulticastAddress(), group);
        EXPECT_EQ(group, net::inet_addr("239.1.2.3"));
    });
}

TEST_F(Attach, LeavesTheLanWhenSomebodyHasItsAddress)
{
    runPanel([&] {
        CITry& announcement = *CITry::GetInstance();
        operationPhase = OP_I_TRY;
        announcement.ITryStart();
        std::array<u8, 12> data{2, 0, 0, 0, 0, 7, 10, 1, 2, 4};
        announcement.IAmRecvd(data);
        EXPECT_EQ(sysErrorBitsGet() & 2, 0u);
        data[9] = 3;
        announcement.IAmRecvd(data);
        EXPECT_EQ(sysErrorBitsGet() & 2, 2u);
        announcement.ExecuteITryPhase();
        EXPECT_NE(contents("/ramdisk/error.log").find("Address conflict. LAN Interface disabled!\n"),
                  std::string::npos);
        EXPECT_EQ(taskNameToId("PingTask"), ERROR);
    });
}

TEST_F(Attach, RemembersAddresses)
{
    runPanel([&] {
        CIPAddress& addresses = *CIPAddress::GetInstance();
        const auto write = [](const char* path, const char* text) {
            std::FILE* const file = io::fopen(path, "w");
            std::fputs(text, file);
            std::fclose(file);
        };
        write("/ramdisk/mymf.txt", "10.1.2.7");
        write("/flash/mysp.txt", " 10.1.2.6 rest\n");
        write("/ramdisk/mysp.txt", "10.9.9.9");
        addresses.ReadAddresses();
        EXPECT_EQ(addresses.MyMFAddress(), net::inet_addr("10.1.2.7"));
        EXPECT_EQ(addresses.MySPAddress(), net::inet_addr("10.1.2.6"));
        EXPECT_EQ(contents("/flash/mymf.txt"), "10.1.2.7");
        write("/flash/mymf.txt", "nonsense");
        addresses.ReadAddresses();
        EXPECT_EQ(addresses.MyMFAddress(), 0u);
    });
}

TEST(DeviceTypes, HaveTheirNames)
{
    const std::pair<u8, const char*> cases[] = {
        {0x00, "MF_VQ70-4   "},  {0x04, "MF_VQ??   "}, {0x1A, "CP_Norvex1/16"}, {0x19, ""},
        {0x1F, "CP_Norvex3/32"}, {0x20, "CP_????   "}, {0x41, "SM_RSE      "},  {0x83, "MF_NorvexHD-3"},
        {0x84, "MF_YHD????"},    {0x95, "UNKNOWN   "},
    };
    for (const auto& [type, name] : cases)
        EXPECT_STREQ(deviceTypeName(type), name);
}

}  // namespace
