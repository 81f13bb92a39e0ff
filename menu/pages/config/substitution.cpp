/*
 * Lets the operator view and edit the input substitution tables. The valid entries of the chosen
 * table become lines sorted by input, and a line's index leads its cells and the Modify button
 * back to the entry in the record. Add, Modify and Modify All ask for inputs and end in
 * substitute(), which sends the pair of input and replacement. The table worked on is kept under
 * Last::SUBSTITUTION_TABLE, which the title and the delegation popup both read.
 */
#include "com/model/substitution.h"
#include "com/core/shared_numbers.h"
#include "menu/controls/behaviours.h"
#include "menu/pages/config/config.h"
#include "menu/pages/pages.h"
#include "menu/params/inputs.h"

#include <algorithm>

namespace {

using Table = CSrcSubstTable;

// Two indexes make one entry: entry 3 has its input at index 6 and its substitute at index 7.
enum Part : u16 { INPUT, SUBSTITUTE };  // of an entry; entries follow each other
constexpr Parm entry(Part part) { return {.type = MOT_SUBSTAB, .kw = Table::SrcSubst, .index = part}; }
TVideoInputNumber inputAt(Parm parm) { return TVideoInputNumber(static_cast<u32>(CYMParameter(parm).GetIntValue())); }

// --- the entries of the table, by their inputs; an empty table shows a free one, which can't be modified ---

std::vector<Line> sortedEntries()
{
    // Without a table there are no lines at all, whereas a table without valid entries still gets
    // one.
    const CMessageTarget* const table = CYMParameter(entry(INPUT)).GetObject();
    if (!table)
        return {};
    // Places are sorted instead of the entries, because a line must still point into the unsorted
    // record.
    std::vector<int> places;
    const auto& entries = table->record<TSrcSubstTable>().entries;
    for (int place = 0; place < static_cast<int>(std::size(entries)); ++place)
        if (Table::SubstitutionValid(entries[place]))
            places.push_back(place);
    std::ranges::stable_sort(places, {}, [&](int place) { return entries[place].source.number(); });
    std::vector<Line> lines;
    if (places.empty())
        lines.push_back({.value = NO_LINE});
    // With input 7 at place 0, a free place 1 and input 3 at place 2, the lines are input 3 with
    // index 4, then input 7 with index 0.
    for (const int place : places)
        lines.push_back({.value = static_cast<int>(entries[place].source.number()), .index = 2 * place});
    return lines;
}
constexpr Behaviour emptyIfFree{.show = [](Look& cell, const Control& control) {
    const CMessageTarget* const table = CYMParameter(control.parm).GetObject();
    // Halving the index finds the entry from either column: 6 and 7 both lead to entry 3.
    if (table && !Table::SubstitutionValid(table->record<TSrcSubstTable>().entries[control.parm.index / 2]))
        cell.text.clear();
}};

// --- what the operator does with them ---

void substitute(const CYMParameter& table, TVideoInputNumber input, int by)
{
    const TSubsTabEntry changed{input, TVideoInputNumber(static_cast<u32>(by))};
    // The input in the record tells which entry is meant; no place in the table is sent with it.
    table.SendRecord(AC_SET_ABSOLUTE, Table::SrcSubst, changed);
}

constexpr Behaviour adds{.press = [](const Control&) {
    const CYMParameter table(entry(INPUT));
    const auto chosen = pick("Select input to be substituted", GetInputList(INPUTS_ALL));
    if (!chosen)
        return;
    const TVideoInputNumber input(static_cast<u32>(*chosen));
    const std::string title = "Select input substitution for " + GetVideoInputName(input);
    if (const auto by = pick(title, GetInputList(INPUTS_OR_NONE)))
        substitute(table, input, *by);
}};
// "none" removes the entry.
constexpr Behaviour modifies{.press = [](const Control& control) {
    const CYMParameter table(control.parm);
    // Read before the question opens, so that the answer goes to the input named in the title even
    // if the lines have moved since.
    const TVideoInputNumber input = inputAt(control.parm);
    const std::string title = "Select new input substitution for " + GetVideoInputName(input);
    Parm present = control.parm;
    // The substitute lies one index after the input; its value is handed to pick() as the present
    // choice.
    present.index += SUBSTITUTE;
    if (const auto by = pick(title, GetInputList(INPUTS_OR_NONE), CYMParameter(present).GetIntValue()))
        substitute(table, input, *by);
}};
constexpr Behaviour modifiesAll{.press = [](const Control&) {
    const CYMParameter table(entry(INPUT));
    const auto by = pick("Select new input substitution for ALL existing entries", GetInputList(INPUTS_OR_NONE));
    if (!by)
        return;
    // sortedEntries() returns a list of its own, so entries that change or vanish during the loop
    // do not disturb it.
    for (const Line& line : sortedEntries())
        substitute(table, TVideoInputNumber(static_cast<u32>(line.value)), *by);
}};

// --- which table ---

std::string nameOf(int table)
{
    return CYMParameter({MOT_SUBSTAB, Table::TableName, static_cast<u8>(table)}).GetTextValue();
}

void addTables(Choices& to)
{
    constexpr int TABLES = 15;
    // Numbering starts at 1 and ends before the first table whose parameter tests false, or after
    // 15.
    for (int table = 1; table <= TABLES && CYMParameter({MOT_SUBSTAB, Table::TableName, static_cast<u8>(table)});
         ++table)
        to.Add(nameOfSubstitution(table), "", table);
}
Choices tables(const Control&)
{
    Choices all;
    addTables(all);
    return all;
}
constexpr Behaviour choosesTable{
    .show =
        [](Look& look, const Control&) {
            look.value = workedOn(Last::SUBSTITUTION_TABLE);
            look.text = "Substab " + std::to_string(look.value) + "\n" + nameOf(look.value);
        },
    .choose = worksOn<Last::SUBSTITUTION_TABLE>.choose,
};

std::string titleNow()
{
    const int table = workedOn(Last::SUBSTITUTION_TABLE);
    return "Substab " + std::to_string(table) + " (\"" + nameOf(table) + "\")";
}

}  // namespace

std::string nameOfSubstitution(int table) { return std::to_string(table) + " - " + nameOf(table); }

// Tables start at 1, which leaves 0 free to mean none.
Choices substitutions(const Control&)
{
    Choices all;
    all.Add("none", "", 0);
    addTables(all);
    return all;
}

// clang-format off
const Page CYMenuConfigSubstab{
    .id = MID_CONFIG_SUBSTAB,
    .base = &CYMenuConfigBase,
    .titleNow = titleNow,
    .controls = {
        {frame({10, 8, 110, 100}, "Delegation"), {popup({10, 4}, "Delegation").offers(tables).as(choosesTable)}},
        {frame({130, 42, 500, 355}, ""), {
            {table({10, 33, 480, 306}, listed<sortedEntries>), {
                label({0, 0, 205}, entry(INPUT)).as(emptyIfFree),
                label({205, 0, 205}, entry(SUBSTITUTE)).as(emptyIfFree),
            }},
            label({12, 10, 90}, "Input").left(),
            label({207, 10, 250}, "Substituted Input").left(),
        }},
        text({20, 111}, "Rename\nTable", "Enter Subst. Table Name", {MOT_SUBSTAB, Table::TableName}),
        event({20, 184}, "Add\nSubst.", entry(INPUT)).as(adds),
        event({20, 257}, "Modify\nSubst.", entry(INPUT)).ofLine().as(modifies),
        event({20, 330}, "Modify\nAll", entry(INPUT)).as(modifiesAll),
    },
};
