// What the pages of the transform effects share. They work on a channel of an M/E, or on its global object.
#pragma once

#include "com/effects/channel.h"
#include "com/effects/master.h"
#include "menu/controls/page.h"
#include "menu/params/worked_on.h"

constexpr Parm channel(CTECommonVidObj::Kw kw, u16 part = 0) { return {.type = MOT_TECHAN, .kw = kw, .index = part}; }
constexpr Parm master(CTEMaster::Kw kw, u16 part = 0) { return {.type = MOT_TEMASTER, .kw = kw, .index = part}; }
const CTEMaster* masterNow();  // null: there is none
std::string recalledEffect();  // by its number: whatever is changed is changed there

inline constexpr u8 FIRST_CHANNEL = CTEChannelVidObj::FIRST_INSTANCE, CHANNELS = CTEChannelVidObj::COUNT,
                    FIRST_GLOBAL = CTECommonVidObj::FIRST_GLOBAL;
int keyNow();  // the number of the keyer whose channel is worked on; 0: it is a global object
// A global object moves pictures, and does nothing else with them.
extern const Behaviour onlyOfKeys;

// Tabs, delegation and the keyers that a channel moves.
extern const Page CYMenuEditTETabs, CYMenuEditTEBase;
// The timeline and the registers have tabs of their own as well.
extern const Page CYMenuEditTETimelineTabs;

bool hasGlobalValue();  // is there one of all channels together for what is open on the transform page?

// How the values of an effect go from keyframe to keyframe: the contents of a frame, which begins with the effect's
// name. `first` is ALL_AXES to change the paths of a spin together.
template <CTECommonVidObj::Kw path, int first = 0>
constexpr Page CYMSubmenuTECurveParms{
    .place = {540, 40, 100, 360},
    .controls =
        {
            digipot(0, "Tension", channel(path, first + CTECommonVidObj::TENSION)),
            digipot(1, "Contin.", channel(path, first + CTECommonVidObj::CONTINUITY)),
            digipot(2, "Bias", channel(path, first + CTECommonVidObj::BIAS)),
        },
};
template <const char* name, CTECommonVidObj::Kw path, int curveGroup>
constexpr Layout PATH{
    heading({10, 3, 110}, name),
    label({20, 40, 90}, "Path Type"),
    popup({20, 60}, "Path Type", channel(path, CTECommonVidObj::TYPE)),
    label({50, 140, 70}, "Curve"),
    {group({50, 160}, curveGroup).opens(CYMSubmenuTECurveParms<path>),
     {
         line({5, 163, 40}, "Tens", channel(path, CTECommonVidObj::TENSION)),
         line({5, 181, 40}, "Cont", channel(path, CTECommonVidObj::CONTINUITY)),
         line({5, 199, 40}, "Bias", channel(path, CTECommonVidObj::BIAS)),
     }},
    toggle({20, 245}, "Path\nHold", channel(path, CTECommonVidObj::HOLD)),
};
inline constexpr Bounds PATH_FRAME{400, 50, 130, 326}, PATH_FRAME_RIGHT{410, 50, 130, 326};

// The values of a colour: the contents of a group, beside names of this width.
template <CTECommonVidObj::Kw colour, int width>
constexpr Layout COLOUR{
    line({5, 8, width}, "Hue", channel(colour, 1)),
    line({5, 26, width}, "Sat", channel(colour, 2)),
    line({5, 44, width}, "Bright", channel(colour, 3)),
};

// "SpecFX - Glow - Key 2". A global object is that of no key.
std::string titleOfChannel(const char* ofKey, const char* ofGlobal);
