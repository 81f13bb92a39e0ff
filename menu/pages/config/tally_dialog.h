// Lets the operator choose tally bits together with a colour.
#pragma once

#include "menu/params/enum_table.h"
#include "menu/widgets/radio.h"

std::string nameOfTallyColour(int colour);  // "red"; "" for none

class CYMGPIOSelectDlg : public CYMDialogBase, public CYMRadioGroup {
public:
    static constexpr int NO_COLOUR = 255;  // the others are those of the tally

    CYMGPIOSelectDlg(const char* title, const CYMPopupElement* bits, CYMTable::ESelectionMode mode);

    CYMEnumTable& table() { return *m_table; }
    void SetColor(int colour) { SelectButton(colour); }
    int GetColor() const { return m_colour; }

    void SelectButton(int value) override;

private:
    int m_colour = 0;
    CYMEnumTable* m_table;
};
