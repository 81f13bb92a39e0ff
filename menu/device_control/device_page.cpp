/*
 * Shows the devices in a table, the facts about the selected one in labels, and buttons that act
 * on it. Events reach receiveAd, which either refreshes table, labels and buttons or turns the key
 * into a message that waits for the open dialog and then goes through Tell to its handler. The
 * page remembers its device by slot and by MAC address, because a slot can pass to another device.
 * The installation mark and the hardware block are static and outlive a page, so the constructor
 * drops a mark whose installation has ended.
 */
#include "menu/device_control/device_page.h"

#include "menu/device_control/device_buttons.h"
#include "menu/device_control/devices.h"
#include "menu/device_control/panel_link.h"
#include "menu/device_control/questions.h"
#include "menu/device_control/slave_events.h"
#include "menu/widgets/frame.h"
#include "menu/widgets/label.h"
#include "menu/widgets/picture.h"
#include "menu/widgets/table.h"
#include "platform/net/net.h"
#include "platform/toolkit/application.h"

int CYMenuSlaveControl::m_installSlaveID = -1;
bool CYMenuSlaveControl::m_bBlockHardwareAccess = false;

namespace {

// The link starts at this object, so the calls through s_link here need no null check. Whoever
// replaces s_link has to keep it non-null.
CYMPanelLink noPanel;

// One bit for each slot, for example 0xFF for 8 slots. The shift is defined only while SLOTS is
// below the width of unsigned.
constexpr unsigned ALL_DEVICES = (1u << CConfigMasterIfc::SLOTS) - 1;
// The changes that lead to more than a refresh: receiveAd handles the beginning of a logic update
// at once, the other four end in Tell. A change added here needs a branch there too, or it is
// dropped silently.
constexpr u32 TOLD_CHANGES =
    SLAVE_DATE | SLAVE_INSTALLATION_FINISHED | SLAVE_LOGIC_UPDATE_BEGINS | SLAVE_LOGIC_UPDATE_ENDS | SLAVE_ERROR;
constexpr u32 LOGIC_UPDATE_FAILED = 0xE0000008;
// Both ends belong to the range: a master error with one of these codes ends the installation that
// was started here.
constexpr u32 INSTALLATION_FAILED = 0xE1000001, LAST_INSTALLATION_ERROR = 0xE1000003;

// Turns a mask with a single bit into the number of that bit, as the low byte of an event key
// holds it: 0x10 gives 4.
unsigned bitOf(u32 mask) { return static_cast<unsigned>(std::countr_zero(mask)); }

}  // namespace

CYMPanelLink* CYMPanelLink::s_link = &noPanel;

// --- the list of devices ---

class CYMenuSlaveControl::Table : public CYMTable {
public:
    explicit Table(CYMenuSlaveControl& newPage)
        : CYMTable(10, 10, 330, 306, static_cast<int>(devices().size()), columns, SM_SINGLE, -1, true), page(newPage)
    {
    }

    // Fills one row from the current list of devices, not from anything stored. A row past the end
    // of the list gets SLOTS, one more than the last slot number, instead of reading beyond the
    // vector.
    int ReadRecordData(ZafTableRecord& record, ZafWindowObject*) override
    {
        const std::vector<int> slots = devices();
        const auto row = static_cast<std::size_t>(record.Offset());
        const int slot = row < slots.size() ? slots[row] : CConfigMasterIfc::SLOTS;
        if (auto* picture = dynamic_cast<CYMBitmap*>(record(0)))
            picture->SetBitmapData(iconOf(slot));
        const std::string address = addressOf(slot);
        // Keeps what follows the last dot, so an address that ends in .23 is shown as "IP 23". For
        // an empty address rfind gives npos, npos + 1 wraps to 0, and the result is empty too.
        const std::string number = address.substr(address.rfind('.') + 1);
        record(1)->SetText(nameOf(slot).c_str());
        record(2)->SetText(address.empty() ? "" : ("IP " + number).c_str());
        u8 partition = 0;
        CConfigMasterIfc* master = CConfigMasterIfc::GetInstance();
        const bool isKnown = master && master->GetCurrentPartition(slot, &partition);
        const std::string version = isKnown ? versionOf(slot, partition) : "";
        // Only the part before the dot fits the column: "12.3" becomes "V12". Without a dot, find
        // gives npos and the whole text is taken.
        record(3)->SetText(version.empty() ? "" : ("V" + version.substr(0, version.find('.'))).c_str());
        const bool isOurs = !address.empty() && CYMPanelLink::s_link->IsOurs(net::inet_addr(address.c_str()));
        if (auto* shown = dynamic_cast<CYMTableRecord*>(&record); shown && !address.empty())
            shown->SetBgColor(isOurs ? ZAF_CLR_LIGHTGREEN : ZAF_CLR_WHITE);
        return 0;
    }

