// What the positioner moves, and how: with the joystick, the trackball and the keys beside them.

#include "com/core/database.h"
#include "com/effects/master.h"
#include "com/model/keyer.h"
#include "panel/areas/auto_delegation.h"
#include "panel/areas/panel_rows.h"
#include "panel/areas/positioner/positioner.h"
#include "panel/hardware/hardware.h"
#include "panel/hardware/model.h"
#include "panel/state/panel_state.h"
#include "tests/panel/story.h"
#include "tests/ticks.h"

#include <algorithm>

namespace {

// An address is only unique among controls of one kind: 0x5700 is the key H_LOCK for press(), the
// wheel X for turn() and the display NAME for line(). MIDDLE is where the joystick rests, and
// deflections are added to it.
constexpr Address H_LOCK = 0x5700, CENTRE = 0x5701, V_LOCK = 0x5702, MENU = 0x5703, LOCK = 0x5704, WIPE_1 = 0x5708,
                  WIPE_2 = 0x5709, X = 0x5700, Y = 0x5701, NAME = 0x5700, MIDDLE = 0x800;

// The parameter is the model alone; the switches come from the constructor, so a derived suite can
// set them without changing the list of models.
class Positioner : public PanelStory, public testing::WithParamInterface<int> {
protected:
    explicit Positioner(int switches = 0) : PanelStory(GetParam(), switches) {}

    // A target that is refused fails the test but doesn't end it, so later failures may just
    // follow from this one.
    static void choose(int target) { EXPECT_TRUE(CTrackballGroup::GetInstance()->choose(target)); }
};
INSTANTIATE_TEST_SUITE_P(On, Positioner, testing::Values(20));

// The same helpers with the switch for the joystick set. These tests run on models 20 and 30,
// those of Positioner on 20 only.
class Joystick : public Positioner {
protected:
    Joystick() : Positioner(JOYSTICK) {}
};
INSTANTIATE_TEST_SUITE_P(On, Joystick, testing::Values(20, 30));

}  // namespace

// The numbers are stored and other panels send them, so none may ever move.
TEST_P(Joystick, KeepsTheNumbersOfItsTargets)
{
    // Samples from the whole range of numbers. Object, option, name and the keyword of the X axis
    // are compared; the keywords of the other axes are not. The blanks in the names count.
    constexpr struct {
        int number;
        TCmdDestObj object;
        u8 keyword, option;
        const char* name;
    } CASES[] = {
        {0, {1, 0x10}, 0x14, 0, "   ME1 Wipe1    "},      {7, {0, 0x11}, 0x14, 0, "    PP Wipe2    "},
        {20, {0, 0x18}, 0x14, 0, "  PP Key Wipe 1 "},     {29, {2, 0x21}, 0x52, 0, "ME2 Key2 Cursor "},
        {45, {2, 0x21}, 0x52, 0, " ME2 Key2 Color "},     {67, {3, 0x23}, 0x85, 0, " ME3 Key4 Mask  "},
        {78, {0, 0x30}, 0x07, 0, " PP Paint Store "},     {91, {0, 0x20}, 0x0A, 0, " PP DSK1 ShdStor"},
        {95, {0x14, 1}, 0x06, 0, "VideoStore H-Pos"},     {97, {0x14, 3}, 0x06, 0, " Montage Proc2  "},
        {103, {0x1D, 0x15}, 0x19, 0, "RAM6 Play Offset"}, {113, {0x1D, 4}, 0x43, 0, "VTR4 control JOG"},
        {142, {0, 0xA1}, 0x02, 7, "P/P DPM1 Src Loc"},    {163, {0, 0xA1}, 0x9B, 0x1C, "P/P DPM1 Lig4Rot"},
        {230, {0, 0xB1}, 0x02, 7, "P/P DPMG Src Loc"},    {337, {1, 0xB1}, 0x03, 0x12, "ME1 DPMG Post Xf"},
        {436, {3, 0xA1}, 0x02, 7, "ME3 DPM1 Src Loc"},    {534, {0x20, 1}, 0x02, 0, "  Menu Cursor   "},
    };
    work([&](peer::Mainframe&) {
        for (const auto& [number, object, keyword, option, name] : CASES) {
            const Target& target = positioner::target(number);
            EXPECT_TRUE(target.object == object && target.keywords[AXIS_X] == keyword && target.option == option)
                << name;
            EXPECT_EQ(positioner::nameOf(number), name);
        }
        // Names outside the DVE must fill all 16 characters, also for the numbers that are not in
        // the samples.
        for (int number = 0; number < positioner::TARGETS; ++number)
            if (!positioner::isDve(number)) {
                EXPECT_EQ(positioner::nameOf(number).size(), 16u) << number;
            }
        EXPECT_EQ(positioner::labelOf(115, AXIS_Z), "C1Rot.Z:");
        EXPECT_EQ(positioner::labelOf(141, AXIS_Z), "C4TargS:");
        EXPECT_EQ(positioner::dveParameter(131, AXIS_X), 4);
    });
}

