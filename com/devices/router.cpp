#include "com/devices/router.h"

#include "com/core/database.h"
#include "com/core/text.h"
#include "com/logs/error_log.h"
#include "com/messages/check_result.h"
#include "com/settings/parser.h"
#include "platform/io/io.h"
#include "platform/kernel/shell.h"

#include <algorithm>

static constexpr std::size_t NAME_SIZE = sizeof *TExtAuxBusApplication::names;

// --- the router --------------------------------------------------------------------------------------------------

const KeywordTable& CExtAuxBus::keywords()
{
    using E = TExtAuxBusEnvironment;
    static constexpr Special within{.actuate = call<&CExtAuxBus::setWithin>};
    // clang-format off
    static constexpr Keyword rows[] = {
        {Port,         AT(E, port),              range(0, 15)},
        {Type,         TEXT(E, type),            text(),        "None", protocolName},
        {Output,       AT(E, output),            range(0, 255), 0, within},
        {AuxName,      {.manner = unmarked, .actuate = call<&CExtAuxBus::takeNames>}},
        {Level,        AT(E, level),             range(0, 255), 0, within},
        {OutputCount,  {.actuate = call<&CExtAuxBus::setCount>, .at = AT(TCounts, outputs)}},
        {LevelCount,   {.actuate = call<&CExtAuxBus::setCount>, .at = AT(TCounts, levels)}},
        {AuxAudio,     {.manner = unmarked, .actuate = call<&CExtAuxBus::takeAudioNames>}},
        {AudioEnable,  AT(TCounts, isAudioOn),   onOff,         0, {.manner = unmarked, .actuate = call<&CExtAuxBus::enableAudio>}},
        {AuxNameBlock, {.manner = unmarked, .actuate = call<&CExtAuxBus::takeNameBlock>}},
        {OptionList,   protocolOptions},
        {SetOption,    AT(E, options),           anyBits,       0, {unmarked}},
    };
    // clang-format on
    static constexpr KeywordTable table(records<E, TCounts>(), rows, 35, usual, byRecord);
    return table;
}

CExtAuxBus::CExtAuxBus() : CVideoObject(keywords())
{
    bind(State::own, {reinterpret_cast<u8*>(&counts), sizeof counts});
}

CMessageTarget::Limits CExtAuxBus::limits(const Keyword& row, int number) const
{
    if (row.special.actuate != call<&CExtAuxBus::setWithin>)
        return CVideoObject::limits(row, number);
    return {0, static_cast<double>(row.kw == Output ? counts.outputs : counts.levels)};
}

// An output or level of a bus: the router says how many there are.
void CExtAuxBus::setWithin(CVideoObjectMsg& msg, const Keyword& row)
{
    Reader data(msg.data);
    u8 bus = 0;
    if (!data.take(bus) || bus >= ROUTER_BUSES)
        return msg.refuse();
    Keyword limited = row;
    limited.rule = range(0, static_cast<Number>(limits(row, bus).high));
    apply(limited, msg, data, bus);
    traceFrom(1, "CExtAuxBus::KwAuxAudio Before SendAllName\r");  // that is its text for outputs too
}

// The buses keep what they have: a router that starts has no outputs for a while, and the mainframe keeps them too.
void CExtAuxBus::setCount(CVideoObjectMsg& msg, const Keyword& row)
{
    constexpr u8 UNKNOWN = 255;
    u8 count = 0;
    if (!msg.hasValue() || !Reader(msg.data).take(count))
        return msg.refuse();
    if (count != UNKNOWN)
        store(row.place(), 0, count);
}

static void copyNames(Reader data, std::span<u8[NAME_SIZE]> to)
{
    for (u8(&name)[NAME_SIZE] : to)
        if (const auto sent = data.takeBytes(NAME_SIZE); !sent.empty())
            storeTerminated(name, terminatedIn(sent));
}

