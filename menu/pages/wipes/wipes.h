// What the pages of the wipe generators share. Each M/E has two for its transitions and one for each of its keys.
#pragma once

#include "com/core/shared_numbers.h"
#include "com/model/wipe.h"
#include "menu/controls/page.h"

// How the page looks: whose wipe it is, how that rotates, and what is shown beside the page's own controls.
enum WipeLayout : int {
    mainWipe = 1,
    keyWipe = 2,
    byAngle = 4,
    bySpeed = 8,
    byMagnitude = 0x10,
    userWipes = 0x20,
    firstPatterns = 0x40,  // and the bits above it: a page of patterns each
};
inline constexpr int PATTERN_PAGES = 4;
constexpr int patterns(int page) { return firstPatterns << page; }
inline constexpr int anyPatterns = patterns(PATTERN_PAGES) - firstPatterns;

constexpr Parm wipe(CWipe::Kw kw) { return {MOT_WIPE, kw}; }
std::string nameOfWipe();  // "ME1 Wipe 2", "ME1 Key Wipe 2"

extern const Page CYMSubmenuWipePattern, CYMSubmenuWipeMulti, CYMSubmenuWipeMix, CYMSubmenuWipeMod,
    CYMSubmenuWipeUserWipes;

// --- patterns ---

int patternsNow();                       // the page of them that is shown, as a bit of the layout
void showOwnPattern();                   // turns to the page with the wipe's pattern
extern const Behaviour choosesPatterns;  // of a button for a page, by its number

// --- user wipes ---

void selectOwnSlot();  // the one that the wipe works with
// What can be done with the selected one.
extern const Behaviour recalls, renames, stores, deletes;
