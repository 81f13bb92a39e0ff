#include "panel/system/lan_test.h"

#include "com/core/tasks.h"
#include "com/logs/error_log.h"
#include "com/messages/command.h"
#include "com/system/diagnosis.h"
#include "platform/io/io.h"
#include "platform/kernel/shell.h"

#include <algorithm>

// For the shell.
int s_LanMessageLength = 1350;  // no message is longer
int s_SendLanTestLength = 0;
int s_LanTestPeriod = 0;  // ticks between two messages
SHELL_VARIABLE(s_LanMessageLength);
SHELL_VARIABLE(s_SendLanTestLength);
SHELL_VARIABLE(s_LanTestPeriod);

// clang-format off
static constexpr std::string_view TEXT =
    "This text is sent within a LAN test message. The two leading 'xx' characters are replaced with a 16 bit length "
    "information. The maximum size inclusive the 'xx' may not exceed LAN_TEST_MX_MSGLENGTH = 1350 Bytes. This is "
    "checked by the LAN-Test program. For test purposes some test parameters can be modified. Typing 'LanTestHelp' "
    "shows all informations. The control panel sends a check-message to the mainframe CD=0x30, CO=0x04 (Diagnosis_mf) "
    "keyword 0x0B. There a multicast feedback answer is generated. Both transmition directions are controlled by "
    "message verification counters";
// clang-format on
static_assert(TEXT.size() == 579);

struct CLanTest::Message {
    Stored<u16> length = static_cast<u16>(sizeof(Message));  // with these two bytes
    char text[TEXT.size()];

    Message() { TEXT.copy(text, sizeof text); }
};

static CLanTest* instance = nullptr;

CLanTest* CLanTest::GetInstance()
{
    if (instance == nullptr)
        instance = new CLanTest;
    return instance;
}

int CLanTest::DeleteInstance()
{
    const bool isThere = instance != nullptr;
    delete std::exchange(instance, nullptr);
    return isThere;
}

CLanTest::CLanTest()
{
    constexpr int PRIORITY = 139, STACK = 5000;
    s_LanTestPeriod = 10;
    s_LanTestDebug = 2;
    s_SendLanTestLength = sizeof(Message);
    task = taskSpawn(
        "LanTest", PRIORITY, 0, STACK, +[] { LanTestTask(); });
    asserted(task != ERROR, "FALSE");
}

// A task that has the model in its hands gives it back first.
CLanTest::~CLanTest()
{
    if (task != ERROR)
        taskDelete(task);
}

void CLanTest::LanTestTask()
{
    CCommandSender sender;
    Message message;
    while (true) {
        taskDelay(std::max(s_LanTestPeriod, 1));
        const ModelLock model;
        if (s_LanTestDebug > 1) {
            io::printf("\n LAN_TEST_TASK\n send %04x Bytes\n %.*s\n", static_cast<unsigned>(message.length),
                       static_cast<int>(sizeof message.text), message.text);
            s_LanTestDebug = 0;
        }
        const int most = std::min(s_LanMessageLength, static_cast<int>(sizeof message));
        s_SendLanTestLength = std::max(std::min(s_SendLanTestLength, most), static_cast<int>(sizeof message.length));
        message.length = static_cast<u16>(s_SendLanTestLength);
        if (s_LanTestDebug == 1)
            io::printf(" %04x", static_cast<unsigned>(message.length));
        const std::span whole(reinterpret_cast<const u8*>(&message), sizeof message);
        sender.Send(TO_MAINFRAME, AC_SET_ABSOLUTE, CDiagnoseBase::OF_MAINFRAME, CDiagnoseBase::LanTest,
                    whole.first(message.length));
    }
}

// --- for the shell -----------------------------------------------------------------------------------------------

static CLanTest* StartLanTest() { return CLanTest::GetInstance(); }
static int StopLanTest() { return CLanTest::DeleteInstance(); }

void LanTestHelp()
{
    io::printf("\n---LanTestHelp()---\n"
               "StartLanTest          Starts the lan test\n"
               "StopLanTest           Stops  the lan test\n"
               "s_LanTestDebug=2      Single print of the message length and contents\n"
               "s_LanTestDebug=1      Prints a '.' with each received LAN test message\n"
               "s_LanTestDebug=0      Disables '.' outputs\n"
               "s_LanTestPeriod=n     Defines the repeat delay with 'n*5msec'\n"
               "s_SendLanTestLength=n Defines the length of the message to be sent\n");
}
SHELL_COMMAND(StartLanTest);
SHELL_COMMAND(StopLanTest);
SHELL_COMMAND(LanTestHelp);
