// Settings and the lock of the panel, from the keypad of its first row.

#include "panel/areas/keypad/keypad.h"
#include "panel/areas/text_menu/entries.h"
#include "panel/settings/control_panel.h"
#include "panel/state/panel_state.h"
#include "tests/panel/story.h"

namespace {

using Pad = CExtraGroup;

constexpr Address SOURCE = 0x0010;

class TextMenu : public PanelStory, public testing::WithParamInterface<int> {
protected:
    TextMenu() : PanelStory(GetParam()) {}

    static void open()
    {
        hold(padKey(Pad::DURATION_KEY));
        press(Pad::STORE);
        release(padKey(Pad::DURATION_KEY));
        EXPECT_EQ(line(), "LockPanel");
    }
    static void press(int number, int times = 1)
    {
        for (; times > 0; --times)
            PanelStory::press(padKey(number));
    }
};
INSTANTIATE_TEST_SUITE_P(On, TextMenu, testing::Values(16, 20, 30));

}  // namespace

TEST_P(TextMenu, LocksAndUnlocksThePanel)
{
    work([&](peer::Mainframe& mainframe) {
        board::set("lock", "321");
        open();
        type({3, 2, 2, Pad::ENTER});
        EXPECT_EQ(line(), "LockPanel") << "that was another number";
        type({3, 2, 1, Pad::ENTER});
        EXPECT_EQ(line(), "UnlockPanel:");
        EXPECT_TRUE(isLit(padKey(1)) && isLit(padKey(Pad::ENTER)));
        EXPECT_FALSE(isLit(padKey(Pad::EDIT)) || isLit(padKey(Pad::BANK)));
        type({Pad::BANK, Pad::EDIT});
        EXPECT_EQ(line(), "UnlockPanel:");
        mainframe.takeCommands();
        PanelStory::press(SOURCE);
        EXPECT_EQ(mainframe.takeCommands(), "");
        type({9, Pad::CLEAR, 3, 2, 1, Pad::ENTER});
        EXPECT_EQ(line(), "LockPanel");
        type({Pad::EDIT});
        EXPECT_EQ(Pad::GetInstance(0)->mode(), Pad::APP_MEMORY);
    });
}

TEST_P(TextMenu, ChangesSettingsOfThePanel)
{
    work([&](peer::Mainframe&) {
        open();
        press(Pad::BANK);
        EXPECT_EQ(line(), "\x02 Panel");
        type({Pad::ENTER, Pad::STORE});
        EXPECT_EQ(line(), "HiddnSrcBlnk:off") << "the last entry";
        press(Pad::DURATION_KEY);
        EXPECT_EQ(line(), "HiddnSrcBlnk:on");
        press(Pad::STORE);
        EXPECT_EQ(line(), "SimcstUPKMod:LTC");
        press(Pad::DURATION_KEY);
        EXPECT_EQ(line(), "SimcstUPKMod:MOM");
        EXPECT_EQ(panelState().personal->simulcastUPKMode, 0) << "until Enter";
        press(Pad::ENTER);
        EXPECT_EQ(panelState().personal->simulcastUPKMode, 1);
        press(Pad::EDIT);
        EXPECT_EQ(line(), "\x02 Panel");

        type({Pad::BANK, Pad::BANK, Pad::ENTER});
        EXPECT_EQ(line(), "\x02\x02 Panel UPK");
        press(Pad::ENTER);
        EXPECT_EQ(line(), "Upk-PP-LimSt:DEF");
        press(Pad::BANK, 7);
        EXPECT_EQ(line(), "Upk-PP-Reloc:DEF");
        press(Pad::KEY_INHIBIT);
        EXPECT_EQ(line(), "Upk-PP-Reloc:RLC") << "the keypad's functions alone fit";
    });
}

TEST_P(TextMenu, LocksNothingThatWasLockedMeanwhile)
{
    work([&](peer::Mainframe&) {
        board::set("lock", "321");
        open();
        type({3, 2, 1});
        CCommandSender().Send(TO_SELF, AC_EVENT, PanelObject::ADDRESS, PanelObject::PanelLock, u8{1});
        taskDelay(2);
        type({Pad::ENTER});
        EXPECT_EQ(line(), "UnlockPanel:");
    });
}

