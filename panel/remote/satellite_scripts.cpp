// Scripts of what a satellite panel has learned. A script is a packed text file of shell commands: the first ones clear
// the satellite, each further line teaches one element. Whatever doesn't begin with "SatPanel" is a comment.

#include "com/core/lines.h"
#include "com/core/tasks.h"
#include "com/core/text.h"
#include "com/files/archive.h"
#include "com/logs/error_log.h"
#include "panel/remote/satellite_panel.h"
#include "platform/io/io.h"
#include "platform/kernel/printed.h"
#include "platform/kernel/shell.h"

#include <algorithm>
#include <charconv>
#include <ctime>
#include <zlib.h>

static constexpr std::string_view LINE_HEADER = "SatPanel";

// --- reading -----------------------------------------------------------------------------------------------------

// Even the largest satellite fills a small part of the longest script. A packed file may be endless.
bool CSatPanel::readScript(const std::string& path, std::string& script)
{
    constexpr std::size_t LONGEST_SCRIPT = 1 << 20;
    gzFile const file = io::gzopen(path.c_str(), "rb");
    if (file == nullptr) {
        io::printf("%s can't be opened\n", path.c_str());
        return false;
    }
    std::array<char, 4096> block;
    for (int length; script.size() <= LONGEST_SCRIPT && (length = gzread(file, block.data(), block.size())) > 0;)
        script.append(block.data(), static_cast<std::size_t>(length));
    gzclose(file);
    if (script.size() > LONGEST_SCRIPT)
        io::printf("%s has more than %d bytes, so it is no script of a satellite panel\n", path.c_str(),
                   static_cast<int>(LONGEST_SCRIPT));
    return script.size() <= LONGEST_SCRIPT;
}

namespace {

// Numbers and texts after a command, with blanks, commas, '(' or ':' between them. What is missing is 0 or empty.
class Values {
public:
    explicit Values(std::string_view newText) : text(newText) {}

    int number()
    {
        skip();
        const bool isNegative = text.starts_with('-');
        text.remove_prefix(isNegative);
        const bool isHex = text.starts_with("0x");
        text.remove_prefix(isHex ? 2 : 0);
        u32 result = 0;
        const char* const end = std::from_chars(text.begin(), text.end(), result, isHex ? 16 : 10).ptr;
        text.remove_prefix(static_cast<std::size_t>(end - text.begin()));
        return static_cast<int>(isNegative ? 0 - result : result);
    }
    u8 byte() { return static_cast<u8>(number()); }
    std::string_view words()  // the last value of a line: they may hold quotation marks themselves
    {
        skip();
        return text.starts_with('"') ? text.substr(1, text.rfind('"') - 1) : std::string_view();
    }
    SatElement element(u8 index)
    {
        SatElement result;
        result.index = index;
        result.address = static_cast<u16>(number());
        for (u8* const part : {&result.object.cd, &result.object.co, &result.object.keyword, &result.object.level})
            *part = byte();
        return result;
    }

private:
    void skip() { text.remove_prefix(std::min(text.find_first_not_of(" \t\r,(:"), text.size())); }
    std::string_view text;
};

void teach(CSatPanel& panel, SatKind kind, Values values)
{
    const u8 page = values.byte(), number = values.byte();
    SatElement learned = values.element(number);
    learned.group = page;
    if (kind == SAT_BUTTONS) {
        for (SatElement::Links* const links :
             {&learned.subGroup, &learned.toGroup, &learned.butLink, &learned.groupLink})
            for (u8& link : *links)
                link = values.byte();
        learned.toggle = values.byte();
        learned.loggedPage = learned.toGroup[0];
        const auto &sub = learned.subGroup, &to = learned.toGroup, &link = learned.butLink;
        panel.traceFrom(3,
                        "%s :group=0x%-2.2x sat=0x%-2.2x log=0x%-4.4x cd=0x%-2.2x co=0x%-2.2x kw=0x%-2.2x "
                        "lv=0x%-2.2x\nsubGroup=%x,%x,%x,%x,%x\n toGroup=%x,%x,%x,%x,%x\n butLink=%x,%x,%x,%x,%x\n "
                        "tog    =%x\n",
                        page < panel.map().groups() ? "LearnB" : "LearnExtB", page, number, learned.address,
                        learned.object.cd, learned.object.co, learned.object.keyword, learned.object.level, sub[0],
                        sub[1], sub[2], sub[3], sub[4], to[0], to[1], to[2], to[3], to[4], link[0], link[1], link[2],
                        link[3], link[4], learned.toggle);
    }
    CSatProtIfc& map = panel.map();
    SatElement* const element = page < map.groups() ? map.shown(kind, page, number) : map.at(kind, page, number);
    if (element != nullptr)
        *element = learned;
}

template <SatKind kind>
void teach(CSatPanel& panel, Values values)
{
    teach(panel, kind, values);
}

void write(CSatPanel& panel, Values values)
{
    const u8 page = values.byte(), number = values.byte();
    const std::string_view text = values.words();
    panel.traceFrom(3, "WriteD : sat=0x%-2.2x txt=\"%s\"\n", number, std::string(text).c_str());
    if (page < panel.map().groups())
        panel.WriteDisplay(page, number, text);
    else if (SatElement* const display = panel.map().at(SAT_DISPLAYS, page, number))
        display->text = cellOf(text);
}

// The first one fits whose name the line begins with.
constexpr struct {
    std::string_view name;
    void (*run)(CSatPanel&, Values);
} COMMANDS[] = {
    {"LearnButton", teach<SAT_BUTTONS>},
    {"LearnDigi", teach<SAT_DIGIPOTS>},
    {"LearnDisplay", teach<SAT_DISPLAYS>},
    {"LearnFader", teach<SAT_FADERS>},
    {"RefreshState", [](CSatPanel& panel, Values) { panel.RefreshState(), panel.SendButtonBitmap(); }},
    {"Reset", [](CSatPanel&, Values) {}},
    {"SetAllLamps", [](CSatPanel& panel, Values values) { panel.SetAllLamps(values.number() != 0); }},
    {"SetLamp",
     [](CSatPanel& panel, Values values) {
         const u8 group = values.byte(), button = values.byte();
         panel.SetLamp(group, button, values.number() != 0);
     }},
    {"UnLearnAll", [](CSatPanel& panel, Values) { panel.map().UnLearnAll(); }},
    {"WriteAllDisplays", [](CSatPanel& panel, Values values) { panel.WriteAllDisplays(values.words()); }},
    {"WriteDisplay", write},
    {"NumExtButton",
     [](CSatPanel& panel, Values values) {
         const u8 count = values.byte();
         panel.traceFrom(3, "ExtButtonNum : num=%x", count);
         panel.map().SetExtButtonNum(count);
     }},
    {"LearnExtButton", teach<SAT_BUTTONS>},
    {"LearnExtDisplay", teach<SAT_DISPLAYS>},
    {"LearnExtDigi", teach<SAT_DIGIPOTS>},
    {"WriteExtDisplay", write},
};

}  // namespace

