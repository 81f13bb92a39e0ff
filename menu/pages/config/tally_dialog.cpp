/*
 * Shows a table of tally bits above a row of colour buttons and remembers the one chosen colour.
 * Setting a colour goes through SelectButton(), which keeps m_colour and the pressed button in
 * step.
 */
#include "menu/pages/config/tally_dialog.h"

#include "com/tally/tally.h"

std::string nameOfTallyColour(int colour)
{
    constexpr const char* NAMES[]{"red", "green", "yellow"};
    return colour < CTally::COLOURS ? NAMES[colour] : "";
}

CYMGPIOSelectDlg::CYMGPIOSelectDlg(const char* title, const CYMPopupElement* bits, CYMTable::ESelectionMode mode)
    : CYMDialogBase(10, 10, 620, 460, title)
{
    int x = 10;
    for (const int colour : {int{CTally::RED}, int{CTally::YELLOW}, int{CTally::GREEN}, NO_COLOUR}) {
        const std::string text = colour == NO_COLOUR ? "none" : nameOfTallyColour(colour);
        Add(new CYMRadioButton(x, 380 + m_extraHeight, new ZafStringData(text.c_str()), colour, 0, nullptr,
                               CYMButton::SIZE_90, FONT_18));
        x += 100;
    }
    AddOkAndCancel();
    Add(m_table = new CYMEnumTable(10, 58, 600, 306, bits, mode, 0));
}

void CYMGPIOSelectDlg::SelectButton(int value)
{
    m_colour = value;
    // The window also holds the table and the OK and Cancel buttons, so the cast picks out the
    // radio buttons; those with negative values keep their state.
    for (ZafWindowObject* child = First(); child; child = child->Next())
        if (auto* button = dynamic_cast<CYMRadioButton*>(child); button && button->GetValue() >= 0)
            button->SetPressedState(button->GetValue() == value ? CYMButton::PRESSED : CYMButton::RELEASED);
}
