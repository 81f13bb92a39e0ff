#include "panel/start/mixer.h"

#include "com/core/database.h"
#include "com/core/event_manager.h"
#include "com/core/phases.h"
#include "com/core/start_record.h"
#include "com/core/tasks.h"
#include "com/files/application_control.h"
#include "com/logs/error_log.h"
#include "com/logs/trace.h"
#include "com/messages/actuation.h"
#include "com/messages/dispatcher.h"
#include "com/messages/message_box.h"
#include "com/network/announcement.h"
#include "com/network/attach.h"
#include "com/settings/application_settings.h"
#include "com/settings/environment_file.h"
#include "com/state/state_area.h"
#include "panel/hardware/displays.h"
#include "panel/hardware/hardware.h"
#include "panel/hardware/router.h"
#include "panel/start/objects.h"
#include "panel/start/supervision.h"
#include "panel/start/version.h"
#include "platform/board/sys.h"
#include "platform/io/io.h"
#include "platform/kernel/shell.h"

#include <cstdio>

static void forEachObject(void (*function)(CVideoObject&))
{
    CDataBase::GetInstance()->forEach<CVideoObject>(function);
}

// --- the first steps ---------------------------------------------------------------------------------------------

static const char* resetCause()
{
    switch (sysResetIdent()) {
    case 0x80:
        return "POWER_ON ( power up)";
    case 0x10:
        return "PANELKEY ( controlpanel reset keys)";
    case 0x08:
        return "RESETKEY ( reset key on controller board)";
    case 0x04:
        return "WATCHDOG ( fatal error)";
    case 0x01:
        return "REGISTER ( sysHWReset called)";
    default:
        return "UNKNOWN";
    }
}

static void openErrorLog()
{
    CErrorBox& box = *CErrorBox::GetInstance();
    const CErrorBox::Entry entry(box);
    box.WriteTime();
    box.Write("\nReset Ident => %s\nCurrent SoftwareVersion: %s\n", resetCause(), shortVersion().c_str());
}

static void checkStateFrame(Area which, const char* name)
{
    if (stateArea(which).CheckStateFrame() == ERROR)
        CErrorBox::GetInstance()->WriteToLogFile("CMixer::Create(): %s::CheckStateFrame() == ERROR\n", name);
}

// --- the objects -------------------------------------------------------------------------------------------------

static void initObjects()
{
    noteStartDetail("CDataBase->InitAllObjects");
    traceStart(1, "\nCDataBase->InitAllObjects");
    CDataBase::GetInstance()->InitAllObjects();
}

static void initEnvironmentSettings()
{
    CacheEnvironmentProfile();
    traceStart(3, "\nCacheEnvironmentProfile = %#x", 0u);
    forEachObject([](CVideoObject& object) {
        noteStartDetail("%s->InitEnv..", object.GetName());
        traceStart(2, "\n%s->InitEnv..", object.GetName());
        object.InitEnvironmentSettings();
    });
    InvalidateEnvironmentCache();
    traceStart(3, "\nInvalidateEnvironmentCache = %#x", 0u);
}

static void initApplicationSettings()
{
    forEachObject([](CVideoObject& object) {
        noteStartDetail("%s->InitApp..", object.GetName());
        traceStart(2, "\n%s->InitApp..", object.GetName());
        object.InitApplicationSettings();
    });
}

static void resetObjects(char type)
{
    CDataBase::GetInstance()->forEach<CVideoObject>([=](CVideoObject& object) {
        traceStart(6, "CMixer::SetStateDataToDefault (%c) %s \n", type, object.GetName());
        object.SetStateDataToDefault(type);
    });
}

// The switcher's state begins anew, since the mainframe tells it. The panel's own is kept if the software is the same
// and nearly all objects find theirs sound.
template <char type>
static void checkObjects()
{
    constexpr const char* WHERE = "CMixer :: CheckVideoObjects";
    constexpr bool isOfPanel = type == 'o' || type == 'a';
    CErrorBox& box = *CErrorBox::GetInstance();
    traceStart(3, "CMixer::CheckVideoObjects (%c)\n", type);
    if (isNewSoftware())
        box.WriteToLogFile("%s: new SW-Version detected, \n\tclear VideoObjects, data type = %c\n", WHERE, type);
    if (isNewSoftware() || !isOfPanel)
        return resetObjects(type);

    int all = 0, bad = 0;
    CDataBase::GetInstance()->forEach<CVideoObject>([&](CVideoObject& object) {
        traceStart(6, "CMixer::CheckVideoObjects (%c) %s \n", type, object.GetName());
        ++all;
        bad += object.CheckStateData(type) == 0;
    });
    if (bad > 0)
        box.WriteToLogFile("%s: %d of %d VideoObjects bad, data type = %c\n", WHERE, bad, all, type);
    if (bad >= all / 10) {
        box.WriteToLogFile("%s: clear VideoObjects, data type = %c\n", WHERE, type);
        resetObjects(type);
    }
}

