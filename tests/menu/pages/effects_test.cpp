// What the operator does with the effects of an M/E on the touch screen, and what the mainframe makes of it.
#include "com/effects/channel.h"
#include "com/effects/master.h"
#include "menu/controls/menu_page.h"
#include "menu/pages/pages.h"
#include "menu/params/worked_on.h"
#include "panel/areas/auto_delegation.h"
#include "panel/areas/positioner/positioner.h"
#include "panel/state/panel_state.h"
#include "platform/electronics/front_panel.h"
#include "platform/graphics/screen.h"
#include "tests/menu/pages/running_menu.h"

namespace {

// The effects master of ME1, through which these tests report values as the mainframe would. In
// the recorded commands it appears as ME1_TE_MASTER1.
constexpr TCmdDestObj ME1_EFFECTS{CD_ME1, CTEMaster::INSTANCE};

// Shared start of the tests about effects. The running menu, its hand and the peer mainframe come
// from RunningMenu.
class Effects : public RunningMenu {
protected:
    // Puts the menu on ME1 and on the home page, so that a page opened afterwards is about the
    // effects of this M/E. The tests call it before they open a page or delegate a key.
    static void workOnME1()
    {
        workOn(Last::ME, CD_ME1);
        open(MID_HOME);
    }
};

}  // namespace

// Follows the register number in both directions: a number reported by the mainframe turns the
// live page, and a touch sends a number. The second half runs the effect and looks at which
// channel gets the command.
TEST_F(Effects, AreRecalledAndRunInLiveMode)
{
    operate([](peer::Mainframe& mainframe) {
        workOnME1();
        // The register is reported before the page is opened, so the page has to find its group by
        // itself. The groups hold twenty effects, and 47 lies in 40 - 59.
        mainframe.set(ME1_EFFECTS, CTEMaster::RecallRegister, u8{47});
        home().ToggleLiveMode();
        open(MID_DPM);
        EXPECT_EQ(title(), "ME1 DPM");
        EXPECT_TRUE(isPressed("40 - 59"));
        EXPECT_TRUE(isPressed("47: -")) << hand::screen();
        // Throws away what opening the page has sent. Otherwise those commands would turn up in
        // the next comparison.
        mainframe.takeCommands();
        // Turning to another group recalls nothing. It only changes which effects are on offer.
        hand::touch("60 - 79");
        EXPECT_EQ(commandsTo(mainframe), "");
        mainframe.set(ME1_EFFECTS, CTEMaster::RecallRegister, u8{47});
        look();
        EXPECT_TRUE(isPressed("60 - 79")) << "the same effect again doesn't lead away";
        hand::touch("0 - 19");
        // The command of this touch is not compared until after effect 80 has been reported. The
        // expected text there shows that the report itself sent nothing.
        hand::touch("12: ");
        EXPECT_TRUE(isPressed("12: "));
        mainframe.set(ME1_EFFECTS, CTEMaster::RecallRegister, u8{80});
        look();
        EXPECT_TRUE(isPressed("80: ")) << hand::screen();
        EXPECT_EQ(commandsTo(mainframe), "set ME1_TE_MASTER1 1 = 12\n");
        // Effect 85 stands in the sixth place of its group, as effect 5 does in 0 - 19. As the
        // page has just turned without the operator, this first touch is dropped, and only the
        // second one recalls 85.
        hand::touch("85: ");
        EXPECT_EQ(commandsTo(mainframe), "") << "he has reached for effect 5, which stood there";
        hand::touch("85: ");
        EXPECT_EQ(commandsTo(mainframe), "set ME1_TE_MASTER1 1 = 85\n");

        // 0xC is binary 1100, so channels 3 and 4 take part. Play then goes to ME1_TE_CHAN3, the
        // lowest of them, and not to channel 1.
        mainframe.set(ME1_EFFECTS, CTEMaster::Enable, u16{0xC});
        look();
        // Four touches lead to three commands: one to the channel and two to the master. They are
        // compared together, so their order counts too.
        hand::touch("Play");
        hand::touch("Auto\nRun");
        hand::touch("As\nSaved");
        hand::touch("Parallel");
        EXPECT_EQ(commandsTo(mainframe), "set ME1_TE_CHAN3 65 = 1\n"
                                         "set ME1_TE_MASTER1 9 = 1\n"
                                         "set ME1_TE_MASTER1 62 = 2\n");
        EXPECT_TRUE(isPressed("Auto\nRun"));
        // 0xF0 is not zero, but the bits of channels 1 to 4 are clear in it. Play must look at
        // those bits and not just at whether the mask is empty.
        mainframe.set(ME1_EFFECTS, CTEMaster::Enable, u16{0xF0});
        look();
        EXPECT_FALSE(hand::canTouch("Play")) << "no channel takes part";
        // Toggles a second time, which undoes the toggle at the start of the test.
        home().ToggleLiveMode();
    });
}

