// "appli_cp.ini": what this panel adds to an application. Which inputs its source keys select, its own GPIs and GPOs,
// and the sections of objects that have something to add.

#include "com/core/database.h"
#include "com/files/object_file.h"
#include "com/files/settings_file.h"
#include "com/logs/error_log.h"
#include "com/messages/video_object.h"
#include "com/settings/application_text.h"
#include "panel/state/assignment.h"

#include <algorithm>

namespace {

// --- the buses, in the order of their rows ---------------------------------------------------------------------------

constexpr struct {
    std::string_view name;  // '#' is the number, from 1 on
    int count;
} BUSES[] = {
    {"DefaultBus", 1},  {"BgndFillPP", 1}, {"BgndFillME#", 3}, {"BgndFillMEh", 1}, {"KeyPP", 1},
    {"KeyME#", 3},      {"KeyMEh", 1},     {"SpecBusPP", 1},   {"SpecBusME#", 3},  {"SpecBus2PP", 1},
    {"SpecBus2ME#", 3}, {"Aux#", 48},      {"Mpr#", 2},        {"VideoStore", 1},  {"MaskBusME#", 3},
    {"RAMRec#", 6},     {"EDPMVid#", 4},   {"EDPMKey#", 4},    {"AllAux", 1},
};
constexpr int DEFAULT_BUS = 0, FIRST_AUX = 19, ALL_AUX = 87, ROWS = 88;
static_assert(sizeof(TAssignTable) == ROWS * sizeof(TAssignTable::Row) &&
              offsetof(TAssignTable, auxSection) == FIRST_AUX * sizeof(TAssignTable::Row));

std::vector<std::string> busSections()
{
    std::vector<std::string> names;
    for (const auto& [name, count] : BUSES)
        for (int i = 1; i <= count; ++i) {
            std::string one(name);
            if (one.ends_with('#'))
                one.replace(one.size() - 1, 1, std::to_string(i));
            names.push_back(one + "Assign");
        }
    return names;
}

// --- the panel's GPIs and GPOs ---------------------------------------------------------------------------------------

constexpr int CONTACTS = 6;

CVideoObject* contact(ClassCode kind, int i)
{
    constexpr u8 FIRST = 0x81;
    return CDataBase::GetInstance()->GetEntryVideoObject({kind, static_cast<u8>(FIRST + i)});
}

std::span<u8> bytesOf(auto& record) { return {reinterpret_cast<u8*>(&record), sizeof record}; }

// A record of the file, as the object has it now.
void fill(auto& record, const CVideoObject* object)
{
    const auto live = object != nullptr ? object->record(State::application) : std::span<u8>();
    if (live.size() == sizeof record)
        std::ranges::copy(live, bytesOf(record).begin());
}

// --- the file ----------------------------------------------------------------------------------------------------

class CApplicationCPFileDriver : public CSettingsFileDriver {
public:
    explicit CApplicationCPFileDriver(const ObjectFile& file) : CSettingsFileDriver("appli_cp.ini", file.application)
    {
        std::ranges::fill(bytesOf(assignment), TAssignTable::NO_INPUT);
    }

private:
    static CVideoObject* assignmentOwner() { return CDataBase::GetInstance()->GetEntryVideoObject(CAssign::ADDRESS); }
    u8* row(int bus) { return bytesOf(assignment).data() + bus * sizeof(TAssignTable::Row); }

    std::string ownText() override;
    TextSection ownSection(std::string_view name) override;
    void OnEntryInt(const TextLine& line, int number, int index, int value) override;
    void driveOwn() override;

    // Only for its key and its limits: what it stands for depends on the panel.
    static constexpr TextLine keyLine[] = {{"KEY# = %i", Field{0, 1, 1, State::application, 1, false}}};
    const TextLine gpi[3] = {gpiLines[1], gpiLines[0], gpiLines[2]};

