#include "panel/settings/application_store.h"

#include "com/core/database.h"
#include "com/core/lines.h"
#include "com/core/phases.h"
#include "com/core/tasks.h"
#include "com/core/text.h"
#include "com/files/application_archives.h"
#include "com/files/application_control.h"
#include "com/files/application_load.h"
#include "com/files/running_application.h"
#include "com/messages/command.h"
#include "com/messages/dispatcher.h"
#include "com/network/addresses.h"
#include "com/network/device_table.h"
#include "com/settings/application_settings.h"
#include "com/system/system.h"
#include "platform/io/file_set.h"
#include "platform/io/io.h"
#include "platform/io/listing.h"
#include "platform/kernel/shell.h"
#include "platform/net/net.h"
#include "platform/net/transfer.h"

#include <algorithm>
#include <cstdio>
#include <ranges>

static constexpr TCmdDestObj CONTROL = CAppControl::ADDRESS, SETTINGS = CAppSettings::ADDRESS,
                             STORE = CAppArchiveCPStoreSupport::ADDRESS;
static constexpr int PRIORITY = 230, STACK = 10000;  // of long jobs

const KeywordTable& CAppArchiveCPStoreSupport::keywords()
{
    using S = CAppArchiveCPStoreSupport;
    static constexpr Special inTask{.actuate = call<&S::startTask>};
    static constexpr Keyword rows[] = {
        {SetApplicationBase, {.actuate = call<&S::setBase>}},
        {StoreApplication, inTask},
        {LoadApplication, inTask},
        {DeleteApplication, inTask},
        {RenameApplication, {.actuate = call<&S::rename>}},
        {ProgressDelete, {.actuate = call<&S::showProgress>}},
    };
    static constexpr KeywordTable table(records<>(), rows, ProgressDelete, unmarked, byRecord);
    return table;
}

// --- beside everything else ------------------------------------------------------------------------------------------

template <class... Values>
static void report(u8 kw, const Values&... values)
{
    const ModelLock model;
    CCommandSender().Send(TO_SELF, AC_ANSWER, CONTROL, kw, values...);
}

static CAppControl& control()
{
    CAppControl* const control = CDataBase::GetInstance()->GetEntry(CONTROL);
    return *control;
}

static int loadCount()
{
    const CAppLoad* const loader = CDataBase::GetInstance()->GetEntry(CAppLoad::ADDRESS);
    return loader->LoadCount();
}

// Reports of loads and stores begin with who tells it, and the application.
static void reportEnd(u8 kw, std::string_view failure)
{
    const ModelLock model;
    control().endFollowing();
    report(kw, Stored<u32>(CIPAddress::GetInstance()->MyAddress()), u8{0}, failure);
    CSystem::GetInstance()->beginWaitingCopies();
}
// What the operator reads when one panel has none of it.
static std::string failureOf(u32 panel, const char* text) { return panel != 0 ? hostOf(panel) + text : ""; }

// --- names -----------------------------------------------------------------------------------------------------------

bool CAppArchiveCPStoreSupport::isName(std::string_view name)
{
    return io::nameOk(name) && hasVisible(name) && name.find_first_of("?*\"") == name.npos && !io::isUnfinished(name);
}

bool CAppArchiveCPStoreSupport::isNewName(std::string_view name)
{
    return isName(name) && isPlain(name) && name.size() < sizeof TAppSet::name;
}

// Empty when it is none.
static std::string takeName(Reader& data, bool (*isGood)(std::string_view name))
{
    const std::string name(data.takeText());
    if (isGood(name))
        return name;
    io::printf("\"%s\" can't be the name of an application\n", name.c_str());
    return {};
}

void CAppArchiveCPStoreSupport::setBase(CVideoObjectMsg& msg, const Keyword&)
{
    constexpr std::size_t LONGEST = 127;
    std::string directory(Reader(msg.data).takeText().substr(0, LONGEST));
    if (directory.size() > 1 && directory.ends_with('/'))
        directory.pop_back();
    // The stick itself is none: devices install their software from there.
    if (isKeptByPanel(directory) && net::tftpdTakes(directory) && io::mkdir(directory.c_str()) == OK)
        base = directory;
    settle();  // the stick may have come after the start
}

