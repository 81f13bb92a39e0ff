#pragma once

#include "platform/toolkit/types.h"

enum Asker : u8 { BY_PANEL, BY_OPERATOR };

// What windows ask of the panel's menu: other pages, and whether something is wrong. The maintenance menu has one page
// and no host: there such requests do nothing.
class CYMMenuHost {
public:
    enum EWarning { NO_WARNING, ERRORS, FATAL_ERRORS };

    virtual ~CYMMenuHost() = default;

    // The page changes when no handler runs and no dialog waits for its answer.
    virtual void GotoDialogDelayed(int page, Asker who = BY_OPERATOR, int part = -1) = 0;
    virtual bool HasPage(int page) const = 0;
    virtual bool IsSubpage() const = 0;  // another page has opened the one that is shown
    virtual void GotoLastMenu() = 0;
    virtual EWarning Warning() = 0;
    // The page that is shown is about something else than what the operator has seen when he touched it last.
    virtual bool MeansAnother() = 0;
    virtual void ShowDiagnosis() = 0;

    static CYMMenuHost* s_host;
};

// Events of buttons that concern no page by itself.
inline constexpr ZafEventType YM_EVENT_GOTO_MENU = 10000;  // and the page's number
inline constexpr ZafEventType YM_EVENT_LAST_MENU = 26384;
inline constexpr ZafEventType YM_EVENT_CLOSE_POPUP = 26518;

// Carries out a request for another page; false for every other event.
bool Navigate(ZafEventType code);
