// Numbers that the panel, its touch screen, the side panel and the mainframe send each other or keep in their memories.
// Each is written out with its value: a new name takes a free number and moves no other.

#pragma once

#include "com/core/types.h"

// The object "CONTROLPANEL": the panel as a whole.
struct PanelObject {
    static constexpr TCmdDestObj ADDRESS{CD_PANEL, 1};

    // clang-format off
    enum Kw : u8 {
        Beep = 2, FaderActive = 6, PanelLock = 31, TMemoKeypadActivate = 32, AutoDelegation = 33, MEDelegation = 34,
        MemoDelegation = 35, MappingDve = 36, YMenuButton = 48, YMenuSetLamp = 49, OperationPhase = 50,
        MenuDelegation = 51, YMenuTableIncr = 52, YMenuDPMZoom = 53, YMenuDPMOffset = 54, YMenuLongButton = 55,
        RightClick = 56, DevicesChanged = 57, FileTransfer = 58, FileTransferProgress = 59, FileTransferError = 60,
    };
    // clang-format on
};

// The object "CPENVIR" calibrates levers and joystick, step by step.
struct PanelCalibration {
    static constexpr TCmdDestObj ADDRESS{CD_PANEL, 3};
    enum Kw : u8 { FaderAdjust = 26, JoystickAdjust = 37 };
};

// Whom `PanelObject::AutoDelegation` means: a section of the panel, or all that can work on the object.
enum class DelegatedSection : u8 {
    BY_OBJECT = 0,
    KEYER = 1,
    MASK = 2,
    MATTE = 3,
    POSITIONER = 4,
    TRANSITION = 5,
    WIPE = 6,
    AUX = 7,
    BUS_ROW = 8,
    KEYPAD = 9,
};

// The menus of the side panel, as `CMpSidePanel::OpenMenu` names them.
enum class SidePanelMenu : u8 {
    ME = 0x01,
    KEYER = 0x03,
    KEY_MATTE = 0x04,
    MASK_STORE = 0x05,
    MASK = 0x06,
    CHROMA_KEY = 0x07,
    WIPE = 0x08,
    WIPE_MATTE = 0x09,
    DVE = 0x0E,
    MONTAGE = 0x12,
    MONTAGE_MATTE = 0x14,
    BACKGROUND = 0x15,
    VIDEO_STORE = 0x16,
    MEMORY = 0x31,
    MEMORY_EDIT = 0x33,
    TAPE = 0x38,
    ME_BACKGROUND = 0x39,
    DVE_CHANNEL = 0x3A,
    RAM_RECORDER = 0x3E,
    EFFECT = 0x4D,  // of a keyer
    EFFECT_CHANNEL = 0x4E,
    NORVEX_KEY_MATTE = 0x51,
    NORVEX_MASK = 0x52,
    NORVEX_ME = 0x57,
};

