// What concerns an effect as a whole: who takes part, who lies on top, and back to the defaults.
#include "com/core/shared_numbers.h"
#include "menu/pages/effects/channels.h"
#include "menu/pages/effects/effects.h"
#include "menu/pages/pages.h"
#include "menu/runtime/command.h"

#include <algorithm>
#include <set>

namespace {

// Holds four pages for settings that concern the keys of an effect together: taking part,
// defaults, priority and interpolation. The toggles and popups are bound straight to parameters,
// while resets and moves are worked out here and sent as commands or records. The priority page
// keeps no levels of its own: placesNow, keyAt and move read them anew through levelsNow, so the
// buttons follow what is stored. Only the chosen key, s_chosen, is remembered, by key and not by
// place, so it stays chosen when it moves.
constexpr Parm ofChannel(int number, u8 kw) { return {MOT_TECHAN, kw, static_cast<u8>(FIRST_CHANNEL + number)}; }

constexpr Behaviour ifInEffect{.show = [](Look& look, const Control& control) {
    // The toggles for global control have the indices from CHANNELS on, so index 5 asks about the
    // second channel. Using |= keeps a toggle disabled that was so already.
    look.disabled |= !isChannelInEffect(FIRST_CHANNEL + control.parm.index - CHANNELS);
}};

// --- defaults ---

enum Reset : int { GEOMETRY, EVERYTHING };
constexpr int ALL = 0;
// Packs both into the number of a button: the object in the low byte, what to reset above it.
// Everything for ALL is 0x100. An object must therefore fit in 8 bits.
constexpr int resetOf(int object, Reset what) { return object | what << 8; }

void reset(const Control& control)
{
    const u8 me = workedOn(Last::ME), what = static_cast<u8>(control.number >> 8);
    const int object = control.number & 0xFF;
    const auto send = [&](int instance) {
        CYMCommand(AC_EVENT, {me, static_cast<u8>(instance)}, CTECommonVidObj::SetToDefaults)
            .put(what)
            .Send(TO_MAINFRAME_AND_MACRO);
    };
    // A key takes part if it is enabled for its own channel or for global control, whose indices
    // lie CHANNELS further on.
    const auto takesPart = [](int number) {
        return CYMParameter(master(CTEMaster::Enable, static_cast<u16>(number))).GetBoolValue() ||
               CYMParameter(master(CTEMaster::Enable, static_cast<u16>(number + CHANNELS))).GetBoolValue();
    };
    // ALL sends to each channel and its global counterpart, eight commands in all. The Global
    // button sends a single one, to the first key that takes part: with Key 1 out and Key 2 in,
    // that is FIRST_GLOBAL + 1. If no key takes part, nothing is sent.
    for (int number = 0; number < CHANNELS; ++number) {
        if (object == ALL)
            send(FIRST_CHANNEL + number);
        if (object == ALL || (object == FIRST_GLOBAL && takesPart(number)))
            send(FIRST_GLOBAL + number);
        if (object == FIRST_GLOBAL && takesPart(number))
            return;  // the one that the pages show
    }
    // What is left is a single channel, to which the loop has sent nothing.
    if (object != ALL && object != FIRST_GLOBAL)
        send(object);
}
// The buttons act once and hold no state, so they are never shown as pressed.
constexpr Behaviour putsBack{.show = [](Look& look, const Control&) { look.pressed = false; }, .press = reset};

// --- priority: keyers on one level lie as far in front as they are in space ---

using Levels = std::array<int, CHANNELS>;
int s_chosen = 0;

Levels levelsNow()
{
    Levels levels;
    for (int i = 0; i < CHANNELS; ++i)
        levels[static_cast<std::size_t>(i)] =
            CYMParameter(ofChannel(i, CTECommonVidObj::ChannelPriority)).GetStoredValue();
    return levels;
}

// The keys of a level stand side by side. Each place has a bit and a number.
constexpr int placeOn(int level, int place) { return CHANNELS * level + place; }
// The first bit after the 16 places. The label about the Z location lies where the second key of
// the last level would be, so it must give way to that key.
enum { hasRoom = 1 << CHANNELS * CHANNELS };  // beside the first key of the last level
int placesNow()
{
    int bits = 0, taken[CHANNELS]{};
    // Keys on a level take its places in the order of their numbers. Levels 0, 1, 1, 3 give places
    // 0, 4, 5 and 12, and as the last level has one key, hasRoom is set too. A level out of range
    // shows no button.
    for (const int level : levelsNow())
        if (level >= 0 && level < CHANNELS)
            bits |= 1 << placeOn(level, taken[level]++);
    return taken[CHANNELS - 1] > 1 ? bits : bits | hasRoom;
}
int keyAt(int place)
{
    // The inverse of the places above. With levels 0, 1, 1, 3, place 5 is the second key on level
    // 1: before starts at 1, Key 2 counts it down to 0 and Key 3 is returned. It counts down only
    // on a matching level.
    int before = place % CHANNELS;
    for (int key = 0; const int level : levelsNow()) {
        if (level == place / CHANNELS && before-- == 0)
            return key;
        ++key;
    }
    return s_chosen;  // it has just left
}

// Two places for each level, so that there is room between any two of them.
enum Move : int { TOP, UP, DOWN, BOTTOM };
void move(const Control& control)
{
    const Levels before = levelsNow();
    Levels places = before;
    for (int& place : places)
        place *= 2;
    int& moved = places[static_cast<std::size_t>(s_chosen)];
    // Counted before the key moves, since moved refers into places.
    const bool isAlone = std::ranges::count(places, moved) == 1;
    // A key that shares its level steps by 1, to a level of its own in between; one that is alone
    // steps by 2 and joins the next level. Top and Bottom lie outside the doubled levels, which
    // run from 0 to 6.
    moved = control.number == TOP      ? -1
            : control.number == BOTTOM ? 2 * CHANNELS
                                       : moved + (isAlone ? 2 : 1) * (control.number == UP ? -1 : 1);
    // The set drops duplicates, so the position of a value in it is the new level, without gaps
    // from 0. For levels 0, 1, 1, 2, moving Key 2 up gives 0, 1, 2, 4 and so the levels 0, 1, 2,
    // 3.
    const std::set<int> inOrder(places.begin(), places.end());
    for (int i = 0; i < CHANNELS; ++i) {
        const auto place = inOrder.find(places[static_cast<std::size_t>(i)]);
        const int level = static_cast<int>(std::distance(inOrder.begin(), place));
        // Only keys whose level has changed are sent; Up for a key alone on the first level thus
        // sends nothing if there were no gaps.
        if (level != before[static_cast<std::size_t>(i)])
            CYMParameter(ofChannel(i, CTECommonVidObj::ChannelPriority))
                .SendRecord(AC_SET_ABSOLUTE, CTECommonVidObj::ChannelPriority, Stored<u16>(static_cast<u16>(level)));
    }
}
constexpr Behaviour moves{.show = [](Look& look, const Control&) { look.pressed = false; }, .press = move};
constexpr Behaviour choosesKey{
    .show =
        [](Look& look, const Control& control) {
            const int key = keyAt(control.number);
            look.text = "Key " + std::to_string(key + 1);
            look.pressed = key == s_chosen;
        },
    .press = [](const Control& control) { s_chosen = keyAt(control.number); },
};
constexpr Control key(int level, int place)
{
    // One column for each place and one row for each level, so (2, 1) lies at 220, 170.
    const s16 x = static_cast<s16>(120 + 100 * place), y = static_cast<s16>(10 + 80 * level);
    return choice({x, y}, "", placeOn(level, place)).on(1 << placeOn(level, place)).as(choosesKey);
}

}  // namespace

