// The diagnosis objects: "DIAGNOSIS_CP" of the panel, "DIAGNOSIS_MF" of its mainframe. Devices tell each other through
// them how many errors they have, and keep there what is checked and who is notified. A network manager may change the
// notification as well, and the panel takes that over.

#pragma once

#include "com/messages/numbering.h"
#include "com/messages/video_object.h"

#include <memory>

struct TTrapTarget {
    Stored<u32> address;
    u8 community[64];
};
struct TDiagnosis {
    static constexpr State state = State::environment;
    Stored<u32> disableMask;  // of the checks: bit 0 temperature, bit 16 battery
    u8 enable, redundantPowerSupply, reserved[2];
    u8 assetTag[64];
    TTrapTarget targets[4];
    u8 contact[128], location[128];
};
static_assert(sizeof(TDiagnosis) == 600 && offsetof(TDiagnosis, targets) == 72 && offsetof(TDiagnosis, contact) == 344);

class CDiagnoseBase : public CVideoObject {
public:
    static constexpr TCmdDestObj OF_MAINFRAME{CD_SYSTEM, 4}, OF_PANEL{CD_SYSTEM, 5};
    // clang-format off
    enum Kw : u8 {
        Diagnostics = 1, ClearEvents = 2, RedundantPowerSupply = 3, DiagnosisEnable = 4, DiagnosisDisableMask = 5,
        RuntimeDebug = 6, TrapTargetIPAddress = 7, TrapTargetCommunity = 8, MessageCheck = 10, LanTest = 11,
    };
    // clang-format on
    CDiagnoseBase() : CVideoObject(keywords()) {}

    struct Errors {
        u16 all = 0, fatal = 0;
    };
    int GetOwnErrors() const { return own.all; }
    int GetFatalErrors() const { return own.fatal; }
    int GetPartnerErrors() const { return partner.all; }  // the mainframe's, as the panel's object knows them
    int GetPartnerFatalErrors() const { return partner.fatal; }
    void SetPartnerErrors(Errors errors);
    bool HasErrors() const { return own.all != 0 || partner.all != 0; }  // the diagnosis lamp is lit

    void InitEnvironmentSettings() override;
    std::span<const Setting> settings() const override;

protected:
    bool isOfPanel() const override { return address.co == 5; }
    void DriveDiagnosisIndicators();
    void CheckAndReadTrapTargets();  // what a network manager has changed

    Errors own, partner;

private:
    static const KeywordTable& keywords();
    bool takesAnswers() const override { return true; }  // devices tell their errors as answers

    void takeErrors(CVideoObjectMsg& msg, const Keyword&);
    void answerSender(CVideoObjectMsg& msg, const Keyword& row);
    void askForAnswer(CVideoObjectMsg& msg, const Keyword&);
    void setTrapTarget(CVideoObjectMsg& msg, const Keyword& row);
    void answerTrapTargets(CVideoObjectMsg& msg, const Keyword& row);
    void sendTrapTarget(bool toSidePanel, u8 kw, int index) const;
    void checkNumber(CVideoObjectMsg& msg, const Keyword&);
    template <std::size_t size>
    void takeOver(u8 (&field)[size], std::string_view text);

    BitArray<4> changedAddresses, changedCommunities;  // since they were last answered
    std::unique_ptr<CMessageCheck> messageCheck;
};

extern int s_LanTestDebug;  // shell: above 0 each message of the LAN test shows a dot
