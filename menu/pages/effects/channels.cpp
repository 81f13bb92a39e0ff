/*
 * Manages two channel masks in the effects' master: the channels edited together and those that
 * the timeline works on. Bits 0 to 3 stand for the keys, bits 4 to 7 for the global objects. A
 * gang button for each mask gets its behaviour from a table of functions here. The channel shown
 * is kept apart from the masks, under Last::TRANSFORM_CHANNEL, so leaveGang() fits the gang to
 * that channel, while showTimeline() and followTimeline() fit the channel to the delegation.
 */
#include "menu/pages/effects/channels.h"

#include "com/core/shared_numbers.h"
#include "menu/pages/effects/effects.h"
#include "menu/params/worked_on.h"

#include <bit>

namespace {

constexpr unsigned OF_KEYS = 0xF, OF_GLOBAL = 0xF0;

bool isKey(int channel) { return channel >= FIRST_CHANNEL && channel < FIRST_CHANNEL + CHANNELS; }

// textOf() finds a name by position, keys first and Global at CHANNELS, so the order of these
// entries matters.
constexpr CYMPopupElement s_popupKeyDel[]{
    {"Key 1", "Key 1", 0, 161}, {"Key 2", "Key 2", 0, 162},   {"Key 3", "Key 3", 0, 163},
    {"Key 4", "Key 4", 0, 164}, {"Global", "Global", 0, 177}, {},
};
constexpr CYMPopupElement s_popupKeyDelNoGlobal[]{
    s_popupKeyDel[0], s_popupKeyDel[1], s_popupKeyDel[2], s_popupKeyDel[3], {},
};

// Key 3 gives 4. A global channel gives 0 and so adds no bit to the edit gang.
unsigned bitOfKey(int channel) { return isKey(channel) ? 1u << (channel - FIRST_CHANNEL) : 0; }

// The channels that a keyword of the effects' master names, a bit each.
template <CTEMaster::Kw kw>
unsigned members()
{
    return static_cast<unsigned>(CYMParameter(master(kw)).GetIntValue());
}
template <CTEMaster::Kw kw>
void setMembers(unsigned channels)
{
    CYMParameter(master(kw)).SetIntValue(static_cast<int>(channels));
}

// Any global object is the one that is offered.
int shownChannel()
{
    const int channel = workedOn(Last::TRANSFORM_CHANNEL);
    return isKey(channel) ? channel : FIRST_GLOBAL;
}
void show(int channel) { delegate(Last::TRANSFORM_CHANNEL, static_cast<u8>(channel)); }
bool canBeChosen(int channel) { return !isKey(channel) || isChannelInEffect(channel); }

std::string textOf(int channel, unsigned others, unsigned together)
{
    // The second line appears when others belong to the gang: key 1 together with key 3 reads "Key
    // 1" above "1·3".
    return s_popupKeyDel[isKey(channel) ? channel - FIRST_CHANNEL : CHANNELS].text +
           (others != 0 ? '\n' + TEChannelMaskToText(together) : "");
}

// Of the pages with an edit gang, only one is about all channels together.
bool isGlobalAllowed(const CYMMOMenu& page) { return page.GetPage().id == MID_DPM_TRANSFORM && hasGlobalValue(); }

// Those that are edited with the one that is shown. Without it the gang is that of another panel.
unsigned editedTogether()
{
    const unsigned gang = members<CTEMaster::GangEditMask>();
    return (gang & bitOfKey(workedOn(Last::TRANSFORM_CHANNEL))) != 0 ? gang : 0;
}

std::array<unsigned, CD_HALF_ME + 1> s_ownGangs{};  // that were made here, in each M/E
unsigned& ownGang() { return s_ownGangs.at(CYMParameter(master(CTEMaster::GangEditMask)).GetAddress().cd); }
void editTogether(unsigned channels)
{
    // Remembered so that leaveGang() can tell this gang from one that another panel has set.
    ownGang() = channels;
    setMembers<CTEMaster::GangEditMask>(channels);
}

constexpr GangButton::Use s_editGang{
    .title = "Edit Gang",
    .channels = s_popupKeyDel,
    .bitsOf = bitOfKey,
    .joining = OF_KEYS,
    .gang = editedTogether,
    .setGang = editTogether,
    .shown = shownChannel,
    .show = show,
    .canBeChosen = canBeChosen,
    .text = [](int channel, unsigned gang) { return textOf(channel, gang & ~bitOfKey(channel), gang); },
    .hint =
        [](int channel, unsigned) {
            return "Showing values for: " +
                   (isKey(channel) ? "Key " + std::to_string(channel - FIRST_CHANNEL + 1) : "Global");
        },
    .fromOkToCancel = 2,
};

constexpr GangButton::Use s_delegation{
    .title = "Delegation",
    .channels = s_popupKeyDel,
    .bitsOf = [](int channel) { return isKey(channel)            ? bitOfKey(channel)
                                       : channel == FIRST_GLOBAL ? OF_GLOBAL
                                                                 : 0; },
    .joining = OF_KEYS,
    .gang = members<CTEMaster::Delegate>,
    .setGang = setMembers<CTEMaster::Delegate>,
    .shown = shownChannel,
    .show = show,
    .canBeChosen = canBeChosen,
    .text = [](int channel, unsigned gang) { return textOf(channel, gang & ~bitOfKey(channel), gang); },
    .hint = [](int channel, unsigned gang) -> std::string {
        // With Global shown, or no key delegated, the first key in the effect is named, so keys 2
        // and 3 give Key 2. When a key is shown and some key is delegated, the loop is skipped and
        // the shown key is named.
        for (int i = 0; (!isKey(channel) || (gang & OF_KEYS) == 0) && i < CHANNELS; ++i)
            if (isChannelInEffect(FIRST_CHANNEL + i))
                return "Run buttons control effect loaded for Key " + std::to_string(i + 1);
        return isKey(channel)
                   ? "Run buttons control effect loaded for Key " + std::to_string(channel - FIRST_CHANNEL + 1)
                   : "Run buttons disabled";
    },
    .fromOkToCancel = 2,
};

}  // namespace

