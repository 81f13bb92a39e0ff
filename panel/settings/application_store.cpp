#include "panel/settings/application_store.h"

#include "com/messages/command.h"
#include "com/messages/dispatcher.h"
#include "com/core/database.h"
#include "com/core/event_manager.h"
#include "com/core/phases.h"
#include "com/core/tasks.h"
#include "com/core/text.h"
#include "com/files/application_archives.h"
#include "com/files/application_control.h"
#include "com/network/addresses.h"
#include "com/settings/application_settings.h"
#include "platform/io/io.h"
#include "platform/io/listing.h"
#include "platform/kernel/job.h"
#include "platform/kernel/shell.h"

#include <optional>
#include <utility>

static constexpr TCmdDestObj CONTROL{CD_MAINFRAME, 2}, SETTINGS{CD_APPLICATION, 0}, STORE{CD_STORE, 1};

// The application that a new one replaces lies aside until the mainframe has stored its part of that. Whatever breaks
// off, a stick that is pulled or a panel without power, the old one comes back. Then the new one counts, and the old
// one has the second name until all panels have stored theirs: it comes back only if one of them tells that it can't.
static constexpr const char *ASIDE = ".replaced", *GONE = ".deleted";

const KeywordTable& CAppArchiveCPStoreSupport::keywords()
{
    using S = CAppArchiveCPStoreSupport;
    static constexpr Special inTask{.actuate = call<&S::storeOrDelete>};
    static constexpr Keyword rows[] = {
        {SetApplicationBase, {.actuate = call<&S::setBase>}}, {StoreApplication, inTask},
        {LoadApplication, {.actuate = call<&S::load>}},       {DeleteApplication, inTask},
        {RenameApplication, {.actuate = call<&S::rename>}},   {ProgressDelete, {.actuate = call<&S::showProgress>}},
    };
    static constexpr KeywordTable table(records<>(), rows, ProgressDelete, unmarked, "---------");
    return table;
}

// --- beside everything else ------------------------------------------------------------------------------------------

// Those who change the directories wait for each other.
struct Turn {
    explicit Turn(SEM_ID newMutex) : mutex(newMutex) { semTake(mutex, WAIT_FOREVER); }
    ~Turn() { semGive(mutex); }
    Turn(const Turn&) = delete;
    Turn& operator=(const Turn&) = delete;
    const SEM_ID mutex;
};

template <class Job>
static void inTask(const char* name, Job job)
{
    constexpr int PRIORITY = 230, STACK = 10000;
    if (taskSpawnJob(name, PRIORITY, STACK, std::move(job)) == ERROR)
        io::printf("CAppArchiveCPStoreSupport::SpawnTask: taskSpawn failed.\n");
}

// Reports of loads and stores begin with who tells it, and the application.
static void report(u8 kw, std::string_view text = {}, std::optional<u32> device = {})
{
    const ModelLock model;
    CCommandSender sender;
    sender.New(AC_ANSWER, CONTROL, kw);
    if (device) {
        sender.Append(Stored<u32>(*device));
        sender.Append(u8{0});
    }
    if (!text.empty())
        sender.Append(text);
    sender.DoSend(TO_SELF);
}

CAppArchiveCPStoreSupport::CAppArchiveCPStoreSupport()
    : CVideoObject(keywords()), oneAtATime(semMCreate(SEM_Q_PRIORITY | SEM_DELETE_SAFE))
{
}

bool CAppArchiveCPStoreSupport::Init(TCmdDestObj newAddress)
{
    CEventManager::GetInstance(EVENTS_GLOBAL)->CallByEvent(EV_APPLICATION_STORED, {this, &CAppArchiveCPStoreSupport::stored});
    return CVideoObject::Init(newAddress);
}

bool CAppArchiveCPStoreSupport::isName(std::string_view name)
{
    return io::nameOk(name) && hasVisible(name) && name.find_first_of("?*") == name.npos && name != ASIDE && name != GONE;
}

// Empty when it is none.
static std::string takeName(Reader& data)
{
    std::array<u8, 64> field{};
    storeText(field, data.takeText());
    const std::string name(textIn(field));
    return CAppArchiveCPStoreSupport::isName(name) ? name : std::string();
}

void CAppArchiveCPStoreSupport::setBase(CVideoObjectMsg& msg, const Keyword&)
{
    constexpr std::size_t LONGEST = 127;
    std::string directory(Reader(msg.data).takeText().substr(0, LONGEST));
    if (directory.size() > 1 && directory.ends_with('/'))
        directory.pop_back();
    if (!io::pathOk(directory) || io::mkdir(directory.c_str()) != OK)
        return;
    base = directory;
    if (storing.name.empty() && (io::exists(pathOf(ASIDE)) || io::exists(pathOf(GONE))))
        inTask("tAppSavTmp", [this] { bringBack(); });
}

