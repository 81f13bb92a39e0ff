#include "com/core/phases.h"

#include "platform/io/io.h"
#include "platform/kernel/kernel.h"

EOpPhase operationPhase = OP_START_MIXER;

namespace {

struct Phase {
    EOpPhase value;
    const char* name;
};

constexpr Phase phases[] = {
#define PHASE(name) \
    {               \
        name, #name \
    }
    PHASE(OP_START_MIXER),
    PHASE(OP_INSTALL_CHECK),
    PHASE(OP_MIXER_CTOR),
    PHASE(OP_CREATE_ERROR_BOX),
    PHASE(OP_INSTALL_EVNT_MGRS),
    PHASE(OP_CREATE_LOG_OUTMAP),
    PHASE(OP_HWACCESS_INIT),
    PHASE(OP_CREATE_TOOL_OBJECTS),
    PHASE(OP_CREATE_VIDEO_OBJECTS),
    PHASE(OP_INIT_TOOL_OBJECTS),
    PHASE(OP_INIT_VIDEO_OBJECTS),
    PHASE(OP_INIT_ENVIRONMENT_SETTINGS),
    PHASE(OP_INIT_APPLICATION_SETTINGS),
    PHASE(OP_MAKE_OBJECTS_KNOWN),
    PHASE(OP_CHECK_VIDEO_OBJECTS),
    PHASE(OP_CHECK_APPLICATION_OBJECTS),
    PHASE(OP_CHECK_DATA_CONSISTENCE),
    PHASE(OP_DRIVE_ENVIR_AND_APPLI),
    PHASE(OP_INSTALL_RAM_FILES),
    PHASE(OP_CHECK_OBJECTS),
    PHASE(OP_DRIVE_VIDEO_OBJECTS),
    PHASE(OP_CREATE_LOOKUP_TABLES),
    PHASE(OP_PERIODIC_REFRESH_HW),
    PHASE(OP_LOAD_DPM_EFFECTS),
    PHASE(OP_SPAWN_AND_START_TASKS),
    PHASE(OP_BOOT),
    PHASE(OP_I_TRY),
    PHASE(OP_INIT),
    PHASE(OP_NORMAL),
#undef PHASE
};

}  // namespace

void SetOperationPhase(EOpPhase phase)
{
    operationPhase = phase;
    PrintOperationPhase(phase);
}

void awaitNormalOperation(int patienceSeconds)
{
    constexpr int PARTS = 20;  // of a second
    for (int left = patienceSeconds * PARTS; left > 0 && operationPhase != OP_NORMAL; --left)
        taskDelay(sysClkRateGet() / PARTS);
}

void PrintOperationPhase(EOpPhase phase)
{
    for (const Phase& known : phases)
        if (known.value == phase) {
            io::printf("\n---operationPhase = %i, %s---\n", phase, known.name);
            return;
        }
    io::printf("\n---operationPhase = %i, (undefined in Main)---\n", phase);
}
