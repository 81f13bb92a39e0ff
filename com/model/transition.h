// The transition of an M/E: which of its components change next, how, and how far they are. The mainframe runs it; the
// panel mirrors what it reports.

#pragma once

#include "com/messages/video_object.h"

enum VideoComponent {
    VC_ADD_RATIO,
    VC_BGND,
    VC_BGND_PST,
    VC_KEY_1,
    VC_KEY_4 = 6,
    VC_FTB,  // fade to black
    VC_EXTERNAL_1,
    VC_EXTERNAL_3 = 10,
    VID_COMP_COUNT = 16
};
enum ETransType : u8 { T_UNDEFINED, T_MIX, T_ADD, T_WIPE_1, T_WIPE_2, T_DVE };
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
    Stored<s16> colorBorder1Hue, colorBorder1Chroma, colorBorder1Lum, colorBorder2Hue, colorBorder2Chroma, colorBorder2Lum;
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
        Layered = 1, NextTrans, NextTransBits, TransitionType, StartAuto, Cut, TransMethod, VFadeVia, TransCurve,
        AutoTime, Fader, FaderDirection, Transition, VCAmount, TransDir, TransPVW, LayerPriority, KeyPriority, Limit,
        LimitOn, FaderActive, AllStop, PVWMode, Countdown, Extra, Loop, LoopedComp, CompMiscFunc, BgndDveDefault,
        SetLimit, SetPrev, CompMiscFuncExt, NonLayeredKey3 = 34, PanelSwitchPgmPst, VirtualSetMode = 37,
        CombinedFxComponent, KeyPriorityActive, TransOffsetOnline, TransOffsetOffline, OffsetActivate, CopyOffsetValue,
        OffsetDirection, OffsetReverse, OffsetNReverse, Key4NonReturn, KeyPreviewPriority, VisibleComponente,
        EnableNorvexPolymix, ColorBorderWidth = 80, ColorBorderOn, ColorSymmetrie, ColorDirection, ColorFlipFlop,
        ColorPatternSource, ColorPatternSoftness, ColorBorderSoftnessOn = 95, ColorWashLimitOn = 113, ColorWashFloat,
        ColorWashSoftness, ColorWashPosition, ColorWashOffset, ColorBorder1Hue, ColorBorder1Chroma, ColorBorder1Lum,
        ColorBorder2Hue = 122, ColorBorder2Chroma, ColorBorder2Lum, ColorBorder1Source = 126, ColorBorder2Source,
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
    void drive(const CVideoObjectMsg& msg) override;
    void refuseIndex(CVideoObjectMsg& msg, int index, int count) const override;

    TLever lever;
    bool isLeverKnown = false;  // its first position has been shown
};
