// The screen from the shell: its window, a finger, and a picture of what it shows.
#include "platform/graphics/screen.h"
#include "platform/io/io.h"
#include "platform/kernel/shell.h"

#include <cstdlib>

namespace {

const char* displayName()
{
    for (const char* const variable : {"WAYLAND_DISPLAY", "DISPLAY"})
        if (const char* const name = std::getenv(variable))
            return name;
    return "of this machine";
}

void screenOpen(const char* title)
{
    if (!screen::open(title ? title : "Panel"))
        printErr("can't open the display %s; the panel goes on without a window\n", displayName());
}

// To a path of the machine that the board runs on.
void save(const char* file)
{
    if (!file || !screen::save(screen::picture(), file))
        printErr("screen: can't write %s\n", file ? file : "without a file name, like screen \"panel.png\"");
}

SHELL_COMMAND(screenOpen);
SHELL_COMMAND_AS("screen", &save);
SHELL_COMMAND_AS("touch", &screen::tap);

}  // namespace
