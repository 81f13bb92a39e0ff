// The two lamps that tell how the panel is: its connections, and the errors of the panel and its mainframe.

#pragma once

#include "panel/hardware/section.h"

class CDiagnosisGroup final : public CPanelSection {
public:
    CDiagnosisGroup() : CPanelSection(electronics::DIAGNOSIS) {}

    void touch(electronics::Kind, int, int, const TDelegation*) override {}
    TDelegation worksOn(int) const override { return {}; }
    Lamp GetLamp(int lamp, const TDelegation&) const override;
    Cell ReadDisplay(int, const TDelegation&) const override { return {}; }
    void draw() override;

    const char* GetName() const override { return "DIAGNOSIS_GRP"; }
    bool OnShowState() override;
};
