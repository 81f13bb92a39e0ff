// The mask bus of an M/E: a source whose signal masks the keys. It is there while key 3 isn't in use.

#pragma once

#include "com/messages/video_object.h"

struct TMaskBus {
    static constexpr State state = State::operational;
    TVideoInputNumber source;
    Stored<s16> clip, gain;
};
static_assert(sizeof(TMaskBus) == 8);

class CMaskBus : public CVideoObject {
public:
    enum Kw : u8 { Input = 1, Clip = 2, Gain = 3 };
    static constexpr u8 INSTANCE = 3;
    CMaskBus() : CVideoObject(keywords()) {}

    void ParseMessage(CVideoObjectMsg& msg) override;
    bool OnShowState() override;

private:
    static const KeywordTable& keywords();
    bool isFree() const;
};
