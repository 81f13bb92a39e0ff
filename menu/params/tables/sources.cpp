// Sources and buses: inputs, colour backgrounds, colour corrections, aux buses, substitution tables and scalers.
#include "com/model/async_detector.h"
#include "com/model/aux_crosspoint.h"
#include "com/model/bus_correction.h"
#include "com/model/color_background.h"
#include "com/model/input.h"
#include "com/model/scaler.h"
#include "com/model/substitution.h"
#include "menu/params/tables/rows.h"
#include "menu/params/tables/tables.h"

// clang-format off
namespace shown::background {
using enum CColorBackground::Kw;
// choice() takes a bare pointer, so the array's length is lost and the empty element at the end
// has to mark it. The elements don't follow the order of their values: Matte 2 is 3 and stands
// before Wash, which is 1.
constexpr CYMPopupElement s_popupColorOutput[]{
    is(0, "Flat\nMatte 1", "Matte 1"), is(3, "Flat\nMatte 2", "Matte 2"), is(1, "Wash"), {},
};

// Each table has a namespace of its own, as they are all named rows here and keywords such as
// CorrBrightness come from more than one enum: side by side they would clash.
constexpr Row rows[]{
    choice(ColGenFloat, s_popupColorOutput), percent(ColGenSoft), percent(ColGenPosition, -100, 100),
    degrees(ColGenAngle), degrees(ColGen1Hue), percent(ColGen1Chroma), percent(ColGen1Lum), degrees(ColGen2Hue),
    percent(ColGen2Chroma), percent(ColGen2Lum),
};
}  // namespace shown::background

namespace shown {

// Another bit says whether the panel has a lamp on for it.
constexpr Handling uncalibrated{.get = [](const CYMParameter& value) { return value.GetStoredValue() & 1; }};

}  // namespace shown

namespace shown::busCorrection {
using enum YuvKw;
// The keyword switches the correction off, so 0 reads "on" and 1 reads "off".
constexpr CYMPopupElement s_popupCorrOff[]{is(0, "on"), is(1, "off"), {}};

// With of(BUSES) a row stands for a value of each bus. Through `uncalibrated` only bit 0 of the
// stored value counts: 3 shows as on, 2 as off.
constexpr Row rows[]{
    percent(CorrBrightness, -100, 100).of(BUSES), percent(CorrContrast, -100, 100).of(BUSES),
    percent(CorrSaturation, -100, 100).of(BUSES), percent(CorrBalance, -100, 100).of(BUSES),
    choice(CorrColOff, s_popupCorrOff).of(BUSES), event(CorrReset).of(BUSES),
    onOff(CorrUncalibrate).of(BUSES).by(uncalibrated),
};
}  // namespace shown::busCorrection

namespace shown::auxCorrection {
using enum YuvKw;
// The keywords are those of the bus correction, but without of(BUSES), CorrColOff is a plain bit
// in place of a choice, and CorrUncalibrate shows the stored number without masking out its other
// bits.
constexpr Row rows[]{
    percent(CorrBrightness, -100, 100), percent(CorrContrast, -100, 100), percent(CorrSaturation, -100, 100),
    percent(CorrBalance, -100, 100), onOff(CorrColOff), event(CorrReset), number(CorrUncalibrate),
};
}  // namespace shown::auxCorrection

namespace shown::rgbCorrection {
using enum CRgbBusCorrection::Kw;
// White needs raw limits of its own: -1024 to 3071 are 4096 values for the 400 percent from -100
// to 300, so 100 percent are 1024 raw steps and 0 percent lies at about raw 0.
constexpr Row rows[]{
    event(RedReset).of(BUSES), onOff(RedOn).of(BUSES), percent(RedBlack, -100, 100).of(BUSES),
    percent(RedWhite, -100, 300).of(BUSES).between(-1024, 3071), percent(RedGain, 0, 200).of(BUSES),
    percent(RedGamma, -100, 100).of(BUSES), onOff(RedUncalibrate).of(BUSES).by(uncalibrated),
    percent(RedLift, -100, 100).of(BUSES), event(GreenReset).of(BUSES), onOff(GreenOn).of(BUSES),
    percent(GreenBlack, -100, 100).of(BUSES), percent(GreenWhite, -100, 300).of(BUSES).between(-1024, 3071),
    percent(GreenGain, 0, 200).of(BUSES), percent(GreenGamma, -100, 100).of(BUSES),
    onOff(GreenUncalibrate).of(BUSES).by(uncalibrated), percent(GreenLift, -100, 100).of(BUSES),
    event(BlueReset).of(BUSES), onOff(BlueOn).of(BUSES), percent(BlueBlack, -100, 100).of(BUSES),
    percent(BlueWhite, -100, 300).of(BUSES).between(-1024, 3071), percent(BlueGain, 0, 200).of(BUSES),
    percent(BlueGamma, -100, 100).of(BUSES), onOff(BlueUncalibrate).of(BUSES).by(uncalibrated),
    percent(BlueLift, -100, 100).of(BUSES), number(ColorSyncMask).of(BUSES),
};
}  // namespace shown::rgbCorrection

