// What an M/E mixes: transitions, keyers, wipes, its settings and its crossbar.
#include "com/memory/memory.h"
#include "com/model/crossbar.h"
#include "com/model/keyer.h"
#include "com/model/me_settings.h"
#include "com/model/transition.h"
#include "com/model/wipe.h"
#include "menu/params/tables/rows.h"
#include "menu/params/tables/tables.h"
#include "menu/params/worked_on.h"
#include "panel/state/panel_state.h"

// clang-format off
namespace shown::transition {

using enum CTransi::Kw;

// The bits of the next transition go out together with a flag, which follows them as another bit.
constexpr Handling nextTransition{
    .get = [](const CYMParameter& value) {
        const TTransi& transition = value.GetObject()->record<TTransi>();
        // The flag sits at bit 16, above the bits of nTB: nTB 0x0105 with the flag set reads as
        // 0x10105. The setter shifts the same number by 8 and by 16, so both sides must keep to
        // this layout.
        return transition.nTB | (transition.keyPriorityActive != 0) << 16;
    },
    .set = [](const CYMParameter& value, int bits) { send(value, bits, bits >> 8, bits >> 16); },
};

// Each of the two miscellaneous elements has six functions, which a command carries all. Only recorder channels can be
// combined.
constexpr int MISC_SLOTS = 6;
// The codes 10 to 15 count as recorder channels, both ends included.
constexpr bool isRecorder(int function) { return function >= 10 && function <= 15; }

// The six functions of an element are spread over three arrays of the record: slot 0 is in
// miscFct, slots 1 to 3 are in miscFctExt and slots 4 and 5 in miscFctExt2. Slot 5 of element 1 is
// therefore miscFctExt2[1][1]. Nothing is checked here, so callers must pass an element of 0 or 1
// and a slot of 0 to 5.
int functionAt(const CYMParameter& value, int element, int slot)
{
    const TTransi& transition = value.GetObject()->record<TTransi>();
    return slot == 0  ? transition.miscFct[element]
           : slot < 4 ? transition.miscFctExt[element][slot - 1]
                      : transition.miscFctExt2[element][slot - 4];
}

// Builds the whole new set of an element and sends it. With 10 and 12 in the slots, choosing 11
// sends 10, 12, 11; choosing 12 again sends 10 alone; choosing a function that is no recorder
// channel replaces the set by that one function. Kept functions move up, so no gap stays where one
// was taken out.
void toggleFunction(const CYMParameter& value, int function)
{
    // The index counts through both elements, 0 to 11, so index 7 belongs to element 1. Which slot
    // it names does not matter here, since the set is rebuilt as a whole.
    const int element = value.GetParm().index / MISC_SLOTS;
    // The element comes first, then room for its six functions. The array is zeroed and sent at
    // full length, so slots that are not filled go out as 0, which the loop below takes for an
    // empty slot.
    std::array<u8, 1 + MISC_SLOTS> data{static_cast<u8>(element)};
    std::size_t count = 1;
    bool isNew = true;
    // Slot 0 stands for the whole element: if it holds no recorder channel, nothing is kept and
    // the new function goes out alone.
    if (isRecorder(function) && isRecorder(functionAt(value, element, 0)))
        for (int slot = 0; slot < MISC_SLOTS; ++slot) {
            const int now = functionAt(value, element, slot);
            isNew &= now != function;
            // Skipping the function itself is what switches it off when it was already in the set;
            // skipping 0 closes the gaps.
            if (now != 0 && now != function)
                data[count++] = static_cast<u8>(now);
        }
    // If six other channels are kept, count is 7 and the array is full. The new one is then left
    // out and the six go out as they were.
    if (isNew && count < data.size())
        data[count] = static_cast<u8>(function);
    value.Send(AC_SET_ABSOLUTE, CompMiscFuncExt, data);
}

// Reading and writing both split the index by MISC_SLOTS: index 8 is element 1, slot 2. The setter
// differs from a plain one in that it toggles a function instead of writing it to that slot.
constexpr Handling miscFunctions{
    .get = [](const CYMParameter& value) {
        const int place = value.GetParm().index;
        return functionAt(value, place / MISC_SLOTS, place % MISC_SLOTS);
    },
    .set = toggleFunction,
};

// As with the other lists here, an empty element closes the list and has to stay last.
constexpr CYMPopupElement s_popupDirection[]{is(0, "Normal"), is(1, "Reverse"), {}};
constexpr CYMPopupElement s_popupPatternSrc[]{
    is(16, "Main\nWipe 1", "Wipe 1"), is(17, "Main\nWipe 2", "Wipe 2"), is(5, "Utility1\nBus", "Util 1"),
    is(6, "Utility2\nBus", "Util 2"), {},
};
// The utility buses are 1 and 2 here, but 5 and 6 in the pattern and wash lists, so one list can't
// stand in for another.
constexpr CYMPopupElement s_popupBorderSrc[]{
    is(0, "Matte"), is(1, "Utility1\nBus", "Util 1"), is(2, "Utility2\nBus", "Util 2"), {},
};
// It has the numbers of the pattern sources, and 0 besides for a flat matte.
constexpr CYMPopupElement s_popupWashSrc[]{
    is(0, "Flat\nMatte", "Matte"), is(16, "Main\nWipe 1", "Wipe 1"), is(17, "Main\nWipe 2", "Wipe 2"),
    is(5, "Utility1\nBus", "Util 1"), is(6, "Utility2\nBus", "Util 2"), {},
};
constexpr CYMPopupElement s_popupTransMethod[]{
    is(0, "X-Fade"), is(1, "V-Fade\n1 way"), is(2, "V-Fade\n2 way"), is(3, "V-Fade\n1 w + key"),
    is(4, "V-Fade\n2 w + key"), {},
};
// The numbers of the buses run downwards: 254 is the first and 253 the second.
constexpr CYMPopupElement s_popupVFadeVia[]{
    is(0, "Black"), is(240, "White"), is(254, "Utility\nBus 1"), is(253, "Utility\nBus 2"), {},
};

// A row ties a keyword to the kind of its value. Where the plain value won't do, by names a
// handling from above; of gives the number of elements, here twelve miscellaneous functions for
// two elements of six slots. That number must fit the division in miscFunctions, or functionAt
// would reach past its arrays.
constexpr Row rows[]{
    bits(NextTransBits).by(nextTransition), choice(TransMethod, s_popupTransMethod).of(2),
    choice(VFadeVia, s_popupVFadeVia), number(KeyPriority).of(4),
    number(CompMiscFuncExt).of(2 * MISC_SLOTS).by(miscFunctions), number(KeyPreviewPriority).of(4),
    onOff(EnableNorvexPolymix), percent(ColorBorderWidth), onOff(ColorBorderOn), percent(ColorSymmetrie, -100, 100),
    choice(ColorDirection, s_popupDirection), onOff(ColorFlipFlop), choice(ColorPatternSource, s_popupPatternSrc),
    percent(ColorPatternSoftness), onOff(ColorBorderSoftnessOn), choice(ColorWashFloat, s_popupWashSrc),
    percent(ColorWashSoftness), percent(ColorWashPosition), percent(ColorWashOffset, -100, 100),
    degrees(ColorBorder1Hue), percent(ColorBorder1Chroma), percent(ColorBorder1Lum), degrees(ColorBorder2Hue),
    percent(ColorBorder2Chroma), percent(ColorBorder2Lum), choice(ColorBorder1Source, s_popupBorderSrc),
    choice(ColorBorder2Source, s_popupBorderSrc),
};

}  // namespace shown::transition

