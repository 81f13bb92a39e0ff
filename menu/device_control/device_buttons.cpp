#include "menu/device_control/device_buttons.h"

#include "menu/device_control/device_page.h"
#include "menu/device_control/devices.h"
#include "menu/device_control/panel_link.h"
#include "menu/device_control/questions.h"
#include "menu/widgets/keyboard.h"
#include "menu/widgets/popup.h"
#include "platform/kernel/kernel.h"
#include "platform/net/net.h"
#include "platform/toolkit/application.h"

#include <cstdio>

namespace {

CConfigMasterIfc* master() { return CConfigMasterIfc::GetInstance(); }

using DevicePage = CYMenuSlaveControl;

// A popup whose choices depend on the device.
class DevicePopup : public CYMPopupButton, public DeviceButton {
public:
    DevicePopup(DevicePage& newPage, int x, int y, const char* label, const char* title)
        : CYMPopupButton(x, y, title, nullptr, SIZE_90, FONT_18, CYMPopupWindow::POPUP_CLOSES, FONT_18), page(newPage)
    {
        SetText(label);
    }
    ZafWindowObject* Object() override { return this; }

    void ButtonPressed() override
    {
        updateDisplay();  // the lock button tells nobody when it is pressed
        device = page.GetDevice();
        CYMPopupButton::ButtonPressed();
    }

protected:
    // While its window is open a popup keeps its choices, and only enables and disables them.
    void Offer(const CYMPopupElement* elements)
    {
        if (!m_window)
            SetElementList(elements);
    }
    void EnableValues(std::initializer_list<int> values, bool on)
    {
        for (const int value : values)
            EnableValue(value, on);
    }
    // A window closes with the device it was opened for, before its choices go to the next one.
    void Refresh()
    {
        if (m_window && device != page.GetDevice() && m_window->OnScreen())
            m_window->Event(S_CLOSE);
        else if (m_window)
            m_window->updateButtonState();
    }

    DevicePage& page;

private:
    DeviceId device{};
};

// --- software ---

class SoftwareButton : public DevicePopup {
public:
    SoftwareButton(DevicePage& newPage, int x, int y) : DevicePopup(newPage, x, y, "Softw.\nUpdate", "Software Update")
    {
    }

    void updateDisplay() override
    {
        const int slot = page.GetSlave();
        const int group = groupOf(slot);
        SetDisabled(group == NO_DEVICE || group == RAM_RECORDER);
        if (!master())
            return;
        u16 status = 0;
        u8 current = 0;
        const bool hasStatus = master()->GetCommonStatus(slot, &status);
        const bool hasPartition = master()->GetCurrentPartition(slot, &current);
        const bool isInstalling = hasStatus && status & IS_INSTALLING;
        const int other = hasPartition && current == 1 ? 1 : 2;
        if (!m_window) {
            elements[0] = isInstalling ? CYMPopupElement{"Abort\nInstall", "", 0, ABORT}
                                       : CYMPopupElement{"Start\nInstall", "", 0, INSTALL};
            elements[1] = {other == 1 ? "Install\nPart. 1" : "Install\nPart. 2", "", 0, INSTALL + other};
        }
        Offer(elements.data());
        const bool isService = DevicePage::IsMenuLockPressed();
        const bool mayInstall = hasStatus && !isInstalling && master()->InstallationSourcePresent() &&
                                (!DevicePage::IsInstalling() || isService);
        EnableValues({INSTALL, INSTALL + 1, INSTALL + 2}, mayInstall);
        EnableValues({BOOT_FILES, UPDATE_LOGIC, BY_NFS}, isService);
        EnableValue(ACTIVATE_1, hasPartition && current != 1);
        EnableValue(ACTIVATE_2, hasPartition && current == 1);
        Refresh();
    }

