// What every section can: from a row to a command, and from the model to a lamp.

#include "com/core/database.h"
#include "com/model/keyer.h"
#include "panel/areas/copying.h"
#include "panel/areas/section.h"
#include "panel/hardware/displays.h"
#include "panel/hardware/lamps.h"
#include "panel/hardware/router.h"
#include "panel/state/panel_state.h"
#include "tests/panel/running_panel.h"

#include <fstream>

namespace {

// The base class gets this count. Delegations 0 to 3 become the objects 0x20 to 0x23, so keyer 4
// is 0x23.
constexpr int KEYERS = 4;
// Runs on for the whole process and isn't reset. The absolute counts expected in the first test
// hold as long as nothing has pressed key 0 or 1 before it.
int menusOpened = 0;

void openMenu(const Touch&) { ++menusOpened; }
// An empty Command is a refusal: nothing is sent, and the openMenu that stands behind it in the
// row isn't called either.
Command refuseKeyer4(const Place& place)
{
    return place.object.co == 0x23 ? Command{} : set(CKey::KeyMode, CKey::CHROMA_KEY);
}
Cell modeName(const Place& place)
{
    const CKey* const keyer = CDataBase::GetInstance()->GetEntry(place.object.address());
    return cellOf(static_cast<int>(keyer->value(CKey::KeyMode)));
}

// Gives the value with its range, and the panel works out how many lamps that is: 2048 of 4095
// lights 8 of 15.
LampColumn opacityColumn(const Place& place)
{
    const CKey* const keyer = CDataBase::GetInstance()->GetEntry(place.object.address());
    return {static_cast<int>(keyer->value(CKey::KeyOpacity)), 0, 4095, FADER_LAMPS_UP};
}

// The index counts within the row's range of keys, so key 0x10 selects source 10 and key 0x11
// source 11. withPress() makes the command tell a press from a release, which is what the release
// test reads.
Command fillSource(const Place& place) { return set(CKey::FillSource, 10 + place.index).withPress(); }
// Its row has onRelease, so it runs twice for a stroke, with the value 1 at the press and 0 at the
// release. The address comes from the touch and not from the current delegation, so both go to the
// same keyer.
void freezeWhileHeld(const Touch& touch) { send(set(CKey::ColorCancel1, touch.value).to(touch.object.address()), 1); }

// The keyers of the M/E that row 1 shows.
class Keyers final : public CMEControlAreaGroup {
public:
    // The lever test passes another kind to get the same rows on a section that has a fader. The 1
    // is the row, whose M/E the tests change through meDelegation[1].
    explicit Keyers(electronics::Section kind = electronics::KEYER) : CMEControlAreaGroup(1, kind, KEYERS) {}
    int GetDelegation(int) const override { return chosen; }
    // The M/E is handed in by the caller, so the same delegation reaches another keyer once the
    // row shows another M/E: 1 is ME1_KEY2 or ME2_KEY2.
    TDelegation GetCdCoFromDelegation(int delegation, u8 me) const override
    {
        return {me, static_cast<u8>(0x20 + delegation)};
    }
    // A row holds a key or a range of keys, then what a press does, then what follows it. Key 4
    // has a row without a command and key 5 has no row; a tap on either sends nothing. The
    // FUNCTIONS rows belong to no key of their own and are reached through programmed().
    Rows keys() const override
    {
        static constexpr auto all = rows<Keyers>({
            {0, toggle(CKey::KeyInvert), delegates<openMenu>},
            {1, sends<refuseKeyer4>, delegates<openMenu>},
            {2, set(CKey::KeyMode, CKey::LUMINANCE_KEY)},
            {3, event(CKey::KeyReset)},
            {4},
            {{7, 8}},  // programmable
            {FUNCTIONS + RESET, event(CKey::KeyReset)},
            {FUNCTIONS + INVERT, toggle(CKey::KeyInvert)},
            {FUNCTIONS + FREEZE, calls<freezeWhileHeld>, onRelease},
            {{0x10, 0x12}, sends<fillSource>, comesBack},
        });
        return all;
    }
    // Keys 7 and 8 take on the row of the function they hold at that moment: with the defaults, 7
    // becomes FUNCTIONS + RESET. Any other key stands for itself.
    int programmed(int key) const override { return key == 7 || key == 8 ? FUNCTIONS + functions[key - 7] : key; }
    Rows faders() const override
    {
        static constexpr auto all = rows<Keyers>({{0, stands<opacityColumn>}});
        return all;
    }
    Rows displays() const override
    {
        static constexpr auto all = rows<Keyers>({{0, shows<modeName>}});
        return all;
    }
    // Three ways to turn the same value: 0 goes round from 99 to 0, 1 stops at its ends, and 2
    // sends the difference instead of a new value.
    Rows digipots() const override
    {
        static constexpr auto all = rows<Keyers>({{0, turn(CKey::KeyOpacity, 0, 99, wraps)},
                                                  {1, turn(CKey::KeyOpacity, 0, 99)},
                                                  {2, increment(CKey::KeyOpacity)}});
        return all;
    }

