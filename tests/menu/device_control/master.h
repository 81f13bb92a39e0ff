// An installation network of stand-ins for the menus' tests, without the network.
#pragma once

#include "menu/device_control/devices.h"

#include <cstring>

struct Device {
    int group = 0;
    u16 type = 0, rack = 0;
    std::string name, address;
    u16 status = APPLICATION_RUNS, version = 693;
    u32 emergency = 0;
    int progress = -1;
    u8 mac = 1;
};

// Answers like the installation master, and writes down what it is asked to do.
class Master final : public CConfigMasterIfc {
public:
    std::map<int, Device> devices;
    std::string orders;
    std::vector<u16> versions{690, 693};
    bool hasStick = true;  // with something to install, if there are versions
    int menu = 0;          // the task that is told of changes
    std::string error = "No stick";
    u32 errorCode = 0xE2000001;  // of devices
    u32 events[SLOTS]{};

    std::string take() { return std::exchange(orders, {}); }

private:
    template <class... Values>
    bool order(const char* pattern, Values... values)
    {
        char text[128];
        std::snprintf(text, sizeof text, pattern, values...);
        orders += (orders.empty() ? "" : ", ") + std::string(text);
        return true;
    }
    template <class Read>
    bool about(int slot, Read read)
    {
        const auto found = devices.find(slot);
        if (found != devices.end())
            read(found->second);
        return found != devices.end();
    }

    // clang-format off
    bool Connect(int task) override { menu = task; return true; }
    bool GetMasterError(u32* code, char* text) override { *code = 0xE1000003; std::strcpy(text, error.c_str()); return true; }
    bool RescanSlaves() override { return order("rescan"); }
    bool RequestSlaveData(int) override { return true; }
    u32 GetSlaveEvents(int slot) override { return std::exchange(events[slot], 0u); }
    u8 GetSlaveCount() override { return static_cast<u8>(devices.size()); }
    bool SendDate(int s, int y, int m, int d, int h, int i, int c) override { return order("date %d %d-%d-%d %d:%d:%d", s, y, m, d, h, i, c); }
    bool SendDateToAllSlaves(int y, int, int, int, int, int) override { return order("dates %d", y); }
    bool SendNetworkParameter(int, const char*, int, const char*) override { return true; }
    bool SendIPAddress(int s, const char* a) override { return order("address %d %s", s, a); }
    bool SendNetmask(int s, int mask) override { return order("netmask %d %x", s, mask); }
    bool SendGateway(int s, const char* a) override { return order("gateway %d %s", s, a); }
    bool SendDeviceName(int s, const char* n) override { return order("name %d %s", s, n); }
    bool GetMACAddress(int s, u8* to) override { return about(s, [&](Device& d) { std::ranges::copy(std::array<u8, 6>{2, 0, 0, 0, 0, d.mac}, to); }); }
    bool GetIPAddress(int s, char* to) override { return about(s, [&](Device& d) { std::strcpy(to, d.address.c_str()); }); }
    bool GetNetmask(int s, int* to) override { return about(s, [&](Device&) { *to = static_cast<int>(0xFFFFFF00u); }); }
    bool GetGateway(int s, char* to) override { return about(s, [&](Device&) { std::strcpy(to, "10.0.0.1"); }); }
    bool GetDeviceType(int s, u8* g, u16* t) override { return about(s, [&](Device& d) { *g = static_cast<u8>(d.group); *t = d.type; }); }
    bool GetRackType(int s, u16* to) override { return about(s, [&](Device& d) { *to = d.rack; }); }
    bool GetDeviceName(int s, char* to) override { return about(s, [&](Device& d) { std::strcpy(to, d.name.c_str()); }); }
    bool GetCommonStatus(int s, u16* to) override { return about(s, [&](Device& d) { *to = d.status; }); }
    bool GetCurrentPartition(int s, u8* to) override { return about(s, [&](Device&) { *to = 2; }); }
    bool GetPartitionStatus(int s, int, u16* to) override { return about(s, [&](Device&) { *to = 2; }); }
    bool GetAppVersion(int s, int p, u16* v, u8* c) override { return about(s, [&](Device& d) { *v = d.version; *c = p == 1 ? 2 : 0; }); }
    bool GetKernelVersion(int s, u16* b, u16*, u16* k, u16*, u16* m, u16*) override { return about(s, [&](Device&) { *b = 12, *k = 34, *m = 56; }); }
    bool RequestDate(int) override { return true; }
    bool GetDate(int s, int* y, int* m, int* d, int* h, int* i, int* c) override { return about(s, [&](Device&) { *y = 2008, *m = 2, *d = 7, *h = 15, *i = 2, *c = 8; }); }
    bool GetEmergencyStatus(int s, u32* to) override { return about(s, [&](Device& d) { *to = d.emergency; }); }
    bool GetSlaveError(int s, u32* code, char* text) override { *code = errorCode; std::strcpy(text, error.c_str()); return devices.count(s) != 0; }
    bool StartInstallation(int s, u16 v, u8 p) override { return order("install %d V%d into %d", s, v, p); }
    bool AbortInstallation(int s) override { return order("abort %d", s); }
    bool GetInstallationProgress(int s, char* text, int* to) override { return about(s, [&](Device& d) { std::strcpy(text, "Copying"); *to = d.progress; }); }
    bool ActivatePartition(int s, u8 p, u8) override { return order("activate %d %d", s, p); }
    bool ReinstallBootfiles(int s) override { return order("boot files %d", s); }
    bool SendReset(int s, u8 kind) override { return order("reset %d %d", s, kind); }
    bool SendReInit(int s, u32 c) override { return order("clear %d %x", s, c); }
    bool SendApplicationID(int, u16) override { return true; }
    bool GetApplicationID(int s, u16* to) override { return about(s, [&](Device&) { *to = 4430; }); }
    bool GetAllApplicationIDs(u16*, int*) override { return false; }
    bool GetAllVersionsForUpdate(int, u16* to, int* count) override { std::ranges::copy(versions, to); *count = static_cast<int>(versions.size()); return true; }
    bool MassStorageDevicePresent() override { return hasStick; }
    bool InstallationSourcePresent() override { return hasStick && !versions.empty(); }
    bool GetSerialNo(int s, u16* to) override { return about(s, [&](Device&) { *to = 1234; }); }
    // clang-format on
};

// The one that all modules of this process find; null: there is none.
extern Master* s_master;
