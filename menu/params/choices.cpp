/*
 * Holds the constant lists that popups and buttons turn values into words with. Most entries come
 * from is(), and those for programmable keys from keys(), which fetches the wording by number.
 * Runs of entries that several lists need are macros, spliced between a list's own entries. The
 * header declares the arrays without a size, so each list closes with an empty entry to mark its
 * end. Entries stand in the order of display, which need not be that of the values.
 */
#include "menu/params/choices.h"

#include "panel/state/key_functions.h"

namespace {

// What a programmable key of the panel can be set to.
using enum key_functions::Number;
// Takes an int, not the enum, so that sums such as FCP + 1 can be passed. The short text equals
// the long one and the row is 0, as is() has it by default.
constexpr CYMPopupElement keys(int function) { return is(function, key_functions::at(function).text); }

}  // namespace

// clang-format off
// What several lists have in common.
#define TRANSPORT_STATES \
    is(0, "Stop"), is(1, "Play"), is(2, "Rev. Play"), is(3, "Fast Fwd"), is(4, "Rewind"), is(5, "Still"), \
    is(6, "Shuttle"), is(7, "Jog"), is(8, "Variable"), is(9, "Record"), is(10, "Pause"), is(11, "Play TC"), \
    is(12, "Play Fader A"), is(13, "Play Fader R"), is(14, "Step Fwd"), is(15, "Step Rev")
// Goes on at 16, right after the last transport state, so both can stand in one list without
// sharing a value.
#define RECORDER_STATES \
    is(16, "Delay Line"), is(17, "Rec New Clip"), is(18, "Trim Clip")
// Starts at 1, which leaves 0 free for a list that also offers "None". The numbers are those of
// the buses themselves; s_popupAssign has others for the same buses.
#define AUX_BUSES \
    is(1, "Aux 1"), is(2, "Aux 2"), is(3, "Aux 3"), is(4, "Aux 4"), is(5, "Aux 5"), is(6, "Aux 6"), is(7, "Aux 7"), \
    is(8, "Aux 8"), is(9, "Aux 9"), is(10, "Aux 10"), is(11, "Aux 11"), is(12, "Aux 12"), is(13, "Aux 13"), \
    is(14, "Aux 14"), is(15, "Aux 15"), is(16, "Aux 16"), is(17, "Aux 17"), is(18, "Aux 18"), is(19, "Aux 19"), \
    is(20, "Aux 20"), is(21, "Aux 21"), is(22, "Aux 22"), is(23, "Aux 23"), is(24, "Aux 24"), is(25, "Aux 25"), \
    is(26, "Aux 26"), is(27, "Aux 27"), is(28, "Aux 28"), is(29, "Aux 29"), is(30, "Aux 30"), is(31, "Aux 31"), \
    is(32, "Aux 32"), is(33, "Aux 33"), is(34, "Aux 34"), is(35, "Aux 35"), is(36, "Aux 36"), is(37, "Aux 37"), \
    is(38, "Aux 38"), is(39, "Aux 39"), is(40, "Aux 40"), is(41, "Aux 41"), is(42, "Aux 42"), is(43, "Aux 43"), \
    is(44, "Aux 44"), is(45, "Aux 45"), is(46, "Aux 46"), is(47, "Aux 47"), is(48, "Aux 48")
// The functions for keys are cut in two because the lists that use them differ in between, at the
// fades VF1 to VF4. A macro can be spliced into an initializer, which an array can't. It has no
// comma at its end, so the list adds one.
#define USER_KEY_TRANSITIONS \
    keys(DEF), keys(NONE), keys(TBB), keys(TK1), keys(TK2), keys(TK3), keys(TK4), keys(TE1), keys(TE2), keys(TE3), \
    keys(TM1), keys(TM2), keys(HME), keys(PRT), keys(DVE), keys(ADD), keys(MIX), keys(WP1)
// Functions that form a run are reached from the first one: FCP + 3 is the fourth. The run must
// therefore stay unbroken in key_functions::Number. GP8 goes by its own name, so it needn't follow
// GP1 + 6.
#define USER_KEY_OTHERS \
    keys(TPV), keys(CK1), keys(CK2), keys(CK3), keys(CK4), keys(AK1), keys(AK2), keys(AK3), keys(AK4), keys(FBC), \
    keys(FCP), keys(FCP + 1), keys(FCP + 2), keys(FCP + 3), keys(FCH), keys(FBA), keys(FAP), keys(FAP + 1), \
    keys(FAP + 2), keys(FAP + 3), keys(FAH), keys(S_M), keys(S_S), keys(SBA), keys(GP1), keys(GP1 + 1), keys(GP1 + 2), \
    keys(GP1 + 3), keys(GP1 + 4), keys(GP1 + 5), keys(GP1 + 6), keys(GP8)

