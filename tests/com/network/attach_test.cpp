// What the panel believes of others on its network, and what it remembers.

#include "com/core/database.h"
#include "com/core/event_manager.h"
#include "com/core/phases.h"
#include "com/core/tasks.h"
#include "com/messages/message_box.h"
#include "com/network/addresses.h"
#include "com/network/announcement.h"
#include "com/network/attach.h"
#include "com/network/device_table.h"
#include "com/system/system.h"
#include "platform/net/net.h"
#include "tests/com/core/board_test.h"

namespace {

constexpr const char* MAINFRAME = "10.1.2.9";
constexpr TCmdDestObj SYSTEM{CD_SYSTEM, 1};

struct Attach : BoardTest {
    void runPanel(const std::function<void()>& body)
    {
        run([&] {
            createSemaphores();
            CDataBase& dataBase = *CDataBase::GetInstance();
            dataBase.Register(SYSTEM, "SYSTEM", CSystem::GetInstance());
            dataBase.EndRegister();
            CSystem::GetInstance()->Init(SYSTEM);
            CMsgBox::CreateInstance();
            CInitPhase::CreateInstance();
            body();
        });
    }
};

TEST_F(Attach, TakesNoOthersWord)
{
    runPanel([&] {
        CIPAddress& addresses = *CIPAddress::GetInstance();
        CInitPhase& phase = *CInitPhase::GetInstance();
        const u32 mainframe = net::inet_addr(MAINFRAME), group = addresses.PanelMulticastAddress();
        addresses.SetMyMFAddress(mainframe);
        phase.ConnectMFAckReceived(net::inet_addr("10.1.2.8"), net::inet_addr("239.1.2.9"), 0);
        phase.ConnectMFAckReceived(mainframe, net::inet_addr("239.1.3.9"), 0);
        EXPECT_EQ(addresses.PanelMulticastAddress(), group);
        EXPECT_EQ(group, net::inet_addr("239.1.2.3"));
    });
}

TEST_F(Attach, KeepsItsApplicationWhenItIsAcknowledgedTwice)
{
    runPanel([&] {
        CDataBase& dataBase = *CDataBase::GetInstance();
        const u32 mainframe = net::inet_addr(MAINFRAME);
        CIPAddress::GetInstance()->SetMyMFAddress(mainframe);
        const auto acknowledge = [&] {
            CInitPhase::GetInstance()->ConnectMFAckReceived(mainframe, net::inet_addr("239.1.2.9"), 1);
        };
        acknowledge();
        EXPECT_EQ(dataBase.GetCurrentAppNo(), 1);
        dataBase.SetCurrentAppNo(0);
        acknowledge();
        EXPECT_EQ(dataBase.GetCurrentAppNo(), 0);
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

void announce(u32 address)
{
    std::array<u8, 12> data{2, 0, 0, 0, 0, 7};
    std::memcpy(&data[6], &address, sizeof address);
    const ModelLock model;
    CDeviceTable::GetInstance()->IAmCommand(CDeviceTable::OTHER, data);
}

TEST_F(Attach, ForgetsWhoIsGoneHoweverOftenOthersAnnounceThemselves)
{
    runPanel([&] {
        CDeviceTable& table = *CDeviceTable::GetInstance();
        const u32 restless = net::inet_addr("10.1.2.20"), gone = net::inet_addr("10.1.2.21");
        announce(restless);
        announce(gone);
        table.StartPing();
        for (int second = 0; second < 30; ++second) {
            taskDelay(sysClkRateGet());
            announce(restless);
        }
        EXPECT_TRUE(table.DeviceExists(restless));
        EXPECT_FALSE(table.DeviceExists(gone));
    });
}

TEST_F(Attach, MadeUpDevicesFillNeitherMemoryNorTheMainframesPlace)
{
    runPanel([&] {
        CDeviceTable& table = *CDeviceTable::GetInstance();
        CIPAddress::GetInstance()->SetMyMFAddress(net::inet_addr(MAINFRAME));
        for (u32 device = 1; device <= 70'000; ++device)
            announce(htonl(0x0B000000 + device));
        EXPECT_EQ(table.GetDevices().size(), 256u);
        EXPECT_TRUE(table.DeviceExists(htonl(0x0B000001))) << "who is known stays";
        announce(net::inet_addr(MAINFRAME));
        EXPECT_TRUE(table.DeviceExists(net::inet_addr(MAINFRAME)));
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
