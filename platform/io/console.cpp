// The console: where descriptors 0, 1 and 2 lead when nobody has redirected them.
//
// What is printed goes straight to the process's output, so that it is there when the process dies, but never waits for
// a terminal: what that doesn't take is kept and tried again with the next ticks.
#include "platform/io/space.h"

#include "platform/kernel/host.h"

#include <algorithm>
#include <cstring>
#include <poll.h>
#include <unistd.h>

namespace io {
namespace {

// The process's own standard output or error.
class Terminal {
public:
    explicit Terminal(int number) : host(number) {}

    void print(std::string_view text)
    {
        waiting.erase(0, send(waiting));
        if (waiting.empty())
            text.remove_prefix(send(text));
        waiting += text.substr(0, ROOM - waiting.size());
        if (!waiting.empty())
            tryAgain();
    }

    // A terminal that takes nothing any more is given up.
    void flush()
    {
        pollfd ready{host, POLLOUT, 0};
        while (!waiting.empty() && poll(&ready, 1, PATIENCE_MS) == 1)
            waiting.erase(0, send(waiting));
    }

private:
    static constexpr int PATIENCE_MS = 2000;
    static constexpr std::size_t ROOM = 1 << 20;
    static constexpr std::size_t PIECE = 256;  // taken at once by a terminal or pipe that says it is ready

    // Answers how much was taken.
    std::size_t send(std::string_view text) const
    {
        std::size_t sent = 0;
        pollfd ready{host, POLLOUT, 0};
        // A test has no slow terminal, and its clock would run on while it waited for one.
        while (sent < text.size() && poll(&ready, 1, kernel::simulated() ? -1 : 0) == 1) {
            const ssize_t taken = ::write(host, text.data() + sent, std::min(text.size() - sent, PIECE));
            if (taken < 0)
                return errno == EAGAIN || errno == EINTR ? sent : text.size();  // closed: nobody reads it
            sent += std::size_t(taken);
        }
        return sent;
    }

    void tryAgain()
    {
        if (asked)
            return;
        asked = true;
        kernel::interrupt(
            [this] {
                asked = false;
                waiting.erase(0, send(waiting));
                if (!waiting.empty())
                    tryAgain();
            },
            2);
    }

    const int host;
    std::string waiting;
    bool asked = false;
};

struct Console {
    Terminal output{1}, errors{2};
    std::function<void(std::string_view)> watcher;
    int answering = ERROR;  // the task that answers what is typed; ERROR: the output belongs to all
    std::string typed;
    bool attached = false;  // somebody types, or has typed and not yet ended the input
    Typing typing = Typing::ahead;
    bool isFetching = false;  // a line is being read for a task
};

Console& console()
{
    static auto* one = new Console;
    return *one;
}

// The task that gets what is typed: the last that took the input with taskStdSet(0, 0) and still lives, else the
// shell.
int readingTask()
{
    const auto& own = boards()[0].standardOfTask;
    for (auto task = own.rbegin(); task != own.rend(); ++task) {
        if (task->second[0] == 0 && taskIdVerify(task->first) == OK)
            return task->first;
    }
    return taskNameToId("tShell");
}

void fetchLine()
{
    if (std::exchange(console().isFetching, true))
        return;
    kernel::hostThread([] {
        std::string line;
        for (char character = 0; character != '\n' && ::read(0, &character, 1) == 1;)
            line += character;
        consoleFeed(line);
    }).detach();
}

void fetchIfWanted()
{
    if (console().typing == Typing::byLine && console().attached && console().typed.empty())
        fetchLine();
}

class ConsoleFile final : public File {
public:
    bool readable() const override
    {
        if (!mayReadConsole())
            return true;
        return console().typed.empty() ? !console().attached : readingTask() == taskIdSelf();
    }

    void news() { changed(); }

    // Who has asked for a line may have lost it to the task that took the input, and still waits.
    void changeHands()
    {
        fetchIfWanted();
        changed();
    }

    int read(void* to, int count) override
    {
        if (!mayReadConsole())
            return 0;
        fetchIfWanted();
        if (!waitReadable(WAIT_FOREVER))
            return -1;
        const std::size_t taken = console().typed.copy(static_cast<char*>(to), std::size_t(count));
        console().typed.erase(0, taken);
        return int(taken);
    }

    int write(const void* from, int count) override
    {
        const int answering = console().answering;
        const bool isAnswer = answering == ERROR || answering == taskIdSelf() || (answering != 0 && taskStdGet(0) == 0);
        return print(isAnswer ? console().output : console().errors, from, count);
    }

    int ioctl(int request, Argument argument) override
    {
        switch (request) {
        case FIONREAD:
            *argument.to<int>() = mayReadConsole() ? int(console().typed.size()) : 0;
            return 0;
        case FIOFLUSH:
        case FIOSETOPTIONS:
            return 0;
        default:
            return fail(ENOTTY);
        }
    }

