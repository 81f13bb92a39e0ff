// Which application this is, and which panels work with it.

#include "com/settings/application_settings.h"
#include "com/system/system.h"

#include "com/messages/command.h"
#include "com/logs/error_log.h"
#include "com/core/tasks.h"
#include "com/core/text.h"
#include "com/network/device_table.h"

#include <algorithm>

// --- identity ----------------------------------------------------------------------------------------------------

std::string_view CAppSettings::GetAppName() const { return textIn(appSet().name); }

bool CAppSettings::IsAppName(std::string_view name) const { return equalIgnoringCase(name, GetAppName()); }

bool CAppSettings::StoreDataComplete() const
{
    return IsRunning() && appSet().storageLocation[0] != 0 && appSet().serverAddress != 0;
}

bool CAppSettings::CreateNewApplication(std::string_view name, u32 server, u32 report,
                                        std::string_view storageLocation)
{
    if (name.empty())
        return false;
    ClearSettings();
    return RenameApplication(report, server, name, storageLocation);
}

bool CAppSettings::RenameApplication(u32 report, u32 server, std::string_view name,
                                     std::string_view storageLocation)
{
    if (name.empty())
        return false;
    TAppSet& now = appSet();
    storeText(now.name, name);
    storeText(now.storageLocation, storageLocation);
    now.reportAddress = report;
    now.serverAddress = server;
    CreateApplicationFiles();
    return true;
}

// --- panels ------------------------------------------------------------------------------------------------------

// With the address 0: the first free entry.
static auto findPanel(auto& panels, u32 panel)
{
    return std::ranges::find_if(panels, [=](const TPanelAllocation& one) { return one.address == panel; });
}

static std::span<TPanelAllocation> usedOf(std::span<TPanelAllocation> panels)
{
    return panels.first(findPanel(panels, 0) - panels.begin());
}

bool CAppSettings::AllocatePanel(u32 panel, u8 application, u8 deviceType, u8 unitIndex)
{
    auto& all = appSet().aPanel;
    const bool isOurs = application == address.co;
    const auto first = findPanel(all, panel);
    bool isDone = first != std::end(all);

    // It stands in the table at most once, and those in use stand in front.
    const auto leaves = [&](const TPanelAllocation& one) {
        return one.address == 0u || (one.address == panel && (!isOurs || &one != first));
    };
    const auto end = std::remove_if(std::begin(all), std::end(all), leaves);
    std::fill(end, std::end(all), TPanelAllocation{});
    if (isOurs && !isDone && end != std::end(all)) {
        *end = {panel, unitIndex, deviceType, {}};
        isDone = true;
    }
    if (isDone)
        numberPanels();
    if (m_pCommandSender != nullptr)
        m_pCommandSender->Send(TO_PANELS, AC_ANSWER, address, AllocateDevice, u32(panel), static_cast<u8>(isDone));
    return isDone;
}

// Each gets the lowest number that is free, and keeps it.
void CAppSettings::numberPanels()
{
    const auto used = usedOf(appSet().aPanel);
    for (TPanelAllocation& panel : used)
        for (u8 number = 1; panel.unitIndex == 0; ++number)
            if (std::ranges::find(used, number, &TPanelAllocation::unitIndex) == used.end())
                panel.unitIndex = number;
}

void CAppSettings::ClearDeviceList() { ClearAppSettings(appSet(), DEVICE_ALLOCATIONS); }

int CAppSettings::GetCpUnitNumber(u32 panel) const
{
    const auto& all = appSet().aPanel;
    const auto found = findPanel(all, panel);
    return found == std::end(all) ? -1 : found->deviceType >> 4 == 1 ? found->unitIndex : 0;
}

int CAppSettings::GetApplicationNr(u32 panel, u8& unitIndex) const
{
    const auto& all = appSet().aPanel;
    const auto found = findPanel(all, panel);
    if (found == std::end(all))
        return -1;
    unitIndex = found->unitIndex;
    return address.co;
}

// --- commands to them --------------------------------------------------------------------------------------------

static constexpr TCmdDestObj SYSTEM = CSystem::ADDRESS;
enum : u8 { DialMF = 8, StorePanelApplication = 10, LoadPanelApplication, Reinit };

void CAppSettings::ByeByePanels()
{
    CCommandSender sender;
    for (const TPanelAllocation& panel : usedOf(appSet().aPanel)) {
        sender.New(AC_SET_ABSOLUTE, SYSTEM, DialMF);
        sender.Append(u32(CDeviceTable::GetInstance()->GetMyIpAddr()));
        sender.DoSendTo(ADDR_GIVEN, panel.address);
    }
}

// A panel that is attached and has no place in the application starts anew when another one is loaded.
void CAppSettings::SendStoreOrLoadAppliToPanels(bool isStore)
{
    const ModelLock lock;
    const CDeviceTable& devices = *CDeviceTable::GetInstance();
    const u32 own = devices.GetMyIpAddr();
    const TAppSet& now = appSet();
    CCommandSender sender;
    for (const TPanelAllocation& panel : usedOf(appSet().aPanel)) {
        asserted(panel.unitIndex > 0, "ptAppSet->aPanel[k].unitIndex > 0");
        sender.New(AC_ANSWER, SYSTEM, isStore ? StorePanelApplication : LoadPanelApplication);
        sender.Append(u32(own));
        sender.Append(now.reportAddress);
        sender.Append(now.serverAddress);
        sender.Append(address.co);
        sender.Append(panel.unitIndex);
        sender.Append(textIn(now.storageLocation));
        sender.Append(textIn(now.name));
        sender.DoSendTo(ADDR_GIVEN, panel.address);
    }
    for (const TDEVICE_INFO& device : devices.GetDevices()) {
        const bool isPanel = device.genericType == DEV_PANEL || device.genericType == DEV_SIDE_PANEL;
        if (isStore || !isPanel || device.attachedAddr != own || GetCpUnitNumber(device.ipAddr) >= 0)
            continue;
        sender.New(AC_ANSWER, SYSTEM, Reinit);
        sender.DoSendTo(ADDR_GIVEN, device.ipAddr);
    }
}