    void SetNumValue(int value) override
    {
        const int slot = page.GetSlave();
        if (!master())
            return;
        switch (value) {
        case INSTALL:
        case INSTALL + 1:
        case INSTALL + 2:
            return Install(slot, static_cast<u8>(value));
        case BOOT_FILES:
            if (confirm(slot, "Do you really want to\nre-install the boot files from\nthe currently active partition?"))
                master()->ReinstallBootfiles(slot);
            return;
        case UPDATE_LOGIC:
            if (confirm(slot, "Do you really want to reset the device and\ndo a CPLD update (takes about 2 minutes)?\n"
                              "Do NOT switch off the device while the\nCPLD is being updated. Otherwise the device\n"
                              "will be permanently damaged."))
                DevicePage::SaveReset(slot, DevicePage::RESET_AND_UPDATE_LOGIC);
            return;
        case BY_NFS:
            master()->SendReInit(slot, 0x4000);
            return;
        case ACTIVATE_1:
        case ACTIVATE_2:
            if (confirm(slot, "Do you really want to\nchange the active partition?"))
                master()->ActivatePartition(slot, value == ACTIVATE_1 ? 1 : 2, 0);
            return;
        case ABORT:
            if (confirm(slot, "Do you really want to\nabort the installation?")) {
                master()->AbortInstallation(slot);
                DevicePage::m_installSlaveID = DevicePage::m_installSlaveID == slot ? -1 : DevicePage::m_installSlaveID;
            }
            return;
        default:
            return;
        }
    }

private:
    enum Choice { INSTALL, BOOT_FILES = 3, UPDATE_LOGIC, BY_NFS, ACTIVATE_1, ACTIVATE_2, ABORT };

    static void Start(int slot, u16 version, u8 partition)
    {
        DevicePage::m_installSlaveID = master()->StartInstallation(slot, version, partition) ? slot : -1;
    }

    static void Install(int slot, u8 partition)
    {
        std::array<u16, 16> versions{};
        int count = static_cast<int>(versions.size());
        if (!master()->GetAllVersionsForUpdate(slot, versions.data(), &count) || count <= 0)
            return tell("No software for this device was found\non the installation source.");
        const std::span<const u16> found(versions.data(), static_cast<std::size_t>(std::min(count, 16)));
        const int newest = *std::ranges::max_element(found);
        if (count == 1) {
            char text[80];
            std::snprintf(text, sizeof text, "Do you really want to\ninstall software version %d?", newest);
            if (confirm(slot, text))
                Start(slot, 0, partition);  // the newest one
        } else if (const int chosen = ChooseVersion(slot, found, newest); chosen >= 0) {
            Start(slot, found[static_cast<std::size_t>(chosen)], partition);
        }
    }

    // Answers the place in the list, -1 when cancelled.
    static int ChooseVersion(int slot, std::span<const u16> versions, int newest)
    {
        const int count = static_cast<int>(versions.size());
        const int columns = std::min(count, 4), rows = (count - 1) / 4 + 2, margin = columns <= 2 ? 80 : 25;
        const int width = std::max(columns, 3) * 110 + 30, height = rows * 80 + 80;
        CYMDialogBase dialog(320 - width / 2, 240 - height / 2, width, height,
                             "Please select the version to install\nfrom the list of available versions");
        const auto add = [&](int x, int y, const std::string& text, ZafEventType answer) {
            dialog.Add(new CYMRadioButton(x, y, new ZafStringData(text.c_str()), 0, answer, nullptr, SIZE_90, FONT_18));
        };
        for (int place = 0; place < count; ++place) {
            const int version = versions[static_cast<std::size_t>(place)];
            const std::string text = "V" + std::to_string(version);
            add(margin + place % 4 * 110, 80 + place / 4 * 80, version == newest ? "Latest\n(" + text + ")" : text,
                S_DIALOG_USER + place);
        }
        add(margin + columns * 110 - 110, rows * 80, "Cancel", S_DLG_CANCEL);
        const ZafEventType answer = answerAbout(slot, dialog) - S_DIALOG_USER;
        return answer >= 0 && answer < count ? static_cast<int>(answer) : -1;
    }

