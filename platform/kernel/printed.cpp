#include "platform/kernel/printed.h"

#include <algorithm>
#include <cstdio>

std::string printed(const char* format, ...)
{
    std::va_list values;
    va_start(values, format);
    std::string text = printedValues(format, values);
    va_end(values);
    return text;
}

std::string printedValues(const char* format, std::va_list values)
{
    std::va_list again;
    va_copy(again, values);
    std::string text(static_cast<std::size_t>(std::max(std::vsnprintf(nullptr, 0, format, again), 0)), '\0');
    va_end(again);
    std::vsnprintf(text.data(), text.size() + 1, format, values);
    return text;
}
