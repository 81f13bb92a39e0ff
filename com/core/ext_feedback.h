// Feedback for parts of the panel that watch single keywords of the switcher's objects.

#pragma once

#include "platform/kernel/numbers.h"

#include <cstdint>
#include <span>

class CExtFeedbackIfc {
public:
    virtual ~CExtFeedbackIfc() = default;

    virtual void SendMessage(std::span<const u8> message) = 0;  // valid only during the call
};
