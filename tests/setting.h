// What the environment says of a test: how long it runs, and which chance it has.
#pragma once

#include <cstdlib>
#include <numeric>
#include <vector>

template <class Number>
Number setting(const char* name, Number otherwise)
{
    const char* const text = std::getenv(name);
    return text != nullptr ? static_cast<Number>(std::strtod(text, nullptr)) : otherwise;
}

// As many as a test plays, or with SEED=n that one alone.
inline std::vector<unsigned> seedsOf(unsigned many)
{
    const int only = setting("SEED", -1);
    std::vector<unsigned> seeds(only >= 0 ? 1 : many);
    std::iota(seeds.begin(), seeds.end(), only >= 0 ? static_cast<unsigned>(only) : 1);
    return seeds;
}
