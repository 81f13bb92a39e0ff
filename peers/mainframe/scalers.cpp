#include "com/core/video_standard.h"
#include "com/model/scaler.h"
#include "peers/mainframe/behaviour.h"
#include "peers/mainframe/mainframe.h"

namespace peer {

// The scalers expect pictures of the usual format.
static void prepareScalers(Mainframe& mainframe)
{
    constexpr u8 SCALERS = 16;
    for (const TCmdDestObj object : mainframe.objects())
        if (object.cd == CD_INPUT_SCALER && object.co <= SCALERS)
            mainframe.unit(object).record<TScalerApplication>().inputVideoStandard = u16{VS_625};
}
static const Beginning usualPictures(prepareScalers);

static constexpr Behaviour rows[] = {
    {{CD_INPUT_SCALER, 1}, {CD_OUTPUT_SCALER, 30}, CScaler::DefaultSetting, reset},
};
static const Behaviours scalers(rows);

}  // namespace peer
