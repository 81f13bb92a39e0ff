#include "menu/widgets/host.h"

CYMMenuHost* CYMMenuHost::s_host = nullptr;

bool Navigate(ZafEventType code)
{
    CYMMenuHost* host = CYMMenuHost::s_host;
    const bool isPage = code >= YM_EVENT_GOTO_MENU && code < YM_EVENT_NEXT_MENU;
    if (!isPage && code != YM_EVENT_NEXT_MENU)
        return false;
    if (host && isPage)
        host->GotoDialogDelayed(static_cast<int>(code - YM_EVENT_GOTO_MENU), 1, -1);
    else if (host)
        host->GotoNextDialog();
    return true;
}
