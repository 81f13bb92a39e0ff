// The transition of an M/E: which of its components change next, how, and how far they are. The mainframe runs it; the
// panel mirrors what it reports.

#pragma once

#include "com/messages/video_object.h"

enum VideoComponent {
    VC_ADD_RATIO = 0,
    VC_BGND = 1,
    VC_BGND_PST = 2,
    VC_KEY_1 = 3,
    VC_KEY_4 = 6,
    VC_FTB = 7,  // fade to black
    VC_EXTERNAL_1 = 8,
    VC_EXTERNAL_3 = 10,
    VID_COMP_COUNT = 16,
};
enum ETransType : u8 { T_UNDEFINED = 0, T_MIX = 1, T_ADD = 2, T_WIPE_1 = 3, T_WIPE_2 = 4, T_DVE = 5 };
enum FadeDirection : u8 { FADE_OUT, FADE_IN };
inline constexpr int VC_AMOUNT_MAX = 32767;  // fully visible

struct TTransi {
    static constexpr State state = State::operational;
    Stored<u16> nTB;  // a bit for each component of the next transition
    Stored<s16> transition, limit;
    Stored<s16> videoComponentAmount[16], videoComponentPrev[16];  // on air, and in the transition preview
    Stored<s16> autoTime[16], countdown[16];
    Stored<u16> volatileWord;
    u8 reserved1[3], enablePolymix, reserved2[6], reserved3[10];
    u8 type[16], transitionDirection[16];
    u8 virtSetMode, faderActive, layered;  // layered: keyers 3 and 4 are the background
    u8 method[2], vFadeVia, curve;
    u8 layerPriority[4], keyPriority[4];
    u8 limitOn, extra, loop, loopedComp, miscFct[2], transitionPvw, thePvwMode, blackPsttPhase, bgndDveDefault;
    u8 transPrevDir[16];
    u8 nonLayeredKey3;  // key 3 is a key; otherwise it is the mask bus
    u8 pgmPstSwapped, savedLayA, savedLayB, reserved4[17];
    u8 FxComponenten[16], keyPriorityPrev[4], reserved5, key4NonReturn, keyPriorityActive, reserved6[135];
    Stored<s16> colorBorder1Hue, colorBorder1Chroma, colorBorder1Lum, colorBorder2Hue, colorBorder2Chroma,
        colorBorder2Lum;
    u8 reserved7[2];
    Stored<s16> colorWashSoftness, colorWashPosition, colorWashOffset;
    u8 colorBorder1Source, colorBorder2Source, colorWashFloat, colorWashLimitOn, reserved8[4];
    Stored<s16> colorBorderWidth, colorSymmetrie;
    u8 colorBorderOn, colorDirection, colorFlipFlop, colorPatternSource;
    Stored<s16> colorPatternSoftness;
    u8 colorBorderSoftnessOn, miscFctExt[2][3], miscFctExt2[2][2], reserved9[3];
};
static_assert(sizeof(TTransi) == 460 && offsetof(TTransi, type) == 0x9C && offsetof(TTransi, limitOn) == 0xCB &&
              offsetof(TTransi, nonLayeredKey3) == 0xE5 && offsetof(TTransi, colorBorder1Hue) == 0x198 &&
              offsetof(TTransi, colorBorderWidth) == 0x1B4);

struct TLever {  // of the panel, with what else isn't kept
    static constexpr State state = State::own;
    Stored<s16> position = 0;
    u8 direction = 1;
    Stored<u16> visibleComponents = 0;  // as a Norvex mainframe tells
};

// What the displays under the monitors show of an M/E.
struct TUmdTransiStatus {
    u8 componentsActive, ftbActive, pgmConnector, previewMode, permDskPvw, nextTrans[6], fxSend, auxPvwBus, loopedComp,
        layered;
    u8 transStat[9];  // of components 1 to 6 and 8 to 10: 0 not visible, 255 fully, 1 partly
    u8 layerPriority[4], keyPriority[4], transStatPvw[9];
};
static_assert(sizeof(TUmdTransiStatus) == 41);

