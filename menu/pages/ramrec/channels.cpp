// The channels of the recorder: which one is worked on, and which ones work together.
#include "menu/controls/gang_button.h"
#include "menu/pages/ramrec/ramrec.h"

#include <bit>

namespace {

constexpr u8 FIRST = CRamRecChannel::FIRST_INSTANCE, CHANNELS = CRamRecChannel::COUNT;

u16 s_gang = 0;

constexpr unsigned bitOf(int channel)
{
    return channel >= FIRST && channel < FIRST + CHANNELS ? 1u << (channel - FIRST) : 0;
}
constexpr bool isSecond(int channel) { return (channel - FIRST) % 2 == 1; }
PairMode modeOf(int channel)
{
    return static_cast<PairMode>(CYMParameter(pairMode(static_cast<u8>(channel))).GetIntValue());
}

std::vector<u8> members()
{
    std::vector<u8> channels;
    for (u8 channel = FIRST; channel < FIRST + CHANNELS; ++channel)
        if ((GetGang() & bitOf(channel)) != 0)
            channels.push_back(channel);
    return channels;
}

}  // namespace

TCmdDestObj recorderChannel() { return {CD_RECORDER, workedOn(Last::RECORDER_CHANNEL)}; }

Parm pairMode(u8 channel)
{
    constexpr u8 modes[]{CRamRecCommon::SetVideoKeyMode1, CRamRecCommon::SetVideoKeyMode2,
                         CRamRecCommon::SetVideoKeyMode3};
    return {MOT_RAMRECCOM, modes[bitOf(channel) != 0 ? (channel - FIRST) / 2 : 0]};
}
bool IsChannelInVKMode(u8 channel) { return bitOf(channel) != 0 && modeOf(channel) == VIDEO_AND_KEY; }

// --- gang ------------------------------------------------------------------------------------------------------------

unsigned GetGang()
{
    unsigned gang = s_gang;
    for (u8 channel = FIRST + 1; isHDMainframe() && channel < FIRST + CHANNELS; channel += 2)
        if (IsChannelInVKMode(channel))
            gang &= ~bitOf(channel);
    return gang;
}
void SetGang(unsigned channels) { s_gang = static_cast<u16>(channels); }

void CheckGang()
{
    for (u8 channel = FIRST; channel < FIRST + CHANNELS; ++channel)
        if (IsStillMode(channel))
            s_gang &= static_cast<u16>(~bitOf(channel));
}

std::array<u8, 6> turnedTogether()
{
    std::array<u8, 6> instances{};
    std::ranges::copy(members(), instances.begin());
    return instances;
}

void sendToGang(const CYMCommand& command)
{
    CheckGang();
    command.SendToGang(FIRST, GetGang(), TO_MAINFRAME_AND_MACRO);
}

static void chooseForWholeGang(const Control& control, auto value) { chooseTogether(turnedTogether(), control, value); }
static void chooseForGang(const Control& control, auto value)
{
    CheckGang();
    chooseForWholeGang(control, value);
}
const Behaviour toWholeGang{.choose = chooseForWholeGang};
const Behaviour toGang{.choose = chooseForGang, .type = chooseForGang};

// --- buttons ---------------------------------------------------------------------------------------------------------

// clang-format off
const CYMPopupElement s_popupRAMDel[]{
    {"RAM 1", "RAM 1", 0, 16}, {"RAM 2", "RAM 2", 0, 17}, {"RAM 3", "RAM 3", 0, 18},
    {"RAM 4", "RAM 4", 0, 19}, {"RAM 5", "RAM 5", 0, 20}, {"RAM 6", "RAM 6", 0, 21}, {},
};
// clang-format on

static std::string nameOf(int channel) { return s_popupRAMDel[channel - FIRST].text; }

static const GangButton::Use s_gangUse{
    .title = "Delegation",
    .channels = s_popupRAMDel,
    .bitsOf = bitOf,
    .joining = (1u << CHANNELS) - 1,
    .gang = GetGang,
    .setGang = SetGang,
    .shown = [] { return int{workedOn(Last::RECORDER_CHANNEL)}; },
    .show = [](int channel) { delegate(Last::RECORDER_CHANNEL, static_cast<u8>(channel)); },
    .canBeChosen = [](int channel) { return isSDMainframe() || !isSecond(channel) || modeOf(channel) == VIDEO; },
    .text =
        [](int channel, unsigned gang) {
            const bool isPair = IsChannelInVKMode(static_cast<u8>(channel)) && (isHDMainframe() || IsStillMode());
            return nameOf(channel) + (isPair ? '+' + std::to_string(channel - FIRST + 2) : "") +
                   ((gang & ~bitOf(channel)) != 0 ? '\n' + gangText(gang) : "");
        },
    .hint = [](int channel,
               unsigned) { return "Showing values for\nRAMRec channel " + std::to_string(channel - FIRST + 1); },
};

CYMRRDelegateButton::CYMRRDelegateButton(const Control& newControl, CYMMOMenu& newPage)
    : GangButton(newControl, newPage, s_gangUse)
{
}

// When the channel that is shown leaves the gang, the page goes on with the others: it is about clips. Who goes on to
// another channel leaves the gang behind.
void CYMRRDelegateButton::update()
{
    const unsigned shown = bitOf(workedOn(Last::RECORDER_CHANNEL));
    const bool hasLeft = (seenGang & ~s_gang & shown) != 0;
    if (hasLeft && s_gang != 0)
        workOn(Last::RECORDER_CHANNEL, static_cast<u8>(FIRST + std::countr_zero(s_gang)));
    else if ((s_gang & shown) == 0)
        s_gang = 0;
    seenGang = s_gang;
    GangButton::update();
}

const Behaviour worksOnPair{
    .show =
        [](Look& popup, const Control&) {
            int channel = recorderChannel().co;
            if (isSecond(channel) && modeOf(channel) != VIDEO)
                workOn(Last::RECORDER_CHANNEL, static_cast<u8>(--channel));
            popup.value = channel;
            popup.text = modeOf(channel) == VIDEO
                             ? nameOf(channel)
                             : "RAM" + gangText(bitOf(channel)) + '+' + gangText(bitOf(channel + 1));
            for (int second = FIRST + 1; second < FIRST + CHANNELS; second += 2)
                if (modeOf(second) != VIDEO)
                    popup.withheld.push_back(second);
        },
    .choose = worksOn<Last::RECORDER_CHANNEL>.choose,
};

const Behaviour switchesPairMode{
    .show =
        [](Look& button, const Control&) {
            const CYMParameter mode(pairMode(recorderChannel().co));
            button.text = mode.GetTextValue();
            button.pressed = mode.GetIntValue() == VIDEO_AND_KEY;
        },
    .choose =
        [](const Control&, int) {
            const CYMParameter mode(pairMode(recorderChannel().co));
            workOn(Last::RECORDER_CHANNEL, recorderChannel().co);  // who parts a pair goes on with the one that led it
            mode.SetIntValue(mode.GetIntValue() == VIDEO_AND_KEY ? VIDEO : VIDEO_AND_KEY);
        },
};
