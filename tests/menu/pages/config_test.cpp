// What a studio sets up on the touch screen, told by what is touched there and what the mainframe answers.
#include "com/core/database.h"
#include "com/core/tasks.h"
#include "com/messages/command.h"
#include "com/messages/dispatcher.h"
#include "com/messages/warning_dialog.h"
#include "com/model/aux_crosspoint.h"
#include "com/model/crossbar.h"
#include "com/network/addresses.h"
#include "com/remote/aux_panel.h"
#include "com/tally/gpi.h"
#include "menu/pages/config/gpi_commands.h"
#include "panel/settings/control_panel.h"
#include "panel/state/assignment.h"
#include "panel/state/panel_state.h"
#include "platform/net/lan.h"
#include "tests/menu/look.h"
#include "tests/menu/pages/running_menu.h"
#include "tests/ticks.h"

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
        EXPECT_TRUE(hand::sees("IN05 (perm)")) << hand::screen();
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
        hand::touch("Modify\nAll");
        choose("IN02");
        EXPECT_EQ(mainframe.takeCommands(), "set SUBSTAB1 1 = ff ff ff ff 02 00 00 00\n") << "of the free line";
        add("IN05", "IN02");
        EXPECT_TRUE(hand::canTouch("Modify\nSubst.")) << "the first entry is selected";
        add("IN01", "IN09");
        EXPECT_GT(placeOf("IN01"), placeOf("IN05")) << "the screen is read from its end";
        hand::touch("IN01");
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
        hand::touch("Modify\nSubstab");
        mainframe.set({CD_AUX_BUS, 1}, CAuxCrosspoint::CoupledTo, std::array<u8, 4>{});  // another panel ends it
        mainframe.takeCommands();
        choose("2 - ");
        EXPECT_EQ(mainframe.takeCommands(), "set AUXBUS1 4 = 00 00 00 02\n") << "it stays ended";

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

TEST(GpiCommands, AreReadFromTheirFile)
{
    const auto sections = gpiCommandsIn("Early 1 2 3 1\n"
                                        "[Empty]\r\n[Aux\n"
                                        "Source1 \t 10 1 1 1 %1 0 0 0\r\n"
                                        " Remark 1 2 3 1\n; 1 2 3 4 1\nWrong 1 2 x 1\nMistyped 0 8 6 7 1o\n"
                                        "Cut 0 8 6 7 1ff zz 3");
    ASSERT_EQ(sections.size(), 2u);
    EXPECT_EQ(sections[0].name, "Empty");
    EXPECT_TRUE(sections[0].commands.empty());
    EXPECT_EQ(sections[1].name, "Aux") << "a name ends with its line";
    ASSERT_EQ(sections[1].commands.size(), 2u);
    const auto& [source, cut] = std::tie(sections[1].commands[0], sections[1].commands[1]);
    EXPECT_EQ(source.open(), GpiCommand::INPUT);
    EXPECT_EQ(source.command.GetRawCommand(7), (std::vector<u8>{0x27, 0x10, 1, 1, 7, 0, 0, 0}));
    EXPECT_EQ(cut.command.GetRawCommand(), (std::vector<u8>{0xE4, 0, 8, 6, 0xFF}));
    EXPECT_EQ(sections[1].find(CYMCommand(source.command.GetRawCommand(9))), 0);
    EXPECT_EQ(source.chosenIn(CYMCommand(source.command.GetRawCommand(9))), 9);
    EXPECT_EQ(sections[1].find(CYMCommand(AC_EVENT, {0, 8}, 6)), -1);
}

