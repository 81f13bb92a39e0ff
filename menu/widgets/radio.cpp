#include "menu/widgets/radio.h"

CYMRadioGroup* CYMRadioGroup::Around(ZafWindowObject& object)
{
    auto* group = dynamic_cast<CYMRadioGroup*>(object.Parent());
    return group ? group : dynamic_cast<CYMRadioGroup*>(object.RootObject());
}

CYMRadioButton::CYMRadioButton(int left, int top, ZafStringData* text, int value, long event, ZafBitmapData* bitmap,
                               EButtonSize size, EFont font)
    : CYMButton(left, top, text, event, bitmap, TYPE_PLAIN, size, font), m_value(value)
{
}

CYMRadioButton::CYMRadioButton(int left, int top, int width, int height, int value, EFont font)
    : CYMButton(left, top, width, height, font), m_value(value)
{
}

void CYMRadioButton::ButtonPressed()
{
    if (CYMRadioGroup* group = CYMRadioGroup::Around(*this))
        group->SelectButton(m_value);
}