// clang-format off
const Page CYMenuEditTESetup{
    .id = MID_DPM_SETUP,
    .base = &CYMenuEditTETabs,
    .title = "Misc - Setup",
    .controls = {
        {frame({60, 60, 410, 200}, "DPM channels included in this effect"), {
            toggle({10, 0}, "Key 1", master(CTEMaster::Enable, 0)),
            toggle({110, 0}, "Key 2", master(CTEMaster::Enable, 1)),
            toggle({210, 0}, "Key 3", master(CTEMaster::Enable, 2)),
            toggle({310, 0}, "Key 4", master(CTEMaster::Enable, 3)),
            label({10, 80, 390}, "Allow global control for these DPM channels"),
            toggle({10, 100}, "Key 1", master(CTEMaster::Enable, 4)).as(ifInEffect),
            toggle({110, 100}, "Key 2", master(CTEMaster::Enable, 5)).as(ifInEffect),
            toggle({210, 100}, "Key 3", master(CTEMaster::Enable, 6)).as(ifInEffect),
            toggle({310, 100}, "Key 4", master(CTEMaster::Enable, 7)).as(ifInEffect),
        }},
        toggle({490, 80}, "Auto\nRun", master(CTEMaster::AutoRun)),
    },
};

#define RESETS(object)                                                           \
    choice({5, 10}, "Geom.\nParms", resetOf(object, GEOMETRY)).as(putsBack),       \
    choice({5, 90}, "All\nParms", resetOf(object, EVERYTHING)).as(putsBack)
