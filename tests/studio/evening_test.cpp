// An evening in the studio. The panel with its touch screen, a satellite panel and an aux panel works on a live programme
// while a second panel does, too; the network loses and confuses what goes to the mainframe. The mainframe restarts once,
// and once the panel has no power. Whatever has happened: the panel shows what the mainframe holds, nothing is lost that
// was confirmed, and the error log tells of nothing else.
//
//     ./test -R Evening/                           ten minutes of programme with 20 operators
//     SEEDS=2000 MINUTES=120 ./test -R Evening/    two hours with 2000 of them

#include "com/core/database.h"
#include "com/core/tasks.h"
#include "com/memory/memory.h"
#include "com/model/crossbar.h"
#include "com/network/attach.h"
#include "com/remote/aux_panel.h"
#include "com/system/system.h"
#include "com/tally/gpi.h"
#include "menu/pages/home/home.h"
#include "panel/areas/on_air.h"
#include "panel/remote/satellite_panel.h"
#include "peers/devices/bus.h"
#include "peers/devices/device.h"
#include "platform/board/outside.h"
#include "platform/graphics/screen.h"
#include "tests/frameworkStep2/line.h"
#include "tests/menu/hand.h"
#include "tests/panel/random_hands.h"
#include "tests/panel/values.h"
#include "tests/places.h"
#include "tests/studio/error_log.h"
#include "tests/studio/outliving.h"
#include "tests/studio/production.h"
#include "tests/studio/second_panel.h"
#include "tests/ticks.h"

#include <sstream>

namespace {

constexpr int OPERATORS = 20;

// Of the touch screen, what an operator has open during a programme.
constexpr int PAGES[] = {MID_HOME,        MID_AUX,          MID_YUV_CORR_BUS, MID_EMEM_TIMELINE, MID_KEY_MODE,
                         MID_KEY_MASK,    MID_KEY_MATTES,   MID_ME,           MID_ME_MAIN,       MID_ME_WIPE_TRANS,
                         MID_BGND_MATTES, MID_SCALARS,      MID_WIPES,        MID_ROUTER,        MID_DPM_TRANSFORM,
                         MID_DPM_GLOW,    MID_MP_CLIPS_PLAY};

class Evening : public RandomHands {
protected:
    static constexpr int WITH_TOUCH_SCREEN = 30;
    static constexpr u8 HD = 0x84;

    explicit Evening(unsigned seed) : RandomHands(WITH_TOUCH_SCREEN, seed)
    {
        setup.type = HD;
        setup.disk = folder + "/disk";
        std::filesystem::create_directory(setup.disk);
        lan = {.seed = seed,
               .mostDelayTicks = 3,
               .lostOf1000 = 10,
               .doubledOf1000 = 10,
               .swappedOf1000 = 10,
               .sparedBoard = 0};
        for (const char* const file : {"appli/devices.1", "drv/line.1"}) {
            const std::filesystem::path installed = folder + "/flash1/" + file;
            std::filesystem::create_directories(installed.parent_path());
            std::filesystem::copy_file(std::filesystem::path(PROTOCOL_MODULES) / file, installed);
        }
        std::ofstream(folder + "/flash1/envir_cp.ini")
            << "[SATPANEL1]\nType = serial\nPort = 1\n[AUXCP_CP1]\nType = bus\nPort = 2\nMpkAddr = 1020304\n";
    }

    void TestBody() override {}

    void firstHalf(int ticks);
    void secondHalf(int ticks);
    void nextMorning(const char* who);

private:
    struct Studio {
        explicit Studio(const char* mainframe) : colleague(mainframe) {}
        device::Satellite satellite{{}, 7};
        device::Bus bus;
        device::BusPanel& auxPanel = bus.plug(0x01020304);
        Line<device::Satellite> first{1, satellite};
        Line<device::Bus> second{2, bus};
        SecondPanel colleague;
    };

    void openTheStudio();
    void operate(peer::Mainframe& mainframe, Studio& studio, int ticks);
    void touchTheScreen();
    void workOnASection();
    void changeProduction();
    void useDevices(Studio& studio);
    void workElsewhere(SecondPanel& colleague);
    static void parkLevers();
    static void expectNoRiddles() { EXPECT_EQ(riddlesIn(io::hostPath("/ramdisk/error.log")), ""); }

