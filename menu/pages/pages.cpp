#include "menu/pages/pages.h"

#include "com/core/shared_numbers.h"
#include "menu/controls/menu_page.h"
#include "menu/device_control/device_page.h"
#include "menu/pages/install/touch_screen.h"
#include "menu/pages/system/system.h"
#include "menu/params/worked_on.h"

#include <algorithm>

namespace {

using Made = std::unique_ptr<CYMWindowBase>;

template <class Window>
Made window()
{
    return std::make_unique<Window>();
}

// A page of rows, or a window of a class of its own.
struct Entry {
    const Page* rows;
    const Page* live = nullptr;  // shown in its place in live mode
    int ownId = 0;               // of a window, or of a part of the page; that of the rows stands for all its parts
    Made (*makeWindow)() = nullptr;
    int lastId = ownId;  // of several parts in a row

    int instead() const
    {
        const LookAside aside;
        return rows && rows->instead ? rows->instead() : 0;
    }
    int id() const { return ownId ? ownId : rows->id; }
    bool has(int asked) const { return asked == id() || (asked > ownId && asked <= lastId); }
    Made make(int asked, int group, bool isLive) const
    {
        const Page* const page = isLive && live ? live : rows;
        if (!page)
            return makeWindow();
        return std::make_unique<CYMMOMenu>(*page, page->toOpen ? page->toOpen(asked, group) : group);
    }
};

// In a family, the one that opens first stands first.
constexpr Entry s_pages[]{
    {&CYMenuInstallCalibrate},
    {&CYMenuInstallGenlock},
    {&CYMenuInstallEditor},
    {&CYMenuInstallGPI},
    {&CYMenuInstallGPO},
    {&CYMenuInstallMisc},
    {&CYMenuInstallMachine},
    {&CYMenuInstallVtrEmu},
    {&CYMenuInstallAux},
    {&CYMenuInstallAuxCp},
    {&CYMenuInstallUMD},
    {&CYMenuInstallRouter},
    {&CYMenuInstallTally},
    {&CYMenuInstallInput},
    {&CYMenuInstallKeyCouple},
    {&CYMenuInstallPBus},
    {&CYMenuInstallPanelUpk},
    {&CYMenuInstallPanelMisc},
    {&CYMenuInstallPanelMEDelAss},
    {&CYMenuInstallCPAuxCp},
    {&CYMenuInstallPanelUMD},
    {&CYMenuInstallDiagnosis},
    {nullptr, nullptr, MID_DEVICE_CONTROL, window<CYMenuSlaveControl>},
    {nullptr, nullptr, MID_PANEL_LOCK, window<CYMenuPanelLock>},
    {nullptr, nullptr, MID_STARTUP_INFO, makeStartupInfo},
    {&CYMenuWarning},
    {&CYMenuPersonal},
    {nullptr, nullptr, MID_TS_CALIBRATE, window<CYMenuTSCalibrate>},
    {&CYMenuAux},
    {&CYMenuConfigAppCtrl},
    {&CYMenuConfigMisc},
    {&CYMenuConfigScalar},
    {&CYMenuConfigSubstab},
    {&CYMenuConfigAux},
    {&CYMenuConfigAuxCouple},
    {&CYMenuConfigCPAssign},
    {&CYMenuConfigDPM},
    {&CYMenuConfigEditor},
    {&CYMenuConfigAuxCp},
    {&CYMenuConfigPanelAuxCp},
    {&CYMenuConfigGPI},
    {&CYMenuConfigGPO},
    {&CYMenuConfigHVBlanking},
    {&CYMenuConfigKeyCouple},
    {&CYMenuConfigME},
    {&CYMenuConfigMECouple},
    {&CYMenuConfigPanelMEDelMask},
    {&CYMenuConfigTally},
    {&CYMenuEditKeyMode, &CYMenuKey},
    {&CYMenuEditKeyPriority, &CYMenuKey},
    {&CYMenuEditKeyMask, &CYMenuKey},
    {&CYMenuEditKeyMatteBorder, &CYMenuKey},
    {&CYMenuEditKeyFreeze, &CYMenuKey},
    {&CYMenuMEMain},
    {&CYMenuMEWipeTrans},
    {&CYMenuMETransBorder},
    {&CYMenuEditWipe, &CYMenuWipe},
    {&CYMenuMatte},
    {&CYMenuCorrBus},
    {&CYMenuCorrInput},
    {&CYMenuCorrAux},
    {&CYMenuRGBCorrBus},
    {&CYMenuRGBCorrInput},
    {&CYMenuScalar},
    {&CYMenuExtAux},
    {&CYMenuEditTETransform, &CYMenuDPM, MID_DPM_LOCATE_SOURCE},
    {&CYMenuEditTETransform, &CYMenuDPM, MID_DPM_LOCATE_TARGET},
    {&CYMenuEditTETransform, &CYMenuDPM, MID_DPM_SKEW},
    {&CYMenuEditTETransform, &CYMenuDPM, MID_DPM_CROP},
    {&CYMenuEditTERegisters, &CYMenuDPM},
    {&CYMenuEditTEDropShadow, &CYMenuDPM, MID_DPM_DROP_SHADOW_PAGE},
    {&CYMenuEditTEDropShadow, &CYMenuDPM, MID_DPM_SHADOW_CROP},
    {&CYMenuEditTEFXDefocus, &CYMenuDPM},
    {&CYMenuEditTEFXGlow, &CYMenuDPM},
    {&CYMenuEditTEFXSplits, &CYMenuDPM},
    {&CYMenuEditTEFXYurl, &CYMenuDPM, MID_DPM_YURL_FIRST, nullptr, MID_DPM_YURL_LAST},
    {&CYMenuEditTEFXOutrec, &CYMenuDPM, MID_DPM_OUTREC_FIRST, nullptr, MID_DPM_OUTREC_LAST},
    {&CYMenuEditTEFXLighting, &CYMenuDPM},
    {&CYMenuEditTESetup, &CYMenuDPM},
    {&CYMenuEditTEReset, &CYMenuDPM},
    {&CYMenuEditTEPriority, &CYMenuDPM},
    {&CYMenuEditTEIntpol, &CYMenuDPM},
    {&CYMenuEditTETimelinePopup, &CYMenuDPM},
    {&CYMenuEditTETimelineDirect, &CYMenuDPM},
    {&CYMenuEditEMemTimeline},
    {&CYMenuEditEMemShowTimeline},
    {&CYMenuEditEMemShowText},
    {&CYMenuEditEMemDefineMemo},
    {&CYMenuMPPlay},
    {&CYMenuMPClips},
    {&CYMenuPBusTrigger},
    {&CYMenuPBusRegister},
    {&CYMenuEditRamRecClipSelect, &CYMenuRamRecClips},
    {&CYMenuEditRamRecPlay, &CYMenuRamRecClips},
    {&CYMenuEditRamRecRecord, &CYMenuRamRecClips},
    {&CYMenuEditRamRecStills, &CYMenuRamRecStills},
    {&CYMenuEditRamRecActiveArea},
    {&CYMenuTransferClipsUSBToRAM, &CYMenuRamRecClips},
    {&CYMenuTransferClipsHDDToRAM, &CYMenuRamRecClips},
    {&CYMenuTransferClipsRAMToUSB, &CYMenuRamRecClips},
    {&CYMenuTransferClipsRAMToHDD, &CYMenuRamRecClips},
    {&CYMenuTransferStillsUSBToRAM, &CYMenuRamRecStills},
    {&CYMenuTransferStillsHDDToRAM, &CYMenuRamRecStills},
    {&CYMenuTransferStillsRAMToUSB, &CYMenuRamRecStills},
    {&CYMenuTransferStillsRAMToHDD, &CYMenuRamRecStills},
};

// Some pages of a family belong together, and an identifier stands for them.
constexpr std::pair<int, int> s_parts[]{
    {MID_EMEM_TIMELINE, MID_EMEM_SHOW_TIMELINE},
    {MID_EMEM_TIMELINE, MID_EMEM_SHOW_TEXT},
    {MID_EMEM_TIMELINE, MID_EMEM_SAVE_RECALL},
    {MID_EMEM_SHOW, MID_EMEM_SHOW_TIMELINE},
    {MID_EMEM_SHOW, MID_EMEM_SHOW_TEXT},
    {MID_EMEM_SHOW_TIMELINE_DIRECT, MID_EMEM_SHOW_TIMELINE},
    {MID_EMEM_SHOW_TIMELINE_NORMAL, MID_EMEM_SHOW_TIMELINE},
    {MID_EMEM_SHOW_TEXT_DIRECT, MID_EMEM_SHOW_TEXT},
    {MID_EMEM_SHOW_TEXT_NORMAL, MID_EMEM_SHOW_TEXT},
    {MID_DPM_LOCATE, MID_DPM_LOCATE_SOURCE},
    {MID_DPM_LOCATE, MID_DPM_LOCATE_TARGET},
    {MID_DPM_OUTPUT_RECURSIVE, MID_DPM_OUTREC_FREEZE},
    {MID_DPM_TIMELINE, MID_DPM_SHOW_TIMELINE_NORMAL},
    {MID_DPM_TIMELINE, MID_DPM_SHOW_TIMELINE_DIRECT},
    {MID_DPM_TIMELINE, MID_DPM_SAVE_RECALL},
    {MID_DPM_SHOW_TIMELINE, MID_DPM_SHOW_TIMELINE_NORMAL},
    {MID_DPM_SHOW_TIMELINE, MID_DPM_SHOW_TIMELINE_DIRECT},
    {MID_RR_TRANSFER, MID_RR_CLIPS_USB_TO_RAM},
    {MID_RR_TRANSFER, MID_RR_CLIPS_HDD_TO_RAM},
    {MID_RR_TRANSFER, MID_RR_CLIPS_RAM_TO_USB},
    {MID_RR_TRANSFER, MID_RR_CLIPS_RAM_TO_HDD},
    {MID_RR_TRANSFER, MID_RR_STILLS_USB_TO_RAM},
    {MID_RR_TRANSFER, MID_RR_STILLS_HDD_TO_RAM},
    {MID_RR_TRANSFER, MID_RR_STILLS_RAM_TO_USB},
    {MID_RR_TRANSFER, MID_RR_STILLS_RAM_TO_HDD},
};

const Entry* find(int id)
{
    const auto* const entry = std::ranges::find_if(s_pages, [=](const Entry& each) { return each.has(id & MID_PAGE); });
    return entry == std::end(s_pages) ? nullptr : entry;
}

}  // namespace

