/*
 * Compares the timeline bar and the phase display with stored looks and checks the arithmetic
 * behind them. Times are counted in units of which SECOND makes one second.
 */
#include "com/settings/mainframe_environment.h"
#include "menu/controls/phase_display.h"
#include "menu/controls/timeline_bar.h"
#include "tests/menu/look.h"
#include "tests/menu/widgets/page.h"

namespace {

constexpr int SECOND = 300;

struct Bar : CYMTimelineBar {
    explicit Bar(Timeline& newTimeline) : CYMTimelineBar(10, 5, 505, 170, GetColor(COLOR_FRAME)), timeline(newTimeline)
    {
    }
    Timeline Now() const override { return timeline; }
    void SetOffset(double offset) override { timeline.offset = offset; }
    // Shared with the test by reference, so the timeline must outlive the bar.
    Timeline& timeline;
};

Timeline flight()
{
    Timeline timeline{.effect = 7, .end = 4 * SECOND, .cursor = 1.5 * SECOND};
    timeline.keyframes = {0.5 * SECOND, SECOND, 2.5 * SECOND, 4 * SECOND};
    using Channel = Timeline::Channel;
    // The channels differ on purpose of the look: with and without keyframes, triggers, labels and
    // colours, and one with nothing but its name.
    timeline.channels = {
        Channel{"1", true, SECOND, {0.5 * SECOND, SECOND, 4 * SECOND}, {}, ZAF_CLR_BLACK, ZAF_CLR_LIGHTRED},
        Channel{"2", true, SECOND, {SECOND, 2.5 * SECOND}, {{2 * SECOND, "P"}, {3 * SECOND, ""}}}, Channel{"3"},
        Channel{"4", true, 0, {2 * SECOND}, {}}, Channel{"G", true, 0, {}, {}}};
    return timeline;
}

}  // namespace

TEST(TimelineBar, ShowsKeyframesTriggersAndCursor)
{
    onMenu([](ZafApplication& application) {
        Timeline timeline = flight();
        TestPage page;
        page.Add(new Bar(timeline));
        application.windowManager->Add(&page);
        settle(application);
        EXPECT_LOOK("timeline");
    });
}

TEST(TimelineBar, FollowsTheCursorOnlyWhenItMoves)
{
    Timeline timeline = flight();
    timeline.zoom = 4;  // a second is in view
    // The rows build on each other through last. The view is one second wide with a margin of a
    // tenth: a cursor at 0.95 s moves the offset to 0.05 s, one at 1 s left of the view moves it
    // to 0.9 s. The ends limit it: 3.99 s would give 3.09 s but stops at 3 s.
    const struct {
        double cursor, offset, follows;
    } steps[]{
        {0.5 * SECOND, 0, 0},
        {0.95 * SECOND, 0, 0.05 * SECOND},
        {0.95 * SECOND, 2 * SECOND, 2 * SECOND},  // the operator looks elsewhere
        {SECOND, 2 * SECOND, 0.9 * SECOND},
        {3.99 * SECOND, SECOND, 3 * SECOND},
        {0, SECOND, 0},
    };
    double last = CYMTimelineBar::NOWHERE;
    for (const auto& [cursor, offset, follows] : steps) {
        timeline.cursor = cursor;
        timeline.offset = offset;
        EXPECT_NEAR(CYMTimelineBar::FollowCursor(timeline, last), follows, 1e-6) << cursor;
    }
}

TEST(PhaseDisplay, TellsWhetherTheMainframeCanLock)
{
    const auto at = [](int line, int pixel) {
        TMfEnvrnmStatus status{};
        status.timingVertical = static_cast<s16>(line), status.timingHorizontal = static_cast<s16>(pixel);
        status.lineLow = -2, status.lineHigh = 1, status.pixelsPerLine = 100;
        return CYMPCPhaseDisplay::PositionOf(status);
    };
    EXPECT_EQ(at(-2, 0), -33333);
    EXPECT_EQ(at(1, 0), 33333);
    EXPECT_EQ(at(-11, 0), -100000);
    EXPECT_EQ(at(10, 50), 100000);
    EXPECT_EQ(at(0, -50), 0);
    EXPECT_EQ(at(32767, 0), CYMPCPhaseDisplay::NO_POSITION);
    EXPECT_EQ(CYMPCPhaseDisplay::PositionOf({}), 0) << "without a range";

    onMenu([](ZafApplication& application) {
        TestPage page;
        // The last value lies one beyond the bar's range.
        for (const int position : {-33333, 0, 33333, 100000, 100001}) {
            auto* bar = new CYMPhaseDisplay(15, 45 + 40 * page.Count(), 230, 30, -100000, 100000);
            bar->SetPosition(position);
            page.Add(bar);
        }
        application.windowManager->Add(&page);
        settle(application);
        EXPECT_LOOK("phase");
    });
}
