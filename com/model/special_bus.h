// The two special buses of an M/E, which the panel selects like aux buses.

#pragma once

#include "com/messages/video_object.h"

struct TSpecBus {
    static constexpr State state = State::operational;
    TVideoInputNumber source;
};

class CSpecBus : public CVideoObject {
public:
    enum Kw : u8 { Input = 1 };
    static constexpr u8 FIRST_INSTANCE = 0x60;
    CSpecBus() : CVideoObject(keywords()) {}

    bool OnShowState() override;

private:
    static const KeywordTable& keywords();
};
