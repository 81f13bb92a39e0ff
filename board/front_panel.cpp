// Keys, lamps and displays from the shell: whoever types works the panel with his own hands and sees what it shows.
#include "platform/electronics/front_panel.h"

#include "platform/io/io.h"
#include "platform/kernel/command.h"

#include <algorithm>

using electronics::Address;
using electronics::frontPanel;
using electronics::Kind;

namespace {

// --- hands -------------------------------------------------------------------------------------------------------

void check(bool isThere, const char* what, int address)
{
    if (!isThere)
        printErr("this panel has no %s 0x%04x\n", what, address);
}

// There are few digipots and faders, so the right ones are named.
void check(bool isThere, const char* what, int address, Kind kind)
{
    if (isThere)
        return;
    std::string others;
    for (const Address other : frontPanel().fitted(kind)) {
        char text[8];
        std::snprintf(text, sizeof text, " 0x%04x", other);
        others += text;
    }
    printErr("this panel has no %s 0x%04x, but%s\n", what, address, others.empty() ? " none at all" : others.c_str());
}

// On a busy machine it takes a while until the panel has read what a hand does.
template <class Condition>
void await(Condition isRead)
{
    constexpr int LONGEST_TICKS = 2000;
    for (int ticks = 0; ticks < LONGEST_TICKS && !isRead(); ++ticks)
        taskDelay(1);
}

// Once the panel has read the key, it stays for as long as a finger needs, so that what follows isn't taken for a contact
// that bounces.
bool touch(int key, bool isDown)
{
    constexpr int FINGER_TICKS = 10;
    const bool isThere = frontPanel().key(Address(key), isDown);
    check(isThere, "key", key);
    await([=] { return !frontPanel().isUnread(Kind::key, Address(key)); });
    if (isThere)
        taskDelay(FINGER_TICKS);
    return isThere;
}

void hold(int key) { touch(key, true); }
void release(int key) { touch(key, false); }
void key(int address, bool isDown) { touch(address, isDown); }
void press(int key)
{
    if (touch(key, true))
        touch(key, false);
}

void turn(int digipot, int clicks)
{
    check(frontPanel().turn(Address(digipot), clicks), "digipot", digipot, Kind::digipot);
    await([=] { return !frontPanel().isUnread(Kind::digipot, Address(digipot)); });
}

void move(int fader, int position)
{
    const int wanted = std::clamp(position, 0, electronics::FADER_END);
    if (std::ranges::count(frontPanel().fitted(Kind::fader), fader) == 0)
        return check(false, "fader", fader, Kind::fader);
    await([=] { return electronics::lead(frontPanel(), Address(fader), wanted); });
}

// --- eyes --------------------------------------------------------------------------------------------------------

void lamp(int key) { io::printf("%d\n", bool(frontPanel().lamp(Address(key)))); }

void text(int display) { io::printf("\"%s\"\n", frontPanel().text(Address(display)).c_str()); }

// All that can be seen at one address: how bright the lamp's own colour and its coloured parts are, 0 to 255, the low
// light, 0 to 15, and the display.
void look(int address)
{
    const electronics::Light light = frontPanel().lamp(Address(address));
    io::printf("lamp %d, red %d, green %d, blue %d, low light %d, text \"%s\"\n", light.own, light.red, light.green,
               light.blue, frontPanel().lowLight(Address(address)), frontPanel().text(Address(address)).c_str());
}

char signOf(Address address)
{
    const bool isLit(frontPanel().lamp(address));
    return frontPanel().isHeld(address) ? (isLit ? '@' : 'o') : isLit ? '#' : '.';
}

// Lines of up to `perLine` controls, each where its number puts it.
template <class Show>
void drawLines(const std::vector<Address>& all, int section, int perLine, const char* nothing, Show show)
{
    int line = -1, place = 0;
    for (const Address address : all) {
        if (address >> 8 != section)
            continue;
        const int number = address & 0xFF;
        if (line != number / perLine) {
            io::printf("%s  %04x  ", line < 0 ? "" : "\n", address / perLine * perLine);
            line = number / perLine;
            place = 0;
        }
        for (; place < number % perLine; place++)
            io::printf("%s", nothing);
        show(address);
        place++;
    }
    if (line >= 0)
        io::printf("\n");
}

void panel()
{
    const auto lamps = frontPanel().fitted(Kind::lamp), displays = frontPanel().fitted(Kind::display);
    io::printf("lamps: # lit, . dark, @ and o with the key held\n");
    for (int section = 0, last = -1; section < 0x64; section++) {
        const auto isHere = [=](Address address) { return address >> 8 == section; };
        if (std::ranges::none_of(lamps, isHere))
            continue;
        io::printf("%s%s\n", last < 0 ? "" : "\n", electronics::sectionName(frontPanel(), section).c_str());
        last = section;
        drawLines(displays, section, 16, "     ",
                  [](Address display) { io::printf("%s|", frontPanel().text(display).c_str()); });
        drawLines(lamps, section, 32, " ", [](Address address) { io::printf("%c", signOf(address)); });
    }
}

SHELL_COMMAND(press);
SHELL_COMMAND(hold);
SHELL_COMMAND(release);
SHELL_COMMAND(turn);
SHELL_COMMAND(move);
SHELL_COMMAND(lamp);
SHELL_COMMAND(text);
SHELL_COMMAND(panel);

constexpr const char* KEY_USAGE = "a key is a number, as 0x0005; \"panel\" shows them";
SHELL_USAGE(press, KEY_USAGE);
SHELL_USAGE(hold, KEY_USAGE);
SHELL_USAGE(release, KEY_USAGE);
SHELL_USAGE(lamp, KEY_USAGE);
SHELL_USAGE(text, "a display is a number, as 0x0005; \"panel\" shows them");
SHELL_USAGE(turn, "turn DIGIPOT,CLICKS: both are numbers");
SHELL_USAGE(move, "move FADER,POSITION: both are numbers");

SHELL_COMMAND_AS("panelKey", &key);
SHELL_COMMAND_AS("panelTurn", &turn);
SHELL_COMMAND_AS("panelMove", &move);
SHELL_COMMAND_AS("panelLook", &look);

}  // namespace
