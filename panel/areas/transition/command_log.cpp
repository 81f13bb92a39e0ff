#include "panel/areas/transition/command_log.h"

#include "platform/io/io.h"
#include "platform/kernel/shell.h"

#include <string>

bool CTransitionErrorBox::isEnabled = false;

CTransitionErrorBox::CTransitionErrorBox() : CErrorBox(5000, "/ramdisk/transerr.log", "/ramdisk/transerr.bak") {}

CTransitionErrorBox* CTransitionErrorBox::GetInstance()
{
    static auto* const theInstance = new CTransitionErrorBox;
    return theInstance;
}

void CTransitionErrorBox::log(TCmdDestObj transition, char what)
{
    if (!isEnabled)
        return;
    const Entry whole(*GetInstance());
    GetInstance()->WriteTime();
    GetInstance()->WriteToLogFile("%d S5 %02x %02x %c", static_cast<int>(tickGet()), transition.cd, transition.co,
                                  what);
}

void CTransitionErrorBox::ShowTransErrorBox(bool backup)
{
    const std::string line(79, '-');
    io::printf("%s\n%24sErrorBox Contents \n%s\n", line.c_str(), "", line.c_str());
    GetInstance()->ShowLogFile(backup);
    io::printf("%s\n", line.c_str());
}

void CTransitionErrorBox::ClearTransErrorBox() { GetInstance()->CreateNewLogFile(); }

void CTransitionErrorBox::SetTransErrorScreenOutput(bool on) { GetInstance()->SetOutputMode(on ? OUT_FULL : OUT_NONE); }

SHELL_COMMAND_AS("ShowTransErrorBox", &CTransitionErrorBox::ShowTransErrorBox);
SHELL_COMMAND_AS("ClearTransErrorBox", &CTransitionErrorBox::ClearTransErrorBox);
SHELL_COMMAND_AS("SetTransErrorScreenOutput", &CTransitionErrorBox::SetTransErrorScreenOutput);
SHELL_COMMAND_AS("EnableTransErrorBox", &CTransitionErrorBox::EnableTransErrorBox);
SHELL_COMMAND_AS("DisableTransErrorBox", &CTransitionErrorBox::DisableTransErrorBox);
