// Two picture processors that are fed like aux buses: they freeze, strobe, latch, position and recolour their source,
// and make two colours. The video store's path into the switcher is a simple one of them. Both have soft menus in the
// aux section.

#pragma once

#include "com/messages/joined_rows.h"
#include "com/messages/video_object.h"

struct TMpMontProc {
    static constexpr State state = State::operational;
    Stored<s16> colGen1Hue, colGen1Chroma, colGen1Lum, colGen2Hue, colGen2Chroma, colGen2Lum, colGenLimit, colGenSoft,
        colGenPosition, colGenAngle;
    u8 reserved1[2], colGenFloat, colGenLimitOn, colGen1Illegal, colGen2Illegal, reserved2[2];
    TVideoInputNumber source;
    Stored<s16> positionH, positionV;
    u8 positionOn;
    u8 freezeOn[3];  // frame, field 1, field 2
    u8 outputMode, grab, freezeIndex, reserved3;
    Stored<s16> strobeLive, strobeFreeze, latchWidth, solarization, posterization, palette, modLuminance, modSaturation,
        hueShift;
    u8 coupled, strobeOn, latchMode, latchOn, crop, pixManOn, lumInvert, satInvert, hueInvert, lumKill, satKill,
        hueKill, lumManipOn, satManipOn, hueManipOn, effectsOn, reserved4[22];
};
static_assert(sizeof(TMpMontProc) == 100 && offsetof(TMpMontProc, source) == 28 &&
              offsetof(TMpMontProc, strobeLive) == 44 && offsetof(TMpMontProc, coupled) == 62);

class CMpMontProc : public CVideoObject {
public:
    // clang-format off
    enum Kw : u8 {
        Source = 1, OutputMode = 2, Freeze = 3, Grab = 4, PositionOn = 5, PositionH = 6, PositionV = 7,
        PositionCenter = 8, SetExtAux = 14, Coupled = 16, StrobeOn = 17, StrobeLive = 18, StrobeFreeze = 19,
        LatchMode = 20, LatchWidth = 21, LatchOn = 22, Crop = 23, PixmanOn = 24, LumInvert = 25, SatInvert = 26,
        HueInvert = 27, LumKill = 28, SatKill = 29, HueKill = 30, Solarization = 31, Posterization = 32, Palette = 33,
        ModLum = 34, ModSat = 35, HueShift = 36, LumManipOn = 37, SatManipOn = 38, HueManipOn = 39, EffectsOn = 40,
        ColGenLimit = 96, ColGenLimitOn = 97, ColGenFloat = 98, ColGenSoft = 99, ColGenPosition = 100,
        ColGenAngle = 101, ColGen1Hue = 102, ColGen1Chroma = 103, ColGen1Lum = 104, ColGen1Illegal = 105,
        ColGen2Hue = 106, ColGen2Chroma = 107, ColGen2Lum = 108, ColGen2Illegal = 109,
    };
    // clang-format on
    CMpMontProc() : CVideoObject(keywords()) {}

    bool OnShowState() override;

private:
    static const KeywordTable& keywords();
    void releaseOther(CVideoObjectMsg&, const Keyword& row);
    void center(CVideoObjectMsg& msg, const Keyword&);
};

struct TMpVideoStore {
    static constexpr State state = State::operational;
    TVideoInputNumber source;
    Stored<s16> position;
    u8 positionOn, freezeOn[3], outputMode, grab, freezeIndex, reserved[3];
};
static_assert(sizeof(TMpVideoStore) == 16);

class CMpVideoStore : public CVideoObject {
public:
    static constexpr TCmdDestObj ADDRESS{CD_VIDEO_STORE, 1};
    // clang-format off
    enum Kw : u8 {  // as those of a montage processor
        Source = 1, OutputMode = 2, Freeze = 3, Grab = 4, PositionOn = 5, PositionH = 6, PositionCenter = 8,
        SetExtAux = 14,
    };
    // clang-format on
    CMpVideoStore() : CVideoObject(keywords()) {}

    bool OnShowState() override;

private:
    static const KeywordTable& keywords();
    void center(CVideoObjectMsg& msg, const Keyword&);
};
