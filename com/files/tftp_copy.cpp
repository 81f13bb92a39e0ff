#include "com/files/tftp_copy.h"

#include "platform/io/io.h"
#include "platform/kernel/kernel.h"
#include "platform/net/transfer.h"

int appTFTPCopy(const char* host, const char* file, const char* command, int fd, int repeats, int pauseTicks,
                const std::function<bool()>& isGivenUp)
{
    for (int triesLeft = repeats + 1;; --triesLeft) {
        if (tftpCopy(host, 0, file, command, "binary", fd) == OK)
            return OK;
        if (triesLeft <= 1 || (isGivenUp && isGivenUp()))
            return ERROR;
        io::printf("\n%s :: REPEAT, cnt=%04x,\n  %s file %s from %s\n", "appTFTPCopy", static_cast<unsigned>(triesLeft),
                   command, file, host);
        taskDelay(pauseTicks);
    }
}
