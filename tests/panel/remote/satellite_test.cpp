// A satellite panel at work: it learns keys of the main panel, takes sources to air, and keeps what it has learned.

#include "com/core/tasks.h"
#include "com/core/text.h"
#include "com/model/transition.h"
#include "com/network/attach.h"
#include "panel/areas/bus_rows/bus_rows.h"
#include "panel/areas/keypad/keypad.h"
#include "panel/remote/satellite_panel.h"
#include "panel/state/panel_state.h"
#include "tests/com/remote/remote_services.h"
#include "tests/panel/story.h"

#include <set>

namespace {

constexpr TCmdDestObj SATELLITE{CD_SATELLITE_PANEL, 1};
constexpr Address PROGRAM_KEY = 0x1016;

// Groups of twelve buttons; the last two of the second group are the learn keys. It may ask for its lamps and displays
// with whatever it says.
class Satellite {
public:
    enum Asking : bool { SELDOM, ALWAYS };

    explicit Satellite(u8 newGroups = 2, u8 newDisplays = 4, Asking newAsking = SELDOM)
        : services(RemoteServices::RUNNING), groups(newGroups), displays(newDisplays), asking(newAsking)
    {
        set(CSatPanel::Type, {0, 0, 4, 's', 'a', 't', '1'});
        set(CSatPanel::Port, {1});
        services.start();
        answer();
    }

    void press(u8 group, u8 button)
    {
        say({'P', group, button});
        say({'R', group, button});
    }
    void toggleLearnMode()
    {
        say({'P', 1, 10});
        say({'P', 1, 11});
        say({'R', 1, 10});
        say({'R', 1, 11});
    }
    void say(const std::vector<u8>& message)
    {
        tell(message);
        answer();
    }
    bool isLit(std::size_t group, std::size_t button)
    {
        answer();
        return group * 2 + button / 8 < lamps.size() && (lamps[group * 2 + button / 8] >> button % 8 & 1) != 0;
    }

    std::set<u8> takeWritten()  // the groups that have got a new text in one of their displays
    {
        answer();
        return std::exchange(written, {});
    }

    static void start(const std::string& script)
    {
        std::vector<u8> data;
        putText(data, script);
        set(CSatPanel::StartMacro, data);
    }
    static void set(u8 kw, const std::vector<u8>& data)
    {
        const ModelLock model;
        CCommandSender sender;
        sender.New(AC_SET_ABSOLUTE, SATELLITE, kw);
        sender.Append(std::span<const u8>(data));
        sender.DoSend(TO_SELF);
    }

    int questions = 0;
    std::vector<u8> texts;  // of all displays

private:
    void tell(const std::vector<u8>& message)
    {
        services.send({.session = 1, .type = 64}, message);
        if (asking == ALWAYS)
            services.send({.session = 1, .type = 64}, {'*'});
    }
    void answer()
    {
        for (auto messages = services.serve(); !messages.empty(); messages = services.serve())
            for (const HapMessage& message : messages) {
                const std::vector<u8>& data = message.parameters;
                const std::string_view asked = "gbadfw";
                if (data.size() == 2 && asked.find(static_cast<char>(data[0])) != asked.npos) {
                    constexpr int FAR_TOO_MANY = 100;
                    ASSERT_LT(++questions, FAR_TOO_MANY);
                    const u8 counts[] = {groups, 12, displays, 2, 1};
                    std::vector<u8> reply{data[0], 1};
                    if (data[0] == 'w')
                        reply.insert(reply.end(), {10, 11, 1});
                    else
                        reply.push_back(counts[asked.find(static_cast<char>(data[0]))]);
                    tell(reply);
                } else if (data.size() > 3 && data[0] == 't' && data[1] == 0xFF) {
                    texts = data;
                } else if (data.size() > 3 && data[0] == 't') {
                    written.insert(data[1]);
                } else if (data[0] == 'l') {
                    lamps.assign(data.begin() + 4, data.end());
                }
            }
    }

