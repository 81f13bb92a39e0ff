#include "menu/controls/typing.h"

#include "menu/controls/menu_page.h"
#include "menu/params/definitions.h"
#include "platform/toolkit/application.h"

void Typing::Open(const Control& newTyped, const char* text)
{
    typed = newTyped;
    const CYMParameter parameter(typed.parm);
    typed.parm = parameter.GetParm();  // this one is meant, whatever is chosen meanwhile
    const Form form = parameter.GetForm();
    const char* const title = *typed.title ? typed.title : typed.text;
    if (!parameter)
        return;
    if (typed.kind == Kind::text) {
        auto* keyboard = new CYMKeyboard;
        std::string whole = title;
        if (const std::size_t number = whole.find("%d"); number != std::string::npos)
            whole.replace(number, 2, std::to_string(parameter.GetParm().index));
        const std::string begin = text != nullptr ? text : parameter.GetTextValue();
        keyboard->Init(whole.c_str(), begin.c_str(), this, typed.number ? typed.number : 256);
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

void Typing::SetTextValue(const char* text)
{
    if (typed.behaviour && typed.behaviour->name)
        typed.behaviour->name(typed, text);
    else
        CYMParameter(typed.parm).SetTextValue(text);
}
void Typing::SetNumValue(double value) { choose(typed, value); }
void Typing::SetTCValue(unsigned timecode) { CYMParameter(typed.parm).SetIntValue(static_cast<int>(timecode)); }
