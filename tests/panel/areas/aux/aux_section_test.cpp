// What an operator does with the aux section, on each of its three panels.

#include "com/core/database.h"
#include "com/devices/external_dve.h"
#include "com/devices/router.h"
#include "com/memory/memory.h"
#include "com/model/aux_crosspoint.h"
#include "com/model/transition.h"
#include "com/model/wipe.h"
#include "panel/areas/auto_delegation.h"
#include "panel/areas/aux/aux_section.h"
#include "panel/areas/aux/soft_keys.h"
#include "panel/state/assignment.h"
#include "tests/panel/story.h"

namespace {

using Section = CAUXGroup;

enum Layout { STANDARD = 0, MIXED = 1 << 6, EXTENDED = 1 << 8 };  // as the panel's switches choose it

// The high byte is the section and the low byte the key in it: 0x4032 is key 0x32 of section 0x40.
constexpr Address AUX_1 = 0x4032, AUX_2 = 0x4034, SECOND_PAGE = 0x40EE, SECOND_LEVEL = 0x40EA, EXTERNAL = 0x40EC,
                  ENABLE_GPI = 0x404B, OUTPUT_OF_ME1 = 0x4020, OUTPUT_OF_PP = 0x4023;
// Places count from 0, and the shift key of a row is one of them: place 30 is key 0x401E.
constexpr Address source(int place) { return static_cast<Address>(0x4000 + place); }

class AuxSection : public PanelStory {
protected:
    // The layout is a switch bit that is combined with JOYSTICK, so it has to be set before the
    // panel starts and can't change within a test.
    explicit AuxSection(int layout, int newModel = 16) : PanelStory(newModel, JOYSTICK | layout) {}

    static Section& section() { return *Section::GetInstance(); }
    static int target() { return section().target(); }
    // Gives the input that the assignment holds for a key, as the text in which a command shows
    // it. A level has 32 places, so place 20 on level 1 is entry 52. Each aux bus has an
    // assignment of its own, hence AUX + 1 for the second bus.
    static std::string input(int place, int level = 0, int bus = CAssign::AUX)
    {
        return std::to_string(CAssign::GetInstance()->GetInput(bus, level * 32 + place));
    }
};

class AuxPanels : public AuxSection, public testing::WithParamInterface<int> {
protected:
    AuxPanels() : AuxSection(GetParam()) {}
};
// Each TEST_P of this suite runs once on each of the three layouts, so it may use only keys and
// places that all of them have.
INSTANTIATE_TEST_SUITE_P(Of, AuxPanels, testing::Values(STANDARD, MIXED, EXTENDED));

struct StandardAux : AuxSection {
    StandardAux() : AuxSection(STANDARD) {}
};
struct ExtendedAux : AuxSection {
    ExtendedAux() : AuxSection(EXTENDED, 18) {}  // which has the displays too
};

}  // namespace

// A bus key only chooses where the next source goes, and the source key sends the command. look
// comes before the lamps are read, takeCommands before the next step, since it hands over what has
// been sent up to then.
TEST_P(AuxPanels, SendASourceToABus)
{
    work([&](peer::Mainframe& mainframe) {
        press(AUX_1);
        press(source(10));
        look();
        EXPECT_EQ(mainframe.takeCommands(), "set AUXBUS1 1 = " + input(10) + '\n');
        EXPECT_TRUE(isLit(AUX_1) && isLit(source(10)));
        EXPECT_FALSE(isLit(AUX_2) || isLit(source(11)));

        // The next bus has a source of its own.
        press(AUX_2);
        press(source(11));
        look();
        EXPECT_EQ(mainframe.takeCommands(), "set AUXBUS2 1 = " + input(11, 0, CAssign::AUX + 1) + '\n');
        EXPECT_TRUE(isLit(AUX_2) && isLit(source(11)));
        press(AUX_1);
        look();
        EXPECT_TRUE(isLit(source(10)));

        // While a source is held, it goes to the bus that is chosen.
        hold(source(12));
        // Holding the key has already sent the source to the first bus. That command is dropped
        // here, so that the next comparison shows only what the change of bus sends.
        mainframe.takeCommands();
        press(AUX_2);
        EXPECT_EQ(mainframe.takeCommands(), "set AUXBUS2 1 = " + input(12, 0, CAssign::AUX + 1) + '\n');
        release(source(12));
    });
}

