// What an operator does with the source keys of an M/E: on a large and a small panel, and on one of each family.

#include "com/core/database.h"
#include "com/core/inputs.h"
#include "com/memory/memory.h"
#include "com/messages/command.h"
#include "com/model/crossbar.h"
#include "com/model/keyer.h"
#include "com/model/transition.h"
#include "com/network/addresses.h"
#include "com/network/attach.h"
#include "com/settings/application_settings.h"
#include "panel/areas/bus_rows/bus_rows.h"
#include "panel/areas/on_air.h"
#include "panel/hardware/displays.h"
#include "panel/hardware/model.h"
#include "panel/hardware/router.h"
#include "panel/settings/control_panel.h"
#include "panel/settings/environment.h"
#include "panel/state/assignment.h"
#include "tests/panel/story.h"

#include <algorithm>

namespace {

// Presses keys of a bus row on a panel that is joined to a peer mainframe, then checks the two
// things that come out: the commands the mainframe has received, and the lamps and texts the panel
// shows. The fixture turns a bus and a place into a key address, and a place and a level into the
// source assigned there, so the same story runs on panels whose rows differ. takeCommands()
// empties the log, so a call whose result is dropped discards earlier traffic before the step that
// counts. Where a result depends on an answer of the mainframe, look() or taskDelay() comes before
// the check. Some tests skip the keys and ask the row's group directly which command or lamp
// belongs to a key.
constexpr int PROGRAM = 0x00, PRESET = 0x40, KEYER_1 = 0x80, KEYER_2 = 0xC0;
// Offsets within a row, like those of the buses, so key() takes them as they are. OUTPUT_OF_ME is
// place 33 and thus lies beyond the 32 places that change with the level.
constexpr int SECOND = 0xEA, THIRD = 0xEB, OUTPUT_OF_ME = 0x21;

class BusRows : public PanelStory, public testing::WithParamInterface<int> {
protected:
    BusRows() : PanelStory(GetParam()) {}

    // A small panel has the last rows, and the last keys of each row. A panel with a menu has none but those of the
    // program/preset M/E.
    const int row = isNorvex(GetParam()) ? 0 : electronics::panelModel(GetParam()).rows == 4 ? 1 : 3;
    // Static and dependent on the model alone, because the initializer of row calls it while the
    // fixture is still being built.
    static bool isNorvex(int model) { return electronics::panelModel(model).variant == electronics::Variant::belvane; }
    // The row goes into the bits from 12 up, bus and place into those below. On row 3, key(PRESET,
    // 24) is 0x3000 | 0x58 = 0x3058.
    Address key(int bus, int place = 0) const { return static_cast<Address>(row << 12 | (bus + place)); }

    // Read anew on each call, so crossbar(), input() and commands() follow as soon as a test leads
    // the row to another M/E. A text that must keep the former M/E has to be built before that.
    u8 me() const { return panelState().chosen.meDelegation[row]; }
    TCmdDestObj crossbar() const { return {me(), 1}; }
    TCmdDestObj keyer(int number) const { return {me(), static_cast<u8>(0x1F + number)}; }
    int input(int place, int level = 0) const
    {
        // Each level takes 32 entries of the table of the M/E: place 24 is entry 24 on the first
        // level (0) and entry 56 on the second (1).
        return CAssign::GetInstance()->GetInput(CAssign::ME + me(), level * 32 + place);
    }
    // With the name of the crossbar for @, and the number of the M/E for #.
    std::string commands(std::string expected) const
    {
        // Searches from the start after each replacement until no mark is left. The inserted text
        // must not contain the mark itself, or the loop would never end.
        const auto replace = [&](char mark, const std::string& text) {
            for (std::size_t at; (at = expected.find(mark)) != std::string::npos;)
                expected.replace(at, 1, text);
        };
        replace('@', CDataBase::GetInstance()->GetEntry(crossbar())->GetName());
        replace('#', std::to_string(me()));
        return expected;
    }
    static std::string nameOf(int input)
    {
        // Takes exactly four characters, blanks included, so that the result can be compared with
        // what a display shows.
        return std::string(cellOf(CAssign::GetInputName(static_cast<u8>(input)), Letters::upper).data(), 4);
    }
};
INSTANTIATE_TEST_SUITE_P(On, BusRows, testing::Values(16, 17, 20));

// Holds the tests that get by with the program and preset buses and their shift keys, so they can
// also run on models that have no rows for keyers.
class MainBuses : public BusRows {};
INSTANTIATE_TEST_SUITE_P(On, MainBuses, testing::Values(16, 17, 20, 26, 30, 31));

}  // namespace

