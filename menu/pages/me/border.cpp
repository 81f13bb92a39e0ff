// The border of a wipe has a colour, which may be washed with a second one.
#include "menu/controls/behaviours.h"
#include "menu/pages/me/me.h"
#include "menu/pages/pages.h"

namespace {

using enum CTransi::Kw;

// What the wash comes from. One with a wipe has a size; with the wipe that is the transition's own pattern it has an
// offset from that.
enum Wash { flat = 1, utilityBus = 2, otherWipe = 4, ownWipe = 8 };
int washNow()
{
    const int source = CYMParameter(transition(ColorWashFloat)).GetIntValue();
    if (!wipeOf(source))
        return source ? utilityBus : flat;
    return source == CYMParameter(transition(ColorPatternSource)).GetIntValue() ? ownWipe : otherWipe;
}

constexpr Bounds BESIDE{305, 40, 335, 440};

// clang-format off
template <CTransi::Kw hue, CTransi::Kw chroma, CTransi::Kw lum, CTransi::Kw source, bool isWash>
constexpr Page CYMSubmenuMEBorderMatte{
    .place = BESIDE,
    .title = isWash ? "Wash Color" : "Base Color",
    .controls = {
        {frame({15, 20, 110, 254}, isWash ? "Wash Col Src" : "Base Col Src"), {
            choice({10, 5}, "Matte", 0, transition(source)),
            choice({10, 80}, "Utility\nBus 1", 1, transition(source)),
            choice({10, 155}, "Utility\nBus 2", 2, transition(source)),
        }},
        digipot(0, "Hue", transition(hue)),
        digipot(1, "Sat", transition(chroma)),
        digipot(2, "Lum", transition(lum)),
    },
};

constexpr Page CYMSubmenuMEBorderWash{
    .place = BESIDE,
    .title = "Wash Control",
    .controls = {
        {frame({15, 20, 110, 404}, "Wash Source"), {
            choice({10, 5}, "Flat\nMatte", 0, transition(ColorWashFloat)),
            choice({10, 80}, "Main\nWipe 1", 16, transition(ColorWashFloat)),
            choice({10, 155}, "Main\nWipe 2", 17, transition(ColorWashFloat)),
            choice({10, 230}, "Utility\nBus 1", 5, transition(ColorWashFloat)),
            choice({10, 305}, "Utility\nBus 2", 6, transition(ColorWashFloat)),
        }},
        {frame({135, 20, 90, 104}, "Patt. Sel/Adj").on(otherWipe | ownWipe), {
            tab({10, 5, 70}, "", WIPE_PAGE, transition(ColorWashFloat)).as(opensWipe),
        }},
        digipot(0, "Gain", transition(ColorWashSoftness)).on(utilityBus),
        digipot(1, "Clip", transition(ColorWashPosition)).on(utilityBus),
        digipot(0, "Softness", transition(ColorWashSoftness)).on(otherWipe | ownWipe),
        digipot(1, "Size", transition(ColorWashPosition)).on(otherWipe),
        digipot(1, "Offset", transition(ColorWashOffset)).on(ownWipe),
    },
};

}  // namespace

const Page CYMenuMETransBorder{
    .id = MID_ME_BORDER_MATTE,
    .base = &CYMenuMEBase,
    .title = "Trans Border",
    .layout = washNow,
    .instead = [] { return isOnMEh() ? int{MID_ME_MAIN} : 0; },
    .controls = {
        {frame({10, 130, 290, 250}, ""), {
            label({70, 13, 70}, "Base Col"),
            {group({70, 43}, 0).opens(CYMSubmenuMEBorderMatte<ColorBorder1Hue, ColorBorder1Chroma, ColorBorder1Lum, ColorBorder1Source, false>), {
                line({5, 43, 60}, "Hue", transition(ColorBorder1Hue)),
                line({5, 61, 60}, "Sat", transition(ColorBorder1Chroma)),
                line({5, 79, 60}, "Lum", transition(ColorBorder1Lum)),
                line({5, 97, 60}, "Src", transition(ColorBorder1Source)),
            }},
            label({205, 13, 70}, "Wash Col"),
            {group({205, 43}, 1).opens(CYMSubmenuMEBorderMatte<ColorBorder2Hue, ColorBorder2Chroma, ColorBorder2Lum, ColorBorder2Source, true>), {
                line({140, 43, 60}, "Hue", transition(ColorBorder2Hue)),
                line({140, 61, 60}, "Sat", transition(ColorBorder2Chroma)),
                line({140, 79, 60}, "Lum", transition(ColorBorder2Lum)),
                line({140, 97, 60}, "Src", transition(ColorBorder2Source)),
            }},
            label({70, 135, 70}, "Wash Ctrl"),
            {group({70, 165}, 2).opens(CYMSubmenuMEBorderWash), {
                line({5, 165, 60}, "", {}).on(flat),
                line({5, 183, 60}, "", {}).on(flat),
                line({5, 165, 60}, "Gain", transition(ColorWashSoftness)).on(utilityBus),
                line({5, 183, 60}, "Clip", transition(ColorWashPosition)).on(utilityBus),
                line({5, 165, 60}, "Soft", transition(ColorWashSoftness)).on(otherWipe | ownWipe),
                line({5, 183, 60}, "Size", transition(ColorWashPosition)).on(otherWipe),
                line({5, 183, 60}, "Offset", transition(ColorWashOffset)).on(ownWipe),
                line({5, 201, 60}, "Src", transition(ColorWashFloat)),
            }},
        }},
    },
};
