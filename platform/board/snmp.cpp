#include "platform/board/snmp.h"

#include "platform/board/outside.h"
#include "platform/board/parts.h"
#include "platform/board/settings.h"
#include "platform/board/sys.h"

#include <cstring>
#include <deque>

using board::Notification;
using board::settings;

namespace {

constexpr std::size_t LONGEST_TEXT = 127, MOST_RECORDED = 1000;

SnmpDeviceData data;

std::mutex guard;  // of the notifications, which other threads take
std::deque<Notification> recorded;

void record(Notification notification)
{
    const std::lock_guard lock(guard);
    if (recorded.size() == MOST_RECORDED)
        recorded.pop_front();
    recorded.push_back(std::move(notification));
}

std::string textOf(const char* text) { return text ? text : ""; }

int store(const char* key, const char* text)
{
    return text && std::strlen(text) <= LONGEST_TEXT ? settings().store(key, text) : ERROR;
}

}  // namespace

void board::snmpStart()
{
    data = {};
    std::strcpy(data.layout, "16APR2005");
}

std::vector<Notification> board::notifications()
{
    const std::lock_guard lock(guard);
    std::vector<Notification> all(recorded.begin(), recorded.end());
    recorded.clear();
    return all;
}

SnmpDeviceData* sysSNMPDeviceData() { return &data; }

int sysSNMPContactGet(char* text, int size) { return board::answer(settings().text("contact"), text, size); }

int sysSNMPContactSet(const char* text) { return store("contact", text); }

int sysSNMPLocationGet(char* text, int size) { return board::answer(settings().text("location"), text, size); }

int sysSNMPLocationSet(const char* text) { return store("location", text); }

void sysSNMPSendModuleStatusChanged(int target, int severity, int index, int typeIndex, const char* description1,
                                    const char* description2, int status, const char* text)
{
    record({.of = Notification::Of::module,
            .target = target,
            .severity = severity,
            .status = status,
            .index = index,
            .unit = typeIndex,
            .description = textOf(description1),
            .description2 = textOf(description2),
            .text = textOf(text)});
}

void sysSNMPSendPowerSupplyStatusChanged(int target, int severity, int index, int unit, const char* description,
                                         int status)
{
    record({.of = Notification::Of::powerSupply,
            .target = target,
            .severity = severity,
            .status = status,
            .index = index,
            .unit = unit,
            .description = textOf(description)});
}

void sysSNMPSendFanStatusChanged(int target, int severity, int status)
{
    record({.of = Notification::Of::fans, .target = target, .severity = severity, .status = status});
}

void sysSNMPSendTempStatusChanged(int target, int severity, int status)
{
    record({.of = Notification::Of::temperature, .target = target, .severity = severity, .status = status});
}

void sysSNMPSendReferenceStatusChanged(int target, int severity, int status)
{
    record({.of = Notification::Of::reference, .target = target, .severity = severity, .status = status});
}

void sysSNMPSendDeviceStateChanged(int target, int state)
{
    record({.of = Notification::Of::device, .target = target, .status = state});
}

void sysSNMPSendPanelStateChanged(int target, int severity, const char* deviceName, int state)
{
    record({.of = Notification::Of::panel,
            .target = target,
            .severity = severity,
            .status = state,
            .description = textOf(deviceName)});
}
