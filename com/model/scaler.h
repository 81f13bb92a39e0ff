// The scalers: they bring an input, or an output, from one video standard to another.

#pragma once

#include "com/messages/video_object.h"

// A stored set in CScalerSettings keeps these sixteen bytes directly in front of the operational
// part.
struct TScalerApplication {
    static constexpr State state = State::application;
    Stored<u16> inputVideoStandard, outputVideoStandard, currentInputVideoStandard;
    u8 reserved1[2], bypass, reserved2[3];
    // Both depend on where a scaler stands, as the current input standard does; initialising the
    // stored sets leaves all three at zero.
    Stored<s16> hRefOffset, vRefOffset;
};
struct TScalerOperational {
    static constexpr State state = State::operational;
    u8 aspectRatioConversion, deInterlacerMode;
    Stored<s16> detailEnhancement, detailEnhancementThreshold;
    u8 detailEnhancementOn;
    Stored<s16> noiseReduction;
    u8 noiseReductionOn, freeze, cropOn, reserved1[4];
    // Left comes before right here, while the keywords number right before left, so an offset
    // can't be worked out from a keyword's number.
    Stored<s16> panoramaLeft, panoramaRight, panoramaTop, panoramaBottom;
    Stored<s16> zoom, zoomAspect, pan, tilt, size, aspect, hPosition, vPosition;
    Stored<s16> cropLeft, cropRight, cropTop, cropBottom;
    Stored<s16> hue, chroma, lum;  // of the colour behind the picture
    u8 illegal;
    Stored<s16> limit;
    u8 limitOn, reserved2[2];
};
// The members follow each other without padding: limit starts at the odd offset 55.
// CScalerSettings relies on these sizes when it moves the offset of an operational row behind the
// application part.
static_assert(sizeof(TScalerApplication) == 16 && sizeof(TScalerOperational) == 60);
static_assert(offsetof(TScalerOperational, zoom) == 24 && offsetof(TScalerOperational, limit) == 55);

// A board has 24 inputs, and a scaler for each of the last four.
constexpr int inputOfScaler(int scaler) { return 24 * ((scaler - 1) / 4) + (scaler - 1) % 4 + 21; }

class CScaler : public CVideoObject {
public:
    // clang-format off
    enum Kw : u8 {
        InputVideoStandard = 1, CurrentInputVideoStandard = 2, OutputVideoStandard = 3, Bypass = 4,
        DeInterlacerMode = 5, DetailEnhancement = 6, DetailEnhancementThreshold = 7, DetailEnhancementOn = 8,
        NoiseReduction = 9, NoiseReductionOn = 10, Freeze = 11, AspectRatioConversion = 12, Zoom = 13, ZoomAspect = 14,
        Pan = 15, Tilt = 16, Size = 17, Aspect = 18, HPosition = 19, VPosition = 20, VRefOffset = 21, HRefOffset = 22,
        PanoramaRight = 23, PanoramaLeft = 24, PanoramaTop = 25, PanoramaBottom = 26, Reset = 27, CropRight = 28,
        CropLeft = 29, CropTop = 30, CropBottom = 31, CropOn = 32, ColorBGNDLimit = 64, ColorBGNDLimitOn = 65,
        ColorBGNDHue = 70, ColorBGNDChroma = 71, ColorBGNDLum = 72, ColorBGNDIllegal = 73, SaveSetting = 96,
        RecallSetting = 97, DefaultSetting = 98,
    };
    // clang-format on
    CScaler();
    // Public because CScalerSettings walks these rows to check its sets by the rules that hold for
    // a scaler.
    static const KeywordTable& keywords();

    int SaveExtra(std::span<u8> to) const override;
    std::span<const TextLine> applicationLines(std::string_view file) const override;
    void takeSettings(std::span<const u8> settings) override;
    bool OnShowState() override;

private:
    // Gives the rows of the commands something to point at. These values are no part of a setting,
    // so checkSets passes over rows whose state is own.
    struct Commands {
        static constexpr State state = State::own;
        Stored<u16> defaultSetting;
        u8 reset;
    };

    void setStandard(CVideoObjectMsg& msg, const Keyword& row);
    void setDefaultSetting(CVideoObjectMsg& msg, const Keyword& row);

    Commands commands{};
};

// Takes the two parts rather than a CScaler, so that a stored set can be printed without a scaler
// object.
void printScaler(const TScalerApplication& application, const TScalerOperational& operational);
