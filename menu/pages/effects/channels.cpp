#include "menu/pages/effects/channels.h"

#include "com/effects/master.h"
#include "menu/params/worked_on.h"
#include "menu/widgets/host.h"

namespace {

constexpr int FIRST = 0xA1, CHANNELS = 4, GLOBAL = 0xB1;
constexpr unsigned OF_KEYS = 0xF, OF_GLOBAL = 0xF0;

bool isKey(int channel) { return channel >= FIRST && channel < FIRST + CHANNELS; }
Parm master(u8 kw) { return {MOT_TEMASTER, kw}; }

int firstOf(unsigned channels)
{
    for (int i = 0; i < CHANNELS; ++i)
        if ((channels >> i & 1) != 0)
            return FIRST + i;
    return GLOBAL;
}

constexpr CYMPopupElement s_popupKeyDel[]{
    {"Key 1", "Key 1", 0, 161}, {"Key 2", "Key 2", 0, 162},   {"Key 3", "Key 3", 0, 163},
    {"Key 4", "Key 4", 0, 164}, {"Global", "Global", 0, 177}, {},
};

// Works on a copy of who belongs together.
class ChannelsWindow : public CYMPopupWindow {
public:
    ChannelsWindow(int left, int top, const unsigned char* newEnabled, ChannelsButton& newButton)
        : CYMPopupWindow(left, top, newButton.use.title, newButton.use.all, newEnabled, &newButton, nullptr,
                         POPUP_CLOSES, FONT_18),
          button(newButton),
          together(newButton.together())
    {
        int count = 0;
        while (button.use.all[count].text)
            ++count;
        Add(new CYMRadioButton(100 * count - 180, 140, new ZafStringData("OK"), OK, 0, nullptr, CYMButton::SIZE_90,
                               FONT_18));
        hint = new CYMLabel(20, 155, 100 * count - 210, FONT_14, "", false, ZAF_CLR_WHITE, GetColor(COLOR_FRAME),
                            hzLeft, true);
        hint->SetHeight(42);
        Add(hint);
        SetValue(button.GetNumValue());
    }

    void SelectButton(int channel) override
    {
        KeepOpen();
        if (channel == OK) {
            button.SetTogether(together);
            return CYMPopupWindow::SelectButton(GetValue());
        }
        const unsigned bits = button.bitsOf(channel);
        if (bits == 0) {  // it works alone
            together = 0;
            return SetValue(channel);
        }
        const bool leaves = (together & bits) != 0;
        if (!leaves && together == 0 && isKey(GetValue()) && isKey(channel))
            together = button.bitsOf(GetValue());
        together = leaves ? together & ~bits : together | bits;
        if (!leaves)
            SetValue(channel);
        else if (channel == GetValue() && together != 0)
            SetValue(firstOf(together));
        else
            updateWindow();
    }

    void updateWindow() override
    {
        for (ZafWindowObject* child = First(); child; child = child->Next())
            if (auto* const each = dynamic_cast<CYMRadioButton*>(child)) {
                const bool isIn =
                    together == 0 ? each->GetValue() == GetValue() : (button.bitsOf(each->GetValue()) & together) != 0;
                each->SetPressedState(isIn ? CYMButton::PRESSED : CYMButton::RELEASED);
            }
        if (hint)
            hint->SetText(button.use.hint(GetValue(), together).c_str());
    }

private:
    static constexpr int OK = -1;

    ChannelsButton& button;
    unsigned together;
    CYMLabel* hint = nullptr;
};

}  // namespace

std::string TEChannelMaskToText(unsigned channels)
{
    std::string text;
    for (int i = 0; i <= CHANNELS; ++i)
        if ((channels & (i < CHANNELS ? 1u << i : OF_GLOBAL)) != 0)
            text += (text.empty() ? "" : "\xB7") + (i < CHANNELS ? std::to_string(i + 1) : "G");
    return channels == 0 ? "-" : text;
}

