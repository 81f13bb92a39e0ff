#include "menu/widgets/radio.h"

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
    auto* group = dynamic_cast<CYMRadioGroup*>(Parent());
    if (!group)
        group = dynamic_cast<CYMRadioGroup*>(RootObject());
    if (group)
        group->SelectButton(m_value);
}
