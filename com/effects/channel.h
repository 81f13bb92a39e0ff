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
        EnabledState = 1, SourceParams = 2, TargetParams = 3, LocatePath = 4, RotatePath = 5, SourceSpinXPath = 6,
        SourceSpinYPath = 7, SourceSpinZPath = 8, TargetSpinXPath = 9, TargetSpinYPath = 10, TargetSpinZPath = 11,
        PerspectivePath = 12, PostTransformPath = 13, ApplyEditToAllXFormPaths = 14, SetToDefaults = 16, CropOn = 32,
        FrontHorizRevOn = 34, FrontVertRevOn = 35, BackHorizRevOn = 36, BackVertRevOn = 37, FrontVideoSource = 39,
        BackVideoSource = 40, FrameParams = 41, FrontVideoKey = 42, BackVideoKey = 43, KeyerFlag = 44,
        ChannelPriority = 45, SkewPath = 48, AspectPath = 49, CropPath = 50, ShadowOn = 52,
        ShadowCropState = 53, ShadowOffsetXOffsetYScaleOpac = 54, ShadowCropRightLeftTopBottom = 55,
        ShadowCropSoftRightLeftTopBottom = 56, ShadowHueSatBrightSoftness = 57, ShadowPath = 58, EasyCubeOn = 59,
        WarpMode = 86, YurlWarpPath = 87, PageTurnShowSides = 88, PageBackIsMatte = 89, PageTurnDirection = 90,
        PageTurnSplitAxisHor = 91, PageTurnSplitAxisVert = 92, PageTurnRadiusAngleOffset = 93,
        PageTurnBackHueSatBright = 94, PageTurnSplitAxisPosHorVert = 95, ModHorMode = 98, ModHorPattern = 99,
        ModHorPhaseLocked = 100, ModHorPatternPlusOnly = 101, ModHorCycleLimitEnable = 102, ModVertModeFollowHor = 103,
        ModVertMode = 104, ModVertPattern = 105, ModVertPhaseLocked = 106, ModVertPatternPlusOnly = 107,
        ModVertCycleLimitEnable = 108, ModHorCenterXCenterYAngle = 109, ModHorAmpFreqPhase = 110,
        ModHorPhaseSpeed = 111, ModHorCycleCount = 112, ModVertCenterXCenterYAngle = 113, ModVertAmpFreqPhase = 114,
        ModVertPhaseSpeed = 115, ModVertCycleCount = 116, SlitsPattern = 118, SlitsModPhaseLocked = 119,
        SlitsPatternPlusOnly = 120, SlitsCycleLimitEnable = 121, SlitsModAmpFreqPhase = 122,
        SlitsPosOffsetNumberPhase = 123, SlitsAngleRandomness = 124, SlitsModPhaseSpeed = 125, SlitsCycleCount = 126,
        SplitsMode = 128, SplitsDoubleImage = 129, SplitsMirrorRight = 130, SplitsMirrorLeft = 131,
        SplitsMirrorTop = 132, SplitsMirrorBottom = 133,
        SplitsMirrorPath = 134, SplitsSepAllHorVert = 135, SplitsSepRightLeftTopBottom = 136, SplitsAxisHorVert = 137,
        DefocusMode = 139, DefocusNAMMatteEnable = 140, DefocusVideoAmountAspectNAMRatio = 141,
        DefocusNAMMatteHueSatBright = 142, DefocusPath = 143, GlowMode = 145, GlowWidthAspectOpac = 146,
        GlowHueSatBright = 147, GlowPath = 148, AmbientHueSatBrightIntensity = 150, AmbientShadingPath = 151,
        Light1 = 152, Light2 = 153, Light3 = 154, Light4 = 155, Light1PositionPath = 156, Light2PositionPath = 157,
        Light3PositionPath = 158, Light4PositionPath = 159, Light1AttribPath = 160, Light2AttribPath = 161,
        Light3AttribPath = 162, Light4AttribPath = 163, ORMatteMode = 164, ORLoopOn = 165, ORForceStrobe = 166,
        ORShowPicture = 167, ORLoopReset = 168, ORMode = 169, ORStrobeType = 170, ORLayeringMode = 171,
        ORDecayStarDecayBlur = 172, ORStrobePeriodDutyCycle = 173, ORTrailWindDirectionSpeed = 174, ORPath = 175,
        RipplePattern = 177, RipplePatternPlusOnly = 178, RippleCycleLimitEnable = 179, RipplePhaseLocked = 180,
        RippleAmpFreqPhase = 181, RipplePhaseSpeed = 182, RipplePosHorPosVert = 183, RippleAngleAspect = 184,
        RippleCycleCount = 185, SphereSizeAspect = 187, SpherePosHorPosVert = 188, SphereHorWrapVertWrap = 189,
        ORMatteHueSatBrightSpeed = 190, InterpolationMode = 192,
    };
    // The values of records, each with its number in commands.
    enum SourcePart : u8 {
        SIZE = 1, SOURCE_LOCATE_X = 2, SOURCE_LOCATE_Y = 3, SOURCE_LOCATE_Z = 4, SOURCE_AXIS_X = 5, SOURCE_AXIS_Y = 6,
        SOURCE_AXIS_Z = 7, SOURCE_SPIN_X = 8, SOURCE_SPIN_Y = 9, SOURCE_SPIN_Z = 10,
        // Only turned: it shows in the target's rotation.
        SOURCE_ROTATION_X = 11, SOURCE_ROTATION_Y = 12, SOURCE_ROTATION_Z = 13,
    };
    enum TargetPart : u8 {
        LOCATE_X = 1, LOCATE_Y = 2, LOCATE_Z = 3, AXIS_X = 4, AXIS_Y = 5, AXIS_Z = 6, SPIN_X = 7, SPIN_Y = 8,
        SPIN_Z = 9, ROTATION_X = 10, ROTATION_Y = 11, ROTATION_Z = 12, PERSPECTIVE_X = 13, PERSPECTIVE_Y = 14,
        PERSPECTIVE_1_BY_D = 15, POST_TRANSFORM_X = 16, POST_TRANSFORM_Y = 17, POST_TRANSFORM_Z = 18,
    };
    enum FramePart : u8 {
        SKEW_X = 1, SKEW_Y = 2, ASPECT_X = 3, ASPECT_Y = 4, ASPECT_RATIO = 5, CROP_RIGHT = 6, CROP_LEFT = 7,
        CROP_TOP = 8, CROP_BOTTOM = 9, CROP_SOFT_RIGHT = 10, CROP_SOFT_LEFT = 11, CROP_SOFT_TOP = 12,
        CROP_SOFT_BOTTOM = 13,
    };
    // How a value goes from keyframe to keyframe. With ALL_AXES a spin's paths for X, Y and Z change together.
    enum PathPart : u8 { TENSION = 1, CONTINUITY = 2, BIAS = 3, TYPE = 4, HOLD = 5, ALL_AXES = 16 };
    enum LightPart : u8 {
        LIGHT_TYPE = 1, INDEPENDENT_FLARE = 2, POSITION_X = 3, POSITION_Y = 4, POSITION_Z = 5, LIGHT_ROTATION_X = 6,
        LIGHT_ROTATION_Y = 7, LIGHT_ROTATION_Z = 8, INTENSITY = 9, SOFTNESS = 10, GLOSS = 11, HUE = 12, SATURATION = 13,
        BRIGHTNESS = 14, FLARE_INTENSITY = 15, FLARE_RATIO = 16, FLARE_HUE = 17, FLARE_SATURATION = 18,
        FLARE_BRIGHTNESS = 19,
    };
    // clang-format on

    static constexpr u8 FIRST_GLOBAL = 0xB1, LAST_GLOBAL = 0xB4;  // in an M/E, one for each channel

    // Where the values of SourceParams and TargetParams lie in the record, in the order of their numbers.
    static constexpr u8 SOURCE_PLACES[] = {60, 0, 4, 8, 12, 16, 20, 88, 92, 96};
    static constexpr u8 TARGET_PLACES[] = {24, 28, 32, 36,  40,  44,  100, 104, 108,
                                           48, 52, 56, 112, 116, 120, 124, 128, 132};

    CTECommonVidObj() : CTECommonVidObj(keywords()) {}

    void ParseMessage(CVideoObjectMsg& msg) override;
    int SaveExtra(std::span<u8>) const override { return 0; }  // an effect keeps its state, not a memory
    bool OnShowState() override;

protected:
    explicit CTECommonVidObj(const KeywordTable& newKeywords);
    void refuseParts(CVideoObjectMsg& msg, const Keyword& row) const override;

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

protected:
    void refuseParts(CVideoObjectMsg& msg, const Keyword& row) const override;

private:
    static const KeywordTable& keywords();
};
