#include "panel/areas/positioner/targets.h"

#include "com/core/shared_numbers.h"
#include "com/devices/montage_processor.h"
#include "com/devices/ram_recorder_channel.h"
#include "com/devices/transport.h"
#include "com/effects/channel.h"
#include "com/effects/dve_channel.h"
#include "com/model/keyer.h"
#include "com/model/mask_store.h"
#include "com/model/wipe.h"
#include "com/system/system.h"
#include "panel/settings/side_panel.h"

namespace positioner {

// --- objects that move as a whole ---------------------------------------------------------------------------------------

namespace {

constexpr u8 EACH_ME = 0xFF, GLOBAL_EFFECT = CTECommonVidObj::FIRST_GLOBAL;

// Some objects in a row. In a name @ is their M/E and # their number.
struct Family {
    int first, last;
    u8 cd, co;
    int inEachMe;  // EACH_ME: so many in M/E 1, then in M/E 2, M/E 3 and the program/preset M/E
    u8 centre;
    std::array<u8, AXES> keywords;
    std::string_view name;

    constexpr int placeOf(int number) const { return cd == EACH_ME ? (number - first) % inEachMe : number - first; }
    constexpr u8 classOf(int number) const
    {
        return cd == EACH_ME ? static_cast<u8>(((number - first) / inEachMe + 1) % 4) : cd;
    }
};

using Store = CMpVideoStore;
using Montage = CMpMontProc;
using Recorder = CRamRecChannel;
constexpr std::array<u8, AXES> WIPE{CWipe::PositionH, CWipe::PositionV, CWipe::Size},
    CURSOR{CKey::AutoCurPosH, CKey::AutoCurPosV, CKey::AutoCurSize}, MASK{CKey::MaskPosH, CKey::MaskPosV},
    SHADOW{CKey::ShadStorePosH, CKey::ShadStorePosV}, PAINT{CMaskStore::PositionH, CMaskStore::PositionV},
    JOG{CVqVtrDev::TrackBall}, STORE{Store::PositionH}, MONTAGE{Montage::PositionH, Montage::PositionV},
    PLAY_OFFSET{Recorder::PlayOutPositionX, Recorder::PlayOutPositionY},
    MENU{CMpSidePanel::MenuCursorH, CMpSidePanel::MenuCursorV};

// clang-format off
constexpr Family FAMILIES[] = {
    {  0,   7, EACH_ME,        0x10, 2, CWipe::PositionCenter,  WIPE,         "   @ Wipe#    "},
    {  8,  23, EACH_ME,        0x18, 4, CWipe::PositionCenter,  WIPE,         " @ Key Wipe # "},
    { 24,  39, EACH_ME,        0x20, 4, CKey::AutoCurCenter,    CURSOR,       "@ Key# Cursor "},
    { 40,  55, EACH_ME,        0x20, 4, CKey::AutoCurCenter,    CURSOR,       " @ Key# Color "},
    { 56,  67, EACH_ME,        0x20, 4, CKey::MaskBoxCenter,    MASK,         " @ Key# Mask  "},
    { 68,  74, CD_PP,          0x20, 0, CKey::MaskBoxCenter,    MASK,         " @ DSK# Mask  "},
    { 75,  78, EACH_ME,        0x30, 1, CMaskStore::Center,     PAINT,        "@ Paint Store "},
    { 79,  90, EACH_ME,        0x20, 4, CKey::ShadStoreCenter,  SHADOW,       "@ Key# ShdStor"},
    { 91,  94, CD_PP,          0x20, 0, CKey::ShadStoreCenter,  SHADOW,       "@ DSK# ShdStor"},
    { 95,  95, CD_VIDEO_STORE, 0x01, 0, Store::PositionCenter,  STORE,        "VideoStore H-Pos"},
    { 96,  97, CD_VIDEO_STORE, 0x02, 0, Montage::PositionCenter, MONTAGE,     " Montage Proc#  "},
    { 98, 103, CD_RECORDER,    0x10, 0, Recorder::SetPlayDefault, PLAY_OFFSET, "RAM# Play Offset"},
    {104, 109, CD_RECORDER,    0x10, 0, 0,                      JOG,          "RAM# control JOG"},
    {110, 113, CD_RECORDER,    0x01, 0, 0,                      JOG,          "VTR# control JOG"},
    {534, 534, CD_SIDE_PANEL,  0x01, 0, 0,                      MENU,         "  Menu Cursor   "},
};
// clang-format on

constexpr const Family* familyOf(int number)
{
    for (const Family& family : FAMILIES)
        if (family.first <= number && number <= family.last)
            return &family;
    return nullptr;
}

// --- DVE channels ---------------------------------------------------------------------------------------------------------

constexpr u8 EDIT_GEOMETRY = CDVxChannel::EditGeometricParam;
constexpr int OPTIONS = 7, GLOBAL_OPTIONS[] = {0, 1, 2, 4};

constexpr Target dveTarget(int number)
{
    constexpr int FIRST_GLOBAL = 130, FIRST_SOURCE = 134, CHANNEL_OPTIONS = 4;
    int channel = (number - FIRST_DVE) / CHANNEL_OPTIONS, option = (number - FIRST_DVE) % CHANNEL_OPTIONS;
    if (number >= FIRST_SOURCE) {
        channel = (number - FIRST_SOURCE) / 2;
        option = 5 + (number - FIRST_SOURCE) % 2;
    }
    const bool isGlobal = FIRST_GLOBAL <= number && number < FIRST_SOURCE;
    return {{CD_DVE, static_cast<u8>(isGlobal ? CDVxChannel::GLOBAL : CDVxChannel::FIRST + channel)},
            0,
            {EDIT_GEOMETRY, EDIT_GEOMETRY, EDIT_GEOMETRY},
            static_cast<u8>(isGlobal ? GLOBAL_OPTIONS[number - FIRST_GLOBAL] : option)};
}

// --- effects --------------------------------------------------------------------------------------------------------------

constexpr int SOURCE = MID_DPM_LOCATE_SOURCE, DESTINATION = MID_DPM_LOCATE_TARGET, SKEW = MID_DPM_SKEW,
              DROP_SHADOW = MID_DPM_DROP_SHADOW_PAGE, LIGHTING = MID_DPM_LIGHTING;
constexpr int FIRST_OPTION = 7;  // of the parameters below, in this order

// clang-format off
using E = CTECommonVidObj;
constexpr EffectParameter PARAMETERS[] = {
    {"Src Loc", E::SourceParams, {E::SOURCE_LOCATE_X, E::SOURCE_LOCATE_Y, E::SOURCE_LOCATE_Z}, 0x02, SOURCE, 0},
    {"Src LAx", E::SourceParams, {E::SOURCE_AXIS_X, E::SOURCE_AXIS_Y, E::SOURCE_AXIS_Z}, 0x03, SOURCE, 2},
    {"Src Rot", E::SourceParams, {E::SOURCE_ROTATION_X, E::SOURCE_ROTATION_Y, E::SOURCE_ROTATION_Z}, 0x04, SOURCE, 4},
    {"Src Spn", E::SourceParams, {E::SOURCE_SPIN_X, E::SOURCE_SPIN_Y, E::SOURCE_SPIN_Z}, 0x05, SOURCE, 6},
    {"Tgt Loc", E::TargetParams, {E::LOCATE_X, E::LOCATE_Y, E::LOCATE_Z}, 0x06, DESTINATION, 1},
    {"Tgt LAx", E::TargetParams, {E::AXIS_X, E::AXIS_Y, E::AXIS_Z}, 0x07, DESTINATION, 3},
    {"Tgt Rot", E::TargetParams, {E::ROTATION_X, E::ROTATION_Y, E::ROTATION_Z}, 0x08, DESTINATION, 5},
    {"Tgt Spn", E::TargetParams, {E::SPIN_X, E::SPIN_Y, E::SPIN_Z}, 0x09, DESTINATION, 7},
    {"Skew   ", E::FrameParams, {E::SKEW_X, E::SKEW_Y, 0}, 0x0A, SKEW, 8},
    {"Aspect ", E::FrameParams, {E::ASPECT_X, E::ASPECT_Y, E::ASPECT_RATIO}, 0x0B, SKEW, 9},
    {"Perspct", E::TargetParams, {E::PERSPECTIVE_X, E::PERSPECTIVE_Y, E::PERSPECTIVE_1_BY_D}, 0x0C, SKEW, 10},
    {"Post Xf", E::TargetParams, {E::POST_TRANSFORM_X, E::POST_TRANSFORM_Y, E::POST_TRANSFORM_Z}, 0x0D, SKEW, 11},
    {"Shadow ", E::ShadowOffsetXOffsetYScaleOpac, {1, 2, 3}, 0x0E, DROP_SHADOW, 0},
    {"Shd Col", E::ShadowHueSatBrightSoftness, {1, 2, 3}, 0x0F, DROP_SHADOW, 1},
    {"Lig1Pos", E::Light1, {E::POSITION_X, E::POSITION_Y, E::POSITION_Z}, 0x0F, LIGHTING, 1},
    {"Lig1Rot", E::Light1, {E::LIGHT_ROTATION_X, E::LIGHT_ROTATION_Y, E::LIGHT_ROTATION_Z}, 0x0F, LIGHTING, 2},
    {"Lig2Pos", E::Light2, {E::POSITION_X, E::POSITION_Y, E::POSITION_Z}, 0x0F, LIGHTING, 1},
    {"Lig2Rot", E::Light2, {E::LIGHT_ROTATION_X, E::LIGHT_ROTATION_Y, E::LIGHT_ROTATION_Z}, 0x0F, LIGHTING, 2},
    {"Lig3Pos", E::Light3, {E::POSITION_X, E::POSITION_Y, E::POSITION_Z}, 0x0F, LIGHTING, 1},
    {"Lig3Rot", E::Light3, {E::LIGHT_ROTATION_X, E::LIGHT_ROTATION_Y, E::LIGHT_ROTATION_Z}, 0x0F, LIGHTING, 2},
    {"Lig4Pos", E::Light4, {E::POSITION_X, E::POSITION_Y, E::POSITION_Z}, 0x0F, LIGHTING, 1},
    {"Lig4Rot", E::Light4, {E::LIGHT_ROTATION_X, E::LIGHT_ROTATION_Y, E::LIGHT_ROTATION_Z}, 0x0F, LIGHTING, 2},
};
// clang-format on
constexpr int OF_CHANNEL = std::size(PARAMETERS), CHANNELS = 4;
constexpr int GLOBAL_PARAMETERS[] = {0, 1, 2, 3, 4, 5, 6, 7, 10, 11};
constexpr int OF_CHANNELS = CHANNELS * OF_CHANNEL, OF_ROW = OF_CHANNELS + int(std::size(GLOBAL_PARAMETERS));
static_assert(FIRST_EFFECT + 4 * OF_ROW == MENU_CURSOR);

constexpr Target effectTarget(int number)
{
    constexpr u8 CENTRE = CTECommonVidObj::SetToDefaults;
    const int place = (number - FIRST_EFFECT) % OF_ROW;
    const bool isGlobal = place >= OF_CHANNELS;
    const int parameter = isGlobal ? GLOBAL_PARAMETERS[place - OF_CHANNELS] : place % OF_CHANNEL;
    const u8 keyword = PARAMETERS[parameter].keyword;
    return {{static_cast<u8>((number - FIRST_EFFECT) / OF_ROW),
             static_cast<u8>(isGlobal ? GLOBAL_EFFECT : CTEChannelVidObj::FIRST_INSTANCE + place / OF_CHANNEL)},
            CENTRE,
            {keyword, keyword, keyword},
            static_cast<u8>(FIRST_OPTION + parameter)};
}

// --- all of them ----------------------------------------------------------------------------------------------------------

constexpr auto ALL = [] {
    std::array<Target, TARGETS> all{};
    for (int number = 0; number < TARGETS; ++number) {
        const Family* const family = familyOf(number);
        all[number] = family != nullptr
                          ? Target{{family->classOf(number), static_cast<u8>(family->co + family->placeOf(number))},
                                   family->centre,
                                   family->keywords,
                                   0}
                      : isDve(number) ? dveTarget(number)
                                      : effectTarget(number);
    }
    return all;
}();
static_assert(ALL[29].object == TCmdDestObj{CD_ME2, 0x21} && ALL[74].object == TCmdDestObj{CD_PP, 0x26} &&
              ALL[133].option == 4 && ALL[141].object == TCmdDestObj{CD_DVE, 0x13} &&
              ALL[435].object == TCmdDestObj{CD_ME2, GLOBAL_EFFECT} && ALL[533].option == 0x12);

std::string meName(u8 cd) { return cd == CD_PP ? " PP" : "ME" + std::to_string(cd); }

}  // namespace

const Target& target(int number) { return ALL.at(static_cast<std::size_t>(number)); }

int cursorOf(TCmdDestObj keyer)
{
    for (int number = FIRST_CURSOR; number <= LAST_CURSOR; ++number)
        if (ALL[number].object == keyer)
            return number;
    return -1;
}

// The external keyers count on from those that the switcher has itself.
static bool isCountedWithoutKey4(int number)
{
    constexpr int FIRST_EXTERNAL = 72, LAST_EXTERNAL = 74;
    return FIRST_EXTERNAL <= number && number <= LAST_EXTERNAL &&
           !CSystem::GetInstance()->GetSysOptionKeyFullblown(CD_PP, 3);
}

std::string nameOf(int number)
{
    const Target& one = target(number);
    if (isEffect(number)) {
        const int place = one.object.co - CTEChannelVidObj::FIRST_INSTANCE;
        const std::string channel = one.object.co == GLOBAL_EFFECT ? "G" : std::to_string(place + 1);
        return (one.object.cd == CD_PP ? "P/P" : meName(one.object.cd)) + " DPM" + channel + " " +
               std::string(effectParameter(number).name);
    }
    std::string name;
    const Family* const family = familyOf(number);
    for (const char letter : family != nullptr ? family->name : std::string_view{})
        if (letter == '@')
            name += meName(one.object.cd);
        else if (letter == '#')
            name += std::to_string(family->placeOf(number) + (isCountedWithoutKey4(number) ? 0 : 1));
        else
            name += letter;
    return name;
}

u8 dveParameter(int number, Axis axis)
{
    constexpr u8 CHANNEL[OPTIONS][AXES] = {
        {0x1C, 0x1D, 0x1E}, {0x20, 0x1F, 0x21}, {0x22, 0x23, 0x24}, {0x0E, 0x0F, 0x10}, {},
        {0x0B, 0x0C, 0x0D}, {0x27, 0x28, 0x29}};
    constexpr u8 GLOBAL[OPTIONS][AXES] = {{0, 1, 2}, {4, 3, 5}, {6, 7, 8}, {}, {9, 0x0A, 0x0B}};
    const Target& channel = target(number);
    return (channel.object.co == CDVxChannel::GLOBAL ? GLOBAL : CHANNEL)[channel.option][axis];
}

std::string labelOf(int number, Axis axis)
{
    constexpr const char* NAMES[OPTIONS] = {"Axis", "Rot.", "Loc.", "Asp.", "Size", "Src.", "Targ"};
    constexpr int FIRST_WITH_SIZE = 5;
    const auto [cd, co] = target(number).object;
    const int option = target(number).option;
    const char letter = axis == AXIS_Z && option >= FIRST_WITH_SIZE ? 'S' : static_cast<char>('X' + axis);
    const std::string channel = co == CDVxChannel::GLOBAL ? "G" : std::to_string(co - CDVxChannel::FIRST + 1);
    return "C" + channel + NAMES[option] + letter + ":";
}

const EffectParameter& effectParameter(int number) { return PARAMETERS[target(number).option - FIRST_OPTION]; }

int effectOf(TCmdDestObj keyer, int like)
{
    const int parameter = (like - FIRST_EFFECT) % OF_ROW % OF_CHANNEL;
    return FIRST_EFFECT + OF_ROW * keyer.cd + OF_CHANNEL * (keyer.co - FIRST_KEYER) + parameter;
}

}  // namespace positioner
