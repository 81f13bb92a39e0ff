// The settings of the application that belong to no other object.
#include "com/settings/application_settings.h"
#include "peers/mainframe/behaviour.h"
#include "peers/mainframe/mainframe.h"

namespace peer {

using Settings = CAppSettings;

// Each command names the outputs that it blanks or lets through.
static bool blank(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    takeBlackMask(mainframe.unit(msg.destination).record<TAppSet>(), msg.data);
    mainframe.tell(msg.destination, msg.kw, msg.data);
    return true;
}

static constexpr TCmdDestObj application{CD_APPLICATION, 0};
static constexpr Behaviour rows[] = {
    {application, application, Settings::VIntervalBlackHD, blank},
    {application, application, Settings::ProductionCropUnity,
     toDefaults<Settings::ProductionCrop4To3Left, Settings::ProductionCrop4To3Right, Settings::ProductionCrop4To3Top,
                Settings::ProductionCrop4To3Bottom, Settings::ProductionCrop16To9Left,
                Settings::ProductionCrop16To9Right, Settings::ProductionCrop16To9Top,
                Settings::ProductionCrop16To9Bottom>},
};
static const Behaviours settings(rows);

}  // namespace peer