// One message for each bus, then one with a number that is none.
void CExtAuxBus::takeNames(CVideoObjectMsg& msg, const Keyword&)
{
    Reader data(msg.data);
    u8 bus = 0;
    if (!data.take(bus) || bus >= ROUTER_BUSES)
        return;
    if (bus == 0)
        counts.levels = std::max<u8>(counts.levels, 1);
    names.resize(ROUTER_BUSES);
    copyNames(data, names[bus].names);
}

void CExtAuxBus::takeAudioNames(CVideoObjectMsg& msg, const Keyword&)
{
    const auto isBus = [](u8 co) {
        return co == 0 || (co >= FIRST_ROUTER_BUS && co < FIRST_ROUTER_BUS + ROUTER_BUSES);
    };
    Reader data(msg.data);
    std::array<u8, 2> buses{};
    traceFrom(1, "CExtAuxBus::KwAuxAudio Before if\r");
    if (!data.take(buses) || !std::ranges::all_of(buses, isBus))
        return;
    traceFrom(1, "CExtAuxBus::KwAuxAudio Before memcpy\r");
    std::ranges::copy(buses, counts.audioBuses);
    copyNames(data, audioNames.names);
}

// Only 1 switches it on.
void CExtAuxBus::enableAudio(CVideoObjectMsg& msg, const Keyword&)
{
    u8 flag = 0;
    if (!msg.hasValue() || !Reader(msg.data).take(flag))
        return msg.refuse();
    counts.isAudioOn = flag == 1;
}

// The same names for several buses, a bit for each. A router without levels has them on all buses.
void CExtAuxBus::takeNameBlock(CVideoObjectMsg& msg, const Keyword&)
{
    Reader data(msg.data);
    const u32 buses = data.take<u32>();
    const std::size_t first = data.take<u16>(), count = data.take<u16>();
    if (data.rest().empty() || first >= ROUTER_SOURCES)
        return;
    const auto copyTo = [=](TExtAuxBusApplication& all) {
        copyNames(data, std::span(all.names).subspan(first, std::min(count, ROUTER_SOURCES - first)));
    };
    names.resize(ROUTER_BUSES);
    for (std::size_t bus = 0; bus < names.size(); ++bus)
        if ((buses >> bus & 1) != 0)
            copyTo(names[bus]);
    copyTo(commonNames);
}

std::optional<std::string_view> CExtAuxBus::nameOf(int bus, int source) const
{
    if (bus < 0 || bus >= ROUTER_BUSES)
        return {};
    traceFrom(1, "CExtAuxBus::IsAudio %x\r", counts.isAudioOn);
    if (counts.isAudioOn != 0 && traces(TRACE_STEPS)) {
        const std::string first(terminatedIn(audioNames.names[0])), second(terminatedIn(audioNames.names[1]));
        DebugPrint("CExtAuxBus::InputAudio co1:%x co2:%x\r", counts.audioBuses[0], counts.audioBuses[1]);
        DebugPrint("CExtAuxBus::InputAudio na1:%s na2:%s\r", first.c_str(), second.c_str());
    }
    if (counts.isAudioOn != 0 && std::ranges::count(counts.audioBuses, FIRST_ROUTER_BUS + bus) != 0)
        return terminatedIn(audioNames.names[source]);
    if (counts.levels != 0 && !names.empty())
        return terminatedIn(names[static_cast<std::size_t>(bus)].names[source]);
    const std::string_view common = terminatedIn(commonNames.names[source]);
    return common.empty() ? std::optional<std::string_view>() : common;
}

void CExtAuxBus::forgetNameOf(int source) { storeTerminated(commonNames.names[source], ""); }

static void printNames(const TExtAuxBusApplication& all)
{
    for (int source = 0; source < ROUTER_SOURCES; ++source)
        if (const std::string_view name = terminatedIn(all.names[source]); !name.empty())
            io::printf(" %d: %.*s", source + 1, static_cast<int>(name.size()), name.data());
}

