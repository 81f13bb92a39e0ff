// What the keys of a keypad do while something is entered, as a table. An entry is always in one state: the first row that
// fits the state and the layout of the keypad counts, and a key without one does nothing.

#pragma once

#include "com/system/system.h"

#include <algorithm>

inline bool isAmericanizedMemory() { return CSystem::GetInstance()->IsAmericanizedTMem(); }
enum class Layout : u8 { both, standard, americanized };

template <class Entry>
struct KeypadStep {
    typename Entry::Key key;
    u32 states;  // a bit for each
    Layout layout;
    typename Entry::State next;               // STATES: it stays as it is
    void (Entry::*act)(int digit) = nullptr;  // in the next state, from where it may lead on
    bool (Entry::*when)() const = nullptr;
};

constexpr u32 in(auto... states) { return ((1u << states) | ...); }

template <class Entry, std::size_t count>
const KeypadStep<Entry>* stepFor(const KeypadStep<Entry> (&steps)[count], const Entry& entry, typename Entry::Key key,
                                 typename Entry::State state)
{
    const Layout layout = isAmericanizedMemory() ? Layout::americanized : Layout::standard;
    const auto found = std::ranges::find_if(steps, [&](const KeypadStep<Entry>& step) {
        return step.key == key && (step.states >> state & 1) != 0 &&
               (step.layout == Layout::both || step.layout == layout) && (step.when == nullptr || (entry.*step.when)());
    });
    return found != std::end(steps) ? found : nullptr;
}
