#include "panel/settings/application_store.h"

#include "com/core/database.h"
#include "com/core/event_manager.h"
#include "com/core/lines.h"
#include "com/core/phases.h"
#include "com/core/tasks.h"
#include "com/core/text.h"
#include "com/files/application_archives.h"
#include "com/files/application_control.h"
#include "com/files/application_load.h"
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
#include <optional>
#include <zlib.h>

static constexpr TCmdDestObj CONTROL = CAppControl::ADDRESS, SETTINGS = CAppSettings::ADDRESS,
                             STORE = CAppArchiveCPStoreSupport::ADDRESS;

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

// Straight to those who show it: a message would not get through while the panel attaches.
template <class... Values>
static void report(u8 kw, const Values&... values)
{
    const ModelLock model;
    CMessageTarget* const control = CDataBase::GetInstance()->GetEntryMsgTarget(CONTROL);
    CCommandComposer command;
    command.New(AC_ANSWER, CONTROL, kw);
    (command.Append(values), ...);
    std::span<const u8> whole = command.Complete();
    CVideoObjectMsg msg;
    if (control == nullptr || !takeMessage(whole, msg))
        return;
    msg.bfd.actuate = msg.bfd.drive = true;
    control->ParseMessage(msg);
    semGive(semBSignalMenu);
}

static void follow(u8 endKw)
{
    const ModelLock model;
    if (CAppControl* const control = CDataBase::GetInstance()->GetEntry(CONTROL))
        control->follow(endKw);
}

// Reports of loads and stores begin with who tells it, and the application.
static void reportEnd(u8 kw, std::string_view failure)
{
    const ModelLock model;
    if (CAppControl* const control = CDataBase::GetInstance()->GetEntry(CONTROL))
        control->endFollowing();
    report(kw, Stored<u32>(CIPAddress::GetInstance()->MyAddress()), u8{0}, failure);
    CSystem::GetInstance()->beginWaitingCopies();
}

// --- the application that was loaded or saved last ------------------------------------------------------------------

// Another stick may have another application of the same name. So this panel remembers, also over a restart, which one
// it has loaded or saved last: its directory, and a number for what the panels have brought for it.
static constexpr char LAST_USED[] = "/ramdisk/lastappl.txt";

static void addTo(uLong& sum, const std::string& path, std::string_view beginning = "")
{
    std::string contents;
    io::readWhole(path.c_str(), contents);
    for (const std::string& name : io::namesIn(path))
        if (name.starts_with(beginning)) {
            contents += name;
            addTo(sum, path + '/' + name);
        }
    sum = crc32_z(sum, reinterpret_cast<const Bytef*>(contents.data()), contents.size());
}
static std::string identityOf(const std::string& application)
{
    uLong sum = 0;
    addTo(sum, application, "cp");
    return application + '\n' + std::to_string(sum);
}
static std::string lastUsed()
{
    std::string identity;
    io::readWhole(LAST_USED, identity);
    return identity;
}
static std::string pathIn(const std::string& identity) { return identity.substr(0, identity.find('\n')); }

// --- its life --------------------------------------------------------------------------------------------------------

CAppArchiveCPStoreSupport::CAppArchiveCPStoreSupport()
    : CVideoObject(keywords()), news(semBCreate(SEM_Q_FIFO, SEM_EMPTY))
{
}

CAppArchiveCPStoreSupport::~CAppArchiveCPStoreSupport() { semDelete(news); }

