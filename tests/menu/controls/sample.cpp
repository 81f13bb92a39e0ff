#include "tests/menu/controls/sample.h"

#include "com/core/shared_numbers.h"
#include "com/model/input.h"
#include "com/model/keyer.h"
#include "com/model/wipe.h"
#include "com/tally/gpo.h"
#include "menu/controls/behaviours.h"
#include "menu/params/inputs.h"
#include "menu/widgets/popup.h"

namespace {

constexpr Parm transition(u8 kw) { return {MOT_TRANSI, kw}; }

constexpr CYMPopupElement MES[]{{"PP", "PP", 0, 0}, {"ME1", "ME1", 0, 1}, {"ME2", "ME2", 0, 2}, {}};
constexpr CYMPopupElement KEYS[]{{"Key 1", "", 0, 32}, {"Key 2", "", 0, 33}, {}};

constexpr Lines CLIPS{
    .count = [] { return 2400; },
    .at = [](int row) { return Line{.value = row, .isGrey = row % 3 == 0}; },
};
constexpr Behaviour clipName{
    .show = [](Look& cell, const Control& control) { cell.text = "Clip " + std::to_string(control.line); },
};
int clip = 0;
constexpr Behaviour choosesInput{
    .show = [](Look& list, const Control&) { list.value = clip; },
    .choose =
        [](const Control&, int line) {
            clip = line;
            workOn(Last::INPUT, static_cast<u8>(2 + clip % 8));
        },
};
Choices clipsNow(const Control&)
{
    Choices clips;
    for (int each = 1; each <= 3; ++each)
        clips.Add("Clip " + std::to_string(each), "", each);
    return clips;
}
int answers = 0;
constexpr Behaviour countsAnswers{.show = [](Look& text, const Control&) { text.text = std::to_string(answers); }};

}  // namespace

// clang-format off
const Page SAMPLE{
    .title = "Kinds",
    .controls = {
        {frame({10, 50, 210, 100}, "Direction"), {
            choice({10, 4}, "Normal", 0, transition(83)),
            choice({110, 4}, "Reverse", 1, transition(83)),
        }},
        {frame({230, 50, 190, 100}, "Keys"), {
            choice({10, 4, 70}, "Key 1", 32).as(worksOn<Last::KEY>),
            choice({90, 4, 70}, "Key 2", 33).as(worksOn<Last::KEY>),
        }},
        {frame({430, 50, 110, 100}, "Key"), {popup({10, 4}, "Select Key").of(KEYS).as(worksOn<Last::KEY>)}},
        {frame({10, 160, 210, 60}, "DPM on"), {
            lamp({10, 8, 60}, "Key 1", {MOT_KEY, CKey::DpmOn, 32}),
            lamp({80, 8, 60}, "Key 2", {MOT_KEY, CKey::DpmOn, 33}),
        }},
        label({230, 170, 110}, "Border width"),
        label({230, 190, 110}, {MOT_KEY, CKey::BorderWidth}),
        tab({350, 160, 70}, "", MID_KEY_MODE, {MOT_WIPE, CWipe::PatternNo, 16}),
        list({10, 240}, "Select\nSource", "Select Source", {MOT_AUX, 1}),
        bits({110, 240}, "M/E\nButtons", "Enable M/Es", {MOT_CPAPPLI, 20}, MES),
        number({210, 240}, "Pulse", {MOT_GPO, CGPO::PulseDuration}),
        text({310, 240}, "Modify\nName", "Short Name", {MOT_INPUT, CVideoInput::VideoIdent}),
        event({410, 240}, "", {MOT_KEY, CKey::KeyPreview}).as(stepsOn),
        toggle({510, 240}, "Twice", {MOT_GPO, CGPO::PulseDuration}).as(between<1, 2>),
        event({10, 330}, "Load", {MOT_CPENV, 6}).as(copiesEnvironment),
        event({110, 330}, "Save", {MOT_CPENV, 7}).as(copiesEnvironment),
    },
};

const Page LONG_LIST{
    .title = "Clips",
    .receive = {{{MOT_INPUT, CVideoInput::VideoIdent}, [] { ++answers; }}},
    .controls = {
        {table({10, 50, 400, 304}, CLIPS).as(choosesInput), {
            label({0, 0, 150}, "").as(clipName),
            label({150, 0, 150}, "").as(clipName),
        }},
        popup({430, 50}, "Clip", {MOT_GPO, CGPO::PulseDuration}).offers(clipsNow),
        text({430, 130}, "Modify\nName", "Short Name", {MOT_INPUT, CVideoInput::VideoIdent}).ofLine(),
        label({430, 210, 90}, "").as(countsAnswers),
    },
};
