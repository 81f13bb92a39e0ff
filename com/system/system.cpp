#include "com/system/system.h"

#include "com/core/event_manager.h"
#include "com/core/phases.h"
#include "com/core/text.h"
#include "com/logs/error_log.h"
#include "com/messages/command.h"
#include "com/network/addresses.h"
#include "com/network/announcement.h"
#include "com/network/device_table.h"
#include "com/settings/environment_file.h"
#include "com/settings/settings.h"
#include "com/system/users.h"
#include "platform/io/io.h"
#include "platform/kernel/shell.h"

static CSystem* instance = nullptr;

CSystem* CSystem::GetInstance()
{
    if (instance == nullptr)
        instance = new CSystem;
    return instance;
}

CSystem::CSystem() : CVideoObject(keywords()), userList(std::make_unique<UserList>()) {}
CSystem::~CSystem() { instance = nullptr; }

// --- rows --------------------------------------------------------------------------------------------------------

const KeywordTable& CSystem::keywords()
{
    using E = TSystemEnvironment;
    // What an operator has set is kept as it is, whatever software starts.
    static constexpr Step asItIs = [](CMessageTarget&, CVideoObjectMsg&, const Keyword&) {};
    static constexpr Special announcement{.actuate = call<&CSystem::takeAnnouncement>, .letter = 'O'},
        application{.actuate = call<&CSystem::copyApplication>, .letter = 'O'},
        user{.actuate = call<&CSystem::handleUsers>, .letter = 'O'};
    // clang-format off
    static constexpr Keyword rows[] = {
        {0,                     noEffect('O')},
        {ITry,                  announcement},
        {IAm,                   announcement},
        {IAmReady,              announcement},
        {ConnectMF,             noEffect('O')},
        {ConnectMFAck,          {.actuate = call<&CSystem::attachToMainframe>, .letter = 'O'}},
        {AttachCP,              {.actuate = call<&CSystem::attachSidePanel>, .letter = 'O'}},
        {AttachCPAck,           noEffect('O')},
        {DialMF,                {.actuate = call<&CSystem::dialMainframe>, .letter = 'O'}},
        {DialMFAck,             noEffect('O')},
        {StorePanelApplication, application},
        {LoadPanelApplication,  application},
        {Reinit,                {.actuate = call<&CSystem::restart>, .letter = 'O'}},
        {TryLater,              noEffect('O')},
        {14,                    noEffect('O')},
        {ByeBye,                {.actuate = call<&CSystem::dismissSidePanel>, .letter = 'O'}},
        {LoginUser,             user},
        {LoginGranted,          noEffect('O')},
        {ListUser,              noEffect('O')},
        {InstallUser,           user},
        {InstallUserAck,        noEffect('O')},
        {ChangePassword,        user},
        {ChangePrivilege,       user},
        {DeinstallUser,         user},
        {SetDeviceName,         TEXT(E, DeviceName),    text(), "", {.check = asItIs, .then = call<&CSystem::announceName>, .letter = 'O'}},
        {SetAmericanizedKey,    AT(E, americanizedKey),  onOff, 0,  {.check = asItIs}},
        {SetAmericanizedTMem,   AT(E, americanizedTMem), onOff, 0,  {.check = asItIs}},
        {Reset,                 {.actuate = call<&CSystem::resetBoard>, .letter = 'O'}},
        {PanelToNormalOperation, noEffect('O')},
        {EmergencyOperating,    noEffect('O')},
        {HWOptions,             {.actuate = call<&CSystem::takeOptions>, .letter = 'O'}},
        {SWOptions,             noEffect('O')},
        {VQPing,                {.actuate = call<&CSystem::answerPing>, .letter = 'O'}},
        {PeriodicMessagesCtrl,  {.actuate = call<&CSystem::switchPeriodicMessages>, .letter = 'O'}},
        {BoardSerialNumber,     {.actuate = call<&CSystem::takeSerialNumbers>, .letter = 'O'}},
    };
    // clang-format on
    static constexpr KeywordTable table(records<E>(), rows, ExternHWAccessEnable, unmarked, byRecord,
                                        {Refusal::nowhere});  // of a device that knows more
    return table;
}

bool CSystem::Init(TCmdDestObj newAddress)
{
    io::remove("/ramdisk/version.txt");  // other devices fetch it from there
    copy("/flash/version.txt", "/ramdisk/version.txt");
    return CVideoObject::Init(newAddress);
}

// --- settings of the installation ----------------------------------------------------------------------------------

std::string_view CSystem::GetDeviceName() const { return textIn(record<TSystemEnvironment>().DeviceName); }

std::span<const Setting> CSystem::settings() const
{
    static constexpr Setting all[] = {{"DeviceName", TEXT(TSystemEnvironment, DeviceName), words()}};
    return all;
}

