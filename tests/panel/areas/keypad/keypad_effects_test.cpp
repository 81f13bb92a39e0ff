// How an operator runs and edits the transform effects of an M/E with the keypad of a row.

#include "com/core/database.h"
#include "com/effects/channel.h"
#include "com/effects/master.h"
#include "com/messages/command.h"
#include "com/system/system.h"
#include "panel/areas/keypad/keypad.h"
#include "panel/state/panel_state.h"
#include "tests/panel/story.h"

namespace {

using Pad = CExtraGroup;

constexpr TCmdDestObj MASTER{CD_PP, CTEMaster::INSTANCE}, CHANNEL{CD_PP, 0xA1};

class EffectKeys : public PanelStory, public testing::WithParamInterface<int> {
protected:
    EffectKeys() : PanelStory(GetParam()) {}

    enum Layout : bool { standard, americanized };
    // Hides the work() of the base class, which is why that one is called by its full name. The
    // layout is set before the keypad enters the effects, and the commands up to then are dropped,
    // so a story can compare whole texts.
    void work(Layout layout, const std::function<void(peer::Mainframe&)>& story)
    {
        PanelStory::work([&](peer::Mainframe& mainframe) {
            CSystem::GetInstance()->record<TSystemEnvironment>().americanizedTMem = layout;
            Pad::GetInstance(0)->enter(Pad::EFFECTS);
            look();
            mainframe.takeCommands();
            story(mainframe);
        });
    }
    // Whatever isn't dark counts as on, so a slowly blinking lamp does too.
    static bool isOn(int number) { return Pad::GetInstance(0)->GetLamp(number, Pad::EFFECTS) != Dark; }
    // Reads the panel's own copy of the effects, so the entry has to be in the database already. A
    // story calls this after work() has prepared the panel.
    static CTEMaster& master()
    {
        CTEMaster* const found = CDataBase::GetInstance()->GetEntry(MASTER);
        return *found;
    }
    static float size()
    {
        const CTEChannelVidObj* const channel = CDataBase::GetInstance()->GetEntry(CHANNEL);
        return channel->record<TEffectChannel>().view.mSize;
    }
    // Changes the picture as another control would, not by the keypad. Its commands are dropped,
    // so that the next comparison sees the keypad's alone.
    static void resize(peer::Mainframe& mainframe, float to)
    {
        CCommandSender().Send(TO_MAINFRAME_AND_MACRO, AC_SET_ABSOLUTE, CHANNEL, CTECommonVidObj::SourceParams,
                              u8{CTECommonVidObj::SIZE}, to);
        look();
        mainframe.takeCommands();
    }
};
INSTANTIATE_TEST_SUITE_P(On, EffectKeys, testing::Values(16, 31));

}  // namespace

TEST_P(EffectKeys, MakeAnEffectAndRunIt)
{
    // Goes through the life of an effect: edit an empty one, give it two keyframes with the sizes
    // 1 and 3, store it and run it. The sizes differ so that the size alone tells where the run
    // has got to.
    work(standard, [&](peer::Mainframe& mainframe) {
        EXPECT_EQ(line(), "EFF 00 -");
        type({Pad::EDIT, 0, 3});
        EXPECT_EQ(line(), "EDIT? 03");
        type({Pad::ENTER});
        // The order counts: the effect has to be recalled before editing is switched on, or the
        // edit would begin with another one.
        EXPECT_EQ(mainframe.takeCommands(), "set TE_MASTER1 1 = 3\nset TE_MASTER1 37 = 1\n");
        EXPECT_EQ(line(), "EFF 03 -");
        EXPECT_TRUE(isOn(Pad::EDIT) && isOn(2));

        resize(mainframe, 1);
        type({7});
        EXPECT_EQ(mainframe.takeCommands(), "event TE_MASTER1 24\n");
        resize(mainframe, 3);
        type({7});
        mainframe.takeCommands();
        EXPECT_EQ(size(), 3);
        type({1});
        look();
        EXPECT_EQ(size(), 1);

        // The first keyframe shall take two seconds and ten of 25 frames.
        type({5});
        type({2, 1, 0, Pad::ENTER});
        // Two seconds of 25 frames and ten more are 60 frames, and 720 / 60 makes 12 units for
        // each frame, or 300 for a second.
        EXPECT_EQ(master().editing().keyframeDuration, 720);
        mainframe.takeCommands();
        type({Pad::EDIT});
        EXPECT_EQ(line(), "Enter to save or");
        type({Pad::ENTER});
        EXPECT_EQ(mainframe.takeCommands(), "set TE_MASTER1 37 = 0\n");
        type({Pad::STORE});
        EXPECT_EQ(line(), "STOR? 03");
        type({Pad::ENTER});
        // The dash is what an effect shows that has nothing stored. Storing gives it a name made
        // from its number.
        EXPECT_EQ(line(), "EFF 03 Effect 3");

        type({Pad::CUT});
        // A size between the two keyframes proves that the run is under way and has not just
        // jumped to its end.
        EXPECT_TRUE(waitFor(200, [] { return size() > 1.2F; }));
        EXPECT_LT(size(), 3);
        type({Pad::CUT});  // a pause
        look();
        for (const int number : {Pad::CUT, Pad::ENTER})
            EXPECT_EQ(Pad::GetInstance(0)->GetLamp(number, Pad::EFFECTS), Slow);
        // Measured after the pause has taken effect. If the effect still ran, the size would have
        // changed by the next look.
        const float before = size();
        look();
        EXPECT_EQ(size(), before);
        type({Pad::CUT});
        EXPECT_TRUE(waitFor(1000, [] { return size() == 3; }));
        EXPECT_FALSE(isOn(Pad::CUT));

        mainframe.takeCommands();
        type({Pad::CUT});  // from the beginning again
        look();
        // The run had reached its end, so a single press causes two commands: the first sets the
        // effect back and the second runs it.
        EXPECT_EQ(mainframe.takeCommands(), "set TE_MASTER1 65 = 4\nset TE_MASTER1 65 = 1\n");
    });
}

