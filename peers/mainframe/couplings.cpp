// Buses that follow others: an aux bus follows any bus, and an M/E another one. They take over what the other one
// shows, or its substitute, whenever that changes. In between a bus shows what is selected for it, unless its coupling
// is exclusive.

#include "com/core/database.h"
#include "com/model/aux_crosspoint.h"
#include "com/model/crossbar.h"
#include "com/model/keyer.h"
#include "com/model/me_settings.h"
#include "com/model/substitution.h"
#include "com/model/transition.h"
#include "peers/mainframe/behaviour.h"
#include "peers/mainframe/mainframe.h"

#include <algorithm>

namespace peer {

namespace {

struct Followed {  // by each bus or value: whom, and what that had
    std::map<TDelegation, std::pair<TDelegation, Number>> all;
};

class Couplings {
public:
    explicit Couplings(Mainframe& newMainframe) : mainframe(newMainframe), before(newMainframe.own<Followed>().all) {}

    bool follow()
    {
        for (u8 bus = 1; bus <= AUX_BUSES; ++bus)
            followBus({CD_AUX_BUS, bus});
        for (u8 me = CD_PP; me <= CD_HALF_ME; ++me)
            followMe(me);
        before = std::move(now);
        return hasChanged;
    }

private:
    static constexpr u8 AUX_BUSES = 48;
    enum Mode : u8 { NORMAL, EXCLUSIVE };

    // The installation may have wired the bus to an input.
    void followBus(TCmdDestObj bus)
    {
        constexpr u32 NONE = 0xFFFFFFFF;
        const TDelegation own{bus.cd, bus.co, CAuxCrosspoint::SetAux};
        if (const u32 input = mainframe.unit(bus).record<TAuxEnvironment>().permanentInput.number(); input != NONE)
            return show<u32>(own, input);
        const TAuxBusApplication& settings = mainframe.unit(bus).record<TAuxBusApplication>();
        const auto& [other, kw, table] = settings.coupled;
        if (kw != 0)
            follow<u32>({other.cd, other.co, kw}, own, table, static_cast<Mode>(settings.coupleMode));
    }

    void followMe(u8 me)
    {
        const TCmdDestObj address{me, CMeMisc::INSTANCE};
        const TMeMiscApplication& settings = mainframe.unit(address).record<TMeMiscApplication>();
        const TMeMisc& enabled = mainframe.unit(address).record<TMeMisc>();
        const u8 other = settings.meCoupleTo;
        if (other > CD_HALF_ME || other == me)
            return;
        for (const u8 kw : {CCrossbar::SetProgram, CCrossbar::SetPreset})
            follow<u32>({other, CCrossbar::INSTANCE, kw}, {me, CCrossbar::INSTANCE, kw}, settings.meCoupleSubstPgmPst);
        for (u8 keyer = FIRST_KEYER; enabled.meCoupleKeyEnable != 0 && keyer <= LAST_KEYER; ++keyer)
            for (const u8 kw : {CKey::FillSource, CKey::KeySource})
                follow<u32>({other, keyer, kw}, {me, keyer, kw}, settings.meCoupleSubstKey);
        if (enabled.meCoupleTransEnable == 0)
            return;
        constexpr u8 TRANSITION = CTransi::INSTANCE;
        for (u8 component = VC_BGND; component <= VC_KEY_4; ++component) {
            const auto of = [component](u8 each, CTransi::Kw kw) {
                return TDelegation{each, TRANSITION, kw}.onLevel(component);
            };
            follow<s16>(of(other, CTransi::VCAmount), of(me, CTransi::VCAmount));
            follow<u8>(of(other, CTransi::TransDir), of(me, CTransi::TransDir));
        }
        follow<u16>({other, TRANSITION, CTransi::VisibleComponente}, {me, TRANSITION, CTransi::VisibleComponente});
    }

    // Of several values the level names one.
    template <class T>
    void follow(TDelegation other, TDelegation own, u8 table = 0, Mode mode = NORMAL)
    {
        if (CDataBase::GetInstance()->GetEntryMsgTarget(other.address()) == nullptr)
            return;
        const Number wanted = substituteOf(valueOf(other), table);
        const auto& seen = now[own] = {other, wanted};
        const auto last = before.find(own);
        if (last == before.end() || last->second != seen || mode == EXCLUSIVE)
            show<T>(own, wanted);
    }

    Number valueOf(TDelegation value) const
    {
        return mainframe.unit(value.address()).value(value.keyword, value.level);
    }

    template <class T>
    void show(TDelegation own, Number wanted)
    {
        const bool isOneOfSeveral = own.keyword == CTransi::VCAmount || own.keyword == CTransi::TransDir;
        if (valueOf(own) == wanted)
            return;
        if (isOneOfSeveral)
            mainframe.set(own.address(), own.keyword, own.level, static_cast<T>(wanted));
        else
            mainframe.set(own.address(), own.keyword, static_cast<T>(wanted));
        hasChanged = true;
    }

    Number substituteOf(Number source, u8 table)
    {
        if (table == 0 || CDataBase::GetInstance()->GetEntryMsgTarget({CD_SUBSTITUTION, table}) == nullptr)
            return source;
        const auto& entries = mainframe.unit({CD_SUBSTITUTION, table}).record<TSrcSubstTable>().entries;
        const auto* const found = std::ranges::find_if(entries, [source](const TSubsTabEntry& entry) {
            return entry.source.number() == source && CSrcSubstTable::SubstitutionValid(entry);
        });
        return found != std::end(entries) ? Number{found->substitute.number()} : source;
    }

    Mainframe& mainframe;
    std::map<TDelegation, std::pair<TDelegation, Number>>& before;
    std::map<TDelegation, std::pair<TDelegation, Number>> now = {};
    bool hasChanged = false;
};

const Follower couplings([](Mainframe& mainframe) { return Couplings(mainframe).follow(); });

}  // namespace

}  // namespace peer
