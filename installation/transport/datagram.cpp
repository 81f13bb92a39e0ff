#include "installation/transport/datagram.h"

#include "platform/io/io.h"
#include "platform/kernel/printed.h"

#include <cstdarg>
#include <numeric>

s32 checksumOf(const Y2YDatagram& datagram)
{
    const std::span bytes(reinterpret_cast<const s8*>(&datagram), offsetof(Y2YDatagram, checksum));
    return std::accumulate(bytes.begin(), bytes.end(), s32{0});
}

// Size and tag tell a datagram. The checksum is never compared, since other devices may fill it in differently.
bool take(std::span<const u8> received, Y2YDatagram& datagram)
{
    Y2YDatagram next;
    if (received.size() != sizeof next || !Reader(received).take(next) || next.tag != Y2YDatagram::TAG)
        return false;
    datagram = next;
    datagram.checksum = checksumOf(datagram);
    return true;
}

void show(const Y2YDatagram& datagram, Y2YOrigin origin)
{
    const auto printMac = [](const char* title, const Mac& mac) {
        io::printf("%s%02x:%02x:%02x:%02x:%02x:%02x\n", title, mac[0], mac[1], mac[2], mac[3], mac[4], mac[5]);
    };
    // The parts that were written here. One that was received counts as a head and data.
    constexpr u32 HEAD = 0x1, SOURCE = 0x2, DESTINATION = 0x4, DATA = 0x10;
    constexpr int IS_COMPLETE = 1;
    u32 parts = HEAD | DATA;
    if (origin == Y2YOrigin::SENT)
        parts |= datagram.destinationMac != Mac{} ? SOURCE | DESTINATION : SOURCE;
    io::printf("-------------- (%d, %08x)\ntag          : %08x\nversion      : %03d.%03d\n", IS_COMPLETE, parts,
               datagram.tag + 0u, datagram.major + 0, datagram.minor + 0);
    printMac("srcMAC       : ", datagram.sourceMac);
    io::printf("srcIP        : %08x\n", datagram.sourceAddress + 0u);
    printMac("destMAC      : ", datagram.destinationMac);
    io::printf("destIP       : %08x\nstatus ????? : %08x\n", datagram.destinationAddress + 0u, datagram.status + 0u);
    io::printf("type         : %02x (%d)\ngroup        : %02x (%d)\ncommand      : %02x (%d)\nparamCount   : %d\n",
               datagram.type, datagram.type, datagram.group, datagram.group, datagram.command, datagram.command,
               datagram.count);
    io::printf("param        : ");
    for (const u8 byte : std::span(datagram.parameters).first(10))
        io::printf("%02x ", byte);
    io::printf("...\nchecksum     : %08x (%d)\n--------------\n", datagram.checksum + 0u, datagram.checksum + 0);
}

// --- errors ------------------------------------------------------------------------------------------------------

static const char* meaningOf(u32 code)
{
    switch (code) {
    case ERR_INSTALLING:
        return "performing installation";
    case ERR_IP_ADDRESS:
        return "setting IP address failed";
    case ERR_INVALID_BOOTFILES:
        return "invalid bootfiles";
    case ERR_INSTALLATION:
        return "installation failed";
    case ERR_COMMON:
        return "common error";
    case ERR_BOOTFILES:
        return "exchanging bootfiles failed";
    case ERR_PARTITION_STATUS:
        return "partition status error";
    case ERR_MASTER_APPLICATION_ID:
        return "invalid application ID";
    case ERR_MASTER_NO_COMPONENT:
        return "DS component not found";
    case ERR_MASTER_INSTALLATION:
        return "installation error";
    default:
        return "unknown error code";
    }
}

std::string LastError::text() const { return meaningOf(code) + (detail.empty() ? "" : "\n-> " + detail); }

LastError error(u32 code, const char* detail, ...)
{
    std::va_list arguments;
    va_start(arguments, detail);
    const std::string text = printedValues(detail, arguments);
    va_end(arguments);
    return {code, text.substr(0, 127)};
}