// The list of the devices whose parts an application has.
static std::string listPath(const std::string& application) { return application + "/devices.ini"; }
static std::string listIn(const std::string& application)
{
    std::string devices;
    io::readWhole(listPath(application).c_str(), devices);
    return devices;
}

struct ListedPanel {
    std::string line;
    char host[16]{};
    unsigned number = 0;  // of the directory with its part

    std::string unit() const { return "cp" + std::to_string(number); }
};
static std::vector<ListedPanel> panelsIn(std::string_view devices)
{
    std::vector<ListedPanel> panels;
    while (!devices.empty()) {
        ListedPanel panel{std::string(takeLine(devices))};
        if (std::sscanf(panel.line.c_str(), "CP%u = \"%15[0123456789.]\"", &panel.number, panel.host) == 2)
            panels.push_back(panel);
    }
    return panels;
}
static bool isListed(std::string_view host, const std::string& devices)
{
    return devices.find('"' + std::string(host) + '"') != devices.npos;
}

static bool isApplication(const std::string& directory) { return io::exists(listPath(directory)); }

std::vector<std::string> CAppArchiveCPStoreSupport::storedApplications() const
{
    std::vector<std::string> names = io::namesIn(base);
    std::erase_if(names, [this](const std::string& name) {
        const std::string path = pathOf(name);
        return !isName(name) || path.size() >= sizeof TAppSet::storageLocation || !isApplication(path);
    });
    return names;
}

// --- with the mainframe, which fetches and brings the files --------------------------------------------------------

// A save or a load begins when the panel works with its mainframe. The settings tell then where the application lies.
static bool begin(u8 endKw)
{
    constexpr int PATIENCE_SECONDS = 30;
    control().follow(endKw);
    awaitNormalOperation(PATIENCE_SECONDS);
    control().follow(endKw);  // what has been told before was about another one
    return operationPhase == OP_NORMAL;
}

// Sends the commands and waits for the end. Each message is sent once, and one may be lost; and nobody but this panel's
// own loader promises to tell his end. When nobody has told or brought anything for a while, nobody will.
template <class Condition>
static bool carryOut(std::span<const u8> commands, Condition hasEnded)
{
    constexpr int SILENCE_SECONDS = 30;
    ApplicationCopy& copy = control().followed();
    awaitNormalOperation();  // another panel's load may have begun, and this panel attaches anew for it
    {
        const ModelLock model;
        if (operationPhase != OP_NORMAL || copy.isBrokenOff)
            return false;
        CMsgDispatcher::GetInstance()->DispatchOutgoingMsg(commands, CCommandComposer::ROOM, TO_MAINFRAME);
    }
    net::tftpdFollow([&](const std::string& file, bool isTaken) {
        copy.files[file] |= isTaken;  // perhaps with another try
        control().haveNews();
    });
    const u32 mainframe = CIPAddress::GetInstance()->MyMFAddress();  // a panel tells of each file instead
    for (int silence = 0; !copy.isBrokenOff && silence < SILENCE_SECONDS && !hasEnded();)
        silence = control().awaitNews(sysClkRateGet()) || net::tftpdIsBusy(mainframe) ? 0 : silence + 1;
    net::tftpdFollow({});
    return !copy.isBrokenOff && copy.isGood && copy.hasOwnEnded();
}

// The first of those that are still there, work with the same mainframe and fit; 0: there is none.
template <class Condition>
static u32 findPanel(std::span<const TDEVICE_INFO> panels, Condition fits)
{
    const auto found = std::ranges::find_if(panels, [&](const TDEVICE_INFO& panel) {
        return panel.connectedAddr == CIPAddress::GetInstance()->MyMFAddress() &&
               CDeviceTable::GetInstance()->DeviceExists(panel.ipAddr) && fits(panel.ipAddr);
    });
    return found != panels.end() ? found->ipAddr : 0;
}

template <class... Values>
static void add(std::vector<u8>& commands, EArgClass argumentClass, TCmdDestObj object, u8 kw, const Values&... values)
{
    CCommandComposer command;
    command.New(argumentClass, object, kw);
    (command.Append(values), ...);
    const auto whole = command.Complete();
    commands.insert(commands.end(), whole.begin(), whole.end());
}

