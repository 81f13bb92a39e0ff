#include "menu/widgets/scroll_bar.h"

#include "menu/widgets/button.h"
#include "platform/toolkit/application.h"
#include "platform/toolkit/display.h"

#include <utility>

namespace {

constexpr int SIZE = 71;
constexpr int TICKS_A_STEP = 3;  // of the repeat timer, while an arrow is held

class CYMScrollButton : public CYMButton {
public:
    CYMScrollButton(const char* picture, int direction)
        : CYMButton(0, 0, nullptr, 0, pictureOf(picture), TYPE_PLAIN, SIZE_70, FONT_18), m_direction(direction)
    {
        SetAutoRepeatSelection(true);
        SetNoncurrent(true);
    }

    ZafEventType Event(const ZafEventStruct& event) override
    {
        if (event.type == S_FIRST_REPEAT)
            m_ticks = 0;
        if (event.type == S_REPEAT && ++m_ticks % TICKS_A_STEP != 0)
            return event.type;
        return CYMButton::Event(event);
    }
    void ButtonPressed() override { static_cast<CYMScrollBar*>(Parent())->Scroll(m_direction); }

private:
    static ZafBitmapData* pictureOf(const char* name)
    {
        const ZafBitmapStruct* picture = ReadBMPFromFile(name, 1);
        return picture ? new ZafBitmapData(*picture) : nullptr;
    }

    int m_direction;
    int m_ticks = 0;
};

}  // namespace

CYMScrollBar::CYMScrollBar() : ZafWindow(0, 0, SIZE, SIZE)
{
    SetSupportObject(true);
    SetRegionType(2);
    SetNoncurrent(true);
    Add(new CYMScrollButton("scrollup.bmp", -1));
    Add(new CYMScrollButton("scrolldown.bmp", 1));
}

CYMScrollBar::~CYMScrollBar() = default;

// --- places ---

void CYMScrollBar::Resize()
{
    if (Parent()) {
        ZafRegionStruct region = Parent()->MaxRegion(this);
        region.left = region.right - SIZE + 1;
        SetRegion(region);
    }
    const int height = Region().Height(), arrow = std::min(SIZE, height / 3);
    First()->SetRegion({0, 0, SIZE - 1, arrow - 1});
    Last()->SetRegion({0, height - arrow, SIZE - 1, height - 1});
}

CYMScrollBar::Track CYMScrollBar::Rail() const
{
    const int top = First()->Region().bottom + 1, room = Last()->Region().top - top;
    const int thumb = std::min(SIZE, room);
    return {top, thumb, room - thumb};
}

int CYMScrollBar::ThumbTop() const
{
    const Track rail = Rail();
    const long range = m_scroll.maximum - m_scroll.minimum;
    return rail.top + static_cast<int>(range > 0 ? (m_scroll.current - m_scroll.minimum) * rail.travel / range : 0);
}

// --- what the finger does ---

void CYMScrollBar::Scroll(long change)
{
    const long target =
        std::clamp(m_scroll.current + change, m_scroll.minimum, std::max(m_scroll.minimum, m_scroll.maximum));
    if (target == m_scroll.current || !Parent())
        return;
    // The window scrolls and tells where it stands then.
    ZafEventStruct scroll(S_VSCROLL);
    scroll.scroll = m_scroll;
    scroll.scroll.delta = target - m_scroll.current;
    Parent()->Event(scroll);
}

void CYMScrollBar::Press(const ZafPositionStruct& position)
{
    const int top = ThumbTop();
    m_finger = position;
    if (position.line >= top && position.line < top + Rail().thumb) {
        m_grip = position.line - top;
        Event(S_REDISPLAY);
        return;
    }
    m_direction = position.line < top ? -1 : 1;
    m_timer = std::make_unique<ZafRepeater>(this);
    TurnPage();
}

// Towards the finger, until the thumb has reached or passed it, or the finger has left the bar.
void CYMScrollBar::TurnPage()
{
    if (!ZafRegionStruct{0, 0, Region().Width() - 1, Region().Height() - 1}.Contains(m_finger))
        return;
    const int top = ThumbTop();
    if (m_direction < 0 ? m_finger.line < top : m_finger.line >= top + Rail().thumb)
        Scroll(m_direction * m_scroll.showing);
}

void CYMScrollBar::Drag(const ZafPositionStruct& position)
{
    m_finger = position;
    const Track rail = Rail();
    if (m_grip < 0 || rail.travel <= 0)
        return;
    const long offset = std::clamp(position.line - m_grip - rail.top, 0, rail.travel);
    const long range = m_scroll.maximum - m_scroll.minimum;
    Scroll((offset * range + rail.travel - 1) / rail.travel - (m_scroll.current - m_scroll.minimum));
}

ZafEventType CYMScrollBar::Event(const ZafEventStruct& event)
{
    const ZafEventType code = LogicalEvent(event);
    switch (code) {
    case S_SIZE:
        Resize();
        return code;
    case S_VSCROLL_SET:
        if (const int before = ThumbTop(); m_scroll = event.scroll, ThumbTop() != before)
            Event(S_REDISPLAY);
        return code;
    case L_BEGIN_SELECT:
        Press(event.position);
        return code;
    case L_CONTINUE_SELECT:
        Drag(event.position);
        return code;
    case L_END_SELECT:
        m_timer.reset();
        if (std::exchange(m_grip, -1) >= 0)
            Event(S_REDISPLAY);
        return code;
    case S_FIRST_REPEAT:
    case S_REPEAT:
        if (m_timer) {
            m_timer->Heard(code);
            TurnPage();
        }
        return code;
    case S_DESTROY:
        m_timer.reset();
        m_grip = -1;
        return ZafWindow::Event(event);
    default:
        return ZafWindow::Event(event);
    }
}

ZafEventType CYMScrollBar::ClassDraw(const ZafEventStruct&, ZafEventType code)
{
    const ZafRegionStruct region = BeginDraw();
    ZafPaletteStruct palette;
    palette.fore = ZAF_CLR_WHITE;
    palette.back = ZAF_CLR_LIGHTGRAY;
    palette.fill = 1;
    display->SetPalette(palette);
    display->Rectangle(region.left, region.top, region.right, region.bottom, 0, true);
    const int top = ThumbTop();
    const char* const picture = Disabled() ? "ybutton2d0.bmp" : m_grip >= 0 ? "ybutton2100.bmp" : "ybutton2000.bmp";
    if (const ZafBitmapStruct* thumb = ReadBMPFromFile(picture, 0))
        DrawFitted({region.left, top, region.right, top + Rail().thumb - 1}, display, *thumb);
    EndDraw();
    return code;
}
