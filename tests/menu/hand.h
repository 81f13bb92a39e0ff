// The operator, who knows the menu by what it shows: he touches a button by its caption and reads what stands on the
// screen. Also for a test's task beside a running menu.
#pragma once

#include <string>
#include <string_view>

class ZafWindowObject;

namespace hand {

// The visible object with this text, or else one that begins like this, in the front window that has one; null: none.
ZafWindowObject* find(std::string_view text);
inline bool sees(std::string_view text) { return find(text) != nullptr; }
// Visible and not disabled?
bool canTouch(std::string_view text);
// Touches its middle and leaves the menu half a second.
void touch(std::string_view text);
// On the keyboard, in place of the text that was there; then OK.
void type(std::string_view text);
// Waits until it stands there; false when it doesn't come.
bool waitFor(std::string_view text, int seconds = 30);
// All texts of the front window, for a failure's message.
std::string screen();

}  // namespace hand