static void checkConsistence()
{
    forEachObject([](CVideoObject& object) {
        noteStartDetail("%s->Check..", object.GetName());
        traceStart(3, "STRC-Check Consistense %s\n", object.GetName());
        object.CheckStateDataConsistence(false);
    });
}

static void driveSettings()
{
    forEachObject([](CVideoObject& object) { object.DriveEnvirAndAppli(); });
}

static void checkStatus()
{
    const CObject* const services[] = {
        public_pthePanel,        CDataBase::GetInstance(),     &stateArea(Area::video), CMsgDispatcher::GetInstance(),
        CActuate::GetInstance(), CEventManager::GetInstance(), CITry::GetInstance(),    CInitPhase::GetInstance(),
    };
    for (const CObject* service : services)
        asserted(service != nullptr && service->GetStatus() == 0, "GetStatus() == CObject::ST_READY",
                 service != nullptr ? service->GetName() : "CheckObjects");
    forEachObject([](CVideoObject& object) { asserted(object.GetStatus() == 0, "FALSE", object.GetName()); });
}

static void forgetFeedback()
{
    forEachObject([](CVideoObject& object) { object.feedbackBits.ResetAllBits(); });
}

// What a run that crashed has traced is kept together with the files that were saved then.
static void startCommandTrace()
{
    if (EmergencyFileAvailable()) {
        io::printf("\n/flash/pmLogs/... available!\n");
        return;
    }
    if (CCmdTrace* const trace = CDataBase::GetInstance()->GetEntry(CCmdTrace::ADDRESS)) {
        trace->ClearState();
        trace->StartTrace();
    }
}

// Lamps and displays stay dark until the panel is connected, except for what tells how far it has come.
static void startHardware()
{
    CControlpanelHardware& hardware = *CControlpanelHardware::GetInstance();
    createSections();
    panelRouter().CheckFaderAdjustValues();
    panelRouter().CheckJoystickAdjustValues();
    hardware.ClearControlpanel();
    panelLamps().EnableDrive(false);
    panelLamps().StartBlinking();
    panelDisplays().EnableDrive(false);
    hardware.ResetKeyboard();
}

// --- all phases --------------------------------------------------------------------------------------------------

static void startTasks()
{
    constexpr int TASKS_BIT = 14;
    if (spawnTasks() != OK) {
        noteStartDetail("Spawn Error");
        traceStart(2, "STRC-Spawn Error\n");
        asserted(false, "FALSE");
        return;
    }
    noteStartDetail("Spawn OK");
    traceStart(2, "STRC-Spawn OK\n");
    SetOperationPhase(OP_BOOT);
    semGive(semBStart);
    sysErrorBitSet(TASKS_BIT, 0);
}

