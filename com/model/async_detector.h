// Which buses of the switcher have a source that is not locked to the reference, or none at all. The mainframe watches
// them and tells; the on-air lamps and a page show it.

#pragma once

#include "com/messages/video_object.h"

#include <string>

class CAsyncDetector : public CVideoObject {
public:
    static constexpr TCmdDestObj ADDRESS{CD_MAINFRAME, 0x11};
    enum Kw : u8 { AsyncInfo = 1 };
    CAsyncDetector();

    // A byte for each bus: those of the M/Es (two backgrounds, key and fill of four keyers, two special buses), of the
    // aux buses, stores and montage processors, then of the keys on air.
    static constexpr int BUSES = 146;
    enum Flag : u8 { ASYNC = 1, NO_SIGNAL = 2, MASK_BUS = 4 };  // MASK_BUS: the third keyer serves as one
    std::span<const u8, BUSES> GetBusState() const { return own.busState; }
    static std::string nameOf(int bus);

    // Whether this source of the on-air lamps is one of them.
    bool isFaulty(int me, int source) const;

    void ParseMessage(CVideoObjectMsg& msg) override;
    bool OnShowState() override;

private:
    static const KeywordTable& keywords();
    void take(CVideoObjectMsg& msg, const Keyword&);
    void tell(CVideoObjectMsg& msg, const Keyword&);

    struct Own {
        static constexpr State state = State::own;
        u8 busState[BUSES];
    } own{};
};
