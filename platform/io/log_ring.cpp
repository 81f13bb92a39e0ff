// The log ring keeps the lines of logMsg that hold a watched text, for a task that looks later.
#include "platform/io/space.h"

#include <deque>

namespace {

// The device is also its own open file: create and open hand out its address, so everybody who
// opens it shares one watched text and one queue of lines.
struct LogRing : io::Device {
    static constexpr std::size_t MOST_LINES = 64;

    std::string watched;
    std::deque<std::string> lines;

    void add(std::string_view text)
    {
        while (!text.empty()) {
            const std::string_view line = text.substr(0, text.find('\n'));
            text.remove_prefix(std::min(line.size() + 1, text.size()));
            // While nothing is watched, no line is kept. With "ERR" watched, "12:00 ERR disk" is
            // kept as "ERR disk".
            const std::size_t begin = watched.empty() ? line.npos : line.find(watched);
            if (begin == line.npos)
                continue;
            // A full ring gives up its oldest line for the new one.
            if (lines.size() == MOST_LINES)
                lines.pop_front();
            lines.emplace_back(line.substr(begin));
        }
    }

    int take(char* to)
    {
        if (lines.empty())
            return -1;
        // 63 characters and the zero fill the caller's char[64]; the rest of a longer line is lost
        // with it.
        to[lines.front().copy(to, 63)] = 0;
        lines.pop_front();
        return 0;
    }
};

LogRing& ringOf(Arg file) { return *reinterpret_cast<LogRing*>(file); }

Arg create(io::Device* device, char*, int) { return reinterpret_cast<Arg>(static_cast<LogRing*>(device)); }
Arg open(io::Device* device, char* rest, int flags, int) { return create(device, rest, flags); }
int close(Arg) { return 0; }
int read(Arg, char*, int) { return 0; }

int write(Arg file, char* from, int count)
{
    ringOf(file).add({from, std::size_t(count)});
    return count;
}

int ioctl(Arg file, int request, Arg argument)
{
    switch (request) {
    case io::LOG_WATCH:
        // Lines kept for the former text stay until they are taken or pushed out.
        ringOf(file).watched = reinterpret_cast<const char*>(argument);
        return 0;
    case io::LOG_NEXT:
        return ringOf(file).take(reinterpret_cast<char*>(argument));
    default:
        return io::fail(ENOTTY);
    }
}

int driver = 0;

}  // namespace

int logRingIODrv()
{
    // Installed once; a later call tries again only if that failed.
    if (driver <= 0)
        driver = iosDrvInstall(create, nullptr, open, close, read, write, ioctl);
    return driver > 0 ? 0 : -1;
}

int logRingIODevCreate(const char* name)
{
    auto ring = std::make_unique<LogRing>();
    if (iosDevAdd(ring.get(), name, driver) != 0)
        return -1;
    ring.release();  // a device stays to the end
    return 0;
}
