// The object "APPLOAD": copies what the panel and its objects add to an application to where the application is stored,
// and back. It does one job at a time, in a task of its own, and reports to the device that asked for it.

#pragma once

#include "com/messages/keywords.h"
#include "platform/io/io.h"

#include <string>
#include <vector>

class CVideoObject;
struct OwnFile;

struct TAppLoad {
    enum Mode { LOAD, STORE } mode = LOAD;
    std::string name;             // up to 31 characters
    std::string storageLocation;  // up to 79: a directory of the server, or one of the panel itself
    u32 server = 0, report = 0;   // in network order; without a report address nothing is reported
    u8 application = 0;
    int unit = 0;       // of the panel in the application, from 1
    u32 mainframe = 0;  // that runs the application

    bool operator==(const TAppLoad&) const = default;
};

class CAppLoad : public CMessageTarget {
public:
    static constexpr TCmdDestObj ADDRESS{CD_SYSTEM, 3};
    CAppLoad();

    // Takes a job. A store begins at once, a load when the panel attaches to its mainframe again. False: another job is
    // under way, or a text is too long.
    bool Request(const TAppLoad& newJob);
    bool StartLoading();  // false: no load is due
    bool AppLoadActive() const { return state == ACTIVE; }
    bool IsLoadDue() const { return state == DUE; }  // with the next attachment
    bool HasToDo(const TAppLoad& wanted) const { return state != IDLE && job == wanted; }
    int LoadCount() const { return loads; }  // since the panel's start
    void LoaderTask();                       // never ends

    const char* GetName() const override { return "APPLOAD"; }
    bool OnShowState() override;

private:
    struct Fetched {
        io::Descriptor file;             // has the contents, and hands them over when it is closed
        CVideoObject* object = nullptr;  // that is told so
        bool isOptional = true;          // the panel takes the rest over without it
    };
    bool store();
    bool load();
    template <class Copy>
    bool copyFile(const OwnFile& own, const std::string& remote, Copy copy);
    bool storeFile(const OwnFile& own);
    bool fetchFile(const OwnFile& own, std::vector<Fetched>& fetched);
    bool copyFilesOfObjects(std::vector<Fetched>& fetched);
    bool isStoring() const { return job.mode == TAppLoad::STORE; }
    bool isKeeperGone() const;
    std::string unitPath(bool isArchive) const;

    void reportProgress(std::string_view title);
    void report(u8 kw, std::string_view text, std::span<const u8> counter = {});

    TAppLoad job;
    enum { IDLE, DUE, ACTIVE } state = IDLE;  // of the job
    u16 progress = 0;
    int loads = 0;
};
