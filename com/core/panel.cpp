#include "com/core/panel.h"

#include "platform/board/sys.h"

static PanelPort nothingAttached;
PanelPort* thePanel = &nothingAttached;

int panelModel()
{
    static const int model = sysDeviceTypeGet() | 0x10;
    return model;
}

bool isNorvexPanel() { return panelModel() == 26 || panelModel() == 30 || panelModel() == 31; }
