#include "frameworkStep2/modules.h"

#include "frameworkStep2/configuration.h"
#include "platform/io/io.h"
#include "platform/kernel/shell.h"

#include <algorithm>
#include <ctime>
#include <memory>

u8 ModMgr_is_ready_ = 0;

namespace {

constexpr const char* APPLICATIONS = "/flash/appli";
constexpr const char* DRIVERS = "/flash/drv";
constexpr int RESCAN_TICKS = (1 << 28) - 1;
constexpr int START_TICKS = 60;  // in which an application registers its end point
constexpr std::size_t LONGEST_BASE = 15, LONGEST_FILE = 48;
constexpr int UNKNOWN = 3;

int mDiag = 0;

// A module is named as a base, a '.' and its number.
int numberOf(const std::string& file)
{
    const std::size_t point = file.find('.');
    return point == file.npos ? -1 : std::atoi(file.c_str() + point + 1);
}

std::string dateOf(time_t time)
{
    char text[26] = "";
    ctime_r(&time, text);
    return std::string(text).substr(0, 24);
}

using Entry = void (*)();

Entry findEntry(const std::string& file)
{
    std::string routine = file;
    if (const std::size_t point = file.find('.'); point != file.npos)
        routine.replace(point, 1, "_V");
    if (mDiag > 0)
        io::printf("\nfileRoutineName %s", routine.c_str());
    std::string upper = routine;
    std::ranges::transform(upper, upper.begin(),
                           [](char letter) { return letter >= 'a' && letter <= 'z' ? char(letter - 32) : letter; });
    for (const std::string& name : {routine, upper}) {
        void* found = nullptr;
        if (symFindByName(sysSymTbl, (name + "Start__Fv").c_str(), &found, nullptr) == OK)
            return reinterpret_cast<Entry>(found);
    }
    io::printf("\nSearch %s in file %s failed\n", (upper + "Start__Fv").c_str(), file.c_str());
    return nullptr;
}

}  // namespace

CModMgrIc* CModMgrIc::GetInstance()
{
    static auto* const instance = new CModMgrIc;
    return instance;
}

// --- which modules there are --------------------------------------------------------------------------------------

// A file that is no module is named and left alone.
bool CModMgrIc::scan(const char* folder, bool isApplication, std::vector<Module>& modules) const
{
    const std::unique_ptr<io::DIR, io::Closer> directory(io::opendir(folder));
    if (!directory) {
        io::printf("\n Fill of the %s structure failed \n\n ScanDir:opening of the appl/driver directory failed \n",
                   isApplication ? "application" : "driver");
        return false;
    }
    while (const dirent* const entry = io::readdir(directory.get())) {
        const std::string file = entry->d_name, path = std::string(folder) + '/' + file;
        struct stat status {};
        std::string contents;
        if (io::stat(path.c_str(), &status) != OK) {
            io::printf("ERROR ScanFile:getting the status of the file %s failed\n", path.c_str());
            continue;
        }
        if (!S_ISREG(status.st_mode))
            continue;
        if (io::readWhole(path.c_str(), contents) != OK) {
            io::printf("ERROR ParseFile:cannot open file %s\n", path.c_str());
            continue;
        }
        std::vector<ModuleInformation> blocks = readInformation(contents);
        if (blocks.empty() || file.size() > LONGEST_FILE || std::min(file.find('.'), file.size()) > LONGEST_BASE) {
            io::printf("ERROR %s is no protocol module\n", path.c_str());
            continue;
        }
        if (const int all = countBlocks(contents); all > int(blocks.size()))
            io::printf("ERROR %s: only %d of its %d protocols can be read; a block ends with \"#&\", the last one with "
                       "\"##\"\n",
                       path.c_str(), int(blocks.size()), all);
        if (!isApplication)
            blocks.resize(1);
        for (ModuleInformation& block : blocks)
            modules.push_back({file, dateOf(status.st_mtime), std::move(block)});
    }
    return true;
}

bool CModMgrIc::Init()
{
    const bool isFilled = scan(APPLICATIONS, true, applications) && scan(DRIVERS, false, drivers);
    ready = true;
    return isFilled;
}

