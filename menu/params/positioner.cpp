#include "menu/params/worked_on.h"
#include "panel/areas/positioner/positioner.h"

void movePositionerTo(u8 channel)
{
    constexpr Range KEYERS{0xA1, 0xA4}, GLOBAL{0xB1, 0xB4};
    const CTrackballGroup* const positioner = CTrackballGroup::GetInstance();
    const u8 me = workedOn(Last::ME);
    TDelegation moved = positioner ? positioner->GetCdCoFromDelegation(positioner->GetDelegation(), me) : TDelegation{};
    if (moved.cd > CD_ME3 || (!KEYERS.has(moved.co) && !GLOBAL.has(moved.co)))
        return;
    moved.cd = me;
    moved.co = channel;
    delegatePositioner(moved);
}