bool hasPage(int id)
{
    const Entry* const entry = find(id);
    return entry && entry->instead() == 0;
}

int shownFor(int id)
{
    const Entry* const entry = find(id);
    const int other = entry ? entry->instead() : 0;
    return other ? other : id;
}

std::vector<const Page*> allPages()
{
    std::vector<const Page*> pages;
    for (const Entry& entry : s_pages)
        for (const Page* page : {entry.rows, entry.live})
            if (page && std::ranges::count(pages, page) == 0)
                pages.push_back(page);
    return pages;
}

bool standsFor(int id, int page)
{
    const Entry* const entry = find(page);
    if (id == page || (entry && entry->rows && entry->rows->id == id))
        return true;
    return id & 0xFF ? std::ranges::count(s_parts, std::pair(id, page)) > 0 : (page & MID_FAMILY) == (id & MID_FAMILY);
}

int firstOf(int id)
{
    for (const auto& [part, page] : s_parts)
        if (part == id)
            return page;
    for (const Entry& entry : s_pages)
        if (standsFor(id, entry.id()))
            return entry.id();
    return id;
}

bool hasLivePage(int id)
{
    return std::ranges::any_of(s_pages, [id](const Entry& entry) { return entry.live && standsFor(id, entry.id()); });
}

Made makePage(int id, int group, bool isLive)
{
    const Entry* const entry = find(id);
    return entry ? entry->make(id & MID_PAGE, group, isLive) : nullptr;
}
