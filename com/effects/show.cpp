// What an engineer sees of a channel: all its values in the order of its record.

#include "com/effects/channel.h"
#include "platform/io/io.h"

#include <string_view>

namespace {

using T = TEffectChannel;

enum Form : u8 { usualForm, wholeNumber, inOneLine };  // a number of four bytes may be whole

struct Shown {
    const char* text;  // a heading, or the name of a value
    Field field = {};
    Form form = usualForm;
};
constexpr Field firstThree(Field all)
{
    all.count = 3;
    return all;
}
#define SHOWN(member) \
    Shown { #member, AT(T, member) }
#define COUNTED(member) \
    Shown { #member, AT(T, member), wholeNumber }

// clang-format off
constexpr Shown VIEW[] = {
    {"\n\nCTEBasicDataPlusUserView DUMP\n"}, SHOWN(view.mLocateSource), SHOWN(view.mLocateAxisSource),
    {"\n"}, SHOWN(view.mLocateTarget), SHOWN(view.mLocateAxisTarget), SHOWN(view.mRotateTarget),
    {"\n"},
    {"\n\n\tCTEBasicData DUMP\n"}, COUNTED(view.mEnabledState), SHOWN(view.mSize),
    {"\n\n"}, SHOWN(view.mSpinSource), SHOWN(view.mSpinTarget), SHOWN(view.mPerspective), SHOWN(view.mPostLocate),
    {"\n"},
    {"\n Path params not all shown"}, SHOWN(view.mLocatePath), SHOWN(view.mRotatePath), SHOWN(view.mSpinXSourcePath),
    SHOWN(view.mSpinYSourcePath), SHOWN(view.mSpinZSourcePath), SHOWN(view.mSpinXTargetPath),
    SHOWN(view.mSpinYTargetPath), SHOWN(view.mSpinZTargetPath), SHOWN(view.mPerspectivePath), SHOWN(view.mPostPath),
    {"\n"},
};
constexpr Shown KEYER[] = {
    {"\n\n\tCTEKeyerData DUMP\n"}, SHOWN(mCropOn), SHOWN(mFrontHorizRevOn), SHOWN(mFrontVertRevOn),
    SHOWN(mBackHorizRevOn), SHOWN(mBackVertRevOn), SHOWN(mFullRasterOn),
    {"\n "}, COUNTED(mFrontVideoSource), COUNTED(mBackVideoSource), COUNTED(mFrontVideoKey), COUNTED(mBackVideoKey),
    SHOWN(mChannelPriority),
    {"\n      CTEKeyerFrameParams:"}, {"mSkewX", AT(T, mFrameParams.mSkew[0])},
    {"mSkewY", AT(T, mFrameParams.mSkew[1])}, {"mAspectX", AT(T, mFrameParams.mAspect[0])},
    {"mAspectY", AT(T, mFrameParams.mAspect[1])}, {"mAspectRatio", AT(T, mFrameParams.mAspect[2])},
    {"\n mCropPos right", AT(T, mFrameParams.mCropPos[0]), inOneLine},
    {" left", AT(T, mFrameParams.mCropPos[1]), inOneLine}, {"    top", AT(T, mFrameParams.mCropPos[2]), inOneLine},
    {"  bot", AT(T, mFrameParams.mCropPos[3]), inOneLine},
    {"\n mCropSof right", AT(T, mFrameParams.mCropSof[0]), inOneLine},
    {" left", AT(T, mFrameParams.mCropSof[1]), inOneLine}, {"    top", AT(T, mFrameParams.mCropSof[2]), inOneLine},
    {"  bot", AT(T, mFrameParams.mCropSof[3]), inOneLine},
    {"\n"},
    {"\n Path params"}, SHOWN(mSkewPath), SHOWN(mAspectPath), SHOWN(mCropPath),
    {"\n"},
    {"\n\nCTEAdvancedKeyerData DUMP\n"},
    {"\nDrop Shadow"}, SHOWN(mTEShadowOn), SHOWN(mTEShadowCropState), SHOWN(mShadowOffsetXOffsetYScaleOpac),
    SHOWN(mShadowCropRightLeftTopBottom), SHOWN(mShadowCropSoftRightLeftTopBottom),
    {"mShadowHueSatBright and GlowNShadowSoftness", AT(T, mShadowHueSatBrightSoftness)},
    {"\n"}, SHOWN(mbEasyCubeOn), SHOWN(mWarpMode), SHOWN(mYurlWarpPath),
    {"\nPageTurn"}, SHOWN(mPageTurnShowSides), SHOWN(mbPageBackIsMatte), SHOWN(mPageTurnDirection),
    SHOWN(mbPageTurnSplitAxisHor), SHOWN(mbPageTurnSplitAxisVert), SHOWN(mPageTurnRadiusAngleOffset),
    SHOWN(mPageTurnBackHueSatBright), {"mPageTurnSplitAxisPosHor Vert", AT(T, mPageTurnSplitAxisPosHorVert)},
    {"\nModulate Position/Size Params"}, SHOWN(mModHorMode), SHOWN(mModHorPattern), SHOWN(mbModHorPhaseLocked),
    SHOWN(mbModHorPatternPlusOnly), SHOWN(mbModHorCycleLimitEnable),
    {"\n "}, SHOWN(mbModVertModeFollowHor), SHOWN(mModVertMode), SHOWN(mModVertPattern), SHOWN(mbModVertPhaseLocked),
    SHOWN(mbModVertPatternPlusOnly), SHOWN(mbModVertCycleLimitEnable),
    {"\n"}, SHOWN(mModHorCenterXCenterYAngle), SHOWN(mModHorAmpFreqPhase), SHOWN(mModHorPhaseSpeed),
    SHOWN(mModHorCycleCount),
    {"\n"}, {"mModVert CenterX,CenterY,Angle", AT(T, mModVertCenterXCenterYAngle)},
    {"mModVert Amp,Freq,Phase", AT(T, mModVertAmpFreqPhase)}, {"mModVert PhaseSpeed", AT(T, mModVertPhaseSpeed)},
    {"mModVert CycleCount", AT(T, mModVertCycleCount)},
    {"\n\n*****Slits Params"}, SHOWN(mSlitsPattern), SHOWN(mbSlitsModPhaseLocked), SHOWN(mbSlitsPatternPlusOnly),
    SHOWN(mbSlitsCycleLimitEnable), {"mSlitsMod Amp,Freq,Phase", AT(T, mSlitsModAmpFreqPhase)},
    {"mSlitsPos Offset,Number,Phase", AT(T, mSlitsPosOffsetNumberPhase)},
    {"mSlits Angle,Randomness", AT(T, mSlitsAngleRandomness)}, SHOWN(mSlitsModPhaseSpeed), SHOWN(mSlitsCycleCount),
    {"\n\n*****Splits and Mirrors"}, SHOWN(mbSplitsMode), SHOWN(mbSplitsDoubleImage), SHOWN(mbSplitsMirrorRight),
    SHOWN(mbSplitsMirrorLeft), SHOWN(mbSplitsMirrorTop), SHOWN(mbSplitsMirrorBottom), SHOWN(mSplitsMirrorPath),
    SHOWN(mSplitsSepAllHorVert), SHOWN(mSplitsSepRightLeftTopBottom), SHOWN(mSplitsAxisHorVert),
    {"\n\n****Defocus"}, SHOWN(mDefocusMode), SHOWN(mbDefocusNAMMatteEnable),
    SHOWN(mDefocusVideoAmountAspectNAMRatio), SHOWN(mDefocusNAMMatteHueSatBright), SHOWN(mDefocusPath),
    {"\n\n****TEGlow"}, SHOWN(mTEGlowMode),
    {"mTEGlowWidthAspectOpac", firstThree(AT(T, mTEGlowWidthAspectOpac))}, SHOWN(mTEGlowHueSatBright),
    SHOWN(mTEGlowPath),
    {"\n\n****TELighting"}, SHOWN(mAmbientHueSatBrightIntensity), SHOWN(mAmbientShadingPath),
    {"\n\n   ****Light0"}, SHOWN(mLight[0].mLightType), SHOWN(mLight[0].mbIndepFlareIntensityOn),
    SHOWN(mLight[0].mLightPosition), SHOWN(mLight[0].mLightRotation), SHOWN(mLight[0].mLightIntensSoftnGloss),
    SHOWN(mLight[0].mLightColor), SHOWN(mLight[0].mFlareIntensityRatio), SHOWN(mLight[0].mFlareColor),
    SHOWN(mLightPositionPath[0]), SHOWN(mLightAttribPath[0]),
    {"\n\n   ****Light1"}, SHOWN(mLight[1].mLightType), SHOWN(mLight[1].mbIndepFlareIntensityOn),
    SHOWN(mLight[1].mLightPosition), SHOWN(mLight[1].mLightRotation), SHOWN(mLight[1].mLightIntensSoftnGloss),
    SHOWN(mLight[1].mLightColor), SHOWN(mLight[1].mFlareIntensityRatio), SHOWN(mLight[1].mFlareColor),
    SHOWN(mLightPositionPath[1]), SHOWN(mLightAttribPath[1]),
    {"\n\n   ****Light2"}, SHOWN(mLight[2].mLightType), SHOWN(mLight[2].mbIndepFlareIntensityOn),
    SHOWN(mLight[2].mLightPosition), SHOWN(mLight[2].mLightRotation), SHOWN(mLight[2].mLightIntensSoftnGloss),
    SHOWN(mLight[2].mLightColor), SHOWN(mLight[2].mFlareIntensityRatio), SHOWN(mLight[2].mFlareColor),
    SHOWN(mLightPositionPath[2]), SHOWN(mLightAttribPath[2]),
    {"\n\n   ****Light3"}, SHOWN(mLight[3].mLightType), SHOWN(mLight[3].mbIndepFlareIntensityOn),
    SHOWN(mLight[3].mLightPosition), SHOWN(mLight[3].mLightRotation), SHOWN(mLight[3].mLightIntensSoftnGloss),
    SHOWN(mLight[3].mLightColor), SHOWN(mLight[3].mFlareIntensityRatio), SHOWN(mLight[3].mFlareColor),
    SHOWN(mLightPositionPath[3]), SHOWN(mLightAttribPath[3]),
    {"\n\n****Output Recursive"}, SHOWN(mbORLoopOn), SHOWN(mbORForceStrobe), SHOWN(mbORShowPicture),
    SHOWN(mbORLoopReset), SHOWN(mORMode), SHOWN(mORStrobeType), SHOWN(mORLayeringMode), SHOWN(mORMatteMode),
    SHOWN(mORDecayStarDecayBlur), SHOWN(mORStrobePeriodDutyCycle), SHOWN(mORTrailWindDirectionSpeed), SHOWN(mORPath),
    SHOWN(mORMatteHueSatBrightSpeed),
    {"\n\n****RIPPLE and SPHERE"}, SHOWN(mRipplePattern), SHOWN(mbRipplePatternPlusOnly),
    SHOWN(mbRippleCycleLimitEnable), SHOWN(mbRipplePhaseLocked), SHOWN(mRippleAmpFreqPhase), SHOWN(mRipplePhaseSpeed),
    SHOWN(mRipplePosHorPosVert), SHOWN(mRippleAngleAspect), SHOWN(mRippleCycleCount),
    {"\n"}, SHOWN(mSphereSizeAspect), SHOWN(mSpherePosHorPosVert), SHOWN(mSphereHorWrapVertWrap),
    {"\n\n****INTERPOLATION MODE"}, SHOWN(mTEInterpolationMode),
};
// clang-format on
#undef SHOWN
#undef COUNTED

void print(const CMessageTarget& channel, const Shown& one)
{
    const std::string_view name = std::string_view(one.text).substr(std::string_view(one.text).rfind('.') + 1);
    if (one.field.size == 0)
        return void(io::printf("%s", one.text));
    if (one.form == inOneLine)
        return void(io::printf("%s%e", one.text, Reader(channel.bytes(one.field)).take<float>() + 0.));
    io::printf("\n %.*s=", static_cast<int>(name.size()), name.data());
    if (one.field.size == sizeof(CTLPathTCB)) {
        const auto path = Reader(channel.bytes(one.field)).take<CTLPathTCB>();
        io::printf("\t%e\t%e\t%e type\t%d hold\t%d", path.mTension + 0., path.mContinuity + 0., path.mBias + 0.,
                   path.mPathType, path.mHold);
    } else if (one.field.size < sizeof(float) || one.form == wholeNumber) {
        io::printf("\t%d", static_cast<int>(channel.value(one.field)));
    } else {
        for (int i = 0; i < one.field.count; ++i)
            io::printf("\t%e", Reader(channel.bytes(one.field, i)).take<float>() + 0.);
    }
}

}  // namespace

bool CTECommonVidObj::OnShowState()
{
    io::printf("\n\n********CTECommonVidObj::OnShowState()********");
    for (const Shown& one : VIEW)
        print(*this, one);
    io::printf("\n m_bApplyEditToAllXFormPaths == %d\n", own.m_bApplyEditToAllXFormPaths);
    return true;
}

bool CTEChannelVidObj::OnShowState()
{
    io::printf("\n*** TE CHANNEL ***\n         ********CVqVtrDev::OnShowState()********");
    printTransport();
    io::printf("\n\n********CTEChannelVidObj::OnShowState()********");
    for (const Shown& one : VIEW)
        print(*this, one);
    for (const Shown& one : KEYER)
        print(*this, one);
    io::printf("\n");
    return true;
}
