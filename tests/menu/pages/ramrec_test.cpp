// What the operator does with the recorder on the touch screen, and what the recorder makes of it.
#include "com/core/database.h"
#include "com/devices/ram_recorder.h"
#include "com/effects/channel.h"
#include "menu/controls/menu_page.h"
#include "menu/pages/pages.h"
#include "menu/pages/ramrec/ramrec.h"
#include "panel/areas/auto_delegation.h"
#include "panel/areas/positioner/positioner.h"
#include "panel/state/panel_state.h"
#include "platform/graphics/screen.h"
#include "tests/menu/pages/running_menu.h"

namespace {

// Lets the tests read the recorder's state in the model, beside the screen and the commands.
class Recorder : public RunningMenu {
protected:
    using RunningMenu::RunningMenu;

    // Channel 1 has co 16, that is 0x10, hence 15 + number; channel 3 is 0x12. The tests use these
    // hex numbers when the mainframe sets a channel.
    static const TRamRecChannel& channel(u8 number)
    {
        const CRamRecChannel* const found =
            CDataBase::GetInstance()->GetEntry({CD_RECORDER, static_cast<u8>(15 + number)});
        return found->record<TRamRecChannel>();
    }
};

class HDRecorder : public Recorder {
protected:
    // The mainframe decides how clips are numbered and which controls are offered, so a test
    // chooses it by its fixture.
    HDRecorder() : Recorder(NORVEX_HD) {}
};
class SDRecorder : public Recorder {
protected:
    SDRecorder() : Recorder(NORVEX_SD) {}
};

}  // namespace

TEST_F(HDRecorder, PlaysAClipOnAGangOfTwo)
{
    operate([](peer::Mainframe& mainframe) {
        open(MID_RAM_RECORDER);
        EXPECT_EQ(title(), "RAM Recorder - Clip Select");
        hand::touch("Bumper");
        hand::touch("Load\nClip");
        EXPECT_EQ(mainframe.takeCommands(), "set RAMRECCHANNEL1 15 = 2\n");
        EXPECT_EQ(channel(1).activeClip, 2);
        hand::touch("Clips\nPlay");
        // The first touch opens the choice of channels, with channel 1 already in it, and the
        // second adds channel 3.
        hand::touch("RAM 1");
        hand::touch("RAM 3");
        EXPECT_TRUE(hand::sees("Showing values for\nRAMRec channel 3"));
        EXPECT_EQ(GetGang(), 0) << "nothing changes before the operator ends with OK";
        hand::touch("OK");
        // The 3 is written as an escape of its own, because a hex escape takes as many digits as
        // follow and would swallow a plain 3.
        EXPECT_TRUE(hand::sees("RAM 3\n1\xB7\x33")) << hand::screen();
        mainframe.takeCommands();
        hand::touch(">");
        EXPECT_EQ(mainframe.takeCommands(), "set RAMRECCHANNEL1 65 = 1\nset RAMRECCHANNEL3 65 = 1\n");
        EXPECT_TRUE(isPressed(">"));
        hand::touch("Variable");
        dial("1");
        // A dialled 1 is sent as 16384, which is 1 shifted left by 14.
        EXPECT_EQ(mainframe.takeCommands(), "set RAMRECCHANNEL1 68 = 16384\nset RAMRECCHANNEL3 68 = 16384\n");

        hand::touch("Modify");
        EXPECT_FALSE(hand::canTouch("After\nPlay"));
        hand::touch("Mode");
        hand::touch("Ext.\nLoop");
        EXPECT_EQ(mainframe.takeCommands(), "set RAMRECCHANNEL1 4 = 3\nset RAMRECCHANNEL3 4 = 3\n");
        EXPECT_TRUE(hand::sees("After Play"));
        hand::touch("Modify");
        hand::touch("Mark In");
        dial("100");
        // The digits fill the timecode in pairs from the right and stay decimal in the hex bytes:
        // 100 becomes 00 00 01 00, and 12 below becomes 00 00 00 12. The byte in front isn't part
        // of it.
        EXPECT_EQ(mainframe.takeCommands(), "set RAMRECCHANNEL1 70 = 01 00 00 01 00\n"
                                            "set RAMRECCHANNEL3 70 = 01 00 00 01 00\n");
        hand::touch("Modify");
        hand::touch("Go to\ntimecode");
        dial("12");
        EXPECT_EQ(mainframe.takeCommands(), "set RAMRECCHANNEL1 69 = 02 00 00 00 12\n"
                                            "set RAMRECCHANNEL3 69 = 02 00 00 00 12\n");
        hand::touch("Modify");
        hand::touch("Mute");
        hand::touch("Group C");
        EXPECT_EQ(mainframe.takeCommands(), "set RAMRECCHANNEL3 34 = 02 01\n") << "that of the channel alone";
        hand::touch("Close");
        hand::touch("Modify");
        EXPECT_TRUE(hand::sees("Loops")) << "it begins with the first list again";
        hand::touch("Cancel");

        // Who shows a still leaves the gang.
        mainframe.set({CD_RECORDER, 0x12}, CRamRecChannel::LoadStill, u16(0x8001));
        look();
        // Channel 3 shows a still now, and the page falls back to channel 1, which still has its
        // clip.
        EXPECT_EQ(GetGang(), 1);
        EXPECT_TRUE(hand::sees("RAM 1") && hand::canTouch("Clips\nPlay")) << hand::screen();

        // Only pages of clips go on with the others.
        mainframe.set({CD_RECORDER, 0x12}, CRamRecChannel::LoadClip, u16(2));
        // Builds the gang again. The page of stills, unlike that of clips, stays with channel 3
        // when that one leaves it.
        hand::touch("RAM 1");
        hand::touch("RAM 3");
        hand::touch("OK");
        open(MID_RR_STILLS);
        mainframe.set({CD_RECORDER, 0x12}, CRamRecChannel::LoadStill, u16(0x8001));
        look();
        EXPECT_TRUE(hand::sees("RAM 3")) << hand::screen();
    });
}

