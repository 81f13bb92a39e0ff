#include "panel/settings/environment.h"

#include "com/core/panel.h"
#include "com/messages/command.h"
#include "com/messages/message_box.h"
#include "com/settings/settings.h"
#include "panel/areas/fade_to_black/fade_to_black.h"
#include "panel/hardware/model.h"
#include "panel/hardware/router.h"
#include "panel/settings/environment_transfer.h"
#include "panel/settings/personal.h"
#include "panel/state/key_functions.h"
#include "panel/state/panel_state.h"
#include "platform/io/io.h"

#include <algorithm>
#include <list>
#include <vector>

enum : u8 { SMALL = 1, NORVEX = 2, OTHER = 4 };  // variants: one shift key, the others with a menu panel, all without

static constexpr int KEYS = std::extent_v<decltype(TCpEnvironment::upkFunctions), 1>;

const KeywordTable& CMpCpEnvironment::keywords()
{
    using E = TCpEnvironment;
    using I = CMpCpEnvironment;
    static constexpr Special adjusts{.actuate = call<&I::adjust>, .answer = call<&I::answerAdjust>, .letter = 'E'};
    // clang-format off
    static constexpr Keyword rows[] = {
        {PgmPstMode,            AT(E, pgmPstMode),            range(0, 2, wraps)},
        {LoadEnvironment,       {.manner = unmarked, .actuate = loadEnvironment}},
        {StoreEnvironment,      {.manner = unmarked, .actuate = storeEnvironment}},
        {CutRight,              AT(E, cutRight),              onOff},
        {NumShiftButtons,       AT(E, numShiftButtons),       range(0, 2, wraps), 1, {.on = SMALL}},
        {NumShiftButtons,       AT(E, numShiftButtons),       range(0, 2, wraps), 2},
        {SimulcastMode,         AT(Simulcast, mode),          range(0, 3, wraps), 1, {.letter = 'O'}},
        {SimulcastAddress,      AT(E, simulcastAddr),         range(0, 254, wraps)},
        {EnableXBarMemo,        AT(E, xbarMemoEnabled),       onOff, 0, {.actuate = call<&I::setXBarMemo>,
                                .answer = call<&I::answerXBarMemo>}},
        {FaderAdjust,           adjusts},
        {PPDSKTransDelMode,     AT(E, ppDskTransDelMode),     onOff},
        {UserProgrammableKey,   AT(E, upkFunctions),          range(0, key_functions::LAST), 0, {.actuate = call<&I::setKeyFunction>,
                                .answer = call<&I::answerKeyFunctions>}},
        {GangModeSelectionMode, AT(E, gangModeSelectionMode), onOff},
        {DskDelegation,         AT(E, dskDelegation),         range(0, 23)},
        {EnableDskDelegation,   AT(E, enableDskDelegation),   onOff},
        {NonMEUPK,              AT(E, nonMEUpkFunctions),     range(0, CFTBGroup::LAST_FUNCTION), 0, {together}},
        {KeyDel1234,            AT(E, keyDel1234),            onOff},
        {JoystickAdjust,        adjusts},
        {KeyDelPPShiftable,     AT(E, keyDelPPShiftable),     onOff, 0, {.on = OTHER}},
        {KeyDelPPShiftable,     AT(E, keyDelPPShiftable),     onOff, 0, {resets}},
        {MEDelAssignment,       AT(E, meDelAssignment),       range(0, 5), 0, {.manner = together,
                                .actuate = call<&I::setMEAssignment>}},
    };
    static constexpr TraceLine traces[] = {
        {eachKeyword,       1, "CMpCpEnvironment::ParseMessage() : kw=0x%-2.2x\n"},
        {PgmPstMode,        1, "ptCpEnv->pgmPstMode=%d\n",                      TraceLine::actuated},
        {PgmPstMode,        1, "driving pgmPstMode\n",                          TraceLine::driven},
        {CutRight,          1, "ptCpEnv->cutRight=%d\n",                        TraceLine::actuated},
        {CutRight,          1, "driving cutRight\n",                            TraceLine::driven},
        {NumShiftButtons,   1, "ptCpEnv->numShiftButtons=%d\n",                 TraceLine::actuated},
        {SimulcastMode,     1, "simulcastMode=%d\n",                            TraceLine::actuated},
        {SimulcastAddress,  1, "ptCpEnv->simulcastAddr=%d\n",                   TraceLine::actuated},
        {SimulcastAddress,  1, "driving simulcastAddr=%02x\n",                  TraceLine::driven},
        {PPDSKTransDelMode, 1, "ptCpEnv->ppDskTransDelMode=%d\n",               TraceLine::actuated},
    };
    // clang-format on
    static constexpr KeywordTable table(records<E, Simulcast>(), rows, MEDelAssignment, answered, byRecord,
                                        refusedOnConsole, traces);
    return table;
}

