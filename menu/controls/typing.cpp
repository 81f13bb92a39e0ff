#include "menu/controls/typing.h"

#include "menu/controls/menu_page.h"
#include "menu/params/definitions.h"
#include "platform/toolkit/application.h"

void Typing::Open(const Control& newTyped)
{
    typed = newTyped;
    const CYMParameter parameter(typed.parm);
    const Form form = parameter.GetForm();
    const char* const title = *typed.title ? typed.title : typed.text;
    if (!parameter)
        return;
    if (typed.kind == Kind::text) {
        auto* keyboard = new CYMKeyboard;
        keyboard->Init(title, parameter.GetTextValue().c_str(), this, 256);
        ZafWindowObject::windowManager->Add(keyboard);
    } else if (form == Form::time || form == Form::timecode) {
        auto* pad = new CYMTCNumpad;
        pad->InitTC(static_cast<unsigned>(parameter.GetIntValue()), title, this, form == Form::timecode);
        ZafWindowObject::windowManager->Add(pad);
    } else {
        CYMNumpad* const pad = form == Form::effectTime ? new CYMTCNumpad : new CYMNumpad;
        pad->Init(parameter.GetFloatValue(), title, this, parameter.GetEditPrecision());
        pad->ShowRange(parameter.GetRangeText().c_str());
        ZafWindowObject::windowManager->Add(pad);
    }
}

void Typing::SetTextValue(const char* text) { CYMParameter(typed.parm).SetTextValue(text); }
void Typing::SetNumValue(double value) { choose(typed, value); }
void Typing::SetTCValue(unsigned timecode) { CYMParameter(typed.parm).SetIntValue(static_cast<int>(timecode)); }
