// What an operator does with the keyers of an M/E.

#include "com/model/keyer.h"
#include "com/model/me_settings.h"
#include "com/model/transition.h"
#include "com/system/system.h"
#include "panel/areas/auto_delegation.h"
#include "panel/areas/keyer/keyer.h"
#include "panel/areas/panel_rows.h"
#include "panel/hardware/router.h"
#include "panel/settings/control_panel.h"
#include "panel/settings/environment.h"
#include "tests/panel/story.h"

namespace {

using Section = CKeyGroup;
// The top hex digit of an address is the row, the same number that DelegateME() and GetInstance()
// take: 0x3200 is the section of row 3, and 0x1200 further down is that of row 1. A digipot lies
// at the row's address plus its index.
constexpr Address ROW_3 = 0x3200, KEY_1 = ROW_3 + 0x18, KEY_2 = ROW_3 + 0x19;  // the labels are B A 1 2
constexpr Address ARROW_UP = 0x5600, ARROW_DOWN = 0x5601;

// Each TEST_P of this suite runs once for each of the two panel numbers that the instantiation
// below names, so its expectations have to hold for both.
class Keyers : public PanelStory, public testing::WithParamInterface<int> {
protected:
    Keyers() : PanelStory(GetParam()) {}

    // The row shows M/E 1, and works on its second keyer.
    void begin(const std::function<void(peer::Mainframe&)>& story)
    {
        // The commands of the preparation are taken away last. A story can then compare what the
        // mainframe receives with exactly what it has caused itself.
        work([&](peer::Mainframe& mainframe) {
            DelegateME(3, CD_ME1);
            press(KEY_2);
            look();
            mainframe.takeCommands();
            story(mainframe);
        });
    }
    // Keyers are numbered from 0x20 within their M/E, so 0x21 is the second one, which begin() has
    // chosen with KEY_2.
    static constexpr TCmdDestObj KEYER{CD_ME1, 0x21};
};
INSTANTIATE_TEST_SUITE_P(On, Keyers, testing::Values(16, 20));

}  // namespace

// The mode decides what the digipots show and which object they change. The test goes from the
// chroma key to its colour selection and on to a pattern, and reads lamps, labels and commands at
// each stop.
TEST_P(Keyers, CutWithTheModeThatIsPressed)
{
    begin([&](peer::Mainframe& mainframe) {
        EXPECT_TRUE(isLit(KEY_2));
        EXPECT_FALSE(isLit(KEY_1));
        press(ROW_3 + Section::CHROMA);
        look();
        EXPECT_EQ(valueOf(KEYER, CKey::KeyMode), CKey::CHROMA_KEY);
        EXPECT_TRUE(isLit(ROW_3 + Section::CHROMA));
        EXPECT_EQ(text(ROW_3 + 1), "DENS");
        press(ROW_3 + Section::CHROMA_SELECT);
        look();
        EXPECT_TRUE(isLit(ROW_3 + Section::CHROMA_SELECT));
        EXPECT_EQ(text(ROW_3), "SELC");
        mainframe.takeCommands();
        turn(ROW_3, 1);
        // Searching with find() asks just that this command is among those received. Others that
        // come with it don't fail the test.
        EXPECT_NE(mainframe.takeCommands().find("ME1_KEY2 52"), std::string::npos);

        press(ROW_3 + Section::PATTERN_2);
        look();
        EXPECT_TRUE(isLit(ROW_3 + Section::PATTERN_2));
        // The modes exclude each other: the pattern puts out both chroma lamps, that of the colour
        // selection too.
        EXPECT_FALSE(isLit(ROW_3 + Section::CHROMA) || isLit(ROW_3 + Section::CHROMA_SELECT));
        EXPECT_EQ(text(ROW_3 + 2), "SIZE");
        mainframe.takeCommands();
        // The third digipot now has to reach the wipe generator with the keyer's number,
        // ME1_WIPE2, and no longer ME1_KEY2, which the first digipot changed above.
        turn(ROW_3 + 2, 1);
        EXPECT_NE(mainframe.takeCommands().find("ME1_WIPE2 23"), std::string::npos) << "of the pattern's generator";
    });
}

// Whoever chooses another mode, the digipots are through with the colour.
TEST_P(Keyers, SelectAColourUntilTheModeChanges)
{
    // The label of the second digipot tells the two states apart: SELL while a colour is selected,
    // DENS in the plain chroma mode.
    begin([&](peer::Mainframe& mainframe) {
        press(ROW_3 + Section::CHROMA);
        look();
        press(ROW_3 + Section::CHROMA_SELECT);
        look();
        EXPECT_EQ(text(ROW_3 + 1), "SELL");
        // The modes end where they began, with the chroma key, so the final value alone wouldn't
        // show that anything has changed. The look() after each one lets the panel notice the
        // luminance key in between; set in one go, the detour could be missed.
        for (const u8 mode : {CKey::LUMINANCE_KEY, CKey::CHROMA_KEY}) {
            mainframe.set(KEYER, CKey::KeyMode, mode);
            look();
        }
        EXPECT_FALSE(isLit(ROW_3 + Section::CHROMA_SELECT));
        EXPECT_EQ(text(ROW_3 + 1), "DENS");
    });
}

