// The shell's own lines: what lies around the board, worked by hand. A module enters its commands beside their
// definitions; what the program itself can do with keys, lamps and the screen is entered here.
#include "platform/board/outside.h"
#include "platform/io/host_files.h"
#include "platform/io/io.h"
#include "platform/kernel/host.h"
#include "platform/kernel/shell.h"

namespace {

void wait(int ticks) { taskDelay(ticks); }

void outputs() { io::printf("%d\n", board::outputs()); }

void battery(bool isGood) { board::battery(isGood); }

void plugStick(const char* folder)
{
    const std::string fault = *folder ? io::hostFolderFault(folder) : "";
    if (fault.empty())
        board::stick(*folder ? io::hostWhole(folder) : "");
    else
        printErr("stick: %s is no folder to work in: %s\n", folder, fault.c_str());
}

void leave() { kernel::stop(0); }

// What is worked by hand comes last: the names before it fill more than a screen.
void help()
{
    std::size_t column = 0;
    for (const std::string& name : shellNames()) {
        column = column + name.size() + 2 > 120 ? 0 : column;
        io::printf("%s%s", column ? "  " : "\n", name.c_str());
        column += name.size() + 2;
    }
    io::printf(
        "\n\n"
        "wait TICKS                    200 are a second\n"
        "press KEY                     by its address, as press 0x0005; also hold KEY and release KEY\n"
        "turn DIGIPOT,CLICKS           to the right; negative to the left. The first one each way is lost, as by hand\n"
        "move FADER,POSITION           0 to 4095\n"
        "lamp KEY                      1 when it is lit\n"
        "text DISPLAY                  its four characters\n"
        "panel                         all lamps and displays\n"
        "keys                          the addresses of all keys, by section\n"
        "picture \"FILE.png\"            the panel as its window shows it\n"
        "contacts BITS                 the six that steer the panel: bit 0 is the first, 1 active\n"
        "outputs                       the six that the panel closes\n"
        "battery 0 or 1                1 is good\n"
        "temperature DEGREES,TOOHOT\n"
        "stick \"DIR\"                   plugs a folder as the USB stick; \"\" pulls it\n"
        "page                          what the touch screen shows: middle, text, value and state of each control\n"
        "touch \"TEXT\"                  a finger on what bears this text; also touch X,Y, 640 by 480\n"
        "home                          leads back to its Home page, as the right mouse button does\n"
        "screen \"FILE.png\"             a picture of what it shows\n"
        "ts TASK                       suspends a task, tr TASK lets it go on, tt TASK shows where it stands\n"
        "sp COMMAND                    carries a command out as a task of its own\n"
        "NAME = VALUE                  sets a variable; its name alone shows it\n"
        "exit\n\n"
        "Arguments are numbers, 'characters' and \"texts\" with commas between them.\n");
}

SHELL_COMMAND(wait);
SHELL_COMMAND_AS("contacts", &board::contacts);
SHELL_COMMAND(outputs);
SHELL_COMMAND(battery);
SHELL_COMMAND_AS("temperature", &board::temperature);
SHELL_COMMAND_AS("stick", &plugStick);
SHELL_COMMAND_AS("exit", &leave);
SHELL_COMMAND(help);

}  // namespace