namespace {

struct Phase {
    EOpPhase phase;     // one that is the same as before is not set again
    const char* step;   // for the start record; null: a part of the one before
    const char* trace;  // with a debug level, or null
    void (*run)();
    const char* done = nullptr;
};

// clang-format off
constexpr Phase PHASES[] = {
    {OP_CREATE_ERROR_BOX,          "Create Errorbox",       "STRC-Create Errorbox\n",                         openErrorLog},
    {OP_INSTALL_EVNT_MGRS,         "InstallEventManagers",  "STRC-InstallEventManagers\n",                    [] { CEventManager::GetInstance(); }},
    {OP_CREATE_TOOL_OBJECTS,       "CreateToolObjects",     "STRC-CreateToolObjects\n",                       createTools,        "\nTool objects created!\n"},
    {OP_CREATE_TOOL_OBJECTS,       "CheckStateFrame1",      "STRC-CVideoState::CheckStateFrame()\n",          [] { checkStateFrame(Area::video, "CVideoState"); }},
    {OP_CREATE_TOOL_OBJECTS,       "CheckStateFrame2",      "STRC-CApplicationState::CheckStateFrame()\n",    [] { checkStateFrame(Area::application, "CApplicationState"); }},
    {OP_CREATE_TOOL_OBJECTS,       "CheckStateFrame3",      "STRC-CEnvironmentState:CheckStateFrame()\n",     [] { checkStateFrame(Area::environment, "CEnvironmentState"); }},
    {OP_CREATE_TOOL_OBJECTS,       "CheckStateFrame4",      "STRC-CEnvironmentStateCp:CheckStateFrame()\n",   [] { checkStateFrame(Area::panelEnvironment, "CEnvironmentStateCp"); }},
    {OP_CREATE_TOOL_OBJECTS,       "CheckStateFrame5",      "STRC-CApplicationCpState:CheckStateFrame()\n",   [] { checkStateFrame(Area::panelApplication, "CApplicationCpState"); }},
    {OP_CREATE_VIDEO_OBJECTS,      "CreateVideoObjects",    "STRC-CreateVideoObjects\n",                      createObjects,      "Video objects created!\n"},
    {OP_INIT_TOOL_OBJECTS,         "InitToolObjects",       "STRC-InitToolObjects\n",                         subscribeEnvironmentSave},
    {OP_INIT_VIDEO_OBJECTS,        "InitVideoObjects",      "STRC-InitVideoObjects\n",                        initObjects},
    {OP_INIT_ENVIRONMENT_SETTINGS, nullptr,                 nullptr,                                          initEnvironmentSettings},
    {OP_INIT_APPLICATION_SETTINGS, nullptr,                 nullptr,                                          initApplicationSettings},
    {OP_MAKE_OBJECTS_KNOWN,        nullptr,                 "STRC-MakeObjectsKnown\n",                        connectPorts,       "Tool- & video objects initialized!\n"},
    {OP_CHECK_VIDEO_OBJECTS,       nullptr,                 "CheckVideoObjects/CHECK_VIDEO_STATE",            checkObjects<'O'>},
    {OP_CHECK_APPLICATION_OBJECTS, nullptr,                 "CheckVideoObjects/CHECK_VIDEO_STATE",            checkObjects<'A'>},
    {OP_CHECK_APPLICATION_OBJECTS, nullptr,                 "CheckVideoObjects/CHECK_VIDEO_STATE",            checkObjects<'o'>},
    {OP_CHECK_APPLICATION_OBJECTS, nullptr,                 "CheckVideoObjects/CHECK_VIDEO_STATE",            checkObjects<'a'>},
    {OP_CHECK_DATA_CONSISTENCE,    nullptr,                 "CheckVideoObjectStateConsistence",               checkConsistence,   "Video objects consistence checked!\n"},
    {OP_DRIVE_ENVIR_AND_APPLI,     "DriveEnvirAndAppli",    "STRC-DriveEnvirAndAppli\n",                      driveSettings,      "DriveEnvirAndAppli done!\n"},
    {OP_INSTALL_RAM_FILES,         "InstallRamFiles",       "STRC-InstallRamFiles\n",                         installFiles,       "RAM-Files installed!\n"},
    {OP_CHECK_OBJECTS,             "CheckObjects",          "STRC-CheckObjects\n",                            checkStatus,        "Objects initialization check done!\n"},
    {OP_CHECK_OBJECTS,             nullptr,                 nullptr,                                          forgetFeedback},
    {OP_CHECK_OBJECTS,             nullptr,                 nullptr,                                          startHardware},
    {OP_CREATE_LOOKUP_TABLES,      "FinalizeCreationPhase", "STRC-FinalizeCreationPhase\n",                   startCommandTrace},
    {OP_SPAWN_AND_START_TASKS,     "SpawnAndStartTasks",    "STRC-SpawnAndStartTasks\n",                      startTasks,         "Tasks spawned!\n"},
};
// clang-format on

void writeStep(const char* name)
{
    StartRecord& record = startRecord();
    std::snprintf(record.step.data(), record.step.size(), "%s", name);
    record.detail[0] = record.further[0] = '\0';
}

}  // namespace

// --- the creator -------------------------------------------------------------------------------------------------

int CMixer::nInstanceCount = 0;

CMixer::CMixer()
{
    SetOperationPhase(OP_MIXER_CTOR);
    if (nInstanceCount > 0) {
        io::printf("\n\n***second instance of CMixer denied!***\n\n");
        return;
    }
    DebugInit();
    traceStart(1, "CMixer::CMixer()\n");
    if (startRecord().step[0] != '\0')  // a board that starts for the first time has nothing to report
        DebugStartupInfo(0);
    ++nInstanceCount;
    isTheOne = true;
}

CMixer::~CMixer()
{
    if (!isTheOne)
        return;
    endTasks();
    removeFiles();
    deleteTools();
}

void CMixer::Create()
{
    constexpr int START_BIT = 15;
    StartRecord& record = startRecord();
    record.completion = 0;
    traceStart(1, "STRC-CMixer::Create()\n");
    for (const Phase& phase : PHASES) {
        if (phase.trace != nullptr)
            traceStart(2, "%s", phase.trace);
        if (phase.step != nullptr)
            writeStep(phase.step);
        if (phase.phase != operationPhase)
            SetOperationPhase(phase.phase);
        phase.run();
        if (phase.done != nullptr)
            traceStart(2, "%s", phase.done);
    }
    record.completion = StartRecord::COMPLETE;
    writeStep("End of Creation");
    sysErrorBitSet(START_BIT, 0);
    traceStart(1, "STRC-End of CMixer::Create()\n");
}

int CMixer::GetStatus() const
{
    const CDataBase& database = *CDataBase::GetInstance();
    return CMsgBox::GetInstance() == nullptr || CInitPhase::GetInstance() == nullptr ||
           !database.GetEntry(CAppControl::ADDRESS) || !database.GetEntry(CAppSettings::ADDRESS);
}
