#include "com/model/keyer.h"

#include "com/core/panel.h"
#include "com/model/transition.h"
#include "panel/areas/keyer/keyer.h"
#include "panel/areas/matte/matte.h"
#include "panel/areas/on_air.h"
#include "panel/hardware/lamps.h"
#include "panel/state/panel_state.h"

// The on-air lamps tell whether the keyer uses its key signal: a pattern or a mask filled with a colour does without.
void CKey::drive(const CVideoObjectMsg& msg)
{
    const TKey& key = record<TKey>();
    // The alignment's cursor is over: the positioner moves again what it moved before.
    u8& cursor = panelState().chosen.positionerCursorDelegation;
    if ((msg.kw == 0 || msg.kw == AutoAlign) && !hasAlignmentCursor(address) && cursor == 4 * address.cd + number() + 1)
        cursor = 0;

    if (msg.kw == 0 || msg.kw == ColFillFloat || msg.kw == ColBorderFloat)
        followMatteType(address, msg.kw);

    const bool usesBus = key.fillMatte == 0 || key.keyMode < PATTERN_KEY_1;
    const int fill = VC_KEY_1 + number();
    for (const int source : {fill, keySignal(fill)})
        onAirSource(address.cd, source).isBusActive = usesBus;
}

// The operator hears and sees that the keyer has taken its settings into its memory.
void CKey::confirmMemory(CVideoObjectMsg&, const Keyword&)
{
    constexpr Stored<u16> NO_BUTTON = 0xFFFF;
    Stored<u16>& button = panelState().now.keyMemSaveButton;
    thePanel->beep(200);
    if (button != NO_BUTTON)
        panelLamps().Flash(button);
    button = NO_BUTTON;
}
