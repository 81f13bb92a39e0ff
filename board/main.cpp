// The program: switches the board on, loads the panel's software, and carries out the lines that are typed.
//
// After a reset the process replaces itself, so that all of the software begins anew, with the same input and output,
// on the same folder.
#include "board/checks.h"
#include "board/input.h"
#include "board/modules.h"
#include "board/options.h"
#include "board/peer.h"
#include "com/core/phases.h"
#include "com/network/device_table.h"
#include "platform/board/outside.h"
#include "platform/board/settings.h"
#include "platform/board/sys.h"
#include "platform/electronics/front_panel.h"
#include "platform/io/device.h"
#include "platform/kernel/host.h"
#include "platform/kernel/shell.h"
#include "platform/net/lan.h"
#include "platform/net/net.h"

#include <algorithm>
#include <atomic>
#include <csignal>
#include <cstdio>
#include <cstring>
#include <fcntl.h>
#include <stdexcept>
#include <unistd.h>

namespace {

constexpr int RESET = 0x100;  // a run that a reset ended answers this and the reset's code
constexpr int BAD_START = 2;

[[noreturn]] void end(int result)
{
    board::closeInput();
    io::consoleFlush();
    std::_Exit(result);  // threads may still wait for input
}

std::atomic<bool> isEnded = false;  // by a signal: a reset at the same moment does not bring the board back

// Who starts the board may have closed its input or output. The next file to be opened, such as the kept memory, would
// take that place, and what is printed would go into it.
void keepStandardPlaces()
{
    for (const int place : {0, 1, 2})
        if (fcntl(place, F_GETFD) < 0)
            (void)!open("/dev/null", O_RDWR);  // takes the lowest free place, which is this one
}

// Ctrl-C and SIGTERM end the run as `exit` does; a run that does not end is ended. A second signal says nothing new:
// `timeout` and a terminal that closes send theirs twice.
void watchSignals(const sigset_t& signals)
{
    int number = 0;
    sigwait(&signals, &number);
    isEnded = true;
    kernel::stop(0);
    sleep(5);
    static constexpr char text[] = "board: a task does not give the processor back; ended all the same\n";
    (void)!write(2, text, sizeof text - 1);
    std::_Exit(1);
}

void writeMainframe(const std::string& address)
{
    std::string known;
    if (io::readWhole(board::MAINFRAME_FILE, known) == OK && known == address)
        return;  // also when the disk is full
    if (io::writeWhole(board::MAINFRAME_FILE, address) != OK)
        throw std::runtime_error(std::string("can't write ") + board::MAINFRAME_FILE + ": " + std::strerror(errno));
}

void moveServices(const board::Options& options)
{
    for (const auto& [name, port] : options.services) {
        if (!net::servicePort(name.c_str()))
            throw std::runtime_error("unknown service " + name);
        net::servicePortSet(name.c_str(), port);
    }
}

// Of the panel's software; null when it is not loaded.
void* ofPanel(const char* name)
{
    void* found = nullptr;
    return symFindByName(sysSymTbl, name, &found, nullptr) == OK ? found : nullptr;
}

std::string whyIsolated(const board::Options& options, EDeviceType partner)
{
    constexpr u32 ADDRESS_CONFLICT = 0x2;
    if (sysErrorBitsGet() & ADDRESS_CONFLICT)
        return "Another device has this panel's network or Ethernet address, so the panel has left the network. Start "
               "it with another --address; --set mac= gives it another Ethernet address";
    const std::string mainframe = board::knownMainframe();
    const bool isPanel = partner == DEV_PANEL;
    const std::string found =
        isPanel ? "There is a panel at " + mainframe + " and no mainframe"
                : "The panel has found no mainframe " + (mainframe.empty() ? "" : "at " + mainframe + ' ') + "yet";
    std::string advice = std::string("--mainframe ") + board::STAND_IN + " is a stand-in";
    if (!isPanel && mainframe.starts_with("127."))
        advice = options.hasPeer ? options.folder + "/mainframe.txt may say why the stand-in for it is missing"
                                 : "--no-peer keeps the stand-in for it away";
    return found + ", so the keys do nothing; " + advice;
}

// The commands begin when the panel works with its mainframe, so that the first of them may press a key, and the prompt
// stands below what the panel tells while it starts. Without a mainframe they begin after a while.
//
// A mainframe that has loaded an application meanwhile asks the panel for its part as soon as it works, and the panel
// attaches anew for that.
void waitForPanel(const board::Options& options)
{
    constexpr int ALONE_S = 10, ATTACHING_S = 60;
    constexpr int SETTLED_TICKS = 60;  // lamps and pages show what there is, and the mainframe wants nothing more
    const auto* const phase = static_cast<const EOpPhase*>(ofPanel("operationPhase"));
    const auto partner = [=] {
        return *phase < OP_INIT ? DEV_UNKNOWN : reinterpret_cast<EDeviceType (*)()>(ofPanel("deviceAtMainframe__Fv"))();
    };
    const auto isAttaching = [=] { return partner() != DEV_UNKNOWN && partner() != DEV_PANEL; };
    const auto isWaiting = [=](int ticks) {
        return ticks < ALONE_S * sysClkRateGet() || (ticks < ATTACHING_S * sysClkRateGet() && isAttaching());
    };
    for (int ticks = 0, settled = 0; settled < SETTLED_TICKS && isWaiting(ticks); ++ticks) {
        taskDelay(1);
        settled = !phase || *phase == OP_NORMAL ? settled + 1 : 0;
    }
    if (!phase)
        return;
    if (*phase == OP_NORMAL)
        printErr("\nThe panel is ready. Try \"panel\", \"press 0x0010\" and \"panel\" again; \"help\" names all "
                 "commands.\n");
    else
        printErr("\n%s. \"help\" names all commands.\n", whyIsolated(options, partner()).c_str());
}

int live(board::Options& options, const std::vector<std::string>& modules)
{
    const std::string password = board::settings().text("password");
    net::serversStart(password.empty() ? nullptr : password.c_str());
    const auto input = board::openInput(options.folder);
    if (!input->isTerminal())
        io::consoleAnswers(0);  // a script reads the answers alone
    if (!board::startModules(modules, options.hasScreen))
        return BAD_START;
    waitForPanel(options);
    if (options.hasScreen && !board::hasDisplay() && std::ranges::count(modules, "menukernel"))
        printErr("There are no windows, since neither DISPLAY nor WAYLAND_DISPLAY names a display.\n");
    if (!input->isTerminal())
        io::consoleAnswers(taskIdSelf());
    while (const auto line = input->next()) {
        options.hadInput = true;
        if (shellCall(line->c_str()) != OK && !input->isTerminal())
            options.hadFailure = true;
    }
    if (!options.hadInput && !input->isTerminal())
        semTake(semBCreate(SEM_Q_FIFO, SEM_EMPTY), WAIT_FOREVER);  // nobody has anything to say: the board just runs
    return 0;
}

[[noreturn]] void restart(const char* program, const board::Options& options)
{
    board::closeInput();
    io::consoleFlush();
    std::vector<std::string> arguments = options.forRestart();
    arguments.insert(arguments.begin(), program);
    std::vector<char*> pointers;
    for (std::string& argument : arguments)
        pointers.push_back(argument.data());
    pointers.push_back(nullptr);
    close_range(3, ~0u, CLOSE_RANGE_CLOEXEC);
    execv("/proc/self/exe", pointers.data());
    std::fprintf(stderr, "board: can't start again: %s\n", std::strerror(errno));
    std::_Exit(BAD_START);
}

}  // namespace