    RemoteServices services;
    const u8 groups, displays;
    const Asking asking;
    std::vector<u8> lamps;
    std::set<u8> written;
};

class SatelliteStory : public PanelStory {
protected:
    static constexpr int START_TICKS = 1100, CYCLE = 25;

    SatelliteStory() : PanelStory(16) {}

    static void teach(Satellite& satellite, u8 group, u8 button, Address key)
    {
        satellite.toggleLearnMode();
        satellite.say({'P', group, button});
        press(key);
        satellite.say({'R', group, button});
        satellite.toggleLearnMode();
    }

    static std::string ask(const std::string& line)
    {
        std::string answer;
        EXPECT_EQ(shellCall(line.c_str(), &answer), OK);
        return answer;
    }
};

}  // namespace

TEST_F(SatelliteStory, LearnsAKeyAndTakesItsSourceToAir)
{
    work([&](peer::Mainframe& mainframe) {
        press(PROGRAM_KEY);
        const std::string wanted = mainframe.takeCommands();
        ASSERT_NE(wanted, "");
        Satellite satellite;
        taskDelay(START_TICKS);
        satellite.press(0, 3);
        EXPECT_EQ(mainframe.takeCommands(), "") << "it has learned nothing yet";

        teach(satellite, 0, 3, PROGRAM_KEY);
        press(PROGRAM_KEY + 1);  // something else is on air
        mainframe.takeCommands();

        satellite.press(0, 3);
        taskDelay(CYCLE);
        EXPECT_TRUE(mainframe.takeCommands().ends_with(wanted));
        EXPECT_TRUE(isLit(PROGRAM_KEY));
        EXPECT_TRUE(satellite.isLit(0, 3)) << "the mainframe has answered, so its lamp is lit there as well";
        press(PROGRAM_KEY + 1);
        taskDelay(CYCLE);
        EXPECT_FALSE(satellite.isLit(0, 3));

        // What it has learned is kept in a file, and comes back from there.
        EXPECT_EQ(ask("SatPanelSaveLearned \"user001.sat\", \"Studio 1\""), "1 (0x1)");
        const auto hasLearned = [&] {
            taskDelay(2 * CYCLE);
            mainframe.takeCommands();
            satellite.press(0, 3);
            return mainframe.takeCommands().ends_with(wanted);
        };
        const std::string saved = "/appdisk/satpanel/user001.sat", elsewhere = "/ramdisk/studio.sat";
        std::string script;
        EXPECT_EQ(io::readWhole(saved.c_str(), script), OK);
        EXPECT_EQ(io::writeWhole(elsewhere.c_str(), script), OK);
        shellCall("SatPanelUnLearnAll");
        EXPECT_FALSE(hasLearned());
        satellite.start(elsewhere);
        EXPECT_FALSE(hasLearned()) << "a message names the scripts of the panel alone";
        satellite.start(saved);
        EXPECT_TRUE(hasLearned());

        // The shell loads any file.
        shellCall("SatPanelUnLearnAll");
        EXPECT_EQ(ask("SatPanelLoadLearned \"" + elsewhere + '"'), "1 (0x1)");
        EXPECT_TRUE(hasLearned());
        for (const auto& [length, answer] : {std::pair{199, "1 (0x1)"}, {200, "0 (0x0)"}})
            EXPECT_EQ(ask("SatPanelLoadLearned \"" + std::string(length, 'x') + '"'), answer);

        // A file without end is no script.
        const std::string endless = "SatPanelUnLearnAll\n" + std::string(2'000'000, '#');
        EXPECT_EQ(io::writeWhole("/appdisk/satpanel/x.sat", endless), OK);
        EXPECT_EQ(ask("SatPanelLoadLearned \"/appdisk/satpanel/x.sat\""), "1 (0x1)");
        EXPECT_TRUE(hasLearned());
    });
}