// Beside a mainframe with a recorder, the values of the other two belong to masks and shadows.
TEST_P(Keyers, SelectAColourWithOneDigipot)
{
    // This has to be set before begin(), which runs the story with the setup as it is then.
    setup.type = 0x84;
    begin([&](peer::Mainframe& mainframe) {
        press(ROW_3 + Section::CHROMA);
        look();
        press(ROW_3 + Section::CHROMA_SELECT);
        look();
        // Each label is four characters wide. SELC and eight blanks therefore mean that the first
        // digipot is in use and the other two show nothing.
        EXPECT_EQ(text(ROW_3) + text(ROW_3 + 1) + text(ROW_3 + 2), "SELC        ");
        mainframe.takeCommands();
        for (const int digipot : {0, 1, 2})
            turn(static_cast<Address>(ROW_3 + digipot), 1);
        look();
        // All three digipots were turned, but exactly one command may arrive. The comparison is
        // with the whole text here, because a find() would overlook commands from the second and
        // third one.
        EXPECT_EQ(mainframe.takeCommands(), "step slowly ME1_KEY2 52 by 1\n");
    });
}

// The key bus ends the splitting, although its key is still held.
struct KeyersOfARow : PanelStory {
    KeyersOfARow() : PanelStory(16) {}
};

TEST_F(KeyersOfARow, LeaveTheKeySignalForTheKeyBus)
{
    // Holding SPLIT sends the next source to the key signal, and KEY_BUS takes that back while
    // SPLIT is still down. The source after it has to reach the fill signal. A new hold of SPLIT
    // starts the splitting afresh, so one use of KEY_BUS doesn't switch it off for good.
    work([&](peer::Mainframe& mainframe) {
        constexpr Address ROW = 0x1200, SOURCE = 0x1087;
        // Tells whether a press of the source sets the given keyword of the first keyer of M/E 1.
        // Older commands are dropped first, or the answer could come from an earlier press.
        const auto selects = [&](u8 kw) {
            mainframe.takeCommands();
            press(SOURCE);
            return mainframe.takeCommands().find("set ME1_KEY1 " + std::to_string(kw)) != std::string::npos;
        };
        hold(ROW + Section::SPLIT);
        EXPECT_TRUE(selects(CKey::KeySource));
        press(ROW + Section::KEY_BUS);
        look();
        EXPECT_TRUE(selects(CKey::FillSource));
        look();
        EXPECT_TRUE(isLit(ROW + Section::KEY_BUS));
        release(ROW + Section::SPLIT);
        hold(ROW + Section::SPLIT);
        EXPECT_TRUE(selects(CKey::KeySource));
        release(ROW + Section::SPLIT);
    });
}

// Two sections may show the same M/E. Row 0 puts the second keyer of program/preset into the
// preview, then row 1 comes to that M/E and leaves it again. Neither step may take the keyer out,
// as row 0 still works on it.
TEST_F(KeyersOfARow, StayInThePreviewWhileAnotherRowWorksOnThem)
{
    work([&](peer::Mainframe&) {
        // Hides the KEY_2 of row 3 from above: this one is on row 0.
        constexpr Address KEY_2 = 0x0215;
        constexpr TCmdDestObj PP_KEY_2{CD_PP, 0x21};
        press(KEY_2);
        press(0x0200 + Section::PREVIEW);
        for (const u8 me : {CD_PP, CD_ME1}) {
            DelegateME(1, me);
            look();
            EXPECT_NE(valueOf(PP_KEY_2, CKey::KeyPreview), 0);
        }
        // Makes sure that row 1 has really moved on to M/E 1. Otherwise the checks in the loop
        // would have proved nothing.
        EXPECT_EQ(Section::GetInstance(1)->worksOn(0).cd, CD_ME1);
    });
}

