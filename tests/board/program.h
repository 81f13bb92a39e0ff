// The product's programs as processes, driven as a script or an operator drives them.
#pragma once

#include <filesystem>
#include <string>
#include <sys/types.h>
#include <vector>

// With a pipe or a terminal at its input and output.
class Program {
public:
    enum class Console { pipe, terminal };

    explicit Program(std::vector<std::string> command, Console console = Console::pipe);
    // The program `board`.
    Program(const std::filesystem::path& folder, std::vector<std::string> arguments, Console console = Console::pipe);
    ~Program();
    Program(const Program&) = delete;
    Program& operator=(const Program&) = delete;

    void type(const std::string& text) const;

    // Reads on until the text has come; answers what came up to its end since the last call.
    std::string until(const std::string& text);

    // What has come since the last call, without waiting. Who is never read stops at the next word that it says.
    std::string news();

    // Everything that still comes.
    std::string rest();

    void signal(int number) const;

    // What it has of the machine.
    double memoryMB() const;
    double processorSeconds() const;
    long wakes() const;  // how often its tasks have begun to wait so far

    // How the process ended.
    int end();

private:
    bool more(int patienceMs);

    pid_t process = -1;
    int input = -1, output = -1;
    std::string printed;
};
