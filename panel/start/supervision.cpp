#include "panel/start/supervision.h"

#include "com/core/tasks.h"
#include "com/logs/error_log.h"
#include "platform/board/sys.h"
#include "platform/io/io.h"
#include "platform/kernel/shell.h"

#include <algorithm>
#include <array>
#include <span>
#include <vector>

static constexpr int NO_RESET_SWITCH = 0x10;

// --- what is known of tasks in trouble ---------------------------------------------------------------------------

namespace {

struct Trouble {
    int task;
    bool isLowOnStack = false, isHalted = false;
};
std::vector<Trouble> troubles;  // only of living tasks
bool isCodeErrorLogged = false;

Trouble& troubleOf(int task)
{
    const auto known = std::ranges::find(troubles, task, &Trouble::task);
    return known != troubles.end() ? *known : troubles.emplace_back(task);
}

}  // namespace

static bool mayReset() { return (sysDilSwitchGet() & NO_RESET_SWITCH) == 0; }

// Where the task stands, into the error log.
static void traceTask(int task)
{
    const int log = CErrorBox::GetInstance()->GetFileDescriptor(), console = ioGlobalStdGet(2);
    if (log != -1)
        ioGlobalStdSet(2, log);
    tt(task);
    ioGlobalStdSet(2, console);
}

// --- the checks --------------------------------------------------------------------------------------------------

static void reportHalted(const TASK_DESC& task)
{
    SYSTEM_ERROR("%s", "");
    CErrorBox::GetInstance()->WriteToLogFile("%s: Task '%s' is SUSPENDED or DEAD!\n", __FILE_NAME__, task.name.c_str());
    if (std::exchange(troubleOf(task.id).isHalted, true))  // the console repeats what the log has told
        io::printf("\n%s: Task '%s' is %s!\n", "MainTaskCheck", task.name.c_str(),
                   (task.status & TASK_SUSPENDED) != 0 ? "SUSPENDED" : "DEAD");
    EmergencySave();
    traceTask(task.id);
    if (mayReset())
        sysHWReset(0);
}

static void checkStack(const TASK_DESC& task)
{
    constexpr int LEAST_MARGIN = 500;
    constexpr const char* FORMAT = "\n%s: Task '%s' has only %d of %d stack left\n";
    if (task.stackMargin > LEAST_MARGIN && task.stackMargin <= task.stackSize)
        return;
    if (std::exchange(troubleOf(task.id).isLowOnStack, true)) {
        io::printf(FORMAT, "MainTaskCheck", task.name.c_str(), task.stackMargin, task.stackSize);
        return;
    }
    SYSTEM_ERROR("\n");
    CErrorBox::GetInstance()->WriteToLogFile(FORMAT, "MainTaskCheck", task.name.c_str(), task.stackMargin,
                                             task.stackSize);
}

void MainTaskCheck()
{
    std::array<int, 256> ids;
    const int count = taskIdListGet(ids.data(), static_cast<int>(ids.size()));
    if (count <= 0 || count >= std::ssize(ids)) {
        SYSTEM_ERROR("\n");
        CErrorBox::GetInstance()->WriteToLogFile("%s: result of taskIdListGet = %#x\n", "MainTaskCheck", count);
        return;
    }
    const std::span living(ids.data(), static_cast<std::size_t>(count));
    for (const int id : living) {
        TASK_DESC task;
        if (taskInfoGet(id, &task) == ERROR)
            continue;
        if ((task.status & (TASK_SUSPENDED | TASK_DEAD)) != 0)
            reportHalted(task);
        else if (const auto known = std::ranges::find(troubles, id, &Trouble::task); known != troubles.end())
            known->isHalted = false;
        checkStack(task);
    }
    std::erase_if(troubles,
                  [&](const Trouble& known) { return std::ranges::find(living, known.task) == living.end(); });
}

static void setPatience(int ticks)
{
    CErrorBox::SetPatience(ticks);
    ModelLock::SetPatience(ticks);
}

