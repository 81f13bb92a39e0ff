// What all kinds of controls share: how they look, and what a touch or a choice does.
#include "menu/controls/menu_page.h"
#include "menu/params/definitions.h"
#include "menu/params/enum_table.h"
#include "menu/params/inputs.h"
#include "menu/runtime/changes.h"
#include "menu/widgets/host.h"
#include "menu/widgets/popup.h"

std::string titleOf(const Page& page)
{
    return (page.base ? titleOf(*page.base) : "") + (page.titleNow ? page.titleNow() : page.title);
}

namespace {

// Its text stands over its choices or beside its value, not on it.
bool showsItsValue(const Control& control)
{
    switch (control.kind) {
    case Kind::popup:
    case Kind::number:
    case Kind::line:
    case Kind::digipot:
        return true;
    default:
        return !*control.text;  // also in a table's cell
    }
}

std::string textOf(const Control& control, const CYMParameter& parameter)
{
    const CYMParameter onOff(control.onOff);
    if (onOff && !onOff.GetBoolValue())
        return "off";
    Choices made;
    const bool hasOwn = control.choices || control.makeChoices;
    if (const CYMPopupElement* const chosen =
            hasOwn ? elementOf(offeredBy(control, made), parameter.GetIntValue()) : nullptr)
        return chosen->text;
    return control.kind == Kind::line ? parameter.GetShortTextValue() : parameter.GetTextValue();
}

// One kind of mainframe has keyers and effects with fewer choices than another.
void withholdUnknown(Look& look, const Control& control, const CYMParameter& parameter)
{
    const bool isWritten = !control.behaviour || (!control.behaviour->choose && !control.behaviour->press);
    if (!isWritten || !parameter.HasFixedChoices())
        return;
    if (control.kind == Kind::choice)
        look.disabled |= !parameter.Takes(control.number);
    const CYMPopupElement* const offered = control.choices ? control.choices : parameter.GetEnumTexts();
    for (const CYMPopupElement* each = offered; control.kind == Kind::popup && each && each->text; ++each)
        if (!parameter.Takes(each->value))
            look.withheld.push_back(each->value);
}

}  // namespace

const CYMPopupElement* offeredBy(const Control& control, Choices& made)
{
    if (!control.makeChoices)
        return control.choices ? control.choices : CYMParameter(control.parm).GetEnumTexts();
    made = control.makeChoices(control);
    return made.Elements();
}

Look lookOf(const Control& control)
{
    const CYMParameter parameter(control.parm);
    const bool needsParameter = control.parm.type != MOT_NONE || control.kind == Kind::line;
    const bool lacksLine = control.isOfLine && control.line == NO_LINE;
    Look look{.disabled = (!parameter && needsParameter) || lacksLine, .picture = parameter.GetBitmap()};
    if (!showsItsValue(control))
        look.text = control.text;
    else if (parameter && !look.picture)
        look.text = textOf(control, parameter);
    switch (control.kind) {
    case Kind::toggle:
        look.pressed = parameter.GetBoolValue();
        break;
    case Kind::lamp:
        look.lit = parameter.GetBoolValue();
        break;
    case Kind::popup:
    case Kind::list:
        if (parameter && !control.choices && !control.makeChoices && !parameter.GetEnumTexts()) {
            look.disabled = true;
            if (control.kind == Kind::popup)
                look.text = "???";
        }
        [[fallthrough]];
    case Kind::choice:
    case Kind::bits:
        look.value = parameter && parameter.GetForm() != Form::event ? parameter.GetIntValue() : -1;
        look.pressed = control.kind == Kind::choice && parameter && look.value == control.number;
        break;
    case Kind::actions:
        look.value = -1;
        break;
    case Kind::tab:
        look.disabled |= CYMMenuHost::s_host && !CYMMenuHost::s_host->HasPage(control.number);
        break;
    default:
        break;
    }
    if (control.behaviour && control.behaviour->show)
        control.behaviour->show(look, control);
    withholdUnknown(look, control, parameter);  // whatever else the page withholds
    return look;
}

void choose(const Control& control, double value)
{
    const CYMParameter parameter(control.parm);
    const Behaviour own = control.behaviour ? *control.behaviour : Behaviour{};
    if (control.kind == Kind::digipot || control.kind == Kind::number)
        own.type ? own.type(control, value) : parameter.SetFloatValue(value);  // within its limits
    else if (own.choose)
        own.choose(control, static_cast<int>(value));
    else if (control.kind == Kind::toggle)
        parameter.SetBoolValue(value != 0);
    else
        parameter.SetIntValue(static_cast<int>(static_cast<long>(value)));
}

namespace {

// Shows what can be chosen now, also when that changes before the operator has chosen.
class ChoiceDialog : public CYMEnumSelectDlg, CYMSubscriber {
public:
    ChoiceDialog(const ::Control& newControl, const CYMPopupElement* offered, const CYMTableColumnDef* columns)
        : CYMEnumSelectDlg(*newControl.title ? newControl.title : newControl.text, offered, CYMTable::SM_SINGLE,
                           columns),
          control(newControl)
    {
        const Look look = lookOf(control);
        table().SetSelectedValue(look.value);
        for (const int value : look.marked)
            table().HighlightValue(value, true);
        CYMMsgDispatcher::GetInstance()->subscribe(this, CYMMsgDispatcher::ANY_CHANGE);
    }

private:
    void receiveAd(EPublisherType, unsigned) override
    {
        Choices made;
        table().SetList(offeredBy(control, made));
    }

    const ::Control& control;
};

void ask(const Control& control)
{
    const CYMParameter parameter(control.parm);
    Choices made;
    const CYMPopupElement* offered = offeredBy(control, made);
    if (!offered)
        return;
    ChoiceDialog dialog(control, offered, made.columns);
    const bool isConfirmed = dialog.Control() == S_DLG_OK && dialog.table().HasSelected();
    // Meanwhile somebody may have gone on to another object: the answer isn't meant for that one.
    if (isConfirmed && CYMParameter(control.parm).GetAddress() == parameter.GetAddress())
        choose(control, dialog.table().GetSelectedValue());
}

void carryOut(const Control& control, CYMMOMenu& page)
{
    if (control.behaviour && control.behaviour->press)
        return control.behaviour->press(control);
    switch (control.kind) {
    case Kind::toggle:
        return choose(control, !CYMParameter(control.parm).GetBoolValue());
    case Kind::choice:
        return choose(control, control.number);
    case Kind::event:
        return CYMParameter(control.parm).Trigger();
    case Kind::tab:
        if (CYMMenuHost::s_host)
            CYMMenuHost::s_host->GotoDialogDelayed(control.number);
        return;
    case Kind::popup:
    case Kind::list:
        return ask(control);
    case Kind::text:
    case Kind::number:
    case Kind::digipot:
        return page.Type(control);
    default:
        return;
    }
}

}  // namespace

void press(const Control& control, CYMMOMenu& page)
{
    carryOut(control, page);
    page.updateDisplay();  // what is chosen in the menu alone shows at once
}
