// What another mixer reports as on air lights red, green or yellow tally here.
#include "com/tally/tally.h"
#include "menu/controls/behaviours.h"
#include "menu/pages/config/config.h"
#include "menu/pages/home/identifiers.h"
#include "menu/pages/pages.h"
#include "menu/params/tally.h"

namespace {

constexpr int WORD = 32, WORDS = 2;  // of each colour; the first bit is the highest one

constexpr Lines LINES{
    .count =
        [] {
            int count = 0;
            Choices bits = GetTallyInBits(false, false);
            for (const CYMPopupElement* bit = bits.Elements(); bit->text; ++bit)
                ++count;
            return count;
        },
    .at = [](int row) { return Line{.value = GetTallyInBits(false, false).Elements()[row].value}; },
};
constexpr Behaviour name{.show = [](Look& cell, const Control& control) {
    Choices bits = GetTallyInBits(false, false);
    for (const CYMPopupElement* bit = bits.Elements(); bit->text; ++bit)
        if (bit->value == control.line)
            cell.text = bit->text;
}};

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
            const auto colour = static_cast<u8>(control.parm.index / WORDS);
            const std::array<u8, 3> change{colour, static_cast<u8>(control.line), !isActive(control)};
            CYMParameter(control.parm).Send(AC_SET_ABSOLUTE, CTally::TallyInIndex, change);
        },
};

constexpr CYMPopupElement s_popupTallyDel[]{
    {"Tally\nOverall", "Tally\nOverall", 0, 0}, {"Tally 1", "Tally 1", 1, 1}, {"Tally 2", "Tally 2", 1, 2},
    {"Tally 3", "Tally 3", 1, 3}, {"Tally 4", "Tally 4", 1, 4}, {},
};
constexpr Parm bitsOf(CTally::Colour colour)
{
    return {MOT_TALLY, CTally::TallyInIndex, Parm::theLast, static_cast<u16>(WORDS * colour)};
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
            {table({10, 33, 480, 306}, LINES), {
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
