#include "menu/pages/ramrec/transport.h"

#include "menu/pages/home/identifiers.h"
#include "menu/widgets/host.h"

namespace {

constexpr CYMPopupElement to(int page, const char* text, const char* shortText, int line)
{
    return {text, shortText, line, static_cast<int>(YM_EVENT_GOTO_MENU) + page};
}
// clang-format off
constexpr CYMPopupElement s_popupTransferMenus_YVQ[]{
    to(MID_RR_CLIPS_USB_TO_RAM, "Clips\nto RAM", "C to RAM", 0), to(MID_RR_CLIPS_RAM_TO_USB, "Clips\nto USB", "C to USB", 0),
    to(MID_RR_STILLS_USB_TO_RAM, "Stills\nto RAM", "S to RAM", 0), to(MID_RR_STILLS_RAM_TO_USB, "Stills\nto USB", "S to USB", 0),
    {},
};
constexpr CYMPopupElement s_popupTransferMenus_YHD[]{
    to(MID_RR_CLIPS_USB_TO_RAM, "Clips\nUSB to\nRAM", "C U->R", 0), to(MID_RR_CLIPS_RAM_TO_USB, "Clips\nRAM to\nUSB", "C R->U", 0),
    to(MID_RR_STILLS_USB_TO_RAM, "Stills\nUSB to\nRAM", "S U->R", 0), to(MID_RR_STILLS_RAM_TO_USB, "Stills\nRAM to\nUSB", "S R->U", 0),
    to(MID_RR_CLIPS_HDD_TO_RAM, "Clips\nHDD to\nRAM", "C H->R", 1), to(MID_RR_CLIPS_RAM_TO_HDD, "Clips\nRAM to\nHDD", "C R->H", 1),
    to(MID_RR_STILLS_HDD_TO_RAM, "Stills\nHDD to\nRAM", "S H->R", 1), to(MID_RR_STILLS_RAM_TO_HDD, "Stills\nRAM to\nHDD", "S R->H", 1),
    {},
};

constexpr Receiver clip(u8 channel) { return {{MOT_RAMREC, CRamRecChannel::LoadClip, channel}, CheckGang}; }
constexpr Receiver still(u8 channel) { return {{MOT_RAMREC, CRamRecChannel::LoadStill, channel}, CheckGang}; }

constexpr Behaviour onlyWithClip{.show = [](Look& tab, const Control&) { tab.disabled |= IsStillMode(); }};

}  // namespace

const Page CYMenuEditRamRecBase{
    .title = "RAM Recorder - ",
    .receive = {clip(0x10), clip(0x11), clip(0x12), clip(0x13), clip(0x14), clip(0x15),
                still(0x10), still(0x11), still(0x12), still(0x13), still(0x14), still(0x15)},
    .controls = {
        tab({5, 408}, "Stills", MID_RR_STILLS),
        tab({95, 408}, "Clip\nSelect", MID_RR_CLIP_SELECT),
        tab({185, 408}, "Clips\nPlay", MID_RR_CLIPS_PLAY).as(onlyWithClip),
        tab({275, 408}, "Clips\nRecord", MID_RR_CLIPS_RECORD),
        tabs({365, 408}, "Transfer", "Transfer", s_popupTransferMenus_YHD).when(isHDMainframe).small(),
        tabs({365, 408}, "Transfer", "Transfer", s_popupTransferMenus_YVQ).when(isSDMainframe),
        tab({455, 408}, "Active\nArea", MID_RR_ACTIVE_AREA).when(isHDMainframe),
    },
};

const Page CYMenuEditRamRecTransport{
    .base = &CYMenuEditRamRecBase,
    .controls = {
        motion({5, 330}, "Begin", TAPE_REWIND),
        motion({95, 330}, "<", TAPE_REVERSE),
        motion({185, 330}, "Step -", TAPE_STEP_REVERSE),
        motion({275, 330}, "Still", TAPE_STILL),
        motion({365, 330}, "Step +", TAPE_STEP_FORWARD),
        motion({455, 330}, ">", TAPE_PLAY),
        motion({545, 330}, "End", TAPE_FORWARD),
        motion({545, 260}, "E/E", TAPE_STOP),
    },
};
// clang-format on
