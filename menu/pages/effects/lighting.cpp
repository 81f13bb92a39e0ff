// Up to four lights shine on the picture, besides the light that is everywhere. The page has one of them at a time.
#include "com/core/shared_numbers.h"
#include "menu/pages/effects/effects.h"
#include "menu/pages/pages.h"
#include "menu/widgets/popup.h"

#include <array>
#include <utility>

using enum CTECommonVidObj::Kw;
using LightPart = CTECommonVidObj::LightPart;
using enum CTECommonVidObj::LightPart;

namespace {

// Shows the settings of one light of an effect at a time. s_light holds the chosen light; lightNow
// turns it, its type and the group of values opened last into a mask of bits, and the on() masks
// of the controls decide from it what appears. Choosing a light only changes s_light, and the
// title, the layout and the positioner follow by reading it anew. s_values remembers whose path is
// shown while the curve itself is the open group, and closeCurve goes back to those values.
constexpr char s_shading[] = "Shading", s_position[] = "Pos / Rot", s_attributes[] = "Attributes";

// --- which light, of which type, and whose path ---

// clang-format off
enum Type {
    off = 1, point = 2, bar = 4, plane = 8,
    // A bar is in both placed and turned, so it gets the Position and the Rotation frame; a point
    // has only the first, a plane only the second.
    placed = point | bar, turned = bar | plane, lit = placed | turned, anyType = off | lit,
};
// clang-format on
constexpr int TYPES = 4;
// Gives a light its own four bits: light 2 (index 1) as a bar is 4 << 4 = 0x40. Four lights fill
// bits 0 to 15, so Path has to start at 16.
constexpr int of(int light, int types) { return types << TYPES * light; }
// Shifted by the light, position paths take bits 17 to 20 and attribute paths 21 to 24. Shading
// has a single bit, as it belongs to no light.
enum Path { shading = 1 << 16, ofPosition = 1 << 17, ofAttributes = 1 << 21 };  // those of the four lights follow

int s_light = 0;
constexpr u8 numbered(CTECommonVidObj::Kw first, int light) { return static_cast<u8>(first + light); }

enum Group { AMBIENT, POSITION, ROTATION, APPEARANCE, FLARE, LIGHT_COLOUR, FLARE_COLOUR, CURVE };

int typeNow()
{
    const int type =
        CYMParameter({.type = MOT_TECHAN, .kw = numbered(Light1, s_light), .index = LIGHT_TYPE}).GetIntValue();
    // A stored 1, 2 or 3 becomes point, bar or plane. Zero and values out of range count as off,
    // so the result stays within the four bits of a light.
    return type > 0 && type < TYPES ? 1 << type : off;
}

int s_values = AMBIENT;  // that were opened last
void closeCurve()
{
    // Does nothing unless the curve is open, so that values opened by the operator stay open.
    if (openGroup(CYMenuEditTEFXLighting) == CURVE)
        setOpenGroup(CYMenuEditTEFXLighting, s_values);
}

// The path is that of the values that were opened last. Its curve is open only as long as the light is the same.
int lightNow()
{
    // The curve must not be taken for values, or the page would forget whose path it is. A
    // negative group leaves the last values in place too.
    if (const int open = openGroup(CYMenuEditTEFXLighting); open >= 0 && open != CURVE)
        s_values = open;
    const int light = of(s_light, typeNow());
    // The type is part of light, so a changed type closes the curve just as another light, M/E or
    // channel does.
    const std::array now{light, int{workedOn(Last::ME)}, int{workedOn(Last::TRANSFORM_CHANNEL)}};
    // Starts out equal to now, so the first call closes nothing.
    static std::array before = now;
    if (std::exchange(before, now) != now)
        closeCurve();
    // For light 3 (index 2) as a point, with its position opened last, this gives 2 << 8 | 1 <<
    // 19.
    return light | (s_values == AMBIENT ? shading : (s_values <= ROTATION ? ofPosition : ofAttributes) << s_light);
}

constexpr CYMPopupElement s_popupLights[]{
    {"Light 1", "Light 1", 0, 0},
    {"Light 2", "Light 2", 0, 1},
    {"Light 3", "Light 3", 0, 2},
    {"Light 4", "Light 4", 0, 3},
    {},
};
constexpr Behaviour choosesLight{
    .show = [](Look& look, const Control&) { look.value = s_light, look.text = s_popupLights[s_light].text; },
    .choose = [](const Control&, int light) { s_light = light; },
};

// The positioner moves or turns the light whose place is on the knobs. One that has just been chosen may have none.
TDelegation lightPosition()
{
    constexpr u8 PLACE = 21;
    const int open = openGroup(CYMenuEditTEFXLighting);
    const int types = open == POSITION ? placed : open == ROTATION ? turned : 0;
    // Groups other than these two give 0 and delegate nothing. The same goes for the rotation of a
    // point and the position of a plane.
    if ((typeNow() & types) == 0)
        return {};
    // Each light takes two options in a row, position before rotation: the rotation of light 3 is
    // 21 + 1 + 4 = 26.
    return TDelegation{workedOn(Last::ME), workedOn(Last::TRANSFORM_CHANNEL), numbered(Light1, s_light)}.withOption(
        PLACE + open - POSITION + 2 * s_light);
}

std::string titleNow()
{
    return keyNow() == 0 ? "SpecFX - Lighting"
                         : "SpecFX - Key " + std::to_string(keyNow()) + " - Light " + std::to_string(s_light + 1);
}

// --- the rows of one light ---

// clang-format off
template <int light>
constexpr Parm ofLight(u16 part) { return {.type = MOT_TECHAN, .kw = numbered(Light1, light), .index = part}; }

// Takes first and the two parts after it, so X, Y and Z must be consecutive in LightPart.
template <int light, Group number, LightPart first>
constexpr Layout AXES{
    {group({30, 0}, number), {
        line({5, 3, 20}, "X", ofLight<light>(first)),
        line({5, 21, 20}, "Y", ofLight<light>(first + 1)),
        line({5, 39, 20}, "Z", ofLight<light>(first + 2)),
    }},
};
template <int light>
constexpr Layout ATTRIBUTES{
    label({10, 3, 100}, "Appearance"),
    label({10, 85, 100}, "Flare"),
    label({150, 3, 100}, "Light Color"),
    label({150, 85, 100}, "Flare Color"),
    {group({75, 20}, APPEARANCE), {
        line({5, 23, 65}, "Intensity", ofLight<light>(INTENSITY)),
        line({5, 41, 65}, "Softness", ofLight<light>(SOFTNESS)),
        line({5, 59, 65}, "Gloss", ofLight<light>(GLOSS)),
    }},
    {group({75, 105}, FLARE), {
        line({5, 108, 65}, "Intensity", ofLight<light>(FLARE_INTENSITY)),
        line({5, 126, 65}, "Ratio", ofLight<light>(FLARE_RATIO)),
    }},
    {group({195, 20}, LIGHT_COLOUR), {
        line({150, 23, 45}, "Hue", ofLight<light>(HUE)),
        line({150, 41, 45}, "Sat", ofLight<light>(SATURATION)),
        line({150, 59, 45}, "Bright", ofLight<light>(BRIGHTNESS)),
    }},
    {group({195, 105}, FLARE_COLOUR), {
        line({150, 108, 45}, "Hue", ofLight<light>(FLARE_HUE)),
        line({150, 126, 45}, "Sat", ofLight<light>(FLARE_SATURATION)),
        line({150, 144, 45}, "Bright", ofLight<light>(FLARE_BRIGHTNESS)),
    }},
};
// Makes the controls of one light. The four sets lie on the same spots, and the bits of type and
// path let only those of the chosen light appear. The path keywords are counted up from those of
// light 1, so they must be consecutive as well.
#define LIGHT(light)                                                                                                                        \
    {frame({210, 8, 110, 100}, "Light Type").on(of(light, anyType)),                                                                        \
     {popup({10, 4}, "Light Type", ofLight<light>(LIGHT_TYPE))}},                                                                           \
    {frame({10, 218, 110, 90}, "Position").on(of(light, placed)), AXES<light, POSITION, POSITION_X>},                                       \
    {frame({10, 313, 110, 90}, "Rotation").on(of(light, turned)), AXES<light, ROTATION, LIGHT_ROTATION_X>},                                 \
    {frame({125, 228, 270, 175}, "").on(of(light, lit)), ATTRIBUTES<light>},                                                                \
    toggle({130, 138}, "Indep.\nFlare\nIntensity", ofLight<light>(INDEPENDENT_FLARE)).on(of(light, lit)),                                   \
    {frame(PATH_FRAME, "").on(ofPosition << light), PATH<s_position, static_cast<CTECommonVidObj::Kw>(Light1PositionPath + light), CURVE>}, \
    {frame(PATH_FRAME, "").on(ofAttributes << light), PATH<s_attributes, static_cast<CTECommonVidObj::Kw>(Light1AttribPath + light), CURVE>}

}  // namespace

const Page CYMenuEditTEFXLighting{
    .id = MID_DPM_LIGHTING,
    .base = &CYMenuEditTEBase,
    .titleNow = titleNow,
    .layout = lightNow,
    .leadsPositioner = true,
    .positions = {lightPosition},
    .closed = closeCurve,
    .controls = {
        {frame({10, 113, 110, 100}, "Source"), {popup({10, 4}, "Source").of(s_popupLights).as(choosesLight)}},
        {frame({230, 113, 165, 108}, "Ambient Shading"), {
            {group({90, 0}, AMBIENT), {
                line({5, 3, 80}, "Hue", channel(AmbientHueSatBrightIntensity, 1)),
                line({5, 21, 80}, "Sat", channel(AmbientHueSatBrightIntensity, 2)),
                line({5, 39, 80}, "Bright", channel(AmbientHueSatBrightIntensity, 3)),
                line({5, 57, 80}, "Intensity", channel(AmbientHueSatBrightIntensity, 4)),
            }},
        }},
        {frame(PATH_FRAME, "").on(shading), PATH<s_shading, AmbientShadingPath, CURVE>},
        LIGHT(0), LIGHT(1), LIGHT(2), LIGHT(3),
    },
};
#undef LIGHT
