// Two tables beside each other: the inputs, and keys that select one each. What both pages of this kind have in common.
#pragma once

#include "menu/controls/behaviours.h"

#include <algorithm>

struct SourceKeys {
    static constexpr u8 NO_INPUT = 0xFF;

    int (*count)();              // keys count from 1
    int (*inALevel)();           // another page of sources begins behind these
    int (*lastBehind)(int key);  // of the keys that make room for it, or close up to it
    u8 (*inputOf)(int key);
    void (*assign)(int key, u8 input);
    bool (*isFixed)(int key) = [](int) { return false; };  // it selects no input
    bool (*isMixed)(int key) = [](int) { return false; };  // not the same one everywhere
};

// What the operator has selected in the tables.
extern int selectedInput, selectedKey;
void selectFirstSource();
void selectNextInput();
void insertSource(const SourceKeys& keys);
void deleteSource(const SourceKeys& keys);

std::string twoDigits(int number);
std::string levelName(int level);  // "", "2nd", "3rd"

extern const Behaviour choosesSourceInput, choosesSourceKey, sourceKeyNumber;

// Keys that aren't divided are all on the first one.
inline int levelOf(const SourceKeys& keys, int key)
{
    const int inALevel = keys.inALevel();
    return inALevel > 0 ? (key - 1) / inALevel : 0;
}
inline void selectNextKey(const SourceKeys& keys) { selectedKey = std::min(selectedKey + 1, keys.count()); }

template <const SourceKeys& keys>
inline constexpr Lines SOURCE_KEYS{
    .count = keys.count,
    .at = [](int row) { return Line{.value = row + 1, .isLit = keys.isMixed(row + 1)}; },
};
template <const SourceKeys& keys>
inline constexpr Behaviour sourceKeyLevel{
    .show = [](Look& cell, const Control& control) { cell.text = levelName(levelOf(keys, control.line)); },
};
template <const SourceKeys& keys>
inline constexpr Behaviour sourceKeyOnLevel{.show = [](Look& cell, const Control& control) {
    const int level = levelOf(keys, control.line);
    cell.text = level == 0 ? "" : twoDigits(control.line - level * keys.inALevel());
}};
template <const SourceKeys& keys>
inline constexpr Behaviour sourceNumber{
    .show = [](Look& cell, const Control& control) { cell.text = GetFixedVidInpName(keys.inputOf(control.line)); },
};
template <const SourceKeys& keys>
inline constexpr Behaviour sourceName{.show = [](Look& cell, const Control& control) {
    const u8 input = keys.inputOf(control.line);
    cell.text = input == SourceKeys::NO_INPUT ? "none" : GetVideoInputName(input);
}};

template <const SourceKeys& keys>
void notOnFixed(Look& button, const Control&)
{
    button.disabled |= selectedKey > keys.count() || keys.isFixed(selectedKey);
}
template <const SourceKeys& keys>
inline constexpr Behaviour insertsSource{.show = notOnFixed<keys>, .press = [](const Control&) { insertSource(keys); }};
template <const SourceKeys& keys>
inline constexpr Behaviour deletesSource{.show = notOnFixed<keys>, .press = [](const Control&) { deleteSource(keys); }};
template <const SourceKeys& keys>
inline constexpr Behaviour assignsNoSource{.show = notOnFixed<keys>, .press = [](const Control&) {
                                               keys.assign(selectedKey, SourceKeys::NO_INPUT);
                                               selectNextKey(keys);
                                           }};
template <const SourceKeys& keys>
inline constexpr Behaviour assignsSource{.show = notOnFixed<keys>, .press = [](const Control&) {
                                             keys.assign(selectedKey, static_cast<u8>(selectedInput));
                                             selectNextInput();
                                             selectNextKey(keys);
                                         }};
