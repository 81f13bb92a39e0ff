// What modifies the pattern of a wipe.
#include "menu/pages/wipes/wipes.h"

namespace {

constexpr Bounds BESIDE{305, 40, 335, 440};

// Only a main wipe turns with the transition.
constexpr Behaviour ofThisWipe{.show = [](Look& popup, const Control& control) {
    constexpr int MAGNITUDE = 2;
    if (CYMParameter(control.parm).GetAddress().co >= FIRST_KEY_WIPE)
        popup.withheld = {MAGNITUDE};
}};

}  // namespace

// clang-format off
const Page CYMSubmenuWipeMulti{
    .place = BESIDE,
    .title = "Adjust Multi ...",
    .controls = {
        {frame({135, 42, 198, 156}, ""), {
            toggle({10, 45}, "Multi", wipe(CWipe::MultiOn)),
            digipot(0, "H Multi", wipe(CWipe::HMulti)),
            digipot(1, "V Multi", wipe(CWipe::VMulti)),
        }},
        {frame({135, 202, 198, 156}, ""), {
            label({10, 25, 90}, "Positioner").on(mainWipe),
            popup({10, 45}, "Select Positioner Type", wipe(CWipe::PositionCouple)).on(mainWipe),
            toggle({10, 45}, "Position", wipe(CWipe::PositionOn)).on(keyWipe),
            digipot(2, "Pos H", wipe(CWipe::PositionH)),
            digipot(3, "Pos V", wipe(CWipe::PositionV)),
        }},
    },
};

const Page CYMSubmenuWipeMix{
    .place = BESIDE,
    .title = "Adjust Mix ...",
    .controls = {
        {frame({65, 42, 268, 76}, "").on(mainWipe), {
            label({5, 23, 70}, "Mix Type"),
            popup({80, 3}, "Select Mix Type", wipe(CWipe::CombineMode)),
            digipot(0, "Ratio", wipe(CWipe::Combine)),
        }},
        {frame({65, 122, 268, 76}, ""), {
            label({5, 23, 70}, "Rotate"),
            popup({80, 3}, "Select Rotate Type", wipe(CWipe::RotationMode)).as(ofThisWipe),
            digipot(1, "Angle", wipe(CWipe::RotationAngle)).on(byAngle),
            digipot(1, "Speed", wipe(CWipe::RotationSpeed)).on(bySpeed),
            digipot(1, "Mag", wipe(CWipe::RotationCouple)).on(byMagnitude),
        }},
        {frame({135, 202, 198, 76}, ""), {
            toggle({10, 3}, "Split", wipe(CWipe::SplitOn)),
            digipot(2, "Split", wipe(CWipe::SplitOffset)),
        }},
        {frame({135, 282, 198, 76}, ""), {
            toggle({10, 3}, "Aspect", wipe(CWipe::AspectOn)),
            digipot(3, "Aspect", wipe(CWipe::Ratio)),
        }},
    },
};

const Page CYMSubmenuWipeMod{
    .place = BESIDE,
    .title = "Adjust Mod ...",
    .controls = {
        {frame({35, 18, 298, 180}, ""), {
            label({10, 0, 278}, "Horizontal Modulation"),
            toggle({10, 27}, "Enable", wipe(CWipe::ModulationOn)),
            toggle({10, 107}, "Lock", wipe(CWipe::ModulationLock)),
            label({110, 82, 90}, "Waveform"),
            popup({110, 107}, "Select Horizontal Waveform", wipe(CWipe::ModulationShape)),
            digipot(0, "Ampli", wipe(CWipe::ModulationAmplitude)),
            digipot(1, "Freq", wipe(CWipe::ModulationFrequency)),
        }},
        {frame({35, 202, 298, 180}, ""), {
            toggle({10, 3}, "Enable", wipe(CWipe::ModulationOnV)),
            toggle({10, 83}, "Lock", wipe(CWipe::ModulationLockV)),
            label({110, 58, 90}, "Waveform"),
            popup({110, 83}, "Select Vertical Waveform", wipe(CWipe::ModulationShapeV)),
            label({10, 155, 278}, "Vertical Modulation"),
            digipot(2, "Ampli", wipe(CWipe::ModulationAmplitudeV)),
            digipot(3, "Freq", wipe(CWipe::ModulationFrequencyV)),
        }},
    },
};
