// The serial ports. Each has one line at its other end: a device of the machine, a cable that a test holds, or nothing.
//
// Time on the line is kept in nanoseconds and looked at with every tick while something is under way, so that bytes
// take the time of their baud rate on both clocks, however coarse the ticks are.
#include "platform/board/serial.h"

#include "platform/board/outside.h"
#include "platform/board/parts.h"
#include "platform/board/settings.h"
#include "platform/board/sys.h"
#include "platform/io/host_files.h"
#include "platform/kernel/host.h"

#include <algorithm>
#include <atomic>
#include <chrono>
#include <cstring>
#include <deque>
#include <fcntl.h>
#include <fstream>
#include <mutex>
#include <poll.h>
#include <sys/eventfd.h>
#include <sys/ioctl.h>
#include <sys/stat.h>
#include <sys/sysmacros.h>
#include <termios.h>
#include <thread>
#include <unistd.h>
#include <utility>

using namespace std::chrono_literals;

namespace {

constexpr int PORTS = 6;
constexpr int BUFFER = 64;          // bytes that the port takes at a time
constexpr int MOST_RECEIVED = 255;  // bytes in one event
constexpr int BITS_A_BYTE = 10;     // with start and stop bit
constexpr s64 SECOND = 1'000'000'000;
constexpr int BREAK = 0x100, PARITY_FAULT = 0x101, FRAMING_FAULT = 0x102, OVERRUN_FAULT = 0x103;  // beside the bytes

// Bytes and breaks on their way in one direction.
class Wire {
public:
    void put(int symbol, int baud)
    {
        lastArrives = std::max(kernel::now(), lastArrives) + SECOND * BITS_A_BYTE / std::max(baud, 1);
        symbols.push_back({symbol, lastArrives});
    }

    // -1 when nothing has arrived.
    int take()
    {
        if (symbols.empty() || symbols.front().arrives > kernel::now())
            return -1;
        const int symbol = symbols.front().symbol;
        symbols.pop_front();
        return symbol;
    }

    bool isBusy() const { return !symbols.empty(); }
    // The next byte may be given now and still follows the last one without a pause.
    bool takesMore() const { return lastArrives <= kernel::now() + SECOND / sysClkRateGet(); }
    void clear() { *this = Wire(); }

private:
    struct Item {
        int symbol;
        s64 arrives;
    };
    std::deque<Item> symbols;
    s64 lastArrives = 0;
};

// --- a device of the machine ---

speed_t speedOf(int baud)
{
    // clang-format off
    constexpr std::pair<int, speed_t> SPEEDS[] = {
        {300, B300}, {600, B600}, {1200, B1200}, {2400, B2400}, {4800, B4800}, {9600, B9600}, {19200, B19200},
        {38400, B38400}, {57600, B57600}, {115200, B115200}, {230400, B230400}, {460800, B460800}, {921600, B921600},
    };
    // clang-format on
    for (const auto& [rate, speed] : SPEEDS)
        if (baud <= rate)
            return speed;
    return B921600;
}

// A pseudo terminal that has ended leaves its name to the next one, which may be where somebody works. A container has
// terminals of its own with the same numbers, in another file system.
bool isSomebodysTerminal(int device)
{
    struct stat status;
    if (fstat(device, &status))
        return false;
    const std::string name = io::hostLinked("/proc/self/fd/" + std::to_string(device));
    const auto sees = [&](const std::string& process) {
        struct stat its;
        return stat((process + "/root" + name).c_str(), &its) == 0 && its.st_dev == status.st_dev;
    };
    std::vector<std::string> entries;
    io::hostNames("/proc", entries);
    for (const std::string& entry : entries) {
        const std::string process = "/proc/" + entry;
        std::string line;
        std::getline(std::ifstream(process + "/stat"), line);
        const std::size_t nameEnd = line.rfind(')');  // the name may hold anything
        unsigned terminal = 0;
        if (nameEnd != line.npos && std::sscanf(line.c_str() + nameEnd, ") %*c %*d %*d %*d %u", &terminal) == 1 &&
            makedev(terminal >> 8 & 0xFFF, (terminal & 0xFF) | (terminal >> 12 & 0xFFF00)) == status.st_rdev &&
            sees(process))
            return true;
    }
    return false;
}

// Reads in a thread of its own and hands over what came; writes go out as the device takes them. The device may come
// late, go, and come again: until then the thread looks for it each second.
class HostDevice {
public:
    using Taker = std::function<void(std::vector<int>)>;

