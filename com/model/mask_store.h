// The mask store of an M/E: a still mask, grabbed from a source and painted on with a cursor. The mainframe does the
// work; the panel only knows how it is set.

#pragma once

#include "com/messages/video_object.h"

struct TMaskStore {
    static constexpr State state = State::operational;
    Stored<s16> positionH, positionV;
    u8 storeSource, paintMode, paintCursorOn, freezeOn, outputMode, reserved[3];
};
static_assert(sizeof(TMaskStore) == 12);

class CMaskStore : public CVideoObject {
public:
    // clang-format off
    enum Kw : u8 {
        StoreSource = 1, PaintMode = 2, PaintClear = 3, PaintCursor = 4, Freeze = 5, OutputMode = 6, PositionH = 7,
        PositionV = 8, Center = 9, PaintModeAndCursor = 10,
    };
    // clang-format on
    static constexpr u8 INSTANCE = 0x30;
    CMaskStore() : CVideoObject(keywords()) {}

    void ParseMessage(CVideoObjectMsg& msg) override;
    bool OnShowState() override;

private:
    enum Mode : u8 { FREE = 0, PAINT = 1, RUBOUT = 2, SHIFT = 3 };

    static const KeywordTable& keywords();
    void setForKey(CVideoObjectMsg& msg, const Keyword& row);
    void followMode(CVideoObjectMsg&, const Keyword& row);
    void freezeWithCursor(CVideoObjectMsg& msg, const Keyword&);
    void center(CVideoObjectMsg& msg, const Keyword&);
};
