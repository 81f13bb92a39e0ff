// What the programmable keys of the transitions can be set to: the numbers that the installation keeps, with the names
// on the keys and those on the Install pages.

#pragma once

namespace key_functions {

// clang-format off
enum Number : int {
    DEF = 0, NONE = 1, LST = 2, LON = 3, WP1 = 4, WP2 = 5, ADD = 6, DVE = 7, GP1 = 8, GP8 = 15, R99 = 16, UPS = 17,
    RLC = 18, TM1 = 19, TM2 = 20, TK3 = 21, MIX = 22, AK1 = 23, AK2 = 24, AK3 = 25, VF1 = 26, VF2 = 27, VF3 = 28,
    VF4 = 29, S_M = 30, S_S = 31, SBA = 32, LOP = 33, TPV = 34, CK1 = 35, CK2 = 36, CK3 = 37, TBB = 38, TBA = 39,
    TK1 = 40, TK2 = 41, TAB = 42, TK4 = 43, AK4 = 44, CK4 = 45, MEM = 46, K34 = 47, TE1 = 48, TE2 = 49, TE3 = 50,
    KPR = 51, KPP = 52, FBE = 53, PRT = 54, FBA = 55, FBC = 56, HME = 57, FAP = 58, FAH = 62, FCP = 63, FCH = 67,
    LAST = FCH,
};

struct Function {
    int number;
    const char* name;
    const char* text = nullptr;  // null: the pages don't offer it, or call it otherwise on each mainframe
};
inline constexpr Function ALL[] = {
    {DEF, "", "Default"}, {NONE, "", "None"},
    {TBB, "BGD B", "Next transition BGD"}, {TBA, "BGD A"}, {TAB, "BGD"},
    {TK1, "KEY 1", "Next transition Key 1"}, {TK2, "KEY 2", "Next transition Key 2"},
    {TK3, "KEY 3", "Next transition Key 3"}, {TK4, "KEY 4", "Next transition Key 4"},
    {TE1, "EXT DSK 1", "Next transition Ext DSK 1"}, {TE2, "EXT DSK 2", "Next transition Ext DSK 2"},
    {TE3, "EXT DSK 3", "Next transition Ext DSK 3"},
    {TM1, "MISC 1", "Next transition Misc 1"}, {TM2, "MISC 2", "Next transition Misc 2"},
    {HME, "HALF M/E", "Half ME"}, {PRT, "PRIO", "Priority Trans"},
    {DVE, "DVE", "DPM"}, {ADD, "ADD", "Add"}, {MIX, "MIX", "Mix"}, {WP1, "WIPE 1", "Wipe"}, {WP2, "WIPE 2", "Key Wipe"},
    {LST, "LIMIT SET", "Limit Set"}, {LON, "LIMIT ON", "Limit On"},
    {VF1, "V-FADE 1"}, {VF2, "V-FADE 2"}, {VF3, "V-FADE 3"}, {VF4, "V-FADE 4"},
    {RLC, "RELOC"}, {R99, "REG 99"}, {UPS, "USER PRESET"},  // on the keypad
    {LOP, "LOOP"}, {TPV, "TRANS PVW", "Transition Preview"},
    {CK1, "CUT KEY 1", "Cut Key 1"}, {CK2, "CUT KEY 2", "Cut Key 2"}, {CK3, "CUT KEY 3", "Cut Key 3"},
    {CK4, "CUT KEY 4", "Cut Key 4"},
    {AK1, "AUTO KEY 1", "Auto transition Key 1"}, {AK2, "AUTO KEY 2", "Auto transition Key 2"},
    {AK3, "AUTO KEY 3", "Auto transition Key 3"}, {AK4, "AUTO KEY 4", "Auto transition Key 4"},
    {FBC, "CUT FTB", "Cut FTB (current ME)"}, {FCP, "CUT FTB PP", "Cut FTB PP"}, {FCP + 1, "CUT FTB ME1", "Cut FTB ME1"},
    {FCP + 2, "CUT FTB ME2", "Cut FTB ME2"}, {FCP + 3, "CUT FTB ME3", "Cut FTB ME3"}, {FCH, "CUT FTB MEH", "Cut FTB MEh"},
    {FBA, "AUTO FTB", "Auto Trans FTB (current ME)"}, {FAP, "AUTO FTB PP", "Auto Trans FTB PP"},
    {FAP + 1, "AUTO FTB ME1", "Auto Trans FTB ME1"}, {FAP + 2, "AUTO FTB ME2", "Auto Trans FTB ME2"},
    {FAP + 3, "AUTO FTB ME3", "Auto Trans FTB ME3"}, {FAH, "AUTO FTB MEH", "Auto Trans FTB MEh"},
    {S_M, "SIMUL MASTER", "Simulcast Master"}, {S_S, "SIMUL SLAVE", "Simulcast Slave"},
    {SBA, "SHOW MACROS", "Show button macro attachments"},
    {GP1, "GPO 1", "GPO 1"}, {GP1 + 1, "GPO 2", "GPO 2"}, {GP1 + 2, "GPO 3", "GPO 3"}, {GP1 + 3, "GPO 4", "GPO 4"},
    {GP1 + 4, "GPO 5", "GPO 5"}, {GP1 + 5, "GPO 6", "GPO 6"}, {GP1 + 6, "GPO 7", "GPO 7"}, {GP8, "GPO 8", "GPO 8"},
};
// clang-format on

constexpr const Function& at(int number)
{
    for (const Function& function : ALL)
        if (function.number == number)
            return function;
    return ALL[NONE];
}

}  // namespace key_functions
