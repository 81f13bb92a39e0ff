#include "com/effects/channel.h"

// --- what the values may be ---------------------------------------------------------------------------------------

namespace {

constexpr float FAR = 1e6;
constexpr PartRule anything{0, -FAR, FAR}, fraction{0, 0, 1}, whole{1, 0, 1}, half{.5, 0, 1}, hue{0, 0, 360, 16, wraps},
    aspect{0, -1, 1}, phase{0, -255, 255}, tuning{0, -10, 10};

// From keyframe to keyframe a value goes in a line, in one with soft ends, in a curve, or in a line up to a pause.
constexpr PartRule pathParts[] = {tuning, tuning, tuning, {2, 0, 4, 1, restarts, 1}, {0, 0, 1, 1, stops, 1}};
constexpr Rule path = parts(pathParts, true), anyNumber = range(0, 0xFFFFFFFF);

// clang-format off
constexpr PartRule
    frame[] = {anything, anything, anything, anything, {1, .01, 100}, {4, -FAR, FAR}, {-4, -FAR, FAR}, {3, -FAR, FAR},
               {-3, -FAR, FAR}, fraction, fraction, fraction, fraction},
    light[] = {{0, 0, 3, 1, restarts, 1}, {0, 0, 1, 1, stops, 1}, anything, anything, anything, anything, anything,
               anything, whole, half, half, hue, fraction, whole, fraction, fraction, hue, fraction, whole},
    colour[]          = {hue, whole, whole},
    shadowOffset[]    = {{.5, -FAR, FAR}, {-.5, -FAR, FAR}, {1, .001, 100}, half},
    shadowCrop[]      = {{4, 0, FAR}, {-4, -FAR, 0}, {3, 0, FAR}, {-3, -FAR, 0}},
    softness[]        = {fraction, fraction, fraction, fraction},
    shadowColour[]    = {hue, fraction, fraction, half},
    pageTurn[]        = {{1, .125, 8}, {.1, -FAR, FAR}, anything},
    pageTurnAxis[]    = {{0, -16, 16}, {0, -9, 9}},
    centre[]          = {anything, anything, anything},
    modulation[]      = {{1, 0, 999.99}, {.1, 0, FAR}, phase},
    phaseSpeed[]      = {{0, -20, 20}},
    slitsModulation[] = {{0, 0, 999.99}, {1, 0, 14.76}, phase},
    slits[]           = {{0, 0, FAR}, {50, 1, 500}, {0, -16, 16}},
    slitsAngle[]      = {anything, fraction},
    separation[]      = {{0, -16, 16}, {0, -16, 16}, {0, -12, 12}},
    sides[]           = {{0, -16, 16}, {0, -16, 16}, {0, -12, 12}, {0, -12, 12}},
    splitAxis[]       = {{0, -17, 17}, {0, -10, 10}},
    defocus[]         = {{.25, 0, 1}, aspect, aspect},
    glow[]            = {{.25, 0, 1}, aspect, whole, half},
    ambient[]         = {hue, fraction, fraction, whole},
    decay[]           = {half, fraction, fraction},
    strobe[]          = {{20, 1, 600, 64}, whole},
    wind[]            = {{.125, -FAR, FAR, 2048}, {5, 0, 200}},
    ripple[]          = {{1, 0, 999.99}, {1, 0, 14.76}, phase},
    ripplePosition[]  = {{0, -23, 23}, {0, -23, 23}},
    rippleAngle[]     = {anything, aspect},
    sphereSize[]      = {{1, 0, FAR}, aspect},
    anyTwo[]          = {anything, anything},
    sphereWrap[]      = {{1, 0, FAR}, {1, 0, FAR}},
    recursionColour[] = {hue, whole, whole, {3, -100, 100}};
// clang-format on

}  // namespace

// --- rows --------------------------------------------------------------------------------------------------------

// Global objects and channels have them.
struct ViewRows {
    using T = CTEBasicDataPlusUserView;
    using Kw = CTECommonVidObj::Kw;

