// For whoever looks into a running panel from its shell: lists the objects, shows their state, has them trace what they
// do, and puts state back to its defaults.

#include "com/core/database.h"
#include "com/core/event_manager.h"
#include "com/core/paging.h"
#include "com/core/tasks.h"
#include "com/core/text.h"
#include "com/logs/error_log.h"
#include "com/messages/video_object.h"
#include "com/system/task_list.h"
#include "panel/system/lan_test.h"
#include "platform/io/io.h"
#include "platform/kernel/shell.h"

#include <fcntl.h>

// --- finding objects ---------------------------------------------------------------------------------------------

// Goes through the text once: what breaks a match is not tried as the beginning of the next one.
static bool NameFind(std::string_view text, std::string_view pattern)
{
    std::size_t found = 0;
    for (std::size_t i = 0; i < text.size() && found < pattern.size(); ++i)
        found = equalIgnoringCase(text.substr(i, 1), pattern.substr(found, 1)) ? found + 1 : 0;
    return found == pattern.size();
}

static CObject* GetObject(const char* name)
{
    CObject* object = CObject::GetFirstObject();
    while (object != nullptr && !equalIgnoringCase(object->GetName(), name))
        object = object->GetNextObject();
    return object;
}

static CObject* GetObject(int number)  // from 1, in the order of their creation
{
    CObject* object = number > 0 ? CObject::GetFirstObject() : nullptr;
    for (; object != nullptr && number > 1; --number)
        object = object->GetNextObject();
    return object;
}

static void ShowObjects(const char* filter)
{
    const std::string rule(80, '-');
    int count = 0, printed = 0;
    if (CObject::GetFirstObject() == nullptr) {
        io::printf("no objects!\n");
        return;
    }
    io::printf("\n%s\n                          Mixer Objects\n%s\n", rule.c_str(), rule.c_str());
    for (const CObject* object = CObject::GetFirstObject(); object != nullptr; object = object->GetNextObject()) {
        ++count;
        if (!NameFind(object->GetName(), filter))
            continue;
        io::printf("%4i.%-16s [%p]  ", count, object->GetName(), static_cast<const void*>(object));
        if (++printed % 2 == 0)
            io::printf("\n");
    }
    io::printf("\n%i objects count.\n%s\n", count, rule.c_str());
}
static void ShO() { ShowObjects(""); }

// --- what they show of themselves --------------------------------------------------------------------------------

static void show(CObject* object, bool (CObject::*part)(), const char* name)
{
    if (object == nullptr)
        io::printf("\nObject not known !\n");
    else if (!(object->*part)())
        io::printf("\n%s() not implemented for this object !\n", name);
}
static void ShowMenu(const char* name) { show(GetObject(name), &CObject::OnShowMenu, "OnShowMenu"); }
static void ShM(int number) { show(GetObject(number), &CObject::OnShowMenu, "OnShowMenu"); }
static void ShowState(const char* name) { show(GetObject(name), &CObject::OnShowState, "OnShowState"); }
static void ShS(int number) { show(GetObject(number), &CObject::OnShowState, "OnShowState"); }

static int setDebug(CObject* object, unsigned level, unsigned selector)
{
    static constexpr u16 MASKS[16] = {0xFFF0, 0x0010, 0x0020, 0x0040, 0x0080, 0x0100,
                                      0x0200, 0x0400, 0x0800, 0x0000, 0x1000};
    if (object == nullptr)
        return ERROR;
    object->SetDebugLevel(level);
    object->SetDebug(selector < std::size(MASKS) ? MASKS[selector] : selector & 0xFFFF);
    return OK;
}
static int Debug(const char* name, unsigned level, unsigned selector)
{
    return setDebug(GetObject(name), level, selector);
}
static int DebugNo(int number, unsigned level, unsigned selector)
{
    return setDebug(GetObject(number), level, selector);
}
static int DebugOn(const char* name) { return Debug(name, 1, 0xFFFC); }
static int DebugOff(const char* name)
{
    CObject* const object = GetObject(name);
    if (object == nullptr)
        return ERROR;
    object->SetDebugLevel(0);
    return OK;
}

