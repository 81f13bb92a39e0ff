// Which channels of the effects work together.
#pragma once

#include "menu/controls/gang_button.h"

class CYMTEEditGangButton : public GangButton {  // the channels that are edited together
public:
    CYMTEEditGangButton(const Control& newControl, CYMMOMenu& newPage);
};
class CYMTEDelegateButton : public GangButton {  // those that the timeline works on
public:
    CYMTEDelegateButton(const Control& newControl, CYMMOMenu& newPage);
};

// "1·3·G"
std::string TEChannelMaskToText(unsigned channels);
bool isChannelInEffect(int channel);
// A channel that others have chosen leaves a gang that it doesn't belong to.
void keepGang();
