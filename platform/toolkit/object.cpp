#include "platform/toolkit/window.h"

#include "platform/graphics/input.h"
#include "platform/toolkit/application.h"
#include "platform/toolkit/display.h"

#include <cstring>
#include <utility>

ZafWindowManager* ZafWindowObject::windowManager = nullptr;
ZafEventManager* ZafWindowObject::eventManager = nullptr;
ZafDisplay* ZafWindowObject::display = nullptr;
u64 ZafWindowObject::s_made = 0;

namespace {

constexpr int BORDER = 2;

int s_initialDelayMs = 500;

}  // namespace

// --- life ---

ZafWindowObject::ZafWindowObject(int left, int top, int width, int height)
    : m_number(++s_made), m_region{left, top, left + width - 1, top + height - 1}
{
}

ZafWindowObject::ZafWindowObject(const ZafWindowObject& other)
    : ZafElement(other),
      m_number(++s_made),
      m_region(other.m_region),
      m_regionType(other.m_regionType),
      m_isDestroyable(other.m_isDestroyable),
      m_visible(other.m_visible),
      m_disabled(other.m_disabled),
      m_noncurrent(other.m_noncurrent),
      m_bordered(other.m_bordered),
      m_support(other.m_support),
      m_textColor(other.m_textColor),
      m_backgroundColor(other.m_backgroundColor)
{
}

ZafWindowObject::~ZafWindowObject()
{
    if (m_stage != OFF) {
        const ZafRegionStruct place = VisibleRegion();
        m_stage = OFF;
        windowManager->Forget(*this);
        windowManager->Damage(place);
        if (!m_parent)
            windowManager->Turn(place, eventManager->GetCause());
    }
    if (m_life)
        *m_life = nullptr;
}

ZafWindowObject* ZafWindowObject::Duplicate() { return new ZafWindowObject(*this); }

ZafReferenceBase::ZafReferenceBase(const ZafWindowObject* object)
{
    if (!object)
        return;
    if (!object->m_life)
        object->m_life = std::make_shared<ZafWindowObject*>(const_cast<ZafWindowObject*>(object));
    m_life = object->m_life;
}

// --- onto the screen and off it ---

// Each step is taken by the object and all below it before the next begins. What a handler adds meanwhile follows its
// parent's step at once, and takes the later ones with the others.
void ZafWindowObject::Enter(Stage stage)
{
    const ZafReference<> self(this);
    for (int step = CREATED; step <= stage && self; ++step)
        Step(static_cast<Stage>(step));
}

void ZafWindowObject::Step(Stage stage)
{
    const ZafReference<> self(this);
    if (m_stage == stage - 1) {
        m_stage = stage;
        windowManager->m_unpainted |= stage == CREATED;
        constexpr ZafEventType CODES[]{0, S_CREATE, S_SIZE, S_SCROLL_RANGE};
        if (stage != READY || m_asWindow)
            Event(ZafEventStruct(CODES[stage]));
    }
    if (self && m_stage >= stage && m_asWindow)
        m_asWindow->ForEach([stage](ZafWindowObject& child) { child.Step(stage); });
}

void ZafWindowObject::Leave()
{
    if (m_stage == OFF)
        return;
    const ZafReference<> self(this);
    m_stage = OFF;
    m_wasPainted = false;
    Event(ZafEventStruct(S_DESTROY));
    if (self && m_asWindow)
        m_asWindow->ForEach([](ZafWindowObject& child) { child.Leave(); });
}

// --- place ---

ZafWindowObject* ZafWindowObject::RootObject()
{
    ZafWindowObject* root = this;
    while (root->m_parent)
        root = root->m_parent;
    return root;
}

ZafPositionStruct ZafWindowObject::ClientOrigin() const
{
    return m_bordered ? ZafPositionStruct{BORDER, BORDER} : ZafPositionStruct{};
}

ZafPositionStruct ZafWindowObject::ConvertToScreenPosition(const ZafPositionStruct& position) const
{
    ZafPositionStruct result = position;
    for (const ZafWindowObject* object = this; object; object = object->m_parent)
        result = result + object->m_region.Corner() + object->ClientOrigin();
    return result;
}

ZafPositionStruct ZafWindowObject::ConvertToObjectPosition(const ZafPositionStruct& screen) const
{
    return screen - ConvertToScreenPosition({});
}

ZafRegionStruct ZafWindowObject::ScreenRegion() const
{
    const ZafPositionStruct corner = ConvertToScreenPosition({}) - ClientOrigin();
    return {corner.column, corner.line, corner.column + m_region.Width() - 1, corner.line + m_region.Height() - 1};
}

ZafRegionStruct ZafWindowObject::VisibleRegion() const
{
    ZafRegionStruct visible = ScreenRegion();
    for (const ZafWindowObject* object = this; object; object = object->m_parent) {
        if (!object->m_visible || object->m_stage == OFF)
            return ZAF_NOWHERE;
        if (object != this)
            visible = visible.Common(object->ClientOnScreen());
    }
    return visible;
}

