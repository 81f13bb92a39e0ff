// The keys that choose which M/E each row of the panel shows, and which one the menu panel works on. What a key stands
// for, the installation says.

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
