// What the operator does with effects memories on the touch screen, and what the mainframe makes of it.
#include "com/memory/memory.h"
#include "com/messages/command.h"
#include "menu/controls/kinds.h"
#include "menu/controls/menu_page.h"
#include "menu/params/worked_on.h"
#include "tests/menu/pages/running_menu.h"

namespace {

class Memories : public RunningMenu {};

}  // namespace

TEST_F(Memories, ControlWhatTheOperatorChooses)
{
    operate([](peer::Mainframe& mainframe) {
        workOn(Last::ME, CD_ME1);
        open(MID_HOME);
        hand::touch("Master\nE-Mem");
        hand::touch("Define\nMemo");
        EXPECT_EQ(title(), "Master E-Mem - Define Memo");
        EXPECT_TRUE(hand::canTouch("Enable\nME2"));
        mainframe.takeCommands();
        hand::touch("Enable\nME2");
        EXPECT_EQ(mainframe.takeCommands(), "set DEF_APP_MEMO 8 = 02 ff 00\n");
        hand::touch("X-Bar");
        EXPECT_EQ(mainframe.takeCommands(), "set CRSBAR_2 7 = 1e 00 00\n"
                                            "set CRSBAR_2 8 = 1e 00 00\n"
                                            "set DEF_APP_MEMO 8 = 02 01 01\n");
        hand::touch("Pgm");
        EXPECT_EQ(mainframe.takeCommands(), "set CRSBAR_2 7 = 1e 00 01\n");
        hand::touch("Pgm");
        EXPECT_EQ(mainframe.takeCommands(), "set DEF_APP_MEMO 8 = 02 01 01\n"
                                            "set CRSBAR_2 7 = 1e 00 00\n");
        EXPECT_TRUE(isPressed("Pgm"));
        EXPECT_TRUE(isPressed("X-Bar"));
        hand::touch("Enable\nMscInt");  // all of it is out now
        hand::touch("Enable\nMscInt");
        mainframe.takeCommands();
        hand::touch("Modify");
        hand::touch("Aux 3");
        hand::touch("OK");
        const std::string commands = mainframe.takeCommands();
        EXPECT_NE(commands.find("set DEF_APP_MEMO 8 = 10 02 01\nset DEF_APP_MEMO 8 = 10 03 00\n"), std::string::npos)
            << commands;
        EXPECT_NE(commands.find("set DEF_APP_MEMO 8 = 10 30 01\n"), std::string::npos) << commands;

        open(MID_HOME);
        hand::touch("M/E\nE-Mem");
        EXPECT_EQ(title(), "ME1 E-Mem - Define Memo");
        EXPECT_FALSE(hand::canTouch("Enable\nME2"));
        EXPECT_TRUE(hand::canTouch("Enable\nME1"));
        EXPECT_TRUE(hand::sees("Modify")) << "what isn't in an M/E stays";
    });
}

TEST_F(Memories, StoreRecallAndRenameRegisters)
{
    operate([](peer::Mainframe& mainframe) {
        workOn(Last::ME, CD_ME1);
        open(MID_EMEM_ME);
        EXPECT_EQ(title(), "ME1 E-Mem - Timeline");
        mainframe.takeCommands();
        hand::touch(" 3");
        EXPECT_EQ(commandsTo(mainframe), "set ME1_MEMO 1 = 01 03\n");
        EXPECT_FALSE(hand::canTouch("Resume"));
        hand::touch("Store");
        EXPECT_TRUE(hand::sees("Do you really want to store the current state\nto register 3")) << hand::screen();
        hand::touch("OK");
        EXPECT_EQ(commandsTo(mainframe), "event ME1_MEMO 4: 03 fe ff\n");
        EXPECT_TRUE(hand::sees("SN")) << hand::screen();
        mainframe.set({CD_ME1, CMemo::INSTANCE}, CMemo::Select, u8{CMemo::PRESET}, u8{7});  // a colleague chooses his
        look();
        hand::touch("Modify");
        hand::touch("Rename\nShort");
        hand::type("AB");
        EXPECT_EQ(commandsTo(mainframe), "set ME1_MEMO 39 = 03 00 02 41 42\n");
        EXPECT_TRUE(hand::sees("AB")) << hand::screen();
        hand::touch("Cut");
        EXPECT_EQ(commandsTo(mainframe), "event ME1_MEMO 3: 03 fe ff\n");
        hand::touch("Modify");
        hand::touch("Copy");
        hand::touch(" 5");
        hand::touch("Modify");
        hand::touch("Paste");
        EXPECT_EQ(commandsTo(mainframe), "set ME1_MEMO 1 = 01 05\n"
                                         "event ME1_MEMO 45: 03 05\n");
        hand::touch("Lock\nRegister");
        EXPECT_EQ(commandsTo(mainframe), "set ME1_MEMO 47 = 05 01\n");
        EXPECT_FALSE(hand::canTouch("Store"));
        EXPECT_FALSE(hand::canTouch("Edit"));
        hand::touch(" 3");
        hand::touch("Edit");
        EXPECT_EQ(commandsTo(mainframe), "set ME1_MEMO 1 = 01 03\n"
                                         "set ME1_MEMO 1 = 01 03\n"
                                         "set ME1_MEMO 2 = 4\n");
        EXPECT_FALSE(hand::canTouch("Store"));
        hand::touch("Save /\nDiscard");
        hand::touch("Discard\nChanges");
        EXPECT_EQ(commandsTo(mainframe), "set ME1_MEMO 2 = 3\n");
        EXPECT_TRUE(hand::canTouch("Edit"));
    });
}

