// The panel's tasks, and what each does again and again.

#include "com/core/tasks.h"
#include "com/core/shared_numbers.h"

#include "com/core/database.h"
#include "com/core/event_manager.h"
#include "com/core/phases.h"
#include "com/core/start_record.h"
#include "com/files/application_load.h"
#include "com/logs/error_log.h"
#include "com/messages/command.h"
#include "com/messages/dispatcher.h"
#include "com/messages/drive_demon.h"
#include "com/messages/message_box.h"
#include "com/network/announcement.h"
#include "com/network/attach.h"
#include "com/remote/hap.h"
#include "com/system/task_list.h"
#include "com/tally/gpi.h"
#include "panel/hardware/hardware.h"
#include "panel/hardware/router.h"
#include "panel/remote/satellite_panel.h"
#include "panel/start/mixer.h"
#include "platform/io/io.h"
#include "platform/kernel/shell.h"

#include <iterator>

// Stays open once all tasks are there.
static void passStartGate()
{
    semTake(semBStart, WAIT_FOREVER);
    semGive(semBStart);
}

// --- DriveDemon: what is new in the model is shown ---------------------------------------------------------------

static SEM_ID semBNews = nullptr;

// The demon draws once before the lamps are written, so that what is new doesn't wait for the next time.
static void wakeDriveDemon()
{
    static s64 lastTick = 0;
    if (operationPhase != OP_NORMAL || !CControlpanelHardware::GetInstance()->ScansNextTick() || lastTick == ticksUp())
        return;
    if (panelRouter().hasNews() || cObjectsToDriveList != TBitArray_E_MAX_VID_OBJECTS()) {
        lastTick = ticksUp();
        semGive(semBNews);
    }
}

static void driveDemon()
{
    passStartGate();
    {
        const ModelLock model;
        panelRouter().drawNames();
    }
    while (semTake(semBNews, WAIT_FOREVER) == OK)
        if (operationPhase == OP_NORMAL) {
            const ModelLock model(REQUEST_DRIVE_DEMON);
            driveMarkedObjects();
            panelRouter().drawSections();
        }
}

// --- PActivity: every tick ---------------------------------------------------------------------------------------

// Command sleeps until a datagram comes. Whatever else it has to do is seen here, within a tick.
static void wakeCommand()
{
    CMsgBox& messages = *CMsgBox::GetInstance();
    if (operationPhase != OP_NORMAL || CHAPconv::IsMsgWaiting() || messages.HasFeedback())
        messages.Knock();
}

static void periodicActivity()
{
    CTaskList::GetInstance()->Add("PActivity");
    while (taskDelay(1) == OK) {
        const ModelLock model(REQUEST_PERIODIC);
        CControlpanelHardware::GetInstance()->ProcessInOutmap();
        CGPI::checkAll();
        CEventManager::GetInstance()->TriggerEvent(EV_TICK);
        wakeDriveDemon();
        wakeCommand();
    }
}

// --- Command: the way to the mainframe, and then what comes from the network -------------------------------------

// The menu learns from the panel object whether the panel is connected.
static void tellPhase()
{
    CCommandSender().Send(TO_SELF, AC_EVENT, PanelObject::ADDRESS, PanelObject::OperationPhase,
                          static_cast<u8>(operationPhase));
}

static void handleNetwork()
{
    const int waiting = CMsgBox::GetInstance()->WaitForAMsgOrKnock();
    if (waiting < 0)
        taskDelay(1);
    const ModelLock model(REQUEST_COMMAND);
    CHAPconv::GetInstance()->PollReceiveQueue();
    if (waiting > 0)
        CMsgBox::GetInstance()->RecvMsgFromSocket();
    else
        CMsgBox::GetInstance()->SendFeedback();  // whoever asked waits for it
    wakeDriveDemon();
}

// Whoever wants another attachment changes the phase: it begins anew after the message in hand.
static void command()
{
    CTaskList::GetInstance()->Add("Command");
    passStartGate();
    SetOperationPhase(OP_I_TRY);
    CITry::GetInstance()->ITryStart();
    CITry::GetInstance()->ExecuteITryPhase();
    SetOperationPhase(OP_INIT);
    for (bool isFirst = true;; isFirst = false) {
        CInitPhase::GetInstance()->ExecuteInitPhase();
        {
            const ModelLock model;
            tellPhase();
            CControlpanelHardware::GetInstance()->EnableKeyboard(true);
        }
        if (isFirst)
            semGive(semBStartNOP);
        while (operationPhase == OP_NORMAL)
            handleNetwork();
        const ModelLock model;
        tellPhase();
    }
}

