#include "com/system/diagnosis.h"

#include "com/core/database.h"
#include "com/core/panel.h"
#include "com/core/text.h"
#include "com/messages/command.h"
#include "com/network/addresses.h"
#include "com/network/device_table.h"
#include "com/settings/settings.h"
#include "com/system/snmp.h"
#include "com/tally/gpo.h"
#include "platform/io/io.h"
#include "platform/kernel/shell.h"

static int s_RuntimeDiagnosisDebug = 0;
int s_LanTestDebug = 0;
SHELL_VARIABLE(s_RuntimeDiagnosisDebug);
SHELL_VARIABLE(s_LanTestDebug);

// --- rows --------------------------------------------------------------------------------------------------------

static void switchTransitionLog(CMessageTarget&, CVideoObjectMsg& msg, const Keyword&)
{
    enum : u32 { START = 1, STOP = 2 };
    const u32 command = Reader(msg.data).take<u32>();
    if (!msg.bfd.fromSocket || (command != START && command != STOP))
        return;
    thePanel->logTransitions(command == START);
    if (s_RuntimeDiagnosisDebug != 0)
        io::printf("\nKwRuntimeDebug %s_TransErrorLogging", command == START ? "START" : "STOP");
}

static void showLanTest(CMessageTarget&, CVideoObjectMsg& msg, const Keyword&)
{
    if (msg.bfd.fromSocket && s_LanTestDebug != 0)
        io::printf(".");
}

const KeywordTable& CDiagnoseBase::keywords()
{
    using D = TDiagnosis;
    static constexpr Special toSender{.manner = answered | unmarked,
                                      .answer = call<&CDiagnoseBase::answerSender>,
                                      .then = call<&CDiagnoseBase::askForAnswer>};
    static constexpr auto ofTargets = [](const Field& first) constexpr
    {
        return Special{.manner = answered | unmarked,
                       .actuate = call<&CDiagnoseBase::setTrapTarget>,
                       .answer = call<&CDiagnoseBase::answerTrapTargets>,
                       .at = first.each(std::size(D{}.targets), sizeof(TTrapTarget))};
    };
    // clang-format off
    static constexpr Keyword rows[] = {
        {Diagnostics,          {.manner = unmarked, .actuate = call<&CDiagnoseBase::takeErrors>, .letter = 'O'}},
        {ClearEvents,          noEffect('O')},
        {RedundantPowerSupply, AT(D, redundantPowerSupply), onOff, 0, toSender},
        {DiagnosisEnable,      AT(D, enable),               onOff, 1, toSender},
        {DiagnosisDisableMask, AT(D, disableMask),          range(0, 0xFFFFFFFF)},
        {RuntimeDebug,         {.manner = unmarked, .actuate = switchTransitionLog}},
        {TrapTargetIPAddress,  ofTargets(AT(D, targets[0].address))},
        {TrapTargetCommunity,  ofTargets(TEXT(D, targets[0].community))},
        {MessageCheck,         {.manner = unmarked, .actuate = call<&CDiagnoseBase::checkNumber>}},
        {LanTest,              {.manner = unmarked, .actuate = showLanTest}},
    };
    // clang-format on
    static constexpr KeywordTable table(records<D>(), rows, LanTest, usual, byRecord);
    return table;
}

