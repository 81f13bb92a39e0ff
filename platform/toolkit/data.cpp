/*
 * Provides the palette lookup, the linked list and the shared data that widgets rest on. List
 * elements carry their own links and take themselves out when deleted, while walks registered with
 * the list are adjusted, so elements may go during a walk. Shared data keeps receivers under a
 * key, tells them after a change, and is deleted by the release that leaves it without receivers,
 * if it is destroyable.
 */
#include "platform/toolkit/data.h"

#include "platform/graphics/graphics.h"

#include <algorithm>
#include <utility>

const ZafPaletteStruct* ZafFindPalette(std::span<const ZafPaletteMap> map, int type, int state)
{
    // A row matches when its state bits are all among those asked for: row state 1 matches state
    // 3, row state 4 does not. A row with state 0 matches every state of its type, and the first
    // match wins, so special rows must stand before general ones.
    const auto entry =
        std::ranges::find_if(map, [&](const ZafPaletteMap& row) { return row.type == type && !(row.state & ~state); });
    return entry == map.end() ? nullptr : &entry->palette;
}

// --- lists ---

ZafElement::~ZafElement()
{
    if (m_list)
        m_list->Subtract(this);
}

ZafList::~ZafList()
{
    // Destroying the elements still adjusts the walks, so these are cut off afterwards. A walk
    // that outlives the list then gets null from Next.
    Destroy();
    for (Walk* walk = m_walks; walk; walk = walk->m_outer)
        walk->m_list = nullptr;
}

ZafElement* ZafList::Add(ZafElement* element, ZafElement* position)
{
    // An element already in this list keeps its place, whatever position says.
    if (!element || element->m_list == this)
        return element;
    if (element->m_list)
        element->m_list->Subtract(element);
    // The element goes in before position; if that is null or belongs to another list, it goes to
    // the end.
    ZafElement* next = position && position->m_list == this ? position : nullptr;
    ZafElement* previous = next ? next->m_previous : m_last;
    element->m_list = this;
    element->m_next = next;
    element->m_previous = previous;
    (next ? next->m_previous : m_last) = element;
    (previous ? previous->m_next : m_first) = element;
    ++m_count;
    return element;
}

ZafElement* ZafList::Subtract(ZafElement* element)
{
    if (!element || element->m_list != this)
        return element;
    // A walk standing on the element steps back, so its next step reaches the follower: in A, B,
    // C, removing B during its turn leads on to C. If the first element goes, the walk restarts at
    // the new first.
    for (Walk* walk = m_walks; walk; walk = walk->m_outer)
        if (walk->m_current == element)
            walk->m_current = element->m_previous;
    (element->m_next ? element->m_next->m_previous : m_last) = element->m_previous;
    (element->m_previous ? element->m_previous->m_next : m_first) = element->m_next;
    element->m_list = nullptr;
    element->m_next = element->m_previous = nullptr;
    --m_count;
    return element;
}

void ZafList::Destroy()
{
    // The destructor of the element subtracts it, which moves m_first on and ends the loop.
    while (m_first)
        delete m_first;
}

ZafList::Walk::Walk(ZafList& list) : m_list(&list), m_outer(std::exchange(list.m_walks, this)) {}

ZafList::Walk::~Walk()
{
    // Walks form a stack, so they must end in the reverse order of their start, as nested local
    // objects do.
    if (m_list)
        m_list->m_walks = m_outer;
}

ZafElement* ZafList::Walk::Next()
{
    // At the end the walk stays on the last element, so a later call finds elements added since.
    ZafElement* next = !m_list ? nullptr : m_current ? m_current->m_next : m_list->m_first;
    if (next)
        m_current = next;
    return next;
}

// --- shared data ---

void ZafData::AddReceiver(const void* who, std::function<int(int)> changed, int flags)
{
    m_receivers.push_back({who, std::move(changed), flags});
}

void ZafData::RemoveReceiver(const void* who)
{
    // All entries under the key go, even if it was added more than once.
    std::erase_if(m_receivers, [who](const Receiver& receiver) { return receiver.who == who; });
}

