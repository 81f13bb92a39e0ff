// Applications that others keep, such as a panel on its stick. The mainframe brings the list of their devices and what
// its own objects hold, and has each panel do the same with its part. The settings of the installation go the same way.
//
// A panel may be off while an application is loaded, or attach just then. It is asked for its part until it has told how
// that went. What it works with before is another application's, and isn't stored as a part of this one.

#include "peers/mainframe/applications.h"

#include "com/core/database.h"
#include "com/core/text.h"
#include "com/files/application_control.h"
#include "com/files/tftp_copy.h"
#include "com/messages/warning_dialog.h"
#include "com/settings/application_settings.h"
#include "com/settings/mainframe_environment.h"
#include "com/state/state_area.h"
#include "com/system/system.h"
#include "peers/mainframe/archive.h"
#include "peers/mainframe/behaviour.h"
#include "platform/io/io.h"
#include "platform/net/net.h"

#include <algorithm>
#include <cstdio>
#include <sstream>

namespace peer {

namespace {

constexpr u8 REMEMBERED = 0xFF;  // in the place of a class code: what subsystems remember beside the values
constexpr TCmdDestObj LENGTH{REMEMBERED, 0};
constexpr TCmdDestObj CONTROL = CAppControl::ADDRESS, SETTINGS = CAppSettings::ADDRESS, SYSTEM = CSystem::ADDRESS,
                      WARNINGS = CWarningTarget::ADDRESS;

void putAddress(Bytes& data, u32 address)
{
    const auto* const bytes = reinterpret_cast<const u8*>(&address);
    data.insert(data.end(), bytes, bytes + sizeof address);
}

bool copy(Mainframe& mainframe, u32 host, const std::string& remote, const char* command, std::string& contents)
{
    constexpr int REPEATS = 2, PAUSE_TICKS = 8;  // the network may lose a request
    constexpr const char* LOCAL = "/appli/copied";
    const bool isPut = std::string_view(command) == "put";
    mainframe.files[LOCAL] = contents;
    io::Descriptor file(io::open(LOCAL, isPut ? O_RDONLY : O_WRONLY | O_CREAT));
    const bool isCopied =
        file >= 0 && appTFTPCopy(net::dotted(host).c_str(), remote.c_str(), command, file, REPEATS, PAUSE_TICKS) == OK;
    file.close();
    contents = std::move(mainframe.files[LOCAL]);
    mainframe.files.erase(LOCAL);
    return isCopied;
}

struct Place {
    u32 server = 0;
    std::string name, directory;

    bool operator==(const Place&) const = default;
};

struct Part {
    enum State { there, awaited, failed };
    u32 panel;
    int number, source;  // stored as this one, and loaded from that one
    State state = there;
    int attempts = 0;
    bool isAsked = false;
    bool isBusy = false;  // with its part of the application before: it tells the end of that first
    bool isSure = true;   // the list has been read since the panel is there
};

// The application that runs, and where it lies.
struct Production {
    Place place;
    u32 asker = 0;  // for whom
    std::vector<Part> parts;
    int movingTicks = 0;  // since the settings name another place

