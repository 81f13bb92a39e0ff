// All pages of the menu. Each is declared here, and nothing else knows it.
#pragma once

#include "menu/controls/page.h"

#include <memory>

class CYMWindowBase;

extern const Page CYMenuWarning, CYMenuPersonal;
extern const Page CYMenuAux;
extern const Page CYMenuConfigAppCtrl, CYMenuConfigAux, CYMenuConfigAuxCouple, CYMenuConfigAuxCp,
    CYMenuConfigPanelAuxCp, CYMenuConfigCPAssign, CYMenuConfigDPM, CYMenuConfigEditor, CYMenuConfigGPI, CYMenuConfigGPO,
    CYMenuConfigHVBlanking, CYMenuConfigKeyCouple, CYMenuConfigME, CYMenuConfigMECouple, CYMenuConfigMisc,
    CYMenuConfigPanelMEDelMask, CYMenuConfigScalar, CYMenuConfigSubstab, CYMenuConfigTally;
extern const Page CYMenuInstallCalibrate, CYMenuInstallGenlock, CYMenuInstallEditor, CYMenuInstallGPI, CYMenuInstallGPO,
    CYMenuInstallMisc, CYMenuInstallMachine, CYMenuInstallVtrEmu, CYMenuInstallAux, CYMenuInstallAuxCp,
    CYMenuInstallUMD, CYMenuInstallRouter, CYMenuInstallTally, CYMenuInstallInput, CYMenuInstallKeyCouple,
    CYMenuInstallPBus, CYMenuInstallPanelUpk, CYMenuInstallPanelMisc, CYMenuInstallPanelMEDelAss, CYMenuInstallCPAuxCp,
    CYMenuInstallPanelUMD, CYMenuInstallDiagnosis;
extern const Page CYMenuEditKeyMode, CYMenuEditKeyPriority, CYMenuEditKeyMask, CYMenuEditKeyMatteBorder,
    CYMenuEditKeyFreeze, CYMenuKey;
extern const Page CYMenuMEMain, CYMenuMEWipeTrans, CYMenuMETransBorder;
extern const Page CYMenuEditWipe, CYMenuWipe;
extern const Page CYMenuExtAux;
extern const Page CYMenuEditEMemTimeline, CYMenuEditEMemShowTimeline, CYMenuEditEMemShowText, CYMenuEditEMemDefineMemo;
extern const Page CYMenuMPPlay, CYMenuMPClips;
extern const Page CYMenuPBusTrigger, CYMenuPBusRegister;
extern const Page CYMenuEditTETransform, CYMenuEditTEDropShadow, CYMenuEditTEFXDefocus, CYMenuEditTEFXGlow,
    CYMenuEditTEFXSplits, CYMenuEditTEFXYurl, CYMenuEditTEFXOutrec, CYMenuEditTEFXLighting, CYMenuEditTESetup,
    CYMenuEditTEReset, CYMenuEditTEPriority, CYMenuEditTEIntpol, CYMenuEditTERegisters, CYMenuDPM,
    CYMenuEditTETimelineDirect, CYMenuEditTETimelinePopup;
extern const Page CYMenuEditRamRecClipSelect, CYMenuEditRamRecPlay, CYMenuEditRamRecActiveArea;
extern const Page CYMenuEditRamRecRecord, CYMenuEditRamRecStills, CYMenuRamRecClips, CYMenuRamRecStills;
extern const Page CYMenuMatte, CYMenuScalar;
extern const Page CYMenuCorrBus, CYMenuCorrInput, CYMenuCorrAux, CYMenuRGBCorrBus, CYMenuRGBCorrInput;
extern const Page CYMenuTransferClipsUSBToRAM, CYMenuTransferClipsHDDToRAM, CYMenuTransferClipsRAMToUSB,
    CYMenuTransferClipsRAMToHDD, CYMenuTransferStillsUSBToRAM, CYMenuTransferStillsHDDToRAM,
    CYMenuTransferStillsRAMToUSB, CYMenuTransferStillsRAMToHDD;

// False also while another page is shown in its place.
bool hasPage(int id);
// The page itself, or what is shown in its place.
int shownFor(int id);
// An identifier can stand for several pages: for the one of them that was shown last.
bool standsFor(int id, int page);
// The first one of them; without any, the identifier itself.
int firstOf(int id);
// Something else is shown in live mode, for one of them at least.
bool hasLivePage(int id);
// Those of rows, and the live ones.
std::vector<const Page*> allPages();
// With that group open, if it has one of that number. Null: there is no page with this identifier. Live mode shows some
// pages with only what is needed during a programme.
std::unique_ptr<CYMWindowBase> makePage(int id, int group = -1, bool isLive = false);
