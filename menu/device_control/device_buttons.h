// What the operator does with the selected device.
#pragma once

class CYMenuSlaveControl;
class ZafWindowObject;

// A button that looks at the selected device after every change.
class DeviceButton {
public:
    virtual ~DeviceButton() = default;
    virtual void updateDisplay() = 0;
    virtual ZafWindowObject* Object() = 0;
};

// The popups "Software Update", "Configure Device" and "Reset / Clear / Check Device".
DeviceButton* makeSoftwareButton(CYMenuSlaveControl& page, int x, int y);
DeviceButton* makeConfigButton(CYMenuSlaveControl& page, int x, int y);
DeviceButton* makeResetButton(CYMenuSlaveControl& page, int x, int y);

DeviceButton* makeRescanButton(CYMenuSlaveControl& page, int x, int y);
DeviceButton* makeConnectButton(CYMenuSlaveControl& page, int x, int y);
DeviceButton* makeErrorsButton(CYMenuSlaveControl& page, int x, int y);
