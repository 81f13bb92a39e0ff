// Four ports of the mainframe for tape machines and players.

#pragma once

#include "com/devices/device_port.h"
#include "com/devices/transport.h"
#include "com/messages/video_object.h"

struct TVtrCtlEnvironment {
    static constexpr State state = State::environment;
    u8 type[32];
    u8 port, delay;
    Stored<u32> options;
    u8 optionsVersion, reserved;
};
static_assert(sizeof(TVtrCtlEnvironment) == 40);

class CVtrCtl : public CVideoObject, public CVqVtrDev, public DevicePort {
public:
    enum Kw : u8 { Port = 32, Delay = 33, Type = 34, OptionList = 35, SetOption = 36 };  // and those of the transport
    CVtrCtl() : CVideoObject(keywords()), CVqVtrDev(*this, WHOLE_TRANSPORT) {}

    // A memory keeps the marks alone: the tape itself stays where it is.
    int SaveExtra(std::span<u8> to) const override;
    int RecallExtra(std::span<const u8> stored, unsigned modifiers = 0) override;
    unsigned CheckExtra(std::span<u8> stored, bool andInit) override;
    using CVideoObject::CheckExtra;
    using CVideoObject::RecallExtra;
    bool OnShowState() override;

private:
    static const KeywordTable& keywords();
};
