#include "panel/hardware/model.h"

const PanelKeys& panelKeys()
{
    static const PanelKeys& keys = electronics::panelModel(panelModel());
    return keys;
}
