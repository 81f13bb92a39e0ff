// A programme with the transitions of an M/E: what changes next, how, and when.

#include "panel/areas/transition/transition.h"

#include "com/core/database.h"
#include "panel/areas/transition/command_log.h"
#include "panel/settings/environment.h"
#include "panel/state/panel_state.h"
#include "tests/panel/story.h"

#include <algorithm>

namespace {

using Section = CTransiGroup;

class Transitions : public PanelStory, public testing::WithParamInterface<int> {
protected:
    Transitions() : PanelStory(GetParam()) {}

    // Of the first row.
    static constexpr Address BACKGROUND = 0x0103, KEY_1 = 0x0104, KEY_2 = 0x0105, LOOP = 0x0107, MIX = 0x0109,
                             WIPE = 0x010A, CUT = 0x010F, AUTO = 0x0110, TIME = 0x0105, BACKGROUND_TYPE = 0x0101;

    static TTransi& state()
    {
        const CTransi* const object = CDataBase::GetInstance()->GetEntry({CD_PP, CTransi::INSTANCE});
        return object->record<TTransi>();
    }
    static void program(int position, int function)  // of the first row
    {
        panelState().environment->upkFunctions[0][position] = static_cast<u8>(function);
    }
};
INSTANTIATE_TEST_SUITE_P(On, Transitions, testing::Values(16, 20));

}  // namespace

TEST_P(Transitions, CutFadeAndFollowTheLever)
{
    work([&](peer::Mainframe& mainframe) {
        press(CUT);
        EXPECT_EQ(mainframe.takeCommands(), "event PP_TRANSI 6: 00\n");
        press(AUTO);
        EXPECT_EQ(mainframe.takeCommands(), "event PP_TRANSI 5: 00\n");
        look();
        EXPECT_TRUE(isLit(AUTO)) << "it runs for four seconds";
        EXPECT_LT(std::atoi(text(TIME).c_str()), 100);
        EXPECT_TRUE(waitFor(900, [] { return !isLit(AUTO); }));
        panelState().environment->cutRight = 1;
        press(AUTO);
        EXPECT_EQ(mainframe.takeCommands(), "event PP_TRANSI 6: 00\n") << "the two keys have changed places";
        move(0x0100, 2000);
        EXPECT_NE(mainframe.takeCommands().find("PP_TRANSI 11"), std::string::npos);
        panelState().chosen.faderActive[0] = 0;
        move(0x0100, 3000);
        EXPECT_EQ(mainframe.takeCommands(), "");
    });
}

// From whichever end the lever comes.
TEST_P(Transitions, AreLimitedToWhereTheyStand)
{
    work([&](peer::Mainframe&) {
        constexpr Address LIMIT_SET = 0x0100, LEVER = 0x0100;
        constexpr int END = 4095, STEP = END / 16, QUARTER = END / 4;
        auto limitAt = [&, now = 0](int position) mutable {
            for (; now != position; now += std::clamp(position - now, -STEP, STEP))
                move(LEVER, now);
            move(LEVER, now);
            look();
            press(LIMIT_SET);
            look();
            return state().limit * 100 / VC_AMOUNT_MAX;
        };
        EXPECT_NEAR(limitAt(QUARTER), 25, 10);
        EXPECT_NEAR(limitAt(3 * QUARTER), 75, 10);
        EXPECT_EQ(limitAt(END), 0) << "it is over";
        EXPECT_NEAR(limitAt(3 * QUARTER), 25, 10) << "of the next one";
    });
}

TEST_P(Transitions, ChooseTypeAndWhatChangesNext)
{
    work([&](peer::Mainframe& mainframe) {
        press(WIPE);
        look();
        EXPECT_TRUE(isLit(WIPE) && !isLit(MIX));
        EXPECT_EQ(text(BACKGROUND_TYPE), "WP1 ");
        press(MIX);
        look();
        EXPECT_TRUE(isLit(MIX) && !isLit(WIPE));
        hold(KEY_1);
        press(KEY_2);
        release(KEY_1);
        look();
        EXPECT_TRUE(isLit(KEY_1) && isLit(KEY_2) && !isLit(BACKGROUND));
        press(BACKGROUND);
        look();
        EXPECT_TRUE(isLit(BACKGROUND) && !isLit(KEY_1) && !isLit(KEY_2));
        mainframe.takeCommands();
        hold(KEY_1);
        press(WIPE);
        release(KEY_1);
        EXPECT_NE(mainframe.takeCommands().find("PP_TRANSI 4[3] = 3\n"), std::string::npos) << "of this keyer alone";
    });
}