CMpCpEnvironment::CMpCpEnvironment() : CVideoObject(keywords())
{
    bind(State::own, {reinterpret_cast<u8*>(&simulcast), sizeof simulcast});
}

bool CMpCpEnvironment::Init(TCmdDestObj newAddress)
{
    const bool result = CVideoObject::Init(newAddress);
    if (has<TCpEnvironment>())
        panelState().environment = &record<TCpEnvironment>();
    return result;
}

u8 CMpCpEnvironment::variant() const
{
    return panelKeys().has.shiftKeys == 1 ? SMALL : isNorvexPanel() ? NORVEX : OTHER;
}

// --- in the environment file ---------------------------------------------------------------------------------------

namespace {

class EnvironmentLines {
public:
    EnvironmentLines()
    {
        using E = TCpEnvironment;
        add("PgmPstMode", AT(E, pgmPstMode), 2);
        add("CutRight", AT(E, cutRight), 1);
        add("PPDskTransDelMode", AT(E, ppDskTransDelMode), 1);
        for (u16 i = 0; i < 5; ++i) {
            const std::string fader = "Fader" + std::to_string(i);
            const auto at = [i](Field first) { return shifted(first, i * sizeof(E::Fader)); };
            add(fader + "Lower", at(AT(E, faderAdjust[0].lower)), 4095);
            add(fader + "Upper", at(AT(E, faderAdjust[0].upper)), 4095);
            add(fader + "Checksum", at(AT(E, faderAdjust[0].checksum)), 8191);
            add(fader + "Adjusted", at(AT(E, faderAdjust[0].adjusted)), 1);
        }
        for (u16 i = 0; i < 3; ++i) {
            const std::string axis = std::string("Joystick") + "XYZ"[i];
            const auto at = [i](Field first) { return shifted(first, i * sizeof(Stored<s16>)); };
            add(axis + "Min", at(AT(E, joystickMin[0])), 4095);
            add(axis + "Mid", at(AT(E, joystickMid[0])), 4095);
            add(axis + "Max", at(AT(E, joystickMax[0])), 4095);
            add(axis + "Checksum", at(AT(E, joystickChecksum[0])), 12287);
            add("JoystickAdjusted", AT(E, joystickAdjusted), 1);  // the file has this line after each axis
        }
        for (int row = 0; row < 4; ++row)
            addKeys("UpkFunc" + std::string(ROWS[row]), KEY_NAMES, shifted(AT(E, upkFunctions[0][0]), row * KEYS),
                    key_functions::LAST);
        addKeys("UpkFunc", OTHER_KEY_NAMES, AT(E, nonMEUpkFunctions[0]), CFTBGroup::LAST_FUNCTION);
        add("GangModeSelectionMode", AT(E, gangModeSelectionMode), 1);
        for (int row = 0; row < 4; ++row)
            add("XBar" + std::string(ROWS[row]) + "MemoEnabled", shifted(AT(E, xbarMemoEnabled[0]), row), 1);
        add("SimulcastMainframeAddress", AT(E, simulcastAddr), 254);
        for (int i = 0; i < 8; ++i)
            add("Dsk" + std::to_string(i) + "Delegation", shifted(AT(E, dskDelegation[0]), i), 23);
        add("EnableDskDelegation", AT(E, enableDskDelegation), 1);
        add("KeyDel1234", AT(E, keyDel1234), 1);
        add("KeyDelPPShiftable", AT(E, keyDelPPShiftable), 1);
        for (int i = 0; i < 20; ++i)
            add("MEDelAssignment_0" + std::to_string(i / 4) + "_0" + std::to_string(i % 4),
                shifted(AT(E, meDelAssignment[0][0]), i), 5, (i + 1) % 4);
        add("NumShiftButtons", AT(E, numShiftButtons), 2, panelKeys().has.shiftKeys);
    }

