#include "panel/remote/satellite_panel.h"

#include "com/core/database.h"
#include "com/core/low32.h"
#include "com/core/tasks.h"
#include "com/core/text.h"
#include "com/files/application_archives.h"
#include "com/logs/error_log.h"
#include "com/messages/command.h"
#include "com/settings/parser.h"
#include "com/settings/settings.h"
#include "panel/hardware/lamps.h"
#include "platform/io/io.h"
#include "platform/io/listing.h"

#include <algorithm>

CSatPanel* CSatPanel::find()
{
    return dynamic_cast<CSatPanel*>(
        static_cast<CVideoObject*>(CDataBase::GetInstance()->GetEntryVideoObject(CSatPanel::ADDRESS)));
}

bool CSatPanel::isHeld(unsigned key, const TDelegation& object)
{
    const CSatPanel* const panel = find();
    return panel != nullptr && std::ranges::any_of(panel->heldButtons, [&](const HeldButton& held) {
               return held.button.address == key && held.button.object == object;
           });
}

// --- settings ----------------------------------------------------------------------------------------------------

const KeywordTable& CSatPanel::keywords()
{
    using E = TEnvSatPanel;
    // clang-format off
    static constexpr Keyword rows[] = {
        {Port,       AT(E, port), range(0, 15), 0, {.manner = answered, .actuate = call<&CSatPanel::setPort>}},
        {Type,       {.manner = answered, .actuate = call<&CSatPanel::setProtocol>, .answer = call<&CSatPanel::answerProtocol>,
                     .at = TEXT(E, protocol)}},
        {StartMacro, {.actuate = call<&CSatPanel::startScript>, .at = TEXT(TAppSatPanel, script)}},
        {MacroList,  {.manner = answered, .answer = call<&CSatPanel::answerScripts>}},
    };
    // clang-format on
    static constexpr KeywordTable table(records<E, TAppSatPanel>(), rows, LAST_KW_SATPANEL, usual, byRecord);
    return table;
}

std::span<const Setting> CSatPanel::settings() const
{
    static constexpr Setting all[] = {
        {"Type", TEXT(TEnvSatPanel, protocol), words("None")},
        {"Port", AT(TEnvSatPanel, port), decimal(0, 15)},
    };
    return all;
}

std::span<const TextLine> CSatPanel::applicationLines(std::string_view file) const
{
    static constexpr TextLine lines[] = {{"filename = \"%s\"", TEXT(TAppSatPanel, script)}};
    return file == "appli_cp.ini" ? std::span(lines) : std::span<const TextLine>();
}

void CSatPanel::takeSettings(std::span<const u8> settings)
{
    CRseSession::takeSettings(settings);
    loadListed(textValue(StartMacro));
}

bool CSatPanel::Init(TCmdDestObj newAddress)
{
    const bool result = CRseSession::Init(newAddress);
    RefreshMacroList();
    return result;
}

// --- scripts -----------------------------------------------------------------------------------------------------

void CSatPanel::RefreshMacroList()
{
    constexpr const char* BUILT_IN = "/flash/satpanel";
    scriptFiles.clear();
    for (const char* const directory : {BUILT_IN, DIRECTORY})
        for (std::string& name : io::namesIn(directory)) {
            std::ranges::transform(name, name.begin(), [](unsigned char c) { return std::tolower(c); });
            if (name.size() > 4 && name.ends_with(".sat"))
                scriptFiles.push_back(std::string(directory) + '/' + name);
        }
    std::ranges::sort(scriptFiles);
}

bool CSatPanel::LoadLearned(std::string_view path)
{
    constexpr std::size_t LONGEST_PATH = 199;
    const bool fits = path.size() <= LONGEST_PATH;
    if (fits)
        waitingScript = path;
    return fits;
}

// Messages and settings name scripts of the two directories, and no other file.
bool CSatPanel::loadListed(std::string_view path)
{
    return std::ranges::count(scriptFiles, path) != 0 && LoadLearned(path);
}

void CSatPanel::clear()
{
    satellite.UnLearnAll();
    SetAllLamps(false);
    WriteAllDisplays("    ");
}

