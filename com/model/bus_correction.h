// The colour corrections of the buses, YUV and RGB. Each M/E has both for eight buses, an aux bus has a YUV one.

#pragma once

#include "com/model/corrections.h"

// In the order of the messages' first byte. The special buses are called utilities on the pages.
// clang-format off
enum CorrectedBus : u8 {
    BUS_PGM = 0, BUS_PST = 1, BUS_FILL1 = 2, BUS_FILL2 = 3, BUS_FILL3 = 4, BUS_FILL4 = 5, BUS_SPEC1 = 6, BUS_SPEC2 = 7,
    BUSES = 8,
};
// clang-format on

struct TBusCorrection {
    static constexpr State state = State::operational;
    TYuvCorrection buses[BUSES];
};
struct TRgbBusCorrection {
    static constexpr State state = State::operational;
    TRgbCorrection buses[BUSES];
};

// clang-format off
enum YuvKw : u8 {
    CorrBrightness = 1, CorrContrast = 2, CorrSaturation = 3, CorrBalance = 4, CorrColOff = 5, CorrReset = 6,
    CorrUncalibrate = 7,
};
// clang-format on

class CBusCorrection : public CVideoObject {
public:
    CBusCorrection() : CVideoObject(keywords()) {}
    bool OnShowState() override;

private:
    static const KeywordTable& keywords();
};

class CAuxBusCorrection : public CVideoObject {
public:
    CAuxBusCorrection() : CVideoObject(keywords()) {}
    bool OnShowState() override;

private:
    static const KeywordTable& keywords();
};

class CRgbBusCorrection : public CVideoObject {
public:
    // clang-format off
    enum Kw : u8 {
        RedReset = 1, RedOn = 2, RedBlack = 3, RedWhite = 4, RedGain = 5, RedGamma = 6, RedUncalibrate = 7, RedLift = 8,
        GreenReset = 9, GreenOn = 10, GreenBlack = 11, GreenWhite = 12, GreenGain = 13, GreenGamma = 14,
        GreenUncalibrate = 15, GreenLift = 16,
        BlueReset = 17, BlueOn = 18, BlueBlack = 19, BlueWhite = 20, BlueGain = 21, BlueGamma = 22,
        BlueUncalibrate = 23, BlueLift = 24,
        ColorSyncMask = 25,
    };
    // clang-format on
    CRgbBusCorrection() : CVideoObject(keywords()) {}
    bool OnShowState() override;

private:
    static const KeywordTable& keywords();
    void resetBlue(CVideoObjectMsg& msg, const Keyword& row);
};
