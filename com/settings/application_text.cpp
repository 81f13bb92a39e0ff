#include "com/settings/application_text.h"

#include "com/core/database.h"
#include "com/logs/error_log.h"

#include <algorithm>
#include <vector>

// --- what a row can't say ------------------------------------------------------------------------------------------

// A message that doesn't fit is none.
static void takeWholeBytes(const TextLine& line, std::string_view text, std::span<u8> record)
{
    const auto bytes = record.subspan(line.field.offset, line.field.count);
    std::ranges::fill(bytes, u8{0});
    if (!asserted(readNumbers(line, text, record), "FALSE"))
        std::ranges::fill(bytes, u8{0});
}

static void takeEvent(const TextLine& line, std::string_view text, std::span<u8> record)
{
    for (const Field& field : line.fields)
        std::ranges::fill(record.subspan(field.offset, field.size), u8{0});
    for (const Field& field : line.fields.subspan(1, 2))
        record[field.offset] = 0xFF;  // of no object
    readNumbers(line, text, record);
}

static void takeAddress(const TextLine& line, std::string_view text, std::span<u8> record)
{
    const auto bytes = record.subspan(line.field.offset, line.field.count);
    std::ranges::fill(bytes, u8{0});
    const bool isAddress = std::ranges::count(text, '.') == 3 && std::isdigit(static_cast<u8>(text.back())) != 0;
    if (isAddress && readNumbers(line, text, record))
        return;
    std::ranges::fill(bytes, u8{0});
    SYSTEM_ERROR("%s", line.key() == "ServerIP" ? "serverIpAddress illegal!" : "reportIpAddress illegal!");
}

// --- lines -------------------------------------------------------------------------------------------------------

using T = TAppSet;
static constexpr Choice autoColors[] = {{"Blue", 0}, {"Green", 1}}, alignModes[] = {{"Default", 0}, {"AlignMode1", 1}};
static constexpr TextRepeat EFFECTS{std::size(TAppSetDve{}.effects), sizeof(effectInfoType)};

static constexpr auto eventAt(Field event)
{
    const auto at = [&](std::size_t offset, u8 size) {
        return Field{static_cast<u16>(event.offset + offset), 1, size, event.state, size, false};
    };
    return std::to_array<Field>({at(offsetof(UCdCoPlus, code), 1), at(offsetof(UCdCoPlus, source), 1),
                                 at(offsetof(UCdCoPlus, source) + 1, 1), at(offsetof(UCdCoPlus, value1), 2),
                                 at(offsetof(UCdCoPlus, value2), 2)});
}
static constexpr auto trigger = eventAt(AT(TGPOApplication, trigger.source)),
                      represented = eventAt(AT(TGPOApplication, represented.source));

// clang-format off
static constexpr TextLine location[] = {
    {"Name = \"%s\"",              TEXT(T, name)},
    {"Path = \"%s\"",              TEXT(T, storageLocation)},
    {"ServerIP = \"%i.%i.%i.%i\"", bytesOf(AT(T, serverAddress)), {.take = takeAddress}},
    {"ReportIP = \"%i.%i.%i.%i\"", bytesOf(AT(T, reportAddress)), {.take = takeAddress}},
};

static constexpr TextLine globalSettings[] = {
    {"GpiEnable = %i",          AT(T, gpiEnable),         flag},
    {"EditEnable = %i",         AT(T, editEnable),        flag},
    {"VtrEnable = %i",          AT(T, vtrEnable),         flag},
    {"GpoEnable = %i",          AT(T, gpoEnable),         flag},
    {"ColorLimit = %i",         AT(T, colorLimit),        unsigned12},
    {"ColorLimitOn = %i",       AT(T, colorLimitOn),      flag},
    {"FieldDominance = %i",     AT(T, fieldDominance)},
    {"Format16To9 = %i",        AT(T, format16To9),       flag},
    {"AuxPvwBus = %i",          AT(T, auxPvwBus)},
    {"AuxPvwMode = %i",         AT(T, auxPvwMode),        flag},
    {"VIntervalBlack = %i",     AT(T, vIntervalBlack),    flag},
    {"ReplaceAsync = %i",       AT(T, replaceAsync),      flag},
    {"KeyMemoryAutoSave = %i",  AT(T, keyMemoryAutoSave), flag},
    {"AkaAutoColor = \"%s\";        (\"Blue\", \"Green\")",
                                AT(T, akaAutoColor),      {.choices = autoColors}},
    {"AkaAlignMode = \"%s\";   (\"Default\", \"AlignMode1\")",
                                AT(T, akaAlignMode),      {.choices = alignModes}},
    {"AuxEnable = %i",          AT(T, auxEnable),         flag},
    {"VIntervalBlackHD = \"0x%x 0x%x\" ;Bit0-> AUX1...AUX20, PP_Pgm, PP_Pvw, PP_Cln, ME1_Pgm...ME3_Cln <- Bit31, "
     "Bit32-> AUX21...AUX38",   AT(T, vIntervalBlackHD)},
    {"DskOptionEnable = %i",    AT(T, dskOptionEnable),   flag},
    {"NorvexPolymixMode = %i",  AT(T, norvexPolymixMode), flag},
    {"HalfMeCoupleMode = %i",   AT(T, halfMeCoupleMode)},
    {"HalfMeCoupledTo = %i",    AT(T, halfMeCoupledTo)},
    {"VideoStore_VKLevel = %i", AT(T, videoStore.vkLevel)},
};