TEST_P(MainBuses, LightTheSourceThatTheMainframeHasTaken)
{
    work([&](peer::Mainframe& mainframe) {
        const std::string source = std::to_string(input(22));
        // Delays the answers, which opens a gap between the press and the lamp. The lamp must
        // follow the state the mainframe reports, not the finger on the key.
        mainframe.answerTicks = 30;
        hold(key(PROGRAM, 22));
        EXPECT_FALSE(isLit(key(PROGRAM, 22))) << "not before the mainframe answers";
        taskDelay(30);
        EXPECT_TRUE(isLit(key(PROGRAM, 22)));
        release(key(PROGRAM, 22));
        const std::string name = text(key(0xA0));
        EXPECT_TRUE(name.empty() || name == nameOf(input(22))) << name;  // not all panels have one
        taskDelay(30);
        EXPECT_EQ(mainframe.takeCommands(),
                  commands("set @ 1 = " + source + " pressed\nset @ 1 = " + source + " released\n"));

        // It refuses: nothing is lit.
        mainframe.on(crossbar(), CCrossbar::SetPreset, [](const CVideoObjectMsg&) { return true; });
        press(key(PRESET, 24));
        look();
        EXPECT_FALSE(isLit(key(PRESET, 24)));
        EXPECT_TRUE(isLit(key(PROGRAM, 22)));
    });
}

// What each key asks for, in each use: no press is needed to read it.
TEST_P(BusRows, AskForTheRightSourceOnTheRightBus)
{
    work([&](peer::Mainframe& mainframe) {
        // The group that owns the row's first key answers for the whole row. The cast is
        // unchecked, so key(0) must belong to a bus row.
        auto& bus = static_cast<CXBarGroup&>(*panelRouter().GetGroupFromLogAddr(key(0)));
        TControlPanel& chosen = panelState().chosen;
        // A reference into the environment: the assignments in the loop change the panel's real
        // setting, not a copy.
        u8& pgmPstMode = panelState().environment->pgmPstMode;
        enum Mode { NORMAL, PRESET_ABOVE, KEYERS_3_4, LAYERED, PRESET_ROWS, BOTH_ROWS };
        constexpr u8 PGM = CCrossbar::SetProgram, PST = CCrossbar::SetPreset, FILL = CKey::FillSource,
                     KEY = CKey::KeySource;
        // Each case gives the situation, the key with its delegation, and then the expected
        // object, keyword and source; a kw of 0 means that no command may come. Delegations 0 to 2
        // are levels of fills, while 12 and 13 select key signals on the first and second level:
        // KEYER_1 + 19 in 13 asks for entry 32 + 19 = 51 of the table for key signals. Keys from
        // 0x20 up ignore the level: PROGRAM + 0x21 in delegation 1 still gives entry 2 * 32 + 33 =
        // 97.
        const struct {
            Mode mode;
            int key, delegation;
            u8 co, kw;
            int level, place;
        } cases[] = {
            {NORMAL, PROGRAM + 15, 0, 1, PGM, 0, 15},         {NORMAL, PRESET + 31, 2, 1, PST, 2, 31},
            {NORMAL, PROGRAM + 0x21, 1, 1, PGM, 2, 33},       {NORMAL, KEYER_1 + 8, 1, 0x20, FILL, 1, 8},
            {NORMAL, KEYER_2 + 0x20, 0, 0x21, FILL, 2, 32},   {NORMAL, KEYER_1 + 19, 13, 0x20, KEY, 1, 19},
            {NORMAL, KEYER_2 + 19, 12, 0x21, KEY, 0, 19},     {NORMAL, PROGRAM + 15, 4, 0, 0, 0, 0},
            {NORMAL, KEYER_1 + 15, 10, 0, 0, 0, 0},           {PRESET_ABOVE, PROGRAM + 15, 0, 1, PST, 0, 15},
            {PRESET_ABOVE, PRESET + 15, 0, 1, PGM, 0, 15},    {KEYERS_3_4, KEYER_1 + 15, 0, 0x22, FILL, 0, 15},
            {KEYERS_3_4, KEYER_2 + 15, 13, 0x23, KEY, 1, 15}, {LAYERED, PROGRAM + 15, 0, 0x22, FILL, 0, 15},
            {LAYERED, PRESET + 15, 12, 0x23, KEY, 0, 15},     {LAYERED, KEYER_1 + 15, 0, 0x20, FILL, 0, 15},
            {PRESET_ROWS, KEYER_1 + 15, 2, 1, PST, 2, 15},    {PRESET_ROWS, KEYER_2 + 0x21, 1, 1, PST, 2, 33},
            {BOTH_ROWS, KEYER_1 + 15, 1, 1, PGM, 1, 15},      {BOTH_ROWS, KEYER_2 + 15, 1, 1, PST, 1, 15},
        };
        // Within the loop, key is the number inside the row and hides the helper of that name.
        for (const auto& [mode, key, delegation, co, kw, level, place] : cases) {
            SCOPED_TRACE(testing::Message() << "mode " << mode << " key " << key << " delegation " << delegation);
            // This and the next settings are written for every case, also when they are off, so
            // that nothing stays behind from the case before.
            pgmPstMode = mode == PRESET_ABOVE;
            // The further preset rows need both a user key that carries the function and the
            // matching flag in chosen, which is set below.
            panelState().environment->upkFunctions[row][29] = mode == PRESET_ROWS ? key_functions::KPR
                                                              : mode == BOTH_ROWS ? key_functions::KPP
                                                                                  : 0;
            // The index is one less than the row, so this test needs a model on which row is at
            // least 1.
            chosen.xBarKeyDelegation[row - 1] = mode == KEYERS_3_4;
            chosen.xBarKeybusPresetMode[row] = mode == PRESET_ROWS;
            chosen.xBarKeybusPresetProgramMode[row] = mode == BOTH_ROWS;
            // Layered mode belongs to the mainframe, so it is set there, and look() lets the news
            // reach the panel before the command is asked for. It is sent only when the mode has
            // to change.
            if (bus.IsLayeredMode() != (mode == LAYERED)) {
                mainframe.set({me(), CTransi::INSTANCE}, CTransi::Layered, u8(mode == LAYERED));
                look();
            }
            const Command asked = bus.command(key, delegation);
            if (kw == 0) {
                EXPECT_FALSE(asked);
                continue;
            }
            const bool isKeySignal = kw == KEY;
            // Key signals have an assignment table of their own; fills and the main buses share
            // the other one.
            const int assignment = (isKeySignal ? CAssign::ME_KEYERS : CAssign::ME) + me();
            const u8 source = CAssign::GetInstance()->GetInput(assignment, level * 32 + place);
            EXPECT_EQ(asked.destination, (TCmdDestObj{me(), co}));
            EXPECT_EQ(asked.kw, kw);
            EXPECT_EQ(asked.data[0], source);
        }
    });
}

