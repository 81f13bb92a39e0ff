// Where a picture lies in space: its place, its turns, its shape and its edges. The page has four parts.
#include "com/core/shared_numbers.h"
#include "menu/controls/behaviours.h"
#include "menu/pages/effects/effects.h"
#include "menu/pages/pages.h"
#include "menu/widgets/host.h"
#include "menu/widgets/popup.h"

#include <algorithm>
#include <map>
#include <utility>

using enum CTECommonVidObj::Kw;
using enum CTECommonVidObj::SourcePart;
using enum CTECommonVidObj::TargetPart;
using enum CTECommonVidObj::FramePart;

namespace {

// One page shows its parts by a mask: partNow() joins the bit of the part on screen, s_part, with
// the path bit of the last open group, and frames name in on() the bits they belong to. The part
// buttons go through show(), which asks groupIn() for the group to come back to and opens the
// dialog of that group's part; open() then sets s_part. groupNow() keeps the memory behind this up
// to date, so it has to run before s_last is read. The parts are single bits, except that locate
// covers source and target.
enum Part : int { source = 1, target = 2, skew = 4, crop = 8, locate = source | target };
// Only open() changes it, to one of the four parts in s_ids, so it never holds locate.
Part s_part = source;
// clang-format off
constexpr std::pair<Part, int> s_ids[]{
    {source, MID_DPM_LOCATE_SOURCE}, {target, MID_DPM_LOCATE_TARGET}, {skew, MID_DPM_SKEW}, {crop, MID_DPM_CROP},
};
// clang-format on

// --- the path of the values that were opened last: a bit for each row of paths ---

enum Group : int {
    // The order counts. Up to TARGET_SPIN, even numbers are source and odd ones target; then come
    // the skew part, the crop part and last CURVE. partOf() and groupIn() calculate with this, and
    // s_groups is indexed by it.
    SOURCE_LOCATE,
    TARGET_LOCATE,
    SOURCE_AXIS,
    TARGET_AXIS,
    SOURCE_ROTATION,
    TARGET_ROTATION,
    SOURCE_SPIN,
    TARGET_SPIN,
    SKEW,
    ASPECT,
    PERSPECTIVE,
    POST_TRANSFORM,
    CROP_EDGE,
    CROP_SOFT,
    CURVE
};
enum Path : int {
    // The rows begin above the four bits of Part, so that partNow() can put both in one mask.
    locatePath = 0x10,
    axisPath = locatePath << 1,
    rotationPath = locatePath << 2,
    // Each spin takes four bits, one for each value of s_axis: 0x80 to 0x400 for the source, 0x800
    // to 0x4000 for the target.
    sourceSpin = locatePath << 3,
    targetSpin = locatePath << 7,  // about X, Y, Z and all axes
    skewPath = locatePath << 11,
    aspectPath = locatePath << 12,
    perspectivePath = locatePath << 13,
    postPath = locatePath << 14,
    edgePath = locatePath << 15,
    softPath = locatePath << 16,
    // 0xFF * 0x80 = 0x7F80, the eight bits of both spins.
    anySpin = 0xFF * sourceSpin,
};
int s_axis = 0;  // of a spin: whose path is shown; 3: all at once

// One row for each group before CURVE, in the order of Group. Source and target share a path bit
// for the same kind of value, except for the spins, which have their own. An option of 0, as in
// the crop rows, tells position() that the positioner has nothing to turn.
constexpr struct {
    int path;
    u8 kw, option;  // what the positioner turns
} s_groups[]{
    {locatePath, SourceParams, 7},
    {locatePath, TargetParams, 11},
    {axisPath, SourceParams, 8},
    {axisPath, TargetParams, 12},
    {rotationPath, SourceParams, 9},
    {rotationPath, TargetParams, 13},
    {sourceSpin, SourceParams, 10},
    {targetSpin, TargetParams, 14},
    {skewPath, FrameParams, 15},
    {aspectPath, FrameParams, 16},
    {perspectivePath, TargetParams, 17},
    {postPath, TargetParams, 18},
    {edgePath, 0, 0},
    {softPath, 0, 0},
};

// Source and target have the same groups, in turn.
constexpr Part partOf(int group)
{
    // Tested from the top down, so the odd and even rule only meets groups below SKEW: 5,
    // TARGET_ROTATION, is odd and thus target, while 9, ASPECT, already stops at skew.
    return group >= CROP_EDGE ? crop : group >= SKEW ? skew : group % 2 != 0 ? target : source;
}
// That was open last in each part.
std::map<Part, int> s_last{
    {source, SOURCE_LOCATE}, {target, TARGET_LOCATE}, {skew, SKEW}, {crop, CROP_EDGE}, {locate, SOURCE_LOCATE},
};

// Its path's curve may be open meanwhile.
int groupNow()
{
    static int last = SOURCE_LOCATE;
    // With nothing open, or with a curve open, the last group stands.
    if (const int open = openGroup(CYMenuEditTETransform); open >= 0 && open < CURVE) {
        const bool isNew = std::exchange(last, open) != open;
        if (isNew && (keyNow() != 0 || open < SKEW))  // a global object may have opened it for want of another
            s_last[partOf(open)] = open;
        // Remembered for the Locate button too, which thus comes back to source or target,
        // whichever was open last.
        if (open < SKEW)
            s_last[locate] = open;
    }
    return last;
}

// --- the parts: each comes back with the group that was open in it ---

int groupIn(Part part)
{
    // Asked first, as it brings s_last up to date for the lookup below.
    const int now = groupNow();
    const bool staysOpen = (part == source || part == target) && now < SKEW;
    // Between source and target the kind of value stays: 4, SOURCE_ROTATION, becomes 4 - 0 + 1 =
    // 5, TARGET_ROTATION, and on the way back 5 - 1 + 0 = 4.
    return staysOpen ? now - now % 2 + (part == target) : s_last[part];
}
int open(int id, int group)
{
    const Part part = std::ranges::find(s_ids, id, &std::pair<Part, int>::second)->first;
    // The remembered group is looked up only when the part changes and no group was asked for.
    // s_part must still hold the old part here, so it is set afterwards.
    const int opened = group < 0 && part != s_part ? groupIn(part) : group;
    s_part = part;
    return opened;
}
template <Part part>
void show(const Control&)
{
    const int group = groupIn(part);
    // The id comes from the group, not from the template argument, as locate has no id of its own.
    // With 3, TARGET_AXIS, remembered for it, partOf() gives target and that dialog opens.
    const int id = std::ranges::find(s_ids, partOf(group), &std::pair<Part, int>::first)->second;
    if (CYMMenuHost::s_host)
        CYMMenuHost::s_host->GotoDialogDelayed(id, BY_OPERATOR, group);
}
// The test is by bit, so shows<locate> is lit for source as well as for target.
template <Part part>
constexpr Behaviour shows{
    .show = [](Look& look, const Control&) { look.pressed = (s_part & part) != 0; },
    .press = show<part>,
};
// The button is disabled while a global object is worked on, that is, with key 0; |= keeps it
// disabled if it was so already.
constexpr Behaviour showsCrop{
    .show =
        [](Look& look, const Control&) {
            look.pressed = s_part == crop;
            look.disabled |= keyNow() == 0;
        },
    .press = show<crop>,
};

// groupNow() doesn't remember PERSPECTIVE for a global object, so the press on the group itself
// does it here.
constexpr Behaviour isWanted{.press = [](const Control& group) { s_last[partOf(group.number)] = group.number; }};

int partNow()
{
    const int path = s_groups[groupNow()].path;
    // A spin's bit is moved to the chosen axis: TARGET_SPIN with s_axis 2 gives 0x800 << 2 =
    // 0x2000, and with the target bit 0x2002, which brings up the path about Z.
    return s_part | ((path & anySpin) != 0 ? path << s_axis : path);
}

TDelegation position()
{
    // Taken from the page, not from groupNow(): while a curve is open nothing is delegated, though
    // groupNow() still names the group before it.
    const int open = openGroup(CYMenuEditTETransform);
    if (open < 0 || open >= CURVE || s_groups[open].option == 0)
        return {};
    const auto& [path, kw, option] = s_groups[open];
    return TDelegation{workedOn(Last::ME), workedOn(Last::TRANSFORM_CHANNEL), kw}.withOption(option);
}

// choosesAxis uses s_axis as an index here, so the rows must stand in the order of their last
// number, 0 to 3.
constexpr CYMPopupElement s_popupApplyTo[]{
    {"X", "X", 0, 0}, {"Y", "Y", 0, 1}, {"Z", "Z", 0, 2}, {"X, Y, Z", "X, Y, Z", 0, 3}, {},
};
constexpr Behaviour choosesAxis{
    .show = [](Look& look, const Control&) { look.value = s_axis, look.text = s_popupApplyTo[s_axis].text; },
    .choose =
        [](const Control&, int axis) {
            s_axis = axis;
            if (const TDelegation moved = position(); moved.IsValid())
                delegatePositioner(moved);
        },
};

std::string titleNow() { return (keyNow() == 0 ? "Global" : "Key " + std::to_string(keyNow())) + " - Transform"; }

// Named arrays, because a string literal can't be a template argument.
constexpr char s_locateName[] = "Locate", s_axisName[] = "Locate Axis", s_rotationName[] = "Target Rot.",
               s_spinName[] = "Spin", s_skewName[] = "Skew", s_aspectName[] = "Aspect",
               s_perspectiveName[] = "Perspective", s_postName[] = "Post Xform", s_edgeName[] = "Crop Edge",
               s_softName[] = "Crop Soft";

// clang-format off
template <const char* name, CTECommonVidObj::Kw path, int first = 0>
constexpr Layout PATH_OF{
    label({10, 3, 90}, "Apply To"),
    heading({120, 3, 90}, name),
    toggle({10, 25}, "All\nXforms", channel(ApplyEditToAllXFormPaths)),
    popup({10, 100}, "Apply To").of(s_popupApplyTo).as(choosesAxis).on(anySpin),
    toggle({10, 175}, "Path\nHold", channel(path, first + CTECommonVidObj::HOLD)),
    label({120, 40, 90}, "Path Type"),
    popup({120, 60}, "Path Type", channel(path, first + CTECommonVidObj::TYPE)),
    label({140, 160, 70}, "Curve"),
    {group({140, 180}, CURVE).opens(CYMSubmenuTECurveParms<path, first>), {
        line({90, 183, 50}, "Tens", channel(path, first + CTECommonVidObj::TENSION)),
        line({90, 201, 50}, "Cont", channel(path, first + CTECommonVidObj::CONTINUITY)),
        line({90, 219, 50}, "Bias", channel(path, first + CTECommonVidObj::BIAS)),
    }},
};

// Fits only where the three values follow one another from first on.
template <CTECommonVidObj::Kw kw, int number, int first>
constexpr Layout THREE{
    {group({60, 15}, number), {
        line({5, 18, 50}, "X", channel(kw, first)),
        line({5, 36, 50}, "Y", channel(kw, first + 1)),
        line({5, 54, 50}, "Z", channel(kw, first + 2)),
    }},
};
// Size is taken from SourceParams whatever kw is, so the source and target parts edit the same
// size.
template <CTECommonVidObj::Kw kw, int number, int first>
constexpr Layout PLACE{
    {group({60, 5}, number), {
        line({5, 8, 50}, "X", channel(kw, first)),
        line({5, 26, 50}, "Y", channel(kw, first + 1)),
        line({5, 44, 50}, "Z", channel(kw, first + 2)),
        line({5, 62, 50}, "Size", channel(SourceParams, SIZE)),
    }},
};
// right is the index of the right edge, and left, top and bottom follow it. The lines stand in
// another order, so Top is right + 2.
template <int number, int right>
constexpr Layout EDGES{
    {group({60, 5}, number).as(onlyOfKeys), {
        line({5, 8, 50}, "Top", channel(FrameParams, right + 2)),
        line({5, 26, 50}, "Left", channel(FrameParams, right + 1)),
        line({5, 44, 50}, "Right", channel(FrameParams, right)),
        line({5, 62, 50}, "Bottom", channel(FrameParams, right + 3)),
    }},
};

// Source, target and skew each have frames for all four quarters; they don't collide because
// s_part holds a single bit. The path frames share PATHS in the same way.
constexpr Bounds TOP_LEFT{10, 126, 140, 122}, TOP_RIGHT{155, 126, 140, 122}, BOTTOM_LEFT{10, 261, 140, 122},
    BOTTOM_RIGHT{155, 261, 140, 122}, PATHS{310, 50, 220, 250};
// Given to PATH_OF as first, it reaches the values for all axes, which are addressed through the X
// path's keyword.
constexpr int ALL_AXES = CTECommonVidObj::ALL_AXES;

}  // namespace

