// The external router: a crosspoint system of its own, from which 15 buses come to the switcher's aux panels. Each bus
// is an output of the router and takes one of its 96 sources. The router may bring names for them, other ones for each
// bus and for sound; without these the operator's names count.

#pragma once

#include "com/devices/device_port.h"
#include "com/messages/video_object.h"

#include <optional>

constexpr int ROUTER_BUSES = 15, ROUTER_SOURCES = 96;
constexpr u8 FIRST_ROUTER_BUS = 0x91;  // instance code of the first bus

struct TExtAuxBusApplication {
    static constexpr State state = State::application;
    u8 names[ROUTER_SOURCES][5];  // each ends with a zero
};

// --- the router --------------------------------------------------------------------------------------------------

struct TExtAuxBusEnvironment {
    static constexpr State state = State::environment;
    u8 type[32];
    u8 port, output[ROUTER_BUSES], level[ROUTER_BUSES], outputNum, levelNum, reserved1[3];
    Stored<u32> options;
    u8 optionsVersion, reserved2[3];
};
static_assert(sizeof(TExtAuxBusEnvironment) == 76 && offsetof(TExtAuxBusEnvironment, options) == 68);

class CExtAuxBus : public CVideoObject, public DevicePort {
public:
    static constexpr TCmdDestObj ADDRESS{CD_ROUTER, 1};
    // clang-format off
    enum Kw : u8 {
        Port = 1, Type = 2, Output = 3, AuxName = 4, Level = 5, OutputCount = 6, LevelCount = 7, AuxAudio = 8,
        AudioEnable = 9, AuxNameBlock = 11, XBarConfigChanged = 12, OptionList = 13, SetOption = 14,
    };
    // clang-format on
    CExtAuxBus();

    // The router's own name for a source of a bus, both from 0 on; nothing: the operator's counts.
    std::optional<std::string_view> nameOf(int bus, int source) const;
    void forgetNameOf(int source);  // which all buses have: the operator has renamed it
    Limits limits(const Keyword& row, int number) const override;
    bool OnShowState() override;

private:
    struct TCounts {
        static constexpr State state = State::own;
        u8 outputs, levels;           // the highest numbers that the router takes
        u8 isAudioOn, audioBuses[2];  // these carry sound; 0: none
    };

    static const KeywordTable& keywords();
    void setWithin(CVideoObjectMsg& msg, const Keyword& row);
    void setCount(CVideoObjectMsg& msg, const Keyword& row);
    void takeNames(CVideoObjectMsg& msg, const Keyword&);
    void takeAudioNames(CVideoObjectMsg& msg, const Keyword&);
    void enableAudio(CVideoObjectMsg& msg, const Keyword&);
    void takeNameBlock(CVideoObjectMsg& msg, const Keyword&);

    TCounts counts{.outputs = 255, .levels = 0, .isAudioOn = 0, .audioBuses = {}};
    std::vector<TExtAuxBusApplication> names;  // of all buses, or of none
    TExtAuxBusApplication audioNames{}, commonNames{};
};

// --- the names of its sources ------------------------------------------------------------------------------------

class CExtAuxBusName : public CVideoObject {
public:
    enum Kw : u8 { Name = 1 };
    static constexpr TCmdDestObj ADDRESS{CD_AUX_BUS, 0x90};
    CExtAuxBusName() : CVideoObject(keywords()) {}

    // As it stands on the keys and displays of a bus. Both count from 0.
    std::string_view GetInputName(int bus, int source) const;

    std::span<const TextLine> applicationLines(std::string_view file) const override;
    bool OnShowState() override { return true; }

private:
    static const KeywordTable& keywords();
    void setName(CVideoObjectMsg& msg, const Keyword&);
    void answerNames(CVideoObjectMsg& msg, const Keyword&);
    void checkNames(CVideoObjectMsg& msg, const Keyword&);
};

// --- its buses ---------------------------------------------------------------------------------------------------

struct TExtAuxBusComState {
    static constexpr State state = State::operational;
    u8 source, reserved[7];  // counted from 1; 0: none
};

class CExtAuxBusCom : public CVideoObject {
public:
    enum Kw : u8 { SetRouter = 1 };
    CExtAuxBusCom() : CVideoObject(keywords()) {}

    bool CheckStateDataConsistence(bool andInit) override;
    bool OnShowState() override;

private:
    static const KeywordTable& keywords();
    void checkSource(CVideoObjectMsg& msg, const Keyword&);
};

// --- a second router ---------------------------------------------------------------------------------------------

struct TXBarEnvironment {
    static constexpr State state = State::environment;
    u8 type[32];
    u8 port, reserved1[3];
    Stored<u32> options;
    u8 optionsVersion, reserved2[3];
};
static_assert(sizeof(TXBarEnvironment) == 44);

// It has no buses here: the switcher's inputs know its outputs.
class CXBar : public CVideoObject, public DevicePort {
public:
    static constexpr TCmdDestObj ADDRESS{CD_XBAR, 1};
    enum Kw : u8 { Port = 1, Type = 2, OptionList = 3, SetOption = 4 };
    CXBar() : CVideoObject(keywords()) {}

    bool OnShowState() override;

private:
    static const KeywordTable& keywords();
    void setPort(CVideoObjectMsg& msg, const Keyword& row);
};
