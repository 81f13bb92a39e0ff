// What an operator does with the masks of keyers.

#include "com/model/keyer.h"
#include "com/model/transition.h"
#include "panel/areas/mask/mask.h"
#include "panel/state/panel_state.h"
#include "tests/panel/story.h"

namespace {

using Section = CMaskGroup;
// Keys and digipots are numbered apart from each other, so TOP is the same number as UP and LEFT
// the same as DOWN. Whether an address is given to press() or to turn() decides which is meant.
constexpr Address UP = 0x5900, DOWN = 0x5901, INVERT = 0x5903, BUS = 0x5904, BOX = 0x5906, PATTERN_2 = 0x5909,
                  TOP = 0x5900, LEFT = 0x5901;
constexpr TCmdDestObj KEYER{CD_ME1, 0x21};

class Masks : public PanelStory {
protected:
    Masks() : PanelStory(16) {}

    // This is a reference into the panel's memory: a test can set the starting point with it as
    // well as read what the keys have done.
    static u8& chosen() { return panelState().chosen.maskDelegation; }
};

}  // namespace

TEST_F(Masks, AreChosenWithTheArrows)
{
    work([&](peer::Mainframe&) {
        // Place 0 is the first keyer of M/E 1, so UP leads to place 1, which the two displays of
        // four characters show as "ME1 MSK2". Two steps down pass 0 and come round to the last
        // place, and UP from there comes round to 0.
        chosen() = 0;
        press(UP);
        look();
        EXPECT_EQ(text(UP) + text(DOWN), "ME1 MSK2");
        press(DOWN);
        press(DOWN);
        look();
        EXPECT_GT(chosen(), 11) << "the last one that there is";
        press(UP);
        EXPECT_EQ(chosen(), 0);
    });
}

TEST_F(Masks, AreBoxesPatternsOrABus)
{
    work([&](peer::Mainframe& mainframe) {
        chosen() = 1;
        press(INVERT);
        press(BOX);
        look();
        EXPECT_TRUE(isLit(INVERT) && isLit(BOX));
        // The keys above have sent commands of their own. They are dropped so that the search
        // finds only what the digipot has sent.
        mainframe.takeCommands();
        turn(TOP, 1);
        EXPECT_NE(mainframe.takeCommands().find("ME1_KEY2 137"), std::string::npos) << "the upper edge";
        // The same digipots change their target with the kind of mask: with a box they turn edges
        // of ME1_KEY2 itself, with pattern 2 they turn the generator ME1_WIPE2.
        press(PATTERN_2);
        look();
        EXPECT_TRUE(isLit(PATTERN_2));
        EXPECT_FALSE(isLit(BOX));
        mainframe.takeCommands();
        turn(LEFT, 1);
        EXPECT_NE(mainframe.takeCommands().find("ME1_WIPE2 23"), std::string::npos) << "the size of the pattern";

        // The bus belongs to keyer 3 while that is in use.
        mainframe.set({CD_ME1, CTransi::INSTANCE}, CTransi::NonLayeredKey3, u8(1));
        look();
        press(BUS);
        look();
        EXPECT_FALSE(isLit(BUS));
        // The first BUS was refused and must not be remembered: the key has to be pressed again
        // once keyer 3 has let go.
        mainframe.set({CD_ME1, CTransi::INSTANCE}, CTransi::NonLayeredKey3, u8(0));
        look();
        press(BUS);
        look();
        EXPECT_TRUE(isLit(BUS));
    });
}

TEST_F(Masks, AreFoundByTheirKeyerOrByAnAddressOfTheirOwn)
{
    // No mainframe is needed, for the section works these numbers out from the address alone.
    // Keyer 0x21 and the mask's own address 0x81 lead to the same place: 5 is four places after
    // the 1 that belongs to the same keyer of M/E 1. -1 means that the address has no mask here.
    const Section section;
    EXPECT_EQ(section.GetDelegationFromCdCo({CD_ME2, 0x21}), 5);
    EXPECT_EQ(section.GetDelegationFromCdCo({CD_ME2, 0x81}), 5);
    EXPECT_EQ(section.GetDelegationFromCdCo({CD_PP, 0x84}), 16);
    EXPECT_EQ(section.GetDelegationFromCdCo({CD_PP, 0x27}), -1);
    EXPECT_EQ(section.GetDelegationFromCdCo({CD_HALF_ME, 0x20}), -1);
}
