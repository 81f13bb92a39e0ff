// The choices of values that are shown as words: texts for buttons and popups, and the value that each stands for.
#pragma once

#include "menu/widgets/popup.h"

// The aux panels at this panel.
extern const CYMPopupElement s_popupCpAuxCpDel[];
extern const CYMPopupElement s_popupTallyDel[];

// The serial ports of the panel, and of the two kinds of mainframes.
extern const CYMPopupElement s_popupPanelPorts[];
extern const CYMPopupElement s_popupPortsHD[];
extern const CYMPopupElement s_popupPortsSD[];

// Of keys: the usual list and the American one.
extern const CYMPopupElement s_popupKeyModesVQM[];
extern const CYMPopupElement s_popupKeyModesAMM[];

extern const CYMPopupElement s_popupDirection[];
extern const CYMPopupElement s_popupPatternSrc[];
extern const CYMPopupElement s_popupBorderSrc[];
extern const CYMPopupElement s_popupWashSrc[];
extern const CYMPopupElement s_popupTransMethod[];
extern const CYMPopupElement s_popupVFadeVia[];
extern const CYMPopupElement s_popupChromaOutput[];
extern const CYMPopupElement s_popupPatternSource[];
extern const CYMPopupElement s_popupMatteSource[];
extern const CYMPopupElement s_popupWashSource[];
extern const CYMPopupElement s_popupKeyPreview[];
extern const CYMPopupElement s_popupMaskSource[];
extern const CYMPopupElement s_popupCGCD[];
extern const CYMPopupElement s_popupKeyInvert[];
extern const CYMPopupElement s_popupFrmStrROMode[];
extern const CYMPopupElement s_popupPosMode[];
extern const CYMPopupElement s_popupMixType[];
extern const CYMPopupElement s_popupRotateType[];
extern const CYMPopupElement s_popupWaveform[];
extern const CYMPopupElement s_popupColorOutput[];
extern const CYMPopupElement s_popupJoystickCal[];
extern const CYMPopupElement s_popupPgmPstMode[];
extern const CYMPopupElement s_popupCutRight[];
extern const CYMPopupElement s_popupNumShiftButtons[];
extern const CYMPopupElement s_popupUPKFunctions[];
extern const CYMPopupElement s_popupUPKFunctionsYVQ[];
extern const CYMPopupElement s_popupMEDelAss[];
extern const CYMPopupElement s_popupFileXferMode[];
extern const CYMPopupElement s_popupFileXferError[];
extern const CYMPopupElement s_popupCropState[];
extern const CYMPopupElement s_popupPathType[];
extern const CYMPopupElement s_popupWarpMode[];
extern const CYMPopupElement s_popupWarpModeYVQ[];
extern const CYMPopupElement s_popupPTShowSides[];
extern const CYMPopupElement s_popupPTDirection[];
extern const CYMPopupElement s_popupWarpPattern[];
extern const CYMPopupElement s_popupHVMode[];
extern const CYMPopupElement s_popupDefocusMode[];
extern const CYMPopupElement s_popupGlowMode[];
extern const CYMPopupElement s_popupTMCStateTEChan[];
extern const CYMPopupElement s_popupLightType[];
extern const CYMPopupElement s_popupORMode[];
extern const CYMPopupElement s_popupORMatteMode[];
extern const CYMPopupElement s_popupORStrobeType[];
extern const CYMPopupElement s_popupORLayeringMode[];
extern const CYMPopupElement s_popupRipplePattern[];
extern const CYMPopupElement s_popupIntpolMode[];
extern const CYMPopupElement s_popupLoop[];
extern const CYMPopupElement s_popupSavedHoldmark[];
extern const CYMPopupElement s_popupTMCStateTE[];
extern const CYMPopupElement s_popupHoldmarkMode[];
extern const CYMPopupElement s_popupVideoStandard[];
extern const CYMPopupElement s_popupExtRef[];
extern const CYMPopupElement s_popupCurrentStandard[];
extern const CYMPopupElement s_popupSyncInput[];
extern const CYMPopupElement s_popup525VBlanking[];
extern const CYMPopupElement s_popupAsyncInfo[];
extern const CYMPopupElement s_popupFunction[];
extern const CYMPopupElement s_popupEdge[];
extern const CYMPopupElement s_popupShape[];
extern const CYMPopupElement s_popupIState[];
extern const CYMPopupElement s_popupKeyKnown[];
extern const CYMPopupElement s_popupShapedVideo[];
extern const CYMPopupElement s_popupMEMapping[];
extern const CYMPopupElement s_popupAuxMapping[];
extern const CYMPopupElement s_popupCoupleMode[];
extern const CYMPopupElement s_popupDefaultPreview[];
extern const CYMPopupElement s_popupOutputConfig[];
extern const CYMPopupElement s_popupCoupleTo[];
extern const CYMPopupElement s_popupFlexiKey[];
extern const CYMPopupElement s_popupPVWAssignment[];
extern const CYMPopupElement s_popupCorrOff[];
extern const CYMPopupElement s_popupOnAirHLMode[];
extern const CYMPopupElement s_popupMacroPlayMode[];
extern const CYMPopupElement s_popupMomentaryMode[];
extern const CYMPopupElement s_popupPlayMode[];
extern const CYMPopupElement s_popupReadout[];
extern const CYMPopupElement s_popupTMCState[];
extern const CYMPopupElement s_popupBOPreselect[];
extern const CYMPopupElement s_popupVideoKeyMode[];
extern const CYMPopupElement s_popupFieldDom[];
extern const CYMPopupElement s_popup16by9[];
extern const CYMPopupElement s_popupAuxPVWBus[];
extern const CYMPopupElement s_popupHalfMECoupleMode[];
extern const CYMPopupElement s_popupHalfMECoupledTo[];
extern const CYMPopupElement s_popupMPTMCState[];
extern const CYMPopupElement s_popupOpMode[];
extern const CYMPopupElement s_popupWaitForWhat[];
extern const CYMPopupElement s_popupTMCStateEMem[];
extern const CYMPopupElement s_popupTallyMode[];
extern const CYMPopupElement s_popupAssign[];
extern const CYMPopupElement s_popupInpVidStandard[];
extern const CYMPopupElement s_popupAspRatioConv[];
extern const CYMPopupElement s_popupDeIntMode[];