void MainSelfCheck()
{
    constexpr u32 CODE_MODIFIED = 0x800;
    setPatience(20);  // the task in trouble may hold the log or the model
    if ((sysErrorBitsGet() & CODE_MODIFIED) != 0) {
        constexpr const char* TEXT = "loaded Program code was modified!\n";
        if (std::exchange(isCodeErrorLogged, true))
            io::printf("%s", TEXT);
        else
            CErrorBox::GetInstance()->WriteToLogFile("%s", TEXT);
        if (mayReset()) {
            EmergencySave();
            sysHWReset(0);
        }
    }
    MainTaskCheck();
    setPatience(WAIT_FOREVER);
}
SHELL_COMMAND(MainSelfCheck);
SHELL_COMMAND(MainTaskCheck);

// --- its place ---------------------------------------------------------------------------------------------------

static int checkProcessId = -1;

void InstallCheck()
{
    constexpr int NEEDED_STACK = 5000;
    troubles.clear();
    if (checkProcessId != -1) {
        io::printf("%s: Check already installed\n", "InstallCheck");
        return;
    }
    TASK_DESC task;
    const int id = taskNameToId("tLauflicht");
    if (id == ERROR || taskInfoGet(id, &task) == ERROR || task.stackMargin <= NEEDED_STACK)
        return;
    if (sysLauflichtTaskAdd(&checkProcessId, 0, 0, MainSelfCheck, 0, 0) == ERROR)
        io::printf("%s: Check Process not installed\n", "InstallCheck");
}

void DeInstallCheck()
{
    if (checkProcessId == -1)
        return;
    io::printf("%s: De-install Check Process\n", "DeInstallCheck");
    if (sysLauflichtTaskDel(&checkProcessId, MainSelfCheck) == ERROR)
        io::printf("%s: Check Process De-install unsuccessful\n", "DeInstallCheck");
}

// --- the emergency save ------------------------------------------------------------------------------------------

#define FOLDER "/flash/pmLogs"

namespace {

struct Saved {
    const char *source, *target;
    const char* format;  // of the line in the log
};
// The first one stands for all of them.
constexpr Saved SAVED[] = {
    {"/appli/current/state_cp.bin", FOLDER "/state_cp.bin", "saving operational state to %2$s ...\n"},
    {"/appli_cp.bin", FOLDER "/appli_cp.bin", "saving application state to %2$s ...\n"},
    {"/envir_cp.bin", FOLDER "/envir_cp.bin", "saving environment state to %2$s ...\n"},
    {"/ramdisk/error.bak", FOLDER "/error.bak", "saving %1$s to %2$s ...\n"},
    {"/ramdisk/error.log", FOLDER "/error.log", "saving %1$s to %2$s ...\n"},
};

}  // namespace

int localCopy(const char* source, const char* target)
{
    const io::Descriptor from(io::open(source, O_RDONLY));
    if (from < 0) {
        printErr("localCopy: error reading file %s. errno %#x\n", source, errno);
        return 0;
    }
    io::Descriptor to(io::creat(target, O_RDWR));
    if (to < 0) {
        printErr("localCopy: error opening file %s. errno %#x\n", target, errno);
        return 0;
    }
    int copied = 0;
    char block[1024];
    for (int count; (count = io::read(from, block, sizeof block)) > 0; copied += count)
        if (io::write(to, block, count) != count) {
            printErr("copy: error writing file. errno %#x\n", errno);
            return 0;
        }
    return to.close() == OK ? copied : 0;
}

void EmergencySave()
{
    io::mkdir(FOLDER);
    if (EmergencyFileAvailable())
        return;
    CErrorBox& log = *CErrorBox::GetInstance();
    for (const Saved& file : SAVED) {
        char line[160];
        std::snprintf(line, sizeof line, file.format, file.source, file.target);
        log.WriteToLogFile("%s", line);
        log.WriteToLogFile("    %d bytes copied.\n", localCopy(file.source, file.target));
    }
}
SHELL_COMMAND(EmergencySave);

bool EmergencyFileAvailable()
{
    if (sysFileExists(SAVED[0].target) == 0)
        return true;
    RemoveEmergencyFiles();
    return false;
}
SHELL_COMMAND(EmergencyFileAvailable);

void RemoveEmergencyFiles()
{
    for (const Saved& file : SAVED)
        io::remove(file.target);
}
SHELL_COMMAND(RemoveEmergencyFiles);