TEST_P(EffectKeys, ChooseClearAndCutAKeyframe)
{
    work(standard, [&](peer::Mainframe& mainframe) {
        // Stores 5 and 9 and leaves 6 to 8 empty, so that the step to the next used effect has a
        // gap to pass over.
        type({Pad::STORE, 0, 5, Pad::ENTER, Pad::STORE, 0, 9, Pad::ENTER, 5, Pad::CUT});
        EXPECT_EQ(line(), "EFF 05 Effect 5");
        type({Pad::ENTER, Pad::CUT});  // the next one that is used
        EXPECT_EQ(line(), "EFF 09 Effect 9");

        type({Pad::EDIT, Pad::ENTER, 7, 7});
        // The two new keyframes are in the effect being edited. The stored one keeps its single
        // keyframe until the operator saves.
        EXPECT_EQ(master().effect(9).keyframes, 1);
        mainframe.takeCommands();
        type({9});
        EXPECT_EQ(mainframe.takeCommands(), "event TE_MASTER1 29: 00\n");
        // CLEAR answers the question whether to save with no. The old state is restored first, and
        // then the editing ends.
        type({Pad::EDIT, Pad::CLEAR});  // as it was before
        EXPECT_EQ(mainframe.takeCommands(), "set TE_MASTER1 19 = 09\nset TE_MASTER1 37 = 0\n");

        type({Pad::CLEAR});
        EXPECT_EQ(line(), "CLEAR? 09");
        EXPECT_TRUE(isOn(Pad::CLEAR));
        type({Pad::ENTER});
        EXPECT_EQ(line(), "EFF 09 -");
    });
}

// To store, to clear and to edit begins with the effect that is recalled. What is typed then lies in the bank.
TEST_P(EffectKeys, KeepTheirBank)
{
    work(standard, [&](peer::Mainframe& mainframe) {
        // Effect 5 stays recalled while the bank is set to 4. The line shows B45, bank and last
        // digit together, yet the questions below begin with 05, the recalled one.
        type({5, Pad::CUT});
        hold(padKey(Pad::BANK));
        press(padKey(4));
        release(padKey(Pad::BANK));
        EXPECT_EQ(line(), "EFFB45 -");
        for (const auto& [key, question] :
             {std::pair{Pad::STORE, "STOR? "}, {Pad::CLEAR, "CLEAR? "}, {Pad::EDIT, "EDIT? "}}) {
            type({key});
            EXPECT_EQ(line(), question + std::string("05"));
            // A digit is added to the bank: 4 * 10 + 7 = 47.
            type({7});
            EXPECT_EQ(line(), question + std::string("47"));
            // The same key once more withdraws its question, so that the next round starts without
            // one.
            type({key});
        }
        mainframe.takeCommands();
        type({Pad::STORE, 7, Pad::ENTER});
        EXPECT_EQ(mainframe.takeCommands(), "set TE_MASTER1 16 = 47\n");
        // Storing in 47 doesn't recall it. The line returns to 05, and it takes the digit below to
        // recall 47.
        EXPECT_EQ(line(), "EFFB05 -");
        type({7});
        EXPECT_EQ(mainframe.takeCommands(), "set TE_MASTER1 1 = 47\n");
        EXPECT_EQ(line(), "EFFB47 Effect 47");
    });
}

