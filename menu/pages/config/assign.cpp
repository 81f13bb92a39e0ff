// Which input each source key of the panel selects, for one bus or for all of them.
#include "menu/controls/behaviours.h"
#include "menu/pages/config/config.h"
#include "menu/pages/home/identifiers.h"
#include "menu/pages/pages.h"
#include "menu/runtime/command.h"
#include "panel/hardware/model.h"
#include "panel/settings/environment.h"
#include "panel/state/assignment.h"

#include <algorithm>

namespace {

constexpr TCmdDestObj ASSIGNMENT{CD_PANEL, 0x10};
constexpr u8 ALL_BUSES = 255, ALL_AUX = 254, NO_INPUT = 255, SHIFT = 249, SHIFT_3 = 250;
constexpr bool isShift(u8 input) { return input == SHIFT || input == SHIFT_3; }

// What the operator has chosen on this page.
u8 selectedBus = ALL_BUSES;
int selectedInput = 0, selectedKey = 1;

int keysInARow() { return std::max(panelKeys().sources, 1); }
int levels()
{
    const int shiftKeys = CYMParameter({MOT_CPENV, CMpCpEnvironment::NumShiftButtons}).GetIntValue();
    return shiftKeys == 1 ? 2 : shiftKeys == 2 ? 3 : 1;
}
int levelOf(int key) { return (key - 1) / keysInARow(); }
u8 inputOf(int key, u8 bus = selectedBus)
{
    const int place = CAssign::placeOf(key);
    return place < 0 ? NO_INPUT : CAssign::GetInstance()->GetInput(CAssign::BusToAssign(bus), place);
}

// --- buses ---

constexpr struct {
    const char* name;  // "": here come the aux buses
    u8 bus;
} s_popupBusDel[]{
    {"PP Bgd + Fill", 0}, {"ME1 Bgd + Fill", 1}, {"ME2 Bgd + Fill", 2}, {"ME3 Bgd + Fill", 3}, {"MEh Bgd + Fill", 4},
    {"PP Key", 16}, {"ME1 Key", 17}, {"ME2 Key", 18}, {"ME3 Key", 19}, {"MEh Key", 20}, {"", 0}, {"RAM Rec", 81},
    {"Util1 PP", 112}, {"Util1 ME1", 113}, {"Util1 ME2", 114}, {"Util1 ME3", 115},
    {"Util2 PP", 116}, {"Util2 ME1", 117}, {"Util2 ME2", 118}, {"Util2 ME3", 119},
};

Choices busesNow(const Control&)
{
    Choices all;
    all.Add("All Bus Rows", "", ALL_BUSES);
    all.Add("All AUX", "", ALL_AUX);
    for (const auto& [name, bus] : s_popupBusDel)
        if (*name)
            all.Add(name, "", bus);
        else
            for (int aux = 1; aux <= 38; ++aux)
                all.Add("AUX " + std::to_string(aux), "", 32 + aux);
    return all;
}
bool isAux(int bus) { return (bus >= 33 && bus <= 70) || bus == 81; }

// The buses that the row stands for have different inputs on this key.
bool isMixed(int key)
{
    if (selectedBus != ALL_BUSES && selectedBus != ALL_AUX)
        return false;
    const u8 input = inputOf(key);
    Choices all = busesNow({});
    for (const CYMPopupElement* bus = all.Elements(); bus->text; ++bus)
        if (bus->value < ALL_AUX && (selectedBus == ALL_BUSES || isAux(bus->value)) &&
            inputOf(key, static_cast<u8>(bus->value)) != input)
            return true;
    return false;
}

constexpr Behaviour choosesBus{
    .show =
        [](Look& button, const Control& control) {
            button.value = selectedBus;
            Choices all = busesNow(control);
            for (const CYMPopupElement* bus = all.Elements(); bus->text; ++bus)
                if (bus->value == selectedBus)
                    button.text = bus->text;
        },
    .choose = [](const Control&, double bus) { selectedBus = static_cast<u8>(static_cast<int>(bus)); },
};

// --- the two tables ---

std::vector<u8> inputs()
{
    std::vector<u8> all;
    Choices list = GetInputList(INPUTS_ALL);
    for (const CYMPopupElement* each = list.Elements(); each->text; ++each)
        all.push_back(static_cast<u8>(each->value));
    return all;
}
constexpr Lines INPUTS{
    .count = [] { return static_cast<int>(inputs().size()); },
    .at = [](int row) { return Line{.value = inputs()[static_cast<std::size_t>(row)]}; },
};
constexpr Lines KEYS{
    .count = [] { return keysInARow() * levels(); },
    .at = [](int row) { return Line{.value = row + 1, .isLit = isMixed(row + 1)}; },
};
constexpr Behaviour choosesInput{
    .show = [](Look& table, const Control&) { table.value = selectedInput; },
    .choose = [](const Control&, double input) { selectedInput = static_cast<int>(input); },
};
constexpr Behaviour choosesKey{
    .show = [](Look& table, const Control&) { table.value = selectedKey; },
    .choose = [](const Control&, double key) { selectedKey = static_cast<int>(key); },
};

std::string twoDigits(int number) { return (number < 10 ? "0" : "") + std::to_string(number); }
std::string levelName(int key) { return levelOf(key) == 0 ? "" : levelOf(key) == 1 ? "2nd" : "3rd"; }

constexpr Behaviour keyNumber{.show = [](Look& cell, const Control& control) { cell.text = twoDigits(control.line); }};
constexpr Behaviour keyLevel{.show = [](Look& cell, const Control& control) { cell.text = levelName(control.line); }};
constexpr Behaviour keyOnLevel{.show = [](Look& cell, const Control& control) {
    cell.text = levelOf(control.line) == 0 ? "" : twoDigits((control.line - 1) % keysInARow() + 1);
}};
constexpr Behaviour sourceNumber{
    .show = [](Look& cell, const Control& control) { cell.text = GetFixedVidInpName(inputOf(control.line)); },
};
constexpr Behaviour sourceName{.show = [](Look& cell, const Control& control) {
    const u8 input = inputOf(control.line);
    cell.text = input == NO_INPUT ? "none" : GetVideoInputName(input);
}};

// --- what the buttons do; keys move within their level, and no shift key with them ---

void assign(int key, u8 input)
{
    CYMCommand(AC_SET_ABSOLUTE, ASSIGNMENT, CAssign::InputAssign)
        .put(selectedBus)
        .put(static_cast<u8>(key))
        .put(isShift(input) ? NO_INPUT : input)
        .Send(TO_SELF);
}
int lastOfLevel() { return (levelOf(selectedKey) + 1) * keysInARow(); }

void nextKey() { selectedKey = std::min(selectedKey + 1, KEYS.count()); }
void nextInput()
{
    const auto all = inputs();
    const auto now = std::ranges::find(all, selectedInput);
    if (now != all.end() && now + 1 != all.end())
        selectedInput = *(now + 1);
}

void notOnShift(Look& button, const Control&) { button.disabled |= isShift(inputOf(selectedKey)); }

constexpr Behaviour inserts{.show = notOnShift, .press = [](const Control&) {
    std::vector<u8> moved;
    for (int key = selectedKey; key < lastOfLevel(); ++key)
        moved.push_back(inputOf(key));
    for (int key = lastOfLevel(); key > selectedKey; --key)
        assign(key, moved[static_cast<std::size_t>(key - selectedKey - 1)]);
    assign(selectedKey, static_cast<u8>(selectedInput));
}};
constexpr Behaviour deletes{.show = notOnShift, .press = [](const Control&) {
    std::vector<u8> moved;
    for (int key = selectedKey + 1; key <= lastOfLevel(); ++key)
        moved.push_back(inputOf(key));
    for (int key = selectedKey; key < lastOfLevel(); ++key)
        assign(key, moved[static_cast<std::size_t>(key - selectedKey)]);
    assign(lastOfLevel(), NO_INPUT);
}};
constexpr Behaviour assignsNone{.show = notOnShift, .press = [](const Control&) {
    assign(selectedKey, NO_INPUT);
    nextKey();
}};
constexpr Behaviour assigns{.show = notOnShift, .press = [](const Control&) {
    assign(selectedKey, static_cast<u8>(selectedInput));
    nextInput();
    nextKey();
}};

constexpr CYMPopupElement s_popupResetAssign[]{
    {"like\nBgnd", "Bgnd", 0, CAssign::LIKE_ME}, {"like\n\"AUX All\"", "AUX All", 0, CAssign::LIKE_DEFAULT_AUX},
    {"like\n\"All\"", "All", 0, CAssign::LIKE_DEFAULT}, {"Black\nLeft", "Bl Left", 0, CAssign::BLACK_LEFT},
    {"Black\nRight", "Bl Right", 0, CAssign::BLACK_RIGHT}, {"All to\nNone", "All None", 0, CAssign::NOTHING}, {},
};
constexpr Behaviour resetsKeys{
    .show =
        [](Look& popup, const Control&) {
            popup.text = "Reset\nAssign";
            const bool hasBackground = (selectedBus >= 16 && selectedBus <= 19) || (selectedBus >= 112 && selectedBus <= 119);
            if (!hasBackground)
                popup.withheld.push_back(CAssign::LIKE_ME);
            if (selectedBus == ALL_BUSES)
                popup.withheld.push_back(CAssign::LIKE_DEFAULT);
        },
    .choose =
        [](const Control&, double preset) {
            CYMCommand(AC_EVENT, ASSIGNMENT, CAssign::ResetAssign)
                .put(selectedBus)
                .put(static_cast<u8>(static_cast<int>(preset)))
                .Send(TO_SELF);
        },
};

void beginAnew()
{
    selectedBus = ALL_BUSES;
    selectedInput = inputs().front();
    selectedKey = 1;
}

}  // namespace

