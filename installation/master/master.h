// The installation master: finds the devices of the installation network, asks each every five seconds whether it is
// still there, and keeps what they tell. A device that doesn't answer three times in a row is taken out.

#pragma once

#include "installation/master/config_master.h"
#include "installation/master/ftp_client.h"
#include "installation/transport/station.h"
#include "platform/kernel/kernel.h"

#include <vector>

class CMaster : public Y2YStation, public CConfigMasterIfc {
public:
    static CMaster* GetInstance();
    static CMaster* existing() { return m_pTheInstance; }

    bool Init();
    void StartProcessing();
    void ShowDB() const;
    void ShowDBEntry(int slot) const;

    // --- what the interface offers ---

    bool Connect(int task) override;
    bool GetMasterError(u32* code, char* text) override;
    bool RescanSlaves() override { return requestSlaves(); }
    bool RequestSlaveData(int slot) override { return request(slot, Y2Y_FULL_ALIVE, u8{0}); }
    u32 GetSlaveEvents(int slot) override;
    u8 GetSlaveCount() override;

    bool SendDate(int slot, int year, int month, int day, int hour, int minute, int second) override;
    bool SendDateToAllSlaves(int year, int month, int day, int hour, int minute, int second) override;
    bool SendNetworkParameter(int slot, const char* address, int netmask, const char* gateway) override;
    bool SendIPAddress(int slot, const char* address) override;
    bool SendNetmask(int slot, int netmask) override;
    bool SendGateway(int slot, const char* gateway) override;
    bool SendDeviceName(int slot, const char* name) override;

    bool GetMACAddress(int slot, u8* address) override;
    bool GetIPAddress(int slot, char* address) override;
    bool GetNetmask(int slot, int* netmask) override;
    bool GetGateway(int slot, char* gateway) override;
    bool GetDeviceType(int slot, u8* group, u16* type) override;
    bool GetRackType(int slot, u16* type) override;
    bool GetDeviceName(int slot, char* name) override;
    bool GetCommonStatus(int slot, u16* status) override;
    bool GetCurrentPartition(int slot, u8* partition) override;
    bool GetPartitionStatus(int slot, int partition, u16* status) override;
    bool GetAppVersion(int slot, int partition, u16* version, u8* patch) override;
    bool GetKernelVersion(int slot, u16* bootRom, u16* bootRomPatch, u16* kernel, u16* kernelPatch, u16* modules,
                          u16* modulesPatch) override;
    bool RequestDate(int slot) override { return request(slot, Y2Y_DATE_REQUEST); }
    bool GetDate(int slot, int* year, int* month, int* day, int* hour, int* minute, int* second) override;
    bool GetEmergencyStatus(int slot, u32* status) override;
    bool GetSlaveError(int slot, u32* code, char* text) override;

    bool StartInstallation(int slot, u16 version, u8 partition) override;
    bool AbortInstallation(int slot) override;
    bool GetInstallationProgress(int slot, char* text, int* progress) override;
    bool ActivatePartition(int slot, u8 partition, u8 withBootFiles) override;
    bool ReinstallBootfiles(int slot) override;
    bool SendReset(int slot, u8 kind) override { return request(slot, Y2Y_RESET, kind); }
    bool SendReInit(int slot, u32 components) override;

    bool SendApplicationID(int slot, u16 id) override { return request(slot, Y2Y_APPLICATION_ID, u16(id)); }
    bool GetApplicationID(int slot, u16* id) override;
    bool GetAllApplicationIDs(u16* ids, int* count) override;
    bool GetAllVersionsForUpdate(int slot, u16* versions, int* count) override;
    bool MassStorageDevicePresent() override { return !source.empty(); }
    bool InstallationSourcePresent() override { return !versions.empty() && !applicationIds.empty(); }
    bool GetSerialNo(int slot, u16* number) override;

private:
    struct Slave {
        bool isValid = false;
        int aliveCounter = 3;  // rounds until it counts as gone
        Mac mac{};
        u32 address = 0;
        Y2YAliveRecord about;
        Y2YDate date;
        s64 dateTick = 0;  // when the device told it
        u32 emergency = 0;
        LastError error;
        u32 events = 0;        // that no listener has heard of yet
        bool isLocal = false;  // on the master's own board

        // A device with a second network device has a second slot for it. Orders to that one go to the device.
        bool isPseudo = false;
        int linked = -1;

        std::string progressText;
        int progress = -1;
        bool updatesLogic = false;  // and may wait for the word to go on with that

        int rounds = 0;  // in which it has answered since the present step of an update or an installation began

