// The health of the panel as network management sees it. The diagnosis registers the parts of the device once and sets
// bits for their conditions; a part works out its status from them, fills its record in the board's SNMP data, and
// notifies up to four trap targets when a condition comes or goes.

#pragma once

#include "platform/board/snmp.h"

#include <array>
#include <span>
#include <string>

enum ESeverityLevel : int { SEVERITY_NONE = 4, SEVERITY_WARNING = 5, SEVERITY_FAULT = 6 };

// What a part is called in traces, and what the bits of its status info mean. The first rule with one of its bits set
// gives the status.
struct PartNature {
    struct Rule {
        u32 bits, status;
    };
    const char* className;
    u32 quietStatus, warnings, faults;
    std::span<const Rule> rules;
};

// A part of the device. Until it is registered it has no record, and nothing it is told has an effect.
class CSnmpComponent {
public:
    explicit CSnmpComponent(const PartNature& newNature) : nature(newNature) {}
    virtual ~CSnmpComponent() = default;
    CSnmpComponent(const CSnmpComponent&) = delete;
    CSnmpComponent& operator=(const CSnmpComponent&) = delete;

    bool Valid() const { return status != nullptr; }
    void SetStatus(u32 value);
    u32 GetStatus() const { return status != nullptr ? *status : 0; }
    void SetStatusInfo(u32 bits);
    u32 GetStatusInfo() const { return statusInfo != nullptr ? *statusInfo : 0; }
    u32 SetStatusInfoBit(u32 bits, bool on);

    // The status info in words, up to 255 characters, of a part that was registered with a description.
    bool AppendStatusInfoDesc(std::string_view text);
    void ClearStatusInfoDesc() { description.clear(); }

    ESeverityLevel GetSeverity() const;
    bool SeverityChanged();  // since the last call
    virtual void CalculateOperationalState();
    void NotifyStatus();
    virtual void ShowData() const = 0;

protected:
    template <class Record>
    void bind(Record*& data, Record& record, bool hasText = false)
    {
        data = &record;
        status = &record.status;
        statusInfo = &record.statusInfo;
        hasDescription = hasText;
        start();
    }

    struct Shown {
        const char* label;
        const char* format;
        u32 value;
    };
    enum Ends : bool { PLAIN, BRACKET };  // the lines of some parts end with a bracket
    void show(const void* record, Ends ends, std::initializer_list<Shown> lines) const;

    const PartNature& nature;
    std::string description;

private:
    void start();
    virtual void notify(int /*target*/, ESeverityLevel) const {}

    u32 *status = nullptr, *statusInfo = nullptr;
    u32 lastStatusInfo = 0;
    bool hasDescription = false;
};

class CSnmpModule : public CSnmpComponent {
public:
    CSnmpModule();
    void SetRevision(u16 ry, u16 firmware, u16 hardware);
    void SetDescription(std::string_view text1, std::string_view text2, u32 value);
    void CalculateOperationalState() override;
    void ShowData() const override;

private:
    friend class CSnmpDevice;
    void notify(int target, ESeverityLevel severity) const override;
    SnmpModuleData* data = nullptr;
};

class CSnmpTemperatureSensor : public CSnmpComponent {
public:
    CSnmpTemperatureSensor();
    void SetDescription(std::string_view text);
    void SetValue(int degrees);
    int GetValue() const { return data != nullptr ? static_cast<int>(data->value) : 0; }
    void ShowData() const override;

protected:
    friend class CSnmpDevice;
    using CSnmpComponent::CSnmpComponent;
    SnmpTemperatureData* data = nullptr;
};
class CSnmpTemperatureOverall : public CSnmpTemperatureSensor {
public:
    CSnmpTemperatureOverall();

private:
    void notify(int target, ESeverityLevel severity) const override;
};

class CSnmpDevice {
public:
    static CSnmpDevice* GetInstance();  // null: the board has no agent, or its data are laid out in another way

    void SetDeviceGroup(u32 group) { data.deviceGroup = group; }
    void SetDeviceType(u32 type) { data.deviceType = type; }
    void SetRackType(u32 type) { data.rackType = type; }
    void SetDeviceName(std::string_view name);
    void SetDescription(std::string_view text1, std::string_view text2, u32 kind, std::string_view text3);

    void Clear();  // of all parts, for a new start of the panel's software

    // Null when the agent has no room for another one.
    CSnmpModule* RegisterModule(u32 type, int typeIndex, int slotIndex, bool hasDescription);
    CSnmpTemperatureSensor* RegisterSensor(u32 type);
    CSnmpTemperatureOverall* RegisterTemperatureOverall();
    bool RegisterNetworkIfc(std::string_view name);

    void SummariseTemperatures();

    // Good, or faulty: a module failed. The first check notifies in any case, then each change.
    void CheckAndNotifyDeviceStatus();
    void CheckAndNotifyPanelStatus();

    // --- what a network manager may change ---

    static constexpr int TRAP_TARGETS = 4;
    bool SetTrapTargetIPAddress(int index, u32 address);
    bool SetTrapTargetCommunity(int index, std::string_view community);  // up to 63 characters
    u32 GetTrapTargetIPAddress(int index) const;
    std::string_view GetTrapTargetCommunity(int index) const;
    // False for a target that isn't active.
    bool TrapTargetChanged(int index, u32 address, std::string_view community) const;

    std::string_view GetAssetTag() const;
    bool SetAssetTag(std::string_view text);  // up to 64 characters
    std::string GetContact() const;           // these two up to 127
    bool SetContact(const std::string& text);
    std::string GetLocation() const;
    bool SetLocation(const std::string& text);

    void ShowData(int verbose) const;

private:
    explicit CSnmpDevice(SnmpDeviceData& newData) : data(newData) {}
    bool isFaulty() const;
    void updateTrapTarget(int index);

    SnmpDeviceData& data;
    std::array<CSnmpModule, 20> modules;
    std::array<CSnmpTemperatureSensor, 32> sensors;
    CSnmpTemperatureOverall allTemperatures;
    int notifiedDeviceState = -1, notifiedPanelState = -1;
};
