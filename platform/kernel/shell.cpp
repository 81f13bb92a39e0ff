/*
 * Carries out lines of text: a command with arguments, the same as a new task behind "sp", the
 * showing or setting of a variable, or one of three short commands for tasks. shellCall reads the
 * first word, looks up its symbol and chooses the way; Line is the position in the text, and
 * whoever reads from it moves it on. Results go into the caller's string if there is one, else
 * they are printed, while complaints are always printed. commandCall runs a command from code and
 * reads no text.
 */
#include "platform/kernel/shell.h"

#include "platform/kernel/command.h"
#include "platform/kernel/processor.h"

#include <cstdlib>
#include <cstring>
#include <deque>
#include <optional>
#include <utility>

using kernel::Kind;
using kernel::Symbol;
using kernel::Usage;

namespace {

struct Value {
    // For a text the address of its first character.
    Arg number = 0;
    bool isText = false;
};

// The head of a list linked through older. It is null before any constructor of a static object
// runs, so enter may be called from those too.
const Usage* newestUsage = nullptr;

// Null when the command may be typed without its arguments.
const Usage* usageOf(const Symbol& command)
{
    // Starts at the newest, so a later usage for the same command hides an earlier one.
    const Usage* usage = newestUsage;
    while (usage && std::string_view(command.name) != usage->command)
        usage = usage->older;
    return usage;
}

bool isWord(char character) { return std::isalnum(static_cast<unsigned char>(character)) || character == '_'; }

// Some commands hand their texts to a task, so all of them are kept.
char* keep(std::string text)
{
    // A deque doesn't move its strings when it grows, so the addresses given out stay valid; in a
    // vector short texts would move. The deque is never destroyed, not even at exit.
    static auto* const texts = new std::deque<std::string>;
    return texts->emplace_back(std::move(text)).data();
}

Arg read(const Symbol& variable)
{
    u64 bits = 0;
    std::memcpy(&bits, variable.address, variable.size);
    // The size must be 1 to 8. A signed byte 0xff is shifted up by 56 and back down, which fills
    // the upper bits with its sign and gives -1; unsigned it stays 255.
    const unsigned unused = 64 - 8 * variable.size;
    return variable.isSigned ? static_cast<Arg>(bits << unused) >> unused : static_cast<Arg>(bits);
}

class Line {
public:
    explicit Line(std::string_view text) : rest(text) {}

    void skip()
    {
        while (!rest.empty() && std::isspace(static_cast<unsigned char>(rest.front())))
            rest.remove_prefix(1);
    }

    bool accept(char character)
    {
        skip();
        if (!rest.starts_with(character))
            return false;
        rest.remove_prefix(1);
        return true;
    }

    bool atEnd()
    {
        skip();
        return rest.empty();
    }

    std::string_view word()
    {
        skip();
        std::size_t length = 0;
        while (length < rest.size() && isWord(rest[length]))
            ++length;
        const std::string_view result = rest.substr(0, length);
        rest.remove_prefix(length);
        return result;
    }

    // A number, a character, a text or the name of a variable; nothing when it is none of them.
    std::optional<Value> value()
    {
        if (accept('"'))
            return text();
        if (accept('\''))
            return character();
        if (!rest.empty() && (std::isdigit(static_cast<unsigned char>(rest[0])) || rest[0] == '-' || rest[0] == '+'))
            return number();
        // The names of commands are no values, and an empty word finds nothing usable either.
        const Symbol* const variable = kernel::findSymbol(word());
        if (!variable || variable->kind != Kind::Variable)
            return std::nullopt;
        return Value{read(*variable)};
    }

private:
    std::optional<Value> text()
    {
        std::string result;
        while (!rest.empty() && rest.front() != '"') {
            // A backslash at the very end of the line stands for itself. Elsewhere it takes the
            // next character along, so \" doesn't end the text.
            const bool isSpecial = rest.front() == '\\' && rest.size() > 1;
            const char character = rest[isSpecial];
            result += !isSpecial ? character : character == 'n' ? '\n' : character == 't' ? '\t' : character;
            rest.remove_prefix(1 + isSpecial);
        }
        if (!accept('"'))
            return std::nullopt;
        return Value{reinterpret_cast<Arg>(keep(std::move(result))), true};
    }

