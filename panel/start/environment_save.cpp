// The settings of the installation, as a file. An operator who turns a knob changes them with every step: the file is
// written once, a second after the last change. It goes to the RAM disk, and from there to flash with the next start.

#include "com/core/database.h"
#include "com/core/event_manager.h"
#include "com/core/start_record.h"
#include "com/core/tasks.h"
#include "com/logs/error_log.h"
#include "com/messages/video_object.h"
#include "com/settings/environment_file.h"
#include "panel/start/mixer.h"
#include "platform/io/io.h"

#include <utility>

static constexpr char FILE_NAME[] = "/ramdisk/envir_cp.ini", DRAFT[] = "/ramdisk/environ.tmp";

SEM_ID global_semEnvSave = nullptr;
static SEM_ID oneAtATime = nullptr;  // the task writes the file, and who brings it to another device
static bool isLoaded = false;        // it belongs to the next start

static void requestSave(Arg, Arg, Arg) { semGive(global_semEnvSave); }

void subscribeEnvironmentSave()
{
    noteStartDetail("pcTasks->InitSemaphores");
    global_semEnvSave = semBCreate(SEM_Q_PRIORITY, SEM_EMPTY);
    oneAtATime = semMCreate(SEM_Q_PRIORITY | SEM_DELETE_SAFE);
    CEventManager::GetInstance()->CallByEvent(EV_SAVE_ENVIRONMENT, requestSave);
}

// --- writing -----------------------------------------------------------------------------------------------------

static constexpr const char* WHERE = "CMixer :: WriteEnvironmentSettings";

// The model may change between two sections, but not within one.
static bool writeSections(std::FILE* file)
{
    bool isGood = std::fputs("device:VQ70 CONTROLPANEL\r\nENVIR_CP.INI\r\nASCII\r\nVERSION:0.0\r\n\r\n", file) >= 0;
    CDataBase::GetInstance()->forEach<CVideoObject>([&](CVideoObject& object) {
        object.traceFrom(12, "%s->SaveEnvironmentSettings..\n", object.GetName());
        int result = 0;
        {
            const ModelLock model;
            result = object.SaveEnvironmentSettings(file);
        }
        object.traceFrom(11, "%s->SaveEnvironmentSettings.. result = %x\n", object.GetName(),
                         static_cast<unsigned>(result));
        isGood &= result >= 0 && (result == 0 || std::fputs("\r\n", file) >= 0);
    });
    return isGood;
}

static bool writeFile()
{
    CErrorBox& box = *CErrorBox::GetInstance();
    std::FILE* const file = io::fopen(DRAFT, "w");
    if (file == nullptr) {
        SYSTEM_ERROR("Error creating /ramdisk/environ.ini\n");
        box.WriteToLogFile("%s: Error creating %s\n", WHERE, FILE_NAME);
        return false;
    }
    bool isGood = writeSections(file);
    if (std::fclose(file) != 0) {
        isGood = false;
        box.WriteToLogFile("%s: EOF on fclose %s \n", WHERE, DRAFT);
    }
    const bool isPlaced = isGood && io::replace(DRAFT, FILE_NAME) == OK;
    if (!isPlaced)
        box.WriteToLogFile("%s: ERROR with %s no RENAME\n", WHERE, DRAFT);
    if (public_pthePanel != nullptr)
        public_pthePanel->traceFrom(10, "%s done\n", WHERE);
    return isPlaced;
}

bool writeEnvironment()
{
    if (public_pthePanel == nullptr)
        return false;
    semTake(oneAtATime, WAIT_FOREVER);
    const bool isWritten = !isLoaded && writeFile();
    semGive(oneAtATime);
    return isWritten;
}

bool loadEnvironmentFrom(io::Draft& file)
{
    semTake(oneAtATime, WAIT_FOREVER);
    const bool isPlaced = file.place() == OK;
    isLoaded |= isPlaced;
    semGive(oneAtATime);
    return isPlaced;
}

void keepOwnEnvironment()
{
    if (std::exchange(isLoaded, false))
        semGive(global_semEnvSave);
}

// --- the task ----------------------------------------------------------------------------------------------------

static void copyToFlash()
{
    constexpr const char* TASK = "int CMixerSaveEnvSettings (CMixer *)";
    struct stat file {};
    if (io::stat(FILE_NAME, &file) != OK || file.st_size == 0)
        return;
    if (profileDebug > 0)
        io::printf("\n%s: found %s", TASK, FILE_NAME);
    if (CopyEnvironmentToFlash(FILE_NAME) != OK) {
        CErrorBox::GetInstance()->WriteToLogFile("%s: could not copy %s to flash\n", TASK, FILE_NAME);
        return;
    }
    if (profileDebug > 0)
        io::printf("%s: copied %s to flash\n", TASK, FILE_NAME);
    io::remove(FILE_NAME);
}

void saveEnvironmentTask()
{
    copyToFlash();
    while (semTake(global_semEnvSave, WAIT_FOREVER) == OK) {
        while (semTake(global_semEnvSave, sysClkRateGet()) == OK) {
        }
        writeEnvironment();
    }
}
