#include "com/network/device_table.h"

#include "com/core/event_manager.h"
#include "com/core/shared_numbers.h"
#include "com/core/tasks.h"
#include "com/logs/error_log.h"
#include "com/messages/command.h"
#include "com/network/addresses.h"
#include "com/network/attach.h"
#include "platform/board/sys.h"
#include "platform/io/io.h"
#include "platform/kernel/shell.h"
#include "platform/net/net.h"

#include <algorithm>

// --- types of devices --------------------------------------------------------------------------------------------

EDeviceType GenericType(u8 rawType)
{
    static constexpr EDeviceType TYPES[16] = {
        DEV_VQ70,      DEV_PANEL,   DEV_PANEL,   DEV_SIDE_PANEL, DEV_MODULE,  DEV_VR70,    DEV_QUEL,    DEV_NORVEX_SD,
        DEV_NORVEX_HD, DEV_UNKNOWN, DEV_UNKNOWN, DEV_UNKNOWN,    DEV_UNKNOWN, DEV_UNKNOWN, DEV_UNKNOWN, DEV_UNKNOWN};
    return TYPES[rawType >> 4];
}

static bool isMainframe(EDeviceType type) { return type == DEV_VQ70 || type >= DEV_VR70; }

const char* deviceTypeName(u8 rawType)
{
    struct Names {
        EDeviceType type;
        const char* unknown;
        std::array<const char*, 16> known;
    };
    static constexpr Names NAMES[] = {
        // clang-format off
        {DEV_VQ70, "MF_VQ??   ", {"MF_VQ70-4   ", "MF_VQ70-1   ", "MF_VQ70-2   ", "MF_VQ70-3   "}},
        {DEV_PANEL, "CP_????   ", {"CP_VQ70/32  ", "CP_VQ70/24  ", "CP_VQ80/32  ", "CP_VQ80/24  ",
                                   "CP_VQ60/32  ", "CP_VQ60/24  ", "CP_VQ40/32  ", "CP_VQ40/24  ",
                                   "CP_VQ40/28  ", "", "CP_Norvex1/16", "", "CP_JMK/16   ", "",
                                   "CP_Norvex2/24", "CP_Norvex3/32"}},
        {DEV_SIDE_PANEL, "SP_????   ", {"SP_VQ70     "}},
        {DEV_MODULE, "SM_????   ", {"SM_Master   ", "SM_RSE      "}},
        {DEV_VR70, "MF_VR??   ", {"MF_VR70-4   ", "MF_VR70-1   ", "MF_VR70-2   ", "MF_VR70-3   "}},
        {DEV_QUEL, "MF_Quel?? ", {"MF_Quel-4   ", "MF_Quel-1   ", "MF_Quel-2   ", "MF_Quel-3   "}},
        {DEV_NORVEX_SD, "MF_YSD????", {"MF_NorvexSD-4", "MF_NorvexSD-1", "MF_NorvexSD-2", "MF_NorvexSD-3"}},
        {DEV_NORVEX_HD, "MF_YHD????", {"MF_NorvexHD-4", "MF_NorvexHD-1", "MF_NorvexHD-2", "MF_NorvexHD-3"}},
        // clang-format on
    };
    const EDeviceType type = GenericType(rawType);
    for (const Names& names : NAMES)
        if (names.type == type) {
            const std::size_t model = rawType - type * 16u;
            return model < names.known.size() && names.known[model] ? names.known[model] : names.unknown;
        }
    return "UNKNOWN   ";
}

// --- the table ---------------------------------------------------------------------------------------------------

static CDeviceTable* instance = nullptr;

CDeviceTable* CDeviceTable::GetInstance()
{
    if (instance != nullptr)
        return instance;
    if (sysDebugLevel > 1) {
        io::printf("CDeviceTable::GetInstance calls constructor\n");
        taskDelay(30);
    }
    instance = new CDeviceTable;
    return instance;
}

int CDeviceTable::DeleteInstance()
{
    CErrorBox::GetInstance()->WriteToLogFile("%s line %d: %s %s\n", __FILE_NAME__, __LINE__, taskName(0),
                                             "CDeviceTable::DeleteInstance");
    delete std::exchange(instance, nullptr);
    return OK;
}

CDeviceTable::CDeviceTable()
{
    entries.reserve(32);
    CEventManager::GetInstance()->CallByEvent(EV_PERIODIC_MESSAGES, {this, &CDeviceTable::PingPause});
}

