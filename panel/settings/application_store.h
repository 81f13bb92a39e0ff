// The object "CPStore": applications that the panel keeps on its own storage, a directory for each. It lists, deletes
// and renames them. To store or load one it asks the mainframe, which then uses the panel as its file server.

#pragma once

#include "com/messages/video_object.h"
#include "panel/settings/turns.h"

#include <functional>
#include <map>
#include <string>
#include <vector>

struct TDEVICE_INFO;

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
    using MakesSense = std::function<bool()>;

    static const KeywordTable& keywords();
    void setBase(CVideoObjectMsg& msg, const Keyword&);
    void startTask(CVideoObjectMsg& msg, const Keyword& row);
    void rename(CVideoObjectMsg& msg, const Keyword&);
    void showProgress(CVideoObjectMsg& msg, const Keyword&);

    void storeApplication(const std::string& name, const MakesSense& makesSense);
    bool collectParts(const std::string& name, std::span<const TDEVICE_INFO> panels, const MakesSense& makesSense);
    void loadApplication(const std::string& name);
    void deleteApplication(const std::string& name);
    template <class Condition>
    bool carryOut(std::span<const u8> commands, u8 endKw, const MakesSense& makesSense, Condition hasEnded);
    void leaveOutDead(std::span<const TDEVICE_INFO> panels, const std::string& application);
    std::string pathOf(const std::string& name) const { return base + '/' + name; }

    std::string base, current;
    std::map<std::string, bool> brought;  // the files that a device has tried to bring: is it there?
    const Turns turns;                    // those who change the directories wait for each other
};
