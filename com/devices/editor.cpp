/*
 * Keeps what an editor's numbers for M/Es, aux buses and sources mean. Source maps exist at two
 * levels: one shared map for each family of editors, and a copy in the application record of each
 * CVsdCtl. The shared maps start with built-in numbers, and load overwrites single entries from a
 * file. AssignInputMap copies from them into a record, so a later load doesn't reach copies made
 * before. Messages change the record through the keyword rows, and the text lines describe the
 * same fields for the application's file.
 */
#include "com/devices/editor.h"

#include "com/core/text.h"
#include "com/messages/check_result.h"
#include "com/settings/parser.h"
#include "platform/io/io.h"
#include "platform/kernel/shell.h"

#include <algorithm>
#include <memory>

// --- what the numbers of editors mean --------------------------------------------------------------------------------

struct FamilyMap {
    const char* file;
    // Source 37 is bit 5 of the second word, as 37 = 32 + 5.
    u32 marked[3];  // a bit for each source that the family knows
    std::array<u8, EditorInputMap::SOURCES> inputs;
};

// The starting point of all families: source n is input n.
static constexpr auto sameNumbers = [] {
    std::array<u8, EditorInputMap::SOURCES> inputs{};
    for (u8 i = 0; i < inputs.size(); ++i)
        inputs[i] = i;
    return inputs;
}();

// The rows must stand in the order of Family, which indexes them. They aren't constant, since load
// writes into them. NATIVE has no marks, so a partial reset from it changes nothing.
static std::array<FamilyMap, EditorInputMap::FAMILIES> maps = [] {
    std::array<FamilyMap, EditorInputMap::FAMILIES> all{
        FamilyMap{"/flash/native.map", {}, sameNumbers},
        FamilyMap{"/flash/hxl100.map", {0x3FF, 0, 0}, sameNumbers},
        FamilyMap{"/flash/hxl200.map", {0x1FFFFFF, 0xFFFFF0E2, 0xFF}, sameNumbers},
    };
    all[EditorInputMap::HXL100].inputs[9] = 0x90;
    auto& hxl200 = all[EditorInputMap::HXL200].inputs;
    for (const auto& [source, input] :
         {std::pair{21, 0xA1}, {22, 0xA2}, {23, 0xD0}, {24, 0xA0}, {33, 0xA3}, {37, 0x90}, {38, 0x91}, {39, 0x92}})
        hxl200[static_cast<std::size_t>(source)] = static_cast<u8>(input);
    // 48 becomes 21, and so on up to 75, which becomes 48.
    for (u8 source = 48; source <= 75; ++source)
        hxl200[source] = source - 27;
    return all;
}();

// The span is the shared map itself, not a copy: a write through it holds for whoever reads that
// family next.
std::span<u8, EditorInputMap::SOURCES> EditorInputMap::of(Family family) { return maps[family].inputs; }

bool EditorInputMap::isMarked(Family family, int source)
{
    // % binds before >>, and >> before &. For source 37 of HXL200, 0xFFFFF0E2 >> 5 & 1 is 1; for
    // source 36 it is 0.
    return (maps[family].marked[source / 32] >> source % 32 & 1) != 0;
}

// Decimal, or hexadecimal after "0x". -1: it is no number.
static int numberIn(std::string_view word)
{
    const bool isHex = word.starts_with("0x");
    // Copied because strtol needs a zero at the end; at most eight characters are read.
    const std::string digits(word.substr(isHex ? 2 : 0, 8));
    char* end = nullptr;
    const long number = std::strtol(digits.c_str(), &end, isHex ? 16 : 10);
    // Without digits, or with a negative number, the result is -1. A large number is held at
    // 0xFFFF, which is still above what load accepts, so it is reported as out of range.
    return end != digits.c_str() ? static_cast<int>(std::clamp<long>(number, -1, 0xFFFF)) : -1;
}

static std::string_view takeWord(std::string_view& text, std::string_view separators)
{
    // If nothing but separators is left, the search gives npos; min turns that into the length,
    // since remove_prefix must not go past the end. The word is then empty.
    text.remove_prefix(std::min(text.find_first_not_of(separators), text.size()));
    const std::string_view word = text.substr(0, text.find_first_of(separators));
    text.remove_prefix(word.size());
    return word;
}

