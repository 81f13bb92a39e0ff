// Texts in records and messages: a byte with the length, then the characters. Names are cut to their field, and what
// can't be shown becomes '_'.

#pragma once

#include "com/core/types.h"

#include <string_view>
#include <vector>

std::string_view textIn(std::span<const u8> field);  // never longer than the field holds
bool hasVisible(std::string_view text);
bool equalIgnoringCase(std::string_view one, std::string_view other);

// Answers whether the field changed. A text without a visible character becomes "?" where it must not be blank.
bool storeText(std::span<u8> field, std::string_view text, bool isNeverBlank = false);
bool repairText(std::span<u8> field);                        // false: there was something to repair
void putText(std::vector<u8>& data, std::string_view text);  // at the end of a message

// The same for a field whose text ends with a zero.
std::string_view terminatedIn(std::span<const u8> field);  // or with the field
bool storeTerminated(std::span<u8> field, std::string_view text, bool isNeverBlank = false);
bool repairTerminated(std::span<u8> field);
