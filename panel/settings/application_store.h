// The object "CPStore": applications that the panel keeps on its own storage, a directory for each. It lists, deletes
// and renames them. To store or load one it asks the mainframe, which then uses the panel as its file server.

#pragma once

#include "com/messages/video_object.h"
#include "platform/kernel/kernel.h"

#include <set>
#include <string>
#include <vector>

class CAppArchiveCPStoreSupport : public CVideoObject {
public:
    // clang-format off
    enum Kw : u8 {
        SetApplicationBase = 2, StoreApplication, LoadApplication, GetApplicationNames, DeleteApplication,
        RenameApplication, ProgressDelete,
    };
    // clang-format on
    CAppArchiveCPStoreSupport();
    ~CAppArchiveCPStoreSupport() override { semDelete(oneAtATime); }

    // Can a directory be called so? '?' and '*' would stand for several.
    static bool isName(std::string_view name);
    std::vector<std::string> storedApplications() const;  // by name

    void giveUp();  // the panel attaches anew: its mainframe won't tell any more how a store has ended

    bool Init(TCmdDestObj newAddress) override;
    const char* GetName() const override { return "CPStoreSupport"; }
    bool OnShowState() override;

private:
    static const KeywordTable& keywords();
    void setBase(CVideoObjectMsg& msg, const Keyword&);
    void storeOrDelete(CVideoObjectMsg& msg, const Keyword& row);
    void load(CVideoObjectMsg& msg, const Keyword&);
    void rename(CVideoObjectMsg& msg, const Keyword&);
    void showProgress(CVideoObjectMsg& msg, const Keyword&);

    void storeApplication(const std::string& name);
    void deleteApplication(const std::string& name);
    void stored(Arg device, Arg isGood, Arg);
    bool putAside(const std::string& name);
    void bringBack();
    std::string use(const std::string& name);  // its directory, which the files of the store lead to from now on
    bool isStored(const std::string& name) const;
    std::string pathOf(const std::string& name) const { return base + '/' + name; }

    // An application that the mainframe and its panels store, each its own part.
    struct Storing {
        std::string name;     // empty: there is none
        u32 mainframe = 0;
        std::set<u32> ended;  // the addresses of those who have told their end
        bool isGood = true;
    };

    std::string base, current;
    Storing storing;
    const SEM_ID oneAtATime;
};
