// A driver that frames nothing, with a sign of life of its own.
#include "tests/protocols/interface.h"

namespace {

// Passes bytes on unaltered in both directions; only a break and Trigger produce text that wasn't
// on the line.
class Plain final : public CProtocolDrv {
public:
    using CProtocolDrv::CProtocolDrv;

    int RxBytes(u8* data, u8 length) override { return port->MsgToMta(data, length); }
    int RxBreak() override { return port->MsgToMta(reinterpret_cast<const u8*>("break"), 5); }
    u16 TxMessage(u8* msg, u8 length) override
    {
        port->TransferMsgToPort(msg, length, 0);
        return length;
    }
    // The object of PLAIN_V2Start is given a name but no port. Here it makes another one for
    // itsPort that bears the same name.
    int AddPlugIn(u32 itsPort) override
    {
        new Plain(itsPort, name, 1, 100, 0);
        return 0;
    }
    int Trigger() override { return port->MsgToMta(reinterpret_cast<const u8*>("alive"), 5); }
};

}  // namespace

extern "C" [[gnu::used]] const char plainInformation[] = "37re37tr91221cs6#plain#plain#/drv/plain#1#2026##";

void PLAIN_V2Start() { new Plain("PLAIN"); }