    void SelectionChanged() override
    {
        const std::vector<int> slots = devices();
        // A negative selection becomes a huge number in this cast and fails the range test below,
        // so the page then keeps its slot.
        const auto row = static_cast<std::size_t>(GetSelection());
        page.SetSlaveSelection(row < slots.size() ? slots[row] : page.GetSlave());
    }

    // The selection stays with its device when other devices come and go.
    void Look()
    {
        const std::vector<int> slots = devices();
        AdjustMaxOffset(static_cast<long>(slots.size()) - 1);
        Repopulate(-1);
        // The search goes by MAC address and not by slot. With devices in slots 0, 2 and 5 and the
        // last one selected, the loss of slot 2 moves the selection from row 2 to row 1. If the
        // selected device itself has gone, the nearest remaining row is taken; the inner max keeps
        // the upper limit of clamp at 0 for an empty list.
        const auto found = std::ranges::find(slots, page.GetDevice(), idOf);
        const int row = found != slots.end() ? static_cast<int>(found - slots.begin())
                                             : std::clamp(GetSelection(), 0, std::max(int(slots.size()) - 1, 0));
        // The row number alone is not enough: the same row may now hold another device, or the
        // same device in another slot, and the page must learn of both.
        if (row != GetSelection() || found == slots.end() || *found != page.GetSlave())
            SetSelection(row);
        if (found == slots.end() && !slots.empty())
            windowManager->Turn(page);  // its buttons are for another device now
    }

private:
    static constexpr CYMTableColumnDef columns[]{
        {CYMTableColumnDef::PICTURE, 30},
        {CYMTableColumnDef::TEXT_LEFT, 110},
        {CYMTableColumnDef::TEXT_LEFT, 60},
        {CYMTableColumnDef::TEXT_LEFT, 55},
        {0, -1},
    };

    static ZafBitmapData* iconOf(int slot)
    {
        // The pictures are read once and shared by all rows, so they are marked as not
        // destroyable. A picture that can't be read stays null.
        static const auto read = [](const char* name) -> ZafBitmapData* {
            const ZafBitmapStruct* picture = ReadBMPFromFile(name, 1);
            auto* data = picture ? new ZafBitmapData(*picture) : nullptr;
            if (data)
                data->SetDestroyable(false);
            return data;
        };
        // The index is the group number of the device, in the same order as groupBits in
        // Info::Look. A new group needs an entry in both.
        static ZafBitmapData* const icons[]{nullptr, read("frame.bmp"), read("panel.bmp"), read("ramrec.bmp")};
        static ZafBitmapData* const warning = read("warning.bmp");
        u32 emergency = 0;
        const int group = groupOf(slot);
        // The test of the group comes first because it also proves that there is a master: without
        // one, groupOf gives NO_DEVICE. An emergency replaces the picture of the group.
        if (group != NO_DEVICE && CConfigMasterIfc::GetInstance()->GetEmergencyStatus(slot, &emergency) && emergency)
            return warning;
        return group <= RAM_RECORDER ? icons[group] : nullptr;
    }

