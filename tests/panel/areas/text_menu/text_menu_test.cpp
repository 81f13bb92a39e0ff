// Settings and the lock of the panel, from the keypad of its first row.

#include "panel/areas/keypad/keypad.h"
#include "panel/areas/text_menu/entries.h"
#include "panel/hardware/model.h"
#include "panel/settings/control_panel.h"
#include "panel/state/assignment.h"
#include "panel/state/panel_state.h"
#include "platform/io/io.h"
#include "tests/panel/story.h"

#include <algorithm>

namespace {

using Pad = CExtraGroup;

// A key outside the keypad, pressed to see that a locked panel sends nothing for it.
constexpr Address SOURCE = 0x0010;

// The base class gets the panel's number from the parameter, so each test runs on 16, 20 and 30. A
// test works the keypad inside work() and reads the result from line(), from the mainframe's
// commands or from the panel's state.
class TextMenu : public PanelStory, public testing::WithParamInterface<int> {
protected:
    TextMenu() : PanelStory(GetParam()) {}

    // The menu opens on STORE while the duration key is held. That key is let go before anything
    // else, so the tests start with no key down, on the first entry.
    static void open()
    {
        hold(padKey(Pad::DURATION_KEY));
        press(Pad::STORE);
        release(padKey(Pad::DURATION_KEY));
        EXPECT_EQ(line(), "LockPanel");
    }
    // Takes a number on the keypad and hides the base class's press(), which takes an address.
    // Keys elsewhere on the panel need PanelStory::press().
    static void press(int number, int times = 1)
    {
        for (; times > 0; --times)
            PanelStory::press(padKey(number));
    }
};
INSTANTIATE_TEST_SUITE_P(On, TextMenu, testing::Values(16, 20, 30));

}  // namespace

TEST_P(TextMenu, LeavesTheMemorysTimeAsItIs)
{
    work([&](peer::Mainframe& mainframe) {
        // The menu is opened and left again before the duration key comes up. A release on its own
        // must not act as a stroke of that key.
        press(Pad::DURATION_KEY);
        hold(padKey(Pad::DURATION_KEY));
        press(Pad::STORE);
        press(Pad::EDIT);
        mainframe.takeCommands();
        release(padKey(Pad::DURATION_KEY));
        EXPECT_EQ(mainframe.takeCommands(), "") << "the key was held for the menu";
    });
}

TEST_P(TextMenu, LocksAndUnlocksThePanel)
{
    work([&](peer::Mainframe& mainframe) {
        board::set("lock", "321");
        open();
        // One digit off the number set above, so the panel stays unlocked and the same entry stays
        // open.
        type({3, 2, 2, Pad::ENTER});
        EXPECT_EQ(line(), "LockPanel") << "that was another number";
        type({3, 2, 1, Pad::ENTER});
        EXPECT_EQ(line(), "UnlockPanel:");
        // While locked, the keypad lights only what helps to unlock it. BANK and EDIT are dark
        // and, as the next strokes show, do nothing.
        EXPECT_TRUE(isLit(padKey(1)) && isLit(padKey(Pad::ENTER)));
        EXPECT_FALSE(isLit(padKey(Pad::EDIT)) || isLit(padKey(Pad::BANK)));
        type({Pad::BANK, Pad::EDIT});
        EXPECT_EQ(line(), "UnlockPanel:");
        mainframe.takeCommands();
        PanelStory::press(SOURCE);
        EXPECT_EQ(mainframe.takeCommands(), "");
        // CLEAR drops the 9, so the number counts as 321 and not as 9321.
        type({9, Pad::CLEAR, 3, 2, 1, Pad::ENTER});
        EXPECT_EQ(line(), "LockPanel");
        type({Pad::EDIT});
        EXPECT_EQ(Pad::GetInstance(0)->mode(), Pad::APP_MEMORY);
        EXPECT_EQ(line(), "REG   00") << "the key that opened the menu has opened nothing else";
    });
}

