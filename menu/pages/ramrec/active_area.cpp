// Which part of the picture a channel records, which part of that it plays, and where.
#include "com/core/shared_numbers.h"
#include "menu/controls/menu_page.h"
#include "menu/pages/home/home.h"
#include "menu/pages/pages.h"
#include "menu/pages/ramrec/ramrec.h"

namespace {

using enum CRamRecChannel::Kw;

enum Group { RECORD_AREA, PLAYOUT_AREA, PLAYOUT_OFFSET };

bool isStopped() { return CYMParameter(channel(CVqVtrDev::TapeMotion)).GetIntValue() == TAPE_STOP; }

// The area that is recorded stays as it is while the channel does something.
constexpr Behaviour onlyWhileStopped{.show = [](Look& area, const Control&) { area.disabled |= !isStopped(); }};

// The panel's positioner places the picture that is played. The page goes on to that one from the area that is recorded
// when the channel isn't stopped.
TDelegation picturePosition()
{
    const bool isRecorded = openGroup(CYMenuEditRamRecActiveArea) == RECORD_AREA && isStopped();
    return isRecorded ? TDelegation{} : TDelegation{CD_RECORDER, recorderChannel().co, PlayOutPositionX};
}
void placePicture()
{
    if (CYMMOMenu* const page = CYMenuHome::GetInstance()->GetPage())
        page->TakePositioner();
}
constexpr Behaviour placesPictureOf{
    .show = [](Look& popup, const Control& control) { showWorkedOn(popup, control, Last::RECORDER_CHANNEL); },
    .choose =
        [](const Control&, int chosen) {
            delegate(Last::RECORDER_CHANNEL, static_cast<u8>(chosen));
            placePicture();
        },
};

// clang-format off
constexpr Bounds SUBMENU{420, 40, 220, 365};
constexpr Page s_recordArea{.place = SUBMENU, .controls = {
    event({10, 165}, "Set to\ndefault", channel(SetRecordDefault)),
    digipot(0, "Top", channel(ActiveAreaRecordPosY)), digipot(1, "Left", channel(ActiveAreaRecordPosX)),
    digipot(2, "Right", channel(ActiveAreaRecEndX)), digipot(3, "Bottom", channel(ActiveAreaRecEndY)),
}};
constexpr Page s_playoutArea{.place = SUBMENU, .controls = {
    event({10, 165}, "Set to\ndefault", channel(SetPlayDefault)),
    digipot(0, "Top", channel(ActiveAreaPlayOutPosY)), digipot(1, "Left", channel(ActiveAreaPlayOutPosX)),
    digipot(2, "Right", channel(ActiveAreaPlayEndX)), digipot(3, "Bottom", channel(ActiveAreaPlayEndY)),
}};
constexpr Page s_playoutOffset{.place = SUBMENU, .controls = {
    event({10, 165}, "Set to\ndefault", channel(SetPlayDefault)),
    digipot(0, "Top", channel(PlayOutPositionY)), digipot(1, "Left", channel(PlayOutPositionX)),
}};

}  // namespace

const Page CYMenuEditRamRecActiveArea{
    .id = MID_RR_ACTIVE_AREA,
    .base = &CYMenuEditRamRecBase,
    .title = "Active Area",
    .about = loadedTogether,
    .leadsPositioner = true,
    .positions = {picturePosition},
    .opened = placePicture,
    .controls = {
        {frame({10, 8, 110, 100}, "Delegation"), {popup({10, 4}, "Delegation").of(s_popupRAMDel).as(placesPictureOf)}},
        toggle({130, 25}, "Enable\nPlayout", channel(PlayPositioner)),
        {frame({10, 126, 140, 122}, "Record Area"), {
            {group({60, 5}, RECORD_AREA).opens(s_recordArea).as(onlyWhileStopped), {
                line({5, 8, 50}, "Top", channel(ActiveAreaRecordPosY)),
                line({5, 26, 50}, "Left", channel(ActiveAreaRecordPosX)),
                line({5, 44, 50}, "Right", channel(ActiveAreaRecEndX)),
                line({5, 62, 50}, "Bottom", channel(ActiveAreaRecEndY)),
            }},
        }},
        {frame({10, 261, 140, 122}, "Playout Area"), {
            {group({60, 5}, PLAYOUT_AREA).opens(s_playoutArea), {
                line({5, 8, 50}, "Top", channel(ActiveAreaPlayOutPosY)),
                line({5, 26, 50}, "Left", channel(ActiveAreaPlayOutPosX)),
                line({5, 44, 50}, "Right", channel(ActiveAreaPlayEndX)),
                line({5, 62, 50}, "Bottom", channel(ActiveAreaPlayEndY)),
            }},
        }},
        {frame({160, 261, 140, 86}, "Playout Offset"), {
            {group({60, 5}, PLAYOUT_OFFSET).opens(s_playoutOffset), {
                line({5, 8, 50}, "Top", channel(PlayOutPositionY)),
                line({5, 26, 50}, "Left", channel(PlayOutPositionX)),
            }},
        }},
    },
};
// clang-format on
