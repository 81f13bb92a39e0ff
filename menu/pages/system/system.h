// Pages that come by themselves, beside those of rows.
#pragma once

#include "menu/widgets/page_window.h"

#include <memory>

// A question has come that the menu may not be left for.
bool isWaitingForAnAnswer();

// What the installation wants everybody to read when the menu starts; null: nothing.
std::unique_ptr<CYMWindowBase> makeStartupInfo();

// Covers the screen while the panel is locked.
class CYMenuPanelLock : public CYMWindowBase {
public:
    CYMenuPanelLock();
    const char* GetDlgTitle() override { return "Panel is locked"; }
};
