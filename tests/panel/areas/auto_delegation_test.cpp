// What the operator addresses with one section leads the others.

#include "com/model/keyer.h"
#include "com/model/transition.h"
#include "com/model/wipe.h"
#include "panel/areas/auto_delegation.h"
#include "panel/areas/panel_rows.h"
#include "panel/areas/positioner/positioner.h"
#include "platform/kernel/shell.h"
#include "tests/panel/hardware/ears.h"
#include "tests/panel/panel_objects.h"

#include <fstream>

namespace {

// The tests run the real section code inside runPanel and listen with Ears to which sections are
// led to which address. set puts a value into the model object itself, as an answer, so a test can
// prepare the state that decides which sections join in.
class AutoDelegation : public PanelTest {
protected:
    struct Value {
        TCmdDestObj object;
        u8 kw, value;
    };
    static void set(const Value& value)
    {
        // The result of the lookup is used unchecked, so a test may name only objects that the
        // database has.
        CVideoObject* const object = CDataBase::GetInstance()->GetEntryVideoObject(value.object);
        send(*object, value.kw, {value.value}, AC_ANSWER);
    }
};

TEST_F(AutoDelegation, LeadsAllSectionsThatCanWorkOnTheObject)
{
    static constexpr TCmdDestObj KEYER{1, 0x21}, KEYER_3{1, 0x22}, WIPE{1, 0x10}, MIXER{1, 8};
    // The cases run in this order on one panel and build on each other: BorderOn, set in the
    // fourth case, is why 56:1.21.70 still appears in the two after it. Moving or removing a case
    // changes what later ones expect.
    static constexpr struct {
        TCmdDestObj object;
        std::initializer_list<Value> values;  // of the model, kept for the next cases
        // The numbers after the colon are hexadecimal and begin with the address that a section is
        // led to, so {0x13, 0x10} gives 13.10. The whole string is compared, so the order in which
        // sections are led counts too.
        const char* led;
        // The result and the led sections are separate: for {4, 0x81} a section hears of 4.21
        // although the call returns false.
        bool isLed = true;
        // The row decides between sections: the same keyer {1, 0x22} leads 40 from row 1, but 02
        // from row 0.
        int row = CAutoDelegation::ALL_ROWS;
    } CASES[] = {
        {{5, 0x20}, {}, "", false},
        {{0, 0x1C}, {}, "", false},
        {KEYER, {}, "12:1.21.0 59:1.21.0 "},
        {KEYER, {{KEYER, CKey::BorderOn, 1}}, "12:1.21.0 56:1.21.70 59:1.21.0 "},
        {KEYER, {{KEYER, CKey::AutoAlign, 1}, {KEYER, CKey::MaskOn, 1}}, "12:1.21.0 56:1.21.70 57:1.21.52 59:1.21.0 "},
        {KEYER, {{KEYER, CKey::AutoAlign, 0}}, "12:1.21.0 56:1.21.70 59:1.21.0 57:1.21.85 "},
        {KEYER_3, {{MIXER, CTransi::NonLayeredKey3, 1}}, "12:1.22.0 59:1.22.0 40:1.22.2 ", true, 1},
        {KEYER_3, {}, "02:1.22.0 59:1.22.0 ", true, 0},
        {WIPE, {{WIPE, CWipe::PositionOn, 1}, {WIPE, CWipe::BorderOn, 1}}, "58:1.10.0 56:1.10.70 57:1.10.14 "},
        {{1, 0x81}, {{KEYER, CKey::MaskType, 2}}, "59:1.21.0 58:1.10.0 56:1.10.70 57:1.10.14 "},
        {{0, 0x25}, {}, "02:0.25.0 59:0.25.0 57:0.25.85 "},
        {{4, 0x81}, {}, "59:4.21.0 ", false},
        {{0x13, 0x10}, {}, "54:13.10.0 58:13.10.0 "},
        {{0x12, 2}, {}, "56:12.2.60 "},
        {{1, 0xA2}, {}, "58:1.A2.0 57:1.A2.0 "},
    };
    runPanel([] {
        Ears ears;
        for (const auto& [object, values, led, isLed, row] : CASES) {
            for (const Value& value : values)
                set(value);
            EXPECT_EQ(CAutoDelegation().AutoDelegation(object, keepMenus, row), isLed) << led;
            // The exchange empties the record, so that each case is compared with its own sections
            // alone.
            EXPECT_EQ(std::exchange(ears.led, {}), led) << int(object.cd) << ' ' << int(object.co);
        }
    });
}

TEST_F(AutoDelegation, KeepsWhatIsLocked)
{
    runPanel([] {
        Ears ears;
        // With the same wipe and the same two values, the table above also expects 56 and 57 to be
        // led. The two locks leave only 58.
        panelState().chosen.matteDelegationLocked = panelState().chosen.positionerDelegationLocked = 1;
        set({{1, 0x10}, CWipe::PositionOn, 1});
        set({{1, 0x10}, CWipe::BorderOn, 1});
        EXPECT_TRUE(CAutoDelegation().AutoDelegation({1, 0x10}));
        panelState().personal->spToCPanelMasterDelegationEnabled = 0;
        // With the setting off the call still returns true but leads nothing. The record isn't
        // emptied in between, so the single entry expected below covers both calls.
        EXPECT_TRUE(CAutoDelegation::AutoDelegationBySection(DelegatedSection::MASK, {1, 0x21}));
        EXPECT_EQ(ears.led, "58:1.10.0 ");
        panelState().personal->spToCPanelMasterDelegationEnabled = 1;
        EXPECT_FALSE(CAutoDelegation::AutoDelegationBySection(DelegatedSection{10}, {1, 0x21}));
        EXPECT_TRUE(
            CAutoDelegation::AutoDelegationBySection(DelegatedSection::WIPE, TDelegation{1, 0x10, 1}.withOption(3)));
        EXPECT_TRUE(
            CAutoDelegation::AutoDelegationBySection(DelegatedSection::WIPE, TDelegation{1, 0x10, 1}.withOption(4)));
        EXPECT_EQ(panelState().chosen.wipeTrickLevel, 3);
    });
}

TEST_F(AutoDelegation, IsTracedFromTheShell)
{
    runPanel([this] {
        shellCall("DebugOn \"AUTODEL\"");
        // Drops what the console has printed so far, so that the comparison sees the trace alone.
        takeConsole();
        // The address given is 0x85, but the trace shows the mask led to 0x25, just as 0x81 leads
        // to 0x21 in the table above.
        CAutoDelegation::AutoDelegationBySection(DelegatedSection::MASK, TDelegation{CD_PP, 0x85, 1}.withOption(2));
        EXPECT_EQ(takeConsole(), "Autodel SP->CP : sect=0x02 cd=0x00 co=0x85 kw=0x01 opt=0x02\n"
                                 "CAutoDel::DelegateToMask : cd=0x00 co=0x25 del=0\n"
                                 "CAutoDel::DelegateToMask : huhu\n"
                                 "CAutoDel : EXTDXT Mask --> Trackball\n"
                                 "CAutoDel::DelegateToMask : maskOn=0 sidepan=0 cd=0x00 co=0x25\n"
                                 "Autodel SP->CP : result=TRUE\n");
    });
}

TEST_F(AutoDelegation, OpensAPageOfTheMenuPanelOnce)
{
    constexpr int MODEL_26 = 10;
    // The temporary stream closes at the end of this statement, so the model is on disk before
    // runPanel begins.
    std::ofstream(folder + "/board.ini") << "type = " << MODEL_26 << '\n';
    runPanel([] {
        constexpr int ME1_WIPE_2 = 1, ME2_WIPE_2 = 3;
        CTrackballGroup& positioner = *new CTrackballGroup;  // for good, as its task
        positioner.choose(ME1_WIPE_2);
        followMEs();  // as a start does
        EXPECT_TRUE(CAutoDelegation::DelegateToYMenu({2, 0x20, 0x704}));
        // The positioner moves to the other M/E but stays on the same wipe: from ME1_WIPE_2 to
        // ME2_WIPE_2, not to the first wipe of the new one.
        EXPECT_EQ(positioner.GetDelegation(), ME2_WIPE_2);
        EXPECT_EQ(panelState().chosen.norvexYMPDelegation, 2);
        // Reading the page also clears it: the first call gives 0x704, the second -1.
        EXPECT_EQ(CAutoDelegation::GetAndResetYMenuDelegation().id, 0x704);
        EXPECT_EQ(CAutoDelegation::GetAndResetYMenuDelegation().id, -1);

        // With no M/E enabled, a page for M/E 3 is refused. A recorder's page is still accepted,
        // and it leaves the menu on M/E 2.
        panelState().application->meDelEnableMask = 0;
        EXPECT_FALSE(CAutoDelegation::DelegateToYMenu({3, 0x20, 0x704}));
        EXPECT_TRUE(CAutoDelegation::DelegateToYMenu({CD_RECORDER, 0x10, 0xD00}));
        EXPECT_EQ(panelState().chosen.norvexYMPDelegation, 2);
    });
}

// Larger panels have one keyer section and one keypad: for the M/E of the menu, also when the first row shows none.
TEST_F(AutoDelegation, WakesTheSectionsThatFollowTheMenuPanel)
{
    constexpr int MODEL_30 = 14, BUSES = 0x00, KEYER = 0x02, KEYPAD = 0x03;
    std::ofstream(folder + "/board.ini") << "type = " << MODEL_30 << '\n';
    runPanel([] {
        const Ears ears;
        DelegateME(0, 0xFF);
        EXPECT_FALSE(panelState().IsGroupEnabled(BUSES));
        EXPECT_TRUE(panelState().IsGroupEnabled(KEYER) && panelState().IsGroupEnabled(KEYPAD));
        EXPECT_TRUE(CAutoDelegation::DelegateToYMenu({2}));

        // Discards the page left by the call above, so that mayShow reads only what
        // CheckMEDelegation causes.
        CAutoDelegation::GetAndResetYMenuDelegation();
        const auto mayShow = [](u32 mes, u8 shown) {
            panelState().application->meDelEnableMask = mes;
            EXPECT_TRUE(CMpControlPanel::find()->CheckMEDelegation());
            EXPECT_EQ(panelState().shownME(CControlpanelState::MENU_PANEL), shown);
            EXPECT_EQ(CAutoDelegation::GetAndResetYMenuDelegation().cd, shown) << "the pages go there too";
        };
        // The mask has five bits for each panel, one for each M/E, starting at bit 5 * panel. 0x1F
        // therefore covers all that the menu panel may show.
        constexpr u32 ME2 = 1u << (5 * CControlpanelState::MENU_PANEL + CD_ME2),
                      ALL = 0x1Fu << 5 * CControlpanelState::MENU_PANEL;
        // Barred from M/E 2, the menu falls back to program/preset, but its choice isn't lost: as
        // soon as the mask allows it, M/E 2 returns, even after all were barred.
        mayShow(~ME2, CD_PP);
        mayShow(~0u, CD_ME2);
        mayShow(~ALL, CD_PP);  // the only one that there is may be one that it must not show
        EXPECT_TRUE(panelState().IsGroupEnabled(KEYER) && panelState().IsGroupEnabled(KEYPAD));
        mayShow(~0u, CD_ME2);
    });
}

TEST_F(AutoDelegation, KeepsTheRowOfASmallPanelOnTheMeOfItsMenu)
{
    constexpr int MODEL_26 = 10, BUSES = 0x00;
    std::ofstream(folder + "/board.ini") << "type = " << MODEL_26 << '\n';
    runPanel([] {
        for (const u8 me : {u8{0xFF}, u8{CD_ME1}}) {
            // The data are the row and then its M/E.
            send(*CMpControlPanel::find(), CMpControlPanel::MEDelegation, {0, me});
            // 0xFF is above CD_HALF_ME and so is no M/E. Here the row then shows program/preset
            // and stays enabled, while on the larger panel above the same value disables it.
            EXPECT_EQ(panelState().shownME(0), me <= CD_HALF_ME ? me : u8{CD_PP});
            EXPECT_TRUE(panelState().IsGroupEnabled(BUSES));
        }
    });
}

}  // namespace
