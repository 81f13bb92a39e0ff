// A device at the far end of a serial line, to be played with on a console. It prints the name of its line, which the
// board then takes as its port: ./run --set port1=NAME
#include "peers/devices/bus.h"
#include "peers/devices/device.h"

#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <fcntl.h>
#include <poll.h>
#include <termios.h>
#include <time.h>
#include <unistd.h>

using namespace std::chrono_literals;

namespace {

constexpr const char* USAGE = R"(device satellite          a panel for port 1 or 2
    press GROUP,KEY  hold, release  turn GROUP,DIGIPOT,CLICKS  move GROUP,FADER,4095  learn
    A key does nothing until it has learned a key of the main panel. Type "learn" and "hold 0,3", press the key there,
    and type "release 0,3" and "learn".
device aux                an aux control panel for port 2
    press KEY  choose DELEGATION
    The touch screen has to name its port and the type "serial": Install, Panel, Aux CP. A key does nothing until a
    delegation has a bus: Config, Panel, Aux CP, Modify.
device bus ADDRESS ...    aux control panels on the polled bus, for port 2
    press PANEL,KEY  choose PANEL,DELEGATION
device displays           displays under the monitors, for port 2
)";

std::unique_ptr<device::Plugged> make(int count, char** arguments)
{
    const std::string_view kind = count > 1 ? arguments[1] : "";
    const auto started = u16(time(nullptr));
    if (kind == "satellite")
        return std::make_unique<device::Satellite>(device::Satellite::Size{}, started);
    if (kind == "aux")
        return std::make_unique<device::AuxPanel>(24, 4, started);
    if (kind == "displays")
        return std::make_unique<device::Displays>(started);
    if (kind != "bus" || count < 3)
        return nullptr;
    auto bus = std::make_unique<device::Bus>();
    for (int at = 2; at < count; at++)
        bus->plug(u32(std::strtoul(arguments[at], nullptr, 0)));
    return bus;
}

int openLine()
{
    const int line = posix_openpt(O_RDWR | O_NOCTTY | O_NONBLOCK);
    grantpt(line);
    unlockpt(line);
    // Held open here too, so that the line stays when the board closes its end.
    const int farEnd = open(ptsname(line), O_RDWR | O_NOCTTY);
    termios mode;
    tcgetattr(farEnd, &mode);
    cfmakeraw(&mode);
    tcsetattr(farEnd, TCSANOW, &mode);
    return line;
}

void obey(device::Plugged& device, const char* typed)
{
    char control[20] = "";
    int numbers[3] = {};
    std::sscanf(typed, "%19s %i,%i,%i", control, &numbers[0], &numbers[1], &numbers[2]);
    if (*control && !device.use(control, numbers[0], numbers[1], numbers[2]))
        std::fputs(USAGE, stderr);
}

}  // namespace

int main(int count, char** arguments)
{
    using Clock = std::chrono::steady_clock;
    constexpr auto TICK = 100ms, LONGEST_PAUSE = 10'000ms;
    const auto device = make(count, arguments);
    if (!device) {
        std::fputs(USAGE, stderr);
        return 1;
    }
    std::setvbuf(stdin, nullptr, _IONBF, 0);  // so that poll sees each line
    const int line = openLine();
    std::printf("%s\n", ptsname(line));
    std::fflush(stdout);
    std::string shown;
    pollfd waits[] = {{line, POLLIN, 0}, {0, POLLIN, 0}};
    Clock::time_point next = Clock::now();
    for (;;) {
        poll(waits, 2, int(TICK / 1ms));
        char part[256];
        if (const ssize_t length = read(line, part, sizeof part); length > 0)
            device->take({part, std::size_t(length)});
        if (waits[1].revents) {
            if (!std::fgets(part, sizeof part, stdin))
                return 0;
            obey(*device, part);
        }
        // They tell how long the line has been silent, so a machine that was busy or asleep makes up for them.
        const Clock::time_point now = Clock::now();
        for (next = std::max(next, now - LONGEST_PAUSE); next <= now; next += TICK)
            device->tick();
        const std::string bytes = device->give();
        (void)!write(line, bytes.data(), bytes.size());
        if (const std::string look = device->look(); look != shown) {
            shown = look;
            std::printf("%s\n", look.c_str());
            std::fflush(stdout);
        }
    }
}
