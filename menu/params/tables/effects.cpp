// The transform engine: the channels of an M/E, which move its keyers in space, and the master, which runs their
// effects.
#include "com/core/database.h"
#include "com/effects/channel.h"
#include "com/effects/master.h"
#include "menu/params/tables/rows.h"
#include "menu/params/tables/tables.h"

// clang-format off
namespace shown::channel {

using enum CTECommonVidObj::Kw;
using enum CTECommonVidObj::SourcePart;
using enum CTECommonVidObj::TargetPart;
using enum CTECommonVidObj::FramePart;
using enum CTECommonVidObj::PathPart;
using enum CTECommonVidObj::LightPart;

// One keyword with several real numbers side by side. The units go by position: of the four values
// of ShadowOffsetXOffsetYScaleOpac only the last is shown in percent.
constexpr Row vector(u8 kw, u16 count, Units units = NONE) { return real(kw, units).of(count).fromOne(); }

// How the picture lies in space is one record for source and target, with a vector after the other. The numbers of the
// values go another way through it.
template <std::size_t count>
constexpr std::array<Row, count> reals(const u8 (&places)[count])
{
    // Part i gets the number i + 1 and the byte at places[i], so the places must stand in the
    // order of the part numbers. In s_frame the third part has number 3 and lies at byte 8. The
    // length of the table follows from the number of places.
    std::array<Row, count> parts{};
    for (std::size_t i = 0; i < count; ++i)
        parts[i] = real(static_cast<u8>(i + 1)).at(places[i]);
    return parts;
}
constexpr auto s_source = reals(CTECommonVidObj::SOURCE_PLACES);
constexpr auto s_target = reals(CTECommonVidObj::TARGET_PLACES);
// Thirteen values, four bytes apart and without gaps.
constexpr auto s_frame = reals({0, 4, 8, 12, 16, 20, 24, 28, 32, 36, 40, 44, 48});
// The parts are numbered from 1, so the last enumerator has to equal the number of places. A place
// added or dropped stops the build here, but two places swapped are not noticed.
static_assert(s_source.size() == SOURCE_SPIN_Z && s_target.size() == POST_TRANSFORM_Z &&
              s_frame.size() == CROP_SOFT_BOTTOM);

// The part is an int because sums such as ALL_AXES + TENSION come in. They must fit a u8, or the
// cast would cut them down to another number. The four digits replace whatever real() has set.
constexpr Row tuned(int part, u8 place)
{
    Row row = real(static_cast<u8>(part)).at(place);
    row.digits = 4;
    return row;
}
constexpr CYMPopupElement s_popupPathType[]{
    is(0, "Linear"), is(1, "S-Linear"), is(2, "Curve"), is(3, "S-Linear\nto Pause", "S-Lin. P"), {},
};

// Each part stands here twice, once under its own number and once raised by ALL_AXES, and both
// read the same bytes: TENSION and ALL_AXES + TENSION lie at 0. Only the number tells the two
// apart, so a change of place must be made in both halves. Three real numbers come first, then the
// type at 12 and the hold at 13.
constexpr Row s_path[]{
    tuned(TENSION, 0), tuned(CONTINUITY, 4), tuned(BIAS, 8), choice(TYPE, s_popupPathType).at(12), onOff(HOLD).at(13),
    tuned(ALL_AXES + TENSION, 0), tuned(ALL_AXES + CONTINUITY, 4), tuned(ALL_AXES + BIAS, 8),
    choice(ALL_AXES + TYPE, s_popupPathType).at(12), onOff(ALL_AXES + HOLD).at(13),
};
// The path keywords of a channel all have this same record, so a change in s_path reaches every
// one of them.
constexpr Row path(u8 kw) { return record(kw, 22, s_path); }

constexpr CYMPopupElement s_popupLightType[]{is(0, "Off"), is(1, "Point"), is(2, "Bar"), is(3, "Plane"), {}};

// Type and flare switch take one byte each, so the real numbers begin at byte 2 and follow every
// four bytes up to 66. They do not lie on multiples of four; places reckoned with the padding of
// an ordinary struct would hit the wrong bytes.
constexpr Row s_light[]{
    choice(LIGHT_TYPE, s_popupLightType).at(0), onOff(INDEPENDENT_FLARE).at(1), real(POSITION_X).at(2),
    real(POSITION_Y).at(6), real(POSITION_Z).at(10), real(LIGHT_ROTATION_X).at(14), real(LIGHT_ROTATION_Y).at(18),
    real(LIGHT_ROTATION_Z).at(22), real(INTENSITY, PERCENT).at(26), real(SOFTNESS, PERCENT).at(30),
    real(GLOSS, PERCENT).at(34), real(HUE, all(Unit::hue)).at(38), real(SATURATION, PERCENT).at(42),
    real(BRIGHTNESS, PERCENT).at(46), real(FLARE_INTENSITY, PERCENT).at(50), real(FLARE_RATIO, PERCENT).at(54),
    real(FLARE_HUE, all(Unit::hue)).at(58), real(FLARE_SATURATION, PERCENT).at(62),
    real(FLARE_BRIGHTNESS, PERCENT).at(66),
};
// The four lights share this table. The 20 is one more than its 19 parts, as the 14 of FrameParams
// is one more than the 13 of s_frame, so keep it in step with the table.
constexpr Row light(u8 kw) { return record(kw, 20, s_light); }

// All channels run with their master.
constexpr Handling mastersState{.get = [](const CYMParameter& value) {
    constexpr u8 MASTER = 0xA0;
    // The master is looked up on the channel's own M/E, since only the instance is replaced.
    const CMessageTarget* const master = CDataBase::GetInstance()->GetEntryMsgTarget({value.GetAddress().cd, MASTER});
    // Where that M/E has no master in the database, the state is shown as 0.
    return master ? static_cast<int>(master->value(CTEMaster::TapeMotion)) : 0;
}};

constexpr CYMPopupElement s_popupCropState[]{
    is(0, "Follow\nImg Crop", "Follow Img"), is(1, "Indep\nCrop", "Indep Crop"), {},
};
// The list is not ordered by value: Off is 0 and stands last, so an entry's position must not be
// taken for its number.
constexpr CYMPopupElement s_popupWarpMode[]{
    is(1, "Page\nTurn"), is(2, "Page\nRoll"), is(3, "Pos/Size\nModul."), is(4, "Slits", nullptr, 1),
    is(5, "Ripple", nullptr, 1), is(6, "Sphere", nullptr, 1), is(0, "Off", nullptr, 2), {},
};
constexpr CYMPopupElement s_popupPTShowSides[]{is(0, "Both"), is(1, "Front"), is(2, "Back"), {}};
constexpr CYMPopupElement s_popupPTDirection[]{is(0, "Over"), is(1, "Under"), {}};
// Used by the horizontal and vertical modulation and by the slits. Ripple has its own list with
// the same eight numbers, so a new pattern may have to go into both.
constexpr CYMPopupElement s_popupWarpPattern[]{
    is(0, "Sine"), is(1, "Triangle"), is(2, "Square"), is(3, "Ramp"), is(4, "Circle", nullptr, 1),
    is(5, "Random", nullptr, 1), is(6, "Pulse", nullptr, 1), is(7, "Trapez", nullptr, 1), {},
};
constexpr CYMPopupElement s_popupHVMode[]{is(0, "Off"), is(1, "Pos"), is(2, "Size"), {}};
constexpr CYMPopupElement s_popupDefocusMode[]{
    is(0, "Off"), is(1, "Defocus"), is(2, "Defocus\nNAM +", "Def NAM+"), is(3, "Defocus\nNAM -", "Def NAM-"), {},
};
constexpr CYMPopupElement s_popupGlowMode[]{is(0, "Off"), is(1, "Glow"), is(2, "Glow Only"), is(3, "OutLine"), {}};
constexpr CYMPopupElement s_popupORMode[]{
    is(0, "Off"), is(1, "Trails"), is(2, "Freeze"), is(3, "Montage"), is(4, "Motion\nDecay"), {},
};
constexpr CYMPopupElement s_popupORMatteMode[]{is(0, "Off"), is(1, "Matte\nFill"), is(2, "Rainbow\nFill"), {}};
constexpr CYMPopupElement s_popupORStrobeType[]{is(0, "None"), is(1, "Time"), is(2, "Keyframe"), {}};
constexpr CYMPopupElement s_popupORLayeringMode[]{is(0, "Over"), is(1, "Under"), is(2, "Erase"), {}};
constexpr CYMPopupElement s_popupRipplePattern[]{
    is(0, "Sine", "Sin+"), is(1, "Triangle", "Tri+"), is(2, "Square", "Squ+"), is(3, "Ramp", "Ramp+"),
    is(4, "Circle", "Circ+", 1), is(5, "Random", "Rand+", 1), is(6, "Pulse", "Pulse+", 1),
    is(7, "Trapez.", "Trap+", 1), {},
};
constexpr CYMPopupElement s_popupIntpolMode[]{is(0, "Adapt"), is(1, "Frame"), is(2, "Field"), {}};

// The keywords come from the channel's own enum, except TapeMotion, which is taken from CVqVtrDev
// and read from the master. The count given to vector() decides how many values there are, not the
// name: GlowWidthAspectOpac has four.
constexpr Row rows[]{
    record(SourceParams, 14, s_source), record(TargetParams, 19, s_target), path(LocatePath), path(RotatePath),
    path(SourceSpinXPath), path(SourceSpinYPath), path(SourceSpinZPath), path(TargetSpinXPath), path(TargetSpinYPath),
    path(TargetSpinZPath), path(PerspectivePath), path(PostTransformPath), onOff(ApplyEditToAllXFormPaths),
    event(SetToDefaults), onOff(CropOn), onOff(FrontHorizRevOn), onOff(FrontVertRevOn), onOff(BackHorizRevOn),
    onOff(BackVertRevOn), record(FrameParams, 14, s_frame), path(SkewPath), path(AspectPath), path(CropPath),
    onOff(ShadowOn), choice(ShadowCropState, s_popupCropState),
    vector(ShadowOffsetXOffsetYScaleOpac, 4, {Unit::none, Unit::none, Unit::none, Unit::percent}),
    vector(ShadowCropRightLeftTopBottom, 4), vector(ShadowCropSoftRightLeftTopBottom, 4),
    vector(ShadowHueSatBrightSoftness, 4, HUE_SATURATION_BRIGHTNESS), path(ShadowPath), onOff(EasyCubeOn),
    choice(CVqVtrDev::TapeMotion, s_popupTMCStateTE).by(mastersState), choice(WarpMode, s_popupWarpMode), path(YurlWarpPath),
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
using enum CTEMaster::Kw;
constexpr CYMPopupElement s_popupLoop[]{is(1, "loop"), is(2, "bounce"), is(0, "off"), {}};
constexpr CYMPopupElement s_popupSavedHoldmark[]{
    is(0, "No\nHoldmrk", "HM-Trad"), is(1, "Parallel", "HM-Par"), is(2, "Convrg", "HM-Convg"), {},
};
// These are not the numbers of s_popupSavedHoldmark: As Saved takes 0 here and moves the others up
// by one, so Parallel is 2 in this list and 1 in the saved one. A value must not be carried from
// one to the other without that step.
constexpr CYMPopupElement s_popupHoldmarkMode[]{
    is(0, "As\nSaved", "Saved"), is(1, "No\nHoldmrk", "No HM"), is(2, "Parallel", "Par"), is(3, "Convrg", "Convg"),
    {},
};

// Lock, UsePriorities, PlaybackMode, SavedHoldmarkMode and EffectName hold a hundred values each,
// picked by the index of the Parm, while HoldmarkMode and TapeMotion have just one. TapeMotion
// uses the same texts as the channel's row, which reads its state from the master, so both show
// the same.
constexpr Row rows[]{
    number(RecallRegister), onOff(AutoRun), event(InsertBefore), event(InsertAfter), onOff(ConstantDuration),
    event(StartTime), event(Modify).of(2), event(DeleteKeyframe).of(2), effectTime(KeyframeDuration), event(SetPause),
    event(InsertUserWait), onOff(EditMode), bits(GangEditMask), bits(Enable), bits(Delegate), onOff(Lock).of(100),
    onOff(UsePriorities).of(100), choice(PlaybackMode, s_popupLoop).of(100),
    choice(SavedHoldmarkMode, s_popupSavedHoldmark).of(100), effectTime(EditCursorTime), event(GoToKeyframe),
    real(EffectPositions).of(9), text(EffectName).of(100).by(terminated), choice(HoldmarkMode, s_popupHoldmarkMode),
    choice(TapeMotion, s_popupTMCStateTE),
};
}  // namespace shown::master
// clang-format on

constinit const Definitions s_teChanParms = shown::channel::rows, s_teMasterParms = shown::master::rows;