// A colleague stores there, or deletes it, while the question is open: it would hit another content than was seen.
TEST_F(Memories, OverwriteOnlyWhatTheOperatorHasSeen)
{
    operate([](peer::Mainframe&) {
        open(MID_EMEM_MASTER);
        hand::touch(" 3");
        const auto endsWhen = [](const char* button, const char* answer, CMemo::Kw kw, auto... data) {
            hand::touch(button);
            EXPECT_TRUE(hand::sees(answer)) << hand::screen();
            CCommandSender().Send(TO_MAINFRAME, AC_EVENT, CMemo::MASTER, kw, u8{3}, data...);
            look();
            EXPECT_FALSE(hand::sees(answer)) << hand::screen();
        };
        endsWhen("Store", "OK", CMemo::StoreSnapshot, u8{0xFE}, u8{0xFF});
        endsWhen("Modify", "Paste", CMemo::Delete);
    });
}

// Also when a colleague runs it with his lever, or as a machine: no register comes on air by a touch on "Pause".
TEST_F(Memories, HoldWhatRuns)
{
    static constexpr struct {
        u8 mode, motion;
        const char *button, *sent;
        u8 reverse = 0;
    } CASES[] = {
        {CMemo::CUT, TAPE_STOP, "Resume", "set ME1_MEMO 65 = 1\n"},
        {CMemo::CUT, TAPE_STOP, "Resume", "set ME1_MEMO 65 = 2\n", 1},  // as "Reverse" shows
        {CMemo::CUT, TAPE_PLAY, "Pause", "set ME1_MEMO 65 = 10\n"},
        {CMemo::AUTO, TAPE_PLAY, "Pause", "set ME1_MEMO 65 = 10\n"},
        {CMemo::FADE, TAPE_STOP, "Resume", "set ME1_MEMO 65 = 1\n"},
        {CMemo::FADE, TAPE_PLAY, "Pause", "set ME1_MEMO 65 = 10\n"},
        {CMemo::ATL, TAPE_STOP, "Pause", ""},
        {CMemo::STOP, TAPE_STOP, "Cut", "event ME1_MEMO 3: 03 fe ff\n"},
    };
    operate([](peer::Mainframe& mainframe) {
        constexpr TCmdDestObj MEMORY{CD_ME1, CMemo::INSTANCE};
        workOn(Last::ME, CD_ME1);
        open(MID_EMEM_ME);
        hand::touch(" 3");
        mainframe.refusesCommands = true;
        for (const auto& [mode, motion, button, sent, reverse] : CASES) {
            mainframe.set(MEMORY, CMemo::Operation, mode);
            mainframe.set(MEMORY, CMemo::TapeMotion, motion);
            mainframe.set(MEMORY, CMemo::Reverse, reverse);
            look();
            EXPECT_EQ(dynamic_cast<const Shown*>(hand::find("Reverse"))->look.pressed, reverse != 0);
            mainframe.takeCommands();
            EXPECT_EQ(hand::canTouch(button), *sent != 0) << button << " in mode " << int{mode};
            if (*sent)
                hand::touch(button);
            EXPECT_EQ(commandsTo(mainframe), sent) << button << " in mode " << int{mode};
        }
    });
}

// By its number alone it would be another register, or none, and what lies where he pastes would be lost.
TEST_F(Memories, PasteWhatWasCopiedOrNothing)
{
    operate([](peer::Mainframe&) {
        const auto change = [](const char* number, const char* how) {
            hand::touch(number);
            hand::touch("Modify");
            const bool can = hand::canTouch(how);
            hand::touch(can ? how : "Cancel");
            return can;
        };
        const auto turnTo = [](u8 me) {
            workOn(Last::ME, me);
            open(MID_EMEM_ME);
        };
        for (const u8 me : {CD_ME2, CD_ME1}) {
            turnTo(me);
            for (const char* const button : {" 3", "Store", "OK", " 5", "Store", "OK"})
                hand::touch(button);
        }
        for (const char* const how : {"Cut", "Copy"}) {
            EXPECT_TRUE(change(" 3", how));
            turnTo(CD_ME2);
            EXPECT_FALSE(change(" 5", "Paste")) << how << ": a register of another memory";
            turnTo(CD_ME1);
        }
        EXPECT_TRUE(change(" 4", "Paste"));
        EXPECT_TRUE(change(" 3", "Delete"));
        EXPECT_FALSE(change(" 5", "Paste")) << "it isn't there any more";
    });
}

TEST_F(Memories, OpenOnTheRegisterOnProgram)
{
    operate([](peer::Mainframe& mainframe) {
        workOn(Last::ME, CD_ME1);
        open(MID_EMEM_ME);
        for (const char* const button : {" 3", "Store", "OK", "Cut", " 5"})
            hand::touch(button);
        open(MID_HOME);
        mainframe.takeCommands();
        open(MID_EMEM_ME);
        EXPECT_EQ(commandsTo(mainframe), "set ME1_MEMO 1 = 01 03\n");
        hand::touch("Lock\nRegister");
        EXPECT_EQ(commandsTo(mainframe), "set ME1_MEMO 47 = 03 01\n");
        hand::touch("Show\nText");
        EXPECT_EQ(mainframe.takeCommands(), "event ME1_MEMO 32: ff 0f 00 00\n") << "its steps";
    });
}

TEST_F(Memories, ShowWhichRegisterIsMeant)
{
    operate([](peer::Mainframe& mainframe) {
        open(MID_EMEM_SAVE_RECALL);
        hand::touch("Edit");
        mainframe.set(CMemo::MASTER, CMemo::Select, u8{CMemo::PRESET}, u8{7});
        look();
        hand::touch("Save\nRecall");
        const ControlTable& registers = *hand::all<ControlTable>().front();
        EXPECT_EQ(registers.At(registers.GetSelection()).value, 7) << "that one is edited now";
    });
}
