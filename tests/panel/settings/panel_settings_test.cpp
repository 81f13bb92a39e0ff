// The panel's own settings: what operator, menu and files may set, and that every file gives back what it was made of.

#include "com/settings/environment_file.h"
#include "com/settings/settings_driver.h"
#include "panel/areas/machines/machine_control.h"
#include "panel/hardware/hardware.h"
#include "panel/hardware/model.h"
#include "platform/electronics/front_panel.h"
#include "tests/panel/panel_objects.h"

#include <algorithm>
#include <fstream>
#include <random>

namespace {

constexpr const char* PATH = "/ramdisk/CPPersonal.ini";

// Returns what the object writes as its section, by way of a file on the RAM disk. Opening with
// "w" drops the text of an earlier call.
std::string sectionOf(CVideoObject& object)
{
    const std::unique_ptr<FILE, io::Closer> file(io::fopen("/ramdisk/section", "w"));
    EXPECT_EQ(object.SaveEnvironmentSettings(file.get()), 1);
    // The writing handle stays open until the function returns, so its buffer has to be flushed
    // before the second handle can read the whole text.
    std::fflush(file.get());
    const std::unique_ptr<FILE, io::Closer> written(io::fopen("/ramdisk/section", "r"));
    std::string text;
    // An int keeps EOF apart from a byte 0xFF; a char could not.
    for (int character; (character = std::fgetc(written.get())) != EOF;)
        text += static_cast<char>(character);
    return text;
}

TEST_F(PanelTest, TheEnvironmentComesBackFromItsFile)
{
    runPanel([&] {
        // Without dropping the cache the new text might not be read. The return type is deduced as
        // a value, so a result is a copy and stays as it was when a later load overwrites the
        // record.
        const auto load = [&](std::string_view text) {
            write("/ramdisk/envir_cp.ini", text);
            InvalidateEnvironmentCache();
            environment().InitEnvironmentSettings();
            return environment().record<TCpEnvironment>();
        };
        // A section with nothing in it leaves every setting to its default.
        const TCpEnvironment first = load("[CPENVIR]\r\n");
        EXPECT_EQ(std::tuple(first.meDelAssignment[4][2], first.meDelAssignment[0][3], first.numShiftButtons),
                  std::tuple(3, 0, 2));
        environment().DriveEnvirAndAppli();  // no fader was ever adjusted
        EXPECT_EQ(environment().record<TCpEnvironment>().faderAdjust[4].checksum, 4096);

        // Each byte that belongs to a setting survives, whatever the operator has chosen.
        TCpEnvironment& now = environment().record<TCpEnvironment>();
        // The fixed seed gives the same values on each run, so a failure can be repeated.
        std::minstd_rand chance(3);
        // The span runs over the rows as one flat sequence of bytes; sizeof serves as the count
        // only because an element is one byte. Functions stay below 68 and, in the next loop, M/Es
        // below 6, so that reading has no reason to correct them.
        for (u8& function : std::span(&now.upkFunctions[0][0], sizeof now.upkFunctions))
            function = static_cast<u8>(chance() % 68);
        for (u8& me : std::span(&now.meDelAssignment[0][0], sizeof now.meDelAssignment))
            me = static_cast<u8>(chance() % 6);
        // The third number is the sum of the first two, 100 + 4000 = 4100. Numbers that do not fit
        // together could be replaced on reading, and the comparison below would fail.
        now.faderAdjust[3] = {100, 4000, 4100, 1, 0};
        now.simulcastAddr = 254;
        const TCpEnvironment before = now;
        const std::string text = sectionOf(environment());
        // One line for the section's name and 225 for settings. A setting added to or taken from
        // the file changes this count.
        EXPECT_EQ(std::ranges::count(text, '\n'), 1 + 225);
        const TCpEnvironment after = load(text);
        EXPECT_EQ(std::memcmp(&before, &after, sizeof before), 0);

        // A text that ends too early gives defaults for what it lacks, and never a value that is none.
        for (std::size_t length = 0; length < text.size(); length += 53) {
            // Steps of 53 characters make the cuts fall at varying places: in a name, in a number
            // or between lines. Length 0 lacks even the section's name.
            load(std::string_view(text).substr(0, length));
            EXPECT_EQ(wrongValues(environment()), "") << length;
        }
        // A word, a number too large for a switch, one beyond the fader's range and a negative one
        // become 0, 1, 4095 and 0. The lines end without \r here, which must not matter either.
        const TCpEnvironment wrong =
            load("[CPENVIR]\nPgmPstMode=abc\nCutRight=9\nFader0Lower=5000\nDsk1Delegation=-1\n");
        // Adding 0 makes a temporary int, so that std::tuple does not have to bind a reference to
        // the member itself.
        EXPECT_EQ(std::tuple(wrong.pgmPstMode, wrong.cutRight, wrong.faderAdjust[0].lower + 0, wrong.dskDelegation[1]),
                  std::tuple(0, 1, 4095, 0));
    });
}

TEST_F(PanelTest, TheOperatorTakesHisSettingsAlong)
{
    runPanel([&] {
        TCpPersonalSettings& now = personal().record<TCpPersonalSettings>();
        EXPECT_EQ(std::tuple(now.beeperEnabled, now.trackballGain + 0, now.busLevelDelAssignment[0]),
                  std::tuple(1, 819, 0xFF));
        // A gain of 0 is not kept: the file below shows 8=81, where the default was 819.
        send(personal(), CMpCpPersonalSettings::TrackballGain, {0, 0});
        send(personal(), CMpCpPersonalSettings::MaKEMemoAttachmentPlayMode, {255}, AC_INCREMENT);
        send(personal(), CMpCpPersonalSettings::BusLevelDelAssignment, {3, 7});
        personal().WriteToFile(PATH);
        const std::string text = contents(PATH);
        EXPECT_TRUE(text.starts_with("[CP-Personal]\r\n1=1\r\n3=1\r\n7=0\r\n8=81\r\n9=819\r\n1b=1\r\n1c=0\r\n1d=2\r\n"))
            << text.substr(0, 100);
        EXPECT_NE(text.find("\r\n2d=255,255,255,7,255"), text.npos);

        const TCpPersonalSettings before = now;
        // With the record cleared, the comparison can succeed only if the file brings back every
        // byte that was not zero.
        std::memset(static_cast<void*>(&now), 0, sizeof now);
        personal().ReadFromFile(PATH);
        EXPECT_EQ(std::memcmp(&before, &now, sizeof now), 0);

        // Keys are hexadecimal numbers. The three numbers of 2d replace entries 0 to 2, while
        // entry 3 keeps the 7 from the previous reading. The last line would switch the beeper
        // off, but reading has ended before it.
        write(PATH, "[CP-Personal]\r\n8=10\r\n2d=1,2,3\r\n7f=5\r\nbeeper=0\r\n1=0\r\n");
        personal().ReadFromFile(PATH);
        EXPECT_EQ(std::tuple(now.trackballGain + 0, now.busLevelDelAssignment[2], now.busLevelDelAssignment[3]),
                  std::tuple(10, 3, 7));
        EXPECT_EQ(now.beeperEnabled, 1) << "after a line of another kind nothing counts";

        // Sent without AC_EVENT the message changes nothing; the same data as an event selects
        // assignment 3.
        send(personal(), CMpCpPersonalSettings::BusLevelDelDefaultAssignment, {3});
        EXPECT_EQ(personal().GetBusLevelDefaultAssignment(), 0);
        send(personal(), CMpCpPersonalSettings::BusLevelDelDefaultAssignment, {3}, AC_EVENT);
        EXPECT_EQ(personal().GetBusLevelDefaultAssignment(), 3);
        // The list has 32 entries and a panel uses the last ones, as many as it has source keys.
        // Assignment 3 puts 0xF9 on the first of these and 0xFA on the last.
        const int first = 32 - panelKeys().sources;
        EXPECT_EQ(std::pair(now.busLevelDelAssignment[first], now.busLevelDelAssignment[31]),
                  std::pair(u8{0xF9}, u8{0xFA}));

        // Another panel has fewer keys: its shift buttons stand at the left end here too.
        write(PATH, "[CP-Personal]\r\n2c=1\r\n2d=255,255,255,255,255,255,255,255,255,249,250,255\r\n2e=1\r\n");
        personal().ReadFromFile(PATH);
        EXPECT_EQ(personal().GetBusLevelDefaultAssignment(), 1);
    });
}

// Its shift keys always stand in its rows, while other panels are delivered without any there.
TEST_F(PanelTest, APanelWithAMenuPanelKeepsItsShiftKeys)
{
    // The temporary stream is closed at the end of this statement, so the type is in the file
    // before the panel starts.
    std::ofstream(folder + "/board.ini") << "type = 0x0E\n";
    runPanel([&] {
        // The file names no shift keys and has 0 for 2c and 2e, yet the panel must end up with
        // assignment 2 and one shift button per row.
        write(PATH, "[CP-Personal]\r\n2c=0\r\n2d=255,255\r\n2e=0\r\n");
        personal().ReadFromFile(PATH);
        EXPECT_EQ(personal().GetBusLevelDefaultAssignment(), 2);
        EXPECT_EQ(personal().record<TCpPersonalSettings>().shiftButtonsPerBusRow, 1);
    });
}

TEST_F(PanelTest, TheApplicationCarriesThePanelsPart)
{
    runPanel([&] {
        TCpApplication& now = application().record<TCpApplication>();
        send(application(), CMpCpApplication::LogoOnAir, {2});
        // 3 is refused and the 2 from the message before stays.
        send(application(), CMpCpApplication::LogoOnAir, {3});
        // The first two bytes choose the entry, 1 * 4 + 2 = 6, and the others are its value, high
        // byte first: 0x1D02.
        send(application(), CMpCpApplication::MachineCtrlAssign, {1, 2, 0x1D, 0x02});
        EXPECT_EQ(std::tuple(now.logoOnAir, now.machCtrlAssign[6] + 0, now.machCtrlAssign[15] + 0),
                  std::tuple(2, 0x1D02, 0x00A0));

        const TCpApplication before = now;
        CAppSettingsDriver writer("appli_cp.ini", 0);
        const std::string text = writer.text();
        // 33554431 is 0x1FFFFFF, 25 bits set, and 7425 is 0x1D01.
        EXPECT_TRUE(text.starts_with("[CPAPPLI]\r\nOnAirORedWithCoupledAux = 0\r\nLogoOnAir = 2\r\n"
                                     "MEDelEnableMask = 33554431\r\nMachCtrlAssign0 = 7425\r\n"))
            << text;

        // The parser splits lines into names and values; the driver decides, by the section's
        // name, where these go.
        struct Reader : CParser {
            explicit Reader(CAppSettingsDriver& to) : driver(to) {}
            TextSection DetectSectionKey(std::string_view name) override { return driver.section(name); }
            CAppSettingsDriver& driver;
        };
        const auto load = [](std::string_view lines, unsigned number) {
            CAppSettingsDriver driver("appli_cp.ini", number);
            Reader reader(driver);
            // Removes one line together with its \n. If the last line has none, find gives npos,
            // the minimum is size - 1, and exactly the rest is removed: "cd" loses 1 + 1
            // characters. The loop condition keeps size - 1 from wrapping round.
            for (; !lines.empty(); lines.remove_prefix(std::min(lines.find('\n'), lines.size() - 1) + 1))
                reader.ParseLine(lines.substr(0, lines.find('\n')));
            // Only after the last line is what was read handed on to the application.
            driver.drive();
        };
        // Cleared, so that whatever is found below has come from a load.
        now = {};
        load(text, 1);
        EXPECT_EQ(now.logoOnAir, 0) << "of another application";
        load(text, 0);
        EXPECT_EQ(std::memcmp(&before, &now, sizeof now), 0);
        // Entry 2 is taken from the text. Entry 3 and the logo, which was 2 until now, return to
        // their defaults, as the section lacks them and the line under the unknown name does not
        // count.
        load("[CPAPPLI]\r\nMachCtrlAssign2 = 5\r\n[NOBODY]\r\nLogoOnAir = 1\r\n", 0);
        EXPECT_EQ(std::tuple(now.machCtrlAssign[2] + 0, now.machCtrlAssign[3] + 0, now.logoOnAir),
                  std::tuple(5, 0x1D04, 0));
    });
}

TEST_F(PanelTest, TheMenuAndOtherPanelsWorkThePanel)
{
    runPanel([&] {
        using P = CMpControlPanel;
        constexpr int BUSES_OF_ROW_1 = 0x10;
        TControlPanel& now = panelState().chosen;
        EXPECT_FALSE(panel().CheckMEDelegation());

        // 0xFF leaves row 1 without an M/E, which disables its buses until one is delegated again.
        send(panel(), P::MEDelegation, {1, 0xFF});
        EXPECT_FALSE(panelState().IsGroupEnabled(BUSES_OF_ROW_1));
        send(panel(), P::MEDelegation, {1, 3});
        EXPECT_EQ(now.meDelegation[1], 3);
        EXPECT_TRUE(panelState().IsGroupEnabled(BUSES_OF_ROW_1));
        // Low byte first this is 0x01FF7FFF, all 25 bits except bit 15: row 3 times 5, plus 0 for
        // PP.
        send(application(), CMpCpApplication::MEDelEnableMask, {0xFF, 0x7F, 0xFF, 1});  // no PP in row 3
        now.meDelegation[3] = 0;
        EXPECT_TRUE(panel().CheckMEDelegation());
        // The row shows M/E 1 instead, but the choice of PP itself is left in the record.
        EXPECT_EQ(std::pair(panelState().shownME(3), now.meDelegation[3]), std::pair(u8{1}, u8{0})) << "he chose it";
        // There is no M/E 7, so row 0 keeps what it had.
        send(panel(), P::MEDelegation, {0, 7});
        EXPECT_EQ(now.meDelegation[0], 0);

        // Like the default assignment above, the lock takes effect only as an event.
        send(panel(), P::PanelLock, {1});
        EXPECT_TRUE(panelState().IsGroupEnabled(5));
        send(panel(), P::PanelLock, {1}, AC_EVENT);
        EXPECT_FALSE(panelState().IsGroupEnabled(5));
        electronics::FrontPanel& electronics = electronics::frontPanel();
        CControlpanelHardware& hardware = *CControlpanelHardware::GetInstance();
        // The first pass brings the beep to the front panel, the second ends it. Without the
        // second, a beep would still sound in the next call and hide a wrong result.
        const auto beeps = [&](const std::vector<u8>& forWhom) {
            send(panel(), P::Beep, forWhom, AC_EVENT);
            hardware.ProcessInOutmap();
            const bool isHeard = electronics.beeping();
            hardware.ProcessInOutmap();  // it ends
            return isHeard;
        };
        // Without an address the beep is meant for every panel; with one, only for the panel that
        // has it.
        EXPECT_TRUE(beeps({}));
        EXPECT_FALSE(beeps({10, 9, 9, 9})) << "another panel";
        send(personal(), CMpCpPersonalSettings::EnableBeeper, {0});
        EXPECT_FALSE(beeps({}));

        send(panel(), P::YMenuDPMZoom, {0, 4}, AC_INCREMENT);
        EXPECT_FLOAT_EQ(panelState().now.dpmZoom, 2);
        // One message sets both the wipe's and the machine's DVE of entry 1.
        send(panel(), P::MappingDve, {1, 0x11});
        EXPECT_EQ(std::pair(now.wipeDve[1], now.machineDve[1]), std::pair(u8{0x11}, u8{0x11}));

        CMpSidePanel* const side = CDataBase::GetInstance()->GetEntry({CD_SIDE_PANEL, 1});
        // Only as an answer do the digits reach the keypad line.
        send(*side, CMpSidePanel::KeyPressed, {3, '1', '2', '3'});
        EXPECT_EQ(side->KeypadLine(), "SP:0.0          ");
        send(*side, CMpSidePanel::KeyPressed, {3, '1', '2', '3'}, AC_ANSWER);
        EXPECT_EQ(side->KeypadLine(), "SP:123          ");

        panel().SetStateDataToDefault('o');
        EXPECT_EQ(std::pair(now.timecodeDelegation, now.memoDelegation[0]), std::pair(u8{255}, u8{0}));
    });
}

// A mainframe with few M/Es has none of the last ones.
TEST_F(PanelTest, ASmallPanelBeginsWithTheFirstMEs)
{
    std::ofstream(folder + "/board.ini") << "type = 0x1F\n";
    runPanel([&] {
        panel().SetStateDataToDefault('o');
        const auto& mes = panelState().chosen.meDelegation;
        // The last row gets 2, where a larger panel would have 3.
        EXPECT_EQ(std::tuple(mes[0], mes[2], mes[3]), std::tuple(0, 1, 2));
    });
}

// An application may come from a panel with fewer rows. Many panels have no keys that would lead theirs back.
TEST_F(PanelTest, KeepsItsRowsWhenAnotherPanelsStateIsLoaded)
{
    runPanel([&] {
        TControlPanel& now = panelState().chosen;
        const std::span<u8> bytes = panel().record(State::operational);
        // The first round stores the panel's own number of rows, the second 2. Row 3 takes over
        // the stored 1 only in the first and otherwise keeps its 3; the mask delegation is taken
        // over in both.
        for (const auto& [rows, fromThere] : {std::pair{now.rows, true}, {u8{2}, false}}) {
            // Without this the second round would still find the 1 that the first has loaded.
            panelState().ClearStateOperational();
            std::vector<u8> stored(bytes.begin(), bytes.end());
            auto& other = reinterpret_cast<TControlPanel&>(*stored.data());
            other.rows = rows;
            std::ranges::copy(std::array<u8, 4>{0, 0, 0, 1}, other.meDelegation);
            other.maskDelegation = 7;
            panel().RecallExtra(stored, CVideoObject::FROM_FILE);
            EXPECT_EQ(std::pair(now.meDelegation[3], now.maskDelegation), std::pair(u8(fromThere ? 1 : 3), u8{7}));
        }
    });
}

// The parameter is the text written as the type into board.ini, so each test runs on three models.
struct AnyPanelTest : PanelTest, testing::WithParamInterface<const char*> {};
INSTANTIATE_TEST_SUITE_P(Of, AnyPanelTest, testing::Values("0", "0x0E", "0x1F"));

// What it has no key for could never be led back or ended.
TEST_P(AnyPanelTest, TakesOverWhatItHasKeysFor)
{
    std::ofstream(folder + "/board.ini") << "type = " << GetParam() << '\n';
    runPanel([&] {
        constexpr u32 TAPE = 1, CHANNEL = 1u << CMachineControlGroup::FIRST_CHANNEL;
        constexpr u8 STILLS = 6;
        TControlPanel& now = panelState().chosen;
        // Starting from the current state, only the fields set below differ, so each expectation
        // can be traced to one of them.
        TControlPanel other = now;
        other.norvexYMPDelegation = CD_ME2;
        other.gangModeLow = TAPE | CHANNEL;
        other.numPad[0].selected = STILLS;
        other.positionerDelegationLocked = 1;
        other.keyDelegation[0][0] = 2;
        other.lastKey = now.lastKey + 1;
        panel().RecallExtra({reinterpret_cast<const u8*>(&other), sizeof other}, CVideoObject::FROM_FILE);
        const bool hasMenu = hasMenuPanel();
        EXPECT_EQ(panelState().shownME(CControlpanelState::MENU_PANEL), hasMenu ? CD_ME2 : CD_PP);
        // The two kinds of panel are opposites here: without a menu panel the tape's gang mode is
        // taken over and the channel's dropped, with one it is the other way round.
        EXPECT_EQ(panelState().IsGangMode(CMachineControlGroup::FIRST_TAPE), !hasMenu);
        EXPECT_EQ(panelState().IsGangMode(CMachineControlGroup::FIRST_CHANNEL), hasMenu);
        EXPECT_EQ(now.numPad[0].selected, hasMenu ? STILLS : 0);
        EXPECT_EQ(now.positionerDelegationLocked, hasMenu);
        // On a panel without a menu panel both numbers are 0 and the same keyer is looked up
        // twice.
        for (const int who : {0, hasMenu ? CControlpanelState::MENU_PANEL : 0})
            EXPECT_EQ(panelState().keyerOf(CD_PP, who), 2) << "keys and pages work on one keyer";
        EXPECT_EQ(now.lastKey == other.lastKey, !hasMenu) << "pages that are locked to a keyer stay there";
    });
}

TEST_F(PanelTest, WhateverArrivesNothingMustBeRepaired)
{
    runPanel([&] {
        std::mt19937 chance(1);
        for (const u8 co : {1, 3, 4, 5}) {
            CVideoObject& object = this->object<CVideoObject>(co);
            for (int round = 0; round < 5000; ++round) {
                std::vector<u8> data(chance() % 8);
                // Two thirds of the bytes are 0 to 3, so that many messages hold valid indices and
                // get further than a first range check; the others may be anything.
                std::ranges::generate(data, [&] { return chance() % 3 == 0 ? chance() : chance() % 4; });
                // Goes up to one past the last keyword, so that an unknown one is sent too.
                const auto kw = static_cast<u8>(chance() % (object.GetLastKeyword() + 2));
                const auto argumentClass = static_cast<EArgClass>(chance() % 8);
                // The numbers are compared whatever the object is, so the second one is left out
                // for all four.
                if (kw == 0 || kw == CMpCpApplication::OnAirORedWithCoupledAux)
                    continue;
                send(object, kw, data, argumentClass);
                // Checked after every message, so the one named is the one that did it. A failure
                // leaves the body at once and skips all further rounds.
                ASSERT_EQ(wrongValues(object), "") << object.GetName() << ": keyword " << int{kw} << ", class "
                                                   << int{argumentClass} << ", data " << testing::PrintToString(data);
            }
        }
        // The panel must still be running for this, so the wait belongs inside the body.
        taskDelay(10000);  // what the messages have started comes to its end
    });
}

}  // namespace
