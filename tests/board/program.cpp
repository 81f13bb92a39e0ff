#include "tests/board/program.h"

#include <fstream>
#include <gtest/gtest.h>
#include <poll.h>
#include <pty.h>
#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

namespace fs = std::filesystem;

static constexpr int PATIENCE_MS = 60'000;

static std::vector<std::string> board(const fs::path& folder, std::vector<std::string> arguments)
{
    arguments.insert(arguments.begin(), {"board", "--folder", folder.string()});
    return arguments;
}

Program::Program(const fs::path& folder, std::vector<std::string> arguments, Console console)
    : Program(board(folder, std::move(arguments)), console)
{
}

Program::Program(std::vector<std::string> command, Console console)
{
    int in[2], out[2];
    if (console == Console::terminal) {
        EXPECT_EQ(openpty(&in[1], &in[0], nullptr, nullptr, nullptr), 0);
        out[0] = dup(in[1]);
        out[1] = dup(in[0]);
    } else {
        EXPECT_TRUE(pipe(in) == 0 && pipe(out) == 0);
    }
    process = fork();
    if (process == 0) {
        setsid();
        dup2(in[0], 0);
        dup2(out[1], 1);
        dup2(out[1], 2);
        close_range(3, ~0u, 0);
        std::vector<char*> pointers;
        for (std::string& argument : command)
            pointers.push_back(argument.data());
        pointers.push_back(nullptr);
        const std::string program = (fs::read_symlink("/proc/self/exe").parent_path() / command[0]).string();
        execv(program.c_str(), pointers.data());
        std::_Exit(127);
    }
    close(in[0]);
    close(out[1]);
    input = in[1];
    output = out[0];
}

Program::~Program()
{
    signal(SIGKILL);
    end();
    close(output);
}

void Program::type(const std::string& text) const
{
    EXPECT_EQ(write(input, text.data(), text.size()), ssize_t(text.size()));
}

std::string Program::until(const std::string& text)
{
    std::size_t found;
    while ((found = printed.find(text)) == printed.npos && more(PATIENCE_MS)) {
    }
    EXPECT_NE(found, printed.npos) << "no \"" << text << "\" in: " << printed;
    const std::string before = printed.substr(0, found == printed.npos ? found : found + text.size());
    printed.erase(0, before.size());
    return before;
}

std::string Program::news()
{
    while (more(0)) {
    }
    return std::exchange(printed, {});
}

std::string Program::rest()
{
    if (input >= 0)
        close(input);
    input = -1;
    while (more(PATIENCE_MS)) {
    }
    return std::exchange(printed, {});
}

void Program::signal(int number) const
{
    if (process > 0)  // any other number means many processes
        kill(process, number);
}

double Program::memoryMB() const
{
    std::ifstream file("/proc/" + std::to_string(process) + "/statm");
    double all = 0, resident = 0;  // in pages
    file >> all >> resident;
    return resident * static_cast<double>(sysconf(_SC_PAGESIZE)) / 1e6;
}

double Program::processorSeconds() const
{
    clockid_t clock;
    timespec used{};
    if (clock_getcpuclockid(process, &clock) == 0)
        clock_gettime(clock, &used);
    return static_cast<double>(used.tv_sec) + static_cast<double>(used.tv_nsec) / 1e9;
}

long Program::wakes() const
{
    constexpr std::string_view NAME = "voluntary_ctxt_switches:";
    long all = 0;
    for (const auto& task : std::filesystem::directory_iterator("/proc/" + std::to_string(process) + "/task")) {
        std::ifstream file(task.path() / "status");
        for (std::string line; std::getline(file, line);)
            if (line.starts_with(NAME))
                all += std::stol(line.substr(NAME.size()));
    }
    return all;
}

int Program::end()
{
    if (input >= 0)
        close(input);
    input = -1;
    int status = -1;
    if (process > 0)
        waitpid(process, &status, 0);
    process = -1;
    return WIFEXITED(status) ? WEXITSTATUS(status) : -1;
}

bool Program::more(int patienceMs)
{
    pollfd ready{output, POLLIN, 0};
    char part[4096];
    if (poll(&ready, 1, patienceMs) != 1)
        return false;
    const ssize_t count = read(output, part, sizeof part);
    if (count > 0)
        printed.append(part, std::size_t(count));
    return count > 0;
}
