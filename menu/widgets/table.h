// The lists of the menus: rows of cells, one of which is selected, or several marked.
#pragma once

#include "menu/widgets/button.h"
#include "platform/kernel/numbers.h"
#include "platform/toolkit/table.h"

class CYMScrollBar;
class CYMTable;

struct CYMTableColumnDef {
    enum Type { TEXT_LEFT, TEXT_RIGHT, TEXT_CENTER, PICTURE };

    int type;
    int width;  // 0: hidden; -1 ends the list
};

// What lets a digipot of the panel step through a table. Without a panel there is none.
class CYMTableDigipots {
public:
    virtual ~CYMTableDigipots() = default;
    // From now on it calls the table's Step, until the table gives it back.
    virtual void Take(CYMTable& table, int digipot) = 0;
    virtual void GiveBack(CYMTable& table, int digipot) = 0;
};

class CYMTable : public ZafTable {
public:
    enum ESelectionMode {
        SM_SINGLE,  // a frame shows the selected row, which a touch and the digipot move, and scrolling takes along
        SM_MULTI,   // a press marks a row or takes the mark off
        SM_SINGLE_MARKED,  // as SM_SINGLE; the owner marks rows
    };

    class CYMTableRecord : public ZafTableRecord {
    public:
        using ZafTableRecord::ZafTableRecord;
        ZafWindowObject* Duplicate() override;

        void SetChildFocus(bool focus);
        void SetFgColor(u8 color);
        void SetBgColor(u8 color);
        Words InWords() const override;  // its columns behind each other

    private:
        void UpdateChildren();
        u8 m_fgColor = ZAF_CLR_BLACK, m_bgColor = ZAF_CLR_WHITE;
        bool m_childFocus = false;
    };

    // `digipot` is -1 for none, or 0 to 3.
    CYMTable(int left, int top, int width, int height, int rows, const CYMTableColumnDef* columns, ESelectionMode mode,
             int digipot, bool scrollBar);
    ~CYMTable() override;

    // Fills the cells of row `record.Offset()`: they are its children, in the order of the columns.
    int ReadRecordData(ZafTableRecord& record, ZafWindowObject* object) override;

    void SetMaxOffset(long maxOffset) override;
    void SetTopOffset(long offset) override;
    // Changes the number of rows by inserting or deleting some, so marks and texts of the others stay.
    void AdjustMaxOffset(long maxOffset);

    void SetSelection(int row);  // -1: none
    int GetSelection() const { return m_selection; }
    bool HasSelected() const { return m_selection >= 0 && m_selection <= MaxOffset(); }
    void SetMultiSel(int row, bool on);
    bool GetMultiSel(int row) const;
    u8 GetMultiSelColor(int row) const;
    void EnsureVisible(int row);
    // Shows selection and marks on the rows in view.
    void UpdateSelection();
    virtual void SelectionChanged() {}
    // Edits the selected row. The argument is the column or choice of the button that was pressed.
    virtual void Modify(int) {}
    // A positive increment moves the selection up, by one row.
    void Step(int increment);

    ZafEventType Event(const ZafEventStruct& event) override;

    static CYMTableDigipots* s_digipots;

protected:
    void CheckScrollbar();
    // What is selected stands in this row now: nobody has chosen, and the view stays.
    void MoveSelection(int row);

private:
    void AddColumns(const CYMTableColumnDef* columns, ZafTableRecord& record);
    bool SelectsOne() const { return m_mode != SM_MULTI; }
    void Press(const ZafPositionStruct& position);
    void KeepSelectionInView();

    long m_topOffset = 0;  // as last set
    int m_selection = 0;
    ESelectionMode m_mode;
    std::vector<bool> m_marks;
    CYMScrollBar* m_scrollBar = nullptr;
    int m_digipot;
};

class CYMTableModifyButton : public CYMButton {
public:
    CYMTableModifyButton(int left, int top, ZafStringData* text, CYMTable* table, int column, EButtonSize size,
                         EFont font)
        : CYMButton(left, top, text, 0, nullptr, TYPE_PLAIN, size, font), m_table(table), m_column(column)
    {
    }
    void ButtonPressed() override { m_table->Modify(m_column); }

private:
    CYMTable* m_table;
    int m_column;
};
