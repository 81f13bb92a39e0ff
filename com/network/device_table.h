// The devices on the installation's network: they come when they announce themselves or answer a ping, and leave when
// they stop answering. A device that comes or leaves tells the panel at once, and losing the mainframe starts a new
// attachment. All of it under the model mutex.

#pragma once

#include "com/core/objects.h"
#include "com/messages/messages.h"
#include "platform/kernel/kernel.h"

#include <optional>
#include <string>
#include <vector>

enum EDeviceType : u8 {
    DEV_VQ70 = 0,
    DEV_PANEL = 1,
    DEV_UNKNOWN = 2,
    DEV_SIDE_PANEL = 3,
    DEV_MODULE = 4,  // of a mainframe; is never pinged and leaves with it
    DEV_VR70 = 5,
    DEV_QUEL = 6,
    DEV_NORVEX_SD = 7,  // these two have a RAM recorder
    DEV_NORVEX_HD = 8,
    DEV_ANY = 0xFF,
};
EDeviceType GenericType(u8 rawType);
const char* deviceTypeName(u8 rawType);

struct TDEVICE_INFO {
    std::array<u8, 6> enetAddr{};
    u32 ipAddr = 0;         // network order, as all addresses
    u32 connectedAddr = 0;  // the mainframe that the device works with
    u32 attachedAddr = 0;   // a panel's side panel, and the other way round
    EDeviceType genericType = DEV_UNKNOWN;
    u8 devType = 0;  // as announced
    u8 appNo = 0;
    std::string devName;  // up to 32 characters
};

class CDeviceTable : public CObject {
public:
    static CDeviceTable* GetInstance();
    static int DeleteInstance();

    enum EAnnounced : bool { OTHER, MYSELF };
    void IAmCommand(EAnnounced who, std::span<const u8> data);  // an announcement, by this panel or another device
    void Clear();                                               // but for the panel itself

    u32 GetMyIpAddr() const { return own.ipAddr; }  // 0 until the panel has announced itself
    bool DeviceExists(u32 address) const { return GetDeviceInfo(address).has_value(); }
    std::optional<TDEVICE_INFO> GetDeviceInfo(u32 address) const;            // also of the panel itself
    std::vector<TDEVICE_INFO> GetDevices(EDeviceType type = DEV_ANY) const;  // the others

    struct ErrorCounts {
        int all = 0, fatal = 0;
    };
    ErrorCounts GetDeviceErrorCount(u32 address) const;
    void SetDeviceErrorCount(u32 address, ErrorCounts counts);

    // --- pings, a cycle each interval ---

    void StartPing();
    void PongCommand(std::span<const u8> data);  // an answer that came as a message
    void Doubt(u32 address);  // a transfer has failed: a device that doesn't answer a few pings either has gone
    void SetPingInterval(int tenthsOfASecond) { pingInterval = tenthsOfASecond; }  // 0: no pings
    void SetPongThreshold(int lostPongs) { pongThreshold = lostPongs; }            // 0: nobody is ever removed
    void PingPause(Arg isOn, Arg, Arg) { isPaused = isOn == 0; }

    void Show(int mode) const;  // 0 with Ethernet addresses, 1 with partners, 10 statistics of the pings
    int ShowType(const char* title, EDeviceType type) const;  // answers how many there are
    void ClassTest(int level);
    const char* GetName() const override { return "DEVTAB"; }
    bool OnShowState() override;

private:
    struct Entry {
        TDEVICE_INFO info;
        u32 sentPings = 0, rcvdPongs = 0, lostPongs = 0;
        bool isWaiting = false;  // for a pong
        s64 sentAt = 0;          // tick of the last ping, or of the announcement
        int waitTime = 0;        // ticks that the last answer took
        u16 sequence = 0;        // of the last ping
        int lastErrno = 0;
        bool isErrorLogged = false;
        ErrorCounts errors;
    };

    CDeviceTable();
    ~CDeviceTable() override;

    Entry* find(u32 address);
    const Entry* find(u32 address) const { return const_cast<CDeviceTable*>(this)->find(address); }
    bool hasPlaceFor(u32 address);
    void addDevice(const TDEVICE_INFO& info);
    void removeDevice(u32 address);
    void updateErrorBits();
    void tellPanel();
    int pingableDevices() const;

    int ticksToNextCycle() const;
    void pingTask();
    void runCycle();
    void followAddress();
    void removeSilentDevices();
    void pingSome();
    void sendPing(Entry& entry);
    void sendITry(EMsgBoxAddrKind kind, u32 device);  // for devices that may have announced themselves unheard
    void receivePongs();
    void takePong(u32 address, u16 sequence);
    void fastPongTask();
    bool openFastPong();
    void answerPing();

    void traceCall(const char* operation) const;
    void showCondition() const;
    void showPings() const;
    void showDevices(int mode) const;
    void printDevice(const TDEVICE_INFO& info, int mode) const;

    TDEVICE_INFO own;
    ErrorCounts ownErrors;
    std::vector<Entry> entries;
    bool isFull = false;  // has been reported

    int pingInterval = 10;  // tenths of a second
    int pongThreshold = 6;
    bool isPaused = false;
    bool isLoopback = false;  // the self-test answers its pings itself
    s64 lastCycle = 0;
    u32 addressBefore = 0;  // in the last cycle
    u16 lastSequence = 0;
    int triesWithoutDevices = 0;

    int pingTaskId = 0, fastPongTaskId = 0;
    int pingSocket = -1, fastPongSocket = -1;
    int pingsWithoutBuffer = 0, pongsWithoutBuffer = 0;
    int fastPongErrno = 0, iTryErrno = 0;
    bool isFastPongErrorLogged = false;
};

// What has been heard of at the mainframe's address, or DEV_UNKNOWN. The program that starts the panel's software finds
// this function by its name.
EDeviceType deviceAtMainframe();
