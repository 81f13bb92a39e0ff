// Watches the switch on the panel's electronics that tells whether its bus rows have on-air strips. The mainframe hears
// of it, and the low lights make room for them.

#pragma once

#include "com/core/objects.h"

class CCpSysConfig : public CObject {
public:
    static CCpSysConfig* GetInstance();
    void Start();  // from now on the switch is watched

    bool hasOnAirHighlight() const { return option != 0; }
    bool UpdateSystemOptions();  // whether it has changed
    u8 GetSOVecIdx(unsigned index) const { return index == 0 ? option : u8{0}; }

    const char* GetName() const override { return "CP_SYS_CONFIG"; }
    bool OnShowState() override;

private:
    CCpSysConfig() = default;
    void CheckStatus(Arg, Arg, Arg);
    void tell();

    int ticks = 0;
    bool mustTell = true;
    u8 option = 0;
};