    // The values as the operator turned them come in one message, and lie in several places.
    template <const auto& places>
    static void takeView(CMessageTarget& object, CVideoObjectMsg& msg, const Keyword&)
    {
        Reader data(msg.data);
        const bool isWhole = data.take<u8>() == 0;
        const auto values = data.takeBytes(sizeof(float) * std::size(places));
        if (!isWhole || values.empty())
            return msg.refuse();
        for (std::size_t i = 0; i < std::size(places); ++i)
            std::memcpy(object.record(State::operational).data() + places[i], values.data() + sizeof(float) * i,
                        sizeof(float));
    }
    template <const auto& places>
    static void answerView(CMessageTarget& object, CVideoObjectMsg& msg, const Keyword&)
    {
        std::array<u8, 1 + sizeof(float) * std::size(places)> data{};
        for (std::size_t i = 0; i < std::size(places); ++i)
            std::memcpy(data.data() + 1 + sizeof(float) * i, object.record(State::operational).data() + places[i],
                        sizeof(float));
        object.answer(msg, data);
    }
    static constexpr Field record{0, 1, 0, State::operational, offsetof(T, mRotate), false};
    static constexpr Special source{.manner = told,
                                    .actuate = takeView<CTECommonVidObj::SOURCE_PLACES>,
                                    .answer = answerView<CTECommonVidObj::SOURCE_PLACES>,
                                    .at = record},
        target{.manner = told,
               .actuate = takeView<CTECommonVidObj::TARGET_PLACES>,
               .answer = answerView<CTECommonVidObj::TARGET_PLACES>,
               .at = record};

    // clang-format off
    static constexpr std::array<Keyword, 14> all{{
        {Kw::EnabledState,             AT(T, mEnabledState),     range(0, 1)},
        {Kw::SourceParams,             source},
        {Kw::TargetParams,             target},
        {Kw::LocatePath,               AT(T, mLocatePath),       path},
        {Kw::RotatePath,               AT(T, mRotatePath),       path},
        {Kw::SourceSpinXPath,          AT(T, mSpinXSourcePath),  path},
        {Kw::SourceSpinYPath,          AT(T, mSpinYSourcePath),  path},
        {Kw::SourceSpinZPath,          AT(T, mSpinZSourcePath),  path},
        {Kw::TargetSpinXPath,          AT(T, mSpinXTargetPath),  path},
        {Kw::TargetSpinYPath,          AT(T, mSpinYTargetPath),  path},
        {Kw::TargetSpinZPath,          AT(T, mSpinZTargetPath),  path},
        {Kw::PerspectivePath,          AT(T, mPerspectivePath),  path},
        {Kw::PostTransformPath,        AT(T, mPostPath),         path},
        {Kw::ApplyEditToAllXFormPaths, AT(CTECommonVidObj::Own, m_bApplyEditToAllXFormPaths), onOff},
    }};
    // clang-format on
    static constexpr Records records = ::records<T, CTECommonVidObj::Own>();
};

CTECommonVidObj::CTECommonVidObj(const KeywordTable& newKeywords) : CVideoObject(newKeywords)
{
    bind(State::own, {reinterpret_cast<u8*>(&own), sizeof own});
}

const KeywordTable& CTECommonVidObj::keywords()
{
    constexpr u8 LAST = 31;
    static constexpr KeywordTable table(ViewRows::records, ViewRows::all, LAST, nearest);
    return table;
}

