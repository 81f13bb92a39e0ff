// The object "CPStore": applications that the panel keeps on its own storage, a directory for each. It lists, deletes
// and renames them. To store or load one it asks the mainframe, which then uses the panel as its file server.

#pragma once

#include "com/messages/video_object.h"
#include "panel/settings/turns.h"

#include <functional>
#include <map>
#include <set>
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
    CAppArchiveCPStoreSupport();
    ~CAppArchiveCPStoreSupport() override;

    // Can a directory be called so? '?' and '*' would stand for several, and '"' would end the name in the settings. A
    // new name must also be one that the mainframe and the settings keep letter by letter; somebody may have given
    // another one on a PC.
    static bool isName(std::string_view name);
    static bool isNewName(std::string_view name);
    std::vector<std::string> storedApplications() const;  // by name

    // Nobody will tell any more how the copy ends that this report stands for: the panel attaches anew, for example.
    void giveUp(u8 endKw);

    bool Init(TCmdDestObj newAddress) override;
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
    void loadApplication(const std::string& name);
    void deleteApplication(const std::string& name);
    template <class Condition>
    bool carryOut(std::span<const u8> commands, u8 endKw, const MakesSense& makesSense, Condition hasEnded);
    bool isSilent(u32 device) const;
    bool hasOwnEnded() const;
    bool hasAllCome(const std::string& application) const;
    u32 latePanel(const std::string& devices) const;
    void leaveOutDead(std::span<const TDEVICE_INFO> panels, const std::string& application);
    void hear(Arg kw, Arg device, Arg isGood);
    std::string pathOf(const std::string& name) const { return base + '/' + name; }

    // A store or a load, in which the mainframe and its panels each do their part.
    struct Copying {
        u8 endKw = 0;         // of the report that a device has ended; 0: there is none
        std::set<u32> ended;  // the addresses of those
        bool isGood = true;   // nobody has told a failure
        s64 begunAt = ticksUp();
        std::map<u32, s64> toldAt{};          // when each has told something last
        std::map<std::string, bool> files{};  // that they have tried to bring: is it there?
    };

    std::string base, current;
    Copying copying;
    const Turns turns;  // those who change the directories wait for each other
    const SEM_ID news;
};
