// The clips of the recorder, and which one a channel plays.
#include "com/core/shared_numbers.h"
#include "menu/pages/pages.h"
#include "menu/pages/ramrec/ramrec.h"

// clang-format off
const Page CYMenuEditRamRecClipSelect{
    .id = MID_RR_CLIP_SELECT,
    .base = &CYMenuEditRamRecBase,
    .title = "Clip Select",
    .about = selectedOne<clips>,
    .opened = selectLoaded,
    .receive = {{MOVED, takeMoved}, {JOINED, takeMoved}},
    .controls = {
        {frame({10, 8, 110, 100}, "Delegation"), {
            pairDelegation({10, 4}).when(isHDMainframe),
            popup({10, 4}, "Delegation").of(s_popupRAMDel).as(worksOn<Last::RECORDER_CHANNEL>).when(isSDMainframe),
        }},
        {frame({130, 42, 500, 355}, ""), {
            {table({10, 33, 480, 306}, clipsInUse).when(isHDMainframe).as(selects<clips>), clipColumnsHD},
            {table({10, 33, 480, 306}, clipsInUse).when(isSDMainframe).as(selects<clips>), clipColumnsSD},
            label({10, 10, 50}, "No.").left(),
            label({60, 10, 100}, "Clip Name").left(),
            label({360, 10, 100}, "Frames").when(isSDMainframe).left(),
            label({290, 10, 70}, "Frames").when(isHDMainframe).left(),
            label({360, 10, 100}, "V+K").when(isHDMainframe).left(),
        }},
        event({20, 120}, "Load\nClip", {}).when(isSDMainframe).as(does<loadImage, clips>),
        event({20, 200}, "Rename\nClip", {}).when(isSDMainframe).as(does<renameImage, clips>),
        event({20, 280}, "Delete\nClip", {}).when(isSDMainframe).as(does<deleteImage, clips>),
        event({20, 115}, "Load\nClip", {}).when(isHDMainframe).as(does<loadImage, clips>),
        event({20, 185}, "Rename\nClip", {}).when(isHDMainframe).as(does<renameImage, clips>),
        list({20, 255}, "Modify / Delete", "Modify / Delete", {}).when(isHDMainframe).as(modifiesClips),
        pairModeButton({20, 325}).when(isHDMainframe),
    },
};
// clang-format on