CDeviceTable::~CDeviceTable()
{
    const TaskKeep keep;
    for (const int task : {fastPongTaskId, pingTaskId})
        if (task > 0)
            taskDelete(task);
    for (const int socket : {fastPongSocket, pingSocket})
        if (socket >= 0)
            io::close(socket);
    CEventManager::GetInstance()->DeleteFunction(EV_PERIODIC_MESSAGES, {this, &CDeviceTable::PingPause});
}

// The panel looks after the partners that it wants to have. Its own entry is what others have heard, where it has none
// until it works with them.
static u32 myMainframe() { return CIPAddress::GetInstance()->MyMFAddress(); }
static u32 mySidePanel() { return CIPAddress::GetInstance()->MySPAddress(); }

EDeviceType deviceAtMainframe()
{
    const ModelLock model;
    const auto device = CDeviceTable::GetInstance()->GetDeviceInfo(myMainframe());
    return device ? device->genericType : DEV_UNKNOWN;
}

CDeviceTable::Entry* CDeviceTable::find(u32 address)
{
    for (Entry& entry : entries)
        if (entry.info.ipAddr == address)
            return &entry;
    return nullptr;
}

std::optional<TDEVICE_INFO> CDeviceTable::GetDeviceInfo(u32 address) const
{
    traceCall("GetDeviceInfo");
    if (address == 0)
        return {};
    if (address == own.ipAddr)
        return own;
    const Entry* const entry = find(address);
    return entry ? std::optional(entry->info) : std::nullopt;
}

std::vector<TDEVICE_INFO> CDeviceTable::GetDevices(EDeviceType type) const
{
    traceCall("GetNextDevice");
    std::vector<TDEVICE_INFO> devices;
    for (const Entry& entry : entries)
        if (type == DEV_ANY || type == entry.info.genericType)
            devices.push_back(entry.info);
    return devices;
}

CDeviceTable::ErrorCounts CDeviceTable::GetDeviceErrorCount(u32 address) const
{
    traceCall("GetDeviceErrorCount");
    if (address == own.ipAddr)
        return ownErrors;
    const Entry* const entry = find(address);
    return entry ? entry->errors : ErrorCounts{};
}

void CDeviceTable::SetDeviceErrorCount(u32 address, ErrorCounts counts)
{
    traceCall("SetDeviceErrorCount");
    if (address == own.ipAddr)
        ownErrors = counts;
    else if (Entry* const entry = find(address))
        entry->errors = counts;
}

// --- devices come and go -----------------------------------------------------------------------------------------

void CDeviceTable::IAmCommand(EAnnounced who, std::span<const u8> data)
{
    traceCall("IAmCommand");
    constexpr std::size_t LONGEST_NAME = 32;
    Reader reader(data);
    TDEVICE_INFO info;
    Stored<u32> address;
    if (!reader.take(info.enetAddr) || !reader.take(address) || !reader.take(info.devType) || reader.rest().empty()) {
        SYSTEM_ERROR("I_AM cmd wrong");
        return;
    }
    info.ipAddr = address;
    info.genericType = GenericType(info.devType);
    info.devName = reader.takeText().substr(0, LONGEST_NAME);
    struct {
        Stored<u32> mainframe, sidePanel;
        u8 application;
    } partners;
    if (reader.take(partners)) {
        info.connectedAddr = partners.mainframe;
        info.attachedAddr = partners.sidePanel;
        info.appNo = partners.application;
    }
    if (who == OTHER) {
        addDevice(info);
        return;
    }
    own = info;
    updateErrorBits();
}

// The network of a mainframe has fewer. Whoever sends made-up announcements must not fill the memory, nor keep the
// panel from its partners, for whom there is always a place.
static constexpr std::size_t MOST_DEVICES = 256;

bool CDeviceTable::hasPlaceFor(u32 address)
{
    if (entries.size() < MOST_DEVICES || address == myMainframe() || address == mySidePanel())
        return true;
    if (!std::exchange(isFull, true))
        SYSTEM_ERROR("cannot Add Host");
    return false;
}

// Whoever announces himself anew starts with new statistics, but waits for his turn to be pinged: some do it so often
// that nobody else would have one, and who is gone would stay.
void CDeviceTable::addDevice(const TDEVICE_INFO& info)
{
    traceCall("AddHost");
    Entry fresh;
    fresh.info = info;
    fresh.sentAt = ticksUp();
    if (Entry* const known = find(info.ipAddr)) {
        fresh.sentAt = known->sentAt;
        fresh.lastErrno = known->lastErrno;
        fresh.isErrorLogged = known->isErrorLogged;
        fresh.errors = known->errors;
        *known = fresh;
        updateErrorBits();
        return;
    }
    if (!hasPlaceFor(info.ipAddr))
        return;
    entries.push_back(fresh);
    updateErrorBits();
    tellPanel();
}