// Rows that show the same M/E each keep a keyer of their own. A press on row 3 moves just that
// row, an automatic delegation moves all three, and after a restart each row is back on its last
// choice.
TEST_F(KeyersOfARow, AreItsOwnWhateverOthersShow)
{
    const auto worksOn = [](int row) { return Section::GetInstance(row)->worksOn(0).address(); };
    constexpr TCmdDestObj PP_KEY_1{CD_PP, 0x20}, PP_KEY_2{CD_PP, 0x21};
    work([&](peer::Mainframe&) {
        for (const int row : {1, 3})
            DelegateME(row, CD_PP);
        press(KEY_2);
        EXPECT_EQ(std::tuple(worksOn(0), worksOn(1), worksOn(3)), std::tuple(PP_KEY_1, PP_KEY_1, PP_KEY_2));
        CAutoDelegation().AutoDelegation(PP_KEY_2);  // as a satellite panel does
        EXPECT_EQ(std::tuple(worksOn(0), worksOn(1), worksOn(3)), std::tuple(PP_KEY_2, PP_KEY_2, PP_KEY_2));
        // Makes row 3 differ from the other two before the restart. With all three on the same
        // keyer, the second part couldn't tell whether the choice is kept for each row or once for
        // all.
        press(KEY_1);
    });
    work([&](peer::Mainframe&) {
        // Nothing is delegated or pressed in this second run, so the result comes from what the
        // first one has left behind.
        EXPECT_EQ(std::tuple(worksOn(0), worksOn(1), worksOn(3)), std::tuple(PP_KEY_2, PP_KEY_2, PP_KEY_1));
    });
}

// Their M/Es' keys for the next transition choose the keyer.
struct KeyersWithoutKeys : PanelStory {
    KeyersWithoutKeys() : PanelStory(24) {}
};

TEST_F(KeyersWithoutKeys, LeaveThePreviewWhenAnotherOneIsChosen)
{
    // With the default preview on, the preview follows the choice. After each press exactly the
    // chosen one of the three keyers may be in it, and the last step goes back to the first, which
    // had to leave before.
    work([&](peer::Mainframe& mainframe) {
        constexpr Address NEXT_KEY_1 = 0x0104;
        DelegateME(3, CD_PP);  // and works on the first one all the time
        mainframe.set({CD_PP, CMeMisc::INSTANCE}, CMeMisc::DefaultPreview, u8{1});
        look();
        for (const int chosen : {0, 1, 2, 0}) {
            press(static_cast<Address>(NEXT_KEY_1 + chosen));
            look();
            for (const int keyer : {0, 1, 2})
                EXPECT_EQ(valueOf({CD_PP, static_cast<u8>(0x20 + keyer)}, CKey::KeyPreview) != 0, keyer == chosen);
        }
    });
}

// After the panel has started, its mainframe may tell that it hasn't all of its M/Es.
TEST_F(KeyersOfARow, LeaveThePreviewsAloneWhenAnMeIsMissing)
{
    // The default preview stays on, but the keyer is taken out of the preview by hand. If the
    // panel let keyers join again on learning of the smaller mainframe, the value at the end would
    // no longer be 0.
    work([&](peer::Mainframe& mainframe) {
        constexpr u8 WITH_2_MES = 2;
        mainframe.set({CD_PP, CMeMisc::INSTANCE}, CMeMisc::DefaultPreview, u8{1});
        look();
        mainframe.set({CD_PP, 0x20}, CKey::KeyPreview, u8{0});
        look();
        // The hardware has to be changed before the options are fetched, as it is their result
        // that the panel is to react to.
        mainframe.hardware = peer::Mainframe::hardwareOf(WITH_2_MES);
        CSystem::GetInstance()->GetSysOptions();
        look();
        // Row 3 has fallen back to program/preset, whose first keyer is checked next. Coming to
        // this M/E for such a reason isn't a choice and must not bring the keyer into the preview.
        EXPECT_EQ(Section::GetInstance(3)->worksOn(0).cd, CD_PP);
        EXPECT_EQ(valueOf({CD_PP, 0x20}, CKey::KeyPreview), 0);
    });
}

// Its only row shows the M/E of the menu.
struct KeyersOfASmallPanel : PanelStory {
    KeyersOfASmallPanel() : PanelStory(26) {}
};

TEST_F(KeyersOfASmallPanel, LeaveThePreviewWithTheirMe)
{
    // One expectation serves all three presses. The keyer of M/E 1 is out after ME_1, in after
    // PREVIEW and out again after PP, when the section has turned to the other M/E.
    work([&](peer::Mainframe&) {
        constexpr Address ME_1 = 0x5C08, PP = 0x5C0B, PREVIEW = 0x0200 + Section::PREVIEW;
        for (const Address key : {ME_1, PREVIEW, PP}) {
            press(key);
            look();
            EXPECT_EQ(valueOf({CD_ME1, 0x20}, CKey::KeyPreview) != 0, key == PREVIEW);
        }
    });
}

// Without a default preview, the preview isn't handed on: the old keyer leaves it, and the lamp of
// PREVIEW goes out with the new one.
TEST_P(Keyers, LeaveThePreviewWhenAnotherOneIsChosen)
{
    begin([&](peer::Mainframe&) {
        press(ROW_3 + Section::PREVIEW);
        look();
        EXPECT_TRUE(isLit(ROW_3 + Section::PREVIEW));
        press(KEY_1);
        look();
        EXPECT_EQ(valueOf(KEYER, CKey::KeyPreview), 0);
        EXPECT_TRUE(isLit(KEY_1));
        EXPECT_FALSE(isLit(KEY_2) || isLit(ROW_3 + Section::PREVIEW));
    });
}

