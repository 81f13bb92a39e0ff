// The device's own settings. The board keeps each of them over a restart.

#include "installation/slave/slave.h"
#include "platform/board/sys.h"
#include "platform/io/io.h"
#include "platform/net/net.h"

#include <algorithm>

static Fault resultOf(int boardAnswer) { return boardAnswer == OK ? Fault{} : LastError{}; }

Fault CSlave::setDate(Reader& data)
{
    Y2YDate date;
    if (!data.take(date))
        return {};
    if (date.hour > 23 || date.minute > 59 || date.second > 59)
        return error(ERR_DATE, "invalid time");
    if (date.year < 2003 || date.year > 10000 || date.month < 1 || date.month > 12 || date.day < 1 || date.day > 31)
        return error(ERR_DATE, "invalid date");
    if (sysDateAndTimeSet(date.year, date.month, date.day, date.hour, date.minute, date.second) != OK)
        return error(ERR_DATE, "invalid date");  // the 31st of February
    if ((emergency & EMERGENCY_DATE) != 0) {
        setEmergency(EMERGENCY_DATE, false);
        tellEmergency();
    }
    return {};
}

// --- the address ---------------------------------------------------------------------------------------------------

namespace {

class Turn {
public:
    explicit Turn(SEM_ID semaphore) : lock(semaphore) { semTake(lock, WAIT_FOREVER); }
    ~Turn() { semGive(lock); }
    Turn(const Turn&) = delete;
    Turn& operator=(const Turn&) = delete;

private:
    const SEM_ID lock;
};

constexpr int COMPLAINT_TICKS = 4;  // in which another device that has the address is heard of

}  // namespace

// An address is claimed first, and kept only when nobody complains.
Fault CSlave::setAddress(Reader& data)
{
    Stored<u32> wanted;
    if (!data.take(wanted))
        return {};
    const Turn turn(addressLock);
    const std::string before = dotted(ownAddress()), next = dotted(wanted);
    if (sysIPAddressSet(next.c_str(), 1) != OK) {
        io::printf("(CSlave::SetIPAddress) ERROR: sysIPAddressSet() failed.\n");
        return error(ERR_IP_ADDRESS, "sysIPAddressSet(netifc) failed");
    }
    taskDelay(COMPLAINT_TICKS);
    if (isAddressReported()) {
        const bool isBack = sysIPAddressSet(before.c_str(), 0) == OK;
        arpFlush();
        if (isBack)
            return error(ERR_IP_ADDRESS, "duplicate IP address detected");
        io::printf("(CSlave::SetIPAddress) ERROR: sysIPAddressSet() failed.\n");
        return error(ERR_IP_ADDRESS, "sysIPAddressSet(eeprom) failed");
    }
    const bool isStored = sysIPAddressSet(next.c_str(), 2) == OK;
    arpFlush();
    if (isStored)
        return {};
    io::printf("(CSlave::SetIPAddress) ERROR: sysIPAddressSet() into eeprom failed.\n");
    return error(ERR_IP_ADDRESS, "sysIPAddressSet() failed");
}

bool CSlave::claimAddress()
{
    const Turn turn(addressLock);
    if (sysIPAddressSet(dotted(ownAddress()).c_str(), 1) != OK)
        return false;
    taskDelay(COMPLAINT_TICKS);
    return !isAddressReported();
}

bool CSlave::isAddressReported() const
{
    const std::string complaint = "is using my IP address " + dotted(ownAddress());
    bool isReported = false;
    for (char line[64]; logRing >= 0 && io::ioctl(logRing, io::LOG_NEXT, line) == OK;) {
        if (slaveDebug & 0x80)
            io::printf("CheckForDuplicateIPInLog %s\n", line);
        const std::string_view said(line);
        isReported |= said.starts_with(complaint) && said.substr(complaint.size()).find_first_of("0123456789") != 0;
    }
    return isReported;
}

// --- the others ----------------------------------------------------------------------------------------------------

Fault CSlave::setNetmask(Reader& data)
{
    Stored<u32> mask;
    return data.take(mask) ? resultOf(sysSubnetMaskSet(mask, 0)) : Fault{};
}

Fault CSlave::setGateway(Reader& data)
{
    Stored<u32> address;
    return data.take(address) ? resultOf(sysGatewaySet(dotted(address).c_str(), 0)) : Fault{};
}

Fault CSlave::setPseudoAddress(Reader& data)
{
    data.take<u8>();
    Stored<u32> address;
    return data.take(address) ? resultOf(sysNetworkDeviceIPSet(dotted(address).c_str())) : Fault{};
}

Fault CSlave::setPseudoNetmask(Reader& data)
{
    data.take<u8>();
    Stored<u32> mask;
    return data.take(mask) ? resultOf(sysNetworkDeviceNetmaskSet(mask)) : Fault{};
}

Fault CSlave::setPseudoGateway(Reader& data)
{
    data.take<u8>();
    Stored<u32> address;
    return data.take(address) ? resultOf(sysNetworkDeviceGatewaySet(dotted(address).c_str())) : Fault{};
}

Fault CSlave::setDeviceName(Reader& data)
{
    const auto text = data.rest().first(std::min<std::size_t>(data.rest().size(), 20));
    const std::string name(text.begin(), std::find(text.begin(), text.end(), u8{0}));
    return text.empty() ? Fault{} : resultOf(sysDeviceNameSet(name.c_str()));
}

Fault CSlave::setApplicationId(Reader& data)
{
    Stored<u16> id;
    return data.take(id) ? resultOf(sysApplicationIDSet(id)) : Fault{};
}
