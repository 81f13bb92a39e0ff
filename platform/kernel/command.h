#pragma once

// What few need of the shell's commands: a command that doesn't work without its arguments, and calling one by its name.
//
//     SHELL_USAGE(turn, "turn DIGIPOT,CLICKS");   printed when an argument is missing or of the wrong kind

#include "platform/kernel/shell.h"

#include <initializer_list>

// Calls the command of this name, which another module may have; ERROR when there is none. Its result is not shown, and
// arguments that are left out are 0.
int commandCall(const char* name, std::initializer_list<Arg> arguments = {});

namespace kernel {

struct Usage {
    template <class R, class... P>
    Usage(const char* itsCommand, R (*)(P...), const char* itsText)
        : command(itsCommand), text(itsText), parameters(sizeof...(P))
    {
        enter();
    }

    const char* command;
    const char* text;
    int parameters;
    const Usage* older = nullptr;

private:
    void enter();
};

}  // namespace kernel

#define SHELL_USAGE(function, text) static const ::kernel::Usage function##Usage(#function, &function, text)
