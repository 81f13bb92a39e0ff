// The update of the boards' programmable logic. It needs all of the device, so the master restarts the device into it.

#include "installation/slave/logic.h"
#include "installation/slave/slave.h"
#include "platform/board/sys.h"
#include "platform/io/io.h"
#include "platform/kernel/shell.h"

static constexpr u32 RESTARTED_FOR_LOGIC = 0x40, IS_FORCED = 0x80;  // of the general-purpose register

void CSlave::tellLogic(Y2YCommand what, s32 value, s32 failure, const std::string& part) const
{
    constexpr std::size_t LONGEST = 31;
    const u32 master = SRAM->masterAddress;  // who asked for the restart
    std::array<u8, 3 * sizeof(Stored<s32>) + LONGEST + 1> data{};
    Writer writer(data);
    writer.put(Stored<s32>(value));
    writer.put(Stored<s32>(failure));
    writer.put(Stored<s32>(0));
    if (part.size() <= LONGEST)
        writer.putBytes({reinterpret_cast<const u8*>(part.data()), part.size()});
    writer.put(u8{0});
    if (master != 0)
        send(Y2Y_INFORMATION, what, {.address = master}, std::span<const u8>(writer.written()));
}

// False when nobody lets it go on: then the device works as it is.
bool CSlave::updateLogicAfterRestart()
{
    constexpr int PANEL = 2, PATIENCE_SECONDS = 30;
    const bool isForced = (sysGPRGet() & IS_FORCED) != 0;
    bool isWanted = true;
    tellLogic(Y2Y_LOGIC_STATE, 0);
    if ((sysDeviceGroupGet() & 0xFF) == PANEL) {
        io::printf("Waiting for GUI ...\n");
        isWanted = semTake(goOn, PATIENCE_SECONDS * sysClkRateGet()) == OK;
        io::printf(isWanted ? "GUI up and running.\n" : "ERROR: timeout waiting for GUI.\n");
    }
    sysGPRSet(sysGPRGet() & ~(RESTARTED_FOR_LOGIC | IS_FORCED));
    if (!isWanted)
        return false;
    status |= SLAVE_UPDATES_LOGIC;
    tell(Y2Y_COMMON_STATUS);
    io::printf("Y2YSlave: starting CPLD update ...\n");
    const int failure = updateLogic(isForced);
    status &= ~SLAVE_UPDATES_LOGIC;  // it may be switched off again
    tell(Y2Y_COMMON_STATUS);
    tellLogic(Y2Y_LOGIC_STATE, failure == LOGIC_NO_FAILURE ? 1 : -1, failure);
    return true;
}

int CSlave::updateLogic(bool isForced)
{
    const std::string directory = "/flash";
    const LogicPlan plan = planLogic(directory, isForced);
    for (const LogicUpdate& update : plan.updates) {
        const std::string firmware = directory + "/firmware/", image = firmware + update.image();
        const int sum = sysFilesumGet(image.c_str());
        if (sum < 1)
            return LOGIC_NO_IMAGE;
        if (sum != sysCSGet((firmware + update.image("cs")).c_str()))
            return LOGIC_WRONG_CHECKSUM;
        if (const int failure = program(image, update.image()); failure != LOGIC_NO_FAILURE)
            return failure;
        if (!writeIdentity(update.board, update.before, update.after))
            return LOGIC_NO_IDENTITY;
    }
    return plan.failure;
}

int CSlave::program(const std::string& image, const std::string& part)
{
    constexpr int PROGRAMMING_MODULE = 594;
    constexpr const char* PROGRESS_TASK = "tY2YCPLDPrss";
    if (sysModuleLoad(PROGRAMMING_MODULE) != OK)
        io::printf("ERROR: loading CPLD programming module failed\n");
    void* found = nullptr;
    if (symFindByName(sysSymTbl, "svfProgramCPLD", &found, nullptr) != OK) {
        io::printf("ERROR: symbol \"svfProgramCPLD\" not found\n");
        return LOGIC_NO_MODULE;
    }
    const auto svfProgramCPLD = reinterpret_cast<int (*)(const char*)>(found);

    sysPlxIRDisable(1);
    HWAccessForbidden = 1;  // from now on only short alive requests are answered
    taskDelay(sysClkRateGet());
    semTake(programmed, NO_WAIT);
    programmedPart = part;
    if (taskSpawn(
            PROGRESS_TASK, 198, 0, 4000, +[](CSlave* slave) { slave->logicProgressTask(); }, this) == ERROR)
        io::printf("(CSlave::CPLDSpawnProgressTask) ERROR: taskSpawn '%s' failed.\n", PROGRESS_TASK);
    io::printf("updating CPLD (%s) ...\n", image.c_str());
    const int failure = svfProgramCPLD(image.c_str());
    semGive(programmed);
    HWAccessForbidden = 0;
    sysPlxIRDisable(0);
    return failure;
}

void CSlave::logicProgressTask()
{
    const std::string part = programmedPart;
    void* found = nullptr;
    if (symFindByName(sysSymTbl, "svfGetProgress", &found, nullptr) != OK) {
        io::printf("ERROR: symbol \"svfGetProgress\" not found\n");
        return;
    }
    const auto svfGetProgress = reinterpret_cast<int (*)()>(found);
    for (int percent = 0; percent < 100 && semTake(programmed, sysClkRateGet() / 2) != OK;) {
        percent = svfGetProgress();
        tellLogic(Y2Y_LOGIC_PROGRESS, percent, 0, part);
    }
    tellLogic(Y2Y_LOGIC_PROGRESS, -1);
}
