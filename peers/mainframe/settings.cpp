// The settings of the application and of the installation that belong to no other object.
#include "com/network/device_table.h"
#include "com/remote/aux_panel.h"
#include "com/settings/application_settings.h"
#include "com/settings/mainframe_environment.h"
#include "com/system/options.h"
#include "com/tally/gpi.h"
#include "com/tally/gpo.h"
#include "peers/mainframe/areas.h"
#include "peers/mainframe/behaviour.h"
#include "peers/mainframe/machines.h"
#include "peers/mainframe/mainframe.h"

namespace peer {

using Settings = CAppSettings;

static constexpr TCmdDestObj application = CAppSettings::ADDRESS, environment = CMfEnvironment::ADDRESS;

// The application says whether contacts and aux panels work at all. Each of its settings that is new makes them look.
static void switchDevices(Mainframe& mainframe)
{
    const TAppSet& settings = mainframe.unit(application).record<TAppSet>();
    for (const TCmdDestObj object : mainframe.objects()) {
        Unit& device = mainframe.unit(object);
        if (object.cd == CD_GPI)
            device.record<TGPI>().enabled = settings.gpiEnable;
        else if (object.cd == CD_GPO)
            device.record<TGPO>().enabled = settings.gpoEnable;
        else if (object.cd == CD_AUX_PANEL)
            device.record<TAuxPanel>().enabled = settings.auxEnable;
    }
}
static const Beginning switches(switchDevices);

static bool change(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    mainframe.carryOut(msg);
    if (msg.kw != Settings::ColorLimit && msg.kw != Settings::ColLimitOn)
        switchDevices(mainframe);
    return true;
}

// Nothing locks the stand-in to a reference: it runs in what was chosen last.
static bool changeStandard(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    const u16 standard = Reader(msg.data).take<u16>();
    if (standard == VS_AUTOMATIC || standard == mainframe.unit(msg.destination).value(CMfEnvironment::CurrentStandard))
        return false;
    mainframe.set(msg.destination, CMfEnvironment::CurrentStandard, standard);
    showWholePictures(mainframe);
    loadTape(mainframe);  // the times of the old one had other fields
    return false;
}

static void runAtOnce(Mainframe& mainframe)
{
    const bool isSD = mainframe.hardware[HardwareOptions::MF_TYPE] >> 4 == DEV_NORVEX_SD;
    constexpr u16 HD_50I = 0x0D;
    mainframe.unit(environment).record<TMfEnvrnmStatus>().currentStandard = isSD ? u16{VS_625} : HD_50I;
    showWholePictures(mainframe);
}
static const Beginning standard(runAtOnce);

static constexpr auto rows = [] {
    std::array<Behaviour, Settings::ProductionCropUnity + 1> all{};
    for (u8 kw = 0; auto& row : all)
        row = {application, application, kw++, change};
    all[0] = {environment, environment, CMfEnvironment::Standard, changeStandard};
    all.back().carryOut = toDefaults<Settings::ProductionCrop4To3Left, Settings::ProductionCrop4To3Right,
                                     Settings::ProductionCrop4To3Top, Settings::ProductionCrop4To3Bottom,
                                     Settings::ProductionCrop16To9Left, Settings::ProductionCrop16To9Right,
                                     Settings::ProductionCrop16To9Top, Settings::ProductionCrop16To9Bottom>;
    return all;
}();
static const Behaviours settings(rows);

}  // namespace peer
