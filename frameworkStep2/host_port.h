#pragma once

// The environment's end of the two queues to the panel. The host agent's task alone uses it.
//
// When the panel has granted collection, messages wait in a buffer and leave together. Nothing waits for the panel:
// when its queue is full, the message is lost.

#include "frameworkStep2/hap.h"
#include "frameworkStep2/trace.h"

class HostPort {
public:
    enum class Force : u8 { no, yes };    // also before the panel has granted service
    enum class Collect : u8 { no, yes };  // if that was granted

    HostPort();

    RetVal OpenConnection();
    RetVal CloseConnection();
    void PlaceInService() { isInService = isOpen; }
    void SetHostMsgCollection(bool on) { collects = on; }
    bool IsCollecting() const { return collects; }

    RetVal SendHapMsg(HapMsg& msg, Force force, Collect collect);
    RetVal SendMsg(HapMsg& msg);  // at once
    int SendTrmBuf();             // what was collected; answers its bytes

    int RetreiveNextHostMsg();  // the length of the queue message, 0 when none waits, -1 when it can't be read
    // The next message in it, or null. It stays valid until the next queue message.
    const HapHeader* GetNextMsg();

    CMsgTrace trace;

private:
    static constexpr std::size_t SIZE = 1024;

    RetVal SendMsgToHost(std::span<const u8> bytes);

    bool isOpen = false, isInService = false, collects = false;
    std::array<u8, SIZE> received, collected;
    std::span<const u8> unread;
    std::size_t collectedSize = 0;
    HapHeader* lastCollected = nullptr;
};

extern u8 hostMsgDiag;
