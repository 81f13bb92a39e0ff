#include "com/messages/messages.h"

#include "platform/io/io.h"

#include <arpa/inet.h>

static unsigned low32(const void* address) { return static_cast<unsigned>(reinterpret_cast<std::uintptr_t>(address)); }

void CVideoObjectMsg::Print() const
{
    io::printf("\nVOMSG:\n  CD,CO,KW              = 0x%x 0x%x 0x%x\n  argumentClass         = 0x%x\n", destination.cd,
               destination.co, kw, argumentClass);
    const struct {
        const char* name;
        bool isSet;
    } flags[] = {
        {"fromSocket", bfd.fromSocket},
        {"fieldDelay", bfd.fieldDelay},
        {"timeStamp", bfd.timeStamp},
        {"specialAction", bfd.specialAction},
        {"actuate", bfd.actuate},
        {"feedbackUnicast", bfd.feedbackUnicast},
        {"feedbackMulticast", bfd.feedbackMulticast},
        {"drive", bfd.drive},
        {"check", bfd.check},
        {"andInit", bfd.andInit},
        {"fromMemo", bfd.fromMemo},
    };
    for (const auto& [name, isSet] : flags)
        io::printf("  bfd.%-17s = 0x%x\n", name, isSet);

    const auto count = static_cast<unsigned>(data.size() + 3);
    io::printf("command info & content\n  byteCount             = 0x%x\n  pCommand              = 0x%08x\n"
               "  pData                 = 0x%08x\n  cd co kw data: ",
               count, low32(whole.data()), low32(data.data()));
    const u8 head[] = {destination.cd, destination.co, kw};
    for (unsigned i = 0; i < count; ++i)
        io::printf(i > 0 && i % 16 == 0 ? " %02x\n                 " : " %02x", i < 3 ? head[i] : data[i - 3]);

    if (bfd.fromSocket)
        io::printf(
            "\nover all message frame data:\n  senderAddr            = 0x%08x\n  pMsgFrame(start)      = 0x%08x\n"
            "  msgFrameLength        = 0x%04x\n",
            ntohl(sender), low32(datagram.data()), static_cast<unsigned>(datagram.size()));
}
