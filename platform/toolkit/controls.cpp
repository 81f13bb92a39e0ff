/*
 * Draws a button, a label, a text box and a picture, and ties each to the shared data it shows. A
 * widget registers as receiver of its data, so a change there leads to a redraw, and it releases
 * the data on replacement or destruction. Press, movement and release reach the button through
 * Event, which decides when Select runs. The text box breaks its text into lines anew whenever it
 * measures or draws, and ScrollTo keeps its first line in range and reports to the scroll bars.
 * Regions include both edges, so an area of width 0 ends at -1 when it starts at 0.
 */
#include "platform/toolkit/controls.h"

#include "platform/toolkit/application.h"
#include "platform/toolkit/display.h"

#include <algorithm>
#include <utility>

namespace {

constexpr int PROMPT_HEIGHT = 23;

// Shows other data in place of the old: gives that back and listens to the new.
template <class Data, class Changed>
void take(Data*& held, Data* data, const void* who, Changed changed)
{
    // Releasing data that is already held could delete it, if this widget is its last receiver,
    // and leave the pointer dangling.
    if (held == data)
        return;
    // The new pointer is in place before the old data may be deleted. The callback registered
    // below captures the widget, so each destructor has to release under the same key.
    ZafData::Release(std::exchange(held, data), who);
    if (data)
        data->AddReceiver(
            who,
            [changed](int) {
                changed();
                return 0;
            },
            ZafData::ON_CHANGE);
}

// A copy of a widget shows a copy of the data, unless its maker keeps it.
template <class Data>
Data* copyOf(Data* data)
{
    // Data that is not destroyable ends up with both widgets as receivers, so one change redraws
    // both.
    return data && data->Destroyable() ? new Data(*data) : data;
}

void drawText(const ZafRegionStruct& region, const char* text, ZafHzJustify horizontal, ZafVtJustify vertical)
{
    if (text)
        ZafWindowObject::display->Text(region.left, region.top, region.right, region.bottom, text, -1, horizontal,
                                       vertical);
}

}  // namespace

// --- button ---

ZafButton::ZafButton(int left, int top, int width, int height, ZafStringData* text, ZafBitmapData* bitmap, int type)
    : ZafWindowObject(left, top, width, height), m_type(type)
{
    SetStringData(text);
    SetBitmapData(bitmap);
}

// The timer and the touch state are left at their defaults: a copy made while the original is held
// starts out unpressed. The data pointers start as null, so the setters have nothing to release.
ZafButton::ZafButton(const ZafButton& other)
    : ZafWindowObject(other),
      m_function(other.m_function),
      m_value(other.m_value),
      m_type(other.m_type),
      m_horizontal(other.m_horizontal),
      m_vertical(other.m_vertical),
      m_send(other.m_send),
      m_repeats(other.m_repeats),
      m_onDown(other.m_onDown)
{
    SetStringData(copyOf(other.m_text));
    SetBitmapData(copyOf(other.m_bitmap));
}

ZafButton::~ZafButton()
{
    // This also removes the callbacks that captured this button; otherwise a later change of data
    // that lives on would call into a dead object.
    ZafData::Release(m_text, this);
    ZafData::Release(m_bitmap, this);
}

ZafWindowObject* ZafButton::Duplicate() { return new ZafButton(*this); }

void ZafButton::SetStringData(ZafStringData* text)
{
    take(m_text, text, this, [this] { Redraw(); });
    Redraw();
}

void ZafButton::SetBitmapData(ZafBitmapData* bitmap)
{
    if (bitmap == m_bitmap)
        return;
    take(m_bitmap, bitmap, this, [this] { Redraw(); });
    Redraw();
}

void ZafButton::SetText(const char* text)
{
    // Existing data is changed in place, so other widgets showing it change too, and the redraw
    // comes through the receiver. Null counts as empty text.
    if (m_text)
        m_text->SetText(text ? text : "");
    else
        SetStringData(new ZafStringData(text ? text : ""));
}

const char* ZafButton::Text() const { return m_text && m_text->Text() ? m_text->Text() : ""; }

