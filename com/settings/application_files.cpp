#include "com/files/object_file.h"
#include "com/settings/application_settings.h"
#include "com/state/state_area.h"
#include "platform/io/io.h"

// The list of devices is one that nobody serves.
void CAppSettings::CreateApplicationFiles()
{
    const int application = address.co;
    const std::string name(GetAppName());
    const auto add = [&](auto& to, const std::string& path, const char* type, const CStateArea* area = nullptr) {
        ObjectFile file{path, type, area == nullptr ? "ASCII" : "BIN_OBJECT"};
        file.application = application;
        file.objects = area == nullptr ? 0 : area->GetObjectCount();
        to.push_back(std::make_shared<CObjectFile>(file));
    };
    files.clear();
    if (!io::nameOk(name))
        return;
    const std::string directory = "/appli/" + name + '/';
    add(files, directory + "devices.ini", "DEVICES_MF");
    add(files, directory + "state.bin", "STATE_MF", &stateArea(Area::video));
    add(files, directory + "appli.ini", "APPLI_MF");
    if (panelFiles.empty()) {
        add(panelFiles, "/appli/current/state_cp.bin", "STATE_CP", &stateArea(Area::panelVideo));
        if (application == 0)
            add(panelFiles, "/appli/current/appli_cp.ini", "APPLI_CP");
    }
}

void CAppSettings::DeleteApplicationFiles() { files.clear(); }
