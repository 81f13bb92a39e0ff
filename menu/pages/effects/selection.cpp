// What of the effects is needed during a programme: which one is recalled, and how it runs.
#include "com/core/shared_numbers.h"
#include "menu/controls/chosen.h"
#include "menu/pages/effects/channels.h"
#include "menu/pages/effects/effects.h"
#include "menu/pages/pages.h"

namespace {

// Twenty buttons recall effects by number, five more choose which bank of twenty they stand for,
// and a row of tape buttons runs the effect. The two kinds of number button meet in bank:
// showsBank sets its first number, recalls adds a button's own place to it, and writing the sum to
// RecallRegister makes the recall. recalled() wraps that register anew at each call, so the bank,
// the looks and the press work on the same value.
CYMParameter recalled() { return CYMParameter(master(CTEMaster::RecallRegister)); }

// --- effects: the page has buttons for a bank of them ---

constexpr int BANK = 20;

// It turns to that of the recalled effect with each recall, also from another panel.
Chosen bank([] { return recalled().GetAddress().word() << 8 | static_cast<u8>(recalled().GetIntValue()); },
            [] { return recalled().GetIntValue() / BANK * BANK; });
int bankNow() { return bank.now(); }  // the number of its first effect

// control.number is the first effect of the button's bank (0, 20 ... 80), the same form in which
// bank keeps it, so the two compare directly.
constexpr Behaviour showsBank{
    .show = [](Look& button, const Control& control) { button.pressed = control.number == bankNow(); },
    .press = [](const Control& control) { bank.touch(control.number); },
};

constexpr Behaviour recalls{
    .show =
        [](Look& button, const Control& control) {
            // The button knows only its place in the bank: with bank 40, place 7 stands for effect
            // 47.
            const int number = bankNow() + control.number;
            const CYMParameter name(master(CTEMaster::EffectName, static_cast<u16>(number)));
            button.text = std::to_string(number) + ": " + name.GetTextValue();
            button.pressed = recalled().GetIntValue() == number;
            // Channels are listed only when the master's data is there and the effect isn't empty;
            // otherwise the button has just its number and name.
            if (const CTEMaster* const effects = masterNow(); effects && !effects->effect(number).isEmpty())
                button.below = "[" + TEChannelMaskToText(effects->effect(number).mEnables) + "]";
        },
    .press =
        [](const Control& control) {
            // The init part runs bankNow() before isMissed() is asked. When that says yes, the
            // register stays as it is and nothing is recalled.
            if (const int first = bankNow(); !bank.isMissed())
                recalled().SetIntValue(first + control.number);
        },
};
constexpr Control effect(int place)
{
    constexpr int ROW = 5;
    // Place 7 falls in column 2 of row 1, so x = 10 + 95 * 2 = 200 and y = 5 + 75 * 1 = 80.
    const s16 x = static_cast<s16>(10 + 95 * (place % ROW)), y = static_cast<s16>(5 + 75 * (place / ROW));
    return choice({x, y}, "", place, master(CTEMaster::RecallRegister)).small().as(recalls);
}

// It takes all others along.
constexpr Behaviour runsFirst = runs<firstChannelInEffect>;

}  // namespace

// clang-format off
const Page CYMenuDPM{
    .id = MID_DPM_TRANSFORM,
    .titleNow = [] { return std::string(nameOfME()) + " DPM"; },
    .about = recalledEffect,
    .controls = {
        choice({5, 10}, "0 - 19", 0).as(showsBank),
        choice({5, 80}, "20 - 39", 20).as(showsBank),
        choice({5, 150}, "40 - 59", 40).as(showsBank),
        choice({5, 220}, "60 - 79", 60).as(showsBank),
        choice({5, 290}, "80 - 99", 80).as(showsBank),
        {frame({130, 50, 490, 335}, "Effect"), {
            effect(0), effect(1), effect(2), effect(3), effect(4), effect(5), effect(6), effect(7), effect(8), effect(9),
            effect(10), effect(11), effect(12), effect(13), effect(14), effect(15), effect(16), effect(17), effect(18), effect(19),
        }},
        {frame({5, 370, 90, 100}, "Holdmark"), {
            popup({10, 4, 70}, "Holdmark Mode", master(CTEMaster::HoldmarkMode)),
        }},
        toggle({100, 395, 70}, "Auto\nRun", master(CTEMaster::AutoRun)),
        {frame({175, 390, 460, 80}, ""), {
            choice({5, 5}, "Begin", CTEMaster::REWIND, master(CTEMaster::TapeMotion)).as(runsFirst),
            choice({95, 5}, "Rev\nPlay", CTEMaster::REVERSE_PLAY, master(CTEMaster::TapeMotion)).as(runsFirst),
            choice({185, 5}, "Pause", CTEMaster::PAUSE, master(CTEMaster::TapeMotion)).as(runsFirst),
            choice({275, 5}, "Play", CTEMaster::PLAY, master(CTEMaster::TapeMotion)).as(runsFirst),
            choice({365, 5}, "End", CTEMaster::FAST_FORWARD, master(CTEMaster::TapeMotion)).as(runsFirst),
        }},
    },
};