TEST_P(TextMenu, LeavesAnEntryOpen)
{
    work([&](peer::Mainframe& mainframe) {
        Pad::GetInstance(0)->SetTransDur(Pad::durationOf(CD_PP, 0));
        type({2});
        open();
        type({Pad::EDIT});
        EXPECT_EQ(line(), "TD P/P AUTO    2");
        mainframe.takeCommands();
        type({5, 0});  // a new number
        EXPECT_EQ(mainframe.takeCommands(), "set PP_TRANSI 10[0] = 5\nset PP_TRANSI 10[0] = 50\n");
    });
}

TEST_P(TextMenu, TakesTheAddressForSimulcasts)
{
    work([&](peer::Mainframe&) {
        open();
        press(Pad::BANK, 3);
        press(Pad::ENTER);
        while (!line().starts_with("SimulcastAdr"))
            press(Pad::BANK);
        EXPECT_EQ(line(), "SimulcastAdr:000");
        press(Pad::CLEAR);
        EXPECT_EQ(line(), "SimulcastAdr:");
        press(Pad::ENTER);
        EXPECT_EQ(line(), "SimulcastAdr:Err");
        type({2, 5, 5});
        EXPECT_EQ(line(), "SimulcastAdr:Err");
        press(Pad::DURATION_KEY);
        EXPECT_EQ(line(), "SimulcastAdr:001");
        type({2, Pad::ENTER});
        EXPECT_EQ(panelState().environment->simulcastAddr, 12);
        EXPECT_EQ(line(), "SimulcastAdr:012");
    });
}

// The scripts of a satellite panel's users, by number.
TEST_P(TextMenu, KeepsWhatASatelliteHasLearned)
{
    work([&](peer::Mainframe&) {
        open();
        type({Pad::BANK, Pad::ENTER});
        while (!line().starts_with("RSatLoadUser"))
            press(Pad::BANK);
        type({7, Pad::ENTER});
        EXPECT_EQ(line(), "RSatLoadUser:ERR") << "there is none yet";
        type({Pad::BANK, 7, Pad::ENTER});
        EXPECT_EQ(line(), "RSatSaveUser: OK");
        type({Pad::STORE, 7, Pad::ENTER});
        EXPECT_EQ(line(), "RSatLoadUser: OK");
        type({Pad::BANK, Pad::BANK, 7});
        EXPECT_EQ(line(), "RSatKillUser:7");
        press(Pad::ENTER);
        EXPECT_EQ(line(), "RSatKillUser: OK");
    });
}

TEST_P(TextMenu, CalibratesTheLevers)
{
    work([&](peer::Mainframe&) {
        open();
        press(Pad::BANK, 3);
        press(Pad::ENTER);
        press(Pad::BANK, 4);
        EXPECT_TRUE(line().starts_with("FaderAdj:"));
        press(Pad::ENTER);
        EXPECT_EQ(line(), "FaderAdj:  UPPER");
        press(Pad::BANK);
        press(Pad::STORE);
        const TCpEnvironment::Fader before = panelState().environment->faderAdjust[0];
        press(Pad::ENTER);
        press(Pad::ENTER);
        EXPECT_EQ(line(), "FaderAdj:  LOWER");
        press(Pad::ENTER);
        EXPECT_EQ(line(), "FaderAdj:    ADJ") << before.lower;
    });
}

TEST_P(TextMenu, SetsTheColourLimitOfTheSwitcher)
{
    work([&](peer::Mainframe& mainframe) {
        open();
        press(Pad::STORE);
        EXPECT_EQ(line(), "\x02 EBox");
        type({Pad::ENTER, Pad::BANK, Pad::CLEAR});
        EXPECT_EQ(line(), "ColorLimit: 100%");
        type({3, 4});
        EXPECT_EQ(line(), "ColorLimit: 100%") << "33 is the most";
        type({1, Pad::ENTER});
        EXPECT_TRUE(mainframe.takeCommands().ends_with(" 33 = 124\n"));
        EXPECT_EQ(line(), "ColorLimit: 101%");
    });
}

// Every line of every directory fits the display, whatever its value.
TEST_P(TextMenu, ShowsEachEntry)
{
    work([&](peer::Mainframe&) {
        open();
        for (int directory = 1; directory < 5; ++directory) {
            press(Pad::BANK);
            press(Pad::ENTER);
            const std::string first = line();
            int entries = 0;
            do {
                EXPECT_FALSE(line().empty() || line().find('?') != std::string::npos) << line();
                press(Pad::BANK);
            } while (line() != first && ++entries < 60);
            EXPECT_LT(entries, 60);
            press(Pad::EDIT);
        }
    });
}
