// The power may go at any moment, and so may the panel's process. What it was storing is there afterwards in its old
// form or in its new one, and nothing else has changed.
//
//     MOMENTS=all test_panel --gtest_filter=PowerCut.*

#include "com/messages/command.h"
#include "com/core/phases.h"
#include "com/core/tasks.h"
#include "com/network/addresses.h"
#include "com/system/system.h"
#include "platform/kernel/shell.h"
#include "platform/net/net.h"
#include "tests/com/core/board_test.h"

#include <atomic>
#include <csignal>
#include <cstdarg>
#include <sys/syscall.h>
#include <sys/wait.h>
#include <unistd.h>

// --- the disk: what the machine is asked to change, and the moment at which it no longer does ---------------------

static std::atomic<int> changes = 0;
static int lastChange = 0;  // 0: the power stays

static bool isLastChange() { return ++changes == lastChange; }
static void cutPower() { kill(getpid(), SIGKILL); }

// In place of the C library's: half of the last write still reaches the disk.
extern "C" ssize_t write(int file, const void* from, std::size_t count)
{
    struct stat info {};
    const bool isLast = fstat(file, &info) == 0 && S_ISREG(info.st_mode) && isLastChange();
    const long written = syscall(SYS_write, file, from, isLast ? count / 2 : count);
    if (isLast)
        cutPower();
    return written;
}

extern "C" int rename(const char* from, const char* to) noexcept
{
    if (isLastChange())
        cutPower();
    return static_cast<int>(syscall(SYS_rename, from, to));
}

extern "C" int unlink(const char* path) noexcept
{
    if (isLastChange())
        cutPower();
    return static_cast<int>(syscall(SYS_unlink, path));
}

extern "C" int open(const char* path, int flags, ...)
{
    std::va_list arguments;
    va_start(arguments, flags);
    const int mode = (flags & O_CREAT) != 0 ? va_arg(arguments, int) : 0;
    va_end(arguments);
    const int file = static_cast<int>(syscall(SYS_open, path, flags, mode));
    if ((flags & O_TRUNC) != 0 && isLastChange())
        cutPower();
    return file;
}

// --- the panel's lives ---------------------------------------------------------------------------------------------

namespace {

namespace fs = std::filesystem;

class PowerCut : public BoardTest {
protected:
    // False: the power went before the end.
    bool live(int moment, const std::function<void()>& body)
    {
        std::fflush(nullptr);
        const pid_t child = fork();
        if (child == 0) {
            run([&] {
                changes = 0;
                lastChange = moment;
                shellCall("startMixer");
                body();
                lastChange = 0;
            });
            std::fflush(nullptr);
            std::_Exit(HasFailure());
        }
        int status = 0;
        waitpid(child, &status, 0);
        const bool isCut = WIFSIGNALED(status) && WTERMSIG(status) == SIGKILL;
        EXPECT_TRUE(isCut || status == 0) << "see the failure above";
        return !isCut;
    }

    static void store(std::string_view name, const char* mainframe)
    {
        taskDelay(100);
        {
            const ModelLock model;
            CCommandSender().Send(TO_SELF, AC_SET_ABSOLUTE, {CD_SYSTEM, 1}, CSystem::SetDeviceName, name);
            CIPAddress::GetInstance()->WriteNewAddr(CIPAddress::MAINFRAME, net::inet_addr(mainframe));
        }
        taskDelay(300);  // the settings are written a second after the last change
    }
};

TEST_F(PowerCut, LeavesTheOldFileOrTheNewOne)
{
    const bool atAll = std::getenv("MOMENTS") != nullptr;
    const fs::path before = folder + ".before";
    live(0, [] { store("Old", "10.1.2.7"); });
    fs::copy(folder, before, fs::copy_options::recursive);
    for (int moment = 1; !HasFailure(); moment += atAll ? 1 : 7) {
        SCOPED_TRACE("the power goes with change " + std::to_string(moment));
        fs::remove_all(folder);
        fs::copy(before, folder, fs::copy_options::recursive);
        const bool isCut = !live(moment, [] { store("New", "10.1.2.8"); });
        live(0, [&] {
            taskDelay(100);
            EXPECT_EQ(operationPhase, OP_INIT);
            const std::string name(CSystem::GetInstance()->GetDeviceName());
            const std::string mainframe = contents("/flash/mymf.txt");
            EXPECT_TRUE(name == "New" || (isCut && name == "Old")) << name;
            EXPECT_TRUE(mainframe == "10.1.2.8" || (isCut && mainframe == "10.1.2.7")) << mainframe;
        });
        if (!isCut)
            break;
    }
    fs::remove_all(before);
}

}  // namespace
