// Texts that other devices keep in files.
#pragma once

#include "menu/widgets/dialog.h"

#include <optional>

// Nothing when the device doesn't bring it. Waits for the device; `scratch` is a file that it is copied to.
std::optional<std::string> fetchText(u32 device, const char* file, const char* scratch);

// Fetches one from the mainframe and shows it, until the operator ends with OK.
class CYMRemoteTextFileDisplayDlg : public CYMDialogBase {
public:
    CYMRemoteTextFileDisplayDlg(const char* title, const char* file);
};
