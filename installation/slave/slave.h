// The installation slave runs on every device. It tells the installation master who the device is and how it does, and
// carries out what the master asks: settings, software for one of the two application partitions, boot files,
// programmable logic.
//
// Its receiver does one thing after the other. Only boot files and logic take so long that they have tasks of their
// own.

#pragma once

#include "installation/slave/environment.h"
#include "installation/transport/station.h"
#include "platform/kernel/kernel.h"

#include <optional>

class CSlave : public Y2YStation {
public:
    static CSlave* GetInstance();

    bool Init();
    void StartProcessing();

private:
    // A request that changes one value. The answer tells the value that is in force then.
    struct Setting {
        Y2YCommand command;
        Fault (CSlave::*set)(Reader& data);
        bool isToldToAll;           // the master may look for the device at its old address
        bool waitsForInstallation;  // it would cut the copy off
    };
    static const Setting SETTINGS[];

    // Boot files are exchanged for those of a partition, where they differ or all.
    struct BootWork {
        int partition;
        int compare = 1;
        bool isForced = false;
        bool movesEnvironment = false;

        Fault fault{};  // how it ended
        ECCIMSlaveInstResult result = SLAVE_INSTALLED;
    };

    // --- what the master asks ---

    void received(const Y2YDatagram& datagram) override;
    void takeRequest(const Y2YDatagram& request);
    void takeInternal(const Y2YDatagram& datagram);
    void change(const Setting& setting, const Y2YDatagram& request);
    Fault reset(const Y2YDatagram& request) const;
    static Fault reinitialise(u32 components);

    // --- what it tells: to an address, and nobody has the address 0 ---

    void tell(Y2YCommand what, u32 to = Y2Y_EVERYBODY) const;
    void tellEmergency(u32 to = Y2Y_EVERYBODY) const;
    void tellFault(const Fault& fault, u32 to) const;
    void tellLogic(Y2YCommand what, s32 value, s32 failure = 0, const std::string& part = {}) const;
    Y2YAliveRecord aboutMe() const;

    // --- how the device does ---

    void check();
    void setEmergency(u32 bit, bool isSo) { emergency = isSo ? emergency | bit : emergency & ~bit; }
    void checkTask();
    void checkRound();

    // --- settings ---

    Fault setDate(Reader& data);
    Fault setAddress(Reader& data);
    Fault setNetmask(Reader& data);
    Fault setGateway(Reader& data);
    Fault setPseudoAddress(Reader& data);
    Fault setPseudoNetmask(Reader& data);
    Fault setPseudoGateway(Reader& data);
    Fault setDeviceName(Reader& data);
    Fault setApplicationId(Reader& data);
    bool claimAddress();  // false: another device has it
    bool isAddressReported() const;

    // --- software ---

    bool isInstalling() const { return installing >= 0; }
    Fault prepareInstallation(const Y2YDatagram& request);
    Fault emptyPartition(int partition, int version, u8 patch, u32 master);
    void finishInstallation(const Y2YDatagram& request);
    Fault takeCopy();
    void endInstallation(ECCIMSlaveInstResult result, const Fault& fault = {});
    Fault activate(int partition);
    Fault activateOnRequest(const Y2YDatagram& request);
    Fault reinstallBootFiles(const Y2YDatagram& request);
    Fault startBootWork(const BootWork& work);
    void bootFileTask();

    // --- programmable logic ---

    bool updateLogicAfterRestart();
    int updateLogic(bool isForced);  // answers a LogicFailure, like the next
    int program(const std::string& image, const std::string& part);
    void logicProgressTask();

    SEM_ID addressLock = nullptr;  // one change or check of the own address at a time
    SEM_ID started = nullptr, goOn = nullptr;
    int logRing = -1;  // of the lines that complain of another device with the own address

    u32 emergency = 0;
    u16 status = 0, toldStatus = 0;  // ECCIMSlaveStatus
    int resetCode = 0;

    int installing = -1;  // the partition that is being installed
    bool isFinishing = false;
    std::optional<SavedEnvironment> environment;
    std::optional<BootWork> bootWork;
    u32 requester = 0;  // who is answered when the long work ends

    std::string programmedPart;
    SEM_ID programmed = nullptr;
};

extern int slaveDebug;  // bits: 0x2 all that is received, 0x4 installations, 0x80 complaints about the own address

int runningPartition();              // of CIMPartitionNames; -1 when unknown
void failUnfinishedInstallations();  // marks a partition as failed whose installation didn't come to its end