TEST_F(Configuration, ContactSendsACommand)
{
    operate([](peer::Mainframe& mainframe) {
        io::writeWhole("/flash3/GpiCmdMf.txt", "[Buses]\nProgram 0 1 1 1 %1 0 0 0\n");
        open(MID_CONFIG_GPI);
        const auto modify = [](std::string_view function) {
            hand::touch("Modify");
            choose(function);
        };
        modify("Buses");
        choose("Program");
        choose("IN05");
        EXPECT_EQ(mainframe.takeCommands(), "set GPI1 6 = 27 00 01 01 05 00 00 00\n");
        EXPECT_TRUE(hand::sees("Program") && hand::sees("IN05")) << hand::screen();

        modify("Command");
        hand::type("10 0 8 6");
        EXPECT_TRUE(hand::sees("The argument class is invalid.")) << hand::screen();
        hand::touch("OK");
        hand::type("e0 1o 8 6");
        EXPECT_TRUE(hand::sees("The command you entered is invalid.")) << hand::screen();
        hand::touch("OK");
        hand::type("E0 0 8 6 2");
        EXPECT_TRUE(hand::sees("e0 0 8 6") && hand::sees("2 ")) << hand::screen();

        modify("Tally In");
        hand::touch("green");
        hand::touch("Aux3");
        choose("Aux7");
        EXPECT_TRUE(hand::sees("green") && hand::sees("Aux3, Aux7")) << hand::screen();

        modify("Auto Trans");
        hand::touch("Cancel");
        modify("None");
        EXPECT_FALSE(hand::sees("green")) << hand::screen();
    });
}

TEST_F(Configuration, ContactDoesWhatWasChosenLast)
{
    operate([](peer::Mainframe& mainframe) {
        constexpr TCmdDestObj CONTACT{CD_GPI, 1}, PROGRAM{CD_PP, 1};
        constexpr int FIVE_SECONDS = 1000;
        const auto programAfter = [&](const char* function, const char* what) {
            hand::touch("Modify");
            choose(function);
            choose(what);
            EXPECT_TRUE(hand::sees(what)) << hand::screen();
            mainframe.set(PROGRAM, CCrossbar::SetProgram, u32(1));
            mainframe.set(PROGRAM, CCrossbar::SetPreset, u32(2));
            CCommandSender().Send(TO_MAINFRAME, AC_EVENT, CONTACT, CGPI::Trigger);
            taskDelay(FIVE_SECONDS);
            const CCrossbar* const crossbar = CDataBase::GetInstance()->GetEntry(PROGRAM);
            return crossbar->value(CCrossbar::SetProgram);
        };
        io::writeWhole("GpiCmdMf.txt", "[Buses]\nFive 0 1 1 1 5 0 0 0\n");
        open(MID_CONFIG_GPI);
        EXPECT_EQ(programAfter("Buses", "Five"), 5);
        EXPECT_EQ(programAfter("Auto Trans", "PP All Sel."), 2);
        EXPECT_EQ(programAfter("Buses", "Five"), 5);
    });
}

TEST_F(Configuration, AuxPanelTakesItsKeys)
{
    operate([](peer::Mainframe& mainframe) {
        constexpr TCmdDestObj THIRD{CD_AUX_PANEL, 3};
        mainframe.set(THIRD, CAuxCp::NoOfKeys, u8{12}, u8{4}, u8{6});
        open(MID_CONFIG_AUX_CP);
        hand::touch("Aux CP 1");
        hand::touch("Aux CP 3");
        EXPECT_TRUE(hand::sees("Deleg 4") && !hand::sees("Deleg 5")) << hand::screen();
        mainframe.set(THIRD, CAuxCp::DelegationFunct, std::array<u8, 5>{0, TO_MEMORY, 0x1E, 0, 1});
        look();
        EXPECT_TRUE(hand::sees("E-Mem") && hand::sees("Master")) << hand::screen();
        mainframe.takeCommands();
        hand::touch("Modify");
        hand::touch("OK");
        choose("ME1");
        EXPECT_EQ(mainframe.takeCommands(), "set AUXCP3 8 = 00 12 01 0e 01\n");
        EXPECT_TRUE(hand::sees("E-Mem") && hand::sees("ME1")) << hand::screen();

        open(MID_CONFIG_PANEL_AUX_CP);
        open(MID_CONFIG_AUX_CP);
        hand::touch("Assign");
        EXPECT_TRUE(hand::sees("2nd")) << hand::screen();
        mainframe.set(THIRD, CAuxCp::NoOfKeys, u8{12}, u8{4}, u8{0});
        look();
        EXPECT_FALSE(hand::sees("2nd")) << "keys that aren't divided are on one level";
        hand::touch("Reset\nAssign");
        hand::touch("All to\nNone");
        EXPECT_TRUE(hand::sees("none")) << hand::screen();
        hand::touch("Assign None");
        mainframe.takeCommands();
        hand::touch("Insert");
        EXPECT_EQ(mainframe.takeCommands().find("set AUXCP3 9[11] = 255"), 0u) << "the farthest key first";
    });
}