bool EditorInputMap::load(const char* file, Family family)
{
    // '-' and '>' part the numbers as blanks do, so "9 -> 0x90" yields 9 and 0x90. The largest
    // input that a line may name is 0xFE, because 0xFF means no input.
    constexpr std::string_view BLANKS = " \t\r\n\v\f", BETWEEN = " -:>\t\r\n";
    constexpr int LAST_INPUT = NO_INPUT - 1;
    const std::unique_ptr<FILE, io::Closer> source(io::fopen(file, "r"));
    if (source == nullptr)
        return false;
    char buffer[128];
    // A line and its newline must fit in 127 characters; a longer one comes in pieces, each taken
    // and counted as a line.
    for (int number = 1; std::fgets(buffer, sizeof buffer, source.get()) != nullptr; ++number) {
        std::string_view line = buffer;
        line = line.substr(0, line.find('#'));
        const std::string_view keyword = takeWord(line, BLANKS);
        if (keyword.empty())
            continue;
        if (keyword != "map") {
            io::printf("unknown keyword %s in line %d (skipping line)\n", std::string(keyword).c_str(), number);
            continue;
        }
        // takeWord shortens the line, so the place must be read before the input.
        const int place = numberIn(takeWord(line, BETWEEN)), input = numberIn(takeWord(line, BETWEEN));
        if (place < 0 || input < 0)
            io::printf("parse error in line %d\n", number);
        else if (place >= SOURCES || input > LAST_INPUT)
            io::printf("index out of range (line %d)\n", number);
        else
            of(family)[static_cast<std::size_t>(place)] = static_cast<u8>(input);
    }
    // Tells that the file was there, not that its lines were good. Bad lines are skipped, and
    // sources without a line keep their input.
    return true;
}

static void LoadVSDInputMappings(bool force)
{
    // Without force the files are read once. The flag is set even if none was there, and a forced
    // reload lays the files over the present maps, not over the built-in ones.
    static bool isLoaded = false;
    for (int family = 0; family < EditorInputMap::FAMILIES && (force || !isLoaded); ++family)
        EditorInputMap::load(maps[static_cast<std::size_t>(family)].file, static_cast<EditorInputMap::Family>(family));
    isLoaded = true;
}
SHELL_COMMAND(LoadVSDInputMappings);

// --- rows --------------------------------------------------------------------------------------------------------

const KeywordTable& CVsdCtl::keywords()
{
    using E = TVsdCtlEnvironment;
    using A = TVsdCtlApplication;
    static constexpr u32 previewModes[] = {0, 1, 2, 3, 4, 0xFF}, mes[] = {0, 1, 2, 3, 4};
    // Serves both maps: the lowest value of the row's rule tells the handlers where counting
    // begins, at 0 for M/Es and at 1 for aux buses.
    static constexpr Special mapped{
        .manner = unmarked, .actuate = call<&CVsdCtl::setMapped>, .answer = call<&CVsdCtl::answerMapped>};
    // clang-format off
    static constexpr Keyword rows[] = {
        {Port,             AT(E, port),           range(0, 15)},
        {Type,             TEXT(E, type),         text(), "None", protocolName},
        {Delay,            AT(E, delay),          range(0, 255)},
        {OptionList,       protocolOptions},
        {SetOption,        AT(E, options),        anyBits,      0,      {unmarked}},
        {MeMapping,        AT(A, meMap),          range(0, 4),  {0, 1}, mapped},
        {AuxBusMapping,    AT(A, auxMap),         range(1, 48), {1, 1}, mapped},
        {InputMappingEnab, AT(A, isInputMapOn),   onOff},
        {InputMapping,     AT(A, inputMap),       range(0, 255), 0,     {.manner = unmarked, .actuate = call<&CVsdCtl::setInput>, .check = call<&CVsdCtl::checkInputs>}},
        {HxlDskMapping,    AT(A, dskMap),         oneOf(mes)},
        {AuxPvwMode,       AT(A, auxPreviewMode), oneOf(previewModes)},
        {Enable,           AT(TVsdCtl, enable),   onOff},
    };
    // clang-format on
    static constexpr KeywordTable table(records<TVsdCtl, E, A>(), rows, 17, usual, byRecord);
    return table;
}

// The editor's number and ours, both counted from the first value that the map may hold.
void CVsdCtl::setMapped(CVideoObjectMsg& msg, const Keyword& row)
{
    Reader data(msg.data);
    u8 number = 0, meaning = 0;
    const int first = static_cast<int>(row.rule.low);
    if (!msg.hasValue() || !data.take(number) || !data.take(meaning) || !row.rule.allows(number) ||
        !row.rule.allows(meaning))
        return msg.refuse();
    // For aux buses the pair 3, 7 puts 7 into auxMap[2]. The rule has held the number to 1..48,
    // which keeps the index within the 48 entries.
    store(row.field, number - first, meaning);
}

void CVsdCtl::answerMapped(CVideoObjectMsg& msg, const Keyword& row)
{
    const u8 first = static_cast<u8>(row.rule.low);
    // One answer for each entry, as the same pair that setMapped takes.
    for (u8 i = 0; i < row.field.count; ++i)
        answer(msg, std::array{static_cast<u8>(first + i), static_cast<u8>(value(row.field, i))});
}

