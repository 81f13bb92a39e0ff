#include "com/messages/video_object.h"

#include "com/core/database.h"
#include "com/core/event_manager.h"
#include "com/logs/error_log.h"
#include "com/settings/environment_file.h"
#include "com/settings/parser.h"
#include "com/state/state_area.h"
#include "platform/io/io.h"
#include "platform/kernel/shell.h"

#include <algorithm>

static int sCheckDbg = 0;  // how much is told of stored records that are repaired
int global_LogDetailedCheckResults = 1;
SHELL_VARIABLE(global_LogDetailedCheckResults);

int CheckRegDbg(int level) { return sCheckDbg = level; }
SHELL_COMMAND(CheckRegDbg);

static CVideoObjectMsg checkMessage(TCmdDestObj address, int kw, bool andInit)
{
    CVideoObjectMsg msg;
    msg.destination = address;
    msg.kw = static_cast<u8>(kw);
    msg.bfd.check = true;
    msg.bfd.andInit = andInit;
    return msg;
}

bool CVideoObject::SetName(const char* newName)
{
    std::snprintf(objectName.data(), objectName.size(), "%s", newName);
    return true;
}

// --- where the records lie ---------------------------------------------------------------------------------------

static Area areaOf(State state, bool isOfPanel)
{
    switch (state) {
    case State::application:
        return isOfPanel ? Area::panelApplication : Area::application;
    case State::environment:
        return isOfPanel ? Area::panelEnvironment : Area::environment;
    default:
        return isOfPanel ? Area::panelVideo : Area::video;
    }
}

bool CVideoObject::Init(TCmdDestObj newAddress)
{
    address = newAddress;
    bool result = true;
    for (const State state : {State::operational, State::application, State::environment}) {
        const Records::One& record = keywords.records.of[static_cast<u8>(state)];
        if (record.size == 0 || (record.inSettings != 0 && !isOfPanel()))
            continue;
        bind(state, stateArea(areaOf(state, isOfPanel())).Allocate(address, record.size));
        if (this->record(state).empty()) {
            CErrorBox::GetInstance()->WriteToLogFile("State allocation error for module CD=0x%x CO=0x%x %s\n",
                                                     address.cd, address.co, GetName());
            result = false;
        }
    }
    return result;
}

void CVideoObject::InitApplicationSettings()
{
    const Records::One& record = keywords.records.of[static_cast<u8>(State::application)];
    if (record.inSettings == 0 || isOfPanel())
        return;
    const CDataBase& database = *CDataBase::GetInstance();
    const auto application = static_cast<u8>(database.GetApplication(address));
    const CVideoObject* const owner = database.GetEntryVideoObject({CD_APPLICATION, application});
    if (!asserted(owner != nullptr, "pcApplication != NULL"))
        return;
    bindIn(owner->record(State::application));
}

void CVideoObject::bindIn(std::span<u8> settings)
{
    const Records::One& record = keywords.records.of[static_cast<u8>(State::application)];
    const std::size_t place = record.inSettings + std::size_t{record.size} * std::max(settingsIndex(), 0);
    if (record.inSettings != 0 && asserted(place + record.size <= settings.size(), "ptAppSet != NULL"))
        bind(State::application, settings.subspan(place, record.size));
}

// --- settings of the installation --------------------------------------------------------------------------------

std::span<const Setting> CVideoObject::settings() const { return {}; }

// A mirror starts with defaults, until the mainframe tells its settings: what an earlier start has left no longer
// holds.
void CVideoObject::InitEnvironmentSettings()
{
    if (!isOfPanel())
        std::ranges::fill(record(State::environment), u8{0});
    const auto checkAll = [this](bool andInit) {
        for (const Keyword& row : keywords.rows)
            if (row.field.size != 0 && row.field.state == State::environment) {
                CVideoObjectMsg msg = checkMessage(address, row.kw, andInit);
                ParseMessage(msg);
            }
    };
    checkAll(true);
    if (!isOfPanel() || settings().empty())
        return;
    for (const Setting& setting : settings())
        readSetting(*this, setting, GetEnvironmentProfile(GetName(), setting.key));
    checkAll(false);
}

int CVideoObject::SaveEnvironmentSettings(std::FILE* file)
{
    if (!isOfPanel() || settings().empty())
        return 0;
    std::string section = std::string("[") + GetName() + "]\r\n";
    for (const Setting& setting : settings())
        section += lineOf(*this, setting);
    return std::fputs(section.c_str(), file) < 0 ? -1 : 1;
}

std::span<const TextLine> CVideoObject::applicationLines(std::string_view) const { return {}; }