template <Accepted assignment>  // of its effects
static constexpr TextLine dve[] = {
    {"\r\nEffectIdent# = \"%s\"",        TEXT(TAppSetDve, effects[0].identifier),   {.repeated = EFFECTS}},
    {"EffectAssign# = %i",               AT(TAppSetDve, effects[0].assignment),     assignment, {.repeated = EFFECTS}},
    {"Reverse# = %i",                    AT(TAppSetDve, effects[0].reverse),        flag, {.repeated = EFFECTS}},
    {"Start# = \"%02i:%02i:%02i:%02i\"", bytesOf(AT(TAppSetDve, effects[0].start)), {.repeated = EFFECTS}},
    {"End# = \"%02i:%02i:%02i:%02i\"",   bytesOf(AT(TAppSetDve, effects[0].end)),   {.repeated = EFFECTS}},
    {"\r\nAuxBusMap = %i",               AT(TAppSetDve, auxBusMap)},
    {"KeyBusCoupled = %i",               AT(TAppSetDve, keyBusCoupled),             flag},
};

using M = TMeMiscApplication;
static constexpr TextLine misc[] = {
    {"OperationMode = %i",       AT(M, operationMode)},
    {"ReentryFeed = %i",         AT(M, reEntryFeed)},
    {"DefaultPreview = %i",      AT(M, defaultPreview)},
    {"LookAheadPvw = %i",        AT(M, lookAheadPreview)},
    {"Clean2Out = %i",           AT(M, clean2Out)},
    {"KeyDrop = %i",             AT(M, keyDrop)},
    {"BlackPstAbort = %i",       AT(M, blackPstAbort),   flag},
    {"TransitionAbort = %i",     AT(M, transitionAbort), flag},
    {"FtbCancel = %i",           AT(M, ftbCancel),       flag},
    {"MeCoupleTo = %i",          AT(M, meCoupleTo)},
    {"MeCoupleSubstPgmPst = %i", AT(M, meCoupleSubstPgmPst)},
    {"MeCoupleSubstKey = %i",    AT(M, meCoupleSubstKey)},
    {"MeOutputConfig = %i",      AT(M, out)},
    {"AutoAbort = %i",           AT(M, autoAbort),       flag},
    {"EnableBusEvent = %i",      AT(M, enableBusEvent)},
    {"EnableCutBusEvent = %i",   AT(M, enableCutBusEvent)},
    {"CascadeAConfig = %i",      AT(M, cascadeConfig[0]).each(6, 1)},
    {"CascadeBConfig = %i",      AT(M, cascadeConfig[1]).each(6, 1)},
    {"CascadeCConfig = %i",      AT(M, cascadeConfig[2]).each(6, 1)},
    {"CascadeDConfig = %i",      AT(M, cascadeConfig[3]).each(6, 1)},
    {"PvwAssignment = %i",       AT(M, pvwAssignment)},
};

static constexpr TextLine videoInput[] = {
    {"The4CharId = \"%s\"", TEXT(TVideoInputApplication, shortIdent)},
    {"The8CharId = \"%s\"", TEXT(TVideoInputApplication, longIdent)},
    {"CoupledKey = %i",     AT(TVideoInputApplication, coupledKey)},
    {"RealInput = %i",      AT(TVideoInputApplication, realInput)},  // of the virtual ones
};

static constexpr TextLine gpi[] = {
    {"Name = \"%s\"",     TEXT(TGPIApplication, name)},
    {"Function = %i",     AT(TGPIApplication, function)},
    {"Command = \"%2x\"", AT(TGPIApplication, command), {.take = takeWholeBytes}},
};

