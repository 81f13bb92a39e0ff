// The whole panel, on air as far as it knows, and a device that serves files.

#pragma once

#include "com/core/database.h"
#include "com/core/phases.h"
#include "platform/kernel/shell.h"
#include "platform/net/net.h"
#include "platform/net/transfer.h"
#include "tests/com/core/board_test.h"

class PanelAndServer : public BoardTest {
protected:
    static constexpr const char* SERVER = "10.1.2.9";

    // Servers are first started with nullptr, then, as host 1, with a key once address, volumes
    // and directory are set. The mixer starts back on host 0, and body runs only after 400 ticks
    // and the change to OP_NORMAL.
    int runPanel(const std::function<void()>& body)
    {
        return runToItsEnd([&] {
            net::serversStart(nullptr);
            onServer([&] {
                net::boardAddressSet(SERVER);
                for (const char* volume : {"/apps", "/flash"})
                    io::volumeAdd(volume, {.folder = folder + "/server" + volume});
                tftpdDirectoryAdd("/apps");
                net::serversStart("key");
            });
            shellCall("startMixer");
            taskDelay(400);  // it has announced itself
            SetOperationPhase(OP_NORMAL);
            body();
        });
    }
    static void onServer(const std::function<void()>& body)
    {
        // Host 0 is selected afterwards whatever was selected before, so calls must come from host
        // 0 and not be nested.
        taskHostSet(1);
        body();
        taskHostSet(0);
    }

    template <class Object>
    static Object& object(TCmdDestObj address)
    {
        Object* const found = CDataBase::GetInstance()->GetEntry(address);
        return *found;
    }
    template <class Condition>
    static bool waitUntil(Condition isSo)
    {
        // Gives up after 100000 ticks. The condition is evaluated once more for the result, so it
        // must bear repeated calls.
        for (int ticks = 0; ticks < 100000 && !isSo(); ++ticks)
            taskDelay(1);
        return isSo();
    }
};