// Takes one effect from its creation in register 3 through naming and copying to register 5, where
// it is locked. The steps build on each other: the later ones need the name, the copy and the
// place left by the earlier ones.
TEST_F(Effects, AreNamedCopiedAndLocked)
{
    operate([](peer::Mainframe& mainframe) {
        workOnME1();
        open(MID_DPM);
        hand::touch("Timeline");
        hand::touch("Save\nRecall");
        EXPECT_EQ(title(), "ME1 DPM - Timeline");
        // Before a register is chosen there is nothing to save and no priority to use, so both
        // buttons have to be dead.
        EXPECT_FALSE(hand::canTouch("Use\nPrio."));
        EXPECT_FALSE(hand::canTouch("Save /\nDiscard"));

        hand::touch(" 3");
        hand::touch("Create\nNew");
        // Triggers the insertion directly through the parameter instead of a button of this page.
        // The page must notice the edit all the same and block a new effect until the changes are
        // saved or discarded.
        CYMParameter({MOT_TEMASTER, CTEMaster::InsertAfter}).Trigger();
        look();
        EXPECT_FALSE(hand::canTouch("Create\nNew")) << "another effect would take its place";
        hand::touch("Save /\nDiscard");
        hand::touch("Save\nChanges");
        EXPECT_TRUE(hand::sees("Effect 3")) << hand::screen();
        // The literal is split after the dots because a hexadecimal escape takes in as many hex
        // digits as follow. Joined, \xB7 and 2 would be read as \xB72. G is no hex digit, so it
        // can stay in the last piece.
        EXPECT_TRUE(hand::sees("1\xB7"
                               "2\xB7"
                               "3\xB7"
                               "4\xB7G"))
            << hand::screen();
        EXPECT_EQ(commandsTo(mainframe), "set ME1_TE_MASTER1 1 = 3\n"
                                         "event ME1_TE_MASTER1 24\n"
                                         "set ME1_TE_MASTER1 37 = 0\n");

        hand::touch("Modify");
        hand::touch("Rename");
        hand::type("SPIN");
        EXPECT_TRUE(hand::sees("SPIN")) << hand::screen();
        hand::touch("Modify");
        hand::touch("Rename");
        // This entry is refused before anything is sent. The commands compared below hold a single
        // name.
        hand::type("-");
        EXPECT_TRUE(hand::sees("SPIN")) << "a minus stands for an empty register";
        hand::touch("Modify");
        // Paste does send its command, with ff ff in place of a source and 01 03 as the
        // destination. The effect in register 3 must keep its name after it.
        hand::touch("Paste");
        EXPECT_TRUE(hand::sees("SPIN")) << "nothing has been copied yet";
        hand::touch("Modify");
        EXPECT_FALSE(hand::canTouch("Swap")) << "with which one?";
        hand::touch("Copy");
        // The name goes out as register 03, length 04 and the letters of SPIN. In the two events
        // the first pair of bytes after the code is the source and the second pair the
        // destination; Paste has no source yet and Copy no destination, which is why each of them
        // has one ff ff.
        EXPECT_EQ(commandsTo(mainframe), "set ME1_TE_MASTER1 58 = 03 04 53 50 49 4e\n"
                                         "event ME1_TE_MASTER1 30: 04 ff ff 01 03\n"
                                         "event ME1_TE_MASTER1 30: 01 01 03 ff ff\n");
        // Touching this empty register only chooses it. No recall of 5 is among the commands
        // compared at the end.
        hand::touch(" 5");
        EXPECT_TRUE(hand::canTouch("Create\nNew"));
        hand::touch("Modify");
        EXPECT_FALSE(hand::canTouch("Delete"));
        // Possible now because Copy has remembered register 3. The event carries both places, 01
        // 03 and 01 05, and the effect that was in 3 can then be recalled from 5.
        hand::touch("Swap");
        EXPECT_TRUE(hand::canTouch("Recall")) << "it lies here now";
        // The lock belongs to the chosen register, hence the index in 41[5]. It has to block
        // playing options such as the priority and the loop as well as the changes in the Modify
        // menu.
        hand::touch("Lock\nEffect");
        EXPECT_FALSE(hand::canTouch("Use\nPrio."));
        EXPECT_FALSE(hand::canTouch("off")) << "its loop";
        hand::touch("Modify");
        for (const char* const change : {"Rename", "Delete", "Cut", "Paste", "Swap"})
            EXPECT_FALSE(hand::canTouch(change)) << change;
        // Undo stays available although the effect is locked. It needs no register, so both pairs
        // of its event are ff ff.
        hand::touch("Undo");
        EXPECT_EQ(commandsTo(mainframe), "event ME1_TE_MASTER1 30: 08 01 03 01 05\n"
                                         "set ME1_TE_MASTER1 41[5] = 1\n"
                                         "event ME1_TE_MASTER1 30: 10 ff ff ff ff\n");
    });
}