// Others look at the lists meanwhile, so new ones take their place when they are complete.
void CModMgrIc::Rescan()
{
    std::vector<Module> newApplications, newDrivers;
    if (!scan(APPLICATIONS, true, newApplications) || !scan(DRIVERS, false, newDrivers))
        return;
    for (Module& module : newApplications)
        for (const Module& old : applications)
            if (module.file == old.file && module.date == old.date && module.information == old.information)
                module.active = old.active;
    applications = std::move(newApplications);
    drivers = std::move(newDrivers);
}

std::vector<u8> CModMgrIc::FormulateConfigList() const
{
    constexpr std::size_t MOST = 255;
    std::vector<u8> list{u8(std::min(applications.size(), MOST))};
    std::string told;
    for (const Module& module : std::span(applications).first(list[0])) {
        const std::string& name = module.information.configuration;
        list.insert(list.end(), name.begin(), name.end());
        list.push_back(0);
        told += name + ' ';
    }
    if (mDiag > 0)
        io::printf("Protocol%s\n MsgLength intern %d, extern %d\n", told.c_str(), int(list.size()), int(list.size()));
    return list;
}

CModMgrIc::Module* CModMgrIc::find(std::string_view configuration)
{
    Module* newest = nullptr;
    for (Module& module : applications)
        if (module.information.configuration == configuration &&
            (!newest || numberOf(module.file) >= numberOf(newest->file)))
            newest = &module;
    return newest;
}

const CModMgrIc::Module* CModMgrIc::driverOf(const Module& application) const
{
    const std::string& cep = application.information.driverCep;
    const auto found = std::ranges::find(drivers, cep, [](const Module& driver) { return driver.information.cep; });
    return cep.empty() || found == drivers.end() ? nullptr : &*found;
}

int CModMgrIc::relationsOf(const Module& driver) const
{
    return int(std::ranges::count_if(applications, [&](const Module& module) { return driverOf(module) == &driver; }));
}

int CModMgrIc::IsActive(const char* configuration)
{
    const Module* const module = configuration ? find(configuration) : nullptr;
    return module ? module->active : UNKNOWN;
}

int CModMgrIc::mark(const char* configuration, bool isActive)
{
    Module* const module = configuration ? find(configuration) : nullptr;
    if (!module)
        return UNKNOWN;
    module->active = isActive;
    return 1;
}

// --- loading ------------------------------------------------------------------------------------------------------

// Answers a SetUpStatus.
static u8 load(const char* folder, const std::string& file)
{
    if (moduleFindByName(file.c_str())) {
        if (mDiag > 0)
            io::printf("Already loaded\n");
        return SET_UP_DONE;
    }
    const bool isLoaded = ld(1, 0, (std::string(folder) + '/' + file).c_str()) != nullptr;
    const Entry entry = findEntry(file);
    if (!entry)
        return SET_UP_NO_ENTRY;
    if (!isLoaded)
        return SET_UP_NOT_LOADED;
    entry();
    return SET_UP_DONE;
}

u8 CModMgrIc::loadWithDriver(const Module& application) const
{
    const std::string file = application.file;  // the lists may change while a module starts
    if (const Module* const driver = driverOf(application))
        load(DRIVERS, std::string(driver->file));
    return load(APPLICATIONS, file);
}

u8 CModMgrIc::FindConfigName(const std::string& name, std::string& cep)
{
    const Module* const module = find(name);
    if (!module)
        return SET_UP_UNKNOWN;
    cep = module->information.cep;
    const bool isNew = !moduleFindByName(module->file.c_str());
    const u8 status = loadWithDriver(*module);
    if (isNew && status == SET_UP_DONE)
        taskDelay(START_TICKS);
    return status;
}

RetVal CModMgrIc::LoadApplications(std::string_view file)
{
    constexpr std::size_t MOST = 100;
    constexpr RetVal NO_MODULES = -7;
    if (applications.empty())
        return NO_MODULES;
    std::vector<Module> chosen;
    std::size_t length = 0;
    io::printf("\nProtocol ");
    for (const Module& module : applications)
        if ((file.empty() || module.file == file) && length + module.file.size() + 1 <= MOST) {
            length += module.file.size() + 1;
            io::printf("%s ", module.file.c_str());
            chosen.push_back(module);
        }
    io::printf("\n MsgLength intern %d\n", int(length));
    for (const Module& module : chosen)
        loadWithDriver(module);
    return RV_OK;
}

