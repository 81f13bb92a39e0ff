// The tables of all families.
#pragma once

#include "menu/params/definitions.h"

// A const object at namespace scope is local to its file unless it was declared extern before, so
// a file that defines tables has to include this header.
extern const Definitions s_transiParms, s_keyParms, s_wipeParms, s_meMiscParms, s_xbarParms;         // mixing
// Their definitions are constinit: they are ready before any dynamic initialisation runs, in
// whatever order the files are initialised.
extern const Definitions s_colBgdParms, s_busCorrParms, s_auxCorrParms, s_rgbCorrParms, s_AuxParms,  // sources
    s_InputParms, s_substabParms, s_scalarParms, s_mfAsyncParms;
extern const Definitions s_teChanParms, s_teMasterParms;                                               // effects
extern const Definitions s_ememParms, s_ramrecParms, s_ramrecComParms, s_machineParms, s_vtrEmuParms;  // recordings
extern const Definitions s_cpEnvParms, s_cpPersParms, s_cpOperatParms, s_cpAppliParms;                 // panel
extern const Definitions s_mfEnvParms, s_mfMiscParms, s_systemParms, s_appSetParms, s_diagnoseParms;   // installation
extern const Definitions s_GPIParms, s_GPOParms, s_EditorParms, s_AuxCPParms, s_UMDParms, s_ExtAuxParms,  // devices
    s_ExtAuxBusParms, s_xbarIdentParms, s_tallyParms, s_pbusParms;