std::span<const Setting> CDiagnoseBase::settings() const
{
    using D = TDiagnosis;
    static constexpr Choice yes[] = {{"Yes", 1}, {"No", 0}}, no[] = {{"No", 0}, {"Yes", 1}};
    static constexpr TextForm bits = hexadecimal(0, 0xFFFFFFFF);
    // clang-format off
    static constexpr Setting all[] = {
        {"DiagnosisEnable",      AT(D, enable),                 choice(yes)},
        {"DiagnosisDisableMask", AT(D, disableMask),            bits},
        {"RedundantPowerSupply", AT(D, redundantPowerSupply),   choice(no)},
        {"AssetTag",             TEXT(D, assetTag),             words()},
        {"TrapTargetIPAddress1", AT(D, targets[0].address),     bits},
        {"TrapTargetIPAddress2", AT(D, targets[1].address),     bits},
        {"TrapTargetIPAddress3", AT(D, targets[2].address),     bits},
        {"TrapTargetIPAddress4", AT(D, targets[3].address),     bits},
        {"TrapTargetCommunity1", TEXT(D, targets[0].community), words()},
        {"TrapTargetCommunity2", TEXT(D, targets[1].community), words()},
        {"TrapTargetCommunity3", TEXT(D, targets[2].community), words()},
        {"TrapTargetCommunity4", TEXT(D, targets[3].community), words()},
        {"Contact",              TEXT(D, contact),              words()},
        {"Location",             TEXT(D, location),             words()},
    };
    // clang-format on
    return all;
}

// --- errors ------------------------------------------------------------------------------------------------------

// The panel's last output closes as long as the panel itself has errors. Lamp and menu look at all of them.
void CDiagnoseBase::DriveDiagnosisIndicators()
{
    CGPO* const output = CDataBase::GetInstance()->GetEntry({CD_GPO, CGPO::LAST_OF_PANEL});
    if (output != nullptr)
        output->SetGPO(own.all != 0);
    markToShow(Diagnostics);
}

void CDiagnoseBase::SetPartnerErrors(Errors errors)
{
    partner = errors;
    DriveDiagnosisIndicators();
}

void CDiagnoseBase::takeErrors(CVideoObjectMsg& msg, const Keyword&)
{
    Reader data(msg.data);
    Stored<u16> all = 0, fatal = 0;
    if (!data.take(all) || !data.take(fatal))
        return;
    CDeviceTable::GetInstance()->SetDeviceErrorCount(msg.sender, {all, fatal});
    if (isOfPanel() || msg.sender != CIPAddress::GetInstance()->MyMFAddress())
        return;
    own = {all, fatal};
    CDiagnoseBase* const panel = CDataBase::GetInstance()->GetEntry(CDiagnoseBase::OF_PANEL);
    if (panel != nullptr)
        panel->SetPartnerErrors(own);
}

// --- settings that are answered at once ----------------------------------------------------------------------------

void CDiagnoseBase::askForAnswer(CVideoObjectMsg& msg, const Keyword&)
{
    msg.bfd.feedback = msg.argumentClass != AC_ANSWER;
}

// In the name of the panel's diagnosis, whichever object was asked.
void CDiagnoseBase::answerSender(CVideoObjectMsg& msg, const Keyword& row)
{
    if (msg.answers != nullptr)
        return answer(msg, bytes(row.field));
    CCommandSender().SendTo(ADDR_GIVEN, 0, AC_ANSWER, OF_PANEL, row.kw, bytes(row.field));
}

// --- who is notified ---------------------------------------------------------------------------------------------

void CDiagnoseBase::setTrapTarget(CVideoObjectMsg& msg, const Keyword& row)
{
    auto& targets = record<TDiagnosis>().targets;
    Reader data(msg.data);
    u8 index = 0;
    if (!data.take(index) || index >= std::size(targets) || data.rest().empty())
        return msg.refuse();
    TTrapTarget& target = targets[index];
    const bool isAddress = row.kw == TrapTargetIPAddress;
    isAddress ? void(data.take(target.address)) : void(storeText(target.community, data.takeText()));
    (isAddress ? changedAddresses : changedCommunities).Set(index);
    msg.bfd.feedback = msg.argumentClass != AC_ANSWER;
    CSnmpDevice* const agent = isOfPanel() ? CSnmpDevice::GetInstance() : nullptr;
    if (agent == nullptr || msg.argumentClass == AC_ANSWER)
        return;
    if (isAddress)
        agent->SetTrapTargetIPAddress(index, target.address);
    else
        agent->SetTrapTargetCommunity(index, textIn(target.community));
}

