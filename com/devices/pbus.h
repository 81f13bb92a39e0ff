// The P-Bus: a line on which 24 machines hear 16 triggers. What a machine does at a trigger is one of 32 usual commands
// or one that the operator has named.

#pragma once

#include "com/devices/device_port.h"
#include "com/messages/video_object.h"

struct TExtPBus {
    static constexpr State state = State::operational;
    Stored<u32> enable;
    u8 reserved[4];
};
struct TExtPBusEnvironment {
    static constexpr State state = State::environment;
    static constexpr int MACHINES = 24, TRIGGERS = 16;
    u8 type[48];
    Stored<u32> enabledMachines;  // a bit for each
    u8 machines[MACHINES][9];
    u8 references[MACHINES][TRIGGERS];  // below 16 a name of the operator's, from FIRST_USUAL on a usual command
    u8 triggerNames[144];               // the operator's, with commas between them
    u8 port, stopbit, parity, trep;
    Stored<u32> baudrate;
    u8 reserved[3];
};
static_assert(sizeof(TExtPBusEnvironment) == 807 && offsetof(TExtPBusEnvironment, references) == 268 &&
              offsetof(TExtPBusEnvironment, port) == 796);

class CExtPBus : public CVideoObject, public DevicePort {
public:
    static constexpr TCmdDestObj ADDRESS{CD_PBUS, 1};
    // clang-format off
    enum Kw : u8 {
        Port = 1, Type = 2, Machine = 3, Trigger = 4, Activate = 5, CmdTrigger = 6, CmdRegister = 7, CmdLearn = 8,
        Enable = 9, TriggerName = 10, MachineNameList = 11, TriggerNameList = 12, TriggerDefaultNameList = 13,
        MachineTriggerReference = 14, RegisterCount = 15,
    };
    // clang-format on
    static constexpr u8 FIRST_USUAL = 0x80, USUAL = 32;
    CExtPBus() : CVideoObject(keywords()) {}

    static std::string_view GetDefaultTriggerName(int number);  // of a usual command
    std::string triggerName(int machine, int trigger) const;    // what the machine does then
    void InitEnvironmentSettings() override;
    bool OnShowState() override;

private:
    static const KeywordTable& keywords();
    void setMachine(CVideoObjectMsg& msg, const Keyword& row);
    void setReference(CVideoObjectMsg& msg, const Keyword&);
    void checkReferences(CVideoObjectMsg& msg, const Keyword&);
    void setTriggerName(CVideoObjectMsg& msg, const Keyword&);
    void answerReferences(CVideoObjectMsg& msg, const Keyword&);
    void answerTriggerNames(CVideoObjectMsg& msg, const Keyword&);
    std::array<std::string, TExtPBusEnvironment::TRIGGERS> names() const;
};
