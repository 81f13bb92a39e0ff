// Video inputs and aux buses: what puts several of their values back at once, and inputs that stay on a bus.

#include "com/core/database.h"
#include "com/model/aux_crosspoint.h"
#include "com/model/input.h"
#include "peers/mainframe/behaviour.h"
#include "peers/mainframe/mainframe.h"

namespace peer {

using Aux = CAuxCrosspoint;
using Input = CVideoInput;

static constexpr TCmdDestObj firstAux{CD_AUX_BUS, 1}, lastAux{CD_AUX_BUS, 48}, firstInput{CD_INPUT, 0},
    lastInput{CD_INPUT, 0xFF};

// Whatever else is chosen: the installation has decided what such a bus shows.
static bool keepPermanentInputs(Mainframe& mainframe)
{
    constexpr u32 NONE = 0xFFFFFFFF;
    bool hasChanged = false;
    if (CDataBase::GetInstance()->GetEntryMsgTarget(firstAux) == nullptr)
        return false;
    for (u8 co = firstAux.co; co <= lastAux.co; ++co) {
        const TCmdDestObj bus{CD_AUX_BUS, co};
        const TVideoInputNumber input = mainframe.unit(bus).record<TAuxEnvironment>().permanentInput;
        TAuxCrosspoint& now = mainframe.unit(bus).record<TAuxCrosspoint>();
        if (input.number() == NONE || (now.source[0] == input && now.extNum == 1))
            continue;
        now.source[0] = input;
        now.extNum = 1;
        mainframe.tell(bus, Aux::SetAux);
        hasChanged = true;
    }
    return hasChanged;
}
static const Follower permanentInputs(keepPermanentInputs);

// clang-format off
static constexpr Behaviour rows[] = {
    {firstAux,   lastAux,   Aux::TitleDefault,          toDefaults<Aux::TitleLeft, Aux::TitleRight, Aux::TitleTop, Aux::TitleBottom>},
    {firstAux,   lastAux,   Aux::CenterCrossDefault,    toDefaults<Aux::CenterCrossHPos, Aux::CenterCrossVPos>},
    {firstInput, lastInput, Input::EnvSetClipLoHiUnity, toDefaults<Input::EnvClipLo, Input::EnvClipHi>},
};
// clang-format on
static const Behaviours sources(rows);

}  // namespace peer