// The pages differ: each panel has as many buses on one as it has keys.
TEST_P(AuxPanels, TurnToTheNextBuses)
{
    // Targets count from 0, so the number of buses on the first page is also the target of the
    // first key on the second: 10, 15 or 20.
    const int buses = GetParam() == STANDARD ? 10 : GetParam() == MIXED ? 15 : 20;
    work([&](peer::Mainframe&) {
        press(AUX_2);
        press(SECOND_PAGE);
        look();
        EXPECT_EQ(target(), buses);
        EXPECT_TRUE(isLit(SECOND_PAGE) && isLit(AUX_1));
        // The same key now means a bus of this page: on the standard panel AUX_2 was target 1 and
        // is now 11.
        press(AUX_2);
        EXPECT_EQ(target(), buses + 1);
        press(SECOND_PAGE);
        look();
        EXPECT_EQ(target(), 1) << "the last one on the first page";
        EXPECT_FALSE(isLit(SECOND_PAGE));

        // The external buses are a page of their own over the same keys, and leaving it also
        // returns to the bus that was chosen before.
        press(EXTERNAL);
        look();
        EXPECT_EQ(target(), Section::EXTERNAL_1);
        EXPECT_TRUE(isLit(EXTERNAL) && isLit(AUX_1));
        press(AUX_2);
        EXPECT_EQ(target(), Section::EXTERNAL_1 + 1);
        press(EXTERNAL);
        EXPECT_EQ(target(), 1);
    });
}

// A recall on the first page keeps the chosen bus, here 1. On the second page it leads to bus 0
// instead.
TEST_P(AuxPanels, ReturnToTheFirstBusWhenAMemoryIsRecalledOnAnotherPage)
{
    work([&](peer::Mainframe&) {
        const auto recall = [] {
            // The panel recalls a copy of its own present state, so nothing in the stored data
            // asks for another bus. What changes comes from the recall itself.
            const TControlPanel stored = panelState().chosen;
            CDataBase::GetInstance()
                ->GetEntryVideoObject({CD_PANEL, 1})
                ->RecallExtra({reinterpret_cast<const u8*>(&stored), sizeof stored});
        };
        press(AUX_2);
        recall();
        EXPECT_EQ(target(), 1);
        press(SECOND_PAGE);
        recall();
        EXPECT_EQ(target(), 0);
    });
}

TEST_F(StandardAux, AsksEachMainframeWhichBusesFeedExternalEffects)
{
    work([&](peer::Mainframe& mainframe) {
        constexpr TCmdDestObj DVE{CD_DVE, 2};
        constexpr int MINUTE = 12'000;
        mainframe.restart();
        // The value is written into the simulated unit after the restart and before the panel is
        // ready, not sent as a change. The panel can therefore show 7 only if it has fetched it.
        mainframe.unit(DVE).record<TExtDveEnvironment>().auxBusKey1 = 7;
        EXPECT_TRUE(mainframe.waitForPanel(MINUTE));
        taskDelay(10);
        EXPECT_EQ(valueOf(DVE, CExtDve::AuxBusKey1), 7);
    });
}

