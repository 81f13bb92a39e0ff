// The buttons that change a sequence. Each asks one thing after another, and the last answer sends the change.
#pragma once

#include "menu/controls/page.h"

extern const Behaviour modifiesSteps, insertsSteps, deletesSteps, setsDurations;  // of a `list`

// Has the operator change the step at the cursor, whatever that is. The popups stand beside the control.
void modifyStep(const Control& touched);
void setKeyframeDuration();
