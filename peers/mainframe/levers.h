// The levers of panels. A panel tells where a lever stands only when it moves: what a lever did on another M/E, or
// while the panel was locked or off, nobody has heard. But a hand leads it through all places. So one that is heard far
// from where it was has been moved meanwhile, and leads nothing until it passes where the picture is.
//
//     Lever& lever = leverOf(mainframe, msg.sender, msg.destination);
//     const Lever::Way way = lever.move(position, progress);  // how far what it leads has come
//     if (way.passes(progress))
//         progress = way.to;                                  // it follows, and never jumps
//     if (lever.way() != progress)
//         lever.beginHere();                                  // it leads nothing: from an end it begins anew

#pragma once

#include "peers/mainframe/mainframe.h"

#include <algorithm>
#include <cstdlib>

namespace peer {

class Lever {
public:
    static constexpr int END = 0x7FFF;     // the upper one; the lower one is 0
    static constexpr int HAIR = END / 64;  // a hand seldom leaves a lever quite at its end

    // Before and after a movement: how far it has come from the end at which it began.
    struct Way {
        int from, to;
        bool passes(int progress) const
        {
            return std::min(from, to) - HAIR <= progress && progress <= std::max(from, to);
        }
    };
    Way move(int newPosition, int progress);
    void beginHere();  // if it stands at an end

    // From the nearer place at which a lever would have led the picture to where that is: there is one for either end.
    static int distance(int position, int progress)
    {
        return std::min(std::abs(position - progress), std::abs(END - position - progress));
    }

    bool isAtEnd() const { return isKnown && (position <= HAIR || position >= END - HAIR); }
    bool goesUp() const { return beginning == 0; }
    int way() const { return std::abs(position - beginning); }

private:
    void find(int newPosition, int progress);

    bool isKnown = false;
    int position = 0, beginning = 0;
};

// That of a panel, for an object that levers lead.
Lever& leverOf(Mainframe& mainframe, u32 panel, TCmdDestObj object);

}  // namespace peer
