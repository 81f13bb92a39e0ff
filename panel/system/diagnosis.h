// Watches the panel's own hardware. Every ten seconds it looks at temperature and battery, writes what is wrong into a
// file for the menu, tells all devices how many errors there are, and keeps the network's manager up to date.

#pragma once

#include "com/system/diagnosis.h"

class CSnmpComponent;
class CSnmpTemperatureSensor;
class CSnmpTemperatureOverall;

class CDiagnose : public CDiagnoseBase {
public:
    ~CDiagnose() override;

    static constexpr const char* ERROR_FILE = "/ramdisk/error.txt";

    bool Init(TCmdDestObj newAddress) override;
    bool OnShowState() override;

private:
    void diagnosisTask();
    void registerComponents();
    int checkBoard();
    void tellErrors();
    void watchTemperature() const;
    void notifyChanges() const;

    int task = 0;
    CSnmpComponent* controller = nullptr;  // these three only while the board has an agent
    CSnmpTemperatureSensor* sensor = nullptr;
    CSnmpTemperatureOverall* allTemperatures = nullptr;
};
