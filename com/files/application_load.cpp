#include "com/files/application_load.h"

#include "com/core/database.h"
#include "com/core/tasks.h"
#include "com/files/application_archives.h"
#include "com/files/application_control.h"
#include "com/files/tftp_copy.h"
#include "com/logs/error_log.h"
#include "com/messages/command.h"
#include "com/messages/video_object.h"
#include "com/network/addresses.h"
#include "com/network/device_table.h"
#include "com/settings/application_settings.h"
#include "com/system/system.h"
#include "platform/io/io.h"
#include "platform/net/net.h"

static constexpr TCmdDestObj CONTROL = CAppControl::ADDRESS;
static constexpr char OWN_FILES[] = "/appli/current/";

static constexpr KeywordTable noKeywords(records<>(), {}, 0, usual, allOperational,
                                         {Refusal::inLog, "Keyword not supported!", refusedAsError.line});

CAppLoad::CAppLoad() : CMessageTarget(noKeywords) {}

// --- jobs --------------------------------------------------------------------------------------------------------

bool CAppLoad::Request(const TAppLoad& newJob)
{
    constexpr std::size_t LONGEST_NAME = 31, LONGEST_LOCATION = 79;
    if (isActive)
        return false;
    if (newJob.name.size() > LONGEST_NAME || newJob.storageLocation.size() > LONGEST_LOCATION) {
        SYSTEM_ERROR("storage location name to long");
        return false;
    }
    job = newJob;
    isTaken = true;
    return job.mode == TAppLoad::LOAD || StartLoading();
}

bool CAppLoad::StartLoading()
{
    if (std::exchange(isActive, true))
        return false;
    semGive(semBSignalAppLoad);
    return true;
}

void CAppLoad::LoaderTask()
{
    while (true) {
        semTake(semBSignalAppLoad, WAIT_FOREVER);
        semTake(semMAppModify, WAIT_FOREVER);
        progress = 1;
        const bool isStore = job.mode == TAppLoad::STORE;
        traceFrom(2, "\n\n %s PANEL APPLICATION!\n", isStore ? "STORE" : "LOAD");
        const bool isGood = isStore ? store() : load();
        traceFrom(2, "Application %s finished %s!\n", isStore ? "save" : "load", isGood ? "successful" : "with error");
        const char* const failure = isStore ? "Application save failed!" : "Application load failed!";
        report(isStore ? CAppControl::StoreAppliReady : CAppControl::LoadAppliReady, isGood ? "" : failure);
        loads += !isStore;
        isActive = isTaken = false;
        semGive(semMAppModify);
        const ModelLock model;
        CSystem::GetInstance()->beginWaitingCopies();
    }
}

// An archive of an application that the panel itself keeps goes into its store. All else is a file of the server, where
// directories are separated by '\'.
std::string CAppLoad::unitPath(bool isArchive) const
{
    const std::string unit = "cp" + std::to_string(job.unit) + '\\';
    return isArchive && isKeptByPanel(job.storageLocation) ? STORE_ARCHIVES + unit : job.storageLocation + '\\' + unit;
}

static bool isUnit(int number) { return number >= 1 && number <= 999; }

static const CAppSettings* settingsOf(u8 application)
{
    return CDataBase::GetInstance()->GetEntry({CD_APPLICATION, application});
}

static bool isRunning(u8 application)
{
    const CAppSettings* const settings = settingsOf(application);
    return settings != nullptr && settings->IsRunning();
}

bool CAppLoad::store()
{
    if (!isRunning(job.application) || !isUnit(job.unit) || !storeArchive("appli_cp_ini", "appli_cp.ini") ||
        !storeArchive("state_cp_bin", "state_cp.bin"))
        return false;
    return storeFilesOfObjects();
}

// A file has two attempts, but one when the panel that keeps the application has gone.
template <class Copy>
bool CAppLoad::copyFile(const char* title, const std::string& remote, Copy copy)
{
    for (int attempts = 2; attempts > 0; --attempts) {
        reportProgress(title);
        if (copy() == OK)
            return true;
        traceFrom(1, "\ttftpCopy of file loc$'%s%s' -> rem$'%s' failed!\n", OWN_FILES, title, remote.c_str());
        if (attempts > 1 && hasKeeperGone(job.storageLocation, dotted(job.server).c_str()))
            break;
    }
    return false;
}

bool CAppLoad::storeArchive(std::string_view type, const char* title)
{
    const std::string path = unitPath(true);
    return copyFile(title, path, [&] { return saveArchive(type, path, dotted(job.server).c_str()); });
}

// All comes before anything of it is taken over: whatever fails, the panel has the parts of one application. It may have
// been stored without the panel's state, and without files of objects.
bool CAppLoad::load()
{
    if (!isUnit(job.unit))
        return false;
    std::vector<Fetched> all;
    bool isGood = asserted(isRunning(job.application), "FALSE") && fetch("", "appli_cp.ini", all);
    if (!isGood && hasKeeperGone(job.storageLocation, dotted(job.server).c_str()))
        return false;  // the panel's keys wait for the end
    isGood &= fetch("state\\", "state_cp.bin", all);
    isGood = isGood && fetchFilesOfObjects(all);
    for (Fetched& one : all) {
        if (!isGood)
            io::ioctl(one.file, FIODISCARD);
        const bool isClosed = one.file.close() == OK;
        if (isGood && isClosed && one.object != nullptr)
            one.object->ApplicationFilesLoaded();
        isGood = isGood && (isClosed || one.object != nullptr);
    }
    return isGood;
}