ZafHzJustify ZafButton::SetHzJustify(ZafHzJustify justify)
{
    // The exchange yields the old value, so setting the same justification again causes no redraw.
    if (std::exchange(m_horizontal, justify) != justify)
        Redraw();
    return justify;
}

ZafVtJustify ZafButton::SetVtJustify(ZafVtJustify justify)
{
    if (std::exchange(m_vertical, justify) != justify)
        Redraw();
    return justify;
}

// With a region of 100 by 50 at 0,0, a 20 by 16 bitmap, a 40 by 12 text and spacing 4, the stack
// is 32 high and starts at (50 - 32) / 2 = 9. The bitmap gets rows 9 to 24 and columns 40 to 59,
// the text rows 29 to 40 and columns 30 to 69.
void ZafButton::ComputeDrawRegions(const ZafRegionStruct& region, ZafRegionStruct& bitmap, ZafRegionStruct& text,
                                   int spacing)
{
    const auto move = [&](ZafRegionStruct& area, int top) {
        // The size has to be read before the edges move, since it follows from them.
        const int width = area.Width(), height = area.Height();
        area.left = region.left + (m_horizontal == hzLeft ? 0 : (region.Width() - width) / 2);
        area.top = top;
        area.right = area.left + width - 1;
        area.bottom = area.top + height - 1;
    };
    // A missing part has height 0: it adds no spacing, and the other part is centred alone.
    const bool both = bitmap.Height() > 0 && text.Height() > 0;
    const int height = std::max(bitmap.Height(), 0) + std::max(text.Height(), 0) + (both ? spacing : 0);
    const int top = region.top + (region.Height() - height) / 2;
    move(bitmap, top);
    move(text, both ? bitmap.bottom + 1 + spacing : top);
}

// Being inside is not enough: once the window manager no longer holds this button, it counts as
// released even if m_inside is still set.
bool ZafButton::Depressed() const { return m_inside && windowManager && windowManager->Holds(*this); }

void ZafButton::SetInside(bool inside)
{
    if (std::exchange(m_inside, inside) != inside)
        Redraw();
}

ZafEventType ZafButton::Event(const ZafEventStruct& event)
{
    const ZafEventType code = LogicalEvent(event);
    // The area starts at 0,0, so positions in the events are compared as relative to the button,
    // not to its parent.
    const ZafRegionStruct area{0, 0, Region().Width() - 1, Region().Height() - 1};
    switch (code) {
    case L_BEGIN_SELECT:
        SetInside(true);
        // Only a plain button waits for the release. One that repeats or selects on the press
        // clears the flag, so the release does not select a second time.
        m_atRelease = !m_repeats && !m_onDown;
        if (m_repeats)
            m_timer = std::make_unique<ZafRepeater>(this);
        // Select comes last, because the user function may delete the button; after it only the
        // local code is used.
        if (!m_atRelease)
            Select(event);
        return code;
    case L_CONTINUE_SELECT:
        SetInside(area.Contains(event.position));
        return code;
    case L_END_SELECT: {
        // This is worked out before the state is cleared below. The touch must have been inside at
        // the last report and must also end inside.
        const bool selected = m_atRelease && m_inside && area.Contains(event.position);
        SetInside(false);
        m_timer.reset();
        m_atRelease = false;
        if (selected)
            Select(event);
        return code;
    }
    case S_FIRST_REPEAT:
    case S_REPEAT:
        // The timer is told before Select, which may delete the button. A repeat that arrives
        // after the release finds no timer and no pressed button, and does nothing. While the
        // finger is outside, the timer stays but selects nothing.
        if (m_timer)
            m_timer->Heard(code);
        if (Depressed())
            Select(event);
        return code;
    // The timer goes before the base class handles the event, so a button being destroyed is no
    // longer held or repeating.
    case S_DESTROY:
        m_inside = false;
        m_timer.reset();
        return ZafWindowObject::Event(event);
    default:
        return ZafWindowObject::Event(event);
    }
}