    HostDevice(std::string itsPath, Taker itsReceived)
        : path(std::move(itsPath)), received(std::move(itsReceived)), ending(eventfd(0, EFD_CLOEXEC))
    {
        connect();
        if (device < 0)
            logMsg("serial port: can't open %s: %s\n", path.c_str(), std::strerror(errno));
        reader = kernel::hostThread([this] {
            while (!endsWithin(device < 0 ? 1s : 0s))
                device < 0 ? connect() : read();
        });
    }

    ~HostDevice()
    {
        const u64 one = 1;
        (void)!write(ending, &one, sizeof one);
        reader.join();
        if (device >= 0)
            close(device);
        close(ending);
    }

    HostDevice(const HostDevice&) = delete;
    HostDevice& operator=(const HostDevice&) = delete;

    void configure(int newBaud, int newParity)
    {
        const std::lock_guard lock(guard);
        baud = newBaud;
        parity = newParity;
        setMode();
    }

    void send(int symbol)
    {
        setBreak(symbol == BREAK);
        const std::lock_guard lock(guard);
        const auto byte = static_cast<u8>(symbol);
        if (device >= 0 && symbol != BREAK)
            (void)!write(device, &byte, 1);  // a device that takes nothing more loses it, as a wire does
    }

    // A break lasts until the next byte, or to the next tick.
    void setBreak(bool on)
    {
        const std::lock_guard lock(guard);
        if (on != std::exchange(isBreaking, on) && device >= 0)
            ioctl(device, on ? TIOCSBRK : TIOCCBRK);
    }

private:
    using Clock = std::chrono::steady_clock;

    bool endsWithin(Clock::duration time) const
    {
        pollfd wait{ending, POLLIN, 0};
        return poll(&wait, 1, std::max(0, int(std::chrono::ceil<std::chrono::milliseconds>(time).count()))) > 0;
    }

    // What was sent while nobody listened is lost, as on a wire. The machine has kept some of it.
    void connect()
    {
        const int opened = open(path.c_str(), O_RDWR | O_NOCTTY | O_NONBLOCK | O_CLOEXEC);
        if (opened < 0)
            return;
        // A plain file would say the same again each second, and be overwritten.
        const int fault = !isatty(opened) ? ENODEV : isSomebodysTerminal(opened) ? EBUSY : 0;
        if (fault) {
            close(opened);
            errno = fault;
            return;
        }
        tcflush(opened, TCIOFLUSH);
        const std::lock_guard lock(guard);
        device = opened;
        setMode();
    }

    void setMode() const
    {
        termios mode;
        if (device < 0 || tcgetattr(device, &mode))
            return;
        cfmakeraw(&mode);
        mode.c_cflag |= CLOCAL | CREAD;
        mode.c_cflag &= ~(PARENB | PARODD | CSTOPB | CRTSCTS);
        if (parity)
            mode.c_cflag |= PARENB | (parity & 1 ? PARODD : 0);
        mode.c_iflag |= PARMRK | INPCK;  // breaks and faults arrive as marks between the bytes
        cfsetspeed(&mode, speedOf(baud));
        tcsetattr(device, TCSANOW, &mode);
    }

