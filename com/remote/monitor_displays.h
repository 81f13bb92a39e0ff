// The displays under the monitors of the gallery: 96 strips of eight characters with two tally lamps each, on a bus of
// groups. Each is assigned to something of the switcher, and shows which picture is there, also in the middle of a mix.
//
// "UMD" serves the displays that hang on the panel, "UMD_MF" mirrors the settings of those on the mainframe.

#pragma once

#include "com/remote/session.h"
#include "platform/kernel/kernel.h"

struct TUmdEnvironment {
    static constexpr State state = State::environment;
    static constexpr int GROUPS = 32, DISPLAYS = 96, LETTERS = 8;
    static constexpr u8 NO_ADDRESS = 0xFF;
    static constexpr u16 NOTHING = 0xFF;

    u8 port;
    u8 addresses[GROUPS];
    Stored<u16> assignments[DISPLAYS];
    u8 isTallyOn;
    u8 texts[DISPLAYS][1 + LETTERS];  // for displays that always show the same
    u8 tallyMode;                     // what the second lamp does: as the first, yellow tally, or nothing
    u8 isRepeated;                    // now and then all is sent again
    u8 reserved[2];
};
static_assert(sizeof(TUmdEnvironment) == 0x446 && offsetof(TUmdEnvironment, texts) == 0xE2);

class CUmd : public CRseSession {
public:
    // clang-format off
    enum Kw : u8 {
        Port = 1, Addr = 2, Assign = 3, ResetAssign = 4, String = 5, EnableTally = 6, TallyMode = 7, PeriodicUpdate = 8,
    };
    // clang-format on
    CUmd() : CRseSession(keywords(), {"/umd/", "UMD", Port, 0, RS422}) {}
    ~CUmd() override;

    struct Content {
        std::array<char, TUmdEnvironment::LETTERS> text{};
        u8 blinking = 0;  // a bit for each letter
        u8 lamps = 0;

        bool operator==(const Content&) const = default;
    };
    Content contentOf(int display) const;

    bool Init(TCmdDestObj newAddress) override;
    std::span<const Setting> settings() const override;
    bool OnShowState() override;

private:
    static const KeywordTable& keywords();
    bool isOfPanel() const override { return address.co > 32; }
    u8 variant() const override { return isOfPanel() ? 1 : 2; }

    void setAddress(CVideoObjectMsg& msg, const Keyword& row);
    void checkAddresses(CVideoObjectMsg& msg, const Keyword&);
    void setAssignment(CVideoObjectMsg& msg, const Keyword&);
    void checkAssignments(CVideoObjectMsg& msg, const Keyword&);
    void resetAssignments(CVideoObjectMsg& msg, const Keyword&);

    std::string_view protocolName() const override { return "umd3a"; }
    std::string GetMenuType() const override { return "UMD"; }
    void SessionInitCallback() override;
    void SessionMsgCallback(std::span<const u8> data) override;

    void lookForNews(Arg, Arg, Arg);
    void run();
    enum Extent : bool { CHANGES, ALL };
    void update(Extent extent);
    void sendAddresses();

    std::array<Content, TUmdEnvironment::DISPLAYS> shown{};
    std::array<u8, TUmdEnvironment::DISPLAYS> states{};  // as the displays report them
    SEM_ID news = nullptr;
    int task = 0;
    u32 round = 0, lastHandled = 0;
    bool isAllNews = false;  // all is sent again, not only what differs
};
