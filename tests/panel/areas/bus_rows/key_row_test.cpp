// What an operator does with the key row of the program/preset M/E.

#include "com/core/database.h"
#include "com/core/inputs.h"
#include "com/model/keyer.h"
#include "com/model/transition.h"
#include "com/settings/application_settings.h"
#include "com/system/system.h"
#include "panel/areas/auto_delegation.h"
#include "panel/areas/bus_rows/key_row.h"
#include "panel/areas/keyer/keyer.h"
#include "panel/areas/on_air.h"
#include "panel/hardware/displays.h"
#include "panel/hardware/model.h"
#include "panel/hardware/router.h"
#include "panel/memory/macros.h"
#include "panel/state/assignment.h"
#include "tests/com/messages/tell.h"
#include "tests/panel/story.h"

#include <random>

namespace {

constexpr Address MACRO_KEY = 0xEE, SECOND_LEVEL = 0xEC, USE_NAME = 0xA1, SOURCE_NAME = 0xA2;
constexpr Address key(int place) { return static_cast<Address>(0x80 + place); }

std::string nameOfUse()  // not every panel has the display for it
{
    const Cell name = CXBarPPGroup::GetInstance(0)->ReadDisplay(USE_NAME, 0);
    return {name.data(), name.size()};
}

class KeyRow : public PanelStory, public testing::WithParamInterface<int> {
protected:
    KeyRow() : PanelStory(GetParam()) {}

    static CXBarPPGroup& section() { return *CXBarPPGroup::GetInstance(0); }
    static std::string input(int place, int level = 0, int bus = CAssign::ME)
    {
        return std::to_string(CAssign::GetInstance()->GetInput(bus, level * 32 + place));
    }
};
INSTANTIATE_TEST_SUITE_P(On, KeyRow, testing::Values(16, 19, 26, 31));

class KeysWithoutAMenu : public PanelStory {
protected:
    KeysWithoutAMenu() : PanelStory(19) {}

    static CXBarPPGroup& section() { return *CXBarPPGroup::GetInstance(0); }
    static constexpr TCmdDestObj KEYER_2{CD_PP, FIRST_KEYER + 1};
};

// Rows go to the level with their source: the fill comes from the second one, the key signal from the third.
void huntSourcesOf(TCmdDestObj keyer, peer::Mainframe& mainframe)
{
    const auto source = [](int bus, int onLevel) {
        return u32{CAssign::GetInstance()->GetInput(bus, onLevel * 32 + 20)};
    };
    panelState().personal->sourceHuntingEnabled = 1;
    mainframe.set(keyer, CKey::FillSource, source(CAssign::ME, 1));
    mainframe.set(keyer, CKey::KeySource, source(CAssign::ME_KEYERS, 2));
}

}  // namespace

TEST_P(KeyRow, SelectsTheFillOfTheKeyerThatItServes)
{
    work([&](peer::Mainframe& mainframe) {
        constexpr Address PROGRAM = 0x00;
        press(PROGRAM + 18);
        EXPECT_EQ(mainframe.takeCommands(),
                  "set CRSBAR_0 1 = " + input(18) + " pressed\nset CRSBAR_0 1 = " + input(18) + " released\n");
        press(key(20));
        look();
        EXPECT_EQ(mainframe.takeCommands(), "set PP_KEY1 2 = " + input(20) + " pressed\n");
        EXPECT_TRUE(isLit(PROGRAM + 18));
        EXPECT_TRUE(isLit(key(20)));
        EXPECT_FALSE(isLit(key(21)));
        EXPECT_TRUE(model == 31 || text(SOURCE_NAME) == text(key(20)));  // which has no display for it
        EXPECT_EQ(nameOfUse(), "DSK1");
    });
}

