/*
 * Answers questions about the device in a slot by asking the installation master each time, and
 * turns its numbers into texts for display. Nothing is stored between calls, so two calls in a row
 * may see different devices. A missing master or a failed request gives an empty text, a zero or
 * NO_DEVICE, which lets callers show results without checks of their own. A slot counts as
 * occupied when idOf gives an id that is not all zero.
 */
#include "menu/device_control/devices.h"

#include "platform/board/sys.h"
#include "platform/net/net.h"

#include <cstdio>

namespace {

template <class... Values>
std::string format(const char* pattern, Values... values)
{
    // Longer results are cut after 159 characters. The values go through a C argument list, so a
    // std::string must be passed as c_str().
    char text[160];
    std::snprintf(text, sizeof text, pattern, values...);
    return text;
}

CConfigMasterIfc* master() { return CConfigMasterIfc::GetInstance(); }

// A text that the master writes into a buffer.
template <class Read>
std::string textOf(Read read)
{
    // The reader is not told the size, so what the master writes must fit into 256 bytes with its
    // final zero. If the request fails, whatever it wrote is dropped.
    char text[256] = "";
    return master() && read(*master(), text) ? text : "";
}

// The rack type of a mainframe; other devices have none, which is -1.
int rackOf(int slot)
{
    u16 rack = 0;
    // A group of MAINFRAME proves that there is a master, so no further check is needed. A rack
    // type is unsigned and can't be mistaken for -1.
    return groupOf(slot) == MAINFRAME && master()->GetRackType(slot, &rack) ? rack : -1;
}

std::string mainframeType(int rack, u16 type)
{
    // The high byte is the size and the low byte a variant that counts only for rack 0: there
    // 0x4001 gives "VR70-64" and 0x4000 gives "VQ70-64".
    const int size = type >> 8;
    switch (rack) {
    case -1:
        return "";
    case 0:
        return format(type & 0xFF ? "VR70-%d" : "VQ70-%d", size);
    case 1:
        return format("VQ70-%dS", size);
    case 2:
        return format("Quelto-%d", size);
    case 3:
        return format("VR70-%dS", size);
    case 4:
    case 5:
        return format("Norvex-%d", size);
    case 6:
    case 7:
    case 16:
    case 17:
        return format("NorvexHD-%d", size);
    default:
        return "MF-unknown";
    }
}

std::string panelType(u16 type)
{
    constexpr const char* names[]{"C/32", "C/24",  "CLX",    nullptr, "BLX", "B",     nullptr,    "A",
                                  "AS",   nullptr, "Norvex", nullptr, "JMK", nullptr, "Norvex-2", "Norvex-3"};
    // Below 0x20 only the low four bits choose the name, so 0x02 and 0x12 both give "PX-CLX". Gaps
    // in the table and higher types show their number in hex, as 0x20 does with "PX-unknown (20)".
    const char* const name = type < 0x20 ? names[type & 0xF] : nullptr;
    return name ? format("PX-%s", name) : format("PX-unknown (%x)", type);
}

}  // namespace

DeviceId idOf(int slot)
{
    DeviceId id{};
    return master() && master()->GetMACAddress(slot, id.data()) ? id : DeviceId{};
}

int groupOf(int slot)
{
    u8 group = 0;
    u16 type = 0;
    return master() && master()->GetDeviceType(slot, &group, &type) ? group : int{NO_DEVICE};
}

u16 statusOf(int slot)
{
    u16 status = 0;
    // A failed request looks like a status without flags. commonStatusOf asks the master itself,
    // because it has to tell the two apart.
    return master() && master()->GetCommonStatus(slot, &status) ? status : u16{0};
}

std::string nameOf(int slot)
{
    return textOf([slot](CConfigMasterIfc& from, char* text) { return from.GetDeviceName(slot, text); });
}

std::string typeOf(int slot)
{
    u8 group = 0;
    u16 type = 0;
    if (!master() || !master()->GetDeviceType(slot, &group, &type))
        return "";
    switch (group) {
    case NO_DEVICE:
        return "no device group";
    case MAINFRAME:
        return mainframeType(rackOf(slot), type);
    case CONTROL_PANEL:
        return panelType(type);
    case RAM_RECORDER:
        return "RAM Recorder";
    default:
        return format("unkn. dev grp %02x", group);
    }
}

std::string addressOf(int slot)
{
    return textOf([slot](CConfigMasterIfc& from, char* text) { return from.GetIPAddress(slot, text); });
}

std::string netmaskOf(int slot)
{
    int netmask = 0;
    // The mask comes as a number in host order and is put into network order for net::dotted.
    return master() && master()->GetNetmask(slot, &netmask) ? net::dotted(htonl(static_cast<u32>(netmask))) : "";
}

std::string gatewayOf(int slot)
{
    return textOf([slot](CConfigMasterIfc& from, char* text) { return from.GetGateway(slot, text); });
}