// One of the panels whose first row has its keyers on two levels.
struct KeyersOnTwoLevels : PanelStory {
    KeyersOnTwoLevels() : PanelStory(18) {}
};

TEST_F(KeyersOnTwoLevels, LeaveThePreviewWithTheirLevel)
{
    work([&](peer::Mainframe&) {
        constexpr Address ROW = 0x0200, SECOND_LEVEL = ROW + 0x15, FIRST_KEYER_KEY = ROW + 0x16;
        // Each level holds four keyers. The same first key stands for 0x20 on the first level and
        // for 0x20 + 4 = 0x24 on the second.
        constexpr TCmdDestObj ON_FIRST{CD_PP, 0x20}, ON_SECOND{CD_PP, 0x24};
        // The order matters: the first round leaves the section on the second level, where the
        // next one starts. Together they cover both directions of the level key.
        for (const auto& [before, now] : {std::pair{ON_FIRST, ON_SECOND}, {ON_SECOND, ON_FIRST}}) {
            press(ROW + Section::PREVIEW);
            look();
            EXPECT_NE(valueOf(before, CKey::KeyPreview), 0);
            press(SECOND_LEVEL);
            look();
            EXPECT_EQ(valueOf(before, CKey::KeyPreview), 0);
            EXPECT_EQ(Section::GetInstance(0)->worksOn(0).address(), now);
            EXPECT_TRUE(isLit(FIRST_KEYER_KEY));
        }
    });
}

// Also when the installer, or a satellite panel that may not lead the sections, has turned the section to another one.
TEST_F(KeyersOnTwoLevels, LeaveThePreviewWhoeverTurnsTheSection)
{
    // The second key is delegated to a keyer of M/E 1, which goes into the preview. Then the
    // section is turned away without a press on its own keys, and the keyer it has left has to
    // leave the preview all the same.
    work([&](peer::Mainframe&) {
        constexpr Address ROW = 0x0200, SECOND_LEVEL = ROW + 0x15, SECOND_KEY = ROW + 0x17;
        constexpr TCmdDestObj OF_ME_1{CD_ME1, 0x21};
        constexpr u8 ITS_CHOICE = 9;
        TCpEnvironment& environment = *panelState().environment;
        environment.enableDskDelegation = 1;
        environment.dskDelegation[1] = ITS_CHOICE;
        // With this off, the satellite's press doesn't make the section follow the satellite's own
        // delegation.
        panelState().personal->satPanelToCPDelegationEnabled = 0;
        const auto turnByInstaller = [&] { environment.enableDskDelegation = 0; };
        // Presses and releases the level key through the router with a delegation of its own, the
        // way keys of a satellite panel arrive. The delegation has to live until both calls are
        // done.
        const auto turnBySatellite = [&] {
            const TDelegation there = OF_ME_1;
            for (const bool isPressed : {true, false})
                panelRouter().EvaluateButton(SECOND_LEVEL, isPressed, &there);
        };
        // The installer comes last, because that turn switches off the delegation by which the
        // second key leads to M/E 1. In the other order the second round couldn't reach its keyer.
        for (const std::function<void()>& turn : {std::function<void()>(turnBySatellite), {turnByInstaller}}) {
            press(SECOND_KEY);
            press(ROW + Section::PREVIEW);
            look();
            EXPECT_NE(valueOf(OF_ME_1, CKey::KeyPreview), 0);
            turn();
            look();
            EXPECT_NE(Section::GetInstance(0)->worksOn(0).address(), OF_ME_1);
            EXPECT_EQ(valueOf(OF_ME_1, CKey::KeyPreview), 0);
            // Takes back the level that the satellite has switched, so that the second key means
            // the same keyer in the next round.
            press(SECOND_LEVEL);
            look();
        }
    });
}

TEST_F(KeyersOnTwoLevels, ComeBackIntoThePreviewWhenAnotherRowChoosesThem)
{
    // The default preview of M/E 1 is on, and row 1 works on the keyer already when row 0 chooses
    // it too. The new choice has to bring it back, although for row 1 nothing has changed.
    work([&](peer::Mainframe& mainframe) {
        constexpr Address SECOND_KEY = 0x0217;
        constexpr TCmdDestObj OF_ME_1{CD_ME1, 0x21};
        constexpr u8 ITS_CHOICE = 9;
        panelState().environment->enableDskDelegation = 1;
        panelState().environment->dskDelegation[1] = ITS_CHOICE;
        mainframe.set({CD_ME1, CMeMisc::INSTANCE}, CMeMisc::DefaultPreview, u8{1});
        Section::GetInstance(1)->SetDelegation(OF_ME_1);
        look();
        // The keyer has to be out first. It may have joined by the default preview when row 1
        // turned to it, and the final check would then hold without the press.
        mainframe.set(OF_ME_1, CKey::KeyPreview, u8{0});  // as its page does
        look();
        press(SECOND_KEY);
        look();
        EXPECT_EQ(Section::GetInstance(0)->worksOn(0).address(), OF_ME_1);
        EXPECT_EQ(valueOf(OF_ME_1, CKey::KeyPreview), 1);
    });
}

