// Which inputs the source keys select: what a panel starts with, and what may be changed.

#include "com/system/system.h"
#include "panel/state/assignment.h"
#include "tests/panel/panel_objects.h"

#include <algorithm>
#include <fstream>

namespace {

// A key without an input reads as 0xFF: the texts below show it as FF, and Show prints it as 255.
constexpr u8 NONE = TAssignTable::NO_INPUT;

// One case for Layouts: the panel, the mainframe, the preset, and what one bus then offers. Each
// text in levels has the form that inputs() builds, two hex digits and a blank for each key, with
// a blank after the last one too.
struct Start {
    int type;  // of the panel
    u8 shiftKeys, mainframe;
    CAssign::PresetType preset;
    int bus;
    const char* levels[3];  // all keys that the panel has
};

class Assignment : public PanelTest {
protected:
    static CAssign& assignment() { return *CAssign::GetInstance(); }

    // Collects what the keys of one level select. Key numbers count from 1, and placeOf turns them
    // into places in the table, 32 to a level, so level 1 covers the places 32 to 63. The loop
    // passes through the lower levels without adding their text and ends at the first key whose
    // place is negative or beyond the level. That works because places rise with the key numbers.
    static std::string inputs(int bus, int level)
    {
        std::string text;
        for (int key = 1; CAssign::placeOf(key) < 32 * level + 32 && CAssign::placeOf(key) >= 0; ++key) {
            char number[4];
            std::snprintf(number, sizeof number, "%02X ", assignment().GetInput(bus, CAssign::placeOf(key)));
            if (CAssign::placeOf(key) >= 32 * level)
                text += number;
        }
        return text;
    }
};

class Layouts : public Assignment, public testing::WithParamInterface<Start> {
protected:
    // The panel reads its type when it starts, so the file has to be there before runPanel. The
    // stream is a temporary and is closed at the end of the statement. The type goes out as a
    // decimal number, 0x1F as 31.
    Layouts() { std::ofstream(folder + "/board.ini") << "type = " << GetParam().type << '\n'; }
};
// A level without inputs still yields text for each of its keys, so the number of FFs has to match
// the width of the panel.
constexpr const char* EMPTY24 = "FF FF FF FF FF FF FF FF FF FF FF FF FF FF FF FF FF FF FF FF FF FF FF FF ";
constexpr const char* EMPTY16 = "FF FF FF FF FF FF FF FF FF FF FF FF FF FF FF FF ";
// The types 1, 3 and 14 have 24 keys on a level, type 10 has 16 and type 0x1F has 32. BLACK_LEFT
// puts input 00 in front of the sources, BLACK_RIGHT behind them. The sources go on counting from
// level to level: type 1 ends its first level with 13 and continues with 14 on the second.
INSTANTIATE_TEST_SUITE_P(
    All, Layouts,
    testing::Values(Start{1,
                          0,
                          0,
                          CAssign::BLACK_LEFT,
                          CAssign::ME + 1,
                          {"00 01 02 03 04 05 06 07 08 09 0A 0B 0C 0D 0E 0F 10 11 12 13 90 91 92 F0 ",
                           "00 14 15 16 17 18 19 1A 1B 1C 1D 1E 1F 20 FF E0 E1 E2 E3 D0 80 81 82 F0 ",
                           "00 21 22 23 24 25 26 27 28 29 2A 2B 2C 2D 2E 2F 30 FF E0 E1 E2 E3 FF F0 "}},
                    Start{3,
                          0,
                          0x62,
                          CAssign::BLACK_RIGHT,
                          CAssign::AUX + 3,
                          {"01 02 03 04 05 06 07 08 09 0A 0B 0C 0D 0E 0F 10 11 12 13 FF FF 90 F0 00 ",
                           "14 15 16 17 18 19 1A 1B 1C 1D 1E 1F 20 FF E0 E1 E2 E3 D0 FF 81 82 F0 00 ",
                           "21 22 23 24 25 26 27 28 29 2A 2B 2C 2D 2E 2F 30 FF E0 E1 E2 E3 FF F0 00 "}},
                    Start{10,
                          1,
                          0x70,
                          CAssign::BLACK_RIGHT,
                          CAssign::AUX,
                          {"01 02 03 04 05 06 07 08 09 0A 0B 0C 89 8A 00 FF ",
                           "0D 0E 0F 10 A0 B0 D0 D4 FF 90 91 92 8B 8C F0 FF ", EMPTY16}},
                    Start{
                        14,
                        0,
                        0x80,
                        CAssign::BLACK_LEFT,
                        CAssign::ME,
                        {"00 01 02 03 04 05 06 07 08 09 0A 0B 0C 0D 0E 0F 10 11 90 91 92 F0 FF FF ", EMPTY24, EMPTY24}},
                    Start{0x1F,
                          2,
                          0x80,
                          CAssign::BLACK_LEFT,
                          CAssign::ME_KEYERS + 2,
                          {"00 01 02 03 04 05 06 07 08 09 0A 0B 0C 0D 0E 0F 10 11 12 13 14 E0 89 8A 90 A1 FF A3 A0 A4 "
                           "FF FF ",
                           "F0 15 16 17 18 19 1A 1B 1C 1D 1E 1F 20 21 22 23 24 25 26 27 28 E1 8B 8C 91 B1 FF B3 B0 B4 "
                           "FF FF ",
                           "99 29 2A 2B 2C 2D 2E 2F 30 31 32 33 34 35 36 37 38 39 3A 3B 3C E2 8D 8E 92 D1 FF D3 D0 D4 "
                           "FF FF "}}),
    [](const auto& start) { return "type" + std::to_string(start.param.type); });

TEST_P(Layouts, StartWithWhatThePanelHasKeysFor)
{
    runPanel([&] {
        const Start& start = GetParam();
        // Mainframe and shift keys are settled before the preset is made and stay the same while
        // it is read, because GetInput also follows the mainframe.
        attachTo(MainframeType{start.mainframe});
        panelState().environment->numShiftButtons = start.shiftKeys;
        // With a shift button in the bus row, GetInput would answer some keys from the personal
        // settings instead of from the preset.
        panelState().personal->shiftButtonsPerBusRow = 0;
        assignment().Preset(CAssign::DEFAULT, start.preset);
        for (int level = 0; level < 3; ++level)
            EXPECT_EQ(inputs(start.bus, level), start.levels[level]) << level;
    });
}

TEST_F(Assignment, GivesNoBusItsOwnOutput)
{
    constexpr u8 ME1_A = 0xA1, MASK_COLOUR = 0x98, NO_SOURCE = 0x70;
    runPanel([&] {
        // Counts the buses on which this key really selects the input. It asks GetInput, so an
        // assignment that is stored but not allowed on a bus doesn't count.
        const auto busesWith = [&](int key, u8 input) {
            int count = 0;
            for (int bus = CAssign::AUX; bus <= CAssign::DEFAULT_AUX; ++bus)
                count += assignment().GetInput(bus, key) == input;
            return count;
        };
        // The presets may hold the tested inputs already; emptying each bus first makes the counts
        // below depend on the assignments alone.
        for (int bus = CAssign::AUX; bus <= CAssign::DEFAULT_AUX; ++bus)
            assignment().Preset(bus, CAssign::NOTHING);
        assignment().SetAssignment(CAssign::ME + 1, 40, ME1_A);
        EXPECT_EQ(busesWith(40, ME1_A), 0);
        // DEFAULT hands the input on to the buses together: 84 take it, and the four checked below
        // answer NONE.
        assignment().SetAssignment(CAssign::DEFAULT, 40, ME1_A);
        EXPECT_EQ(busesWith(40, ME1_A), 88 - 4);
        for (const int bus : {0x201, 0x206, 0x20B, 0x20F})
            EXPECT_EQ(assignment().GetInput(bus, 40), NONE);
        // Which buses an input is allowed on depends on the input too: this one reaches 19 of
        // them, where ME1_A reached 84.
        assignment().SetAssignment(CAssign::DEFAULT, 41, MASK_COLOUR);
        EXPECT_EQ(busesWith(41, MASK_COLOUR), 1 + 18);
        // The count includes DEFAULT_AUX itself, because the loop in busesWith ends with it: 68 +
        // 1.
        assignment().SetAssignment(CAssign::DEFAULT_AUX, 42, 5);
        EXPECT_EQ(busesWith(42, 5), 68 + 1);
        assignment().SetAssignment(CAssign::DEFAULT, 42, NO_SOURCE);
        EXPECT_EQ(busesWith(42, NO_SOURCE), 0);
        EXPECT_EQ(assignment().Check(), 0);

        // What belongs to whom follows the mainframe.
        assignment().SetAssignment(CAssign::ME + 1, 0, 0xC3);
        EXPECT_EQ(assignment().GetInput(CAssign::ME + 1, 0), 0xC3);
        // The other mainframe hides the assignment without deleting it. Neither GetInput nor Check
        // may write NONE into the table here, or 0xC3 could not come back with the next change of
        // mainframe.
        attachTo(NORVEX_HD_MAINFRAME);
        EXPECT_EQ(assignment().Check(), 0);
        EXPECT_EQ(assignment().GetInput(CAssign::ME + 1, 0), NONE);
        attachTo(ANY_MAINFRAME);
        EXPECT_EQ(assignment().GetInput(CAssign::ME + 1, 0), 0xC3) << "what was assigned stays";
    });
}

TEST_F(Assignment, KeysMayHaveFixedOrPersonalInputs)
{
    runPanel([&] {
        // Three levels of 32 keys take the places 0 to 95. Some places above have fixed inputs
        // that nobody assigned, such as 0xA2 at 97 on bus 0x200; the others answer NONE, and so
        // does the place -1.
        struct {
            int bus, key;
            u8 input;
        } const cases[] = {{0x200, 97, 0xA2},  {0x200, 99, NONE},  {0x105, 103, 0xB0}, {0x105, 104, 0xD0},
                           {0x105, 105, NONE}, {0x300, 100, NONE}, {0x212, 5, NONE},   {0x200, -1, NONE}};
        for (const auto& [bus, key, input] : cases)
            EXPECT_EQ(assignment().GetInput(bus, key), input) << bus << ' ' << key;

        TCpPersonalSettings& mine = *panelState().personal;
        // The personal input has no effect until there is a shift button in the bus row, which the
        // next two steps show in turn.
        mine.busLevelDelAssignment[5] = 0xF9;
        EXPECT_NE(assignment().GetInput(0x203, 5), 0xF9);
        mine.shiftButtonsPerBusRow = 1;
        // 37 is 5 + 32 and 69 is 5 + 64: the same key on each of the three levels. A personal
        // input is found there whichever level is active.
        for (const int key : {5, 37, 69})
            EXPECT_EQ(assignment().GetInput(0x203, key), 0xF9);
        EXPECT_EQ(CAssign::GetInputName(0xF9), "2nd ");
        EXPECT_EQ(CAssign::GetInputName(0xA0), "PP A");
        EXPECT_EQ(CAssign::GetInputName(NONE), "");
    });
}

TEST_F(Assignment, FollowsTheMenu)
{
    runPanel([&] {
        const auto asked = [&](u8 kw, std::vector<u8> data, EArgClass argumentClass) {
            send(assignment(), kw, std::move(data), argumentClass);
        };
        const int key25 = CAssign::placeOf(33);  // the first of the second level
        // The message carries a code for the bus, the key number counted from 1, and the input.
        // Code 0x12 stands for ME_KEYERS + 2 and 0x02 for ME + 2, so one of them must not change
        // the other.
        asked(CAssign::InputAssign, {0x12, 33, 7}, AC_SET_ABSOLUTE);
        EXPECT_EQ(assignment().GetInput(CAssign::ME_KEYERS + 2, key25), 7);
        EXPECT_NE(assignment().GetInput(CAssign::ME + 2, key25), 7);
        // Four messages that have to leave the 7 alone: a wrong argument class, a missing input,
        // and the key numbers 97 and 0, which lie just outside 1 to 96.
        asked(CAssign::InputAssign, {0x12, 33, 8}, AC_INCREMENT);
        asked(CAssign::InputAssign, {0x12, 33}, AC_SET_ABSOLUTE);
        asked(CAssign::InputAssign, {0x12, 97, 8}, AC_SET_ABSOLUTE);
        asked(CAssign::InputAssign, {0x12, 0, 8}, AC_SET_ABSOLUTE);
        EXPECT_EQ(assignment().GetInput(CAssign::ME_KEYERS + 2, key25), 7);

        // ME + 2 gets a 9 first, so that the copy made by LIKE_ME can be told from the 7 that its
        // keyer bus had.
        asked(CAssign::InputAssign, {0x02, 33, 9}, AC_SET_ABSOLUTE);
        asked(CAssign::ResetAssign, {0x12, CAssign::LIKE_ME}, AC_EVENT);
        EXPECT_EQ(assignment().GetInput(CAssign::ME_KEYERS + 2, key25), 9);
        asked(CAssign::ResetAssign, {0x21, CAssign::LIKE_ME}, AC_EVENT);  // an aux bus belongs to no M/E
        EXPECT_NE(assignment().GetInput(CAssign::AUX, key25), NONE);
        // The same message with another preset does empty the aux bus, so it was LIKE_ME that had
        // no effect, not the address.
        asked(CAssign::ResetAssign, {0x21, CAssign::NOTHING}, AC_EVENT);
        EXPECT_EQ(assignment().GetInput(CAssign::AUX, key25), NONE);
    });
}

// A panel that finds more than 9 percent of nonsense at its start begins anew.
TEST_F(Assignment, ClearsNonsense)
{
    runPanel([&] {
        constexpr u8 NONSENSE = 0x70, LEGAL = 3;
        // This is the table itself, not a copy. Writing here goes past SetAssignment and its
        // rules, as damaged memory would.
        const std::span<u8> bytes = assignment().record(State::application);
        // One byte more takes the result of Check from 9 to 10 percent, the first value that
        // counts as too much.
        for (const int wrong : {751, 752}) {
            std::ranges::fill(bytes, LEGAL);
            std::ranges::fill(bytes.first(wrong), NONSENSE);
            EXPECT_EQ(assignment().Check(), wrong == 751 ? 9 : 10);
            // Check replaces each wrong byte with NONE and leaves the legal ones, also at 10
            // percent. Beginning anew is not its task.
            EXPECT_EQ(std::ranges::count(bytes, NONE), wrong);
        }
        assignment().Show(2);
    });
    // The last round left NONE at the front of the table, hence the 255s.
    EXPECT_NE(console.find("\nmeSection [0]:\n 255  255 "), console.npos);
}

}  // namespace