// Once the mainframe has done what a key asks for, its lamp is lit: every key in every delegation.
TEST_P(BusRows, LightEachKeyOnceItIsDone)
{
    live([&](peer::Mainframe&) {
        const auto& bus = static_cast<CXBarGroup&>(*panelRouter().GetGroupFromLogAddr(key(0)));
        int lit = 0;
        for (int delegation = 0; delegation < CXBarGroup::DELEGATIONS; ++delegation)
            for (int number = 0; number < 256; ++number) {
                const Command command = bus.command(number, delegation);
                // Only an absolute set leaves a value behind that a lamp can stand for. Special
                // inputs are left out as well.
                if (command.how != AC_SET_ABSOLUTE || isSpecialInput(command.data[0]))
                    continue;
                CVideoObject* const object = CDataBase::GetInstance()->GetEntry(command.destination);
                // Writes the source straight into the panel's copy of the object, as an answer
                // would, so no message has to travel for each of the many keys.
                object->store(object->row(command.kw)->field, 0, command.data[0]);
                EXPECT_EQ(bus.GetLamp(number, delegation), Lit) << std::hex << number << " in " << delegation;
                ++lit;
            }
        // Guards against a loop that passes only because it skipped nearly everything.
        EXPECT_GT(lit, 300);
    });
}

// --- stories -------------------------------------------------------------------------------------------------------

TEST_P(BusRows, ShowTheSameMeOnTwoRowsEachOnItsLevel)
{
    if (electronics::panelModel(GetParam()).rows < 4)
        GTEST_SKIP() << "has one such row";
    work([&](peer::Mainframe& mainframe) {
        // Row 2, which is never the row of key(): that is 1 or 3 wherever this test runs.
        const Address other = 0x2000;
        press(other + THIRD);
        EXPECT_TRUE(isLit(other + THIRD));
        EXPECT_FALSE(isLit(key(THIRD)));
        // Leads row 2 to M/E 1 by the panel's own command rather than by writing the state.
        CCommandSender().Send(TO_SELF, AC_SET_ABSOLUTE, {CD_PANEL, 1}, CMpControlPanel::MEDelegation, u8(2), u8(1));
        look();
        EXPECT_EQ(text(other + 0xA4), "ME-1");
        press(key(PROGRAM, 15));
        look();
        EXPECT_TRUE(isLit(key(PROGRAM, 15)));
        // Row 2 is still on the third level, where place 15 means entry 2 * 32 + 15 = 79. The name
        // above it is right all the same, since it tells the source of the bus and not that of a
        // key.
        EXPECT_FALSE(isLit(other + PROGRAM + 15)) << "it has another source on this level";
        EXPECT_EQ(text(other + 0xA0), nameOf(input(15)));
        // A second press of the shift key leads back to the first level, where place 15 is the
        // selected source again.
        press(other + THIRD);
        EXPECT_TRUE(isLit(other + PROGRAM + 15));

        // The row is led to no M/E: it is off.
        CCommandSender().Send(TO_SELF, AC_SET_ABSOLUTE, {CD_PANEL, 1}, CMpControlPanel::MEDelegation, u8(2), u8(0xFF));
        look();
        EXPECT_EQ(text(other + 0xA0), "----");
        EXPECT_FALSE(isLit(other + PROGRAM + 15));
        // Empties the log, so that the check below sees the press on the dead row alone.
        mainframe.takeCommands();
        press(other + PROGRAM + 15);
        EXPECT_EQ(mainframe.takeCommands(), "");
    });
}

