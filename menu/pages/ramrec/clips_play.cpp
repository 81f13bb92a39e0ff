// How the channels of the recorder play their clips.
#include "com/core/shared_numbers.h"
#include "menu/pages/pages.h"
#include "menu/pages/ramrec/transport.h"

namespace {

using enum CRamRecChannel::Kw;
using enum CVqVtrDev::Kw;

// --- what is shown ---

enum Mode { VTR, CLIP, SIMPLE_LOOP, EXTENDED_LOOP };
// The cast holds as long as Mode counts the values of PlayMode from 0. The entries of
// s_popupPlayModeRRPlay send the same numbers, so the two change together.
Mode modeNow() { return static_cast<Mode>(CYMParameter(channel(PlayMode)).GetIntValue()); }

// Blanks the label in the other three modes, which leaves the After Play row empty unless the
// channel plays an extended loop.
constexpr Behaviour onlyInLoop{.show = [](Look& label, const Control&) {
    if (modeNow() != EXTENDED_LOOP)
        label.text.clear();
}};
// Adds to the text that the label already carries instead of replacing it: a count of 0 gains
// "(forever)", 1 gains "(no loop)", and 5 stays as it is.
constexpr Behaviour loops{.show = [](Look& label, const Control& control) {
    const int count = CYMParameter(control.parm).GetIntValue();
    label.text += count == 0 ? " (forever)" : count == 1 ? " (no loop)" : "";
}};
// While the channel shows a still or has no clip, loaded gives -1 and name turns that into an
// empty text, so no check is needed here.
constexpr Behaviour nameOfClip{
    .show = [](Look& label, const Control&) { label.text = clips.name(clips.loaded(recorderChannel().co)); },
};

// The letter of a group that the clip has; a silent one is grey.
constexpr Behaviour audioGroup{.show = [](Look& letter, const Control& control) {
    // The index comes from soundOf, 0 for A up to 3 for D, and is the bit number in the groups of
    // the clip as well as in the mute parameter.
    const int group = control.parm.index;
    // The shift binds tighter than the &, so one bit is tested: with groups 0b0101, C (2) gives 1
    // and stays, while B (1) gives 0 and is blanked. Without a clip the mask is 0 and all four
    // letters go.
    if ((clips.audioGroups(clips.loaded(recorderChannel().co)) >> group & 1) == 0)
        letter.text.clear();
    letter.color = CYMParameter(control.parm).GetBit(group) ? ZAF_CLR_DARKGRAY : ZAF_CLR_WHITE;
}};
constexpr Control soundOf(s16 x, const char* letter, u16 group)
{
    // The label is made from its letter and gets the parameter only afterwards, because audioGroup
    // needs it to find the group and its mute bit.
    Control control = label({x, 100, 20}, letter);
    control.parm = channel(AudioPlayMute, group);
    return control.left().as(audioGroup);
}

// --- what can be changed ---

// clang-format off
constexpr CYMPopupElement s_popupModifyYVQ[]{
    {"Go to\ntimecode", "Go to TC", 0, 0}, {"Mark In", "Mark In", 0, 1}, {"Mark Out", "Mark Out", 0, 2},
    {"After\nPlay", "Aft. Play", 0, 3}, {"Mode", "Mode", 1, 4}, {"Readout\nPlay", "RO Play", 1, 5},
    {"Readout\nStill", "RO Still", 1, 6}, {"Loops", "Loops", 1, 7}, {},
};
// The last number of an entry is the position of its control in s_settings: "Loops" has 7 and the
// loop count is the eighth control there. A control that is inserted or moved there shifts the
// numbers in both Modify lists.
constexpr CYMPopupElement s_popupModifyYHD[]{
    {"Go to\ntimecode", "Go to TC", 0, 0}, {"Mark In", "Mark In", 0, 1}, {"Mark Out", "Mark Out", 0, 2},
    {"After\nPlay", "Aft. Play", 0, 3}, {"Mode", "Mode", 1, 4}, {"Readout\nPlay", "RO Play", 1, 5},
    {"Readout\nStill", "RO Still", 1, 6}, {"Loops", "Loops", 1, 7}, {"Bounce", "Bounce", 2, 8},
    {"Breakout\nMode", "BO Mode", 2, 9}, {"Mute", "Mute", 2, 10}, {},
};
constexpr CYMPopupElement s_popupPlayModeRRPlay[]{
    {"VTR", "VTR", 0, VTR}, {"Clip", "Clip", 0, CLIP}, {"Simple\nLoop", "Simple\nLoop", 0, SIMPLE_LOOP},
    {"Ext.\nLoop", "Ext.\nLoop", 0, EXTENDED_LOOP}, {},
};
// Serves both the readout in play and the one in still, so a change here reaches both settings.
constexpr CYMPopupElement s_popupReadoutRRPlay[]{
    {"Field 1/2", "Field 1/2", 0, 0}, {"Field 1", "Field 1", 0, 1}, {"Field 2", "Field 2", 0, 2}, {"Frame", "Frame", 0, 3}, {},
};
constexpr CYMPopupElement s_popupBounce[]{{"Off", "Off", 0, 0}, {"On", "On", 0, 1}, {}};
constexpr CYMPopupElement s_popupBreakoutMode[]{
    {"Off", "Off", 0, 0}, {"Any", "Any", 0, 1}, {"Mark In", "Mark In", 0, 2}, {"Mark Out", "Mark Out", 0, 3}, {},
};
// The values are bit numbers of AudioPlayMute and have to agree with the groups that the page
// hands to soundOf, A being 0.
constexpr CYMPopupElement s_popupMuteGroups[]{
    {"Group A", "Group A", 0, 0}, {"Group B", "Group B", 0, 1}, {"Group C", "Group C", 0, 2}, {"Group D", "Group D", 0, 3}, {},
};

// Disables the offset in VTR mode; the |= keeps a setting disabled that was so for another reason.
// Typing is handed on to toGang, so the offset takes the same way as the settings that use toGang
// directly.
constexpr Behaviour notOnTape{
    .show = [](Look& setting, const Control&) { setting.disabled |= modeNow() == VTR; },
    .type = [](const Control& control, double time) { toGang.type(control, time); },
};
// The order is fixed by the numbers in the Modify lists. The SD list ends at 7, so the last three
// controls are offered on an HD mainframe only.
constexpr Page s_settings{.controls = {
    number({}, "Go to time code", channel(Goto)).as(toGang),
    number({}, "Set Mark In", channel(TransportState)).as(setsMark<InMark>),
    number({}, "Set Mark Out", channel(TransportState)).as(setsMark<OutMark>),
    number({}, "Set Offset", channel(PlayOffset)).as(notOnTape),
    popup({}, "Select Mode", channel(PlayMode)).of(s_popupPlayModeRRPlay).as(toGang),
    popup({}, "Select Readout Play", channel(ReadOutPlay)).of(s_popupReadoutRRPlay).as(toGang),
    popup({}, "Select Readout Still", channel(ReadOutStill)).of(s_popupReadoutRRPlay).as(toGang),
    number({}, "Set Loop Count (0 = infinite)", channel(PlayLoopCount)).as(toGang),
    popup({}, "Select Bounce", channel(Bounce)).of(s_popupBounce).as(toGang),
    popup({}, "Select Breakout Mode", channel(BreakOutPreSelect)).of(s_popupBreakoutMode).as(toGang),
    bits({}, "Mute", "Mute Audio Groups", channel(AudioPlayMute), s_popupMuteGroups),
}};

}  // namespace