// --- state back to its defaults ----------------------------------------------------------------------------------

static int ClearState(int kind, bool isVerbose)
{
    const char* const name = kind == 'O'   ? "Operational"
                             : kind == 'A' ? "Application"
                             : kind == 'o' ? "Panel Operational"
                             : kind == 'a' ? "Panel Application"
                                           : nullptr;
    const auto tell = [&](const char* format, auto... values) {
        if (isVerbose)
            io::printf(format, values...);
    };
    if (name == nullptr) {
        tell("ClearState <KwType>  // %i = Operational, %i = Application\n", 'O', 'A');
        return 0;
    }
    const ModelLock model;
    const CDataBase& database = *CDataBase::GetInstance();
    if (database.GetEntries().empty())
        return 1;
    tell("Clear all VideoObjects...\n");
    database.forEach<CVideoObject>([&](CVideoObject& object) {
        tell("Clear %s %s\n", name, object.GetName());
        object.SetStateDataToDefault(static_cast<char>(kind));
    });
    tell("Clear DONE. Now Drive all...\n");
    database.forEach<CVideoObject>([&](CVideoObject& object) {
        tell("Drive %s\n", object.GetName());
        object.DriveState();
    });
    tell("Drive DONE\n");
    return 0;
}

// --- output, periodic messages, tasks and memory -----------------------------------------------------------------

static int savedOutput = ERROR, channel = ERROR;

// What is printed reaches the shell of a host on the network.
static int ConnectStdo()
{
    const int output = ioGlobalStdGet(1);
    if (channel != ERROR || output == ERROR)
        return ERROR;
    channel = io::open("/vio/0", O_RDWR);
    if (channel == ERROR)
        return ERROR;
    savedOutput = output;
    ioGlobalStdSet(1, channel);
    return OK;
}

static int DisconnectStdo()
{
    if (channel == ERROR)
        return ERROR;
    ioGlobalStdSet(1, std::exchange(savedOutput, ERROR));
    io::close(std::exchange(channel, ERROR));
    return OK;
}

static int switchPeriodicMessages(bool isOn)
{
    CEventManager* const events = CEventManager::GetInstance();
    if (events == nullptr)
        return ERROR;
    events->TriggerEvent(EV_PERIODIC_MESSAGES, isOn);
    return OK;
}
static int DisablePeriodicMessages() { return switchPeriodicMessages(false); }
static int EnablePeriodicMessages() { return switchPeriodicMessages(true); }

static void TaskListShow() { CTaskList::GetInstance()->Show(); }
static void TaskListSelftest() {}

static int MemShow()
{
    MEM_PART_STATS stats;
    memPartInfoGet(memSysPartId, &stats);
    return stats.freeBytes;
}

// Writes all over the range, so it must be one that nobody uses. Answers the first word that doesn't keep its value.
static Arg MemTest(Arg start, int length)
{
    constexpr Arg WORD = sizeof(u32);
    auto* const first = reinterpret_cast<volatile u32*>(start / WORD * WORD);
    auto* const end = reinterpret_cast<volatile u32*>((start + length) / WORD * WORD);
    const auto firstWrong = [&](auto valueOf) {
        for (auto* word = first; word < end; ++word)
            *word = valueOf(word - first);
        auto* word = first;
        while (word < end && *word == valueOf(word - first))
            ++word;
        return word < end ? word : nullptr;
    };
    io::printf("bit test ... ");
    for (int bit = 0; bit < 32; ++bit) {
        const u32 pattern = 1u << bit;
        if (auto* const wrong = firstWrong([&](Arg) { return pattern; })) {
            io::printf("Error at 0x%lx mask=0x%-8.8x\n", reinterpret_cast<Arg>(wrong), pattern);
            return reinterpret_cast<Arg>(wrong);
        }
    }
    io::printf("passed.\naddress test ... ");
    if (auto* const wrong = firstWrong([&](Arg place) { return static_cast<u32>(length - place); })) {
        io::printf("Error at 0x%lx\n", reinterpret_cast<Arg>(wrong));
        return reinterpret_cast<Arg>(wrong);
    }
    io::printf("passed.\n");
    return 0;
}

