// A panel that runs, with its mainframe on the same LAN: what a test presses reaches the mainframe, and what the
// mainframe answers lights the lamps.
//
//     TEST_F(RunningPanel, CutsWhenTheOperatorPressesCut)
//     {
//         live([&](peer::Mainframe& mainframe) {
//             ...
//             EXPECT_EQ(mainframe.takeCommands(), "event PP_TRANSI 3\n");
//         });
//     }

#pragma once

#include "com/core/phases.h"
#include "peers/mainframe/mainframe.h"
#include "platform/kernel/shell.h"
#include "tests/com/core/board_test.h"

#include <sys/wait.h>

class RunningPanel : public BoardTest {
protected:
    // The panel lives once in a process, so each life has one of its own, on the same board. Faults that the mainframe
    // finds fail the test.
    void live(const std::function<void(peer::Mainframe&)>& body)
    {
        std::fflush(nullptr);
        const pid_t child = fork();
        if (child == 0) {
            run([&] {
                setup.isLanReliable = lan.lostOf1000 + lan.doubledOf1000 + lan.swappedOf1000 == 0;
                setup.report = [](const std::string& fault) { ADD_FAILURE() << fault; };
                peer::Mainframe mainframe(setup);
                remember(setup.address);
                shellCall("startMixer");
                ASSERT_TRUE(mainframe.waitForPanel(patienceTicks)) << "phase " << operationPhase << '\n' << console;
                taskDelay(1);
                body(mainframe);
            });
            std::fflush(nullptr);
            std::_Exit(HasFailure());
        }
        int status = 0;
        waitpid(child, &status, 0);
        EXPECT_EQ(status, 0) << "see the failure above";
    }

    peer::Mainframe::Setup setup;
    int patienceTicks = 2000;

private:
    static void remember(const char* mainframe)
    {
        std::FILE* const file = io::fopen("/flash/mymf.txt", "w");
        std::fputs(mainframe, file);
        std::fclose(file);
    }
};
