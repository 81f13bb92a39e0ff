// The records of the transform engine: how it moves a picture in space, and what it does to it besides. The mainframe
// sends them as they lie here.

#pragma once

#include "com/messages/keywords.h"

// Real numbers one after the other. A colour is hue, saturation and brightness.
using Vector2 = Stored<float>[2];
using Vector3 = Stored<float>[3];
using Vector4 = Stored<float>[4];

// How a value goes from keyframe to keyframe.
struct CTLPathTCB {
    Stored<float> mTension, mContinuity, mBias;
    u8 mPathType, mHold;
};
static_assert(sizeof(CTLPathTCB) == 14 && offsetof(CTLPathTCB, mPathType) == 12);

// What a channel has in common with its global object, which moves it as a whole: first as the operator turned it, then
// what the engine has made of that.
struct CTEBasicDataPlusUserView {
    static constexpr State state = State::operational;
    Vector3 mLocateSource, mLocateAxisSource, mLocateTarget, mLocateAxisTarget, mRotateTarget;
    Stored<float> mSize;
    Vector3 mLocate, mLocateAxis, mSpinSource, mSpinTarget, mPerspective, mPostLocate;
    Vector4 mRotate;
    Stored<u32> mEnabledState;
    CTLPathTCB mLocatePath, mRotatePath, mSpinXSourcePath, mSpinYSourcePath, mSpinZSourcePath, mSpinXTargetPath;
    CTLPathTCB mSpinYTargetPath, mSpinZTargetPath, mPerspectivePath, mPostPath;
};
static_assert(sizeof(CTEBasicDataPlusUserView) == 296 && offsetof(CTEBasicDataPlusUserView, mSize) == 60 &&
              offsetof(CTEBasicDataPlusUserView, mSpinSource) == 88 &&
              offsetof(CTEBasicDataPlusUserView, mRotate) == 136 &&
              offsetof(CTEBasicDataPlusUserView, mEnabledState) == 152 &&
              offsetof(CTEBasicDataPlusUserView, mPostPath) == 282);

// The frame of the keyer's picture. Crops are right, left, top and bottom.
struct CTEKeyerFrameParams {
    Vector2 mSkew;
    Vector3 mAspect;
    Vector4 mCropPos, mCropSof;
};
static_assert(sizeof(CTEKeyerFrameParams) == 52 && offsetof(CTEKeyerFrameParams, mCropPos) == 20);

struct CLightSource {
    u8 mLightType, mbIndepFlareIntensityOn;
    Vector3 mLightPosition, mLightRotation, mLightIntensSoftnGloss, mLightColor;
    Vector2 mFlareIntensityRatio;
    Vector3 mFlareColor;
};
static_assert(sizeof(CLightSource) == 70 && offsetof(CLightSource, mLightColor) == 38 &&
              offsetof(CLightSource, mFlareColor) == 58);

struct TEffectChannel {
    static constexpr State state = State::operational;
    CTEBasicDataPlusUserView view;

    u8 mCropOn, reserved1, mFrontHorizRevOn, mFrontVertRevOn, mBackHorizRevOn, mBackVertRevOn, mFullRasterOn;
    u8 mKeyerFlagKw2C;
    Stored<u32> mFrontVideoSource, mFrontVideoKey, mBackVideoSource, mBackVideoKey;
    Stored<u16> mChannelPriority;
    u8 reserved2[2];
    CTEKeyerFrameParams mFrameParams;
    CTLPathTCB mSkewPath, mAspectPath, mCropPath;

    // drop shadow
    u8 mTEShadowOn, mTEShadowCropState;
    Vector4 mShadowOffsetXOffsetYScaleOpac, mShadowCropRightLeftTopBottom, mShadowCropSoftRightLeftTopBottom;
    Vector4 mShadowHueSatBrightSoftness;
    CTLPathTCB mShadowPath;

    // warp and page turn
    u8 mbEasyCubeOn, mWarpMode;
    CTLPathTCB mYurlWarpPath;
    u8 mPageTurnShowSides, reserved3, mbPageBackIsMatte, mPageTurnDirection, mbPageTurnSplitAxisHor;
    u8 mbPageTurnSplitAxisVert;
    Vector3 mPageTurnRadiusAngleOffset, mPageTurnBackHueSatBright;
    Vector2 mPageTurnSplitAxisPosHorVert;