TEST_P(MainBuses, BringBackTheHeldSourceWhenAnotherIsReleased)
{
    work([&](peer::Mainframe& mainframe) {
        hold(key(PROGRAM, 20));
        press(key(PROGRAM, 21));
        look();
        EXPECT_TRUE(isLit(key(PROGRAM, 20)));
        release(key(PROGRAM, 20));
        const auto line = [&](int place, const char* how) { return " = " + std::to_string(input(place)) + how; };
        const std::string bus = commands("set @ 1");
        // The fourth command is the point: once key 21 is up, the panel presses the source of key
        // 20 again by itself, since that key is still down.
        EXPECT_EQ(mainframe.takeCommands(), bus + line(20, " pressed\n") + bus + line(21, " pressed\n") + bus +
                                                line(21, " released\n") + bus + line(20, " pressed\n") + bus +
                                                line(20, " released\n"));

        // The other one lies on another level.
        hold(key(PROGRAM, 20));
        press(key(SECOND));
        press(key(PROGRAM, 21));
        // The held key brings back the source it was pressed with, entry 20, although the row has
        // meanwhile gone to the second level, where its place means entry 52.
        EXPECT_TRUE(mainframe.takeCommands().ends_with(bus + line(20, " pressed\n")));
        release(key(PROGRAM, 20));
    });
}

TEST_P(BusRows, ForgetAKeyThatIsLetGoWhileTheMainframeIsAway)
{
    work([&](peer::Mainframe& mainframe) {
        constexpr int LONG = 20'000;
        const auto isConnected = [] { return CInitPhase::GetInstance()->IsSystemRunning(); };
        hold(key(PROGRAM, 20));
        mainframe.plug(false);
        // Without a real break in the connection the rest would prove nothing, hence ASSERT. It
        // leaves only this lambda, not the whole test.
        ASSERT_TRUE(waitFor(LONG, [&] { return !isConnected(); }));
        // Let go while nobody can be told: the panel has to drop the key from its own record of
        // held keys.
        release(key(PROGRAM, 20));
        mainframe.plug(true);
        ASSERT_TRUE(waitFor(LONG, isConnected));
        look();
        mainframe.takeCommands();
        press(key(PROGRAM, 21));
        const std::string source = commands("set @ 1 = ") + std::to_string(input(21));
        // If the panel still took key 20 for held, releasing 21 would bring its source back and a
        // third command would follow.
        EXPECT_EQ(mainframe.takeCommands(), source + " pressed\n" + source + " released\n");
    });
}

TEST_P(BusRows, SaveAKeyerWhoseSourceIsHeld)
{
    work([&](peer::Mainframe& mainframe) {
        // In ticks: 200 of them make a second.
        constexpr int TWO_SECONDS = 400;
        const std::string keyer = commands("ME#_KEY1 ");
        press(key(KEYER_1, 18));
        look();
        // A keyer gets no command for the release, unlike the program and preset buses.
        EXPECT_EQ(mainframe.takeCommands(), "set " + keyer + "2 = " + std::to_string(input(18)) + " pressed\n");
        // The keyer has this source already, so holding the key sends no selection. Whatever shows
        // up in the log from here on would come from the saving.
        hold(key(KEYER_1, 18));
        taskDelay(TWO_SECONDS);
        release(key(KEYER_1, 18));
        EXPECT_EQ(mainframe.takeCommands(), "") << "the mainframe saves by itself";
        // From here on the panel itself has to ask for the save, after the key has been held long
        // enough.
        mainframe.set({CD_APPLICATION, 0}, CAppSettings::KeyMemoryAutoSave, u8(0));
        look();
        hold(key(KEYER_1, 18));
        taskDelay(TWO_SECONDS / 2);
        release(key(KEYER_1, 18));
        // Waits the full time again after the early release, as a timer that was left running
        // would only fire now.
        taskDelay(TWO_SECONDS);
        EXPECT_EQ(mainframe.takeCommands(), "") << "released too early";
        hold(key(KEYER_1, 18));
        // Changes the fill while the key is down. The key then no longer stands for what the keyer
        // shows, and saving would store the wrong source.
        mainframe.set({me(), 0x20}, CKey::FillSource, u32(input(19)));
        taskDelay(TWO_SECONDS);
        release(key(KEYER_1, 18));
        EXPECT_EQ(mainframe.takeCommands(), "") << "another panel has given the keyer another source";
        mainframe.set({me(), 0x20}, CKey::FillSource, u32(input(18)));
        look();
        bool isSaved = false;
        // While the handler returns true, the mainframe does not carry out the save and so never
        // confirms it. isSaved is captured by reference, so setting it further down lets the next
        // request through.
        mainframe.on({me(), 0x20}, CKey::KeyMemorySave, [&](const CVideoObjectMsg&) { return !isSaved; });
        hold(key(KEYER_1, 18));
        taskDelay(TWO_SECONDS);
        EXPECT_TRUE(mainframe.takeCommands().ends_with("event " + keyer + "76\n"));
        // The key stays noted as long as the confirmation is missing.
        EXPECT_EQ(panelState().now.keyMemSaveButton, key(KEYER_1, 18));
        release(key(KEYER_1, 18));
        isSaved = true;
        hold(key(KEYER_1, 18));
        // Two ticks more than the holding time, for the request to go out and the confirmation to
        // return.
        taskDelay(TWO_SECONDS + 2);
        EXPECT_EQ(panelState().now.keyMemSaveButton, 0xFFFF) << "the mainframe has confirmed it";
        release(key(KEYER_1, 18));
    });
}