TEST_P(AuxPanels, ChooseASourceOfTheRouterByItsName)
{
    work([&](peer::Mainframe& mainframe) {
        constexpr int FIRST_BUS_ALONE = 1, FROM = 4;
        // Each name takes five bytes, four letters and the closing zero.
        static constexpr u8 NAMES[][5] = {"MOON", "Mars"};
        std::array<u8, 64> bytes;
        Writer names(bytes);
        // The order is fixed: the buses, the number of the first name, how many names follow, then
        // the names. With FROM = 4 and two names, places 4 and 5 get one each.
        names.put(u32{FIRST_BUS_ALONE});
        names.put(u16{FROM});
        names.put(u16{2});
        for (const u8(&name)[5] : NAMES)
            names.putBytes(name);
        // The function holds names and bytes by reference and so must have run before this block
        // ends. The delay below also lets the panel take in the names before the keys are read.
        mainframe.after(0, [&] { mainframe.tell({CD_ROUTER, 1}, CExtAuxBus::AuxNameBlock, names.written()); });
        taskDelay(5);

        press(EXTERNAL);
        look();
        EXPECT_EQ(text(source(FROM)), "MOON");
        // The name was sent as Mars: keys show capitals.
        EXPECT_EQ(text(source(FROM + 1)), "MARS");
        press(source(FROM + 1));
        look();
        // Place 5 goes out as 6, since the router's inputs count from 1 in the command while the
        // names count from 0.
        EXPECT_EQ(mainframe.takeCommands(), "set EABus0 1 = 6 00 00 00\n");
        EXPECT_TRUE(isLit(source(FROM + 1)) && !isLit(source(FROM)));
    });
}

TEST_P(AuxPanels, ShiftTheSources)
{
    work([&](peer::Mainframe& mainframe) {
        press(AUX_1);
        press(SECOND_LEVEL);
        look();
        EXPECT_TRUE(isLit(SECOND_LEVEL));
        press(source(20));
        look();
        EXPECT_EQ(mainframe.takeCommands(), "set AUXBUS1 1 = " + input(20, 1) + '\n');
        EXPECT_TRUE(isLit(source(20)));
        press(SECOND_LEVEL);
        look();
        // The lamp belongs to the source, not to the key: back on the first level the same key
        // stands for another input and is dark.
        EXPECT_FALSE(isLit(source(20)) || isLit(SECOND_LEVEL));
    });
}

// Each key that chooses a bus is lit when its bus is chosen, on whatever page.
TEST_P(AuxPanels, KnowTheKeyOfEachBus)
{
    work([&](peer::Mainframe&) {
        // The range ends before its upper bound, so the + 1 takes in MIXED_KEYS itself.
        constexpr Range functions{Section::CHOOSE, Section::MIXED_KEYS + 1};
        int found = 0;
        for (int page = 0; page <= 5; ++page)
            for (int key = 0x32; key <= 0x7F; ++key) {
                // Programmed functions are numbered from FUNCTIONS upwards. A key with no such
                // function gives a number outside the range and is passed over, as is one that
                // chooses no bus on this page.
                const int function = section().programmed(key) - FUNCTIONS;
                const int bus = functions.has(function) ? section().chosenBy(function, page) : -1;
                if (bus < 0)
                    continue;
                // keyOf has to undo chosenBy on every page tried. Otherwise a bus would be chosen
                // by one key and light another.
                EXPECT_EQ(section().keyOf(bus), function) << "bus " << bus << " on page " << page;
                ++found;
            }
        // Without this count the test would also pass if no key had been found at all.
        EXPECT_GT(found, 40);
    });
}

