// The transform engine: the channels of an M/E, which move its keyers in space, and the master, which runs their
// effects.
#include "com/core/database.h"
#include "menu/params/awaited.h"
#include "menu/params/tables/rows.h"
#include "menu/params/tables/tables.h"

// clang-format off
namespace shown::channel {

using enum TransformChannel::Kw;

constexpr Row vector(u8 kw, u16 count, Units units = NONE) { return real(kw, units).of(count).fromOne(); }

// How a value goes from keyframe to keyframe. The second set of numbers means the paths of all three axes.
enum PathPart { TENSION = 1, CONTINUITY, BIAS, TYPE, HOLD, ALL_AXES = 16 };
constexpr Row path4(int part) { auto row = real(static_cast<u8>(part)); row.digits = 4; return row; }
constexpr Row s_path[]{
    path4(TENSION), path4(CONTINUITY), path4(BIAS), choice(TYPE, s_popupPathType), onOff(HOLD),
    path4(ALL_AXES + TENSION), path4(ALL_AXES + CONTINUITY), path4(ALL_AXES + BIAS),
    choice(ALL_AXES + TYPE, s_popupPathType), onOff(ALL_AXES + HOLD),
};
constexpr Row path(u8 kw) { return record(kw, 22, s_path); }

enum LightPart {
    LIGHT_TYPE = 1, INDEPENDENT_FLARE, POSITION_X, POSITION_Y, POSITION_Z, ROTATION_X, ROTATION_Y, ROTATION_Z, INTENSITY,
    SOFTNESS, GLOSS, HUE, SATURATION, BRIGHTNESS, FLARE_INTENSITY, FLARE_RATIO, FLARE_HUE, FLARE_SATURATION,
    FLARE_BRIGHTNESS,
};
constexpr Row s_light[]{
    choice(LIGHT_TYPE, s_popupLightType), onOff(INDEPENDENT_FLARE), real(POSITION_X), real(POSITION_Y),
    real(POSITION_Z), real(ROTATION_X), real(ROTATION_Y), real(ROTATION_Z), real(INTENSITY, PERCENT),
    real(SOFTNESS, PERCENT), real(GLOSS, PERCENT), real(HUE, all(Unit::hue)), real(SATURATION, PERCENT),
    real(BRIGHTNESS, PERCENT), real(FLARE_INTENSITY, PERCENT), real(FLARE_RATIO, PERCENT),
    real(FLARE_HUE, all(Unit::hue)), real(FLARE_SATURATION, PERCENT), real(FLARE_BRIGHTNESS, PERCENT),
};
constexpr Row light(u8 kw) { return record(kw, 20, s_light); }

// All channels run with their master.
constexpr Handling mastersState{.get = [](const CYMParameter& value) {
    constexpr u8 MASTER = 0xA0;
    const CMessageTarget* const master = CDataBase::GetInstance()->GetEntryMsgTarget({value.GetAddress().cd, MASTER});
    return master ? static_cast<int>(master->value(TransformMaster::TapeMotion)) : 0;
}};

constexpr Row rows[]{
    vector(SourceParams, 13), vector(TargetParams, 18), path(LocatePath), path(RotatePath), path(SourceSpinXPath),
    path(SourceSpinYPath), path(SourceSpinZPath), path(TargetSpinXPath), path(TargetSpinYPath), path(TargetSpinZPath),
    path(PerspectivePath), path(PostTransformPath), onOff(ApplyEditToAllXFormPaths), event(SetToDefaults),
    onOff(CropOn), onOff(FrontHorizRevOn), onOff(FrontVertRevOn), onOff(BackHorizRevOn), onOff(BackVertRevOn),
    vector(FrameParams, 13), path(SkewPath), path(AspectPath), path(CropPath), onOff(ShadowOn),
    choice(ShadowCropState, s_popupCropState),
    vector(ShadowOffsetXOffsetYScaleOpac, 4, {Unit::none, Unit::none, Unit::none, Unit::percent}),
    vector(ShadowCropRightLeftTopBottom, 4), vector(ShadowCropSoftRightLeftTopBottom, 4),
    vector(ShadowHueSatBrightSoftness, 4, HUE_SATURATION_BRIGHTNESS), path(ShadowPath), onOff(EasyCubeOn),
    choice(TapeMotion, s_popupTMCStateTEChan).by(mastersState), choice(WarpMode, s_popupWarpMode), path(YurlWarpPath),
    choice(PageTurnShowSides, s_popupPTShowSides), onOff(PageBackIsMatte),
    choice(PageTurnDirection, s_popupPTDirection), onOff(PageTurnSplitAxisHor), onOff(PageTurnSplitAxisVert),
    vector(PageTurnRadiusAngleOffset, 3), vector(PageTurnBackHueSatBright, 3, HUE_SATURATION_BRIGHTNESS),
    vector(PageTurnSplitAxisPosHorVert, 2), choice(ModHorMode, s_popupHVMode),
    choice(ModHorPattern, s_popupWarpPattern), onOff(ModHorPhaseLocked), onOff(ModHorPatternPlusOnly),
    onOff(ModHorCycleLimitEnable), onOff(ModVertModeFollowHor), choice(ModVertMode, s_popupHVMode),
    choice(ModVertPattern, s_popupWarpPattern), onOff(ModVertPhaseLocked), onOff(ModVertPatternPlusOnly),
    onOff(ModVertCycleLimitEnable), vector(ModHorCenterXCenterYAngle, 3), vector(ModHorAmpFreqPhase, 3),
    real(ModHorPhaseSpeed), number(ModHorCycleCount), vector(ModVertAmpFreqPhase, 3), real(ModVertPhaseSpeed),
    number(ModVertCycleCount), choice(SlitsPattern, s_popupWarpPattern), onOff(SlitsModPhaseLocked),
    onOff(SlitsPatternPlusOnly), onOff(SlitsCycleLimitEnable), vector(SlitsModAmpFreqPhase, 3),
    vector(SlitsPosOffsetNumberPhase, 3), vector(SlitsAngleRandomness, 2), real(SlitsModPhaseSpeed),
    number(SlitsCycleCount), onOff(SplitsMode), onOff(SplitsDoubleImage), onOff(SplitsMirrorRight),
    onOff(SplitsMirrorLeft), onOff(SplitsMirrorTop), onOff(SplitsMirrorBottom), path(SplitsMirrorPath),
    vector(SplitsSepAllHorVert, 3), vector(SplitsSepRightLeftTopBottom, 4), vector(SplitsAxisHorVert, 2),
    choice(DefocusMode, s_popupDefocusMode), onOff(DefocusNAMMatteEnable),
    vector(DefocusVideoAmountAspectNAMRatio, 3, PERCENT),
    vector(DefocusNAMMatteHueSatBright, 3, HUE_SATURATION_BRIGHTNESS), path(DefocusPath),
    choice(GlowMode, s_popupGlowMode), vector(GlowWidthAspectOpac, 4, PERCENT),
    vector(GlowHueSatBright, 3, HUE_SATURATION_BRIGHTNESS), path(GlowPath),
    vector(AmbientHueSatBrightIntensity, 4, HUE_SATURATION_BRIGHTNESS), path(AmbientShadingPath), light(Light1),
    light(Light2), light(Light3), light(Light4), path(Light1PositionPath), path(Light2PositionPath),
    path(Light3PositionPath), path(Light4PositionPath), path(Light1AttribPath), path(Light2AttribPath),
    path(Light3AttribPath), path(Light4AttribPath), choice(ORMatteMode, s_popupORMatteMode), onOff(ORLoopOn),
    onOff(ORForceStrobe), onOff(ORShowPicture), onOff(ORLoopReset), choice(ORMode, s_popupORMode),
    choice(ORStrobeType, s_popupORStrobeType), choice(ORLayeringMode, s_popupORLayeringMode),
    vector(ORDecayStarDecayBlur, 3, PERCENT), vector(ORStrobePeriodDutyCycle, 2, {Unit::none, Unit::percent}),
    vector(ORTrailWindDirectionSpeed, 2), path(ORPath), choice(RipplePattern, s_popupRipplePattern),
    onOff(RipplePatternPlusOnly), onOff(RippleCycleLimitEnable), onOff(RipplePhaseLocked),
    vector(RippleAmpFreqPhase, 3), real(RipplePhaseSpeed), vector(RipplePosHorPosVert, 2),
    vector(RippleAngleAspect, 2), number(RippleCycleCount), vector(SphereSizeAspect, 2),
    vector(SpherePosHorPosVert, 2), vector(SphereHorWrapVertWrap, 2),
    vector(ORMatteHueSatBrightSpeed, 4, {Unit::degrees, Unit::percent, Unit::percent}),
    choice(InterpolationMode, s_popupIntpolMode),
};

}  // namespace shown::channel

namespace shown::master {
using enum TransformMaster::Kw;
constexpr Row rows[]{
    number(RecallRegister), onOff(AutoRun), event(InsertBefore), event(InsertAfter), onOff(ConstantDuration),
    event(StartTime), event(Modify).of(2), event(DeleteKeyframe).of(2), effectTime(KeyframeDuration), event(SetPause),
    event(InsertUserWait), onOff(EditMode), bits(GangEditMask), bits(Enable), bits(Delegate), onOff(Lock).of(100),
    onOff(UsePriorities).of(100), choice(PlaybackMode, s_popupLoop).of(100),
    choice(SavedHoldmarkMode, s_popupSavedHoldmark).of(100), effectTime(EditCursorTime), event(GoToKeyframe),
    real(EffectPositions).of(9), text(EffectName).of(100), choice(HoldmarkMode, s_popupHoldmarkMode),
    choice(TapeMotion, s_popupTMCStateTE),
};
}  // namespace shown::master
// clang-format on

constinit const Definitions s_teChanParms = shown::channel::rows, s_teMasterParms = shown::master::rows;