// Only program/preset has keyers on the second one.
TEST_F(KeyersOnTwoLevels, ShowTheLevelThatTheirMeHas)
{
    work([&](peer::Mainframe&) {
        constexpr Address ROW = 0x0200, SECOND_LEVEL = ROW + 0x15, FIRST = ROW + 0x16, SECOND = ROW + 0x17;
        press(SECOND_LEVEL);
        look();
        EXPECT_TRUE(isLit(SECOND_LEVEL));
        // The section was on the second level when the M/E changed. M/E 1 has none, so the level's
        // lamp goes out and the first key is lit.
        DelegateME(0, CD_ME1);
        look();
        EXPECT_TRUE(isLit(FIRST));
        EXPECT_FALSE(isLit(SECOND_LEVEL));
        press(SECOND);
        press(SECOND_LEVEL);
        look();
        EXPECT_TRUE(isLit(SECOND));
        // The level key does nothing to the choice here. Turning to the second level would have
        // led to 0x24 or beyond, which M/E 1 doesn't offer.
        EXPECT_EQ(Section::GetInstance(0)->worksOn(0), (TDelegation{CD_ME1, 0x21}));
        Section::GetInstance(0)->SetDelegation(TCmdDestObj{CD_PP, 0x24});  // as the side panel does
        look();
        EXPECT_TRUE(isLit(SECOND)) << "no key stands for that one";
        DelegateME(0, CD_PP);
        // Back on program/preset, a single press has to end on the second level, whatever was
        // pressed while the row showed M/E 1.
        press(SECOND_LEVEL);
        look();
        EXPECT_TRUE(isLit(FIRST) && isLit(SECOND_LEVEL));
    });
}

// The keyer that was chosen has its key on the second level, whether that has come with the installation or the choice
// with an application of a panel that has none.
TEST_F(KeyersOfARow, StayChosenWhenTheyGetASecondLevel)
{
    work([&](peer::Mainframe&) {
        constexpr Address ROW = 0x0200, SECOND_LEVEL = ROW + 0x15, LAST = ROW + 0x19;
        // The first keyer has its key at 0x14 on this panel, so 0x19 is the sixth one, 0x25. With
        // four keys to a level it is found on the second level afterwards.
        press(LAST);
        const TDelegation chosen = Section::GetInstance(0)->worksOn(0);
        // The setting is sent as a command to the panel itself instead of being written into its
        // state, so the panel gets to handle the change.
        CCommandSender().Send(TO_SELF, AC_SET_ABSOLUTE, CMpCpEnvironment::ADDRESS, CMpCpEnvironment::KeyDelPPShiftable,
                              u8{1});
        look();
        EXPECT_EQ(Section::GetInstance(0)->worksOn(0), chosen);
        EXPECT_TRUE(isLit(SECOND_LEVEL));
        const auto keys = {ROW + 0x16, ROW + 0x17, ROW + 0x18, ROW + 0x19};
        // Exactly one of the four keys may be lit, which also catches a lamp left over from the
        // row's former layout. The sums are of type int, hence the cast back to an address.
        EXPECT_EQ(std::ranges::count_if(keys, [](int key) { return isLit(static_cast<Address>(key)); }), 1);
    });
}

TEST_F(KeyersOnTwoLevels, StayChosenWhenTheyComeFromAPanelWithOneLevel)
{
    work([&](peer::Mainframe&) {
        constexpr Address SECOND_LEVEL = 0x0215, SECOND_KEY = 0x0217;
        TControlPanel other = panelState().chosen;
        // Five counts from zero and doesn't know of levels: 0x20 + 5 = 0x25. On this panel that is
        // 5 - 4 = 1, the second key of the second level, which is what the lamps have to show.
        other.keyDelegation[0][0] = 5;
        CMpControlPanel::find()->RecallExtra({reinterpret_cast<const u8*>(&other), sizeof other},
                                             CVideoObject::FROM_FILE);
        look();
        EXPECT_EQ(Section::GetInstance(0)->worksOn(0), (TDelegation{CD_PP, 0x25}));
        EXPECT_TRUE(isLit(SECOND_LEVEL) && isLit(SECOND_KEY));
    });
}

