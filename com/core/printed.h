// A text made of values, by a format like that of printf.

#pragma once

#include <string>

[[gnu::format(printf, 1, 2)]] std::string printed(const char* format, ...);
