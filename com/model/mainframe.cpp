#include "com/model/mainframe.h"

#include "com/system/system.h"

MainframeKind mainframeKind()
{
    const HardwareOptions& options = *CSystem::GetInstance();
    return options.IsNorvexMF_SD() ? NORVEX_SD : options.IsNorvexVO_DI() ? NORVEX_HD : OTHER_MF;
}
