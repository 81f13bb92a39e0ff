/*
 * Lets the operator put together an order for the machines on the P-Bus: a trigger or register
 * number and a bit for each machine that hears it. The dialog's table works on its own copy of the
 * order, with the number in its first row and one machine in each row below. Modify changes the
 * chosen row, and the caller reads the result from order() while the dialog exists.
 */
#include "menu/pages/memory/pbus_dialog.h"

#include "com/devices/pbus.h"
#include "menu/controls/behaviours.h"
#include "menu/runtime/changes.h"
#include "menu/widgets/table.h"
#include "platform/toolkit/application.h"

namespace {

CYMParameter nameOf(int machine)
{
    return CYMParameter({.type = MOT_PBUS, .kw = CExtPBus::Machine, .index = static_cast<u16>(machine)});
}

// The trigger is one for all machines: who chooses it for one of them changes it for the others.
void chooseTrigger(PBusOrder& order, int machine)
{
    // Negative, because the values from 0 up are trigger numbers.
    enum { NOTHING = -1, THE_SAME = -2 };
    if (!nameOf(machine).GetObject())
        return;
    Choices commands;
    commands.Add("no command", "", NOTHING);
    commands.Add("default command", "", THE_SAME);
    for (u16 trigger = 0; trigger < TExtPBusEnvironment::TRIGGERS; ++trigger)
        commands.Add(PBusOrder{.number = trigger}.commandOf(machine), "", trigger);
    const u32 bit = 1u << machine;
    const auto chosen = pick("Select trigger", commands, order.isMeant(machine) ? order.number : int{NOTHING});
    if (!chosen)
        return;
    // The default command takes the machine in and leaves the number alone. With machines 0b001
    // and number 4, trigger 7 for machine 2 gives machines 0b101 and number 7, so machine 0 gets
    // trigger 7 too.
    order.machines = *chosen == NOTHING ? order.machines & ~bit : order.machines | bit;
    if (*chosen >= 0)
        order.number = static_cast<u16>(*chosen);
}

}  // namespace

std::string PBusOrder::commandOf(int machine) const
{
    // The cast also gives null if there is no object, so a machine without a P-Bus is answered
    // with question marks.
    const auto* const bus = dynamic_cast<const CExtPBus*>(nameOf(machine).GetObject());
    return bus ? bus->triggerName(machine, number) : "???";
}

void PBusOrder::Change(int machine)
{
    if (kind == TRIGGERS)
        chooseTrigger(*this, machine);
    else
        machines ^= 1u << machine;
}

const char* PBusOrder::askedNumber() const
{
    return kind == TRIGGERS ? "Enter trigger number" : "Enter register number";
}
NumberRange PBusOrder::numbers() const
{
    constexpr int LAST_REGISTER = 4094, LAST_TRIGGER = TExtPBusEnvironment::TRIGGERS - 1;
    return {.high = static_cast<double>(kind == TRIGGERS ? LAST_TRIGGER : LAST_REGISTER), .areNames = true};
}

// --- dialog ----------------------------------------------------------------------------------------------------------

namespace {

constexpr CYMTableColumnDef s_machineColDef[]{{CYMTableColumnDef::TEXT_LEFT, 30},
                                              {CYMTableColumnDef::TEXT_LEFT, 150},
                                              {CYMTableColumnDef::TEXT_LEFT, 355},
                                              {0, -1}};
constexpr int LINES = 1 + TExtPBusEnvironment::MACHINES;  // the first one has the number

}  // namespace

class CYMPBusSelectDlg::MachineTable : public CYMTable, public CYMNumpadClient, CYMSubscriber {
public:
    explicit MachineTable(const PBusOrder& newOrder)
        : CYMTable(10, 58, 600, 306, LINES, s_machineColDef, SM_SINGLE, 0, true), order(newOrder)
    {
        // Names and commands come from parameters that others may change, so any change fills the
        // rows anew.
        CYMMsgDispatcher::GetInstance()->subscribe(this, CYMMsgDispatcher::ANY_CHANGE);
    }

    int ReadRecordData(ZafTableRecord& record, ZafWindowObject*) override
    {
        // Row 0 becomes -1, the head; row 1 is machine 0.
        const int number = static_cast<int>(record.Offset()) - 1;
        const bool isHead = number < 0, isTrigger = order.kind == PBusOrder::TRIGGERS;
        record(0)->SetText(isHead ? "" : std::to_string(number).c_str());
        record(1)->SetText(isHead ? isTrigger ? "Trigger No." : "Register No." : nameOf(number).GetTextValue().c_str());
        record(2)->SetText(isHead                   ? std::to_string(order.number).c_str()
                           : !order.isMeant(number) ? ""
                           : isTrigger              ? order.commandOf(number).c_str()
                                                    : "recall");
        return 0;
    }
    void Modify(int) override
    {
        // Row 3 changes machine 2. The first row, or no positive selection, asks for the number
        // instead.
        if (GetSelection() > 0) {
            order.Change(GetSelection() - 1);
            return Repopulate(-1);
        }
        // The pad outlives this call: it goes to the window manager and later reports to
        // SetNumValue().
        auto* const pad = new CYMNumpad;
        pad->Init(order.number, order.askedNumber(), this, 0);
        pad->SetRange(order.numbers());
        windowManager->Add(pad);
    }

    PBusOrder order;

private:
    void SetNumValue(double typed) override
    {
        order.number = static_cast<u16>(typed);
        Repopulate(-1);
    }
    void receiveAd(EPublisherType, unsigned) override { Repopulate(-1); }
};

CYMPBusSelectDlg::CYMPBusSelectDlg(const PBusOrder& order)
    : CYMDialogBase(10, 10, 620, 460,
                    order.kind == PBusOrder::TRIGGERS ? "Select triggers/machines" : "Select register/machines"),
      table(new MachineTable(order))
{
    Add(table);
    Add(new CYMTableModifyButton(10, 380 + m_extraHeight, new ZafStringData("Modify"), table, 1, CYMButton::SIZE_90,
                                 FONT_18));
    AddOkAndCancel();
}

// Refers into the table, so copy it before the dialog goes away.
const PBusOrder& CYMPBusSelectDlg::order() const { return table->order; }
