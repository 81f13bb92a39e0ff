// The keys that bring up to eight keyers on air, each by itself: those of the program/preset M/E and the downstream
// keyers after it. Coupled ones go together. The panel has four columns for them, and a key that leads to the others.

#pragma once

#include "panel/areas/section.h"

class CDskTransiGroup final : public CMEControlAreaGroup {
public:
    CDskTransiGroup() : CMEControlAreaGroup(0, electronics::DSK, 2) {}

    int GetDelegation(int key) const override;
    TDelegation GetCdCoFromDelegation(int delegation, u8 me) const override;
    int GetDelegationFromCdCo(const TDelegation& object) const override;
    bool SetDelegation(const TDelegation& to) override;
    Rows keys() const override;
    Rows lamps() const override;
    Rows displays() const override;

    const char* GetName() const override { return "DSKTRANSI_GRP"; }
    bool OnShowState() override;

    enum EDelegationMode : u8 { DSK_DEL_SLOT_BANKS, DSK_DEL_FUNCTION_BANKS };
    enum Function { COUPLING, DURATION, CUT, AUTO };
    static constexpr int SHIFT = 0x1E;  // the key that leads to the others

    // What a key does, and for which of the eight keyers.
    struct Use {
        Function function;
        int slot;
    };
    static Use useOf(const Place& key);
};