    int freeNumber() const
    {
        int number = 1;
        while (std::ranges::count(parts, number, &Part::number) != 0)
            ++number;
        return number;
    }
    Part* find(u32 panel)
    {
        const auto found = std::ranges::find(parts, panel, &Part::panel);
        return found != parts.end() ? &*found : nullptr;
    }
};

void havePanel(const Mainframe& mainframe, u8 kw, u32 panel, int number, u32 report, const Place& place)
{
    Bytes data;
    for (const u32 address : {mainframe.address, report, place.server})
        putAddress(data, address);
    data.insert(data.end(), {u8{0}, u8(number)});
    putText(data, place.directory);
    putText(data, place.name);
    mainframe.tellPanel(panel, SYSTEM, kw, data);
}

// On the panel's touch screen. Choices may follow.
Bytes warning(const Mainframe& mainframe, std::string_view title, std::string_view line1, std::string_view line2)
{
    constexpr u8 KIND = 1;
    Bytes data{KIND};
    for (const std::string_view text : {title, line1, line2})
        putText(data, text);
    putAddress(data, mainframe.address);
    return data;
}

// Who has asked for the application reads it in the panels' reports. Another's keeper may just be replacing it.
void fail(Mainframe& mainframe, u32 panel)
{
    constexpr int ATTEMPTS = 2;
    Production& production = mainframe.own<Production>();
    Part* const part = production.find(panel);
    if (part == nullptr || (panel != production.asker && ++part->attempts < ATTEMPTS))
        return;
    part->state = Part::failed;
    if (panel == production.asker)
        return;
    Bytes data = warning(mainframe, "WARNING!", "This panel lacks its part of", production.place.name);
    data.push_back(0);  // choices
    mainframe.tellPanel(panel, WARNINGS, CWarningTarget::WarningDialog, data);
}

// Its keeper may have given it another name meanwhile.
Place placeNow(Mainframe& mainframe)
{
    const TAppSet& settings = mainframe.unit(SETTINGS).record<TAppSet>();
    return {settings.serverAddress, mainframe.applicationName(), std::string(textIn(settings.storageLocation))};
}

// Another stick may be there by now, with an application of the same name: its part is another panel's.
bool isStillListed(Mainframe& mainframe, const Place& place, const Part& part)
{
    const std::string line = "CP" + std::to_string(part.source) + " = \"" + net::dotted(part.panel) + '"';
    std::string devices;
    return !copy(mainframe, place.server, place.directory + "/devices.ini", "get", devices) ||
           devices.find(line) != devices.npos;
}

// A panel that is loading already takes no notice.
void bringParts(Mainframe& mainframe)
{
    const std::vector<u32> panels = mainframe.panelAddresses();
    for (Part& part : mainframe.own<Production>().parts) {
        const bool isThere = std::ranges::count(panels, part.panel) != 0;
        part.isBusy &= isThere;  // one that has died tells no end
        part.isSure &= isThere;
    }
    const Production production = mainframe.own<Production>();
    const bool hasKeeperGone =
        production.place.server == production.asker && !std::ranges::count(panels, production.asker);
    for (const Part& part : production.parts) {
        if (part.state != Part::awaited || !mainframe.isRunning(part.panel))
            continue;
        const bool isUnsure = !part.isSure && part.panel != production.asker;
        if (hasKeeperGone || (isUnsure && !isStillListed(mainframe, production.place, part))) {
            fail(mainframe, part.panel);
            continue;
        }
        Part& asked = *mainframe.own<Production>().find(part.panel);
        asked.isAsked = asked.isSure = true;
        havePanel(mainframe, CSystem::LoadPanelApplication, part.panel, part.source, mainframe.address,
                  production.place);
    }
}

// While the application is saved under another name, another one may lie there, and its keeper may break off and name
// the old place again. Nobody gets a part meanwhile.
void watchParts(Mainframe& mainframe)
{
    constexpr int OFTEN_TICKS = 20;  // a panel that was off gets its part before somebody works with it
    constexpr int LONGEST_SAVE = 2000;
    Production& production = mainframe.own<Production>();
    const Place now = placeNow(mainframe);
    const bool isMoving = now != production.place && std::ranges::count(mainframe.panelAddresses(), now.server);
    production.movingTicks = isMoving ? production.movingTicks + OFTEN_TICKS : 0;
    if (production.movingTicks > LONGEST_SAVE)
        production.place = now;
    if (!isMoving)
        bringParts(mainframe);
    mainframe.after(OFTEN_TICKS, [&mainframe] { watchParts(mainframe); });
}
const Beginning watch(watchParts);

// How a panel's load goes on is for whom the application was loaded.
bool hearPanel(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    Part* const part = mainframe.own<Production>().find(msg.sender);
    if (msg.kw == CAppControl::LoadAppliReady && part != nullptr && std::exchange(part->isBusy, false))
        return true;
    mainframe.tellPanel(mainframe.own<Production>().asker, CONTROL, msg.kw, msg.data);
    if (msg.kw != CAppControl::LoadAppliReady || part == nullptr)
        return true;
    Reader data(msg.data);
    data.take<std::array<u8, 5>>();  // its address, and the application's number
    if (data.takeText().empty())
        part->state = Part::there;
    else
        fail(mainframe, msg.sender);
    return true;
}

class Copying {
public:
    Copying(Mainframe& newMainframe, u32 newReport) : mainframe(newMainframe), reported(newReport) {}

