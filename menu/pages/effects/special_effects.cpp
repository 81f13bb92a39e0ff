// Shadow, glow, blur and mirrors: what a channel does to its picture besides moving it.
#include "com/core/shared_numbers.h"
#include "menu/controls/behaviours.h"
#include "menu/pages/config/config.h"
#include "menu/pages/effects/effects.h"
#include "menu/pages/pages.h"

using enum CTECommonVidObj::Kw;

namespace {

// Four pages edit a channel's drop shadow, defocus, glow and splits, each a table of controls
// bound to the channel's parameters on top of CYMenuEditTEBase. Where a page changes its looks, a
// layout function returns one bit, and a control marked with on() belongs to the layouts whose
// bits it names. The drop shadow page serves two dialogs: toOpen notes in s_showsCrop which one
// was asked for, and shadowNow() and the half buttons read it afterwards. Each page also has a
// PATH frame, which is given one of the name arrays here.
constexpr char s_shadow[] = "Shadow", s_defocus[] = "Defocus", s_glow[] = "Glow", s_splits[] = "Splits/Mirrors";

// --- drop shadow: two halves of one page ---

enum { shadow = 1, shadowWithSoftness = 2, crop = 4 };
// shadowPosition() relies on the order: numbers up to SHADOW_OPACITY belong to the shadow and its
// colour, and those after it give the positioner nothing to move. A new group has to go on the
// proper side of SHADOW_OPACITY.
enum Group { SHADOW_PLACE, SHADOW_COLOUR, SHADOW_OPACITY, CROP_SOFTNESS, SHADOW_CROP, SHADOW_CURVE };
// Set in toOpen from the id under which the page is opened; the layout and both half buttons
// depend on it.
bool s_showsCrop = false;
// Crop comes before the mainframe test, since the crop half is the same on both kinds. Otherwise
// an HD mainframe gets the layout with a group for Opacity and Softness, and the others the one
// where Opacity is the fourth line of the place group.
int shadowNow() { return s_showsCrop ? crop : isHDMainframe() ? shadowWithSoftness : shadow; }
// A button for one half. Its press doesn't touch s_showsCrop: it opens the page by the id of its
// half, and toOpen turns that id into the flag, so opening by id from elsewhere ends in the same
// state.
template <bool isCrop>
constexpr Behaviour half{
    .show = [](Look& look, const Control&) { look.pressed = s_showsCrop == isCrop; },
    .press = [](const Control&) { openPage(isCrop ? MID_DPM_SHADOW_CROP : MID_DPM_DROP_SHADOW_PAGE); },
};

// The positioner moves the shadow or its colour, whichever is on the knobs.
TDelegation shadowPosition()
{
    constexpr u8 OFFSET = 19, COLOUR_VALUES = 20;
    // The crop groups and the curve give an empty delegation. SHADOW_OPACITY goes with the offset
    // because opacity is the fourth value of that same parameter; a number below zero ends up
    // there too.
    const int open = openGroup(CYMenuEditTEDropShadow);
    const u8 me = workedOn(Last::ME), channel = workedOn(Last::TRANSFORM_CHANNEL);
    return open > SHADOW_OPACITY   ? TDelegation{}
           : open == SHADOW_COLOUR ? TDelegation{me, channel, ShadowHueSatBrightSoftness}.withOption(COLOUR_VALUES)
                                   : TDelegation{me, channel, ShadowOffsetXOffsetYScaleOpac}.withOption(OFFSET);
}

// --- defocus: with another matte where there is no picture ---

enum { plain = 1, withMatte = 2 };
// Mode values up to 1 count as plain; from 2 on, the matte's frame and the working NAM Ratio line
// come up. The layout follows the mode parameter itself, so there is no state to keep in step.
int defocusNow() { return CYMParameter(channel(DefocusMode)).GetIntValue() > 1 ? withMatte : plain; }

}  // namespace