const KeywordTable& CTEChannelVidObj::keywords()
{
    using T = TEffectChannel;
    // clang-format off
    static constexpr std::array<Keyword, 120> own{{
        {CropOn,                           AT(T, mCropOn),                           onOff},
        {FrontHorizRevOn,                  AT(T, mFrontHorizRevOn),                  onOff},
        {FrontVertRevOn,                   AT(T, mFrontVertRevOn),                   onOff},
        {BackHorizRevOn,                   AT(T, mBackHorizRevOn),                   onOff},
        {BackVertRevOn,                    AT(T, mBackVertRevOn),                    onOff},
        {FrontVideoSource,                 AT(T, mFrontVideoSource),                 anyNumber},
        {BackVideoSource,                  AT(T, mBackVideoSource),                  anyNumber},
        {FrameParams,                      AT(T, mFrameParams),                      parts(frame), 0, {told}},
        {FrontVideoKey,                    AT(T, mFrontVideoKey),                    anyNumber, 240},
        {BackVideoKey,                     AT(T, mBackVideoKey),                     anyNumber, 240},
        {KeyerFlag,                        AT(T, mKeyerFlagKw2C),                    onOff},
        {ChannelPriority,                  AT(T, mChannelPriority),                  range(0, 3)},
        {SkewPath,                         AT(T, mSkewPath),                         path},
        {AspectPath,                       AT(T, mAspectPath),                       path},
        {CropPath,                         AT(T, mCropPath),                         path},
        {ShadowOn,                         AT(T, mTEShadowOn),                       onOff},
        {ShadowCropState,                  AT(T, mTEShadowCropState),                range(1, 2, restarts), 1},
        {ShadowOffsetXOffsetYScaleOpac,    AT(T, mShadowOffsetXOffsetYScaleOpac),    parts(shadowOffset)},
        {ShadowCropRightLeftTopBottom,     AT(T, mShadowCropRightLeftTopBottom),     parts(shadowCrop)},
        {ShadowCropSoftRightLeftTopBottom, AT(T, mShadowCropSoftRightLeftTopBottom), parts(softness)},
        {ShadowHueSatBrightSoftness,       AT(T, mShadowHueSatBrightSoftness),       parts(shadowColour)},
        {ShadowPath,                       AT(T, mShadowPath),                       path},
        {EasyCubeOn,                       AT(T, mbEasyCubeOn),                      onOff},
        {WarpMode,                         AT(T, mWarpMode),                         range(0, 6, restarts)},
        {YurlWarpPath,                     AT(T, mYurlWarpPath),                     path},
        {PageTurnShowSides,                AT(T, mPageTurnShowSides),                range(0, 2, restarts)},
        {PageBackIsMatte,                  AT(T, mbPageBackIsMatte),                 onOff},
        {PageTurnDirection,                AT(T, mPageTurnDirection),                range(0, 1, restarts)},
        {PageTurnSplitAxisHor,             AT(T, mbPageTurnSplitAxisHor),            onOff},
        {PageTurnSplitAxisVert,            AT(T, mbPageTurnSplitAxisVert),           onOff},
        {PageTurnRadiusAngleOffset,        AT(T, mPageTurnRadiusAngleOffset),        parts(pageTurn)},
        {PageTurnBackHueSatBright,         AT(T, mPageTurnBackHueSatBright),         parts(colour)},
        {PageTurnSplitAxisPosHorVert,      AT(T, mPageTurnSplitAxisPosHorVert),      parts(pageTurnAxis)},
        {ModHorMode,                       AT(T, mModHorMode),                       range(0, 2, restarts)},
        {ModHorPattern,                    AT(T, mModHorPattern),                    range(0, 7, restarts)},
        {ModHorPhaseLocked,                AT(T, mbModHorPhaseLocked),               onOff},
        {ModHorPatternPlusOnly,            AT(T, mbModHorPatternPlusOnly),           onOff},
        {ModHorCycleLimitEnable,           AT(T, mbModHorCycleLimitEnable),          onOff},
        {ModVertModeFollowHor,             AT(T, mbModVertModeFollowHor),            onOff},
        {ModVertMode,                      AT(T, mModVertMode),                      range(0, 2, restarts)},
        {ModVertPattern,                   AT(T, mModVertPattern),                   range(0, 7, restarts)},
        {ModVertPhaseLocked,               AT(T, mbModVertPhaseLocked),              onOff},
        {ModVertPatternPlusOnly,           AT(T, mbModVertPatternPlusOnly),          onOff},
        {ModVertCycleLimitEnable,          AT(T, mbModVertCycleLimitEnable),         onOff},
        {ModHorCenterXCenterYAngle,        AT(T, mModHorCenterXCenterYAngle),        parts(centre)},
        {ModHorAmpFreqPhase,               AT(T, mModHorAmpFreqPhase),               parts(modulation)},
        {ModHorPhaseSpeed,                 AT(T, mModHorPhaseSpeed),                 parts(phaseSpeed)},
        {ModHorCycleCount,                 AT(T, mModHorCycleCount),                 range(1, 128), 1},
        {ModVertCenterXCenterYAngle,       AT(T, mModVertCenterXCenterYAngle),       parts(centre)},
        {ModVertAmpFreqPhase,              AT(T, mModVertAmpFreqPhase),              parts(modulation)},
        {ModVertPhaseSpeed,                AT(T, mModVertPhaseSpeed),                parts(phaseSpeed)},
        {ModVertCycleCount,                AT(T, mModVertCycleCount),                range(1, 128), 1},
        {SlitsPattern,                     AT(T, mSlitsPattern),                     range(0, 7, restarts)},
        {SlitsModPhaseLocked,              AT(T, mbSlitsModPhaseLocked),             onOff},
        {SlitsPatternPlusOnly,             AT(T, mbSlitsPatternPlusOnly),            onOff},
        {SlitsCycleLimitEnable,            AT(T, mbSlitsCycleLimitEnable),           onOff},
        {SlitsModAmpFreqPhase,             AT(T, mSlitsModAmpFreqPhase),             parts(slitsModulation)},
        {SlitsPosOffsetNumberPhase,        AT(T, mSlitsPosOffsetNumberPhase),        parts(slits)},
        {SlitsAngleRandomness,             AT(T, mSlitsAngleRandomness),             parts(slitsAngle)},
        {SlitsModPhaseSpeed,               AT(T, mSlitsModPhaseSpeed),               parts(phaseSpeed)},
        {SlitsCycleCount,                  AT(T, mSlitsCycleCount),                  range(1, 128), 1},
        {SplitsMode,                       AT(T, mbSplitsMode),                      onOff},
        {SplitsDoubleImage,                AT(T, mbSplitsDoubleImage),               onOff},
        {SplitsMirrorRight,                AT(T, mbSplitsMirrorRight),               onOff},
        {SplitsMirrorLeft,                 AT(T, mbSplitsMirrorLeft),                onOff},
        {SplitsMirrorTop,                  AT(T, mbSplitsMirrorTop),                 onOff},
        {SplitsMirrorBottom,               AT(T, mbSplitsMirrorBottom),              onOff},
        {SplitsMirrorPath,                 AT(T, mSplitsMirrorPath),                 path},
        {SplitsSepAllHorVert,              AT(T, mSplitsSepAllHorVert),              parts(separation)},
        {SplitsSepRightLeftTopBottom,      AT(T, mSplitsSepRightLeftTopBottom),      parts(sides)},
        {SplitsAxisHorVert,                AT(T, mSplitsAxisHorVert),                parts(splitAxis)},
        {DefocusMode,                      AT(T, mDefocusMode),                      range(0, 3, restarts)},
        {DefocusNAMMatteEnable,            AT(T, mbDefocusNAMMatteEnable),           onOff},
        {DefocusVideoAmountAspectNAMRatio, AT(T, mDefocusVideoAmountAspectNAMRatio), parts(defocus)},
        {DefocusNAMMatteHueSatBright,      AT(T, mDefocusNAMMatteHueSatBright),      parts(colour)},
        {DefocusPath,                      AT(T, mDefocusPath),                      path},
        {GlowMode,                         AT(T, mTEGlowMode),                       range(0, 3, restarts)},
        {GlowWidthAspectOpac,              AT(T, mTEGlowWidthAspectOpac),            parts(glow)},
        {GlowHueSatBright,                 AT(T, mTEGlowHueSatBright),               parts(colour)},
        {GlowPath,                         AT(T, mTEGlowPath),                       path},
        {AmbientHueSatBrightIntensity,     AT(T, mAmbientHueSatBrightIntensity),     parts(ambient)},
        {AmbientShadingPath,               AT(T, mAmbientShadingPath),               path},
        {Light1,                           AT(T, mLight[0]),                         parts(light)},
        {Light2,                           AT(T, mLight[1]),                         parts(light)},
        {Light3,                           AT(T, mLight[2]),                         parts(light)},
        {Light4,                           AT(T, mLight[3]),                         parts(light)},
        {Light1PositionPath,               AT(T, mLightPositionPath[0]),             path},
        {Light2PositionPath,               AT(T, mLightPositionPath[1]),             path},
        {Light3PositionPath,               AT(T, mLightPositionPath[2]),             path},
        {Light4PositionPath,               AT(T, mLightPositionPath[3]),             path},
        {Light1AttribPath,                 AT(T, mLightAttribPath[0]),               path},
        {Light2AttribPath,                 AT(T, mLightAttribPath[1]),               path},
        {Light3AttribPath,                 AT(T, mLightAttribPath[2]),               path},
        {Light4AttribPath,                 AT(T, mLightAttribPath[3]),               path},
        {ORMatteMode,                      AT(T, mORMatteMode),                      range(0, 2, restarts)},
        {ORLoopOn,                         AT(T, mbORLoopOn),                        onOff, 1},
        {ORForceStrobe,                    AT(T, mbORForceStrobe),                   onOff},
        {ORShowPicture,                    AT(T, mbORShowPicture),                   onOff, 1},
        {ORLoopReset,                      AT(T, mbORLoopReset),                     onOff},
        {ORMode,                           AT(T, mORMode),                           range(0, 4, restarts)},
        {ORStrobeType,                     AT(T, mORStrobeType),                     range(0, 2, restarts), 1},
        {ORLayeringMode,                   AT(T, mORLayeringMode),                   range(0, 2, restarts)},
        {ORDecayStarDecayBlur,             AT(T, mORDecayStarDecayBlur),             parts(decay)},
        {ORStrobePeriodDutyCycle,          AT(T, mORStrobePeriodDutyCycle),          parts(strobe)},
        {ORTrailWindDirectionSpeed,        AT(T, mORTrailWindDirectionSpeed),        parts(wind)},
        {ORPath,                           AT(T, mORPath),                           path},
        {RipplePattern,                    AT(T, mRipplePattern),                    range(0, 7, restarts)},
        {RipplePatternPlusOnly,            AT(T, mbRipplePatternPlusOnly),           onOff},
        {RippleCycleLimitEnable,           AT(T, mbRippleCycleLimitEnable),          onOff},
        {RipplePhaseLocked,                AT(T, mbRipplePhaseLocked),               onOff},
        {RippleAmpFreqPhase,               AT(T, mRippleAmpFreqPhase),               parts(ripple)},
        {RipplePhaseSpeed,                 AT(T, mRipplePhaseSpeed),                 parts(phaseSpeed)},
        {RipplePosHorPosVert,              AT(T, mRipplePosHorPosVert),              parts(ripplePosition)},
        {RippleAngleAspect,                AT(T, mRippleAngleAspect),                parts(rippleAngle)},
        {RippleCycleCount,                 AT(T, mRippleCycleCount),                 range(1, 128), 1},
        {SphereSizeAspect,                 AT(T, mSphereSizeAspect),                 parts(sphereSize)},
        {SpherePosHorPosVert,              AT(T, mSpherePosHorPosVert),              parts(anyTwo)},
        {SphereHorWrapVertWrap,            AT(T, mSphereHorWrapVertWrap),            parts(sphereWrap)},
        {ORMatteHueSatBrightSpeed,         AT(T, mORMatteHueSatBrightSpeed),         parts(recursionColour)},
        {InterpolationMode,                AT(T, mTEInterpolationMode),              range(0, 2, restarts)},
    }};
    // clang-format on
    static constexpr auto rows =
        joined(ViewRows::all, joined(own, joined(transportRows(TRANSPORT(Own, transport)), fileRows<6>())));
    static constexpr Records records = [] {
        Records all = ViewRows::records;
        all.of[static_cast<u8>(State::operational)].size = sizeof(T);
        return all;
    }();
    static constexpr KeywordTable table(records, rows, InterpolationMode, nearest);
    return table;
}
