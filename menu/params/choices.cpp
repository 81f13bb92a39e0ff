#include "menu/params/choices.h"

#include "panel/state/key_functions.h"

namespace {

// The short text stands where space is tight; `line` is the row in the popup.
constexpr CYMPopupElement is(int value, const char* text, const char* shortText = nullptr, int line = 0)
{
    return {text, shortText ? shortText : text, line, value};
}

// What a programmable key of the panel can be set to.
using enum key_functions::Number;
constexpr CYMPopupElement keys(int function) { return is(function, key_functions::at(function).text); }

}  // namespace

// clang-format off
// What several lists have in common.
#define TRANSPORT_STATES \
    is(0, "Stop"), is(1, "Play"), is(2, "Rev. Play"), is(3, "Fast Fwd"), is(4, "Rewind"), is(5, "Still"), \
    is(6, "Shuttle"), is(7, "Jog"), is(8, "Variable"), is(9, "Record"), is(10, "Pause"), is(11, "Play TC"), \
    is(12, "Play Fader A"), is(13, "Play Fader R"), is(14, "Step Fwd"), is(15, "Step Rev")
#define RECORDER_STATES \
    is(16, "Delay Line"), is(17, "Rec New Clip"), is(18, "Trim Clip")
#define AUX_BUSES \
    is(1, "Aux 1"), is(2, "Aux 2"), is(3, "Aux 3"), is(4, "Aux 4"), is(5, "Aux 5"), is(6, "Aux 6"), is(7, "Aux 7"), \
    is(8, "Aux 8"), is(9, "Aux 9"), is(10, "Aux 10"), is(11, "Aux 11"), is(12, "Aux 12"), is(13, "Aux 13"), \
    is(14, "Aux 14"), is(15, "Aux 15"), is(16, "Aux 16"), is(17, "Aux 17"), is(18, "Aux 18"), is(19, "Aux 19"), \
    is(20, "Aux 20"), is(21, "Aux 21"), is(22, "Aux 22"), is(23, "Aux 23"), is(24, "Aux 24"), is(25, "Aux 25"), \
    is(26, "Aux 26"), is(27, "Aux 27"), is(28, "Aux 28"), is(29, "Aux 29"), is(30, "Aux 30"), is(31, "Aux 31"), \
    is(32, "Aux 32"), is(33, "Aux 33"), is(34, "Aux 34"), is(35, "Aux 35"), is(36, "Aux 36"), is(37, "Aux 37"), \
    is(38, "Aux 38"), is(39, "Aux 39"), is(40, "Aux 40"), is(41, "Aux 41"), is(42, "Aux 42"), is(43, "Aux 43"), \
    is(44, "Aux 44"), is(45, "Aux 45"), is(46, "Aux 46"), is(47, "Aux 47"), is(48, "Aux 48")
#define USER_KEY_TRANSITIONS \
    keys(DEF), keys(NONE), keys(TBB), keys(TK1), keys(TK2), keys(TK3), keys(TK4), keys(TE1), keys(TE2), keys(TE3), \
    keys(TM1), keys(TM2), keys(HME), keys(PRT), keys(DVE), keys(ADD), keys(MIX), keys(WP1)
#define USER_KEY_OTHERS \
    keys(TPV), keys(CK1), keys(CK2), keys(CK3), keys(CK4), keys(AK1), keys(AK2), keys(AK3), keys(AK4), keys(FBC), \
    keys(FCP), keys(FCP + 1), keys(FCP + 2), keys(FCP + 3), keys(FCH), keys(FBA), keys(FAP), keys(FAP + 1), \
    keys(FAP + 2), keys(FAP + 3), keys(FAH), keys(S_M), keys(S_S), keys(SBA), keys(GP1), keys(GP1 + 1), keys(GP1 + 2), \
    keys(GP1 + 3), keys(GP1 + 4), keys(GP1 + 5), keys(GP1 + 6), keys(GP8)

