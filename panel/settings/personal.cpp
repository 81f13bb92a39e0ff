#include "panel/settings/personal.h"

#include "com/core/database.h"
#include "com/core/inputs.h"
#include "com/core/tasks.h"
#include "com/logs/error_log.h"
#include "com/model/async_detector.h"
#include "panel/hardware/model.h"
#include "panel/state/panel_state.h"
#include "platform/io/io.h"

#include <algorithm>
#include <charconv>

enum : u8 { NORVEX = 1 };  // a panel with a menu panel

const KeywordTable& CMpCpPersonalSettings::keywords()
{
    using T = TCpPersonalSettings;
    using P = CMpCpPersonalSettings;
    static constexpr Special norvex{.on = NORVEX};
    // clang-format off
    static constexpr Keyword rows[] = {
        {EnableBeeper,                     AT(T, beeperEnabled),                     onOff, 1},
        {KeyClickOn,                       AT(T, keyClickEnabled),                   onOff, 1},
        {LowLight,                         AT(T, lowLight),                          range(0, 4095), 0},
        {TrackballGain,                    AT(T, trackballGain),                     range(81, 4095), 819},
        {DigipotGain,                      AT(T, digipotGain),                       range(81, 4095), 819},
        {EnableAsync,                      AT(T, asyncEnabled),                      onOff, 1},
        {EnablePPKeyLevelFollowBgdLevel,   AT(T, ppKeyLevelFollowBgdLevelEnabled),   onOff},
        {MaKEMemoAttachmentPlayMode,       AT(T, maKEMemoAttachmentPlayMode),        range(0, 2, wraps)},
        {EnableFastCopy,                   AT(T, fastCopyEnabled),                   onOff, 1},
        {EnableSourceHunting,              AT(T, sourceHuntingEnabled),              onOff, 0, norvex},
        {EnableSourceHunting,              AT(T, sourceHuntingEnabled),              onOff, 1},
        {EnableXBarToSPDelegation,         AT(T, xbarToSPDelegationEnabled),         onOff, 1},
        {EnableTransiDVEToSPDelegation,    AT(T, transiDVEToSPDelegationEnabled),    onOff, 1},
        {EnableTransiKeyerToSPDelegation,  AT(T, transiKeyerToSPDelegationEnabled),  onOff, 1},
        {EnableTransiMEToSPDelegation,     AT(T, transiMEToSPDelegationEnabled),     onOff, 1},
        {EnableTransiWipeToSPDelegation,   AT(T, transiWipeToSPDelegationEnabled),   onOff, 1},
        {EnableXBarToAUXDelegation,        AT(T, xbarToAUXDelegationEnabled),        onOff, 1},
        {EnableAUXDoubleClickMenu,         AT(T, auxDoubleClickMenuEnabled),         onOff},
        {EnableSatPanelToCPDelegation,     AT(T, satPanelToCPDelegationEnabled),     onOff, 1},
        {EnablePgmPstLevelSwitch,          AT(T, pgmPstLevelSwitchEnabled),          onOff, 1, norvex},
        {EnablePgmPstLevelSwitch,          AT(T, pgmPstLevelSwitchEnabled),          onOff},
        {EnableCPanelToSPMasterDelegation, AT(T, cpanelToSPMasterDelegationEnabled), onOff, 1},
        {EnableSPToCPanelMasterDelegation, AT(T, spToCPanelMasterDelegationEnabled), onOff, 1},
        {MomentaryMode,                    AT(T, momentaryMode),                     range(0, 2)},
        {ShiftButtonsPerBusRow,            AT(T, shiftButtonsPerBusRow),             onOff, 1, norvex},
        {ShiftButtonsPerBusRow,            AT(T, shiftButtonsPerBusRow),             onOff},
        {BusLevelDelAssignment,            AT(T, busLevelDelAssignment),             range(0, 255, wraps), 0xFF,
                                           {.check = call<&P::checkAssignment>}},
        {BusLevelDelDefaultAssignment,     AT(Shift, mode),                          range(0, 3), 2, {.on = NORVEX,
                                           .actuate = call<&P::placeShiftButtons>, .answer = call<&P::answerShiftButtons>}},
        {BusLevelDelDefaultAssignment,     AT(Shift, mode),                          range(0, 3), 0, {
                                           .actuate = call<&P::placeShiftButtons>, .answer = call<&P::answerShiftButtons>}},
        {MacroEditButtons,                 AT(T, macroEditButtons),                  onOff},
        {MaKEMemoAttachmentBlinking,       AT(T, maKEMemoAttachmentBlinking),        onOff},
        {SimulcastUPKMode,                 AT(T, simulcastUPKMode),                  onOff},
        {HiddenSourceBlinking,             AT(T, hiddenSourceBlinking),              onOff},
        {OnAirHighlightMode,               AT(T, onAirHighlightMode),                range(0, 1), 0, norvex},
        {OnAirHighlightMode,               AT(T, onAirHighlightMode),                range(0, 1), 1},
        {AskEditModeLeaveAMM,              AT(T, askEditModeLeaveAMM),               onOff},
        {LCDContrast,                      AT(T, lcdContrast),                       range(0, 4095), 1792},
        {MLCDContrast,                     AT(T, mLcdContrast),                      range(0, 4095), 1792},
        {TFTBacklightIntensity,            AT(T, tftBacklightIntensity),             range(0, 4095), 4095},
        {LCDBacklightIntensity,            AT(T, lcdBacklightIntensity),             range(0, 4095), 4095},
    };
    // clang-format on
    static constexpr TraceLine traces[] = {{eachKeyword, 1, "MpControlPanel::ParseMessage() : kw=0x%-2.2x\n"}};
    static constexpr KeywordTable table(records<T, Shift>(), rows, LCDBacklightIntensity, answered, allOperational,
                                        refusedOnConsole, traces);
    return table;
}