std::string TEChannelMaskToText(unsigned channels)
{
    std::string text;
    // The last round tests all global bits at once, so 0x05 gives 1·3 and 0xF1 gives 1·G.
    for (int i = 0; i <= CHANNELS; ++i)
        if ((channels & (i < CHANNELS ? 1u << i : OF_GLOBAL)) != 0)
            text += (text.empty() ? "" : "\xB7") + (i < CHANNELS ? std::to_string(i + 1) : "G");
    return channels == 0 ? "-" : text;
}

bool isChannelInEffect(int channel)
{
    // Bit 0 belongs to the first key, so the channel has to be a key's; canBeChosen() tests that
    // first.
    return (static_cast<unsigned>(CYMParameter(master(CTEMaster::Enable)).GetIntValue()) >> (channel - FIRST_CHANNEL) &
            1) != 0;
}

u8 firstChannelInEffect()
{
    for (u8 channel = FIRST_CHANNEL; channel < FIRST_CHANNEL + CHANNELS; ++channel)
        if (isChannelInEffect(channel))
            return channel;
    return 0;
}

void leaveGang()
{
    const unsigned gang = members<CTEMaster::GangEditMask>();
    // Acts when the gang has several channels, was made here and lacks the shown channel. Moving
    // from keys 1 and 3 to key 2 leaves key 2 alone in the gang; moving to Global leaves it empty.
    if (std::popcount(gang) > 1 && gang == ownGang() && editedTogether() == 0)
        editTogether(bitOfKey(workedOn(Last::TRANSFORM_CHANNEL)));
}

// 0: it works on the one that is shown.
static u8 otherChannelOfTimeline()
{
    const unsigned delegated = members<CTEMaster::Delegate>(), own = s_delegation.bitsOf(shownChannel());
    if (delegated == 0 || (delegated & own) != 0)
        return 0;
    // Keys come before Global, and the lowest one wins: a mask of 0xF4 leads to key 3.
    return static_cast<u8>((delegated & OF_KEYS) != 0 ? FIRST_CHANNEL + std::countr_zero(delegated) : FIRST_GLOBAL);
}
void showTimeline()
{
    if (const u8 channel = otherChannelOfTimeline())
        workOn(Last::TRANSFORM_CHANNEL, channel);
}
void followTimeline()
{
    if (const u8 channel = otherChannelOfTimeline())
        show(channel);
}

CYMTEEditGangButton::CYMTEEditGangButton(const Control& newControl, CYMMOMenu& newPage)
    : GangButton(newControl, newPage, s_editGang)
{
}
CYMPopupWindow* CYMTEEditGangButton::CreatePopupWindow(int left, int top)
{
    // Set at each opening, because whether Global is allowed depends on the page and on what is
    // open there. It has to come before the base class creates the window.
    SetElementList(isGlobalAllowed(page) ? s_popupKeyDel : s_popupKeyDelNoGlobal);
    return GangButton::CreatePopupWindow(left, top);
}
CYMTEDelegateButton::CYMTEDelegateButton(const Control& newControl, CYMMOMenu& newPage)
    : GangButton(newControl, newPage, s_delegation)
{
}
