// How the channels of the recorder record clips.
#include "com/core/shared_numbers.h"
#include "menu/pages/pages.h"
#include "menu/pages/ramrec/transport.h"

#include <bit>

namespace {

using enum CRamRecChannel::Kw;
using enum CVqVtrDev::Kw;

// --- trimming ---

void trim(int what)
{
    // Whatever isn't TAPE_TRIM_INNER is described as the outer trim, so another kind of trim would
    // need a text of its own here.
    const std::string frames =
        what == TAPE_TRIM_INNER ? "between Mark In and Mark Out" : "before Mark In and after Mark Out";
    // The question is asked once, but the command goes to the whole gang: a yes trims the clip on
    // each of its channels.
    if (confirm("Do you really want to trim this clip?\nAll frames " + frames + "\nwill be deleted."))
        sendToGang(toChannel(TapeMotion).put(static_cast<u8>(what)));
}

// The values are the tape motions themselves, which trim() sends on unchanged.
constexpr CYMPopupElement s_popupTrim[]{
    {"Trim inner", "Trim inner", 0, TAPE_TRIM_INNER},
    {"Trim outer", "Trim outer", 0, TAPE_TRIM_OUTER},
    {},
};
// For the SD mainframe's plain button, which offers no choice between inner and outer.
constexpr Behaviour trimsOuter{.press = [](const Control&) { trim(TAPE_TRIM_OUTER); }};
constexpr Behaviour trims{.choose = [](const Control&, int what) { trim(what); }};

// --- what can be changed ---

// clang-format off
constexpr CYMPopupElement s_popupModifyYVQ[]{
    {"Go to\ntimecode", "Go to TC", 0, 0}, {"Mark In", "Mark In", 0, 1}, {"Mark Out", "Mark Out", 0, 2},
    {"Record\nLength", "Rec Len", 0, 3}, {"Mode", "Mode", 0, 4}, {},
};
// Each value is the place of a row in s_settings: 0 is "Go to time code" and 5 is the audio bits.
// A row that is inserted there shifts the values after it, here and in the SD mainframe's list.
constexpr CYMPopupElement s_popupModifyYHD[]{
    {"Go to\ntimecode", "Go to TC", 0, 0}, {"Mark In", "Mark In", 0, 1}, {"Mark Out", "Mark Out", 0, 2},
    {"Record\nLength", "Rec Len", 0, 3}, {"Mode", "Mode", 0, 4}, {"Audio", "Audio", 0, 5}, {},
};
// Here the values aren't places of rows but what is written to PlayMode.
constexpr CYMPopupElement s_popupPlayModeRRRecord[]{
    {"VTR", "VTR", 0, 0}, {"Clip", "Clip", 0, 1}, {"Simple\nLoop", "Simple Loop", 0, 2},
    {"Extended\nLoop", "Extended Loop", 0, 3}, {},
};
// Counted like the index that soundOf() gives to AudioRecordEnable: A is 0 and D is 3.
constexpr CYMPopupElement s_popupAudioRecordGroups[]{
    {"Group A", "Grp A", 0, 0}, {"Group B", "Grp B", 0, 1}, {"Group C", "Grp C", 0, 2}, {"Group D", "Grp D", 0, 3}, {},
};
// These rows need no bounds, as CYMRRModifyPopup offers them one at a time. The marks show
// TransportState, where the channel is now, while setsMark writes what is typed to InMark or
// OutMark.
constexpr Page s_settings{.controls = {
    number({}, "Go to time code", channel(Goto)).as(toGang),
    number({}, "Set Mark In", channel(TransportState)).as(setsMark<InMark>),
    number({}, "Set Mark Out", channel(TransportState)).as(setsMark<OutMark>),
    number({}, "Set Record Length", channel(RecordLen)).as(toGang),
    popup({}, "Select Mode", channel(PlayMode)).of(s_popupPlayModeRRRecord).as(toGang),
    bits({}, "Audio", "Record Audio Groups", channel(AudioRecordEnable), s_popupAudioRecordGroups),
}};
// clang-format on

// Two channels can't record to one clip.
constexpr Behaviour choosesClip{
    .show =
        [](Look& button, const Control&) {
            button.text = "Record\nID";
            // GetGang() is 0 when the channel works alone, so both 0 and a single bit leave the
            // button usable. The |= keeps it disabled if it already was.
            button.disabled |= std::popcount(GetGang()) > 1;
        },
    .type =
        [](const Control& control, double number) {
            // The range is checked before the conversion to int, and what lies outside is ignored
            // without a message. Free numbers pass as well, since count() includes them. The
            // recorder is sent its own id, not the number that was typed.
            if (number >= 0 && number < clips.count())
                CYMParameter(control.parm).SetIntValue(clips.id(static_cast<int>(number)));
        },
};

// Outside the mode VIDEO_AND_KEY the button stays visible but can't be used.
constexpr Behaviour onlyInPair{
    .show = [](Look& button, const Control&) { button.disabled |= !IsChannelInVKMode(recorderChannel().co); },
};

// --- what is shown ---

// The letter of a group that isn't recorded is grey.
constexpr Behaviour audioGroup{.show = [](Look& letter, const Control& control) {
    // The parameter carries the group as its index, so one behaviour serves all four letters.
    letter.color = CYMParameter(control.parm).GetBoolValue() ? ZAF_CLR_WHITE : ZAF_CLR_DARKGRAY;
}};
constexpr Control soundOf(s16 x, const char* letter, u16 group)
{
    Control control = label({x, 65, 20, 25}, letter);
    // Set afterwards because the label is made with a fixed text here: it shows the letter, and
    // the parameter only decides its colour.
    control.parm = channel(AudioRecordEnable, group);
    return control.left().as(audioGroup).when(isHDMainframe);
}

// clang-format off
constexpr Layout s_values{
    label({15, 10, 100, 30}, "Timecode").left(),
    label({150, 10, 120, 30}, channel(TransportState)).left().large(),
    label({15, 40, 100, 20}, "In").left(),
    label({150, 40, 120, 20}, channel(InMark)).left(),
    label({15, 65, 100, 20}, "Out").left(),
    label({150, 65, 120, 20}, channel(OutMark)).left(),
    label({15, 90, 100, 20}, "Rec Length /").left(),
    label({15, 110, 140, 20}, "Delay Line Offset").left(),
    label({150, 90, 120, 20}, channel(RecordLen)).left(),
    label({15, 135, 100, 20}, "Mode").left(),
    label({150, 135, 110, 20}, channel(PlayMode)).left(),
    label({15, 160, 100, 20}, "Space left").left(),
    label({150, 160, 110, 20}, {MOT_RAMRECCOM, CRamRecCommon::FreeMemory}).left(),
    label({15, 185, 135, 20}, "Space left w/ crop").when(isHDMainframe).left(),
    label({150, 185, 110, 20}, channel(FreeNumOfFields)).when(isHDMainframe).left(),
    label({270, 40, 85, 25}, "Rec Audio").when(isHDMainframe).left(),
    soundOf(270, "A", 0), soundOf(290, "B", 1), soundOf(310, "C", 2), soundOf(330, "D", 3),
    own<CYMRRModifyPopup>({260, 110}, "Modify").of(s_popupModifyYHD).opens(s_settings).when(isHDMainframe),
    own<CYMRRModifyPopup>({260, 110}, "Modify").of(s_popupModifyYVQ).opens(s_settings).when(isSDMainframe),
};

}  // namespace