class SystemPages : public RunningMenu {
protected:
    static bool isAtHome() { return !home().GetWindow(); }
};

TEST_F(SystemPages, AreReadAndTouchedFromTheShell)
{
    operate([this](peer::Mainframe&) {
        const auto page = [this] {
            look();
            takeConsole();
            shellCall("page");
            return takeConsole();
        };
        open(MID_HOME);
        const std::string home = page();
        EXPECT_TRUE(home.starts_with("title \"Home\"\n")) << home;
        EXPECT_NE(home.find("\n269,259 \"Bgnd\\nMattes\"\n"), home.npos) << home;
        shellCall("touch \"Bgnd\\nMattes\"");
        EXPECT_TRUE(page().starts_with("title \"Color BGD 1")) << page();
        shellCall("touch \"Bgnd\\nMattes\"");
        EXPECT_NE(takeConsole().find("nothing bears \"Bgnd\\nMattes\""), std::string::npos);

        shellCall("home");
        shellCall("touch \"Recall\\nPreset\"");
        EXPECT_TRUE(page().starts_with("title \"Recall Preset\"")) << page();
        shellCall("home");
        EXPECT_TRUE(page().starts_with("title \"Home\"\n")) << "also from a popup of the Home page itself";
        io::writeWhole("/flash/info.txt", "Release 12 \xB7 new: scalers");
        open(MID_STARTUP_INFO);
        EXPECT_NE(page().find("\"Release 12 \u00B7 new: scalers\"\n"), std::string::npos) << "in UTF-8: " << page();

        open(MID_CONFIG_GPI);
        shellCall("touch \"GPI3\\t\\t\\t\"");
        EXPECT_NE(page().find("\"GPI3\\t\\t\\t\" pressed\n"), std::string::npos) << page();
        shellCall("touch \"Modify\"");
        EXPECT_TRUE(page().starts_with("title \"Select Function for GPI 3\"\n")) << "a dialog comes alone";
        shellCall("touch \"Cancel\"");
    });
}

TEST_F(SystemPages, WaitForTheMainframe)
{
    operate([](peer::Mainframe& mainframe) {
        open(MID_CONFIG_MISC);
        mainframe.plug(false);
        EXPECT_TRUE(waitFor(6000, isAtHome)) << hand::screen();
        EXPECT_EQ(home().Warning(), CYMMenuHost::NO_WARNING);
        EXPECT_FALSE(hand::canTouch("Keyers") || hand::canTouch("Recall\nPreset"));
        mainframe.plug(true);
        EXPECT_TRUE(hand::waitFor("Config - Miscellaneous", 60)) << hand::screen();
        open(MID_HOME);
        EXPECT_TRUE(hand::canTouch("Recall\nPreset"));
    });
}

