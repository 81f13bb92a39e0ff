// Compares what the screen shows with a picture that somebody has looked at.
#pragma once

#include <gtest/gtest.h>
#include <string>

// True when the screen looks like tests/menu/looks/<name>.png, up to what another version of a font changes. If not,
// `difference` tells where, and the present look lies beside the build; copy it over when it is right.
bool looksLike(const std::string& name, std::string& difference);

#define EXPECT_LOOK(name)                                               \
    do {                                                                \
        std::string lookDifference;                                     \
        EXPECT_TRUE(looksLike(name, lookDifference)) << lookDifference; \
    } while (false)
