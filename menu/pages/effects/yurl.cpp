// The picture as a bent sheet: it turns like a page, waves, or is cut into slits.
#include "com/core/shared_numbers.h"
#include "com/system/system.h"
#include "menu/pages/effects/effects.h"
#include "menu/pages/pages.h"
#include "menu/params/choices.h"

using enum CTECommonVidObj::Kw;

namespace {

constexpr char s_yurl[] = "Yurl";

enum {
    pageTurn = 1,
    centre = 2,
    horizontal = 4,
    vertical = 8,
    slits = 0x20,
    ripple = 0x40,
    ripplePosition = 0x80,
    sphere = 0x100,
    off = 0x200,
    modulation = horizontal | vertical,
    everyMode = pageTurn | modulation | slits | ripple | ripplePosition | sphere,
};

int valueOf(CTECommonVidObj::Kw kw) { return CYMParameter(channel(kw)).GetIntValue(); }

// A modulated picture waves in two directions. The page shows the one whose values are on the knobs; those of no
// direction leave it as it is. The centre counts only where positions are modulated.
int modulationNow(int open)
{
    constexpr int OF_POSITION = 1;
    static bool isVertical = false;
    if (open >= 4 && open <= 9)
        isVertical = open >= 7;
    const int mode = valueOf(isVertical ? ModVertMode : ModHorMode);
    return (isVertical ? vertical : horizontal) | (mode == OF_POSITION ? centre : 0);
}

int modeNow()
{
    enum Mode { OFF, PAGE_TURN, PAGE_ROLL, MODULATION, SLITS, RIPPLE, SPHERE };
    constexpr int POSITION_GROUP = 16;
    const int open = openGroup(CYMenuEditTEFXYurl);
    switch (valueOf(WarpMode)) {
    case PAGE_TURN:
    case PAGE_ROLL:
        return pageTurn;
    case MODULATION:
        return modulationNow(open);
    case SLITS:
        return slits;
    case RIPPLE:
        return open == POSITION_GROUP ? ripplePosition : ripple;
    case SPHERE:
        return sphere;
    default:
        return off;
    }
}

// Its short names are those of patterns that only rise.
constexpr Behaviour patternOfRipple{.show = [](Look& look, const Control& control) {
    if (!CYMParameter(channel(RipplePatternPlusOnly)).GetBoolValue())
        look.text = CYMParameter(control.parm).GetTextValue();
}};

bool isSD() { return CSystem::GetInstance()->IsNorvexMF_SD(); }
bool isNotSD() { return !isSD(); }

}  // namespace

// clang-format off
constexpr CYMPopupElement s_popupWarpModeYVQ[]{
    is(1, "Page\nTurn"), is(2, "Page\nRoll"), is(3, "Pos/Size\nModul."), is(4, "Slits"), is(0, "Off", nullptr, 1),
    {},
};

