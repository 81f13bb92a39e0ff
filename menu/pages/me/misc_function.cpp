#include "menu/pages/me/misc_function.h"

#include "menu/widgets/label.h"

#include <algorithm>

namespace {

constexpr int FIRST_CHANNEL = 10, LAST_CHANNEL = 15;
constexpr bool isChannel(int function) { return function >= FIRST_CHANNEL && function <= LAST_CHANNEL; }

// clang-format off
constexpr CYMPopupElement s_popupMiscFunctions[]{
    {"None", "None", 0, 0},
    {"Extern\nDVE 1", "Extern\nDVE 1", 1, 1}, {"Extern\nDVE 2", "Extern\nDVE 2", 1, 2},
    {"DPM 1", "DPM 1", 2, 3}, {"DPM 2", "DPM 2", 2, 4}, {"DPM 3", "DPM 3", 2, 5}, {"DPM 4", "DPM 4", 2, 6},
    {"RAM 1", "RAM 1", 3, 10}, {"RAM 2", "RAM 2", 3, 11}, {"RAM 3", "RAM 3", 3, 12}, {"RAM 4", "RAM 4", 3, 13},
    {"RAM 5", "RAM 5", 3, 14}, {"RAM 6", "RAM 6", 3, 15}, {},
};
// clang-format on

// Sorted, without what is empty.
std::vector<int> functionsOf(int element)
{
    std::vector<int> functions;
    Parm parm = miscFunctions(element);
    for (int slot = 0; slot < MISC_SLOTS; ++slot, ++parm.index)
        if (const int function = CYMParameter(parm).GetIntValue())
            functions.push_back(function);
    std::ranges::sort(functions);
    return functions;
}

std::string textOf(const std::vector<int>& functions)
{
    if (functions.empty() || !isChannel(functions.front())) {
        const int function = functions.empty() ? 0 : functions.front();
        const auto* const element = std::ranges::find(s_popupMiscFunctions, function, &CYMPopupElement::value);
        return element->text ? element->text : "???";
    }
    constexpr const char* DOT = "\267";
    std::string text = "RAM ";
    for (const int function : functions)
        text += (function == functions.front() ? "" : DOT) + std::to_string(function - FIRST_CHANNEL + 1);
    return text;
}

class Window : public CYMPopupWindow {
public:
    Window(int left, int top, const char* title, const unsigned char* enabled, CYMPopupWindowClient* client,
           int newElement)
        : CYMPopupWindow(left, top, title, s_popupMiscFunctions, enabled, client, nullptr, POPUP_STAYS, FONT_18),
          element(newElement)
    {
        Add(new CYMLabel(30, 395, 490, FONT_14, "more than one RAM channel can be selected", false, ZAF_CLR_WHITE,
                         GetColor(COLOR_FRAME), hzLeft, true));
        Window::updateWindow();
    }
    void updateWindow() override
    {
        const std::vector<int> functions = functionsOf(element);
        for (ZafWindowObject* child = First(); child; child = child->Next())
            if (auto* button = dynamic_cast<CYMRadioButton*>(child)) {
                const int value = button->GetValue();
                const bool isChosen = value ? std::ranges::count(functions, value) > 0 : functions.empty();
                button->SetPressedState(isChosen ? CYMButton::PRESSED : CYMButton::RELEASED);
            }
    }
    void SelectButton(int function) override
    {
        CYMPopupWindow::SelectButton(function);
        if (!isChannel(function))
            Event(S_CLOSE);
    }

private:
    const int element;
};

}  // namespace

MiscFunctionButton::MiscFunctionButton(const Control& newControl, CYMMOMenu& newPage)
    : CYMPopupButton(newControl.place.x, newControl.place.y, newControl.text, s_popupMiscFunctions, SIZE_90, FONT_18,
                     CYMPopupWindow::POPUP_STAYS, FONT_18),
      Shown(newControl, newPage)
{
}

void MiscFunctionButton::update()
{
    if (std::string now = textOf(functionsOf(control.parm.index / MISC_SLOTS)); now != m_shown) {
        m_shown = std::move(now);
        SetText(m_shown.c_str());
    }
    if (!m_window)
        return;
    WithholdOthers();
    m_window->updateButtonState();
    m_window->updateWindow();
}

// What one element does, the other one can't.
void MiscFunctionButton::WithholdOthers()
{
    const std::vector<int> others = functionsOf(1 - control.parm.index / MISC_SLOTS);
    for (const CYMPopupElement* each = s_popupMiscFunctions; each->text; ++each)
        EnableValue(each->value, std::ranges::count(others, each->value) == 0);
}

CYMPopupWindow* MiscFunctionButton::CreatePopupWindow(int left, int top)
{
    WithholdOthers();
    return new Window(left, top, m_title, m_enabled.data(), this, control.parm.index / MISC_SLOTS);
}
