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
    bool HasEnded() const { return hasEnded && !isFollowed; }  // what the newest report is about
    // Somebody follows a store or a load and will tell how it has ended. Until then he alone hears who has failed, and
    // that the panel's own part is done.
    void SetFollowed(bool isSo) { isFollowed = isSo; }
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
    bool hasEnded = true, isFollowed = false;
};
