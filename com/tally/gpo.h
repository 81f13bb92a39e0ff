// General purpose outputs: contacts that the switcher closes, for a level or a pulse. GPO1 to GPO128 are the
// mainframe's and only mirrored here; PGO1 to PGO6 are the panel's own.

#pragma once

#include "com/messages/video_object.h"
#include "com/settings/application_record.h"

struct TGPO {
    static constexpr State state = State::operational;
    u8 status, enabled, reserved[2];
};
struct TGPOEnvironment {
    static constexpr State state = State::environment;
    u8 shape, idleState, pulseDuration, attachedInput, reserved[4];
};
static_assert(sizeof(TGPO) == 4 && sizeof(TGPOEnvironment) == 8);

class CGPO : public CVideoObject {
public:
    // clang-format off
    enum Kw : u8 {
        Name = 1, TriggerEvent = 2, RepresentedState = 3, Trigger = 8, Enable = 9, Status = 10,
        Shape = 16, IdleState = 17, PulseDuration = 18, AttachedInput = 19,
    };
    // clang-format on
    static constexpr u8 FIRST_OF_PANEL = 0x81, LAST_OF_PANEL = 0x86;
    static constexpr bool isPanels(TCmdDestObj object)
    {
        return object.cd == CD_GPO && object.co >= FIRST_OF_PANEL && object.co <= LAST_OF_PANEL;
    }
    CGPO() : CVideoObject(keywords()) {}

    bool Init(TCmdDestObj newAddress) override;
    void DriveEnvirAndAppli() override;
    void ParseMessage(CVideoObjectMsg& msg) override;
    std::span<const Setting> settings() const override;
    int SaveEnvironmentSettings(std::FILE* file) override;
    bool OnShowState() override;
    void SetGPO(bool isClosed);

private:
    enum : u8 { PULSE, STATIC };

    static const KeywordTable& keywords();
    bool isOfPanel() const override { return address.co >= FIRST_OF_PANEL; }

    void setEvent(CVideoObjectMsg& msg, const Keyword& row);
    void checkEvent(CVideoObjectMsg& msg, const Keyword& row);
    void answerEvent(CVideoObjectMsg& msg, const Keyword& row);
    void takeStatus(CVideoObjectMsg& msg, const Keyword& row);
    void rest(CVideoObjectMsg&, const Keyword&);
    void fire(CVideoObjectMsg& msg, const Keyword&);
    UCdCoPlus& eventOf(const Keyword& row) const;

    void pulse(Arg, Arg, Arg);
    void endPulse(Arg, Arg, Arg);
    void applySettings(Arg application, Arg settings, Arg);
    void learnVideoStandard(Arg, Arg standard, Arg);
};