    // Until the device goes. A pseudo terminal brings more than a line could, so it is read at the line's speed.
    void read()
    {
        constexpr auto MOST_AHEAD = 100ms;
        pollfd waits[] = {{device, POLLIN, 0}, {ending, POLLIN, 0}};
        std::string marked;
        for (Clock::time_point arrives; poll(waits, 2, -1) >= 0 && !waits[1].revents;) {
            char part[256];
            const ssize_t count = ::read(device, part, sizeof part);
            if (count == 0 || (count < 0 && errno != EAGAIN && errno != EINTR))
                break;
            if (count > 0)
                marked.append(part, count);
            if (auto symbols = unmark(marked); !symbols.empty())
                received(std::move(symbols));
            const Clock::time_point now = Clock::now();
            arrives = std::max(arrives, now) + count * BITS_A_BYTE * 1'000'000'000ns / std::max<int>(baud, 1);
            if (endsWithin(arrives - now - MOST_AHEAD))
                return;
        }
        const std::lock_guard lock(guard);
        close(std::exchange(device, -1));
    }

    // 0xFF is the mark: doubled it is itself, before 0 and a byte it is a break (0) or a fault.
    static std::vector<int> unmark(std::string& marked)
    {
        std::vector<int> symbols;
        std::size_t at = 0;
        const auto byte = [&](std::size_t ahead) { return static_cast<u8>(marked[at + ahead]); };
        while (at < marked.size()) {
            if (byte(0) != 0xFF) {
                symbols.push_back(byte(0));
                at++;
                continue;
            }
            if (marked.size() - at < 2 || (byte(1) == 0 && marked.size() - at < 3))
                break;  // the rest comes later
            if (byte(1) != 0) {
                symbols.push_back(0xFF);
                at += 2;
            } else {
                symbols.push_back(byte(2) ? PARITY_FAULT : BREAK);
                at += 3;
            }
        }
        marked.erase(0, at);
        return symbols;
    }

    const std::string path;
    const Taker received;
    const int ending;
    std::mutex guard;  // of what follows, which the reader changes and others use
    int device = -1;
    std::atomic<int> baud = 9600;
    int parity = 0;
    bool isBreaking = false;
    std::thread reader;
};

// --- a port ---

class Port final : public board::Cable {
public:
    int number = 0;

    void start();
    void operate(const DevDrvrParam& operation);
    void plugCable() { hasCable = true; }

    void send(std::string_view bytes) override { enter(toBytes(bytes)); }
    void sendBreak() override { enter({BREAK}); }
    void sendError(Fault fault) override { enter({PARITY_FAULT + int(fault)}); }
    std::string take() override;
    bool takeBreak() override;

private:
    static std::vector<int> toBytes(std::string_view text)
    {
        std::vector<int> bytes;
        for (const char character : text)
            bytes.push_back(static_cast<u8>(character));
        return bytes;
    }

    void enter(std::vector<int> symbols);
    void wake();
    void tick();
    void ask();
    void deliver();
    int event(int code, u8* data, int length);

    // Touched by tasks and at interrupt level only.
    bool isOpen = false, isAwake = false, wantsMore = false, hasSentBreak = false;
    int baud = 9600, parity = 0;
    int (*callback)(DevDrvrParam*) = nullptr;
    Wire out, in;
    std::unique_ptr<HostDevice> device;

