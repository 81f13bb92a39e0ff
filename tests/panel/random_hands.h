// Somebody who touches whatever he finds on a panel, in any order, while the switcher tells this and that by itself.
//
//     AUX=64 ./test -R "HeldKeys/2|RandomOperator"          with another aux panel: 0, 64 or 256

#pragma once

#include "tests/panel/story.h"
#include "tests/setting.h"

#include <random>

// Leaves out what doesn't matter for the last of these steps: whatever is still so without it.
template <class Steps, class Question>
void shorten(Steps& steps, Question isStill)
{
    for (std::size_t length = steps.size() / 2; length > 0; length /= 2)
        for (std::size_t at = 0; at + length < steps.size();) {
            Steps fewer = steps;
            const auto from = fewer.begin() + static_cast<std::ptrdiff_t>(at);
            fewer.erase(from, from + static_cast<std::ptrdiff_t>(length));
            if (isStill(fewer))
                steps = fewer;
            else
                at += length;
        }
}

class RandomHands : public PanelStory {
protected:
    RandomHands(int newModel, unsigned seed, int auxPanel = EXTENDED_AUX)
        : PanelStory(newModel, JOYSTICK | setting("AUX", auxPanel)), chance(seed)
    {
    }

    void lookAround();  // what this panel has
    void touch();
    void report(peer::Mainframe& mainframe);

    // Nothing moves by itself any more. So the panel's model is that of the mainframe, and the panel shows it.
    void calm(peer::Mainframe& mainframe);
    static std::string differences(peer::Mainframe& mainframe);
    std::string shown(bool (*counts)(Address lamp) = [](Address) { return true; }) const;
    void expectTrue(peer::Mainframe& mainframe);

    template <class List>
    const auto& any(const List& list)
    {
        return list[chance() % std::size(list)];
    }
    bool oneOf(unsigned many) { return chance() % many == 0; }

    std::mt19937 chance;
    std::vector<Address> held;
    std::vector<Address> keys, digipots, faders, lamps, displays;  // that this panel has
};
