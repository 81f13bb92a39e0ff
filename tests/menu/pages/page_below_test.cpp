#include "com/core/phases.h"
#include "com/model/keyer.h"
#include "menu/pages/pages.h"
#include "menu/params/worked_on.h"
#include "platform/graphics/screen.h"
#include "platform/kernel/shell.h"
#include "tests/menu/pages/running_menu.h"
#include "tests/ticks.h"

namespace {

struct PageBelow : RunningMenu {
    static constexpr TCmdDestObj KEY_1{CD_PP, FIRST_KEYER};
    // The key's page, and the place of "Invert" on it.
    static ZafPositionStruct openKey(peer::Mainframe& mainframe)
    {
        workOn(Last::ME, CD_PP);
        workOn(Last::KEY, FIRST_KEYER);
        mainframe.set(KEY_1, CKey::KeyModeDisplay, u8{0x10});
        open(MID_KEY_MODE);
        return hand::find("Invert")->ConvertToScreenPosition({30, 30});
    }
};

}  // namespace

TEST_F(PageBelow, TakesNoTouchOfAPopupThatHasJustGone)
{
    operate([](peer::Mainframe& mainframe) {
        const ZafPositionStruct place = openKey(mainframe);
        hand::touch("Chroma\nKey");                            // its popup covers the place
        mainframe.set(KEY_1, CKey::KeyModeDisplay, u8{0x20});  // a colleague was faster, and the page is another one
        look();
        mainframe.takeCommands();
        screen::tap(place.column, place.line);
        look();
        EXPECT_EQ(commandsTo(mainframe), "");
        taskDelay(SECOND / 2);
        screen::tap(place.column, place.line);
        look();
        EXPECT_EQ(commandsTo(mainframe), "set PP_KEY1 12 = 1\n");
    });
}

TEST_F(PageBelow, TakesNoTouchOfTheHomePageWhenItComesBackWithTheMainframe)
{
    operate([](peer::Mainframe& mainframe) {
        const ZafPositionStruct place = openKey(mainframe);
        open(MID_HOME);
        mainframe.restart();
        while (home().GetPage() == nullptr)
            taskDelay(1);
        mainframe.takeCommands();
        screen::tap(place.column, place.line);
        look();
        EXPECT_EQ(commandsTo(mainframe), "");
    });
}

// With the second one, something else has the same text.
TEST_F(PageBelow, TakesNoTouchOfAScriptForWhatHasGone)
{
    operate([](peer::Mainframe& mainframe) {
        openKey(mainframe);
        const auto choose = [&](u8 mode) {
            mainframe.set(KEY_1, CKey::KeyModeDisplay, mode);
            look();
        };
        static const char* command;
        for (const auto& [mode, typed, next] :
             {std::tuple(0x20, "touch \"Gain\"", 0x10), {0x10, "touch \"Normal\"", 0x60}}) {
            choose(0x22);
            taskDelay(SECOND);
            choose(static_cast<u8>(mode));
            command = typed;
            taskSpawn(
                "tScript", 100, 0, 20000, +[] { shellCall(command); });
            look();
            choose(static_cast<u8>(next));  // another group lies there now
            const std::string before = hand::screen();
            taskDelay(SECOND);
            EXPECT_EQ(hand::screen(), before) << typed;
        }
    });
}

TEST_F(PageBelow, TakesATouchOfAScriptForWhatHasJustCome)
{
    operate([](peer::Mainframe& mainframe) {
        openKey(mainframe);
        mainframe.set(KEY_1, CKey::KeyModeDisplay, u8{0x22});
        look();
        taskDelay(SECOND);
        mainframe.set(KEY_1, CKey::KeyModeDisplay, u8{0x10});
        look();
        taskSpawn(
            "tScript", 100, 0, 20000, +[] { shellCall("touch \"Normal\""); });
        taskDelay(SECOND);
        EXPECT_TRUE(hand::sees("Select Output")) << hand::screen();
    });
}

// What has gone is still meant when something else comes to its place.
TEST_F(PageBelow, TakesNoTouchOfAControlThatComesInTwoSteps)
{
    operate([](peer::Mainframe& mainframe) {
        openKey(mainframe);
        taskDelay(SECOND);
        const ZafPositionStruct place = hand::find("FGD\nFade")->ConvertToScreenPosition({30, 30});
        for (const u8 mode : {0x20, 0x60}) {  // nothing lies there with the first one
            mainframe.set(KEY_1, CKey::KeyModeDisplay, mode);
            look();
        }
        const std::string before = hand::screen();
        screen::tap(place.column, place.line);
        look();
        EXPECT_EQ(hand::screen(), before);
    });
}

TEST_F(PageBelow, TakesATouchAtOnceAfterTheOperatorsOwnKnob)
{
    operate([](peer::Mainframe&) {
        open(MID_INSTALL_DIAGNOSIS);
        taskDelay(SECOND);
        electronics::frontPanel().turn(electronics::Address{0x5C00}, -3);  // the list goes on to the mainframe
        taskDelay(SECOND / 4);
        hand::touch("Modify\nTrap IP");
        EXPECT_TRUE(hand::sees("Space")) << hand::screen();
    });
}