TEST_P(AuxPanels, FollowKey3WhenItTakesThePlaceOfTheMaskBus)
{
    constexpr Address BUS_OF_ME2 = 0x4045;
    constexpr TCmdDestObj TRANSITION{CD_ME2, CTransi::INSTANCE};
    work([&](peer::Mainframe& mainframe) {
        // Starts from a known value, so that the key stands for the mask bus first.
        mainframe.set(TRANSITION, CTransi::NonLayeredKey3, u8(0));
        look();
        press(AUX_1);
        press(BUS_OF_ME2);
        look();
        EXPECT_EQ(target(), Section::MASK_ME1 + 1);
        EXPECT_TRUE(isLit(BUS_OF_ME2));
        mainframe.set(TRANSITION, CTransi::NonLayeredKey3, u8(1));
        look();
        // The target changes without a key being pressed. Key 3 has two targets for each M/E, the
        // picture and its key signal, so those of M/E 2 are KEY_3 + 2 and KEY_3 + 3, while the
        // mask has one for each.
        EXPECT_EQ(target(), Section::KEY_3 + 2);
        EXPECT_TRUE(isLit(BUS_OF_ME2));
        mainframe.takeCommands();
        press(source(9));
        look();
        EXPECT_EQ(mainframe.takeCommands(), "set ME2_KEY3 2 = " + input(9, 0, CAssign::ME + 2) + '\n');
        EXPECT_TRUE(isLit(source(9)));

        hold(SPLIT_KEY);
        press(BUS_OF_ME2);
        EXPECT_EQ(target(), Section::KEY_3 + 3) << "its key signal";
        release(SPLIT_KEY);
        // Pressed without the split key, it goes back from the key signal to the picture, which
        // the cases below start from.
        press(BUS_OF_ME2);

        // In layered mode it is the background, whatever else is set.
        for (const auto& [layered, nonLayered, bus] : {std::tuple{0, 0, Section::MASK_ME1 + 1},
                                                       {1, 0, Section::KEY_3 + 2},
                                                       {1, 1, Section::KEY_3 + 2},
                                                       {1, 0, Section::KEY_3 + 2},
                                                       {0, 0, Section::MASK_ME1 + 1}}) {
            // From the second case on, only one of the two values differs from the case before, so
            // each change of target, or its absence, belongs to that one value.
            mainframe.set(TRANSITION, CTransi::NonLayeredKey3, static_cast<u8>(nonLayered));
            mainframe.set(TRANSITION, CTransi::Layered, static_cast<u8>(layered));
            look();
            EXPECT_EQ(target(), bus) << layered << nonLayered;
        }
    });
}

TEST_P(AuxPanels, SwitchWhatWorksByItself)
{
    work([&](peer::Mainframe&) {
        // The test compares with the lamp as it was, because the key switches over whatever state
        // it finds.
        const bool before = isLit(ENABLE_GPI);
        press(ENABLE_GPI);
        look();
        EXPECT_NE(isLit(ENABLE_GPI), before);
    });
}

// A matte key and both arrows, held in this order, with a wipe generator's key: its soft keys open. A value turns while
// its key is held.
TEST_P(AuxPanels, ShowTheSoftKeysOfAWipe)
{
    // Matte key first, then the arrows: the order of this array is the order in which they are
    // held. All must still be down when the wipe's key is pressed.
    constexpr Address MATTE_AND_ARROWS[] = {0x5602, 0x5600, 0x5601}, WIPE_1 = 0x582D, HUE = 0x5600;
    constexpr TCmdDestObj WIPE{CD_PP, 0x10};
    work([&](peer::Mainframe& mainframe) {
        for (const Address key : MATTE_AND_ARROWS)
            hold(key);
        press(WIPE_1);
        for (const Address key : MATTE_AND_ARROWS)
            release(key);
        look();
        // A key shows four characters, so the title is spread over two of them. The third text
        // stands on both sides and so isn't checked.
        EXPECT_EQ(text(source(8)) + text(source(9)) + text(source(10)), "BordWdth" + text(source(10)));
        EXPECT_EQ(text(source(15)), "ANGL");
        mainframe.takeCommands();
        press(source(8));
        press(source(15));
        look();
        EXPECT_EQ(mainframe.takeCommands(), "set PP_WIPE1 9 = 1\nset PP_WIPE1 13 = 1\n");
        EXPECT_TRUE(isLit(source(8)));
        // The label tells which of the two is in force, so the press that sets the value to 1 also
        // changes ANGL to SPED.
        EXPECT_EQ(text(source(15)), "SPED");

        // Sets a known width before the turn. The key must then be held, because a knob works on a
        // soft key's value only during that time.
        mainframe.set(WIPE, CWipe::BorderWidth, Stored<s16>(0));
        hold(source(10));
        mainframe.takeCommands();
        turn(HUE, 3);
        const std::string turned = mainframe.takeCommands();
        // Only the start is compared: the size of the step is left open, but it must be a relative
        // step of the border width.
        EXPECT_TRUE(turned.starts_with("step slowly PP_WIPE1 10 by ")) << turned;
        release(source(10));
        mainframe.set(WIPE, CWipe::BorderWidth, Stored<s16>(-1024));
        look();
        // -1024 reads as -50%, and the text fills the four places of the key. The shorter 0% is
        // padded with two spaces.
        EXPECT_EQ(text(source(10)), "-50%");
        EXPECT_TRUE(isLit(source(9))) << "there is something to set back";
        press(source(9));
        look();
        EXPECT_EQ(text(source(10)), "0%  ");
        // An ordinary bus key leads from the soft keys back to its bus.
        press(AUX_1);
        EXPECT_EQ(target(), Section::AUX_1);
    });
}

