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
    Stored<s16> flareSuppression, presetPatternSize, presetPatternBorderSoftSymmetry, selChromaSecondary, coring,
        fringe;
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
        KeyMode = 1, FillSource = 2, KeySource = 3, CoupledMode = 4, ForegroundFade = 5, BorderOn = 6, BorderType = 7,
        BorderOpacity = 8, BorderPosition = 9, ShadStorePosH = 10, ShadStorePosV = 11, KeyInvert = 12, KeyOpacity = 13,
        FillMatte = 14, KeyColor3D = 15, ColorCancel1 = 16, ColorCancel2 = 17, DynColorCancel = 18, KeyPreview = 19,
        NoiseReductionOn = 20, DynThreshold = 21, BorderWidth = 22, ShadStoreCenter = 23, VideoInBorderOn = 24,
        SShapingMode = 25, KeyModeDisplay = 31, Hue = 32, Chroma = 33, DynaLuminance = 34, FgdFadeLuminance = 35,
        CDAdditiveKey = 36, CleanupAddKey = 37, DensityAddKey = 38, ClipAddKey = 39, GainAddKey = 40,
        CDLuminanceKey = 41, CleanupLumKey = 42, DensityLumKey = 43, ClipLumKey = 44, GainLumKey = 45, CDChromaKey = 46,
        CleanupChrKey = 47, DensityChrKey = 48, ClipChrKey = 49, GainChrKey = 50, KeyColorSelY = 51, SelChroma = 52,
        SelDuoOn = 53, SelMatch = 54, MainSelLeft = 55, MainSelRight = 56, MainSelY = 57, InnerSelLeft = 58,
        InnerSelRight = 59, InnerSelY = 60, OuterSelLeft = 61, OuterSelRight = 62, OuterSelY = 63, PSSOn = 64,
        PSSPos = 65, PSSSize = 66, PSSSoft = 67, PSSReset = 68, PresetPatternType = 69, FlareSuppressionOn = 70,
        FlareSuppression = 71, SecondaryHue = 72, SelectivityChromaSecondary = 73, ChromaSecondary = 74,
        LumSecondary = 75, KeyMemorySave = 76, KeyMemoryOn = 77, AnalogBlank = 78, KeyReset = 79, AutoAlign = 80,
        ColorCopyDest = 81, AutoCurPosH = 82, AutoCurPosV = 83, AutoCurSize = 84, AutoCurCenter = 85, CoringOn = 86,
        Coring = 87, FringeOn = 88, Fringe = 89, ChromakeyShadowOn = 90, ChromakeyShadowClip = 91,
        ChromakeyShadowGain = 92, ChromakeyShadowDensity = 93, PresetPatternSize = 94,
        PresetPatternBorderSoftSymmetry = 95, ColFillLimit = 96, ColFillLimitOn = 97, ColFillFloat = 98,
        ColFillSoft = 99, ColFillPosition = 100, ColFillAngle = 101, ColFill1Hue = 102, ColFill1Chroma = 103,
        ColFill1Lum = 104, ColFill1Illegal = 105, ColFill2Hue = 106, ColFill2Chroma = 107, ColFill2Lum = 108,
        ColFill2Illegal = 109, ColBorderLimit = 112, ColBorderLimitOn = 113, ColBorderFloat = 114, ColBorderSoft = 115,
        ColBorderPosition = 116, ColBorderlAngle = 117, ColBorder1Hue = 118, ColBorder1Chroma = 119,
        ColBorder1Lum = 120, ColBorder1Illegal = 121, ColBorder2Hue = 122, ColBorder2Chroma = 123, ColBorder2Lum = 124,
        ColBorder2Illegal = 125, ColorBorderWashSource1 = 126, ColorBorderWashSource2 = 127, MaskOn = 128,
        MaskType = 129, MaskInvert = 130, MaskForcedFgd = 131, MaskPreview = 132, MaskPosH = 133, MaskPosV = 134,
        MaskLeft = 135, MaskRight = 136, MaskTop = 137, MaskBottom = 138, MaskBoxReset = 139, MaskBoxCenter = 140,
        MaskBoxSoftOn = 141, MaskBoxSoft = 142, ForceMaskOpacity = 143, InhibitMaskOn = 144, InhibitMaskType = 145,
        InhibitMaskInvert = 146, DpmOn = 147, UseDpmSource = 148, InhibitMaskSoftOn = 156, ForceMaskSoftOn = 157,
        InhibitMaskSoft = 158, InhibitMaskOpacity = 159, ForceMaskSize = 160, InhibitMaskSize = 161,
    };
    enum Mode : u8 {
        CHROMA_KEY = 1, LUMINANCE_KEY = 2, ADDITIVE_KEY = 3, PATTERN_KEY_1 = 4, PATTERN_KEY_2 = 5, MASK_KEY = 6,
    };
    // What a mask is cut from. On Norvex mainframes that may also be a wipe of the M/E, which is named by its instance.
    enum Mask : u8 { MASK_BUS, MASK_BOX, MASK_PATTERN_1, MASK_PATTERN_2, MASK_STORE };
    enum MaskOfNorvex : u8 { NORVEX_KEY_WIPE = 4, NORVEX_BUS_1 = 5, NORVEX_BUS_2 = 6, NORVEX_BOX = 15 };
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
};