void ZafData::Release(ZafData* data, const void* who)
{
    if (!data)
        return;
    // The caller's entry must go first, or the list would not be empty for the last user. The
    // pointer may be dead after this call.
    data->RemoveReceiver(who);
    if (data->m_destroyable && data->m_receivers.empty())
        delete data;
}

void ZafData::Changed()
{
    // A receiver may come or go meanwhile: each one that is still there is told.
    const std::vector<Receiver> told = m_receivers;
    // Looping over the copy keeps the iteration valid when a callback alters m_receivers. A
    // receiver added meanwhile is not told of this change.
    for (const Receiver& receiver : told)
        if (receiver.flags & ON_CHANGE &&
            std::ranges::find(m_receivers, receiver.who, &Receiver::who) != m_receivers.end())
            receiver.changed(ON_CHANGE);
}

ZafStringData::ZafStringData(const char* text, int maxLength, bool, bool destroyable)
    : m_text(text ? text : ""), m_maxLength(maxLength), m_none(!text)
{
    SetDestroyable(destroyable);
    Limit();
}

void ZafStringData::Limit()
{
    // A negative maximum means no limit; with 5, "abcdefg" becomes "abcde".
    if (m_maxLength >= 0 && Length() > m_maxLength)
        m_text.resize(static_cast<std::size_t>(m_maxLength));
}

void ZafStringData::SetText(const char* text)
{
    const std::string changed = text ? text : "";  // it may be a part of the old one
    // Null and empty text hold the same characters but count as different, so going from one to
    // the other is a change.
    if (m_none == !text && changed == m_text)
        return;
    m_text = changed;
    m_none = !text;
    // The text is cut before receivers are told, so they see its final form.
    Limit();
    Changed();
}

void ZafStringData::SetChar(int position, char character)
{
    if (position < 0 || position >= Length() || m_text[static_cast<std::size_t>(position)] == character)
        return;
    m_text[static_cast<std::size_t>(position)] = character;
    m_text.resize(std::min(m_text.size(), m_text.find('\0')));  // a terminator ends it
    Changed();
}

void ZafStringData::Insert(int position, const char* text)
{
    if (!text || !*text)
        return;
    // A position outside the text is moved to the nearest end. The text is copied first, as it may
    // point into the string being changed.
    m_text.insert(static_cast<std::size_t>(std::clamp(position, 0, Length())), std::string(text));
    m_none = false;
    Limit();
    Changed();
}

void ZafStringData::Remove(int position, int count)
{
    if (position < 0 || position >= Length() || count <= 0)
        return;
    // A count past the end removes just the rest: position 3 and count 10 on five letters leave
    // three.
    m_text.erase(static_cast<std::size_t>(position), static_cast<std::size_t>(count));
    Changed();
}

ZafBitmapStruct::ZafBitmapStruct(int columns, int rows, u8* pixels, bool staticArray)
    : width(columns), height(rows), m_shared(std::make_shared<Shared>())
{
    // A static array gets a deleter that does nothing, so its owner must keep it alive. Other
    // pixels are freed with delete[] when the last share goes, so they must come from new[].
    if (staticArray)
        m_shared->pixels = std::shared_ptr<u8[]>(pixels, [](u8*) {});
    else
        m_shared->pixels = std::shared_ptr<u8[]>(pixels);
}

// The upper bound is raised to the minimum if it lies below, because clamp needs ordered bounds:
// minimum 5, maximum 2 and current 9 give 5. Note that showing and delta swap places in the
// struct.
ZafScrollData::ZafScrollData(long minimum, long maximum, long current, long delta, long showing)
    : m_scroll{std::clamp(current, minimum, std::max(minimum, maximum)), minimum, maximum, showing, delta}
{
}

void ZafScrollData::SetCurrent(long current)
{
    // The value is stored as given, so keeping it in range is up to the caller; receivers are told
    // even if it is the same.
    m_scroll.current = current;
    Changed();
}

void ZafScrollData::SetScroll(const ZafScrollStruct& scroll)
{
    m_scroll = scroll;
    Changed();
}
