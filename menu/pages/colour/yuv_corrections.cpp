// The corrections of brightness, contrast, saturation and balance. Buses, inputs and aux buses have the same.
#include "com/model/input.h"
#include "com/system/system.h"
#include "menu/pages/colour/corrections.h"
#include "menu/pages/pages.h"

#include <algorithm>

Choices correctedInputs() { return GetInputList(INPUTS_FOR_BUSES); }

std::string nameOfInput() { return GetVideoInputName(workedOn(Last::INPUT)); }

namespace {

int auxBuses() { return CSystem::GetInstance()->GetSysOptionMaxAux(); }

// --- what is uncalibrated ---

constexpr Parm busIsUncalibrated{MOT_BUSCORR, CorrUncalibrate},
    inputIsUncalibrated{MOT_INPUT, CVideoInput::Uncalibrate}, auxIsUncalibrated{MOT_AUXCORR, CorrUncalibrate};

bool is(Parm uncalibrated, int co, int bus = 0)
{
    uncalibrated.co = static_cast<u8>(co);
    uncalibrated.index = static_cast<u16>(bus);
    return CYMParameter(uncalibrated).GetIntValue() & 1;
}

bool anyBus()
{
    bool isAny = false;
    for (int bus = 0; bus < BUSES; ++bus)
        isAny |= is(busIsUncalibrated, Parm::theLast, bus);
    return isAny;
}
bool anyInput()
{
    return std::ranges::any_of(correctedInputs(),
                               [](const auto& input) { return is(inputIsUncalibrated, input.value); });
}
bool anyAux()
{
    bool isAny = false;
    for (int aux = 1; aux <= auxBuses(); ++aux)
        isAny |= is(auxIsUncalibrated, aux);
    return isAny;
}

// --- what is corrected: all have the same keywords ---

u16 openBus() { return static_cast<u16>(std::max(openGroup(CYMenuCorrBus), 0)); }

void reset(TCmdDestObj object) { CYMCommand(AC_EVENT, object, CorrReset).Send(TO_MAINFRAME_AND_MACRO); }
void resetME()
{
    constexpr u8 ALL_BUSES = 0xFF;
    CYMParameter({MOT_BUSCORR, CorrReset}).Send(AC_EVENT, CorrReset, {&ALL_BUSES, 1});
}
void resetInputs()
{
    for (const auto& input : correctedInputs())
        reset({CD_INPUT, static_cast<u8>(input.value)});
}
void resetAuxBuses()
{
    for (int aux = 1; aux <= auxBuses(); ++aux)
        reset({CD_AUX_CORRECTION, static_cast<u8>(aux)});
}

struct Corrected {
    EMOType type;
    u16 (*element)();
    CYMPopupElement resets[3];
    void (*resetAll)();
    constexpr Parm value(u8 kw) const { return {.type = type, .kw = kw, .element = element}; }
};
// clang-format off
constexpr Corrected buses{MOT_BUSCORR, openBus, {{"Reset\nBus", "", 0, 0}, {"Reset\nME", "", 0, 1}, {}}, resetME};
constexpr Corrected inputs{MOT_INPUT, nullptr, {{"Reset\nInput", "", 0, 0}, {"Reset\nAll Inp.", "", 0, 1}, {}}, resetInputs};
constexpr Corrected auxes{MOT_AUXCORR, nullptr, {{"Reset\nAux Bus", "", 0, 0}, {"Reset\nAll Aux", "", 0, 1}, {}}, resetAuxBuses};
// clang-format on

template <const Corrected& what>
constexpr Behaviour resets{.choose = [](const Control& control, int all) {
    all != 0 ? what.resetAll() : CYMParameter(control.parm).Trigger();
}};

// clang-format off
constexpr Page CYMenuCorrBase{
    .controls = {
        tab({10, 400}, "Bus", MID_YUV_CORR_BUS).as(litWhile<anyBus>),
        tab({100, 400}, "Input", MID_YUV_CORR_INPUT).as(litWhile<anyInput>),
        tab({190, 400}, "Aux", MID_YUV_CORR_AUX).as(litWhile<anyAux>),
    },
};

// On the right of the page, beside what chooses the bus or input.
constexpr Bounds RIGHT{410, 40, 230, 440};
template <const Corrected& what, Bounds place, const Page* beside>
constexpr Page corrections{
    .place = place,
    .base = beside,
    .controls = {
        digipot(0, "Bright", what.value(CorrBrightness)),
        digipot(1, "Contrast", what.value(CorrContrast)),
        digipot(2, "Sat", what.value(CorrSaturation)),
        digipot(3, "Balance", what.value(CorrBalance)),
        actions({RIGHT.x - place.x + 20, RIGHT.y - place.y + 125}, "Reset", what.resets, what.value(CorrReset)).as(resets<what>),
        toggle({RIGHT.x - place.x + 20, RIGHT.y - place.y + 205}, "Color\nOff", what.value(CorrColOff)),
    },
};
constexpr Page nameOfOpenBus{.titleNow = [] { return nameOfBus(openBus()); }};
constexpr auto& CYMSubmenuCorrection = corrections<buses, RIGHT, &nameOfOpenBus>;

// --- buses ---

constexpr Parm of(CorrectedBus bus, YuvKw kw) { return {.type = MOT_BUSCORR, .kw = kw, .index = bus}; }

constexpr Behaviour ofBus{.show = [](Look& group, const Control& control) {
    group.lit = is(busIsUncalibrated, Parm::theLast, control.number);
    const bool isUtility = control.number == BUS_SPEC1 || control.number == BUS_SPEC2;
    group.disabled |= (isUtility && isOnMEh()) ||
                      (control.number == BUS_SPEC2 && !CSystem::GetInstance()->GetSysOptionSpecBus(1));
}};

// --- inputs and aux buses: a list of them ---

constexpr Lines correctedAuxBuses{
    .count = auxBuses,
    .at = [](int row) { return Line{.value = row + 1, .co = row + 1, .isLit = is(auxIsUncalibrated, row + 1)}; },
};
std::vector<Line> lines()
{
    std::vector<Line> all;
    for (const auto& input : correctedInputs())
        all.push_back({.value = input.value, .co = input.value, .isLit = is(inputIsUncalibrated, input.value)});
    return all;
}

}  // namespace

