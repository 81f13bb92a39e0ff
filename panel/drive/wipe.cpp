/*
 * Keeps the names of user wipes in the panel state and passes changes of pattern and border colour
 * on to the wipe and matte sections.
 */
#include "com/model/wipe.h"

#include "panel/areas/matte/matte.h"
#include "panel/areas/wipe/wipe_section.h"
#include "panel/state/panel_state.h"

// The mainframe keeps the user wipes, the panel their names.
void CWipe::nameUserWipe(CVideoObjectMsg& msg, const Keyword&)
{
    constexpr u8 LAST_USER_WIPE = 30;
    constexpr std::size_t LONGEST = 20;
    Reader data(msg.data);
    // A number above 30 counts as 30; with 0 or without text nothing is stored.
    const u8 number = std::min(data.take<u8>(), LAST_USER_WIPE);
    if (number != 0 && !data.rest().empty())
        panelState().SetUserWipeName(number, data.takeText().substr(0, LONGEST));
}

void CWipe::drive(const CVideoObjectMsg& msg)
{
    if (msg.kw == PatternNo || msg.kw == PatternNoUser)
        followPattern(address, msg.kw);
    if (msg.kw == 0 || msg.kw == ColBorderFloat)
        followMatteType(address, msg.kw);
}