const CYMPopupElement s_popupCpAuxCpDel[]{
    {"Aux\nCP 1", "Aux\nCP 1", 0, 0x21}, {"Aux\nCP 2", "Aux\nCP 2", 0, 0x22}, {"Aux\nCP 3", "Aux\nCP 3", 0, 0x23},
    {"Aux\nCP 4", "Aux\nCP 4", 0, 0x24}, {"Aux\nCP 5", "Aux\nCP 5", 0, 0x25}, {"Aux\nCP 6", "Aux\nCP 6", 1, 0x26},
    {"Aux\nCP 7", "Aux\nCP 7", 1, 0x27}, {"Aux\nCP 8", "Aux\nCP 8", 1, 0x28}, {"Aux\nCP 9", "Aux\nCP 9", 1, 0x29},
    {"Aux\nCP 10", "Aux\nCP 10", 1, 0x2A}, {},
};
const CYMPopupElement s_popupTallyDel[]{
    is(0, "Tally\nOverall"), is(1, "Tally 1", nullptr, 1), is(2, "Tally 2", nullptr, 1), is(3, "Tally 3", nullptr, 1),
    is(4, "Tally 4", nullptr, 1), {},
};
const CYMPopupElement s_popupPanelPorts[]{is(0, "None"), is(1, "Port 1", nullptr, 1), is(2, "Port 2", nullptr, 1), {}};
const CYMPopupElement s_popupPortsHD[]{
    is(0, "None"), is(1, "Port 1", nullptr, 1), is(2, "Port 2", nullptr, 1), is(3, "Port 3", nullptr, 1),
    is(4, "Port 4", nullptr, 1), is(5, "Port 5", nullptr, 2), is(6, "Port 6", nullptr, 2),
    is(7, "Port 7", nullptr, 2), is(8, "Port 8", nullptr, 2), {},
};
const CYMPopupElement s_popupPortsSD[]{
    is(0, "None"), is(1, "Port 1", nullptr, 1), is(2, "Port 2", nullptr, 1), is(3, "Port 3", nullptr, 1),
    is(4, "Port 4", nullptr, 2), is(5, "Port 5", nullptr, 2), is(6, "Port 6", nullptr, 2), {},
};
const CYMPopupElement s_popupKeyModesVQM[]{
    is(32, "Lum."), is(34, "Lum.\nLinear", "Lum. Lin"), is(48, "Additive\nKey", "Additive"),
    is(16, "Chroma\nKey", "Chroma", 1), is(96, "Preset\nPattern", "Pst Patt", 1), {},
};
const CYMPopupElement s_popupKeyModesAMM[]{
    is(50, "Fixed\nLinear", "FixLin"), is(48, "Adj\nLinear", "AdLin"), is(32, "Luma\nKey", "Luma"),
    is(16, "Chroma\nKey", "Chroma", 1), is(96, "Preset\nPattern", "Pst Patt", 1), {},
};
const CYMPopupElement s_popupDirection[]{is(0, "Normal"), is(1, "Reverse"), {}};
const CYMPopupElement s_popupPatternSrc[]{
    is(16, "Main\nWipe 1", "Wipe 1"), is(17, "Main\nWipe 2", "Wipe 2"), is(5, "Utility1\nBus", "Util 1"),
    is(6, "Utility2\nBus", "Util 2"), {},
};
const CYMPopupElement s_popupBorderSrc[]{
    is(0, "Matte"), is(1, "Utility1\nBus", "Util 1"), is(2, "Utility2\nBus", "Util 2"), {},
};
const CYMPopupElement s_popupWashSrc[]{
    is(0, "Flat\nMatte", "Matte"), is(16, "Main\nWipe 1", "Wipe 1"), is(17, "Main\nWipe 2", "Wipe 2"),
    is(5, "Utility1\nBus", "Util 1"), is(6, "Utility2\nBus", "Util 2"), {},
};
const CYMPopupElement s_popupTransMethod[]{
    is(0, "X-Fade"), is(1, "V-Fade\n1 way"), is(2, "V-Fade\n2 way"), is(3, "V-Fade\n1 w + key"),
    is(4, "V-Fade\n2 w + key"), {},
};
const CYMPopupElement s_popupVFadeVia[]{
    is(0, "Black"), is(240, "White"), is(254, "Utility\nBus 1"), is(253, "Utility\nBus 2"), {},
};
const CYMPopupElement s_popupChromaOutput[]{
    is(0, "Normal"), is(1, "FG\nonly", "FG only"), is(2, "BG\nonly", "BG only"), {},
};
const CYMPopupElement s_popupPatternSource[]{
    is(16, "Main\nWipe 1", "Wipe 1"), is(17, "Main\nWipe 2", "Wipe 2"), is(4, "Keyer\nWipe", "Key Wipe"),
    is(15, "Box"), is(5, "Utility\nBus 1", "Util 1"), is(6, "Utility\nBus 2", "Util 2"), {},
};
const CYMPopupElement s_popupMatteSource[]{is(0, "Matte"), is(1, "Utility 1"), is(2, "Utility 2"), {}};
const CYMPopupElement s_popupWashSource[]{
    is(0, "Matte"), is(4, "Keyer\nWipe", "KeyWipe"), is(5, "Utility\nBus 1", "Util1"),
    is(6, "Utility\nBus 2", "Util2"), is(16, "Main\nWipe1", "Wipe1"), is(17, "Main\nWipe2", "Wipe2"), {},
};
const CYMPopupElement s_popupKeyPreview[]{
    is(0, "off"), is(1, "Fill on\nBgnd", "Fill"), is(2, "Show\nKey", "Key"), {},
};
const CYMPopupElement s_popupMaskSource[]{
    is(16, "Main\nWipe 1", "Wipe 1"), is(17, "Main\nWipe 2", "Wipe 2"), is(4, "Keyer\nWipe", "KeyWipe"),
    is(15, "Box"), is(5, "Utility\nBus 1", "Util 1"), is(6, "Utility\nBus 2", "Util 2"), {},
};
const CYMPopupElement s_popupCGCD[]{
    is(0, "Clip /\nGain", "Clip/Gain"), is(1, "Clip Hi /\nClip Low", "Clip Hi/Lo"), {},
};
const CYMPopupElement s_popupKeyInvert[]{is(0, "off"), is(1, "on"), {}};
const CYMPopupElement s_popupFrmStrROMode[]{is(0, "Frame"), is(1, "Field 1"), is(2, "Field 2"), {}};
const CYMPopupElement s_popupPosMode[]{is(0, "off"), is(1, "Normal"), is(2, "Auto"), {}};
const CYMPopupElement s_popupMixType[]{is(255, "off"), is(0, "Mix"), is(1, "Nam+"), is(2, "Nam-"), {}};
const CYMPopupElement s_popupRotateType[]{is(255, "off"), is(0, "Angle"), is(1, "Speed"), is(2, "Mag"), {}};
const CYMPopupElement s_popupWaveform[]{is(3, "Square"), is(2, "Sawtooth"), is(0, "Sine"), is(1, "Triangle"), {}};
const CYMPopupElement s_popupColorOutput[]{
    is(0, "Flat\nMatte 1", "Matte 1"), is(3, "Flat\nMatte 2", "Matte 2"), is(1, "Wash"), {},
};
const CYMPopupElement s_popupJoystickCal[]{
    is(0, "Move joystick to bottom\nright corner, twist to\nleft stop and press OK!", "OK"),
    is(1, "not adjusted", "Start\nCalibr."), is(2, "Let Joystick return to\ncenter position and\npress OK!", "OK"),
    is(3, "Move joystick to top\nleft corner, twist to\nright stop and press OK!", "OK"),
    is(5, "adjusted", "Start\nCalibr."), {},
};
const CYMPopupElement s_popupPgmPstMode[]{
    is(0, "Program\nPreset"), is(1, "Preset\nProgram"), is(2, "Follow\nFader"), {},
};
const CYMPopupElement s_popupCutRight[]{is(0, "Cut btn\nleft"), is(1, "Cut btn\nright"), {}};
const CYMPopupElement s_popupNumShiftButtons[]{is(0, "None"), is(1, "2nd"), is(2, "2nd+3rd"), {}};
const CYMPopupElement s_popupUPKFunctions[]{
    USER_KEY_TRANSITIONS, keys(WP2), keys(LST), keys(LON),
    is(VF1, "Enable/Disable V-Fade 1 way"), is(VF2, "Enable/Disable V-Fade 2 way"),
    is(VF3, "Enable/Disable V-Fade 1 way + key"), is(VF4, "Enable/Disable V-Fade 2 way + key"),
    USER_KEY_OTHERS, {},
};
const CYMPopupElement s_popupUPKFunctionsYVQ[]{
    USER_KEY_TRANSITIONS,
    is(VF1, "Enable/Disable V-Fade 1"), is(VF2, "Enable/Disable V-Fade 2"), is(VF3, "Enable/Disable V-Fade 3"),
    is(VF4, "Enable/Disable V-Fade 4"),
    USER_KEY_OTHERS, {},
};
const CYMPopupElement s_popupMEDelAss[]{
    is(5, "None"), is(0, "PP"), is(1, "ME1"), is(2, "ME2"), is(3, "ME3"), is(4, "MEh"), {},
};
const CYMPopupElement s_popupFileXferMode[]{
    is(0, "idle", "Idle"), is(1, "downloading data", "TFTP Get"), is(2, "uploading data", "TFTP Put"),
    is(3, "downloading data", "FTP Get"), is(4, "uploading data", "FTP Put"), is(255, "aborting transfer", "abort"),
    {},
};
const CYMPopupElement s_popupFileXferError[]{
    is(0, "none"), is(1, "couldn't open local file"), is(2, "couldn't set up transfer"), is(3, "transfer failed"),
    {},
};
const CYMPopupElement s_popupCropState[]{
    is(0, "Follow\nImg Crop", "Follow Img"), is(1, "Indep\nCrop", "Indep Crop"), {},
};
const CYMPopupElement s_popupPathType[]{
    is(0, "Linear"), is(1, "S-Linear"), is(2, "Curve"), is(3, "S-Linear\nto Pause", "S-Lin. P"), {},
};
const CYMPopupElement s_popupWarpMode[]{
    is(1, "Page\nTurn"), is(2, "Page\nRoll"), is(3, "Pos/Size\nModul."), is(4, "Slits", nullptr, 1),
    is(5, "Ripple", nullptr, 1), is(6, "Sphere", nullptr, 1), is(0, "Off", nullptr, 2), {},
};
const CYMPopupElement s_popupWarpModeYVQ[]{
    is(1, "Page\nTurn"), is(2, "Page\nRoll"), is(3, "Pos/Size\nModul."), is(4, "Slits"), is(0, "Off", nullptr, 1),
    {},
};
const CYMPopupElement s_popupPTShowSides[]{is(0, "Both"), is(1, "Front"), is(2, "Back"), {}};
const CYMPopupElement s_popupPTDirection[]{is(0, "Over"), is(1, "Under"), {}};
const CYMPopupElement s_popupWarpPattern[]{
    is(0, "Sine"), is(1, "Triangle"), is(2, "Square"), is(3, "Ramp"), is(4, "Circle", nullptr, 1),
    is(5, "Random", nullptr, 1), is(6, "Pulse", nullptr, 1), is(7, "Trapez", nullptr, 1), {},
};
const CYMPopupElement s_popupHVMode[]{is(0, "Off"), is(1, "Pos"), is(2, "Size"), {}};
const CYMPopupElement s_popupDefocusMode[]{
    is(0, "Off"), is(1, "Defocus"), is(2, "Defocus\nNAM +", "Def NAM+"), is(3, "Defocus\nNAM -", "Def NAM-"), {},
};
const CYMPopupElement s_popupGlowMode[]{is(0, "Off"), is(1, "Glow"), is(2, "Glow Only"), is(3, "OutLine"), {}};
const CYMPopupElement s_popupTMCStateTEChan[]{TRANSPORT_STATES, {}};
const CYMPopupElement s_popupLightType[]{is(0, "Off"), is(1, "Point"), is(2, "Bar"), is(3, "Plane"), {}};
const CYMPopupElement s_popupORMode[]{
    is(0, "Off"), is(1, "Trails"), is(2, "Freeze"), is(3, "Montage"), is(4, "Motion\nDecay"), {},
};
const CYMPopupElement s_popupORMatteMode[]{is(0, "Off"), is(1, "Matte\nFill"), is(2, "Rainbow\nFill"), {}};
const CYMPopupElement s_popupORStrobeType[]{is(0, "None"), is(1, "Time"), is(2, "Keyframe"), {}};
const CYMPopupElement s_popupORLayeringMode[]{is(0, "Over"), is(1, "Under"), is(2, "Erase"), {}};
const CYMPopupElement s_popupRipplePattern[]{
    is(0, "Sine", "Sin+"), is(1, "Triangle", "Tri+"), is(2, "Square", "Squ+"), is(3, "Ramp", "Ramp+"),
    is(4, "Circle", "Circ+", 1), is(5, "Random", "Rand+", 1), is(6, "Pulse", "Pulse+", 1),
    is(7, "Trapez.", "Trap+", 1), {},
};
const CYMPopupElement s_popupIntpolMode[]{is(0, "Adapt"), is(1, "Frame"), is(2, "Field"), {}};
const CYMPopupElement s_popupLoop[]{is(1, "loop"), is(2, "bounce"), is(0, "off"), {}};
const CYMPopupElement s_popupSavedHoldmark[]{
    is(0, "No\nHoldmrk", "HM-Trad"), is(1, "Parallel", "HM-Par"), is(2, "Convrg", "HM-Convg"), {},
};
const CYMPopupElement s_popupTMCStateTE[]{TRANSPORT_STATES, {}};
const CYMPopupElement s_popupHoldmarkMode[]{
    is(0, "As\nSaved", "Saved"), is(1, "No\nHoldmrk", "No HM"), is(2, "Parallel", "Par"), is(3, "Convrg", "Convg"),
    {},
};
const CYMPopupElement s_popupVideoStandard[]{
    is(0, "Auto\nDetect", "Auto Det."), is(1, "625/50Hz"), is(2, "525/60Hz"), is(258, "525/60Hz"),
    is(37, "720\n50p", "720/50p", 1), is(38, "720\n59p", "720/59p", 1), is(36, "720\n60p", "720/60p", 1),
    is(13, "1080\n50i", "1080/50i", 2), is(14, "1080\n59i", "1080/59i", 2), is(12, "1080\n60i", "1080/60i", 2),
    is(206, "1080\n23sF", "1080/23sF", 3), is(204, "1080\n24sF", "1080/24sF", 3),
    is(77, "1080\n25sF", "1080/25sF", 3), is(78, "1080\n29sF", "1080/29sF", 3), is(76, "1080\n30sF", "1080/30sF", 3),
    is(174, "1080\n23p", "1080/23p", 1), is(172, "1080\n24p", "1080/24p", 1), is(45, "1080\n25p", "1080/25p", 1),
    is(46, "1080\n29p", "1080/29p", 2), is(44, "1080\n30p", "1080/30p", 2), is(10, "1035\n59i", "1035/59i", 2),
    is(8, "1035\n60i", "1035/60i", 3), {},
};
const CYMPopupElement s_popupExtRef[]{
    is(0, "None"), is(1, "625/50Hz"), is(2, "525/60Hz"), is(258, "525/60Hz"), is(37, "720/50p"), is(38, "720/59p"),
    is(36, "720/60p"), is(174, "1080/23p"), is(172, "1080/24p"), is(206, "1080/23sF"), is(204, "1080/24sF"),
    is(45, "1080/25p"), is(13, "1080/50i"), is(46, "1080/29p"), is(44, "1080/30p"), is(14, "1080/59i"),
    is(12, "1080/60i"), is(10, "1035/59i"), is(8, "1035/60i"), is(77, "1080/25sF"), is(78, "1080/29sF"),
    is(76, "1080/30sF"), {},
};
const CYMPopupElement s_popupCurrentStandard[]{
    is(0, "None"), is(1, "625/50Hz"), is(2, "525/60Hz"), is(258, "525/60Hz"), is(37, "720/50p", nullptr, 1),
    is(38, "720/59p", nullptr, 1), is(36, "720/60p", nullptr, 1), is(174, "1080/23p", nullptr, 1),
    is(172, "1080/24p", nullptr, 1), is(206, "1080/23sF", nullptr, 1), is(204, "1080/24sF", nullptr, 2),
    is(45, "1080/25p", nullptr, 2), is(13, "1080/50i", nullptr, 2), is(46, "1080/29p", nullptr, 2),
    is(44, "1080/30p", nullptr, 2), is(14, "1080/59i", nullptr, 2), is(12, "1080/60i", nullptr, 3),
    is(10, "1035/59i", nullptr, 3), is(8, "1035/60i", nullptr, 3), is(77, "1080/25sF", nullptr, 3),
    is(78, "1080/29sF", nullptr, 3), is(76, "1080/30sF", nullptr, 3), {},
};
const CYMPopupElement s_popupSyncInput[]{is(0, "Analog"), is(2, "Digital"), {}};
const CYMPopupElement s_popup525VBlanking[]{is(0, "9 Lines"), is(1, "19 Lines"), {}};
const CYMPopupElement s_popupAsyncInfo[]{
    is(0, "Sync"), is(1, "Async"), is(2, "No input"), is(3, "No input"), is(4, "Sync"), is(5, "Async"),
    is(6, "No input"), is(7, "No input"), {},
};
const CYMPopupElement s_popupFunction[]{
    is(0, "None"), is(256, "PP All Sel.", "Auto Trans"), is(259, "PP Key 1", "Auto Trans"),
    is(260, "PP Key 2", "Auto Trans"), is(261, "PP Key 3", "Auto Trans"), is(262, "PP Key 4", "Auto Trans"),
    is(269, "PP Misc. 1", "Auto Trans"), is(270, "PP Misc. 2", "Auto Trans"),
    is(263, "PP Fade To Black", "Auto Trans"), is(264, "Ext. DSK 1", "Auto Trans"),
    is(265, "Ext. DSK 2", "Auto Trans"), is(266, "Ext. DSK 3", "Auto Trans"), is(512, "ME1 All Sel.", "Auto Trans"),
    is(515, "ME1 Key 1", "Auto Trans"), is(516, "ME1 Key 2", "Auto Trans"), is(517, "ME1 Key 3", "Auto Trans"),
    is(518, "ME1 Key 4", "Auto Trans"), is(525, "ME1 Misc. 1", "Auto Trans"), is(526, "ME1 Misc. 2", "Auto Trans"),
    is(519, "ME1 Fade To Black", "Auto Trans"), is(768, "ME2 All Sel.", "Auto Trans"),
    is(771, "ME2 Key 1", "Auto Trans"), is(772, "ME2 Key 2", "Auto Trans"), is(773, "ME2 Key 3", "Auto Trans"),
    is(774, "ME2 Key 4", "Auto Trans"), is(781, "ME2 Misc. 1", "Auto Trans"), is(782, "ME2 Misc. 2", "Auto Trans"),
    is(775, "ME2 Fade To Black", "Auto Trans"), is(1024, "ME3 All Sel.", "Auto Trans"),
    is(1027, "ME3 Key 1", "Auto Trans"), is(1028, "ME3 Key 2", "Auto Trans"), is(1029, "ME3 Key 3", "Auto Trans"),
    is(1030, "ME3 Key 4", "Auto Trans"), is(1037, "ME3 Misc. 1", "Auto Trans"),
    is(1038, "ME3 Misc. 2", "Auto Trans"), is(1031, "ME3 Fade To Black", "Auto Trans"),
    is(1280, "MEh All Sel.", "Auto Trans"), is(1283, "MEh Key 1", "Auto Trans"), is(1284, "MEh Key 2", "Auto Trans"),
    is(1285, "MEh Key 3", "Auto Trans"), is(1286, "MEh Key 4", "Auto Trans"), is(1293, "MEh Misc. 1", "Auto Trans"),
    is(1294, "MEh Misc. 2", "Auto Trans"), is(1287, "MEh Fade To Black", "Auto Trans"),
    is(4112, "E-Mem", "Auto Trans"), {},
};
const CYMPopupElement s_popupEdge[]{is(0, "rising"), is(1, "falling"), is(2, "either edges", "either"), {}};
const CYMPopupElement s_popupShape[]{is(0, "Pulse"), is(1, "Static"), {}};
const CYMPopupElement s_popupIState[]{is(0, "open"), is(1, "closed"), {}};
const CYMPopupElement s_popupKeyKnown[]{is(0, "no key"), is(1, "linear"), {}};
const CYMPopupElement s_popupShapedVideo[]{is(0, "unshaped"), is(1, "shaped"), {}};
const CYMPopupElement s_popupMEMapping[]{is(0, "PP"), is(1, "ME1"), is(2, "ME2"), is(3, "ME3"), is(4, "MEh"), {}};
const CYMPopupElement s_popupAuxMapping[]{AUX_BUSES, {}};
const CYMPopupElement s_popupCoupleMode[]{is(0, "normal"), is(1, "exclusive"), {}};
const CYMPopupElement s_popupDefaultPreview[]{
    is(0, "Look Ahead Preview", "Look Ahead PVW"), is(1, "Perm Key Preview", "Perm Key PVW"), {},
};
const CYMPopupElement s_popupOutputConfig[]{
    is(5, "Backgnd", "Bgnd"), is(6, "Clnfeed\nLayer 1", "Clnf Lay1"), is(7, "Clnfeed\nLayer 2", "Clnf Lay2"),
    is(8, "Clnfeed\nLayer 3", "Clnf Lay3"), is(9, "Clnfeed\nLayer 4", "Clnf Lay4"), {},
};
const CYMPopupElement s_popupCoupleTo[]{
    is(255, "none"), is(0, "PP"), is(1, "ME1"), is(2, "ME2"), is(3, "ME3"), is(4, "MEh"), {},
};
const CYMPopupElement s_popupFlexiKey[]{is(0, "Out"), is(1, "Follow"), is(2, "In"), {}};
const CYMPopupElement s_popupPVWAssignment[]{
    is(0, "Program"), is(1, "Cleanfeed 1", "CF 1"), is(2, "Cleanfeed 2", "CF 2"), is(3, "Cleanfeed 3", "CF 3"), {},
};
const CYMPopupElement s_popupCorrOff[]{is(0, "on"), is(1, "off"), {}};
const CYMPopupElement s_popupOnAirHLMode[]{is(0, "Red\nLight", "Red"), is(1, "Bright\nLight", "Bright"), {}};
const CYMPopupElement s_popupMacroPlayMode[]{
    is(0, "Function\nonly", "Function"), is(1, "Function\n& Macro", "Fct & Macro"), is(2, "Macro\nonly", "Macro"),
    {},
};
const CYMPopupElement s_popupMomentaryMode[]{is(0, "Latch Mode"), is(1, "Moment. Mode"), is(2, "Touch Mode"), {}};
const CYMPopupElement s_popupPlayMode[]{
    is(0, "VTR"), is(1, "Clip"), is(2, "Simple Loop"), is(3, "Extended Loop"), is(4, "Delay Line"),
    is(5, "Slow Motion"), {},
};
const CYMPopupElement s_popupReadout[]{is(0, "Field 1/2"), is(1, "Field 1"), is(2, "Field 2"), is(3, "Frame"), {}};
const CYMPopupElement s_popupTMCState[]{TRANSPORT_STATES, RECORDER_STATES, {}};
const CYMPopupElement s_popupBOPreselect[]{is(0, "off"), is(1, "Anywhere"), is(2, "Mark In"), is(3, "Mark Out"), {}};
const CYMPopupElement s_popupVideoKeyMode[]{is(0, "Video"), is(1, "Vid/Key"), is(2, "Key only"), {}};
const CYMPopupElement s_popupFieldDom[]{is(0, "Any\nField", "Any"), is(1, "Field 1"), is(2, "Field 2"), {}};
const CYMPopupElement s_popup16by9[]{is(0, "4 : 3", "4:3"), is(1, "16 : 9", "16:9"), {}};
const CYMPopupElement s_popupAuxPVWBus[]{is(0, "None"), AUX_BUSES, {}};
const CYMPopupElement s_popupHalfMECoupleMode[]{is(0, "Not coupled"), is(1, "DSK"), {}};
const CYMPopupElement s_popupHalfMECoupledTo[]{
    is(255, "None"), is(0, "PP"), is(1, "ME1"), is(2, "ME2"), is(3, "ME3"), {},
};
const CYMPopupElement s_popupMPTMCState[]{TRANSPORT_STATES, RECORDER_STATES, {}};
const CYMPopupElement s_popupOpMode[]{
    is(0, "Stop"), is(1, "Cut"), is(2, "Auto"), is(3, "Cancel"), is(4, "Edit"), is(5, "Fade"), is(6, "ATL"), {},
};
const CYMPopupElement s_popupWaitForWhat[]{
    is(0, "Continue"), is(1, "User"), is(2, "Time"), is(3, "GPI In"), is(4, "Pause"), is(5, "Time Of Day"),
    is(6, "Master Track"), is(7, "Timecode"), is(8, "Stop Next KF"), {},
};
const CYMPopupElement s_popupTMCStateEMem[]{TRANSPORT_STATES, RECORDER_STATES, {}};
const CYMPopupElement s_popupTallyMode[]{
    is(0, "red / red", "rd-rd"), is(1, "red / yellow", "rd-y"), is(2, "red / off", "rd-off"), {},
};
const CYMPopupElement s_popupAssign[]{
    is(1, "Input 1"), is(2, "Input 2"), is(3, "Input 3"), is(4, "Input 4"), is(5, "Input 5"), is(6, "Input 6"),
    is(7, "Input 7"), is(8, "Input 8"), is(9, "Input 9"), is(10, "Input 10"), is(11, "Input 11"), is(12, "Input 12"),
    is(13, "Input 13"), is(14, "Input 14"), is(15, "Input 15"), is(16, "Input 16"), is(17, "Input 17"),
    is(18, "Input 18"), is(19, "Input 19"), is(20, "Input 20"), is(21, "Input 21"), is(22, "Input 22"),
    is(23, "Input 23"), is(24, "Input 24"), is(25, "Input 25"), is(26, "Input 26"), is(27, "Input 27"),
    is(28, "Input 28"), is(29, "Input 29"), is(30, "Input 30"), is(31, "Input 31"), is(32, "Input 32"),
    is(33, "Input 33"), is(34, "Input 34"), is(35, "Input 35"), is(36, "Input 36"), is(37, "Input 37"),
    is(38, "Input 38"), is(39, "Input 39"), is(40, "Input 40"), is(41, "Input 41"), is(42, "Input 42"),
    is(43, "Input 43"), is(44, "Input 44"), is(45, "Input 45"), is(46, "Input 46"), is(47, "Input 47"),
    is(48, "Input 48"), is(49, "Input 49"), is(50, "Input 50"), is(51, "Input 51"), is(52, "Input 52"),
    is(53, "Input 53"), is(54, "Input 54"), is(55, "Input 55"), is(56, "Input 56"), is(57, "Input 57"),
    is(58, "Input 58"), is(59, "Input 59"), is(60, "Input 60"), is(61, "Input 61"), is(62, "Input 62"),
    is(63, "Input 63"), is(64, "Input 64"), is(65, "Input 65"), is(66, "Input 66"), is(67, "Input 67"),
    is(68, "Input 68"), is(69, "Input 69"), is(70, "Input 70"), is(71, "Input 71"), is(72, "Input 72"),
    is(73, "Input 73"), is(74, "Input 74"), is(75, "Input 75"), is(76, "Input 76"), is(77, "Input 77"),
    is(78, "Input 78"), is(79, "Input 79"), is(80, "Input 80"), is(81, "Input 81"), is(82, "Input 82"),
    is(83, "Input 83"), is(84, "Input 84"), is(85, "Input 85"), is(86, "Input 86"), is(87, "Input 87"),
    is(88, "Input 88"), is(89, "Input 89"), is(90, "Input 90"), is(91, "Input 91"), is(92, "Input 92"),
    is(93, "Input 93"), is(94, "Input 94"), is(95, "Input 95"), is(96, "Input 96"), is(160, "PP Out"),
    is(168, "PP Program"), is(172, "PP Preset"), is(176, "PP PVW Out"), is(128, "PP Key1 Key"),
    is(132, "PP Key1 Fill"), is(136, "PP Key2 Key"), is(140, "PP Key2 Fill"), is(144, "PP Key3 Key"),
    is(148, "PP Key3 Fill"), is(152, "PP Key4 Key"), is(156, "PP Key4 Fill"), is(180, "PP Util 1"),
    is(184, "PP Util 2"), is(161, "ME1 Out"), is(169, "ME1 Program"), is(173, "ME1 Preset"), is(177, "ME1 PVW Out"),
    is(129, "ME1 Key1 Key"), is(133, "ME1 Key1 Fill"), is(137, "ME1 Key2 Key"), is(141, "ME1 Key2 Fill"),
    is(145, "ME1 Key3 Key"), is(149, "ME1 Key3 Fill"), is(153, "ME1 Key4 Key"), is(157, "ME1 Key4 Fill"),
    is(181, "ME1 Util 1"), is(185, "ME1 Util 2"), is(162, "ME2 Out"), is(170, "ME2 Program"), is(174, "ME2 Preset"),
    is(178, "ME2 PVW Out"), is(130, "ME2 Key1 Key"), is(134, "ME2 Key1 Fill"), is(138, "ME2 Key2 Key"),
    is(142, "ME2 Key2 Fill"), is(146, "ME2 Key3 Key"), is(150, "ME2 Key3 Fill"), is(154, "ME2 Key4 Key"),
    is(158, "ME2 Key4 Fill"), is(182, "ME2 Util 1"), is(186, "ME2 Util 2"), is(163, "ME3 Out"),
    is(171, "ME3 Program"), is(175, "ME3 Preset"), is(179, "ME3 PVW Out"), is(131, "ME3 Key1 Key"),
    is(135, "ME3 Key1 Fill"), is(139, "ME3 Key2 Key"), is(143, "ME3 Key2 Fill"), is(147, "ME3 Key3 Key"),
    is(151, "ME3 Key3 Fill"), is(155, "ME3 Key4 Key"), is(159, "ME3 Key4 Fill"), is(183, "ME3 Util 1"),
    is(187, "ME3 Util 2"), is(192, "Ext. DSK"), is(200, "VTR 1 TC"), is(201, "VTR 2 TC"), is(202, "VTR 3 TC"),
    is(203, "VTR 4 TC"), is(208, "Cleanfeed"), is(224, "Aux 1"), is(225, "Aux 2"), is(226, "Aux 3"),
    is(227, "Aux 4"), is(228, "Aux 5"), is(229, "Aux 6"), is(230, "Aux 7"), is(231, "Aux 8"), is(232, "Aux 9"),
    is(233, "Aux 10"), is(234, "Aux 11"), is(235, "Aux 12"), is(236, "Aux 13"), is(237, "Aux 14"), is(238, "Aux 15"),
    is(212, "Aux 16"), is(213, "Aux 17"), is(214, "Aux 18"), is(215, "Aux 19"), is(216, "Aux 20"), is(256, "Aux 21"),
    is(257, "Aux 22"), is(258, "Aux 23"), is(259, "Aux 24"), is(260, "Aux 25"), is(261, "Aux 26"), is(262, "Aux 27"),
    is(263, "Aux 28"), is(264, "Aux 29"), is(265, "Aux 30"), is(266, "Aux 31"), is(267, "Aux 32"), is(268, "Aux 33"),
    is(269, "Aux 34"), is(270, "Aux 35"), is(271, "Aux 36"), is(272, "Aux 37"), is(273, "Aux 38"), is(274, "Aux 39"),
    is(275, "Aux 40"), is(276, "Aux 41"), is(277, "Aux 42"), is(278, "Aux 43"), is(279, "Aux 44"), is(280, "Aux 45"),
    is(281, "Aux 46"), is(282, "Aux 47"), is(283, "Aux 48"), is(240, "DVE1 Key"), is(241, "DVE1 Video"),
    is(244, "DVE2 Key"), is(245, "DVE2 Video"), is(254, "Const. String"), is(304, "MEh Out"), is(305, "MEh Program"),
    is(306, "MEh Preset"), is(307, "MEh PVW Out"), is(308, "MEh Key1 Key"), is(312, "MEh Key1 Fill"),
    is(309, "MEh Key2 Key"), is(313, "MEh Key2 Fill"), is(310, "MEh Key3 Key"), is(314, "MEh Key3 Fill"),
    is(311, "MEh Key4 Key"), is(315, "MEh Key4 Fill"), is(255, "None"), {},
};
const CYMPopupElement s_popupInpVidStandard[]{
    is(1, "625/50Hz"), is(258, "525/60Hz"), is(37, "720/50p", nullptr, 1), is(38, "720/59p", nullptr, 1),
    is(36, "720/60p", nullptr, 1), is(13, "1080/50i", nullptr, 2), is(14, "1080/59i", nullptr, 2),
    is(12, "1080/60i", nullptr, 2), is(206, "1080/23sF", nullptr, 3), is(204, "1080/24sF", nullptr, 3),
    is(77, "1080/25sF", nullptr, 3), is(78, "1080/29sF", nullptr, 3), is(76, "1080/30sF", nullptr, 3), {},
};
const CYMPopupElement s_popupAspRatioConv[]{is(0, "16:9 to 16:9"), is(2, "Pillarbox"), {}};
const CYMPopupElement s_popupDeIntMode[]{is(0, "Fully\nAdaptive"), is(1, "Field\nMerge"), {}};