TEST_F(StandardAux, ShowsTheFarSideOfAnEffectWhileItsKeyIsHeld)
{
    constexpr Address DVE_1 = 0x4042, DVE_2 = 0x4044;
    // Each effect has two targets, the front and then the far side. DVE_1 has offsets 0 and 1,
    // DVE_2 has 2 and 3, so FAR_2 - 1 is the front of the second.
    constexpr int FRONT_1 = Section::DVE_1, FAR_2 = Section::DVE_1 + 3;
    work([&](peer::Mainframe&) {
        press(DVE_1);
        EXPECT_EQ(target(), FRONT_1);
        hold(DVE_1);
        EXPECT_EQ(target(), FRONT_1 + 1);
        hold(DVE_2);
        // The first key goes up while the second is down. Its release must not turn the target
        // back to a front side, since only the key held last decides.
        release(DVE_1);
        EXPECT_EQ(target(), FAR_2) << "this key is still held";
        release(DVE_2);
        EXPECT_EQ(target(), FAR_2 - 1);
    });
}

TEST_F(StandardAux, OpensWhatASourceComesFromIfTheOperatorLikesThat)
{
    constexpr u8 MONTAGE_1 = 0x81, MATTE_OF_MONTAGE_1 = 50;
    work([&](peer::Mainframe&) {
        // Puts the montage on a known source key, so that the test doesn't depend on how the panel
        // is assigned by default.
        CAssign::GetInstance()->SetAssignment(CAssign::AUX, 12, MONTAGE_1);
        press(AUX_1);
        // The first press must leave the matte section alone, the second must lead it. Only the
        // setting differs between them.
        panelState().personal->xbarToSPDelegationEnabled = 0;
        press(source(12));
        EXPECT_NE(panelState().chosen.matteDelegation, MATTE_OF_MONTAGE_1);
        panelState().personal->xbarToSPDelegationEnabled = 1;
        press(source(12));
        EXPECT_EQ(panelState().chosen.matteDelegation, MATTE_OF_MONTAGE_1);
    });
}

// The section stands on the level with the source of its bus. Another one shows while its shift key is held.
TEST_F(StandardAux, ReturnsToTheLevelOfItsSource)
{
    // Levels count from 0, so the third one is 2, and SetBusRowLevel with 1 stands on the second.
    constexpr int SHIFT_KEY = 30, THIRD = 2, BACK_TO_FIRST = 2;
    work([&](peer::Mainframe&) {
        TCpPersonalSettings& likes = *panelState().personal;
        // The settings have to be in place before the key is held, as they are what makes place 30
        // a shift key.
        likes.busLevelDelAssignment[SHIFT_KEY] = 0xFA;
        likes.shiftButtonsPerBusRow = 1;
        likes.momentaryMode = BACK_TO_FIRST;
        press(AUX_1);
        section().SetBusRowLevel(PROGRAM_ROW, 1);
        hold(source(SHIFT_KEY));
        EXPECT_EQ(section().GetBusRowLevel(PROGRAM_ROW), THIRD);
        release(source(SHIFT_KEY));
        // On release the section returns to the level it stood on, 1, although the mode is called
        // BACK_TO_FIRST.
        EXPECT_EQ(section().GetBusRowLevel(PROGRAM_ROW), 1);
    });
}