void CVsdCtl::setInput(CVideoObjectMsg& msg, const Keyword& row)
{
    Reader data(msg.data);
    u8 source = 0, sent = 0;
    if (!msg.hasValue() || !data.take(source) || source >= EditorInputMap::SOURCES || !data.take(sent))
        return msg.refuse();
    const Number now = value(row.field, source);
    // NO_INPUT is stored as it is. Other values go through the rule, together with the present
    // value and whether the message is a step.
    store(row.field, source,
          sent == EditorInputMap::NO_INPUT ? sent : input(noInput).applied(now, sent, msg.isStep(), 1));
    feedbackBits.Reset(row.kw);
    // The value is read back, since what was stored may differ from what was sent.
    answer(msg, std::array<u8, 2>{source, static_cast<u8>(value(row.field, source))});
}

void CVsdCtl::checkInputs(CVideoObjectMsg& msg, const Keyword& row)
{
    // With andInit the whole native map is taken and the loop below is skipped, so the result is
    // sound. Otherwise an input that the rule doesn't list gives way to NO_INPUT and makes the
    // result unsound.
    if (msg.bfd.andInit)
        AssignInputMap(EditorInputMap::NATIVE, all);
    bool isSound = true;
    for (int i = 0; i < row.field.count && !msg.bfd.andInit; ++i)
        if (!input(noInput).lists(value(row.field, i))) {
            store(row.field, i, EditorInputMap::NO_INPUT);
            isSound = false;
        }
    msg.returnValue = checkResult(msg, isSound);
}

// --- sources -----------------------------------------------------------------------------------------------------

void CVsdCtl::AssignInputMap(EditorInputMap::Family family, Extent extent)
{
    // With markedOnes, HXL100 sets sources 0 to 9, the ten bits of 0x3FF, and leaves 10 to 79 as
    // they were.
    auto& own = record<TVsdCtlApplication>().inputMap;
    for (int source = 0; source < EditorInputMap::SOURCES; ++source)
        if (extent == all || EditorInputMap::isMarked(family, source))
            own[source] = EditorInputMap::of(family)[static_cast<std::size_t>(source)];
}

// --- in the application's file -----------------------------------------------------------------------------------

std::span<const TextLine> CVsdCtl::applicationLines(std::string_view file) const
{
    using A = TVsdCtlApplication;
    // Static, since the returned span points into it.
    static constexpr TextLine lines[] = {
        {"MeMap = %i", AT(A, meMap)},
        {"AuxMap = %i", AT(A, auxMap)},
        {"InputMapEnab = %x", AT(A, isInputMapOn)},
        {"Input# = %i", AT(A, inputMap[0]), {.repeated = {EditorInputMap::SOURCES, 1}}},
        {"DskMap = %x", AT(A, dskMap)},
        {"AuxPvwMode = %x", AT(A, auxPreviewMode)},
    };
    return file == "appli.ini" ? std::span(lines) : std::span<const TextLine>();
}

// --- for the shell -----------------------------------------------------------------------------------------------

bool CVsdCtl::OnShowState()
{
    // Not zero, so printOptions leaves out the line with the overall mask.
    constexpr u32 HOST_OPTIONS = 0x80000000;
    const TVsdCtlEnvironment& e = record<TVsdCtlEnvironment>();
    const TVsdCtlApplication& a = record<TVsdCtlApplication>();
    const auto map = [](const char* name, std::span<const u8> values) {
        io::printf("\n %s =", name);
        for (const u8 value : values)
            io::printf(" %02x", value);
    };
    io::printf(
        "\n----------------- VsdCtl state ----------------------\n name = '%s'\n type = '%s', port = %d, delay = %d",
        GetName(), std::string(textIn(e.type)).c_str(), e.port, e.delay);
    map("ME map", a.meMap);
    map("aux map", a.auxMap);
    map(a.isInputMapOn != 0 ? "input map (enabled)" : "input map (disabled)", a.inputMap);
    io::printf("\n DSK map = %d, aux preview mode = %d", a.dskMap, a.auxPreviewMode);
    // The shared maps follow the editor's own, so that the two levels can be compared.
    map("native", EditorInputMap::of(EditorInputMap::NATIVE));
    map("HXL100", EditorInputMap::of(EditorInputMap::HXL100));
    map("HXL200", EditorInputMap::of(EditorInputMap::HXL200));
    printOptions(HOST_OPTIONS, e.options, e.optionsVersion);
    printProtocols("Protokolle");
    return true;
}
