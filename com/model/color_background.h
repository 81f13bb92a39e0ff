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
        Source = 1, OutputMode, Freeze,
        ColGenLimit = 96, ColGenLimitOn, ColGenFloat, ColGenSoft, ColGenPosition, ColGenAngle,
        ColGen1Hue, ColGen1Chroma, ColGen1Lum, ColGen1Illegal, ColGen2Hue, ColGen2Chroma, ColGen2Lum, ColGen2Illegal,
    };
    // clang-format on
    CColorBackground() : CVideoObject(keywords()) {}

    bool OnShowState() override;

private:
    static const KeywordTable& keywords();
    void drive(const CVideoObjectMsg& msg) override;
};
