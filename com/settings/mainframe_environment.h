// The object "MF_ENVIR": how the mainframe is installed, as it tells: video standards, references, timing, and tables
// for inputs, source substitution and the serial tally.

#pragma once

#include "com/core/video_standard.h"
#include "com/messages/video_object.h"

struct TMfEnvrnmEnvironment {
    static constexpr State state = State::environment;

    Stored<s16> genlockPhase;
    u8 ppWipeGeneratorMissing[2];
    Stored<u16> standard;  // 0: it follows the reference
    u8 syncInputSelect, digitalRefInputHDStd;
    u8 segmentedFrame, enh525VBlanking;
    u8 isPatchPanelActive, reserved1;
    u8 patchPanel[97];  // the physical input of each logical one; black stays black
    u8 digitalRefInput;
    u8 reserved2[48];
    u8 autoStandardPreselectIsHD;
    u8 isTallyOutActive;
    Stored<u16> tallyOut[3][120];  // red, green, yellow: the tally of each bit
    u8 syncInputSelectMultiStdHD, reserved3[2];
    u8 isTallyInActive;
    Stored<u16> tallyIn[3][40];
    u8 substitution[9];  // the table in general, of the program buses and of the preset buses of PP and ME1 to ME3
    u8 reserved4;
};
static_assert(sizeof(TMfEnvrnmEnvironment) == 1134 && offsetof(TMfEnvrnmEnvironment, patchPanel) == 12 &&
              offsetof(TMfEnvrnmEnvironment, autoStandardPreselectIsHD) == 158 &&
              offsetof(TMfEnvrnmEnvironment, tallyOut) == 160 && offsetof(TMfEnvrnmEnvironment, tallyIn) == 884 &&
              offsetof(TMfEnvrnmEnvironment, substitution) == 1124);

struct TMfEnvrnmStatus {
    static constexpr State state = State::own;

    Stored<s16> timingVertical, timingHorizontal;  // of AUX 1
    Stored<u16> externalReference, reserved;       // video standards, as is
    Stored<u16> currentStandard;
    Stored<s16> pixelLow, lineLow, pixelHigh, lineHigh, pixelsPerLine;  // the range of the phasing
    u8 whiteMatteReplacement;
};
static_assert(sizeof(TMfEnvrnmStatus) == 21);

class CMfEnvironment : public CVideoObject {
public:
    static constexpr TCmdDestObj ADDRESS{CD_MAINFRAME, 1};
    // clang-format off
    enum Kw : u8 {
        GenlockPhase = 1, Standard = 2, ExternRef = 3, Timing = 4, WipGenInstall = 5, LoadEnvironment = 6,
        StoreEnvironment = 7, SyncInputSelect = 8, PhasingRange = 9, InputSubstitution = 10,
        InputPatchPanelActivate = 11, InputPatchPanelSet = 12, InputPatchPanelSetAll = 13, SegmentedFrame = 14,
        Enhanced525VBlanking = 15, DigitalRefInputSDStandard = 16, CurrentStandard = 17, InputSubstitutionArray = 18,
        DigitalRefInputHDStandard = 19, AutoStandardPreselectIsHD = 20, SyncInputSelectMultiStandardHD = 21,
        WhiteMatteReplacement = 31, SerialTallyOutAssignActive = 32, SerialTallyOutAssign = 33,
        SerialTallyOutAssignAll = 34, SerialTallyInAssignActive = 35, SerialTallyInAssign = 36,
        SerialTallyInAssignAll = 37,
    };
    // clang-format on
    CMfEnvironment();

    const TMfEnvrnmStatus& status() const { return record<TMfEnvrnmStatus>(); }

    void InitEnvironmentSettings() override;
    int RecallEnvironment(std::span<const u8> stored, unsigned version) override;
    bool OnShowState() override;

private:
    static const KeywordTable& keywords();
    void drive(const CVideoObjectMsg& msg) override;
    void driveStandard();

    void setStandard(CVideoObjectMsg& msg, const Keyword& row);
    void setTiming(CVideoObjectMsg& msg, const Keyword&);
    void answerTiming(CVideoObjectMsg& msg, const Keyword&);
    void setPhasingRange(CVideoObjectMsg& msg, const Keyword&);

    void keepBlack(CVideoObjectMsg&, const Keyword&);
    void setPatchPanel(CVideoObjectMsg& msg, const Keyword& row);
    void setSubstitution(CVideoObjectMsg& msg, const Keyword&);
    void checkSubstitution(CVideoObjectMsg& msg, const Keyword&);
    void setTallyOut(CVideoObjectMsg& msg, const Keyword&);
    void setTallyOutColour(CVideoObjectMsg& msg, const Keyword&);
    void checkTallyOut(CVideoObjectMsg& msg, const Keyword&);
    void setTallyIn(CVideoObjectMsg& msg, const Keyword&);
    void setTallyInColour(CVideoObjectMsg& msg, const Keyword&);
    void checkTallyIn(CVideoObjectMsg& msg, const Keyword&);
    void answerPatchPanel(CVideoObjectMsg& msg, const Keyword&);
    void answerTally(CVideoObjectMsg& msg, const Keyword& row);

    TMfEnvrnmStatus live{};
};

// That the mainframe runs in. Without an object that knows it, the board's clock tells at least the field rate.
EVideoStandard GetCurrentStandard();
