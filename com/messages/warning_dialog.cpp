#include "com/messages/warning_dialog.h"

#include "com/core/tasks.h"
#include "com/network/addresses.h"

#include <algorithm>

static constexpr TCmdDestObj TARGET = CWarningTarget::ADDRESS;

// --- asking ------------------------------------------------------------------------------------------------------

void CWarningDialog::New(u8 type, std::string_view title, std::string_view line1, std::string_view line2, u32 address)
{
    hasCancel = false;
    sender.New(AC_SET_ABSOLUTE, TARGET, CWarningTarget::WarningDialog);
    sender.Append(type);
    for (const std::string_view text : {title, line1, line2})
        sender.Append(text);
    sender.Append(u32(address != 0 ? address : CIPAddress::GetInstance()->MyAddress()));
    count = sender.AppendR(u8{0});
}

bool CWarningDialog::AddChoice(std::string_view label, std::string_view text, std::span<const u8> command,
                               Cancel cancel)
{
    constexpr u8 MOST_CHOICES = 5;
    if (!count || *count == MOST_CHOICES)
        return false;
    sender.Append(label);
    sender.Append(text);
    sender.Append(command);
    ++*count;
    hasCancel |= cancel == WITH_CANCEL;
    return true;
}

void CWarningDialog::complete()
{
    static constexpr u8 DO_NOTHING[] = {3, 0, 0, 0};
    if (hasCancel)
        AddChoice("Cancel", "", DO_NOTHING);
}

void CWarningDialog::Execute(u32 panel)
{
    complete();
    const ModelLock model;
    if (panel == 0)
        sender.DoSend(TO_REQUESTER);
    else if (panel == CIPAddress::GetInstance()->MyAddress())
        sender.DoSend(TO_SELF);
    else
        sender.DoSendTo(ADDR_GIVEN, panel);
}

void CWarningDialog::ExecuteWithDevice(SendOptions to)
{
    complete();
    const ModelLock model;
    sender.DoSend(to);
}

bool CWarningDialog::IsDialogOn() { return CWarningTarget::GetInstance()->IsDialogOn(); }

// --- the panel that is asked -------------------------------------------------------------------------------------

static CWarningTarget* instance = nullptr;

CWarningTarget* CWarningTarget::GetInstance()
{
    if (instance == nullptr)
        instance = new CWarningTarget;
    return instance;
}

const KeywordTable& CWarningTarget::keywords()
{
    static constexpr Keyword rows[] = {
        {WarningDialogOn, AT(TSwitch, isDialogOn), onOff, 0, {.manner = answered}},
        {WarningDialog, {.manner = unmarked, .actuate = call<&CWarningTarget::keepDialog>}},
    };
    static constexpr KeywordTable table(records<TSwitch>(), rows, Reserved, usual, allOperational,
                                        {Refusal::inLog, "Keyword not supported", "CD=0x%x CO=0x%x KW=0x%x\n"});
    return table;
}

CWarningTarget::CWarningTarget() : CMessageTarget(keywords())
{
    bind(State::own, {reinterpret_cast<u8*>(&dialogSwitch), sizeof dialogSwitch});
}

CWarningTarget::~CWarningTarget()
{
    if (instance == this)
        instance = nullptr;
}

// Menus switch it by an event. Other devices may switch it, but get no answer.
void CWarningTarget::ParseMessage(CVideoObjectMsg& msg)
{
    if (msg.kw == WarningDialogOn && msg.argumentClass == AC_EVENT)
        msg.argumentClass = AC_SET_ABSOLUTE;
    if (msg.kw == WarningDialogOn && msg.bfd.fromSocket)
        msg.bfd.feedback = false;
    CMessageTarget::ParseMessage(msg);
}

void CWarningTarget::keepDialog(CVideoObjectMsg& msg, const Keyword&)
{
    lastDialog = {};
    std::copy_n(msg.whole.begin(), std::min(msg.whole.size(), lastDialog.size()), lastDialog.begin());
}
