#pragma once

// What the supervisor of the polled bus and the applications that own its devices say to each other.
//
// Protocol modules are built apart: virtual functions and fields keep their order, and new ones come last.

#include "frameworkStep2/types.h"

class CMpkSupvis;

// How often a device is asked, in passes of 4 ticks, and through which of the two queues.
struct MpkDeviceParam {
    char detailedName[10] = "";
    u8 pPrior = 0, uPrior = 0;
    s32 pCycle = 0;  // whether it has news
    s32 uCycle = 0;  // its own update
};
static_assert(sizeof(MpkDeviceParam) == 20);

// An answer of a device.
struct TMpkMessage {
    enum Control : u8 { STX = 2, ACK = 4, NACK = 5 };

    u8 control = 0;
    u8 logical = 0;  // the device's number on the bus
    u8 length = 0;
    u8 kind = 0;  // 3 and 5 ask for the device's initialisation
    u8 data[12] = {};
};
static_assert(sizeof(TMpkMessage) == 16);

// A frame of the bus.
struct TMpkCommand {
    u8 logical = 0;  // 0xFF: all
    u8 count = 0;    // bytes that follow, with the checksum
    u8 command = 0;
    u8 data[255] = {};
};

// A device, as its application knows it. It belongs to the supervisor from its assignment on.
class CMpkDevice {
public:
    virtual ~CMpkDevice() = default;
    virtual void OnResponse(TMpkMessage* answer) = 0;
    virtual void OnCommand(TMpkCommand* command) = 0;  // of a foreign controller
    virtual void OnHostMsg(u8* data) = 0;
    virtual void OnUpdate() = 0;
    virtual void OnInit() = 0;  // it has been connected, or asks for it
    virtual void ShowStatus() = 0;

    u8 debugMode = 0;
    char typeName[11] = "";
    s32 objectId = -1;
    CMpkSupvis* supervisor = nullptr;
    MpkDeviceParam param;
};

// Who takes the messages of a device for the host side. Code 1 tells that it was connected (`extra` 1) or lost (0).
class CCallback {
public:
    virtual void OnSessionMsg(s32 objectId, u8 code, u8* data, u8 length, u8 extra) = 0;
    virtual void ShowStatus() = 0;

protected:
    ~CCallback() = default;
};
