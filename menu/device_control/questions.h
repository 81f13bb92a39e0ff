// What the page asks the operator about a device. He may answer minutes later. No answer counts when he went to another
// page instead, or when the device has gone meanwhile: another one may have its slot now.
#pragma once

#include "menu/widgets/dialog.h"

enum class Answer { YES, NO, NONE };
Answer ask(int slot, const std::string& text);
// OK or Cancel.
bool confirm(int slot, const std::string& text);
// Nothing but OK.
bool acknowledge(int slot, const std::string& text);
// Any other choice; S_DLG_CANCEL when no answer counts.
ZafEventType answerAbout(int slot, CYMDialogBase& dialog);
