// A log of all cuts and fades that the panel sends, for tracing. It lies on the RAM disk with one backup, and is off
// until the diagnosis or the shell switches it on.

#pragma once

#include "com/core/types.h"
#include "com/logs/error_log.h"

class CTransitionErrorBox : public CErrorBox {
public:
    static CTransitionErrorBox* GetInstance();
    static bool IsEnabled() { return isEnabled; }
    static void log(TCmdDestObj transition, char what);  // 'C' a cut, 'A' a fade

    static void ShowTransErrorBox(bool backup);
    static void ClearTransErrorBox();
    static void SetTransErrorScreenOutput(bool on);
    static void EnableTransErrorBox() { isEnabled = true; }
    static void DisableTransErrorBox() { isEnabled = false; }

private:
    CTransitionErrorBox();
    static bool isEnabled;
};
