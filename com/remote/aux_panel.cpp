// What an aux control panel is set to. aux_panel_keys.cpp has its keys and lamps.

#include "com/remote/aux_panel.h"

#include "com/core/database.h"
#include "com/core/event_manager.h"
#include "com/core/low32.h"
#include "com/core/panel.h"
#include "com/memory/memory.h"
#include "com/messages/check_result.h"
#include "com/remote/sources.h"
#include "com/settings/application_record.h"
#include "com/settings/application_settings.h"
#include "com/settings/parser.h"
#include "com/settings/settings.h"
#include "platform/io/io.h"

#include <algorithm>

const KeywordTable& CAuxCp::keywords()
{
    using T = TAuxPanel;
    using E = TAuxPanelEnvironment;
    // clang-format off
    static constexpr Keyword rows[] = {
        {Port,            AT(E, port),         range(0, 2),  0, {.manner = answered, .on = 1, .actuate = call<&CAuxCp::setPort>}},
        {Port,            AT(E, port),         range(0, 15), 0, {.on = 2}},
        {Type,            {.manner = answered, .actuate = call<&CAuxCp::setProtocol>, .answer = call<&CAuxCp::answerProtocol>,
                          .at = TEXT(E, protocol)}},
        {MpkAddr,         {.manner = answered, .actuate = call<&CAuxCp::setMpkAddress>,
                          .answer = call<&CAuxCp::answerMpkAddress>, .at = AT(E, mpkAddress).each(2, 0)}},  // there is one, which the menu names twice
        {DelegationFunct, {.manner = answered, .actuate = call<&CAuxCp::setDelegation>,
                          .check = call<&CAuxCp::checkDelegations>, .answer = call<&CAuxCp::answerDelegations>,
                          .at = AT(A, delegations[0].function).each(A::DELEGATIONS, sizeof *A::delegations)}},
        {Assign,          AT(A, inputs),       input(plainInputs | noInput), 0,
                          {.manner = answered, .check = call<&CAuxCp::checkInputs>}},
        {ResetAssign,     {.manner = answered, .actuate = call<&CAuxCp::resetInputs>, .answer = call<&CAuxCp::answerMarked>,
                          .alsoMarks = {Assign}}},
        {Enable,          AT(T, enabled),      onOff,        0, {.manner = answered}},
        {NoOfKeys,        AT(E, inputKeys).each(3, 1), range(0, 100), 0, {.manner = answered,
                          .actuate = takesAll, .check = unchecked, .letter = 'O'}},
        {SetLamp,         {.actuate = call<&CAuxCp::setLamps>}},
        {Button,          {.manner = answered, .answer = call<&CAuxCp::answerLamp>}},
    };
    // clang-format on
    static constexpr KeywordTable table(records<T, E, A>(), rows, LAST_KW_AUXCP, usual, byRecord);
    return table;
}

std::span<const Setting> CAuxCp::settings() const
{
    using E = TAuxPanelEnvironment;
    static constexpr Setting all[] = {
        {"Type", TEXT(E, protocol), words("None")},
        {"Port", AT(E, port), decimal(0, 6)},
        {"MpkAddr", AT(E, mpkAddress), hexadecimal(0, 0xFFFFFFFF)},
        {"InputKeys", AT(E, inputKeys), decimal(0, 100)},
        {"DelegationKeys", AT(E, delegationKeys), decimal(0, 10)},
        {"InputKeyOffset", AT(E, inputKeyOffset), decimal(0, 100)},
    };
    return all;
}

std::span<const TextLine> CAuxCp::applicationLines(std::string_view) const
{
    static constexpr Field delegation[] = {AT(A, delegations[0].function), AT(A, delegations[0].cd),
                                           AT(A, delegations[0].co), AT(A, delegations[0].kw)};
    static constexpr TextLine lines[] = {
        {"Delegation# = \"0x%02x 0x%02x 0x%02x 0x%02x\"",
         delegation,
         {.repeated = {A::DELEGATIONS, sizeof *A::delegations}}},
        {"Key# = %d", AT(A, inputs[0]), {.repeated = {A::INPUTS, 1}}},
    };
    return lines;
}

