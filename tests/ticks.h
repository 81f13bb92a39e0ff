// The panel's time, in ticks.
#pragma once

inline constexpr int SECOND = 200, MINUTE = 60 * SECOND;
