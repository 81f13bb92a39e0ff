#include "menu/widgets/host.h"

CYMMenuHost* CYMMenuHost::s_host = nullptr;

bool Navigate(ZafEventType code)
{
    const bool isPage = code >= YM_EVENT_GOTO_MENU && code <= YM_EVENT_LAST_MENU;
    if (isPage && CYMMenuHost::s_host)
        CYMMenuHost::s_host->GotoDialogDelayed(static_cast<int>(code - YM_EVENT_GOTO_MENU));
    return isPage;
}