    std::span<const Setting> get() const { return lines; }

    static constexpr std::string_view ROWS[] = {"PP", "ME1", "ME2", "ME3"};

private:
    static constexpr std::string_view KEY_NAMES[] = {"LimitSet", "LimitOn", "DVE",      "Mix",      "Wipe1",
                                                     "Wipe2",    "BlkPst",  "Recall99", "Loop",     "TransPVW",
                                                     "NT_BgdB",  "NT_BgdA", "NT_Key1",  "NT_Key2",  "NT_Key3",
                                                     "TL00",     "TL01",    "TR00",     "TR01",     "TR02",
                                                     "TR03",     "TR04",    "TR05",     "TR06",     "TR07",
                                                     "TR08",     "TR09",    "TR10",     "TR11",     "XB_Memo",
                                                     "XB_KB34",  "NT_Key4", "ADD",      "FTB_Enbl", "PrioTrans"},
                                      OTHER_KEY_NAMES[] = {"CutFTB", "AutoFTB",    "AuxSpecPP",  "Aux2nd",    "Aux3rd",
                                                           "Aux4th", "AuxSpecME1", "AuxSpecME2", "AuxSpecME3"};
    static_assert(std::size(KEY_NAMES) == KEYS);

    static Field shifted(Field field, std::size_t bytes)
    {
        field.offset = static_cast<u16>(field.offset + bytes);
        return field;
    }
    void add(std::string key, Field field, int most, int start = 0)
    {
        lines.push_back({names.emplace_back(std::move(key)), field, decimal(start, most)});
    }
    void addKeys(const std::string& row, std::span<const std::string_view> keys, Field first, int most)
    {
        for (std::size_t i = 0; i < keys.size(); ++i)
            add(row + '_' + std::string(keys[i]), shifted(first, i), most);
    }

    std::list<std::string> names;
    std::vector<Setting> lines;
};

}  // namespace

std::span<const Setting> CMpCpEnvironment::settings() const
{
    static const EnvironmentLines lines;
    return lines.get();
}

int CMpCpEnvironment::SaveEnvironmentSettings(std::FILE* file)
{
    traceFrom(1, "MpCpEnvironment::SaveEnvironmentSettings()\n");
    return CVideoObject::SaveEnvironmentSettings(file);
}

// Whatever is announced is saved.
void CMpCpEnvironment::AnnounceEnvSettings()
{
    traceFrom(1, "MpCpEnvironment::AnnounceEnvSettings()\nAnnounceEnvSettings save\n");
    CVideoObject::AnnounceEnvSettings();
}

// --- messages that name a row, a key or a button -------------------------------------------------------------------

void CMpCpEnvironment::setXBarMemo(CVideoObjectMsg& msg, const Keyword& row)
{
    Reader data(msg.data);
    const int place = data.rest().empty() ? -1 : recordRow(data.take<u8>());
    if (place < 0)
        return msg.refuse();
    apply(row, msg, data, place);
    if (record<TCpEnvironment>().xbarMemoEnabled[place] == 0)
        panelState().chosen.xBarExtra[place] = 0;  // the keys are sources again, and stay so
}

