// What the operator chooses for the machines on the P-Bus.
#include "com/devices/pbus.h"
#include "menu/pages/memory/pbus_dialog.h"
#include "tests/menu/hand.h"
#include "tests/menu/pages/panel_menu.h"

TEST(PBusDialog, OneTriggerIsForAllMachinesThatHearIt)
{
    onPanel([](PanelMenu& menu) {
        constexpr TCmdDestObj PBUS{CD_PBUS, 1};
        constexpr u32 UNKNOWN = 1u << 30;  // no machine that there is
        taskDelay(100);
        // Machine 3 is called Tape, with the length 4 before the name, and its trigger 5 has the
        // command that the list shows as Play.
        PanelMenu::feedBack(PBUS, CExtPBus::Machine, {3, 4, 'T', 'a', 'p', 'e'});
        PanelMenu::feedBack(PBUS, CExtPBus::Trigger, {3, 5, CExtPBus::FIRST_USUAL + 16});
        // Bits are machines: 0b11 selects 0 and 1, and the unknown bit 30 has to come through
        // unchanged.
        CYMPBusSelectDlg dialog({PBusOrder::TRIGGERS, 2, UNKNOWN | 0b11});
        menu.meanwhile([] {
            EXPECT_TRUE(hand::sees("Trg2")) << hand::screen();
            hand::touch("Modify");
            // 1 and 6 make 16, which is refused, so trigger 2 stays.
            hand::touch("1");
            hand::touch("6");
            hand::touch("OK");
            EXPECT_TRUE(hand::sees("Trg2")) << "there are only 15, but it shows " << hand::screen();
            hand::touch("Tape");
            hand::touch("Modify");
            EXPECT_TRUE(hand::sees("Select trigger")) << hand::screen();
            // Tape has Play on trigger 5, and as an order has a single trigger, the number changes
            // for the other machines too.
            hand::touch("Play");
            hand::touch("OK");
            EXPECT_TRUE(hand::sees("Trg5")) << "the others have another trigger now: " << hand::screen();
            EXPECT_LOOK("pbus_triggers");
            hand::touch("0");
            hand::touch("Modify");
            hand::touch("no command");
            hand::touch("OK");
            hand::touch("OK");
        });
        ASSERT_EQ(dialog.Control(), S_DLG_OK);
        EXPECT_EQ(dialog.order().number, 5);
        // Machines 0 and 1 were set, Tape added bit 3, and "no command" took out 0, which leaves
        // 0b1010.
        EXPECT_EQ(dialog.order().machines, UNKNOWN | 0b1010);
    });
}

TEST(PBusDialog, MachinesRecallARegisterOrDoNot)
{
    onPanel([](PanelMenu& menu) {
        taskDelay(100);
        CYMPBusSelectDlg dialog({PBusOrder::RECALLS, 7, 0b1});
        menu.meanwhile([] {
            // 4095 is refused and 4094 is taken, which puts the limit between them.
            for (const char* const digits : {"4095", "4094"}) {
                hand::touch("Modify");
                for (const char* digit = digits; *digit; ++digit)
                    hand::touch({digit, 1});
                hand::touch("OK");
                EXPECT_EQ(hand::sees("4094"), std::string_view(digits) == "4094") << hand::screen();
            }
            // Touching a machine and then Modify turns it over: 0 goes out and 2 comes in, so 0b1
            // becomes 0b100.
            for (const char* const machine : {"0", "2"}) {
                hand::touch(machine);
                hand::touch("Modify");
            }
            hand::touch("OK");
        });
        ASSERT_EQ(dialog.Control(), S_DLG_OK);
        EXPECT_EQ(dialog.order().number, 4094);
        EXPECT_EQ(dialog.order().machines, 0b100u);
    });
}
