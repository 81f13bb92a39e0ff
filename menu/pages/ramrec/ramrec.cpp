/*
 * Provides the frame that the recorder pages share: the base page has the tabs and listens for
 * newly loaded clips and stills, and the transport page builds on it with the tape keys. A page
 * that names one of them as its base stands on top of these controls. What the channels have
 * loaded is put into one text, which describes the transport page and lets other code notice a
 * change by comparing two such texts.
 */
#include "menu/pages/ramrec/transport.h"

#include "menu/pages/home/tabs.h"

namespace {

// clang-format off
constexpr CYMPopupElement s_popupTransferMenus_YVQ[]{
    to(MID_RR_CLIPS_USB_TO_RAM, "Clips\nto RAM", 0, "C to RAM"), to(MID_RR_CLIPS_RAM_TO_USB, "Clips\nto USB", 0, "C to USB"),
    to(MID_RR_STILLS_USB_TO_RAM, "Stills\nto RAM", 0, "S to RAM"), to(MID_RR_STILLS_RAM_TO_USB, "Stills\nto USB", 0, "S to USB"),
    {},
};
constexpr CYMPopupElement s_popupTransferMenus_YHD[]{
    to(MID_RR_CLIPS_USB_TO_RAM, "Clips\nUSB to\nRAM", 0, "C U->R"), to(MID_RR_CLIPS_RAM_TO_USB, "Clips\nRAM to\nUSB", 0, "C R->U"),
    to(MID_RR_STILLS_USB_TO_RAM, "Stills\nUSB to\nRAM", 0, "S U->R"), to(MID_RR_STILLS_RAM_TO_USB, "Stills\nRAM to\nUSB", 0, "S R->U"),
    to(MID_RR_CLIPS_HDD_TO_RAM, "Clips\nHDD to\nRAM", 1, "C H->R"), to(MID_RR_CLIPS_RAM_TO_HDD, "Clips\nRAM to\nHDD", 1, "C R->H"),
    to(MID_RR_STILLS_HDD_TO_RAM, "Stills\nHDD to\nRAM", 1, "S H->R"), to(MID_RR_STILLS_RAM_TO_HDD, "Stills\nRAM to\nHDD", 1, "S R->H"),
    {},
};

// A newly loaded clip or still on the given channel calls CheckGang. The base page lists channels
// 0x10 to 0x15 for both kinds.
constexpr Receiver clip(u8 channel) { return {{MOT_RAMREC, CRamRecChannel::LoadClip, channel}, CheckGang}; }
constexpr Receiver still(u8 channel) { return {{MOT_RAMREC, CRamRecChannel::LoadStill, channel}, CheckGang}; }

// The |= leaves a tab disabled that already was.
constexpr Behaviour onlyWithClip{.show = [](Look& tab, const Control&) { tab.disabled |= IsStillMode(); }};

}  // namespace

std::string loadedTogether()
{
    std::string all;
    const auto add = [&](u8 channel) {
        const Images images{IsStillMode(channel)};
        const int number = images.loaded(channel);
        // With nothing loaded the number is -1 and the name empty, so the line still differs from
        // that of a loaded image.
        all += images.word() + (' ' + std::to_string(number)) + ' ' + images.name(number) + '\n';
    };
    add(recorderChannel().co);
    // Entries of 0 are unused places in the gang.
    for (const u8 channel : turnedTogether())
        if (channel != 0)
            add(channel);
    return all;
}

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
    .about = loadedTogether,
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
