/*
 * Gives keys the functions of a video store or a transition wipe, from two tables whose rows hold
 * a key's place, label, kind and keyword. menuOf picks the table for an object and find the row
 * for a place; the row's kind then decides what a press sends, whether turning counts, when the
 * lamp is lit and what the display says. No state is kept here: lamp and text ask for the object's
 * value anew at each call. A place without a row does nothing, stays dark and shows a blank.
 */
#include "panel/areas/aux/soft_keys.h"

#include "com/devices/montage_processor.h"
#include "com/model/wipe.h"
#include "panel/areas/auto_delegation.h"
#include "panel/areas/rows.h"
#include "panel/hardware/displays.h"

#include <algorithm>

// --- the menus -------------------------------------------------------------------------------------------------------

namespace {

// A new kind needs cases in commandOf and softKeyText, or it falls to their defaults: an empty
// command and the plain label. The functions for turning and lamps name the kinds they accept, so
// there it would be ignored and dark.
enum Kind : u8 {
    ACTION,   // sends its number
    CHOICE,   // the same, and is lit while the object has it
    SWITCH,   // of one, or of several by their numbers
    NAMES,    // goes from name to name: the label holds them all
    STEPS,    // of 16, after the label
    TO_ZERO,  // is lit while there is something to set back
    TO_ZERO_UNLIT,
    PERCENT,         // 0 to 4095
    SIGNED_PERCENT,  // -2048 to 2047
    DEGREES,
    MOVE,  // the positioner moves the picture
};

struct SoftKey {
    int place;
    // For NAMES the length must be a multiple of four, because commandOf and softKeyText both
    // count the names in fours.
    std::string_view label;
    Kind kind;
    u8 kw;
    // ACTION and CHOICE send this as the value, while for SWITCH it is the index of one among
    // several; -1 is a switch without an index.
    int number = -1;
};

// Those of the video store are the first keys of a montage processor.
using store = CMpMontProc;

// clang-format off
constexpr SoftKey STORE[] = {
    { 8, "G-Fr", ACTION, store::Grab, 0},    { 9, "G-F1", ACTION, store::Grab, 1},    {10, "G-F2", ACTION, store::Grab, 2},
    {12, "F-Fr", SWITCH, store::Freeze, 0},  {13, "F-F1", SWITCH, store::Freeze, 1},  {14, "F-F2", SWITCH, store::Freeze, 2},
    {16, "R-Fr", CHOICE, store::OutputMode, 0}, {17, "R-F1", CHOICE, store::OutputMode, 1}, {18, "R-F2", CHOICE, store::OutputMode, 2},
    {20, "Pos ", SWITCH, store::PositionOn}, {21, "Get ", MOVE, store::PositionH},

    {22, "Efft", SWITCH, store::EffectsOn},  {23, "Ltch", SWITCH, store::LatchOn},
    {24, "HORZVERTH+V INV ", NAMES, store::LatchMode},   {25, "", PERCENT, store::LatchWidth},
    {26, "Strb", SWITCH, store::StrobeOn},   {27, "L-", STEPS, store::StrobeLive}, {28, "F-", STEPS, store::StrobeFreeze},
    {29, "Cpl ", SWITCH, store::Coupled},    {30, "Crop", SWITCH, store::Crop},    {31, "PixM", SWITCH, store::PixmanOn},

    {40, "Hue ", SWITCH, store::HueManipOn}, {41, "Inv ", SWITCH, store::HueInvert}, {42, "Kill", SWITCH, store::HueKill},
    {43, "Shft", TO_ZERO, store::HueShift},  {44, "", SIGNED_PERCENT, store::HueShift},
    {45, "Plte", TO_ZERO, store::Palette}, {46, "", PERCENT, store::Palette},
    {48, "Sat ", SWITCH, store::SatManipOn}, {49, "Inv ", SWITCH, store::SatInvert}, {50, "Kill", SWITCH, store::SatKill},
    {51, "Dpth", TO_ZERO, store::ModSat},  {52, "", SIGNED_PERCENT, store::ModSat},
    {53, "Pstr", TO_ZERO, store::Posterization}, {54, "", PERCENT, store::Posterization},
    {56, "Lum ", SWITCH, store::LumManipOn}, {57, "Inv ", SWITCH, store::LumInvert}, {58, "Kill", SWITCH, store::LumKill},
    {59, "Brgt", TO_ZERO, store::ModLum}, {60, "", SIGNED_PERCENT, store::ModLum},
    {61, "Solr", TO_ZERO, store::Solarization},  {62, "", PERCENT, store::Solarization},
    {63, "PixM", SWITCH, store::PixmanOn},
};
// Neighbours often share a keyword: key 9 sets the border's width back to zero, and key 10 shows
// and turns it.
constexpr SoftKey WIPE[] = {
    { 8, "Bord", SWITCH, CWipe::BorderOn},
    { 9, "Wdth", TO_ZERO, CWipe::BorderWidth},         {10, "", SIGNED_PERCENT, CWipe::BorderWidth},
    {11, "Opac", TO_ZERO, CWipe::BorderOpacity},       {12, "", PERCENT, CWipe::BorderOpacity},
    {14, "Rota", SWITCH, CWipe::RotationOn},           {15, "ANGLSPEDCOUP", NAMES, CWipe::RotationMode},
    {16, "Angl", TO_ZERO_UNLIT, CWipe::RotationAngle}, {17, "", DEGREES, CWipe::RotationAngle},
    {18, "Sped", TO_ZERO_UNLIT, CWipe::RotationSpeed}, {19, "", SIGNED_PERCENT, CWipe::RotationSpeed},
    {20, "Coup", TO_ZERO_UNLIT, CWipe::RotationCouple}, {21, "", SIGNED_PERCENT, CWipe::RotationCouple},
};
// clang-format on

constexpr int HIGHEST = 2047, FULL = 4095, STRENGTH = 273;  // of a step
// The short store menu ends after this many rows, so a row inserted before place 21 must raise the
// count. The assertion notices when the cut no longer falls on the positioner key.
constexpr std::size_t STORE_KEYS = 11, NAME = 4;
static_assert(STORE[STORE_KEYS - 1].kind == MOVE);

// No place twice, and in their order.
constexpr bool areInOrder(std::span<const SoftKey> menu)
{
    for (std::size_t i = 1; i < menu.size(); ++i)
        if (menu[i].place <= menu[i - 1].place)
            return false;
    return true;
}
static_assert(areInOrder(STORE) && areInOrder(WIPE));

std::span<const SoftKey> menuOf(TCmdDestObj object)
{
    // Instance 1 gets the short menu, 2 and 3 the whole table. An object without a menu yields an
    // empty span, which hasSoftKeys and find rely on.
    if (object.cd == CD_VIDEO_STORE && object.co >= 1 && object.co <= 3)
        return object.co == 1 ? std::span(STORE).first(STORE_KEYS) : std::span(STORE);
    return object.cd <= CD_ME3 && isTransitionWipe(object.co) ? std::span(WIPE) : std::span<const SoftKey>();
}

const SoftKey* find(const SoftKeyPlace& key)
{
    const auto menu = menuOf(key.object);
    const auto found = std::ranges::find(menu, key.place, &SoftKey::place);
    return found != menu.end() ? &*found : nullptr;
}

int valueOf(const SoftKeyPlace& key, const SoftKey& row)
{
    // A row without an index asks for index 0.
    return valueOf(key.object, row.kw, std::max(row.number, 0));
}

Command commandOf(const SoftKeyPlace& key, const SoftKey& row)
{
    const int value = valueOf(key, row);
    switch (row.kind) {
    case ACTION:
    case CHOICE:
        return set(row.kw, row.number);
    case SWITCH:
        return row.number < 0 ? set(row.kw, value == 0 ? 1 : 0) : set(row.kw, row.number, value == 0 ? 1 : 0);
    case NAMES:
        // The last name leads back to the first: of four names, value 3 gives (3 + 1) % 4 = 0.
        return set(row.kw, (value + 1) % static_cast<int>(row.label.size() / NAME));
    case STEPS:
        // Dividing first brings a value between two steps down to its step: 900 is step 3 and goes
        // to 4 * 273 = 1092, while 4095 is step 15 and returns to 0.
        return set(row.kw, Stored<u16>(static_cast<u16>((value / STRENGTH + 1) % 16 * STRENGTH)));
    case TO_ZERO:
    case TO_ZERO_UNLIT:
        return set(row.kw, Stored<s16>(0));
    // Value keys change by turning, and pressSoftKey has already taken MOVE out.
    default:
        return {};
    }
}

// The ends are 100, whatever lies between them.
Cell percentage(int value, int minimum, int maximum)
{
    // Without the added half of the value, 2047 of 4095 would show 49 instead of 50.
    const int part = 100 * value + value / 2;
    const std::string text = std::to_string(part / (value < 0 && minimum < 0 ? -minimum : maximum));
    // -100 fills the four characters, so it goes without the sign; 100 still has room for it.
    return cellOf(text.size() < NAME ? text + '%' : text);
}

}  // namespace