// True for groups 0 to 7 and for PERSPECTIVE. While a curve is open, the group open before it
// decides.
bool hasGlobalValue() { return groupNow() < SKEW || groupNow() == PERSPECTIVE; }

// Locate and axis share LocatePath, and the two crop groups share CropPath, so a change to the
// path of one holds for the other as well. On the source part the rotation lines show the target's
// values, but turning them turns the source's.
const Page CYMenuEditTETransform{
    .id = MID_DPM_TRANSFORM,
    .base = &CYMenuEditTEBase,
    .titleNow = titleNow,
    .layout = partNow,
    .leadsPositioner = true,
    .positions = {position},
    .toOpen = open,
    .closed = [] { setOpenGroup(CYMenuEditTETransform, groupNow()); },  // a curve doesn't stay open
    .controls = {
        {frame(TOP_LEFT, "Locate").on(source), PLACE<SourceParams, SOURCE_LOCATE, SOURCE_LOCATE_X>},
        {frame(TOP_RIGHT, "Locate Axis").on(source), THREE<SourceParams, SOURCE_AXIS, SOURCE_AXIS_X>},
        {frame(BOTTOM_LEFT, "Target Rot.").on(source), {
            {group({60, 15}, SOURCE_ROTATION), {
                line({5, 18, 50}, "X", channel(TargetParams, ROTATION_X)).turns(channel(SourceParams, SOURCE_ROTATION_X)),
                line({5, 36, 50}, "Y", channel(TargetParams, ROTATION_Y)).turns(channel(SourceParams, SOURCE_ROTATION_Y)),
                line({5, 54, 50}, "Z", channel(TargetParams, ROTATION_Z)).turns(channel(SourceParams, SOURCE_ROTATION_Z)),
            }},
        }},
        {frame(BOTTOM_RIGHT, "Spin").on(source), THREE<SourceParams, SOURCE_SPIN, SOURCE_SPIN_X>},
        {frame(TOP_LEFT, "Locate").on(target), PLACE<TargetParams, TARGET_LOCATE, LOCATE_X>},
        {frame(TOP_RIGHT, "Locate Axis").on(target), THREE<TargetParams, TARGET_AXIS, AXIS_X>},
        {frame(BOTTOM_LEFT, "Target Rot.").on(target), THREE<TargetParams, TARGET_ROTATION, ROTATION_X>},
        {frame(BOTTOM_RIGHT, "Spin").on(target), THREE<TargetParams, TARGET_SPIN, SPIN_X>},
        {frame(TOP_LEFT, "Skew").on(skew), {
            {group({60, 15}, SKEW).as(onlyOfKeys), {
                line({5, 27, 50}, "X", channel(FrameParams, SKEW_X)),
                line({5, 45, 50}, "Y", channel(FrameParams, SKEW_Y)),
            }},
        }},
        {frame(TOP_RIGHT, "Aspect").on(skew), {
            {group({60, 15}, ASPECT).as(onlyOfKeys), {
                line({5, 18, 50}, "X", channel(FrameParams, ASPECT_X)),
                line({5, 36, 50}, "Y", channel(FrameParams, ASPECT_Y)),
                line({5, 54, 50}, "Ratio", channel(FrameParams, ASPECT_RATIO)),
            }},
        }},
        {frame(BOTTOM_LEFT, "Perspective").on(skew), {
            {group({60, 15}, PERSPECTIVE).as(isWanted), {
                line({5, 18, 50}, "X", channel(TargetParams, PERSPECTIVE_X)),
                line({5, 36, 50}, "Y", channel(TargetParams, PERSPECTIVE_Y)),
                line({5, 54, 50}, "1/d", channel(TargetParams, PERSPECTIVE_1_BY_D)),
            }},
        }},
        {frame(BOTTOM_RIGHT, "Post Xform").on(skew), {
            {group({60, 15}, POST_TRANSFORM).as(onlyOfKeys), {
                line({5, 18, 50}, "X", channel(TargetParams, POST_TRANSFORM_X)),
                line({5, 36, 50}, "Y", channel(TargetParams, POST_TRANSFORM_Y)),
                line({5, 54, 50}, "Z", channel(TargetParams, POST_TRANSFORM_Z)),
            }},
        }},
        {frame(TOP_LEFT, "Crop Edge").on(crop), EDGES<CROP_EDGE, CROP_RIGHT>},
        {frame(BOTTOM_LEFT, "Crop Soft").on(crop), EDGES<CROP_SOFT, CROP_SOFT_RIGHT>},
        toggle({165, 159}, "Crop", channel(CropOn)).on(crop),
        toggle({210, 33}, "Easy\nCube", channel(EasyCubeOn)).on(crop),
        {frame({155, 305, 190, 95}, "Reverse Front").on(crop), {
            toggle({3, 0}, "Vertical", channel(FrontVertRevOn)), toggle({98, 0}, "Horiz.", channel(FrontHorizRevOn)),
        }},
        {frame({350, 305, 190, 95}, "Reverse Back").on(crop), {
            toggle({3, 0}, "Vertical", channel(BackVertRevOn)), toggle({98, 0}, "Horiz.", channel(BackHorizRevOn)),
        }},

        {frame(PATHS, "").on(locatePath), PATH_OF<s_locateName, LocatePath>},
        {frame(PATHS, "").on(axisPath), PATH_OF<s_axisName, LocatePath>},
        {frame(PATHS, "").on(rotationPath), PATH_OF<s_rotationName, RotatePath>},
        {frame(PATHS, "").on(sourceSpin), PATH_OF<s_spinName, SourceSpinXPath>},
        {frame(PATHS, "").on(sourceSpin << 1), PATH_OF<s_spinName, SourceSpinYPath>},
        {frame(PATHS, "").on(sourceSpin << 2), PATH_OF<s_spinName, SourceSpinZPath>},
        {frame(PATHS, "").on(sourceSpin << 3), PATH_OF<s_spinName, SourceSpinXPath, ALL_AXES>},
        {frame(PATHS, "").on(targetSpin), PATH_OF<s_spinName, TargetSpinXPath>},
        {frame(PATHS, "").on(targetSpin << 1), PATH_OF<s_spinName, TargetSpinYPath>},
        {frame(PATHS, "").on(targetSpin << 2), PATH_OF<s_spinName, TargetSpinZPath>},
        {frame(PATHS, "").on(targetSpin << 3), PATH_OF<s_spinName, TargetSpinXPath, ALL_AXES>},
        {frame(PATHS, "").on(skewPath), PATH_OF<s_skewName, SkewPath>},
        {frame(PATHS, "").on(aspectPath), PATH_OF<s_aspectName, AspectPath>},
        {frame(PATHS, "").on(perspectivePath), PATH_OF<s_perspectiveName, PerspectivePath>},
        {frame(PATHS, "").on(postPath), PATH_OF<s_postName, PostTransformPath>},
        {frame(PATHS, "").on(edgePath), PATH_OF<s_edgeName, CropPath>},
        {frame(PATHS, "").on(softPath), PATH_OF<s_softName, CropPath>},
        {frame({310, 310, 220, 90}, "").on(locate), {
            choice({15, 10}, "Source", 0).as(shows<source>), choice({115, 10}, "Target", 1).as(shows<target>),
        }},
        choice({368, 408}, "Locate\n+ ...", 0).as(shows<locate>),
        choice({458, 408}, "Skew\n+ ...", 1).as(shows<skew>),
        choice({548, 408}, "Crop\n+ ...", 2).as(showsCrop),
    },
};
