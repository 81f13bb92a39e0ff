#pragma once

// Shell commands, symbols and modules.
//
//     SHELL_COMMAND(DevtabShow);                           a free function, beside its definition
//     SHELL_COMMAND_AS("touch", &touchText);               by another name
//     SHELL_VARIABLE(masterDebug);                         an integer that the shell shows and sets
//
// Parameters (up to ten) are integers, bool, enumerations and texts, the result any of these or void. A text that is
// given to a command stays valid to the end of the run; one that isn't given is empty, never null. Of several entries
// with one name the newest holds, or of commands the newest one for such arguments.

#include "platform/kernel/kernel.h"

#include <string_view>
#include <vector>

namespace kernel {

enum class Kind : unsigned char { Nothing, Number, Text, Variable };

template <class T>
constexpr Kind kindOf = std::is_void_v<T>                                            ? Kind::Nothing
                        : std::is_same_v<T, const char*> || std::is_same_v<T, char*> ? Kind::Text
                                                                                     : Kind::Number;

// A command or variable, linked into the shell's table while its module is loaded.
struct Symbol {
    template <class R, class... P>
    Symbol(const char* givenName, R (*function)(P...))
        : name(givenName), address(reinterpret_cast<void*>(function)), caller(&callAs<R, P...>), kind(kindOf<R>)
    {
        unsigned bit = 1;
        ((texts |= kindOf<P> == Kind::Text ? bit : 0, bit <<= 1), ...);
        enter();
    }

    template <class T>
    requires(std::is_integral_v<T> || std::is_enum_v<T>) Symbol(const char* givenName, T* variable)
        : name(givenName), address(variable), kind(Kind::Variable), size(sizeof(T)), isSigned(T(-1) < T(0))
    {
        enter();
    }

    const char* name;
    void* address;
    Caller caller = nullptr;
    Kind kind;           // of the result, or Variable
    unsigned texts = 0;  // one bit for each parameter that is a text
    unsigned char size = 0;
    bool isSigned = false;
    int module = 0;  // how many modules had been loaded by path
    const Symbol* older = nullptr;

private:
    void enter();
};

const Symbol* findSymbol(std::string_view name);  // the newest
int spawnFromShell(FUNCPTR entry, Caller caller, const Arg* arguments);

}  // namespace kernel

#define SHELL_JOIN2(first, second) first##second
#define SHELL_JOIN(first, second) SHELL_JOIN2(first, second)
#define SHELL_COMMAND_AS(name, function) \
    [[maybe_unused]] static const ::kernel::Symbol SHELL_JOIN(shellSymbol, __COUNTER__)(name, function)
#define SHELL_COMMAND(function) SHELL_COMMAND_AS(#function, &function)
#define SHELL_VARIABLE(variable) SHELL_COMMAND_AS(#variable, &variable)

// Carries out one line in the calling task; ERROR for an unknown name. What the shell shows as the result goes to
// `answer`, or to the console without one.
int shellCall(const char* line, std::string* answer = nullptr);

// The names of all commands and variables that begin so, sorted.
std::vector<std::string> shellNames(std::string_view beginning = {});

// A task with the shell's settings: a name of its own, priority 200, stack 20000.
template <class R, class... P, class... A>
int shellSpawn(R (*entry)(P...), A... arguments)
{
    Arg values[kernel::mostArguments] = {};
    kernel::Parameters<P...>::store(values, arguments...);
    return kernel::spawnFromShell(reinterpret_cast<FUNCPTR>(entry), &kernel::callAs<R, P...>, values);
}

using SYMTAB_ID = const struct KernelSymbolTable*;
using MODULE_ID = const struct KernelModule*;
using SYM_TYPE = unsigned char;

extern SYMTAB_ID sysSymTbl;   // functions and variables
extern SYMTAB_ID statSymTbl;  // names of error numbers

// The address of a command, a variable or an exported C name in any loaded module, the newest first. The caller casts
// it to the exact type; `type` may be null.
int symFindByName(SYMTAB_ID table, const char* name, void** value, SYM_TYPE* type);
// `name` takes at least 32 characters.
int symFindByValue(SYMTAB_ID table, int value, char* name, int* found, SYM_TYPE* type);

// Loads the shared object at a board path; null on failure. Its static constructors run with taskLock and must not
// wait. Modules are never unloaded.
MODULE_ID ld(int symbols, int noAbort, const char* path);
MODULE_ID moduleFindByName(const char* file);  // the name without directory