// clang-format off
const Page CYMenuEditTEDropShadow{
    .id = MID_DPM_DROP_SHADOW,
    .base = &CYMenuEditTEBase,
    .titleNow = [] { return titleOfChannel("SpecFX - Drop Shad", "SpecFX - Drop Shadow"); },
    .layout = shadowNow,
    .leadsPositioner = true,
    .positions = {shadowPosition},
    .toOpen =
        [](int id, int group) {
            // Any id but MID_DPM_SHADOW_CROP means the shadow half. The group asked for passes
            // through unchanged.
            s_showsCrop = id == MID_DPM_SHADOW_CROP;
            return group;
        },
    .controls = {
        {frame({10, 126, 270, 240}, "").on(shadow | shadowWithSoftness), {
            toggle({170, 90}, "Drop\nShadow\nOn", channel(ShadowOn)),
            label({5, 3, 145}, "Shadow"),
            label({5, 143, 145}, "Shadow Color"),
            {group({80, 25}, SHADOW_PLACE).on(shadow), {
                line({5, 28, 70}, "X Offset", channel(ShadowOffsetXOffsetYScaleOpac, 1)),
                line({5, 46, 70}, "Y Offset", channel(ShadowOffsetXOffsetYScaleOpac, 2)),
                line({5, 64, 70}, "Size", channel(ShadowOffsetXOffsetYScaleOpac, 3)),
                line({5, 82, 70}, "Opacity", channel(ShadowOffsetXOffsetYScaleOpac, 4)),
            }},
            {group({80, 25}, SHADOW_PLACE).on(shadowWithSoftness), {
                line({5, 28, 70}, "X Offset", channel(ShadowOffsetXOffsetYScaleOpac, 1)),
                line({5, 46, 70}, "Y Offset", channel(ShadowOffsetXOffsetYScaleOpac, 2)),
                line({5, 64, 70}, "Size", channel(ShadowOffsetXOffsetYScaleOpac, 3)),
            }},
            {group({80, 90}, SHADOW_OPACITY).on(shadowWithSoftness), {
                line({5, 93, 70}, "Opacity", channel(ShadowOffsetXOffsetYScaleOpac, 4)),
                line({5, 113, 70}, "Softness", channel(ShadowHueSatBrightSoftness, 4)),
            }},
            {group({80, 165}, SHADOW_COLOUR), {
                line({5, 168, 70}, "Hue", channel(ShadowHueSatBrightSoftness, 1)),
                line({5, 186, 70}, "Sat", channel(ShadowHueSatBrightSoftness, 2)),
                line({5, 204, 70}, "Bright", channel(ShadowHueSatBrightSoftness, 3)),
            }},
        }},
        {frame({10, 126, 270, 240}, "").on(crop), {
            {frame({160, 15, 110, 210}, ""), {
                choice({10, 40}, "Use Img\nCrop", 1, channel(ShadowCropState)),
                choice({10, 120}, "Use Shd\nCrop", 2, channel(ShadowCropState)),
            }},
            label({5, 3, 145}, "Crop Softness"),
            label({5, 123, 145}, "Shadow Crop"),
            {group({80, 25}, CROP_SOFTNESS), {
                line({5, 28, 70}, "Top", channel(ShadowCropSoftRightLeftTopBottom, 3)),
                line({5, 46, 70}, "Left", channel(ShadowCropSoftRightLeftTopBottom, 2)),
                line({5, 64, 70}, "Right", channel(ShadowCropSoftRightLeftTopBottom, 1)),
                line({5, 82, 70}, "Bottom", channel(ShadowCropSoftRightLeftTopBottom, 4)),
            }},
            {group({80, 145}, SHADOW_CROP), {
                line({5, 148, 70}, "Top", channel(ShadowCropRightLeftTopBottom, 3)),
                line({5, 166, 70}, "Left", channel(ShadowCropRightLeftTopBottom, 2)),
                line({5, 184, 70}, "Right", channel(ShadowCropRightLeftTopBottom, 1)),
                line({5, 202, 70}, "Bottom", channel(ShadowCropRightLeftTopBottom, 4)),
            }},
        }},
        {frame(PATH_FRAME, ""), PATH<s_shadow, ShadowPath, SHADOW_CURVE>},
        choice({458, 408}, "Drop\nShadow", 0).as(half<false>),
        choice({548, 408}, "Shadow\nCrop", 1).as(half<true>),
    },
};

// NAM Ratio has two lines in the same spot, one for each layout: with the matte it edits the third
// defocus value, while in the plain layout it is bound to no parameter. The groups in the frames
// take 0 and 1, so the path gets 2; groups that show together need different numbers.
const Page CYMenuEditTEFXDefocus{
    .id = MID_DPM_DEFOCUS,
    .base = &CYMenuEditTEBase,
    .titleNow = [] { return titleOfChannel("SpecFX - Defocus", "SpecFX - Defocus"); },
    .layout = defocusNow,
    .controls = {
        {frame({210, 8, 110, 100}, "Defocus Mode"), {
            popup({10, 4}, "Defocus Mode", channel(DefocusMode)),
        }},
        {frame({10, 120, 170, 100}, "Defocus"), {
            {group({90, 5}, 0), {
                line({5, 8, 80}, "Defocus", channel(DefocusVideoAmountAspectNAMRatio, 1)),
                line({5, 26, 80}, "Aspect", channel(DefocusVideoAmountAspectNAMRatio, 2)),
                line({5, 44, 80}, "NAM Ratio", channel(DefocusVideoAmountAspectNAMRatio, 3)).on(withMatte).small(),
                line({5, 44, 80}, "NAM Ratio", {}).turnedBy(-1).on(plain),
            }},
        }},
        {frame({10, 230, 260, 100}, "NAM Matte").on(withMatte), {
            toggle({160, 2}, "NAM Mat\nEnable", channel(DefocusNAMMatteEnable)),
            {group({80, 5}, 1), COLOUR<DefocusNAMMatteHueSatBright, 70>},
        }},
        {frame(PATH_FRAME, ""), PATH<s_defocus, DefocusPath, 2>},
    },
};

