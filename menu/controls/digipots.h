// The panel's four digipots that belong to the menu, and what they turn.
#pragma once

#include "com/core/types.h"
#include "menu/runtime/changes.h"
#include "menu/widgets/table.h"

#include <memory>

// A control's wish to be turned by a digipot, for as long as it lives. The last wish counts: a dialog above a page has
// the digipot, and gives it back when it closes.
class DigipotClaim {
public:
    static constexpr u8 WHOLE = 0xFF;

    explicit DigipotClaim(int newDigipot);
    DigipotClaim(const DigipotClaim&) = delete;
    DigipotClaim& operator=(const DigipotClaim&) = delete;
    ~DigipotClaim();

    struct Target {
        TCmdDestObj object{};  // {0, 0}: nothing, and an older wish counts
        u8 kw = 0, isLocal = 0, index = 0;
        float factor = 1;
        std::array<u8, 6> gang{};  // instances that turn together; all 0: only the object
    };
    void turn(const Target& newTarget);
    // Null: the digipot turns nothing.
    static const DigipotClaim* inForce(int digipot);

private:
    void Assign() const;

    const int digipot;
    Target target;
};

// Steps through the table that has the digipot, a row at a time.
class PanelTableDigipots : public CYMTableDigipots, public CYMSubscriber {
public:
    PanelTableDigipots();
    ~PanelTableDigipots() override;

    void Take(CYMTable& table, int digipot) override;
    void GiveBack(CYMTable& table, int digipot) override;
    void receiveAd(EPublisherType publisher, unsigned key) override;

private:
    std::map<CYMTable*, std::unique_ptr<DigipotClaim>> m_claims;
};
