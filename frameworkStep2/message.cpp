#include "frameworkStep2/message.h"

#include "frameworkStep2/contents.h"
#include "frameworkStep2/log.h"
#include "frameworkStep2/pool.h"
#include "platform/io/io.h"
#include "platform/kernel/shell.h"

u32 CsmMsg::NumOfMsgs = 0, CsmMsg::NextMsgId = 1;
u32 dumpCsmMsg = 0;

CsmMsg::CsmMsg() : id(NextMsgId++) { ++NumOfMsgs; }

CsmMsg::CsmMsg(const CsmMsg& other) : CsmMsg() { copy(other); }

CsmMsg::~CsmMsg()
{
    if (NumOfRefs)
        io::printf("\nCsmMsg destroyed and NumOfRefs != 0\n");
    ClearContents();
    --NumOfMsgs;
}

CsmMsg& CsmMsg::operator=(const CsmMsg& other)
{
    if (this == &other)
        return *this;
    const bool wasInUse = inUse;  // a message from the pool stays its user's
    id = NextMsgId++;
    copy(other);
    inUse = wasInUse;
    NumOfRefs = 1;
    return *this;
}

void CsmMsg::copy(const CsmMsg& other)
{
    ClearContents();
    type = other.type;
    code = other.code;
    priority = other.priority;
    destination = other.destination;
    source = other.source;
    origin = other.origin;
    locked = false;
    const std::vector<u8> bytes = contentsOf(other);
    auto count = u32(bytes.size());
    PutContents(bytes.data(), count);
    flags = 0;
}

void CsmMsg::SetAddr(const CsmAddr& dest, const CsmAddr& itsSource, const CsmAddr& itsOrigin)
{
    destination = dest;
    source = itsSource;
    origin = itsOrigin;
}

void CsmMsg::GetAddr(CsmAddr& dest, CsmAddr& itsSource, CsmAddr& itsOrigin) const
{
    dest = destination;
    itsSource = source;
    itsOrigin = origin;
}

void CsmMsg::SetCreationTime(u32 tick)
{
    creationTime = tick;
    flags |= CREATION_TIME;
}

void CsmMsg::SetExecTime(u32 tick)
{
    executionTime = tick;
    flags |= EXECUTION_TIME;
}

void CsmMsg::SetOptions(bool itsOption, bool isReplyRequested)
{
    option = itsOption;
    replyRequested = isReplyRequested;
}

// --- contents -----------------------------------------------------------------------------------------------------

RetVal CsmMsg::PutContents(const void* bytes, u32& count)
{
    if (count == 0)
        return RV_OK;
    ReturnDataChainToPool(std::exchange(contents, nullptr));
    flags &= ~WRITTEN;
    auto* from = static_cast<const u8*>(bytes);
    CsmDataHdrBlk** end = &contents;
    for (u32 left = count; left > 0;) {
        CsmDataHdrBlk* const block = GetDataHdrBlkFromPool();
        if (!block) {
            if (contents)
                count = 0;
            return RV_FAILED;
        }
        block->length = std::min(left, CsmDataHdrBlk::SIZE);
        std::memcpy(block->data, from, block->length);
        from += block->length;
        left -= block->length;
        *end = block;
        end = &block->next;
    }
    flags |= WRITTEN;
    return RV_OK;
}

RetVal CsmMsg::GetContents(void* buffer, u32& count) const
{
    if (!buffer)
        return RV_BAD_PARAM;
    const u32 wanted = std::exchange(count, 0);
    for (const CsmDataHdrBlk* block = contents; block && count < wanted; block = block->next) {
        const u32 length = std::min(block->length, wanted - count);
        std::memcpy(static_cast<u8*>(buffer) + count, block->data, length);
        count += length;
    }
    return RV_OK;
}

u32 CsmMsg::GetContentsLen() const
{
    u32 length = 0;
    for (const CsmDataHdrBlk* block = contents; block; block = block->next)
        length += block->length;
    return length;
}

RetVal CsmMsg::StoreNextContentsByte(u8 byte)
{
    if (!contents)
        contents = GetDataHdrBlkFromPool();
    if (!contents || contents->length == CsmDataHdrBlk::SIZE)
        return RV_FAILED;
    contents->data[contents->length++] = byte;
    return RV_OK;
}

u8 CsmMsg::GetNextContentsByte()
{
    for (CsmDataHdrBlk* block = contents; block; block = block->next)
        if (block->read < block->length)
            return block->data[block->read++];
    return 0;
}

RetVal CsmMsg::ClearContents()
{
    ReturnDataChainToPool(std::exchange(contents, nullptr));
    NumOfRefs = 0;
    flags = 0;
    return RV_OK;
}

// --- in the pool and out of it ------------------------------------------------------------------------------------

void CsmMsg::Init()
{
    inUse = locked = replyRequested = false;
    option = true;
    type = CSM_MSG_TYPE_BINARY_DATA;
    code = 0;
    priority = NORMAL;
    NumOfRefs = 0;
    flags = 0;
}

