#include "menu/controls/gang_button.h"

std::string gangText(unsigned channels)
{
    std::string text;
    for (int i = 0; channels >> i != 0; ++i)
        if ((channels >> i & 1) != 0)
            text += (text.empty() ? "" : "\xB7") + std::to_string(i + 1);
    return text.empty() ? "-" : text;
}

void chooseTogether(const std::array<u8, 6>& gang, const Control& control, double value)
{
    Control each = control;
    each.behaviour = nullptr;
    bool isAlone = true;
    for (const u8 instance : gang)
        if (instance != 0) {
            isAlone = false;
            each.parm.co = instance;
            choose(each, value);
        }
    if (isAlone)
        choose(each, value);
}

namespace {

class GangWindow : public CYMPopupWindow {
public:
    GangWindow(int left, int top, const CYMPopupElement* offered, const unsigned char* newEnabled,
               CYMPopupWindowClient* client, const GangButton::Use& newUse)
        : CYMPopupWindow(left, top, newUse.title, offered, newEnabled, client, nullptr, POPUP_CLOSES, FONT_18),
          use(newUse),
          gang(newUse.gang())
    {
        int count = 0;
        while (offered[count].text)
            ++count;
        constexpr int HINT = 30;
        const int ok = 100 * (count - use.fromOkToCancel) - 80;
        Add(new CYMRadioButton(ok, 140, new ZafStringData("OK"), OK, 0, nullptr, CYMButton::SIZE_90, FONT_18));
        hint =
            new CYMLabel(HINT, 155, ok - HINT, FONT_14, "", false, ZAF_CLR_WHITE, GetColor(COLOR_FRAME), hzLeft, true);
        hint->SetHeight(52);
        hint->SetVtJustify(vtCenter);
        Add(hint);
        SetValue(use.shown());
    }

    void SelectButton(int channel) override
    {
        KeepOpen();
        if (channel == OK) {
            use.setGang(gang);
            return CYMPopupWindow::SelectButton(GetValue());
        }
        const unsigned bits = use.bitsOf(channel), shown = use.bitsOf(GetValue());
        if (bits == 0) {  // it works alone
            gang = 0;
            return SetValue(channel);
        }
        const bool leaves = (gang & bits) != 0;
        if (gang == 0 && (shown & use.joining) != 0 && (bits & use.joining) != 0)
            gang = shown;
        gang = leaves ? gang & ~bits : gang | bits;
        if (!leaves)
            SetValue(channel);
        else if (channel == GetValue() && gang != 0)
            SetValue(FirstOfGang());
        else
            updateWindow();
    }

    void updateWindow() override
    {
        for (ZafWindowObject* child = First(); child; child = child->Next())
            if (auto* const each = dynamic_cast<CYMRadioButton*>(child)) {
                const bool isIn =
                    gang == 0 ? each->GetValue() == GetValue() : (use.bitsOf(each->GetValue()) & gang) != 0;
                each->SetPressedState(isIn ? CYMButton::PRESSED : CYMButton::RELEASED);
            }
        if (hint)
            hint->SetText(use.hint(GetValue(), gang).c_str());
    }

private:
    static constexpr int OK = -1;

    int FirstOfGang() const
    {
        const CYMPopupElement* each = use.channels;
        while (each[1].text && (use.bitsOf(each->value) & gang) == 0)
            ++each;
        return each->value;
    }

    const GangButton::Use& use;
    unsigned gang;
    CYMLabel* hint = nullptr;
};

}  // namespace

GangButton::GangButton(const Control& newControl, CYMMOMenu& newPage, const Use& newUse)
    : CYMPopupButton(newControl.place.x, newControl.place.y, newUse.title, newUse.channels, SIZE_90, FONT_18,
                     CYMPopupWindow::POPUP_CLOSES, FONT_18),
      Shown(newControl, newPage),
      use(newUse)
{
}

CYMPopupWindow* GangButton::CreatePopupWindow(int left, int top)
{
    for (const CYMPopupElement* each = m_elements; each->text; ++each)
        EnableValue(each->value, use.canBeChosen(each->value));
    return new GangWindow(left, top, m_elements, m_enabled.data(), this, use);
}

void GangButton::SetNumValue(int channel)
{
    use.show(channel);
    page.updateDisplay();  // a gang that the menu alone keeps shows at once, and has the knobs
}

void GangButton::update()
{
    m_value = use.shown();
    if (const std::string text = use.text(m_value, use.gang()); text != Text())
        SetText(text.c_str());
}