        // An installation: where from, where to, and the copy between the two.
        std::string package, destination;
        u16 version = 0;
        u8 patch = 0;
        u8 wantedPartition = 0;
        bool isViaFtp = true;      // else the destination is a mount of the device's partition
        bool isPreparing = false;  // asked to get ready, and hasn't answered yet
        int partition = PARTITION_1;
        ECCIMMasterInstResult copyResult = MASTER_COPY_DONE;
        bool isAborted = false;
        bool hasTask = false;        // which copies, or asks whether the device lets a copy in
        bool isTaskStopped = false;  // asks it to end
        SEM_ID taskEnded = nullptr;
        CUniFtp ftp;
    };

    struct Listener {
        int task;
        std::array<u32, SLOTS> events{};  // of each slot, since the task last asked for them
    };

    Slave* slave(int slot, const char* operation = nullptr);  // null: there is none, and the operation says so
    const Slave* slave(int slot) const { return const_cast<CMaster*>(this)->slave(slot); }
    template <class Read>
    bool read(int slot, Read read) const  // false when no device is in the slot
    {
        const Slave* const found = slave(slot);
        if (found != nullptr)
            read(*found);
        return found != nullptr;
    }
    int findSlave(const Mac& mac) const;
    int addSlave(const Mac& mac, const Mac& pseudoMac);
    void enter(int slot, const Mac& mac);
    void clear(int slot);
    bool deleteSlave(int slot);

    // --- what devices tell ---

    void received(const Y2YDatagram& datagram) override;
    void takeEmergency(Slave& from, const Y2YDatagram& datagram);
    void takeReply(int slot, const Y2YDatagram& datagram);
    void takePseudoReply(const Slave& device, const Y2YDatagram& datagram);
    void takeError(int slot, const Y2YDatagram& datagram);
    void takeInternal(const Y2YDatagram& datagram);
    void takeInformation(int slot, const Y2YDatagram& datagram);
    static void learn(Slave& slave, const Y2YAliveRecord& news);
    static void learnAddress(Slave& slave, u32 address);

    // --- what is asked of them ---

    template <Storable... Values>
    bool request(int slot, Y2YCommand command, const Values&... values)
    {
        const Slave* const to = slave(slot);
        return to != nullptr && send(Y2Y_REQUEST, command, {.address = to->address}, values...);
    }
    bool requestSlaves() { return send(Y2Y_REQUEST, Y2Y_FULL_ALIVE, {}, u8{0}); }
    bool sendPseudo(int slot, const char* operation, Y2YCommand command, Stored<u32> value);

    // --- supervision ---

    void aliveCheckTask();
    void checkSlave(int slot);
    static constexpr int ROUNDS_A_MINUTE = 12;
    void urge(int slot);
    void storageCheckTask();
    void notify(u32 events) const;
    void notifySlot(int slot);
    void tellStatus(int slot);
    void setProgress(int slot, int progress, const std::string& text = {}, u32 moreEvents = 0);
    bool fail(const LastError& newError);  // tells the operator, and answers false

    // --- installation ---

    inline static const LastError START_FAILED{ERR_MASTER_INSTALLATION, "start of installation failed"};
    void scanSource();
    Fault choosePackage(int slot, u16 version, u8 partition);
    void checkTask(int slot);
    Fault checkDevice(int slot);
    bool prepareInstallation(int slot);
    bool startCopy(int slot, const std::string& destination);
    bool startTask(int slot, void (*entry)(CMaster*, int));
    static void endTask(Slave& of);
    void copyTask(int slot);
    Fault copyPackage(int slot);
    Fault copyFiles(int slot);
    bool makeDirectory(Slave& to, const std::string& directory) const;
    bool copyFile(Slave& to, const std::string& from, const std::string& target) const;
    static void breakCopy(Slave& to);
    void finishCopy(int slot);
    static bool isFinishing(const Slave& device);  // the copy is whole, and the device does the rest
    bool finishInstallation(int slot, ECCIMMasterInstResult result);
    void seekEnd(int slot, const Y2YAliveRecord& now);
    void takeEnd(int slot, u8 result);
    void endInstallation(int slot, u8 result);
    void endActivation(int slot, bool isDone);

    static CMaster* m_pTheInstance;

    std::array<Slave, SLOTS> slaves;
    std::vector<Listener> listeners;
    LastError masterError;
    std::string source;  // the stick's directory, empty without one
    std::vector<u16> applicationIds, versions;
};

extern bool installViaFtp;  // for later installations