void CVideoObject::takeSettings(std::span<const u8> settings)
{
    const auto live = record(State::application);
    std::ranges::copy(settings.first(std::min(settings.size(), live.size())), live.begin());
    markToShow(0);
    SetFeedbacksForKeywordType(isOfPanel() ? 'a' : 'A');
}

void CVideoObject::AnnounceEnvSettings()
{
    if (isOfPanel())
        CEventManager::GetInstance()->TriggerEvent(EV_SAVE_ENVIRONMENT);
}

// --- checks ------------------------------------------------------------------------------------------------------

int CVideoObject::CheckStateData(char type)
{
    const int soundPercent = CheckStateDataRange(type);
    if (soundPercent < 0)
        return -1;
    bool isSound = true;
    if (soundPercent >= 1 && soundPercent <= 90) {  // at 0 each value is already its default
        CErrorBox::GetInstance()->WriteToLogFile("CVideoObject :: CheckStateData (%c) : Clearing Object %s\n", type,
                                                 GetName());
        SetStateDataToDefault(type);
        isSound = false;
    }
    return (type != 'O' || CheckStateDataConsistence(false)) && isSound;
}

static void reportWrongValue(const CVideoObjectMsg& msg, char type)
{
    const char* const what = msg.returnValue == CHK_NOK ? "CHK_NOK" : "CHK_INIT_NOK";
    const TCmdDestObj address = msg.destination;
    if (global_LogDetailedCheckResults == 1)
        io::printf("\n%s for CD=%02x, CO=%02x, KW=%02x, KT=%02x", what, address.cd, address.co, msg.kw, type);
    if (global_LogDetailedCheckResults == 2) {
        SYSTEM_ERROR("%s", "");
        CErrorBox::GetInstance()->WriteToLogFile("%s for CD=%02x, CO=%02x, KW=%02x, KT=%02x", what, address.cd,
                                                 address.co, msg.kw, type);
    }
}

int CVideoObject::CheckStateDataRange(char type)
{
    int good = 0, bad = 0;
    for (int kw = 1; kw <= GetLastKeyword(); ++kw) {
        if (KeywordType(kw) != type)
            continue;
        CVideoObjectMsg msg = checkMessage(address, kw, false);
        ParseMessage(msg);
        if (msg.returnValue == CHK_OK || msg.returnValue == CHK_INIT_OK) {
            ++good;
        } else if (msg.returnValue == CHK_NOK || msg.returnValue == CHK_INIT_NOK) {
            ++bad;
            reportWrongValue(msg, type);
        } else if (msg.returnValue != CHK_NONE && msg.returnValue != CHK_UNSUPPORTED) {
            io::printf("vidobj: unexpected returnValue from COCD=%04x\n  keyword      = 0x%x)\n  return value = %i)\n",
                       address.word(), kw, static_cast<int>(msg.returnValue));
        }
    }
    if (bad > 0)
        CErrorBox::GetInstance()->WriteToLogFile(
            "CVideoObject :: CheckStateDataRange (%c) : Object %s : %d good, %d bad\n", type, GetName(), good, bad);
    return good + bad == 0 ? -1 : good * 100 / (good + bad);
}

void CVideoObject::SetStateDataToDefault(char type)
{
    for (int kw = 0; kw <= GetLastKeyword(); ++kw)
        if (KeywordType(kw) == type) {
            CVideoObjectMsg msg = checkMessage(address, kw, true);
            ParseMessage(msg);
        }
    CheckStateDataConsistence(true);
}

unsigned CVideoObject::CheckExtra(bool andInit)
{
    constexpr unsigned WRONG = 1, INITIALISED = 2;
    unsigned result = 0;
    for (int kw = 0; kw <= GetLastKeyword(); ++kw) {
        if ((KeywordType(kw) | 0x20) != 'o')
            continue;
        CVideoObjectMsg msg = checkMessage(address, kw, andInit);
        msg.bfd.inMemory = true;
        msg.returnValue = CHK_OK;
        ParseMessage(msg);

        unsigned found = WRONG;
        if (msg.returnValue == CHK_OK || msg.returnValue == CHK_UNSUPPORTED)
            found = 0;
        else if (msg.returnValue == CHK_INIT_OK || msg.returnValue == CHK_INIT_NOK)
            found = msg.returnValue == CHK_INIT_OK ? INITIALISED : WRONG | INITIALISED;
        if (sCheckDbg > 0 && (found & WRONG) != 0)
            io::printf("cd %02x co %02x kw %x not ok\n", address.cd, address.co, kw);
        if (sCheckDbg > 5 && (found & INITIALISED) != 0 && !andInit)
            io::printf("cd %02x co %02x kw %x init\n", address.cd, address.co, kw);
        result |= andInit ? found : found & ~INITIALISED;
    }
    return result;
}

