// The mask of one keyer at a time: what it is cut from, and how far it reaches.

#pragma once

#include "panel/areas/section.h"

class CMaskGroup final : public CControlAreaGroup {
public:
    static constexpr int MASKS = 19;
    static constexpr Range externals{16, 18};  // of the downstream keyers outside: always boxes
    CMaskGroup() : CControlAreaGroup(electronics::MASK, MASKS) {}

    int GetDelegation(int) const override;
    TDelegation GetCdCoFromDelegation(int delegation, u8 me) const override;
    int GetDelegationFromCdCo(const TDelegation& object) const override;  // also a mask by the address of its own
    bool SetDelegation(const TDelegation& to) override;
    Rows keys() const override;
    Rows lamps() const override;
    Rows displays() const override;
    Rows digipots() const override;
    const char* GetName() const override { return "MASK_GRP"; }

    bool HasMask(int mask) const;
};