CMpCpPersonalSettings::CMpCpPersonalSettings() : CVideoObject(keywords())
{
    bind(State::own, {reinterpret_cast<u8*>(&shift), sizeof shift});
}

CMpCpPersonalSettings* CMpCpPersonalSettings::find()
{
    return CDataBase::GetInstance()->GetEntryVideoObject(CMpCpPersonalSettings::ADDRESS);
}

u8 CMpCpPersonalSettings::variant() const { return isNorvexPanel() ? NORVEX : 0; }

bool CMpCpPersonalSettings::Init(TCmdDestObj newAddress)
{
    const bool result = CVideoObject::Init(newAddress);
    if (has<TCpPersonalSettings>())
        panelState().personal = &record<TCpPersonalSettings>();
    shift.mode = GetBusLevelDefaultAssignment();
    return result;
}

int CMpCpPersonalSettings::RecallExtra(std::span<const u8> stored, unsigned)
{
    feedbackBits.SetAllBits();
    return static_cast<int>(std::min(stored.size(), sizeof(TCpPersonalSettings)));
}

// The on-air lamps tell of asynchronous sources, or not any more.
void CMpCpPersonalSettings::drive(const CVideoObjectMsg& msg)
{
    CVideoObject* const detector = CDataBase::GetInstance()->GetEntryVideoObject(CAsyncDetector::ADDRESS);
    if (msg.kw == EnableAsync && detector != nullptr)
        detector->markToShow(0);
}

// --- shift buttons among the source keys ---------------------------------------------------------------------------

static constexpr u8 NOTHING = 0xFF;

// As they stand side by side.
static std::span<const u8> shiftButtons()
{
    static constexpr u8 one[] = {TO_SECOND_LEVEL}, pair[] = {TO_SECOND_LEVEL, TO_THIRD_LEVEL},
                        norvexPair[] = {TO_THIRD_LEVEL, TO_SECOND_LEVEL};
    if (!isNorvexPanel())
        return pair;
    const int count = panelState().environment->numShiftButtons;
    if (count == 1)
        return one;
    return count == 2 ? norvexPair : std::span<const u8>();
}

// The keys that this panel has are the last ones.
static std::span<u8> keysOf(TCpPersonalSettings& settings)
{
    return std::span(settings.busLevelDelAssignment).last(panelKeys().sources);
}

u8 CMpCpPersonalSettings::GetBusLevelDefaultAssignment() const
{
    const auto buttons = shiftButtons();
    const auto keys = keysOf(record<TCpPersonalSettings>());
    if (buttons.empty() || keys.size() < buttons.size())
        return 0;
    const bool isLeft = std::ranges::equal(keys.first(buttons.size()), buttons);
    const bool isRight = std::ranges::equal(keys.last(buttons.size()), buttons);
    return static_cast<u8>(isLeft | isRight << 1);
}