TEST_P(TextMenu, ChangesSettingsOfThePanel)
{
    work([&](peer::Mainframe&) {
        open();
        // BANK goes to the next entry and STORE to the one before.
        press(Pad::BANK);
        EXPECT_EQ(line(), "\x02 Panel");
        // Enter opens the directory at its first entry. One step back from there goes round to the
        // last.
        type({Pad::ENTER, Pad::STORE});
        EXPECT_EQ(line(), "HiddnSrcBlnk:off") << "the last entry";
        press(Pad::DURATION_KEY);
        EXPECT_EQ(line(), "HiddnSrcBlnk:on");
        press(Pad::STORE);
        EXPECT_EQ(line(), "SimcstUPKMod:LTC");
        // A new value is only shown at first. The setting changes with Enter, as the two checks of
        // simulcastUPKMode tell.
        press(Pad::DURATION_KEY);
        EXPECT_EQ(line(), "SimcstUPKMod:MOM");
        EXPECT_EQ(panelState().personal->simulcastUPKMode, 0) << "until Enter";
        press(Pad::ENTER);
        EXPECT_EQ(panelState().personal->simulcastUPKMode, 1);
        // Inside a directory EDIT goes up one level, to the directory's own line. It closes the
        // menu only from the top.
        press(Pad::EDIT);
        EXPECT_EQ(line(), "\x02 Panel");

        // The third directory begins with a directory of its own, hence the second mark in the
        // line and one more Enter.
        type({Pad::BANK, Pad::BANK, Pad::ENTER});
        EXPECT_EQ(line(), "\x02\x02 Panel UPK");
        press(Pad::ENTER);
        EXPECT_EQ(line(), "Upk-PP-LimSt:DEF");
        press(Pad::BANK, 7);
        EXPECT_EQ(line(), "Upk-PP-Reloc:DEF");
        // A function key chooses its own value directly, without stepping through the others.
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
        // The lock comes from elsewhere after the number was typed but before Enter. That Enter
        // must not use the digits to undo the lock.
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
        // Leaves a 2 in the entry for the duration. Opening and closing the menu has to bring it
        // back as it was.
        type({2});
        open();
        type({Pad::EDIT});
        EXPECT_EQ(line(), "TD P/P AUTO    2");
        mainframe.takeCommands();
        // The 2 is still shown but no longer added to: the digits give 5 and then 50, not 25 and
        // 250.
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
        // Steps on by name, so the test doesn't depend on where the entry stands in its directory.
        while (!line().starts_with("SimulcastAdr"))
            press(Pad::BANK);
        EXPECT_EQ(line(), "SimulcastAdr:000");
        press(Pad::CLEAR);
        EXPECT_EQ(line(), "SimulcastAdr:");
        // An empty field is no address: Enter shows an error instead of taking it as 0.
        press(Pad::ENTER);
        EXPECT_EQ(line(), "SimulcastAdr:Err");
        // 255 is refused while it is being typed, without Enter.
        type({2, 5, 5});
        EXPECT_EQ(line(), "SimulcastAdr:Err");
        press(Pad::DURATION_KEY);
        EXPECT_EQ(line(), "SimulcastAdr:001");
        // The digit is added to the 1 shown, which makes 12.
        type({2, Pad::ENTER});
        EXPECT_EQ(panelState().environment->simulcastAddr, 12);
        EXPECT_EQ(line(), "SimulcastAdr:012");
    });
}

TEST_P(TextMenu, TellsWhetherKeyersHaveASecondLevel)
{
    work([&](peer::Mainframe&) {
        open();
        press(Pad::BANK, 3);
        type({Pad::ENTER, Pad::STORE});
        EXPECT_EQ(line(), "KeyDelPPShft:no") << "the last entry";
        press(Pad::DURATION_KEY);
        // On a panel with a menu panel the value can't be changed and stays at no. On the others
        // the same key turns it to yes.
        EXPECT_EQ(line(), hasMenuPanel() ? "KeyDelPPShft:no" : "KeyDelPPShft:yes");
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
        // The next entry saves. It accepts Enter with the number cleared.
        type({Pad::BANK, Pad::CLEAR, Pad::ENTER});
        EXPECT_EQ(line(), "RSatSaveUser: OK");
        // The duration key, which changes the value of other entries, does nothing here.
        type({Pad::CLEAR, Pad::DURATION_KEY});
        EXPECT_EQ(line(), "RSatSaveUser:  0") << "only digits choose a user";
        type({7, Pad::ENTER});
        EXPECT_EQ(line(), "RSatSaveUser: OK");
        // Back to the entry that failed at first: user 7 has been saved in between, so loading
        // works now.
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
        // Leaves the entry halfway and comes back, which drops the step already begun. The Enter
        // below starts again at UPPER; had the step been kept, the Enter after the first move
        // would be past LOWER.
        press(Pad::BANK);
        press(Pad::STORE);
        // Moves only the levers this panel has, then waits so that their positions are read before
        // the next Enter takes them.
        const auto moveAll = [](int position) {
            for (const auto fader : frontPanel().fitted(electronics::Kind::fader))
                frontPanel().move(fader, position);
            taskDelay(3);
        };
        press(Pad::ENTER);
        moveAll(4000);
        press(Pad::ENTER);
        EXPECT_EQ(line(), "FaderAdj:  LOWER");
        moveAll(0);
        press(Pad::ENTER);
        EXPECT_EQ(line(), "FaderAdj:    ADJ");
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
        // The digits are the part above 100%. 34 is over the limit, so the entry falls back to
        // 100%, while the 1 below gives 101%.
        type({3, 4});
        EXPECT_EQ(line(), "ColorLimit: 100%") << "33 is the most";
        type({1, Pad::ENTER});
        EXPECT_TRUE(mainframe.takeCommands().ends_with(" 33 = 124\n"));
        EXPECT_EQ(line(), "ColorLimit: 101%");
    });
}