void ZafButton::Select(const ZafEventStruct& event)
{
    if (m_function) {
        // This tells after the call whether the button still exists; if not, m_send and m_value
        // must not be touched.
        const ZafReference<> self(this);
        const UserFunction function = m_function;  // it may delete the button
        // The function takes a changeable event, so it gets a copy and the caller's event stays as
        // it was.
        ZafEventStruct own = event;
        function(this, own, L_SELECT);
        if (!self)
            return;
    }
    if (!m_send || !eventManager)
        return;
    // The value itself serves as the event type. Without a parent the button is its own target.
    ZafEventStruct message(m_value);
    message.target = Parent() ? Parent() : this;
    eventManager->Put(message);
}

ZafEventType ZafButton::Draw(const ZafEventStruct&, ZafEventType code)
{
    ZafRegionStruct region = BeginDraw();
    const bool pressed = Depressed();
    DrawBackground(region, code);
    display->SetPalette(Palette(ZAF_PM_DARK_SHADOW, PaletteState()));
    display->Rectangle(region.left, region.top, region.right, region.bottom, pressed ? 2 : 1, false);

    display->SetPalette(Palette(ZAF_PM_TEXT, PaletteState()));
    // Empty text gets an area of size 0, so no spacing is reserved for it below a bitmap.
    const ZafRegionStruct textSize = *Text() ? display->TextSize(Text()) : ZafRegionStruct{0, 0, -1, -1};
    const ZafBitmapStruct none;
    const ZafBitmapStruct& picture = m_bitmap ? m_bitmap->Bitmap() : none;
    ZafRegionStruct bitmap{0, 0, picture.width - 1, picture.height - 1}, text = textSize;
    ComputeDrawRegions(region, bitmap, text, 4);
    display->Bitmap(bitmap.left, bitmap.top, picture);
    // The area already has the size and place of the text, so justifying again here would add
    // nothing.
    drawText(text, Text(), hzLeft, vtTop);
    EndDraw();
    return code;
}

// --- label ---

ZafPrompt::ZafPrompt(int left, int top, int width, const char* text) : ZafWindowObject(left, top, width, PROMPT_HEIGHT)
{
    // A label has data from construction on and offers no way to replace it, which is why SetText
    // and Text use m_text without a null check.
    take(m_text, new ZafStringData(text ? text : ""), this, [this] { Redraw(); });
}

ZafPrompt::ZafPrompt(const ZafPrompt& other)
    : ZafWindowObject(other), m_horizontal(other.m_horizontal), m_vertical(other.m_vertical)
{
    take(m_text, copyOf(other.m_text), this, [this] { Redraw(); });
}

ZafPrompt::~ZafPrompt() { ZafData::Release(m_text, this); }

ZafWindowObject* ZafPrompt::Duplicate() { return new ZafPrompt(*this); }

// The redraw is left to the receiver, which hears only of a text that differs.
void ZafPrompt::SetText(const char* text) { m_text->SetText(text ? text : ""); }

const char* ZafPrompt::Text() const { return m_text->Text() ? m_text->Text() : ""; }

ZafHzJustify ZafPrompt::SetHzJustify(ZafHzJustify justify)
{
    if (std::exchange(m_horizontal, justify) != justify)
        Redraw();
    return justify;
}

ZafVtJustify ZafPrompt::SetVtJustify(ZafVtJustify justify)
{
    if (std::exchange(m_vertical, justify) != justify)
        Redraw();
    return justify;
}

ZafEventType ZafPrompt::ClassDraw(const ZafEventStruct&, ZafEventType code)
{
    ZafRegionStruct region = BeginDraw();
    DrawBackground(region, code);
    display->SetPalette(Palette(ZAF_PM_TEXT, PaletteState()));
    // Unlike the button, the label passes its whole region and leaves the justification to the
    // display.
    drawText(region, Text(), m_horizontal, m_vertical);
    EndDraw();
    return code;
}

// --- text box ---

ZafText::ZafText(int left, int top, int width, int height, const char* text, int maxLength)
    : ZafWindow(left, top, width, height)
{
    // A negative maxLength sets no limit. The receiver is Changed and not just Redraw, because new
    // text can have fewer lines than the present scroll position needs.
    take(m_text, new ZafStringData(text ? text : "", maxLength), this, [this] { Changed(); });
}

