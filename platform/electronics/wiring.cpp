#include "platform/electronics/wiring.h"

#include "platform/board/sys.h"
#include "platform/electronics/wirer.h"

#include <algorithm>
#include <map>
#include <mutex>

namespace electronics {

namespace {

constexpr PanelModel MODELS[] = {
    {16, Variant::vq70, 4, 32},    {17, Variant::vq70, 4, 24},    {18, Variant::plus, 4, 32},
    {19, Variant::plus, 4, 24},    {20, Variant::plus, 3, 32},    {21, Variant::plus, 3, 24},
    {22, Variant::plus, 2, 32},    {23, Variant::plus, 2, 24},    {24, Variant::plus, 2, 28},
    {25, Variant::plus, 2, 28},    {26, Variant::belvane, 1, 16}, {28, Variant::plus, 2, 16},
    {30, Variant::belvane, 2, 24}, {31, Variant::belvane, 3, 32}, {0, Variant::vq70, 4, 24},
};

// --- the numbers that sections have ---

// The rows share the numbers of their sections. Only their buses are of two kinds, and so is the aux panel.
enum Place : u8 { PROGRAM_ROW = BUSES, ME_ROW = 0x10, EXTENDED_AUX = 0x41 };

struct Numbers {
    u8 place, first, last;
};

// clang-format off
constexpr Numbers KEYS[] = {
    {PROGRAM_ROW, 0x00, 0x22}, {PROGRAM_ROW, 0x40, 0x62}, {PROGRAM_ROW, 0x70, 0x78}, {PROGRAM_ROW, 0x80, 0xA2},
    {PROGRAM_ROW, 0xA8, 0xBF}, {PROGRAM_ROW, 0xEA, 0xEF},
    {ME_ROW, 0x00, 0x22}, {ME_ROW, 0x40, 0x62}, {ME_ROW, 0x80, 0xA2}, {ME_ROW, 0xC0, 0xE2}, {ME_ROW, 0xE7, 0xEC},
    {ME_ROW, 0xEE, 0xEE},
    {TRANSITION, 0x00, 0x10}, {TRANSITION, 0x50, 0x51}, {TRANSITION, 0x60, 0x6B}, {TRANSITION, 0x70, 0x73},
    {KEYER, 0x00, 0x1A}, {KEYER, 0x1D, 0x22},
    {KEYPAD, 0x00, 0x2A},
    {DSK, 0x00, 0x05}, {DSK, 0x18, 0x1E}, {DSK, 0x20, 0x21}, {DSK, 0x28, 0x29}, {DSK, 0x2C, 0x2F},
    {AUX, 0x00, 0x38}, {AUX, 0x3A, 0x3A}, {AUX, 0x3C, 0x3C}, {AUX, 0x3E, 0x3E}, {AUX, 0x40, 0x40}, {AUX, 0x42, 0x45},
    {AUX, 0x47, 0x4B}, {AUX, 0x5B, 0x5F}, {AUX, 0x7F, 0x7F}, {AUX, 0xE7, 0xE8}, {AUX, 0xEA, 0xEC}, {AUX, 0xEE, 0xEE},
    {EXTENDED_AUX, 0x00, 0x1F}, {EXTENDED_AUX, 0x32, 0x45}, {EXTENDED_AUX, 0x47, 0x7D}, {EXTENDED_AUX, 0x7F, 0x7F},
    {EXTENDED_AUX, 0xE5, 0xEC}, {EXTENDED_AUX, 0xEE, 0xEE},
    {MACHINES, 0x00, 0x12}, {MACHINES, 0x20, 0x24}, {FADE_TO_BLACK, 0x00, 0x01}, {MATTE, 0x00, 0x06},
    {MATTE, 0x10, 0x13}, {POSITIONER, 0x00, 0x09}, {POSITIONER, 0x10, 0x14}, {WIPE, 0x00, 0x30}, {MASK, 0x00, 0x0A},
    {DELEGATION, 0x00, 0x0F}, {DELEGATION, 0x20, 0x23}, {MENU, 0x00, 0x0B},
};

constexpr Numbers LAMPS[] = {  // without a key
    {PROGRAM_ROW, 0xF0, 0xF2}, {PROGRAM_ROW, 0xF4, 0xF6}, {PROGRAM_ROW, 0xF8, 0xFA},
    {ME_ROW, 0xF0, 0xF2}, {ME_ROW, 0xF4, 0xF6}, {ME_ROW, 0xF8, 0xFA}, {ME_ROW, 0xFC, 0xFE},
    {TRANSITION, 0x11, 0x21}, {KEYER, 0x1B, 0x1C}, {DSK, 0x06, 0x17}, {DSK, 0x22, 0x27},
    {AUX, 0x80, 0xDF}, {AUX, 0xF0, 0xF4}, {EXTENDED_AUX, 0x80, 0xDF}, {EXTENDED_AUX, 0xF0, 0xF4},
    {MACHINES, 0x13, 0x14}, {MATTE, 0x07, 0x07}, {DIAGNOSIS, 0x00, 0x03}, {DELEGATION, 0x10, 0x17},
    {LOW_LIGHTS, 0x00, 0xFF}, {LOW_LIGHTS + 1, 0x00, 0xFF}, {LOW_LIGHTS + 2, 0x00, 0xFF},
};

constexpr Numbers FADER_COLUMNS[] = {{TRANSITION, 0x30, 0x3E}, {MACHINES, 0x30, 0x3E}};  // of Plus panels

constexpr Numbers DISPLAYS[] = {
    {PROGRAM_ROW, 0x00, 0x1F}, {PROGRAM_ROW, 0x80, 0x9F}, {PROGRAM_ROW, 0xA0, 0xA2}, {PROGRAM_ROW, 0xA4, 0xA5},
    {ME_ROW, 0x00, 0x1F}, {ME_ROW, 0xA0, 0xA0}, {ME_ROW, 0xA2, 0xA5},
    {TRANSITION, 0x00, 0x06}, {TRANSITION, 0x10, 0x10}, {TRANSITION, 0x12, 0x14}, {TRANSITION, 0x16, 0x16},
    {TRANSITION, 0x20, 0x20}, {TRANSITION, 0x22, 0x24}, {TRANSITION, 0x26, 0x26},
    {TRANSITION, 0x30, 0x30}, {TRANSITION, 0x32, 0x34}, {TRANSITION, 0x36, 0x36},
    {KEYER, 0x00, 0x02}, {KEYPAD, 0x00, 0x07}, {DSK, 0x00, 0x03}, {AUX, 0x00, 0x1F}, {EXTENDED_AUX, 0x00, 0x50},
    {MACHINES, 0x00, 0x03}, {MATTE, 0x00, 0x01}, {POSITIONER, 0x00, 0x0B}, {MASK, 0x00, 0x01},
};
// clang-format on

int placeOf(int section, Variant variant, int dil)
{
    const int place = withoutRow(section);
    if (place == AUX && dil & EXTENDED_AUX_SWITCH)
        return EXTENDED_AUX;
    return place == BUSES && section != PROGRAM_ROW && variant != Variant::belvane ? int(ME_ROW) : place;
}

// A row has 32 sources. A panel with fewer keys lacks the first ones.
bool isMissingSource(int place, int number, int sources)
{
    const bool isOfRow = place == PROGRAM_ROW || place == ME_ROW;
    const bool isOfAux = (place == AUX || place == EXTENDED_AUX) && number < 0x20;
    return (isOfRow || isOfAux) && number % 0x40 < 32 - sources;
}

template <class Call>
void forNumbers(std::span<const Numbers> all, int place, int count, Call call)
{
    for (const Numbers& numbers : all)
        if (numbers.place == place)
            for (int number = numbers.first; number <= numbers.last && number < count; number++)
                call(number);
}

}  // namespace

const PanelModel& panelModel(int model)
{
    const auto found = std::ranges::find(MODELS, model, &PanelModel::model);
    return found != std::end(MODELS) ? *found : std::end(MODELS)[-1];
}

std::span<const PanelModel> panelModels() { return std::span(MODELS).first(std::size(MODELS) - 1); }

std::vector<Address> Wires::fitted() const
{
    std::vector<Address> result;
    for (std::size_t id = 0; id < bySection.size(); id++)
        for (std::size_t number = 0; number < bySection[id].size(); number++)
            if (bySection[id][number] != NO_WIRE)
                result.push_back(Address(id << 8 | number));
    return result;
}

u8 asMounted(const Wiring& wiring, int board, int byte, u8 lamps)
{
    if (wiring.panel.model != 30 || board != 1 || byte >= 64 || byte % 8 != 0)
        return lamps;
    u8 result = 0;
    for (int bit = 0; bit < 8; bit++)
        result = u8(result << 1 | (lamps >> bit & 1));
    return result;
}

void wireSections(Wiring& wiring, std::span<const SectionSize> sections, int dil, Wirer& wirer)
{
    const auto [model, variant, rows, sources] = wiring.panel;
    const auto lamp = [&](int section, int number, bool hasKey) {
        const Address address = Address(section << 8 | number);
        if (u16& wire = wiring.lamps.section(section)[number]; wire == NO_WIRE)
            wire = wirer.lamp(address, hasKey);
    };
    for (const auto& [id, lampCount, displayCount] : sections) {
        const int section = id, place = placeOf(id, variant, dil);
        wiring.lamps.resize(id, lampCount);
        wiring.displays.resize(id, displayCount);
        forNumbers(KEYS, place, lampCount, [&](int number) {
            if (isMissingSource(place, number, sources))
                return;
            lamp(section, number, true);
            if (const int input = wirer.input(Address(section << 8 | number)); input >= 0)
                wiring.keys[input] = Address(section << 8 | number);
        });
        forNumbers(DISPLAYS, place, displayCount, [&](int number) {
            if (!isMissingSource(place, number, sources))
                wiring.displays.section(section)[number] = wirer.display(Address(section << 8 | number));
        });
    }
    for (const auto& [id, lampCount, displayCount] : sections) {
        const int section = id, place = placeOf(id, variant, dil);
        const auto keyless = [&](int number) { lamp(section, number, false); };
        forNumbers(LAMPS, place, lampCount, keyless);
        if (variant == Variant::plus)
            forNumbers(FADER_COLUMNS, place, lampCount, keyless);
    }
}

const Wiring& wiring(int model, int dil)
{
    static std::mutex mutex;
    static std::map<std::pair<int, int>, Wiring> made;
    dil &= JOYSTICK_SWITCH | EXTENDED_AUX_SWITCH;
    if (int number = 0; model == 30 && sysSwitchboardFirmwareGet(3, &number, 0, 0, 0) == OK && number == WIDE_BOARD)
        dil |= HAS_WIDE_BOARD;
    const std::lock_guard lock(mutex);
    const auto [entry, isNew] = made.try_emplace({model, dil});
    Wiring& result = entry->second;
    if (isNew) {
        constexpr void (*WIRE[])(Wiring&, int) = {wireVq70, wirePlus, wireBelvane};
        result.panel = panelModel(model);
        for (auto& strip : result.onAirStrips)
            strip.fill(NO_WIRE);
        for (auto& groups : result.onAirGroups)
            groups.fill(-1);
        WIRE[int(result.panel.variant)](result, dil);
    }
    return result;
}

}  // namespace electronics