void CSatPanel::execute(std::string_view script)
{
    for (int number = 1; !script.empty(); ++number) {
        const std::string_view line = takeLine(script);
        if (!line.starts_with(LINE_HEADER))
            continue;
        const std::string_view text = line.substr(LINE_HEADER.size());
        const auto found = std::ranges::find_if(COMMANDS, [&](const auto& row) { return text.starts_with(row.name); });
        if (found != std::end(COMMANDS))
            found->run(*this, Values(text.substr(found->name.size())));
        else
            io::printf("Error in line #%d : \"%.*s\n\"\n", number, static_cast<int>(line.size()), line.data());
    }
}

// --- writing -----------------------------------------------------------------------------------------------------

static constexpr const char *BUTTON_HEAD = "# buttons     groups  SPid  CPid    CD    CO    KW    LV    subGroup     "
                                           "toGroup   butLink   groupLink   toggle\n",
                            *DIGIPOT_HEAD = "# digipots    groups  SPid  CPid    CD    CO    KW    LV\n",
                            *DISPLAY_HEAD = "# displays       groups  SPid  CPid    CD    CO    KW    LV\n",
                            *EXTENSION_HEAD = "# displays    groups  SPid  CPid    CD    CO    KW    LV\n",
                            *FADER_HEAD = "# faders      groups  SPid  CPid    CD    CO    KW    LV\n";