bool CAppArchiveCPStoreSupport::Init(TCmdDestObj newAddress)
{
    CEventManager::GetInstance()->CallByEvent(EV_APPLICATION_REPORT, {this, &CAppArchiveCPStoreSupport::hear});
    if (const std::string path = pathIn(lastUsed()); !path.empty())
        SetApplicationDir(path, false);  // a panel that is switched on later loads from there
    return CVideoObject::Init(newAddress);
}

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
    unsigned number = 0;  // of the directory with its part
    char host[16]{};
};
static std::optional<ListedPanel> panelIn(const std::string& line)
{
    ListedPanel panel;
    return std::sscanf(line.c_str(), "CP%u = \"%15[0123456789.]\"", &panel.number, panel.host) == 2
               ? std::optional(panel)
               : std::nullopt;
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

// Each device tells this panel how it gets on and how it has ended.
void CAppArchiveCPStoreSupport::hear(Arg kw, Arg device, Arg isGood)
{
    copying.toldAt[static_cast<u32>(device)] = ticksUp();
    if (kw == copying.endKw) {
        copying.ended.insert(static_cast<u32>(device));
        copying.isGood &= isGood != 0;
    }
    semGive(news);
}

// Sends the commands and waits for the end. Each message is sent once, and one may be lost; and nobody but this panel's
// own loader promises to tell his end. When nobody has told or brought anything for a while, nobody will.
template <class Condition>
bool CAppArchiveCPStoreSupport::carryOut(std::span<const u8> commands, u8 endKw, const MakesSense& makesSense,
                                         Condition hasEnded)
{
    constexpr int SILENCE_SECONDS = 30, ATTACHMENTS = 3;
    copying = {};
    // Another panel's load may begin at any moment, and this panel attaches anew for it.
    for (int left = ATTACHMENTS; left > 0 && copying.endKw == 0; --left) {
        awaitNormalOperation();
        const ModelLock model;
        if (operationPhase != OP_NORMAL)
            continue;
        if (!makesSense())
            return false;
        copying = {};  // the devices' silence counts from now on
        copying.endKw = endKw;
        CMsgDispatcher::GetInstance()->DispatchOutgoingMsg(commands, CCommandComposer::ROOM, TO_MAINFRAME);
    }
    net::tftpdFollow([this](const std::string& file, bool isTaken) {
        copying.files[file] |= isTaken;  // perhaps with another try
        semGive(news);
    });
    const u32 mainframe = CIPAddress::GetInstance()->MyMFAddress();  // a panel tells of each file instead
    for (int silence = 0; copying.endKw != 0 && silence < SILENCE_SECONDS && !hasEnded();)
        silence = semTake(news, sysClkRateGet()) == OK || net::tftpdIsBusy(mainframe) ? 0 : silence + 1;
    net::tftpdFollow({});
    const bool isGivenUp = std::exchange(copying.endKw, 0) == 0;
    return !isGivenUp && copying.isGood && hasOwnEnded() && makesSense();
}

void CAppArchiveCPStoreSupport::giveUp(u8 endKw)
{
    if (copying.endKw != endKw)
        return;
    copying.endKw = 0;
    semGive(news);
}

// Each tells of every file that it brings.
bool CAppArchiveCPStoreSupport::isSilent(u32 device) const
{
    constexpr int PATIENCE_SECONDS = 10;
    const auto told = copying.toldAt.find(device);
    const s64 last = told != copying.toldAt.end() ? told->second : copying.begunAt;
    return ticksSince(last) >= PATIENCE_SECONDS * sysClkRateGet();
}

bool CAppArchiveCPStoreSupport::hasOwnEnded() const
{
    return copying.ended.contains(CIPAddress::GetInstance()->MyAddress());
}

// Another panel that hasn't told yet how its load has ended; 0: there is none. Those panels load that are in the list
// of devices and work with the same mainframe.
u32 CAppArchiveCPStoreSupport::latePanel(const std::string& devices) const
{
    const u32 mainframe = CIPAddress::GetInstance()->MyMFAddress();
    for (const TDEVICE_INFO& panel : CDeviceTable::GetInstance()->GetDevices(DEV_PANEL))
        if (panel.connectedAddr == mainframe && !copying.ended.contains(panel.ipAddr) &&
            devices.find('"' + dotted(panel.ipAddr) + '"') != devices.npos)
            return panel.ipAddr;
    return 0;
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

// What the settings make of a text.
static std::string asKept(std::string_view text, std::size_t fieldSize)
{
    std::vector<u8> field(fieldSize);
    storeText(field, text);
    return std::string(textIn(field));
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
    const std::string identity = identityOf(path);
    SetApplicationDir(path, false);
    follow(CAppControl::LoadAppliReady);
    const Stored<u32> panel = CIPAddress::GetInstance()->MyAddress();
    const std::string shown = asKept(name, sizeof TAppSet::name);  // the path leads there
    std::vector<u8> command;
    add(command, AC_EVENT, CONTROL, CAppControl::LoadApplication, panel, panel, std::string_view(shown),
        std::string_view(path), BREAK);
    const std::string devices = listIn(path);
    const auto hasEnded = [&] { return !copying.isGood || (hasOwnEnded() && latePanel(devices) == 0); };
    const auto always = [] { return true; };
    const bool isLoaded = carryOut(command, CAppControl::LoadAppliReady, always, hasEnded);
    // The panels load after the mainframe. From then on this one runs, whether all have got their parts or not.
    const auto isPanel = [](u32 device) { return device != CIPAddress::GetInstance()->MyMFAddress(); };
    if (std::ranges::any_of(copying.ended, isPanel))
        io::writeWhole(LAST_USED, identity);
    else if (const std::string last = lastUsed(); pathIn(last) == path && last != identity)
        io::remove(LAST_USED);  // nobody knows which of the two runs
    const u32 late = isLoaded ? latePanel(devices) : 0;
    reportEnd(CAppControl::LoadAppliReady, !isLoaded   ? "Application load failed!"
                                           : late == 0 ? ""
                                                       : "IP" + std::to_string(ntohl(late) & 0xFF) + ": load failed!");
}

// Each device has a directory, which is made with the list of devices.
static std::vector<std::string> devicesOf(const std::string& application)
{
    std::vector<std::string> names = io::namesIn(application);
    std::erase_if(names, [&](const std::string& name) { return !io::isDirectory(application + '/' + name); });
    return names;
}

// Has each device brought something, and has each file come that somebody has tried to bring? A panel that tells how it
// gets on tells its end as well.
bool CAppArchiveCPStoreSupport::hasAllCome(const std::string& application) const
{
    const auto isThere = [](const auto& file) { return file.second; };
    const auto isEmpty = [&](const std::string& device) { return io::namesIn(application + '/' + device).empty(); };
    const auto isUnderWay = [&](const TDEVICE_INFO& panel) {
        return copying.toldAt.contains(panel.ipAddr) && !copying.ended.contains(panel.ipAddr);
    };
    return std::ranges::all_of(copying.files, isThere) && std::ranges::none_of(devicesOf(application), isEmpty) &&
           std::ranges::none_of(CDeviceTable::GetInstance()->GetDevices(DEV_PANEL), isUnderWay);
}

// A panel that was still busy with a store that has failed brings only the rest of its part: the first file is missing.
static bool isWhole(const std::string& application)
{
    return isApplication(application) && std::ranges::all_of(devicesOf(application), [&](const std::string& device) {
               return !device.starts_with("cp") || io::exists(application + '/' + device + "/appli_cp.ini");
           });
}

// The mainframe still lists a panel that has just died. Its part won't come, and all others are there. A panel that was
// never heard of may be slow, and is waited for.
void CAppArchiveCPStoreSupport::leaveOutDead(std::span<const TDEVICE_INFO> panels, const std::string& application)
{
    const auto isDead = [&](u32 panel) {
        return !copying.ended.contains(panel) && isSilent(panel) &&
               std::ranges::count(panels, panel, &TDEVICE_INFO::ipAddr) != 0 &&
               !CDeviceTable::GetInstance()->DeviceExists(panel);
    };
    const std::string devices = listIn(application);
    std::string left;
    for (std::string_view rest = devices; !rest.empty();) {
        const std::string line(takeLine(rest));
        if (const auto panel = panelIn(line); panel && isDead(net::inet_addr(panel->host))) {
            const std::string unit = "cp" + std::to_string(panel->number);
            io::removeTree(application + '/' + unit);
            std::erase_if(copying.files, [&](const auto& file) { return file.first.ends_with('.' + unit); });
        } else
            left += line + '\n';
    }
    if (left.size() < devices.size())
        io::writeWhole(listPath(application).c_str(), left);
}

// Where the application that runs lies: a server, and a directory there.
static std::pair<u32, std::string> placeInUse()
{
    const ModelLock model;
    const CAppSettings* const settings = CDataBase::GetInstance()->GetEntry(SETTINGS);
    const TAppSet& now = settings->appSet();
    return {now.serverAddress, std::string(textIn(now.storageLocation))};
}

// The directory of the application that runs. Empty when another panel has loaded or saved it last, or when something
// else lies there now.
static std::string directoryInUse()
{
    const std::string last = lastUsed(), path = pathIn(last), place = asKept(path, sizeof TAppSet::storageLocation);
    const bool isHere = placeInUse() == std::pair(CIPAddress::GetInstance()->MyAddress(), place);
    return isHere && last == identityOf(path) ? path : std::string();
}

static void tellPlace(u32 server, std::string_view directory)
{
    const ModelLock model;
    CCommandSender().Send(TO_MAINFRAME, AC_SET_ABSOLUTE, SETTINGS, CAppSettings::StorageLocation, Stored<u32>(server),
                          directory);
}

// A panel that is off, or hasn't loaded its part yet, brings none. The one that it has stored before stays.
static bool keepOtherParts(const std::string& before, const std::string& application)
{
    const std::string devices = listIn(application), devicesBefore = listIn(before);
    std::string kept;
    for (std::string_view left = devicesBefore; !left.empty();) {
        const auto panel = panelIn(std::string(takeLine(left)));
        if (!panel || devices.find('"' + std::string(panel->host) + '"') != devices.npos)
            continue;
        unsigned number = panel->number;
        const std::string part = before + "/cp" + std::to_string(number), place = application + "/cp";
        if (!io::exists(part + "/appli_cp.ini"))
            continue;
        while (io::exists(place + std::to_string(number)))
            ++number;
        if (io::copyTree(part, place + std::to_string(number)) != OK)
            return false;
        kept += "CP" + std::to_string(number) + " = \"" + panel->host + "\"\r\n";
    }
    return kept.empty() || io::writeWhole(listPath(application).c_str(), devices + kept) == OK;
}

// What the mainframe and its panels bring for the application is written into a draft. That gets the application's name
// when all is there, and the disk has kept it. Whatever breaks off before, the old one has never been touched.
void CAppArchiveCPStoreSupport::storeApplication(const std::string& name, const MakesSense& makesSense)
{
    const std::string path = pathOf(name), draft = io::draftOf(path);
    follow(CAppControl::StoreAppliReady);
    const auto panels = CDeviceTable::GetInstance()->GetDevices(DEV_PANEL);
    awaitNormalOperation();  // the settings tell then where the application lies
    const auto placeBefore = placeInUse(), ownPlace = std::pair(CIPAddress::GetInstance()->MyAddress(), path);
    const std::string served = GetApplicationDir(), before = directoryInUse();
    bool isStored = io::beginDirectory(path) == OK;
    if (isStored) {
        SetApplicationDir(draft);
        // One datagram brings them all or none. Without its new place, the application would replace the one before.
        const Stored<u32> panel = ownPlace.first;
        std::vector<u8> commands;
        add(commands, AC_SET_ABSOLUTE, SETTINGS, CAppSettings::ApplicationName, std::string_view(name));
        add(commands, AC_SET_ABSOLUTE, SETTINGS, CAppSettings::StorageLocation, panel, std::string_view(path));
        add(commands, AC_EVENT, CONTROL, CAppControl::StoreApplication, panel, u8{0});
        const auto haveAllEnded = [&] {
            if (hasOwnEnded())
                leaveOutDead(panels, draft);
            return hasOwnEnded() && copying.ended.contains(CIPAddress::GetInstance()->MyMFAddress()) &&
                   devicesOf(draft).size() <= copying.ended.size();
        };
        isStored = carryOut(commands, CAppControl::StoreAppliReady, makesSense, haveAllEnded) &&
                   (haveAllEnded() || hasAllCome(draft)) && keepOtherParts(before, draft) && isWhole(draft) &&
                   io::placeDirectory(path) == OK;
        SetApplicationDir(isStored ? path : served, false);
    }
    if (isStored) {
        current = name;
        io::writeWhole(LAST_USED, identityOf(path));
    } else {
        io::breakOffDirectory(path);
        if (placeInUse() == ownPlace)  // and nobody has loaded another one
            tellPlace(placeBefore.first, placeBefore.second);
    }
    reportEnd(CAppControl::StoreAppliReady, isStored ? "" : "Application save failed!");
}

// --- here alone --------------------------------------------------------------------------------------------------

void CAppArchiveCPStoreSupport::rename(CVideoObjectMsg& msg, const Keyword&)
{
    Reader data(msg.data);
    const std::string from = takeName(data, isName), to = takeName(data, isNewName);
    if (from.empty() || to.empty())
        return;
    const bool isInUse = directoryInUse() == pathOf(from);
    if (io::rename(pathOf(from).c_str(), pathOf(to).c_str()) != OK || !isInUse)
        return;
    io::writeWhole(LAST_USED, identityOf(pathOf(to)));
    if (GetApplicationDir() == pathOf(from))
        SetApplicationDir(pathOf(to), false);
    tellPlace(CIPAddress::GetInstance()->MyAddress(), pathOf(to));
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
    constexpr int PRIORITY = 230, STACK = 10000;
    Reader data(msg.data);
    const std::string name = takeName(data, row.kw == StoreApplication ? isNewName : isName);
    if (name.empty())
        return;
    // When another panel has loaded an application meanwhile, what the operator wanted to save isn't there any more.
    const CAppLoad* const loader = CDataBase::GetInstance()->GetEntry(CAppLoad::ADDRESS);
    const auto isStillThere = [=, loads = loader->LoadCount()] { return loader->LoadCount() == loads; };
    const auto run = [=, this, kw = row.kw] {
        kw == StoreApplication  ? storeApplication(name, isStillThere)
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
    CCommandSender sender;
    sender.Send(TO_SELF, AC_SET_ABSOLUTE, STORE, kw, std::string_view(text));
    return OK;
}
SHELL_COMMAND_AS("cpStoreBase", &command<CAppArchiveCPStoreSupport::SetApplicationBase>);
SHELL_COMMAND_AS("cpStoreSave", &command<CAppArchiveCPStoreSupport::StoreApplication>);
SHELL_COMMAND_AS("cpStoreLoad", &command<CAppArchiveCPStoreSupport::LoadApplication>);
SHELL_COMMAND_AS("cpStoreDelete", &command<CAppArchiveCPStoreSupport::DeleteApplication>);
