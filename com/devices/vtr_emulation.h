// Five ports on which the switcher stands for a tape machine, so that an editor can run one of its own devices.

#pragma once

#include "com/devices/device_port.h"
#include "com/messages/video_object.h"

struct TVtrEmulation {
    static constexpr State state = State::operational;
    u8 enable;
    u8 tableIndex, deviceID, deviceIdx;  // the attached device, its kind, and its number among these
};
struct TVtrEmulationEnvironment {
    static constexpr State state = State::environment;
    u8 type[48];
    u8 port, stopbit, parity, trib;
    Stored<u32> baudrate;
    u8 reserved[4];
};
static_assert(sizeof(TVtrEmulation) == 4 && sizeof(TVtrEmulationEnvironment) == 60);

class CVtrEmulation : public CVideoObject, public DevicePort {
public:
    enum Kw : u8 { Port = 1, Type = 2, Attach = 4, DeviceNames = 5, Enable = 6 };
    CVtrEmulation() : CVideoObject(keywords()) {}

    struct Device {
        u8 kind = 0, number = 0;
        TCmdDestObj object;
        std::string_view name;
    };
    static const Device* GetDeviceByIndex(u8 index);  // null: there is none

    std::vector<std::string> GetDeviceNames() const override { return deviceNames; }
    bool OnShowState() override;

private:
    static const KeywordTable& keywords();
    void checkLine(CVideoObjectMsg& msg, const Keyword& row);
    void attach(CVideoObjectMsg& msg, const Keyword&);
    void checkAttached(CVideoObjectMsg& msg, const Keyword&);
    void takeDeviceNames(CVideoObjectMsg& msg, const Keyword&);
    void answerDeviceNames(CVideoObjectMsg& msg, const Keyword&);

    std::vector<std::string> deviceNames;
};