// Keys that are held together belong to one panel.
TEST_F(SatelliteStory, ChoosesABankWithTwoKeysOfTheSatellite)
{
    work([&](peer::Mainframe& mainframe) {
        using Pad = CExtraGroup;
        constexpr Address KEYPAD = 0x0300;
        constexpr u8 BANK = 3, DIGIT = 4;
        Pad::GetInstance(0)->enter(Pad::ME_MEMORY);
        const auto isInBank = [] { return Pad::GetInstance(0)->GetLamp(Pad::BANK, Pad::ME_MEMORY) != Dark; };
        Satellite satellite;
        teach(satellite, 0, BANK, KEYPAD + Pad::BANK);
        teach(satellite, 0, DIGIT, KEYPAD + 4);
        taskDelay(START_TICKS);
        mainframe.takeCommands();

        satellite.say({'P', 0, BANK});
        EXPECT_FALSE(isInBank());
        satellite.press(0, DIGIT);
        satellite.say({'R', 0, BANK});
        EXPECT_TRUE(isInBank());
        EXPECT_TRUE(mainframe.takeCommands().ends_with("set PP_MEMO 1 = 01 2c\n")) << "bank 4";
    });
}

// The operator holds a duration key of the panel. Only when that of the satellite is held as long, the M/E is copied.
TEST_F(SatelliteStory, CopiesNothingAfterATap)
{
    work([&](peer::Mainframe& mainframe) {
        constexpr Address DURATION = 0x010D, OF_LAST_ROW = 0x310D;
        constexpr int TWO_SECONDS = 400;
        panelState().personal->fastCopyEnabled = 1;
        Satellite satellite;
        teach(satellite, 0, 3, OF_LAST_ROW);
        taskDelay(START_TICKS);
        mainframe.takeCommands();

        hold(DURATION);
        satellite.press(0, 3);
        taskDelay(TWO_SECONDS + CYCLE);
        EXPECT_EQ(mainframe.takeCommands(), "");
        satellite.say({'P', 0, 3});
        taskDelay(TWO_SECONDS + CYCLE);
        EXPECT_NE(mainframe.takeCommands(), "");
    });
}

TEST_F(SatelliteStory, TakesASourceToTwoBusesAtOnce)
{
    work([&](peer::Mainframe& mainframe) {
        constexpr Address SOURCE = 0x4005, BUSES[] = {0x4032, 0x4034};
        Satellite satellite;
        for (const u8 button : {3, 4}) {
            press(BUSES[button - 3]);
            teach(satellite, 0, button, SOURCE);
        }
        taskDelay(START_TICKS);
        mainframe.takeCommands();
        for (const u8 button : {3, 4, 4})
            satellite.say({'P', 0, button});
        EXPECT_EQ(mainframe.takeCommands(), "set AUXBUS1 1 = 5\nset AUXBUS2 1 = 5\n") << "the second contact bounces";
    });
}

// The keypad's keys do something else in each mode. One that was learned while a number was entered does nothing alone.
TEST_F(SatelliteStory, DoesWhatTheKeypadsKeyDidWhenItWasLearned)
{
    using Pad = CExtraGroup;
    constexpr Address KEYPAD = 0x0300;
    constexpr u8 PLAY = 6, OF_PLAYER = 3, OF_DURATION = 4;
    constexpr TCmdDestObj PLAYER_1{CD_RECORDER, 1};
    work([&](peer::Mainframe& mainframe) {
        Pad& keypad = *Pad::GetInstance(0);
        Satellite satellite;
        keypad.enter(Pad::PLAYERS);
        teach(satellite, 0, OF_PLAYER, KEYPAD + PLAY);
        keypad.SetTransDur(Pad::durationOf(CD_PP, 0));
        teach(satellite, 0, OF_DURATION, KEYPAD + PLAY);
        taskDelay(START_TICKS);
        for (const Pad::Mode mode : {Pad::EFFECTS, Pad::PLAYERS, Pad::ME_MEMORY}) {
            keypad.enter(mode);
            const std::string before = line();
            stopMachines(mainframe);
            look();
            mainframe.takeCommands();
            satellite.press(0, OF_PLAYER);
            look();
            EXPECT_EQ(CDataBase::GetInstance()->GetEntryMsgTarget(PLAYER_1)->value(CVqVtrDev::TapeMotion), TAPE_PLAY);
            mainframe.takeCommands();
            satellite.press(0, OF_DURATION);
            EXPECT_EQ(mainframe.takeCommands(), "");
            if (mode != Pad::PLAYERS) {
                EXPECT_EQ(line(), before);
            }
        }
        keypad.SetTransDur(Pad::durationOf(CD_PP, 0));
        satellite.press(0, OF_DURATION);
        EXPECT_EQ(mainframe.takeCommands(), "set PP_TRANSI 10[0] = 6\n");
    });
}

