// What the mainframe does with whole objects: transfer them, reset them, take both back. The panel only remembers
// whether the last reset can still be taken back, for the menu.

#pragma once

#include "com/messages/video_object.h"

struct TMFMisc {
    static constexpr State state = State::operational;
    u8 reserved[16];
};

class CMFMisc : public CVideoObject {
public:
    // clang-format off
    enum Kw : u8 {
        TransferME = 1, TransferObject = 2, TransferPartOfObject = 3, UndoTransfer = 4,
        Reset = 6, UndoReset = 7, InvalidateUndoReset = 8, DefineDefault = 9,
    };
    // clang-format on
    static constexpr TCmdDestObj ADDRESS{CD_MAINFRAME, 0x10};

    CMFMisc() : CVideoObject(keywords()) {}

    bool IsUndoResetEnabled() const { return isUndoResetEnabled; }

private:
    static const KeywordTable& keywords();
    void noteReset(CVideoObjectMsg& msg, const Keyword&);
    void forgetReset(CVideoObjectMsg&, const Keyword&) { isUndoResetEnabled = false; }

    bool isUndoResetEnabled = false;
};
