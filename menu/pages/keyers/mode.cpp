#include "com/model/wipe.h"
#include "com/system/system.h"
#include "menu/controls/behaviours.h"
#include "menu/pages/keyers/keyers.h"
#include "menu/pages/pages.h"
#include "menu/params/choices.h"

namespace {

TDelegation patternPosition()
{
    const int mode = keyModeNow();
    if (mode & box)
        return {workedOn(Last::ME), workedOn(Last::KEY), CKey::MaskPosH};
    if (mode & wipePatterns)
        return {workedOn(Last::ME), wipeOf(CYMParameter(key(CKey::PresetPatternType)).GetIntValue()), CWipe::PositionH};
    return {};
}

std::string titleNow()
{
    const int mode = keyModeNow();
    if (mode & unnamed)
        return "Mode";
    const char* const name = mode & always(luminance)  ? "Luminance Key"
                             : mode & always(linear)   ? "Linear Key"
                             : mode & always(chroma)   ? "Chroma Key"
                             : mode & patterns         ? "Preset Pattern"
                             : isStandard()            ? "Additive Key"
                             : mode & always(additive) ? "Adj. Linear Key"
                                                       : "Fixed Linear Key";
    return std::string("Mode - ") + name;
}

// --- behaviours ---

constexpr Behaviour onlyWholeMEs{.show = [](Look& popup, const Control&) {
    if (isOnMEh())
        popup.withheld = {0x10, 0x60};  // chroma keys and patterns
}};
constexpr Behaviour fittedBuses{.show = [](Look& popup, const Control&) {
    constexpr int UTILITY_BUS_2 = 6;
    if (!CSystem::GetInstance()->GetSysOptionSpecBus(1))
        popup.withheld = {UTILITY_BUS_2};
}};

}  // namespace

// clang-format off
constexpr CYMPopupElement s_popupKeyModesAMM[]{
    is(50, "Fixed\nLinear", "FixLin"), is(48, "Adj\nLinear", "AdLin"), is(32, "Luma\nKey", "Luma"),
    is(16, "Chroma\nKey", "Chroma", 1), is(96, "Preset\nPattern", "Pst Patt", 1), {},
};

