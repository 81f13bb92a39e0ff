#pragma once

// All messages, blocks of contents and places in queues that there are. They are made once, at the start.

#include "frameworkStep2/message.h"

struct CsmMsgQueueEle {
    bool inUse = false;
    CsmMsg* msg = nullptr;
    CsmMsgQueueEle* next = nullptr;
};

struct CsmPool {
    static constexpr u32 SIZE = 64;
    static constexpr u32 HANDED_OUT = SIZE - 1;  // the last of each kind stays in the pool

    CsmMsg messages[SIZE];
    CsmDataHdrBlk blocks[SIZE];
    CsmMsgQueueEle elements[SIZE];
};
extern CsmPool* Csm_pool_pt;

void InitCsmPool();

// Null when all are in use.
CsmMsg* GetMsgBlkFromPool();
CsmDataHdrBlk* GetDataHdrBlkFromPool();
CsmMsgQueueEle* GetMsgQueueEleFromPool();

RetVal ReturnMsgBlkToPool(CsmMsg* msg);  // also a locked one
void ReturnDataChainToPool(CsmDataHdrBlk* first);
void ReturnMsgQueueEleToPool(CsmMsgQueueEle* element);  // its message is not released

void ShowCsmPool();
void ShowCsmPoolContents();
