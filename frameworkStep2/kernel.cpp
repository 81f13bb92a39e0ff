/*
 * Puts free functions in front of one registry, which resolves nodes, end points and addresses.
 * The functions check their arguments first; CsmDeliverMsg then looks up the node for the
 * destination and calls its RcvMsg in the sender's task. A node has to be registered before its
 * end points can be registered or unregistered.
 */
#include "frameworkStep2/kernel.h"

#include "frameworkStep2/tasks.h"
#include "platform/io/io.h"
#include "platform/kernel/shell.h"

u8 Csm_is_ready_ = 0;

static CsmRegistry registry;  // there from the start: the shell may ask before the services run

// Raises the ready flag once the task really runs, then keeps the task alive.
static void CsmBkgd()
{
    Csm_is_ready_ = 1;
    stayForever();
}

int CsmStart()
{
    const int task = taskSpawn("tCsmBgd", 240, 0, 10000, CsmBkgd);
    if (task == ERROR)
        io::printf("\ntaskspawn of CSM background task failed\n");
    return task;
}

RetVal CsmRegisterMsn(CsmNode* node, CsmAddr& addr) { return node ? registry.Register(node, addr) : RV_BAD_PARAM; }

RetVal CsmUnregisterMsn(CsmNode* node, CsmAddr& addr)
{
    if (!node)
        return RV_BAD_PARAM;
    // The registry goes by the node pointer, so the address can be cleared first.
    // CsmMsn::Deactivate passes the node's own member here; null then tells the destructor that
    // nothing is left to unregister.
    addr = CsmAddr();
    return registry.Unregister(node);
}

RetVal CsmRegisterCep(CsmNode* node, const char* name, CsmAddr& addr, CepType type, CepProtocol protocol, u32 options)
{
    if (!name)
        return RV_BAD_PARAM;
    // `own` is thrown away; only whether the node is known counts.
    if (CsmAddr own; registry.ResolveMsnByRef(node, own) != RV_OK) {
        io::printf("\n-ERROR-CsmRegisterCep: MSN is not registered.");
        return RV_BAD_PARAM;
    }
    return registry.Register(node, name, type, protocol, options, addr);
}

RetVal CsmUnregisterCep(CsmNode* node, const char* name, CsmAddr&)
{
    if (CsmAddr own; registry.ResolveMsnByRef(node, own) != RV_OK) {
        io::printf("\n-ERROR-CsmUnregisterCep: MSN is not registered.");
        return RV_BAD_PARAM;
    }
    return name ? registry.Unregister(name) : RV_BAD_PARAM;
}

RetVal CsmResolveCepByName(const char* name, CsmAddr& addr)
{
    if (name && *name)
        return registry.ResolveCepByName(name, addr);
    io::printf("\n-ERROR-CsmResolveCepByName: Bad CEP name");
    return RV_BAD_PARAM;
}

RetVal CsmResolveCepByAddr(char* name, const CsmAddr& addr)
{
    if (name && addr != CsmAddr())
        return registry.ResolveCepByAddr(name, addr);
    io::printf(name ? "\n-ERROR-CsmResolveCepByAddr: Bad CEP addr" : "\n-ERROR-CsmResolveCepByAddr: Bad CEP name bfr");
    return RV_BAD_PARAM;
}

CsmMsg* CsmNewMsg() { return GetMsgBlkFromPool(); }

RetVal CsmReleaseMsg(CsmMsg* msg)
{
    io::printf("\nCsmReleaseMsg");
    return msg && msg->Validate() ? ReturnMsgBlkToPool(msg) : RV_OK;
}

// The receiver runs when the message is in its queue and it has been told, not in between.
static RetVal RouteMsg(CsmMsg* msg, CsmNode* node)
{
    // Copied beforehand: once the lock is gone, the receiver may already have taken and released
    // the message.
    const CsmAddr dest = msg->GetDestAddr();
    taskLock();
    const RetVal result = node->RcvMsg(msg);
    taskUnlock();
    // Printed after the unlock, so that the console output doesn't run with task switching locked.
    if (result != RV_OK)
        io::printf("\n*****ERROR:Couldn't send msg to:0x%2.2x:%2.2x:%4.4x\n-ERROR-Could not route msg",
                   dest.GetDomain(), dest.GetNode(), dest.GetCep());
    return result;
}

RetVal CsmDeliverMsg(CsmMsg* msg)
{
    if (!msg || !msg->Validate())
        return RV_OK;
    CsmNode* const node = registry.ResolveMsnByAddr(msg->GetDestAddr());
    return node ? RouteMsg(msg, node) : RV_FAILED;
}

RetVal CsmServiceRequest(CsmService service, const char*)
{
    io::printf("\nCould not resolve CsmServiceRequest:%d ", int(service));
    return RV_OK;
}

static void ShowAllCeps() { registry.ShowCeps(); }
SHELL_COMMAND(ShowAllCeps);
