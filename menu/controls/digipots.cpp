#include "menu/controls/digipots.h"

#include "com/core/shared_numbers.h"
#include "panel/state/panel_state.h"

#include <algorithm>

namespace {

constexpr float STEP_FACTOR = 0.34F;  // a third of the steps of a value: rows are picked, not tuned

std::vector<const DigipotClaim*> claims;  // the oldest first

}  // namespace

DigipotClaim::DigipotClaim(int newDigipot) : digipot(newDigipot) { claims.push_back(this); }

DigipotClaim::~DigipotClaim()
{
    std::erase(claims, this);
    Assign();
}

void DigipotClaim::turn(const Target& newTarget)
{
    target = newTarget;
    Assign();
}

const DigipotClaim* DigipotClaim::inForce(int digipot)
{
    for (auto claim = claims.rbegin(); claim != claims.rend(); ++claim)
        if ((*claim)->digipot == digipot && (*claim)->target.object != TCmdDestObj{})
            return *claim;
    return nullptr;
}

void DigipotClaim::Assign() const
{
    const DigipotClaim* const claim = inForce(digipot);
    const Target now = claim ? claim->target : Target{};
    TPanelStatic& panel = panelState().now;
    panel.digipots.cd[digipot] = now.object.cd;
    panel.digipots.co[digipot] = now.object.co;
    panel.digipots.kw[digipot] = now.kw;
    panel.digipots.ci[digipot] = now.isLocal;
    panel.digipots.fifth[digipot] = now.index;
    panel.digipots.factor[digipot] = now.factor;
    std::ranges::fill(panel.digipotGang[digipot], u8{0});
    std::ranges::copy(now.gang, panel.digipotGang[digipot]);
}

PanelTableDigipots::PanelTableDigipots()
{
    CYMMsgDispatcher::GetInstance()->subscribe(
        this, CYMMsgDispatcher::key(PanelObject::ADDRESS, PanelObject::YMenuTableIncr));
    CYMTable::s_digipots = this;
}

PanelTableDigipots::~PanelTableDigipots() { CYMTable::s_digipots = nullptr; }

void PanelTableDigipots::Take(CYMTable& table, int digipot)
{
    auto claim = std::make_unique<DigipotClaim>(digipot);
    claim->turn({PanelObject::ADDRESS, PanelObject::YMenuTableIncr, 1, static_cast<u8>(digipot), STEP_FACTOR});
    m_claims[&table] = std::move(claim);
}

void PanelTableDigipots::GiveBack(CYMTable& table, int) { m_claims.erase(&table); }

void PanelTableDigipots::receiveAd(EPublisherType, unsigned)
{
    const TPanelStatic& now = panelState().now;
    ++panelState().choices;  // the page may be about another line now
    const DigipotClaim* const inForce = DigipotClaim::inForce(now.tableIncrStep);
    for (const auto& [table, claim] : m_claims)
        if (claim.get() == inForce)
            return table->Step(now.tableIncrValue);
}