ZafText::~ZafText() { ZafData::Release(m_text, this); }

void ZafText::SetText(const char* text) { m_text->SetText(text ? text : ""); }

const char* ZafText::Text() const { return m_text->Text() ? m_text->Text() : ""; }

signed char ZafText::SetFont(signed char font)
{
    // Another font changes both the line height and the places where lines break, so the scroll
    // range is worked out again.
    if (std::exchange(m_font, font) != font)
        Changed();
    return font;
}

ZafWindowObject* ZafText::Add(ZafWindowObject* child, ZafWindowObject* position)
{
    ZafWindow::Add(child, position);
    // A scroll bar narrows the text area, so lines may break elsewhere, and the new bar needs its
    // range.
    Changed();
    return child;
}

void ZafText::Changed()
{
    // Asking for the present line clamps it to the new text and updates the bars. The redraw
    // follows in any case, since the text can differ while the position stays.
    ScrollTo(m_top);
    Redraw();
}

int ZafText::LineHeight() const
{
    // TextSize measures with the font that is set on the display, so the palette has to come
    // first. The extra pixel below separates the lines.
    display->SetPalette(TextPalette());
    return display->TextSize("").Height() + 1;
}

ZafPaletteStruct ZafText::TextPalette() const
{
    ZafPaletteStruct palette;
    palette.fore = TextColor();
    palette.back = BackgroundColor();
    palette.font = m_font;
    return palette;
}

// As shown: lines end at line feeds, and at the last blank that still fits.
std::vector<std::string> ZafText::Lines() const
{
    // Take "one two three" with letters 10 pixels wide and room for 80. Eight letters fit, the
    // last blank up to there is at index 7, so "one two" is stored, the blank is dropped and
    // "three" remains, which fits.
    display->SetPalette(TextPalette());
    const int room = TextArea().Width();
    // Each letter takes a column at least, so only so many are measured of a line that may have no end.
    const auto fits = [&](const std::string& line, std::size_t length) {
        // The length is compared first, so an overlong line is never measured whole; the
        // comparison also holds for a negative room.
        return std::cmp_less_equal(length, room) &&
               display->TextSize(line.c_str(), static_cast<int>(length)).Width() <= room;
    };
    std::vector<std::string> lines;
    const std::string text = Text();
    // The test includes the end of the text: empty text gives one empty line, and "a\n" gives "a"
    // and an empty line.
    for (std::size_t begin = 0; begin <= text.size();) {
        const std::size_t end = std::min(text.find('\n', begin), text.size());
        std::string line = text.substr(begin, end - begin);
        begin = end + 1;
        // A single letter is accepted even when it is too wide. Each pass removes at least one
        // letter, so the loop ends in the narrowest box.
        while (!fits(line, line.size()) && line.size() > 1) {
            // The search keeps length as accepted and tooMuch as not fitting. The upper start is
            // either the whole line, just found too wide, or one letter more than there are
            // columns.
            std::size_t length = 1, tooMuch = std::min<std::size_t>(line.size(), std::max(room, 1) + 1);
            while (tooMuch - length > 1) {
                const std::size_t middle = (length + tooMuch) / 2;
                (fits(line, middle) ? length : tooMuch) = middle;
            }
            // Searching from length and not length - 1 finds a blank right behind the last letter
            // that fits; it is dropped, so it needs no room.
            const std::size_t blank = line.rfind(' ', length);
            // A blank at index 0 is no place to break, as it would produce an empty line; the line
            // is then cut between letters.
            const bool atBlank = blank != std::string::npos && blank > 0;
            lines.push_back(line.substr(0, atBlank ? blank : length));
            line.erase(0, atBlank ? blank + 1 : length);
        }
        lines.push_back(line);
    }
    return lines;
}