// --- records in memories and files -------------------------------------------------------------------------------

// Larger than any record, and kept for good: a log or a page may still look at the record that was checked here.
static std::array<u8, 0x14000> scratch;

int CVideoObject::SaveExtra(std::span<u8> to) const
{
    const auto live = record(State::operational);
    if (to.size() < live.size())
        return 0;
    std::ranges::copy(live, to.begin());
    return static_cast<int>(live.size());
}

int CVideoObject::RecallExtra(std::span<const u8> stored, unsigned modifiers)
{
    const auto live = record(State::operational);
    const auto count = std::min(stored.size(), live.size());
    std::ranges::copy(live, scratch.begin());
    std::ranges::copy(stored.first(count), live.begin());
    if ((modifiers & FROM_FILE) == 0)
        keepWhatStays(keywords, std::span(scratch).first(live.size()), live);
    CVideoObjectMsg msg;
    msg.destination = address;
    msg.bfd.drive = msg.bfd.fromMemo = true;
    ParseMessage(msg);
    tell(TraceLine::recalled, msg);
    return static_cast<int>(count);
}

static void printDifferences(std::span<const u8> checked, std::span<const u8> stored)
{
    int run = 0;
    for (std::size_t i = 0; i < stored.size(); ++i) {
        if (checked[i] != stored[i]) {
            if (run++ % 8 == 0)
                io::printf("%04x:", static_cast<unsigned>(i));
            io::printf(" %02x(%02x)", checked[i], stored[i]);
        } else if (run > 0) {
            io::printf("\n");
            run = 0;
        }
    }
    io::printf(run > 0 ? "\n\n" : "\n");
}

// The rows that check the live record check this one: the object looks at a copy meanwhile.
unsigned CVideoObject::CheckExtra(std::span<u8> stored, bool andInit)
{
    const auto live = record(State::operational);
    const auto common = stored.first(std::min(stored.size(), live.size()));
    const auto checked = std::span(scratch).first(live.size());
    std::ranges::fill(checked, u8{0});
    std::ranges::copy(common, checked.begin());

    areas[static_cast<u8>(State::operational)] = checked;
    unsigned result = CheckExtra(andInit);
    areas[static_cast<u8>(State::operational)] = live;

    if (!std::ranges::equal(common, checked.first(common.size()))) {
        if (sCheckDbg > 1)
            io::printf("cd %02x co %02x changed\n", address.cd, address.co);
        if (sCheckDbg > 4)
            printDifferences(checked, common);
        std::ranges::copy(checked.first(common.size()), common.begin());
        result |= result != 0 ? 0x10 : 0;
    }
    if (stored.size() < live.size()) {
        if (sCheckDbg > 2)
            io::printf("cd %02x co %02x size\n", address.cd, address.co);
        result |= 4;
    }
    return result;
}

int CVideoObject::RecallEnvironment(std::span<const u8> stored, unsigned)
{
    const auto live = record(State::environment);
    if (isOfPanel() || live.empty())
        return static_cast<int>(stored.size());
    const auto taken = stored.first(std::min(stored.size(), live.size()));
    std::ranges::copy(taken, live.begin());
    markToShow(0);
    return static_cast<int>(taken.size());
}

// --- in operation ------------------------------------------------------------------------------------------------

// Some keywords hold no value, and change those of others.
void CVideoObject::ParseMessage(CVideoObjectMsg& msg)
{
    CMessageTarget::ParseMessage(msg);
    const Keyword* const changed = msg.actuates() && msg.kw <= GetLastKeyword() ? row(msg.kw) : nullptr;
    const auto isOfInstallation = [this](u8 kw) { return kw != 0 && KeywordType(kw) == 'e'; };
    if (changed != nullptr &&
        (isOfInstallation(msg.kw) || std::ranges::any_of(changed->special.alsoMarks, isOfInstallation)))
        AnnounceEnvSettings();
}

void CVideoObject::DriveState()
{
    CVideoObjectMsg msg;
    msg.destination = address;
    msg.bfd.drive = true;
    ParseMessage(msg);
}

void CVideoObject::SetFeedbacksForKeywordType(char type)
{
    for (int kw = 1; kw <= GetLastKeyword(); ++kw)
        if (KeywordType(kw) == type)
            feedbackBits.Set(kw);
}
