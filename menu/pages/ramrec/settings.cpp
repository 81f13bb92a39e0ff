#include "menu/pages/ramrec/ramrec.h"

CYMRRModifyPopup::CYMRRModifyPopup(const Control& newControl, CYMMOMenu& newPage)
    : CYMPopupButton(newControl.place.x, newControl.place.y, newControl.text, newControl.choices, SIZE_90, FONT_18,
                     CYMPopupWindow::POPUP_CLOSES, FONT_18),
      Shown(newControl, newPage)
{
    SetText(control.text);
}

static const Control& settingOf(const Control& control, int value)
{
    return control.submenu->controls.begin()[value].control;
}

void CYMRRModifyPopup::ButtonPressed()
{
    setting = nullptr;
    CYMPopupButton::ButtonPressed();
}

CYMPopupWindow* CYMRRModifyPopup::CreatePopupWindow(int left, int top)
{
    if (setting)
        return makePopupWindow(*setting, left, top, this);
    for (const CYMPopupElement* each = control.choices; each->text; ++each)
        EnableValue(each->value, !lookOf(settingOf(control, each->value)).disabled);
    m_value = -1;
    return CYMPopupButton::CreatePopupWindow(left, top);
}

void CYMRRModifyPopup::SetNumValue(int value)
{
    if (setting)
        return choose(*setting, value);
    const Control& chosen = settingOf(control, value);
    if (chosen.kind == Kind::number)
        return page.Type(chosen);
    setting = &chosen;
    OpenPopup();
}

void CYMRRModifyPopup::update()
{
    if (m_window && setting)
        m_window->SetValue(lookOf(*setting).value);
}