TEST_P(MainBuses, ShiftEachRowWithItsOwnKeys)
{
    work([&](peer::Mainframe& mainframe) {
        // In the order of the values of momentaryMode: 0 keeps a level until the next press, 1
        // keeps it while the key is held, 2 returns to the first level after a source is selected.
        enum : u8 { LATCHING, BACK, BACK_TO_FIRST };
        TCpPersonalSettings& likes = *panelState().personal;
        likes.shiftButtonsPerBusRow = 1;
        // The index is the place in the row: with shift keys per row, key 30 stops being a source
        // and leads its bus to the second level.
        likes.busLevelDelAssignment[30] = 0xF9;
        likes.busLevelDelAssignment[31] = 0xFA;
        look();
        press(key(PROGRAM, 30));
        EXPECT_TRUE(isLit(key(PROGRAM, 30)) && isLit(key(SECOND)) && !isLit(key(PRESET, 30)));
        mainframe.takeCommands();
        press(key(PROGRAM, 24));
        press(key(PRESET, 24));
        look();
        const std::string bus = commands("set @ ");
        // The program bus is shifted and the preset bus is not, so the same place gives entry 56
        // on one and entry 24 on the other.
        const std::string first = std::to_string(input(24, 1)), second = std::to_string(input(24));
        EXPECT_EQ(mainframe.takeCommands(), bus + "1 = " + first + " pressed\n" + bus + "1 = " + first + " released\n" +
                                                bus + "2 = " + second + " pressed\n" + bus + "2 = " + second +
                                                " released\n");
        press(key(PROGRAM, 30));
        EXPECT_FALSE(isLit(key(PROGRAM, 30)));
        // The bus still carries entry 56, which has no key on the first level.
        EXPECT_FALSE(isLit(key(PROGRAM, 24)));
        hold(key(PROGRAM, 30));
        press(key(PROGRAM, 24));
        EXPECT_TRUE(isLit(key(PROGRAM, 30))) << "for the next source too";
        release(key(PROGRAM, 30));
        // The level outlasted the release, so one more press is needed to start the next part on
        // the first level.
        press(key(PROGRAM, 30));

        likes.momentaryMode = BACK;
        press(key(PROGRAM, 30));
        EXPECT_FALSE(isLit(key(PROGRAM, 30))) << "only while it is held";
        hold(key(PROGRAM, 31));
        EXPECT_TRUE(isLit(key(PROGRAM, 31)));
        release(key(PROGRAM, 31));
        EXPECT_FALSE(isLit(key(PROGRAM, 31)));

        // From one shift key to the next.
        hold(key(PROGRAM, 30));
        hold(key(PROGRAM, 31));
        // The key pressed last decides the level. Letting go of the earlier one must not pull the
        // row back.
        release(key(PROGRAM, 30));
        EXPECT_TRUE(isLit(key(PROGRAM, 31)));
        release(key(PROGRAM, 31));
        EXPECT_FALSE(isLit(key(PROGRAM, 30)) || isLit(key(PROGRAM, 31)));

        // Where rows always fall back to the first level, a source of another one shows there, and its shift key.
        likes.momentaryMode = BACK_TO_FIRST;
        look();
        // The program bus has carried entry 56 since key 24 was last pressed on the second level.
        // The row itself is on the first one, yet both the source key and the shift key that leads
        // to it are lit.
        EXPECT_TRUE(isLit(key(PROGRAM, 24)) && isLit(key(PROGRAM, 30)));
    });
}

TEST_P(BusRows, GoBackWhenBothShiftKeysAreLetGo)
{
    work([&](peer::Mainframe&) {
        panelState().personal->momentaryMode = 1;
        // Both orders of pressing, each with both orders of releasing, make four runs.
        for (const auto& [first, second] : {std::pair{SECOND, THIRD}, {THIRD, SECOND}})
            for (const int released : {first, second}) {
                // The sum less the released key leaves the other one: 0xEA + 0xEB - 0xEA = 0xEB.
                const int held = first + second - released;
                hold(key(first));
                hold(key(second));
                EXPECT_TRUE(isLit(key(second)) && !isLit(key(first)));
                release(key(released));
                EXPECT_TRUE(isLit(key(held)) && !isLit(key(released)));
                release(key(held));
                EXPECT_FALSE(isLit(key(SECOND)) || isLit(key(THIRD)));
            }

        // A release that was lost leaves nothing behind.
        hold(key(SECOND));
        // Sends a second press with no release in between, as if that message had been lost.
        panelRouter().EvaluateButton(key(SECOND), true);
        release(key(SECOND));
        press(key(SECOND));
        EXPECT_FALSE(isLit(key(SECOND)));

        // The row was on the second level when the operator chose that it always falls back to the first.
        panelState().personal->momentaryMode = 0;
        press(key(SECOND));
        panelState().personal->momentaryMode = 2;
        // The level was latched under the other setting. This press must lead back from it instead
        // of selecting the second level anew.
        press(key(SECOND));
        EXPECT_FALSE(isLit(key(SECOND)));
    });
}

