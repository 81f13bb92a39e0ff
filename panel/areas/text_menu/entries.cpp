#include "panel/areas/text_menu/entries.h"

#include "com/core/database.h"
#include "com/core/shared_numbers.h"
#include "com/core/video_standard.h"
#include "com/devices/external_keyer.h"
#include "com/messages/command.h"
#include "com/network/attach.h"
#include "com/settings/application_settings.h"
#include "com/settings/mainframe_environment.h"
#include "panel/areas/fade_to_black/fade_to_black.h"
#include "panel/areas/keyer/equipment.h"
#include "panel/areas/section.h"
#include "panel/hardware/model.h"
#include "panel/memory/macro_object.h"
#include "panel/remote/satellite_panel.h"
#include "panel/settings/application.h"
#include "panel/settings/control_panel.h"
#include "panel/settings/environment.h"
#include "panel/settings/personal.h"
#include "panel/state/assignment.h"
#include "panel/state/key_functions.h"
#include "panel/state/panel_state.h"
#include "platform/io/io.h"

#include <algorithm>

using enum EntryKind;

namespace {

constexpr TCmdDestObj PANEL = PanelObject::ADDRESS, ENVIRONMENT = CMpCpEnvironment::ADDRESS,
                      APPLICATION = CMpCpApplication::ADDRESS, PERSONAL = CMpCpPersonalSettings::ADDRESS,
                      ASSIGNMENT = CAssign::ADDRESS, MAINFRAME = CMfEnvironment::ADDRESS;
constexpr int FULL = 4095;  // of a level

void tell(EArgClass how, TCmdDestObj object, u8 kw, const auto&... values)
{
    CCommandSender().Send(object.cd == CD_PANEL ? TO_SELF : TO_MAINFRAME, how, object, kw, values...);
}

int rowsOfPanel() { return panelKeys().rows; }

std::string padded(int value, int digits)
{
    std::string text = std::to_string(value);
    return text.insert(0, static_cast<std::size_t>(std::max<int>(0, digits - static_cast<int>(text.size()))), '0');
}

// --- levels as percentages -------------------------------------------------------------------------------------------

int share(int value, int of) { return (value * of + FULL / 2) / FULL; }  // so that what was sent is shown again

std::string percentage(int, int value) { return padded(value, 3) + '%'; }
int lastTwoDigits(int value) { return value > 100 ? value % 100 : value; }

template <u8 kw>
constexpr Entry::Own LEVEL{
    .value = [](int) { return share(valueOf(PERSONAL, kw), 100); },
    .typed = lastTwoDigits,
    .text = percentage,
    .send = [](int,
               int value) { tell(AC_SET_ABSOLUTE, PERSONAL, kw, Stored<u16>(static_cast<u16>(value * FULL / 100))); },
};

// --- panel -----------------------------------------------------------------------------------------------------------

// The M/E that a row works on. The last choice is none.
constexpr Entry::Own ROWS_ME{
    .count = rowsOfPanel,
    .value =
        [](int row) {
            constexpr int HALF_ME = 4, NO_ME = 5;
            const int place = recordRow(row);
            const u8 me = panelState().shownME(place);
            return !panelState().IsGroupEnabled(place << 4) && me <= CD_HALF_ME ? HALF_ME : std::min<int>(me, NO_ME);
        },
    .send =
        [](int row, int value) {
            constexpr u8 NONE = 0xFF;
            tell(AC_SET_ABSOLUTE, PANEL, CMpControlPanel::MEDelegation, static_cast<u8>(row),
                 value > CD_HALF_ME ? NONE : static_cast<u8>(value));
        },
};
constexpr Entry::Own ROWS_MEMORY{
    .count = rowsOfPanel,
    .value = [](int row) { return panelState().chosen.memoDelegation[recordRow(row)] & 1; },
    .send =
        [](int row, int value) {
            tell(AC_EVENT, PANEL, CMpControlPanel::MemoDelegation, static_cast<u8>(row), Stored<s32>(value));
        },
};
constexpr Entry::Own ROWS_FADER{
    .count = rowsOfPanel,
    .value = [](int row) { return int{panelState().chosen.faderActive[recordRow(row)]}; },
    .send =
        [](int row, int value) {
            tell(AC_SET_ABSOLUTE, PANEL, CMpControlPanel::FaderActive, static_cast<u8>(row), static_cast<u8>(value));
        },
};
constexpr u8 MACHINE_FADER = 4;
constexpr Entry::Own FADER_OF_MACHINES{
    .value = [](int) { return int{panelState().chosen.faderActive[MACHINE_FADER]}; },
    .send = [](int, int value) { ROWS_FADER.send(MACHINE_FADER, value); },
};
constexpr Entry::Own ROWS_BUS_MEMORY{
    .count = rowsOfPanel,
    .value = [](int row) { return int{panelState().environment->xbarMemoEnabled[recordRow(row)]}; },
    .send =
        [](int row, int value) {
            tell(AC_SET_ABSOLUTE, ENVIRONMENT, CMpCpEnvironment::EnableXBarMemo, static_cast<u8>(row),
                 static_cast<u8>(value));
        },
};
constexpr Entry::Own SHIFT_KEYS{.send = [](int, int value) {
    tell(AC_EVENT, PERSONAL, CMpCpPersonalSettings::BusLevelDelDefaultAssignment, static_cast<u8>(value));
}};
constexpr Entry::Own FORGET_ATTACHMENTS{
    .send = [](int, int) { tell(AC_EVENT, CMpMaKEMemo::ADDRESS, CMpMaKEMemo::AttachmentClearAll); }};

// What a satellite panel has learned: scripts by name, and those of its users by number.
namespace satellite {
const std::vector<std::string>& scripts()
{
    static const std::vector<std::string> none;
    const CSatPanel* const panel = CSatPanel::find();
    return panel != nullptr ? panel->scripts() : none;
}
void refresh()
{
    if (CSatPanel* const panel = CSatPanel::find())
        panel->RefreshMacroList();
}

constexpr Entry::Own SCRIPT{
    .next =
        [](int, int value, int step) {
            const int count = std::max(1, static_cast<int>(scripts().size()));
            return (value + step + count) % count;
        },
    .text = [](int, int value) -> std::string {
        if (static_cast<std::size_t>(value) >= scripts().size())
            return "********";
        const std::string_view path = scripts()[static_cast<std::size_t>(value)],
                               name = path.substr(path.rfind('/') + 1);
        return std::string(name.substr(0, name.find('.')));
    },
    .send =
        [](int, int value) {
            if (static_cast<std::size_t>(value) < scripts().size())
                CSatPanel::find()->LoadLearned(scripts()[static_cast<std::size_t>(value)]);
        },
    .enter = refresh,
};

std::string fileOf(int user) { return "user" + padded(user, 3) + ".sat"; }
std::string pathOf(int user) { return CSatPanel::DIRECTORY + ('/' + fileOf(user)); }

bool load(CSatPanel& panel, int user) { return panel.loadListed(pathOf(user)); }
bool save(CSatPanel& panel, int user)
{
    return panel.SaveLearned(fileOf(user), "UserDefinedMacro", "** user macro **");
}
bool remove(CSatPanel& panel, int user)
{
    const bool isRemoved = io::remove(pathOf(user).c_str()) == OK;
    panel.RefreshMacroList();
    return isRemoved;
}

std::string result;  // of the last Enter, until the next key

template <bool (*act)(CSatPanel&, int user)>
constexpr Entry::Own USER{
    .next = [](int, int value, int) { return value; },
    .typed =
        [](int value) {
            constexpr int LAST_USER = 999;
            const bool isNew = !std::exchange(result, {}).empty();
            return isNew ? value % 10 : value > LAST_USER ? 0 : value;
        },
    .text = [](int, int value) { return !result.empty() ? result
                                        : value == 0    ? "  0"
                                                        : std::to_string(value); },
    .send =
        [](int, int value) {
            CSatPanel* const panel = CSatPanel::find();
            result = panel != nullptr && act(*panel, value) ? " OK" : "ERR";
        },
    .enter =
        [] {
            result.clear();
            refresh();
        },
};

constexpr Entry::Own CLEAR{.send = [](int, int) {
    if (CSatPanel* const panel = CSatPanel::find())
        panel->clear();
}};
}  // namespace satellite

using P = CMpCpPersonalSettings;
constexpr std::string_view ON_OFF = "off|on", NO_YES = "no|yes", MES = "PP |ME1|ME2|ME3|MEh|***";

// clang-format off
constexpr Entry PANEL_ENTRIES[] = {
    {CHOICE, "MEDel-cp=@:$",     PANEL,    CMpControlPanel::MEDelegation,     MES, ROWS_ME},
    {STEP,   "PgmPstLvSwap:$",   PERSONAL, P::EnablePgmPstLevelSwitch,        NO_YES},
    {STEP,   "SourcHunting:$",   PERSONAL, P::EnableSourceHunting,            NO_YES},
    {NUMBER, "LowLight:   $",    PERSONAL, P::LowLight,                       "  0%", LEVEL<P::LowLight>, 0, 100},
    {STEP,   "Beeper:      $",   PERSONAL, P::EnableBeeper,                   ON_OFF},
    {STEP,   "Key click:   $",   PERSONAL, P::KeyClickOn,                     ON_OFF},
    {CHOICE, "RSatMac:$",        {},       0,                                 {},    satellite::SCRIPT},
    {NUMBER, "RSatLoadUser:$",   {},       0,                                 "  0", satellite::USER<satellite::load>},
    {NUMBER, "RSatSaveUser:$",   {},       0,                                 "  0", satellite::USER<satellite::save>},
    {NUMBER, "RSatKillUser:$",   {},       0,                                 "  0", satellite::USER<satellite::remove>},
    {ACTION, "RSatClear",        {},       0,                                 {},    satellite::CLEAR},
    {STEP,   "FaderTrns@:$",     PANEL,    CMpControlPanel::FaderActive,      "off| on", ROWS_FADER},
    {STEP,   "FaderMachCtl:$",   PANEL,    CMpControlPanel::FaderActive,      "off| on", FADER_OF_MACHINES},
    {NUMBER, "DigipotGain:$",    PERSONAL, P::DigipotGain,                    {}, LEVEL<P::DigipotGain>, 2, 100},
    {NUMBER, "TBallGain : $",    PERSONAL, P::TrackballGain,                  {}, LEVEL<P::TrackballGain>, 2, 100},
    {CHOICE, "Memo-cp=@:$",      PANEL,    CMpControlPanel::MemoDelegation,   "APP0|ME  ", ROWS_MEMORY},
    {STEP,   "FastCopy:    $",   PERSONAL, P::EnableFastCopy,                 ON_OFF},
    {STEP,   "XBarMemo-@:$",     ENVIRONMENT, CMpCpEnvironment::EnableXBarMemo, "off| on", ROWS_BUS_MEMORY},
    {ACTION, "MaKEBuAttachClr ", CMpMaKEMemo::ADDRESS, 0,                                 {}, FORGET_ATTACHMENTS},
    {STEP,   "MaKEBuAttPlay:$",  PERSONAL, P::MaKEMemoAttachmentPlayMode,     "F |FM|M"},
    {STEP,   "PPKeyFlwBgdLev:$", PERSONAL, P::EnablePPKeyLevelFollowBgdLevel, "N|Y"},
    {STEP,   "AsyncBlink:  $",   PERSONAL, P::EnableAsync,                    ON_OFF},
    {CHOICE, "ShiftMode:$",      PERSONAL, P::MomentaryMode,                  "LATCH |MOMENT|TAVRIK"},
    {CHOICE, "ShftBuPerBus:$",   PERSONAL, P::BusLevelDelDefaultAssignment,   "OFF|LFT|RGT|L+R", SHIFT_KEYS},
    {STEP,   "MacroEdtBtns:$",   PERSONAL, P::MacroEditButtons,               "off|on "},
    {STEP,   "MacroBlinkng:$",   PERSONAL, P::MaKEMemoAttachmentBlinking,     "off|on "},
    {CHOICE, "SimcstUPKMod:$",   PERSONAL, P::SimulcastUPKMode,               "LTC|MOM"},
    {STEP,   "HiddnSrcBlnk:$",   PERSONAL, P::HiddenSourceBlinking,           "off|on "},
};
// clang-format on

// --- config panel ----------------------------------------------------------------------------------------------------

constexpr Entry::Own RESET_ASSIGNMENT{
    .send =
        [](int, int value) {
            constexpr u8 DEFAULT_ASSIGNMENT = 0xFF;
            constexpr int LAST_PRESET = CAssign::LIKE_ME;
            tell(AC_EVENT, ASSIGNMENT, CAssign::ResetAssign, DEFAULT_ASSIGNMENT,
                 value > LAST_PRESET ? u8{CAssign::NOTHING} : static_cast<u8>(value));
        },
};

// All inputs that a key can have.
struct Codes {
    u8 first, last;
};
constexpr Codes INPUTS[] = {{0x00, 0x5A}, {0x80, 0x8C}, {0x90, 0x92}, {0x98, 0x98}, {0xA0, 0xA3}, {0xB0, 0xB3},
                            {0xC1, 0xC3}, {0xC8, 0xCB}, {0xD0, 0xF0}, {0xF9, 0xFA}, {0xFF, 0xFF}};
constexpr int LAST_INPUT = [] {
    int count = 0;
    for (const Codes& some : INPUTS)
        count += some.last - some.first + 1;
    return count - 1;
}();
static_assert(LAST_INPUT == 158);

u8 inputAt(int place)
{
    for (const Codes& some : INPUTS) {
        if (place <= some.last - some.first)
            return static_cast<u8>(some.first + place);
        place -= some.last - some.first + 1;
    }
    return 0;
}

// While the entry is shown, a key of a bus takes the input that it names.
constexpr Entry::Own ASSIGN_INPUT{
    .value =
        [](int) {
            int place = LAST_INPUT;
            while (place > 0 && inputAt(place) != panelState().now.inputAssignmentCurrentInput)
                --place;
            return place;
        },
    .text = [](int, int value) { return std::string(CAssign::GetInputName(inputAt(value))); },
    .send = [](int, int value) { panelState().now.inputAssignmentCurrentInput = inputAt(value); },
    .enter = [] { panelState().now.inputAssignmentActive = 1; },
    .leave = [] { panelState().now.inputAssignmentActive = 0; },
};

// clang-format off
constexpr Entry CONFIG_ENTRIES[] = {
    {STEP,   "OnAirLogo: $",   APPLICATION, CMpCpApplication::LogoOnAir, "  off|   on|onAir"},
    {CHOICE, "InitAssgn:$",    {}, 0, "BlkLft|BlkRgt|RowAll|RowAux|KeyBgd|******",
             RESET_ASSIGNMENT},
    {STEP,   "InputAssign:$",  {}, 0, {}, ASSIGN_INPUT, 0, LAST_INPUT},
};
// clang-format on

// --- install panel ---------------------------------------------------------------------------------------------------

// Three times Enter: to begin, with all levers at the top, and with all at the bottom.
namespace calibration {
enum Step { IDLE, CANCEL, TOP, BOTTOM };

void note(int step) { tell(AC_SET_ABSOLUTE, ENVIRONMENT, CMpCpEnvironment::FaderAdjust, static_cast<u8>(step)); }

int step = IDLE;

constexpr Entry::Own FADERS{
    .value = [](int) { return step; },
    .text = [](int, int value) -> std::string {
        const auto& faders = panelState().environment->faderAdjust;
        const bool isDone = std::ranges::all_of(faders, [](const auto& fader) { return fader.adjusted != 0; });
        return value == TOP ? "  UPPER" : value == BOTTOM ? "  LOWER" : isDone ? "    ADJ" : "NOT ADJ";
    },
    .send =
        [](int, int value) {
            note(value);
            step = value == IDLE ? TOP : value == TOP ? BOTTOM : IDLE;
        },
    .leave =
        [] {
            if (step != IDLE)
                note(step == TOP ? CANCEL : BOTTOM);
            step = IDLE;
        },
};
}  // namespace calibration

constexpr int FIRST_ADDRESS = 1, LAST_ADDRESS = 254, NOT_SET = 1000;  // which nobody can type
constexpr bool isAddress(int value) { return FIRST_ADDRESS <= value && value <= LAST_ADDRESS; }
constexpr Entry::Own SIMULCAST_ADDRESS{
    .value =
        [](int) {
            const int stored = valueOf(ENVIRONMENT, CMpCpEnvironment::SimulcastAddress);
            return stored != 0 ? stored : NOT_SET;
        },
    .next =
        [](int, int value, int step) {
            const int next = value == NOT_SET ? step : value + step;
            return isAddress(next) ? next : step > 0 ? FIRST_ADDRESS : LAST_ADDRESS;
        },
    .typed = [](int value) { return value % NOT_SET; },
    .accepts = isAddress,
    .text = [](int, int value) { return value == NOT_SET   ? "000"
                                        : isAddress(value) ? padded(value, 3)
                                                           : "Err"; },
};

// Without a fourth keyer of program/preset, the downstream keyers outside begin one number earlier.
constexpr Entry::Own DSK_KEYS{
    .count = [] { return 8; },
    .text =
        [](int, int value) {
            constexpr std::string_view NAMES = "Default|PP DSK1|PP DSK2|PP DSK3|PP DSK4|PP DSK5|PP DSK6|PP DSK7|"
                                               "ME1Key1|ME1Key2|ME1Key3|ME1Key4|ME2Key1|ME2Key2|ME2Key3|ME2Key4|"
                                               "ME3Key1|ME3Key2|ME3Key3|ME3Key4";
            constexpr int LAST_NAME = 19;
            const int named = 5 <= value && value <= 7 && !hasKeyer4(CD_PP) ? value - 1 : value;
            return value > LAST_NAME ? "  ?  " : std::string(nameAt(NAMES, named));
        },
    .send =
        [](int button, int value) {
            tell(AC_SET_ABSOLUTE, ENVIRONMENT, CMpCpEnvironment::DskDelegation, static_cast<u8>(button),
                 static_cast<u8>(value));
        },
};

// Some panels always have a second level, and others never.
constexpr Entry::Own SHIFTABLE{.value = [](int) { return int{panelState().IsKeyPPDelShiftable()}; }};

using E = CMpCpEnvironment;

// clang-format off
constexpr Entry INSTALL_ENTRIES[] = {
    {DIRECTORY, "Panel UPK"},
    {STEP,   "TrnsCutRight:$", ENVIRONMENT, E::CutRight,              NO_YES},
    {STEP,   "PgmPstMode:$",   ENVIRONMENT, E::PgmPstMode,            "DEFLT|GERMN|JAPAN"},
    {STEP,   "DskTrnsDel:$",   ENVIRONMENT, E::PPDSKTransDelMode,     "2ndLv|2ndFu"},
    {ACTION, "FaderAdj:$",     ENVIRONMENT, E::FaderAdjust,           {}, calibration::FADERS},
    {STEP,   "GangModeSel:$",  ENVIRONMENT, E::GangModeSelectionMode, "A|B"},
    {STEP,   "Simulcast:$",    ENVIRONMENT, E::SimulcastMode,         "DEF   |MASTER|SLAVE |BOTH  "},
    {NUMBER, "SimulcastAdr:$", ENVIRONMENT, E::SimulcastAddress,      "   ", SIMULCAST_ADDRESS},
    {STEP,   "DSKDelEnable:$", ENVIRONMENT, E::EnableDskDelegation,   "no |yes"},
    {STEP,   "DSK#Dele:$",     ENVIRONMENT, E::DskDelegation,         {}, DSK_KEYS, 0, 23},
    {STEP,   "KeyDelOrder:$",  ENVIRONMENT, E::KeyDel1234,            "BA12|1234"},
    {STEP,   "KeyDelPPShft:$", ENVIRONMENT, E::KeyDelPPShiftable,     "no |yes", SHIFTABLE},
};
// clang-format on

// --- programmable keys -----------------------------------------------------------------------------------------------

// A key takes the functions of its own kind, and those of any.
enum KeyKind : u8 { ANY, TRANSITION, KEYPAD, FADE, AUX, BUSES };

struct ProgrammableKeys {
    std::string_view keys, functions;
    KeyKind (*kindOfKey)(int key), (*kindOfFunction)(int function);
    int last;  // function