TEST_F(SystemPages, TellWhatIsWrongNow)
{
    beforeStart = [] { net::serversStart(nullptr); };  // each device tells its errors by TFTP
    operate([](peer::Mainframe&) {
        open(MID_INSTALL_DIAGNOSIS);
        EXPECT_TRUE(hand::sees("none")) << hand::screen();
        board::battery(false);
        EXPECT_TRUE(hand::waitFor("controller battery low")) << hand::screen();
        board::battery(true);
        board::temperature(90, true);
        EXPECT_TRUE(hand::waitFor("controller temperature too high"))
            << "as many as before, but another one" << hand::screen();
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
            taskDelay(20);
            if (choices == 4)
                hand::touch("choice 1");  // meant for what was there before
            taskDelay(SECOND / 2);
        };
        ask(4);
        EXPECT_TRUE(hand::sees("Environment was not stored")) << hand::screen();
        EXPECT_LOOK("question");
        open(MID_HOME);
        EXPECT_TRUE(hand::sees("choice 4")) << "somebody waits for the answer";
        mainframe.takeCommands();
        hand::touch("choice 2");
        EXPECT_TRUE(hand::waitFor("Config - Miscellaneous", 5)) << hand::screen();

        ask(0);
        EXPECT_TRUE(hand::sees("Environment was not stored"));
        open(MID_AUX);
        EXPECT_TRUE(hand::sees("Aux 1")) << "a message can be left";

        const auto lock = [](bool isOn) {
            CCommandSender().Send(TO_SELF, AC_EVENT, {CD_PANEL, 1}, CMpControlPanel::PanelLock, u8{isOn});
            look();
        };
        ask(1);
        lock(true);
        EXPECT_TRUE(hand::sees("choice 1"));
        hand::touch("choice 1");
        EXPECT_TRUE(hand::sees("Panel is LOCKED")) << hand::screen();
        ask(1);
        lock(false);
        hand::touch("choice 1");
        EXPECT_TRUE(hand::sees("Aux 1")) << hand::screen();

        ask(1);
        mainframe.plug(false);
        taskDelay(4000);
        hand::touch("choice 1");
        EXPECT_TRUE(waitFor(6000, isAtHome)) << hand::screen();
        mainframe.plug(true);
        EXPECT_TRUE(hand::waitFor("Aux 1", 60)) << hand::screen();

        mainframe.plug(false);
        EXPECT_TRUE(waitFor(6000, isAtHome)) << hand::screen();
        open(MID_DEVICE_CONTROL);
        ask(1);
        EXPECT_EQ(home().GetCurrentDlgID(), MID_DEVICE_CONTROL);
        EXPECT_NE(home().GetWindow(), nullptr) << "somebody installs software there";
        mainframe.plug(true);
        EXPECT_TRUE(hand::waitFor("choice 1", 60)) << "it came before the mainframe";
    });
}

// Anybody on the network can ask in the panel's name. For a copy by FTP the panel would tell his server a password.
TEST_F(SystemPages, AnAnswerDoesNoMoreThanWhoeverAskedMight)
{
    operate([](peer::Mainframe&) {
        const u32 stranger = net::inet_addr("10.1.2.8");
        const auto errorOf = [&](u8 mode) {
            CCommandComposer copy, question;
            copy.New(AC_SET_ABSOLUTE, {CD_PANEL, 1}, CMpControlPanel::FileTransfer);
            copy.Append(mode);
            copy.Append(stranger);
            copy.Append(std::string_view("/bd/missing"));
            copy.Append(std::string_view("/x"));
            question.New(AC_SET_ABSOLUTE, CWarningTarget::ADDRESS, CWarningTarget::WarningDialog);
            question.Append(u8{1});
            for (const std::string_view text : {"WARNING!", "Clip", "Was not copied"})
                question.Append(text);
            question.Append(CIPAddress::GetInstance()->MyAddress());
            question.Append(u8{1});
            question.Append(std::string_view("retry"));
            question.Append(std::string_view("to copy"));
            question.Append(copy.Complete());
            {
                const ModelLock model;
                CMsgDispatcher::GetInstance()->DispatchMsg(question.Complete(), nullptr, stranger);
            }
            taskDelay(SECOND / 2 + 20);
            panelState().now.fileXferError = 0;
            hand::touch("retry");
            taskDelay(100);
            return int{panelState().now.fileXferError};
        };
        constexpr u8 TFTP_PUT = 2, FTP_PUT = 4;
        EXPECT_EQ(errorOf(TFTP_PUT), 1) << "the copy begins, and there is no such file";
        EXPECT_EQ(errorOf(FTP_PUT), 0) << "no copy begins";
    });
}
