#pragma once

// The contents of messages as values. Texts in them end with a zero.

#include "frameworkStep2/message.h"
#include "platform/kernel/record.h"

#include <string>
#include <vector>

std::vector<u8> contentsOf(const CsmMsg& msg);
std::string takeText(Reader& reader);
void appendText(std::vector<u8>& contents, std::string_view text);

std::vector<u8> readHex(const char* text);  // as an engineer types them, with blanks or commas between them