void CDeviceTable::removeDevice(u32 address)
{
    traceCall("DeleteHost");
    const Entry* const entry = find(address);
    if (entry == nullptr) {
        SYSTEM_ERROR("cannot delete host");
        return;
    }
    const bool takesModules = isMainframe(entry->info.genericType);
    std::erase_if(entries, [&](const Entry& other) {
        const bool isItsModule = other.info.genericType == DEV_MODULE &&
                                 (other.info.connectedAddr == address || other.info.attachedAddr == address);
        return other.info.ipAddr == address || (takesModules && isItsModule);
    });
    isFull = false;
    if (address == myMainframe()) {
        CInitPhase* const initPhase = CInitPhase::GetInstance();
        if (asserted(initPhase, "pcInitPhase!= NULL"))
            initPhase->RestartPanelRequest();
    }
    updateErrorBits();
    tellPanel();
}

void CDeviceTable::Clear()
{
    traceCall("Clear");
    entries.clear();
    isFull = false;
}

void CDeviceTable::traceCall(const char* operation) const
{
    const char* const task = taskName(taskIdSelf());
    traceFrom(1, "\n%s %s %s", __FILE_NAME__, task != nullptr ? task : "", operation);
}

int CDeviceTable::pingableDevices() const
{
    return static_cast<int>(std::count_if(entries.begin(), entries.end(),
                                          [](const Entry& entry) { return entry.info.genericType != DEV_MODULE; }));
}

// What is wrong with the connections: the panel's lamp reads these bits.
void CDeviceTable::updateErrorBits()
{
    enum Bit : int { NO_DEVICES = 0, NO_MAINFRAME = 2, NO_SIDE_PANEL = 3 };
    sysErrorBitSet(NO_DEVICES, pingableDevices() == 0);
    if (own.ipAddr == 0)
        return;
    sysErrorBitSet(NO_MAINFRAME, !find(myMainframe()));
    const Entry* const sidePanel = find(mySidePanel());
    const bool isAttached =
        sidePanel && sidePanel->info.connectedAddr == myMainframe() && sidePanel->info.attachedAddr == own.ipAddr;
    sysErrorBitSet(NO_SIDE_PANEL, mySidePanel() != 0 && !isAttached);
}

void CDeviceTable::tellPanel()
{
    CCommandSender().Send(TO_SELF, AC_EVENT, PanelObject::ADDRESS, PanelObject::DevicesChanged);
}

// --- showing it --------------------------------------------------------------------------------------------------

void CDeviceTable::printDevice(const TDEVICE_INFO& info, int mode) const
{
    const char marker = info.ipAddr == own.ipAddr      ? '*'
                        : info.ipAddr == myMainframe() ? '>'
                        : info.ipAddr == mySidePanel() ? '#'
                                                       : ' ';
    const char* const type = deviceTypeName(info.devType);
    const auto& enet = info.enetAddr;
    if (mode == 1)
        io::printf("\n %c %15s %10s %3d %15s %15s %s", marker, dotted(info.ipAddr).c_str(), type, info.appNo,
                   dotted(info.connectedAddr).c_str(), dotted(info.attachedAddr).c_str(), info.devName.c_str());
    else
        io::printf("\n %c %15s %2X:%2X:%2X:%2X:%2X:%2X %10s %s", marker, dotted(info.ipAddr).c_str(), enet[0], enet[1],
                   enet[2], enet[3], enet[4], enet[5], type, info.devName.c_str());
}

