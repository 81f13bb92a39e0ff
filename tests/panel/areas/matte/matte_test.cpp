// What an operator does with the colours of backgrounds, keyers and wipes.

#include "com/model/color_background.h"
#include "com/model/keyer.h"
#include "panel/areas/matte/matte.h"
#include "panel/state/panel_state.h"
#include "tests/panel/story.h"

namespace {

using Section = CMatteGroup;
// HUE is a digipot and UP a key, which is why both can be 0x5600.
constexpr Address UP = 0x5600, DOWN = 0x5601, COLOUR_1 = 0x5602, COLOUR_2 = 0x5603, FLAT = 0x5604, WASH = 0x5605,
                  SPECIAL_WASH = 0x5606, ILLEGAL = 0x5607, HUE = 0x5600;
constexpr TCmdDestObj BACKGROUND{CD_COLOR_BACKGROUND, 1};

class Mattes : public PanelStory, public testing::WithParamInterface<int> {
protected:
    Mattes() : PanelStory(GetParam()) {}

    static u8& chosen() { return panelState().chosen.matteDelegation; }
    // Two displays of four characters make up one name, so a name such as " Color 1" keeps its
    // leading space.
    static std::string name() { return text(UP) + text(DOWN); }
};
INSTANTIATE_TEST_SUITE_P(On, Mattes, testing::Values(16, 20));

}  // namespace

TEST_P(Mattes, AreChosenWithTheArrows)
{
    work([&](peer::Mainframe&) {
        // UP from 51 comes round to the first colour background. The arrows stop only at places
        // that have a matte, which is why the next step is just expected to be higher, and not to
        // be exactly one more.
        chosen() = 51;
        press(UP);
        EXPECT_TRUE(Section::HasMatte(chosen()));
        const int first = chosen();
        press(UP);
        EXPECT_GT(chosen(), first);
        press(DOWN);
        look();
        EXPECT_EQ(chosen(), first);
        EXPECT_EQ(name(), " Color 1");

        // Held together they change other keys, and no matte.
        hold(UP);
        hold(DOWN);
        // This is read after both arrows have gone down, since each of them may have made a step
        // of its own before they were held together.
        const int before = chosen();
        press(COLOUR_2);
        EXPECT_EQ(chosen(), before);
        release(UP);
        release(DOWN);
    });
}

TEST_P(Mattes, HaveOneColourOrAWashOfTwo)
{
    work([&](peer::Mainframe& mainframe) {
        // Place 0 is COLBGD1. With FLAT there is always a colour that the digipots turn: the hue
        // is keyword 102 for the first colour and 106 for the second, so the keyword shows which
        // one is chosen.
        chosen() = 0;
        press(FLAT);
        look();
        mainframe.takeCommands();
        turn(HUE, 2);
        EXPECT_NE(mainframe.takeCommands().find("COLBGD1 102"), std::string::npos) << "the hue of the first colour";
        press(COLOUR_2);
        look();
        EXPECT_TRUE(isLit(COLOUR_2) && isLit(FLAT));
        EXPECT_FALSE(isLit(COLOUR_1));
        mainframe.takeCommands();
        turn(HUE, 2);
        EXPECT_NE(mainframe.takeCommands().find("COLBGD1 106"), std::string::npos) << "that of the second one";

        // The digipots turn what makes the wash, until a colour is chosen.
        press(WASH);
        look();
        EXPECT_TRUE(isLit(WASH));
        EXPECT_FALSE(isLit(FLAT) || isLit(COLOUR_1) || isLit(COLOUR_2));
        // Just the second colour is made illegal. While no colour is chosen the lamp stands for
        // both and lights up; with COLOUR_1 chosen it speaks of that one and goes dark.
        mainframe.set(BACKGROUND, CColorBackground::ColGen2Illegal, u8(1));
        look();
        EXPECT_TRUE(isLit(ILLEGAL)) << "either colour";
        press(COLOUR_1);
        look();
        EXPECT_TRUE(isLit(COLOUR_1) && isLit(WASH));
        EXPECT_FALSE(isLit(ILLEGAL)) << "the chosen one can be broadcast";
        // A change of the kind of wash drops the choice of a colour, so the digipots are back at
        // the wash itself.
        press(SPECIAL_WASH);
        look();
        EXPECT_TRUE(isLit(SPECIAL_WASH));
        EXPECT_FALSE(isLit(COLOUR_1));

        // Somebody else chooses a colour: the digipots turn that, and not what was chosen here for such a matte before.
        mainframe.set(BACKGROUND, CColorBackground::ColGenFloat, u8(Section::FLAT));
        look();
        EXPECT_TRUE(isLit(COLOUR_1) && isLit(FLAT));
        mainframe.takeCommands();
        turn(HUE, 2);
        EXPECT_NE(mainframe.takeCommands().find("COLBGD1 102"), std::string::npos) << "the hue of the first colour";
    });
}

TEST_P(Mattes, OfKeyersAreFoundByTheirKeyword)
{
    work([&](peer::Mainframe&) {
        // A keyer has two mattes, its fill and its border, so the address alone isn't enough: for
        // keyer 0x21 of M/E 1 the keyword makes the difference between 20 and 21.
        const Section section;
        EXPECT_EQ(section.GetDelegationFromCdCo({CD_ME1, 0x21, CKey::ColFillLimit}), 20);
        EXPECT_EQ(section.GetDelegationFromCdCo({CD_ME1, 0x21, CKey::ColBorderLimit}), 21);
        EXPECT_EQ(section.GetDelegationFromCdCo({CD_ME2, 0x11, CKey::ColBorderLimit}), 47);
        EXPECT_EQ(section.GetDelegationFromCdCo({CD_HALF_ME, 0x20}), -1);
        // The mask removes the section from the address, since command() takes the number of the
        // key within it. Place 20 is the fill found above.
        EXPECT_FALSE(section.command(SPECIAL_WASH & 0xFF, 20)) << "a keyer has none";
        EXPECT_FALSE(section.command(WASH & 0xFF, 15)) << "a keyer outside has one colour";
    });
}
