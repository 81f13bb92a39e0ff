// Calibrates the touch screen: the operator touches three red spots, and from where the screen saw them follows how its
// raw positions become pixels.
#pragma once

#include "menu/widgets/page_window.h"

class CYMLabel;

class CYMenuTSCalibrate : public CYMWindowBase {
public:
    CYMenuTSCalibrate();
    ~CYMenuTSCalibrate() override;

    const char* GetDlgTitle() override { return "Touch Screen calibration"; }
    ZafEventType Event(const ZafEventStruct& event) override;
    ZafEventType Draw(const ZafEventStruct& event, ZafEventType code) override;

private:
    CYMLabel* m_instruction;
};

bool isTouchScreenAdjusted();
// From the three points that were captured follow the limits, and whether the axes are crossed.
void calibrate(struct ps2ts_calibration& screen);