// Alone the key does nothing. Held for another one it counts, and the mainframe knows what to do with it.
TEST_P(Transitions, CountAHeldKeyWhoseKeyerIsMissing)
{
    work([&](peer::Mainframe& mainframe) {
        constexpr Address KEY_4 = 0x0106;
        constexpr int ITS_POSITION = 14;
        program(ITS_POSITION, Section::TK4);
        mainframe.set({CD_PP, CTransi::INSTANCE}, CTransi::Key4NonReturn, u8{0});
        look();
        mainframe.takeCommands();
        hold(KEY_4);
        EXPECT_EQ(mainframe.takeCommands(), "");
        press(KEY_1);
        look();
        EXPECT_EQ(state().nTB, 1 << VC_KEY_1 | 1 << VC_KEY_4);
        mainframe.takeCommands();
        press(WIPE);
        EXPECT_NE(mainframe.takeCommands().find("PP_TRANSI 4[6] = 3\n"), std::string::npos);
        release(KEY_4);
    });
}

// Held for another key the loop key says what loops; alone it starts and ends the loop.
TEST_P(Transitions, LoopOneComponentOrAll)
{
    work([&](peer::Mainframe& mainframe) {
        hold(LOOP);
        press(KEY_1);
        release(LOOP);
        look();
        EXPECT_TRUE(mainframe.takeCommands().starts_with("set PP_TRANSI 27 = 3\n"));
        EXPECT_FALSE(isLit(LOOP));
        press(LOOP);
        look();
        EXPECT_EQ(mainframe.takeCommands(), "set PP_TRANSI 26 = 1\n");
        EXPECT_TRUE(isLit(LOOP));
    });
}

// In layered mode keyers 3 and 4 are the background, and what loops is still called by its own name.
TEST_P(Transitions, LoopABackgroundInLayeredMode)
{
    constexpr Address OF_ME = 0x3100, LOOPED = OF_ME + 0x17;
    work([&](peer::Mainframe& mainframe) {
        const u8 me = panelState().chosen.meDelegation[3];
        mainframe.set({me, CTransi::INSTANCE}, CTransi::Layered, u8(1));
        look();
        mainframe.takeCommands();
        hold(OF_ME + (LOOP & 0xFF));
        press(OF_ME + (BACKGROUND & 0xFF));
        release(OF_ME + (LOOP & 0xFF));
        look();
        const std::string sent = mainframe.takeCommands();
        EXPECT_TRUE(sent.starts_with("set ME" + std::to_string(me) + "_TRANSI 27 = 1\n")) << sent;
        EXPECT_TRUE(isLit(LOOPED));
    });
}

TEST_P(Transitions, KeysDoWhatTheyAreProgrammedFor)
{
    work([&](peer::Mainframe& mainframe) {
        constexpr int MIX_POSITION = 3;
        program(MIX_POSITION, Section::FBC);
        press(MIX);
        EXPECT_EQ(mainframe.takeCommands(), "event PP_TRANSI 6: 07\n");
        state().videoComponentAmount[VC_FTB] = VC_AMOUNT_MAX;
        look();
        EXPECT_TRUE(blinks(MIX));
        program(MIX_POSITION, Section::GP1 + 2);
        press(MIX);
        EXPECT_NE(mainframe.takeCommands().find("event"), std::string::npos);
        program(MIX_POSITION, Section::S_M);
        press(MIX);
        look();
        EXPECT_TRUE(isLit(MIX)) << "it is the master as well while nobody has chosen";
        program(MIX_POSITION, Section::NONE);
        press(MIX);
        EXPECT_EQ(mainframe.takeCommands(), "");
        EXPECT_FALSE(isLit(MIX));
    });
}

TEST_P(Transitions, AreLoggedWhileSomebodyTracesThem)
{
    work([&](peer::Mainframe&) {
        press(CUT);
        CTransitionErrorBox::EnableTransErrorBox();
        press(CUT);
        press(AUTO);
        CTransitionErrorBox::DisableTransErrorBox();
        press(CUT);
        std::string log;
        std::ifstream file(folder + "/ramdisk/transerr.log");
        std::getline(file, log, '\0');
        const auto count = [&](const char* text) {
            int found = 0;
            for (std::size_t at = log.find(text); at != std::string::npos; at = log.find(text, at + 1))
                ++found;
            return found;
        };
        EXPECT_EQ(count(" S5 00 08 C"), 1) << log;
        EXPECT_EQ(count(" S5 00 08 A"), 1) << log;
    });
}

// Also if the row runs a memory by then.
TEST_P(Transitions, ChooseTheSecondMainframeOnlyWhileTheKeyIsHeld)
{
    constexpr Address SIMULCAST = 0x0100, MEMORIES = 0x00EF;
    constexpr int ONLY_SECOND = 2, BOTH = 3;
    work([&](peer::Mainframe&) {
        const auto mode = [] { return valueOf(CMpCpEnvironment::ADDRESS, CMpCpEnvironment::SimulcastMode); };
        program(0, Section::S_S);
        panelState().personal->simulcastUPKMode = 1;
        panelState().environment->xbarMemoEnabled[0] = 1;
        hold(SIMULCAST);
        EXPECT_EQ(mode(), ONLY_SECOND);
        press(MEMORIES);
        release(SIMULCAST);
        EXPECT_EQ(mode(), BOTH);
    });
}
