// Some sources are pictures that a device or a generator of the switcher makes. Who selects one wants to work with it
// next: the aux section, the matte section and the menus open it, as the operator likes it.

#include "com/core/shared_numbers.h"
#include "com/core/types.h"
#include "com/devices/montage_processor.h"
#include "com/system/system.h"
#include "panel/areas/auto_delegation.h"
#include "panel/areas/bus_rows/bus_rows.h"

#include <algorithm>
#include <optional>

namespace {

struct Origin {
    Range sources;
    TCmdDestObj first;  // the others follow it
    bool (*isFitted)(const CSystem& system, u8 me, int place);
    enum Opens : u8 { BUS_OR_MENU, ONLY_BUS, BUS_AND_MENU, MATTE, ONLY_MENU } opens;
    std::optional<SidePanelMenu> menu{};
    std::optional<EYMenuID> page{};
};

template <unsigned entry>
bool hasOption(const CSystem& system, u8, int)
{
    return system.GetSOVecIdx(entry) != 0;
}
bool hasDve(const CSystem& system, u8, int place) { return system.GetSysOptionDVxChannel(static_cast<u8>(place)); }
bool hasRecorder(const CSystem& system, u8, int place)
{
    return system.GetSysOptionRamRecChannel(static_cast<u8>(place));
}
bool hasColour(const CSystem& system, u8, int place) { return system.GetSysOptionColbgd(static_cast<u8>(place)); }
bool hasColourOfMe(const CSystem& system, u8 me, int) { return system.GetSysOptionColbgdME(me); }
bool hasTestColour(const CSystem& system, u8, int) { return system.GetSysOptionColbgd(7); }
bool always(const CSystem&, u8, int) { return true; }

using Menu = SidePanelMenu;
// clang-format off
constexpr Origin ORIGINS[] = {
    {{128, 128}, CMpVideoStore::ADDRESS,  hasOption<HardwareOptions::VID_STORE>, Origin::BUS_OR_MENU, Menu::VIDEO_STORE},
    {{129, 130}, {CD_VIDEO_STORE, 2},  hasOption<HardwareOptions::MNTG_PROC>, Origin::BUS_OR_MENU, Menu::MONTAGE},
    {{133, 136}, {CD_DVE, 16},         hasDve,         Origin::ONLY_BUS},
    {{137, 142}, {CD_RECORDER, 16},    hasRecorder,    Origin::BUS_AND_MENU, Menu::RAM_RECORDER, MID_RAM_RECORDER},
    {{144, 146}, {CD_COLOR_BACKGROUND, 1}, hasColour,  Origin::MATTE, Menu::BACKGROUND, MID_BGND_MATTES},
    {{152, 152}, {0xFF, 0x50},         hasColourOfMe,  Origin::MATTE, Menu::ME_BACKGROUND},
    {{153, 153}, {CD_COLOR_BACKGROUND, 0xFF}, hasTestColour, Origin::ONLY_MENU, Menu::BACKGROUND, MID_BGND_MATTES},
    {{184, 189}, {CD_VIDEO_STORE, 16}, always,         Origin::BUS_OR_MENU, Menu::VIDEO_STORE},
};
// clang-format on

}  // namespace

TCmdDestObj followSource(u8 me, u8 input)
{
    constexpr TCmdDestObj NONE{0xFF, 0xFF};
    const auto origin = std::ranges::find_if(ORIGINS, [=](const Origin& any) { return any.sources.has(input); });
    if (origin == std::end(ORIGINS))
        return NONE;
    const int place = input - origin->sources.first;
    if (!origin->isFitted(*CSystem::GetInstance(), me, place))
        return NONE;
    const bool isOfMe = origin->first.cd == 0xFF;
    const TCmdDestObj object{isOfMe ? me : origin->first.cd, static_cast<u8>(origin->first.co + place)};
    const TCpPersonalSettings& likes = *panelState().personal;
    const bool isBusOpened = likes.xbarToAUXDelegationEnabled != 0 && origin->opens <= Origin::BUS_AND_MENU;
    if (isBusOpened)
        CAutoDelegation().DelegateToAuxBus(TDelegation{object, 1}.onLevel(CAutoDelegation::HUNT), openMenus);
    if (origin->opens == Origin::MATTE)
        CAutoDelegation().AutoDelegation(object);
    const TCmdDestObj opened = isBusOpened ? object : NONE;
    if (likes.xbarToSPDelegationEnabled == 0 || !origin->menu || (isBusOpened && origin->opens == Origin::BUS_OR_MENU))
        return opened;
    constexpr u8 TEST_COLOUR = 0x99;
    if (origin->page)
        CAutoDelegation::DelegateToYMenu({object.cd, object.co == 0xFF ? TEST_COLOUR : object.co, *origin->page});
    CAutoDelegation::DelegateToSidepanel(object, *origin->menu);
    return opened;
}

void followKey(const CXBarGroup& section, const Touch& touch)
{
    const CXBarGroup::Bus bus = section.busOf(CXBarGroup::rowOf(touch.number), touch.delegation);
    followSource(section.GetMyCD(), bus.GetInput(touch));
}