TEST_P(BusRows, GlintForSourcesOfOtherLevels)
{
    work([&](peer::Mainframe&) {
        panelState().personal->hiddenSourceBlinking = 1;
        press(key(SECOND));
        // Selects entry 55 on the second level. Back on the first, key 23 stands for entry 23, so
        // it may only flash for the hidden source.
        press(key(PROGRAM, 23));
        press(key(SECOND));
        int litTicks = 0;
        // Samples the lamp once a tick for about half a second. The bounds below accept short
        // flashes and rule out a lamp that is dark, steadily lit or blinking evenly.
        for (int tick = 0; tick < 101; ++tick, taskDelay(1))
            litTicks += isLit(key(PROGRAM, 23));
        EXPECT_GE(litTicks, 4);
        EXPECT_LE(litTicks, 8);
        panelState().personal->hiddenSourceBlinking = 0;
        look();
        EXPECT_FALSE(blinks(key(PROGRAM, 23)));
    });
}

TEST_P(BusRows, SelectKeySignalsWhileTheSplitKeyIsHeld)
{
    work([&](peer::Mainframe& mainframe) {
        // The split key of the row's own M/E, so row 1 gives 0x120E.
        const Address split = key(0x20E);
        hold(split);
        look();
        press(key(KEYER_1, 10));
        press(key(KEYER_2, 10));
        look();
        const std::string keyer = commands("set ME#_KEY");
        // Only keyer 1 is split: it gets keyword 3 with a source from the table of key signals,
        // while keyer 2 goes on getting fills with keyword 2.
        const u8 signal = CAssign::GetInstance()->GetInput(CAssign::ME_KEYERS + me(), 10);
        EXPECT_EQ(mainframe.takeCommands(), keyer + "1 4 = 1\n" + keyer + "1 4 = 0\n" + keyer +
                                                "1 3 = " + std::to_string(signal) + " pressed\n" + keyer +
                                                "2 2 = " + std::to_string(input(10)) + " pressed\n");
        // The display tells a key signal from a fill by small letters, so the expected name is
        // changed to match.
        std::string name = nameOf(signal);
        std::ranges::transform(name, name.begin(), [](char letter) { return static_cast<char>(std::tolower(letter)); });
        EXPECT_EQ(text(key(0xA2)), GetParam() > 17 ? name : "");

        CAssign::GetInstance()->SetAssignment(CAssign::ME_KEYERS + me(), 11, TAssignTable::NO_INPUT);
        press(key(KEYER_1, 11));
        EXPECT_EQ(mainframe.takeCommands(), "") << "a key without a source leaves the keyer as it is";
        release(split);
    });
}

TEST_P(BusRows, TurnTheRowsOfTheKeyersIntoPresetRows)
{
    work([&](peer::Mainframe& mainframe) {
        // A reference, so that the assignments below change what the user key does while the panel
        // is running.
        auto& function = panelState().environment->upkFunctions[row][30];
        function = key_functions::KPR;
        press(key(0xE8));
        EXPECT_TRUE(isLit(key(0xE8)));
        mainframe.takeCommands();
        press(key(KEYER_1, 12));
        look();
        // The row now feeds the preset bus and lies on the third level: place 12 is entry 2 * 32 +
        // 12 = 76.
        const std::string bus = commands("set @ 2 = ") + std::to_string(input(12, 2));
        EXPECT_EQ(mainframe.takeCommands(), bus + " pressed\n" + bus + " released\n");
        EXPECT_TRUE(isLit(key(KEYER_1, 12)));
        // The key's function changes while the former one is still switched on. After two presses
        // the rows must serve the keyers again and be back on the first level.
        function = key_functions::KPP;
        press(key(0xE8));
        press(key(0xE8));
        EXPECT_FALSE(isLit(key(0xE8)));
        EXPECT_EQ(static_cast<CXBarGroup&>(*panelRouter().GetGroupFromLogAddr(key(0))).GetBusRowLevel(KEY_ROW_1), 0);
    });
}

TEST_P(BusRows, TellTheMenuWhichKeyGetsAnInput)
{
    work([&](peer::Mainframe& mainframe) {
        panelState().now.inputAssignmentActive = 1;
        panelState().now.inputAssignmentCurrentInput = 3;
        // Shift keys keep their meaning while inputs are assigned, so the next key fills entry 52
        // and leaves entry 20 alone.
        press(key(SECOND));
        press(key(PROGRAM, 20));
        press(key(PROGRAM, OUTPUT_OF_ME));
        EXPECT_EQ(input(20, 1), 3);
        EXPECT_EQ(input(20, 0) == 3, false);
        panelState().now.inputAssignmentActive = 0;
        // Assigning an input must not switch the picture, so no crossbar may have been addressed.
        EXPECT_EQ(mainframe.takeCommands().find("CRSBAR"), mainframe.takeCommands().npos);
    });
}

// In layered mode the main buses carry keyers 3 and 4, and the first name tells which layer lies where.
TEST_P(BusRows, SelectLayers)
{
    work([&](peer::Mainframe& mainframe) {
        const TCmdDestObj transition{me(), CTransi::INSTANCE};
        mainframe.set(transition, CTransi::Layered, u8(1));
        // Gives the layers 0 to 3 the priorities 2, 3, 0 and 1, an order that differs from the
        // plain one, so the text cannot be right by chance.
        for (const u8 layer : {0, 1, 2, 3})
            mainframe.set(transition, CTransi::LayerPriority, layer, u8((layer + 2) % 4));
        look();
        EXPECT_EQ(text(key(0xA0)), "12AB");
        mainframe.takeCommands();
        press(key(PROGRAM, 12));
        press(key(PRESET, 13));
        look();
        const std::string keyer = commands("set ME#_KEY");
        EXPECT_EQ(mainframe.takeCommands(), keyer + "3 2 = " + std::to_string(input(12)) + " pressed\n" + keyer +
                                                "4 2 = " + std::to_string(input(13)) + " pressed\n");
        EXPECT_TRUE(isLit(key(PROGRAM, 12)) && isLit(key(PRESET, 13)));
        mainframe.set(transition, CTransi::Layered, u8(0));
        look();
        EXPECT_FALSE(isLit(key(PRESET, 13)));
        // The presses went to keyers 3 and 4 and never reached the crossbar, so the main bus still
        // has source 0.
        EXPECT_EQ(text(key(0xA0)), nameOf(0));
    });
}