// One line for each element of these pages that has learned something.
static void printLearned(std::string& to, const char* command, CSatProtIfc& map, SatKind kind, int first, int last)
{
    const char* const blank = kind == SAT_DIGIPOTS && first == 0 ? " " : "";
    for (int page = first; page < last; ++page) {
        for (int number = 0; number < map.count(kind); ++number) {
            const SatElement* const element = map.at(kind, page, number);
            if (element == nullptr || !element->hasLearned())
                continue;
            to += printed("SatPanel%s0x%-2.2x,%s0x%-2.2x, 0x%-4.4x, 0x%-2.2x, 0x%-2.2x, 0x%-2.2x, 0x%-2.2x", command,
                          page, blank, number, element->address, element->object.cd, element->object.co,
                          element->object.keyword, element->object.level);
            if (kind == SAT_BUTTONS) {
                int written = 0;  // the links of all lists stand in groups of four
                for (const SatElement::Links& links :
                     {element->subGroup, element->toGroup, element->butLink, element->groupLink})
                    for (const u8 link : links)
                        to += printed(written++ % 4 == 0 ? ",0x%x" : ", 0x%x",
                                      static_cast<unsigned>(static_cast<s8>(link)));
                to += printed(", %d", element->toggle);
            }
            to += '\n';
        }
        to += "#\n#\n";
    }
}

// Displays that show a text of their own, and the title where the satellite isn't known yet.
static void printTexts(std::string& to, CSatProtIfc& map, std::string_view title)
{
    const int pages = map.groups() + map.extensions();
    for (int page = 0; page < pages; ++page) {
        for (int number = 0; number < map.count(SAT_DISPLAYS); ++number)
            if (const SatElement* const display = map.at(SAT_DISPLAYS, page, number);
                display != nullptr && !display->hasLearned() && display->text != Cell{} && display->text != BLANK)
                to += printed("SatPanelWrite%s0x%-2.2x,0x%-2.2x, \"%-4.4s\"\n",
                              page < map.groups() ? "Display " : "ExtDisplay ", page, number,
                              std::string(display->text.data(), display->text.size()).c_str());
        if (page < map.groups())
            to += page + 1 < map.groups() ? "#\n#\n" : "#\n#\n#\n";
    }
    if (pages != 0)
        return;
    std::string padded(title.substr(0, 16));
    padded.resize(16, ' ');
    to += "####################\n";
    for (int part = 0; part < 4; ++part)
        to += printed("SatPanelWriteDisplay 0x00 0x%02x, \"%-4.4s\"\n", 3 - part,
                      padded.substr(static_cast<std::size_t>(4 * part), 4).c_str());
}

// The list of scripts has small letters alone, so a script is saved under these. It leads back to its name when nothing
// on the way cuts or changes that: the archive in which it goes along with an application, and the settings that name it.
static std::string fileNameOf(std::string_view wanted)
{
    const std::string_view plain = wanted.substr(wanted.rfind('/') + 1);
    std::string name(wanted.empty() ? "default" : plain.substr(0, plain.find('.')));
    std::ranges::transform(name, name.begin(), [](unsigned char c) { return std::tolower(c); });
    return name;
}
static constexpr std::string_view FILE_END = ".sat";
static constexpr std::size_t LONGEST_NAME = sizeof FileHead::name - 1 - FILE_END.size();

// The script is on the disk, whole, before it becomes the current one.
bool CSatPanel::SaveLearned(std::string_view fileName, std::string_view name, std::string_view title)
{
    const std::string file = fileNameOf(fileName);
    if (!io::nameOk(file, LONGEST_NAME) || !isPlain(file)) {
        io::printf("\"%s\" can't be the name of a script, which has 1 to %d plain characters\n", file.c_str(),
                   static_cast<int>(LONGEST_NAME));
        return false;
    }
    const std::string path = DIRECTORY + ('/' + file).append(FILE_END);
    traceFrom(1, "CSatPanel::SaveLearned() : fname=<%s>\n", path.c_str());
    const time_t now = io::time();
    const int groups = satellite.groups(), pages = groups + satellite.extensions();
    std::array<char, 32> date{};

    std::string text = "#!/bin/vxsh SatPanel\n";
    text += printed("#name=%s\n", name.empty() ? "default" : std::string(takeLine(name)).c_str());
    text += printed("#created=%s\n", ctime_r(&now, date.data()));
    text += "#\n# reset\nSatPanelUnLearnAll\nSatPanelSetAllLamps 0\nSatPanelWriteAllDisplays \"    \"\n";
    if (satellite.extensions() != 0)
        text += printed("#\n#extention Groups\nSatPanelNumExtButton 0x%-2.2x\n", satellite.extensions());
    text.append("#\n").append(BUTTON_HEAD);
    printLearned(text, "LearnButton  ", satellite, SAT_BUTTONS, 0, groups);
    text.append("#\n").append(BUTTON_HEAD);
    printLearned(text, "LearnExtButton  ", satellite, SAT_BUTTONS, groups, pages);
    text.append("\n").append(DIGIPOT_HEAD);
    printLearned(text, "LearnDigi    ", satellite, SAT_DIGIPOTS, 0, groups);
    text.append("#\n").append(DIGIPOT_HEAD);
    printLearned(text, "LearnExtDigi  ", satellite, SAT_DIGIPOTS, groups, pages);
    text.append("\n").append(DISPLAY_HEAD);
    printLearned(text, "LearnDisplay ", satellite, SAT_DISPLAYS, 0, groups);
    text.append("#\n").append(EXTENSION_HEAD);
    printLearned(text, "LearnExtDisplay  ", satellite, SAT_DISPLAYS, groups, pages);
    text.append("\n").append(FADER_HEAD);
    printLearned(text, "LearnFader  ", satellite, SAT_FADERS, 0, groups);
    text += "\n# drive it\nSatPanelRefreshState\n\n";
    if (!title.empty())
        printTexts(text, satellite, title);
    text += "\n####################\n";

    io::mkdir(DIRECTORY);
    io::Draft draft(path.c_str());
    gzFile const packed = io::gzopen(draft.path(), "wb9");
    if (packed == nullptr)
        return false;
    const bool isWritten =
        gzwrite(packed, text.data(), static_cast<unsigned>(text.size())) == static_cast<int>(text.size());
    if (gzclose(packed) != Z_OK || !isWritten || draft.place() != OK)
        return false;
    storeText(record<TAppSatPanel>().script, path);
    RefreshMacroList();
    return true;
}

