// What the environment says of a test: how long it runs, and which chance it has.
#pragma once

#include <cstdlib>

template <class Number>
Number setting(const char* name, Number otherwise)
{
    const char* const text = std::getenv(name);
    return text != nullptr ? static_cast<Number>(std::strtod(text, nullptr)) : otherwise;
}
