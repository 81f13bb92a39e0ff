/*
 * Builds the wiring tables of a panel at the first request and keeps them for later callers.
 * wiring() picks the model's description and calls the wire function of its variant, which hands a
 * list of sections and a Wirer to wireSections(). That finds out from the table of controls which
 * numbers exist on the model and asks the Wirer for a wire for each. Wires go out in the order of
 * the calls, so another order of sections or passes moves controls to other wires.
 */
#include "platform/electronics/wiring.h"

#include "platform/board/sys.h"
#include "platform/electronics/controls.h"
#include "platform/electronics/wirer.h"

#include <algorithm>
#include <map>
#include <mutex>
#include <set>

namespace electronics {

namespace {

// clang-format off
constexpr PanelModel MODELS[] = {
    {16, Variant::vq70, 4, 32},
    {17, Variant::vq70, 4, 24},
    {18, Variant::plus, 4, 32, {.shiftedKeyers = true}},
    {19, Variant::plus, 4, 24, {.shiftedKeyers = true}},
    {20, Variant::plus, 3, 32},
    {21, Variant::plus, 3, 24},
    {22, Variant::plus, 2, 32},
    {23, Variant::plus, 2, 24},
    {24, Variant::plus, 2, 28, {.oneKeypad = true}},
    {25, Variant::plus, 2, 28, {.oneKeypad = true}},
    {26, Variant::belvane, 1, 16, {.rowOfMenu = true, .oneKeypad = true, .names = false, .lcdScreen = true,
                                   .shiftKeys = 1, .auxKeys = 5, .recorderKeys = 2}},
    {28, Variant::plus, 2, 16, {.oneKeypad = true}},
    {30, Variant::belvane, 2, 24, {.keyerOfMenu = true, .keypadOfMenu = true, .oneKeypad = true, .lcdScreen = true,
                                   .fiveBoards = true, .keyRows = 0b1001, .auxKeys = 10, .recorderKeys = 4}},
    {31, Variant::belvane, 3, 32, {.keyerOfMenu = true, .fullKeypads = true, .keyRows = 0b1101, .auxKeys = 19,
                                   .recorderKeys = 3}},
    {0, Variant::vq70, 4, 24},
};
// clang-format on

// --- which controls a panel has ---

int placeOf(int section, Variant variant, int dil)
{
    const int place = withoutRow(section);
    if (place == AUX && dil & EXTENDED_AUX_SWITCH)
        return EXTENDED_AUX;
    // Bus sections of the other rows count as ME_ROW, but on Belvane panels they keep the place
    // BUSES.
    return place == BUSES && section != BUSES && variant != Variant::belvane ? int(ME_ROW) : place;
}

// A row has 32 sources: a panel with fewer keys lacks the first ones. Each row has four keys that choose its M/E.
bool isMissing(int place, int number, const PanelModel& panel)
{
    // Each bus spans 0x40 numbers, so with 24 sources 0 to 7, 0x40 to 0x47 and so on are missing.
    // With 2 rows the delegation keys 8 to 0x1F are missing.
    constexpr int SOURCES = 32, OF_MENU = 0x20;
    const bool isOfRow = place == KEY_ROW || place == ME_ROW;
    const bool isOfAux = (place == AUX || place == EXTENDED_AUX) && number < SOURCES;
    return ((isOfRow || isOfAux) && number % 0x40 < SOURCES - panel.sources) ||
           (place == DELEGATION && number < OF_MENU && number >= 4 * panel.rows);
}

// In rising order, up to the end of the section's numbers.
std::set<int> numbersOf(Kind kind, int place, int count, const PanelModel& panel)
{
    // The set merges numbers that several entries share. The low four bits of the model choose the
    // bit, 16 being bit 0 and 31 bit 15, so the entry with model 0 gets the controls of model 16.
    std::set<int> result;
    for (const Controls& some : controls())
        if (some.kind == kind && some.place == place && some.models >> (panel.model & 15) & 1)
            for (int number = some.first; number <= some.last && number < count; number += some.step)
                if (!isMissing(place, number, panel))
                    result.insert(number);
    return result;
}

}  // namespace

// For an unknown model the answer has the model number 0, not the one asked for.
const PanelModel& panelModel(int model)
{
    const auto found = std::ranges::find(MODELS, model, &PanelModel::model);
    return found != std::end(MODELS) ? *found : std::end(MODELS)[-1];
}

// Leaves out the last entry, which must therefore stay the one for unknown models.
std::span<const PanelModel> panelModels() { return std::span(MODELS).first(std::size(MODELS) - 1); }

// Cuts off only the groups at the end without a colour of their own, which leaves ten on model 26.
// Without a colour table the answer is 37.
int Wiring::colourGroups() const
{
    int result = int(std::tuple_size_v<ColourOffsets>);
    while (colours != nullptr && result > 0 && colours->at(result - 1)[0] < 0)
        result--;
    return result;
}

std::vector<Address> Wires::fitted() const
{
    std::vector<Address> result;
    for (std::size_t id = 0; id < bySection.size(); id++)
        for (std::size_t number = 0; number < bySection[id].size(); number++)
            if (bySection[id][number] != NO_WIRE)
                result.push_back(Address(id << 8 | number));
    return result;
}

// Reverses the order of the bits, so 0x13 becomes 0xC8. Doing it twice restores the byte, which is
// why one function serves both directions.
u8 asMounted(const Wiring& wiring, int board, int byte, u8 lamps)
{
    if (wiring.panel.model != 30 || board != 1 || byte >= 64 || byte % 8 != 0)
        return lamps;
    u8 result = 0;
    for (int bit = 0; bit < 8; bit++)
        result = u8(result << 1 | (lamps >> bit & 1));
    return result;
}

// Needs wiring.panel to be set and, if the Wirer hands out inputs, wiring.keys to have room for
// the highest one.
void wireSections(Wiring& wiring, std::span<const SectionSize> sections, int dil, Wirer& wirer)
{
    const auto forEach = [&](const SectionSize& section, Kind kind, int count, auto call) {
        for (const int number : numbersOf(kind, wiring.places[section.id], count, wiring.panel))
            call(Address(section.id << 8 | number));
    };
    const auto addLamp = [&](Address address, bool hasKey) {
        // A number can be both a key and a lamp: the wire from the first pass stays and no second
        // one is used up.
        if (u16& wire = wiring.lamps.section(address >> 8)[address & 0xFF]; wire == NO_WIRE)
            wire = wirer.lamp(address, hasKey);
    };
    for (const SectionSize& section : sections) {
        // Must come before the calls of forEach, which look the place up.
        wiring.places[section.id] = u8(placeOf(section.id, wiring.panel.variant, dil));
        wiring.lamps.resize(section.id, section.lamps);
        wiring.displays.resize(section.id, section.displays);
        forEach(section, Kind::key, section.lamps, [&](Address key) {
            addLamp(key, true);
            if (const int input = wirer.input(key); input >= 0)
                wiring.keys[input] = key;
        });
        forEach(section, Kind::display, section.displays,
                [&](Address display) { wiring.displays.section(section.id)[display & 0xFF] = wirer.display(display); });
    }
    // A pass of its own, so that these lamps get only what the keys of all sections have left.
    for (const SectionSize& section : sections)
        forEach(section, Kind::lamp, section.lamps, [&](Address lamp) { addLamp(lamp, false); });
    // NO_CONTROL is tested first because its section, 0xFF, lies outside the array.
    for (Address& digipot : wiring.digipots)
        if (digipot != NO_CONTROL && wiring.lamps.section(digipot >> 8).empty())
            digipot = NO_CONTROL;  // of a row that only larger panels have
}

const Wiring& wiring(int model, int dil)
{
    static std::mutex mutex;
    static std::map<std::pair<int, int>, Wiring> made;
    // Other bits would only make more entries of the same tables, and HAS_WIDE_BOARD shall come
    // from the board alone.
    dil &= JOYSTICK_SWITCH | EXTENDED_AUX_SWITCH;
    if (int number = 0; model == 30 && sysSwitchboardFirmwareGet(3, &number, 0, 0, 0) == OK && number == WIDE_BOARD)
        dil |= HAS_WIDE_BOARD;
    // Held while the tables are made, so a second caller waits until they are complete. Entries of
    // a map don't move when others are added, so the reference stays valid after the lock is
    // released.
    const std::lock_guard lock(mutex);
    const auto [entry, isNew] = made.try_emplace({model, dil});
    Wiring& result = entry->second;
    if (isNew) {
        // Indexed by Variant, so the order must be that of the enum.
        constexpr void (*WIRE[])(Wiring&, int) = {wireVq70, wirePlus, wireBelvane};
        result.panel = panelModel(model);
        // Zero is a valid wire and a valid group, so "none" has to be written before the wire
        // function fills in the rows that exist.
        for (auto& strip : result.onAirStrips)
            strip.fill(NO_WIRE);
        for (auto& groups : result.onAirGroups)
            groups.fill(-1);
        WIRE[int(result.panel.variant)](result, dil);
    }
    return result;
}

}  // namespace electronics
