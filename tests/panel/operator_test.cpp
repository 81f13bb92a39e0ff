// What holds for the whole panel, whatever an operator does: it is quick, it loses nothing, and it can be locked.

#include "com/core/database.h"
#include "com/messages/command.h"
#include "com/model/crossbar.h"
#include "panel/settings/control_panel.h"
#include "panel/state/assignment.h"
#include "tests/panel/story.h"
#include "tests/ticks.h"

#include <algorithm>

namespace {

constexpr TCmdDestObj CROSSBAR{CD_PP, 1};
Stored<u32> inputOf(int place) { return CAssign::GetInstance()->GetInput(CAssign::ME, 16 + place); }

class Operator : public PanelStory, public testing::WithParamInterface<int> {
protected:
    Operator() : PanelStory(GetParam()) {}

    // A wait that runs out counts as SECOND ticks, so a timeout fails the caller's limit like any
    // slow answer.
    static int ticksUntil(const std::function<bool()>& isSo)
    {
        const u32 begin = tickGet();
        return waitFor(SECOND, isSo) ? static_cast<int>(tickGet() - begin) : SECOND;
    }

    // A key's command is on its way within 10 ms, and so are those of several keys at once.
    static void expectQuick(peer::Mainframe& mainframe, int keys)
    {
        std::string sent;
        // Older commands are thrown away first, or they would be counted as the answer to these
        // keys.
        mainframe.takeCommands();
        for (int place = 0; place < keys; ++place)
            frontPanel().key(programKey(place), true);
        const int ticks = ticksUntil([&] {
            sent += mainframe.takeCommands();
            return std::ranges::count(sent, '\n') >= keys;
        });
        constexpr int ON_THE_LAN = 1;
        // 50 messages a tick are 10,000 a second further down, so a tick lasts 5 ms and 10 ms are
        // 2 ticks.
        EXPECT_LE(ticks, 2 + ON_THE_LAN) << "for " << keys << " keys:\n" << sent;
        for (int place = 0; place < keys; ++place)
            frontPanel().key(programKey(place), false);
    }
};
INSTANTIATE_TEST_SUITE_P(On, Operator, testing::Values(16, 20, 31));

}  // namespace

TEST_P(Operator, LocksThePanel)
{
    work([](peer::Mainframe& mainframe) {
        const auto lock = [](bool isOn) {
            CCommandSender().Send(TO_SELF, AC_EVENT, {CD_PANEL, 1}, CMpControlPanel::PanelLock, u8(isOn));
            look();
        };
        press(programKey(2));
        look();
        EXPECT_TRUE(isLit(programKey(2)));
        lock(true);
        EXPECT_FALSE(isLit(programKey(2)));
        // The press before the lock has sent a command of its own, which must be gone before an
        // empty answer means anything.
        mainframe.takeCommands();
        press(programKey(3));
        EXPECT_EQ(mainframe.takeCommands(), "");
        lock(false);
        EXPECT_TRUE(isLit(programKey(2)));
    });
}

TEST_P(Operator, IsServedAtOnce)
{
    work([](peer::Mainframe& mainframe) {
        expectQuick(mainframe, 1);
        look();
        expectQuick(mainframe, 10);
        look();
        EXPECT_FALSE(isLit(programKey(3)));
        mainframe.set(CROSSBAR, CCrossbar::SetProgram, inputOf(3));  // another panel does it
        EXPECT_LE(ticksUntil([] { return isLit(programKey(3)); }), 4);
    });
}

// 10,000 messages a second, for a minute.
TEST_P(Operator, IsServedAtOnceWhileTheMainframeHasMuchToTell)
{
    work([](peer::Mainframe& mainframe) {
        constexpr int MESSAGES_PER_TICK = 50;
        const CCrossbar* const crossbar = CDataBase::GetInstance()->GetEntry(CROSSBAR);
        for (int tick = 0; tick < MINUTE; ++tick) {
            for (int i = 0; i < MESSAGES_PER_TICK; ++i)
                mainframe.set(CROSSBAR, CCrossbar::SetPreset, inputOf(i % 8));
            taskDelay(1);
            if (tick % SECOND != 0)
                continue;
            expectQuick(mainframe, 1);
            mainframe.set(CROSSBAR, CCrossbar::SetPreset, inputOf(9));
            // The flood sets inputs 0 to 7, so a preset of 9 proves that this last message has
            // been worked through.
            EXPECT_LE(ticksUntil([&] { return crossbar->record<TCrossbar>().preset == inputOf(9) + 0u; }), 4);
        }
    });
}
