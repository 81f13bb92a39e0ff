#include "com/model/transition.h"
#include "menu/controls/behaviours.h"
#include "menu/pages/keyers/keyers.h"
#include "menu/pages/pages.h"

namespace {

// --- the order of the keys, now and after the next transition ---

enum Column : int { CURRENT = 0x100, NEXT = 0x200 };
enum Move : int { TOP, UP, DOWN, BOTTOM };
constexpr int HIGHEST = 3;  // position of the key above all others

int selected = NEXT | HIGHEST;  // column and position

constexpr Parm positionOf(int column, int keyer)
{
    const CTransi::Kw order = column & CURRENT ? CTransi::KeyPriority : CTransi::KeyPreviewPriority;
    return {.type = MOT_TRANSI, .kw = order, .index = static_cast<u8>(keyer)};
}

// The key that stands there, from 0.
int keyerAt(int place)
{
    for (int keyer = 0; keyer < 4; ++keyer)
        if (CYMParameter(positionOf(place, keyer)).GetIntValue() == (place & 0xFF))
            return keyer;
    return 0;
}

constexpr Behaviour place{
    .show =
        [](Look& button, const Control& control) {
            button.text = "Key " + std::to_string(keyerAt(control.number) + 1);
            button.pressed = control.number == selected;
        },
    .press = [](const Control& control) { selected = control.number; },
};
constexpr Behaviour movesSelected{.press = [](const Control& control) {
    const int now = selected & 0xFF, column = selected & ~0xFF;
    const int positions[]{HIGHEST, now + 1, now - 1, 0};
    const int position = positions[control.number];
    if (position < 0 || position > HIGHEST)
        return;
    CYMParameter(positionOf(column, keyerAt(selected))).SetIntValue(position);
    selected = column | position;
}};

}  // namespace

// clang-format off
const Page CYMenuEditKeyPriority{
    .id = MID_KEY_PRIORITY_MISC,
    .base = &CYMenuEditKeyTabs,
    .title = "Priority / Misc",
    .opened = [] { selected = NEXT | HIGHEST; },
    .controls = {
        {frame({10, 45, 100, 345}, "Delegation"), {
            popup({5, 3}, "Delegation").of(s_popupKeyDel).as(worksOnKeyer),
            label({5, 75, 90}, "Key Preview"),
            choice({5, 98}, "off", 0, key(CKey::KeyPreview)),
            choice({5, 173}, "Fill on\nBgnd", 1, key(CKey::KeyPreview)),
            choice({5, 248}, "Show\nKey", 2, key(CKey::KeyPreview)),
        }},
        {frame({120, 45, 200, 345}, ""), {
            label({5, 3, 190}, "DPM Channels"),
            label({5, 23, 90}, "DPM On"),
            toggle({5, 45}, "Key 1", {MOT_KEY, CKey::DpmOn, 32}).as(notOnMEh),
            toggle({5, 120}, "Key 2", {MOT_KEY, CKey::DpmOn, 33}).as(notOnMEh),
            toggle({5, 195}, "Key 3", {MOT_KEY, CKey::DpmOn, 34}).as(notOnMEh),
            toggle({5, 270}, "Key 4", {MOT_KEY, CKey::DpmOn, 35}).as(notOnMEh),
            label({105, 23, 90}, "Use Src"),
            toggle({105, 45}, "Key 1", {MOT_KEY, CKey::UseDpmSource, 32}).as(notOnMEh),
            toggle({105, 120}, "Key 2", {MOT_KEY, CKey::UseDpmSource, 33}).as(notOnMEh),
            toggle({105, 195}, "Key 3", {MOT_KEY, CKey::UseDpmSource, 34}).as(notOnMEh),
            toggle({105, 270}, "Key 4", {MOT_KEY, CKey::UseDpmSource, 35}).as(notOnMEh),
        }},
        {frame({330, 45, 300, 345}, ""), {
            label({105, 3, 190}, "Key Priorities"),
            choice({5, 45}, "Top", TOP).as(movesSelected),
            choice({5, 120}, "Move\nUp", UP).as(movesSelected),
            choice({5, 195}, "Move\nDown", DOWN).as(movesSelected),
            choice({5, 270}, "Bottom", BOTTOM).as(movesSelected),
            label({105, 23, 90}, "Current"),
            choice({105, 45}, "", CURRENT | 3).as(place),
            choice({105, 120}, "", CURRENT | 2).as(place),
            choice({105, 195}, "", CURRENT | 1).as(place),
            choice({105, 270}, "", CURRENT).as(place),
            label({205, 23, 90}, "Next"),
            choice({205, 45}, "", NEXT | 3).as(place),
            choice({205, 120}, "", NEXT | 2).as(place),
            choice({205, 195}, "", NEXT | 1).as(place),
            choice({205, 270}, "", NEXT).as(place),
        }},
    },
};