// The pages of the touch screen. The first of a family stands for the one of its pages that was shown last.
// clang-format off
enum EYMenuID : int {
    MID_HOME = 0x000, MID_TS_CALIBRATE = 0x001, MID_PANEL_LOCK = 0x002, MID_WARNING = 0x003, MID_STARTUP_INFO = 0x004,
    MID_AUX = 0x100,
    MID_CONFIG = 0x200, MID_CONFIG_APPLI_CONTROL = 0x201, MID_CONFIG_AUX_BUS = 0x202, MID_CONFIG_AUX_COUPLE = 0x203,
    MID_CONFIG_AUX_CP = 0x204, MID_CONFIG_CP_ASSIGN = 0x205, MID_CONFIG_PANEL_AUX_CP = 0x206,
    MID_CONFIG_ME_DEL_MASK = 0x207, MID_CONFIG_DPM = 0x208, MID_CONFIG_EDITOR = 0x209, MID_CONFIG_GPI = 0x20B,
    MID_CONFIG_GPO = 0x20C, MID_CONFIG_HV_BLANKING = 0x20D, MID_CONFIG_INPUT = 0x20E, MID_CONFIG_ME = 0x20F,
    MID_CONFIG_ME_COUPLE = 0x210, MID_CONFIG_MISC = 0x211, MID_CONFIG_SCALAR = 0x212, MID_CONFIG_SUBSTAB = 0x213,
    MID_CONFIG_TALLY_IN = 0x214,
    MID_YUV_CORR = 0x300, MID_YUV_CORR_AUX = 0x301, MID_YUV_CORR_BUS = 0x302, MID_YUV_CORR_INPUT = 0x303,
    MID_EMEM = 0x400, MID_EMEM_MASTER = 0x401, MID_EMEM_ME = 0x402, MID_EMEM_DEFINE_MEMO = 0x403,
    MID_EMEM_TIMELINE = 0x404, MID_EMEM_SAVE_RECALL = 0x405, MID_EMEM_SHOW = 0x406, MID_EMEM_SHOW_TIMELINE = 0x407,
    MID_EMEM_SHOW_TIMELINE_DIRECT = 0x408, MID_EMEM_SHOW_TIMELINE_NORMAL = 0x409, MID_EMEM_SHOW_TEXT = 0x40A,
    MID_EMEM_SHOW_TEXT_DIRECT = 0x40B, MID_EMEM_SHOW_TEXT_NORMAL = 0x40C,
    MID_ROUTER = 0x500,
    MID_INSTALL = 0x600, MID_INSTALL_AUX_BUS = 0x601, MID_INSTALL_AUX_CP = 0x602, MID_INSTALL_CALIBRATION = 0x603,
    MID_INSTALL_PANEL_AUX_CP = 0x604, MID_INSTALL_PANEL_UMD = 0x605, MID_INSTALL_EDITOR = 0x606,
    MID_INSTALL_TIMING = 0x607, MID_INSTALL_GPI = 0x608, MID_INSTALL_GPO = 0x609, MID_INSTALL_INPUT = 0x60A,
    MID_INSTALL_KEYER = 0x60B, MID_INSTALL_MACHINE_CONTROL = 0x60D, MID_INSTALL_MISC = 0x60E,
    MID_INSTALL_ME_DEL_ASSIGN = 0x60F, MID_INSTALL_PANEL_MISC = 0x610, MID_INSTALL_PANEL_UPK = 0x611,
    MID_INSTALL_PBUS = 0x612, MID_INSTALL_ROUTER = 0x613, MID_INSTALL_TALLY = 0x614, MID_INSTALL_UMD = 0x615,
    MID_INSTALL_VTR_EMULATION = 0x616, MID_INSTALL_DIAGNOSIS = 0x617, MID_DEVICE_CONTROL = 0x618,
    MID_KEYERS = 0x700, MID_KEY_FREEZE = 0x701, MID_KEY_MASK = 0x702, MID_KEY_MATTES = 0x703, MID_KEY_MODE = 0x704,
    MID_KEY_PRIORITY_MISC = 0x705,
    MID_BGND_MATTES = 0x800,
    MID_ME = 0x900, MID_ME_BORDER_MATTE = 0x901, MID_ME_MAIN = 0x902, MID_ME_WIPE_TRANS = 0x903,
    MID_MEDIA_PLAYER = 0xA00, MID_MP_CLIP_SELECT = 0xA01, MID_MP_CLIPS_PLAY = 0xA02,
    MID_PBUS = 0xB00, MID_PBUS_TRIGGER = 0xB01, MID_PBUS_REGISTER = 0xB02,
    MID_PERSONAL = 0xC00,
    MID_RAM_RECORDER = 0xD00, MID_RR_ACTIVE_AREA = 0xD01, MID_RR_CLIP_SELECT = 0xD02, MID_RR_CLIPS_PLAY = 0xD03,
    MID_RR_CLIPS_RECORD = 0xD04, MID_RR_STILLS = 0xD05, MID_RR_CLIPS_USB_TO_RAM = 0xD06,
    MID_RR_CLIPS_HDD_TO_RAM = 0xD07, MID_RR_CLIPS_RAM_TO_USB = 0xD08, MID_RR_CLIPS_RAM_TO_HDD = 0xD09,
    MID_RR_STILLS_USB_TO_RAM = 0xD0A, MID_RR_STILLS_HDD_TO_RAM = 0xD0B, MID_RR_STILLS_RAM_TO_USB = 0xD0C,
    MID_RR_STILLS_RAM_TO_HDD = 0xD0D, MID_RR_TRANSFER = 0xD0E,
    MID_RGB_CORR = 0xE00, MID_RGB_CORR_BUS = 0xE01, MID_RGB_CORR_INPUT = 0xE02,
    MID_SCALARS = 0xF00,
    MID_DPM = 0x1000, MID_DPM_DROP_SHADOW = 0x1001, MID_DPM_DROP_SHADOW_PAGE = 0x1002, MID_DPM_SHADOW_CROP = 0x1003,
    MID_DPM_DEFOCUS = 0x1004, MID_DPM_GLOW = 0x1005, MID_DPM_YURL = 0x1006, MID_DPM_LIGHTING = 0x1010,
    MID_DPM_OUTPUT_RECURSIVE = 0x1011, MID_DPM_SPLITS_MIRRORS = 0x101C, MID_DPM_PRIORITY = 0x101D,
    MID_DPM_SET_TO_DEFAULTS = 0x101E, MID_DPM_SETUP = 0x101F, MID_DPM_TIMELINE = 0x1020, MID_DPM_SHOW_TIMELINE = 0x1021,
    MID_DPM_SHOW_TIMELINE_DIRECT = 0x1022, MID_DPM_SHOW_TIMELINE_NORMAL = 0x1023, MID_DPM_SAVE_RECALL = 0x1024,
    MID_DPM_TRANSFORM = 0x1025, MID_DPM_CROP = 0x1026, MID_DPM_LOCATE = 0x1027, MID_DPM_LOCATE_SOURCE = 0x1028,
    MID_DPM_LOCATE_TARGET = 0x1029, MID_DPM_SKEW = 0x102A, MID_DPM_INTERPOLATION = 0x102B,
    MID_WIPES = 0x1100,

    MID_PAGE = 0x1FFF,    // family and page
    MID_FAMILY = 0x1F00,
    MID_FLAG_SUBPAGE = 0x2000,  // opened by another page
};
// clang-format on
inline constexpr int WIPE_PAGE = MID_WIPES | MID_FLAG_SUBPAGE;