    // modulation of position or size
    u8 mModHorMode, mModHorPattern, mbModHorPhaseLocked, mbModHorPatternPlusOnly, mbModHorCycleLimitEnable;
    u8 reserved4, mbModVertModeFollowHor, mModVertMode, mModVertPattern, mbModVertPhaseLocked;
    u8 mbModVertPatternPlusOnly, mbModVertCycleLimitEnable;
    Vector3 mModHorCenterXCenterYAngle, mModHorAmpFreqPhase;
    Stored<float> mModHorPhaseSpeed;
    Stored<u16> mModHorCycleCount;
    u8 reserved5[2];
    Vector3 mModVertCenterXCenterYAngle, mModVertAmpFreqPhase;
    Stored<float> mModVertPhaseSpeed;
    Stored<u16> mModVertCycleCount;
    u8 reserved6[2];

    // slits
    u8 mSlitsPattern, mbSlitsModPhaseLocked, mbSlitsPatternPlusOnly, mbSlitsCycleLimitEnable;
    Vector3 mSlitsModAmpFreqPhase, mSlitsPosOffsetNumberPhase;
    Vector2 mSlitsAngleRandomness;
    Stored<float> mSlitsModPhaseSpeed;
    Stored<u16> mSlitsCycleCount;
    u8 reserved7[2];

    // splits and mirrors
    u8 mbSplitsMode, mbSplitsDoubleImage, mbSplitsMirrorRight, mbSplitsMirrorLeft, mbSplitsMirrorTop;
    u8 mbSplitsMirrorBottom;
    CTLPathTCB mSplitsMirrorPath;
    Vector3 mSplitsSepAllHorVert;
    Vector4 mSplitsSepRightLeftTopBottom;
    Vector2 mSplitsAxisHorVert;
    u8 reserved8[2];

    // defocus
    u8 mDefocusMode, mbDefocusNAMMatteEnable;
    Vector3 mDefocusVideoAmountAspectNAMRatio, mDefocusNAMMatteHueSatBright;
    CTLPathTCB mDefocusPath;
    u8 reserved9;

    // glow
    u8 mTEGlowMode;
    Vector4 mTEGlowWidthAspectOpac;
    Vector3 mTEGlowHueSatBright;
    CTLPathTCB mTEGlowPath;

    // light
    Vector4 mAmbientHueSatBrightIntensity;
    CTLPathTCB mAmbientShadingPath;
    CLightSource mLight[4];
    CTLPathTCB mLightPositionPath[4], mLightAttribPath[4];

    // output recursion
    u8 mbORLoopOn, mbORForceStrobe, mbORShowPicture, mbORLoopReset, mORMode, mORStrobeType, mORLayeringMode;
    u8 mORMatteMode;
    Vector3 mORDecayStarDecayBlur;
    Vector2 mORStrobePeriodDutyCycle, mORTrailWindDirectionSpeed;
    CTLPathTCB mORPath;

    // ripple and sphere
    u8 mRipplePattern, mbRipplePatternPlusOnly, mbRippleCycleLimitEnable, mbRipplePhaseLocked;
    Vector3 mRippleAmpFreqPhase;
    Stored<float> mRipplePhaseSpeed;
    Vector2 mRipplePosHorPosVert, mRippleAngleAspect;
    Stored<u16> mRippleCycleCount;
    Vector2 mSphereSizeAspect, mSpherePosHorPosVert, mSphereHorWrapVertWrap;
    Vector4 mORMatteHueSatBrightSpeed;
    u8 mTEInterpolationMode, reserved10;
    u8 reserved11[2];
};
static_assert(sizeof(TEffectChannel) == 1368 && offsetof(TEffectChannel, mCropOn) == 296 &&
              offsetof(TEffectChannel, mFrontVideoSource) == 304 && offsetof(TEffectChannel, mFrameParams) == 324 &&
              offsetof(TEffectChannel, mTEShadowOn) == 418 && offsetof(TEffectChannel, mWarpMode) == 499 &&
              offsetof(TEffectChannel, mModHorMode) == 552 && offsetof(TEffectChannel, mModVertMode) == 559 &&
              offsetof(TEffectChannel, mSlitsPattern) == 628 && offsetof(TEffectChannel, mbSplitsMode) == 672 &&
              offsetof(TEffectChannel, mDefocusMode) == 730 && offsetof(TEffectChannel, mTEGlowMode) == 771 &&
              offsetof(TEffectChannel, mAmbientHueSatBrightIntensity) == 814 &&
              offsetof(TEffectChannel, mLight) == 844 && offsetof(TEffectChannel, mbORLoopOn) == 1236 &&
              offsetof(TEffectChannel, mRipplePattern) == 1286 &&
              offsetof(TEffectChannel, mTEInterpolationMode) == 1364);
