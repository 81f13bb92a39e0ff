// The page "Device Control": all devices of the installation network, what is known of the selected one, and what can
// be done with it. It also works when the panel has no mainframe, and in the maintenance menu.
//
// It keeps nothing of a device: after each event of the installation master it looks at everything again.
#pragma once

#include "menu/device_control/devices.h"
#include "menu/widgets/page_window.h"
#include "menu/widgets/publisher.h"

#include <set>

class CYMenuSlaveControl : public CYMWindowBase, public CYMSubscriber {
public:
    CYMenuSlaveControl();

    const char* GetDlgTitle() override { return "Device Control"; }
    void receiveAd(EPublisherType publisher, unsigned key) override;

    void SetSlaveSelection(int slot);
    int GetSlave() const { return m_slave; }
    const DeviceId& GetDevice() const { return m_device; }
    void updateDisplay();

    enum Reset { RESET = 0, RESET_TO_KERNEL = 2, RESET_AND_UPDATE_LOGIC = 3 };
    // A device that this board is resets only when its stick is out: it would start from there.
    static void SaveReset(int slot, Reset kind);
    static bool IsMenuLockPressed();
    // What a device tells while another page is shown, above `home`. An update of its logic was asked for here minutes
    // ago, so its end is told there too; all else waits until somebody looks.
    static void HearElsewhere(ZafWindowObject& home, unsigned key);
    // A device tells only of a check that fails. It answers one request after the other, so the check of this volume
    // has ended well when the device answers the next one.
    void AwaitCheck(const char* volume);

    static int m_installSlaveID;  // whose installation was started here; -1: none
    static bool IsInstalling() { return m_installSlaveID >= 0 && idOf(m_installSlaveID) != DeviceId{}; }
    static bool m_bBlockHardwareAccess;  // while this board updates its own logic

private:
    class Table;
    class Info;

    void Tell(unsigned key);
    void InstallationFinished(int slot);
    void LogicUpdateBegins(int slot);
    static void LogicUpdateEnds(int slot);
    void MasterError();
    void DeviceError(int slot);
    void Answered(int slot);

    Table* m_table;
    std::vector<Info*> m_info;
    std::vector<class DeviceButton*> m_buttons;
    int m_slave = 0;
    DeviceId m_device{};   // in that slot
    DeviceId m_checked{};  // the device that checks a volume
    const char* m_checkedVolume = "";
    std::set<unsigned> m_news;  // to be told when the dialog that is open has its answer
};
