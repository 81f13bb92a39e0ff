// The screen from the shell: its window, a finger, and a picture of what it shows.
#include "platform/graphics/screen.h"
#include "platform/io/io.h"
#include "platform/kernel/shell.h"

namespace {

int screenOpen(const char* title)
{
    if (screen::open(title ? title : "Panel"))
        return OK;
    printErr("screenOpen: this machine has no display\n");
    return ERROR;
}

/// To a path of the machine that the board runs on.
int picture(const char* file)
{
    if (file && screen::save(screen::picture(), file))
        return OK;
    printErr("picture: can't write %s\n", file ? file : "without a file name, like picture \"screen.png\"");
    return ERROR;
}

SHELL_COMMAND(screenOpen);
SHELL_COMMAND(picture);
SHELL_COMMAND_AS("tap", &screen::tap);

}  // namespace
