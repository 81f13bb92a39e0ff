// The external router: the mainframe passes on what is selected for its buses.

#include "com/devices/router.h"
#include "peers/mainframe/behaviour.h"
#include "peers/mainframe/mainframe.h"

namespace peer {

// Some controls name the source as a video input does, some in a single byte.
static bool select(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    if (!msg.hasValue() || msg.isStep() || msg.data.empty())
        return false;
    mainframe.set(msg.destination, CExtAuxBusCom::SetRouter, std::min<u8>(msg.data[0], ROUTER_SOURCES));
    return true;
}

static constexpr TCmdDestObj firstBus{CD_AUX_BUS, FIRST_ROUTER_BUS},
    lastBus{CD_AUX_BUS, FIRST_ROUTER_BUS + ROUTER_BUSES - 1};
static constexpr Behaviour rows[] = {
    {firstBus, lastBus, CExtAuxBusCom::SetRouter, select},
};
static const Behaviours router(rows);

}  // namespace peer