bool CExtAuxBus::OnShowState()
{
    const TExtAuxBusEnvironment& e = record<TExtAuxBusEnvironment>();
    const std::string_view type = textIn(e.type);
    io::printf("\n----------------- ExtAuxBus state ----------------------\n type = '%.*s', port = %d",
               static_cast<int>(type.size()), type.data(), e.port);
    printOptions(0, e.options, e.optionsVersion);
    for (int bus = 0; bus < ROUTER_BUSES; ++bus)
        io::printf("\n%2d.ExtAuxBus = %#x, Level = = %#x", bus + 1, e.output[bus], e.level[bus]);
    io::printf(" \n\nNumber of outputs = %d, Number of levels = %d\n", counts.outputs, counts.levels);
    for (int bus = 0; const TExtAuxBusApplication& own : names) {
        io::printf("\n bus %d", ++bus);
        printNames(own);
    }
    io::printf("\n ExtAuxBusAudio = 1: %x, 2: %x enable %x\n", counts.audioBuses[0], counts.audioBuses[1],
               counts.isAudioOn);
    printNames(audioNames);
    io::printf("\n\n");
    printProtocols();
    return true;
}

static void ShowTestAux() {}  // there is no more to show, but service scripts call it
SHELL_COMMAND(ShowTestAux);

// Nothing is sent to the router.
static void SendTestAux(int mode, char port, const char* name)
{
    if (mode == 1)
        io::printf("\n port %x \n", port);
    if (mode == 2)
        io::printf("\n name %s \n", name);
}
SHELL_COMMAND(SendTestAux);

// --- the names of its sources ------------------------------------------------------------------------------------

const KeywordTable& CExtAuxBusName::keywords()
{
    static constexpr Keyword rows[] = {
        {Name,
         {.actuate = call<&CExtAuxBusName::setName>,
          .check = call<&CExtAuxBusName::checkNames>,
          .answer = call<&CExtAuxBusName::answerNames>,
          .letter = 'A'}},
    };
    static constexpr KeywordTable table(records<TExtAuxBusApplication>(), rows, 16, usual, byRecord);
    return table;
}

void CExtAuxBusName::setName(CVideoObjectMsg& msg, const Keyword&)
{
    Reader data(msg.data);
    u8 source = 0;
    if (!msg.hasValue() || !data.take(source) || source < 1 || source > ROUTER_SOURCES || data.rest().empty())
        return msg.refuse();
    storeTerminated(record<TExtAuxBusApplication>().names[source - 1], data.takeText());
    if (CExtAuxBus* const router = CDataBase::GetInstance()->GetEntry(CExtAuxBus::ADDRESS))
        router->forgetNameOf(source - 1);
}

void CExtAuxBusName::answerNames(CVideoObjectMsg& msg, const Keyword&)
{
    for (u8 source = 1; const auto& name : record<TExtAuxBusApplication>().names) {
        std::array<u8, 2 + NAME_SIZE> data;
        Writer writer(data);
        writer.put(source++);
        writer.putText(terminatedIn(name));
        answer(msg, writer.written());
    }
}

void CExtAuxBusName::checkNames(CVideoObjectMsg& msg, const Keyword&)
{
    bool isSound = true;
    for (int number = 0; u8(&name)[NAME_SIZE] : record<TExtAuxBusApplication>().names) {
        traceFrom(3, "\n first check it %x %x %x %x %x \n", name[0], name[1], name[2], name[3], name[4]);
        isSound &= repairTerminated(name);
        if (msg.bfd.andInit)
            storeTerminated(name, "EX" + std::to_string(number));
        traceFrom(3, "\n check it %x %x %x %x %x \n", name[0], name[1], name[2], name[3], name[4]);
        ++number;
    }
    msg.returnValue = checkResult(msg, isSound);
}