    CYMenuSlaveControl& page;
};

// --- what is known of the selected one ---

namespace {

// These are bits, so that one row can serve several groups. They are not the group numbers that
// groupOf returns; Info::Look translates between the two.
enum Groups { PANELS = 1, MAINFRAMES = 2, RECORDERS = 4, BOTH = PANELS | MAINFRAMES, ALL = BOTH | RECORDERS };

// One label at a fixed place. Its text is either the title, set once, or the result of the
// function, which is asked again at each refresh.
struct InfoRow {
    int groups, x, y, width;
    const char* title;  // or a value
    std::string (*value)(int slot, int partition) = nullptr;
    int partition = 0;
};

// Gives a function that needs only the slot the signature that InfoRow expects. Each instance is a
// function of its own, so Info::Look can recognise the progress row by comparing addresses.
template <std::string (*value)(int)>
std::string of(int slot, int)
{
    return value(slot);
}
std::string shortDate(int slot, int) { return dateOf(slot, false); }

// clang-format off
constexpr InfoRow s_labelTab[]{
    {ALL,         10,   5, 105, "Dev Name"},       {ALL,        125,   5, 130, "", of<nameOf>},
    {ALL,         10,  25, 105, "Dev Type"},       {ALL,        125,  25, 130, "", of<typeOf>},
    {ALL,         10,  45, 105, "IP Address"},     {ALL,        125,  45, 130, "", of<addressOf>},
    {BOTH,        10,  65, 105, "Comm. Status"},   {BOTH,       125,  65, 130, "", of<commonStatusOf>},
    {BOTH,        10,  85, 105, "Partition 1:"},   {BOTH,       125,  85, 130, "", activeMarkOf, 1},
    {BOTH,        30, 105, 105, "Status"},         {BOTH,       125, 105, 130, "", partitionStatusOf, 1},
    {BOTH,        30, 125, 105, "App. Version"},   {BOTH,       125, 125, 130, "", versionOf, 1},
    {BOTH,        10, 145, 105, "Partition 2:"},   {BOTH,       125, 145, 130, "", activeMarkOf, 2},
    {BOTH,        30, 165, 105, "Status"},         {BOTH,       125, 165, 130, "", partitionStatusOf, 2},
    {BOTH,        30, 185, 105, "App. Version"},   {BOTH,       125, 185, 130, "", versionOf, 2},
    {BOTH,        10, 205, 105, "Kernel Version"}, {BOTH,       125, 205, 130, "", of<kernelOf>},
    {BOTH,        10, 225, 105, "Netmask"},        {BOTH,       125, 225, 130, "", of<netmaskOf>},
    {BOTH,        10, 245, 105, "App. ID"},        {BOTH,       125, 245, 130, "", of<applicationIdOf>},
    {BOTH,        10, 265, 105, "Date"},           {BOTH,       125, 265, 130, "", shortDate},
    {MAINFRAMES,  10, 285, 105, "", of<serialTitleOf>}, {MAINFRAMES, 125, 285, 130, "", of<serialNumberOf>},
    {BOTH,        10, 305, 245, "", of<progressOf>},
};
// clang-format on

}  // namespace

// A label that keeps only a reference to its row, so the row must outlive it, as those of the
// constant table do.
class CYMenuSlaveControl::Info : public CYMLabel {
public:
    explicit Info(const InfoRow& newRow)
        : CYMLabel(newRow.x, newRow.y, newRow.width, FONT_14, newRow.title, false, ZAF_CLR_WHITE, ZAF_CLR_BACKGROUND,
                   hzLeft, true),
          row(newRow)
    {
    }

