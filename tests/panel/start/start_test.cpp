// The panel starts, watches over its tasks and keeps its settings, on a board of its own.

#include "com/core/database.h"
#include "com/core/event_manager.h"
#include "com/core/phases.h"
#include "com/core/start_record.h"
#include "com/core/tasks.h"
#include "com/logs/error_log.h"
#include "com/model/aux_crosspoint.h"
#include "com/model/input.h"
#include "com/model/me_settings.h"
#include "com/tally/gpo.h"
#include "panel/settings/environment.h"
#include "panel/start/supervision.h"
#include "panel/start/version.h"
#include "platform/kernel/shell.h"
#include "tests/com/core/board_test.h"

#include <sys/wait.h>

namespace {

struct Start : BoardTest {
    // A panel lives once in a process. In a child each life begins anew, on the same board.
    void live(const std::function<void()>& body)
    {
        std::fflush(nullptr);
        const pid_t child = fork();
        if (child == 0) {
            run([&] {
                sysDebugLevel = debugLevel;
                shellCall("startMixer");
                body();
            });
            std::fflush(nullptr);
            std::_Exit(HasFailure());
        }
        int status = 0;
        waitpid(child, &status, 0);
        EXPECT_EQ(status, 0) << "see the failure above";
    }
    int debugLevel = 0;
};

TEST_F(Start, GoesThroughAllPhasesAndKeepsWhatThisSoftwareLeft)
{
    constexpr const char* NEW = "new SW-Version detected";
    live([&] {
        EXPECT_EQ(operationPhase, OP_BOOT);
        EXPECT_EQ(sysErrorBitsGet() & 0xE000, 0u);
        EXPECT_EQ(console.find("OP_SPAWN_AND_START_TASKS") < console.find("OP_BOOT"), true);
        EXPECT_EQ(console.find("In the last startup phase"), console.npos) << "there was none";
        EXPECT_NE(contents("/ramdisk/error.log").find(NEW), std::string::npos);
        EXPECT_EQ(contents("/ramdisk/error.log").find("Condition"), std::string::npos);
        taskDelay(200);
        EXPECT_EQ(operationPhase, OP_INIT);
        io::remove("/ramdisk/error.log");
        startRecord().completion = 0;
        std::strcpy(startRecord().detail.data(), "PP_KEY1->Init");
    });
    debugLevel = 3;  // the steps are shown, slowly: nobody may begin before all are done
    live([&] {
        EXPECT_LT(console.find("STRC-SpawnAndStartTasks"), console.find("OP_BOOT"));
        EXPECT_LT(console.find("OP_BOOT"), console.find("OP_I_TRY"));
        EXPECT_NE(console.find("In the last startup phase"), console.npos);
        EXPECT_NE(console.find("PP_KEY1->Init"), console.npos);
        EXPECT_EQ(contents("/ramdisk/error.log").find(NEW), std::string::npos);
        shellCall("startMixer");
        EXPECT_GE(operationPhase, OP_BOOT) << "it runs already";
        shellCall("DestroyMixer");
        EXPECT_EQ(taskNameToId("Command"), ERROR);
        operationPhase = OP_NORMAL;
        taskDelay(3000);  // longer than any task sleeps
        takeConsole();
        shellCall("startMixer");
        EXPECT_NE(console.find("second instance of CMixer denied!"), console.npos);
    });
}

// Until a mainframe has told its settings, nothing holds but the defaults, whatever the last mainframe has said.
TEST_F(Start, TheMainframesSettingsBeginWithDefaults)
{
    const struct {
        TCmdDestObj object;
        u8 kw;
        Number start;
    } cases[] = {
        {{CD_INPUT, 7}, CVideoInput::EnvKeyCoupled, CVideoInput::NO_KEY},
        {{CD_INPUT, 7}, CVideoInput::KeyCoupled, CVideoInput::NO_KEY},
        {{CD_INPUT, 7}, CVideoInput::EnvClipHi, 2048},
        {{CD_AUX_BUS, 1}, CAuxCrosspoint::PermanentInput, 0xFFFFFFFF},
        {{CD_PP, 0x40}, CMeMisc::FxSend, 0},
        {{CD_GPO, 1}, CGPO::PulseDuration, 2},
    };
    for (int start = 0; start < 2; ++start)
        live([&] {
            const CDataBase& database = *CDataBase::GetInstance();
            CVideoInput* const source = database.GetEntry({CD_INPUT, 7});
            EXPECT_EQ(source->GetIdent(), "IN07");
            for (const auto& [address, kw, value] : cases) {
                CVideoObject* const object = database.GetEntryVideoObject(address);
                EXPECT_EQ(object->value(kw), value) << object->GetName() << ", keyword " << int{kw};
            }
            for (const auto& [address, kw, value] : cases)
                std::ranges::fill(database.GetEntryVideoObject(address)->record(State::environment), u8{1});
        });
}

TEST_F(Start, SavesTheInstallationOnceASecondAfterTheLastChange)
{
    constexpr const char* FILE_NAME = "/ramdisk/envir_cp.ini";
    live([&] {
        taskDelay(100);
        const auto change = [] {
            const ModelLock model;
            CEventManager::GetInstance()->TriggerEvent(EV_SAVE_ENVIRONMENT);
        };
        change();
        taskDelay(150);
        change();
        taskDelay(150);
        EXPECT_EQ(contents(FILE_NAME), "");
        taskDelay(60);
        const std::string text = contents(FILE_NAME);
        EXPECT_TRUE(text.starts_with("device:VQ70 CONTROLPANEL\r\nENVIR_CP.INI\r\nASCII\r\nVERSION:0.0\r\n\r\n["));
        EXPECT_NE(text.find("[CPENVIR]\r\n"), text.npos);
        EXPECT_TRUE(text.ends_with("\r\n\r\n"));
    });
    live([&] {
        taskDelay(100);
        EXPECT_EQ(contents(FILE_NAME), "");
        EXPECT_NE(contents("/flash/envir_cp.ini").find("[CPENVIR]\r\n"), std::string::npos);
    });
}

TEST_F(Start, SavesItsStateAndResetsWhenATaskHasStopped)
{
    live([&] {
        board::set("dil", "0x10");  // without the reset
        taskDelay(300);
        EXPECT_FALSE(EmergencyFileAvailable());
        // The worst one: it holds the model.
        const int task = taskSpawn(
            "stuck", 150, 0, 20000, +[] {
                const ModelLock model;
                taskSuspend(0);
            });
        taskDelay(400);
        EXPECT_NE(console.find("MainTaskCheck: Task 'stuck' is SUSPENDED!"), console.npos);
        EXPECT_NE(contents("/ramdisk/error.log").find("Task 'stuck' is SUSPENDED or DEAD!"), std::string::npos);
        EXPECT_NE(contents("/flash/pmLogs/error.log").find("saving /ramdisk/error.log"), std::string::npos);
        EXPECT_FALSE(contents("/flash/pmLogs/appli_cp.bin").empty());
        EXPECT_TRUE(EmergencyFileAvailable());
        taskResume(task);
        taskDelay(300);
        takeConsole();
        taskDelay(300);
        EXPECT_EQ(console.find("SUSPENDED"), console.npos);
    });
}

TEST(Version, FitsIntoItsBuffer)
{
    const std::string version = shortVersion();
    EXPECT_TRUE(version.starts_with("SW4410.693-"));
    ASSERT_EQ(version.size(), 20u);
    for (const unsigned long size : {10, 21, 43, 44, 64}) {
        std::string text(size, '?');
        GetSwVersionDateTime(text.data(), size);
        text.resize(std::strlen(text.c_str()));
        EXPECT_EQ(text.size(), size < 21 ? size - 1 : size < 44 ? 20 : 43) << size;
    }
}

}  // namespace
