#pragma once

// A protocol driver knows how one protocol frames its messages on a serial line. Its module makes one instance without
// a port, under the driver's name; that one makes an instance for each port that wants the protocol:
//
//     struct Driver : CProtocolDrv {
//         int AddPlugIn(u32 portRef) override { new Driver(portRef, name); return 0; }
//         int RxBytes(u8* data, u8 length) override;       collects a message and hands it to port->MsgToMta
//         u16 TxMessage(u8* msg, u8 length) override;      frames it and sends it with port->OutMsgToPort
//     };
//
// RxBytes and RxBreak are called at interrupt level: they do not wait. Protocol modules are built apart: virtual
// functions and fields keep their order, and new ones come last.

#include "frameworkStep2/port.h"

class CProtocolDrv {
public:
    static constexpr u16 NOT_NOW = 0xFFFF;  // of TxMessage: the message stays in the queue

    explicit CProtocolDrv(const char* itsName);
    CProtocolDrv(u32 itsPort, const char* itsName);  // takes the place of the port's driver
    CProtocolDrv(u32 itsPort, const char* itsName, u8 enable, int period, u8 field);
    CProtocolDrv(const CProtocolDrv&) = delete;
    CProtocolDrv& operator=(const CProtocolDrv&) = delete;

    virtual ~CProtocolDrv();
    virtual int RxBytes(u8* data, u8 length);
    virtual int RxBreak();
    virtual u16 TxMessage(u8* msg, u8 length);
    virtual u16 TxMessageQueue(u8* msg, u8 length);
    virtual int AddPlugIn(u32 portRef);  // -1: it could not
    virtual int Trigger();               // every `period` passes of 4 ticks
    virtual void ShowState();

    void TriggerEnable(u8 enable, int period, u8 field);
    void TriggerResync() { countdown = period; }

    // Whoever plugs drivers in and out, or calls one that could be unplugged meanwhile, holds the lock. 0, or -1 when
    // it was not to be had; then it is not given back.
    static int Lock();
    static int UnLock();
    static CProtocolDrv* GetBasicInstance(const char* name);
    static CProtocolDrv* GetInstance(u32 portRef);
    static CProtocolDrv* GetInstance(u32 portRef, const char* name);
    static const char* GetName(u32 portRef);
    static int DelPlugIn(u32 portRef);
    static void ShowProtocolDrvState();
    static void ShowPlugInState(u8 portRef);

    static u8 m_currentField;

protected:
    static constexpr int NAME = 30;

    u8 triggerEnable = 0;
    int period = 0, countdown = 0;
    u32 portRef = 0;
    CPortDrv* port = nullptr;
    char name[NAME] = "";
    u8 triggerField = 0;  // m_currentField while it is triggered

private:
    static void Task();
};

// Holds the lock of the protocol drivers, if it was to be had.
class DriverLock {
public:
    DriverLock() : isHeld(CProtocolDrv::Lock() == 0) {}
    ~DriverLock()
    {
        if (isHeld)
            CProtocolDrv::UnLock();
    }
    DriverLock(const DriverLock&) = delete;
    DriverLock& operator=(const DriverLock&) = delete;
    explicit operator bool() const { return isHeld; }

private:
    const bool isHeld;
};
