// What can be typed about the screen.
#include "platform/graphics/screen.h"

#include "platform/io/io.h"
#include "platform/kernel/shell.h"

namespace {

void savePicture(const char* file)
{
    if (!file || !screen::save(screen::picture(), file))
        printErr("screen: can't write %s\n", file ? file : "a picture without a name");
}

SHELL_COMMAND_AS("touch", &screen::tap);
SHELL_COMMAND_AS("screen", &savePicture);
SHELL_COMMAND_AS("screenOpen", &screen::open);

}  // namespace
