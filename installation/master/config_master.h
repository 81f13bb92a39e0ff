// The installation master as others see it: all devices of the installation network, in slots from 0 to 23, and what
// can be done with them. Requests only leave; the device's answer changes the slot later, and a task event says so.
//
//     CConfigMasterIfc* master = CConfigMasterIfc::GetInstance();      null while there is none
//     master->Connect(taskIdSelf());                                   this task is told of changes, beside others
//
// Every operation on a slot answers false (or 0) when no device is in it, and the values are untouched then. Addresses
// are dotted texts.

#pragma once

#include "platform/kernel/numbers.h"

// What changed in a slot, collected for each connected task until it calls GetSlaveEvents.
enum ECMIfcSlaveEventMasks : u32 {
    SLAVE_DATE = 0x1,
    SLAVE_MAC = 0x2,  // a new device
    SLAVE_IP_ADDRESS = 0x4,
    SLAVE_NETMASK = 0x8,
    SLAVE_DEVICE_TYPE = 0x10,
    SLAVE_RACK_TYPE = 0x20,
    SLAVE_DEVICE_NAME = 0x80,
    SLAVE_COMMON_STATUS = 0x100,
    SLAVE_CURRENT_PARTITION = 0x200,
    SLAVE_PARTITION_STATUS = 0x400,
    SLAVE_PARTITION_VERSIONS = 0x800,
    SLAVE_KERNEL_VERSIONS = 0x1000,
    SLAVE_APPLICATION_ID = 0x2000,
    SLAVE_SERIAL_NUMBER = 0x4000,
    SLAVE_GATEWAY = 0x8000,
    SLAVE_PROGRESS = 0x100000,
    SLAVE_INSTALLATION_FINISHED = 0x200000,
    SLAVE_LOGIC_UPDATE_BEGINS = 0x400000,
    SLAVE_LOGIC_UPDATE_ENDS = 0x800000,
    SLAVE_EMERGENCY = 0x1000000,
    SLAVE_ERROR = 0x10000000,
};

// The events of a connected task. The bits from 0 on name the slots that changed.
enum ECMIfcTaskEvents : u32 {
    MASTER_MASS_STORAGE = 0x1000000,  // a stick came or went
    MASTER_SLAVE_DELETED = 0x2000000,
    MASTER_ERROR = 0x10000000,
};

class CConfigMasterIfc {
public:
    static constexpr int SLOTS = 24;

    static CConfigMasterIfc* GetInstance();

    virtual bool Connect(int task) = 0;  // It is told at once of all devices there are. -1 disconnects all tasks
    virtual bool GetMasterError(u32* code, char* text) = 0;  // text: 256 characters
    virtual bool RescanSlaves() = 0;
    virtual bool RequestSlaveData(int slot) = 0;
    virtual u32 GetSlaveEvents(int slot) = 0;  // of the calling task, and clears them
    virtual u8 GetSlaveCount() = 0;

    virtual bool SendDate(int slot, int year, int month, int day, int hour, int minute, int second) = 0;
    virtual bool SendDateToAllSlaves(int year, int month, int day, int hour, int minute, int second) = 0;
    virtual bool SendNetworkParameter(int slot, const char* address, int netmask, const char* gateway) = 0;
    virtual bool SendIPAddress(int slot, const char* address) = 0;
    virtual bool SendNetmask(int slot, int netmask) = 0;
    virtual bool SendGateway(int slot, const char* gateway) = 0;
    virtual bool SendDeviceName(int slot, const char* name) = 0;  // 20 characters count

    virtual bool GetMACAddress(int slot, u8* address) = 0;   // six bytes
    virtual bool GetIPAddress(int slot, char* address) = 0;  // 22 characters
    virtual bool GetNetmask(int slot, int* netmask) = 0;
    virtual bool GetGateway(int slot, char* gateway) = 0;  // 20 characters
    virtual bool GetDeviceType(int slot, u8* group, u16* type) = 0;
    virtual bool GetRackType(int slot, u16* type) = 0;
    virtual bool GetDeviceName(int slot, char* name) = 0;  // 21 characters
    virtual bool GetCommonStatus(int slot, u16* status) = 0;
    virtual bool GetCurrentPartition(int slot, u8* partition) = 0;
    virtual bool GetPartitionStatus(int slot, int partition, u16* status) = 0;  // partition 1 or 2
    virtual bool GetAppVersion(int slot, int partition, u16* version, u8* patch) = 0;
    virtual bool GetKernelVersion(int slot, u16* bootRom, u16* bootRomPatch, u16* kernel, u16* kernelPatch,
                                  u16* modules, u16* modulesPatch) = 0;
    virtual bool RequestDate(int slot) = 0;
    // The device's clock now, as it runs on since the device told it.
    virtual bool GetDate(int slot, int* year, int* month, int* day, int* hour, int* minute, int* second) = 0;
    virtual bool GetEmergencyStatus(int slot, u32* status) = 0;
    virtual bool GetSlaveError(int slot, u32* code, char* text) = 0;  // 128 characters

    // Version 0 is the newest one on the stick. A device that waits before an update of its logic only goes on.
    virtual bool StartInstallation(int slot, u16 version, u8 partition) = 0;
    virtual bool AbortInstallation(int slot) = 0;
    // In percent, and -1: none, -2: finished, an update of the logic follows after the restart, -3: the same, and it is
    // doubtful how that ends. The text has 64 characters.
    virtual bool GetInstallationProgress(int slot, char* text, int* progress) = 0;
    virtual bool ActivatePartition(int slot, u8 partition, u8 withBootFiles) = 0;
    virtual bool ReinstallBootfiles(int slot) = 0;
    virtual bool SendReset(int slot, u8 kind) = 0;  // 1 software, 2 hardware, 3 into the update of the logic
    virtual bool SendReInit(int slot, u32 components) = 0;

    virtual bool SendApplicationID(int slot, u16 id) = 0;
    virtual bool GetApplicationID(int slot, u16* id) = 0;
    virtual bool GetAllApplicationIDs(u16* ids, int* count) = 0;                    // on the stick: up to 32,
    virtual bool GetAllVersionsForUpdate(int slot, u16* versions, int* count) = 0;  // and up to 16
    virtual bool MassStorageDevicePresent() = 0;
    virtual bool InstallationSourcePresent() = 0;  // a stick with something to install
    virtual bool GetSerialNo(int slot, u16* number) = 0;

protected:
    ~CConfigMasterIfc() = default;
};
