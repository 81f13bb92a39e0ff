// Keywords of objects that the panel doesn't model yet, so that pages and definitions can name them. The mainframe
// knows them, so events reach it; values are there as soon as the object has rows for them. A list moves to its
// object's class when that comes.
#pragma once

#include "com/core/types.h"

// clang-format off
struct TransformChannel {
    // A name without a number is one above the name before it, so a name put in between shifts all
    // that follow up to the next explicit number, and events would then reach other keywords.
    // PostTransformPath is 13, for example, and SetToDefaults has its own number because 15 is
    // left out. Rows in a Definitions table must follow these numbers upwards.
    enum Kw : u8 {
        SourceParams = 2, TargetParams, LocatePath, RotatePath, SourceSpinXPath, SourceSpinYPath, SourceSpinZPath,
        TargetSpinXPath, TargetSpinYPath, TargetSpinZPath, PerspectivePath, PostTransformPath,
        ApplyEditToAllXFormPaths, SetToDefaults = 16, CropOn = 32, FrontHorizRevOn = 34, FrontVertRevOn,
        BackHorizRevOn, BackVertRevOn, FrameParams = 41, SkewPath = 48, AspectPath, CropPath, ShadowOn = 52,
        ShadowCropState, ShadowOffsetXOffsetYScaleOpac, ShadowCropRightLeftTopBottom,
        ShadowCropSoftRightLeftTopBottom, ShadowHueSatBrightSoftness, ShadowPath, EasyCubeOn, TapeMotion = 65,
        WarpMode = 86, YurlWarpPath, PageTurnShowSides, PageBackIsMatte, PageTurnDirection, PageTurnSplitAxisHor,
        PageTurnSplitAxisVert, PageTurnRadiusAngleOffset, PageTurnBackHueSatBright, PageTurnSplitAxisPosHorVert,
        // Horizontal and vertical keywords have no fixed distance: the patterns are 99 and 105,
        // six apart, but the records of amplitude, frequency and phase are 110 and 114, four
        // apart. Name each one instead of adding an offset.
        ModHorMode = 98, ModHorPattern, ModHorPhaseLocked, ModHorPatternPlusOnly, ModHorCycleLimitEnable,
        ModVertModeFollowHor, ModVertMode, ModVertPattern, ModVertPhaseLocked, ModVertPatternPlusOnly,
        ModVertCycleLimitEnable, ModHorCenterXCenterYAngle, ModHorAmpFreqPhase, ModHorPhaseSpeed, ModHorCycleCount,
        ModVertAmpFreqPhase = 114, ModVertPhaseSpeed, ModVertCycleCount, SlitsPattern = 118, SlitsModPhaseLocked,
        SlitsPatternPlusOnly, SlitsCycleLimitEnable, SlitsModAmpFreqPhase, SlitsPosOffsetNumberPhase,
        SlitsAngleRandomness, SlitsModPhaseSpeed, SlitsCycleCount, SplitsMode = 128, SplitsDoubleImage,
        SplitsMirrorRight, SplitsMirrorLeft, SplitsMirrorTop, SplitsMirrorBottom, SplitsMirrorPath,
        SplitsSepAllHorVert, SplitsSepRightLeftTopBottom, SplitsAxisHorVert, DefocusMode = 139, DefocusNAMMatteEnable,
        DefocusVideoAmountAspectNAMRatio, DefocusNAMMatteHueSatBright, DefocusPath, GlowMode = 145,
        GlowWidthAspectOpac, GlowHueSatBright, GlowPath, AmbientHueSatBrightIntensity = 150, AmbientShadingPath,
        // The lights run in steps of four: Light1 is 152, its position path 156 and its attribute
        // path 160, and each group goes on for lights 2 to 4.
        Light1, Light2, Light3, Light4, Light1PositionPath, Light2PositionPath, Light3PositionPath,
        Light4PositionPath, Light1AttribPath, Light2AttribPath, Light3AttribPath, Light4AttribPath, ORMatteMode,
        ORLoopOn, ORForceStrobe, ORShowPicture, ORLoopReset, ORMode, ORStrobeType, ORLayeringMode,
        ORDecayStarDecayBlur, ORStrobePeriodDutyCycle, ORTrailWindDirectionSpeed, ORPath, RipplePattern = 177,
        RipplePatternPlusOnly, RippleCycleLimitEnable, RipplePhaseLocked, RippleAmpFreqPhase, RipplePhaseSpeed,
        RipplePosHorPosVert, RippleAngleAspect, RippleCycleCount, SphereSizeAspect = 187, SpherePosHorPosVert,
        // ORMatteHueSatBrightSpeed is 190, away from the other OR names at 164 to 175. Moved up to
        // them it would get another number.
        SphereHorWrapVertWrap, ORMatteHueSatBrightSpeed, InterpolationMode = 192,
    };
    // The values of records, each with its number in commands.
    enum SourcePart : u8 {
        // The enumerators of all these unscoped enums share the scope of the struct, so names must
        // differ between them. Hence SOURCE_ here, against the plain LOCATE_X of the target.
        SIZE = 1, SOURCE_LOCATE_X, SOURCE_LOCATE_Y, SOURCE_LOCATE_Z, SOURCE_AXIS_X, SOURCE_AXIS_Y, SOURCE_AXIS_Z,
        SOURCE_SPIN_X, SOURCE_SPIN_Y, SOURCE_SPIN_Z,
    };
    // Without a size in front, the numbers are one lower than those of the source: the spin around
    // X is 7 here and 8 there. A part's number is good for its own record only.
    enum TargetPart : u8 {
        LOCATE_X = 1, LOCATE_Y, LOCATE_Z, AXIS_X, AXIS_Y, AXIS_Z, SPIN_X, SPIN_Y, SPIN_Z, ROTATION_X, ROTATION_Y,
        ROTATION_Z, PERSPECTIVE_X, PERSPECTIVE_Y, PERSPECTIVE_1_BY_D, POST_TRANSFORM_X, POST_TRANSFORM_Y,
        POST_TRANSFORM_Z,
    };
    // Each soft edge is four above its hard one, in the order right, left, top, bottom: CROP_RIGHT
    // is 6, CROP_SOFT_RIGHT 10.
    enum FramePart : u8 {
        SKEW_X = 1, SKEW_Y, ASPECT_X, ASPECT_Y, ASPECT_RATIO, CROP_RIGHT, CROP_LEFT, CROP_TOP, CROP_BOTTOM,
        CROP_SOFT_RIGHT, CROP_SOFT_LEFT, CROP_SOFT_TOP, CROP_SOFT_BOTTOM,
    };
    // How a value goes from keyframe to keyframe. With ALL_AXES a spin's paths for X, Y and Z change together.
    enum PathPart : u8 { TENSION = 1, CONTINUITY, BIAS, TYPE, HOLD, ALL_AXES = 16 };
    // LIGHT_ROTATION_X has its prefix because TargetPart already takes ROTATION_X.
    enum LightPart : u8 {
        LIGHT_TYPE = 1, INDEPENDENT_FLARE, POSITION_X, POSITION_Y, POSITION_Z, LIGHT_ROTATION_X, LIGHT_ROTATION_Y,
        LIGHT_ROTATION_Z, INTENSITY, SOFTNESS, GLOSS, HUE, SATURATION, BRIGHTNESS, FLARE_INTENSITY, FLARE_RATIO,
        FLARE_HUE, FLARE_SATURATION, FLARE_BRIGHTNESS,
    };
};
// A keyword means something only together with its type of object: 41 is Lock here, but
// FrameParams in a TransformChannel.
struct TransformMaster {
    enum Kw : u8 {
        RecallRegister = 1, AutoRun = 9, InsertBefore = 23, InsertAfter, ConstantDuration = 26, StartTime, Modify,
        DeleteKeyframe, KeyframeDuration = 33, SetPause, InsertUserWait, EditMode = 37, GangEditMask, Enable,
        Delegate, Lock, UsePriorities, PlaybackMode, SavedHoldmarkMode = 46, EditCursorTime = 48, GoToKeyframe,
        EffectPositions, EffectName = 58, HoldmarkMode = 62, TapeMotion = 65,
    };
};
// clang-format on
