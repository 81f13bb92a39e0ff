// Shows how the house's reference lies to the mainframe's own signal.
#pragma once

#include "menu/controls/menu_page.h"

struct TMfEnvrnmStatus;

// A bar of three parts. The one that the marker stands in is lit: green in the middle, yellow beside it.
class CYMPhaseDisplay : public ZafWindowObject {
public:
    CYMPhaseDisplay(int left, int top, int width, int height, int newMinimum, int newMaximum);

    // Outside the range there is no marker.
    void SetPosition(int newPosition);
    ZafEventType Draw(const ZafEventStruct& event, ZafEventType code) override;

private:
    const int minimum, maximum;
    int position;
};

// The middle part is the range in which the mainframe can lock to the reference.
class CYMPCPhaseDisplay : public CYMPhaseDisplay, public Shown {
public:
    static constexpr int LIMIT = 100000, NO_POSITION = -2147483647 - 1;

    CYMPCPhaseDisplay(const Control& newControl, CYMMOMenu& newPage);
    void update() override;
    static int PositionOf(const TMfEnvrnmStatus& status);
    // The timing is measured on the first aux bus, and only for what comes from outside.
    static bool ShowsAnInput();

private:
    void apply(const Look&) override {}
};
