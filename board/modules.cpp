#include "board/modules.h"

#include "platform/board/outside.h"
#include "platform/board/settings.h"
#include "platform/board/sys.h"
#include "platform/io/device.h"
#include "platform/io/host_files.h"
#include "platform/io/listing.h"
#include "platform/kernel/command.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <stdexcept>

namespace board {

namespace {

constexpr const char* VOLUME = "/modules";
constexpr const char* PACKAGES = "/packages";
constexpr const char* PROTOCOLS = "/protocols";

struct Module {
    const char* name;
    const char* entry;   // a command
    bool inMaintenance;  // also loaded when only the kernel modules are wanted
    const char* after;   // the module without which its entry would wait for ever
    const char* with;    // loaded along when only some are named
};

// In the order of loading, since each binds to the names of those before it. Then the entries are called in the order
// of this table, except that the menu comes last: menuapp's BelvaneMenu is the newer one and takes the place of
// menukernel's. The menu lists all devices with an installation slave, and this board is one of them.
// clang-format off
constexpr Module MODULES[] = {
    {"instmaster", "CreateConfigMaster", true,  nullptr,     nullptr},
    {"instslave",  "CreateConfigSlave",  true,  nullptr,     nullptr},
    {"menukernel", "BelvaneMenu",        true,  nullptr,     "instslave"},
    {"rsenv",      "RseStart",           false, nullptr,     nullptr},
    {"panelcore",  "startMixer",         false, nullptr,     nullptr},
    {"menuapp",    "BelvaneMenu",        false, "panelcore", nullptr},
};
// clang-format on

// Modules and packages lie beside the program, where the build puts them.
std::string built(const std::string& folder) { return io::hostBesideProgram("../" + folder); }

std::string moduleFolder() { return built("lib"); }

std::string fileOf(const std::string& module) { return "lib" + module + ".so"; }

bool isBuilt(const std::string& module) { return io::hostExists(moduleFolder() + '/' + fileOf(module)); }

bool has(const std::vector<std::string>& modules, const char* name)
{
    return std::find(modules.begin(), modules.end(), name) != modules.end();
}

void callEntry(const Module& module)
{
    if (commandCall(module.entry) != OK)
        printErr("%s has no %s yet\n", module.name, module.entry);
}

void layOutText(std::string_view wanted, const std::string& path)
{
    std::string present;
    if ((io::readWhole(path.c_str(), present) != OK || present != wanted) && io::writeWhole(path.c_str(), wanted) != OK)
        printErr("%s can't be written: %s\n", path.c_str(), std::strerror(errno));
}

// Also replaces an older package, and one that a full disk has cut.
void layOut(const std::string& original, const std::string& path)
{
    std::string wanted;
    if (io::readWhole(original.c_str(), wanted) != OK)
        printErr("%s can't be read: %s\n", original.c_str(), std::strerror(errno));
    else
        layOutText(wanted, path);
}

// With these an installation over the network can be taken back: the board starts its own software again.
void layOutBootFiles()
{
    io::mkdir("/flash/boot");
    layOutText("flash\n", "/flash/boot/bootline.dat");
    layOutText("ld\n", "/flash/boot/script");
}

// The remote services find the protocols of serial devices among the board's files.
void layOutProtocols()
{
    if (io::volumeAdd(PROTOCOLS, {.folder = built("protocols"), .writeProtected = true}) != OK)
        return;
    for (const std::string folder : {"/appli", "/drv"}) {
        io::mkdir(("/flash" + folder).c_str());
        for (const std::string& module : io::namesIn(PROTOCOLS + folder))
            layOut(PROTOCOLS + folder + '/' + module, "/flash" + folder + '/' + module);
    }
}

}  // namespace

std::vector<std::string> chooseModules(const std::vector<std::string>& named)
{
    if (named == std::vector<std::string>{"none"})
        return {};
    const auto comesAlong = [&](const char* name) {
        return std::ranges::any_of(MODULES, [&](const Module& other) {
            return other.with && !std::strcmp(other.with, name) && has(named, other.name);
        });
    };
    std::vector<std::string> chosen;
    for (const Module& module : MODULES)
        if (named.empty() ? isBuilt(module.name) : has(named, module.name) || comesAlong(module.name))
            chosen.push_back(module.name);
    std::string all;
    for (const Module& module : MODULES)
        all += (all.empty() ? "" : ", ") + std::string(module.name);
    for (const std::string& name : named) {
        if (!has(chosen, name.c_str()))
            throw std::runtime_error("unknown module " + name + "; there are " + all);
        if (!isBuilt(name))
            throw std::runtime_error("module " + name + " is not built: there is no " + moduleFolder() + '/' +
                                     fileOf(name));
    }
    for (const Module& module : MODULES)
        if (module.after && has(chosen, module.name) && !has(chosen, module.after))
            throw std::runtime_error(std::string("module ") + module.name + " needs " + module.after);
    return chosen;
}

void layOutPackages()
{
    if (!io::hostExists(built("packages")) ||
        io::volumeAdd(PACKAGES, {.folder = built("packages"), .writeProtected = true}) != OK)
        return;
    std::vector<std::string> places{"/flash0/modules"};
    if (hasOwnSoftware()) {
        places.insert(places.end(), {"/flash", "/flash/boot/modules"});
        layOutBootFiles();
        layOutProtocols();
    }
    for (const std::string& place : places) {
        io::mkdir(place.c_str());
        for (const std::string& package : io::namesIn(PACKAGES))
            layOut(PACKAGES + ('/' + package), place + '/' + package);
    }
}

// Tells the windows of several panels apart.
static std::string ownTitle()
{
    char name[64] = "";
    sysDeviceNameGet(name, sizeof name);
    std::string title = *name ? name : "Panel";
    std::erase(title, '"');
    return title + ' ' + settings().text("address");
}

bool hasDisplay() { return std::getenv("DISPLAY") || std::getenv("WAYLAND_DISPLAY"); }

bool startModules(const std::vector<std::string>& modules, bool hasScreen)
{
    if (io::volumeAdd(VOLUME, {.folder = moduleFolder(), .writeProtected = true}) != OK)
        return false;
    std::vector<const Module*> started;
    for (const Module& module : MODULES) {
        if (!has(modules, module.name) || (sysStartModeGet() != 0 && !module.inMaintenance))
            continue;
        if (!ld(0, 0, (VOLUME + ('/' + fileOf(module.name))).c_str()))
            return false;
        started.push_back(&module);
    }
    if (hasScreen && hasDisplay() && has(modules, "menukernel"))
        shellCall(("screenOpen \"" + ownTitle() + '"').c_str());
    const auto isMenu = [](const Module* module) { return !std::strcmp(module->entry, "BelvaneMenu"); };
    const Module* menu = nullptr;
    for (const Module* module : started) {
        if (isMenu(module))
            menu = module;
        else
            callEntry(*module);
    }
    if (menu)
        callEntry(*menu);
    return true;
}

}  // namespace board
