// Lets the operator choose what machines on the P-Bus do: one trigger, or one register, and the machines that hear it.
#pragma once

#include "menu/widgets/dialog.h"
#include "menu/widgets/numpad.h"
#include "platform/kernel/numbers.h"

#include <string>

struct PBusOrder {
    enum Kind : u8 { RECALLS = 1, TRIGGERS = 3 };  // as a step of a sequence tells it

    Kind kind = TRIGGERS;
    u16 number = 0;    // of the trigger or register
    u32 machines = 0;  // a bit for each

    bool isMeant(int machine) const { return machines >> machine & 1; }
    std::string commandOf(int machine) const;  // what it does at the trigger
    // Asks the operator about a trigger. A register is for the machine, or isn't any more.
    void Change(int machine);
    const char* askedNumber() const;  // "Enter trigger number"
    NumberRange numbers() const;
};

class CYMPBusSelectDlg : public CYMDialogBase {
public:
    explicit CYMPBusSelectDlg(const PBusOrder& order);

    const PBusOrder& order() const;

private:
    class MachineTable;
    MachineTable* table;
};