namespace shown::keyer {

using enum CKey::Kw;
// CKey::Kw has no such names, so they are plain bytes; the table below uses them like the other
// keywords.
constexpr u8 ColorFillWashSource1 = 110, ColorFillWashSource2 = 111;  // only other mainframes have them

// The mode is set through another keyword, with a code of its own: 0x60 is 6, but 0x22 is 0x12.
constexpr Handling keyMode{
    .get = [](const CYMParameter& value) {
        const int display = value.GetStoredValue();
        // The mask leaves out bits 0 and 4, so these four values pass the same test.
        const bool isLinear = (display & 0xEE) == 0x22;  // 0x22, 0x23, 0x32 or 0x33
        // The low digit is dropped except for bit 1, which tells linear from plain: 0x23 reads as
        // 0x22, while 0x31 is not linear and reads as 0x30. The results have to match the numbers
        // in s_popupKeyModesVQM.
        return display & (isLinear ? 0xF2 : 0xF0);
    },
    .set = [](const CYMParameter& value, int mode) {
        // The high digit moves down and bit 1 moves up to bit 4. For 0x22 that is 2 | 0x10, for
        // 0x30 just 3.
        const u8 code = static_cast<u8>(mode >> 4 | (mode & 2) << 3);
        // The row stands for KeyModeDisplay, but the command names KeyMode, which takes the code
        // and not the display value.
        value.Send(AC_SET_ABSOLUTE, KeyMode, {&code, 1});
    },
};

// Where a mask is the key, mainframes that aren't Norvex invert the mask.
constexpr Handling keyInvert{.get = [](const CYMParameter& value) {
    const CMessageTarget& keyer = *value.GetObject();
    // KeyMode holds the code and not the display value, so it is compared with MASK_KEY directly,
    // without the masking that keyMode does.
    const bool isMask = mainframeKind() == OTHER_MF && keyer.value(KeyMode) == CKey::MASK_KEY;
    // This changes what is read; the handling brings no setter of its own.
    return static_cast<int>(keyer.value(isMask ? MaskInvert : KeyInvert));
}};

// The keyer aligns itself in steps of its own. The menu asks for the next one, and shows only whether it is aligned.
constexpr Handling autoAlign{
    .get = [](const CYMParameter& value) {
        const int step = value.GetStoredValue();
        // Steps 2, 3 and 5 show as on; any other step, such as 4, shows as off.
        return static_cast<int>(step == 2 || step == 3 || step == 5);
    },
    .set = [](const CYMParameter& value, int) {
        // The value that the menu wants is ignored, as the stored step alone decides: 0 leads to
        // 2, 1 leads to 3, and 2, 3 or 5 lead back to 0. At another step, such as 4, nothing is
        // sent.
        const int step = value.GetStoredValue();
        if (step == 0 || step == 1)
            send(value, step + 2);
        else if (step == 2 || step == 3 || step == 5)
            send(value, 0);
    },
};

// These are the values that keyMode returns, in decimal: 32 is 0x20, 34 is 0x22, 48 is 0x30, 16 is
// 0x10 and 96 is 0x60. The setter derives its code from the same numbers, so a new mode has to
// suit both directions.
constexpr CYMPopupElement s_popupKeyModesVQM[]{
    is(32, "Lum."), is(34, "Lum.\nLinear", "Lum. Lin"), is(48, "Additive\nKey", "Additive"),
    is(16, "Chroma\nKey", "Chroma", 1), is(96, "Preset\nPattern", "Pst Patt", 1), {},
};
constexpr CYMPopupElement s_popupChromaOutput[]{
    is(0, "Normal"), is(1, "FG\nonly", "FG only"), is(2, "BG\nonly", "BG only"), {},
};
constexpr CYMPopupElement s_popupPatternSource[]{
    is(16, "Main\nWipe 1", "Wipe 1"), is(17, "Main\nWipe 2", "Wipe 2"), is(4, "Keyer\nWipe", "Key Wipe"),
    is(15, "Box"), is(5, "Utility\nBus 1", "Util 1"), is(6, "Utility\nBus 2", "Util 2"), {},
};
// For the two sources of a wash the utility buses are 1 and 2, while the list for the wash itself,
// below, has them as 5 and 6.
constexpr CYMPopupElement s_popupMatteSource[]{is(0, "Matte"), is(1, "Utility 1"), is(2, "Utility 2"), {}};
constexpr CYMPopupElement s_popupWashSource[]{
    is(0, "Matte"), is(4, "Keyer\nWipe", "KeyWipe"), is(5, "Utility\nBus 1", "Util1"),
    is(6, "Utility\nBus 2", "Util2"), is(16, "Main\nWipe1", "Wipe1"), is(17, "Main\nWipe2", "Wipe2"), {},
};
constexpr CYMPopupElement s_popupKeyPreview[]{
    is(0, "off"), is(1, "Fill on\nBgnd", "Fill"), is(2, "Show\nKey", "Key"), {},
};
constexpr CYMPopupElement s_popupMaskSource[]{
    is(16, "Main\nWipe 1", "Wipe 1"), is(17, "Main\nWipe 2", "Wipe 2"), is(4, "Keyer\nWipe", "KeyWipe"),
    is(15, "Box"), is(5, "Utility\nBus 1", "Util 1"), is(6, "Utility\nBus 2", "Util 2"), {},
};
constexpr CYMPopupElement s_popupCGCD[]{
    is(0, "Clip /\nGain", "Clip/Gain"), is(1, "Clip Hi /\nClip Low", "Clip Hi/Lo"), {},
};
constexpr CYMPopupElement s_popupKeyInvert[]{is(0, "off"), is(1, "on"), {}};
// The choice for DynColorCancel in the table uses this list.
constexpr CYMPopupElement s_popupFrmStrROMode[]{is(0, "Frame"), is(1, "Field 1"), is(2, "Field 2"), {}};

// Three rows have a handling: KeyInvert may show the mask's invert instead, KeyModeDisplay is
// written through KeyMode, and AutoAlign reduces several steps to on and off. Many percentages
// have bounds of their own, so the rows for additive, luminance and chroma keys should be changed
// together where they are meant to stay alike.
constexpr Row rows[]{
    onOff(ForegroundFade), onOff(BorderOn), percent(BorderOpacity), choice(KeyInvert, s_popupKeyInvert).by(keyInvert),
    percent(KeyOpacity), onOff(FillMatte), choice(KeyColor3D, s_popupChromaOutput), onOff(ColorCancel1),
    onOff(ColorCancel2), choice(DynColorCancel, s_popupFrmStrROMode), choice(KeyPreview, s_popupKeyPreview),
    event(NoiseReductionOn), degrees(DynThreshold).between(-2048, 2047), percent(BorderWidth),
    choice(KeyModeDisplay, s_popupKeyModesVQM).by(keyMode), degrees(Hue), percent(Chroma), percent(DynaLuminance),
    choice(CDAdditiveKey, s_popupCGCD), percent(CleanupAddKey, -200, 200), percent(DensityAddKey, -100, 300),
    percent(ClipAddKey, -100, 200), percent(GainAddKey, 0, 200), choice(CDLuminanceKey, s_popupCGCD),
    percent(CleanupLumKey, -200, 200), percent(DensityLumKey, -100, 300), percent(ClipLumKey, -100, 200),
    percent(GainLumKey, 0, 200), choice(CDChromaKey, s_popupCGCD), percent(CleanupChrKey, -200, 200),
    percent(DensityChrKey, -100, 300), percent(ClipChrKey, -100, 200), percent(GainChrKey, 0, 200),
    percent(KeyColorSelY, 0, 150), percent(SelChroma), onOff(SelDuoOn), onOff(PSSOn), percent(PSSPos, -100, 100),
    percent(PSSSize, -200, 0), event(PSSReset), choice(PresetPatternType, s_popupPatternSource),
    onOff(FlareSuppressionOn), percent(FlareSuppression), degrees(SecondaryHue), percent(SelectivityChromaSecondary),
    percent(ChromaSecondary), percent(LumSecondary), onOff(KeyMemoryOn), onOff(AutoAlign).by(autoAlign),
    onOff(CoringOn), percent(Coring), onOff(FringeOn), percent(Fringe), onOff(ChromakeyShadowOn),
    percent(ChromakeyShadowClip), percent(ChromakeyShadowGain), percent(ChromakeyShadowDensity),
    percent(PresetPatternSize), percent(PresetPatternBorderSoftSymmetry, -100, 100),
    choice(ColFillFloat, s_popupWashSource), percent(ColFillSoft), percent(ColFillPosition),
    percent(ColFillAngle, -100, 100), degrees(ColFill1Hue), percent(ColFill1Chroma), percent(ColFill1Lum),
    degrees(ColFill2Hue), percent(ColFill2Chroma), percent(ColFill2Lum),
    choice(ColorFillWashSource1, s_popupMatteSource), choice(ColorFillWashSource2, s_popupMatteSource),
    choice(ColBorderFloat, s_popupWashSource), percent(ColBorderSoft), percent(ColBorderPosition).between(0, 4095),
    percent(ColBorderlAngle, -100, 100), degrees(ColBorder1Hue), percent(ColBorder1Chroma), percent(ColBorder1Lum),
    degrees(ColBorder2Hue), percent(ColBorder2Chroma), percent(ColBorder2Lum),
    choice(ColorBorderWashSource1, s_popupMatteSource), choice(ColorBorderWashSource2, s_popupMatteSource),
    onOff(MaskOn), choice(MaskType, s_popupMaskSource), onOff(MaskInvert), onOff(MaskPreview),
    percent(MaskLeft, -100, 100), percent(MaskRight, -100, 100), percent(MaskTop, -100, 100),
    percent(MaskBottom, -100, 100), onOff(MaskBoxSoftOn), percent(MaskBoxSoft), percent(ForceMaskOpacity),
    onOff(InhibitMaskOn), choice(InhibitMaskType, s_popupMaskSource), onOff(InhibitMaskInvert), onOff(DpmOn),
    onOff(UseDpmSource), onOff(InhibitMaskSoftOn), onOff(ForceMaskSoftOn), percent(InhibitMaskSoft, 0, 150),
    percent(InhibitMaskOpacity), percent(ForceMaskSize, 0, 200), percent(InhibitMaskSize, 0, 200),
};

}  // namespace shown::keyer

