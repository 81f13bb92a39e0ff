// The object "CPStore": applications that the panel keeps on its own storage, a directory for each. It lists, deletes
// and renames them. To store or load one it asks the mainframe, which then uses the panel as its file server.

#pragma once

#include "com/messages/video_object.h"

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
    CAppArchiveCPStoreSupport() : CVideoObject(keywords()) {}

    // Can a directory be called so? '?' and '*' would stand for several.
    static bool isName(std::string_view name);
    std::vector<std::string> storedApplications() const;  // by name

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
    std::string use(const std::string& name);  // its directory, which the files of the store lead to from now on
    std::string pathOf(const std::string& name) const { return base + '/' + name; }

    std::string base, current;
};
