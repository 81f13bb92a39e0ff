// A keyer fills its picture and its border with a colour of its own, which may be washed with a second one.
#include "menu/controls/behaviours.h"
#include "menu/pages/keyers/keyers.h"
#include "menu/pages/pages.h"

namespace {

struct Wash {
    CKey::Kw source, soft, position, angle;
    int shift;  // of its part of the layout
    constexpr int from(int sources) const { return sources << shift; }
};
constexpr Wash fill{CKey::ColFillFloat, CKey::ColFillSoft, CKey::ColFillPosition, CKey::ColFillAngle, 0};
constexpr Wash border{CKey::ColBorderFloat, CKey::ColBorderSoft, CKey::ColBorderPosition, CKey::ColBorderlAngle, 5};
constexpr int flat = box;  // no source: the matte has one colour
// A wash with a wipe has a size. One of the border that takes the pattern of the key itself has an offset from it.
constexpr int hasSize = 0x100000, hasOffset = 0x200000;

int sourcesNow()
{
    const auto valueOf = [](CKey::Kw kw) { return CYMParameter(key(kw)).GetIntValue(); };
    const int wash = valueOf(border.source), pattern = valueOf(CKey::PresetPatternType);
    const bool isWipe = sourceGroup(wash) & wipePatterns, isSame = wash == pattern || (wash == 4 && pattern == 15);
    return fill.from(sourceGroup(valueOf(fill.source))) | border.from(sourceGroup(wash)) |
           (!isWipe  ? 0
            : isSame ? hasOffset
                     : hasSize);
}

constexpr Bounds BESIDE{375, 40, 265, 360};

// clang-format off
template <CKey::Kw hue, CKey::Kw chroma, CKey::Kw lum>
constexpr Page CYMSubmenuKeyMatteBorderMatte{
    .place = BESIDE,
    .controls = {
        digipot(0, "Hue", key(hue)),
        digipot(1, "Sat", key(chroma)),
        digipot(2, "Lum", key(lum)),
    },
};

template <CKey::Kw hue, CKey::Kw chroma, CKey::Kw lum, CKey::Kw source, bool isWash>
constexpr Page borderColor{
    .place = BESIDE,
    .base = &CYMSubmenuKeyMatteBorderMatte<hue, chroma, lum>,
    .controls = {
        {frame({15, 42, 110, 274}, isWash ? "Wash Col Src" : "Base Col Src"), {
            choice({10, 10}, "Matte", 0, key(source)),
            choice({10, 90}, "Utility\nBus 1", 1, key(source)),
            choice({10, 170}, "Utility\nBus 2", 2, key(source)),
        }},
    },
};

template <const Wash& wash>
constexpr Page CYMSubmenuKeyMatteBorderWash{
    .place = BESIDE,
    .controls = {
        {frame({15, 242, 110, 114}, "Wash Source"), {popup({10, 10}, "Select Wash Source", key(wash.source))}},
        {frame({135, 242, 90, 114}, "Patt. Sel/Adj").on(wash.from(wipePatterns)), {
            tab({10, 10, 70}, "", WIPE_PAGE, key(wash.source)).as(opensWipe),
        }},
        digipot(0, "Gain", key(wash.soft)).on(wash.from(utilityBus)),
        digipot(1, "Clip", key(wash.position)).on(wash.from(utilityBus)),
        digipot(0, "Softness", key(wash.soft)).on(wash.from(wipePatterns)),
    },
};

constexpr Page washOfFill{
    .place = BESIDE,
    .base = &CYMSubmenuKeyMatteBorderWash<fill>,
    .controls = {digipot(1, "Size", key(fill.position)).on(fill.from(wipePatterns))},
};
constexpr Page washOfBorder{
    .place = BESIDE,
    .base = &CYMSubmenuKeyMatteBorderWash<border>,
    .controls = {
        digipot(1, "Size", key(border.position)).on(hasSize),
        digipot(1, "Offset", key(border.angle)).on(hasOffset),
    },
};

}  // namespace

