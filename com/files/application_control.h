// The object "APPCTRL": hears which objects belong to which application, and how loading, storing and deleting
// applications goes on. The menu shows these reports.

#pragma once

#include "com/messages/keywords.h"

#include <deque>
#include <string>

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
    bool HasEnded() const { return hasEnded && followed == 0; }  // what the newest report is about

    // Somebody follows a store or a load until the last device has told its end, and then tells how it has gone. Until
    // then he alone hears who has failed, and that the panel's own part is done. The keyword is that of the ends.
    void follow(u8 endKw);
    void endFollowing() { followed = 0; }
    // The panel has stored its own part, and others still bring theirs.
    bool isCollecting() const { return followed == StoreAppliReady && isOwnPartDone; }
    void AppendAppLoadMessage(std::string_view text);  // up to 63 characters of it

    void ParseMessage(CVideoObjectMsg& msg) override;
    const char* GetName() const override { return "APPCTRL"; }

private:
    static const KeywordTable& keywords();
    void allocate(CVideoObjectMsg& msg, const Keyword&);
    void allocateAll(CVideoObjectMsg& msg, const Keyword&);
    void showProgress(CVideoObjectMsg& msg, const Keyword& row);
    void showEnd(CVideoObjectMsg& msg, const Keyword& row);

    std::deque<std::string> messages;
    bool hasEnded = true, isOwnPartDone = false;
    u8 followed = 0;  // 0: none is
};