    void store(u32 server, const std::string& directory)
    {
        if (server == 0 || directory.empty())  // nobody has said where
            return report(CAppControl::StoreAppliReady, "Application save failed!");
        const Part* const own = mainframe.own<Production>().find(reported);
        if (own != nullptr && own->state == Part::awaited)  // what it has is another application's
            return report(CAppControl::StoreAppliReady, "Application save failed!");
        report(CAppControl::StoreAppliInProc, "state_mf.bin");
        const std::vector<Part> parts = partsToStore();
        std::string devices = listOf(parts), state = stateOf(mainframe);
        const bool isStored = copy(mainframe, server, "/devFiles/devices.ini", "put", devices) &&
                              copy(mainframe, server, directory + FILE, "put", state);
        for (const Part& part : parts)
            havePanel(mainframe, CSystem::StorePanelApplication, part.panel, part.number, reported,
                      {server, mainframe.applicationName(), directory});
        report(CAppControl::StoreAppliReady, isStored ? "" : "Application save failed!");
    }

    void load(u32 server, std::string_view name, const std::string& directory)
    {
        report(CAppControl::LoadAppliInProc, "state_mf.bin");
        std::string devices, state;
        if (!copy(mainframe, server, directory + "/devices.ini", "get", devices) ||
            !copy(mainframe, server, directory + FILE, "get", state) || !takeState(mainframe, state))
            return report(CAppControl::LoadAppliReady, "Application load failed!");
        TAppSet& settings = mainframe.unit(SETTINGS).record<TAppSet>();
        storeText(settings.name, name);
        storeText(settings.storageLocation, directory);
        settings.serverAddress = server;
        report(CAppControl::LoadAppliReady, "");
        Production loaded{{server, std::string(name), directory}, reported, partsIn(devices)};
        for (Part& part : loaded.parts)
            if (const Part* const before = mainframe.own<Production>().find(part.panel))
                part.isBusy = before->isAsked && before->state == Part::awaited;
        mainframe.own<Production>() = loaded;
        bringParts(mainframe);
    }

private:
    static constexpr const char* FILE = "/mf1/state_mf.bin";

    void report(u8 kw, std::string_view text) const
    {
        Bytes data;
        putAddress(data, mainframe.address);
        data.push_back(0);
        putText(data, text);
        mainframe.tellPanel(reported, CONTROL, kw, data);
    }

    // Who asks for it stores what he has, also when he knows that his part couldn't be loaded.
    std::vector<Part> partsToStore() const
    {
        Production& production = mainframe.own<Production>();
        std::vector<Part> parts;
        for (const u32 panel : mainframe.panelAddresses()) {
            Part* part = production.find(panel);
            if (part == nullptr)
                part = &production.parts.emplace_back(Part{panel, production.freeNumber(), 0});
            if (panel == reported)
                part->state = Part::there;
            if (part->state == Part::there)
                parts.push_back(*part);
        }
        return parts;
    }

    std::string listOf(const std::vector<Part>& parts) const
    {
        std::string list = "[Devices]\r\nMF1 = \"" + net::dotted(mainframe.address) + "\"\r\n";
        for (const Part& part : parts)
            list += "CP" + std::to_string(part.number) + " = \"" + net::dotted(part.panel) + "\"\r\n";
        return list;
    }

    // Who loads an application that was stored without him gets the part of a panel that isn't there, or else the first.
    std::vector<Part> partsIn(const std::string& devices) const
    {
        const std::vector<u32> panels = mainframe.panelAddresses();
        Production stored;
        int spare = 1;
        std::istringstream lines(devices);
        for (std::string line; std::getline(lines, line);) {
            int number = 0;
            char address[16];
            if (std::sscanf(line.c_str(), "CP%d = \"%15[0123456789.]", &number, address) != 2)
                continue;
            const u32 panel = net::inet_addr(address);
            stored.parts.push_back({panel, number, number, Part::awaited});
            if (!std::ranges::count(panels, panel))
                spare = number;
        }
        if (std::ranges::count(panels, reported) && stored.find(reported) == nullptr)
            stored.parts.push_back({reported, stored.freeNumber(), spare, Part::awaited});
        return stored.parts;
    }