// The two frames with the values lie at the same place, and the mainframe decides which is there.
// The one for HD is 25 higher, for the row "Space left w/ crop". Trim is divided in the same way:
// a button for the outer trim on SD, a list of both on HD.
const Page CYMenuEditRamRecRecord{
    .id = MID_RR_CLIPS_RECORD,
    .base = &CYMenuEditRamRecTransport,
    .title = "Clips Record",
    .controls = {
        {frame({10, 8, 100, 100}, "Delegation"), {own<CYMRRDelegateButton>({5, 4})}},
        {frame({115, 8, 100, 100}, "Mode").when(isHDMainframe), {pairModeButton({5, 4})}},
        toggle({225, 33}, "Static\nKey", channel(StaticKey)).when(isHDMainframe).as(onlyInPair),
        {frame({10, 115, 360, 185}, "").when(isSDMainframe), s_values},
        {frame({10, 115, 360, 210}, "").when(isHDMainframe), s_values},
        motion({410, 65}, "Record\nNew", TAPE_RECORD_NEW),
        motion({410, 145}, "Record\nEdit", TAPE_RECORD),
        choice({510, 65}, "Trim", TAPE_TRIM_OUTER, channel(CVqVtrDev::TapeMotion)).when(isSDMainframe).as(trimsOuter),
        actions({510, 65}, "Trim", s_popupTrim).when(isHDMainframe).as(trims),
        motion({510, 145}, "Delay\nLine", TAPE_DELAY),
        number({410, 225}, "Select clip ID", channel(RecordClip)).when(isHDMainframe).as(choosesClip),
    },
};
// clang-format on