// PREVIEW pressed while both arrows are held switches the default preview of the M/E. Held on its
// own, it turns the keyer keys into a choice of what stays in the preview, and their lamps show
// that for as long.
TEST_P(Keyers, MayBeInThePreviewForGood)
{
    begin([&](peer::Mainframe& mainframe) {
        hold(ARROW_UP);
        hold(ARROW_DOWN);
        hold(ROW_3 + Section::PREVIEW);
        release(ARROW_UP);
        release(ARROW_DOWN);
        release(ROW_3 + Section::PREVIEW);
        look();
        // The rest makes no sense without the default preview, so a failure ends the story here.
        // It leaves just this lambda.
        ASSERT_EQ(defaultPreviewOf(CD_ME1), 1);
        EXPECT_EQ(valueOf(KEYER, CKey::KeyPreview), 1) << "in colour";
        hold(ROW_3 + Section::PREVIEW);
        press(KEY_1);
        look();
        EXPECT_EQ(permanentPreviewOf(CD_ME1), 1);
        EXPECT_TRUE(isLit(KEY_1));
        EXPECT_FALSE(isLit(KEY_2)) << "the keys show what stays in the preview";
        mainframe.takeCommands();
        release(ROW_3 + Section::PREVIEW);
        look();
        // The press on KEY_1 was meant for the permanent preview and hasn't chosen that keyer. The
        // section still works on the second one.
        EXPECT_TRUE(isLit(KEY_2));
        EXPECT_FALSE(isLit(KEY_1));
    });
}

TEST_P(Keyers, StayOutOfThePreviewWhenItsKeyIsLetGoLate)
{
    // The section is led to another keyer between press and release of PREVIEW. The release must
    // not act on the keyer that was there at the press: that one stays out, and the new one is in
    // by the default preview.
    begin([&](peer::Mainframe& mainframe) {
        mainframe.set({CD_ME1, CMeMisc::INSTANCE}, CMeMisc::DefaultPreview, u8{1});
        look();
        hold(ROW_3 + Section::PREVIEW);
        Section::GetInstance(3)->SetDelegation(TCmdDestObj{CD_ME1, 0x20});  // as the touch screen does
        look();
        release(ROW_3 + Section::PREVIEW);
        look();
        EXPECT_EQ(valueOf(KEYER, CKey::KeyPreview), 0);
        EXPECT_NE(valueOf({CD_ME1, 0x20}, CKey::KeyPreview), 0);
    });
}

// Whoever says so: a key, a page or another panel.
TEST_P(Keyers, JoinThePreviewWhenTheirMeIsSetToIt)
{
    // M/E 2 goes first, to show that a keyer doesn't answer to the default preview of an M/E it
    // doesn't belong to.
    begin([&](peer::Mainframe& mainframe) {
        mainframe.set({CD_ME2, CMeMisc::INSTANCE}, CMeMisc::DefaultPreview, u8{1});
        look();
        EXPECT_EQ(valueOf(KEYER, CKey::KeyPreview), 0);
        mainframe.set({CD_ME1, CMeMisc::INSTANCE}, CMeMisc::DefaultPreview, u8{1});
        look();
        EXPECT_NE(valueOf(KEYER, CKey::KeyPreview), 0);
    });
}

// While the chosen keyer is out of use, another one joins in its place.
TEST_P(Keyers, AreStillChosenAfterAnotherOneJoinedThePreview)
{
    // Two things are kept apart: the keyer that was chosen and the one the section works on
    // meanwhile. Joining the preview or delegating the M/E the row shows already must not turn the
    // substitute into the choice. A press that changes the substitute does.
    begin([&](peer::Mainframe& mainframe) {
        constexpr TDelegation KEYER_4{CD_ME1, LAST_KEYER};
        const auto worksOn = [] { return Section::GetInstance(3)->worksOn(Section::CHROMA); };
        const auto tell = [&](TCmdDestObj object, u8 kw, u8 value) {
            mainframe.set(object, kw, value);
            look();
        };
        EXPECT_TRUE(Section::GetInstance(3)->SetDelegation(KEYER_4));
        // With this at 0 the fourth keyer is out of use, and with 1 it is back. The section must
        // return to it by itself if nobody has chosen otherwise.
        tell({CD_ME1, CTransi::INSTANCE}, CTransi::Key4NonReturn, 0);
        EXPECT_NE(worksOn(), KEYER_4);
        tell({CD_ME1, CMeMisc::INSTANCE}, CMeMisc::DefaultPreview, 1);
        EXPECT_NE(valueOf(worksOn().address(), CKey::KeyPreview), 0);
        DelegateME(3, CD_ME1);  // which the row shows already
        tell({CD_ME1, CTransi::INSTANCE}, CTransi::Key4NonReturn, 1);
        EXPECT_EQ(worksOn(), KEYER_4);

        // Who works on the other one has chosen it.
        tell({CD_ME1, CTransi::INSTANCE}, CTransi::Key4NonReturn, 0);
        // Any setting of the keyer would count as working on it. The press reaches the substitute,
        // since the fourth one is out of use, and so the fourth one doesn't come back afterwards.
        press(ROW_3 + Section::INVERT);
        tell({CD_ME1, CTransi::INSTANCE}, CTransi::Key4NonReturn, 1);
        EXPECT_NE(worksOn(), KEYER_4);
    });
}