// Into the object of the same name.
bool CAppLoad::fetch(const std::string& directory, const char* title, std::vector<Fetched>& all)
{
    const std::string remote = unitPath(false) + directory + title, local = OWN_FILES + std::string(title);
    const std::string server = dotted(job.server);
    io::Descriptor file(io::open(local.c_str(), O_WRONLY));
    if (file < 0) {
        SYSTEM_ERROR("open file failed!");
        CErrorBox::GetInstance()->WriteToLogFile("\tlocFileName = '%s'\n", local.c_str());
        return false;
    }
    const auto get = [&] {
        traceFrom(2, "\n\n\tRemote IP  :'%s'\n\tlocal file :'%s'\n\tremote file:'%s'\n", server.c_str(), local.c_str(),
                  remote.c_str());
        return appTFTPCopy(server.c_str(), remote.c_str(), "get", file, 0, 0);
    };
    const bool hasCome = copyFile(title, remote, get);
    if (hasCome)
        all.push_back({std::move(file)});
    else
        io::ioctl(file, FIODISCARD);
    return hasCome || !directory.empty();
}

template <class Copy>
bool CAppLoad::copyFilesOfObjects(Copy copy)
{
    const std::string server = dotted(job.server), path = unitPath(true);
    traceFrom(2, "tftpCopy of video object files to '%s' !\n", path.c_str());
    bool isGood = true;
    CDataBase::GetInstance()->forEach<CVideoObject>([&](CVideoObject& object) {
        const auto title = object.GetApplicationFilesTitle(job.application);
        if (title.empty() || (!isGood && hasKeeperGone(job.storageLocation, server.c_str())))
            return;
        reportProgress(title);
        if (copy(object, server.c_str(), path.c_str()))
            return;
        isGood = false;
        traceFrom(1, "tftpCopy for video object '%s' failed!\n", object.GetName());
    });
    return isGood;
}

bool CAppLoad::storeFilesOfObjects()
{
    return copyFilesOfObjects([&](CVideoObject& object, const char* server, const char* path) {
        return object.SaveApplicationFiles(job.application, server, path) == OK;
    });
}

// A panel that keeps the application tells when it has none of them. When it says anything else its stick has gone.
bool CAppLoad::fetchFilesOfObjects(std::vector<Fetched>& all)
{
    bool isThere = true;
    const bool haveAllCome = copyFilesOfObjects([&](CVideoObject& object, const char* server, const char* path) {
        io::Descriptor file(object.LoadApplicationFiles(job.application, server, path));
        const bool hasCome = file >= 0;
        isThere &= hasCome || errno == ENOENT || !isKeptByPanel(path);
        if (hasCome)
            all.push_back({std::move(file), &object});
        return hasCome;
    });
    // Once the keeper has gone, nobody asks for the rest.
    return isThere && (haveAllCome || !hasKeeperGone(job.storageLocation, dotted(job.server).c_str()));
}

// --- reports -----------------------------------------------------------------------------------------------------

void CAppLoad::reportProgress(std::string_view title)
{
    const Stored<u16> counter = progress++;
    report(job.mode == TAppLoad::STORE ? CAppControl::StoreAppliInProc : CAppControl::LoadAppliInProc, title,
           {reinterpret_cast<const u8*>(&counter), sizeof counter});
}

void CAppLoad::report(u8 kw, std::string_view text, std::span<const u8> counter)
{
    constexpr std::size_t LONGEST = 79;
    if (job.report == 0)
        return;
    const ModelLock model;
    const u32 own = CDeviceTable::GetInstance()->GetMyIpAddr();
    CCommandSender sender;
    sender.New(AC_ANSWER, CONTROL, kw);
    sender.Append(u32(own));
    sender.Append(job.application);
    sender.Append(text.substr(0, LONGEST));
    sender.Append(counter);
    if (job.report == own)
        sender.DoSend(TO_SELF);
    else
        sender.DoSendTo(ADDR_GIVEN, job.report);
}

bool CAppLoad::OnShowState()
{
    constexpr char RULE[] = "-------------------------------------------------------------------";
    io::printf("\n%s\n\nMODULE: APPLOAD CD=0x%x  CO=0x%x  ptAppLoad=0x%p\n", RULE, address.cd, address.co,
               static_cast<const void*>(&job));
    io::printf("\nAPP_NAME        = %s\nSTOR_LOC        = %s\n", job.name.c_str(), job.storageLocation.c_str());
    io::printf("SERVER_SP       = 0x%08x\tREPORT_SP = 0x%08x\nAPPLICATION_NO. = 0x%02x\t pAppStngs = 0x%p\n",
               job.server, job.report, job.application, static_cast<const void*>(settingsOf(job.application)));
    io::printf("MODE            = 0x%02x (0=load; 1=store)\n"
               "LOAD_MODE       = 0x00 (1=load new; 2 = ~immediate; 3 = break)\n\nSTATUS          =  %s\n%s\n",
               job.mode, isActive ? "ACTIVE" : "INACTIVE", RULE);
    return true;
}
