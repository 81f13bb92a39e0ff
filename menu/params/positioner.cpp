/*
 * Tells which object the positioner moves now, and switches it to another channel on the M/E
 * worked on last; a missing positioner group counts as an empty delegation.
 */
#include "panel/areas/positioner/positioner.h"
#include "menu/params/worked_on.h"

static TDelegation movedNow()
{
    const CTrackballGroup* const positioner = CTrackballGroup::GetInstance();
    return positioner ? positioner->GetCdCoFromDelegation(positioner->GetDelegation(), 0) : TDelegation{};
}

bool isPositionerAt(const TDelegation& object) { return object.IsValid() && movedNow() == object; }

void movePositionerTo(u8 channel)
{
    constexpr Range KEYERS{0xA1, 0xA4}, GLOBAL{0xB1, 0xB4};
    const u8 me = workedOn(Last::ME);
    TDelegation moved = movedNow();
    // Instance 0xA5, say, lies in neither range, so nothing moves.
    if (moved.cd > CD_ME3 || (!KEYERS.has(moved.co) && !GLOBAL.has(moved.co)))
        return;
    moved.cd = me;
    moved.co = channel;
    delegatePositioner(moved);
}
