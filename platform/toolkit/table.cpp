#include "platform/toolkit/table.h"

#include "platform/toolkit/application.h"
#include "platform/toolkit/controls.h"

#include <algorithm>
#include <utility>

static constexpr int RECORD_HEIGHT = 30;

// --- record ---

ZafTableRecord::ZafTableRecord(int width, int height) : ZafWindow(0, 0, width, height) {}

ZafTableRecord::ZafTableRecord(const ZafTableRecord& other) : ZafWindow(other), m_offset(other.m_offset) {}

ZafWindowObject* ZafTableRecord::Duplicate() { return new ZafTableRecord(*this); }

bool ZafTableRecord::SetFocus(bool) { return false; }

// A text is as high as its row.
ZafWindowObject* ZafTableRecord::Add(ZafWindowObject* child, ZafWindowObject* position)
{
    if (auto* cell = dynamic_cast<ZafPrompt*>(child)) {
        ZafRegionStruct region = cell->Region();
        region.bottom = region.top + Region().Height() - 1;
        cell->SetRegion(region);
    }
    return ZafWindow::Add(child, position);
}

// --- table ---

ZafTable::ZafTable(int left, int top, int width, int height) : ZafWindow(left, top, width, height) {}

ZafTable::~ZafTable() = default;

void ZafTable::SetVirtualRecord(ZafTableRecord* record)
{
    m_template.reset(record);
    Refill(0);
}

int ZafTable::ReadRecordData(ZafTableRecord&, ZafWindowObject*) { return 0; }

std::unique_ptr<ZafTableRecord> ZafTable::MakeRecord(long offset)
{
    std::unique_ptr<ZafTableRecord> record(static_cast<ZafTableRecord*>(m_template->Duplicate()));
    record->m_offset = offset;
    ReadRecordData(*record, nullptr);
    return record;
}

ZafTableRecord* ZafTable::Record(long offset)
{
    for (ZafTableRecord* record = First(); record; record = static_cast<ZafTableRecord*>(record->Next()))
        if (record->m_offset == offset)
            return record;
    if (offset < 0 || offset > m_maxOffset || !m_template)
        return nullptr;
    m_spare = MakeRecord(offset);
    return m_spare.get();
}

void ZafTable::Repopulate(long offset)
{
    if (!OnScreen())
        return;
    ZafList::Walk walk(Children());
    while (auto* record = static_cast<ZafTableRecord*>(walk.Next()))
        if (offset == -1 || record->m_offset == offset)
            ReadRecordData(*record, nullptr);
}

// --- rows ---

int ZafTable::ClientHeight() const { return Region().Height() - (Bordered() ? 2 * ClientOrigin().line : 0); }

int ZafTable::Rows() const { return std::max(ClientHeight() / RECORD_HEIGHT, 1); }

void ZafTable::SetMaxOffset(long offset)
{
    m_maxOffset = std::max(offset, -1L);
    Resized(m_maxOffset + 1);
}

void ZafTable::InsertRecord(long offset)
{
    ++m_maxOffset;
    Resized(std::clamp(offset, 0L, m_maxOffset));
}

void ZafTable::DeleteRecord(long offset)
{
    if (offset < 0 || offset > m_maxOffset)
        return;
    --m_maxOffset;
    Resized(offset);
}

// The rows from `changed` on now stand for others.
void ZafTable::Resized(long changed)
{
    if (m_topOffset > LastTop())
        SetTopOffset(LastTop());
    Refill(changed);
}

long ZafTable::LastTop() const { return std::max(m_maxOffset + 1 - Rows(), 0L); }

void ZafTable::SetTopOffset(long offset)
{
    const long top = std::clamp(offset, 0L, LastTop());
    if (std::exchange(m_topOffset, top) != top)
        Refill(m_maxOffset + 1);
}

long ZafTable::BottomOffset() const { return std::min(m_topOffset + Rows() - 1, m_maxOffset); }

void ZafTable::SetBottomOffset(long offset) { SetTopOffset(offset - Rows() + 1); }

// Makes the children the records in view. Those of rows before `changed` stay as they are; a row that comes into view
// gets a fresh copy of the template, so no text of another row is left in it.
void ZafTable::Refill(long changed)
{
    if (OnScreen() && m_template) {
        const ZafReference<> self(this);
        const long partly = (ClientHeight() + RECORD_HEIGHT - 1) / RECORD_HEIGHT;
        const long end = std::min(m_topOffset + partly - 1, m_maxOffset);
        ZafList::Walk walk(Children());
        while (auto* record = static_cast<ZafTableRecord*>(walk.Next()))
            if (record->m_offset < m_topOffset || record->m_offset > end || record->m_offset >= changed)
                delete Subtract(record);
        ZafTableRecord* next = First();
        for (long row = m_topOffset; row <= end; ++row) {
            ZafTableRecord* record = next;
            if (next && next->m_offset == row)
                next = static_cast<ZafTableRecord*>(next->Next());
            else
                record = static_cast<ZafTableRecord*>(Add(MakeRecord(row).release(), next));
            const int top = static_cast<int>(row - m_topOffset) * RECORD_HEIGHT;
            record->SetRegion({0, top, record->Region().Width() - 1, top + RECORD_HEIGHT - 1});
        }
    }
    ZafEventStruct data(S_VSCROLL_SET);
    data.scroll = {m_topOffset, 0, LastTop(), Rows(), 1};
    for (ZafWindowObject* bar = SupportFirst(); bar; bar = bar->Next())
        bar->Event(data);
}

// --- events ---

ZafEventType ZafTable::Event(const ZafEventStruct& event)
{
    switch (event.type) {
    case S_CREATE:
        Destroy();  // what the rows showed last time may be out of date
        break;
    case S_SCROLL_RANGE:
        Refill(m_maxOffset + 1);
        break;
    default:
        break;
    }
    return ZafWindow::Event(event);
}

// Cells take no touches: a press on a row is the table's.
ZafWindowObject* ZafTable::FindMouseObject(const ZafPositionStruct& position)
{
    ZafWindowObject* hit = ZafWindow::FindMouseObject(position);
    return hit && hit->SupportObject() ? hit : nullptr;
}

ZafEventType ZafTable::ScrollEvent(const ZafEventStruct& event)
{
    if (event.type != S_VSCROLL)
        return ZafWindow::ScrollEvent(event);
    const long before = m_topOffset;
    SetTopOffset(m_topOffset + event.scroll.delta);
    if (m_topOffset != before && OnScreen()) {
        // Served when whoever handles this event has finished with it.
        ZafEventStruct scrolled(S_SCROLL_RANGE);
        scrolled.target = this;
        eventManager->Put(scrolled);
    }
    return event.type;
}