// Another panel works on the same clips.
TEST_F(HDRecorder, DoesNothingToAClipThatNobodyHasChosen)
{
    operate([](peer::Mainframe& mainframe) {
        const auto moveTo = [&](u16 to, int from) {
            // Moves a clip as another panel would, past the open page. The commands are dropped
            // afterwards, so that the checks see just those of this operator.
            toRecorder(CRamRecCommon::MoveImage).put(clips.id(from)).put(to).put(u8{0}).Send(TO_MAINFRAME);
            look();
            mainframe.takeCommands();
        };
        const int place = 2, other = 3, away = 9;
        ASSERT_EQ(clips.name(place) + clips.name(other), "BumperIdent");
        open(MID_RR_CLIP_SELECT);
        hand::touch("Bumper");
        hand::touch("Modify / Delete");
        // Clip 3 is loaded while the operator is modifying clip 2. Delete refers to the selection,
        // so its key must stay usable.
        toChannel(CRamRecChannel::LoadClip).put(clips.id(other)).Send(TO_MAINFRAME);
        look();
        EXPECT_TRUE(hand::canTouch("Delete\nClip")) << "this isn't about the clip that is loaded";
        hand::touch("Delete\nClip");
        // The clip in question leaves for place 9, and Ident takes its number 2. A deletion by
        // number would now hit Ident.
        moveTo(away, place);
        moveTo(place, other);
        ASSERT_EQ(clips.name(place) + clips.name(away), "IdentBumper");
        // Whether the question is still open doesn't matter here: either way nothing may be sent.
        if (hand::sees("Do you really"))
            hand::touch("OK");
        EXPECT_EQ(mainframe.takeCommands(), "");
        hand::touch("Load\nClip");
        // The selection has gone to 9 with the clip instead of staying at number 2.
        EXPECT_EQ(mainframe.takeCommands(), "set RAMRECCHANNEL1 15 = 9\n") << "it is still selected";

        open(MID_RR_CLIPS_RAM_TO_USB);
        hand::touch("Bumper");  // the last one
        toRecorder(CRamRecCommon::ClipDelete).put(clips.id(away)).Send(TO_MAINFRAME);
        look();
        EXPECT_FALSE(hand::canTouch("Rename\nClip") || hand::canTouch("Delete\nClip")) << hand::screen();
        hand::touch("Multi\nTransfer");
        hand::touch("Ident");
        hand::touch("Toggle\nSelected");
        EXPECT_TRUE(hand::canTouch("OK"));
        // Ident was marked at 2. It moves away and another clip takes that number. The mark must
        // not pass to the newcomer, so OK can't be touched.
        moveTo(away, place);
        moveTo(place, clips.number(1));
        EXPECT_FALSE(hand::canTouch("OK")) << "another one has its number";
    });
}