TEST_F(SatelliteStory, WorksAsInTheApplicationThatWasLoadedLast)
{
    work([&](peer::Mainframe&) {
        const char *const server = setup.address, *const stored = "/appli/cp1/";
        Satellite satellite;
        CSatPanel& panel = *CSatPanel::find();
        teach(satellite, 0, 3, PROGRAM_KEY);
        ask("SatPanelSaveLearned \"user001.sat\", \"Studio 1\"");
        EXPECT_EQ(panel.SaveApplicationFiles(0, server, stored), OK);
        teach(satellite, 0, 3, PROGRAM_KEY + 1);
        ask("SatPanelSaveLearned \"user001.sat\", \"Studio 2\"");

        taskDelay(START_TICKS);
        EXPECT_EQ(io::Descriptor(panel.LoadApplicationFiles(0, server, stored)).close(), OK);
        panel.ApplicationFilesLoaded();
        taskDelay(2 * CYCLE);
        satellite.press(0, 3);
        look();
        EXPECT_TRUE(isLit(PROGRAM_KEY));
    });
}

// What was pressed in vain must not go to air later.
TEST_F(SatelliteStory, IsNotHeardWhileThePanelConnects)
{
    work([&](peer::Mainframe&) {
        Satellite satellite;
        teach(satellite, 0, 3, PROGRAM_KEY);
        press(PROGRAM_KEY + 1);
        {
            const ModelLock lock;
            CInitPhase::GetInstance()->RestartPanelRequest();
        }
        taskDelay(TOUCH_TICKS);
        satellite.press(0, 3);
        ASSERT_NE(operationPhase, OP_NORMAL);
        ASSERT_TRUE(waitFor(2000, [] { return operationPhase == OP_NORMAL; }));
        look();
        EXPECT_TRUE(isLit(PROGRAM_KEY + 1));
        satellite.press(0, 3);
        look();
        EXPECT_TRUE(isLit(PROGRAM_KEY));
    });
}

// Of the panel or of a satellite: a row is shifted only while its key is held.
TEST_F(SatelliteStory, AShiftKeyMayBeLetGoWhileThePanelConnects)
{
    work([&](peer::Mainframe&) {
        constexpr Address SHIFT = 0x001F;
        TCpPersonalSettings& likes = *panelState().personal;
        Satellite satellite;
        teach(satellite, 0, 3, SHIFT);
        likes.shiftButtonsPerBusRow = likes.momentaryMode = 1;
        likes.busLevelDelAssignment[SHIFT] = 0xF9;
        const auto level = [] { return int{CXBarGroup::GetInstance(0)->GetBusRowLevel(PROGRAM_ROW)}; };
        const auto touch = [&](bool isOfSatellite, bool isPressed) {
            if (isOfSatellite)
                satellite.say({isPressed ? u8{'P'} : u8{'R'}, 0, 3});
            else
                isPressed ? hold(SHIFT) : release(SHIFT);
        };
        for (const bool isOfSatellite : {false, true}) {
            touch(isOfSatellite, true);
            EXPECT_EQ(level(), 1);
            {
                const ModelLock lock;
                CInitPhase::GetInstance()->RestartPanelRequest();
            }
            taskDelay(TOUCH_TICKS);
            touch(isOfSatellite, false);
            ASSERT_NE(operationPhase, OP_NORMAL);
            ASSERT_TRUE(waitFor(2000, [] { return operationPhase == OP_NORMAL; }));
            EXPECT_EQ(level(), 0);
        }
    });
}

