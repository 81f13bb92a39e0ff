// What the serial tally can be told of, as choices: their values are the mainframe's numbers of tally bits.
#pragma once

#include "menu/params/inputs.h"

inline constexpr int NO_TALLY = 511;

// What may be on air: the outputs to tally boxes and GPOs choose from it. Without `all` only what is fitted.
Choices GetTallyOutBits(bool all);
// What other mixers may report as on air.
Choices GetTallyInBits(bool all, bool withNone);