std::string dateOf(int slot, bool withSeconds)
{
    int year = 0, month = 0, day = 0, hour = 0, minute = 0, second = 0;
    if (!master() || !master()->GetDate(slot, &year, &month, &day, &hour, &minute, &second))
        return "";
    return format("%04d-%02d-%02d  %02d:%02d", year, month, day, hour, minute) +
           (withSeconds ? format(":%02d", second) : "");
}

std::string commonStatusOf(int slot)
{
    u16 status = 0;
    if (!master() || !master()->GetCommonStatus(slot, &status))
        return "";
    // Several bits can be set at once, and the first match wins: a logic update hides an
    // installation, and that hides a running application.
    return status & UPDATES_LOGIC      ? "updating CPLD"
           : status & IS_INSTALLING    ? "inst. in progress"
           : status & APPLICATION_RUNS ? "appl. running"
                                       : "no appl. running";
}

std::string activeMarkOf(int slot, int partition)
{
    u8 current = 0;
    return master() && master()->GetCurrentPartition(slot, &current) && current == partition ? "(active)" : "";
}

std::string partitionStatusOf(int slot, int partition)
{
    u16 status = 0;
    if (!master() || !master()->GetPartitionStatus(slot, partition, &status))
        return "";
    // The lowest bit wins here: a status of 3 shows "inst. in progress", not "OK".
    return status & 1 ? "inst. in progress" : status & 2 ? "OK" : status & 4 ? "inst. failed" : "unknown";
}

std::string versionOf(int slot, int partition)
{
    u16 version = 0;
    u8 patch = 0;
    if (!master() || !master()->GetAppVersion(slot, partition, &version, &patch))
        return "";
    // A patch of 0 is left out: version 12 with patch 3 gives "12.3", with patch 0 just "12". The
    // device table relies on the dot to cut the patch off.
    return patch ? format("%d.%d", version, patch) : format("%d", version);
}

std::string kernelOf(int slot)
{
    u16 bootRom, bootRomPatch, kernel, kernelPatch, modules, modulesPatch;
    const bool isKnown = master() && master()->GetKernelVersion(slot, &bootRom, &bootRomPatch, &kernel, &kernelPatch,
                                                                &modules, &modulesPatch);
    return isKnown ? format("B%d / K%d / M%d", bootRom, kernel, modules) : "";
}

std::string applicationIdOf(int slot)
{
    u16 id = 0;
    return master() && master()->GetApplicationID(slot, &id) ? format("SW%04d", id) : "";
}

std::string serialTitleOf(int slot)
{
    const int rack = rackOf(slot);
    // Racks 4 and 5 show no serial number, nor do devices that are not mainframes. serialNumberOf
    // follows this decision, so title and number appear together or the number stays empty.
    return rack >= 0 && rack != 4 && rack != 5 ? "Serial #" : "";
}

std::string serialNumberOf(int slot)
{
    u16 number = 0;
    // A title that is not empty implies a mainframe and so a master, which is why the pointer is
    // not tested here.
    return !serialTitleOf(slot).empty() && master()->GetSerialNo(slot, &number) ? format("%d", number) : "";
}

std::string progressOf(int slot)
{
    int progress = -1;
    char text[64] = "";
    // Negative values are no percentages but codes, such as those that InstallationFinished reads,
    // so they show no progress.
    const bool isInstalling = master() && master()->GetInstallationProgress(slot, text, &progress) && progress >= 0;
    return isInstalling ? format("%s (%d%%)", text, progress) : "";
}

std::string errorOf(int slot, u32& code)
{
    code = 0;
    const std::string address = addressOf(slot);
    // This call also fills in the code, so it has to run before the code is tested. The code
    // decides whether there is an error, not the text; without an address the text is empty
    // although the code may be set. The master's text is appended outside format, which would cut
    // it.
    const std::string text = textOf([&](auto& from, char* to) { return from.GetSlaveError(slot, &code, to); });
    return address.empty() || code == 0 ? "" : format("Error %08x from device %s:\n", code, address.c_str()) + text;
}

std::string errorOfMaster(u32& code)
{
    code = 0;
    const std::string text = textOf([&](auto& from, char* to) { return from.GetMasterError(&code, to); });
    return code == 0 ? "" : format("Error %08x:\n", code) + text;
}

// Slots come in ascending order, and a row of the device table is an index into this list: with
// slots 0, 2 and 5 occupied, row 1 is slot 2.
std::vector<int> devices()
{
    std::vector<int> slots;
    for (int slot = 0; slot < CConfigMasterIfc::SLOTS; ++slot)
        if (idOf(slot) != DeviceId{})
            slots.push_back(slot);
    return slots;
}

bool isThisBoard(int slot)
{
    char own[22] = "";
    // The result of ifAddrGet must be tested: after a failure the own address could still be empty
    // and would equal that of a slot without a device.
    return ifAddrGet(sysNetworkIfcGet(), own) == OK && addressOf(slot) == own;
}
