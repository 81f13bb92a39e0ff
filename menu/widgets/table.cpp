#include "menu/widgets/table.h"

#include "menu/widgets/label.h"
#include "menu/widgets/picture.h"
#include "menu/widgets/scroll_bar.h"
#include "platform/io/io.h"

#include <utility>

CYMTableDigipots* CYMTable::s_digipots = nullptr;

// --- rows ---

ZafWindowObject* CYMTable::CYMTableRecord::Duplicate() { return new CYMTableRecord(*this); }

ZafWindowObject::Words CYMTable::CYMTableRecord::InWords() const
{
    Words words{.isPressed = m_childFocus, .isLit = m_bgColor != ZAF_CLR_WHITE};
    for (const ZafWindowObject* cell = First(); cell; cell = cell->Next())
        words.text += (cell == First() ? "" : "\t") + cell->InWords().text;
    return words;
}

void CYMTable::CYMTableRecord::SetChildFocus(bool focus)
{
    if (std::exchange(m_childFocus, focus) != focus)
        UpdateChildren();
}

void CYMTable::CYMTableRecord::SetFgColor(u8 color)
{
    if (std::exchange(m_fgColor, color) != color)
        UpdateChildren();
}

void CYMTable::CYMTableRecord::SetBgColor(u8 color)
{
    if (std::exchange(m_bgColor, color) != color)
        UpdateChildren();
}

void CYMTable::CYMTableRecord::UpdateChildren()
{
    for (ZafWindowObject* child = First(); child; child = child->Next()) {
        if (auto* label = dynamic_cast<CYMLabel*>(child)) {
            label->SetFgColor(m_fgColor);
            label->SetBgColor(m_bgColor);
            label->SetBorderOn(m_childFocus);
        } else if (auto* picture = dynamic_cast<CYMBitmap*>(child)) {
            picture->SetBackgroundColor(m_bgColor);
            picture->SetBorderOn(m_childFocus);
        }
    }
}

// --- table ---

namespace {

constexpr int ROW_HEIGHT = 30;

// The frames of a row's cells join into one around the whole row.
EBorderType borderOf(const CYMTableColumnDef* columns, int index)
{
    const auto isHidden = [&](int other) { return columns[other].width == 0; };
    int before = index - 1, behind = index + 1;
    while (before >= 0 && isHidden(before))
        --before;
    while (isHidden(behind))
        ++behind;
    const bool isFirst = before < 0, isLast = columns[behind].width < 0;
    return isFirst && isLast ? BORDER_CLOSED : isFirst ? BORDER_LEFT : isLast ? BORDER_RIGHT : BORDER_MIDDLE;
}

}  // namespace

CYMTable::CYMTable(int left, int top, int width, int height, int rows, const CYMTableColumnDef* columns,
                   ESelectionMode mode, int digipot, bool scrollBar)
    : ZafTable(left, top, width, height), m_mode(mode), m_digipot(digipot)
{
    SetBordered(true);
    SetBackgroundColor(ZAF_CLR_WHITE);
    auto* record = new CYMTableRecord(width, ROW_HEIGHT);
    SetVirtualRecord(record);
    if (scrollBar)
        Add(m_scrollBar = new CYMScrollBar);
    AddColumns(columns, *record);
    CYMTable::SetMaxOffset(rows - 1);
    if (m_digipot >= 0 && s_digipots)
        s_digipots->Take(*this, m_digipot);
}

CYMTable::~CYMTable()
{
    if (m_digipot >= 0 && s_digipots)
        s_digipots->GiveBack(*this, m_digipot);
}

void CYMTable::AddColumns(const CYMTableColumnDef* columns, ZafTableRecord& record)
{
    constexpr int BORDER = 2;
    const int room = Region().Width() - 2 * BORDER - (m_scrollBar ? m_scrollBar->Region().Width() : 0);
    int x = 0;
    for (int index = 0; columns[index].width >= 0; ++index) {
        const int type = columns[index].type, width = std::min(columns[index].width, std::max(room - x, 0));
        if (type == CYMTableColumnDef::PICTURE) {
            auto* cell = new CYMBitmap(x, 0, width, ROW_HEIGHT);
            cell->SetBorderType(borderOf(columns, index));
            cell->SetBackgroundColor(ZAF_CLR_WHITE);
            record.Add(cell);
        } else if (type >= CYMTableColumnDef::TEXT_LEFT && type <= CYMTableColumnDef::TEXT_CENTER) {
            auto* cell = new CYMLabel(x, 0, width, FONT_18, "", false, ZAF_CLR_BLACK, ZAF_CLR_WHITE,
                                      static_cast<ZafHzJustify>(type), false);
            cell->SetVtJustify(vtCenter);
            cell->SetBorderType(borderOf(columns, index));
            record.Add(cell);
        } else {
            io::printf("CYMTable ctor: unknown column type %d\n", type);
            continue;
        }
        x += width;
    }
}