    std::array<CYMPopupElement, 8> elements{{
        {"Start\nInstall", "", 0, INSTALL},
        {"Install\nPart. 2", "", 0, INSTALL + 2},
        {"Reinstall\nBootfiles", "", 0, BOOT_FILES},
        {"CPLD\nUpdate", "", 0, UPDATE_LOGIC},
        {"Install\nper NFS", "", 0, BY_NFS},
        {"Activate\nPart. 1", "", 1, ACTIVATE_1},
        {"Activate\nPart. 2", "", 1, ACTIVATE_2},
        {},
    }};
};

// --- settings ---

constexpr CYMPopupElement s_popupConfig[]{
    {"Set\nDate", "", 0, 0},
    {"Set\nAll Dates", "", 0, 1},
    {"Set\nIP Addr", "", 1, 2},
    {"Set\nNetmask", "", 1, 3},
    {"Set\nGateway", "", 2, 4},
    {"Set\nName", "", 2, 5},
    {},
};

// What the keyboard shows when it opens: a title, and the value that the device has now.
struct Entry {
    const char* title;
    const char* danger;  // what the operator is warned to change; null: no warning
    std::string (*value)(int slot);
    int length;
};
std::string wholeDate(int slot) { return dateOf(slot, true); }
constexpr Entry s_entryTab[]{
    {"Enter date (YYYY-MM-DD HH:MM:SS)", nullptr, wholeDate, 20},
    {"Enter date (YYYY-MM-DD HH:MM:SS)", nullptr, wholeDate, 20},
    {"Enter a new IP address", "IP address", addressOf, 16},
    {"Enter a new netmask", "netmask", netmaskOf, 20},
    {"Enter a new gateway address", "gateway", gatewayOf, 16},
    {"Enter a new device name", nullptr, nameOf, 32},
};

class ConfigButton : public DevicePopup, public CYMKeyboardClient {
public:
    ConfigButton(DevicePage& newPage, int x, int y) : DevicePopup(newPage, x, y, "Config.\nDevice", "Configure Device")
    {
    }

    void updateDisplay() override
    {
        const bool isRecorder = groupOf(page.GetSlave()) == RAM_RECORDER, isService = DevicePage::IsMenuLockPressed();
        Offer(s_popupConfig);
        EnableValues({DATE, ALL_DATES, NAME}, !isRecorder);
        EnableValue(ADDRESS, isService);
        EnableValues({NETMASK, GATEWAY}, !isRecorder && isService);
        Refresh();
    }

    void SetNumValue(int value) override
    {
        const int slot = page.GetSlave();
        if (!master() || value < DATE || value > NAME)
            return;
        const Entry& entry = s_entryTab[value];
        if (entry.danger && !confirm(slot, std::string("Caution: before changing the ") + entry.danger +
                                               ",\nplease refer to the Installation Manual.\n \n"
                                               "Do you want to continue?"))
            return;
        pending = value;
        device = idOf(slot);
        auto* keyboard = new CYMKeyboard;
        keyboard->Init(entry.title, entry.value(slot).c_str(), this, entry.length);
        windowManager->Add(keyboard);
    }

