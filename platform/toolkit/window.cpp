/*
 * Keeps a window's children and support objects in two lists and in step with the window's stage:
 * what is added to a window on the screen enters at once, what is taken out leaves first. Pointer
 * events go down through DispatchMouseEvent and fall back to the window when the child answers
 * S_UNKNOWN. Calls into a child can end in the deletion of that child or of the window, so
 * references are held across them and asked afterwards. A dialog runs a nested event loop in
 * Control until Event hands End an answer.
 */
#include "platform/toolkit/window.h"

#include "platform/toolkit/application.h"
#include "platform/toolkit/display.h"

#include <utility>

namespace {

constexpr int TITLE = 21;

}  // namespace

// --- windows ---

ZafWindow::ZafWindow(int left, int top, int width, int height) : ZafWindowObject(left, top, width, height)
{
    m_asWindow = this;
}

ZafWindow::ZafWindow(const ZafWindow& other) : ZafWindowObject(other)
{
    m_asWindow = this;
    // Add puts each duplicate into the list that its m_support asks for. m_focusChild isn't
    // copied, as it would point into the other window; Add notes a new one if a duplicate wants
    // the focus.
    for (const ZafList* list : {&other.m_children, &other.m_supports})
        for (ZafElement* child = list->First(); child; child = child->Next())
            ZafWindow::Add(static_cast<ZafWindowObject*>(child)->Duplicate());
}

ZafWindow::~ZafWindow()
{
    if (m_stage != OFF)
        ForEach([](ZafWindowObject& child) { child.Leave(); });
    m_children.Destroy();
    m_supports.Destroy();
    // The base destructor still runs after this, when the lists are gone, so nothing may reach
    // them through this pointer any more.
    m_asWindow = nullptr;
}

ZafWindowObject* ZafWindow::Duplicate() { return new ZafWindow(*this); }

void ZafWindow::ForEach(const std::function<void(ZafWindowObject&)>& call)
{
    const ZafReference<> self(this);
    for (ZafList* list : {&m_children, &m_supports}) {
        ZafList::Walk walk(*list);
        while (ZafElement* child = walk.Next())
            call(*static_cast<ZafWindowObject*>(child));
        // A call may have deleted this window and m_supports with it.
        if (!self)
            return;
    }
}

ZafWindowObject* ZafWindow::Add(ZafWindowObject* child, ZafWindowObject* position)
{
    if (!child || child->m_parent == this)
        return child;
    // An object has one holder at a time: its former window gives it up, or the manager if it
    // stood on the screen by itself.
    if (child->m_parent)
        child->m_parent->m_asWindow->Subtract(child);
    else if (child->m_stage != OFF)
        windowManager->Subtract(child);

    (child->m_support ? m_supports : m_children).Add(child, position);
    child->m_parent = this;
    // The wish travels upwards. If a button that wants the focus is added to a group, and then the
    // group to a window, the window notes the group and the group notes the button.
    if (child->m_wantsFocus) {
        m_wantsFocus = true;
        NotifyFocus(child, true);
    }
    if (m_stage != OFF) {
        const ZafReference<> added(child);
        child->Enter(m_stage);
        if (added)
            child->Redraw();
    }
    return child;
}

ZafWindowObject* ZafWindow::Subtract(ZafWindowObject* child)
{
    if (!child || child->m_parent != this)
        return child;
    if (child->m_stage != OFF) {
        const ZafReference<> leaving(child);
        // Measured while the child is still on the screen and has its parent, whose bounds clip
        // it.
        const ZafRegionStruct place = child->VisibleRegion();
        child->Leave();
        windowManager->Damage(place);
        // Leaving may have deleted the child or moved it to another window; then there is nothing
        // left to take out here.
        if (!leaving || child->m_parent != this)
            return child;
        windowManager->Forget(*child);
    }
    child->List()->Subtract(child);
    child->m_parent = nullptr;
    return child;
}

void ZafWindow::Destroy()
{
    // Starts again at the first child each time, since Subtract may change more of the list than
    // this one. If the child is deleted on the way, the reference gives null and the delete does
    // nothing.
    while (ZafWindowObject* child = First()) {
        const ZafReference<> removed(child);
        Subtract(child);
        delete removed.get();
    }
}

ZafWindowObject* ZafWindow::operator()(int index) const
{
    ZafWindowObject* child = index < 0 ? nullptr : First();
    while (child && index-- > 0)
        child = child->Next();
    return child;
}

// On the screen, what fills the window follows its size.
void ZafWindow::SetRegion(const ZafRegionStruct& region)
{
    const bool resized = region.Width() != m_region.Width() || region.Height() != m_region.Height();
    ZafWindowObject::SetRegion(region);
    // A mere move changes nothing inside.
    if (!resized || m_stage != READY)
        return;
    const ZafReference<> self(this);
    ZafList::Walk walk(m_supports);
    while (ZafElement* child = walk.Next())
        static_cast<ZafWindowObject*>(child)->Event(ZafEventStruct(S_SIZE));
    if (self)
        Event(ZafEventStruct(S_SCROLL_RANGE));
}

