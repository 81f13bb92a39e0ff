// The one place that decides what a handler may do to the objects around it. It may add, take out and delete anything,
// for the toolkit holds no plain pointer across a call of a handler: only references, which are null when the object is
// gone, and list walks, which step over what has left.
//
// A window that closes leaves the screen at once, but the handlers that closed it still run. It is destroyed between
// two events of a loop that began before the window was made: no handler of it can be below such a loop.
#include "platform/toolkit/application.h"

#include <algorithm>
#include <utility>

namespace {

// An object counts as inside itself; null is inside nothing.
bool inside(const ZafWindowObject* inner, const ZafWindowObject& outer)
{
    while (inner && inner != &outer)
        inner = inner->Parent();
    return inner;
}

}  // namespace

ZafWindowManager::ZafWindowManager() = default;

ZafWindowManager::~ZafWindowManager()
{
    // Taken out but not deleted: windows that were never closed remain their owners'.
    while (ZafWindowObject* window = Last())
        Subtract(window);
    m_later.clear();
    // No window number is below 0, so Settle now deletes all that were closed. The delayed work
    // was dropped before, so none of it runs.
    m_loopBegan = 0;
    Settle();
}

// --- windows ---

ZafWindowObject* ZafWindowManager::First() const { return static_cast<ZafWindowObject*>(m_windows.First()); }
ZafWindowObject* ZafWindowManager::Last() const { return static_cast<ZafWindowObject*>(m_windows.Last()); }

ZafWindowObject* ZafWindowManager::Add(ZafWindowObject* window, ZafWindowObject*)
{
    if (!window || window->List() == &m_windows)
        return window;
    // An object has one place at a time, so it leaves its parent first.
    if (window->m_parent)
        window->m_parent->m_asWindow->Subtract(window);
    // A window that was closed and comes back before Settle ran must not be deleted any more.
    std::erase_if(m_closed, [window](const ZafReference<>& closed) { return closed.get() == window; });

    // Entering runs handlers, which may delete the window or take it out again; then there is
    // nothing to paint or to focus.
    const ZafReference<> added(window);
    m_windows.Add(window);
    window->Enter(ZafWindowObject::READY);
    if (!added || !window->OnScreen())
        return window;
    Damage(window->VisibleRegion());
    Turn(window->VisibleRegion(), ZafWindowObject::eventManager->GetCause());
    if (window->Visible())
        Activate(window);
    return window;
}

ZafWindowObject* ZafWindowManager::Subtract(ZafWindowObject* window)
{
    if (!window || window->List() != &m_windows)
        return window;
    const ZafReference<> leaving(window);
    // Asked before Leave, while the window still has its place on the screen.
    const ZafRegionStruct place = window->VisibleRegion();
    window->Leave();
    // Done before the check below, for the place has changed even if a handler has deleted the
    // window or added it again meanwhile.
    Damage(place);
    Turn(place, ZafWindowObject::eventManager->GetCause());
    if (!leaving || window->List() != &m_windows)
        return window;
    m_windows.Subtract(window);
    Forget(*window);
    return window;
}

void ZafWindowManager::Close(ZafWindowObject& window)
{
    const ZafReference<> closing(&window);
    Subtract(&window);
    // One that isn't destroyable stays with its owner. The others wait in m_closed for Settle, as
    // a handler of theirs may be what called this.
    if (closing && window.Destroyable())
        m_closed.push_back(closing);
}

