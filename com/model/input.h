// The video inputs: every source that a bus can select. An input has names, the key that belongs to it, a colour
// correction, and what the installation has set for it. Its instance code is its number.

#pragma once

#include "com/model/corrections.h"
#include "com/settings/application_record.h"

struct TVideoInput {
    static constexpr State state = State::operational;
    TYuvCorrection yuv;
    u8 remoteEnable, pattern, spare[2];  // pattern: only of the test pattern
    TRgbCorrection rgb;
};
struct TVideoInputEnvironment {
    static constexpr State state = State::environment;
    Stored<u32> prerollDuration;
    Stored<u16> identXBarOutput, identXBarLevel;  // of the router that knows the name of the source
    u8 identXBarActive;
    u8 command[11];  // a message; zeros: none
    u8 spare, keyCoupled, shapedVideo, keyKnown;
    Stored<s16> clipHi, clipLo;
    u8 videoIdent[5], longIdent[9];
};
static_assert(sizeof(TVideoInput) == 48 && sizeof(TVideoInputEnvironment) == 42);
static_assert(offsetof(TVideoInputEnvironment, spare) == 20 && offsetof(TVideoInputEnvironment, videoIdent) == 28);

// The place of an input among those of the application's settings. Some have none of their own and share the last one.
u8 GetInputIndexForTAppset(u8 input);

class CVideoInput : public CVideoObject {
public:
    // clang-format off
    enum Kw : u8 {
        CorrBrightness = 1, CorrContrast = 2, CorrSaturation = 3, CorrBalance = 4, CorrOff = 5, CorrReset = 6,
        VideoIdent = 7, KeyCoupled = 8, LongVideoIdent = 9, RealInput = 10, PrerollDuration = 11, TriggerEnable = 12,
        TriggerCommand = 13, IdentXBarOutput = 14, IdentXBarActive = 15, Uncalibrate = 16, IdentXBarLevel = 17,
        EnvShortVideoIdent = 18, EnvLongVideoIdent = 19, EnvKeyCoupled = 20, EnvKeyKnown = 21, EnvShapedVideo = 22,
        EnvClipHi = 23, EnvClipLo = 24, PatternNumber = 25, EnvSetClipLoHiUnity = 32, RgbCorrRedReset = 33,
        RgbCorrRedOn = 34, RgbCorrRedBlack = 35, RgbCorrRedWhite = 36, RgbCorrRedGain = 37, RgbCorrRedGamma = 38,
        RgbCorrRedUncalibrate = 39, RgbCorrRedLift = 40,
        RgbCorrGreenReset = 41, RgbCorrGreenOn = 42, RgbCorrGreenBlack = 43, RgbCorrGreenWhite = 44,
        RgbCorrGreenGain = 45, RgbCorrGreenGamma = 46, RgbCorrGreenUncalibrate = 47, RgbCorrGreenLift = 48,
        RgbCorrBlueReset = 49, RgbCorrBlueOn = 50, RgbCorrBlueBlack = 51, RgbCorrBlueWhite = 52, RgbCorrBlueGain = 53,
        RgbCorrBlueGamma = 54, RgbCorrBlueUncalibrate = 55, RgbCorrBlueLift = 56,
        RgbCorrSyncMask = 57,
    };
    // clang-format on
    CVideoInput() : CVideoObject(keywords()) {}

    // The names that the operator reads. The application's go before those of the installation.
    std::string_view GetIdent() const;  // up to 4 characters
    std::string_view GetLongIdent() const;
    std::string_view GetCurrentIdent() const;  // the short one where a router tells the name

    static constexpr u8 NO_KEY = 0xF0;  // as the input with the key that belongs to this one
    static constexpr bool isVirtual(u8 input) { return input >= 0xE0 && input <= 0xEF; }  // stands for a real one

    void ParseMessage(CVideoObjectMsg& msg) override;
    void InitEnvironmentSettings() override;
    bool OnShowState() override;

protected:
    enum Variant : u8 { INTERNAL = 1, VIRTUAL = 2, PATTERN = 4 };
    u8 variant() const override;

private:
    static const KeywordTable& keywords();
    int settingsIndex() const override { return GetInputIndexForTAppset(address.co); }

    void repairRealInput(CVideoObjectMsg& msg, const Keyword&);
    void setRouterNumber(CVideoObjectMsg& msg, const Keyword& row);
    void setCommand(CVideoObjectMsg& msg, const Keyword&);
    void checkCommand(CVideoObjectMsg& msg, const Keyword&);
    void answerCommand(CVideoObjectMsg& msg, const Keyword&);
};

// The switcher's own test pattern.
class CVideoInputPattern : public CVideoInput {
public:
    char KeywordType(int kw) const override { return kw == PatternNumber ? 'O' : CVideoInput::KeywordType(kw); }
    bool OnShowState() override;

private:
    u8 variant() const override { return CVideoInput::variant() | PATTERN; }
};