void CAppArchiveCPStoreSupport::loadApplication(const std::string& name)
{
    constexpr u8 BREAK = 3;
    const std::string path = pathOf(name);
    if (!io::exists(path)) {
        io::printf("%s does not exist.\n", path.c_str());
        return reportEnd(CAppControl::LoadAppliReady, "Application load failed!");
    }
    current = name;
    if (!begin(CAppControl::LoadAppliReady))
        return reportEnd(CAppControl::LoadAppliReady, "Application load failed!");
    // Of two that have the same place nobody knows which one runs, until the mainframe has taken the new one.
    const running::Application loaded = running::applicationAt(path);
    const bool isClear = !running::isNamed(path) || running::find() == loaded;
    isClear ? running::note(loaded) : running::noteOnly({path});

    const Stored<u32> panel = CIPAddress::GetInstance()->MyAddress();
    TAppSet shown;  // the path leads there
    storeText(shown.name, name);
    std::vector<u8> command;
    add(command, AC_EVENT, CONTROL, CAppControl::LoadApplication, panel, panel, textIn(shown.name),
        std::string_view(path), BREAK);
    const std::string devices = listIn(path);
    const ApplicationCopy& copy = control().followed();
    // Another panel that hasn't told yet how its load has ended.
    const auto latePanel = [&] {
        return findPanel(CDeviceTable::GetInstance()->GetDevices(DEV_PANEL),
                         [&](u32 other) { return !copy.ended.contains(other) && isListed(dotted(other), devices); });
    };
    const bool isLoaded = carryOut(command, [&] { return !copy.isGood || (copy.hasOwnEnded() && latePanel() == 0); });
    // The panels load after the mainframe. From then on this one runs, whether all have got their parts or not.
    if (std::ranges::any_of(copy.ended,
                            [](u32 device) { return device != CIPAddress::GetInstance()->MyMFAddress(); })) {
        running::noteOnly(loaded);
        devicesLoaded = devices;
    }
    reportEnd(CAppControl::LoadAppliReady,
              isLoaded ? failureOf(latePanel(), ": load failed!") : "Application load failed!");
}

// Each device has a directory, which is made with the list of devices.
static std::vector<std::string> devicesOf(const std::string& application)
{
    std::vector<std::string> names = io::namesIn(application);
    std::erase_if(names, [&](const std::string& name) { return !io::isDirectory(application + '/' + name); });
    return names;
}

// The mainframe still lists a panel that has just died, and its part won't come. One that was never heard of may be slow, and
// is waited for.
static void leaveOutDead(std::span<const TDEVICE_INFO> panels, const std::string& application)
{
    constexpr int PATIENCE_SECONDS = 10;  // each tells of every file that it brings
    ApplicationCopy& copy = control().followed();
    const auto isDead = [&](u32 panel) {
        const auto told = copy.toldAt.find(panel);
        const s64 last = told != copy.toldAt.end() ? told->second : copy.begunAt;
        return !copy.ended.contains(panel) && ticksSince(last) >= PATIENCE_SECONDS * sysClkRateGet() &&
               !CDeviceTable::GetInstance()->DeviceExists(panel) &&
               std::ranges::count(panels, panel, &TDEVICE_INFO::ipAddr) != 0;
    };
    std::string devices = listIn(application);
    for (const ListedPanel& panel : panelsIn(devices))
        if (isDead(net::inet_addr(panel.host))) {
            io::removeTree(application + '/' + panel.unit());
            std::erase_if(copy.files, [&](const auto& file) { return file.first.ends_with('.' + panel.unit()); });
            devices.erase(devices.find(panel.line), panel.line.size() + 1);
            io::writeWhole(listPath(application).c_str(), devices);
        }
}

// A panel that is off, or hasn't loaded its part yet, brings none. The one that it has stored before stays.
static bool keepOtherParts(const std::string& before, const std::string& application)
{
    if (!before.empty() && !isApplication(before))
        return false;  // it has got another name meanwhile
    std::string devices = listIn(application);
    for (ListedPanel panel : panelsIn(listIn(before))) {
        const std::string part = before + '/' + panel.unit();
        if (isListed(panel.host, devices) || !io::exists(part + "/appli_cp.ini"))
            continue;
        while (io::exists(application + '/' + panel.unit()))
            ++panel.number;
        if (io::copyTree(part, application + '/' + panel.unit()) != OK)
            return false;
        devices += "CP" + std::to_string(panel.number) + " = \"" + panel.host + "\"\r\n";
    }
    return io::writeWhole(listPath(application).c_str(), devices) == OK;
}