// What had to wait until no handler needs it any more.
void ZafWindowManager::Settle()
{
    for (std::size_t at = 0; at < m_closed.size();) {
        ZafWindowObject* window = m_closed[at].get();
        // Windows made before the running loop began may have a handler waiting below it. If 7
        // windows existed when a dialog started, m_loopBegan is 8: number 7 has to wait until that
        // dialog is over, number 8 can go now.
        if (window && window->m_number < m_loopBegan) {
            ++at;
            continue;
        }
        // Out of the list before the delete, whose handlers may change the list. If the window is
        // gone already, the reference is null and the delete does nothing.
        m_closed.erase(m_closed.begin() + static_cast<std::ptrdiff_t>(at));
        delete window;
        at = 0;  // it may have closed others
    }
    for (std::size_t at = 0; at < m_later.size();) {
        // A copy, because the entry is erased before the work runs. Work for an object that is
        // gone is dropped; work for one below a running dialog waits until the dialog has left.
        const ZafReference<> object = m_later[at].object;
        if (object && DialogAbove(*object.get())) {
            ++at;
            continue;
        }
        const std::function<void()> work = std::move(m_later[at].work);
        // The work counts as done for the cause it was put off with, not for that of the event
        // just handled.
        ZafWindowObject::eventManager->SetCause(m_later[at].cause);
        m_later.erase(m_later.begin() + static_cast<std::ptrdiff_t>(at));
        if (object)
            work();
        // The work may have added or settled anything, so the search starts over.
        at = 0;
    }
}

// --- the loop ---

bool ZafWindowManager::Pass(const Ended& ended)
{
    ZafEventManager& events = *ZafWindowObject::eventManager;
    events.ReadInput();
    const u64 end = events.m_next;  // what the handlers add waits for the next pass
    bool busy = false;
    ZafEventStruct event;
    // Asked before each event: once the loop has ended, the rest of the queue is left to the loop
    // outside.
    while (!ended() && events.Take(end, event)) {
        Event(event);
        Settle();
        busy = true;
    }
    if (ended())
        return true;
    // Painting comes after all events of the pass, so several changes are painted together.
    busy |= Paint();
    events.PollAll();
    Settle();
    // Work that is still left makes the pass busy too, and Wait is told so.
    return busy || !events.m_queue.empty() || !m_damage.empty() || !m_moved.empty();
}

void ZafWindowManager::Loop(const Ended& ended)
{
    while (!ended()) {
        const bool busy = Pass(ended);
        // Asked again, or a loop that has just ended would still wait.
        if (!ended())
            ZafWindowObject::eventManager->Wait(busy);
    }
}

void ZafWindowManager::RunDialog(ZafDialogWindow& dialog, const Ended& ended)
{
    const ZafReference<ZafDialogWindow> running(&dialog);
    // The number is kept on the stack, so that dialogs may nest; each puts back that of the loop
    // around it.
    const u64 outer = std::exchange(m_loopBegan, ZafWindowObject::s_made + 1);
    // Before Add, so it already counts as running when its first handlers are called.
    m_dialogs.push_back(running);
    if (m_touch != FREE) {
        m_touch = SWALLOWED;  // the finger that opened it still rests on what is now below
        // Holds now answers no for the former holder, so it has to be painted again.
        if (m_holder)
            m_holder->Redraw();
    }
    Add(&dialog);
    Loop(ended);
    // Inner dialogs return before outer ones, so the last entry is this dialog.
    m_dialogs.pop_back();
    m_loopBegan = outer;
    // The dialog may have been deleted while it ran; then this passes null, which Subtract
    // ignores. It is only taken out here, not deleted.
    Subtract(running.get());
}

void ZafWindowManager::Stop()
{
    m_stopped = true;
    // All of them, not just the innermost: each nested loop has to end before the outermost can
    // return.
    for (const ZafReference<ZafDialogWindow>& dialog : m_dialogs)
        if (dialog)
            dialog->End(S_DLG_CANCEL);
}

ZafDialogWindow* ZafWindowManager::ModalDialog() const
{
    // Innermost first. One that has left the screen is passed over even if its loop still runs,
    // and the dialog below it is the modal one again.
    for (auto dialog = m_dialogs.rbegin(); dialog != m_dialogs.rend(); ++dialog)
        if (*dialog && (*dialog)->OnScreen())
            return dialog->get();
    return nullptr;
}

