// The external downstream keyers: units outside the switcher, fed by two of its aux buses. They know some of the
// keywords of a keyer; what a unit can do, and where it is attached, the installation says.

#pragma once

#include "com/messages/video_object.h"

struct TExternKey {
    static constexpr State state = State::operational;
    Stored<s16> matteHue, matteChroma, matteLum;
    TVideoInputNumber fillSource, keySource;
    Stored<s16> keyOpacity, hue, chroma, luminance;
    Stored<s16> clip[3], gain[3];  // of the additive, luminance and chroma key
    Stored<s16> maskPosH, maskPosV, maskLeft, maskRight, maskTop, maskBottom;
    u8 reserved1[8];
    u8 keyMode, keyModeDisplay, coupledMode, fgdFade, keyInvert, fillMatte, keyPreview, maskOn, maskInvert;
    u8 reserved2[9];
};
struct TExternKeyEnvironment {
    static constexpr State state = State::environment;
    u8 type[32];
    u8 portNumber, auxBusKey, auxBusFill, bgdSource, returnProgram, returnPreset;
    u8 optionMask, optionWipe, optionFillMatte, optionChromaKey, optionKeyOpacity, optionFtbExtAutoOnly;
    u8 inputMode, keyModeAuto, tallyExtern, optionKeyExtAutoOnly, reserved;
};
static_assert(sizeof(TExternKey) == 72 && offsetof(TExternKey, keyMode) == 54 && sizeof(TExternKeyEnvironment) == 49 &&
              offsetof(TExternKeyEnvironment, inputMode) == 44);

class CExternKey : public CVideoObject {
public:
    // clang-format off
    enum Kw : u8 {  // the first ones as those of a keyer
        KeyMode = 1, FillSource = 2, KeySource = 3, CoupledMode = 4, ForegroundFade = 5, KeyInvert = 12,
        KeyOpacity = 13, FillMatteOn = 14, KeyPreview = 19, KeyModeDisplay = 31, Hue = 32, Chroma = 33,
        DynaLuminance = 34, ClipAddKey = 39, GainAddKey = 40, ClipLumKey = 44, GainLumKey = 45, ClipChrKey = 49,
        GainChrKey = 50, KeyReset = 79, ColFill1Hue = 102, ColFill1Chroma = 103, ColFill1Lum = 104, MaskOn = 128,
        MaskInvert = 130, MaskPosH = 133, MaskPosV = 134, MaskLeft = 135, MaskRight = 136, MaskTop = 137,
        MaskBottom = 138, MaskBoxReset = 139, MaskBoxCenter = 140, PortNumber = 160, ExtKeyerType = 161,
        AuxBusKey = 162, AuxBusFill = 163, BgdSource = 164, ReturnProgram = 165, ReturnPreset = 166, TallyExtern = 167,
        OptionMask = 176, OptionWipe = 177, OptionFillMatte = 179, OptionChromaKey = 180, OptionKeyOpacity = 181,
        OptionFtbExtAutoOnly = 182, OptionKeyExtAutoOnly = 183, Tkx208InpCfg = 192,
    };
    // clang-format on
    static constexpr u8 FIRST_INSTANCE = 0x24, LAST_INSTANCE = 0x26;
    CExternKey() : CVideoObject(keywords()) {}

    int RecallExtra(std::span<const u8> stored, unsigned modifiers = 0) override;
    using CVideoObject::RecallExtra;
    bool OnShowState() override;

private:
    static const KeywordTable& keywords();
    void drive(const CVideoObjectMsg& msg) override;
};