static void HwTest() { io::printf("Call CPanelTestModeSet(int) instead !\n"); }
static void HwSwTest() { HwTest(); }

// --- help --------------------------------------------------------------------------------------------------------

static void Help()
{
    io::printf("\n"
               "Help                  Print this list\n"
               "SWVersion             Prints the Version of the application Program\n"
               "ShowObjects           Show all objects (no. and name)derived from CObject \n"
               "ShowMenu     [name]   Show the menu of the object with the name 'name'\n"
               "ShM          [n]      Show the menu of the object with the no. 'n'\n"
               "ShowState    [name]   Show the State of the object with the name 'name'\n"
               "ShS          [n]      Show the State of the object with the no. 'n'\n"
               "ClearState            Clear the State of all videoObjects\n"
               "DebugOn      [name]   old Debug facility\n"
               "DebugOff     [name]   old Debug facility\n"
               "Debug        [name][level][what] new Debug facility\n"
               "                      level=0:off; what=0,1,2..,10:all,TRC1,TRC2,..,FTRC\n"
               "TaskListShow          Show the list of the application tasks.\n"
               "\n");
    if (PressQEnterToQuit())
        return;
    io::printf("ConnectStdo              Send the standard output to the virtual host shell\n"
               "DisconnectStdo           Send the standard output to standart output before ConnectStdo\n"
               "DisablePeriodicMessages  shuts off PING from this device\n"
               "EnablePeriodicMessages   re-enables PING from this device\n"
               "\n"
               "DevtabShow            Print the devicelist with Ethernet Addresses\n"
               "DevtabShow  1         Print the devicelist with Connection Info   \n"
               "DevtabShow 10         Print the devicelist with Ping Statistics   \n"
               "DevtabSetPingInterval [number]  Ping Interval in 0.1 sec resolution.\n"
               "                                0 = Ping OFF\n"
               "DevtabSetPongThreshold [number] no. of missing Pongs before device is deleted\n"
               "                                0 = never delete\n"
               "\n"
               "CMD                   independend command input. CMD<cr> prints usage.\n"
               "                      Is part of 'mainprog'. Should NOT be used in source code.\n"
               "\n");
    if (PressQEnterToQuit())
        return;
    io::printf("ErrorBoxHelp          print more help for error box\n"
               "SniffHelp             print more help for sniffer tool\n"
               "HwTest                Starts the hardware test.\n"
               "EnableButtLog [bool]  Enables the button logging. 1 == enable\n"
               "RepeatButtLog         Plays the button.log file.\n");
    LanTestHelp();
    io::printf("SetErrorBoxMode [n]   Set the error box mode.\n"
               "                      0 = all terminal output off\n"
               "                      1 = print '@' for every syserror, assert or log event\n"
               "                      2 = all terminal output on\n"
               "\n");
}

SHELL_COMMAND(Help);
SHELL_COMMAND(ShowObjects);
SHELL_COMMAND(ShO);
SHELL_COMMAND(ShowMenu);
SHELL_COMMAND(ShM);
SHELL_COMMAND(ShowState);
SHELL_COMMAND(ShS);
SHELL_COMMAND(DebugOn);
SHELL_COMMAND(DebugOff);
SHELL_COMMAND(Debug);
SHELL_COMMAND(DebugNo);
SHELL_COMMAND(ClearState);
SHELL_COMMAND(ConnectStdo);
SHELL_COMMAND(DisconnectStdo);
SHELL_COMMAND(DisablePeriodicMessages);
SHELL_COMMAND(EnablePeriodicMessages);
SHELL_COMMAND(TaskListShow);
SHELL_COMMAND(TaskListSelftest);
SHELL_COMMAND(MemShow);
SHELL_COMMAND(MemTest);
SHELL_COMMAND(HwTest);
SHELL_COMMAND(HwSwTest);
