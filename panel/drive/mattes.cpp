/*
 * Passes a change of the colour float on to followMatteType; kw 0 counts too, since any value may
 * be new.
 */
#include "com/devices/montage_processor.h"
#include "com/model/color_background.h"
#include "panel/areas/matte/matte.h"

void CColorBackground::drive(const CVideoObjectMsg& msg)
{
    if (msg.kw == 0 || msg.kw == ColGenFloat)
        followMatteType(address, msg.kw);
}

void CMpMontProc::drive(const CVideoObjectMsg& msg)
{
    if (msg.kw == 0 || msg.kw == ColGenFloat)
        followMatteType(address, msg.kw);
}