// Checks which values the knobs get when a page is opened at a certain group, and that the group
// is kept while the operator moves between related pages.
TEST_F(Effects, LieOnTheKnobs)
{
    using Kw = CTECommonVidObj::Kw;
    // True if a knob turns the given value. Keyword and index are both compared, because source
    // and target have rotations of their own. Knobs count from 0, so knob 1 is the second one and
    // carries the Y axis here.
    const auto turns = [](int knob, Kw kw, int index) {
        const auto& knobs = panelState().now.digipots;
        return knobs.kw[knob] == kw && knobs.fifth[knob] == index;
    };
    operate([&](peer::Mainframe& mainframe) {
        workOnME1();
        workOn(Last::TRANSFORM_CHANNEL, 0xA1);
        // Opens the page at group 4, its rotation. The change is a delayed one, so look() comes
        // before the knobs are read.
        home().GotoDialogDelayed(MID_DPM_LOCATE_SOURCE, BY_OPERATOR, 4);
        look();
        EXPECT_TRUE(turns(1, Kw::SourceParams, CTECommonVidObj::SOURCE_ROTATION_Y)) << "about its own axis";
        hand::touch("Target");
        look();
        EXPECT_TRUE(turns(1, Kw::TargetParams, CTECommonVidObj::ROTATION_Y)) << "the same group stays open";
        // Skew and Locate switch between two sets of groups. Going back to Locate must bring up
        // the rotation of the target again and not the first group of the page.
        hand::touch("Skew\n+ ...");
        look();
        EXPECT_TRUE(turns(1, Kw::FrameParams, CTECommonVidObj::SKEW_Y));
        hand::touch("Locate\n+ ...");
        look();
        EXPECT_TRUE(turns(1, Kw::TargetParams, CTECommonVidObj::ROTATION_Y)) << "as it was left";

        constexpr u8 MODULATION = 3;
        // The mode has to be set before the page is opened, since it decides which values there
        // are.
        mainframe.set({CD_ME1, 0xA1}, Kw::WarpMode, MODULATION);
        open(MID_DPM_YURL);
        // Knobs 0, 1 and 2 must carry components 1, 2 and 3. The component index counts from 1,
        // and no knob is spent on the mode or the pattern.
        for (int knob = 0; knob < 3; ++knob)
            EXPECT_TRUE(turns(knob, Kw::ModHorAmpFreqPhase, knob + 1)) << "its mode and pattern have none";
    });
}

