#include "menu/runtime/touch_log.h"

#include "com/core/types.h"
#include "menu/runtime/menu.h"
#include "platform/graphics/input.h"
#include "platform/io/io.h"
#include "platform/kernel/alone.h"
#include "platform/kernel/shell.h"
#include "platform/toolkit/files.h"

#include <cstring>
#include <memory>
#include <utility>

namespace {

constexpr const char* LOG = "/bitmaps/mouse.log";

struct Record {
    Stored<u32> delay;  // ticks since the one before
    Stored<u32> rawCode, modifiers;
    Stored<s32> column, line;
    std::array<u8, 40> input;  // ugl_event
};
static_assert(sizeof(Record) == 60 && sizeof(ugl_event) == 40);

// Start and stop come from the shell while the menu writes.
using Lock = Alone<struct TouchLog>;

FILE* logFile = nullptr;
s64 lastAt = 0;
bool stopped = false;

}  // namespace

void YMLogMouseStop()
{
    const Lock lock;
    if (!logFile)
        return;
    fclose(std::exchange(logFile, nullptr));
    io::printf("mouse logging stopped.\n");
}

void YMLogMouseStart()
{
    YMLogMouseStop();
    const Lock lock;
    logFile = ZafFOpen(LOG, "w");
    lastAt = 0;
    io::printf("mouse logging to \"%s\" started.\n", LOG);
}

void EventSpy(const ZafEventStruct& event)
{
    if (event.type != E_MOUSE || !logFile)
        return;
    const Lock lock;
    if (!logFile)
        return;
    Record record{};
    record.delay = lastAt ? static_cast<u32>(ticksSince(lastAt)) : 0;
    record.rawCode = event.rawCode;
    record.modifiers = event.modifiers;
    record.column = event.position.column;
    record.line = event.position.line;
    std::memcpy(record.input.data(), event.data, record.input.size());
    lastAt = ticksUp();
    fwrite(&record, sizeof record, 1, logFile);
}

int LMReplay(int iterations, int speed)
{
    YMLogMouseStop();
    const std::unique_ptr<FILE, io::Closer> file(ZafFOpen(LOG, "r"));
    if (!file)
        return 0;
    io::printf("replaying mouse log from \"%s\".\n", LOG);
    while (iterations > 0) {
        fseek(file.get(), 0, SEEK_SET);
        for (Record record; fread(&record, sizeof record, 1, file.get()) == 1;) {
            if (stopped) {
                iterations = 1;
                break;
            }
            taskDelay(static_cast<int>(record.delay / static_cast<unsigned>(speed)));
            msgQSend(evSpyMsgQ, &record, sizeof record, WAIT_FOREVER, MSG_PRI_NORMAL);
        }
        io::printf("mouse log replay: %d iterations left\n", --iterations);
    }
    io::printf("replaying mouse log from \"%s\" finished.\n", LOG);
    return 0;
}

void YMReplayMouseStart(int iterations, int speed)
{
    stopped = false;
    taskSpawn("tMLReplay", 141, 8, 150000, LMReplay, std::max(iterations, 1), std::max(speed, 1));
}

void YMReplayMouseStop() { stopped = true; }

SHELL_COMMAND(YMLogMouseStart);
SHELL_COMMAND(YMLogMouseStop);
SHELL_COMMAND(YMReplayMouseStart);
SHELL_COMMAND(YMReplayMouseStop);

Logged nextLoggedTouch(ZafEventStruct& event)
{
    Record record;
    if (msgQReceive(evSpyMsgQ, &record, sizeof record, NO_WAIT) != sizeof record)
        return NOTHING_LOGGED;
    ugl_event input;
    std::memcpy(&input, record.input.data(), sizeof input);
    if (input.buttonState & input.buttonChange & UGL_RIGHT)
        return LOGGED_RIGHT_CLICK;
    event = ZafEventStruct(E_MOUSE);
    event.position = {record.column, record.line};
    event.rawCode = record.rawCode;
    event.modifiers = record.modifiers;
    std::memcpy(event.data, record.input.data(), record.input.size());
    return LOGGED_TOUCH;
}
