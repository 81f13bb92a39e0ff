// The settings of an M/E that belong neither to its buses nor to its keyers or transitions: which DVE it uses, what its
// outputs carry, how it is coupled to another M/E, what ends a transition.

#pragma once

#include "com/messages/video_object.h"
#include "com/settings/application_record.h"

struct TMeMisc {
    static constexpr State state = State::operational;
    u8 selectedDve, loopOver;  // 3 to 6: the DVE channels
    u8 attachedGPOEnable, replaceAsync, vIntervalBlack, myAuxPvwBus, autoAuxPvw, fieldDominance;
    u8 permDSK_PVW;  // a bit for each keyer that is always in the key preview
    u8 format16To9, meCoupleKeyEnable, meCoupleTransEnable;
    Stored<u32> vIntervalBlackHd;
    u8 deviceControl, dvxArchi, dskOptionEnable, reserved;
    Stored<u32> vIntervalBlackHd2;
};
struct TMeMiscEnvironment {
    static constexpr State state = State::environment;
    u8 round8PGM, round8PST;
    u8 fxSend;         // not 0: the M/E sends to an effect, and can't use one itself
    u8 PGM_Connector;  // 1: the clean feed
    u8 reserved[4];
};
static_assert(sizeof(TMeMisc) == 24 && sizeof(TMeMiscEnvironment) == 8);

class CMeMisc : public CVideoObject {
public:
    // clang-format off
    enum Kw : u8 {
        ReplaceAsync = 1, ReEntryFeed = 2, VIntervalBlack = 3, OutputRound8PGM = 4, OutputRound8PST = 5,
        LookAheadPVW = 6, FxSend = 7, AuxPvwBus = 8, AuxPvwMode = 9, FieldDominance = 10, OperationMode = 11,
        Clean2Out = 12, DefaultPreview = 13, PermDSK_PVW = 14, PGM_Connector = 15, SelectedDve = 16, LoopOver = 17,
        AttachedGPOEnable = 18, KeyDrop = 19, BlackPstAbort = 20, TransitionAbort = 21, FtbCancel = 22,
        Format16To9 = 23, MeCoupleTo = 24, MeCoupleSubstPgmPst = 25, MeCoupleSubstKey = 26, MeCoupleKeyEnable = 27,
        MeCoupleTransEnable = 28, SelectedDveControl = 29, SetMeOutputConfig = 30, DvxChannelAvailable = 31,
        AutoTransitionAbort = 32, DskOptionEnable = 33, EnableBusEvent = 34, EnableCutBusEvent = 35,
        FlexiKeyAssignment = 36, PvwAssignment = 37,
    };
    // clang-format on
    static constexpr u8 INSTANCE = 0x40;
    CMeMisc() : CVideoObject(keywords()) {}

    int RecallExtra(std::span<const u8> stored, unsigned modifiers = 0) override;
    using CVideoObject::RecallExtra;
    bool CheckStateDataConsistence(bool andInit) override;
    bool OnShowState() override;

private:
    enum Variant : u8 { PP = 1, ME = 2 };

    static const KeywordTable& keywords();
    u8 variant() const override { return address.cd == CD_PP ? PP : ME; }
    int settingsIndex() const override { return address.cd; }

    void blockByFxSend(CVideoObjectMsg&, const Keyword& row);
    void setOutput(CVideoObjectMsg& msg, const Keyword&);
    void checkOutputs(CVideoObjectMsg& msg, const Keyword&);
    void setBusEvent(CVideoObjectMsg& msg, const Keyword& row);
    void setCascade(CVideoObjectMsg& msg, const Keyword&);
    void checkCascades(CVideoObjectMsg& msg, const Keyword&);
    void answerOutputs(CVideoObjectMsg& msg, const Keyword&);
    void answerCascades(CVideoObjectMsg& msg, const Keyword&);
};