namespace shown::aux {
using enum CAuxCrosspoint::Kw;
constexpr CYMPopupElement s_popupCoupleMode[]{is(0, "normal"), is(1, "exclusive"), {}};

// PermanentInput may also be set to none; SetAux has the default set of inputs, INPUTS_ALL.
constexpr Row rows[]{
    input(SetAux), input(PermanentInput, INPUTS_OR_NONE), choice(CoupleMode, s_popupCoupleMode), onOff(TitleOn),
    event(TitleDefault), percent(TitleLeft, -100, 100), percent(TitleRight, -100, 100), percent(TitleTop, -100, 100),
    percent(TitleBottom, -100, 100), onOff(CenterCrossOn), event(CenterCrossDefault),
    percent(CenterCrossHPos, -100, 100), percent(CenterCrossVPos, -100, 100),
};
}  // namespace shown::aux

namespace shown::videoInput {
using enum CVideoInput::Kw;
constexpr CYMPopupElement s_popupKeyKnown[]{is(0, "no key"), is(1, "linear"), {}};
constexpr CYMPopupElement s_popupShapedVideo[]{is(0, "unshaped"), is(1, "shaped"), {}};

// Both clips have the raw range 0 to 4095 for a span of 400, about 1024 steps for each 100, but
// their scales are shifted against each other: raw 2048 is about 100 for EnvClipHi and about 0 for
// EnvClipLo.
constexpr Row rows[]{
    percent(CorrBrightness, -100, 100), percent(CorrContrast, -100, 100), percent(CorrSaturation, -100, 100),
    percent(CorrBalance, -100, 100), onOff(CorrOff), event(CorrReset), text(VideoIdent), input(KeyCoupled),
    text(LongVideoIdent), input(RealInput), number(IdentXBarOutput).ofThing(), onOff(IdentXBarActive), number(Uncalibrate),
    number(IdentXBarLevel), text(EnvShortVideoIdent), text(EnvLongVideoIdent), input(EnvKeyCoupled),
    choice(EnvKeyKnown, s_popupKeyKnown), choice(EnvShapedVideo, s_popupShapedVideo),
    scaled(EnvClipHi, -100, 300).between(0, 4095), scaled(EnvClipLo, -200, 200).between(0, 4095),
    number(PatternNumber), event(EnvSetClipLoHiUnity), event(RgbCorrRedReset), onOff(RgbCorrRedOn),
    percent(RgbCorrRedBlack, -100, 100), percent(RgbCorrRedWhite, -100, 300).between(-1024, 3071),
    percent(RgbCorrRedGain, 0, 200), percent(RgbCorrRedGamma, -100, 100), number(RgbCorrRedUncalibrate),
    percent(RgbCorrRedLift, -100, 100), event(RgbCorrGreenReset), onOff(RgbCorrGreenOn),
    percent(RgbCorrGreenBlack, -100, 100), percent(RgbCorrGreenWhite, -100, 300).between(-1024, 3071),
    percent(RgbCorrGreenGain, 0, 200), percent(RgbCorrGreenGamma, -100, 100), number(RgbCorrGreenUncalibrate),
    percent(RgbCorrGreenLift, -100, 100), event(RgbCorrBlueReset), onOff(RgbCorrBlueOn),
    percent(RgbCorrBlueBlack, -100, 100), percent(RgbCorrBlueWhite, -100, 300).between(-1024, 3071),
    percent(RgbCorrBlueGain, 0, 200), percent(RgbCorrBlueGamma, -100, 100), number(RgbCorrBlueUncalibrate),
    percent(RgbCorrBlueLift, -100, 100), number(RgbCorrSyncMask),
};
}  // namespace shown::videoInput