    const std::vector<std::string> sections = busSections();
    int firstBus = 0, lastBus = 0;  // that the present section sets
    TAssignTable assignment;
    TGPIApplication inputs[CONTACTS]{};
    TGPOApplication outputs[CONTACTS]{};
};

std::string CApplicationCPFileDriver::ownText()
{
    fill(assignment, assignmentOwner());
    std::string text;
    const auto addBus = [&](int bus) {
        text += "\r\n[" + sections[static_cast<std::size_t>(bus)] + "]\r\n";
        if (bus == DEFAULT_BUS)
            text += ";Format:\r\n;KEYnn = dezimal input number; 255=not assigned\r\n";
        for (int key = 1; CAssign::placeOf(key) >= 0; ++key)
            text += "KEY" + std::to_string(key) + " = " + std::to_string(row(bus)[CAssign::placeOf(key)]) + "\r\n";
    };
    addBus(DEFAULT_BUS);
    addBus(ALL_AUX);
    for (int bus = DEFAULT_BUS + 1; bus < ALL_AUX; ++bus)
        addBus(bus);
    for (int i = 0; i < CONTACTS; ++i) {
        fill(inputs[i], contact(CD_GPI, i));
        text += "\r\n[PGpi" + std::to_string(i + 1) + "]\r\n" + textOf(gpi, bytesOf(inputs[i]));
    }
    for (int i = 0; i < CONTACTS; ++i) {
        fill(outputs[i], contact(CD_GPO, i));
        text += "\r\n[PGpo" + std::to_string(i + 1) + "]\r\n" + textOf(gpoLines, bytesOf(outputs[i]));
    }
    return text + "\r\n";
}

// The general sections stand in front, so that those of single buses count more.
TextSection CApplicationCPFileDriver::ownSection(std::string_view name)
{
    if (const auto found = std::ranges::find(sections, name); found != sections.end()) {
        const int bus = static_cast<int>(found - sections.begin());
        firstBus = bus == ALL_AUX ? FIRST_AUX : bus;
        lastBus = bus == DEFAULT_BUS ? ALL_AUX : bus;
        return {keyLine, {row(bus), sizeof(TAssignTable::Row)}};
    }
    for (int i = 0; i < CONTACTS; ++i) {
        if (name == "PGpi" + std::to_string(i + 1))
            return {gpi, bytesOf(inputs[i])};
        if (name == "PGpo" + std::to_string(i + 1))
            return {gpoLines, bytesOf(outputs[i])};
    }
    return {};
}

// A larger panel has more keys: here they are all the last one.
void CApplicationCPFileDriver::OnEntryInt(const TextLine& line, int number, int index, int value)
{
    if (&line != keyLine)
        return CParser::OnEntryInt(line, number, index, value);
    if (number < 1)
        return;
    constexpr int LAST = TAssignTable::LEVELS * TAssignTable::KEYS - 1;
    const int place = CAssign::placeOf(number);
    for (int bus = firstBus; bus <= lastBus; ++bus)
        row(bus)[place >= 0 ? place : LAST] = static_cast<u8>(value);
}

void CApplicationCPFileDriver::driveOwn()
{
    const auto give = [](CVideoObject* object, auto& record, const char* condition) {
        if (asserted(object != nullptr, condition))
            object->takeSettings(bytesOf(record));
    };
    give(assignmentOwner(), assignment, "pcAssign != NULL");
    for (int i = 0; i < CONTACTS; ++i) {
        constexpr u8 LONG_FORM = 31;  // of a message, which has no room there
        if ((inputs[i].command[0] & LONG_FORM) == LONG_FORM)
            std::ranges::fill(inputs[i].command, u8{0});
        give(contact(CD_GPI, i), inputs[i], "pcGpi != NULL");
        give(contact(CD_GPO, i), outputs[i], "pcGpo != NULL");
    }
}

const ObjectFileType served("APPLI_CP", serveWith<CApplicationCPFileDriver>);

}  // namespace