using A = TAuxBusApplication;
static constexpr TextLine auxBus[] = {
    {"AuxCoupled = \"%02x\"", bytesOf(AT(A, coupled)), {.take = takeWholeBytes}},
    {"CoupleMode = %i",       AT(A, coupleMode)},
    {"TitleOn = %i",          AT(A, titleOn),          flag},
    {"TitleLeft = %i",        AT(A, titleLeft),        signed12},
    {"TitleRight = %i",       AT(A, titleRight),       signed12},
    {"TitleTop = %i",         AT(A, titleTop),         signed12},
    {"TitleBottom = %i",      AT(A, titleBottom),      signed12},
    {"CenterCrossOn = %i",    AT(A, centerCrossOn),    flag},
    {"CenterCrossHPos = %i",  AT(A, centerCrossHPos),  signed12},
    {"CenterCrossVPos = %i",  AT(A, centerCrossVPos),  signed12},
};

static constexpr TextLine gpo[] = {
    {"Name = \"%s\"",                          TEXT(TGPOApplication, name)},
    {"Event = \"%02x %02x %02x %04x %04x\"",   trigger,     {.take = takeEvent}},
    {"State = \"%02x %02x %02x %04x %04x\"",   represented, {.take = takeEvent}},
};

constinit const std::span<const TextLine> gpiLines = gpi, gpoLines = gpo;

static constexpr TextLine tally[] = {
    {"TallyIndex = %i", AT(TTallyApplication, indexes)},
};

static constexpr TextLine productionCrop[] = {
    {"Crop4To3Left= \"%f\"",    AT(T, productionCrop[0])},
    {"Crop4To3Right= \"%f\"",   AT(T, productionCrop[1])},
    {"Crop4To3Top= \"%f\"",     AT(T, productionCrop[2])},
    {"Crop4To3Bottom= \"%f\"",  AT(T, productionCrop[3])},
    {"Crop16To9Left= \"%f\"",   AT(T, productionCrop[4])},
    {"Crop16To9Right= \"%f\"",  AT(T, productionCrop[5])},
    {"Crop16To9Top= \"%f\"",    AT(T, productionCrop[6])},
    {"Crop16To9Bottom= \"%f\"", AT(T, productionCrop[7])},
};

static constexpr TextLine vtrCtl[] = {
    {"WorkingFolder = \"%s\"", TEXT(TVtrCtlApplication, workingFolder)},
};

// The application's objects by class code. They are only listed: which objects exist is the panel's own matter.
static constexpr Field nowhere;
static constexpr TextLine resources[] = {
    {"Me = %i", nowhere, meSection}, {"Aux = %i", nowhere}, {"VideoInput = %i", nowhere}, {"ColorBgd = %i", nowhere}, {"Dve = %i", nowhere},
    {"Stores = %i", nowhere},        {"Gpi = %i", nowhere}, {"Gpo = %i", nowhere},        {"Tally = %i", nowhere},
};
static constexpr u8 resourceClasses[] = {
    0xFF, CD_AUX_BUS, CD_INPUT, CD_COLOR_BACKGROUND, CD_DVE, CD_VIDEO_STORE, CD_GPI, CD_GPO, CD_TALLY,
};
static_assert(std::size(resources) == std::size(resourceClasses));

