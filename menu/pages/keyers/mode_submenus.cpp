#include "com/model/wipe.h"
#include "menu/pages/keyers/keyers.h"
#include "menu/widgets/popup.h"

namespace {

constexpr Bounds BESIDE{410, 155, 230, 245}, LARGE{305, 40, 335, 360};

constexpr CYMPopupElement s_popupPatternDirection[]{{"Normal", "Normal", 0, 0}, {"Reverse", "Reverse", 0, 1}, {}};

}  // namespace

// clang-format off
const Page CYMSubmenuKeyModeClipGain{
    .place = BESIDE,
    .controls = {
        {frame({30, 7, 198, 156}, "").on(always(luminance | linear | additive | chroma)), {
            popup({10, 45}, "Select Adjust Mode", key(CKey::CDLuminanceKey)).on(always(luminance | linear)),
            digipot(1, "Gain", key(CKey::GainLumKey)).on(luminance | linear),
            digipot(2, "Clip", key(CKey::ClipLumKey)).on(luminance | linear),
            digipot(1, "Clip Hi", key(CKey::DensityLumKey)).on(highAndLow(luminance | linear)),
            digipot(2, "Clip Low", key(CKey::CleanupLumKey)).on(highAndLow(luminance | linear)),
            popup({10, 45}, "Select Adjust Mode", key(CKey::CDAdditiveKey)).on(always(additive)),
            digipot(1, "Gain", key(CKey::GainAddKey)).on(additive),
            digipot(2, "Clip", key(CKey::ClipAddKey)).on(additive),
            digipot(1, "Clip Hi", key(CKey::DensityAddKey)).on(highAndLow(additive)),
            digipot(2, "Clip Low", key(CKey::CleanupAddKey)).on(highAndLow(additive)),
            popup({10, 45}, "Select Adjust Mode", key(CKey::CDChromaKey)).on(always(chroma)),
            digipot(1, "Gain", key(CKey::GainChrKey)).on(chroma),
            digipot(2, "Clip", key(CKey::ClipChrKey)).on(chroma),
            digipot(1, "Clip Hi", key(CKey::DensityChrKey)).on(highAndLow(chroma)),
            digipot(2, "Clip Low", key(CKey::CleanupChrKey)).on(highAndLow(chroma)),
        }},
        {frame({30, 167, 198, 76}, "").on(always(linearKeys | chroma)), {digipot(3, "Opacity", key(CKey::KeyOpacity))}},
    },
};

const Page CYMSubmenuKeyModeSizePos{
    .place = BESIDE,
    .controls = {
        {frame({30, 7, 198, 156}, ""), {
            toggle({10, 3}, "Size\nPosition", key(CKey::PSSOn)),
            event({10, 83}, "Reset", key(CKey::PSSReset)),
            digipot(1, "Size", key(CKey::PSSSize)),
            digipot(2, "Position", key(CKey::PSSPos)),
        }},
    },
};

const Page CYMSubmenuKeyModePriSup{
    .place = BESIDE,
    .controls = {
        digipot(1, "Luma", key(CKey::DynaLuminance)),
        digipot(2, "Chroma", key(CKey::Chroma)),
        {frame({30, 167, 198, 76}, ""), {
            toggle({10, 3}, "Flare\nSuppr.", key(CKey::FlareSuppressionOn)),
            digipot(3, "Flare S.", key(CKey::FlareSuppression)),
        }},
    },
};

const Page CYMSubmenuKeyModePriHueSel{
    .place = BESIDE,
    .controls = {
        digipot(1, "Hue", key(CKey::Hue)),
        digipot(2, "Select.", key(CKey::SelChroma)),
    },
};