ZafEventType ZafWindow::Event(const ZafEventStruct& event)
{
    switch (event.type) {
    case S_CLOSE:
        if (m_parent)
            return S_UNKNOWN;  // the window around it is meant
        // Close may delete this window, so only the event is read afterwards.
        if (m_stage != OFF)
            windowManager->Close(*this);
        return event.type;
    case S_SCROLL_RANGE:
        return event.type;
    case S_VSCROLL:
    case S_HSCROLL:
    case S_VSCROLL_SET:
    case S_HSCROLL_SET:
    case -300:
    case -301:
    case -555:
    case -556:
        return ScrollEvent(event);
    default:
        return ZafWindowObject::Event(event);
    }
}

ZafEventType ZafWindow::DispatchMouseEvent(const ZafEventStruct& event)
{
    if (ZafWindowObject* child = FindMouseObject(event.position)) {
        const ZafReference<> self(this);
        ZafEventStruct forChild = event;
        forChild.position = event.position - child->m_region.Corner() - child->ClientOrigin();
        const ZafEventType answer = child->DispatchMouseEvent(forChild);
        if (answer != S_UNKNOWN || !self || m_stage == OFF)
            return answer;
    }
    return TakePointer(event);
}

ZafWindowObject* ZafWindow::FindMouseObject(const ZafPositionStruct& position)
{
    // Searches against the order of drawing, so that the topmost object wins. A disabled child is
    // found too; only hidden ones are passed over.
    for (const ZafList* list : {&m_supports, &m_children})
        for (ZafElement* element = list->Last(); element; element = element->Previous())
            if (auto* child = static_cast<ZafWindowObject*>(element); child->m_visible && child->IsHit(position))
                return child;
    return nullptr;
}

void ZafWindow::NotifyFocus(ZafWindowObject* child, bool focus)
{
    // Losing the focus doesn't clear the note, so the window still knows which child had it last.
    if (focus)
        m_focusChild = child;
}

ZafEventType ZafWindow::ScrollEvent(const ZafEventStruct&) { return S_UNKNOWN; }

// --- groups ---

ZafGroup::ZafGroup(int left, int top, int width, int height, const char* title)
    : ZafWindow(left, top, width, height), m_title(title ? title : "")
{
}

ZafWindowObject* ZafGroup::Duplicate() { return new ZafGroup(*this); }

void ZafGroup::SetText(const char* title)
{
    // Copied first, because the title may point into m_title, as the answer of Text does.
    const std::string text = title ? title : "";
    if (std::exchange(m_title, text) != text)
        Redraw();
}

ZafPositionStruct ZafGroup::ClientOrigin() const
{
    ZafPositionStruct origin = ZafWindow::ClientOrigin();
    if (OnScreen() && !m_title.empty())
        origin.line += TITLE;
    return origin;
}

ZafEventType ZafGroup::DrawFrame(const ZafEventStruct&, ZafEventType code)
{
    if (m_title.empty())
        return code;
    ZafRegionStruct region = BeginDrawFrame();
    region.bottom = region.top + TITLE - 1;
    DrawBackground(region, code);
    display->SetPalette(Palette(ZAF_PM_TEXT, PaletteState()));
    display->Text(region.left, region.top, region.right, region.bottom, Text(), -1, hzCenter, vtCenter);
    EndDraw();
    return code;
}

ZafRegionStruct ZafGroup::BeginDrawFrame() { return BeginDraw({}); }

// --- dialogs ---

ZafDialogWindow::ZafDialogWindow(int left, int top, int width, int height) : ZafWindow(left, top, width, height) {}

ZafEventType ZafDialogWindow::Event(const ZafEventStruct& event)
{
    if (event.type >= S_DLG_OK && event.type <= S_DLG_CANCEL) {
        End(event.type);
        return event.type;
    }
    // While Control runs, closing only ends the loop, and the dialog stays the caller's. Otherwise
    // ZafWindow closes it like any window.
    if (event.type == S_CLOSE && m_running) {
        End(event.type);
        return event.type;
    }
    return ZafWindow::Event(event);
}

void ZafDialogWindow::End(ZafEventType answer)
{
    // The first answer counts: with S_DLG_OK followed by S_CLOSE, Control answers S_DLG_OK.
    if (m_running && m_answer == 0)
        m_answer = answer;
}

ZafEventType ZafDialogWindow::Control(unsigned)
{
    ZafWindowManager* manager = windowManager;
    if (!manager || m_running)
        return S_CLOSE;
    m_running = true;
    // Once the manager has stopped, the answer is there beforehand, so the condition for ending
    // the loop holds from the start.
    m_answer = manager->m_stopped ? ZafEventType{S_DLG_CANCEL} : 0;
    const ZafReference<ZafDialogWindow> self(this);
    // The reference is asked first, since m_answer is gone with a deleted dialog.
    manager->RunDialog(*this, [&] { return !self || m_answer != 0; });
    if (!self)
        return S_CLOSE;
    m_running = false;
    return m_answer;
}
