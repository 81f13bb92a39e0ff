#include "menu/pages/config/tally_dialog.h"

#include "com/tally/tally.h"

CYMGPIOSelectDlg::CYMGPIOSelectDlg(const char* title, const CYMPopupElement* bits, CYMTable::ESelectionMode mode)
    : CYMDialogBase(10, 10, 620, 460, title)
{
    constexpr int NO_VALUE = -1;
    struct Row {
        const char* text;
        int x;
        ZafEventType answer;
        int value;
    };
    for (const auto& [text, x, answer, value] :
         {Row{"red", 10, 0, CTally::RED}, Row{"yellow", 110, 0, CTally::YELLOW}, Row{"green", 210, 0, CTally::GREEN},
          Row{"none", 310, 0, NO_COLOUR}, Row{"OK", 410, S_DLG_OK, NO_VALUE}, Row{"Cancel", 510, S_DLG_CANCEL, NO_VALUE}})
        Add(new CYMRadioButton(x, 380 + m_extraHeight, new ZafStringData(text), value, answer, nullptr,
                               CYMButton::SIZE_90, FONT_18));
    Add(m_table = new CYMEnumTable(10, 58, 600, 306, bits, mode, 0));
}

void CYMGPIOSelectDlg::SelectButton(int value)
{
    m_colour = value;
    for (ZafWindowObject* child = First(); child; child = child->Next())
        if (auto* button = dynamic_cast<CYMRadioButton*>(child); button && button->GetValue() >= 0)
            button->SetPressedState(button->GetValue() == value ? CYMButton::PRESSED : CYMButton::RELEASED);
}