bool CAuxCp::Init(TCmdDestObj newAddress)
{
    const bool result = CRseSession::Init(newAddress);
    TAuxPanelEnvironment& settings = record<TAuxPanelEnvironment>();
    settings.inputKeys = settings.delegationKeys = settings.inputKeyOffset = 0;  // until the device reports them
    if (TAuxPanel& state = record<TAuxPanel>(); state.page > 2)
        state.page = 0;
    current.fill(UNKNOWN);
    CEventManager::GetInstance()->CallByEvent(EV_APPLICATION_SETTINGS, {this, &CAuxCp::applySettings});
    return result;
}

// The application says whether aux control panels work at all.
void CAuxCp::applySettings(Arg application, Arg settings, Arg)
{
    traceFrom(1, "%s:Application%x Settings changed: p=%p\n", GetName(), static_cast<unsigned>(application),
              reinterpret_cast<const void*>(settings));
    if (takeSwitch(*this, application, &TAppSet::auxEnable, record<TAuxPanel>().enabled))
        feedbackBits.Set(Enable);
}

// Keyword 0: all settings are new, as after the load of an application.
void CAuxCp::drive(const CVideoObjectMsg& msg)
{
    if (msg.kw == 0 && physicalDelegations != 0)
        fitDelegations();
    if (msg.kw == 0)
        followDelegations();
    if (msg.kw == 0 || msg.kw == DelegationFunct)
        delegationLamps.fill(0);  // a key that has lost its function has nobody else who switches its lamp off
    if (msg.kw == 0 || msg.kw == Assign || msg.kw == DelegationFunct || msg.kw == ResetAssign)
        UpdateLamps();
}

void CAuxCp::setMpkAddress(CVideoObjectMsg& msg, const Keyword& row)
{
    Reader data(msg.data);
    Stored<u32> sent;
    if (data.take<u8>() != 0 || !data.take(sent))
        return msg.refuse();
    msg.changed = value(row.special.at) != sent;
    store(row.special.at, 0, sent);
    if (msg.changed)
        sendAddress();
}

void CAuxCp::answerMpkAddress(CVideoObjectMsg& msg, const Keyword& row)
{
    std::array<u8, 5> data{};
    std::ranges::copy(bytes(row.special.at), data.begin() + 1);
    answer(msg, data);
}

// --- what the keys do --------------------------------------------------------------------------------------------

void CAuxCp::checkDelegations(CVideoObjectMsg& msg, const Keyword&)
{
    A& settings = record<A>();
    for (TAuxPanelDelegation& delegation : settings.delegations)
        if (msg.bfd.andInit || delegation.function > WITHOUT_FUNCTION)
            delegation.function = NOT_DELEGATED;
    leavePagesWithoutKey(A::DELEGATIONS);
    msg.returnValue = checkResult(msg);
}

void CAuxCp::answerDelegations(CVideoObjectMsg& msg, const Keyword&)
{
    for (u8 i = 0; const TAuxPanelDelegation& delegation : record<A>().delegations)
        answer(msg, std::array<u8, 5>{i++, delegation.function, delegation.cd, delegation.co, delegation.kw});
}

// The inputs of the switcher's frame first, then its own signals.
static constexpr auto USUAL_INPUTS = [] {
    constexpr u8 FRAME = 49;
    constexpr u8 OWN[] = {0x89, 0x8A, 0x8B, 0x8C, 0x90, 0x91, 0x92, 0xF0, 0xA0, 0xD0, 0xA1, 0xA2, 0xA3,
                          0xB0, 0xB1, 0xB2, 0xB3, 0xFF, 0xFF, 0xFF, 0xFF, 0xE0, 0xE1, 0xE2, 0xE3, 0xE4,
                          0xE5, 0xE6, 0xE7, 0xE8, 0xE9, 0xEA, 0xEB, 0xEC, 0xED, 0xEE, 0xEF};
    std::array<u8, TAuxPanelApplication::INPUTS> inputs{};
    inputs.fill(TAuxPanelApplication::NO_INPUT);
    for (u8 key = 0; key < FRAME; ++key)
        inputs[key] = key;
    std::ranges::copy(OWN, inputs.begin() + FRAME);
    return inputs;
}();

void CAuxCp::checkInputs(CVideoObjectMsg& msg, const Keyword& row)
{
    auto& inputs = record<A>().inputs;
    if (msg.bfd.andInit)
        std::ranges::copy(USUAL_INPUTS, inputs);
    for (std::size_t key = 0; key < std::size(inputs); ++key)
        if (inputs[key] != USUAL_INPUTS[key] && !row.rule.allows(inputs[key]))
            inputs[key] = A::NO_INPUT;
    msg.returnValue = checkResult(msg);
}

