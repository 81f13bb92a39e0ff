#include "menu/controls/phase_display.h"

#include "com/core/database.h"
#include "com/model/aux_crosspoint.h"
#include "com/settings/mainframe_environment.h"
#include "platform/toolkit/display.h"

#include <algorithm>
#include <utility>

CYMPhaseDisplay::CYMPhaseDisplay(int left, int top, int width, int height, int newMinimum, int newMaximum)
    : ZafWindowObject(left, top, width, height), minimum(newMinimum), maximum(newMaximum), position(newMinimum - 1)
{
}

void CYMPhaseDisplay::SetPosition(int newPosition)
{
    if (std::exchange(position, newPosition) != newPosition)
        Redraw();
}

ZafEventType CYMPhaseDisplay::Draw(const ZafEventStruct&, ZafEventType code)
{
    const ZafRegionStruct bar = BeginDraw();
    const int width = bar.right - bar.left, range = maximum - minimum;
    const int first = minimum + range / 3, second = minimum + 2 * range / 3;
    const auto part = [&](int third, bool isLit, u8 color) {
        display->SetBackground(isLit ? color : ZAF_CLR_WHITE);
        display->Rectangle(bar.left + third * width / 3, bar.top, bar.left + (third + 1) * width / 3, bar.bottom, 1,
                           true);
    };
    display->SetForeground(ZAF_CLR_BLACK);
    part(0, position >= minimum && position <= first, ZAF_CLR_YELLOW);
    part(1, position > first && position < second, ZAF_CLR_GREEN);
    part(2, position >= second && position <= maximum, ZAF_CLR_YELLOW);
    if (position >= minimum && position <= maximum) {
        const int x = bar.left + static_cast<int>((s64{position} - minimum) * width / range);
        display->SetBackground(ZAF_CLR_BLACK);
        display->Rectangle(x - 3, bar.top + 4, x + 3, bar.bottom - 4, 1, true);
    }
    EndDraw();
    return code;
}

// --- the reference ---

bool CYMPCPhaseDisplay::ShowsAnInput()
{
    constexpr int INPUTS = 96;
    const CAuxCrosspoint* const bus = CDataBase::GetInstance()->GetEntryVideoObject({CD_AUX_BUS, 1});
    const int input = bus ? bus->record<TAuxCrosspoint>().source[0].input : 1;
    return input >= 1 && input <= INPUTS;
}

CYMPCPhaseDisplay::CYMPCPhaseDisplay(const Control& newControl, CYMMOMenu& newPage)
    : CYMPhaseDisplay(newControl.place.x, newControl.place.y, newControl.place.width, newControl.place.height, -LIMIT,
                      LIMIT),
      Shown(newControl, newPage)
{
}

void CYMPCPhaseDisplay::update()
{
    const CMfEnvironment* const mainframe = CDataBase::GetInstance()->GetEntryVideoObject(CMfEnvironment::ADDRESS);
    SetPosition(mainframe && ShowsAnInput() ? PositionOf(mainframe->status()) : NO_POSITION);
}

int CYMPCPhaseDisplay::PositionOf(const TMfEnvrnmStatus& status)
{
    constexpr int UNKNOWN = 32767, LINES = 10;
    constexpr double THIRD = 2.0 * LIMIT / 3;
    if (status.timingVertical == UNKNOWN)
        return NO_POSITION;
    const double line = status.pixelsPerLine, low = -LINES * line, high = LINES * line;
    const double begin = status.lineLow * line + status.pixelLow, end = status.lineHigh * line + status.pixelHigh;
    const double timing = std::max(low, std::min(status.timingVertical * line + status.timingHorizontal, high));
    if (begin == low || end == begin || end == high)
        return 0;
    const auto place = [timing](double from, double to, int third) {
        return static_cast<int>((timing - from) / (to - from) * THIRD - LIMIT + third * THIRD);
    };
    return timing < begin ? place(low, begin, 0) : timing > end ? place(end, high, 2) : place(begin, end, 1);
}
