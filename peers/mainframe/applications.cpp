// Applications that others keep, such as a panel on its stick. The mainframe brings the list of their devices and what
// its own objects hold, and has each panel do the same with its part. The settings of the installation go the same way.

#include "peers/mainframe/applications.h"

#include "com/core/database.h"
#include "com/core/text.h"
#include "com/files/application_control.h"
#include "com/messages/warning_dialog.h"
#include "com/settings/application_settings.h"
#include "com/settings/mainframe_environment.h"
#include "com/state/state_area.h"
#include "com/system/system.h"
#include "peers/mainframe/archive.h"
#include "peers/mainframe/behaviour.h"
#include "platform/io/io.h"
#include "platform/net/net.h"
#include "platform/net/transfer.h"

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
    constexpr const char* LOCAL = "/appli/copied";
    const bool isPut = std::string_view(command) == "put";
    mainframe.files[LOCAL] = contents;
    io::Descriptor file(io::open(LOCAL, isPut ? O_RDONLY : O_WRONLY | O_CREAT));
    const bool isCopied =
        file >= 0 && tftpCopy(net::dotted(host).c_str(), 0, remote.c_str(), command, "binary", file) == OK;
    file.close();
    contents = std::move(mainframe.files[LOCAL]);
    mainframe.files.erase(LOCAL);
    return isCopied;
}

// A panel, and which part of the application is its.
struct Part {
    int number;
    u32 panel;
};
using Parts = std::vector<Part>;

class Copying {
public:
    Copying(Mainframe& newMainframe, u32 newReport) : mainframe(newMainframe), reported(newReport) {}

    void store(u32 server, const std::string& directory)
    {
        if (server == 0 || directory.empty())  // nobody has said where
            return report(CAppControl::StoreAppliReady, "Application save failed!");
        report(CAppControl::StoreAppliInProc, "state_mf.bin");
        const Parts parts = partsOfAll();
        std::string devices = listOf(parts), state = stateOf(mainframe);
        const bool isStored = copy(mainframe, server, "/devFiles/devices.ini", "put", devices) &&
                              copy(mainframe, server, directory + FILE, "put", state);
        havePanels(parts, CSystem::StorePanelApplication, server, mainframe.applicationName(), directory);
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
        havePanels(partsIn(devices), CSystem::LoadPanelApplication, server, name, directory);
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

    Parts partsOfAll() const
    {
        Parts parts;
        for (const u32 panel : mainframe.panelAddresses())
            parts.push_back({int(parts.size()) + 1, panel});
        return parts;
    }

    std::string listOf(const Parts& parts) const
    {
        std::string list = "[Devices]\r\nMF1 = \"" + net::dotted(mainframe.address) + "\"\r\n";
        for (const auto& [number, panel] : parts)
            list += "CP" + std::to_string(number) + " = \"" + net::dotted(panel) + "\"\r\n";
        return list;
    }

    // Who loads an application that was stored without him gets the part of a panel that isn't there, or else the first.
    Parts partsIn(const std::string& devices) const
    {
        const std::vector<u32> panels = mainframe.panelAddresses();
        Parts parts;
        int spare = 1;
        std::istringstream lines(devices);
        for (std::string line; std::getline(lines, line);) {
            int number = 0;
            char address[16];
            if (std::sscanf(line.c_str(), "CP%d = \"%15[0123456789.]", &number, address) != 2)
                continue;
            const u32 panel = net::inet_addr(address);
            if (std::ranges::count(panels, panel))
                parts.push_back({number, panel});
            else
                spare = number;
        }
        if (std::ranges::count(panels, reported) && !std::ranges::count(parts, reported, &Part::panel))
            parts.push_back({spare, reported});
        return parts;
    }

    void havePanels(const Parts& parts, u8 kw, u32 server, std::string_view name, std::string_view directory) const
    {
        for (const auto& [number, panel] : parts) {
            Bytes data;
            for (const u32 address : {mainframe.address, reported, server})
                putAddress(data, address);
            data.insert(data.end(), {u8{0}, u8(number)});
            putText(data, directory);
            putText(data, name);
            mainframe.tellPanel(panel, SYSTEM, kw, data);
        }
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
    constexpr u8 KIND = 1, CHOICES = 2, DO_NOTHING[] = {3, 0, 0, 0};
    Bytes question{KIND};
    for (const char* text : {"Store Environment Error", "Store failed", "TFTP copy failed"})
        putText(question, text);
    putAddress(question, mainframe.address);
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

}  // namespace peer