// What was open for want of anything else, or only for a moment, isn't what the operator comes back to.
TEST_F(Effects, ComeBackWithTheValuesThatWereChosen)
{
    using Kw = CTECommonVidObj::Kw;
    // Looks at the first knob only. That is enough to tell which group is open, because the groups
    // compared here differ in its keyword or index.
    const auto isTurned = [](Kw kw, int index) {
        return panelState().now.digipots.kw[0] == kw && panelState().now.digipots.fifth[0] == index;
    };
    // Opens a page at a group as if the operator had chosen it, and lets the menu catch up before
    // the knobs are read.
    const auto openPart = [](int page, int group) {
        home().GotoDialogDelayed(page, BY_OPERATOR, group);
        look();
    };
    operate([&](peer::Mainframe& mainframe) {
        constexpr int CURVE_OF_LIGHTS = 7, POSITION_OF_RIPPLE = 16;
        constexpr u8 KEY_1 = 0xA1, GLOBAL = 0xB1, OFF = 0, RIPPLE = 5;
        workOnME1();
        workOn(Last::TRANSFORM_CHANNEL, KEY_1);
        open(MID_DPM_LIGHTING);
        openPart(MID_DPM_LIGHTING, CURVE_OF_LIGHTS);
        EXPECT_TRUE(isTurned(Kw::AmbientShadingPath, 1));
        // Changing the light closes the curve, and the first knob gets the colour values back.
        hand::touch("Light 1");
        hand::touch("Light 2");
        EXPECT_TRUE(isTurned(Kw::AmbientHueSatBrightIntensity, 1)) << "another light";
        openPart(MID_DPM_LIGHTING, CURVE_OF_LIGHTS);
        // Goes to the second key while the curve of the first is open. The curve isn't carried
        // over.
        workOn(Last::TRANSFORM_CHANNEL, KEY_1 + 1);
        look();
        EXPECT_TRUE(isTurned(Kw::AmbientHueSatBrightIntensity, 1)) << "lights of another key";
        workOn(Last::TRANSFORM_CHANNEL, KEY_1);
        openPart(MID_DPM_LIGHTING, CURVE_OF_LIGHTS);
        // Leaves the lighting with its curve open and opens a curve on the transform page too.
        // Coming back to either page must then show its ordinary values, since a curve counts as
        // open only for a moment.
        open(MID_DPM_TRANSFORM);
        screen::tap(310 + 140 + 30, 50 + 180 + 30);  // the curve
        look();
        EXPECT_TRUE(isTurned(Kw::LocatePath, 1));
        open(MID_DPM_LIGHTING);
        EXPECT_TRUE(isTurned(Kw::AmbientHueSatBrightIntensity, 1));
        open(MID_DPM_TRANSFORM);
        EXPECT_TRUE(isTurned(Kw::SourceParams, CTECommonVidObj::SOURCE_LOCATE_X));

        // The global object has only the perspective under Skew, so that group is opened for it.
        // Back on key 1 the same button must lead to the skew, which shows that the perspective
        // was not remembered as a choice.
        workOn(Last::TRANSFORM_CHANNEL, GLOBAL);
        look();
        hand::touch("Skew\n+ ...");
        EXPECT_TRUE(isTurned(Kw::TargetParams, CTECommonVidObj::PERSPECTIVE_X))
            << "a global object has nothing else there";
        workOn(Last::TRANSFORM_CHANNEL, KEY_1);
        look();
        hand::touch("Locate\n+ ...");
        hand::touch("Skew\n+ ...");
        EXPECT_TRUE(isTurned(Kw::FrameParams, CTECommonVidObj::SKEW_X));

        mainframe.set({CD_ME1, KEY_1}, Kw::WarpMode, RIPPLE);
        open(MID_DPM_YURL);
        openPart(home().GetCurrentDlgID(), POSITION_OF_RIPPLE);
        EXPECT_FALSE(hand::sees("Ripple Pattern"));
        // Switching the mode off takes the open group away, and switching it on again must not
        // bring the group back. The look() in between is needed for the page to see the mode go
        // off; otherwise it would find only the ripple it already had.
        for (const u8 mode : {OFF, RIPPLE}) {
            mainframe.set({CD_ME1, KEY_1}, Kw::WarpMode, mode);
            look();
        }
        EXPECT_TRUE(hand::sees("Ripple Pattern")) << hand::screen();
    });
}