// --- AppLoad -----------------------------------------------------------------------------------------------------

static void loadApplications()
{
    passStartGate();
    if (CAppLoad* const loader = CDataBase::GetInstance()->GetEntry(CAppLoad::ADDRESS))
        loader->LoaderTask();
}

// --- all tasks ---------------------------------------------------------------------------------------------------

namespace {

struct Task {
    const char* name;
    int priority, stack;
    void (*run)();
    int* id = nullptr;
    const char* step = name;  // in the start record
};

// clang-format off
constexpr Task TASKS[] = {
    {"DriveDemon", 143, 20000, driveDemon,       &mainTasks.driveDemon, "FBDemon"},
    {"PActivity",  110, 30000, periodicActivity, &mainTasks.periodic},
    {"Command",    140, 80000, command,          &mainTasks.command},
    {"tSatPanel",  144, 10000, [] { passStartGate(); CSatPanel::run(); }},
    {"AppLoad",    141, 60000, loadApplications, nullptr, "LOADER"},
    {"EnvSave",    254, 20000, [] { passStartGate(); saveEnvironmentTask(); }},
};
// clang-format on

std::array<int, std::size(TASKS)> ids{};

}  // namespace

int spawnTasks()
{
    semBNews = semBCreate(SEM_Q_PRIORITY, SEM_EMPTY);
    int result = OK;
    for (std::size_t i = 0; i < ids.size(); ++i) {
        const Task& task = TASKS[i];
        noteStartDetail("Spawn %s", task.step);
        traceStart(2, "STRC-Spawn %s\n", task.step);
        ids[i] = taskSpawn(task.name, task.priority, 0, task.stack, task.run);
        if (task.id != nullptr)
            *task.id = ids[i];
        if (ids[i] == ERROR) {
            SYSTEM_ERROR("   SYSTEM_ERROR");
            io::printf("CMixer::SpawnAndStartTasks for %s failed!\n", task.name);
            result = ERROR;
        }
    }
    return result;
}

void endTasks()
{
    // Who spawned them is deleted next.
    constexpr const char* OF_OBJECTS[] = {"TFTPLoad", "Diagnosis",  "LanTest",    "tCPFileXfer",
                                          "tEnvXfer", "tAppSavTmp", "tAppDelTmp", "Joystick"};
    for (int& id : ids)
        if (const int task = std::exchange(id, 0); task > 0)
            taskDelete(task);
    for (const char* name : OF_OBJECTS)
        if (const int task = taskNameToId(name); task != ERROR)
            taskDelete(task);
    mainTasks = {};
}

// --- for the shell -----------------------------------------------------------------------------------------------

static void ShowSema()
{
    const std::pair<const char*, SEM_ID> all[] = {
        {"semMVideoObject  ", semMVideoObject}, {"semMAppModify    ", semMAppModify},
        {"semMStateBuffer  ", semMStateBuffer}, {"semBSignalAppLoad", semBSignalAppLoad},
        {"semBStart        ", semBStart},       {"global_semEnvSave", global_semEnvSave},
        {"semBStartNOP     ", semBStartNOP},    {"semBSignalMenu   ", semBSignalMenu},
    };
    io::printf("\n");
    for (const auto& [name, semaphore] : all)
        io::printf("%s=%p\n", name, static_cast<const void*>(semaphore));
}
SHELL_COMMAND(ShowSema);

static void PeriodicTaskLEDDiag(unsigned char)
{
    io::printf("\n+TOP LED----------------------+---------------+-----------+-----------+"
               "\n|tick mod|       |      |       |      | -- X --|           | --- X --- |"
               "\n|10 == 0 |       |      |       |      |  |  |  |  |  |  |  |  |  |  |  |"
               "\n+-----------------------------+---------------+-----------+-----------+");
}
SHELL_COMMAND(PeriodicTaskLEDDiag);
