// The mainframe's disk, which the panel finds again whenever it comes back to its mainframe.
#include "tests/menu/pages/running_menu.h"

class MainframeDisk : public RunningMenu {
protected:
    static bool isThere()
    {
        struct stat info {};
        return io::stat("/mfhdd/clips", &info) == OK;
    }
};

TEST_F(MainframeDisk, IsThereWheneverThePanelHasItsMainframe)
{
    setup.disk = folder + "/mainframe";
    operate([](peer::Mainframe& mainframe) {
        EXPECT_TRUE(waitFor(2000, isThere));
        mainframe.restart();
        ASSERT_TRUE(mainframe.waitForPanel(4000));
        taskDelay(200);  // it goes, and comes again
        EXPECT_TRUE(isThere());
    });
}

TEST_F(MainframeDisk, KeepsTheMenuWaitingForNothing)
{
    operate([](peer::Mainframe&) {
        open(MID_CONFIG_MISC);
        EXPECT_TRUE(hand::sees("Replace\nAsync")) << "a mainframe without a disk is silent for seconds";
        taskDelay(2000);
        EXPECT_FALSE(isThere());
    });
}
