// File transfers between boards: TFTP, FTP and NFS, each as client and as server. A host is a name of the board's host
// table or a dotted address. All of them run over the sockets of net.h.
#pragma once

#include "platform/kernel/numbers.h"

#include <cstdint>
#include <functional>
#include <string>

// --- TFTP --------------------------------------------------------------------------------------------------------

// Moves one file and waits for it: "get" writes the remote file to `fd` at its position, "put" sends from the position
// to the end. `mode` is "binary" or "ascii"; port 0 is the usual one. The server is asked once, and may be silent
// for so many seconds: while others have their turn, or it takes in what it was sent.
//
// A failed transfer leaves the descriptor as it was, so that the next try moves the whole file: a get writes nothing
// before the file is complete, a put gives back what it has read.
int tftpCopy(const char* host, int port, const char* file, const char* command, const char* mode, int fd,
             int patienceSeconds = 5);

// The same beside the caller, who reads or writes `data` as a stream, closes it, and then reads `error` to its end: no
// text means success. Closing `error` unread gives the transfer up and tells the server.
int tftpXfer(const char* host, int port, const char* file, const char* command, const char* mode, int* data,
             int* error);

// Lets the board's TFTP server serve every name that begins with this text.
int tftpdDirectoryAdd(const char* prefix);

namespace net {

// In a task that serves a transfer the address of its client, else 0.
u32 tftpdClient();

// There also the file of a directory that the same client has asked for last.
const std::string& tftpdFileBefore();

// May clients write this file?
bool tftpdTakes(const std::string& file);

// Is a file being transferred for this client?
bool tftpdIsBusy(u32 client);

// Who hears of each file that a client has tried to write here. One at a time; an empty one ends it.
using TftpdFollower = std::function<void(const std::string& file, bool isTaken)>;
void tftpdFollow(TftpdFollower follower);

}  // namespace net

// --- FTP ---------------------------------------------------------------------------------------------------------

// A reply is known by its first digit: 1 preliminary, 2 complete, 3 more wanted, 4 failed for now, 5 refused.

// Connects to the server and waits for its greeting. Answers the control socket, or -1.
int ftpHookup(const char* host);

int ftpLogin(int control, const char* user, const char* password, const char* account);

// Sends one line and answers the first digit of its reply, -1 when the connection is lost. A line with a line end or a
// zero inside is not sent and answers 5.
int ftpCommand(int control, const char* format, ...) __attribute__((format(printf, 2, 3)));

// The first digit of the next reply, which ends a transfer; `last` closes the connection afterwards.
int ftpReplyGet(int control, int last = 0);

// The same when so many "NOOP" were sent while the file moved. Their replies come before it, after it or never. They have
// a 0 in the middle, as all that tell of a command and not of a file.
int ftpReplyAfter(int control, int reminders);

// The data socket, connected before the transfer command is sent.
int ftpDataConnInitPassiveMode(int control);

// Active mode: a listening socket is announced, the command sent, and then the server's connection accepted, which
// closes the listening socket.
int ftpDataConnInit(int control);
int ftpDataConnGet(int listening);

// Login, binary type, change of directory unless it is empty, and the command ("RETR %s", "STOR %s") with the file
// name; then both sockets are the caller's. -1 when any step is refused, with nothing left open.
int ftpXfer(const char* host, const char* user, const char* password, const char* account, const char* command,
            const char* directory, const char* file, int* control, int* data);

// --- NFS ---------------------------------------------------------------------------------------------------------

// The remote directory becomes a volume of the board at `local`. -1 when it is refused or the server is silent, which
// costs at most 3 seconds here and in every later call on the mount.
int nfs2Mount(const char* host, const char* directory, const char* local);
int nfsUnmount(const char* local);

// Starts the server's task "tNfsd". Only the priority counts.
int nfsdInit(int servers, int exports, int priority, std::intptr_t, std::intptr_t, int last);

// Opens a directory of the board, to one client only when its address is given.
int nfsExport(const char* directory, u32 client = 0);
int nfsUnexport(const char* directory);

// Answers 0: the server keeps no table on a device.
int nfsdHashTableParamsSet(const char* device);