bool CAppArchiveCPStoreSupport::isStored(const std::string& name) const { return io::exists(pathOf(name) + "/devices.ini"); }

std::vector<std::string> CAppArchiveCPStoreSupport::storedApplications() const
{
    std::vector<std::string> names = io::namesIn(base);
    std::erase_if(names, [this](const std::string& name) { return !isName(name) || !isStored(name); });
    return names;
}

std::string CAppArchiveCPStoreSupport::use(const std::string& name)
{
    current = name;
    SetApplicationDir(pathOf(name));
    return pathOf(name);
}

// --- with the mainframe, which fetches and brings the files --------------------------------------------------------

void CAppArchiveCPStoreSupport::load(CVideoObjectMsg& msg, const Keyword&)
{
    constexpr u8 BREAK = 3;
    Reader data(msg.data);
    const std::string name = takeName(data);
    if (name.empty() || !io::exists(pathOf(name))) {
        io::printf("%s does not exist.\n", pathOf(name).c_str());
        return;
    }
    const std::string path = use(name);
    const Stored<u32> panel = CIPAddress::GetInstance()->MyAddress();
    CCommandSender sender;
    sender.Send(TO_MAINFRAME, AC_EVENT, CONTROL, CAppControl::LoadApplication, panel, panel, std::string_view(name),
                std::string_view(path), BREAK);
}

void CAppArchiveCPStoreSupport::storeApplication(const std::string& name)
{
    {
        const ModelLock model;
        storing = {};  // were this store to fail, it would else count as the end of the last one
    }
    bringBack();
    const Stored<u32> panel = CIPAddress::GetInstance()->MyAddress();
    if (!putAside(name) || io::mkdir(pathOf(name).c_str()) != OK) {
        bringBack();
        return report(CAppControl::StoreAppliReady, "Application save failed!", panel);
    }
    const ModelLock model;
    storing = {name, CIPAddress::GetInstance()->MyMFAddress(), {}, true};
    const std::string path = use(name);
    // One datagram brings them all or none. Without its new place, the application would replace the one stored before.
    std::vector<u8> commands;
    const auto add = [&](EArgClass argumentClass, TCmdDestObj object, u8 kw, const auto&... values) {
        CCommandComposer command;
        command.New(argumentClass, object, kw);
        (command.Append(values), ...);
        const auto whole = command.Complete();
        commands.insert(commands.end(), whole.begin(), whole.end());
    };
    add(AC_SET_ABSOLUTE, SETTINGS, CAppSettings::ApplicationName, std::string_view(name));
    add(AC_SET_ABSOLUTE, SETTINGS, CAppSettings::StorageLocation, panel, std::string_view(path));
    add(AC_EVENT, CONTROL, CAppControl::StoreApplication, panel, u8{0});
    CMsgDispatcher::GetInstance()->DispatchOutgoingMsg(commands, CCommandComposer::ROOM, TO_MAINFRAME);
    if (operationPhase != OP_NORMAL)
        giveUp();  // the mainframe has gone while room was made
}

// Nothing is moved or decided before the mainframe has ended: it writes into the directory.
void CAppArchiveCPStoreSupport::stored(Arg device, Arg isGood, Arg)
{
    if (storing.name.empty())
        return;
    // Of two panels that store at the same time the mainframe serves the later one, and tells both that all is well.
    const bool isElsewhere = isGood != 0 && static_cast<u32>(device) == storing.mainframe && !isStored(storing.name);
    storing.ended.insert(static_cast<u32>(device));
    storing.isGood &= isGood != 0 && !isElsewhere;
    if (!storing.ended.contains(storing.mainframe))
        return;
    const std::string path = pathOf(storing.name);
    if (storing.isGood) {
        io::rename(pathOf(ASIDE).c_str(), pathOf(GONE).c_str());
        if (io::namesIn(path).size() > storing.ended.size() + 1)  // a directory for each device, and their list
            return;
    } else {
        io::rename(pathOf(GONE).c_str(), pathOf(ASIDE).c_str());
        if (GetApplicationDir() == path)
            SetApplicationDir({});  // who still stores his part must not write into what is left or comes back
        if (!io::exists(pathOf(ASIDE)))
            io::rename(path.c_str(), pathOf(GONE).c_str());
    }
    storing = {};
    if (isElsewhere)
        report(CAppControl::StoreAppliReady, "Application save failed!", CIPAddress::GetInstance()->MyAddress());
    if (io::exists(pathOf(ASIDE)) || io::exists(pathOf(GONE)))
        inTask("tAppSavTmp", [this] { bringBack(); });
}