TEST_P(BusRows, FollowTheCoupledHalfMe)
{
    work([&](peer::Mainframe& mainframe) {
        constexpr u8 PARTNER = CD_ME2;
        // From here on me() returns the half M/E and no longer the M/E whose picture the row works
        // on.
        panelState().chosen.meDelegation[row] = CD_HALF_ME;
        look();
        EXPECT_EQ(text(key(0xA4)), "ME-h");
        mainframe.set({CD_APPLICATION, 0}, CAppSettings::HalfMeCoupledTo, PARTNER);
        mainframe.set({CD_APPLICATION, 0}, CAppSettings::HalfMeCoupleMode, u8(1));
        look();
        EXPECT_EQ(text(key(0xA4)), "ME-2");
        EXPECT_EQ(panelState().chosen.meDelegation[row], CD_HALF_ME) << "all other sections stay with it";
        EXPECT_FALSE(isLit(key(0xF0)));
        onAirSource(PARTNER, 1).isOnAir = true;
        look();
        EXPECT_TRUE(isLit(key(0xF0))) << "the lamp beside the program bus";
        mainframe.takeCommands();
        press(key(PRESET, 12));
        // Spelled out because commands() would insert the crossbar of the half M/E, while the
        // coupled row works on that of its partner.
        EXPECT_TRUE(mainframe.takeCommands().starts_with("set CRSBAR_2 2 = "));
    });
}

// A row selects registers of the M/E's memory: a snapshot by its key, while a sequence begins on the program row.
TEST_P(BusRows, RecallRegisters)
{
    work([&](peer::Mainframe& mainframe) {
        constexpr int SHOT = 14, SEQUENCE = 15, NOTHING = 16;
        const TCmdDestObj memory{me(), CMemo::INSTANCE};
        // The first place that has a key on this panel, as small panels have only the last keys of
        // a row. Registers are counted from there: if it is 8, place 14 stands for register 6.
        const int first = CXBarGroup::KEYS - panelKeys().sources;
        const auto registers = registersOf(memory);
        const auto fill = [&](int place, RegisterType type, std::string_view name) {
            // The place must not lie before the first key, or the cast would turn the negative
            // difference into a huge index.
            TRegisterListEntry& entry = registers[static_cast<std::size_t>(place - first)];
            entry.registerType = type;
            std::ranges::copy(name, entry.shortName);
        };
        fill(SHOT, SNAPSHOT, "News");
        fill(SEQUENCE, TIMELINE, "Open");
        panelState().environment->xbarMemoEnabled[row] = 1;
        panelState().chosen.memoDelegation[row] = 1;
        press(key(0xEE));
        look();
        EXPECT_EQ(text(key(PROGRAM, SHOT)), "NEWS");
        // Small letters mark a sequence and capitals a snapshot, whatever way the name is stored.
        EXPECT_EQ(text(key(PROGRAM, SEQUENCE)), "open");
        mainframe.takeCommands();

        // Which of the two rows is the program row depends on the panel's settings, so the roles
        // are looked up before the keys are chosen.
        const bool isPresetAbove = panelState().IsPstAbovePgm(row);
        const int program = isPresetAbove ? PRESET : PROGRAM, preset = isPresetAbove ? PROGRAM : PRESET;
        EXPECT_FALSE(isLit(key(preset, SHOT)));
        panelState().now.inputAssignmentActive = 1;  // registers get no inputs
        press(key(preset, SHOT));
        panelState().now.inputAssignmentActive = 0;
        press(key(program, NOTHING));
        press(key(program, SEQUENCE));
        const std::string commands = mainframe.takeCommands();
        EXPECT_NE(commands.find("_MEMO 1"), std::string::npos) << commands;
        EXPECT_NE(commands.find("_MEMO 3"), std::string::npos) << commands;
        look();
        EXPECT_TRUE(isLit(key(preset, SHOT)));
        EXPECT_FALSE(isLit(key(preset, SEQUENCE)));

        panelState().personal->shiftButtonsPerBusRow = 1;
        panelState().personal->busLevelDelAssignment[30] = 0xF9;
        press(key(program, 30));
        EXPECT_TRUE(isLit(key(program, 30))) << "further registers";
        // With shift keys per row, place 30 leads to further registers and shows the name of that
        // function instead of a register's.
        EXPECT_EQ(text(key(PROGRAM, 30)), nameOf(0xF9)) << "it stands for no register";
        // The row has moved on to registers that were not filled, so the display is blank.
        EXPECT_EQ(text(key(PROGRAM, SHOT)), "    ");
    });
}