bool ZafWindowManager::DialogAbove(ZafWindowObject& object) const
{
    const ZafWindowObject* root = object.RootObject();
    const auto running = [&](const ZafWindowObject* window) {
        return std::ranges::any_of(m_dialogs, [window](const auto& dialog) { return dialog.get() == window; });
    };
    // This also guards the walk below, which goes from the front until it meets `root` and would
    // run off the end for a window that isn't in the list.
    if (root->List() != &m_windows)
        return false;
    for (const ZafWindowObject* window = Last(); window != root; window = window->Previous())
        if (running(window))
            return true;
    return false;
}

// --- events ---

ZafEventType ZafWindowManager::Event(const ZafEventStruct& event)
{
    if (event.target)
        return SendUp(event.target, event);
    if (event.type == E_MOUSE)
        return Pointer(event);
    // Answers for a dialog go to the modal one, even if another window was opened in front of it;
    // everything else goes to the front window.
    const bool answer = event.type >= S_DLG_OK && event.type <= S_DIALOG_LAST;
    ZafWindowObject* window = answer ? ModalDialog() : Last();
    return window ? Send(*window, event) : ZafEventType{S_UNKNOWN};
}

// A dialog ends with the answer of its own Event.
ZafEventType ZafWindowManager::Send(ZafWindowObject& object, const ZafEventStruct& event)
{
    const ZafReference<> receiver(&object);
    const ZafEventType answer = object.Event(event);
    // The receiver may be deleted by its own Event. Unchecked, its null would equal the null of a
    // dialog that is gone too, and End would be called on nothing.
    if (receiver && answer >= S_DLG_OK && answer <= S_DIALOG_LAST)
        for (const ZafReference<ZafDialogWindow>& dialog : m_dialogs)
            if (dialog.get() == receiver.get())
                dialog->End(answer);
    return answer;
}

// To the object, then to its parents as long as nobody handles it.
ZafEventType ZafWindowManager::SendUp(ZafWindowObject* object, const ZafEventStruct& event)
{
    ZafEventType answer = S_UNKNOWN;
    for (ZafReference<> receiver(object); receiver && answer == S_UNKNOWN;) {
        // Noted before the handler runs, which may delete the receiver or move it elsewhere.
        const ZafReference<> parent(receiver->m_parent);
        ZafEventStruct own = event;
        // Converted anew from the screen position for each receiver, since each has an origin of
        // its own.
        if (event.type == E_MOUSE)
            own.position = receiver->ConvertToObjectPosition(event.position);
        answer = Send(*receiver.get(), own);
        receiver = parent;
    }
    return answer;
}

// The front window there. Below a running dialog nothing is touched.
ZafWindowObject* ZafWindowManager::HitWindow(const ZafPositionStruct& screen) const
{
    const ZafWindowObject* dialog = ModalDialog();
    for (ZafWindowObject* window = Last(); window; window = window->Previous()) {
        if (window->m_visible && window->m_region.Contains(screen))
            return window;
        // Windows in front of the dialog were looked at before this and can still be touched.
        if (window == dialog)
            break;
    }
    return nullptr;
}

namespace {

ZafWindowObject* innermost(ZafWindowObject* object, const ZafPositionStruct& screen)
{
    while (ZafWindowObject* child = object->FindMouseObject(object->ConvertToObjectPosition(screen)))
        object = child;
    return object;
}

}  // namespace

ZafEventType ZafWindowManager::Pointer(const ZafEventStruct& event)
{
    const ZafEventType code = ZafWindowObject::LogicalEvent(event);
    if (code == L_BEGIN_SELECT)
        return Press(event);
    // Copied first, because SetCapture clears both; the release still has to reach whoever held
    // the touch.
    const Touch touch = m_touch;
    const ZafReference<> holder = m_holder;
    if (code == L_END_SELECT)
        SetCapture(nullptr);  // before its handler, which may run a dialog with touches of its own
    // The holder gets the event wherever the finger is, even outside of it.
    if (touch == HELD && holder) {
        m_touchedAt = ticksUp();
        return SendUp(holder.get(), event);
    }
    // A swallowed touch, or one whose holder is gone, reaches nobody until the finger is lifted.
    ZafWindowObject* window = touch == FREE ? HitWindow(event.position) : nullptr;
    return window ? Deliver(*window, event) : ZafEventType{S_UNKNOWN};
}