// When a button is released, it may show another page than when it was pressed, or teach.
TEST_F(SatelliteStory, LetsGoOfWhatWasPressed)
{
    work([&](peer::Mainframe&) {
        constexpr Address BANK = 0x0300 + CExtraGroup::BANK;
        CExtraGroup::GetInstance(0)->enter(CExtraGroup::ME_MEMORY);
        Satellite satellite;
        teach(satellite, 1, 3, BANK);
        CSatProtIfc& map = CSatPanel::find()->map();
        map.SetExtButtonNum(1);
        SatElement& toExtension = *map.at(SAT_BUTTONS, 0, 5);
        toExtension.toggle = SAT_PAGE;
        toExtension.subGroup[0] = 1;
        toExtension.toGroup[0] = 2;
        const auto isHeld = [object = map.at(SAT_BUTTONS, 1, 3)->object] { return CSatPanel::isHeld(BANK, object); };
        satellite.say({'P', 1, 3});
        EXPECT_TRUE(isHeld());
        satellite.toggleLearnMode();
        EXPECT_FALSE(isHeld());
        satellite.say({'R', 1, 3});
        satellite.toggleLearnMode();

        taskDelay(TOUCH_TICKS);
        SatElement& ofItsOwnGroup = *map.at(SAT_BUTTONS, 1, 5);
        ofItsOwnGroup = toExtension;
        ofItsOwnGroup.toggle = SAT_PAGE_WHILE_HELD;
        satellite.say({'P', 1, 5});
        EXPECT_EQ(map.shown(SAT_BUTTONS, 1, 3), map.at(SAT_BUTTONS, 2, 3));
        satellite.say({'R', 1, 5});
        EXPECT_EQ(map.shown(SAT_BUTTONS, 1, 3), map.at(SAT_BUTTONS, 1, 3));

        satellite.say({'P', 1, 3});
        satellite.press(0, 5);
        EXPECT_TRUE(isHeld());
        satellite.say({'R', 1, 3});
        EXPECT_FALSE(isHeld());
        EXPECT_NE(map.shown(SAT_BUTTONS, 1, 3), map.at(SAT_BUTTONS, 1, 3));
    });
}

// It asks for its lamps when it likes: that ends no lesson, lets go of nothing, and brings no new questions. But when
// it is unplugged, the panel never hears that a button is let go.
TEST_F(SatelliteStory, MayAskForItsLampsAtAnyTime)
{
    work([&](peer::Mainframe&) {
        constexpr int A_MINUTE = 12000;
        Satellite satellite(2, 4, Satellite::ALWAYS);
        taskDelay(START_TICKS);
        const int questions = satellite.questions;
        teach(satellite, 0, 3, PROGRAM_KEY);
        press(PROGRAM_KEY + 1);
        satellite.say({'P', 0, 3});
        EXPECT_EQ(satellite.questions, questions);
        EXPECT_TRUE(isLit(PROGRAM_KEY));
        const auto isHeld = [object = CSatPanel::find()->map().at(SAT_BUTTONS, 0, 3)->object] {
            return CSatPanel::isHeld(PROGRAM_KEY, object);
        };
        EXPECT_TRUE(isHeld());
        taskDelay(A_MINUTE + CYCLE);
        EXPECT_FALSE(isHeld());
    });
}

