// What lies around the board: tests, the shell and the program `board` switch it on here, and reach its switches,
// contacts, cables, stick and pointer. All calls but `start` may come from any thread.
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace board {

// Power on, or the start after a reset: to be called before each kernel::run. Lays the folder out with sound defaults
// where something is missing, and writes `lines`, "key=value", into its board.ini first. Throws std::runtime_error,
// with one clear line, when the board can't be started so.
void start(const std::string& folder, const std::vector<std::string>& lines = {});

// Runs the software that came with the board, and is laid out again at each start? What was installed over the network
// must stay as its package was.
bool hasOwnSoftware();

// A key of board.ini, in force at once and until the next start. Throws std::runtime_error for an unknown one.
void set(const std::string& key, const std::string& value);

// The six contacts that steer the panel from outside: bit n-1 is PGIn, 1 active.
void contacts(int bits);
// The six contacts that the panel closes: bit n-1 is PGOn, as last written.
int outputs();

void temperature(int degrees, bool tooHot);
void battery(bool good);

// Plugs a folder of the machine as the USB stick; "" pulls it.
void stick(const std::string& hostDirectory);

// Has this switch board got its logic? Without it the board is dead: no keys, no lamps.
bool hasLogic(int switchBoard);

// A finger on the touch screen, in pixels of its 640 x 480, and a mouse: bits 0, 1 and 2 are the left, right and
// middle button.
void touch(int x, int y, bool down);
void mouse(int dx, int dy, int buttons);

// The other end of a serial port's cable.
class Cable {
public:
    enum class Fault { parity, framing, overrun };

    virtual ~Cable() = default;

    // Reaches the port byte after byte, at its baud rate.
    virtual void send(std::string_view bytes) = 0;
    virtual void sendBreak() = 0;
    virtual void sendError(Fault fault) = 0;

    // Takes the bytes that the port has sent so far, up to its next break.
    virtual std::string take() = 0;
    // Takes a break, if that is what came next.
    virtual bool takeBreak() = 0;
};

// Plugs a cable into a port, 1 to 6, instead of its host device, and keeps it there.
Cable& serial(int port);

// What the panel told the SNMP agent to send, to one trap target. Numbers and texts that a kind does not have are 0
// and empty.
struct Notification {
    enum class Of { module, powerSupply, fans, temperature, reference, device, panel };

    Of of = Of::device;
    int target = 0;  // 0 to 3
    int severity = 0;
    int status = 0;  // of the device and the panel: their state
    int index = 0;
    int unit = 0;  // a module's type index, a power supply's unit
    std::string description{}, description2{}, text{};
};

// All notifications since the last call, the oldest first.
std::vector<Notification> notifications();

}  // namespace board
