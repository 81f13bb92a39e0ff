// The transform engine moves the pictures of an M/E's keyers in space and bends, splits and lights them. Each keyer has a
// channel; each channel has a global object, which moves it as a whole.
//
// The mainframe works out all of it. What it tells the panel is the state of the moment, between two keyframes as well.

#pragma once

#include "com/devices/transport.h"
#include "com/effects/records.h"
#include "com/messages/video_object.h"

class CTECommonVidObj : public CVideoObject {
public:
    // clang-format off
    enum Kw : u8 {
        EnabledState = 1, SourceParams, TargetParams, LocatePath, RotatePath, SourceSpinXPath, SourceSpinYPath,
        SourceSpinZPath, TargetSpinXPath, TargetSpinYPath, TargetSpinZPath, PerspectivePath, PostTransformPath,
        ApplyEditToAllXFormPaths, SetToDefaults = 16, CropOn = 32, FrontHorizRevOn = 34, FrontVertRevOn,
        BackHorizRevOn, BackVertRevOn, FrontVideoSource = 39, BackVideoSource, FrameParams, FrontVideoKey,
        BackVideoKey, KeyerFlag, ChannelPriority, SkewPath = 48, AspectPath, CropPath, ShadowOn = 52,
        ShadowCropState, ShadowOffsetXOffsetYScaleOpac, ShadowCropRightLeftTopBottom,
        ShadowCropSoftRightLeftTopBottom, ShadowHueSatBrightSoftness, ShadowPath, EasyCubeOn,
        WarpMode = 86, YurlWarpPath, PageTurnShowSides, PageBackIsMatte, PageTurnDirection, PageTurnSplitAxisHor,
        PageTurnSplitAxisVert, PageTurnRadiusAngleOffset, PageTurnBackHueSatBright, PageTurnSplitAxisPosHorVert,
        ModHorMode = 98, ModHorPattern, ModHorPhaseLocked, ModHorPatternPlusOnly, ModHorCycleLimitEnable,
        ModVertModeFollowHor, ModVertMode, ModVertPattern, ModVertPhaseLocked, ModVertPatternPlusOnly,
        ModVertCycleLimitEnable, ModHorCenterXCenterYAngle, ModHorAmpFreqPhase, ModHorPhaseSpeed, ModHorCycleCount,
        ModVertCenterXCenterYAngle, ModVertAmpFreqPhase, ModVertPhaseSpeed, ModVertCycleCount, SlitsPattern = 118,
        SlitsModPhaseLocked, SlitsPatternPlusOnly, SlitsCycleLimitEnable, SlitsModAmpFreqPhase,
        SlitsPosOffsetNumberPhase, SlitsAngleRandomness, SlitsModPhaseSpeed, SlitsCycleCount, SplitsMode = 128,
        SplitsDoubleImage, SplitsMirrorRight, SplitsMirrorLeft, SplitsMirrorTop, SplitsMirrorBottom,
        SplitsMirrorPath, SplitsSepAllHorVert, SplitsSepRightLeftTopBottom, SplitsAxisHorVert, DefocusMode = 139,
        DefocusNAMMatteEnable, DefocusVideoAmountAspectNAMRatio, DefocusNAMMatteHueSatBright, DefocusPath,
        GlowMode = 145, GlowWidthAspectOpac, GlowHueSatBright, GlowPath, AmbientHueSatBrightIntensity = 150,
        AmbientShadingPath, Light1, Light2, Light3, Light4, Light1PositionPath, Light2PositionPath,
        Light3PositionPath, Light4PositionPath, Light1AttribPath, Light2AttribPath, Light3AttribPath,
        Light4AttribPath, ORMatteMode, ORLoopOn, ORForceStrobe, ORShowPicture, ORLoopReset, ORMode, ORStrobeType,
        ORLayeringMode, ORDecayStarDecayBlur, ORStrobePeriodDutyCycle, ORTrailWindDirectionSpeed, ORPath,
        RipplePattern = 177, RipplePatternPlusOnly, RippleCycleLimitEnable, RipplePhaseLocked, RippleAmpFreqPhase,
        RipplePhaseSpeed, RipplePosHorPosVert, RippleAngleAspect, RippleCycleCount, SphereSizeAspect = 187,
        SpherePosHorPosVert, SphereHorWrapVertWrap, ORMatteHueSatBrightSpeed, InterpolationMode = 192,
    };
    // The values of records, each with its number in commands.
    enum SourcePart : u8 {
        SIZE = 1, SOURCE_LOCATE_X, SOURCE_LOCATE_Y, SOURCE_LOCATE_Z, SOURCE_AXIS_X, SOURCE_AXIS_Y, SOURCE_AXIS_Z,
        SOURCE_SPIN_X, SOURCE_SPIN_Y, SOURCE_SPIN_Z,
        SOURCE_ROTATION_X, SOURCE_ROTATION_Y, SOURCE_ROTATION_Z,  // only turned: it shows in the target's rotation
    };
    enum TargetPart : u8 {
        LOCATE_X = 1, LOCATE_Y, LOCATE_Z, AXIS_X, AXIS_Y, AXIS_Z, SPIN_X, SPIN_Y, SPIN_Z, ROTATION_X, ROTATION_Y,
        ROTATION_Z, PERSPECTIVE_X, PERSPECTIVE_Y, PERSPECTIVE_1_BY_D, POST_TRANSFORM_X, POST_TRANSFORM_Y,
        POST_TRANSFORM_Z,
    };
    enum FramePart : u8 {
        SKEW_X = 1, SKEW_Y, ASPECT_X, ASPECT_Y, ASPECT_RATIO, CROP_RIGHT, CROP_LEFT, CROP_TOP, CROP_BOTTOM,
        CROP_SOFT_RIGHT, CROP_SOFT_LEFT, CROP_SOFT_TOP, CROP_SOFT_BOTTOM,
    };
    // How a value goes from keyframe to keyframe. With ALL_AXES a spin's paths for X, Y and Z change together.
    enum PathPart : u8 { TENSION = 1, CONTINUITY, BIAS, TYPE, HOLD, ALL_AXES = 16 };
    enum LightPart : u8 {
        LIGHT_TYPE = 1, INDEPENDENT_FLARE, POSITION_X, POSITION_Y, POSITION_Z, LIGHT_ROTATION_X, LIGHT_ROTATION_Y,
        LIGHT_ROTATION_Z, INTENSITY, SOFTNESS, GLOSS, HUE, SATURATION, BRIGHTNESS, FLARE_INTENSITY, FLARE_RATIO,
        FLARE_HUE, FLARE_SATURATION, FLARE_BRIGHTNESS,
    };
    // clang-format on