// Where there is one section for the M/E of the menu, the rows change their M/Es without it.
struct KeyersOfTheMenu : PanelStory, testing::WithParamInterface<int> {
    KeyersOfTheMenu() : PanelStory(GetParam()) {}
};
INSTANTIATE_TEST_SUITE_P(On, KeyersOfTheMenu, testing::Values(30, 31));

TEST_P(KeyersOfTheMenu, StayInThePreviewWhenARowTurnsToTheirMe)
{
    // The keyers of M/E 2 are led by the menu's section, which has chosen the second. Row 3 turns
    // to that M/E with the default preview on, and may neither bring the first keyer in nor push
    // the second out.
    work([&](peer::Mainframe& mainframe) {
        constexpr Address SECOND_KEYER = 0x0215, MENU_ME_2 = 0x5C09;
        mainframe.set({CD_ME2, CMeMisc::INSTANCE}, CMeMisc::DefaultPreview, u8{1});
        press(MENU_ME_2);
        press(SECOND_KEYER);
        look();
        EXPECT_NE(valueOf({CD_ME2, 0x21}, CKey::KeyPreview), 0);
        // By way of M/E 1, so that the step to M/E 2 is a real change of the row.
        for (const u8 me : {CD_ME1, CD_ME2})
            DelegateME(3, me);
        look();
        EXPECT_EQ(valueOf({CD_ME2, 0x20}, CKey::KeyPreview), 0);
        EXPECT_NE(valueOf({CD_ME2, 0x21}, CKey::KeyPreview), 0);
    });
}

// Section, key row and pages work on the same one: also when the menu changes its M/E by itself, and after a restart.
TEST_P(KeyersOfTheMenu, ComeBackWithTheirMe)
{
    constexpr Address FIRST_KEY = 0x0214, MENU_ME_1 = 0x5C08, MENU_PP = 0x5C0B, ROW_TO_ME_1 = 0x5B00,
                      ROW_TO_PP = 0x5B03;
    constexpr int MENU_PANEL = CControlpanelState::MENU_PANEL;
    // Turns a row to the M/E as well, then asks for the keyer in three ways: by the router for the
    // section and for the key row, and by the panel state for the pages. The state counts through
    // all M/Es, hence KEYERS_OF_ME * me + number.
    const auto expectKeyer = [](u8 me, int number) {
        look();
        EXPECT_TRUE(isLit(static_cast<Address>(FIRST_KEY + number)));
        press(me == CD_PP ? ROW_TO_PP : ROW_TO_ME_1);
        const TCmdDestObj keyer{me, static_cast<u8>(FIRST_KEYER + number)};
        EXPECT_EQ(panelRouter().worksOn(0x0200).address(), keyer);
        EXPECT_EQ(panelRouter().worksOn(0x0090).address(), keyer);
        EXPECT_EQ(panelState().keyerOf(panelState().shownME(MENU_PANEL), MENU_PANEL), KEYERS_OF_ME * me + number);
    };
    // Each M/E remembers its own keyer. Program/preset gets number 1 and M/E 1 gets number 2, and
    // every return has to find them again.
    work([&](peer::Mainframe&) {
        press(FIRST_KEY + 1);
        press(MENU_ME_1);
        expectKeyer(CD_ME1, 0);
        press(FIRST_KEY + 2);
        press(MENU_PP);
        expectKeyer(CD_PP, 1);
        press(MENU_ME_1);
        expectKeyer(CD_ME1, 2);
        // Forbids M/E 1 to the menu by clearing its bit, so the check has to turn the menu to
        // another M/E without a key. Program/preset then comes with its own keyer 1, not with the
        // 2 of M/E 1.
        panelState().application->meDelEnableMask = ~(1u << (5 * MENU_PANEL + CD_ME1));
        EXPECT_TRUE(CMpControlPanel::find()->CheckMEDelegation());
        expectKeyer(CD_PP, 1);
        // Allows M/E 1 again, as the restart below expects the menu to show it.
        panelState().application->meDelEnableMask = ~0u;
    });
    work([&](peer::Mainframe&) { expectKeyer(CD_ME1, 2); });
}

// The touch screen has no pages for it.
TEST_P(KeyersOfTheMenu, MayLieOutside)
{
    // The keyer's settings can still be worked from the section. But none of these presses may
    // leave a delegation for the menu, which is what -1 stands for here.
    work([&](peer::Mainframe&) {
        constexpr Address ROW = 0x0200, OUTSIDE = ROW + 0x19;
        press(OUTSIDE);
        for (const int key : {Section::MASK_ON, Section::LUMINANCE, Section::ADDITIVE, Section::PRIORITY})
            press(static_cast<Address>(ROW + key));
        look();
        EXPECT_EQ(CAutoDelegation::GetAndResetYMenuDelegation().id, -1);
        EXPECT_TRUE(isLit(ROW + Section::MASK_ON));
        EXPECT_FALSE(isLit(ROW + Section::FORCE_MASK)) << "it has one mask";
    });
}