// clang-format off
const Page CYMenuConfigCPAssign{
    .id = MID_CONFIG_CP_ASSIGN,
    .base = &CYMenuConfigBase,
    .title = "CP Assign",
    .opened = beginAnew,
    .controls = {
        {frame({10, 42, 620, 355}, ""), {
            {table({10, 33, 250, 246}, INPUTS).as(choosesInput), {
                label({0, 0, 50}, "").as(inputNumber),
                label({50, 0, 125}, "").as(inputName),
            }},
            {table({270, 33, 340, 246}, KEYS).as(choosesKey).turnedBy(1), {
                label({0, 0, 40}, "").as(keyNumber),
                label({40, 0, 40}, "").as(keyLevel),
                label({80, 0, 40}, "").as(keyOnLevel),
                label({120, 0, 40}, "").as(sourceNumber),
                label({160, 0, 105}, "").as(sourceName),
            }},
            label({12, 10, 100}, "Input").left(),
            label({272, 10, 100}, "Button").left(),
            label({392, 10, 200}, "Assigned Source").left(),
            popup({10, 282}, "Select Bus Row").offers(busesNow).as(choosesBus),
            popup({120, 282}, "Reset Assignment").of(s_popupResetAssign).as(resetsKeys),
            event({220, 282}, "Insert", {}).as(inserts),
            event({320, 282}, "Delete", {}).as(deletes),
            event({420, 282}, "Assign None", {}).as(assignsNone),
            event({520, 282}, "Assign", {}).as(assigns),
        }},
    },
};
