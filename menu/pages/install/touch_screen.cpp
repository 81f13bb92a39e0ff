/*
 * Leads the operator through three targets and turns the raw values seen there into the limits of
 * the touch panel. The constructor starts the capture of target 0, each L_END_SELECT takes Event
 * to the next one, and Draw paints the spot that is current. After the last target Event runs
 * calibrate, store and capture(NO_CAPTURE) in this order and goes back a menu. All of them work on
 * the shared ps2ts_cal, whose state is the current target.
 */
#include "menu/pages/install/touch_screen.h"

#include "menu/widgets/host.h"
#include "menu/widgets/label.h"
#include "platform/board/sys.h"
#include "platform/graphics/config.h"
#include "platform/io/io.h"
#include "platform/kernel/shell.h"
#include "platform/toolkit/display.h"

#include <cstdlib>
#include <utility>

namespace {

struct Target {
    int x, y;
    const char* instruction;
};
// The order matters: calibrate takes the limits from the first two, which differ in both axes, and
// finds crossed axes from the first and the third, which differ only in x.
constexpr Target s_point[]{
    {40, 30, "Please touch the red spot in the top left corner"},
    {600, 450, "Please touch the red spot in the bottom right corner"},
    {600, 30, "Please touch the red spot in the top right corner"},
};
constexpr int TARGETS = std::size(s_point), NO_CAPTURE = -1;

struct Limits {
    s16 low, high;
    bool operator==(const Limits&) const = default;
};

// The raw values at both ends of the screen, from those at two targets.
Limits limitsOf(int first, int second, int firstPixel, int secondPixel, int pixels)
{
    // Raw units per pixel, carried on from the targets to the edges. With 100 at pixel 40 and 900
    // at pixel 600 of 640 the scale is 800 / 560, about 1.43, which gives 43 and 957. An axis
    // whose raw values fall gives a negative scale, and low is then above high.
    const double scale = static_cast<double>(second - first) / (secondPixel - firstPixel);
    return {static_cast<s16>(first - static_cast<int>(firstPixel * scale)),
            static_cast<s16>(second + static_cast<int>((pixels - secondPixel) * scale))};
}

}  // namespace

void calibrate(ps2ts_calibration& screen)
{
    std::array<int, TARGETS> x, y;
    for (int point = 0; point < TARGETS; ++point) {
        x[point] = screen.calX[point];
        y[point] = screen.calY[point];
    }
    // Along the upper edge only one of them changes. The limits count for the axes as they are on the screen.
    screen.xyswap = std::abs(x[2] - x[0]) < std::abs(y[2] - y[0]);
    // Has to come before limitsOf, which pairs x with the columns of the targets and y with their
    // rows.
    if (screen.xyswap)
        std::swap(x, y);
    Limits columns = limitsOf(x[0], x[1], s_point[0].x, s_point[1].x, 640);
    Limits rows = limitsOf(y[0], y[1], s_point[0].y, s_point[1].y, 480);
    // Equal ends come from two targets with the same raw value, which leave no range to scale by.
    // Both axes then take the default, even if only one of them failed.
    if (columns.low == columns.high || rows.low == rows.high) {
        columns = rows = {50, 950};
        io::printf("measured calibration values invalid, setting to default values\n");
    }
    screen.minX = columns.low;
    screen.maxX = columns.high;
    screen.minY = rows.low;
    screen.maxY = rows.high;
}

namespace {

void store(const ps2ts_calibration& screen)
{
    io::printf("new calibration values:\nrange x: %d - %d  range y: %d - %d\nxyswap: %d\n", screen.minX, screen.maxX,
               screen.minY, screen.maxY, screen.xyswap);
    const auto sum = static_cast<u16>(screen.minX + screen.maxX + screen.minY + screen.maxY);
    sysTouchPanelAdjustmentSave(static_cast<u16>(screen.minX), static_cast<u16>(screen.maxX),
                                static_cast<u16>(screen.minY), static_cast<u16>(screen.maxY), sum, screen.xyswap, 1);
}

void capture(int point)
{
    // NO_CAPTURE goes into state as well: being outside 0 to 2, it makes Draw leave out the spot
    // and Event ignore touches.
    ps2ts_cal.state = point;
    ps2ts_cal.active = point != NO_CAPTURE;
}

void calstate()
{
    const ps2ts_calibration& screen = ps2ts_cal;
    io::printf("x: %d %d %d \ny: %d %d %d \nrange x: %d-%d  range y: %d-%d\nstate: %d active: %d xyswap: %d\n",
               screen.calX[0], screen.calX[1], screen.calX[2], screen.calY[0], screen.calY[1], screen.calY[2],
               screen.minX, screen.maxX, screen.minY, screen.maxY, screen.state, screen.active, screen.xyswap);
}

}  // namespace

SHELL_COMMAND(calstate);

bool isTouchScreenAdjusted()
{
    short limits[5];
    u8 swap = 0, isValid = 0;
    sysTouchPanelAdjustmentLoad(&limits[0], &limits[1], &limits[2], &limits[3], &limits[4], &swap, &isValid);
    return isValid != 0;
}

CYMenuTSCalibrate::CYMenuTSCalibrate()
    : CYMWindowBase(0, 0, 640, 480),
      m_instruction(new CYMLabel(80, 230, 480, FONT_18, s_point[0].instruction, true, ZAF_CLR_BLACK,
                                 GetColor(COLOR_PAGE), hzCenter, false))
{
    Add(m_instruction);
    capture(0);
}

// Leaving the page halfway must end the capture too, or ps2ts_cal would stay active without a
// page.
CYMenuTSCalibrate::~CYMenuTSCalibrate() { capture(NO_CAPTURE); }

ZafEventType CYMenuTSCalibrate::Draw(const ZafEventStruct& event, ZafEventType code)
{
    constexpr int RADIUS = 20;
    CYMWindowBase::Draw(event, code);
    if (ps2ts_cal.state < 0 || ps2ts_cal.state >= TARGETS)
        return code;
    const auto [x, y, text] = s_point[ps2ts_cal.state];
    BeginDraw();
    display->SetForeground(ZAF_CLR_RED);
    display->SetBackground(ZAF_CLR_RED);
    display->Ellipse(x - RADIUS, y - RADIUS, x + RADIUS, y + RADIUS, 0, 360, 1, true);
    display->SetForeground(ZAF_CLR_BLACK);
    display->Line(x - RADIUS, y, x + RADIUS, y, 1);
    display->Line(x, y - RADIUS, x, y + RADIUS, 1);
    EndDraw();
    return code;
}

ZafEventType CYMenuTSCalibrate::Event(const ZafEventStruct& event)
{
    const int point = ps2ts_cal.state;
    if (LogicalEvent(event) != L_END_SELECT)
        return CYMWindowBase::Event(event);
    // Once the last target is done state is -1, so a further touch ends here without a second
    // calibration.
    if (point < 0 || point >= TARGETS)
        return L_END_SELECT;
    if (point + 1 < TARGETS) {
        capture(point + 1);
        m_instruction->SetText(s_point[point + 1].instruction);
        return CYMWindowBase::Event(S_REDISPLAY);
    }
    calibrate(ps2ts_cal);
    store(ps2ts_cal);
    capture(NO_CAPTURE);
    if (CYMMenuHost::s_host)
        CYMMenuHost::s_host->GotoLastMenu();
    return L_END_SELECT;
}
