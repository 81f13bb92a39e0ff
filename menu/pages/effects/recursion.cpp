// The picture goes through the effect again and again: it leaves trails, or builds a montage of itself.
#include "com/core/shared_numbers.h"
#include "menu/controls/behaviours.h"
#include "menu/pages/effects/effects.h"
#include "menu/pages/pages.h"

using enum CTECommonVidObj::Kw;

namespace {

// Shows the controls for output recursion that suit the present mode. modeNow reads mode, strobe
// type and matte mode and returns a single bit, against which the on() masks of the controls are
// held; frames for different modes can therefore share one spot. The modes with two halves have
// two page identifiers in a row: the buttons at the bottom open one of them, and toOpen derives
// from it which half is shown. s_showsMattes carries that choice over to modeNow.
constexpr char s_recursion[] = "Outp. Rec";

// clang-format off
enum {
    // Only one of these bits is on at a time, so a control meant for several states must name them
    // all.
    off = 1, trails = 2, freeze = 4, montage = 8, motionDecay = 0x10,
    // A timed mode replaces the plain one instead of being added to it. What belongs to trails in
    // general must therefore ask for trails | trailsTimed.
    trailsTimed = 0x20, freezeTimed = 0x40, montageTimed = 0x80,  // with a strobe of its own time
    // While this half is shown, the bits of the mode are not set, so the controls of the first
    // half vanish by themselves.
    noFill = 0x100, matteFill = 0x200, rainbowFill = 0x400,       // the other half of the page
    timed = trailsTimed | freezeTimed | montageTimed,
    // Motion decay is left out: it has a shorter Control frame, no strobe and no second half, and
    // is named separately where it shares a control.
    appearance = trails | freeze | montage | timed,
    mattes = noFill | matteFill | rainbowFill,
};
// clang-format on

// Trails, frozen pictures and montages have two halves; the identifier of the second one follows that of the first.
bool s_showsMattes = false;
// Indexed by the mode. The 0 for modes 0 and 4 means that there are no halves.
constexpr int s_firstHalf[]{0, MID_DPM_OUTREC_TRAILS, MID_DPM_OUTREC_FREEZE, MID_DPM_OUTREC_MONTAGE, 0};
int firstHalf()
{
    const int mode = CYMParameter(channel(ORMode)).GetIntValue();
    // The mode comes from outside and is checked against the size of the table; an unknown one
    // counts as having no halves.
    return mode >= 0 && mode < static_cast<int>(std::size(s_firstHalf)) ? s_firstHalf[mode] : 0;
}

int modeNow()
{
    // TIMED is a value of the strobe type, MATTE and RAINBOW are values of the matte mode; they
    // are not bits of the layout.
    constexpr int TIMED = 1, MATTE = 1, RAINBOW = 2;
    // Both tables are indexed by the mode, so their order must be that of its values.
    constexpr int MODES[]{off, trails, freeze, montage, motionDecay},
        WITH_TIME[]{off, trailsTimed, freezeTimed, montageTimed};
    const auto valueOf = [](CTECommonVidObj::Kw kw) { return CYMParameter(channel(kw)).GetIntValue(); };
    const int mode = valueOf(ORMode), fill = valueOf(ORMatteMode);
    // Modes without halves are dealt with first, so a remembered s_showsMattes has no effect on
    // them. It also keeps the index below within WITH_TIME, which has no entry for mode 4.
    if (mode < 1 || mode > 3)
        return mode == 4 ? motionDecay : off;
    // The half goes before the strobe, which plays no part among the mattes. A matte mode other
    // than 1 or 2 shows no fill colours.
    if (s_showsMattes)
        return fill == MATTE ? matteFill : fill == RAINBOW ? rainbowFill : noFill;
    // Mode 2 with strobe type 1 gives freezeTimed, 0x40, which adds the Strobe Timing frame; with
    // any other type it gives freeze, 4.
    return valueOf(ORStrobeType) == TIMED ? WITH_TIME[mode] : MODES[mode];
}
// A press does not set s_showsMattes itself but opens the identifier of the half, false adding 0
// and true 1; toOpen then sets it. The buttons are shown only with appearance or mattes, that is
// in modes 1 to 3, where firstHalf is not 0.
template <bool areMattes>
constexpr Behaviour half{
    .show = [](Look& look, const Control&) { look.pressed = s_showsMattes == areMattes; },
    .press = [](const Control&) { openPage(firstHalf() + areMattes); },
};

}  // namespace