    void Look(int slot)
    {
        constexpr int groupBits[]{0, MAINFRAMES, PANELS, RECORDERS};
        const int group = groupOf(slot);
        // The range test must come first, as it guards the index. Index 1 gives MAINFRAMES, which
        // is 2, and a row for BOTH, which is 3, is shown because 3 & 2 is not zero; index 3 gives
        // 4, and 3 & 4 hides the same row.
        SetVisible(group <= RAM_RECORDER && row.groups & groupBits[group]);
        if (row.value == of<progressOf>)
            SetFgColor(statusOf(slot) & UPDATES_LOGIC ? ZAF_CLR_LIGHTRED : ZAF_CLR_YELLOW);
        if (row.value)
            SetText(row.value(slot, row.partition).c_str());
    }

private:
    const InfoRow& row;
};

// --- the page ---

CYMenuSlaveControl::CYMenuSlaveControl()
{
    auto* left = new CYMFrame(10, 50, 350, 330, "", FONT_14);
    auto* right = new CYMFrame(375, 50, 260, 330, "", FONT_14);
    Add(left);
    Add(right);
    left->Add(m_table = new Table(*this));
    for (const InfoRow& row : s_labelTab) {
        m_info.push_back(new Info(row));
        right->Add(m_info.back());
    }
    struct Row {
        int x;
        DeviceButton* (*make)(CYMenuSlaveControl&, int, int);
    };
    for (const auto& [x, make] : {Row{20, makeRescanButton}, Row{130, makeConnectButton}, Row{245, makeSoftwareButton},
                                  Row{345, makeConfigButton}, Row{445, makeResetButton}, Row{545, makeErrorsButton}}) {
        m_buttons.push_back(make(*this, x, 395));
        Add(m_buttons.back()->Object());
    }
    UpdateDlgTitle();
    if (IsInstalling() && !(statusOf(m_installSlaveID) & IS_INSTALLING))
        m_installSlaveID = -1;  // it has ended while another page was shown
    const std::vector<int> slots = devices();
    // Labels and buttons must exist by now, since this call refreshes them. Without devices the
    // page stands on slot 0 with an all-zero device id.
    SetSlaveSelection(slots.empty() ? 0 : slots.front());
    // Subscribing comes last, when table, labels and buttons are ready for receiveAd.
    CYMSlaveEventDispatcher::GetInstance()->subscribe(this, ~0u, 0);
    CYMSlaveEventDispatcher::GetInstance()->subscribe(this, ALL_DEVICES, TOLD_CHANGES);
    CYMPanelLink::s_link->Subscribe(this);
}

void CYMenuSlaveControl::SetSlaveSelection(int slot)
{
    // The slot is what the master is asked with; the id tells later whether the slot still holds
    // the same device.
    m_slave = slot;
    m_device = idOf(slot);
    if (CConfigMasterIfc* master = CConfigMasterIfc::GetInstance())
        master->RequestDate(slot);  // devices tell it only when they are asked
    updateDisplay();
}

void CYMenuSlaveControl::updateDisplay()
{
    for (Info* info : m_info)
        info->Look(m_slave);
    for (DeviceButton* button : m_buttons)
        button->updateDisplay();
}

void CYMenuSlaveControl::receiveAd(EPublisherType publisher, unsigned key)
{
    constexpr unsigned masterError = CYMSlaveEventDispatcher::key(std::countr_zero(unsigned{MASTER_ERROR}));
    // A key has the slot above the low byte and the number of the changed bit in it: 0x0304 is bit
    // 4 of slot 3. WHOLE in the low byte asks only for a refresh, except in the key of a master
    // error, which is therefore compared as a whole.
    const bool isNews = (key & 0xFF) != CYMSlaveEventDispatcher::WHOLE || key == masterError;
    if (publisher != PUBLISHER_SLAVE_EVENTS || !isNews) {
        m_table->Look();
        updateDisplay();
    } else if ((key & 0xFF) == bitOf(SLAVE_LOGIC_UPDATE_BEGINS)) {
        LogicUpdateBegins(static_cast<int>(key >> 8));  // the device waits half a minute, a dialog may stay open longer
    } else if (m_news.insert(key).second) {
        // A device may report an error every second while nobody is there to read the first one.
        AfterDialog([this, key] {
            // The key is removed before the message opens. Otherwise the same report, arriving
            // while the operator reads, would count as a repetition and be lost.
            m_news.erase(key);
            Tell(key);
        });
    }
}

