// What the keyer pages share.
#pragma once

#include "com/core/shared_numbers.h"
#include "com/model/keyer.h"
#include "menu/controls/page.h"
#include "menu/widgets/popup.h"

extern const CYMPopupElement s_popupKeyDel[];  // the keys of an M/E
extern const Behaviour worksOnKeyer;           // one of them
extern const Page CYMenuEditKeyTabs;
extern const Page CYMenuEditKeyBase;  // with the delegation above them

std::string nameOfKeyer();  // "ME1 Key 2"
// How the operators of this house call the key modes.
bool isAmericanized();
bool isStandard();

constexpr Parm key(CKey::Kw kw) { return {MOT_KEY, kw}; }

// What decides which controls a key has: the key mode, whether its levels are set as clip and gain or as clip high and
// low, and for a preset pattern where that comes from.
// clang-format off
enum EKeyModeGroup : int {
    luminance = 1, linear = 2, additive = 4, fixedLinear = 8, chroma = 0x10,  // with clip and gain
    box = 0x400, utilityBus = 0x800, keyerWipe = 0x1000, mainWipe1 = 0x2000, mainWipe2 = 0x4000,
    unnamed = 0x8000,  // a mode of other mainframes, whose levels can't be changed here
};
// clang-format on
int keyModeNow();
bool isPresetPattern();
constexpr int highAndLow(int modes) { return modes << 5; }
constexpr int always(int modes) { return modes | highAndLow(modes); }
// Of a pattern, mask or wash: where it comes from.
int sourceGroup(int source);
constexpr int linearKeys = luminance | linear | additive | fixedLinear;
constexpr int wipePatterns = keyerWipe | mainWipe1 | mainWipe2;
constexpr int patterns = box | utilityBus | wipePatterns;

// The sub-menus of the mode page.
extern const Page CYMSubmenuKeyModeClipGain, CYMSubmenuKeyModeSizePos, CYMSubmenuKeyModePriSup,
    CYMSubmenuKeyModePriHueSel, CYMSubmenuKeyModeSecSup, CYMSubmenuKeyModeSecHueSel, CYMSubmenuKeyModeShadow,
    CYMSubmenuKeyModeCorFri, CYMSubmenuKeyModePPatSize, CYMSubmenuKeyModePPatBorder;