    void SetTextValue(const char* text) override
    {
        if (!master() || (pending != ALL_DATES && device != page.GetDevice()))
            return;  // it was typed for another device
        const int slot = page.GetSlave();
        const bool isDate = pending == DATE || pending == ALL_DATES;
        const bool isAddress = pending == ADDRESS || pending == NETMASK || pending == GATEWAY;
        int part[6]{};
        const int dateParts =
            std::sscanf(text, "%d-%d-%d  %d:%d:%d", &part[0], &part[1], &part[2], &part[3], &part[4], &part[5]);
        if (isDate && dateParts < 5)
            return tell("Not a date: YYYY-MM-DD HH:MM:SS");
        if (isAddress && !net::inet_aton(text, nullptr))
            return tell("Not four numbers from 0 to 255,\nas in 192.168.0.1");
        switch (pending) {
        case DATE:
            master()->SendDate(slot, part[0], part[1], part[2], part[3], part[4], part[5]);
            return;
        case ALL_DATES:
            master()->SendDateToAllSlaves(part[0], part[1], part[2], part[3], part[4], part[5]);
            return;
        case ADDRESS:
            master()->SendIPAddress(slot, text);
            if (statusOf(slot) & APPLICATION_RUNS &&
                ask(slot, "IP address has been changed; to ensure\nproper operation, the device should be reset.\n"
                          "Do you want to reset the device now?") == Answer::YES)
                DevicePage::SaveReset(slot, DevicePage::RESET);
            return;
        case NETMASK:
            master()->SendNetmask(slot, static_cast<int>(ntohl(net::inet_addr(text))));
            return;
        case GATEWAY:
            master()->SendGateway(slot, text);
            return;
        case NAME:
            master()->SendDeviceName(slot, text);
            return;
        default:
            return;
        }
    }

private:
    enum Setting { DATE, ALL_DATES, ADDRESS, NETMASK, GATEWAY, NAME };
    int pending = -1;  // what the keyboard is open for
    DeviceId device{};
};

// --- reset, clear, check ---

struct ResetRow {
    CYMPopupElement element;
    bool isService, needsHardDisk;
    const char* question;           // null: none
    u32 component;                  // 0: a reset
    const char* cleared;            // what then needs a reset; null: nothing
    const char* checked = nullptr;  // what the operator is then told of; null: nothing
};
// clang-format off
constexpr ResetRow s_resetTab[]{
    {{"Reset\nDevice", "", 0, 0},     false, false, "Do you really want to reset this device?", 0, nullptr},
    {{"Reset\nto Kernel", "", 0, 1},  true,  false, "Do you really want to reset this device\nand boot only the kernel (for maintenance)?", 0, nullptr},
    {{"Clear\nRamDisk", "", 1, 4},    true,  false, "Do you really want to clear the RAM disk?", 0x1, nullptr},
    {{"Clear\nAppDisk", "", 1, 5},    false, false, "Do you really want to clear the App. disk?", 0x2, "App. disk"},
    {{"Clear\nFlashExt", "", 1, 6},   false, false, "Do you really want to clear\nthe extended flash disk?", 0x10000, "extended flash disk"},
    {{"Clear\nHard Disk", "", 1, 7},  true,  true,  "Do you really want to clear\nthe hard disk?\nAfter clearing the hard disk,\nthe device will be reset.", 0x100000, nullptr},
    {{"Clear\nAppState", "", 2, 14},  false, false, "Do you really want to\nclear the Application state?", 0x100, nullptr},
    {{"Clear\nOpState", "", 2, 15},   false, false, "Do you really want to\nclear the operational state?", 0x200, nullptr},
    {{"Clear\nStateMem", "", 2, 8},   true,  false, "Do you really want to\nclear the state memory (SRAM)?", 0x4, "state memory"},
    {{"Factory\nClear", "", 2, 9},    true,  false, "Do you really want to\nclear everything?\nThe device will be reset\nautomatically afterwards.", 0x2000, nullptr},
    {{"Check\nFlash 0", "", 3, 10},   false, false, nullptr, 0x10, nullptr, "Flash 0"},
    {{"Check\nFlash 1", "", 3, 11},   false, false, nullptr, 0x20, nullptr, "Flash 1"},
    {{"Check\nFlash 2", "", 3, 12},   false, false, nullptr, 0x40, nullptr, "Flash 2"},
    {{"Check\nHard Disk", "", 3, 13}, true,  true,  "Do you really want to check\nthe hard disk?\nAfter checking the hard disk,\nthe device will be reset.", 0x200000, nullptr},
};
// clang-format on

class ResetButton : public DevicePopup {
public:
    ResetButton(DevicePage& newPage, int x, int y)
        : DevicePopup(newPage, x, y, "Reset\nDevice", "Reset / Clear / Check Device")
    {
    }

    void updateDisplay() override
    {
        const int slot = page.GetSlave(), group = groupOf(slot);
        SetDisabled(group != CONTROL_PANEL && group != MAINFRAME);
        u16 rack = 0;
        const bool hasHardDisk = group == MAINFRAME && master()->GetRackType(slot, &rack) &&
                                 (rack == 2 || rack == 3 || rack == 12 || rack == 13);
        if (!m_window) {
            elements.clear();
            for (const ResetRow& row : s_resetTab)
                if (!row.needsHardDisk || hasHardDisk)
                    elements.push_back(row.element);
            elements.push_back({});
        }
        Offer(elements.data());
        for (const ResetRow& row : s_resetTab)
            if (row.isService)
                EnableValue(row.element.value, DevicePage::IsMenuLockPressed());
        Refresh();
    }