void CYMenuSlaveControl::Tell(unsigned key)
{
    const int slot = static_cast<int>(key >> 8);
    const unsigned change = key & 0xFF;
    // Compared as a whole key and before the others, because this one does not speak of a device
    // in a slot. The handlers read progress and error texts anew, so they tell the state at this
    // moment, not that of the event.
    if (key == CYMSlaveEventDispatcher::key(bitOf(MASTER_ERROR)))
        return MasterError();
    if (change == bitOf(SLAVE_INSTALLATION_FINISHED))
        return InstallationFinished(slot);
    if (change == bitOf(SLAVE_LOGIC_UPDATE_ENDS))
        return LogicUpdateEnds(slot);
    if (change == bitOf(SLAVE_ERROR))
        return DeviceError(slot);
    if (change == bitOf(SLAVE_DATE))
        return Answered(slot);
}

// --- what devices and master report ---

namespace {

std::string aboutDevice(int slot)
{
    const std::string address = addressOf(slot);
    return address.empty() ? "" : "Device " + address + ":\n";
}

}  // namespace

void CYMenuSlaveControl::InstallationFinished(int slot)
{
    constexpr int UPDATE_FOLLOWS = -2, UPDATE_IS_DOUBTFUL = -3;
    // The master reports more than percentages here: the two negative values named above say what
    // is to happen with the CPLD after the installation.
    int progress = -1;
    char unused[64];
    CConfigMasterIfc* master = CConfigMasterIfc::GetInstance();
    if (!master || !master->GetInstallationProgress(slot, unused, &progress))
        return;
    const std::string text = aboutDevice(slot) + "Software installation is finished.\n";
    if (progress == UPDATE_FOLLOWS) {
        const Answer answer =
            ask(slot, text + "After reset, the CPLD should be updated\nas well (takes about 2 minutes).\n"
                             "Do NOT switch off the device while the\nCPLD is being updated. Otherwise the "
                             "device\nwill be permanently damaged.\nThe device wil be reset now.\n"
                             "Do you want to update the CPLD after reset?");
        // YES resets with the CPLD update and NO resets without it. With NONE no reset is sent,
        // but the installation mark is still cleared below.
        if (answer != Answer::NONE)
            SaveReset(slot, answer == Answer::YES ? RESET_AND_UPDATE_LOGIC : RESET);
    } else if (acknowledge(
                   slot,
                   text + (progress == UPDATE_IS_DOUBTFUL
                               ? "Information about the necessity\nof a CPLD update is inconsistent,\nso no CPLD "
                                 "update will "
                                 "be done now.\nPlease contact service about this.\n\nPress OK to reset the device now."
                               : "Press OK to reset the device now."))) {
        SaveReset(slot, RESET);
    }
    if (m_installSlaveID == slot)
        m_installSlaveID = -1;
}

void CYMenuSlaveControl::LogicUpdateBegins(int slot)
{
    // The selection changes before the table looks, because Look searches for the device that the
    // page holds.
    SetSlaveSelection(slot);
    windowManager->Turn(*this);
    m_table->Look();
    if (!isThisBoard(slot))
        return;
    // Set before the go-ahead below, so that IsMenuLockPressed no longer asks the panel link once
    // the update runs.
    m_bBlockHardwareAccess = true;
    CConfigMasterIfc::GetInstance()->StartInstallation(slot, 0, 0);  // it waits for this to go on
}