// --- what a key does and shows ---------------------------------------------------------------------------------------

bool hasSoftKeys(TCmdDestObj object) { return !menuOf(object).empty(); }

void pressSoftKey(SoftKeyPlace key)
{
    const SoftKey* const row = find(key);
    if (row != nullptr && row->kind == MOVE)
        CAutoDelegation::DelegateToPositioner({key.object.cd, key.object.co, row->kw});
    else if (row != nullptr)
        send(commandOf(key, *row).to(key.object), 1);
}

void turnSoftKey(SoftKeyPlace key, int steps)
{
    const SoftKey* const row = find(key);
    if (row != nullptr && (row->kind == PERCENT || row->kind == SIGNED_PERCENT || row->kind == DEGREES))
        send(increment(row->kw).to(key.object), steps);
}

Lamp softKeyLamp(SoftKeyPlace key)
{
    const SoftKey* const row = find(key);
    if (row == nullptr)
        return Dark;
    // Here the number is a value to compare with, not an index, so the object is asked without it.
    if (row->kind == CHOICE)
        return Lamp(valueOf(key.object, row->kw) == row->number);
    return Lamp((row->kind == SWITCH || row->kind == TO_ZERO) && valueOf(key, *row) != 0);
}

Cell softKeyText(SoftKeyPlace key)
{
    const SoftKey* const row = find(key);
    if (row == nullptr)
        return BLANK;
    const int value = valueOf(key, *row);
    switch (row->kind) {
    case NAMES:
        // Value 1 of the latch modes starts at character 4, VERT. The remainder wraps a value
        // beyond the last name, where substr would otherwise throw.
        return cellOf(row->label.substr(static_cast<std::size_t>(value) * NAME % row->label.size()));
    case STEPS: {
        // The padding keeps two digits: 819 is step 3, shown as L-03.
        const int step = value / STRENGTH;
        return cellOf(std::string(row->label) + (step < 10 ? "0" : "") + std::to_string(step));
    }
    case PERCENT:
        return percentage(value, 0, FULL);
    case SIGNED_PERCENT:
        return percentage(value, -HIGHEST - 1, HIGHEST);
    case DEGREES:
        // Both ends show 180 although the range is uneven: 2047 gives 369483 / 2047, cut to 180,
        // and -2048 gives -369664 / 2047, cut to -180.
        return cellOf(std::to_string((180 * value + value / 2) / HIGHEST));
    default:
        return cellOf(row->label);
    }
}
