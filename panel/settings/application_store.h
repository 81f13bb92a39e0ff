// The object "CPStore": applications that the panel keeps on its own storage, a directory for each. It lists, deletes
// and renames them. To store or load one it asks the mainframe, which then uses the panel as its file server.

#pragma once

#include "com/messages/video_object.h"
#include "panel/settings/turns.h"

#include <string>
#include <vector>

class CAppArchiveCPStoreSupport : public CVideoObject {
public:
    static constexpr TCmdDestObj ADDRESS{CD_STORE, 1};
    // clang-format off
    enum Kw : u8 {
        SetApplicationBase = 2, StoreApplication = 3, LoadApplication = 4, GetApplicationNames = 5,
        DeleteApplication = 6, RenameApplication = 7, ProgressDelete = 8,
    };
    // clang-format on
    CAppArchiveCPStoreSupport() : CVideoObject(keywords()) {}

    // Can a directory be called so? '?' and '*' would stand for several, and '"' would end the name in the settings. A
    // new name must also be one that the mainframe and the settings keep letter by letter; somebody may have given
    // another one on a PC.
    static bool isName(std::string_view name);
    static bool isNewName(std::string_view name);
    std::vector<std::string> storedApplications() const;  // by name

    void settle();  // whenever the panel has attached to its mainframe, or a stick may have come

    const char* GetName() const override { return "CPStoreSupport"; }
    bool OnShowState() override;

private:
    static const KeywordTable& keywords();
    void setBase(CVideoObjectMsg& msg, const Keyword&);
    void startTask(CVideoObjectMsg& msg, const Keyword& row);
    void rename(CVideoObjectMsg& msg, const Keyword&);
    void showProgress(CVideoObjectMsg& msg, const Keyword&);

    void storeApplication(const std::string& name, int loadsBefore);
    void loadApplication(const std::string& name);
    void deleteApplication(const std::string& name);
    std::string pathOf(const std::string& name) const { return base + '/' + name; }

    std::string base, current;
    std::string devicesLoaded;  // the list of the application that was loaded last
    const Turns turns;          // those who change the directories wait for each other
};
