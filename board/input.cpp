#include "board/input.h"

#include "platform/io/device.h"
#include "platform/kernel/host.h"
#include "platform/kernel/shell.h"

#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <string_view>
#include <unistd.h>
#include <utility>

#include <readline/history.h>
#include <readline/readline.h>

namespace board {

namespace {

constexpr int MOST_HISTORY = 500;

// The console feeds the shell's task, so a command that asks the operator something gets its answer from there too.
int typed(FILE*)
{
    unsigned char character;
    return io::read(0, &character, 1) == 1 ? character : EOF;
}

// --- plain lines ---

class Pipe final : public Input {
public:
    Pipe() { io::consoleStart(io::Typing::byLine); }

    bool isTerminal() const override { return false; }

    std::optional<std::string> next() override
    {
        std::string line;
        int character;
        while ((character = typed(nullptr)) != EOF && character != '\n')
            line += char(character);
        return line.empty() && character == EOF ? std::nullopt : std::optional(line);
    }
};

// --- a terminal ---

// While the shell waits for a key, what others tell takes the line of its prompt. The prompt comes back below, with what
// was typed so far, as soon as they are silent.
class Prompt {
public:
    int key()
    {
        isWaiting = true;
        const int character = typed(nullptr);
        isWaiting = false;
        show();
        return character;
    }

    void giveWay(std::string_view text)
    {
        if (!isWaiting || text.empty())
            return;
        if (!std::exchange(isHidden, true)) {
            (void)!write(1, ERASE.data(), ERASE.size());
            showSoon();
        }
        isSilent = false;
        isLineOpen = text.back() != '\n';
    }

private:
    static constexpr std::string_view ERASE = "\r\033[K";
    static constexpr int SILENCE_TICKS = 20;

    void showSoon()
    {
        kernel::interrupt(
            [this] {
                if (!std::exchange(isSilent, true))
                    showSoon();
                else if (isWaiting)
                    show();
            },
            SILENCE_TICKS);
    }

    void show()
    {
        if (!std::exchange(isHidden, false))
            return;
        if (isLineOpen)
            (void)!write(1, "\n", 1);
        rl_forced_update_display();
    }

    bool isWaiting = false, isHidden = false, isSilent = false, isLineOpen = false;
};

Prompt prompt;

int key(FILE*) { return prompt.key(); }

int isWaiting()
{
    int count = 0;
    io::ioctl(0, FIONREAD, &count);
    return count > 0;
}

char* completion(const char* beginning, int state)
{
    static std::vector<std::string> names;
    if (state == 0)
        names = shellNames(beginning);
    if (names.empty())
        return nullptr;
    char* const name = strdup(names.back().c_str());
    names.pop_back();
    return name;
}

class Terminal final : public Input {
public:
    explicit Terminal(std::string historyFile) : file(std::move(historyFile))
    {
        io::consoleStart(io::Typing::ahead);
        rl_readline_name = "board";
        rl_catch_signals = 0;
        rl_catch_sigwinch = 0;
        rl_getc_function = key;
        rl_input_available_hook = isWaiting;
        rl_variable_bind("keyseq-timeout", "0");
        rl_variable_bind("enable-bracketed-paste", "off");
        rl_completion_entry_function = completion;
        using_history();
        stifle_history(MOST_HISTORY);
        read_history(file.c_str());
        io::consoleWatch([](std::string_view text) { prompt.giveWay(text); });
    }

    bool isTerminal() const override { return true; }

    std::optional<std::string> next() override
    {
        io::consoleAwait();  // until then the terminal edits lines by itself, and ends them with \n
        const std::unique_ptr<char, decltype(&std::free)> line(readline("-> "), std::free);
        if (!line)
            return std::nullopt;
        if (*line) {
            add_history(line.get());
            write_history(file.c_str());
        }
        return line.get();
    }

private:
    const std::string file;
};

}  // namespace

std::unique_ptr<Input> openInput(const std::string& folder)
{
    if (isatty(0) && isatty(1))
        return std::make_unique<Terminal>(folder + "/history.txt");
    return std::make_unique<Pipe>();
}

void closeInput()
{
    if (!(rl_readline_state & RL_STATE_TERMPREPPED))
        return;
    rl_deprep_terminal();
    (void)!write(1, "\n", 1);  // whoever comes next begins below the prompt
}

}  // namespace board
