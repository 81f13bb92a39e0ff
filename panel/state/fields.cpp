#include "panel/state/fields.h"

#include "panel/areas/bus_rows/destinations.h"
#include "panel/state/records.h"

#include <algorithm>

// A member of a record, with the highest value of each element and a name for each byte.
struct Member {
    Field field;
    u32 most;
    std::string_view names;
};

// The bytes of a record in their order. Each has one name.
template <class Record, std::size_t count>
static constexpr auto bytesOf(const Member (&members)[count])
{
    std::array<PanelField, sizeof(Record)> all{};
    for (const auto& [field, most, names] : members) {
        auto left = names;
        for (int place = 0; place < field.count * field.size; ++place) {
            PanelField& byte = all[static_cast<std::size_t>(field.offset + place)];
            const auto end = std::min(left.find('|'), left.size());
            if (!byte.name.empty() || end == 0)
                throw "a byte has no name, or two";
            byte = {left.substr(0, end), static_cast<u8>(most >> 8 * (place % field.size))};
            left.remove_prefix(std::min(end + 1, left.size()));
        }
    }
    for (const PanelField& byte : all)
        if (byte.name.empty())
            throw "a byte has no name, or two";
    return all;
}

static constexpr u8 LAST_KEYER = 5 * 7 - 1;  // seven of each M/E
static constexpr u8 LAST_DESTINATION = Destination::COUNT - 1;

