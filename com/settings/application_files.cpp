#include "com/settings/application_settings.h"

void CAppSettings::CreateApplicationFiles() {}
void CAppSettings::DeleteApplicationFiles() {}
