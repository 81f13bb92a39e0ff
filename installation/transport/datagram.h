// What the installation master and its slaves, one on each device, say to each other: datagrams of one fixed form.
// Numbers are little-endian, IP addresses in network order.

#pragma once

#include "platform/kernel/record.h"

#include <optional>
#include <string>

enum Y2YMsgType : u8 {
    Y2Y_EMERGENCY = 1,  // a slave's emergency word changed
    Y2Y_REQUEST = 2,
    Y2Y_REPLY = 3,
    Y2Y_ERROR = 4,
    Y2Y_RESERVED = 5,
    Y2Y_INTERNAL = 6,     // a task reports to the receiver of its own process
    Y2Y_INFORMATION = 7,  // progress of something long
};

// Requests. The reply has the same number with bit 7 set.
enum Y2YCommand : u8 {
    Y2Y_COMMON_STATUS = 1,
    Y2Y_SHORT_ALIVE = 2,
    Y2Y_FULL_ALIVE = 3,
    Y2Y_RESET = 6,
    Y2Y_REINIT = 7,
    Y2Y_NETWORK_PARAMETERS = 34,
    Y2Y_IP_ADDRESS = 36,
    Y2Y_NETMASK = 37,
    Y2Y_GATEWAY = 38,
    Y2Y_DATE = 39,
    Y2Y_DATE_REQUEST = 40,
    Y2Y_DEVICE_NAME = 49,
    Y2Y_APPLICATION_ID = 50,
    Y2Y_CONTINUE = 52,
    Y2Y_PSEUDO_DEVICE = 53,  // only as a report
    Y2Y_PSEUDO_IP_ADDRESS = 54,
    Y2Y_PSEUDO_NETMASK = 55,
    Y2Y_PSEUDO_GATEWAY = 56,
    Y2Y_PARTITION_STATUS = 65,
    Y2Y_APPLICATION_VERSIONS = 66,
    Y2Y_PREPARE_INSTALLATION = 67,
    Y2Y_FINISH_INSTALLATION = 68,
    Y2Y_ACTIVATE_PARTITION = 69,
    Y2Y_KERNEL_VERSIONS = 70,
    Y2Y_REINSTALL_BOOTFILES = 71,

    // of other types
    Y2Y_EMERGENCY_SET = 0,
    Y2Y_EMERGENCY_CLEAR = 1,
    Y2Y_EMERGENCY_WORD = 128,
    Y2Y_COPY_DONE = 0x51,
    Y2Y_COPY_FAILED = 0x52,
    Y2Y_BOOTFILES_DONE = 0x53,
    Y2Y_BOOTFILES_FAILED = 0x54,
    Y2Y_LOGIC_PROGRESS = 0x71,
    Y2Y_LOGIC_STATE = 0x72,
};
inline constexpr u8 Y2Y_ANSWERED = 0x80;

enum ECCIMSlaveStatus : u16 { SLAVE_RUNS_APPLICATION = 1, SLAVE_INSTALLS = 2, SLAVE_UPDATES_LOGIC = 4 };
enum ECCIMFlashPartition : u8 { PARTITION_SYSTEM = 0, PARTITION_1 = 1, PARTITION_2 = 2 };
enum PartitionStatus : u16 { PARTITION_BEING_INSTALLED = 1, PARTITION_INSTALLED = 2, PARTITION_FAILED = 4 };
constexpr bool isApplication(int partition) { return partition == PARTITION_1 || partition == PARTITION_2; }
enum ECCIMMasterInstResult : u8 { MASTER_COPY_FAILED = 0, MASTER_ABORTED = 1, MASTER_COPY_DONE = 2 };
// clang-format off
enum ECCIMSlaveInstResult : u8 {
    SLAVE_INSTALLED = 0, SLAVE_FAILED = 1, SLAVE_LOGIC_FOLLOWS = 2, SLAVE_DOUBTFUL_LOGIC_FOLLOWS = 3,
};
// clang-format on
enum SlaveEmergency : u32 { EMERGENCY_DATE = 0x1, EMERGENCY_ADDRESS = 0x2, EMERGENCY_NO_SOFTWARE = 0x10 };

