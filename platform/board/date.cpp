// The board's date: the kernel's clock and an offset that is stored. The machine's clock is never touched.
#include "platform/board/parts.h"

#include "platform/board/settings.h"
#include "platform/board/sys.h"
#include "platform/io/device.h"
#include "platform/kernel/host.h"

using board::settings;

namespace {

s64 ahead = 0;  // seconds that the date was moved in this process

tm now()
{
    const time_t date = io::time();
    tm local{};
    localtime_r(&date, &local);
    return local;
}

void move(s64 seconds)
{
    if (seconds != ahead)
        io::timeSet(io::time() + seconds - ahead);
    ahead = seconds;
}

}  // namespace

void board::dateStart()
{
    // Once the clock runs, since only then it is known which clock it is.
    kernel::interrupt([] { move(settings().number("date")); });
}

int sysDateGet(int* year, int* month, int* day)
{
    const tm local = now();
    *year = local.tm_year + 1900;
    *month = local.tm_mon + 1;
    *day = local.tm_mday;
    return OK;
}

int sysTimeGet(int* hour, int* minute, int* second)
{
    const tm local = now();
    *hour = local.tm_hour;
    *minute = local.tm_min;
    *second = local.tm_sec;
    return OK;
}

int sysDateAndTimeSet(int year, int month, int day, int hour, int minute, int second)
{
    if (year < 1900 || month < 1 || month > 12)
        return ERROR;
    tm wanted{};
    wanted.tm_year = year - 1900;
    wanted.tm_mon = month - 1;
    wanted.tm_mday = day;
    wanted.tm_hour = hour;
    wanted.tm_min = minute;
    wanted.tm_sec = second;
    wanted.tm_isdst = -1;
    tm found = wanted;
    const time_t date = mktime(&found);  // turns a day that does not exist into one that does
    if (date == -1 || found.tm_year != wanted.tm_year || found.tm_mon != wanted.tm_mon ||
        found.tm_mday != wanted.tm_mday || hour < 0 || hour > 23 || minute < 0 || minute > 59 || second < 0 ||
        second > 59)
        return ERROR;
    const s64 seconds = ahead + date - io::time();
    if (settings().store("date", seconds) != OK)
        return ERROR;
    move(seconds);
    return OK;
}