TEST_F(HDRecorder, ChoosesTheFirstClipThatIsLoadedWhereNoneWas)
{
    operate([](peer::Mainframe& mainframe) {
        const auto load = [&](u16 clip) {
            mainframe.set({CD_RECORDER, 0x10}, CRamRecChannel::LoadClip, clip);
            look();
        };
        // An identifier without a clip selects nothing, so there is nothing to load until a real
        // one arrives.
        load(0xC1B2);  // there is none
        open(MID_RR_CLIP_SELECT);
        EXPECT_FALSE(hand::canTouch("Load\nClip"));
        load(1);
        EXPECT_EQ(selected(clips), 1);
        EXPECT_TRUE(hand::canTouch("Load\nClip")) << hand::screen();
        load(2);
        EXPECT_EQ(selected(clips), 1) << "it stays, whatever others load";
    });
}

TEST_F(HDRecorder, PlaysAVideoWithItsKey)
{
    operate([](peer::Mainframe& mainframe) {
        open(MID_RAM_RECORDER);
        hand::touch("RAM 1");
        hand::touch("RAM 2");
        mainframe.takeCommands();
        hand::touch("Video");
        // The value 1 pairs video and key, and 0 separates them. In a pair channel 2 belongs to
        // channel 1 and can't be chosen alone, while channel 4 can still be touched.
        EXPECT_EQ(mainframe.takeCommands(), "set RAMRECCOMMON 23 = 1\n");
        EXPECT_TRUE(hand::sees("RAM1+2")) << "the first channel stands for both" << hand::screen();
        hand::touch("RAM1+2");
        EXPECT_FALSE(hand::canTouch("RAM 2"));
        EXPECT_TRUE(hand::canTouch("RAM 4"));
        hand::touch("Cancel");
        hand::touch("Clips\nPlay");
        EXPECT_TRUE(hand::sees("RAM 1+2"));
        hand::touch("Vid/Key");
        EXPECT_EQ(mainframe.takeCommands(), "set RAMRECCOMMON 23 = 0\n");
        EXPECT_TRUE(hand::sees("RAM 1") && !hand::sees("RAM 2")) << hand::screen();
    });
}

