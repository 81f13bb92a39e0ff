#include "menu/device_control/questions.h"

#include "menu/device_control/devices.h"
#include "platform/toolkit/application.h"

ZafEventType answerAbout(int slot, CYMDialogBase& dialog)
{
    const DeviceId device = idOf(slot);
    ZafWindowObject::eventManager->SetCause(Cause::ITSELF);  // a finger that touches twice hasn't read it
    const ZafEventType answer = dialog.Control();
    return idOf(slot) == device ? answer : ZafEventType{S_DLG_CANCEL};
}

static ZafEventType answerAbout(int slot, CYMDialog::EDlgType type, const std::string& text)
{
    CYMDialog dialog(type, text.c_str());
    return answerAbout(slot, dialog);
}

Answer ask(int slot, const std::string& text)
{
    const ZafEventType answer = answerAbout(slot, CYMDialog::DLG_YES_NO, text);
    return answer == S_DLG_YES ? Answer::YES : answer == S_DLG_NO ? Answer::NO : Answer::NONE;
}

bool confirm(int slot, const std::string& text)
{
    return answerAbout(slot, CYMDialog::DLG_OK_CANCEL, text) == S_DLG_OK;
}

bool acknowledge(int slot, const std::string& text) { return answerAbout(slot, CYMDialog::DLG_OK, text) == S_DLG_OK; }
