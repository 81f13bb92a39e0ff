// The widgets that rows become.
#pragma once

#include "menu/controls/digipots.h"
#include "menu/controls/menu_page.h"
#include "menu/widgets/label.h"
#include "menu/widgets/multi_button.h"

#include <optional>

// Of a row that stands for itself; null for what needs the rows in it or beside it.
ZafWindowObject* makeWidget(const Control& control, CYMMOMenu& page);

// What a row of the kind popup or bits opens.
CYMPopupWindow* makePopupWindow(const Control& control, int left, int top, CYMPopupWindowClient* client);

class TextLabel : public CYMLabel, public Shown {
public:
    TextLabel(const Control& newControl, CYMMOMenu& newPage);

protected:
    void apply(const Look& now) override;
};

// --- groups ---

// Stands for several values, each in a line of its own. Touched, it opens them for changing.
class GroupButton : public CYMMultiValueButton, public Shown {
public:
    GroupButton(const Control& newControl, CYMMOMenu& newPage, std::size_t lines, Remembered& newRemembered);
    void ButtonPressed() override;

protected:
    void apply(const Look& now) override;

private:
    Remembered& remembered;
};

// Opens its sub-menu; stands for no values.
class SubpageButton : public CYMButton, public Shown {
public:
    SubpageButton(const Control& newControl, CYMMOMenu& newPage, Remembered& newRemembered);
    void ButtonPressed() override;

protected:
    void apply(const Look& now) override;

private:
    Remembered& remembered;
    const ZafBitmapStruct* picture = nullptr;
};

// The name of a line beside its group; the value stands on the group's button.
class LineLabel : public TextLabel {
public:
    LineLabel(const Control& newControl, CYMMOMenu& newPage, GroupButton& newGroup, int newLine);

protected:
    void apply(const Look& now) override;

private:
    GroupButton& group;
    int line;
};

// Stands beside one of the panel's four digipots, which turns its value; touched, the value can be typed.
class DigipotButton : public CYMButton, public Shown {
public:
    DigipotButton(const Control& newControl, CYMMOMenu& newPage);

    // On the screen it stands beside its knob, whatever it is in.
    void MoveToKnob();
    void update() override;
    void ButtonPressed() override { press(control, page); }
    Words InWords() const override { return {.text = control.text, .value = look.text}; }

protected:
    void apply(const Look& now) override;
    void DrawChildren(ZafRegionStruct region) override;
    int GetLabelOffsetBottom() override { return -35; }

private:
    DigipotClaim claim;
};

// --- tables ---

// Each line of a table repeats the controls inside it, for one more object.
class LinesTable : public CYMTable {
public:
    // The row and what is in it stay the caller's.
    explicit LinesTable(const Item& item);

    Line At(int row) const;
    // By its value. One that the table doesn't have: no line is selected.
    void Select(int line);
    // Selects a line too, but leaves the view where it is.
    void Mark(int line);
    int ReadRecordData(ZafTableRecord& record, ZafWindowObject* object) override;
    void SelectionChanged() override;
    // The selected line stays selected, wherever it stands now. When it has gone, none is. A text that stays the same is
    // not painted.
    void LookAgain();

protected:
    const Item& rows;
    std::optional<int> selected;  // the value of that line, which may be gone

private:
    int RowOf(int line) const;  // -1
};

class ControlTable : public LinesTable, public Shown {
public:
    ControlTable(const Item& item, CYMMOMenu& newPage, TableView& newRemembered);
    ~ControlTable() override { remembered.top = TopOffset(); }

    Control SelectedCell(int column) const;
    // Lets the control stand for the selected line, or for NO_LINE.
    void Name(Control& control) const;

    void SelectionChanged() override;
    void update() override;

protected:
    void apply(const Look&) override {}

private:
    void FollowChoice();

    TableView& remembered;
    std::optional<int> m_chosen;  // as it was last seen
    bool m_isFollowing = false;
};

// Changes a column of the selected line. With choices of its own it offers them in a popup.
ZafWindowObject* makeModifyButton(const Control& control, CYMMOMenu& page, const ControlTable& table);