void CSatPanel::startScript(CVideoObjectMsg& msg, const Keyword&) { loadListed(Reader(msg.data).takeText()); }

// All paths, in messages that say how many are still to come.
void CSatPanel::answerScripts(CVideoObjectMsg& msg, const Keyword&)
{
    constexpr std::size_t MOST_BYTES = 200;
    std::vector<std::vector<u8>> messages;
    for (std::size_t cost = MOST_BYTES + 1; const std::string& path : scriptFiles) {
        if (cost > MOST_BYTES) {
            messages.push_back({0, 0});
            cost = 0;
        }
        cost += path.size() + 2;
        std::vector<u8>& last = messages.back();
        ++last[1];
        putText(last, path);
        last.push_back(0xFF);
    }
    for (std::size_t i = 0; i < std::min<std::size_t>(messages.size(), 255); ++i) {
        messages[i][0] = static_cast<u8>(std::min<std::size_t>(messages.size(), 255) - 1 - i);
        answer(msg, messages[i]);
    }
}

int CSatPanel::SaveApplicationFiles(u8, const char* server, const char* unitPath)
{
    return saveArchive("satpanel", unitPath, server);
}

int CSatPanel::LoadApplicationFiles(u8, const char* server, const char* unitPath)
{
    return loadArchive("satpanel", unitPath, server);
}

// The application's settings have named its script before. Until now that was none, or one of the last application.
void CSatPanel::ApplicationFilesLoaded()
{
    const ModelLock model;
    RefreshMacroList();
    loadListed(textValue(StartMacro));
}

// --- the session -------------------------------------------------------------------------------------------------

static constexpr u16 LEARNED_BEEP = 50, MODE_BEEP = 20;

void CSatPanel::askNext()
{
    if (const char next = satellite.nextQuestion(); next != 0)
        SessionMsg(std::array<u8, 2>{static_cast<u8>(next), 0});
    else if (satellite.takeIsNew())
        loadListed(textValue(StartMacro));
}

void CSatPanel::SessionStopCallback()
{
    if (satellite.IsLearnMode())
        panelRouter().SetLearnMode(nullptr);
    letGoAll();
    heldSince.clear();
    satellite.Release();
}

void CSatPanel::SessionMsgCallback(std::span<const u8> data)
{
    Reader reader(data);
    const char type = static_cast<char>(reader.take<u8>());
    const CSatProtIfc::Place place{reader.take<u8>(), reader.take<u8>()};
    const bool isPlace = data.size() >= 3;
    const int sign = reader.take<u8>(), high = reader.take<u8>(), low = reader.take<u8>();
    switch (type) {
    case '*':
        SendButtonBitmap();
        showAllDisplays();
        askNext();
        break;
    case 'P':
    case 'R':
        if (isPlace)
            press(place, type == 'P');
        break;
    case 'D':
        if (data.size() >= 6)
            turn(SAT_DIGIPOTS, place, sign == '-' ? -(high << 8 | low) : high << 8 | low);
        break;
    case 'A':
        if (data.size() >= 5)
            turn(SAT_FADERS, place, sign * 100 + high);  // two pairs of digits
        break;
    case 'E':
        break;
    default:
        if (CSatProtIfc::isQuestion(type))
            takeConfiguration(data);
        else
            traceFrom(1, "\n CSatPanel::SessionMsgCallback Don't understand the Type\n");
    }
}

void CSatPanel::takeConfiguration(std::span<const u8> data)
{
    enum : u8 { VALID = 1 };
    if (data.size() < 2 || data[1] != VALID)
        return;
    const char asked = satellite.nextQuestion(), item = static_cast<char>(data[0]);
    satellite.configure(item, data.subspan(2));
    if (asked == 0 || asked == item)  // a question that was repeated is answered more than once
        askNext();
}

// --- touches -----------------------------------------------------------------------------------------------------

