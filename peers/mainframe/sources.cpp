// Video inputs and aux buses: what puts several of their values back at once.

#include "com/model/aux_crosspoint.h"
#include "com/model/input.h"
#include "peers/mainframe/behaviour.h"

namespace peer {

using Aux = CAuxCrosspoint;
using Input = CVideoInput;

static constexpr TCmdDestObj firstAux{CD_AUX_BUS, 1}, lastAux{CD_AUX_BUS, 48}, firstInput{CD_INPUT, 0},
    lastInput{CD_INPUT, 0xFF};
// clang-format off
static constexpr Behaviour rows[] = {
    {firstAux,   lastAux,   Aux::TitleDefault,          toDefaults<Aux::TitleLeft, Aux::TitleRight, Aux::TitleTop, Aux::TitleBottom>},
    {firstAux,   lastAux,   Aux::CenterCrossDefault,    toDefaults<Aux::CenterCrossHPos, Aux::CenterCrossVPos>},
    {firstInput, lastInput, Input::EnvSetClipLoHiUnity, toDefaults<Input::EnvClipLo, Input::EnvClipHi>},
};
// clang-format on
static const Behaviours sources(rows);

}  // namespace peer