const Page CYMenuEditKeyMatteBorder{
    .id = MID_KEY_MATTES,
    .base = &CYMenuEditKeyBase,
    .title = "Mattes",
    .layout = sourcesNow,
    .controls = {
        {frame({10, 115, 360, 275}, ""), {
            heading({45, 5, 310}, "Matte"),
            label({45, 36, 70}, "Base Col"),
            {group({45, 58}, 0), {
                line({0, 61, 43}, "Hue", key(CKey::ColFill1Hue)),
                line({0, 79, 43}, "Sat", key(CKey::ColFill1Chroma)),
                line({0, 97, 43}, "Lum", key(CKey::ColFill1Lum)),
            }},
            label({165, 36, 70}, "Wash Col"),
            {group({165, 58}, 1).as(notOnMEh), {
                line({120, 61, 43}, "Hue", key(CKey::ColFill2Hue)),
                line({120, 79, 43}, "Sat", key(CKey::ColFill2Chroma)),
                line({120, 97, 43}, "Lum", key(CKey::ColFill2Lum)),
            }},
            label({285, 36, 70}, "Wash Ctrl"),
            {group({285, 58}, 2).opens(washOfFill).as(notOnMEh), {
                line({240, 61, 43}, "", {}).on(fill.from(flat)),
                line({240, 79, 43}, "", {}).on(fill.from(flat)),
                line({240, 61, 43}, "Gain", key(fill.soft)).on(fill.from(utilityBus)),
                line({240, 79, 43}, "Clip", key(fill.position)).on(fill.from(utilityBus)),
                line({240, 61, 43}, "Soft", key(fill.soft)).on(fill.from(wipePatterns)),
                line({240, 79, 43}, "Size", key(fill.position)).on(fill.from(wipePatterns)),
                line({240, 97, 43}, "Src", key(fill.source)),
            }},

            heading({45, 132, 310}, "Border"),
            label({45, 163, 70}, "Base Col"),
            {group({45, 187}, 3).opens(borderColor<CKey::ColBorder1Hue, CKey::ColBorder1Chroma, CKey::ColBorder1Lum, CKey::ColorBorderWashSource1, false>).as(notOnMEh), {
                line({13, 190, 30}, "Hue", key(CKey::ColBorder1Hue)),
                line({13, 208, 30}, "Sat", key(CKey::ColBorder1Chroma)),
                line({13, 226, 30}, "Lum", key(CKey::ColBorder1Lum)),
                line({13, 244, 30}, "Src", key(CKey::ColorBorderWashSource1)),
            }},
            label({165, 163, 70}, "Wash Col"),
            {group({165, 187}, 4).opens(borderColor<CKey::ColBorder2Hue, CKey::ColBorder2Chroma, CKey::ColBorder2Lum, CKey::ColorBorderWashSource2, true>).as(notOnMEh), {
                line({120, 190, 43}, "Hue", key(CKey::ColBorder2Hue)),
                line({120, 208, 43}, "Sat", key(CKey::ColBorder2Chroma)),
                line({120, 226, 43}, "Lum", key(CKey::ColBorder2Lum)),
                line({120, 244, 43}, "Src", key(CKey::ColorBorderWashSource2)),
            }},
            label({285, 163, 70}, "Wash Ctrl"),
            {group({285, 187}, 5).opens(washOfBorder).as(notOnMEh), {
                line({240, 190, 43}, "", {}).on(border.from(flat)),
                line({240, 208, 43}, "", {}).on(border.from(flat)),
                line({240, 190, 43}, "Gain", key(border.soft)).on(border.from(utilityBus)),
                line({240, 208, 43}, "Clip", key(border.position)).on(border.from(utilityBus)),
                line({240, 190, 43}, "Soft", key(border.soft)).on(border.from(wipePatterns)),
                line({240, 208, 43}, "Size", key(border.position)).on(hasSize),
                line({240, 208, 43}, "Offset", key(border.angle)).on(hasOffset),
                line({240, 226, 43}, "Src", key(border.source)),
            }},
        }},
    },
};