inline constexpr const char* CIMPartitionNames[] = {"/flash0", "/flash1", "/flash2"};

using Mac = std::array<u8, 6>;

struct Y2YDatagram {
    static constexpr u32 TAG = 0x4F174F17;

    Stored<u32> tag = TAG;
    Stored<u16> major = 1, minor = 2;
    Mac sourceMac{};
    Stored<u32> sourceAddress;
    Mac destinationMac{};  // zero: whoever receives it
    Stored<u32> destinationAddress;
    Stored<u32> status;
    u8 type = 0, group = 1, command = 0, count = 0;
    std::array<u8, 128> parameters{};
    Stored<s32> checksum;

    std::span<const u8> data() const { return std::span(parameters).first(std::min<std::size_t>(count, 128)); }
    bool isFor(const Mac& mac) const { return destinationMac == Mac{} || destinationMac == mac; }
};
static_assert(Plain<Y2YDatagram> && sizeof(Y2YDatagram) == 168 && offsetof(Y2YDatagram, type) == 32 &&
              offsetof(Y2YDatagram, checksum) == 164);

s32 checksumOf(const Y2YDatagram& datagram);  // of bytes with a sign
bool take(std::span<const u8> received, Y2YDatagram& datagram);
enum class Y2YOrigin { RECEIVED, SENT };
void show(const Y2YDatagram& datagram, Y2YOrigin origin);

// The answer to a full alive request: all about a device.
struct Y2YVersion {
    Stored<u16> version, patch;
};
struct Y2YPartition {
    Stored<u16> status, version;
    u8 patch = 0, reserved = 0;
};
struct Y2YAliveRecord {
    Stored<u16> deviceType, rackType;
    u8 reserved[6]{};
    Stored<u16> commonStatus, currentPartition;
    Y2YPartition partition[2];
    Stored<u32> netmask;
    Stored<u16> deviceGroup, applicationId, protocolVersion;
    Y2YVersion bootRom, kernel, modules;
    char deviceName[20]{};
    Stored<u16> serialNumber;
    Stored<u32> gateway;
    Mac pseudoMac{};  // of the device's second network device
};
inline constexpr u16 Y2Y_PROTOCOL_VERSION = 101;
static_assert(Plain<Y2YAliveRecord> && sizeof(Y2YAliveRecord) == 80 && offsetof(Y2YAliveRecord, netmask) == 26 &&
              offsetof(Y2YAliveRecord, deviceName) == 48);

struct Y2YDate {
    Stored<u16> year;
    u8 month = 0, day = 0, hour = 0, minute = 0, second = 0;
};
static_assert(sizeof(Y2YDate) == 7);

// --- errors ------------------------------------------------------------------------------------------------------

enum Y2YError : u32 {
    ERR_INSTALLING = 0xE0000001,
    ERR_IP_ADDRESS = 0xE0000002,
    ERR_INVALID_BOOTFILES = 0xE0000003,
    ERR_INSTALLATION = 0xE0000004,
    ERR_COMMON = 0xE0000005,
    ERR_BOOTFILES = 0xE0000006,
    ERR_PARTITION_STATUS = 0xE0000007,
    ERR_LOGIC = 0xE0000008,
    ERR_DATE = 0xE0000009,
    ERR_MASTER_APPLICATION_ID = 0xE1000001,
    ERR_MASTER_NO_COMPONENT = 0xE1000002,
    ERR_MASTER_INSTALLATION = 0xE1000003,
};

struct LastError {
    u32 code = 0;
    std::string detail{};

    std::string text() const;  // what the code means, and the detail in a second line
};
using Fault = std::optional<LastError>;  // none: all went well. One without a code has no reason to tell
LastError error(u32 code, const char* detail, ...) __attribute__((format(printf, 2, 3)));