// While the machines' memory key is held, the macro key turns the row to the registers of its M/E.
TEST_F(KeysWithoutAMenu, LeadToTheMemoryWithTheKeyOfTheMachines)
{
    work([&](peer::Mainframe&) {
        constexpr Address OF_MACHINES = 0x5404;
        panelState().environment->xbarMemoEnabled[0] = 1;
        for (const bool isWithMachines : {true, false}) {
            panelState().chosen.xBarExtra[0] = 0;
            if (isWithMachines)
                hold(OF_MACHINES);
            press(MACRO_KEY);
            release(OF_MACHINES);
            EXPECT_EQ(panelState().chosen.xBarExtra[0] != 0, isWithMachines);
            EXPECT_EQ(panelState().maKE(0).isOn != 0, !isWithMachines);
        }
    });
}

// Once the mainframe has done what a key asks for, the key is lit: for each keyer and destination, on each level.
TEST_P(KeyRow, LightsWhatAKeyHasAskedFor)
{
    work([&](peer::Mainframe&) {
        int tried = 0;
        for (int number = 1; number < Destination::COUNT; number += number < 49 ? 16 : 1) {
            constexpr Range maskBuses{66, 68};  // closed while key 3 is in use
            if (destinationOf(number).kw == 0 || maskBuses.has(number))
                continue;
            for (int delegation = CXBarPPGroup::KEYERS; delegation < CXBarPPGroup::END; ++delegation) {
                const bool isDestination = CXBarPPGroup::destination.has(delegation);
                if (isDestination)
                    section().SetMaKEMemoAuxDelegation(number);
                else if (number != 1)
                    continue;
                const Command command = section().command(key(22), delegation);
                CMessageTarget* const object = CDataBase::GetInstance()->GetEntryMsgTarget(command.destination);
                if (!command || object == nullptr || object->row(command.kw) == nullptr)
                    continue;  // classes that are still to come
                std::vector<u8> answer(object->row(command.kw)->field.size);
                answer[0] = command.data[0];
                tell(*object, command.kw, answer);
                EXPECT_EQ(section().GetLamp(key(22), delegation), Lit) << number << ' ' << delegation;
                ++tried;
            }
        }
        EXPECT_GT(tried, 50);
    });
}

// Satellite panels, macros and the menu lead it to an object. What it remembers brings it back there.
TEST_P(KeyRow, IsLedToAnObject)
{
    work([&](peer::Mainframe&) {
        for (int delegation = CXBarPPGroup::KEYERS; delegation < CXBarPPGroup::PAUSES; ++delegation) {
            const TDelegation object = section().GetCdCoFromDelegation(delegation, CD_PP);
            EXPECT_EQ(section().GetDelegationFromCdCo(object), delegation);
            const bool isOfOwnMe = object.cd == CD_PP || object.cd == CD_PANEL;
            if (!isOfOwnMe || object.keyword == CKey::KeySource)
                continue;  // it keeps to the keyers of its M/E, and shows key signals while a key is held
            EXPECT_TRUE(section().SetDelegation(object));
            EXPECT_EQ(section().GetKeyDelegation(), delegation);
        }
        EXPECT_TRUE(section().SetDelegation(TDelegation{CD_AUX_BUS, 7}.onLevel(2)));
        EXPECT_EQ(section().GetKeyDelegation(), CXBarPPGroup::DESTINATION + 2);
        EXPECT_FALSE(section().SetDelegation({CD_INPUT, 7}));
    });
}

// The operator sees the keyer section turn to another keyer, and selects a source for that one.
TEST_P(KeyRow, ServesTheKeyerThatStandsInForTheChosenOne)
{
    work([&](peer::Mainframe& mainframe) {
        constexpr TCmdDestObj CHOSEN{CD_PP, LAST_KEYER};
        constexpr TCmdDestObj TRANSITION{CD_PP, CTransi::INSTANCE};
        const auto served = [] { return section().worksOn(key(20)).address(); };
        const auto serveAgain = [&] {
            press(MACRO_KEY);
            press(MACRO_KEY);
        };
        EXPECT_TRUE(CKeyGroup::GetInstance(0)->SetDelegation(CHOSEN));
        EXPECT_EQ(served(), CHOSEN);
        mainframe.set(TRANSITION, CTransi::Key4NonReturn, u8{0});
        look();
        serveAgain();
        EXPECT_EQ(served(), CKeyGroup::GetInstance(0)->worksOn(CKeyGroup::CHROMA).address());
        EXPECT_NE(served(), CHOSEN);
        mainframe.set(TRANSITION, CTransi::Key4NonReturn, u8{1});
        look();
        EXPECT_EQ(served(), CHOSEN);
    });
}