std::string_view CExtAuxBusName::GetInputName(int bus, int source) const
{
    if (source < 0 || source >= ROUTER_SOURCES)
        return {};
    const CExtAuxBus* const router = CDataBase::GetInstance()->GetEntry(CExtAuxBus::ADDRESS);
    const auto own = router != nullptr ? router->nameOf(bus, source) : std::nullopt;
    return own ? *own : terminatedIn(record<TExtAuxBusApplication>().names[source]);
}

std::span<const TextLine> CExtAuxBusName::applicationLines(std::string_view file) const
{
    static constexpr TextLine lines[] = {
        {"ExtAuxSourceName# = \"%s\"",
         TEXT(TExtAuxBusApplication, names[0]),
         {.repeated = {ROUTER_SOURCES, NAME_SIZE}, .isTerminated = true}},
    };
    return file == "appli.ini" ? std::span(lines) : std::span<const TextLine>();
}

// --- its buses ---------------------------------------------------------------------------------------------------

const KeywordTable& CExtAuxBusCom::keywords()
{
    // clang-format off
    static constexpr Keyword rows[] = {
        {SetRouter, AT(TExtAuxBusComState, source), range(0, ROUTER_SOURCES), 0, {.check = call<&CExtAuxBusCom::checkSource>}},
    };
    // clang-format on
    static constexpr KeywordTable table(records<TExtAuxBusComState>(), rows, 16, usual, byRecord);
    return table;
}

// Another router may have had more sources.
void CExtAuxBusCom::checkSource(CVideoObjectMsg& msg, const Keyword&)
{
    u8& source = record<TExtAuxBusComState>().source;
    source = msg.bfd.andInit ? u8{0} : std::min<u8>(source, ROUTER_SOURCES);
    msg.returnValue = CHK_OK;
}

bool CExtAuxBusCom::CheckStateDataConsistence(bool)
{
    std::ranges::fill(std::span(record<TExtAuxBusComState>().reserved).last(4), u8{0});
    return true;
}

bool CExtAuxBusCom::OnShowState()
{
    io::printf("active Button %x\n", record<TExtAuxBusComState>().source);
    return true;
}

// --- a second router ---------------------------------------------------------------------------------------------

const KeywordTable& CXBar::keywords()
{
    using E = TXBarEnvironment;
    // clang-format off
    static constexpr Keyword rows[] = {
        {Port,       AT(E, port),    range(0, 2), 0, {.actuate = call<&CXBar::setPort>}},
        {Type,       TEXT(E, type),  text(),      "None", protocolName},
        {OptionList, protocolOptions},
        {SetOption,  AT(E, options), anyBits,     0, {unmarked}},
    };
    // clang-format on
    static constexpr KeywordTable table(records<E>(), rows, 8, usual, byRecord);
    return table;
}

// The menu offers the first ports alone. The mainframe may set another one, which stays until the next check.
void CXBar::setPort(CVideoObjectMsg& msg, const Keyword& row)
{
    Keyword limited = row;
    if (msg.argumentClass == AC_ANSWER)
        limited.rule = range(0, 15);
    Reader data(msg.data);
    apply(limited, msg, data);
}

bool CXBar::OnShowState()
{
    const TXBarEnvironment& e = record<TXBarEnvironment>();
    const std::string_view type = textIn(e.type);
    io::printf("\n----------------- XBar state ----------------------\n name = '%s', type = '%.*s', port = %d",
               GetName(), static_cast<int>(type.size()), type.data(), e.port);
    printOptions(0, e.options, e.optionsVersion);
    constexpr int INPUTS = 96;
    io::printf("\n----------------- Inputs -----------------------");
    for (int input = 0; input < INPUTS; ++input)  // which of them come from this router, the mainframe alone knows
        io::printf("\n VideoInput internal");
    io::printf("\n");
    printProtocols();
    return true;
}

static void ShowTest()
{
    if (CXBar* const router = CDataBase::GetInstance()->GetEntry(CXBar::ADDRESS))
        router->OnShowState();
}
SHELL_COMMAND(ShowTest);
