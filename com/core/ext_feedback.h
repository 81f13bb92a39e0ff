// Feedback for parts of the panel that watch single keywords of the switcher's objects.

#pragma once

#include "com/core/types.h"

#include <span>

class CExtFeedbackIfc {
public:
    virtual ~CExtFeedbackIfc() = default;

    virtual void SendMessage(TCmdDestObj object, u8 kw, std::span<const u8> data) = 0;  // valid only during the call
};
