// The driver module of the serial devices: it frames what their application, or the supervisor of the polled bus,
// sends.
#include "frameworkStep2/protocol_driver.h"
#include "peers/line/frame.h"

namespace {

// Bytes from the port pass through `unframer` and go on as whole messages; messages for the port
// are framed on the way out.
class LineDriver : public CProtocolDrv {
public:
    using CProtocolDrv::CProtocolDrv;

    int AddPlugIn(u32 itsPort) override
    {
        constexpr int BAUD_RATE = 38400;
        // The object made by name serves no port itself; each port gets its own driver here, with
        // the same name.
        CPortDrv* const bound = (new LineDriver(itsPort, name))->port;
        if (!bound)
            return -1;
        bound->SetBaudrate(BAUD_RATE);
        return bound->InitPort(1);
    }

    int RxBytes(u8* data, u8 length) override
    {
        unframer.take({data, length},
                      [this](std::span<const u8> message) { port->MsgToMta(message.data(), int(message.size())); });
        return 0;
    }

    u16 TxMessage(u8* msg, u8 length) override
    {
        const std::vector<u8> framed = line::frame({msg, length});
        // Reports the length of the message, not of its frame, since the caller counts only what
        // it handed over.
        return port->OutMsgToPort(framed.data(), int(framed.size())) == 0 ? length : NOT_NOW;
    }

private:
    // One per driver object, so the bytes of two ports never mix in a frame.
    line::Unframer unframer;
};

}  // namespace

extern "C" [[gnu::used]] const char lineDriverInformation[] =
    "37re37tr91221cs6#line driver#line driver#/drv/line#1#2026#&";

void line_V1Start()
{
    new LineDriver("LINE_DRIVER_V1.0");
    new LineDriver("MPK_OUT_DRIVER_V1.0");
}