// The automatic delegation and satellite panels name what the keys shall work on.
TEST_P(BusRows, AreLedToALevel)
{
    work([&](peer::Mainframe& mainframe) {
        auto& bus = static_cast<CXBarGroup&>(*panelRouter().GetGroupFromLogAddr(key(0)));
        EXPECT_TRUE(bus.SetDelegation(TDelegation{me(), 1, CCrossbar::SetProgram}.onLevel(2)));
        // The delegation named the program bus, yet preset went along, since both share one level
        // until each row has shift keys of its own.
        EXPECT_EQ(bus.GetDelegation(PRESET), 2);
        EXPECT_FALSE(bus.SetDelegation(TDelegation{me(), 14}.onLevel(1))) << "this panel shows no memories there";
        EXPECT_FALSE(bus.SetDelegation({me(), 2}));
        // The same request as the refused one succeeds once the row may show registers.
        panelState().environment->xbarMemoEnabled[row] = 1;
        EXPECT_TRUE(bus.SetDelegation(TDelegation{me(), 14}.onLevel(1)));
        EXPECT_EQ(bus.GetDelegation(PRESET), CXBarGroup::ME_MEMORY + 1);
        look();
        EXPECT_TRUE(isLit(key(0xEE)));
        EXPECT_EQ(text(key(0xA0)), "Memo");
        mainframe.takeCommands();
        press(key(PROGRAM, 12));
        press(key(0xEE));
        EXPECT_EQ(mainframe.takeCommands().find("CRSBAR"), std::string::npos);
        EXPECT_FALSE(isLit(key(0xEE)));

        // The panel shows no memories any more: the row selects sources again.
        press(key(0xEE));
        EXPECT_TRUE(isLit(key(0xEE)));
        const auto enable = [&](u8 on) {
            // The command counts the rows that the panel has, while row counts as on a panel of
            // four: with two rows, row 3 becomes 3 - 4 + 2 = 1.
            const int panelRow = row - 4 + electronics::panelModel(GetParam()).rows;
            CCommandSender().Send(TO_SELF, AC_SET_ABSOLUTE, {CD_PANEL, 3}, CMpCpEnvironment::EnableXBarMemo,
                                  static_cast<u8>(panelRow), on);
            look();
        };
        enable(0);
        EXPECT_FALSE(isLit(key(0xEE)));
        mainframe.takeCommands();
        press(key(0xEE));
        EXPECT_EQ(mainframe.takeCommands(), "");
        enable(1);
        // Allowing registers again does not bring them back; the operator has to press the key for
        // them.
        EXPECT_FALSE(isLit(key(0xEE)));

        panelState().personal->shiftButtonsPerBusRow = 1;
        EXPECT_TRUE(bus.SetDelegation({me(), 1, CCrossbar::SetPreset}));
        EXPECT_EQ(bus.GetDelegation(PRESET), 0);
        EXPECT_EQ(bus.GetDelegation(PROGRAM), 1) << "each bus has its own level";

        // A satellite panel knows the keys by their row, whichever M/E that shows.
        const auto third = TDelegation{static_cast<u8>(row), 1, CCrossbar::FillSource}.onLevel(2);
        // The level comes with the press, so entry 76 is selected whichever level the row itself
        // shows. The M/E field carries the row number here, not me().
        panelRouter().EvaluateButton(key(PROGRAM, 12), true, &third);
        taskDelay(2);
        // The entry may have no source on this panel, and then the press must send nothing.
        EXPECT_EQ(mainframe.takeCommands(), input(12, 2) == TAssignTable::NO_INPUT
                                                ? ""
                                                : commands("set @ 1 = ") + std::to_string(input(12, 2)) + " pressed\n");
    });
}

TEST_P(BusRows, TakeTheirLevelsAlongWhenACutSwapsTheBuses)
{
    work([&](peer::Mainframe& mainframe) {
        TCpPersonalSettings& likes = *panelState().personal;
        likes.shiftButtonsPerBusRow = likes.pgmPstLevelSwitchEnabled = 1;
        panelState().chosen.xBarPgmLevel[row] = 2;
        const auto swap = [&] {
            // Names this panel's own address as the one whose buses are to swap.
            mainframe.set({me(), CTransi::INSTANCE}, CTransi::PanelSwitchPgmPst,
                          u32(CIPAddress::GetInstance()->MyAddress()));
            look();
        };
        swap();
        EXPECT_EQ(panelState().chosen.xBarPgmLevel[row], 0);
        EXPECT_EQ(panelState().chosen.xBarPstLevel[row], 2);

        panelState().environment->pgmPstMode = 2;  // the rows change roles with the lever, and keep their pictures
        move(static_cast<Address>(row << 12 | 0x100), 4095);
        swap();
        // After a move of the lever the rows have changed their roles already, so exchanging the
        // levels as well would part them from their pictures.
        EXPECT_EQ(panelState().chosen.xBarPstLevel[row], 2);
        press(static_cast<Address>(row << 12 | 0x110));
        swap();
        EXPECT_EQ(panelState().chosen.xBarPgmLevel[row], 2) << "that was a cut";
    });
}