// clang-format off
const Page CYMenuEditTEFXOutrec{
    .id = MID_DPM_OUTPUT_RECURSIVE,
    .base = &CYMenuEditTEBase,
    .titleNow = [] { return titleOfChannel("SpecFX - Outp. Rec.", "SpecFX - Outp. Rec."); },
    .layout = modeNow,
    .toOpen =
        [](int id, int group) {
            // The halves of another mode say nothing about this one's.
            if (const int half = id - firstHalf(); half == 0 || half == 1)
                s_showsMattes = half == 1;
            // The identifier decides only about the half; the group to be opened is passed on as
            // it came. An identifier that is neither half of the present mode leaves s_showsMattes
            // as it was.
            return group;
        },
    .controls = {
        {frame({210, 8, 110, 100}, "Mode"), {
            popup({10, 4}, "Output Rec Mode", channel(ORMode)),
        }},
        {frame({10, 120, 110, 260}, "Control").on(appearance), {
            toggle({10, 4}, "Recursv\nLoop", channel(ORLoopOn)),
            toggle({10, 84}, "Keyfrm\nReset", channel(ORLoopReset)),
            toggle({10, 164}, "Force\nStrobe", channel(ORForceStrobe)),
        }},
        {frame({10, 120, 110, 180}, "Control").on(motionDecay), {
            toggle({10, 4}, "Recursv\nLoop", channel(ORLoopOn)),
            toggle({10, 84}, "Keyfrm\nReset", channel(ORLoopReset)),
        }},
        {frame({125, 195, 110, 100}, "Strobe Type").on(appearance), {
            popup({10, 4}, "Select Strobe Type", channel(ORStrobeType)),
        }},
        {frame({125, 300, 110, 100}, "Layer Mode").on(trails | trailsTimed), {
            popup({10, 4}, "Select Layer Mode", channel(ORLayeringMode)),
        }},
        {frame({125, 300, 110, 100}, "Montage Mode").on(montage | montageTimed), {
            popup({10, 4}, "Select Montage Mode", channel(ORLayeringMode)),
        }},
        {frame({240, 120, 165, 100}, "Appearance").on(appearance | motionDecay), {
            {group({90, 5}, 0).on(freeze | freezeTimed | montage | montageTimed), {
                line({5, 8, 80}, "Decay", channel(ORDecayStarDecayBlur, 1)).small(),
                line({5, 26, 80}, "Star Decay", channel(ORDecayStarDecayBlur, 2)).small(),
                line({5, 44, 80}, "Blur", channel(ORDecayStarDecayBlur, 3)),
            }},
            {group({90, 5}, 1).on(motionDecay), {
                line({5, 8, 80}, "Decay", channel(ORDecayStarDecayBlur, 1)).small(),
            }},
            {group({90, 5}, 2).on(trails | trailsTimed), {
                line({5, 8, 80}, "Decay", channel(ORDecayStarDecayBlur, 1)).small(),
                line({5, 26, 80}, "Star Decay", channel(ORDecayStarDecayBlur, 2)).small(),
                line({5, 44, 80}, "Blur", channel(ORDecayStarDecayBlur, 3)),
            }},
        }},
        {frame({240, 230, 165, 80}, "Strobe Timing").on(timed), {
            {group({90, 5}, 3), {
                line({5, 8, 80}, "Period", channel(ORStrobePeriodDutyCycle, 1)),
                line({5, 26, 80}, "On Time", channel(ORStrobePeriodDutyCycle, 2)).small(),
            }},
        }},
        {frame({240, 320, 165, 80}, "Trail Wind").on(trails | trailsTimed | motionDecay), {
            {group({90, 5}, 4), {
                line({5, 8, 80}, "Direction", channel(ORTrailWindDirectionSpeed, 1)),
                line({5, 26, 80}, "Speed", channel(ORTrailWindDirectionSpeed, 2)),
            }},
        }},
        {frame({125, 120, 110, 100}, "Matte Control").on(mattes), {
            popup({10, 4}, "Select Matte Control", channel(ORMatteMode)),
        }},
        {frame({240, 120, 165, 100}, "Fill Color").on(matteFill), {
            {group({90, 5}, 5), {
                line({5, 8, 80}, "Hue", channel(ORMatteHueSatBrightSpeed, 1)).small(),
                line({5, 26, 80}, "Sat", channel(ORMatteHueSatBrightSpeed, 2)).small(),
                line({5, 44, 80}, "Bright", channel(ORMatteHueSatBrightSpeed, 3)),
            }},
        }},
        {frame({240, 120, 165, 100}, "Rainbow Color").on(rainbowFill), {
            {group({90, 5}, 6), {
                line({5, 8, 80}, "Hue Speed", channel(ORMatteHueSatBrightSpeed, 4)).small(),
                line({5, 26, 80}, "Sat", channel(ORMatteHueSatBrightSpeed, 2)).small(),
                line({5, 44, 80}, "Bright", channel(ORMatteHueSatBrightSpeed, 3)),
            }},
        }},
        toggle({135, 120}, "Show\nPicture", channel(ORShowPicture)).on(trails | trailsTimed | montage | montageTimed),
        {frame(PATH_FRAME_RIGHT, "").on(appearance | mattes | motionDecay), PATH<s_recursion, ORPath, 7>},
        choice({458, 408}, "Apprnc\n+ ...", 0).on(appearance | mattes).as(half<false>),
        choice({548, 408}, "Mattes\n+ ...", 1).on(appearance | mattes).as(half<true>),
    },
};
