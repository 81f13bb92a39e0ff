#include "panel/start/objects.h"

#include "com/core/shared_numbers.h"
#include "com/devices/editor.h"
#include "com/devices/external_dve.h"
#include "com/devices/external_keyer.h"
#include "com/devices/machine_port.h"
#include "com/devices/montage_processor.h"
#include "com/devices/pbus.h"
#include "com/devices/ram_recorder.h"
#include "com/devices/router.h"
#include "com/devices/video_store.h"
#include "com/devices/vtr_emulation.h"
#include "com/effects/channel.h"
#include "com/effects/dve_channel.h"
#include "com/effects/dve_effects.h"
#include "com/effects/master.h"
#include "com/effects/timelines.h"
#include "com/files/application_control.h"
#include "com/files/application_load.h"
#include "com/logs/trace.h"
#include "com/memory/memory.h"
#include "com/messages/warning_dialog.h"
#include "com/model/async_detector.h"
#include "com/model/aux_crosspoint.h"
#include "com/model/bus_correction.h"
#include "com/model/color_background.h"
#include "com/model/crossbar.h"
#include "com/model/input.h"
#include "com/model/keyer.h"
#include "com/model/mask_bus.h"
#include "com/model/mask_store.h"
#include "com/model/me_settings.h"
#include "com/model/scaler_settings.h"
#include "com/model/special_bus.h"
#include "com/model/substitution.h"
#include "com/model/transition.h"
#include "com/model/wipe.h"
#include "com/remote/aux_panel.h"
#include "com/remote/monitor_displays.h"
#include "com/remote/serial_port.h"
#include "com/settings/application_settings.h"
#include "com/settings/mainframe_environment.h"
#include "com/system/diagnosis.h"
#include "com/system/mainframe_misc.h"
#include "com/system/panel_options.h"
#include "com/system/system.h"
#include "com/tally/gpi.h"
#include "com/tally/gpo.h"
#include "com/tally/tally.h"
#include "panel/memory/macro_object.h"
#include "panel/remote/satellite_panel.h"
#include "panel/settings/application.h"
#include "panel/settings/application_store.h"
#include "panel/settings/control_panel.h"
#include "panel/settings/environment.h"
#include "panel/settings/personal.h"
#include "panel/settings/side_panel.h"
#include "panel/state/assignment.h"
#include "panel/system/diagnosis.h"
#include "platform/board/sys.h"

#include <cstdio>