// Walks through the positioner targets of ME1, numbers 240 to 253, and delegates the menu to the
// page and part that the table names for each. The first knob must then hold the same keyword and
// first component that the positioner moves.
TEST_F(Effects, ComeToTheKnobsWithThePositioner)
{
    constexpr int FIRST_OF_ME1 = 240, PARAMETERS = 14;  // the lights are off
    operate([](peer::Mainframe&) {
        workOnME1();
        for (int number = FIRST_OF_ME1; number < FIRST_OF_ME1 + PARAMETERS; ++number) {
            const auto [cd, co] = positioner::target(number).object;
            const positioner::EffectParameter& moved = positioner::effectParameter(number);
            CAutoDelegation::DelegateToYMenu({cd, co, moved.menuPage, moved.menuPart});
            look();
            const auto& knobs = panelState().now.digipots;
            // The conversions to int make the values print as numbers in a failure message. A byte
            // would be written as a character.
            EXPECT_TRUE(knobs.kw[0] == moved.keyword && knobs.fifth[0] == moved.components[0])
                << moved.name << ": " << int{knobs.kw[0]} << ' ' << int{knobs.fifth[0]};
        }
    });
}

// The opposite direction of the test before: opening a group in the menu leads the positioner
// there. A group that has nothing to move must leave the positioner where it is.
TEST_F(Effects, GiveThePositionerWhatIsOpened)
{
    operate([](peer::Mainframe&) {
        constexpr int BAR = 2, POSITION = 1, ROTATION = 2, CURVE = 7;  // a light that can be moved and turned
        // Opens a group of the lighting page and names what the positioner moves afterwards. Some
        // calls below ignore the name and only want the group opened.
        const auto moved = [](int group) {
            home().GotoDialogDelayed(MID_DPM_LIGHTING, BY_OPERATOR, group);
            look();
            return positioner::nameOf(panelState().chosen.positionerDelegation);
        };
        workOnME1();
        workOn(Last::TRANSFORM_CHANNEL, 0xA1);
        // The type is set first because it decides whether the light has a position and a rotation
        // at all.
        CYMParameter({.type = MOT_TECHAN, .kw = CTECommonVidObj::Light1, .index = CTECommonVidObj::LIGHT_TYPE})
            .SetIntValue(BAR);
        look();
        EXPECT_EQ(moved(POSITION), "ME1 DPM1 Lig1Pos");
        EXPECT_EQ(moved(ROTATION), "ME1 DPM1 Lig1Rot");
        hand::touch("Light 1");
        hand::touch("Light 2");
        look();
        EXPECT_EQ(positioner::nameOf(panelState().chosen.positionerDelegation), "ME1 DPM1 Lig1Rot") << "it is off";
        // Returns to the first light and its rotation, so that the next part starts from a known
        // group once the second light has a type as well.
        hand::touch("Light 2");
        hand::touch("Light 1");
        moved(ROTATION);
        CYMParameter({.type = MOT_TECHAN, .kw = CTECommonVidObj::Light2, .index = CTECommonVidObj::LIGHT_TYPE})
            .SetIntValue(BAR);
        // The curve has nothing for the positioner. On the way to the second light the page must
        // go back to the rotation chosen before it, hence Lig2Rot.
        moved(CURVE);
        hand::touch("Light 1");
        hand::touch("Light 2");
        look();
        EXPECT_EQ(positioner::nameOf(panelState().chosen.positionerDelegation), "ME1 DPM1 Lig2Rot")
            << "also from the curve of the first one";

        // Somebody leads it elsewhere, and the page that is shown takes it back.
        constexpr int SPIN = 6;
        // Delegates the positioner to key 3 while the page stays on key 1, and returns the object
        // it has then. The caller can so check that it really left before a touch fetches it back.
        const auto leadAway = [] {
            CAutoDelegation::DelegateToPositioner({CD_ME1, 0xA3, CTECommonVidObj::TargetParams});
            look();
            return positioner::target(panelState().chosen.positionerDelegation).object;
        };
        const auto now = [] { return positioner::target(panelState().chosen.positionerDelegation).object; };
        home().GotoDialogDelayed(MID_DPM_LOCATE_SOURCE, BY_OPERATOR, SPIN);
        look();
        EXPECT_EQ(now(), (TCmdDestObj{CD_ME1, 0xA1}));
        EXPECT_EQ(leadAway(), (TCmdDestObj{CD_ME1, 0xA3}));
        hand::touch("Locate\n+ ...");
        EXPECT_EQ(now(), (TCmdDestObj{CD_ME1, 0xA1}));
        leadAway();
        // Opens the choice of axes by its position on the screen, at 350, 180. Choosing Z there
        // counts as working on the page, so the positioner returns to key 1.
        screen::tap(310 + 10 + 30, 50 + 100 + 30);  // which axes of the spin a path is for
        hand::touch("Z");
        EXPECT_EQ(now(), (TCmdDestObj{CD_ME1, 0xA1}));
    });
}