    enum Function { RESET = 1, INVERT, FREEZE };
    // The tests write to this while the panel runs, so both the command and the lamp of a key have
    // to follow it without a new section.
    std::array<int, 2> functions{RESET, INVERT};
    int chosen = 0;
};
constexpr unsigned KEY = 0x1200;

// The ticks before and after leave the running panel time to send the command and set its lamps.
// With a satellite's delegation the stroke counts as coming from that panel, for the keyer it
// names.
void tap(unsigned key, const TDelegation* satellite = nullptr)
{
    taskDelay(8);
    panelRouter().EvaluateButton(key, true, satellite);
    panelRouter().EvaluateButton(key, false, satellite);
    taskDelay(8);
}

}  // namespace

class SectionTest : public RunningPanel {};

TEST_F(SectionTest, SendsWhatARowSaysAndShowsWhatTheObjectHolds)
{
    live([](peer::Mainframe& mainframe) {
        Keyers keyers;
        // Drops whatever was sent so far, so that the texts compared below hold the test's own
        // commands alone.
        mainframe.takeCommands();
        // Longer than the 8 ticks tap() waits at its end, so the lamp is checked before the answer
        // and again 30 ticks later, after it. This shows that the lamp follows the mainframe and
        // not the press.
        mainframe.answerTicks = 20;
        tap(KEY);
        EXPECT_EQ(panelLamps().GetLamp(KEY), Dark) << "the mainframe hasn't answered yet";
        taskDelay(30);
        EXPECT_EQ(panelLamps().GetLamp(KEY), Lit);
        mainframe.answerTicks = 0;
        tap(KEY);
        EXPECT_EQ(panelLamps().GetLamp(KEY), Dark);
        keyers.chosen = 3;
        tap(KEY + 1);  // refused: nothing follows
        tap(KEY + 3);
        tap(KEY + 4);
        tap(KEY + 5);
        EXPECT_EQ(menusOpened, 2);
        EXPECT_EQ(mainframe.takeCommands(), "set ME1_KEY1 12 = 1\nset ME1_KEY1 12 = 0\nevent ME1_KEY4 79\n");

        // The row is led to another M/E. A satellite panel knows its controls by the row.
        panelState().chosen.meDelegation[1] = CD_ME2;
        // The M/E in these is the row's name, not the target: CD_ME1 with 0x21 reaches ME2_KEY2,
        // since the row now shows M/E 2. No keyer of the section has 0x29, so that tap sends
        // nothing.
        const TDelegation second{CD_ME1, 0x21}, none{CD_ME1, 0x29};
        tap(KEY + 1, &second);
        tap(KEY + 1, &none);
        EXPECT_EQ(mainframe.takeCommands(), "set ME2_KEY2 1 = 1\n");
        // The setting counts as 0 or 1: the satellite's press opens a menu only when it is on, and
        // the tap for no keyer adds nothing either way.
        EXPECT_EQ(menusOpened, 2 + panelState().personal->satPanelToCPDelegationEnabled);
        // The lamp is asked for the satellite's own keyer. Keyer 2 has just become a chroma key,
        // while the panel itself still shows keyer 4.
        EXPECT_EQ(keyers.GetLamp(1, second), Lit);
        EXPECT_EQ(keyers.GetLamp(1, TDelegation{CD_ME1, 0x20}), Dark);
        taskDelay(8);
        EXPECT_EQ(panelLamps().GetLamp(KEY + 2), Lit) << "keyer 4 of M/E 2 is a luminance key from the start";

        panelState().chosen.meDelegation[1] = 0xFF;
        tap(KEY);
        EXPECT_EQ(mainframe.takeCommands(), "") << "a row without an M/E is off";
        EXPECT_EQ(panelLamps().GetLamp(KEY + 2), Dark);
    });
}

