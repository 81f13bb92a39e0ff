// The aux buses: what each of them shows. One may be coupled to another bus and follow it, or be the source of an
// external device and then carry several signals at once.

#pragma once

#include "com/messages/video_object.h"
#include "com/settings/application_record.h"

struct TAuxCrosspoint {
    static constexpr State state = State::operational;
    Stored<s16> brightness, contrast, saturation, balance;
    u8 colorOff, reserved1[3];
    TVideoInputNumber source[7];
    u8 extNum;  // how many sources there are
    u8 reserved2[7];
};
struct TAuxEnvironment {
    static constexpr State state = State::environment;
    u8 outputRound8, bypass, reserved[2];
    TVideoInputNumber permanentInput;  // all ones: none
};
static_assert(sizeof(TAuxCrosspoint) == 48 && offsetof(TAuxCrosspoint, extNum) == 40 && sizeof(TAuxEnvironment) == 8);

class CAuxCrosspoint : public CVideoObject {
public:
    // clang-format off
    enum Kw : u8 {
        SetAux = 1, PermanentInput = 2, OutputRound8 = 3, CoupledTo = 4, CoupleMode = 5, Bypass = 6, SetExtAux = 14,
        AuxBusRange = 15, CorrBrightness = 17, CorrContrast = 18, CorrSaturation = 19, CorrBalance = 20, CorrOff = 21,
        CorrReset = 22,
        TitleOn = 26, TitleDefault = 27, TitleLeft = 28, TitleRight = 29, TitleTop = 30, TitleBottom = 31,
        CenterCrossOn = 32, CenterCrossDefault = 33, CenterCrossHPos = 34, CenterCrossVPos = 35,
    };
    // clang-format on
    CAuxCrosspoint() : CVideoObject(keywords()) {}

    std::span<const TVideoInputNumber> sources() const;

    int RecallExtra(std::span<const u8> stored, unsigned modifiers = 0) override;
    unsigned CheckExtra(std::span<u8> stored, bool andInit) override;
    using CVideoObject::CheckExtra;
    using CVideoObject::RecallExtra;
    bool CheckStateDataConsistence(bool andInit) override;
    bool OnShowState() override;

private:
    static const KeywordTable& keywords();
    void showOne(CVideoObjectMsg&, const Keyword&) { record<TAuxCrosspoint>().extNum = 1; }
    void setSources(CVideoObjectMsg& msg, const Keyword&);
    void checkSources(CVideoObjectMsg& msg, const Keyword&);
    void answerSources(CVideoObjectMsg& msg, const Keyword&);
    void setPermanentInput(CVideoObjectMsg& msg, const Keyword&);
    void checkPermanentInput(CVideoObjectMsg& msg, const Keyword&);
    void couple(CVideoObjectMsg& msg, const Keyword&);
    void checkCoupling(CVideoObjectMsg& msg, const Keyword&);
    bool canCoupleTo(const TAuxCoupled& coupled) const;
    void setUser(CVideoObjectMsg& msg, const Keyword&);

    TDelegation usedBy;  // the key or DVE that takes its source from this bus, and the keyword by which it does
};
