// The keyers: each lays a picture over the M/E's background, where a colour, the brightness, a pattern or a mask says
// so. What the record's bytes mean depends on the mainframe.

#pragma once

#include "com/messages/video_object.h"
#include "com/model/mainframe.h"

// The instance codes of an M/E's keyers.
inline constexpr u8 FIRST_KEYER = 0x20, KEYER_3 = 0x22, LAST_KEYER = 0x23;

struct TKeyColGen {  // a colour, or a wash between two
    Stored<s16> col1Hue, col1Chroma, col1Lum, col2Hue, col2Chroma, col2Lum;
    Stored<s16> limit, soft, position, angle;
    u8 washSource1, washSource2, floating, limitOn, col1Illegal, col2Illegal, reserved[2];
};

struct TKey {
    static constexpr State state = State::operational;
    TKeyColGen fillColGen, borderColGen;
    TVideoInputNumber fillSource, keySource;
    Stored<s16> borderOpacity, borderPosition, shadStorePosH, shadStorePosV, keyOpacity;
    Stored<s16> dynThreshold;  // of a Norvex mainframe: how much the force mask covers
    Stored<s16> hue, chroma, luminance[2];
    Stored<s16> cleanup[3], density[3], clip[3], gain[3];  // of the additive, luminance and chroma key
    Stored<s16> keyColorSelY, selChroma;
    // Main, inner and outer selectivity. Of a Norvex mainframe: the inhibit mask's size, softness and opacity; the
    // shadow's clip, gain and density; the secondary hue, chroma and luminance.
    Stored<s16> selLeft[3], selRight[3], selY[3];
    Stored<s16> pssPos, pssSize, pssSoft;
    Stored<s16> autoCurPosH, autoCurPosV, autoCurSize;
    Stored<s16> maskPosH, maskPosV, maskLeft, maskRight, maskTop, maskBottom;
    Stored<s16> borderWidth, maskBoxSoft;
    Stored<s16> norvexThreshold, reserved1;
    u8 inhibitMaskSoftOn, forceMaskSoftOn;
    u8 keyMode, keyModeDisplay, coupledMode, fgdFade, borderOn, borderType, keyInvert, fillMatte, keyColor3d;
    u8 colorCancel1, colorCancel2;  // of a Norvex mainframe: fill and key are frozen
    u8 dynColorCancel, keyPreview;
    u8 noiseReductionOn;  // or the fringe
    u8 cleanDens[3], selDuoOn, pssOn, keyMemoryOn, analogBlank, autoAlign, colorCopyDest[3];
    u8 maskOn, maskType, maskInvert;  // of a Norvex mainframe: the force mask
    u8 forcedFgd, maskPreview, maskBoxSoftOn, videoInBorderOn, sShapingMode, presetPatternType;
    u8 flareSuppressionOn, coringOn, outputMode, shadowClipGainDensOn;
    u8 inhibitMaskOn, inhibitMaskType, inhibitMaskInvert, frameStoreReadoutMode;
    Stored<s16> flareSuppression, presetPatternSize, presetPatternBorderSoftSymmetry, selChromaSecondary, coring, fringe;
    Stored<s16> forceMaskSize;
    u8 dpmOn, useDpmSource, reserved2[2];
};
static_assert(sizeof(TKeyColGen) == 28 && sizeof(TKey) == 224 && offsetof(TKey, keyColorSelY) == 0x6C &&
              offsetof(TKey, keyMode) == 0xA4 && offsetof(TKey, maskOn) == 0xBD &&
              offsetof(TKey, flareSuppression) == 0xCE);

