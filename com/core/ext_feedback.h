// Feedback for parts of the panel that watch single keywords of the switcher's objects.

#pragma once

struct CVideoObjectMsg;

class CExtFeedbackIfc {
public:
    virtual ~CExtFeedbackIfc() = default;

    virtual void SendMessage(const CVideoObjectMsg& answer) = 0;  // valid only during the call
};