namespace shown::wipe {

using enum CWipe::Kw;

// Sends one byte to a keyword of the same wipe that need not be the one its row stands for. This
// lets positionMode set two keywords from a single choice.
void sendTo(const CYMParameter& wipe, CWipe::Kw kw, bool isOn)
{
    const u8 data = isOn;
    wipe.Send(AC_SET_ABSOLUTE, kw, {&data, 1});
}

// Who lets a wipe be moved wants to do so next.
constexpr Handling positionOn{.set = [](const CYMParameter& value, int isOn) {
    // Switching the position off leaves the positioner where it is delegated; only switching on
    // moves it to this wipe.
    sendTo(value, PositionOn, isOn != 0);
    if (isOn)
        delegatePositioner({value.GetAddress().cd, value.GetAddress().co});
}};

// Joins two keywords into one choice: PositionOn tells off from the rest, and PositionCouple, the
// row's own keyword, tells Normal from Auto.
constexpr Handling positionMode{
    .get = [](const CYMParameter& value) {
        const bool isOn = value.GetObject()->value(PositionOn) != 0;
        // Off wins over whatever the coupling holds. When on, a stored coupling of 0 gives 1,
        // Normal, and any other gives 2, Auto.
        return isOn ? 1 + (value.GetStoredValue() != 0) : 0;
    },
    .set = [](const CYMParameter& value, int mode) {
        // A mode outside the list would otherwise switch the position on, because everything but 0
        // counts as on below.
        if (mode < 0 || mode > 2)
            return;
        sendTo(value, PositionOn, mode != 0);
        // Off ends here, so no coupling is sent and the positioner is not delegated.
        if (mode == 0)
            return;
        // The coupling goes out for Normal too, as 0; without that, a change from Auto to Normal
        // would not show.
        sendTo(value, PositionCouple, mode == 2);
        delegatePositioner({value.GetAddress().cd, value.GetAddress().co});
    },
};

// The names are read from the panel's state by number and not from the wipe, but a new name is
// sent to the wipe's address.
constexpr Handling userWipeName{
    .text = [](const CYMParameter& value) { return panelState().GetUserWipeName(value.GetParm().index); },
    .setText =
        [](const CYMParameter& value, const char* name) {
            // The braces make a vector that holds one byte, the number of the name; round brackets
            // would make one of that length. The name has to follow the number.
            std::vector data{static_cast<u8>(value.GetParm().index)};
            putText(data, name);
            value.Send(AC_SET_ABSOLUTE, UserWipeName, data);
        },
};

constexpr CYMPopupElement s_popupPosMode[]{is(0, "off"), is(1, "Normal"), is(2, "Auto"), {}};
// Off is 255, since 0 is already a real mode, Mix. The list for the rotation does the same.
constexpr CYMPopupElement s_popupMixType[]{is(255, "off"), is(0, "Mix"), is(1, "Nam+"), is(2, "Nam-"), {}};
constexpr CYMPopupElement s_popupRotateType[]{is(255, "off"), is(0, "Angle"), is(1, "Speed"), is(2, "Mag"), {}};
// The order is that of the menu and not of the numbers, which are what the choice stands for.
constexpr CYMPopupElement s_popupWaveform[]{is(3, "Square"), is(2, "Sawtooth"), is(0, "Sine"), is(1, "Triangle"), {}};

// PositionOn and PositionCouple both act on whether the position is on: the first as a plain
// switch, the second as a choice of three through positionMode. The 31 user wipe names have the
// indices 0 to 30, which go out as the first byte of the command.
constexpr Row rows[]{
    pattern(PatternNo), number(PatternNoUser), event(ResetModifiers), choice(RotationMode, s_popupRotateType),
    scaled(RotationCouple, -4, 4), degrees(RotationAngle), percent(RotationSpeed, -100, 100),
    onOff(PositionOn).by(positionOn), choice(PositionCouple, s_popupPosMode).by(positionMode),
    percent(PositionH, -100, 100), percent(PositionV, -100, 100), onOff(MultiOn), percent(OMulti), percent(HMulti),
    percent(VMulti), onOff(AspectOn), percent(Ratio, -100, 100), percent(ModulationFrequency),
    onOff(ModulationOn), onOff(ModulationLock), choice(ModulationShape, s_popupWaveform), percent(ModulationAmplitude),
    text(UserWipeName).of(31).by(userWipeName), percent(Combine, -100, 100), choice(CombineMode, s_popupMixType),
    onOff(ModulationOnV), onOff(ModulationLockV), percent(ModulationFrequencyV), percent(ModulationAmplitudeV),
    choice(ModulationShapeV, s_popupWaveform), onOff(SplitOn), percent(SplitOffset, -100, 100),
};

}  // namespace shown::wipe

