/*
 * Finds the device lines in an ini text, lets the operator exchange their addresses, and writes
 * the text back after OK. One string, owned by editDeviceAddresses(), is shared by reference
 * between the table that lists the devices and the button that changes them. The button splices an
 * address into that string at the place found by the parser, and then has the table parse it anew,
 * since the places behind it may have moved. A cancelled dialog drops the string, and the file
 * stays untouched.
 */
#include "menu/pages/config/device_addresses.h"

#include "menu/device_control/devices.h"
#include "menu/params/inputs.h"
#include "menu/widgets/dialog.h"
#include "menu/widgets/popup.h"
#include "menu/widgets/table.h"
#include "platform/io/io.h"
#include "platform/net/net.h"

#include <algorithm>
#include <cstdio>

// The first line that is no device ends the list.
std::vector<DeviceEntry> devicesIn(const std::string& text)
{
    constexpr std::size_t MOST = 20;
    std::vector<DeviceEntry> all;
    const std::size_t section = text.find("[Devices]");
    std::size_t end = section == text.npos ? section : text.find('\n', section);
    // Here end is the line break before the next line. In a last line without a break find() gives
    // npos: substr() then takes the rest, and the loop ends after it.
    while (end != text.npos && all.size() < MOST) {
        const std::size_t begin = end + 1;
        end = text.find('\n', begin);
        const std::string line = text.substr(begin, end - begin);
        char kind[3]{}, address[16]{};
        int number = 0, place = 0, behind = 0;
        // For MF1 in the header's example, place becomes 7, just behind the opening quote, and
        // behind becomes 16. The second stays 0 unless the closing quote was matched too, so it
        // tells whether the whole line fits. The widths leave room for the final zero in both
        // arrays.
        std::sscanf(line.c_str(), "%2c%9d = \"%n%15[0123456789.]\"%n", kind, &number, &place, address, &behind);
        if (behind == 0)
            break;
        // The place counts from the start of the whole text, not of the line.
        all.push_back({kind, number, address, begin + static_cast<std::size_t>(place)});
    }
    return all;
}

namespace {

constexpr CYMTableColumnDef COLUMNS[]{{0, 50}, {0, 50}, {0, 425}, {0, -1}};

class DeviceTable : public CYMTable {
public:
    explicit DeviceTable(const std::string& newText)
        : CYMTable(10, 58, 600, 306, 20, COLUMNS, SM_SINGLE, 0, true), text(newText)
    {
        LookAgain();
    }
    void LookAgain()
    {
        devices = devicesIn(text);
        // The highest row, which is -1 for an empty list.
        SetMaxOffset(static_cast<long>(devices.size()) - 1);
        Repopulate(-1);
    }
    // The first one while none is selected; null: the file names none.
    const DeviceEntry* Selected() const
    {
        // A selection of -1 becomes row 0, and one beyond the list falls back to the first device
        // too. The pointer is good until LookAgain() replaces the vector.
        const auto row = static_cast<std::size_t>(std::max(GetSelection(), 0));
        return devices.empty() ? nullptr : &devices[row < devices.size() ? row : 0];
    }
    int ReadRecordData(ZafTableRecord& record, ZafWindowObject*) override
    {
        const auto row = static_cast<std::size_t>(record.Offset());
        const bool isThere = row < devices.size();
        record(0)->SetText(isThere ? devices[row].kind.c_str() : "");
        record(1)->SetText(isThere ? std::to_string(devices[row].number).c_str() : "");
        record(2)->SetText(isThere ? devices[row].address.c_str() : "");
        return 0;
    }

private:
    // A reference, so that LookAgain() sees what the button changed; the string must outlive the
    // table.
    const std::string& text;
    std::vector<DeviceEntry> devices;
};

// Offers the devices of the same kind that the installation has.
class ModifyButton : public CYMPopupButton {
public:
    ModifyButton(std::string& newText, DeviceTable& newTable)
        : CYMPopupButton(20, 380, "Change Device", nullptr, SIZE_90, FONT_18, CYMPopupWindow::POPUP_CLOSES, FONT_18),
          text(newText),
          table(newTable)
    {
        SetText("Modify");
    }
    void ButtonPressed() override
    {
        constexpr int ROW = 6;
        const DeviceEntry* const selected = table.Selected();
        // A copy, because the entries of the table are replaced by LookAgain().
        changed = selected ? *selected : DeviceEntry{};
        const int group = changed.kind == "MF" ? MAINFRAME : changed.kind == "CP" ? CONTROL_PANEL : NO_DEVICE;
        if (group == NO_DEVICE || !CConfigMasterIfc::GetInstance())
            return;
        offered = {};
        for (const int slot : devices())
            if (groupOf(slot) == group) {
                const std::string address = addressOf(slot);
                // The address travels as a number, which SetNumValue() turns back into text. The
                // last argument rises by one after every six devices: the seventh gets 6 / 6 = 1.
                offered.Add(address, address, static_cast<int>(net::inet_addr(address.c_str())),
                            static_cast<int>(offered.size()) / ROW);
            }
        SetElementList(offered.Elements());
        CYMPopupButton::ButtonPressed();
    }
    void SetNumValue(int address) override
    {
        // Place and length are those of the old address, taken when the button was pressed. The
        // new one may be longer or shorter.
        text.replace(changed.place, changed.address.size(), net::dotted(static_cast<u32>(address)));
        table.LookAgain();
    }

private:
    std::string& text;
    DeviceTable& table;
    DeviceEntry changed;  // that was selected when the operator was asked
    Choices offered;
};

class DevicesDialog : public CYMDialogBase {
public:
    explicit DevicesDialog(std::string& text) : CYMDialogBase(10, 10, 620, 460, "Edit Devices")
    {
        auto* const table = new DeviceTable(text);
        Add(table);
        Add(new ModifyButton(text, *table));
        AddOkAndCancel();
    }
};

}  // namespace

void editDeviceAddresses(const std::string& path)
{
    std::string text;
    if (io::readWhole(path.c_str(), text) != OK)
        return tell("Failed to open \"devices.ini\"");
    // Writing is tried only after OK, so its error can't appear after a cancel.
    if (DevicesDialog(text).Control() == S_DLG_OK && io::writeWhole(path.c_str(), text) != OK)
        tell("Failed to write to \"devices.ini\"");
}