void CAuxCp::resetInputs(CVideoObjectMsg& msg, const Keyword&)
{
    enum : u8 { USUAL, LIKE_BUSES = 2, LIKE_AUX_BUSES, NO_INPUTS = 0xFF };
    constexpr int DEFAULT_BUS = 0x300, DEFAULT_AUX_BUS = 0x301;
    const u8 like = Reader(msg.data).take<u8>();
    if (like == USUAL)
        std::ranges::copy(USUAL_INPUTS, record<A>().inputs);
    else if (like == LIKE_BUSES || like == LIKE_AUX_BUSES)
        thePanel->readInputs(like == LIKE_BUSES ? DEFAULT_BUS : DEFAULT_AUX_BUS, record<A>().inputs);
    else if (like == NO_INPUTS)
        std::ranges::fill(record<A>().inputs, A::NO_INPUT);
}

// --- for the shell -----------------------------------------------------------------------------------------------

template <class Values>
static void show(const char* title, const Values& values, const char* format)
{
    io::printf("%s", title);
    for (const auto value : values)
        io::printf(format, value);  // NOLINT: a number in one of three forms
}

bool CAuxCp::OnShowState()
{
    const TAuxPanelEnvironment& settings = record<TAuxPanelEnvironment>();
    const std::string_view type = protocolName();
    io::printf("\n----------------- AuxCp state ----------------------\n name = '%s', this = %#x"
               "\n----------------- Operational -----------------------\n ptOpAuxCp = %#x"
               "\n----------------- Environment -----------------------\n ptEnvAuxCp = %#x\n type = %d '%.*s'"
               "\n port = %#x\n mpkaddr = %#8X "
               "\n----------------- Application -----------------------\n ptAppAuxCp = %#x"
               "\n  delegation (current no of keys pysical/SP: %d/%d)\n no function qual1 qual2 qual3",
               GetName(), low32(this), low32(&record<TAuxPanel>()), low32(&settings), static_cast<int>(type.size()),
               static_cast<int>(type.size()), type.data(), settings.port, settings.mpkAddress + 0, low32(&record<A>()),
               physicalDelegations, settings.delegationKeys);
    for (int i = 0; const TAuxPanelDelegation& delegation : record<A>().delegations)
        io::printf("\n %2d    %2X     %2X    %2X    %2X", i++, delegation.function, delegation.cd, delegation.co,
                   delegation.kw);
    io::printf(
        "\n  input key assignment (current no of keys physical/logical, key offset internal/SP: %d/%d , %d/%d)\n",
        physicalInputs, settings.inputKeys, keysOfPage, settings.inputKeyOffset);
    show("", record<A>().inputs, "%2X ");
    io::printf("\n----------------- internals -----------------------\nkey offset: %d active delegation key: %d",
               keysOfPage * record<TAuxPanel>().page, record<TAuxPanel>().activeDelegation);
    printSources("\naux crosspoints:", CD_AUX_BUS, 1, 48);
    printSources("\nexternal aux crosspoints:", CD_AUX_BUS, 145, 15);
    printSources("\n ramrecoder crosspoints :", CD_RECORDER, 16, 6);
    printSources("\ndvx crosspoints Foreground:", CD_DVE, 16, 4);
    printSources("\ndvx crosspoints background:", CD_DVE, 16, 4, 10);
    printSourcesOfMes(std::size(BUSES_OF_ME));
    printSources("\nstores:", CD_VIDEO_STORE, 1, 6);
    io::printf("\time memos:");
    const auto showRegister = [](TCmdDestObj memory) {
        CMessageTarget* const object = CDataBase::GetInstance()->GetEntryMsgTarget(memory);
        const auto answers = object != nullptr ? object->answers(1) : std::vector<std::vector<u8>>();
        io::printf("%d ", !answers.empty() && !answers.back().empty() ? answers.back().back() : -1);
    };
    for (u8 me = CD_PP; me <= CD_HALF_ME; ++me)
        showRegister({me, CMemo::INSTANCE});
    showRegister({CD_MASTER_MEMORY, static_cast<u8>(GetApplication())});
    io::printf("\n----------------- KEY/LAMP STATUS -----------------------");
    show("\ndelegation keys: ", delegationStates, "%d ");
    show("\ndelegation lamps: ", delegationLamps, "%d ");
    show("\n  input keys :", inputStates, "%d ");
    show("\n  input lamps :", inputLamps, "%d ");
    return true;
}
