// Whoever looks different only notes its place as damaged. Once in each pass the damaged places are painted, from back
// to front, so ten changes cost one painting and whatever is transparent shows what lies behind.
#include "platform/toolkit/application.h"

#include "platform/toolkit/display.h"

#include <algorithm>
#include <utility>

namespace {

constexpr ZafRegionStruct SCREEN{0, 0, 639, 479};

ZafRegionStruct around(const ZafRegionStruct& a, const ZafRegionStruct& b)
{
    return {std::min(a.left, b.left), std::min(a.top, b.top), std::max(a.right, b.right), std::max(a.bottom, b.bottom)};
}

int pixels(const ZafRegionStruct& region) { return region.Width() * region.Height(); }

}  // namespace

// Places are joined where that paints no more pixels than before.
void ZafWindowManager::Damage(const ZafRegionStruct& screen)
{
    ZafRegionStruct added = screen.Common(SCREEN);
    if (added.Empty())
        return;
    for (std::size_t at = 0; at < m_damage.size();) {
        const ZafRegionStruct joined = around(m_damage[at], added);
        if (pixels(joined) > pixels(m_damage[at]) + pixels(added)) {
            ++at;
            continue;
        }
        added = joined;
        m_damage.erase(m_damage.begin() + static_cast<std::ptrdiff_t>(at));
        at = 0;
    }
    m_damage.push_back(added);
}

// The object is about to get another region: whether it really moves is seen at the next painting.
void ZafWindowManager::Moves(ZafWindowObject& object)
{
    const auto known = [&](const Moved& moved) { return moved.object.get() == &object; };
    if (std::ranges::none_of(m_moved, known))
        m_moved.push_back({&object, object.VisibleRegion()});
}

bool ZafWindowManager::Paint()
{
    while (std::exchange(m_unpainted, false)) {
        ZafList::Walk walk(m_windows);
        while (ZafElement* window = walk.Next())
            FirstPaint(*static_cast<ZafWindowObject*>(window));
    }
    for (const Moved& moved : std::exchange(m_moved, {})) {
        const ZafRegionStruct to = moved.object ? moved.object->VisibleRegion() : ZAF_NOWHERE;
        if (to == moved.from)
            continue;
        Damage(moved.from);
        Damage(to);
    }
    if (m_damage.empty())
        return false;

    m_painting = true;
    for (const ZafRegionStruct& damage : std::exchange(m_damage, {})) {
        ZafList::Walk walk(m_windows);
        while (ZafElement* window = walk.Next())
            Paint(*static_cast<ZafWindowObject*>(window), damage);
    }
    m_painting = false;
    if (auto* screen = dynamic_cast<ZafScreenDisplay*>(ZafWindowObject::display))
        screen->Show();
    return true;
}

// S_PAINT comes before anything is drawn, because its handler may add windows that are painted too.
void ZafWindowManager::FirstPaint(ZafWindowObject& object)
{
    if (!object.m_visible || !object.OnScreen())
        return;
    const ZafReference<> self(&object);
    if (!std::exchange(object.m_wasPainted, true))
        object.Event(ZafEventStruct(S_PAINT));
    if (self && object.m_asWindow)
        object.m_asWindow->ForEach([this](ZafWindowObject& child) { FirstPaint(child); });
}

void ZafWindowManager::Paint(ZafWindowObject& object, const ZafRegionStruct& clip)
{
    const ZafRegionStruct place = object.ScreenRegion().Common(clip);
    if (!object.m_visible || !object.OnScreen() || place.Empty())
        return;
    const ZafReference<> self(&object);
    const ZafEventStruct event(S_REDISPLAY);
    m_clip = place;
    m_drawing = &object;
    if (auto* group = dynamic_cast<ZafGroup*>(&object))
        group->DrawFrame(event, S_REDISPLAY);
    if (self)
        object.Draw(event, S_REDISPLAY);
    m_drawing = nullptr;
    if (!self || !object.m_asWindow)
        return;

    const ZafRegionStruct client = place.Common(object.ClientOnScreen());
    object.m_asWindow->ForEach([&](ZafWindowObject& child) { Paint(child, client); });
}

// Answers which pixels the object may change now. Outside a painting the windows above it are painted again.
ZafRegionStruct ZafWindowManager::BeginDraw(ZafWindowObject& object, const ZafRegionStruct& visible)
{
    if (m_painting)
        return visible.Common(m_clip);
    const ZafWindowObject* root = object.RootObject();
    for (ZafWindowObject* window = Last(); window && window != root; window = window->Previous())
        Damage(visible.Common(window->VisibleRegion()));
    return visible;
}
