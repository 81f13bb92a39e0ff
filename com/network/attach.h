// Attaches the panel to its mainframe: waits until the mainframe is there, asks it to take the panel, and fetches the
// files that describe the installation. It starts over until it succeeds, and again whenever the panel shall work with
// another mainframe or has lost its own.

#pragma once

#include "com/core/objects.h"
#include "com/messages/messages.h"

#include <string>

class CInitPhase : public CObject {
public:
    static CInitPhase* CreateInstance();
    static CInitPhase* GetInstance();  // null before CreateInstance

    void ExecuteInitPhase();  // the Command task; returns in normal operation

    // All that follows under the model mutex.

    void ConnectMF(u32 mainframe);  // dials it and remembers it
    void RestartPanelRequest();

    // The mainframe takes the panel and gives it a group for what concerns its panels.
    void ConnectMFAckReceived(u32 sender, u32 panelGroup, u8 application);

    bool IsSystemRunning() const { return isRunning; }

    const char* GetName() const override { return "INITPH"; }
    bool OnShowState() override;

private:
    bool attach();
    bool beginOperation();
    bool connect();
    bool loadFiles();
    void loadApplication();
    // clang-format off
    enum Step : u8 {
        NO_CONNECTION, CONNECT_MAINFRAME, WAIT_CONNECT_ACK, SPAWN_LOAD, LOAD_SYSTEM_FILES, RETRY_DELAY, LOAD_ERROR, FINISH,
        SYSTEM_RUNNING, LOAD_SERVER_FILES, WAIT_SERVER_FILES,
    };
    // clang-format on
    void enter(Step step);
    bool refuse(Step reason);
    template <class Condition>
    bool handleMessagesUntil(Condition isDone, int ticks);
    void sendConnect();
    void sendNormalOperation(EMsgBoxAddrKind kind);
    void loadTask();

    bool isRunning = false;
    bool isAcknowledged = false;
    bool isRestarting = false;
    bool areFilesLoaded = false;
    int loadTaskId = 0;
};
