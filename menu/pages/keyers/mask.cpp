// A keyer has two masks of the same kind: one forces its picture, the other one inhibits it.
#include "menu/controls/behaviours.h"
#include "menu/pages/keyers/keyers.h"
#include "menu/pages/pages.h"

namespace {

struct Mask {
    const char* title;
    CKey::Kw type, on, invert, softOn, soft, size, opacity;
    // inhibit moves the five source bits by 5, just past those of force: a box is 0x400 for one
    // and 0x8000 for the other. A sixth source group would make the two overlap.
    int shift;  // of its part of the layout
    constexpr int from(int sources) const { return sources << shift; }
};
// clang-format off
constexpr Mask force{
    "Force Mask", CKey::MaskType, CKey::MaskOn, CKey::MaskInvert, CKey::ForceMaskSoftOn, CKey::KeyColorSelY,
    CKey::ForceMaskSize, CKey::ForceMaskOpacity, 0,
};
constexpr Mask inhibit{
    "Inhibit Mask", CKey::InhibitMaskType, CKey::InhibitMaskOn, CKey::InhibitMaskInvert, CKey::InhibitMaskSoftOn,
    CKey::InhibitMaskSoft, CKey::InhibitMaskSize, CKey::InhibitMaskOpacity, 5,
};
// clang-format on

int sourcesNow()
{
    // Gets one bit from each mask. With force on source 16 and inhibit on source 5 the result is
    // 0x2000 | (0x800 << 5) = 0x12000.
    int sources = 0;
    for (const Mask& mask : {force, inhibit})
        sources |= mask.from(sourceGroup(CYMParameter(key(mask.type)).GetIntValue()));
    return sources;
}

template <const Mask& mask>
TDelegation boxPosition()
{
    // The position is offered only for a box whose mask is on, otherwise the result is an empty
    // TDelegation. Both masks name the same MaskPosH.
    const bool isBox = sourceGroup(CYMParameter(key(mask.type)).GetIntValue()) == box;
    return isBox && CYMParameter(key(mask.on)).GetBoolValue()
               ? TDelegation{workedOn(Last::ME), workedOn(Last::KEY), CKey::MaskPosH}
               : TDelegation{};
}

// With the key mode page in its place.
int insteadOfMasks() { return isPresetPattern() || isOnMEh() ? int{MID_KEY_MODE} : 0; }

// clang-format off
template <const Mask& mask>
constexpr Page CYMSubmenuKeyMaskBase{
    .controls = {
        {frame({10, 10, 110, 100}, "Mask Source"), {popup({10, 4}, "Mask Source", key(mask.type))}},
        toggle({20, 125}, "Mask\nOn", key(mask.on)),
        toggle({20, 205}, "Mask\nInvert", key(mask.invert)),
    },
};

// For the utility bus the parameters soft and size of the mask appear as Gain and Clip. They are
// the same values that the wipe page calls Softness and Size.
template <const Mask& mask>
constexpr Page CYMSubmenuKeyMaskUtil{
    .place = {305, 40, 335, 360},
    .base = &CYMSubmenuKeyMaskBase<mask>,
    .controls = {
        digipot(0, "Gain", key(mask.soft)),
        digipot(1, "Clip", key(mask.size)),
        digipot(2, "Opacity", key(mask.opacity)),
    },
};

// Digipot 0 stays free here, because CYMSubmenuKeyMaskWipe has this page as its base and puts Size
// on it.
template <const Mask& mask>
constexpr Page CYMSubmenuKeyMaskBoxSoft{
    .place = {305, 40, 335, 360},
    .base = &CYMSubmenuKeyMaskBase<mask>,
    .controls = {
        {frame({135, 122, 198, 76}, ""), {
            toggle({10, 3}, "Softness", key(mask.softOn)),
            digipot(1, "Softness", key(mask.soft)),
        }},
        digipot(2, "Opacity", key(mask.opacity)),
    },
};

template <const Mask& mask>
constexpr Page CYMSubmenuKeyMaskWipe{
    .place = {305, 40, 335, 360},
    .base = &CYMSubmenuKeyMaskBoxSoft<mask>,
    .controls = {
        {frame({135, 10, 90, 100}, "Patt. Sel/Adj"), {tab({10, 4, 70}, "", WIPE_PAGE, key(mask.type)).as(opensWipe)}},
        digipot(0, "Size", key(mask.size)),
    },
};

// The edges don't come from mask: both instances set the same four parameters, so a change made
// for one mask holds for the other too.
template <const Mask& mask>
constexpr Page CYMSubmenuKeyMaskBoxEdge{
    .place = {305, 40, 335, 360},
    .base = &CYMSubmenuKeyMaskBase<mask>,
    .controls = {
        digipot(0, "Top", key(CKey::MaskTop)),
        digipot(1, "Left", key(CKey::MaskLeft)),
        digipot(2, "Right", key(CKey::MaskRight)),
        digipot(3, "Bottom", key(CKey::MaskBottom)),
    },
};

// What the page shows of one mask. The numbers of the groups stay when its source changes: the same part is open then.
// The panel's keys ask for them by these numbers.
enum Group { FORCE = 0, INHIBIT = 4 };
// The parts are chained through base: force at y 115 rests on inhibit at 260, which rests on
// CYMenuEditKeyBase and ends the chain. A frame is 130 high, so the upper one ends at 245. The
// conditions go through mask.from, as the layout holds the bits of both masks; without it inhibit
// would follow the source of force. The edges of a box are number + 1, which is 1 or 5.
template <const Mask& mask, int y, int number>
constexpr Page maskOnly{
    .base = number == INHIBIT ? &CYMenuEditKeyBase : &maskOnly<inhibit, 260, INHIBIT>,
    .controls = {
        {frame({10, y, 140, 130}, mask.title).on(mask.from(utilityBus | wipePatterns)), {
            {group({65, 4}, number).opens(CYMSubmenuKeyMaskUtil<mask>).on(mask.from(utilityBus)), {
                line({5, 7, 58}, "Mask", key(mask.on)),
                line({5, 25, 58}, "Invert", key(mask.invert)),
                line({5, 43, 58}, "Gain", key(mask.soft)),
                line({5, 61, 58}, "Clip", key(mask.size)),
                line({5, 79, 58}, "Opacity", key(mask.opacity)),
            }},
            {group({65, 4}, number).opens(CYMSubmenuKeyMaskWipe<mask>).on(mask.from(wipePatterns)), {
                line({5, 7, 58}, "Mask", key(mask.on)),
                line({5, 25, 58}, "Invert", key(mask.invert)),
                line({5, 43, 58}, "Size", key(mask.size)),
                line({5, 61, 58}, "Soft", key(mask.soft), key(mask.softOn)),
                line({5, 79, 58}, "Opacity", key(mask.opacity)),
            }},
        }},
        {frame({10, y, 280, 130}, mask.title).on(mask.from(box)), {
            {group({65, 13}, number).opens(CYMSubmenuKeyMaskBoxSoft<mask>), {
                line({5, 16, 58}, "Mask", key(mask.on)),
                line({5, 34, 58}, "Invert", key(mask.invert)),
                line({5, 52, 58}, "Soft", key(mask.soft), key(mask.softOn)),
                line({5, 70, 58}, "Opacity", key(mask.opacity)),
            }},
            {group({205, 13}, number + 1).opens(CYMSubmenuKeyMaskBoxEdge<mask>), {
                line({145, 16, 58}, "Top", key(CKey::MaskTop)),
                line({145, 34, 58}, "Left", key(CKey::MaskLeft)),
                line({145, 52, 58}, "Right", key(CKey::MaskRight)),
                line({145, 70, 58}, "Bottom", key(CKey::MaskBottom)),
            }},
        }},
    },
};

// Only a box has edges. When its mask gets another source, that mask stays open and not the other one.
int openMask()
{
    // Groups 0 and 1 belong to force, 4 and 5 to inhibit. Clearing the lowest bit leads from the
    // edges to the first part of the same mask: 5 becomes 4 and 1 becomes 0, while 4 and 0 stay.
    const int group = openGroup(CYMenuEditKeyMask);
    const Mask& mask = group < INHIBIT ? force : inhibit;
    return sourcesNow() & mask.from(box) ? group : group & ~1;
}

}  // namespace

// The layout has to be sourcesNow, since the parts in the base pages are chosen by its shifted
// bits. Those of keyModeNow don't fit here: 0x8000 is unnamed there, but the box of inhibit in
// this page.
const Page CYMenuEditKeyMask{
    .id = MID_KEY_MASK,
    .base = &maskOnly<force, 115, FORCE>,
    .title = "Mask",
    .layout = sourcesNow,
    .instead = insteadOfMasks,
    .positions = {boxPosition<force>, boxPosition<inhibit>},
    .leadsTo = openMask,
};
