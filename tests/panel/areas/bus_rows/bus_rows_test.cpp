// What an operator does with the source keys of an M/E: on a large and a small panel, and on one of each family.

#include "com/core/command.h"
#include "com/core/database.h"
#include "com/model/crossbar.h"
#include "com/model/keyer.h"
#include "com/vq70/transition.h"
#include "panel/areas/bus_rows/bus_rows.h"
#include "panel/hardware/displays.h"
#include "panel/hardware/model.h"
#include "panel/settings/control_panel.h"
#include "panel/state/assignment.h"
#include "tests/panel/story.h"

namespace {

constexpr int PROGRAM = 0x00, PRESET = 0x40, KEYER_1 = 0x80, KEYER_2 = 0xC0;
constexpr int SECOND = 0xEA, THIRD = 0xEB;

class BusRows : public PanelStory, public testing::WithParamInterface<int> {
protected:
    BusRows() : PanelStory(GetParam()) {}

    // A small panel has the last rows, and the last keys of each row.
    const int row = GetParam() == 20 ? 3 : GetParam() == 16 || GetParam() == 17 ? 1 : 3;
    Address key(int bus, int place = 0) const { return static_cast<Address>(row << 12 | (bus + place)); }

    u8 me() const { return panelState().chosen.meDelegation[row]; }
    TCmdDestObj crossbar() const { return {me(), 1}; }
    TCmdDestObj keyer(int number) const { return {me(), static_cast<u8>(0x1F + number)}; }
    int input(int place, int level = 0) const
    {
        return CAssign::GetInstance()->GetInput(CAssign::ME + me(), level * 32 + place);
    }
    std::string commands(std::string expected) const
    {
        for (std::size_t at; (at = expected.find('#')) != std::string::npos;)
            expected.replace(at, 1, std::to_string(me()));
        return expected;
    }
    static std::string nameOf(int input)
    {
        return std::string(cellOf(CAssign::GetInputName(static_cast<u8>(input)), Letters::upper).data(), 4);
    }
};
INSTANTIATE_TEST_SUITE_P(On, BusRows, testing::Values(16, 17, 20));

}  // namespace

TEST_P(BusRows, LightTheSourceThatTheMainframeHasTaken)
{
    work([&](peer::Mainframe& mainframe) {
        const std::string source = std::to_string(input(12));
        mainframe.answerTicks = 30;
        hold(key(PROGRAM, 12));
        EXPECT_FALSE(isLit(key(PROGRAM, 12))) << "not before the mainframe answers";
        taskDelay(30);
        EXPECT_TRUE(isLit(key(PROGRAM, 12)));
        release(key(PROGRAM, 12));
        EXPECT_EQ(text(key(0xA0)), nameOf(input(12)));
        taskDelay(30);
        EXPECT_EQ(mainframe.takeCommands(),
                  commands("set CRSBAR_# 1 = " + source + " pressed\nset CRSBAR_# 1 = " + source + " released\n"));

        // It refuses: nothing is lit.
        mainframe.on(crossbar(), CCrossbar::SetPreset, [](const CVideoObjectMsg&) { return true; });
        press(key(PRESET, 14));
        look();
        EXPECT_FALSE(isLit(key(PRESET, 14)));
        EXPECT_TRUE(isLit(key(PROGRAM, 12)));
    });
}