// Beside its scroll bar.
ZafRegionStruct ZafText::TextArea() const
{
    ZafRegionStruct area{0, 0, Region().Width() - 1, Region().Height() - 1};
    // A bar starting at column 180 ends the text at 179. One that starts at column 0 takes no
    // width away.
    for (const ZafWindowObject* bar = SupportFirst(); bar; bar = bar->Next())
        if (bar->Region().left > 0)
            area.right = std::min(area.right, bar->Region().left - 1);
    return area;
}

void ZafText::ScrollTo(long line)
{
    // Lines cannot be measured without a display, and without a bar there is nothing to scroll.
    if (!display || !SupportFirst())
        return;
    // In an area 100 high with lines of 14, 7 lines show; with 20 lines in all, the first line can
    // be at most 13, so the last page stays full.
    const long showing = std::max(TextArea().Height() / LineHeight(), 1);
    const long last = std::max(static_cast<long>(Lines().size()) - showing, 0L);
    if (std::exchange(m_top, std::clamp(line, 0L, last)) != m_top)
        Redraw();
    // The bars are told even when the position stays, because the range or the number of lines
    // showing may have changed.
    ZafEventStruct data(S_VSCROLL_SET);
    data.scroll = {m_top, 0, last, showing, 1};
    for (ZafWindowObject* bar = SupportFirst(); bar; bar = bar->Next())
        bar->Event(data);
}

ZafEventType ZafText::Event(const ZafEventStruct& event)
{
    // The position is clamped and the bars are set before the base class handles the event.
    if (event.type == S_SCROLL_RANGE)
        ScrollTo(m_top);
    return ZafWindow::Event(event);
}

ZafEventType ZafText::ScrollEvent(const ZafEventStruct& event)
{
    if (event.type != S_VSCROLL)
        return ZafWindow::ScrollEvent(event);
    ScrollTo(m_top + event.scroll.delta);
    return event.type;
}

ZafEventType ZafText::ClassDraw(const ZafEventStruct& event, ZafEventType code)
{
    ZafWindow::ClassDraw(event, code);
    BeginDraw();
    const std::vector<std::string> lines = Lines();
    const ZafRegionStruct area = TextArea();
    // This call also leaves the text palette set on the display, and the lines below are drawn
    // with it.
    const int height = LineHeight();
    // Clipping keeps a letter that is wider than the area from running into the scroll bar.
    display->SetClipRegion(area);
    int y = area.top;
    // Whole lines only, but at least one.
    const int last = std::max(area.top, area.bottom - height + 2);
    // In rows 0 to 99 with a line height of 14, last is 87, so lines start at 0, 14 and so on up
    // to 84. The limit lets the separating pixel of the bottom line fall outside the area.
    for (auto line = static_cast<std::size_t>(m_top); line < lines.size() && y <= last; ++line, y += height)
        drawText({area.left, y, area.right, y + height - 1}, lines[line].c_str(), hzLeft, vtTop);
    EndDraw();
    return code;
}

// --- picture ---

ZafBitmap::ZafBitmap(int left, int top, int width, int height, ZafBitmapData* bitmap)
    : ZafWindowObject(left, top, width, height)
{
    SetBitmapData(bitmap);
}

ZafBitmap::ZafBitmap(const ZafBitmap& other) : ZafWindowObject(other) { SetBitmapData(copyOf(other.m_bitmap)); }

ZafBitmap::~ZafBitmap() { ZafData::Release(m_bitmap, this); }

ZafWindowObject* ZafBitmap::Duplicate() { return new ZafBitmap(*this); }

void ZafBitmap::SetBitmapData(ZafBitmapData* bitmap)
{
    // Setting the same picture again neither registers twice nor redraws.
    if (bitmap == m_bitmap)
        return;
    take(m_bitmap, bitmap, this, [this] { Redraw(); });
    Redraw();
}

ZafEventType ZafBitmap::ClassDraw(const ZafEventStruct&, ZafEventType code)
{
    ZafRegionStruct region = BeginDraw();
    DrawBackground(region, code);
    // Without data only the background appears.
    if (m_bitmap)
        display->Bitmap(region.left, region.top, m_bitmap->Bitmap());
    EndDraw();
    return code;
}