void CMpCpEnvironment::answerXBarMemo(CVideoObjectMsg& msg, const Keyword&)
{
    answer(msg, byPanelRow(record<TCpEnvironment>().xbarMemoEnabled));
}

void CMpCpEnvironment::setKeyFunction(CVideoObjectMsg& msg, const Keyword& row)
{
    Reader data(msg.data);
    const int place = data.rest().empty() ? -1 : recordRow(data.take<u8>());
    const u8 key = data.take<u8>();
    if (place < 0 || key >= KEYS || (msg.argumentClass != AC_SET_ABSOLUTE && msg.argumentClass != AC_EVENT))
        return;  // it is answered all the same
    msg.argumentClass = AC_SET_ABSOLUTE;
    apply(row, msg, data, place * KEYS + key);
}

void CMpCpEnvironment::answerKeyFunctions(CVideoObjectMsg& msg, const Keyword&)
{
    std::array<u8, 4 * KEYS> functions;
    Writer writer(functions);
    for (int row = 0; row < panelKeys().rows; ++row) {
        traceFrom(2, "KwUserProgrammableKey() : feedback for cd=%d (intern=%d)\n", row, recordRow(row));
        writer.putBytes(record<TCpEnvironment>().upkFunctions[recordRow(row)]);
    }
    answer(msg, writer.written());
}

void CMpCpEnvironment::setMEAssignment(CVideoObjectMsg& msg, const Keyword& row)
{
    Reader data(msg.data);
    const u8 panelRow = data.take<u8>(), button = data.take<u8>();
    if (msg.argumentClass == AC_SET_ABSOLUTE && panelRow < 5 && button < 4)
        apply(row, msg, data, 4 * panelRow + button);
}

// --- calibration of faders and joystick ----------------------------------------------------------------------------

void CMpCpEnvironment::adjust(CVideoObjectMsg& msg, const Keyword& row)
{
    if (msg.argumentClass != AC_SET_ABSOLUTE || msg.data.empty())
        return msg.refuse();
    if (row.kw == FaderAdjust)
        panelState().now.faderAdjustState = panelRouter().NextStepOfFaderAdjust(msg.data[0]);
    else
        panelState().now.joystickAdjustState = panelRouter().NextStepOfJoystickAdjust(msg.data[0]);
}

// Who reads hears whether everything is adjusted, who adjusts which step is reached.
void CMpCpEnvironment::answerAdjust(CVideoObjectMsg& msg, const Keyword& row)
{
    const bool isOfFaders = row.kw == FaderAdjust;
    u8& state = isOfFaders ? panelState().now.faderAdjustState : panelState().now.joystickAdjustState;
    if (msg.argumentClass == AC_READ)
        state = isOfFaders ? panelRouter().AreFadersAdjusted() : panelRouter().IsJoystickAdjusted();
    answer(msg, {&state, 1});
}

// --- what follows --------------------------------------------------------------------------------------------------

void CMpCpEnvironment::DriveEnvirAndAppli()
{
    panelRouter().forgetWrongCalibration();
    panelState().showLevelOfKeyer();
    RequestSimulcastInit();
    CMpCpPersonalSettings* const personal = CMpCpPersonalSettings::find();
    if (isNorvexPanel() && personal != nullptr)
        personal->DriveShiftButtons();
}

void CMpCpEnvironment::RequestSimulcastInit() const
{
    if (CMsgBox* const box = CMsgBox::GetInstance()) {
        box->SetSimulcastMode(simulcast.mode);
        box->SetSimulcastAddress(record<TCpEnvironment>().simulcastAddr);
    }
}

