#include "com/core/panel.h"

#include "platform/board/sys.h"
#include "platform/electronics/wiring.h"

static PanelPort nothingAttached;
PanelPort* thePanel = &nothingAttached;

int panelModel()
{
    static const int model = electronics::modelOf(sysDeviceTypeGet());
    return model;
}

bool isNorvexPanel()
{
    static const bool isIt = electronics::panelModel(panelModel()).variant == electronics::Variant::belvane;
    return isIt;
}
