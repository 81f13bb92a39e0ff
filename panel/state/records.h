// What the panel remembers, byte for byte: it lies in kept memory, effects memories carry it, and the menu reads it in
// place. Of four values in a row the first belongs to the program/preset row, the others to M/E 1 to 3.

#pragma once

#include "com/messages/keywords.h"

// What the operator has chosen: delegations, levels, modes.
struct TControlPanel {
    static constexpr State state = State::operational;

    struct MaKE {  // of a row that plays macros with its source keys
        u8 isOn, auxDelegation, inputLevel, displayLevel;
    };
    struct NumPad {
        u8 selected;  // the mode
        u8 cd, co, keyword, componentIndex;
        u8 counter;  // digits entered
        u8 spare[2];
    };

    u8 auxBusDelegation, auxDVEDelegation, auxInputLevel, auxDisplayLevel;
    u8 rows;           // of the panel that has stored this; 0: an older one, which doesn't tell
    u8 plainWipes[3];  // a bit for each of an M/E's six wipe generators whose last pattern was none of the user's
    u8 wipeDelegation, wipeTrickLevel;
    u8 xBarInputLevel[4], xBarPgmLevel[4], xBarPstLevel[4];
    u8 xBarKey1Level[4], xBarKey2Level[4];  // of the program/preset row: key input and key display
    u8 xBarExtra[4];
    MaKE maKEPP;
    u8 transDuration[4];                 // that the keypad of the row shows; 255: none
    u8 meDelegation[4];                  // the M/E that each row works on
    u8 keyDelegation[4][2];              // see CControlpanelState::lastKeyer
    u8 keyPPDSKLevel, keyPPCoupledDsks;  // a bit for each DSK
    u8 matteDelegation, matteDigipotDelegation, matteDelegationLocked;
    u8 maskDelegation, maskDigipotDelegation;
    u8 positionerMenu, unused, positionerHLock, positionerVLock, positionerCursorDelegation;
    u8 positionerDelegationLocked;
    u8 controlDelegation;
    u8 faderActive[5];                                 // the last one is that of the machine control
    u8 timecodeDelegation, timecodeCD, timecodeCO;     // 255: none
    u8 timecodeKeyword, timecodeCounter, timecode[4];  // as it is entered
    u8 memoDelegation[4];
    NumPad numPad[4];
    u8 tmemoKeypadActive;
    u8 groupEnabled[16];  // all ones, for older panels
    Stored<u16> positionerDelegation;
    u8 wipeDve[2], machineDve[2];
    u8 keyDelegationLevel;  // of the first row: the others have one level
    u8 halfMEKeyDelegation[2], reserved1;
    u8 xBarKeyDelegation[3];  // of M/E 1 to 3
    u8 auxMemoDelegation, lastAuxDelegation[6];
    u8 positionerZLock;
    u8 xBarKeybusPresetMode[4], xBarKeybusPresetProgramMode[4];
    MaKE maKEME3;
    u8 norvexYMPDelegation;       // the M/E that the menu panel works on
    u8 xBarKeyMaKEDelegation[4];  // what the key row was asked for: a keyer's fill or key signal
    u8 maKEMemoPauseMode, spare[2];
    Stored<u32> gangModeLow;
    u8 reserved2, lastWipe, lastKey, lastColBGD, lastTEChannel, lastAux, lastInput, lastRRChannel;  // in the menus
    u8 lastVTREmu, lastMachine, lastEditor, lastSubstab;
    Stored<u32> userMenu[4];
    MaKE maKEME1, maKEME2;
    u8 lastAuxCp;
    u8 halfMEOriDelegME[4], halfMEOriDelegMEYMP;  // the M/Es before the half M/E
    u8 lastTally, lastScalar, lastCpAuxCp;
    Stored<u32> gangModeHigh;
};
static_assert(sizeof(TControlPanel) == 229 && offsetof(TControlPanel, meDelegation) == 0x2A &&
              offsetof(TControlPanel, controlDelegation) == 0x43 && offsetof(TControlPanel, numPad) == 0x56 &&
              offsetof(TControlPanel, groupEnabled) == 0x77 && offsetof(TControlPanel, positionerZLock) == 0x9B &&
              offsetof(TControlPanel, gangModeLow) == 0xB0 && offsetof(TControlPanel, userMenu) == 0xC0 &&
              offsetof(TControlPanel, lastAuxCp) == 0xD8 && offsetof(TControlPanel, gangModeHigh) == 0xE1);

// How this operator likes it.
struct TCpPersonalSettings {
    static constexpr State state = State::operational;