// Both Modify popups stand at the same place and open the same settings; the mainframe decides
// which one appears. The tape keys and the list of what is loaded come from the base page.
const Page CYMenuEditRamRecPlay{
    .id = MID_RR_CLIPS_PLAY,
    .base = &CYMenuEditRamRecTransport,
    .title = "Clips Play",
    .gang = turnedTogether,
    .controls = {
        {frame({10, 8, 100, 100}, "Delegation"), {own<CYMRRDelegateButton>({5, 4})}},
        {frame({115, 8, 100, 100}, "Mode").when(isHDMainframe), {pairModeButton({5, 4})}},
        event({225, 33}, "Breakout", channel(BreakOut)).when(isHDMainframe),
        {frame({540, 80, 100, 160}, ""), {
            digipot(0, "Variable", channel(TransportTBar)).as(toGang),
            motion({5, 85}, "Var", TAPE_VARIABLE),
        }},
        {frame({10, 120, 520, 190}, ""), {
            label({15, 10, 100, 40}, "Timecode").left(),
            label({125, 10, 120, 40}, channel(TransportState)).left().large(),
            label({15, 50, 100}, "In").left(),
            label({125, 50, 75}, channel(InMark)).left(),
            label({15, 75, 100}, "Out").left(),
            label({125, 75, 75}, channel(OutMark)).left(),
            label({15, 100, 100}, "After Play").left().as(onlyInLoop),
            label({125, 100, 75}, channel(PlayOffset)).left().as(onlyInLoop),
            label({15, 125, 100}, "Readout Play").left(),
            label({125, 125, 75}, channel(ReadOutPlay)).left(),
            label({15, 150, 100}, "Readout Still").left(),
            label({125, 150, 75}, channel(ReadOutStill)).left(),
            label({245, 10, 100, 40}, "Clip name").left(),
            label({355, 10, 120, 40}, channel(LoadClip)).left().as(nameOfClip),
            label({245, 50, 100}, "Mode").left(),
            label({355, 50, 120}, channel(PlayMode)).left(),
            label({245, 75, 100}, "Loops").left(),
            label({355, 75, 120}, channel(PlayLoopCount)).left().as(loops),
            label({205, 100, 120}, "Audio Playout").when(isHDMainframe).left(),
            soundOf(335, "A", 0).when(isHDMainframe), soundOf(355, "B", 1).when(isHDMainframe),
            soundOf(375, "C", 2).when(isHDMainframe), soundOf(395, "D", 3).when(isHDMainframe),
            label({205, 125, 120}, "Bounce").when(isHDMainframe).left(),
            label({335, 125, 80}, channel(Bounce)).when(isHDMainframe).left(),
            label({205, 150, 120}, "Breakout Mode").when(isHDMainframe).left(),
            label({335, 150, 80}, channel(BreakOutPreSelect)).when(isHDMainframe).left(),
            own<CYMRRModifyPopup>({420, 110}, "Modify").of(s_popupModifyYHD).opens(s_settings).when(isHDMainframe),
            own<CYMRRModifyPopup>({420, 110}, "Modify").of(s_popupModifyYVQ).opens(s_settings).when(isSDMainframe),
        }},
    },
};
// clang-format on