TEST_F(StandardAux, FollowsNobodyWhileThePanelIsLocked)
{
    work([&](peer::Mainframe&) {
        // A bus takes up LEVELS delegations in a row, so FIRST + LEVELS is the first level of the
        // second bus, the one that the last line expects.
        const TDelegation bus = section().GetCdCoFromDelegation(Section::FIRST + Section::LEVELS, CD_PP);
        panelState().now.isLocked = 1;
        // A locked panel refuses and keeps its target. The same call succeeds once the lock is
        // off, so the address itself was valid.
        EXPECT_FALSE(CAutoDelegation::AutoDelegationBySection(DelegatedSection::AUX, bus));
        EXPECT_EQ(target(), Section::AUX_1);
        panelState().now.isLocked = 0;
        EXPECT_TRUE(CAutoDelegation::AutoDelegationBySection(DelegatedSection::AUX, bus));
        EXPECT_EQ(target(), Section::AUX_1 + 1);
    });
}

// The keys for signals stand for the M/E whose signal a bus has got last, or for the one that the operator has chosen
// since. On a plain source no M/E is lit.
TEST_F(StandardAux, TurnsToTheMeWhoseSignalABusHas)
{
    constexpr Address PROGRAM = 0x402A, ME1 = 0x402E, ME2 = 0x402F, ME3 = 0x4030;
    constexpr TCmdDestObj BUS{CD_AUX_BUS, 1};
    work([&](peer::Mainframe& mainframe) {
        // Reads the first source of the bus from the panel's model, so the test sees what the bus
        // holds and not only what was sent.
        const auto source1 = [&] {
            const CAuxCrosspoint* const bus = CDataBase::GetInstance()->GetEntry(BUS);
            return bus->sources()[0].number();
        };
        press(AUX_1);
        press(source(5));
        // The change comes from the mainframe, not from a key, and still both the M/E and the
        // signal light up.
        mainframe.set(BUS, CAuxCrosspoint::SetExtAux, u8{1}, TVideoInputNumber(0xFF, CD_ME2, 1, 1));
        look();
        EXPECT_TRUE(isLit(ME2) && isLit(PROGRAM));
        press(source(6));
        look();
        EXPECT_FALSE(isLit(ME2));
        // No M/E is lit at this point, yet the signal is taken from M/E 2, the last one whose
        // signal this bus had.
        press(PROGRAM);
        look();
        EXPECT_EQ(source1(), TVideoInputNumber(0xFF, CD_ME2, 1, 1).number());

        // M/E 3 is chosen but no signal of it is sent, so the choice is gone when the operator
        // leaves the bus and returns.
        press(ME3);
        press(AUX_2);
        press(AUX_1);
        look();
        EXPECT_TRUE(isLit(ME2) && !isLit(ME3)) << "a bus that is chosen again shows its own";

        press(source(5));
        look();
        press(ME3);
        look();
        EXPECT_TRUE(isLit(ME3));
        // The bus already has source 5, so 6 is a real change and 5 is another. Each of them puts
        // out the M/E that was chosen by hand.
        for (const int other : {6, 5}) {
            press(source(other));
            look();
            EXPECT_FALSE(isLit(ME1) || isLit(ME2) || isLit(ME3)) << "source " << other;
        }
    });
}