const Page CYMenuCorrBus{
    .id = MID_YUV_CORR_BUS,
    .base = &CYMenuCorrBase,
    .title = "YUV Bus Correction",
    .controls = {
        {frame({10, 125, 390, 270}, ""), {
            label({90, 5, 70}, "Program"),
            {group({90, 30}, BUS_PGM).opens(CYMSubmenuCorrection).as(ofBus), {
                line({5, 33, 80}, "Brightness", of(BUS_PGM, CorrBrightness)),
                line({5, 51, 80}, "Contrast", of(BUS_PGM, CorrContrast)),
                line({5, 69, 80}, "Saturation", of(BUS_PGM, CorrSaturation)),
                line({5, 87, 80}, "Balance", of(BUS_PGM, CorrBalance)),
                line({5, 105, 80}, "Color", of(BUS_PGM, CorrColOff)),
            }},
#define VALUES(bus)                                                                          \
    line({}, "", of(bus, CorrBrightness)), line({}, "", of(bus, CorrContrast)),              \
    line({}, "", of(bus, CorrSaturation)), line({}, "", of(bus, CorrBalance)), line({}, "", of(bus, CorrColOff))
            label({165, 5, 70}, "Preset"),
            {group({165, 30}, BUS_PST).opens(CYMSubmenuCorrection).as(ofBus), {VALUES(BUS_PST)}},
            label({240, 5, 70}, "Utility 1"),
            {group({240, 30}, BUS_SPEC1).opens(CYMSubmenuCorrection).as(ofBus), {VALUES(BUS_SPEC1)}},
            label({315, 5, 70}, "Utility 2"),
            {group({315, 30}, BUS_SPEC2).opens(CYMSubmenuCorrection).as(ofBus), {VALUES(BUS_SPEC2)}},
            label({90, 140, 70}, "Key 1"),
            {group({90, 165}, BUS_FILL1).opens(CYMSubmenuCorrection).as(ofBus), {
                line({5, 168, 80}, "Brightness", of(BUS_FILL1, CorrBrightness)),
                line({5, 186, 80}, "Contrast", of(BUS_FILL1, CorrContrast)),
                line({5, 204, 80}, "Saturation", of(BUS_FILL1, CorrSaturation)),
                line({5, 222, 80}, "Balance", of(BUS_FILL1, CorrBalance)),
                line({5, 240, 80}, "Color", of(BUS_FILL1, CorrColOff)),
            }},
            label({165, 140, 70}, "Key 2"),
            {group({165, 165}, BUS_FILL2).opens(CYMSubmenuCorrection).as(ofBus), {VALUES(BUS_FILL2)}},
            label({240, 140, 70}, "Key 3"),
            {group({240, 165}, BUS_FILL3).opens(CYMSubmenuCorrection).as(ofBus), {VALUES(BUS_FILL3)}},
            label({315, 140, 70}, "Key 4"),
            {group({315, 165}, BUS_FILL4).opens(CYMSubmenuCorrection).as(ofBus), {VALUES(BUS_FILL4)}},
#undef VALUES
        }},
    },
};

const Page CYMenuCorrInput{
    .id = MID_YUV_CORR_INPUT,
    .base = &corrections<inputs, Bounds{}, &CYMenuCorrBase>,
    .titleNow = [] { return "YUV Input Correction - " + nameOfInput(); },
    .opened = [] { workOnOneOf(correctedInputs()); },
    .controls = {
        {frame({10, 42, 390, 353}, ""), {
            {table({10, 8, 370, 336}, listed<lines>).as(worksOn<Last::INPUT>).turnedBy(-1), {label({0, 0, 350}, "").as(inputName)}},
        }},
    },
};

const Page CYMenuCorrAux{
    .id = MID_YUV_CORR_AUX,
    .base = &corrections<auxes, Bounds{}, &CYMenuCorrBase>,
    .titleNow = [] { return "YUV Aux Bus Correction - Aux " + std::to_string(workedOn(Last::AUX)); },
    .controls = {
        {frame({10, 42, 390, 353}, ""), {
            {table({10, 8, 370, 336}, correctedAuxBuses).as(worksOn<Last::AUX>).turnedBy(-1), {label({0, 0, 350}, "").as(numbered<"Aux ">)}},
        }},
    },
};
