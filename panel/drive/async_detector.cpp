#include "com/model/async_detector.h"

#include "panel/areas/on_air.h"
#include "panel/state/panel_state.h"

// The on-air lamps tell which sources are asynchronous, if the operator wants to know.
void CAsyncDetector::drive(const CVideoObjectMsg&)
{
    const bool isShown = panelState().personal->asyncEnabled != 0;
    for (int me = 0; me <= CD_HALF_ME; ++me)
        for (int source = 1; source < ON_AIR_SOURCES; ++source)
            onAirSource(me, source).isAsync = isShown && isFaulty(me, source);
}
