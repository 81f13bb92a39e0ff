// A list that holds no data: it keeps one template record and a copy of it for each row in view, and asks for a row's
// data when the row comes into view.
#pragma once

#include "platform/toolkit/window.h"

// One row; its children are the cells in column order. Takes no focus.
class ZafTableRecord : public ZafWindow {
public:
    ZafTableRecord(int width, int height);
    ZafTableRecord(const ZafTableRecord& other);
    ZafWindowObject* Duplicate() override;

    long Offset() const { return m_offset; }
    bool SetFocus(bool focus) override;
    ZafWindowObject* Add(ZafWindowObject* child, ZafWindowObject* position = nullptr) override;

private:
    friend class ZafTable;
    long m_offset = -1;
};

// Its children are the records in view, top first.
class ZafTable : public ZafWindow {
public:
    ZafTable(int left, int top, int width, int height);
    ~ZafTable() override;

    // Takes the template over. Cells may still be added to it.
    void SetVirtualRecord(ZafTableRecord* record);

    // Overridden to fill the cells of row `record.Offset()`; 0 = good, `object` is null. Called while the table is on
    // the screen for each row that comes into view, and by Repopulate and Record.
    virtual int ReadRecordData(ZafTableRecord& record, ZafWindowObject* object);
    // -1: reads all rows in view again, at once; else that row. Nothing off the screen.
    void Repopulate(long offset);

    long MaxOffset() const { return m_maxOffset; }  // last row, -1 empty
    virtual void SetMaxOffset(long offset);
    // One row more or less, without SetMaxOffset: only rows in view that now stand for others are read.
    void InsertRecord(long offset);
    void DeleteRecord(long offset);

    // First and last wholly visible row, from the region alone, so also before showing.
    long TopOffset() const { return m_topOffset; }
    // Every change goes through here, by scrolling too. Kept within the rows.
    virtual void SetTopOffset(long offset);
    long BottomOffset() const;
    void SetBottomOffset(long offset);

    ZafTableRecord* First() const { return static_cast<ZafTableRecord*>(ZafWindow::First()); }
    // The filled record of any row, in view or not (then valid until the next call); null outside the rows.
    ZafTableRecord* Record(long offset);

    ZafEventType Event(const ZafEventStruct& event) override;
    ZafWindowObject* FindMouseObject(const ZafPositionStruct& position) override;
    ZafEventType ScrollEvent(const ZafEventStruct& event) override;

private:
    int ClientHeight() const;
    int Rows() const;  // wholly visible
    long LastTop() const;
    void Resized(long changed);
    void Refill(long changed);
    std::unique_ptr<ZafTableRecord> MakeRecord(long offset);

    std::unique_ptr<ZafTableRecord> m_template, m_spare;
    long m_maxOffset = -1, m_topOffset = 0;
};
