/*
 * Describes the page on which the operator gives a transition its pattern source, direction,
 * border and softness. The layout is worked out from the pattern source, so a choice in the first
 * frame decides whether the frame with the tab to the wipe is shown. On the MEh the main page
 * takes the place of this one.
 */
#include "menu/controls/behaviours.h"
#include "menu/pages/me/me.h"
#include "menu/pages/pages.h"

namespace {

using enum CTransi::Kw;

// Bits and not plain numbers, since .on() takes a mask of layouts: the frame marked wipe is absent
// in layout 1.
enum Source { utilityBus = 1, wipe = 2 };
// What wipeOf() finds no wipe for counts as a utility bus.
int sourceNow() { return wipeOf(CYMParameter(transition(ColorPatternSource)).GetIntValue()) ? wipe : utilityBus; }

}  // namespace

// clang-format off
const Page CYMenuMEWipeTrans{
    .id = MID_ME_WIPE_TRANS,
    .base = &CYMenuMEBase,
    .title = "Wipe Trans",
    .layout = sourceNow,
    .instead = [] { return isOnMEh() ? int{MID_ME_MAIN} : 0; },
    .controls = {
        {frame({10, 10, 110, 354}, "Pattern Source"), {
            choice({10, 10}, "Main\nWipe 1", 16, transition(ColorPatternSource)),
            choice({10, 90}, "Main\nWipe 2", 17, transition(ColorPatternSource)),
            choice({10, 170}, "Utility\nBus 1", 5, transition(ColorPatternSource)),
            choice({10, 250}, "Utility\nBus 2", 6, transition(ColorPatternSource)),
        }},
        {frame({130, 10, 90, 114}, "Patt. Sel/Adj").on(wipe), {
            tab({10, 10, 70}, "", WIPE_PAGE, transition(ColorPatternSource)).as(opensWipe),
        }},
        {frame({320, 82, 110, 274}, "Patt. Direction"), {
            choice({10, 10}, "Normal", 0, transition(ColorDirection)),
            choice({10, 90}, "Reverse", 1, transition(ColorDirection)),
            toggle({10, 170}, "Flip flop", transition(ColorFlipFlop)),
        }},
        {frame({440, 82, 198, 76}, ""), {
            toggle({10, 3}, "Border", transition(ColorBorderOn)),
            digipot(0, "Width", transition(ColorBorderWidth)),
        }},
        {frame({440, 242, 198, 156}, ""), {
            toggle({10, 43}, "Softness", transition(ColorBorderSoftnessOn)),
            digipot(2, "Softness", transition(ColorPatternSoftness)),
            digipot(3, "Symm.", transition(ColorSymmetrie)),
        }},
    },
};