const Page CYMenuEditTEReset{
    .id = MID_DPM_SET_TO_DEFAULTS,
    .base = &CYMenuEditTETabs,
    .title = "Misc - Set to Defaults",
    .controls = {
        {frame({5, 60, 100, 190}, "Key 1"), {RESETS(FIRST_CHANNEL)}},
        {frame({110, 60, 100, 190}, "Key 2"), {RESETS(FIRST_CHANNEL + 1)}},
        {frame({215, 60, 100, 190}, "Key 3"), {RESETS(FIRST_CHANNEL + 2)}},
        {frame({320, 60, 100, 190}, "Key 4"), {RESETS(FIRST_CHANNEL + 3)}},
        {frame({425, 60, 100, 190}, "Global"), {RESETS(FIRST_GLOBAL)}},
        {frame({535, 60, 100, 190}, "All"), {RESETS(ALL)}},
    },
};
#undef RESETS

// There is a button for each of the 16 places a key could have, and placesNow lets just the
// occupied ones appear.
const Page CYMenuEditTEPriority{
    .id = MID_DPM_PRIORITY,
    .base = &CYMenuEditTETabs,
    .title = "Misc - Priority",
    .layout = placesNow,
    .controls = {
        {frame({60, 50, 520, 330}, ""), {
            choice({10, 10}, "Top", TOP).as(moves),
            choice({10, 90}, "Move\nUp", UP).as(moves),
            choice({10, 170}, "Move\nDown", DOWN).as(moves),
            choice({10, 250}, "Bottom", BOTTOM).as(moves),
            key(0, 0), key(0, 1), key(0, 2), key(0, 3), key(1, 0), key(1, 1), key(1, 2), key(1, 3),
            key(2, 0), key(2, 1), key(2, 2), key(2, 3),
            key(3, 0), key(3, 1), key(3, 2), key(3, 3),
            label({220, 265, 290, 40}, "The priority of keyers on the same level\nis determined by their Z location")
                .on(hasRoom),
        }},
    },
};

const Page CYMenuEditTEIntpol{
    .id = MID_DPM_INTERPOLATION,
    .base = &CYMenuEditTETabs,
    .title = "Misc - Intpol Mode",
    .controls = {
        {frame({85, 60, 110, 100}, "Key 1"), {popup({10, 4}, "Key 1", ofChannel(0, CTECommonVidObj::InterpolationMode))}},
        {frame({205, 60, 110, 100}, "Key 2"), {popup({10, 4}, "Key 2", ofChannel(1, CTECommonVidObj::InterpolationMode))}},
        {frame({325, 60, 110, 100}, "Key 3"), {popup({10, 4}, "Key 3", ofChannel(2, CTECommonVidObj::InterpolationMode))}},
        {frame({445, 60, 110, 100}, "Key 4"), {popup({10, 4}, "Key 4", ofChannel(3, CTECommonVidObj::InterpolationMode))}},
    },
};
