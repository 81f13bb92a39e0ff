// What another mixer reports as on air lights red, green or yellow tally here.
#include "com/core/shared_numbers.h"
#include "com/tally/tally.h"
#include "menu/controls/behaviours.h"
#include "menu/pages/config/config.h"
#include "menu/pages/pages.h"
#include "menu/params/choices.h"
#include "menu/params/tally.h"

namespace {

constexpr int WORD = 32, WORDS = 2;  // of each colour; the first bit is the highest one

// Filled by lines() and read by the name cells, so the lines have to be built before names can be
// shown.
Choices outputs;  // of the other mixer, as the table shows them

std::vector<Line> lines()
{
    outputs = GetTallyInBits(false, false);
    std::vector<Line> all;
    for (const auto& output : outputs)
        all.push_back({.value = output.value});
    return all;
}
constexpr Behaviour name{.show = [](Look& cell, const Control& control) { cell.text = outputs.TextOf(control.line); }};

bool isActive(const Control& cell)
{
    Parm word = cell.parm;
    word.index = static_cast<u16>(word.index + cell.line / WORD);
    return static_cast<unsigned>(CYMParameter(word).GetIntValue()) >> (WORD - 1 - cell.line % WORD) & 1;
}
constexpr Behaviour activates{
    .show = [](Look& cell, const Control& control) { cell.text = isActive(control) ? "active" : "-"; },
    .press =
        [](const Control& control) {
            // Each colour takes two words, so index 4 divided by two is colour 2 again, the
            // reverse of bitsOf().
            const auto colour = static_cast<u8>(control.parm.index / WORDS);
            // Colour, output and wanted state travel as three bytes; the state is the opposite of
            // the one that the table shows now.
            const std::array<u8, 3> change{colour, static_cast<u8>(control.line), !isActive(control)};
            CYMParameter(control.parm).Send(AC_SET_ABSOLUTE, CTally::TallyInIndex, change);
        },
};

constexpr Parm bitsOf(CTally::Colour colour)
{
    return {.type = MOT_TALLY, .kw = CTally::TallyInIndex, .index = static_cast<u16>(WORDS * colour)};
}

}  // namespace

// clang-format off
const Page CYMenuConfigTally{
    .id = MID_CONFIG_TALLY_IN,
    .base = &CYMenuConfigBase,
    .title = "Tally In",
    .controls = {
        {frame({10, 8, 110, 100}, "Delegation"), {popup({10, 4}, "Delegation").of(s_popupTallyDel).as(worksOn<Last::TALLY>)}},
        {frame({130, 42, 500, 355}, ""), {
            {table({10, 33, 480, 306}, listed<lines>), {
                label({0, 0, 160}, "").as(name),
                toggle({160, 0, 80}, "", bitsOf(CTally::RED)).as(activates),
                toggle({240, 0, 80}, "", bitsOf(CTally::GREEN)).as(activates),
                toggle({320, 0, 80}, "", bitsOf(CTally::YELLOW)).as(activates),
            }},
            label({12, 10, 160}, "Activate via Tally In").left(),
            label({172, 10, 80}, "Red").left(),
            label({252, 10, 80}, "Green").left(),
            label({332, 10, 80}, "Yellow").left(),
        }},
        modify({20, 120}, "Modify\nRed", 1),
        modify({20, 200}, "Modify\nGreen", 2),
        modify({20, 280}, "Modify\nYellow", 3),
    },
};
