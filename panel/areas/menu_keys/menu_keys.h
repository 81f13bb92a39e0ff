// The keys and digipots beside the touch screen. The menu decides what its eight keys do and which of them are lit; four
// more choose the M/E that the menu works on. A digipot turns the value that the open page has put on it.

#pragma once

#include "com/core/shared_numbers.h"
#include "panel/areas/section.h"

class CYMenuGroup final : public CControlAreaGroup {
public:
    static constexpr int MENU_KEYS = 8, ME_KEYS = 4, DIGIPOTS = 4;
    CYMenuGroup() : CControlAreaGroup(electronics::MENU, 1) {}

    int GetDelegation(int) const override { return 0; }
    TDelegation GetCdCoFromDelegation(int, u8) const override { return PanelObject::ADDRESS; }
    int GetDelegationFromCdCo(const TDelegation&) const override { return 0; }
    Rows keys() const override;
    Rows digipots() const override;
    const char* GetName() const override { return "YMENU_GRP"; }

    std::array<float, DIGIPOTS> turned{};  // what is left of small steps
};