TEST_F(SectionTest, GivesAProgrammableKeyTheCommandAndTheLampOfItsFunction)
{
    live([](peer::Mainframe& mainframe) {
        Keyers keyers;
        mainframe.takeCommands();
        tap(KEY + 7);
        tap(KEY + 8);
        EXPECT_EQ(mainframe.takeCommands(), "event ME1_KEY1 79\nset ME1_KEY1 12 = 1\n");
        EXPECT_TRUE(panelLamps().GetLamp(KEY + 7) == Dark && panelLamps().GetLamp(KEY + 8) == Lit);
        // Swapped without a press: the lamps alone have to change places, as the inversion set
        // above is still on.
        keyers.functions = {Keyers::INVERT, Keyers::RESET};
        taskDelay(30);
        EXPECT_TRUE(panelLamps().GetLamp(KEY + 7) == Lit && panelLamps().GetLamp(KEY + 8) == Dark);
        panelRouter().EvaluateButton(KEY + 7, true);
        // Asked by function and not by key, so the answer follows what key 7 stands for now.
        EXPECT_TRUE(keyers.isFunctionHeld(FUNCTIONS + Keyers::INVERT));
        EXPECT_FALSE(keyers.isFunctionHeld(FUNCTIONS + Keyers::RESET));
    });
}

// Whatever the key stands for by then.
TEST_F(SectionTest, GivesAReleaseWhatItsPressFound)
{
    live([](peer::Mainframe& mainframe) {
        constexpr unsigned SOURCE = KEY + 0x10;
        Keyers keyers;
        const auto touch = [](unsigned key, bool isPressed, const TDelegation* satellite = nullptr) {
            taskDelay(8);
            panelRouter().EvaluateButton(key, isPressed, satellite);
        };
        const auto sent = [&] {
            taskDelay(8);
            return mainframe.takeCommands();
        };
        const std::string first = "set ME1_KEY1 2 = 10 ", second = "set ME1_KEY1 2 = 11 ";
        sent();

        // A source that is still held is selected again, but only on its bus.
        touch(SOURCE, true);
        tap(SOURCE + 1);
        // Source 11 takes over while 10 is down, and when 11 is let go, 10 is sent as pressed once
        // more.
        EXPECT_EQ(sent(), first + "pressed\n" + second + "pressed\n" + second + "released\n" + first + "pressed\n");
        // Source 10 is held for keyer 1, so a tap for keyer 2 leaves it alone and only 11 goes
        // out.
        keyers.chosen = 1;
        tap(SOURCE + 1);
        EXPECT_EQ(sent(), "set ME1_KEY2 2 = 11 pressed\nset ME1_KEY2 2 = 11 released\n");
        // The release has to reach keyer 1 although the row now leads nowhere and keyer 2 is
        // chosen: the target is the one kept from the press.
        panelState().chosen.meDelegation[1] = 0xFF;
        touch(SOURCE, false);
        EXPECT_EQ(sent(), first + "released\n") << "the row is off";
        panelState().chosen.meDelegation[1] = CD_ME1;
        touch(SOURCE, false);
        EXPECT_EQ(sent(), "") << "nothing is held any more";

        // A key is held on the panel, on a satellite panel for another keyer, and once more after a release was lost.
        const TDelegation third{CD_ME1, 0x22};
        keyers.chosen = 0;
        touch(SOURCE, true);
        touch(SOURCE, true, &third);
        touch(SOURCE, true);
        sent();
        touch(SOURCE, false);
        touch(SOURCE, false, &third);
        // Three presses but two releases: the second press on the panel takes the place of the
        // first, while the satellite's is kept apart and goes to its own keyer 3.
        EXPECT_EQ(sent(), first + "released\nset ME1_KEY3 2 = 10 released\n");

        keyers.functions[0] = Keyers::FREEZE;
        touch(KEY + 7, true);
        const std::string freeze = sent();
        keyers.functions[0] = Keyers::RESET;
        touch(KEY + 7, false);
        EXPECT_TRUE(freeze.ends_with(" = 1\n"));
        // Cuts off the last two characters, the 1 and the line end, and puts a 0 there: the
        // release must match the press in all but its value, though the key now stands for RESET.
        EXPECT_EQ(sent(), freeze.substr(0, freeze.size() - 2) + "0\n") << "it is programmed anew";
    });
}