namespace shown::settings {

using enum CMeMisc::Kw;

constexpr Handling flexiKey{.set = [](const CYMParameter& value, int state) {
    constexpr int KEYS = 8;  // of a cascade
    // The index counts through the keys of one cascade after the other: 19 is cascade 2, key 3.
    // The 32 elements of the row make four cascades.
    send(value, value.GetParm().index / KEYS, value.GetParm().index % KEYS, state);
}};

constexpr CYMPopupElement s_popupDefaultPreview[]{
    is(0, "Look Ahead Preview", "Look Ahead PVW"), is(1, "Perm Key Preview", "Perm Key PVW"), {},
};
constexpr CYMPopupElement s_popupOutputConfig[]{
    is(5, "Backgnd", "Bgnd"), is(6, "Clnfeed\nLayer 1", "Clnf Lay1"), is(7, "Clnfeed\nLayer 2", "Clnf Lay2"),
    is(8, "Clnfeed\nLayer 3", "Clnf Lay3"), is(9, "Clnfeed\nLayer 4", "Clnf Lay4"), {},
};
// None is 255, because 0 already means PP.
constexpr CYMPopupElement s_popupCoupleTo[]{
    is(255, "none"), is(0, "PP"), is(1, "ME1"), is(2, "ME2"), is(3, "ME3"), is(4, "MEh"), {},
};
constexpr CYMPopupElement s_popupFlexiKey[]{is(0, "Out"), is(1, "Follow"), is(2, "In"), {}};
constexpr CYMPopupElement s_popupPVWAssignment[]{
    is(0, "Program"), is(1, "Cleanfeed 1", "CF 1"), is(2, "Cleanfeed 2", "CF 2"), is(3, "Cleanfeed 3", "CF 3"), {},
};

// FlexiKeyAssignment has 32 elements, which flexiKey divides by 8 when it sends; changing one
// number means changing the other.
constexpr Row rows[]{
    choice(DefaultPreview, s_popupDefaultPreview), choice(MeCoupleTo, s_popupCoupleTo), number(MeCoupleSubstPgmPst),
    number(MeCoupleSubstKey), onOff(MeCoupleKeyEnable), onOff(MeCoupleTransEnable),
    choice(SetMeOutputConfig, s_popupOutputConfig).of(9),
    choice(FlexiKeyAssignment, s_popupFlexiKey).of(32).by(flexiKey), choice(PvwAssignment, s_popupPVWAssignment).of(2),
};

}  // namespace shown::settings

namespace shown::crossbar {

using enum CCrossbar::Kw;

// From a recall of the M/E's own memory, and of the master memory.
constexpr Handling hold{.set = [](const CYMParameter& value, int isHeld) {
    // Index 0 names the memory by the M/E's own class code, so the same row serves whichever M/E
    // the value belongs to. The other index names the master memory, which is the same for them
    // all.
    if (value.GetParm().index == 0)
        send(value, value.GetAddress().cd, CMemo::INSTANCE, isHeld);
    else
        send(value, CD_MASTER_MEMORY, 0, isHeld);
}};

// The two elements of each row are the two cases that hold tells apart by index.
constexpr Row rows[]{
    onOff(MemoPgmHold).of(2).by(hold), onOff(MemoPstHold).of(2).by(hold),
};

}  // namespace shown::crossbar
// clang-format on

constinit const Definitions s_transiParms = shown::transition::rows, s_keyParms = shown::keyer::rows,
                            s_wipeParms = shown::wipe::rows, s_meMiscParms = shown::settings::rows,
                            s_xbarParms = shown::crossbar::rows;