// A button may lead its own place to another page. Its release is still its own.
void CSatPanel::press(CSatProtIfc::Place place, bool isPressed)
{
    const bool isMeant = contacts[place].accepts(isPressed);
    if (isPressed)
        heldSince[place] = ticksUp();
    else
        heldSince.erase(place);
    satellite.pressLearnKey(place, isPressed);
    if (satellite.IsLearnMode()) {
        satellite.touchHere(SAT_BUTTONS, place, isPressed);
        if (satellite.takeBeep())
            beep(LEARNED_BEEP);
    } else if (SatElement* const shown = satellite.shown(SAT_BUTTONS, place.group, place.number);
               shown != nullptr && isPressed && isMeant) {
        const SatElement button = *shown;
        letGo(place);  // if that was never heard
        heldButtons.push_back({place, button});
        if (CSatProtIfc::IsDelegation(button) && button.toggle != SAT_PLAIN) {
            satellite.SetDelegation(*shown, place, true);
            hasNewPage = true;
        }
        if (button.hasLearned() && !CSatProtIfc::onlyChangesPages(button))
            panelRouter().EvaluateButton(button.address, true, &button.object);
    }
    if (!isPressed)
        letGo(place);
    if (const auto mode = satellite.takeLearnModeChange())
        changeLearnMode(*mode);
}

void CSatPanel::letGo(CSatProtIfc::Place place)
{
    const auto found = std::ranges::find(heldButtons, place, &HeldButton::place);
    if (found == heldButtons.end())
        return;
    SatElement button = found->button;
    heldButtons.erase(found);
    if (CSatProtIfc::IsDelegation(button) && button.toggle == SAT_PAGE_WHILE_HELD) {
        satellite.SetDelegation(button, place, false);
        hasNewPage = true;
    }
    if (button.hasLearned())
        panelRouter().EvaluateButton(button.address, false, &button.object);
}

// Nobody holds a button for a minute: the satellite was unplugged or switched off meanwhile.
void CSatPanel::letGoForgotten()
{
    constexpr int LONGEST_SECONDS = 60;
    const auto forgotten = std::ranges::find_if(
        heldSince, [](const auto& held) { return ticksSince(held.second) > LONGEST_SECONDS * sysClkRateGet(); });
    if (forgotten != heldSince.end())
        press(forgotten->first, false);
}

void CSatPanel::letGoAll()
{
    while (!heldButtons.empty())
        letGo(heldButtons.back().place);
}

// The satellite has a text for each mode. They begin with a backslash and an n, as it expects them.
void CSatPanel::changeLearnMode(bool isLearning)
{
    if (isLearning)
        letGoAll();  // from now on a release only ends a lesson
    panelRouter().SetLearnMode(isLearning ? this : nullptr);
    WriteDisplay(1, satellite.groups() > 1 ? 4 : 8, isLearning ? "\\n  Learning ...  " : "\\n  Operating ... ");
    beep(MODE_BEEP);
}

void CSatPanel::turn(SatKind kind, CSatProtIfc::Place place, int value)
{
    const int change = kind == SAT_FADERS ? value - std::exchange(lastFader, value) : value;
    const SatElement* const element = satellite.shown(kind, place.group, place.number);
    if (satellite.IsLearnMode()) {
        satellite.touchHere(kind, place, change);
        if (satellite.takeBeep())
            beep(LEARNED_BEEP);
    } else if (element != nullptr && element->hasLearned() && kind == SAT_DIGIPOTS) {
        panelRouter().EvaluateDigipot(element->address, value, 1, &element->object);
    } else if (element != nullptr && element->hasLearned()) {
        panelRouter().EvaluateFader(element->address, value, &element->object);
    }
}

void CSatPanel::learn(electronics::Kind control, unsigned controlAddress, const TDelegation& object, int value)
{
    const SatKind kind = control == electronics::Kind::key       ? SAT_BUTTONS
                         : control == electronics::Kind::digipot ? SAT_DIGIPOTS
                                                                 : SAT_FADERS;
    if (const auto place = satellite.touchThere(kind, controlAddress, object, value))
        WriteDisplay(place->group, place->number, "    ", false);
    if (satellite.takeBeep())
        beep(LEARNED_BEEP);
}

void CSatPanel::beep(u16 duration)
{
    SessionMsg(std::array<u8, 6>{'M', 0xFF, 0, static_cast<u8>(duration >> 8), static_cast<u8>(duration), 0});
}

// --- lamps and displays ------------------------------------------------------------------------------------------