    Mainframe& mainframe;
    const u32 reported;  // the device that hears how it goes on
};

// Both take some time.
bool store(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    const u32 reported = Reader(msg.data).take<u32>();
    const TAppSet& settings = mainframe.unit(SETTINGS).record<TAppSet>();  // another panel may store after this one
    mainframe.after(1, [=, &mainframe, server = u32(settings.serverAddress),
                        directory = std::string(textIn(settings.storageLocation))] {
        Copying(mainframe, reported).store(server, directory);
    });
    return true;
}

bool load(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    Reader data(msg.data);
    const u32 reported = data.take<u32>(), server = data.take<u32>();
    const std::string name(data.takeText()), directory(data.takeText());
    mainframe.after(1, [=, &mainframe] { Copying(mainframe, reported).load(server, name, directory); });
    return true;
}

// --- files of records ----------------------------------------------------------------------------------------------

void append(std::string& all, TCmdDestObj object, std::span<const u8> record)
{
    const TStateRecordHeader head{object, static_cast<u32>(record.size())};
    all.append(reinterpret_cast<const char*>(&head), sizeof head);
    all.append(reinterpret_cast<const char*>(record.data()), record.size());
}

// The first record says how long the file is, so one that was cut off between two records is known too.
std::string fileOf(const std::string& records)
{
    std::string file;
    const Stored<u32> length = static_cast<u32>(sizeof(TStateRecordHeader) + sizeof length + records.size());
    append(file, LENGTH, {reinterpret_cast<const u8*>(&length), sizeof length});
    return file + records;
}

// None when the file isn't whole, or comes from a mainframe of another make. Older ones don't tell their length.
std::vector<StateRecord> recordsIn(std::string& file)
{
    std::vector<StateRecord> all;
    std::span<u8> left(reinterpret_cast<u8*>(file.data()), file.size());
    for (StateRecord record; takeRecord(left, record);) {
        if (record.address == LENGTH && Reader(record.data).take<u32>() != file.size())
            return {};
        if (record.address.cd != REMEMBERED && CDataBase::GetInstance()->GetEntryMsgTarget(record.address) == nullptr)
            return {};
        all.push_back(record);
    }
    return left.empty() ? all : std::vector<StateRecord>();
}

// --- settings of the installation ----------------------------------------------------------------------------------

// False: the file didn't come to its place.
bool storeSettings(Mainframe& mainframe, u32 server, const std::string& file)
{
    std::string records;
    for (const TCmdDestObj object : mainframe.objects())
        append(records, object, mainframe.unit(object).record(State::environment));
    std::string settings = fileOf(records);
    return copy(mainframe, server, file, "put", settings);
}

// The stick may be full. The operator may send his command once more.
void askToStoreAgain(const Mainframe& mainframe, u32 panel, std::span<const u8> command)
{
    constexpr u8 CHOICES = 2, DO_NOTHING[] = {3, 0, 0, 0};
    Bytes question = warning(mainframe, "Store Environment Error", "Store failed", "TFTP copy failed");
    question.push_back(CHOICES);
    putText(question, "retry");
    putText(question, "retry to store");
    question.insert(question.end(), command.begin(), command.end());
    putText(question, "Cancel");
    putText(question, "");
    question.insert(question.end(), std::begin(DO_NOTHING), std::end(DO_NOTHING));
    mainframe.tellPanel(panel, WARNINGS, CWarningTarget::WarningDialog, question);
}

// The panels are told all settings of an object that has another one now.
void loadSettings(Mainframe& mainframe, u32 server, const std::string& file)
{
    std::string settings;
    if (!copy(mainframe, server, file, "get", settings))
        return;
    for (const auto& [object, stored] : recordsIn(settings)) {
        if (object.cd == REMEMBERED)
            continue;
        Unit& unit = mainframe.unit(object);
        const auto now = unit.record(State::environment);
        if (stored.size() != now.size() || std::ranges::equal(stored, now))
            continue;
        std::ranges::copy(stored, now.begin());
        for (int kw = 1; kw < 0xFF; ++kw)
            if (unit.isOfInstallation(static_cast<u8>(kw)))
                mainframe.tell(object, static_cast<u8>(kw));
    }
}

bool copySettings(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    Reader data(msg.data);
    const u32 server = data.take<u32>();
    const std::string file = std::string(data.takeText()) + "/environ.ini";
    if (msg.kw == CMfEnvironment::LoadEnvironment)
        mainframe.after(1, [=, &mainframe] { loadSettings(mainframe, server, file); });
    else
        mainframe.after(1, [=, &mainframe, panel = msg.sender, command = Bytes(msg.whole.begin(), msg.whole.end())] {
            if (!storeSettings(mainframe, server, file))
                askToStoreAgain(mainframe, panel, command);
        });
    return true;
}

// A panel tells when the commands that follow are an operator's answer. They are carried out like any others.
bool takeAnswer(Mainframe&, const CVideoObjectMsg&) { return true; }

constexpr TCmdDestObj ENVIRONMENT = CMfEnvironment::ADDRESS;
constexpr Behaviour rows[] = {
    {CONTROL, CONTROL, CAppControl::StoreApplication, store},
    {CONTROL, CONTROL, CAppControl::LoadApplication, load},
    {CONTROL, CONTROL, CAppControl::LoadAppliInProc, hearPanel},
    {CONTROL, CONTROL, CAppControl::LoadAppliReady, hearPanel},
    {ENVIRONMENT, ENVIRONMENT, CMfEnvironment::StoreEnvironment, copySettings},
    {ENVIRONMENT, ENVIRONMENT, CMfEnvironment::LoadEnvironment, copySettings},
    {WARNINGS, WARNINGS, CWarningTarget::WarningDialogOn, takeAnswer},
};
const Behaviours applications(rows);

}  // namespace

// The settings of the application hold a part of many objects.
std::string stateOf(Mainframe& mainframe)
{
    std::string records;
    for (const TCmdDestObj object : mainframe.objects()) {
        const Unit& unit = mainframe.unit(object);
        append(records, object, unit.record(State::operational));
        append(records, object, unit.record(State::application));
    }
    for (const Remembered* const part : Remembered::all()) {
        Archive archive;
        part->pass(mainframe, archive);
        append(records, {REMEMBERED, part->number}, archive.written());
    }
    return fileOf(records);
}

// All is looked at before anything changes. The panels fetch their files again after a load, and so they find the
// settings.
bool takeState(Mainframe& mainframe, std::string state)
{
    Contents contents;
    std::vector<StateRecord> settings;  // each after the contents of its object
    std::map<u8, std::span<const u8>> remembered;
    for (const StateRecord& record : recordsIn(state))
        if (record.address.cd == REMEMBERED)
            remembered[record.address.co] = record.data;
        else if (!contents.try_emplace(record.address, record.data.begin(), record.data.end()).second)
            settings.push_back(record);
    const auto passAll = [&](Archive::Reading how) {
        return std::ranges::all_of(Remembered::all(), [&](const Remembered* part) {
            const auto found = remembered.find(part->number);
            const bool isOlder = found == remembered.end();  // such an application has nothing of it
            Archive archive(isOlder ? std::span<const u8>() : found->second, how);
            part->pass(mainframe, archive);
            return isOlder || archive.isWhole();
        });
    };
    if (contents.empty() || settings.size() != contents.size() || !passAll(Archive::onTrial))
        return false;
    for (const auto& [object, stored] : settings)
        if (const auto now = mainframe.unit(object).record(State::application); now.size() == stored.size())
            std::ranges::copy(stored, now.begin());
    replaceAll(mainframe, contents);
    return passAll(Archive::forGood);
}

void passProduction(Mainframe& mainframe, Archive& archive)
{
    Production& production = mainframe.own<Production>();
    for (std::string* const text : {&production.place.name, &production.place.directory}) {
        Bytes bytes(text->begin(), text->end());
        archive.pass(bytes);
        text->assign(bytes.begin(), bytes.end());
    }
    archive.pass(production.place.server);
    archive.pass(production.asker);
    archive.passAll(production.parts, [&](Part& part) { archive.pass(part); });
}

}  // namespace peer