    std::optional<Value> character()
    {
        // The opening quote is gone and no blanks have been skipped since, so ' ' gives a blank. A
        // backslash has no special meaning here.
        if (rest.size() < 2 || rest[1] != '\'')
            return std::nullopt;
        const Value result{rest[0]};
        rest.remove_prefix(2);
        return result;
    }

    std::optional<Value> number()
    {
        // The C functions need a terminating zero, which a view doesn't promise.
        const std::string digits(rest);
        char* end = nullptr;
        // Base 0 reads 0x10 as 16 and 010 as 8. Numbers without a minus are read as unsigned, so
        // that 0xffffffffffffffff gives all bits set instead of stopping at the largest signed
        // number.
        const Value result{static_cast<Arg>(digits[0] == '-'
                                                ? std::strtoll(digits.c_str(), &end, 0)
                                                : static_cast<long long>(std::strtoull(digits.c_str(), &end, 0)))};
        const auto length = static_cast<std::size_t>(end - digits.c_str());
        // Refuses a sign without digits, and words like 12ab as a whole. Behind the last digit of
        // a line stands the zero of the string, which is no word character.
        if (length == 0 || isWord(digits[length]))
            return std::nullopt;
        rest.remove_prefix(length);
        return result;
    }

    std::string_view rest;
};

int refuse(std::string_view what, std::string_view name)
{
    kernel::print(2, std::string(what) + " '" + std::string(name) + "'\n");
    return kernel::fail(KERNEL_NO_OBJECT);
}

void show(std::string text, std::string* answer)
{
    if (answer)
        *answer = std::move(text);
    else
        kernel::print(1, text + "\n");
}

void show(Arg value, std::string* answer)
{
    char text[40];
    // Shows the lower 32 bits in both forms: -1 becomes "-1 (0xffffffff)".
    std::snprintf(text, sizeof text, "%d (0x%x)", static_cast<int>(value), static_cast<unsigned>(value));
    show(text, answer);
}

int handleVariable(const Symbol& variable, Line& line, std::string* answer)
{
    if (line.accept('=')) {
        const std::optional<Value> value = line.value();
        if (!value || value->isText || !line.atEnd())
            return refuse("no number for", variable.name);
        std::memcpy(variable.address, &value->number, variable.size);  // little-endian: the lower bytes
    } else if (!line.atEnd()) {
        return refuse("no command:", variable.name);
    }
    // Read back from the variable, so the answer shows what it holds now: 300 set in a single byte
    // shows 44.
    show(read(variable), answer);
    return OK;
}

// Up to ten arguments separated by commas, with or without brackets around them.
bool readArguments(const Symbol& command, const Usage* usage, Line& line, Arg* arguments)
{
    const bool hasBracket = line.accept('(');
    int count = 0;
    for (; !line.atEnd() && !(hasBracket && line.accept(')')); ++count) {
        if (count > 0 && !line.accept(','))
            return false;
        const std::optional<Value> value = line.value();
        // Bit n of texts says that argument n is a text: with texts 2, (5, "a") fits. Without a
        // usage a plain 0 may stand for a text, and completeTexts replaces it; with one, each kind
        // must match exactly.
        const bool mustBeText = count < kernel::mostArguments && (command.texts >> count & 1);
        if (!value || (mustBeText && !value->isText && value->number != 0) || (usage && value->isText != mustBeText))
            return false;
        // Arguments beyond the tenth are read and counted but not kept. Those not given stay as
        // the caller set them, at 0.
        if (count < kernel::mostArguments)
            arguments[count] = value->number;
    }
    return line.atEnd() && (!usage || count == usage->parameters);
}

// Of several commands with one name, the newest whose texts and numbers stand where these arguments have them.
const Symbol& thatTakes(const Symbol& newest, Line line)
{
    std::vector<bool> given;
    for (line.accept('('); !line.atEnd() && !line.accept(')'); line.accept(',')) {
        const std::optional<Value> value = line.value();
        if (!value)
            return newest;
        given.push_back(value->isText);
    }
    // 5, "a" gives texts 2, and only an equal pattern fits. When none does, or a value can't be
    // read, the newest is answered, and readArguments decides about it.
    for (const Symbol* each = &newest; each; each = each->older) {
        unsigned texts = 0;
        for (std::size_t place = 0; place < given.size(); ++place)
            texts |= given[place] ? 1u << place : 0;
        if (std::string_view(each->name) == newest.name && each->kind != Kind::Variable && each->texts == texts)
            return *each;
    }
    return newest;
}

// Commands need no test for a text that isn't given: it is empty, and never null.
void completeTexts(const Symbol& command, Arg* arguments)
{
    static char none[1];
    // Cleared each time, as a command gets a writable address and may have changed it.
    none[0] = '\0';
    for (int place = 0; place < kernel::mostArguments; ++place)
        if (arguments[place] == 0 && (command.texts >> place & 1) != 0)
            arguments[place] = reinterpret_cast<Arg>(none);
}

int callCommand(const Symbol& command, Line& line, bool asTask, std::string* answer)
{
    Arg arguments[kernel::mostArguments] = {};
    const Usage* const usage = usageOf(command);
    if (!readArguments(command, usage, line, arguments)) {
        if (!usage)
            return refuse("wrong arguments for", command.name);
        kernel::print(2, std::string(usage->text) + '\n');
        return ERROR;
    }
    completeTexts(command, arguments);
    const auto entry = reinterpret_cast<FUNCPTR>(command.address);
    if (asTask) {
        // The task's number is the answer here; what the command itself returns isn't shown.
        const int task = kernel::spawnFromShell(entry, command.caller, arguments);
        show(task, answer);
        return task == ERROR ? ERROR : OK;
    }
    const Arg result = command.caller(entry, arguments);
    if (command.kind == Kind::Number)
        show(result, answer);
    else if (command.kind == Kind::Text && result)
        show(std::string(reinterpret_cast<const char*>(result)), answer);
    return OK;
}

struct TaskCommand {
    std::string_view name;
    int (*carryOut)(int task);
};
constexpr TaskCommand taskCommands[] = {{"ts", &taskSuspend}, {"tr", &taskResume}, {"tt", &tt}};

int callForTask(const TaskCommand& command, Line& line)
{
    const bool hasQuotes = line.accept('"');
    const std::string name(line.word());
    // No name means 0, which stands for the calling task.
    int task = name.empty() ? 0 : taskNameToId(name.c_str());
    // A name comes before a number: only if no task is called "12" is it read as the id 12.
    if (task == ERROR && std::isdigit(static_cast<unsigned char>(name[0])))
        task = static_cast<int>(std::strtol(name.c_str(), nullptr, 0));
    // The command comes last in this condition, so it isn't carried out when the rest of the line
    // is wrong.
    if ((hasQuotes && !line.accept('"')) || !line.atEnd() || command.carryOut(task) == ERROR)
        return refuse("no task", name);
    return OK;
}

}  // namespace