ZafEventType ZafWindowManager::Press(const ZafEventStruct& event)
{
    SetCapture(nullptr);
    // The starting point for each early return below: the moves and the release that follow such a
    // press reach nobody either.
    m_touch = SWALLOWED;
    m_pressDone = false;
    if (IsUnseen(event.position))
        return S_UNKNOWN;
    // Only after the check above, so that an ignored press doesn't make later changes look like
    // answers to the operator.
    m_touchedAt = ticksUp();
    const ZafReference<> window(HitWindow(event.position));
    // The focus moves before the press is delivered. A press beside all windows still gives it
    // back to a modal dialog that has lost it.
    if (window)
        FocusPressed(innermost(window.get(), event.position));
    else if (ZafDialogWindow* dialog = ModalDialog(); dialog && !dialog->Focus())
        Activate(dialog);
    // The handlers of the focus change may have closed the window.
    if (!window || !window->OnScreen() || m_pressDone)
        return S_UNKNOWN;
    // While the window handles the press, Hold can turn this into HELD or SWALLOWED. If nobody
    // does, the touch is free and its moves go by hit test.
    m_touch = DECIDING;
    const ZafEventType answer = Deliver(*window.get(), event);
    if (m_touch == DECIDING)
        m_touch = FREE;
    return answer;
}

void ZafWindowManager::Turn(ZafWindowObject& object)
{
    constexpr int TICKS_TO_ANSWER = 20;
    const ZafRegionStruct place = object.VisibleRegion();
    const ZafPositionStruct middle{(place.left + place.right) / 2, (place.top + place.bottom) / 2};
    // A change soon after a touch counts as the operator's doing: 12 ticks after it does, 20 ticks
    // after it has the cause of the current event.
    const bool isAnswer = ticksSince(m_touchedAt) < TICKS_TO_ANSWER;
    const Cause cause = isAnswer ? Cause::OPERATOR : ZafWindowObject::eventManager->GetCause();
    if (HitWindow(middle) == object.RootObject())  // whatever lies above is the same as before
        Turn(place, cause);
    // Something that changed by itself must not go on receiving a touch that was meant for what
    // stood there before.
    if (cause == Cause::ITSELF)
        DropPointer(object);
}

void ZafWindowManager::Turn(const ZafRegionStruct& place, Cause cause)
{
    // Entries too old to matter to IsUnseen go here, which keeps the list short.
    std::erase_if(m_turned, [](const Turned& turned) { return !isMissed(turned.at); });
    if (cause != Cause::REBUILD && !place.Empty())
        m_turned.push_back({place, cause, ticksUp()});
}

bool ZafWindowManager::IsUnseen(const ZafPositionStruct& screen) const
{
    // The latest change at that point decides. This is why changes by the operator are noted as
    // well: they cover an older one at the same place that came by itself.
    const auto last = std::find_if(m_turned.rbegin(), m_turned.rend(),
                                   [&](const Turned& turned) { return turned.place.Contains(screen); });
    return last != m_turned.rend() && last->cause == Cause::ITSELF && isMissed(last->at);
}

// By hit test from the window down. What is disabled takes nothing and hides what lies below.
ZafEventType ZafWindowManager::Deliver(ZafWindowObject& window, const ZafEventStruct& event)
{
    if (innermost(&window, event.position)->Disabled()) {
        // The rest of a press on something disabled is swallowed; a mere move leaves the state of
        // the touch alone.
        m_touch = m_touch == DECIDING ? SWALLOWED : m_touch;
        return S_UNKNOWN;
    }
    ZafEventStruct own = event;
    own.position = window.ConvertToObjectPosition(event.position);
    return window.DispatchMouseEvent(own);
}