    static bool isOfBuses(Address lamp);
    std::string saved;  // the last production
    const std::string kept = folder + "/mainframe.kept", seen = folder + "/seen.txt";
};

// What kind the mainframe is may have been lost on its way. The panel asks once more.
void Evening::openTheStudio()
{
    ASSERT_TRUE(waitFor(MINUTE, [] { return operationPhase == OP_NORMAL && CSystem::GetInstance()->IsNorvexVO_DI(); }));
    std::filesystem::copy(PICTURES, io::hostPath("/flash"), std::filesystem::copy_options::overwrite_existing);
    shellCall("BelvaneMenu");
    ASSERT_TRUE(hand::waitFor("Home"));
    shellCall("RseStart 0");
    production::plugStick(folder);
    lookAround();
    onAirSource(CD_PP, 1).isOnAir = true;
}

void Evening::touchTheScreen()
{
    CYMenuHome& home = *CYMenuHome::GetInstance();
    const int page = home.GetCurrentDlgID();
    if (oneOf(40) || std::ranges::find(PAGES, page) == std::end(PAGES))
        return home.GotoDialogDelayed(any(PAGES));
    constexpr unsigned WIDTH = 640, HEIGHT = 480;
    screen::touch(static_cast<int>(chance() % WIDTH), static_cast<int>(chance() % HEIGHT));
    taskDelay(static_cast<int>(1 + chance() % 20));
    screen::lift();
}

// What takes several keys of one section: a memory, macro or effect on the keypad, a machine, a source for an aux bus.
void Evening::workOnASection()
{
    constexpr Address KEYPADS[] = {0x0300, 0x1300}, MACHINES = 0x5400, AUX_BUSES = 0x4000;
    const Address section = any(std::array{KEYPADS[0], KEYPADS[1], MACHINES, AUX_BUSES});
    std::vector<Address> itsKeys;
    std::ranges::copy_if(keys, std::back_inserter(itsKeys), [=](Address key) { return (key & 0xFF00) == section; });
    for (unsigned left = 2 + chance() % 8; left > 0 && !itsKeys.empty(); --left)
        press(any(itsKeys));
}

// The present application is saved on a stick, and one that was saved before is loaded.
void Evening::changeProduction()
{
    constexpr const char* NAMES[] = {"NEWS", "SPORT", "GALA"};
    if (!CInitPhase::GetInstance()->IsSystemRunning())
        return;
    saved = NAMES[chance() % std::size(NAMES)];
    EXPECT_EQ(production::save(saved), "");
    const auto all = production::all();
    EXPECT_TRUE(std::ranges::count(all, saved)) << saved;
    if (!all.empty()) {
        EXPECT_EQ(production::load(any(all)), "");
    }
}

void Evening::useDevices(Studio& studio)
{
    const u8 key = static_cast<u8>(chance() % 22);  // without those for learning
    oneOf(2) ? studio.satellite.press(0, key) : studio.satellite.release(0, key);
    studio.auxPanel.press(key, oneOf(2));
    if (oneOf(20))
        studio.satellite.toggleLearning();
    if (oneOf(20))
        studio.first.isCut = !studio.first.isCut;
    if (oneOf(20))
        studio.auxPanel.isOff = !studio.auxPanel.isOff;
}

void Evening::workElsewhere(SecondPanel& colleague)
{
    constexpr TCmdDestObj CONTACT{CD_GPI, 1};
    constexpr u16 ALL_OBJECTS = 0xFFFE;
    const TCmdDestObj crossbar{static_cast<u8>(chance() % 4), 1};
    colleague.say(AC_SET_ABSOLUTE, crossbar, oneOf(2) ? CCrossbar::SetProgram : CCrossbar::SetPreset,
                  u32(1 + chance() % 20));
    if (oneOf(10))
        colleague.say(AC_EVENT, CONTACT, CGPI::Trigger, u8{1});
    if (oneOf(5))
        colleague.say(AC_EVENT, {crossbar.cd, CMemo::INSTANCE}, oneOf(2) ? CMemo::StoreSnapshot : CMemo::RecallSnapshot,
                      u8(1 + chance() % 9), ALL_OBJECTS);
}

void Evening::operate(peer::Mainframe& mainframe, Studio& studio, int ticks)
{
    for (const u32 begin = tickGet(); tickGet() - begin < static_cast<u32>(ticks) && !HasFailure();) {
        touch();
        if (oneOf(3))
            touchTheScreen();
        if (oneOf(10))
            useDevices(studio);
        if (oneOf(20))
            workElsewhere(studio.colleague);
        if (oneOf(30))
            workOnASection();
        if (oneOf(1000))
            changeProduction();
        taskDelay(static_cast<int>(1 + chance() % 40));
    }
    studio.first.isCut = studio.auxPanel.isOff = false;
    const int before = studio.auxPanel.polls;
    taskDelay(8000);
    EXPECT_EQ(CSatPanel::find()->map().nextQuestion(), 0) << "forty seconds after the line has come back";
    EXPECT_GT(studio.auxPanel.polls, before);
    expectTrue(mainframe);
    mainframe.takeCommands();
}

// Much else of the panel begins anew: what a row is for, an entry on the keypad, a preview.
bool Evening::isOfBuses(Address lamp)
{
    constexpr int PROGRAM_AND_PRESET = 0x80;
    return (lamp >> 8 & 0x0F) == 0 && (lamp & 0xFF) < PROGRAM_AND_PRESET;
}

// A panel without power doesn't notice that they are moved.
void Evening::parkLevers()
{
    constexpr int LOWER_END = electronics::FADER_END;
    for (const Address fader : frontPanel().fitted(electronics::Kind::fader))
        frontPanel().move(fader, electronics::isJoystick(fader) ? electronics::FADER_MIDDLE : LOWER_END);
}

void Evening::firstHalf(int ticks)
{
    start([&](peer::Mainframe& mainframe) {
        ASSERT_TRUE(waitFor(MINUTE, [] { return operationPhase == OP_NORMAL; }));
        mainframe.restart();  // from now on its values are those of its kind
        EXPECT_TRUE(waitFor(MINUTE, [] { return operationPhase != OP_NORMAL; }));
        openTheStudio();
        Studio studio(setup.address);
        operate(mainframe, studio, ticks / 2);
        mainframe.restart();
        operate(mainframe, studio, ticks / 2);
        parkLevers();
        look();
        calm(mainframe);
        keep(mainframe, kept);
        std::ofstream(seen) << shown(isOfBuses);
        expectNoRiddles();
    });
}

void Evening::secondHalf(int ticks)
{
    start([&](peer::Mainframe& mainframe) {
        goOn(mainframe, kept);
        parkLevers();
        openTheStudio();
        std::stringstream before;
        before << std::ifstream(seen).rdbuf();
        look();
        EXPECT_EQ(shown(isOfBuses), before.str()) << "what was on the buses before the power cut";
        EXPECT_EQ(differences(mainframe), "");
        Studio studio(setup.address);
        operate(mainframe, studio, ticks);
        expectNoRiddles();
        EXPECT_EQ(::differences(mainframe, "AE"), "");
        keep(mainframe, kept);
    });
}

// Whoever comes to the mainframe finds what the panel had that was there all the time.
void Evening::nextMorning(const char* who)
{
    start([&](peer::Mainframe& mainframe) {
        goOn(mainframe, kept);
        EXPECT_TRUE(mainframe.waitForPanel(MINUTE));
        look();
        EXPECT_EQ(differences(mainframe), "") << who;
        EXPECT_EQ(::differences(mainframe, "AE"), "") << who;
    });
}

class Operator : public testing::TestWithParam<int> {};
INSTANTIATE_TEST_SUITE_P(Evening, Operator, testing::Range(1, OPERATORS + 1));

}  // namespace

TEST_P(Operator, EndsWithAPanelThatIsRight)
{
    const int seeds = setting("SEEDS", OPERATORS), ticks = setting("MINUTES", 10) * MINUTE;
    for (int seed = GetParam(); seed <= seeds && !HasFailure(); seed += OPERATORS) {
        SCOPED_TRACE("operator " + std::to_string(seed));
        struct Night : Evening {
            explicit Night(int itsSeed) : Evening(static_cast<unsigned>(itsSeed)) {}
            using Evening::firstHalf, Evening::secondHalf, Evening::nextMorning, Evening::folder;
        } evening(seed);
        evening.firstHalf(ticks / 2);
        evening.secondHalf(ticks / 2);
        evening.nextMorning("the panel after a restart");
        replacePanel(evening.folder);
        evening.nextMorning("a panel that has never been there");
    }
}
