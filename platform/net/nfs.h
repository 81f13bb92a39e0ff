// The numbers of NFS version 2 and its mount protocol.
#pragma once

#include "platform/net/rpc.h"

#include <sys/stat.h>

namespace net::nfs {

inline constexpr int VERSION = 2;
inline constexpr int MOUNT_VERSION = 1;
inline constexpr int PORT_MAPPER_VERSION = 2;
inline constexpr std::size_t HANDLE_SIZE = 32;
inline constexpr std::size_t MOST_DATA = 8192;
inline constexpr u32 UNCHANGED = 0xFFFFFFFF;
inline constexpr u32 UDP = 17;

enum Procedure {
    GET_ATTRIBUTES = 1,
    SET_ATTRIBUTES = 2,
    LOOK_UP = 4,
    READ = 6,
    WRITE = 8,
    CREATE = 9,
    REMOVE = 10,
    RENAME = 11,
    MAKE_DIRECTORY = 14,
    REMOVE_DIRECTORY = 15,
    READ_DIRECTORY = 16,
    FILE_SYSTEM = 17,
};
enum MountProcedure { MOUNT = 1, UNMOUNT = 3 };
enum PortMapperProcedure { GET_PORT = 3 };

// The protocol's status and this system's errno; any other errno is sent as EIO.
u32 statusOf(int error);
int errorOf(u32 status);

// A file's attributes: its kind, size and times count.
void attributesWrite(rpc::Writer& to, const struct stat& of, u32 number);
struct stat attributesRead(rpc::Reader& from);

// What a new or changed file is to have; only the size is ever named.
void wishesWrite(rpc::Writer& to, u32 mode, u32 size);
u32 wishedSize(rpc::Reader& from);

}  // namespace net::nfs