class CKey : public CVideoObject {
public:
    // clang-format off
    enum Kw : u8 {
        KeyMode = 1, FillSource, KeySource, CoupledMode, ForegroundFade, BorderOn, BorderType, BorderOpacity,
        BorderPosition, ShadStorePosH, ShadStorePosV, KeyInvert, KeyOpacity, FillMatte, KeyColor3D, ColorCancel1,
        ColorCancel2, DynColorCancel, KeyPreview, NoiseReductionOn, DynThreshold, BorderWidth, ShadStoreCenter,
        VideoInBorderOn, SShapingMode, KeyModeDisplay = 31, Hue, Chroma, DynaLuminance, FgdFadeLuminance, CDAdditiveKey,
        CleanupAddKey, DensityAddKey, ClipAddKey, GainAddKey, CDLuminanceKey, CleanupLumKey, DensityLumKey, ClipLumKey,
        GainLumKey, CDChromaKey, CleanupChrKey, DensityChrKey, ClipChrKey, GainChrKey, KeyColorSelY, SelChroma,
        SelDuoOn, SelMatch, MainSelLeft, MainSelRight, MainSelY, InnerSelLeft, InnerSelRight, InnerSelY, OuterSelLeft,
        OuterSelRight, OuterSelY, PSSOn, PSSPos, PSSSize, PSSSoft, PSSReset, PresetPatternType, FlareSuppressionOn,
        FlareSuppression, SecondaryHue, SelectivityChromaSecondary, ChromaSecondary, LumSecondary, KeyMemorySave,
        KeyMemoryOn, AnalogBlank, KeyReset, AutoAlign, ColorCopyDest, AutoCurPosH, AutoCurPosV, AutoCurSize,
        AutoCurCenter, CoringOn, Coring, FringeOn, Fringe, ChromakeyShadowOn, ChromakeyShadowClip, ChromakeyShadowGain,
        ChromakeyShadowDensity, PresetPatternSize, PresetPatternBorderSoftSymmetry, ColFillLimit, ColFillLimitOn,
        ColFillFloat, ColFillSoft, ColFillPosition, ColFillAngle, ColFill1Hue, ColFill1Chroma, ColFill1Lum,
        ColFill1Illegal, ColFill2Hue, ColFill2Chroma, ColFill2Lum, ColFill2Illegal, ColBorderLimit = 112,
        ColBorderLimitOn, ColBorderFloat, ColBorderSoft, ColBorderPosition, ColBorderlAngle, ColBorder1Hue,
        ColBorder1Chroma, ColBorder1Lum, ColBorder1Illegal, ColBorder2Hue, ColBorder2Chroma, ColBorder2Lum,
        ColBorder2Illegal, ColorBorderWashSource1, ColorBorderWashSource2, MaskOn, MaskType, MaskInvert, MaskForcedFgd,
        MaskPreview, MaskPosH, MaskPosV, MaskLeft, MaskRight, MaskTop, MaskBottom, MaskBoxReset, MaskBoxCenter,
        MaskBoxSoftOn, MaskBoxSoft, ForceMaskOpacity, InhibitMaskOn, InhibitMaskType, InhibitMaskInvert, DpmOn,
        UseDpmSource, InhibitMaskSoftOn = 156, ForceMaskSoftOn, InhibitMaskSoft, InhibitMaskOpacity, ForceMaskSize,
        InhibitMaskSize,
    };
    enum Mode : u8 { CHROMA_KEY = 1, LUMINANCE_KEY, ADDITIVE_KEY, PATTERN_KEY_1, PATTERN_KEY_2, MASK_KEY };
    // clang-format on
    CKey() : CVideoObject(keywords()) {}

    int number() const { return address.co & 3; }  // within its M/E, from 0

    bool OnShowState() override;

private:
    static const KeywordTable& keywords();
    u8 variant() const override { return mainframeKind(); }

    void toggleFreeze(CVideoObjectMsg&, const Keyword&);
    void matchSelectivity(CVideoObjectMsg& msg, const Keyword&);
    void confirmMemory(CVideoObjectMsg&, const Keyword&);
    void settleFloat(CVideoObjectMsg&, const Keyword& row);
    void checkFloat(CVideoObjectMsg& msg, const Keyword& row);
    void drive(const CVideoObjectMsg& msg) override;
};