    static constexpr u8 FIRST_GLOBAL = 0xB1, LAST_GLOBAL = 0xB4;  // in an M/E, one for each channel

    // Where the values of SourceParams and TargetParams lie in the record, in the order of their numbers.
    static constexpr u8 SOURCE_PLACES[] = {60, 0, 4, 8, 12, 16, 20, 88, 92, 96};
    static constexpr u8 TARGET_PLACES[] = {24,  28,  32, 36, 40, 44,  100, 104, 108,
                                           48,  52,  56, 112, 116, 120, 124, 128, 132};

    CTECommonVidObj() : CTECommonVidObj(keywords()) {}

    int SaveExtra(std::span<u8>) const override { return 0; }  // an effect keeps its state, not a memory
    bool OnShowState() override;

protected:
    explicit CTECommonVidObj(const KeywordTable& newKeywords);

    struct Own {
        static constexpr State state = State::own;
        u8 m_bApplyEditToAllXFormPaths;
        TVtrCtlOperational transport;  // of channels alone
    } own{};
    friend struct ViewRows;

private:
    static const KeywordTable& keywords();
};

// It runs like a machine.
class CTEChannelVidObj : public CTECommonVidObj, public CVqVtrDev {
public:
    static constexpr u8 FIRST_INSTANCE = 0xA1, LAST_INSTANCE = 0xA4, COUNT = 4;  // in an M/E
    CTEChannelVidObj() : CTECommonVidObj(keywords()), CVqVtrDev(*this, TRANSPORT(Own, transport)) {}

    bool OnShowState() override;

private:
    static const KeywordTable& keywords();
};
