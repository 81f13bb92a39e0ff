#include "frameworkStep2/queue.h"

#include "frameworkStep2/log.h"

RetVal CsmMsgQueue::InsertMsg(CsmMsg* msg)
{
    CsmMsgQueueEle* const element = GetMsgQueueEleFromPool();
    if (!element) {
        logPrintf("\n*****ERROR:No more MsgQueue elements available\n");
        return RV_FAILED;
    }
    CsmMsgQueueEle** link = &head;
    while (*link && (*link)->msg->GetPriority() >= msg->GetPriority())
        link = &(*link)->next;
    element->msg = msg;
    element->next = *link;
    *link = element;
    ++count;
    return RV_OK;
}

CsmMsg* CsmMsgQueue::remove(CsmMsgQueueEle** link)
{
    CsmMsgQueueEle* const element = *link;
    CsmMsg* const msg = element->msg;
    *link = element->next;
    ReturnMsgQueueEleToPool(element);
    --count;
    return msg;
}

void CsmMsgQueue::Flush()
{
    while (CsmMsg* const msg = take([](const CsmMsg&) { return true; }))
        ReturnMsgBlkToPool(msg);
}
