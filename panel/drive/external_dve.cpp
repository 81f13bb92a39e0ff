#include "com/devices/external_dve.h"

#include "panel/areas/wipe/wipe_section.h"

// The tricks of the wipe section turn to the effect that is chosen.
void CExtDve::drive(const CVideoObjectMsg& msg)
{
    if (msg.kw == EffectNo)
        followPattern(address);
}
