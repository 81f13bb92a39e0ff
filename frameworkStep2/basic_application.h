#pragma once

// What most protocols need around them: an end point for each session of the panel, its serial port, and a task that
// hands on what the panel and the port send. A protocol module makes one CBasicAppIfc, and its function makes an object
// for each session:
//
//     struct Session : CBasicAppObj { void HandlePortData(u8* data, u8 length) override ... };
//     new CBasicAppIfc([]() -> CBasicAppObj* { return new Session; }, 4, "/app/example", CepType{}, "tExample");
//
// The object answers through SendMessageToHost and SendMessageToPort of its owner. Protocol modules are built apart:
// virtual functions and fields keep their order, and new ones come last.

#include "frameworkStep2/application.h"

class CBasicAppIfc;

class CBasicAppObj {
public:
    virtual ~CBasicAppObj() = default;
    virtual void HandlePortData(u8* data, u8 length) = 0;
    virtual void HandleHostData(u8* data, u8 length) = 0;
    virtual void Terminate() = 0;  // the object releases itself
    virtual void Activate() { active = true; }
    virtual void Deactivate() { active = false; }
    virtual bool IsActivate() { return active; }
    virtual void SetNew() { isNew = true; }
    virtual void ResetNew() { isNew = false; }
    virtual bool IsNew() { return isNew; }
    virtual u32 GetHostMessageLength() { return 0; }
    virtual u32 GetHostMessage(char*, u32) { return 0; }
    virtual u32 GetPortMessageLength() { return 0; }
    virtual u32 GetPortMessage(char*, u32) { return 0; }
    virtual int Reserved1() = 0;  // these two are the module's own
    virtual int Reserved2() = 0;
    virtual const char* GetDriverName() = 0;  // of the protocol driver that the port gets
    virtual RetVal SetBasicAppIfc(CBasicAppIfc* itsOwner);

protected:
    bool active = false, isNew = false;
    CBasicAppIfc* owner = nullptr;
};

class CBasicAppIfc : public RseApp {
public:
    using Factory = CBasicAppObj* (*)();

    CBasicAppIfc(Factory factory, u8 sessionCount, const char* name, CepType type, const char* taskName);
    ~CBasicAppIfc() override;

    RetVal Init() override;
    RetVal HandleServiceMsg(CsmMsg* msg) override;  // does not release it
    RetVal HandleCreateSessionMsg(CsmMsg* msg) override;
    RetVal HandleActivateSessionMsg(CsmMsg* msg) override;
    RetVal HandleDeactivateSessionMsg(CsmMsg* msg) override;
    RetVal HandleTerminateSessionMsg(CsmMsg* msg) override;
    virtual RetVal HandleDataMsg(CsmMsg* msg);

    // From any task. The panel also hears the application itself, which has no object.
    RetVal SendMessageToHost(CBasicAppObj* object, const u8* data, u8 length);
    RetVal SendMessageToPort(CBasicAppObj* object, const u8* data, u8 length);

    [[noreturn]] void EventLoop();

private:
    struct Session {
        CBasicAppObj* object = nullptr;  // null: free
        CsmAddr address, port;
        u32 number = 0;
    };
    struct Sessions;  // so that modules need not know its size

    Session* find(const CsmAddr& address) const;
    const Session* find(const CBasicAppObj* object) const;
    u8 openSession(const SessionRequest& request, Session*& opened);
    void closeSession(Session& session);
    RetVal sendData(const CsmAddr& to, const CsmAddr& from, std::span<const u8> data);

    Sessions* const own;
};