    std::atomic<bool> hasCable = false;
    std::mutex guard;      // of `sent`, which other threads take
    std::deque<int> sent;  // what has reached the cable's other end
};

void Port::start()
{
    device.reset();
    isOpen = isAwake = wantsMore = false;
    callback = nullptr;
    out.clear();
    in.clear();
}

void Port::operate(const DevDrvrParam& operation)
{
    switch (operation.code) {
    case serial::OPEN: {
        const std::string path = board::settings().text("port" + std::to_string(number));
        if (!isOpen && !hasCable && !path.empty()) {
            device =
                std::make_unique<HostDevice>(path, [this](std::vector<int> symbols) { enter(std::move(symbols)); });
            device->configure(baud, parity);
        }
        isOpen = true;
        break;
    }
    case serial::CLOSE:
        isOpen = wantsMore = false;
        device.reset();
        break;
    case serial::CALLBACK:
        callback = operation.callback;
        break;
    case serial::BAUD_RATE:
        baud = operation.value;
        break;
    case serial::PARITY:
        parity = operation.value;
        break;
    case serial::SEND_AFTER_BREAK:
        out.put(BREAK, baud);
        [[fallthrough]];
    case serial::SEND:
        wantsMore = isOpen;
        wake();
        return;
    default:
        return;  // data bits, stop bits and line modes are what every line has
    }
    if (device)
        device->configure(baud, parity);
}

// At interrupt level, with every tick while something is on its way.
void Port::wake()
{
    if (std::exchange(isAwake, true))
        return;
    kernel::interrupt([this] { tick(); });
}

void Port::tick()
{
    isAwake = false;
    if (device)
        device->setBreak(false);
    hasSentBreak = false;
    for (int symbol; (symbol = out.take()) >= 0;) {
        if (device)
            device->send(symbol);
        hasSentBreak = symbol == BREAK;
        const std::lock_guard lock(guard);
        if (hasCable)
            sent.push_back(symbol);
    }
    deliver();
    ask();
    if (!out.isBusy() && !in.isBusy() && !wantsMore && !hasSentBreak)
        return;
    isAwake = true;
    kernel::interrupt([this] { tick(); }, 1);
}

// Asks for the next bytes as soon as the last ones have left.
void Port::ask()
{
    if (!wantsMore || !isOpen || !out.takesMore())
        return;
    u8 buffer[BUFFER];
    DevDrvrParam request{.port = number, .code = serial::NEXT_BYTES, .data = buffer, .length = BUFFER};
    wantsMore = false;
    if (!callback)
        return;
    callback(&request);
    const int count = std::clamp(request.length, 0, BUFFER);
    for (int at = 0; at < count; at++)
        out.put(buffer[at], baud);
    wantsMore = wantsMore || (request.more && count);
}

void Port::deliver()
{
    std::vector<u8> bytes;
    const auto pass = [&] {
        if (!bytes.empty())
            event(serial::BYTES_RECEIVED, bytes.data(), int(bytes.size()));
        bytes.clear();
    };
    for (int symbol; (symbol = in.take()) >= 0;) {
        if (symbol < BREAK)
            bytes.push_back(u8(symbol));
        if (symbol >= BREAK || bytes.size() == MOST_RECEIVED)
            pass();
        switch (symbol) {
        case BREAK:
            event(serial::BREAK_RECEIVED, nullptr, 0);
            break;
        case PARITY_FAULT:
            event(serial::PARITY_ERROR, nullptr, 0);
            break;
        case FRAMING_FAULT:
            event(serial::FRAMING_ERROR, nullptr, 0);
            break;
        case OVERRUN_FAULT:
            event(serial::OVERRUN, nullptr, 0);
            break;
        }
    }
    pass();
}

int Port::event(int code, u8* data, int length)
{
    DevDrvrParam news{.port = number, .code = code, .data = data, .length = length};
    return isOpen && callback ? callback(&news) : 0;
}

void Port::enter(std::vector<int> symbols)
{
    kernel::interrupt([this, symbols = std::move(symbols)] {
        for (const int symbol : symbols)
            in.put(symbol, baud);
        wake();
    });
}

std::string Port::take()
{
    const std::lock_guard lock(guard);
    std::string bytes;
    for (; !sent.empty() && sent.front() < BREAK; sent.pop_front())
        bytes += char(sent.front());
    return bytes;
}

bool Port::takeBreak()
{
    const std::lock_guard lock(guard);
    const bool isNext = !sent.empty() && sent.front() == BREAK;
    if (isNext)
        sent.pop_front();
    return isNext;
}

Port& port(int number)
{
    static auto* const ports = new Port[PORTS];  // their devices may have news until the process ends
    ports[number - 1].number = number;
    return ports[number - 1];
}

}  // namespace

void board::serialStart()
{
    for (int number = 1; number <= PORTS; number++)
        port(number).start();
}

board::Cable& board::serial(int number)
{
    Port& plugged = port(std::clamp(number, 1, PORTS));
    plugged.plugCable();
    return plugged;
}

int ObjIoctl(DevDrvrParam* operation)
{
    if (!operation || operation->port < 1 || operation->port > PORTS)
        return ERROR;
    port(operation->port).operate(*operation);
    return OK;
}
