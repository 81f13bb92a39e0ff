// What the page tells the operator and asks about a device. He may answer minutes later.
#pragma once

#include <string>

void tell(const std::string& text);

// None of these answers counts when he went to another page instead, or when the device has gone meanwhile: another one
// may have its slot now.

enum class Answer { YES, NO, NONE };
Answer ask(int slot, const std::string& text);
// OK or Cancel.
bool confirm(int slot, const std::string& text);
// Nothing but OK.
bool acknowledge(int slot, const std::string& text);