static constexpr std::string_view miscNames[] = {"MiscPP", "MiscME1", "MiscME2", "MiscME3", "MiscHalf"};
static constexpr std::string_view inputNames[] = {
    "InputBlack", "Input01", "Input02", "Input03", "Input04", "Input05", "Input06", "Input07", "Input08", "Input09",
    "Input10", "Input11", "Input12", "Input13", "Input14", "Input15", "Input16", "Input17", "Input18", "Input19",
    "Input20", "Input21", "Input22", "Input23", "Input24", "Input25", "Input26", "Input27", "Input28", "Input29",
    "Input30", "Input31", "Input32", "Input33", "Input34", "Input35", "Input36", "Input37", "Input38", "Input39",
    "Input40", "Input41", "Input42", "Input43", "Input44", "Input45", "Input46", "Input47", "Input48", "Input49",
    "Input50", "Input51", "Input52", "Input53", "Input54", "Input55", "Input56", "Input57", "Input58", "Input59",
    "Input60", "Input61", "Input62", "Input63", "Input64", "Input65", "Input66", "Input67", "Input68", "Input69",
    "Input70", "Input71", "Input72", "Input73", "Input74", "Input75", "Input76", "Input77", "Input78", "Input79",
    "Input80", "Input81", "Input82", "Input83", "Input84", "Input85", "Input86", "Input87", "Input88", "Input89",
    "Input90", "InputVidStore", "InputMPR1", "InputMPR2", "InputMPR3", "InputMPR4", "InputDVX1", "InputDVX2",
    "InputDVX3", "InputDVX4", "InputRAMREC1", "InputRAMREC2", "InputRAMREC3", "InputRAMREC4", "InputColor1",
    "InputColor2", "InputColor3", "InputColorME", "InputMainOut", "InputME1", "InputME2", "InputME3", "InputPVW0",
    "InputPVW1", "InputPVW2", "InputPVW3", "InputLay1", "InputLay2", "InputLay3", "InputPPKey", "InputME1Key",
    "InputME2Key", "InputME3Key", "InputCleanfeed", "InputME1Clf", "InputME2Clf", "InputME3Clf", "InputPPUtilA",
    "InputPPUtilB", "InputPPUtilC", "InputME1UtilA", "InputME1UtilB", "InputME1UtilC", "InputME2UtilA",
    "InputME2UtilB", "InputME2UtilC", "InputME3UtilA", "InputME3UtilB", "InputME3UtilC", "InputVR00", "InputVR01",
    "InputVR02", "InputVR03", "InputVR04", "InputVR05", "InputVR06", "InputVR07", "InputVR08", "InputVR09",
    "InputVR10", "InputVR11", "InputVR12", "InputVR13", "InputVR14", "InputVR15", "InputVSTORE1", "InputVSTORE2",
    "InputVSTORE3", "InputVSTORE4", "InputVSTORE5", "InputVSTORE6", "InputWhite", "InputPattern", "InputRAMREC5",
    "InputRAMREC6", "InputMeHalf", "InputPvwHalf", "InputEffSendPpA", "InputEffSendMe2A", "InputEffSendMe2B",
    "InputEffSendMe3A", "InputEffSendME3B", "Input91", "Input92", "Input93", "Input94", "Input95", "Input96",
};
// clang-format on

// --- sections ----------------------------------------------------------------------------------------------------

enum EmptyLines { aboveAll = 1, above = 2, below = 4 };

// Several alike, whose parts of the record stand in a row.
struct Sections {
    std::string_view name;  // '#' is the number, from `first` on
    int first, count;
    std::span<const TextLine> lines;
    std::size_t offset, size;
    int blanks;
    std::span<const std::string_view> names = {};  // when they have no numbers

    std::string nameOf(int i) const
    {
        std::string result(names.empty() ? name : names[static_cast<std::size_t>(i)]);
        if (const auto mark = result.find('#'); mark != result.npos)
            result.replace(mark, 1, std::to_string(first + i));
        return result;
    }
};

static constexpr Sections inputs(int first, int count, std::size_t lineCount, int blanks)
{
    constexpr std::size_t SIZE = sizeof(TVideoInputApplication);
    const auto names = std::span(inputNames).subspan(first, count);
    return {"",   0,      count, std::span(videoInput).first(lineCount), offsetof(T, inputs) + first * SIZE,
            SIZE, blanks, names};
}
static constexpr int FIRST_VIRTUAL = 139, VIRTUAL = 16;

// clang-format off
static constexpr Sections all[] = {
    {"Location",       1, 1,   location,       0,                      sizeof(T),                  above},
    {"Resources",      1, 1,   resources,      0,                      0,                          above},
    {"GlobalSettings", 1, 1,   globalSettings, 0,                      sizeof(T),                  above},
    {"Dve#",           1, 1,   dve<byteOrZero>, offsetof(T, dve[0]),   sizeof(TAppSetDve),         above},
    {"Dve#",           2, 1,   dve<unsigned8>, offsetof(T, dve[1]),    sizeof(TAppSetDve),         above},
    {"",               1, 5,   misc,           offsetof(T, misc),      sizeof(TMeMiscApplication), aboveAll, miscNames},
    inputs(0, FIRST_VIRTUAL, 3, aboveAll | below),
    inputs(FIRST_VIRTUAL, VIRTUAL, 4, below),
    inputs(FIRST_VIRTUAL + VIRTUAL, std::size(inputNames) - FIRST_VIRTUAL - VIRTUAL, 3, below),
    {"Gpi#",           1, 32,  gpi,            offsetof(T, gpi),       sizeof(TGPIApplication),    aboveAll | above},
    {"AUX#",           1, 48,  auxBus,         offsetof(T, auxBus),    sizeof(TAuxBusApplication), aboveAll | below},
    {"Gpo#",           1, 128, gpo,            offsetof(T, gpo),       sizeof(TGPOApplication),    aboveAll | above},
    {"Tally_System#",  0, 5,   tally,          offsetof(T, tally),     sizeof(TTallyApplication),  aboveAll | above},
    {"ProductionCrop", 1, 1,   productionCrop, 0,                      sizeof(T),                  aboveAll | above},
    {"VtrCtl#",        1, 4,   vtrCtl,         offsetof(T, vtrCtl),    sizeof(TVtrCtlApplication), aboveAll | above},
};
// clang-format on
static_assert(std::size(inputNames) == 178 && inputNames[FIRST_VIRTUAL] == "InputVR00");