const Page CYMenuEditKeyMode{
    .id = MID_KEY_MODE,
    .base = &CYMenuEditKeyBase,
    .titleNow = titleNow,
    .layout = keyModeNow,
    .positions = {patternPosition},
    .controls = {
        {frame({130, 8, 110, 100}, "Mode"), {
            popup({10, 4}, "Key Mode", key(CKey::KeyModeDisplay)).as(onlyWholeMEs).when(isStandard),
            popup({10, 4}, "Key Mode", key(CKey::KeyModeDisplay)).of(s_popupKeyModesAMM).as(onlyWholeMEs).when(isAmericanized),
        }},
        toggle({310, 75}, "Invert", key(CKey::KeyInvert)).on(always(linearKeys | chroma) | unnamed),
        toggle({310, 155}, "Matte\nFill", key(CKey::FillMatte)).on(always(linearKeys | chroma) | unnamed),
        toggle({310, 235}, "FGD\nFade", key(CKey::ForegroundFade)).on(always(chroma)).when(isStandard),
        toggle({310, 235}, "Reshape", key(CKey::ForegroundFade)).on(always(additive | fixedLinear | chroma)).when(isAmericanized),
        toggle({530, 75}, "Key\nMemory", key(CKey::KeyMemoryOn)).on(always(linearKeys | chroma) | unnamed),

        // --- luminance and linear keys ---
        {frame({10, 140, 291, 140}, "").on(always(linearKeys) | unnamed), {
            {group({67, 40}, 0).opens(CYMSubmenuKeyModeClipGain), {
                line({5, 43, 60}, "Gain", key(CKey::GainLumKey)).on(luminance | linear),
                line({5, 61, 60}, "Clip", key(CKey::ClipLumKey)).on(luminance | linear),
                line({5, 43, 60}, "Clip Hi", key(CKey::DensityLumKey)).on(highAndLow(luminance | linear) | unnamed),
                line({5, 61, 60}, "Clip Low", key(CKey::CleanupLumKey)).on(highAndLow(luminance | linear) | unnamed),
                line({5, 43, 60}, "Gain", key(CKey::GainAddKey)).on(additive),
                line({5, 61, 60}, "Clip", key(CKey::ClipAddKey)).on(additive),
                line({5, 43, 60}, "Clip Hi", key(CKey::DensityAddKey)).on(highAndLow(additive)),
                line({5, 61, 60}, "Clip Low", key(CKey::CleanupAddKey)).on(highAndLow(additive)),
                line({5, 43, 60}, "Gain", {}).on(fixedLinear),
                line({5, 61, 60}, "Clip", {}).on(fixedLinear),
                line({5, 43, 60}, "Clip Hi", {}).on(highAndLow(fixedLinear)),
                line({5, 61, 60}, "Clip Low", {}).on(highAndLow(fixedLinear)),
                line({5, 79, 60}, "Opacity", key(CKey::KeyOpacity)),
            }},
            {group({215, 49}, 1).opens(CYMSubmenuKeyModeSizePos).as(notOnMEh), {
                line({150, 52, 60}, "Size", key(CKey::PSSSize), key(CKey::PSSOn)),
                line({150, 70, 60}, "Position", key(CKey::PSSPos), key(CKey::PSSOn)),
            }},
        }},

        // --- chroma key ---
        {frame({410, 50, 110, 100}, "Output").on(always(chroma)), {popup({10, 4}, "Select Output", key(CKey::KeyColor3D))}},
        {frame({10, 111, 143, 142}, "Prim Suppress").on(always(chroma)), {
            {group({67, 4}, 2).opens(CYMSubmenuKeyModePriSup), {
                line({5, 7, 60}, "Luma", key(CKey::DynaLuminance)),
                line({5, 25, 60}, "Chroma", key(CKey::Chroma)),
                line({5, 43, 60}, "Flare S.", key(CKey::FlareSuppression), key(CKey::FlareSuppressionOn)),
            }},
            {group({67, 70}, 3).opens(CYMSubmenuKeyModePriHueSel), {
                line({5, 73, 60}, "Hue", key(CKey::Hue)),
                line({5, 91, 60}, "Select.", key(CKey::SelChroma)),
            }},
        }},
        {frame({158, 111, 143, 142}, "Key Control").on(always(chroma)), {
            {group({67, 4}, 0).opens(CYMSubmenuKeyModeClipGain), {
                line({5, 7, 60}, "Gain", key(CKey::GainChrKey)).on(chroma),
                line({5, 25, 60}, "Clip", key(CKey::ClipChrKey)).on(chroma),
                line({5, 7, 60}, "Clip Hi", key(CKey::DensityChrKey)).on(highAndLow(chroma)),
                line({5, 25, 60}, "Clip Low", key(CKey::CleanupChrKey)).on(highAndLow(chroma)),
                line({5, 43, 60}, "Opacity", key(CKey::KeyOpacity)),
            }},
            {group({67, 70}, 1).opens(CYMSubmenuKeyModeSizePos).as(notOnMEh), {
                line({5, 73, 60}, "Size", key(CKey::PSSSize), key(CKey::PSSOn)),
                line({5, 91, 60}, "Position", key(CKey::PSSPos), key(CKey::PSSOn)),
            }},
        }},
        {frame({10, 256, 143, 142}, "Sec Suppress").on(always(chroma)), {
            {group({67, 4}, 4).opens(CYMSubmenuKeyModeSecSup), {
                line({5, 7, 60}, "Luma", key(CKey::LumSecondary), key(CKey::SelDuoOn)),
                line({5, 25, 60}, "Chroma", key(CKey::ChromaSecondary), key(CKey::SelDuoOn)),
                line({5, 43, 60}, "Angle", key(CKey::DynThreshold), key(CKey::SelDuoOn)),
            }},
            {group({67, 70}, 5).opens(CYMSubmenuKeyModeSecHueSel), {
                line({5, 73, 60}, "Hue", key(CKey::SecondaryHue), key(CKey::SelDuoOn)),
                line({5, 91, 60}, "Select.", key(CKey::SelectivityChromaSecondary), key(CKey::SelDuoOn)),
            }},
        }},
        {frame({158, 256, 143, 142}, "Other").on(always(chroma)), {
            {group({67, 4}, 6).opens(CYMSubmenuKeyModeShadow), {
                line({5, 7, 60}, "Sh Gain", key(CKey::ChromakeyShadowGain), key(CKey::ChromakeyShadowOn)),
                line({5, 25, 60}, "Sh Clip", key(CKey::ChromakeyShadowClip), key(CKey::ChromakeyShadowOn)),
                line({5, 43, 60}, "Sh Opac", key(CKey::ChromakeyShadowDensity), key(CKey::ChromakeyShadowOn)),
            }},
            {group({67, 70}, 7).opens(CYMSubmenuKeyModeCorFri), {
                line({5, 73, 60}, "Coring", key(CKey::Coring), key(CKey::CoringOn)),
                line({5, 91, 60}, "Fringe", key(CKey::Fringe), key(CKey::FringeOn)),
            }},
        }},

        // --- preset pattern ---
        {frame({10, 130, 110, 100}, "Patt Src").on(patterns), {popup({10, 4}, "Pattern Source", key(CKey::PresetPatternType)).as(fittedBuses)}},
        {frame({133, 130, 110, 100}, "Patt. Sel/Adj").on(wipePatterns), {
            tab({20, 4, 70}, "", WIPE_PAGE, key(CKey::PresetPatternType)).as(opensWipe),
        }},
        {frame({10, 250, 291, 100}, "").on(patterns), {
            {group({67, 10}, 8).opens(CYMSubmenuKeyModePPatSize).on(utilityBus | wipePatterns), {
                line({5, 13, 60}, "Invert", key(CKey::KeyInvert)),
                line({5, 31, 60}, "Matte", key(CKey::FillMatte)),
                line({5, 49, 60}, "Opacity", key(CKey::KeyOpacity)),
                line({5, 67, 60}, "Size", key(CKey::PresetPatternSize)).on(wipePatterns),
                line({5, 67, 60}, "Offset", key(CKey::PresetPatternSize)).on(utilityBus),
            }},
            // Of a box, the border opens first.
            {group({215, 10}, 9).opens(CYMSubmenuKeyModePPatBorder), {
                line({150, 13, 60}, "B-Width", key(CKey::BorderWidth), key(CKey::BorderOn)),
                line({150, 31, 60}, "B-Opac", key(CKey::BorderOpacity), key(CKey::BorderOn)),
                line({150, 49, 60}, "Soft", key(CKey::MaskBoxSoft), key(CKey::MaskBoxSoftOn)),
                line({150, 67, 60}, "Symm", key(CKey::PresetPatternBorderSoftSymmetry), key(CKey::MaskBoxSoftOn)),
            }},
            {group({67, 19}, 8).opens(CYMSubmenuKeyModePPatSize).on(box), {
                line({5, 22, 60}, "Invert", key(CKey::KeyInvert)),
                line({5, 40, 60}, "Matte", key(CKey::FillMatte)),
                line({5, 58, 60}, "Opacity", key(CKey::KeyOpacity)),
            }},
        }},
        {frame({133, 130, 168, 100}, "").on(box), {
            {group({67, 10}, 10), {
                line({5, 13, 60}, "Top", key(CKey::MaskTop)),
                line({5, 31, 60}, "Left", key(CKey::MaskLeft)),
                line({5, 49, 60}, "Right", key(CKey::MaskRight)),
                line({5, 67, 60}, "Bottom", key(CKey::MaskBottom)),
            }},
        }},
    },
};
