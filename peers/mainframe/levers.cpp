#include "peers/mainframe/levers.h"

#include <map>
#include <utility>

namespace peer {

// The quickest hand needs a tenth of a second from end to end, and panels look every 10 ms.
constexpr int CLOSE = Lever::END / 6;

// From either end there is a place at which it would have led the picture to where that is. It comes from the end whose
// place is nearer, and leads from there when it is a little further; otherwise it gets there first.
void Lever::find(int newPosition, int progress)
{
    position = newPosition;
    beginning = std::abs(newPosition - progress) <= std::abs(newPosition - (END - progress)) ? 0 : END;
    if (progress <= way() && way() <= progress + CLOSE)
        position = goesUp() ? progress : END - progress;
}

Lever::Way Lever::move(int newPosition, int progress)
{
    if (!std::exchange(isKnown, true) || std::abs(newPosition - position) > CLOSE)
        find(newPosition, progress);
    const int from = way();
    position = newPosition;
    return {from, way()};
}

void Lever::beginHere()
{
    if (isAtEnd())
        beginning = position > END / 2 ? END : 0;
}

struct Levers {
    std::map<TCmdDestObj, Lever> of;
};

Lever& leverOf(Mainframe& mainframe, u32 panel, TCmdDestObj object) { return mainframe.own<Levers>(panel).of[object]; }

}  // namespace peer
