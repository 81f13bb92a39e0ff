/*
 * Supplies what the DPM pages have in common: the row of tabs, and on top of it a base page with
 * the edit gang and the lamps of the four keys. Its functions tell those pages which effect and
 * which key are worked on, derived afresh from the current parameters at each call. The base page
 * also runs leaveGang() from two of its hooks, so a gang can end there.
 */
#include "menu/pages/effects/effects.h"

#include "com/core/database.h"
#include "com/model/keyer.h"
#include "menu/pages/config/config.h"
#include "menu/pages/effects/channels.h"
#include "menu/pages/home/tabs.h"

namespace {

// clang-format off
constexpr CYMPopupElement s_popupFXMenusYSD[]{
    to(MID_DPM_YURL, "Yurl", 0), to(MID_DPM_SPLITS_MIRRORS, "Splits\nMirrors", 0, "Spl/Mirr"),
    to(MID_DPM_DROP_SHADOW, "Drop\nShadow", 1, "Drop Shd"), {},
};
// Shares its place on the page with the SD list; the kind of mainframe decides which of the two
// tabs is used.
constexpr CYMPopupElement s_popupFXMenusYHD[]{
    to(MID_DPM_YURL, "Yurl", 0), to(MID_DPM_SPLITS_MIRRORS, "Splits\nMirrors", 0, "Spl/Mirr"),
    to(MID_DPM_GLOW, "Glow", 1), to(MID_DPM_DEFOCUS, "Defocus", 1),
    to(MID_DPM_LIGHTING, "Lighting", 1),
    to(MID_DPM_OUTPUT_RECURSIVE, "Output\nRecursive", 1, "Outp Rec"),
    to(MID_DPM_DROP_SHADOW, "Drop\nShadow", 2, "Drop Shd"), {},
};
constexpr CYMPopupElement s_popupMiscMenus[]{
    to(MID_DPM_SETUP, "Setup", 0), to(MID_DPM_SET_TO_DEFAULTS, "Set to\nDefaults", 0, "Reset"),
    to(MID_DPM_PRIORITY, "Priority", 0), to(MID_DPM_INTERPOLATION, "Intpol\nMode", 0, "Intpol"), {},
};

constexpr Parm dpmOn(u8 key) { return {MOT_KEY, CKey::DpmOn, key}; }

}  // namespace

const Page CYMenuEditTETabs{
    .titleNow = [] { return std::string(nameOfME()) + " DPM - "; },
    .about = recalledEffect,
    .controls = {
        tab({2, 408}, "Trans-\nform", MID_DPM_TRANSFORM),
        tab({92, 408}, "Timeline", MID_DPM_TIMELINE),
        tabs({182, 408}, "SpecFX", "Special Effects", s_popupFXMenusYHD).when(isHDMainframe).as(onlyOfKeys),
        tabs({182, 408}, "SpecFX", "Special Effects", s_popupFXMenusYSD).when(isSDMainframe).as(onlyOfKeys),
        tabs({272, 408}, "Misc", "Misc", s_popupMiscMenus),
    },
};

const Page CYMenuEditTEBase{
    .base = &CYMenuEditTETabs,
    .opened = leaveGang,
    .led = leaveGang,
    .controls = {
        {frame({10, 8, 110, 100}, "Edit Gang"), {own<CYMTEEditGangButton>({10, 4})}},
        {frame({130, 8, 70, 100}, "DPM on"), {
            lamp({10, 0, 50}, "Key 1", dpmOn(32)), lamp({10, 19, 50}, "Key 2", dpmOn(33)),
            lamp({10, 38, 50}, "Key 3", dpmOn(34)), lamp({10, 57, 50, 21}, "Key 4", dpmOn(35)),
        }},
    },
};
// clang-format on

const CTEMaster* masterNow()
{
    // The address comes from the register's parameter, so the result follows the master now worked
    // on. It may be null, and callers have to check it.
    return CDataBase::GetInstance()->GetEntry(CYMParameter(master(CTEMaster::RecallRegister)).GetAddress());
}

std::string recalledEffect() { return CYMParameter(master(CTEMaster::RecallRegister)).GetTextValue(); }

int keyNow()
{
    // The third key's channel gives 3; global channels lie beyond the keys, exceed CHANNELS and
    // become 0.
    const int key = workedOn(Last::TRANSFORM_CHANNEL) - FIRST_CHANNEL + 1;
    return key <= CHANNELS ? key : 0;
}
// Or-ing keeps a control disabled that was already disabled for another reason.
const Behaviour onlyOfKeys{.show = [](Look& look, const Control&) { look.disabled |= keyNow() == 0; }};

std::string titleOfChannel(const char* ofKey, const char* ofGlobal)
{
    return keyNow() == 0 ? ofGlobal : std::string(ofKey) + " - Key " + std::to_string(keyNow());
}