    void SetNumValue(int value) override
    {
        const int slot = page.GetSlave();
        const auto row = std::ranges::find(s_resetTab, value, [](const ResetRow& each) { return each.element.value; });
        if (!master() || row == std::end(s_resetTab) || (row->question && !confirm(slot, row->question)))
            return;
        if (row->component == 0)
            return DevicePage::SaveReset(slot, value == 0 ? DevicePage::RESET : DevicePage::RESET_TO_KERNEL);
        master()->SendReInit(slot, row->component);
        if (row->checked)
            page.AwaitCheck(row->checked);
        if (!row->cleared)
            return;
        taskDelay(sysClkRateGet());  // the device begins within a second, and the operator may have gone on
        if (ask(slot, std::string("After clearing the ") + row->cleared +
                          ",\na reset is required.\nDo you want to reset the device now?") == Answer::YES)
            DevicePage::SaveReset(slot, DevicePage::RESET);
    }

private:
    std::vector<CYMPopupElement> elements;
};

// --- plain buttons ---

class PlainButton : public CYMButton, public DeviceButton {
public:
    using IsEnabled = bool (*)(int slot);  // can it be pressed?
    using Act = void (*)(int slot);

    PlainButton(DevicePage& newPage, int x, int y, const char* label, IsEnabled newIsEnabled, Act newAct)
        : CYMButton(x, y, new ZafStringData(label), 0, nullptr, TYPE_PLAIN, SIZE_90, FONT_18),
          page(newPage),
          isEnabled(newIsEnabled),
          act(newAct)
    {
    }
    ZafWindowObject* Object() override { return this; }
    void updateDisplay() override { SetDisabled(!isEnabled(page.GetSlave())); }
    void ButtonPressed() override
    {
        if (master())
            act(page.GetSlave());
    }

private:
    DevicePage& page;
    IsEnabled isEnabled;
    Act act;
};

u32 emergencyOf(int slot)
{
    u32 emergency = 0;
    return master() && master()->GetEmergencyStatus(slot, &emergency) ? emergency : 0;
}

void showErrors(int slot)
{
    u32 emergency = emergencyOf(slot);
    std::string text;
    for (const auto& [bit, meaning] :
         {std::pair{0x1u, "The system date of this device is invalid.\nPlease set the date to the correct value.\n"},
          std::pair{0x2u, "The device has the same IP address\nas some other device on the network.\n"
                          "Please set the IP address to a unique value.\n"},
          std::pair{0x10u, "The device has no software installed.\n"}})
        if (emergency & bit) {
            text += meaning;
            emergency &= ~bit;
        }
    if (emergency)
        text += text.empty() ? "One or more unknown errors\nhave been reported.\n"
                             : "One or more additional,\nbut unknown errors have been reported.\n";
    if (text.empty())
        return;
    text.pop_back();
    tell(text);
}

}  // namespace

DeviceButton* makeSoftwareButton(DevicePage& page, int x, int y) { return new SoftwareButton(page, x, y); }
DeviceButton* makeConfigButton(DevicePage& page, int x, int y) { return new ConfigButton(page, x, y); }
DeviceButton* makeResetButton(DevicePage& page, int x, int y) { return new ResetButton(page, x, y); }

DeviceButton* makeRescanButton(DevicePage& page, int x, int y)
{
    return new PlainButton(
        page, x, y, "Rescan", [](int) { return true; }, [](int) { master()->RescanSlaves(); });
}

DeviceButton* makeConnectButton(DevicePage& page, int x, int y)
{
    return new PlainButton(
        page, x, y, "Connect\nto MF", [](int slot) { return groupOf(slot) == MAINFRAME; },
        [](int slot) {
            if (const std::string address = addressOf(slot); !address.empty())
                CYMPanelLink::s_link->ConnectMF(net::inet_addr(address.c_str()));
        });
}

DeviceButton* makeErrorsButton(DevicePage& page, int x, int y)
{
    return new PlainButton(
        page, x, y, "Show\nErrors", [](int slot) { return emergencyOf(slot) != 0; }, showErrors);
}
