// The mainframe's own contacts: outputs that close when somebody asks for it, and inputs that send their command.

#include "peers/mainframe/contacts.h"

#include "com/tally/gpi.h"
#include "com/tally/gpo.h"
#include "peers/mainframe/behaviour.h"
#include "peers/mainframe/mainframe.h"

#include <algorithm>
#include <utility>

namespace peer {

void setOutput(Mainframe& mainframe, TCmdDestObj output, bool isClosed)
{
    mainframe.unit(output).record<TGPO>().status = isClosed;
    mainframe.tell(output, CGPO::Status);
}

bool isPulse(Mainframe& mainframe, TCmdDestObj output)
{
    return mainframe.unit(output).record<TGPOEnvironment>().shape == 0;
}

void pulse(Mainframe& mainframe, TCmdDestObj output)
{
    constexpr int TICKS_A_FIELD = 4;
    const TGPOEnvironment& settings = mainframe.unit(output).record<TGPOEnvironment>();
    const bool isClosedAtRest = settings.idleState != 0;
    setOutput(mainframe, output, !isClosedAtRest);
    mainframe.after(settings.pulseDuration * TICKS_A_FIELD,
                    [&mainframe, output, isClosedAtRest] { setOutput(mainframe, output, isClosedAtRest); });
}

// For a pulse, or until the next time.
static bool switchOutput(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    const TGPO& output = mainframe.unit(msg.destination).record<TGPO>();
    if (msg.argumentClass != AC_EVENT || output.enabled == 0)
        return true;
    isPulse(mainframe, msg.destination) ? pulse(mainframe, msg.destination)
                                        : setOutput(mainframe, msg.destination, output.status == 0);
    return true;
}

// What it follows, or stands for.
static bool keepEvent(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    TGPOApplication& settings = mainframe.unit(msg.destination).record<TGPOApplication>();
    UCdCoPlus& event = msg.kw == CGPO::TriggerEvent ? settings.trigger : settings.represented;
    Reader data(msg.data);
    data.take(event.code);
    data.take(event.source);
    data.take(event.value1);
    data.take(event.value2);
    mainframe.tell(msg.destination, msg.kw, msg.data);
    return true;
}

// As if the contact had been closed.
static bool triggerInput(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    constexpr u8 APPLICATION = 0;
    const TGPIApplication& own = mainframe.unit(msg.destination).record<TGPIApplication>();
    const CGPI::Message function = CGPI::messageOf(own.function, APPLICATION);
    std::span<const u8> message(own.command);
    if (own.function != 0)
        message = function;
    CVideoObjectMsg stored;
    if (message[0] != 0 && takeMessage(message, stored))
        obey(mainframe, stored);
    return false;
}

// An input has a command or a function: the one that is chosen takes the other's place.
static bool keepCommand(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    constexpr u8 LONG_FORM = 31;
    TGPIApplication& own = mainframe.unit(msg.destination).record<TGPIApplication>();
    if (msg.data.empty() || msg.data.size() > sizeof own.command || (msg.data[0] & 31) == LONG_FORM)
        return keepOld(mainframe, msg);
    std::ranges::fill(own.command, u8{0});
    std::ranges::copy(msg.data, own.command);
    mainframe.tell(msg.destination, msg.kw, msg.data);
    if (own.command[0] != 0 && std::exchange(own.function, u16{0}) != 0)
        mainframe.tell(msg.destination, CGPI::Function, std::array<u8, 2>{});
    return true;
}

static bool replaceCommand(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    TGPIApplication& own = mainframe.unit(msg.destination).record<TGPIApplication>();
    const bool isFunction = std::ranges::any_of(msg.data, [](u8 byte) { return byte != 0; });
    if (isFunction && own.command[0] != 0) {
        std::ranges::fill(own.command, u8{0});
        mainframe.tell(msg.destination, CGPI::Command, std::array<u8, 1>{});
    }
    return false;
}

static constexpr TCmdDestObj firstOutput{CD_GPO, 1}, lastOutput{CD_GPO, 0x80}, firstInput{CD_GPI, 1},
    lastInput{CD_GPI, 32};
static constexpr Behaviour rows[] = {
    {firstOutput, lastOutput, CGPO::Trigger, switchOutput},
    {firstOutput, lastOutput, CGPO::TriggerEvent, keepEvent},
    {firstOutput, lastOutput, CGPO::RepresentedState, keepEvent},
    {firstInput, lastInput, CGPI::Trigger, triggerInput},
    {firstInput, lastInput, CGPI::Command, keepCommand},
    {firstInput, lastInput, CGPI::Function, replaceCommand},
};
static const Behaviours contacts(rows);

}  // namespace peer
