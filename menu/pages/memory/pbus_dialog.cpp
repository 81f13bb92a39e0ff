#include "menu/pages/memory/pbus_dialog.h"

#include "com/devices/pbus.h"
#include "menu/controls/behaviours.h"
#include "menu/runtime/changes.h"
#include "menu/widgets/numpad.h"
#include "menu/widgets/radio.h"
#include "menu/widgets/table.h"
#include "platform/toolkit/application.h"

namespace {

CYMParameter machine(int number)
{
    return CYMParameter({MOT_PBUS, CExtPBus::Machine, Parm::theLast, static_cast<u16>(number)});
}

// What the machine does at a trigger.
std::string commandOf(int number, int trigger)
{
    const auto* const bus = dynamic_cast<const CExtPBus*>(machine(number).GetObject());
    return bus ? bus->triggerName(number, trigger) : "???";
}

void toggle(PBusOrder& order, int number) { order.machines ^= 1u << number; }

// The trigger is one for all machines: who chooses it for one of them changes it for the others.
void chooseTrigger(PBusOrder& order, int number)
{
    enum { NOTHING = -1, THE_SAME = -2 };
    if (!machine(number).GetObject())
        return;
    Choices commands;
    commands.Add("no command", "", NOTHING);
    commands.Add("default command", "", THE_SAME);
    for (int trigger = 0; trigger < TExtPBusEnvironment::TRIGGERS; ++trigger)
        commands.Add(commandOf(number, trigger), "", trigger);
    const u32 bit = 1u << number;
    const auto chosen = pick("Select trigger", commands, order.machines & bit ? order.number : int{NOTHING});
    if (!chosen)
        return;
    order.machines = *chosen == NOTHING ? order.machines & ~bit : order.machines | bit;
    if (*chosen >= 0)
        order.number = static_cast<u16>(*chosen);
}

struct Row {
    PBusOrder::Kind kind;
    const char *title, *number, *enterNumber;
    int last;
    std::string (*textOf)(int machine, int number);
    void (*modify)(PBusOrder& order, int machine);
};
constexpr Row KINDS[]{
    {PBusOrder::TRIGGERS, "Select triggers/machines", "Trigger No.", "Enter trigger number",
     TExtPBusEnvironment::TRIGGERS - 1, commandOf, chooseTrigger},
    {PBusOrder::RECALLS, "Select register/machines", "Register No.", "Enter register number", 4094,
     [](int, int) { return std::string("recall"); }, toggle},
};
const Row& rowOf(PBusOrder::Kind kind) { return KINDS[kind == PBusOrder::RECALLS]; }

constexpr CYMTableColumnDef s_machineColDef[]{
    {CYMTableColumnDef::TEXT_LEFT, 30}, {CYMTableColumnDef::TEXT_LEFT, 150}, {CYMTableColumnDef::TEXT_LEFT, 355}, {0, -1}};
constexpr int LINES = 1 + TExtPBusEnvironment::MACHINES;  // the first one has the number

}  // namespace

class CYMPBusSelectDlg::MachineTable : public CYMTable, public CYMNumpadClient, CYMSubscriber {
public:
    explicit MachineTable(const PBusOrder& newOrder)
        : CYMTable(10, 58, 600, 306, LINES, s_machineColDef, SM_SINGLE, 0, nullptr, true), order(newOrder)
    {
        CYMMsgDispatcher::GetInstance()->subscribe(this, CYMMsgDispatcher::ANY_CHANGE);
    }
    ~MachineTable() override { CYMMsgDispatcher::GetInstance()->unsubscribe(this, CYMMsgDispatcher::ANY_CHANGE); }

    int ReadRecordData(ZafTableRecord& record, ZafWindowObject*) override
    {
        const int number = static_cast<int>(record.Offset()) - 1;
        const bool isHead = number < 0, isMeant = !isHead && order.machines >> number & 1;
        record(0)->SetText(isHead ? "" : std::to_string(number).c_str());
        record(1)->SetText(isHead ? row.number : machine(number).GetTextValue().c_str());
        record(2)->SetText(isHead    ? std::to_string(order.number).c_str()
                           : isMeant ? row.textOf(number, order.number).c_str()
                                     : "");
        return 0;
    }
    void Modify(int) override
    {
        if (GetSelection() > 0) {
            row.modify(order, GetSelection() - 1);
            return Repopulate(-1);
        }
        auto* const pad = new CYMNumpad;
        pad->Init(order.number, row.enterNumber, this, 0);
        pad->ShowRange(("0 to " + std::to_string(row.last)).c_str());
        windowManager->Add(pad);
    }

    PBusOrder order;

private:
    void SetNumValue(double typed) override
    {
        if (typed <= -1 || typed >= row.last + 1)
            return;
        order.number = static_cast<u16>(std::max(typed, 0.0));
        Repopulate(-1);
    }
    void receiveAd(EPublisherType, unsigned) override { Repopulate(-1); }

    const Row& row = rowOf(order.kind);
};

CYMPBusSelectDlg::CYMPBusSelectDlg(const PBusOrder& order)
    : CYMDialogBase(10, 10, 620, 460, rowOf(order.kind).title), table(new MachineTable(order))
{
    const int y = 380 + m_extraHeight;
    Add(table);
    Add(new CYMTableModifyButton(10, y, new ZafStringData("Modify"), table, 1, CYMButton::SIZE_90, FONT_18));
    for (const auto& [text, x, answer] : {std::tuple{"OK", 410, S_DLG_OK}, std::tuple{"Cancel", 510, S_DLG_CANCEL}})
        Add(new CYMRadioButton(x, y, new ZafStringData(text), -1, answer, nullptr, CYMButton::SIZE_90, FONT_18));
}

const PBusOrder& CYMPBusSelectDlg::order() const { return table->order; }