    static int print(Terminal& terminal, const void* from, int count)
    {
        const std::string_view text(static_cast<const char*>(from), std::size_t(count));
        if (console().watcher)
            console().watcher(text);
        terminal.print(text);
        return count;
    }
};

class ErrorFile final : public File {
public:
    int write(const void* from, int count) override { return ConsoleFile::print(console().errors, from, count); }
    int ioctl(int request, Argument) override { return request == FIOFLUSH ? 0 : fail(ENOTTY); }
};

void printTo(int stream, std::string_view text) { io::write(stream, text.data(), int(text.size())); }

void log(std::string_view text)
{
    consoleFile(1)->write(text.data(), int(text.size()));
    for (const int fd : std::vector(board().logOutputs))
        io::write(fd, text.data(), int(text.size()));
}

[[gnu::format(printf, 2, 0)]] int format(int stream, const char* text, va_list arguments)
{
    char brief[512];
    va_list again;
    va_copy(again, arguments);
    const int length = std::vsnprintf(brief, sizeof brief, text, arguments);
    if (length < int(sizeof brief)) {
        if (length > 0)
            printTo(stream, {brief, std::size_t(length)});
    } else {
        std::string whole(std::size_t(length), 0);
        std::vsnprintf(whole.data(), whole.size() + 1, text, again);
        printTo(stream, whole);
    }
    va_end(again);
    return length;
}

const struct Farewell {
    ~Farewell() { consoleFlush(); }
} farewell;

// The kernel prints through the console from the moment the module is loaded.
[[maybe_unused]] const int served = (kernel::serve({printTo, log, [](const char* path) { return hostPath(path); }}), 0);

}  // namespace

bool mayReadConsole()
{
    const int task = taskIdSelf();
    return task != 0 && taskHostGet() == 0 && (std::strcmp(taskName(task), "tShell") == 0 || readingTask() == task);
}

std::shared_ptr<File> consoleFile(int number)
{
    static auto* both =
        new std::array<std::shared_ptr<File>, 2>{std::make_shared<ConsoleFile>(), std::make_shared<ErrorFile>()};
    return (*both)[number == 2];
}

int standardOf(int number)
{
    const int own = taskStdGet(number);
    return own == -1 ? board().standard[number] : own;
}

void standardForget(int fd)
{
    for (auto& [host, one] : boards()) {
        for (int number = 0; number < 3; ++number) {
            if (one.standard[number] == fd)
                one.standard[number] = number;
            for (auto& [task, own] : one.standardOfTask)
                own[number] = own[number] == fd ? -1 : own[number];
        }
        std::erase(one.logOutputs, fd);
    }
}

int printf(const char* text, ...)
{
    va_list arguments;
    va_start(arguments, text);
    const int length = format(1, text, arguments);
    va_end(arguments);
    return length;
}

int vprintf(const char* text, va_list arguments) { return format(1, text, arguments); }

int taskStdGet(int number)
{
    const auto own = board().standardOfTask.find(taskIdSelf());
    return own == board().standardOfTask.end() ? -1 : own->second[number];
}

void taskStdSet(int number, int fd)
{
    auto& all = board().standardOfTask;
    // Tasks that ended without putting theirs back; ids don't return.
    std::erase_if(all, [](const auto& own) { return taskIdVerify(own.first) != OK; });
    auto own = all.try_emplace(taskIdSelf(), std::array{-1, -1, -1}).first;
    own->second[number] = fd;
    if (own->second == std::array{-1, -1, -1})
        all.erase(own);
    if (number == 0)
        static_cast<ConsoleFile&>(*consoleFile(0)).changeHands();
}

void consoleWatch(std::function<void(std::string_view)> watcher) { console().watcher = std::move(watcher); }

void consoleAnswers(int task) { console().answering = task; }

void consoleFeed(std::string_view typed)
{
    kernel::interrupt([text = std::string(typed)] {
        console().isFetching = false;
        console().attached = !text.empty();
        console().typed += text;
        static_cast<ConsoleFile&>(*consoleFile(0)).news();
    });
}

void consoleStart(Typing typing)
{
    console().attached = true;
    console().typing = typing;
    if (typing == Typing::byLine)
        return;
    kernel::hostThread([] {
        char typed[1024];
        ssize_t count;
        while ((count = ::read(0, typed, sizeof typed)) > 0)
            consoleFeed({typed, std::size_t(count)});
        consoleFeed({});
    }).detach();
}

void consoleAwait()
{
    while (readingTask() != taskIdSelf())
        taskDelay(1);
}

void consoleFlush()
{
    console().output.flush();
    console().errors.flush();
}

}  // namespace io

int printErr(const char* text, ...)
{
    va_list arguments;
    va_start(arguments, text);
    const int length = io::format(2, text, arguments);
    va_end(arguments);
    return length;
}

int ioGlobalStdGet(int number) { return io::board().standard[number]; }
void ioGlobalStdSet(int number, int fd) { io::board().standard[number] = fd; }

int logFdAdd(int fd)
{
    if (!io::descriptorFile(fd))
        return -1;
    io::board().logOutputs.push_back(fd);
    return 0;
}
