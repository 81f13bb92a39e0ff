#pragma once

// What an application on the polled bus needs around it: one or more end points of its own, an end point for each
// session of the panel, and a task that hands on what the panel sends. A protocol module makes one, with an object that
// makes one more for each session.
//
// Protocol modules are built apart: virtual functions and fields keep their order, and new ones come last.

#include "frameworkStep2/application.h"

class CMpkAppObj {
public:
    virtual int Reserved1() { return 0; }  // these three are the module's own
    virtual int Reserved2() { return 0; }
    virtual int Reserved3() { return 0; }
    // `index` is that of the application's end point.
    virtual void HandleSessionData(u8 index, u8* data, u8 length) = 0;
    virtual CMpkAppObj* GetInstance() = 0;  // makes the object of a session
    virtual void Terminate() = 0;           // the object releases itself
    virtual void Activate() = 0;
    virtual void Deactivate() = 0;
    virtual ~CMpkAppObj() = default;
};

class CMpkAppIfc : public RseApp {
public:
    CMpkAppIfc(CMpkAppObj* object, u8 sessionCount, const char* cepName, CepType type);
    CMpkAppIfc(CMpkAppObj* object, u8 sessionCount, u8 cepCount);  // SetBasicCep follows for each
    ~CMpkAppIfc() override;

    RetVal SetBasicCep(u8 index, const char* cepName, CepType type);

    RetVal HandleServiceMsg(CsmMsg* msg) override;  // does not release it
    RetVal HandleCreateSessionMsg(CsmMsg* msg) override;
    RetVal HandleActivateSessionMsg(CsmMsg* msg) override;
    RetVal HandleDeactivateSessionMsg(CsmMsg* msg) override;
    RetVal HandleTerminateSessionMsg(CsmMsg* msg) override;

    // From any task. Without an object, from the application's end point of that index.
    RetVal MessageToHost(CMpkAppObj* object, const u8* data, u8 length)
    {
        return MessageToHost(object, 0, data, length);
    }
    RetVal MessageToHost(CMpkAppObj* object, u8 index, const u8* data, u8 length)
    {
        return MessageToHost(CsmMsg::CSM_MSG_TYPE_BINARY_DATA, object, index, data, length);
    }
    RetVal MessageToHost(CsmMsg::MsgType type, CMpkAppObj* object, u8 index, const u8* data, u8 length);

    [[noreturn]] void EventLoop();

private:
    struct Cep {
        std::string name;  // empty: not used
        CsmAddr address;
        CepType type{};
    };
    struct Session {
        CMpkAppObj* object = nullptr;  // null: free
        CsmAddr address;
        u32 number = 0;
        u8 cep = 0;  // the application's, which the panel asked
    };
    struct State;  // so that modules need not know its size

    Session* find(const CsmAddr& address) const;
    bool openSession(const CsmAddr& asked, u8 number, Session*& opened);
    void closeSession(Session& session);
    void HandleData(const CsmAddr& session, std::vector<u8> contents);

    State* const own;
};
