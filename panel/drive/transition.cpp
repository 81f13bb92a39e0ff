#include "com/model/transition.h"

#include "com/core/event_manager.h"
#include "com/model/mainframe.h"
#include "panel/areas/on_air.h"

// The on-air lamps tell which components are visible, keyers on their fill and key lamps alike. The sections that show
// other keys in layered mode hear of a change.
void CTransi::drive(const CVideoObjectMsg& msg)
{
    constexpr int LAST_KNOWN = 13;
    const bool tellsVisible = mainframeKind() != OTHER_MF;  // as a Norvex mainframe does itself
    for (int component = VC_BGND; component < VID_COMP_COUNT; ++component) {
        const bool isOn = tellsVisible && component <= LAST_KNOWN ? (lever.visibleComponents >> component & 1) != 0
                                                                  : isVisible(component);
        onAirSource(address.cd, component).hasVideo = isOn;
        if (const int key = keySignal(component); key != 0)
            onAirSource(address.cd, key).hasVideo = isOn;
    }
    isLeverKnown |= msg.kw == Fader;
    if (msg.kw == 0 || msg.kw == Layered || msg.kw == NonLayeredKey3)
        CEventManager::GetInstance(EVENTS_GLOBAL)
            ->TriggerEvent(EV_PANEL_LAYERED, address.cd, record<TTransi>().layered, record<TTransi>().nonLayeredKey3);
}