void CMpCpPersonalSettings::DriveShiftButtons()
{
    TCpPersonalSettings& settings = record<TCpPersonalSettings>();
    const auto buttons = shiftButtons();
    const auto keys = keysOf(settings);
    std::ranges::fill(settings.busLevelDelAssignment, NOTHING);
    if (isNorvexPanel())
        shift.mode = buttons.empty() ? 0 : shift.mode == 0 ? 2 : shift.mode;
    settings.shiftButtonsPerBusRow = shift.mode != 0;
    if ((shift.mode & 1) != 0 && keys.size() >= buttons.size())
        std::ranges::copy(buttons, keys.begin());
    if ((shift.mode & 2) != 0 && keys.size() >= buttons.size())
        std::ranges::copy(buttons, keys.last(buttons.size()).begin());
}

void CMpCpPersonalSettings::checkAssignment(CVideoObjectMsg& msg, const Keyword& row)
{
    msg.returnValue = check(row, msg.bfd.andInit);
    if (!msg.bfd.andInit || !isNorvexPanel())
        return;
    u8* const last = std::end(record<TCpPersonalSettings>().busLevelDelAssignment) - 1;
    *last = TO_SECOND_LEVEL;
    if (panelKeys().has.shiftKeys == 2)
        last[-1] = TO_THIRD_LEVEL;
}

// Only an event moves them: the menu's, or that their number has changed.
void CMpCpPersonalSettings::placeShiftButtons(CVideoObjectMsg& msg, const Keyword& row)
{
    if (msg.argumentClass != AC_EVENT)
        return msg.refuse();
    msg.argumentClass = AC_SET_ABSOLUTE;
    Reader data(msg.data);
    apply(row, msg, data);
    DriveShiftButtons();
}

void CMpCpPersonalSettings::answerShiftButtons(CVideoObjectMsg& msg, const Keyword&)
{
    CVideoObjectMsg perRow = msg;
    perRow.kw = ShiftButtonsPerBusRow;
    answer(perRow, {&record<TCpPersonalSettings>().shiftButtonsPerBusRow, 1});
    const u8 mode = GetBusLevelDefaultAssignment();
    answer(msg, {&mode, 1});
    traceFrom(1, "CMpCpPersonalSettings::KwBusLevelDelDefaultAssignment() : mode=%d\n", mode);
}

// --- as a file: the keyword in hexadecimal, its value in decimal ---------------------------------------------------

static constexpr std::string_view HEADING = "[CP-Personal]";

std::string CMpCpPersonalSettings::fileText() const
{
    const ModelLock lock;
    std::string text(HEADING);
    for (int kw = 1; kw <= GetLastKeyword(); ++kw) {
        const Keyword* const row = this->row(static_cast<u8>(kw));
        if (row == nullptr)
            continue;
        char digits[16];
        std::snprintf(digits, sizeof digits, "\r\n%x=", static_cast<unsigned>(kw));
        text += digits;
        for (int i = 0; i < row->field.count; ++i)
            text += (i > 0 ? "," : "") + std::to_string(value(row->field, i));
    }
    return text + "\r\n";
}

// A stick may take long, while the panel works on.
bool CMpCpPersonalSettings::WriteToFile(const char* path) const
{
    return asserted(has<TCpPersonalSettings>() && io::writeWhole(path, fileText()) == OK, "FALSE");
}

// A value in the file counts as it is; a check repairs it when it is none. The file may come from a panel with fewer
// keys: shift buttons that stood at an end of its rows stand there on this one too. Others keep their keys, but a panel
// with a menu panel always has its own at an end.
void CMpCpPersonalSettings::ReadFromFile(const char* path)
{
    const ModelLock lock;
    std::string text;
    if (!asserted(has<TCpPersonalSettings>() && io::readWhole(path, text) == OK, "FALSE"))
        return;
    const char *place = text.data(), *const end = place + text.size();
    const auto skipBlanks = [&] {
        while (place < end && (*place == ' ' || *place == '\t' || *place == '\r' || *place == '\n'))
            ++place;
    };
    place += text.starts_with(HEADING) ? HEADING.size() : 0;
    const auto take = [&](auto& number, int base) {
        skipBlanks();
        const auto [next, error] = std::from_chars(place, end, number, base);
        const bool isNumber = error == std::errc();
        place = isNumber ? next : place;
        return isNumber;
    };
    for (unsigned kw = 0; take(kw, 16) && place < end && *place == '=';) {
        ++place;
        const Keyword* const row = kw <= LCDBacklightIntensity ? this->row(static_cast<u8>(kw)) : nullptr;
        for (int i = 0, number = 0; take(number, 10); ++i) {
            if (row != nullptr)
                store(row->field, i, number);
            const char* const comma = place;
            while (place < end && *place == ',')
                ++place;
            if (place == comma)
                break;
        }
        if (kw == BusLevelDelDefaultAssignment && (shift.mode != 0 || isNorvexPanel()))
            DriveShiftButtons();
        CVideoObjectMsg msg;
        msg.destination = address;
        msg.kw = static_cast<u8>(kw);
        msg.bfd.drive = msg.bfd.feedback = true;
        if (row != nullptr)
            ParseMessage(msg);
    }
}

