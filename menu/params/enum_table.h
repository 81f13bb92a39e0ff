// Long lists of named values, of which the operator chooses one or several. Who uses them speaks of values, not of rows.
// A text that has several columns has a tab before each of the others.
#pragma once

#include "menu/widgets/dialog.h"
#include "menu/widgets/table.h"

#include <string>

struct CYMPopupElement;

class CYMEnumTable : public CYMTable {
public:
    // Copies the list, which ends with an element without a text. Without columns there is one for the text.
    CYMEnumTable(int x, int y, int width, int height, const CYMPopupElement* list, ESelectionMode mode, int digipot,
                 const CYMTableColumnDef* columns = nullptr);
    // The same list as it is now. What is selected stays so; nothing is when its value has gone.
    void SetList(const CYMPopupElement* list);

    // Of several elements with the value the first one is meant; without any nothing happens.
    void SetSelectedValue(int value);
    int GetSelectedValue() const;
    void HighlightValue(int value, bool on);
    void HighlightRow(int row, bool on);
    void SetMultiSelByValue(int value, bool on);
    bool GetMultiSelByValue(int value) const;

    int ReadRecordData(ZafTableRecord& record, ZafWindowObject* object) override;

private:
    int RowOf(int value) const;  // -1

    struct Element {
        std::string text;
        int value;
        bool isHighlighted = false;
        bool operator==(const Element&) const = default;
    };
    std::vector<Element> m_elements;
};

// Ends with S_DLG_OK or S_DLG_CANCEL.
class CYMEnumSelectDlg : public CYMDialogBase {
public:
    CYMEnumSelectDlg(const char* title, const CYMPopupElement* list,
                     CYMTable::ESelectionMode mode = CYMTable::SM_SINGLE, const CYMTableColumnDef* columns = nullptr);

    CYMEnumTable& table() { return *m_table; }

private:
    CYMEnumTable* m_table;
};
