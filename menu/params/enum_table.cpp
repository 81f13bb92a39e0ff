#include "menu/params/enum_table.h"

#include "menu/widgets/popup.h"

namespace {

constexpr CYMTableColumnDef s_coldef[]{{CYMTableColumnDef::TEXT_LEFT, 640}, {0, -1}};

}  // namespace

CYMEnumTable::CYMEnumTable(int x, int y, int width, int height, const CYMPopupElement* list, ESelectionMode mode,
                           int digipot, const CYMTableColumnDef* columns)
    : CYMTable(x, y, width, height, 0, columns ? columns : s_coldef, mode, digipot, true)
{
    SetList(list);
}

void CYMEnumTable::SetList(const CYMPopupElement* list)
{
    std::vector<Element> elements;
    for (; list && list->text; ++list) {
        const int row = RowOf(list->value);
        elements.push_back(
            {list->text, list->value, row >= 0 && m_elements[static_cast<std::size_t>(row)].isHighlighted});
    }
    if (elements == m_elements)
        return;
    const bool hadSelected = HasSelected();
    const int selected = CYMEnumTable::GetSelectedValue();
    m_elements = std::move(elements);
    if (const long last = static_cast<long>(m_elements.size()) - 1; last != MaxOffset())
        CYMTable::SetMaxOffset(last);
    const bool isStill = HasSelected() && CYMEnumTable::GetSelectedValue() == selected;
    MoveSelection(isStill || !hadSelected ? GetSelection() : RowOf(selected));
    Repopulate(-1);
}

int CYMEnumTable::RowOf(int value) const
{
    const auto found = std::ranges::find(m_elements, value, &Element::value);
    return found == m_elements.end() ? -1 : static_cast<int>(found - m_elements.begin());
}

void CYMEnumTable::SetSelectedValue(int value)
{
    if (const int row = RowOf(value); row >= 0)
        SetSelection(row);
}

int CYMEnumTable::GetSelectedValue() const
{
    const auto row = static_cast<std::size_t>(GetSelection());
    return row < m_elements.size() ? m_elements[row].value : 0;
}

void CYMEnumTable::HighlightValue(int value, bool on) { HighlightRow(RowOf(value), on); }

void CYMEnumTable::HighlightRow(int row, bool on)
{
    if (row < 0 || static_cast<std::size_t>(row) >= m_elements.size())
        return;
    m_elements[static_cast<std::size_t>(row)].isHighlighted = on;
    Repopulate(row);
}

void CYMEnumTable::SetMultiSelByValue(int value, bool on)
{
    if (const int row = RowOf(value); row >= 0)
        SetMultiSel(row, on);
}

bool CYMEnumTable::GetMultiSelByValue(int value) const { return GetMultiSel(RowOf(value)); }

int CYMEnumTable::ReadRecordData(ZafTableRecord& record, ZafWindowObject*)
{
    const auto row = static_cast<std::size_t>(record.Offset());
    if (row >= m_elements.size())
        return 0;
    if (auto* shown = dynamic_cast<CYMTableRecord*>(&record))
        shown->SetBgColor(m_elements[row].isHighlighted ? ZAF_CLR_YELLOW : GetMultiSelColor(record.Offset()));
    std::string text = m_elements[row].text;
    std::ranges::replace(text, '\n', ' ');  // a row has one line
    std::size_t begin = 0;
    for (ZafWindowObject* cell = record.First(); cell && begin != std::string::npos; cell = cell->Next()) {
        const std::size_t tab = text.find('\t', begin);
        cell->SetText(text.substr(begin, tab - begin).c_str());
        begin = tab == std::string::npos ? tab : tab + 1;
    }
    return 0;
}

// --- dialog ---

CYMEnumSelectDlg::CYMEnumSelectDlg(const char* title, const CYMPopupElement* list, CYMTable::ESelectionMode mode,
                                   const CYMTableColumnDef* columns)
    : CYMDialogBase(10, 10, 620, 460, title)
{
    AddOkAndCancel();
    Add(m_table = new CYMEnumTable(10, 58, 600, 306, list, mode, 0, columns));
}
