#include "menu/runtime/changes.h"

#include "com/core/database.h"
#include "com/core/shared_numbers.h"
#include "com/core/tasks.h"
#include "com/messages/keywords.h"
#include "menu/runtime/menu.h"
#include "menu/runtime/touch_log.h"
#include "platform/graphics/screen.h"
#include "platform/io/io.h"
#include "platform/kernel/shell.h"

#include <utility>

int msgenable = 1;  // 0: changes stay marked
SHELL_VARIABLE(msgenable);

namespace {

constexpr u8 ANY = 0xFF;

struct {
    bool isOn = false;
    TCmdDestObj object{ANY, ANY};
    u8 kw = ANY;

    bool shows(TCmdDestObj changed, u8 keyword) const
    {
        const auto fits = [](u8 filter, u8 value) { return filter == ANY || filter == value; };
        return isOn && fits(object.cd, changed.cd) && fits(object.co, changed.co) && fits(kw, keyword);
    }
} trace;

struct {
    bool isPending = false;
    TCmdDestObj object;
    u8 kw = 0;
} trigger;

}  // namespace

CYMMsgDispatcher* CYMMsgDispatcher::GetInstance()
{
    static auto* const one = new CYMMsgDispatcher;
    return one;
}

void CYMMsgDispatcher::receiveMsg(TCmdDestObj object, u8 kw)
{
    if (trace.shows(object, kw))
        io::printf("message %02x %02x %02x\n", object.cd, object.co, kw);
    const int first = kw ? kw : 1, last = kw ? kw : 255;
    for (int each = first; each <= last; ++each)
        notify(key(object, static_cast<u8>(each)));
    notify(key(object, 0));
    m_change = {object, kw};
    if (kw)
        notify(EACH_CHANGE);
}

void CYMMsgDispatcher::TakeMarks()
{
    const CDataBase& database = *CDataBase::GetInstance();
    int position = 0;
    for (int index; (index = cMenuObjectsToDriveList.TakePos(position)) >= 0;) {
        auto* target = dynamic_cast<CMessageTarget*>(static_cast<CDataBaseEntry*>(database.GetEntryWithIndex(index)));
        for (int kw; target && (kw = target->GetNextMenuBit()) >= 0;)
            receiveMsg(target->GetCmdDestObj(), static_cast<u8>(kw));
    }
}

void CYMMsgDispatcher::Poll()
{
    if (DeviceState() == D_OFF)
        return;
    bool changed = std::exchange(trigger.isPending, false);
    if (changed)
        receiveMsg(trigger.object, trigger.kw);
    if (msgenable && semTake(semBSignalMenu, NO_WAIT) == OK) {
        TakeMarks();
        changed = true;
    }
    ZafEventStruct logged;
    const Logged next = nextLoggedTouch(logged);
    if (semTake(semBRightMouseClick, NO_WAIT) == OK || next == LOGGED_RIGHT_CLICK) {
        receiveMsg(PanelObject::ADDRESS, PanelObject::RightClick);
        changed = true;
    }
    if (next == LOGGED_TOUCH)
        ZafWindowObject::eventManager->Put(logged);
    if (changed)
        notify(ANY_CHANGE);
}

// --- for the shell ---

void mtrace_on() { trace.isOn = true; }
void mtrace_off() { trace.isOn = false; }
void mtrace(u8 cd, u8 co, u8 kw) { trace = {true, {cd, co}, kw}; }
void mtrigger(u8 cd, u8 co, u8 kw) { trigger = {true, {cd, co}, kw}; }
void home()
{
    trigger = {true, PanelObject::ADDRESS, PanelObject::RightClick};
    screen::settle();  // the next command finds the Home page, as after a touch
}
void mtrace_help()
{
    io::printf("\nmtrace : Message Trace Facility\n"
               "\nmtrace_help - print this help message\n"
               "mtrace_on  - enable message tracing\n"
               "mtrace_off - disable message tracing\n"
               "mtrace cd, co, kw - enable tracing, trace messages with cd/co/kw (0xff = all)\n"
               "mtrigger cd, co, kw - trigger update of cd/co/kw\n");
}
SHELL_COMMAND(mtrace_on);
SHELL_COMMAND(mtrace_off);
SHELL_COMMAND(mtrace);
SHELL_COMMAND(mtrigger);
SHELL_COMMAND(home);
SHELL_COMMAND(mtrace_help);
