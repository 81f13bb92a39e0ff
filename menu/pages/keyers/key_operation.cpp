// What of a key is needed during a programme, on one page.
#include "menu/controls/behaviours.h"
#include "menu/pages/keyers/keyers.h"
#include "menu/pages/pages.h"

namespace {

// A linear luminance key is one of the luminance keys.
constexpr Behaviour luminanceKeys{
    .show = [](Look& button, const Control&) { button.pressed = keyModeNow() & always(luminance | linear); }};

}  // namespace

// clang-format off
const Page CYMenuKey{
    .id = MID_KEY_MODE,
    .titleNow = nameOfKeyer,
    .layout = keyModeNow,
    .controls = {
        {frame({10, 10, 110, 354}, "Delegation"), {
            choice({10, 10}, "Key 1", 32).as(worksOnKeyer),
            choice({10, 90}, "Key 2", 33).as(worksOnKeyer),
            choice({10, 170}, "Key 3", 34).as(worksOnKeyer),
            choice({10, 250}, "Key 4", 35).as(worksOnKeyer),
        }},
        {frame({190, 10, 110, 434}, "Mode"), {
            choice({10, 10}, "Lum.", 0x20, key(CKey::KeyModeDisplay)).when(isStandard).as(luminanceKeys),
            choice({10, 90}, "Lum.\nLinear", 0x22, key(CKey::KeyModeDisplay)).when(isStandard),
            choice({10, 170}, "Additive\nKey", 0x30, key(CKey::KeyModeDisplay)).when(isStandard),
            choice({10, 10}, "Fixed\nLinear", 0x32, key(CKey::KeyModeDisplay)).when(isAmericanized),
            choice({10, 90}, "Adj\nLinear", 0x30, key(CKey::KeyModeDisplay)).when(isAmericanized),
            choice({10, 170}, "Luma\nKey", 0x20, key(CKey::KeyModeDisplay)).when(isAmericanized).as(luminanceKeys),
            choice({10, 250}, "Chroma\nKey", 0x10, key(CKey::KeyModeDisplay)).as(notOnMEh),
            choice({10, 330}, "Preset\nPattern", 0x60, key(CKey::KeyModeDisplay)).as(notOnMEh),
        }},
        toggle({380, 85}, "Matte\nFill", key(CKey::FillMatte)).as(notOnMEh),
        toggle({380, 165}, "Invert", key(CKey::KeyInvert)),
        toggle({380, 245}, "Border", key(CKey::BorderOn)),
        digipot(0, "Gain", key(CKey::GainLumKey)).on(luminance | linear),
        digipot(1, "Clip", key(CKey::ClipLumKey)).on(luminance | linear),
        digipot(0, "Clip Hi", key(CKey::DensityLumKey)).on(highAndLow(luminance | linear)),
        digipot(1, "Clip Low", key(CKey::CleanupLumKey)).on(highAndLow(luminance | linear)),
        digipot(0, "Gain", key(CKey::GainAddKey)).on(additive),
        digipot(1, "Clip", key(CKey::ClipAddKey)).on(additive),
        digipot(0, "Clip Hi", key(CKey::DensityAddKey)).on(highAndLow(additive)),
        digipot(1, "Clip Low", key(CKey::CleanupAddKey)).on(highAndLow(additive)),
        digipot(0, "Gain", key(CKey::GainChrKey)).on(chroma),
        digipot(1, "Clip", key(CKey::ClipChrKey)).on(chroma),
        digipot(0, "Clip Hi", key(CKey::DensityChrKey)).on(highAndLow(chroma)),
        digipot(1, "Clip Low", key(CKey::CleanupChrKey)).on(highAndLow(chroma)),
        digipot(2, "Opacity", key(CKey::KeyOpacity)).on(always(linearKeys | chroma)),
    },
};
