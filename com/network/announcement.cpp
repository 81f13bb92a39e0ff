#include "com/network/announcement.h"

#include "com/core/database.h"
#include "com/core/panel.h"
#include "com/core/phases.h"
#include "com/core/tasks.h"
#include "com/logs/error_log.h"
#include "com/messages/message_box.h"
#include "com/network/addresses.h"
#include "com/network/attach.h"
#include "com/network/device_table.h"
#include "com/system/system.h"
#include "platform/board/sys.h"
#include "platform/io/io.h"

static constexpr TCmdDestObj SYSTEM = CSystem::ADDRESS;
static CITry* instance = nullptr;

CITry* CITry::GetInstance()
{
    if (instance == nullptr)
        instance = new CITry;
    return instance;
}

// --- who the panel is --------------------------------------------------------------------------------------------

void CITry::refreshNameAndType()
{
    constexpr std::size_t LONGEST = 32;
    devType = static_cast<u8>(panelModel());
    name = CSystem::GetInstance()->GetDeviceName();
    if (name.empty() || name.size() > LONGEST)
        name = (isNorvexPanel() ? "NorvexCP-" : "VQ70-") +
               std::to_string(ntohl(CIPAddress::GetInstance()->MyAddress()) & 0xFF);
}

// Partners are told when the panel works with them.
void CITry::compose(CCommandComposer& message, u8 kw, EArgClass argumentClass) const
{
    const CIPAddress& addresses = *CIPAddress::GetInstance();
    message.New(argumentClass, SYSTEM, kw);
    message.Append(ethernetAddr);
    message.Append(u32(addresses.MyAddress()));
    message.Append(devType);
    message.Append(std::string_view(name));
    if (kw == CSystem::ITry)
        return;
    const bool hasPartners = kw == CSystem::IAmReady || operationPhase == OP_NORMAL;
    message.Append(u32(hasPartners ? addresses.MyMFAddress() : 0));
    message.Append(u32(hasPartners ? addresses.MySPAddress() : 0));
    message.Append(hasPartners ? CDataBase::GetInstance()->GetCurrentAppNo() : u8{0});
}

// --- telling it --------------------------------------------------------------------------------------------------

bool CITry::SendITry(EMsgBoxAddrKind kind, u32 device, EArgClass argumentClass)
{
    CCommandSender message;
    compose(message, CSystem::ITry, argumentClass);
    return message.DoSendTo(kind, device);
}

void CITry::SendIAmReady()
{
    refreshNameAndType();
    announce(CSystem::IAmReady);
}

void CITry::ITryRecvd() { announce(CSystem::IAm); }

// The panel's own entry in the device table follows what everybody hears.
void CITry::announce(u8 kw)
{
    CCommandSender message;
    compose(message, kw);
    message.DoSendTo(ADDR_SYSTEM);
    enterIntoDeviceTable(message.Complete());
}

void CITry::enterIntoDeviceTable(std::span<const u8> message) const
{
    CVideoObjectMsg msg;
    if (takeMessage(message, msg))
        CDeviceTable::GetInstance()->IAmCommand(CDeviceTable::MYSELF, msg.data);
}

// --- the start ---------------------------------------------------------------------------------------------------

bool CITry::ITryStart()
{
    const ModelLock model;
    CDeviceTable::GetInstance()->Clear();
    if (sysEnetAddrGet(0, ethernetAddr.data()) == ERROR) {
        SYSTEM_ERROR("   SYSTEM_ERROR");
        io::printf("\n\rCITry :: DetermineEnetAddress\n\rCan't get the ethernet address.\n\r");
    }
    refreshNameAndType();
    const bool isOpen = CMsgBox::GetInstance()->InitMsgBox();
    if (!isOpen) {
        SYSTEM_ERROR("   SYSTEM_ERROR");
        io::printf("\n\rCITry :: ITryStart\n\rThe initialization of the message box fails.\n\r");
    }
    CIPAddress::GetInstance()->LanAddMulti(CIPAddress::EVERYBODY);
    CCommandComposer message;
    compose(message, CSystem::ITry);
    enterIntoDeviceTable(message.Complete());
    return isOpen;
}

void CITry::ExecuteITryPhase()
{
    constexpr int MOST_DATAGRAMS = 5000;
    const s64 start = ticksUp(), window = sysClkRateGet() / 5;
    {
        const ModelLock model;
        SendITry(ADDR_SYSTEM);
    }
    for (int pass = 0; pass < MOST_DATAGRAMS && ticksSince(start) < window; ++pass)
        CMsgBox::GetInstance()->HandleNext(1);
    if (hasConflict) {
        SYSTEM_ERROR("Address conflict. LAN Interface disabled!\n");
        sys596Init(0);
        return;
    }
    const ModelLock model;
    SendIAmReady();
    CDeviceTable::GetInstance()->StartPing();
}

void CITry::IAmRecvd(std::span<const u8> data)
{
    constexpr int CONFLICT_BIT = 1;
    Reader reader(data);
    const auto itsEthernet = reader.take<std::array<u8, 6>>();
    const u32 itsAddress = reader.take<u32>();
    const bool isSameEthernet = itsEthernet == ethernetAddr;
    if (!isSameEthernet && (itsAddress == 0 || itsAddress != CIPAddress::GetInstance()->MyAddress()))
        return;
    SYSTEM_ERROR("   SYSTEM_ERROR");
    io::printf("\n\rCITry :: VerifyAddresses\n\r Address conflict : identical %s addresses.\n\r",
               isSameEthernet ? "ethernet" : "internet");
    hasConflict = true;
    sysErrorBitSet(CONFLICT_BIT, 1);
}

// --- state -------------------------------------------------------------------------------------------------------

bool CITry::OnShowState()
{
    io::printf("******* CITry *******\nmyPersonality :\n  ethernetAddr  : ");
    for (const u8 byte : ethernetAddr)
        io::printf("%-2.2x", byte);
    io::printf("\n  internetAddr  : ");
    for (const u8 octet : std::bit_cast<std::array<u8, 4>>(CIPAddress::GetInstance()->MyAddress()))
        io::printf("%d", octet);
    io::printf("\n  devType       : 0x%-2.2x\n  devNameLength : 0x%-2.2x\n  devName : \"%s\"\n", devType,
               static_cast<unsigned>(name.size()), name.c_str());
    io::printf("*********************\n");
    return true;
}
