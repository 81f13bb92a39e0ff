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
    if (AppLoadActive())
        return false;
    if (newJob.name.size() > LONGEST_NAME || newJob.storageLocation.size() > LONGEST_LOCATION) {
        SYSTEM_ERROR("storage location name to long");
        return false;
    }
    job = newJob;
    state = DUE;
    return job.mode == TAppLoad::LOAD || StartLoading();
}

bool CAppLoad::StartLoading()
{
    if (state != DUE)
        return false;
    state = ACTIVE;
    semGive(semBSignalAppLoad);
    return true;
}

void CAppLoad::LoaderTask()
{
    while (true) {
        semTake(semBSignalAppLoad, WAIT_FOREVER);
        semTake(semMAppModify, WAIT_FOREVER);
        progress = 1;
        const bool isStore = isStoring();
        traceFrom(2, "\n\n %s PANEL APPLICATION!\n", isStore ? "STORE" : "LOAD");
        const bool isGood = isStore ? store() : load();
        traceFrom(2, "Application %s finished %s!\n", isStore ? "save" : "load", isGood ? "successful" : "with error");
        const char* const failure = isStore ? "Application save failed!" : "Application load failed!";
        report(isStore ? CAppControl::StoreAppliReady : CAppControl::LoadAppliReady, isGood ? "" : failure);
        loads += !isStore;
        state = IDLE;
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

static const CAppSettings* settingsOf(u8 application)
{
    return CDataBase::GetInstance()->GetEntry({CD_APPLICATION, application});
}

static bool isRunning(u8 application)
{
    const CAppSettings* const settings = settingsOf(application);
    return settings != nullptr && settings->IsRunning();
}

static bool isUnit(int number) { return number >= 1 && number <= 999; }

// One of the panel's own files. It goes out as an archive, and comes back as the file that a server has unpacked.
struct OwnFile {
    const char* title;
    std::string_view archive, unpacked;  // in the unit's directory
    bool isOptional;                     // an application may have been stored without it, or it is damaged there
};
static constexpr OwnFile SETTINGS{"appli_cp.ini", "appli_cp_ini", "appli_cp.ini", false},
    STATE{"state_cp.bin", "state_cp_bin", "state\\state_cp.bin", true};

bool CAppLoad::store()
{
    std::vector<Fetched> nothing;
    return isRunning(job.application) && isUnit(job.unit) && storeFile(SETTINGS) && storeFile(STATE) &&
           copyFilesOfObjects(nothing);
}

// All comes before anything of it is taken over: whatever fails, the panel has the parts of one application.
bool CAppLoad::load()
{
    if (!isUnit(job.unit))
        return false;
    std::vector<Fetched> fetched;
    bool isGood = asserted(isRunning(job.application), "FALSE") && fetchFile(SETTINGS, fetched);
    if (!isGood && isKeeperGone())
        return false;  // the panel's keys wait for the end
    isGood = fetchFile(STATE, fetched) && isGood && copyFilesOfObjects(fetched);
    for (auto& [file, object, isOptional] : fetched) {
        if (!isGood)
            io::ioctl(file, FIODISCARD);
        const bool isTakenOver = file.close() == OK && isGood;
        isGood &= isTakenOver || isOptional;
        if (isTakenOver && object != nullptr)
            object->ApplicationFilesLoaded();
    }
    return isGood;
}

bool CAppLoad::isKeeperGone() const { return hasKeeperGone(job.storageLocation, dotted(job.server).c_str()); }

// There are two attempts, but one when the panel that keeps the application has gone.
template <class Copy>
bool CAppLoad::copyFile(const OwnFile& own, const std::string& remote, Copy copy)
{
    const auto isCopied = [&] {
        reportProgress(own.title);
        const bool isGood = copy() == OK;
        if (!isGood)
            traceFrom(1, "\ttftpCopy of file loc$'%s%s' -> rem$'%s' failed!\n", OWN_FILES, own.title, remote.c_str());
        return isGood;
    };
    return isCopied() || (!isKeeperGone() && isCopied());
}

bool CAppLoad::storeFile(const OwnFile& own)
{
    const std::string path = unitPath(true);
    return copyFile(own, path, [&] { return saveArchive(own.archive, path, dotted(job.server).c_str()); });
}

// Into the object of the same name.
bool CAppLoad::fetchFile(const OwnFile& own, std::vector<Fetched>& fetched)
{
    const std::string server = dotted(job.server), local = OWN_FILES + std::string(own.title);
    const std::string remote = unitPath(false).append(own.unpacked);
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
    const bool hasCome = copyFile(own, remote, get);
    if (hasCome)
        fetched.push_back({std::move(file), nullptr, own.isOptional});
    else
        io::ioctl(file, FIODISCARD);
    return hasCome || own.isOptional;
}

// An application may have been stored without them. A panel that keeps it tells when it has none: when it says anything
// else its stick has gone. Once the panel itself has gone, nobody asks for the rest.
bool CAppLoad::copyFilesOfObjects(std::vector<Fetched>& fetched)
{
    const std::string server = dotted(job.server), path = unitPath(true);
    const auto copy = isStoring() ? &CVideoObject::SaveApplicationFiles : &CVideoObject::LoadApplicationFiles;
    traceFrom(2, "tftpCopy of video object files to '%s' !\n", path.c_str());
    bool isGood = true, areOptional = !isStoring();
    CDataBase::GetInstance()->forEach<CVideoObject>([&](CVideoObject& object) {
        const auto title = object.GetApplicationFilesTitle(job.application);
        if (title.empty() || (!isGood && isKeeperGone()))
            return;
        reportProgress(title);
        const int result = (object.*copy)(job.application, server.c_str(), path.c_str());
        if (result < 0) {
            isGood = false;
            areOptional &= errno == ENOENT || !isKeptByPanel(path);
            traceFrom(1, "tftpCopy for video object '%s' failed!\n", object.GetName());
        } else if (!isStoring()) {
            fetched.push_back({io::Descriptor(result), &object});
        }
    });
    return isGood || (areOptional && !isKeeperGone());
}

// --- reports -----------------------------------------------------------------------------------------------------

void CAppLoad::reportProgress(std::string_view title)
{
    const Stored<u16> counter = progress++;
    report(isStoring() ? CAppControl::StoreAppliInProc : CAppControl::LoadAppliInProc, title,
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
               job.mode, AppLoadActive() ? "ACTIVE" : "INACTIVE", RULE);
    return true;
}
