// Tape machines, players and the recorder, from the transport keys and from the keypad.

#include "panel/areas/machines/machine_control.h"

#include "com/core/database.h"
#include "com/core/tasks.h"
#include "com/devices/ram_recorder_channel.h"
#include "panel/areas/keypad/keypad.h"
#include "panel/areas/positioner/positioner.h"
#include "panel/settings/application.h"
#include "panel/state/panel_state.h"
#include "tests/panel/story.h"

namespace {

using Section = CMachineControlGroup;
using Pad = CExtraGroup;

// The high byte of an address is the section, here 0x54, and the low byte is the number of the key
// in it, so machineKey(1) is 0x5401. The displays share these numbers: text(0x5401) reads the sign
// of the machine that this key chooses.
constexpr Address machineKey(int key) { return static_cast<Address>(0x5400 + key); }

// The parameter is the model of the panel and goes straight to PanelStory. Each test class derives
// from this one instead of being an alias, because a suite is instantiated by its class: that way
// the transport keys run on models 16 and 20, and the keypad on 26 and 31.
class WithMachines : public PanelStory, public testing::WithParamInterface<int> {
protected:
    WithMachines() : PanelStory(GetParam()) {}
};

class Machines : public WithMachines {};
INSTANTIATE_TEST_SUITE_P(On, Machines, testing::Values(16, 20));

class KeypadTransport : public WithMachines {};
INSTANTIATE_TEST_SUITE_P(On, KeypadTransport, testing::Values(26, 31));

}  // namespace

TEST_P(Machines, PlayAloneAndTogether)
{
    work([&](peer::Mainframe& mainframe) {
        // Keys count from 0 and the mainframe's names from 1, so key 1 stands for VTRCTL2.
        press(machineKey(1));
        press(machineKey(Section::PLAY_KEY));
        // Taking the commands also empties the list. Each comparison therefore sees just what was
        // sent since the one before, and an unexpected extra command makes the test fail.
        EXPECT_EQ(mainframe.takeCommands(), "set VTRCTL2 65 = 1\n");
        look();
        EXPECT_TRUE(isLit(machineKey(1)) && isLit(machineKey(Section::PLAY_KEY)) &&
                    !isLit(machineKey(Section::STOP_KEY)));

        // A machine key that goes down while another one is held adds its machine, whereas a press
        // on its own replaces the choice. Tape 2 drops out here and tapes 1 and 3 remain, so one
        // STOP becomes two commands, in the order of the machines and not of the presses.
        hold(machineKey(0));
        press(machineKey(2));
        release(machineKey(0));
        press(machineKey(Section::STOP_KEY));
        EXPECT_EQ(mainframe.takeCommands(), "set VTRCTL1 65 = 0\nset VTRCTL3 65 = 0\n");
        look();
        EXPECT_TRUE(isLit(machineKey(0)) && !isLit(machineKey(1)) && isLit(machineKey(2)));
        // A display has four characters. Tape 2 still shows the sign for play, since it was no
        // longer chosen when STOP was pressed.
        EXPECT_EQ(text(0x5400), " #  ") << "a sign for each tape";
        EXPECT_EQ(text(0x5401), " >  ");

        // This press comes alone, so it narrows the choice to tape 1 again. RECORD has to be down
        // already when PLAY is pressed: the same key then sends 9 in place of 1.
        press(machineKey(0));
        hold(machineKey(Section::RECORD_KEY));
        press(machineKey(Section::PLAY_KEY));
        release(machineKey(Section::RECORD_KEY));
        EXPECT_EQ(mainframe.takeCommands(), "set VTRCTL1 65 = 9\n");

        // The DVE keys follow the tapes in the same section and work with the same keyword 65. One
        // past the first of them is DVE2.
        press(machineKey(Section::FIRST_DVE_KEY + 1));
        press(machineKey(Section::PLAY_KEY));
        EXPECT_EQ(mainframe.takeCommands(), "set DVE2 65 = 1\n");
    });
}