// --- for the shell: the lines of a script, one by one --------------------------------------------------------------

template <class Function>
static auto withPanel(Function function)
{
    const ModelLock model;
    CSatPanel* const panel = CSatPanel::find();
    return panel != nullptr ? function(*panel) : decltype(function(*panel))();
}

template <SatKind kind>
static void learnFromShell(u8 group, u16 number, u16 address, u8 cd, u8 co, u8 kw, u8 lv)
{
    withPanel([&](CSatPanel& panel) {
        if (SatElement* const element = panel.map().shown(kind, group, number)) {
            *element = {};
            element->index = static_cast<u8>(number);
            element->address = address;
            element->object = TDelegation{cd, co, kw}.onLevel(lv);
            element->group = group;
        }
    });
}
static void SatPanelReset() {}
static void SatPanelSetLamp(u8 group, u16 button, u8 state)
{
    withPanel([&](CSatPanel& panel) { panel.SetLamp(group, static_cast<u8>(button), state != 0); });
}
static void SatPanelWriteDisplay(u8 group, u16 display, const char* text)
{
    withPanel([&](CSatPanel& panel) { panel.WriteDisplay(group, static_cast<u8>(display), text); });
}
static void SatPanelSetAllLamps(u8 on)
{
    withPanel([&](CSatPanel& panel) { panel.SetAllLamps(on != 0); });
}
static void SatPanelWriteAllDisplays(const char* text)
{
    withPanel([&](CSatPanel& panel) { panel.WriteAllDisplays(text); });
}
static void SatPanelRefreshState()
{
    withPanel([](CSatPanel& panel) { panel.RefreshState(); });
}
static void SatPanelUnLearnAll()
{
    withPanel([](CSatPanel& panel) { panel.map().UnLearnAll(); });
}
static int SatPanelSaveLearned(const char* fileName, const char* name, const char* title)
{
    return withPanel([&](CSatPanel& panel) { return panel.SaveLearned(fileName, name, title); });
}
static int SatPanelLoadLearned(const char* path)
{
    return withPanel([&](CSatPanel& panel) { return panel.LoadLearned(path); });
}
SHELL_COMMAND_AS("SatPanelLearnButton", &learnFromShell<SAT_BUTTONS>);
SHELL_COMMAND_AS("SatPanelLearnDigi", &learnFromShell<SAT_DIGIPOTS>);
SHELL_COMMAND_AS("SatPanelLearnDisplay", &learnFromShell<SAT_DISPLAYS>);
SHELL_COMMAND_AS("SatPanelLearnFader", &learnFromShell<SAT_FADERS>);
SHELL_COMMAND(SatPanelReset);
SHELL_COMMAND(SatPanelSetLamp);
SHELL_COMMAND(SatPanelWriteDisplay);
SHELL_COMMAND(SatPanelSetAllLamps);
SHELL_COMMAND(SatPanelWriteAllDisplays);
SHELL_COMMAND(SatPanelRefreshState);
SHELL_COMMAND(SatPanelUnLearnAll);
SHELL_COMMAND(SatPanelSaveLearned);
SHELL_COMMAND(SatPanelLoadLearned);
