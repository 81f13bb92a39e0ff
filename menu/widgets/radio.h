#pragma once

#include "menu/widgets/button.h"

// Owns buttons of which one stands for the present choice. A window, frame or page derives from it beside its base.
class CYMRadioGroup {
public:
    virtual ~CYMRadioGroup() = default;
    // Decides what a touch means. The group shows the choice, no button does by itself.
    virtual void SelectButton(int) {}

    // The group that the object stands in: its parent, or else its root window; null if neither is one.
    static CYMRadioGroup* Around(ZafWindowObject& object);
};

// Hands its value to the group that it stands in.
class CYMRadioButton : public CYMButton {
public:
    CYMRadioButton(int left, int top, ZafStringData* text, int value, long event, ZafBitmapData* bitmap,
                   EButtonSize size, EFont font);
    CYMRadioButton(int left, int top, int width, int height, int value, EFont font);

    int GetValue() const { return m_value; }
    void SetValue(int value) { m_value = value; }
    void ButtonPressed() override;

private:
    int m_value;
};
