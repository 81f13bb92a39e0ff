// How far the panel has come: from the first object to normal operation with its mainframe.

#pragma once

enum EOpPhase : unsigned char {
    OP_START_MIXER = 0,
    OP_INSTALL_CHECK = 1,
    OP_MIXER_CTOR = 2,
    OP_CREATE_ERROR_BOX = 3,
    OP_INSTALL_EVNT_MGRS = 4,
    OP_CREATE_LOG_OUTMAP = 5,
    OP_HWACCESS_INIT = 6,
    OP_CREATE_TOOL_OBJECTS = 10,
    OP_CREATE_VIDEO_OBJECTS = 11,
    OP_INIT_TOOL_OBJECTS = 12,
    OP_INIT_VIDEO_OBJECTS = 13,
    OP_INIT_ENVIRONMENT_SETTINGS = 14,
    OP_INIT_APPLICATION_SETTINGS = 15,
    OP_MAKE_OBJECTS_KNOWN = 16,
    OP_CHECK_VIDEO_OBJECTS = 17,
    OP_CHECK_APPLICATION_OBJECTS = 18,
    OP_CHECK_DATA_CONSISTENCE = 20,
    OP_DRIVE_ENVIR_AND_APPLI = 21,
    OP_INSTALL_RAM_FILES = 22,
    OP_CHECK_OBJECTS = 23,
    OP_DRIVE_VIDEO_OBJECTS = 24,
    OP_CREATE_LOOKUP_TABLES = 30,
    OP_PERIODIC_REFRESH_HW = 31,
    OP_LOAD_DPM_EFFECTS = 32,
    OP_SPAWN_AND_START_TASKS = 35,
    OP_BOOT = 100,    // the tasks run
    OP_I_TRY = 101,   // the panel announces itself
    OP_INIT = 102,    // it attaches to its mainframe
    OP_NORMAL = 103,  // it works with its mainframe
};

extern EOpPhase operationPhase;

void SetOperationPhase(EOpPhase phase);  // and prints it
void PrintOperationPhase(EOpPhase phase);

// Whatever another panel loads makes this one attach anew, which takes half a second.
void awaitNormalOperation(int patienceSeconds = 10);