// Standard panels have keys for the signals inside an M/E. All that are held go out together.
TEST_F(StandardAux, TakesSeveralSignalsOfAnME)
{
    constexpr Address PRESET = 0x4029, KEYER_1 = 0x402B, ME2 = 0x402F, DVE_1 = 0x4042, RECORDER_4 = 0x405F;
    work([&](peer::Mainframe& mainframe) {
        press(AUX_1);
        press(OUTPUT_OF_ME1);
        look();
        EXPECT_EQ(mainframe.takeCommands(), "set AUXBUS1 1 = 161\n");
        EXPECT_TRUE(isLit(OUTPUT_OF_ME1));
        // Of several outputs that are held, the next bus takes that of program/preset.
        hold(OUTPUT_OF_ME1);
        hold(OUTPUT_OF_PP);
        mainframe.takeCommands();
        press(AUX_2);
        // The output of M/E 1 was held first and is still down, but program/preset wins: 160 goes
        // out, not 161.
        EXPECT_EQ(mainframe.takeCommands(), "set AUXBUS2 1 = 160\n");
        release(OUTPUT_OF_PP);
        release(OUTPUT_OF_ME1);
        press(AUX_1);

        press(ME2);
        look();
        EXPECT_TRUE(isLit(ME2));
        // Both keys are down together, so their signals reach the bus as one set. The sources are
        // then expected in the order in which the keys were held.
        hold(PRESET);
        hold(KEYER_1);
        release(KEYER_1);
        release(PRESET);
        look();
        const CAuxCrosspoint* const bus = CDataBase::GetInstance()->GetEntry({CD_AUX_BUS, 1});
        // An assertion that ends the test here, because the lines below index both sources.
        ASSERT_EQ(bus->sources().size(), 2u) << mainframe.takeCommands();
        EXPECT_EQ(bus->sources()[0].number(), TVideoInputNumber(0xFF, 2, 1, 2).number());
        EXPECT_EQ(bus->sources()[1].number(), TVideoInputNumber(0xFF, 2, 0x20, 1).number());
        EXPECT_TRUE(isLit(PRESET) && isLit(KEYER_1) && isLit(ME2));
        EXPECT_FALSE(isLit(OUTPUT_OF_ME1));

        // So can the channel of a DVE.
        press(DVE_1);
        hold(PRESET);
        press(KEYER_1);
        release(PRESET);
        look();
        EXPECT_TRUE(isLit(PRESET) && isLit(KEYER_1));
        // Back to the first bus, which still holds the two signals of M/E 2 from above.
        press(AUX_1);

        // Such a signal lies on no shift level, also where keys without a source do.
        TCpPersonalSettings& likes = *panelState().personal;
        constexpr int SHIFT_KEY = 30, BACK_TO_FIRST = 2;
        likes.busLevelDelAssignment[SHIFT_KEY] = 0xF9;
        likes.shiftButtonsPerBusRow = 1;
        likes.momentaryMode = BACK_TO_FIRST;
        look();
        EXPECT_FALSE(isLit(source(SHIFT_KEY)));
        // Turns the shift key off again, so that it can't influence the presses below.
        likes.shiftButtonsPerBusRow = likes.momentaryMode = 0;

        // While the key of the bus is held, the keys stand for what cuts. Another key doesn't count: its bus is missing.
        for (const Address other : {AUX_1, RECORDER_4}) {
            hold(other);
            press(KEYER_1);
            release(other);
            look();
            // The single signal replaces the two that the bus had, and doesn't join them.
            ASSERT_EQ(bus->sources().size(), 1u) << mainframe.takeCommands();
            // The last number is what tells the two cases apart: 2 while the key of the bus is
            // held, 1 while some other key is.
            EXPECT_EQ(bus->sources()[0].number(), TVideoInputNumber(0xFF, 2, 0x20, other == AUX_1 ? 2 : 1).number());
        }
    });
}

TEST_F(ExtendedAux, NamesWhatEachBusCarries)
{
    constexpr Address NAME_OF_AUX_2 = 0x4021, NAME = 0x4050;
    work([&](peer::Mainframe&) {
        press(AUX_2);
        press(source(18));
        look();
        // The display shows the source of whichever bus is chosen, while the second bus has one of
        // its own that keeps its text when the first bus is chosen.
        EXPECT_EQ(text(NAME), text(source(18)));
        press(AUX_1);
        press(source(19));
        look();
        EXPECT_EQ(text(NAME), text(source(19)));
        EXPECT_EQ(text(NAME_OF_AUX_2), text(source(18)));
    });
}