// Has the mainframe and its panels bring their parts into the draft.
static bool collectParts(const std::string& name, const std::string& path, std::span<const TDEVICE_INFO> panels)
{
    const std::string draft = io::draftOf(path);
    SetApplicationDir(draft);
    // One datagram brings them all or none. Without its new place, the application would replace the one before.
    const Stored<u32> panel = CIPAddress::GetInstance()->MyAddress();
    std::vector<u8> commands;
    add(commands, AC_SET_ABSOLUTE, SETTINGS, CAppSettings::ApplicationName, std::string_view(name));
    add(commands, AC_SET_ABSOLUTE, SETTINGS, CAppSettings::StorageLocation, panel, std::string_view(path));
    add(commands, AC_EVENT, CONTROL, CAppControl::StoreApplication, panel, u8{0});
    const ApplicationCopy& copy = control().followed();
    const u32 mainframe = CIPAddress::GetInstance()->MyMFAddress();
    const auto haveAllEnded = [&] {
        if (copy.hasOwnEnded())
            leaveOutDead(panels, draft);
        return copy.hasOwnEnded() && copy.ended.contains(mainframe) && devicesOf(draft).size() <= copy.ended.size();
    };
    // Without all reports: each file is there that somebody has tried to bring, and no panel has told how it gets on and
    // not its end.
    const auto haveAllCome = [&] {
        const auto isUnderWay = [&](const TDEVICE_INFO& other) {
            return copy.toldAt.contains(other.ipAddr) && !copy.ended.contains(other.ipAddr);
        };
        return std::ranges::count(copy.files | std::views::values, false) == 0 &&
               std::ranges::none_of(CDeviceTable::GetInstance()->GetDevices(DEV_PANEL), isUnderWay);
    };
    // A panel that was still busy with a store that has failed brings only the rest of its part: the first file is missing.
    const auto hasPart = [&](const std::string& device) {
        const std::string part = draft + '/' + device;
        return device.starts_with("cp") ? io::exists(part + "/appli_cp.ini")
                                        : copy.ended.contains(mainframe) || !io::namesIn(part).empty();
    };
    const bool haveCome = carryOut(commands, haveAllEnded) && (haveAllEnded() || haveAllCome());
    SetApplicationDir({});
    return haveCome && isApplication(draft) && std::ranges::all_of(devicesOf(draft), hasPart);
}

// The draft gets the application's name when all is there, and the disk has kept it.
static bool takePlace(const std::string& path)
{
    const running::Application stored{path, running::applicationAt(io::draftOf(path)).number};
    running::note(stored);
    if (io::placeDirectory(path) != OK)
        return false;
    running::noteOnly(stored);
    return true;
}

// All that is brought for the application is written into a draft. Whatever breaks off before that takes its place, the old
// one has never been touched.
void CAppArchiveCPStoreSupport::storeApplication(const std::string& name, int loadsBefore)
{
    const std::string path = pathOf(name);
    const auto panels = CDeviceTable::GetInstance()->GetDevices(DEV_PANEL);
    // Without the mainframe nobody can tell which application runs. When another panel has loaded one meanwhile, what the
    // operator wanted to save isn't there any more.
    if (!begin(CAppControl::StoreAppliReady) || loadCount() != loadsBefore)
        return reportEnd(CAppControl::StoreAppliReady, "Application save failed!");
    const TAppSet settingsBefore = running::settings();
    const auto before = running::find();
    // The mainframe will name the new place from now on, though the old application runs until the new one is there.
    running::note({before.directory, before.number, path});
    bool isStored = io::beginDirectory(path) == OK && collectParts(name, path, panels);
    // A panel that couldn't load its part has none to bring, though its operator works with it.
    const std::string devices = listIn(io::draftOf(path)), devicesBefore = listIn(before.directory);
    const u32 leftOut = findPanel(panels, [&](u32 other) {
        return !isListed(dotted(other), devices) &&
               (isListed(dotted(other), devicesBefore + devicesLoaded) || control().lacksPart(other));
    });
    isStored = isStored && keepOtherParts(before.directory, io::draftOf(path)) && takePlace(path);
    if (isStored)
        current = name;
    else
        io::breakOffDirectory(path);
    reportEnd(CAppControl::StoreAppliReady,
              isStored ? failureOf(leftOut, ": save failed!") : "Application save failed!");
    if (isStored)
        return;
    awaitNormalOperation();  // the settings tell then whether another panel has loaded one
    if (running::isNamed(path))
        running::namePlace(settingsBefore.serverAddress, textIn(settingsBefore.storageLocation));
}

