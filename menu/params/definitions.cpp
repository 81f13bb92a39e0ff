#include "menu/params/definitions.h"

#include "com/messages/messages.h"
#include "menu/params/choices.h"
#include "menu/params/inputs.h"
#include "menu/params/worked_on.h"

namespace {

constexpr const char *PERCENT = " %", *DEGREES = " \260";

// --- forms of rows ---

constexpr CYMParameterDef event(u8 kw) { return {kw, Form::event}; }
constexpr CYMParameterDef onOff(u8 kw) { return {kw, Form::bit}; }
constexpr CYMParameterDef number(u8 kw) { return {kw, Form::number}; }
constexpr CYMParameterDef hex(u8 kw) { return {kw, Form::hex}; }
constexpr CYMParameterDef megabytes(u8 kw) { return {kw, Form::megabytes}; }
constexpr CYMParameterDef scaled(u8 kw, float low, float high) { return {kw, Form::scaled, low, high}; }
constexpr CYMParameterDef percent(u8 kw, float low, float high) { return {kw, Form::scaled, low, high, PERCENT}; }
constexpr CYMParameterDef degrees(u8 kw, float low, float high) { return {kw, Form::scaled, low, high, DEGREES}; }
constexpr CYMParameterDef real(u8 kw, const char* unit = "") { return {kw, Form::real, 0, 0, unit}; }
constexpr CYMParameterDef choice(u8 kw, const CYMPopupElement* of) { return {kw, Form::choice, 0, 0, "", of}; }
constexpr CYMParameterDef text(u8 kw) { return {kw, Form::text}; }
constexpr CYMParameterDef time(u8 kw) { return {kw, Form::time}; }
constexpr CYMParameterDef timecode(u8 kw) { return {kw, Form::timecode}; }
constexpr CYMParameterDef effectTime(u8 kw) { return {kw, Form::effectTime}; }
constexpr CYMParameterDef input(u8 kw) { return {kw, Form::input, 0, 0, "", nullptr, INPUTS_ALL}; }
constexpr CYMParameterDef plainInput(u8 kw) { return {kw, Form::input, 0, 0, "", nullptr, INPUTS_ALL}; }
constexpr CYMParameterDef inputOrNone(u8 kw) { return {kw, Form::input, 0, 0, "", nullptr, INPUTS_OR_NONE}; }
constexpr CYMParameterDef port(u8 kw) { return {kw, Form::port}; }
constexpr CYMParameterDef pattern(u8 kw) { return {kw, Form::pattern}; }
constexpr CYMParameterDef bits(u8 kw) { return {kw, Form::bits}; }
constexpr CYMParameterDef own(u8 kw) { return {kw, Form::own}; }

// --- the key mode is set through another keyword, with a code of its own: 0x60 is 6, but 0x22 is 0x12 ---

int shownKeyMode(int display)
{
    const bool isLinear = (display & 0xEE) == 0x22;  // 0x22, 0x23, 0x32 or 0x33
    return display & (isLinear ? 0xF2 : 0xF0);
}

void sendKeyMode(const CYMParameter& shown, int mode)
{
    constexpr u8 KEY_MODE = 1;
    const u8 code = static_cast<u8>(mode >> 4 | (mode & 2) << 3);
    shown.Send(AC_SET_ABSOLUTE, KEY_MODE, {&code, 1});
}

constexpr CYMParameterDef keyMode(u8 kw)
{
    return {kw, Form::choice, 0, 0, "", s_popupKeyModesVQM, 0, shownKeyMode, sendKeyMode};
}

// --- who lets a wipe be moved wants to do so next ---

void sendPositionOn(const CYMParameter& wipe, int isOn)
{
    const u8 value = static_cast<u8>(isOn);
    wipe.Send(AC_SET_ABSOLUTE, wipe.GetParm().kw, {&value, 1});
    if (isOn)
        delegatePositioner({wipe.GetAddress().cd, wipe.GetAddress().co});
}

constexpr CYMParameterDef positionOn(u8 kw) { return {kw, Form::bit, 0, 0, "", nullptr, 0, nullptr, sendPositionOn}; }

// --- tables ---

// clang-format off
constexpr CYMParameterDef s_transiParms[]{
    own(3), choice(7, s_popupTransMethod), choice(8, s_popupVFadeVia), number(18), own(32), number(48), onOff(50),
    percent(80, 0, 100), onOff(81), percent(82, -100, 100), choice(83, s_popupDirection), onOff(84),
    choice(85, s_popupPatternSrc), percent(86, 0, 100), onOff(95), choice(114, s_popupWashSrc), percent(115, 0, 100),
    percent(116, 0, 100), percent(117, -100, 100), degrees(118, -180, 180), percent(119, 0, 100),
    percent(120, 0, 100), degrees(122, -180, 180), percent(123, 0, 100), percent(124, 0, 100),
    choice(126, s_popupBorderSrc), choice(127, s_popupBorderSrc),
};
constexpr CYMParameterDef s_keyParms[]{
    onOff(5), onOff(6), percent(8, 0, 100), choice(12, s_popupKeyInvert), percent(13, 0, 100), onOff(14),
    choice(15, s_popupChromaOutput), onOff(16), onOff(17), choice(18, s_popupFrmStrROMode),
    choice(19, s_popupKeyPreview), event(20), degrees(21, -180, 180), percent(22, 0, 100), keyMode(31),
    degrees(32, -180, 180), percent(33, 0, 100), percent(34, 0, 100), choice(36, s_popupCGCD),
    percent(37, -200, 200), percent(38, -100, 300), percent(39, -100, 200), percent(40, 0, 200),
    choice(41, s_popupCGCD), percent(42, -200, 200), percent(43, -100, 300), percent(44, -100, 200),
    percent(45, 0, 200), choice(46, s_popupCGCD), percent(47, -200, 200), percent(48, -100, 300),
    percent(49, -100, 200), percent(50, 0, 200), percent(51, 0, 150), percent(52, 0, 100), onOff(53), onOff(64),
    percent(65, -100, 100), percent(66, -200, 0), event(68), choice(69, s_popupPatternSource), onOff(70),
    percent(71, 0, 100), degrees(72, -180, 180), percent(73, 0, 100), percent(74, 0, 100), percent(75, 0, 100),
    onOff(77), own(80), onOff(86), percent(87, 0, 100), onOff(88), percent(89, 0, 100), onOff(90),
    percent(91, 0, 100), percent(92, 0, 100), percent(93, 0, 100), percent(94, 0, 100), percent(95, -100, 100),
    choice(98, s_popupWashSource), percent(99, 0, 100), percent(100, 0, 100), percent(101, -100, 100),
    degrees(102, -180, 180), percent(103, 0, 100), percent(104, 0, 100), degrees(106, -180, 180),
    percent(107, 0, 100), percent(108, 0, 100), choice(110, s_popupMatteSource), choice(111, s_popupMatteSource),
    choice(114, s_popupWashSource), percent(115, 0, 100), percent(116, 0, 100), percent(117, -100, 100),
    degrees(118, -180, 180), percent(119, 0, 100), percent(120, 0, 100), degrees(122, -180, 180),
    percent(123, 0, 100), percent(124, 0, 100), choice(126, s_popupMatteSource), choice(127, s_popupMatteSource),
    onOff(128), choice(129, s_popupMaskSource), onOff(130), onOff(132), percent(135, -100, 100),
    percent(136, -100, 100), percent(137, -100, 100), percent(138, -100, 100), onOff(141), percent(142, 0, 100),
    percent(143, 0, 100), onOff(144), choice(145, s_popupMaskSource), onOff(146), onOff(147), onOff(148), onOff(156),
    onOff(157), percent(158, 0, 150), percent(159, 0, 100), percent(160, 0, 200), percent(161, 0, 200),
};
constexpr CYMParameterDef s_wipeParms[]{
    pattern(1), number(3), event(5), choice(13, s_popupRotateType), scaled(14, -4, 4), degrees(15, -180, 180),
    percent(16, -100, 100), positionOn(17), own(19), percent(20, -100, 100), percent(21, -100, 100), onOff(32),
    percent(33, 0, 100), percent(34, 0, 100), percent(35, 0, 100), onOff(37), percent(38, 0, 100),
    percent(41, 0, 100), onOff(42), onOff(43), choice(45, s_popupWaveform), percent(48, 0, 100), own(61),
    percent(66, -100, 100), choice(67, s_popupMixType), onOff(73), onOff(74), percent(75, 0, 100),
    percent(76, 0, 100), choice(77, s_popupWaveform), onOff(84), percent(85, -100, 100),
};
constexpr CYMParameterDef s_colBgdParms[]{
    choice(98, s_popupColorOutput), percent(99, 0, 100), percent(100, -100, 100), degrees(101, -180, 180),
    degrees(102, -180, 180), percent(103, 0, 100), percent(104, 0, 100), degrees(106, -180, 180),
    percent(107, 0, 100), percent(108, 0, 100),
};
constexpr CYMParameterDef s_meMiscParms[]{
    choice(13, s_popupDefaultPreview), choice(24, s_popupCoupleTo), number(25), number(26), onOff(27), onOff(28),
    choice(30, s_popupOutputConfig), own(36), choice(37, s_popupPVWAssignment),
};
constexpr CYMParameterDef s_xbarParms[]{own(7), own(8)};
constexpr CYMParameterDef s_busCorrParms[]{
    percent(1, -100, 100), percent(2, -100, 100), percent(3, -100, 100), percent(4, -100, 100),
    choice(5, s_popupCorrOff), event(6), number(7),
};
constexpr CYMParameterDef s_auxCorrParms[]{
    percent(1, -100, 100), percent(2, -100, 100), percent(3, -100, 100), percent(4, -100, 100), onOff(5), event(6),
    number(7),
};
constexpr CYMParameterDef s_rgbCorrParms[]{
    event(1), onOff(2), percent(3, -100, 100), percent(4, -100, 300), percent(5, 0, 200), percent(6, -100, 100),
    number(7), percent(8, -100, 100), event(9), onOff(10), percent(11, -100, 100), percent(12, -100, 300),
    percent(13, 0, 200), percent(14, -100, 100), number(15), percent(16, -100, 100), event(17), onOff(18),
    percent(19, -100, 100), percent(20, -100, 300), percent(21, 0, 200), percent(22, -100, 100), number(23),
    percent(24, -100, 100), number(25),
};
constexpr CYMParameterDef s_AuxParms[]{
    input(1), inputOrNone(2), choice(5, s_popupCoupleMode), onOff(26), event(27), percent(28, -100, 100),
    percent(29, -100, 100), percent(30, -100, 100), percent(31, -100, 100), onOff(32), event(33),
    percent(34, -100, 100), percent(35, -100, 100),
};
constexpr CYMParameterDef s_InputParms[]{
    percent(1, -100, 100), percent(2, -100, 100), percent(3, -100, 100), percent(4, -100, 100), onOff(5), event(6),
    text(7), plainInput(8), text(9), plainInput(10), number(14), onOff(15), number(16), number(17), text(18),
    text(19), plainInput(20), choice(21, s_popupKeyKnown), choice(22, s_popupShapedVideo), scaled(23, -100, 300),
    scaled(24, -200, 200), number(25), event(32), event(33), onOff(34), percent(35, -100, 100),
    percent(36, -100, 300), percent(37, 0, 200), percent(38, -100, 100), number(39), percent(40, -100, 100),
    event(41), onOff(42), percent(43, -100, 100), percent(44, -100, 300), percent(45, 0, 200),
    percent(46, -100, 100), number(47), percent(48, -100, 100), event(49), onOff(50), percent(51, -100, 100),
    percent(52, -100, 300), percent(53, 0, 200), percent(54, -100, 100), number(55), percent(56, -100, 100),
    number(57),
};
constexpr CYMParameterDef s_substabParms[]{own(1), text(2)};
constexpr CYMParameterDef s_scalarParms[]{
    choice(1, s_popupInpVidStandard), onOff(4), choice(5, s_popupDeIntMode), choice(12, s_popupAspRatioConv),
    percent(28, 0, 100), percent(29, 0, 100), percent(30, 0, 100), percent(31, 0, 100), onOff(32),
    degrees(70, -180, 180), percent(71, 0, 100), percent(72, 0, 100), event(98),
};
constexpr CYMParameterDef s_mfAsyncParms[]{choice(1, s_popupAsyncInfo)};
constexpr CYMParameterDef s_teChanParms[]{
    own(2), own(3), own(4), own(5), own(6), own(7), own(8), own(9), own(10), own(11), own(12), own(13), own(14),
    event(16), onOff(32), onOff(34), onOff(35), onOff(36), onOff(37), own(41), own(48), own(49), own(50), onOff(52),
    choice(53, s_popupCropState), own(54), own(55), own(56), own(57), own(58), onOff(59), own(65),
    choice(86, s_popupWarpMode), own(87), choice(88, s_popupPTShowSides), onOff(89), choice(90, s_popupPTDirection),
    onOff(91), onOff(92), own(93), own(94), own(95), choice(98, s_popupHVMode), choice(99, s_popupWarpPattern),
    onOff(100), onOff(101), onOff(102), onOff(103), choice(104, s_popupHVMode), choice(105, s_popupWarpPattern),
    onOff(106), onOff(107), onOff(108), own(109), own(110), real(111), number(112), own(114), real(115), number(116),
    choice(118, s_popupWarpPattern), onOff(119), onOff(120), onOff(121), own(122), own(123), own(124), real(125),
    number(126), onOff(128), onOff(129), onOff(130), onOff(131), onOff(132), onOff(133), own(134), own(135),
    own(136), own(137), choice(139, s_popupDefocusMode), onOff(140), own(141), own(142), own(143),
    choice(145, s_popupGlowMode), own(146), own(147), own(148), own(150), own(151), own(152), own(153), own(154),
    own(155), own(156), own(157), own(158), own(159), own(160), own(161), own(162), own(163),
    choice(164, s_popupORMatteMode), onOff(165), onOff(166), onOff(167), onOff(168), choice(169, s_popupORMode),
    choice(170, s_popupORStrobeType), choice(171, s_popupORLayeringMode), own(172), own(173), own(174), own(175),
    choice(177, s_popupRipplePattern), onOff(178), onOff(179), onOff(180), own(181), real(182), own(183), own(184),
    number(185), own(187), own(188), own(189), own(190), choice(192, s_popupIntpolMode),
};
constexpr CYMParameterDef s_teMasterParms[]{
    number(1), onOff(9), event(23), event(24), onOff(26), event(27), event(28), event(29), effectTime(33), event(34),
    event(35), onOff(37), bits(38), bits(39), bits(40), own(41), own(42), own(43), own(46), own(48), event(49), own(50),
    own(58), own(62), own(65),
};
constexpr CYMParameterDef s_ememParms[]{
    choice(2, s_popupOpMode), event(3), event(4), event(6), own(8), onOff(19), onOff(20),
    choice(22, s_popupWaitForWhat), number(24), event(33), own(37), onOff(38), event(39), event(42), event(47),
    onOff(48), onOff(49), onOff(50), event(51), onOff(52), choice(65, s_popupTMCStateEMem), event(68),
};
constexpr CYMParameterDef s_ramrecParms[]{
    choice(2, s_popupReadout), choice(3, s_popupReadout), choice(4, s_popupPlayMode), time(5), number(6), number(7),
    number(8), number(9), number(10), number(11), number(12), number(13), time(14), number(15), number(16),
    timecode(19), number(20), number(21), onOff(22), onOff(23), event(24), number(25), number(26), event(27),
    event(28), onOff(29), choice(30, s_popupBOPreselect), event(31), onOff(32), bits(33), bits(34),
    choice(65, s_popupTMCState), scaled(68, -1, 3), time(70), time(71), time(79),
};
constexpr CYMParameterDef s_ramrecComParms[]{
    timecode(2), own(7), own(9), number(22), choice(23, s_popupVideoKeyMode), choice(24, s_popupVideoKeyMode),
    choice(30, s_popupVideoKeyMode),
};
constexpr CYMParameterDef s_machineParms[]{
    port(32), own(34), own(36), choice(65, s_popupMPTMCState), number(67), scaled(68, -1, 3), timecode(70),
    timecode(71), onOff(74), own(79), event(80), event(81), own(84), own(85), own(86),
};
constexpr CYMParameterDef s_vtrEmuParms[]{port(1), own(2), own(4)};
constexpr CYMParameterDef s_cpEnvParms[]{
    choice(4, s_popupPgmPstMode), event(6), event(7), choice(10, s_popupCutRight),
    choice(11, s_popupNumShiftButtons), own(26), own(28), own(37), own(39),
};
constexpr CYMParameterDef s_cpPersParms[]{
    percent(7, 0, 100), percent(9, 0, 100), onOff(27), choice(29, s_popupMacroPlayMode),
    choice(43, s_popupMomentaryMode), onOff(48), choice(51, s_popupOnAirHLMode), onOff(52), percent(53, 0, 100),
    percent(54, 0, 100), percent(55, 0, 100), percent(56, 0, 100),
};
constexpr CYMParameterDef s_cpOperatParms[]{
    number(52), real(53), effectTime(54), choice(58, s_popupFileXferMode), megabytes(59),
    choice(60, s_popupFileXferError),
};
constexpr CYMParameterDef s_cpAppliParms[]{bits(20)};
constexpr CYMParameterDef s_mfEnvParms[]{
    number(1), choice(2, s_popupVideoStandard), choice(3, s_popupExtRef), number(4), event(6), event(7),
    choice(8, s_popupSyncInput), number(9), onOff(14), choice(15, s_popup525VBlanking), plainInput(16),
    choice(17, s_popupCurrentStandard), plainInput(19), onOff(20), number(21), onOff(32), number(33), onOff(35),
    number(36),
};
constexpr CYMParameterDef s_mfMiscParms[]{event(9)};
constexpr CYMParameterDef s_systemParms[]{onOff(25), onOff(26)};
constexpr CYMParameterDef s_appSetParms[]{
    text(1), onOff(16), onOff(17), onOff(18), onOff(19), onOff(20), onOff(32), choice(35, s_popupFieldDom),
    choice(36, s_popup16by9), choice(37, s_popupAuxPVWBus), onOff(38), onOff(40), onOff(43), own(44),
    choice(46, s_popupHalfMECoupleMode), choice(47, s_popupHalfMECoupledTo), real(48), real(49), real(50), real(51),
    real(52), real(53), real(54), real(55), event(56),
};
constexpr CYMParameterDef s_GPIParms[]{choice(3, s_popupFunction), choice(5, s_popupEdge), own(6)};
constexpr CYMParameterDef s_GPOParms[]{own(2), choice(16, s_popupShape), choice(17, s_popupIState), number(18)};
constexpr CYMParameterDef s_EditorParms[]{
    port(1), own(2), own(5), choice(8, s_popupMEMapping), own(9), choice(12, s_popupMEMapping),
};
constexpr CYMParameterDef s_diagnoseParms[]{onOff(4), own(7), own(8)};
constexpr CYMParameterDef s_AuxCPParms[]{port(1), own(2), hex(3), event(8), event(17)};
constexpr CYMParameterDef s_UMDParms[]{
    port(1), number(2), choice(3, s_popupAssign), event(4), text(5), onOff(6), choice(7, s_popupTallyMode),
};
constexpr CYMParameterDef s_ExtAuxParms[]{own(1)};
constexpr CYMParameterDef s_ExtAuxBusParms[]{port(1), own(2), number(3), number(5), number(6), number(7), own(14)};
constexpr CYMParameterDef s_xbarIdentParms[]{port(1), own(2), own(4)};
constexpr CYMParameterDef s_tallyParms[]{port(4), number(5), number(7), port(8), number(9)};
constexpr CYMParameterDef s_pbusParms[]{port(1), own(2), text(3), own(4), bits(5), bits(9), own(10)};
// clang-format on

// --- objects ---

template <Last kind>
TCmdDestObj inME()
{
    return {workedOn(Last::ME), workedOn(kind)};
}
template <u8 co>
TCmdDestObj ofME()
{
    return {workedOn(Last::ME), co};
}
template <ClassCode cd, Last kind>
TCmdDestObj last()
{
    return {cd, workedOn(kind)};
}
template <ClassCode cd, u8 co>
TCmdDestObj only()
{
    return {cd, co};
}

enum Where : bool { IN_MAINFRAME, IN_PANEL };

}  // namespace