ZafRegionStruct ZafWindowObject::ClientOnScreen() const
{
    ZafRegionStruct client = ScreenRegion();
    const ZafPositionStruct origin = ClientOrigin();
    client.left += origin.column;
    client.top += origin.line;
    client.right -= m_bordered ? BORDER : 0;
    client.bottom -= m_bordered ? BORDER : 0;
    return client;
}

void ZafWindowObject::SetRegion(const ZafRegionStruct& region)
{
    if (region == m_region)
        return;
    if (m_stage != OFF)
        windowManager->Moves(*this);
    m_region = region;
}

ZafRegionStruct ZafWindowObject::MaxRegion(ZafWindowObject*, int, int)
{
    const ZafRegionStruct client = ClientOnScreen();
    return {0, 0, client.Width() - 1, client.Height() - 1};
}

// --- events ---

ZafEventType ZafWindowObject::Event(const ZafEventStruct& event)
{
    switch (event.type) {
    case S_REDISPLAY:
        if (m_stage != OFF)
            windowManager->Damage(VisibleRegion());
        return event.type;
    case S_SIZE:
        if (m_regionType == 2 && m_parent)
            SetRegion(m_parent->MaxRegion(this));
        return event.type;
    case S_CREATE:
    case S_DESTROY:
    case S_PAINT:
    case S_LOST_FOCUS:
        return event.type;
    default:
        return S_UNKNOWN;
    }
}

ZafEventType ZafWindowObject::LogicalEvent(const ZafEventStruct& event)
{
    if (event.type != E_MOUSE)
        return event.type;
    ugl_event pointer;
    static_assert(sizeof pointer == sizeof event.data);
    std::memcpy(&pointer, event.data, sizeof pointer);
    const bool down = pointer.buttonState & UGL_LEFT, changed = pointer.buttonChange & UGL_LEFT;
    return down ? changed ? L_BEGIN_SELECT : L_CONTINUE_SELECT : changed ? L_END_SELECT : L_MOVE;
}

ZafEventType ZafWindowObject::DispatchMouseEvent(const ZafEventStruct& event) { return TakePointer(event); }

// The object that doesn't answer S_UNKNOWN to a press holds the pointer until the release.
ZafEventType ZafWindowObject::TakePointer(const ZafEventStruct& event)
{
    const ZafReference<> self(this);
    const ZafEventType answer = windowManager->Send(*this, event);
    if (answer != S_UNKNOWN)
        windowManager->Hold(self);
    return answer;
}

ZafWindowObject* ZafWindowObject::FindMouseObject(const ZafPositionStruct&) { return nullptr; }

void ZafWindowObject::NotifyFocus(ZafWindowObject*, bool) {}

ZafEventType ZafWindowObject::ScrollEvent(const ZafEventStruct&) { return S_UNKNOWN; }

void ZafWindowObject::AfterDialog(std::function<void()> work)
{
    if (windowManager && windowManager->DialogAbove(*this))
        windowManager->m_later.push_back({this, eventManager->GetCause(), std::move(work)});
    else
        work();
}

void ZafWindowObject::SetInitialDelay(int ms) { s_initialDelayMs = ms; }
int ZafWindowObject::InitialDelay() { return s_initialDelayMs; }
int ZafWindowObject::RepeatDelay() { return 40; }

// --- state ---

void ZafWindowObject::SetText(const char*) {}

const char* ZafWindowObject::Text() const { return ""; }

bool ZafWindowObject::SetDisabled(bool disabled)
{
    if (disabled == m_disabled)
        return disabled;
    m_disabled = disabled;
    if (disabled && windowManager)
        windowManager->DropPointer(*this);
    Redraw();
    return disabled;
}

bool ZafWindowObject::Disabled() const { return m_disabled || (m_parent && m_parent->Disabled()); }

bool ZafWindowObject::SetVisible(bool visible)
{
    if (visible == m_visible)
        return visible;
    const ZafRegionStruct before = VisibleRegion();
    m_visible = visible;
    if (m_stage == OFF)
        return visible;
    windowManager->m_unpainted |= visible;
    windowManager->Damage(visible ? VisibleRegion() : before);
    if (!visible)
        windowManager->DropPointer(*this);
    return visible;
}

bool ZafWindowObject::SetFocus(bool focus)
{
    if (m_stage != OFF) {
        const ZafReference<> self(this);  // a window that loses the focus may take others with it
        if (focus)
            windowManager->MoveFocus(this);
        else if (Focus())
            windowManager->MoveFocus(m_parent);
        return self && Focus();
    }
    m_wantsFocus = focus;
    for (ZafWindowObject* object = this; focus && object->m_parent; object = object->m_parent) {
        object->m_parent->m_wantsFocus = true;
        object->m_parent->NotifyFocus(object, true);
    }
    return focus;
}

