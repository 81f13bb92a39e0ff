// What all kinds of controls share: how they look, and what a touch or a choice does.
#include "menu/controls/menu_page.h"
#include "menu/params/enum_table.h"
#include "menu/widgets/host.h"
#include "menu/widgets/popup.h"

std::string titleOf(const Page& page)
{
    return (page.base ? titleOf(*page.base) : "") + (page.titleNow ? page.titleNow() : page.title);
}

Look lookOf(const Control& control)
{
    const CYMParameter parameter(control.parm), onOff(control.onOff);
    const bool keepsText = *control.text && (control.kind == Kind::toggle || control.kind == Kind::event);
    Look look{.text = control.text, .disabled = control.parm.type != MOT_NONE && !parameter};
    if (parameter && !keepsText)
        look.text = onOff && !onOff.GetBoolValue() ? "off" : parameter.GetTextValue();
    look.pressed = control.kind == Kind::toggle && parameter.GetBoolValue();
    if (control.kind == Kind::tab && CYMMenuHost::s_host)
        look.disabled = !CYMMenuHost::s_host->HasPage(control.number);
    if (control.behaviour && control.behaviour->show)
        control.behaviour->show(look, control);
    return look;
}

void choose(const Control& control, double value)
{
    if (control.behaviour && control.behaviour->choose)
        control.behaviour->choose(control, value);
    else if (control.kind == Kind::digipot)
        CYMParameter(control.parm).SetFloatValue(value);
    else
        CYMParameter(control.parm).SetIntValue(static_cast<int>(static_cast<long>(value)));
}

namespace {

void ask(const Control& control)
{
    const CYMParameter parameter(control.parm);
    CYMEnumSelectDlg dialog(control.text, control.choices ? control.choices : parameter.GetEnumTexts());
    dialog.table().SetSelectedValue(parameter.GetIntValue());
    if (dialog.Control() == S_DLG_OK)
        choose(control, dialog.table().GetSelectedValue());
}

}  // namespace

void press(const Control& control)
{
    if (control.behaviour && control.behaviour->press)
        return control.behaviour->press(control);
    switch (control.kind) {
    case Kind::toggle:
        return choose(control, !CYMParameter(control.parm).GetBoolValue());
    case Kind::event:
        return CYMParameter(control.parm).Trigger();
    case Kind::tab:
        if (CYMMenuHost::s_host)
            CYMMenuHost::s_host->GotoDialogDelayed(control.number, 1, -1);
        return;
    case Kind::popup:
        return ask(control);
    default:
        return;
    }
}