// The memory keys, by what they are for.
TEST_F(ExtendedAux, HasKeysForMemoriesSignalsAndOutputs)
{
    // The same keys serve three purposes. MEMORIES, SIGNALS or OUTPUTS chooses which, ME1 or ME2
    // whose, and a key then picks one, so the tests press them in that order.
    constexpr Address KEY_1 = 0x4060, KEY_2 = 0x4061, NAME_1 = 0x4040, MEMORIES = 0x4071, SIGNALS = 0x4074,
                      OUTPUTS = 0x4075, ME1 = 0x4076, ME2 = 0x4077, SECOND = 0x407A;
    work([&](peer::Mainframe& mainframe) {
        press(AUX_1);
        press(OUTPUTS);
        press(ME1);
        press(KEY_2);
        look();
        // The second output of M/E 1 is 177, the number that has to come back at the end of this
        // test.
        EXPECT_EQ(mainframe.takeCommands(), "set AUXBUS1 1 = 177\n");
        EXPECT_TRUE(isLit(OUTPUTS) && isLit(ME1) && isLit(KEY_2));
        EXPECT_FALSE(isLit(KEY_1));

        press(SIGNALS);
        press(ME2);
        look();
        EXPECT_EQ(text(NAME_1), "PST ");
        press(KEY_1);
        look();
        EXPECT_TRUE(isLit(SIGNALS) && isLit(ME2) && isLit(KEY_1));

        press(MEMORIES);
        press(ME1);
        press(SECOND);
        look();
        EXPECT_TRUE(isLit(MEMORIES) && isLit(ME1) && isLit(SECOND));
        // The section knows its keys by the low byte alone. With the second page on, the first key
        // stands for a memory of M/E 1 on level 1, as levels count from 0.
        const TDelegation object = section().GetCdCoFromDelegation(section().GetDelegation(KEY_1 & 0xFF), 0);
        EXPECT_EQ(object, (TDelegation{CD_ME1, CMemo::INSTANCE}.onLevel(1)));

        // A page that is held stays with another M/E, and an output that is held is the one that was pressed.
        press(SECOND);
        panelState().personal->momentaryMode = 1;
        hold(SECOND);
        press(ME2);
        look();
        EXPECT_TRUE(isLit(SECOND) && isLit(ME2));
        release(SECOND);
        look();
        EXPECT_TRUE(!isLit(SECOND) && isLit(ME2));
        press(OUTPUTS);
        press(ME1);
        // The output is fixed when the key goes down. M/E 2 is chosen during the hold, yet the
        // next bus gets 177 of M/E 1.
        hold(KEY_2);
        press(ME2);
        mainframe.takeCommands();
        press(AUX_2);
        look();
        EXPECT_EQ(mainframe.takeCommands(), "set AUXBUS2 1 = 177\n");
        release(KEY_2);
    });
}

// What soft keys show of values.
TEST(SoftKeys, AreThereForStoresAndWipes)
{
    // Needs no running panel, as the address alone decides. Stores have soft keys at 1 and 3 but
    // not at 4. Wipes have them at 0x10 and 0x11 but not at 0x12, and the half M/E has none for
    // 0x10.
    EXPECT_TRUE(hasSoftKeys({CD_VIDEO_STORE, 1}) && hasSoftKeys({CD_VIDEO_STORE, 3}) && hasSoftKeys({CD_ME3, 0x11}));
    EXPECT_FALSE(hasSoftKeys({CD_VIDEO_STORE, 4}) || hasSoftKeys({CD_HALF_ME, 0x10}) || hasSoftKeys({CD_PP, 0x12}));
}