static constexpr u8 ALL = 0xFF;
static constexpr std::size_t LONGEST = 255;  // message

void CSatPanel::SetLamp(u8 group, u8 button, bool isLit) { SessionMsg(std::array<u8, 4>{'L', group, button, isLit}); }

void CSatPanel::SetAllLamps(bool isOn)
{
    enum : u8 { ALL_OFF = 2, ALL_ON };
    satellite.forEachShown(SAT_BUTTONS, [=](u8, u8, SatElement& button) { button.isLit = isOn; });
    SessionMsg(std::array<u8, 4>{'L', ALL, 0, isOn ? ALL_ON : ALL_OFF});
}

// Of several groups, as many as a message takes.
void CSatPanel::SendButtonBitmap()
{
    const bool isOne = satellite.groups() == 1;
    std::vector<u8> data;
    std::size_t length = 0;
    for (int group = 0; group < satellite.groups(); ++group) {
        const auto bits = satellite.GetButtonBitmap(group);
        length = bits.size();
        std::array<u8, 5> first{};
        std::copy_n(bits.begin(), std::min(length, first.size()), first.begin());
        traceFrom(1, "ML %p wert %x %x %x %x %x %d\n", static_cast<const void*>(bits.data()), first[0], first[1],
                  first[2], first[3], first[4], static_cast<int>(length));
        if (4 + data.size() + length > LONGEST)
            break;
        data.insert(data.end(), bits.begin(), bits.end());
    }
    std::vector<u8> message{'l', isOne ? u8{0} : ALL, static_cast<u8>(data.size() + (isOne ? 0 : 1))};
    if (!isOne)
        message.push_back(static_cast<u8>(length));
    message.insert(message.end(), data.begin(), data.end());
    if (satellite.groups() != 0)
        SessionMsg(message);
}

void CSatPanel::WriteDisplay(u8 group, u8 display, std::string_view text, bool isKept)
{
    text = text.substr(0, LONGEST - 4);
    std::vector<u8> message{'t', group, display};
    message.insert(message.end(), text.begin(), text.end());
    message.push_back(0);
    SessionMsg(message);
    if (SatElement* const element = satellite.shown(SAT_DISPLAYS, group, display);
        element != nullptr && isKept && !text.empty())
        element->text = cellOf(text);
}

void CSatPanel::WriteAllDisplays(std::string_view text)
{
    traceFrom(1, "CSatPanel::WriteAllDisplays() : num=%d\n", satellite.count(SAT_DISPLAYS));
    satellite.forEachShown(SAT_DISPLAYS, [&](u8 group, u8 number, SatElement& display) {
        display.text = cellOf(text);
        if (satellite.groups() == 1)
            WriteDisplay(group, number, text, false);
    });
    if (satellite.groups() > 1)
        SessionMsg(std::array<u8, 3>{'z', ALL, ALL});
}

// A satellite with several groups gets them together: each group's number, its displays, and an '@'. As many displays
// as a message takes, but all groups.
void CSatPanel::showAllDisplays()
{
    constexpr std::size_t LONGEST_RECORD = LONGEST - 4, GROUP = 2, DISPLAY = 5;
    std::string record;
    for (int group = 0; group < satellite.groups(); ++group) {
        const std::size_t others = GROUP * static_cast<std::size_t>(satellite.groups() - 1 - group);
        record += static_cast<char>(group);
        for (int number = 0; number < satellite.count(SAT_DISPLAYS); ++number) {
            const SatElement* const display = satellite.shown(SAT_DISPLAYS, group, number);
            if (display == nullptr || (!display->hasLearned() && (display->text == Cell{} || display->text == BLANK)))
                continue;
            const std::string_view text(display->text.data(), display->text.size());
            if (satellite.groups() == 1) {
                WriteDisplay(0, static_cast<u8>(number), text, false);
            } else if (record.size() + DISPLAY + 1 + others <= LONGEST_RECORD) {
                record.append(1, static_cast<char>(number)).append(text);
            } else {
                io::printf("BREAK len %d\n", static_cast<int>(record.size()) + 8);
                break;
            }
        }
        record += '@';
    }
    if (satellite.groups() > 1)
        WriteDisplay(ALL, ALL, record, false);
}