    u8 beeperEnabled, keyClickEnabled;
    Stored<s16> lowLight, trackballGain, digipotGain;
    u8 xbarToSPDelegationEnabled, transiDVEToSPDelegationEnabled, transiKeyerToSPDelegationEnabled;
    u8 transiMEToSPDelegationEnabled, transiWipeToSPDelegationEnabled, xbarToAUXDelegationEnabled;
    u8 auxDoubleClickMenuEnabled, satPanelToCPDelegationEnabled, pgmPstLevelSwitchEnabled;
    u8 cpanelToSPMasterDelegationEnabled, spToCPanelMasterDelegationEnabled;
    u8 sourceHuntingEnabled, fastCopyEnabled, maKEMemoAttachmentPlayMode, ppKeyLevelFollowBgdLevelEnabled;
    u8 asyncEnabled, momentaryMode, shiftButtonsPerBusRow;
    u8 busLevelDelAssignment[32];  // of each source key: TO_SECOND_LEVEL, TO_THIRD_LEVEL, or 0xFF for a source
    u8 macroEditButtons, maKEMemoAttachmentBlinking, simulcastUPKMode, hiddenSourceBlinking, onAirHighlightMode;
    u8 askEditModeLeaveAMM;
    Stored<s16> lcdContrast, mLcdContrast, tftBacklightIntensity, lcdBacklightIntensity;
};
static_assert(sizeof(TCpPersonalSettings) == 72 && offsetof(TCpPersonalSettings, asyncEnabled) == 23 &&
              offsetof(TCpPersonalSettings, lcdContrast) == 64);

// How the panel is built in here.
struct TCpEnvironment {
    static constexpr State state = State::environment;

    struct Fader {
        Stored<s16> lower, upper, checksum;
        u8 adjusted, reserved;
    };
    u8 pgmPstMode, cutRight;
    Fader faderAdjust[5];
    u8 ppDskTransDelMode;
    u8 upkFunctions[4][35];  // of the user-programmable keys
    u8 reserved1[25];
    u8 gangModeSelectionMode;
    u8 xbarMemoEnabled[4];
    u8 simulcastAddr;
    u8 dskDelegation[8], enableDskDelegation;
    u8 nonMEUpkFunctions[9];
    u8 keyDel1234;
    Stored<s16> joystickMin[3], joystickMid[3], joystickMax[3], joystickChecksum[3];
    u8 joystickAdjusted, reserved2[3];
    u8 keyDelPPShiftable, numShiftButtons, reserved3;
    u8 meDelAssignment[5][4];  // the M/E of each button; the last row is that of the menu panel
};
static_assert(sizeof(TCpEnvironment) == 284 && offsetof(TCpEnvironment, upkFunctions) == 43 &&
              offsetof(TCpEnvironment, gangModeSelectionMode) == 208 && offsetof(TCpEnvironment, joystickMin) == 233 &&
              offsetof(TCpEnvironment, keyDelPPShiftable) == 261);

// What belongs to the panel and goes with an application.
struct TCpApplication {
    static constexpr State state = State::application;

    u8 ordAux, logoOnAir, reserved[2];
    Stored<u32> meDelEnableMask;     // bit 5 * row + button
    Stored<u16> machCtrlAssign[16];  // the device of each button: class code high, instance code low; 0xFFFF: none
};
static_assert(sizeof(TCpApplication) == 40);

// What is true at this moment and begins anew with each start.
struct TPanelStatic {
    static constexpr State state = State::own;

    struct Digipots {  // of the menu
        u8 cd[4] = {}, co[4] = {}, kw[4] = {}, ci[4] = {}, fifth[4] = {};
        Stored<float> factor[4] = {1, 1, 1, 1};
    };
    u8 spKeyboardInMachCtrlGroup = 0;
    u8 digipotGroupEnabled[6] = {1, 1, 1, 1, 1, 1};
    u8 isLocked = 0;
    u8 inputAssignmentActive = 0, inputAssignmentCurrentInput = 0;
    u8 lastChangedButton = 0, reserved1 = 0;       // of the menu panel, as the next four
    Stored<u16> buttonState = 0, buttonLamps = 0;  // a bit for each button
    u8 buttonCount[12] = {};
    Digipots digipots;
    u8 faderAdjustState = 1, joystickAdjustState = 5;
    u8 digipotGang[4][6] = {};
    Stored<u16> longButtonState = 0;
    u8 reserved2 = 0;
    u8 tableIncrStep = 0;
    Stored<s16> tableIncrValue = 0;
    Stored<float> dpmZoom = 1, dpmOffset = 0;
    u8 fileXferMode = 0, fileXferError = 0;
    Stored<u16> keyMemSaveButton = 0xFFFF;  // that started to save a key memory; 0xFFFF: none
    Stored<u32> fileXferBytesTransferred = 0;
};
static_assert(sizeof(TPanelStatic) == 112 && offsetof(TPanelStatic, digipots) == 0x1C &&
              offsetof(TPanelStatic, faderAdjustState) == 0x40 && offsetof(TPanelStatic, dpmZoom) == 0x60 &&
              offsetof(TPanelStatic, keyMemSaveButton) == 0x6A);
