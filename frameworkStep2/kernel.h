#pragma once

// The message kernel: who is registered, and how a message reaches its mailbox. Agents and protocol modules call these
// functions, mostly through their mailbox. Protocol modules find them by name.

#include "frameworkStep2/mailbox.h"
#include "frameworkStep2/registry.h"

int CsmStart();
extern u8 Csm_is_ready_;

RetVal CsmRegisterMsn(CsmNode* node, CsmAddr& addr);
RetVal CsmUnregisterMsn(CsmNode* node, CsmAddr& addr);
RetVal CsmRegisterCep(CsmNode* node, const char* name, CsmAddr& addr, CepType type, CepProtocol protocol, u32 options);
RetVal CsmUnregisterCep(CsmNode* node, const char* name, CsmAddr& addr);
RetVal CsmResolveCepByName(const char* name, CsmAddr& addr);
RetVal CsmResolveCepByAddr(char* name, const CsmAddr& addr);  // `name` takes 64 bytes

CsmMsg* CsmNewMsg();
RetVal CsmReleaseMsg(CsmMsg* msg);

// RV_OK: the message belongs to its receiver now, else still to the caller.
RetVal CsmDeliverMsg(CsmMsg* msg);

enum CsmService : u32 {};
RetVal CsmServiceRequest(CsmService service, const char* name);  // there are no services yet