// The page goes on to another key when a colleague takes its own one out of the effect, and comes back with it.
TEST_F(Effects, TakeThePositionerAlong)
{
    operate([](peer::Mainframe& mainframe) {
        // Reports which keys are in the effect and tells the page's title together with what the
        // positioner really moves. In the mask, bit 0 stands for key 1, so 0b0011 means keys 1 and
        // 2.
        const auto movedWhileUsing = [&](u16 keys) {
            mainframe.set(ME1_EFFECTS, CTEMaster::Enable, keys);
            look();
            const CTrackballGroup& moved = *CTrackballGroup::GetInstance();
            return title() + ", " + positioner::nameOf(moved.GetDelegation());
        };
        workOnME1();
        workOn(Last::TRANSFORM_CHANNEL, 0xA2);
        home().GotoDialogDelayed(MID_DPM_LOCATE_TARGET, BY_OPERATOR, 1);
        EXPECT_EQ(movedWhileUsing(0b1111), "ME1 DPM - Key 2 - Transform, ME1 DPM2 Tgt Loc");
        // Key 2 drops out, so page and positioner both go to key 1. With the next mask they return
        // together, because the operator's own choice was key 2.
        EXPECT_EQ(movedWhileUsing(0b0001), "ME1 DPM - Key 1 - Transform, ME1 DPM1 Tgt Loc");
        EXPECT_EQ(movedWhileUsing(0b0011), "ME1 DPM - Key 2 - Transform, ME1 DPM2 Tgt Loc");
        movedWhileUsing(0b0001);
        hand::touch("Locate\n+ ...");  // the positioner is given to the key that stands there now
        EXPECT_EQ(movedWhileUsing(0b0011), "ME1 DPM - Key 2 - Transform, ME1 DPM2 Tgt Loc");

        // The panel's M/E key leads it to the third key of the other M/E. The page has been at the second one there.
        constexpr electronics::Address ME_3{0x5B22};
        workOn(Last::ME, CD_PP);
        mainframe.set(TCmdDestObj{CD_PP, CTEMaster::INSTANCE}, CTEMaster::Enable, u16{0b0100});
        open(MID_DPM_TRANSFORM);
        // Presses and releases the key, with a look() after each so that the menu handles both
        // changes one by one.
        for (const bool isDown : {true, false}) {
            electronics::frontPanel().key(ME_3, isDown);
            look();
        }
        EXPECT_EQ(title(), "ME3 DPM - Key 2 - Transform");
        EXPECT_EQ(positioner::nameOf(CTrackballGroup::GetInstance()->GetDelegation()), std::string("ME3 DPM2 Tgt Loc"));
    });
}

