// The data that the board's SNMP agent shows to network management. The panel fills it and reads back what a manager
// may change: trap targets, asset tag, contact and location. Single words are written without a lock.
#pragma once

#include "platform/kernel/numbers.h"

#include <cstddef>

// Texts end with a zero. An address is in network byte order. `text` is a number that the panel gives to its own buffer
// with the longer description, 0 when there is none.

struct SnmpModuleData {
    u32 index;
    u32 type;
    u32 typeIndex;
    u32 slotIndex;
    u16 ryCode;
    u16 firmwareRevision;
    u16 hardwareRevision;
    u16 reserved;
    u32 number;  // index + 1
    char description1[25];
    char description2[26];
    u8 reserved2;
    u32 value;
    char revision[28];
    u32 status;
    u32 statusInfo;
    u32 text;
};

struct SnmpFanData {
    u32 index;
    u32 type;
    u32 typeIndex;
    u32 unit;  // index + 1
    char description[256];
    u32 status;
    u32 statusInfo;
};

struct SnmpPowerSupplyData {
    u32 index;
    u32 type;
    u32 typeIndex;
    u32 unit;  // index + 1
    char description[256];
    u32 status;
    u32 statusInfo;
    u32 text;
};

struct SnmpTemperatureData {
    u32 index;
    u32 type;
    u32 threshold;
    u32 hysteresis;
    u32 value;
    u32 sensor;  // index + 1
    char description[256];
    u32 status;
    u32 statusInfo;
};

struct SnmpReferenceData {
    u32 format;
    u32 rate;
    u8 state;  // 1 fault, 2 good
    u8 one;    // always 1
    u8 reserved[2];
    u32 status;
    u32 statusInfo;
    u32 text;
};

struct SnmpNetworkData {
    u32 index;
    char name[16];
    u32 address;
    u32 mask;
    u32 gateway;
    u32 type;
};

struct SnmpTrapTarget {
    u32 address;
    char community[64];
    u32 status;  // 1 active, 2 not
    u32 reserved;
};

struct SnmpDeviceData {
    char layout[12];  // "16APR2005", written by the board
    u32 deviceGroup;
    u32 deviceType;
    u32 rackType;
    char deviceName[64];
    u32 deviceState;  // 1 good, 3 fault
    u32 panelState;   // 2 good, 8 fault
    char description1[65];
    char description2[65];
    u8 reserved[2];
    u32 deviceKind;
    char description3[65];
    char assetTag[65];
    u8 reserved2[518];
    u32 nextTrapTarget;  // number (1 to 4) of the first target that is not active, 0 when all are
    SnmpTrapTarget trapTargets[4];
    SnmpFanData fanSummary;
    SnmpTemperatureData temperatureSummary;
    SnmpModuleData modules[20];
    u32 moduleCount;
    SnmpPowerSupplyData powerSupplies[8];
    u32 powerSupplyCount;
    SnmpFanData fans[20];
    u32 fanCount;
    SnmpTemperatureData temperatures[32];
    u32 temperatureCount;
    SnmpReferenceData reference;
    SnmpNetworkData networks[4];
    u32 networkCount;
    u32 kernelVersion[2];
    u32 applicationVersion[2];
};

static_assert(sizeof(SnmpModuleData) == 124 && offsetof(SnmpModuleData, number) == 24 &&
              offsetof(SnmpModuleData, description2) == 53 && offsetof(SnmpModuleData, value) == 80 &&
              offsetof(SnmpModuleData, status) == 112);
static_assert(sizeof(SnmpFanData) == 280 && offsetof(SnmpFanData, status) == 272);
static_assert(sizeof(SnmpPowerSupplyData) == 284 && offsetof(SnmpPowerSupplyData, text) == 280);
static_assert(sizeof(SnmpTemperatureData) == 288 && offsetof(SnmpTemperatureData, description) == 24);
static_assert(sizeof(SnmpReferenceData) == 24 && offsetof(SnmpReferenceData, status) == 12);
static_assert(sizeof(SnmpNetworkData) == 36 && offsetof(SnmpNetworkData, address) == 20);
static_assert(sizeof(SnmpTrapTarget) == 76 && offsetof(SnmpTrapTarget, status) == 68);
static_assert(offsetof(SnmpDeviceData, deviceGroup) == 12 && offsetof(SnmpDeviceData, deviceType) == 16 &&
              offsetof(SnmpDeviceData, rackType) == 20 && offsetof(SnmpDeviceData, deviceName) == 24 &&
              offsetof(SnmpDeviceData, deviceState) == 88 && offsetof(SnmpDeviceData, panelState) == 92 &&
              offsetof(SnmpDeviceData, description1) == 96 && offsetof(SnmpDeviceData, description2) == 161 &&
              offsetof(SnmpDeviceData, deviceKind) == 228 && offsetof(SnmpDeviceData, description3) == 232 &&
              offsetof(SnmpDeviceData, assetTag) == 297 && offsetof(SnmpDeviceData, nextTrapTarget) == 880 &&
              offsetof(SnmpDeviceData, trapTargets) == 884 && offsetof(SnmpDeviceData, fanSummary) == 1188 &&
              offsetof(SnmpDeviceData, temperatureSummary) == 1468 && offsetof(SnmpDeviceData, modules) == 1756 &&
              offsetof(SnmpDeviceData, moduleCount) == 4236 && offsetof(SnmpDeviceData, powerSupplies) == 4240 &&
              offsetof(SnmpDeviceData, powerSupplyCount) == 6512 && offsetof(SnmpDeviceData, fans) == 6516 &&
              offsetof(SnmpDeviceData, fanCount) == 12116 && offsetof(SnmpDeviceData, temperatures) == 12120 &&
              offsetof(SnmpDeviceData, temperatureCount) == 21336 && offsetof(SnmpDeviceData, reference) == 21340 &&
              offsetof(SnmpDeviceData, networks) == 21364 && offsetof(SnmpDeviceData, networkCount) == 21508 &&
              offsetof(SnmpDeviceData, kernelVersion) == 21512 && sizeof(SnmpDeviceData) == 21528);

extern "C" {

// Null when the board has no agent.
SnmpDeviceData* sysSNMPDeviceData();

// Texts of up to 127 characters, kept over restarts; 0 or ERROR.
int sysSNMPContactGet(char* text, int size);
int sysSNMPContactSet(const char* text);
int sysSNMPLocationGet(char* text, int size);
int sysSNMPLocationSet(const char* text);

// Notifications, one call for each trap target, 0 to 3; only active ones are served. Severity 4 is no condition, 5 and
// 6 are two grades of one. None of them waits.
void sysSNMPSendModuleStatusChanged(int target, int severity, int index, int typeIndex, const char* description1,
                                    const char* description2, int status, const char* text);
void sysSNMPSendPowerSupplyStatusChanged(int target, int severity, int index, int unit, const char* description,
                                         int status);
void sysSNMPSendFanStatusChanged(int target, int severity, int status);
void sysSNMPSendTempStatusChanged(int target, int severity, int status);
void sysSNMPSendReferenceStatusChanged(int target, int severity, int status);
void sysSNMPSendDeviceStateChanged(int target, int state);
void sysSNMPSendPanelStateChanged(int target, int severity, const char* deviceName, int state);
}