bool isChannelInEffect(int channel)
{
    return (static_cast<unsigned>(CYMParameter(master(CTEMaster::Enable)).GetIntValue()) >> (channel - FIRST) & 1) != 0;
}

void keepGang()
{
    const CYMParameter gang(master(CTEMaster::GangEditMask));
    const auto together = static_cast<unsigned>(gang.GetIntValue());
    const int channel = workedOn(Last::TRANSFORM_CHANNEL);
    const unsigned own = isKey(channel) ? 1u << (channel - FIRST) : 0;
    if (together != 0 && (together & own) == 0)
        gang.SetIntValue(static_cast<int>(own));
}

// --- button ----------------------------------------------------------------------------------------------------------

ChannelsButton::ChannelsButton(const Control& newControl, CYMMOMenu& newPage, const Use& newUse)
    : CYMPopupButton(newControl.place.x, newControl.place.y, newUse.title, newUse.all, SIZE_90, FONT_18,
                     CYMPopupWindow::POPUP_CLOSES, FONT_18),
      Shown(newControl, newPage),
      use(newUse)
{
}

unsigned ChannelsButton::bitsOf(int channel) const
{
    return isKey(channel)                                     ? 1u << (channel - FIRST)
           : channel >= GLOBAL && channel < GLOBAL + CHANNELS ? use.ofGlobal
                                                              : 0;
}
unsigned ChannelsButton::together() const { return static_cast<unsigned>(CYMParameter(master(use.kw)).GetIntValue()); }
void ChannelsButton::SetTogether(unsigned channels) const
{
    CYMParameter(master(use.kw)).SetIntValue(static_cast<int>(channels));
}

CYMPopupWindow* ChannelsButton::CreatePopupWindow(int left, int top)
{
    for (int channel = FIRST; channel < FIRST + CHANNELS; ++channel)
        EnableValue(channel, isChannelInEffect(channel));
    return new ChannelsWindow(left, top, m_enabled.data(), *this);
}

void ChannelsButton::SetNumValue(int channel) { delegate(Last::TRANSFORM_CHANNEL, static_cast<u8>(channel)); }

// Any global object is the one that is offered.
void ChannelsButton::update()
{
    const int channel = workedOn(Last::TRANSFORM_CHANNEL);
    m_value = isKey(channel) ? channel : GLOBAL;
    const unsigned others = together() & ~(isKey(channel) ? bitsOf(channel) : 0);
    std::string text = isKey(channel) ? s_popupKeyDel[channel - FIRST].text : s_popupKeyDel[CHANNELS].text;
    text += others != 0 ? '\n' + TEChannelMaskToText(together()) : "";
    if (text != Text())
        SetText(text.c_str());
}

// --- what they are for -----------------------------------------------------------------------------------------------

static constexpr ChannelsButton::Use s_editGang{
    "Edit Gang", CTEMaster::GangEditMask, 0, s_popupKeyDel, [](int channel, unsigned) {
        return "Showing values for: " + (isKey(channel) ? "Key " + std::to_string(channel - FIRST + 1) : "Global");
    }};
static constexpr ChannelsButton::Use s_delegation{
    "Delegation", CTEMaster::Delegate, OF_GLOBAL, s_popupKeyDel, [](int channel, unsigned together) -> std::string {
        for (int i = 0; (!isKey(channel) || (together & OF_KEYS) == 0) && i < CHANNELS; ++i)
            if (isChannelInEffect(FIRST + i))
                return "Run buttons control effect loaded for Key " + std::to_string(i + 1);
        return isKey(channel) ? "Run buttons control effect loaded for Key " + std::to_string(channel - FIRST + 1)
                              : "Run buttons disabled";
    }};

CYMTEEditGangButton::CYMTEEditGangButton(const Control& newControl, CYMMOMenu& newPage)
    : ChannelsButton(newControl, newPage, s_editGang)
{
}
CYMTEDelegateButton::CYMTEDelegateButton(const Control& newControl, CYMMOMenu& newPage)
    : ChannelsButton(newControl, newPage, s_delegation)
{
}