TEST_P(Keyers, TellWhichOneLiesOnTop)
{
    // KEY_OVER is lit while the chosen keyer is the highest. A press on the lit key sends it to
    // the bottom, so the lamp goes out.
    begin([&](peer::Mainframe& mainframe) {
        constexpr u8 SECOND = 1, HIGHEST = 3;
        EXPECT_FALSE(isLit(ROW_3 + Section::KEY_OVER));
        // Keyers count from 0 in this value, so 1 is the second one, which begin() has chosen.
        mainframe.set({CD_ME1, CTransi::INSTANCE}, CTransi::KeyPriority, SECOND, HIGHEST);
        look();
        EXPECT_TRUE(isLit(ROW_3 + Section::KEY_OVER));
        press(ROW_3 + Section::KEY_OVER);
        look();
        EXPECT_FALSE(isLit(ROW_3 + Section::KEY_OVER)) << "it is the lowest one now";
    });
}

TEST_P(Keyers, ComeWithTheMeOfTheRow)
{
    // The second keyer was the choice for M/E 1. M/E 2 comes with its first, and a press in the
    // section has to reach that one: lamp and value are both checked.
    begin([&](peer::Mainframe&) {
        DelegateME(3, CD_ME2);
        look();
        EXPECT_TRUE(isLit(KEY_1));
        press(ROW_3 + Section::BORDER);
        look();
        EXPECT_TRUE(isLit(ROW_3 + Section::BORDER));
        EXPECT_NE(valueOf({CD_ME2, 0x20}, CKey::BorderOn), 0);
    });
}

// The arrows of the matte section keep the digipots from changing anything, until a keyer is chosen.
TEST_P(Keyers, LeaveTheirDigipotsOff)
{
    // PREVIEW isn't involved here: both arrows are held while a digipot is turned. That turn
    // switches the digipots off, so its commands are dropped and the next turn must cause none.
    begin([&](peer::Mainframe& mainframe) {
        hold(ARROW_UP);
        hold(ARROW_DOWN);
        turn(ROW_3, 1);
        release(ARROW_UP);
        release(ARROW_DOWN);
        mainframe.takeCommands();
        turn(ROW_3, 1);
        look();
        EXPECT_EQ(mainframe.takeCommands(), "");
        EXPECT_EQ(text(ROW_3), "----");
        // This keyer was chosen all the time. Pressing its key again is enough to bring the
        // digipots back.
        press(KEY_2);
        look();
        EXPECT_EQ(text(ROW_3), "OPAC");
    });
}

TEST_P(Keyers, AreStillChosenAfterARestart)
{
    constexpr TDelegation KEYER_4{CD_ME1, LAST_KEYER};
    const auto worksOn = [] { return Section::GetInstance(3)->worksOn(Section::CHROMA); };
    work([&](peer::Mainframe&) {
        DelegateME(3, CD_ME1);
        EXPECT_TRUE(Section::GetInstance(3)->SetDelegation(KEYER_4));
        EXPECT_EQ(worksOn(), KEYER_4);
    });
    // This run delegates nothing, so the M/E of the row and its keyer both have to come from the
    // first run.
    work([&](peer::Mainframe&) { EXPECT_EQ(worksOn(), KEYER_4); });
}

// A satellite panel looks at a keyer without leading the section there. What is held here is nothing to its keys.
TEST_P(Keyers, ServeASatelliteToo)
{
    begin([&](peer::Mainframe& mainframe) {
        constexpr TDelegation OTHER{CD_ME1, 0x20};
        // The router gets the satellite's delegation with press and release, so the key works on
        // the first keyer while the section here stays on the second.
        const auto pressThere = [&](Address key) {
            for (const bool isPressed : {true, false})
                panelRouter().EvaluateButton(key, isPressed, &OTHER);
            look();
        };
        mainframe.set({CD_ME1, CMeMisc::INSTANCE}, CMeMisc::DefaultPreview, u8{1});
        look();
        pressThere(ROW_3 + Section::PREVIEW);
        EXPECT_NE(valueOf(OTHER.address(), CKey::KeyPreview), 0);
        EXPECT_TRUE(isLit(KEY_2));

        panelState().personal->satPanelToCPDelegationEnabled = 1;
        // Held on this panel, PREVIEW would make KEY_1 choose what stays in the preview. For the
        // satellite KEY_1 has to remain a plain choice, and as it may lead the section now, the
        // lamp here follows.
        hold(ROW_3 + Section::PREVIEW);
        pressThere(KEY_1);
        release(ROW_3 + Section::PREVIEW);
        look();
        EXPECT_TRUE(isLit(KEY_1));
    });
}