// Its buttons look the same for the other key. Who goes there himself knows what he touches.
TEST_F(Effects, ChangeNoKeyThatHasJustComeByItself)
{
    operate([](peer::Mainframe& mainframe) {
        constexpr const char* BUTTON = "Drop\nShadow\nOn";
        workOnME1();
        workOn(Last::TRANSFORM_CHANNEL, 0xA1);
        open(MID_DPM_DROP_SHADOW);
        taskDelay(100);
        // Takes key 1 out and leaves keys 3 and 4. The page moves on to key 3, the lowest one
        // left.
        mainframe.set(ME1_EFFECTS, CTEMaster::Enable, u16{0b1100});
        look();
        EXPECT_NE(title().find("Key 3"), std::string::npos) << title();
        mainframe.takeCommands();
        hand::touch(BUTTON);
        EXPECT_EQ(commandsTo(mainframe), "") << "he has reached for key 1";
        hand::touch(BUTTON);
        EXPECT_EQ(commandsTo(mainframe), "set ME1_TE_CHAN3 52 = 1\n");
        // Here the operator himself goes to key 4. Nothing has changed behind his back, so the
        // first touch already counts.
        delegate(Last::TRANSFORM_CHANNEL, 0xA4);
        look();
        hand::touch(BUTTON);
        EXPECT_EQ(commandsTo(mainframe), "set ME1_TE_CHAN4 52 = 1\n");
    });
}

// Follows the gang, the keys edited together, as a bit mask with key 1 in bit 0. The point is who
// may change it: leaving one's own gang dissolves it, while one made by a colleague is left alone.
TEST_F(Effects, AreEditedTogether)
{
    operate([](peer::Mainframe& mainframe) {
        // Key numbers 1 to 4 become the channels 0xA1 to 0xA4.
        const auto pressKeyAtPanel = [](u8 key) {
            CAutoDelegation::DelegateToYMenu({CD_ME1, static_cast<u8>(0xA0 + key), MID_DPM_TRANSFORM});
            look();
        };
        workOnME1();
        pressKeyAtPanel(1);
        mainframe.set(ME1_EFFECTS, CTEMaster::GangEditMask, u16{3});
        look();
        // The digits after the dots are written as \x32 and \x34, since a plain 2 or 4 would be
        // read as part of the escape before it.
        hand::touch("Key 1\n1\xB7\x32");
        hand::touch("Key 4");
        hand::touch("OK");
        EXPECT_TRUE(hand::sees("Key 4\n1\xB7\x32\xB7\x34")) << hand::screen();
        // Key 2 belongs to the gang, so going there sends nothing more. The only command is the
        // one from OK: keys 1, 2 and 4 give 1 + 2 + 8 = 11.
        pressKeyAtPanel(2);
        EXPECT_EQ(commandsTo(mainframe), "set ME1_TE_MASTER1 38 = 11\n");
        // Key 3 is outside the gang. The mask becomes 4, which is key 3 alone.
        pressKeyAtPanel(3);
        EXPECT_EQ(commandsTo(mainframe), "set ME1_TE_MASTER1 38 = 4\n") << "another key leaves the gang behind";
        mainframe.set(ME1_EFFECTS, CTEMaster::GangEditMask, u16{1});
        look();
        EXPECT_FALSE(hand::sees("Key 3\n1"));
        // This gang of keys 1 and 2 is reported while key 3 is worked on. The operator was never
        // in it, so going on to key 4 must not touch the mask.
        mainframe.set(ME1_EFFECTS, CTEMaster::GangEditMask, u16{3});
        look();
        open(MID_DPM_DROP_SHADOW);
        pressKeyAtPanel(4);
        EXPECT_EQ(commandsTo(mainframe), "") << "that of a colleague stays";
    });
}

TEST_F(Effects, AreEditedForAllKeysWhereThatIsAllowed)
{
    operate([](peer::Mainframe&) {
        workOnME1();
        const struct {
            int page;
            bool hasGlobal;
            int ok;
        } cases[]{{MID_DPM_TRANSFORM, true, 220}, {MID_DPM_DROP_SHADOW, false, 120}};
        // The popup is wider where the global object is offered, and OK moves from 120 to 220. The
        // label must end to the left of it in both cases.
        for (const auto& [page, hasGlobal, ok] : cases) {
            open(page);
            screen::tap(40, 60);  // the edit gang
            look();
            EXPECT_EQ(hand::sees("Global"), hasGlobal);
            EXPECT_EQ(hand::find("OK")->Region().left, ok);
            EXPECT_LT(hand::find("Showing values for: ")->Region().right, ok) << "the button would cover it";
            // Closes the popup without a change before the next page is opened.
            hand::touch("Cancel");
        }
    });
}

