#include "panel/areas/transition/transition.h"

#include "com/core/database.h"
#include "com/memory/memory.h"
#include "panel/areas/panel_rows.h"
#include "panel/hardware/router.h"
#include "panel/state/panel_state.h"
#include "platform/io/io.h"

#include <algorithm>

CTransiGroup* CTransiGroup::GetInstance(int row)
{
    const unsigned section = electronics::addressOf(electronics::TRANSITION, 0, row);
    return dynamic_cast<CTransiGroup*>(panelRouter().GetGroupFromLogAddr(section));
}

const char* CTransiGroup::GetName() const
{
    static constexpr const char* NAMES[] = {"TRANSIPP_GRP", "TRANSI1_GRP", "TRANSI2_GRP", "TRANSI3_GRP"};
    return NAMES[row];
}

// --- what it works on ------------------------------------------------------------------------------------------------

int CTransiGroup::GetDelegation(int) const
{
    const TControlPanel& chosen = panelState().chosen;
    const bool runsMemory = chosen.xBarExtra[row] != 0 && panelState().environment->xbarMemoEnabled[row] != 0;
    return !runsMemory ? TRANSITION_KEYS : chosen.memoDelegation[row] != 0 ? ME_MEMORY : APP_MEMORY;
}

TDelegation CTransiGroup::GetCdCoFromDelegation(int delegation, u8 me) const
{
    const TDelegation objects[] = {{me, CTransi::INSTANCE}, CMemo::MASTER, {me, CMemo::INSTANCE}};
    return delegation >= 0 && delegation < DELEGATIONS ? objects[delegation] : TDelegation{};
}

bool CTransiGroup::SetDelegation(const TDelegation& to)
{
    const int delegation = GetDelegationFromCdCo(to);
    return IsGroupEnabled() && delegation >= 0 &&
           (delegation == TRANSITION_KEYS || panelState().environment->xbarMemoEnabled[row] != 0);
}

// --- programmable keys -----------------------------------------------------------------------------------------------

std::span<const CTransiGroup::Position> CTransiGroup::positions()
{
    // clang-format off
    static constexpr Position all[] = {
        {0x00, LST}, {0x01, LON}, {0x08, DVE}, {0x09, MIX}, {0x0A, WP1}, {0x0B, WP2}, {0x0C, VF2}, {0xFF, NONE},
        {0x07, LOP}, {0x0E, TPV},
        {0x02, TBB, 0x11, 0x16, 0x00},
        {0x03, TBA, 0x12, 0x17, 0x01},
        {0x04, TK1, 0x13, 0x18, 0x02},
        {0x05, TK2, 0x14, 0x19, 0x03},
        {0x06, TK3, 0x15, 0x1A, 0x04},
        {0x50, NONE}, {0x51, NONE},
        {0x60, CK1}, {0x61, AK1}, {0x62, CK2}, {0x63, AK2}, {0x64, CK3}, {0x65, AK3}, {0x66, CK4}, {0x67, AK4},
        {0x68, FBC}, {0x69, FBA}, {0x6A, NONE}, {0x6B, NONE}, {0xFF, NONE}, {0xFF, NONE},
        {0x70, TK4, 0x21, 0xFF, 0x06},
        {0x71, ADD}, {0x72, HME}, {0x73, PRT},
    };
    // clang-format on
    static_assert(std::size(all) == std::extent_v<decltype(TCpEnvironment::upkFunctions), 1>);
    return all;
}

int CTransiGroup::functionOf(const Position& position) const
{
    const int chosen = panelState().environment->upkFunctions[row][&position - positions().data()];
    return chosen != DEF ? chosen : position.function;
}

int CTransiGroup::programmed(int key) const
{
    const auto found = std::ranges::find(positions(), key, &Position::key);
    return found != positions().end() ? FUNCTIONS + functionOf(*found) : key;
}

// --- the transition --------------------------------------------------------------------------------------------------

const TTransi& CTransiGroup::state() const
{
    static constexpr TTransi NOTHING{};
    const CTransi* const transition = CDataBase::GetInstance()->GetEntry({GetMyCD(), CTransi::INSTANCE});
    return transition != nullptr ? transition->record<TTransi>() : NOTHING;
}

int CTransiGroup::componentOf(int function) const
{
    const bool isMissing = (function == TK3 && !HasKey3()) || (function == TK4 && !HasKey4());
    return isMissing ? 0 : heldComponentOf(function);
}

// In layered mode the background keys choose the layers of keyers 3 and 4.
int CTransiGroup::heldComponentOf(int function) const
{
    const bool isLayered = IsLayeredMode();
    switch (function) {
    case TBA:
        return isLayered ? VC_KEY_1 + 2 : VC_BGND;
    case TBB:
        return isLayered ? VC_KEY_4 : VC_BGND_PST;
    case TAB:
        return isLayered ? VC_KEY_4 : VC_BGND;
    case TK1:
    case TK2:
        return VC_KEY_1 + function - TK1;
    case TK3:
        return VC_KEY_1 + 2;
    case TK4:
        return VC_KEY_4;
    case TE1:
    case TE2:
    case TE3:
        return VC_EXTERNAL_1 + function - TE1;
    case TM1:
    case TM2:
        return 13 + function - TM1;
    default:
        return 0;
    }
}

int CTransiGroup::ownComponentOf(int function) const
{
    const bool isPreset = function == TBB || (function == TAB && IsLayeredMode());
    return isPreset ? int{VC_BGND_PST} : function == TBA || function == TAB ? int{VC_BGND} : heldComponentOf(function);
}

bool CTransiGroup::isCut(const Place& key) const
{
    return (key.number == RIGHT) == (panelState().environment->cutRight != 0);
}

bool CTransiGroup::OnShowState()
{
    io::printf("CTransiGroup\n%smyIDX=0x%-2.2x\nmyCD =0x%-2.2x\nlayered=%d nonlayeredKey3=%d\n%s", STARS, row,
               GetMyCD(), IsLayeredMode(), HasKey3(), STARS);
    return true;
}