namespace shown::substitute {

using enum CSrcSubstTable::Kw;
// Taken from the record's own array at compile time, so the number of rows follows if the array
// changes its size.
constexpr int ENTRIES = std::extent_v<decltype(TSrcSubstTable::entries)>;

// Each entry has a source and what stands for it. A command names both: the table finds the source by itself.
constexpr Handling substitution{
    .get = [](const CYMParameter& value) {
        // The index counts sources and substitutes in turn: 4 is the source of entry 2, 5 is its
        // substitute.
        const int place = value.GetParm().index;
        const TSubsTabEntry& entry = value.GetObject()->record<TSrcSubstTable>().entries[place / 2];
        return static_cast<int>((place % 2 == 0 ? entry.source : entry.substitute).number());
    },
    .set = [](const CYMParameter& value, int input) {
        const int place = value.GetParm().index;
        // This is a copy, unlike the reference in get: the object's record isn't touched here,
        // only the command carries the change.
        TSubsTabEntry entry = value.GetObject()->record<TSrcSubstTable>().entries[place / 2];
        (place % 2 == 0 ? entry.source : entry.substitute) = TVideoInputNumber(static_cast<u32>(input));
        // The whole entry goes out, whichever half was changed. If entry 2 replaces 7 by 9,
        // setting index 5 to 12 sends the pair 7 and 12.
        value.SendRecord(AC_SET_ABSOLUTE, SrcSubst, entry);
    },
};

// There are two values for each entry, so the highest index, 2 * ENTRIES - 1, still halves to the
// last entry.
constexpr Row rows[]{
    input(SrcSubst).of(2 * ENTRIES).by(substitution), text(TableName),
};

}  // namespace shown::substitute

namespace shown::scaler {
using enum CScaler::Kw;
// The nullptr stands for the second text, which is left out to reach the last argument. That one
// is the same within a family: 1 for 720 lines, 2 for interlaced 1080, 3 for the sF formats, and
// absent for 625 and 525.
constexpr CYMPopupElement s_popupInpVidStandard[]{
    is(1, "625/50Hz"), is(258, "525/60Hz"), is(37, "720/50p", nullptr, 1), is(38, "720/59p", nullptr, 1),
    is(36, "720/60p", nullptr, 1), is(13, "1080/50i", nullptr, 2), is(14, "1080/59i", nullptr, 2),
    is(12, "1080/60i", nullptr, 2), is(206, "1080/23sF", nullptr, 3), is(204, "1080/24sF", nullptr, 3),
    is(77, "1080/25sF", nullptr, 3), is(78, "1080/29sF", nullptr, 3), is(76, "1080/30sF", nullptr, 3), {},
};
constexpr CYMPopupElement s_popupAspRatioConv[]{is(0, "16:9 to 16:9"), is(2, "Pillarbox"), {}};
constexpr CYMPopupElement s_popupDeIntMode[]{is(0, "Fully\nAdaptive"), is(1, "Field\nMerge"), {}};

constexpr Row rows[]{
    choice(InputVideoStandard, s_popupInpVidStandard), onOff(Bypass), choice(DeInterlacerMode, s_popupDeIntMode),
    choice(AspectRatioConversion, s_popupAspRatioConv), percent(CropRight), percent(CropLeft), percent(CropTop),
    percent(CropBottom), onOff(CropOn), degrees(ColorBGNDHue), percent(ColorBGNDChroma), percent(ColorBGNDLum),
    event(DefaultSetting),
};
}  // namespace shown::scaler

namespace shown::async {

using enum CAsyncDetector::Kw;

constexpr Handling busState{
    .get = [](const CYMParameter& value) {
        // The value comes from the detector's own method and not from a stored record, so the
        // object has to be cast to its real type. For any other object, or none, the cast gives
        // null and the value is 0.
        const auto* const detector = dynamic_cast<const CAsyncDetector*>(value.GetObject());
        return detector ? int{detector->GetBusState()[value.GetParm().index]} : 0;
    },
    .set = [](const CYMParameter&, int) {},  // it is measured
};

// The texts follow the bits of the value: with bit 1 set it is "No input", otherwise bit 0 tells
// "Async" from "Sync". Bit 2 changes nothing, so 6 reads like 2 and 5 like 1.
constexpr CYMPopupElement s_popupAsyncInfo[]{
    is(0, "Sync"), is(1, "Async"), is(2, "No input"), is(3, "No input"), is(4, "Sync"), is(5, "Async"),
    is(6, "No input"), is(7, "No input"), {},
};

// The getter doesn't check its index, so this count must not exceed the number of states that
// GetBusState() gives.
constexpr Row rows[]{
    choice(AsyncInfo, s_popupAsyncInfo).of(111).by(busState),
};

}  // namespace shown::async
// clang-format on

constinit const Definitions s_colBgdParms = shown::background::rows, s_busCorrParms = shown::busCorrection::rows,
                            s_auxCorrParms = shown::auxCorrection::rows, s_rgbCorrParms = shown::rgbCorrection::rows,
                            s_AuxParms = shown::aux::rows, s_InputParms = shown::videoInput::rows,
                            s_substabParms = shown::substitute::rows, s_scalarParms = shown::scaler::rows,
                            s_mfAsyncParms = shown::async::rows;