// Such a report would not get through while the panel attaches.
void CAppArchiveCPStoreSupport::giveUp()
{
    CAppControl* const control = CDataBase::GetInstance()->GetEntry(CONTROL);
    if (control == nullptr || storing.name.empty() || storing.ended.contains(storing.mainframe))
        return;
    constexpr std::string_view FAILED = "Application save failed!";
    std::array<u8, 40> data;
    Writer writer(data);
    writer.put(Stored<u32>(storing.mainframe));
    writer.put(u8{0});
    writer.putText(FAILED);
    CVideoObjectMsg msg;
    msg.argumentClass = AC_ANSWER;
    msg.destination = CONTROL;
    msg.kw = CAppControl::StoreAppliReady;
    msg.bfd.actuate = msg.bfd.drive = true;
    msg.data = writer.written();
    control->ParseMessage(msg);
}

// --- here alone --------------------------------------------------------------------------------------------------

void CAppArchiveCPStoreSupport::rename(CVideoObjectMsg& msg, const Keyword&)
{
    Reader data(msg.data);
    const std::string from = takeName(data), to = takeName(data);
    if (!from.empty() && !to.empty())
        io::rename(pathOf(from).c_str(), pathOf(to).c_str());
}

// Goes on where something can't be removed, and answers false then.
static bool deleteTree(const std::string& path)
{
    bool isGone = true;
    for (const std::string& name : io::namesIn(path)) {
        const std::string below = path + '/' + name;
        report(CAppControl::DeleteAppliInProc, name);
        isGone &= io::isDirectory(below) ? deleteTree(below) : io::unlink(below.c_str()) == OK;
    }
    return io::rmdir(path.c_str()) == OK && isGone;
}

void CAppArchiveCPStoreSupport::deleteApplication(const std::string& name)
{
    const Turn turn(oneAtATime);
    const std::string path = pathOf(name);
    io::printf("deleting %s ...\n", path.c_str());
    if (!deleteTree(path))
        return report(CAppControl::DeleteAppliReady, "deleting failed: " + name);
    report(CAppControl::DeleteAppliReady);
    io::printf("done.\n");
}

bool CAppArchiveCPStoreSupport::putAside(const std::string& name)
{
    const Turn turn(oneAtATime);
    const std::string path = pathOf(name);
    return !io::exists(path) || (io::mkdir(pathOf(ASIDE).c_str()) == OK &&
                                 io::rename(path.c_str(), (pathOf(ASIDE) + '/' + name).c_str()) == OK);
}

// What a store has left that didn't end.
void CAppArchiveCPStoreSupport::bringBack()
{
    const Turn turn(oneAtATime);
    const std::string aside = pathOf(ASIDE), gone = pathOf(GONE);
    if (!io::exists(aside) && !io::exists(gone))
        return;
    if (io::exists(gone))
        deleteTree(gone);
    for (const std::string& name : io::namesIn(aside)) {
        if (io::exists(pathOf(name)))
            deleteTree(pathOf(name));
        io::rename((aside + '/' + name).c_str(), pathOf(name).c_str());
    }
    io::rmdir(aside.c_str());
    report(CAppControl::DeleteAppliReady);
}

// Both take long.
void CAppArchiveCPStoreSupport::storeOrDelete(CVideoObjectMsg& msg, const Keyword& row)
{
    Reader data(msg.data);
    const std::string name = takeName(data);
    if (name.empty())
        return;
    const bool isDelete = row.kw == DeleteApplication;
    inTask(isDelete ? "tAppDelTmp" : "tAppSavTmp",
           [=, this] { isDelete ? deleteApplication(name) : storeApplication(name); });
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
    sender.Send(TO_SELF, AC_SET_ABSOLUTE, STORE, kw, std::string_view(text != nullptr ? text : ""));
    return OK;
}
SHELL_COMMAND_AS("cpStoreBase", &command<CAppArchiveCPStoreSupport::SetApplicationBase>);
SHELL_COMMAND_AS("cpStoreSave", &command<CAppArchiveCPStoreSupport::StoreApplication>);
SHELL_COMMAND_AS("cpStoreLoad", &command<CAppArchiveCPStoreSupport::LoadApplication>);
SHELL_COMMAND_AS("cpStoreDelete", &command<CAppArchiveCPStoreSupport::DeleteApplication>);
