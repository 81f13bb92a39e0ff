#include "com/system/panel_options.h"

#include "com/core/event_manager.h"
#include "com/logs/error_log.h"
#include "com/messages/command.h"
#include "platform/io/io.h"

static CMpCpSystem* instance = nullptr;

CMpCpSystem* CMpCpSystem::GetInstance()
{
    if (instance == nullptr)
        instance = new CMpCpSystem;
    return instance;
}

CMpCpSystem::~CMpCpSystem() { instance = nullptr; }

const KeywordTable& CMpCpSystem::keywords()
{
    static constexpr Keyword rows[] = {{SysOptions, {.manner = answered, .answer = call<&CMpCpSystem::answerOptions>}}};
    static constexpr KeywordTable table(records<>(), rows, SysOptions, usual, allOperational, {Refusal::nowhere});
    return table;
}

bool CMpCpSystem::Init(TCmdDestObj newAddress)
{
    CEventManager::GetInstance()->CallByEvent(EV_SYSTEM_OPTION_INDEX, {this, &CMpCpSystem::tellPanels});
    return CVideoObject::Init(newAddress);
}

void CMpCpSystem::answerOptions(CVideoObjectMsg& msg, const Keyword&) { answer(msg, {&options, 1}); }

void CMpCpSystem::tellPanels(Arg, Arg, Arg)
{
    CCommandSender().Send(TO_PANELS, AC_ANSWER, address, SysOptions, options);
}

bool CMpCpSystem::OnShowState()
{
    io::printf("******* CPSystem *******\nCP System options :\nONAIR_HIGHLIGHTING:%X  \n************************\n",
               options);
    return true;
}
