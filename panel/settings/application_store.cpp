#include "panel/settings/application_store.h"

#include "com/messages/command.h"
#include "com/core/tasks.h"
#include "com/core/text.h"
#include "com/files/application_archives.h"
#include "com/files/application_control.h"
#include "com/network/addresses.h"
#include "com/settings/application_settings.h"
#include "platform/io/io.h"
#include "platform/kernel/job.h"
#include "platform/kernel/shell.h"

#include <memory>

static constexpr TCmdDestObj CONTROL{CD_MAINFRAME, 2}, SETTINGS{CD_APPLICATION, 0}, STORE{CD_STORE, 1};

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

// --- names and directories ---------------------------------------------------------------------------------------

static bool exists(const std::string& path)
{
    struct stat status {};
    return io::stat(path.c_str(), &status) == OK;
}

bool CAppArchiveCPStoreSupport::isName(std::string_view name)
{
    return io::nameOk(name) && hasVisible(name) && name.find_first_of("?*") == name.npos;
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
    if (io::pathOk(directory) && io::mkdir(directory.c_str()) == OK)
        base = directory;
}

std::vector<std::string> CAppArchiveCPStoreSupport::storedApplications() const
{
    std::vector<std::string> names;
    const std::unique_ptr<io::DIR, io::Closer> list(io::opendir(base.c_str()));
    while (const dirent* entry = list ? io::readdir(list.get()) : nullptr)
        if (exists(pathOf(entry->d_name) + "/devices.ini"))
            names.emplace_back(entry->d_name);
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
    if (name.empty() || !exists(pathOf(name))) {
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
    if (exists(pathOf(name)))
        deleteApplication(name);
    io::mkdir(pathOf(name).c_str());

    const ModelLock model;
    const std::string path = use(name);
    const Stored<u32> panel = CIPAddress::GetInstance()->MyAddress();
    CCommandSender sender;
    sender.Send(TO_MAINFRAME, AC_SET_ABSOLUTE, SETTINGS, CAppSettings::ApplicationName, std::string_view(name));
    sender.Send(TO_MAINFRAME, AC_SET_ABSOLUTE, SETTINGS, CAppSettings::StorageLocation, panel, std::string_view(path));
    sender.Send(TO_MAINFRAME, AC_EVENT, CONTROL, CAppControl::StoreApplication, panel, u8{0});
}

// --- here alone --------------------------------------------------------------------------------------------------

void CAppArchiveCPStoreSupport::rename(CVideoObjectMsg& msg, const Keyword&)
{
    Reader data(msg.data);
    const std::string from = takeName(data), to = takeName(data);
    if (!from.empty() && !to.empty())
        io::rename(pathOf(from).c_str(), pathOf(to).c_str());
}

static void report(u8 kw, std::string_view text = {})
{
    const ModelLock model;
    CCommandSender sender;
    sender.New(AC_ANSWER, CONTROL, kw);
    if (!text.empty())
        sender.Append(text);
    sender.DoSend(TO_SELF);
}

// Goes on where something can't be removed, and answers false then.
static bool deleteTree(const std::string& path)
{
    std::vector<std::string> names;
    {
        const std::unique_ptr<io::DIR, io::Closer> list(io::opendir(path.c_str()));
        while (const dirent* entry = list ? io::readdir(list.get()) : nullptr)
            names.emplace_back(entry->d_name);
    }
    bool isGone = true;
    for (const std::string& name : names) {
        const std::string below = path + '/' + name;
        struct stat status {};
        report(CAppControl::DeleteAppliInProc, name);
        const bool isDirectory = io::stat(below.c_str(), &status) == OK && S_ISDIR(status.st_mode);
        isGone &= isDirectory ? deleteTree(below) : io::unlink(below.c_str()) == OK;
    }
    return io::rmdir(path.c_str()) == OK && isGone;
}

void CAppArchiveCPStoreSupport::deleteApplication(const std::string& name)
{
    const std::string path = pathOf(name);
    io::printf("deleting %s ...\n", path.c_str());
    if (!deleteTree(path))
        return report(CAppControl::DeleteAppliInProc, "failed: " + name);
    report(CAppControl::DeleteAppliReady);
    io::printf("done.\n");
}

// Both take long.
void CAppArchiveCPStoreSupport::storeOrDelete(CVideoObjectMsg& msg, const Keyword& row)
{
    constexpr int PRIORITY = 230, STACK = 10000;
    Reader data(msg.data);
    const std::string name = takeName(data);
    if (name.empty())
        return;
    const bool isDelete = row.kw == DeleteApplication;
    const int task = taskSpawnJob(isDelete ? "tAppDelTmp" : "tAppSavTmp", PRIORITY, STACK,
                                  [=, this] { isDelete ? deleteApplication(name) : storeApplication(name); });
    if (task == ERROR)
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
    sender.Send(TO_SELF, AC_SET_ABSOLUTE, STORE, kw, std::string_view(text != nullptr ? text : ""));
    return OK;
}
SHELL_COMMAND_AS("cpStoreBase", &command<CAppArchiveCPStoreSupport::SetApplicationBase>);
SHELL_COMMAND_AS("cpStoreSave", &command<CAppArchiveCPStoreSupport::StoreApplication>);
SHELL_COMMAND_AS("cpStoreLoad", &command<CAppArchiveCPStoreSupport::LoadApplication>);
SHELL_COMMAND_AS("cpStoreDelete", &command<CAppArchiveCPStoreSupport::DeleteApplication>);
