// The transport keys of the panel. They work one machine at a time: a tape machine, a DVE, a memory, a channel of the
// recorder or the effects of an M/E. Machines that are ganged do the same together, whoever asks one of them: this
// section, the keypad or the positioner.

#pragma once

#include "com/devices/transport.h"
#include "panel/areas/section.h"

class CMachineControlGroup final : public CControlAreaGroup {
public:
    // clang-format off
    enum Machine : int {
        FIRST_TAPE, LAST_TAPE = 3, MASTER_MEMORY = 8, LAST_MEMORY = 13, SIDE_PANEL_KEYS, FIRST_CHANNEL = 19,
        LAST_CHANNEL = 24, MACHINES = 29
    };
    // clang-format on
    // clang-format off
    enum Key : int {
        MEMORY_KEY = 4, RECORD_KEY = 5, FIRST_DVE_KEY = 6, REWIND_KEY = 8, REVERSE_KEY = 9, STOP_KEY = 10,
        PLAY_KEY = 11, FORWARD_KEY = 12, IN_KEY = 13, GOTO_KEY = 14, OUT_KEY = 15, SHUTTLE_KEY = 16, VARIABLE_KEY = 17,
        JOG_KEY = 18,
    };
    // clang-format on

    CMachineControlGroup() : CControlAreaGroup(electronics::MACHINES, MACHINES) {}

    int GetDelegation(int = 0) const override;
    TDelegation GetCdCoFromDelegation(int delegation, u8 me) const override;
    int GetDelegationFromCdCo(const TDelegation& object) const override;
    bool SetDelegation(const TDelegation& to) override;
    bool choose(int machine);
    Rows keys() const override;
    Rows displays() const override;
    Rows faders() const override;
    const char* GetName() const override { return "MACHINECTRL_GRP"; }
    bool OnShowState() override;
};

const CVqVtrDev* transportOf(TCmdDestObj machine);                     // null: it has none
const CVqVtrDev* transportFor(const char* step, TCmdDestObj machine);  // the same, and the console is told of it

// To the machine, and to all that are ganged with it.
void sendToGang(TCmdDestObj machine, const Command& command, int value = 1);
inline void moveTape(TCmdDestObj machine, TapeMotion how) { sendToGang(machine, set(CVqVtrDev::TapeMotion, how)); }

// The number by which the panel remembers a machine and its gang; -1: it has none.
int machineNumber(TCmdDestObj machine);
