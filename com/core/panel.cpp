#include "com/core/panel.h"

#include "platform/board/sys.h"
#include "platform/electronics/wiring.h"

static PanelPort nothingAttached;
PanelPort* thePanel = &nothingAttached;

int panelModel()
{
    static const int model = sysDeviceTypeGet() | 0x10;
    return model;
}

bool isNorvexPanel()
{
    static const bool isIt = electronics::panelModel(panelModel()).variant == electronics::Variant::belvane;
    return isIt;
}
