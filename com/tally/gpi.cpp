#include "com/tally/gpi.h"

#include "com/core/database.h"
#include "com/core/event_manager.h"
#include "com/core/phases.h"
#include "com/core/tasks.h"
#include "com/core/text.h"
#include "com/logs/error_log.h"
#include "com/memory/memory.h"
#include "com/messages/check_result.h"
#include "com/messages/command.h"
#include "com/messages/dispatcher.h"
#include "com/model/transition.h"
#include "com/settings/application_settings.h"
#include "com/settings/settings.h"
#include "com/tally/gpo.h"
#include "platform/board/sys.h"
#include "platform/io/io.h"

#include <algorithm>

// --- functions: commands that need not be typed --------------------------------------------------------------------

// An auto transition of an M/E, counted from 1 in the upper byte, the kind in the lower one. Or a memory runs: that of
// an M/E, or the application's.
constexpr u16 MEMORY_RUNS = 0x1000, APPLICATION_RUNS = 0x1010;

static constexpr auto functions = [] {
    constexpr u8 kinds[] = {0, 3, 4, 5, 6, 7, 8, 9, 10, 13, 14};
    std::array<u32, 1 + 5 * std::size(kinds) + 5 + 1> all{};
    std::size_t count = 1;
    for (u32 me = 1; me <= 5; ++me)
        for (const u8 kind : kinds)
            all[count++] = me << 8 | kind;
    for (u32 me = 0; me < 5; ++me)
        all[count++] = MEMORY_RUNS + me;
    all[count++] = APPLICATION_RUNS;
    return all;
}();

CGPI::Message CGPI::messageOf(u16 function, u8 application)
{
    const auto header = [](EArgClass argumentClass) { return static_cast<u8>(argumentClass << 5 | 4); };
    if (function == 0 || !std::ranges::binary_search(functions, u32{function}))
        return {};
    if (function == APPLICATION_RUNS)
        return {header(AC_SET_ABSOLUTE), CD_MASTER_MEMORY, application, CMemo::Operation, CMemo::AUTO};
    if (function >= MEMORY_RUNS)
        return {header(AC_SET_ABSOLUTE), static_cast<u8>(function), CMemo::INSTANCE, CMemo::Operation, CMemo::AUTO};
    return {header(AC_EVENT), static_cast<u8>((function >> 8) - 1), 8, CTransi::StartAuto, static_cast<u8>(function)};
}

// --- rows --------------------------------------------------------------------------------------------------------

const KeywordTable& CGPI::keywords()
{
    using A = TGPIApplication;
    static constexpr u32 edges[] = {RISING, FALLING, EITHER};
    // clang-format off
    static constexpr Keyword rows[] = {
        {Enable,   AT(TGPI, enabled),          onOff},
        {Name,     TEXT(A, name),              text()},
        {Function, AT(A, function),            oneOf(functions), 0, {.alsoMarks = {Command}}},
        {Trigger,  {.manner = unmarked, .actuate = call<&CGPI::fire>, .letter = 'O'}},
        {Edge,     AT(TGPIEnvironment, edge),  oneOf(edges)},
        {Command,  {.actuate = call<&CGPI::setCommand>, .check = call<&CGPI::checkCommand>,
                    .answer = call<&CGPI::answerCommand>, .alsoMarks = {Function}, .at = TEXT(A, command)}},
    };
    // clang-format on
    static constexpr KeywordTable table(records<TGPI, A, TGPIEnvironment>(), rows, Command, answered, byRecord);
    return table;
}

std::span<const Setting> CGPI::settings() const
{
    static constexpr Choice edges[] = {{"Rising", RISING}, {"Falling", FALLING}, {"Either", EITHER}};
    static constexpr Setting all[] = {{"Edge", AT(TGPIEnvironment, edge), choice(edges)}};
    return all;
}

bool CGPI::Init(TCmdDestObj newAddress)
{
    const bool result = CVideoObject::Init(newAddress);
    CEventManager::GetInstance()->CallByEvent(EV_APPLICATION_SETTINGS, {this, &CGPI::applySettings});
    return result;
}

// New settings of the application: they also say whether inputs are enabled at all.
void CGPI::applySettings(Arg application, Arg, Arg receiver)
{
    const bool isMeant = receiver == 0xFFFF || receiver == Arg{address.word()};
    if (isMeant && takeSwitch(*this, application, &TAppSet::gpiEnable, record<TGPI>().enabled))
        feedbackBits.Set(Enable);
}

// --- the command -------------------------------------------------------------------------------------------------

// A message in its short form: the lower bits of its first byte tell how many bytes follow.
static std::size_t lengthOf(std::span<const u8> command) { return command.empty() ? 0 : (command[0] & 31) + 1u; }
static bool isOfTally(const TGPIApplication& own) { return own.command[0] != 0 && own.command[1] == CD_TALLY; }

void CGPI::setCommand(CVideoObjectMsg& msg, const Keyword&)
{
    constexpr u8 LONG_FORM = 31;
    TGPIApplication& own = record<TGPIApplication>();
    const std::size_t length = lengthOf(msg.data);
    const bool isMessage =
        length <= msg.data.size() && length <= sizeof own.command && (length == 0 || (msg.data[0] & 31) != LONG_FORM);
    if (!msg.hasValue() || !asserted(isMessage, "command is one short message"))
        return msg.refuse();
    if (isOfPanel() && isOfTally(own)) {  // what it has set on air is let go
        input = OPEN;
        trigger();
    }
    std::ranges::fill(own.command, u8{0});
    if (length > 1)
        std::ranges::copy(msg.data.first(length), own.command);
    if (isOfTally(own))
        input = OPEN;
}

