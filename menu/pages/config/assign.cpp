// Which input each source key of the panel selects, for one bus or for all of them.
#include "com/core/shared_numbers.h"
#include "menu/pages/config/config.h"
#include "menu/pages/config/source_keys.h"
#include "menu/pages/pages.h"
#include "menu/runtime/command.h"
#include "panel/hardware/model.h"
#include "panel/settings/environment.h"
#include "panel/state/assignment.h"

namespace {

constexpr TCmdDestObj ASSIGNMENT = CAssign::ADDRESS;
constexpr u8 ALL_BUSES = 255, ALL_AUX = 254, NO_INPUT = SourceKeys::NO_INPUT, SHIFT = 249, SHIFT_3 = 250;
constexpr bool isShift(u8 input) { return input == SHIFT || input == SHIFT_3; }

u8 selectedBus = ALL_BUSES;  // by the operator

int keysInARow() { return std::max(panelKeys().sources, 1); }
int levels()
{
    const int shiftKeys = CYMParameter({MOT_CPENV, CMpCpEnvironment::NumShiftButtons}).GetIntValue();
    return shiftKeys == 1 ? 2 : shiftKeys == 2 ? 3 : 1;
}
u8 inputOf(int key, u8 bus = selectedBus)
{
    const int place = CAssign::placeOf(key);
    return place < 0 ? NO_INPUT : CAssign::GetInstance()->GetInput(CAssign::BusToAssign(bus), place);
}

// --- buses ---

constexpr struct {
    const char* name;  // "": here come the aux buses
    u8 bus;
    // clang-format off
} s_popupBusDel[]{
    {"PP Bgd + Fill", 0}, {"ME1 Bgd + Fill", 1}, {"ME2 Bgd + Fill", 2}, {"ME3 Bgd + Fill", 3}, {"MEh Bgd + Fill", 4},
    {"PP Key", 16}, {"ME1 Key", 17}, {"ME2 Key", 18}, {"ME3 Key", 19}, {"MEh Key", 20}, {"", 0}, {"RAM Rec", 81},
    {"Util1 PP", 112}, {"Util1 ME1", 113}, {"Util1 ME2", 114}, {"Util1 ME3", 115},
    {"Util2 PP", 116}, {"Util2 ME1", 117}, {"Util2 ME2", 118}, {"Util2 ME3", 119},
};
// clang-format on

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
    return std::ranges::any_of(busesNow({}), [&](const Choices::Choice& bus) {
        return bus.value < ALL_AUX && (selectedBus == ALL_BUSES || isAux(bus.value)) &&
               inputOf(key, static_cast<u8>(bus.value)) != input;
    });
}

constexpr Behaviour choosesBus{
    .show =
        [](Look& button, const Control& control) {
            button.value = selectedBus;
            button.text = busesNow(control).TextOf(selectedBus);
        },
    .choose = [](const Control&, int bus) { selectedBus = static_cast<u8>(bus); },
};

// Keys move within their level, and no shift key with them.
constexpr SourceKeys keys{
    .count = [] { return keysInARow() * levels(); },
    .inALevel = keysInARow,
    .lastBehind = [](int key) { return ((key - 1) / keysInARow() + 1) * keysInARow(); },
    .inputOf = [](int key) { return inputOf(key); },
    .assign =
        [](int key, u8 input) {
            CYMCommand(AC_SET_ABSOLUTE, ASSIGNMENT, CAssign::InputAssign)
                .put(selectedBus)
                .put(static_cast<u8>(key))
                .put(isShift(input) ? NO_INPUT : input)
                .Send(TO_SELF);
        },
    .isFixed = [](int key) { return isShift(inputOf(key)); },
    .isMixed = isMixed,
};

// clang-format off
constexpr CYMPopupElement s_popupResetAssign[]{
    {"like\nBgnd", "Bgnd", 0, CAssign::LIKE_ME}, {"like\n\"AUX All\"", "AUX All", 0, CAssign::LIKE_DEFAULT_AUX},
    {"like\n\"All\"", "All", 0, CAssign::LIKE_DEFAULT}, {"Black\nLeft", "Bl Left", 0, CAssign::BLACK_LEFT},
    {"Black\nRight", "Bl Right", 0, CAssign::BLACK_RIGHT}, {"All to\nNone", "All None", 0, CAssign::NOTHING}, {},
};
// clang-format on
constexpr Behaviour resetsKeys{
    .show =
        [](Look& popup, const Control&) {
            const bool hasBackground =
                (selectedBus >= 16 && selectedBus <= 19) || (selectedBus >= 112 && selectedBus <= 119);
            if (!hasBackground)
                popup.withheld.push_back(CAssign::LIKE_ME);
            if (selectedBus == ALL_BUSES)
                popup.withheld.push_back(CAssign::LIKE_DEFAULT);
        },
    .choose =
        [](const Control&, int preset) {
            CYMCommand(AC_EVENT, ASSIGNMENT, CAssign::ResetAssign)
                .put(selectedBus)
                .put(static_cast<u8>(preset))
                .Send(TO_SELF);
        },
};

void beginAnew()
{
    selectedBus = ALL_BUSES;
    selectFirstSource();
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
            {table({10, 33, 250, 246}, inputLines).as(choosesSourceInput), {
                label({0, 0, 50}, "").as(inputNumber),
                label({50, 0, 125}, "").as(inputName),
            }},
            {table({270, 33, 340, 246}, SOURCE_KEYS<keys>).as(choosesSourceKey).turnedBy(1), {
                label({0, 0, 40}, "").as(sourceKeyNumber),
                label({40, 0, 40}, "").as(sourceKeyLevel<keys>),
                label({80, 0, 40}, "").as(sourceKeyOnLevel<keys>),
                label({120, 0, 40}, "").as(sourceNumber<keys>),
                label({160, 0, 105}, "").as(sourceName<keys>),
            }},
            label({12, 10, 100}, "Input").left(),
            label({272, 10, 100}, "Button").left(),
            label({392, 10, 200}, "Assigned Source").left(),
            popup({10, 282}, "Select Bus Row").offers(busesNow).as(choosesBus),
            actions({120, 282}, "Reset\nAssign", s_popupResetAssign).titled("Reset Assignment").as(resetsKeys),
            event({220, 282}, "Insert", {}).as(insertsSource<keys>),
            event({320, 282}, "Delete", {}).as(deletesSource<keys>),
            event({420, 282}, "Assign None", {}).as(assignsNoSource<keys>),
            event({520, 282}, "Assign", {}).as(assignsSource<keys>),
        }},
    },
};