// How it goes with the pings and the side panel.
void CDeviceTable::showCondition() const
{
    io::printf("\nDevice Table:\n=============\nAllocated: %d, known Devices: %d\nPingableHosts: %d",
               static_cast<int>(entries.capacity()), static_cast<int>(entries.size()), pingableDevices());
    io::printf("\nstartPing was %sreceived. ", pingTaskId > 0 ? "" : "NOT ");
    io::printf("Pinging is currently %s.", isPaused ? "DISABLED" : "enabled");
    const Entry* const sidePanel = find(mySidePanel());
    const bool isWrongConnected = sidePanel && sidePanel->info.connectedAddr != myMainframe();
    const bool isWrongAttached = sidePanel && sidePanel->info.attachedAddr != own.ipAddr;
    if (isWrongConnected || isWrongAttached)
        io::printf("\nsidePanelWrongConnected = %x \t sidePanelWrongAttached  = %x", isWrongConnected, isWrongAttached);
    if (isWrongAttached)
        io::printf("\nCP-atteched addr = %s\nSP-attached addr = %s\n", dotted(own.ipAddr).c_str(),
                   dotted(sidePanel->info.attachedAddr).c_str());
    if (triesWithoutDevices > 0)
        io::printf("\nsent T_TRY %d times.", triesWithoutDevices);
    if (fastPongErrno != 0 || pongsWithoutBuffer != 0 || pingsWithoutBuffer != 0 || iTryErrno != 0)
        io::printf("\nFastPongSocket: errno=%#x, ENOBUFs=%d;PingSocket: ENOBUFS=%d; I_TRY: errno=%#x ",
                   static_cast<unsigned>(fastPongErrno), pongsWithoutBuffer, pingsWithoutBuffer,
                   static_cast<unsigned>(iTryErrno));
}

void CDeviceTable::showPings() const
{
    if (own.ipAddr != 0)
        io::printf("\nPing statistics of %s", dotted(own.ipAddr).c_str());
    else
        io::printf("\nNo information about myself...");
    io::printf("\n=======================================\n\n %15s %12s %12s %12s errno", "IP Addr", "sentPings",
               "rcvdPongs", "wait time");
    for (const Entry& entry : entries)
        io::printf("\n %15s %12d %12d %12d %#x%s", dotted(entry.info.ipAddr).c_str(), entry.sentPings, entry.rcvdPongs,
                   entry.waitTime, static_cast<unsigned>(entry.lastErrno), entry.isWaiting ? " wait" : "");
}

void CDeviceTable::showDevices(int mode) const
{
    io::printf("\nNetwork Device Table\n====================\n");
    if (mode == 1)
        io::printf("\n %c %15s %10s %3s %15s %15s %s", ' ', "IP Addr", "Type", "App", "Connected", "Attached", "Name");
    else if (mode == 0)
        io::printf("\n C  IPAddress----- EnetAddress------ DevType----- DevName--------");
    if (own.ipAddr != 0)
        printDevice(own, mode);
    else
        io::printf("\nNo information about myself...");
    for (const Entry& entry : entries)
        printDevice(entry.info, mode);
}

void CDeviceTable::Show(int mode) const
{
    constexpr int PING_STATISTICS = 10;
    const ModelLock model;
    showCondition();
    mode == PING_STATISTICS ? showPings() : showDevices(mode);
    io::printf("\n");
}

int CDeviceTable::ShowType(const char* title, EDeviceType type) const
{
    const ModelLock model;
    const auto devices = GetDevices(type);
    io::printf("%s", title);
    for (const TDEVICE_INFO& info : devices)
        printDevice(info, 0);
    io::printf("\n");
    return static_cast<int>(devices.size());
}

bool CDeviceTable::OnShowState()
{
    constexpr char RULE[] = "\n---------------------------------------------------------------";
    io::printf("%s", RULE);
    Show(1);
    io::printf("\nFor information on EthernetAddresses call DevtabShow 0.");
    io::printf("\nFor information on Ping Statistics   call DevtabShow 10.%s", RULE);
    return true;
}

// --- shell -------------------------------------------------------------------------------------------------------

static void DevtabShow(int mode) { CDeviceTable::GetInstance()->Show(mode); }
static void DevtabSetPingInterval(int tenths) { CDeviceTable::GetInstance()->SetPingInterval(tenths); }
static void DevtabSetPongThreshold(int lost) { CDeviceTable::GetInstance()->SetPongThreshold(lost); }
static int showDevices(const char* title, EDeviceType type)
{
    return CDeviceTable::GetInstance()->ShowType(title, type);
}
static int DevtabShowEbox() { return showDevices("\n Show Ebox:\n", DEV_VQ70); }
static int DevtabShowCP() { return showDevices("\n Show CP:\n", DEV_PANEL); }
static int DevtabShowSP() { return showDevices("\n Show CP:\n", DEV_SIDE_PANEL); }

SHELL_COMMAND(DevtabShow);
SHELL_COMMAND(DevtabSetPingInterval);
SHELL_COMMAND(DevtabSetPongThreshold);
SHELL_COMMAND(DevtabShowEbox);
SHELL_COMMAND(DevtabShowCP);
SHELL_COMMAND(DevtabShowSP);