void CGPI::checkCommand(CVideoObjectMsg& msg, const Keyword&)
{
    auto& command = record<TGPIApplication>().command;
    const bool isSound = (command[0] & 31) != 31;
    if (!isSound || msg.bfd.andInit)
        std::ranges::fill(command, u8{0});
    msg.returnValue = checkResult(msg, isSound);
}

void CGPI::answerCommand(CVideoObjectMsg& msg, const Keyword&)
{
    const std::span command(record<TGPIApplication>().command);
    answer(msg, command.first(std::min(lengthOf(command), command.size())));
}

// --- the contact -------------------------------------------------------------------------------------------------

void CGPI::checkAll()
{
    for (u8 i = 0; i < COUNT_OF_PANEL; ++i)
        if (CGPI* const gpi = CDataBase::GetInstance()->GetEntry({CD_GPI, static_cast<u8>(FIRST_OF_PANEL + i)}))
            gpi->CheckGpi();
}

// Tally is a level, not an event: the mainframe is told once what it is.
void CGPI::CheckGpi()
{
    const InputState before = input;
    input = (sysGPIGet() >> (address.co - FIRST_OF_PANEL) & 1) != 0 ? CLOSED : OPEN;
    const bool isFirstTally = !isTallyTold && operationPhase == OP_NORMAL && isOfTally(record<TGPIApplication>());
    isTallyTold |= isFirstTally;
    const u8 edge = record<TGPIEnvironment>().edge;
    const bool isWanted = edge == EITHER || (edge == RISING) == (input == CLOSED);
    const bool isFired = before != UNKNOWN && before != input && isWanted && record<TGPI>().enabled != 0;
    if (!isFired && !isFirstTally)
        return;
    trigger();
}

void CGPI::fire(CVideoObjectMsg& msg, const Keyword&)
{
    if (isOfPanel() && msg.argumentClass == AC_EVENT)
        trigger();
}

void CGPI::trigger()
{
    CEventManager::GetInstance()->TriggerEvent(EV_GPI, address.word());
    const TGPIApplication& own = record<TGPIApplication>();
    if (own.function != 0) {
        const Message message = messageOf(own.function, static_cast<u8>(GetApplication()));
        return send(std::span(message).first(lengthOf(message)));
    }

    std::array<u8, sizeof own.command> command;
    std::ranges::copy(own.command, command.begin());
    if (isOfTally(own)) {
        constexpr std::size_t LEVELS = 13, LEVEL_COUNT = 8;
        if (input == UNKNOWN)
            return;
        std::fill_n(command.begin() + LEVELS, LEVEL_COUNT, input == CLOSED ? u8{0xFF} : u8{0});
    }
    send(std::span(command).first(lengthOf(command)));
}

// To the mainframe, or to what is the panel's own. Other applications are left alone, but a contact works for its own one
// whichever the operator works in.
void CGPI::send(std::span<const u8> message) const
{
    constexpr std::size_t SHORTEST = 4;
    if (message.size() < SHORTEST || CMsgDispatcher::GetInstance() == nullptr)
        return;
    const TCmdDestObj target{message[1], message[2]};
    const bool isOfPanel = target.cd == CD_PANEL || CGPO::isPanels(target);
    const unsigned own = GetApplication(), its = target.cd == CD_MASTER_MEMORY
                                                     ? target.co  // one for each application
                                                     : CDataBase::GetInstance()->GetApplication(target);
    if (!isOfPanel && (its != own || own == CDataBase::ALL_APPLICATIONS))
        return;
    CCommandSender sender;
    sender.New(static_cast<EArgClass>(message[0] >> 5), target, message[3]);
    sender.Append(message.subspan(SHORTEST));
    CMsgDispatcher& dispatcher = *CMsgDispatcher::GetInstance();
    if (isOfPanel)
        dispatcher.DispatchForeignMsg(sender.Complete());
    else
        dispatcher.DispatchOutgoingMsgAlreadyFiltered(sender.Complete(), CCommandSender::ROOM, TO_MAINFRAME);
}

// --- for the shell -----------------------------------------------------------------------------------------------

bool CGPI::OnShowState()
{
    const TGPIApplication& own = record<TGPIApplication>();
    const std::string_view name = textIn(own.name);
    io::printf("\nState of CGPI instance %s\n enabled=%d  edge=%d  input=%d\n Name=\"%.*s\"  Function=0x%x\n Command=",
               GetName(), record<TGPI>().enabled, record<TGPIEnvironment>().edge, input, static_cast<int>(name.size()),
               name.data(), own.function + 0u);
    for (const u8 byte : own.command)
        io::printf(" %02x", byte);
    io::printf("\nInputs 1..6: ");
    for (int i = 0; i < COUNT_OF_PANEL; ++i)
        io::printf("%d", sysGPIGet() >> i & 1);
    io::printf("\n");
    return true;
}
