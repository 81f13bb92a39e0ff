// Touch screen and panel from the shell: their windows, pictures of both, a finger on the screen, and a list of all
// that hands can work on the panel.
#include "platform/graphics/panel_picture.h"
#include "platform/graphics/screen.h"
#include "platform/io/io.h"
#include "platform/kernel/shell.h"

#include <cstdlib>
#include <utility>

namespace {

// --- a finger ----------------------------------------------------------------------------------------------------

void touch(int x, int y)
{
    if (x < 0 || x >= screen::WIDTH || y < 0 || y >= screen::HEIGHT)
        printErr("touch: %d,%d is beside the screen, which has %d by %d places\n", x, y, screen::WIDTH, screen::HEIGHT);
    else
        screen::tap(x, y);
}

// --- windows and pictures ----------------------------------------------------------------------------------------

const char* displayName()
{
    for (const char* const variable : {"WAYLAND_DISPLAY", "DISPLAY"})
        if (const char* const name = std::getenv(variable))
            return name;
    return "of this machine";
}

void screenOpen(const char* title)
{
    static std::string last = "Panel";
    if (*title)
        last = title;
    if (!screen::open(last.c_str()))
        printErr("can't open the display %s; the panel goes on without a window\n", displayName());
}

// Pictures go to a path of the machine that the board runs on.
template <class Write>
void save(const char* command, const char* file, Write write)
{
    if (!*file)
        printErr("%s: can't write without a file name, like %s \"panel.png\"\n", command, command);
    else if (screen::settle(); !write())
        printErr("%s: can't write %s\n", command, file);
}

void saveScreen(const char* file)
{
    save("screen", file, [=] { return screen::save(screen::picture(), file); });
}

void picture(const char* file)
{
    save("picture", file, [=] {
        panel::Picture picture(electronics::frontPanel(), 1.25);
        picture.update();
        return cairo_surface_write_to_png(picture.surface(), file) == CAIRO_STATUS_SUCCESS;
    });
}

// --- what hands can work, line by line as it lies on the panel -----------------------------------------------------

// The command that does it; null for what is only seen.
const char* commandFor(electronics::Kind kind)
{
    switch (kind) {
    case electronics::Kind::key:
        return "press";
    case electronics::Kind::digipot:
        return "turn";
    case electronics::Kind::fader:
        return "move";
    default:
        return nullptr;
    }
}

void keys()
{
    constexpr int PER_LINE = 9;
    const electronics::FrontPanel& panel = electronics::frontPanel();
    int section = -1, line = -1, column = 0;
    const char* command = nullptr;
    for (const panel::Control& control : panel::layOut(panel).controls) {
        const char* const own = commandFor(control.kind);
        if (!own)
            continue;
        if (std::exchange(section, control.address >> 8) != control.address >> 8) {
            io::printf("%s%s", column ? "\n" : "", electronics::sectionName(panel, section).c_str());
            command = nullptr;
        }
        const bool isOther = std::exchange(command, own) != own;
        const bool isNext = std::exchange(line, control.box.y) != control.box.y || isOther;
        column = isNext || column == PER_LINE ? 0 : column;
        if (column++ == 0)
            io::printf("\n  %-5s", own);
        io::printf("  0x%04X %-9s", control.address, panel.name(control.kind, control.address).c_str());
    }
    io::printf("\n");
}

SHELL_COMMAND(screenOpen);
SHELL_COMMAND_AS("screen", &saveScreen);
SHELL_COMMAND(picture);
SHELL_COMMAND(touch);
SHELL_COMMAND(keys);

}  // namespace