// A key of the satellite tells as much as that of the panel: it is lit while all fades to black, and blinks when all is.
TEST_F(SatelliteStory, BlinksAsThePanelDoes)
{
    work([&](peer::Mainframe&) {
        constexpr Address FADE = 0x5501;
        Satellite satellite;
        teach(satellite, 0, 3, FADE);
        taskDelay(START_TICKS);
        const CTransi* const transition = CDataBase::GetInstance()->GetEntry({CD_PP, CTransi::INSTANCE});
        TTransi& state = transition->record<TTransi>();
        const auto blinks = [&] {
            taskDelay(2 * CYCLE);
            const bool first = satellite.isLit(0, 3);
            return waitFor(sysClkRateGet(), [&] { return satellite.isLit(0, 3) != first; });
        };
        state.countdown[VC_FTB] = 25;
        EXPECT_FALSE(blinks());
        EXPECT_TRUE(satellite.isLit(0, 3));
        state.countdown[VC_FTB] = 0;
        state.videoComponentAmount[VC_FTB] = VC_AMOUNT_MAX;
        EXPECT_TRUE(blinks());
    });
}

// Two groups may show the same page. When a source gets another name, both say so.
TEST_F(SatelliteStory, HasTheSameNamesWhereverAPageIsShown)
{
    work([&](peer::Mainframe&) {
        constexpr u8 PAGE = 3;
        Satellite satellite(PAGE);
        teach(satellite, 0, 3, PROGRAM_KEY);
        taskDelay(START_TICKS);
        CSatProtIfc& map = CSatPanel::find()->map();
        map.SetExtButtonNum(1);
        SatElement& toPage = *map.at(SAT_BUTTONS, 0, 5);
        toPage.toggle = SAT_PAGE;
        toPage.subGroup = {1, 2};
        toPage.toGroup = {PAGE, PAGE};
        satellite.press(0, 5);
        taskDelay(CYCLE);
        satellite.takeWritten();
        SatElement& name = *map.at(SAT_DISPLAYS, PAGE, 0);
        name = {.address = PROGRAM_KEY, .object = map.at(SAT_BUTTONS, 0, 3)->object};
        taskDelay(CYCLE);
        EXPECT_EQ(satellite.takeWritten(), (std::set<u8>{1, 2}));
    });
}

TEST_F(SatelliteStory, GetsAsManyTextsAsFitInAMessageAndAllGroups)
{
    work([&](peer::Mainframe&) {
        constexpr u8 GROUPS = 4, DISPLAYS = 16;
        Satellite satellite(GROUPS, DISPLAYS);
        for (u8 group = 0; group < GROUPS; ++group)
            for (u8 display = 0; display < DISPLAYS; ++display)
                CSatPanel::find()->map().shown(SAT_DISPLAYS, group, display)->text = {'T', 'E', 'X', 'T'};
        satellite.say({'*'});
        const std::vector<u8>& texts = satellite.texts;
        EXPECT_LE(texts.size(), 255u);
        std::size_t at = 3, count = 0;
        for (u8 group = 0; group < GROUPS; ++group) {
            ASSERT_LT(at, texts.size());
            EXPECT_EQ(texts[at++], group);
            for (; at < texts.size() && texts[at] != '@'; at += 5)
                ++count;
            ++at;
        }
        EXPECT_EQ(at + 1, texts.size());
        EXPECT_EQ(count, 48u);
    });
}

