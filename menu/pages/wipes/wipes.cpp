/*
 * Describes the page that edits one wipe generator, of a transition or of a key, as a table of
 * controls and a few functions that the page calls. What they share is the wipe last worked on:
 * the popup changes it, and title and layout read it anew at each call. layoutNow turns wipe,
 * rotation mode and open group into bits, and on() ties controls to these, so that two sets can
 * share one place.
 */
#include "menu/pages/wipes/wipes.h"

#include "menu/controls/behaviours.h"
#include "menu/pages/pages.h"
#include "menu/widgets/popup.h"

namespace {

// PATTERN has to stay the lowest, because layoutNow takes it and whatever lies below it as the
// case in which patterns are shown.
enum Group { PATTERN, MULTI, MIX, MODULATION, USER_WIPES = 5 };

// One numbering holds both kinds, the key wipes above the main ones, so a single comparison tells
// them apart.
bool isKeyWipe() { return workedOn(Last::WIPE) >= FIRST_KEY_WIPE; }

int rotationNow()
{
    constexpr int SPEED = 1, MAGNITUDE = 2;
    const int mode = CYMParameter(wipe(CWipe::RotationMode)).GetIntValue();
    // A mode other than 1 and 2 counts as an angle, so exactly one rotation bit is set whatever
    // the value.
    return mode == SPEED ? bySpeed : mode == MAGNITUDE ? byMagnitude : byAngle;
}

int layoutNow()
{
    const int group = openGroup(CYMenuEditWipe);
    // Groups 1 to 3 add no bit: while one of them is open, neither the pattern buttons nor the
    // events for user wipes apply.
    const int beside = group == USER_WIPES ? int{userWipes} : group <= PATTERN ? patternsNow() : 0;
    // The parts use separate bits: a key wipe that rotates by speed, with the user wipes open,
    // gives 2 | 8 | 0x20 = 0x2A.
    return (isKeyWipe() ? keyWipe : mainWipe) | rotationNow() | beside;
}

constexpr Behaviour beginsWithOwnPattern{.press = [](const Control&) { showOwnPattern(); }};
constexpr Behaviour beginsWithOwnSlot{.press = [](const Control&) { selectOwnSlot(); }};

// clang-format off
constexpr CYMPopupElement s_popupWipeDel[]{
    {"Main\nWipe1", "Wipe1", 0, 16}, {"Main\nWipe2", "Wipe2", 0, 17},
    {"Key 1", "Key 1", 1, 24}, {"Key 2", "Key 2", 1, 25}, {"Key 3", "Key 3", 1, 26}, {"Key 4", "Key 4", 1, 27}, {},
};

}  // namespace

std::string nameOfWipe()
{
    // Within this function the variable hides the function wipe() that makes parameters.
    const int wipe = workedOn(Last::WIPE);
    // People count from 1 within each kind: FIRST_KEY_WIPE + 1 becomes 1 + 1, "Key Wipe 2".
    return nameOfME() + (isKeyWipe() ? " Key Wipe " + std::to_string(wipe - FIRST_KEY_WIPE + 1) : " Wipe " + std::to_string(wipe - FIRST_WIPE + 1));
}

// Controls with the same position need bits that are never set together. The row at 400 holds
// buttons for patterns and events for user wipes, of which layoutNow picks one set at most: page 2
// of the patterns is 0x40 << 2 = 0x100, which lies within anyPatterns, 0x3C0, and apart from
// userWipes, 0x20.
const Page CYMenuEditWipe{
    .id = MID_WIPES,
    .titleNow = nameOfWipe,
    .layout = layoutNow,
    .opened = [] { showOwnPattern(); selectOwnSlot(); },
    .receive = {{wipe(CWipe::PatternNoUser), selectOwnSlot}},
    .controls = {
        {frame({10, 8, 110, 100}, "Delegation").when(isOwnPage), {
            popup({10, 4}, "Wipe Generator Select").of(s_popupWipeDel).as(worksOn<Last::WIPE>),
        }},
        event({20, 30}, "Return", {}).when(isSubpage).as(returns),
        subpage({140, 33, 70}, wipe(CWipe::PatternNo), PATTERN).opens(CYMSubmenuWipePattern).as(beginsWithOwnPattern),
        {frame({10, 130, 290, 250}, ""), {
            {group({70, 43}, MULTI).opens(CYMSubmenuWipeMulti), {
                line({5, 46, 60}, "H Multi", wipe(CWipe::HMulti), wipe(CWipe::MultiOn)),
                line({5, 64, 60}, "V Multi", wipe(CWipe::VMulti), wipe(CWipe::MultiOn)),
                line({5, 82, 60}, "Pos", wipe(CWipe::PositionCouple)).on(mainWipe),
                line({5, 82, 60}, "Pos", wipe(CWipe::PositionOn)).on(keyWipe),
            }},
            event({180, 40}, "Reset\nModif.", wipe(CWipe::ResetModifiers)),
            {group({70, 125}, MIX).opens(CYMSubmenuWipeMix).on(mainWipe), {
                line({5, 128, 60}, "Mix", wipe(CWipe::CombineMode)),
                line({5, 146, 60}, "Ratio", wipe(CWipe::Combine)),
                line({5, 164, 60}, "Rotate", wipe(CWipe::RotationMode)),
                line({5, 182, 60}, "Split", wipe(CWipe::SplitOffset), wipe(CWipe::SplitOn)),
                line({5, 200, 60}, "Aspect", wipe(CWipe::Ratio), wipe(CWipe::AspectOn)),
            }},
            {group({70, 143}, MIX).opens(CYMSubmenuWipeMix).on(keyWipe), {
                line({5, 146, 60}, "Rotate", wipe(CWipe::RotationMode)),
                line({5, 164, 60}, "Split", wipe(CWipe::SplitOffset), wipe(CWipe::SplitOn)),
                line({5, 182, 60}, "Aspect", wipe(CWipe::Ratio), wipe(CWipe::AspectOn)),
            }},
            {group({200, 125}, MODULATION).opens(CYMSubmenuWipeMod), {
                line({135, 128, 60}, "Mod", wipe(CWipe::ModulationOn)),
                line({135, 146, 60}, "Lock", wipe(CWipe::ModulationLock)),
                line({135, 164, 60}, "Wave", wipe(CWipe::ModulationShape)),
                line({135, 182, 60}, "Amp", wipe(CWipe::ModulationAmplitude)),
                line({135, 200, 60}, "Freq", wipe(CWipe::ModulationFrequency)),
            }},
        }},
        subpage({10, 400}, "User\nWipes", USER_WIPES).opens(CYMSubmenuWipeUserWipes).as(beginsWithOwnSlot),

        choice({270, 400}, "Basic\n+ ...", 0).as(choosesPatterns).on(anyPatterns),
        choice({360, 400}, "Circle\nDiag", 1).as(choosesPatterns).on(anyPatterns),
        choice({450, 400}, "Stars\n+ ...", 2).as(choosesPatterns).on(anyPatterns),
        choice({540, 400}, "Matrix", 3).as(choosesPatterns).on(anyPatterns),

        event({270, 400}, "Recall", {}).as(recalls).on(userWipes),
        event({360, 400}, "Rename", {}).as(renames).on(userWipes),
        event({450, 400}, "Store", {}).as(stores).on(userWipes),
        event({540, 400}, "Delete", {}).as(deletes).on(userWipes),
    },
};
