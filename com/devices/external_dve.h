// Two effects devices outside the switcher, which the mainframe controls. Aux buses feed them, and their pictures come
// back as inputs. Each has 99 effects; the operator chooses one and moves through it.

#pragma once

#include "com/devices/transport.h"
#include "com/messages/video_object.h"
#include "com/settings/application_record.h"

struct TExtDve {
    static constexpr State state = State::operational;
    TVideoInputNumber fill, key, fillFar, keyFar;
    Stored<s16> control;  // how far the effect has come
    u8 effectNo, reserved1;
    TVideoInputNumber extFill[6], extKey[6];
    u8 extNum, reserved2[3];  // how many of these there are
    TVtrCtlOperational transport;
};
struct TExtDveEnvironment {
    static constexpr State state = State::environment;
    u8 type[32], controlType[32];
    u8 port, delay, tally, controlPort, videoInput, keyInput;
    u8 auxBusVideo1, auxBusKey1, auxBusVideo2, auxBusKey2;  // 0: none
    u8 controlDelay, reserved[5];
};
static_assert(sizeof(TExtDve) == 160 && offsetof(TExtDve, transport) == 72 && sizeof(TExtDveEnvironment) == 80);

class CExtDve : public CVideoObject, public CVqVtrDev {
public:
    // clang-format off
    enum Kw : u8 {  // and those of the transport, but none of files
        Fill = 1, Key = 2, Control = 8, EffectNo = 9, FillFar = 10, KeyFar = 11, EffectIdent = 12, EffectAssign = 13,
        EffectReverse = 14, VideoIn = 16, KeyIn = 17, Port = 18, Delay = 19, Type = 20, Tally = 21, CtrlPort = 22,
        CtrlType = 23, CtrlDelay = 24, EffectStart = 26, EffectEnd = 27, AuxBusMapping = 28, KeyBusCoupled = 29,
        AuxBusVideo1 = 32, AuxBusKey1 = 33, AuxBusVideo2 = 34, AuxBusKey2 = 35, ExtFill = 36, ExtKey = 37,
    };
    // clang-format on
    CExtDve() : CVideoObject(keywords()), CVqVtrDev(*this, TRANSPORT(TExtDve, transport)) {}

    bool HasTimecode() const override { return false; }

    bool Init(TCmdDestObj newAddress) override;
    bool CheckStateDataConsistence(bool andInit) override;
    bool OnShowState() override;

private:
    static const KeywordTable& keywords();
    void sendOne(CVideoObjectMsg&, const Keyword&);
    void setSends(CVideoObjectMsg& msg, const Keyword& row);
    void checkSends(CVideoObjectMsg& msg, const Keyword& row);
    void setAssignment(CVideoObjectMsg& msg, const Keyword& row);
    void checkNames(CVideoObjectMsg& msg, const Keyword&);
    void answerSends(CVideoObjectMsg& msg, const Keyword& row);
    void answerAssignments(CVideoObjectMsg& msg, const Keyword& row);
    void answerAuxBusMap(CVideoObjectMsg& msg, const Keyword& row);
    void mapAuxBus(CVideoObjectMsg& msg, const Keyword& row);
};
