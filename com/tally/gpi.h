// General purpose inputs: contacts by which a studio tells the switcher something. When one changes, the command that
// stands with it goes out, and memories that wait for it go on. GPI1 to GPI32 are the mainframe's and only mirrored
// here; PGI1 to PGI6 are the panel's own.

#pragma once

#include "com/messages/video_object.h"
#include "com/settings/application_record.h"

struct TGPI {
    static constexpr State state = State::operational;
    u8 enabled, reserved[3];
};
struct TGPIEnvironment {
    static constexpr State state = State::environment;
    u8 edge, reserved[3];
};

class CGPI : public CVideoObject {
public:
    enum Kw : u8 { Enable = 1, Name = 2, Function = 3, Trigger = 4, Edge = 5, Command = 6 };
    enum EdgeKind : u8 { RISING, FALLING, EITHER };
    static constexpr u8 FIRST_OF_PANEL = 0x81, COUNT_OF_PANEL = 6;
    CGPI() : CVideoObject(keywords()) {}

    bool Init(TCmdDestObj newAddress) override;
    std::span<const Setting> settings() const override;
    bool OnShowState() override;

    static void checkAll();  // looks at the panel's six contacts; every tick

    using Message = std::array<u8, 5>;
    static Message messageOf(u16 function, u8 application);  // what it sends; all 0 for 0 and what is no function

private:
    enum InputState : s8 { UNKNOWN = -1, OPEN, CLOSED };

    static const KeywordTable& keywords();
    bool isOfPanel() const override { return address.co >= FIRST_OF_PANEL; }
    void fire(CVideoObjectMsg& msg, const Keyword&);
    void setCommand(CVideoObjectMsg& msg, const Keyword& row);
    void checkCommand(CVideoObjectMsg& msg, const Keyword&);
    void answerCommand(CVideoObjectMsg& msg, const Keyword&);
    void CheckGpi();
    void trigger();
    void send(std::span<const u8> message) const;
    void applySettings(Arg application, Arg settings, Arg receiver);

    InputState input = UNKNOWN;
    bool isTallyTold = false;
};
