// The colour corrections of the buses, YUV and RGB. Each M/E has both for eight buses, an aux bus has a YUV one.

#pragma once

#include "com/model/corrections.h"

// In the order of the messages' first byte. The special buses are called utilities on the pages.
enum CorrectedBus : u8 { BUS_PGM, BUS_PST, BUS_FILL1, BUS_FILL2, BUS_FILL3, BUS_FILL4, BUS_SPEC1, BUS_SPEC2, BUSES };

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
    CorrBrightness = 1, CorrContrast, CorrSaturation, CorrBalance, CorrColOff, CorrReset, CorrUncalibrate,
};
// clang-format on

class CBusCorrection : public CVideoObject {
public:
    CBusCorrection() : CVideoObject(keywords()) {}
    bool OnShowState() override;

private:
    static const KeywordTable& keywords();
    void drive(const CVideoObjectMsg& msg) override;
};

class CAuxBusCorrection : public CVideoObject {
public:
    CAuxBusCorrection() : CVideoObject(keywords()) {}
    bool OnShowState() override;

private:
    static const KeywordTable& keywords();
    void drive(const CVideoObjectMsg& msg) override;
};

class CRgbBusCorrection : public CVideoObject {
public:
    // clang-format off
    enum Kw : u8 {
        RedReset = 1, RedOn, RedBlack, RedWhite, RedGain, RedGamma, RedUncalibrate, RedLift,
        GreenReset, GreenOn, GreenBlack, GreenWhite, GreenGain, GreenGamma, GreenUncalibrate, GreenLift,
        BlueReset, BlueOn, BlueBlack, BlueWhite, BlueGain, BlueGamma, BlueUncalibrate, BlueLift,
        ColorSyncMask,
    };
    // clang-format on
    CRgbBusCorrection() : CVideoObject(keywords()) {}
    bool OnShowState() override;

private:
    static const KeywordTable& keywords();
    void resetBlue(CVideoObjectMsg& msg, const Keyword& row);
    void drive(const CVideoObjectMsg& msg) override;
};
