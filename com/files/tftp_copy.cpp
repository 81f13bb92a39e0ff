#include "com/files/tftp_copy.h"

#include "platform/io/io.h"
#include "platform/kernel/kernel.h"
#include "platform/net/transfer.h"

#include <algorithm>
#include <map>
#include <string>

// A server that does one thing after the other lets its clients wait for their turn, and comes to requests that they have
// given up as well. So it gets twice the time that its last copy took.
static int copyOnce(const char* host, const char* file, const char* command, int fd)
{
    constexpr int LEAST_SECONDS = 4, MOST_SECONDS = 40;
    static std::map<std::string, s64> ticksOf;
    s64& ticks = ticksOf[host];
    const s64 start = ticksUp();
    const int result = tftpCopy(host, 0, file, command, "binary", fd,
                                std::clamp(static_cast<int>(2 * ticks / sysClkRateGet()), LEAST_SECONDS, MOST_SECONDS));
    ticks = ticksSince(start);
    return result;
}

int appTFTPCopy(const char* host, const char* file, const char* command, const int& fd, int repeats, int pauseTicks,
                const std::function<bool()>& isGivenUp)
{
    const int patienceSeconds = std::max(5 * (repeats + 1), 60);  // of all tries, since each may take long
    const s64 start = ticksUp();
    for (int triesLeft = repeats + 1;; --triesLeft) {
        if (copyOnce(host, file, command, fd) == OK)
            return OK;
        if (triesLeft <= 1 || ticksSince(start) > patienceSeconds * sysClkRateGet() || (isGivenUp && isGivenUp()))
            return ERROR;
        io::printf("\n%s :: REPEAT, cnt=%04x,\n  %s file %s from %s\n", "appTFTPCopy", static_cast<unsigned>(triesLeft),
                   command, file, host);
        taskDelay(pauseTicks);
    }
}
