/*
 * Leads from a type of object to the rows that define its values and to a function that names the
 * object worked on last. These functions ask workedOn at each call, so a row follows the selection
 * without being changed. They are templates because a row holds a plain function pointer without
 * arguments: what differs between rows has to be fixed when compiling. A check at the end keeps
 * the rows in an order that lets the type serve as index.
 */
#include "menu/params/definitions.h"

#include "com/memory/memory.h"
#include "menu/params/tables/tables.h"
#include "menu/params/worked_on.h"

namespace {

// For objects of which an M/E has several: both the M/E and the number within it follow the
// selection.
template <Last kind>
TCmdDestObj inME()
{
    return {workedOn(Last::ME), workedOn(kind)};
}
// For what an M/E has once: `co` stays, and only the M/E changes.
template <u8 co>
TCmdDestObj ofME()
{
    return {workedOn(Last::ME), co};
}
// For objects outside the M/Es, which are selected within a fixed class.
template <ClassCode cd, Last kind>
TCmdDestObj last()
{
    return {cd, workedOn(kind)};
}
// Gives the same object at each call, whatever is selected.
template <ClassCode cd, u8 co>
TCmdDestObj only()
{
    return {cd, co};
}

TCmdDestObj lastMemory()  // the master memory, or that of the M/E
{
    const u8 memory = workedOn(Last::MEMORY);
    // The master memory belongs to no M/E, so it must not be combined with the one worked on.
    return memory == MASTER_MEMORY ? CMemo::MASTER : TCmdDestObj{workedOn(Last::ME), memory};
}

// Fills isLocal in a row; one that names neither is of the mainframe, as false is the default.
// MOT_AUXCP and MOT_AUXCP_LOCAL share their definitions and differ in this and in the object.
enum Where : bool { IN_MAINFRAME, IN_PANEL };

}  // namespace

// clang-format off
constexpr std::array<CYMMOTypeEntry, MOT_NONE> s_moParameterList{{
    {MOT_TRANSI,      s_transiParms,    ofME<8>},
    {MOT_KEY,         s_keyParms,       inME<Last::KEY>},
    {MOT_WIPE,        s_wipeParms,      inME<Last::WIPE>},
    {MOT_COLBGD,      s_colBgdParms,    last<CD_COLOR_BACKGROUND, Last::COLOR_BACKGROUND>},
    {MOT_TECHAN,      s_teChanParms,    inME<Last::TRANSFORM_CHANNEL>},
    {MOT_TEMASTER,    s_teMasterParms,  ofME<0xA0>},
    {MOT_CPENV,       s_cpEnvParms,     only<CD_PANEL, 3>, IN_PANEL},
    {MOT_MFENV,       s_mfEnvParms,     only<CD_MAINFRAME, 1>},
    {MOT_MFASYNC,     s_mfAsyncParms,   only<CD_MAINFRAME, 0x11>},
    {MOT_GPI,         s_GPIParms,       only<CD_GPI, 1>},
    {MOT_GPO,         s_GPOParms,       only<CD_GPO, 1>},
    {MOT_INPUT,       s_InputParms,     last<CD_INPUT, Last::INPUT>},
    {MOT_EDITOR,      s_EditorParms,    last<CD_DISK_RECORDER, Last::EDITOR>},
    {MOT_AUX,         s_AuxParms,       last<CD_AUX_BUS, Last::AUX>},
    {MOT_MEMISC,      s_meMiscParms,    ofME<0x40>},
    {MOT_BUSCORR,     s_busCorrParms,   ofME<2>},
    {MOT_AUXCORR,     s_auxCorrParms,   last<CD_AUX_CORRECTION, Last::AUX>},
    {MOT_MFMISC,      s_mfMiscParms,    only<CD_MAINFRAME, 0x10>},
    {MOT_CPPERS,      s_cpPersParms,    only<CD_PANEL, 5>, IN_PANEL},
    {MOT_SYSTEM,      s_systemParms,    only<CD_SYSTEM, 1>},
    {MOT_RAMREC,      s_ramrecParms,    last<CD_RECORDER, Last::RECORDER_CHANNEL>},
    {MOT_RAMRECCOM,   s_ramrecComParms, only<CD_RECORDER, 0x20>},
    {MOT_RGBCORR,     s_rgbCorrParms,   ofME<4>},
    {MOT_CPOPERAT,    s_cpOperatParms,  only<CD_PANEL, 1>, IN_PANEL},
    {MOT_APPSET,      s_appSetParms,    only<CD_APPLICATION, 0>},
    {MOT_MACHINE,     s_machineParms,   last<CD_RECORDER, Last::MACHINE>},
    {MOT_VTREMU,      s_vtrEmuParms,    last<CD_VTR_EMULATION, Last::VTR_EMULATION>},
    {MOT_EMEM,        s_ememParms,      lastMemory},
    {MOT_XBAR,        s_xbarParms,      ofME<1>},
    {MOT_DIAGNOSE,    s_diagnoseParms,  only<CD_SYSTEM, 4>},
    {MOT_SUBSTAB,     s_substabParms,   last<CD_SUBSTITUTION, Last::SUBSTITUTION_TABLE>},
    {MOT_AUXCP,       s_AuxCPParms,     last<CD_AUX_PANEL, Last::AUX_PANEL>},
    {MOT_UMD,         s_UMDParms,       only<CD_UMD, 1>},
    {MOT_EXTAUX,      s_ExtAuxParms,    only<CD_AUX_BUS, 0x91>},
    {MOT_EXTAUXBUS,   s_ExtAuxBusParms, only<CD_ROUTER, 1>},
    {MOT_XBARIDENT,   s_xbarIdentParms, only<CD_XBAR, 1>},
    {MOT_TALLY,       s_tallyParms,     last<CD_TALLY, Last::TALLY>},
    {MOT_SCALAR,      s_scalarParms,    last<CD_INPUT_SCALER, Last::SCALER>},
    {MOT_PBUS,        s_pbusParms,      only<CD_PBUS, 1>},
    {MOT_CPAPPLI,     s_cpAppliParms,   only<CD_PANEL, 4>, IN_PANEL},
    {MOT_AUXCP_LOCAL, s_AuxCPParms,     last<CD_AUX_PANEL, Last::PANEL_AUX_PANEL>, IN_PANEL},
    {MOT_UMD_LOCAL,   s_UMDParms,       only<CD_UMD, 0x21>, IN_PANEL},
}};
// clang-format on

static_assert(
    [] {
        // Row i must have type i: MOT_WIPE is 2 and stands third. Two rows swapped would otherwise
        // give a type the definitions of another one.
        for (std::size_t type = 0; type < s_moParameterList.size(); ++type)
            if (s_moParameterList[type].type != type)
                return false;
        return true;
    }(),
    "the rows stand in the order of EMOType");
