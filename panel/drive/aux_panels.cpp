// What aux control panels take over from the panel's own keys.

#include "com/remote/aux_panel.h"
#include "panel/state/assignment.h"

void CAuxCp::takePanelKeys(int bus) { CAssign::GetInstance()->GetAssignment(bus, record<A>().inputs); }
