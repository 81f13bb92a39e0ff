// An aux control panel: a box of keys on a serial port. Its delegation keys choose what its input keys do: select a
// source on a bus, recall a register of a memory, or show another page of sources.

#pragma once

#include "com/core/ext_feedback.h"
#include "com/devices/panel_menu.h"
#include "com/remote/session.h"

class CExtFeedbackBase;

struct TAuxPanel {
    static constexpr State state = State::operational;
    u8 enabled, reserved[5];
    u8 page;  // of the input keys, 0 to 2
    u8 activeDelegation;
};
struct TAuxPanelEnvironment {
    static constexpr State state = State::environment;
    u8 protocol[32];  // a text; "none" when no session is wanted
    u8 port;
    Stored<u32> mpkAddress;                                     // on a bus with several devices
    u8 inputKeys, delegationKeys, inputKeyOffset, reserved[4];  // as the device reports them, over all pages
};
struct TAuxPanelDelegation {
    u8 function;    // EAuxPanelFunction
    u8 cd, co, kw;  // of what the keys select on
    u8 reserved[4];

    TCmdDestObj object() const { return {cd, co}; }
};
struct TAuxPanelApplication {
    static constexpr State state = State::application;
    static constexpr int DELEGATIONS = 10, INPUTS = 100;
    static constexpr u8 NO_INPUT = 0xFF;

    TAuxPanelDelegation delegations[DELEGATIONS];
    u8 inputs[INPUTS], reserved[4];
};
static_assert(sizeof(TAuxPanel) == 8 && sizeof(TAuxPanelEnvironment) == 44 && sizeof(TAuxPanelApplication) == 184);

enum EAuxPanelFunction : u8 {
    NOT_DELEGATED = 0,
    TO_PAGE_1 = 1,
    TO_PAGE_2 = 2,
    TO_BUS = 16,
    TO_EXTERNAL_BUS = 17,  // whose sources have no names here, only numbers
    TO_MEMORY = 18,
    WITHOUT_FUNCTION = 19,
};

class CAuxCp : public CRseSession, public CPanelMenuIfc, public CExtFeedbackIfc {
public:
    // clang-format off
    enum Kw : u8 {
        Port = 1, Type = 2, MpkAddr = 3, DelegationFunct = 8, Assign = 9, ResetAssign = 10, Enable = 16, NoOfKeys = 17,
        SetLamp = 32, Button = 33, LAST_KW_AUXCP = 35,
    };
    // clang-format on
    CAuxCp() : CRseSession(keywords(), {"/auxcp/", "AUXCP", Port, Type, RS422, true}) {}

    bool Init(TCmdDestObj newAddress) override;
    std::span<const Setting> settings() const override;
    std::span<const TextLine> applicationLines(std::string_view file) const override;
    std::vector<std::string> GetProtocolList() const override { return protocols(); }
    bool OnShowState() override;

private:
    using A = TAuxPanelApplication;

    static const KeywordTable& keywords();
    bool isOfPanel() const override { return address.co > 32; }  // the others mirror those of the mainframe
    u8 variant() const override { return isOfPanel() ? 1 : 2; }
    void drive(const CVideoObjectMsg& msg) override;

    void setMpkAddress(CVideoObjectMsg& msg, const Keyword& row);
    void answerMpkAddress(CVideoObjectMsg& msg, const Keyword&);
    void setDelegation(CVideoObjectMsg& msg, const Keyword&);
    void checkDelegations(CVideoObjectMsg& msg, const Keyword&);
    void answerDelegations(CVideoObjectMsg& msg, const Keyword&);
    void checkInputs(CVideoObjectMsg& msg, const Keyword&);
    void resetInputs(CVideoObjectMsg& msg, const Keyword&);
    void setLamps(CVideoObjectMsg& msg, const Keyword&);
    void answerLamp(CVideoObjectMsg& msg, const Keyword&);
    void applySettings(Arg application, Arg, Arg);

    // --- the device ---

    std::string_view protocolName() const override { return textValue(Type); }
    std::string GetMenuType() const override;
    void StopSession() override;
    void SessionMsgCallback(std::span<const u8> data) override;
    void SessionInitCallback() override;

    void pressInputKeys(std::span<const u8> states);
    void pressDelegationKeys(std::span<const u8> states);
    void takeKeyCounts(std::span<const u8> counts);
    void fitDelegations();  // to the delegation keys that the device has
    void select(int key);
    void chooseUsableDelegation();
    bool isPageKey(int delegation) const;
    void leavePagesWithoutKey(int delegations);
    std::size_t activeDelegation() const;
    void tellKeyCounts();
    void sendAddress();

    // --- its lamps follow what the mainframe reports ---

    static constexpr int UNKNOWN = -1;

    void UpdateLamps(bool isForced = false);  // forced: also what the device was told already
    void lightInputs();
    void lightDelegations();
    void followDelegations();
    void follow(const TAuxPanelDelegation& delegation);
    void unfollow(const TAuxPanelDelegation& delegation);
    void SendMessage(const CVideoObjectMsg& answer) override;

    CExtFeedbackBase* feedback = nullptr;
    std::array<int, A::DELEGATIONS> current{};  // the source or register of each delegation
    std::array<u8, A::INPUTS> inputStates{}, inputLamps{}, sentInputs{};
    std::array<u8, A::DELEGATIONS> delegationStates{}, delegationLamps{}, sentDelegations{};
    int physicalInputs = 0, physicalDelegations = 0, keysOfPage = 0;
};