// Until its reset the device does nothing else. So it is also reset when the operator goes to another page instead.
void CYMenuSlaveControl::LogicUpdateEnds(int slot)
{
    if (isThisBoard(slot))
        m_bBlockHardwareAccess = false;
    if (m_installSlaveID == slot)  // the operator has let it go on
        m_installSlaveID = -1;
    // The slot may have passed to another device by the time the operator has answered. The reset
    // goes out only if the id is still the same.
    const DeviceId device = idOf(slot);
    tell(aboutDevice(slot) +
         "CPLD update is finished.\nAfter reset, the device will return\nto normal operation mode.\nPress OK to reset "
         "the device now.");
    if (idOf(slot) == device)
        SaveReset(slot, RESET);
}

void CYMenuSlaveControl::HearElsewhere(ZafWindowObject& home, unsigned key)
{
    const int slot = static_cast<int>(key >> 8);
    u32 code = 0;
    // The text is read now and captured, so the message shows the error as it was when the event
    // came, even if a dialog delays it.
    const std::string error = errorOf(slot, code);
    if ((key & 0xFF) == bitOf(SLAVE_LOGIC_UPDATE_ENDS))
        home.AfterDialog([slot] { LogicUpdateEnds(slot); });
    else if ((key & 0xFF) == bitOf(SLAVE_ERROR) && code == LOGIC_UPDATE_FAILED)
        home.AfterDialog([error] { tell(error); });
}

void CYMenuSlaveControl::MasterError()
{
    u32 code = 0;
    const std::string text = errorOfMaster(code);
    if (text.empty())
        return;
    tell(text);
    if (code >= INSTALLATION_FAILED && code <= LAST_INSTALLATION_ERROR)
        m_installSlaveID = -1;
    updateDisplay();
}

void CYMenuSlaveControl::DeviceError(int slot)
{
    // Done before the early return below: even an error without text must keep Answered from
    // reporting a check without errors.
    if (idOf(slot) == m_checked)
        m_checked = {};
    u32 code = 0;
    const std::string text = errorOf(slot, code);
    if (text.empty())
        return;
    // The update of this board's own logic has failed, so the block ends here; no LogicUpdateEnds
    // needs to come for it. It is lifted before the message, which may stay open for long.
    if (code == LOGIC_UPDATE_FAILED && isThisBoard(slot))
        m_bBlockHardwareAccess = false;
    tell(text);
    if (m_installSlaveID == slot)
        m_installSlaveID = -1;
    updateDisplay();
}

void CYMenuSlaveControl::AwaitCheck(const char* volume)
{
    // Call this after the check was requested, as the date request below has to be the later one.
    // Only the pointer to the volume name is kept, so the text must stay valid until the device
    // has answered.
    m_checked = m_device;
    m_checkedVolume = volume;
    CConfigMasterIfc::GetInstance()->RequestDate(m_slave);
}

void CYMenuSlaveControl::Answered(int slot)
{
    // Dates also come in after each selection, so most answers may have nothing to do with a
    // check. The test for the zero id is needed because an empty slot has that id too and would
    // match when no check is awaited.
    if (m_checked == DeviceId{} || idOf(slot) != m_checked)
        return;
    m_checked = {};
    tell(aboutDevice(slot) + m_checkedVolume + " has been checked.\nIt has no errors.");
}

void CYMenuSlaveControl::SaveReset(int slot, Reset kind)
{
    CConfigMasterIfc* master = CConfigMasterIfc::GetInstance();
    // This also covers a missing master, for which addressOf is empty, so the pointer can be used
    // below.
    if (addressOf(slot).empty())
        return;
    // Only the stick in this board matters, so other devices are reset without the question. If
    // the operator does not acknowledge it, no reset is sent.
    const bool hasStick = isThisBoard(slot) && master->MassStorageDevicePresent();
    if (!hasStick || acknowledge(slot, "Please remove the USB stick\nand press OK to reset"))
        master->SendReset(slot, static_cast<u8>(kind));
}

bool CYMenuSlaveControl::IsMenuLockPressed()
{
    return !m_bBlockHardwareAccess && CYMPanelLink::s_link->IsMenuLockPressed();
}
