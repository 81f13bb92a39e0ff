#include "com/messages/actuation.h"

#include "com/core/event_manager.h"
#include "com/core/tasks.h"
#include "com/logs/error_log.h"
#include "com/messages/local_message.h"
#include "platform/io/io.h"

#include <algorithm>
#include <cstdlib>

static constexpr int TICKS = 4;  // that a change takes
static constexpr u32 TRACE_VALUES = 0x10, TRACE_INPUTS = 0x20, TRACE_CHANGES = 0x8000;

static CActuate* instance = nullptr;

CActuate* CActuate::GetInstance()
{
    if (instance == nullptr)
        instance = new CActuate;
    return instance;
}

void CActuate::DeleteInstance()
{
    delete instance;
    instance = nullptr;
}

CActuate::CActuate() { CEventManager::GetInstance()->CallByEvent(EV_TICK, {this, &CActuate::PeriodicActuate}); }

CActuate::~CActuate() { CEventManager::GetInstance()->DeleteFunction(EV_TICK, {this, &CActuate::PeriodicActuate}); }

static bool isInputInByte(const Keyword& row) { return row.rule.kind == Rule::input && row.field.size == 1; }

void CActuate::refuseClass(const Keyword& row, const CVideoObjectMsg& msg) const
{
    if (row.rule.kind == Rule::range && !row.field.isSigned) {
        SYSTEM_ERROR("argument class not supported!");
        CErrorBox::GetInstance()->WriteToLogFile("0x%02x\n", msg.argumentClass);
    } else if (isInputInByte(row) && traces(TRACE_INPUTS)) {
        DebugPrint("CActuate::InputNumber: AC not supported!\n");
    }
}

void CActuate::trace(const CMessageTarget& object, const Keyword& row, const CVideoObjectMsg& msg, s64 sent,
                     s64 now) const
{
    const u32 category = isInputInByte(row) ? TRACE_INPUTS : TRACE_VALUES;
    if (tracesFlood(category, 1))
        DebugPrint("%s: %02x,%02x kw=%02x ac=%d argument=%lld value=%lld\n", GetName(), object.GetCmdDestObj().cd,
                   object.GetCmdDestObj().co, row.kw, msg.argumentClass, static_cast<long long>(sent),
                   static_cast<long long>(now));
}

bool CActuate::interpolate(TCmdDestObj address, u8 kw, int index, const CVideoObjectMsg& msg, s64 sent, s64 now)
{
    auto change = std::ranges::find_if(changes, [&](const Change& other) {
        return other.isBusy && other.address == address && other.kw == kw && other.index == index;
    });
    if (change == changes.end()) {
        change = std::ranges::find(changes, false, &Change::isBusy);
        if (change == changes.end()) {
            SYSTEM_ERROR("Interpolator allocation error!");
            return false;
        }
        *change = {true, address, kw, index, msg.sender};
    }
    const s64 total = msg.isStep() ? change->total + sent : sent - now;
    change->total = static_cast<int>(std::clamp<s64>(total, -0x7FFF, 0x7FFF));
    change->plan();
    if (tracesFlood(TRACE_CHANGES, 1))
        io::printf("+++ Dest=%x  mInc=%x  mSign=%x  mDelta=%x  mRest=%x\n\r", static_cast<unsigned>(now),
                   static_cast<unsigned>(change->total), static_cast<unsigned>(change->sign()),
                   static_cast<unsigned>(change->step), static_cast<unsigned>(change->rest));
    return true;
}

void CActuate::Change::plan()
{
    const bool isShort = std::abs(total) <= TICKS;
    step = isShort ? sign() : total / TICKS;
    rest = isShort ? 0 : total % TICKS;
}

int CActuate::Change::next()
{
    const int one = sign();
    int now = std::abs(total) > std::abs(step) ? step : total;
    if (rest != 0) {
        now += one;
        rest -= one;
    }
    total -= now;
    return now;
}

void CActuate::PeriodicActuate(Arg, Arg, Arg)
{
    const bool hasSteps = std::ranges::any_of(changes, &Change::isBusy);
    for (Change& change : changes) {
        if (!change.isBusy)
            continue;
        CXVideoObjectMsg step;
        step.bfd.actuate = step.bfd.drive = true;
        step.sender = change.sender;
        if (change.index >= 0)
            step.put(static_cast<u8>(change.index));
        step.put(static_cast<s16>(change.next()));
        if (tracesFlood(TRACE_CHANGES, 1))
            io::printf("--- xx  mInc=%x  mSign=%x mDelta=%x mRest=%x \n\r", static_cast<unsigned>(change.total),
                       static_cast<unsigned>(change.sign()), static_cast<unsigned>(change.step),
                       static_cast<unsigned>(change.rest));
        change.isBusy = change.total != 0;
        step.SendToObject(change.address, change.kw, AC_INCREMENT);
    }
    if (hasSteps)
        semGive(semBSignalMenu);  // which hears of messages alone otherwise
}

bool CActuate::OnShowState()
{
    io::printf("------%s - State-------this=%p-----------------------------------\n", GetName(),
               static_cast<const void*>(this));
    return true;
}