// clang-format off
std::span<const PanelField> panelFields()
{
    using T = TControlPanel;
    static constexpr Member members[] = {
        {AT(T, auxBusDelegation), 142, "AuxBusDelegation"}, {AT(T, auxDVEDelegation), 4, "AuxDVEDelegation"},
        {AT(T, auxInputLevel), 2, "AuxInputLevel"}, {AT(T, auxDisplayLevel), 2, "AuxDisplayLevel"},
        {AT(T, rows), 255, "reserved"}, {AT(T, plainWipes), 255, "reserved|reserved|reserved"}, {AT(T, wipeDelegation), 33, "WipeDelegation"},
        {AT(T, wipeTrickLevel), 3, "WipeTrickLevel"},
        {AT(T, xBarInputLevel), 2, "XBarInputLevelPP|XBarInputLevelME1|XBarInputLevelME2|XBarInputLevelME3"},
        {AT(T, xBarPgmLevel), 2, "XBarPgmLevelPP|XBarPgmLevelME1|XBarPgmLevelME2|XBarPgmLevelME3"},
        {AT(T, xBarPstLevel), 2, "XBarPstLevelPP|XBarPstLevelME1|XBarPstLevelME2|XBarPstLevelME3"},
        {AT(T, xBarKey1Level), 2, "XBarKeyInputLevelPP|XBarKey1LevelME1|XBarKey1LevelME2|XBarKey1LevelME3"},
        {AT(T, xBarKey2Level), 2, "XBarKeyDisplayLevelPP|XBarKey2LevelME1|XBarKey2LevelME2|XBarKey2LevelME3"},
        {AT(T, xBarExtra), 1, "XBarExtraPP|XBarExtraME1|XBarExtraME2|XBarExtraME3"},
        {AT(T, maKEPP.isOn), 1, "XBarPPMaKE"},
        {AT(T, maKEPP.auxDelegation), LAST_DESTINATION, "XBarPPMaKEAUXDelegation"},
        {AT(T, maKEPP.inputLevel), 2, "XBarPPMaKEInputLevel"},
        {AT(T, maKEPP.displayLevel), 2, "XBarPPMaKEDisplayLevel"},
        {AT(T, transDuration), 255, "TransDurPP|TransDurME1|TransDurME2|TransDurME3"},
        {AT(T, meDelegation), 255, "PPDelegation|ME1Delegation|ME2Delegation|ME3Delegation"},
        {AT(T, keyDelegation), LAST_KEYER, "KeyPPDelegationLvl1|KeyME1DelegationLvl1|KeyME2DelegationLvl1|"
                                           "KeyME3DelegationLvl1|KeyPPDelegationLvl2|KeyME1DelegationLvl2|"
                                           "KeyME2DelegationLvl2|KeyME3DelegationLvl2"},
        {AT(T, keyPPDSKLevel), 1, "KeyPPDSKLevel"}, {AT(T, keyPPCoupledDsks), 255, "KeyPPCoupled"},
        {AT(T, matteDelegation), 51, "MatteDelegation"}, {AT(T, matteDigipotDelegation), 2, "MatteDigipotDel"},
        {AT(T, matteDelegationLocked), 1, "MatteDelegationLocked"}, {AT(T, maskDelegation), 18, "MaskDelegation"},
        {AT(T, maskDigipotDelegation), 2, "MaskDigipotDel"}, {AT(T, positionerMenu), 1, "PositionerMenu"},
        {AT(T, unused), 0, "(unused)"}, {AT(T, positionerHLock), 1, "PositionerHLock"},
        {AT(T, positionerVLock), 1, "PositionerVLock"}, {AT(T, positionerCursorDelegation), 16, "PositionerCursorDel"},
        {AT(T, positionerDelegationLocked), 1, "PositionerDelegationLocked"},
        {AT(T, controlDelegation), 28, "ControlDelegation"},
        {AT(T, faderActive), 1, "faderActivePP|faderActiveME1|faderActiveME2|faderActiveME3|faderActiveMachCtrl"},
        {AT(T, timecodeDelegation), 255, "timecodeDel"}, {AT(T, timecodeCD), 255, "timecodeCD"},
        {AT(T, timecodeCO), 255, "timecodeCO"}, {AT(T, timecodeKeyword), 255, "timecodeKW"},
        {AT(T, timecodeCounter), 8, "timecodeCounter"}, {AT(T, timecode[0]), 63, "timecode[0] (hour)"},
        {AT(T, timecode[1]), 127, "timecode[1] (min)"}, {AT(T, timecode[2]), 127, "timecode[2] (sec)"},
        {AT(T, timecode[3]), 63, "timecode[3] (frames)"},
        {AT(T, memoDelegation), 1, "memoDelegationPP|memoDelegationME1|memoDelegationME2|memoDelegationME3"},
        {AT(T, numPad[0].selected), 8, "numPad[0].selected"}, {AT(T, numPad[0].cd), 255, "numPad[0].cd"},
        {AT(T, numPad[0].co), 255, "numPad[0].co"}, {AT(T, numPad[0].keyword), 255, "numPad[0].kw"},
        {AT(T, numPad[0].componentIndex), 255, "numPad[0].ci"}, {AT(T, numPad[0].counter), 255, "numPad[0].counter"},
        {AT(T, numPad[0].spare[0]), 255, "numPad[0].spare0"}, {AT(T, numPad[0].spare[1]), 255, "numPad[0].spare1"},
        {AT(T, numPad[1].selected), 8, "numPad[1].selected"}, {AT(T, numPad[1].cd), 255, "numPad[1].cd"},
        {AT(T, numPad[1].co), 255, "numPad[1].co"}, {AT(T, numPad[1].keyword), 255, "numPad[1].kw"},
        {AT(T, numPad[1].componentIndex), 255, "numPad[1].ci"}, {AT(T, numPad[1].counter), 255, "numPad[1].counter"},
        {AT(T, numPad[1].spare[0]), 255, "numPad[1].spare0"}, {AT(T, numPad[1].spare[1]), 255, "numPad[1].spare1"},
        {AT(T, numPad[2].selected), 8, "numPad[2].selected"}, {AT(T, numPad[2].cd), 255, "numPad[2].cd"},
        {AT(T, numPad[2].co), 255, "numPad[2].co"}, {AT(T, numPad[2].keyword), 255, "numPad[2].kw"},
        {AT(T, numPad[2].componentIndex), 255, "numPad[2].ci"}, {AT(T, numPad[2].counter), 255, "numPad[2].counter"},
        {AT(T, numPad[2].spare[0]), 255, "numPad[2].spare0"}, {AT(T, numPad[2].spare[1]), 255, "numPad[2].spare1"},
        {AT(T, numPad[3].selected), 8, "numPad[3].selected"}, {AT(T, numPad[3].cd), 255, "numPad[3].cd"},
        {AT(T, numPad[3].co), 255, "numPad[3].co"}, {AT(T, numPad[3].keyword), 255, "numPad[3].kw"},
        {AT(T, numPad[3].componentIndex), 255, "numPad[3].ci"}, {AT(T, numPad[3].counter), 255, "numPad[3].counter"},
        {AT(T, numPad[3].spare[0]), 255, "numPad[3].spare0"}, {AT(T, numPad[3].spare[1]), 255, "numPad[3].spare1"},
        {AT(T, tmemoKeypadActive), 1, "tmemoKeypadActive"},
        {AT(T, groupEnabled), 255, "GroupEnabled 00..07|GroupEnabled 08..0F|GroupEnabled 10..17|GroupEnabled 18..1F|"
                                   "GroupEnabled 20..27|GroupEnabled 28..2F|GroupEnabled 30..37|GroupEnabled 38..3F|"
                                   "GroupEnabled 40..47|GroupEnabled 48..4F|GroupEnabled 50..57|GroupEnabled 58..5F|"
                                   "GroupEnabled 60..67|GroupEnabled 68..6F|GroupEnabled 70..77|GroupEnabled 78..7F"},
        {AT(T, positionerDelegation), 0xFFFF, "PositionerDel lo|PositionerDel hi"},
        {AT(T, wipeDve), 255, "wipeDve1|wipeDve2"}, {AT(T, machineDve), 255, "machineDve1|machineDve2"},
        {AT(T, keyDelegationLevel), 255, "KeyDelegationLevelPP"},
        {AT(T, halfMEKeyDelegation), 255, "KeyDelegationLevelME1|KeyDelegationLevelME2"},
        {AT(T, reserved1), 255, "KeyDelegationLevelME3"},
        {AT(T, xBarKeyDelegation), 255, "XBarKeyBusDelME1|XBarKeyBusDelME2|XBarKeyBusDelME3"},
        {AT(T, auxMemoDelegation), 255, "AuxMemoDelegation"},
        {AT(T, lastAuxDelegation), 255, "LastAuxDelegation[0]|LastAuxDelegation[1]|LastAuxDelegation[2]|"
                                        "LastAuxDelegation[3]|LastAuxDelegation[4]|LastAuxDelegation[5]"},
        {AT(T, positionerZLock), 255, "PositionerZLock"},
        {AT(T, xBarKeybusPresetMode), 255, "xbarKeybusPresetModeEnabledPP|xbarKeybusPresetModeEnabledME1|"
                                           "xbarKeybusPresetModeEnabledME2|xbarKeybusPresetModeEnabledME3"},
        {AT(T, xBarKeybusPresetProgramMode), 255, "xbarKeybusPresetProgramModeEnabledPP|"
                                                  "xbarKeybusPresetProgramModeEnabledME1|"
                                                  "xbarKeybusPresetProgramModeEnabledME2|"
                                                  "xbarKeybusPresetProgramModeEnabledME3"},
        {AT(T, maKEME3.isOn), 1, "XBarME3MaKE"},
        {AT(T, maKEME3.auxDelegation), LAST_DESTINATION, "XBarME3MaKEAUXDelegation"},
        {AT(T, maKEME3.inputLevel), 2, "XBarME3MaKEInputLevel"},
        {AT(T, maKEME3.displayLevel), 2, "XBarME3MaKEDisplayLevel"},
        {AT(T, norvexYMPDelegation), 4, "norvexYMPDelegation"},
        {AT(T, xBarKeyMaKEDelegation), 255, "xbarKeyMaKEDelegationPP|xbarKeyMaKEDelegationME1|xbarKeyMaKEDelegationME2|"
                                            "xbarKeyMaKEDelegationME3"},
        {AT(T, maKEMemoPauseMode), 1, "maKEMemoPauseMode"},
        {AT(T, spare), 0, "(spare)|(spare)"},
        {AT(T, gangModeLow), 0xFFFFFFFF, "gangModeLo b1|gangModeLo b2|gangModeLo b3|gangModeLo b4"},
        {AT(T, reserved2), 255, "ymenuLastME"}, {AT(T, lastWipe), 255, "ymenuLastWipe"},
        {AT(T, lastKey), 255, "ymenuLastKey"}, {AT(T, lastColBGD), 255, "ymenuLastColBGD"},
        {AT(T, lastTEChannel), 255, "ymenuLastTEChannel"}, {AT(T, lastAux), 255, "ymenuLastAux"},
        {AT(T, lastInput), 255, "ymenuLastInput"}, {AT(T, lastRRChannel), 255, "ymenuLastRRChannel"},
        {AT(T, lastVTREmu), 255, "ymenuLastVTREmu"}, {AT(T, lastMachine), 255, "ymenuLastMachine"},
        {AT(T, lastEditor), 255, "ymenuLastEditor"}, {AT(T, lastSubstab), 255, "ymenuLastSubstab"},
        {AT(T, userMenu), 0xFFFFFFFF, "ymenuUserMenuID[0] b1|ymenuUserMenuID[0] b2|ymenuUserMenuID[0] b3|"
                                      "ymenuUserMenuID[0] b4|ymenuUserMenuID[1] b1|ymenuUserMenuID[1] b2|"
                                      "ymenuUserMenuID[1] b3|ymenuUserMenuID[1] b4|ymenuUserMenuID[2] b1|"
                                      "ymenuUserMenuID[2] b2|ymenuUserMenuID[2] b3|ymenuUserMenuID[2] b4|"
                                      "ymenuUserMenuID[3] b1|ymenuUserMenuID[3] b2|ymenuUserMenuID[3] b3|"
                                      "ymenuUserMenuID[3] b4"},
        {AT(T, maKEME1.isOn), 1, "XBarME1MaKE"},
        {AT(T, maKEME1.auxDelegation), LAST_DESTINATION, "XBarME1MaKEAUXDelegation"},
        {AT(T, maKEME1.inputLevel), 2, "XBarME1MaKEInputLevel"},
        {AT(T, maKEME1.displayLevel), 2, "XBarME1MaKEDisplayLevel"}, {AT(T, maKEME2.isOn), 1, "XBarME2MaKE"},
        {AT(T, maKEME2.auxDelegation), LAST_DESTINATION, "XBarME2MaKEAUXDelegation"},
        {AT(T, maKEME2.inputLevel), 2, "XBarME2MaKEInputLevel"},
        {AT(T, maKEME2.displayLevel), 2, "XBarME2MaKEDisplayLevel"}, {AT(T, lastAuxCp), 255, "ymenuLastAuxCp"},
        {AT(T, halfMEOriDelegME), 255, "halfMEOriDelegME[0]|halfMEOriDelegME[1]|halfMEOriDelegME[2]|"
                                       "halfMEOriDelegME[3]"},
        {AT(T, halfMEOriDelegMEYMP), 255, "halfMEOriDelegMEYMP"}, {AT(T, lastTally), 255, "ymenuLastTally"},
        {AT(T, lastScalar), 255, "ymenuLastScalar"}, {AT(T, lastCpAuxCp), 255, "ymenuLastCpAuxCp"},
        {AT(T, gangModeHigh), 0xFFFFFFFF, "gangModeHi b1|gangModeHi b2|gangModeHi b3|gangModeHi b4"},
    };
    static constexpr auto all = bytesOf<T>(members);
    return all;
}