// Softness is the fourth value of ShadowHueSatBrightSoftness, which the drop shadow page edits too
// on an HD mainframe: changing it for the glow changes it for the shadow of the same channel.
// There is no layout function here, so no control comes or goes with the Glow Mode.
const Page CYMenuEditTEFXGlow{
    .id = MID_DPM_GLOW,
    .base = &CYMenuEditTEBase,
    .titleNow = [] { return titleOfChannel("SpecFX - Glow", "SpecFX - Glow"); },
    .controls = {
        {frame({210, 8, 110, 100}, "Glow Mode"), {
            popup({10, 4}, "Glow Mode", channel(GlowMode)),
        }},
        {frame({10, 120, 160, 120}, "Glow"), {
            {group({80, 5}, 0), {
                line({5, 8, 70}, "Width", channel(GlowWidthAspectOpac, 1)),
                line({5, 26, 70}, "Aspect", channel(GlowWidthAspectOpac, 2)),
                line({5, 44, 70}, "Opacity", channel(GlowWidthAspectOpac, 3)),
                line({5, 62, 70}, "Softness", channel(ShadowHueSatBrightSoftness, 4)),
            }},
        }},
        {frame({10, 250, 160, 100}, "Glow Matte"), {
            {group({80, 5}, 1), COLOUR<GlowHueSatBright, 70>},
        }},
        {frame(PATH_FRAME, ""), PATH<s_glow, GlowPath, 2>},
    },
};

// The lines don't stand in the order of their values. The sides are kept as right, left, top,
// bottom, so Top is value 3 and Right value 1; the separation has All as value 1, before H and V.
// A line that is moved on the page must keep its index.
const Page CYMenuEditTEFXSplits{
    .id = MID_DPM_SPLITS_MIRRORS,
    .base = &CYMenuEditTEBase,
    .titleNow = [] { return titleOfChannel("SpecFX - Splt/Mirr", "SpecFX - Splits/Mirrors"); },
    .controls = {
        {frame({10, 126, 160, 145}, "Splits"), {
            {group({80, 5}, 0), {
                line({5, 8, 70}, "H Center", channel(SplitsAxisHorVert, 1)),
                line({5, 26, 70}, "V Center", channel(SplitsAxisHorVert, 2)),
            }},
            {group({80, 53}, 1), {
                line({5, 56, 70}, "H Sep", channel(SplitsSepAllHorVert, 2)),
                line({5, 74, 70}, "V Sep", channel(SplitsSepAllHorVert, 3)),
                line({5, 92, 70}, "All", channel(SplitsSepAllHorVert, 1)),
            }},
        }},
        {frame({10, 279, 160, 115}, "Sep. Sides"), {
            {group({80, 5}, 2), {
                line({5, 8, 70}, "Top", channel(SplitsSepRightLeftTopBottom, 3)),
                line({5, 26, 70}, "Left", channel(SplitsSepRightLeftTopBottom, 2)),
                line({5, 44, 70}, "Right", channel(SplitsSepRightLeftTopBottom, 1)),
                line({5, 62, 70}, "Bottom", channel(SplitsSepRightLeftTopBottom, 4)),
            }},
        }},
        {frame({180, 126, 210, 268}, "Split Modifiers"), {
            toggle({55, 10}, "Double\nImage", channel(SplitsDoubleImage)),
            toggle({10, 90}, "Mirror\nTop", channel(SplitsMirrorTop)),
            toggle({110, 90}, "Mirror\nRight", channel(SplitsMirrorRight)),
            toggle({10, 170}, "Mirror\nLeft", channel(SplitsMirrorLeft)),
            toggle({110, 170}, "Mirror\nBottom", channel(SplitsMirrorBottom)),
        }},
        toggle({235, 45}, "Splits\nOn", channel(SplitsMode)),
        {frame(PATH_FRAME, ""), PATH<s_splits, SplitsMirrorPath, 3>},
    },
};