void CDiagnoseBase::sendTrapTarget(bool toSidePanel, u8 kw, int index) const
{
    const TTrapTarget& target = record<TDiagnosis>().targets[index];
    const SendOptions to = toSidePanel ? TO_SIDE_PANEL : TO_REQUESTER;
    if (kw == TrapTargetIPAddress)
        CCommandSender().Send(to, AC_ANSWER, address, kw, static_cast<u8>(index), target.address);
    else
        CCommandSender().Send(to, AC_ANSWER, address, kw, static_cast<u8>(index), textIn(target.community));
}

// Only what has changed since the last answer.
void CDiagnoseBase::answerTrapTargets(CVideoObjectMsg& msg, const Keyword& row)
{
    auto& changed = row.kw == TrapTargetIPAddress ? changedAddresses : changedCommunities;
    for (int position = 0, index = 0; (index = changed.TakePos(position)) >= 0;)
        if (msg.bfd.feedback)
            sendTrapTarget(msg.actuates(), row.kw, index);
}

// --- the network's manager -----------------------------------------------------------------------------------------

void CDiagnoseBase::InitEnvironmentSettings()
{
    CVideoObject::InitEnvironmentSettings();
    CSnmpDevice* const agent = isOfPanel() ? CSnmpDevice::GetInstance() : nullptr;
    if (agent == nullptr)
        return;
    const TDiagnosis& settings = record<TDiagnosis>();
    for (int i = 0; i < CSnmpDevice::TRAP_TARGETS; ++i) {
        agent->SetTrapTargetIPAddress(i, settings.targets[i].address);
        agent->SetTrapTargetCommunity(i, textIn(settings.targets[i].community));
    }
    agent->SetAssetTag(textIn(settings.assetTag));
    agent->SetContact(std::string(textIn(settings.contact)));
    agent->SetLocation(std::string(textIn(settings.location)));
}

template <std::size_t size>
void CDiagnoseBase::takeOver(u8 (&field)[size], std::string_view text)
{
    if (text.size() < size && storeText(field, text))
        AnnounceEnvSettings();
}

void CDiagnoseBase::CheckAndReadTrapTargets()
{
    const CSnmpDevice* const agent = CSnmpDevice::GetInstance();
    if (agent == nullptr || !has<TDiagnosis>())
        return;
    TDiagnosis& settings = record<TDiagnosis>();
    for (int i = 0; i < CSnmpDevice::TRAP_TARGETS; ++i) {
        TTrapTarget& target = settings.targets[i];
        if (!agent->TrapTargetChanged(i, target.address, textIn(target.community)))
            continue;
        const u32 former = std::exchange(target.address, agent->GetTrapTargetIPAddress(i));
        if (!storeText(target.community, agent->GetTrapTargetCommunity(i)) && former == target.address)
            continue;
        AnnounceEnvSettings();
        changedAddresses.Set(i);
        changedCommunities.Set(i);
        sendTrapTarget(true, TrapTargetIPAddress, i);
        sendTrapTarget(true, TrapTargetCommunity, i);
    }
    takeOver(settings.assetTag, agent->GetAssetTag());
    takeOver(settings.contact, agent->GetContact());
    takeOver(settings.location, agent->GetLocation());
}

// --- lost commands -----------------------------------------------------------------------------------------------

void CDiagnoseBase::checkNumber(CVideoObjectMsg& msg, const Keyword&)
{
    Reader data(msg.data);
    Stored<u16> stream = 0;
    Stored<u32> command = 0, number = 0;
    if (!msg.bfd.fromSocket || !data.take(stream) || !data.take(command) || !data.take(number))
        return;
    if (messageCheck == nullptr)
        messageCheck = std::make_unique<CMessageCheck>();
    messageCheck->Evaluate(stream | (msg.sender & 0xFFFF0000), command, number);  // the last two octets lie highest
}
