// The corrections of red, green and blue, of buses and of inputs. An input's keywords are those of a bus, further up.
#include "com/model/input.h"
#include "menu/pages/colour/corrections.h"
#include "menu/pages/pages.h"

#include <algorithm>

namespace {

using enum CRgbBusCorrection::Kw;
using Function = CRgbBusCorrection::Kw;  // of red; the other colours follow in steps

enum Colour { RED, GREEN, BLUE, COLOURS };
constexpr int STEP = GreenReset - RedReset, INPUT_OFFSET = int{CVideoInput::RgbCorrRedReset} - int{RedReset};
static_assert(BlueReset - GreenReset == STEP && CVideoInput::RgbCorrSyncMask == ColorSyncMask + INPUT_OFFSET);

// The panel remembers neither the bus nor the way of adjusting over a restart.
int correctedBus = BUS_PGM;
enum AdjustMode { GAIN_LIFT = 1, WHITE_BLACK = 2 } adjustMode = GAIN_LIFT;
int adjustModeNow() { return adjustMode; }
u16 busNow() { return static_cast<u16>(correctedBus); }

constexpr Parm parm(bool ofInput, int kw)
{
    if (ofInput)
        return {MOT_INPUT, static_cast<u8>(kw + INPUT_OFFSET)};
    return {.type = MOT_RGBCORR, .kw = static_cast<u8>(kw), .element = busNow};
}
template <bool ofInput>
constexpr Parm value(Function function, int colour)
{
    return parm(ofInput, function + STEP * colour);
}

// --- what is uncalibrated ---

bool isUncalibrated(bool ofInput, int object)
{
    bool isAny = false;
    for (int colour = RED; colour < COLOURS; ++colour) {
        Parm flag = parm(ofInput, RedUncalibrate + STEP * colour);
        flag.element = nullptr;
        (ofInput ? flag.co = static_cast<u8>(object) : flag.index = static_cast<u16>(object));
        isAny |= CYMParameter(flag).GetIntValue() != 0;
    }
    return isAny;
}
std::vector<int> uncalibratedBuses()
{
    std::vector<int> buses;
    for (int bus = 0; bus < BUSES; ++bus)
        if (isUncalibrated(false, bus))
            buses.push_back(bus);
    return buses;
}
std::vector<int> uncalibratedInputs()
{
    std::vector<int> found;
    for (const auto& input : correctedInputs())
        if (isUncalibrated(true, input.value))
            found.push_back(input.value);
    return found;
}
bool anyBus() { return !uncalibratedBuses().empty(); }
bool anyInput() { return !uncalibratedInputs().empty(); }

// --- one colour ---

void reset(const CYMParameter& one, TCmdDestObj object, std::span<const u8> bus)
{
    const bool ofInput = one.GetParm().type == MOT_INPUT;
    for (int colour = RED; colour < COLOURS; ++colour) {
        CYMCommand command(AC_EVENT, object, parm(ofInput, RedReset + STEP * colour).kw);
        for (const u8 number : bus)
            command.put(number);
        command.Send(TO_MAINFRAME_AND_MACRO);
    }
}

enum Extent { COLOUR, WHOLE, ALL };
constexpr Behaviour resets{.choose = [](const Control& control, int extent) {
    const CYMParameter one(control.parm);
    if (extent == COLOUR)
        return one.Trigger();
    if (one.GetParm().type != MOT_INPUT) {
        constexpr u8 ALL_BUSES = 0xFF;
        const u8 bus = extent == ALL ? ALL_BUSES : static_cast<u8>(one.GetParm().index);
        return reset(one, one.GetAddress(), {&bus, 1});
    }
    if (extent == WHOLE)
        return reset(one, one.GetAddress(), {});
    for (const auto& input : correctedInputs())
        reset(one, {CD_INPUT, static_cast<u8>(input.value)}, {});
}};

constexpr Behaviour adjusts{
    .show = [](Look& button, const Control& control) { button.pressed = control.number == adjustMode; },
    .press = [](const Control& control) { adjustMode = static_cast<AdjustMode>(control.number); },
};

// What is done to one colour can be done to others as well: the value has a bit for each of them.
constexpr Behaviour goesAlong{
    .show = [](Look& button, const Control& control) { button.pressed = button.value >> control.number & 1; },
    .press =
        [](const Control& control) {
            const CYMParameter colours(control.parm);
            colours.SetIntValue(colours.GetIntValue() ^ 1 << control.number);
        },
};

// The operator who goes on to another colour begins with that one alone.
template <bool ofInput>
constexpr Behaviour ofColour{
    .show =
        [](Look& group, const Control& control) {
            group.lit = CYMParameter(value<ofInput>(RedUncalibrate, control.number)).GetIntValue() != 0;
        },
    .press = [](const Control&) { CYMParameter(parm(ofInput, ColorSyncMask)).SetIntValue(0); },
};

// clang-format off
constexpr CYMPopupElement s_popupReset[2][4]{
    {{"Reset\nColor", "", 0, COLOUR}, {"Reset\nBus", "", 0, WHOLE}, {"Reset\nME", "", 0, ALL}, {}},
    {{"Reset\nColor", "", 0, COLOUR}, {"Reset\nInput", "", 0, WHOLE}, {"Reset\nAll Inp.", "", 0, ALL}, {}},
};
constexpr struct {
    const char* alsoApply;
    int others[2];
} s_colours[]{
    {"Changes to red also apply to", {GREEN, BLUE}}, {"Changes to green also apply to", {RED, BLUE}},
    {"Changes to blue also apply to", {RED, GREEN}},
};
constexpr const char* s_names[]{"Red", "Green", "Blue"};

template <bool ofInput, int colour>
constexpr Page CYMSubmenuRGBCorrection{
    .place = {200, 40, 440, 440},
    .titleNow = [] { return ofInput ? nameOfInput() : nameOfBus(correctedBus); },
    .controls = {
        {frame({10, 65, 220, 100}, "Adjustment Mode"), {
            choice({15, 4}, "Gain /\nLift", GAIN_LIFT).as(adjusts),
            choice({115, 4}, "White /\nBlack", WHITE_BLACK).as(adjusts),
        }},
        actions({25, 175}, "Reset", s_popupReset[ofInput], value<ofInput>(RedReset, colour)).as(resets),
        toggle({125, 175}, "Corr.\nOn", value<ofInput>(RedOn, colour)),
        {frame({10, 255, 220, 100}, s_colours[colour].alsoApply), {
            choice({15, 4}, s_names[s_colours[colour].others[0]], s_colours[colour].others[0], parm(ofInput, ColorSyncMask)).as(goesAlong),
            choice({115, 4}, s_names[s_colours[colour].others[1]], s_colours[colour].others[1], parm(ofInput, ColorSyncMask)).as(goesAlong),
        }},
        digipot(0, "Gain", value<ofInput>(RedGain, colour)).on(GAIN_LIFT),
        digipot(1, "Lift", value<ofInput>(RedLift, colour)).on(GAIN_LIFT),
        digipot(0, "White", value<ofInput>(RedWhite, colour)).on(WHITE_BLACK),
        digipot(1, "Black", value<ofInput>(RedBlack, colour)).on(WHITE_BLACK),
        digipot(2, "Gamma", value<ofInput>(RedGamma, colour)),
    },
};

constexpr Page CYMenuRGBCorrBase{
    .controls = {
        tab({10, 400}, "Bus", MID_RGB_CORR_BUS).as(litWhile<anyBus>),
        tab({100, 400}, "Input", MID_RGB_CORR_INPUT).as(litWhile<anyInput>),
    },
};

template <bool ofInput>
constexpr Page colours{
    .base = &CYMenuRGBCorrBase,
    .controls = {
        {frame({10, 115, 170, 275}, ""), {
#define LINE(y, text, function, colour) line({5, y, 80}, text, value<ofInput>(function, colour), value<ofInput>(RedOn, colour))
#define COLOUR(y, name, colour)                                                                                  \
            label({90, y, 70}, name),                                                                            \
            {group({90, y + 20}, colour).opens(CYMSubmenuRGBCorrection<ofInput, colour>).as(ofColour<ofInput>), { \
                LINE(y + 23, "Gain", RedGain, colour).on(GAIN_LIFT),                                             \
                LINE(y + 41, "Lift", RedLift, colour).on(GAIN_LIFT),                                             \
                LINE(y + 23, "White", RedWhite, colour).on(WHITE_BLACK),                                         \
                LINE(y + 41, "Black", RedBlack, colour).on(WHITE_BLACK),                                         \
                LINE(y + 59, "Gamma", RedGamma, colour),                                                         \
            }}
            COLOUR(5, "Red", RED), COLOUR(95, "Green", GREEN), COLOUR(185, "Blue", BLUE),
#undef COLOUR
#undef LINE
        }},
    },
};

// --- which bus or input ---

constexpr CYMPopupElement s_popupBuses[]{
    {"Program", "Program", 0, BUS_PGM}, {"Preset", "Preset", 0, BUS_PST},
    {"Utility 1", "Utility 1", 0, BUS_SPEC1}, {"Utility 2", "Utility 2", 0, BUS_SPEC2},
    {"Key 1", "Key 1", 1, BUS_FILL1}, {"Key 2", "Key 2", 1, BUS_FILL2},
    {"Key 3", "Key 3", 1, BUS_FILL3}, {"Key 4", "Key 4", 1, BUS_FILL4}, {},
};
// clang-format on

void mark(Look& popup, int chosen, std::vector<int> uncalibrated)
{
    popup.value = chosen;
    popup.lit = std::ranges::count(uncalibrated, chosen) > 0;
    popup.marked = std::move(uncalibrated);
}

constexpr Behaviour choosesBus{
    .show =
        [](Look& popup, const Control&) {
            popup.text = s_busNames[correctedBus];
            mark(popup, correctedBus, uncalibratedBuses());
        },
    .choose = [](const Control&, int bus) { correctedBus = bus; },
};
constexpr Behaviour choosesInput{
    .show =
        [](Look& popup, const Control&) {
            popup.text = nameOfInput();
            mark(popup, workedOn(Last::INPUT), uncalibratedInputs());
        },
    .choose = worksOn<Last::INPUT>.choose,
};

}  // namespace

// clang-format off
const Page CYMenuRGBCorrBus{
    .id = MID_RGB_CORR_BUS,
    .base = &colours<false>,
    .title = "RGB Bus Correction",
    .layout = adjustModeNow,
    .instead = [] { return isOnMEh() ? int{MID_RGB_CORR_INPUT} : 0; },
    .controls = {
        {frame({10, 8, 110, 100}, "Delegation"), {popup({10, 4}, "Select Bus").of(s_popupBuses).as(choosesBus)}},
    },
};

const Page CYMenuRGBCorrInput{
    .id = MID_RGB_CORR_INPUT,
    .base = &colours<true>,
    .title = "RGB Input Correction",
    .layout = adjustModeNow,
    .opened = [] { workOnOneOf(correctedInputs()); },
    .controls = {
        {frame({10, 8, 110, 100}, "Delegation"), {
            popup({10, 4}, "Select Input").offers([](const Control&) { return correctedInputs(); }).as(choosesInput),
        }},
    },
};
