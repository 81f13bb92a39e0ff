// Builds the whole panel, phase by phase, and starts its tasks. Whatever fails is logged, and the start goes on.

#pragma once

#include "com/core/objects.h"
#include "platform/kernel/kernel.h"

namespace io {
class Draft;
}

class CMixer : public CObject {
public:
    CMixer();
    ~CMixer() override;

    bool isRefused() const { return !isTheOne; }  // there can be one in a process
    void Create();

    int GetStatus() const override;  // 0: all services exist
    const char* GetName() const override { return "MIXER"; }

private:
    static int nInstanceCount;
    bool isTheOne = false;
};

extern CMixer* public_pthePanel;  // null while the panel's software isn't started

// --- the phases, by file -----------------------------------------------------------------------------------------

void createTools();
void deleteTools();
void connectPorts();   // what the attachment asks of the application, and the model of the panel
bool isNewSoftware();  // another version ran here before: what it left in kept memory is given up

void installFiles();
void removeFiles();

int spawnTasks();  // 0; -1 when one of them is missing, and the others wait for ever
void endTasks();

extern SEM_ID global_semEnvSave;  // given by each change of the installation's settings
void subscribeEnvironmentSave();
void saveEnvironmentTask();
bool writeEnvironment();  // at once; false when the file is still the one before

// The file of another installation takes the place of the panel's own, which isn't written any more: with the next start
// the panel takes it over. Unless the operator thinks better of it.
bool loadEnvironmentFrom(io::Draft& file);
void keepOwnEnvironment();
