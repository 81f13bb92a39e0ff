// A serial port: which device runs on it, how far its session has come, and a way to end it.

#pragma once

#include "com/messages/video_object.h"

struct TSerialPort {
    static constexpr State state = State::operational;
    u8 enabled, reserved[7];
};
struct TSerialPortEnvironment {
    static constexpr State state = State::environment;
    u8 reserved[8];
};

class CSerPort : public CVideoObject {
public:
    enum Kw : u8 { SessionStatus = 1, Type = 2, Enable = 16, Kill = 17, LAST_KW_SERPORT = 19 };
    CSerPort() : CVideoObject(keywords()) {}

    bool Init(TCmdDestObj newAddress) override;

private:
    static const KeywordTable& keywords();
    bool isOfPanel() const override { return true; }
    u8 port() const { return address.co - 0x20; }

    void answerStatus(CVideoObjectMsg& msg, const Keyword&);
    void kill(CVideoObjectMsg& msg, const Keyword&);
    void SessionStatusChanged(Arg changedPort, Arg, Arg);
};