// What Enter has taken stays shown: a setting since it is that now, another choice until its entry is left. So it does the
// same thing when it is pressed once more, and never another one.
TEST_P(TextMenu, TakesAgainWhatItShows)
{
    constexpr int VALUES = 2, TICKS_TO_CHANGE = 110;
    // A directory, a row of steps, a restart, and what some panels always have or never.
    constexpr const char* OTHERS[] = {"\x02", "FaderAdj", "VS:", "KeyDelPPShft"};
    work([&](peer::Mainframe& mainframe) {
        // A picture of everything an entry may change, kept as raw bytes so that two can be
        // compared at once. Of the scripts it holds only whether there is one for each user from 0
        // to 9.
        const auto settings = [] {
            std::string all;
            const auto add = [&](const auto& record) {
                all.append(reinterpret_cast<const char*>(&record), sizeof record);
            };
            add(*panelState().personal);
            add(*panelState().environment);
            add(CAssign::GetInstance()->record<TAssignTable>());
            for (int user = 0; user < 10; ++user) {
                std::string script;
                // The script stays empty when there is no file to read, and that counts as a 0.
                io::readWhole(("/appdisk/satpanel/user00" + std::to_string(user) + ".sat").c_str(), script);
                all += script.empty() ? '0' : '1';  // it tells when it was written
            }
            return all;
        };
        open();
        int taken = 0;
        for (int directory = 1; directory < 5; ++directory) {
            press(Pad::BANK);
            press(Pad::ENTER);
            const std::string first = line();
            int entries = 0;
            // The entries go round, so coming back to the first line gives their number and leaves
            // the menu there. The first line has to be unique within its directory.
            do {
                press(Pad::BANK);
                ++entries;
            } while (line() != first);
            // The step to the next entry belongs to the loop's head, so the skipped ones are
            // passed as well.
            for (; entries > 0; --entries, press(Pad::BANK)) {
                if (std::ranges::any_of(OTHERS, [now = line()](const char* other) { return now.starts_with(other); }))
                    continue;
                for (int value = 0; value < VALUES; ++value) {
                    const std::string shown = line(), entry = shown.substr(0, shown.find(':'));
                    // The satellite's entries take a user's number, 1 and then 2. The others step
                    // to their next value.
                    press(entry.starts_with("RSat") ? value + 1 : Pad::DURATION_KEY);
                    const std::string chosen = line();
                    // Where the text stays the same, a lit Enter has to show that there is
                    // something to take.
                    EXPECT_TRUE(chosen != shown || isLit(padKey(Pad::ENTER))) << shown << " doesn't change at once";
                    mainframe.takeCommands();
                    press(Pad::ENTER);
                    taskDelay(TICKS_TO_CHANGE);
                    // Both are taken after the first Enter. The second has to send the same
                    // commands and leave the settings as they are here, so a toggle or a step
                    // further would show up.
                    const std::string commands = mainframe.takeCommands(), before = settings();
                    const bool isOther = entry.starts_with("RSat") || chosen == "ShftBuPerBus:OFF";  // OK, or refused
                    EXPECT_TRUE(line() == chosen || isOther) << chosen << " is now " << line();
                    press(Pad::ENTER);
                    taskDelay(TICKS_TO_CHANGE);
                    EXPECT_EQ(mainframe.takeCommands(), commands) << chosen;
                    EXPECT_TRUE(settings() == before) << chosen;
                    ++taken;
                }
            }
            press(Pad::EDIT);
        }
        // Two values are counted for each entry, so more than 25 entries must have been tried.
        // Otherwise a menu that opened nothing would pass.
        EXPECT_GT(taken, 50);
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
                // The limit of 60 ends the loop should the first line never come back, and the
                // check below then fails. The last step isn't counted, as the comparison comes
                // first.
                press(Pad::BANK);
            } while (line() != first && ++entries < 60);
            EXPECT_LT(entries, 60);
            press(Pad::EDIT);
        }
    });
}