void CAppArchiveCPStoreSupport::settle()
{
    if (!running::mayBeMisplaced())
        return;
    turns.start("tAppSavTmp", PRIORITY, STACK, [] {
        awaitNormalOperation();
        const auto found = running::find();
        if (!found.isMisplaced())
            return;
        running::note({found.directory, found.number});
        running::namePlace(CIPAddress::GetInstance()->MyAddress(), found.directory);
    });
}

// --- here alone --------------------------------------------------------------------------------------------------

void CAppArchiveCPStoreSupport::rename(CVideoObjectMsg& msg, const Keyword&)
{
    Reader data(msg.data);
    const std::string from = takeName(data, isName), to = takeName(data, isNewName);
    if (from.empty() || to.empty())
        return;
    if (!io::exists(pathOf(to)))  // else that is another one, and both keep their names
        running::noteMove(pathOf(from), pathOf(to));
    if (io::rename(pathOf(from).c_str(), pathOf(to).c_str()) == OK)
        settle();
}

void CAppArchiveCPStoreSupport::deleteApplication(const std::string& name)
{
    const std::string path = pathOf(name);
    io::printf("deleting %s ...\n", path.c_str());
    if (io::withdrawDirectory(path) != OK)
        return report(CAppControl::DeleteAppliReady, "deleting failed: " + name);
    io::removeTree(io::draftOf(path), [](const std::string& file) { report(CAppControl::DeleteAppliInProc, file); });
    report(CAppControl::DeleteAppliReady);
    io::printf("done.\n");
}

// To store, load or delete an application takes long.
void CAppArchiveCPStoreSupport::startTask(CVideoObjectMsg& msg, const Keyword& row)
{
    Reader data(msg.data);
    const std::string name = takeName(data, row.kw == StoreApplication ? isNewName : isName);
    if (name.empty())
        return;
    const auto run = [=, this, kw = row.kw, loadsBefore = loadCount()] {
        kw == StoreApplication  ? storeApplication(name, loadsBefore)
        : kw == LoadApplication ? loadApplication(name)
                                : deleteApplication(name);
    };
    if (!turns.start(row.kw == DeleteApplication ? "tAppDelTmp" : "tAppSavTmp", PRIORITY, STACK, run))
        io::printf("CAppArchiveCPStoreSupport::SpawnTask: taskSpawn failed.\n");
}

void CAppArchiveCPStoreSupport::showProgress(CVideoObjectMsg& msg, const Keyword&)
{
    const std::string text(Reader(msg.data).takeText());
    io::printf("KwProgressDelete: %s\n", text.c_str());
}

// --- for the shell -----------------------------------------------------------------------------------------------

bool CAppArchiveCPStoreSupport::OnShowState()
{
    io::printf("CAppArchiveCPStoreSupport:\n\n  application base         : %s\n  current application name : %s\n\n"
               "  available applications:\n",
               base.c_str(), current.c_str());
    for (const std::string& name : storedApplications())
        io::printf("    %s\n", name.c_str());
    return true;
}

template <u8 kw>
static int command(const char* text)
{
    const ModelLock model;
    CCommandSender().Send(TO_SELF, AC_SET_ABSOLUTE, STORE, kw, std::string_view(text));
    return OK;
}
SHELL_COMMAND_AS("cpStoreBase", &command<CAppArchiveCPStoreSupport::SetApplicationBase>);
SHELL_COMMAND_AS("cpStoreSave", &command<CAppArchiveCPStoreSupport::StoreApplication>);
SHELL_COMMAND_AS("cpStoreLoad", &command<CAppArchiveCPStoreSupport::LoadApplication>);
SHELL_COMMAND_AS("cpStoreDelete", &command<CAppArchiveCPStoreSupport::DeleteApplication>);