class CTransi : public CVideoObject {
public:
    // clang-format off
    enum Kw : u8 {
        Layered = 1, NextTrans = 2, NextTransBits = 3, TransitionType = 4, StartAuto = 5, Cut = 6, TransMethod = 7,
        VFadeVia = 8, TransCurve = 9, AutoTime = 10, Fader = 11, FaderDirection = 12, Transition = 13, VCAmount = 14,
        TransDir = 15, TransPVW = 16, LayerPriority = 17, KeyPriority = 18, Limit = 19, LimitOn = 20, FaderActive = 21,
        AllStop = 22, PVWMode = 23, Countdown = 24, Extra = 25, Loop = 26, LoopedComp = 27, CompMiscFunc = 28,
        BgndDveDefault = 29, SetLimit = 30, SetPrev = 31, CompMiscFuncExt = 32, NonLayeredKey3 = 34,
        PanelSwitchPgmPst = 35, VirtualSetMode = 37, CombinedFxComponent = 38, KeyPriorityActive = 39,
        TransOffsetOnline = 40, TransOffsetOffline = 41, OffsetActivate = 42, CopyOffsetValue = 43,
        OffsetDirection = 44, OffsetReverse = 45, OffsetNReverse = 46, Key4NonReturn = 47, KeyPreviewPriority = 48,
        VisibleComponente = 49, EnableNorvexPolymix = 50, ColorBorderWidth = 80, ColorBorderOn = 81,
        ColorSymmetrie = 82, ColorDirection = 83, ColorFlipFlop = 84, ColorPatternSource = 85,
        ColorPatternSoftness = 86, ColorBorderSoftnessOn = 95, ColorWashLimitOn = 113, ColorWashFloat = 114,
        ColorWashSoftness = 115, ColorWashPosition = 116, ColorWashOffset = 117, ColorBorder1Hue = 118,
        ColorBorder1Chroma = 119, ColorBorder1Lum = 120, ColorBorder2Hue = 122, ColorBorder2Chroma = 123,
        ColorBorder2Lum = 124, ColorBorder1Source = 126, ColorBorder2Source = 127,
    };
    // clang-format on
    static constexpr u8 INSTANCE = 8;
    CTransi();

    bool isVisible(int component) const;  // on air, or in the transition preview while that is on
    bool MaskBusActive() const;           // key 3 serves as the mask bus
    bool Key3Active() const { return !MaskBusActive(); }
    bool Key4Active() const { return record<TTransi>().key4NonReturn != 0; }
    bool GetUmdStatusData(TUmdTransiStatus& status) const;  // false: the M/E has no settings

    bool Init(TCmdDestObj newAddress) override;
    int RecallExtra(std::span<const u8> stored, unsigned modifiers = 0) override;
    unsigned CheckExtra(std::span<u8> stored, bool andInit) override;
    using CVideoObject::CheckExtra;
    using CVideoObject::RecallExtra;
    bool CheckStateDataConsistence(bool andInit) override;
    bool OnShowState() override;

private:
    enum Variant : u8 { PP = 1, ME = 2 };

    static const KeywordTable& keywords();
    u8 variant() const override { return address.cd == CD_PP ? PP : ME; }

    void endLayers(CVideoObjectMsg&, const Keyword&);
    void orderKeys(CVideoObjectMsg&, const Keyword&);
    void setNextBit(CVideoObjectMsg& msg, const Keyword&);
    void setNextBits(CVideoObjectMsg& msg, const Keyword&);
    void checkNextBits(CVideoObjectMsg& msg, const Keyword&);
    void answerNextBits(CVideoObjectMsg& msg, const Keyword&);
    void answerMiscFunctions(CVideoObjectMsg& msg, const Keyword&);
    void selectNext(unsigned bits, bool withPreset);
    bool mixTheRest();
    void settleTypes(CVideoObjectMsg&, const Keyword&) { mixTheRest(); }
    void checkTypes(CVideoObjectMsg& msg, const Keyword& row);
    void moveLever(CVideoObjectMsg& msg, const Keyword& row);
    void checkAmounts(CVideoObjectMsg& msg, const Keyword& row);
    void followFadeToBlack(CVideoObjectMsg&, const Keyword&);
    void checkDirections(CVideoObjectMsg& msg, const Keyword& row);
    void openLimit(CVideoObjectMsg& msg, const Keyword&);
    void setLimit(CVideoObjectMsg&, const Keyword&);
    void setMiscFunction(CVideoObjectMsg& msg, const Keyword& row);
    void setMiscFunctions(CVideoObjectMsg& msg, const Keyword&);
    void swapBuses(CVideoObjectMsg& msg, const Keyword&);
    void resetAndMark(CVideoObjectMsg& msg, const Keyword& row);
    void drive(const CVideoObjectMsg& msg) override { isLeverKnown |= msg.kw == Fader; }
    void refuseIndex(CVideoObjectMsg& msg, int index, int count) const override;

    TLever lever;
    bool isLeverKnown = false;  // its first position has been shown
};