TEST_P(EffectKeys, ServeTheOtherLayout)
{
    work(americanized, [&](peer::Mainframe& mainframe) {
        type({Pad::STORE, 7});  // one digit stores at once
        EXPECT_EQ(mainframe.takeCommands(), "set TE_MASTER1 16 = 7\n");
        EXPECT_EQ(line(), "EFF 07 Effect 7");
        type({4, Pad::ENTER});
        EXPECT_EQ(mainframe.takeCommands(), "set TE_MASTER1 1 = 4\n");
        EXPECT_EQ(line(), "EFF 04 -");

        type({Pad::UNDO, 1, 2, Pad::ENTER});  // a copy to 12
        // The numbers are hexadecimal: from 04, the recalled effect, to 0c, which is 12.
        EXPECT_EQ(mainframe.takeCommands(), "event TE_MASTER1 30: 05 00 04 00 0c\n");
        // AUTO reverses the copy. The number typed is then the source and the recalled effect the
        // target: 07 to 04, which also brings the name of effect 7 along.
        type({Pad::AUTO});
        EXPECT_TRUE(isOn(Pad::AUTO));
        type({Pad::UNDO, 0, 7, Pad::ENTER});  // and one from 7
        EXPECT_EQ(mainframe.takeCommands(), "event TE_MASTER1 30: 05 00 07 00 04\n");
        EXPECT_EQ(line(), "EFF 04 Effect 7");

        mainframe.set(MASTER, CTEMaster::Lock, u8{4}, u8{1});
        look();
        type({Pad::EDIT});
        // A locked effect can't be edited, so EDIT sends nothing, not even the recall.
        EXPECT_EQ(mainframe.takeCommands(), "");
        mainframe.set(MASTER, CTEMaster::Lock, u8{4}, u8{0});
        look();
        type({Pad::EDIT});
        EXPECT_EQ(mainframe.takeCommands(), "set TE_MASTER1 1 = 4\nset TE_MASTER1 37 = 1\n");
        look();
        type({Pad::EDIT});  // leaves at once, unless the operator wants to be asked
        EXPECT_EQ(mainframe.takeCommands(), "set TE_MASTER1 37 = 0\n");
        panelState().personal->askEditModeLeaveAMM = 1;
        type({Pad::EDIT});
        look();
        type({Pad::EDIT});
        EXPECT_EQ(line(), "Enter to save or");
        mainframe.takeCommands();
        // UNDO does here what CLEAR does in the standard layout: it restores the effect and leaves
        // the editing.
        type({Pad::UNDO});
        EXPECT_EQ(mainframe.takeCommands(), "set TE_MASTER1 19 = 04\nset TE_MASTER1 37 = 0\n");
    });
}

// Other panels and menus recall and edit effects as well.
TEST_P(EffectKeys, FollowWhatOthersDo)
{
    work(americanized, [&](peer::Mainframe& mainframe) {
        type({4, Pad::ENTER});
        look();
        mainframe.takeCommands();
        mainframe.set(MASTER, CTEMaster::RecallRegister, u8{9});
        EXPECT_EQ(line(), "EFF 09 -");
        // EDIT has to work on the 9 that another panel has recalled, and not on the 4 that was
        // typed on this one.
        type({Pad::EDIT});  // what the operator sees
        EXPECT_EQ(mainframe.takeCommands(), "set TE_MASTER1 1 = 9\nset TE_MASTER1 37 = 1\n");
        mainframe.set(MASTER, CTEMaster::EditMode, u8{0});
        look();

        type({Pad::STORE});
        EXPECT_EQ(line(), "STOR? 09");
        // Editing begun elsewhere withdraws the open question. It must not reappear when that
        // editing ends, hence the checks afterwards.
        mainframe.set(MASTER, CTEMaster::EditMode, u8{1});
        EXPECT_EQ(line(), "EFF 09 -");
        mainframe.set(MASTER, CTEMaster::EditMode, u8{0});
        look();
        EXPECT_FALSE(isOn(Pad::STORE));
        EXPECT_EQ(line(), "EFF 09 -");
    });
}

// Which effect is recalled meanwhile doesn't matter.
TEST_P(EffectKeys, KeepALockedEffect)
{
    work(americanized, [&](peer::Mainframe& mainframe) {
        const auto lock = [&](int effect, bool isLocked) {
            mainframe.set(MASTER, CTEMaster::Lock, static_cast<u8>(effect), u8{isLocked});
            look();
        };
        // A single digit stores at once in this layout, so 7 is stored, and the 4 belongs to a
        // recall.
        type({Pad::STORE, 7, 4, Pad::ENTER});
        lock(7, true);
        mainframe.takeCommands();
        // The 7 is typed but not recalled. While it is locked, neither the copy nor the clearing
        // may send anything.
        type({7, Pad::AUTO, Pad::UNDO, Pad::CLEAR, Pad::ENTER});
        EXPECT_EQ(mainframe.takeCommands(), "");
        lock(7, false);
        // Now the locks are the other way round: the recalled 4 is locked and the typed 7 is free.
        // Clearing 7 has to work, since the lock of the effect concerned decides.
        lock(4, true);
        type({Pad::CLEAR, Pad::ENTER});
        EXPECT_EQ(mainframe.takeCommands(), "event TE_MASTER1 21: 07\n");
    });
}