int CYMTable::ReadRecordData(ZafTableRecord&, ZafWindowObject*)
{
    io::printf("CYMTable::ReadRecordData() : base class version called\n");
    return 0;
}

void CYMTable::SetMaxOffset(long maxOffset)
{
    if (m_mode != SM_SINGLE && maxOffset != MaxOffset())
        m_marks.assign(static_cast<std::size_t>(std::max(maxOffset + 1, 0L)), false);
    ZafTable::SetMaxOffset(maxOffset);
    CheckScrollbar();
}

void CYMTable::AdjustMaxOffset(long maxOffset)
{
    while (MaxOffset() > std::max(maxOffset, -1L))
        DeleteRecord(MaxOffset());
    while (MaxOffset() < maxOffset)
        InsertRecord(std::max(MaxOffset(), 0L));
    if (m_mode != SM_SINGLE)
        m_marks.resize(static_cast<std::size_t>(MaxOffset() + 1));
    CheckScrollbar();
}

void CYMTable::SetTopOffset(long offset)
{
    m_topOffset = offset;
    ZafTable::SetTopOffset(offset);
}

void CYMTable::CheckScrollbar()
{
    if (m_scrollBar)
        m_scrollBar->SetDisabled(BottomOffset() - TopOffset() >= MaxOffset());
}

// --- selection ---

void CYMTable::SetSelection(int row)
{
    m_selection = row;
    if (SelectsOne())
        EnsureVisible(row);
    else
        SetMultiSel(row, !GetMultiSel(row));
    UpdateSelection();
    SelectionChanged();
}

void CYMTable::MoveSelection(int row)
{
    m_selection = row;
    UpdateSelection();
}

void CYMTable::SetMultiSel(int row, bool on)
{
    if (row >= 0 && row < static_cast<int>(m_marks.size()))
        m_marks[row] = on;
}

bool CYMTable::GetMultiSel(int row) const { return row >= 0 && row < static_cast<int>(m_marks.size()) && m_marks[row]; }

u8 CYMTable::GetMultiSelColor(int row) const { return GetMultiSel(row) ? ZAF_CLR_LIGHTGREEN : ZAF_CLR_WHITE; }

void CYMTable::EnsureVisible(int row)
{
    if (row < 0)
        return;
    if (row < TopOffset())
        SetTopOffset(row);
    else if (row > BottomOffset())
        SetBottomOffset(row);
}

// The buttons beside the table change what is selected: the operator always sees what that is.
void CYMTable::KeepSelectionInView()
{
    const int row = std::clamp(m_selection, static_cast<int>(TopOffset()), static_cast<int>(BottomOffset()));
    const bool isOutside = SelectsOne() && HasSelected() && row != m_selection;
    m_selection = isOutside ? row : m_selection;
    UpdateSelection();
    if (isOutside)
        SelectionChanged();
}

void CYMTable::UpdateSelection()
{
    for (ZafWindowObject* child = First(); child; child = child->Next()) {
        auto* record = dynamic_cast<CYMTableRecord*>(child);
        if (!record)
            continue;
        const int row = static_cast<int>(record->Offset());
        if (SelectsOne())
            record->SetChildFocus(row == m_selection);
        if (m_mode != SM_SINGLE)
            record->SetBgColor(GetMultiSelColor(row));
    }
}

void CYMTable::Step(int increment)
{
    if (!SelectsOne())
        return;
    int row = m_selection;
    if (increment > 0 && row > 0)
        --row;
    else if (increment < 0 && row < MaxOffset())
        ++row;
    SetSelection(row);
}

// --- events ---

void CYMTable::Press(const ZafPositionStruct& position)
{
    for (ZafTableRecord* record = First(); record; record = static_cast<ZafTableRecord*>(record->Next()))
        if (record->Region().Contains(position))
            return SetSelection(static_cast<int>(record->Offset()));
}

ZafEventType CYMTable::Event(const ZafEventStruct& event)
{
    const ZafEventType code = LogicalEvent(event);
    switch (code) {
    case L_BEGIN_SELECT:
        Press(event.position);
        return code;
    case S_VSCROLL:
        ZafTable::Event(event);
        KeepSelectionInView();
        return code;
    case S_SCROLL_RANGE:
        ZafTable::Event(event);
        SetTopOffset(m_topOffset);
        UpdateSelection();
        CheckScrollbar();
        return code;
    default:
        return ZafTable::Event(event);
    }
}