    constexpr bool namesAll() const { return std::ranges::count(functions, '|') == last + 1; }  // and an unknown one
    int next(int key, int function, int step) const
    {
        do
            function = function + step < 0 ? last : function + step > last ? 0 : function + step;
        while (kindOfFunction(function) != ANY && kindOfFunction(function) != kindOfKey(key));
        return function;
    }
    std::string line(int key, int function) const
    {
        return std::string(nameAt(keys, key)) + ':' + std::string(nameAt(functions, std::min(function, last + 1)));
    }
};

constexpr KeyKind oneOf(int number, std::initializer_list<int> some, KeyKind kind, KeyKind otherwise)
{
    return std::ranges::find(some, number) != some.end() ? kind : otherwise;
}

constexpr ProgrammableKeys OF_ROWS{
    "LimSt|LimOn|DVE  |Mix  |Wipe1|Wipe2|BkPst|Reloc|Loop |TrPVW|NTBgB|NTBgA|NTKe1|NTKe2|NTKe3|UPL00|UPL01|UPR00|"
    "UPR01|UPR02|UPR03|UPR04|UPR05|UPR06|UPR07|UPR08|UPR09|UPR10|UPR11|TMemo|KB3/4|NTKe4|ADD  |FTBEn|PriTr",
    "DEF|***|LST|LON|WP1|WP2|ADD|DVE|GP1|GP2|GP3|GP4|GP5|GP6|GP7|GP8|R99|UPS|RLC|TM1|TM2|TK3|MIX|AK1|AK2|AK3|VF1|"
    "VF2|VF3|VF4|S-M|S-S|SBA|LOP|TPV|CK1|CK2|CK3|TBB|TBA|TK1|TK2|TAB|TK4|AK4|CK4|MEM|K34|TE1|TE2|TE3|KPR|KPP|FBE|"
    "PRT|FBA|FBC|HME|FAP|FA1|FA2|FA3|FAH|FCP|FC1|FC2|FC3|FCH|???",
    [](int key) {
        return oneOf(key, {7, 8}, KEYPAD, oneOf(key, {29, 30}, BUSES, TRANSITION));
    },
    [](int function) {
        return function < 2
                   ? ANY
                   : oneOf(function, {key_functions::R99, key_functions::UPS, key_functions::RLC}, KEYPAD,
                           oneOf(function,
                                 {key_functions::MEM, key_functions::K34, key_functions::KPR, key_functions::KPP},
                                 BUSES, TRANSITION));
    },
    key_functions::LAST};
constexpr ProgrammableKeys OTHERS{
    "FtbCu|FtbAu|AuxSP|Aux2n|Aux3r|Aux4t|AuxS1|AuxS2|AuxS3",
    "Deflt |******|FCutPP|FCutM1|FCutM2|FCutM3|FAutPP|FAutM1|FAutM2|FAutM3|RelUWt|RelAWt|Aux2nd|Aux3rd|Aux4th|SpecPP|"
    "SpecM1|SpecM2|SpecM3|FCutMh|FAutMh|??????",
    [](int key) { return key < 2 ? FADE : AUX; },
    [](int function) { return function < 2                       ? ANY
                              : 12 <= function && function <= 18 ? AUX
                                                                 : FADE; },
    CFTBGroup::LAST_FUNCTION};
static_assert(OF_ROWS.namesAll() && OTHERS.namesAll());

constexpr int KEYS_OF_ROW = std::extent_v<decltype(TCpEnvironment::upkFunctions), 1>;
constexpr Entry::Own ROWS_KEYS{
    .count = [] { return rowsOfPanel() * KEYS_OF_ROW; },
    .value =
        [](int number) {
            return int{panelState().environment->upkFunctions[recordRow(number / KEYS_OF_ROW)][number % KEYS_OF_ROW]};
        },
    .next = [](int number, int value, int step) { return OF_ROWS.next(number % KEYS_OF_ROW, value, step); },
    .text =
        [](int number, int value) {
            return std::string(nameAt("PP-|ME1|ME2|ME3", number / KEYS_OF_ROW)) +
                   OF_ROWS.line(number % KEYS_OF_ROW, value);
        },
    .send =
        [](int number, int value) {
            tell(AC_SET_ABSOLUTE, ENVIRONMENT, CMpCpEnvironment::UserProgrammableKey,
                 static_cast<u8>(number / KEYS_OF_ROW), static_cast<u8>(number % KEYS_OF_ROW), Stored<s32>(value));
        },
};
constexpr Entry::Own OTHER_KEYS{
    .count = [] { return static_cast<int>(std::extent_v<decltype(TCpEnvironment::nonMEUpkFunctions)>); },
    .next = [](int key, int value, int step) { return OTHERS.next(key, value, step); },
    .text = [](int key, int value) { return OTHERS.line(key, value); },
    .send =
        [](int key, int value) {
            tell(AC_SET_ABSOLUTE, ENVIRONMENT, CMpCpEnvironment::NonMEUPK, static_cast<u8>(key), Stored<s32>(value));
        },
};

constexpr Entry KEY_ENTRIES[] = {
    {STEP, "Upk-$", ENVIRONMENT, E::UserProgrammableKey, {}, ROWS_KEYS},
    {STEP, "Upk-$", ENVIRONMENT, E::NonMEUPK, {}, OTHER_KEYS},
};

// --- the switcher's electronics --------------------------------------------------------------------------------------

TCmdDestObj runningApplication() { return {CD_APPLICATION, CDataBase::GetInstance()->GetCurrentAppNo()}; }

constexpr Entry::Own LIMITER{
    .value = [](int) { return int{valueOf(runningApplication(), CAppSettings::ColLimitOn) != 0}; },
    .send = [](int, int) { tell(AC_INCREMENT, runningApplication(), CAppSettings::ColLimitOn, u8{1}); },
};

constexpr int HIGHEST_LIMIT = 33;  // percent above 100
constexpr Entry::Own LIMIT{
    .value = [](int) { return share(valueOf(runningApplication(), CAppSettings::ColorLimit), HIGHEST_LIMIT); },
    .typed = [](int value) { return value > HIGHEST_LIMIT ? 0 : value; },
    .text = [](int, int value) { return padded(value, 2); },
    .send =
        [](int, int value) {
            tell(AC_SET_ABSOLUTE, runningApplication(), CAppSettings::ColorLimit,
                 Stored<u16>(static_cast<u16>(value * FULL / HIGHEST_LIMIT)));
        },
};

constexpr int LAST_STANDARD = 21;
constexpr Entry::Own STANDARD{
    .value =
        [](int) {
            const auto now = static_cast<EVideoStandard>(valueOf(MAINFRAME, CMfEnvironment::Standard) & 0xFFFF);
            return std::max(0, GetIndexFromVideoStandard(now));
        },
    .text = [](int, int value) { return std::string(VideoStandardTable()[static_cast<std::size_t>(value)].name); },
    .send =
        [](int, int value) {
            tell(AC_SET_ABSOLUTE, MAINFRAME, CMfEnvironment::Standard,
                 Stored<u16>(static_cast<u16>(GetVideoStandardFromIndex(value))));
        },
};
constexpr Entry::Own SYNC_INPUT{.value = [](int) { return valueOf(MAINFRAME, CMfEnvironment::SyncInputSelect) & 3; }};
constexpr Entry::Own RESET_DSK{
    .send =
        [](int, int value) {
            tell(AC_SET_ABSOLUTE, {CD_PP, static_cast<u8>(CExternKey::FIRST_INSTANCE + value)}, CExternKey::KeyReset);
        },
};

// clang-format off
constexpr Entry SWITCHER_ENTRIES[] = {
    {STEP,   "ColorLimit: $",   {}, CAppSettings::ColLimitOn, "off| on", LIMITER},
    {NUMBER, "ColorLimit: 1$%", {}, CAppSettings::ColorLimit, {}, LIMIT, 0, HIGHEST_LIMIT},
    {CHOICE, "VS:$",            MAINFRAME, CMfEnvironment::Standard, {}, STANDARD, 0, LAST_STANDARD},
    {CHOICE, "SyncInp:$",       MAINFRAME, CMfEnvironment::SyncInputSelect, "analog  |anlRP154|digital |reserved",
             SYNC_INPUT},
    {CHOICE, "ExtDskReset:$",   {}, 0, "DSK4|DSK5|DSK6", RESET_DSK},
};

// --- the root --------------------------------------------------------------------------------------------------------

constexpr Entry MAIN_ENTRIES[] = {
    {LOCK,      "$"},
    {DIRECTORY, "Panel"},
    {DIRECTORY, "Config Panel"},
    {DIRECTORY, "Install Panel"},
    {DIRECTORY, "EBox"},
};
// clang-format on

}  // namespace

std::string_view nameAt(std::string_view names, int place)
{
    for (; place > 0; --place) {
        const auto end = names.find('|');
        if (end == names.npos)
            return "?";
        names.remove_prefix(end + 1);
    }
    return names.substr(0, names.find('|'));
}

Directory mainDirectory() { return MAIN_ENTRIES; }

Directory directoryOf(const Entry& entry)
{
    const Directory ofMain[] = {{}, PANEL_ENTRIES, CONFIG_ENTRIES, INSTALL_ENTRIES, SWITCHER_ENTRIES};
    if (&entry == &INSTALL_ENTRIES[0])
        return KEY_ENTRIES;
    return ofMain[&entry - MAIN_ENTRIES];
}
