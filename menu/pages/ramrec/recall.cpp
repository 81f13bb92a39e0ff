// What of the recorder is needed during a programme: a touch plays a clip or shows a still. Twenty of them are on the page,
// beginning with a number that both pages share.
#include "com/core/shared_numbers.h"
#include "menu/pages/pages.h"
#include "menu/pages/ramrec/ramrec.h"

#include <algorithm>

namespace {

// 24 banks of 100 are the numbers 0 to 2399. A bank has five parts of 20, so the buttons at the
// bottom must begin at 0, 20, 40, 60 and 80, and the frame must hold exactly twenty images.
constexpr int ON_PAGE = 20, IN_BANK = 100, BANKS = 24;

// A multiple of ON_PAGE, made of bank and part: 340 is bank 3 from 40 on. Because it isn't a
// member of a page, the stills open at the same place as the clips.
int s_first = 0;
// The number that the page begins with. Only an HD mainframe has more than one bank.
int firstNow() { return isHDMainframe() ? s_first : s_first % IN_BANK; }
// On an SD mainframe firstNow() stays below IN_BANK, so this is 0 there.
int bankNow() { return firstNow() / IN_BANK; }

bool hasAny(Images images, int first, int count)
{
    // Both parameters are copies that are used up: with 40 and 20 it asks for 40 to 59. A count of
    // 0 at the end means that none was in use.
    while (count > 0 && !images.has(first))
        ++first, --count;
    return count > 0;
}

// --- clips and stills ------------------------------------------------------------------------------------------------

template <const Images& images, u8 kw>
// clang-format off
constexpr Behaviour recalls{
    .show =
        [](Look& button, const Control& control) {
            // In bank 3, with the part from 40 on, the button with place 7 stands for 347. The
            // press works out the same number again, so it follows the bank and part that are open
            // at that moment.
            const int number = firstNow() + control.number;
            // A free number gives an empty text, so its button stays blank.
            button.text = images.name(number);
            // With nothing loaded this is -1, which equals no number here, so no button is
            // pressed.
            button.pressed = images.loaded(recorderChannel().co) == number;
            button.lit = images.areStills && images.hasKey(number);
        },
    .press = [](const Control& control) { toChannel(kw).put(images.id(firstNow() + control.number)).Send(TO_MAINFRAME_AND_MACRO); },
};
// clang-format on

template <const Images& images, u8 kw>
constexpr Control image(int place)
{
    // Place 7 is in column 2 of row 1, which gives x = 10 + 190 = 200 and y = 5 + 75 = 80.
    constexpr int ROW = 5;
    const s16 x = static_cast<s16>(10 + 95 * (place % ROW)), y = static_cast<s16>(5 + 75 * (place / ROW));
    return choice({x, y}, "", place).small().as(recalls<images, kw>);
}

// The control's number is where the part begins within its bank. A press replaces the part and
// keeps the bank: from 340, the button with 80 leads to 380.
template <const Images& images>
constexpr Behaviour opensPart{
    .show =
        [](Look& button, const Control& control) {
            const int first = bankNow() * IN_BANK + control.number;
            // The texts go through shown(), since the operator's count can differ from the
            // numbers: for an SD mainframe's clips the part from 20 on reads "21 - 40".
            button.text =
                std::to_string(images.shown(first)) + " - " + std::to_string(images.shown(first + ON_PAGE - 1));
            // Equality is enough, since both sides begin a part.
            button.pressed = first == firstNow();
            button.lit = isHDMainframe() && hasAny(images, first, ON_PAGE);
        },
    .press = [](const Control& control) { s_first = bankNow() * IN_BANK + control.number; },
};

// Choosing a bank keeps the part: from 340, bank 5 leads to 540.
template <const Images& images>
constexpr Behaviour opensBank{
    .show =
        [](Look& popup, const Control& control) {
            popup.value = bankNow();
            // The bank serves as index into the choices, so in s_popupBanks the row of bank n must
            // be at place n.
            popup.text = control.choices[popup.value].text;
            // An empty bank costs a hundred lookups, a used one stops at its first image.
            for (int bank = 0; bank < BANKS; ++bank)
                if (hasAny(images, bank * IN_BANK, IN_BANK))
                    popup.marked.push_back(bank);
            // Lit when the open bank itself has something in it, which its marks already tell.
            popup.lit = std::ranges::count(popup.marked, popup.value) > 0;
        },
    .choose = [](const Control&, int bank) { s_first = bank * IN_BANK + s_first % IN_BANK; },
};

// clang-format off
constexpr CYMPopupElement s_popupBanks[]{
    {"Bank 0", "Bank 0", 0, 0},    {"Bank 1", "Bank 1", 0, 1},    {"Bank 2", "Bank 2", 0, 2},
    {"Bank 3", "Bank 3", 0, 3},    {"Bank 4", "Bank 4", 0, 4},    {"Bank 5", "Bank 5", 0, 5},
    {"Bank 6", "Bank 6", 1, 6},    {"Bank 7", "Bank 7", 1, 7},    {"Bank 8", "Bank 8", 1, 8},
    {"Bank 9", "Bank 9", 1, 9},    {"Bank 10", "Bank 10", 1, 10}, {"Bank 11", "Bank 11", 1, 11},
    {"Bank 12", "Bank 12", 2, 12}, {"Bank 13", "Bank 13", 2, 13}, {"Bank 14", "Bank 14", 2, 14},
    {"Bank 15", "Bank 15", 2, 15}, {"Bank 16", "Bank 16", 2, 16}, {"Bank 17", "Bank 17", 2, 17},
    {"Bank 18", "Bank 18", 3, 18}, {"Bank 19", "Bank 19", 3, 19}, {"Bank 20", "Bank 20", 3, 20},
    {"Bank 21", "Bank 21", 3, 21}, {"Bank 22", "Bank 22", 3, 22}, {"Bank 23", "Bank 23", 3, 23}, {},
};
// clang-format on

// --- the channel -----------------------------------------------------------------------------------------------------

// With stills, the second channel of a pair can have the key of the first one.
constexpr Behaviour worksOnFirst{
    .show =
        [](Look& button, const Control& control) {
            // Only worksOnPair knows which channels are withheld and which one stands for a pair.
            // It fills a Look that is never drawn, and each of the four buttons picks out what
            // concerns its own channel.
            Look pair;
            worksOnPair.show(pair, control);
            button.pressed = pair.value == control.number;
            button.disabled = std::ranges::count(pair.withheld, control.number) > 0;
        },
    .choose = worksOn<Last::RECORDER_CHANNEL>.choose,
};

// Decided when the template is compiled: the stills' page respects the pairs, the clips' page lets
// each channel be chosen for itself.
template <const Images& images>
constexpr Behaviour worksOnChannel = images.areStills ? worksOnFirst : worksOn<Last::RECORDER_CHANNEL>;

// --- pages -----------------------------------------------------------------------------------------------------------

// clang-format off
template <const Images& images, u8 kw>
constexpr Page recall{
    .titleNow = [] { return "RAM Rec Channel " + std::to_string(recorderChannel().co - CRamRecChannel::FIRST_INSTANCE + 1) + " - "; },
    .controls = {
        {frame({8, 8, 110, 324}, "Delegation").when(isSDMainframe), {
            choice({10, 4}, "RAM 1", 0x10).as(worksOnChannel<images>),
            choice({10, 76}, "RAM 2", 0x11).as(worksOnChannel<images>),
            choice({10, 148}, "RAM 3", 0x12).as(worksOnChannel<images>),
            choice({10, 220}, "RAM 4", 0x13).as(worksOnChannel<images>),
        }},
        {frame({8, 8, 110, 100}, "Delegation").when(isHDMainframe), {
            pairDelegation({10, 4}),
        }},
        {frame({8, 120, 110, 100}, "Bank").when(isHDMainframe), {
            popup({10, 4}, "Select Bank").of(s_popupBanks).as(opensBank<images>),
        }},
        pairModeButton({18, 235}).when(isHDMainframe),
        {frame({130, 50, 490, 335}, images.areStills ? "Still" : "Clips"), {
            image<images, kw>(0), image<images, kw>(1), image<images, kw>(2), image<images, kw>(3), image<images, kw>(4),
            image<images, kw>(5), image<images, kw>(6), image<images, kw>(7), image<images, kw>(8), image<images, kw>(9),
            image<images, kw>(10), image<images, kw>(11), image<images, kw>(12), image<images, kw>(13), image<images, kw>(14),
            image<images, kw>(15), image<images, kw>(16), image<images, kw>(17), image<images, kw>(18), image<images, kw>(19),
        }},
        tab({0, 410}, "Stills\nRecall", MID_RR_STILLS),
        tab({90, 410}, "Clips\nRecall", MID_RR_CLIP_SELECT),
        choice({190, 410}, "", 0).as(opensPart<images>),
        choice({280, 410}, "", 20).as(opensPart<images>),
        choice({370, 410}, "", 40).as(opensPart<images>),
        choice({460, 410}, "", 60).as(opensPart<images>),
        choice({550, 410}, "", 80).as(opensPart<images>),
    },
};

}  // namespace

// Adds to the shared page only what clips need: a still has no tape motion to start or stop.
const Page CYMenuRamRecClips{
    .id = MID_RR_CLIP_SELECT,
    .base = &recall<clips, CRamRecChannel::LoadClip>,
    .title = "Clips Recall",
    .controls = {
        toggle({18, 335}, "Play", channel(CVqVtrDev::TapeMotion)).as(between<TAPE_STOP, TAPE_PLAY>),
    },
};

// The HD mainframe has its pair button on the shared page already, so this one is for the SD
// mainframe alone.
const Page CYMenuRamRecStills{
    .id = MID_RR_STILLS,
    .base = &recall<stills, CRamRecChannel::LoadStill>,
    .title = "Stills Recall",
    .controls = {
        pairModeButton({18, 335}).when(isSDMainframe),
    },
};