// --- for the shell -------------------------------------------------------------------------------------------------

bool CMpCpPersonalSettings::OnShowState()
{
    constexpr char LINE[] = "*******************************************\n";
    const TCpPersonalSettings& s = record<TCpPersonalSettings>();
    io::printf("CMpCpPersonalSettings\n%s", LINE);
    io::printf("beeperEnabled  =%d\nkeyClickEnabled=%d\nlowLight       =%d\ntrackballGain  =%d\ndigipotGain    =%d\n",
               s.beeperEnabled, s.keyClickEnabled, s.lowLight + 0, s.trackballGain + 0, s.digipotGain + 0);
    io::printf("xbarToSPDelegationEnabled        =%d\ntransiDVEToSPDelegationEnabled   =%d\n"
               "transiKeyerToSPDelegationEnabled =%d\ntransiMEToSPDelegationEnabled    =%d\n"
               "transiWipeToSPDelegationEnabled  =%d\nxbarToAUXDelegationEnabled       =%d\n"
               "auxDoubleClickMenuEnabled        =%d\nsatPanelToCPDelegationEnabled    =%d\n"
               "pgmPstLevelSwitchEnabled         =%d\ncpanelToSPMasterDelegationEnabled=%d\n"
               "spToCPanelMasterDelegationEnabled=%d\n",
               s.xbarToSPDelegationEnabled, s.transiDVEToSPDelegationEnabled, s.transiKeyerToSPDelegationEnabled,
               s.transiMEToSPDelegationEnabled, s.transiWipeToSPDelegationEnabled, s.xbarToAUXDelegationEnabled,
               s.auxDoubleClickMenuEnabled, s.satPanelToCPDelegationEnabled, s.pgmPstLevelSwitchEnabled,
               s.cpanelToSPMasterDelegationEnabled, s.spToCPanelMasterDelegationEnabled);
    io::printf("sourceHuntingEnabled             =%d\nfastCopyEnabled                  =%d\n"
               "maKEMemoAttachmentPlayMode       =%d\nppKeyLevelFollowBgdLevelEnabled  =%d\n"
               "momentaryMode                    =%d\nshiftButtonsPerBusRow            =%d\nbusLevelDelAssignment=\n",
               s.sourceHuntingEnabled, s.fastCopyEnabled, s.maKEMemoAttachmentPlayMode,
               s.ppKeyLevelFollowBgdLevelEnabled, s.momentaryMode, s.shiftButtonsPerBusRow);
    for (int i = 0; const u8 assigned : s.busLevelDelAssignment)
        io::printf("[%-2.2d]=0x%-2.2x ", i++, assigned);
    io::printf("\nMacroEditButtons (2S)            =%d\nMaKEMemoAttachmentBlinking       =%d\n"
               "SimulcastUPKMode                 =%d\nHiddenSourceBlinking             =%d\n"
               "OnAirHighlightMode               =%d\nAskEditModeLeaveAMM              =%d\n"
               "LcdContrast                      =%d\nMLcdContrast                     =%d\n"
               "TftBacklightIntensity            =%d\nLcdBacklightIntensity            =%d\n%s",
               s.macroEditButtons, s.maKEMemoAttachmentBlinking, s.simulcastUPKMode, s.hiddenSourceBlinking,
               s.onAirHighlightMode, s.askEditModeLeaveAMM, s.lcdContrast + 0, s.mLcdContrast + 0,
               s.tftBacklightIntensity + 0, s.lcdBacklightIntensity + 0, LINE);
    return true;
}