void CMpCpEnvironment::drive(const CVideoObjectMsg& msg)
{
    if (msg.kw == SimulcastMode || msg.kw == SimulcastAddress)
        RequestSimulcastInit();
    if (msg.kw == KeyDelPPShiftable)
        panelState().showLevelOfKeyer();
    if (msg.kw != NumShiftButtons)
        return;
    const Stored<u32> mode = record<TCpEnvironment>().numShiftButtons != 0 ? 2 : 0;
    CCommandSender().Send(TO_SELF, AC_EVENT, CMpCpPersonalSettings::ADDRESS,
                          CMpCpPersonalSettings::BusLevelDelDefaultAssignment, mode);
}

// --- for the shell -------------------------------------------------------------------------------------------------

static void showCalibration(const TCpEnvironment& e)
{
    for (int i = 0; const TCpEnvironment::Fader& fader : e.faderAdjust)
        io::printf("FD%d : lower=0x%-4.4x upper=0x%-4.4x chk=0x%-4.4x adj=%d\n", i++, fader.lower & 0xFFFF,
                   fader.upper & 0xFFFF, fader.checksum & 0xFFFF, fader.adjusted);
    for (int i = 0; i < 3; ++i)
        io::printf("Joystick%c : min=0x%-4.4x mid=0x%-4.4x max=0x%-4.4x chk=0x%-4.4x adj=%d\n", "XYZ"[i],
                   e.joystickMin[i] & 0xFFFF, e.joystickMid[i] & 0xFFFF, e.joystickMax[i] & 0xFFFF,
                   e.joystickChecksum[i] & 0xFFFF, e.joystickAdjusted);
}

static void showKeys(const TCpEnvironment& e)
{
    static constexpr const char* rows[] = {"PP ", "ME1", "ME2", "ME3"};
    const auto show = [](std::span<const u8> functions) {
        for (int i = 0; const u8 function : functions)
            io::printf("[%d]=%-2.2x, ", i++, function);
        io::printf("\n");
    };
    io::printf("upkFunctions :\n");
    for (int row = 0; row < 4; ++row) {
        io::printf("%s : ", rows[row]);
        show(e.upkFunctions[row]);
    }
    io::printf("Non-ME:\n");
    show(e.nonMEUpkFunctions);
    for (int row = 0; row < 4; ++row)
        io::printf("xbarMemoEnabled%s=%d\n", EnvironmentLines::ROWS[row].data(), e.xbarMemoEnabled[row]);
}

static void showDelegations(const TCpEnvironment& e)
{
    static constexpr const char *mes[] = {"PP ", "ME1", "ME2", "ME3", "MEh", "   "},
                                *rows[] = {"PP:  ", "ME1: ", "ME2: ", "ME3: ", "YMP: "};
    io::printf("DSK Delegation = ");
    for (const u8 choice : e.dskDelegation)
        io::printf("%d ", choice);
    io::printf("\nME Del Button Assignment:\n");
    for (int row = 4; row >= 0; --row) {
        const auto name = [&](int button) { return mes[std::min<int>(e.meDelAssignment[row][button], 5)]; };
        io::printf("%s%s %s %s %s\n", rows[row], name(0), name(1), name(2), name(3));
    }
}

bool CMpCpEnvironment::OnShowState()
{
    const TCpEnvironment& e = record<TCpEnvironment>();
    io::printf("CMpCpEnvironment\n*******************************************\n@state               =%p\n",
               static_cast<const void*>(&e));
    io::printf(
        "pgmPstMode           =%d\ncutRight             =%d\nnumShiftButtons      =%d\nppDskTransDelMode    =%d\n"
        "gangModeSelectionMode=%d\nsimulcastMode        =%d\nsimulcastMainframeAddress=%d\n"
        "EnableDskDelegation  =%d\nKeyDel1234           =%d\nKeyDelPPShiftable    =%d\n",
        e.pgmPstMode, e.cutRight, e.numShiftButtons, e.ppDskTransDelMode, e.gangModeSelectionMode, simulcast.mode,
        e.simulcastAddr, e.enableDskDelegation, e.keyDel1234, e.keyDelPPShiftable);
    showCalibration(e);
    showKeys(e);
    showDelegations(e);
    return true;
}