bool CsmMsg::Acquire()
{
    if (inUse)
        return false;
    if (!Validate()) {
        io::printf("\n*****ERROR:CsmMsg object corrupted, validation failed");
        return false;
    }
    inUse = true;
    NumOfRefs = 1;
    destination = source = origin = CsmAddr();
    return true;
}

RetVal CsmMsg::Release()
{
    if (!Validate())
        return RV_OK;
    if (locked) {
        io::printf("\n-ERROR:CsmMsg is locked, cannot be released");
        return RV_FAILED;
    }
    ClearContents();
    Init();
    return RV_OK;
}

// --- the dump -----------------------------------------------------------------------------------------------------

static const char* typeName(CsmMsg::MsgType type)
{
    switch (type) {
    case CsmMsg::CSM_MSG_TYPE_BINARY_DATA:
        return "CSM_MSG_TYPE_BINARY_DATA";
    case CsmMsg::CSM_MSG_TYPE_ASCII_DATA:
        return "CSM_MSG_TYPE_ASCII_DATA";
    case CsmMsg::CSM_MSG_TYPE_CFG_MGR_SERVICE:
        return "CSM_MSG_TYPE_CFG_MGR_SERVICE";
    case CsmMsg::CSM_MSG_TYPE_MRM_SERVICE:
        return "CSM_MSG_TYPE_MRM_SERVICE";
    case CsmMsg::CSM_MSG_TYPE_SERIAL_MTA_SERVICE:
        return "CSM_MSG_TYPE_SERIAL_MTA_SERVICE";
    case CsmMsg::CSM_MSG_TYPE_HOST_MTA_SERVICE:
        return "CSM_MSG_TYPE_HOST_MTA_SERVICE";
    case CsmMsg::CSM_MSG_TYPE_RSE_APP_SERVICE:
        return "CSM_MSG_TYPE_RSE_APP_SERVICE";
    default:
        return nullptr;
    }
}

static void dumpContents(const CsmMsg& msg)
{
    const std::vector<u8> bytes = contentsOf(msg);
    if (bytes.empty()) {
        logPrintf("\n[Contents]:(NONE)");
        return;
    }
    logPrintf("\n[Contents]:\t");
    logByteTable(bytes);
    if (msg.GetType() != CsmMsg::CSM_MSG_TYPE_ASCII_DATA)
        return;
    logPrintf("\n[Contents ASCII]:");
    logBytesAsText(bytes);
}

static void dump(const CsmMsg* msg, const char* nullHead, const std::string& head)
{
    if (!msg) {
        logBufferEntry(nullHead);
        logPrintf("\n ***** ERROR: NULL msg pointer !!!");
        logPrintf("\n\\\\\\\\.....................................................////");
        return;
    }
    logBufferEntry(head.c_str());
    CsmAddr dest, source, origin;
    msg->GetAddr(dest, source, origin);
    logPrintf("\n[msg addr]:0x%8.8X  \t[ID]:0x%8.8X", u32(reinterpret_cast<std::uintptr_t>(msg)), msg->WhatIsId());
    logPrintf("\n[Dest]:0x%2.2X:%2.2X:%4.4X", dest.GetDomain(), dest.GetNode(), dest.GetCep());
    logPrintf("\t[Source]:0x%2.2X:%2.2X:%4.4X", source.GetDomain(), source.GetNode(), source.GetCep());
    logPrintf("\t[Origin]:0x%2.2X:%2.2X:%4.4X", origin.GetDomain(), origin.GetNode(), origin.GetCep());
    if (const char* const name = typeName(msg->GetType()))
        logPrintf("\n[Type]:%s", name);
    else
        logPrintf("\n[Type]:0x%2.2x\t", msg->GetType());
    logPrintf("\t\t[Code]:0x%2.2x", msg->GetCode());
    logPrintf("\n[ContentsLen]:0x%4.4x  (%d)", msg->GetContentsLen(), int(msg->GetContentsLen()));
    dumpContents(*msg);
    logPrintf("\n\\..................................................................../");
}

void DumpCsmMsg(const CsmMsg* msg)
{
    if (!dumpCsmMsg)
        return;
    dump(msg, "\n//// CSM MSG DUMP .......................................\\\\\\\\",
         "\n/ CSM MSG DUMP ..............tick:" + std::to_string(tickGet()) + "....................................\\");
}

void DumpCsmMsg(const CsmMsg* msg, const char* module, int line, const char* function)
{
    if (!dumpCsmMsg)
        return;
    std::string head = "\n/ CSM MSG DUMP ...tick:" + std::to_string(tickGet()) + "....";
    if (module)
        head += std::string(" module:") + module;
    if (line)
        head += " line:" + std::to_string(line);
    if (function)
        head += std::string(" function:") + function;
    dump(msg, "\n//// CSM MSG DUMP ............................\\\\\\\\", head + "...........\\");
}

void CsmDumpEnable(bool on)
{
    dumpCsmMsg = on;
    logPrintEnable();
}

SHELL_COMMAND(CsmDumpEnable);
SHELL_VARIABLE(dumpCsmMsg);
