#include "panel/hardware/model.h"

#include "panel/hardware/hardware.h"

#include <algorithm>

const PanelKeys& panelKeys()
{
    static const PanelKeys& keys = electronics::panelModel(panelModel());
    return keys;
}

bool hasKey(unsigned address)
{
    const auto& keys = electronics::wiring(panelModel(), CControlpanelHardware::ReadDilSwitch()).keys;
    return std::ranges::count(keys, address) != 0;
}