// To be called once for each usage: a second time would close the list to a ring, and a search for
// a missing name would not end.
void kernel::Usage::enter() { older = std::exchange(newestUsage, this); }

int kernel::spawnFromShell(FUNCPTR entry, Caller caller, const Arg* arguments)
{
    static int number = 0;
    const std::string name = "t" + std::to_string(++number);
    return spawn(name.c_str(), 200, 20000, entry, caller, arguments);
}

int shellCall(const char* text, std::string* answer)
{
    if (answer)
        answer->clear();
    Line line(text ? text : "");
    if (line.atEnd() || line.accept('#'))
        return OK;
    std::string_view name = line.word();
    const bool asTask = name == "sp";
    if (asTask)
        name = line.word();
    const Symbol* const symbol = kernel::findSymbol(name);
    if (symbol && symbol->kind != Kind::Variable)
        return callCommand(thatTakes(*symbol, line), line, asTask, answer);
    if (symbol && !asTask)
        return handleVariable(*symbol, line, answer);
    // Reached only when no symbol has the name, or for a variable behind "sp", which is then
    // refused as an unknown command.
    for (const TaskCommand& command : taskCommands)
        if (!asTask && command.name == name)
            return callForTask(command, line);
    return refuse("unknown command", name);
}

int commandCall(const char* name, std::initializer_list<Arg> arguments)
{
    const Symbol* const command = kernel::findSymbol(name);
    if (!command || command->kind == Kind::Variable)
        return kernel::fail(KERNEL_NO_OBJECT);
    Arg all[kernel::mostArguments] = {};
    // The caller must give no more than mostArguments, and of the right kinds, since nothing is
    // compared with the command's texts. What the command returns is dropped.
    std::copy(arguments.begin(), arguments.end(), all);
    completeTexts(*command, all);
    command->caller(reinterpret_cast<FUNCPTR>(command->address), all);
    return OK;
}