// Plus panels have a column of lamps beside each lever.
TEST_F(SectionTest, ShowsAValueOnTheLampsBesideALever)
{
    std::ofstream(folder + "/board.ini") << "type = 2\n";
    live([](peer::Mainframe& mainframe) {
        const Keyers keyers(electronics::TRANSITION);
        // Sets the value on the mainframe's side and gives it 60 ticks to arrive. The text has one
        // character for each of the 15 lamps from 0x1130 to 0x113E, the lowest address first.
        const auto column = [&](int opacity) {
            mainframe.set({CD_ME1, 0x20}, CKey::KeyOpacity, static_cast<s16>(opacity));
            taskDelay(60);
            std::string lamps;
            for (electronics::Address lamp = 0x1130; lamp < 0x113F; ++lamp)
                lamps += electronics::frontPanel().lamp(lamp) ? '#' : '.';
            return lamps;
        };
        EXPECT_EQ(column(2048), "########.......");
        panelState().chosen.meDelegation[1] = 0xFF;
        EXPECT_EQ(column(4095), "...............") << "the row is off";
    });
}

TEST_F(SectionTest, TurnsValuesAndBeepsAtTheirEnds)
{
    live([](peer::Mainframe& mainframe) {
        Keyers keyers;
        // Digipot 0 counts round in 100 values: 98 + 5 passes 99 and ends at 3, and 0 - 250 ends
        // at 50. Digipot 1 stops at 99 or 0. Within the range, 40 + 20 beeps and 40 + 9 doesn't.
        const struct {
            int digipot, from, steps, to;
            bool beeps;
        } cases[] = {
            {0, 98, 5, 3, true},  {0, 2, -5, 97, true},  {0, 40, 20, 60, true},  {0, 40, 9, 49, false},
            {1, 98, 5, 99, true}, {1, 40, -50, 0, true}, {0, 0, -250, 50, true},
        };
        for (const auto& [digipot, from, steps, to, beeps] : cases) {
            SCOPED_TRACE(testing::Message() << from << " + " << steps);
            mainframe.set({CD_ME1, 0x20}, CKey::KeyOpacity, static_cast<s16>(from));
            taskDelay(100);
            mainframe.takeCommands();
            keyers.touch(electronics::Kind::digipot, digipot, steps);
            bool hasBeeped = false;
            // Looks at each tick and remembers a beep, since it may be over by the last one. The
            // same 8 ticks let the command go out.
            for (int tick = 0; tick < 8; ++tick, taskDelay(1))
                hasBeeped |= electronics::frontPanel().beeping();
            EXPECT_EQ(hasBeeped, beeps);
            // A turn of several steps goes out as one command with the final value, not as one for
            // each step.
            EXPECT_EQ(mainframe.takeCommands(), "set slowly ME1_KEY1 13 = " + std::to_string(to) + "\n");
        }
        mainframe.set({CD_ME1, 0x20}, CKey::KeyOpacity, s16(40));
        taskDelay(10);
        keyers.touch(electronics::Kind::digipot, 2, -7);
        taskDelay(5);
        EXPECT_EQ(mainframe.takeCommands(), "step slowly ME1_KEY1 13 by -7\n");
        // The panel's own model has taken the step too: 40 - 7 = 33.
        EXPECT_EQ(CDataBase::GetInstance()->GetEntryVideoObject({CD_ME1, 0x20})->value(CKey::KeyOpacity), 33);
    });
}