TEST_P(Positioner, MovesAWipe)
{
    constexpr int VIDEO_STORE = 95;
    work([&](peer::Mainframe& mainframe) {
        choose(0);
        look();
        EXPECT_TRUE(isLit(WIPE_1) && !isLit(WIPE_2));
        turn(X, 1);
        turn(Y, 1);
        const std::string moved = mainframe.takeCommands();
        // X was turned first, so its step has to come before that of Y.
        EXPECT_TRUE(moved.find("ME1_WIPE1 20 by ") < moved.find("ME1_WIPE1 21 by ")) << moved;

        press(H_LOCK);
        look();
        EXPECT_TRUE(isLit(H_LOCK));
        turn(X, 1);
        // The direction is locked, so turning the wheel must not even send a step of zero.
        EXPECT_EQ(mainframe.takeCommands(), "");
        press(CENTRE);
        EXPECT_EQ(mainframe.takeCommands(), "set ME1_WIPE1 22 = 02\n") << "only up and down is free";
        choose(VIDEO_STORE);
        press(CENTRE);
        EXPECT_EQ(mainframe.takeCommands(), "") << "it moves in the locked direction alone";
        // The horizontal lock is still on, as choosing another target hasn't released it. Together
        // with the vertical one nothing is left free, and the key for the centre sends nothing.
        choose(0);
        press(V_LOCK);
        press(CENTRE);
        EXPECT_EQ(mainframe.takeCommands(), "");
    });
}

// A keyer that is aligned takes the positioner for its cursor, and gives it back.
TEST_P(Positioner, ReturnsFromAKeyersCursor)
{
    work([&](peer::Mainframe& mainframe) {
        const auto now = [] { return CTrackballGroup::GetInstance()->GetDelegation(); };
        const TCmdDestObj keyer{CD_ME1, 0x20};
        // Any target away from the keyer would do; the number is what the positioner has to come
        // back to once the alignment ends.
        choose(300);
        mainframe.set(keyer, CKey::AutoAlign, u8{1});
        look();
        // The keyer must be aligning before this call, as that is what makes the change a
        // temporary one. Target 24 is its cursor, and the number from before is taken up again
        // when AutoAlign goes off.
        CAutoDelegation::DelegateToPositioner({keyer.cd, keyer.co, CKey::AutoCurPosH});
        EXPECT_EQ(now(), 24);
        mainframe.set(keyer, CKey::AutoAlign, u8{0});
        look();
        EXPECT_EQ(now(), 300);
        press(LOCK);
        // Asks for another target of the same keyer, and the number must stay at 300 although
        // nothing but the lock stands against it.
        CAutoDelegation::DelegateToPositioner({keyer.cd, keyer.co, CKey::MaskPosH});
        EXPECT_EQ(now(), 300) << "the operator has locked it";
        look();
        EXPECT_TRUE(isLit(LOCK));
    });
}

