// What a studio sets up on the touch screen, told by what is touched there and what the mainframe answers.
#include "com/messages/warning_dialog.h"
#include "panel/state/assignment.h"
#include "tests/menu/pages/running_menu.h"

namespace {

class Configuration : public RunningMenu {
protected:
    static void choose(std::string_view text)
    {
        hand::touch(text);
        hand::touch("OK");
    }
    static std::size_t placeOf(std::string_view text) { return hand::screen().find(text); }
};

}  // namespace

TEST_F(Configuration, AuxBusTakesAnInput)
{
    operate([](peer::Mainframe& mainframe) {
        open(MID_AUX);
        hand::touch("Modify");
        choose("IN88");
        EXPECT_EQ(mainframe.takeCommands(), "set AUXBUS1 1 = 88\n");
        EXPECT_TRUE(hand::sees("IN88"));
        mainframe.set({CD_AUX_BUS, 1}, 2, u32(5));  // nobody can change it from now on
        look();
        EXPECT_TRUE(hand::sees("IN88 (perm)")) << hand::screen();
        EXPECT_FALSE(hand::canTouch("Modify"));
    });
}

TEST_F(Configuration, SubstitutionTableIsSortedByItsInputs)
{
    operate([](peer::Mainframe& mainframe) {
        open(MID_CONFIG_SUBSTAB);
        const auto add = [](std::string_view input, std::string_view substitute) {
            hand::touch("Add\nSubst.");
            choose(input);
            choose(substitute);
        };
        add("IN05", "IN02");
        add("IN01", "IN09");
        EXPECT_GT(placeOf("IN01"), placeOf("IN05")) << "the screen is read from its end";
        hand::touch("Modify\nSubst.");
        EXPECT_TRUE(hand::sees("Select new input substitution for IN01"));
        choose("none");
        EXPECT_FALSE(hand::sees("IN01"));
        mainframe.takeCommands();
        hand::touch("Rename\nTable");
        hand::type("Studio");
        EXPECT_TRUE(hand::sees("Config - Substab 1 (\"Studio\")")) << hand::screen();
    });
}

// Each of these asks in a dialog, and shows what the mainframe has made of the answer.
TEST_F(Configuration, ChoicesOfSeveralParts)
{
    operate([](peer::Mainframe& mainframe) {
        open(MID_CONFIG_AUX_COUPLE);
        hand::touch("Modify\nBus");
        choose("ME1");
        choose("Preset");
        EXPECT_TRUE(hand::sees("ME1 Preset")) << hand::screen();
        hand::touch("Modify\nSubstab");
        choose("3 - ");
        EXPECT_TRUE(hand::sees("3 - ")) << hand::screen();

        open(MID_CONFIG_GPO);
        hand::touch("Modify");
        hand::touch("green");
        choose("Input 1");
        EXPECT_TRUE(hand::sees("green")) << hand::screen() << mainframe.takeCommands();

        open(MID_CONFIG_TALLY_IN);
        hand::touch("Modify\nRed");
        EXPECT_TRUE(hand::sees("active")) << hand::screen();

        open(MID_CONFIG_HV_BLANKING);
        hand::touch("Modify");
        EXPECT_TRUE(hand::sees("blanked")) << hand::screen();
    });
}

// Keys that already select an input move on to make room for another one.
TEST_F(Configuration, SourceKeysMakeRoom)
{
    operate([](peer::Mainframe&) {
        const CAssign& keys = *CAssign::GetInstance();
        const auto inputs = [&] {
            std::array<u8, 3> first{};
            for (int key = 0; key < 3; ++key)
                first[static_cast<std::size_t>(key)] = keys.GetInput(CAssign::DEFAULT, CAssign::placeOf(1 + key));
            return first;
        };
        open(MID_CONFIG_CP_ASSIGN);
        const auto before = inputs();
        hand::touch("Insert");
        EXPECT_EQ(inputs()[1], before[0]);
        EXPECT_EQ(inputs()[2], before[1]);
        hand::touch("Delete");
        EXPECT_EQ(inputs(), before);
        hand::touch("Assign None");
        hand::touch("Assign None");
        EXPECT_EQ(inputs()[1], 255) << "the next key is selected";
    });
}

class SystemPages : public RunningMenu {};

TEST_F(SystemPages, TellThatTheMainframeIsGone)
{
    operate([](peer::Mainframe& mainframe) {
        open(MID_CONFIG_MISC);
        mainframe.plug(false);
        EXPECT_TRUE(hand::waitFor("No Connection")) << hand::screen();
        EXPECT_FALSE(hand::canTouch("Keyers"));
        mainframe.plug(true);
        EXPECT_TRUE(hand::waitFor("Config - Miscellaneous", 60)) << hand::screen();
    });
}

TEST_F(SystemPages, AQuestionStaysUntilItIsAnswered)
{
    operate([](peer::Mainframe& mainframe) {
        open(MID_CONFIG_MISC);
        const auto ask = [](int choices) {
            CWarningDialog question;
            question.New(1, "WARNING!", "Environment was not stored", "Nobody knows why.");
            for (int choice = 1; choice <= choices; ++choice) {
                const u8 command[]{1 << 5 | 4, CD_AUX_BUS, static_cast<u8>(choice), 1, 7};
                question.AddChoice("choice " + std::to_string(choice), "takes it", command);
            }
            question.Execute(CIPAddress::GetInstance()->MyAddress());
            taskDelay(100);
        };
        ask(4);
        EXPECT_TRUE(hand::sees("Environment was not stored")) << hand::screen();
        EXPECT_TRUE(hand::sees("choice 4"));
        open(MID_HOME);
        EXPECT_TRUE(hand::sees("choice 4")) << "somebody waits for the answer";
        mainframe.takeCommands();
        hand::touch("choice 2");
        EXPECT_TRUE(hand::waitFor("Config - Miscellaneous", 5)) << hand::screen();

        ask(0);
        EXPECT_TRUE(hand::sees("Environment was not stored"));
        open(MID_AUX);
        EXPECT_TRUE(hand::sees("Aux 1")) << "a message can be left";
    });
}