int main(int count, char** arguments)
{
    keepStandardPlaces();
    sigset_t signals;
    sigemptyset(&signals);
    for (const int number : {SIGINT, SIGTERM, SIGHUP})
        sigaddset(&signals, number);
    pthread_sigmask(SIG_BLOCK, &signals, nullptr);
    std::signal(SIGPIPE, SIG_IGN);

    board::Options options;
    std::vector<std::string> modules;
    try {
        options = board::readOptions({arguments + 1, arguments + count});
        if (options.folder.empty()) {
            std::fputs(board::usage, stdout);
            return 0;
        }
        modules = board::chooseModules(options.modules);
        moveServices(options);
        board::checkStart(options, modules);
        board::start(options.folder, options.settings);
        board::claimEthernetAddress();
        electronics::frontPanel();
        board::layOutPackages();
        if (!options.mainframe.empty())
            writeMainframe(options.mainframe);
        board::startPeer(options.hasPeer && !options.isRestart, options.folder);
    } catch (const std::exception& fault) {
        std::fprintf(stderr, "board: %s\n", fault.what());
        return BAD_START;
    }
    // Signals wait until the run can be ended.
    const int result = kernel::run({}, [&] {
        kernel::hostThread([=] { watchSignals(signals); }).detach();
        return live(options, modules);
    });
    if (result >= RESET && !isEnded)
        restart(arguments[0], options);
    end(result && result < RESET ? result : options.hadFailure);
}