void ZafWindowManager::Hold(const ZafReference<>& object)
{
    // Only the first claim during a press counts.
    if (m_touch != DECIDING)
        return;
    // The object may have been hidden, disabled or deleted by its own handler; then the touch is
    // swallowed rather than held.
    const bool usable = object && object->OnScreen() && object->m_visible && !object->Disabled();
    m_touch = usable ? HELD : SWALLOWED;
    m_holder = object;
}

void ZafWindowManager::SetCapture(ZafWindowObject* object)
{
    m_touch = object ? HELD : FREE;
    m_holder = object;
}

// m_holder stays set while a touch is swallowed, so it means something only together with HELD.
ZafWindowObject* ZafWindowManager::Capture() const { return m_touch == HELD ? m_holder.get() : nullptr; }

bool ZafWindowManager::Holds(const ZafWindowObject& object) const
{
    // As long as the press is being decided, every object may take itself for the holder.
    return m_touch == DECIDING || (m_touch == HELD && m_holder.get() == &object);
}

// --- focus ---

ZafWindowObject* ZafWindowManager::FocusObject() const { return m_focus.get(); }

// To the object pressed, or to the nearest parent that takes it.
void ZafWindowManager::FocusPressed(ZafWindowObject* pressed)
{
    for (ZafReference<> object(pressed); object;) {
        const ZafReference<> parent(object->m_parent);
        if (!object->m_noncurrent && !object->Disabled()) {
            object->SetFocus(true);
            // SetFocus may delete the object or be refused; in both cases the parent noted before
            // is tried.
            if (object && object->Focus())
                return;
        }
        object = parent;
    }
}

void ZafWindowManager::MoveFocus(ZafWindowObject* object)
{
    if (object == m_focus.get())
        return;
    // From the innermost outwards, leaving out parents that also contain the new object. Going
    // from C in B in A to D in A, C and B lose the focus and A keeps it.
    std::vector<ZafReference<>> losing;
    for (ZafWindowObject* old = m_focus.get(); old; old = old->m_parent)
        if (!inside(object, *old))
            losing.emplace_back(old);
    // Set before anyone is told, so that handlers asking for the focus get the new object.
    m_focus = object;
    for (; object && object->m_parent; object = object->m_parent)
        object->m_parent->NotifyFocus(object, true);
    for (const ZafReference<>& old : losing) {
        // An earlier handler may have deleted this one, taken it off the screen or given it the
        // focus back; then it has lost nothing.
        if (!old || !old->OnScreen() || old->Focus())
            continue;
        if (old->m_parent)
            old->m_parent->NotifyFocus(old.get(), false);
        old->Event(ZafEventStruct(S_LOST_FOCUS));
    }
}

// The focus goes to where it was in this window before.
void ZafWindowManager::Activate(ZafWindowObject* window)
{
    while (window->m_asWindow) {
        ZafWindowObject* child = window->m_asWindow->m_focusChild.get();
        // A remembered child that was moved to another parent no longer counts.
        if (!child || child->m_parent != window)
            break;
        window = child;
    }
    MoveFocus(window);
}

// Whoever loses the pointer sees nothing more of that touch, nor does anybody else.
void ZafWindowManager::DropPointer(const ZafWindowObject& object)
{
    if (m_touch != HELD || !m_holder || !inside(m_holder.get(), object))
        return;
    m_touch = SWALLOWED;
    m_holder->Redraw();
}

void ZafWindowManager::Forget(ZafWindowObject& object)
{
    DropPointer(object);
    ZafWindowObject::eventManager->DropTimers(object);
    // With the focus elsewhere there is nothing to pass on. With no focus at all the search goes
    // on, so that some window gets it.
    if (m_focus && !object.Focus())
        return;
    // A child taken out of a window that stays leaves the focus to its parent.
    if (object.m_parent && object.m_parent->OnScreen()) {
        MoveFocus(object.m_parent);
        return;
    }
    ZafWindowObject* front = Last();
    // Otherwise it goes to the frontmost visible window but this one, or to nobody.
    while (front && (front == &object || !front->OnScreen() || !front->m_visible))
        front = front->Previous();
    if (front)
        Activate(front);
    else
        m_focus = nullptr;
}