const Page CYMenuEditTEFXYurl{
    .id = MID_DPM_YURL,
    .base = &CYMenuEditTEBase,
    .titleNow = [] { return titleOfChannel("SpecFX - Yurl", "SpecFX - Yurl"); },
    .layout = modeNow,
    .controls = {
        {frame({210, 8, 110, 100}, "Yurl Mode"), {
            popup({10, 4}, "Yurl Mode", channel(WarpMode)).when(isNotSD),
            popup({10, 4}, "Yurl Mode", channel(WarpMode)).of(s_popupWarpModeYVQ).when(isSD),
        }},
        {frame({10, 120, 140, 97}, "Page Fold").on(pageTurn), {
            {group({60, 5}, 0), {
                line({5, 8, 50}, "Radius", channel(PageTurnRadiusAngleOffset, 1)),
                line({5, 26, 50}, "Angle", channel(PageTurnRadiusAngleOffset, 2)),
                line({5, 44, 50}, "Offset", channel(PageTurnRadiusAngleOffset, 3)),
            }},
        }},
        {frame({10, 220, 140, 97}, "Back Color").on(pageTurn), {
            {group({60, 5}, 1), COLOUR<PageTurnBackHueSatBright, 50>},
        }},
        {frame({10, 320, 140, 79}, "Split Axis").on(pageTurn), {
            {group({60, 5}, 2), {
                line({5, 8, 50}, "Horiz", channel(PageTurnSplitAxisPosHorVert, 1)),
                line({5, 26, 50}, "Vert", channel(PageTurnSplitAxisPosHorVert, 2)),
            }},
        }},
        {frame({160, 120, 110, 188}, "Show Sides").on(pageTurn), {
            popup({10, 4}, "Show Sides", channel(PageTurnShowSides)),
            toggle({10, 84}, "Back is\nMatte", channel(PageBackIsMatte)),
        }},
        {frame({280, 120, 110, 268}, "Fold").on(pageTurn), {
            popup({10, 4}, "Fold", channel(PageTurnDirection)),
            toggle({10, 84}, "Split Axis\nHoriz.", channel(PageTurnSplitAxisVert)),
            toggle({10, 164}, "Split Axis\nVert.", channel(PageTurnSplitAxisHor)),
        }},
        {frame({10, 120, 210, 135}, "").on(modulation), {
            label({55, 5, 70}, "Horizontal"),
            label({130, 5, 70}, "Vertical"),
            {group({55, 25}, 4), {
                line({5, 28, 45}, "Mode", channel(ModHorMode)).turnedBy(-1),
                line({5, 46, 45}, "Patt", channel(ModHorPattern)).turnedBy(-1),
                line({5, 64, 45}, "Amp", channel(ModHorAmpFreqPhase, 1)),
                line({5, 82, 45}, "Freq", channel(ModHorAmpFreqPhase, 2)),
                line({5, 100, 45}, "Phase", channel(ModHorAmpFreqPhase, 3)),
            }},
            {group({130, 25}, 7), {
                line({5, 28, 45}, "Mode", channel(ModVertMode)).turnedBy(-1),
                line({5, 46, 45}, "Patt", channel(ModVertPattern)).turnedBy(-1),
                line({5, 64, 45}, "Amp", channel(ModVertAmpFreqPhase, 1)),
                line({5, 82, 45}, "Freq", channel(ModVertAmpFreqPhase, 2)),
                line({5, 100, 45}, "Phase", channel(ModVertAmpFreqPhase, 3)),
            }},
        }},
        {frame({260, 140, 145, 75}, "").on(centre), {
            {group({70, 5}, 3), {
                line({5, 8, 60}, "CenterX", channel(ModHorCenterXCenterYAngle, 1)),
                line({5, 26, 60}, "CenterY", channel(ModHorCenterXCenterYAngle, 2)),
                line({5, 44, 60}, "Angle", channel(ModHorCenterXCenterYAngle, 3)),
            }},
        }},
        {frame({10, 265, 290, 135}, "").on(horizontal), {
            toggle({5, 60}, "Phase\nLock", channel(ModHorPhaseLocked)),
            toggle({100, 60}, "Cycle\nLimiting", channel(ModHorCycleLimitEnable)),
            popup({195, 60}, "Horiz. Mode", channel(ModHorMode)),
            label({197, 40, 90}, "Horiz. Mode"),
            {group({80, 5}, 6), {
                line({5, 8, 60}, "Ph Spd", channel(ModHorPhaseSpeed)),
                line({5, 26, 60}, "Cycles", channel(ModHorCycleCount)),
            }},
        }},
        {frame({10, 265, 290, 135}, "").on(vertical), {
            toggle({5, 60}, "Phase\nLock", channel(ModVertPhaseLocked)),
            toggle({100, 60}, "Cycle\nLimiting", channel(ModVertCycleLimitEnable)),
            popup({195, 60}, "Vert. Mode", channel(ModVertMode)),
            label({197, 40, 90}, "Vert. Mode"),
            {group({80, 5}, 9), {
                line({5, 8, 60}, "Ph Spd", channel(ModVertPhaseSpeed)),
                line({5, 26, 60}, "Cycles", channel(ModVertCycleCount)),
            }},
        }},
        {frame({305, 225, 100, 175}, "H Pattern").on(horizontal), {
            popup({5, 4}, "Pattern", channel(ModHorPattern)),
            toggle({5, 79}, "Pattern\n+ Only", channel(ModHorPatternPlusOnly)),
        }},
        {frame({305, 225, 100, 175}, "V Pattern").on(vertical), {
            popup({5, 4}, "Pattern", channel(ModVertPattern)),
            toggle({5, 79}, "Pattern\n+ Only", channel(ModVertPatternPlusOnly)),
        }},
        {frame({10, 113, 140, 143}, "Modulation").on(slits), {
            {group({65, 3}, 10), {
                line({5, 6, 55}, "Amp", channel(SlitsModAmpFreqPhase, 1)),
                line({5, 24, 55}, "Freq", channel(SlitsModAmpFreqPhase, 2)),
                line({5, 42, 55}, "Phase", channel(SlitsModAmpFreqPhase, 3)),
            }},
            {group({65, 69}, 11), {
                line({5, 72, 55}, "Ph Spd", channel(SlitsModPhaseSpeed)),
                line({5, 90, 55}, "Cycles", channel(SlitsCycleCount)),
            }},
        }},
        {frame({10, 262, 140, 143}, "Slits").on(slits), {
            {group({65, 3}, 12), {
                line({5, 6, 55}, "Offset", channel(SlitsPosOffsetNumberPhase, 1)),
                line({5, 24, 55}, "# Slits", channel(SlitsPosOffsetNumberPhase, 2)),
                line({5, 42, 55}, "Phase", channel(SlitsPosOffsetNumberPhase, 3)),
            }},
            {group({65, 69}, 13), {
                line({5, 72, 55}, "Rand", channel(SlitsAngleRandomness, 2)),
                line({5, 90, 55}, "Angle", channel(SlitsAngleRandomness, 1)),
            }},
        }},
        {frame({280, 120, 110, 268}, "Pattern").on(slits), {
            popup({10, 4}, "Pattern", channel(SlitsPattern)),
            toggle({10, 84}, "Cycle\nLimiting", channel(SlitsCycleLimitEnable)),
            toggle({10, 164}, "Pattern\n+ Only", channel(SlitsPatternPlusOnly)),
        }},
        {frame({10, 120, 140, 160}, "Modulation").on(ripple | ripplePosition), {
            {group({65, 3}, 14), {
                line({5, 6, 55}, "Pattern", channel(RipplePattern)).turnedBy(-1).as(patternOfRipple),
                line({5, 24, 55}, "Amp", channel(RippleAmpFreqPhase, 1)),
                line({5, 42, 55}, "Freq", channel(RippleAmpFreqPhase, 2)),
                line({5, 60, 55}, "Phase", channel(RippleAmpFreqPhase, 3)),
            }},
            {group({65, 87}, 15), {
                line({5, 90, 55}, "Speed", channel(RipplePhaseSpeed)),
                line({5, 108, 55}, "Cycles", channel(RippleCycleCount)),
            }},
        }},
        {frame({10, 287, 140, 112}, "Position/Aspect").on(ripple | ripplePosition), {
            {group({65, 3}, 16), {
                line({5, 6, 55}, "H Pos", channel(RipplePosHorPosVert, 1)),
                line({5, 24, 55}, "V Pos", channel(RipplePosHorPosVert, 2)),
                line({5, 42, 55}, "Aspect", channel(RippleAngleAspect, 2)),
                line({5, 60, 55}, "Angle", channel(RippleAngleAspect, 1)),
            }},
        }},
        {frame({280, 120, 110, 268}, "Ripple Pattern").on(ripple), {
            popup({10, 4}, "Pattern", channel(RipplePattern)),
            toggle({10, 84}, "Cycle\nLimiting", channel(RippleCycleLimitEnable)),
            toggle({10, 164}, "Pattern\n+ Only", channel(RipplePatternPlusOnly)),
        }},
        {frame({10, 120, 140, 79}, "Size/Aspect").on(sphere), {
            {group({65, 3}, 17), {
                line({5, 6, 55}, "Size", channel(SphereSizeAspect, 1)),
                line({5, 24, 55}, "Aspect", channel(SphereSizeAspect, 2)),
            }},
        }},
        {frame({10, 205, 140, 115}, "Wrap").on(sphere), {
            {group({65, 3}, 18), {
                line({5, 6, 55}, "H Pos", channel(SpherePosHorPosVert, 1)),
                line({5, 24, 55}, "H Wrap", channel(SphereHorWrapVertWrap, 1)),
                line({5, 42, 55}, "V Pos", channel(SpherePosHorPosVert, 2)),
                line({5, 60, 55}, "V Wrap", channel(SphereHorWrapVertWrap, 2)),
            }},
        }},
        toggle({430, 396}, "V Mode\nfollow H", channel(ModVertModeFollowHor)).on(modulation),
        toggle({170, 300}, "Phase\nLock", channel(SlitsModPhaseLocked)).on(slits),
        toggle({170, 300}, "Phase\nLock", channel(RipplePhaseLocked)).on(ripple | ripplePosition),
        {frame(PATH_FRAME_RIGHT, "").on(everyMode), PATH<s_yurl, YurlWarpPath, 19>},
    },
};
