// The generators of colour backgrounds: three of the switcher, and one in each M/E. Each has two colours and a
// transition between them.

#pragma once

#include "com/messages/video_object.h"

struct TColorBackground {
    static constexpr State state = State::operational;
    struct {
        struct {
            Stored<s16> hue, chroma, lum;
        } tMatte[2];
        Stored<s16> limit, soft, position, angle;
        u8 reserved1[2];
        u8 floating, limitOn, illegal[2], reserved2[2];
    } color;
    struct {
        u8 source, outputMode, freeze, reserved;
    } store;
};
static_assert(sizeof(TColorBackground) == 32 && offsetof(TColorBackground, color.floating) == 22);

class CColorBackground : public CVideoObject {
public:
    // clang-format off
    enum Kw : u8 {
        Source = 1, OutputMode = 2, Freeze = 3,
        ColGenLimit = 96, ColGenLimitOn = 97, ColGenFloat = 98, ColGenSoft = 99, ColGenPosition = 100,
        ColGenAngle = 101,
        ColGen1Hue = 102, ColGen1Chroma = 103, ColGen1Lum = 104, ColGen1Illegal = 105, ColGen2Hue = 106,
        ColGen2Chroma = 107, ColGen2Lum = 108, ColGen2Illegal = 109,
    };
    // clang-format on
    static constexpr u8 OF_ME = 0x50;  // the instance code of the one in an M/E
    CColorBackground() : CVideoObject(keywords()) {}

    bool CheckStateDataConsistence(bool andInit) override;
    bool OnShowState() override;

private:
    static const KeywordTable& keywords();
};