bool ZafWindowObject::Focus() const
{
    for (const ZafWindowObject* object = windowManager ? windowManager->FocusObject() : nullptr; object;
         object = object->m_parent)
        if (object == this)
            return true;
    return false;
}

bool ZafWindowObject::SetNoncurrent(bool noncurrent) { return m_noncurrent = noncurrent; }

bool ZafWindowObject::SetSupportObject(bool support)
{
    if (!m_parent)
        m_support = support;
    return m_support;
}

// --- look ---

void ZafWindowObject::SetTextColor(u8 color, u8)
{
    if (std::exchange(m_textColor, color) != color)
        Redraw();
}

void ZafWindowObject::SetBackgroundColor(u8 color, u8)
{
    if (std::exchange(m_backgroundColor, color) != color)
        Redraw();
}

bool ZafWindowObject::SetBordered(bool bordered)
{
    if (std::exchange(m_bordered, bordered) != bordered)
        Redraw();
    return bordered;
}

void ZafWindowObject::Redraw()
{
    if (m_stage != OFF && windowManager->m_drawing != this)
        windowManager->Damage(VisibleRegion());
}

ZafEventType ZafWindowObject::Draw(const ZafEventStruct& event, ZafEventType code) { return ClassDraw(event, code); }

ZafEventType ZafWindowObject::ClassDraw(const ZafEventStruct&, ZafEventType code)
{
    ZafRegionStruct region = BeginDraw();
    if (m_bordered)
        DrawBorder(region, code);
    DrawBackground(region, code);
    EndDraw();
    return code;
}

ZafEventType ZafWindowObject::DrawBackground(ZafRegionStruct& region, ZafEventType code)
{
    display->SetBackground(m_backgroundColor);
    display->Rectangle(region.left, region.top, region.right, region.bottom, 0, true);
    return code;
}

ZafEventType ZafWindowObject::DrawBorder(ZafRegionStruct& region, ZafEventType code)
{
    display->SetForeground(Palette(ZAF_PM_DARK_SHADOW, PaletteState()).fore);
    for (int ring = 0; ring < BORDER; ++ring) {
        display->Rectangle(region.left, region.top, region.right, region.bottom, 1, false);
        region = {region.left + 1, region.top + 1, region.right - 1, region.bottom - 1};
    }
    return code;
}

ZafEventType ZafWindowObject::DrawFocus(ZafRegionStruct&, ZafEventType code) { return code; }

ZafRegionStruct ZafWindowObject::BeginDraw() { return BeginDraw(m_bordered ? ZafPositionStruct{} : ClientOrigin()); }

ZafRegionStruct ZafWindowObject::BeginDraw(const ZafPositionStruct& corner)
{
    ZafRegionStruct area = ScreenRegion();
    area.left += corner.column;
    area.top += corner.line;
    if (auto* screen = dynamic_cast<ZafScreenDisplay*>(display))
        screen->Push(area.Corner(), area, windowManager->BeginDraw(*this, area.Common(VisibleRegion())));
    return {0, 0, area.Width() - 1, area.Height() - 1};
}

void ZafWindowObject::EndDraw()
{
    auto* screen = dynamic_cast<ZafScreenDisplay*>(display);
    if (!screen)
        return;
    screen->Pop();
    if (!windowManager->m_painting)
        screen->Show();
}

int ZafWindowObject::PaletteState() const { return (Focus() ? ZAF_PM_FOCUS : 0) | (Disabled() ? ZAF_PM_DISABLED : 0); }

ZafPaletteStruct ZafWindowObject::Palette(int type, int state)
{
    ZafPaletteStruct palette = MapClassPalette(type, state);
    if (type == ZAF_PM_TEXT) {
        palette.fore = m_textColor;
        palette.back = m_backgroundColor;
    }
    return palette;
}

ZafPaletteStruct ZafWindowObject::MapClassPalette(int type, int state)
{
    // clang-format off
    static constexpr ZafPaletteMap map[]{
        //                                     line fill  fore                back
        {ZAF_PM_BACKGROUND,   0,                {0, 0, ZAF_CLR_BLACK,     ZAF_CLR_WHITE}},
        {ZAF_PM_TEXT,         ZAF_PM_DISABLED,  {0, 0, ZAF_CLR_DARKGRAY,  ZAF_CLR_WHITE}},
        {ZAF_PM_TEXT,         0,                {0, 0, ZAF_CLR_BLACK,     ZAF_CLR_WHITE}},
        {ZAF_PM_LIGHT_SHADOW, 0,                {0, 0, ZAF_CLR_WHITE,     ZAF_CLR_LIGHTGRAY}},
        {ZAF_PM_DARK_SHADOW,  0,                {0, 0, ZAF_CLR_DARKGRAY,  ZAF_CLR_BLACK}},
    };
    // clang-format on
    const ZafPaletteStruct* palette = ZafFindPalette(map, type, state);
    return palette ? *palette : ZafPaletteStruct{};
}