std::span<const PanelField> personalFields()
{
    using T = TCpPersonalSettings;
    static constexpr Member members[] = {
        {AT(T, beeperEnabled), 1, "beeperEnabled"}, {AT(T, keyClickEnabled), 1, "keyClickEnabled"},
        {AT(T, lowLight), 0xFFF, "lowLight lo|lowLight hi"},
        {AT(T, trackballGain), 0xFFF, "trackballGain lo|trackballGain hi"},
        {AT(T, digipotGain), 0xFFF, "digipotGain lo|digipotGain hi"},
        {AT(T, xbarToSPDelegationEnabled), 1, "xbarToSPDelegationEnabled"},
        {AT(T, transiDVEToSPDelegationEnabled), 1, "transiDVEToSPDelegationEnabled"},
        {AT(T, transiKeyerToSPDelegationEnabled), 1, "transiKeyerToSPDelegationEnabled"},
        {AT(T, transiMEToSPDelegationEnabled), 1, "transiMEToSPDelegationEnabled"},
        {AT(T, transiWipeToSPDelegationEnabled), 1, "transiWipeToSPDelegationEnabled"},
        {AT(T, xbarToAUXDelegationEnabled), 1, "xbarToAUXDelegationEnabled"},
        {AT(T, auxDoubleClickMenuEnabled), 1, "auxDoubleClickMenuEnabled"},
        {AT(T, satPanelToCPDelegationEnabled), 1, "satPanelToCPDelegationEnabled"},
        {AT(T, pgmPstLevelSwitchEnabled), 1, "pgmPstLevelSwitchEnabled"},
        {AT(T, cpanelToSPMasterDelegationEnabled), 1, "cpanelToSPMasterDelegationEnabled"},
        {AT(T, spToCPanelMasterDelegationEnabled), 1, "spToCPanelMasterDelegationEnabled"},
        {AT(T, sourceHuntingEnabled), 1, "sourceHuntingEnabled"}, {AT(T, fastCopyEnabled), 255, "fastCopyEnabled"},
        {AT(T, maKEMemoAttachmentPlayMode), 255, "maKEMemoAttachmentPlayMode"},
        {AT(T, ppKeyLevelFollowBgdLevelEnabled), 1, "ppKeyLevelFollowBgdLevelEnabled"},
        {AT(T, asyncEnabled), 1, "asyncEnabled"}, {AT(T, momentaryMode), 255, "momentaryMode"},
        {AT(T, shiftButtonsPerBusRow), 1, "shiftButtonsPerBusRow"},
        {AT(T, busLevelDelAssignment), 255, "busLevelDelAssignment  0|busLevelDelAssignment  1|"
                                            "busLevelDelAssignment  2|busLevelDelAssignment  3|"
                                            "busLevelDelAssignment  4|busLevelDelAssignment  5|"
                                            "busLevelDelAssignment  6|busLevelDelAssignment  7|"
                                            "busLevelDelAssignment  8|busLevelDelAssignment  9|"
                                            "busLevelDelAssignment 10|busLevelDelAssignment 11|"
                                            "busLevelDelAssignment 12|busLevelDelAssignment 13|"
                                            "busLevelDelAssignment 14|busLevelDelAssignment 15|"
                                            "busLevelDelAssignment 16|busLevelDelAssignment 17|"
                                            "busLevelDelAssignment 18|busLevelDelAssignment 19|"
                                            "busLevelDelAssignment 20|busLevelDelAssignment 21|"
                                            "busLevelDelAssignment 22|busLevelDelAssignment 23|"
                                            "busLevelDelAssignment 24|busLevelDelAssignment 25|"
                                            "busLevelDelAssignment 26|busLevelDelAssignment 27|"
                                            "busLevelDelAssignment 28|busLevelDelAssignment 29|"
                                            "busLevelDelAssignment 30|busLevelDelAssignment 31"},
        {AT(T, macroEditButtons), 1, "macroEditButtons"},
        {AT(T, maKEMemoAttachmentBlinking), 1, "maKEMemoAttachmentBlinking"},
        {AT(T, simulcastUPKMode), 1, "simulcastUPKMode"}, {AT(T, hiddenSourceBlinking), 1, "hiddenSourceBlinking"},
        {AT(T, onAirHighlightMode), 1, "onAirHighlightMode"}, {AT(T, askEditModeLeaveAMM), 255, "askEditModeLeaveAMM"},
        {AT(T, lcdContrast), 0xFFF, "lcdContrast lo|lcdContrast hi"},
        {AT(T, mLcdContrast), 0xFFF, "mlcdContrast lo|mlcdContrast hi"},
        {AT(T, tftBacklightIntensity), 0xFFF, "tftBacklightIntensity lo|tftBacklightIntensity hi"},
        {AT(T, lcdBacklightIntensity), 0xFFF, "lcdBacklightIntensity lo|lcdBacklightIntensity hi"},
    };
    static constexpr auto all = bytesOf<T>(members);
    return all;
}
// clang-format on
