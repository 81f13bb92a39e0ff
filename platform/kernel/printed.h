// A text made of values, by a format like that of printf.

#pragma once

#include <cstdarg>
#include <string>

[[gnu::format(printf, 1, 2)]] std::string printed(const char* format, ...);
[[gnu::format(printf, 1, 0)]] std::string printedValues(const char* format, std::va_list values);
