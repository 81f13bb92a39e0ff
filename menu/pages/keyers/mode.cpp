#include "menu/pages/home/identifiers.h"
#include "menu/pages/pages.h"
#include "menu/controls/page.h"
#include "menu/params/worked_on.h"
#include "menu/widgets/popup.h"

namespace {

enum CKeyKeyword : u8 {
    KwKeyInvert = 12, KwKeyOpacity, KwFillMatte, KwKeyModeDisplay = 31, KwCDLuminanceKey = 41, KwCleanupLumKey,
    KwDensityLumKey, KwClipLumKey, KwGainLumKey, KwPSSOn = 64, KwPSSPos, KwPSSSize, KwPSSReset = 68,
    KwMaskLeft = 135, KwMaskRight, KwMaskTop, KwMaskBottom
};

constexpr CYMPopupElement s_popupKeyers[]{
    {"Key 1", "Key 1", 0, 32}, {"Key 2", "Key 2", 0, 33}, {"Key 3", "Key 3", 0, 34}, {"Key 4", "Key 4", 0, 35}, {},
};

enum EKeyModeGroup { clipAndGain = 1, clipHighAndLow = 2, luminance = clipAndGain | clipHighAndLow, box = 16 };

int keyModeGroup()
{
    if (CYMParameter({MOT_KEY, KwKeyModeDisplay}).GetIntValue() == 0x60)
        return box;
    return CYMParameter({MOT_KEY, KwCDLuminanceKey}).GetBoolValue() ? clipHighAndLow : clipAndGain;
}
std::string keyName() { return "Key " + std::to_string(workedOn(Last::KEY) - 31); }

constexpr Behaviour CYMDelegationPopup{
    .show = [](Look& popup, const Control&) { popup.text = keyName(); },
    .choose = [](const Control&, double key) { workOnKeyer(static_cast<u8>(key)); },
};
constexpr Behaviour notOnMEh{.show = [](Look& look, const Control&) { look.disabled = workedOn(Last::ME) == 4; }};

// clang-format off
constexpr Page CYMenuEditKeyBase{
    .titleNow = [] { return std::array<const char*, 5>{"PP", "ME1", "ME2", "ME3", "MEh"}[workedOn(Last::ME)] + (" " + keyName()) + " - "; },
    .controls = {
        {frame({10, 8, 110, 100}, "Delegation"), {popup({10, 4}, "Delegation").of(s_popupKeyers).as(CYMDelegationPopup)}},
        tab({10, 400}, "Mode", MID_KEY_MODE),
        tab({280, 400}, "Mattes", MID_KEY_MATTES),
    },
};

constexpr Page CYMSubmenuKeyModeClipGain{
    .place = {410, 155, 230, 245},
    .controls = {
        {frame({30, 7, 198, 156}, ""), {
            popup({10, 45}, "Select Adjust Mode", {MOT_KEY, KwCDLuminanceKey}),
            digipot(1, "Gain", {MOT_KEY, KwGainLumKey}).on(clipAndGain),
            digipot(2, "Clip", {MOT_KEY, KwClipLumKey}).on(clipAndGain),
            digipot(1, "Clip Hi", {MOT_KEY, KwDensityLumKey}).on(clipHighAndLow),
            digipot(2, "Clip Low", {MOT_KEY, KwCleanupLumKey}).on(clipHighAndLow),
        }},
        digipot(3, "Opacity", {MOT_KEY, KwKeyOpacity}),
    },
};

constexpr Page CYMSubmenuKeyModeSizePos{
    .place = {410, 155, 230, 245},
    .controls = {
        {frame({30, 7, 198, 156}, ""), {
            toggle({10, 3}, "Size\nPosition", {MOT_KEY, KwPSSOn}),
            event({10, 83}, "Reset", {MOT_KEY, KwPSSReset}),
            digipot(1, "Size", {MOT_KEY, KwPSSSize}),
            digipot(2, "Position", {MOT_KEY, KwPSSPos}),
        }},
    },
};

}  // namespace

const Page CYMenuEditKeyMode{
    .id = MID_KEY_MODE,
    .base = &CYMenuEditKeyBase,
    .titleNow = [] { return std::string(keyModeGroup() == box ? "Mode - Preset Pattern" : "Mode - Luminance Key"); },
    .layout = keyModeGroup,
    .controls = {
        {frame({130, 8, 110, 100}, "Mode"), {popup({10, 4}, "Key Mode", {MOT_KEY, KwKeyModeDisplay})}},
        toggle({310, 75}, "Invert", {MOT_KEY, KwKeyInvert}).on(luminance),
        toggle({310, 155}, "Matte\nFill", {MOT_KEY, KwFillMatte}).on(luminance),
        {frame({10, 140, 291, 140}, "").on(luminance), {
            {group({67, 40}, 0).opens(CYMSubmenuKeyModeClipGain), {
                line({5, 43, 60}, "Gain", {MOT_KEY, KwGainLumKey}).on(clipAndGain),
                line({5, 61, 60}, "Clip", {MOT_KEY, KwClipLumKey}).on(clipAndGain),
                line({5, 43, 60}, "Clip Hi", {MOT_KEY, KwDensityLumKey}).on(clipHighAndLow),
                line({5, 61, 60}, "Clip Low", {MOT_KEY, KwCleanupLumKey}).on(clipHighAndLow),
                line({5, 79, 60}, "Opacity", {MOT_KEY, KwKeyOpacity}),
            }},
            {group({215, 49}, 1).opens(CYMSubmenuKeyModeSizePos).as(notOnMEh), {
                line({150, 52, 60}, "Size", {MOT_KEY, KwPSSSize}, {MOT_KEY, KwPSSOn}),
                line({150, 70, 60}, "Position", {MOT_KEY, KwPSSPos}, {MOT_KEY, KwPSSOn}),
            }},
        }},
        {frame({133, 130, 168, 100}, "").on(box), {
            {group({67, 10}, 10), {
                line({5, 13, 60}, "Top", {MOT_KEY, KwMaskTop}),
                line({5, 31, 60}, "Left", {MOT_KEY, KwMaskLeft}),
                line({5, 49, 60}, "Right", {MOT_KEY, KwMaskRight}),
                line({5, 67, 60}, "Bottom", {MOT_KEY, KwMaskBottom}),
            }},
        }},
    },
};
