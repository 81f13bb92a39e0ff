// Gives one of the two miscellaneous elements of a transition its function. Channels of the recorder can be combined:
// while the operator chooses them, the popup stays open.
#pragma once

#include "com/model/transition.h"
#include "menu/controls/menu_page.h"
#include "menu/widgets/popup.h"

inline constexpr int MISC_SLOTS = 6;  // of an element, for as many functions
constexpr Parm miscFunctions(int element)
{
    return {.type = MOT_TRANSI, .kw = CTransi::CompMiscFuncExt, .index = static_cast<u16>(element * MISC_SLOTS)};
}

class MiscFunctionButton : public CYMPopupButton, public Shown {
public:
    MiscFunctionButton(const Control& newControl, CYMMOMenu& newPage);

    void update() override;
    void SetNumValue(int function) override { CYMParameter(control.parm).SetIntValue(function); }
    CYMPopupWindow* CreatePopupWindow(int left, int top) override;

protected:
    void apply(const Look&) override {}

private:
    void WithholdOthers();

    std::string m_shown;
};
