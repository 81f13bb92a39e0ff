// What is touched on the panel, and what is shown there: through the driver of each family of panels, on all wires.

#include "com/core/panel.h"
#include "com/model/transition.h"
#include "panel/hardware/displays.h"
#include "panel/hardware/hardware.h"
#include "panel/hardware/router.h"
#include "tests/panel/hardware/ears.h"
#include "tests/panel/running_panel.h"

#include <fstream>

using electronics::Address;
using electronics::FrontPanel;
using electronics::frontPanel;
using electronics::Kind;

namespace {

constexpr int SEEN_TICKS = 2, DIGIPOT_TICKS = 10, TEXT_TICKS = 45;

}  // namespace

class PanelModels : public RunningPanel, public testing::WithParamInterface<int> {
protected:
    PanelModels()
    {
        constexpr int TYPE_OF_31 = 0x1F, JOYSTICK_AND_AUX = 0x180;
        std::ofstream(folder + "/board.ini")
            << "type = " << (GetParam() == 31 ? TYPE_OF_31 : GetParam() - 16) << "\ndil = " << JOYSTICK_AND_AUX << '\n';
    }

    // Each lamp in turn: what is lit, and nothing else is.
    static void expectAlone(const std::vector<Address>& lamps, Address lit)
    {
        for (const Address lamp : lamps)
            ASSERT_EQ(bool(frontPanel().lamp(lamp)), lamp == lit) << std::hex << lamp << " with " << lit;
    }
};
INSTANTIATE_TEST_SUITE_P(All, PanelModels, testing::Values(16, 20, 28, 26, 30, 31));

TEST_P(PanelModels, HearsEachKeyAsItself)
{
    live([](peer::Mainframe&) {
        Ears ears;
        const auto keys = frontPanel().fitted(Kind::key);
        ASSERT_GT(keys.size(), 200u);
        for (const Address key : keys) {
            for (const int value : {1, 0}) {
                frontPanel().key(key, value);
                ASSERT_TRUE(frontPanel().isUnread(Kind::key, key));
                taskDelay(SEEN_TICKS);
                ASSERT_FALSE(frontPanel().isUnread(Kind::key, key));
                ASSERT_EQ(ears.take(), (std::vector<Ears::Heard>{{electronics::Kind::key, key, value}}));
            }
        }
        EXPECT_FALSE(frontPanel().key(0x7000, true));
    });
}

TEST_P(PanelModels, LightsEachLampAlone)
{
    live([](peer::Mainframe& mainframe) {
        const Ears ears;  // in place of the sections, which would show what they have to say
        mainframe.set({CD_PP, CTransi::INSTANCE}, CTransi::VCAmount, u8{VC_FTB}, s16{VC_AMOUNT_MAX});
        taskDelay(TEXT_TICKS);  // nothing is on air
        CControlpanelHardware& hardware = *CControlpanelHardware::GetInstance();
        hardware.ClearControlpanel();
        for (int row = 0; row < 4; ++row)
            hardware.SetEffectsColorRGB(row, 0, 0, 0);
        taskDelay(SEEN_TICKS);
        const auto lamps = frontPanel().fitted(Kind::lamp);
        ASSERT_GT(lamps.size(), 200u);
        for (const Address lamp : lamps) {
            if (lamp >= 0x6000)
                continue;  // strips
            hardware.SetLamp(lamp, true);
            taskDelay(SEEN_TICKS);
            expectAlone(lamps, lamp);
            hardware.SetLamp(lamp, false);
        }
    });
}

TEST_P(PanelModels, ShowsTextsFromLeftToRight)
{
    live([](peer::Mainframe&) {
        const Ears ears;
        const auto displays = frontPanel().fitted(Kind::display);
        const auto textOf = [](Address display) {
            const std::string letters = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefhiklmnorstuvwxz0123456789";
            return std::string{letters[display >> 12], letters[7 + (display >> 8 & 15)],
                               letters[23 + (display >> 4 & 15)], letters[39 + (display & 15)]};
        };
        for (const Address display : displays)
            panelDisplays().WriteDisplay(display, cellOf(textOf(display)));
        taskDelay(TEXT_TICKS);
        for (const Address display : displays)
            EXPECT_EQ(frontPanel().text(display), textOf(display)) << std::hex << display;
        for (int row = 0; row < 4; ++row)
            CControlpanelHardware::GetInstance()->SetMnemonicsDisplayInversion(row, true);
        panelDisplays().WriteDisplay(displays[3], cellOf("x"));
        taskDelay(TEXT_TICKS);
        EXPECT_EQ(frontPanel().text(displays[3]), "x   ");
        EXPECT_EQ(frontPanel().text(displays[0]), textOf(displays[0])) << "inverted, where that can be";
    });
}

TEST_P(PanelModels, TurnsAndMovesInTheRightDirection)
{
    live([](peer::Mainframe&) {
        Ears ears;
        for (const Address digipot : frontPanel().fitted(Kind::digipot))
            for (const int direction : {1, -1}) {
                for (int click = 0; click < 3; ++click) {
                    frontPanel().turn(digipot, direction);
                    taskDelay(2 * DIGIPOT_TICKS);  // where it turns round it may bounce first
                }
                const auto heard = ears.take();
                ASSERT_EQ(heard.size(), 3u) << std::hex << digipot;
                for (const auto& [control, address, value] : heard)
                    EXPECT_TRUE(control == electronics::Kind::digipot && address == digipot && value * direction > 0)
                        << value;
            }
        for (const Address fader : frontPanel().fitted(Kind::fader)) {
            int reached = 0;
            for (const int position : {4095, 0}) {
                frontPanel().move(fader, position);
                taskDelay(SEEN_TICKS);
                const auto heard = ears.take();
                ASSERT_EQ(heard.size(), 1u) << std::hex << fader;
                EXPECT_TRUE(heard[0].control == electronics::Kind::fader && heard[0].address == fader);
                EXPECT_EQ(heard[0].value, position ? 0x7FFF : 0);
                reached += heard[0].value;
            }
            EXPECT_EQ(reached, 0x7FFF);
        }
    });
}

// However seldom the panel reads: this hand wants to go on three times a tick, and turns round on the way.
TEST_P(PanelModels, MissesNoPlaceOfALever)
{
    live([](peer::Mainframe&) {
        Ears ears;
        for (const Address lever : frontPanel().fitted(Kind::fader)) {
            if (electronics::isJoystick(lever))
                continue;
            int calls = 0, last = 0, widest = 0, highest = 0;
            for (const int position : {4095, 1500, 2500, 0})
                while (!electronics::lead(frontPanel(), lever, position))
                    if (++calls % 3 == 0)
                        taskDelay(1);
            for (const auto& heard : ears.take()) {
                widest = std::max(widest, std::abs(heard.value - std::exchange(last, heard.value)));
                highest = std::max(highest, heard.value);
            }
            EXPECT_LT(widest, 0x7FFF / 12) << std::hex << lever;
            EXPECT_EQ(std::pair(highest, last), std::pair(0x7FFF, 0)) << std::hex << lever;
        }
    });
}

TEST_P(PanelModels, BeepsAndStops)
{
    live([](peer::Mainframe&) {
        taskDelay(100);
        EXPECT_FALSE(frontPanel().beeping());
        CControlpanelHardware::GetInstance()->Beep(50);
        taskDelay(2);
        EXPECT_TRUE(frontPanel().beeping());
        taskDelay(12);
        EXPECT_FALSE(frontPanel().beeping());
    });
}