// On panels without a menu each row has keyers of its own, and the keys of program/preset can stand for any keyer.
TEST_F(KeysWithoutAMenu, ServeTheKeyerThatTheirSectionShows)
{
    work([&](peer::Mainframe& mainframe) {
        CKeyGroup& keyers = *CKeyGroup::GetInstance(0);
        const auto served = [] { return section().worksOn(key(20)).address(); };
        const auto shown = [&] { return keyers.worksOn(CKeyGroup::CHROMA).address(); };
        constexpr TCmdDestObj KEYER_OF_ME_1{CD_ME1, LAST_KEYER};
        constexpr Address CHOOSES_SECOND = 0x0217, NEXT_IS_KEY_2 = 0x0105;
        keyers.SetDelegation(KEYER_2);
        panelState().environment->enableDskDelegation = 1;
        panelState().environment->dskDelegation[1] = 3;  // the key of the second keyer is the third one's
        DelegateME(0, CD_PP);                            // which the row shows already
        press(NEXT_IS_KEY_2);
        EXPECT_EQ(shown(), KEYER_2) << "also without a key for it";
        EXPECT_EQ(served(), shown());

        panelState().environment->dskDelegation[1] = 11;
        keyers.SetDelegation(KEYER_OF_ME_1);
        EXPECT_EQ(served(), KEYER_OF_ME_1);
        mainframe.set({CD_ME1, CTransi::INSTANCE}, CTransi::Key4NonReturn, u8{0});
        look();
        EXPECT_NE(shown(), KEYER_OF_ME_1);
        EXPECT_EQ(served(), shown());

        panelState().environment->dskDelegation[1] = 16;  // of M/E 3, which the next mainframe lacks
        keyers.SetDelegation(KEYER_2);
        mainframe.hardware[HardwareOptions::MF_TYPE] = 2;
        mainframe.restart();
        EXPECT_TRUE(waitFor(12'000, [] { return !CSystem::GetInstance()->MEAvailable(CD_ME3); }));
        EXPECT_TRUE(mainframe.waitForPanel(6000));
        press(CHOOSES_SECOND);
        EXPECT_EQ(shown(), KEYER_2);
    });
}

TEST_F(KeysWithoutAMenu, StayOnTheLevelOfAKeySignalWhileItsSplitKeyIsHeld)
{
    constexpr Address CHOOSES_KEYER_2 = 0x0217, SPLIT_OF_ME_1 = 0x120E;
    work([&](peer::Mainframe& mainframe) {
        const auto level = [] { return int{section().GetBusRowLevel(KEY_ROW_1)}; };
        huntSourcesOf(KEYER_2, mainframe);
        look();
        for (const int next : {1, 0}) {  // the key for the third level leads back from there
            hold(SPLIT_KEY);
            press(CHOOSES_KEYER_2);
            press(SPLIT_OF_ME_1);
            EXPECT_EQ(level(), 2);
            press(next == 1 ? SECOND_LEVEL : SECOND_LEVEL + 1);
            EXPECT_EQ(level(), next) << "as after any level that is shown";
            release(SPLIT_KEY);
            EXPECT_EQ(level(), next);
        }
    });
}

// The hand is free for the source, whichever keyer is split.
TEST_F(KeysWithoutAMenu, LatchTheirShiftKeysWhileTheSplitKeyIsHeld)
{
    constexpr Address CHOOSES_KEYER_1 = 0x0216, CHOOSES_KEYER_2 = 0x0217;
    work([&](peer::Mainframe&) {
        TCpPersonalSettings& likes = *panelState().personal;
        likes.shiftButtonsPerBusRow = 1;
        likes.momentaryMode = 2;
        likes.busLevelDelAssignment[30] = TO_SECOND_LEVEL;
        for (const Address keyer : {CHOOSES_KEYER_1, CHOOSES_KEYER_2}) {
            press(keyer);
            hold(SPLIT_KEY);
            press(key(30));
            EXPECT_EQ(section().GetBusRowLevel(KEY_ROW_1), 1);
            press(key(20));
            EXPECT_EQ(section().GetBusRowLevel(KEY_ROW_1), 0);
            release(SPLIT_KEY);
        }
    });
}

TEST_P(KeyRow, SavesNoKeyerWhoseKeyIsLetGoWhileItPlaysMacros)
{
    work([&](peer::Mainframe& mainframe) {
        constexpr int TWO_SECONDS = 400;
        mainframe.set({CD_APPLICATION, 0}, CAppSettings::KeyMemoryAutoSave, u8(0));
        press(key(20));
        look();
        hold(key(20));
        press(MACRO_KEY);
        release(key(20));
        mainframe.takeCommands();
        taskDelay(TWO_SECONDS);
        EXPECT_EQ(mainframe.takeCommands(), "");
    });
}

TEST_P(KeyRow, ShiftsItsSources)
{
    work([&](peer::Mainframe& mainframe) {
        panelState().personal->shiftButtonsPerBusRow = 0;
        CAssign::GetInstance()->SetAssignment(CAssign::DEFAULT, 32 + 21, 9);
        press(SECOND_LEVEL);
        press(key(21));
        look();
        EXPECT_TRUE(isLit(SECOND_LEVEL));
        EXPECT_EQ(mainframe.takeCommands(), "set PP_KEY1 2 = " + input(21, 1) + " pressed\n");
        EXPECT_TRUE(isLit(key(21)));
        press(SECOND_LEVEL);
        look();
        EXPECT_FALSE(isLit(SECOND_LEVEL) || isLit(key(21)));
    });
}

TEST_P(KeyRow, ServesAnAuxBus)
{
    work([&](peer::Mainframe& mainframe) {
        section().SetMaKEMemoAuxDelegation(3);
        mainframe.takeCommands();
        press(key(20));
        look();
        EXPECT_EQ(nameOfUse(), "AUX3");
        EXPECT_EQ(mainframe.takeCommands(), "set AUXBUS3 1 = " + input(20, 0, CAssign::AUX + 2) + "\n");
        EXPECT_TRUE(isLit(key(20)) && isLit(MACRO_KEY));
        press(MACRO_KEY);
        look();
        EXPECT_FALSE(isLit(MACRO_KEY));
        EXPECT_EQ(nameOfUse(), "DSK1");
        hold(MACRO_KEY);
        EXPECT_EQ(nameOfUse(), "AUX?");
        section().SetMaKEMemoAuxDelegation(5);
        EXPECT_EQ(nameOfUse(), "AUX5");
        release(MACRO_KEY);
    });
}

TEST_P(KeyRow, PlaysMacros)
{
    work([&](peer::Mainframe&) {
        CMaKEMemo& macros = *CMaKEMemo::GetInstance();
        for (const int macro : {3, 3 + panelKeys().sources})
            io::writeWhole((CMaKEMemo::DIRECTORY + ('/' + macroFileName(macro))).c_str(), macroHead(macro, "Open"));
        macros.InitButtons();
        panelState().personal->shiftButtonsPerBusRow = panelState().personal->macroEditButtons = 0;
        const int first = 32 - panelKeys().sources;
        section().SetMaKEMemoAuxDelegation(Destination::MACROS);
        press(key(first + 3));
        look();
        EXPECT_EQ(macros.GetLastPlayButtonNo(), 3);
        EXPECT_EQ(section().ReadDisplay(key(first + 3), CXBarPPGroup::MACROS), cellOf("Open"));
        EXPECT_TRUE(isLit(key(first + 3)));
        panelState().maKE(0).inputLevel = panelState().maKE(0).displayLevel = 1;
        press(key(first + 3));
        EXPECT_EQ(macros.GetLastPlayButtonNo(), 3 + panelKeys().sources);
    });
}

// Whatever lies in the panel's memory after a restart, or comes from an effects memory: it is shown, and keys work.
TEST_P(KeyRow, WorksWithAnyMemory)
{
    work([&](peer::Mainframe&) {
        constexpr int SEED = 7, RUNS = 300;
        std::minstd_rand chance(SEED);
        CControlpanelState& state = panelState();
        const std::span<u8> bytes(reinterpret_cast<u8*>(&state.chosen), sizeof state.chosen);
        auto keys = frontPanel().fitted(electronics::Kind::key);
        std::erase_if(keys, [](Address any) { return any > 0xFF; });  // of other sections
        for (int run = 0; run < RUNS; ++run) {
            for (u8& byte : bytes)
                byte = chance() % 2 == 0 ? static_cast<u8>(chance() >> 8) : static_cast<u8>(chance() % 4);
            state.CheckStateOperational();
            state.chosen.meDelegation[0] = 0;
            std::ranges::fill(state.chosen.groupEnabled, u8{255});
            panelRouter().drawSections();
            const Address key = keys[chance() % keys.size()];
            for (const bool isPressed : {true, false})
                panelRouter().EvaluateButton(key, isPressed);
            taskDelay(1);
        }
        look();
        panelState().ClearStateOperational();
        press(key(20));
        look();
        EXPECT_TRUE(isLit(key(20)));
    });
}

// The macros have levels of their own, and keys for them.
TEST_P(KeyRow, ShiftsItsMacros)
{
    work([&](peer::Mainframe&) {
        TCpPersonalSettings& likes = *panelState().personal;
        likes.shiftButtonsPerBusRow = 1;
        likes.busLevelDelAssignment[30] = 0xF9;
        section().SetMaKEMemoAuxDelegation(Destination::MACROS);
        press(key(30));
        look();
        EXPECT_TRUE(isLit(key(30)));
        press(MACRO_KEY);
        look();
        EXPECT_FALSE(isLit(key(30)));
    });
}

// Some destinations have a name and no bus, and M/Es have no keyer 5. There is nothing to select, and while
// the menu assigns inputs, nothing to assign.
TEST_P(KeyRow, AsksNothingOfWhatIsntThere)
{
    work([&](peer::Mainframe& mainframe) {
        constexpr int M1F3 = 83, EXT1 = 89;
        constexpr u8 INPUT = 77;
        panelState().now.inputAssignmentCurrentInput = INPUT;
        panelState().personal->shiftButtonsPerBusRow = 1;
        panelState().personal->busLevelDelAssignment[30] = 0xFA;
        for (const bool isAssigning : {false, true}) {
            panelState().now.inputAssignmentActive = isAssigning;
            for (const int number : {M1F3, EXT1}) {
                section().SetMaKEMemoAuxDelegation(number);
                mainframe.takeCommands();
                press(key(20));
                EXPECT_EQ(mainframe.takeCommands().empty(), isAssigning || number == M1F3);
            }
            section().SetDelegation({CD_ME1, 0x24, CKey::FillSource});
            press(key(20));
            press(key(30));  // shifts the row all the same
        }
        EXPECT_NE(CAssign::GetInstance()->GetInput(CAssign::DEFAULT, 20), INPUT);
    });
}

// Only the key row changes over to key signals.
TEST_P(KeyRow, LeavesTheMainRowsTheirNamesWhileKeysAreSplit)
{
    work([&](peer::Mainframe&) {
        const std::string before = text(20);
        panelRouter().EvaluateButton(SPLIT_KEY, true);
        look();
        EXPECT_EQ(text(20), before);
        EXPECT_TRUE(CXBarPPGroup::keyers.has(section().GetKeyDelegation()));
        panelRouter().EvaluateButton(SPLIT_KEY, false);
    });
}

TEST_P(KeyRow, SelectsOutputsOfMesBesideRegisters)
{
    work([&](peer::Mainframe& mainframe) {
        constexpr Address ME_2 = 0x21;
        panelState().environment->xbarMemoEnabled[0] = panelState().chosen.xBarExtra[0] = 1;
        press(ME_2);
        EXPECT_EQ(mainframe.takeCommands(), "set CRSBAR_0 1 = 162 pressed\nset CRSBAR_0 1 = 162 released\n");
        look();
        EXPECT_TRUE(isLit(ME_2));
    });
}

class KeysOfTheKeyRow : public PanelStory {
protected:
    KeysOfTheKeyRow() : PanelStory(31) {}
};

TEST_F(KeysOfTheKeyRow, ChooseWhatItServes)
{
    constexpr Address KEYER_2 = 0xB1, KEYER_4 = 0xB3, AUX_2 = 0xB6, RECORDER_3 = 0xAD, PAGE = 0xBF, UTILITY = 0xB4;
    work([&](peer::Mainframe& mainframe) {
        const auto shows = [](Address key, const char* name) {
            press(key);
            look();
            EXPECT_TRUE(isLit(key)) << name;
            EXPECT_EQ(nameOfUse(), name);
        };
        shows(AUX_2, "AUX2");
        shows(PAGE, "AX21");
        EXPECT_TRUE(isLit(AUX_2));
        shows(RECORDER_3, "RAM6");
        press(PAGE);
        look();
        EXPECT_EQ(nameOfUse(), "RAM3");
        shows(UTILITY, "PPU1");
        shows(KEYER_2, "DSK2");
        EXPECT_FALSE(isLit(AUX_2) || isLit(PAGE) || isLit(UTILITY));
        mainframe.set({CD_PP, CTransi::INSTANCE}, CTransi::Key4NonReturn, u8{0});
        look();
        press(KEYER_4);
        look();
        EXPECT_EQ(nameOfUse(), "DSK2") << "a keyer that is out of use led to the first one";
    });
}

// The lamp beside the row stands for the bus that its keys work on, also after the row has changed its M/E.
TEST_F(KeysOfTheKeyRow, TellWhetherTheirBusIsOnAir)
{
    constexpr Address UTILITY = 0xB4, ON_AIR = 0xF8;
    constexpr int UTILITY_OF_ME1 = 81;
    work([&](peer::Mainframe&) {
        press(UTILITY);
        onAirSource(OF_ALL_MES, UTILITY_OF_ME1).isOnAir = true;
        for (const u8 me : {CD_PP, CD_ME1, CD_PP}) {
            DelegateME(0, me);
            look();
            EXPECT_EQ(isLit(ON_AIR), me == CD_ME1) << int{me};
        }
    });
}

// Who selects a recorder's picture chooses next what it records.
TEST_F(KeysOfTheKeyRow, ServeTheRecorderThatAMainBusShows)
{
    constexpr Address PROGRAM = 0x00;
    constexpr u8 RECORDER_2 = 138;
    setup.type = 0x71;  // one that has a recorder
    work([&](peer::Mainframe&) {
        CAssign::GetInstance()->SetAssignment(CAssign::DEFAULT, 18, RECORDER_2);
        for (const bool isWanted : {false, true}) {
            panelState().personal->xbarToAUXDelegationEnabled = isWanted;
            press(key(18));
            EXPECT_EQ(nameOfUse(), "DSK1") << "not for the fill of a keyer";
            press(PROGRAM + 18);
            EXPECT_EQ(nameOfUse(), isWanted ? "RAM2" : "DSK1");
        }
    });
}

// While its key is held, the row inserts pauses into the macro that is recorded. Then it serves the same as before.
TEST_F(KeysOfTheKeyRow, InsertPausesInBetween)
{
    constexpr Address AUX_2 = 0xB6, PAUSE = 0xAF;
    work([&](peer::Mainframe& mainframe) {
        press(AUX_2);
        mainframe.takeCommands();
        hold(PAUSE);
        look();
        EXPECT_EQ(text(key(4)), "0.5s");
        press(key(4));
        EXPECT_EQ(mainframe.takeCommands(), "");
        release(PAUSE);
        look();
        EXPECT_EQ(nameOfUse(), "AUX2");
    });
}

// The row goes to the level with the source of the keyer that is chosen, and comes back to that of its fill.
TEST_F(KeysOfTheKeyRow, GoToTheLevelOfAKeySignalOnlyWhileTheSplitKeyIsHeld)
{
    constexpr Address KEYER_1 = 0x0214, KEYER_2 = 0x0215;
    constexpr TCmdDestObj KEY_2{CD_PP, FIRST_KEYER + 1};
    work([&](peer::Mainframe& mainframe) {
        const auto level = [] { return int{CXBarPPGroup::GetInstance(0)->GetBusRowLevel(KEY_ROW_1)}; };
        huntSourcesOf(KEY_2, mainframe);
        look();
        EXPECT_EQ(level(), 0);
        hold(SPLIT_KEY);
        press(KEYER_2);
        EXPECT_EQ(level(), 2);
        press(KEYER_1);
        press(KEYER_2);
        EXPECT_EQ(level(), 2);
        release(SPLIT_KEY);
        EXPECT_EQ(level(), 1);
    });
}

// Also when the keyer was chosen with the split key held, and the keyer section has gone on to another M/E.
TEST_F(KeysOfTheKeyRow, SelectKeySignalsOnlyWhileTheSplitKeyIsHeld)
{
    constexpr Address KEYER_2 = 0x0215, MENU_ON_ME_1 = 0x5C08, MENU_ON_PP = 0x5C0B;
    work([&](peer::Mainframe& mainframe) {
        press(MENU_ON_ME_1);
        press(MENU_ON_PP);
        hold(SPLIT_KEY);
        press(KEYER_2);
        mainframe.takeCommands();
        press(key(20));
        EXPECT_NE(mainframe.takeCommands().find("set PP_KEY2 3 = "), std::string::npos);
        release(SPLIT_KEY);
        press(MENU_ON_ME_1);
        mainframe.takeCommands();
        press(key(21));
        EXPECT_NE(mainframe.takeCommands().find("set PP_KEY2 2 = "), std::string::npos);
    });
}

// A side panel may lead it to them while the keyer section works on another keyer.
TEST_F(KeysOfTheKeyRow, SelectTheKeySignalsThatASidePanelAsksFor)
{
    work([&](peer::Mainframe& mainframe) {
        EXPECT_TRUE(CAutoDelegation::DelegateToCrossbar({CD_PP, 0x21, CKey::KeySource}));
        mainframe.takeCommands();
        press(key(20));
        EXPECT_NE(mainframe.takeCommands().find("set PP_KEY2 3 = "), std::string::npos);
    });
}

// Further preset rows have a level of their own, and so has the key row, which goes on selecting what it serves.
TEST_P(KeyRow, KeepsItsNamesWithItsKeysWhenTheRowsOfKeyersChange)
{
    work([&](peer::Mainframe&) {
        const auto levels = [] {
            return std::pair{section().GetBusRowLevel(KEY_ROW_1), section().GetBusRowLevel(KEY_DISPLAY_ROW)};
        };
        panelState().environment->upkFunctions[0][29] = key_functions::KPR;
        press(SECOND_LEVEL);
        const auto before = levels();
        press(0xEF);
        EXPECT_EQ(levels().first, levels().second);
        press(0xEF);
        EXPECT_EQ(levels(), before);
    });
}