TEST_P(Machines, AreJoggedByThePositioner)
{
    work([&](peer::Mainframe& mainframe) {
        press(machineKey(0));
        // One press has two results that belong together: the machine gets transport command 7,
        // and the positioner is led to that machine. Without the second, the movement below would
        // go to whatever the positioner had before.
        press(machineKey(Section::JOG_KEY));
        EXPECT_EQ(mainframe.takeCommands(), "set VTRCTL1 65 = 7\n");
        EXPECT_EQ(CTrackballGroup::GetInstance()->GetDelegation(), 110);
        // A movement is sent as a relative step with keyword 67. Two ticks pass before the command
        // is looked for.
        CTrackballGroup::GetInstance()->move(AXIS_X, 5);
        taskDelay(2);
        EXPECT_EQ(mainframe.takeCommands(), "step slowly VTRCTL1 67 by 5\n");
        // The lever gives an absolute value with keyword 68. Its end position 4095 has to arrive
        // as 32767, the highest signed 16-bit number; a plain multiplication by 8 would stop at
        // 32760.
        move(0x5400, 4095);
        EXPECT_EQ(mainframe.takeCommands(), "set slowly VTRCTL1 68 = 32767\n");
    });
}

TEST_P(Machines, TakeTimesFromTheKeypad)
{
    work([&](peer::Mainframe& mainframe) {
        press(machineKey(1));
        // The IN key opens a question on the keypad and blinks while that waits for its answer.
        // The line names the machine, M2 for key 1, and the time starts at zero.
        press(machineKey(Section::IN_KEY));
        EXPECT_EQ(line(), "M2-I 00:00:00:00");
        EXPECT_TRUE(blinks(machineKey(Section::IN_KEY)));
        // Digits enter from the right and push the earlier ones to the left: 1, 2, 3 become
        // 00:00:01:23, which is one second and 23 frames.
        for (const int digit : {1, 2, 3})
            press(padKey(digit));
        EXPECT_EQ(line(), "M2-I 00:00:01:23");
        press(padKey(Pad::ENTER));
        // The time goes out with two digits to a byte, after a leading 01. ENTER also closes the
        // question, so the keypad is back in the mode for memories.
        EXPECT_EQ(mainframe.takeCommands(), "set VTRCTL2 70 = 01 00 00 01 23\n");
        EXPECT_EQ(Pad::GetInstance(0)->mode(), Pad::APP_MEMORY);

        // After GOTO a mark can be the answer instead of digits. The command then carries no time
        // at all, just the single byte 01.
        press(machineKey(Section::GOTO_KEY));
        press(machineKey(Section::OUT_KEY));
        EXPECT_EQ(mainframe.takeCommands(), "set VTRCTL2 69 = 01\n") << "to the mark itself";

        // Choosing another machine while the question is open has to end it; otherwise a time
        // meant for tape 2 could be sent to tape 1.
        press(machineKey(Section::GOTO_KEY));
        press(machineKey(0));
        EXPECT_EQ(Pad::GetInstance(0)->mode(), Pad::APP_MEMORY) << "another machine has another time";

        // The question is opened in the proper way first, and what that sends is dropped, so that
        // the last check sees the effect of ENTER alone.
        press(machineKey(Section::IN_KEY));
        mainframe.takeCommands();
        // The field is overwritten between the question and its answer. ENTER then has to check
        // what it finds: no command may go out, and the question must still be closed, or the
        // operator would be stuck in it.
        panelState().chosen.timecodeCD = CD_ME1;  // as a damaged memory may have it
        press(padKey(5));
        press(padKey(Pad::ENTER));
        EXPECT_EQ(mainframe.takeCommands(), "") << "that is no machine";
        EXPECT_EQ(Pad::GetInstance(0)->mode(), Pad::APP_MEMORY);
    });
}

