#include "installation/master/master.h"

CConfigMasterIfc* CConfigMasterIfc::GetInstance() { return CMaster::existing(); }