static const CPanelSection* sectionOf(const SatElement& element)
{
    return element.hasLearned() ? panelRouter().GetGroupFromLogAddr(element.address) : nullptr;
}

void CSatPanel::RefreshState()
{
    satellite.forEachShown(SAT_BUTTONS, [this](u8, u8 number, SatElement& button) {
        const CPanelSection* const section = sectionOf(button);
        if (section == nullptr)
            return;
        traceFrom(2, "\n set Lamp %x \n", button.address);
        button.isLit = panelLamps().isLit(section->GetLamp(button.address & 0xFF, button.object));
        traceFrom(1, "CSatPanel::SetLamp() : physButton=%d logButton=0x%-4.4x\n", number, button.address);
    });
    satellite.forEachShown(SAT_DISPLAYS, [this](u8, u8, SatElement& display) {
        const CPanelSection* const section = sectionOf(display);
        if (section == nullptr)
            return;
        traceFrom(2, "\n write Display %x \n", display.address);
        display.text = section->ReadDisplay(display.address & 0xFF, display.object);
    });
    showAllDisplays();
}

// Buttons that only lead to pages have their lamps from there.
void CSatPanel::mirror()
{
    const bool isNewPage = std::exchange(hasNewPage, false);
    bool areLampsNew = isNewPage;
    satellite.forEachShown(SAT_BUTTONS, [&](u8, u8, SatElement& button) {
        const CPanelSection* const section = sectionOf(button);
        if (section == nullptr || (CSatProtIfc::IsDelegation(button) && CSatProtIfc::onlyChangesPages(button)))
            return;
        const bool isLit = panelLamps().isLit(section->GetLamp(button.address & 0xFF, button.object));
        areLampsNew |= std::exchange(button.isLit, isLit) != isLit;
    });
    if (areLampsNew)
        SendButtonBitmap();
    // Each group gets its own, also when they show the same page.
    std::vector<std::pair<CSatProtIfc::Place, Cell>> news;
    satellite.forEachShown(SAT_DISPLAYS, [&](u8 group, u8 number, const SatElement& display) {
        const CPanelSection* const section = sectionOf(display);
        if (section == nullptr)
            return;
        const Cell text = section->ReadDisplay(display.address & 0xFF, display.object);
        constexpr u32 MIRRORED = 0x20;
        if (traces(MIRRORED, 3))
            DebugPrint(
                "############WriteDisplay klm group %x num %x char %s del(0x%-2.2x,0x%-2.2x,0x%2.2x,0x%-2.2x)log %x\n",
                group, number, std::string(display.text.data(), display.text.size()).c_str(), display.object.cd,
                display.object.co, display.object.keyword, display.object.level, display.address);
        if (text != display.text)
            news.push_back({{group, number}, text});
    });
    for (const auto& [place, text] : news)
        WriteDisplay(place.group, place.number, {text.data(), text.size()});
    if (isNewPage)
        showAllDisplays();
}

// --- the task ----------------------------------------------------------------------------------------------------

void CSatPanel::run()
{
    constexpr int START_TICKS = 1000, PERIOD = 20;
    taskDelay(START_TICKS);
    while (taskDelay(PERIOD) == OK)
        if (CSatPanel* const panel = find())
            panel->update();
}

void CSatPanel::update()
{
    std::optional<std::string> path;
    {
        const ModelLock model(REQUEST_MACRO);
        path = std::exchange(waitingScript, {});
        if (!path && SessionIsReady()) {
            letGoForgotten();
            mirror();
        }
    }
    if (!path)
        return;
    std::string script;
    const bool isThere = readScript(*path, script);
    const ModelLock model(REQUEST_MACRO);
    if (isThere) {
        storeText(record<TAppSatPanel>().script, *path);
        execute(script);
    }
    CCommandSender().Send(TO_SIDE_PANEL, AC_ANSWER, address, StartMacro, textValue(StartMacro));
}

// --- for the shell -----------------------------------------------------------------------------------------------

