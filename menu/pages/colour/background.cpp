// The switcher's own pictures: three colour backgrounds, and a test pattern.
#include "com/core/shared_numbers.h"
#include "com/model/color_background.h"
#include "com/model/input.h"
#include "menu/controls/behaviours.h"
#include "menu/pages/config/config.h"
#include "menu/pages/pages.h"
#include "menu/widgets/popup.h"

namespace {

using Colour = CColorBackground;

constexpr u8 TEST_PATTERN = 153;
constexpr Parm colour(Colour::Kw kw) { return {MOT_COLBGD, kw}; }
constexpr Parm pattern{MOT_INPUT, CVideoInput::PatternNumber, TEST_PATTERN};

enum Shown { background = 1, testPattern = 2 };
enum Group { MATTE_1, MATTE_2, WASH };
int shownNow() { return workedOn(Last::COLOR_BACKGROUND) == TEST_PATTERN ? testPattern : background; }

std::string nameOfShown()
{
    return shownNow() == testPattern ? "Test Pattern" : "Color BGD " + std::to_string(workedOn(Last::COLOR_BACKGROUND));
}

// Who changes what the background shows wants to adjust that. For the special wash, which only the panel's keys choose,
// what is open stays.
int groupOfOutput()
{
    constexpr int FLAT_MATTE_1 = 0, WASHED = 1, FLAT_MATTE_2 = 3;
    const int output = CYMParameter(colour(Colour::ColGenFloat)).GetIntValue();
    return output == FLAT_MATTE_1   ? MATTE_1
           : output == WASHED       ? WASH
           : output == FLAT_MATTE_2 ? MATTE_2
                                    : openGroup(CYMenuMatte);
}

constexpr Behaviour resetsWash{.press = [](const Control&) {
    for (const Colour::Kw kw : {Colour::ColGenSoft, Colour::ColGenPosition, Colour::ColGenAngle})
        CYMParameter(colour(kw)).SetIntValue(0);
}};

// clang-format off
#define COLOURS {"Color\nBGD 1", "Col BGD 1", 0, 1}, {"Color\nBGD 2", "Col BGD 2", 0, 2}, {"Color\nBGD 3", "Col BGD 3", 0, 3}
constexpr CYMPopupElement s_popupColBGDDel_YSD[]{COLOURS, {}};
constexpr CYMPopupElement s_popupColBGDDel_YHD[]{COLOURS, {"Test\nPattern", "Test Pattern", 0, TEST_PATTERN}, {}};
#undef COLOURS

constexpr Bounds BESIDE{305, 40, 335, 440};

constexpr Page CYMSubmenuMatteWash{
    .place = BESIDE,
    .title = "Wash",
    .controls = {
        event({115, 125}, "Reset", {}).as(resetsWash),
        digipot(0, "Soft", colour(Colour::ColGenSoft)),
        digipot(1, "Pos", colour(Colour::ColGenPosition)),
        digipot(2, "Angle", colour(Colour::ColGenAngle)),
    },
};

}  // namespace

const Page CYMenuMatte{
    .id = MID_BGND_MATTES,
    .titleNow = nameOfShown,
    .layout = shownNow,
    .leadsTo = groupOfOutput,
    .receive = {{colour(Colour::ColGenFloat), [] { setOpenGroup(CYMenuMatte, groupOfOutput()); }}},  // also the same again
    .controls = {
        {frame({10, 8, 110, 100}, "Delegation").when(isOwnPage), {
            popup({10, 4}, "Select Color BGD").of(s_popupColBGDDel_YSD).as(worksOn<Last::COLOR_BACKGROUND>).when(isSDMainframe),
            popup({10, 4}, "Select Color BGD").of(s_popupColBGDDel_YHD).as(worksOn<Last::COLOR_BACKGROUND>).when(isHDMainframe),
        }},
        event({20, 30}, "Return", {}).when(isSubpage).as(returns),

        {frame({130, 8, 110, 100}, "Color Output").on(background), {
            popup({10, 4}, "Select Color Output", colour(Colour::ColGenFloat)),
        }},
        {frame({10, 130, 290, 250}, "").on(background), {
            label({70, 13, 70}, "Matte 1"),
            {group({70, 40}, MATTE_1).titled("Matte 1"), {
                line({5, 43, 60}, "Hue", colour(Colour::ColGen1Hue)),
                line({5, 61, 60}, "Chroma", colour(Colour::ColGen1Chroma)),
                line({5, 79, 60}, "Lum", colour(Colour::ColGen1Lum)),
            }},
            label({205, 13, 70}, "Matte 2"),
            {group({205, 40}, MATTE_2).titled("Matte 2"), {
                line({140, 43, 60}, "Hue", colour(Colour::ColGen2Hue)),
                line({140, 61, 60}, "Chroma", colour(Colour::ColGen2Chroma)),
                line({140, 79, 60}, "Lum", colour(Colour::ColGen2Lum)),
            }},
            label({70, 125, 70}, "Wash"),
            {group({70, 152}, WASH).opens(CYMSubmenuMatteWash), {
                line({5, 155, 60}, "Soft", colour(Colour::ColGenSoft)),
                line({5, 173, 60}, "Pos", colour(Colour::ColGenPosition)),
                line({5, 191, 60}, "Angle", colour(Colour::ColGenAngle)),
            }},
        }},

        {frame({10, 130, 510, 170}, "").on(testPattern), {
            choice({10, 10}, "Split Bar", 0, pattern).small(),
            choice({110, 10}, "100% Color Bar", 1, pattern).small(),
            choice({210, 10}, "HTiming Pulse", 2, pattern).small(),
            choice({310, 10}, "Multiburst", 3, pattern).small(),
            choice({410, 10}, "Pulse Bar", 4, pattern).small(),
            choice({10, 90}, "Chroma Rainbow", 5, pattern).small(),
            choice({110, 90}, "H Ramp", 6, pattern).small(),
            choice({210, 90}, "Pathol.", 7, pattern).small(),
            choice({310, 90}, "75% Color Bar", 8, pattern).small(),
        }},
    },
};
