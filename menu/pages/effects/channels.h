// Which channels of the effects work together.
#pragma once

#include "com/devices/transport.h"
#include "menu/controls/gang_button.h"

class CYMTEEditGangButton : public GangButton {  // the channels that are edited together
public:
    CYMTEEditGangButton(const Control& newControl, CYMMOMenu& newPage);
    CYMPopupWindow* CreatePopupWindow(int left, int top) override;
};
class CYMTEDelegateButton : public GangButton {  // those that the timeline works on
public:
    CYMTEDelegateButton(const Control& newControl, CYMMOMenu& newPage);
};

// "1·3·G"
std::string TEChannelMaskToText(unsigned channels);
bool isChannelInEffect(int channel);
u8 firstChannelInEffect();  // 0: none
// Buttons for the states of a tape: the effect of that channel runs.
template <u8 (*channel)()>
constexpr Behaviour runs{
    .show = [](Look& button, const Control&) { button.disabled |= channel() == 0; },
    .press =
        [](const Control& button) {
            if (const u8 running = channel())
                CYMParameter({MOT_TECHAN, CVqVtrDev::TapeMotion, running}).SetIntValue(button.number);
        },
};
// Who goes on to a channel outside the gang that he has made ends it. One that a colleague has made stays.
void leaveGang();
// The page is about a channel that the timeline works on. When that changes, the panel's positioner goes along.
void showTimeline();
void followTimeline();
