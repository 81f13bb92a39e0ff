// The settings of the application and of the installation that belong to no other object.
#include "com/settings/application_settings.h"
#include "com/settings/mainframe_environment.h"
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

// Nothing locks the stand-in to a reference: it runs in what was chosen last.
static bool changeStandard(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    if (const u16 standard = Reader(msg.data).take<u16>(); standard != VS_AUTOMATIC)
        mainframe.set(msg.destination, CMfEnvironment::CurrentStandard, standard);
    return false;
}

static constexpr TCmdDestObj application = CAppSettings::ADDRESS, environment = CMfEnvironment::ADDRESS;
static constexpr Behaviour rows[] = {
    {environment, environment, CMfEnvironment::Standard, changeStandard},
    {application, application, Settings::VIntervalBlackHD, blank},
    {application, application, Settings::ProductionCropUnity,
     toDefaults<Settings::ProductionCrop4To3Left, Settings::ProductionCrop4To3Right, Settings::ProductionCrop4To3Top,
                Settings::ProductionCrop4To3Bottom, Settings::ProductionCrop16To9Left,
                Settings::ProductionCrop16To9Right, Settings::ProductionCrop16To9Top,
                Settings::ProductionCrop16To9Bottom>},
};
static const Behaviours settings(rows);

}  // namespace peer