// The value is 0x20 plus the number of the panel, so panel 10 has 0x2A. Written without is(), an
// entry has the row before the value; there are five to a row.
const CYMPopupElement s_popupCpAuxCpDel[]{
    {"Aux\nCP 1", "Aux\nCP 1", 0, 0x21}, {"Aux\nCP 2", "Aux\nCP 2", 0, 0x22}, {"Aux\nCP 3", "Aux\nCP 3", 0, 0x23},
    {"Aux\nCP 4", "Aux\nCP 4", 0, 0x24}, {"Aux\nCP 5", "Aux\nCP 5", 0, 0x25}, {"Aux\nCP 6", "Aux\nCP 6", 1, 0x26},
    {"Aux\nCP 7", "Aux\nCP 7", 1, 0x27}, {"Aux\nCP 8", "Aux\nCP 8", 1, 0x28}, {"Aux\nCP 9", "Aux\nCP 9", 1, 0x29},
    {"Aux\nCP 10", "Aux\nCP 10", 1, 0x2A}, {},
};
// The nullptr only makes way for the row: is() then uses the long text as the short one too.
const CYMPopupElement s_popupTallyDel[]{
    is(0, "Tally\nOverall"), is(1, "Tally 1", nullptr, 1), is(2, "Tally 2", nullptr, 1), is(3, "Tally 3", nullptr, 1),
    is(4, "Tally 4", nullptr, 1), {},
};
// The fades are worded here and not by keys(), since their description depends on the list.
const CYMPopupElement s_popupUPKFunctions[]{
    USER_KEY_TRANSITIONS, keys(WP2), keys(LST), keys(LON),
    is(VF1, "Enable/Disable V-Fade 1 way"), is(VF2, "Enable/Disable V-Fade 2 way"),
    is(VF3, "Enable/Disable V-Fade 1 way + key"), is(VF4, "Enable/Disable V-Fade 2 way + key"),
    USER_KEY_OTHERS, {},
};
// The same numbers VF1 to VF4 under other words. WP2, LST and LON are left out, so a key set to
// one of them finds no entry here.
const CYMPopupElement s_popupUPKFunctionsYVQ[]{
    USER_KEY_TRANSITIONS,
    is(VF1, "Enable/Disable V-Fade 1"), is(VF2, "Enable/Disable V-Fade 2"), is(VF3, "Enable/Disable V-Fade 3"),
    is(VF4, "Enable/Disable V-Fade 4"),
    USER_KEY_OTHERS, {},
};
// Ends at 15; the states 16 to 18 are only in s_popupTMCState.
const CYMPopupElement s_popupTMCStateTE[]{TRANSPORT_STATES, {}};
// The values follow no order, and rows are not filled one after the other: 1080/23p returns to row
// 1 after the entries of row 3. Both 2 and 258 read "525/60Hz", so a value can't be found again
// from its text. Where the long text breaks its line, a short one is given that doesn't.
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
// Has no entry for 0, unlike s_popupAuxPVWBus, which puts "None" there.
const CYMPopupElement s_popupAuxMapping[]{AUX_BUSES, {}};
const CYMPopupElement s_popupTMCState[]{TRANSPORT_STATES, RECORDER_STATES, {}};
const CYMPopupElement s_popupVideoKeyMode[]{is(0, "Video"), is(1, "Vid/Key"), is(2, "Key only"), {}};
const CYMPopupElement s_popupAuxPVWBus[]{is(0, "None"), AUX_BUSES, {}};
// Inputs have their own number. For PP and ME1 to ME3 the value is that of PP plus 0 to 3: Key3
// Fill is 148 for PP, so 150 for ME2. MEh breaks this pattern, with its keys at 308 to 311 and
// each fill four above. The aux buses lie in three runs: 1 to 15 from 224, 16 to 20 from 212, 21
// to 48 from 256, so Aux 48 is 256 + 27 = 283. "None" is 255 and not 0, and values above it don't
// fit into a byte.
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