// -1: it is none of these.
static int indexIn(const Sections& sections, std::string_view name)
{
    const auto base = sections.name.substr(0, sections.name.find('#'));
    for (int i = 0; i < sections.count && name.starts_with(base); ++i)
        if (sections.names.empty() ? sections.nameOf(i) == name : sections.names[static_cast<std::size_t>(i)] == name)
            return i;
    return -1;
}

TextSection applicationSection(std::string_view name, TAppSet& settings)
{
    const std::span<u8> record(reinterpret_cast<u8*>(&settings), sizeof settings);
    for (const Sections& sections : all)
        if (const int i = indexIn(sections, name); i >= 0)
            return {sections.lines, record.subspan(sections.offset + i * sections.size, sections.size)};
    return {};
}

static bool covers(const TextLine& line, std::size_t place)
{
    const std::size_t lines = std::max<std::size_t>(line.special.repeated.count, 1);
    for (std::size_t i = 0; i < lines; ++i)
        for (std::size_t value = 0; line.place(value).size != 0; ++value)
            if (const std::size_t start = line.place(value).offset + i * line.special.repeated.distance;
                place >= start && place < start + line.place(value).size)
                return true;
    return false;
}

bool isInApplicationText(std::size_t place)
{
    return std::ranges::any_of(all, [place](const Sections& sections) {
        const std::size_t inAll = place - sections.offset;  // huge when it lies before them
        const auto hasIt = [&](const TextLine& line) { return covers(line, inAll % sections.size); };
        return inAll < sections.count * sections.size && std::ranges::any_of(sections.lines, hasIt);
    });
}

// --- the text ----------------------------------------------------------------------------------------------------

// Numbers that follow each other are one item: "1-3,5,7-9". A long list goes on in the next line.
static std::string resourceLines(const TextLine& line, std::vector<int> numbers)
{
    constexpr std::size_t LONG = 61;
    std::ranges::sort(numbers);
    std::string text, now(line.form.substr(0, line.form.find('%')));
    for (std::size_t i = 0; i < numbers.size();) {
        const int first = numbers[i];
        int last = first;
        while (++i < numbers.size() && numbers[i] <= last + 1)
            last = numbers[i];
        now += std::to_string(first) + (last != first ? '-' + std::to_string(last) : "");
        now += i < numbers.size() ? "," : "";
        if (i == numbers.size() || now.size() >= LONG) {
            text += now + "\r\n";
            now = "   ";
        }
    }
    return text;
}

static std::string resourceText(unsigned application)
{
    std::string text;
    for (std::size_t i = 0; i < std::size(resources); ++i) {
        std::vector<int> numbers;
        for (const CDataBase::SDataBaseEntry& entry : CDataBase::GetInstance()->GetEntries())
            if (entry.application == application && entry.address.cd <= CD_ME3 && resourceClasses[i] == 0xFF)
                numbers.push_back(entry.address.cd);
            else if (entry.application == application && entry.address.cd == resourceClasses[i])
                numbers.push_back(entry.address.co);
        text += resourceLines(resources[i], numbers);
    }
    return text;
}

std::string applicationText(const TAppSet& settings, unsigned application)
{
    const std::span<const u8> record(reinterpret_cast<const u8*>(&settings), sizeof settings);
    std::string text;
    for (const Sections& sections : all) {
        text += sections.blanks & aboveAll ? "\r\n" : "";
        for (int i = 0; i < sections.count; ++i) {
            text += sections.blanks & above ? "\r\n[" : "[";
            text += sections.nameOf(i) + "]\r\n";
            text += sections.lines.data() == resources
                        ? resourceText(application)
                        : textOf(sections.lines, record.subspan(sections.offset + i * sections.size, sections.size));
            text += sections.blanks & below ? "\r\n" : "";
        }
    }
    return text + "\r\n";
}
