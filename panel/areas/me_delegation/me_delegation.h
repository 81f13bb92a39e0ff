// The keys that choose which M/E each row of the panel shows, and which one the menu panel works on. What a key stands
// for, the installation says.
//
//     0x00  four keys for each row: the program/preset row first, the others from the highest M/E down
//     0x20  four keys for the menu panel

#pragma once

#include "com/core/shared_numbers.h"
#include "panel/areas/section.h"

class CMEDelegationGroup final : public CControlAreaGroup {
public:
    static constexpr u32 TRACE_KEYS = 0x10;
    CMEDelegationGroup() : CControlAreaGroup(electronics::DELEGATION, 1) {}

    int GetDelegation(int) const override { return 0; }
    TDelegation GetCdCoFromDelegation(int, u8) const override { return PanelObject::ADDRESS; }
    Rows keys() const override;
    Rows lines() const override;
    const char* GetName() const override { return "MEDEL_GRP"; }
};
