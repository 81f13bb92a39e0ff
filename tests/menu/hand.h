// The operator, who knows the menu by what it shows: he touches a button by its caption and reads what stands on the
// screen. Also for a test's task beside a running menu.
#pragma once

#include "platform/kernel/kernel.h"
#include "platform/toolkit/application.h"

#include <string>
#include <string_view>
#include <vector>

namespace hand {

// The visible object with this text, or else one that begins like this, in the front window that has one; null: none.
ZafWindowObject* find(std::string_view text);
inline bool sees(std::string_view text) { return find(text) != nullptr; }
// Visible and not disabled?
bool canTouch(std::string_view text);
// Touches its middle and leaves the menu half a second.
void touch(std::string_view text);
// One of the things that `page` tells, by chance; answers which.
std::string touchAny(unsigned dice);
// On the keyboard, in place of the text that was there; then OK.
void type(std::string_view text);
// Waits until it stands there; false when it doesn't come.
bool waitFor(std::string_view text, int seconds = 30);
// All texts of the front window, for a failure's message.
std::string screen();

template <class Widget>
void collect(ZafWindow& window, std::vector<Widget*>& all)
{
    for (ZafWindowObject* child = window.First(); child != nullptr; child = child->Next())
        if (auto* const found = dynamic_cast<Widget*>(child); found && child->VisibleRegion().Width() > 0)
            all.push_back(found);
        else if (auto* const inner = dynamic_cast<ZafWindow*>(child))
            collect(*inner, all);
}
// All visible objects of this class in the front window, in their order.
template <class Widget>
std::vector<Widget*> all()
{
    std::vector<Widget*> found;
    taskLock();
    if (auto* const window = dynamic_cast<ZafWindow*>(ZafWindowObject::windowManager->Last()))
        collect(*window, found);
    taskUnlock();
    return found;
}

}  // namespace hand
