// An operator who touches whatever he finds, in any order, with a mainframe that answers late, refuses, vanishes and
// comes back. Whatever has happened: once the mainframe has answered, the panel's model is that of the mainframe, and the
// panel shows it.
//
//     ./test -R RandomOperator                              a short run on each model of panel
//     TOUCHES=100000 ./test -R RandomOperator               a long one
//     SEED=7 ./test -R RandomOperator/30                    a failure once more

#include "panel/areas/on_air.h"
#include "tests/panel/random_hands.h"
#include "tests/ticks.h"

namespace {

class RandomOperator : public RandomHands, public testing::WithParamInterface<int> {
protected:
    RandomOperator() : RandomHands(GetParam(), static_cast<unsigned>(setting("SEED", 1))) {}

    void operate(peer::Mainframe& mainframe, int touches);

private:
    void upset(peer::Mainframe& mainframe);
    void comeBack(peer::Mainframe& mainframe);
    void catchUp(peer::Mainframe& mainframe);

    bool isAway = false;
};

// Who was away has had no power: what is told meanwhile would be lost to the panel for good. So would be much that is
// told at once, so the mainframe takes its time for the commands that wait.
void RandomOperator::comeBack(peer::Mainframe& mainframe)
{
    mainframe.answerTicks = 1;
    mainframe.refusesCommands = false;
    mainframe.plug(true);
    if (std::exchange(isAway, false))
        mainframe.restart();
}

// A slow mainframe may have much left to do, also what begins something.
void RandomOperator::catchUp(peer::Mainframe& mainframe)
{
    calm(mainframe);
    EXPECT_TRUE(waitFor(MINUTE, [&] {
        mainframe.takeCommands();
        taskDelay(SECOND / 4);
        return mainframe.takeCommands().empty();
    })) << "commands come without end";
}

void RandomOperator::upset(peer::Mainframe& mainframe)
{
    comeBack(mainframe);
    switch (chance() % 6) {
    case 0:
        mainframe.answerTicks = static_cast<int>(1 + chance() % 20);
        break;
    case 1:
        mainframe.refusesCommands = true;
        break;
    case 2:
        mainframe.plug(false);
        isAway = true;
        break;
    case 3:
        mainframe.restart();
        break;
    default:
        break;
    }
}

void RandomOperator::operate(peer::Mainframe& mainframe, int touches)
{
    constexpr int BETWEEN_LOOKS = 2000;
    lookAround();
    onAirSource(CD_PP, 1).isOnAir = true;
    for (int i = 0; i < touches && !HasFailure(); ++i) {
        touch();
        if (oneOf(4))
            report(mainframe);
        if (oneOf(100))
            upset(mainframe);
        if (oneOf(300))
            board::set("dil", std::to_string(JOYSTICK | EXTENDED_AUX | (oneOf(2) ? ON_AIR_STRIPS : 0)));
        taskDelay(static_cast<int>(chance() % 12));
        if (i % BETWEEN_LOOKS != BETWEEN_LOOKS - 1 && i != touches - 1)
            continue;
        SCOPED_TRACE("after " + std::to_string(i + 1) + " touches");
        comeBack(mainframe);
        catchUp(mainframe);
        expectTrue(mainframe);
        mainframe.takeCommands();
    }
    EXPECT_EQ(contents("/ramdisk/error.log").find("Assert"), std::string::npos) << contents("/ramdisk/error.log");
}

INSTANTIATE_TEST_SUITE_P(On, RandomOperator, testing::Values(16, 17, 18, 19, 20, 21, 22, 23, 24, 25, 26, 28, 30, 31));

}  // namespace

TEST_P(RandomOperator, FindsNothingLitThatIsNotSo)
{
    constexpr int SHORT_RUN = 400;
    work([&](peer::Mainframe& mainframe) { operate(mainframe, setting("TOUCHES", SHORT_RUN)); });
}
