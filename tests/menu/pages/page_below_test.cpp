#include "com/core/phases.h"
#include "com/model/keyer.h"
#include "menu/pages/pages.h"
#include "menu/params/worked_on.h"
#include "platform/graphics/screen.h"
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