// Who works on another key at the panel moves that one, whatever the timeline is about.
TEST_F(Effects, HaveATimelineForSomeOfTheKeys)
{
    operate([](peer::Mainframe& mainframe) {
        constexpr u8 KEY_1 = 0xA1, KEY_3 = 0xA3;
        // Delegates the positioner and then the menu, as pressing a key at the panel does. The two
        // can end up on different keys, which is what is checked below.
        const auto pressKeyAtPanel = [](u8 channel) {
            CAutoDelegation::DelegateToPositioner({CD_ME1, channel, CTECommonVidObj::TargetParams});
            CAutoDelegation::DelegateToYMenu({CD_ME1, channel, MID_DPM});
            look();
        };
        workOnME1();
        // The mask gives the timeline to key 1. With 2, further down, it passes to key 2, and the
        // key worked on follows.
        mainframe.set(ME1_EFFECTS, CTEMaster::Delegate, u16{1});
        open(MID_DPM_SHOW_TIMELINE_NORMAL);
        // The page asked for must come up both when the timeline is already open and when the
        // panel calls it from the home page.
        for (const int before : {MID_DPM_SHOW_TIMELINE_NORMAL, MID_HOME}) {
            open(before);
            pressKeyAtPanel(KEY_3);
            EXPECT_EQ(title(), "ME1 DPM - Timeline");
            EXPECT_EQ(workedOn(Last::TRANSFORM_CHANNEL), KEY_1);
            EXPECT_EQ(positioner::target(panelState().chosen.positionerDelegation).object,
                      (TCmdDestObj{CD_ME1, KEY_3}));
        }
        mainframe.set(ME1_EFFECTS, CTEMaster::Delegate, u16{2});
        look();
        EXPECT_EQ(workedOn(Last::TRANSFORM_CHANNEL), 0xA2);
    });
}

TEST_F(Effects, HaveKeyersInFrontOfOthers)
{
    operate([](peer::Mainframe& mainframe) {
        workOnME1();
        // Gives keys 1 to 4 the levels 0 to 3, where 0 is in front.
        for (u8 key = 0; key < 4; ++key)
            mainframe.set({CD_ME1, static_cast<u8>(0xA1 + key)}, CTECommonVidObj::ChannelPriority, u16{key});
        open(MID_DPM_PRIORITY);
        hand::touch("Key 1");
        mainframe.takeCommands();
        hand::touch("Move\nUp");
        EXPECT_EQ(commandsTo(mainframe), "") << "it is in front";
        hand::touch("Key 3");
        // Moving up takes two steps. From levels 0, 1, 2, 3 key 3 first joins key 2 on level 1,
        // and key 4 closes the gap, giving 0, 1, 1, 2. The second step puts key 3 in front of key
        // 2, giving 0, 2, 1, 3.
        hand::touch("Move\nUp");
        EXPECT_EQ(commandsTo(mainframe), "set ME1_TE_CHAN3 45 = 1\nset ME1_TE_CHAN4 45 = 2\n");
        EXPECT_TRUE(isPressed("Key 3"));
        hand::touch("Move\nUp");
        EXPECT_EQ(commandsTo(mainframe), "set ME1_TE_CHAN2 45 = 2\nset ME1_TE_CHAN4 45 = 3\n");
        for (const u8 key : {0xA2, 0xA3})  // a macro leaves them on one level, and others empty
            mainframe.set({CD_ME1, key}, CTECommonVidObj::ChannelPriority, u16{3});
        // Keys 2, 3 and 4 now share level 3, and levels 1 and 2 are empty. The page must still
        // offer a button for each of the three.
        look();
        for (const char* key : {"Key 2", "Key 3", "Key 4"})
            EXPECT_TRUE(hand::canTouch(key)) << key;
    });
}