// The common channel moves the first one that the effect has; the joystick's depth grows away from the viewer.
TEST_P(Positioner, MovesEffects)
{
    work([&](peer::Mainframe& mainframe) {
        constexpr int SOURCE_OF_PP_1 = 142, POST_TRANSFORM_OF_PP = 239;
        CVideoObject* const master = CDataBase::GetInstance()->GetEntryVideoObject({CD_PP, CTEMaster::INSTANCE});
        master->store(master->row(CTEMaster::Enable)->place(), 0, 2);
        choose(POST_TRANSFORM_OF_PP);
        CTrackballGroup::GetInstance()->move(AXIS_X, 3);
        choose(SOURCE_OF_PP_1);
        CTrackballGroup::GetInstance()->move(AXIS_Z, 5);
        // The two moves are collected after one wait, so the expected text also fixes their order.
        taskDelay(2);
        EXPECT_EQ(mainframe.takeCommands(), "step TE_GLOBAL2 3 by 10 06 00\nstep TE_CHAN2 2 by 04 f6 ff\n")
            << "the first key isn't in the effect";
    });
}

TEST_P(Joystick, ShowsWhereAPictureOfTheDveIs)
{
    work([&](peer::Mainframe&) {
        constexpr int LOCATION_OF_CHANNEL_1 = 116;
        choose(LOCATION_OF_CHANNEL_1);
        look();
        EXPECT_EQ(line(NAME), "C1Loc.Z:   0.000");
    });
}

// After a start the positioner moves what a panel's menu shows.
TEST_P(Joystick, StandsOnTheMeOfTheMenuPanel)
{
    constexpr int WIPE_OF_ME1 = 0;
    work([&](peer::Mainframe&) {
        choose(WIPE_OF_ME1);
        followMenuPanel();
        const u8 shown = panelState().chosen.norvexYMPDelegation;
        // With a menu panel the positioner has left the M/E chosen above for the one shown;
        // without one it must stay on ME1.
        EXPECT_EQ(CTrackballGroup::GetInstance()->worksOn(0).cd, hasMenuPanel() ? shown : u8{CD_ME1});
        // If the menu showed ME1, following it and staying put would look the same, and the check
        // above would prove nothing.
        EXPECT_NE(shown, CD_ME1);
    });
}

TEST_P(Positioner, MovesTheSameParameterOfAnotherEffectAfterAStart)
{
    work([&](peer::Mainframe&) {
        constexpr Address EFFECT = 0x5706;
        constexpr int ROTATION_IN_ME2 = 344;
        // Written straight into the state, past choose(), so the section has had no chance to note
        // anything else about the target. The key has to work out from the number alone which
        // parameter it is.
        panelState().chosen.positionerDelegation = ROTATION_IN_ME2;  // all that a start finds
        press(EFFECT);
        EXPECT_EQ(positioner::nameOf(CTrackballGroup::GetInstance()->GetDelegation()), "P/P DPM1 Tgt Rot");
    });
}

// Runs on a single model, so it is a plain fixture for TEST_F without a parameter.
struct WithKeyWipeKey : PanelStory {
    WithKeyWipeKey() : PanelStory(MODEL) {}
    static constexpr int MODEL = 26;
};

TEST_F(WithKeyWipeKey, MovesTheWipeOfAKeyerThatHasOne)
{
    work([&](peer::Mainframe&) {
        constexpr Address KEY_WIPE = 0x5707;
        // Reading also resets, so each call tells only what was opened since the last one. That is
        // why the result is thrown away once before the key is pressed.
        const auto opened = [] { return CAutoDelegation::GetAndResetYMenuDelegation().id; };
        const auto target = [] { return positioner::nameOf(CTrackballGroup::GetInstance()->GetDelegation()); };
        CAutoDelegation().DelegateToKeyers({CD_PP, 0x21});
        opened();
        press(KEY_WIPE);
        EXPECT_EQ(target(), "  PP Key Wipe 2 ");
        EXPECT_EQ(opened(), MID_WIPES);
        CAutoDelegation().DelegateToExtKeyers({CD_PP, 0x25});
        const std::string before = target();
        press(KEY_WIPE);
        EXPECT_EQ(target(), before) << "an external keyer has no wipe";
        // The menu opens even though the target stays as it was.
        EXPECT_EQ(opened(), MID_WIPES);
    });
}