namespace {

// Some classes have one object, which others may have asked for already; some count their objects.
template <class Class>
CDataBaseEntry* a(int place)
{
    if constexpr (requires { Class::GetInstance(); })
        return Class::GetInstance();
    else if constexpr (std::is_default_constructible_v<Class>)
        return new Class;
    else
        return new Class(place);
}

constexpr unsigned ALL = CDataBase::ALL_APPLICATIONS;

// A new object comes last: peers, files and memories know the others by their place in the table.
// clang-format off
constexpr ObjectRow TABLE[] = {
    {a<CMfEnvironment>,             CMfEnvironment::ADDRESS,     "MF_ENVIR"},
    {a<CAppControl>,                CAppControl::ADDRESS,        "APPCTRL", 1, 1, ALL},
    {a<CAppSettings>,               CAppSettings::ADDRESS,       "DEFAULT", 1, 1, ALL, 1},
    {a<CMpSidePanel>,               CMpSidePanel::ADDRESS,       "SIDEPANEL", 1, 1, ALL},
    {a<CMpControlPanel>,            CMpControlPanel::ADDRESS,    "CONTROLPANEL"},
    {a<CMpMaKEMemo>,                CMpMaKEMemo::ADDRESS,        "MPMAKEMEMO", 1, 1, ALL},
    {a<CMpCpEnvironment>,           CMpCpEnvironment::ADDRESS,   "CPENVIR", 1, 1, ALL},
    {a<CMpCpApplication>,           CMpCpApplication::ADDRESS,   "CPAPPLI"},
    {a<CMpCpPersonalSettings>,      CMpCpPersonalSettings::ADDRESS, "CPPSETTINGS"},
    {a<CAssign>,                    CAssign::ADDRESS,            "CPASSIGN"},

    {a<CTransi>,                    {CD_PP, 8},                  "PP_TRANSI"},
    {a<CTransi>,                    {CD_ME1, 8},                 "ME1_TRANSI"},
    {a<CTransi>,                    {CD_ME2, 8},                 "ME2_TRANSI"},
    {a<CTransi>,                    {CD_ME3, 8},                 "ME3_TRANSI"},
    {a<CWipe>,                      {CD_PP, 0x10},               "PP_WIPE%d", 2},
    {a<CWipe>,                      {CD_ME1, 0x10},              "ME1_WIPE%d", 2},
    {a<CWipe>,                      {CD_ME2, 0x10},              "ME2_WIPE%d", 2},
    {a<CWipe>,                      {CD_ME3, 0x10},              "ME3_WIPE%d", 2},
    {a<CWipe>,                      {CD_PP, 0x18},               "PP_KWIPE%d", 4},
    {a<CWipe>,                      {CD_ME1, 0x18},              "ME1_KWIPE%d", 4},
    {a<CWipe>,                      {CD_ME2, 0x18},              "ME2_KWIPE%d", 4},
    {a<CWipe>,                      {CD_ME3, 0x18},              "ME3_KWIPE%d", 3},
    {a<CWipe>,                      {CD_ME3, 0x1B},              "ME3_kWIPE4"},

    {a<CTEChannelVidObj>,           {CD_PP, 0xA1},               "TE_CHAN%d", 4},
    {a<CTECommonVidObj>,            {CD_PP, 0xB1},               "TE_GLOBAL%d", 4},
    {a<CTEMaster>,                  {CD_PP, 0xA0},               "TE_MASTER1"},
    {a<CTEChannelVidObj>,           {CD_ME1, 0xA1},              "ME1_TE_CHAN%d", 4},
    {a<CTECommonVidObj>,            {CD_ME1, 0xB1},              "ME1_TE_GLOBAL%d", 4},
    {a<CTEMaster>,                  {CD_ME1, 0xA0},              "ME1_TE_MASTER1"},
    {a<CTEChannelVidObj>,           {CD_ME2, 0xA1},              "ME2_TE_CHAN%d", 4},
    {a<CTECommonVidObj>,            {CD_ME2, 0xB1},              "ME2_TE_GLOBAL%d", 4},
    {a<CTEMaster>,                  {CD_ME2, 0xA0},              "ME2_TE_MASTER1"},
    {a<CTEChannelVidObj>,           {CD_ME3, 0xA1},              "ME3_TE_CHAN%d", 4},
    {a<CTECommonVidObj>,            {CD_ME3, 0xB1},              "ME3_TE_GLOBAL%d", 4},
    {a<CTEMaster>,                  {CD_ME3, 0xA0},              "ME3_TE_MASTER1"},
    {a<CTimelinesVidObj>,           CTimelinesVidObj::ADDRESS,   "TIMELINES_VIEW"},

    {a<CKey>,                       {CD_PP, 0x20},               "PP_KEY%d", 4},
    {a<CKey>,                       {CD_ME1, 0x20},              "ME1_KEY%d", 4},
    {a<CKey>,                       {CD_ME2, 0x20},              "ME2_KEY%d", 4},
    {a<CKey>,                       {CD_ME3, 0x20},              "ME3_KEY%d", 4},
    {a<CKey>,                       {CD_HALF_ME, 0x20},          "HALF_ME_KEY%d", 4},
    {a<CExternKey>,                 {CD_PP, 0x24},               "EXT_DSK%d", 3},
    {a<CCrossbar>,                  {CD_PP, 1},                  "CRSBAR_0"},
    {a<CCrossbar>,                  {CD_ME1, 1},                 "CRSBAR_1"},
    {a<CCrossbar>,                  {CD_ME2, 1},                 "CRSBAR_2"},
    {a<CCrossbar>,                  {CD_ME3, 1},                 "CRSBAR_3"},
    {a<CSpecBus>,                   {CD_PP, 0x60},               "SPEC1PP"},
    {a<CSpecBus>,                   {CD_ME1, 0x60},              "SPEC1ME1"},
    {a<CSpecBus>,                   {CD_ME2, 0x60},              "SPEC1ME2"},
    {a<CSpecBus>,                   {CD_ME3, 0x60},              "SPEC1ME3"},
    {a<CSpecBus>,                   {CD_PP, 0x61},               "SPEC2PP"},
    {a<CSpecBus>,                   {CD_ME1, 0x61},              "SPEC2ME1"},
    {a<CSpecBus>,                   {CD_ME2, 0x61},              "SPEC2ME2"},
    {a<CSpecBus>,                   {CD_ME3, 0x61},              "SPEC2ME3"},
    {a<CBusCorrection>,             {CD_PP, 2},                  "BUSCORR_0"},
    {a<CBusCorrection>,             {CD_ME1, 2},                 "BUSCORR_1"},
    {a<CBusCorrection>,             {CD_ME2, 2},                 "BUSCORR_2"},
    {a<CBusCorrection>,             {CD_ME3, 2},                 "BUSCORR_3"},
    {a<CRgbBusCorrection>,          {CD_PP, 4},                  "RGB_BUSCORR_0"},
    {a<CRgbBusCorrection>,          {CD_ME1, 4},                 "RGB_BUSCORR_1"},
    {a<CRgbBusCorrection>,          {CD_ME2, 4},                 "RGB_BUSCORR_2"},
    {a<CRgbBusCorrection>,          {CD_ME3, 4},                 "RGB_BUSCORR_3"},
    {a<CMaskBus>,                   {CD_ME1, 3},                 "MASKBUS1"},
    {a<CMaskBus>,                   {CD_ME2, 3},                 "MASKBUS2"},
    {a<CMaskBus>,                   {CD_ME3, 3},                 "MASKBUS3"},
    {a<CMaskStore>,                 {CD_PP, 0x30},               "MASKST_0"},
    {a<CMaskStore>,                 {CD_ME1, 0x30},              "MASKST_1"},
    {a<CMaskStore>,                 {CD_ME2, 0x30},              "MASKST_2"},
    {a<CMaskStore>,                 {CD_ME3, 0x30},              "MASKST_3"},
    {a<CMeMisc>,                    {CD_PP, 0x40},               "MEMISC_0"},
    {a<CMeMisc>,                    {CD_ME1, 0x40},              "MEMISC_1"},
    {a<CMeMisc>,                    {CD_ME2, 0x40},              "MEMISC_2"},
    {a<CMeMisc>,                    {CD_ME3, 0x40},              "MEMISC_3"},
    {a<CColorBackground>,           {CD_COLOR_BACKGROUND, 1},    "COLBGD%d", 3},
    {a<CColorBackground>,           {CD_PP, 0x50},               "COLBGDPP"},
    {a<CColorBackground>,           {CD_ME1, 0x50},              "COLBGDME1"},
    {a<CColorBackground>,           {CD_ME2, 0x50},              "COLBGDME2"},
    {a<CColorBackground>,           {CD_ME3, 0x50},              "COLBGDME3"},

    {a<CAuxCrosspoint>,             {CD_AUX_BUS, 1},             "AUXBUS%d", 48},
    {a<CAuxBusCorrection>,          {CD_AUX_CORRECTION, 1},      "AUXCOR%d", 48},
    {a<CSrcSubstTable>,             {CD_SUBSTITUTION, 1},        "SUBSTAB%d", 15},

    // Video inputs: black, those of the switcher's frame, its own sources, the recorders, white and flickering.
    {a<CVideoInput>,                {CD_INPUT, 0},               "BLCK"},
    {a<CVideoInput>,                {CD_INPUT, 1},               "IN%-2.2d", 96},
    {a<CVideoInput>,                {CD_INPUT, 0x80},            "VSTO"},
    {a<CVideoInput>,                {CD_INPUT, 0x81},            "SPB%d", 8},
    {a<CVideoInput>,                {CD_INPUT, 0x89},            "RAM%d", 6},
    {a<CVideoInput>,                {CD_INPUT, 0x90},            "COL%d", 3},
    {a<CVideoInput>,                {CD_INPUT, 0x98},            "COLM"},
    {a<CVideoInputPattern>,         {CD_INPUT, 0x99},            "COLT"},
    {a<CVideoInput>,                {CD_INPUT, 0xA0},            "PP A"},
    {a<CVideoInput>,                {CD_INPUT, 0xA1},            "M%d A", 3},
    {a<CVideoInput>,                {CD_INPUT, 0xA4},            "MEhA"},
    {a<CVideoInput>,                {CD_INPUT, 0xB0},            "PPp1"},
    {a<CVideoInput>,                {CD_INPUT, 0xB1},            "M%dp1", 3},
    {a<CVideoInput>,                {CD_INPUT, 0xB4},            "Mhp1"},
    {a<CVideoInput>,                {CD_INPUT, 0xB8},            "VST%d", 6},
    {a<CVideoInput>,                {CD_INPUT, 0xC0},            "PP C"},
    {a<CVideoInput>,                {CD_INPUT, 0xC1},            "PP D"},
    {a<CVideoInput>,                {CD_INPUT, 0xC2},            "M1 C"},
    {a<CVideoInput>,                {CD_INPUT, 0xC3},            "M1 D"},
    {a<CVideoInput>,                {CD_INPUT, 0xC4},            "M2 C"},
    {a<CVideoInput>,                {CD_INPUT, 0xC5},            "M2 D"},
    {a<CVideoInput>,                {CD_INPUT, 0xC6},            "M3 C"},
    {a<CVideoInput>,                {CD_INPUT, 0xC7},            "M3 D"},
    {a<CVideoInput>,                {CD_INPUT, 0xC8},            "PPKY"},
    {a<CVideoInput>,                {CD_INPUT, 0xC9},            "M%dKY", 3},
    {a<CVideoInput>,                {CD_INPUT, 0xD0},            "PP B"},
    {a<CVideoInput>,                {CD_INPUT, 0xD1},            "M%d B", 3},
    {a<CVideoInput>,                {CD_INPUT, 0xD4},            "PPp2"},
    {a<CVideoInput>,                {CD_INPUT, 0xD5},            "PPUB"},
    {a<CVideoInput>,                {CD_INPUT, 0xD6},            "PPUC"},
    {a<CVideoInput>,                {CD_INPUT, 0xD7},            "M1p2"},
    {a<CVideoInput>,                {CD_INPUT, 0xD8},            "PPp2"},
    {a<CVideoInput>,                {CD_INPUT, 0xD9},            "M%dp2", 3},
    {a<CVideoInput>,                {CD_INPUT, 0xDC},            "Mhp2"},
    {a<CVideoInput>,                {CD_INPUT, 0xDD},            "M3p2"},
    {a<CVideoInput>,                {CD_INPUT, 0xDE},            "M3UB"},
    {a<CVideoInput>,                {CD_INPUT, 0xDF},            "M3UC"},
    {a<CVideoInput>,                {CD_INPUT, 0xE0},            "VR%-2.2d", 16, 0},
    {a<CVideoInput>,                {CD_INPUT, 0xF0},            "WHIT"},
    {a<CVideoInput>,                {CD_INPUT, 0xF1},            "FLK%d", 2},

    {a<CMpVideoStore>,              CMpVideoStore::ADDRESS,      "VIDSTORE"},
    {a<CMpMontProc>,                {CD_VIDEO_STORE, 2},         "MONTPROC%d", 2},
    {a<CSerPort>,                   {CD_SERIAL_PORT, 0x21},      "PORT%d", 6},
    {a<CExtDve>,                    {CD_DVE, 1},                 "DVE%d", 2},
    {a<CDVxChannel>,                {CD_DVE, 0x10},              "DVXCHANNEL%d", 4},
    {a<CDVxChannel>,                {CD_DVE, 0x18},              "DVXCHANNELG"},
    {a<CDVxCommon>,                 CDVxCommon::ADDRESS,         "DVXCOMMON"},
    {a<CRamRecChannel>,             {CD_RECORDER, 0x10},         "RAMRECCHANNEL%d", 6},
    {a<CRamRecCommon>,              CRamRecCommon::ADDRESS,      "RAMRECCOMMON"},
    {a<CVtrCtl>,                    {CD_RECORDER, 1},            "VTRCTL%d", 4},
    {a<CVideoStoreChannel>,         {CD_VIDEO_STORE, 0x10},      "VSTR_%d", 6},
    {a<CVideoStoreCommon>,          {CD_VIDEO_STORE, 0x20},      "VSTRCOMMON%d", 2},
    {a<CVsdCtl>,                    {CD_DISK_RECORDER, 1},       "VSDCTL%d", 4},
    {a<CUmd>,                       {CD_UMD, 1},                 "UMD_MF"},
    {a<CAuxCp>,                     {CD_AUX_PANEL, 1},           "AUXCP%d", 4},
    {a<CUmd>,                       {CD_UMD, 0x21},              "UMD"},
    {a<CAuxCp>,                     {CD_AUX_PANEL, 0x21},        "AUXCP_CP%d", 10},
    {a<CSatPanel>,                  CSatPanel::ADDRESS,          "SAT_PANEL"},
    {a<CGPO>,                       {CD_GPO, 1},                 "GPO%d", 128},
    {a<CGPO>,                       {CD_GPO, 0x81},              "PGO%d", 6},
    {a<CGPI>,                       {CD_GPI, 1},                 "GPI%d", 32},
    {a<CGPI>,                       {CD_GPI, 0x81},              "PGI%d", 6},
    {a<CTally>,                     CTally::OVERALL,             "TallyOverAll"},
    {a<CTally>,                     {CD_TALLY, 1},               "Tally%d", 4},
    {a<CXBar>,                      CXBar::ADDRESS,              "XBarIdent"},
    {a<CExtPBus>,                   CExtPBus::ADDRESS,           "PBUS"},
    {a<CVtrEmulation>,              {CD_VTR_EMULATION, 1},       "VTREMU%d", 5},
    {a<CScalerSettings>,            {CD_INPUT_SCALER, 0xE0},     "INSCALER_SETS"},
    {a<CScalerSettings>,            {CD_OUTPUT_SCALER, 0xE0},    "OUTSCALER_SETS"},
    {a<CScaler>,                    {CD_INPUT_SCALER, 1},        "INSCALER%d", 30},
    {a<CScaler>,                    {CD_OUTPUT_SCALER, 1},       "OUTSCALER%d", 12},
    {a<CAppArchiveCPStoreSupport>,  CAppArchiveCPStoreSupport::ADDRESS, "CPStore"},
    {a<CExtAuxBus>,                 CExtAuxBus::ADDRESS,         "ExtAuxBus"},
    {a<CExtAuxBusName>,             CExtAuxBusName::ADDRESS,     "EABusName"},
    {a<CExtAuxBusCom>,              {CD_AUX_BUS, 0x91},          "EABus%d", 15, 0},

    {a<CMemo>,                      {CD_PP, 0x0E},               "PP_MEMO"},
    {a<CMemo>,                      {CD_ME1, 0x0E},              "ME1_MEMO"},
    {a<CMemo>,                      {CD_ME2, 0x0E},              "ME2_MEMO"},
    {a<CMemo>,                      {CD_ME3, 0x0E},              "ME3_MEMO"},
    {a<CMemo>,                      CMemo::MASTER,               "DEF_APP_MEMO"},

    {a<CMFMisc>,                    CMFMisc::ADDRESS,            "MFMISC"},
    {a<CAsyncDetector>,             CAsyncDetector::ADDRESS,     "ASYNC"},
    {a<CDiagnose>,                  CDiagnoseBase::OF_MAINFRAME, "DIAGNOSIS_MF"},
    {a<CDiagnose>,                  CDiagnoseBase::OF_PANEL,     "DIAGNOSIS_CP"},
    {a<CMpCpSystem>,                CMpCpSystem::ADDRESS,        "CPSYSTEM", 1, 1, ALL},
    {a<CSystem>,                    CSystem::ADDRESS,            "SYSTEM", 1, 1, ALL},
    {a<CAppLoad>,                   CAppLoad::ADDRESS,           "APPLOAD"},
    {a<CWarningTarget>,             CWarningTarget::ADDRESS,     "WARNTRGT", 1, 1, ALL},
    {a<CCmdTrace>,                  CCmdTrace::ADDRESS,          "CMDTRACE"},

    {a<CCrossbar>,                  {CD_HALF_ME, 1},             "HALF_CRSBAR"},
    {a<CBusCorrection>,             {CD_HALF_ME, 2},             "HALF_BUSCORR"},
    {a<CTransi>,                    {CD_HALF_ME, 8},             "HALF_TRANSI"},
    {a<CMeMisc>,                    {CD_HALF_ME, 0x40},          "HALF_MEMISC"},
    {a<CMemo>,                      {CD_HALF_ME, 0x0E},          "MEH_MEMO"},
};
// clang-format on

// None twice: the second object would never be found.
constexpr int countObjects()
{
    std::array<std::array<bool, 256>, 256> isTaken{};
    int count = 0;
    for (const ObjectRow& row : TABLE)
        for (int place = 0; place < row.count; ++place, ++count) {
            bool& isThere = isTaken[row.address.cd][row.address.co + place];
            if (isThere)
                throw "two objects have one address";
            isThere = true;
        }
    return count;
}
static_assert(countObjects() <= E_MAX_VID_OBJECTS);

}  // namespace

std::span<const ObjectRow> objectTable() { return TABLE; }

void createObjects()
{
    constexpr int OBJECTS_BIT = 13;
    CDataBase& database = *CDataBase::GetInstance();
    for (const ObjectRow& row : TABLE)
        for (int place = 0; place < row.count; ++place) {
            char name[16];
            std::snprintf(name, sizeof name, row.name, row.firstNumber + place);
            database.Register({row.address.cd, static_cast<u8>(row.address.co + place)}, name, row.make(place),
                              row.application, row.attribute);
        }
    database.EndRegister();
    sysErrorBitSet(OBJECTS_BIT, 0);
}
