#pragma once

// The messages that wait in a mailbox, the urgent ones first, else as they came.

#include "frameworkStep2/pool.h"

class CsmMsgQueue {
public:
    CsmMsgQueue() = default;
    ~CsmMsgQueue() { Flush(); }
    CsmMsgQueue(const CsmMsgQueue&) = delete;
    CsmMsgQueue& operator=(const CsmMsgQueue&) = delete;

    RetVal InsertMsg(CsmMsg* msg);  // RV_FAILED: no place is left
    u32 GetNumOfMsgs() const { return count; }
    void Flush();  // and releases them

    // The first message for which the question is answered with yes, or null; only `take` removes it.
    template <class Question>
    CsmMsg* find(Question&& isWanted) const
    {
        for (CsmMsgQueueEle* element = head; element; element = element->next)
            if (isWanted(*element->msg))
                return element->msg;
        return nullptr;
    }
    template <class Question>
    CsmMsg* take(Question&& isWanted)
    {
        for (CsmMsgQueueEle** link = &head; *link; link = &(*link)->next)
            if (isWanted(*(*link)->msg))
                return remove(link);
        return nullptr;
    }

private:
    CsmMsg* remove(CsmMsgQueueEle** link);

    CsmMsgQueueEle* head = nullptr;
    u32 count = 0;
};