// The name is this panel's own, and so it is in its file; the rest comes from the mainframe.
void CSystem::InitEnvironmentSettings()
{
    for (const Setting& setting : settings())
        readSetting(*this, setting, GetEnvironmentProfile(GetName(), setting.key));
}

int CSystem::SaveEnvironmentSettings(std::FILE* file)
{
    std::string section = std::string("[") + GetName() + "]\r\n";
    for (const Setting& setting : settings())
        section += lineOf(*this, setting);
    return std::fputs(section.c_str(), file) < 0 ? -1 : 1;
}

int CSystem::RecallEnvironment(std::span<const u8> stored, unsigned)
{
    auto& live = record<TSystemEnvironment>();
    Reader reader(stored);
    reader.takeBytes(sizeof live.DeviceName);
    reader.take(live.americanizedKey);
    reader.take(live.americanizedTMem);
    return static_cast<int>(stored.size());
}

void CSystem::announceName(CVideoObjectMsg&, const Keyword&)
{
    CEventManager::GetInstance()->TriggerEvent(EV_SAVE_ENVIRONMENT);
    CITry::GetInstance()->SendIAmReady();
}

// --- what the mainframe tells of its hardware ----------------------------------------------------------------------

void CSystem::GetSysOptions()
{
    constexpr u32 TICKS_TO_ANSWER = 400;
    areOptionsTold = false;
    announcedType = deviceAtMainframe();
    CCommandSender().SendTo(ADDR_MAINFRAME, 0, AC_READ, ADDRESS, HWOptions);
    CTickScheduler::GetInstance()->StopBlink(&nextQuestion);  // of the attachment before
    CTickScheduler::GetInstance()->ScheduleAfter(TICKS_TO_ANSWER, &nextQuestion, {this, &CSystem::askAgain});
}

// Without an answer the panel would take its mainframe for another kind, whose values have other limits and meanings.
void CSystem::askAgain(Arg, Arg, Arg)
{
    if (!areOptionsTold && operationPhase == OP_NORMAL)
        GetSysOptions();
}

// What others do while the panel attaches itself is handled before the answer comes.
EDeviceType CSystem::mainframeType() const
{
    return areOptionsTold ? GenericType(GetSOVecIdx(MF_TYPE)) : announcedType;
}

void CSystem::takeOptions(CVideoObjectMsg& msg, const Keyword&)
{
    const bool isOfMainframe = msg.sender == CIPAddress::GetInstance()->MyMFAddress();  // it may tell them unasked
    if (msg.argumentClass != AC_ANSWER && (msg.argumentClass == AC_READ || !isOfMainframe))
        return msg.refuse();
    areOptionsTold = true;
    std::ranges::copy(msg.data.first(std::min(msg.data.size(), sysOptions.size())), sysOptions.begin());
    CEventManager::GetInstance()->TriggerEvent(EV_SYSTEM_OPTIONS);
}

void CSystem::takeSerialNumbers(CVideoObjectMsg& msg, const Keyword&)
{
    Reader data(msg.data);
    for (Stored<u16>& number : boardSerialNumbers)
        data.take(number);
}

// --- users -------------------------------------------------------------------------------------------------------

void CSystem::handleUsers(CVideoObjectMsg& msg, const Keyword&) { userList->handle(msg); }

// --- for the shell -----------------------------------------------------------------------------------------------

bool CSystem::OnShowState()
{
    static constexpr const char *BOARDS[] = {"Controller", "Backplane ", "OutputProc"},
                                *RULE =
                                    "------------------------------------------------------------------------------\n";
    io::printf("%sSystem\n----this = %p----------------------------------------------------------\nBoard IDs :\n", RULE,
               static_cast<void*>(this));
    for (std::size_t i = 0; i < boardSerialNumbers.size(); ++i)
        io::printf("  %s : %d (0x%-4.4x)\n", BOARDS[i], boardSerialNumbers[i] + 0, boardSerialNumbers[i] + 0);
    io::printf("System options :\n");
    for (const SystemOption& option : sysOptionList())
        io::printf("\n%d:%s:%X  ", option.entry, option.name, sysOptions[option.entry]);
    const std::string name(GetDeviceName());
    io::printf("\n%sSystemEnvironmentParameters:\nDeviceName=%s\namericanizedKey=%02x, americanizedTMem=%02x\n%s", RULE,
               name.c_str(), record<TSystemEnvironment>().americanizedKey,
               record<TSystemEnvironment>().americanizedTMem, RULE);
    return true;
}

// Called by name when the board is cleared to its factory state. The panel's own files go with the others.
extern "C" void OnFactoryClear() {}
SHELL_COMMAND(OnFactoryClear);