TEST_F(HDRecorder, MovesClipsToOtherPlaces)
{
    operate([](peer::Mainframe& mainframe) {
        open(MID_RR_CLIP_SELECT);
        hand::touch("Ident");
        hand::touch("Rename\nClip");
        hand::type("Title");
        // The data is clip 3, the length 5 and then Title in ASCII.
        EXPECT_EQ(mainframe.takeCommands(), "set RAMRECCOMMON 18 = 3 05 54 69 74 6c 65\n");
        hand::touch("Modify / Delete");
        EXPECT_FALSE(hand::canTouch("Move to Stills")) << "it has many frames";
        EXPECT_FALSE(hand::canTouch("Split\nVid/Key"));
        hand::touch("Move to...");
        hand::touch("Bumper");
        screen::tap(450, 420);  // OK
        // The question has just opened where the operator was about to touch something else. A Yes
        // that comes so soon is dropped, so just the first command is there and the question stays
        // open.
        taskDelay(20);
        hand::touch("Yes");  // he has reached for what lies below
        EXPECT_EQ(mainframe.takeCommands(), "set RAMRECCOMMON 27 = 03 00 02 00 00\n");
        EXPECT_TRUE(hand::sees("This slot is already occupied.")) << hand::screen();
        hand::touch("No");
        hand::touch("7");
        hand::touch("OK");
        // Source and target have two bytes each, the low one first: 03 00 and 07 00 are 3 and 7.
        EXPECT_EQ(mainframe.takeCommands(), "set RAMRECCOMMON 27 = 03 00 07 00 00\n");
        EXPECT_FALSE(clips.has(3));
        EXPECT_EQ(clips.name(7), "Title");

        hand::touch("Bumper");
        hand::touch("Modify / Delete");
        hand::touch("Split\nVid/Key");
        hand::touch("2");
        hand::touch("OK");
        EXPECT_TRUE(hand::sees("Cannot split to same slot.")) << hand::screen();
        hand::touch("OK");
        hand::touch("Title");
        hand::touch("OK");
        // The last byte tells whether the target may be overwritten. It is 00 at first, and as
        // Title lies in place 7, Yes sends the same command again with 01.
        EXPECT_EQ(mainframe.takeCommands(), "set RAMRECCOMMON 29 = 01 02 00 07 00 00\n");
        hand::touch("Yes");
        EXPECT_EQ(mainframe.takeCommands(), "set RAMRECCOMMON 29 = 01 02 00 07 00 01\n");
        EXPECT_EQ(clips.name(7), "Bumper key");

        // What another panel is refused is nobody's business here.
        mainframe.tell(CRamRecCommon::ADDRESS, CRamRecCommon::MoveImage, std::array<u8, 4>{1, 0, 0xFF, 0xFF});
        look();
        EXPECT_TRUE(hand::canTouch("Load\nClip"));
        hand::touch("Modify / Delete");
        hand::touch("Delete\nall Clips");
        hand::touch("OK");
        EXPECT_EQ(mainframe.takeCommands(), "set RAMRECCOMMON 28 = 1\n");
        EXPECT_EQ(clips.last(), -1);
        EXPECT_FALSE(hand::canTouch("Load\nClip"));
    });
}

TEST_F(SDRecorder, CountsItsClipsFromOne)
{
    operate([](peer::Mainframe& mainframe) {
        // Identifiers of clips are one more than their numbers: number 250 has 251, and identifier
        // 1 is number 0. Identifier 0 belongs to no clip and gives -1. Stills aren't shifted.
        EXPECT_EQ(clips.id(250), 251);
        EXPECT_EQ(clips.number(1), 0);
        EXPECT_EQ(clips.number(0), -1);
        EXPECT_EQ(stills.id(5), 5);
        open(MID_RR_CLIP_SELECT);
        EXPECT_FALSE(hand::sees("V+K"));
        hand::touch("Ident");
        hand::touch("Delete\nClip");
        EXPECT_TRUE(hand::sees("Do you really want to delete\nclip number 3?")) << hand::screen();
        hand::touch("OK");
        // Question and command both use the identifier 3, which is number 2 inside the menu.
        EXPECT_EQ(mainframe.takeCommands(), "set RAMRECCOMMON 12 = 3\n");
        EXPECT_FALSE(hand::sees("Ident"));
        EXPECT_FALSE(hand::sees("Active\nArea"));
        hand::touch("Clips\nPlay");
        EXPECT_FALSE(hand::sees("Breakout"));
        hand::touch("Modify");
        EXPECT_FALSE(hand::sees("Bounce"));
        hand::touch("Cancel");

        // Only stills have their key on the second channel.
        mainframe.set(CRamRecCommon::ADDRESS, CRamRecCommon::SetVideoKeyMode1, u8{1});
        // The first touch opens the choice; then 3 comes in, 1 goes out and 2 comes in, which
        // leaves 2 and 3. Channel 2 can be chosen although the pairing is on, unlike on the HD
        // recorder.
        for (const char* const channel : {"RAM 1", "RAM 3", "RAM 1", "RAM 2", "OK"})
            hand::touch(channel);
        EXPECT_TRUE(hand::sees("RAM 2\n2\xB7\x33")) << hand::screen();
        mainframe.takeCommands();
        hand::touch(">");
        EXPECT_EQ(mainframe.takeCommands(), "set RAMRECCHANNEL2 65 = 1\nset RAMRECCHANNEL3 65 = 1\n");
    });
}