// clang-format off
const std::array<CYMMOTypeEntry, MOT_NONE> s_moParameterList{{
    {s_transiParms,    ofME<8>},
    {s_keyParms,       inME<Last::KEY>},
    {s_wipeParms,      inME<Last::WIPE>},
    {s_colBgdParms,    last<CD_COLOR_BACKGROUND, Last::COLOR_BACKGROUND>},
    {s_teChanParms,    inME<Last::TRANSFORM_CHANNEL>},
    {s_teMasterParms,  ofME<0xA0>},
    {s_cpEnvParms,     only<CD_PANEL, 3>, IN_PANEL},
    {s_mfEnvParms,     only<CD_MAINFRAME, 1>},
    {s_mfAsyncParms,   only<CD_MAINFRAME, 0x11>},
    {s_GPIParms,       only<CD_GPI, 1>},
    {s_GPOParms,       only<CD_GPO, 1>},
    {s_InputParms,     last<CD_INPUT, Last::INPUT>},
    {s_EditorParms,    last<CD_DISK_RECORDER, Last::EDITOR>},
    {s_AuxParms,       last<CD_AUX_BUS, Last::AUX>},
    {s_meMiscParms,    ofME<0x40>},
    {s_busCorrParms,   ofME<2>},
    {s_auxCorrParms,   last<CD_AUX_CORRECTION, Last::AUX>},
    {s_mfMiscParms,    only<CD_MAINFRAME, 0x10>},
    {s_cpPersParms,    only<CD_PANEL, 5>, IN_PANEL},
    {s_systemParms,    only<CD_SYSTEM, 1>},
    {s_ramrecParms,    last<CD_RECORDER, Last::RECORDER_CHANNEL>},
    {s_ramrecComParms, only<CD_RECORDER, 0x20>},
    {s_rgbCorrParms,   ofME<4>},
    {s_cpOperatParms,  only<CD_PANEL, 1>, IN_PANEL},
    {s_appSetParms,    only<CD_APPLICATION, 0>},
    {s_machineParms,   last<CD_RECORDER, Last::MACHINE>},
    {s_vtrEmuParms,    last<CD_VTR_EMULATION, Last::VTR_EMULATION>},
    {s_ememParms,      only<CD_MASTER_MEMORY, 0>},
    {s_xbarParms,      ofME<1>},
    {s_diagnoseParms,  only<CD_SYSTEM, 4>},
    {s_substabParms,   last<CD_SUBSTITUTION, Last::SUBSTITUTION_TABLE>},
    {s_AuxCPParms,     last<CD_AUX_PANEL, Last::AUX_PANEL>},
    {s_UMDParms,       only<CD_UMD, 1>},
    {s_ExtAuxParms,    only<CD_ROUTER, 1>},
    {s_ExtAuxBusParms, only<CD_AUX_BUS, 0x91>},
    {s_xbarIdentParms, only<CD_XBAR, 1>},
    {s_tallyParms,     last<CD_TALLY, Last::TALLY>},
    {s_scalarParms,    last<CD_INPUT_SCALER, Last::SCALER>},
    {s_pbusParms,      only<CD_PBUS, 1>},
    {s_cpAppliParms,   only<CD_PANEL, 4>, IN_PANEL},
    {s_AuxCPParms,     last<CD_AUX_PANEL, Last::PANEL_AUX_PANEL>, IN_PANEL},
    {s_UMDParms,       only<CD_UMD, 0x21>, IN_PANEL},
}};
// clang-format on