TEST_F(SectionTest, CopiesWhileBothKeysAreHeld)
{
    live([](peer::Mainframe& mainframe) {
        Keyers keyers;
        constexpr int TWO_SECONDS = 400;
        constexpr TCmdDestObj KEYER_1{CD_ME1, 0x20}, KEYER_2{CD_ME2, 0x21}, MEMORY{CD_ME1, 14},
            MASTER{CD_MASTER_MEMORY, 0};
        // Holds both keys and lets the target's go after heldTicks, while the source's stays down
        // for 408 ticks in any case. So heldTicks alone decides whether the copy is made. The
        // result only tells whether the request was accepted, not whether anything was copied.
        const auto copy = [&](const CopyEnd& source, const CopyEnd& target, int heldTicks) {
            for (const unsigned key : {KEY, KEY + 4})
                panelRouter().EvaluateButton(key, true);
            // Key 0 toggles the inversion when pressed. That command is dropped here, so that what
            // is left comes from the copying or the releases.
            mainframe.takeCommands();
            const bool isWanted = CopyVideoObject(source, target);
            taskDelay(heldTicks);
            panelRouter().EvaluateButton(KEY + 4, false);
            taskDelay(TWO_SECONDS - heldTicks + 8);
            panelRouter().EvaluateButton(KEY, false);
            taskDelay(8);
            return isWanted;
        };
        panelState().personal->fastCopyEnabled = 0;
        EXPECT_FALSE(copy({KEYER_1, KEY}, {KEYER_2, KEY + 4}, TWO_SECONDS + 1));
        panelState().personal->fastCopyEnabled = 1;
        // Accepted, but let go after half the time, so no event may follow.
        EXPECT_TRUE(copy({KEYER_1, KEY}, {KEYER_2, KEY + 4}, TWO_SECONDS / 2));
        EXPECT_EQ(mainframe.takeCommands().find("event"), std::string::npos);
        constexpr TCmdDestObj NO_KEYER{CD_ME1, 0xFF};  // on a key that has none
        copy({NO_KEYER, KEY}, {KEYER_2, KEY + 4}, TWO_SECONDS + 1);
        EXPECT_EQ(mainframe.takeCommands().find("event"), std::string::npos);
        const struct {
            CopyEnd source, target;
            const char* command;
        } cases[] = {
            {{KEYER_1, KEY}, {KEYER_2, KEY + 4}, " 2: 00 01 20 02 21\n"},
            {{{1, 0xF0}, KEY}, {{2, 0xF0}, KEY + 4}, " 1: 00 01 02\n"},
            {{MEMORY, KEY, 7}, {MASTER, KEY + 4, 9}, " 58: 00 09 07 01 0e 02 00\n"},
        };
        for (const auto& [source, target, command] : cases) {
            copy(source, target, TWO_SECONDS + 1);
            EXPECT_NE(mainframe.takeCommands().find(command), std::string::npos) << command;
        }
    });
}
