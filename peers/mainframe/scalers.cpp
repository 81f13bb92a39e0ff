#include "com/core/video_standard.h"
#include "com/model/scaler.h"
#include "peers/mainframe/behaviour.h"
#include "peers/mainframe/mainframe.h"

namespace peer {

// The scalers expect pictures of the usual format.
static bool prepareScalers(Mainframe& mainframe, const CVideoObjectMsg&)
{
    constexpr u8 SCALERS = 16;
    for (u8 scaler = 1; scaler <= SCALERS; ++scaler)
        if (const TCmdDestObj object{CD_INPUT_SCALER, scaler};
            mainframe.unit(object).record<TScalerApplication>().inputVideoStandard == VS_AUTOMATIC)
            mainframe.set(object, CScaler::InputVideoStandard, Stored<u16>(u16{VS_625}));
    return false;
}

static constexpr Behaviour rows[] = {
    {{CD_INPUT_SCALER, 1}, {CD_OUTPUT_SCALER, 30}, CScaler::DefaultSetting, reset},
    {PANEL_ATTACHED, PANEL_ATTACHED, NORMAL_OPERATION, prepareScalers},
};
static const Behaviours scalers(rows);

}  // namespace peer
