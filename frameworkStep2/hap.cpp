#include "frameworkStep2/hap.h"

#include "frameworkStep2/log.h"
#include "platform/kernel/shell.h"

#include <algorithm>

void HapHeader::SetType(u8 itsType, u8 itsCode)
{
    type = itsType;
    code = itsCode;
    flags = flags | HAS_TYPE;
}

void HapHeader::SetSession(u8 number)
{
    session = number;
    flags = flags | HAS_SESSION;
}

void HapHeader::SetSegmentNum(u8 number)
{
    segment = number;
    flags = flags | HAS_SEGMENT;
}

void HapHeader::SetTime(u32 tick, u16 kind)
{
    time = tick;
    flags = flags | HAS_TIME | kind;
}

HapMsg::HapMsg(u32 itsId, u8 itsType, u8 itsCode, u8 itsSession, std::span<const u8> params)
{
    SetId(itsId);
    SetType(itsType, itsCode);
    SetSession(itsSession);
    SetParams(params);
}

RetVal HapMsg::SetParams(std::span<const u8> bytes)
{
    if (bytes.size() > MOST)
        return RV_BAD_PARAM;
    std::ranges::copy(bytes, parameters);
    paramSize = u16(bytes.size());
    return RV_OK;
}

// --- the dump -----------------------------------------------------------------------------------------------------

static u32 dumpHapMsg = 0;

static const char* typeName(u8 type)
{
    switch (type) {
    case ADMIN_MSG_TYPE:
        return "ADMIN_MSG_TYPE";
    case CONFIG_MSG_TYPE:
        return "CONFIG_MSG_TYPE";
    case ASCII_MSG_TYPE:
        return "ASCII_MSG_TYPE";
    case VQ70NCS_MSG_TYPE:
        return "VQ70NCS_MSG_TYPE";
    case MPK_MSG_TYPE:
        return "MPK_MSG_TYPE";
    default:
        return nullptr;
    }
}

static void PrintHapMsgCode(int code)
{
    static constexpr const char* ADMIN[] = {"HST_TICKLE",
                                            "RMT_TICKLE",
                                            "HAP_MSG_REJECT",
                                            "HAP_MSG_ACK",
                                            "RMT_MSG_RQST_SERVICE",
                                            "HST_MSG_RQST_SERVICE_RPLY",
                                            "HAP_TERMINATE_SERVICE",
                                            "HST_SET_SYSTEM_CLOCK"};
    static constexpr const char* CONFIG[] = {"HST_RQST_PROTOCOLS",   "RMT_PROTOCOLS_RPLY",   "HST_RQST_SESSION",
                                             "RMT_SESSION_RPLY",     "HST_ACTIVATE_SESSION", "HST_DEACTIVATE_SESSION",
                                             "HST_TERMINATE_SESSION"};
    if (code >= HST_TICKLE && code <= HST_SET_SYSTEM_CLOCK)
        logPrintf("\t[Code]:%s", ADMIN[code - HST_TICKLE]);
    if (code >= HST_RQST_PROTOCOLS && code <= HST_TERMINATE_SESSION)
        logPrintf("\t[Code]:%s", CONFIG[code - HST_RQST_PROTOCOLS]);
}

void DumpHapMsg(const HapHeader& msg)
{
    if (!dumpHapMsg)
        return;
    logPrintf("\n>> RSE - HAP msg dump --------- tick %d ------------------->>", int(tickGet()));
    logPrintf("\n[Id]:0x%8.8X\t\t[Session]:0x%2.2x\n", msg.GetId(), msg.GetSession());
    if (const char* const name = typeName(msg.GetType()))
        logPrintf("[Type]:%s", name);
    else
        logPrintf("[Type]:0x%2.2x", msg.GetType());
    if (msg.GetType() == ADMIN_MSG_TYPE || msg.GetType() == CONFIG_MSG_TYPE)
        PrintHapMsgCode(msg.GetCode());
    else
        logPrintf("\t[Code]:0x%2.2x", msg.GetCode());
    logPrintf("\n[ParamSize]:0x%4.4x", msg.GetParamSize());
    logPrintf(msg.GetParamSize() ? "\n[Params]:\t" : "\n[Params]:[NONE]");
    logByteTable(msg.params());
    if (msg.GetType() == ASCII_MSG_TYPE && msg.GetParamSize()) {
        logPrintf("\n[Params (ASCII)]:");
        logBytesAsText(msg.params());
    }
    logPrintf("\n<< --------------------------------------------------------------- <<");
}

static void HapDumpEnable(bool on)
{
    dumpHapMsg = on;
    logPrintEnable();
}

SHELL_COMMAND(PrintHapMsgCode);
SHELL_COMMAND(HapDumpEnable);
SHELL_VARIABLE(dumpHapMsg);
