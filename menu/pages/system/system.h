// Pages that come by themselves, beside those of rows.
#pragma once

#include "menu/widgets/page_window.h"

#include <memory>

// The page with the switcher's questions shows the last one from now on. Does the operator have to answer it?
bool takeQuestion();

// What the installation wants everybody to read when the menu starts; null: nothing.
std::unique_ptr<CYMWindowBase> makeStartupInfo();

// Covers the screen while the panel is locked.
class CYMenuPanelLock : public CYMWindowBase {
public:
    CYMenuPanelLock();
    const char* GetDlgTitle() override { return "Panel is locked"; }
};
