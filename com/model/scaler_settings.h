// Settings of scalers that the operator has named: 32 sets for the input scalers, and as many for the output scalers.

#pragma once

#include "com/model/scaler.h"

struct TScalerSettings {
    static constexpr State state = State::application;
    static constexpr int COUNT = 32;
    struct {
        TScalerApplication application;
        TScalerOperational operational;
    } sets[COUNT];
    u8 comments[COUNT][32];
};
static_assert(sizeof(TScalerSettings) == 3456);

class CScalerSettings : public CVideoObject {
public:
    enum Kw : u8 { CheckAndInit = 1, SettingDefault = 2, SettingComment = 3, AllSettingComments = 4 };
    CScalerSettings() : CVideoObject(keywords()) {}

    std::span<const TextLine> applicationLines(std::string_view file) const override;
    bool OnShowState() override;

private:
    static const KeywordTable& keywords();
    void checkSets(CVideoObjectMsg& msg, const Keyword&);
};