TEST_P(Positioner, MovesTheCursorOfTheTouchScreen)
{
    work([&](peer::Mainframe& mainframe) {
        // Target 7 is the second wipe of PP. It is what the positioner would return to if nobody
        // chose another M/E in the meantime.
        choose(7);
        press(MENU);
        look();
        EXPECT_TRUE(isLit(MENU) && !isLit(WIPE_2));
        hold(H_LOCK);
        look();
        EXPECT_TRUE(isLit(H_LOCK));
        release(H_LOCK);
        turn(X, 1);
        EXPECT_EQ(mainframe.takeCommands(), "") << "the mainframe has nothing to do with it";
        constexpr int WIPE_2_OF_ME1 = 1;
        // Called while the cursor is being moved, it changes what the positioner returns to: the
        // same wipe of the other M/E, so 7 becomes 1.
        CTrackballGroup::GetInstance()->DelegateME(CD_ME1);
        hold(MENU);  // back to the wipe
        EXPECT_EQ(CTrackballGroup::GetInstance()->GetDelegation(), WIPE_2_OF_ME1) << "he has gone on to another M/E";
        // While MENU is held, this key doesn't act as a lock: the target moves on from 1 to 2.
        press(H_LOCK);
        release(MENU);
        EXPECT_EQ(CTrackballGroup::GetInstance()->GetDelegation(), WIPE_2_OF_ME1 + 1) << "the next one";
    });
}

TEST_P(Joystick, MovesFasterTheFurtherItIsPushed)
{
    work([&](peer::Mainframe& mainframe) {
        choose(0);
        look();
        EXPECT_EQ(line(NAME), "   ME1 Wipe1");
        // Takes older commands away, waits, and counts the lines that have come since, one for
        // each command. Calls with the same number of ticks can be compared as speeds.
        const auto movedIn = [&](int ticks) {
            mainframe.takeCommands();
            taskDelay(ticks);
            return std::ranges::count(mainframe.takeCommands(), '\n');
        };
        move(0x5701, 0);
        EXPECT_LT(0, movedIn(50)) << "the first touch leads to the end";
        move(0x5701, MIDDLE);
        // Lets the movement of the last push run out, so that it isn't counted with the next one.
        taskDelay(10);
        // The first push is 250 from the middle and the next 1500, over the same time, so more
        // commands can only come from the greater deflection.
        move(0x5701, MIDDLE + 250);
        const auto slow = movedIn(200);
        move(0x5701, MIDDLE + 1500);
        const auto fast = movedIn(200);
        EXPECT_TRUE(0 < slow && slow < fast) << slow << " and " << fast;
        move(0x5701, MIDDLE);
        taskDelay(10);
        EXPECT_EQ(movedIn(200), 0);

        // Four short touches, each followed by a rest. If the remainders were kept, they could add
        // up to a step by the end.
        for (int touches = 0; touches < 4; ++touches) {
            move(0x5701, MIDDLE + 250);
            taskDelay(15);
            move(0x5701, MIDDLE);
            taskDelay(20);
        }
        EXPECT_EQ(mainframe.takeCommands(), "") << "touches that are too short for a step don't add up";

        move(0x5701, MIDDLE + 1500);
        mainframe.plug(false);
        // The panel must have noticed the loss before the joystick is let go; otherwise the
        // release would be an ordinary one.
        EXPECT_TRUE(waitFor(MINUTE, [&] { return !mainframe.waitForPanel(0); }));
        move(0x5701, MIDDLE);
        mainframe.plug(true);
        EXPECT_TRUE(mainframe.waitForPanel(MINUTE));
        EXPECT_EQ(movedIn(200), 0) << "let go while the mainframe was away";

        auto& hardware = *CControlpanelHardware::GetInstance();
        move(0x5701, MIDDLE + 1500);
        // The joystick is pushed before the test mode begins and released within it, so the return
        // to the user mode must not go on with the old deflection.
        hardware.SetTestMode(CControlpanelHardware::DISPLAY_TEST);
        move(0x5701, MIDDLE);
        hardware.SetTestMode(CControlpanelHardware::USER_MODE);
        EXPECT_EQ(movedIn(200), 0) << "let go in the test mode";
    });
}
