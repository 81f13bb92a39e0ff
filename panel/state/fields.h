// The bytes of the panel's records: their names, and the highest value that a restart leaves there.

#pragma once

#include "com/core/types.h"

#include <string_view>

struct PanelField {
    std::string_view name;
    u8 most;
};
std::span<const PanelField> panelFields();     // of TControlPanel
std::span<const PanelField> personalFields();  // of TCpPersonalSettings