TEST_F(HDRecorder, PlacesThePictureThatItPlays)
{
    operate([](peer::Mainframe& mainframe) {
        const auto move = [&](u8 how) {
            mainframe.set({CD_RECORDER, 0x10}, CVqVtrDev::TapeMotion, how);
            look();
        };
        const auto touchGroup = [](int x, int y) {
            // Adds an offset to the group's corner to hit a point inside it: 160, 261 is tapped at
            // 240, 312.
            screen::tap(x + 60 + 20, y + 21 + 30);
            look();
        };
        enum Motion : u8 { STOP, PLAY };
        // Kept to see whether the page takes the positioner, which opening it must not do.
        const int positioner = panelState().chosen.positionerDelegation;
        move(STOP);
        open(MID_RR_ACTIVE_AREA);
        mainframe.takeCommands();
        hand::touch("Set to\ndefault");
        EXPECT_EQ(mainframe.takeCommands(), "event RAMRECCHANNEL1 27\n");
        EXPECT_EQ(panelState().chosen.positionerDelegation, positioner);

        touchGroup(160, 261);  // the offset
        EXPECT_NE(panelState().chosen.positionerDelegation, positioner) << "the panel's joystick moves the picture";
        hand::touch("Set to\ndefault");
        // The key acts on the open group: 27 was for the record area, 28 is for the offset.
        EXPECT_EQ(mainframe.takeCommands(), "event RAMRECCHANNEL1 28\n");

        touchGroup(10, 126);
        EXPECT_EQ(openGroup(CYMenuEditRamRecActiveArea), 0);
        // Puts the old delegation back, so that the next change can be seen.
        panelState().chosen.positionerDelegation = static_cast<u16>(positioner);
        // Playing closes the record area and opens the offset. The first touch on the same key
        // afterwards is dropped, since its meaning has changed under the finger, and the second
        // one counts.
        move(PLAY);
        EXPECT_EQ(openGroup(CYMenuEditRamRecActiveArea), 1) << "what is recorded can't change now";
        mainframe.takeCommands();
        hand::touch("Set to\ndefault");
        EXPECT_EQ(mainframe.takeCommands(), "") << "he has reached for that of the record area, which stood there";
        hand::touch("Set to\ndefault");
        EXPECT_EQ(mainframe.takeCommands(), "event RAMRECCHANNEL1 28\n");
        EXPECT_NE(panelState().chosen.positionerDelegation, positioner) << "but what is played can be placed";
        touchGroup(10, 126);
        EXPECT_EQ(openGroup(CYMenuEditRamRecActiveArea), 1);

        const auto isMoved = [](u8 cd, u8 co) {
            return positioner::target(panelState().chosen.positionerDelegation).object == TCmdDestObj{cd, co};
        };
        move(STOP);
        // Channel 1 stands and channel 3 plays, so the record area can be opened until RAM 3 is
        // chosen. With that channel the page goes to the offset and the positioner to its picture.
        mainframe.set({CD_RECORDER, 0x12}, CVqVtrDev::TapeMotion, PLAY);
        touchGroup(10, 126);
        hand::touch("RAM 1");
        hand::touch("RAM 3");
        EXPECT_TRUE(openGroup(CYMenuEditRamRecActiveArea) == 1 && isMoved(CD_RECORDER, 0x12)) << "that one plays";

        CAutoDelegation::DelegateToYMenu({CD_RECORDER, 0x11, MID_RAM_RECORDER});
        look();
        EXPECT_TRUE(hand::sees("RAM 2") && isMoved(CD_RECORDER, 0x11)) << "the panel goes on to another channel";
        mainframe.set(CRamRecCommon::ADDRESS, CRamRecCommon::SetVideoKeyMode1, u8{1});
        look();
        const CTrackballGroup& moved = *CTrackballGroup::GetInstance();
        EXPECT_TRUE(hand::sees("RAM 1") && moved.GetCdCoFromDelegation(moved.GetDelegation(), 0).co == 0x10)
            << "a colleague pairs it with the first one, which has the pictures";
        // The positioner is given to another effect before the menu goes to PP, and the menu must
        // leave it there.
        CAutoDelegation::DelegateToPositioner({CD_PP, 0xA1, CTECommonVidObj::TargetParams});
        CAutoDelegation::DelegateToYMenu({CD_PP});
        look();
        EXPECT_TRUE(isMoved(CD_PP, 0xA1));
    });
}
