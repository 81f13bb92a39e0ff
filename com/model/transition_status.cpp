#include "com/core/database.h"
#include "com/model/me_settings.h"
#include "com/model/transition.h"

#include <algorithm>

static void fill(std::span<u8, 9> states, std::span<const Stored<s16>, VID_COMP_COUNT> amounts)
{
    constexpr u8 NOT_VISIBLE = 0, PARTLY = 1, FULLY = 255;
    constexpr int COMPONENTS[] = {1, 2, 3, 4, 5, 6, 8, 9, 10};
    for (std::size_t i = 0; i < states.size(); ++i) {
        const int amount = amounts[COMPONENTS[i]];
        states[i] = amount == 0 ? NOT_VISIBLE : amount == VC_AMOUNT_MAX ? FULLY : PARTLY;
    }
}

bool CTransi::GetUmdStatusData(TUmdTransiStatus& status) const
{
    constexpr u8 AS_THE_ME = 1, NO_LOOK_AHEAD = 2;
    const CMeMisc* const settings = CDataBase::GetInstance()->GetEntry({address.cd, CMeMisc::INSTANCE});
    if (settings == nullptr || !settings->has<TMeMisc>() || !settings->has<TMeMiscApplication>() ||
        !settings->has<TMeMiscEnvironment>())
        return false;
    const TTransi& state = record<TTransi>();
    const TMeMisc& me = settings->record<TMeMisc>();
    const TMeMiscEnvironment& environment = settings->record<TMeMiscEnvironment>();
    const u8 lookAhead = settings->record<TMeMiscApplication>().lookAheadPreview;

    const auto& amounts = state.videoComponentAmount;
    const bool isAnyVisible = std::any_of(amounts + VC_BGND_PST, amounts + VC_EXTERNAL_3 + 1,
                                          [](const Stored<s16>& amount) { return amount > 0; });
    status.componentsActive = isAnyVisible && (state.layered == 0 || amounts[VC_BGND] == VC_AMOUNT_MAX);
    status.ftbActive = amounts[VC_FTB] > 0;
    status.pgmConnector = environment.PGM_Connector;
    status.previewMode = state.thePvwMode != AS_THE_ME ? state.thePvwMode
                         : lookAhead == NO_LOOK_AHEAD  ? u8{0}
                                                       : lookAhead;
    status.permDskPvw = me.permDSK_PVW;
    for (int component = VC_BGND; component <= VC_KEY_4; ++component)
        status.nextTrans[component - VC_BGND] = state.nTB >> component & 1;
    status.fxSend = environment.fxSend;
    status.auxPvwBus = me.myAuxPvwBus;
    status.loopedComp = state.loopedComp;
    status.layered = state.layered;
    fill(status.transStat, amounts);
    std::ranges::copy(state.layerPriority, status.layerPriority);
    std::ranges::copy(state.keyPriority, status.keyPriority);
    fill(status.transStatPvw, state.videoComponentPrev);
    return true;
}