// A button leads two groups to other pages while it is held.
TEST(SatelliteMap, ShowsAnotherPageWhileAButtonIsHeld)
{
    CSatProtIfc map;
    for (const auto& [item, answer] : std::initializer_list<std::pair<char, std::vector<u8>>>{
             {'g', {3}}, {'b', {12}}, {'a', {4}}, {'d', {2}}, {'f', {1}}, {'w', {10, 11, 1}}}) {
        EXPECT_EQ(map.nextQuestion(), item);
        map.configure(item, std::vector<u8>{0});
        EXPECT_EQ(map.nextQuestion(), item) << "none is no answer";
        map.configure(item, answer);
    }
    EXPECT_EQ(map.nextQuestion(), 0);
    EXPECT_TRUE(map.takeIsNew());
    map.SetExtButtonNum(2);
    SatElement& lever = *map.at(SAT_BUTTONS, 0, 5);
    lever.toggle = SAT_PAGE_WHILE_HELD;
    lever.subGroup[0] = 1;
    lever.subGroup[1] = 2;
    lever.toGroup[0] = 3;  // the extension pages
    lever.toGroup[1] = 4;
    const auto isShown = [&map](int group, int page) {
        return map.shown(SAT_BUTTONS, group, 0) == map.at(SAT_BUTTONS, page, 0) &&
               map.shown(SAT_DISPLAYS, group, 0) == map.at(SAT_DISPLAYS, page, 0);
    };
    EXPECT_TRUE(isShown(1, 1) && isShown(2, 2));
    map.SetDelegation(lever, {0, 5}, true);
    EXPECT_TRUE(isShown(1, 3) && isShown(2, 4));
    map.SetDelegation(lever, {0, 5}, false);
    EXPECT_TRUE(isShown(1, 1) && isShown(2, 2));
    EXPECT_TRUE(lever.isLit);

    // It tells once more what it has. Then another one does.
    const auto answer = [&map](u8 buttons) {
        for (const auto& [item, count] : {std::pair{'g', u8{3}}, {'b', buttons}, {'a', u8{4}}})
            map.configure(item, std::vector<u8>{count});
        return map.takeIsNew();
    };
    EXPECT_FALSE(answer(12));
    EXPECT_EQ(map.at(SAT_BUTTONS, 0, 5)->toGroup[0], 3);
    EXPECT_TRUE(answer(16));
    EXPECT_EQ(map.at(SAT_BUTTONS, 0, 5)->toGroup[0], SatElement::NONE);
}

// Slowly, a digipot tells each step by itself.
TEST(SatelliteMap, LearnsDigipotsInEitherOrder)
{
    constexpr unsigned FIRST = 0x0200;
    for (const bool isSlow : {false, true}) {
        CSatProtIfc map;
        for (const auto& [item, answer] : std::initializer_list<std::pair<char, std::vector<u8>>>{
                 {'g', {1}}, {'b', {12}}, {'a', {4}}, {'d', {4}}, {'f', {1}}, {'w', {10, 11, 0}}})
            map.configure(item, answer);
        const auto turn = [&](auto touch) {
            for (const int way : {1, -1, -1})  // and back, further than it came
                for (int step = 0; step < (isSlow ? 3 : 1); ++step)
                    touch(way * (isSlow ? 1 : 3));
        };
        const auto turnHere = [&](u8 digipot) {
            turn([&](int steps) { map.touchHere(SAT_DIGIPOTS, {0, digipot}, steps); });
        };
        const auto turnThere = [&](u8 digipot) {
            turn([&](int steps) { map.touchThere(SAT_DIGIPOTS, FIRST + digipot, {}, steps); });
        };
        for (const u8 key : {10, 11})
            map.pressLearnKey({0, key}, true);
        for (u8 digipot = 0; digipot < 4; ++digipot) {
            const bool isHereFirst = digipot % 3 == 0;
            isHereFirst ? turnHere(digipot) : turnThere(digipot);
            map.touchThere(SAT_DIGIPOTS, FIRST + 9, {}, 1);  // trembles
            isHereFirst ? turnThere(digipot) : turnHere(digipot);
        }
        for (u8 digipot = 0; digipot < 4; ++digipot)
            EXPECT_EQ(map.at(SAT_DIGIPOTS, 0, digipot)->address, FIRST + digipot) << isSlow;
    }
}

TEST(SatelliteMap, KnowsTheDisplayOfAKey)
{
    constexpr int NONE = -1;
    // clang-format off
    for (const auto& [address, display] : std::initializer_list<std::pair<unsigned, int>>{
             {0x10C5, 0x1005}, {0x2085, 0x2005}, {0x3201, 0x3201}, {0x0085, 0x0085}, {0x0100, NONE}, {0x10A0, NONE},
             {0x4020, NONE}, {0x4010, 0x4010}, {0x5000, NONE}})
        EXPECT_EQ(relatedDisplay(address) ? int{*relatedDisplay(address)} : NONE, display) << std::hex << address;
}
// clang-format on