TEST_P(KeypadTransport, WorksPlayersAndChannels)
{
    work([&](peer::Mainframe& mainframe) {
        // The first press brings the keypad into the mode for players, and a further press in that
        // mode steps from MP 1 to MP 2. In between, digit keys are transport keys: 6 is play.
        press(padKey(Pad::PLAYERS_KEY));
        EXPECT_TRUE(line().starts_with("MP 1"));
        press(padKey(6));
        EXPECT_EQ(mainframe.takeCommands(), "set VTRCTL1 65 = 1\n");
        EXPECT_EQ(line(), "MP 1 Play");
        // The lamp is asked for with the mode given, and its state is distinct from its colour:
        // key 8 counts as Dark here, yet the front panel shows it with some blue. With the
        // recorder the same key has some red.
        const auto lampOf = [](int key) { return Pad::GetInstance(0)->GetLamp(key, Pad::PLAYERS); };
        EXPECT_TRUE(lampOf(6) == Lit && lampOf(8) == Dark);
        EXPECT_NE(frontPanel().lamp(padKey(8)).blue, 0) << "each mode has a colour";
        press(padKey(Pad::PLAYERS_KEY));
        EXPECT_TRUE(line().starts_with("MP 2"));

        press(padKey(Pad::RECORDER_KEY));
        press(padKey(Pad::BANK));
        EXPECT_TRUE(line().starts_with("CH 1"));
        EXPECT_NE(frontPanel().lamp(padKey(8)).red, 0);
        // With the mode key held, digits choose channels instead of working the transport. Key 3
        // is still down when 5 is pressed, so both channels are chosen, and key 8 then stops
        // channels 3 and 5 with a command each.
        hold(padKey(Pad::RECORDER_KEY));
        hold(padKey(3));
        press(padKey(5));
        release(padKey(3));
        release(padKey(Pad::RECORDER_KEY));
        mainframe.takeCommands();
        press(padKey(8));
        EXPECT_EQ(mainframe.takeCommands(), "set RAMRECCHANNEL3 65 = 0\nset RAMRECCHANNEL5 65 = 0\n");
    });
}

TEST_P(Machines, AreAllThatAButtonCanBeAssigned)
{
    work([&](peer::Mainframe&) {
        constexpr TCmdDestObj APPLICATION{CD_PANEL, 4}, TAPE{CD_RECORDER, 2}, KEYER{CD_PP, 0x20};
        // The lock is held over both messages and the reading of the result. The order of the
        // objects matters: the keyer comes second and aims at the same place. The value found
        // afterwards still has the tape's 2 in its low byte, so the keyer was refused.
        const ModelLock lock;
        for (const TCmdDestObj object : {TAPE, KEYER})
            CCommandSender().Send(TO_SELF, AC_SET_ABSOLUTE, APPLICATION, CMpCpApplication::MachineCtrlAssign, u8{1},
                                  u8{2}, object);
        const CMpCpApplication* const settings = CDataBase::GetInstance()->GetEntry(APPLICATION);
        EXPECT_EQ(settings->value(CMpCpApplication::MachineCtrlAssign, 6), 0x1D02);
    });
}

TEST_P(KeypadTransport, RecallsAStill)
{
    work([&](peer::Mainframe& mainframe) {
        press(padKey(Pad::RECORDER_KEY));
        mainframe.takeCommands();
        press(padKey(2));
        press(padKey(Pad::CUT));
        const CVideoObject* const channel = CDataBase::GetInstance()->GetEntryVideoObject({CD_RECORDER, 0x10});
        look();
        // The highest bit of the value isn't part of the still's number, so it is masked out
        // before the comparison with 2.
        EXPECT_EQ(channel->value(CRamRecChannel::LoadStill) & 0x7FFF, 2u) << mainframe.takeCommands();
        EXPECT_TRUE(line().starts_with("C1 ") && line().find("Portrait") != std::string::npos) << line();
        // CLEAR asks before it does anything, and a second CLEAR takes the question back: the line
        // has text after "C1" again. Below, CLEAR is answered with ENTER, and the line ends after
        // "C1".
        press(padKey(Pad::CLEAR));
        EXPECT_TRUE(line().starts_with("CLEAR? ")) << line();
        press(padKey(Pad::CLEAR));
        EXPECT_TRUE(line().starts_with("C1 "));
        type({Pad::STORE, 7, Pad::ENTER, Pad::CLEAR, Pad::ENTER});
        EXPECT_EQ(line(), "C1") << "there is nothing on the channel";
    });
}