static void showElements(CSatProtIfc& map, SatKind kind, int page)
{
    static constexpr const char* NAMES[] = {"Button", "Display", "Digipot", "Fader"};
    io::printf("\n----------------- %sNum -----------------------\n", NAMES[kind]);
    for (int number = 0; number < map.count(kind); ++number) {
        const SatElement* const element = map.at(kind, page, number);
        if (element == nullptr || (!element->hasLearned() && element->text == Cell{}))
            continue;
        io::printf("%s idx=%-2.2d log=0x%-4.4x lamp=%d press=%ddel=(0x%-2.2x,0x%-2.2x,0x%2.2x,0x%-2.2x)", NAMES[kind],
                   number, element->address, element->isLit, CSatPanel::isHeld(element->address, element->object),
                   element->object.cd, element->object.co, element->object.keyword, element->object.level);
        if (kind == SAT_DISPLAYS)
            io::printf(" text '%.4s'", element->text.data());
        if (kind == SAT_BUTTONS) {
            const auto show = [](const char* title, const SatElement::Links& links) {
                io::printf("%s%x,%x,%x,%x,%x", title, links[0], links[1], links[2], links[3], links[4]);
            };
            show("\n sub: ", element->subGroup);
            show(" to:  ", element->toGroup);
            show(" but: ", element->butLink);
            show(" gro: ", element->groupLink);
            io::printf("  toggle : %x", element->toggle);
        }
        io::printf("\n");
    }
}

// Buttons that choose among pages, and those that remember one.
static void showPageKeys(CSatProtIfc& map)
{
    for (const SatToggle kind : {SAT_SHIFT, SAT_LOG})
        for (int page = 0; page < map.groups() + map.extensions(); ++page)
            for (int number = 0; number < map.count(SAT_BUTTONS); ++number) {
                const SatElement* const key = map.at(SAT_BUTTONS, page, number);
                if (key == nullptr || key->toggle != kind)
                    continue;
                if (kind == SAT_LOG)
                    io::printf("Button satButton=%d group=%x log=%x toGroup=%x value=%x\n", number, page,
                               key->loggedPage, key->toGroup[0], key->isLogging);
                else
                    io::printf("Button satButton=%d group=%x lamp=%d press=%ddel=(0x%-2.2x,0x%-2.2x,0x%2.2x,0x%-2.2x)\n"
                               " sub: %x to:  %x toggle : %x\n",
                               number, page, key->isLit, CSatPanel::isHeld(key->address, key->object), key->object.cd,
                               key->object.co, key->object.keyword, key->object.level, key->subGroup[0],
                               key->toGroup[0], key->toggle);
            }
}

void CSatPanel::showMap(int)
{
    CSatPanel* const panel = find();
    if (panel == nullptr)
        return;
    CSatProtIfc& map = panel->satellite;
    for (const SatKind kind : {SAT_BUTTONS, SAT_DISPLAYS, SAT_DIGIPOTS, SAT_FADERS}) {
        for (int page = 0; page < map.groups() + map.extensions(); ++page)
            showElements(map, kind, page);
        if (kind == SAT_BUTTONS)
            showPageKeys(map);
    }
    for (const int which : {0, 1})  // engineers know both lines by this title
        io::printf("Button1 %d\n", map.learnKey(which).number);
}

bool CSatPanel::OnShowState()
{
    const std::string_view type = protocolName(), file = textValue(StartMacro);
    io::printf("\n----------------- SatPanel state ----------------------\n name = '%s', this = %#x"
               "\n----------------- Environment -----------------------\n ptEnvSatPanel = %#x\n type = %d '%.*s'"
               "\n port = %#x\n\n----------------- Application -----------------------\n ptAppSatPanel = %#x"
               "\n filename = '%.*s'",
               GetName(), low32(this), low32(record(State::environment).data()), static_cast<int>(type.size()),
               static_cast<int>(type.size()), type.data(), port(), low32(&record<TAppSatPanel>()),
               static_cast<int>(file.size()), file.data());
    showMap(0);
    io::printf("\n----------------- Macro state ----------------------\n");
    for (const std::string& path : scriptFiles)
        io::printf("File = '%s'\n", path.c_str());
    io::printf("\n\n");
    return true;
}
