#include "menu/params/definitions.h"

#include "com/memory/memory.h"
#include "menu/params/tables/tables.h"
#include "menu/params/worked_on.h"

namespace {

template <Last kind>
TCmdDestObj inME()
{
    return {workedOn(Last::ME), workedOn(kind)};
}
template <u8 co>
TCmdDestObj ofME()
{
    return {workedOn(Last::ME), co};
}
template <ClassCode cd, Last kind>
TCmdDestObj last()
{
    return {cd, workedOn(kind)};
}
template <ClassCode cd, u8 co>
TCmdDestObj only()
{
    return {cd, co};
}

TCmdDestObj lastMemory()  // the master memory, or that of the M/E
{
    const u8 memory = workedOn(Last::MEMORY);
    return memory == MASTER_MEMORY ? CMemo::MASTER : TCmdDestObj{workedOn(Last::ME), memory};
}

enum Where : bool { IN_MAINFRAME, IN_PANEL };

}  // namespace

// clang-format off
const std::array<CYMMOTypeEntry, MOT_NONE> s_moParameterList{{
    {s_transiParms,    ofME<8>},
    {s_keyParms,       inME<Last::KEY>},
    {s_wipeParms,      inME<Last::WIPE>},
    {s_colBgdParms,    last<CD_COLOR_BACKGROUND, Last::COLOR_BACKGROUND>},
    {s_teChanParms,    inME<Last::TRANSFORM_CHANNEL>},
    {s_teMasterParms,  ofME<0xA0>},
    {s_cpEnvParms,     only<CD_PANEL, 3>, IN_PANEL},
    {s_mfEnvParms,     only<CD_MAINFRAME, 1>},
    {s_mfAsyncParms,   only<CD_MAINFRAME, 0x11>},
    {s_GPIParms,       only<CD_GPI, 1>},
    {s_GPOParms,       only<CD_GPO, 1>},
    {s_InputParms,     last<CD_INPUT, Last::INPUT>},
    {s_EditorParms,    last<CD_DISK_RECORDER, Last::EDITOR>},
    {s_AuxParms,       last<CD_AUX_BUS, Last::AUX>},
    {s_meMiscParms,    ofME<0x40>},
    {s_busCorrParms,   ofME<2>},
    {s_auxCorrParms,   last<CD_AUX_CORRECTION, Last::AUX>},
    {s_mfMiscParms,    only<CD_MAINFRAME, 0x10>},
    {s_cpPersParms,    only<CD_PANEL, 5>, IN_PANEL},
    {s_systemParms,    only<CD_SYSTEM, 1>},
    {s_ramrecParms,    last<CD_RECORDER, Last::RECORDER_CHANNEL>},
    {s_ramrecComParms, only<CD_RECORDER, 0x20>},
    {s_rgbCorrParms,   ofME<4>},
    {s_cpOperatParms,  only<CD_PANEL, 1>, IN_PANEL},
    {s_appSetParms,    only<CD_APPLICATION, 0>},
    {s_machineParms,   last<CD_RECORDER, Last::MACHINE>},
    {s_vtrEmuParms,    last<CD_VTR_EMULATION, Last::VTR_EMULATION>},
    {s_ememParms,      lastMemory},
    {s_xbarParms,      ofME<1>},
    {s_diagnoseParms,  only<CD_SYSTEM, 4>},
    {s_substabParms,   last<CD_SUBSTITUTION, Last::SUBSTITUTION_TABLE>},
    {s_AuxCPParms,     last<CD_AUX_PANEL, Last::AUX_PANEL>},
    {s_UMDParms,       only<CD_UMD, 1>},
    {s_ExtAuxParms,    only<CD_AUX_BUS, 0x91>},
    {s_ExtAuxBusParms, only<CD_ROUTER, 1>},
    {s_xbarIdentParms, only<CD_XBAR, 1>},
    {s_tallyParms,     last<CD_TALLY, Last::TALLY>},
    {s_scalarParms,    last<CD_INPUT_SCALER, Last::SCALER>},
    {s_pbusParms,      only<CD_PBUS, 1>},
    {s_cpAppliParms,   only<CD_PANEL, 4>, IN_PANEL},
    {s_AuxCPParms,     last<CD_AUX_PANEL, Last::PANEL_AUX_PANEL>, IN_PANEL},
    {s_UMDParms,       only<CD_UMD, 0x21>, IN_PANEL},
}};
// clang-format on
