// The object "APPCTRL": hears which objects belong to which application, and how loading, storing and deleting
// applications goes on. The menu shows these reports.

#pragma once

#include "com/messages/keywords.h"
#include "platform/kernel/kernel.h"

#include <deque>
#include <map>
#include <memory>
#include <set>
#include <string>

// A save or a load that this panel has asked for, in which the mainframe and its panels each do their part.
struct ApplicationCopy {
    u8 endKw = 0;                         // of the report that a device has ended; 0: there is none
    std::map<u32, s64> toldAt{};          // when each device has told something last, by its address
    std::set<u32> ended{};                // those that have told their end
    std::map<std::string, bool> files{};  // that a device has tried to bring: is it there?
    bool isGood = true;                   // nobody has told a failure
    bool isBrokenOff = false;             // nobody will tell any more how it ends
    s64 begunAt = ticksUp();

    bool hasOwnEnded() const;  // this panel's part
};

std::string hostOf(u32 device);  // as the reports call it: "IP4"

class CAppControl : public CMessageTarget {
public:
    static constexpr TCmdDestObj ADDRESS{CD_MAINFRAME, 2};
    // clang-format off
    enum Kw : u8 {
        AllocateResource = 2, DataBaseAppliState = 17, LoadApplication = 32, LoadAppliReady = 33, LoadAppliInProc = 34,
        DeleteAppliReady = 37, DeleteAppliInProc = 38, StoreApplication = 41, StoreAppliReady = 42,
        StoreAppliInProc = 43,
    };
    // clang-format on
    CAppControl() : CMessageTarget(keywords()) {}

    // The last 20 reports, the newest first. An empty text follows the last one.
    std::string GetAppLoadMessage(int age) const;
    int GetAppLoadMessageCount() const { return static_cast<int>(messages.size()); }
    void ClearAppLoadMessages() { messages.clear(); }
    bool HasEnded() const { return hasEnded && copy.endKw == 0; }  // what the newest report is about

    // Who follows a save or a load tells in the end how it has gone. Until then he alone hears who has ended.
    void follow(u8 endKw) { copy = {endKw}; }
    void endFollowing() { copy = {}; }
    // The panel attaches anew: the mainframe was lost, or another panel loads an application.
    void breakOffSave();
    ApplicationCopy& followed() { return copy; }
    // Does anything happen to the one that is followed in so many ticks?
    bool awaitNews(int ticks) const { return semTake(news.get(), ticks) == OK; }
    void haveNews() const { semGive(news.get()); }
    // A panel whose last load has failed has no part of the application, and so may bring none when it is saved.
    bool lacksPart(u32 panel) const { return lacking.contains(panel); }
    // The panel has stored its own part, and others still bring theirs.
    bool isCollecting() const { return copy.endKw == StoreAppliReady && copy.hasOwnEnded(); }
    void AppendAppLoadMessage(std::string_view text);  // up to 63 characters of it

    void ParseMessage(CVideoObjectMsg& msg) override;
    const char* GetName() const override { return "APPCTRL"; }

private:
    static const KeywordTable& keywords();
    void allocate(CVideoObjectMsg& msg, const Keyword&);
    void allocateAll(CVideoObjectMsg& msg, const Keyword&);
    void showProgress(CVideoObjectMsg& msg, const Keyword& row);
    void showEnd(CVideoObjectMsg& msg, const Keyword& row);
    u32 takeReporter(Reader& data);

    std::deque<std::string> messages;
    bool hasEnded = true;
    ApplicationCopy copy;
    std::set<u32> lacking;
    const std::shared_ptr<KernelSemaphore> news{semBCreate(SEM_Q_FIFO, SEM_EMPTY), semDelete};
};
