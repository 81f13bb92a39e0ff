#include "frameworkStep2/pool.h"

#include "frameworkStep2/kernel.h"
#include "frameworkStep2/log.h"
#include "platform/board/sys.h"
#include "platform/io/io.h"
#include "platform/kernel/shell.h"

#include <new>

CsmPool* Csm_pool_pt = nullptr;

// When messages run out: bit 0 lists them, bit 1 has the board save its events on a host of the network.
static u8 csmUtilDiag = 0;
static char csmUtilDiagDest[16] = "";

static void CsmUtilDiagDest(const char* host) { std::snprintf(csmUtilDiagDest, sizeof csmUtilDiagDest, "%s", host); }

SHELL_VARIABLE(csmUtilDiag);
SHELL_COMMAND_AS("csmUtilDiagDest", &CsmUtilDiagDest);

void InitCsmPool()
{
    if (Csm_pool_pt)
        return;
    Csm_pool_pt = new (std::nothrow) CsmPool;
    if (!Csm_pool_pt)
        io::printf("\n*****ERRROR:Can't allocate CsmPool blocks");
}

template <class T>
static T* take(T (CsmPool::*kind)[CsmPool::SIZE])
{
    if (!Csm_pool_pt)
        return nullptr;
    T* const all = Csm_pool_pt->*kind;
    for (T* each = all; each != all + CsmPool::HANDED_OUT; ++each)
        if (!std::exchange(each->inUse, true))
            return each;
    return nullptr;
}

CsmDataHdrBlk* GetDataHdrBlkFromPool() { return take(&CsmPool::blocks); }
CsmMsgQueueEle* GetMsgQueueEleFromPool() { return take(&CsmPool::elements); }

CsmMsg* GetMsgBlkFromPool()
{
    for (u32 index = 0; Csm_pool_pt && index < CsmPool::HANDED_OUT; index++)
        if (Csm_pool_pt->messages[index].Acquire())
            return &Csm_pool_pt->messages[index];
    logPrintf("\n*****ERROR:GetMsgBlkFromPool: No free blocks found");
    if (csmUtilDiag & 2)
        sysEvtBufferSave(csmUtilDiagDest);
    if (csmUtilDiag & 1)
        ShowCsmPoolContents();
    return nullptr;
}

RetVal ReturnMsgBlkToPool(CsmMsg* msg)
{
    logPrintf("\nReturnMsgBlkToPool");
    if (!msg || !msg->Validate())
        return RV_OK;
    msg->Unlock();
    return msg->Release();
}

void ReturnDataChainToPool(CsmDataHdrBlk* first)
{
    while (first) {
        CsmDataHdrBlk* const next = std::exchange(first->next, nullptr);
        first->length = first->read = 0;
        first->inUse = false;
        first = next;
    }
}

void ReturnMsgQueueEleToPool(CsmMsgQueueEle* element) { *element = {}; }

void ShowCsmPool()
{
    logPrintEnable();
    if (!Csm_pool_pt)
        return;
    logPrintf("\nNumOfMsg=%d                           MsgPoolP=%p", int(CsmPool::SIZE),
              static_cast<void*>(Csm_pool_pt->messages));
    logPrintf("\nNumOfDataHdrBlk=%d   DataBlkSize=%d   DataHdrPoolP=%p", int(CsmPool::SIZE), int(CsmDataHdrBlk::SIZE),
              static_cast<void*>(Csm_pool_pt->blocks));
    logPrintf("\nNumOfMsgQueueEle=%d                   MsgQueueElePoolP=%p", int(CsmPool::SIZE),
              static_cast<void*>(Csm_pool_pt->elements));
}

void ShowCsmPoolContents()
{
    ShowCsmPool();
    logPrintf("\n\nno source  dest  type code sourceName destName");
    for (u32 index = 0; Csm_pool_pt && index < CsmPool::HANDED_OUT; index++) {
        CsmMsg& msg = Csm_pool_pt->messages[index];
        if (!msg.IsInUse())
            continue;
        logPrintf("\n%2d  %4X   %4X   %2X   %2X", int(index), msg.GetSourceAddr().GetAddr(),
                  msg.GetDestAddr().GetAddr(), msg.GetType(), msg.GetCode());
        for (const CsmAddr& addr : {msg.GetSourceAddr(), msg.GetDestAddr()}) {
            char name[CEP_NAME] = "";
            CsmResolveCepByAddr(name, addr);
            logPrintf("  %s  ", name);
        }
    }
    logPrintf("\n");
}

SHELL_COMMAND(ShowCsmPool);
SHELL_COMMAND(ShowCsmPoolContents);
