// What the outputs of an M/E carry: its background with some of the keys.
#include "com/core/shared_numbers.h"
#include "com/model/me_settings.h"
#include "com/model/transition.h"
#include "menu/controls/behaviours.h"
#include "menu/pages/config/config.h"
#include "menu/pages/pages.h"

namespace {

using Settings = CMeMisc;
// The index picks one of several values under the same keyword; settings that come once use 0.
constexpr Parm setting(Settings::Kw kw, u16 index = 0) { return {.type = MOT_MEMISC, .kw = kw, .index = index}; }

// In the table below, a row is an output and a column the M/E being worked on. NO_OUTPUT fills the
// gaps: the fifth M/E has only the first two outputs.
constexpr int OUTPUTS = 4, NO_OUTPUT = 255;  // program and three clean feeds
// clang-format off
constexpr u8 s_cascadeInputs[OUTPUTS][5]{
    {160, 161, 162, 163, 164}, {208, 209, 210, 211, 212}, {192, 194, 196, 198, NO_OUTPUT}, {193, 195, 197, 199, NO_OUTPUT},
};
// clang-format on
bool hasOutput(int output) { return s_cascadeInputs[output][workedOn(Last::ME)] != NO_OUTPUT; }
// Empty for an output that this M/E lacks, so its label stays blank.
std::string nameOfOutput(int output)
{
    if (!hasOutput(output))
        return "";
    // The half M/E's clean feed has the number of a preview of smaller switchers, and the name until it gets one.
    const std::string name = GetVideoInputName(s_cascadeInputs[output][workedOn(Last::ME)]);
    return isOnMEh() && name == "PPp2" ? "MEhB" : name;
}

// The label carries its output in its number, which nameAt() puts there.
constexpr Behaviour outputName{
    .show = [](Look& label, const Control& control) { label.text = nameOfOutput(control.number); },
};
// The value of a choice is the row in the table, 0 to 3, and not the number of the input. Missing
// outputs are left out, so the fifth M/E offers just 0 and 1.
Choices outputs(const Control&)
{
    Choices all;
    for (int output = 0; output < OUTPUTS; ++output)
        if (hasOutput(output))
            all.Add(nameOfOutput(output), "", output);
    return all;
}

// Each layer has one more key than the one below it.
Choices layers(const Control&)
{
    // The values go on from here: 5 is the background alone, and 6 to 9 add one to four keys.
    constexpr int BACKGROUND_ONLY = 5, KEYS = 4;
    // A place that no key claims keeps its question mark.
    std::string keys(KEYS, '?');
    // Each key writes its digit at the place of its priority. If keys 1 to 4 have priorities 2, 0,
    // 1 and 3, the string becomes "2314", and layer 2 reads "BG+23" with the value 7.
    for (u16 key = 0; key < KEYS; ++key) {
        const int priority = CYMParameter({.type = MOT_TRANSI, .kw = CTransi::KeyPriority, .index = key}).GetIntValue();
        // A priority outside 0 to 3 would write beyond the string. If two keys report the same
        // one, the later key stands there.
        if (priority >= 0 && priority < KEYS)
            keys[static_cast<std::size_t>(priority)] = static_cast<char>('1' + key);
    }
    Choices all;
    all.Add("Layer 0:\nBG only", "", BACKGROUND_ONLY);
    for (int layer = 1; layer <= KEYS; ++layer)
        all.Add("Layer " + std::to_string(layer) + ":\nBG+" + keys.substr(0, static_cast<std::size_t>(layer)), "",
                BACKGROUND_ONLY + layer);
    return all;
}

// Built by hand, since the output number has to travel with the label to outputName.
constexpr Control nameAt(s16 x, int output)
{
    return Control{.kind = Kind::label, .place = {x, 4, 90}, .number = output}.as(outputName);
}

}  // namespace

// clang-format off
#define KEYS_OF(output, x)                                                                                          \
    toggle({x, 24}, "Key 1", setting(Settings::FlexiKeyAssignment, 8 * output)).as(notOnMEh),                       \
    toggle({x, 99}, "Key 2", setting(Settings::FlexiKeyAssignment, 8 * output + 1)).as(notOnMEh),                   \
    toggle({x, 174}, "Key 3", setting(Settings::FlexiKeyAssignment, 8 * output + 2)).as(notOnMEh),                  \
    toggle({x, 249}, "Key 4", setting(Settings::FlexiKeyAssignment, 8 * output + 3)).as(notOnMEh)

// Frames for SD and HD share the same area, so their conditions must not hold together. The key
// toggles take eight indexes for each output and use the first four: key 3 of output 2 has 8 * 2 +
// 2 = 18. Changing that step would make the toggles address other settings.
const Page CYMenuConfigME{
    .id = MID_CONFIG_ME,
    .base = &CYMenuConfigBase,
    .titleNow = [] { return std::string(nameOfME()); },
    .controls = {
        {frame({10, 8, 110, 100}, "Cleanfeed").when(isSDMainframe), {
            popup({10, 4}, "Select Cleanfeed", setting(Settings::SetMeOutputConfig, 2)).offers(layers),
        }},
        {frame({130, 8, 110, 100}, "Default PVW").when(isSDMainframe), {
            popup({10, 4}, "Select Default Preview", setting(Settings::DefaultPreview)),
        }},

        {frame({10, 8, 210, 120}, "Preview Assignment").when(isHDMainframe), {
            label({10, 4, 90}, "Preview 1"),
            label({110, 4, 90}, "Preview 2"),
            popup({10, 24}, "Assign Preview 1", setting(Settings::PvwAssignment, 0)).offers(outputs),
            popup({110, 24}, "Assign Preview 2", setting(Settings::PvwAssignment, 1)).offers(outputs),
        }},
        {frame({10, 140, 110, 100}, "Default PVW").when(isHDMainframe), {
            popup({10, 4}, "Select Default Preview", setting(Settings::DefaultPreview)),
        }},
        {frame({250, 50, 385, 345}, "Cleanfeed Configuration").when(isHDMainframe), {
            nameAt(5, 0), nameAt(100, 1), nameAt(195, 2), nameAt(290, 3),
            KEYS_OF(0, 5), KEYS_OF(1, 100), KEYS_OF(2, 195), KEYS_OF(3, 290),
        }},
    },
};
#undef KEYS_OF