const Page CYMSubmenuKeyModeSecSup{
    .place = BESIDE,
    .controls = {
        {frame({30, 7, 198, 236}, ""), {
            toggle({10, 83}, "Sec\nSuppr.", key(CKey::SelDuoOn)),
            digipot(1, "Luma", key(CKey::LumSecondary)),
            digipot(2, "Chroma", key(CKey::ChromaSecondary)),
            digipot(3, "Angle", key(CKey::DynThreshold)),
        }},
    },
};

const Page CYMSubmenuKeyModeSecHueSel{
    .place = BESIDE,
    .controls = {
        {frame({30, 7, 198, 156}, ""), {
            toggle({10, 45}, "Sec\nSuppr.", key(CKey::SelDuoOn)),
            digipot(1, "Hue", key(CKey::SecondaryHue)),
            digipot(2, "Select.", key(CKey::SelectivityChromaSecondary)),
        }},
    },
};

const Page CYMSubmenuKeyModeShadow{
    .place = BESIDE,
    .controls = {
        {frame({30, 7, 198, 236}, ""), {
            toggle({10, 83}, "Shadow", key(CKey::ChromakeyShadowOn)),
            digipot(1, "Sh Gain", key(CKey::ChromakeyShadowGain)),
            digipot(2, "Sh Clip", key(CKey::ChromakeyShadowClip)),
            digipot(3, "Sh Opac", key(CKey::ChromakeyShadowDensity)),
        }},
    },
};

const Page CYMSubmenuKeyModeCorFri{
    .place = BESIDE,
    .controls = {
        {frame({30, 7, 198, 76}, ""), {
            toggle({10, 3}, "Coring", key(CKey::CoringOn)),
            digipot(1, "Coring", key(CKey::Coring)),
        }},
        {frame({30, 87, 198, 76}, ""), {
            toggle({10, 3}, "Fringe", key(CKey::FringeOn)),
            digipot(2, "Fr Level", key(CKey::Fringe)),
        }},
    },
};

const Page CYMSubmenuKeyModePPatSize{
    .place = LARGE,
    .controls = {
        toggle({30, 10}, "Position", {MOT_WIPE, CWipe::PositionOn, Parm::ofKeyer}).on(keyerWipe),
        toggle({30, 10}, "Position", {MOT_WIPE, CWipe::PositionOn, 16}).on(mainWipe1),
        toggle({30, 10}, "Position", {MOT_WIPE, CWipe::PositionOn, 17}).on(mainWipe2),
        toggle({30, 90}, "Key\nMemory", key(CKey::KeyMemoryOn)),
        {frame({20, 170, 110, 100}, "Patt Dir").on(wipePatterns), {
            popup({10, 4}, "Pattern Direction", key(CKey::KeyInvert)).of(s_popupPatternDirection),
        }},
        toggle({30, 185}, "Box\nInvert", key(CKey::KeyInvert)).on(box),
        toggle({30, 185}, "Utility B.\nInvert", key(CKey::KeyInvert)).on(utilityBus),
        toggle({30, 280}, "Matte\nFill", key(CKey::FillMatte)),
        digipot(2, "Size", key(CKey::PresetPatternSize)).on(wipePatterns),
        digipot(2, "Offset", key(CKey::PresetPatternSize)).on(utilityBus),
        digipot(3, "Opacity", key(CKey::KeyOpacity)),
    },
};

const Page CYMSubmenuKeyModePPatBorder{
    .place = LARGE,
    .controls = {
        {frame({135, 42, 198, 156}, ""), {
            toggle({10, 43}, "Border", key(CKey::BorderOn)),
            digipot(0, "Width", key(CKey::BorderWidth)),
            digipot(1, "Opacity", key(CKey::BorderOpacity)),
        }},
        {frame({135, 202, 198, 156}, ""), {
            toggle({10, 43}, "Softness", key(CKey::MaskBoxSoftOn)),
            digipot(2, "Softness", key(CKey::MaskBoxSoft)),
            digipot(3, "Symm.", key(CKey::PresetPatternBorderSoftSymmetry)),
        }},
    },
};

