// The power may go at any moment, and so may the panel's process. What it was storing is there afterwards in its old
// form or in its new one, and nothing else has changed.
//
//     MOMENTS=all test_panel --gtest_filter=PowerCut.*

#include "com/core/phases.h"
#include "com/core/tasks.h"
#include "com/messages/command.h"
#include "com/network/addresses.h"
#include "com/system/system.h"
#include "panel/memory/macros.h"
#include "platform/kernel/shell.h"
#include "platform/net/net.h"
#include "tests/com/core/board_test.h"

#include <atomic>
#include <csignal>
#include <cstdarg>
#include <fstream>
#include <functional>
#include <sstream>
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

    // Cuts the power at each moment while the body runs, always on the same board. Then that board starts again. Before,
    // the body runs once to its end.
    void cutAtEachMoment(const std::function<void()>& prepare, const std::function<void()>& body,
                         const std::function<void(bool isCut)>& look)
    {
        const bool atAll = std::getenv("MOMENTS") != nullptr;
        const fs::path before = folder + ".before";
        live(0, prepare);
        fs::copy(folder, before, fs::copy_options::recursive);
        live(0, body);
        for (int moment = 1; !HasFailure(); moment += atAll ? 1 : 7) {
            SCOPED_TRACE("the power goes with change " + std::to_string(moment));
            fs::remove_all(folder);
            fs::copy(before, folder, fs::copy_options::recursive);
            const bool isCut = !live(moment, body);
            live(0, [&] { look(isCut); });
            if (!isCut)
                break;
        }
        fs::remove_all(before);
    }
};

TEST_F(PowerCut, LeavesTheOldFileOrTheNewOne)
{
    cutAtEachMoment([] { store("Old", "10.1.2.7"); }, [] { store("New", "10.1.2.8"); },
                    [](bool isCut) {
                        taskDelay(100);
                        EXPECT_EQ(operationPhase, OP_INIT);
                        const std::string name(CSystem::GetInstance()->GetDeviceName());
                        const std::string mainframe = contents("/flash/mymf.txt");
                        EXPECT_TRUE(name == "New" || (isCut && name == "Old")) << name;
                        EXPECT_TRUE(mainframe == "10.1.2.8" || (isCut && mainframe == "10.1.2.7")) << mainframe;
                    });
}

// All macros and their attachments, as text.
static std::string allMacros()
{
    std::string all = "macros\n";
    const std::unique_ptr<io::DIR, io::Closer> files(io::opendir(CMaKEMemo::DIRECTORY));
    while (const dirent* entry = files ? io::readdir(files.get()) : nullptr) {
        std::string file;
        io::readWhole((std::string(CMaKEMemo::DIRECTORY) + '/' + entry->d_name).c_str(), file);
        all += entry->d_name + (": " + file);
    }
    return all;
}

TEST_F(PowerCut, LeavesTheOldMacrosOrTheNewOnes)
{
    static constexpr u8 COMMAND[] = {AC_SET_ABSOLUTE << 5 | 4, CD_PP, 1, 1, 7};
    static constexpr char OTHERS[] = "/flash/others", APPLICATION[] = "/appfiles/upk";
    const auto record = [](int macro, int commands) {
        CMaKEMemo& macros = *CMaKEMemo::GetInstance();
        macros.ActivateRecorder(macro, CMaKEMemo::BEGIN);
        for (int i = 0; i < commands; ++i)
            macros.Record(macro, COMMAND);
        macros.ActivateRecorder(macro, CMaKEMemo::END);
    };
    const std::string states = folder + ".states";  // between the steps: a cut may leave no other
    cutAtEachMoment(
        [&] {
            record(5, 3);
            io::writeWhole(OTHERS, contents(APPLICATION));
            CMaKEMemo::GetInstance()->Delete(5);
            record(0, 1);
            record(1, 2);
        },
        [&] {
            const std::function<void()> steps[] = {
                [] {},
                [&] { record(0, 900); },
                [] { CMaKEMemo::GetInstance()->Swap(0, 1); },
                [] { CMaKEMemo::GetInstance()->Rename(1, "OPEN"); },
                [] { io::writeWhole(APPLICATION, contents(OTHERS)); },
            };
            std::string all;
            for (const auto& step : steps) {
                step();
                all += allMacros() + '\n';
            }
            if (lastChange == 0)
                std::ofstream(states) << all;
        },
        [&](bool) {
            std::stringstream known;
            known << std::ifstream(states).rdbuf();
            EXPECT_NE(known.str().find(allMacros() + '\n'), std::string::npos) << allMacros().substr(0, 1000);
        });
    fs::remove(states);
}

}  // namespace
