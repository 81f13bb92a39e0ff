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

namespace {

constexpr int KEYERS = 4;
int menusOpened = 0;

void openMenu(const Touch&) { ++menusOpened; }
Command refuseKeyer4(const Place& place)
{
    return place.object.co == 0x23 ? Command{} : set(CKey::KeyMode, CKey::CHROMA_KEY);
}
Cell modeName(const Place& place)
{
    const CKey* const keyer = CDataBase::GetInstance()->GetEntry(place.object.address());
    return cellOf(static_cast<int>(keyer->value(CKey::KeyMode)));
}

// The keyers of the M/E that row 1 shows.
class Keyers final : public CMEControlAreaGroup {
public:
    Keyers() : CMEControlAreaGroup(1, KEYER, KEYERS) {}
    int GetDelegation(int) const override { return chosen; }
    TDelegation GetCdCoFromDelegation(int delegation, u8 me) const override
    {
        return {me, static_cast<u8>(0x20 + delegation)};
    }
    Rows keys() const override
    {
        static constexpr auto all = rows<Keyers>({
            {0, toggle(CKey::KeyInvert), delegates<openMenu>},
            {1, sends<refuseKeyer4>, delegates<openMenu>},
            {2, set(CKey::KeyMode, CKey::LUMINANCE_KEY)},
            {3, event(CKey::KeyReset)},
            {4},
        });
        return all;
    }
    Rows displays() const override
    {
        static constexpr auto all = rows<Keyers>({{0, shows<modeName>}});
        return all;
    }
    Rows digipots() const override
    {
        static constexpr auto all =
            rows<Keyers>({{0, turn(CKey::KeyOpacity, 0, 99, wraps)}, {1, turn(CKey::KeyOpacity, 0, 99)}});
        return all;
    }

    int chosen = 0;
};
constexpr unsigned KEY = 0x1200;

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
        mainframe.takeCommands();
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
        const TDelegation second{CD_ME1, 0x21}, none{CD_ME1, 0x29};
        tap(KEY + 1, &second);
        tap(KEY + 1, &none);
        EXPECT_EQ(mainframe.takeCommands(), "set ME2_KEY2 1 = 1\n");
        EXPECT_EQ(menusOpened, 2 + panelState().personal->satPanelToCPDelegationEnabled);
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

TEST_F(SectionTest, TurnsValuesAndBeepsAtTheirEnds)
{
    live([](peer::Mainframe& mainframe) {
        Keyers keyers;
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
            keyers.touch(Control::digipot, digipot, steps);
            bool hasBeeped = false;
            for (int tick = 0; tick < 8; ++tick, taskDelay(1))
                hasBeeped |= electronics::frontPanel().beeping();
            EXPECT_EQ(hasBeeped, beeps);
            EXPECT_EQ(mainframe.takeCommands(), "set slowly ME1_KEY1 13 = " + std::to_string(to) + "\n");
        }
    });
}

TEST_F(SectionTest, CopiesWhileBothKeysAreHeld)
{
    live([](peer::Mainframe& mainframe) {
        Keyers keyers;
        constexpr int TWO_SECONDS = 400;
        constexpr TCmdDestObj KEYER_1{CD_ME1, 0x20}, KEYER_2{CD_ME2, 0x21}, MEMORY{CD_ME1, 14},
            MASTER{CD_MASTER_MEMORY, 0};
        const auto copy = [&](const CopyEnd& source, const CopyEnd& target, int heldTicks) {
            for (const unsigned key : {KEY, KEY + 4})
                panelRouter().EvaluateButton(key, true);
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
        EXPECT_TRUE(copy({KEYER_1, KEY}, {KEYER_2, KEY + 4}, TWO_SECONDS / 2));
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