static void ModMgrTask()
{
    for (;;) {
        taskDelay(RESCAN_TICKS);
        CModMgrIc::GetInstance()->Rescan();
    }
}

bool ModMgrStart()
{
    if (!CModMgrIc::GetInstance()->Init())
        return false;
    if (taskSpawn("tModMgr", 250, 0, 10000, ModMgrTask) == ERROR) {
        io::printf("\n\rModMgrStart taskspawn failed\n\r");
        return false;
    }
    ModMgr_is_ready_ = 1;
    return true;
}

// --- shell --------------------------------------------------------------------------------------------------------

template <class Module>
static void showActive(const Module& module)
{
    io::printf("\n Protocol:                   %s", module.active ? "active" : "inactive");
}

template <class Module>
static void showWhole(int number, const Module& module)
{
    const ModuleInformation& told = module.information;
    io::printf("\n Protocol Nr.%d\n", number);
    showActive(module);
    io::printf("\n Filename:                   %s\n File copy on flash:         %s\n", module.file.c_str(),
               module.date.c_str());
    io::printf("\n Protocol configuration Name:%s\n Protocol application Name:  %s\n Protocol appli Cep Name:    %s"
               "\n Protocol version:           %s\n Protocol creation:          %s",
               told.configuration.c_str(), told.application.c_str(), told.cep.c_str(), told.version.c_str(),
               told.creation.c_str());
}

template <class Module>
static void showShort(const Module& module)
{
    showActive(module);
    io::printf("\n Filename:                   %s\n Protocol configuration Name:%s\n Protocol application Name:  %s"
               "\n Protocol appli Cep Name:    %s",
               module.file.c_str(), module.information.configuration.c_str(), module.information.application.c_str(),
               module.information.cep.c_str());
}

void CModMgrIc::ShowApplications() const
{
    io::printf("\n **************** protocols ****************\n application protocol disk %p",
               static_cast<const void*>(applications.data()));
    if (applications.empty())
        io::printf("No Protocol is allocated\n");
    for (int number = 0; const Module& module : applications) {
        showWhole(++number, module);
        io::printf("\n Protocol driver Cep Name:   %s\n\n", module.information.driverCep.c_str());
    }
}

void CModMgrIc::ShowDrivers() const
{
    io::printf("\n **************** protocols ****************\n driver protocol");
    if (drivers.empty())
        io::printf("No Protocol is allocated\n");
    for (int number = 0; const Module& module : drivers) {
        showWhole(++number, module);
        io::printf("\n Protocol relation:          %d\n\n", relationsOf(module));
    }
}

void CModMgrIc::ShowAll() const
{
    io::printf("\n **************** protocols ***************************************"
               "\n complete protocol visualisation (also the relationships");
    for (int number = 0; const Module& module : applications) {
        io::printf("\n ---------------- protocols ----Nr.%d --------------------------", ++number);
        showShort(module);
        io::printf("\n ---------------- corresponding driver protocol ----------------");
        if (const Module* const driver = driverOf(module))
            showShort(*driver);
        else
            io::printf("\n No relationships");
        io::printf("\n\n");
    }
}

static int StartLoader(const char* file) { return CModMgrIc::GetInstance()->LoadApplications(file); }
static void ModMgrAppShow() { CModMgrIc::GetInstance()->ShowApplications(); }
static void ModMgrDrvShow() { CModMgrIc::GetInstance()->ShowDrivers(); }
static void ModMgrShow() { CModMgrIc::GetInstance()->ShowAll(); }

static void ModMgrDebug(int level)
{
    io::printf("At the moment we have only the protocols\nTo active it print anything larger than 0\n");
    mDiag = level;
}

SHELL_COMMAND(StartLoader);
SHELL_COMMAND(ModMgrAppShow);
SHELL_COMMAND(ModMgrDrvShow);
SHELL_COMMAND(ModMgrShow);
SHELL_COMMAND(ModMgrDebug);
